#include "tavex/render/image/image_renderer.h"

#include "macshim/quickdraw/quickdraw.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/image/quickdraw_preview.h"
#include "tavex/render/image/render_pass.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/movie_size.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/universe.h"

CSceneRenderer* gSceneRenderer = nullptr;
int32_t newWinWidth = 640, newWinHeight = 480;
bool newWinHasOwnShape = false;
float newWinDPI = 72;

void BeginRenderSettings() {
    newWinWidth = 640, newWinHeight = 480;
    newWinHasOwnShape = false;
    newWinDPI = 72;
    if (!gSceneRenderer) return;
    const bool castShadows = gSceneRenderer->castShadows;
    *gSceneRenderer = {};
    gSceneRenderer->castShadows = castShadows;
}

bool gRenderIncomplete = false;

namespace {

Rect RectOf(int left, int top, int width, int height) {
    return {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
}

// Puts the image into the current port, band by band as it is made.
class PortReceiver : public ImageReceiver {
  public:
    PortReceiver(int left, int top) : left(left), top(top) {}

    bool Begin(int newWidth, int newHeight) override {
        width = newWidth, height = newHeight;
        if (!buffer.Create(width, height, 32) || !buffer.LockPixelMap()) throw std::bad_alloc();
        return true;
    }

    void StoreRow(int row, std::span<const uint32_t> pixels) override {
        // What covers the pixel counts here, not what shows through.
        const auto fromCoverage = [](uint32_t pixel) { return pixel ^ 0xFF000000; };
        std::transform(pixels.begin(), pixels.end(), buffer.LockPixelMap()->At<uint32_t>(0, row), fromCoverage);
        constexpr int kRowsAtOnce = 24;
        if (row % kRowsAtOnce == 0) Show(row, std::min(row + kRowsAtOnce, height));
    }

    void End(bool) override {}

  private:
    void Show(int first, int end) {
        constexpr int16_t kDither = 64;
        buffer.SetTransferMode(gMakingMovie || gPrinting ? 0 : kDither);
        buffer.CopyToPort(RectOf(0, first, width, end - first), RectOf(left, top + first, width, end - first));
        if (gServices.showDrawingBuffer) gServices.showDrawingBuffer(top + first, top + end);
    }

    CGWorldBuffer buffer;
    const int left, top;
    int width = 0, height = 0;
};

bool HasBackgroundMovie(const CUniverse& scene) {
    return scene.animController && scene.animController->backgroundMovie.shown && gServices.drawBackgroundMovie;
}

// The largest place of a picture in the image that keeps its shape, as in the view. It fills an image of almost the
// same shape: no line of the colour behind remains at its edge.
Rect PlaceOf(const CGWorldBuffer& picture, int width, int height) {
    constexpr float kUnseen = 0.01f;
    const float stretch = float(width) * float(picture.Height()) / (float(height) * float(picture.Width()));
    if (std::abs(stretch - 1) < kUnseen) return RectOf(0, 0, width, height);
    const float scale = std::min(float(width) / float(picture.Width()), float(height) / float(picture.Height()));
    const int shownWidth = int(std::lrint(picture.Width() * scale)),
              shownHeight = int(std::lrint(picture.Height() * scale));
    return RectOf((width - shownWidth) / 2, (height - shownHeight) / 2, shownWidth, shownHeight);
}

// What stands behind the scene instead of a colour: the background picture or movie.
std::unique_ptr<CGWorldBuffer> MakeBackdrop(CUniverse& scene, int width, int height) {
    auto backdrop = std::make_unique<CGWorldBuffer>();
    if (!backdrop->Create(width, height, 32)) return nullptr;

    const Rect whole = RectOf(0, 0, width, height);
    backdrop->BeginDrawing();
    RGBBackColor(&gBackgroundColor);
    EraseRect(&whole);
    if (HasBackgroundMovie(scene)) {
        gServices.drawBackgroundMovie(width, height);
    } else {
        CGWorldBuffer& picture = *scene.backgroundBuffer;
        constexpr RGBColor kWhite = {0xFFFF, 0xFFFF, 0xFFFF};  // or the copy would be tinted
        RGBBackColor(&kWhite);
        picture.CopyScaledToPort(PlaceOf(picture, width, height), gBackgroundColor);
    }
    backdrop->EndDrawing();
    return backdrop;
}

Vector3 Floats(const RGBColor& colour) {
    return Vector3{float(colour.red), float(colour.green), float(colour.blue)} * (1 / 65535.0f);
}

}  // namespace

uint32_t ImagePixel(const Vector3& colour) {
    uint32_t pixel = 0;
    for (int i = 0; i < 3; ++i) pixel = pixel << 8 | uint32_t(ToInt(std::clamp(colour[i], 0.0f, 1.0f) * 255));
    return pixel;
}

void CSceneRenderer::AddMesh(ImageMesh mesh) {
    meshes.push_back(std::move(mesh));
}

void CSceneRenderer::Render() try {
    const std::vector<ImageMesh> seen = std::exchange(meshes, {});
    if (!scene) return;
    if (!gCustomRendered || gAnimationPlaying) return DrawDepthTree(seen, *scene);
    gShadowPass ? RenderDepthMap(seen) : RenderImage(seen);
} catch (const std::bad_alloc&) {
    gMemoryFailed = gRenderIncomplete = true;
    CallAlertHook(AlertKind::Notice, kNoMemoryAlert);
}

// Paper is white, whatever the view shows.
Vector3 CSceneRenderer::Background() const {
    if (gPrinting) return {1, 1, 1};
    return renderOver == RenderOver::Black ? Vector3{} : Floats(gBackgroundColor);
}

ShadingSetup CSceneRenderer::Setup() const {
    camera& view = *gCurrentCamera;
    ShadingSetup setup;
    setup.toCamera = view.InverseWorldMatrix();
    setup.toWorld = view.WorldMatrix();
    setup.eye = MatrixTransformPoint(view.EyePoint(), setup.toCamera);
    setup.useTexture = useTexture;
    setup.useBump = useBump;
    setup.depthCue = gDepthCue;
    scene->lights.ForEach([&](light* source) {
        source->PrepareForRender(setup.toCamera);
        if (source->IsLightOn()) setup.lights.push_back(source);
    });
    return setup;
}

void CSceneRenderer::RenderDepthMap(std::span<const ImageMesh> seen) {
    if (!gCurrentCamera || !gCurrentCamera->parent || !gCurrentCamera->parent->IsKindOf(kLightType)) return;
    light& source = static_cast<light&>(*gCurrentCamera->parent);
    if (!source.depthMap.empty()) MakeDepthMap(seen, Setup(), source);
}

void CSceneRenderer::RenderImage(std::span<const ImageMesh> seen) {
    if (seen.empty() || !gCurrentCamera) return;

    ImageFrame frame{
        .antialiasing = antialiasing, .background = Background(), .isOpaque = renderOver == RenderOver::Picture};
    if (toNewWindow) {
        const ImageSize size = SizeInNewWindow();
        frame.width = size.width, frame.height = size.height;
    } else if (gPrinting || gMakingMovie || scene->pictureSize.width) {
        GrafPtr port;
        GetPort(&port);
        frame.left = port->portRect.left, frame.top = port->portRect.top;
        frame.width = port->portRect.right - frame.left, frame.height = port->portRect.bottom - frame.top;
    } else {
        ViewRect view;
        scene->GetViewRect(&view);
        frame.left = view.left, frame.top = view.top, frame.width = view.Width(), frame.height = view.Height();
    }

    std::unique_ptr<CGWorldBuffer> backdrop;
    const bool hasPicture = scene->backgroundBuffer || HasBackgroundMovie(*scene);
    if (renderOver == RenderOver::Picture && hasPicture && !gPrinting) {
        backdrop = MakeBackdrop(*scene, frame.width, frame.height);
        if (backdrop) frame.backdrop = backdrop->LockPixelMap();
    }

    std::unique_ptr<ImageReceiver> receiver;
    if (toNewWindow && gServices.openRenderWindow) receiver = gServices.openRenderWindow();
    if (!receiver) receiver = std::make_unique<PortReceiver>(frame.left, frame.top);
    gRenderIncomplete = !MakeImage(seen, Setup(), frame, *receiver);
}
