// The base of all sections with keys. Each says what its controls work on, and has tables of rows; the base does the
// rest. A section keeps no copy of anything: what the operator has chosen stands in CControlpanelState, what the
// switcher does in its model, and lamps and displays read both after every change.

#pragma once

#include "panel/areas/rows.h"

class CControlAreaGroup : public CPanelSection {
public:
    CControlAreaGroup(u8 newId, int newDelegations) : CPanelSection(newId), delegations(newDelegations) {}

    // --- what a section says of itself ---

    virtual bool IsGroupEnabled() const;  // off: it hears nothing, is dark and shows dashes

    // Delegations are numbered: each is one use of the same controls. In which one does a control stand now?
    virtual int GetDelegation(int key) const = 0;
    virtual int GetDisplayDelegation(int display) const { return GetDelegation(display); }
    virtual int GetDigipotDelegation(int digipot) const { return GetDelegation(digipot); }

    // What a delegation works on. Of a row of the panel: while it shows this M/E.
    virtual TDelegation GetCdCoFromDelegation(int delegation, u8 me) const = 0;
    // The other way round, with what the section shows now. -1: none.
    virtual int GetDelegationFromCdCo(const TDelegation& object) const { return find(object, GetMyCD()); }

    virtual Rows keys() const { return {}; }
    virtual Rows lamps() const { return {}; }  // that show something else than their key sends
    virtual Rows displays() const { return {}; }
    virtual Rows digipots() const { return {}; }
    virtual Rows faders() const { return {}; }

    // A programmable key: the number of the row that says what it does now, FUNCTIONS + its function. Lamps and
    // satellite panels follow. Its own number stands in `keys` as well, in a row that says nothing else.
    virtual int programmed(int key) const { return key; }

    virtual u8 GetMyCD() const { return 0; }  // the M/E that the section shows: 5 and above: none

    // --- controls, by delegation ---

    int GetNumDelegations() const { return delegations; }
    Lamp GetLamp(int key, int delegation) const;
    Cell ReadDisplay(int display, int delegation) const;
    Command command(int key, int delegation) const;  // that a press would send
    bool IsButtonPressed(int key) const;             // on this panel
    bool isFunctionHeld(int function) const;         // a key that is programmed so is pressed: FUNCTIONS + its function
    unsigned address(int control) const { return static_cast<unsigned>(GetGroupID() << 8 | control); }

    // --- for the router ---

    void touch(Control control, int number, int value, const TDelegation* satellite = nullptr) override;
    TDelegation worksOn(Control control, int number) const override;
    Lamp GetLamp(int key, const TDelegation& object) const override;
    Cell ReadDisplay(int display, const TDelegation& object) const override;
    void draw() const override;

    bool OnShowState() override;

protected:
    // The M/E by which others know what the section works on, whichever it shows.
    virtual u8 nameCD() const { return 0; }
    void press(Touch touch);  // or release

private:
    int find(const TDelegation& object, u8 me) const;
    const Row* find(Rows rows, Place& place, int number) const;
    const Row* findKey(Rows rows, Place& place) const { return find(rows, place, programmed(place.number)); }
    void act(Control control, Touch touch);
    int delegationOf(Control control, int number) const;
    Rows rowsOf(Control control) const;

    const int delegations;
};

// A section that each row of the panel has. Its number is the row in the high half and the kind in the low one; the row
// shows any M/E, and several may show the same.
class CMEControlAreaGroup : public CControlAreaGroup {
public:
    enum Kind : u8 { BUS_ROWS, TRANSITION, KEYER, KEYPAD, DSK_TRANSITION };
    CMEControlAreaGroup(u8 newRow, Kind kind, int newDelegations)
        : CControlAreaGroup(static_cast<u8>(newRow << 4 | kind), newDelegations), row(newRow)
    {
    }

    bool IsGroupEnabled() const override;
    u8 GetMyCD() const override;

    // --- of the M/E that it shows ---

    bool IsLayeredMode() const;  // keyers 3 and 4 are the background
    bool HasKey3() const;
    bool HasKey4() const;

    const u8 row;

protected:
    u8 nameCD() const override { return row; }
};

// The arrow keys of the matte section, held together, with or without one of its matte keys: a modifier that no label
// names, for keys of several sections.
enum EMagicButton { MAGIC_ARROWS, MAGIC_ARROWS_MATTE1, MAGIC_ARROWS_MATTE2 };
bool MagicButtonsPressed(EMagicButton which);

void CPAction();                 // tells the side panel that something was pressed here
void Beep(int milliseconds);     // if the operator likes to hear it
bool mayDelegate(const Touch&);  // other sections: a satellite panel only where that is allowed
