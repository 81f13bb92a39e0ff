/*
 * Serves a mask bus's source, clip and gain from a keyword table, and lets the transition with the
 * same address.cd decide when they may change. ParseMessage asks isFree before it hands on a
 * message for one of these keywords. The transition is looked up on each call, so no copy of its
 * state is kept here.
 */
#include "com/model/mask_bus.h"

#include "com/core/database.h"
#include "com/model/transition.h"
#include "platform/io/io.h"

const KeywordTable& CMaskBus::keywords()
{
    using T = TMaskBus;
    // clang-format off
    static constexpr Keyword rows[] = {
        {Input, AT(T, source), input(plainInputs), 0, {marked}},
        {Clip,  AT(T, clip),   range(0, 4095),      2048},
        {Gain,  AT(T, gain),   range(0, 4095)},
    };
    static constexpr TraceLine traces[] = {
        {Clip, 3, "MaskCLIP   = %04x\n", TraceLine::actuated},
        {Gain, 3, "MaskGAIN   = %04x\n", TraceLine::actuated},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T>(), rows, Gain, unmarked, allOperational, refusedAsError, traces);
    return table;
}

// A transition missing from the database counts as a bus in use.
bool CMaskBus::isFree() const
{
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({address.cd, CTransi::INSTANCE});
    return transition != nullptr && transition->MaskBusActive();
}

// While key 3 is in use only a plain check gets through, and what the mainframe answers: a recall may tell the bus's
// source before it tells that the bus is free.
void CMaskBus::ParseMessage(CVideoObjectMsg& msg)
{
    const bool isCheck = msg.bfd.check && !msg.bfd.drive;
    // Keywords past Gain are not in this table and pass whatever the bus's state; a refused
    // message ends here.
    if (msg.kw > keywordTable().last || isFree() || msg.argumentClass == AC_ANSWER || isCheck)
        CVideoObject::ParseMessage(msg);
}

bool CMaskBus::OnShowState()
{
    const TMaskBus& bus = record<TMaskBus>();
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({address.cd, CTransi::INSTANCE});
    // Without a transition an empty record is shown; masking with 0xFFFF below keeps a negative
    // value to four digits, -1 as ffff.
    const TTransi none{}, &state = transition != nullptr ? transition->record<TTransi>() : none;
    io::printf("\n-----MaskBus%x STATE--------------------------------------------------\n"
               "CLIP = %04x | GAIN = %04x | SOURCE = %08x\nlayered = %i| isNlKey3 = %i | isMaskBus = %i\n",
               address.cd, bus.clip & 0xFFFF, bus.gain & 0xFFFF, bus.source.number(), state.layered,
               state.nonLayeredKey3, isFree());
    return true;
}
