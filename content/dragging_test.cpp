// Parts of the figures follow the pointer as those of a body do.
#include "content/testing/studio.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/dragging/pointer_drag.h"
#include "tavex/scene/universe/scene_state.h"

namespace {

Vector3 EndOf(const actor& part) {
    return MatrixTransformPoint(part.endPoint, part.displayMatrix);
}

Vector3 PlaceOf(const actor& part) {
    return MatrixTransformPoint(part.origin, part.displayMatrix);
}

TEST_F(Content, PartsFollowThePointerAtAnySpeed) {
    const struct {
        const char *part, *joint;  // the joint is where the limb folds
        Vector3 way;
        float yaw;
        float greatestBend;  // in degrees, of any part
    } cases[] = {
        {"lHand", "lForeArm", {-0.2f, -0.21f, 0.05f}, 20, 90},
        {"lHand", "lForeArm", {-0.2f, 0.2f, 0}, 0, 90},
        {"lHand", "lForeArm", {-0.3f, -0.06f, 0}, 0, 140},
        {"lShin", "lShin", {0, 0.14f, 0.14f}, 70, 90},
        {"lShin", "lShin", {0, 0.1f, 0}, 70, 90},
        {"lFoot", "lShin", {0, 0.12f, 0}, 70, 100},
        {"lFoot", "lShin", {0, 0.18f, 0.18f}, 70, 100},
        {"lFoot", "lShin", {0, 0.1f, -0.22f}, 70, 55},
        {"head", "neck", {0, -0.03f, 0.08f}, 70, 15},
        {"head", "neck", {0.2f, -0.1f, 0}, 0, 30},
        {"head", "neck", {-0.007f, 0.007f, 0}, 0, 30},
        {"chest", "chest", {0.07f, -0.02f, 0}, 0, 30},
        {"lIndex3", "lIndex2", {-0.02f, -0.03f, 0}, 0, 70},
    };
    Sheet sheet(2 * int(std::size(cases)), 8, 200, 300);
    for (const auto& c : cases) {
        Vector3 slowly;
        for (const int steps : {60, 6}) {
            SCOPED_TRACE(c.part + std::to_string(c.way.y) + " " + std::to_string(steps));
            Studio studio;
            studio.scene.UpdateAndSolve();
            actor& part = *studio.scene.FindActor(c.part);
            PointerDrag drag;
            drag.Begin(part);
            Matrix4 view;
            MatrixRotation('y', DegreesToRadians(c.yaw), view);
            const Vector3 sight = MatrixTransformDirection({0, 0, 1}, view);
            for (int i = 0; i < steps; ++i) drag.Follow(c.way * (1.0f / float(steps)), sight);

            const Vector3 missed = drag.Place() - EndOf(part);
            EXPECT_LT(Length(missed - sight * Dot(sight, missed)), 0.01f);
            const Vector3 fold = PlaceOf(*studio.scene.FindActor(c.joint));
            if (steps == 60) slowly = fold;
            EXPECT_LT(Length(fold - slowly), 0.02f);

            EXPECT_LT(Length(studio.scene.FindActor("lHand")->rotationAngles), 30) << "the wrist gives a little";
            EXPECT_GE(studio.scene.FindActor("lShin")->rotationAngles.x, 0) << "knees fold to the back";
            for (const actor* each : studio.scene.currentFigure->actors)
                EXPECT_LT(Length(each->rotationAngles), c.greatestBend) << each->internalName;
            studio.Aim(0.6f, -4, c.yaw, {0, 0.38f, 0});
            sheet.Add(studio.Draw(200, 300));
        }
    }
    sheet.Save("content_drags");
}

struct ArmPull {
    const char* part;
    Vector3 place;  // of its end
    float turn;     // of the view, in degrees

    Vector3 Sight() const {
        const float angle = DegreesToRadians(turn);
        return {std::sin(angle), 0, std::cos(angle)};
    }
};

TEST_F(Content, AnArmPassesBeforeTheTrunkAtAnySpeed) {
    const ArmPull cases[] = {
        {"lHand", {-0.06f, 0.54f, 0}, 0},    {"lHand", {-0.07f, 0.38f, 0}, 0}, {"lForeArm", {-0.04f, 0.38f, 0}, 0},
        {"lForeArm", {-0.05f, 0.45f, 0}, 0}, {"lForeArm", {0, 0.5f, 0}, -20},  {"lHand", {0, 0.54f, 0}, -30},
        {"lForeArm", {-0.04f, 0.3f, 0}, 0},  {"lHand", {-0.04f, 0.25f, 0}, 0}, {"lShldr", {0, 0.4f, 0}, 0},
        {"lHand", {0.08f, 0.55f, 0}, -25},   {"lShldr", {0.05f, 0.45f, 0}, 0}, {"lForeArm", {0.05f, 0.35f, 0}, 0},
        {"lHand", {0.05f, 0.3f, 0}, 0}};
    for (const auto& c : cases) {
        const Vector3 sight = c.Sight();
        const auto seen = [&](const Vector3& way) { return way - sight * Dot(sight, way); };
        Vector3 slowly;
        for (const int steps : {50, 5}) {
            SCOPED_TRACE(c.part + std::to_string(c.place.y) + " " + std::to_string(steps));
            Studio studio;
            actor& part = *studio.scene.FindActor(c.part);
            const actor &hand = *studio.scene.FindActor("lHand"), &forearm = *studio.scene.FindActor("lForeArm");
            PointerDrag drag;
            drag.Begin(part);
            const Vector3 way = seen(c.place - drag.Place());
            for (int i = 0; i < steps; ++i) drag.Follow(way * (1.0f / float(steps)), sight);
            EXPECT_LT(std::abs(seen(EndOf(part) - c.place).x), 0.015f);
            EXPECT_GT(EndOf(hand).z, 0.04f);
            EXPECT_GT((PlaceOf(hand) + PlaceOf(forearm)).z / 2, 0.03f);
            if (steps == 50) slowly = EndOf(hand);
            EXPECT_LT(Length(EndOf(hand) - slowly), 0.03f);
        }
    }
}

// From the lap to the floor on either side of a leg, and to the other shin.
TEST_F(Content, AHandFindsItsWayRoundTheLegsOfWhoSits) {
    const struct {
        const char* goal;
        Vector3 aside;
        float missed;  // at most
    } cases[] = {
        {"lHand", {0.06f, -0.13f, 0}, 0.005f}, {"lFoot", {0.1f, 0.03f, 0}, 0.03f}, {"rFoot", {0, 0.1f, 0}, 0.02f}};
    for (const char* name : {"Casual Woman", "Standard Figure"}) {
        for (const auto& c : cases) {
            Vector3 slowly;
            for (const int steps : {150, 4}) {
                SCOPED_TRACE(std::string(name) + " " + c.goal + " " + std::to_string(steps));
                Studio studio(name);
                studio.Apply("pose/Seated and Kneeling/Sitting.tv2");
                const figure& person = *studio.scene.currentFigure;
                actor& hand = *person.PartNamed("lHand");
                const Vector3 sight = {0, 0, 1}, goal = PlaceOf(*person.PartNamed(c.goal)) + c.aside;
                PointerDrag drag;
                drag.Begin(hand);
                const Vector3 way = goal - drag.Place();
                for (int i = 0; i < steps; ++i) drag.Follow(Vector3{way.x, way.y, 0} * (1.0f / float(steps)), sight);
                const Vector3 end = EndOf(hand), missed = goal - end;
                EXPECT_LT(std::hypot(missed.x, missed.y), c.missed);
                if (steps == 150) slowly = end;
                EXPECT_LT(Length(end - slowly), 0.01f);
                EXPECT_GT(EndOf(*person.PartNamed("head")).x * way.x, 0) << "nobody leans away from the pointer";
                for (const char* side : {"l", "r"}) {
                    const Vector3 knee = PlaceOf(*person.PartNamed(side + std::string("Shin")));
                    const Vector3 shin = Normalized(PlaceOf(*person.PartNamed(side + std::string("Foot"))) - knee);
                    if (end.y < knee.y) {
                        EXPECT_GT(Length(Cross(end - knee, shin)), 0.025f) << side;
                    }
                }
            }
        }
    }
}

TEST_F(Content, AnArmSeenFromAboveFoldsAtItsHeight) {
    for (const Vector3& place : {Vector3{0.2f, 0, 0.15f}, Vector3{0, 0, 0.12f}}) {
        for (const int steps : {50, 2}) {
            SCOPED_TRACE(std::to_string(place.x) + " " + std::to_string(steps));
            Studio studio;
            actor& hand = *studio.scene.FindActor("lHand");
            PointerDrag drag;
            drag.Begin(hand);
            const Vector3 goal = {place.x, drag.Place().y, place.z}, way = goal - drag.Place();
            for (int i = 0; i < steps; ++i) drag.Follow(way * (1.0f / float(steps)), {0, 1, 0});
            EXPECT_LT(Length(EndOf(hand) - goal), 0.03f);
        }
    }
}

TEST_F(Content, ALockedPartLeavesTheWorkToTheOthers) {
    Studio studio;
    actor& hand = *studio.scene.FindActor("lHand");
    actor& shoulder = *studio.scene.FindActor("lShldr");
    shoulder.flags |= kActorLocked;
    PointerDrag drag;
    drag.Begin(hand);
    for (int i = 0; i < 20; ++i) drag.Follow({-0.005f, -0.004f, 0}, {0, 0, 1});
    EXPECT_EQ(shoulder.rotationAngles, Vector3{});
    const Vector3 missed = drag.Place() - EndOf(hand);
    EXPECT_LT(std::hypot(missed.x, missed.y), 0.01f);
}

// Also beyond its reach, where many poses come about as near.
TEST_F(Content, AnArmThatIsPulledTooFarEndsTheSameAtAnySpeed) {
    const ArmPull cases[] = {
        {"lForeArm", {0.15f, 0.15f, 0}, 0}, {"lForeArm", {-0.15f, 0.45f, 0}, 0}, {"lForeArm", {0.35f, 0.15f, 0}, 0},
        {"lForeArm", {0.45f, 0.75f, 0}, 0}, {"lForeArm", {0, 0.15f, 0.05f}, 90}, {"lShldr", {0.25f, 0.35f, 0}, 0},
        {"lShldr", {-0.15f, 0.35f, 0}, 0},  {"lHand", {0.45f, 0.45f, 0}, 0},     {"lForeArm", {0.35f, 0.1f, 0}, 0},
        {"lHand", {0.25f, 0.1f, 0}, 0},     {"lShldr", {0.05f, 0.1f, 0}, 0},     {"lHand", {-0.25f, 0.15f, 0}, 0}};
    Sheet sheet(2 * int(std::size(cases)), 8, 200, 300);
    for (const auto& c : cases) {
        const Vector3 sight = c.Sight();
        Vector3 slowly[2];
        for (const int steps : {40, 1}) {
            SCOPED_TRACE(c.part + std::to_string(c.place.x) + " " + std::to_string(steps));
            Studio studio;
            actor& part = *studio.scene.FindActor(c.part);
            PointerDrag drag;
            drag.Begin(part);
            const Vector3 whole = c.place - drag.Place(), way = whole - sight * Dot(sight, whole);
            for (int i = 0; i < steps; ++i) drag.Follow(way * (1.0f / float(steps)), sight);
            const Vector3 ends[] = {PlaceOf(*studio.scene.FindActor("lForeArm")),
                                    EndOf(*studio.scene.FindActor("lHand"))};
            for (int i = 0; i < 2; ++i) {
                if (steps == 40) slowly[i] = ends[i];
                EXPECT_LT(Length(ends[i] - slowly[i]), 0.004f);
            }
            if (c.turn == 0) {
                EXPECT_GE(studio.scene.FindActor("abdomen")->rotationAngles.x, -0.1f) << "people bend forwards";
            }
            studio.Aim(0.6f, -4, c.turn, {0, 0.38f, 0});
            sheet.Add(studio.Draw(200, 300));
        }
    }
    sheet.Save("content_reaching");
}

// Also from where another pose would bring the end to the same place.
TEST_F(Content, APoseComesBackWithThePointer) {
    const struct {
        const char *figure, *pose, *part;
        Vector3 way;
    } cases[] = {{"Standard Figure", "Hands on Hips", "lHand", {0.1f, -0.1f, 0}},
                 {"Standard Figure", "Relaxed", "lHand", {-0.42f, 0.05f, 0}},
                 {"Casual Woman", "Relaxed", "lHand", {0.06f, -0.21f, 0}},
                 {"Casual Woman", "Relaxed", "lForeArm", {0.1f, -0.3f, 0}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.figure) + " " + c.part);
        Studio studio(c.figure);
        studio.Apply(std::string("pose/Everyday/") + c.pose + ".tv2");
        actor& part = *studio.scene.FindActor(c.part);
        std::vector<Vector3> before, now;
        const auto look = [&](std::vector<Vector3>& places) {
            for (const char* name : {"head", "lForeArm", "lHand", "rHand"})
                places.push_back(EndOf(*studio.scene.FindActor(name)));
        };
        look(before);
        PointerDrag drag;
        drag.Begin(part);
        constexpr int kSteps = 25;
        for (int i = 0; i < kSteps; ++i) drag.Follow(c.way * (1.0f / kSteps), {0, 0, 1});
        EXPECT_GT(Length(EndOf(part) - drag.Place() + c.way), 0.1f);
        const Vector3 aside = {0.01f, 0, 0};  // nobody finds the same way again
        drag.Follow(aside, {0, 0, 1});
        for (int i = 0; i < kSteps; ++i) drag.Follow(c.way * (-1.0f / kSteps), {0, 0, 1});
        drag.Follow(aside * -1, {0, 0, 1});
        look(now);
        for (size_t i = 0; i < now.size(); ++i) EXPECT_LT(Length(now[i] - before[i]), 0.002f) << i;
    }
}

// Who lets go on the way finds it, too, when he takes the part again.
TEST_F(Content, AnotherDragTakesThePoseBack) {
    const struct {
        const char* part;
        bool byChain;
        Vector3 way;
    } cases[] = {{"rFoot", true, {0, 0.25f, 0}},
                 {"rFoot", true, {0.05f, 0.6f, 0}},  // farther than it reaches
                 {"rFoot", false, {0, 0.35f, 0}},
                 {"lHand", false, {-0.1f, 0.3f, 0}},
                 {"lHand", true, {-0.3f, 0.1f, 0}}};
    const Vector3 sight = Normalized({0, 0.1f, 1});
    for (const auto& c : cases) {
        SCOPED_TRACE(c.part + std::to_string(c.way.y));
        Studio studio;
        studio.Apply("pose/Everyday/Relaxed.tv2");
        figure& person = *studio.scene.currentFigure;
        if (c.byChain)
            for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
        studio.scene.UpdateAndSolve();
        PointerDrag drag;
        const auto follow = [&](const char* name, const Vector3& to, float share = 1) {
            drag.Begin(*person.PartNamed(name), sight);
            Vector3 way = (to - drag.Place()) * share;
            way -= sight * Dot(sight, way);
            for (int i = 0; i < 40; ++i) {
                drag.Follow(way * 0.025f, sight);
                studio.scene.UpdateAndSolve();
            }
        };
        std::vector<Vector3> before;
        for (const actor* part : person.actors) before.push_back(PlaceOf(*part));
        actor &held = *person.PartNamed(c.part), &toe = *person.PartNamed("lToe");
        drag.Begin(held);
        const Vector3 start = drag.Place();
        follow(c.part, start + c.way);
        follow("lToe", EndOf(toe) + Vector3{0, 0.005f, 0});
        follow("lToe", EndOf(toe) - Vector3{0, 0.005f, 0});
        SceneState state(studio.scene);
        follow(c.part, start);
        state.WhatHasChanged()->Exchange();  // undone
        studio.scene.UpdateAll();
        studio.scene.UpdateAndSolve();
        follow(c.part, start, 0.5f);
        follow(c.part, start);
        auto place = before.begin();
        for (const actor* part : person.actors)
            EXPECT_LT(Length(PlaceOf(*part) - *place++), 0.003f) << part->internalName;
    }
}

// The way back of a raised foot is another one when the hip has moved meanwhile.
TEST_F(Content, AFootComesDownBelowALowerOrHigherHip) {
    for (const float height : {-0.04f, 0.03f}) {
        SCOPED_TRACE(height);
        Studio studio;
        figure& person = *studio.scene.currentFigure;
        person.SwitchLegChainsOn();
        studio.scene.UpdateAndSolve();
        actor& foot = *person.PartNamed("lFoot");
        const Vector3 sight = {0, 0, 1}, up = {0.05f, 0.2f, 0};
        PointerDrag drag;
        const auto follow = [&](const Vector3& way) {
            drag.Begin(foot, sight);
            for (int i = 0; i < 20; ++i) {
                drag.Follow(way * 0.05f, sight);
                studio.scene.UpdateAndSolve();
            }
        };
        const Vector3 start = EndOf(foot);
        follow(up);
        person.PartNamed("hip")->FindChannelById(kTranslateYId)->SetValue(height);
        studio.scene.UpdateAndSolve();
        follow(up * -1);
        const Vector3 missed = EndOf(foot) - start;
        EXPECT_LT(std::hypot(missed.x, missed.y), 0.005f + std::max(height, 0.0f)) << "as near as the leg reaches";
    }
}

TEST_F(Content, ATrunkSeenFromTheSideBendsAsItIsSeen) {
    for (const char* name : {"chest", "head"}) {
        for (const Vector3& way : {Vector3{0, -0.1f, 0.1f}, Vector3{0, -0.05f, -0.1f}, Vector3{0, 0, 0.2f}}) {
            SCOPED_TRACE(name + std::to_string(way.z));
            Studio studio;
            studio.Apply("pose/Everyday/Weight on One Leg.tv2");
            actor& part = *studio.scene.FindActor(name);
            const actor &chest = *studio.scene.FindActor("chest"), &abdomen = *studio.scene.FindActor("abdomen");
            const float before = abdomen.rotationAngles.z + chest.rotationAngles.z;
            PointerDrag drag;
            drag.Begin(part);
            for (int i = 0; i < 10; ++i) drag.Follow(way * 0.1f, {1, 0, 0});
            EXPECT_NEAR(abdomen.rotationAngles.z + chest.rotationAngles.z, before, 0.1f);
            EXPECT_GT((abdomen.rotationAngles.x + chest.rotationAngles.x) * way.z, 0);
            for (const actor* each : {&abdomen, &chest}) EXPECT_LT(std::abs(each->rotationAngles.x), 36);
        }
    }
}

TEST_F(Content, WhoIsPulledTooFarDownBows) {
    for (const char* name : {"chest", "head"}) {
        for (const float aside : {0.0f, 0.01f, -0.03f}) {
            for (const int steps : {30, 1}) {
                SCOPED_TRACE(name + std::to_string(aside) + " " + std::to_string(steps));
                Studio studio;
                actor& part = *studio.scene.FindActor(name);
                const actor &chest = *studio.scene.FindActor("chest"), &abdomen = *studio.scene.FindActor("abdomen");
                PointerDrag drag;
                drag.Begin(part);
                const Vector3 way = Vector3{aside, -0.3f, 0} * (1.0f / float(steps));
                for (int i = 0; i < steps; ++i) drag.Follow(way, {0, 0, 1});
                const Vector3 lean = abdomen.rotationAngles + chest.rotationAngles;
                EXPECT_GT(lean.x, 50);
                EXPECT_LT(std::hypot(lean.y, lean.z), 10) << "and doesn't tip over";
            }
        }
    }
    Studio studio;
    actor& head = *studio.scene.FindActor("head");
    PointerDrag drag;
    drag.Begin(head);
    for (int i = 0; i < 10; ++i) drag.Follow({0, -0.03f, 0.015f}, {1, 0, 0});
    EXPECT_LT(std::abs(EndOf(head).x), 0.03f) << "seen from the side, too";
    for (int i = 0; i < 10; ++i) drag.Follow({0, 0, -0.007f}, {1, 0, 0});
    for (const char* name : {"neck", "head"})
        EXPECT_LT(studio.scene.FindActor(name)->rotationAngles.x, 36) << "and no neck breaks";
}

TEST_F(Content, AToeBendsOrTakesItsLegAlong) {
    for (const bool byChain : {false, true}) {
        Vector3 knee;
        for (const char* name : {"lFoot", "lToe"}) {
            SCOPED_TRACE(name + std::to_string(byChain));
            Studio studio;
            figure& person = *studio.scene.currentFigure;
            if (byChain)
                for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
            studio.scene.UpdateAndSolve();
            actor& part = *person.PartNamed(name);
            PointerDrag drag;
            drag.Begin(part);
            for (int i = 0; i < 5; ++i) drag.Follow({0, 0.002f, 0}, {0, 0, 1});
            if (&part == person.PartNamed("lToe")) {
                EXPECT_LT(part.rotationAngles.x, -10);
                EXPECT_LT(Length(person.PartNamed("lThigh")->rotationAngles), 0.1f);
            }
            for (int i = 0; i < 45; ++i) drag.Follow({0, 0.002f, 0}, {0, 0, 1});
            studio.scene.UpdateAndSolve();
            EXPECT_LT(std::abs(person.PartNamed("lToe")->rotationAngles.x), 0.1f);
            if (knee == Vector3{}) knee = PlaceOf(*person.PartNamed("lShin"));
            EXPECT_GT(knee.z, 0.08f);
            EXPECT_LT(Length(PlaceOf(*person.PartNamed("lShin")) - knee), 0.01f);
        }
    }
}

TEST_F(Content, AFootStaysLevelAsFarAsItsAnkleBends) {
    for (const float posed : {0.0f, -70.0f}) {
        SCOPED_TRACE(posed);
        Studio studio;
        figure& person = *studio.scene.currentFigure;
        person.SwitchLegChainsOn();
        actor& foot = *person.PartNamed("lFoot");
        foot.FindChannelById(kRotateXId)->SetValue(posed);
        studio.scene.UpdateAndSolve();
        const auto toesOf = [](const actor& part) { return MatrixTransformDirection({0, 0, 1}, part.worldMatrix); };
        const actor& shin = *person.PartNamed("lShin");
        const auto bend = [&] { return RadiansToDegrees(std::acos(Dot(toesOf(foot), toesOf(shin)))); };
        const Vector3 start = PlaceOf(foot), knee = PlaceOf(shin), toes = toesOf(foot), dials = foot.rotationAngles;
        PointerDrag drag;
        drag.Begin(foot);
        const auto follow = [&](const Vector3& way) {
            for (int i = 0; i < 20; ++i) {
                drag.Follow(way * 0.05f, {1, 0, 0});
                studio.scene.UpdateAndSolve();
            }
        };
        const Vector3 step = {0, 0.03f, -0.03f}, high = {0, 0.3f, -0.1f};
        follow(step);
        EXPECT_LT(Length(EndOf(foot) - drag.Place()), 0.01f);
        if (posed == 0) {
            EXPECT_LT(Length(toesOf(foot) - toes), 0.001f);
        } else {
            EXPECT_NEAR(bend(), -posed, 1) << "who is beyond the limit stays there";
        }
        follow(high);
        EXPECT_LT(bend(), std::max(45.0f, -posed) + 1);
        EXPECT_NEAR(PlaceOf(shin).x, knee.x, 0.02f) << "the leg does not swing out, where nobody sees it";
        follow(high * -1);
        follow(step * -1);
        EXPECT_LT(Length(foot.rotationAngles - dials), 0.001f);
        EXPECT_LT(Length(PlaceOf(foot) - start), 0.001f);

        if (posed != 0) continue;
        const Vector3 back = {0, 0.15f, -0.2f};
        follow(back);
        drag.Begin(foot);
        follow(back * -1);
        EXPECT_LT(Length(toesOf(foot) - toes), 0.05f) << "also in another drag";
    }
}

TEST_F(Content, ALimbThatAChainHoldsPassesBeforeTheTrunk) {
    const struct {
        const char *goal, *middle;
        Vector3 place;
        float depth;  // at least
    } cases[] = {{"rFoot", "rShin", {-0.03f, 0.2f, 0}, -0.01f},    {"rFoot", "rShin", {-0.05f, 0.4f, 0}, 0.1f},
                 {"rFoot", "rShin", {-0.03f, 0.48f, 0}, 0.2f},     {"rFoot", "rShin", {0.05f, 0.4f, 0}, 0.1f},
                 {"lHand", "lForeArm", {-0.02f, 0.42f, 0}, 0.04f}, {"lHand", "lForeArm", {0, 0.5f, 0}, 0.04f},
                 {"lHand", "lForeArm", {0.02f, 0.66f, 0}, 0.05f}};
    Sheet sheet(2 * int(std::size(cases)), 7, 200, 300);
    for (const int steps : {40, 3}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.goal + std::to_string(c.place.y) + " " + std::to_string(steps));
            Studio studio;
            figure& person = *studio.scene.currentFigure;
            for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
            studio.scene.UpdateAndSolve();
            actor& goal = *person.PartNamed(c.goal);
            const actor& middle = *person.PartNamed(c.middle);
            const Vector3 start = PlaceOf(goal), way = {c.place.x - start.x, c.place.y - start.y, 0};
            const Vector3 sight = Normalized({0, 0.1f, 1});  // from a little above
            PointerDrag drag;
            drag.Begin(goal);
            const auto follow = [&](float share) {
                for (int i = 0; i < steps; ++i) {
                    drag.Follow((way - sight * Dot(sight, way)) * (share / float(steps)), sight);
                    studio.scene.UpdateAndSolve();
                }
            };
            follow(1);
            const Vector3 missed = drag.Place() - EndOf(goal);
            EXPECT_LT(Length(missed - sight * Dot(sight, missed)), 0.025f);
            EXPECT_GT(PlaceOf(goal).z, c.depth);
            EXPECT_GT(PlaceOf(middle).z, -0.02f) << "nor does the knee or elbow go behind the back";
            EXPECT_LT(Length(MatrixTransformPoint(goal.origin, middle.displayMatrix) - PlaceOf(goal)), 0.004f);
            studio.Aim(0.6f, -4, 40, {0, 0.38f, 0});
            sheet.Add(studio.Draw(200, 300));
            follow(-1);
            EXPECT_LT(Length(PlaceOf(goal) - start), 0.005f) << "it comes back where the pointer does";
        }
    }
    sheet.Save("content_chains");
}

// A hand goes down, over to the other hip and up that side; a foot goes up past the hip.
TEST_F(Content, NoPartLeapsWhileThePointerGoesOn) {
    const struct {
        const char *held, *joint;  // the joint folds
        std::vector<Vector3> way;
        float most;  // motion of any part, of the pointer's
    } cases[] = {{"lHand", "lForeArm", {{-0.16f, -0.28f, 0}, {-0.34f, -0.03f, 0}, {-0.03f, 0.24f, 0}}, 4},
                 {"rFoot", "rShin", {{0, 0.44f, 0}, {0, -0.44f, 0}}, 7},
                 {"rFoot", "rShin", {{0.05f, 0.44f, 0}, {-0.05f, -0.44f, 0}}, 7}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.held + std::to_string(c.way[0].x));
        Studio studio;
        figure& person = *studio.scene.currentFigure;
        person.SwitchLegChainsOn();
        studio.scene.UpdateAndSolve();
        actor& held = *person.PartNamed(c.held);
        const actor* parts[] = {&held, person.PartNamed(c.joint), person.PartNamed("head")};
        const Vector3 sight = Normalized({0, 0.1f, 1});
        PointerDrag drag;
        drag.Begin(held);
        for (const Vector3& way : c.way) {
            const int steps = int(Length(way) / 0.004f);
            const Vector3 step = (way - sight * Dot(sight, way)) * (1.0f / float(steps));
            for (int i = 0; i < steps; ++i) {
                Vector3 before[std::size(parts)];
                std::ranges::transform(parts, before, [](const actor* part) { return PlaceOf(*part); });
                drag.Follow(step, sight);
                studio.scene.UpdateAndSolve();
                for (size_t k = 0; k < std::size(parts); ++k)
                    EXPECT_LT(Length(PlaceOf(*parts[k]) - before[k]), c.most * Length(step))
                        << parts[k]->internalName << " " << way.y << " " << i;
            }
        }
    }
}

TEST_F(Content, AFingerBendsOrTakesItsArmAlong) {
    Studio studio;
    actor& finger = *studio.scene.FindActor("lIndex2");
    const actor& arm = *studio.scene.FindActor("lShldr");
    const Vector3 start = EndOf(finger);
    PointerDrag drag;
    drag.Begin(finger);
    for (int i = 0; i < 5; ++i) drag.Follow({0, -0.002f, 0});
    EXPECT_GT(Length(finger.rotationAngles), 2);
    EXPECT_EQ(arm.rotationAngles, Vector3{});
    for (int i = 0; i < 50; ++i) drag.Follow({0, -0.002f, 0});
    EXPECT_EQ(finger.rotationAngles, Vector3{});
    EXPECT_LT(arm.rotationAngles.z, -10);
    EXPECT_LT(Length(EndOf(finger) - start - Vector3{0, -0.11f, 0}), 0.001f);

    // A chain may lead back from the hand to the finger.
    figure& person = *studio.scene.currentFigure;
    inkyChain* chain = person.ChainAt(person.NewInkyChain());
    for (const char* part : {"lHand", "lIndex1", "lIndex2"}) person.AddToChain(chain, person.PartNamed(part), true);
    chain->SetOn(true);
    drag.Begin(*person.PartNamed("lIndex1"));
    for (int i = 0; i < 50; ++i) drag.Follow({0, 0.002f, 0});
}

// Also where the limb comes nearer to the eye.
TEST_F(Content, WhatIsHeldStaysBelowThePointer) {
    const Vector3 eye = {0, 0.6f, 1.5f}, sight = {0, 0, 1};
    for (const char* name : {"lHand", "lIndex2", "lForeArm", "lFoot", "lToe"}) {
        Studio studio;
        actor& held = *studio.scene.FindActor(name);
        const auto seen = [&] {
            const Vector3 place = (held.HasBaseName("lFoot") ? PlaceOf(held) : EndOf(held)) - eye;
            return place * (1 / place.z);
        };
        const Vector3 start = EndOf(held), before = seen();
        const bool isOfLeg = start.y < 0.2f;
        const Vector3 way = isOfLeg ? Vector3{0.05f, 0.2f, 0} : Vector3{-0.2f, -0.05f, 0};
        PointerDrag drag;
        drag.Begin(held, sight, eye);
        for (int i = 0; i < 20; ++i) drag.Follow(way * 0.05f, sight, eye);
        const Vector3 missed = seen() - before - way * (1 / (start.z - eye.z));
        EXPECT_LT(Length(missed), 0.005f) << name;
    }
}

// Sideways they can't follow at all.
TEST_F(Content, AToeOrFingerTakesItsLimbAlongWithoutALeap) {
    const struct {
        const char *part, *limbEnd;
        Vector3 way;
    } cases[] = {{"lToe", "lFoot", {0.07f, 0.02f, 0}},
                 {"lToe", "lFoot", {0, 0.09f, 0}},
                 {"lIndex3", "lHand", {0.02f, 0.09f, 0}}};
    for (const bool byChain : {false, true}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.part + std::to_string(byChain) + " " + std::to_string(c.way.x));
            Studio studio;
            figure& person = *studio.scene.currentFigure;
            if (byChain)
                for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
            studio.scene.UpdateAndSolve();
            actor &held = *person.PartNamed(c.part), &limbEnd = *person.PartNamed(c.limbEnd);
            const Vector3 start = PlaceOf(limbEnd), end = EndOf(held), sight = {0, 0, 1};
            PointerDrag drag;
            drag.Begin(held);
            constexpr int kSteps = 60;
            for (int i = 0; i < 2 * kSteps; ++i) {
                const Vector3 step = c.way * ((i < kSteps ? 1.0f : -1.0f) / kSteps), before = PlaceOf(limbEnd);
                if (i == kSteps * 3 / 2) drag.Begin(held);
                drag.Follow(step, sight);
                studio.scene.UpdateAndSolve();
                EXPECT_LT(Length(PlaceOf(limbEnd) - before), 5 * Length(step)) << i;
                if (i != kSteps - 1) continue;
                const Vector3 missed = EndOf(held) - end - c.way;
                // A hand that leads its arm keeps its direction and reaches less far.
                EXPECT_LT(std::hypot(missed.x, missed.y), byChain ? 0.04f : 0.002f);
            }
            EXPECT_LT(Length(PlaceOf(limbEnd) - start), 0.001f);
            EXPECT_LT(Length(EndOf(held) - end), 0.001f);
        }
    }
}

}  // namespace
