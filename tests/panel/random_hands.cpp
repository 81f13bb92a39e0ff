/*
 * Plays an operator who touches the fitted controls at random, and then compares the panel with
 * the mainframe. lookAround() fills the lists that touch() and shown() draw from, so it has to run
 * first: any() takes a remainder by the size of its list. touch() leaves keys down in held, while
 * report() switches values from the mainframe's side. expectTrue() ends such a run: calm() lets
 * the keys go and stops what runs, differences() compares the two models, and lamps and displays
 * must read the same after being driven anew.
 */
#include "tests/panel/random_hands.h"

#include "com/core/database.h"
#include "com/devices/transport.h"
#include "com/memory/memory.h"
#include "com/messages/video_object.h"
#include "com/model/transition.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/router.h"
#include "panel/memory/macros.h"
#include "panel/state/panel_state.h"
#include "tests/ticks.h"

#include <sstream>

void RandomHands::lookAround()
{
    using electronics::Kind;
    const auto fitted = [](Kind kind) { return frontPanel().fitted(kind); };
    keys = fitted(Kind::key);
    digipots = fitted(Kind::digipot);
    faders = fitted(Kind::fader);
    lamps = fitted(Kind::lamp);
    displays = fitted(Kind::display);
}

// Up to three keys at once.
void RandomHands::touch()
{
    // Turns by -4 to 4. The cast comes before the subtraction, as an unsigned 0 - 4 would wrap.
    if (!digipots.empty() && oneOf(8))
        frontPanel().turn(any(digipots), static_cast<int>(chance() % 9) - 4);
    if (!faders.empty() && oneOf(8))
        frontPanel().move(any(faders), static_cast<int>(chance() % 4096));
    // With three keys down one is let go in any case, with one or two about every other time. The
    // last one pressed goes first.
    if (held.size() > 2 || (!held.empty() && oneOf(2))) {
        frontPanel().key(held.back(), false);
        held.pop_back();
    } else if (const Address key = any(keys); !frontPanel().isHeld(key)) {
        frontPanel().key(key, true);
        held.push_back(key);
    }
}

// The switcher may tell at any time that something is on or off.
void RandomHands::report(peer::Mainframe& mainframe)
{
    const TCmdDestObj address{static_cast<u8>(chance() % (CD_HALF_ME + 1)), static_cast<u8>(chance())};
    const CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(address);
    const u8 kw = static_cast<u8>(1 + chance() % 0xFF);
    // A random address may name no object, and a keyword beyond the last has no row to ask for.
    const Keyword* const row = object != nullptr && kw <= object->GetLastKeyword() ? object->row(kw) : nullptr;
    // The report is a single byte, 0 or 1, so it suits just those fields that have one element of
    // one byte.
    const bool isSwitch =
        row != nullptr && row->rule.kind == Rule::onOff && row->field.size == 1 && row->field.count == 1;
    if (isSwitch && mainframe.waitForPanel(0))
        mainframe.set(address, kw, static_cast<u8>(chance() % 2));
}

std::string RandomHands::shown(bool (*counts)(Address address)) const
{
    std::ostringstream all;
    all << std::hex;
    // Blinking is told as such even in its dark phase, so two texts taken at different moments can
    // be compared.
    for (const Address lamp : lamps)
        if (counts(lamp) && (panelLamps().GetLamp(lamp) > Lit || isLit(lamp)))
            all << "lamp 0x" << lamp << (panelLamps().GetLamp(lamp) > Lit ? " blinks\n" : "\n");
    for (const Address display : displays)
        if (counts(display))
            all << "display 0x" << display << ' ' << text(display) << '\n';
    return all.str();
}

// Nothing moves by itself any more.
void RandomHands::calm(peer::Mainframe& mainframe)
{
    constexpr int OPTIONS_TICKS = 600;  // the panel looks at its options every 2.5 s
    for (; !held.empty(); held.pop_back())
        frontPanel().key(held.back(), false);
    for (const Address axis : faders)
        if (electronics::isJoystick(axis))
            frontPanel().move(axis, electronics::FADER_MIDDLE);
    panelState().personal->maKEMemoAttachmentBlinking = 0;
    CMaKEMemo::GetInstance()->StopPlay();
    for (int turn = 0; turn < 2; ++turn) {  // the network may lose one
        for (u8 me = CD_PP; me <= CD_HALF_ME; ++me) {
            CCommandSender().Send(TO_MAINFRAME, AC_EVENT, {me, CTransi::INSTANCE}, CTransi::AllStop);
            CCommandSender().Send(TO_MAINFRAME, AC_EVENT, {me, CMemo::INSTANCE}, CMemo::Operation, u8{CMemo::STOP});
        }
        CCommandSender().Send(TO_MAINFRAME, AC_EVENT, {CD_MASTER_MEMORY, 0}, CMemo::Operation, u8{CMemo::STOP});
        // A dynamic_cast of null gives null, so addresses that the panel has no object for are
        // passed over like other devices.
        for (const TCmdDestObj address : mainframe.objects())
            if (const CMessageTarget* object = CDataBase::GetInstance()->GetEntryMsgTarget(address);
                dynamic_cast<const CVqVtrDev*>(object))
                CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, address, CVqVtrDev::TapeMotion, u8{TAPE_STOP});
        taskDelay(OPTIONS_TICKS / 2);
    }
    // The keys may have taken the panel out of normal work, so the mode is set when it is back.
    EXPECT_TRUE(waitFor(MINUTE, [] { return operationPhase == OP_NORMAL; })) << "the panel has not come back";
    CControlpanelHardware::GetInstance()->SetTestMode(CControlpanelHardware::USER_MODE);
    taskDelay(OPTIONS_TICKS);
}

// Where the panel's model is not that of the mainframe, in values that lamps tell. The panel sets those of the half M/E
// right when it loads them.
std::string RandomHands::differences(peer::Mainframe& mainframe)
{
    std::ostringstream text;
    for (const TCmdDestObj address : mainframe.objects()) {
        const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget(address);
        const peer::Unit& unit = mainframe.unit(address);
        // The counter is an int, for a u8 would wrap to 0 after a last keyword of 255 and the loop
        // would not end.
        for (int kw = 1; address.cd < CD_HALF_ME && kw <= object->keywordTable().last; ++kw) {
            const Keyword* const row = object->row(static_cast<u8>(kw));
            if (row == nullptr || row->rule.kind == Rule::range)
                continue;
            for (int i = 0; row->field.state == State::operational && i < row->field.count; ++i)
                if (const Number own = object->value(row->field, i), its = unit.value(static_cast<u8>(kw), i);
                    own != its)
                    text << object->GetName() << ' ' << kw << '[' << i << "]: " << own << ", not " << its << '\n';
        }
    }
    return text.str();
}

void RandomHands::expectTrue(peer::Mainframe& mainframe)
{
    calm(mainframe);
    EXPECT_EQ(differences(mainframe), "");
    // Taken before the areas drive their lamps again: a lamp that was out of date changes then and
    // shows up as a difference.
    const std::string before = shown();
    panelRouter().DriveControlAreaGroups();
    look();
    EXPECT_EQ(shown(), before);
}
