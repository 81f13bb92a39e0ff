// Levers and joystick end where they are mounted, not where a table says. The operator moves them to their ends once;
// from then on each end is the end.

#include "com/logs/error_log.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>

// The joystick's axes come last.
static constexpr unsigned FADERS[] = {
    electronics::addressOf(electronics::TRANSITION, 0, 1),
    electronics::addressOf(electronics::TRANSITION, 0, 2),
    electronics::addressOf(electronics::TRANSITION, 0, 3),
    electronics::addressOf(electronics::TRANSITION, 0, 0),
    electronics::addressOf(electronics::MACHINES, 0),
    electronics::JOYSTICK_X,
    electronics::JOYSTICK_Y,
    electronics::JOYSTICK_Z,
};
// Five levers lead FADERS and three axes follow, so an index from LEVERS up is an axis; faders in
// the class uses the same index.
constexpr int LEVERS = 5, AXES = 3;
constexpr int LOWEST = 0x200, MIDDLE = 0x800, HIGHEST = 0xE00;  // of one that nobody has adjusted
constexpr int END = 0x7FFF;
// The levers can use 4 for done because their steps end at SECOND, 3; the joystick needs THIRD, 4,
// and so is done at 5.
enum : u8 { BEGIN, CANCEL, FIRST, SECOND, THIRD, FADERS_DONE = 4, JOYSTICK_DONE };

static bool isFitted(unsigned fader) { return CControlpanelHardware::GetInstance()->HasFader(fader); }

// From one end to the other. What moves less has been forgotten.
static bool isWay(int lower, int upper) { return upper - lower > 255; }

// --- where a fader stands ----------------------------------------------------------------------------------------

static int share(int part, int whole, int of) { return whole > 0 ? part * of / whole : part; }

// Scales the reading between the lever's own ends to 0 to END. With ends 0x200 and 0xE00, a
// reading of 0x800 gives 0x600 * 0x7FFF / 0xC00 = 0x3FFF; a reading beyond an end is clamped to
// that end.
static int leverPlace(int lever, int raw)
{
    const auto& adjusted = panelState().environment->faderAdjust[lever];
    // The ends may be stored in either order; with equal ones share doesn't divide and returns the
    // offset as it is.
    const auto [lower, upper] = std::minmax<int>({adjusted.lower, adjusted.upper});
    return std::clamp(share(raw - lower, upper - lower, END), 0, END);
}

// Scales the two halves apart, so that the resting place gives 0x4000 even when it isn't halfway.
// With 0x200, 0x800 and 0xE00, a reading of 0x500 gives 0x300 * 0x4000 / 0x600 = 0x2000.
static int axisPlace(int axis, int raw)
{
    const TCpEnvironment& settings = *panelState().environment;
    const int low = settings.joystickMin[axis], middle = settings.joystickMid[axis], high = settings.joystickMax[axis];
    const auto [first, last] = std::minmax({low, high});
    const int place =
        raw < middle ? share(raw - first, middle - first, 0x4000) : share(raw - middle, last - middle, 0x3FFF) + 0x4000;
    const int result = std::clamp(place, 0, END);
    // An axis that runs the other way round has its low end above its high one: the place is
    // mirrored, 0x2000 becoming 0x5FFF.
    return high < low ? END - result : result;
}

// Takes a reading of this panel's own fader, or of another one when satellite is given. Own
// readings are scaled by the calibration and compared with the last place; those of a satellite go
// to the section without either.
void CEvaluateHwDevice::EvaluateFader(unsigned fader, int value, const TDelegation* satellite)
{
    const int index = static_cast<int>(std::ranges::find(FADERS, fader) - FADERS);
    if (index == static_cast<int>(std::size(FADERS)))
        return;
    if (traces(TRACE_EVENTS))
        io::printf("CEvaluateHwDevice : eval fader=0x%-4.4x %s value=0x%-4.4x remote=%d\n", fader,
                   textOf(satellite != nullptr ? *satellite : TDelegation{}).c_str(), value, satellite != nullptr);
    const bool isAxis = index >= LEVERS;
    // Kept before the returns below, since notePlaces takes the ends from raw while the adjustment
    // holds the fader back from its section.
    if (satellite == nullptr)
        faders[index].raw = value;
    CPanelSection* const section = GetGroupFromLogAddr(fader);
    // last isn't touched here, so after an adjustment the next reading is compared with the place
    // from before it.
    if ((isAxis ? isJoystickAdjustOn : isFaderAdjustOn) || !isHeard(fader) || section == nullptr)
        return;
    // Scaled from the fixed range up to FADER_END, as the ends stored here belong to this panel's
    // own levers.
    if (satellite != nullptr)
        return section->touch(electronics::Kind::fader, static_cast<int>(fader & 0xFF),
                              std::clamp(share(value, electronics::FADER_END, END), 0, END), satellite);
    const int place = isAxis ? axisPlace(index - LEVERS, value) : leverPlace(index, value);
    const int last = std::exchange(faders[index].last, place);
    if (place == last && !isAxis)  // the joystick hasn't told where it rests
        return;
    if (traces(TRACE_EVENTS))
        io::printf("fader corrValue=0x%-4.4x\n", place);
    section->touch(electronics::Kind::fader, static_cast<int>(fader & 0xFF), place);
    if (!isAxis)
        learn(electronics::Kind::fader, fader, place - last);
}

// --- levers ------------------------------------------------------------------------------------------------------

// False: it was none that a fader can reach, and is the standard one now.
static bool check(const char* what, unsigned fader, int highest, int& value, int standard)
{
    if (0 <= value && value <= highest)
        return true;
    io::printf("Wrong values in %s ==> setting to default (#%-4.4x val=%-4.4x)\n", what, fader, value);
    value = standard;
    return false;
}

static void reportWrongSum(const char* what, unsigned fader)
{
    io::printf("Wrong values in %s ==> setting to default (#%-4.4x chksum)\n", what, fader);
}

// Wrong values are made good. Once one was wrong, all that follow must be adjusted anew.
void CEvaluateHwDevice::CheckFaderAdjustValues()
{
    constexpr const char* NAME = "FaderAdjust";
    constexpr int HIGHEST_END = 0xFF0;
    // Isn't set back between levers: after the first wrong one the later ones are rewritten as not
    // adjusted, though those with good ends keep them. Levers before it stay as they are.
    bool areSound = true;
    for (int i = 0; i < LEVERS; ++i) {
        if (!isFitted(FADERS[i])) {
            // A lever the panel lacks gets standard ends and counts as adjusted, or
            // AreFadersAdjusted would answer CANCEL for ever.
            panelState().SetFaderAdjust(i, {LOWEST, HIGHEST, LOWEST + HIGHEST, 1, 0});
            continue;
        }
        const auto& stored = panelState().environment->faderAdjust[i];
        int lower = stored.lower, upper = stored.upper;
        traceFrom(1, "CFA : i=%d low=%d up=%d chk=%d adj=%d\n", i, lower, upper, stored.checksum + 0, stored.adjusted);
        // The sum guards the pair: 0x200 and 0xE00 need 0x1000. When it differs, neither end can
        // be relied on and both are replaced.
        if (lower + upper != stored.checksum) {
            reportWrongSum(NAME, FADERS[i]);
            areSound = false;
            lower = LOWEST;
            upper = HIGHEST;
        }
        // &= calls check even when areSound is false already, so both ends are brought into range.
        areSound &= check(NAME, FADERS[i], HIGHEST_END, upper, HIGHEST);
        areSound &= check(NAME, FADERS[i], HIGHEST_END, lower, LOWEST);
        if (upper < lower) {
            CErrorBox::GetInstance()->SystemError(__FILE__, __LINE__, "CheckFaderAdjustValues",
                                                  "Wrong values in FaderAdjust ==> setting to default.");
            areSound = false;
            std::swap(lower, upper);
        }
        if (!areSound)
            panelState().SetFaderAdjust(
                i, {static_cast<s16>(lower), static_cast<s16>(upper), static_cast<s16>(lower + upper), 0, 0});
    }
    panelState().now.faderAdjustState = AreFadersAdjusted();
}

u8 CEvaluateHwDevice::AreFadersAdjusted() const
{
    const auto& levers = panelState().environment->faderAdjust;
    return std::ranges::all_of(levers, &TCpEnvironment::Fader::adjusted) ? FADERS_DONE : CANCEL;
}

// What the operator has moved between its ends is adjusted. What he forgot keeps its old ends until he begins anew.
void CEvaluateHwDevice::setFaderAdjust()
{
    constexpr int MARGIN = 0x40;  // a little before the end, so that it is reached for certain
    for (int i = 0; i < LEVERS; ++i) {
        if (!isFitted(FADERS[i]))
            continue;
        TCpEnvironment::Fader adjusted = panelState().environment->faderAdjust[i];
        // The operator shows the upper end at FIRST and the lower at SECOND. Readings of 0xE80 and
        // 0x180 become 0xE40 and 0x1C0, a way of 0xC80, which is enough. Taken in the opposite
        // order, the way is negative and the lever counts as not moved.
        const int upper = faders[i].places[0] - MARGIN, lower = faders[i].places[1] + MARGIN;
        adjusted.adjusted = isWay(lower, upper);
        if (adjusted.adjusted != 0) {
            adjusted.lower = static_cast<s16>(lower);
            adjusted.upper = static_cast<s16>(upper);
            adjusted.checksum = static_cast<s16>(lower + upper);
        }
        panelState().SetFaderAdjust(i, adjusted);
    }
    CheckFaderAdjustValues();
}

// Answers whether the operator is asked for another place.
bool CEvaluateHwDevice::notePlaces(std::span<Fader> moved, u8 step, u8 last, bool& isOn)
{
    // BEGIN switches the adjustment on and the steps before the last keep it on if it was; the
    // last step, CANCEL and other values switch it off.
    const bool goesOn = step == BEGIN || (FIRST <= step && step < last);
    isOn = goesOn && (isOn || step == BEGIN);
    // The last step still stores its reading, though it asks for no further place. FIRST goes to
    // places[0], THIRD to places[2].
    if (FIRST <= step && step <= last)
        for (Fader& fader : moved)
            fader.places[step - FIRST] = fader.raw;
    return goesOn;
}

// BEGIN and FIRST come back unchanged. SECOND works out the new ends, and the answer is then
// FADERS_DONE or CANCEL; after CANCEL it can also be FADERS_DONE, when the stored adjustment still
// holds.
u8 CEvaluateHwDevice::NextStepOfFaderAdjust(u8 step)
{
    if (notePlaces(std::span(faders).first<LEVERS>(), step, SECOND, isFaderAdjustOn))
        return step;
    if (step == SECOND)
        setFaderAdjust();
    return AreFadersAdjusted();
}

// --- joystick ----------------------------------------------------------------------------------------------------

u8 CEvaluateHwDevice::IsJoystickAdjusted() const
{
    const bool isAdjusted = panelState().environment->joystickAdjusted != 0;
    return isAdjusted || std::none_of(FADERS + LEVERS, std::end(FADERS), isFitted) ? JOYSTICK_DONE : CANCEL;
}

void CEvaluateHwDevice::CheckJoystickAdjustValues()
{
    constexpr const char* NAME = "JoystickAdjust";
    constexpr int HIGHEST_END = 0x0FFF;
    const bool isAdjusted = IsJoystickAdjusted() == JOYSTICK_DONE;
    bool isSound = true;
    for (int axis = 0; axis < AXES; ++axis) {
        const unsigned fader = FADERS[LEVERS + axis];
        const TCpEnvironment& settings = *panelState().environment;
        int low = settings.joystickMin[axis], middle = settings.joystickMid[axis], high = settings.joystickMax[axis];
        if (!isFitted(fader)) {
            panelState().SetJoystickAdjust(axis, LOWEST, MIDDLE, HIGHEST, isAdjusted && isSound);
            continue;
        }
        traceFrom(1, "CJA : i=%d min=%d mid=%d max=%d chk=%d adj=%d\n", axis, low, middle, high,
                  settings.joystickChecksum[axis] + 0, settings.joystickAdjusted);
        if (low + middle + high != settings.joystickChecksum[axis]) {
            reportWrongSum(NAME, fader);
            isSound = false;
            low = LOWEST;
            middle = MIDDLE;
            high = HIGHEST;
        }
        // The order of the ends isn't checked as with levers, since axisPlace reads low above high
        // as a reversed axis.
        isSound &= check(NAME, fader, HIGHEST_END, high, HIGHEST);
        isSound &= check(NAME, fader, HIGHEST_END, middle, MIDDLE);
        isSound &= check(NAME, fader, HIGHEST_END, low, LOWEST);
        if (!isSound)
            panelState().SetJoystickAdjust(axis, low, middle, high, false);
    }
    panelState().now.joystickAdjustState = IsJoystickAdjusted();
}

void CEvaluateHwDevice::setJoystickAdjust()
{
    bool areAllMoved = true;
    for (int axis = 0; axis < AXES; ++axis) {
        if (!isFitted(FADERS[LEVERS + axis]))
            continue;
        // Stored in the order of the steps: one end, the resting place, the other end. No margin
        // is taken off as with levers.
        const auto [low, middle, high] = faders[LEVERS + axis].places;
        const auto [lower, upper] = std::minmax({low, high});
        // The middle must lie more than 255 from both ends: 0x200, 0x250, 0xE00 fails, as the
        // first half is just 0x50 wide.
        if (isWay(lower, middle) && isWay(middle, upper))
            panelState().SetJoystickAdjust(axis, low, middle, high, true);
        else
            areAllMoved = false;
    }
    // One flag serves the three axes, so a forgotten one withdraws it even if the others have new
    // ends. It must be set before the check, which reads it.
    panelState().environment->joystickAdjusted = areAllMoved;
    CheckJoystickAdjustValues();
}

u8 CEvaluateHwDevice::NextStepOfJoystickAdjust(u8 step)
{
    if (notePlaces(std::span(faders).last<AXES>(), step, THIRD, isJoystickAdjustOn))
        return step;
    if (step == THIRD)
        setJoystickAdjust();
    return IsJoystickAdjusted();
}

// --- stored settings -------------------------------------------------------------------------------------------------

// When one lever can't be right, all of them begin anew. The joystick's axes do the same among themselves.
void CEvaluateHwDevice::forgetWrongCalibration()
{
    const TCpEnvironment& now = *panelState().environment;
    // Stricter than CheckFaderAdjustValues: ends that are too close or not adjusted count as wrong
    // here.
    const auto isLeverSound = [](const TCpEnvironment::Fader& lever) {
        return lever.adjusted != 0 && isWay(lever.lower, lever.upper) && lever.lower + lever.upper == lever.checksum;
    };
    if (!std::ranges::all_of(now.faderAdjust, isLeverSound)) {
        for (int lever = 0; lever < LEVERS; ++lever)
            panelState().SetFaderAdjust(lever, {LOWEST, HIGHEST, LOWEST + HIGHEST, 0, 0});
        io::printf("CPENVIR : Fader adjustment set to default values!\n");
    }
    bool isJoystickSound = now.joystickAdjusted != 0;
    for (int axis = 0; axis < AXES; ++axis) {
        const int low = now.joystickMin[axis], middle = now.joystickMid[axis], high = now.joystickMax[axis];
        // min and max allow for a reversed axis, whose low end is the greater.
        isJoystickSound &=
            isWay(std::min(low, high), std::max(low, high)) && low + middle + high == now.joystickChecksum[axis];
    }
    if (!isJoystickSound) {
        for (int axis = 0; axis < AXES; ++axis)
            panelState().SetJoystickAdjust(axis, LOWEST, MIDDLE, HIGHEST, false);
        io::printf("CPENVIR : Joystick adjustment set to default values!\n");
    }
    panelState().now.faderAdjustState = AreFadersAdjusted();
    panelState().now.joystickAdjustState = IsJoystickAdjusted();
}

// --- for the shell -----------------------------------------------------------------------------------------------

template <class Value>
static void showRow(const char* name, const char* format, int count, Value value)
{
    io::printf("%s", name);
    for (int i = 0; i < count; ++i)
        io::printf(format, static_cast<int>(value(i)));
    io::printf("\n");
}

bool CEvaluateHwDevice::OnShowState()
{
    const TCpEnvironment& settings = *panelState().environment;
    // The headings follow the order of FADERS; whoever reorders that table must change them, too.
    io::printf("CEvaluateHwDevice\n%sFader adjust values:\n\n        M/E 1    M/E 2    M/E 3    P/P     Control\n",
               STARS);
    showRow("upper: ", "0x%04x   ", LEVERS, [&](int i) { return settings.faderAdjust[i].upper; });
    showRow("lower: ", "0x%04x   ", LEVERS, [&](int i) { return settings.faderAdjust[i].lower; });
    showRow("adj:      ", "%d        ", LEVERS, [&](int i) { return settings.faderAdjust[i].adjusted; });
    io::printf("\nJoystick adjust values:\n\n          X        Y        Z  \n");
    showRow("min:   ", "0x%04x   ", AXES, [&](int i) { return settings.joystickMin[i]; });
    showRow("mid:   ", "0x%04x   ", AXES, [&](int i) { return settings.joystickMid[i]; });
    showRow("max:   ", "0x%04x   ", AXES, [&](int i) { return settings.joystickMax[i]; });
    showRow("adj:      ", "%d        ", AXES, [&](int) { return settings.joystickAdjusted; });
    io::printf("%s", STARS);
    return true;
}
