// What the panel remembers, in one place: sections and menus read it after every change, and keep no copy.
//
//     panelState().chosen.maskDelegation       chosen by the operator, kept over a restart
//     panelState().personal->beeperEnabled     his own settings, and those of the installation and the application
//     panelState().now.isLocked                true at this moment only

#pragma once

#include "com/core/objects.h"
#include "panel/state/records.h"

#include <string>

enum EBusRow { DISPLAY_ROW, PROGRAM_ROW, PRESET_ROW, KEY_ROW_1, KEY_ROW_2, KEY_DISPLAY_ROW };
inline constexpr int KEYERS_OF_ME = 7;  // four, and three downstream

class CControlpanelState : public CObject {
public:
    TControlPanel& chosen;
    TPanelStatic now;

    // Never null. Before their owners have attached them, they hold what a panel without settings does.
    TCpPersonalSettings* personal;
    TCpEnvironment* environment;
    TCpApplication* application;

    // --- what follows from several values ---

    bool IsGroupEnabled(int section) const;  // a locked panel has none, a row without an M/E none of its own
    bool IsGangMode(int number) const;       // 0 to 63
    void SetGangMode(int number, bool on);

    // --- what is worked on: keys, buses, positioner and pages all ask here ---

    // The M/E that a row works on, or the menu panel. While the chosen one isn't there, or may not be shown, it is the
    // first that is; the choice itself stays. 0xFF: none. The menu panel always has one, PP at the least.
    u8 shownME(int row) const;
    u8 meOf(int section) const;           // the M/E that a section of a row works on
    static constexpr int MENU_PANEL = 4;  // as a row
    bool mayShow(int row, u8 me) const;
    bool IsMEDelEnabled(int row, int button) const;
    void showME(int row, u8 me);       // 0xFF: none
    u8 meBeforeHalfME(int row) const;  // one that it may show again

    // The keyer that a row works on while it shows this M/E, as KEYERS_OF_ME * M/E + its number. Each row has its own.
    // Where the touch screen has an M/E of its own, it is each M/E that has one, for all keys and pages, and comes back
    // with it. While the chosen one is out of use, or the row shows another M/E, the first one stands in. -1: there is
    // no M/E.
    int keyerOf(u8 me, int row = 0) const;
    void chooseKeyer(u8 me, int keyer, int row = 0);  // if the row can work on it
    // Those that the keys work on. They may have come from a panel without a menu panel, where the pages have their own.
    void leadPagesToKeyers();
    // The chosen keyer may have come with settings of another panel, or its key may have got another place.
    void showLevelOfKeyer();
    // While an object is out of use, another one stands in for it. Whoever commands that one has chosen it.
    void chooseWhatStandsIn(TCmdDestObj object);
    unsigned choices = 0;  // grows with each choice, so that the open page notices it

    TControlPanel::MaKE& maKE(int row);

    static bool IsLayered(int me);      // its keyers 3 and 4 are the background
    bool IsPstAbovePgm(int row) const;  // the first row of keys is that of the preset bus
    bool IsKeyPPDelShiftable() const;
    bool IsKeyDelegationShifted(int row) const;
    int shiftKeyDelegation(u8 me);  // to the keyer that was chosen on the other level; -1: the M/E has none there
    struct KeyTarget {
        u8 cd, co, ci;  // 0xFF: none
    };
    KeyTarget GetKeyTarget(int row, u8 me, int button) const;  // what a key delegation button stands for
    int firstKeyerOn(int level, u8 me) const;                  // of the first row's keys; -1: the M/E has none there

    void SetFaderAdjust(int fader, const TCpEnvironment::Fader& adjusted);
    void SetJoystickAdjust(int axis, int low, int middle, int high, bool isAdjusted);
    void SetYMenuButton(int button, bool isPressed);  // of the menu panel

    const std::string& GetUserWipeName(int number) const;  // 0 to 30
    void SetUserWipeName(int number, std::string_view name);

    // --- the start, files, and the shell ---

    void ClearStateOperational();
    void showFirstMEs();          // on its rows, however few they are: each mainframe has them
    int CheckStateOperational();  // answers how many bytes were wrong and are 0 now

    const char* GetName() const override { return "CPSTATE"; }
    bool OnShowState() override;

private:
    friend CControlpanelState& panelState();
    static CControlpanelState& create();
    static CControlpanelState* instance;
    CControlpanelState();
    void beginAnew();

    class LastKeyer;
    LastKeyer lastKeyer(u8 me, int row) const;
    bool canWorkOn(int keyer, u8 me, int row) const;
    int levelOf(int keyer, u8 me, int first) const;  // on which a key stands for it, this one first; -1: none
    u8 firstShown(int row, u8 me) const;

    std::array<std::string, 31> userWipeNames;
};

// Lamps ask for it again and again.
inline CControlpanelState& panelState()
{
    return CControlpanelState::instance != nullptr ? *CControlpanelState::instance : CControlpanelState::create();
}
