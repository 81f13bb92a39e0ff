// Tally: what is on air. The mainframe works it out for each source, bus and output of the switcher, in three colours,
// and drives the studio's tally boxes. "TallyOverAll" stands for the whole switcher, "Tally1" to "Tally4" for the
// systems of boxes. The panel's on-air lamps follow the first one.

#pragma once

#include "com/messages/video_object.h"
#include "com/settings/application_record.h"

struct TTallyEnvironment {
    static constexpr State state = State::environment;
    Stored<u32> controllerBoxes[9], tributaryBoxes[9];  // three red, three green, three yellow
    u8 controllerPort, tributaryPort, reserved[6];
};
static_assert(sizeof(TTallyEnvironment) == 80);

// The numbers of the tally bits. Each M/E has a block of them.
enum TallyBit : int {
    TALLY_AUX_48 = 0x7F,
    TALLY_AUX = 0x80,            // and the number of the aux bus, up to 47
    TALLY_EXTERNAL_KEYS = 0x48,  // three for each keyer: fill, key, and one between
    TALLY_RECORDER = 0xB8,       // the first of its six channels
    TALLY_BITS = 512,
    // In the block of an M/E:
    TALLY_OUTPUT_A = 0,
    TALLY_OUTPUT_B,
    TALLY_PROGRAM = 4,
    TALLY_PRESET,
    TALLY_KEYERS,              // four
    TALLY_KEYER_BUSES = 0x0A,  // fill and key of each
    TALLY_UTILITY = 0x1A,      // two buses
};
constexpr int tallyBlockOf(int me) { return me == CD_HALF_ME ? 0x1E0 : 0xC0 + 0x40 * me; }

class CTally : public CVideoObject {
public:
    static constexpr TCmdDestObj OVERALL{CD_TALLY, 0};
    // clang-format off
    enum Kw : u8 {
        TallyOut = 2, ControllerPort = 4, TallyBoxes = 5, TallyInBitmap = 6, TallyInIndex = 7, TributaryPort = 8,
        SimulatedTallyBoxes = 9,
    };
    // clang-format on
    enum Colour : u8 { RED, GREEN, YELLOW, COLOURS };
    struct TBits {
        static constexpr State state = State::own;
        u8 bits[COLOURS][TALLY_BITS / 8];
    };
    CTally();

    bool isOn(Colour colour, int bit) const
    {
        return bit >= 0 && bit < TALLY_BITS && (live.bits[colour][bit / 8] >> bit % 8 & 1) != 0;
    }
    std::span<const u8> bits(Colour colour) const { return live.bits[colour]; }
    bool isOnAir(int bit) const { return isOn(RED, bit) || isOn(GREEN, bit); }
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    int settingsIndex() const override { return address.co; }
    void drive(const CVideoObjectMsg& msg) override;
    void takeTally(CVideoObjectMsg& msg, const Keyword&);
    void answerTally(CVideoObjectMsg& msg, const Keyword&);
    void answerIndexes(CVideoObjectMsg& msg, const Keyword&);
    void setIndex(CVideoObjectMsg& msg, const Keyword&);

    TBits live{};
    bool isNew[COLOURS] = {};  // since they were shown last
};
