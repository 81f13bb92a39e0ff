// Two operators who mix at the same time, each with the levers and keys of a panel of his own, on any M/E. Nothing
// jumps on air, no transition is left behind, and the next one always works.
//
//     ./test -R RandomMixing                       a short run on some panels and mainframes
//     STEPS=5000 ./test -R RandomMixing            a long one
//     SEED=7 ./test -R RandomMixing                a failure once more

#include "com/memory/memory.h"
#include "com/model/crossbar.h"
#include "com/model/mainframe.h"
#include "com/model/transition.h"
#include "com/network/attach.h"
#include "panel/areas/transition/transition.h"
#include "panel/state/panel_state.h"
#include "peers/mainframe/behaviour.h"
#include "tests/panel/story.h"
#include "tests/setting.h"

#include <map>
#include <random>

namespace {

using Kind = std::pair<int, int>;  // of panel and mainframe

// The first operator works on the front panel, the second one speaks to the mainframe through
// say(). look() compares the mainframe's picture on the M/Es with the one it saw before, so a
// change that may jump needs a forget() first.
class RandomMixing : public PanelStory, public testing::WithParamInterface<Kind> {
protected:
    // chance takes its start from seed, so seed must stay declared above it: members are set up in
    // the order of their declaration.
    RandomMixing() : PanelStory(GetParam().first), chance(seed) { setup.type = static_cast<u8>(GetParam().second); }

    static constexpr Address BACKGROUND = 0x0103, KEY_1 = 0x0104, KEY_2 = 0x0105, MIX = 0x0109, WIPE = 0x010A,
                             ADD = 0x0171, LIMIT_HERE = 0x0100, LIMIT_ON = 0x0101, PREVIEW = 0x010E, CUT = 0x010F,
                             AUTO = 0x0110, CUT_KEY_1 = 0x0160, AUTO_KEY_1 = 0x0161, ME_KEYS = 0x5B00;
    static constexpr Address LEVER = 0x0100;
    static constexpr u32 OTHER_PANEL = 1;
    static constexpr u8 REGISTER = 1;
    // look() takes FASTEST as the top speed of the picture and expectSound() waits for SLOWEST, so
    // begin() has to keep its times between them.
    static constexpr int FULL = VC_AMOUNT_MAX, TICKS_OF_FRAME = 8, FASTEST = 25, SLOWEST = 60;  // frames of AUTO

    void begin();
    void step();
    void comeBack(bool withMainframe);  // in the middle of all
    void expectLamps();
    void expectSound();  // nobody touches anything any more, and all works as it does on the first day
    bool oneOf(unsigned many) { return chance() % many == 0; }

private:
    using Picture = std::map<unsigned, int>;  // how much of each source and key there is

    static TCmdDestObj transition(u8 me) { return {me, CTransi::INSTANCE}; }
    const TTransi& state(u8 me) const { return mainframe->unit(transition(me)).record<TTransi>(); }
    Picture picture(u8 me) const;

    void look(int led = 0);
    void forget() { seen = {}; }  // the picture jumps, and shall
    void touch(Address key);
    void lead(int position);
    void leadUnheard(int position);
    void say(TCmdDestObj object, EArgClass argumentClass, u8 kw, const std::vector<u8>& data);
    void say(u8 me, EArgClass argumentClass, u8 kw, const std::vector<u8>& data)
    {
        say(transition(me), argumentClass, kw, data);
    }
    void leadOther(u8 me, int position);
    void touchPanel();
    void touchOther();

public:
    const unsigned seed = setting("SEED", std::random_device()());
    peer::Mainframe* mainframe = nullptr;
    u32 seenTick = 0;

private:
    std::mt19937 chance;
    // Empty means that there is nothing to compare with; the next look() just stores the picture.
    std::array<std::optional<Picture>, CD_HALF_ME + 1> seen;
    int mayMove = 0;  // since the last look but one
    std::array<int, CD_HALF_ME + 1> otherLever{};
};

INSTANTIATE_TEST_SUITE_P(On, RandomMixing,
                         testing::Values(Kind{16, 0x00}, Kind{20, 0x72}, Kind{26, 0x84}, Kind{31, 0x84},
                                         Kind{31, 0x54}));

// --- eyes ------------------------------------------------------------------------------------------------------------

auto RandomMixing::picture(u8 me) const -> Picture
{
    constexpr unsigned KEYS = 0x10000;
    const TCrossbar& buses = mainframe->unit({me, CCrossbar::INSTANCE}).record<TCrossbar>();
    const auto& amounts = state(me).videoComponentAmount;
    Picture all;
    // Counted by source and not by bus, so the exchange of the buses at the end of a transition is
    // no jump: source 1 at 0 and source 2 at FULL stay so, whichever bus they are on. If both
    // buses carry one source, their amounts add up.
    all[buses.program.number()] += amounts[VC_BGND];
    all[buses.preset.number()] += amounts[VC_BGND_PST];
    for (unsigned component = VC_KEY_1; component <= VC_FTB; ++component)
        all[KEYS + component] = amounts[component];
    return all;
}

// What a lever or the time has moved since then may have reached the picture since, or does so soon.
void RandomMixing::look(int led)
{
    constexpr int A_HAIR = FULL / 60;
    // 20 ticks since the last look give 20 / 8 + 2 = 4 frames, the 2 being a margin for frames cut
    // off at either end. With 25 frames for a whole transition that allows 4/25 of FULL, besides
    // what a lever has led.
    const int frames = static_cast<int>(tickGet() - std::exchange(seenTick, tickGet())) / TICKS_OF_FRAME + 2;
    const int before = std::exchange(mayMove, led + frames * FULL / FASTEST);
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me) {
        const TTransi& now = state(me);
        const bool isAdded = now.type[VC_BGND] == T_ADD;
        const auto expectWhole = [&](const Stored<s16>(&amounts)[VID_COMP_COUNT]) {
            // Mixed amounts share FULL between them. With ADD the new one rises to FULL before the
            // old one falls, so the larger of the two is FULL throughout.
            const int one = amounts[VC_BGND], other = amounts[VC_BGND_PST];
            EXPECT_EQ(isAdded ? std::max(one, other) : one + other, FULL) << "M/E " << int{me};
        };
        expectWhole(now.videoComponentAmount);
        if (now.transitionPvw != 0)
            expectWhole(now.videoComponentPrev);
        const Picture shown = picture(me);
        for (const auto& [source, amount] : seen[me].value_or(Picture{})) {
            const auto found = shown.find(source);
            const int moved = std::abs((found != shown.end() ? found->second : 0) - amount);
            // The allowance of the look before counts as well, because its movement may arrive
            // late. With ADD an amount makes its whole way in half of the transition, hence the
            // double.
            EXPECT_LE(moved, (isAdded ? 2 : 1) * (before + mayMove) + A_HAIR)
                << "M/E " << int{me} << ": " << std::hex << source << " jumps";
        }
        seen[me] = shown;
    }
}

// Those under the keys that choose what changes next tell what is on air.
void RandomMixing::expectLamps()
{
    constexpr int SOON = 10;
    taskDelay(SOON);
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me) {
        const CMessageTarget* const mirror = CDataBase::GetInstance()->GetEntryMsgTarget(transition(me));
        const auto& its = mirror->record<TTransi>();
        for (int component = VC_BGND; component <= VC_FTB; ++component)
            EXPECT_EQ(its.videoComponentAmount[component], state(me).videoComponentAmount[component])
                << "M/E " << int{me} << ", component " << component;
        EXPECT_EQ(its.transitionPvw, state(me).transitionPvw) << "M/E " << int{me};
        const TCmdDestObj buses{me, CCrossbar::INSTANCE};
        for (const u8 kw : {CCrossbar::SetProgram, CCrossbar::SetPreset})
            EXPECT_EQ(CDataBase::GetInstance()->GetEntryMsgTarget(buses)->value(kw), mainframe->unit(buses).value(kw))
                << "M/E " << int{me};
    }
    const u8 me = CTransiGroup::GetInstance(0)->GetMyCD();
    const bool isPreview = state(me).transitionPvw != 0 && mainframeKind() == OTHER_MF;  // others tell what is visible
    const auto& amounts = isPreview ? state(me).videoComponentPrev : state(me).videoComponentAmount;
    const auto fitted = frontPanel().fitted(electronics::Kind::lamp);
    for (const auto& [lamp, component] : {std::pair{Address{0x0111}, VC_BGND_PST}, {0x0113, VC_KEY_1}})
        EXPECT_TRUE(std::ranges::count(fitted, lamp) == 0 || isLit(lamp) == (amounts[component] > 0))
            << "M/E " << int{me} << ", lamp " << std::hex << lamp;
}

// --- hands -----------------------------------------------------------------------------------------------------------

void RandomMixing::touch(Address key)
{
    if (std::ranges::count(frontPanel().fitted(electronics::Kind::key), key) != 0)
        press(key);
    look();
}

// The panel tells the lever's ends a little early, so the picture moves a little more.
void RandomMixing::lead(int position)
{
    constexpr int SCAN_TICKS = 2;
    // electronics::lead() tells when the lever has arrived; until then a look follows each part of
    // the way. It allows a sixteenth of FULL and half of that again.
    for (; !electronics::lead(frontPanel(), LEVER, position); look((FULL / 16) * 3 / 2))
        taskDelay(SCAN_TICKS);
}

// As while the panel is locked.
void RandomMixing::leadUnheard(int position)
{
    constexpr int A_LITTLE = FULL / 5;  // can't be told from a quick hand
    panelState().chosen.faderActive[0] = 0;
    lead(position);
    panelState().chosen.faderActive[0] = 1;
    mayMove += A_LITTLE;
    // Back towards the middle, so that the place stays within the lever's range: from 0 it goes to
    // 250. This is the first movement after the panel listens again.
    const int back = position > electronics::FADER_MIDDLE ? position - 250 : position + 250;
    lead(back);
}

void RandomMixing::say(TCmdDestObj object, EArgClass argumentClass, u8 kw, const std::vector<u8>& data)
{
    // Captured by value, since callers pass temporaries and the message is obeyed later. The tick
    // of waiting below gives it the time.
    mainframe->after(0, [=, this] {
        CVideoObjectMsg msg;
        msg.destination = object;
        msg.argumentClass = argumentClass;
        msg.kw = kw;
        msg.sender = OTHER_PANEL;
        msg.data = data;
        peer::obey(*mainframe, msg);
    });
    taskDelay(1);
}

void RandomMixing::leadOther(u8 me, int position)
{
    constexpr int STEP = FULL / 12;
    for (int& place = otherLever[me]; place != position; taskDelay(1), look(STEP)) {
        // Goes at most STEP towards the target and ends exactly there. The place is sent as two
        // bytes, the low one first: 300 becomes 0x2C, 0x01.
        place = std::clamp(position, place - STEP, place + STEP);
        say(me, AC_SET_ABSOLUTE, CTransi::Fader, {static_cast<u8>(place), static_cast<u8>(place >> 8)});
    }
}

void RandomMixing::touchPanel()
{
    constexpr int LAST_ME_KEY = 4;
    // Half of the ways lead to an end of the lever, which a free choice of place would seldom hit.
    const int place = oneOf(2) ? static_cast<int>(chance() % 2) * electronics::FADER_END
                               : static_cast<int>(chance() % (electronics::FADER_END + 1));
    static constexpr Address JUMPS[] = {CUT, CUT, CUT_KEY_1, MIX, WIPE, ADD},  // added pictures are brighter half way
        OTHERS[] = {BACKGROUND, BACKGROUND, KEY_1, KEY_2, LIMIT_ON, LIMIT_HERE, PREVIEW, AUTO_KEY_1, AUTO_KEY_1};
    switch (chance() % 12) {
    case 0:
        // Called on both sides, as touch() looks by itself: the first lets that look pass, the
        // second drops the picture it has stored, which may be from before the jump.
        forget();
        touch(JUMPS[chance() % std::size(JUMPS)]);
        return forget();
    case 1:
    case 2:
    case 3:
        return touch(AUTO);
    case 4:
    case 5:
    case 6:
        return lead(place);
    case 7:
        return leadUnheard(place);
    case 8:
        return touch(static_cast<Address>(ME_KEYS + chance() % LAST_ME_KEY));
    default:
        return touch(OTHERS[chance() % std::size(OTHERS)]);
    }
}

void RandomMixing::touchOther()
{
    const u8 me = oneOf(2) ? u8{CD_PP} : static_cast<u8>(chance() % CD_HALF_ME);
    switch (chance() % 8) {
    case 0:
    case 1:
        return say(me, AC_EVENT, CTransi::StartAuto, {0});
    case 2:
    case 3:
        return leadOther(me, oneOf(2) ? FULL - otherLever[me] : static_cast<int>(chance() % FULL));
    case 4:
        return say(me, AC_SET_ABSOLUTE, CTransi::LimitOn, {static_cast<u8>(chance() % 2)});
    case 5:
        return say(me, AC_SET_ABSOLUTE, CTransi::Limit, {0, static_cast<u8>(chance() % 128)});
    case 6:
        forget();
        return say({me, CMemo::INSTANCE}, AC_EVENT, CMemo::RecallSnapshot, {REGISTER, 0xFE, 0xFF});
    default:
        // Exactly one bit is set, 2, 4, 8 or 16, as % binds before <<.
        return say(me, AC_SET_ABSOLUTE, CTransi::NextTransBits, {static_cast<u8>(2u << chance() % 4), 0, 0});
    }
}

// --- the story -------------------------------------------------------------------------------------------------------

void RandomMixing::begin()
{
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me) {
        mainframe->set({me, CCrossbar::INSTANCE}, CCrossbar::SetProgram, u32{1});
        mainframe->set({me, CCrossbar::INSTANCE}, CCrossbar::SetPreset, u32{2});
        for (u8 component = 0; component <= VC_FTB; ++component)
            mainframe->set(transition(me), CTransi::AutoTime, component,
                           static_cast<s16>(FASTEST + chance() % (SLOWEST - FASTEST)));
        // Stored after the buses are set, so that a recall in touchOther() finds a known state.
        say({me, CMemo::INSTANCE}, AC_EVENT, CMemo::StoreSnapshot, {REGISTER, 0xFE, 0xFF, 0});
    }
}

void RandomMixing::step()
{
    oneOf(3) ? touchOther() : touchPanel();
    look();
    // Goes on by 10 ticks and stops at 10 or less, so the unsigned count can't pass below 0: 35
    // gives three looks, with 25, 15 and 5 left.
    for (unsigned ticks = chance() % 200; ticks > 10; ticks -= 10, look())
        taskDelay(10);
}

void RandomMixing::comeBack(bool withMainframe)
{
    constexpr int LONGEST = 8000;
    if (withMainframe)
        mainframe->restart();
    else
        CInitPhase::GetInstance()->RestartPanelRequest();
    // The phase may still be normal right after the request, so the wait for its end comes first;
    // the second wait alone could be over before the restart has begun.
    ASSERT_TRUE(waitFor(LONGEST, [] { return operationPhase != OP_NORMAL; }));
    ASSERT_TRUE(waitFor(LONGEST, [] { return operationPhase == OP_NORMAL; }));
    if (withMainframe) {
        begin();
        forget();
    }
    taskDelay(TOUCH_TICKS);
    expectLamps();
    // look() also uses the allowance of the look before, so the FULL of the first still counts in
    // the second and is gone in the third. Later steps are measured strictly again.
    for (const int led : {FULL, 0, 0})  // what has moved in the meantime counts no more
        look(led);
    lead(frontPanel().position(LEVER) / 2 + electronics::FADER_MIDDLE / 2);  // it may have stood half way
}

void RandomMixing::expectSound()
{
    const u8 me = CTransiGroup::GetInstance(0)->GetMyCD();
    // 62 frames of 8 ticks are 496 ticks, more than the 59 * 8 = 472 of the slowest automatic
    // transition that begin() can set.
    taskDelay((SLOWEST + 2) * TICKS_OF_FRAME);
    for (u8 each = CD_PP; each <= CD_HALF_ME; ++each) {
        look(FULL);
        const Picture before = picture(each);
        taskDelay(TICKS_OF_FRAME + 1);
        EXPECT_EQ(picture(each), before) << "it still moves";
        for (const int left : state(each).countdown)
            EXPECT_EQ(left, 0) << "M/E " << int{each};
    }
    expectLamps();

    // The random touches may have left a preview, a limit or keys chosen, and then a full
    // transition need not exchange the buses.
    say(me, AC_SET_ABSOLUTE, CTransi::TransPVW, {0});
    say(me, AC_SET_ABSOLUTE, CTransi::LimitOn, {0});
    say(me, AC_SET_ABSOLUTE, CTransi::NextTransBits, {1 << VC_BGND, 0, 0});
    const auto program = [&] { return mainframe->unit({me, CCrossbar::INSTANCE}).value(CCrossbar::SetProgram); };
    for (const bool isByLever : {false, true}) {
        const Number before = program();
        if (isByLever) {
            // The end on the lever's own side of the middle. A lever at 0 goes half way to the
            // middle, back to 0 and then across to FADER_END.
            const int end = frontPanel().position(LEVER) > electronics::FADER_MIDDLE ? electronics::FADER_END : 0;
            lead(electronics::FADER_MIDDLE + (end - electronics::FADER_MIDDLE) / 2);  // who hears it there knows it
            lead(end);
            lead(electronics::FADER_END - end);
        } else {
            touch(AUTO);
            for (int frame = 0; frame < SLOWEST + 2; ++frame, look())
                taskDelay(TICKS_OF_FRAME);
        }
        taskDelay(TOUCH_TICKS);
        // A finished transition has exchanged the buses, so the program is another one and nothing
        // of the preset is left in the picture.
        EXPECT_NE(program(), before) << (isByLever ? "the lever is dead" : "AUTO is dead");
        EXPECT_EQ(state(me).videoComponentAmount[VC_BGND_PST], 0);
    }
    expectLamps();
}

}  // namespace

TEST_P(RandomMixing, JumpsNeverAndAlwaysWorks)
{
    constexpr unsigned SHORT_RUN = 120, BETWEEN_LOOKS = 12;
    RecordProperty("seed", std::to_string(seed));
    SCOPED_TRACE("SEED=" + std::to_string(seed));
    work([&](peer::Mainframe& newMainframe) {
        mainframe = &newMainframe;
        // Counted from tick 0, the first look could hand a huge allowance on to the second.
        seenTick = tickGet();
        begin();
        taskDelay(TOUCH_TICKS);
        for (unsigned i = 0, last = setting("STEPS", SHORT_RUN); i < last && !HasFailure(); ++i) {
            SCOPED_TRACE("step " + std::to_string(i));
            step();
            // The check follows the 12th step, the 24th and so on, so a run of 120 ends with one.
            if (i % BETWEEN_LOOKS != BETWEEN_LOOKS - 1)
                continue;
            // About half of the time a restart comes before the check, and one in four of those is
            // of the mainframe.
            if (oneOf(2))
                comeBack(oneOf(4));
            expectSound();
        }
    });
}
