/*
 * Checks the tables that wiring() gives for a model and a switch setting: that no lamp, display or
 * input is connected twice, that keys have their lamps and sources their keys, and that the
 * displays of one row share no controller with another. lampWire() reduces a lamp's entry to a
 * number that can be compared within a panel, and words() gives the bound for that number. The
 * first two tests walk panelModels(); the last takes models 30 and 31.
 */
#include "platform/electronics/wiring.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <set>

using namespace electronics;

namespace {

constexpr int SWITCHES[] = {0x000, 0x080, 0x100, 0x180};

// Word and bit, whatever the entry says besides.
int lampWire(const Wiring& panel, Address lamp)
{
    // The top four bits are the bit within a 16-bit word: word 3 and an entry starting with 0x5
    // give 3 * 16 + 5 = 53. The default case keeps the whole entry.
    const u16 wire = panel.lamps[lamp];
    switch (panel.panel.variant) {
    case Variant::vq70:
        return vq70LampWord(lamp, wire) * 16 + (wire >> 12);
    case Variant::plus:
        return plusLampWord(wire) * 16 + (wire >> 12);
    default:
        return wire;
    }
}

// Times 16 this bounds lampWire(): 120 words allow 0 to 1919.
int words(const PanelModel& panel) { return panel.variant == Variant::vq70 ? 120 : panel.model == 28 ? 128 : 192; }

}  // namespace

TEST(Wiring, NoWireIsUsedTwice)
{
    for (const PanelModel& each : panelModels())
        for (const int dil : SWITCHES) {
            SCOPED_TRACE(testing::Message() << "model " << each.model << ", switch 0x" << std::hex << dil);
            const Wiring& panel = wiring(each.model, dil);
            std::set<int> lamps;
            for (const Address lamp : panel.lamps.fitted()) {
                const int wire = lampWire(panel, lamp);
                EXPECT_TRUE(lamps.insert(wire).second) << std::hex << lamp;
                if (panel.panel.variant == Variant::belvane) {
                    EXPECT_GE(panel.colours->at(wire >> 8)[0], 0) << std::hex << lamp;
                    EXPECT_LT(wire & 0xFF, 32);
                } else {
                    EXPECT_TRUE(0 <= wire && wire < words(panel.panel) * 16) << std::hex << lamp;
                }
            }
            // The strips share the set with the lamps, so a strip can't take a lamp's wire either.
            for (const auto& strip : panel.onAirStrips)
                for (const u16 wire : strip)
                    EXPECT_TRUE(wire == NO_WIRE || lamps.insert(plusLampWord(wire) * 16 + (wire >> 12)).second);

            std::set<int> displays;
            for (const Address display : panel.displays.fitted())
                EXPECT_TRUE(displays.insert(panel.displays[display]).second) << std::hex << display;
            for (const auto* inputs : {&panel.keys, &panel.digipots, &panel.faders}) {
                // A new set for each table, so a key and a fader may have the same address.
                std::set<Address> seen;
                for (const Address address : *inputs)
                    EXPECT_TRUE(address == NO_CONTROL || seen.insert(address).second) << std::hex << address;
            }
        }
}

// A key without a lamp, or a source without its key, would be a panel that nobody can work.
TEST(Wiring, EveryPanelHasItsKeysAndNames)
{
    for (const PanelModel& each : panelModels()) {
        SCOPED_TRACE(testing::Message() << "model " << each.model);
        const Wiring& panel = wiring(each.model, 0x180);
        std::set<Address> keys(panel.keys.begin(), panel.keys.end());
        keys.erase(NO_CONTROL);
        for (const Address key : keys)
            EXPECT_NE(panel.lamps[key], NO_WIRE) << std::hex << key;
        // The sources fill the upper end of 32 places: with 24 of them, 8 to 31 need a key and 0
        // to 7 must have none.
        for (const int bus : {0x0000, 0x0040, 0x0080})
            for (int source = 0; source < 32; source++)
                EXPECT_EQ(keys.contains(Address(bus + source)), source >= 32 - panel.panel.sources) << bus + source;
        EXPECT_EQ(panel.displays[0x001F] != NO_WIRE, each.has.names);
        EXPECT_NE(panel.displays[0x0300], NO_WIRE);
        EXPECT_NE(std::ranges::find(panel.faders, 0x0100), panel.faders.end());
    }
}

// Names of a row are inverted and coloured together, so they share displays with no other row.
TEST(Wiring, NamesLieOnDisplaysOfTheirRow)
{
    for (const int model : {30, 31}) {
        const Wiring& panel = wiring(model, 0);
        std::map<int, int> rowOf;
        for (const Address display : panel.displays.fitted())
            if (const int wire = panel.displays[display], controller = wire >> 8; controller % 16 >= 8) {
                EXPECT_EQ(display & 0x0F00, 0) << std::hex << display;
                // The first display on a controller sets its row, since try_emplace() leaves an
                // existing entry alone: after 0x1003, a display 0x2003 on the same controller
                // fails.
                EXPECT_EQ(rowOf.try_emplace(controller, display >> 12).first->second, display >> 12);
            }
        // Without any such controller the loop would have checked nothing.
        EXPECT_FALSE(rowOf.empty());
    }
}
