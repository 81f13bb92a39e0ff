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

const Page CYMenuEditEMemBase{
    .titleNow = [] { return std::string(isOnMasterMemory() ? "Master" : nameOfME()) + " E-Mem - "; },
    .controls =
        {
            tab({5, 405}, "Define\nMemo", MID_EMEM_DEFINE_MEMO),
            tab({95, 405}, "Timeline", MID_EMEM_TIMELINE),
        },
};
