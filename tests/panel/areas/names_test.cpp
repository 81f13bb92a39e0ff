// Every key bears the name of what it does: on all types of panel, in all their layouts and on their levels. What a
// name promises is written down here once more, from the operator's side. Then each key is pressed, and what has
// reached the mainframe or changed in the panel's memory must keep the promise. A key without a name does nothing.
//
// The lamp of the key tells that it has done it. No two keys of a line have the same name. A key that chooses a bus
// leads the sources to the bus of its name, and a display that names something means what the mainframe calls so.

#include "board/peer.h"
#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/system/system.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/section.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/router.h"
#include "panel/state/fields.h"
#include "panel/state/key_functions.h"
#include "panel/state/panel_state.h"
#include "platform/electronics/controls.h"
#include "platform/electronics/wiring.h"
#include "tests/panel/story.h"

#include <algorithm>
#include <regex>

using electronics::Kind;

namespace {

// --- what names promise ---------------------------------------------------------------------------------------------

// In an effect, @ stands for the M/E in the section's name as the mainframe writes it, % for the row of the panel as
// its memory does, and # for the number in the key's name; #+5 is five more, and ~ the number as two bytes. "FIELD=5"
// is what the memory holds afterwards, "FIELD:" that it has changed, and "on" what the section works on.
struct Promise {
    // The three texts are regular expressions. Section and name must match as a whole, and the
    // first line that fits is taken, so a special line has to stand above a general one. The
    // effect is merely searched for in what was seen. An empty effect is found in anything: such a
    // line just says that the name is known. The table of displays further down uses the same
    // type, but there the effect is a format that takes over parts of the name.
    const char *section, *name, *effect;
};
// clang-format off
constexpr Promise PROMISES[] = {
    {"bus rows|aux buses", "2ND|3RD", "Level\\w*:"},
    {"bus rows", "SHOW (2ND|3RD)", "XBarInputLevel%:"},
    {"bus rows", "(SHOW )?KEY (2ND|3RD)", "XBar\\w*Level\\w*:"},
    {"bus rows", "KEY 3/4", "XBarKeyBusDel%:"},
    {"bus rows", "(PGM/)?PST ROWS", "xbarKeybusPreset\\w+Enabled%:"},
    {"bus rows", "MEMO", "XBarExtra%:"},
    {"bus rows", "KEY ([1-4])", "on @_KEY#$"},
    {"bus rows", "AU?X([0-9]+)", "MaKEAUXDelegation=#;"},
    {"bus rows", "RAM([1-6])", "MaKEAUXDelegation=#+59;"},
    {"bus rows", "MACROS", "MaKEAUXDelegation=0;"},
    {"bus rows", "MACRO", "MaKE:"},
    {"bus rows", "PAUSE", "MaKE=1;"},

    {"bus rows", "PPU1", "MaKEAUXDelegation=69;"},
    {"bus rows", "M([123])U1", "MaKEAUXDelegation=#+69;"},
    {"bus rows", "MACRO (REC|DEL)|SHIFT", ""},

    {"transition", "CUT", "event @_TRANSI 6: 00|event \\w*MEMO 2: 1"},
    {"transition", "AUTO", "event @_TRANSI 5: 00|event \\w*MEMO 2: 2"},
    {"transition", "CUT KEY ([1-4])", "event @_TRANSI 6: 0#+2"},
    {"transition", "AUTO KEY ([1-4])", "event @_TRANSI 5: 0#+2"},
    {"transition", "CUT FTB", "event @_TRANSI 6: 07"},
    {"transition", "AUTO FTB", "event @_TRANSI 5: 07"},
    {"transition", "CUT FTB (PP|ME[123])", "event (PP|ME#)_TRANSI 6: 07"},
    {"transition", "AUTO FTB (PP|ME[123])", "event (PP|ME#)_TRANSI 5: 07"},
    {"transition", "CUT FTB MEH", "event HALF_TRANSI 6: 07"},
    {"transition", "AUTO FTB MEH", "event HALF_TRANSI 5: 07"},
    {"transition", "BGD( [AB])?", "set @_TRANSI 3 = 06"},
    {"transition", "KEY 1", "set @_TRANSI 3 = 08"},
    {"transition", "KEY 2", "set @_TRANSI 3 = 10"},
    {"transition", "KEY 3", "set @_TRANSI 3 = 20"},
    {"transition", "KEY 4", "set @_TRANSI 3 = 40"},
    {"transition", "EXT DSK 1", "set @_TRANSI 3 = 00 01"},
    {"transition", "EXT DSK 2", "set @_TRANSI 3 = 00 02"},
    {"transition", "EXT DSK 3", "set @_TRANSI 3 = 00 04"},
    {"transition", "MISC 1", "set @_TRANSI 3 = 00 20"},
    {"transition", "MISC 2", "set @_TRANSI 3 = 00 40"},
    {"transition", "PRIO", "set @_TRANSI 3 = .. .. 01"},
    {"transition", "MIX", "set @_TRANSI 4\\[0\\] = 1;"},
    {"transition", "ADD", "set @_TRANSI 4\\[0\\] = 2;"},
    {"transition", "WIPE 1", "set @_TRANSI 4\\[0\\] = 3;"},
    {"transition", "WIPE 2", "set @_TRANSI 4\\[0\\] = 4;"},
    {"transition", "DVE", "set @_TRANSI 4\\[0\\] = 5;"},
    {"transition", "V-FADE ([1-4])", "set @_TRANSI 7\\[0\\] = (0|#);"},
    {"transition", "TRANS PVW", "set @_TRANSI 16 = "},
    {"transition", "LIMIT SET", "set @_TRANSI 19 = "},
    {"transition", "LIMIT ON", "set @_TRANSI 20 = "},
    {"transition", "LOOP", "set @_TRANSI 26 = "},
    {"transition", "DUR", "TransDur\\w+:"},
    {"transition", "HALF M/E", " (%|norvexYMP)Delegation:"},
    {"transition", "GPO ([1-8])", "event GPO# 8"},
    {"transition", "SIMUL (MASTER|SLAVE)", ""},
    {"transition", "SHOW MACROS", ""},

    {"keyers", "KEY ([1-4])", "on @_KEY#$"},
    {"keyers", "DSK ([5-7])", "on EXT_DSK#-4$"},
    {"keyers", "CUT", "event @_TRANSI 6: 0[3-6]"},
    {"keyers", "AUTO", "event @_TRANSI 5: 0[3-6]"},
    {"keyers", "2ND", "KeyDelegationLevel%:"},
    {"keyers", "ADD KEY", "set @_KEY. 1 = (3|19);"},
    {"keyers", "LUM KEY", "set @_KEY. 1 = 2;"},
    {"keyers", "CHR KEY", "set @_KEY. 1 = 1;"},
    {"keyers", "PATT 1", "set @_KEY. 1 = 4;"},
    {"keyers", "PATT 2", "set @_KEY. 1 = 5;"},
    {"keyers", "MASK KEY", "set @_KEY. 1 = 6;"},
    {"keyers", "SPLIT|KEY BUS", "set @_KEY. 4 = "},
    {"keyers", "INV", "set @_KEY. 12 = "},
    {"keyers", "FILL BUS", "set @_KEY. 14 = 0;"},
    {"keyers", "MATTE", "set @_KEY. 14 = "},
    {"keyers", "FREEZE FILL", "set @_KEY. 16 = |on EXT"},
    {"keyers", "FREEZE KEY", "set @_KEY. 17 = |on EXT"},
    {"keyers", "KEY PVW", "set @_KEY. 19 = "},
    {"keyers", "AUTO ALIGN", "set @_KEY. 80 = "},
    {"keyers", "MASK (ON|FRC)", "set @_KEY. 128 = |on EXT"},
    {"keyers", "BORDER", "set @_KEY. 6 = |on EXT|with a recorder"},  // there only masks have one
    {"keyers", "CURSOR|CHR SEL|FGD FADE", ""},  // only with a chroma key
    {"keyers", "DPM|MASK INH", "set @_KEY. |on EXT|on HALF"},
    {"keyers", "KEY PRIO", ""},
    {"keyers", "KEY OVER", "set @_TRANSI (17|18|2)\\["},

    {"downstream keyers", "CUT KEY ([1-4])", "event @_TRANSI 6: 0#+2"},
    {"downstream keyers", "AUTO KEY ([1-4])", "event @_TRANSI 5: 0#+2"},
    {"downstream keyers", "CUT DSK ([56])", "event @_TRANSI 6: 0#+3"},
    {"downstream keyers", "CUT DSK 7", "event @_TRANSI 6: 0a"},
    {"downstream keyers", "AUTO DSK ([56])", "event @_TRANSI 5: 0#+3"},
    {"downstream keyers", "AUTO DSK 7", "event @_TRANSI 5: 0a"},
    {"downstream keyers", "CPL (KEY|DSK) .", "KeyPPCoupled:"},
    {"downstream keyers", "DUR (KEY|DSK) .", "TransDurPP:"},
    {"downstream keyers", "2ND", "KeyPPDSKLevel:"},
    {"downstream keyers", "CPL [48]", "KeyPPCoupled:"},
    {"downstream keyers", "SET UP", ""},
    {"fade to black", "CUT (PP|ME[123])", "event (PP|ME#)_TRANSI 6: 07"},
    {"fade to black", "AUTO (PP|ME[123])", "event (PP|ME#)_TRANSI 5: 07"},

    {"aux buses", "AU?X([0-9]+)", "AuxBusDelegation=#-1;.* on AUXBUS#$"},
    {"aux buses", "EXT([0-9]+)", "AuxBusDelegation=#+89;.* on EABus#-1$"},
    {"aux buses", "DVX1", "AuxBusDelegation=5[12];.* on DVXCHANNEL1$"},
    {"aux buses", "DVX2", "AuxBusDelegation=5[34];.* on DVXCHANNEL2$"},
    {"aux buses", "M2F3", "AuxBusDelegation=85;.* on ME2_KEY3$"},
    {"aux buses", "PAGE .|EXT AUX", "AuxBusDelegation:|AuxMemoDelegation:"},
    {"aux buses", "DVX3", "AuxBusDelegation=5[56];.* on DVXCHANNEL3$"},
    {"aux buses", "DVX4", "AuxBusDelegation=5[78];.* on DVXCHANNEL4$"},
    {"aux buses", "RAM([1-6])", "AuxBusDelegation=#+58;.* on RAMRECCHANNEL#$"},
    {"aux buses", "VSTO", "AuxBusDelegation=48;.* on VIDSTORE$"},
    {"aux buses", "M1F3", "AuxBusDelegation=83;.* on ME1_KEY3$"},
    {"aux buses", "M3F3", "AuxBusDelegation=87;.* on ME3_KEY3$"},
    {"aux buses", "PST", "set \\w+ \\d+ = 01 ff .. 01 02;"},
    {"aux buses", "PGM", "set \\w+ \\d+ = 01 ff .. 01 01;"},
    {"aux buses", "FIL([1-4])", "set \\w+ \\d+ = 01 ff .. 2#-1 01;"},
    {"aux buses", "KEY([1-4])", "set \\w+ \\d+ = 01 ff .. 2#-1 02;"},
    {"aux buses", "M/E ([123])", "AuxDVEDelegation=#;|AuxMemoDelegation:"},
    {"aux buses", "PP", "AuxDVEDelegation=0;|AuxMemoDelegation:"},
    {"aux buses", "MACROS", "AuxMemoDelegation=[0-3];"},
    {"aux buses", "REG", "AuxMemoDelegation=4;"},
    {"aux buses", "SIGNALS", "AuxMemoDelegation=28;"},
    {"aux buses", "OUTPUTS", "AuxMemoDelegation=48;"},
    {"aux buses", "GPI ON", "set DEFAULT 16 = "},
    {"aux buses", "GPO ON", "set DEFAULT 19 = "},
    {"aux buses", "EDIT ON", "set DEFAULT 17 = "},
    {"aux buses", "VTR ON", "set DEFAULT 18 = "},
    {"aux buses", "AUX ON", "set DEFAULT 20 = "},

    {"machines", "TAPE ([1-4])", "ControlDelegation=#-1;.* on VTRCTL#$"},
    {"machines", "DVE ([12])", "ControlDelegation=#+3;.* on DVE#$"},
    {"machines", "MEMO", "ControlDelegation=8;"},
    {"machines", "STOP", "set \\w+ 65 = 0;"},
    {"machines", "PLAY", "set \\w+ 65 = 1;"},
    {"machines", "REV PLAY", "set \\w+ 65 = 2;"},
    {"machines", "FAST FWD", "set \\w+ 65 = 3;"},
    {"machines", "REW", "set \\w+ 65 = 4;"},

    {"machines", "REC", ""},  // together with PLAY

    {"matte", "COLOUR [12]", ""},
    {"matte", "UP|DOWN", "MatteDelegation:"},
    {"matte", "LOCK", "MatteDelegationLocked:"},
    {"matte", "WASH", "set \\w+ \\d+ = 1;"},
    {"matte", "SPEC WASH", "set \\w+ \\d+ = 2;"},
    {"matte", "FLAT", "set \\w+ \\d+ = [03];"},

    {"mask", "UP|DOWN", "MaskDelegation:"},
    {"mask", "BUS", "set \\w+ 129 = 0|on ME"},  // if keyer 3 leaves it
    {"mask", "INV", "set \\w+ 130 = "},
    {"mask", "FORCE FGD", "set \\w+ 131 = "},
    {"mask", "PVW", "set \\w+ 132 = "},
    {"mask", "BOX", "set \\w+ 129 = 1;"},
    {"mask", "PATT 1", "set \\w+ 129 = 2;"},
    {"mask", "PATT 2", "set \\w+ 129 = 3;"},
    {"mask", "STORE", "set \\w+ 129 = 4;"},
    {"mask", "RESET", "event \\w+ 139"},

    {"wipe", "([0-9]+)", "set \\w+_WIPE. 1 = ~;"},
    {"wipe", "USER ([0-9]+)", "set \\w+_WIPE. 3 = #;"},
    {"wipe", "EFF ([0-9]+)", "set \\w+ \\d+ = #;"},
    {"wipe", "PP W1", "WipeDelegation=0;.* on PP_WIPE1$"},
    {"wipe", "PP W2", "WipeDelegation=1;.* on PP_WIPE2$"},
    {"wipe", "ME1 W1", "WipeDelegation=7;.* on ME1_WIPE1$"},
    {"wipe", "ME2 W1", "WipeDelegation=14;.* on ME2_WIPE1$"},
    {"wipe", "ME3 W2", "WipeDelegation=22;.* on ME3_WIPE2$"},
    {"wipe", "ME1 W2", "WipeDelegation=8;.* on ME1_WIPE2$"},
    {"wipe", "ME2 W2", "WipeDelegation=15;.* on ME2_WIPE2$"},
    {"wipe", "ME3 W1", "WipeDelegation=21;.* on ME3_WIPE1$"},
    {"wipe", "DVE ([12])", "on DVE#$"},
    {"wipe", "PATT MEMO", "set \\w+_WIPE. 25 = "},
    {"wipe", "POS", "set \\w+_WIPE. 26 = "},
    {"wipe", "EXT POS", "set \\w+_WIPE. 27 = "},
    {"wipe", "NORM REV", "set \\w+_WIPE. 56 = |ColorFlipFlop|set \\w+_TRANSI "},
    {"wipe", "REV", "set \\w+_WIPE. 57 = |set \\w+_TRANSI "},
    {"wipe", "LEVEL ([12])", "WipeTrickLevel=(0|#);"},
    {"wipe", "USER", "WipeTrickLevel=(0|3);"},
    {"wipe", "RESET", "event \\w+_WIPE. 5"},

    {"positioner", "H LOCK", "PositionerHLock:"},
    {"positioner", "V LOCK", "PositionerVLock:"},
    {"positioner", "Z LOCK", "PositionerZLock:"},
    {"positioner", "DELEG LOCK", "PositionerDelegationLocked:"},
    {"positioner", "MENU", "PositionerMenu:"},

    {"positioner", "CENTRE", "set \\w+ \\d+ = "},
    {"positioner", "WIPE ([12])", "on \\w+_WIPE#$|on SIDEPANEL"},
    {"positioner", "KEY WIPE", "on \\w+_[Kk]WIPE.$|on SIDEPANEL"},
    {"positioner", "DPM", "on \\w*TE_CHAN.$|on SIDEPANEL|on \\w+WIPE"},
    {"positioner", "FIRE|MOUSE .", ""},

    {"M/E delegation", "PP", "shown 0|shown 4"},
    {"M/E delegation", "M/E ([123])", "shown #|shown 4"},
    {"menu panel", "PP", "norvexYMPDelegation=[04];"},
    {"menu panel", "M/E ([123])", "norvexYMPDelegation=(4|#);"},

    {"menu panel", "HOME|LOCK|(LIVE|LAST) PAGE|PAGE .", ""},  // the menu does what they say

    // Digipots. The menu says what its own ones turn.
    {"keyers", "OPAC", "step slowly @_KEY. 13 by 1;"},
    {"keyers", "GAIN", "step slowly @_KEY. 45 by 1;"},
    {"keyers", "CLIP", "step slowly @_KEY. 44 by 1;"},
    {"matte", "SOFT", "step slowly COLBGD1 99 by 1;"},
    {"matte", "POS", "step slowly COLBGD1 100 by 1;"},
    {"matte", "ANGLE", "step slowly COLBGD1 101 by 1;"},
    {"mask", "TOP", "step slowly ME1_KEY1 137 by 1;"},
    {"mask", "LEFT", "step slowly ME1_KEY1 135 by 1;"},
    {"mask", "RIGHT", "step slowly ME1_KEY1 136 by 1;"},
    {"mask", "BOTTOM", "step slowly ME1_KEY1 138 by 1;"},
    {"positioner", "X", "step slowly ME1_WIPE1 20 by ff ff;"},
    {"positioner", "Y", "step slowly ME1_WIPE1 21 by 01 00;"},
    {"menu panel", "[1-4]", ""},

    {"keypad", "([0-9])", ""},  // what a digit does, the question says to which it is the answer
    {"keypad", "BANK ([0-7])", "MEMO 1 = |lamp:"},
    {"keypad", "STORE|EDIT|BANK|CLEAR|ENTER|DUR|UNDO|RELOC|CUT|AUTO|GO TO|TRANS PORT", ""},
    {"keypad", "MACROS", "numPad[0-9\\[\\]]+.selected=8;"},
    {"keypad", "PLAYERS", "numPad[0-9\\[\\]]+.selected=7;"},
    {"keypad", "RAM REC", "numPad[0-9\\[\\]]+.selected=6;"},
    {"keypad", "EFF|MEMO", ""},
    {"keypad", "MISC (INT|EXT)|AUTO RCL", ""},
    {"keypad", "M/E ([123])|PP", "set \\w*MEMO 13 = "},
    {"keypad", "KEY INH", "\\w*MEMO 10 "},
    {"keypad", "BGD INH", "\\w*MEMO 9 "},
};
// clang-format on

// Keys that do their work and may stay dark: they step on, are over at once, ask for something, or the limit of the
// transition hides what they have cut.
constexpr struct {
    // Both are regular expressions that must match as a whole, so one line can stand for several
    // sections, as "matte|mask" does.
    const char *section, *name;
} UNLIT[] = {
    {"bus rows", "PAUSE"},
    {"transition", "CUT.*|AUTO.*|LIMIT SET|GPO ."},
    {"keyers", "AUTO ALIGN|KEY OVER"},
    {"keypad", "[0-9]|CUT|AUTO|UNDO|GO TO|PP|M/E ."},
    {"matte|mask", "UP|DOWN|RESET"},
    {"wipe", "PATT MEMO|RESET|0"},  // two places have no pattern
    {"positioner", "CENTRE"},
};

// Keys that may be without work and so without a name: those that the installation or the operator gives one, and those
// for what isn't fitted.
constexpr struct {
    // Section numbers are without their row, and both ends of a range belong to it. A section may
    // have several lines.
    int section, first, last;
} FREE[] = {
    {electronics::BUSES, 0x00, 0xA2},      {electronics::BUSES, 0xE7, 0xEF},  {electronics::TRANSITION, 0x50, 0x51},
    {electronics::TRANSITION, 0x6A, 0x6B}, {electronics::KEYER, 0x0C, 0x0C},  {electronics::KEYER, 0x14, 0x14},
    {electronics::KEYER, 0x1A, 0x1A},      {electronics::KEYPAD, 0x1F, 0x1F}, {electronics::DSK, 0x21, 0x2F},
    {electronics::AUX, 0x40, 0x40},        {electronics::AUX, 0x5C, 0x7D},    {electronics::AUX, 0xE7, 0xE8},
    {electronics::MACHINES, 0x20, 0x24},   {electronics::MATTE, 0x11, 0x13},  {electronics::POSITIONER, 0x10, 0x13},
};
// The check goes by the place of the key alone. It is asked for keys that turned out to have no
// name, so an entry doesn't forbid a name there.
bool mayBeFree(Address key)
{
    // The row is taken out of the section's number, so that one line in the table serves the same
    // section in each row. The key 0x3160, for instance, is looked up with number 0x60.
    const int section = electronics::withoutRow(key >> 8), number = key & 0xFF;
    return std::ranges::any_of(
        FREE, [=](const auto& some) { return some.section == section && some.first <= number && number <= some.last; });
}

// Displays that show something only with a limit, a downstream keyer or a DVE.
bool mayBeBlank(Address display)
{
    // The address is taken apart as for keys: the section without its row, and the number of the
    // display in the low byte.
    const int section = electronics::withoutRow(display >> 8), number = display & 0xFF;
    return (section == electronics::TRANSITION && number >= 0x10) || (section == electronics::DSK && number == 3) ||
           (section == electronics::POSITIONER && number >= 4);
}

// Keys that choose a bus, whose sources go where the name says.
constexpr const char* BUSES = "AU?X[0-9]+|(RAM|DVX|VST|MPR|MSK|PPU)[0-9O]|M[1-3](U1|F3)";

// What a section works on, by the text on its displays, and how the mainframe calls it. $1 and $2 are parts of the text.
constexpr Promise DISPLAYED[] = {
    {"MATTE_GRP", " Color (.)", "COLBGD$1"},
    {"MATTE_GRP", "Color ?(PP|ME.)", "COLBGD$1"},
    {"MATTE_GRP", " *MPR(.)", "MONTPROC$1"},
    {"MATTE_GRP", " *(PP|ME.) K(.) [FB]", "$1_KEY$2"},
    {"MATTE_GRP", " *(PP|ME.) W(.) B", "$1_WIPE$2"},
    {"MATTE_GRP|TRACKBALL_GRP", ".*DSK([1-4]) .*", "PP_KEY$1"},
    {"MATTE_GRP|TRACKBALL_GRP", ".*DSK5 .*", "EXT_DSK1"},
    {"MATTE_GRP|TRACKBALL_GRP", ".*DSK6 .*", "EXT_DSK2"},
    {"MATTE_GRP|TRACKBALL_GRP", ".*DSK7 .*", "EXT_DSK3"},

    {"MASK_GRP", " *PP MSK5", "EXT_DSK1"},
    {"MASK_GRP", " *PP MSK6", "EXT_DSK2"},
    {"MASK_GRP", " *PP MSK7", "EXT_DSK3"},
    {"MASK_GRP", " *(PP|ME.) MSK(.)", "$1_KEY$2"},

    {"TRACKBALL_GRP", " *(PP|ME.) Wipe(.)", "$1_WIPE$2"},
    {"TRACKBALL_GRP", " *(PP|ME.) Key Wipe (.)", "$1_[Kk]WIPE$2"},
    {"TRACKBALL_GRP", " *(PP|ME.) Key(.) (Cursor|Color|Mask|ShdStor)", "$1_KEY$2"},
    {"TRACKBALL_GRP", " *PP Paint Store", "MASKST_0"},
    {"TRACKBALL_GRP", " *ME(.) Paint Store", "MASKST_$1"},
    {"TRACKBALL_GRP", " *Montage Proc(.)", "MONTPROC$1"},
    {"TRACKBALL_GRP", "VideoStore.*", "VIDSTORE"},
    {"TRACKBALL_GRP", "RAM(.) .*", "RAMRECCHANNEL$1"},
    {"TRACKBALL_GRP", "VTR(.) .*", "VTRCTL$1"},
    {"TRACKBALL_GRP", "C(.).*:.*", "DVXCHANNEL$1"},
    {"TRACKBALL_GRP", "P/P DPM([1-4]) .*", "TE_CHAN$1"},
    {"TRACKBALL_GRP", "P/P DPMG .*", "TE_GLOBAL1"},
    {"TRACKBALL_GRP", "(ME.) DPM([1-4]) .*", "$1_TE_CHAN$2"},
    {"TRACKBALL_GRP", "(ME.) DPMG .*", "$1_TE_GLOBAL1"},
    {"TRACKBALL_GRP", " *Menu Cursor", "SIDEPANEL"},
};

// Puts one text in the place of another wherever it occurs. The text to look for must not be
// empty, since an empty one is found at each position and the loop would not end.
std::string replaced(std::string text, const std::string& from, const std::string& to)
{
    // The search goes on behind what was put in, so a replacement that contains the searched text
    // isn't replaced again.
    for (std::size_t at = text.find(from); at != text.npos; at = text.find(from, at + to.size()))
        text.replace(at, from.size(), to);
    return text;
}

// "#+5" and "#-1" count from the number in the name.
std::string withNumber(std::string effect, int number)
{
    // The low byte comes first, as the mainframe writes numbers of two bytes: 300 is 0x012C and
    // becomes "2c 01". Five characters and the closing zero fit into the eight.
    char bytes[8];
    std::snprintf(bytes, sizeof bytes, "%02x %02x", number & 0xFF, number >> 8 & 0xFF);
    effect = replaced(effect, "~", bytes);
    std::smatch place;
    // Each round turns one # into digits, so the loop comes to an end. For number 2, "#+59"
    // becomes 61. Digits beside the sign stay where they are: "2#-1 01" with number 3 becomes "22
    // 01".
    while (std::regex_search(effect, place, std::regex("#([+-][0-9]+)?")))
        effect = place.prefix().str() + std::to_string(number + (place[1].matched ? std::stoi(place[1]) : 0)) +
                 place.suffix().str();
    return effect;
}

// Finds the line for a name and returns its effect with the number filled in. The signs @ and %
// are left for the caller, who knows the M/E and the row.
std::string promiseOf(const std::string& section, const std::string& name)
{
    for (const Promise& promise : PROMISES) {
        std::smatch parts;
        if (!std::regex_match(section, std::regex(promise.section)) ||
            !std::regex_match(name, parts, std::regex(promise.name)))
            continue;
        // The number is in the last bracket of the pattern, and letters before it are skipped:
        // "AUTO FTB ME2" gives "ME2" and so 2. Without a bracket, or with one that has no digit
        // such as "PP", the number is 0.
        const std::string number = parts.size() > 1 ? parts[parts.size() - 1].str() : "";
        const std::size_t digit = number.find_first_of("0123456789");
        return withNumber(promise.effect, digit != number.npos ? std::stoi(number.substr(digit)) : 0);
    }
    // The sentence is used as a pattern like any other effect. What was seen doesn't contain it,
    // so the check fails and its message says what is to be added to the table.
    return "a line above that says what this name promises";
}

// --- sources: the line says to which bus they go --------------------------------------------------------------------

int inputOf(const std::string& name)  // -1: none that is known by its name
{
    // The table gives the number of the input for a name, and a bracket in the pattern is added to
    // it: "IN07" is 0 + 7, "RAM3" is 136 + 3 = 139, and "M2 A" is 160 + 2 = 162.
    constexpr struct {
        const char* name;
        int first;
    } INPUTS[] = {{"BLCK", 0},     {"IN(..)", 0},       {"VSTO", 128}, {"SPB(.)", 128},     {"RAM(.)", 136},
                  {"COLT", 153},   {"COL(.)", 143},     {"PP A", 160}, {"M([123]) A", 160}, {"MEHA", 164},
                  {"PPP1", 176},   {"M([123])P1", 176}, {"MHP1", 180}, {"PP B", 208},       {"PPP2", 216},
                  {"VR(..)", 224}, {"WHIT", 240}};
    std::smatch number;
    for (const auto& [pattern, first] : INPUTS)
        if (std::regex_match(name, number, std::regex(pattern)))
            return first + (number.size() > 1 ? std::stoi(number[1]) : 0);
    // Input 0 is a real one, black, so callers have to compare with >= 0 and not with zero.
    return -1;
}

// Turns the name of a line into the bus and keyword that a source on it must be sent to. The M/E
// may itself be a pattern with alternatives in brackets, and is put in unchanged.
std::string busOf(const std::string& line, const std::string& me)  // as a regular expression
{
    std::smatch part;
    // Both rows of a crossbar are the same object, and the keyword tells them apart: 1 for PGM and
    // 2 for PST. Which crossbar it is isn't checked here.
    if (line == "PGM" || line == "PST")
        return "CRSBAR_\\w+ " + std::string(line == "PGM" ? "1" : "2");
    // A keyer has two buses, keywords 2 and 3, and either will do: the name of the line doesn't
    // say which of them is shown.
    if (std::regex_match(line, part, std::regex("KEY ([1-4])")))
        return me + "_KEY" + part[1].str() + " [23]";
    // These downstream keyers are the keyers of PP, whatever M/E the section itself belongs to.
    if (std::regex_match(line, part, std::regex("DSK([1-4])")))
        return "PP_KEY" + part[1].str() + " [23]";
    // The M/E comes from the line and not from the section here: "M2F3" leads to ME2_KEY3 even
    // from a section of another M/E.
    if (std::regex_match(line, part, std::regex("M([1-3])[KF]([1-4])")))
        return "ME" + part[1].str() + "_KEY" + part[2].str() + " [23]";
    // The first line that fits counts, so VSTO has to stand before "VST(.)", which would match it
    // as well. In the last line the two numbers change places: "M2U1" becomes SPEC1ME2.
    constexpr struct {
        const char *line, *object;
    } OTHERS[] = {{"AU?X([0-9]+)", "AUXBUS$1 1"}, {"RAM(.)", "RAMRECCHANNEL$1 1"}, {"DVX(.)", "DVXCHANNEL$1 1"},
                  {"DX(.)B", "DVXCHANNEL$1 10"},  {"VSTO", "VIDSTORE 1"},          {"VST(.)", "VSTR_$1 1"},
                  {"MPR(.)", "MONTPROC$1 1"},     {"MSK(.)", "MASKBUS$1 1"},       {"PPU(.)", "SPEC$1PP 1"},
                  {"M(.)U(.)", "SPEC$2ME$1 1"}};
    for (const auto& [name, object] : OTHERS)
        if (std::regex_match(line, part, std::regex(name)))
            return part.format(object);
    // With any other line the bus stays open, but a command must still have been sent, and the
    // caller still checks the number of the input.
    return "\\w+ \\d+";
}

// --- the panel ------------------------------------------------------------------------------------------------------

struct Setup {
    // Model and switches are needed to build the panel, so they go to the constructor. The
    // function is called later by the test itself, when the panel's memory is there to be changed.
    int model, switches;
    const char* name;
    void (*change)();
};

// The test framework finds this by the type of its parameter, and prints the model and the layout
// instead of the raw bytes of the structure.
void PrintTo(const Setup& setup, std::ostream* out) { *out << setup.model << ' ' << setup.name; }

// It changes nothing, but tests compare with it: a panel in its plain layout has to pass stricter
// checks, such as a name on each key that isn't free and a text on each display.
void asItComes() {}
void otherwise()  // whatever exchanges keys, rows or functions
{
    TCpEnvironment& installed = *panelState().environment;
    installed.cutRight = 1;
    installed.pgmPstMode = 1;
    installed.keyDel1234 = 1;
    installed.ppDskTransDelMode = 1;
    for (u8& isOn : installed.xbarMemoEnabled)
        isOn = 1;
    // The eight GPO functions go round over places 15 to 28: 15 and 23 both get the first one.
    // This is why names that start with GPO may occur more than once in a line.
    for (auto& row : installed.upkFunctions)
        for (std::size_t key = 15; key < 29; ++key)
            row[key] = static_cast<u8>(key_functions::GP1 + (key - 15) % 8);
    // Level 3 of the wipes is the one that the promises call USER, and 4 is where REG leads the
    // aux panel. So these layouts are seen without pressing the keys that lead there.
    panelState().chosen.wipeDelegation = 0;
    panelState().chosen.wipeTrickLevel = 3;
    panelState().chosen.auxMemoDelegation = 4;
}
// The level is a template parameter because a Setup holds a plain function without arguments:
// onLevel<1> and onLevel<2> are two such functions.
template <u8 level>
void onLevel()
{
    TControlPanel& chosen = panelState().chosen;
    // Sources, buses and keys have a level for each row. They are filled together, so that no row
    // stays on its first level and hides what is on the others.
    for (auto* const levels : {&chosen.xBarInputLevel, &chosen.xBarPgmLevel, &chosen.xBarPstLevel,
                               &chosen.xBarKey1Level, &chosen.xBarKey2Level})
        std::ranges::fill(*levels, level);
    chosen.auxInputLevel = chosen.auxDisplayLevel = chosen.wipeTrickLevel = level;
    // This one is 1 for both levels.
    chosen.keyPPDSKLevel = 1;
    chosen.wipeDelegation = 1;
    chosen.meDelegation[3] = CD_ME1;
    chosen.numPad[0].selected = 6;  // the recorder's stills
    // Two programmable keys of the first row get functions from the families FAP and FCP, so that
    // these are pressed in an M/E row's setting as well as by the test of single functions.
    panelState().environment->upkFunctions[0][17] = key_functions::FAP + 1;
    panelState().environment->upkFunctions[0][18] = key_functions::FCP + 2;
}

// Lists what the tests run on: each model as it comes, and five chosen models in the changed
// layouts too. Each combination becomes a test of its own, with its own panel.
std::vector<Setup> setups()
{
    constexpr int MIXED_AUX = 0x40, EXTENDED_AUX = 0x100;
    std::vector<Setup> all;
    for (const electronics::PanelModel& each : electronics::panelModels())
        all.push_back({each.model, 0, "AsItComes", asItComes});
    for (const auto& [model, switches] : {std::pair{16, MIXED_AUX}, {18, EXTENDED_AUX}, {20, 0}, {26, 0}, {31, 0}}) {
        all.push_back({model, switches, "Otherwise", otherwise});
        all.push_back({model, switches, "OnTheSecondLevel", onLevel<1>});
        // The third level is left out on models of this variant; the other two layouts are still
        // tried on them.
        const bool hasPatterns = electronics::panelModel(model).variant != electronics::Variant::belvane;
        if (hasPatterns)
            all.push_back({model, switches, "OnTheThirdLevel", onLevel<2>});
    }
    return all;
}

class Names : public PanelStory, public testing::WithParamInterface<Setup> {
protected:
    Names() : PanelStory(GetParam().model, GetParam().switches)
    {
        // The mainframe is chosen to suit the model. This has to be done in the constructor,
        // before work() is called.
        setup.type = static_cast<u8>(board::peerFor(electronics::panelModel(GetParam().model)));
    }

    // The panel itself draws its names a little later than its lamps.
    static std::string nameOf(Kind kind, Address address)
    {
        // Drawing happens under the lock, so that the model can't change in the middle. The names
        // are drawn here on purpose and not waited for: a name read after a press is sure to be
        // the one that fits the present state.
        const ModelLock model;
        panelRouter().drawNames();
        return frontPanel().name(kind, address);
    }

    // The key's line has its name by the first key that it can have.
    static std::string lineOf(Address key) { return nameOf(Kind::line, firstOfLine(key)); }
    // Gives a line a single address that stands for it, so that keys of one line can be recognised
    // by comparing numbers. The key must be in the table of controls for its place; callers pass
    // keys that are fitted.
    static Address firstOfLine(Address key)
    {
        const int section = key >> 8, place = frontPanel().placeOf(section);
        const auto all = electronics::controls();
        const auto isOfPlace = [=](const auto& some) { return some.place == place && some.kind == Kind::key; };
        // One entry of the table covers a range of keys, so the entry that contains this key is
        // looked up first, and it tells the line.
        const auto own =
            std::ranges::find_if(all, [&](const auto& some) { return isOfPlace(some) && some.has(key & 0xFF); });
        // A line can consist of several entries. The first one in the order of the table gives the
        // address, together with the section of the key that was asked for, so that each row keeps
        // its own lines.
        const auto first =
            std::ranges::find_if(all, [&](const auto& some) { return isOfPlace(some) && some.line == own->line; });
        return static_cast<Address>(section << 8 | first->first);
    }

    static std::string memory()
    {
        // The memory is read as bytes: entry i of the fields is the name of byte i. The list of
        // fields and the structure must therefore stay in step, or values would appear under wrong
        // names.
        const auto* const bytes = reinterpret_cast<const u8*>(&panelState().chosen);
        std::string text;
        // The semicolon closes a value, so that a promise can name it exactly: "=6;" isn't found
        // in "=61;".
        for (std::size_t i = 0; i < panelFields().size(); ++i)
            text += std::string(panelFields()[i].name) + '=' + std::to_string(bytes[i]) + "; ";
        return text;
    }

    // What a press has done, as promises speak of it.
    static std::string press(Address key, peer::Mainframe& mainframe)
    {
        // A press can have effects that come a little later, so six ticks pass before commands and
        // memory are looked at. With too few of them, an effect would be counted for the next key.
        constexpr int SETTLE_TICKS = 6;
        mainframe.takeCommands();
        // This is a copy and not a reference, since it has to keep the state before the press.
        const TControlPanel before = panelState().chosen;
        // The class name is needed: the function with two parameters hides the one that it builds
        // on.
        PanelStory::press(key);
        taskDelay(SETTLE_TICKS);
        std::string effect = mainframe.takeCommands();
        // A dot in a regular expression doesn't match the end of a line. With semicolons, a
        // promise can reach across several commands with ".*" and can also end a value with ";".
        std::ranges::replace(effect, '\n', ';');
        const auto* const old = reinterpret_cast<const u8*>(&before);
        const auto* const now = reinterpret_cast<const u8*>(&panelState().chosen);
        // A changed field is added as its name and a colon, which is the form "FIELD:" in the
        // promises. A press that leaves the field with its old value doesn't show up here, while
        // "FIELD=5" is looked for in memory().
        for (std::size_t i = 0; i < panelFields().size(); ++i)
            if (old[i] != now[i])
                effect += ' ' + std::string(panelFields()[i].name) + ':';
        return effect;
    }
    // Tells in words which object the section of the key deals with at present, as the mainframe
    // calls it.
    static std::string worksOn(Address key)
    {
        const CPanelSection* const section = panelRouter().GetGroupFromLogAddr(key);
        // Most sections are asked with the key itself. A bus row is asked with 0x9F and the aux
        // panel with 0, whichever key was pressed, since there the question is where the sources
        // go now.
        const int number = electronics::withoutRow(key >> 8) == electronics::BUSES ? 0x9F
                           : key >> 8 == electronics::AUX                          ? 0
                                                                                   : key & 0xFF;
        const TCmdDestObj object = section->worksOn(number).address();
        const CMessageTarget* const found = CDataBase::GetInstance()->GetEntryMsgTarget(object);
        // The name comes last, so that a promise can close it with "$": "on VTRCTL1$" wouldn't
        // accept a longer name. An object that isn't in the database adds nothing, and such a
        // promise then fails.
        return (CSystem::GetInstance()->IsNorvexMF() ? " with a recorder" : "") +
               (found != nullptr ? std::string(" on ") + found->GetName() : "");
    }
    static std::string shownMe(Address key)
    {
        constexpr int OF_MENU = 8;
        // Four numbers make a block. Block 0 is row 0, and the others count backwards: key 4 is
        // block 1 and row 3, key 0x0C is block 3 and row 1. For the menu panel, block 8, the row
        // has no meaning and isn't used.
        const int block = (key & 0xFF) / 4, row = block == 0 ? 0 : 4 - block;
        const TControlPanel& chosen = panelState().chosen;
        if (key >> 8 != electronics::DELEGATION)
            return "";
        return " shown " + std::to_string(block < OF_MENU ? chosen.meDelegation[row] : chosen.norvexYMPDelegation);
    }

    // The section, and its M/E as the mainframe writes it.
    static std::pair<std::string, std::string> partsOf(const std::string& title)
    {
        // A title is either "place, section" or just the section. "M/E 2, wipe" gives "wipe" and
        // ME2, the digit being the character at index 4. The comma matters for "M/E delegation",
        // which starts the same way but names no M/E. Anything else gets the spellings of the half
        // M/E, which count only if the promise has an @.
        const std::size_t comma = title.find(", ");
        return {comma == title.npos ? title : title.substr(comma + 2), title.starts_with("program") ? "PP"
                                                                       : title.starts_with("M/E") && comma != title.npos
                                                                           ? std::string("ME") + title[4]
                                                                           : "(HALF_ME|HALF|MEH)"};
    }

    // Turns a digipot by one step and compares what was sent with its name. The waiting time comes
    // before the commands are taken, so that a later one is seen too.
    static void expectTurnedByName(Address digipot, peer::Mainframe& mainframe)
    {
        const std::string name = nameOf(Kind::digipot, digipot),
                          title = electronics::sectionName(frontPanel(), digipot >> 8);
        const auto [section, me] = partsOf(title);
        mainframe.takeCommands();
        turn(digipot, 1);
        taskDelay(TOUCH_TICKS);
        std::string effect = mainframe.takeCommands();
        std::ranges::replace(effect, '\n', ';');
        const bool isOfTrackball = section == "positioner";  // a joystick takes its place
        EXPECT_TRUE(!name.empty() || isOfTrackball) << std::hex << "0x" << digipot;
        // A digipot without a name must send nothing, which the pattern for an empty text demands.
        // So the exception for the positioner allows a missing name, but no unnamed effect.
        const std::string promise = name.empty() ? "^$" : replaced(promiseOf(section, name), "@", me);
        EXPECT_TRUE(std::regex_search(effect, std::regex(promise))) << title << ", " << name << ": " << effect;
    }

    // One that is switched off is dark as well.
    static bool mayStayDark(const std::string& section, const std::string& name, const std::string& effect)
    {
        // The value 0 in a command means that the key has switched something off, and then a dark
        // lamp is right.
        return effect.find(" = 0;") != effect.npos || std::ranges::any_of(UNLIT, [&](const auto& any) {
                   return std::regex_match(section, std::regex(any.section)) &&
                          std::regex_match(name, std::regex(any.name));
               });
    }

    // Presses one key and holds its effect against its name. Name, line and lamp are read before
    // the press, for the press may change them: a key for levels gives the whole row other names.
    static void expectWhatItIsCalled(Address key, peer::Mainframe& mainframe)
    {
        // The row is in the two bits from bit 12 of the address: 0x3160 gives 3 and so ME3.
        constexpr const char* ROWS[] = {"PP", "ME1", "ME2", "ME3"};
        const std::string name = nameOf(Kind::key, key), line = lineOf(key),
                          title = electronics::sectionName(frontPanel(), key >> 8);
        SCOPED_TRACE(testing::Message() << std::hex << "0x" << key << ' ' << title << ", " << line << ": " << name);
        const auto [section, me] = partsOf(title);
        // Names such as RAM1 or VSTO can be a source as well as a bus. The place of the key
        // decides: in the bus rows the lowest six bits go up to 0x22 for sources, and on the aux
        // panel the numbers go up to 0x28.
        const bool isSource =
                       inputOf(name) >= 0 &&
                       (section == "bus rows" ? (key & 0x3F) <= 0x22 : section == "aux buses" && (key & 0xFF) <= 0x28),
                   isChosen = isLit(key);
        const std::string effect = press(key, mainframe) + (isLit(key) != isChosen ? " lamp:" : "");
        if (name.empty()) {
            // The smallest panel shows no names of sources, and has two keys that shift them.
            const bool isOnlyForNames = GetParam().model == 26 && effect.find("Level") != effect.npos;
            // This is the other half of the bargain: a key may be without a name, but then a press
            // must leave no trace in commands, memory or lamp.
            EXPECT_TRUE(effect.empty() || isOnlyForNames) << "it has no name, but does this: " << effect;
            return;
        }
        // A lamp is demanded just of a key that has done something and wasn't lit before. One that
        // was lit may well have gone out by the press.
        const bool mustLight = !effect.empty() && !isChosen && !mayStayDark(section, name, effect);
        // The lamp may come with the next look at the panel, so there is some time for it. Keys
        // that needn't light up don't cost this time, because the first half of the condition is
        // already true for them.
        EXPECT_TRUE(!mustLight || waitFor(LOOK_TICKS, [=] { return panelLamps().GetLamp(key) != Dark; }))
            << "it stays dark, but does this: " << effect;
        // There is nothing to compare in this case. A source that wasn't lit has no such excuse
        // and goes on to the check.
        if (isSource && isChosen && effect.empty())
            return;  // what is chosen already isn't sent again
        // For a source the promise is put together from the line and the name: RAM1 on the line
        // PGM must send "set CRSBAR_... 1 = 137". The word boundary at its end keeps 13 from being
        // found in 137. Other names take theirs from the table, where @ becomes the M/E and % the
        // row.
        const std::string promise =
            isSource ? "set " + busOf(line, me) + " = " + std::to_string(inputOf(name)) + "\\b"
                     : replaced(replaced(promiseOf(section, name), "@", me), "%", ROWS[key >> 12 & 3]);
        // Commands and changes come first, then the whole memory, and the object last, since
        // promises use "$" for the end of its name.
        const std::string seen = effect + ' ' + memory() + shownMe(key) + worksOn(key);
        EXPECT_TRUE(std::regex_search(seen, std::regex(promise))) << promise << "\n" << effect << worksOn(key);
        // After a key that chooses a bus, a source of the same section is pressed too. The line
        // has the name of the bus by then, so the call checks that the source really goes there.
        // It goes no deeper, because a source doesn't come to this branch.
        if (!isSource && std::regex_match(name, std::regex(BUSES))) {
            // Both numbers are the same place in a row, 0x1C: 0x9C is that key in the block that
            // starts at 0x80.
            constexpr int OF_KEY_ROW = 0x9C, OF_AUX = 0x1C;
            const int source = section == "bus rows" ? OF_KEY_ROW : OF_AUX;
            expectWhatItIsCalled(static_cast<Address>((key & 0xFF00) | source), mainframe);
        }
    }
};
// The name of a test is the model followed by the layout, as in "31AsItComes". The test framework
// wants names that are unique and have no spaces, which is why the layouts are written as one
// word.
INSTANTIATE_TEST_SUITE_P(Of, Names, testing::ValuesIn(setups()),
                         [](const auto& each) { return std::to_string(each.param.model) + each.param.name; });

// A class of its own, so that tests that go through whole tables run on a single panel and not
// once for each setup.
class OnePanel : public Names {};
INSTANTIATE_TEST_SUITE_P(Of, OnePanel, testing::Values(Setup{31, 0, "AsItComes", asItComes}));

}  // namespace

TEST_P(Names, AreGivenToEachKeyAndOnceInALine)
{
    work([&](peer::Mainframe&) {
        GetParam().change();
        // The key of the map is the line and the name together, so the same name may stand in two
        // lines but not twice in one.
        std::map<std::string, Address> keys;
        for (const Address key : frontPanel().fitted(Kind::key)) {
            const std::string name = nameOf(Kind::key, key);
            // In the changed layouts a key may have lost its function, so names are demanded only
            // with the plain one.
            EXPECT_TRUE(!name.empty() || mayBeFree(key) || GetParam().change != asItComes) << std::hex << "0x" << key;
            const bool isSource = inputOf(name) >= 0;
            const bool isOfBus = isSource && (key & 0x3F) < CXBarGroup::KEYS;  // the others stand apart
            EXPECT_TRUE(!isOfBus || !lineOf(key).empty()) << name << std::hex << " at 0x" << key << ": of which bus?";
            // Left out are names that may rightly come twice in a line: sources, which can lie on
            // several keys, the GPO functions, and the 0.
            const bool mayRepeat = name.empty() || isSource || name.starts_with("GPO") || name == "0";
            if (mayRepeat)
                continue;
            // A second key with the same name doesn't replace the first one in the map, so the
            // message can give both addresses.
            const auto [other, isNew] = keys.emplace(std::to_string(firstOfLine(key)) + ' ' + name, key);
            EXPECT_TRUE(isNew) << name << std::hex << " at 0x" << other->second << " and 0x" << key;
        }
    });
}

TEST_P(Names, KeepWhatTheyPromise)
{
    work([&](peer::Mainframe& mainframe) {
        // No section has this number, so the first key also counts as the start of a new section
        // and gets its layout.
        int lastSection = -1;
        // Taken before the layout is changed. Going back to it therefore undoes the layout as
        // well, and that has to be applied again for each section.
        const TControlPanel atStart = panelState().chosen;
        std::vector<Address> blank;
        // Displays are collected first and crossed off as soon as they have shown something. This
        // is asked just of the plain layout.
        std::ranges::copy_if(frontPanel().fitted(Kind::display), std::back_inserter(blank),
                             [](Address display) { return GetParam().change == asItComes && !mayBeBlank(display); });
        for (const Address key : frontPanel().fitted(Kind::key)) {
            // The new section is stored and compared with the old one in one step, so the memory
            // is put back once for each section and not before each key.
            if (std::exchange(lastSection, key >> 8) != key >> 8) {
                panelState().chosen = atStart;  // keys of the last section may have led this one elsewhere
                GetParam().change();
                // The panel has to take up the layout before names and lamps are read, or the
                // first key would be judged by the old one.
                look();
            }
            expectWhatItIsCalled(key, mainframe);
            // A display needs to show something once during the whole run, not after each key.
            // Blanks and dashes don't count as a text.
            std::erase_if(blank,
                          [](Address display) { return text(display).find_first_not_of(" -") != std::string::npos; });
        }
        for (const Address display : blank)
            ADD_FAILURE() << "nothing is shown at 0x" << std::hex << display;
    });
}

// Whatever a section can work on.
TEST_P(OnePanel, CallsOnDisplaysWhatItWorksOn)
{
    work([&](peer::Mainframe&) {
        std::set<std::string> texts;
        for (unsigned id = electronics::AUX; id < 0x60; ++id) {
            // Numbers without a section, and sections that have no choice of this kind, give a
            // null pointer here; the condition of the inner loop then skips them.
            const auto* const section =
                dynamic_cast<const CControlAreaGroup*>(panelRouter().GetGroupFromLogAddr(id << 8));
            for (int delegation = 0; section != nullptr && delegation < section->GetNumDelegations(); ++delegation) {
                const TCmdDestObj object = section->GetCdCoFromDelegation(delegation, section->GetMyCD()).address();
                const CMessageTarget* const found = CDataBase::GetInstance()->GetEntryMsgTarget(object);
                std::string text;
                // Four displays of four characters are joined to one text, since a name may run
                // over the edge between two of them.
                for (int display = 0; display < 4; ++display)
                    text += std::string_view(section->ReadDisplay(display, delegation).data(), 4);
                // For a text of blanks alone the search finds nothing, and adding 1 to that result
                // gives 0: the whole text is erased, which is what is wanted.
                text.erase(text.find_last_not_of(' ') + 1);
                std::smatch parts;
                // The search stops at the first pattern that fits, and the parts of the text are
                // still those of that match when they are used below.
                const auto promise = std::ranges::find_if(DISPLAYED, [&](const Promise& any) {
                    return std::regex_match(section->GetName(), std::regex(any.section)) &&
                           std::regex_match(text, parts, std::regex(any.name));
                });
                // A text that no pattern knows is passed over. The count at the end keeps this
                // from hiding too much: more than 500 texts must have been compared.
                if (promise == std::end(DISPLAYED))
                    continue;
                const std::string name = found != nullptr ? found->GetName() : "nothing";
                // The parts of the text are put into the mainframe's name: "ME2 MSK3" gives
                // "ME2_KEY3".
                EXPECT_TRUE(std::regex_match(name, std::regex(parts.format(promise->effect))))
                    << section->GetName() << " calls " << name << text;
                // Within a section two choices must not look the same, since the operator couldn't
                // tell them apart. The section's name is part of the entry because different
                // sections may share a text.
                EXPECT_TRUE(texts.insert(section->GetName() + text).second) << text << " stands for two";
            }
        }
        EXPECT_GT(texts.size(), 500u);
    });
}

TEST_P(Names, TellWhatADigipotTurns)
{
    work([&](peer::Mainframe& mainframe) {
        for (const Address digipot : frontPanel().fitted(Kind::digipot))
            expectTurnedByName(digipot, mainframe);
    });
}

// The installation gives a key any of them.
TEST_P(OnePanel, NamesAProgrammableKeyForItsFunction)
{
    work([&](peer::Mainframe& mainframe) {
        // Row and place must be those of the key at 0x3160, whose row is 3 by the same two bits
        // that the check above uses. Otherwise the function would be given to one key and another
        // would be pressed.
        constexpr int ROW = 3, PLACE = 17;
        constexpr Address KEY = 0x3160;
        int named = 0;
        // The list is taken from the entry with the index NONE on, so the entries before it aren't
        // tried.
        for (const key_functions::Function& function : std::span(key_functions::ALL).subspan(key_functions::NONE)) {
            panelState().environment->upkFunctions[ROW][PLACE] = static_cast<u8>(function.number);
            look();
            const std::string name = nameOf(Kind::key, KEY);
            // A function may leave the key without a name, for instance where it has nothing to do
            // here. It is still pressed, and must then have no effect.
            EXPECT_TRUE(name == function.name || name.empty()) << function.name;
            named += !name.empty();
            expectWhatItIsCalled(KEY, mainframe);
            // Some functions bring another M/E to the row. It is set back to the one that belongs
            // there, so that the next function is checked against the right name.
            panelState().chosen.meDelegation[ROW] = CD_ME3;
        }
        // Unnamed functions pass the loop, so this makes sure that the names didn't simply fail to
        // appear.
        EXPECT_GT(named, 50);
    });
}

// A key that has a row in its section, and none in the table of the electronics, would be on no panel.
TEST_P(OnePanel, HasAPlaceForEachKey)
{
    work([&](peer::Mainframe&) {
        for (int id = 0; id < 0x80; ++id) {
            // Not each number has a section, and not each section is of this kind; the cast gives
            // null for both.
            const auto* const section = dynamic_cast<const CControlAreaGroup*>(
                panelRouter().GetGroupFromLogAddr(static_cast<unsigned>(id) << 8));
            if (section == nullptr)
                continue;
            // The section's own list of rows is one side of the comparison and the table of the
            // electronics the other. Numbers from FUNCTIONS on are left out, even where a row
            // reaches further.
            for (const Row& row : section->keys())
                for (int number = row.controls.first; number <= row.controls.last && number < FUNCTIONS; ++number)
                    EXPECT_TRUE(std::ranges::any_of(
                        electronics::controls(),
                        [=](const electronics::Controls& some) {
                            // The table doesn't repeat a section for each row, so the row is
                            // removed first. Bus rows may also be part of a whole M/E row, and the
                            // aux panel may have its extended form, so these places count as well.
                            // An entry that is just a lamp is enough too.
                            const int kind = electronics::withoutRow(id);
                            return some.has(number) && (some.kind == Kind::key || some.kind == Kind::lamp) &&
                                   (some.place == kind ||
                                    (kind == electronics::BUSES && some.place == electronics::ME_ROW) ||
                                    (kind == electronics::AUX && some.place == electronics::EXTENDED_AUX));
                        }))
                        << std::hex << "0x" << section->address(number);
        }
    });
}
