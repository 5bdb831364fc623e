#include "tavex/scene/channels/key_track.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"

using testing::ElementsAre;

namespace {

struct Key {
    int frame;
    float value;
    int flags = kLinearKey;
};

CKeyTrack TrackOf(std::initializer_list<Key> keys) {
    CKeyTrack track;
    for (const Key& key : keys) track.SetKeyFlags(track.SetKey(key.frame, key.value), key.flags);
    for (const Key& key : keys)
        if (key.flags & kBreakKey) track.SetBreakAtFrame(key.frame);
    return track;
}

std::vector<int> Frames(const CKeyTrack& track) {
    std::vector<int> frames;
    for (const KeyRecord& key : track.Keys()) frames.push_back(key.frame);
    return frames;
}

// An animation of 30 frames.
class KeyTrack : public testing::Test {
  protected:
    KeyTrack() { controller.Init(30, 0); }
    ~KeyTrack() override { gLoopInterpolation = false; }

    CAnimController controller{nullptr};
};

}  // namespace

TEST_F(KeyTrack, TakesEverySegmentByItsKind) {
    struct {
        const char* what;
        CKeyTrack track;
        bool loops;
        float time, value;
    } cases[] = {
        {"a new track", CKeyTrack(), false, 12, 0},
        {"linear", TrackOf({{0, 0}, {10, 10}}), false, 2.5f, 2.5f},
        {"behind the last key", TrackOf({{0, 0}, {10, 10}}), false, 15, 10},
        {"a loop runs back to the first key", TrackOf({{0, 0}, {10, 10}}), true, 15, 10 - 50 / 19.0f},
        {"and reaches it", TrackOf({{0, 0}, {10, 10}}), true, 29, 0},
        {"constant", TrackOf({{0, 5, kConstantKey}, {10, 10}}), false, 9.9f, 5},
        {"two smooth keys on the whole length", TrackOf({{0, 0, kSplineKey}, {29, 29, kSplineKey}}), false, 7, 7},
        {"a smooth curve passes its keys", TrackOf({{0, 0, kSplineKey}, {5, 3, kSplineKey}, {9, 1, kSplineKey}}), false,
         5, 3},
    };
    for (auto& c : cases) {
        gLoopInterpolation = c.loops;
        EXPECT_NEAR(c.track.ValueAt(c.time), c.value, 1e-4f) << c.what;
    }
}

TEST_F(KeyTrack, KeysForEveryFrameKeepTheCurve) {
    CKeyTrack track = TrackOf({{0, 0, kSplineKey}, {10, 30, kSplineKey}, {24, -8, kSplineKey}});
    const CKeyTrack before = track;
    track.AddKeysInRange(3, 20);
    EXPECT_EQ(track.KeyCount(), 20);
    for (int frame = 3; frame <= 20; ++frame)
        EXPECT_FLOAT_EQ(track.ValueAt(float(frame)), before.ValueAt(float(frame))) << frame;
}

TEST_F(KeyTrack, SmoothCurvesHaveNoJumpsAndCornersOnlyAtBreaks) {
    for (bool loops : {false, true}) {
        gLoopInterpolation = loops;
        CKeyTrack track = TrackOf(
            {{0, 2, kSplineKey}, {6, 8, kSplineKey}, {12, 0, kSplineKey}, {20, 5, kLinearKey}, {25, 5, kSplineKey}});
        auto bend = [&](float t) {
            return std::abs(track.ValueAt(t + 0.01f) - 2 * track.ValueAt(t) + track.ValueAt(t - 0.01f)) * 100;
        };
        for (float t = 0.02f; t < 28.9f; t += 0.01f)
            ASSERT_LT(std::abs(track.ValueAt(t) - track.ValueAt(t - 0.01f)), 0.05f) << t;
        EXPECT_LT(bend(6), 0.1f);
        track.SetBreakAtFrame(6);
        EXPECT_GT(bend(6), 0.5f);
        EXPECT_FLOAT_EQ(track.ValueAt(6), 8);
    }
}

TEST_F(KeyTrack, KeysComeAndGo) {
    CKeyTrack track = TrackOf({{0, 0}, {10, 10, kLinearKey | kBreakKey}});
    bool inserted = false;
    EXPECT_EQ(track.SetKey(10, 20, &inserted), 1);
    EXPECT_FALSE(inserted);
    EXPECT_EQ(track.AddKeyAtFrame(5), 1);
    EXPECT_EQ(track.KeyAt(1)->value, 10);
    EXPECT_EQ(track.SetKey(20, 1, &inserted), 3);
    EXPECT_TRUE(inserted);
    EXPECT_EQ(track.KeyFlags(3), kLinearKey) << "the kind of the key before, without its corner";

    track.DeleteKeyAtFrame(0);
    track.DeleteKeysInRange(1, 15);
    EXPECT_THAT(Frames(track), ElementsAre(0, 20));
    EXPECT_EQ(track.NextKeyFrame(3), 20);
    EXPECT_EQ(track.NextKeyFrame(20), 20);
    EXPECT_EQ(track.PrevKeyFrame(20), 0);

    track.SetFlag(kLockedTrack, true);
    track.SetKey(7, 7);
    track.KeepFirstKey();
    EXPECT_THAT(Frames(track), ElementsAre(0, 20));

    CKeyTrack longer = TrackOf({{0, 0}, {10, 1}, {25, 2}, {30, 3}});
    longer.TrimToFrameCount(20);
    EXPECT_THAT(Frames(longer), ElementsAre(0, 10, 19));
}

TEST_F(KeyTrack, RangesTakeAKind) {
    CKeyTrack track = TrackOf({{0, 0, kSplineKey}, {10, 10, kSplineKey | kBreakKey}, {20, 0, kSplineKey}});
    track.SetLinearRange(5, 15);
    EXPECT_THAT(Frames(track), ElementsAre(0, 5, 10, 15, 20));
    EXPECT_TRUE(track.IsSplineAt(4) && track.IsLinearAt(5) && track.IsLinearAt(19) && track.IsSplineAt(20));
    EXPECT_FALSE(track.IsBreakAt(10));
    EXPECT_TRUE(track.IsConstantAt(21));

    CKeyTrack still;
    still.SetStatic(true);
    still.SetLinearRange(0, 20);
    EXPECT_THAT(Frames(still), ElementsAre(0));
    EXPECT_TRUE(still.IsLinearAt(0)) << "for the time when it moves again";
}

TEST_F(KeyTrack, RetimesMovesAndThinsKeys) {
    CKeyTrack track = TrackOf({{0, 0}, {10, 1}, {20, 2}, {35, 3}});
    track.RetimeRange(10, 20, 30, 40);
    EXPECT_THAT(Frames(track), ElementsAre(0, 10, 20, 30, 40));
    track.RetimeRange(10, 20, 1, 2);
    EXPECT_THAT(Frames(track), ElementsAre(0, 10, 20, 30, 40)) << "once in a pass";

    // Stretched and squeezed again all keys are back.
    CKeyTrack there = TrackOf({{0, 0}, {3, 1}, {4, 2}, {7, 3}, {10, 4}});
    there.RetimeRange(0, 10, 0, 23);
    there.ClearFlag4();
    there.RetimeRange(0, 23, 0, 10);
    EXPECT_THAT(Frames(there), ElementsAre(0, 3, 4, 7, 10, 16, 23)) << "keys behind the shorter range stay";

    CKeyTrack motion = TrackOf({{0, 0}, {10, 1, kSplineKey | kBreakKey}, {11, 2}, {12, 3}, {20, 4}});
    motion.RetimeRange(10, 20, 10, 15);
    EXPECT_THAT(Frames(motion), ElementsAre(0, 10, 11, 15, 20));
    EXPECT_TRUE(motion.IsBreakAt(10)) << "where keys meet a motion still begins";
    EXPECT_FALSE(motion.IsBreakAt(11));

    CKeyTrack moved = TrackOf({{0, 0}, {10, 1}, {17, 9}, {20, 2}});
    moved.DeleteKeyAtFrame(17);
    moved.SetKey(23, 5);
    moved.MoveKeys(10, 20, 5, false, 30);
    EXPECT_THAT(Frames(moved), ElementsAre(0, 15, 25));
    moved.MoveKeys(15, 25, -10, true, 30);
    EXPECT_THAT(Frames(moved), ElementsAre(0, 5, 15, 25));

    // Of many keys those stay that the curve needs: at a corner, or where a smooth one would swing out.
    CKeyTrack thick = TrackOf({{0, 8}});
    for (int frame = 1; frame <= 20; ++frame) thick.SetKey(frame, float(std::abs(frame - 8)));
    thick.ThinKeys(0, 20, 0.01f);
    EXPECT_THAT(Frames(thick), ElementsAre(0, 8, 20));

    thick = TrackOf({{0, 0, kSplineKey}});
    for (int frame = 1; frame < 30; ++frame) thick.SetKey(frame, frame == 7 ? -3.0f : 0.0f);
    thick.ThinKeys(0, 29, 0.15f);
    EXPECT_LT(thick.KeyCount(), 15);
    for (int frame = 0; frame < 30; ++frame)
        EXPECT_NEAR(thick.ValueAt(float(frame)), frame == 7 ? -3 : 0, 0.4f) << "at " << frame;
}

TEST_F(KeyTrack, FillsWholeAnimations) {
    CKeyTrack track = TrackOf({{0, 0}, {10, 10}});
    std::vector<float> values(20);
    values[10] = 10;
    track.FillFrameValues(values.data(), 20, 0, 8, false, true);
    EXPECT_THAT(std::span(values).first(10), ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 8));
    EXPECT_EQ(values[19], 8);

    // In a loop the last frames lead smoothly to the first.
    gLoopInterpolation = true;
    CKeyTrack smooth = TrackOf({{0, 0, kSplineKey}, {5, 10, kSplineKey}, {15, -10, kSplineKey}});
    std::vector<float> wave(20);
    wave[5] = 10;
    wave[15] = -10;
    smooth.FillFrameValues(wave.data(), 20, 0, 0, false, false);
    EXPECT_LT(wave[19], 0);
    EXPECT_GT(wave[19], wave[17]);
    EXPECT_NEAR(wave[1], -wave[19], 0.5f);
}

TEST_F(KeyTrack, OldBlocksAreReadBack) {
    const CKeyTrack track = TrackOf({{0, 0}, {10, 10, kConstantKey | kBreakKey}});
    std::FILE* file = std::tmpfile();
    EXPECT_EQ(track.WriteOld(file), 0);
    std::rewind(file);
    char word[32];
    ASSERT_EQ(std::fscanf(file, "%31s", word), 1);
    CKeyTrack read;
    EXPECT_EQ(read.ReadOld(file), 0);
    EXPECT_THAT(Frames(read), ElementsAre(0, 10));
    EXPECT_EQ(read.KeyFlags(1), kConstantKey | kBreakKey);
    EXPECT_EQ(read.ReadOld(file), -1);
    std::fclose(file);
}

TEST(Angles, ComeIntoOneTurn) {
    EXPECT_EQ(NormalizeAngle360(-30), 330);
    EXPECT_EQ(NormalizeAngle360(720), 360);
    EXPECT_EQ(NormalizeAngle360(-720), 0);
    EXPECT_LE(NormalizeAngle360(1e30f), 360);
}
