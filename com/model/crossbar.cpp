/*
 * Keeps the two main bus selections of an M/E and, for both, a hold flag per memory. Program and
 * preset are handled by their rows alone. The hold keywords go through setHold and answerHold,
 * which share GetMemoHoldOffset to turn a memory's address into an index of the flag arrays.
 */
#include "com/model/crossbar.h"

#include "com/memory/memory.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

const KeywordTable& CCrossbar::keywords()
{
    using T = TCrossbar;
    static constexpr Step hold = call<&CCrossbar::setHold>, tell = call<&CCrossbar::answerHold>;
    // clang-format off
    static constexpr Keyword rows[] = {
        {SetProgram,  AT(T, program),     input()},
        {SetPreset,   AT(T, preset),      input()},
        {FillSource,  {}},
        {KeySource,   {}},
        {MemoPgmHold, AT(T, programHold), onOff,   0, {.actuate = hold, .answer = tell}},
        {MemoPstHold, AT(T, presetHold),  onOff,   0, {.actuate = hold, .answer = tell}},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {{SetProgram, 1, "CCrossbar :: KwSetProgram\n", TraceLine::actuated}};
    static constexpr KeywordTable table(records<T>(), rows, MemoPstHold, usual, allOperational, {}, traces);
    return table;
}

// Gives 1 for the master memory, told by its cd alone, and 0 for the memory with this M/E's own cd
// and the instance CMemo::INSTANCE. Another M/E's memory gives -1, which must not be used as an
// index.
int CCrossbar::GetMemoHoldOffset(TCmdDestObj memory) const
{
    return memory.cd == CD_MASTER_MEMORY ? 1 : memory == TCmdDestObj{address.cd, CMemo::INSTANCE} ? 0 : -1;
}

// The data begins with the address of the memory. The same reader then goes on to apply(), which
// finds the value behind the address. An unknown memory is refused before a flag is touched.
void CCrossbar::setHold(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const int memory = GetMemoHoldOffset(data.take<TCmdDestObj>());
    memory >= 0 ? apply(row, msg, data, memory) : msg.refuse();
}

// One request brings two answers, the M/E's own memory first and then the master; cd and co in
// front of the flag tell them apart.
void CCrossbar::answerHold(CVideoObjectMsg& msg, const Keyword& row)
{
    const TCmdDestObj memories[] = {{address.cd, CMemo::INSTANCE}, CMemo::MASTER};
    for (const TCmdDestObj memory : memories)
        answer(msg, std::array{memory.cd, memory.co, static_cast<u8>(value(row.field, GetMemoHoldOffset(memory)))});
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CCrossbar::OnShowState()
{
    const auto& [program, preset, reserved1, programHold, presetHold, reserved2] = record<TCrossbar>();
    io::printf("\n\n-----Crossbar M/E%x STATE--------------------------------------------------\n"
               "memoPgmHoldME    =%02x, memoPstHoldME    =%02x\nmemoPgmHoldMASTER=%02x, memoPstHoldMASTER=%02x\n"
               "Program: %08x\nPreset : %08x\n"
               "--------------------------------------------------------------------------\n",
               address.cd, programHold[0], presetHold[0], programHold[1], presetHold[1], program.number(),
               preset.number());
    return true;
}

static void CrsbLEDDiag(u8)
{
    io::printf("\n+TOP LED----------------------+---------------+-----------+-----------+"
               "\n|      |       | Set  |  Set  |      | -- X --|           | --- X --- |"
               "\n|      |       |Progr.|Preset |      |  |  |  |  |  |  |  |  |  |  |  |"
               "\n+-----------------------------+---------------+-----------+-----------+");
}
SHELL_COMMAND(CrsbLEDDiag);
