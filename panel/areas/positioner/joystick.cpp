// The joystick sets a speed. What it is deflected by is added up in its third power, so that a light touch moves finely
// and a full one fast; whole steps go out.

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/hardware/hardware.h"

// The more the other axes are deflected, the less a hand means by a little of this one.
static int restOf(const std::array<s16, AXES>& deflection, int axis)
{
    int rest = 10;
    for (int other = 0; other < AXES; ++other)
        if (other != axis)
            rest += std::abs(deflection[other]) >> 4;
    return rest;
}

static bool isMoved(const std::array<s16, AXES>& deflection)
{
    for (int axis = 0; axis < AXES; ++axis)
        if (std::abs(deflection[axis]) >= restOf(deflection, axis))
            return true;
    return false;
}

void CTrackballGroup::deflect(int axis, int value)
{
    deflection.at(static_cast<std::size_t>(axis)) = static_cast<s16>(value);
    semGive(semBDeflected);
}

void CTrackballGroup::followJoystick()
{
    constexpr int STEP = 200'000;
    std::array<int, AXES> steps{};
    for (int axis = 0; axis < AXES; ++axis) {
        const int value = deflection[axis], rest = restOf(deflection, axis);
        const int beyond = value < 0 ? value + rest : value - rest;
        joystickSums[axis] = std::abs(value) < rest ? 0 : joystickSums[axis] + beyond * beyond * beyond;
        steps[axis] = joystickSums[axis] / STEP;
    }
    if (steps == std::array<int, AXES>{})
        return;
    traceFrom(1, "JoyPos (X Y Z): %d %d %d\n", steps[AXIS_X], steps[AXIS_Y], steps[AXIS_Z]);
    for (int axis = 0; axis < AXES; ++axis)
        if (steps[axis] != 0) {
            joystickSums[axis] = 0;
            move(static_cast<Axis>(axis), steps[axis]);
        }
}

void CTrackballGroup::joystickTask()
{
    constexpr int TICKS = 5;
    while (taskDelay(TICKS) == OK) {
        CTrackballGroup& section = *GetInstance();
        while (!isMoved(section.deflection)) {
            section.joystickSums = {};
            semTake(section.semBDeflected, WAIT_FOREVER);
        }
        const ModelLock model;
        if (operationPhase == OP_NORMAL && section.IsGroupEnabled() &&
            CControlpanelHardware::GetInstance()->IsUserMode())
            section.followJoystick();
        else
            section.deflection = {};  // nobody hears when it is let go
    }
}
