// What the special keywords of a transition do, and what must hold between its values.

#include "com/model/me_settings.h"
#include "com/model/transition.h"
#include "tests/com/model/model_test.h"

namespace {

using TransitionTest = ModelTest;

// Checks transitions in four ways: messages with special keywords, the consistency check that
// repairs contradicting values, the recall of shorter old records, and the status prepared for the
// displays. Messages and repairs both end up in the TTransi record, which the tests also read and
// write directly where no keyword shows a value. Program/preset, an M/E and a half M/E appear
// because they follow different rules, for instance on layers.
constexpr TCmdDestObj PP{CD_PP, 8}, ME{CD_ME1, 8}, HALF_ME{CD_HALF_ME, 8};

TEST_F(TransitionTest, TakesWhatAValueMayBe)
{
    using T = CTransi;
    constexpr u8 NEXT = 0;  // the bits of the next transition, which have no plain row
    // The rows for ME build on each other. Background and preset are bits 1 and 2, so together
    // they read 6. The step on component 5 adds 0x20 and gives 0x26, and the answer that clears
    // component 1 takes both bits away and leaves 0x20. Once Layered is on, bit 1 can stand alone
    // and the value is 2. A limit of 32766 is kept, but 32767, the full way, reads 0.
    const ValueCase cases[] = {
        {PP, T::Layered, SET, {1}, T::Layered, 0},
        {PP, T::NonLayeredKey3, SET, {0}, T::NonLayeredKey3, 1},
        {PP, T::VirtualSetMode, SET, {1}, T::VirtualSetMode, 0},

        {ME, T::NextTransBits, SET, {0xFF, 0xFF}, NEXT, 0xFFFE},
        {ME, T::NextTransBits, SET, {0, 0, 7}, T::KeyPriorityActive, 1},
        {ME, T::NextTrans, SET, {2, 1}, NEXT, 6},  // the background with its preset
        {ME, T::NextTrans, SET, {0, 1}, NEXT, 6},
        {ME, T::NextTrans, SET, {16, 1}, NEXT, 6},
        {ME, T::NextTrans, STEP, {5, 0}, NEXT, 0x26},
        {ME, T::NextTrans, AC_ANSWER, {1, 0}, NEXT, 0x20},
        {ME, T::Layered, AC_ANSWER, {1}, T::Layered, 1},
        {ME, T::NextTransBits, SET, {2, 0}, NEXT, 2},  // layers change one by one
        {ME, T::TransPVW, SET, {1}, T::TransPVW, 1},
        {ME, T::Layered, SET, {1}, T::Layered, 0},

        {ME, T::TransitionType, SET, {3, 5}, T::TransitionType, T_DVE, 3},
        {ME, T::TransitionType, SET, {9, 5}, T::TransitionType, T_MIX, 9},
        {ME, T::Limit, SET, {0xFE, 0x7F}, T::Limit, 32766},
        {ME, T::Limit, SET, {0xFF, 0x7F}, T::Limit, 0},
        {ME, T::Transition, SET, {5, 0}, T::Transition, 5},
        {ME, T::SetLimit, SET, {}, T::Limit, 5},
        {ME, T::CompMiscFunc, SET, {0, 3}, T::CompMiscFunc, 3, 0},
        {ME, T::CompMiscFunc, SET, {1, 3}, T::CompMiscFunc, 0, 1},  // the other one has it
        {ME, T::CompMiscFunc, SET, {1, 4}, T::CompMiscFunc, 4, 1},
        {ME, T::CompMiscFuncExt, SET, {5, 1, 2, 3, 4, 15, 6}, T::CompMiscFunc, 6, 1},
        {ME, T::CombinedFxComponent, SET, {0, 1, 1}, T::CombinedFxComponent, 1, 2},
        {ME, T::VFadeVia, SET, {1}, T::VFadeVia, 0},
        {ME, T::VFadeVia, SET, {254}, T::VFadeVia, 254},

        // Key 3 becomes the mask bus: the other keys close up.
        {ME, T::KeyPriority, SET, {0, 2}, T::KeyPriority, 2, 0},
        {ME, T::NonLayeredKey3, SET, {0}, T::KeyPriority, 1, 0},

        // The lever is a little off its end at first, later it counts as it is.
        {HALF_ME, T::Fader, AC_ANSWER, {0x58, 0x7F}, T::Fader, 32767},
        {HALF_ME, T::Fader, AC_ANSWER, {0x58, 0x7F}, T::FaderDirection, 0},
    };
    runModel([&] {
        for (const auto& one : cases) {
            send(one.object, one.kw, one.argumentClass, one.data);
            const auto& object = get<CTransi>(one.object);
            // The bits of the next transition are taken from the record itself, the rest through
            // its keyword.
            const Number now =
                one.shownBy == NEXT ? Number{object.record<TTransi>().nTB} : object.value(one.shownBy, one.index);
            EXPECT_EQ(now, one.after) << object.GetName() << ", keyword " << int{one.kw} << ", data "
                                      << testing::PrintToString(one.data);
        }
        // Built by hand because send has no way to set the drive flag. Before this message the
        // lever position 0x7F58, or 32600, was taken as the end, 32767. After it the same position
        // stays 32600.
        CVideoObjectMsg shown;
        shown.kw = T::Fader;
        shown.bfd.drive = true;
        get<CTransi>(HALF_ME).ParseMessage(shown);
        send(HALF_ME, T::Fader, AC_ANSWER, {0x58, 0x7F});
        EXPECT_EQ(get<CTransi>(HALF_ME).value(T::Fader), 0x7F58);

        // Some never last.
        send(ME, T::PVWMode, SET, {5});
        get<CTransi>(ME).feedbackBits.ResetAllBits();
        EXPECT_EQ(check(ME, T::PVWMode), CHK_INIT_OK);
        EXPECT_EQ(get<CTransi>(ME).value(T::PVWMode), 1);
        EXPECT_EQ(marked(ME), std::set<int>{T::PVWMode});
    });
}

TEST_F(TransitionTest, OneValueFollowsAnother)
{
    // One rule between values: spoil breaks it in a sound state, and isRepaired looks only at the
    // fields that the check has to put right.
    struct Change {
        const char* what;
        void (*spoil)(TTransi&);
        bool (*isRepaired)(const TTransi&);
    };
    const Change cases[] = {
        {"no preview with layers", [](TTransi& t) { t.layered = t.transitionPvw = 1; },
         [](const TTransi& t) { return t.layered == 1 && t.transitionPvw == 0; }},
        {"no DVE and no loop with layers",
         [](TTransi& t) {
             t.layered = t.loop = 1;
             t.type[4] = T_DVE;
             t.type[5] = T_UNDEFINED;
         },
         [](const TTransi& t) { return t.type[4] == T_MIX && t.type[5] == T_MIX && t.loop == 0; }},
        {"the background goes, its preset comes",
         [](TTransi& t) {
             // Both directions are the wrong way round here. The background leads and the preset
             // takes the opposite, also in the direction kept for the preview.
             t.transitionDirection[VC_BGND] = FADE_IN;
             t.transitionDirection[VC_BGND_PST] = FADE_OUT;
             t.transPrevDir[VC_BGND] = t.transPrevDir[VC_BGND_PST] = FADE_IN;
         },
         [](const TTransi& t) {
             return t.transitionDirection[VC_BGND] == FADE_OUT && t.transitionDirection[VC_BGND_PST] == FADE_IN &&
                    t.transPrevDir[VC_BGND_PST] == FADE_OUT;
         }},
        {"a visible key can only go", [](TTransi& t) { t.videoComponentAmount[VC_KEY_1] = VC_AMOUNT_MAX; },
         [](const TTransi& t) { return t.transitionDirection[VC_KEY_1] == FADE_OUT; }},
        {"one DVE for background and preset", [](TTransi& t) { t.type[VC_BGND] = T_DVE; },
         [](const TTransi& t) { return t.type[VC_BGND_PST] == T_UNDEFINED; }},
        {"one type for both", [](TTransi& t) { t.type[VC_BGND] = T_WIPE_1; },
         [](const TTransi& t) { return t.type[VC_BGND_PST] == T_WIPE_1; }},
        {"no negative preview",
         [](TTransi& t) {
             // What replaces -1 depends on the component: the key becomes fully visible, the
             // background 0, and its preset the opposite of the background, the maximum.
             t.videoComponentPrev[VC_KEY_1] = -1;
             t.videoComponentPrev[VC_BGND] = -1;
         },
         [](const TTransi& t) {
             return t.videoComponentPrev[VC_KEY_1] == VC_AMOUNT_MAX && t.videoComponentPrev[VC_BGND] == 0 &&
                    t.videoComponentPrev[VC_BGND_PST] == VC_AMOUNT_MAX;
         }},
        {"fade to black has no preview of its own", [](TTransi& t) { t.videoComponentPrev[VC_FTB] = 5; },
         [](const TTransi& t) { return t.videoComponentPrev[VC_FTB] == 0; }},
        {"a wipe has one position",
         [](TTransi& t) {
             // Three keys wipe together, and the first sets the position. The second takes over
             // its 1000. The third fades out and runs the other way, so it gets the maximum less
             // 1000.
             t.nTB = 7 << VC_KEY_1;
             t.type[3] = t.type[4] = t.type[5] = T_WIPE_2;
             t.videoComponentAmount[3] = 1000;
             t.videoComponentAmount[4] = 2000;
             t.videoComponentAmount[5] = 3000;
             t.transitionDirection[5] = FADE_OUT;
         },
         [](const TTransi& t) {
             return t.videoComponentAmount[4] == 1000 && t.videoComponentAmount[5] == VC_AMOUNT_MAX - 1000;
         }},
        {"three phases of black", [](TTransi& t) { t.blackPsttPhase = 3; },
         [](const TTransi& t) { return t.blackPsttPhase == 0; }},
    };
    runModel([&] {
        auto& transition = get<CTransi>(ME);
        // This first pass settles whatever the start values still contradict. Otherwise the copy
        // taken next might be repaired for a reason unrelated to the case.
        transition.CheckStateDataConsistence(false);
        const TTransi sound = transition.record<TTransi>();
        for (const auto& [what, spoil, isRepaired] : cases) {
            // Restores the sound state before each case and refers to the live record, so that
            // spoil changes what the check will see.
            TTransi& state = transition.record<TTransi>() = sound;
            EXPECT_TRUE(transition.CheckStateDataConsistence(false)) << what;
            spoil(state);
            // The check returns false when it had to repair something. The call after it must
            // return true, so one pass is enough and the repair breaks no other rule.
            EXPECT_FALSE(transition.CheckStateDataConsistence(false)) << what;
            EXPECT_TRUE(isRepaired(state)) << what;
            EXPECT_TRUE(transition.CheckStateDataConsistence(false)) << what;
        }
    });
}

// Records of the first panels have no fourth key: what lies behind it is found nevertheless.
TEST_F(TransitionTest, RecallsMemoriesOfTheFirstPanels)
{
    constexpr std::size_t FOURTH_KEY = 0xCA, OLD_SIZE = 404;
    runModel([&] {
        auto& transition = get<CTransi>(PP);
        TTransi state = transition.record<TTransi>();
        state.limitOn = 1;
        state.layered = 1;
        state.thePvwMode = 5;
        state.keyPriorityActive = 9;  // no value
        std::vector<u8> old(reinterpret_cast<u8*>(&state), reinterpret_cast<u8*>(&state) + sizeof state);
        // Taking out one byte moves everything behind it down by one, as in a record without the
        // fourth key. Fields such as limitOn are then found only if the recall allows for the
        // shift.
        old.erase(old.begin() + FOURTH_KEY);
        old.resize(OLD_SIZE);
        EXPECT_EQ(transition.CheckExtra(old, false) & 1, 1u);
        // The check must not lengthen the caller's memory, and the recall reports the old size as
        // read.
        EXPECT_EQ(old.size(), OLD_SIZE);
        EXPECT_EQ(transition.RecallExtra(old), static_cast<int>(OLD_SIZE));
        const TTransi& now = transition.record<TTransi>();
        // The fourth key is absent from the memory and gets its own number, 3, as its priority.
        EXPECT_EQ(now.keyPriority[3], 3);
        EXPECT_EQ(now.limitOn, 1);
        EXPECT_EQ(now.keyPriorityActive, 0);
        EXPECT_EQ(now.layered, 0);     // program/preset has no layers
        EXPECT_EQ(now.thePvwMode, 1);  // the operator's own
    });
}

TEST_F(TransitionTest, TellsTheDisplaysUnderTheMonitors)
{
    runModel([&] {
        auto& transition = get<CTransi>(ME);
        TTransi& state = transition.record<TTransi>();
        // The status is filled anew by each call of told, while state refers to the live record,
        // so the changes below need no message.
        TUmdTransiStatus status{};
        const auto told = [&] {
            EXPECT_TRUE(transition.GetUmdStatusData(status));
            return std::vector<int>{status.componentsActive, status.previewMode, status.transStat[0],
                                    status.transStat[3]};
        };
        using Told = std::vector<int>;
        get<CMeMisc>({CD_ME1, 0x40}).record<TMeMiscApplication>().lookAheadPreview = 2;
        EXPECT_EQ(told(), (Told{0, 0, 255, 0}));
        state.videoComponentAmount[VC_KEY_1 + 1] = 1000;
        state.thePvwMode = 5;
        // Key 2 at 1000 counts as active, and its entry, transStat[3], changes from 0 to 1.
        EXPECT_EQ(told(), (Told{1, 5, 255, 1}));
        state.layered = 1;
        state.videoComponentAmount[VC_BGND] = 20000;
        // With layers on and the background at 20000, the entry of the background leaves 255 for
        // 1, while componentsActive falls to 0 although the key is still visible.
        EXPECT_EQ(told(), (Told{0, 5, 1, 1}));
    });
}

}  // namespace
