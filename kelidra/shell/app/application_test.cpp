// The program with scenes that use what the shipped one does not.
#include "kelidra/shell/app/application.h"

#include "kelidra/engine/device/device_settings.h"
#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/images/planar_image.h"
#include "platform/clock.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra {
namespace {

struct Application : testing::Test {
    Application() {
        setenv("TAVEX_SETTINGS", folder.Host().c_str(), 1);
        host::SetCurrentDirectoryA(folder.Windows().c_str());
        for (const auto& [name, blue] :
             {std::pair{"start.tga", 1}, {"sprite.tga", 2}, {"end.tga", 3}, {"sky.tga", 255}}) {
            CImage picture;
            picture.Create(8, 8, true, 0, 0, static_cast<uint8_t>(blue), 255);
            picture.SaveTga(name);
        }
        folder.Write(
            "Mibu.scn",
            "[TYPE]\r\nSCENE\r\n[Directory]\r\nSaves\r\n..\\outside\r\n[StartScreen]\r\nBackground,start.tga\r\n"
            "Sprite,sprite.tga\r\nCoord,20,30\r\nFps,5000\r\n[EndScreen]\r\nend.tga\r\n[Sky]\r\nsky\r\n");
    }
    ~Application() override {
        application.ExitInstance();
        host::SetCurrentDirectoryA(before.c_str());
    }

    void Frame() {
        for (host::MSG message; host::PeekMessage(&message, nullptr, 0, 0, host::PM_REMOVE);)
            host::DispatchMessage(&message);
        application.OnIdle();
    }

    std::string before = host::CurrentDirectory();
    host::TemporaryFolder folder;
    CaughtMessages messages;
    CEditorApp application;
    CWorld& world = application.world;
};

TEST_F(Application, OnTheFullScreenShowsItsScreensAndGivesUpTheDeviceWhileInactive) {
    world.fullScreen = true;
    ASSERT_TRUE(application.InitInstance());
    EXPECT_TRUE(std::filesystem::exists(folder.Host("Saves")));
    EXPECT_FALSE(std::filesystem::exists(folder.Host("../outside")));
    EXPECT_EQ(host::HostScreen().At(320, 240), 1u);
    EXPECT_EQ(host::HostScreen().At(20, 30), 2u);
    Frame();
    EXPECT_EQ(host::HostScreen().At(639, 479), 0xFFu);

    host::SendMessage(world.MainWindow(), host::WM_ACTIVATE, host::WA_INACTIVE, 0);
    EXPECT_FALSE(application.OnIdle());
    EXPECT_FALSE(world.View()->ready);
    EXPECT_TRUE(host::IsIconic(world.MainWindow()));
    host::SendMessage(world.MainWindow(), host::WM_ACTIVATE, host::WA_ACTIVE, 0);
    Frame();
    EXPECT_EQ(host::HostScreen().At(639, 479), 0xFFu);

    const uint32_t start = host::GetTickCount();
    world.Teardown();
    EXPECT_EQ(host::HostScreen().At(320, 240), 3u);
    EXPECT_GE(host::GetTickCount() - start, 10'000u);
    CDeviceSettings settings;
    settings.Read();
    EXPECT_EQ(settings.deviceName, "Software");
}

TEST_F(Application, KeepsItsSceneWhenAFileCannotBeRead) {
    ASSERT_TRUE(application.InitInstance());
    EXPECT_FALSE(world.LoadGadgets("gone.scn"));
    EXPECT_FALSE(world.LoadAvatar("gone.mib"));
    EXPECT_FALSE(world.SaveAvatar("nobody.mib"));
    EXPECT_THAT(messages.texts, testing::IsSupersetOf({"gone.scn\nPARSER OPEN FAILED\n",
                                                       "gone.mib\nPARSER OPEN FAILED\n", "MiBu is not there\n"}));
    Frame();
    EXPECT_EQ(host::HostScreen().At(512, 384), 0xFFu);
}

}  // namespace

}  // namespace kelidra
