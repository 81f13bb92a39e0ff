#include "menu/pages/memory/memory.h"

#include "menu/params/worked_on.h"

bool isOnMasterMemory() { return workedOn(Last::MEMORY) == MASTER_MEMORY; }

const Page CYMenuEditEMemBase{
    .titleNow = [] { return std::string(isOnMasterMemory() ? "Master" : nameOfME()) + " E-Mem - "; },
    .controls =
        {
            tab({5, 405}, "Define\nMemo", MID_EMEM_DEFINE_MEMO),
            tab({95, 405}, "Timeline", MID_EMEM_SAVE_RECALL),
        },
};
