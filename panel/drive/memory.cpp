#include "com/memory/memory.h"

#include "panel/memory/register_entry.h"

// The keypads follow the register that runs, and an entry ends when the mainframe has done what it asked for.
void CMemo::drive(const CVideoObjectMsg& msg)
{
    if (RegisterEntry* const entry = registerEntry(address); entry != nullptr)
        entry->follow(msg.kw);
}
