// User wipes are settings of a wipe generator that the mainframe keeps under a name. All generators share them.
#include "menu/controls/behaviours.h"
#include "menu/controls/chosen.h"
#include "menu/controls/questions.h"
#include "menu/pages/pages.h"
#include "menu/pages/wipes/wipes.h"
#include "menu/widgets/dialog.h"
#include "platform/kernel/kernel.h"

namespace {

constexpr int SLOTS = 16;  // that are shown

// The one that the generator works with, until the operator touches another. The next recall takes its place, also one
// from another panel.
CYMParameter recalled() { return CYMParameter(wipe(CWipe::PatternNoUser)); }
Chosen chosen([] { return recalled().GetAddress().word() << 8 | static_cast<u8>(recalled().GetIntValue()); },
              [] { return recalled().GetIntValue(); });
int slotNow() { return chosen.now(); }

void send(u8 kw, int selected)
{
    const u8 slot = static_cast<u8>(selected);
    recalled().Send(AC_SET_ABSOLUTE, kw, {&slot, 1});
}

CYMParameter nameOf(int slot)
{
    return CYMParameter({.type = MOT_WIPE, .kw = CWipe::UserWipeName, .index = static_cast<u16>(slot)});
}

constexpr Behaviour isRecalled{
    .show = [](Look& button, const Control& control) { button.text = nameOf(control.number).GetTextValue(); }};
constexpr Behaviour isSelected{
    .show =
        [](Look& button, const Control& control) {
            button.text = nameOf(control.number).GetTextValue();
            button.pressed = control.number == slotNow();
        },
    .press = [](const Control& control) { chosen.touch(control.number); },
};

// A slot that can't be seen isn't meant.
void needSlot(Look& button, const Control&)
{
    const int slot = slotNow();
    button.disabled |= slot < 1 || slot > SLOTS;
}

// The slot is meant, even if another one is recalled before the answer, but only as long as nobody else stores there.
void askName(const std::string& what, void (*then)(int slot, const char* name))
{
    constexpr int LONGEST = 20;
    const int slot = slotNow();
    const std::string present = nameOf(slot).GetTextValue();
    askText((what + " User Wipe " + std::to_string(slot)).c_str(), present, LONGEST,
            [=](const char* name) { then(slot, name); }, [=] { return nameOf(slot).GetTextValue() == present; });
}

// clang-format off
template <const Behaviour& slot, int x, int y>
constexpr Page slots{
    .controls = {
        {frame({x, y, 315, 335}, "Pattern"), {
            choice({10, 5, 70}, "", 1, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({85, 5, 70}, "", 2, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({160, 5, 70}, "", 3, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({235, 5, 70}, "", 4, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({10, 80, 70}, "", 5, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({85, 80, 70}, "", 6, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({160, 80, 70}, "", 7, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({235, 80, 70}, "", 8, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({10, 155, 70}, "", 9, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({85, 155, 70}, "", 10, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({160, 155, 70}, "", 11, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({235, 155, 70}, "", 12, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({10, 230, 70}, "", 13, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({85, 230, 70}, "", 14, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({160, 230, 70}, "", 15, wipe(CWipe::PatternNoUser)).as(slot).small(),
            choice({235, 230, 70}, "", 16, wipe(CWipe::PatternNoUser)).as(slot).small(),
        }},
    },
};
// clang-format on

}  // namespace

void selectOwnSlot() { chosen.begin(); }

const Behaviour recalls{.show = needSlot, .press = [](const Control&) { send(CWipe::PatternNoUser, slotNow()); }};
const Behaviour renames{
    .show = needSlot,
    .press =
        [](const Control&) { askName("Rename", [](int slot, const char* name) { nameOf(slot).SetTextValue(name); }); },
};
const Behaviour stores{
    .show = needSlot,
    .press =
        [](const Control&) {
            askName("Store", [](int slot, const char* name) {
                constexpr int STORING_TICKS = 50;  // nobody tells when it can be named
                send(CWipe::StoreUserWipe, slot);
                taskDelay(STORING_TICKS);
                nameOf(slot).SetTextValue(name);
            });
        },
};
const Behaviour deletes{
    .show = needSlot,
    .press =
        [](const Control&) {
            const int slot = slotNow();
            if (chosen.isMissed())  // the question doesn't name the slot, and he means the one that was there before
                return;
            const std::string name = nameOf(slot).GetTextValue();
            if (confirm("Do you really want to delete this UserWipe?") && nameOf(slot).GetTextValue() == name)
                send(CWipe::DeleteUserWipe, slot);
        },
};

// clang-format off
const Page CYMSubmenuWipeUserWipes{
    .place = {305, 40, 335, 350},
    .base = &slots<isSelected, 10, 5>,
    .title = "User Wipes",
};

// In live mode a touch is enough.
const Page CYMenuWipe{
    .id = MID_WIPES,
    .base = &slots<isRecalled, 285, 50>,
    .titleNow = [] { return nameOfWipe() + " - User Wipes"; },
    .controls = {
        {frame({8, 8, 110, 464}, "Delegation").when(isOwnPage), {
            choice({10, 4}, "Main\nWipe 1", 16).as(worksOn<Last::WIPE>),
            choice({10, 76}, "Main\nWipe 2", 17).as(worksOn<Last::WIPE>),
            choice({10, 148}, "Key 1", 24).as(worksOn<Last::WIPE>),
            choice({10, 220}, "Key 2", 25).as(worksOn<Last::WIPE>),
            choice({10, 292}, "Key 3", 26).as(worksOn<Last::WIPE>),
            choice({10, 364}, "Key 4", 27).as(worksOn<Last::WIPE>),
        }},
        picture({132, 44, 48, 36}, {MOT_WIPE, CWipe::PatternNo, 16}).when(isOwnPage),
        picture({132, 116, 48, 36}, {MOT_WIPE, CWipe::PatternNo, 17}).when(isOwnPage),
        picture({132, 188, 48, 36}, {MOT_WIPE, CWipe::PatternNo, 24}).when(isOwnPage),
        picture({132, 260, 48, 36}, {MOT_WIPE, CWipe::PatternNo, 25}).when(isOwnPage),
        picture({132, 332, 48, 36}, {MOT_WIPE, CWipe::PatternNo, 26}).when(isOwnPage),
        picture({132, 404, 48, 36}, {MOT_WIPE, CWipe::PatternNo, 27}).when(isOwnPage),
        event({20, 30}, "Return", {}).when(isSubpage).as(returns),
    },
};
