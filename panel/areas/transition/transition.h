// The transition of the M/E that a row of the panel shows: cut, auto and the lever, what changes next, and how.
//
// All keys but these three are programmable. A key has a position, the panel's installation gives each position a
// function, and the function's row says what its keys do and when they are lit. In two further modes cut, auto and lever
// run an effects memory: that of the application, or that of the M/E.

#pragma once

#include "com/model/transition.h"
#include "panel/areas/section.h"
#include "panel/state/key_functions.h"

#include <bitset>

class CTransiGroup final : public CMEControlAreaGroup {
public:
    enum Delegation : int { TRANSITION_KEYS, APP_MEMORY, ME_MEMORY, DELEGATIONS };
    using Function = key_functions::Number;
    using enum key_functions::Number;
    enum Key : int { LEFT = 0x0F, RIGHT = 0x10, DURATION = 0x0D };

    explicit CTransiGroup(u8 newRow) : CMEControlAreaGroup(newRow, electronics::TRANSITION, DELEGATIONS) {}
    static CTransiGroup* GetInstance(int row);  // null: there is none

    int GetDelegation(int) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    bool SetDelegation(const TDelegation& to) override;
    int programmed(int key) const override;
    Rows keys() const override;
    Rows lamps() const override;
    Rows displays() const override;
    Rows faders() const override;
    const char* GetName() const override;
    bool OnShowState() override;

    // --- the programmable keys ---

    struct Position {
        u8 key;                                             // 0xFF: it has none here
        u8 function;                                        // unless the installation says otherwise
        u8 onLamp = 0xFF, loopLamp = 0xFF, display = 0xFF;  // of the keys that choose what changes next
    };
    static std::span<const Position> positions();
    int functionOf(const Position& position) const;
    bool isHeld(Function function) const { return isFunctionHeld(FUNCTIONS + function); }

    // --- the transition ---

    const TTransi& state() const;             // all zeros while the M/E has none
    int componentOf(int function) const;      // what a key changes next; 0: nothing
    int heldComponentOf(int function) const;  // while another key is pressed: also a keyer that is missing
    int ownComponentOf(int function) const;   // whose type and loop it sets: backgrounds keep theirs in layered mode
    bool isCut(const Place& key) const;       // of the two large keys; the other one is auto

    // For each M/E: its lever has changed the picture last, and no key.
    static inline std::bitset<256> isByLever;

    bool hasLoopedWhileHeld = false;  // the loop key was held to choose what loops: its release does nothing
};

class CMemo;
Lamp memoryRunLamp(const CMemo* memory, bool isAuto);  // of the keys that run it: they blink while it waits
LampColumn columnOf(const CMemo* memory);              // beside the levers that work it: how far it has come
