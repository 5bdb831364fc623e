// Properties of objects, changed by keys and clicks as a user would.
#include "tavex/app/testing/open_program.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"

namespace {

struct ObjectProperties : OpenProgram {
    void Answer(actor* object, const char* script) {
        document->SelectActor(object, false);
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

}  // namespace
