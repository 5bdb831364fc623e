// Commands on the document that a new user sees: the standard figure in the default scene.
#include "tavex/app/commands/document_commands.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/dialogs/chooser_dialogs.h"
#include "tavex/ui/library/library_items.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/actor_popups.h"

namespace {

struct DocumentCommands : OpenProgram {
    bool IsChecked(int32_t command) {
        const CommandRow* row = FindDocumentCommand(command);
        return row && row->IsChecked(*document);
    }
    actor* AddBox() {
        auto* box = NewObject<actor>(kPropType, document);
        box->Reset();
        document->AddActor(box, true);
        box->SetInternalName("box");
        box->SetParent(document->rootActor);
        document->SelectActor(box);
        return box;
    }
    // In the world, one part after the other. The scale of a part is in its vertices.
    std::vector<Vector3> SkinOf(std::initializer_list<const char*> parts) {
        document->UpdateAndSolve();
        std::vector<Vector3> all;
        for (const char* name : parts) {
            actor& part = *Part(name);
            std::vector<Vector3> skin(part.geometry->verts, part.geometry->verts + part.geometry->numbVerts);
            part.DeformByChannels(skin.data(), int(skin.size()));
            for (const Vector3& vertex : skin) all.push_back(MatrixTransformPoint(vertex, part.worldMatrix));
        }
        return all;
    }
    static float Farthest(const std::vector<Vector3>& a, const std::vector<Vector3>& b) {
        float way = 0;
        for (size_t i = 0; i < a.size(); ++i) way = std::max(way, Length(a[i] - b[i]));
        return way;
    }
};

TEST_F(DocumentCommands, ChangeHowTheSceneIsShown) {
    const TUIDoc& scene = *document;
    const struct {
        const char* what;
        int32_t command;
        std::function<bool()> isSo;
    } cases[] = {
        {"front camera", cmdFrontCamera, [&] { return scene.currentCamera == scene.frontCamera; }},
        {"face camera", cmdFaceCamera, [&] { return scene.currentCamera->parent == Part("head"); }},
        {"posing camera", cmdPosingCamera, [&] { return scene.currentCamera->parent == Part("hip"); }},
        {"main camera", cmdMainCamera, [&] { return scene.currentCamera == scene.mainCamera; }},
        {"document style", cmdCartoon, [&] { return Part("chest")->DisplayMode() == kCartoonNoLine; }},
        {"figure style", 1433, [&] { return Part("head")->DisplayMode() == kHiddenLine; }},
        {"element style", 1421, [&] { return gCurrentActor->DisplayMode() == kWireframe; }},
        {"element like its figure", 1429, [&] { return gCurrentActor->DisplayMode() == kHiddenLine; }},
        {"head lengths", cmdHeadGuides, [&] { return scene.display.headGuides; }},
        {"horizon", cmdHorizon, [&] { return scene.display.horizon; }},
        {"depth cue", cmdDepthCue, [&] { return gDepthCue; }},
        {"boxes", cmdBoxTracking, [&] { return gBoxesAlways; }},
        {"full tracking", cmdFullTracking, [&] { return !gBoxesAlways && !gFastTracking; }},
        {"colours", cmdGreenOnBlack,
         [&] { return gForegroundColor.green == 0xFFFF && gBackgroundColor == RGBColor{}; }},
        {"paper", 1450, [&] { return scene.paperTexture == 6; }},
        {"hidden deformers", cmdHideDeformers, [&] { return scene.deformerDisplay == DeformerDisplay::Hidden; }},
        {"light indicators", cmdLightIndicators, [&] { return scene.display.lightDisplay; }},
    };
    for (const auto& [what, command, isSo] : cases) {
        EXPECT_FALSE(isSo()) << what;
        EXPECT_FALSE(IsChecked(command)) << what;
        EXPECT_TRUE(IsOffered(command)) << what;
        Do(command);
        EXPECT_TRUE(isSo()) << what;
        EXPECT_TRUE(IsChecked(command)) << what;
    }
}

TEST_F(DocumentCommands, SomeCamerasStayWithABodyPart) {
    for (const auto& [name, part] : {std::pair{"Face Camera", "head"},
                                     {"Left Hand Camera", "lHand"},
                                     {"Right Hand Camera", "rHand"},
                                     {"Posing Camera", "hip"}}) {
        document->SelectActor(document->FindActorByDisplayName(name));
        const auto isInTheMiddle = [&] {
            const float h = Part(part)->screenCentre.x / float(document->viewRect.Width());
            const float v = Part(part)->screenCentre.y / float(document->viewRect.Height());
            return h > 0.3f && h < 0.7f && v > 0.3f && v < 0.7f;
        };
        EXPECT_TRUE(isInTheMiddle()) << name;
        SetValue("lShldr", kRotateZId, -50);
        SetValue("rShldr", kRotateZId, 50);
        SetValue("hip", kTranslateXId, 0.3f);
        SetValue("chest", kRotateXId, 20);
        Do(cmdEvaluateRedraw);
        EXPECT_TRUE(isInTheMiddle()) << name << ", in another pose";
        Do(cmdRestoreFigure);
    }
}

TEST_F(DocumentCommands, TheFaceCameraLooksAtTheWearerOfChosenClothes) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    document->currentFigure->ConformTo(&wearer);
    Do(cmdFaceCamera);
    EXPECT_EQ(document->currentCamera->parent, wearer.PartNamed("head"));

    Do(cmdMainCamera);
    while (document->figures.GetCount()) document->DeleteCurrentFigure(FigureDeletion::AsItCame);
    Do(cmdFaceCamera);
    EXPECT_EQ(document->currentCamera, document->mainCamera) << "there is no face to look at";
}

TEST_F(DocumentCommands, AChosenGarmentHasTheHeightOfWhoWearsIt) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = *document->currentFigure;
    Do(cmdHeight5);
    EXPECT_EQ(shirt.CanonTypeCommand(), cmdHeight5);
    EXPECT_EQ(wearer.CanonTypeCommand(), cmdHeight8) << "nobody wears it yet";
    shirt.ConformTo(&wearer);
    Do(cmdHeight6);
    EXPECT_EQ(shirt.CanonTypeCommand(), cmdHeight6);
    EXPECT_EQ(wearer.CanonTypeCommand(), cmdHeight6);
    EXPECT_EQ(document->currentFigure, &shirt);
}

TEST_F(DocumentCommands, TheDialsOfAChosenGarmentPoseWhoWearsIt) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = *document->currentFigure;
    shirt.ConformTo(&wearer);
    document->SelectActor(shirt.PartNamed("chest"));
    Do(cmdShowParameters);
    const auto dial = [](int32_t id) {
        const auto hasId = [id](const CChannel* channel) { return channel->channelId == id; };
        return *std::ranges::find_if(gModes->DialChannels(), hasId, &ObjectRef<CChannel>::Get);
    };
    EXPECT_EQ(dial(kScaleId)->owner, shirt.PartNamed("chest"));
    ASSERT_EQ(dial(kRotateXId)->owner, wearer.PartNamed("chest"));

    for (const int32_t restore : {cmdRestoreActor, cmdRestoreFigure}) {
        dial(kRotateXId)->SetValue(30);
        Do(restore);
        EXPECT_EQ(dial(kRotateXId)->GetValue(), 0);
    }

    dial(kRotateXId)->SetValue(30);
    for (const int32_t command : {int32_t(cmdCopy), int32_t(cmdRestoreActor), int32_t(cmdPaste)}) Do(command);
    EXPECT_EQ(dial(kRotateXId)->GetValue(), 30);
}

// A click on a dressed person chooses a garment.
TEST_F(DocumentCommands, WhoeverWearsAChosenGarmentIsLocked) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = *document->currentFigure;
    shirt.ConformTo(&wearer);
    actor *const sleeve = shirt.PartNamed("lShldr"), *const arm = wearer.PartNamed("lShldr");
    document->SelectActor(sleeve);
    for (const int32_t lock : {cmdLockActor, cmdLockFigure}) {
        Do(lock);
        EXPECT_TRUE(arm->IsLocked() && IsChecked(lock));
        EXPECT_FALSE(sleeve->IsLocked()) << "it fits whoever comes next";
        Do(lock);
        EXPECT_FALSE(arm->IsLocked() || IsChecked(lock));
    }
    shirt.SetLocked(true);
    Do(cmdLockFigure);
    EXPECT_FALSE(shirt.IsLocked() || wearer.IsLocked()) << "locked by an older version";
}

TEST_F(DocumentCommands, WhoIsHiddenOrDeletedTakesTheClothesAlong) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = *document->currentFigure;
    shirt.ConformTo(&wearer);
    document->SetCurrentFigure(&wearer);
    EXPECT_FALSE(IsOffered(cmdHideFigure)) << "nobody would be left";
    Do(1120);
    figure* const other = document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shorts"});
    figure& shorts = *document->currentFigure;
    shorts.ConformTo(other);
    for (const int32_t command : {cmdHideFigure, cmdDeleteFigure}) {
        document->SetCurrentFigure(&shorts);
        Do(command);
        EXPECT_EQ(document->currentFigure, other) << "who has taken them off, not the first in the scene";
    }
    document->SetCurrentFigure(&shirt);
    Do(cmdHideFigure);
    EXPECT_TRUE(wearer.displayOn && !shirt.displayOn);
    Do(cmdShowFigures);
    document->SetCurrentFigure(&wearer);
    Do(cmdHideFigure);
    EXPECT_FALSE(wearer.displayOn || shirt.displayOn);
    EXPECT_EQ(document->currentFigure, other);
    EXPECT_TRUE(other->displayOn);
    Do(cmdDeleteFigure);
    EXPECT_EQ(document->currentFigure, &wearer);
    EXPECT_TRUE(wearer.displayOn && shirt.displayOn) << "nobody else is left";

    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Jacket"});
    figure& jacket = *document->currentFigure;
    jacket.ConformTo(&shirt);
    document->SetCurrentFigure(&shirt);
    Do(cmdDeleteFigure);
    EXPECT_EQ(WearerOf(&jacket), &wearer) << "without the shirt";

    ApplyLibraryEntry(*document, {LibraryKind::Prop, "Basic Props", "Cone"});
    actor& badge = *gCurrentActor;
    badge.SetParent(jacket.PartNamed("chest"), {.keepsPlace = true});
    document->SetCurrentFigure(&wearer);
    SetValue("BODY", kTranslateXId, 2);
    document->UpdateAndSolve();
    Do(cmdDeleteFigure);
    EXPECT_EQ(document->figures.GetCount(), 0);
    document->UpdateAndSolve();
    EXPECT_NEAR(badge.worldMatrix[12], 2, 1e-3f) << "it stays in its place";
}

TEST_F(DocumentCommands, TheFaceCameraFindsTheNextFace) {
    Do(cmdFaceCamera);
    camera& eye = *document->currentCamera;
    const auto look = [&] {
        Matrix4 view = eye.WorldMatrix();
        const Vector3 joint = MatrixTransformPoint(Part("head")->origin, Part("head")->displayMatrix);
        for (int axis = 0; axis < 3; ++axis) view[12 + axis] -= joint[axis];
        return view;
    };
    const auto expectLook = [&](const Matrix4& expected, const char* when) {
        const Matrix4 view = look();
        for (size_t i = 0; i < 16; ++i) EXPECT_NEAR(view[i], expected[i], 1e-4f) << when << ", " << i;
    };
    const Matrix4 fromFront = look();
    eye.FindChannelById(kRotateYId)->SetValue(40);
    document->UpdateActor(&eye);
    const Matrix4 fromSide = look();

    Do(cmdDeleteFigure);
    EXPECT_EQ(document->currentCamera, document->mainCamera);
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    Do(cmdFaceCamera);
    expectLook(fromSide, "after another figure has come");
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Casual Man.cr2");
    expectLook(fromSide, "while another figure comes");

    SetValue("rShldr", kRotateYId, 30);
    Do(cmdSwapArms);
    document->SetCurrentFigure(*document->figures.begin());
    gTavex->EventDone();
    expectLook(fromSide, "after the other figure has been chosen");
    EXPECT_TRUE(IsOffered(cmdUndo));

    document->ChangeParent(eye, nullptr, false);
    Do(cmdFaceCamera);
    expectLook(fromFront, "after it was taken away");
}

TEST_F(DocumentCommands, ACameraThatCarriesTheFigureKeepsItsView) {
    Do(cmdFaceCamera);
    camera& eye = *document->currentCamera;
    document->ChangeParent(eye, nullptr, false);
    document->ChangeParent(*document->currentFigure->root, &eye, false);
    ASSERT_EQ(document->currentFigure->root->parent, &eye);
    eye.FindChannelById(kRotateYId)->SetValue(40);
    Do(cmdFaceCamera);
    EXPECT_FALSE(eye.target);
    EXPECT_EQ(eye.FindChannelById(kRotateYId)->GetValue(), 40);

    figure* carried = document->currentFigure;
    document->SetCurrentFigure(nullptr);
    document->SetCurrentFigure(carried);
    EXPECT_FALSE(eye.target) << "it would run after the part that it carries";
}

void ExpectFits(const figure& worn, const figure& wearer, const std::string& when) {
    const Matrix4 &cloth = worn.PartNamed("chest")->displayMatrix, &body = wearer.PartNamed("chest")->displayMatrix;
    for (size_t k = 0; k < 16; ++k) EXPECT_NEAR(cloth[k], body[k], 0.003f) << when << ", " << k;
}

TEST_F(DocumentCommands, ClothesTakeTheHeightOfTheirWearer) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = *document->currentFigure;
    shirt.ConformTo(&wearer);
    document->SetCurrentFigure(&wearer);
    for (const int32_t height : {1152, 1149, int32_t(cmdUndo), int32_t(cmdLockFigure), 1149}) {
        Do(height);
        ExpectFits(shirt, wearer, std::to_string(height));
    }
    AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Standard Figure"});
    figure& next = *document->currentFigure;
    shirt.ConformTo(&next);
    document->UpdateAndSolve();
    ExpectFits(shirt, next, "given to somebody else");

    CKeyTrack& ownKeys = *shirt.PartNamed("hip")->FindChannelById(kScaleYId)->track;
    ownKeys.SetKeys({{.value = 1}, {.frame = 20, .value = 1}});
    shirt.ConformTo(&wearer);
    document->UpdateAndSolve();
    ExpectFits(shirt, wearer, "given back");
    EXPECT_EQ(ownKeys.Keys().size(), 2u);
}

// Whoever changes the keys: the shape of the shirt is that of the man, but as much wider as it has been made.
TEST_F(DocumentCommands, ClothesGrowWithTheirWearerAtEachFrame) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(21, false, false);
    figure& wearer = *document->currentFigure;
    actor &body = *wearer.root, &chest = *Part("chest");
    CChannel &size = *body.FindChannelById(kScaleId), &width = *chest.FindChannelById(kScaleXId),
             &taper = *chest.FindChannelByName("taper");
    width.SetValueAtFrame(1, 0);
    width.SetValueAtFrame(1.5f, 20);
    taper.SetValue(-0.4f);
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = *document->currentFigure;
    actor& front = *shirt.PartNamed("chest");
    shirt.ConformTo(&wearer);
    document->SetCurrentFigure(&wearer);

    float share = 1;
    const auto expectFit = [&](const std::string& step) {
        for (const int frame : {0, 5, 10, 15, 20}) {
            time.SetCurrentFrame(float(frame), false, false);
            document->UpdateAndSolve();
            const Vector3 cloth = MatrixGetScale(front.displayMatrix), skin = MatrixGetScale(chest.displayMatrix);
            EXPECT_NEAR(cloth.x, skin.x * share, 2e-3f) << step << ", " << frame;
            EXPECT_NEAR(cloth.y, skin.y, 2e-3f) << step << ", " << frame;
            EXPECT_NEAR(front.FindChannelByName("taper")->GetValue(), taper.GetValue(), 1e-4f) << step << ", " << frame;
        }
        time.SetCurrentFrame(0, false, false);
    };
    const std::pair<const char*, std::function<void()>> kChanges[] = {
        {"put on when he had keys", [] {}},
        {"grown at one frame", [&] { size.SetValueAtFrame(1.5f, 10); }},
        {"tapered", [&] { taper.SetValueAtFrame(0.3f, 15); }},
        {"retimed", [&] { time.RetimeRange(0, 20, 0, 10); }},
        {"in straight lines", [&] { width.track->SetLinearRange(0, 20); }},
        {"without a key", [&] { width.track->DeleteKeyAtFrame(10); }},
        {"made small", [&] { size.KeyAllWithValue(0.5f); }},
        {"restored", [&] { Do(cmdRestoreFigure); }},
        {"not animated", [&] { body.SetStatic(true), size.SetValue(2); }},
    };
    for (const bool isWide : {false, true}) {
        if (isWide) front.FindChannelById(kScaleXId)->SetForGood(share = 1.2f);
        for (const auto& [what, change] : kChanges) {
            document->BeginUndoStep();
            change();
            expectFit(what);
            Do(cmdUndo);
            expectFit(std::string(what) + ", undone");
            Do(cmdUndo);
            expectFit(std::string(what) + ", done again");
        }
        body.SetStatic(false);
        width.SetForGood(1);
    }
    size.SetValue(0.8f);
    shirt.ConformTo(nullptr);
    size.SetValue(1);
    EXPECT_NEAR(shirt.root->FindChannelById(kScaleId)->GetValue(), 0.8f, 1e-4f) << "who is undressed grows alone";
}

TEST_F(DocumentCommands, PropsThatTouchAPartGrowWithIt) {
    const auto add = [&](float aside) {
        actor& box = *document->AddBuiltinProp(cmdCreateBox);
        box.FindChannelById(kTranslateXId)->SetValue(aside);
        box.FindChannelById(kTranslateYId)->SetValue(0.35f);
        document->UpdateActor(&box);
        document->ChangeParent(box, Part("hip"), false);
        return box.displayName;
    };
    const std::string belt = add(0), besideHim = add(0.5f);
    const auto expectSizes = [&](float ofBelt) {
        document->UpdateAndSolve();
        for (const auto& [name, size] : {std::pair{belt, ofBelt}, {besideHim, 1.0f}}) {
            const auto isNamed = [&](const actor* object) { return object->displayName == name; };
            const actor* const box = document->currentFigure->actors.Find(isNamed);
            ASSERT_TRUE(box);
            EXPECT_NEAR(MatrixGetScale(box->displayMatrix).y, size, 1e-3f) << name;
        }
    };
    SetValue("hip", kScaleId, 1.5f);
    expectSizes(1.5f);
    const host::TemporaryFolder folder;
    ASSERT_TRUE(document->WriteFile(folder.Windows("scene.tv3").c_str()));
    ASSERT_TRUE(document->ReadSceneFile(folder.Windows("scene.tv3")));
    SetValue("hip", kScaleId, 2);
    expectSizes(2);
}

TEST_F(DocumentCommands, WhoWearsTheChosenClothesDropsToTheFloor) {
    figure& wearer = *document->currentFigure;
    SetValue("BODY", kTranslateYId, 0.3f);
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shoes"});
    figure& shoes = *document->currentFigure;
    shoes.ConformTo(&wearer);
    Do(cmdDropToFloor);
    document->UpdateAndSolve();
    EXPECT_EQ(document->currentFigure, &shoes);
    EXPECT_NEAR(wearer.LowestPoint(), 0, 0.002f);
    EXPECT_NEAR(shoes.LowestPoint(), 0, 0.01f);
}

TEST_F(DocumentCommands, ClothesFitTheirWearerOnWhateverSheHangs) {
    figure& wearer = *document->currentFigure;
    AddLibraryFigure(*document, {LibraryKind::Figure, "Clothes", "Man's Shirt"});
    figure& shirt = *document->currentFigure;
    shirt.ConformTo(&wearer);
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    actor& carrier = *document->currentFigure->root;
    Do(cmdHeight4);
    document->ChangeParent(*wearer.root, document->currentFigure->PartNamed("hip"), false);
    EXPECT_GT(wearer.root->FindChannelById(kScaleXId)->GetValue(), 1.5f);
    ExpectFits(shirt, wearer, "on somebody small");
    carrier.FindChannelById(kScaleId)->SetValue(1.3f);
    document->UpdateAndSolve();
    ExpectFits(shirt, wearer, "who grows");
    document->ChangeParent(*wearer.root, nullptr, false);
    EXPECT_EQ(shirt.root->parent, document->rootActor);
    ExpectFits(shirt, wearer, "on the floor");

    shirt.ConformTo(nullptr);
    document->ChangeParent(*wearer.root, &carrier, false);
    shirt.ConformTo(&wearer);
    document->UpdateAndSolve();
    ExpectFits(shirt, wearer, "put on while she hangs on somebody small");

    shirt.ConformTo(nullptr);
    actor& box = *document->AddBuiltinProp(cmdCreateBox);
    for (actor* body : {wearer.root.Get(), shirt.root.Get()}) document->ChangeParent(*body, nullptr, false);
    document->ChangeParent(*wearer.root, &box, false);
    box.FindChannelById(kScaleId)->SetValue(0.5f);
    document->UpdateAndSolve();
    shirt.ConformTo(&wearer);
    document->UpdateAndSolve();
    ExpectFits(shirt, wearer, "put on where she has shrunk");
}

TEST_F(DocumentCommands, FiguresTellTheDocumentThatTheyHaveChanged) {
    document->dirty = false;
    document->currentFigure->NotifyOwner(cmdSceneChanged);
    EXPECT_TRUE(document->dirty);
}

TEST_F(DocumentCommands, WhatTheSceneKeepsOfItsLookIsWorthSaving) {
    for (const int32_t command : {cmdCartoon, cmdFigureCartoon, cmdActorCartoon, cmdGroundShadows, cmdGroundDisplay,
                                  cmdPaper1, cmdBlueOnWhite, cmdUseLimits}) {
        document->dirty = false;
        Do(command);
        EXPECT_TRUE(document->dirty) << command;
    }
}

TEST_F(DocumentCommands, AnAddedFigureIsSelected) {
    document->SelectActor(Part("lForeArm"));
    const figure* before = document->currentFigure;
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    EXPECT_NE(document->currentFigure, before);
    ASSERT_TRUE(gCurrentActor);
    EXPECT_EQ(gCurrentActor->figure, document->currentFigure);
    EXPECT_EQ(document->actorPopup->ChosenObject(), gCurrentActor.Get());
}

TEST_F(DocumentCommands, PosesChangeAndCanBeUndone) {
    const auto turned = [&](const char* part) { return [=, this] { return Value(part, kRotateYId); }; };
    const auto pose = [&] {
        SetValue("rShldr", kRotateYId, 30);
        SetValue("lShldr", kRotateYId, 10);
        SetValue("lThigh", kRotateYId, 8);
        SetValue("rThigh", kRotateYId, 4);
        SetValue("chest", kRotateYId, 20);
        SetValue("hip", kTranslateXId, 0.1f);
    };
    const struct {
        const char* what;
        int32_t command;
        std::function<float()> value;
        float after;
    } cases[] = {
        {"right arm to left", cmdRightArmToLeft, turned("lShldr"), -30},
        {"left arm to right", cmdLeftArmToRight, turned("rShldr"), -10},
        {"left leg to right", cmdLeftLegToRight, turned("rThigh"), -8},
        {"right to left", cmdRightToLeft, turned("lThigh"), -4},
        {"swap arms", cmdSwapArms, turned("rShldr"), -10},
        {"swap sides", cmdSwapSides, turned("chest"), -20},
        {"swap sides of who leans", cmdSwapSides, [&] { return Value("hip", kTranslateXId); }, -0.1f},
        {"straighten", cmdStraightenTorso, turned("chest"), 0},
        {"restore the element", cmdRestoreActor, turned("chest"), 0},
        {"restore the figure", cmdRestoreFigure, turned("lShldr"), 0},
        {"restore everything", cmdRestoreAll, turned("rThigh"), 0},
        {"4 heads", 1152, [&] { return document->currentFigure->canonType; }, 4},
    };
    for (const auto& [what, command, value, after] : cases) {
        document->SelectActor(Part("chest"));
        pose();
        const float before = value();
        EXPECT_TRUE(IsOffered(command)) << what;
        Do(command);
        EXPECT_NEAR(value(), after, 1e-3f) << what;
        EXPECT_TRUE(IsOffered(cmdUndo)) << what;
        Do(cmdUndo);
        EXPECT_NEAR(value(), before, 1e-3f) << what << ", undone";
        Do(cmdUndo);
        EXPECT_NEAR(value(), after, 1e-3f) << what << ", made again";
        Do(cmdUndo);
    }
}

TEST_F(DocumentCommands, FiguresOfEveryHeightStandOnTheirFeet) {
    const auto lowest = [&] { return Part("lFoot")->WorldBounds().minimum.y; };
    const auto jointOf = [&](const char* part) {
        return MatrixTransformPoint(Part(part)->origin, Part(part)->displayMatrix);
    };
    const auto legBend = [&] {
        const Vector3 hip = jointOf("lThigh"), knee = jointOf("lShin"), ankle = jointOf("lFoot");
        return 1 - Length(ankle - hip) / (Length(knee - hip) + Length(ankle - knee));
    };
    const float ground = lowest();
    for (int32_t height : {1152, 1155, 1156, 1149}) {
        Do(height);
        EXPECT_NEAR(lowest(), ground, 0.01f) << height;
        EXPECT_LT(legBend(), 0.005f) << height;
        const Vector3 up = Normalized(MatrixTransformDirection({0, 1, 0}, Part("lFoot")->worldMatrix));
        EXPECT_GT(up.y, 0.999f) << height << ": it stood on its toes";
        document->SelectActor(Part("lFoot"));
        for (int32_t restore : {cmdRestoreActor, cmdRestoreFigure}) {
            Do(restore);
            EXPECT_NEAR(lowest(), ground, 0.001f) << height << ", restored by " << restore << ": it sank in";
            EXPECT_LT(legBend(), 0.005f) << height << ", restored by " << restore;
        }
        Do(cmdFigureFromKeys);  // which says nothing about the next height
    }
    SetValue("lThigh", kScaleId, 1.15f);
    for (const int32_t command : {int32_t(cmdFigureFromKeys), int32_t(cmdHeight5), int32_t(cmdRestoreFigure)})
        Do(command);
    EXPECT_NEAR(lowest(), ground, 0.001f) << "it stood on a bent leg";
}

TEST_F(DocumentCommands, FeetOfWhoBendsTheKneesAreRestoredOnTheGround) {
    const auto isBentOnTheGround = [&](float forward) {
        document->UpdateAndSolve();
        const Vector3 foot = MatrixTransformPoint(Part("lFoot")->origin, Part("lFoot")->displayMatrix);
        return Length(foot - Part("lFoot")->origin - Vector3{0, 0, forward}) < 0.001f;
    };
    SetValue("hip", kTranslateYId, -0.08f);
    SetValue("lFoot", kTranslateZId, 0.08f);
    ASSERT_TRUE(isBentOnTheGround(0.08f));
    document->SelectActor(Part("lFoot"));
    Do(cmdRestoreActor);
    EXPECT_TRUE(isBentOnTheGround(0));

    SetValue("lFoot", kTranslateZId, 0.08f);
    Do(cmdFigureFromKeys);
    SetValue("lFoot", kTranslateZId, 0);
    Do(cmdRestoreFigure);
    EXPECT_TRUE(isBentOnTheGround(0.08f)) << "as it was stored";
}

TEST_F(DocumentCommands, AFigureHasOneHeightForTheWholeAnimation) {
    constexpr float kJump = 0.2f;
    CAnimController& time = *document->animController;
    time.SetFrameCount(20, false, false);
    const auto feetAt = [&](int frame) {
        time.GoToFrame(frame);
        document->UpdateAndSolve();
        return document->currentFigure->LowestPoint();
    };
    time.GoToFrame(10);
    SetValue("BODY", kTranslateYId, kJump);
    document->currentFigure->KeyAllAtCurrentFrame();
    const float ground = feetAt(0), jump = feetAt(10) - ground;
    ASSERT_GT(jump, kJump / 2);
    Do(cmdHeight4);
    EXPECT_NEAR(feetAt(0), ground, 0.01f);
    EXPECT_NEAR(feetAt(10), ground + jump, 0.01f);
    EXPECT_EQ(Value("BODY", kScaleId), 0.35f) << "it grew on its way through the air";
    Do(cmdLockFigure);
    Do(cmdHeight8);
    EXPECT_EQ(document->currentFigure->CanonTypeCommand(), cmdHeight4) << "it was locked";
}

TEST_F(DocumentCommands, AFigureThatFallsIsRestoredWhereItStandsAndLies) {
    constexpr int kFallen = 19;
    CAnimController& time = *document->animController;
    time.SetFrameCount(kFallen + 1, false, false);
    const auto lowestAt = [&](int frame) {
        time.GoToFrame(frame);
        document->UpdateAndSolve();
        return document->currentFigure->LowestPoint();
    };
    const float standing = lowestAt(0);
    for (const int frame : {0, kFallen}) {
        time.GoToFrame(frame);
        SetValue("BODY", kRotateXId, frame ? 90 : 0);
        SetValue("BODY", kTranslateYId, frame ? -0.65f : 0);
    }
    const float lying = lowestAt(kFallen);
    lowestAt(0);
    Do(cmdRestoreFigure);
    EXPECT_NEAR(lowestAt(kFallen), lying, 0.001f) << "it sank into the ground";
    Do(cmdHeight4);
    EXPECT_NEAR(lowestAt(kFallen), lying, 0.001f);
    Do(cmdRestoreFigure);
    EXPECT_NEAR(lowestAt(kFallen), standing, 0.001f) << "it floats";
}

TEST_F(DocumentCommands, SidesWithDifferentIKKeepTheirPose) {
    figure& person = *document->currentFigure;
    if (person.chains.empty()) {
        for (const char* side : {"l", "r"}) {
            inkyChain* chain = person.ChainAt(person.NewInkyChain());
            chain->SetDisplayName(std::string(side) + " arm");
            for (const char* part : {"Shldr", "ForeArm", "Hand"})
                person.AddToChain(chain, Part(side + std::string(part)), part == std::string_view("Hand"));
        }
    }
    const auto chainOf = [&](const char* hand) {
        const actor* part = Part(hand);
        const inkyChain* chain = part->goalOfChain ? part->goalOfChain : part->linkOfChain;
        return int(std::ranges::find(person.chains, chain, [](const auto& each) { return each.get(); }) -
                   person.chains.begin());
    };
    const int left = chainOf("lHand");
    const bool wasOn = person.ChainAt(left)->IsOn();
    const int32_t item = MenuItemCommand(kChainMenu, int16_t(left + 1));
    EXPECT_TRUE(IsOffered(item));
    Do(item);
    EXPECT_NE(person.ChainAt(left)->IsOn(), wasOn);

    SetValue("rShldr", kRotateXId, 30);
    const float before = Value("lShldr", kRotateXId);
    questions = 0;
    Do(cmdSwapArms);
    EXPECT_EQ(questions, 1) << "the user is told";
    EXPECT_EQ(Value("lShldr", kRotateXId), before);
}

TEST_F(DocumentCommands, WristsStayWholeWhenInverseKinematicsTakesAndLeavesTheHands) {
    const Restoring limits(gUseLimits, true);
    ApplyLibraryEntry(*document, {LibraryKind::Pose, "Everyday", "Hands on Hips"});
    const auto arms = [&] { return SkinOf({"lForeArm", "lHand", "rForeArm", "rHand"}); };
    const std::vector<Vector3> before = arms();
    figure& person = *document->currentFigure;
    for (size_t i = 0; i < person.chains.size(); ++i)
        if (!person.chains[i]->IsOn()) person.BakeChainRange(int(i), -1, -1);
    EXPECT_LT(Farthest(arms(), before), 0.002f);
    for (size_t i = 0; i < person.chains.size(); ++i) person.BakeChainRange(int(i), -1, -1);
    EXPECT_LT(Farthest(arms(), before), 0.002f);
}

TEST_F(DocumentCommands, AFootOnASmallPropKeepsItsSize) {
    actor* const step = document->AddBuiltinProp(cmdCreateBox);
    for (const int id : {kScaleXId, kScaleYId, kScaleZId}) step->SetForGood(id, 0.4f);
    document->UpdateActor(step);
    const auto leg = [&] { return SkinOf({"lShin", "lFoot"}); };
    const std::vector<Vector3> before = leg();
    document->ChangeParent(*Part("lFoot"), step, false);
    EXPECT_LT(Farthest(leg(), before), 0.001f) << "the ankle";
    Do(cmdRestoreFigure);
    EXPECT_LT(Length(MatrixGetScale(Part("lFoot")->displayMatrix) - Vector3{1, 1, 1}), 1e-3f);
    Do(cmdUndo);
    figure& person = *document->currentFigure;
    const auto chain = std::ranges::find_if(person.chains, [&](auto& each) { return each->Goal() == Part("lFoot"); });
    for (const char* state : {"off", "on"}) {
        person.BakeChainRange(int(chain - person.chains.begin()), -1, -1);
        EXPECT_LT(Farthest(leg(), before), 0.002f) << state;
    }
}

TEST_F(DocumentCommands, AHandOnSomebodysShoulderKeepsItsSizeWhenThatOneShrinks) {
    figure* const person = document->currentFigure;
    actor* const hand = Part("lHand");
    person->BakeChainFromOff(hand->goalOfChain, false);
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    ASSERT_NE(document->currentFigure, person);
    document->ChangeParent(*hand, document->currentFigure->PartNamed("chest"), false);
    Do(cmdHeight5);
    document->UpdateAndSolve();
    EXPECT_NEAR(hand->FindChannelById(kScaleXId)->GetValue() * SizeOfHolder(*hand).x, 1, 1e-3f);
}

TEST_F(DocumentCommands, WhoSitsOnSomebodysShouldersKeepsSizeAndSeat) {
    figure& rider = *document->currentFigure;
    SetValue("BODY", kTranslateYId, 0.45f);
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    document->ChangeParent(*rider.root, document->currentFigure->PartNamed("chest"), false);
    const auto hip = [&] {
        document->UpdateAndSolve();
        return rider.PartNamed("hip")->displayMatrix;
    };
    const Matrix4 before = hip();
    Do(cmdHeight5);
    EXPECT_LT(Length(MatrixGetScale(hip()) - MatrixGetScale(before)), 0.002f);
    EXPECT_LT(hip().Translation().y, before.Translation().y - 0.2f);
    Do(cmdHeight8);
    EXPECT_LT(Length(hip().Translation() - before.Translation()), 0.002f);
}

TEST_F(DocumentCommands, AHandOnWhatTheOtherOneHoldsStaysAsLargeAsThat) {
    figure& person = *document->currentFigure;
    for (size_t i = 0; i < person.chains.size(); ++i)
        if (!person.chains[i]->IsOn()) person.BakeChainRange(int(i), -1, -1);
    actor* const bar = document->AddBuiltinProp(cmdCreateBox);
    bar->SetForGood(kScaleId, 0.3f);
    document->ChangeParent(*bar, Part("rHand"), false);
    document->ChangeParent(*Part("lHand"), bar, false);
    for (const int32_t height : {cmdHeight5, cmdHeight8}) {
        Do(height);
        document->UpdateAndSolve();
        const Vector3 left = MatrixGetScale(Part("lHand")->displayMatrix);
        EXPECT_LT(Length(left - MatrixGetScale(Part("rHand")->displayMatrix)), 0.002f) << height;
    }
}

TEST_F(DocumentCommands, AHandThatHangsOnSomethingChangesSidesLikeTheOther) {
    figure& person = *document->currentFigure;
    for (size_t i = 0; i < person.chains.size(); ++i)
        if (!person.chains[i]->IsOn()) person.BakeChainRange(int(i), -1, -1);
    actor* const holder = document->AddBuiltinProp(cmdCreateBall);
    holder->FindChannelById(kRotateYId)->SetValue(70);
    holder->FindChannelById(kTranslateXId)->SetValue(0.2f);
    document->UpdateAndSolve();
    document->ChangeParent(*Part("rHand"), holder, false);
    SetValue("lHand", kTranslateYId, -0.1f);
    document->UpdateAndSolve();
    const auto jointOf = [&](const char* part) {
        return MatrixTransformPoint(Part(part)->origin, Part(part)->displayMatrix);
    };
    const Vector3 left = jointOf("lHand"), right = jointOf("rHand");
    Do(cmdSwapArms);
    document->UpdateAndSolve();
    EXPECT_EQ(Part("rHand")->parent, holder);
    EXPECT_LT(Length(jointOf("rHand") - Vector3{-left.x, left.y, left.z}), 0.002f);
    EXPECT_LT(Length(jointOf("lHand") - Vector3{-right.x, right.y, right.z}), 0.002f);
    Do(cmdUndo);
    document->UpdateAndSolve();
    EXPECT_LT(Length(jointOf("rHand") - right), 0.002f);

    Part("rHand")->SetLocked(true);
    Do(cmdRightArmToLeft);
    document->UpdateAndSolve();
    EXPECT_LT(Length(jointOf("rHand") - right), 0.002f);
    EXPECT_LT(Length(jointOf("lHand") - Vector3{-right.x, right.y, right.z}), 0.002f);
}

TEST_F(DocumentCommands, AHandOnTheKneeChangesSidesWithTheLegs) {
    figure& person = *document->currentFigure;
    EXPECT_TRUE(person.ReadPoseFile("Sitting", "Seated and Kneeling", {.bakeIK = true}));
    for (size_t i = 0; i < person.chains.size(); ++i)
        if (!person.chains[i]->IsOn()) person.BakeChainRange(int(i), -1, -1);
    SetValue("lFoot", kTranslateYId, Value("lFoot", kTranslateYId) + 0.1f);
    SetValue("lHand", kTranslateYId, Value("lHand", kTranslateYId) + 0.05f);
    document->UpdateAndSolve();
    document->ChangeParent(*Part("lHand"), Part("lThigh"), false);
    const auto joints = [&] {
        document->UpdateAndSolve();
        std::vector<Vector3> places;
        for (const char* part : {"lHand", "lShin", "rHand", "rShin"})
            places.push_back(MatrixTransformPoint(Part(part)->origin, Part(part)->displayMatrix));
        return places;
    };
    const std::vector<Vector3> before = joints();
    Do(cmdSwapSides);
    const std::vector<Vector3> after = joints();
    for (size_t i = 0; i < 4; ++i) {
        const Vector3& other = before[(i + 2) % 4];
        EXPECT_LT(Length(after[i] - Vector3{-other.x, other.y, other.z}), 0.003f) << i;
    }
    EXPECT_EQ(Part("lHand")->parent, Part("lThigh"));
    Do(cmdRestoreFigure);
    const std::vector<Vector3> atRest = joints();
    EXPECT_LT(Length(atRest[0] - Vector3{-atRest[2].x, atRest[2].y, atRest[2].z}), 0.003f) << "on its arm";
}

TEST_F(DocumentCommands, PosesComeFromTheLibraryByTheirNames) {
    EXPECT_TRUE(document->currentFigure->ReadPoseFile("Waving", "Everyday"));
    EXPECT_GT(std::abs(Value("rForeArm", kRotateYId)), 60);
}

TEST_F(DocumentCommands, FiguresAreHiddenShownAndDeleted) {
    const figure* first = document->currentFigure;
    EXPECT_FALSE(IsOffered(cmdHideFigure)) << "the only one stays";
    Do(1120);
    EXPECT_EQ(questions, 0);
    ASSERT_EQ(document->figures.GetCount(), 2);
    const figure* second = document->currentFigure;
    EXPECT_NE(second, first);

    // Whoever works on a foot goes on with that of the other figure, also after a look at a camera.
    CPopupMenu& people = *document->figurePopup->Menu();
    const auto choose = [&](int16_t person) {
        people.SelectItem(person);
        document->ProviderChanged(document->figurePopup, kPopupChosen, nullptr);
    };
    document->SelectActor(second->PartNamed("rFoot"));
    document->SelectActor(document->mainCamera);
    choose(1);
    EXPECT_EQ(gCurrentActor, first->PartNamed("rFoot"));
    choose(2);
    EXPECT_EQ(gCurrentActor, second->PartNamed("rFoot"));
    int16_t mark = 0;
    GetItemMark(people.MenuHandle(), 2, &mark);
    EXPECT_NE(mark, kNoMark) << "the menu shows who is chosen";
    EXPECT_TRUE(IsOffered(cmdHideFigure));
    Do(cmdHideFigure);
    EXPECT_FALSE(second->displayOn);
    EXPECT_EQ(document->currentFigure, first);
    EXPECT_EQ(gCurrentActor, first->PartNamed("rFoot"));
    EXPECT_FALSE(IsOffered(cmdHideFigure));
    EXPECT_TRUE(IsOffered(cmdShowFigures));
    Do(cmdShowFigures);
    EXPECT_TRUE(second->displayOn);

    answer = 2;
    Do(cmdDeleteFigure);
    EXPECT_EQ(document->figures.GetCount(), 2) << "the user said no";
    answer = 1;
    document->SelectActor(first->PartNamed("lHand"));
    Do(cmdDeleteFigure);
    EXPECT_EQ(document->currentFigure, second);
    EXPECT_EQ(gCurrentActor, second->PartNamed("lHand"));
    Do(cmdDeleteFigure);
    EXPECT_EQ(document->figures.GetCount(), 0);
    for (int32_t command :
         std::initializer_list<int32_t>{cmdHideFigure, cmdDeleteFigure, cmdLeftToRight, 1152, cmdLockFigure, 1430}) {
        EXPECT_FALSE(IsOffered(command)) << command;
        Do(command);
    }
}

TEST_F(DocumentCommands, SymmetryTakesTheLimitsAlongWhileAltIsHeld) {
    CChannel *left = Part("lForeArm")->FindChannelById(kRotateYId),
             *right = Part("rForeArm")->FindChannelById(kRotateYId);
    left->SetMin(-120), left->SetMax(35);
    const float before = right->min;
    Do(cmdLeftToRight);
    EXPECT_EQ(right->min, before);
    host::HostScript("hold alt");
    Do(cmdLeftToRight);
    EXPECT_EQ(right->min, -35);
    EXPECT_EQ(right->max, 120);
    host::HostScript("release alt");
    EXPECT_FALSE(VLIsAltDown());
}

TEST_F(DocumentCommands, ObjectsComeAndGo) {
    const struct {
        int32_t command;
        ObjectTypeCode kind;
    } cases[] = {{cmdCreateMagnet, kMagnetPropType},
                 {cmdCreateWave, kWavePropType},
                 {cmdCreateSpotLight, kLightType},
                 {cmdCreateCurve, kAnyCurveProp}};
    for (const auto& [command, kind] : cases) {
        document->SelectActor(Part("chest"));
        const int before = document->CountAllActors();
        EXPECT_TRUE(IsOffered(command)) << command;
        Do(command);
        ASSERT_TRUE(gCurrentActor->IsKindOf(kind)) << command;
        EXPECT_TRUE(IsOffered(cmdDeleteObject)) << command;
        Do(cmdDeleteObject);
        EXPECT_EQ(document->CountAllActors(), before) << command;
        EXPECT_EQ(gCurrentActor->IsKindOf(kCameraType), kind == kLightType);
    }
    EXPECT_FALSE(IsOffered(cmdDeleteObject)) << "a body part";

    const actor* box = AddBox();
    SetValue("hip", kTranslateYId, 0.5f);
    EXPECT_TRUE(IsOffered(cmdShowOrigin));
    Do(cmdShowOrigin);
    EXPECT_TRUE(box->showOrigin && IsChecked(cmdShowOrigin));
    Do(cmdLockActor);
    EXPECT_TRUE(box->IsLocked() && IsChecked(cmdLockActor));
    document->SelectActor(document->mainCamera);
    EXPECT_FALSE(IsOffered(cmdDeleteObject)) << "the view needs one";
    EXPECT_FALSE(IsOffered(cmdCreateMagnet));
}

TEST_F(DocumentCommands, APropTakesThePlaceOfABodyPart) {
    document->SelectActor(Part("lHand"));
    Do(cmdCreateBall);
    actor* ball = gCurrentActor;
    ASSERT_TRUE(ball->IsKindOf(kAnyProp));
    ball->SetForGood(kTranslateXId, 0.3f);
    document->UpdateActor(ball);
    GeomMesh* const wide = CopyGeomMesh(ball->geometry);
    for (Vector3& vertex : wide->Vertices()) vertex = vertex * 2 + Vector3{0.1f, 0, 0};
    const Vector3 place = MatrixTransformPoint(wide->verts[0], ball->displayMatrix);
    ball->AddMorphTarget(wide, "wide");
    DisposeGeomMesh(wide);
    ball->SetForGood(kTargetGeomId, 1);

    actor* hand = Part("lHand");
    document->SelectActor(hand);
    EXPECT_TRUE(IsOffered(cmdReplacePart));
    ASSERT_TRUE(document->ReplacePartWith(*ball));
    EXPECT_EQ(hand->geometry->numbVerts, ball->geometry->numbVerts);
    EXPECT_NE(hand->geometry, ball->geometry);
    const Vector3 now = MatrixTransformPoint(hand->geometry->verts[0], hand->displayMatrix);
    EXPECT_LT(Length(now - place), 1e-4f);
    Do(cmdEvaluateRedraw);
    Do(cmdCreateCurve);
    EXPECT_FALSE(IsOffered(cmdReplacePart)) << "its points would make its old shape again";
    const actor* curve = gCurrentActor;
    document->SelectActor(document->FindActor("LIGHT1"));
    EXPECT_FALSE(IsOffered(cmdReplacePart));
    document->SelectActor(hand);
    EXPECT_TRUE(IsReplacement(ball));
    EXPECT_FALSE(IsReplacement(curve)) << "nobody would see the hand";
}

TEST_F(DocumentCommands, WhoTakesAPropIsTheFigureAtWork) {
    actor* box = AddBox();
    figure* const giver = document->currentFigure;
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    figure* const taker = document->currentFigure;
    document->SelectActor(box);
    document->ChangeParent(*box, giver->PartNamed("rHand"), false);
    EXPECT_EQ(document->currentFigure, giver);
    document->ChangeParent(*box, taker->PartNamed("rHand"), false);
    EXPECT_EQ(document->currentFigure, taker);
    Do(cmdUndo);
    EXPECT_EQ(document->currentFigure, giver);
}

// A cart that is flat and long neither squashes who rides on it nor lets them float.
TEST_F(DocumentCommands, WhoRidesOnAScaledPropKeepsTheProportionsOfEachHeight) {
    const auto sizes = [this](int32_t height) {
        Do(height);
        return MatrixGetScale(document->currentFigure->root->GetWorldMatrix());
    };
    const Vector3 grownUp = MatrixGetScale(document->currentFigure->root->GetWorldMatrix());
    const Vector3 onGround = sizes(cmdHeight4);
    Do(cmdUndo);
    actor* cart = document->AddBuiltinProp(cmdCreateBox);
    ASSERT_TRUE(cart);
    cart->FindChannelById(kScaleYId)->SetValue(0.2f);
    cart->FindChannelById(kScaleXId)->SetValue(1.5f);
    document->UpdateAndSolve();
    figure& rider = *document->currentFigure;
    document->ChangeParent(*rider.root, cart, false);
    const float ground = rider.LowestPoint();
    EXPECT_LT(Length(sizes(cmdRestoreFigure) - grownUp), 1e-4f);
    EXPECT_NEAR(rider.LowestPoint(), ground, 1e-3f);
    EXPECT_LT(Length(sizes(cmdHeight4) - onGround), 1e-4f);
    EXPECT_NEAR(rider.LowestPoint(), ground, 1e-3f);
    document->ChangeParent(*rider.root, nullptr, false);
    EXPECT_LT(Length(sizes(cmdRestoreFigure) - onGround), 1e-4f);
    EXPECT_NEAR(rider.LowestPoint(), ground, 1e-3f);
}

TEST_F(DocumentCommands, NothingChangesBehindADialog) {
    actor* box = AddBox();
    const int before = document->CountAllActors();
    host::HostScript("wait\nkey delete\nkey ctrl+d\nkey escape\n");
    Do(cmdChangeParent);
    EXPECT_EQ(host::HostScriptFailure(), "");
    EXPECT_EQ(document->CountAllActors(), before);
    EXPECT_EQ(gCurrentActor, box);
    EXPECT_EQ(box->parent, document->rootActor);
}

TEST_F(DocumentCommands, TimeRunsRoundAndPlayingLocksTheMenus) {
    CAnimController& time = *document->animController;
    const struct {
        int32_t command;
        float after;
    } steps[] = {{cmdStepBackward, 9}, {cmdStepForward, 0},   {cmdStepForward, 1},
                 {cmdToLastFrame, 9},  {cmdDropLastFrame, 8}, {cmdToFirstFrame, 0}};
    time.SetFrameCount(10, false, false);
    for (const auto& [command, after] : steps) {
        Do(command);
        EXPECT_EQ(time.CurrentFrame(), after) << command;
    }
    EXPECT_EQ(time.FrameCount(), 9);

    const Restoring playing(time.playing, true);
    for (int32_t command : std::initializer_list<int32_t>{cmdNew, cmdOpen, cmdSaveAs, cmdRender, cmdDeleteFigure,
                                                          cmdRestoreAll, cmdLockActor})
        EXPECT_FALSE(IsOffered(command)) << command;
    for (int32_t command : {cmdWireframe, cmdFrontCamera, cmdHeadGuides}) EXPECT_TRUE(IsOffered(command)) << command;
}

TEST_F(DocumentCommands, FeetStayOnTheGroundUntilTheirChainsAreSwitchedOff) {
    const auto ankle = [this] { return MatrixTransformPoint(Part("lFoot")->origin, Part("lFoot")->displayMatrix); };
    const auto lowerHip = [this](float height) {
        SetValue("hip", kTranslateYId, height);
        Do(cmdEvaluateRedraw);
    };
    const Vector3 standing = ankle();
    lowerHip(-0.05f);
    EXPECT_LT(Length(ankle() - standing), 1e-3f);
    const actor* shin = Part("lShin");
    EXPECT_LT(Length(MatrixTransformPoint(shin->endPoint, shin->displayMatrix) - standing), 0.0035f)
        << "the leg bends, to within what a chain allows";
    lowerHip(0);

    // Poses from the library turn thighs and shins all the same.
    figure* body = document->currentFigure;
    const auto kneel = [&] {
        body->ReadPoseFile("Kneeling", "Seated and Kneeling", {.bakeIK = true});
        Do(cmdEvaluateRedraw);
        return ankle();
    };
    const Vector3 withChains = kneel();
    EXPECT_GT(Length(withChains - standing), 0.05f);
    for (const auto& chain : body->chains)
        if (chain->IsOn()) Do(MenuItemCommand(kChainMenu, int16_t(&chain - body->chains.data() + 1)));
    EXPECT_LT(Length(kneel() - withChains), 2e-3f);
    lowerHip(0.1f);
    EXPECT_GT(Length(ankle() - withChains), 0.05f);
}

}  // namespace
