// A section with the buses of the program/preset M/E: two rows like those of the other M/Es, and one row of keys that
// serves whatever the operator leads it to. On larger panels with a menu the uppermost rows are of this kind as well.
//
//     0x00, 0x40  program and preset bus
//     0x80        the key row: the fill or key source of any keyer, macros, pauses in them, or another destination
//     0xB0        and around it, on panels with a menu: keys that choose what the key row serves
//
// Its uses are delegations too, numbered after those of the other rows, again on three shift levels each.

#pragma once

#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/bus_rows/destinations.h"

class CXBarPPGroup final : public CXBarGroup {
public:
    enum KeyUse : int {
        KEYERS = DELEGATIONS,         // six for each: fill on three levels, key on three
        MACROS = KEYERS + 5 * 7 * 6,  // five M/Es with seven keyers each
        PAUSES = MACROS + 3,
        DESTINATION = PAUSES + 3,
        END = DESTINATION + 3
    };
    static constexpr Range keyers{KEYERS, MACROS - 1}, macros{MACROS, MACROS + 2}, pauses{PAUSES, PAUSES + 2},
        destination{DESTINATION, DESTINATION + 2};

    explicit CXBarPPGroup(u8 newRow) : CXBarGroup(newRow, END) {}
    static CXBarPPGroup* GetInstance(int row);  // null: the row is of the other kind

    int GetDelegation(int key) const override;
    int GetDisplayDelegation(int display) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;
    Bus busOf(EBusRow row, int delegation) const override;
    Places levelsOf(EBusRow row) const override;
    Rows keys() const override;
    Rows lamps() const override;
    Rows displays() const override;
    Rows lines() const override;
    void draw() override;
    bool OnShowState() override;

    // --- what the key row serves ---

    u8 GetMyKeyCD() const { return CMEControlAreaGroup::GetMyCD(); }
    int GetKeyDelegation() const { return keyUse() + GetBusRowLevel(KEY_DISPLAY_ROW); }
    enum Hunt : bool { keepLevel, toSource };  // also to the level with its source, if the operator likes that
    void SetKeyDelegation(int delegation, Hunt hunt = keepLevel);

    int GetMaKEMemoAuxDelegation() const;  // a Destination::Number
    bool SetMaKEMemoAuxDelegation(int number);
    void askForDestination() { isAsking = true; }  // while the macro key is held, and none is chosen yet
    bool asksForDestination() const { return isAsking; }
    int GetKeyDelLevel() const;           // the keys that choose it have two pages
    int choiceOf(int onFirstPage) const;  // what such a key stands for now; -1: nothing

    // --- macros ---

    enum EMacroEditFunction { RECORD, INSERT_PAUSE, DELETE };
    bool IsMacroEditButtonPressed(EMacroEditFunction function) const;
    // The key of a macro plays it. While an edit key of these rows of the panel is held, it is recorded or deleted.
    static void pressMacro(int macro, Range rows);
    // While it is held, the key row serves pauses, whatever it does otherwise.
    static constexpr int PAUSE_KEY = 0xAF, MACRO_KEY = 0xEE;
    static int macroPageSize();            // the last keys of the row may be for editing
    static int placeOfKey(int index);      // among the keys that the panel has
    static int macroOf(const Place& key);  // -1: the key edits
    bool showsMacros() const { return isShowingMacros; }
    void showMacros(bool isPressed);  // after two seconds: which of them there are

    // --- shift keys ---

    void shiftKeys(const Touch& touch);
    // While a keyer's key signal is chosen on its own, a shift key stays down until another key is released.
    bool latchesShift(const Touch& touch);
    void unlatchShift();  // also when that choice is over
    int latchedShift() const { return latched < 0 ? 0 : shiftOf(latched); }

protected:
    u8* placeOf(EBusRow row) const override;

private:
    int keyUse() const;
    int ownKeyer() const { return panelState().keyerOf(GetMyKeyCD()); }
    bool isMacroUse() const;
    int levelOfSource(int delegation) const;

    int latched = -1;
    bool isShowingMacros = false;
    bool isAsking = false;
};

// --- for the rows of tables ---

Cell macroName(const Place& place);
Cell pauseLength(const Place& place);
