#include "tavex/scene/universe/scene_state.h"

#include <functional>

#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

struct SceneStateTest : testing::Test {
    SceneStateTest() {
        bend->Setup(hand->parent, "bend", 1, kJointYId, hand, 0, nullptr, &hand->origin, 10, 20, 30, 40, 0, 0);
        hand->AddChannel(bend, true);
        GeomMaterial skin;
        hand->AddMaterial(&skin);
    }

    SmallFigure person;
    CUniverse& scene = person.scene;
    actor* const hand = person.Part("lHand");
    CChannel* const dial = hand->FindChannelById(kRotateXId);
    CJointChannel* const bend = NewObject<CJointChannel>(kJointChannel, &scene);
    light* const lamp = static_cast<light*>(person.NewActor("LIGHT1", person.root, kLightType));
};

TEST_F(SceneStateTest, ChangesGoBackAndForth) {
    const struct {
        const char* what;
        std::function<void()> change;
        std::function<double()> value;
    } cases[] = {
        {"a key", [&] { dial->SetValueAtFrame(7, 9); }, [&] { return dial->ValueAtFrame(9); }},
        {"the value that a dial restores", [&] { dial->SetStoredValue(3); }, [&] { return dial->initValue; }},
        {"a limit", [&] { dial->SetMax(5); }, [&] { return dial->max; }},
        {"static channels", [&] { hand->SetStatic(true); }, [&] { return dial->track->IsStatic(); }},
        {"a joint", [&] { bend->SetAngles(1, 2, 3, 4); }, [&] { return bend->GetAngles()[1]; }},
        {"the end of a part",
         [&] {
             hand->SetEndPoint({1, 2, 3});
         },
         [&] { return hand->endPoint.y; }},
        {"where a drag ends", [&] { hand->dynamicsLock = true; }, [&] { return hand->dynamicsLock; }},
        {"a material", [&] { hand->materials->KdColor[1] = 0.5f; }, [&] { return hand->materials->KdColor[1]; }},
        {"a lamp that is off", [&] { lamp->SetLightOn(false); }, [&] { return lamp->IsLightOn(); }},
        {"the kind of a light", [&] { lamp->SetLightType(kSpotLight); }, [&] { return lamp->lightType; }},
        {"a height", [&] { person.body->ApplyCanonType(1152); }, [&] { return person.body->canonType; }},
        {"the length of the animation", [&] { scene.animController->SetFrameCount(9, false, false); },
         [&] { return scene.animController->FrameCount(); }},
        {"a new light", [&] { person.NewActor("LIGHT2", person.root, kLightType); },
         [&] {
             return scene.lights.GetCount() + 10 * scene.actors.GetCount() + 100 * person.root->children.GetCount();
         }},
    };
    for (const auto& [what, change, value] : cases) {
        const double before = value();
        SceneState state(scene);
        change();
        const double after = value();
        EXPECT_NE(after, before) << what;
        const auto difference = state.WhatHasChanged();
        ASSERT_TRUE(difference) << what;
        difference->Exchange();
        EXPECT_EQ(value(), before) << what << ", undone";
        difference->Exchange();
        EXPECT_EQ(value(), after) << what << ", made again";
        difference->Exchange();
    }
}

TEST_F(SceneStateTest, OnlyWhatHasChangedGoesBack) {
    EXPECT_FALSE(SceneState(scene).WhatHasChanged());
    SceneState state(scene);
    dial->SetValue(1e-7f);                                     // as a solver leaves it
    person.root->children.GetFirst()->SetParent(person.root);  // to the end of the list
    EXPECT_FALSE(state.WhatHasChanged());
    EXPECT_EQ(dial->GetValue(), 0);

    SceneState second(scene);
    dial->SetValue(7);
    const auto difference = second.WhatHasChanged();
    person.Turn("head", 0, 5);
    difference->Exchange();
    EXPECT_EQ(dial->GetValue(), 0);
    EXPECT_EQ(person.Part("head")->FindChannelById(kRotateXId)->GetValue(), 5);
    delete hand;
    difference->Exchange();
}

}  // namespace
