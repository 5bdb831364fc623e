#include "kelidra/shell/app/start_screen.h"

#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/outside/framework/framework.h"
#include "platform/clock.h"

namespace kelidra {
namespace {

constexpr size_t kMostSprites = 16;
constexpr uint32_t kEndScreenTime = 10'000, kPollTime = 16;

}  // namespace

StartScreen::StartScreen(CView3D& view, CDPFile& sceneFile, const std::string& dataFolder) : view(view) {
    LoadStartScreen(sceneFile, dataFolder);
    CDPFile::SetReadCallback([this] { Animate(); });
}

StartScreen::~StartScreen() {
    CDPFile::SetReadCallback({});
    view.FreePicture(background);
    for (const R3DHandle sprite : sprites) view.FreePicture(sprite);
}

void StartScreen::LoadStartScreen(CDPFile& file, const std::string& dataFolder) {
    std::string picture;
    const auto addSprite = [&] {
        if (sprites.size() < kMostSprites) sprites.push_back(view.LoadPicture(dataFolder + file.ReadString()));
    };
    ReadKeyedSection(file, "StartScreen",
                     {TextKey(file, "Background", picture),
                      {"Sprite", addSprite},
                      {"Coord",
                       [&] {
                           place = {file.ReadInt(), file.ReadInt()};
                       }},
                      FloatKey(file, "Fps", framesPerSecond)});
    if (!picture.empty()) {
        background = view.LoadPicture(dataFolder + picture);
        view.ShowPicture(dataFolder + picture);
        ShowWhatIsDrawn();
    }
    lastFrame = host::GetTickCount();
}

void StartScreen::Animate() {
    const uint32_t now = host::GetTickCount();
    if (sprites.empty() || static_cast<float>(now - lastFrame) * framesPerSecond <= 1000) return;
    view.DrawSprite(sprites[nextSprite], place.x, place.y);
    ShowWhatIsDrawn();
    nextSprite = (nextSprite + 1) % sprites.size();
    lastFrame = now;
}

void WaitOutEndScreen(uint32_t shownAt) {
    using namespace host;
    constexpr int kEnders[] = {VK_ESCAPE, VK_SPACE, VK_RETURN, VK_LBUTTON, VK_MBUTTON, VK_RBUTTON};
    while (GetTickCount() - shownAt < kEndScreenTime) {
        CollectInput();
        if (std::ranges::any_of(kEnders, [](int key) { return LastInput().IsDown(key); })) return;
        Sleep(kPollTime);
    }
}

}  // namespace kelidra
