// A section is made of lines, and a line of runs of controls, from left to right. Only what the panel has takes room,
// so a panel with fewer keys has no gaps. Controls that no run names follow in lines of their own: none is ever
// missing.
#include "platform/graphics/panel_layout.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

using electronics::Address;
using electronics::Kind;
using electronics::withoutRow;
using enum electronics::Section;

namespace panel {

namespace {

constexpr int CELL = 27, GAP = 2, LAMP = CELL / 3;
constexpr int EDGE = 12, PLATE = 5, CAPTION = 14, ROW_NAME = 34, BETWEEN = 8;

// --- the sections, by kind ---

// Controls side by side. Legends have spaces between them, and "." is none. "#" alone stands for sources: a display
// above the key names it, and on a panel without names the keys are counted. Where the last key of a run is missing,
// its numbers mean something else, and the whole run is left out.
struct Run {
    electronics::Section section;
    u8 line;
    Kind kind;
    u8 first, last;
    const char* legends = "";
    u8 step = 1;
};
constexpr Kind KEY = Kind::key, LED = Kind::lamp, TEXT = Kind::display, KNOB = Kind::digipot;
constexpr std::string_view SOURCES = "#";
constexpr const char* MES = "M/E_A M/E_B M/E_C";

// clang-format off
constexpr Run RUNS[] = {
    {BUSES, 0, TEXT, 0x00, 0x1F}, {BUSES, 0, TEXT, 0xA4, 0xA4},
    {BUSES, 1, KEY, 0x00, 0x1F, "#"}, {BUSES, 1, KEY, 0x20, 0x22, MES}, {BUSES, 1, TEXT, 0xA0, 0xA0}, {BUSES, 1, LED, 0xF0, 0xF2},
    {BUSES, 2, KEY, 0x40, 0x5F, "#"}, {BUSES, 2, KEY, 0x60, 0x62, MES}, {BUSES, 2, TEXT, 0xA5, 0xA5}, {BUSES, 2, LED, 0xF4, 0xF6},
    {BUSES, 3, TEXT, 0x80, 0x9F}, {BUSES, 3, TEXT, 0xA1, 0xA1},
    {BUSES, 4, KEY, 0x80, 0x9F, "#"}, {BUSES, 4, KEY, 0xA0, 0xA2, MES}, {BUSES, 4, TEXT, 0xA2, 0xA2}, {BUSES, 4, LED, 0xF8, 0xFA},
    {BUSES, 5, KEY, 0xC0, 0xDF, "#"}, {BUSES, 5, KEY, 0xE0, 0xE2, MES}, {BUSES, 5, TEXT, 0xA3, 0xA3}, {BUSES, 5, LED, 0xFC, 0xFE},
    {BUSES, 6, KEY, 0xB0, 0xBF, "KEY_1 KEY_2 KEY_3 KEY_4 UTIL AUX_1 AUX_2 AUX_3 AUX_4 AUX_5 STORE_1 STORE_2 MACRO_REC MACRO_DEL MACRO SHIFT"},
    {BUSES, 6, KEY, 0xA8, 0xAF, "AUX_6 AUX_7 AUX_8 AUX_9 AUX_10 STORE_3 STORE_4 PAUSE"},
    {BUSES, 7, KEY, 0x70, 0x78, "AUX_11 AUX_12 AUX_13 AUX_14 AUX_15 AUX_16 AUX_17 AUX_18 AUX_19"},
    {BUSES, 7, KEY, 0xEA, 0xEF, "2ND 3RD KEY_2ND KEY_3RD MACRO MEMO"},
    {BUSES, 7, KEY, 0xE7, 0xEC, "ALT_M/E KEY_3/4 . 2ND 3RD ."}, {BUSES, 7, KEY, 0xEE, 0xEE, "MEMO"},

    {TRANSITION, 0, TEXT, 0x00, 0x06}, {TRANSITION, 1, TEXT, 0x10, 0x16}, {TRANSITION, 2, TEXT, 0x20, 0x26},
    {TRANSITION, 3, TEXT, 0x30, 0x36},
    {TRANSITION, 4, KEY, 0x02, 0x06, "BGD_B BGD_A KEY_1 KEY_2 KEY_3"}, {TRANSITION, 4, KEY, 0x70, 0x70, "KEY_4"},
    {TRANSITION, 4, KEY, 0x73, 0x73, "PRIO"},
    {TRANSITION, 5, LED, 0x11, 0x21},
    {TRANSITION, 6, KEY, 0x09, 0x09, "MIX"}, {TRANSITION, 6, KEY, 0x71, 0x71, "ADD"},
    {TRANSITION, 6, KEY, 0x0A, 0x0B, "WIPE_1 WIPE_2"}, {TRANSITION, 6, KEY, 0x08, 0x08, "DVE"},
    {TRANSITION, 6, KEY, 0x0C, 0x0C, "BLACK_PST"}, {TRANSITION, 6, KEY, 0x72, 0x72, "FTB_ON"},
    {TRANSITION, 7, KEY, 0x00, 0x01, "LIMIT_SET LIMIT_ON"}, {TRANSITION, 7, KEY, 0x07, 0x07, "LOOP"},
    {TRANSITION, 7, KEY, 0x0E, 0x0E, "TRANS_PVW"}, {TRANSITION, 7, KEY, 0x0D, 0x0D, "DUR"},
    {TRANSITION, 7, KEY, 0x0F, 0x10, "CUT AUTO"},
    {TRANSITION, 8, KEY, 0x60, 0x66, "U_1 U_2 U_3 U_4 U_5 U_6 U_7"},
    {TRANSITION, 9, KEY, 0x67, 0x6B, "U_8 U_9 U_10 U_11 U_12"}, {TRANSITION, 9, KEY, 0x50, 0x51, "U_L1 U_L2"},

    {KEYER, 0, TEXT, 0x00, 0x02}, {KEYER, 0, LED, 0x1B, 0x1C},
    {KEYER, 1, KNOB, 0x00, 0x02, "OPAC GAIN CLIP"}, {KEYER, 1, KEY, 0x09, 0x09, "KEY_PVW"},
    {KEYER, 1, KEY, 0x0B, 0x0B, "FILL_BUS"}, {KEYER, 1, KEY, 0x0D, 0x0D, "KEY_BUS"},
    {KEYER, 2, KEY, 0x14, 0x19, ". CUT_2ND KEY_1 KEY_2 KEY_3 KEY_4"},
    {KEYER, 3, KEY, 0x0F, 0x11, "ADD_LIN LUM_LIN CHR_KEY"}, {KEYER, 3, KEY, 0x04, 0x04, "CHR_SEL"},
    {KEYER, 3, KEY, 0x12, 0x13, "PATT_1 PATT_2"},
    {KEYER, 4, KEY, 0x00, 0x03, "BORD CURS AUTO FGD_FADE"}, {KEYER, 4, KEY, 0x05, 0x06, "KEY_OVER KEY_INV"},
    {KEYER, 5, KEY, 0x07, 0x08, "MASK_ON MASK_KEY"}, {KEYER, 5, KEY, 0x0A, 0x0A, "MATTE"},
    {KEYER, 5, KEY, 0x0C, 0x0C}, {KEYER, 5, KEY, 0x0E, 0x0E, "SPLIT"}, {KEYER, 5, KEY, 0x1A, 0x1A},
    {KEYER, 6, KEY, 0x1D, 0x22, "KEY_PRIO MASK_INH MASK_FRC FREEZE_KEY DPM FREEZE_FILL"},

    {KEYPAD, 0, TEXT, 0x00, 0x03}, {KEYPAD, 1, TEXT, 0x04, 0x07},
    {KEYPAD, 2, KEY, 0x07, 0x09, "7 8 9"}, {KEYPAD, 2, KEY, 0x0D, 0x0D, "BANK"},
    {KEYPAD, 2, KEY, 0x10, 0x12, "BANK_0 BANK_1 BANK_2"},
    {KEYPAD, 3, KEY, 0x04, 0x06, "4 5 6"}, {KEYPAD, 3, KEY, 0x0E, 0x0E, "EDIT"},
    {KEYPAD, 3, KEY, 0x20, 0x22, "BANK_3 BANK_4 BANK_5"},
    {KEYPAD, 4, KEY, 0x01, 0x03, "1 2 3"}, {KEYPAD, 4, KEY, 0x0C, 0x0C, "STORE"},
    {KEYPAD, 4, KEY, 0x0F, 0x0F, "RELOC"}, {KEYPAD, 4, KEY, 0x23, 0x24, "BANK_6 BANK_7"},
    {KEYPAD, 5, KEY, 0x0A, 0x0A, "CLEAR"}, {KEYPAD, 5, KEY, 0x00, 0x00, "0"}, {KEYPAD, 5, KEY, 0x0B, 0x0B, "ENTER"},
    {KEYPAD, 5, KEY, 0x16, 0x16, "UNDO"}, {KEYPAD, 5, KEY, 0x13, 0x13, "DUR"}, {KEYPAD, 5, KEY, 0x17, 0x18, "CUT AUTO"},
    {KEYPAD, 6, KEY, 0x19, 0x1C, "M/E_1 M/E_2 M/E_3 PP"}, {KEYPAD, 6, KEY, 0x14, 0x15, "KEY_INH BGD_INH"},
    {KEYPAD, 6, KEY, 0x1D, 0x1D, "MISC_INT"},
    {KEYPAD, 7, KEY, 0x25, 0x2A, "EFF RAM_REC PLAY MEMO MACRO AUTO_RCL"}, {KEYPAD, 7, KEY, 0x1E, 0x1E, "MISC_EXT"},

    {DSK, 0, TEXT, 0x00, 0x03},
    {DSK, 1, KEY, 0x00, 0x02, "COUPL_1 COUPL_2 COUPL_3"}, {DSK, 1, KEY, 0x20, 0x20, "COUPL_4"},
    {DSK, 2, KEY, 0x03, 0x05, "DUR_1 DUR_2 DUR_3"}, {DSK, 2, KEY, 0x21, 0x21, "DUR_4"},
    {DSK, 3, KEY, 0x18, 0x1A, "CUT_1 CUT_2 CUT_3"}, {DSK, 3, KEY, 0x28, 0x28, "CUT_4"},
    {DSK, 4, KEY, 0x1B, 0x1D, "AUTO_1 AUTO_2 AUTO_3"}, {DSK, 4, KEY, 0x29, 0x29, "AUTO_4"},
    {DSK, 5, KEY, 0x1E, 0x1E, "2ND"}, {DSK, 5, KEY, 0x2C, 0x2F},
    {DSK, 6, LED, 0x06, 0x17}, {DSK, 7, LED, 0x22, 0x27},

    {AUX, 0, TEXT, 0x00, 0x1F}, {AUX, 0, TEXT, 0x50, 0x50},
    {AUX, 1, KEY, 0x00, 0x1F, "#"}, {AUX, 1, KEY, 0xEA, 0xEB, "2ND 3RD"}, {AUX, 1, KEY, 0xEC, 0xEC, "EXT_AUX"},
    {AUX, 2, LED, 0x80, 0xDF}, {AUX, 2, LED, 0xF0, 0xF4},
    {AUX, 3, KEY, 0x20, 0x31, "M/E_1 M/E_2 M/E_3 PP PVW_1 PVW_2 PVW_3 PVW_PP CLEAN PROC_1 PROC_2 PROC_3 PROC_4 PROC_5 OF_ME1 OF_ME2 OF_ME3 OF_PP"},
    {AUX, 3, KEY, 0x48, 0x4B, "AUX_ON VTR_ON EDIT_ON GPI_ON"},
    {AUX, 4, TEXT, 0x20, 0x3F},
    {AUX, 5, KEY, 0x32, 0x3E, "AUX_1 AUX_2 AUX_3 AUX_4 AUX_5 AUX_6 AUX_7", 2},
    {AUX, 5, KEY, 0x33, 0x41, "AUX_8 AUX_9 AUX_10 AUX_11 AUX_12 AUX_13 AUX_14 AUX_15", 2},
    {AUX, 5, KEY, 0x33, 0x37, "AUX_8 AUX_9 AUX_10", 2}, {AUX, 5, KEY, 0x56, 0x5A, "AUX_16 AUX_17 AUX_18 AUX_19 AUX_20"},
    {AUX, 5, KEY, 0x42, 0x44, "DVE_1 DVE_2", 2}, {AUX, 5, KEY, 0x5B, 0x5B, "DVE_3"}, {AUX, 5, KEY, 0x7F, 0x7F, "DVE_4"},
    {AUX, 5, KEY, 0x5C, 0x5F, "RAM_1 RAM_2 RAM_3 RAM_4"}, {AUX, 5, KEY, 0xEE, 0xEE, "LEVEL_1"},
    {AUX, 5, KEY, 0xE7, 0xE8, "LEVEL_2 LEVEL_3"},
    {AUX, 5, KEY, 0x40, 0x40, "U_1"}, {AUX, 5, KEY, 0x43, 0x47, "U_2 U_3 U_4", 2},
    {AUX, 6, TEXT, 0x40, 0x4F},
    {AUX, 7, KEY, 0x60, 0x6F, "1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16"}, {AUX, 7, KEY, 0x70, 0x75, "MACRO TIME PROC_1 PROC_2 OUT_1 OUT_2"},
    {AUX, 7, KEY, 0x76, 0x79, "M/E_1 M/E_2 M/E_3 PP"}, {AUX, 7, KEY, 0x7A, 0x7C, "LEVEL_1 LEVEL_2 LEVEL_3"},
    {AUX, 7, KEY, 0x7D, 0x7D, "M/E_ALL"},

    {MACHINES, 0, TEXT, 0x00, 0x03},
    {MACHINES, 1, KEY, 0x00, 0x07, "VTR_1 VTR_2 VTR_3 VTR_4 MEMO REC DVE_1 DVE_2"},
    {MACHINES, 2, KEY, 0x08, 0x0C, "REW REV_PLAY STOP PLAY FAST_FWD"}, {MACHINES, 2, KEY, 0x0D, 0x0F, "IN GOTO OUT"},
    {MACHINES, 3, KEY, 0x10, 0x12, "SHUT_TLE VAR JOG"}, {MACHINES, 3, KEY, 0x20, 0x24},
    {MACHINES, 4, LED, 0x13, 0x14},

    {FADE_TO_BLACK, 0, KEY, 0x00, 0x01, "CUT AUTO"},

    {MATTE, 0, TEXT, 0x00, 0x01}, {MATTE, 0, LED, 0x07, 0x07},
    {MATTE, 1, KNOB, 0x00, 0x02, "HUE CHR LUM"}, {MATTE, 1, KEY, 0x00, 0x01, "UP DOWN"}, {MATTE, 1, KEY, 0x10, 0x10, "LOCK"},
    {MATTE, 2, KEY, 0x02, 0x06, "MATTE_1 MATTE_2 FLAT WASH SPEC_WASH"}, {MATTE, 3, KEY, 0x11, 0x13},

    {POSITIONER, 0, TEXT, 0x00, 0x03}, {POSITIONER, 1, TEXT, 0x04, 0x07}, {POSITIONER, 2, TEXT, 0x08, 0x0B},
    {POSITIONER, 3, KEY, 0x00, 0x04, "H_LOCK CENTRE V_LOCK MENU DELEG_LOCK"},
    {POSITIONER, 4, KEY, 0x05, 0x09, "Z_LOCK DPM KEY_WIPE WIPE_1 WIPE_2"},
    {POSITIONER, 5, KEY, 0x10, 0x14, ". . . . FIRE"}, {POSITIONER, 6, KNOB, 0x00, 0x01, "X Y"},

    {WIPE, 0, KEY, 0x00, 0x07, "1 2 3 4 5 6 7 8"}, {WIPE, 1, KEY, 0x08, 0x0F, "9 10 11 12 13 14 15 16"},
    {WIPE, 2, KEY, 0x10, 0x17, "17 18 19 20 21 22 23 24"}, {WIPE, 3, KEY, 0x18, 0x1D, "25 26 27 28 29 30"},
    {WIPE, 3, KEY, 0x25, 0x26, "DVE_1 DVE_2"},
    {WIPE, 4, KEY, 0x1E, 0x20, "LEVEL_1 LEVEL_2 USER"}, {WIPE, 4, KEY, 0x21, 0x24, "EXT_POS POS NORM_REV REV"},
    {WIPE, 4, KEY, 0x2F, 0x2F, "PATT_MEMO"},
    {WIPE, 5, KEY, 0x27, 0x2E, "ME1_W1 ME1_W2 ME2_W1 ME2_W2 ME3_W1 ME3_W2 PP_W1 PP_W2"},
    {WIPE, 6, KEY, 0x30, 0x30, "MOD_RESET"},

    {MASK, 0, TEXT, 0x00, 0x01}, {MASK, 1, KNOB, 0x00, 0x03, "TOP LEFT RIGHT BOTT"},
    {MASK, 1, KEY, 0x00, 0x01, "UP DOWN"}, {MASK, 1, KEY, 0x0A, 0x0A, "RESET"},
    {MASK, 2, KEY, 0x02, 0x09, "FORCE_FGD INV BUS PVW BOX STORE PATT_1 PATT_2"},

    {DIAGNOSIS, 0, LED, 0x00, 0x03},

    {DELEGATION, 0, KEY, 0x00, 0x03, "1 2 3 4"}, {DELEGATION, 0, KEY, 0x04, 0x07, "1 2 3 4"},
    {DELEGATION, 1, KEY, 0x08, 0x0B, "1 2 3 4"}, {DELEGATION, 1, KEY, 0x0C, 0x0F, "1 2 3 4"},
    {DELEGATION, 2, KEY, 0x20, 0x23, "MENU_1 MENU_2 MENU_3 MENU_4"}, {DELEGATION, 2, LED, 0x10, 0x17},

    {MENU, 0, KNOB, 0x00, 0x03, "1 2 3 4"}, {MENU, 1, KEY, 0x00, 0x03, "1 2 3 4"}, {MENU, 2, KEY, 0x04, 0x07, "5 6 7 8"},
    {MENU, 3, KEY, 0x08, 0x0B, "M/E_1 M/E_2 M/E_3 M/E_4"},
};

struct RowName {
    electronics::Section section;
    u8 line;
    const char* name;
};
constexpr RowName ROW_NAMES[] = {
    {BUSES, 1, "PGM"}, {BUSES, 2, "PST"}, {BUSES, 4, "KEY"}, {BUSES, 5, "KEY 2"}, {BUSES, 6, "KEY FOR"},
    {AUX, 1, "SOURCE"}, {AUX, 5, "BUS"}, {AUX, 7, "MEMO"},
};

// The sections of the panel's rows stand in columns, the aux row above them. All other sections follow to the right, from
// top to bottom.
constexpr int ROWS[][4] = {{AUX, DSK, MACHINES, MATTE}, {0x10, 0x12, 0x11, 0x13}, {0x20, 0x22, 0x21, 0x23}, {0x30, 0x32, 0x31, 0x33},
                           {0x00, 0x02, 0x01, 0x03}};
constexpr int OTHERS[] = {DELEGATION, MENU, WIPE, MASK, POSITIONER, FADE_TO_BLACK, DIAGNOSIS};
// clang-format on

int heightOf(Kind kind) { return kind == LED ? 6 : kind == TEXT ? 13 : kind == KNOB ? 26 : 18; }
int widthOf(Kind kind) { return kind == LED ? LAMP : CELL; }

std::string legendIn(const Run& run, int index, int count)
{
    std::string_view legends = run.legends;
    if (legends == SOURCES)
        return std::to_string(count);
    for (; index > 0 && !legends.empty(); index--)
        legends.remove_prefix(std::min(legends.find(' '), legends.size() - 1) + 1);
    legends = legends.substr(0, legends.find(' '));
    return legends == "." ? "" : std::string(legends);
}

// --- one section ---

// What a section consists of, placed as if it were the only one.
struct Plate {
    int section = 0;
    Box box;
    std::vector<Caption> rows;
    std::vector<Control> controls;
};

class Builder {
public:
    explicit Builder(const electronics::FrontPanel& panel)
    {
        for (const Kind kind : {KEY, LED, TEXT, KNOB, Kind::fader})
            for (const Address address : panel.fitted(kind))
                if (kind != LED || !fitted[KEY].contains(address))  // a key shows its own lamp
                    fitted[kind].insert(address);
        displays = fitted[TEXT];
    }

    Plate build(int section)
    {
        plate = {section, {}, {}, {}};
        x = left = PLATE + (withoutRow(section) == BUSES || section == AUX ? ROW_NAME : 0);
        y = CAPTION;
        line = -1;
        lowest = 0;
        for (const Run& run : RUNS)
            if (run.section == withoutRow(section))
                add(run);
        endLine();
        addOthers();
        if (section == POSITIONER)
            addJoystick();
        else
            addLever();
        if (!plate.controls.empty())
            plate.box = {0, 0, widest() + PLATE - GAP, std::max(y, lowest) + PLATE - GAP};
        return std::move(plate);
    }

private:
    void add(const Run& run)
    {
        if (run.line != line)
            endLine();
        line = run.line;
        const auto addressOf = [&](int number) { return Address(plate.section << 8 | number); };
        if (run.kind == KEY && !fitted[KEY].contains(addressOf(run.last)))
            return;
        int count = 0;
        for (int number = run.first; number <= run.last; number += run.step) {
            if (!fitted[run.kind].erase(addressOf(number)))
                continue;
            place(run.kind, addressOf(number), legendIn(run, (number - run.first) / run.step, ++count));
            if (const Address name = nameOf(number); run.legends == SOURCES && name != Control::NO_NAME) {
                plate.controls.back().legend.clear();
                plate.controls.back().name = name;
            }
        }
    }

    // The key row has names of its own, the other rows share theirs.
    Address nameOf(int number) const
    {
        constexpr int ROW = 0x40, NAMES = 0x20;
        for (const int display : {number, number % ROW})
            if (display % ROW < NAMES && displays.contains(Address(plate.section << 8 | display)))
                return Address(plate.section << 8 | display);
        return Control::NO_NAME;
    }

    void place(Kind kind, Address address, std::string legend)
    {
        plate.controls.push_back({kind, address, {x, y, widthOf(kind) - GAP, heightOf(kind)}, std::move(legend)});
        x += widthOf(kind);
        height = std::max(height, heightOf(kind));
    }

    // Controls of different heights stand on one middle.
    void endLine()
    {
        if (height == 0)
            return;
        for (Control& control : plate.controls)
            if (control.box.y == y)
                control.box.y += (height - control.box.height) / 2;
        for (const auto& [section, number, name] : ROW_NAMES)
            if (section == withoutRow(plate.section) && number == line)
                plate.rows.push_back({name, {PLATE, y, ROW_NAME, height}});
        y += height + GAP;
        lowest = y;
        x = left;
        height = 0;
    }

    int widest() const
    {
        int result = 0;
        for (const Control& control : plate.controls)
            result = std::max(result, control.box.right() + GAP);
        return result;
    }

    void addOthers()
    {
        const int edge = std::max(widest(), left + 8 * CELL);
        line = -1;
        for (const Kind kind : {TEXT, KNOB, KEY, LED}) {
            const auto isHere = [&](Address address) {
                return address >> 8 == plate.section && !isBeside(kind, address);
            };
            for (const Address address : std::set<Address>(fitted[kind]))
                if (isHere(address)) {
                    if (x + widthOf(kind) > edge)
                        endLine();
                    place(kind, address, "");
                    fitted[kind].erase(address);
                }
            endLine();
        }
    }

    // The lamps along a lever.
    static bool isBeside(Kind kind, Address address)
    {
        const int section = withoutRow(address >> 8), number = address & 0xFF;
        return kind == LED && (section == TRANSITION || section == MACHINES) && 0x30 <= number && number <= 0x3E;
    }

    bool addBeside(Kind kind, Address address, const Box& box, const char* legend)
    {
        const bool isFitted = fitted[kind].erase(address);
        if (isFitted) {
            plate.controls.push_back({kind, address, box, legend});
            lowest = std::max(lowest, box.bottom() + GAP);
        }
        return isFitted;
    }

    void addJoystick()
    {
        constexpr int PAD = 84, KNOB_HEIGHT = 16, BELOW = 6;
        const int beside = widest() + GAP;
        for (const Address axis : {electronics::JOYSTICK_X, electronics::JOYSTICK_Y})
            addBeside(Kind::fader, axis, {beside, CAPTION, PAD, PAD}, "JOYSTICK");
        addBeside(Kind::fader, electronics::JOYSTICK_Z, {beside, CAPTION + PAD + BELOW, PAD, KNOB_HEIGHT}, "JOYSTICK");
    }

    // A lever is as long as its section is high. Its lamps count from its lower end.
    void addLever()
    {
        constexpr int SHORTEST = 90, LAMPS = 15, FIRST_LAMP = 0x30;
        const int length = std::max(y - GAP - CAPTION, SHORTEST);
        const Address lever = Address(plate.section << 8);
        const int beside = widest() + GAP;
        bool hasLamps = false;
        for (int lamp = 0; lamp < LAMPS; lamp++)
            hasLamps |= addBeside(LED, Address(lever + FIRST_LAMP + lamp),
                                  {beside, CAPTION + length - (lamp + 1) * length / LAMPS, LAMP - GAP, 4}, "");
        addBeside(Kind::fader, lever, {beside + (hasLamps ? LAMP : 0), CAPTION, CELL, length}, "LEVER");
    }

    std::map<Kind, std::set<Address>> fitted;  // and not placed yet
    std::set<Address> displays;                // all of them
    Plate plate;
    int left = 0, x = 0, y = 0, height = 0, line = -1, lowest = 0;
};

// --- the whole panel ---

void put(Layout& layout, Plate&& plate, int x, int y, int width, int height)
{
    const auto moved = [=](Box box) { return Box{box.x + x, box.y + y, box.width, box.height}; };
    layout.sections.push_back({electronics::sectionName(plate.section), {x, y, width, height}});
    for (Caption& row : plate.rows)
        layout.rows.push_back({std::move(row.text), moved(row.box)});
    for (Control& control : plate.controls) {
        control.box = moved(control.box);
        layout.controls.push_back(std::move(control));
    }
    layout.width = std::max(layout.width, x + width + EDGE);
    layout.height = std::max(layout.height, y + height + EDGE);
}

void putRows(Layout& layout, Builder& builder)
{
    Plate plates[std::size(ROWS)][std::size(ROWS[0])];
    int widths[std::size(ROWS[0])]{};
    for (std::size_t row = 0; row < std::size(ROWS); row++)
        for (std::size_t column = 0; column < std::size(ROWS[0]); column++) {
            plates[row][column] = builder.build(ROWS[row][column]);
            widths[column] = std::max(widths[column], plates[row][column].box.width);
        }
    int y = EDGE;
    for (auto& row : plates) {
        int x = EDGE, height = 0;
        for (const Plate& plate : row)
            height = std::max(height, plate.box.height);
        for (std::size_t column = 0; column < std::size(widths); column++) {
            if (!row[column].controls.empty())
                put(layout, std::move(row[column]), x, y, widths[column], height);
            x += widths[column] ? widths[column] + BETWEEN : 0;
        }
        y += height ? height + BETWEEN : 0;
    }
}

// Columns as high as the rows are together, each as wide as the widest section in it.
void putOthers(Layout& layout, Builder& builder)
{
    std::vector<Plate> others;
    int highest = layout.height - 2 * EDGE;
    for (const int section : OTHERS)
        if (Plate plate = builder.build(section); !plate.controls.empty()) {
            highest = std::max(highest, plate.box.height);
            others.push_back(std::move(plate));
        }
    for (std::size_t first = 0, end; first < others.size(); first = end) {
        int width = 0, height = 0, x = layout.width - EDGE + BETWEEN;
        for (end = first; end < others.size() && height + others[end].box.height <= highest; end++) {
            width = std::max(width, others[end].box.width);
            height += others[end].box.height + BETWEEN;
        }
        int y = EDGE;
        for (std::size_t next = first; next < end; next++) {
            const int own = others[next].box.height;
            put(layout, std::move(others[next]), x, y, width, own);
            y += own + BETWEEN;
        }
    }
}

}  // namespace

Layout layOut(const electronics::FrontPanel& panel)
{
    Builder builder(panel);
    Layout layout;
    putRows(layout, builder);
    putOthers(layout, builder);
    return layout;
}

const Control* Layout::at(int x, int y) const
{
    const auto found = std::ranges::find_if(controls, [=](const Control& control) { return control.box.has(x, y); });
    return found != controls.end() ? &*found : nullptr;
}

std::string legendOf(const Control& control, const electronics::FrontPanel& panel)
{
    std::string legend = control.name != Control::NO_NAME ? panel.text(control.name) : control.legend;
    std::ranges::replace(legend, '_', ' ');
    return legend;
}

std::string describe(const Control& control, const electronics::FrontPanel& panel)
{
    char address[8];
    std::snprintf(address, sizeof address, "0x%04X", control.address);
    const std::string legend = legendOf(control, panel);
    return electronics::sectionName(control.address >> 8) + ": " + (legend.empty() ? "" : legend + ' ') + address;
}

}  // namespace panel
