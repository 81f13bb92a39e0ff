// The engine's arithmetic, against results worked out by hand and by rotation matrices.

#include "com/effects/vectors.h"

#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <random>

namespace {

// The rotation that turns nothing: x, y and z are 0 and w is 1.
constexpr CVectorQuat NONE{};

// Compares part by part, so a quaternion and its negative count as different here, though they are
// the same rotation.
void expectNear(CVectorQuat is, CVectorQuat wanted, const char* what = "")
{
    constexpr double NEAR = 2e-6;
    EXPECT_TRUE(std::abs(is.x - wanted.x) < NEAR && std::abs(is.y - wanted.y) < NEAR &&
                std::abs(is.z - wanted.z) < NEAR && std::abs(is.w - wanted.w) < NEAR)
        << what << ": " << is.x << ' ' << is.y << ' ' << is.z << ' ' << is.w << ", not " << wanted.x << ' ' << wanted.y
        << ' ' << wanted.z << ' ' << wanted.w;
}

CVectorQuat aboutX(double angle) { return CVectorQuat().setFromEulerXRot(angle); }
CVectorQuat aboutZ(double angle) { return CVectorQuat().setFromEulerZRot(angle); }

// A quaternion as a matrix: an independent way to turn a point.
std::array<double, 3> turn(CVectorQuat q, std::array<double, 3> p)
{
    // Worked out in double, so that this side adds hardly any rounding of its own. The formula
    // holds for quaternions of length 1 only.
    const double x = q.x, y = q.y, z = q.z, w = q.w;
    return {(1 - 2 * (y * y + z * z)) * p[0] + 2 * (x * y - z * w) * p[1] + 2 * (x * z + y * w) * p[2],
            2 * (x * y + z * w) * p[0] + (1 - 2 * (x * x + z * z)) * p[1] + 2 * (y * z - x * w) * p[2],
            2 * (x * z - y * w) * p[0] + 2 * (y * z + x * w) * p[1] + (1 - 2 * (x * x + y * y)) * p[2]};
}

}  // namespace

TEST(Vectors, ExactCases)
{
    EXPECT_EQ((CVectorF3{1, 2, 3} ^ CVectorF3{4, 5, 6}), (CVectorF3{-3, 6, -3}));
    EXPECT_EQ((CVectorF3{1, 0, 0} ^ CVectorF3{0, 1, 0}), (CVectorF3{0, 0, 1}));
    // 4097 * 4097 - 4096 * 4098 is 16785409 - 16785408 = 1. The first product is odd and above
    // 2^24, so a float can't hold it, and rounding to float before subtracting would lose the 1.
    EXPECT_EQ((CVectorF3{4097, 4096, 0} ^ CVectorF3{4098, 4097, 0}), (CVectorF3{0, 0, 1})) << "nearly parallel";
    EXPECT_EQ((CVectorF3{1, 2, 3} % CVectorF3{4, 5, 6}), 32);

    // Length 0 can't be divided by, so the result is no rotation.
    EXPECT_EQ((CVectorQuat{0, 0, 0, 0}.norm()), NONE);
    // Close enough to length 1 to be left exactly as it is.
    EXPECT_EQ((CVectorQuat{0, 0, 0, 1.000002F}.norm()), (CVectorQuat{0, 0, 0, 1.000002F}));
    expectNear(CVectorQuat{0, 0, 0, 2}.norm(), NONE);
    expectNear(aboutZ(.3) * aboutZ(.4), aboutZ(.7), "one after the other");
    expectNear(CVectorQuat().setToSlerp(NONE, aboutX(.5), .5F), aboutX(.25), "halfway");
    expectNear(CVectorQuat().setToSlerp(NONE, -aboutX(.5), .5F), aboutX(.25), "to the other quaternion of a rotation");
    // Both ends are the same rotation, so the angle between them is 0 and its sine can't serve as
    // a divisor.
    expectNear(CVectorQuat().setToSlerp(aboutX(1), -aboutX(1), .3F), aboutX(1), "to where it is");

    // 1024 units are one radian, so 1608 is about a quarter turn. About X and Z the sense is
    // reversed.
    expectNear(NONE.turned(CVectorQuat::Y, 1608), CVectorQuat().setFromEulerYRot(1608 / 1024.0), "about Y");
    expectNear(NONE.turned(CVectorQuat::X, 1024), aboutX(-1), "about X");
    // SOURCE puts the new turn on the right of the product, the default puts it on the left.
    expectNear(aboutX(1).turned(CVectorQuat::Z, 1024, CVectorQuat::SOURCE), aboutX(1) * aboutZ(-1), "with the picture");
    expectNear(aboutX(1).turned(CVectorQuat::Z, 1024), aboutZ(-1) * aboutX(1), "in space");
}

TEST(Vectors, HoldForAnyRotation)
{
    // The fixed seed gives the same rotations in each run, so a failing round can be repeated.
    std::mt19937 chance(1);
    std::normal_distribution<float> number;
    const auto any = [&] { return CVectorQuat{number(chance), number(chance), number(chance), number(chance)}.norm(); };
    for (int round = 0; round < 2000; ++round) {
        const CVectorQuat a = any(), b = any();
        // The product applies its right factor first: b turns the point, then a.
        const std::array<double, 3> point{1, 2, 3}, apart = turn(a, turn(b, point)), together = turn(a * b, point);
        for (std::size_t i = 0; i < 3; ++i)
            ASSERT_NEAR(apart[i], together[i], 1e-5) << "round " << round;

        // For length 1 the negated x, y and z give the inverse. The sign may come out either way,
        // hence the abs.
        const CVectorQuat back = (a * b) * CVectorQuat{-b.x, -b.y, -b.z, b.w};
        ASSERT_NEAR(std::abs(back % a), 1, 1e-5) << "there and back, round " << round;

        // On its way the length stays, and it never goes farther than half a turn.
        const float t = static_cast<float>(round % 100) / 100;
        const CVectorQuat way = CVectorQuat().setToSlerp(a, b, t);
        ASSERT_NEAR(way % way, 1, 1e-4) << "round " << round;
        // The abs chooses the shorter way, and min keeps a product rounded above 1 from making
        // acos return NaN. Near 1 acos is steep: an error of 1e-7 already gives about 4.5e-4,
        // which is why the tolerance below is wider.
        const double whole = std::acos(std::min(std::abs(a % b), 1.0)),
                     done = std::acos(std::min(std::abs(a % way), 1.0));
        ASSERT_NEAR(done, t * whole, 2e-3) << "round " << round;
    }
}
