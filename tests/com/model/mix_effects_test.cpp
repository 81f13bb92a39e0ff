// Keyers, masks, wipes and settings of an M/E: what their special keywords do with a message, on every mainframe.

#include "com/core/phases.h"
#include "com/messages/warning_dialog.h"
#include "com/model/keyer.h"
#include "com/model/mask_bus.h"
#include "com/model/mask_store.h"
#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "panel/state/panel_state.h"
#include "tests/com/model/model_test.h"

namespace {

using MixEffectsTest = ModelTest;

constexpr TCmdDestObj KEY{CD_ME1, 0x21}, KEY4{CD_ME2, 0x23}, MASK_BUS{CD_ME1, 3}, MASK_STORE{CD_PP, 0x30},
    PP_SETTINGS{CD_PP, 0x40}, ME_SETTINGS{CD_ME2, 0x40}, WIPE{CD_ME1, 0x10}, TRANSITION{CD_ME1, 8};

// KeyMode goes round between 6 and 1, refuses 7 and reads 0x13 as 3. PositionH of a wipe stops at
// 2047 until ExtPositionOn is set, after which one more step gives -2048. EnableBusEvent turns {5,
// 9} into bit 5, which is 32, and refuses number 6.
TEST_F(MixEffectsTest, TakesWhatAValueMayBe)
{
    using Key = CKey;
    using Store = CMaskStore;
    using Me = CMeMisc;
    using Wipe = CWipe;
    constexpr MainframeType ANY = ANY_MAINFRAME, SD = NORVEX_SD_MAINFRAME, HD = NORVEX_HD_MAINFRAME;
    // The cases run in order on the same objects, so each starts from what earlier ones left;
    // moving one can change what others expect. The keyword that shows the result is often not the
    // one sent, to catch what follows from it: on the SD mainframe NoiseReductionOn 0 is sent
    // twice, and ColorCancel1 and ColorCancel2 are looked at in turn.
    const struct {
        MainframeType mainframe;
        ValueCase value;
    } cases[] = {
        {ANY, KEY, Key::KeyMode, SET, {0x13}, Key::KeyMode, 3},  // the high bits are its variant
        {ANY, KEY, Key::KeyMode, SET, {7}, Key::KeyMode, 3},
        {ANY, KEY, Key::KeyMode, SET, {6}, Key::KeyMode, 6},
        {ANY, KEY, Key::KeyMode, STEP, {1}, Key::KeyMode, 1},
        {ANY, KEY, Key::KeyMode, STEP, {0xFF}, Key::KeyMode, 6},
        {ANY, KEY, Key::KeyModeDisplay, SET, {0x24}, Key::KeyModeDisplay, 0x20},
        {ANY, KEY, Key::KeyModeDisplay, SET, {0x33}, Key::KeyModeDisplay, 0x33},
        {ANY, KEY, Key::ColFillFloat, SET, {2}, Key::ColFillFloat, 1},
        {SD, KEY, Key::ColFillFloat, SET, {17}, Key::ColFillFloat, 17},
        {ANY, KEY, Key::FringeOn, SET, {0}, Key::NoiseReductionOn, 1},  // it has no fringe
        {HD, KEY, Key::FringeOn, SET, {1}, Key::FringeOn, 1},
        {ANY, KEY, Key::NoiseReductionOn, SET, {0}, Key::NoiseReductionOn, 0},
        {SD, KEY, Key::ColorCancel1, SET, {0}, Key::ColorCancel2, 1},
        {SD, KEY, Key::NoiseReductionOn, SET, {0}, Key::ColorCancel1, 1},  // freezes both, then none
        {SD, KEY, Key::NoiseReductionOn, SET, {0}, Key::ColorCancel2, 0},
        {ANY, KEY, Key::AutoCurSize, SET, {0xFF, 0x0F}, Key::AutoCurSize, 512},
        {SD, KEY, Key::AutoCurSize, SET, {0xFF, 0x0F}, Key::AutoCurSize, 263},
        {HD, KEY, Key::AutoCurSize, SET, {0xFF, 0x0F}, Key::AutoCurSize, 220},
        {SD, KEY, Key::ColBorderPosition, SET, {0xB8, 0x0B}, Key::ColBorderPosition, 3000},
        {SD, KEY, Key::SecondaryHue, SET, {0x9C, 0xFF}, Key::SecondaryHue, -100},
        {ANY, KEY, Key::KeyMode, SET, {2}, Key::KeyMode, 2},
        {ANY, KEY, Key::MainSelLeft, SET, {9, 0}, Key::MainSelLeft, 9},
        {ANY, KEY, Key::SelMatch, SET, {5}, Key::OuterSelLeft, 0},  // only a chroma key has selectivity
        {ANY, KEY, Key::KeyMode, SET, {1}, Key::KeyMode, 1},
        {ANY, KEY, Key::SelMatch, SET, {5}, Key::OuterSelLeft, 9},
        {ANY, KEY, Key::SelMatch, SET, {5}, Key::InnerSelLeft, 0},

        {ANY, MASK_STORE, Store::PaintMode, SET, {1}, Store::Freeze, 1},
        {ANY, MASK_STORE, Store::PaintMode, SET, {1}, Store::PaintCursor, 0},
        {ANY, MASK_STORE, Store::PaintModeAndCursor, SET, {0x21, 2}, Store::PaintCursor, 1},
        {ANY, MASK_STORE, Store::PaintMode, SET, {9}, Store::PaintMode, 3},
        {ANY, MASK_STORE, Store::PaintMode, SET, {9}, Store::PaintCursor, 0},
        {ANY, MASK_STORE, Store::PaintCursor, SET, {0x22, 0}, Store::Freeze, 1},
        {ANY, MASK_STORE, Store::PositionH, SET, {5, 0}, Store::PositionH, 5},
        {ANY, MASK_STORE, Store::Center, SET, {2}, Store::PositionH, 5},
        {ANY, MASK_STORE, Store::Center, SET, {7}, Store::PositionH, 0},

        {ANY, PP_SETTINGS, Me::OperationMode, SET, {0}, Me::OperationMode, 1},
        {ANY, ME_SETTINGS, Me::OperationMode, SET, {1}, Me::OperationMode, 0},
        {ANY, ME_SETTINGS, Me::LoopOver, SET, {7}, Me::LoopOver, 0},
        {ANY, ME_SETTINGS, Me::LoopOver, SET, {16}, Me::LoopOver, 16},
        {ANY, ME_SETTINGS, Me::MeCoupleTo, SET, {5}, Me::MeCoupleTo, 255},
        {ANY, ME_SETTINGS, Me::EnableBusEvent, SET, {6, 1}, Me::EnableBusEvent, 0},
        {ANY, ME_SETTINGS, Me::EnableBusEvent, SET, {5, 9}, Me::EnableBusEvent, 32},
        {ANY, ME_SETTINGS, Me::PvwAssignment, STEP, {0, 0xFF}, Me::PvwAssignment, 3},
        {ANY, ME_SETTINGS, Me::PvwAssignment, STEP, {2, 1}, Me::PvwAssignment, 1, 1},

        {ANY, WIPE, Wipe::PatternNo, SET, {247, 0}, Wipe::PatternNo, 247},
        {ANY, WIPE, Wipe::PatternNo, SET, {11, 0}, Wipe::PatternNo, 247},
        {ANY, WIPE, Wipe::PatternNo, STEP, {1, 0}, Wipe::PatternNo, 247},
        {SD, WIPE, Wipe::PatternNo, SET, {1, 2}, Wipe::PatternNo, 513},
        {SD, WIPE, Wipe::PatternNo, SET, {8, 0}, Wipe::PatternNo, 513},
        {SD, WIPE, Wipe::PatternNo, STEP, {7, 0}, Wipe::PatternNo, 7},
        {ANY, WIPE, Wipe::PositionH, SET, {9, 0}, Wipe::PositionH, 0},  // its position is off
        {ANY, WIPE, Wipe::CpPositionOn, SET, {1}, Wipe::PositionOn, 1},
        {ANY, WIPE, Wipe::PositionH, SET, {0xFF, 7}, Wipe::PositionH, 2047},
        {ANY, WIPE, Wipe::PositionH, STEP, {1, 0}, Wipe::PositionH, 2047},
        {ANY, WIPE, Wipe::ExtPositionOn, SET, {1}, Wipe::ExtPositionOn, 1},
        {ANY, WIPE, Wipe::PositionH, STEP, {1, 0}, Wipe::PositionH, -2048},
        {ANY, WIPE, Wipe::SplitOffset, SET, {0x9C, 0xFF}, Wipe::SplitOffset, -100},
        {ANY, WIPE, Wipe::ModulationShape, SET, {0, 4}, Wipe::ModulationShape, 1024},
        {SD, WIPE, Wipe::ModulationShape, SET, {4}, Wipe::ModulationShape, 3},
        {SD, WIPE, Wipe::ModulationShapeV, SET, {2}, Wipe::ModulationShapeV, 2},
        {SD, WIPE, Wipe::CombineMode, SET, {255}, Wipe::CombineMode, 255},
        {ANY, WIPE, Wipe::Format16To9, SET, {1}, Wipe::Format16To9, 0},
    };
    runModel([&] {
        for (const auto& [mainframe, one] : cases) {
            // Comes before each message, since the mainframe decides what a value may be:
            // AutoCurSize sent as 0x0FFF, which is 4095, ends at 512, 263 or 220.
            attachTo(mainframe);
            send(one.object, one.kw, one.argumentClass, one.data);
            auto& object = get<CVideoObject>(one.object);
            // Looks twice: at the value as the message left it, and again after CheckStateData.
            // What a keyword accepts must pass the check of the live state too, or the check would
            // undo it.
            for (const char* when : {"", ", after a check"}) {
                EXPECT_EQ(object.value(one.shownBy, one.index), one.after)
                    << object.GetName() << ", mainframe " << mainframe << ", keyword " << int{one.kw} << ", data "
                    << testing::PrintToString(one.data) << when;
                object.CheckStateData('O');
            }
        }
    });
}

TEST_F(MixEffectsTest, EachKeyerStartsWithColorsOfItsOwn)
{
    runModel([&] {
        // Fill 1 and border 2 of a keyer. Their default hues differ from keyer to keyer but lie
        // 512 apart in both that are tested: -2048 and -1536, 1024 and 1536.
        const auto colors = [](TCmdDestObj key) {
            const auto& object = get<CKey>(key);
            return std::pair(object.value(CKey::ColFill1Hue), object.value(CKey::ColBorder2Hue));
        };
        EXPECT_EQ(colors({CD_HALF_ME, 0x20}), std::pair(Number{-2048}, Number{-1536}));
        EXPECT_EQ(colors(KEY4), std::pair(Number{1024}, Number{1536}));

        // No colour floats like 2. Memories may say so, the live state not.
        TKey stored = get<CKey>(KEY).record<TKey>();
        // Changes a copy; the live keyer sees none of it before RecallExtra.
        stored.fillColGen.floating = 2;
        const std::span<u8> bytes(reinterpret_cast<u8*>(&stored), sizeof stored);
        // Looks at the lowest bit alone, which stays clear: for a memory, a floating of 2 is no
        // wrong value.
        EXPECT_EQ(get<CKey>(KEY).CheckExtra(bytes, false) & 1, 0u);
        get<CKey>(KEY).RecallExtra(bytes.first(100));
        // The live check is stricter. It reports the 2 that came with the memory and puts 1 in its
        // place.
        EXPECT_EQ(check(KEY, CKey::ColFillFloat), CHK_NOK);
        EXPECT_EQ(get<CKey>(KEY).value(CKey::ColFillFloat), 1);
        EXPECT_EQ(get<CKey>(KEY).value(CKey::MaskRight), 512);  // a short memory says nothing of it
    });
}

TEST_F(MixEffectsTest, TheMaskBusIsThereWhileKey3IsNot)
{
    runModel([&] {
        // Sends the low byte of a clip and returns what the bus holds afterwards, so a refused
        // message shows as the old value.
        const auto clip = [](u8 low) {
            send(MASK_BUS, CMaskBus::Clip, SET, {low, 0});
            return get<CMaskBus>(MASK_BUS).value(CMaskBus::Clip);
        };
        // Refused, as key 3 is still there: 2048 stays, and the check finds nothing wrong with it.
        EXPECT_EQ(clip(1), 2048);
        EXPECT_EQ(check(MASK_BUS, CMaskBus::Clip), CHK_OK);
        // Without key 3 the bus takes the 2. Setting Layered closes it again, so the 3 below is
        // refused and the 2 stays.
        send(TRANSITION, CTransi::NonLayeredKey3, AC_ANSWER, {0});
        EXPECT_EQ(clip(2), 2);
        send(TRANSITION, CTransi::Layered, AC_ANSWER, {1});
        EXPECT_EQ(clip(3), 2);
    });
}

// An M/E that sends to an effect can't use one: the selection goes, and the operator is told.
TEST_F(MixEffectsTest, FxSendBlocksEffects)
{
    runModel([&] {
        operationPhase = OP_NORMAL;
        auto& settings = get<CMeMisc>(ME_SETTINGS);
        // The raw message as a string. It holds length bytes and numbers besides the texts, so the
        // tests search it for phrases and don't compare it as a whole.
        const auto warning = [] {
            const auto message = CWarningTarget::GetInstance()->GetLastWarnDlgMsg();
            return std::string(message.begin(), message.end());
        };
        // FxSend is not set yet, so both selections are taken and no warning is sent.
        send(ME_SETTINGS, CMeMisc::SelectedDve, SET, {4});
        send(ME_SETTINGS, CMeMisc::LoopOver, SET, {3});
        EXPECT_EQ(settings.value(CMeMisc::SelectedDve), 4);
        EXPECT_EQ(warning().find("WARNING!"), std::string::npos);
        // From here on DVE 4 and loop 3 no longer fit. The first consistency check finds them,
        // sets both to 0 and returns false; the second has nothing left to correct and returns
        // true.
        send(ME_SETTINGS, CMeMisc::FxSend, AC_ANSWER, {2});
        EXPECT_FALSE(settings.CheckStateDataConsistence(false));
        EXPECT_TRUE(settings.CheckStateDataConsistence(false));
        EXPECT_EQ(settings.value(CMeMisc::SelectedDve) + settings.value(CMeMisc::LoopOver), 0);
        // A new selection now leads to a dialog, which names the kind of selection that is
        // blocked.
        send(ME_SETTINGS, CMeMisc::LoopOver, SET, {3});
        EXPECT_NE(warning().find("Loop-Selection"), std::string::npos);
        send(ME_SETTINGS, CMeMisc::SelectedDveControl, SET, {1});
        EXPECT_NE(warning().find("is blocked by FX-Send option"), std::string::npos);
        EXPECT_NE(warning().find("DVE-Selection"), std::string::npos);
        EXPECT_EQ(settings.value(CMeMisc::SelectedDveControl), 1);

        // A memory brings the effects, not how the M/E is built.
        TMeMisc stored{};
        stored.selectedDve = 3;
        stored.myAuxPvwBus = 7;
        stored.vIntervalBlackHd = 1;
        stored.format16To9 = 1;
        // Recalled as a memory, the 3, 7 and 1 do not arrive; format16To9 does.
        settings.RecallExtra({reinterpret_cast<u8*>(&stored), sizeof stored});
        // Refers to the live record and is no copy, so it also shows what the second recall
        // brings.
        const TMeMisc& now = settings.record<TMeMisc>();
        EXPECT_EQ(now.selectedDve + now.myAuxPvwBus + now.vIntervalBlackHd, 0u);
        EXPECT_EQ(now.format16To9, 1);
        // With FROM_FILE the bus and the blanking value come through as well: 7 + 1 is 8.
        settings.RecallExtra({reinterpret_cast<u8*>(&stored), sizeof stored}, CVideoObject::FROM_FILE);
        EXPECT_EQ(now.myAuxPvwBus + now.vIntervalBlackHd, 8u) << "a state file brings all";
    });
}

TEST_F(MixEffectsTest, OutputsAndCascadesOfAnMe)
{
    runModel([&] {
        const auto& settings = get<CMeMisc>(ME_SETTINGS).record<TMeMiscApplication>();
        // Clears the marks first, so that marked() tells of the last message alone. It returns all
        // nine outputs, so a change to the wrong one would show too.
        const auto outputs = [&](EArgClass argumentClass, std::vector<u8> data) {
            get<CMeMisc>(ME_SETTINGS).feedbackBits.ResetAllBits();
            send(ME_SETTINGS, CMeMisc::SetMeOutputConfig, argumentClass, data);
            return std::vector<int>(std::begin(settings.out), std::end(settings.out));
        };
        using Outputs = std::vector<int>;
        const Outputs start{0, 2, 9, 0, 0, 24, 0, 0, 23};
        // Each pair is an output and its new value. What an output may have differs: 23 is refused
        // for output 2, though output 8 starts with it. Output 9 is past the last one, 8, and a
        // message without a value or with no data at all changes nothing either.
        for (const auto& refused : std::vector<std::vector<u8>>{{0, 5}, {1, 5}, {2, 4}, {2, 23}, {9, 1}, {5}, {}})
            EXPECT_EQ(outputs(SET, refused), start) << testing::PrintToString(refused);
        EXPECT_EQ(marked(ME_SETTINGS), std::set<int>());
        EXPECT_EQ(outputs(SET, {2, 22}), (Outputs{0, 2, 22, 0, 0, 24, 0, 0, 23}));
        // Output 5 stands at 24, and a step on goes round to 0.
        EXPECT_EQ(outputs(STEP, {5, 1}), (Outputs{0, 2, 22, 0, 0, 0, 0, 0, 23}));
        EXPECT_EQ(marked(ME_SETTINGS), std::set<int>{CMeMisc::SetMeOutputConfig});
        // Written straight into the record, past the keyword. The check then reports the 25 and
        // puts back 23, the value from the start.
        get<CMeMisc>(ME_SETTINGS).record<TMeMiscApplication>().out[8] = 25;
        EXPECT_EQ(check(ME_SETTINGS, CMeMisc::SetMeOutputConfig), CHK_NOK);
        EXPECT_EQ(settings.out[8], 23);

        // Sends cascade, entry and on or off, then returns how many entries are on, with eight
        // looked at in each cascade.
        const auto cascades = [&](std::vector<u8> data) {
            send(ME_SETTINGS, CMeMisc::FlexiKeyAssignment, SET, data);
            int on = 0;
            for (const auto& cascade : settings.cascadeConfig)
                on += static_cast<int>(std::count(cascade, cascade + 8, 1));
            return on;
        };
        // The first two messages leave the count at 24. {3, 5, 0} switches off entry 5 of cascade
        // 3 and makes it 23.
        EXPECT_EQ(cascades({1, 6, 0}), 24);
        EXPECT_EQ(cascades({4, 0, 0}), 24);
        EXPECT_EQ(cascades({3, 5, 0}), 23);
        EXPECT_EQ(settings.cascadeConfig[3][5], 0);
    });
}

TEST_F(MixEffectsTest, AWipeForgetsItsModifiers)
{
    runModel([&] {
        auto& wipe = get<CWipe>(WIPE);
        // Moves the values away from their defaults before the reset, so that whatever the reset
        // leaves alone still shows its 7 or 1. The marks are cleared in between and so belong to
        // the reset only.
        const auto reset = [&] {
            for (const u8 kw : {CWipe::BorderWidth, CWipe::ModulationAmplitude, CWipe::SplitOffset, CWipe::Size})
                send(WIPE, kw, SET, {7, 0});
            send(WIPE, CWipe::ModulationLock, SET, {1});
            wipe.feedbackBits.ResetAllBits();
            send(WIPE, CWipe::ResetModifiers, SET, {});
            return std::vector<Number>{wipe.value(CWipe::BorderWidth),    wipe.value(CWipe::ModulationAmplitude),
                                       wipe.value(CWipe::SplitOffset),    wipe.value(CWipe::Size),
                                       wipe.value(CWipe::ModulationLock), wipe.value(CWipe::CombineMode)};
        };
        // Border width and amplitude go back to 100 and 409, the split offset to 0. Size is not
        // reset and keeps its 7. The lock keeps its 1 here, but on the HD mainframe below it goes
        // to 0 and CombineMode becomes 255.
        EXPECT_EQ(reset(), (std::vector<Number>{100, 409, 0, 7, 1, 0}));
        // Two counts in one sum: neither keyword was reset, so neither may be marked.
        EXPECT_EQ(marked(WIPE).count(CWipe::ModulationLock) + marked(WIPE).count(CWipe::Size), 0u);
        attachTo(NORVEX_HD_MAINFRAME);
        EXPECT_EQ(reset(), (std::vector<Number>{100, 409, 0, 7, 0, 255}));
        EXPECT_EQ(marked(WIPE).count(CWipe::ModulationLock), 1u);
        EXPECT_EQ(wrongValues(wipe), "");

        // A memory brings neither the colour limiter nor the user wipe, and an older one lacks the last values.
        TWipe stored = wipe.record<TWipe>();
        // These differ from the live 4095 and 0, so a recall that brought them along would show.
        stored.colBorderLimit = 5;
        stored.patNoUser = 6;
        stored.limSize = stored.delta = 7;
        const std::span<u8> bytes(reinterpret_cast<u8*>(&stored), sizeof stored);
        const auto recalled = [&](std::size_t size) {
            wipe.RecallExtra(bytes.first(size));
            const TWipe& now = wipe.record<TWipe>();
            return std::vector<int>{now.colBorderLimit, now.patNoUser, now.limSize, now.delta};
        };
        // 156 bytes hold both last values, 150 end between limSize and delta, and 148 end before
        // both. A missing value becomes 0 and does not keep the 7 from the recall before. The
        // first two numbers stay at 4095 and 0 whatever the size.
        EXPECT_EQ(recalled(156), (std::vector<int>{4095, 0, 7, 7}));
        EXPECT_EQ(recalled(150), (std::vector<int>{4095, 0, 7, 0}));
        EXPECT_EQ(recalled(148), (std::vector<int>{4095, 0, 0, 0}));

        // The data is a number, a length and the letters. The name is kept in the panel state
        // under its number, so the second message, for number 0, must leave "Star" at 3.
        send(WIPE, CWipe::UserWipeName, SET, {3, 4, 'S', 't', 'a', 'r'});
        send(WIPE, CWipe::UserWipeName, SET, {0, 1, 'x'});
        EXPECT_EQ(panelState().GetUserWipeName(3), "Star");
        EXPECT_TRUE(CWipe::IsPosAvail(7));
        // Joined by "or" before the test, so one true answer among the three is enough to fail it.
        EXPECT_FALSE(CWipe::IsPosAvail(1) || CWipe::IsPosAvail(8) || CWipe::IsPosAvail(300));
    });
}

}  // namespace
