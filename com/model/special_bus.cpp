/*
 * Gives a bus a single operational value, its source, which a message may set to a plain input,
 * and prints that source as eight hexadecimal digits.
 */
#include "com/model/special_bus.h"

#include "platform/io/io.h"

const KeywordTable& CSpecBus::keywords()
{
    static constexpr Keyword rows[] = {{Input, AT(TSpecBus, source), input(plainInputs), 0, {answered}}};
    static constexpr KeywordTable table(records<TSpecBus>(), rows, 2, usual, allOperational, refusedAsError);
    return table;
}

bool CSpecBus::OnShowState()
{
    io::printf("\n-----SpecBus%x STATE--------------------------------------------------\nSOURCE = %08x\n", address.cd,
               record<TSpecBus>().source.number());
    return true;
}
