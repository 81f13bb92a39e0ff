// The positioner moves one thing at a time along up to three axes. Panels have a joystick for it, or two digipots that
// work as a trackball. What it moves is one of the targets; the cursor of a keyer that is being aligned goes before the
// chosen one, and the cursor of the touch screen before both.

#pragma once

#include "panel/areas/positioner/targets.h"
#include "panel/areas/section.h"
#include "platform/kernel/kernel.h"

class CTrackballGroup final : public CControlAreaGroup {
public:
    // clang-format off
    enum Key : int {
        H_LOCK = 0x00, CENTRE = 0x01, V_LOCK = 0x02, MENU = 0x03, LOCK_DELEGATION = 0x04, Z_LOCK = 0x05, EFFECT = 0x06,
        KEY_WIPE = 0x07, WIPE_1 = 0x08, WIPE_2 = 0x09, FIRE = 0x14,
    };
    // clang-format on

    CTrackballGroup();
    static CTrackballGroup* GetInstance();  // null: there is none

    int GetDelegation(int = 0) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    int GetDelegationFromCdCo(const TDelegation& object) const override;
    bool SetDelegation(const TDelegation& to) override;  // by others: neither cursor gives way
    bool choose(int target);                             // by the operator: both do
    void DelegateME(u8 me);                              // the same target in another M/E

    Rows keys() const override;
    Rows displays() const override;
    Rows digipots() const override;
    Rows faders() const override;
    const char* GetName() const override { return "TRACKBALL_GRP"; }
    bool OnShowState() override;

    void move(Axis axis, int steps) const;  // what it works on now

    void deflect(int axis, int value);  // the joystick is moved there

    int lastEffect = positioner::FIRST_EFFECT;

private:
    void take(int target);  // beneath the cursors
    static void joystickTask();
    void followJoystick();

    std::array<s16, AXES> deflection{};  // of the joystick
    std::array<int, AXES> joystickSums{};
    const SEM_ID semBDeflected = semBCreate(SEM_Q_PRIORITY, SEM_EMPTY);
};
