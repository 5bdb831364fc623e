#include "tavex/scene/anim_controller.h"

#include "tavex/scene/testing/small_figure.h"

namespace {

class TimeLineTest : public testing::Test {
  protected:
    TimeLineTest() {
        person.scene.SelectActor(person.Part("head"));
        Key("head", 5);
        Key("head", 20);
        Key("lHand", 12);
        Go(0);
    }
    void Go(float frame) { line.SetCurrentFrame(frame, false, false); }
    void Key(const char* part, int frame) {
        Go(float(frame));
        person.Part(part)->FindChannelById(kRotateXId)->SetValue(float(frame));
    }
    SmallFigure person;
    CUniverse& scene = person.scene;
    CAnimController& line = *scene.animController;
};

TEST_F(TimeLineTest, StaysInsideTheAnimation) {
    for (const auto& [asked, got] : {std::pair{30.0f, 29.0f}, {-3.0f, 0.0f}, {2.5f, 2.5f}}) {
        Go(asked);
        EXPECT_EQ(line.CurrentFrame(), got);
    }
    EXPECT_EQ(line.SetFrameCount(30, false, false), -1);
    EXPECT_EQ(line.SetFrameCount(0, false, false), -2);
    line.SetLoopEnd(29);
    EXPECT_EQ(line.SetFrameCount(40, false, false), 0);
    EXPECT_EQ(line.loopEnd, 39);
    EXPECT_EQ(line.movie.outputEndFrame, 39);
    Go(35);
    const CKeyTrack& track = *person.Part("lHand")->FindChannelById(kRotateXId)->track;
    for (const int frame : {4, 20}) Key("lHand", frame);
    const float onTheWay = track.ValueAt(9);
    EXPECT_EQ(line.SetFrameCount(10, false, false), 0);
    EXPECT_EQ(track.Keys().back().frame, 9) << "what lies behind the end is lost";
    EXPECT_FLOAT_EQ(track.ValueAt(9), onTheWay) << "but not the way until there";
    EXPECT_EQ(line.CurrentFrame(), 0);
    EXPECT_EQ(line.loopEnd, 9);
}

TEST(FramesToTimecode, TakesAnyRate) {
    const struct {
        int rate, frame;
        std::array<int, 4> time;
    } cases[] = {{30, 108000 + 1830 + 7, {1, 1, 1, 7}},
                 {2147483647, 2147483646, {0, 0, 0, 2147483646}},
                 {1'000'000, 2147483647, {0, 35, 47, 483647}},
                 {1, 2147483647, {596523, 14, 7, 0}},
                 {0, 100, {}}};
    for (const auto& [rate, frame, time] : cases) {
        std::array<int, 4> parts = {-1, -1, -1, -1};
        FramesToTimecode(rate, frame, &parts[0], &parts[1], &parts[2], &parts[3]);
        EXPECT_EQ(parts, time) << rate;
    }
}

TEST_F(TimeLineTest, WalksFromKeyToKey) {
    std::vector<int> visited;
    do {
        line.GoToNextKey(true);
        visited.push_back(int(line.CurrentFrame()));
    } while (line.CurrentFrame() > 0);
    EXPECT_THAT(visited, testing::ElementsAre(5, 12, 20, 0));

    line.GoToNextKey(false);
    line.GoToNextKey(false);
    EXPECT_EQ(line.CurrentFrame(), 20);
    line.GoToPreviousKey(false);
    EXPECT_EQ(line.CurrentFrame(), 5);
    Go(0);
    line.GoToPreviousKey(false);
    EXPECT_EQ(line.CurrentFrame(), 20) << "wraps to the last key";
}

TEST_F(TimeLineTest, EditsKeysOfTheWholeFigure) {
    line.DeleteKeysInRange(10, 15);
    Go(5);
    EXPECT_EQ(line.NextKeyFrame(true), 20);
    EXPECT_FALSE(gBatchUpdate);
    line.RetimeRange(0, 20, 0, 10);
    Go(5);
    EXPECT_EQ(line.NextKeyFrame(true), 10);
    scene.ReduceOrResampleKeys(2, 2, 3, 0, 10);
    Go(0);
    EXPECT_EQ(line.NextKeyFrame(true), 3);
    scene.ReduceOrResampleKeys(2, 2, 4, 0, 8);
    Go(4);
    EXPECT_EQ(line.NextKeyFrame(true), 8) << "the last frame is one of them";
}

}  // namespace
