#include "tavex/scene/actor/place_under.h"

#include "tavex/base/vectors_and_matrices.h"

namespace {

Matrix4 Turned(float x, float y, float z) {
    Matrix4 turn;
    MatrixFromAngles(DegreesToRadians(x), DegreesToRadians(y), DegreesToRadians(z), {0, 1, 2}, turn);
    return turn;
}
Matrix4 Scaled(float x, float y, float z) {
    Matrix4 scale;
    MatrixScale(x, y, z, scale);
    return scale;
}

const struct {
    const char* what;
    Matrix4 world;
    bool isStretched = true;
} kCarriers[] = {
    {"the scene", {}, false},
    {"a child", AffineProduct(Scaled(0.5f, 0.5f, 0.5f), Turned(30, 0, 10)), false},
    {"a pedal", Scaled(0.5f, 0.1f, 1)},
    {"a turned board", AffineProduct(Scaled(3, 0.1f, 1), Turned(0, 40, 0))},
    {"a leaning board", AffineProduct(Scaled(3, 0.1f, 1), Turned(30, 40, 20))},
    {"what hangs askew on one", AffineProduct(Turned(0, 50, 10), AffineProduct(Scaled(3, 0.3f, 1), Turned(30, 40, 0)))},
};

void ExpectNear(const Matrix4& a, const Matrix4& b, const char* what) {
    for (size_t i = 0; i < 16; ++i) EXPECT_NEAR(a[i], b[i], 1e-4f) << what << ", element " << i;
}

TEST(PlaceUnder, ThereAndBackIsWhereItWas) {
    const Matrix4 inWorld = AffineProduct(Scaled(1, 0.6f, 2), Turned(20, -70, 5));
    for (const auto& [what, world, isStretched] : kCarriers) {
        EXPECT_EQ(IsStretched(world), isStretched) << what;
        const Matrix4 upright = Upright({world, {}}, SizeByVolume(world)).world;
        EXPECT_FALSE(IsStretched(upright)) << what;
        if (!isStretched) ExpectNear(upright, world, what);
        ExpectNear(PlaceInWorld(PlaceUnder(upright, inWorld, {}, Keeps::Shape), upright, {}), inWorld, what);

        // On the carrier itself it takes turned axes.
        Matrix4 fromMesh, toMesh;
        if (!AreHeld(world, inWorld, {})) {
            const Vector3 axes = AxesThatHold(world, inWorld);
            toMesh = Turned(axes.x, axes.y, axes.z);
            MatrixInvert(toMesh, fromMesh);
        }
        const DialAxes axes = {fromMesh, toMesh};
        EXPECT_TRUE(AreHeld(world, inWorld, axes)) << what;
        ExpectNear(PlaceInWorld(PlaceUnder(world, inWorld, axes, Keeps::Shape), world, axes), inWorld, what);
    }
}

TEST(PlaceUnder, WhatTheDialsCannotHoldKeepsTheLengthOfItsAxes) {
    const Matrix4 board = kCarriers[3].world, inWorld = Scaled(1, 0.6f, 2);
    for (const Keeps keeps : {Keeps::Shape, Keeps::Sight}) {
        const Matrix4 shown = PlaceInWorld(PlaceUnder(board, inWorld, {}, keeps), board, {});
        EXPECT_LT(Length(MatrixGetScale(shown) - Vector3{1, 0.6f, 2}), 1e-4f);
        const bool looksTheSameWay = std::abs(shown[10] - 2) < 1e-4f;
        EXPECT_TRUE(keeps == Keeps::Shape || looksTheSameWay);
    }
}

TEST(PlaceUnder, AJointStaysWhereAScaledPartHasMovedIt) {
    const CarrierPlace chest = {kCarriers[4].world, Scaled(0.8f, 1.2f, 1)};
    const CarrierPlace upright = Upright(chest, 0.7f);
    const Vector3 joint = {0.3f, 0.2f, -0.1f};
    const auto inWorld = [](const CarrierPlace& carrier, const Vector3& point) {
        return MatrixTransformPoint(MatrixTransformPoint(point, carrier.joints), carrier.world);
    };
    Matrix4 fromUpright;
    MatrixInvert(upright.world, fromUpright);
    const Vector3 same = MatrixTransformPoint(MatrixTransformPoint(joint, chest.world), fromUpright);
    EXPECT_LT(Length(inWorld(upright, same) - inWorld(chest, joint)), 1e-4f);
}

}  // namespace
