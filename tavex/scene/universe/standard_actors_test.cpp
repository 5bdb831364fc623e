#include "tavex/scene/actor/prop.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/testing/small_figure.h"
#include "tavex/scene/universe/free_memory.h"

namespace {

class StandardActorsTest : public testing::Test {
  protected:
    SmallFigure person;
    CUniverse& scene = person.scene;
};

TEST_F(StandardActorsTest, BuiltInFiguresNeedMemory) {
    EXPECT_EQ(BuiltInFigureMemory(1125), 1000000);
    EXPECT_EQ(BuiltInFigureMemory(1), 4000000);
}

TEST_F(StandardActorsTest, AMagnetStandsOnItsBaseBesideItsTarget) {
    actor* head = person.Part("head");
    scene.AddDeformer(head, "Mag", kMagnetPropType, kSphereZonePropType);
    auto* magnet = dynamic_cast<magnetDeformerProp*>(scene.currentActor.Get());
    ASSERT_NE(magnet, nullptr);
    EXPECT_EQ(magnet->internalName, "Mag  1:1");
    EXPECT_EQ(magnet->displayName, "Magnet 1");
    EXPECT_EQ(magnet->parent, magnet->base);
    EXPECT_EQ(magnet->base->parent, head);
    EXPECT_EQ(magnet->zones.size(), 1u);
    EXPECT_EQ(magnet->figure, person.body);
    EXPECT_NE(head->FindChannelOfKind(kDeformerPropChannel), nullptr);

    EXPECT_FALSE(scene.ShowDeformers(DeformerDisplay::Hidden));
    EXPECT_TRUE(magnet->HasFlag(kActorOff));
    EXPECT_TRUE(scene.ShowDeformers(DeformerDisplay::CurrentOnly));
    EXPECT_FALSE(magnet->HasFlag(kActorOff));

    delete magnet;
    EXPECT_EQ(head->FindChannelOfKind(kDeformerPropChannel), nullptr);
    scene.UpdateAndSolve();
}

TEST_F(StandardActorsTest, AGroupBecomesAPropInTheShapeItHas) {
    actor* hand = person.Part("lHand");
    EXPECT_EQ(scene.SelectGroup(nullptr), -1);
    EXPECT_EQ(scene.SelectGroup(hand), 1) << "no groups";
    EXPECT_EQ(scene.CreatePropFromGroup("glove"), nullptr);

    for (int i = 0; i < 8; ++i) GeomAddElementToGroup(hand->geometry, "cuff", i);
    std::vector<Vector3> wider(hand->geometry->verts, hand->geometry->verts + hand->geometry->numbVerts);
    GeomMesh* target = CopyGeomMesh(hand->geometry);
    for (Vector3& vertex : target->Vertices()) vertex.z *= 3;
    hand->AddMorphTarget(target, "wide");
    DisposeGeomMesh(target);
    hand->FindChannelById(kTargetGeomId)->SetValue(1);

    EXPECT_EQ(scene.SelectGroup(hand), 0);
    actor* cuff = scene.CreatePropFromGroup("glove:cuff");
    ASSERT_NE(cuff, nullptr);
    EXPECT_EQ(cuff->geometry->numbElems, 8);
    EXPECT_EQ(cuff->displayName, "glove:cuff");
    EXPECT_NEAR(cuff->boundsMax.z, 0.09f, 1e-4f);
    EXPECT_EQ(hand->geometry->verts[0].z, wider[0].z) << "the hand itself keeps its mesh";
    EXPECT_EQ(scene.currentActor, cuff);

    scene.SelectGroup(hand);
    actor* seam = scene.CreatePropFromGroup("glove:seam");
    for (actor* made : {cuff, seam}) EXPECT_EQ(scene.FindActor(made->internalName), made) << "files tell them apart";
}

TEST_F(StandardActorsTest, ADialBringsBackAMixOfMorphs) {
    actor* head = person.Part("head");
    GeomMesh* target = CopyGeomMesh(head->geometry);
    for (Vector3& vertex : target->Vertices()) vertex.y += 0.1f;
    head->AddMorphTarget(target, "tall");
    head->AddMorphTarget(target, "Tall");
    DisposeGeomMesh(target);
    EXPECT_TRUE(head->FindChannelByName("Tall 1")) << "a name is taken in any spelling";
    CChannel* morph = head->FindChannelByName("tall");
    morph->SetValue(0.4f);
    EXPECT_EQ(scene.CreateMorphDial("Smile"), 1);
    CChannel* dial = person.Part("BODY")->channels.GetFirst();
    EXPECT_EQ(dial->displayName, "Smile");
    morph->SetValue(0.3f);
    EXPECT_EQ(scene.CreateMorphDial("Smile"), 1);
    CChannel* second = person.Part("BODY")->channels.GetFirst();
    EXPECT_EQ(second->displayName, "Smile 1");
    morph->SetValue(0);
    dial->SetValue(1);
    EXPECT_FLOAT_EQ(morph->GetValue(), 0.4f);
    second->SetValue(1);
    EXPECT_FLOAT_EQ(morph->GetValue(), 0.7f);
    EXPECT_EQ(scene.CreateMorphDial("Both"), 1) << "as it stands by the other two";
    for (CChannel* other : {dial, second}) other->SetValue(0);
    person.Part("BODY")->channels.GetFirst()->SetValue(1);
    EXPECT_FLOAT_EQ(morph->GetValue(), 0.7f);
}

TEST_F(StandardActorsTest, TheGroundHasAColour) {
    EXPECT_EQ(scene.GetGroundColour(), 0x006600u);
    actor* ground = person.NewActor("GROUND", scene.rootActor, kPropType);
    ground->SetGeometry(NewTube({0, 0, 0}, {0, 1, 0}, 1));
    scene.SetGroundColour({65535, 32768, 0});
    EXPECT_EQ(scene.GetGroundColour(), 0xFF8000u);
}

TEST_F(StandardActorsTest, ARiderFollowsTheHorse) {
    figure* horse = person.body;
    scene.NewFigure();
    figure* rider = scene.currentFigure;
    auto* body = NewObject<actor>(kBodyPartType, &scene);
    rider->AddActor(body);
    body->SetDisplayName("BODY");
    body->SetInternalName("BODY:2");
    body->CreateStandardChannels();
    rider->root = rider->defaultPick = body;
    scene.figures.MoveTo(rider, 0);

    scene.ParentCurrentFigure(horse->displayName, "chest");
    EXPECT_EQ(body->parent, horse->PartNamed("chest"));
    EXPECT_GT(scene.figures.IndexOf(rider), scene.figures.IndexOf(horse));
    scene.ParentCurrentFigure("", "");
    EXPECT_EQ(body->parent, scene.rootActor);
}

}  // namespace
