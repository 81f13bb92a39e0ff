// Clips and stills between the recorder and the stick, as the operator moves them. What arrives is compared byte for byte.
// TRANSFER_SEED=7 TRANSFER_TURNS=5000 test_menu --gtest_filter=*GoOnWhateverHappens
#include "installation/master/config_master.h"
#include "menu/controls/menu_page.h"
#include "menu/device_control/slave_events.h"
#include "menu/pages/ramrec/transfer.h"
#include "peers/mainframe/behaviour.h"
#include "tests/menu/pages/running_menu.h"
#include "tests/setting.h"
#include "tests/ticks.h"

#include <random>

namespace {

namespace fs = std::filesystem;

// Runs what a test wants of the queue in the menu's task.
class InMenu : public ZafDevice {
public:
    // Once it is on the event manager's list, Poll is called from the menu's own loop. That is how
    // the job gets into the menu's task.
    InMenu() : ZafDevice(D_ON) { ZafWindowObject::eventManager->Add(this); }
    // The manager would go on polling a device that is gone, so it has to be taken off the list
    // first.
    ~InMenu() override { ZafWindowObject::eventManager->Subtract(this); }
    // Hands the job over and waits, a tick at a time, until Poll has taken it. So there is one job
    // in hand at most.
    void operator()(std::function<void()> newJob)
    {
        job = std::move(newJob);
        while (job)
            taskDelay(1);
    }
    void Poll() override
    {
        // The job is taken out before it is called, so a job that lets the events be polled again
        // doesn't start itself a second time.
        if (job)
            std::exchange(job, nullptr)();
    }

private:
    std::function<void()> job;
};

// Makes a file whose beginning passes as a picture header and whose rest is filler up to the size.
// The ID in the header is the place that the recorder offers for it. A size below that of the
// header leaves the header whole.
std::string pictureFile(int number, int frames, std::size_t size)
{
    std::string file = "device:VQ70\r\nREZODARIV_MF\r\nBIN_PIX";
    // The zero bytes are needed: one ends the magic text, with four more bytes behind it, and the
    // last one ends the text of the header.
    file += std::string(5, '\0') + "numframes=" + std::to_string(frames) +
            " standard=1080x50i ID=" + std::to_string(number) + '\0';
    // Each byte depends on its position and on the number, so lost, moved or mixed up blocks show
    // in a comparison. The product alone would repeat every 256 bytes, and the division by 251
    // breaks that.
    while (file.size() < size)
        file += static_cast<char>(file.size() * 31 + file.size() / 251 + static_cast<std::size_t>(number));
    return file;
}

// Fixture with a folder that plays the stick. A test puts files into it, moves them by touching
// the pages within transfer(), waits with waitUntilIdle() and compares the folder with what the
// mainframe peer holds.
class Transfers : public RunningMenu {
protected:
    explicit Transfers(Mainframe type = NORVEX_HD) : RunningMenu(type)
    {
        setup.disk = folder + "/disk";
        setup.filesPassword = "word";
        // Both directories are made before the stick is plugged in, so the menu finds them at its
        // first look.
        for (const char* const directory : {"clips", "stills"})
            fs::create_directories(stick / directory);
    }

    // Runs the body with the stick plugged in and the password set to the word that the setup has.
    // The second of delay gives the menu time to notice the stick.
    void transfer(const std::function<void(peer::Mainframe&)>& body)
    {
        operate([&](peer::Mainframe& mainframe) {
            board::set("files.password", "word");
            board::stick(stick);
            taskDelay(SECOND);
            body(mainframe);
        });
    }

    static bool waitUntilIdle(int seconds = 60)
    {
        // The page still says idle just after the last touch. Without this delay the wait could
        // end before the transfer has begun.
        taskDelay(SECOND / 2);
        // Both are asked for: the word tells that the queue has finished, the button that the page
        // itself is shown again.
        return waitFor(seconds * SECOND, [] { return hand::find("Start\nTransfer") && hand::sees("idle"); });
    }
    // A file that can't be opened gives an empty string, the same as an empty file.
    static std::string contentsOf(const fs::path& file)
    {
        std::ifstream in(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(in), {}};
    }
    // The stream is a temporary, so the file is closed and complete when this returns.
    static void write(const fs::path& file, const std::string& contents)
    {
        std::ofstream(file, std::ios::binary) << contents;
    }

    // The folder comes from the base class, which is constructed before this member.
    const fs::path stick = folder + "/stick";
};

// The same with an SD mainframe, where the key of a still travels as a second file.
class SDTransfers : public Transfers {
protected:
    SDTransfers() : Transfers(NORVEX_SD) {}
};

}  // namespace

TEST_F(Transfers, AClipGoesToTheStickAndBackUnderAnotherName)
{
    transfer([&](peer::Mainframe& mainframe) {
        open(MID_RR_CLIPS_RAM_TO_USB);
        EXPECT_EQ(title(), "RAM Recorder - Transf. Clips RAM->USB");
        hand::touch("Opener");
        hand::touch("Start\nTransfer");
        hand::type("News");
        ASSERT_TRUE(waitUntilIdle()) << hand::screen();
        const std::string file = contentsOf(stick / "clips/News.Quelto");
        // Two missing files would be equal too, so the size is checked before the comparison.
        EXPECT_GT(file.size(), 100000u);
        // EXPECT_TRUE keeps a failure from printing the whole binary content.
        EXPECT_TRUE(file == peer::readPicture(mainframe, "/clips/Opener.Quelto"));

        open(MID_RR_CLIPS_USB_TO_RAM);
        ASSERT_TRUE(hand::waitFor("News")) << hand::screen();
        // The dispatcher takes the number of the event, the constant is its mask. A mask of 8, for
        // instance, would give 3.
        constexpr unsigned STICK_HAS_CHANGED = std::countr_zero(u32{MASTER_MASS_STORAGE});
        // The first turn pulls the stick, since its path is empty, and the second plugs it in
        // again.
        for (const fs::path& plugged : {fs::path(), stick}) {
            board::stick(plugged);
            // The event is sent from the test's task. The lock keeps other tasks from running
            // until it has been received.
            taskLock();
            CYMSlaveEventDispatcher::GetInstance()->receiveEvent(STICK_HAS_CHANGED, CYMSlaveEventDispatcher::WHOLE);
            taskUnlock();
            // Start Transfer must go dead without the stick and come back with it.
            EXPECT_TRUE(waitFor(SECOND, [&] { return hand::canTouch("Start\nTransfer") != plugged.empty(); }))
                << hand::screen();
        }
        ASSERT_TRUE(hand::waitFor("News")) << hand::screen();
        hand::touch("Start\nTransfer");
        hand::touch("OK");  // the same name
        hand::touch("OK");  // and the place that it came from
        ASSERT_TRUE(hand::waitFor("This slot is already occupied.")) << hand::screen();
        hand::touch("Yes");
        ASSERT_TRUE(waitUntilIdle()) << hand::screen();
        EXPECT_TRUE(file == peer::readPicture(mainframe, "/clips/News.Quelto"));
        // News went to the place that Opener had, so Opener is gone from the recorder.
        EXPECT_EQ(peer::readPicture(mainframe, "/clips/Opener.Quelto"), "");
    });
}

TEST_F(Transfers, FortyClipsComeBack)
{
    for (int number = 10; number < 50; ++number)
        write(stick / "clips" / ("Clip " + std::to_string(number) + ".Quelto"), pictureFile(number, 5, 9000));
    // The forty-first file bears a name that the recorder already has. It is the one that fails.
    write(stick / "clips/Ident.Quelto", pictureFile(3, 5, 9000));
    transfer([&](peer::Mainframe& mainframe) {
        // The recorder makes room first, which takes half a minute.
        bool hasRoom = false;
        // Holds back the first request to write a clip and lets the others pass. False leaves a
        // message to the peer, true means that it has been dealt with here.
        mainframe.on(CRamRecCommon::ADDRESS, CRamRecCommon::PixTransferWriteClip, [&](const CVideoObjectMsg& msg) {
            if (std::exchange(hasRoom, true))
                return false;
            // The message is gone when the time is up, so its bytes are copied. They are then read
            // again and obeyed as if they had just come.
            mainframe.after(30 * SECOND, [&, asked = std::vector<u8>(msg.whole.begin(), msg.whole.end())] {
                std::span<const u8> rest = asked;
                CVideoObjectMsg later;
                takeMessage(rest, later);
                obey(mainframe, later);
            });
            return true;
        });
        open(MID_RR_CLIPS_USB_TO_RAM);
        ASSERT_TRUE(hand::waitFor("Clip 10"));
        hand::touch("Multi\nTransfer");
        hand::touch("Select\nAll");
        EXPECT_FALSE(hand::canTouch("OK")) << "the recorder has an Ident";
        hand::touch("Individ.\npositions");  // off: they go from 0 on
        EXPECT_TRUE(hand::canTouch("OK"));
        hand::touch("Over-\nwrite");
        hand::touch("Next Free");
        hand::touch("OK");
        // Needs more than the usual minute: half of one goes by before the first clip is even
        // accepted.
        ASSERT_TRUE(waitUntilIdle(300)) << hand::screen();
        EXPECT_TRUE(hand::sees("idle (transferred 40 files, 1 failed)")) << hand::screen();
        // The forty are checked one by one, which leaves Ident as the failed one in the count
        // above.
        for (int number = 10; number < 50; ++number) {
            const std::string name = "Clip " + std::to_string(number) + ".Quelto";
            EXPECT_TRUE(contentsOf(stick / "clips" / name) == peer::readPicture(mainframe, "/clips/" + name)) << name;
        }
    });
}

TEST_F(Transfers, AClipKeepsTheNameThatAPCGaveIt)
{
    // The name has a letter outside ASCII, in two bytes. The test touches only the J, so it
    // doesn't depend on how the panel shows the rest.
    const fs::path clip = stick / "clips/J\xC3\xB6rg.Quelto";
    const std::string file = pictureFile(4, 5, 9000);
    write(clip, file);
    transfer([&](peer::Mainframe&) {
        for (const int page : {MID_RR_CLIPS_USB_TO_RAM, MID_RR_CLIPS_RAM_TO_USB}) {
            open(page);
            ASSERT_TRUE(hand::waitFor("J")) << hand::screen();
            hand::touch("J");
            hand::touch("Start\nTransfer");
            hand::touch("OK");  // the same name
            if (page == MID_RR_CLIPS_USB_TO_RAM)
                hand::touch("OK");  // and its place
            ASSERT_TRUE(waitUntilIdle()) << hand::screen();
            EXPECT_TRUE(contentsOf(clip) == file);
            // After the first turn the clip exists only in the recorder, so the second turn has to
            // write it anew under exactly the same name.
            fs::remove(clip);
        }
    });
}

TEST_F(Transfers, AFileWithATakenNameGetsAnother)
{
    // Both files have ID=3, the place where the recorder keeps its own Ident.
    for (const char* const name : {"Able", "Ident"})
        write(stick / "clips" / (std::string(name) + ".Quelto"), pictureFile(3, 5, 9000));
    transfer([&](peer::Mainframe& mainframe) {
        open(MID_RR_CLIPS_USB_TO_RAM);
        ASSERT_TRUE(hand::waitFor("Ident"));
        hand::touch("Multi\nTransfer");
        hand::touch("Ident");
        hand::touch("Toggle\nSelected");
        EXPECT_FALSE(hand::canTouch("OK")) << "the recorder has an Ident";
        hand::touch("Rename");  // it is still selected
        hand::type("Jingle");
        // The file is renamed on the stick, which takes a while. Only then does the name no longer
        // clash and OK come back.
        EXPECT_TRUE(waitFor(5 * SECOND, [] { return hand::canTouch("OK"); })) << hand::screen();
        EXPECT_TRUE(fs::exists(stick / "clips/Jingle.Quelto") && !fs::exists(stick / "clips/Ident.Quelto"));
        // Rename concerns the stick only. The clip in the recorder keeps its name until it is
        // overwritten.
        EXPECT_EQ(clips.name(3), "Ident");
        hand::touch("OK");  // in its place
        ASSERT_TRUE(waitUntilIdle()) << hand::screen();
        EXPECT_TRUE(contentsOf(stick / "clips/Jingle.Quelto") == peer::readPicture(mainframe, "/clips/Jingle.Quelto"));
    });
}

TEST_F(Transfers, ManyAreChosenFromASortedList)
{
    write(stick / "clips/Able.Quelto", pictureFile(3, 5, 9000));
    transfer([&](peer::Mainframe&) {
        // Looks for the file's name with its number in the list right behind it, such as Zero and
        // then 2.
        const auto stands = [](const char* fileAndNumber) {  // the screen is read from its end
            return waitFor(5 * SECOND, [=] { return hand::screen().find(fileAndNumber) != std::string::npos; });
        };
        open(MID_RR_CLIPS_USB_TO_RAM);
        ASSERT_TRUE(stands("Able\n1"));
        write(stick / "clips/Zero.Quelto", pictureFile(4, 5, 9000));
        // The file was written behind the menu's back. The list is read again in the menu's task,
        // which also uses it.
        InMenu()([] { serverFiles::read(); });
        ASSERT_TRUE(stands("Zero\n1")) << "what is new stands first";
        hand::touch("Multi\nTransfer");
        // For a multi transfer the list is sorted by name: Able is 1, so Zero falls from 1 to 2.
        // Cancel keeps that order.
        EXPECT_TRUE(stands("Zero\n2")) << hand::screen();
        hand::touch("Cancel");
        EXPECT_TRUE(stands("Zero\n2")) << hand::screen();
        EXPECT_TRUE(hand::canTouch("Delete\nClip")) << "the clip is still selected";
    });
}

// It has come to the stick since the menu looked.
TEST_F(Transfers, AFileThatNobodyHasSeenStays)
{
    transfer([&](peer::Mainframe&) {
        open(MID_RR_CLIPS_RAM_TO_USB);
        hand::touch("Opener");
        hand::touch("Multi\nTransfer");
        hand::touch("Select\nAll");
        ASSERT_TRUE(hand::canTouch("OK")) << hand::screen();
        // The menu believes at this point that the name is free, as OK could be touched.
        write(stick / "clips/Opener.Quelto", "precious");
        hand::touch("OK");
        // The stick is looked at again on OK. The selection stays open with OK blocked, instead of
        // the file being overwritten.
        EXPECT_TRUE(waitFor(5 * SECOND, [] { return hand::find("Select\nAll") && !hand::canTouch("OK"); }))
            << hand::screen();
        hand::touch("Cancel");
        ASSERT_TRUE(waitUntilIdle()) << hand::screen();
        EXPECT_EQ(contentsOf(stick / "clips/Opener.Quelto"), "precious");
    });
}

TEST_F(Transfers, AStillDoesNotInheritAKey)
{
    // A key left over from a still with the same name. If it stayed, it would pass for the key of
    // the new one.
    write(stick / "stills/Logo__K.Quelto", "of another Logo");
    transfer([&](peer::Mainframe&) {
        open(MID_RR_STILLS_RAM_TO_USB);
        hand::touch("Logo");
        hand::touch("Start\nTransfer");
        hand::type("Logo");
        ASSERT_TRUE(waitUntilIdle()) << hand::screen();
        EXPECT_TRUE(fs::exists(stick / "stills/Logo.Quelto"));
        EXPECT_FALSE(fs::exists(stick / "stills/Logo__K.Quelto"));
    });
}

// Its key is a file of its own.
TEST_F(SDTransfers, AStillTakesItsKeyAlong)
{
    // Number and size differ, so a still and a key that changed places would be noticed.
    const std::string still = pictureFile(7, 1, 5000), key = pictureFile(8, 1, 6000);
    write(stick / "stills/Face.Quelto", still);
    write(stick / "stills/Face__K.Quelto", key);
    transfer([&](peer::Mainframe& mainframe) {
        open(MID_RR_STILLS_USB_TO_RAM);
        ASSERT_TRUE(hand::waitFor("Face"));
        // The slow answer leaves the queue waiting for a second, in which the wrong answer below
        // can arrive first.
        mainframe.answerTicks = SECOND;
        hand::touch("Start\nTransfer");
        hand::touch("OK");
        hand::touch("OK");
        constexpr std::array<u8, 36> AN_EARLIER_CLIP{};  // this answer doesn't mean the still
        // Tells of a clip while a still is under way. The queue must go on waiting for its own
        // answer.
        mainframe.tellPanel(mainframe.panelAddresses().front(), CRamRecCommon::ADDRESS,
                            CRamRecCommon::PixTransferWriteClip, AN_EARLIER_CLIP);
        taskDelay(SECOND / 2);
        mainframe.answerTicks = 0;
        ASSERT_TRUE(waitUntilIdle()) << hand::screen();
        // The still went to place 7 because its header says ID=7.
        EXPECT_TRUE(stills.hasKey(7));

        open(MID_RR_STILLS_RAM_TO_USB);
        hand::touch("Face");
        hand::touch("Start\nTransfer");
        hand::type("Copy");
        ASSERT_TRUE(waitUntilIdle()) << hand::screen();
        // The new name holds for both files: the key is written as Copy__K.
        EXPECT_TRUE(contentsOf(stick / "stills/Copy.Quelto") == still);
        EXPECT_TRUE(contentsOf(stick / "stills/Copy__K.Quelto") == key);
    });
}

TEST_F(Transfers, AFullStickIsLeftAlone)
{
    transfer([&](peer::Mainframe&) {
        constexpr s64 TOO_LITTLE = 50'000;
        // Puts a volume with the same folder but little room in place of the stick. Opener takes
        // more than 100000 bytes, so it can't fit into 50000.
        io::volumeRemove("/bd");
        io::volumeAdd("/bd", {.folder = stick, .capacity = TOO_LITTLE});
        open(MID_RR_CLIPS_RAM_TO_USB);
        hand::touch("Opener");
        hand::touch("Start\nTransfer");
        EXPECT_TRUE(hand::sees("Not enough space left on USB stick")) << hand::screen();
        hand::touch("OK");
        // The room is checked before anything is written, so not even a part of a file is left.
        EXPECT_TRUE(fs::is_empty(stick / "clips"));
        // Pulling the stick and plugging it in again ends the limit. Opener is still selected and
        // needs no second touch.
        board::stick("");
        board::stick(stick);
        taskDelay(SECOND);
        hand::touch("Start\nTransfer");
        hand::type("Later");
        ASSERT_TRUE(waitUntilIdle()) << hand::screen();
        EXPECT_GT(contentsOf(stick / "clips/Later.Quelto").size(), 100000u);
    });
}

// The stick and the cable of the mainframe are pulled, the operator stops and begins again. Afterwards all is quiet, and each file is
// whole.
TEST_F(Transfers, GoOnWhateverHappens)
{
    // The same seed gives the same series of actions, and the trace below names it when something
    // fails.
    std::mt19937 random(setting("TRANSFER_SEED", 1u));
    const auto below = [&](unsigned limit) { return static_cast<int>(random() % limit); };
    SCOPED_TRACE("TRANSFER_SEED=" + std::to_string(setting("TRANSFER_SEED", 1u)));
    // What each file held at first, by its name without extension. The copies are compared with it
    // at the end.
    std::map<std::string, std::string> originals;
    for (int number = 0; number < 8; ++number) {
        const std::string name = "File " + std::to_string(number);
        // The sizes go from 1000 to 631000 bytes, so some transfers are over at once and others
        // are long enough to be interrupted.
        write(stick / "clips" / (name + ".Quelto"),
              originals[name] = pictureFile(number, 3, 1000 + 90000 * static_cast<std::size_t>(number)));
    }
    transfer([&](peer::Mainframe& mainframe) {
        CYMRamTransferHandler& queue = *CYMRamTransferHandler::GetInstance();
        InMenu inMenu;
        bool isPlugged = true;
        open(MID_RR_CLIPS_RAM_TO_USB);
        for (unsigned turn = setting("TRANSFER_TURNS", 400u); turn > 0; --turn) {
            // Of twelve numbers three load a clip, three save one and two do nothing, so there is
            // more work than disturbance.
            switch (below(12)) {
            case 0:
                inMenu([&] { queue.StopTransfer(); });
                break;
            case 1:
                // The flag is turned over first and its new value decides whether the stick is in.
                board::stick((isPlugged = !isPlugged) ? stick.string() : "");
                break;
            case 2:
                // The cable is in after two of three such turns.
                mainframe.plug(below(3) != 0);
                break;
            case 3:
                // A write request without content that belongs to no transfer of the queue.
                mainframe.ask(CRamRecCommon::ADDRESS, CRamRecCommon::PixTransferWriteClip, {});
                break;
            case 4:
            case 5:
            case 6:
                // The queue is changed from the menu's task, as the pages do it.
                inMenu([&] {
                    // Numbers go from 0 to 8 but files only to File 7, so File 8 has to fail.
                    const std::string name = "File " + std::to_string(below(9));  // one isn't there
                    queue.setItemCount(1);
                    queue.PutToRAM({clips, name, name, below(12), 3, below(2) != 0});
                });
                break;
            case 7:
            case 8:
            case 9:
                inMenu([&] {
                    const int number = below(12);  // some are free
                    queue.setItemCount(1);
                    queue.GetFromRAM(clips, "Copy of " + clips.name(number), number);
                });
                break;
            default:
                break;
            }
            // Three of four waits last 40 ticks at most and cut into running transfers. The others
            // can last up to three seconds and let some of them finish.
            taskDelay(below(4) ? 1 + below(40) : below(3 * SECOND));
        }
        // Stick and cable are put back whatever the last turn did, as the queue could not finish
        // without them.
        mainframe.plug(true);
        board::stick(stick);
        EXPECT_TRUE(waitFor(900 * SECOND, [&] { return !queue.IsBusy(); })) << "something hangs";
        const auto [state, current, failed, total] = queue.GetProgress();
        EXPECT_EQ(state, XFER_IDLE);
        // Stopping and failing must not spoil the count: finished and failed files together never
        // exceed the total.
        EXPECT_TRUE(current >= 0 && failed >= 0 && current + failed <= total)
            << current << ' ' << failed << ' ' << total;
        int copies = 0;
        for (const auto& entry : fs::directory_iterator(stick / "clips")) {
            const std::string name = entry.path().stem();
            // Copies of the recorder's own clips, such as Copy of Ident, have no original here and
            // are left out.
            if (entry.path().extension() != ".Quelto" || !name.starts_with("Copy of File"))
                continue;
            ++copies;
            // Cutting the eight characters of "Copy of " turns "Copy of File 3" into "File 3". A
            // file that was broken off halfway and left on the stick fails here.
            EXPECT_TRUE(contentsOf(entry.path()) == originals[name.substr(8)])
                << name << " has " << fs::file_size(entry.path()) << " of " << originals[name.substr(8)].size()
                << " bytes";
        }
        // Without a single copy the loop above would have checked nothing.
        EXPECT_GT(copies, 0);
    });
}

TEST(TransferTargets, FollowTheMode)
{
    // Where start is not negative, only the count of chosen matters. Skip from 10 gives skipped,
    // 11, skipped, 13, as 10 and 12 are occupied, while Next Free gives 11 and 13. In the case of
    // 10 and 11, the first file goes on to 13, because 11 belongs to the second. A place wanted
    // twice is an error when overwriting, but only skipped in skip mode.
    struct Case {
        const char* what;
        ETransferMode mode;
        int start;  // -1: each file has a position of its own
        std::vector<int> chosen, expected;
        bool isPossible;
    };
    const Case cases[]{
        {"beyond the last", TM_OVERWRITE, 98, {0, 0, 0}, {98, 99, TPOS_NO_SLOT}, false},
        {"skipped places are used up", TM_SKIP, 10, {0, 0, 0, 0}, {TPOS_SKIPPED, 11, TPOS_SKIPPED, 13}, true},
        {"next free", TM_NEXT_FREE, 10, {0, 0}, {11, 13}, true},
        {"the same place twice", TM_OVERWRITE, -1, {7, 7}, {7, TPOS_NO_SLOT}, false},
        {"the same place twice", TM_SKIP, -1, {7, 7}, {7, TPOS_SKIPPED}, true},
        {"a later file keeps its own", TM_NEXT_FREE, -1, {10, 11}, {13, 11}, true},
        {"no position", TM_OVERWRITE, -1, {-1, 3}, {TPOS_NONE, 3}, false},
        {"that of a larger recorder", TM_OVERWRITE, -1, {1500}, {TPOS_NO_SLOT}, false},
    };
    const auto isOccupied = [](int position) { return position == 10 || position == 12; };
    for (const auto& [what, mode, start, chosen, expected, isPossible] : cases) {
        // 99 is the last position, not the count: three files from 98 on get 98, 99 and no slot.
        const Targets targets = start < 0 ? targetsOf(chosen, mode, 99, isOccupied)
                                          : targetsFrom(start, chosen.size(), mode, 99, isOccupied);
        EXPECT_EQ(targets.positions, expected) << what << ' ' << mode;
        EXPECT_EQ(targets.isPossible, isPossible) << what << ' ' << mode;
    }
}

TEST(TransferFiles, TellWhatIsInThem)
{
    using namespace std::string_literals;
    // The suffix s keeps the zero byte inside the string. A plain literal would end there and lose
    // the four bytes behind it.
    const std::string magic = "device:VQ70\r\nREZODARIV_MF\r\nBIN_PIX\0----"s;
    // The defaults are what the parser reports for entries that the header doesn't have. The text
    // counts only up to its zero byte: numframes behind it is ignored, and without any zero the
    // file is no picture. A standard of 80 characters is cut to 63. The groups A and D give 9,
    // which is bits 0 and 3.
    struct Case {
        std::string header;
        bool isPicture;
        std::string standard = "unknown";
        int frames = 0, id = -1;
        bool hasKey = false;
        int audioGroups = 0;
    };
    const Case cases[]{
        {magic + "numframes=25 standard=1080x50i ID=7 kNumframes=25 aAGroup aDGroup\0"s, true, "50i", 25, 7, true, 9},
        {magic + "standard=625\0numframes=1"s, true, "625"},
        {magic + "standard=" + std::string(80, 'a') + '\0', true, std::string(63, 'a')},
        {magic + "numframes=25", false},
        {"device:VQ71\r\nREZODARIV_MF\r\nBIN_PIX\0----numframes=1\0"s, false},
        {"device:VQ70", false},
        {"", false},
    };
    for (const auto& [header, isPicture, standard, frames, id, hasKey, audioGroups] : cases) {
        SCOPED_TRACE(header);
        // A new object for each header, so no value of the case before can pass for a result.
        ServerFile file;
        EXPECT_EQ(ParsePixHeader(header, file), isPicture);
        EXPECT_EQ(file.standard, standard);
        EXPECT_EQ(file.frames, frames);
        EXPECT_EQ(file.id, id);
        EXPECT_EQ(file.hasKey, hasKey);
        EXPECT_EQ(file.audioGroups, audioGroups);
    }
}
