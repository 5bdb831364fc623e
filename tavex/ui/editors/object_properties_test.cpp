// Properties of objects, changed by keys and clicks as a user would.
#include "tavex/ui/editors/object_properties.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/popup_menus.h"

namespace {

struct ObjectProperties : OpenProgram {
    void Answer(actor* object, const char* script) {
        document->SelectActor(object);
        EXPECT_TRUE(IsOffered(cmdProperties));
        host::HostScript(script);
        Do(cmdProperties);
        EXPECT_EQ(host::HostScriptFailure(), "") << object->displayName;
    }
};

TEST_F(ObjectProperties, NameAndChecksAreTaken) {
    actor* hand = Part("lHand");
    const std::string before = hand->displayName;
    Answer(hand, "text \"Glove\"\npress \"Casts a shadow\"\nkey return\n");
    EXPECT_EQ(hand->displayName, "Glove");
    EXPECT_FALSE(hand->HasFlag(kActorCastsShadow));
    EXPECT_TRUE(hand->HasFlag(kActorBend) && !hand->HasFlag(kActorOff));
    Answer(hand, "text \"Claw\"\npress \"Visible\"\nkey escape\n");
    EXPECT_EQ(hand->displayName, "Glove") << "cancelled";
    EXPECT_FALSE(hand->HasFlag(kActorOff));

    light* lamp = document->lights.GetFirst();
    Answer(lamp, "press \"Spot\"\npress \"Light on\"\nkey return\n");
    EXPECT_EQ(lamp->lightType, kSpotLight);
    EXPECT_FALSE(lamp->lightOn);
    Answer(document->mainCamera, "text \"Eye\"\nkey return\n");
    EXPECT_EQ(document->mainCamera->displayName, "Eye");
}

TEST_F(ObjectProperties, NamesOfPartsHaveNoCommandsOfMenus) {
    Answer(Part("lHand"), "text \"a/b;c(d\"\nkey return\n");
    EXPECT_EQ(Part("lHand")->displayName, "a b c d");
}

TEST_F(ObjectProperties, TheKindOfActorDecidesWhateverTheMode) {
    gModes->SetMode(kBodyMode);
    Answer(document->currentFigure->root, "wait window \"Figure Properties\"\nkey escape\n");
    document->SelectActor(document->FindActor("LIGHT2"));
    gCurrentMode = kBodyMode;
    host::HostScript("wait\nexpect window \"Light Properties\"\nkey escape\n");
    Do(cmdProperties);
    EXPECT_EQ(host::HostScriptFailure(), "");
    gModes->SetMode(kActorMode);
}

TEST_F(ObjectProperties, WhatCannotBeChangedIsDimmed) {
    CPropProperties ground(*document->FindActor("GROUND"));
    ground.Init(document);
    for (const int32_t item : {7, 8, 9, 10}) EXPECT_FALSE(ground.Item(item).IsActive()) << item;
    CLightOptions lamp(*document->lights.GetFirst());
    lamp.Init(document);
    EXPECT_FALSE(lamp.Item(lamp.kSetParent).IsActive());
}

TEST_F(ObjectProperties, AZoneIsLimitedToTheCheckedGroups) {
    GeomAddElementToGroup(Part("chest")->geometry, "pocket", 0);
    document->SelectActor(Part("chest"));
    Do(cmdCreateMagnet);
    CZoneProp* zone = nullptr;
    document->ForEachActor([&](actor* each) { zone = zone ? zone : dynamic_cast<CZoneProp*>(each); });
    ASSERT_TRUE(zone);
    for (const bool isLimited : {true, false}) {  // the second choice takes the check away
        CSphereZoneProperties dialog(*zone);
        dialog.Init(document);
        auto& groups = dialog.Item<CPopupPane>(dialog.kGroups);
        auto item = int16_t(PopupPaneFindText(&groups, "pocket"));
        ASSERT_GT(item, 0);
        groups.BroadcastChange(kPopupChosen, &item);
        host::HostScript("wait\nkey return\n");
        dialog.RunModal();
        EXPECT_EQ(zone->hasZoneGroups, isLimited);
        EXPECT_EQ(zone->zoneGroups, std::vector<std::string>(isLimited, "pocket"));
    }
}

// What does not do leaves the dialog open.
TEST_F(ObjectProperties, AMorphTargetComesFromATypedPath) {
    actor* hand = Part("lHand");
    std::string text;
    for (const Vector3& vertex : hand->geometry->Vertices())
        text += "v " + std::to_string(vertex.x) + " " + std::to_string(vertex.y) + " 0\n";
    host::TemporaryFolder folder;
    folder.Write("flat.obj", text + "f 1 2 3\n");
    document->SelectActor(hand);

    const std::string name = "text \"Flat\"\nkey tab\n", refused = "key return\nwait\n",
                      wrong = "text \"" + folder.Host("none.obj") + "\"\nkey return\nwait\n";
    host::HostScript((name + refused + "key return\nwait\n" + wrong + "key escape\n").c_str());
    Do(cmdLoadMorph);
    EXPECT_EQ(host::HostScriptFailure(), "");
    EXPECT_EQ(questions, 1) << "the file that is not there";
    EXPECT_FALSE(hand->FindChannelByDisplayName("Flat"));

    host::HostScript((name + wrong + "key ctrl+a\ntext \"" + folder.Host("flat.obj") + "\"\nkey return\n").c_str());
    Do(cmdLoadMorph);
    EXPECT_EQ(host::HostScriptFailure(), "");
    EXPECT_TRUE(hand->FindChannelByDisplayName("Flat"));
}

}  // namespace
