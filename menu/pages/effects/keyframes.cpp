/*
 * Turns the operator's choices about keyframes and times into commands for the effects' master. A
 * press on a menu runs offer(), which asks for one entry of a popup list and hands its number to
 * modify(), insert(), edit() or setTime(); these may ask for more and then call send(). The
 * numbers in the lists are the enumerators that those functions test, so both have to agree.
 * Questions bound to a keyframe carry the condition from whileAtKeyframe(), and a locked effect
 * disables the menus that change it.
 */
#include "menu/pages/effects/keyframes.h"

#include "com/core/database.h"
#include "com/effects/timelines.h"
#include "menu/controls/menu_page.h"
#include "menu/controls/questions.h"
#include "menu/pages/effects/effects.h"
#include "menu/runtime/command.h"
#include "menu/widgets/dialog.h"

#include <algorithm>
#include <optional>
#include <utility>

using Kw = CTEMaster::Kw;

namespace {

// Values are put in the order of the arguments and with their own types, so callers cast them to
// the type the command takes.
template <class... Values>
void send(EArgClass argumentClass, Kw kw, Values... values)
{
    CYMCommand command(argumentClass, CYMParameter(master(kw)).GetAddress(), kw);
    (command.put(values), ...);
    command.Send(TO_MAINFRAME_AND_MACRO);
}

// The numbers are sent as u16, hence the upper limit.
constexpr NumberRange KEYFRAMES{.high = 0xFFFF, .areNames = true};

void unlessLocked(Look& look, const Control&)
{
    const CTEMaster* const effects = masterNow();
    look.disabled |= effects && effects->recalledEffect().lock != 0;
}

// The effect is the one that the operator has seen, and so is the keyframe at its cursor, unless that ran past them.
Question::MakesSense whileAtKeyframe()
{
    const auto place = [] {
        using enum CTEMaster::Motion;
        // In these states the cursor's time is taken as a place to compare; in others, or without
        // a master, there is no place.
        constexpr u8 STANDS[]{STOP, PAUSE, STILL, REWIND, FAST_FORWARD};
        const CTEMaster* const effects = masterNow();
        const bool stands = effects && std::ranges::count(STANDS, effects->editing().tapeMotion) > 0;
        // Adding 0.F yields a plain value of the time, so std::optional does not take on the type
        // of the record's field.
        return stands ? std::optional(effects->editing().editCursorTime + 0.F) : std::nullopt;
    };
    return [place, effect = recalledEffect(), before = place()] {
        // If the cursor stood at 50 when the question opened, the condition holds only while it
        // still stands at 50. If it was running, the effect alone is compared.
        return recalledEffect() == effect && (!before || place() == before);
    };
}

template <const auto& list, void (*act)(int)>
void offer(const Control& touched)
{
    const char* const title = *touched.title ? touched.title : touched.text;
    // Choices withheld in the menu's look are withheld in the question too.
    askChoice(
        touched, {.title = title, .choices = Choices(list), .withheld = lookOf(touched).withheld},
        [](double chosen) { act(static_cast<int>(chosen)); }, whileAtKeyframe());
}

// --- go to, modify, insert ---

enum Goto { PREVIOUS, NEXT, NUMBER };

void goTo(int where)
{
    // Previous and next are signed steps, whereas a keyframe number is sent as an absolute value.
    if (where != NUMBER)
        return send(AC_INCREMENT, Kw::GoToKeyframe, static_cast<s16>(where == NEXT ? 1 : -1));
    askNumber("Go to key frame no.", 0, 0, KEYFRAMES,
              [](double keyframe) { send(AC_SET_ABSOLUTE, Kw::GoToKeyframe, static_cast<u16>(keyframe)); });
}

// These values are sent as a byte of the command, so their numbers must not change.
enum Modify : u8 { THIS, ALL_RELATIVE, ALL, RANGE_RELATIVE, RANGE };

void modifyRange(Modify how)
{
    const std::string title = how == RANGE ? "Modify range absolute from " : "Modify range relative from ";
    askNumber((title + "...").c_str(), 0, 0, KEYFRAMES, [=](double typed) {
        const auto first = static_cast<u16>(typed);
        // Asked from within the first answer; title, mode and first number are captured by copy
        // because modifyRange() may have returned by then.
        askNumber((title + std::to_string(first) + " to ...").c_str(), 0, 0, KEYFRAMES,
                  [=](double last) { send(AC_SET_ABSOLUTE, Kw::Modify, how, first, static_cast<u16>(last)); });
    });
}

void modify(int which)
{
    const auto how = static_cast<Modify>(which);
    how == RANGE || how == RANGE_RELATIVE ? modifyRange(how) : send(AC_SET_ABSOLUTE, Kw::Modify, how);
}

enum Insert { BEFORE, AFTER, HOLD, WAIT };

void insert(int what)
{
    // Inserting and deleting a pause share this keyword: true inserts here, false deletes in
    // edit().
    if (what == WAIT)
        return send(AC_EVENT, Kw::InsertUserWait, u8{true});
    send(AC_EVENT, what == BEFORE ? Kw::InsertBefore : Kw::InsertAfter);
}

// --- delete, cut, copy, paste ---

enum Edit { DELETE, DELETE_ALL, DELETE_WAIT, CUT, COPY, PASTE_BEFORE, PASTE_AFTER };

void deleteAll()
{
    constexpr u8 ALL_KEYFRAMES = 3;
    if (confirm("Do you really want to delete all keyframes?"))
        send(AC_EVENT, Kw::DeleteKeyframe, ALL_KEYFRAMES);
}

// A command names where the keyframes come from, and where they go.
void useClipboard(Edit how)
{
    // Indexed from CUT, so the last four values of Edit have to keep their order: PASTE_AFTER
    // gives 6 - 3 = 3 and sends 4.
    constexpr u16 FLAGS[]{2, 1, 8, 4};
    const CTEMaster* const effects = masterNow();
    if (!effects)
        return;
    const Stored<float> cursor = effects->editing().editCursorTime, nowhere{};
    const bool takes = how == CUT || how == COPY;
    send(AC_SET_ABSOLUTE, Kw::KeyframeCutCopyPaste, FLAGS[how - CUT], takes ? cursor : nowhere,
         takes ? nowhere : cursor);
}

void edit(int which)
{
    switch (const auto how = static_cast<Edit>(which)) {
    case DELETE:
        return send(AC_EVENT, Kw::DeleteKeyframe, u8{0});
    case DELETE_ALL:
        return deleteAll();
    case DELETE_WAIT:
        return send(AC_EVENT, Kw::InsertUserWait, u8{false});
    default:
        return useClipboard(how);
    }
}

// --- times ---

void askTimeOf(Kw kw, const char* title, double present, Question::MakesSense makesSense = {})
{
    const auto set = [kw](double ticks) { send(AC_SET_ABSOLUTE, kw, static_cast<float>(ticks)); };
    askEffectTime(title, present, set, std::move(makesSense));
}

void askKeyframeDuration()
{
    // Without a master no question is asked, as the present duration comes from there.
    if (const CTEMaster* const effects = masterNow())
        askTimeOf(Kw::KeyframeDuration, "Set keyframe duration", effects->editing().keyframeDuration,
                  whileAtKeyframe());
}

enum Time { OF_KEYFRAME, OF_TIMELINE, START };

void setTime(int which)
{
    if (which == OF_KEYFRAME)
        return askKeyframeDuration();
    const CTimelinesVidObj* const timelines = CDataBase::GetInstance()->GetEntry(CTimelinesVidObj::ADDRESS);
    const auto line = timelines ? timelines->getProjectedKFLine(workedOn(Last::ME)) : nullptr;
    // A missing line and an empty one count alike, which keeps front() and back() from being
    // called on nothing.
    const bool isEmpty = !line || line->empty();
    // Keyframes from 50 to 300 give a duration of 250 and an offset of 50.
    if (which == OF_TIMELINE)
        askTimeOf(Kw::EffectDuration, "Set timeline duration", isEmpty ? 0 : line->back() - line->front());
    else
        askTimeOf(Kw::StartTime, "Set timeline offset", isEmpty ? 0 : line->front());
}

// clang-format off
constexpr CYMPopupElement s_popupModify[]{
    {"Modify\nKeyframe", "Mod. KF", 0, THIS}, {"Modify\nAll Abs.", "Mod. All A", 0, ALL},
    {"Modify\nRange A.", "Mod. Rng A", 0, RANGE}, {"Modify\nAll Rel.", "Mod. All R", 0, ALL_RELATIVE},
    {"Modify\nRange R.", "Mod. Rng R", 0, RANGE_RELATIVE}, {},
};
constexpr CYMPopupElement s_popupInsert[]{
    {"Insert\nBefore", "Ins. Bef", 0, BEFORE}, {"Insert\nAfter", "Ins. Aft", 0, AFTER},
    {"Insert\nHold", "Ins. Hold", 0, HOLD}, {"Insert\nPause", "Ins. Ps", 0, WAIT}, {},
};
constexpr CYMPopupElement s_popupDelete[]{
    {"Delete\nKeyframe", "Del. KF", 0, DELETE}, {"Delete\nAll", "Del. All", 0, DELETE_ALL},
    {"Delete\nPause", "Del. Ps", 0, DELETE_WAIT}, {"Cut", "Cut", 1, CUT}, {"Copy", "Copy", 1, COPY},
    {"Paste\nBefore", "Pst Bef", 1, PASTE_BEFORE}, {"Paste\nAfter", "Pst Aft", 1, PASTE_AFTER}, {},
};
constexpr CYMPopupElement s_popupDuration[]{
    {"Keyfrm\nDuration", "KF Dur", 0, OF_KEYFRAME}, {"Timeline\nDuration", "TL Dur", 0, OF_TIMELINE},
    {"Start\nTime", "StTime", 0, START}, {},
};
// clang-format on

}  // namespace

// clang-format off
const CYMPopupElement s_popupGoto[]{
    {"Previous\nKeyframe", "Prev KF", 0, PREVIOUS}, {"Next\nKeyframe", "Next KF", 0, NEXT},
    {"Keyframe\nNo.", "KF No.", 0, NUMBER}, {},
};
// clang-format on

const Behaviour goesToKeyframe{.choose = [](const Control&, int where) { goTo(where); }};
const Behaviour modifiesKeyframes{.show = unlessLocked, .press = offer<s_popupModify, modify>};
const Behaviour insertsKeyframes{
    .show =
        [](Look& menu, const Control& control) {
            unlessLocked(menu, control);
            menu.withheld = {HOLD};  // the mainframe has none
        },
    .press = offer<s_popupInsert, insert>,
};
const Behaviour editsKeyframes{.show = unlessLocked, .press = offer<s_popupDelete, edit>};
const Behaviour setsTimes{.show = unlessLocked, .press = offer<s_popupDuration, setTime>};
const Behaviour setsKeyframeDuration{.show = unlessLocked, .press = [](const Control&) { askKeyframeDuration(); }};
const Behaviour changesEffect{.show = unlessLocked};
