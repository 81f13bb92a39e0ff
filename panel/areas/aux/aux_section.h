// The aux section: a row of source keys that serves one bus at a time, whichever the operator chooses: an aux bus, the
// input of a device, a bus of an M/E that has no keys of its own. In place of sources the keys can show the functions
// of a device (soft_keys.h).
//
// There are three panels. They differ in which keys choose the buses, and by pages. The extended one has names for
// these keys, and sixteen memory keys.
//
// A delegation is one of the buses on one of three shift levels, and for the memory keys one of their uses.

#pragma once

#include "panel/areas/bus_rows/bus_rows.h"

class CAUXGroup final : public CXBarGroup {
public:
    static constexpr u8 MENU = 0xF0;          // as a keyword: the soft keys of the object
    static constexpr int LAST_OUTPUT = 0x28;  // of the keys for sources
    static constexpr int FIRST_OUTSIDE = 4;   // page of the keys that choose buses: those outside the switcher

    // The buses, by the numbers that the panel remembers.
    enum Target : int {
        AUX_1 = 0,
        VIDEO_STORE = 48,
        MONTAGE_1 = 49,
        DVE_1 = 51,  // each has a front and a far side
        RECORDER_1 = 59,
        MASK_ME1 = 66,
        SPECIAL_PP = 69,
        STORE_CHANNEL_1 = 77,
        KEY_3 = 83,  // of M/E 1 to 3, fill and key: while key 3 isn't in use, its M/E has the mask bus
        EXTERNAL_1 = 90,
        MENU_1 = 105,
        TARGETS = 116
    };
    enum : int { FIRST = DELEGATIONS, MEMORY_KEYS = FIRST + LEVELS * TARGETS, END = MEMORY_KEYS + 68 };

    // What keys do that the operator or the panel's layout decides on.
    enum Function : int {
        SECOND_PAGE = 12,
        FOURTH_PAGE = 14,
        BUS_OF_PP,
        BUS_OF_ME1,
        BUS_OF_ME3 = 18,
        CHOOSE = 0x20,  // the keys that choose buses, as the extended panel numbers the names beside them
        DEVICE_KEYS = 0x34,
        RECORDER_KEYS = 0x38,
        ME_KEYS = 0x3C,  // M/E 1 to 3, program/preset
        STORE_KEY = 0x40,
        MIXED_KEYS,  // two for DVEs and recorders
    };

    CAUXGroup();
    static CAUXGroup* GetInstance();

    u8 GetMyCD() const override { return CD_PP; }
    int GetDelegation(int key) const override;
    int GetDisplayDelegation(int display) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;
    int GetDelegationLevel() const { return pageOf(target()); }
    int programmed(int key) const override;
    Bus busOf(EBusRow, int delegation) const override { return busAt(targetOf(delegation)); }
    Places levelsOf(EBusRow row) const override;
    Rows keys() const override;
    Rows lamps() const override { return {}; }
    Rows displays() const override;
    Rows lines() const override;
    const char* GetName() const override { return "AUX_GRP"; }
    bool OnShowState() override;
    std::string shownMe() const override { return ""; }

    // --- buses ---

    int target() const;
    enum Hunt : bool { keepLevel, toSource };  // also to the level with its source, if the operator likes that
    bool choose(int target, int level, Hunt hunt = keepLevel);
    // The far side of a DVE and the key signal of a keyer 3 show only while a key is held. The panel remembers the first
    // source of these buses.
    bool isSecondSource = false;
    static int withSource(int target, bool isSecond);
    static constexpr Range dves{DVE_1, RECORDER_1 - 1}, keyers3{KEY_3, KEY_3 + 5};
    static int targetOf(int delegation) { return (delegation - FIRST) / LEVELS; }
    static Bus busAt(int target);

    int pageOf(int target) const;  // of the keys that choose buses: four, and two of buses outside the switcher
    int firstOf(int page) const;   // -1: there is no such page
    int chosenBy(int function, int page) const;  // -1: nothing
    int auxOf(int function, int page) const;     // the aux bus of the key, fitted or not; -1: it has none
    int keyOf(int target) const;                 // the other way round: a function, whatever the page; -1: none
    int busBeside(int function) const;           // that lamps and display beside the key tell of; -1: none
    static int macroNumberOf(int target);        // as a Destination::Number

    // --- signals inside an M/E, which some buses can take several of at once ---

    u8 signalME() const;  // whose signals the keys stand for
    bool hasSignalME() const;
    void chooseSignalME(u8 me);
    void followSignalME(TCmdDestObj object, u8 kw);

    // --- memory keys ---

    enum MemoryUse : int { MACROS = 0, REGISTERS = 4, SIGNALS = 28, OUTPUTS = 48 };  // with M/E and page
    int memoryUse() const;

protected:
    u8* placeOf(EBusRow row) const override;
    bool returnsToFirst() const override { return false; }  // a bus opens on its source's level

private:
    enum Layout : u8 { STANDARD, MIXED, EXTENDED };
    std::span<const u8> auxKeys() const;
    int lastPage() const { return layout == EXTENDED ? 1 : 3; }
    static int busOfME(int me, int page);
    int levelOfSource(int target) const;
    void layersChanged(Arg me, Arg layered, Arg nonLayeredKey3);

    const Layout layout;  // as the panel was built when it started

    static constexpr int NO_CHOICE = -1;
    int signalChoice = NO_CHOICE;  // the bus for which the operator has chosen an M/E since it got its source
};

TVideoInputNumber sourceOf(const CXBarGroup::Bus& bus);  // the first one

// The object has told the source of a bus. A signal brings its M/E along, and an M/E that was chosen before is over.
void followSignalME(TCmdDestObj object, u8 kw);

// --- for the rows of tables: the memory keys -------------------------------------------------------------------------

void CmdFunc_MemoDel(CAUXGroup& section, const Touch& touch);    // what they are for
void CmdFunc_MemoME(CAUXGroup& section, const Touch& touch);     // argument: the M/E, 5 for the master memory
void CmdFunc_MemoLevel(CAUXGroup& section, const Touch& touch);  // argument: the page
bool isMemoryUse(const CAUXGroup& section, const Place& place);
bool isMemoryME(const CAUXGroup& section, const Place& place);
bool isMemoryPage(const CAUXGroup& section, const Place& place);
const char* memoryUseName(const Place& place);
const char* memoryMEName(const CAUXGroup& section, const Place& place);
std::string memoryPageName(const CAUXGroup& section, const Place& place);

void CmdFunc_MemoMaKE(const Touch& touch);
Lamp lampOfMacro(const Place& place);
Cell nameOfMacro(const Place& place);
Command CmdFunc_MemoTiME(const Place& place);
Lamp memoryLamp(const Place& place);
Cell memoryName(const Place& place);
