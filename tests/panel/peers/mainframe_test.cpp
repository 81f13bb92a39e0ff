// Whatever a key or page asks of the mainframe, its stand-in carries out and reports: the panel's model shows it.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/effects/channel.h"
#include "com/effects/dve_channel.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "com/memory/registers.h"
#include "com/model/async_detector.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/bus_correction.h"
#include "com/model/color_background.h"
#include "com/model/crossbar.h"
#include "com/model/input.h"
#include "com/model/keyer.h"
#include "com/model/me_settings.h"
#include "com/model/scaler.h"
#include "com/model/substitution.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/network/attach.h"
#include "com/remote/aux_panel.h"
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "com/state/state_area.h"
#include "com/system/mainframe_misc.h"
#include "com/system/system.h"
#include "panel/state/panel_state.h"
#include "peers/mainframe/applications.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/memories.h"
#include "tests/panel/running_panel.h"

namespace {

// Sends commands as the keys, pages and levers of a panel would, and checks what the panel's model
// shows after the mainframe has reported back. say sends and waits, shown reads one value, and ask
// does both and compares; long tests are tables of Asked rows in which a row starts from what the
// rows before it have left. moveLever lets the mainframe obey a message with a panel number of its
// choice, for levers of other panels. Where levers stand is remembered in leverPlace, outside the
// tests, so the places sent depend on where the same lever was left.
constexpr TCmdDestObj KEYER{CD_ME1, 0x20}, CROSSBAR{CD_ME1, 1}, TRANSITION{CD_ME1, CTransi::INSTANCE},
    WIPE{CD_ME1, FIRST_WIPE}, MISC{CD_MAINFRAME, 0x10}, SETTINGS{CD_ME1, 0x40}, SUBSTITUTION{CD_SUBSTITUTION, 2},
    APPLICATION{CD_APPLICATION, 0}, AUX_PANEL{CD_AUX_PANEL, 1}, AUX{CD_AUX_BUS, 1}, SCALER{CD_INPUT_SCALER, 1},
    FIRST_INPUT{CD_INPUT, 1};
constexpr EArgClass SET = AC_SET_ABSOLUTE, STEP = AC_INCREMENT, EVENT = AC_EVENT;

// One command, with its data as the bytes that go out. Numbers have their low byte first: {7, 0}
// is 7, and {0, 0x30} is 0x3000.
struct Said {
    TCmdDestObj object;
    u8 kw;
    EArgClass argumentClass;
    std::vector<u8> data;
};

// Remembers where the hand has left a lever, for each pair of panel and object. A lever that has
// not been asked for yet starts at 0. The map is static and outlives a single test; callers may
// assign through the reference to move a lever without sending anything.
int& leverPlace(u32 panel, TCmdDestObj object)
{
    static std::map<std::pair<u32, unsigned>, int> all;
    return all[{panel, object.word()}];
}

// A hand leads a lever through all places: these are those that a panel tells on the way from where it is.
std::vector<Stored<s16>> placesTo(u32 panel, TCmdDestObj object, int position)
{
    constexpr int ON_THE_WAY = VC_AMOUNT_MAX / 16;
    int& place = leverPlace(panel, object);
    std::vector<Stored<s16>> all;
    // The limit per step is 0x7FFF / 16 = 2047, so a way from 0 to 0x1000 gives 2047, 4094 and
    // 4096. The loop runs at least once: a lever that is already there still tells its place. The
    // last value stays in leverPlace as the start of the next way.
    do {
        place = std::clamp(position, place - ON_THE_WAY, place + ON_THE_WAY);
        all.emplace_back(static_cast<s16>(place));
    } while (place != position);
    return all;
}

void say(const Said& said)
{
    // Keyword numbers belong to a class and may mean something else in another one, so the
    // instance is checked along with the keyword.
    const bool isLever = said.kw == CTransi::Fader && said.object.co == CTransi::INSTANCE;
    const bool isOfMemory = said.kw == CMemo::TBar && said.object.co == CMemo::INSTANCE;
    const auto send = [&](const auto& data) {
        // The lock is taken for one message at a time and is free again between the places of a
        // lever and during the pause at the end.
        const ModelLock model;
        CCommandSender().Send(TO_MAINFRAME, said.argumentClass, said.object, said.kw, data);
    };
    // Both kinds of lever are sent as a row of places, and the two data bytes are put together for
    // it: {0, 0x30} gives 0 | 0x30 << 8 = 0x3000. Panel 0 stands for the panel under test.
    // Anything else goes out in one message with its bytes unchanged.
    if (isLever || isOfMemory)
        for (const Stored<s16>& place : placesTo(0, said.object, said.data[0] | said.data[1] << 8))
            send(place);
    else
        send(std::span<const u8>(said.data));
    // Eight ticks are meant for the way there and the report back. What runs longer, such as an
    // automatic transition, needs a wait of its own in the test.
    taskDelay(8);
}

// Reads the panel's model, not the mainframe's, so a value is seen here only after it has been
// reported. The index picks one of several values under a keyword, such as the amount of one video
// component. The object must exist, as the result is used at once.
Number shown(TCmdDestObj object, u8 kw, int index = 0)
{
    return CDataBase::GetInstance()->GetEntryMsgTarget(object)->value(kw, index);
}

// A command and the one value that proves it. The value may belong to another object than the
// command: a cut on the transition is checked at the crossbar's program bus. Rows that leave out
// the index look at the first value.
struct Asked {
    TCmdDestObj object;
    u8 kw;
    EArgClass argumentClass;
    std::vector<u8> data;
    TCmdDestObj shownBy;
    u8 shownKw;
    Number after;
    int index = 0;
};

// The value is read once, after the pause in say, and not polled. A failure names the object that
// shows the value as class, instance and keyword, and then the keyword and bytes that were sent.
void ask(const Asked& asked)
{
    say({asked.object, asked.kw, asked.argumentClass, asked.data});
    EXPECT_EQ(shown(asked.shownBy, asked.shownKw, asked.index), asked.after)
        << int{asked.shownBy.cd} << '/' << int{asked.shownBy.co} << '.' << int{asked.shownKw} << " after "
        << int{asked.kw} << ' ' << testing::PrintToString(asked.data);
}

// As it comes from one of several panels.
void moveLever(peer::Mainframe& mainframe, u32 panel, TCmdDestObj object, u8 kw, int position)
{
    // The loop's place is captured by value, because the work is only handed over here and may run
    // after the loop has gone on.
    for (const Stored<s16>& place : placesTo(panel, object, position))
        mainframe.after(0, [&mainframe, panel, object, kw, place] {
            CVideoObjectMsg msg;
            msg.destination = object;
            msg.kw = kw;
            msg.argumentClass = SET;
            // The sender is what tells the lever of one panel from that of another; the object and
            // keyword are the same for all of them.
            msg.sender = panel;
            // The message only points at its bytes. They belong to the lambda's own copy of the
            // place, which lives until obey has returned.
            msg.data = {reinterpret_cast<const u8*>(&place), sizeof place};
            peer::obey(mainframe, msg);
        });
    taskDelay(8);
}

// One long session: a row may count on the rows above it and must not be moved alone. Preset 7 and
// a cut bring input 7 to the program bus; then the lever, taken to its end, swaps the buses again
// and the program shows 0. The reset near the end clears the preset, and its undo brings back the
// 7 that the transfer to the other M/E needs.
TEST_F(RunningPanel, SeesAllCarriedOut)
{
    setup.type = 0x84;
    live([&](peer::Mainframe&) {
        taskDelay(20);  // it asks for the options
        // The crop is a float that is compared by its bits: {0, 0, 0x80, 0xC0} is 0xC0800000 or
        // -4.0, and a step of 128 makes it 0xC0780000 or -3.875, so a step counts 1/1024. For the
        // key memory, source 4 starts with the 50 of source 3 and then gets 9; going back and
        // forth must show 50 and 9 again.
        constexpr TCmdDestObj HALF_CROSSBAR{CD_HALF_ME, CCrossbar::INSTANCE};
        // clang-format off
        const Asked all[] = {
            {KEYER, CKey::KeyMode, SET, {1}, KEYER, CKey::KeyModeDisplay, 0x10},
            {KEYER, CKey::KeyMode, SET, {0x12}, KEYER, CKey::KeyModeDisplay, 0x22},
            {KEYER, CKey::KeyMode, SET, {2}, KEYER, CKey::KeyMode, 2},
            {KEYER, CKey::ColorCancel2, SET, {0}, KEYER, CKey::ColorCancel2, 0},
            {KEYER, CKey::ColorCancel1, SET, {1}, KEYER, CKey::ColorCancel2, 0},
            {KEYER, CKey::NoiseReductionOn, EVENT, {}, KEYER, CKey::ColorCancel2, 1},
            {KEYER, CKey::NoiseReductionOn, EVENT, {}, KEYER, CKey::ColorCancel1, 0},
            {KEYER, CKey::DynColorCancel, SET, {2}, KEYER, CKey::DynColorCancel, 2},
            {KEYER, CKey::PSSPos, SET, {99, 0}, KEYER, CKey::PSSPos, 99},
            {KEYER, CKey::PSSReset, EVENT, {}, KEYER, CKey::PSSPos, 0},

            // Each source of a keyer has settings of its own.
            {KEYER, CKey::KeyMemoryOn, SET, {1}, KEYER, CKey::KeyMemoryOn, 1},
            {KEYER, CKey::FillSource, SET, {3, 0, 0, 0}, KEYER, CKey::FillSource, 3},
            {KEYER, CKey::PSSPos, SET, {50, 0}, KEYER, CKey::PSSPos, 50},
            {KEYER, CKey::KeyMemorySave, EVENT, {}, KEYER, CKey::PSSPos, 50},
            {KEYER, CKey::FillSource, SET, {4, 0, 0, 0}, KEYER, CKey::PSSPos, 50},
            {KEYER, CKey::PSSPos, SET, {9, 0}, KEYER, CKey::PSSPos, 9},
            {KEYER, CKey::FillSource, SET, {3, 0, 0, 0}, KEYER, CKey::PSSPos, 50},
            {KEYER, CKey::FillSource, SET, {4, 0, 0, 0}, KEYER, CKey::PSSPos, 9},
            {KEYER, CKey::KeyMemoryOn, SET, {0}, KEYER, CKey::KeyMemoryOn, 0},

            {WIPE, CWipe::HMulti, SET, {7, 0}, WIPE, CWipe::HMulti, 7},
            {WIPE, CWipe::ResetModifiers, EVENT, {}, WIPE, CWipe::HMulti, 0},
            {WIPE, CWipe::PositionOn, SET, {1}, WIPE, CWipe::PositionOn, 1},
            {WIPE, CWipe::PositionH, SET, {7, 0}, WIPE, CWipe::PositionH, 7},
            {WIPE, CWipe::PositionV, SET, {8, 0}, WIPE, CWipe::PositionV, 8},
            {WIPE, CWipe::PositionCenter, SET, {1}, WIPE, CWipe::PositionH, 0},
            {WIPE, CWipe::PositionV, AC_READ, {}, WIPE, CWipe::PositionV, 8},
            {WIPE, CWipe::PatternNo, SET, {122, 0}, WIPE, CWipe::PatternNo, 122},
            {MISC, CMFMisc::TransferObject, EVENT, {0, CD_ME2, 0x10, CD_ME1, 0x10}, WIPE, CWipe::PatternNo, 1},
            {WIPE, CWipe::PatternNo, AC_READ, {}, WIPE, CWipe::PatternNo, 1},

            {APPLICATION, CAppSettings::ProductionCrop4To3Left, SET, {0, 0, 0x80, 0xC0}, APPLICATION,
             CAppSettings::ProductionCrop4To3Left, 0xC0800000},
            {APPLICATION, CAppSettings::ProductionCrop4To3Left, STEP, {128, 0}, APPLICATION,
             CAppSettings::ProductionCrop4To3Left, 0xC0780000},
            {APPLICATION, CAppSettings::ProductionCropUnity, EVENT, {}, APPLICATION,
             CAppSettings::ProductionCrop4To3Left, 0xC085C28F},
            {APPLICATION, CAppSettings::VIntervalBlackHD, SET, {6, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0},
             APPLICATION, CAppSettings::VIntervalBlackHD, 2},

            {CROSSBAR, CCrossbar::SetPreset, SET, {7, 0, 0, 0}, CROSSBAR, CCrossbar::SetPreset, 7},
            {TRANSITION, CTransi::Cut, EVENT, {0}, CROSSBAR, CCrossbar::SetProgram, 7},
            {TRANSITION, CTransi::NextTrans, STEP, {VC_KEY_1, 1}, CROSSBAR, CCrossbar::SetProgram, 7},
            {TRANSITION, CTransi::Fader, SET, {0, 64}, TRANSITION, CTransi::VCAmount, 0x4000, VC_KEY_1},
            {TRANSITION, CTransi::Fader, SET, {255, 127}, CROSSBAR, CCrossbar::SetProgram, 0},

            {HALF_CROSSBAR, CCrossbar::SetPreset, SET, {5, 0, 0, 0}, HALF_CROSSBAR, CCrossbar::SetPreset, 5},
            {{CD_HALF_ME, CTransi::INSTANCE}, CTransi::Cut, EVENT, {0}, HALF_CROSSBAR, CCrossbar::SetProgram, 5},

            {AUX, CAuxCrosspoint::TitleLeft, SET, {7, 0}, AUX, CAuxCrosspoint::TitleLeft, 7},
            {AUX, CAuxCrosspoint::TitleDefault, EVENT, {}, AUX, CAuxCrosspoint::TitleLeft, 0},
            {SCALER, CScaler::CropLeft, SET, {7, 0}, SCALER, CScaler::CropLeft, 7},
            {SCALER, CScaler::DefaultSetting, EVENT, {0xFF, 0}, SCALER, CScaler::CropLeft, 0},

            // A typed 100 % is as good as a reset, and colours go along with each other.
            {FIRST_INPUT, CVideoInput::RgbCorrGreenOn, SET, {1}, FIRST_INPUT, CVideoInput::RgbCorrGreenUncalibrate, 0},
            {FIRST_INPUT, CVideoInput::RgbCorrGreenGain, SET, {0, 8}, FIRST_INPUT, CVideoInput::RgbCorrGreenUncalibrate, 0},
            {FIRST_INPUT, CVideoInput::RgbCorrSyncMask, SET, {0b100}, FIRST_INPUT, CVideoInput::RgbCorrSyncMask, 0b100},
            {FIRST_INPUT, CVideoInput::RgbCorrGreenGain, SET, {9, 0}, FIRST_INPUT, CVideoInput::RgbCorrBlueGain, 9},
            {FIRST_INPUT, CVideoInput::RgbCorrGreenGain, AC_READ, {}, FIRST_INPUT, CVideoInput::RgbCorrRedGain, 2047},

            // What it can't do is never shown as on.
            {WIPE, CWipe::PatternMemoryOn, SET, {1}, WIPE, CWipe::PatternMemoryOn, 0},
            {KEYER, CKey::AutoAlign, SET, {1}, KEYER, CKey::AutoAlign, 1},
            {KEYER, CKey::AutoAlign, SET, {3}, KEYER, CKey::AutoAlign, 1},

            {MISC, CMFMisc::Reset, EVENT, {0, 0xFF, 0}, CROSSBAR, CCrossbar::SetPreset, 0},
            {MISC, CMFMisc::UndoReset, EVENT, {}, CROSSBAR, CCrossbar::SetPreset, 7},
            {MISC, CMFMisc::TransferObject, EVENT, {0, CD_ME1, 1, CD_ME2, 1}, {CD_ME2, 1}, CCrossbar::SetPreset, 7},
            {MISC, CMFMisc::UndoTransfer, EVENT, {}, {CD_ME2, 1}, CCrossbar::SetPreset, 0},
        };
        // clang-format on
        for (const Asked& asked : all)
            ask(asked);
    });
}

// Also half way, with a limit, and in the preview.
TEST_F(RunningPanel, SeesTransitionsCarriedOut)
{
    // Program and preset swap whenever a background transition is completed, so the expected
    // program changes between 0 and 7 down the table. A lever works from the end where it stands:
    // after a full move to 0x7FFF, a place of 0x6FFF is 0x1000 on the way back. A row that goes
    // missing would turn both around for the rows below.
    live([&](peer::Mainframe&) {
        using T = CTransi;
        // Two bits go out, but three are shown afterwards, 0x0E, so the row for it expects another
        // value than it sends.
        constexpr u8 BACKGROUND_AND_KEY = 1 << VC_BGND | 1 << VC_KEY_1;
        // The limit is sent as {0, 0x20}, about a quarter of the whole way of 0x7FFF. While it is
        // on, a lever at 0x5000 leaves the amount at 0x2000; with the limit off, the amount still
        // waits there at 0x5100 and follows again once the lever has come down to 0x1000.
        constexpr Number FULL = VC_AMOUNT_MAX, LIMIT = 0x2000;
        // The first row sets the automatic time to 0, so a transition started by a row is over by
        // the time its value is read. Further down the time is 4 and then 100, just so that it is
        // still running then: the program must not have changed yet, and the lever can catch up
        // with it.
        const Asked all[] = {
            {TRANSITION, T::AutoTime, SET, {0, 0, 0}, TRANSITION, T::AutoTime, 0},
            {CROSSBAR, CCrossbar::SetPreset, SET, {7, 0, 0, 0}, CROSSBAR, CCrossbar::SetPreset, 7},

            // Where a mask is the key, the key that inverts inverts the mask.
            {KEYER, CKey::KeyMode, SET, {CKey::MASK_KEY}, KEYER, CKey::KeyMode, CKey::MASK_KEY},
            {KEYER, CKey::KeyInvert, SET, {1}, KEYER, CKey::MaskInvert, 1},
            {KEYER, CKey::KeyInvert, SET, {0}, KEYER, CKey::MaskInvert, 0},

            // The preview has amounts of its own, and nothing changes on air.
            {TRANSITION, T::NextTransBits, SET, {BACKGROUND_AND_KEY, 0}, TRANSITION, T::NextTransBits, 0x0E},
            {TRANSITION, T::TransPVW, SET, {1}, TRANSITION, T::TransPVW, 1},
            {TRANSITION, T::StartAuto, EVENT, {0}, TRANSITION, T::SetPrev, FULL, VC_KEY_1},
            {TRANSITION, T::Cut, EVENT, {0}, TRANSITION, T::SetPrev, 0, VC_KEY_1},
            {TRANSITION, T::Cut, EVENT, {VC_KEY_1}, TRANSITION, T::VCAmount, 0, VC_KEY_1},
            {TRANSITION, T::TransPVW, SET, {0}, CROSSBAR, CCrossbar::SetProgram, 0},
            {TRANSITION, T::NextTransBits, SET, {1 << VC_BGND, 0}, TRANSITION, T::TransDir, FADE_IN, VC_KEY_1},

            // A lever that it leaves half way has to reach an end.
            {TRANSITION, T::TransPVW, SET, {1}, TRANSITION, T::TransPVW, 1},
            {TRANSITION, T::Fader, SET, {0, 0x30}, TRANSITION, T::SetPrev, 0x3000, VC_BGND_PST},
            {TRANSITION, T::TransPVW, SET, {0}, TRANSITION, T::Transition, 0},
            {TRANSITION, T::Fader, SET, {0, 0x20}, TRANSITION, T::VCAmount, 0, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0, 0}, CROSSBAR, CCrossbar::SetProgram, 0},

            {TRANSITION, T::Limit, SET, {0, 0x20}, TRANSITION, T::Limit, LIMIT},
            {TRANSITION, T::LimitOn, SET, {1}, TRANSITION, T::LimitOn, 1},
            {TRANSITION, T::StartAuto, EVENT, {0}, TRANSITION, T::VCAmount, LIMIT, VC_BGND_PST},
            {TRANSITION, T::TransPVW, SET, {1}, TRANSITION, T::TransPVW, 0},
            {TRANSITION, T::Fader, SET, {0, 0x10}, TRANSITION, T::VCAmount, LIMIT, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0, 0}, TRANSITION, T::VCAmount, LIMIT, VC_BGND_PST},
            {TRANSITION, T::StartAuto, EVENT, {0}, TRANSITION, T::VCAmount, 0, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0xFF, 0x7F}, TRANSITION, T::VCAmount, LIMIT, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0, 0}, TRANSITION, T::VCAmount, 0, VC_BGND_PST},
            {TRANSITION, T::LimitOn, SET, {0}, CROSSBAR, CCrossbar::SetProgram, 0},

            // Where a limit has held the picture, it stays until the lever is back there.
            {TRANSITION, T::LimitOn, SET, {1}, TRANSITION, T::LimitOn, 1},
            {TRANSITION, T::Fader, SET, {0, 0x50}, TRANSITION, T::VCAmount, LIMIT, VC_BGND_PST},
            {TRANSITION, T::LimitOn, SET, {0}, TRANSITION, T::LimitOn, 0},
            {TRANSITION, T::Fader, SET, {0, 0x51}, TRANSITION, T::VCAmount, LIMIT, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0, 0x10}, TRANSITION, T::VCAmount, 0x1000, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0, 0}, TRANSITION, T::VCAmount, 0, VC_BGND_PST},

            // The lever is left half way; it works again from the next end.
            {TRANSITION, T::Fader, SET, {0, 0x30}, TRANSITION, T::VCAmount, 0x3000, VC_BGND_PST},
            {TRANSITION, T::StartAuto, EVENT, {0}, CROSSBAR, CCrossbar::SetProgram, 7},
            {TRANSITION, T::Fader, SET, {0, 0x40}, TRANSITION, T::VCAmount, 0, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0xFF, 0x7F}, TRANSITION, T::VCAmount, 0, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0xFF, 0x6F}, TRANSITION, T::VCAmount, 0x1000, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0, 0}, CROSSBAR, CCrossbar::SetProgram, 0},

            // It leads what is chosen now, and nothing that it led before.
            {TRANSITION, T::NextTransBits, SET, {1 << VC_KEY_1, 0}, TRANSITION, T::NextTransBits, 1 << VC_KEY_1},
            {TRANSITION, T::Fader, SET, {0xFF, 0x7F}, TRANSITION, T::VCAmount, FULL, VC_KEY_1},
            {TRANSITION, T::Fader, SET, {0, 0x40}, TRANSITION, T::VCAmount, 0, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0, 0}, CROSSBAR, CCrossbar::SetProgram, 0},
            {TRANSITION, T::NextTransBits, SET, {1 << VC_BGND, 0}, TRANSITION, T::VCAmount, 0, VC_KEY_1},

            // What runs by itself goes on until the lever has come as far.
            {TRANSITION, T::AutoTime, SET, {0, 4, 0}, TRANSITION, T::AutoTime, 4},
            {TRANSITION, T::StartAuto, EVENT, {0}, CROSSBAR, CCrossbar::SetProgram, 0},
            {TRANSITION, T::AutoTime, SET, {0, 100, 0}, CROSSBAR, CCrossbar::SetProgram, 0},
            {TRANSITION, T::Fader, SET, {1, 0}, CROSSBAR, CCrossbar::SetProgram, 0},
            {TRANSITION, T::Fader, SET, {2, 0}, CROSSBAR, CCrossbar::SetProgram, 0},
            {TRANSITION, T::Fader, SET, {0, 0}, CROSSBAR, CCrossbar::SetProgram, 7},
            {TRANSITION, T::StartAuto, EVENT, {0}, CROSSBAR, CCrossbar::SetProgram, 7},
            {TRANSITION, T::Fader, SET, {0xFF, 0x7F}, CROSSBAR, CCrossbar::SetProgram, 0},
            {TRANSITION, T::AutoTime, SET, {0, 0, 0}, TRANSITION, T::VCAmount, 0, VC_BGND_PST},
            {TRANSITION, T::Fader, SET, {0, 0}, CROSSBAR, CCrossbar::SetProgram, 7},
            {TRANSITION, T::Cut, EVENT, {0}, CROSSBAR, CCrossbar::SetProgram, 0},

            // An order stays one, and the next one comes with the transition.
            {TRANSITION, T::KeyPriority, SET, {0, 3}, TRANSITION, T::KeyPriority, 0, 1},
            {TRANSITION, T::KeyPreviewPriority, SET, {3, 1}, TRANSITION, T::KeyPreviewPriority, 3, 2},
            {TRANSITION, T::NextTransBits, SET, {0, 0, 1}, TRANSITION, T::KeyPriorityActive, 1},
            {TRANSITION, T::Cut, EVENT, {0}, TRANSITION, T::KeyPriority, 1, 3},
            {TRANSITION, T::Cut, EVENT, {0}, TRANSITION, T::KeyPriority, 3, 0},
            {TRANSITION, T::TransPVW, SET, {1}, TRANSITION, T::TransPVW, 1},
            {TRANSITION, T::Fader, SET, {0, 0x30}, TRANSITION, T::Transition, 0x3000},
            {TRANSITION, T::TransPVW, SET, {0}, TRANSITION, T::Transition, 0},
            {TRANSITION, T::Fader, SET, {0, 0}, TRANSITION, T::KeyPriority, 3, 0},

            {TRANSITION, T::NextTransBits, SET, {1 << VC_BGND, 0, 0}, TRANSITION, T::KeyPriorityActive, 0},
            {TRANSITION, T::TransitionType, SET, {0, T_WIPE_1}, TRANSITION, T::TransitionType, T_WIPE_1, VC_BGND},
            {TRANSITION, T::ColorFlipFlop, SET, {1}, TRANSITION, T::ColorFlipFlop, 1},
            {TRANSITION, T::StartAuto, EVENT, {0}, TRANSITION, T::ColorDirection, 1},
            {TRANSITION, T::StartAuto, EVENT, {0}, TRANSITION, T::ColorDirection, 0},

            // Background and preset have one type, or one of them the DVE; layers have neither DVE nor loop.
            {TRANSITION, T::TransitionType, SET, {0, T_DVE}, TRANSITION, T::TransitionType, T_UNDEFINED, VC_BGND},
            {TRANSITION, T::NextTransBits, SET, {1 << VC_BGND, 0, 0}, TRANSITION, T::TransitionType, T_DVE},
            {TRANSITION,
             T::TransitionType,
             SET,
             {VC_BGND, T_DVE},
             TRANSITION,
             T::TransitionType,
             T_UNDEFINED,
             VC_BGND_PST},
            {TRANSITION, T::Loop, SET, {1}, TRANSITION, T::Loop, 1},
            {TRANSITION, T::Layered, SET, {1}, TRANSITION, T::TransitionType, T_MIX, VC_BGND_PST},
            {TRANSITION, T::Loop, SET, {1}, TRANSITION, T::Loop, 0},
            {TRANSITION, T::Layered, SET, {0}, TRANSITION, T::TransitionType, T_MIX, VC_BGND},
            {TRANSITION, T::TransitionType, SET, {VC_BGND_PST, T_ADD}, TRANSITION, T::TransitionType, T_ADD, VC_BGND},
        };
        // A failed row doesn't stop the table, and the rows after it start from a wrong state. The
        // first failure is the one to look into.
        for (const Asked& asked : all)
            ask(asked);
    });
}

// An aux bus follows a bus, an M/E another one, and a key its fill.
TEST_F(RunningPanel, SeesSourcesFollowOthers)
{
    // Couplings are checked both when they are made, as the follower takes the source at once, and
    // when the source changes later. Taking a coupling away changes nothing by itself: the aux bus
    // keeps its 12 when the program goes on to 3, and the second M/E keeps its 3 when the first
    // one goes on to 6.
    live([](peer::Mainframe&) {
        using Aux = CAuxCrosspoint;
        using Settings = CMeMisc;
        // Without EXCLUSIVE a source chosen directly, 9, holds on a coupled bus; with it the bus
        // goes back to the 8 it follows and refuses the 9. KEY_SOURCE makes the key follow the
        // fill through the input's own pair: input 5 has key 6, so fill 5 brings key 6. With
        // SEPARATE, fill 7 leaves key 6 alone.
        constexpr u8 PROGRAM = CCrossbar::SetProgram, EXCLUSIVE = 1, SEPARATE = 0, KEY_SOURCE = 2;
        // The second aux bus follows the first, which follows the program bus, so a program of 8
        // has to pass through both. The fourth byte of a coupling names a substitution table:
        // number 2 turns source 8 into 12. The second M/E takes over the program as soon as it is
        // coupled, but keys and transitions only after each has been enabled.
        constexpr TCmdDestObj SECOND_AUX{CD_AUX_BUS, 2}, OTHER{CD_ME2, 1}, OTHER_KEYER{CD_ME2, 0x20},
            OTHER_SETTINGS{CD_ME2, CMeMisc::INSTANCE}, OTHER_TRANSITION{CD_ME2, CTransi::INSTANCE}, INPUT{CD_INPUT, 5},
            CORRECTIONS{CD_ME1, 2};
        const Asked all[] = {
            {CROSSBAR, PROGRAM, SET, {6, 0, 0, 0}, CROSSBAR, PROGRAM, 6},
            {AUX, Aux::CoupledTo, SET, {CD_ME1, 1, PROGRAM, 0}, AUX, Aux::SetAux, 6},
            {SECOND_AUX, Aux::CoupledTo, SET, {CD_AUX_BUS, 1, Aux::SetAux, 0}, SECOND_AUX, Aux::SetAux, 6},
            {CROSSBAR, PROGRAM, SET, {8, 0, 0, 0}, SECOND_AUX, Aux::SetAux, 8},
            {AUX, Aux::SetAux, SET, {9, 0, 0, 0}, AUX, Aux::SetAux, 9},
            {AUX, Aux::CoupleMode, SET, {EXCLUSIVE}, AUX, Aux::SetAux, 8},
            {AUX, Aux::SetAux, SET, {9, 0, 0, 0}, AUX, Aux::SetAux, 8},
            {SUBSTITUTION, CSrcSubstTable::SrcSubst, SET, {8, 0, 0, 0, 12, 0, 0, 0}, AUX, Aux::SetAux, 8},
            {AUX, Aux::CoupledTo, SET, {CD_ME1, 1, PROGRAM, 2}, AUX, Aux::SetAux, 12},
            {AUX, Aux::CoupledTo, SET, {0, 0, 0, 0}, AUX, Aux::SetAux, 12},
            {CROSSBAR, PROGRAM, SET, {3, 0, 0, 0}, AUX, Aux::SetAux, 12},

            {AUX, Aux::PermanentInput, SET, {5, 0, 0, 0}, AUX, Aux::SetAux, 5},
            {AUX, Aux::SetAux, SET, {9, 0, 0, 0}, AUX, Aux::SetAux, 5},

            {OTHER_SETTINGS, Settings::MeCoupleTo, SET, {CD_ME1}, OTHER, PROGRAM, 3},
            {KEYER, CKey::FillSource, SET, {4, 0, 0, 0}, OTHER_KEYER, CKey::FillSource, 0},
            {OTHER_SETTINGS, Settings::MeCoupleKeyEnable, SET, {1}, OTHER_KEYER, CKey::FillSource, 4},
            {OTHER_SETTINGS, Settings::MeCoupleTransEnable, SET, {1}, OTHER_TRANSITION, CTransi::VCAmount, 0, VC_KEY_1},
            {TRANSITION, CTransi::Cut, EVENT, {VC_KEY_1}, OTHER_TRANSITION, CTransi::VCAmount, VC_AMOUNT_MAX, VC_KEY_1},
            {OTHER_SETTINGS, Settings::MeCoupleTo, SET, {255}, OTHER, PROGRAM, 3},
            {CROSSBAR, PROGRAM, SET, {6, 0, 0, 0}, OTHER, PROGRAM, 3},

            {INPUT, CVideoInput::KeyCoupled, SET, {6}, INPUT, CVideoInput::KeyCoupled, 6},
            {KEYER, CKey::CoupledMode, SET, {KEY_SOURCE}, KEYER, CKey::CoupledMode, KEY_SOURCE},
            {KEYER, CKey::FillSource, SET, {5, 0, 0, 0}, KEYER, CKey::KeySource, 6},
            {KEYER, CKey::CoupledMode, SET, {SEPARATE}, KEYER, CKey::CoupledMode, SEPARATE},
            {KEYER, CKey::FillSource, SET, {7, 0, 0, 0}, KEYER, CKey::KeySource, 6},

            // A corrected picture isn't calibrated any more.
            {CORRECTIONS, CorrBrightness, SET, {BUS_PST, 50, 0}, CORRECTIONS, CorrUncalibrate, 3, BUS_PST},
            {CORRECTIONS, CorrReset, EVENT, {BUS_PST}, CORRECTIONS, CorrUncalibrate, 0, BUS_PST},
            {INPUT, CVideoInput::CorrContrast, SET, {50, 0}, INPUT, CVideoInput::Uncalibrate, 1},
            {INPUT, CVideoInput::RgbCorrBlueOn, SET, {1}, INPUT, CVideoInput::RgbCorrBlueUncalibrate, 0},
            {INPUT, CVideoInput::RgbCorrBlueGain, SET, {50, 0}, INPUT, CVideoInput::RgbCorrBlueUncalibrate, 3},
        };
        for (const Asked& asked : all)
            ask(asked);
    });
}

// A recall brings what it may, and the master memory's register has an M/E for each way to hold something back.
TEST_F(RunningPanel, SeesRecallsLeaveAloneWhatTheyShall)
{
    live([](peer::Mainframe&) {
        using M = CMemo;
        // The values differ on purpose: 3 or 4 on a bus has come from the memory, and 7 means that
        // the recall has left the bus alone.
        constexpr u8 STORED = 3, FILL = 4, NOW = 7, ALL = 0xFF;
        constexpr TCmdDestObj MASTER{CD_MASTER_MEMORY, 0}, AUX_BUS{CD_AUX_BUS, 2}, OTHER_CROSSBAR{CD_ME2, 1};
        // Sets the program, a keyer's fill and an aux bus, the three places that each case looks
        // at afterwards.
        const auto select = [&](u8 program, u8 fill) {
            say({CROSSBAR, CCrossbar::SetProgram, SET, {program, 0, 0, 0}});
            say({KEYER, CKey::FillSource, SET, {fill, 0, 0, 0}});
            say({AUX_BUS, CAuxCrosspoint::SetAux, SET, {program, 0, 0, 0}});
        };
        // clang-format off
        const Said asIt = {MASTER, M::DefMemoAutoRecall, SET, {0}};
        // Each case gives the commands before the recall and then the three values expected after
        // it. Those that begin with asIt switch the automatic definition off, so that what
        // DefineMemo takes out really stays out. The case that takes everything out without asIt
        // still gets all of it back, since the definition stored with the register counts there.
        const struct {
            const char* what;
            std::vector<Said> before;
            Number program, fill, aux;
        } cases[] = {
            {"all of it", {}, STORED, FILL, STORED},
            {"but the background", {{MASTER, M::BgdXptDisable, SET, {1}}}, NOW, FILL, STORED},
            {"but the keys", {{MASTER, M::KeyXptDisable, SET, {1}}}, STORED, NOW, STORED},
            {"but the program", {{CROSSBAR, CCrossbar::MemoPgmHold, SET, {CD_MASTER_MEMORY, 0, 1}}}, NOW, FILL, STORED},
            {"but a keyer", {asIt, {MASTER, M::DefineMemo, SET, {CD_ME1, 0x20, 0}}}, STORED, NOW, STORED},
            {"but an M/E", {asIt, {MASTER, M::DefineMemo, SET, {CD_ME1, ALL, 0}}}, NOW, NOW, STORED},
            {"but all else inside", {asIt, {MASTER, M::DefineMemo, SET, {CD_LOG_OUTMAP, 4, 0}}}, STORED, FILL, NOW},
            {"what was defined with it", {{MASTER, M::DefineMemo, SET, {ALL, ALL, 0}}}, STORED, FILL, STORED},
            {"an M/E elsewhere",
             {{MASTER, M::DefineRelocation, SET, {CD_ME1, CD_ME2}}, {MASTER, M::Relocate, SET, {1}}}, NOW, NOW, NOW},
        };
        // clang-format on
        select(STORED, FILL);
        // Stored once, ahead of the loop; the cases differ only in how they recall it.
        say({MASTER, M::StoreSnapshot, EVENT, {5, 0xFE, 0xFF, 0}});
        for (const auto& [what, before, program, fill, aux] : cases) {
            // Before each recall the buses get a value that the register doesn't have, or a recall
            // that did nothing would pass for one that worked.
            select(NOW, NOW);
            for (const Said& said : before)
                say(said);
            say({MASTER, M::RecallSnapshot, EVENT, {5, 0xFE, 0xFF}});
            EXPECT_EQ(shown(CROSSBAR, CCrossbar::SetProgram), program) << what;
            EXPECT_EQ(shown(KEYER, CKey::FillSource), fill) << what;
            EXPECT_EQ(shown(AUX_BUS, CAuxCrosspoint::SetAux), aux) << what;
            // Takes back whatever a case may have switched, without asking which one it was,
            // because the next case runs in the same session.
            for (const u8 kw : {M::BgdXptDisable, M::KeyXptDisable, M::Relocate})
                say({MASTER, kw, SET, {0}});
            say({CROSSBAR, CCrossbar::MemoPgmHold, SET, {CD_MASTER_MEMORY, 0, 0}});
            // The last byte is 1 here and 0 in the cases: the sections are put back into the
            // definition. The automatic definition is switched on again after that.
            for (const std::vector<u8>& section : {std::vector<u8>{CD_ME1, ALL, 1}, {CD_LOG_OUTMAP, 4, 1}})
                say({MASTER, M::DefineMemo, SET, section});
            say({MASTER, M::DefMemoAutoRecall, SET, {1}});
        }
        // The relocated case was the last one, so the second M/E now has the program stored for
        // the first one. The undo that follows takes it back to 0, and once undo is disabled
        // another one must leave it at 0.
        EXPECT_EQ(shown(OTHER_CROSSBAR, CCrossbar::SetProgram), STORED);
        ask({MASTER, M::Undo, EVENT, {}, OTHER_CROSSBAR, CCrossbar::SetProgram, 0});
        say({MASTER, M::UndoEnable, SET, {0}});
        ask({MASTER, M::Undo, EVENT, {}, OTHER_CROSSBAR, CCrossbar::SetProgram, 0});

        constexpr TCmdDestObj BACKGROUND{CD_ME1, CColorBackground::OF_ME};
        // Stored before the three changes, so a recall has older values for them. Only the
        // position returns to 0; the limit and the preview's bus must keep what was set after
        // storing.
        say({MASTER, M::StoreSnapshot, EVENT, {6, 0xFE, 0xFF, 0}});
        say({BACKGROUND, CColorBackground::ColGenPosition, SET, {1, 0}});
        say({BACKGROUND, CColorBackground::ColGenLimit, SET, {2, 0}});
        say({SETTINGS, CMeMisc::AuxPvwBus, SET, {3}});
        ask({MASTER, M::RecallSnapshot, EVENT, {6, 0xFE, 0xFF}, BACKGROUND, CColorBackground::ColGenPosition, 0});
        EXPECT_EQ(shown(BACKGROUND, CColorBackground::ColGenLimit), 2) << "a limiter is in no memory";
        EXPECT_EQ(shown(SETTINGS, CMeMisc::AuxPvwBus), 3) << "nor is the bus for the preview";

        const CMemo* const memory = CDataBase::GetInstance()->GetEntry({CD_ME1, M::INSTANCE});
        say({memory->GetCmdDestObj(), M::DefineMemo, SET, {CD_ME2, ALL, 1}});
        // The first M/E's memory was told to take in the second M/E as well. Its groups must still
        // have just the bit of its own M/E.
        EXPECT_EQ(memory->record<TMemoState>().defineMemoGroups, 1 << CD_ME1) << "it has nothing of another M/E";
    });
}

TEST_F(RunningPanel, SeesRecallsEndWhatWasUnderWay)
{
    live([](peer::Mainframe&) {
        using T = CTransi;
        constexpr TCmdDestObj MEMORY{CD_ME1, CMemo::INSTANCE};
        constexpr u8 AT_REST = 4, MOVING = 5;
        // An automatic transition takes about 800 ticks here: 500 are in the middle of it, and
        // after 1000 it would certainly be over.
        constexpr int LONGER_THAN_IT = 1000;
        const auto store = [&](u8 number) { say({MEMORY, CMemo::StoreSnapshot, EVENT, {number, 0xFE, 0xFF, 0}}); };
        const auto recall = [&](u8 number) { say({MEMORY, CMemo::RecallSnapshot, EVENT, {number, 0xFE, 0xFF}}); };
        say({CROSSBAR, CCrossbar::SetPreset, SET, {7, 0, 0, 0}});
        store(AT_REST);
        say({TRANSITION, T::StartAuto, EVENT, {0}});
        taskDelay(LONGER_THAN_IT / 2);
        // This register is stored while the picture is mixing, so it holds an amount between the
        // ends; the other one holds the state before the start.
        store(MOVING);

        for (const u8 number : {AT_REST, MOVING}) {
            recall(number);
            // Checked before the long wait: the countdown has to stop with the recall and not run
            // out by itself. After the wait the program must still be 0, as a transition that had
            // gone on would have brought 7. The amount is above 0 only for the register stored on
            // the way, which stands still where it was.
            EXPECT_EQ(shown(TRANSITION, T::Countdown), 0);
            taskDelay(LONGER_THAN_IT);
            EXPECT_EQ(shown(CROSSBAR, CCrossbar::SetProgram), 0);
            EXPECT_EQ(shown(TRANSITION, T::VCAmount, VC_BGND_PST) > 0, number == MOVING);
        }

        // The lever was half way.
        recall(AT_REST);
        ask({TRANSITION, T::Fader, SET, {0, 0x30}, TRANSITION, T::VCAmount, 0x3000, VC_BGND_PST});
        // The recall puts the amount back to 0 while the lever stays at 0x3000. Moving on to
        // 0x4000 must not make the picture jump, so the lever has no effect until it has been at
        // an end. Back at 0 it is ready again, and the next full way brings 7.
        recall(AT_REST);
        ask({TRANSITION, T::Fader, SET, {0, 0x40}, TRANSITION, T::VCAmount, 0, VC_BGND_PST});
        ask({TRANSITION, T::Fader, SET, {0, 0}, CROSSBAR, CCrossbar::SetProgram, 0});
        ask({TRANSITION, T::Fader, SET, {0xFF, 0x7F}, CROSSBAR, CCrossbar::SetProgram, 7});
    });
}

TEST_F(RunningPanel, SeesAnotherTransitionBeginWhenOneIsCut)
{
    live([](peer::Mainframe&) {
        // Half of the automatic transition, in ticks; the times below are counted with it.
        constexpr int HALF_OF_IT = 400;
        const auto send = [](u8 kw) { CCommandSender().Send(TO_MAINFRAME, EVENT, TRANSITION, kw, u8{0}); };
        say({CROSSBAR, CCrossbar::SetPreset, SET, {7, 0, 0, 0}});
        say({TRANSITION, CTransi::StartAuto, EVENT, {0}});
        taskDelay(HALF_OF_IT);
        {
            // One lock around both commands keeps anything else from being sent between them.
            const ModelLock model;
            send(CTransi::Cut);
            send(CTransi::StartAuto);
        }
        // With the start at 0, the cut comes at 400 and shows 7 at once. At 1000 the first
        // transition would have been over, but the new one, begun at 400, runs until about 1200,
        // so 7 still stands. At 1400 it is over and the program is back at 0.
        taskDelay(HALF_OF_IT + HALF_OF_IT / 2);
        EXPECT_EQ(shown(CROSSBAR, CCrossbar::SetProgram), 7);
        taskDelay(HALF_OF_IT);
        EXPECT_EQ(shown(CROSSBAR, CCrossbar::SetProgram), 0);
    });
}

TEST_F(RunningPanel, SeesEachTransitionComeToItsEnd)
{
    live([](peer::Mainframe&) {
        // After 200 ticks the first transition is well on its way, and 1000 ticks after the second
        // start both have ended.
        constexpr int PART_OF_IT = 200, LONGER_THAN_IT = 1000;
        constexpr u8 WHOLE = 0, BACKGROUND = 1 << VC_BGND, KEY = 1 << VC_KEY_1;
        // The cases follow on from each other. The first leaves program 7 and the key fully on. In
        // the second, the key named in the start begins to go off and the background joins later:
        // both end at 0, and the second start doesn't turn the key around. The third starts the
        // same pair twice and must come to 7 and a full key once, not there and back.
        const struct {
            const char* what;
            u8 first, second, named;  // what is chosen for each of two automatic ones, and what the first one is for
            Number program, key;
        } cases[] = {
            {"a key comes while the background mixes", BACKGROUND, KEY, WHOLE, 7, VC_AMOUNT_MAX},
            {"the background goes along with a key that runs already", BACKGROUND, BACKGROUND | KEY, VC_KEY_1, 0, 0},
            {"both at once, and once more", BACKGROUND | KEY, BACKGROUND | KEY, WHOLE, 7, VC_AMOUNT_MAX},
        };
        say({CROSSBAR, CCrossbar::SetPreset, SET, {7, 0, 0, 0}});
        for (const auto& [what, first, second, named, program, key] : cases) {
            say({TRANSITION, CTransi::NextTransBits, SET, {first, 0}});
            say({TRANSITION, CTransi::StartAuto, EVENT, {named}});
            taskDelay(PART_OF_IT);
            say({TRANSITION, CTransi::NextTransBits, SET, {second, 0}});
            say({TRANSITION, CTransi::StartAuto, EVENT, {WHOLE}});
            taskDelay(LONGER_THAN_IT);
            EXPECT_EQ(shown(CROSSBAR, CCrossbar::SetProgram), program) << what;
            EXPECT_EQ(shown(TRANSITION, CTransi::VCAmount, VC_KEY_1), key) << what;
            EXPECT_EQ(shown(TRANSITION, CTransi::VCAmount, VC_BGND_PST), 0) << what;
        }

        // The last case moved background and key together. Now the background alone is chosen, but
        // the start names the key, so the transition as a whole must stay at 0 while the key runs.
        say({TRANSITION, CTransi::NextTransBits, SET, {BACKGROUND, 0}});
        say({TRANSITION, CTransi::StartAuto, EVENT, {VC_KEY_1}});
        taskDelay(PART_OF_IT);
        EXPECT_EQ(shown(TRANSITION, CTransi::Transition), 0) << "the key runs by itself, though it went along before";
    });
}

// Each works from the end where it stands, and what the other one has left half way stays until it has come as far.
TEST_F(RunningPanel, SeesTheLeversOfTwoPanelsWork)
{
    live([](peer::Mainframe& mainframe) {
        constexpr u32 FIRST = 1, SECOND = 2, THIRD = 3, FOURTH = 4;
        constexpr int END = VC_AMOUNT_MAX;
        // For each move: the panel, where its lever goes, and the amount, program and direction to
        // be seen then. The first lever goes up and completes a transition, but the second one
        // still stands at 0, so for it 0x1000 is 0x1000 on the way. With the first at the top, END
        // - 9 is 9 on the way. The direction is 0 after a lever has last arrived at the top and 1
        // after it has arrived at 0.
        const struct {
            u32 panel;
            int position, amount, program, direction;
        } moves[] = {
            // From one end and from the other.
            {FIRST, END, 0, 7, 0},
            {SECOND, 0x1000, 0x1000, 7, 0},
            {SECOND, 0x7000, 0x7000, 7, 0},
            {SECOND, END, 0, 0, 0},
            {FIRST, END - 9, 9, 0, 0},

            // It stays half way until the other lever has come as far.
            {FIRST, END - 0x5000, 0x5000, 0, 0},
            {SECOND, END - 0x1000, 0x5000, 0, 0},
            {SECOND, END - 0x6000, 0x6000, 0, 0},
            {SECOND, 0, 0, 7, 1},

            // The first one was left half way.
            {FIRST, 0x1000, 0, 7, 1},
            {FIRST, 0, 0, 7, 1},
            {FIRST, 0x1000, 0x1000, 7, 1},

            // Nobody has told that the third one stood at the upper end.
            {THIRD, END - 0xF00, 0x1000, 7, 1},
            {THIRD, END - 0x1100, 0x1100, 7, 1},
            {THIRD, END, 0, 7, 0},
            {FOURTH, 0, 0, 0, 1},
            {FOURTH, END, 0, 7, 0},
        };
        say({CROSSBAR, CCrossbar::SetPreset, SET, {7, 0, 0, 0}});
        // Only the test's own memory is set here, and no message goes out. The first place sent
        // for these two levers is then near the top instead of near 0, and the mainframe has to
        // work out from it which end they come from.
        leverPlace(THIRD, TRANSITION) = leverPlace(FOURTH, TRANSITION) = END;
        for (const auto& [panel, position, amount, program, direction] : moves) {
            moveLever(mainframe, panel, TRANSITION, CTransi::Fader, position);
            EXPECT_EQ(shown(TRANSITION, CTransi::VCAmount, VC_BGND_PST), amount) << panel << " at " << position;
            EXPECT_EQ(shown(CROSSBAR, CCrossbar::SetProgram), program) << panel << " at " << position;
            EXPECT_EQ(shown(TRANSITION, CTransi::FaderDirection), direction) << panel << " at " << position;
        }

        // Nobody hears that a lever moves while its panel is off.
        ask({TRANSITION, CTransi::Fader, SET, {0xFF, 0x7F}, CROSSBAR, CCrossbar::SetProgram, 0});
        // The lever of the panel itself has just been left at the top. The restart makes the
        // mainframe and panel meet anew before the lever turns up somewhere else.
        CInitPhase::GetInstance()->RestartPanelRequest();
        ASSERT_TRUE(waitFor(2000, [] { return operationPhase == OP_NORMAL; }));
        // Moves the lever down without a message, as a hand would while the panel is off.
        leverPlace(0, TRANSITION) = 0;
        say({TRANSITION, CTransi::Cut, EVENT, {0}});
        EXPECT_EQ(shown(TRANSITION, CTransi::FaderDirection), 0) << "no lever has moved";
        // The way counts from 0, where the lever is now, and not from the top, where it was last
        // reported: 0x1000 gives an amount of 0x1000.
        ask({TRANSITION, CTransi::Fader, SET, {0, 0x10}, TRANSITION, CTransi::VCAmount, 0x1000, VC_BGND_PST});
    });
}

// It runs to and fro as the operator likes, and each way ends.
TEST_F(RunningPanel, SeesMemoriesRun)
{
    live([](peer::Mainframe& mainframe) {
        using M = CMemo;
        constexpr TCmdDestObj MEMORY{CD_ME1, M::INSTANCE};
        constexpr u8 SNAPSHOT_5 = 5, SNAPSHOT_6 = 6, LINE = 7, PAUSE = 10;
        constexpr int LONGEST = 400;
        // Each snapshot is stored with its own number as the program source, so the program bus
        // alone tells which one was recalled last.
        const auto program = [] { return shown(CROSSBAR, CCrossbar::SetProgram); };
        const auto select = [](u8 source) { say({CROSSBAR, CCrossbar::SetProgram, SET, {source, 0, 0, 0}}); };
        const auto preselect = [&](u8 number) { say({MEMORY, M::Select, SET, {M::PRESET, number}}); };
        for (const u8 number : {SNAPSHOT_5, SNAPSHOT_6}) {
            select(number);
            say({MEMORY, M::StoreSnapshot, EVENT, {number, 0xFE, 0xFF, 0}});
        }

        // As on the touch screen, by the keys of a machine, and by its lever from either end.
        preselect(SNAPSHOT_5);
        say({MEMORY, M::Operation, SET, {M::AUTO}});
        // A recall by AUTO or by playing takes its time, so the result is polled for here; the
        // fixed pause in say could be too short.
        EXPECT_TRUE(waitFor(LONGEST, [&] { return program() == SNAPSHOT_5; }));
        preselect(SNAPSHOT_6);
        say({MEMORY, M::TapeMotion, SET, {TAPE_PLAY}});
        EXPECT_TRUE(waitFor(LONGEST, [&] { return program() == SNAPSHOT_6; }));
        // On its way the lever puts the memory into FADE, and back at the start it is stopped with
        // nothing recalled. At the top the preset register, 5, has been recalled. The next
        // register works from there downwards: at 0x3000 the program still shows 5, and at 0 it
        // shows 6. Selecting for PROGRAM instead of PRESET recalls at once.
        const Asked lever[] = {
            {MEMORY, M::Select, SET, {M::PRESET, SNAPSHOT_5}, MEMORY, M::Operation, M::STOP},
            {MEMORY, M::TBar, SET, {0, 0x30}, MEMORY, M::Operation, M::FADE},
            {MEMORY, M::TBar, SET, {0, 0}, MEMORY, M::Operation, M::STOP},
            {MEMORY, M::TBar, SET, {0xFF, 0x7F}, CROSSBAR, CCrossbar::SetProgram, SNAPSHOT_5},
            {MEMORY, M::Select, SET, {M::PRESET, SNAPSHOT_6}, MEMORY, M::Operation, M::STOP},
            {MEMORY, M::TBar, SET, {0, 0x30}, CROSSBAR, CCrossbar::SetProgram, SNAPSHOT_5},
            {MEMORY, M::TBar, SET, {0, 0}, CROSSBAR, CCrossbar::SetProgram, SNAPSHOT_6},
            {MEMORY, M::Select, SET, {M::PROGRAM, SNAPSHOT_5}, CROSSBAR, CCrossbar::SetProgram, SNAPSHOT_5},
        };
        for (const Asked& asked : lever)
            ask(asked);
        // Two other panels, whose levers both start at 0. The second must work from its own lower
        // end, although the first one's lever has been left at the top in the round before. The
        // result is read from the mainframe's own unit.
        for (const u32 panel : {1, 2}) {
            const u8 number = panel == 1 ? SNAPSHOT_6 : SNAPSHOT_5;
            preselect(number);
            moveLever(mainframe, panel, MEMORY, M::TBar, 0x3000);
            moveLever(mainframe, panel, MEMORY, M::TBar, 0x7FFF);
            EXPECT_EQ(mainframe.unit(CROSSBAR).value(CCrossbar::SetProgram), number) << "the lever of panel " << panel;
        }

        // A sequence of two snapshots.
        preselect(LINE);
        // Steps are put into the register only while it is being edited; STOP closes it again
        // before anything is run.
        say({MEMORY, M::Operation, SET, {M::EDIT}});
        for (const u8 number : {SNAPSHOT_5, SNAPSHOT_6}) {
            std::array<u8, 128> bytes{};
            Writer data(bytes);
            TSequenceObjectTriggerCmdName step{};
            step.seqObjType = SNAPSHOT_STEP;
            step.objectIdentity = number;
            // The place is worked out from the number of objects at that moment and so moves on
            // with each step put in. Snapshot 5 comes first and 6 second, which the runs below
            // depend on.
            data.put(static_cast<u16>(shown(MEMORY, M::TotalObjects) - 1));
            data.put(u8{INSERT_STEP});
            putStep(data, step);
            // The buffer is larger than a step, and just the part that has been written is sent.
            say({MEMORY, M::SequenceObject, SET, {data.written().begin(), data.written().end()}});
        }
        say({MEMORY, M::Operation, SET, {M::STOP}});
        const auto stands = [&] { return shown(MEMORY, M::Operation) == M::STOP; };
        // Source 0 is selected before each run, so the source seen at the end was brought by the
        // sequence. The last step reached decides it: 6 when run forwards, 5 when run backwards.
        const auto runTo = [&](const char* how, u8 source) {
            select(0);
            say({MEMORY, M::Operation, EVENT, {M::CUT}});
            EXPECT_TRUE(waitFor(LONGEST, stands)) << how;
            EXPECT_EQ(program(), source) << how;
        };
        runTo("forwards", SNAPSHOT_6);
        say({MEMORY, M::Reverse, SET, {1}});
        runTo("backwards", SNAPSHOT_5);
        // With flip-flop on, the direction turns after a run: the first one still goes backwards
        // and ends on 5, the next one forwards and ends on 6.
        say({MEMORY, M::FlipFlop, SET, {1}});
        runTo("backwards", SNAPSHOT_5);
        runTo("and forwards", SNAPSHOT_6);
        // After two runs the direction is backwards again, so both settings are cleared before the
        // sequence is started from its first step.
        say({MEMORY, M::FlipFlop, SET, {0}});
        say({MEMORY, M::Reverse, SET, {0}});

        say({MEMORY, M::StopNextKFrame, SET, {1}});
        say({MEMORY, M::Operation, EVENT, {M::CUT}});
        EXPECT_EQ(program(), SNAPSHOT_5) << "it waits at each keyframe";
        // The sequence holds after its first step with 5 on the program bus. This command lets it
        // go on to 6, and the tape key then stops it.
        say({MEMORY, M::Pause, SET, {0, 0}});
        EXPECT_TRUE(waitFor(LONGEST, [&] { return program() == SNAPSHOT_6; }));
        say({MEMORY, M::TapeMotion, SET, {PAUSE}});
        EXPECT_TRUE(waitFor(LONGEST, stands));

        // Cut in one place and pasted in another.
        say({MEMORY, M::Reassign, EVENT, {LINE, LINE + 1}});
        // The register has moved as a whole: the old place is empty and the new one has the
        // sequence. Both are seen in the list that the panel keeps.
        EXPECT_EQ(registersOf(MEMORY)[LINE].registerType, EMPTY_REGISTER);
        EXPECT_EQ(registersOf(MEMORY)[LINE + 1].registerType, TIMELINE);
    });
}

// The mainframe tells its standard after all else, and may have got another one meanwhile.
TEST_F(RunningPanel, KeepsTheAreasOfChannelsWhenItAttachesInANewStandard)
{
    setup.type = 0x84;
    live([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj CHANNEL{CD_RECORDER, CRamRecChannel::FIRST_INSTANCE};
        constexpr u16 HD_60I = 0x0C;
        taskDelay(200);
        // Were this the standard already, the wait for it below would be over at once and prove
        // nothing.
        ASSERT_NE(GetCurrentStandard(), HD_60I);
        // Both values are written straight into the mainframe's records without being reported, so
        // the panel can learn them only by attaching again.
        mainframe.unit(CMfEnvironment::ADDRESS).record<TMfEnvrnmStatus>().currentStandard = HD_60I;
        mainframe.unit(CHANNEL).record<TRamRecChannel>().playStart[0] = s16{77};
        CInitPhase::GetInstance()->RestartPanelRequest();
        EXPECT_TRUE(waitFor(2000, [] { return GetCurrentStandard() == HD_60I; }));
        // The area arrived before the standard. This leaves time for whatever the new standard
        // sets off in the panel, and the 77 has to outlast it.
        taskDelay(200);
        EXPECT_EQ(shown(CHANNEL, CRamRecChannel::ActiveAreaPlayOutPosX), 77);
    });
}

// A clip plays as it was saved: here to and fro, until somebody breaks out of the loop.
TEST_F(RunningPanel, SeesChannelsLeaveTheirLoop)
{
    setup.type = 0x84;
    live([](peer::Mainframe& mainframe) {
        using C = CRamRecChannel;
        constexpr TCmdDestObj CHANNEL{CD_RECORDER, C::FIRST_INSTANCE};
        constexpr u8 SIMPLE_LOOP = 2, ANYWHERE = 1, OPENER = 1, BUMPER = 2;
        // 75 frames of 8 ticks each, once there and once back: 1200 ticks.
        constexpr int A_ROUND = 2 * 75 * 8;  // of the short clip, in ticks
        const auto motion = [&] { return shown(CHANNEL, CVqVtrDev::TapeMotion); };
        // The settings are saved with the short clip. Then another clip is loaded and its play
        // mode set to 0, so the loop mode seen after the first clip is loaded again can only come
        // from what was saved. The loop count of 0 leaves it without an end of its own.
        const Asked all[] = {
            {CHANNEL, C::LoadClip, SET, {BUMPER, 0}, CHANNEL, C::LoadClip, BUMPER},
            {CHANNEL, C::PlayMode, SET, {SIMPLE_LOOP}, CHANNEL, C::PlayMode, SIMPLE_LOOP},
            {CHANNEL, C::PlayLoopCount, SET, {0, 0}, CHANNEL, C::PlayLoopCount, 0},
            {CHANNEL, C::Bounce, SET, {1}, CHANNEL, C::Bounce, 1},
            {CHANNEL, C::SavePlayPosition, EVENT, {}, CHANNEL, C::PlayMode, SIMPLE_LOOP},
            {CHANNEL, C::LoadClip, SET, {OPENER, 0}, CHANNEL, C::LoadClip, OPENER},
            {CHANNEL, C::PlayMode, SET, {0}, CHANNEL, C::PlayMode, 0},
            {CHANNEL, C::LoadClip, SET, {BUMPER, 0}, CHANNEL, C::PlayMode, SIMPLE_LOOP},
            {CHANNEL, C::BreakOutPreSelect, SET, {ANYWHERE}, CHANNEL, C::BreakOutPreSelect, ANYWHERE},
            {CHANNEL, CVqVtrDev::TapeMotion, SET, {TAPE_PLAY}, CHANNEL, CVqVtrDev::TapeMotion, TAPE_PLAY},
        };
        for (const Asked& asked : all)
            ask(asked);
        // The speed is read from the mainframe's record, where it is below 0 while the clip runs
        // backwards. The direction can't be seen in the reported motion, which stays at play both
        // ways.
        const auto speed = [&] {
            return mainframe.unit(CHANNEL).record<TRamRecChannel>().transport.vtrState.speed + 0;
        };
        EXPECT_TRUE(waitFor(A_ROUND, [&] { return speed() < 0; })) << "it comes back from the end";
        EXPECT_TRUE(waitFor(A_ROUND, [&] { return speed() > 0; }));
        // Two more rounds show that the loop doesn't end by itself; only then does the break count
        // for anything.
        taskDelay(2 * A_ROUND);
        EXPECT_EQ(motion(), TAPE_PLAY);
        say({CHANNEL, C::BreakOut, EVENT, {}});
        // The break may wait for the clip to come to an end, so up to a whole round is allowed for
        // it.
        EXPECT_TRUE(waitFor(A_ROUND, [&] { return motion() == TAPE_STILL; }));
    });
}

// A light has more values than any other record.
TEST_F(RunningPanel, SeesTheColourOfAFlareChanged)
{
    setup.type = 0x84;
    live([](peer::Mainframe&) {
        using Channel = CTEChannelVidObj;
        constexpr TCmdDestObj CHANNEL{CD_ME1, Channel::FIRST_INSTANCE};
        const Channel* const channel = CDataBase::GetInstance()->GetEntry(CHANNEL);
        // A reference into the panel's own record: it is read again for each part and shows what
        // has been reported by then.
        const auto& colour = channel->record<TEffectChannel>().mLight[0].mFlareColor;
        for (const u8 part : {Channel::FLARE_HUE, Channel::FLARE_SATURATION, Channel::FLARE_BRIGHTNESS}) {
            // The part is followed by a float with its low byte first: 0, 0, 0, 0x3F is 0x3F000000
            // or 0.5.
            say({CHANNEL, Channel::Light1, SET, {part, 0, 0, 0, 0x3F}});
            // The three parts are numbered in a row from the hue, so the difference is the index
            // into the colour.
            EXPECT_EQ(colour[part - Channel::FLARE_HUE], .5F) << int{part};
        }
    });
}

// An effect moves the channels that take part in it, and those that are edited together change alike.
TEST_F(RunningPanel, SeesEffectsMoveTheirChannels)
{
    setup.type = 0x84;
    live([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj EFFECTS{CD_ME1, CTEMaster::INSTANCE}, CHANNEL{CD_ME1, CTEChannelVidObj::FIRST_INSTANCE},
            OTHER{CD_ME1, CTEChannelVidObj::FIRST_INSTANCE + 2};
        // HALF and WHOLE are the top byte of the size that is sent. What matters to the test is
        // that they give two different sizes. The mask 0xFE leaves out bit 0, which is the first
        // channel.
        constexpr u8 EFFECT = 5, SIZE = 4, ALL = 0xFF, ALL_BUT_THE_FIRST = 0xFE, HALF = 0x3F, WHOLE = 0x40;
        // Returns a copy of the bytes, not a view, so a later change of the channel can't alter
        // what is compared with it.
        const auto place = [&](TCmdDestObj channel) {
            const auto record = mainframe.unit(channel).record(State::operational);
            return std::vector<u8>(record.begin(), record.end());
        };
        const auto resize = [&](u8 size) { say({CHANNEL, CTECommonVidObj::TargetParams, SET, {SIZE, 0, 0, 0, size}}); };
        resize(HALF);
        const auto stored = place(CHANNEL);
        say({EFFECTS, CTEMaster::Store, SET, {EFFECT}});
        resize(WHOLE);
        const auto now = place(CHANNEL);
        EXPECT_NE(now, stored);
        // With the first channel left out, the recall must not touch it and it keeps the later
        // size. With the mask full again, the same recall brings back the stored bytes.
        say({EFFECTS, CTEMaster::Enable, SET, {ALL_BUT_THE_FIRST, 0}});
        say({EFFECTS, CTEMaster::RecallRegister, SET, {EFFECT}});
        EXPECT_EQ(place(CHANNEL), now);
        say({EFFECTS, CTEMaster::Enable, SET, {ALL, 0}});
        say({EFFECTS, CTEMaster::RecallRegister, SET, {EFFECT}});
        EXPECT_EQ(place(CHANNEL), stored);
        EXPECT_NE(place(OTHER), stored);
        // Mask 5 has bits 0 and 2, which are the first channel and the one two places after it.
        // The size is then sent to the first channel alone, and both must end up with the same
        // record.
        say({EFFECTS, CTEMaster::GangEditMask, SET, {5, 0}});
        resize(WHOLE);
        EXPECT_EQ(place(CHANNEL), now);
        EXPECT_EQ(place(OTHER), now);
    });
}

// The last change of registers is taken back as a whole, also when it was one of two M/Es, and no older one with it.
TEST_F(RunningPanel, SeesChangesOfEffectsUndone)
{
    setup.type = 0x84;
    live([](peer::Mainframe& mainframe) {
        static constexpr TCmdDestObj ME1{CD_ME1, CTEMaster::INSTANCE}, ME2{CD_ME2, CTEMaster::INSTANCE};
        constexpr u8 NO = 0xFF;
        // The command goes to the first M/E even when its target is the other one, which is named
        // in the data. NO stands in for a register that the action doesn't need, such as the
        // target of a copy or both sides of an undo.
        const auto edit = [&](u8 what, u8 from, u8 to, TCmdDestObj target) {
            say({ME1, CTEMaster::EffectCutCopyPasteSwap, EVENT, {what, ME1.cd, from, target.cd, to}});
        };
        // Looks into the mainframe's own registers, so nothing has to be reported first.
        const auto isThere = [&](TCmdDestObj me, int number) {
            return !mainframe.unit(me).record<TEffectEditing>().registers[number].isEmpty();
        };
        say({ME1, CTEMaster::Store, SET, {5}});
        edit(CTEMaster::EDIT_COPY, 5, NO, ME1);
        edit(CTEMaster::EDIT_PASTE, NO, 6, ME1);
        edit(CTEMaster::EDIT_CUT, 5, NO, ME1);
        EXPECT_FALSE(isThere(ME1, 5));
        // Only the cut is taken back: register 5 returns, and 6, pasted before the cut, stays as
        // well.
        edit(CTEMaster::EDIT_UNDO, NO, NO, ME1);
        EXPECT_TRUE(isThere(ME1, 5) && isThere(ME1, 6));

        // The swap moves a register from the first M/E to the second. One undo has to put both
        // right: 5 is back in the first and 7 is gone from the second.
        edit(CTEMaster::EDIT_SWAP, 5, 7, ME2);
        EXPECT_TRUE(!isThere(ME1, 5) && isThere(ME2, 7));
        edit(CTEMaster::EDIT_UNDO, NO, NO, ME1);
        EXPECT_TRUE(isThere(ME1, 5) && !isThere(ME2, 7));

        edit(CTEMaster::EDIT_PASTE, NO, 8, ME1);
        // Storing into 8 after the paste makes its content newer than the last edit, so the undo
        // must not empty it.
        say({ME1, CTEMaster::Store, SET, {8}});
        edit(CTEMaster::EDIT_UNDO, NO, NO, ME1);
        EXPECT_TRUE(isThere(ME1, 8)) << "it was stored since";
    });
}

// While it is busy with one thing, others become due.
TEST_F(RunningPanel, SeesWhatTheMainframeIsLateWith)
{
    live([](peer::Mainframe& mainframe) {
        for (const int late : {1, 2, 3}) {
            bool isDone = false;
            // The first job starts at tick 1 and holds the mainframe for late + 1 ticks, past tick
            // 2, when the second job is due. With late = 1 it ends at tick 3, 1 tick too late;
            // with 3 it ends at tick 5, 3 ticks too late. The second job has to run all the same.
            mainframe.after(1, [late] { taskDelay(late + 1); });
            mainframe.after(2, [&] { isDone = true; });
            EXPECT_TRUE(waitFor(100, [&] { return isDone; })) << late;
        }
    });
}

// A panel tells that a source key was released too; an aux control panel sends the source alone.
TEST_F(RunningPanel, IsReadAsKeysPressed)
{
    live([](peer::Mainframe& mainframe) {
        constexpr u8 RELEASED[] = {5, 0};
        CVideoObjectMsg msg;
        msg.argumentClass = SET;
        msg.destination = CROSSBAR;
        msg.kw = CCrossbar::SetProgram;
        for (const auto& [size, how] : {std::pair<std::size_t, const char*>{1, "= 5 pressed"}, {2, "= 5 released"}}) {
            // The same two bytes serve both cases: the first alone is source 5 as pressed, and
            // with the 0 behind it the key was released.
            msg.data = std::span(RELEASED).first(size);
            const std::string text = mainframe.unit(CROSSBAR).describe(msg);
            EXPECT_TRUE(text.ends_with(how)) << text;
        }
    });
}

// A record is told by its bytes.
TEST_F(RunningPanel, IsReadByItsBytesWhereItIsNoNumber)
{
    live([](peer::Mainframe& mainframe) {
        // Values that are not given are 0, so 25 zero bytes follow the 7, 8 and 9.
        constexpr std::array<u8, 28> RECORD{7, 8, 9};
        CVideoObjectMsg msg;
        msg.argumentClass = AC_EVENT;
        msg.destination = {CD_PP, 0xA4};
        msg.kw = 10;
        msg.data = RECORD;
        const std::string text = mainframe.unit(msg.destination).describe(msg);
        EXPECT_EQ(text.substr(0, 28), "event TE_CHAN4 10: 07 08 09 ");
        // The text before the bytes has 19 characters, and each of the 28 bytes takes two digits
        // and a space. Without the space after the last one that is 19 + 84 - 1 = 102, the same as
        // 18 + 3 * 28.
        EXPECT_EQ(text.size(), 18 + 3 * RECORD.size());
    });
}

// What the mainframe tells while the panel fetches its files is lost to the panel: the files say the same.
TEST_F(RunningPanel, FindsTheMainframesValuesInItsFiles)
{
    live([&](peer::Mainframe& mainframe) {
        // 12,000 ticks of 5 ms make a minute.
        constexpr int MINUTE = 12'000;
        TRegisterListEntry& known = registersOf({CD_ME1, CMemo::INSTANCE})[5];
        // The panel is made to believe in a snapshot that the mainframe hasn't got. After
        // attaching, the entry has to be empty again, which shows that the list of registers is
        // replaced and not just added to.
        known.registerType = SNAPSHOT;
        // The order matters: the values are changed after the restart and before the panel is
        // back, while it takes in no reports.
        mainframe.restart();
        mainframe.set(TRANSITION, CTransi::TransCurve, u8{1});
        mainframe.set(SETTINGS, CMeMisc::MeCoupleTo, u8{CD_ME3});
        // A name goes out with its length in front: 4 and then the letters.
        mainframe.set(SUBSTITUTION, CSrcSubstTable::TableName, std::array<u8, 5>{4, 'N', 'E', 'W', 'S'});
        EXPECT_TRUE(mainframe.waitForPanel(MINUTE));
        taskDelay(20);
        const CMessageTarget* const panels = CDataBase::GetInstance()->GetEntryMsgTarget(TRANSITION);
        // The panel is compared with the mainframe for each component, not with fixed numbers, so
        // the check holds whatever the defaults are.
        for (int component = 0; component < VID_COMP_COUNT; ++component)
            EXPECT_EQ(panels->value(CTransi::TransDir, component),
                      mainframe.unit(TRANSITION).value(CTransi::TransDir, component))
                << component;
        EXPECT_EQ(CDataBase::GetInstance()->GetEntryMsgTarget(SETTINGS)->value(CMeMisc::MeCoupleTo), CD_ME3);
        EXPECT_EQ(CDataBase::GetInstance()->GetEntryMsgTarget(SUBSTITUTION)->textValue(CSrcSubstTable::TableName),
                  "NEWS");
        constexpr int SECOND_KEY = 1;
        EXPECT_EQ(CDataBase::GetInstance()->GetEntryMsgTarget(AUX_PANEL)->value(CAuxCp::Assign, SECOND_KEY), 1);
        EXPECT_EQ(known.registerType, EMPTY_REGISTER);
    });
}

// Some settings of the application have no place in its file, and what the mainframe watches stands in none.
TEST_F(RunningPanel, IsToldWhatNoFileHas)
{
    live([&](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj FIRST{CD_DVE, CDVxChannel::FIRST}, SECOND{CD_DVE, CDVxChannel::FIRST + 1};
        mainframe.restart();
        EXPECT_EQ(mainframe.unit(FIRST).value(CDVxChannel::KeyBusCoupled), 1) << "the default of its class";
        // The first channel keeps its default of 1 and the second gets 0. Only with two different
        // values can the end of the test show that each was really told and neither was filled in.
        mainframe.set(SECOND, CDVxChannel::KeyBusCoupled, u8{0});
        mainframe.set(CAsyncDetector::ADDRESS, CAsyncDetector::AsyncInfo, u8{2}, u8{0}, u8{CAsyncDetector::ASYNC});
        mainframe.set(SCALER, CScaler::VRefOffset, Stored<s16>(100));
        // Leaves time for the reports just sent, so that none of them arrives after the values
        // have been wiped below.
        taskDelay(5);
        for (const auto& [object, kw] : {std::pair{CAsyncDetector::ADDRESS, u8{CAsyncDetector::AsyncInfo}},
                                         {SCALER, u8{CScaler::VRefOffset}}}) {  // as with a panel that starts later
            // The row of the keyword tells where its bytes are in the panel's record. With these
            // set to 0, the values seen at the end must have been told again after attaching.
            const CMessageTarget& target = *CDataBase::GetInstance()->GetEntryMsgTarget(object);
            std::ranges::fill(target.bytes(target.row(kw)->place()), u8{0});
        }
        EXPECT_TRUE(mainframe.waitForPanel(12'000));
        taskDelay(20);
        const CAsyncDetector* const detector = CDataBase::GetInstance()->GetEntry(CAsyncDetector::ADDRESS);
        EXPECT_EQ(detector->GetBusState()[1], CAsyncDetector::ASYNC);
        EXPECT_EQ(shown(SCALER, CScaler::VRefOffset), 100);
        const CDVxChannel* const channel = CDataBase::GetInstance()->GetEntry(FIRST);
        EXPECT_NE(channel->record<TDVxChannel>().transport.vtrState.connected, 0) << "a part of the switcher is there";
        EXPECT_EQ(shown(FIRST, CDVxChannel::KeyBusCoupled), 1);
        EXPECT_EQ(shown(SECOND, CDVxChannel::KeyBusCoupled), 0);
    });
}

// A stored application brings the registers back as well, whatever has become of them since.
TEST_F(RunningPanel, FindsTheRegistersOfALoadedApplication)
{
    setup.type = 0x84;
    live([&](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj MEMORY{CD_ME1, CMemo::INSTANCE}, EFFECTS{CD_ME1, CTEMaster::INSTANCE};
        constexpr u8 REGISTER = 5, OTHER = 6;
        // The panel's list of registers, not the mainframe's: a change shows here only after it
        // has been reported.
        const auto typeOf = [&](u8 number) { return registersOf(MEMORY)[number].registerType; };
        ask({CROSSBAR, CCrossbar::SetPreset, SET, {7}, CROSSBAR, CCrossbar::SetPreset, 7});
        // Hides the function of the same name for commands with a single number; the full form is
        // still reached as ::say.
        const auto say = [](TCmdDestObj object, u8 kw, u8 number) { ::say({object, kw, EVENT, {number}}); };
        say(MEMORY, CMemo::StoreSnapshot, REGISTER);
        say(EFFECTS, CTEMaster::Store, REGISTER);
        // Reads exactly four letters, and the 4 in front of them is their length, so a name given
        // here needs at least that many.
        const auto nameWipe = [](const char* name) {
            ::say({WIPE, CWipe::UserWipeName, SET, {REGISTER, 4, u8(name[0]), u8(name[1]), u8(name[2]), u8(name[3])}});
        };
        ask({WIPE, CWipe::Softness, SET, {77, 0}, WIPE, CWipe::Softness, 77});
        say(WIPE, CWipe::StoreUserWipe, REGISTER);
        nameWipe("Star");
        // Taken when register 5 has its snapshot, its effect and a wipe called Star with a
        // softness of 77. From here on each of these is changed, so that its return can be seen.
        const std::string stored = stateOf(mainframe);

        mainframe.set(SETTINGS, CMeMisc::MeCoupleTo, u8{CD_ME3});
        say(MEMORY, CMemo::Delete, REGISTER);
        say(MEMORY, CMemo::StoreSnapshot, OTHER);
        say(EFFECTS, CTEMaster::DeleteEffect, REGISTER);
        ask({WIPE, CWipe::Softness, SET, {78, 0}, WIPE, CWipe::Softness, 78});
        say(WIPE, CWipe::StoreUserWipe, REGISTER);
        nameWipe("Moon");
        say(WIPE, CWipe::StoreUserWipe, OTHER);
        ::say({WIPE, CWipe::UserWipeName, SET, {OTHER, 1, 'x'}});
        ask({CROSSBAR, CCrossbar::SetPreset, SET, {8}, CROSSBAR, CCrossbar::SetPreset, 8});
        EXPECT_EQ(typeOf(REGISTER), EMPTY_REGISTER);
        EXPECT_TRUE(mainframe.unit(EFFECTS).record<TEffectEditing>().registers[REGISTER].isEmpty());
        // The stored text begins with a header and a u32 for the length; without them it must
        // still be taken.
        const std::string older = stored.substr(sizeof(TStateRecordHeader) + sizeof(u32));  // without its length
        // The length 7 has to be given because there are zero bytes in the text, at which the
        // string would otherwise end.
        const std::string unreadable("\xFF\1\1\0\0\0?", 7);
        EXPECT_FALSE(takeState(mainframe, older + unreadable));
        EXPECT_FALSE(takeState(mainframe, older.substr(0, older.size() - 1)));
        std::size_t refused = 0;
        // Tries each length from 0 up to one byte less than the whole and stops at the first that
        // is accepted. The size is checked first, so the complete state is not loaded here.
        while (refused < stored.size() && !takeState(mainframe, stored.substr(0, refused)))
            ++refused;
        EXPECT_EQ(refused, stored.size()) << "cut off there it was taken";
        EXPECT_EQ(typeOf(OTHER), SNAPSHOT) << "what isn't whole changes nothing";
        EXPECT_EQ(shown(CROSSBAR, CCrossbar::SetPreset), 8);
        EXPECT_EQ(mainframe.unit(SETTINGS).value(CMeMisc::MeCoupleTo), CD_ME3);

        // Editing is opened just before the load that succeeds, which has to close it.
        say(MEMORY, CMemo::Operation, CMemo::EDIT);
        EXPECT_TRUE(takeState(mainframe, older));
        EXPECT_FALSE(peer::Memory(mainframe, MEMORY).isEditing()) << "it would end up in one of the new registers";
        say(MEMORY, CMemo::Undo, 0);  // whatever is told to the panels leaves with the next answer
        EXPECT_EQ(typeOf(REGISTER), SNAPSHOT);
        EXPECT_EQ(typeOf(OTHER), EMPTY_REGISTER);
        EXPECT_FALSE(mainframe.unit(EFFECTS).record<TEffectEditing>().registers[REGISTER].isEmpty());
        EXPECT_EQ(panelState().GetUserWipeName(REGISTER), "Star");
        EXPECT_EQ(panelState().GetUserWipeName(OTHER), "") << "it was another application's";
        // The register was stored again with 78 after the state had been taken, so 77 shows that
        // the older wipe is back and not just its name.
        ask({WIPE, CWipe::PatternNoUser, SET, {REGISTER}, WIPE, CWipe::Softness, 77});
        // The preset is set to a value that is in no register, so the 7 after the recall must have
        // come from the snapshot.
        ask({CROSSBAR, CCrossbar::SetPreset, SET, {9}, CROSSBAR, CCrossbar::SetPreset, 9});
        ask({MEMORY, CMemo::RecallSnapshot, EVENT, {REGISTER}, CROSSBAR, CCrossbar::SetPreset, 7});

        constexpr Number BACKGROUND = 1 << VC_BGND, WITH_KEY = BACKGROUND | 1 << VC_KEY_1;
        // The key is switched on after the snapshot was stored. The recall has to take it off
        // again and leave the background alone visible.
        ask({TRANSITION, CTransi::Cut, EVENT, {VC_KEY_1}, TRANSITION, CTransi::VisibleComponente, WITH_KEY});
        ask({MEMORY, CMemo::RecallSnapshot, EVENT, {REGISTER}, TRANSITION, CTransi::VisibleComponente, BACKGROUND});
    });
}

// An application from a damaged stick may name what isn't there.
TEST_F(RunningPanel, WorksOnWithADamagedApplication)
{
    live([&](peer::Mainframe& mainframe) {
        auto& coupled = mainframe.unit(AUX).record<TAuxBusApplication>().coupled;
        // The third value is where a coupling names its substitution table. The old coupling is
        // kept so that it can be put back after the damaged state has been written out.
        const TAuxCoupled before = std::exchange(coupled, {CROSSBAR, CCrossbar::SetProgram, 99});
        const std::string damaged = stateOf(mainframe);
        // Put back before the load, so the damaged coupling can come only from the state that is
        // taken. The program's 7 must then still reach the aux bus.
        coupled = before;
        EXPECT_TRUE(takeState(mainframe, damaged));
        ask({CROSSBAR, CCrossbar::SetProgram, SET, {7}, AUX, CAuxCrosspoint::SetAux, 7});
    });
}

TEST_F(RunningPanel, IsGreetedAlsoWhenItsFirstWordsAreLost)
{
    // Messages are lost as long as the panel is in its first phase although its system is running
    // already. What it says at that moment gets no answer, so it has to try again to reach normal
    // operation.
    lan.loses = [&](const sockaddr_in&, const sockaddr_in&) {
        return operationPhase == OP_INIT && CInitPhase::GetInstance()->IsSystemRunning();
    };
    live([&](peer::Mainframe&) { EXPECT_EQ(operationPhase, OP_NORMAL); });
}

TEST_F(RunningPanel, LearnsTheMainframesHardwareAlsoWhenTheAnswerIsLost)
{
    setup.type = 0x84;
    u32 begin = 0;
    // Until the panel works normally, each message passes and moves begin on to the current tick.
    // From then on begin stands still, and messages are lost for the next 100 ticks, when the
    // answer about the hardware would come.
    lan.loses = [&](const sockaddr_in&, const sockaddr_in&) {
        begin = operationPhase != OP_NORMAL ? tickGet() : begin;
        return operationPhase == OP_NORMAL && tickGet() - begin < 100;
    };
    live([&](peer::Mainframe&) {
        // This must fail to know the hardware at first, or the loss hasn't hit the answer and the
        // test shows nothing. The 500 ticks after it go well beyond the 100 that are lost and
        // leave time to ask again.
        EXPECT_FALSE(CSystem::GetInstance()->IsNorvexMF());
        taskDelay(500);
        EXPECT_TRUE(CSystem::GetInstance()->IsNorvexMF());
    });
}

}  // namespace
