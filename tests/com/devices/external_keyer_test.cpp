/*
 * Checks how an external keyer takes values and how it recalls a stored state. Messages go to one
 * keyer in the model, and its values are read back after each of them. The recall bypasses
 * messages and hands the keyer a changed copy of its own record, with modifiers that decide which
 * parts are taken over.
 */
#include "com/devices/external_keyer.h"
#include "tests/com/model/model_test.h"

namespace {

using ExternalKeyerTest = ModelTest;
using Key = CExternKey;
constexpr TCmdDestObj KEY{CD_PP, Key::FIRST_INSTANCE + 1};

TEST_F(ExternalKeyerTest, TakesWhatAUnitCan)
{
    // The cases run in this order on the same keyer, so a step starts from the value left before
    // it. Hue goes round from 32767 to -32768, and a background source of 38 steps to 80, over the
    // numbers between them.
    const struct {
        u8 kw;
        EArgClass argumentClass;
        std::vector<u8> data;
        Number after;
    } cases[] = {
        {Key::KeyMode, SET, {0x13}, 3},  // the high bits are its variant
        {Key::KeyMode, SET, {5}, 3},     // it has no patterns
        {Key::KeyMode, STEP, {1}, 1},         {Key::CoupledMode, STEP, {0xFF}, 0}, {Key::KeyPreview, STEP, {0xFF}, 2},
        {Key::Hue, SET, {0xFF, 0x7F}, 32767}, {Key::Hue, STEP, {1, 0}, -32768},    {Key::PortNumber, STEP, {0xFF}, 15},
        {Key::AuxBusKey, SET, {60}, 48},      {Key::BgdSource, SET, {38}, 38},     {Key::BgdSource, STEP, {1}, 80},
        {Key::BgdSource, SET, {79}, 80},
    };
    runModel([&] {
        auto& key = get<Key>(KEY);
        EXPECT_EQ(key.textValue(Key::ExtKeyerType), "None");
        EXPECT_EQ(key.value(Key::OptionFtbExtAutoOnly), 1);
        for (const auto& [kw, argumentClass, data, after] : cases) {
            send(KEY, kw, argumentClass, data);
            EXPECT_EQ(key.value(kw), after) << int{kw} << ", data " << testing::PrintToString(data);
        }
    });
}

TEST_F(ExternalKeyerTest, AMemoryMayLeaveTheCrosspointsAlone)
{
    constexpr unsigned WITHOUT_CROSSPOINTS = 2;
    runModel([&] {
        auto& key = get<Key>(KEY);
        // This is a copy, so changing it leaves the keyer alone until the recall.
        TExternKey stored = key.record<TExternKey>();
        stored.fillSource = stored.keySource = 5u;
        stored.coupledMode = stored.maskOn = 1;
        const auto recalled = [&](unsigned modifiers) {
            key.RecallExtra({reinterpret_cast<u8*>(&stored), sizeof stored}, modifiers);
            return std::vector<Number>{key.value(Key::FillSource), key.value(Key::KeySource),
                                       key.value(Key::CoupledMode), key.value(Key::MaskOn)};
        };
        // This recall has to come first: the full one below sets the sources to 5, and zeros could
        // no longer show that they were left alone. The coupled mode stays with the crosspoints,
        // the mask doesn't.
        EXPECT_EQ(recalled(WITHOUT_CROSSPOINTS), (std::vector<Number>{0, 0, 0, 1}));
        EXPECT_EQ(recalled(0), (std::vector<Number>{5, 5, 1, 1}));
    });
}

}  // namespace
