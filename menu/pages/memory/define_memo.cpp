// Which objects the registers of a memory control.
#include "com/model/crossbar.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/memory/memory.h"
#include "menu/pages/pages.h"
#include "menu/params/enum_table.h"

namespace {

// The page shows one section of the switcher at a time: an M/E, by its class code, or one of the two others.
enum Section : u8 { INTERNAL = CD_HALF_ME + 1, EXTERNAL };
// One bit for each section, so that .on() can name several at once. The page's layout is 1 <<
// sectionNow(), and a control belongs to the page while its mask has that bit. wholeME leaves out
// the half M/E, which gets no frames for wipes and key wipes; anyME takes it in.
enum Layout : int {
    PP = 1 << CD_PP,
    wholeME = PP | 1 << CD_ME1 | 1 << CD_ME2 | 1 << CD_ME3,
    anyME = wholeME | 1 << CD_HALF_ME,
    internal = 1 << INTERNAL,
    external = 1 << EXTERNAL,
};

// What the operator last turned to, by the popup or an enable button. It outlives the page and may
// name a section that the present memory doesn't offer, so read it through sectionNow().
u8 s_section = CD_PP;

// The memory of an M/E has nothing to do with the other ones.
bool isOffered(int section) { return isOnMasterMemory() || section > CD_HALF_ME || section == workedOn(Last::ME); }

// Reading has a lasting effect: a section that isn't offered is replaced by the M/E worked on. If
// PP was shown for the master memory and the operator turns to the memory of ME1, the next call
// stores CD_ME1 and answers it. The two Misc sections are offered for each memory, so they stay.
u8 sectionNow()
{
    if (!isOffered(s_section))
        s_section = workedOn(Last::ME);
    return s_section;
}

// --- objects ---

using enum CMemo::Members;
// Stands where object() expects a component, for buttons that concern a class as a whole, such as
// an M/E or CD_INPUT.
constexpr u8 WHOLE = WHOLE_CLASS;

// The class code goes into the low byte and the component into the high one: class 5 with
// component 3 gives 5 | 3 << 8 = 773. sectionOf() and showsNumber take the index apart again, so
// they have to change along with it.
constexpr u16 indexOf(u8 cd, u8 co) { return static_cast<u16>(cd | co << 8); }
constexpr Parm object(u8 cd, u8 co) { return memory(CMemo::DefineMemo, indexOf(cd, co)); }
// The index is worked out by a function because the section changes while the page is open. So one
// button serves all M/Es: inME<32> is component 32 of CD_ME1 while ME1 is shown, and of CD_PP
// after the operator turns to PP.
template <u8 co>
constexpr Parm inME{.type = MOT_EMEM, .kw = CMemo::DefineMemo, .element = [] { return indexOf(sectionNow(), co); }};

bool isIncluded(const Parm& parm) { return CYMParameter(parm).GetBoolValue(); }
void include(const Parm& parm, bool isOn) { CYMParameter(parm).SetBoolValue(isOn); }

// --- sections ---

constexpr CYMPopupElement s_popupSectionDelSD[]{
    {"PP", "PP", 0, CD_PP},
    {"ME1", "ME1", 0, CD_ME1},
    {"Misc\nInt", "M Int", 0, INTERNAL},
    {"Misc\nExt", "M Ext", 0, EXTERNAL},
    {},
};
// The values are sections as s_section holds them, so turnsTo can store the choice as it is. The
// empty entry has to stay last: its missing text ends the loop there.
constexpr CYMPopupElement s_popupSectionDelHD[]{
    {"PP", "PP", 0, CD_PP},
    {"ME1", "ME1", 0, CD_ME1},
    {"ME2", "ME2", 0, CD_ME2},
    {"ME3", "ME3", 0, CD_ME3},
    {"MEh", "MEh", 0, CD_HALF_ME},
    {"Misc\nInt", "M Int", 1, INTERNAL},
    {"Misc\nExt", "M Ext", 1, EXTERNAL},
    {},
};

// Turns the page to a section without changing what the memory controls. The popup has no
// parameter behind it; it reads sectionNow() and writes s_section, and the layout follows from
// that.
constexpr Behaviour turnsTo{
    .show =
        [](Look& popup, const Control& control) {
            popup.value = sectionNow();
            for (const CYMPopupElement* each = control.choices; each->text; ++each) {
                if (each->value == popup.value)
                    popup.text = each->text;
                // For the memory of ME1 on an HD mainframe this withholds PP, ME2, ME3 and MEh;
                // the two Misc sections remain.
                if (!isOffered(each->value))
                    popup.withheld.push_back(each->value);
            }
        },
    .choose = [](const Control&, int section) { s_section = static_cast<u8>(section); },
};

// Whoever enables a section sees what belongs to it.
u8 sectionOf(const Parm& parm)
{
    const u8 cd = static_cast<u8>(parm.index);
    constexpr int INTERNAL_BIT = 4;
    // The Misc sections are components 4 and 5 of CD_LOG_OUTMAP: 4 gives INTERNAL + 4 - 4 =
    // INTERNAL, 5 gives INTERNAL + 1 = EXTERNAL. This holds as long as EXTERNAL follows INTERNAL
    // in Section. For other classes the class code is the section itself.
    return cd == CD_LOG_OUTMAP ? static_cast<u8>(INTERNAL + (parm.index >> 8) - INTERNAL_BIT) : cd;
}
// Takes a whole section into the memory or out of it. The button is disabled for a section that
// isn't offered, since sectionNow() would replace that one at once.
constexpr Behaviour enables{
    .show = [](Look& button, const Control& control) { button.disabled |= !isOffered(sectionOf(control.parm)); },
    .press =
        [](const Control& control) {
            include(control.parm, !isIncluded(control.parm));
            // The page turns to the section on each press, also when it has just been taken out.
            s_section = sectionOf(control.parm);
        },
};

// --- the crossbar: a recall may hold what is on program or preset ---

Parm hold(u8 kw)
{
    // The flags are kept apart by kind of memory, index 1 for the master memory and 0 for that of
    // an M/E, and by the section shown.
    return {.type = MOT_XBAR, .kw = kw, .index = static_cast<u16>(isOnMasterMemory()), .cd = sectionNow()};
}

// Hold is the reverse of being recalled. Taking the crossbar in clears both flags, so program and
// preset are recalled together; taking it out sets both.
constexpr Behaviour includesBuses{.press = [](const Control& control) {
    const bool wasIncluded = isIncluded(control.parm);
    for (const u8 kw : {CCrossbar::MemoPgmHold, CCrossbar::MemoPstHold})
        CYMParameter(hold(kw)).SetBoolValue(wasIncluded);
    include(control.parm, !wasIncluded);
}};

// A clear hold flag isn't enough: without the crossbar in the memory neither bus is recalled,
// whatever its flag says.
bool isRecalled(u8 kw) { return isIncluded(inME<CCrossbar::INSTANCE>) && !CYMParameter(hold(kw)).GetBoolValue(); }
// Takes one bus in or out. If X-Bar was switched off before, both hold flags are set; a press on
// Pgm then takes the crossbar in and clears the program flag alone, so Pgm lights up and Pst stays
// dark.
constexpr Behaviour recalls{
    .show = [](Look& button, const Control& control) { button.pressed = isRecalled(control.parm.kw); },
    .press =
        [](const Control& control) {
            const bool wasRecalled = isRecalled(control.parm.kw);
            // Only needed on the way in. On the way out the crossbar stays in the memory, even
            // when both buses are held then.
            if (!wasRecalled)
                include(inME<CCrossbar::INSTANCE>, true);
            CYMParameter(hold(control.parm.kw)).SetBoolValue(wasRecalled);
        },
};

// --- aux buses ---

constexpr int BUSES = 48;

// The component in the high byte is the number of the bus: object(CD_AUX_BUS, 7) shows 7.
constexpr Behaviour showsNumber{.show = [](Look& lamp, const Control& control) {
    lamp.text = std::to_string(control.parm.index >> 8);
    lamp.color = lamp.lit ? ZAF_CLR_LIGHTGREEN : ZAF_CLR_DARKGRAY;
}};
// Places the lamps in four rows of twelve, 20 apart, counting buses from 1. Bus 1 is at x 10, y 0;
// bus 14 has (14 - 1) % 12 = 1 and (14 - 1) / 12 = 1 and is at x 30, y 20; bus 48 is at x 230, y
// 60, above the buttons at y 90.
constexpr Control bus(u8 co)
{
    constexpr int ROW = 12, WIDTH = 20;
    const s16 x = static_cast<s16>(10 + WIDTH * ((co - 1) % ROW));
    const s16 y = static_cast<s16>(WIDTH * ((co - 1) / ROW));
    return lamp({x, y, WIDTH}, "", object(CD_AUX_BUS, co)).left().as(showsNumber);
}

// Lets the operator choose among the 48 buses in one dialog. His marks live in the dialog's table,
// and the memory hears of them only after OK.
constexpr Behaviour choosesBuses{.press = [](const Control&) {
    Choices buses;
    for (int bus = 1; bus <= BUSES; ++bus)
        buses.Add("Aux " + std::to_string(bus), "", bus);
    CYMEnumSelectDlg dialog("Modify AUX buses", buses.Elements(), CYMTable::SM_MULTI);
    // The marks start from what the memory includes now; otherwise OK would take out each bus that
    // the operator didn't mark again.
    for (u8 bus = 1; bus <= BUSES; ++bus)
        dialog.table().SetMultiSelByValue(bus, isIncluded(object(CD_AUX_BUS, bus)));
    if (dialog.Control() != S_DLG_OK)
        return;
    for (u8 bus = 1; bus <= BUSES; ++bus)
        include(object(CD_AUX_BUS, bus), dialog.table().GetMultiSelByValue(bus));
}};

}  // namespace

// clang-format off
const Page CYMenuEditEMemDefineMemo{
    .id = MID_EMEM_DEFINE_MEMO,
    .base = &CYMenuEditEMemBase,
    .title = "Define Memo",
    .layout = [] { return 1 << sectionNow(); },
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            popup({10, 4}, "Select E-Mem Section").of(s_popupSectionDelHD).as(turnsTo).when(isHDMainframe),
            popup({10, 4}, "Select E-Mem Section").of(s_popupSectionDelSD).as(turnsTo).when(isSDMainframe),
        }},
        {frame({130, 50, 500, 80}, "").when(isHDMainframe), {
            toggle({5, 5, 70}, "Enable\nPP", object(CD_PP, WHOLE)).as(enables),
            toggle({75, 5, 70}, "Enable\nME1", object(CD_ME1, WHOLE)).as(enables),
            toggle({145, 5, 70}, "Enable\nME2", object(CD_ME2, WHOLE)).as(enables),
            toggle({215, 5, 70}, "Enable\nME3", object(CD_ME3, WHOLE)).as(enables),
            toggle({285, 5, 70}, "Enable\nMEh", object(CD_HALF_ME, WHOLE)).as(enables),
            toggle({355, 5, 70}, "Enable\nMscInt", object(CD_LOG_OUTMAP, 4)).as(enables),
            toggle({425, 5, 70}, "Enable\nMscExt", object(CD_LOG_OUTMAP, 5)).as(enables),
        }},
        {frame({130, 50, 410, 90}, "").when(isSDMainframe), {
            toggle({10, 10}, "Enable\nPP", object(CD_PP, WHOLE)).as(enables),
            toggle({110, 10}, "Enable\nME1", object(CD_ME1, WHOLE)).as(enables),
            toggle({210, 10}, "Enable\nMisc Int", object(CD_LOG_OUTMAP, 4)).as(enables),
            toggle({310, 10}, "Enable\nMisc Ext", object(CD_LOG_OUTMAP, 5)).as(enables),
        }},
        {frame({10, 150, 80, 250}, "Crossbar").on(anyME), {
            toggle({5, 5, 70}, "X-Bar", inME<CCrossbar::INSTANCE>).as(includesBuses),
            toggle({5, 80, 70}, "Pgm", {MOT_XBAR, CCrossbar::MemoPgmHold}).as(recalls),
            toggle({5, 155, 70}, "Pst", {MOT_XBAR, CCrossbar::MemoPstHold}).as(recalls),
        }},
        {frame({105, 150, 155, 175}, "Keyers").on(anyME), {
            toggle({5, 5, 70}, "Key 1", inME<32>),
            toggle({80, 5, 70}, "Key 2", inME<33>),
            toggle({5, 80, 70}, "Key 3", inME<34>),
            toggle({80, 80, 70}, "Key 4", inME<35>),
        }},
        {frame({275, 150, 155, 175}, "Key Wipes").on(wholeME), {
            toggle({5, 5, 70}, "Key\nWipe 1", inME<24>),
            toggle({80, 5, 70}, "Key\nWipe 2", inME<25>),
            toggle({5, 80, 70}, "Key\nWipe 3", inME<26>),
            toggle({80, 80, 70}, "Key\nWipe 4", inME<27>),
        }},
        {frame({445, 150, 80, 175}, "Wipes").on(wholeME), {
            toggle({5, 5, 70}, "Wipe 1", inME<16>),
            toggle({5, 80, 70}, "Wipe 2", inME<17>),
        }},
        {frame({540, 150, 80, 250}, "Ext DSK").on(PP), {
            toggle({5, 5, 70}, "Ext\nDSK 1", object(CD_PP, 36)),
            toggle({5, 80, 70}, "Ext\nDSK 2", object(CD_PP, 37)),
            toggle({5, 155, 70}, "Ext\nDSK 3", object(CD_PP, 38)),
        }},
        toggle({110, 330, 70}, "Transi", inME<8>).on(anyME).when(isSDMainframe),
        toggle({185, 330, 70}, "Util\nBus", inME<96>).on(anyME).when(isSDMainframe),
        toggle({280, 330, 70}, "YUV\nCorr", inME<2>).on(anyME).when(isSDMainframe),
        toggle({355, 330, 70}, "RGB\nCorr", inME<4>).on(anyME).when(isSDMainframe),
        toggle({450, 330, 70}, "DPM\nEff #", inME<160>).on(anyME).when(isSDMainframe),
        toggle({95, 330, 70}, "Transi", inME<8>).on(anyME).when(isHDMainframe),
        toggle({169, 330, 70}, "Util\nBus 1", inME<96>).on(wholeME).when(isHDMainframe),
        toggle({243, 330, 70}, "Util\nBus 2", inME<97>).on(wholeME).when(isHDMainframe),
        toggle({317, 330, 70}, "YUV\nCorr", inME<2>).on(anyME).when(isHDMainframe),
        toggle({391, 330, 70}, "RGB\nCorr", inME<4>).on(wholeME).when(isHDMainframe),
        toggle({465, 330, 70}, "DPM\nEff #", inME<160>).on(wholeME).when(isHDMainframe),
        {frame({10, 150, 80, 250}, "Col Gen").on(internal), {
            toggle({5, 5, 70}, "Col 1", object(CD_COLOR_BACKGROUND, 1)),
            toggle({5, 80, 70}, "Col 2", object(CD_COLOR_BACKGROUND, 2)),
            toggle({5, 155, 70}, "Col 3", object(CD_COLOR_BACKGROUND, 3)),
        }},
        {frame({100, 150, 155, 175}, "RAMRec Channels").on(internal).when(isSDMainframe), {
            toggle({5, 5, 70}, "RAM 1", object(CD_RECORDER, 16)),
            toggle({80, 5, 70}, "RAM 2", object(CD_RECORDER, 17)),
            toggle({5, 80, 70}, "RAM 3", object(CD_RECORDER, 18)),
            toggle({80, 80, 70}, "RAM 4", object(CD_RECORDER, 19)),
        }},
        {frame({265, 150, 305, 250}, "AUX Buses").on(internal).when(isSDMainframe), {
            toggle({5, 5, 70}, "Aux 1", object(CD_AUX_BUS, 1)),
            toggle({80, 5, 70}, "Aux 2", object(CD_AUX_BUS, 2)),
            toggle({155, 5, 70}, "Aux 3", object(CD_AUX_BUS, 3)),
            toggle({230, 5, 70}, "Aux 4", object(CD_AUX_BUS, 4)),
            toggle({5, 80, 70}, "Aux 5", object(CD_AUX_BUS, 5)),
            toggle({80, 80, 70}, "Aux 6", object(CD_AUX_BUS, 6)),
            toggle({155, 80, 70}, "Aux 7", object(CD_AUX_BUS, 7)),
            toggle({230, 80, 70}, "Aux 8", object(CD_AUX_BUS, 8)),
            toggle({5, 155, 70}, "Aux 9", object(CD_AUX_BUS, 9)),
            toggle({80, 155, 70}, "Aux 10", object(CD_AUX_BUS, 10)),
            toggle({210, 155}, "All", object(CD_AUX_BUS, AUX_BUSES)),
        }},
        toggle({105, 330, 70}, "Input\nCorr", object(CD_INPUT, WHOLE)).on(internal).when(isSDMainframe),
        toggle({180, 330, 70}, "AUX\nCorr", object(CD_AUX_CORRECTION, WHOLE)).on(internal).when(isSDMainframe),
        {frame({180, 150, 155, 250}, "RAMRec Channels").on(internal).when(isHDMainframe), {
            toggle({5, 5, 70}, "RAM 1", object(CD_RECORDER, 16)),
            toggle({80, 5, 70}, "RAM 2", object(CD_RECORDER, 17)),
            toggle({5, 80, 70}, "RAM 3", object(CD_RECORDER, 18)),
            toggle({80, 80, 70}, "RAM 4", object(CD_RECORDER, 19)),
            toggle({5, 155, 70}, "RAM 5", object(CD_RECORDER, 20)),
            toggle({80, 155, 70}, "RAM 6", object(CD_RECORDER, 21)),
        }},
        {frame({345, 150, 260, 190}, "AUX Buses").on(internal).when(isHDMainframe), {
            list({15, 90}, "Modify", "", {}).as(choosesBuses),
            toggle({115, 90}, "All", object(CD_AUX_BUS, AUX_BUSES)),
            bus(1), bus(2), bus(3), bus(4), bus(5), bus(6), bus(7), bus(8), bus(9), bus(10), bus(11), bus(12),
            bus(13), bus(14), bus(15), bus(16), bus(17), bus(18), bus(19), bus(20), bus(21), bus(22), bus(23), bus(24),
            bus(25), bus(26), bus(27), bus(28), bus(29), bus(30), bus(31), bus(32), bus(33), bus(34), bus(35), bus(36),
            bus(37), bus(38), bus(39), bus(40), bus(41), bus(42), bus(43), bus(44), bus(45), bus(46), bus(47), bus(48),
        }},
        toggle({100, 176, 70}, "Input\nCorr", object(CD_INPUT, WHOLE)).on(internal).when(isHDMainframe),
        toggle({100, 251, 70}, "AUX\nCorr", object(CD_AUX_CORRECTION, WHOLE)).on(internal).when(isHDMainframe),
        {frame({10, 150, 455, 250}, "External AUX Buses").on(external), {
            toggle({5, 5, 70}, "EAux\n1", object(CD_AUX_BUS, 0x91)),
            toggle({80, 5, 70}, "EAux\n2", object(CD_AUX_BUS, 0x92)),
            toggle({155, 5, 70}, "EAux\n3", object(CD_AUX_BUS, 0x93)),
            toggle({230, 5, 70}, "EAux\n4", object(CD_AUX_BUS, 0x94)),
            toggle({305, 5, 70}, "EAux\n5", object(CD_AUX_BUS, 0x95)),
            toggle({5, 80, 70}, "EAux\n6", object(CD_AUX_BUS, 0x96)),
            toggle({80, 80, 70}, "EAux\n7", object(CD_AUX_BUS, 0x97)),
            toggle({155, 80, 70}, "EAux\n8", object(CD_AUX_BUS, 0x98)),
            toggle({230, 80, 70}, "EAux\n9", object(CD_AUX_BUS, 0x99)),
            toggle({305, 80, 70}, "EAux\n10", object(CD_AUX_BUS, 0x9A)),
            toggle({5, 155, 70}, "EAux\n11", object(CD_AUX_BUS, 0x9B)),
            toggle({80, 155, 70}, "EAux\n12", object(CD_AUX_BUS, 0x9C)),
            toggle({155, 155, 70}, "EAux\n13", object(CD_AUX_BUS, 0x9D)),
            toggle({230, 155, 70}, "EAux\n14", object(CD_AUX_BUS, 0x9E)),
            toggle({305, 155, 70}, "EAux\n15", object(CD_AUX_BUS, 0x9F)),
            toggle({380, 80, 70}, "All", object(CD_AUX_BUS, ROUTER_BUSES)),
        }},
        {frame({475, 150, 155, 175}, "Machine Ctrl").on(external), {
            toggle({5, 5, 70}, "Mach\n1", object(CD_RECORDER, 1)),
            toggle({80, 5, 70}, "Mach\n2", object(CD_RECORDER, 2)),
            toggle({5, 80, 70}, "Mach\n3", object(CD_RECORDER, 3)),
            toggle({80, 80, 70}, "Mach\n4", object(CD_RECORDER, 4)),
        }},
        {frame({475, 335, 155, 100}, "Ext DVE").on(external), {
            toggle({5, 5, 70}, "DVE 1", object(CD_DVE, 1)),
            toggle({80, 5, 70}, "DVE 2", object(CD_DVE, 2)),
        }},
    },
};
// clang-format on
