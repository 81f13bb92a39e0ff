// An operator who touches whatever he finds, in any order, with a mainframe that answers late, refuses, vanishes and
// comes back. Whatever has happened: once the mainframe has answered, the panel's model is that of the mainframe, and the
// panel shows it.
//
//     ./test -R RandomOperator                              a short run on each model of panel
//     TOUCHES=100000 ./test -R RandomOperator               a long one
//     SEED=7 ./test -R RandomOperator/30                    a failure once more

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/messages/video_object.h"
#include "panel/areas/on_air.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/router.h"
#include "panel/memory/macros.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

#include <random>
#include <sstream>

namespace {

int setting(const char* name, int otherwise)
{
    const char* const text = std::getenv(name);
    return text != nullptr ? std::atoi(text) : otherwise;
}

class RandomOperator : public PanelStory, public testing::WithParamInterface<int> {
protected:
    RandomOperator() : PanelStory(GetParam()) {}

    void operate(peer::Mainframe& mainframe, int touches);

private:
    template <class List>
    const auto& any(const List& list)
    {
        return list[chance() % list.size()];
    }
    bool oneOf(unsigned many) { return chance() % many == 0; }

    void touch();
    void report(peer::Mainframe& mainframe);
    void upset(peer::Mainframe& mainframe);
    void comeBack(peer::Mainframe& mainframe);
    void calm(peer::Mainframe& mainframe);
    static std::string differences(peer::Mainframe& mainframe);
    std::string shown() const;

    std::mt19937 chance{static_cast<unsigned>(setting("SEED", 1))};
    bool isAway = false;
    std::vector<Address> held;
    std::vector<Address> keys, digipots, faders, lamps, displays;  // that this panel has
};

// Up to three keys at once.
void RandomOperator::touch()
{
    if (!digipots.empty() && oneOf(8))
        frontPanel().turn(any(digipots), static_cast<int>(chance() % 9) - 4);
    if (!faders.empty() && oneOf(8))
        frontPanel().move(any(faders), static_cast<int>(chance() % 4096));
    if (held.size() > 2 || (!held.empty() && oneOf(2))) {
        frontPanel().key(held.back(), false);
        held.pop_back();
    } else if (const Address key = any(keys); !frontPanel().isHeld(key)) {
        frontPanel().key(key, true);
        held.push_back(key);
    }
}

// The switcher may tell at any time that something is on or off.
void RandomOperator::report(peer::Mainframe& mainframe)
{
    const TCmdDestObj address{static_cast<u8>(chance() % (CD_HALF_ME + 1)), static_cast<u8>(chance())};
    const CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(address);
    const u8 kw = static_cast<u8>(1 + chance() % 0xFF);
    const Keyword* const row = object != nullptr && kw <= object->GetLastKeyword() ? object->row(kw) : nullptr;
    const bool isSwitch =
        row != nullptr && row->rule.kind == Rule::onOff && row->field.size == 1 && row->field.count == 1;
    if (isSwitch && mainframe.waitForPanel(0))
        mainframe.set(address, kw, static_cast<u8>(chance() % 2));
}

// Who was away has had no power: what is told meanwhile would be lost to the panel for good. So would be much that is
// told at once, so the mainframe takes its time for the commands that wait.
void RandomOperator::comeBack(peer::Mainframe& mainframe)
{
    mainframe.answerTicks = 1;
    mainframe.refusesCommands = false;
    mainframe.plug(true);
    if (std::exchange(isAway, false))
        mainframe.restart();
}

void RandomOperator::upset(peer::Mainframe& mainframe)
{
    comeBack(mainframe);
    switch (chance() % 6) {
    case 0:
        mainframe.answerTicks = static_cast<int>(1 + chance() % 20);
        break;
    case 1:
        mainframe.refusesCommands = true;
        break;
    case 2:
        mainframe.plug(false);
        isAway = true;
        break;
    case 3:
        mainframe.restart();
        break;
    default:
        break;
    }
}

std::string RandomOperator::shown() const
{
    std::ostringstream all;
    all << std::hex;
    for (const Address lamp : lamps)
        if (panelLamps().GetLamp(lamp) > Lit || isLit(lamp))
            all << "lamp 0x" << lamp << (panelLamps().GetLamp(lamp) > Lit ? " blinks\n" : "\n");
    for (const Address display : displays)
        all << "display 0x" << display << ' ' << text(display) << '\n';
    return all.str();
}

// Nothing moves by itself any more.
void RandomOperator::calm(peer::Mainframe& mainframe)
{
    constexpr int MINUTE = 12'000, OPTIONS_TICKS = 600;  // the panel looks at its options every 2.5 s
    constexpr Address FIRST_AXIS = 0x5700;               // of the joystick, which springs back to its middle
    constexpr int AT_REST = 2048;
    for (; !held.empty(); held.pop_back())
        frontPanel().key(held.back(), false);
    for (const Address axis : faders)
        if (axis >= FIRST_AXIS)
            frontPanel().move(axis, AT_REST);
    comeBack(mainframe);
    panelState().personal->maKEMemoAttachmentBlinking = 0;
    CMaKEMemo::GetInstance()->StopPlay();
    for (u8 me = CD_PP; me <= CD_HALF_ME; ++me)
        CCommandSender().Send(TO_MAINFRAME, AC_EVENT, {me, CMemo::INSTANCE}, CMemo::Operation, u8{CMemo::STOP});
    CCommandSender().Send(TO_MAINFRAME, AC_EVENT, {CD_MASTER_MEMORY, 0}, CMemo::Operation, u8{CMemo::STOP});
    stopMachines(mainframe);
    taskDelay(OPTIONS_TICKS);
    EXPECT_TRUE(mainframe.waitForPanel(MINUTE)) << "the panel has not come back";
    CControlpanelHardware::GetInstance()->SetTestMode(CControlpanelHardware::USER_MODE);
    taskDelay(OPTIONS_TICKS);
}

// Where the panel's model is not that of the mainframe, in values that lamps tell. The panel sets those of the half M/E
// right when it loads them.
std::string RandomOperator::differences(peer::Mainframe& mainframe)
{
    std::ostringstream text;
    for (const TCmdDestObj address : mainframe.objects()) {
        const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(address);
        const peer::Unit& unit = mainframe.unit(address);
        for (int kw = 1; address.cd < CD_HALF_ME && kw <= object->keywordTable().last; ++kw) {
            const Keyword* const row = object->row(static_cast<u8>(kw));
            if (row == nullptr || row->rule.kind == Rule::range)
                continue;
            for (int i = 0; row->field.state == State::operational && i < row->field.count; ++i)
                if (const Number own = object->value(row->field, i), its = unit.value(static_cast<u8>(kw), i); own != its)
                    text << object->GetName() << ' ' << kw << '[' << i << "]: " << own << ", not " << its << '\n';
        }
    }
    return text.str();
}

void RandomOperator::operate(peer::Mainframe& mainframe, int touches)
{
    constexpr int BETWEEN_LOOKS = 2000;
    using electronics::Kind;
    const auto fitted = [](Kind kind) { return frontPanel().fitted(kind); };
    keys = fitted(Kind::key);
    digipots = fitted(Kind::digipot);
    faders = fitted(Kind::fader);
    lamps = fitted(Kind::lamp);
    displays = fitted(Kind::display);
    onAirSource(CD_PP, 1).isOnAir = true;
    for (int i = 0; i < touches && !HasFailure(); ++i) {
        touch();
        if (oneOf(4))
            report(mainframe);
        if (oneOf(100))
            upset(mainframe);
        if (oneOf(300))
            board::set("dil", std::to_string(JOYSTICK | EXTENDED_AUX | (oneOf(2) ? ON_AIR_STRIPS : 0)));
        taskDelay(static_cast<int>(chance() % 12));
        if (i % BETWEEN_LOOKS != BETWEEN_LOOKS - 1 && i != touches - 1)
            continue;
        SCOPED_TRACE("after " + std::to_string(i + 1) + " touches");
        calm(mainframe);
        EXPECT_EQ(differences(mainframe), "");
        const std::string before = shown();
        panelRouter().DriveControlAreaGroups();
        look();
        EXPECT_EQ(shown(), before);
        mainframe.takeCommands();
    }
    EXPECT_EQ(contents("/ramdisk/error.log").find("Assert"), std::string::npos) << contents("/ramdisk/error.log");
}

INSTANTIATE_TEST_SUITE_P(On, RandomOperator,
                         testing::Values(16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28, 30, 31));

}  // namespace

TEST_P(RandomOperator, FindsNothingLitThatIsNotSo)
{
    constexpr int SHORT_RUN = 400;
    work([&](peer::Mainframe& mainframe) { operate(mainframe, setting("TOUCHES", SHORT_RUN)); });
}
