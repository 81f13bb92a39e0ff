#include "com/effects/vectors.h"

#include <algorithm>
#include <cmath>
#include <numbers>

CVectorF3 operator^(CVectorF3 a, CVectorF3 b)
{
    const auto part = [](double one, double two, double three, double four) {
        return static_cast<float>(one * two - three * four);
    };
    return {part(a.y, b.z, a.z, b.y), part(a.z, b.x, a.x, b.z), part(a.x, b.y, a.y, b.x)};
}

// --- rotations -----------------------------------------------------------------------------------------------------

static float sine(double radians) { return static_cast<float>(std::sin(radians)); }
static float cosine(double radians) { return static_cast<float>(std::cos(radians)); }

CVectorQuat& CVectorQuat::setFromEulerXRot(double angle) { return *this = {sine(angle / 2), 0, 0, cosine(angle / 2)}; }
CVectorQuat& CVectorQuat::setFromEulerYRot(double angle) { return *this = {0, sine(angle / 2), 0, cosine(angle / 2)}; }
CVectorQuat& CVectorQuat::setFromEulerZRot(double angle) { return *this = {0, 0, sine(angle / 2), cosine(angle / 2)}; }

CVectorQuat operator*(CVectorQuat a, CVectorQuat b)
{
    const CVectorF3 va{a.x, a.y, a.z}, vb{b.x, b.y, b.z}, v = (va ^ vb) + vb * a.w + va * b.w;
    return {v.x, v.y, v.z, static_cast<float>(double{a.w} * b.w - va % vb)};
}

CVectorQuat CVectorQuat::norm() const
{
    constexpr double NEAR = 3e-06;
    const auto length = static_cast<float>(std::sqrt(*this % *this));
    if (length == 0)
        return {};
    return std::abs(length - 1.0) > NEAR ? *this * (1 / length) : *this;
}

// Of the two quaternions of a rotation it is the one with a positive w.
CVectorQuat CVectorQuat::turned(Axis axis, s16 steps, Space space) const
{
    const double angle = steps / 1024.0;
    CVectorQuat turn;
    axis == Y   ? turn.setFromEulerYRot(angle)
    : axis == X ? turn.setFromEulerXRot(-angle)
                : turn.setFromEulerZRot(-angle);
    const CVectorQuat next = space == TARGET ? turn * *this : *this * turn;
    return (next.w < 0 ? -next : next).norm();
}

// --- from one to another -------------------------------------------------------------------------------------------

CVectorQuat& CVectorQuat::setToSlerp(CVectorQuat a, CVectorQuat b, float t, int spins)
{
    constexpr double PI = std::numbers::pi;
    const double likeness = std::clamp(a % b, -1.0, 1.0);
    auto angle = static_cast<float>(std::acos(likeness));
    if (likeness < 0) {  // b lies on the far side
        angle = static_cast<float>(angle - PI);
        b = -b;
    }
    if (angle == 0)
        return *this = b;
    const double whole = angle + spins * PI, length = std::sin(angle);
    return *this = a * static_cast<float>(std::sin(angle - t * whole) / length) +
                   b * static_cast<float>(std::sin(t * whole) / length);
}
