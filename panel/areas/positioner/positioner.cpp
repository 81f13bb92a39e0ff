#include "panel/areas/positioner/positioner.h"

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/effects/channel.h"
#include "com/effects/dve_channel.h"
#include "com/model/keyer.h"
#include "com/model/wipe.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/settings/side_panel.h"
#include "panel/state/in_use.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/kernel/printed.h"
#include "platform/kernel/shell.h"

#include <algorithm>

using Section = CTrackballGroup;
using namespace positioner;

static int jdpm_cmddebug = 0;  // prints each step that an effect is moved by
SHELL_VARIABLE(jdpm_cmddebug);

static constexpr Range channels{CTEChannelVidObj::FIRST_INSTANCE, CTEChannelVidObj::LAST_INSTANCE},
    globals{CTECommonVidObj::FIRST_GLOBAL, CTECommonVidObj::LAST_GLOBAL};

static Section* theSection = nullptr;

CTrackballGroup::CTrackballGroup() : CControlAreaGroup(electronics::POSITIONER, TARGETS)
{
    theSection = this;
    taskSpawn("Joystick", 180, 0, 10000, joystickTask);
}

CTrackballGroup* CTrackballGroup::GetInstance() { return theSection; }

// --- what it works on ------------------------------------------------------------------------------------------------

static bool isMachine(const Target& one)
{
    return one.object.cd == CD_RECORDER && one.keywords[AXIS_X] == CVqVtrDev::TrackBall;
}
static TDelegation like(const Target& one, TCmdDestObj object)
{
    return TDelegation{object, one.keywords[AXIS_X]}.withOption(one.option);
}

int CTrackballGroup::GetDelegation(int) const
{
    const TControlPanel& chosen = panelState().chosen;
    const int cursor = chosen.positionerCursorDelegation - 1;
    if (chosen.positionerMenu != 0)
        return MENU_CURSOR;
    if (cursor >= 0)
        return cursorOf({static_cast<u8>(cursor / 4), static_cast<u8>(FIRST_KEYER + cursor % 4)});
    const int number = chosen.positionerDelegation;
    const TDelegation moved = GetCdCoFromDelegation(number, 0);
    const bool isChosen = !isTarget(number) || moved.address() == target(number).object || globals.has(moved.co);
    return isChosen ? number : GetDelegationFromCdCo(moved);
}

TDelegation CTrackballGroup::GetCdCoFromDelegation(int delegation, u8) const
{
    if (!isTarget(delegation))
        return {};
    const Target& one = target(delegation);
    return like(one, isMachine(one) ? one.object : inUse(one.object));
}

// Without keyword or option any will do. An M/E has four global objects for its effects, and one place for all of them.
int CTrackballGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    for (int number = 0; number < TARGETS; ++number) {
        const Target& one = target(number);
        const TCmdDestObj allGlobals{object.cd, CTECommonVidObj::FIRST_GLOBAL};
        const bool isObject = one.object == object.address() || (one.object == allGlobals && globals.has(object.co));
        if (isObject && (object.keyword == 0 || object.keyword == one.keywords[AXIS_X]) &&
            (object.option == 0 || object.option == one.option))
            return number;
    }
    return -1;
}

bool CTrackballGroup::SetDelegation(const TDelegation& to)
{
    const int number = GetDelegationFromCdCo(to);
    if (number < 0 || number == MENU_CURSOR || !IsGroupEnabled())
        return false;
    if (to.keyword == CKey::AutoCurPosH && isCursor(number))
        panelState().chosen.positionerCursorDelegation = static_cast<u8>(4 * to.cd + to.co - FIRST_KEYER + 1);
    else
        take(number);
    return true;
}

void CTrackballGroup::take(int number)
{
    panelState().chosen.positionerDelegation = static_cast<u16>(number);
    if (isEffect(number))
        lastEffect = number;
}

bool CTrackballGroup::choose(int number)
{
    traceFrom(1, "CTrackballGroup::SetDelegation() : del=%d\n", number);
    if (!isTarget(number) || !IsGroupEnabled())
        return false;
    TControlPanel& chosen = panelState().chosen;
    chosen.positionerMenu = number == MENU_CURSOR;
    chosen.positionerCursorDelegation = 0;
    if (number != MENU_CURSOR)
        take(number);
    return true;
}

// A cursor stays: what comes back after it is that of the new M/E.
void CTrackballGroup::DelegateME(u8 me)
{
    const int number = panelState().chosen.positionerDelegation;
    if (panelState().chosen.positionerDelegationLocked != 0 || !isTarget(number) || target(number).object.cd > CD_ME3)
        return;
    const int next = GetDelegationFromCdCo(like(target(number), {me, target(number).object.co}));
    if (next >= 0 && IsGroupEnabled())
        take(next);
}

static bool isLocked(int axis)
{
    const TControlPanel& chosen = panelState().chosen;
    return (axis == AXIS_X   ? chosen.positionerHLock
            : axis == AXIS_Y ? chosen.positionerVLock
                             : chosen.positionerZLock) != 0;
}

// --- moving ----------------------------------------------------------------------------------------------------------

static void moveEffect(const Section& section, int number, Axis axis, int steps)
{
    constexpr u8 SOURCE = 2, DESTINATION = 3;
    panelState().chosen.positionerDelegation = static_cast<u16>(number);  // which may have stood in for another one
    const auto [cd, co] = target(number).object;
    const EffectParameter& parameter = effectParameter(number);
    const u8 component = parameter.components[axis];
    if (component == 0)
        return;
    const bool isDepth = (parameter.keyword == SOURCE && component == 4) ||
                         (parameter.keyword == DESTINATION && component == 3);  // it grows away from the viewer
    const int moved = (isDepth ? -2 : 2) * (section.IsButtonPressed(Section::FIRE) ? 4 : 1) * steps;
    if (jdpm_cmddebug != 0)
        io::printf("send inc %d to cd/co/kw/index %02x %02x %02x %02x\n", moved, cd, co, parameter.keyword, component);
    send(command(AC_INCREMENT, parameter.keyword, component).to(inUse({cd, co})).by(TO_MAINFRAME), moved);
}

void CTrackballGroup::move(Axis axis, int steps) const
{
    const int number = GetDelegation();
    if (!isTarget(number) || (number != MENU_CURSOR && isLocked(axis)) || target(number).keywords[axis] == 0)
        return;
    const auto& [object, centre, keywords, option] = target(number);
    if (isEffect(number))
        return moveEffect(*this, number, axis, steps);
    if (isMachine(target(number)))
        return sendToGang(object, increment(keywords[axis]), steps);
    const Command step =
        isDve(number) ? increment(keywords[axis], dveParameter(number, axis)) : increment(keywords[axis]);
    send(step.to(object).by(number == MENU_CURSOR ? TO_SIDE_PANEL : TO_MAINFRAME), steps);
}

// Where there is a joystick, it takes the place of the trackball.
static void CmdFunc_Positioner(Section& section, const Touch& touch)
{
    const bool isTurnedRound = touch.index == AXIS_X && !touch.isSatellite;
    if (!CControlpanelHardware::GetInstance()->HasJoystick())
        section.move(static_cast<Axis>(touch.index), isTurnedRound ? -touch.value : touch.value);
}

static const char* ballName(const Place& place)
{
    return CControlpanelHardware::GetInstance()->HasJoystick() ? "" : place.index == AXIS_X ? "X" : "Y";
}

Rows CTrackballGroup::digipots() const
{
    static constexpr auto all = rows<Section>({{{AXIS_X, AXIS_Y}, names<ballName>, calls<CmdFunc_Positioner>}});
    return all;
}

static void CmdFunc_Joystick(Section& section, const Touch& touch)
{
    constexpr int MIDDLE = 0x4000;
    const int value = (touch.value - MIDDLE) >> 6;
    section.deflect(touch.index, touch.index == AXIS_X ? -value : value);
}

Rows CTrackballGroup::faders() const
{
    static constexpr auto all = rows<Section>({{{AXIS_X, AXIS_Z}, "JOYSTICK|JOYSTICK|KNOB", calls<CmdFunc_Joystick>}});
    return all;
}

// --- keys ------------------------------------------------------------------------------------------------------------

// With the menu key held, the keys beside it step through all that can be moved.
static Press step(Section& section, const Touch& touch)
{
    if (touch.value == 0 || !section.IsButtonPressed(Section::MENU))
        return goesOn;
    int next = touch.delegation;
    do {  // what is out of use now is left out
        next += touch.argument;
        next = next < 0 ? MENU_CURSOR : next >= MENU_CURSOR ? 0 : next;
    } while (section.choose(next) && section.GetDelegation() != next);
    return isTaken;
}

static void toggleLock(Section&, const Touch& touch)
{
    TControlPanel& chosen = panelState().chosen;
    u8& lock = touch.number == Section::H_LOCK   ? chosen.positionerHLock
               : touch.number == Section::V_LOCK ? chosen.positionerVLock
                                                 : chosen.positionerZLock;
    lock = lock == 0;
}
static Lamp isLockOn(const Place& place)
{
    return Lamp(isLocked(place.number == Section::H_LOCK ? AXIS_X : place.number == Section::V_LOCK ? AXIS_Y : AXIS_Z));
}

static Command CmdFunc_CTR(const Place& place)
{
    enum Free : u8 { BOTH, ONLY_H, ONLY_V };
    if (!isTarget(place.delegation))
        return {};
    const Target& one = target(place.delegation);
    const bool h = !isLocked(AXIS_X), v = !isLocked(AXIS_Y), isFree = h || (v && one.keywords[AXIS_Y] != 0);
    if (isEffect(place.delegation))
        return set(one.centre, effectParameter(place.delegation).centreCode);
    return one.centre != 0 && isFree ? set(one.centre, h && v ? BOTH : h ? ONLY_H : ONLY_V) : Command{};
}

static Lamp isDark(const Place&) { return Dark; }
static Lamp isHeldDown(const Section& section, const Place& place)
{
    return Lamp(section.IsButtonPressed(place.number));
}

static void CmdFunc_Menu(Section&, const Touch& touch)
{
    panelState().chosen.positionerMenu = touch.delegation != MENU_CURSOR;
}
static Lamp isMenu(const Place& place) { return Lamp(place.delegation == MENU_CURSOR); }

static void CmdFunc_LockDeleg(Section&, const Touch&)
{
    u8& lock = panelState().chosen.positionerDelegationLocked;
    lock = lock == 0;
}
static Lamp isDelegationLocked(const Place&) { return Lamp(panelState().chosen.positionerDelegationLocked != 0); }

// The keyer takes the colour under its cursor.
static void CmdFunc_JoystickFire(const Touch& touch)
{
    constexpr u8 ALIGN_AT_CURSOR = 3;
    if (isCursor(touch.delegation))
        send(set(CKey::AutoAlign, ALIGN_AT_CURSOR).to(touch.object.address()), 1);
}

// --- keys that choose what it moves ------------------------------------------------------------------------------------

static TCmdDestObj keyerOfFirstRow()
{
    const CKeyGroup* const keyers = CKeyGroup::GetInstance(0);
    return keyers != nullptr ? keyers->worksOn(0).address() : TCmdDestObj{0xFF, 0xFF};
}

// After a start the panel knows what the positioner moves, not what it moved before.
static void CmdFunc_DelDPM(Section& section, const Touch&)
{
    const TCmdDestObj keyer = keyerOfFirstRow();
    const int now = panelState().chosen.positionerDelegation;
    if (keyer.cd > CD_ME3 || !Range(FIRST_KEYER, LAST_KEYER).has(keyer.co) ||
        !section.choose(effectOf(keyer, isEffect(now) ? now : section.lastEffect)))
        return;
    const auto [cd, co] = target(section.lastEffect).object;
    const EffectParameter& parameter = effectParameter(section.lastEffect);
    CAutoDelegation::DelegateToYMenu({cd, co, parameter.menuPage, parameter.menuPart});
}

// External keyers have no wipe of their own: the positioner stays where it was, and the page opens all the same.
static void chooseWipe(Section& section, u8 instance)
{
    const u8 me = panelState().shownME(CControlpanelState::MENU_PANEL);
    section.choose(section.GetDelegationFromCdCo({me, instance, CWipe::PositionH}));
    CAutoDelegation::DelegateToYMenu({me, instance, MID_WIPES});
}
static void CmdFunc_DelKeyWipe(Section& section, const Touch&)
{
    constexpr int TO_KEY_WIPE = -8;
    chooseWipe(section, static_cast<u8>(keyerOfFirstRow().co + TO_KEY_WIPE));
}
static void CmdFunc_DelWipe(Section& section, const Touch& touch)
{
    chooseWipe(section, static_cast<u8>(FIRST_WIPE + touch.index));
}

static Lamp moves(const Place& place, std::initializer_list<Range> instances)
{
    return Lamp(place.object.cd <= CD_ME3 &&
                std::ranges::any_of(instances, [&](Range some) { return some.has(place.object.co); }));
}
static Lamp isEffectMoved(const Place& place) { return moves(place, {channels, globals}); }
static Lamp isKeyWipeMoved(const Place& place) { return moves(place, {{FIRST_KEY_WIPE, FIRST_KEY_WIPE + 3}}); }
static Lamp isWipeMoved(const Place& place) { return moves(place, {FIRST_WIPE + place.index}); }

// On the touch screen the three keys are those of a mouse.
static constexpr Range onScreen = MENU_CURSOR;
static constexpr Command mouse(u8 button)
{
    return set(CMpSidePanel::MouseButtonPressed, button).by(TO_SIDE_PANEL).withPress();
}

Rows CTrackballGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<Section>({
        {H_LOCK, onScreen, "MOUSE 1", first<step>, mouse(0), onRelease, lit<isHeldDown>, 1},
        {CENTRE, onScreen, "MOUSE 2", mouse(1), onRelease, lit<isHeldDown>},
        {V_LOCK, onScreen, "MOUSE 3", first<step>, mouse(2), onRelease, lit<isHeldDown>, -1},
        {Z_LOCK, onScreen},
        {H_LOCK, "H LOCK", first<step>, calls<toggleLock>, lit<isLockOn>, 1},
        {CENTRE, "CENTRE", sends<CmdFunc_CTR>, lit<isDark>},
        {V_LOCK, "V LOCK", first<step>, calls<toggleLock>, lit<isLockOn>, -1},
        {Z_LOCK, "Z LOCK", calls<toggleLock>, lit<isLockOn>},
        {MENU, "MENU", calls<CmdFunc_Menu>, lit<isMenu>},
        {LOCK_DELEGATION, "DELEG LOCK", calls<CmdFunc_LockDeleg>, lit<isDelegationLocked>},
        {EFFECT, "DPM", calls<CmdFunc_DelDPM>, lit<isEffectMoved>},
        {KEY_WIPE, "KEY WIPE", calls<CmdFunc_DelKeyWipe>, lit<isKeyWipeMoved>},
        {{WIPE_1, WIPE_2}, "WIPE 1|WIPE 2", calls<CmdFunc_DelWipe>, lit<isWipeMoved>},
        {{0x10, 0x13}},
        {FIRE, "FIRE", calls<CmdFunc_JoystickFire>},
    });
    // clang-format on
    return all;
}

// --- displays ----------------------------------------------------------------------------------------------------------

// The value of one axis, in eight characters.
static std::string dveValue(int number, Axis axis)
{
    const CDVxChannel* const channel = CDataBase::GetInstance()->GetEntry(target(number).object);
    if (channel == nullptr)
        return {};
    return printed("%8.3f", double{channel->currentFrame().geometry[dveParameter(number, axis)]});
}

// Three lines of four cells. Of a DVE channel they show the axes, the last one on top, else the name alone.
static Cell showTarget(const Place& place)
{
    constexpr int CELLS = 4;
    const int line = place.index / CELLS, number = place.delegation;
    const auto axis = static_cast<Axis>(AXIS_Z - line);
    std::string text;
    if (isDve(number))
        text = labelOf(number, axis) + dveValue(number, axis);
    else if (line == 0 && isTarget(number))
        text = nameOf(number);
    return cellAt(text, place.index % CELLS);
}

Rows CTrackballGroup::displays() const
{
    static constexpr auto all = rows<Section>({{{0x00, 0x0B}, shows<showTarget>}});
    return all;
}

bool CTrackballGroup::OnShowState()
{
    io::printf("CTrackballGroup\n%sDelegation: 0x%04x\n%s", STARS, GetDelegation(), STARS);
    return true;
}
