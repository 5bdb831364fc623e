#include "kelidra/engine/images/image_cache.h"

#include <algorithm>

#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/images/image_file.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr size_t kCacheSlots = 32;

struct CImageCacheEntry {
    std::string key;
    CImage image;
    uint32_t stamp = 0;  // of its last use
};

std::vector<CImageCacheEntry> gCache;
uint32_t gUses = 0;

auto FindEntry(const std::string& name) {
    return std::ranges::find_if(gCache, [&](const auto& entry) { return host::EqualIgnoringCase(entry.key, name); });
}

bool HasOneChannel(const ImageRecord& record) {
    return record.kind == ImageKind::Indexed || record.kind == ImageKind::Grey;
}

void FillFromOneChannel(CImage& image, const ImageRecord& record, int mask) {
    if (record.kind == ImageKind::Grey) {
        image.FromGrey(record.channel[0], mask, record.pixelStep, record.width, record.height);
    } else {
        const auto* palette = reinterpret_cast<const uint32_t*>(record.channel[1]);
        image.FromIndexed(record.channel[0], palette, mask, record.pixelStep, record.width, record.height);
    }
}

}  // namespace

void InitImageLibrary() {
    gCache.clear();
    gUses = 0;
}

void ShutdownImageLibrary() {
    gCache.clear();
}

void UncacheImage(const std::string& name) {
    if (const auto entry = FindEntry(name); entry != gCache.end()) gCache.erase(entry);
}

bool CImage::LoadCached(const std::string& name) {
    auto entry = FindEntry(name);
    if (entry == gCache.end()) {
        CImage image;
        if (!image.LoadUncached(name)) return false;
        if (gCache.size() == kCacheSlots) gCache.erase(std::ranges::min_element(gCache, {}, &CImageCacheEntry::stamp));
        entry = gCache.insert(gCache.end(), {name, std::move(image)});
    }
    entry->stamp = gUses++;
    CopyFrom(entry->image);
    return true;
}

bool CImage::LoadUncached(const std::string& name) {
    const std::string stem = GetFileFolder(name) + GetFileTitle(name);
    return LoadPair(stem + "-A.PCX", stem + "-G.PCX") || LoadPair(stem + "-A.TGA", stem + "-G.TGA") ||
           LoadSingle(ChangeExtension(name, "PCX")) || LoadSingle(name);
}

bool CImage::LoadPair(const std::string& alphaName, const std::string& colourName) {
    const ImageFile colour = ReadImageFile(colourName);
    if (!colour || !HasOneChannel(*colour)) return false;
    const ImageFile alpha = ReadImageFile(alphaName);
    if (alpha && (!HasOneChannel(*alpha) || alpha->width != colour->width || alpha->height != colour->height)) {
        return false;
    }
    if (!FromRecord(*colour)) return false;
    if (alpha) FillFromOneChannel(*this, *alpha, kAlphaPlane);
    return true;
}

bool CImage::LoadSingle(const std::string& name) {
    const ImageFile file = ReadImageFile(name);
    return file && FromRecord(*file);
}

bool CImage::FromRecord(const ImageRecord& record) {
    if (record.kind == ImageKind::None || !Create(record.width, record.height)) return false;
    uint8_t* const* channel = record.channel;
    if (record.kind == ImageKind::Bgra) {
        return FromChannels(channel[2], channel[1], channel[0], channel[3], kAllPlanes, record.pixelStep, width,
                            height);
    }
    if (record.kind == ImageKind::Rgb) {
        FromRgb(channel[0], channel[1], channel[2], kColourPlanes, record.pixelStep, width, height);
    } else {
        FillFromOneChannel(*this, record, kColourPlanes);
    }
    FillAlpha(255);
    return true;
}

}  // namespace kelidra
