// The sixteen memory keys of extended panels: macros, the registers of a memory, or further sources for the bus. They
// have four pages.

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/system/system.h"
#include "panel/areas/aux/aux_section.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/hardware/displays.h"
#include "panel/memory/macros.h"

#include <algorithm>

using Section = CAUXGroup;

static constexpr int PAGES = 4, KEYS = 16, MASTER = 5, END = 68;

// --- what they are for -----------------------------------------------------------------------------------------------

// By the place of the keys that choose it; -1: these do nothing.
static constexpr int USES[] = {Section::MACROS, Section::REGISTERS, -1, -1, Section::SIGNALS, Section::OUTPUTS};

static constexpr Range useOf(int number)
{
    const Range all[] = {{Section::MACROS, Section::REGISTERS - 1},
                         {Section::REGISTERS, Section::SIGNALS - 1},
                         {Section::SIGNALS, Section::OUTPUTS - 1},
                         {Section::OUTPUTS, END - 1}};
    for (const Range one : all)
        if (one.has(number))
            return one;
    return all[0];
}

// Signals follow the bus: they are those of the M/E from which it has some.
int CAUXGroup::memoryUse() const
{
    const u8* const place = &panelState().chosen.auxMemoDelegation;
    const int chosen = std::min<int>(*place, ::END - 1), page = levels.shown(place) % PAGES;
    return (useOf(chosen).first == SIGNALS ? SIGNALS + PAGES * signalME() : chosen - chosen % PAGES) + page;
}

static void choose(Section& section, int use) { section.levels.choose(&panelState().chosen.auxMemoDelegation, use); }

void CmdFunc_MemoDel(Section& section, const Touch& touch)
{
    const int use = USES[touch.index];
    if (use < 0 || (use == Section::SIGNALS && CSystem::GetInstance()->IsNorvexMF()))
        return;
    if (use == Section::SIGNALS)
        section.chooseSignalME(CD_PP);
    choose(section, use);
}

bool isMemoryUse(const Section& section, const Place& place)
{
    return USES[place.index] == useOf(section.memoryUse()).first;
}

// The half M/E has no key: it comes when the lit one is pressed once more.
void CmdFunc_MemoME(Section& section, const Touch& touch)
{
    const int now = section.memoryUse(), first = useOf(now).first, pressed = touch.argument + touch.index;
    if (first == Section::MACROS || (pressed == MASTER && first != Section::REGISTERS))
        return;
    const int me = (now - first) / PAGES == pressed ? int{CD_HALF_ME} : pressed;
    if (first == Section::SIGNALS)
        section.chooseSignalME(static_cast<u8>(me));
    u8& chosen = panelState().chosen.auxMemoDelegation;
    chosen = static_cast<u8>(first + PAGES * me + chosen % PAGES);  // a page that is held lies over it still
}

bool isMemoryME(const Section& section, const Place& place)
{
    const int now = section.memoryUse(), first = useOf(now).first;
    return first != Section::MACROS && (now - first) / PAGES == place.argument + place.index;
}

void CmdFunc_MemoLevel(Section& section, const Touch& touch)
{
    const int now = section.memoryUse(), page = now % PAGES, pressed = touch.argument + touch.index,
              next = now - page + (page == pressed ? 0 : pressed);
    if (touch.value == 0)
        section.levels.release(touch.number);
    else if (now < Section::SIGNALS && panelState().personal->momentaryMode != 0)
        section.levels.hold(touch.number, &panelState().chosen.auxMemoDelegation, next);
    else if (now < Section::SIGNALS)
        choose(section, next);
}

bool isMemoryPage(const Section& section, const Place& place)
{
    return section.memoryUse() % PAGES == place.argument + place.index;
}

const char* memoryUseName(const Place& place)
{
    constexpr const char* NAMES[] = {"MACROS", "REG", "", "", "SIGNALS", "OUTPUTS"};
    const bool hasSignals = !CSystem::GetInstance()->IsNorvexMF();
    return USES[place.index] == Section::SIGNALS && !hasSignals ? "" : NAMES[place.index];
}

// Macros belong to no M/E, and only registers are the master memory's too.
const char* memoryMEName(const Section& section, const Place& place)
{
    const int first = useOf(section.memoryUse()).first, me = place.argument + place.index;
    if (first == Section::MACROS || (me == MASTER && first != Section::REGISTERS))
        return "";
    return me == MASTER ? "MASTER" : nameOfMe(static_cast<u8>(me));
}

std::string memoryPageName(const Section& section, const Place& place)
{
    return section.memoryUse() < Section::SIGNALS ? "PAGE " + std::to_string(place.argument + place.index + 1) : "";
}

// --- macros ----------------------------------------------------------------------------------------------------------

static int macroOf(const Place& place)
{
    return KEYS * ((place.delegation - Section::MEMORY_KEYS) % PAGES) + place.index;
}

void CmdFunc_MemoMaKE(const Touch& touch) { CXBarPPGroup::pressMacro(macroOf(touch), {0, 3}); }

Lamp lampOfMacro(const Place& place) { return CMaKEMemo::GetInstance()->lampOf(macroOf(place)); }
Cell nameOfMacro(const Place& place) { return cellOf(CMaKEMemo::GetInstance()->GetMaKEMemoName(macroOf(place))); }

// --- registers -------------------------------------------------------------------------------------------------------

static int registerOf(const Place& place) { return KEYS * place.object.level + place.index; }

Command CmdFunc_MemoTiME(const Place& place) { return recallRegister(place, CMemo::PROGRAM, registerOf(place)); }
Lamp memoryLamp(const Place& place) { return lampOfRegister(place, CMemo::PROGRAM, registerOf(place)); }
Cell memoryName(const Place& place) { return nameOfRegister(place, registerOf(place)); }
