#include "kelidra/engine/device/render_device.h"

#include "kelidra/engine/device/driver_list.h"
#include "kelidra/engine/device/error_dialogs.h"
#include "kelidra/engine/images/planar_image.h"
#include "kelidra/engine/mesh/textures.h"
#include "platform/modules.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

R3DDeviceRecord Device(int kind, uint32_t caps, std::string_view name = "", uint8_t identifier = 0) {
    R3DDeviceRecord device{.kind = kind, .identity = {.identifier = {identifier}, .caps = caps}};
    name.copy(device.identity.name, name.size());
    return device;
}

TEST(DriverList, ChoosesTheBestDevice) {
    const struct {
        std::vector<R3DDeviceRecord> devices;
        int chosen;
    } cases[] = {
        {{Device(8, 7), Device(6, 0), Device(1, 7)}, 1},
        {{Device(8, 7), Device(3, 0), Device(12, 1)}, 2},
        {{Device(8, 5), Device(8, 3), Device(8, 1), Device(3, 0)}, 0},
        {{Device(8, 3), Device(8, 1)}, 0},
        {{Device(8, 6), Device(4, 0)}, 1},
        {{Device(13, 7), Device(8, 6), Device(8, 6)}, 1},
        {{Device(13, 7)}, -1},
    };
    for (const auto& c : cases) EXPECT_EQ(ChooseR3DDevice(c.devices), c.chosen) << &c - cases;
}

TEST(DriverList, DropsDoublesAndWorseWaysToACard) {
    for (const R3DDeviceRecord& device :
         {Device(8, 6, "card", 1), Device(8, 7, "CARD", 2), Device(8, 7, "again", 2), Device(8, 7, "a Voodoo2", 3),
          Device(8, 7, "a Voodoo", 4), Device(1, 7, "direct", 5)})
        AddR3DDevice(&device, "any");
    std::vector<std::string> names;
    R3DDeviceRecord scratch;
    EXPECT_TRUE(R3DenumDevice(
        &scratch, [&](const R3DDeviceRecord& device) { return !names.emplace_back(device.identity.name).empty(); }));
    EXPECT_THAT(names, ElementsAre("CARD", "a Voodoo", "direct"));
    FreeR3DDeviceList();
}

struct RenderDevice : testing::Test {
    RenderDevice() { host::SetCurrentDirectoryA(folder.Windows().c_str()); }
    ~RenderDevice() override { host::SetCurrentDirectoryA(before.c_str()); }

    std::string before = host::CurrentDirectory();
    host::TemporaryFolder folder;
    CDeviceSettings settings;
    CR3DDevice device;
};

TEST_F(RenderDevice, OpensTheFullScreenShowsPicturesAndIsSetAside) {
    R3DDriver* driver = device.OpenR3DDevice(nullptr, &settings, false, true, "");
    ASSERT_TRUE(driver);
    EXPECT_FALSE(device.windowed);
    EXPECT_EQ(settings.deviceName, "Software");
    EXPECT_EQ(settings.width, 640);
    EXPECT_THAT(folder.Read("R3DLog.txt"),
                testing::AllOf(HasSubstr("AutoSelection choose #0"), HasSubstr("R3D_TEXFILTER_LINEAR")));

    CImage picture;
    picture.Create(40, 20, true, 10, 20, 31, 255);
    picture.SaveTga("picture.tga");
    CTexture texture;
    ASSERT_TRUE(texture.CreateFromFile("picture.tga"));
    device.SetAside();
    device.SetAside();
    EXPECT_FALSE(texture.Lock());
    EXPECT_FALSE(device.GrabScreen("grab.tga"));
    EXPECT_EQ(device.Restore(), driver);
    EXPECT_TRUE(TextureLock(&texture));

    device.ShowPicture("picture.tga");
    EXPECT_TRUE(device.DrawSprite(device.LoadPicture("picture.tga"), -39, -19));
    EXPECT_FALSE(device.DrawSprite(device.LoadPicture("none.tga"), 0, 0));
    ASSERT_TRUE(device.GrabScreen("grab.tga"));
    ASSERT_TRUE(picture.LoadSingle("grab.tga"));
    const auto blue = [&](int x, int y) { return picture.Blue()[y * 640 + x]; };
    EXPECT_THAT((std::array{blue(300, 230), blue(299, 230), blue(339, 249), blue(339, 250), blue(0, 0), blue(1, 0)}),
                ElementsAre(31, 0, 31, 0, 31, 0));
}

TEST_F(RenderDevice, AsksAmongSeveralAndFailsWithADriverThatIsGone) {
    for (const R3DDeviceRecord& listed : {Device(8, 7, "Gone", 1), Device(8, 7, "Here", 2)})
        AddR3DDevice(&listed, listed.identity.name[0] == 'G' ? "gone.dll" : "R3DSoft.dll");
    settings.deviceName = "gone";
    settings.caps = 7;
    EXPECT_FALSE(device.OpenR3DDevice(nullptr, &settings, false, false, ""));
    EXPECT_THAT(folder.Read("R3DLog.txt"), HasSubstr("R3D creation Failed."));

    const auto second = +[](const R3DDeviceRecord*, int, const char*) { return 1; };
    host::PlugModule("dRasterDLL.dll", {{"GetObjClass", 0, reinterpret_cast<void*>(second)}});
    EXPECT_TRUE(device.OpenR3DDevice(nullptr, &settings, true, false, ""));
    EXPECT_EQ(settings.deviceName, "Here");
    host::UnplugModule("dRasterDLL.dll");
}

TEST_F(RenderDevice, TheErrorDialogSpeaksTheLanguageOfTheScene) {
    folder.Write("a.scn",
                 "[TYPE]\r\nSCENE\r\n[D3DErrors]\r\nmsg,Pas de carte, "
                 "rien\r\nButtonTitle,Plus\r\nDetailMsg,no\r\nDetailFile,help.txt\r\n");
    DeviceErrorTexts texts;
    EXPECT_FALSE(texts.LoadTexts("none.scn"));
    ASSERT_TRUE(texts.LoadTexts("a.scn"));
    EXPECT_EQ(texts.message, "Pas de carte");
    EXPECT_EQ(texts.DetailsText(), "File Not Found");

    folder.Write("help.txt", "Achetez une carte");
    host::HostScript(
        "wait dialog \"Pas de carte\"\npress \"Plus\"\nwait dialog \"Achetez\"\npress \"OK\"\npress \"Quit\"");
    ShowDeviceError("a.scn");
    EXPECT_EQ(host::HostScriptFailure(), "");
    EXPECT_TRUE(host::HostScriptDone());
}

}  // namespace

}  // namespace kelidra
