#include "panel/state/switcher.h"

#include "com/core/database.h"
#include "com/core/keywords.h"

// The system object holds what the mainframe has told of its hardware, a byte for each option. As long as nothing is
// known, everything is there.
static int option(int number)
{
    constexpr u8 HW_OPTIONS = 49;
    const CMessageTarget* const system = CDataBase::GetInstance()->GetEntryMsgTarget({CD_SYSTEM, 1});
    const bool isKnown = system != nullptr && system->row(HW_OPTIONS) != nullptr;
    return isKnown ? static_cast<int>(system->value(HW_OPTIONS, number)) : 0xFF;
}

bool isMEAvailable(int me)
{
    constexpr int PRESENT = 24, MAINFRAME_TYPE = 28;
    if (me < 0 || me >= CD_HALF_ME)
        return me == CD_HALF_ME;
    const int count = option(MAINFRAME_TYPE) & 15;
    return me < (count == 0 ? 4 : count) && option(PRESENT + me) != 0;
}

bool hasFourthKeyer(int me)
{
    constexpr int KEY4_FULL = 55, HD_KEY4 = 113;
    return ((option(KEY4_FULL) | option(HD_KEY4)) >> (me & 7) & 1) != 0;
}

bool isLayered(int me)
{
    constexpr u8 TRANSITION = 8, LAYERED = 1;
    const CMessageTarget* const transition =
        CDataBase::GetInstance()->GetEntryMsgTarget({static_cast<u8>(me), TRANSITION});
    return transition != nullptr && transition->value(LAYERED) != 0;
}
