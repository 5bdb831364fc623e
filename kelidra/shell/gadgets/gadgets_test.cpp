#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/shell/widgets/testing/widget_bench.h"

namespace kelidra {
namespace {

struct CountingGadget : CGadget {
    using CGadget::CGadget;
    int Tick() override { return ++ticks; }
    int HandleEvent(EventCode, const void*, void*) override { return ++events, 1; }
    void KeyDown(int, int, int) override { ++keys; }

    int ticks = 0, events = 0, keys = 0;
    std::unique_ptr<CGadget> own;
};

TEST(GadgetManager, GivesATickForEachSixteenMillisecondsBegun) {
    CGadgetManager manager;
    CountingGadget gadget(&manager);
    gadget.Activate();
    const std::pair<uint32_t, int> frames[] = {{0, 1}, {20, 2}, {32, 1}, {1032, 32}, {1041, 2}};
    for (const auto& [now, ticks] : frames) {
        manager.Frame(now);
        EXPECT_EQ(std::exchange(gadget.ticks, 0), ticks) << now;
    }
}

TEST(GadgetManager, RoutesEventsAndKeys) {
    CGadgetManager manager;
    CountingGadget active(&manager, "Explo"), asleep(&manager);
    active.Activate();
    active.wantsKeys = asleep.wantsKeys = true;
    EXPECT_EQ(manager.FindGadget("EXPLO"), &active);
    EXPECT_EQ(manager.Send(&asleep, 1), 0);
    EXPECT_EQ(manager.Broadcast(1), 1);
    EXPECT_EQ(manager.Broadcast(1, nullptr, nullptr, true), 2);

    {
        CountingGadget dialog(&manager);
        manager.PushFocus(&dialog);
        manager.KeyDown('A', 1, 0);
        EXPECT_EQ(dialog.keys, 1);
    }
    manager.KeyDown('A', 1, 0);
    EXPECT_EQ(active.keys, 1);
    EXPECT_EQ(asleep.keys, 0);
}

TEST(GadgetManager, AGadgetEndsBeforeThoseItMadeWhateverTheirSlots) {
    CGadgetManager manager;
    auto gone = std::make_unique<CGadget>(&manager);
    auto* maker = new CountingGadget(&manager);
    gone.reset();
    maker->own = std::make_unique<CGadget>(&manager);
    ASSERT_LT(maker->own->slot, maker->slot);
    while (manager.Count() < CGadgetManager::kSlots) new CGadget(&manager);
    EXPECT_EQ(CGadget(&manager).slot, -1);
    manager.DeleteAll();
    EXPECT_EQ(manager.Count(), 0);
}

struct InAScene : ::testing::Test, WidgetBench {
    CCameraGadget& camera = *pointer->cameraGadget;
};

TEST_F(InAScene, APressIsSeenAFrameLateAndOnlyOnAnObject) {
    tabs->AddPanel("Tab", 1, owner, 1);
    Frames();
    const auto states = [&](host::POINT place) {
        std::string seen;
        Mouse(host::HostInput::Down, place);
        for (int frame = 0; frame < 5; ++frame) {
            if (frame == 4) Mouse(host::HostInput::Up, place);
            Frames(1);
            seen += pointer->Pressed(MouseButton::Left) ? 'p' : pointer->Held(MouseButton::Left) ? 'h' : '-';
        }
        return seen;
    };
    EXPECT_EQ(states({700, 500}), "-----");
    Mouse(host::HostInput::Down, {700, 500});
    Frames();
    Mouse(host::HostInput::Up, {700, 500});  // in the same frame as the next press
    EXPECT_EQ(states({30, 60}), "-phh-");
    EXPECT_NEAR(pointer->pressPoint.x, -30.5f, 0.6f);
    EXPECT_NEAR(pointer->pressPoint.y, -60.5f, 0.6f);
}

TEST_F(InAScene, TheCameraStandsWhereTheSceneFileSays) {
    logFolder.Write("a.scn",
                    "[TYPE]\rSCENE\r[Camera]\rtarget,-20,120,0\rposition,0,0,-599\rangles,0,180,0\rfocale,53.9");
    CDPFile file;
    file.Read(logFolder.Windows("a.scn"));
    camera.ReadSettings(file);
    EXPECT_TRUE(camera.camera->position.IsWithin({-20, 120, 599}, 0.01f));
    EXPECT_EQ(camera.camera->halfFieldOfView, 248);

    for (const int key : {int{host::VK_UP}, host::VK_F1 + 7, int{host::VK_UP}}) {
        gadgets.KeyDown(key, 1, 0);
        gadgets.KeyUp(key, 1, 0);
    }
    Frames(1);
    EXPECT_NEAR(camera.camera->position.y, 122, 0.01f) << "the keys count only after F8";
}

TEST_F(InAScene, FlightsFollowEachOtherAndHurryOnSlowFrames) {
    CountingGadget told(&gadgets);
    const CVector angles = camera.camera->angles;
    camera.target = {};
    camera.QueueMove({.angles = {9, 9, 9}, .target = {30, 0, 0}, .applyTarget = true, .steps = 15, .gadget = &told});
    camera.QueueMove({.target = {30, 100, 0}, .applyTarget = true, .steps = 10, .gadget = &told});
    Frames(14);
    EXPECT_EQ(told.events, 0);
    EXPECT_NEAR(camera.target.x, 28, 0.001f);
    Frames(1);
    EXPECT_EQ(told.events, 1);

    for (int frame = 0; frame < 5; ++frame) gadgets.Frame(now += 160);
    EXPECT_EQ(told.events, 2);
    EXPECT_EQ(camera.target, (CVector{30, 100, 0}));
    EXPECT_EQ(camera.camera->angles, angles);
}

}  // namespace
}  // namespace kelidra
