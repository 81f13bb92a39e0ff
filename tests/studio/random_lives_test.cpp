// Productions on two sticks, and three panels that work with them, whatever fails meanwhile: a board loses its power at
// any step, a stick is pulled or another one plugged that has productions of the same names, and one is damaged. Each
// panel's part bears a mark in each of its files, another one after each change, and so it is seen where a part comes
// from and whether it is whole.
//
//     SEEDS=1000 ./test -R RandomLives
//     SEED=7 ./test -R RandomLives        one life, with all that has been done in it when something is wrong

#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/application_archives.h"
#include "com/files/application_control.h"
#include "com/files/object_file.h"
#include "com/model/crossbar.h"
#include "com/settings/application_settings.h"
#include "com/state/state_area.h"
#include "panel/settings/application_store.h"
#include "panel/state/assignment.h"
#include "platform/io/file_set.h"
#include "platform/net/transfer.h"
#include "tests/panel/running_panel.h"
#include "tests/setting.h"
#include "tests/studio/outliving.h"
#include "tests/studio/second_panel.h"
#include "tests/ticks.h"

#include <fstream>
#include <sys/mman.h>

namespace {

using Store = CAppArchiveCPStoreSupport;
using Files = ForgetfulDisk::Files;

// KEEPER is the panel whose board has the sticks; those from KEEPER + 1 on are played by
// Colleague. Indices count from 0, while the story and the hosts count from 1.
constexpr int PANELS = 3, STICKS = 2, PRODUCTIONS = 3, KEEPER = 0;
constexpr const char* const ADDRESSES[PANELS] = {"10.1.2.3", "10.1.2.4", "10.1.2.5"};
constexpr const char* const NAMES[PRODUCTIONS] = {"SHOW", "GALA", "NEWS"};

// The marks in a panel's part; 0: there is none.
struct Part {
    int keys = 0, macros = 0, scripts = 0;

    bool isThere() const { return keys != 0 || macros != 0 || scripts != 0; }
    // A part that isn't there has three zeros and so is whole too. Different marks mean a mixture,
    // and text() then gives the three of them.
    bool isWhole() const { return keys == macros && keys == scripts; }
    bool operator==(const Part&) const = default;
    std::string text() const
    {
        return isWhole() ? std::to_string(keys)
                         : std::to_string(keys) + '/' + std::to_string(macros) + '/' + std::to_string(scripts);
    }
};
using Parts = std::array<Part, PANELS>;

struct Production {
    bool isThere = false, isDamaged = false;
    int ofMainframe = 0;
    Parts parts{};
    bool operator==(const Production&) const = default;
};

// Its keys select two inputs.
constexpr int INPUTS = 50;
// A mark is split into two digits of base 50, each raised by 1 because inputs count from 1. Mark
// 123 gives the inputs 3 and 24, and markOf(3, 24) is 2 * 50 + 23 = 123 again. Up to mark 2499
// both inputs stay within 1 to 50.
constexpr int firstInput(int mark) { return 1 + mark / INPUTS; }
constexpr int secondInput(int mark) { return 1 + mark % INPUTS; }
constexpr int markOf(int first, int second) { return (first - 1) * INPUTS + second - 1; }

// The search begins at the section, so the same key in an earlier section doesn't count. Without
// the section the answer is -1, which no change gives as a mark; a part that lacks its keys file
// therefore doesn't look whole beside macros and scripts.
int markInKeys(const std::string& settings)
{
    const auto section = settings.find("[DefaultBusAssign]");
    const auto input = [&](const char* key) {
        const auto found = settings.find(key, section);
        return found != settings.npos ? std::atoi(settings.c_str() + found + std::strlen(key)) : 0;
    };
    return section == settings.npos ? -1 : markOf(input("KEY1 = "), input("KEY2 = "));
}
std::string keysWith(int mark)
{
    return "[DefaultBusAssign]\r\nKEY1 = " + std::to_string(firstInput(mark)) +
           "\r\nKEY2 = " + std::to_string(secondInput(mark)) + "\r\n";
}

// All that goes on when the board of the panel with the sticks has no power. Each of its lives is a process of its own.
struct World {
    explicit World(unsigned seed) : chance(seed) {}

    // The generator is kept here so that a new life goes on with the numbers where the last one
    // stopped. World lies in shared memory and outlives the processes, so its members hold their
    // data in place: a pointer into the heap of a process that has ended would lead nowhere.
    std::mt19937 chance;
    int actsLeft = 40, lastMark = 0;
    int plugged = 0;
    std::array<bool, PANELS> isOn{true, true, true};
    // Noted by changeSome() and remember(). partOf() falls back on these marks for a panel that is
    // off, and a Colleague writes them to its empty disks when it is built.
    Parts memory{};  // of the panels
    std::array<std::array<Production, PRODUCTIONS>, STICKS> sticks{};

    // The production that was loaded or saved last.
    int stick = -1, name = 0;
    // A copy made by runs(), because the production on the stick can be deleted or the stick
    // exchanged while the panels still have what they loaded.
    Parts parts{};
    enum Has { ITS_PART, NOTHING_YET, UNCLEAR };  // since then
    // ITS_PART makes takeSaved() strict about a panel. NOTHING_YET is for one that was off during
    // the load and should get its part when it is switched on. UNCLEAR lets the checks accept more
    // than one outcome.
    std::array<Has, PANELS> has{};

    // What broke off when the power went.
    u8 begun = 0;
    int begunWith = 0, newName = 0;
    std::array<bool, PANELS> hasDied{};  // since then
    int cuts = 0;                        // since a production was loaded or saved
    bool isUnclear = false;              // of two that have one place the panel doesn't know which one runs

    struct Copy {
        // A kw of 0 means that there was nothing to copy.
        u8 kw, application, number;
        u32 asker, server;
        char directory[80], name[32];
    };
    std::array<Copy, PANELS> copies{};

    bool isGood = true;
    char story[1 << 16] = "";
};

// A panel on another board. What it has to copy it does as the first one.
class Colleague {
public:
    // Builds the panel on empty disks and gives it the marks in world.memory, so that one switched
    // on again has what it had. Volumes, directories and archives come before the SecondPanel,
    // whose copy jobs use them. The files are set up as the panel's own host, and the caller's
    // host is put back afterwards.
    Colleague(int newNumber, const char* mainframe, World& newWorld) : number(newNumber), world(newWorld)
    {
        const int caller = taskHostGet();
        taskHostSet(host());
        for (const char* const volume : {"/appli", "/appdisk", "/fetched"}) {
            disks[volume] = std::make_shared<ForgetfulDisk>();
            io::volumeRemove(volume);
            io::volumeAdd(volume, disks[volume]);
        }
        for (const char* const directory : {"/appli/current", "/appdisk/upk", "/appdisk/satpanel"})
            io::mkdir(directory);
        for (const char* const type : {"appli_cp_ini", "upk", "satpanel"})
            archives.push_back(
                std::make_unique<CObjectFile>(ObjectFile{OWN_ARCHIVES + std::string(type), type, "BIN_BYTE"}));
        change(world.memory[index()]);
        taskHostSet(caller);
        SecondPanel::Setup setup{
            .host = host(),
            .address = ADDRESSES[index()],
            .keeper = ADDRESSES[KEEPER],
            .copy = [this](const SecondPanel::Copy& job) { return job.isStore() ? store(job) : load(job); }};
        // A copy that was under way when the keeper's power failed is handed over again. This
        // panel's board has kept its power; it is just the process that plays it which has ended.
        if (const World::Copy& begun = world.copies[index()]; begun.kw != 0)
            setup.begun.push_back(
                {begun.kw, begun.asker, begun.server, begun.application, begun.number, begun.directory, begun.name});
        panel = std::make_unique<SecondPanel>(mainframe, setup);
    }
    ~Colleague()
    {
        // remember() asks the panel, so it comes before the reset. The copy it notes is dropped at
        // once, because a panel that is switched off forgets its job. cut() calls remember()
        // without this destructor, and so the job is kept for the next life.
        remember();
        world.copies[index()] = {};
        panel.reset();
        const int caller = taskHostGet();
        taskHostSet(host());
        archives.clear();
        taskHostSet(caller);
    }

    void change(const Part& part) const
    {
        const int caller = taskHostGet();
        taskHostSet(host());
        io::writeWhole("/appli/current/appli_cp.ini", keysWith(part.keys));
        io::writeWhole("/appdisk/upk/mark.txt", std::to_string(part.macros));
        io::writeWhole("/appdisk/satpanel/mark.txt", std::to_string(part.scripts));
        taskHostSet(caller);
    }
    Part part() const
    {
        // Reads the disks directly and not through io, so it doesn't matter as which host the
        // caller runs. A directory has no contents; like a missing file it reads as an empty
        // string, which gives 0 for macros and scripts and -1 for the keys.
        const auto read = [&](const char* volume, const char* path) {
            const Files files = disks.at(volume)->files();
            const auto found = files.find(path);
            return found != files.end() && found->second ? *found->second : std::string();
        };
        return {markInKeys(read("/appli", "current/appli_cp.ini")), std::atoi(read("/appdisk", "upk/mark.txt").c_str()),
                std::atoi(read("/appdisk", "satpanel/mark.txt").c_str())};
    }
    void remember() const
    {
        // In the midst of a load the three files may bear different marks. The part from before it
        // is noted then, and the copy noted below lets the load begin anew in the next life.
        world.memory[index()] = before ? *before : part();
        World::Copy& begun = world.copies[index()] = {};
        if (panel->toCopy().empty())
            return;
        const SecondPanel::Copy& copy = panel->toCopy().front();
        begun = {copy.kw, copy.application, copy.number, copy.asker, copy.server, "", ""};
        // At most one character less than the array is copied. The assignment above has filled the
        // arrays with zeros, so the text stays terminated.
        copy.directory.copy(begun.directory, sizeof begun.directory - 1);
        copy.name.copy(begun.name, sizeof begun.name - 1);
    }

private:
    int index() const { return number; }
    int host() const { return 1 + number; }

    static std::string unit(const SecondPanel::Copy& job) { return "cp" + std::to_string(job.number) + '\\'; }

    static bool store(const SecondPanel::Copy& job)
    {
        const std::string server = net::dotted(job.server), path = STORE_ARCHIVES + unit(job);
        // The first archive that fails ends the job with false. What has been sent until then
        // isn't taken back here.
        return std::ranges::all_of(std::array{"appli_cp_ini", "upk", "satpanel"},
                                   [&](const char* type) { return saveArchive(type, path, server.c_str()) == OK; });
    }
    // All comes before anything changes.
    bool load(const SecondPanel::Copy& job)
    {
        const std::string server = net::dotted(job.server), path = STORE_ARCHIVES + unit(job);
        const std::string remote = job.directory + '\\' + unit(job) + "appli_cp.ini";
        io::Descriptor file(io::open("/fetched/keys", O_WRONLY | O_CREAT | O_TRUNC));
        std::string keys;
        if (tftpCopy(server.c_str(), 0, remote.c_str(), "get", "binary", file) != OK || file.close() != OK ||
            io::readWhole("/fetched/keys", keys) != OK)
            return false;
        io::Descriptor macros(loadArchive("upk", path, server.c_str()));
        // Without the macros the scripts aren't asked for, and ERROR takes the place of their
        // descriptor. So the one test below covers both failures.
        io::Descriptor scripts(macros < 0 ? ERROR : loadArchive("satpanel", path, server.c_str()));
        if (scripts < 0) {
            // The macros that have come are discarded and not put in place, or the panel would
            // have them beside keys and scripts of another production.
            io::ioctl(macros, FIODISCARD);
            return false;
        }
        // Set for the stretch in which the panel's files change, from the first close to the
        // writing of the keys. If the power fails within it, remember() finds the old part here.
        before = part();
        const bool isLoaded =
            macros.close() == OK && scripts.close() == OK && io::writeWhole("/appli/current/appli_cp.ini", keys) == OK;
        before.reset();
        return isLoaded;
    }

    const int number;
    World& world;
    std::map<std::string, std::shared_ptr<ForgetfulDisk>> disks;
    std::vector<std::unique_ptr<CObjectFile>> archives;
    std::optional<Part> before;  // while another one comes
    std::unique_ptr<SecondPanel> panel;
};

// Plays the life of one seed. play() has start() run one process after another, and live() goes on
// in each until the acts are used up or cut() ends the process. Only world passes from one process
// to the next; disk, colleagues and counters are set up anew. The checks compare the account kept
// in world with what found() and partsNow() read.
class Studio : public RunningPanel {
public:
    // MAP_SHARED lets the parent and later lives see what a life writes into world; with a private
    // mapping it would be gone with the process. World is constructed in place there, and as it
    // owns nothing outside itself, unmapping is enough at the end.
    explicit Studio(unsigned seed)
        : world(*new (mmap(nullptr, sizeof(World), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0))
                    World(seed))
    {
        // Answers whether a datagram gets lost. What the others send among themselves is neither
        // counted nor lost, so the numbers drawn in arm() refer to the keeper's traffic.
        lan.loses = [this](const sockaddr_in& from, const sockaddr_in& to) {
            const u32 keeper = net::inet_addr(ADDRESSES[KEEPER]);
            if (from.sin_addr.s_addr != keeper && to.sin_addr.s_addr != keeper)
                return false;
            // The cut isn't done here in the midst of a transmission. The semaphore wakes the task
            // from awaitCut(), which does it.
            if (++datagrams.all == datagrams.cutAt)
                semGive(powerFails);
            if (datagrams.all == datagrams.pullAt)
                disk->isPulled = true;
            constexpr u16 TFTP = 69;
            // Until servesAt, requests to the keeper's TFTP port get lost and the others have to
            // ask again. The data of a running transfer goes to other ports and gets through.
            return ntohs(to.sin_port) == TFTP && to.sin_addr.s_addr == keeper && ticksUp() < servesAt;
        };
        beforeStart = [this] {
            io::consoleAnswers(0);
            net::serversStart(nullptr);
            plug();
            awaitCut();
            servesAt = ticksUp() + any(4 * SECOND);
        };
    }
    ~Studio() override { munmap(&world, sizeof world); }
    // The test library leaves this pure virtual, and Studio is constructed directly and not by a
    // test macro, so it needs a body.
    void TestBody() override {}

    void play()
    {
        // A life costs one act even when the power fails before its first, so the loop comes to an
        // end. It also counts the act that was cut off, since live() doesn't reach its own
        // decrement then.
        for (bool isFirst = true; world.actsLeft > 0; isFirst = false, --world.actsLeft)
            start([&](peer::Mainframe& itsMainframe) { live(itsMainframe, isFirst); });
        if (!world.isGood)
            std::puts(world.story);
    }

private:
    static constexpr const char *DAMAGED = "damaged", *DELETED = "deleting done.", *STORED = "IP3: storing done.",
                                *LOADED = "IP3: loading done.";

    // --- what happens, for who reads it -----------------------------------------------------------------------------

    void tell(const std::string& text)
    {
        const std::size_t length = std::strlen(world.story);
        // copy() writes no terminator. The story starts as zeros and grows only at its end, so a
        // zero already follows the copied text, and strcat() finds the place for the newline.
        text.copy(world.story + length, sizeof world.story - length - 2);
        std::strcat(world.story, "\n");
    }
    void expect(bool isSo, const std::string& rule)
    {
        if (isSo)
            return;
        // ADD_FAILURE() is known to this process alone. The story and isGood lie in the shared
        // world, where play() finds them after the process has ended.
        ADD_FAILURE() << rule;
        tell("    *** " + rule);
        world.isGood = false;
    }

    // Draws from 0 to count_ - 1, so count_ must not be 0. One draw more or less changes all later
    // choices of a seed, which matters when a known failure is to be repeated.
    unsigned any(unsigned count_) { return world.chance() % count_; }
    bool oneOf(unsigned count_) { return any(count_) == 0; }

    // --- the stick --------------------------------------------------------------------------------------------------

    std::string pathOf(int stick) const { return folder + "/stick" + std::to_string(stick); }
    void plug()
    {
        Files files;
        const std::filesystem::path root = pathOf(world.plugged);
        std::filesystem::create_directories(root / "appli");
        for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
            // The index creates the entry with a null pointer, and for a directory it stays so.
            // layAway() and found() tell directories from files by that.
            auto& file = files[entry.path().lexically_relative(root)];
            if (entry.is_directory())
                continue;
            std::stringstream contents;
            contents << std::ifstream(entry.path()).rdbuf();
            file = std::make_shared<const std::string>(contents.str());
        }
        io::volumeRemove("/bd");
        disk = std::make_shared<ForgetfulDisk>(files);
        // Called before a step is done: with cutAt at 5, four steps of the job have been done and
        // the fifth hasn't. Unlike the cut by a datagram, this one happens right here in the
        // caller.
        disk->beforeStep = [this] {
            if (++steps.all == steps.cutAt)
                cut();
            // A plain assignment would put a stick back that a datagram has pulled. Once set, the
            // flag stays until plug() makes another disk.
            disk->isPulled |= steps.all == steps.pullAt;
        };
        io::volumeAdd("/bd", disk);
        io::settleDrafts("/bd");
    }
    void layAway(const Files& files) const
    {
        const std::filesystem::path root = pathOf(world.plugged);
        // The folder is emptied first, or files deleted on the disk would be back at the next
        // plug().
        std::filesystem::remove_all(root);
        std::filesystem::create_directories(root);
        for (const auto& [path, contents] : files)
            if (contents)
                std::ofstream(root / path) << *contents;
            else
                std::filesystem::create_directories(root / path);
    }

    Production found(int name) const
    {
        const Files files = disk->files();
        const std::string directory = std::string("appli/") + NAMES[name] + '/';
        const auto read = [&](const std::string& path) {
            const auto file = files.find(directory + path);
            return file != files.end() && file->second ? *file->second : std::string();
        };
        Production production{.isThere = files.contains(directory + "devices.ini")};
        std::istringstream devices(read("devices.ini"));
        for (std::string line; std::getline(devices, line);) {
            int number = 0;
            char address[16];
            if (std::sscanf(line.c_str(), "CP%d = \"%15[0123456789.]", &number, address) != 2)
                continue;
            const std::string part = "cp" + std::to_string(number) + '/';
            for (int panel = 0; panel < PANELS; ++panel)
                if (std::string(address) == ADDRESSES[panel])
                    production.parts[panel] = {markInKeys(read(part + "appli_cp.ini")),
                                               std::atoi(read(part + "upk/mark.txt").c_str()),
                                               std::atoi(read(part + "satpanel/mark.txt").c_str())};
        }
        std::string state = read("mf1/state_mf.bin");
        production.isDamaged = state == DAMAGED;
        std::span<u8> records(reinterpret_cast<u8*>(state.data()), state.size());
        // The first record of the buses with a mark other than 0 counts, and later ones don't
        // replace it.
        for (StateRecord record; takeRecord(records, record);)
            if (record.address == BUSES && production.ofMainframe == 0)
                production.ofMainframe = markOnBuses(record.data);
        return production;
    }
    static std::string describe(const Production& production)
    {
        return std::to_string(production.ofMainframe) + ':' + describe(production.parts) +
               (production.isDamaged ? ", damaged" : "");
    }
    static std::string describe(const Parts& parts)
    {
        std::string text;
        for (const Part& part : parts)
            text += ' ' + part.text();
        return text;
    }

    // --- the panels -------------------------------------------------------------------------------------------------

    Part partOf(int panel) const
    {
        // A panel that is off has no disks to read, so the marks noted last stand for it. The
        // keeper's keys come from the model and not from a file, hence the lock below.
        if (panel != KEEPER)
            return colleagues[panel] ? colleagues[panel]->part() : world.memory[panel];
        const ModelLock model;
        const auto inputs = CAssign::GetInstance()->record(State::application);
        std::string macros, scripts;
        io::readWhole("/appdisk/upk/mark.txt", macros);
        io::readWhole("/appdisk/satpanel/mark.txt", scripts);
        return {markOf(inputs[CAssign::placeOf(1)], inputs[CAssign::placeOf(2)]), std::atoi(macros.c_str()),
                std::atoi(scripts.c_str())};
    }
    Parts partsNow() const
    {
        Parts parts;
        for (int panel = 0; panel < PANELS; ++panel)
            parts[panel] = partOf(panel);
        return parts;
    }
    // Of the mainframe it is in the sources of two buses.
    static constexpr TCmdDestObj BUSES{CD_ME1, CCrossbar::INSTANCE};
    // The sources of program and preset are the two inputs of a mark. Records in a saved file and
    // the mainframe's own are read in the same way, so their marks can be compared.
    static int markOnBuses(std::span<const u8> record)
    {
        const auto buses = Reader(record).take<TCrossbar>();
        return markOf(buses.program.input, buses.preset.input);
    }
    int markOfMainframe() const { return markOnBuses(mainframe->unit(BUSES).record(State::operational)); }
    void changeMainframe()
    {
        // Raised before it is used, so changes don't share a mark, and 0 stays free for a part
        // that isn't there.
        const int mark = ++world.lastMark;
        mainframe->set(BUSES, CCrossbar::SetProgram, u32(firstInput(mark)));
        mainframe->set(BUSES, CCrossbar::SetPreset, u32(secondInput(mark)));
    }
    void change(int panel)
    {
        const int mark = ++world.lastMark;
        tell("panel " + std::to_string(panel + 1) + " changes to " + std::to_string(mark));
        if (panel != KEEPER)
            return colleagues[panel]->change({mark, mark, mark});
        const ModelLock model;
        // The keeper's keys are changed in the model, where partOf() reads them. Its macros and
        // scripts are files, as with the other panels.
        const auto inputs = CAssign::GetInstance()->record(State::application);
        inputs[CAssign::placeOf(1)] = static_cast<u8>(firstInput(mark));
        inputs[CAssign::placeOf(2)] = static_cast<u8>(secondInput(mark));
        io::mkdir("/appdisk/upk");
        io::mkdir("/appdisk/satpanel");
        io::writeWhole("/appdisk/upk/mark.txt", std::to_string(mark));
        io::writeWhole("/appdisk/satpanel/mark.txt", std::to_string(mark));
    }
    void switchOn(int panel)
    {
        colleagues[panel] = std::make_unique<Colleague>(panel, setup.address, world);
        world.isOn[panel] = true;
    }

    void switchOff(int panel)
    {
        tell("    panel " + std::to_string(panel + 1) + " is switched off");
        // The destructor notes the panel's part in world.memory, from which partOf() answers while
        // the panel is off.
        colleagues[panel].reset();
        world.isOn[panel] = false;
    }

    // --- a power cut ------------------------------------------------------------------------------------------------

    struct Counter {
        // The count is raised before it is compared and so is at least 1 then; -1 stands for a cut
        // or a pull that doesn't come.
        int all = 0, cutAt = -1, pullAt = -1;
    };
    // What the mainframe or another panel is just doing it does to its end.
    void awaitCut()
    {
        constexpr int PRIORITY = 21, STACK = 30000;
        // The semaphore begins empty, so the task sleeps until a datagram reaches cutAt.
        powerFails = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        taskSpawnJob("tPower", PRIORITY, STACK, [this] {
            semTake(powerFails, WAIT_FOREVER);
            cut();
        });
    }
    // A save has about 100 steps and 700 datagrams, a load 1500. Much happens with the first ones.
    void arm(Store::Kw kw)
    {
        // Both counts begin at 0 with the job. A number drawn below that the job doesn't reach has
        // no effect, and end() takes it away.
        steps = datagrams = {};
        if (kw == Store::StoreApplication && oneOf(10))
            steps.pullAt = 1 + static_cast<int>(any(120));
        // The range is drawn first and then the number in it. If any(11) gives 3, the range is 2u
        // << 3 = 16 and the number lies in 1 to 16; with 10 it lies in 1 to 2048. Small numbers
        // thus come far more often than with a single draw.
        if (kw == Store::LoadApplication && oneOf(5))
            datagrams.pullAt = 1 + static_cast<int>(any(2u << any(11)));
        // Half of the loads are armed for a cut, and a third of the other jobs.
        if (!oneOf(kw == Store::LoadApplication ? 2 : 3))
            return;
        if (kw == Store::RenameApplication || kw == Store::DeleteApplication)
            steps.cutAt = 1 + static_cast<int>(any(8));
        else if (kw == Store::StoreApplication && oneOf(2))
            steps.cutAt = 1 + static_cast<int>(any(120));
        else
            datagrams.cutAt = 1 + static_cast<int>(any(2u << any(11)));
    }
    [[noreturn]] void cut()
    {
        // The counters are cleared first, so that nothing below sets off a second cut. Then all
        // that the next life needs is put away: the stick in its folder, the panels' parts and
        // copies in world, and the mainframe in a file that live() reads.
        steps = datagrams = {};
        layAway(disk->cut(world.chance));
        for (const auto& colleague : colleagues)
            if (colleague)
                colleague->remember();
        tell("    the power fails");
        ++world.cuts;
        keep(*mainframe, folder + "/mainframe.kept");
        // _Exit() runs no destructors, as a board without power tidies nothing up, and it needn't
        // flush the streams, so that is done here. The exit status is 1 if a check has failed in
        // this life, otherwise 0.
        std::fflush(nullptr);
        std::_Exit(HasFailure());
    }

    // --- its life ---------------------------------------------------------------------------------------------------

    static CAppControl& control()
    {
        return *static_cast<CAppControl*>(CDataBase::GetInstance()->GetEntry(CAppControl::ADDRESS));
    }
    template <class... Texts>
    static void send(Store::Kw kw, const Texts&... texts)
    {
        // The messages are cleared under the same lock as the sending, so carryOut() doesn't take
        // the end of an earlier job for the end of this one. A rename passes two texts, the other
        // commands one.
        const ModelLock lock;
        control().ClearAppLoadMessages();
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, Store::ADDRESS, kw, std::string_view(texts)...);
    }
    void begin(Store::Kw kw, int name)
    {
        // The job is written into world before it is armed and sent. If the power fails, the next
        // life finds in begun and begunWith what goOnAfterCut() has to look at; 0 in begun means
        // that no job was under way.
        world.hasDied = {};
        world.begun = kw;
        world.begunWith = name;
        arm(kw);
    }
    void end()
    {
        // A number that the job hasn't reached must not cut or pull during the checks that follow
        // it.
        steps = datagrams = {};
        world.begun = 0;
    }
    // What the operator reads at the end.
    std::string carryOut(Store::Kw kw, int name)
    {
        begin(kw, name);
        send(kw, NAMES[name]);
        taskDelay(1);
        // In one job of six another panel is switched off meanwhile, and KEEPER stands for nobody.
        // any(PANELS - 1) is 0 or 1, which gives index 1 or 2.
        const int dying = oneOf(6) ? KEEPER + 1 + static_cast<int>(any(PANELS - 1)) : KEEPER;
        const s64 diesAt = ticksUp() + any(4 * SECOND);
        const auto hasEnded = [&] {
            // The condition is asked again and again while waiting. switchOff() clears isOn, so
            // this happens once, and hasDied tells the later checks about it.
            if (dying != KEEPER && world.isOn[dying] && ticksUp() >= diesAt) {
                switchOff(dying);
                world.hasDied[dying] = true;
            }
            return control().HasEnded() && control().GetAppLoadMessageCount() > 0;
        };
        expect(waitFor(5 * MINUTE, hasEnded), "nobody tells how it has ended");
        end();
        std::string told = control().GetAppLoadMessage(0);
        // When message 0 of a load doesn't speak of a failure, message 1 is taken, and that is
        // what load() compares with LOADED.
        if (kw == Store::LoadApplication && told.find("failed") == told.npos)
            told = control().GetAppLoadMessage(1);
        tell("    \"" + told + '"');
        taskDelay(SECOND);  // he reads it
        return told;
    }
    void calm()
    {
        isCalm = true;
        EXPECT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        // The phase may leave normal once more after it was reached, so it is waited for again
        // fifteen seconds later.
        taskDelay(15 * SECOND);
        EXPECT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
    }

    bool isPlugged() const
    {
        // stick is -1 until something has been loaded or saved. As plugged is 0 or 1, the first
        // comparison then fails, and -1 isn't used as an index.
        return world.stick == world.plugged && world.sticks[world.stick][world.name].isThere &&
               world.sticks[world.stick][world.name].parts == world.parts;
    }
    bool isNamed() const
    {
        const auto place = textIn(mainframe->unit(CAppSettings::ADDRESS).record<TAppSet>().storageLocation);
        return place == std::string("/bd/appli/") + NAMES[world.name];
    }
    bool isNamesake(int name) const { return world.name == name && world.stick != world.plugged; }
    void runs(int name)
    {
        // there(name) has to be up to date before this call, because the parts are copied from it.
        // Once it is known what runs, the doubts from earlier cuts are over.
        world.cuts = 0;
        world.isUnclear = false;
        world.stick = world.plugged;
        world.name = name;
        world.parts = world.sticks[world.plugged][name].parts;
    }

    Production& there(int name) { return world.sticks[world.plugged][name]; }

    // The production lies there now. Of panels that have brought nothing the operator reads one.
    void takeSaved(int name, const Parts& memory, bool isOneLeftOut = false)
    {
        const Production now = found(name);
        tell("    has " + describe(now));
        expect(now.ofMainframe == markOfMainframe(), "the mainframe's part isn't what it has");
        for (int panel = 0; panel < PANELS; ++panel) {
            const Part part = now.parts[panel], before = world.parts[panel];
            const std::string who = "panel " + std::to_string(panel + 1) + ": ";
            // Switched off during the save, it may still have brought its part before. If it
            // hasn't, the checks for a panel that is off apply.
            if (world.hasDied[panel] && part == memory[panel])
                continue;
            const bool isTold = world.has[panel] == World::ITS_PART || !hasRestarted;
            // A panel that is on and known to have its part must be saved as it is. For one that
            // is off, the part of the running production is carried over: if that was 12, then 12
            // must be saved. In the remaining cases no part, the one before and the panel's own
            // are accepted, but not a fourth.
            if (world.isOn[panel] && !isOneLeftOut && isTold)
                expect(part == memory[panel], who + "what is saved isn't what it has");
            else if (!world.isOn[panel] && isClear)
                expect(part == before, who + (part.isThere() ? "it was off, and another part is saved"
                                                             : "it was off, and its part is gone"));
            else
                expect(!part.isThere() || part == before || part == memory[panel],
                       who + "a part of another production is saved");
        }
        // In this order, because runs() takes the parts from there().
        there(name) = now;
        runs(name);
    }
    void save(int name)
    {
        tell(std::string("save ") + NAMES[name]);
        const Parts memory = partsNow();
        // A save under another name has broken off, and then something else: nobody can tell which one runs.
        isClear = isPlugged() && !world.isUnclear && (isNamed() || world.cuts < 2);
        const s64 room = disk->room;
        const bool isFull = oneOf(10);
        if (isFull)
            disk->room = any(15000);
        const std::string told = carryOut(Store::StoreApplication, name);
        // Put back before backAfterPull(), which may replace this disk by another one.
        disk->room = room;
        const bool isPulled = backAfterPull();
        const bool isOneLeftOut = told.ends_with(": save failed!");
        // When the stick was pulled, the message doesn't settle whether the production was
        // complete by then. If what lies there differs from before, it is checked like a finished
        // save.
        if (told == STORED || isOneLeftOut || (isPulled && found(name) != there(name)))
            return takeSaved(name, memory, isOneLeftOut);
        expect(found(name) == there(name), "it isn't saved, and the one before has changed");
        // A save that fails needs a cause: a full disk, a pulled stick, a panel switched off
        // during it, or a start after which the panels haven't calmed down yet.
        expect(isFull || isPulled || !isCalm || std::ranges::count(world.hasDied, true) != 0,
               "it isn't saved, and nothing was wrong");
    }

    // Panels that were on have loaded it, or still have all that they had. When that is the same, either may be so.
    void takeLoaded(const Parts& memory, const Parts& loaded, bool isLoaded)
    {
        calm();
        const Parts now = partsNow();
        tell("    the panels have" + describe(now));
        for (int panel = 0; panel < PANELS; ++panel) {
            const std::string who = "panel " + std::to_string(panel + 1) + ": ";
            const bool isNew = now[panel] == loaded[panel], isOld = now[panel] == memory[panel];
            expect(now[panel].isWhole(), who + "it has parts of two productions");
            expect(isNew || isOld, who + "it has another production's part");
            // A panel that was off still has to get its part. One for which the production has
            // none, or whose marks are no longer the old ones, has what belongs to it. If it still
            // has the old marks, it either kept them or loaded the same ones, and that can't be
            // told apart.
            if (isLoaded)
                world.has[panel] = loaded[panel].isThere() && !world.isOn[panel] ? World::NOTHING_YET
                                   : !loaded[panel].isThere() || !isOld          ? World::ITS_PART
                                                                                 : World::UNCLEAR;
        }
    }
    void load(int name)
    {
        const Production production = there(name);
        if (!production.isThere)
            return;
        tell(std::string("load ") + NAMES[name] + " with " + describe(production));
        const Parts memory = partsNow();
        const std::string told = carryOut(Store::LoadApplication, name);
        const bool isPulled = backAfterPull();
        const bool isTaken = markOfMainframe() == production.ofMainframe, isGood = told == LOADED;
        const bool hasAnyDied = std::ranges::count(world.hasDied, true) != 0;
        // A damaged production must not be taken and an intact one must. A pulled stick excuses a
        // load that wasn't taken, but not a damaged one that was.
        expect((isPulled && !isTaken) || isTaken != production.isDamaged, "the mainframe has another one");
        expect(isGood ? isTaken : !isTaken || isPulled || hasAnyDied, "it says " + told);
        // This comes before runs(), which changes the name and stick that isNamesake() looks at. A
        // load that was taken clears the doubt again in runs(); one that wasn't leaves it.
        world.isUnclear |= isNamesake(name);
        if (isTaken)
            runs(name);
        takeLoaded(memory, isTaken ? production.parts : memory, isTaken);
    }

    void rename(int from, int to)
    {
        // This also ends a rename to the same name, since the target is there already.
        if (!there(from).isThere || there(to).isThere)
            return;
        tell(std::string("rename ") + NAMES[from] + " to " + NAMES[to]);
        // After a cut the next life has to look at both names, and begunWith holds just the first.
        world.newName = to;
        begin(Store::RenameApplication, from);
        send(Store::RenameApplication, NAMES[from], NAMES[to]);
        taskDelay(SECOND);
        end();
        takeRenamed(from, to);
    }
    // Or the one, or the other.
    void takeRenamed(int from, int to)
    {
        const bool isRenamed = !found(from).isThere;
        const Production before = there(from);
        // One of the two names must be there with the contents from before, and the other must be
        // gone. Both or neither would be a rename done by half.
        expect(found(isRenamed ? to : from) == before && !found(isRenamed ? from : to).isThere, "it isn't what it was");
        if (!isRenamed)
            return;
        there(from) = {};
        there(to) = before;
        // The running production is followed to its new name, or isPlugged() would look under the
        // old one.
        if (world.stick == world.plugged && world.name == from)
            world.name = to;
    }

    void remove(int name)
    {
        if (!there(name).isThere)
            return;
        tell(std::string("delete ") + NAMES[name]);
        expect(carryOut(Store::DeleteApplication, name) == DELETED, "it isn't deleted");
        expect(!found(name).isThere, "it is still there");
        // If it was the running one, isPlugged() is false from now on, although the panels still
        // have their parts.
        there(name) = {};
    }

    // What was told as done is there for good.
    void plugAgain(int stick)
    {
        // layAway() writes to the folder of world.plugged, so the old stick is put away before the
        // number changes.
        layAway(disk->cut(world.chance));
        world.plugged = stick;
        plug();
        send(Store::SetApplicationBase, "/bd/appli");
    }
    bool backAfterPull()
    {
        // Read before plugAgain(), which replaces the disk together with its flag.
        const bool isPulled = disk->isPulled;
        if (isPulled) {
            tell("    the stick was pulled, and is back");
            plugAgain(world.plugged);
        }
        return isPulled;
    }
    void exchangeSticks()
    {
        // With index 0 plugged, the story tells of stick 2 and index 1 is plugged; with index 1 it
        // is stick 1 and index 0.
        tell("stick " + std::to_string(2 - world.plugged) + " is plugged");
        plugAgain(1 - world.plugged);
    }

    // The operator looks what has become of it.
    void goOnAfterCut()
    {
        const int name = world.begunWith;
        const Production before = there(name);
        // begun is cleared as it is read, so a further cut in here doesn't have the same job
        // looked at twice. The save below notes itself anew.
        switch (std::exchange(world.begun, u8{0})) {
        case Store::StoreApplication:
            isClear = isPlugged() && !world.isUnclear && world.cuts < 2;
            // If the disk still shows the production from before, the save hasn't come through and
            // the account in world stays as it is.
            if (found(name) != before)
                takeSaved(name, world.memory);
            if (oneOf(2)) {
                changeSome();
                save(name);
            }
            return;
        case Store::LoadApplication: {
            const bool isTaken = markOfMainframe() == before.ofMainframe;
            tell(isTaken ? "    the mainframe has loaded it" : "    the mainframe hasn't loaded it");
            // Asked before runs() and added after it, because runs() clears the doubt. Here it has
            // to remain even if the mainframe has loaded the production, unlike after a load that
            // came to its end.
            const bool isUnclear = isNamesake(name);
            if (isTaken)
                runs(name);
            world.isUnclear |= isUnclear;
            takeLoaded(world.memory, before.parts, isTaken);
            return;
        }
        case Store::RenameApplication:
            return takeRenamed(name, world.newName);
        case Store::DeleteApplication:
            // The delete may have happened or not, and the account follows the disk.
            if (!found(name).isThere)
                there(name) = {};
            return;
        default:
            return;
        }
    }

    void live(peer::Mainframe& itsMainframe, bool isFirst)
    {
        mainframe = &itsMainframe;
        hasRestarted = !isFirst;
        // The mainframe goes on from the file that cut() wrote. The panels that were on are built
        // again below from their notes in world.
        if (!isFirst)
            goOn(itsMainframe, folder + "/mainframe.kept");
        for (int panel = KEEPER + 1; panel < PANELS; ++panel)
            if (world.isOn[panel])
                switchOn(panel);
        ASSERT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; }));
        taskDelay(1);
        send(Store::SetApplicationBase, "/bd/appli");
        if (isFirst)
            for (int panel = 0; panel < PANELS; ++panel)
                change(panel);
        else
            goOnAfterCut();
        for (; world.actsLeft > 0; --world.actsLeft)
            act();
        // The panels go while the mainframe of this life is still there, before start() returns.
        colleagues = {};
    }

    void changeSome()
    {
        for (int panel = 0; panel < PANELS; ++panel)
            if (world.isOn[panel] && oneOf(2))
                change(panel);
        // The mainframe changes in each call, so a save can be told from the one before even when
        // no panel has changed. The marks are noted after that, for goOnAfterCut() to compare
        // with.
        changeMainframe();
        world.memory = partsNow();
    }

    void act()
    {
        disk->settle();
        const int another = static_cast<int>(any(PRODUCTIONS));
        changeSome();
        std::vector<int> stored;
        for (int name = 0; name < PRODUCTIONS; ++name)
            if (there(name).isThere)
                stored.push_back(name);
        // Until two productions lie on the plugged stick, the act is a save under a drawn name.
        if (stored.size() < 2)
            return save(another);
        const int name = stored[any(static_cast<unsigned>(stored.size()))];
        // Of fifteen draws four save, three load, two damage, one deletes or renames and one
        // exchanges the sticks. The remaining four, 11 to 14, switch a panel on or off.
        switch (any(15)) {
        case 0:
        case 1:
        case 2:
            return save(world.name);
        case 3:
            return save(another);
        case 4:
        case 5:
        case 6:
            return load(name);
        case 7:
        case 8:
            return damage(name);
        case 9:
            return oneOf(2) ? remove(name) : rename(name, another);
        case 10:
            return exchangeSticks();
        default:
            return turn(KEEPER + 1 + static_cast<int>(any(PANELS - 1)));
        }
    }

    void damage(int name)
    {
        Production& production = there(name);
        // The production that runs from this stick is spared.
        if (!production.isThere || (name == world.name && world.stick == world.plugged))
            return;
        tell(std::string(NAMES[name]) + " is damaged");
        Files files = disk->files();
        // The text is the one by which found() recognises a damaged production. The files go
        // through the folder onto a new disk, and the load that follows must leave the mainframe
        // with what it has.
        files[std::string("appli/") + NAMES[name] + "/mf1/state_mf.bin"] = std::make_shared<const std::string>(DAMAGED);
        layAway(files);
        plug();
        production = found(name);
        load(name);
    }

    void turn(int panel)
    {
        const std::string who = "panel " + std::to_string(panel + 1);
        if (world.isOn[panel]) {
            switchOff(panel);
            taskDelay(static_cast<int>(any(2)) * 15 * SECOND);
            return;
        }
        tell(who + " is switched on");
        const Part before = world.memory[panel];
        switchOn(panel);
        calm();
        const Part now = partOf(panel), its = world.parts[panel];
        tell("    has " + now.text());
        expect(now.isWhole(), who + " gets parts of two productions");
        // The mainframe has only a name.
        const bool isNamesake = now == there(world.name).parts[panel] && world.plugged != world.stick;
        // It may keep what it had, get the part of the running production, or get the part of the
        // namesake on the other stick.
        expect(now == before || now == its || isNamesake, who + " gets another production's part");
        // Having missed the load, it must get its part now, as the right stick is plugged and the
        // mainframe names the right place. Keeping the old part would be wrong here, though the
        // check above allows it.
        if (world.has[panel] == World::NOTHING_YET && isPlugged() && isNamed() && its.isThere())
            expect(now == its, who + " doesn't get its part");
        if (world.has[panel] == World::NOTHING_YET)
            world.has[panel] = now == its && isPlugged() ? World::ITS_PART : World::UNCLEAR;
    }

    World& world;
    peer::Mainframe* mainframe = nullptr;
    std::shared_ptr<ForgetfulDisk> disk;
    // The place of KEEPER stays empty, because that panel is the running one itself. At the other
    // places a null pointer means that the panel is off.
    std::array<std::unique_ptr<Colleague>, PANELS> colleagues;
    Counter steps, datagrams;
    SEM_ID powerFails = nullptr;
    bool isClear = false;       // what runs, to who saves
    bool isCalm = false;        // since the power is there again
    bool hasRestarted = false;  // and has forgotten whose load has failed
    s64 servesAt = 0;           // its board has begun later than the others see it
};

// The seeds are dealt out to eight test cases by their remainder: seed 19 goes to case 3, since 19
// % 8 is 3. The range of cases uses the same constant, so a seed belongs to exactly one of them.
constexpr int AT_ONCE = 8;
class RandomLives : public testing::TestWithParam<unsigned> {};
INSTANTIATE_TEST_SUITE_P(Of, RandomLives, testing::Range(0u, unsigned{AT_ONCE}));

}  // namespace

TEST_P(RandomLives, HaveOneProduction)
{
    for (const unsigned seed : seedsOf(setting("SEEDS", 8u)))
        if (seed % AT_ONCE == GetParam()) {
            // Adds the seed to the failures reported in this scope, which is the number to give as
            // SEED to repeat that life alone.
            SCOPED_TRACE("seed " + std::to_string(seed));
            Studio(seed).play();
        }
}
