/*
 * Keeps one object number for each kind and checks it when it is read, not when it is written.
 * workedOn() notes that the kind was asked for, puts a number outside its row's ranges back to the
 * default, and lets the row's function answer with another object where there is one. workOn()
 * stores a choice, and delegate() also makes the panel follow.
 */
#include "menu/params/worked_on.h"

#include "com/core/shared_numbers.h"
#include "com/memory/memory.h"
#include "com/model/keyer.h"
#include "menu/runtime/command.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/hardware/model.h"
#include "panel/state/in_use.h"
#include "panel/state/panel_state.h"

#include <algorithm>
#include <array>

namespace {

constexpr int MENU_PANEL = CControlpanelState::MENU_PANEL;

u8 shownME(u8) { return panelState().shownME(MENU_PANEL); }

// The pages have a keyer of their own. Beside a menu panel they go with its keys, unless they are locked.
bool isKeyerLocked = false;
// The panel state counts keyers through all M/Es, so the remainder gives the place within the
// shown one. A lock holds only while its keyer is in use there.
u8 shownKeyer(u8 own)
{
    const u8 me = panelState().shownME(MENU_PANEL);
    return !hasMenuPanel() || (isKeyerLocked && isKeyerInUse({me, own}))
               ? own
               : static_cast<u8>(FIRST_KEYER + panelState().keyerOf(me, MENU_PANEL) % KEYERS_OF_ME);
}
// Asks for the M/E through workedOn(), so asking for a channel marks the M/E as asked for too.
u8 usedChannel(u8 channel) { return inUse({workedOn(Last::ME), channel}).co; }
u8 leadingChannel(u8 channel) { return inUse({CD_RECORDER, channel}).co; }

struct Row {
    u8 TControlPanel::*place;
    struct {
        u8 first, last;
    } valid[2];  // the first one is also the default; an empty second one is {1, 0}
    // Changes only the answer: the stored number stays as it is.
    u8 (*instead)(u8 object) = nullptr;
};
constexpr Row rows[]{
    {&TControlPanel::norvexYMPDelegation, {{0, 4}, {1, 0}}, shownME},
    {&TControlPanel::lastWipe, {{16, 17}, {24, 27}}},
    {&TControlPanel::lastKey, {{32, 35}, {1, 0}}, shownKeyer},
    {&TControlPanel::lastColBGD, {{1, 3}, {153, 153}}},
    {&TControlPanel::lastTEChannel, {{161, 164}, {177, 180}}, usedChannel},
    {&TControlPanel::lastAux, {{1, 48}, {1, 0}}},
    {&TControlPanel::lastInput, {{0, 255}, {1, 0}}},
    {&TControlPanel::lastRRChannel, {{16, 21}, {1, 0}}, leadingChannel},
    {&TControlPanel::lastVTREmu, {{1, 5}, {1, 0}}},
    {&TControlPanel::lastMachine, {{1, 4}, {1, 0}}},
    {&TControlPanel::lastEditor, {{1, 4}, {1, 0}}},
    {&TControlPanel::lastSubstab, {{1, 15}, {1, 0}}},
    {&TControlPanel::lastAuxCp, {{1, 4}, {1, 0}}},
    {&TControlPanel::lastTally, {{0, 4}, {1, 0}}},
    {&TControlPanel::lastScalar, {{1, 32}, {1, 0}}},
    {&TControlPanel::lastCpAuxCp, {{33, 42}, {1, 0}}},
    {nullptr, {{MASTER_MEMORY, MASTER_MEMORY}, {CMemo::INSTANCE, CMemo::INSTANCE}}},
};
// Only the count is checked. The rows must also be in the order of Last, as the kind is the index.
static_assert(std::size(rows) == static_cast<std::size_t>(Last::MEMORY) + 1);

const Row& rowOf(Last kind) { return rows[static_cast<std::size_t>(kind)]; }

unsigned askedFor = 0;  // a bit for each kind
unsigned bitOf(Last kind) { return 1u << static_cast<unsigned>(kind); }

// What has no place there isn't kept over a restart.
u8& placeOf(const Row& row)
{
    // The place is found by the row's distance from the start, so the reference must point into
    // rows and not to a copy.
    static std::array<u8, std::size(rows)> others{};
    return row.place ? panelState().chosen.*row.place : others[static_cast<std::size_t>(&row - rows)];
}

}  // namespace

bool isAskedFor(Last kind) { return askedFor & bitOf(kind); }
void forgetAskedFor() { askedFor = 0; }
LookAside::LookAside() : before(askedFor) {}
// Drops the marks made in the meantime, but keeps those from before.
LookAside::~LookAside() { askedFor = before; }

u8 workedOn(Last kind)
{
    askedFor |= bitOf(kind);
    const Row& row = rowOf(kind);
    u8& stored = placeOf(row);
    const bool isValid =
        std::ranges::any_of(row.valid, [&](const auto& part) { return stored >= part.first && stored <= part.last; });
    // The default is written back, so a wipe of 20, which lies between 16 to 17 and 24 to 27,
    // becomes 16 for good.
    if (!isValid)
        stored = row.valid[0].first;
    return row.instead ? row.instead(stored) : stored;
}

const char* nameOfME(u8 me)
{
    constexpr const char* s_meNames[]{"PP", "ME1", "ME2", "ME3", "MEh"};
    // There is no range check: me must be 0 to 4.
    return s_meNames[me];
}
const char* nameOfME() { return nameOfME(workedOn(Last::ME)); }

bool isOnMEh() { return workedOn(Last::ME) == CD_HALF_ME; }

void workOn(Last kind, u8 object)
{
    placeOf(rowOf(kind)) = object;
    // Beside a menu panel the panel's keys must change as well, otherwise shownKeyer() would go on
    // answering with their old keyer.
    if (const u8 me = panelState().shownME(MENU_PANEL); kind == Last::KEY && hasMenuPanel())
        panelState().chooseKeyer(me, KEYERS_OF_ME * me + object - FIRST_KEYER);
    ++panelState().choices;
}

bool canWorkOnKeyer(u8 object) { return !hasMenuPanel() || isKeyerInUse({workedOn(Last::ME), object}); }

void lockKeyer(bool isLocked)
{
    const LookAside aside;
    // The keyer on show is stored before the lock changes, as from then on the answer may come
    // from lastKey. The LookAside keeps this from marking the page.
    panelState().chosen.lastKey = workedOn(Last::KEY);
    isKeyerLocked = isLocked;
}

namespace {

void delegateSection(DelegatedSection section, const TDelegation& object)
{
    CYMCommand command(AC_SET_ABSOLUTE, PanelObject::ADDRESS, PanelObject::AutoDelegation);
    for (const u8 byte : {static_cast<u8>(section), object.cd, object.co, object.keyword, object.option})
        command.put(byte);
    command.Send(TO_SELF);
}

}  // namespace

void delegate(Last kind, u8 object)
{
    // Stored first, so that what follows already finds the new object. Kinds other than keys and
    // transform channels end here.
    workOn(kind, object);
    if (kind == Last::KEY)
        delegateSection(DelegatedSection::KEYER, {workedOn(Last::ME), object});
    else if (kind == Last::TRANSFORM_CHANNEL)
        movePositionerTo(object);
}

void delegatePositioner(const TDelegation& object) { delegateSection(DelegatedSection::POSITIONER, object); }
