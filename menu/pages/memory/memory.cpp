/*
 * Tells the pages of the effects memories which memory is worked on, whether a register is edited
 * in it, and which register to show. Each answer is worked out afresh, so nothing is kept here
 * between calls, and a memory that doesn't exist counts as not edited.
 */
#include "menu/pages/memory/memory.h"

#include "com/core/database.h"
#include "com/system/system.h"
#include "menu/params/worked_on.h"

bool isOnMasterMemory() { return workedOn(Last::MEMORY) == MASTER_MEMORY; }
const CMemo* memoryNow()
{
    return CDataBase::GetInstance()->GetEntry(CYMParameter(memory(CMemo::Operation)).GetAddress());
}
bool isAmericanMemory() { return CSystem::GetInstance()->IsAmericanizedTMem(); }
bool isStandardMemory() { return !isAmericanMemory(); }
bool isEdited()
{
    const CMemo* const memory = memoryNow();
    return memory && memory->record<TMemoState>().operationMode == CMemo::EDIT;
}
int shownSequence()
{
    const CMemo* const memory = memoryNow();
    // 0 is a register too, so -1 says that there is none to show.
    if (!memory)
        return -1;
    const TMemoState& state = memory->record<TMemoState>();
    return isEdited() ? state.prstRegisterIndex : state.pgmRegisterIndex;
}
int showProgramRegister()
{
    const CMemo* const memory = memoryNow();
    if (!memory)
        return 0;
    const TMemoState& state = memory->record<TMemoState>();
    if (isEdited())
        return state.prstRegisterIndex;
    // Preset follows program, and only a difference is sent: with program 5 and preset 3, preset
    // is set to 5, and 5 is answered without waiting for the change.
    if (state.pgmRegisterIndex != state.prstRegisterIndex)
        tellMemory(AC_SET_ABSOLUTE, CMemo::Select, CMemo::PRESET, state.pgmRegisterIndex);
    return state.pgmRegisterIndex;
}

// clang-format off
const Page CYMenuEditEMemBase{
    .titleNow = [] { return std::string(isOnMasterMemory() ? "Master" : nameOfME()) + " E-Mem - "; },
    .controls = {
        tab({5, 405}, "Define\nMemo", MID_EMEM_DEFINE_MEMO),
        tab({95, 405}, "Timeline", MID_EMEM_TIMELINE),
    },
};

const Page CYMenuEditEMemTimelineTabs{
    .base = &CYMenuEditEMemBase,
    .title = "Timeline",
    .controls = {
        tab({368, 408}, "Show\nText", MID_EMEM_SHOW_TEXT),
        tab({458, 408}, "Show\nTimeline", MID_EMEM_SHOW_TIMELINE),
        tab({548, 408}, "Save\nRecall", MID_EMEM_SAVE_RECALL),
    },
};
// clang-format on
