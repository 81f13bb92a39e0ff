// Vectors, and rotations as quaternions: what the transform engine reckons with. A rotation goes from one to another by
// the shorter way, and through several keyframes in a curve without a kink.

#pragma once

#include "platform/kernel/numbers.h"

struct CVectorF3 {
    float x = 0, y = 0, z = 0;

    friend CVectorF3 operator+(CVectorF3 a, CVectorF3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend CVectorF3 operator*(CVectorF3 a, float factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
    friend double operator%(CVectorF3 a, CVectorF3 b)  // dot product
    {
        return double{a.x} * b.x + double{a.y} * b.y + double{a.z} * b.z;
    }
    friend CVectorF3 operator^(CVectorF3 a, CVectorF3 b);  // cross product
    friend bool operator==(CVectorF3, CVectorF3) = default;
};

struct CVectorQuat {
    float x = 0, y = 0, z = 0, w = 1;  // no rotation

    friend CVectorQuat operator+(CVectorQuat a, CVectorQuat b) { return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w}; }
    friend CVectorQuat operator*(CVectorQuat a, float factor)
    {
        return {a.x * factor, a.y * factor, a.z * factor, a.w * factor};
    }
    CVectorQuat operator-() const { return {-x, -y, -z, -w}; }
    friend double operator%(CVectorQuat a, CVectorQuat b)  // dot product
    {
        return double{a.x} * b.x + double{a.y} * b.y + double{a.z} * b.z + double{a.w} * b.w;
    }
    friend CVectorQuat operator*(CVectorQuat a, CVectorQuat b);  // first b, then a
    friend bool operator==(CVectorQuat, CVectorQuat) = default;

    // Of length 1. What has no length is no rotation; one that is near enough stays as it is.
    CVectorQuat norm() const;

    // About one axis, in radians.
    CVectorQuat& setFromEulerXRot(double angle);
    CVectorQuat& setFromEulerYRot(double angle);
    CVectorQuat& setFromEulerZRot(double angle);

    // How an operator turns a picture: by steps of 1/1024 about an axis that stands still, or that turns with the picture.
    enum Axis : u8 { Y = 1, X, Z };
    enum Space : bool { TARGET, SOURCE };
    CVectorQuat turned(Axis axis, s16 steps, Space space = TARGET) const;

    // From a at 0 to b at 1. Each spin adds a whole turn.
    CVectorQuat& setToSlerp(CVectorQuat a, CVectorQuat b, float t, int spins = 0);
};
