// The rule that all panels are wired by. A variant says how many numbers each section has, and hands out its wires.
#pragma once

#include "platform/electronics/wiring.h"

namespace electronics {

struct SectionSize {
    u8 id;
    int lamps, displays;
};

// Hands out the free wires of a variant: NO_WIRE, or input -1, when there is none left.
class Wirer {
public:
    virtual ~Wirer() = default;
    virtual u16 lamp(Address address, bool hasKey) = 0;
    virtual u16 display(Address address) = 0;
    virtual int input(Address key) = 0;
};

// Section after section: the keys with their lamps and the displays, then, as far as there is room, the lamps without
// a key.
void wireSections(Wiring& wiring, std::span<const SectionSize> sections, int dil, Wirer& wirer);

void wireVq70(Wiring& wiring, int dil);
void wirePlus(Wiring& wiring, int dil);
void wireBelvane(Wiring& wiring, int dil);

// Bits of `dil`. The first two are positions of the DIL switch. The third tells that the last board of a panel of
// model 30 is of the kind that model 31 has.
constexpr int JOYSTICK_SWITCH = 1 << 7, EXTENDED_AUX_SWITCH = 1 << 8, HAS_WIDE_BOARD = 1 << 16;

}  // namespace electronics
