// The base of all sections with keys. Each says what its controls work on, and has tables of rows; the base does the
// rest. A section keeps no copy of a value: what the operator has chosen stands in CControlpanelState, what the switcher
// does in its model, and lamps and displays read both after every change. Its own members are what hands have begun.

#pragma once

#include "panel/areas/rows.h"

#include <vector>

class CControlAreaGroup : public CPanelSection {
public:
    CControlAreaGroup(u8 newId, int newDelegations) : CPanelSection(newId), delegations(newDelegations) {}

    // --- what a section says of itself ---

    virtual bool IsGroupEnabled() const;  // a section that is off hears nothing, is dark and shows dashes

    // A delegation is one of the uses of the same controls. They are numbered; where there are hundreds, the number is
    // worked out, as 3 * bus + shift level. This is the delegation in which a control stands now, from what the operator
    // has chosen in CControlpanelState.
    virtual int GetDelegation(int key) const = 0;
    virtual int GetDisplayDelegation(int display) const { return GetDelegation(display); }

    // The object that a delegation works on, while the section shows this M/E.
    virtual TDelegation GetCdCoFromDelegation(int delegation, u8 me) const = 0;
    // The delegation that works on an object, while the section shows what it shows now; -1 when none does. A section
    // with many delegations works it out as well.
    virtual int GetDelegationFromCdCo(const TDelegation& object) const { return find(object, GetMyCD()); }

    virtual Rows keys() const { return {}; }
    virtual Rows lamps() const { return {}; }  // lamps without a key, or that show something else than their key sends
    virtual Rows displays() const { return {}; }
    virtual Rows digipots() const { return {}; }
    virtual Rows faders() const { return {}; }
    virtual Rows lines() const
    {
        return {};
    }  // only names, beside lines of keys: by the first key that a line can have

    // For a key whose work the operator chooses: the number of the row that says what it does now, which is FUNCTIONS +
    // its function. The key's lamp follows. The key itself stands in `keys` too, in a row that says nothing else:
    //
    //     {{0x60, 0x6B}},                                  programmable keys
    //     {FUNCTIONS + LOOP, toggle(CTransi::Loop)},       what one of them does when it is set to that
    virtual int programmed(int key) const { return key; }

    virtual u8 GetMyCD() const { return 0; }            // the M/E that the section shows; from 5 on it shows none
    virtual std::string shownMe() const { return ""; }  // the same for the section's name; "" where there is but one

    // --- controls, by delegation ---

    int GetNumDelegations() const { return delegations; }
    Lamp GetLamp(int key, int delegation) const;
    Cell ReadDisplay(int display, int delegation) const;
    Command command(int key, int delegation) const;  // what a press would send
    bool IsButtonPressed(int key) const;             // only keys of this panel count, not those of a satellite panel
    const Touch* pressOf(int key) const;             // of one that is: what it found then; null: it isn't pressed
    // The same for what is held together with the key that is touched now: on a satellite panel, if that is touched.
    bool isHeldWithTouch(int key) const;
    bool isFunctionHeld(int number) const;            // likewise, a key that is programmed to this row
    void flashAll(int key, Lamp speed = Slow) const;  // once, and all keys that are programmed to the same
    unsigned address(int control) const { return static_cast<unsigned>(GetGroupID() << 8 | control); }

    // --- for the router ---

    void touch(electronics::Kind control, int number, int value, const TDelegation* satellite = nullptr) override;
    TDelegation worksOn(int control) const override;
    Lamp GetLamp(int key, const TDelegation& object) const override;
    Cell ReadDisplay(int display, const TDelegation& object) const override;
    void draw() override;
    void drawNames() const override;

    bool OnShowState() override;

protected:
    // Satellite panels and macros name the object of a row's control as if the row showed its own M/E. This is that M/E.
    virtual u8 nameCD() const { return 0; }
    int find(const TDelegation& object, u8 me) const;

private:
    // A press keeps what it found until its release, whatever its key stands for by then: also when it was programmed
    // anew, or when the section is off.
    struct Held {
        Touch touch;
        TDelegation satellite;  // what the key of a satellite panel named
        const Row* row;
        Command sent;
        bool isDone;  // it was neither refused nor taken for something else
    };

    const Row* find(Rows rows, Place& place, int number) const;
    const Row* findKey(Rows rows, Place& place) const { return find(rows, place, programmed(place.number)); }
    std::vector<Held>::iterator findHeld(int key, const TDelegation* satellite);
    void press(const Touch& touch);  // with the macros that are attached to the key
    void act(electronics::Kind control, Touch touch, const TDelegation* satellite = nullptr);
    void release(int key, const TDelegation* satellite);
    Command heldBefore(std::vector<Held>::const_iterator key) const;  // empty: no source of its bus is
    Rows rowsOf(electronics::Kind control) const;
    std::string name(electronics::Kind kind, int number) const;  // what it is called now; "" while it has no work

    const int delegations;
    std::vector<Held> held;  // in the order of the presses
};

// The base of the sections that each row of the panel has. A row shows any M/E, and several rows may show the same one.
// The section's number holds the row in its high half and the kind of section in its low half.
class CMEControlAreaGroup : public CControlAreaGroup {
public:
    CMEControlAreaGroup(u8 newRow, electronics::Section kind, int newDelegations)
        : CControlAreaGroup(static_cast<u8>(newRow << 4 | kind), newDelegations), row(newRow)
    {
    }

    u8 GetMyCD() const override;
    std::string shownMe() const override;

    // --- of the M/E that it shows ---

    bool IsLayeredMode() const;  // in layered mode keyers 3 and 4 are the background
    bool HasKey3() const;
    bool HasKey4() const;

    const u8 row;

protected:
    u8 nameCD() const override { return row; }
};

// Both arrow keys of the matte section, held together, change what keys of several sections do. No label says so. One of
// the matte keys may have to be held as well.
enum EMagicButton { MAGIC_ARROWS, MAGIC_ARROWS_MATTE1, MAGIC_ARROWS_MATTE2 };
bool MagicButtonsPressed(EMagicButton which);

const char* nameOfMe(u8 me);     // on a key; "" for none
void CPAction();                 // tells the side panel that something was pressed here
void Beep(int milliseconds);     // is heard only if the operator likes beeps
bool mayDelegate(const Touch&);  // whether this touch may lead other sections: a satellite panel's only by a setting
