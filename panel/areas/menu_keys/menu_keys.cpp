#include "panel/areas/menu_keys/menu_keys.h"

#include "com/core/shared_numbers.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/copying.h"
#include "panel/hardware/router.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

static int dp_cmddebug = 0;  // prints each command of a digipot
SHELL_VARIABLE(dp_cmddebug);

static constexpr int MENU_PANEL = CControlpanelState::MENU_PANEL;

static void tellMenu(u8 kw) { send(event(kw).to(PanelObject::ADDRESS).by(TO_SELF), 1); }

// --- keys of the menu ------------------------------------------------------------------------------------------------

static void setLong(int key, bool isLong)
{
    const int bit = 1 << key, others = panelState().now.longButtonState & ~bit;
    panelState().now.longButtonState = static_cast<u16>(isLong ? others | bit : others);
}

static void CmdFunc_YMenu_Button(CYMenuGroup& section, const Touch& touch)
{
    setLong(touch.index, false);
    panelState().SetYMenuButton(touch.index, touch.value != 0);
    tellMenu(CMpControlPanel::YMenuButton);
    if (touch.value != 0)
        panelRouter().whenHeld({section.address(touch.number)}, [key = touch.index] {
            setLong(key, true);
            tellMenu(CMpControlPanel::YMenuLongButton);
        });
}

static Lamp isLitByMenu(const Place& place) { return Lamp(panelState().now.buttonLamps >> place.index & 1); }

// --- which M/E the menu works on -------------------------------------------------------------------------------------

static u8 meOf(int key) { return panelState().environment->meDelAssignment[MENU_PANEL][key]; }

// One key held, another pressed: that M/E is copied onto this one, and the menu stays where it is.
static bool copyMe(const CYMenuGroup& section, const Touch& touch)
{
    const auto end = [&](int key) {
        return CopyEnd{{meOf(key), CopyEnd::WHOLE_ME}, section.address(CYMenuGroup::MENU_KEYS + key)};
    };
    std::vector<CopyEnd> others;
    for (int key = 0; key < CYMenuGroup::ME_KEYS; ++key)
        if (meOf(key) <= CD_HALF_ME && meOf(key) != meOf(touch.index))
            others.push_back(end(key));
    const auto source = onlyHeld(others);
    return source && CopyVideoObject(*source, end(touch.index));
}

static void CmdFunc_YMP_Delegation(CYMenuGroup& section, const Touch& touch)
{
    const u8 me = meOf(touch.index);
    if (me > CD_HALF_ME || copyMe(section, touch))
        return;
    const bool isShown = me == panelState().shownME(MENU_PANEL);
    CAutoDelegation::DelegateToYMenu({isShown ? u8{CD_HALF_ME} : me});
}

static Lamp isMenuMe(const Place& place) { return Lamp(panelState().shownME(MENU_PANEL) == meOf(place.index)); }

static const char* meName(const Place& place) { return nameOfMe(meOf(place.index)); }

Rows CYMenuGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<CYMenuGroup>({
        {{0, MENU_KEYS - 1}, "HOME|LOCK|LIVE PAGE|LAST PAGE|PAGE 1|PAGE 2|PAGE 3|PAGE 4", calls<CmdFunc_YMenu_Button>, onRelease, lit<isLitByMenu>},
        {{MENU_KEYS, MENU_KEYS + ME_KEYS - 1}, names<meName>, calls<CmdFunc_YMP_Delegation>, lit<isMenuMe>},
    });
    // clang-format on
    return all;
}

// --- digipots --------------------------------------------------------------------------------------------------------

// A value with fine steps takes one of them for each movement, however fast.
static int stepsOf(float& rest, float factor, int steps)
{
    const float turned =
        factor < 1 ? std::copysign(factor, static_cast<float>(steps)) : factor * static_cast<float>(steps);
    rest = std::abs(turned) >= 1 ? turned : rest + turned;
    if (std::abs(rest) < 1)
        return 0;
    return static_cast<int>(std::clamp(std::trunc(std::exchange(rest, 0.0f)), -32768.0f, 32767.0f));
}

static void CmdFunc_YMenu_Digipot(CYMenuGroup& section, const Touch& touch)
{
    constexpr u8 NO_INDEX = 0xFF;
    const TPanelStatic& now = panelState().now;
    const auto& bound = now.digipots;
    const int n = touch.number, steps = stepsOf(section.turned[n], bound.factor[n], touch.value);
    if (steps == 0 || bound.kw[n] == 0)
        return;
    const auto turn = [&](u8 instance) {
        const bool hasIndex = bound.fifth[n] != NO_INDEX;
        Command command = hasIndex ? ::command(AC_INCREMENT, bound.kw[n], u8{bound.fifth[n]}) : increment(bound.kw[n]);
        command = command.to({bound.cd[n], instance}).by(bound.ci[n] != 0 ? TO_SELF : TO_MAINFRAME);
        if (dp_cmddebug != 0 && hasIndex)
            io::printf("send inc %d to cd/co/kw/index %02x %02x %02x %02x\n", steps, bound.cd[n], instance, bound.kw[n],
                       bound.fifth[n]);
        else if (dp_cmddebug != 0)
            io::printf("send inc %d to cd/co/kw %02x %02x %02x\n", steps, bound.cd[n], instance, bound.kw[n]);
        send(command, steps);
    };
    const auto& gang = now.digipotGang[n];
    if (std::all_of(gang, gang + 4, [](u8 each) { return each == 0; }))
        return turn(bound.co[n]);
    for (const u8 instance : gang)
        if (instance != 0)
            turn(instance);
}

Rows CYMenuGroup::digipots() const
{
    static constexpr auto all = rows<CYMenuGroup>({{{0, DIGIPOTS - 1}, "#", calls<CmdFunc_YMenu_Digipot>}});
    return all;
}
