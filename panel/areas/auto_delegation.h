// The panel follows the operator. What he addresses with one section, all others that can work on it take over too, and
// with it what belongs to it: the matte, the mask and the wipe of a keyer, and what the positioner moves.
//
//     CAutoDelegation().AutoDelegation(keyer, openMenus);
//
// An object of the class lives for one request: in it the positioner finds one place, and keeps it.

#pragma once

#include "com/core/shared_numbers.h"
#include "com/core/types.h"

enum Menus : bool { keepMenus, openMenus };  // of the side panel and the menu panel

class CAutoDelegation {
public:
    // False: no section works on the object, or one can't. What would have followed is left out.
    bool AutoDelegation(TCmdDestObj object, Menus menus = keepMenus, int row = ALL_ROWS, u8 auxKeyword = 0);
    static constexpr int ALL_ROWS = 0xFF;

    // What a satellite panel or a macro asks for.
    static bool AutoDelegationBySection(DelegatedSection section, const TDelegation& to, int row = ALL_ROWS);

    bool DelegateToKeyers(TCmdDestObj keyer, Menus menus = keepMenus, int row = ALL_ROWS, u8 auxKeyword = 0);
    bool DelegateToExtKeyers(TCmdDestObj keyer, Menus menus = keepMenus);
    bool DelegateToMask(TCmdDestObj keyerOrMask, Menus menus = keepMenus);
    enum Matte : bool { fill, border };
    bool DelegateToMatte(TCmdDestObj object, Matte which = fill, Menus menus = keepMenus);
    bool DelegateToWipe(TCmdDestObj object, Menus menus = keepMenus);
    bool DelegateToMachineControl(TCmdDestObj machine);
    static bool DelegateToPositioner(const TDelegation& to);
    static void DelegateToEffect(TCmdDestObj keyer);  // by the positioner
    static bool DelegateToShadowStore(TCmdDestObj keyer);
    static bool DelegateToTransition(TCmdDestObj transition);
    static bool DelegateToCrossbar(const TDelegation& to, int row = ALL_ROWS);
    static bool DelegateToExtra(TCmdDestObj object);  // the keypad of the first row
    static constexpr u8 HUNT = 0xFF;                  // as the level of a bus: the one with its source
    bool DelegateToAuxBus(const TDelegation& to, Menus menus = keepMenus);

    // --- the menus that go with it ---

    static bool DelegateToSidepanel(TCmdDestObj object, SidePanelMenu menu, int column = 0, int misc = 0);
    static void SetWipeTrickLevelSidepanelDelegation(u8 level);
    static void SetMatteSidepanelDelegation();  // of what the matte section works on

    struct MenuPage {
        u8 cd = 0xFF, co = 0xFF;
        int id = -1, part = -1;
    };
    static bool DelegateToYMenu(const MenuPage& page);
    static MenuPage GetAndResetYMenuDelegation();  // the last one that the menu has not opened yet

private:
    void takePositioner(const TDelegation& to);

    bool isPositionerTaken = false;
};
