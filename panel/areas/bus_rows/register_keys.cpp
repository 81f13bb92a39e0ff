// In place of sources, a row may select registers of a memory: of the M/E's own, or of the application's. The program
// row recalls, the preset row prepares.

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/model.h"

// They are counted over the keys that this panel has, and over the shift levels.
static int registerOf(const Place& place)
{
    const int keys = panelKeys().sources, column = place.index - (CXBarGroup::KEYS - keys);
    return column < 0 ? -1 : place.delegation % CXBarGroup::LEVELS * keys + column;
}

static const CMemo* memoryOf(const Place& place) { return CDataBase::GetInstance()->GetEntry(place.object.address()); }

static CMemo::Side sideOf(const CXBarGroup& section, const Place& place)
{
    const bool isFirstRow = CXBarGroup::rowOf(place.number) == PROGRAM_ROW;
    return isFirstRow != panelState().IsPstAbovePgm(section.row) ? CMemo::PROGRAM : CMemo::PRESET;
}

// A sequence begins at once, a snapshot is selected and recalled by the mainframe.
Command recallRegister(const Place& place, int side, int number)
{
    const CMemo* const memory = memoryOf(place);
    constexpr int ALL_OF_IT = 0xFE, WITHOUT_NAME = 0xFF;
    const u8 type = memory != nullptr ? memory->registerAt(number).registerType : u8{EMPTY_REGISTER};
    if (type == EMPTY_REGISTER)
        return {};
    return side == CMemo::PROGRAM && type != SNAPSHOT ? event(CMemo::RecallSnapshot, number, ALL_OF_IT, WITHOUT_NAME)
                                                      : set(CMemo::Select, side, number);
}

// What runs on program blinks.
Lamp lampOfRegister(const Place& place, int side, int number)
{
    const CMemo* const memory = memoryOf(place);
    if (memory == nullptr)
        return Dark;
    const TMemoState& state = memory->record<TMemoState>();
    const bool isOnProgram = side == CMemo::PROGRAM;
    const int shown = isOnProgram ? state.pgmRegisterIndex : state.prstRegisterIndex;
    if (number != shown || memory->registerAt(shown).registerType == EMPTY_REGISTER)
        return Dark;
    return isOnProgram && memory->isRunning() ? Slow : Lit;
}

// Snapshots have large letters.
Cell nameOfRegister(const Place& place, int number)
{
    const CMemo* const memory = memoryOf(place);
    if (memory == nullptr)
        return BLANK;
    const TRegisterListEntry& entry = memory->registerAt(number);
    return entry.registerType == EMPTY_REGISTER
               ? BLANK
               : cellOf(shortNameOf(entry), entry.registerType == SNAPSHOT ? Letters::upper : Letters::lower);
}

Command CmdFunc_RecallSnapshot(const CXBarGroup& section, const Place& place)
{
    return recallRegister(place, sideOf(section, place), registerOf(place));
}

Lamp registerLamp(const CXBarGroup& section, const Place& place)
{
    if (const int shift = CXBarGroup::shiftOf(place.index); shift != 0)
        return Lamp(shift == section.GetBusRowLevel(CXBarGroup::rowOf(place.number)));
    return lampOfRegister(place, sideOf(section, place), registerOf(place));
}

Cell registerName(const CXBarGroup&, const Place& place)
{
    const int shift = CXBarGroup::shiftOf(place.index);
    return shift != 0 ? shiftName(shift) : nameOfRegister(place, registerOf(place));
}
