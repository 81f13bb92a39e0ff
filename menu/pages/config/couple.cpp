// What follows what: an M/E the buses of another one, and an aux bus any other bus. A substitution table may put other
// sources in place of those that the followed bus has.
#include "com/core/shared_numbers.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/me_settings.h"
#include "com/system/system.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"

namespace {

// --- M/Es ---

constexpr Lines mes{
    .count = [] { return isHDMainframe() ? 5 : 4; },
    .at = [](int row) { return Line{.value = row, .cd = row}; },
};
// The row number itself serves as the M/E's number, as mes sets value and cd to it.
constexpr Behaviour meName{
    .show = [](Look& cell, const Control& control) { cell.text = nameOfME(static_cast<u8>(control.line)); },
};

// --- aux buses ---

constexpr int NOTHING = -1;
// Packs two numbers into the one value that a popup element can carry: co above, kw in the low
// byte. A kw over 255 would spill into co. The press of the followed cell takes them apart again.
constexpr int within(int co, int kw) { return co << 8 | kw; }
// Keyers 1 to 4 become 0x20 to 0x23.
constexpr int keyer(int number) { return 0x1F + number; }
// The values must agree with what the coupling record holds, as the cell finds its text by
// comparing them. The empty element ends the list.
constexpr CYMPopupElement s_coupleToCOKWListME[]{
    {"Program", "", 0, within(1, CCrossbar::SetProgram)},
    {"Preset", "", 0, within(1, CCrossbar::SetPreset)},
    {"Key 1 Key", "", 0, within(keyer(1), CKey::KeySource)},
    {"Key 1 Fill", "", 0, within(keyer(1), CKey::FillSource)},
    {"Key 2 Key", "", 0, within(keyer(2), CKey::KeySource)},
    {"Key 2 Fill", "", 0, within(keyer(2), CKey::FillSource)},
    {"Key 3 Key", "", 0, within(keyer(3), CKey::KeySource)},
    {"Key 3 Fill", "", 0, within(keyer(3), CKey::FillSource)},
    {"Key 4 Key", "", 0, within(keyer(4), CKey::KeySource)},
    {"Key 4 Fill", "", 0, within(keyer(4), CKey::FillSource)},
    {},
};
// Pins the packing at both ends of the list: 1 * 256 + 1 = 257, and 0x23 * 256 + 2 = 35 * 256 + 2
// = 8962.
static_assert(within(1, CCrossbar::SetProgram) == 257 && within(keyer(4), CKey::FillSource) == 8962);

// Reads the whole coupling record of the bus that the cell stands for. A bus without an object
// yields an empty record instead of an error.
TAuxCoupled couplingOf(const Control& cell)
{
    const CMessageTarget* const bus = CYMParameter(cell.parm).GetObject();
    return bus ? bus->record<TAuxBusApplication>().coupled : TAuxCoupled{};
}
// All three numbers have to be zero for "not coupled"; a cd of zero alone doesn't mean that. The
// substitution table is not looked at.
bool isCoupled(const TAuxCoupled& coupled)
{
    return coupled.bus.cd != 0 || coupled.bus.co != 0 || coupled.keyword != 0;
}

// Sends the record as a whole, so a caller who wants to change one part must first read the
// others, or they are overwritten.
void couple(const CYMParameter& bus, const TAuxCoupled& coupled)
{
    bus.SendRecord(AC_SET_ABSOLUTE, CAuxCrosspoint::CoupledTo, coupled);
}

// The units whose buses can be followed. PP, the half M/E and Aux are offered in any case, ME1 to
// ME3 only where the system has them. The values are cd numbers, and NOTHING is -1 so that it
// can't be mistaken for one of them.
Choices units()
{
    Choices all;
    all.Add("none", "", NOTHING);
    for (const u8 me : {CD_PP, CD_ME1, CD_ME2, CD_ME3})
        if (me == CD_PP || CSystem::GetInstance()->MEAvailable(me))
            all.Add(nameOfME(me), "", me);
    all.Add(nameOfME(CD_HALF_ME), "", CD_HALF_ME);
    all.Add("Aux", "", CD_AUX_BUS);
    return all;
}
// Packed like the M/E list, so that the press can unpack either in the same way: Aux 3 has 3 in
// the upper byte and SetAux in the lower.
Choices auxBuses()
{
    Choices all;
    for (int bus = 1; bus <= auxBusLines.count(); ++bus)
        all.Add("Aux " + std::to_string(bus), "", within(bus, CAuxCrosspoint::SetAux));
    return all;
}

// Shows the followed bus, and on a press asks in two steps: first the unit, then the bus within
// it. Cancelling either step leaves the coupling as it was.
constexpr Behaviour followed{
    .show =
        [](Look& cell, const Control& control) {
            const TAuxCoupled now = couplingOf(control);
            // A coupling that matches neither an aux bus nor a list element therefore shows as an
            // empty cell.
            cell.text.clear();
            if (isCoupled(now) && now.bus.cd == CD_AUX_BUS)
                cell.text = "Aux " + std::to_string(now.bus.co);
            // The loop also reaches the closing empty element, whose text is null; testing
            // each.text keeps that from being appended to the name.
            for (const CYMPopupElement& each : s_coupleToCOKWListME)
                if (each.text && isCoupled(now) && now.bus.cd <= CD_HALF_ME &&
                    each.value == within(now.bus.co, now.keyword))
                    cell.text = std::string(nameOfME(now.bus.cd)) + " " + each.text;
        },
    .press =
        [](const Control& control) {
            const CYMParameter bus(control.parm);
            const TAuxCoupled present = couplingOf(control);
            const auto unit = pick("Select bus", units(), isCoupled(present) ? int{present.bus.cd} : NOTHING);
            if (!unit)
                return;
            // An empty record replaces everything, the substitution table included.
            if (*unit == NOTHING)
                return couple(bus, {});
            // The present place is handed over for preselection even if another unit was just
            // chosen.
            const auto place = pick("Select bus", *unit == CD_AUX_BUS ? auxBuses() : Choices(s_coupleToCOKWListME),
                                    within(present.bus.co, present.keyword));
            if (!place)
                return;
            TAuxCoupled next = couplingOf(control);  // its table may be another one now
            // Takes apart what within() packed: 8962 gives co 35 and, by the cast to u8, keyword
            // 2, which is the fill of key 4.
            next.bus = {static_cast<u8>(*unit), static_cast<u8>(*place >> 8)};
            next.keyword = static_cast<u8>(*place);
            couple(bus, next);
        },
};
// Blanks the mode of a bus that follows nothing; otherwise the text stays as it came.
constexpr Behaviour onlyCoupled{.show = [](Look& cell, const Control& control) {
    if (!isCoupled(couplingOf(control)))
        cell.text.clear();
}};
// Shows and changes the table alone. As couple() writes the whole record, the press puts the new
// number into a record read after the choice, not before it.
constexpr Behaviour substitution{
    .show =
        [](Look& cell, const Control& control) {
            const TAuxCoupled now = couplingOf(control);
            // An empty cell means that the bus isn't coupled, "none" that it is coupled without a
            // table.
            cell.text = !isCoupled(now) ? "" : now.substTable == 0 ? "none" : nameOfSubstitution(now.substTable);
        },
    .press =
        [](const Control& control) {
            const auto table =
                pick("Select substitution table", substitutions(control), couplingOf(control).substTable);
            if (!table)
                return;
            TAuxCoupled next = couplingOf(control);  // it may follow another bus now, or none
            next.substTable = static_cast<u8>(*table);
            couple(CYMParameter(control.parm), next);
        },
};

}  // namespace

// clang-format off
const Page CYMenuConfigMECouple{
    .id = MID_CONFIG_ME_COUPLE,
    .base = &CYMenuConfigBase,
    .title = "ME Couple",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, mes), {
                label({0, 0, 75}, "").as(meName),
                popup({75, 0, 100}, "Select ME to follow", {MOT_MEMISC, CMeMisc::MeCoupleTo}),
                popup({175, 0, 175}, "Select substitution table", {MOT_MEMISC, CMeMisc::MeCoupleSubstPgmPst}).offers(substitutions),
                popup({350, 0, 175}, "Select substitution table", {MOT_MEMISC, CMeMisc::MeCoupleSubstKey}).offers(substitutions),
            }},
            label({12, 10, 70}, "ME").left(),
            label({87, 10, 70}, "follows").left(),
            label({187, 10, 150}, "SubsTab Pgm/Pst").left(),
            label({362, 10, 150}, "SubsTab Key/Fill").left(),
            modify({87, 282}, "Modify\nME", 1),
            modify({187, 282}, "Modify\nST P/P", 2),
            modify({362, 282}, "Modify\nST K/F", 3),
        }},
    },
};

// The two label cells carry the CoupleMode parameter to reach the bus's object. What they show
// comes from its coupling record, and what they change is sent under CoupledTo.
const Page CYMenuConfigAuxCouple{
    .id = MID_CONFIG_AUX_COUPLE,
    .base = &CYMenuConfigBase,
    .title = "Aux Couple",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, auxBusLines), {
                label({0, 0, 100}, "").as(numbered<"Aux ">),
                label({100, 0, 150}, {MOT_AUX, CAuxCrosspoint::CoupleMode}).as(followed),
                popup({250, 0, 125}, "Select couple mode", {MOT_AUX, CAuxCrosspoint::CoupleMode}).as(onlyCoupled),
                label({375, 0, 150}, {MOT_AUX, CAuxCrosspoint::CoupleMode}).as(substitution),
            }},
            label({12, 10, 90}, "Aux bus").left(),
            label({112, 10, 140}, "Coupled To").left(),
            label({262, 10, 115}, "Mode").left(),
            label({387, 10, 140}, "Subst. Table").left(),
            modify({112, 282}, "Modify\nBus", 1),
            modify({262, 282}, "Modify\nMode", 2),
            modify({387, 282}, "Modify\nSubstab", 3),
        }},
    },
};
