// The keypad of a row of the panel: ten digits, function keys, keys that choose its mode, and two lines of 16 characters.
//
// A mode is a delegation of all its keys. Each has a file of its own with rows for its keys and lamps and with its two
// lines; keypad.cpp knows the list. An operator stays in a lasting mode, as the memory's. A temporary one takes the
// keypad for a single entry, such as the duration of a transition, and gives it back to the lasting mode.

#pragma once

#include "panel/areas/keypad/entry.h"
#include "panel/areas/section.h"

#include <string>

class CExtraGroup : public CMEControlAreaGroup {
public:
    // clang-format off
    enum Mode : u8 {
        APP_MEMORY, ME_MEMORY, EFFECTS, RECORDER, PLAYERS, MACROS,  // lasting
        TEXT_MENU, MACRO_PAUSE, DURATION, SIDE_PANEL_KEYS, TIMECODE,
        MODES
    };
    // clang-format on
    // clang-format off
    enum Key : u8 {
        CLEAR = 10, ENTER = 11, STORE = 12, BANK = 13, EDIT = 14, RELOCATE = 15, BANK_0 = 16, BANK_1 = 17, BANK_2 = 18,
        DURATION_KEY = 19, KEY_INHIBIT = 20, BACKGROUND_INHIBIT = 21, UNDO = 22, CUT = 23, AUTO = 24, ME_1 = 25,
        ME_2 = 26, ME_3 = 27, PP = 28, MISC_INTERNAL = 29, MISC_EXTERNAL = 30,
        BANK_3 = 32, BANK_7 = 36, EFFECTS_KEY = 37, RECORDER_KEY = 38, PLAYERS_KEY = 39, MEMORY_KEY = 40,
        MACROS_KEY = 41, AUTO_RECALL = 42,
    };
    // clang-format on

    explicit CExtraGroup(u8 newRow);
    static CExtraGroup* GetInstance(int row);  // null: there is none
    static std::span<CExtraGroup* const> all();

    Mode mode() const;
    u8 effectsMe() const;  // whose effects the keypad shows; it has none of the half M/E

    // --- lasting modes ---

    enum Following : bool { staysAlone, leadsMenus };  // side panel and menu panel open what the mode works on
    bool enter(Mode next, Following following = leadsMenus);

    // --- temporary modes: asked for once more, each gives the keypad back ---

    // An M/E's duration by one number: the M/E in the high half, what is timed in the low one.
    static constexpr u8 NO_DURATION = 0xFF;
    static u8 durationOf(u8 me, int component);
    static int componentOf(u8 duration);
    void SetTransDur(u8 timed);

    void SetMaKEMemoPause(bool on);  // how long a macro that is being recorded shall wait
    void SetSPNumericKeypad(bool on);

    enum Timecode : u8 { IN_POINT, OUT_POINT, GO_TO };
    void SetTimecode(TCmdDestObj machine, Timecode which);
    static void closeTimecode();

    bool isTextMenuOpen() const { return isMenuOpen; }
    void ShowExtraMenu(bool on);  // on the keypad of the first row, also while the panel is locked
    bool IsGroupEnabled() const override { return isMenuOpen || CMEControlAreaGroup::IsGroupEnabled(); }

    // --- for the modes ---

    void takeFor(Mode next);  // a temporary mode, after all others have ended
    void giveBack();          // to the lasting mode
    void endEntries();
    void endSidePanelTyping() const;  // the first row's keypad is needed for something else

    // On panels with a menu a held duration key asks whose duration shall be entered: such keys blink, and the one that
    // is pressed opens its entry on this keypad. Null: none is held.
    static CExtraGroup* thatAsks();
    static bool answer(u8 timed, CExtraGroup* asking = thatAsks());  // a second time, it closes. False: none asks
    bool isDurationKeyAlone = false;                                 // since it was pressed, it has opened nothing else

    int duration = 0;   // as it is entered
    u8 macroPause = 0;  // likewise, in tenths of a second

    // In the macro mode the keypad has one of the macros in hand, and may ask what shall become of it.
    struct Macros {
        enum Question : u8 { NONE, RECORD, DELETE } question = NONE;
        u8 number = 1;  // from 1 on
        bool isBankMode = false;
    } macros;
    // In the recorder's mode it has a channel in hand, and a still, which it may ask about.
    struct Stills {
        enum What : u8 { STATUS, RECALL, STORE, DELETE, TRANSPORT } what = STATUS;
        u8 channel = 0;
        u16 still = 0;
    } stills;
    u8 player = 0;  // that the players' mode has in hand

    static void showMacro(int macro);  // on all keypads, from 0 on: it plays now, or is being recorded

    int GetDelegation(int) const override { return mode(); }
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;
    Rows keys() const override;
    Rows lamps() const override;
    Rows displays() const override;
    void touch(electronics::Kind control, int number, int value, const TDelegation* satellite = nullptr) override;
    void draw() override;
    const char* GetName() const override;
    bool OnShowState() override;

private:
    static constexpr u8 NO_TIMECODE = 0xFF;
    void forgetEntry() const;
    KeypadEntry* entry(int inMode);  // null: there each key works at once
    void watch(KeypadEntry* open);

    KeypadEntry* ended = nullptr;  // the last one that somebody else has ended
    Mode lastingMode = APP_MEMORY;
    bool isMenuOpen = false;
};

void createKeypads();

inline constexpr const char* DIGITS = "0|1|2|3|4|5|6|7|8|9";
inline Lamp isEntryKey(const Place&) { return Lit; }  // of a temporary mode: the keys that work

// What a mode is made of. Its rows count in this mode alone; a place's delegation tells which of the two memories.
struct KeypadMode {
    Rows keys = {}, lamps = {};
    std::string (*line)(const CExtraGroup&, int number) = nullptr;  // 0 or 1
    void (*leadMenus)(CExtraGroup&) = nullptr;
    void (*again)(CExtraGroup&) = nullptr;                    // its own key is pressed in this mode
    KeypadEntry* (*entry)(CExtraGroup&, int mode) = nullptr;  // what is typed or asked in it
    std::array<u8, 3> colour = {};                            // red, green, blue, where the keys have colours
};

// The entry of a mode that keeps elsewhere what is typed. Each keypad has one.
template <std::string (*aboutOf)(const CExtraGroup&), void (*endOf)(CExtraGroup&)>
KeypadEntry* plainEntry(CExtraGroup& keypad, int)
{
    struct Entry final : KeypadEntry {
        std::string about() const override { return aboutOf(*owner); }
        void end() override { endOf(*owner); }
        CExtraGroup* owner = nullptr;
    };
    static std::array<Entry, 4> all;
    all.at(keypad.row).owner = &keypad;
    return &all.at(keypad.row);
}

KeypadMode memoryMode();
KeypadMode recorderMode();
KeypadMode playerMode();
KeypadMode macroMode();
KeypadMode effectsMode();
KeypadMode pauseMode();
KeypadMode durationMode();
KeypadMode sidePanelMode();
KeypadMode timecodeMode();
KeypadMode textMenuMode();
