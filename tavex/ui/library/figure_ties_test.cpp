// Another figure takes over what ties the old one, its things and its magnets to the rest of the scene: each tie with
// each of the ticks that the user may set.

#include <gmock/gmock.h>

#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/ui/library/library_items.h"

namespace {

struct FigureTies : OpenProgram {
    figure& Person() { return *document->currentFigure; }
    void Change(const char* library, const char* name, bool keepsProps, bool keepsDeformers) {
        std::string answer = "wait\n";
        if (keepsProps) answer += "press \"Hair and other props of the figure\"\n";
        if (keepsDeformers) answer += "press \"Deformers\"\n";
        host::HostScript(answer + "key return\nwait\nkey return");
        ApplyLibraryEntry(*document, {LibraryKind::Figure, library, name});
        document->UpdateAndSolve();
    }
    actor* Add(int command, const char* name, const Vector3& place, actor* carrier = nullptr) {
        actor* const object = document->AddBuiltinProp(command);
        object->SetDisplayName(name);
        for (int axis = 0; axis < 3; ++axis) object->SetForGood(kTranslateXId + axis, place[axis]);
        document->UpdateAndSolve();
        if (carrier) document->ChangeParent(*object, carrier, false);
        return object;
    }
    CDeformerProp* AddMagnet(actor* on, std::initializer_list<actor*> others = {}) {
        document->SelectActor(on);
        Do(cmdCreateMagnet);
        auto* const magnet = static_cast<CDeformerProp*>(gCurrentActor.Get());
        magnet->SetForGood(kTranslateZId, 0.3f);
        magnet->zones[0]->SetForGood(kScaleId, 3);
        for (actor* other : others) magnet->TargetChannel(other)->SetForGood(0.75f);
        document->UpdateAndSolve();
        return magnet;
    }
    // How far magnets pull it out, at most.
    static float Dent(actor* object) {
        if (!object) return -1;
        std::vector<Vector3> vertices(object->geometry->Vertices().begin(), object->geometry->Vertices().end());
        for (CChannel* channel : object->channels)
            if (channel->IsKindOf(kDeformerPropChannel))
                channel->Deform(vertices.data(), int(vertices.size()), object->origin);
        float farthest = 0;
        for (size_t i = 0; i < vertices.size(); ++i)
            farthest = std::max(farthest, Length(vertices[i] - object->geometry->verts[i]));
        return farthest;
    }
    std::vector<float> PlaceOf(const char* name) {
        actor* object = nullptr;
        document->ForEachActor([&](actor* each) {
            if (each->displayName == name) object = each;
        });
        if (!object) return {};
        const BoundingBox box = object->WorldBounds();
        return {box.minimum.x, box.minimum.y, box.minimum.z, box.maximum.x, box.maximum.y, box.maximum.z};
    }
};

struct FigureTiesByTick : FigureTies, testing::WithParamInterface<std::pair<bool, bool>> {};

TEST_P(FigureTiesByTick, HoldWhereTheUserKeepsBothEnds) {
    const auto [keepsProps, keepsDeformers] = GetParam();
    figure& man = Person();
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = Person();
    shirt.ConformTo(&man);
    document->SetCurrentFigure(&man);
    const auto own = [&](const char* name) {
        return Person().actors.Find([&](const actor* part) { return part->displayName == name; });
    };

    actor *const apple = Add(cmdCreateBall, "Apple", {0.5f, 0.5f, 0}), *const pear = Add(cmdCreateBall, "Pear", {});
    Add(cmdCreateBall, "Cup", {0.33f, 0.6f, 0.05f}, Part("lHand"));
    AddMagnet(Part("chest"), {shirt.PartNamed("chest"), apple});
    AddMagnet(pear, {Part("abdomen"), own("Cup"), Part("hair")});
    CDeformerProp* const lent = AddMagnet(Part("head"));  // it hangs elsewhere than its base and its zone
    document->ChangeParent(*lent, pear, false);
    document->UpdateAndSolve();

    const struct {
        const char* what;
        std::function<actor*()> pulled;
        bool needsProps = false;
    } kPulls[] = {{"his own chest", [&] { return Part("chest"); }},
                  {"the shirt", [&] { return shirt.PartNamed("chest"); }},
                  {"what belongs to nobody", [&] { return apple; }},
                  {"his belly, from there", [&] { return Part("abdomen"); }},
                  {"what he holds, from there", [&] { return own("Cup"); }, true},
                  {"his hair or that of the new one, from there", [&] { return Part("hair"); }},
                  {"his head, between both", [&] { return Part("head"); }}};
    std::vector<float> before;
    for (const auto& pull : kPulls) before.push_back(Dent(pull.pulled()));
    const float ofItself = Dent(pear);

    Change("People", "Standard Figure", keepsProps, keepsDeformers);
    for (size_t i = 0; i < std::size(kPulls); ++i) {
        const auto& [what, pulled, needsProps] = kPulls[i];
        ASSERT_GT(before[i], 0.01f) << what;
        actor* const now = pulled();
        EXPECT_EQ(now != nullptr, keepsProps || !needsProps) << what;
        if (now) {
            EXPECT_NEAR(Dent(now), keepsDeformers ? before[i] : 0, 1e-3f) << what;
        }
    }
    EXPECT_NEAR(Dent(pear), ofItself, 1e-4f);
}

TEST_P(FigureTiesByTick, WhatHangsThereOrPointsThereNeverMoves) {
    const auto [keepsProps, keepsDeformers] = GetParam();
    Add(cmdCreateBall, "Cup", {0.33f, 0.6f, 0.05f}, Part("lHand"));
    AddMagnet(Part("chest"));
    const auto own = [&](const char* name) {
        return Person().actors.Find([&](const actor* part) { return part->displayName == name; });
    };
    const struct {
        const char* name;
        bool stays;
    } kEnds[] = {{"Chest", true}, {"Hair", true}, {"Cup", keepsProps}, {"Magnet 1", keepsDeformers}};
    std::vector<actor*> lamps, arrows;
    for (const auto& end : kEnds) {
        Do(cmdCreateSpotLight);
        lamps.push_back(gCurrentActor);
        document->ChangeParent(*lamps.back(), own(end.name), false);
        arrows.push_back(Add(cmdCreateCone, "Arrow", {-0.5f, 0.25f, 0.25f}));
        arrows.back()->SetPointAtTarget(own(end.name));
    }
    const auto places = [&] {
        document->UpdateAndSolve();
        std::vector<float> values;
        for (const auto& objects : {lamps, arrows}) {
            for (actor* object : objects) {
                const Matrix4& world = object->GetWorldMatrix();
                const Vector3 place = world.Translation(), up = MatrixTransformPoint({0, 1, 0}, world) - place;
                for (const Vector3& each : {place, up * (1 / Length(up))})
                    values.insert(values.end(), {each.x, each.y, each.z});
            }
        }
        return values;
    };
    const std::vector<float> before = places();
    Change("People", "Standard Figure", keepsProps, keepsDeformers);
    EXPECT_THAT(places(), testing::Pointwise(testing::FloatNear(1e-3f), before));
    for (size_t i = 0; i < std::size(kEnds); ++i) {
        const auto& [name, stays] = kEnds[i];
        EXPECT_EQ(lamps[i]->parent, stays ? own(name) : document->rootActor) << name;
        EXPECT_EQ(arrows[i]->pointAtChannel->target, stays ? own(name) : nullptr) << name;
    }
}

INSTANTIATE_TEST_SUITE_P(Ticks, FigureTiesByTick,
                         testing::Values(std::pair(true, true), std::pair(false, true), std::pair(true, false),
                                         std::pair(false, false)));

TEST_F(FigureTies, WhatLosesItsCarrierStaysAsItWas) {
    actor* const magnet = AddMagnet(Part("lForeArm"));
    Add(cmdCreateBall, "Bead", {0.22f, 0.6f, 0}, magnet);
    SetValue("lShldr", kRotateZId, -40);
    document->UpdateAndSolve();
    actor* const ring = Add(cmdCreateTorus, "Ring", {}, Part("lIndex1"));
    ring->SetForGood(kRotateYId, 30);
    document->UpdateAndSolve();
    const auto bead = PlaceOf("Bead"), worn = PlaceOf("Ring");
    const auto isNear = [](const std::vector<float>& place) {
        return testing::Pointwise(testing::FloatNear(1e-3f), place);
    };

    Change("People", "Standard Figure", true, false);
    EXPECT_THAT(PlaceOf("Bead"), isNear(bead)) << "its magnet was left behind";
    EXPECT_THAT(PlaceOf("Ring"), isNear(worn));
    EXPECT_EQ(document->FindActorByDisplayName("Bead")->parent, Part("lForeArm"));
    Change("Animals", "Horse", true, false);
    EXPECT_THAT(PlaceOf("Ring"), isNear(worn)) << "a horse has no fingers";
}

TEST_F(FigureTies, AHandStaysOnWhatHangsOnItsOwnShirt) {
    figure& man = Person();
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = Person();
    shirt.ConformTo(&man);
    document->SetCurrentFigure(&man);
    SetValue("chest", kRotateZId, 15);
    actor* const badge = Add(cmdCreateBox, "Badge", {0.1f, 0.5f, 0.1f}, shirt.PartNamed("chest"));
    document->SetCurrentFigure(&man);
    document->ChangeParent(*Part("lHand"), badge, false);
    document->UpdateAndSolve();
    const Vector3 place = Part("lHand")->GetWorldMatrix().Translation();
    Change("People", "Standard Figure", false, false);
    EXPECT_EQ(Part("lHand")->parent, badge);
    EXPECT_LT(Length(Part("lHand")->GetWorldMatrix().Translation() - place), 1e-3f);
}

TEST_F(FigureTies, AHeldHandStaysWhereItHangsWhenSomebodySmallerComes) {
    actor* const box = Add(cmdCreateBox, "Box", {0.2f, 0.3f, 0.1f});
    Person().BakeChainFromOff(Part("lHand")->goalOfChain, false);
    for (const auto& [id, way] : {std::pair(kTranslateXId, -0.1f), {kTranslateYId, -0.1f}, {kTranslateZId, 0.08f}})
        SetValue("lHand", id, way);
    document->ChangeParent(*Part("lHand"), box, false);
    const auto joint = [&] {
        document->UpdateAndSolve();
        return MatrixTransformPoint(Part("lHand")->origin, Part("lHand")->GetWorldMatrix());
    };
    const Vector3 before = joint();
    Change("People", "Small Figure", false, false);
    EXPECT_EQ(Part("lHand")->parent, box);
    EXPECT_LT(Length(joint() - before), 1e-3f);
}

TEST_F(FigureTies, TheHairOfTheUsersOwnFigureIsKnownForHair) {
    ASSERT_TRUE(Person().WriteFigureFile("Own.cr2", "People"));
    Do(cmdCreateSpotLight);
    actor* const lamp = gCurrentActor;
    document->ChangeParent(*lamp, Part("hair"), false);
    actor* const arrow = Add(cmdCreateCone, "Arrow", {0.5f, 0.5f, 0});
    arrow->SetPointAtTarget(Part("hair"));
    for (const bool keepsHair : {false, true, false}) {
        Change("People", "Own", keepsHair, false);
        ASSERT_TRUE(Part("hair"));
        EXPECT_EQ(lamp->parent, Part("hair"));
        EXPECT_EQ(arrow->pointAtChannel->target, Part("hair"));
    }
}

TEST_F(FigureTies, MagnetsOfBothFiguresPullTheNewOne) {
    AddMagnet(Part("chest"));
    const float ofOne = Dent(Part("chest"));
    ASSERT_TRUE(Person().WriteFigureFile("Swollen.cr2", "People"));
    Change("People", "Swollen", true, true);
    EXPECT_GT(Dent(Part("chest")), ofOne * 1.5f);
    int pulling = 0;
    for (const CChannel* channel : Part("chest")->channels) {
        const auto* const strength = dynamic_cast<const deformerPropChan*>(channel);
        pulling += strength && strength->deformer;
    }
    EXPECT_EQ(pulling, 2);
}

TEST_F(FigureTies, MagnetsPullOneAfterTheOtherAsBefore) {
    actor* const apple = Add(cmdCreateBall, "Apple", {0.5f, 0.5f, 0});
    CDeformerProp* const turned = AddMagnet(Part("chest"));
    turned->SetForGood(kRotateXId, 50);
    AddMagnet(Part("head"), {apple});
    turned->TargetChannel(apple)->SetForGood(0.75f);  // which begins with it now
    document->UpdateAndSolve();
    const float before = Dent(apple);
    Change("People", "Standard Figure", true, true);
    EXPECT_NEAR(Dent(apple), before, 1e-4f);
}

TEST_F(FigureTies, EyesFollowAsFarAsBefore) {
    document->animController->SetFrameCount(30, false, false);
    actor* const ball = Add(cmdCreateBall, "Ball", {0.5f, 0.5f, 0.5f});
    Part("lEye")->SetPointAtTarget(ball);
    Part("lEye")->pointAtChannel->SetValueAtFrame(0.25f, 20);
    Change("People", "Woman", true, true);
    ASSERT_TRUE(Part("lEye")->pointAtChannel);
    EXPECT_EQ(Part("lEye")->pointAtChannel->target, ball);
    EXPECT_EQ(Part("lEye")->pointAtChannel->ValueAtFrame(20), 0.25f);
}

}  // namespace
