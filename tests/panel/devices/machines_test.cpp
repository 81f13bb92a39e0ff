// What is connected to the switcher, at work: the panel asks, the mainframe's machines run, and the panel's objects
// follow what they report.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/devices/machine_port.h"
#include "com/devices/ram_recorder.h"
#include "com/devices/router.h"
#include "com/messages/command.h"
#include "platform/io/io.h"
#include "platform/net/transfer.h"
#include "tests/panel/running_panel.h"

#include <filesystem>

namespace {

class Machines : public RunningPanel {
protected:
    template <class Object>
    static Object& get(TCmdDestObj address)
    {
        Object* const object = CDataBase::GetInstance()->GetEntry(address);
        return *object;
    }
    template <class... Values>
    static void ask(TCmdDestObj object, u8 kw, const Values&... values)
    {
        const ModelLock model;
        CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, object, kw, values...);
    }
};

constexpr TCmdDestObj TAPE{CD_RECORDER, 1}, PLAYER{CD_RECORDER, 2}, CHANNEL{CD_RECORDER, 0x10};
constexpr u8 PLAY = 1, STILL = 5, RECORD = 9;
constexpr int SECOND = 200;
using Kw = CVqVtrDev::Kw;
using Time = TBinaryTime::Bcd;

TEST_F(Machines, ATapePlaysAndIsFoundAgainAtItsMark)
{
    live([](peer::Mainframe&) {
        const auto& tape = get<CVtrCtl>(TAPE);
        EXPECT_EQ(tape.statusText(), "TC 10:00:00:00  ");
        ask(TAPE, Kw::TapeMotion, PLAY);
        taskDelay(2 * SECOND + SECOND / 4);
        EXPECT_EQ(tape.statusText().substr(0, 11), "TC 10:00:02") << tape.statusText();
        EXPECT_EQ(tape.GetCurrentTMCStatus(), PLAY);

        ask(TAPE, Kw::InMark, u8{1}, Time{0x10, 0x00, 0x30, 0x12});
        ask(TAPE, Kw::Goto, u8{0});
        taskDelay(SECOND / 10);
        EXPECT_TRUE(tape.hasInMark() && tape.isGoingTo());
        EXPECT_TRUE(waitFor(5 * SECOND, [&] { return !tape.isGoingTo(); }));
        EXPECT_EQ(tape.statusText(), "TC 10:00:30:12  ");
        EXPECT_EQ(tape.GetCurrentTMCStatus(), VTR_STILL);
    });
}

TEST_F(Machines, APlayerTellsItsClipsAndLoadsOne)
{
    live([](peer::Mainframe&) {
        const auto& player = get<CVtrCtl>(PLAYER);
        EXPECT_TRUE(player.hasFiles() && !player.isUpdating());
        ASSERT_EQ(player.clips().size(), 4u);
        EXPECT_EQ(player.clips()[1].name, "Weather");
        ask(PLAYER, Kw::StartFile, u8{0}, std::string_view("Goals"));
        ask(PLAYER, Kw::WorkingFolder, u8{0}, u8{0}, std::string_view("archive"));
        taskDelay(SECOND / 5);
        EXPECT_EQ(player.GetActiveFileID(), "Goals");
        EXPECT_EQ(player.GetWorkingFolder(), "archive");
        EXPECT_EQ(player.clips().size(), 40u) << "they come in pieces";
    });
}

TEST_F(Machines, TheRecorderKeepsWhatItsChannelsRecord)
{
    for (const u8 type : {0x71, 0x81}) {  // its pictures come in tables, or in a list
        setup.type = type;
        live([&](peer::Mainframe& mainframe) {
            taskDelay(SECOND / 10);
            const auto& recorder = get<CRamRecCommon>(CRamRecCommon::ADDRESS);
            const auto nameOf = [&](int clip) {
                return std::string(recorder.GetClipList().all().empty()
                                       ? terminatedIn(recorder.tables().clips[clip].name)
                                       : recorder.GetClipList().GetNameClip(clip));
            };
            EXPECT_EQ(nameOf(1), "Opener") << int{type};
            EXPECT_EQ(recorder.GetStillName(1), "Map");
            EXPECT_EQ(recorder.GetClipList().all().empty(), type == 0x71);

            ask(CHANNEL, CRamRecChannel::RecordClip, u16{7});
            ask(CHANNEL, Kw::TapeMotion, RECORD);
            taskDelay(SECOND);
            ask(CHANNEL, Kw::TapeMotion, u8{0});
            taskDelay(SECOND / 10);
            EXPECT_EQ(nameOf(7), "Clip 7");
            ask(CHANNEL, CRamRecChannel::LoadStill, u16{2});
            taskDelay(SECOND / 10);
            EXPECT_EQ(get<CRamRecChannel>(CHANNEL).value(CRamRecChannel::LoadStill), 2);
            ask(CRamRecCommon::ADDRESS, CRamRecCommon::RenameClip, u16{7}, std::string_view("Interview"));
            ask(CRamRecCommon::ADDRESS, CRamRecCommon::ClipDelete, u16{1});
            taskDelay(SECOND / 10);
            EXPECT_EQ(nameOf(7), "Interview");
            EXPECT_EQ(nameOf(1), "");
            mainframe.takeCommands();
        });
    }
}

TEST_F(Machines, TheDiskIsMountedAndCopiedTo)
{
    setup.disk = (std::filesystem::path(folder) / "disk").string();
    setup.filesPassword = "word";
    live([&](peer::Mainframe&) {
        ASSERT_EQ(nfs2Mount(setup.address, "/hd0", "/mfhdd"), OK);
        int control = -1, data = -1;
        ASSERT_EQ(ftpXfer(setup.address, "target", "word", "", "STOR %s", "/hd0/clips", "news", &control, &data), OK);
        EXPECT_EQ(io::write(data, "a clip", 6), 6);
        io::close(data);
        EXPECT_EQ(ftpReplyGet(control), 2);
        io::close(control);
        std::string clip;
        EXPECT_EQ(io::readWhole("/mfhdd/clips/news", clip), OK);
        EXPECT_EQ(clip, "a clip");
    });
}

}  // namespace
