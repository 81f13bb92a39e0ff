// Two panels work on one mainframe. What is open on a touch screen was opened for what its operator saw: when the other
// panel has changed that meanwhile, the answer works on what was shown, or it does nothing.
//
// The test finds by itself what there is to answer. It touches whatever opens something, on all pages and in all that
// opens there, while the mainframe refuses each command. So it learns which object an answer goes to; HELD tells what
// that holds, and how another panel exchanges it. An object without a row fails.
#include "com/devices/machine_port.h"
#include "com/devices/ram_recorder.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "menu/pages/pages.h"
#include "menu/params/worked_on.h"
#include "menu/widgets/keyboard.h"
#include "menu/widgets/numpad.h"
#include "menu/widgets/table.h"
#include "platform/graphics/screen.h"
#include "tests/menu/pages/rows.h"
#include "tests/menu/pages/running_menu.h"
#include "tests/studio/second_panel.h"

#include <set>

// prepare() turns this on once the set-up is over. sent() then reads the trace of the commands
// back from the console.
extern int cmddebug;

namespace {

using Effects = CTEMaster;
using Recorder = CRamRecCommon;
using Player = CVtrCtl;

// The colleague changes these very objects, and go() makes the menu work on the same ones. If the
// two differed, the exchange would touch something that the operator doesn't see, and a wrong
// answer would pass unnoticed.
constexpr TCmdDestObj EFFECTS{CD_ME1, Effects::INSTANCE}, MEMORY{CD_ME1, CMemo::INSTANCE}, PLAYER{CD_RECORDER, 2},
    CHANNEL{CD_RECORDER, CRamRecChannel::FIRST_INSTANCE};

// --- what an object holds --------------------------------------------------------------------------------------------

enum Content { USUAL, ANOTHER };

// USUAL counts as 0 and ANOTHER as 1, so this recalls effect 1 or 2. Those are the two that
// prepare() gives keyframes.
void recallEffect(SecondPanel& colleague, Content content)
{
    colleague.say(AC_SET_ABSOLUTE, EFFECTS, Effects::RecallRegister, static_cast<u8>(1 + content));
}
void goToKeyframe(SecondPanel& colleague, Content content)
{
    colleague.say(AC_SET_ABSOLUTE, EFFECTS, Effects::GoToKeyframe, static_cast<u16>(1 + content));
}
// The register is selected first and then recalled under the same number: 1 for USUAL, 2 for
// ANOTHER.
void recallRegister(SecondPanel& colleague, Content content)
{
    constexpr u16 ALL_OBJECTS = 0xFFFE;
    const auto number = static_cast<u8>(1 + content);
    colleague.say(AC_SET_ABSOLUTE, MEMORY, CMemo::Select, u8{CMemo::PRESET}, number);
    colleague.say(AC_EVENT, MEMORY, CMemo::RecallSnapshot, number, ALL_OBJECTS);
}
// No row of HELD uses this. Only the test of windows that stay open does, as with stopChannel().
void editRegister(SecondPanel& colleague, Content content)
{
    colleague.say(AC_SET_ABSOLUTE, MEMORY, CMemo::Operation, u8{content == ANOTHER ? CMemo::EDIT : CMemo::STOP});
}
// Goes to step 1 for USUAL and to 1 + 2 * 1 = 3 for ANOTHER, which is why prepare() inserts three
// steps.
void goToStep(SecondPanel& colleague, Content content)
{
    colleague.say(AC_SET_ABSOLUTE, MEMORY, CMemo::CursorIndex, static_cast<u16>(1 + 2 * content));
}
void loadClip(SecondPanel& colleague, Content content)
{
    colleague.say(AC_SET_ABSOLUTE, CHANNEL, CRamRecChannel::LoadClip, static_cast<u16>(1 + content));
}
void stopChannel(SecondPanel& colleague, Content content)
{
    const TapeMotion motion = content == ANOTHER ? TAPE_STOP : TAPE_STILL;
    colleague.say(AC_SET_ABSOLUTE, CHANNEL, CRamRecChannel::TapeMotion, static_cast<u8>(motion));
}
void loadFile(SecondPanel& colleague, Content content)
{
    const std::string_view name = content == USUAL ? "Opener" : "Goals";
    colleague.say(AC_SET_ABSOLUTE, PLAYER, Player::StartFile, u8{0}, name);
}
// Unlike the other exchanges this one is relative. ANOTHER moves 1 to 10 and 0x8000 to 0x8009, and
// USUAL moves them back. So USUAL makes sense only after ANOTHER, and prepare() leaves it out when
// it sets the usual contents.
void movePictures(SecondPanel& colleague, Content content)
{
    constexpr u16 CLIPS_AND_STILLS[]{1, 2, 3, 0x8000, 0x8001}, FURTHER = 9;
    constexpr u8 NOT_OVER_ANOTHER = 0;
    for (const u16 usual : CLIPS_AND_STILLS) {
        const auto another = static_cast<u16>(usual + FURTHER);
        colleague.say(AC_SET_ABSOLUTE, Recorder::ADDRESS, Recorder::MoveImage, content == ANOTHER ? usual : another,
                      content == ANOTHER ? another : usual, NOT_OVER_ANOTHER);
    }
}

// A range of classes and a range of objects, both with their last one included. An object must lie
// in both.
struct Objects {
    u8 firstClass, lastClass, first, last;
    bool have(TCmdDestObj object) const
    {
        return object.cd >= firstClass && object.cd <= lastClass && object.co >= first && object.co <= last;
    }
};
// In a row of HELD a value of -1 admits every parameter. In what sent() answers it means that no
// parameter was read for the command.
struct Command {
    u8 kw;
    int value = -1;  // any
};
// One way in which another panel can change what an object holds. An object may fit several rows,
// as 0xA0 of an M/E fits the effect and the keyframe; expectMeant() then tries each of them in
// turn.
struct Held {
    Objects by;
    void (*exchange)(SecondPanel&, Content);
    // They don't mind which one it is, or name the one that they mean. So they may come late, if they are still equal.
    std::vector<Command> clear = {};
};
// DeleteKeyframe may come late with this value only, since it doesn't depend on the keyframe that
// was shown. With another value it counts as an answer for the wrong one.
constexpr int ALL_KEYFRAMES = 3;
// clang-format off
const Held HELD[]{
    {{CD_PP, CD_HALF_ME, 0xA0, 0xB4}, recallEffect,
     {{Effects::EffectName}, {Effects::SavedHoldmarkMode}, {Effects::PlaybackMode}, {Effects::DeleteEffect},
      {Effects::EffectCutCopyPasteSwap}}},
    {{CD_PP, CD_HALF_ME, 0xA0, 0xA0}, goToKeyframe,
     {{Effects::GoToKeyframe}, {Effects::EditCursorTime}, {Effects::SavedHoldmarkMode}, {Effects::PlaybackMode},
      {Effects::HoldmarkMode}, {Effects::EffectName}, {Effects::EditMode}, {Effects::DeleteEffect},
      {Effects::EffectCutCopyPasteSwap}, {Effects::GangEditMask}, {Effects::Delegate},
      {Effects::DeleteKeyframe, ALL_KEYFRAMES}}},
    {{CD_PP, CD_HALF_ME, CMemo::INSTANCE, CMemo::INSTANCE}, recallRegister,
     {{CMemo::Name}, {CMemo::AutoTime}, {CMemo::Delete}, {CMemo::StoreSnapshot}}},
    {{CD_PP, CD_HALF_ME, CMemo::INSTANCE, CMemo::INSTANCE}, goToStep,
     {{CMemo::SequenceObject}, {CMemo::ModifyAllKeyframes}, {CMemo::StoreSnapshot}, {CMemo::Name}, {CMemo::Delete},
      {CMemo::AutoTime}, {CMemo::EffectDuration}}},
    {{CD_RECORDER, CD_RECORDER, 1, 4}, loadFile,
     {{Player::Port}, {Player::Type}, {Player::SetOption}, {Player::WorkingFolder}}},
    {{CD_RECORDER, CD_RECORDER, 0x10, 0x15}, loadClip,
     {{CRamRecChannel::ReadOutStill}, {CRamRecChannel::ReadOutPlay}, {CRamRecChannel::StillDelete}}},
    {{CD_RECORDER, CD_RECORDER, 0x20, 0x20}, movePictures, {{Recorder::DeleteSection}}},
};
// clang-format on
// They hold nothing but their own values.
// clang-format off
constexpr Objects PLAIN[]{
    {CD_PP, CD_HALF_ME, 0, 0x0D}, {CD_PP, CD_HALF_ME, 0x10, 0x40}, {CD_AUX_BUS, CD_COLOR_BACKGROUND, 0, 0xFF},
    {CD_GPI, CD_ROUTER, 0, 0xFF}, {CD_DISK_RECORDER, CD_DISK_RECORDER, 0, 0xFF},
    {CD_MAINFRAME, CD_APPLICATION, 0, 0xFF}, {CD_AUX_CORRECTION, CD_AUX_CORRECTION, 0, 0xFF},
    {CD_SYSTEM, CD_SYSTEM, 0, 0xFF}, {CD_SUBSTITUTION, CD_PBUS, 0, 0xFF},
    {CD_VTR_EMULATION, CD_VTR_EMULATION, 0, 0xFF}, {CD_INPUT_SCALER, CD_OUTPUT_SCALER, 0, 0xFF},
};
// clang-format on

// --- the operator ----------------------------------------------------------------------------------------------------

struct Spot {
    // The middle of the visible part, where give() taps. The text serves to tell answers apart and
    // to describe a way, not to find the button again.
    int x, y;
    std::string text;
};
using Answer = std::vector<Spot>;  // touched one after the other; the last one ends it
using Way = std::vector<Answer>;   // from the page to an answer

// Names only the last touch of each answer, so a key typed before OK is left out: "Modify > Rename
// Normal".
std::string describe(const Way& way)
{
    std::string text;
    for (const Answer& answer : way)
        text += (text.empty() ? "" : " > ") + answer.back().text;
    std::ranges::replace(text, '\n', ' ');
    return text;
}

// Those that write a value or lead to another page open nothing.
bool opens(const ZafWindowObject& button)
{
    // A button that isn't built from a control of a page, such as one in a dialog, has no kind to
    // judge by. It counts as opening something.
    const auto* const shown = dynamic_cast<const Shown*>(&button);
    if (!shown)
        return true;
    // A toggle, choice or event counts only if it has a press behaviour of its own, for that may
    // open a window. Groups are left out because exploreAll() opens them itself.
    const Kind kind = shown->control.kind;
    const bool writes = kind == Kind::toggle || kind == Kind::choice || kind == Kind::event;
    const bool hasOwnWay = shown->control.behaviour && shown->control.behaviour->press;
    return kind != Kind::tab && kind != Kind::tabs && kind != Kind::group && (!writes || hasOwnWay);
}

// Collects what can be touched, going down into nested windows. Lines of a table are kept apart
// because touching one only selects it; answers() puts such a touch before a button. A line isn't
// searched any further.
void find(ZafWindow& window, Answer& buttons, Answer& lines)
{
    for (ZafWindowObject* child = window.First(); child; child = child->Next()) {
        // What is scrolled or clipped away has no visible part, and a tap at its middle would hit
        // something else.
        const ZafRegionStruct region = child->VisibleRegion();
        if (region.Width() <= 0 || child->Disabled())
            continue;
        const Spot spot{(region.left + region.right) / 2, (region.top + region.bottom) / 2, child->InWords().text};
        if (dynamic_cast<CYMTable::CYMTableRecord*>(child))
            lines.push_back(spot);
        else if (auto* const inner = dynamic_cast<ZafWindow*>(child))
            find(*inner, buttons, lines);
        else if (dynamic_cast<ZafButton*>(child) && opens(*child))
            buttons.push_back(spot);
    }
}

// Nothing is undone after an answer. Each way is played again from the home page by go(), which
// works because the mainframe refuses what the menu sends and exchange() is always followed by its
// counterpart. The state of the effects, registers and clips is thus the same at each start.
class TwoPanels : public RunningMenu, public testing::WithParamInterface<int> {
protected:
    TwoPanels() : RunningMenu(static_cast<Mainframe>(GetParam())) {}

    static ZafWindow* front() { return dynamic_cast<ZafWindow*>(ZafWindowObject::windowManager->Last()); }
    // Something lies above the page.
    static bool isAsked() { return front() != home().GetWindow() && front() != &home(); }

    // In the window in front.
    static std::vector<Answer> answers()
    {
        Answer buttons, lines;
        // The menu runs in another task and could close or rebuild the window while its children
        // are being walked through.
        taskLock();
        find(*front(), buttons, lines);
        const bool isTyped = dynamic_cast<CYMNumpad*>(front()) || dynamic_cast<CYMKeyboard*>(front());
        taskUnlock();
        // A numpad or keyboard needs an entry before its OK, so "1" or "A" is touched first. One
        // of them must be among the buttons, as the result of the search is used unchecked.
        const auto isKey = [](const Spot& each) { return each.text == "1" || each.text == "A"; };
        Answer before;
        if (isTyped)
            before.push_back(*std::ranges::find_if(buttons, isKey));
        else if (isAsked() && !lines.empty())
            before.push_back(lines.back());
        std::vector<Answer> all;
        // Each button makes an answer of its own, with the entry or the selected line before it:
        // "1" and then "OK" on a numpad. Those that refuse are left out, and so are the other keys
        // of a numpad or keyboard.
        for (const Spot& button : buttons) {
            const bool refuses = button.text == "Cancel" || button.text == "Close" || button.text == "No";
            if (refuses || (isTyped && button.text != "OK"))
                continue;
            all.push_back(before);
            all.back().push_back(button);
        }
        return all;
    }
    static void give(const Answer& answer)
    {
        for (const Spot& spot : answer)
            screen::tap(spot.x, spot.y);
        look();
    }
    // From the page as it opens. False: something on the way isn't asked any more.
    bool go(int page, std::span<const Answer> way)
    {
        // Home comes first so that the page is opened anew, and the objects are chosen before it
        // opens. Taking the console at the end of this drops what the opening has printed, so
        // sent() finds only what the answers caused.
        open(MID_HOME);
        workOn(Last::ME, CD_ME1);
        workOn(Last::COLOR_BACKGROUND, 1);
        workOn(Last::MEMORY, MEMORY.co);
        workOn(Last::MACHINE, PLAYER.co);
        workOn(Last::RECORDER_CHANNEL, CHANNEL.co);
        home().GotoDialogDelayed(page, BY_OPERATOR, group);
        look();
        takeConsole();
        for (const Answer& answer : way) {
            // The first answer is a button of the page itself. Each later one needs a window above
            // the page; without it the tap would land on whatever lies beneath.
            if (&answer != way.data() && !isAsked())
                return false;
            give(answer);
        }
        return true;
    }

    // The text holds the whole trace of the command with its parameters. Late and usual commands
    // are compared by it, as the command itself keeps just one value.
    struct Sent {
        TCmdDestObj object;
        Command command;
        std::string text;
    };
    // By the menu, to the mainframe.
    std::vector<Sent> sent()
    {
        std::vector<Sent> all;
        std::istringstream lines(takeConsole());
        bool isMeant = false;
        for (std::string line; std::getline(lines, line);) {
            unsigned argumentClass, cd, co, kw, value;
            if (std::sscanf(line.c_str(), "Sending ac %x cd %x co %x kw %x", &argumentClass, &cd, &co, &kw) == 4) {
                // Reads and commands to the panel itself change nothing on the mainframe. The flag
                // outlasts the line so that the parameters of such a command aren't added to the
                // one before it.
                isMeant = cd != CD_PANEL && argumentClass != AC_READ;
                if (isMeant)
                    all.push_back({{static_cast<u8>(cd), static_cast<u8>(co)}, {static_cast<u8>(kw)}, line});
            } else if (isMeant && std::sscanf(line.c_str(), "Parameters: %x", &value) == 1) {
                all.back().command.value = static_cast<int>(value);
                all.back().text += ' ' + line;
            }
        }
        return all;
    }
    static std::string textOf(const std::vector<Sent>& all)
    {
        std::string text;
        for (const Sent& each : all)
            text += each.text + '\n';
        return text;
    }

    // --- both ---

    void prepare(peer::Mainframe& newMainframe, SecondPanel& newColleague)
    {
        mainframe = &newMainframe;
        colleague = &newColleague;
        taskDelay(100);
        // USUAL comes last, so effect 1 and register 1 are the ones in work when this ends. Both
        // numbers get three keyframes, enough for goToKeyframe() and goToStep() to have somewhere
        // to go.
        for (const Content content : {ANOTHER, USUAL}) {
            const auto number = static_cast<u8>(1 + content);
            colleague->say(AC_SET_ABSOLUTE, EFFECTS, Effects::RecallRegister, number);
            colleague->say(AC_SET_ABSOLUTE, MEMORY, CMemo::Select, u8{CMemo::PRESET}, number);
            colleague->say(AC_SET_ABSOLUTE, MEMORY, CMemo::Operation, u8{CMemo::EDIT});
            for (int keyframe = 0; keyframe < 3; ++keyframe) {
                colleague->say(AC_EVENT, EFFECTS, Effects::InsertAfter);
                colleague->say(AC_EVENT, MEMORY, CMemo::SequenceObject, u16{1}, u8{INSERT_STEP},
                               std::array<u8, 7>{KEYFRAME});
            }
            colleague->say(AC_SET_ABSOLUTE, EFFECTS, Effects::EditMode, u8{0});
            colleague->say(AC_SET_ABSOLUTE, MEMORY, CMemo::Operation, u8{CMemo::STOP});
            look();
        }
        for (const Held& held : HELD)
            if (held.exchange != movePictures)
                exchange(held, USUAL);
        // This has to come after the set-up, which the mainframe must carry out. From here on only
        // exchange() gets a command through.
        mainframe->refusesCommands = true;
        cmddebug = 1;
    }
    void exchange(const Held& held, Content content)
    {
        mainframe->refusesCommands = false;
        held.exchange(*colleague, content);
        look();
        mainframe->refusesCommands = true;
    }

    // The last answer of the way has sent this. Now the colleague is quicker.
    void expectMeant(int page, const Way& way, const std::vector<Sent>& usual)
    {
        // The first command decides which object the answer is for and whether it may come late.
        // The caller makes sure that there is one.
        const Sent& first = usual.front();
        const auto isHere = [&](const Objects& objects) { return objects.have(first.object); };
        bool isKnown = std::ranges::any_of(PLAIN, isHere);
        for (const Held& held : HELD) {
            if (!isHere(held.by))
                continue;
            isKnown = true;
            // Stops one answer short, so the last window is open and still shows the usual content
            // when the colleague changes it.
            if (!go(page, std::span(way).first(way.size() - 1)))
                continue;
            exchange(held, ANOTHER);
            // Drops what the menu has sent because of the exchange itself. If the exchange has
            // closed the window, no answer is given, and having sent nothing is right.
            takeConsole();
            if (isAsked())
                give(way.back());
            const std::vector<Sent> late = sent();
            const bool isClear = std::ranges::any_of(held.clear, [&](const Command& clear) {
                return clear.kw == first.command.kw && (clear.value < 0 || clear.value == first.command.value);
            });
            // Either nothing is sent, or a command that the row lists as clear, with the very same
            // parameters as before. The same keyword with other parameters fails.
            EXPECT_TRUE(late.empty() || (isClear && textOf(late) == textOf(usual)))
                << "another one than the operator has seen:\n"
                << textOf(late) << "in place of\n"
                << textOf(usual);
            // Puts the usual content back, for the next row and for each way that is played later.
            exchange(held, USUAL);
        }
        EXPECT_TRUE(isKnown) << "what does this object hold, and how does another panel exchange it?\n" << first.text;
        ++checked;
    }

    // Gives each answer that there is at the end of the way, and goes on from there.
    void explore(int page, const Way& way)
    {
        SCOPED_TRACE("'" + describe(way) + "'");
        if (!go(page, way))
            return;
        // Must be read before going on, because go() empties the console for each further way.
        const std::vector<Sent> commands = sent();
        if (isAsked()) {
            const std::vector<Answer> all = answers();
            // A window is known by the button of the page that led to it and the texts of its
            // answers. Each is explored once, which also ends the recursion where windows lead
            // back to one another.
            std::string question = way.front().back().text;
            for (const Answer& answer : all)
                question += '\n' + answer.back().text;
            if (known.insert(question).second)
                for (const Answer& answer : all) {
                    Way further = way;
                    further.push_back(answer);
                    explore(page, further);
                }
        }
        // A way of one answer comes straight from the page, with no window that could have gone
        // stale, so there is nothing to compare.
        if (!commands.empty() && way.size() > 1)
            expectMeant(page, way, commands);
    }

    // With each group open in turn.
    void exploreAll(int page)
    {
        // Here -1 stands for the page as it opens, with no group asked for.
        std::set<int> groups{-1};
        forEachRow(home().GetPage()->GetPage(), [&](const Control& row) {
            if (row.kind == Kind::group)
                groups.insert(row.number);
        });
        std::set<std::string> openers;
        // The same texts on another page may send to another object, so they have to be explored
        // again there.
        known.clear();
        for (const int each : groups) {
            group = each;
            go(page, {});
            for (const Answer& opener : answers()) {
                const Spot& spot = opener.back();
                // A button that stays in place while different groups are open is explored once.
                // If it has moved or has another text, it counts as a new one.
                if (openers.insert(std::to_string(spot.x) + ',' + std::to_string(spot.y) + ' ' + spot.text).second)
                    explore(page, {opener});
            }
        }
        group = -1;
    }

    peer::Mainframe* mainframe = nullptr;
    SecondPanel* colleague = nullptr;
    int group = -1;               // that is open on the page
    std::set<std::string> known;  // questions of a page
    int checked = 0;
};

INSTANTIATE_TEST_SUITE_P(On, TwoPanels, testing::Values(0x74, 0x84));

}  // namespace

TEST_P(TwoPanels, AnswersAreForWhatTheOperatorHasSeen)
{
    operate([&](peer::Mainframe& newMainframe) {
        SecondPanel newColleague(setup.address);
        prepare(newMainframe, newColleague);
        // Compared with the page number in hexadecimal without a prefix, just as the trace of a
        // failure prints it.
        const char* const only = std::getenv("PAGE");
        std::set<const Page*> explored;
        // The second pass visits all pages in the other mode, but explores only those that show a
        // page not seen in the first.
        for (const bool isLive : {false, true}) {
            if (isLive)
                home().ToggleLiveMode();
            for (const Page* const page : allPages()) {
                go(page->id, {});
                if (!home().GetPage() || !explored.insert(&home().GetPage()->GetPage()).second)
                    continue;
                char number[8];
                std::snprintf(number, sizeof number, "%x", page->id);
                if (only && std::string_view(only) != number)
                    continue;
                SCOPED_TRACE("PAGE=" + std::string(number) + " repeats it: " + title());
                exploreAll(page->id);
            }
        }
        // Guards against a run that passes because it found hardly anything to answer.
        EXPECT_GT(checked, only ? 0 : 100);
    });
}

// The counterpart of the other test: closing every window at each change would satisfy that one.
// Here the change doesn't concern the question, so the same window must still be in front.
TEST_P(TwoPanels, WhatIsAboutSomethingElseStaysOpen)
{
    const struct {
        int page;
        std::vector<const char*> way;
        void (*exchange)(SecondPanel&, Content);
    } cases[]{
        {MID_DPM_SAVE_RECALL, {"Modify", "Rename"}, recallEffect},
        {MID_DPM_SAVE_RECALL, {"Modify"}, recallEffect},
        {MID_DPM_TRANSFORM, {"SpecFX"}, recallEffect},
        {MID_EMEM_SAVE_RECALL, {"Modify", "Rename\nNormal"}, recallRegister},
        {MID_EMEM_SAVE_RECALL, {"Modify", "Rename\nNormal"}, editRegister},
        {MID_EMEM_SAVE_RECALL, {"Auto\nTime"}, recallRegister},
        {MID_RR_CLIP_SELECT, {"Rename\nClip"}, loadClip},
        {MID_RR_STILLS, {"Rename\nStill"}, loadClip},
        {MID_RR_STILLS, {"Rename\nStill"}, stopChannel},
        {MID_RR_CLIPS_PLAY, {"Transfer"}, loadClip},
    };
    operate([&](peer::Mainframe& newMainframe) {
        SecondPanel newColleague(setup.address);
        prepare(newMainframe, newColleague);
        for (const auto& [page, way, exchangeIt] : cases) {
            SCOPED_TRACE(way.back());
            go(page, {});
            for (const char* const text : way)
                hand::touch(text);
            ASSERT_TRUE(isAsked());
            const ZafWindow* const open = front();
            // The row needs no objects here, as exchange() uses only its function.
            exchange({{}, exchangeIt}, ANOTHER);
            EXPECT_EQ(front(), open) << hand::screen();
            exchange({{}, exchangeIt}, USUAL);
        }
    });
}
