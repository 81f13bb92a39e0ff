// Two panels work on one mainframe. While something is asked or typed on a keypad, the other panel exchanges what that is
// about, or another section of this panel does. The operator's next key was meant for what he has seen: it does nothing.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/devices/ram_recorder.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "com/model/transition.h"
#include "com/system/system.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/memory/macro_object.h"
#include "panel/memory/macros.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"
#include "tests/studio/second_panel.h"
#include "tests/ticks.h"

#include <random>
#include <regex>

namespace {

using Pad = CExtraGroup;

constexpr TCmdDestObj EFFECTS{CD_PP, CTEMaster::INSTANCE}, CHANNEL_1{CD_RECORDER, 0x10}, CHANNEL_2{CD_RECORDER, 0x11};

Pad& keypad() { return *Pad::GetInstance(0); }
CMaKEMemo& macros() { return *CMaKEMemo::GetInstance(); }

// Sends a value to this panel itself, as another of its sections would, while SecondPanel::say()
// speaks for the other panel. It takes the model lock, so callers needn't hold it.
template <class... Values>
void sayHere(TCmdDestObj object, u8 kw, const Values&... values)
{
    const ModelLock model;
    CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, object, kw, values...);
}
// The number counts from 1 here, while GetMacroSize(), Play() and GetRecordButtonNo() count from
// 0. The callers add the 1.
void record(int macro, bool isOn)
{
    sayHere(CMpMaKEMemo::ADDRESS, CMpMaKEMemo::Record, static_cast<u8>(macro), u8{isOn});
}

// --- what becomes another one --------------------------------------------------------------------------------------------

// Two sequences are edited by turns, and sometimes none.
template <TCmdDestObj object>
void editAnother(SecondPanel& colleague, const std::string&)
{
    const CMemo* const memory = CDataBase::GetInstance()->GetEntry(object);
    const TMemoState& now = memory->record<TMemoState>();
    const auto operate = [&](u8 mode) { colleague.say(AC_SET_ABSOLUTE, object, CMemo::Operation, mode); };
    // The two registers alternate, so what is edited differs from what was there before. The edit
    // is stopped first, then the register is selected, then the edit begins again.
    const u8 other = now.prstRegisterIndex == 41 ? 42 : 41;
    operate(CMemo::STOP);
    colleague.say(AC_SET_ABSOLUTE, object, CMemo::Select, u8{CMemo::PRESET}, other);
    operate(CMemo::EDIT);
    taskDelay(10);
    // A sequence with fewer than four steps is new and gets three keyframes, and its edit stays
    // open. Once both are filled, turning to 41 ends with a stop, so that in some rounds no
    // sequence is edited.
    if (memory->countSteps() < 4)
        for (int i = 0; i < 3; ++i)
            colleague.say(AC_SET_ABSOLUTE, object, CMemo::SequenceObject, u16{1}, u8{INSERT_STEP}, u8{KEYFRAME}, u32{0},
                          u16{0});
    else if (other == 41)
        operate(CMemo::STOP);
}

// A question about one register is about its name, whatever is recalled.
void recallAnother(SecondPanel& colleague, const std::string& shown)
{
    // The counter goes on from call to call, so each new name differs from the one before.
    static int names = 0;
    // The number in the question tells which effect to rename. An empty or other text matches
    // nothing, and then the effect is just recalled.
    if (std::smatch asked; std::regex_search(shown, asked, std::regex(R"((Rcl|CLEAR\?|EDIT\?) (\d+))")))
        colleague.say(AC_SET_ABSOLUTE, EFFECTS, CTEMaster::EffectName, static_cast<u8>(std::stoi(asked[2])),
                      "Other " + std::to_string(++names));
    const auto now = CDataBase::GetInstance()->GetEntryMsgTarget(EFFECTS)->value(CTEMaster::RecallRegister);
    colleague.say(AC_SET_ABSOLUTE, EFFECTS, CTEMaster::RecallRegister, u8{now == 41 ? u8{42} : u8{41}});
}

void storeAnother(SecondPanel& colleague, const std::string& shown)
{
    static int stills = 0;
    // The number begins two characters after the last "?" or "l" of the text: in "STOR? 05" the
    // "?" is at 4, so "05" is read from 6. The text has to have a number there, since std::stoi
    // throws without one.
    const auto number = static_cast<u16>(std::stoi(shown.substr(shown.find_last_of("?l") + 2)));
    colleague.say(AC_SET_ABSOLUTE, CHANNEL_2, CRamRecChannel::RecordStill, number);
    colleague.say(AC_SET_ABSOLUTE, CRamRecCommon::ADDRESS, CRamRecCommon::RenameStill, number,
                  "Other " + std::to_string(++stills));
}

void loadAnother(SecondPanel& colleague, const std::string&)
{
    const auto now = CDataBase::GetInstance()->GetEntryMsgTarget(CHANNEL_1)->value(CRamRecChannel::LoadClip);
    colleague.say(AC_SET_ABSOLUTE, CHANNEL_1, CRamRecChannel::LoadClip, u16{now == 1 ? u16{2} : u16{1}});
}

// The operator may have deleted it.
void playAnother(SecondPanel&, const std::string&)
{
    // The keypad's number counts from 1 and this one from 0: if macro 1 is shown, index 1 is macro
    // 2, and otherwise macro 1 is taken.
    const int other = keypad().macros.number == 1 ? 1 : 0;
    if (macros().GetMacroSize(other) == 0) {
        record(other + 1, true);
        record(other + 1, false);
    }
    // The lock is taken after the calls of record(), which lock the model for themselves. It then
    // covers stopping and playing as one step.
    const ModelLock model;
    macros().StopPlay();
    macros().Play(other);
}

void recordAnother(SecondPanel&, const std::string&)
{
    // Ends the recording that is on and begins one of the other macro, so a pause that is being
    // typed no longer belongs to the macro it was asked for.
    const int now = macros().GetRecordButtonNo() + 1;
    record(now, false);
    record(now == 1 ? 2 : 1, true);
}

// --- all modes -----------------------------------------------------------------------------------------------------------

struct Mode {
    Pad::Mode number;
    const char* atRest;  // the two lines while nothing is open
    void (*exchange)(SecondPanel& colleague, const std::string& shown) = nullptr;
    void (*open)() = nullptr;  // from another section
};
// Matched against the whole of lines(), so both displays have to fit. After the bar there may be
// nothing or LOCKED; any other text there means that something is open.
constexpr char OF_MEMORY[] =
    R"(((SNAP|REG |TL  |ATL )[L ][B ]\d|E \d|ATL edit|Free|No free|GET MEM|DISSOLVE).*\|(LOCKED)?)";
// NEVER can't match because lines() has a bar in it. The modes that use it are an open entry from
// the moment they begin.
constexpr char ALWAYS[] = ".*", NEVER[] = "-";
const Mode MODES[] = {
    {Pad::APP_MEMORY, OF_MEMORY, editAnother<CMemo::MASTER>},
    {Pad::ME_MEMORY, OF_MEMORY, editAnother<TCmdDestObj{CD_PP, CMemo::INSTANCE}>},
    {Pad::EFFECTS, R"(EFF.*\|(editing|LOCKED)?)", recallAnother},
    {Pad::RECORDER, R"(C1.*\||CH 1.*|STOR.*)", storeAnother},
    {Pad::PLAYERS, ALWAYS},
    {Pad::MACROS, R"((Macro|Recording).*)", playAnother},
    {Pad::TEXT_MENU, ALWAYS},  // its own settings; the lock has a story below
    {Pad::MACRO_PAUSE, NEVER, recordAnother,
     [] {
         record(1, true);
         keypad().SetMaKEMemoPause(true);
     }},
    {Pad::DURATION, ALWAYS},  // a number that stands for itself, with a story below
    {Pad::SIDE_PANEL_KEYS, ALWAYS},
    {Pad::TIMECODE, NEVER, loadAnother, [] { keypad().SetTimecode(CHANNEL_1, Pad::IN_POINT); }},
};
static_assert(std::size(MODES) == Pad::MODES, "what may be exchanged while the new mode asks or takes something?");

class TwoPanels : public PanelStory {
protected:
    TwoPanels() : PanelStory(31) { setup.type = 0x84; }  // two lines, and a recorder

    // Hides PanelStory::work() to add the second panel, which joins when the first one is running
    // and is gone again before the outer work() ends.
    void work(const std::function<void(peer::Mainframe&, SecondPanel&)>& story)
    {
        PanelStory::work([&](peer::Mainframe& mainframe) {
            SecondPanel colleague(setup.address);
            look();
            story(mainframe, colleague);
        });
    }
    static std::string lines()
    {
        const std::string first = line();
        std::string second;
        // The displays of the keys 4 to 7 together form the second line. If they are blank,
        // find_last_not_of() gives npos, and npos + 1 is 0, so nothing follows the bar.
        for (Address display = padKey(4); display < padKey(8); ++display)
            second += text(display);
        return first + '|' + second.substr(0, second.find_last_not_of(' ') + 1);
    }
    // What the mainframe was told, and what became of the macros.
    static std::string done(peer::Mainframe& mainframe)
    {
        // Sizes and recording are included because a key can change a macro without a command to
        // the mainframe. Reading the commands empties them, so two calls give the same text if
        // nothing happened in between.
        std::string all = mainframe.takeCommands() + (macros().IsRecordOn() ? "recording" : "");
        for (int macro = 0; macro < CMaKEMemo::MACROS; ++macro)
            all += ' ' + std::to_string(macros().GetMacroSize(macro));
        return all;
    }
};
class Keypads : public TwoPanels, public testing::WithParamInterface<Mode> {};
// Names each case after the number of its mode, so that a failure can be told from its name.
INSTANTIATE_TEST_SUITE_P(In, Keypads, testing::ValuesIn(MODES),
                         [](const auto& mode) { return std::to_string(mode.param.number); });

}  // namespace

// Store is held on the keypads of two rows, to copy a register.
TEST_F(TwoPanels, CopyWhatTheOperatorSaw)
{
    constexpr Address OTHER_STORE = 0x230C;
    constexpr int TWO_SECONDS = 400;
    work([&](peer::Mainframe& mainframe, SecondPanel& colleague) {
        panelState().personal->fastCopyEnabled = 1;
        for (const int row : {0, 2})
            Pad::GetInstance(row)->enter(Pad::ME_MEMORY);
        // The first round shows that holding both keys does copy. Without it, the silence expected
        // in the second round would prove nothing.
        for (const bool isExchanged : {false, true}) {
            hold(padKey(Pad::STORE));
            if (isExchanged)
                editAnother<TCmdDestObj{CD_PP, CMemo::INSTANCE}>(colleague, "");
            taskDelay(25);
            // Drops what the first key and the exchange have caused, so that what is checked below
            // comes from holding both keys.
            mainframe.takeCommands();
            hold(OTHER_STORE);
            taskDelay(TWO_SECONDS + 2);
            EXPECT_EQ(mainframe.takeCommands().empty(), isExchanged);
            release(OTHER_STORE);
            release(padKey(Pad::STORE));
        }
    });
}

// A snapshot runs for a moment, and the question isn't about that one.
TEST_F(TwoPanels, GoOnAskingWhileAnotherRegisterIsStoredOrRecalled)
{
    constexpr TCmdDestObj MEMORY{CD_PP, CMemo::INSTANCE};
    constexpr u8 OTHER = 9, ALL = 0xFF;
    work([&](peer::Mainframe& mainframe, SecondPanel& colleague) {
        keypad().enter(Pad::ME_MEMORY);
        type({1, 2});
        // Register 9 is neither the 12 that was typed nor the 5 that is asked about below. So the
        // line must stay, and Enter must still work, unlike where the very thing asked about is
        // exchanged.
        colleague.say(AC_EVENT, MEMORY, CMemo::StoreSnapshot, OTHER, u8{0xFE}, ALL, u8{0});
        EXPECT_EQ(line(), "REG   12");
        type({Pad::STORE, 0, 5});
        colleague.say(AC_EVENT, MEMORY, CMemo::StoreSnapshot, OTHER, u8{0xFE}, ALL, u8{0});
        look();
        colleague.say(AC_EVENT, MEMORY, CMemo::RecallSnapshot, OTHER, u8{0xFE}, ALL);
        EXPECT_EQ(line(), "STOR? 05");
        mainframe.takeCommands();
        type({Pad::ENTER});
        EXPECT_EQ(mainframe.takeCommands(), "event PP_MEMO 4: 05 fe ff 00\n");
    });
}

TEST_F(TwoPanels, RecallTheEffectThatWasTypedWhateverAnotherRecalls)
{
    work([&](peer::Mainframe& mainframe, SecondPanel& colleague) {
        keypad().enter(Pad::EFFECTS);
        type({0, 6});
        // The empty text names no effect, so nothing is renamed and the recall alone is tried
        // against the typed 06.
        recallAnother(colleague, "");
        look();
        mainframe.takeCommands();
        type({Pad::CUT});
        EXPECT_EQ(mainframe.takeCommands(), "set TE_MASTER1 1 = 6\n");
    });
}

// In a bank a digit recalls at once: no number stays typed.
TEST_F(TwoPanels, FollowWhatAnotherRecallsInABank)
{
    constexpr TCmdDestObj MEMORY{CD_PP, CMemo::INSTANCE};
    constexpr u8 OWN = 47, OTHER = 9, ALL = 0xFF;
    work([&](peer::Mainframe&, SecondPanel& colleague) {
        keypad().enter(Pad::ME_MEMORY);
        // Both registers have to hold a snapshot before they can be recalled below.
        for (const u8 number : {OWN, OTHER})
            colleague.say(AC_EVENT, MEMORY, CMemo::StoreSnapshot, number, u8{0xFE}, ALL, u8{0});
        look();
        const auto recallOther = [&] {
            colleague.say(AC_EVENT, MEMORY, CMemo::RecallSnapshot, OTHER, u8{0xFE}, ALL);
            return line();
        };
        // BANK_3 + 1 is the key of bank 4, and 7 then recalls 47 at once. As no number is left
        // half typed, the line follows the other panel to 09, both in the bank and after leaving
        // it.
        type({Pad::BANK_3 + 1, 7});
        EXPECT_EQ(line(), "SNAP B47");
        EXPECT_EQ(recallOther(), "SNAP B09");
        type({Pad::BANK_3 + 1, 7, Pad::BANK});
        EXPECT_EQ(line(), "SNAP  47");
        EXPECT_EQ(recallOther(), "SNAP  09");
    });
}

// What the operator has asked for himself comes while he types on, and exchanges nothing under his fingers.
TEST_F(TwoPanels, LoseNoKeyWhileTheMainframeIsLate)
{
    // With a key each 5 ticks and a delay of 15, about three keys are pressed before the answer to
    // the first can arrive.
    constexpr int LATE = 15, QUICK = 5;  // ticks
    struct Story {
        Pad::Mode mode;
        std::vector<int> keys;
        const char* done;  // the last command
    };
    const Story ALL[] = {
        {Pad::ME_MEMORY, {Pad::DURATION_KEY, 1, 2, 3, Pad::ENTER}, "set PP_MEMO 24 = 123\nset PP_MEMO 24 = 123\n"},
        {Pad::ME_MEMORY, {1, Pad::CLEAR, Pad::UNDO, 2}, "set PP_MEMO 1 = 01 02\n"},
        {Pad::ME_MEMORY, {Pad::BANK, 4, 5, Pad::STORE, 6, Pad::ENTER}, "event PP_MEMO 4: 06 fe ff 00\n"},
        {Pad::EFFECTS, {0, 6, Pad::CUT, 0, 7, Pad::CUT}, "set TE_MASTER1 1 = 6\nset TE_MASTER1 1 = 7\n"},
    };
    work([&](peer::Mainframe& mainframe, SecondPanel&) {
        // The least and the most delay are equal, so messages are late but evenly so.
        lan.leastDelayTicks = lan.mostDelayTicks = LATE;
        net::lanSimulate(lan);
        for (const Story& story : ALL) {
            keypad().enter(story.mode);
            for (const int key : story.keys) {
                type({key});
                taskDelay(QUICK);
            }
            // Waits much longer than the delay, so that what is still on its way has arrived
            // before the commands are read.
            taskDelay(SECOND);
            const std::string commands = mainframe.takeCommands();
            // Just the end is compared, since the commands on the way there may differ.
            EXPECT_TRUE(commands.ends_with(story.done)) << commands << "and then " << lines();
        }
    });
}

TEST_P(Keypads, DoNothingToWhatAnotherHasExchanged)
{
    constexpr int KEYS[] = {0,         1,          4,          5,           6,
                            8,         Pad::CLEAR, Pad::ENTER, Pad::STORE,  Pad::EDIT,
                            Pad::UNDO, Pad::AUTO,  Pad::BANK,  Pad::BANK_1, Pad::DURATION_KEY},
                  ANSWERS[] = {Pad::ENTER, Pad::CLEAR, Pad::CUT, Pad::UNDO, 5};
    constexpr int ROUNDS = 400;
    const Mode& mode = GetParam();
    if (mode.exchange == nullptr)
        return;
    work([&](peer::Mainframe& mainframe, SecondPanel& colleague) {
        // The fixed seed makes each run press the same keys, so that a failure can be repeated.
        std::mt19937 chance(1);
        panelState().personal->askEditModeLeaveAMM = 1;
        // Gives both macros some content, so that they can be played and a change of their size
        // would show.
        for (const int macro : {1, 2}) {
            record(macro, true);
            sayHere(CMpMaKEMemo::ADDRESS, CMpMaKEMemo::RecordPause, u8{1});
            record(macro, false);
        }
        keypad().enter(mode.number);
        int asked = 0;
        for (int round = 0; round < ROUNDS && !HasFailure(); ++round) {
            // The rounds up to 200 use the standard layout, the later ones the other.
            CSystem::GetInstance()->record<TSystemEnvironment>().americanizedTMem = round > ROUNDS / 2;
            if (mode.open != nullptr && keypad().mode() != mode.number)
                mode.open();
            type({KEYS[chance() % std::size(KEYS)]});
            const std::string shown = lines();
            // Nothing is exchanged if the key has left the mode or nothing is open. One time in
            // four an open entry is left alone too, so that the next key leads deeper into it.
            if (keypad().mode() != mode.number || std::regex_match(shown, std::regex(mode.atRest)) || chance() % 4 == 0)
                continue;
            ++asked;
            mode.exchange(colleague, shown);
            taskDelay(25);
            // What the exchange itself has caused is dropped before the state is noted. A
            // difference after the answer can then come from that one key.
            mainframe.takeCommands();
            const std::string before = done(mainframe);
            const int answer = ANSWERS[chance() % std::size(ANSWERS)];
            type({answer});
            EXPECT_EQ(done(mainframe), before) << "key " << answer << " after " << shown << ", then " << lines();
            taskDelay(100);
        }
        // If the patterns of rest matched too much, hardly any round would get as far as an answer
        // and the story would pass without having tried anything.
        EXPECT_GT(asked, 10);
    });
}
