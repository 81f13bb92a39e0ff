#include "com/system/mainframe_misc.h"

const KeywordTable& CMFMisc::keywords()
{
    static constexpr Keyword rows[] = {
        {Reset, {.manner = unmarked, .actuate = call<&CMFMisc::noteReset>}},
        {InvalidateUndoReset, {.manner = unmarked, .actuate = call<&CMFMisc::forgetReset>}},
    };
    static constexpr KeywordTable table(records<TMFMisc>(), rows, DefineDefault, usual, allOperational,
                                        refusedOnConsole);
    return table;
}

// The mainframe answers a reset when it has carried it out.
void CMFMisc::noteReset(CVideoObjectMsg& msg, const Keyword&) { isUndoResetEnabled |= msg.argumentClass == AC_ANSWER; }
