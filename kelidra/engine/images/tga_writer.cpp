// Writing a CImage to a file.
#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/images/image_cache.h"
#include "kelidra/engine/images/image_file.h"
#include "platform/files.h"
#include "platform/scratch_folder.h"

namespace kelidra {
namespace {

constexpr uint8_t kTrueColour = 2, kBitsPerPixel = 32, kAlphaAndTopFirst = 0x28;
constexpr int kPlaneOfChannel[CImage::kPlanes] = {2, 1, 0, 3};  // blue, green, red, alpha

void PutChannel(const CImage& image, int channel, uint8_t* to, int step) {
    const uint8_t* from = image.Plane(kPlaneOfChannel[channel]);
    for (size_t i = 0, count = image.PixelCount(); i < count; ++i) to[i * step] = from[i];
}

}  // namespace

bool CImage::SaveTga(const std::string& path) const {
    const auto low = [](int number) { return static_cast<uint8_t>(number); };
    const auto high = [](int number) { return static_cast<uint8_t>(number >> 8); };
    std::vector<uint8_t> file = {0, 0, kTrueColour, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    file.insert(file.end(), {low(Width()), high(Width()), low(Height()), high(Height())});
    file.insert(file.end(), {kBitsPerPixel, kAlphaAndTopFirst});

    const size_t header = file.size();
    file.resize(header + block.size());
    for (int channel = 0; channel < kPlanes && !IsEmpty(); ++channel) {
        PutChannel(*this, channel, &file[header + channel], kPlanes);
    }
    UncacheImage(path);
    return host::ReplaceWholeFile(path, {reinterpret_cast<const char*>(file.data()), file.size()});
}

bool CImage::SaveFile(const std::string& path) const {
    ImageRecord* record = nullptr;
    if (IMGcreate(&record, Width(), Height(), ImageKind::Bgra, 0, 0) != 0) return false;
    const ImageFile file(record);
    for (int channel = 0; channel < kPlanes; ++channel) {
        PutChannel(*this, channel, record->channel[channel], record->pixelStep);
    }
    UncacheImage(path);
    return IMGopen(&record, path.c_str(), ImageMode::Write) == 0 && record->write(record) == 0;
}

// The library writes only to files. There has to be room for this one anyway, which the temporary folder may lack.
std::optional<std::string> CImage::FileBytes(const std::string& path) const {
    const host::ScratchFolder scratch(GetFileFolder(path));
    const std::string copy = scratch.Path(GetFileName(path));
    return scratch.IsMade() && SaveFile(copy) ? host::ReadWholeFile(copy) : std::nullopt;
}

}  // namespace kelidra
