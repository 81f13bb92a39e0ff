// Inputs, buses and picture processing of the switcher: what their special keywords do with a message.

#include "com/core/text.h"
#include "com/model/async_detector.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/bus_correction.h"
#include "com/model/color_background.h"
#include "com/model/input.h"
#include "com/model/scaler_settings.h"
#include "com/model/special_bus.h"
#include "com/model/substitution.h"
#include "com/settings/parser.h"
#include "tests/com/model/model_test.h"

namespace {

using SwitcherTest = ModelTest;

// Sends messages to inputs, buses, colour generators, scalers, a substitution table and the fault
// detector, and compares the values, feedback marks, names or settings text that result. Each test
// builds its own model with runModel, but within a test the state carries over from step to step.
// A refused message is therefore recognised by the earlier value still being there, and the steps
// can't be reordered freely. Some tests write straight into an object's record to get past the
// rules for messages, and then let a check repair it.
constexpr TCmdDestObj BLACK{CD_INPUT, 0}, INPUT5{CD_INPUT, 5}, PATTERN{CD_INPUT, 0x99}, PPA{CD_INPUT, 0xA0},
    VIRTUAL3{CD_INPUT, 0xE3}, AUX2{CD_AUX_BUS, 2}, ME1_BUSES{CD_ME1, 2}, ME1_RGB{CD_ME1, 4}, SPECIAL{CD_ME2, 0x61},
    COLOR2{CD_COLOR_BACKGROUND, 2}, SCALER{CD_OUTPUT_SCALER, 3}, SCALER_SETS{CD_INPUT_SCALER, 0xE0},
    TABLE7{CD_SUBSTITUTION, 7}, DETECTOR{CD_MAINFRAME, 0x11};

// Numbers in the data come lowest byte first: {0xB8, 0x0B} is 3000 and ends at the limit 2047,
// {0x2C, 1} is 300 and ends at 200. At the end of a range some values stay, as ColGenPosition does
// at 2047, and others go round, as ColGen1Hue does from 2047 to -2048 and Source from 6 to 0.
// ColorSyncMask turns 9 into 7, which is a limit and not a bit mask, since 9 & 7 would be 1.
TEST_F(SwitcherTest, TakesWhatAValueMayBe)
{
    using Aux = CAuxCrosspoint;
    using Color = CColorBackground;
    using Input = CVideoInput;
    using Rgb = CRgbBusCorrection;
    using Scaler = CScaler;
    // Unlike ValueCase, the value is read back through the keyword that was sent. For values that
    // exist once per bus, the first data byte picks the bus and index says which one is read: {7,
    // 9, 0} puts 9 on bus 7, while {8, 9, 0} is read at index 6 and has to leave 0 there.
    const struct {
        TCmdDestObj object;
        u8 kw;
        EArgClass argumentClass;
        std::vector<u8> data;
        Number after;
        int index = 0;
    } cases[] = {
        {INPUT5, Input::CorrBrightness, SET, {0xB8, 0x0B}, 2047},
        {INPUT5, Input::CorrBrightness, STEP, {1, 0}, 2047},
        {BLACK, Input::CorrBrightness, SET, {5, 0}, 0},  // black stays black
        {BLACK, Input::RgbCorrRedOn, SET, {1}, 0},
        {BLACK, Input::RgbCorrRedGain, SET, {5, 0}, 5},
        {INPUT5, Input::KeyCoupled, SET, {0x70}, 0xF0},  // there is no such input
        {INPUT5, Input::KeyCoupled, SET, {6}, 6},
        {INPUT5, Input::RealInput, SET, {6}, 0},  // it is real itself
        {VIRTUAL3, Input::RealInput, SET, {6}, 6},
        {VIRTUAL3, Input::RealInput, SET, {0xE5}, 0},  // no other virtual one
        {INPUT5, Input::IdentXBarOutput, SET, {200, 0}, 200},
        {INPUT5, Input::IdentXBarOutput, SET, {0x2C, 1}, 200},
        {INPUT5, Input::EnvClipHi, SET, {0, 0}, 1792},
        {INPUT5, Input::PatternNumber, SET, {3}, 0},
        {PATTERN, Input::PatternNumber, SET, {11}, 11},
        {PATTERN, Input::PatternNumber, SET, {12}, 11},
        {PATTERN, Input::PatternNumber, STEP, {1}, 11},

        {AUX2, Aux::PermanentInput, SET, {7, 0, 0, 0}, 0xFFFFFFFF},  // only the mainframe says so
        {AUX2, Aux::PermanentInput, AC_ANSWER, {7, 0, 0, 0}, 7},
        {AUX2, Aux::PermanentInput, AC_ANSWER, {0x70, 0, 0, 0}, 0xFFFFFFFF},
        {AUX2, Aux::CoupledTo, SET, {CD_ME1, 0x21, 3, 15}, 0x0F032101},
        {AUX2, Aux::CoupledTo, SET, {CD_ME1, 0x21, 3, 16}, 0x0F032101},
        {AUX2, Aux::CoupledTo, SET, {CD_ME1, 0x21, 1, 0}, 0x0F032101},
        {AUX2, Aux::CoupledTo, SET, {CD_PP, 3, 1, 0}, 0x0F032101},          // it has no mask bus
        {AUX2, Aux::CoupledTo, SET, {CD_AUX_BUS, 2, 1, 0}, 0x0F032101},     // itself
        {AUX2, Aux::CoupledTo, SET, {CD_AUX_BUS, 0x91, 1, 0}, 0x0F032101},  // of a router
        {AUX2, Aux::CoupledTo, SET, {CD_AUX_BUS, 3, 1}, 0x0F032101},
        {AUX2, Aux::CoupledTo, SET, {0, 0, 0, 0}, 0},
        {SPECIAL, CSpecBus::Input, SET, {0xFF, 1, 1, 1}, 0},
        {SPECIAL, CSpecBus::Input, STEP, {0xFF, 0, 0, 0}, 0xF2},  // round to the last plain one

        {ME1_BUSES, CorrContrast, SET, {7, 9, 0}, 9, 7},
        {ME1_BUSES, CorrContrast, SET, {8, 9, 0}, 0, 6},
        {ME1_BUSES, CorrContrast, AC_INCREMENT_INTP, {7, 1, 0}, 10, 7},  // at once
        {ME1_RGB, Rgb::RedBlack, SET, {3, 5, 0}, 5, 3},
        {ME1_RGB, Rgb::RedLift, SET, {3, 6, 0}, 6, 3},
        {ME1_RGB, Rgb::RedBlack, STEP, {3, 1, 0}, 7, 3},  // they are one value
        {ME1_RGB, Rgb::ColorSyncMask, SET, {2, 9}, 7, 2},

        {COLOR2, Color::ColGen1Hue, SET, {0xFF, 0x7F}, 2047},
        {COLOR2, Color::ColGen1Hue, STEP, {1, 0}, -2048},
        {COLOR2, Color::ColGenPosition, SET, {0xFF, 0x7F}, 2047},
        {COLOR2, Color::ColGenPosition, STEP, {1, 0}, 2047},
        {COLOR2, Color::Source, SET, {7}, 2},
        {COLOR2, Color::Source, SET, {6}, 6},
        {COLOR2, Color::Source, STEP, {1}, 0},

        {SCALER, Scaler::InputVideoStandard, SET, {2, 1}, 258},
        {SCALER, Scaler::InputVideoStandard, SET, {3, 1}, 258},
        {SCALER, Scaler::HRefOffset, SET, {0xFF, 0x0F}, 4095},
        {SCALER, Scaler::HRefOffset, STEP, {1, 0}, -2048},
        {SCALER, Scaler::ColorBGNDLimit, SET, {1, 0}, 4095},  // is the application's
        {SCALER, Scaler::DefaultSetting, AC_EVENT, {5, 0}, 5},
    };
    runModel([&] {
        // The rows build on each other. KeyCoupled 0x70 must leave 0xF0 before 6 is taken, and the
        // refused couplings of AUX2 are seen only because an earlier row stored 0x0F032101. Put a
        // new row where the value before it is known.
        for (const auto& one : cases) {
            send(one.object, one.kw, one.argumentClass, one.data);
            const auto& object = get<CVideoObject>(one.object);
            // An object may have no row for a keyword, and then there is nothing to read: such a
            // case has to expect 0.
            const Keyword* const row = object.row(one.kw);
            EXPECT_EQ(row != nullptr ? object.value(one.kw, one.index) : 0, one.after)
                << object.GetName() << ", keyword " << int{one.kw} << ", data " << testing::PrintToString(one.data);
        }
    });
}

// A reset for one bus restores the correction of one colour but leaves its on and uncalibrated
// flags alone, and marks just the keywords it restored. The number 255 in place of a bus reaches
// several buses at once and switches the colour off as well.
TEST_F(SwitcherTest, AResetTellsWhatItPutBack)
{
    runModel([&] {
        auto& buses = get<CRgbBusCorrection>(ME1_RGB);
        // With every byte at 1 a two-byte number reads 0x101 and a flag reads 1, so an untouched
        // field can be told from one that was reset.
        for (TRgbCorrection& bus : buses.record<TRgbBusCorrection>().buses)
            std::ranges::fill(std::span(reinterpret_cast<u8*>(&bus), sizeof bus), u8{1});
        // This refers to the live record, so the expectations below see each reset without
        // fetching it again.
        const auto& bus = buses.record<TRgbBusCorrection>().buses;
        const auto reset = [&](u8 kw, std::vector<u8> data) {
            // Without this the marks of the previous reset would show up in the next result.
            buses.feedbackBits.ResetAllBits();
            send(ME1_RGB, kw, SET, data);
            return marked(ME1_RGB);
        };
        // Bus 8 does not exist and an empty message names no bus, so neither may mark anything.
        EXPECT_EQ(reset(CRgbBusCorrection::GreenReset, {8}), std::set<int>());
        EXPECT_EQ(reset(CRgbBusCorrection::GreenReset, {}), std::set<int>());
        EXPECT_EQ(reset(CRgbBusCorrection::GreenReset, {5}), (std::set<int>{12, 13, 14, 15, 16}));
        // Only green of bus 5 went back to 1023. The same colour of bus 4 and the red value of bus
        // 5 still hold the filling.
        EXPECT_EQ(bus[5].white[1], 1023);
        EXPECT_EQ(bus[4].white[1], 0x101);
        EXPECT_EQ(bus[5].white[0], 0x101);
        EXPECT_EQ(bus[5].uncalibrated[1] + bus[5].isOn[1], 2);
        EXPECT_EQ(reset(CRgbBusCorrection::BlueReset, {3}).count(CRgbBusCorrection::BlueOn), 0u);
        EXPECT_EQ(bus[3].isOn[2], 1);
        // Keyword 18 is now among the marks, in line with the blue flags of buses 3 and 7 dropping
        // to 0, while the flags of the other colours remain 1.
        EXPECT_EQ(reset(CRgbBusCorrection::BlueReset, {255}), (std::set<int>{18, 20, 21, 22, 23, 24}));
        EXPECT_EQ(bus[3].isOn[2] + bus[7].isOn[2], 0);
        EXPECT_EQ(bus[3].isOn[0] + bus[7].isOn[1], 2);

        // The marks are cleared once for three messages, so the set below gathers what the two
        // settings and the reset marked together.
        get<CVideoObject>(INPUT5).feedbackBits.ResetAllBits();
        send(INPUT5, CVideoInput::Uncalibrate, SET, {1});
        send(INPUT5, CVideoInput::CorrBalance, SET, {1});
        send(INPUT5, CVideoInput::CorrReset, AC_ANSWER, {});
        EXPECT_EQ(marked(INPUT5), (std::set<int>{1, 2, 3, 4, 5, 16}));
        // The reset takes back the correction, not the Uncalibrate flag that was set before it.
        EXPECT_EQ(get<CVideoInput>(INPUT5).value(CVideoInput::Uncalibrate), 1);
    });
}

// What is kept is repaired by the same rules, and some of it never lasts.
TEST_F(SwitcherTest, ACheckKeepsWhatIsSound)
{
    runModel([&] {
        // Puts a number into the field directly, where send would have refused or limited it, and
        // returns both the verdict of the check and the value it left.
        const auto stored = [](TCmdDestObj address, u8 kw, Number number) {
            auto& object = get<CVideoObject>(address);
            object.store(object.row(kw)->field, 0, number);
            const unsigned result = check(address, kw);
            return std::pair(result, object.value(kw));
        };
        using Result = std::pair<unsigned, Number>;
        EXPECT_EQ(stored(INPUT5, CVideoInput::CorrContrast, 9), Result(CHK_OK, 9));
        EXPECT_EQ(stored(PPA, CVideoInput::CorrContrast, 9), Result(CHK_INIT_OK, 0));
        // Surplus bits are dropped without complaint: 6 becomes 2 here, and 0xFF becomes 3 for the
        // buses further down, both with CHK_OK.
        EXPECT_EQ(stored(INPUT5, CVideoInput::RgbCorrRedUncalibrate, 6), Result(CHK_OK, 2));
        // A reference to an input that can't be used is replaced and reported: 0x70 gives way to
        // 0xF0 and CHK_NOK, just as a message with 0x70 is refused.
        EXPECT_EQ(stored(INPUT5, CVideoInput::EnvKeyCoupled, 0x70), Result(CHK_NOK, 0xF0));
        EXPECT_EQ(stored(INPUT5, CVideoInput::RealInput, 4), Result(CHK_NOK, 0));
        EXPECT_EQ(stored(VIRTUAL3, CVideoInput::RealInput, 0xE5), Result(CHK_NOK, 0));
        EXPECT_EQ(stored(VIRTUAL3, CVideoInput::RealInput, 4), Result(CHK_OK, 4));
        EXPECT_EQ(stored(ME1_BUSES, CorrUncalibrate, 0xFF), Result(CHK_OK, 3));
        EXPECT_EQ(stored(COLOR2, CColorBackground::Source, 9), Result(CHK_UNSUPPORTED, 2));
        // The damage decides how much is lost. In 0x10032101 only the top byte, 16, is beyond its
        // limit of 15, so that byte alone becomes 0. In 0x00019110 the bus 0x91 can't be followed,
        // so the whole coupling goes.
        EXPECT_EQ(stored(AUX2, CAuxCrosspoint::CoupledTo, 0x10032101), Result(CHK_NOK, 0x00032101));
        EXPECT_EQ(stored(AUX2, CAuxCrosspoint::CoupledTo, 0x00019110), Result(CHK_NOK, 0));

        // With andInit the check puts the start value 768 in place, which gives the recall below
        // something to change.
        check(COLOR2, CColorBackground::ColGen2Hue, true);
        EXPECT_EQ(get<CVideoObject>(COLOR2).value(CColorBackground::ColGen2Hue), 768);
        // A memory full of zeros sets the hue to 0, so the recall did take effect, yet it must not
        // pull the limiter down from 4095.
        std::array<u8, sizeof(TColorBackground)> memory{};
        get<CVideoObject>(COLOR2).RecallExtra(memory);
        EXPECT_EQ(get<CVideoObject>(COLOR2).value(CColorBackground::ColGen2Hue), 0);
        EXPECT_EQ(get<CVideoObject>(COLOR2).value(CColorBackground::ColGenLimit), 4095);  // the limiter stays
    });
}

// Names arrive with their length in the first byte. A name given by VideoIdent or LongVideoIdent
// goes before the one from the environment, and a missing long name is replaced by the short one.
TEST_F(SwitcherTest, AnInputHasTheNameThatTheOperatorGave)
{
    runModel([&] {
        const CVideoInput& input = get<CVideoInput>(INPUT5);
        // Joins short, long and current name, so that each step also shows which of them it must
        // leave alone.
        const auto names = [&] {
            return std::string(input.GetIdent()) + '|' + std::string(input.GetLongIdent()) + '|' +
                   std::string(input.GetCurrentIdent());
        };
        send(INPUT5, CVideoInput::EnvLongVideoIdent, SET, {0});
        EXPECT_EQ(names(), "IN05|IN05|IN05");
        send(INPUT5, CVideoInput::EnvLongVideoIdent, SET, {6, 'S', 't', 'u', 'd', 'i', 'o'});
        EXPECT_EQ(names(), "IN05|Studio|Studio");
        // The short name is cut to four characters, and the unprintable 7 turns into an
        // underscore: five characters become \"Cam_\". It also hides the long environment name
        // \"Studio\".
        send(INPUT5, CVideoInput::VideoIdent, SET, {5, 'C', 'a', 'm', 7, '5'});
        EXPECT_EQ(names(), "Cam_|Cam_|Cam_");
        send(INPUT5, CVideoInput::LongVideoIdent, SET, {3, 'T', 'o', 'm'});
        EXPECT_EQ(names(), "Cam_|Tom|Tom");
        // This switches the current name from the long to the short one, while both names stay as
        // they were.
        send(INPUT5, CVideoInput::IdentXBarActive, SET, {1});
        EXPECT_EQ(names(), "Cam_|Tom|Cam_");
        // Two spaces don't count as a name. Once VideoIdent is empty too, nothing is left to show
        // but a question mark, until the check with andInit brings \"IN05\" back.
        send(INPUT5, CVideoInput::EnvShortVideoIdent, SET, {2, ' ', ' '});
        send(INPUT5, CVideoInput::VideoIdent, SET, {0});
        EXPECT_EQ(input.GetIdent(), "?");
        EXPECT_EQ(check(INPUT5, CVideoInput::EnvShortVideoIdent, true), CHK_INIT_OK);
        EXPECT_EQ(input.GetIdent(), "IN05");

        std::set<int> places;
        CDataBase::GetInstance()->forEach<CVideoInput>([&](CVideoInput& one) {
            const u8 place = GetInputIndexForTAppset(one.GetCmdDestObj().co);
            // No two inputs may share a place, except at 178, where several may end up.
            EXPECT_TRUE(places.insert(place).second || place == 178) << one.GetName();
        });
        // With 179 different places and 178 as the highest, the places from 0 to 178 are all in
        // use without a gap.
        EXPECT_EQ(places.size(), 179u);
        EXPECT_EQ(*places.rbegin(), 178);
    });
}

// The low half of the first byte says how many bytes follow. 0x2A announces ten, which together
// with itself fills the eleven bytes of the record.
TEST_F(SwitcherTest, ACommandOfAnInputIsWholeOrNone)
{
    runModel([&] {
        const auto& command = get<CVideoInput>(INPUT5).record<TVideoInputEnvironment>().command;
        // Returns the whole stored command, so a refused message shows as the previous content.
        const auto sent = [&](std::vector<u8> data) {
            send(INPUT5, CVideoInput::TriggerCommand, SET, data);
            return std::vector<u8>(std::begin(command), std::end(command));
        };
        const std::vector<u8> longest{0x2A, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9}, none(11);
        EXPECT_EQ(sent(longest), longest);
        EXPECT_EQ(sent({0x2B, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10}), longest);  // too long
        EXPECT_EQ(sent({0x24, 0, 1}), longest);                              // cut short
        // 0x23 announces three bytes: 9, 8 and 7 are kept, the extra 6 is ignored, and the rest of
        // the longer command before it is cleared to 0.
        EXPECT_EQ(sent({0x23, 9, 8, 7, 6}), (std::vector<u8>{0x23, 9, 8, 7, 0, 0, 0, 0, 0, 0, 0}));
        // A first byte that announces fifteen bytes can't come in by a message, so it is written
        // directly for the check to find.
        get<CVideoInput>(INPUT5).record<TVideoInputEnvironment>().command[0] = 0x3F;
        EXPECT_EQ(check(INPUT5, CVideoInput::TriggerCommand), CHK_NOK);
        EXPECT_EQ(sent({}), none);
    });
}

TEST_F(SwitcherTest, AnAuxBusShowsOneSourceOrSeveral)
{
    runModel([&] {
        auto& bus = get<CAuxCrosspoint>(AUX2);
        // Sends the data and lists the input numbers that the bus shows afterwards.
        const auto shown = [&](u8 kw, std::vector<u8> data) {
            send(AUX2, kw, SET, data);
            std::vector<int> sources;
            for (const TVideoInputNumber source : bus.sources())
                sources.push_back(source.input);
            return sources;
        };
        using Sources = std::vector<int>;
        // The first byte counts the sources and each source takes four bytes, so two sources need
        // nine bytes. A count of 3 with the same nine bytes falls short of the thirteen needed,
        // and nothing is changed.
        EXPECT_EQ(shown(CAuxCrosspoint::SetExtAux, {2, 5, 0, 0, 0, 0xFF, 1, 1, 2}), (Sources{5, 0xFF}));
        EXPECT_EQ(shown(CAuxCrosspoint::SetExtAux, {3, 6, 0, 0, 0, 7, 0, 0, 0}), (Sources{5, 0xFF}));  // one is missing
        EXPECT_EQ(shown(CAuxCrosspoint::SetExtAux, {8}), (Sources{5, 0xFF}));
        EXPECT_EQ(shown(CAuxCrosspoint::SetAux, {9, 0, 0, 0}), Sources{9});
        EXPECT_EQ(shown(CAuxCrosspoint::SetExtAux, {0}), Sources());
        // A count far too high must not make sources() run past the record: it gives seven at
        // most. The check then goes back to a single source, the 9 that SetAux had stored, as the
        // last line of this test confirms.
        bus.record<TAuxCrosspoint>().extNum = 200;
        EXPECT_EQ(bus.sources().size(), 7u);
        check(AUX2, CAuxCrosspoint::SetExtAux);
        EXPECT_EQ(bus.sources().size(), 1u);

        // Whoever feeds an effect can't follow another bus.
        send(AUX2, CAuxCrosspoint::CoupledTo, SET, {CD_ME1, 1, 2, 0});
        // The first pass shows that the check by itself leaves the coupling in place. It is
        // cleared only after AuxBusRange has tied the bus to a DVE.
        bus.CheckStateData('O');
        EXPECT_NE(bus.value(CAuxCrosspoint::CoupledTo), 0);
        send(AUX2, CAuxCrosspoint::AuxBusRange, SET, {CD_DVE, 16, 1});
        bus.CheckStateData('O');
        EXPECT_EQ(bus.value(CAuxCrosspoint::CoupledTo), 0);

        // A memory of the first panels has nothing to say about today's values.
        send(AUX2, CAuxCrosspoint::CorrContrast, SET, {9, 0});
        std::array<u8, 8> old{1, 2, 3, 4, 5, 6, 7, 8};
        // All eight bytes are accepted as read, but the contrast goes to 0 and not to a value from
        // the old bytes, and the source on the bus is not replaced.
        EXPECT_EQ(bus.RecallExtra(old), 8);
        EXPECT_EQ(bus.value(CAuxCrosspoint::CorrContrast), 0);
        EXPECT_EQ(bus.sources()[0].input, 9);
    });
}

TEST_F(SwitcherTest, ATableSubstitutesInputs)
{
    runModel([&] {
        // Sends the source and its substitute, four bytes each, and returns the table as it would
        // stand in the settings file.
        const auto substitute = [](u8 source, std::vector<u8> by) {
            std::vector<u8> data{source, 0, 0, 0};
            data.insert(data.end(), by.begin(), by.end());
            send(TABLE7, CSrcSubstTable::SrcSubst, AC_ANSWER, data);
            return section(TABLE7);
        };
        const std::string name = "TableName = \"SUBSTAB7\"\r\n";
        const auto line = [](int number, const std::string& source, const std::string& by) {
            return "Subst" + std::to_string(number) + " = \"0x" + source + " 0x00 0x00 0x00 0x" + by +
                   " 0x00 0x00 0x00\"\r\n";
        };
        get<CSrcSubstTable>(TABLE7).prepareSettings(get<CVideoObject>(TABLE7).record(State::application));
        EXPECT_EQ(substitute(5, {7, 0, 0, 0}), name + line(1, "05", "07"));
        EXPECT_EQ(substitute(6, {8, 0, 0, 0}), name + line(1, "05", "07") + line(2, "06", "08"));
        EXPECT_EQ(substitute(5, {9, 0, 0, 0}), name + line(1, "05", "09") + line(2, "06", "08"));
        EXPECT_EQ(substitute(0x70, {9, 0, 0, 0}), name + line(1, "05", "09") + line(2, "06", "08"));  // no input
        EXPECT_EQ(substitute(5, {0x70, 0, 0, 0}), name + line(1, "05", "09") + line(2, "06", "08"));
        // Four bytes of 0xFF remove the entry of the source. The second line keeps its number
        // instead of moving up, and the next new source, 10, fills the free first line.
        EXPECT_EQ(substitute(5, {0xFF, 0xFF, 0xFF, 0xFF}), name + line(2, "06", "08"));
        EXPECT_EQ(substitute(10, {11, 0, 0, 0}), name + line(1, "0a", "0b") + line(2, "06", "08"));
        // An input that stands for itself needs no entry, so this removes it as well.
        EXPECT_EQ(substitute(6, {6, 0, 0, 0}), name + line(1, "0a", "0b"));
        // The search counts from 0 and the file from 1: the source in line Subst1 is found at 0.
        EXPECT_EQ(get<CSrcSubstTable>(TABLE7).FindSourceInTab(10), 0);
        EXPECT_EQ(get<CSrcSubstTable>(TABLE7).FindSourceInTab(6), CSrcSubstTable::NONE);
    });
}

// Follows the settings from the record to text and back through the parser, and then has the check
// repair spoilt ones.
TEST_F(SwitcherTest, ScalersKeepTheirSettingsInTheApplicationsFile)
{
    runModel([&] {
        EXPECT_EQ(section(SCALER), "AppSettings = 0,0,0\r\n");
        get<CVideoObject>(SCALER).feedbackBits.ResetAllBits();
        send(SCALER, CScaler::AspectRatioConversion, SET, {1});
        // One new aspect ratio marks nine keywords, so displays of the values that depend on it
        // are renewed too.
        EXPECT_EQ(marked(SCALER), (std::set<int>{12, 13, 14, 15, 16, 23, 24, 25, 26}));

        auto& sets = get<CScalerSettings>(SCALER_SETS);
        const std::string zeros = "0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0,0";
        const auto line = [&](const std::string& number, const std::string& first, const std::string& comment) {
            return "Set" + number + " = " + first + ',' + zeros + ",4095,0,0,0,0,0,0,0,0,0,0\r\nComment" + number +
                   " = \"" + comment + "\"\r\n";
        };
        EXPECT_TRUE(section(SCALER_SETS).starts_with(line("01", "258", "")));
        TScalerSettings& stored = sets.record<TScalerSettings>();
        // Sets count from 0 in the record and from 01 in the file, so index 8 appears as Set09 and
        // Comment09.
        stored.sets[8].application.inputVideoStandard = 12;
        // The comment is cut to 31 characters, and its double quotes become single ones because
        // the file puts the text itself between double quotes.
        storeText(stored.comments[8], "The \"old\" camera in the big studio");
        const std::string text = section(SCALER_SETS);
        EXPECT_NE(text.find(line("09", "12", "The 'old' camera in the big stu")), text.npos) << text;

        // The file's own reader finds the set again by its two digits.
        struct Reader : CParser {
            TextSection section;
            TextSection DetectSectionKey(std::string_view) override { return section; }
        } reader;
        // A separate buffer, so the values found in it can come only from the parsed lines and not
        // from the sets written above.
        std::array<u8, sizeof(TScalerSettings)> read{};
        reader.section = {sets.applicationLines("appli.ini"), read};
        reader.ParseLine("[INSCALER_SETS]");
        // A line may stop early: the fourth of its numbers, 6, ends up in the aspect ratio of the
        // ninth set.
        reader.ParseLine("Set09 = 12,1,1,6");
        reader.ParseLine("Comment32 = \"last\"");
        const auto& loaded = reinterpret_cast<const TScalerSettings&>(read);
        EXPECT_EQ(loaded.sets[8].operational.aspectRatioConversion, 6);
        // The first byte of a stored comment is its length, 4 for \"last\".
        EXPECT_EQ(loaded.comments[31][0], 4);

        // Both faults are put in directly. The zoom goes back to 0 and the length of 40 to the
        // limit of 31, while the sound ninth set must survive the check.
        stored.sets[3].operational.zoom = -1;
        stored.comments[3][0] = 40;
        check(SCALER_SETS, CScalerSettings::CheckAndInit);
        EXPECT_EQ(stored.sets[3].operational.zoom, 0);
        EXPECT_EQ(stored.comments[3][0], 31);
        EXPECT_EQ(stored.sets[8].application.inputVideoStandard, 12);
    });
}

// A fault is shown by a pair of a level and a source number. Bus 18 shows how the state chooses
// it: ASYNC lights {1, 5}, ASYNC_MASK lights {4, 77}. Buses 6, 58 and 114 have no lamp for the
// state sent, but still have a name.
TEST_F(SwitcherTest, EachFaultyBusHasItsLamp)
{
    using Lamps = std::set<std::pair<int, int>>;
    constexpr u8 ASYNC = 1, NO_SIGNAL = 2, ASYNC_MASK = 5;
    const struct {
        int bus;
        u8 state;
        Lamps lamps;
        std::string name;
    } cases[] = {
        {0, ASYNC, {{0, 1}}, "PP-BgdA"},
        {15, NO_SIGNAL, {{1, 3}}, "ME1-Fill1"},
        {6, ASYNC_MASK, {}, "PP-Key3"},  // program/preset has no mask bus
        {18, ASYNC_MASK, {{4, 77}}, "ME1-Key3"},
        {18, ASYNC, {{1, 5}}, "ME1-Key3"},
        {47, ASYNC, {{4, 87}}, "ME3-Spc2"},
        {58, ASYNC, {}, "(MEh-Spc1)"},
        {60, ASYNC, {{4, 16}}, "AUX-Aux1"},
        {110, ASYNC, {{4, 66}}, "AUX-MontProc2"},
        {114, ASYNC, {}, "PP-OnAirKey4"},
        {115, ASYNC, {{0, 98}}, "PP-OnAirExtKey1"},
        {145, ASYNC, {{4, 100}}, "MEh-OnAirExtKey3"},
    };
    runModel([&] {
        const auto& detector = get<CAsyncDetector>(DETECTOR);
        for (const auto& one : cases) {
            // The first byte is a count and the state of bus n stands at n + 1. The other states
            // are 0, so each message also puts out the lamp of the case before.
            std::vector<u8> data(CAsyncDetector::BUSES + 1);
            data[0] = 200;
            data[one.bus + 1] = one.state;
            send(DETECTOR, CAsyncDetector::AsyncInfo, AC_ANSWER, data);
            Lamps lamps;
            // Goes through the whole range, so a lamp lit in the wrong place fails the case as
            // well as a missing one.
            for (int me = 0; me < 6; ++me)
                for (int source = 0; source < 256; ++source)
                    if (detector.isFaulty(me, source))
                        lamps.insert({me, source});
            EXPECT_EQ(lamps, one.lamps) << one.name;
            EXPECT_EQ(CAsyncDetector::nameOf(one.bus), one.name);
        }
        send(DETECTOR, CAsyncDetector::AsyncInfo, AC_ANSWER, {3, 1, 1});  // the third one didn't arrive
        // Bus 1 has its new state, and bus 145 still has the one from the last case: a message
        // that is too short changes only the buses it covers.
        EXPECT_EQ(detector.GetBusState()[1] + detector.GetBusState()[145], 2);
        // The detector takes its states from answers alone, so a step must leave bus 0 at 1.
        send(DETECTOR, CAsyncDetector::AsyncInfo, STEP, {1, 0});
        EXPECT_EQ(detector.GetBusState()[0], 1);
    });
}

}  // namespace
