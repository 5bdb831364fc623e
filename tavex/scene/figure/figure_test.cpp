#include "tavex/scene/figure/figure.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/prop.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

Vector3 Place(const actor* part) {
    return MatrixTransformPoint(part->origin, part->displayMatrix);
}

class FigureTest : public testing::Test {
  protected:
    figure* AddFigure() {
        person.scene.NewFigure();
        return person.scene.currentFigure;
    }

    SmallFigure person;
    figure* body = person.body;
};

TEST_F(FigureTest, PartsShareItsMaterials) {
    MaterialRecord *skin = nullptr, *preset = nullptr;
    ASSERT_TRUE(body->FindMaterial("skin", &skin, &preset));
    EXPECT_FALSE(body->FindMaterial("Skin", &skin, &preset));
    EXPECT_EQ(skin, nullptr);

    body->FindMaterial("skin", &skin, &preset);
    actor* hand = person.Part("lHand");
    hand->geometry->materials[0].material = nullptr;
    body->AddActor(hand);  // is there already, but its mesh may be new
    EXPECT_EQ(hand->geometry->materials[0].material, skin);
    EXPECT_EQ(hand->geometry->materials[0].presetMaterial, preset);
    EXPECT_EQ(body->actors.GetCount(), int(std::size(kSmallFigureParts)));
}

TEST_F(FigureTest, NamesAreCutAndUnique) {
    body->SetName(std::string(40, 'a'));
    EXPECT_EQ(body->displayName, std::string(31, 'a'));
    figure* other = AddFigure();
    other->SetName(std::string(31, 'a'));
    EXPECT_EQ(other->displayName.substr(28), "a 1");
    EXPECT_EQ(other->displayName.size(), 31u);
}

TEST_F(FigureTest, TakesTheDocumentsStyleUntilItHasOne) {
    person.scene.displayStyle = kCartoonNoLine;
    EXPECT_EQ(body->EffectiveDisplayMode(), kCartoonNoLine);
    body->displayMode = kShaded;
    EXPECT_EQ(body->EffectiveDisplayMode(), kShaded);
    figure loose(nullptr, nullptr);
    EXPECT_EQ(loose.EffectiveDisplayMode(), kWireframe);
}

// ---- Proportions ----

TEST_F(FigureTest, CanonsRescaleTheBody) {
    const float grownUp = Place(person.Part("head")).y;
    body->ApplyCanonType(1152);
    person.scene.UpdateAll();
    EXPECT_EQ(body->CanonTypeCommand(), 1152);
    EXPECT_FLOAT_EQ(person.Part("head")->FindChannelById(kScaleId)->GetValue(), 1.75f);
    EXPECT_FLOAT_EQ(person.Part("BODY")->FindChannelById(kScaleId)->GetValue(), 0.35f);
    EXPECT_LT(Place(person.Part("head")).y, grownUp * 0.7f);
    EXPECT_FLOAT_EQ(person.Part("BODY")->FindChannelById(kTranslateYId)->GetValue(), -0.326f);

    body->ApplyCanonType(1149);
    EXPECT_FLOAT_EQ(person.Part("lForeArm")->FindChannelById(kScaleZId)->GetValue(), 1.14f);
    EXPECT_FLOAT_EQ(person.Part("lThigh")->FindChannelById(kScaleYId)->GetValue(), 1);

    body->canonType = 8.25f;
    EXPECT_EQ(body->CanonTypeCommand(), 1156);
}

TEST_F(FigureTest, PartsThatGrowOnTheWayGoOnDoingSoInAnotherCanon) {
    person.scene.animController->SetFrameCount(21, false, false);
    CChannel* const size = person.Part("head")->FindChannelById(kScaleId);
    size->SetValueAtFrame(1.5f, 20);
    CChannel* const taper = NewObject<CChannel>(kTaperYChannel);
    taper->Init("taper", 1, kTaperYId, person.Part("chest"), 0);
    person.Part("chest")->AddChannel(taper);
    taper->SetValueAtFrame(0.2f, 0);
    taper->SetValueAtFrame(0.5f, 20);
    for (int times = 0; times < 2; ++times) {
        body->ApplyCanonType(1155);
        EXPECT_FLOAT_EQ(taper->ValueAtFrame(0), 0);
        EXPECT_FLOAT_EQ(taper->ValueAtFrame(20), 0.3f);
        EXPECT_FLOAT_EQ(size->ValueAtFrame(0), 0.95f);
        EXPECT_FLOAT_EQ(size->ValueAtFrame(20), 0.95f * 1.5f);
    }
}

TEST_F(FigureTest, GuidesMeasureHeads) {
    EXPECT_EQ(body->canonScale.points.size(), 9u * 4);
    EXPECT_NEAR(body->canonBox.points[2].y, 0.7f, 1e-5f);
    body->ApplyCanonType(1148);  // 7.5 heads: the second square lies half a head up
    EXPECT_EQ(body->canonScale.points.size(), 9u * 4);
    EXPECT_NEAR(body->canonScale.points[4].y * 2, body->canonScale.points[8].y - body->canonScale.points[4].y, 1e-5f);
}

// ---- Poses ----

TEST_F(FigureTest, StandsOnTheFloorHoweverItIsTurned) {
    person.Turn("BODY", 0, 90);
    actor* const magnet = person.NewActor("magnet", person.Part("lFoot"), kMagnetPropType);
    magnet->SetGeometry(NewTube({0, 2, 0}, {0, 0, 2}, 1));
    body->AddActor(magnet);
    person.scene.UpdateAll();
    body->DropToFloor(0.25f);
    person.scene.UpdateAll();
    float lowest = 1000;
    for (actor* part : body->actors) {
        if (part->geometry && part != magnet) lowest = std::min(lowest, part->WorldBounds().minimum.y);
    }
    EXPECT_NEAR(lowest, 0.25f, 1e-4f);
}

TEST_F(FigureTest, ZeroesRotationsOfPartsOnly) {
    actor* watch = person.NewActor("watch", person.Part("lHand"), kPropType);
    watch->CreateTransformChannels();
    body->AddActor(watch);
    watch->FindChannelById(kRotateXId)->SetValue(30);
    person.Turn("lHand", 0, 40);
    body->ZeroRotations(false);
    EXPECT_EQ(person.Part("lHand")->FindChannelById(kRotateXId)->GetValue(), 0);
    EXPECT_EQ(watch->FindChannelById(kRotateXId)->GetValue(), 30);
}

TEST_F(FigureTest, ClothesFollowTheBody) {
    // A second figure of one sleeve, listed before the body that it is worn on.
    figure* shirt = AddFigure();
    actor* sleeve = nullptr;
    for (const char* name : {"BODY", "lShldr"}) {
        sleeve = NewObject<actor>(kBodyPartType, &person.scene);
        shirt->AddActor(sleeve);
        sleeve->SetInternalName(std::string(name) + ":2");
        sleeve->SetDisplayName(name);
        sleeve->SetParent(shirt->root ? shirt->root.Get() : person.root);
        sleeve->CreateStandardChannels();
        const actor* worn = body->PartNamed(name);
        sleeve->CreateOffsetChannels(worn->origin);
        sleeve->SetEndPoint(worn->endPoint);
        if (!shirt->root) shirt->root = sleeve;
    }
    person.scene.figures.MoveTo(shirt, 0);
    actor *const brooch = person.NewActor("Ball_1", sleeve, kPropType), *shoulder = body->PartNamed("lShldr");
    person.NewActor("Ball_1", shoulder, kPropType)->MoveIntoParentFigure(nullptr);
    brooch->MoveIntoParentFigure(nullptr);
    body->PartNamed("lHand")->SetDisplayName(sleeve->displayName);  // users call parts what they like
    shirt->ConformTo(body);
    EXPECT_EQ(person.scene.figures.IndexOf(shirt), 2);

    EXPECT_EQ(sleeve->conformingTarget, shoulder);
    EXPECT_EQ(brooch->conformingTarget, nullptr) << "it would leave the sleeve for a ball of the same name";
    shoulder->FindChannelById(kRotateZId)->SetValue(-60);
    person.scene.UpdateAndSolve();
    const auto direction = [](actor* part) {
        const Vector3 alongX = MatrixTransformDirection({1, 0, 0}, part->displayMatrix);
        return Normalized(alongX);
    };
    EXPECT_LT(Length(direction(sleeve) - direction(shoulder)), 0.01f);
    EXPECT_LT(Length(Place(sleeve) - Place(shoulder)), 0.01f);

    CChannel *size = shirt->root->FindChannelById(kScaleId), *place = shirt->root->FindChannelById(kTranslateXId);
    for (CChannel* channel : {size, place}) channel->SetValue(1.2f);
    shirt->ConformTo(body);
    EXPECT_FLOAT_EQ(size->GetValue(), 1.2f) << "it was made to fit";
    EXPECT_EQ(place->GetValue(), 0);

    shirt->ConformTo(nullptr);
    EXPECT_EQ(sleeve->conformingTarget, nullptr);
    EXPECT_EQ(shoulder->conformerCount, 0);
}

TEST_F(FigureTest, TheSummaryHasAKeyWhereverAPartHasOne) {
    for (const auto& [part, frame] : {std::pair{"head", 5}, {"lHand", 12}, {"hip", 12}}) {
        person.scene.animController->SetCurrentFrame(float(frame), false, false);
        person.Part(part)->FindChannelById(kRotateXId)->SetValue(10);
    }
    person.scene.ProcessInvalidActors();
    std::vector<int> frames;
    for (const KeyRecord& key : body->baseProp->keySummary->Keys()) frames.push_back(key.frame);
    EXPECT_THAT(frames, testing::ElementsAre(0, 5, 12));
    EXPECT_FALSE(body->IsKeySummaryStale());
}

TEST_F(FigureTest, CamerasPointAtItAndItLooksBack) {
    camera* view = NewObject<camera>(kCameraType, &person.scene);
    view->Init(2, 2);
    view->CreateTransformChannels();
    person.scene.AddActor(view, false);
    view->SetParent(person.root);
    actor* head = person.Part("head");
    head->SetPointAtTarget(person.Part("lHand"));
    view->SetPointAtTarget(head);
    person.scene.UpdateAll();
    const auto aims = [](const Vector3& way, const Vector3& from, const actor* at) {
        return Dot(Normalized(way), Normalized(Place(at) - from));
    };
    EXPECT_GT(aims(MatrixTransformDirection({0, 1, 0}, head->displayMatrix), Place(head), person.Part("lHand")),
              0.9999f);
    EXPECT_GT(aims(MatrixTransformDirection({0, 0, -1}, view->displayMatrix), view->EyePoint(), head), 0.9999f);

    // It has passed the camera, which turns round and stays upright.
    for (const auto& [id, value] : {std::pair(kTranslateXId, 0.2f), {kTranslateYId, 0.5f}, {kTranslateZId, -4}})
        view->FindChannelById(id)->SetValue(value);
    person.scene.UpdateAll();
    EXPECT_GT(aims(MatrixTransformDirection({0, 0, -1}, view->displayMatrix), view->EyePoint(), head), 0.9999f);
    EXPECT_GT(MatrixTransformDirection({0, 1, 0}, view->displayMatrix).y, 0.9f);

    view->SetPointAtTarget(nullptr);
    head->SetPointAtTarget(view);
    person.scene.UpdateAll();
    const Vector3 look = Normalized(MatrixTransformDirection({0, 1, 0}, head->displayMatrix));
    EXPECT_GT(Dot(look, Normalized(view->EyePoint() - Place(head))), 0.9999f) << "into the eye of the camera";
}

TEST_F(FigureTest, EachKeepsItsOwnCentreOfMass) {
    const Restoring balance(gDoBalance, true);
    for (const float place : {0.0f, 1.0f}) {
        if (place > 0) person.AddFigure();
        figure* current = person.body;
        current->root->FindChannelById(kTranslateZId)->SetValue(place);
        person.scene.UpdateAll();
        const actor& chest = *person.Part("chest");
        current->InitBalance(chest);
        const Vector3 upright = current->centreOfMass;
        EXPECT_LT(Length(current->referenceCentre - upright), 1e-5f);

        person.Turn("chest", 0, 40);
        current->InitBalance(chest);
        const float leaning = current->centreOfMass.z - upright.z;
        for (int i = 0; i < 30; ++i) current->Balance(chest);
        EXPECT_LT(std::abs(current->centreOfMass.z - upright.z), 0.2f * leaning);
        EXPECT_EQ(person.Part("chest")->FindChannelById(kRotateXId)->GetValue(), 40);
    }
}

// Both head and neck turn back, but not each for the other.
TEST_F(FigureTest, ABalancedHeadLooksWhereItLooked) {
    const Restoring balance(gDoBalance, true);
    actor *chest = person.Part("chest"), *head = person.Part("head");
    actor* neck = person.NewActor("neck", chest);
    neck->CreateStandardChannels();
    neck->CreateOffsetChannels({0, 0.8f, 0});
    neck->SetEndPoint({0, 0.85f, 0});
    neck->SetFigure(person.body);
    neck->mass = 1;
    head->SetParent(neck);
    person.scene.UpdateAll();
    const auto look = [&] { return Normalized(MatrixTransformDirection({0, 1, 0}, head->displayMatrix)); };
    person.body->InitBalance(*chest);
    person.Turn("chest", 0, 40);
    for (int i = 0; i < 3; ++i) {
        person.body->Balance(*chest);
        EXPECT_GT(look().y, 0.99f) << i;
    }

    person.body->InitBalance(*head);
    neck->FindChannelById(kRotateXId)->SetValue(20);
    person.scene.UpdateAll();
    person.body->Balance(*head);
    EXPECT_NEAR(neck->FindChannelById(kRotateXId)->GetValue(), 20, 5) << "a neck follows the head that is dragged";
}

}  // namespace
