// What keys, lamps and displays know of a panel section.
//
// The high byte of a control's address names its section, the low byte the control. The router hands a section what
// happens to its controls. After every change it lets all sections draw: each reads the model and the panel's memory,
// and gives lamps and displays what they must show now. Only differences go out, and no section knows what it has shown.

#pragma once

#include "com/core/objects.h"
#include "platform/electronics/front_panel.h"

enum Lamp : u8 { Dark, Lit, Slow, Fast, Glint };  // Slow and Fast blink, Glint is dark but for short flashes

using Cell = std::array<char, 4>;  // what a display shows

// The column of lamps beside a lever.
enum FaderLampDisplayMode { FADER_LAMPS_OFF, FADER_LAMPS_DOWN, FADER_LAMPS_UP };  // from which end it fills
struct LampColumn {
    int value = 0, minimum = 0, maximum = 0x7FFF;
    FaderLampDisplayMode mode = FADER_LAMPS_OFF;

    bool operator==(const LampColumn&) const = default;
};

// Registers itself for its addresses while it lives.
class CPanelSection : public CObject {
public:
    explicit CPanelSection(u8 newGroupId);
    ~CPanelSection() override;

    u8 GetGroupID() const { return groupId; }

    // The value is 1 for a press and 0 for a release, the steps of a digipot, or the place of a fader, 0 to 0x7FFF. A
    // satellite panel has delegations of its own, so it names the object that its control works on.
    virtual void touch(electronics::Kind control, int number, int value, const TDelegation* satellite = nullptr) = 0;

    // The object that a control works on now.
    virtual TDelegation worksOn(int control) const = 0;

    // The one road by which others lead the section: it works on this object from now on, and remembers that in
    // CControlpanelState. False: none of its controls can work on the object.
    virtual bool SetDelegation(const TDelegation& /*to*/) { return false; }

    // What a satellite panel's lamp or display shows for this object.
    virtual Lamp GetLamp(int key, const TDelegation& object) const = 0;
    virtual Cell ReadDisplay(int display, const TDelegation& object) const = 0;

    // Shows every lamp and display, through `panelLamps` and `panelDisplays`. A section that is off is dark and shows
    // dashes.
    virtual void draw() = 0;

    // Names its controls by what they do now.
    virtual void drawNames() const {}

private:
    const u8 groupId;
};
