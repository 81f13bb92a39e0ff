// What is connected to the switcher, at work: the panel asks, the mainframe's machines run, and the panel's objects
// follow what they report.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/core/video_standard.h"
#include "com/devices/machine_port.h"
#include "com/devices/ram_recorder.h"
#include "com/devices/router.h"
#include "com/messages/command.h"
#include "com/settings/mainframe_environment.h"
#include "platform/io/io.h"
#include "platform/net/transfer.h"
#include "tests/panel/running_panel.h"
#include "tests/ticks.h"

#include <filesystem>

namespace {

// Sends requests to tapes, players and recorder channels and reads the outcome from the panel's
// own objects after a pause or a polled wait. ask sends one command under the model lock and get
// finds the object that shows the result, so nothing is checked on the machines themselves. Within
// a test the steps build on each other: marks, clips and stills made by one request are used by
// the next. Tests that need a certain mainframe set its type before they go live.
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
        // The lock ends with this function, so the test doesn't hold it while it waits for the
        // answer.
        const ModelLock model;
        CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, object, kw, values...);
    }
};

constexpr TCmdDestObj TAPE{CD_RECORDER, 1}, PLAYER{CD_RECORDER, 2}, CHANNEL{CD_RECORDER, 0x10};
constexpr u8 PLAY = 1, STILL = 5, RECORD = 9, RECORD_NEW = 17;
using Kw = CVqVtrDev::Kw;
using Time = TBinaryTime::Bcd;

TEST_F(Machines, ATapePlaysAndIsFoundAgainAtItsMark)
{
    live([](peer::Mainframe&) {
        const auto& tape = get<CVtrCtl>(TAPE);
        EXPECT_EQ(tape.statusText(), "TC 10:00:00:00  ");
        ask(TAPE, Kw::TapeMotion, PLAY);
        // The quarter second keeps the check away from the change of a second: after 2.25 s the
        // tape shows 10:00:02 and some frames, and the 11 characters compared stop before the
        // frames.
        taskDelay(2 * SECOND + SECOND / 4);
        EXPECT_EQ(tape.statusText().substr(0, 11), "TC 10:00:02") << tape.statusText();
        EXPECT_EQ(tape.GetCurrentTMCStatus(), PLAY);

        // Times are BCD, so the hex digits read as they are shown: 0x10, 0x00, 0x30, 0x12 is
        // 10:00:30:12.
        ask(TAPE, Kw::InMark, u8{1}, Time{0x10, 0x00, 0x30, 0x12});
        ask(TAPE, Kw::Goto, u8{0});
        taskDelay(SECOND / 10);
        EXPECT_TRUE(tape.hasInMark() && tape.isGoingTo());
        EXPECT_TRUE(waitFor(5 * SECOND, [&] { return !tape.isGoingTo(); }));
        EXPECT_EQ(tape.statusText(), "TC 10:00:30:12  ");
        EXPECT_EQ(tape.GetCurrentTMCStatus(), VTR_STILL);

        // Unlike the search for the mark, this one carries its own time. 10:50 is far enough away
        // that the tape is still searching when the shuttle command breaks it off.
        ask(TAPE, Kw::Goto, u8{2}, Time{0x10, 0x50, 0x00, 0x00});
        taskDelay(SECOND / 10);
        EXPECT_TRUE(tape.isGoingTo());
        ask(TAPE, Kw::TapeMotion, u8{TAPE_SHUTTLE});
        taskDelay(SECOND / 10);
        EXPECT_FALSE(tape.isGoingTo());
        EXPECT_NE(tape.directionLamps(), CVqVtrDev::NO_DIRECTION);
    });
}

TEST_F(Machines, AMarkKeepsItsTimeInEachStandardAndCanBeCleared)
{
    setup.type = 0x84;
    live([](peer::Mainframe&) {
        constexpr u8 THERE = 1, NOWHERE = 2;
        const auto& tape = get<CVtrCtl>(TAPE);
        for (const u16 standard : {u16{VS_625}, u16{VS_525}}) {
            // 24 is the last frame of a second with 25 frames, and 28 exists only where a second
            // has 30. A mark converted at the wrong rate would come out as another time.
            const Time time{0x10, 0x00, 0x30, standard == VS_625 ? u8{0x24} : u8{0x28}};
            ask(CMfEnvironment::ADDRESS, CMfEnvironment::Standard, standard);
            taskDelay(SECOND / 10);
            ask(TAPE, Kw::InMark, THERE, time);
            ask(TAPE, Kw::Goto, u8{0});
            taskDelay(SECOND / 10);
            EXPECT_TRUE(tape.hasInMark() && waitFor(5 * SECOND, [&] { return !tape.isGoingTo(); }));
            EXPECT_EQ(tape.statusText(), standard == VS_625 ? "TC 10:00:30:24  " : "TC 10:00:30:28  ");
            // No time follows here, because the mark is being taken away; the next round then
            // starts without one.
            ask(TAPE, Kw::InMark, NOWHERE);
            taskDelay(SECOND / 10);
            EXPECT_FALSE(tape.hasInMark());
        }
    });
}

TEST_F(Machines, ATapeThatALeverHasWoundToItsEndStaysWithTheLever)
{
    live([](peer::Mainframe&) {
        const auto& tape = get<CVtrCtl>(TAPE);
        ask(TAPE, Kw::TransportTBar, s16{0});
        ask(TAPE, Kw::TapeMotion, u8{SHUTTLE});
        taskDelay(SECOND);
        EXPECT_EQ(tape.GetCurrentTMCStatus(), VTR_SHUTTLE_STILL);
        ask(TAPE, Kw::TransportTBar, s16{0x6000});
        // The status must still be one of the shuttle's, one above its standstill, and not the
        // plain still that a finished search leaves.
        taskDelay(SECOND);
        EXPECT_EQ(tape.GetCurrentTMCStatus(), VTR_SHUTTLE_STILL + 1);
        EXPECT_NE(tape.statusText(), "TC 10:00:00:00  ");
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
        // The list belongs to the folder: 4 clips before, 40 in the archive. The file chosen
        // before the change stays the active one.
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
            // An empty clip list means that the names stand in the tables, so one function serves
            // both types. It is evaluated anew at each call, since the list fills up while the
            // test runs.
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
            // Where pictures come in a list, stills are numbered from 0x8000, so still 2 is shown
            // as 0x8002.
            EXPECT_EQ(get<CRamRecChannel>(CHANNEL).value(CRamRecChannel::LoadStill), type == 0x71 ? 2 : 0x8002);
            ask(CRamRecCommon::ADDRESS, CRamRecCommon::RenameClip, u16{7}, std::string_view("Interview"));
            ask(CRamRecCommon::ADDRESS, CRamRecCommon::ClipDelete, u16{1});
            taskDelay(SECOND / 10);
            EXPECT_EQ(nameOf(7), "Interview");
            EXPECT_EQ(nameOf(1), "");
            mainframe.takeCommands();
        });
    }
}

// A new clip has a place of its own, and what lies outside its marks goes when it is trimmed.
TEST_F(Machines, AChannelShowsWhatItHasRecorded)
{
    constexpr u8 TRIM = 18, NEXT = 14, KEY_TOO = 1;
    for (const u8 type : {0x71, 0x81}) {
        SCOPED_TRACE(int{type});
        setup.type = type;
        live([&](peer::Mainframe&) {
            const auto& recorder = get<CRamRecCommon>(CRamRecCommon::ADDRESS);
            const auto& channel = get<CRamRecChannel>(CHANNEL);
            const u16 firstStill = type == 0x71 ? 0 : 0x8000;
            // The pause is part of each command here, so the check that follows sees the reported
            // result.
            const auto tell = [](auto... command) {
                ask(command...);
                taskDelay(SECOND / 10);
            };
            const auto length = [&](int clip) {
                return type == 0x71 ? recorder.tables().clipLengths[clip] + 0
                                    : recorder.GetClipList().GetLengthOfClip(clip);
            };
            taskDelay(SECOND / 10);
            EXPECT_NE(recorder.value(CRamRecCommon::FreeMemory), 0) << "the operator sees how much he can record";
            tell(CHANNEL, CRamRecChannel::RecordLen, Time{0, 0, 0x02, 0});
            tell(CHANNEL, Kw::TapeMotion, RECORD_NEW);
            // What is asked for and what is reported differ: RECORD_NEW picks a place for the
            // clip, and then the channel simply records.
            EXPECT_EQ(channel.value(Kw::TapeMotion), RECORD);
            // 2 seconds of 25 frames make 50. The clip has gone to place 4 without being told so.
            EXPECT_TRUE(waitFor(3 * SECOND, [&] { return length(4) == 50; })) << "it ends by itself";
            EXPECT_EQ(channel.value(CRamRecChannel::LoadClip), 4);
            tell(CHANNEL, Kw::InMark, u8{1}, Time{0, 0, 0, 0x10});
            tell(CHANNEL, Kw::OutMark, u8{1}, Time{0, 0, 0x01, 0});
            tell(CHANNEL, Kw::TapeMotion, TRIM);
            // The in mark is at frame 10, BCD 0x10, and the out mark at 1 second, frame 25, so 25
            // - 10 = 15 frames are left. The marks are used up by the trim.
            EXPECT_EQ(length(4), 15);
            EXPECT_FALSE(channel.hasInMark() || channel.hasOutMark());

            tell(CRamRecCommon::ADDRESS, CRamRecCommon::SetVideoKeyMode1, KEY_TOO);
            tell(CHANNEL, CRamRecChannel::RecordStill, u16(firstStill + 7));
            EXPECT_EQ(recorder.GetStillName(7), "Still 7");
            // The key of a still is found in two ways: as a number of its own in the tables, or as
            // a part of the clip's entry in the list.
            EXPECT_TRUE(type == 0x71 ? recorder.GetKeyHWStill(7) != TRamRecTables::NONE
                                     : recorder.GetClipList().GetClip(firstStill + 7)->key.has_value());
            tell(CHANNEL, Kw::TapeMotion, NEXT);
            EXPECT_EQ(channel.value(CRamRecChannel::LoadStill), firstStill)
                << "behind the last one comes the first one";
            // The channel has just moved on to this still, so deleting it takes away what it
            // shows.
            tell(CHANNEL, CRamRecChannel::StillDelete, firstStill);
            EXPECT_EQ(recorder.GetStillName(0), "");
            EXPECT_EQ(channel.value(CRamRecChannel::LoadClip), 0xFFFF) << "it shows nothing any more";
        });
    }
}

TEST_F(Machines, TwoChannelsRecordAClipEach)
{
    // It is static so that the lambda can use it without a capture; copying it into the list below
    // binds a reference to it.
    static constexpr TCmdDestObj OTHER{CD_RECORDER, 0x12};
    setup.type = 0x81;
    live([](peer::Mainframe&) {
        const auto clipOn = [](TCmdDestObj channel) {
            return get<CRamRecChannel>(channel).value(CRamRecChannel::LoadClip);
        };
        // There is no pause between the two requests, so the second channel must find a free place
        // while the first recording has hardly begun.
        for (const TCmdDestObj channel : {CHANNEL, OTHER})
            ask(channel, Kw::TapeMotion, RECORD_NEW);
        taskDelay(SECOND);
        EXPECT_NE(clipOn(CHANNEL), clipOn(OTHER));
    });
}

TEST_F(Machines, ARecordingEndsWhenTheMemoryIsFull)
{
    setup.type = 0x81;
    live([](peer::Mainframe&) {
        ask(CHANNEL, CRamRecChannel::RecordLen, Time{0, 0x05, 0, 0});
        ask(CHANNEL, Kw::TapeMotion, RECORD_NEW);
        const auto& recorder = get<CRamRecCommon>(CRamRecCommon::ADDRESS);
        const auto isFull = [&] { return recorder.value(CRamRecCommon::FreeMemory) == 0; };
        // Five minutes are asked for, but the memory has to run out within two, after which the
        // channel stands still by itself.
        EXPECT_TRUE(waitFor(120 * SECOND, isFull)) << "there is no room for five minutes";
        EXPECT_EQ(get<CRamRecChannel>(CHANNEL).value(Kw::TapeMotion), STILL);
    });
}

// The answer has the reason in place of the second number.
TEST_F(Machines, AnHDRecorderSaysWhatItCantMove)
{
    constexpr u16 LOGO = 0x8000, MAP = 0x8001, OCCUPIED = 0xFFFF, NAME_EXISTS = 0xFFFE, TOO_LONG = 0xFFFD,
                  HAS_KEY = 0xFFFB;
    constexpr u8 JOIN = 0, SPLIT = 1;
    setup.type = 0x81;
    live([&](peer::Mainframe&) {
        const auto& recorder = get<CRamRecCommon>(CRamRecCommon::ADDRESS);
        // The + 0 makes a plain number of the stored field. The answer stays in the tables until
        // another one replaces it, so the order of the calls below matters.
        const auto answerTo = [&](auto... command) {
            ask(CRamRecCommon::ADDRESS, command...);
            taskDelay(SECOND / 10);
            return recorder.tables().images[1] + 0;
        };
        constexpr u8 MOVE = CRamRecCommon::MoveImage, KEY = CRamRecCommon::JoinSplitKey;
        EXPECT_EQ(answerTo(MOVE, u16{1}, u16{2}, u8{0}), OCCUPIED);
        EXPECT_EQ(answerTo(MOVE, u16{1}, u16{0x8010}, u8{0}), TOO_LONG);
        EXPECT_EQ(answerTo(MOVE, LOGO, u16{9}, u8{0}), 9);
        EXPECT_EQ(recorder.GetClipList().GetNameClip(9), "Logo");
        // A rename leaves the answer alone, so the 9 of the move before is still there. The still
        // is now called Logo like clip 9, which is why it can't be moved among the clips next.
        EXPECT_EQ(answerTo(CRamRecCommon::RenameStill, MAP, u8{4}, std::array<char, 4>{'L', 'o', 'g', 'o'}), 9);
        EXPECT_EQ(answerTo(MOVE, MAP, u16{10}, u8{0}), NAME_EXISTS);
        EXPECT_EQ(answerTo(KEY, JOIN, u16{1}, u16{2}, u8{0}), HAS_KEY);
        EXPECT_EQ(answerTo(KEY, JOIN, u16{1}, u16{20}, u8{0}), OCCUPIED) << "or rather empty";
        // Clip 2 refused to serve as a key because it has one itself. Split off, that key becomes
        // clip 20; joined to clip 1 it disappears from the list as a clip of its own.
        EXPECT_EQ(answerTo(KEY, SPLIT, u16{2}, u16{20}, u8{0}), 20);
        EXPECT_EQ(recorder.GetClipList().GetNameClip(20), "Bumper key");
        EXPECT_EQ(answerTo(KEY, JOIN, u16{1}, u16{20}, u8{0}), 20);
        EXPECT_TRUE(recorder.GetClipList().GetClip(1)->key && !recorder.GetClipList().FindClip(20));
    });
}

TEST_F(Machines, TheDiskIsMountedAndCopiedTo)
{
    setup.disk = (std::filesystem::path(folder) / "disk").string();
    setup.filesPassword = "word";
    live([&](peer::Mainframe&) {
        ASSERT_EQ(nfs2Mount(setup.address, "/hd0", "/mfhdd"), OK);
        int control = -1, data = -1;
        ASSERT_EQ(ftpXfer(setup.address, "ram", "word", "", "STOR %s", "/hd0/clips", "news", &control, &data), OK);
        EXPECT_EQ(io::write(data, "a clip", 6), 6);
        // In an FTP transfer of this kind the end of the data connection marks the end of the
        // file, so it must be closed before the final reply is read. A first digit of 2 means that
        // the transfer is complete.
        io::close(data);
        EXPECT_EQ(ftpReplyGet(control), 2);
        io::close(control);
        std::string clip;
        // The file went in by FTP under /hd0 and is read back through the NFS mount, so both must
        // lead to the same folder.
        EXPECT_EQ(io::readWhole("/mfhdd/clips/news", clip), OK);
        EXPECT_EQ(clip, "a clip");
    });
}

}  // namespace
