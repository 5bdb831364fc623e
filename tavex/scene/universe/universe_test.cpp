#include "tavex/scene/universe/universe.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/testing/small_figure.h"
#include "tavex/scene/universe/lookups.h"

namespace {

Vector3 Place(const actor* part) {
    return MatrixTransformPoint(part->origin, part->displayMatrix);
}

// By inverse kinematics.
actor* HeldHand(figure& owner, const std::string& side) {
    inkyChain* const arm = owner.ChainAt(owner.NewInkyChain());
    for (const char* part : {"Shldr", "ForeArm"}) owner.AddToChain(arm, owner.PartNamed(side + part), false);
    actor* const hand = owner.PartNamed(side + "Hand");
    owner.AddToChain(arm, hand, true);
    arm->SetOn(true);
    owner.AttachInkyGoals(arm);
    return hand;
}

float AwayFromArm(const actor* hand) {
    return Length(Place(hand) - MatrixTransformPoint(hand->origin, hand->nonInkyParent->displayMatrix));
}

// Counts how often an actor was evaluated.
class CountingActor : public actor {
  public:
    using actor::actor;
    void UpdateWorldMatrix() override {
        ++count;
        actor::UpdateWorldMatrix();
    }
    int count = 0;
};

class SceneTest : public testing::Test {
  protected:
    CountingActor* NewCounter(const char* name, actor* parent) {
        auto* object = new CountingActor(kPropType, &scene, nullptr);
        object->Reset();
        object->SetInternalName(name);
        object->SetDisplayName(name);
        object->SetParent(parent);
        object->CreateTransformChannels();
        scene.AddActor(object, false);
        return object;
    }

    SmallFigure person;
    CUniverse& scene = person.scene;
};

// In whatever order they stand in the scene.
TEST_F(SceneTest, ClothesFollowWhoIsMovedBySomebodyElsesHand) {
    figure* const man = person.body;
    const auto add = [&](figure* wearer) {
        person.AddFigure();
        if (wearer) person.body->ConformTo(wearer);
        return person.body;
    };
    figure *const jacket = add(man), *const coat = add(jacket), *const woman = add(nullptr);
    woman->root->FindChannelById(kTranslateXId)->SetValue(0.9f);
    scene.UpdateAll();
    actor *const his = HeldHand(*man, "l"), *const hers = HeldHand(*woman, "r");
    for (const int id : {kTranslateXId, kTranslateYId}) his->FindChannelById(id)->SetValue(-0.1f);
    hers->FindChannelById(kTranslateYId)->SetValue(0.2f);
    scene.UpdateAndSolve();
    const auto endOf = [](const figure& owner, const char* part) {
        const actor* const found = owner.PartNamed(part);
        return MatrixTransformPoint(found->endPoint, found->displayMatrix);
    };
    const auto expectHeld = [&](actor* hand, actor* holder, CChannel* moved, float value) {
        SCOPED_TRACE(hand->internalName + " on " + holder->internalName);
        hand->SetParent(holder, {.keepsPlace = true});
        scene.UpdateAndSolve();
        Matrix4 toHolder;
        MatrixInvert(holder->displayMatrix, toHolder);
        const Vector3 place = MatrixTransformPoint(Place(hand), toHolder);
        moved->SetValue(value);
        std::vector<figure*> order = {man, jacket, coat, woman};
        std::ranges::sort(order);
        do {
            for (figure* object : order) {
                scene.figures.Remove(object);
                scene.figures.Append(object);
            }
            scene.UpdateAndSolve();
            EXPECT_LT(Length(Place(hand) - MatrixTransformPoint(place, holder->displayMatrix)), 0.004f);
            EXPECT_LT(Length(Place(his) - endOf(*man, "lForeArm")), 0.004f);
            EXPECT_LT(Length(Place(hers) - endOf(*woman, "rForeArm")), 0.004f);
            for (const figure* worn : {jacket, coat})
                EXPECT_LT(Length(endOf(*worn, "lForeArm") - endOf(*man, "lForeArm")), 0.001f);
        } while (std::ranges::next_permutation(order).found);
    };
    expectHeld(his, hers, hers->FindChannelById(kTranslateXId), -1);  // farther than her arm is long
    expectHeld(his, jacket->PartNamed("chest"), man->root->FindChannelById(kRotateYId), 40);
    woman->root->FindChannelById(kTranslateXId)->SetValue(0.6f);
    hers->FindChannelById(kTranslateXId)->SetValue(0.1f);
    scene.UpdateAndSolve();
    expectHeld(hers, his, man->root->FindChannelById(kRotateYId), 30);
}

// Each has a hand on the sleeve of who stands before.
TEST_F(SceneTest, AMoveGoesThroughAQueueOfPeople) {
    std::vector<figure*> people = {person.body};
    std::vector<actor*> hands;
    for (const float place : {0.4f, 0.8f, 1.2f}) {
        person.AddFigure();
        figure* const jacket = person.body;
        jacket->ConformTo(people.back());
        person.AddFigure();
        people.push_back(person.body);
        person.body->root->FindChannelById(kTranslateXId)->SetValue(place);
        scene.UpdateAll();
        hands.push_back(HeldHand(*person.body, "r"));
        hands.back()->SetParent(jacket->PartNamed("rForeArm"), {.keepsPlace = true});
    }
    people[0]->PartNamed("rShldr")->FindChannelById(kRotateZId)->SetValue(40);
    for (const char* const order : {"from the first", "from the last"}) {
        scene.UpdateAndSolve();
        for (const actor* hand : hands)
            EXPECT_LT(AwayFromArm(hand), 0.004f) << order << ", " << hand->figure->displayName;
        for (figure* object : std::vector<figure*>(scene.figures.begin(), scene.figures.end()))
            scene.figures.MoveTo(object, 0);
    }
}

// Whichever arm is the first in the figure.
TEST_F(SceneTest, AHandFollowsTheOtherHandThatItHolds) {
    figure& body = *person.body;
    actor *const left = HeldHand(body, "l"), *const right = HeldHand(body, "r");
    left->FindChannelById(kTranslateXId)->SetValue(-0.1f);
    right->FindChannelById(kTranslateXId)->SetValue(0.1f);
    scene.UpdateAndSolve();
    for (const auto& [holding, held] : {std::pair(left, right), std::pair(right, left)}) {
        holding->SetParent(held, {.keepsPlace = true});
        held->FindChannelById(kTranslateYId)->SetValue(0.1f);
        scene.UpdateAndSolve();
        for (const actor* hand : {left, right})
            EXPECT_LT(AwayFromArm(hand), 0.004f) << hand->internalName << ", " << holding->internalName << " holding";
        holding->SetParent(body.root, {.keepsPlace = true});
    }
}

TEST_F(SceneTest, AChangeReachesWhatDependsOnItOnce) {
    CountingActor* table = NewCounter("table", scene.rootActor);
    CountingActor* plate = NewCounter("plate", table);
    CountingActor* chair = NewCounter("chair", scene.rootActor);
    CountingActor* guest = NewCounter("guest", scene.rootActor);
    table->AddDependent(guest);  // and back, so that the links form a circle
    guest->AddDependent(table);
    for (CountingActor* object : {table, plate, chair, guest}) object->count = 0;

    table->FindChannelById(kTranslateXId)->SetValue(1);
    scene.UpdateActor(table);
    EXPECT_EQ(table->count, 1);
    EXPECT_EQ(plate->count, 1);
    EXPECT_EQ(guest->count, 1);
    EXPECT_EQ(chair->count, 0);
    EXPECT_FLOAT_EQ(Place(plate).x, 1);

    scene.UpdateAll();
    EXPECT_EQ(chair->count, 1);
}

TEST_F(SceneTest, AChannelCarriesAnotherActorAlong) {
    CountingActor* leader = NewCounter("leader", scene.rootActor);
    CountingActor* follower = NewCounter("follower", scene.rootActor);
    auto operation = std::make_unique<CValueOp>(kValueOpPlus, &scene);
    operation->SetSource(leader->FindChannelById(kTranslateYId));
    follower->FindChannelById(kTranslateXId)->AddValueOp(std::move(operation));

    leader->FindChannelById(kTranslateYId)->SetValue(0.5f);
    scene.UpdateActor(leader);
    EXPECT_FLOAT_EQ(Place(follower).x, 0.5f);
}

TEST_F(SceneTest, TheArmMovesWithTheChest) {
    const Vector3 before = Place(person.Part("lHand"));
    person.Turn("chest", 1, 90);
    const Vector3 after = Place(person.Part("lHand"));
    EXPECT_NEAR(after.x, 0, 1e-4f);
    EXPECT_NEAR(std::abs(after.z), before.x, 1e-4f);
    EXPECT_NEAR(after.y, before.y, 1e-4f);
}

TEST_F(SceneTest, KeepsItsActorsInOrder) {
    actor* first = person.NewActor("first", scene.rootActor, kPropType);
    actor* lamp = person.NewActor("lamp", scene.rootActor, kLightType);
    scene.AddActor(lamp, false);  // a second time changes nothing
    EXPECT_EQ(scene.lights.GetCount(), 1);

    auto* late = NewObject<actor>(kPropType, &scene);
    late->Reset();
    scene.AddActorBeforeLightsAndCameras(late, false);
    EXPECT_EQ(scene.actors.IndexOf(late), scene.actors.IndexOf(first) + 1);
    EXPECT_EQ(scene.actors.IndexOf(lamp), scene.actors.IndexOf(late) + 1);
    EXPECT_EQ(scene.CountAllActors(), scene.actors.GetCount() + person.body->actors.GetCount());
    EXPECT_EQ(scene.CollectAllActors()->GetCount(), scene.CountAllActors());
}

TEST_F(SceneTest, ViewsAndWindowsStayOnTheScreen) {
    scene.PlaceWindow({100, 200, 500, 1000}, 1280, 1024);
    EXPECT_EQ(scene.windowLeft, 200);
    EXPECT_EQ(scene.viewRect.Height(), 400);
    EXPECT_FLOAT_EQ(scene.viewAspect, 2);

    scene.PlaceWindow({100, 1265, 500, 2000}, 1280, 1024);
    EXPECT_EQ(scene.windowLeft, 6);
    EXPECT_EQ(scene.viewRect.Width(), 350);

    for (const ViewRect flat : {ViewRect{5, 0, 5, 100}, {0, 7, 100, 7}}) {
        scene.SetViewRect(flat.top, flat.left, flat.bottom, flat.right);
        EXPECT_FLOAT_EQ(scene.viewAspect, 1);
    }

    int start = 0, end = 0;
    scene.GetFrameRange(&start, &end);
    EXPECT_EQ(end, 29);
    scene.startFrame = 5;
    scene.GetFrameRange(&start, &end);
    EXPECT_EQ(start, 5);
    EXPECT_EQ(end, 0);
}

TEST_F(SceneTest, NotificationsPassAlongTheChain) {
    struct Listener : CSceneListener {
        int Notify(CUniverse* scene, int code) override {
            last = code;
            return CSceneListener::Notify(scene, code);
        }
        int OnObject(CSceneElement* object, int a, int b) override { return 7; }
        int last = 0;
    };
    Listener near, far;
    near.next = &far;
    scene.listener = &near;
    EXPECT_EQ(scene.Notify(cmdEvaluateRedraw), 0);
    EXPECT_EQ(near.last, cmdEvaluateRedraw);
    EXPECT_EQ(far.last, cmdEvaluateRedraw);

    CChannel* channel = person.Part("head")->channels.GetFirst();
    EXPECT_EQ(channel->NotifyOwner(1, 2), 0);
    channel->listener = &near;
    EXPECT_EQ(channel->NotifyOwner(1, 2), 7);
    scene.listener = nullptr;
}

// ---- Names ----

TEST(Names, CountOn) {
    const struct {
        const char *name, *next;
    } cases[] = {{"prop", "prop 1"},       {"prop 1", "prop 2"}, {"box_9", "box_10"},
                 {"lHand:2", "lHand 1:2"}, {"x", "x 1"},         {"Light A", "Light A 1"},
                 {"a 12", "a 13"},         {"a 1b", "a 1b 1"},   {"a_b", "a_b_1"}};
    for (const auto& [name, next] : cases) EXPECT_EQ(IncrementNameSuffix(name), next);

    EXPECT_TRUE(NamesMatchIgnoringSuffix("lHand:1", "lHand:2"));
    EXPECT_FALSE(NamesMatchIgnoringSuffix("a:b:1", "a:c:1"));
}

TEST_F(SceneTest, FindsTheNearestOfSeveralHands) {
    figure* first = person.body;
    ASSERT_TRUE(scene.NewFigure());
    figure* second = scene.currentFigure;
    EXPECT_EQ(second->displayName, "Figure 2");
    auto* hand = NewObject<actor>(kBodyPartType, &scene);
    second->AddActor(hand);
    hand->SetInternalName("lHand:2");
    hand->SetDisplayName("lHand");
    EXPECT_EQ(hand->displayName, "lHand") << "parts of different figures may share names";

    EXPECT_EQ(scene.FindActor("lHand"), hand);
    scene.SetCurrentFigure(first);
    EXPECT_EQ(scene.FindActor("lHand:7")->figure, first);
    actor* prop = person.NewActor("lHand", scene.rootActor, kPropType);
    EXPECT_EQ(scene.FindActor("lHand")->figure, first) << "a prop does not stand in for a body part";
    scene.SetCurrentFigure(nullptr);
    EXPECT_EQ(scene.FindActor("lHand"), prop) << "the scene's own actors come first";
    EXPECT_EQ(scene.FindActorByDisplayName("lHand:1"), nullptr);
    EXPECT_EQ(scene.FindFigure("Figure 2"), second);
}

TEST_F(SceneTest, PropsHaveNamesOfTheirOwn) {
    person.NewActor("ball", scene.rootActor, kPropType);
    actor* second = person.NewActor("ball", scene.rootActor, kPropType);
    EXPECT_EQ(second->displayName, "ball 1");
    EXPECT_EQ(second->internalName, "ball 1");
    actor* third = person.NewActor("ball", scene.rootActor, kPropType);
    EXPECT_EQ(third->displayName, "ball 2");

    const std::string longName(31, 'n');
    person.NewActor(longName.c_str(), scene.rootActor, kPropType);
    actor* twin = person.NewActor(longName.c_str(), scene.rootActor, kPropType);
    EXPECT_EQ(twin->displayName.substr(28), "n 1");
    EXPECT_EQ(twin->displayName.size(), 31u);
}

TEST_F(SceneTest, TheFaceCameraGoesAlongToAnotherFigure) {
    auto* face = NewObject<camera>(kCameraType, &scene);
    face->Init(2, 2);
    scene.AddActor(face, false);
    scene.faceCamera = face;
    scene.currentCamera = face;

    figure* first = person.body;
    scene.SetCurrentFigure(nullptr);
    EXPECT_EQ(face->target, nullptr);
    scene.SetCurrentFigure(first);
    EXPECT_EQ(face->target, person.Part("head"));
    EXPECT_EQ(face->parent, person.Part("head"));
}

TEST_F(SceneTest, LimitsCutKeysWhenTheyAreSwitchedOn) {
    const Restoring limits(gUseLimits, false);
    CChannel* channel = person.Part("head")->FindChannelById(kRotateXId);
    channel->SetMax(30);
    channel->SetValue(50);
    EXPECT_EQ(channel->GetValue(), 50);
    scene.SetUseLimits(true);
    EXPECT_EQ(channel->GetValue(), 30);
    scene.SetUseLimits(false);
    EXPECT_EQ(channel->GetValue(), 30);
}

}  // namespace
