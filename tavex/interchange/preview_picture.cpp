#include "tavex/interchange/preview_picture.h"

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolbox.h"
#include "tavex/base/dual_strings.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int16_t kPicture = 128, kNoPicture = 1206;
constexpr int kFiner = 4;  // pixels of the view for each of the picture, in both directions

// Sums of the colours of the view's pixels, for each pixel of the picture.
struct Sums {
    uint32_t red = 0, green = 0, blue = 0;
};

std::vector<Sums> Render(CUniverse& scene, const RGBColor& ground) {
    const Restoring background(gBackgroundColor, ground);
    const auto buffer =
        scene.RenderOffscreen(kPreviewSize * kFiner, kPreviewSize * kFiner, CGWorldBuffer::kWithRenderContext);
    if (!buffer || !buffer->LockPixelMap()) return {};
    std::vector<Sums> sums(kPreviewSize * kPreviewSize);
    for (int y = 0; y < kPreviewSize * kFiner; ++y) {
        for (int x = 0; x < kPreviewSize * kFiner; ++x) {
            const uint32_t pixel = *buffer->LockPixelMap()->At<uint32_t>(x, y);
            Sums& sum = sums[size_t(y / kFiner * kPreviewSize + x / kFiner)];
            sum.red += pixel >> 16 & 0xFF;
            sum.green += pixel >> 8 & 0xFF;
            sum.blue += pixel & 0xFF;
        }
    }
    return sums;
}

uint32_t Pack(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue) {
    return alpha << 24 | std::min(red, 255u) << 16 | std::min(green, 255u) << 8 | std::min(blue, 255u);
}

// Neither the ground nor what falls on it belongs to what is kept.
class WithoutGround {
  public:
    explicit WithoutGround(const CUniverse& scene) : ground(scene.FindActor("GROUND")) {
        if (ground && !ground->HasFlag(kActorOff))
            ground->SetFlag(kActorOff, true);
        else
            ground = nullptr;
    }
    ~WithoutGround() {
        if (ground) ground->SetFlag(kActorOff, false);
    }
    WithoutGround(const WithoutGround&) = delete;

  private:
    actor* ground;
    Restoring<bool> shadows{gGroundShadows, false};
};

// What differs in front of black and white is background.
std::vector<uint32_t> DrawPreview(CUniverse& scene, bool withBackground) {
    constexpr uint32_t kPixels = kFiner * kFiner, kWhole = 255 * kPixels;
    std::vector<uint32_t> pixels;
    if (withBackground) {
        for (const Sums& sum : Render(scene, gBackgroundColor))
            pixels.push_back(Pack(0, sum.red / kPixels, sum.green / kPixels, sum.blue / kPixels));
        return pixels;
    }
    const WithoutGround onlyObjects(scene);
    const std::vector<Sums> onBlack = Render(scene, {}), onWhite = Render(scene, {0xFFFF, 0xFFFF, 0xFFFF});
    for (size_t i = 0; i < std::min(onBlack.size(), onWhite.size()); ++i) {
        const Sums& sum = onBlack[i];
        const uint32_t open = onWhite[i].green > sum.green ? std::min(onWhite[i].green - sum.green, kWhole) : 0;
        const uint32_t covered = kWhole - open;
        if (covered == 0) {
            pixels.push_back(0xFF000000);
            continue;
        }
        const auto colour = [&](uint32_t value) { return value * 255 / covered; };
        pixels.push_back(Pack(open / kPixels, colour(sum.red), colour(sum.green), colour(sum.blue)));
    }
    return pixels;
}

PicHandle MakePicture(const std::vector<uint32_t>& pixels) {
    CGWorldBuffer buffer;
    if (pixels.empty() || !buffer.Create(kPreviewSize, kPreviewSize, CGWorldBuffer::kScreenDepth)) return nullptr;
    for (int y = 0; y < kPreviewSize; ++y)
        std::copy_n(&pixels[size_t(y * kPreviewSize)], kPreviewSize, buffer.LockPixelMap()->At<uint32_t>(0, y));
    const Rect frame = {0, 0, kPreviewSize, kPreviewSize};
    buffer.BeginDrawing();  // a picture is recorded by the port that it is drawn into
    const PicHandle picture = OpenPicture(&frame);
    buffer.CopyToPort(frame, frame);
    ClosePicture();
    buffer.EndDrawing();
    return picture;
}

// The resource file of an entry is the current one for the length of a block.
class Companion {
  public:
    explicit Companion(const std::string& path) : before(CurResFile()), file(OpenCompanionResourceFile(path)) {
        if (file != -1) UseResFile(file);
    }
    ~Companion() {
        if (file != -1) CloseResFile(file);
        UseResFile(before);
    }
    Companion(const Companion&) = delete;
    explicit operator bool() const { return file != -1; }

  private:
    const int16_t before, file;
};

}  // namespace

void WritePreviewPicture(const std::string& entryPath) {
    CUniverse* scene = gCurrentActor ? gCurrentActor->scene : nullptr;
    if (!scene) return;
    const std::string path = ProgramFilePath(entryPath);
    const std::string extension = path.substr(std::min(path.rfind('.'), path.size()));
    const bool isView = StrEqualNoCase(extension, ".lt2") || StrEqualNoCase(extension, ".cm2");
    const PicHandle picture = MakePicture(DrawPreview(*scene, isView));
    if (!picture) return;

    if (!Companion(path)) {
        Str255 name;
        MSH_CopyCtoP(SetPathExtension(path, "rsr").c_str(), name);
        CreateResFile(name);
    }
    if (const Companion file(path); file) {
        if (const Handle old = Get1Resource('PICT', kPicture)) {
            RemoveResource(old);
            DisposeHandle(old);
        }
        AddResource(Handle(picture), 'PICT', kPicture, CDualString("preview").PString());
        if (ResError() == noErr) return;  // the file owns it, and is written when it closes
    }
    KillPicture(picture);
}

PicHandle ReadPreviewPicture(const std::string& entryPath) {
    Handle picture = nullptr;
    if (const Companion file(ProgramFilePath(entryPath)); file) {
        picture = Get1Resource('PICT', kPicture);
        if (picture) DetachResource(picture);
    }
    if (!picture) {
        picture = GetResource('PICT', kNoPicture);
        if (picture) DetachResource(picture);
    }
    return PicHandle(picture);
}
