#include "tavex/interchange/preview_picture.h"

#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolbox.h"
#include "tavex/base/dual_strings.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int16_t kPicture = 128, kNoPicture = 1206;
constexpr int kFiner = 4;  // pixels of the view for each of the picture, in both directions

constexpr int kFineSize = kPreviewSize * kFiner;

// The view in finer pixels than those of the picture; empty when it can't be drawn.
std::vector<uint32_t> Render(CUniverse& scene, const RGBColor& ground, int size = kFineSize) {
    const Restoring background(gBackgroundColor, ground);
    const auto buffer = scene.RenderOffscreen(size, size, CGWorldBuffer::kWithRenderContext);
    if (!buffer || !buffer->LockPixelMap()) return {};
    std::vector<uint32_t> pixels(size_t(size) * size_t(size));
    for (int y = 0; y < size; ++y)
        std::copy_n(buffer->LockPixelMap()->At<uint32_t>(0, y), size, &pixels[size_t(y) * size_t(size)]);
    return pixels;
}

struct Square {
    int left = 0, top = 0, size = kFineSize;
    int viewSize = kFineSize;
};

// Colours of the fine pixels that one of the picture stands for.
struct Sums {
    uint32_t red = 0, green = 0, blue = 0, count = 0;

    Sums(const std::vector<uint32_t>& pixels, const Square& part, int x, int y) {
        const auto edge = [&](int start, int i) { return start + i * part.size / kPreviewSize; };
        for (int v = edge(part.top, y); v < edge(part.top, y + 1); ++v) {
            for (int h = edge(part.left, x); h < edge(part.left, x + 1); ++h, ++count) {
                const uint32_t pixel = pixels[size_t(v) * size_t(part.viewSize) + size_t(h)];
                red += pixel >> 16 & 0xFF;
                green += pixel >> 8 & 0xFF;
                blue += pixel & 0xFF;
            }
        }
    }
};

uint32_t Pack(uint32_t alpha, uint32_t red, uint32_t green, uint32_t blue) {
    return alpha << 24 | std::min(red, 255u) << 16 | std::min(green, 255u) << 8 | std::min(blue, 255u);
}

// Around what is drawn, with a little room; without size when nothing is.
Square SquareAround(const std::vector<uint32_t>& onBlack, const std::vector<uint32_t>& onWhite, int viewSize) {
    constexpr int kRoom = 2 * kFiner;
    int left = viewSize, top = viewSize, right = 0, bottom = 0;
    for (int y = 0; y < viewSize; ++y) {
        for (int x = 0; x < viewSize; ++x) {
            const size_t i = size_t(y) * size_t(viewSize) + size_t(x);
            if ((onWhite[i] & 0xFFFFFF) == 0xFFFFFF && (onBlack[i] & 0xFFFFFF) == 0) continue;
            left = std::min(left, x), right = std::max(right, x + 1);
            top = std::min(top, y), bottom = std::max(bottom, y + 1);
        }
    }
    if (left >= right) return {.size = 0};
    const int size = std::clamp(std::max(right - left, bottom - top) + 2 * kRoom, kPreviewSize, viewSize);
    const auto start = [&](int from, int to) { return std::clamp((from + to - size) / 2, 0, viewSize - size); };
    return {start(left, right), start(top, bottom), size, viewSize};
}

// The part that a face or a hand is saved of, with all that hangs on it.
const actor* SavedPart(const figure& person, const std::string& extension) {
    if (StrEqualNoCase(extension, ".fc2")) return person.PartNamed("head");
    if (StrEqualNoCase(extension, ".hd2")) return person.PartNamed(SceneIO(kOtherHandIO) ? "lHand" : "rHand");
    return nullptr;
}

// What an entry keeps: the marked props, the current figure, or else its wearer; a pose is shown in the clothes that
// are worn.
bool IsKept(const actor& object, const std::string& extension) {
    const bool isHandle = IsDeformerPart(object) && !object.IsCurrentActor();
    if (StrEqualNoCase(extension, ".pp2") || StrEqualNoCase(extension, ".hr2"))
        return object.HasFlag(kActorMarked) && !isHandle;
    figure* const chosen = object.scene->currentFigure;
    const figure* const person = StrEqualNoCase(extension, ".cr2") ? chosen : WearerOf(chosen);
    if (!person || IsDeformerPart(object)) return false;
    if (const actor* top = SavedPart(*person, extension)) {
        const actor* above = &object;
        while (above && above != top) above = above->parent;
        return above;
    }
    const bool isWorn = object.conformingTarget && object.conformingTarget->figure == person;
    return object.figure == person || (isWorn && StrEqualNoCase(extension, ".tv2"));
}

// Neither other objects nor the ground, what falls on it and what lies behind the scene belong to the entry.
class OnlyEntry {
  public:
    template <typename Choice>
    OnlyEntry(CUniverse& scene, const Choice& isShown)
        : entry(gPicturesEntry, true),
          backdrop(scene.display.bgPicOn, false),
          movie(scene.animController->backgroundMovie.shown, false) {
        scene.ForEachActor([&](actor* object) {
            if (object->HasFlag(kActorOff) || object->IsKindOf(kCameraType) || isShown(*object)) return;
            object->SetFlag(kActorOff, true);
            hidden.push_back(object);
        });
    }
    ~OnlyEntry() {
        for (actor* object : hidden) object->SetFlag(kActorOff, false);
    }
    OnlyEntry(const OnlyEntry&) = delete;

  private:
    std::vector<actor*> hidden;
    Restoring<bool> shadows{gGroundShadows, false};
    Restoring<bool> entry, backdrop, movie;
};

// What differs in front of black and white is background.
std::vector<uint32_t> DrawPreview(CUniverse& scene, const std::string& extension, bool closeUp) {
    const Restoring paper(scene.paperTexture, -1);
    std::vector<uint32_t> picture;
    const auto forEachPixel = [&](auto makePixel) {
        for (int y = 0; y < kPreviewSize; ++y)
            for (int x = 0; x < kPreviewSize; ++x) picture.push_back(makePixel(x, y));
    };
    if (StrEqualNoCase(extension, ".lt2") || StrEqualNoCase(extension, ".cm2")) {
        const std::vector<uint32_t> view = Render(scene, gBackgroundColor);
        if (view.empty()) return {};
        forEachPixel([&](int x, int y) {
            const Sums sum(view, {}, x, y);
            return Pack(0, sum.red / sum.count, sum.green / sum.count, sum.blue / sum.count);
        });
        return picture;
    }
    const OnlyEntry entry(scene, [&](const actor& object) {
        return closeUp ? IsKept(object, extension) : object.internalName != "GROUND";
    });
    std::vector<uint32_t> onBlack, onWhite;
    Square part;
    const auto draw = [&](int size) {
        onBlack = Render(scene, {}, size);
        onWhite = Render(scene, {0xFFFF, 0xFFFF, 0xFFFF}, size);
        if (onBlack.empty() || onWhite.empty()) return false;
        if (closeUp) part = SquareAround(onBlack, onWhite, size);
        return true;
    };
    if (!draw(kFineSize) || part.size == 0) return {};
    // What is small in the view is drawn again, larger.
    if (const int times = kFineSize / part.size; times > 1 && !draw(kFineSize * times)) return {};
    forEachPixel([&](int x, int y) {
        const Sums sum(onBlack, part, x, y), bright(onWhite, part, x, y);
        const uint32_t whole = 255 * sum.count;
        const uint32_t open = bright.green > sum.green ? std::min(bright.green - sum.green, whole) : 0;
        const uint32_t covered = whole - open;
        if (covered == 0) return 0xFF000000;
        const auto colour = [&](uint32_t value) { return value * 255 / covered; };
        return Pack(open / sum.count, colour(sum.red), colour(sum.green), colour(sum.blue));
    });
    return picture;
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

bool WritePreviewPicture(const std::string& entryPath, bool closeUp) {
    CUniverse* const scene = gCurrentScene;
    if (!scene) return true;
    const std::string path = ProgramFilePath(entryPath);
    const std::string extension = path.substr(std::min(path.rfind('.'), path.size()));
    const PicHandle picture = MakePicture(DrawPreview(*scene, extension, closeUp));
    if (!picture) return true;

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
        if (ResError() == noErr) {  // the file owns it
            UpdateResFile(CurResFile());
            return ResError() == noErr;
        }
    }
    KillPicture(picture);
    return false;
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
