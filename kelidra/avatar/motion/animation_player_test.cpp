#include <gtest/gtest.h>

#include "kelidra/avatar/motion/testing/stick_figure.h"
#include "platform/files.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra {
namespace {

struct Motion : testing::Test {
    Motion() { player.Init(4, 4, nullptr); }

    // Turns the part to `degrees` at key 10 and back at key 20.
    CAnimPlayback& Nod(const char* part, float degrees) {
        auto animation = std::make_shared<CAnimation>(CAnimation{.name = "Nod", .length = 20, .end = 20});
        animation->FindOrAddTrack(figure->FindNode(part)->index).rotations = {
            {0, {}}, {10, TurnOf(VectorX, degrees)}, {20, {}}};
        CAnimPlayback* playback = player.Attach(figure.get(), animation);
        playback->SetLoop(false);
        return *playback;
    }
    float DegreesOf(const char* part) { return DegreesBetween({}, figure->FindNode(part)->rotation); }
    CAnimPlayback* Load(const std::string& lines) {
        folder.Write("g.Gsq", host::WithDiskLineEnds("[TYPE]\nVARNEL\n" + lines));
        return player.Add(figure.get(), folder.Windows("g.Gsq"));
    }

    host::TemporaryFolder folder;
    std::unique_ptr<CSceneObject> figure = StickFigure();
    CAnimPlayer player;
};

TEST_F(Motion, PlaysByTheClockEvenWhenThatWrapsAndTellsOfItsEnd) {
    for (uint32_t start : {1000u, 0xFFFFFFF0u}) {
        CAnimPlayback& nod = Nod("cou", 40);
        int stops = 0;
        nod.notifyTarget = [&] { ++stops; };
        nod.StartAt(start);
        for (auto [elapsed, degrees] : {std::pair{249, 20}, {374, 30}, {749, 20}, {1100, 0}, {1200, 0}}) {
            player.StepTo(start + elapsed);
            EXPECT_NEAR(DegreesOf("cou"), degrees, 0.01f) << elapsed;
        }
        EXPECT_EQ(stops, 1);
        player.Clear();
    }
}

TEST_F(Motion, ANodeFollowsOnePlaybackUntilThatStops) {
    CAnimPlayback &looping = Nod("cou", 10), &once = Nod("cou", 80);
    looping.SetLoop(true);
    looping.StartAt(1);
    once.StartAt(1);
    player.StepTo(500);
    EXPECT_NEAR(DegreesOf("cou"), 80, 0.01f);
    for (uint32_t now : {1010, 1020, 1510}) player.StepTo(now);
    EXPECT_FALSE(once.IsPlaying());
    EXPECT_NEAR(DegreesOf("cou"), 10, 0.01f);
}

TEST_F(Motion, RootMotionMovesTheObjectFromWhereTheRangeBegins) {
    CAnimPlayback* walk = Load(
        "[Sequence]\nLength,20\nStart,15\nMoveEnabled\nNbMembers,1\n"
        "[Member0]\nName,avatar\nPositions,3\n0,0,0,0\n10,0,0,10\n20,0,0,50\n");
    ASSERT_TRUE(walk);
    walk->StartAt(0);
    player.StepTo(1000);
    EXPECT_TRUE(figure->rootDisplacement.IsWithin({0, 0, 20}, 1e-4f));
    EXPECT_EQ(figure->Root().position, VectorZero);
}

TEST_F(Motion, ReductionKeepsOnlyTheKeysThatMatter) {
    CAnimTrack track;
    for (auto [time, x] : {std::pair{4.f, 0.f}, {0, 0}, {1, 10}, {2, 99}, {3, 10.2f}, {2, 20}}) {
        track.SetPositionKey({x, 0, 0}, time);
        track.SetRotationKey(TurnOf(VectorY, x), time);
    }
    track.ReducePositionKeys(0.5f);
    track.ReduceRotationKeys(0.99999f);
    ASSERT_EQ(track.positions.size(), 3u);
    ASSERT_EQ(track.rotations.size(), 3u);
    EXPECT_EQ(track.positions[1].value.x, 20);
    EXPECT_EQ(track.rotations[2].time, 4);
}

TEST_F(Motion, AGestureComesBackFromItsFileOnAnotherModel) {
    CAnimPlayback& nod = Nod("main-d", 40);
    nod.animation->FindOrAddTrack(500).SetPositionKey({}, 0);  // of a part that the model lacks
    nod.animation->FindOrAddTrack(1).positions = {{5, {1, 2, 3}}, {6, {4, 5, 6}}};
    nod.SetLoop(true);
    nod.FitToLength(8);
    ASSERT_TRUE(nod.WriteGestureFile(folder.Windows("Hello.txt"), true));
    EXPECT_FALSE(nod.WriteGestureFile(folder.Windows("nowhere\\Other"), true));

    figure = StickFigure(50, "sex");
    CAnimPlayback* read = player.Add(figure.get(), folder.Windows("hello.gsq"));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->animation->name, "Hello");
    EXPECT_TRUE(read->IsLooping());
    EXPECT_NEAR(read->GetLength(), 1, 1e-4f);
    read->SetTime(2);
    EXPECT_EQ(figure->nodes[1].position, (CVector{1, 2, 3}));
    read->SetTime(4);
    EXPECT_NEAR(DegreesOf("main-d"), 40, 0.02f);
    EXPECT_EQ(figure->nodes[1].position, (CVector{4, 5, 6}));
}

TEST_F(Motion, CurvesOfWeightsReachTheirTarget) {
    CAnimPlayback* playback = Load(
        "[Sequence]\nLength,10\nName,..\\up\nNbMembers,1\n[Member0]\nName,cou\n[MICHUS]\nx,y\na,list\n0,0\n10,1\nb,"
        "list\n5,0.5\n");
    ASSERT_TRUE(playback);
    EXPECT_EQ(playback->animation->name, "g");
    std::string seen;
    player.michuTarget = [&](CAnimation& animation, float, float) {
        for (const CMichuCurve& curve : animation.michuCurves)
            seen += curve.presetName + std::to_string(curve.points.size());
    };
    playback->StartAt(1);
    player.StepTo(2);
    EXPECT_EQ(seen, "a2b1");
}

TEST_F(Motion, DamagedFilesAreRefusedOrPlayWithoutHarm) {
    const std::string head = "[Sequence]\nLength,8\nNbMembers,2000000000\n[Member0]\nName,cou\n";
    for (const std::string& lines :
         {std::string("[Other]\n"), head + "Quaternions,2000000000\n0,0,0,0,1\n", head + "Positions,1\n0,1e38,0,0\n",
          std::string("[Sequence]\nSpeed,-1\nNbMembers,1\n")})
        EXPECT_FALSE(Load(lines)) << lines;

    const std::string whole =
        head + "Quaternions,3\n5,0,0,0,0\n-2,1,0,0,2\n5,0,1,0,0\nScales,1\n3,1,2,1\n[MICHUS]\na,b\n1,2\n";
    for (size_t i = 0; i < whole.size(); ++i) {
        for (const std::string& lines :
             {whole.substr(0, i), std::string(whole).replace(i, 1, "9"), std::string(whole).replace(i, 1, "-")}) {
            if (CAnimPlayback* playback = Load(lines)) {
                playback->FitToLength(7);
                playback->StartAt(0);
                for (uint32_t now : {100, 200, 900}) player.StepTo(now);
                EXPECT_TRUE(std::isfinite(DegreesOf("cou"))) << lines;
            }
            player.FreeAll();
        }
    }
}

}  // namespace
}  // namespace kelidra
