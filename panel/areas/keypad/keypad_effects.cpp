// The keypad as the panel of an M/E's transform effects: the operator recalls, stores, clears, copies and edits them, and
// runs them.
//
// Each keypad has an entry, which is always in one state, and a table says what each key does in it. Whether an effect is
// being edited only the mainframe tells.

#include "com/core/database.h"
#include "com/core/scheduler.h"
#include "com/core/shared_numbers.h"
#include "com/core/text.h"
#include "com/effects/master.h"
#include "com/effects/timelines.h"
#include "com/messages/command.h"
#include "com/settings/mainframe_environment.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/keypad/keypad_steps.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/kernel/kernel.h"
#include "platform/kernel/printed.h"

#include <algorithm>
#include <optional>

namespace {

using Pad = CExtraGroup;
using Kw = CTEMaster::Kw;

class EffectEntry final : public KeypadEntry {
public:
    // clang-format off
    enum State : u8 {
        IDLE, RECALL, STORING, CLEARING, EDIT_SELECT, EDITING, KEYFRAME_DURATION, EFFECT_DURATION, LEAVE_EDIT, GET, PUT,
        STATES
    };
    enum Key : u8 { DIGIT, CLEAR, ENTER, STORE, BANK, EDIT, CUT, COPY, SHIFT };
    // clang-format on

    explicit EffectEntry(const Pad& newPad) : pad(newPad) {}

    std::string about() const override;
    void end() override { entered = IDLE; }
    void follow();
    void press(Key key, int digit = 0);

    State state() const { return entered; }
    bool isEditing() const { return state() >= EDITING && state() <= LEAVE_EDIT; }
    bool isInBank() const { return isEditing() ? isTransport : isBankMode; }
    bool isShifted() const { return isShift; }
    std::string line(int number) const;
    // The effect that the lines show and that all keys take: the one that the operator has in hand, else the current one.
    u8 shown() const { return inHand.value_or(current()); }

private:
    static const KeypadStep<EffectEntry> STEPS[];

    const CTEMaster& master() const;
    u8 current() const { return master().record<TEffectMaster>().mEffectNumber; }

    void take(int effect)
    {
        inHand = static_cast<u8>(effect);
        isRecalling = false;
    }
    void settle();
    bool isOther() const { return shown() != current() && !isRecalling; }

    TCmdDestObj address() const { return {pad.effectsMe(), CTEMaster::INSTANCE}; }
    template <class... Values>
    void send(EArgClass how, Kw kw, const Values&... values)
    {
        expectAnswer();
        CCommandSender().Send(TO_MAINFRAME_AND_MACRO, how, address(), kw, values...);
    }
    template <class... Values>
    void set(Kw kw, const Values&... values)
    {
        send(AC_SET_ABSOLUTE, kw, values...);
    }
    void go(State next) { entered = next; }

    // What keys do. The number is that of a digit.
    void typeFirst(int digit);
    void type(int digit);
    void typeToStore(int digit);
    void typeTime(int digit);
    void typeOther(int digit);
    void takeCurrent(int) { take(current()); }
    void takeFree(int);
    void clearTime(int) { time = {}; }
    void askToDelete(int) { isDeleting = true; }
    void discard(int);
    void goOn(int);
    void nextUsed(int);
    void recall(int);
    void store(int);
    void clear(int);
    void beginEdit(int);
    void endEdit(int) { set(Kw::EditMode, u8{0}); }
    void takeKeyframeTime(int);
    void takeEffectTime(int) { set(Kw::EffectDuration, ticks()); }
    void copy(int);
    void toggleBank(int);
    void toggleTransport(int) { isTransport = !isTransport; }
    void leaveEdit(int);
    void run(int);
    void beginCopy(int);
    void endCopy(int);
    void toggleShift(int) { isShift = !isShift; }

    void editKeyframe(int digit);
    void beginTime(State next, double ticks);
    float ticks() const;
    bool refuseLocked(int effect);
    std::string nameOf(int effect, std::size_t length = 32) const
    {
        return std::string(terminatedIn(master().effect(effect).mName).substr(0, length));
    }

    const Pad& pad;
    State entered = IDLE;
    u8 me = 0xFF;  // whose effects the keypad shows
    std::optional<u8> inHand;
    bool isRecalling = false;  // what is in hand: the mainframe hasn't done it yet
    u8 copied = 0;             // the effect from which a copy began
    u8 bank = 0;               // the tens of what is typed in bank mode
    bool isBankMode = false, isShift = false, isDeleting = false, isTransport = false, isTimeFresh = false;
    std::array<u8, 6> time{};  // digits: minutes, seconds and frames
    s64 lockedAt = 0;
    bool showsLocked = false;
};

// --- the table -----------------------------------------------------------------------------------------------------

constexpr EffectEntry::State SAME = EffectEntry::STATES;
constexpr u32 ANY_STATE = (1u << EffectEntry::STATES) - 1;

const KeypadStep<EffectEntry> EffectEntry::STEPS[] = {
    // clang-format off
    {DIGIT, in(IDLE),                                       Layout::both,         SAME,        &EffectEntry::typeFirst},
    {DIGIT, in(STORING),                                    Layout::americanized, SAME,        &EffectEntry::typeToStore},
    {DIGIT, in(RECALL, STORING, CLEARING, EDIT_SELECT),     Layout::both,         SAME,        &EffectEntry::type},
    {DIGIT, in(EDITING),                                    Layout::both,         SAME,        &EffectEntry::editKeyframe},
    {DIGIT, in(KEYFRAME_DURATION, EFFECT_DURATION),         Layout::both,         SAME,        &EffectEntry::typeTime},
    {DIGIT, in(GET, PUT),                                   Layout::both,         SAME,        &EffectEntry::typeOther},

    {CLEAR, in(IDLE),                                       Layout::both,         CLEARING,    &EffectEntry::takeCurrent},
    {CLEAR, in(RECALL, CLEARING),                           Layout::both,         IDLE,        &EffectEntry::takeCurrent},
    {CLEAR, in(STORING, EDIT_SELECT, PUT),                  Layout::both,         SAME,        &EffectEntry::takeFree},
    {CLEAR, in(KEYFRAME_DURATION, EFFECT_DURATION),         Layout::both,         SAME,        &EffectEntry::clearTime},
    {CLEAR, in(LEAVE_EDIT),                                 Layout::both,         IDLE,        &EffectEntry::discard},
    {CLEAR, in(GET),                                        Layout::both,         SAME,        &EffectEntry::askToDelete},

    {ENTER, in(IDLE),                                       Layout::both,         SAME,        &EffectEntry::goOn},
    {ENTER, in(RECALL),                                     Layout::standard,     SAME,        &EffectEntry::nextUsed},
    {ENTER, in(RECALL),                                     Layout::americanized, IDLE,        &EffectEntry::recall},
    {ENTER, in(STORING),                                    Layout::both,         IDLE,        &EffectEntry::store},
    {ENTER, in(CLEARING),                                   Layout::both,         IDLE,        &EffectEntry::clear},
    {ENTER, in(EDIT_SELECT),                                Layout::both,         IDLE,        &EffectEntry::beginEdit},
    {ENTER, in(KEYFRAME_DURATION),                          Layout::both,         IDLE,        &EffectEntry::takeKeyframeTime},
    {ENTER, in(EFFECT_DURATION),                            Layout::both,         IDLE,        &EffectEntry::takeEffectTime},
    {ENTER, in(LEAVE_EDIT),                                 Layout::both,         IDLE,        &EffectEntry::endEdit},
    {ENTER, in(GET, PUT),                                   Layout::both,         SAME,        &EffectEntry::copy},

    {STORE, in(IDLE),                                       Layout::both,         STORING,     &EffectEntry::takeCurrent},
    {STORE, in(STORING),                                    Layout::both,         IDLE,        &EffectEntry::takeCurrent},

    {BANK,  in(EDITING, KEYFRAME_DURATION, EFFECT_DURATION, LEAVE_EDIT), Layout::both, SAME,   &EffectEntry::toggleTransport},
    {BANK,  ANY_STATE,                                      Layout::both,         SAME,        &EffectEntry::toggleBank},

    {EDIT,  in(EDIT_SELECT),                                Layout::both,         IDLE},
    {EDIT,  in(EDITING, KEYFRAME_DURATION, EFFECT_DURATION), Layout::both,        LEAVE_EDIT,  &EffectEntry::leaveEdit},
    {EDIT,  in(LEAVE_EDIT),                                 Layout::both,         EDITING},
    {EDIT,  ANY_STATE,                                      Layout::standard,     EDIT_SELECT, &EffectEntry::takeCurrent},
    {EDIT,  ANY_STATE,                                      Layout::americanized, SAME,        &EffectEntry::beginEdit},

    {CUT,   in(IDLE),                                       Layout::both,         SAME,        &EffectEntry::recall,  &EffectEntry::isOther},
    {CUT,   in(IDLE),                                       Layout::both,         SAME,        &EffectEntry::run},
    {CUT,   in(RECALL),                                     Layout::both,         IDLE,        &EffectEntry::recall},

    {COPY,  in(IDLE, RECALL),                               Layout::americanized, PUT,         &EffectEntry::beginCopy},
    {COPY,  in(GET, PUT),                                   Layout::americanized, IDLE,        &EffectEntry::endCopy},
    {COPY,  in(LEAVE_EDIT),                                 Layout::americanized, IDLE,        &EffectEntry::discard},
    {SHIFT, ANY_STATE,                                      Layout::americanized, SAME,        &EffectEntry::toggleShift},
    // clang-format on
};

// Whatever is open is about the registers that it shows by name. To store, to copy and to edit is also about the effect
// that is recalled, and the duration of a keyframe about the place of the cursor.
std::string EffectEntry::about() const
{
    if (entered == IDLE || entered == EDITING)
        return "";
    const bool isOfOneRegister = entered == RECALL || entered == CLEARING || entered == EDIT_SELECT;
    const float cursor = entered == KEYFRAME_DURATION ? master().editing().editCursorTime + 0 : 0;
    return printed("%d %d %g ", isOfOneRegister ? 0 : current(), master().editing().editMode, double{cursor}) +
           (entered == STORING ? "" : nameOf(shown())) + (entered == GET || entered == PUT ? nameOf(copied) : "");
}

// The effects of another M/E begin anew. The mainframe begins and ends the edit.
void EffectEntry::follow()
{
    if (std::exchange(me, pad.effectsMe()) != pad.effectsMe()) {
        entered = IDLE;
        take(current());
    }
    endIfExchanged();
    if (master().editing().editMode == 0)
        entered = entered == EDITING ? IDLE : entered;
    else if (entered < KEYFRAME_DURATION || entered > LEAVE_EDIT)
        entered = EDITING;
    settle();
}

// A number stays in hand while the operator types it or is asked about it, while he works in a bank, and until the
// mainframe has recalled it.
void EffectEntry::settle()
{
    isRecalling = isRecalling && shown() != current() && isAnswerDue();
    if ((entered == IDLE || isEditing()) && !isBankMode && !isRecalling)
        inHand.reset();
}

void EffectEntry::press(Key key, int digit)
{
    showsLocked = false;
    if (const auto* const step = stepFor(STEPS, *this, key, entered); step != nullptr) {
        if (step->next != SAME)
            go(step->next);
        if (step->act != nullptr)
            (this->*step->act)(digit);
    }
    if (key == DIGIT)
        isShift = false;
    settle();
}

const CTEMaster& EffectEntry::master() const
{
    static const CTEMaster none;
    const CTEMaster* const found = CDataBase::GetInstance()->GetEntry(address());
    return found != nullptr ? *found : none;
}

// --- numbers of effects --------------------------------------------------------------------------------------------

// With Bank held, or in a bank with shift, a digit chooses the bank. In a bank one digit names an effect.
void EffectEntry::typeFirst(int digit)
{
    if (pad.isHeldWithTouch(Pad::BANK) || (isBankMode && isShift)) {
        isBankMode = true;
        bank = static_cast<u8>(digit);
        take(digit * 10 + shown() % 10);
    } else if (isBankMode) {
        type(digit);
        recall(0);
    } else {
        take(digit);
        go(RECALL);
    }
}

void EffectEntry::type(int digit) { take((isBankMode ? bank : shown() % 10) * 10 + digit); }

// One digit stores at once, in the tens that are shown.
void EffectEntry::typeToStore(int digit)
{
    take(isShift ? digit * 10 + shown() % 10 : shown() / 10 * 10 + digit);
    if (isShift)
        return;
    go(IDLE);
    store(0);
}

void EffectEntry::typeOther(int digit)
{
    isDeleting = false;
    take(shown() % 10 * 10 + digit);
}

void EffectEntry::takeFree(int)
{
    for (int i = 0; i < CTEMaster::EFFECTS; ++i)
        if (const int number = (shown() + i) % CTEMaster::EFFECTS; master().effect(number).isEmpty())
            return take(number);
}

void EffectEntry::nextUsed(int)
{
    for (int i = 1; i < CTEMaster::EFFECTS; ++i)
        if (const int number = (shown() + i) % CTEMaster::EFFECTS; !master().effect(number).isEmpty())
            return take(number);
}

void EffectEntry::toggleBank(int)
{
    isBankMode = !isBankMode;
    take(current());
    bank = current() / 10;
}

// --- effects -------------------------------------------------------------------------------------------------------

void EffectEntry::recall(int)
{
    set(Kw::RecallRegister, shown());
    isRecalling = true;
}

void EffectEntry::store(int)
{
    set(Kw::Store, shown());
    take(current());
}

void EffectEntry::clear(int)
{
    set(Kw::DeleteEffect, shown());
    take(current());
}

void EffectEntry::goOn(int)
{
    if (master().editing().tapeMotion == CTEMaster::PAUSE && !isOther())
        return set(Kw::TapeMotion, u8{CTEMaster::PLAY});
    if (isAmericanizedMemory())
        return recall(0);
    go(RECALL);
    take(current());  // also when no other one is used
    nextUsed(0);
}

// What has run to its end begins anew, once it is rewound.
static void play(Arg me, Arg, Arg)
{
    CCommandSender().Send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, {static_cast<u8>(me), CTEMaster::INSTANCE},
                          Kw::TapeMotion, u8{CTEMaster::PLAY});
}

void EffectEntry::run(int)
{
    constexpr u32 TICKS_TO_REWIND = 5;
    switch (master().editing().tapeMotion) {
    case CTEMaster::PLAY:
    case CTEMaster::REVERSE_PLAY:
        return set(Kw::TapeMotion, u8{CTEMaster::PAUSE});
    case CTEMaster::FAST_FORWARD:
        set(Kw::TapeMotion, u8{CTEMaster::REWIND});
        CTickScheduler::GetInstance()->ScheduleAfter(TICKS_TO_REWIND, nullptr, play, pad.effectsMe());
        return;
    default:
        return set(Kw::TapeMotion, u8{CTEMaster::PLAY});
    }
}

bool EffectEntry::refuseLocked(int effect)
{
    showsLocked = master().effect(effect).lock != 0;
    lockedAt = ticksUp();
    return showsLocked;
}

// The effect is recalled to be edited, and not to run.
void EffectEntry::beginEdit(int)
{
    if (refuseLocked(shown()))
        return;
    go(IDLE);
    const bool runsAtOnce = master().record<TEffectMaster>().autoRun != 0;
    if (runsAtOnce)
        set(Kw::AutoRun, u8{0});
    recall(0);
    set(Kw::EditMode, u8{1});
    if (runsAtOnce)
        set(Kw::AutoRun, u8{1});
}

void EffectEntry::leaveEdit(int)
{
    if (!isAmericanizedMemory() || panelState().personal->askEditModeLeaveAMM != 0)
        return;
    endEdit(0);
    go(IDLE);
}

void EffectEntry::discard(int)
{
    set(Kw::Load, current());
    endEdit(0);
}

void EffectEntry::beginCopy(int)
{
    go(isShift ? GET : PUT);
    isShift = isDeleting = false;
    copied = shown();
    take(copied);
}

void EffectEntry::endCopy(int)
{
    isShift = isDeleting = false;
    take(copied);
}

// With shift, the number counts from the effect that is recalled.
void EffectEntry::copy(int)
{
    constexpr u8 COPY_AND_PASTE = 5;
    const u8 ofMe = pad.effectsMe();
    const int other = shown() + (isShift ? current() : 0);
    if (isDeleting && state() == GET) {
        isDeleting = false;
        if (refuseLocked(copied))
            return;
        send(AC_EVENT, Kw::DeleteEffect, copied);
    } else if (other < CTEMaster::EFFECTS) {
        const int from = state() == PUT ? copied : other, to = state() == PUT ? other : copied;
        send(AC_EVENT, Kw::EffectCutCopyPasteSwap, COPY_AND_PASTE, ofMe, static_cast<u8>(from), ofMe,
             static_cast<u8>(to));
    }
    endCopy(0);
    go(IDLE);
}

// --- keyframes -----------------------------------------------------------------------------------------------------

void EffectEntry::editKeyframe(int digit)
{
    constexpr u8 MOTIONS[] = {CTEMaster::REVERSE_PLAY, CTEMaster::PAUSE, CTEMaster::PLAY,
                              CTEMaster::REWIND,       CTEMaster::STOP,  CTEMaster::FAST_FORWARD};
    constexpr int FIRST_MOTION = 4;
    constexpr u8 ALL_KEYFRAMES = 2, THIS_KEYFRAME = 0;
    if (isTransport && digit >= FIRST_MOTION)
        return set(Kw::TapeMotion, MOTIONS[digit - FIRST_MOTION]);
    switch (digit) {
    case 1:
        return isShift ? set(Kw::TapeMotion, s16{CTEMaster::REWIND}) : send(AC_INCREMENT, Kw::GoToKeyframe, s16{-1});
    case 3:
        return isShift ? set(Kw::TapeMotion, s16{CTEMaster::FAST_FORWARD})
                       : send(AC_INCREMENT, Kw::GoToKeyframe, s16{1});
    case 5: {
        const CTimelinesVidObj* const timelines = CDataBase::GetInstance()->GetEntry(CTimelinesVidObj::ADDRESS);
        const auto line = timelines != nullptr ? timelines->getProjectedKFLine(pad.effectsMe()) : nullptr;
        const double whole = line != nullptr && !line->empty() ? line->back() - line->front() : 0;
        return isShift ? beginTime(EFFECT_DURATION, whole)
                       : beginTime(KEYFRAME_DURATION, master().editing().keyframeDuration);
    }
    case 7:
        return send(AC_EVENT, isShift ? Kw::InsertBefore : Kw::InsertAfter);
    case 8:
        return send(AC_EVENT, Kw::Modify, isShift ? ALL_KEYFRAMES : THIS_KEYFRAME);
    case 9:
        return send(AC_EVENT, Kw::DeleteKeyframe, THIS_KEYFRAME);
    default:
        return;
    }
}

constexpr int SECOND = 300;  // in the ticks of effects
int ticksOfFrame() { return GetCurrentStandard() % 2 != 0 ? 12 : 10; }

void EffectEntry::beginTime(State next, double ticks)
{
    const int whole = static_cast<int>(ticks);
    const int parts[] = {whole / SECOND / 60 % 100, whole / SECOND % 60, whole % SECOND / ticksOfFrame()};
    for (std::size_t i = 0; i < time.size(); ++i)
        time[i] = static_cast<u8>(i % 2 == 0 ? parts[i / 2] / 10 : parts[i / 2] % 10);
    isTimeFresh = true;
    go(next);
}

void EffectEntry::typeTime(int digit)
{
    if (std::exchange(isTimeFresh, false))
        time = {};
    std::ranges::rotate(time, time.begin() + 1);
    time.back() = static_cast<u8>(digit);
}

float EffectEntry::ticks() const
{
    const auto part = [this](std::size_t i) { return time[i] * 10 + time[i + 1]; };
    const int frames = std::min(part(4), SECOND / ticksOfFrame() - 1);
    return static_cast<float>(frames * ticksOfFrame() + (part(0) * 60 + std::min(part(2), 59)) * SECOND);
}

void EffectEntry::takeKeyframeTime(int)
{
    set(Kw::KeyframeDuration, ticks());
    send(AC_EVENT, Kw::Modify, u8{0});
}

// --- what the keypad shows -------------------------------------------------------------------------------------------

std::string EffectEntry::line(int number) const
{
    constexpr int LOCKED_TICKS = 400;
    constexpr std::size_t SHORT = 9, WHOLE = 16;
    const State now = state();
    if (number == 1 && showsLocked && ticksSince(lockedAt) < LOCKED_TICKS)
        return "LOCKED";
    if (now == STORING || now == CLEARING || now == EDIT_SELECT) {
        const char* const question = now == STORING ? "STOR? %02d" : now == CLEARING ? "CLEAR? %02d" : "EDIT? %02d";
        return number == 0 ? printed(question, shown()) : now == STORING ? "" : nameOf(shown(), WHOLE);
    }
    if (now == LEAVE_EDIT)
        return number == 0 ? "Enter to save or" : isAmericanizedMemory() ? "Undo to discard" : "Clear to discard";
    if (number == 0) {
        const u8 effect = isBankMode && !isEditing() && now != RECALL ? shown() : current();
        return printed("EFF%c%02d ", isBankMode && now != RECALL ? 'B' : ' ', effect) + nameOf(effect, SHORT);
    }
    const auto duration = [this](const char* what) {
        return printed("%s dur %d%d:%d%d:%d%d", what, time[0], time[1], time[2], time[3], time[4], time[5]);
    };
    switch (now) {
    case IDLE:
    case RECALL:
        return now == IDLE && (isBankMode || !isRecalling) ? ""
                                                           : printed("Rcl %02d ", shown()) + nameOf(shown(), SHORT);
    case EDITING:
        return "editing";
    case KEYFRAME_DURATION:
        return duration("kf");
    case EFFECT_DURATION:
        return duration("eff");
    case GET:
        return isDeleting ? printed("DELETE %02d", copied) : printed("GET %02d from %02d", copied, shown());
    case PUT:
        return printed("PUT %02d to %02d", copied, shown());
    default:
        return "";
    }
}

// --- keys and lamps --------------------------------------------------------------------------------------------------

// The half M/E has none, so its keypad never shows them. A satellite panel's key that has learned one of these keys stands
// for it all the same.
bool hasEffects(const Pad& pad) { return pad.effectsMe() != CD_HALF_ME; }

EffectEntry& entryOf(const Pad& pad)
{
    static std::array<std::unique_ptr<EffectEntry>, 4> all;
    auto& entry = all.at(pad.row);
    if (entry == nullptr)
        entry = std::make_unique<EffectEntry>(pad);
    if (hasEffects(pad))
        entry->follow();
    return *entry;
}

void pressKey(Pad& pad, const Touch& touch)
{
    if (hasEffects(pad))
        entryOf(pad).press(static_cast<EffectEntry::Key>(touch.argument), touch.index);
}

Lamp isInState(const Pad& pad, const Place& place) { return Lamp(entryOf(pad).state() == place.argument); }
Lamp isEditing(const Pad& pad, const Place&)
{
    return Lamp(entryOf(pad).isEditing() || entryOf(pad).state() == EffectEntry::EDIT_SELECT);
}
Lamp isInBank(const Pad& pad, const Place&) { return Lamp(entryOf(pad).isInBank()); }
Lamp isShifted(const Pad& pad, const Place&) { return Lamp(entryOf(pad).isShifted()); }
Lamp isCopying(const Pad& pad, const Place&)
{
    return Lamp(entryOf(pad).state() == EffectEntry::GET || entryOf(pad).state() == EffectEntry::PUT);
}

// Only one of the two layouts has these keys.
const char* copyName(const Place&) { return isAmericanizedMemory() ? "COPY" : ""; }
const char* shiftName(const Place&) { return isAmericanizedMemory() ? "SHIFT" : ""; }

const TEffectEditing* editingOf(const Pad& pad)
{
    const CTEMaster* const master = CDataBase::GetInstance()->GetEntry({pad.effectsMe(), CTEMaster::INSTANCE});
    return master != nullptr ? &master->editing() : nullptr;
}
Lamp isEdited(const Pad& pad, const Place& place)
{
    constexpr int DIGIT = 2;
    return Lamp(place.index == DIGIT && editingOf(pad) != nullptr && editingOf(pad)->editMode != 0);
}
Lamp waits(const Pad& pad, const Place&)
{
    const TEffectEditing* const now = editingOf(pad);
    return now != nullptr && now->tapeMotion == CTEMaster::PAUSE && now->editMode == 0 ? Slow : Dark;
}

}  // namespace

KeypadMode effectsMode()
{
    static CShellObject atShell("EXTRADPM", [](int) {
        const EffectEntry& entry = entryOf(*Pad::GetInstance(0));
        io::printf("CExtraDPM\nmode = %d\nsel eff # = %d\n", entry.state(), entry.shown());
    });
    using Entry = EffectEntry;
    // clang-format off
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9},     DIGITS,           calls<pressKey>, lit<isEdited>,  Entry::DIGIT},
        {Pad::CLEAR, "CLEAR",          calls<pressKey>,                 Entry::CLEAR},
        {Pad::ENTER, "ENTER",          calls<pressKey>, lit<waits>,     Entry::ENTER},
        {Pad::STORE, "STORE",          calls<pressKey>,                 Entry::STORE},
        {Pad::BANK,  "BANK",           calls<pressKey>, lit<isInBank>,  Entry::BANK},
        {Pad::EDIT,  "EDIT",           calls<pressKey>, lit<isEditing>, Entry::EDIT},
        {Pad::UNDO,  names<copyName>,  calls<pressKey>, lit<isCopying>, Entry::COPY},
        {Pad::CUT,   "CUT",            calls<pressKey>, lit<waits>,     Entry::CUT},
        {Pad::AUTO,  names<shiftName>, calls<pressKey>, lit<isShifted>, Entry::SHIFT},
    });
    static constexpr auto lamps = rows<CExtraGroup>({
        {Pad::STORE, lit<isInState>, Entry::STORING},
        {Pad::CLEAR, lit<isInState>, Entry::CLEARING},
    });
    // clang-format on
    return {.keys = keys,
            .lamps = lamps,
            .line = [](const Pad& pad, int number) { return entryOf(pad).line(number); },
            .leadMenus =
                [](Pad& pad) {
                    CAutoDelegation::DelegateToYMenu({pad.effectsMe(), 0xFF, MID_DPM_TIMELINE});
                },
            .entry = [](Pad& pad, int) -> KeypadEntry* { return hasEffects(pad) ? &entryOf(pad) : nullptr; },
            .colour = {0, 32, 32}};
}
