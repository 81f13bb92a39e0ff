// The source keys of a row of the panel: four rows of 32 keys and three for the outputs of M/Es, with the names of
// their sources above them.
//
//     0x00  program bus      (or preset, where the preset row lies above)
//     0x40  preset bus
//     0x80  keyer 1          (or 3; in two modes another preset or program row)
//     0xC0  keyer 2          (or 4)
//
// The keys have four uses, each on three shift levels: sources, the registers of two memories, and the key signals of a
// keyer. While the menu assigns inputs, they keep their use, and a press tells the menu which key it was. The section's
// other keys have a use of their own, without an object.

#pragma once

#include "com/core/scheduler.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/section.h"
#include "panel/state/key_functions.h"
#include "panel/state/panel_state.h"

#include <vector>

class CXBarGroup : public CMEControlAreaGroup {
public:
    enum Use : int {
        SOURCES = 0,
        MASTER_MEMORY = 3,
        ME_MEMORY = 6,
        OTHER_KEYS = 9,
        KEY_SIGNALS = 12,
        DELEGATIONS = 15
    };
    static constexpr Range sources{0, 2}, memories{3, 8}, noSources{3, 11}, keySignals{12, 14};
    static constexpr int LEVELS = 3;  // of the shift keys
    static constexpr int KEYS = 32;   // of a bus, without those for M/Es

    static CXBarGroup* GetInstance(int row);  // null: there is none
    explicit CXBarGroup(u8 newRow, int newDelegations = DELEGATIONS)
        : CMEControlAreaGroup(newRow, electronics::BUSES, newDelegations)
    {
    }

    u8 GetMyCD() const override { return GetBusME(row); }
    int GetDelegation(int key) const override;
    int GetDisplayDelegation(int display) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;
    Rows keys() const override;
    Rows lamps() const override;
    Rows displays() const override;
    Rows lines() const override;

    const char* GetName() const override;

    // --- what a bus carries ---

    // A bus of the switcher, and which inputs its keys stand for.
    struct Bus {
        TCmdDestObj object;
        u8 kw = 0;
        int assignment = 0;          // 0: they count the inputs of a router
        bool hasAllOutputs = false;  // the row has keys for all outputs of M/Es, whatever it serves

        bool isKeyer() const;         // also one outside the switcher
        bool isSecondSource() const;  // a keyer's key signal, a DVE's far side: its names have small letters
        u8 GetCurrentInput() const;
        u8 GetInput(int level, int key) const;  // keys from 32 on are those for M/Es
        u8 GetInput(const Place& key) const { return GetInput(key.delegation % LEVELS, key.index); }
        int levelOf(u8 source, int first) const;  // the first one if it has a key for it, or the lowest; -1: none
    };
    virtual Bus busOf(EBusRow row, int delegation) const;
    static constexpr EBusRow rowOf(int key) { return static_cast<EBusRow>(PROGRAM_ROW + (key >> 6)); }

    // --- shift levels ---

    // With shift keys in each row, the rows have levels of their own; the names follow the row last shifted.
    u8 GetBusRowLevel(EBusRow row) const;  // that counts now
    void SetBusRowLevel(EBusRow row, int level);
    using Places = std::vector<u8*>;             // in the panel's memory
    virtual Places levelsOf(EBusRow row) const;  // that row's, and those that go with it now
    void swapLevels();                           // of the program and the preset bus

    // The level of a key that is held lies over the chosen one, which stays in the panel's memory. Of several keys the last
    // one counts. What is chosen meanwhile counts at once, and stays.
    class HeldLevels {
    public:
        void hold(int key, u8* place, int level);
        void release(int key);
        u8 shown(const u8* place) const;
        void choose(u8* place, int level);
        void settle(int key, u8* place);  // what it holds is the chosen level from now on
        void swap(u8* one, u8* other);

    private:
        struct Held {
            int key;
            u8* place;
            u8 level;
        };
        std::vector<Held> held;
    };
    HeldLevels levels;
    static constexpr int SPLIT_HUNT = -1;                               // holds a level as a shift key does
    void shift(EBusRow shown, const Places& places, const Touch& key);  // argument: the level

    // A source key that the operator has made a shift key of its row. True: the key is one.
    static int shiftOf(int key);  // the level that it stands for; 0: it is none
    bool BusLevelChanged(const Touch& key);
    static bool isTouchMode();  // all shift keys of source rows let go to the first level

    // --- other modes: what the row's programmable keys do ---

    int functionOf(int programmableKey) const;  // a key_functions::Number
    bool isOn(int function) const;              // a mode, as long as a key of the row can end it
    bool isMemory() const;                      // the source keys are registers
    void SetKeyBusPreset(bool on);              // the rows of the keyers select the preset bus, on levels of their own
    void SetKeyBusPresetProgram(bool on);       // or program and preset once more

    // --- a keyer's memory takes its settings when its source is pressed once more, and held for two seconds ---

    void beginKeyMemory(const Touch& touch, TCmdDestObj keyer, u8 source);
    void endKeyMemory(EBusRow bus);
    static void confirmKeyMemory();  // the mainframe has done it: the operator hears and sees it

protected:
    virtual u8* placeOf(EBusRow row) const;                        // of its level in the panel's memory
    virtual bool returnsToFirst() const { return isTouchMode(); }  // when its shift keys are let go
    int use() const;                                               // of the whole row
    void shiftRow(EBusRow shown, const Places& places, int key, int level, bool isMomentary);

private:
    bool hasKeyBusMode() const { return isOn(key_functions::KPR) || isOn(key_functions::KPP); }
    void setKeyBusMode(bool isPreset, bool isBoth, int level1, int level2);
    int splitRow() const;
    void saveKeyMemory(Arg keyerAndSource, Arg key, Arg isOfSatellite);

    std::array<u8, 2> keyerLevels{};  // before these rows became further ones of the main buses
    std::array<JobHandle, 4> keyMemoryJobs{};
};

void createBusRows();

// --- for the rows of tables, also of the program/preset M/E --------------------------------------------------------

Press takeSourceKey(CXBarGroup& section, const Touch& touch);  // as a shift key, or for the menu that assigns inputs
Command CmdFunc_Select(const CXBarGroup& section, const Place& place);  // a source on its bus
void splitKeyer(const CXBarGroup::Bus& bus);                   // before a key signal is selected: it goes its own way
void holdSource(CXBarGroup& section, const Touch& touch);      // then, for the keyer's memory
void CmdFunc_2nd3rd(CXBarGroup& section, const Touch& touch);  // argument: the level
void CmdFunc_Extra(CXBarGroup& section, const Touch& touch);   // argument: which programmable key of the row

void followKey(const CXBarGroup& section, const Touch& touch);  // other sections open what the source comes from
TCmdDestObj followSource(u8 me, u8 input);                      // whose bus was opened; {0xFF, 0xFF}: none

Command CmdFunc_RecallSnapshot(const CXBarGroup& section, const Place& place);  // a register of a memory

// Registers of the memory that the place works on, by number and the memory's side.
Command recallRegister(const Place& place, int side, int number);
Lamp lampOfRegister(const Place& place, int side, int number);
Cell nameOfRegister(const Place& place, int number);
Cell shiftName(int shift);  // of a key that stands for this level, whatever lies on the other keys

Lamp sourceLamp(const CXBarGroup& section, const Place& place);
Lamp registerLamp(const CXBarGroup& section, const Place& place);
bool isLevel(const CXBarGroup& section, const Place& place);
bool isFunctionOn(const CXBarGroup& section, const Place& place);

Cell nameOf(const CXBarGroup::Bus& bus, u8 input);
Cell sourceOnKey(const CXBarGroup& section, const Place& place);
std::string levelName(const CXBarGroup& section, const Place& place);  // argument: the level
const char* extraName(const CXBarGroup& section, const Place& place);  // argument: which programmable key of the row
std::string rowName(const CXBarGroup& section, const Place& place);    // beside a main bus, or that of a keyer
Cell keyName(const CXBarGroup& section, const Place& place);     // of the source below; argument: the row of the keys
Cell sourceName(const CXBarGroup& section, const Place& place);  // that a bus carries; argument: its row
Cell meName(const CXBarGroup& section, const Place& place);
Cell registerName(const CXBarGroup& section, const Place& place);
Cell memoryTitle(const Place& place);
