#include "tavex/scene/geometry/image_maps.h"

#include <bit>
#include <utility>

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/bump_slopes.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/scene/universe/universe.h"

CImageMapRegistry gImageMaps;

namespace {

constexpr int16_t kNotLoadedMessage = 6;
constexpr int32_t kLargestPreview = 1024;

std::unique_ptr<TVLImage> Resized(const TVLImage& source, int32_t width, int32_t height) {
    auto image = std::make_unique<TVLImage>(width, height, 32, true, VLImageMemory::Plain);
    if (!image->IsValid() || !TVLBlitter().Blit(image->PixelMap(), nullptr, source.PixelMap(), nullptr, true, false))
        return nullptr;
    return image;
}

// Each side becomes the largest power of two that is above neither it nor the limit.
std::unique_ptr<TVLImage> Reduced(const TVLImage& source, int32_t limit) {
    const auto side = [&](int32_t size) { return int32_t(std::bit_floor(uint32_t(std::min(size, limit)))); };
    return Resized(source, side(source.Width()), side(source.Height()));
}

// A texture coordinate repeats in both directions; 1 stays 1.
float Wrapped(float coordinate) {
    if (coordinate >= 0 && coordinate <= 1) return coordinate;
    return std::isfinite(coordinate) ? coordinate - std::floor(coordinate) : 0;
}

// The four pixels around a place, weighted by their nearness. The function makes a vector of each.
template <typename Function>
Vector3 Blended(const TVLPixelMap& map, float u, float v, Function function) {
    const float x = Wrapped(u) * float(map.width - 1), y = (1 - Wrapped(v)) * float(map.height - 1);
    const int x0 = int(x), y0 = int(y), x1 = std::min(x0 + 1, map.width - 1), y1 = std::min(y0 + 1, map.height - 1);
    auto across = [&](int row) {
        const Vector3 left = function(*map.At<uint32_t>(x0, row)), right = function(*map.At<uint32_t>(x1, row));
        return left + (right - left) * (x - float(x0));
    };
    const Vector3 top = across(y0);
    return top + (across(y1) - top) * (y - float(y0));
}

Vector3 Channels(uint32_t pixel) {
    return {float(pixel >> 16 & 0xFF), float(pixel >> 8 & 0xFF), float(pixel & 0xFF)};
}

}  // namespace

CImageMapRegistry::CImageMapRegistry() : textures(1), bumps(1) {}

int CImageMapRegistry::Add(List& list, std::string_view name, std::string_view path) {
    const auto isSame = [&](const ImageMapRecord& map) {
        return map.path == path && (!path.empty() || map.name == name);
    };
    auto found = std::ranges::find_if(list, isSame);
    if (found == list.end()) found = list.insert(found, {.name = std::string(name), .path = std::string(path)});
    found->hasFile = !path.empty();
    return int(found - list.begin()) + 1;
}

std::vector<std::string> CImageMapRegistry::Names(const List& list) {
    std::vector<std::string> names;
    for (const ImageMapRecord& map : std::span(list).subspan(1)) {
        const std::string_view folder = DirectoryIn(map.path);
        const bool isAlone = std::ranges::count(list, map.name, &ImageMapRecord::name) == 1;
        names.push_back(map.name);
        if (!isAlone && !folder.empty()) names.back().append(" - ").append(NameIn(folder.substr(0, folder.size() - 1)));
    }
    return names;
}

ImageMapRecord* CImageMapRegistry::At(List& list, int index) {
    return index >= 1 && index <= int(list.size()) ? &list[index - 1] : nullptr;
}

// False, with the reason, for an image that cannot be had. It is not tried again.
bool CImageMapRegistry::Load(List& list, int index, std::string* why) {
    ImageMapRecord* record = At(list, index);
    if (!record || record->IsLoaded() || !record->hasFile || !gServices.readImage) return true;
    // The user may show where it is now; scenes name that place from then on.
    const std::string place = gServices.locateImage ? gServices.locateImage(record->path) : record->path;
    host::SetLastError(host::ERROR_FILE_NOT_FOUND);
    if (!place.empty()) record->image.reset(gServices.readImage(record->path = place));
    if (record->image) host::SetLastError(host::ERROR_NOT_ENOUGH_MEMORY);  // all that can still fail
    const bool isBump = &list == &bumps;                                   // heights would get other slopes when cut
    if (record->image && sizeLimit > 0 && !isBump) record->image = Reduced(*record->image, sizeLimit);
    if (record->image && record->image->Depth() != 32)
        record->image = Resized(*record->image, record->image->Width(), record->image->Height());
    if (!record->image) {
        *why = host::WhyNotRead(host::GetLastError(), "picture that the program knows");
        return record->hasFile = false;
    }
    // A picture that nobody has made a bump map of holds heights.
    const TVLPixelMap& pixels = record->image->PixelMap();
    if (isBump && !HoldsSlopes(pixels)) HeightsToSlopes(pixels);
    return true;
}

void CImageMapRegistry::LoadMaterials(const MaterialRecord* chain, bool loadTextures, bool loadBumps,
                                      std::vector<std::string>& lost) {
    const auto load = [&](List& list, int index) {
        std::string why;
        if (index < 1 || Load(list, index, &why)) return;
        lost.push_back("\"" + list[index - 1].name + "\": " + why);
    };
    for (const MaterialRecord* material = chain; material; material = material->next) {
        for (int index : {material->textureIndex, material->reflectionIndex, material->transparencyIndex})
            if (loadTextures) load(textures, index);
        if (loadBumps) load(bumps, material->bumpIndex);
    }
}

static void TellOfLostImages(std::span<const std::string> lost) {
    ShowWarningList(GetIndexedString(kMessageTexts, kNotLoadedMessage), lost);
}

void CImageMapRegistry::LoadMaterialImages(const MaterialRecord* chain, bool loadTextures, bool loadBumps) {
    std::vector<std::string> lost;
    LoadMaterials(chain, loadTextures, loadBumps, lost);
    TellOfLostImages(lost);
}

void CImageMapRegistry::LoadSceneImages(CUniverse* scene, bool loadTextures, bool loadBumps) {
    std::vector<std::string> lost;
    auto loadActor = [&](actor* object) {
        const bool hasOwn = object->IsKindOf(kAnyProp) || object->HasFlag(kActorCustomMaterial);
        if (object->HasFlag(kActorOff) || !hasOwn) return;
        if (gCustomRendered || object->DisplayMode() == kTextureShaded)
            LoadMaterials(object->MaterialList(), loadTextures, loadBumps, lost);
    };
    scene->actors.ForEach(loadActor);
    for (figure* body : scene->figures) {
        if (!body->IsDisplayOn()) continue;
        body->actors.ForEach(loadActor);
        if (gCustomRendered || body->EffectiveDisplayMode() == kTextureShaded)
            LoadMaterials(gUsePresetMaterials ? body->presetMaterials : body->materials, loadTextures, loadBumps, lost);
    }
    TellOfLostImages(lost);
}

void CImageMapRegistry::ReleaseImages() {
    for (List* list : {&textures, &bumps})
        for (ImageMapRecord& record : *list) record.image.reset(), record.preview.reset();
}

void CImageMapRegistry::SetSizeLimit(int32_t limit) {
    if (std::exchange(sizeLimit, limit) != limit) ReleaseImages();
}

const TVLPixelMap* CImageMapRegistry::PreviewTexture(int index) {
    ImageMapRecord* record = TextureMapAt(index);
    if (!record || !record->IsLoaded()) return nullptr;
    if (!record->preview) record->preview = Reduced(*record->image, kLargestPreview);
    return record->preview ? &record->preview->PixelMap() : nullptr;
}

bool CImageMapRegistry::SampleTexture(int index, float u, float v, Vector3* colour) {
    const ImageMapRecord* record = TextureMapAt(index);
    *colour = {1, 1, 1};
    if (!record || !record->IsLoaded()) return false;
    *colour = Blended(record->image->PixelMap(), u, v, Channels) * (1 / 256.0f);
    return true;
}

// Red and green tell how steeply the surface rises along u and v: from -2 to 2.
Vector3 CImageMapRegistry::PerturbNormal(int index, float u, float v, const Vector3& normal, float strength,
                                         const TextureBasis* basis) {
    const ImageMapRecord* record = BumpMapAt(index);
    if (!record || !record->IsLoaded()) return normal;
    const Vector3 slopes = Blended(record->image->PixelMap(), u, v, [](uint32_t pixel) {
        return (Channels(pixel) * (1 / 255.0f) - Vector3{0.5f, 0.5f, 0.5f}) * 4;
    });
    const Vector3 alongU = basis ? Normalized(Cross(normal, basis->v)) : Vector3{-normal.z, 0, normal.x};
    const Vector3 alongV = basis ? Normalized(Cross(normal, basis->u)) : Vector3{0, normal.z, -normal.y};
    return Normalized(normal + alongU * (strength * slopes.x) - alongV * (strength * slopes.y));
}
