// What clicks in the view find, on the standard figure.
#include "macshim/toolboxui/toolboxui.h"
#include "platform/ui.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/editors/group_editor.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/dialog_commands.h"

namespace {

struct DocumentPicking : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        if (document) Do(cmdEvaluateRedraw);
    }
    Point MiddleOf(std::string_view part) const {
        return {int16_t(Part(part)->screenCentre.y), int16_t(Part(part)->screenCentre.x)};
    }
    Point ShadowOf(std::string_view name) const {
        const actor* part = Part(name);
        Vector3 below = MatrixTransformPoint(part->geometryCentre, part->displayMatrix);
        below.y = 0;
        const Vector3 pixel = MatrixTransformPoint(below, gViewMatrix);
        return {int16_t(pixel.y), int16_t(pixel.x)};
    }
    // Makes a group of the part's first polygon, to pick others into it.
    void StartGroupOf(actor* part) {
        GeomAddElementToGroup(part->geometry, "mine", 0);
        document->SelectActor(part);
        strcpy(document->group.name, "mine");
        document->BeginGroupPick();
    }
    std::string PickedAt(Point point) {
        actor* found = nullptr;
        return document->PickActor(point, &found, false) ? std::string(found->displayName) : "nothing";
    }
};

TEST_F(DocumentPicking, FindsWhatIsSeenUnderThePointer) {
    for (const char* part : {"head", "chest", "abdomen", "lForeArm", "rShin"})
        EXPECT_EQ(PickedAt(MiddleOf(part)), Part(part)->displayName);

    // A near miss still counts, the background doesn't.
    int16_t top = 30000;
    for (const actor* part : document->currentFigure->actors)
        if (part->geometry) top = std::min(top, int16_t(part->screenBox[2]));
    const int16_t h = MiddleOf("head").h;
    EXPECT_NE(PickedAt({int16_t(top - 10), h}), "nothing");
    EXPECT_EQ(PickedAt({int16_t(top - 15), h}), "nothing");
    EXPECT_EQ(PickedAt({int16_t(document->mainView->Height() - 10), 40}), "Ground");

    // A shadow is part of the floor.
    EXPECT_EQ(PickedAt(ShadowOf("lForeArm")), "Ground");
    Do(cmdGroundDisplay);
    EXPECT_EQ(PickedAt(ShadowOf("lForeArm")), "nothing") << "while it is hidden";
    Do(cmdGroundDisplay);
    Do(cmdFaceCamera);
    EXPECT_EQ(PickedAt({100, 40}), "nothing") << "beside the head no floor is seen";
}

TEST_F(DocumentPicking, TakesTheHandForItsFingersWhenTheyAreLocked) {
    const Point finger = MiddleOf("lMid2");
    EXPECT_NE(PickedAt(finger), "Left Hand");
    document->handLockOn = true;
    EXPECT_EQ(PickedAt(finger), "Left Hand");
}

TEST_F(DocumentPicking, HairTakesTheHeadAlong) {
    const Point above = {int16_t(MiddleOf("hair").v - 20), MiddleOf("hair").h};
    ASSERT_EQ(PickedAt(above), "Hair");
    document->mainView->DoClick(above, 0, 0);
    EXPECT_EQ(gCurrentActor, Part("head")) << "and it stays chosen";
}

TEST_F(DocumentPicking, PutsPolygonsIntoTheGroupAndTakesThemOut) {
    actor* chest = Part("chest");
    StartGroupOf(chest);
    ASSERT_EQ(document->group.owner, chest);
    const auto count = [&] {
        int members = 0;
        for (int i = 0; i < chest->geometry->numbElems; ++i)
            members += (chest->geometry->Groups(i)[document->group.word] & document->group.bit) != 0;
        return members;
    };
    EventRecord click;
    EXPECT_EQ(count(), 1);
    EXPECT_TRUE(document->GroupPickRect(click, MiddleOf("chest")));
    EXPECT_GT(count(), 1);
    document->dirty = false;
    EXPECT_TRUE(document->GroupPickRect(click, MiddleOf("chest")));
    EXPECT_FALSE(document->dirty) << "they are in it already";
    click.modifiers = controlKey;
    EXPECT_TRUE(document->GroupPickRect(click, MiddleOf("chest")));
    EXPECT_EQ(count(), 1);
    EXPECT_FALSE(document->GroupPickRect(click, {-5, 10})) << "outside the view";

    // A click beside the part chooses what is seen there, not what it hides.
    Do(cmdCreateBox);
    actor* box = gCurrentActor;
    box->FindChannelById(kTranslateZId)->SetValue(0.3f);
    Do(cmdEvaluateRedraw);
    document->SelectActor(chest);
    document->BeginGroupPick();
    const Point onBox = {int16_t(box->screenCentre.y), int16_t(box->screenCentre.x)};
    EXPECT_TRUE(document->GroupPickRect({}, onBox));
    EXPECT_EQ(gCurrentActor, box);
    document->SelectActor(chest);
    document->BeginGroupPick();

    document->DoCommand(cmdProjectTexture);
    EXPECT_EQ(chest->geometrySourceKind, kGeomCustom) << "its texture coordinates are those of the view now";
    document->EndGroupPick(false);
    EXPECT_FALSE(document->group.picked);
}

TEST_F(DocumentPicking, PropsMadeOfGroupsLeaveThePartItsLibraryMesh) {
    actor* const chest = Part("chest");
    StartGroupOf(chest);
    document->EndGroupPick(false);
    Do(cmdGroupEditor);
    const int source = chest->geometrySourceKind, count = document->CountAllActors();
    const Vector3 vertex = chest->geometry->verts[0];
    gGroupEditor->DoCommand(cmdPropPerGroup);
    EXPECT_GT(document->CountAllActors(), count);
    EXPECT_EQ(chest->geometrySourceKind, source);
    EXPECT_EQ(chest->geometry->verts[0], vertex);
    Do(cmdGroupEditor);
}

TEST_F(DocumentPicking, TakesNoPolygonByItsShadow) {
    StartGroupOf(Part("lForeArm"));
    EXPECT_TRUE(document->GroupPickRect({}, ShadowOf("lForeArm")));
    EXPECT_TRUE(gCurrentActor->HasBaseName("GROUND"));
}

// The picture follows the colour dialog; Escape gives the old colour back.
TEST_F(DocumentPicking, ColoursWhatIsUnderThePointer) {
    MaterialRecord* skin = Part("head")->MaterialList();
    while (skin && std::string_view(skin->name).find("kin") == std::string_view::npos) skin = skin->next;
    ASSERT_TRUE(skin);
    const float before = skin->KdColor[1];
    gModes->SetTool(kColourTool, true);
    Point chest = MiddleOf("chest");
    document->mainView->Prepare();
    LocalToGlobal(&chest);
    const std::string toGreen =
        "click " + std::to_string(chest.h) + " " + std::to_string(chest.v) + "\nwait\nkey tab\ntext \"0\"\n";
    const auto colour = [&](const std::string& end) {
        host::HostScript((toGreen + end).c_str());
        while (!host::HostScriptDone()) gTavex->ProcessOneEvent();
        EXPECT_EQ(host::HostScriptFailure(), "");
    };
    colour("key escape");
    EXPECT_EQ(skin->KdColor[1], before);
    colour("shot build/pictures/colour_tool.png\nkey return");
    EXPECT_EQ(skin->KdColor[1], 0);
    Do(cmdUndo);
    EXPECT_EQ(skin->KdColor[1], before);
}

}  // namespace
