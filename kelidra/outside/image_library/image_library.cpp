// The three exports of Img.dll and the operations of its records.
#include <algorithm>

#include "kelidra/outside/image_library/formats.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

using namespace img;

constexpr int kDone = 0, kFailed = 1;

struct Format {
    const char* extension;
    std::optional<Picture> (*decode)(FileBytes);
    std::vector<uint8_t> (*encode)(const Picture&);
};

// Files are recognised by their content. TGA has no mark of its own, so it comes last.
constexpr Format kFormats[] = {
    {".JPG", DecodeJpeg, EncodeJpeg}, {".JPEG", DecodeJpeg, EncodeJpeg}, {".PNG", DecodePng, EncodePng},
    {".BMP", DecodeBmp, EncodeBmp},   {".PCX", DecodePcx, EncodePcx},    {".TGA", DecodeTga, EncodeTga},
};

struct Record : ImageRecord {
    Picture picture;
    std::string target;  // the file to write
    const Format* targetFormat = nullptr;
};

Record& Whole(ImageRecord* record) {
    return *static_cast<Record*>(record);
}

int Take(Record& record, std::optional<Picture> picture) {
    if (!picture) return kFailed;
    record.picture = std::move(*picture);
    record.width = record.picture.width;
    record.height = record.picture.height;
    record.kind = record.picture.kind;
    record.pixelStep = record.picture.PixelStep();
    for (int i = 0; i < 4; ++i) record.channel[i] = i < record.pixelStep ? &record.picture.bytes[i] : nullptr;
    if (record.kind == ImageKind::Indexed)
        record.channel[1] = reinterpret_cast<uint8_t*>(record.picture.palette.data());
    return kDone;
}

// Opening has decoded the file already: that is how a damaged one is known.
int Read(ImageRecord*) {
    return kDone;
}

int Write(ImageRecord* handle) {
    const Record& record = Whole(handle);
    if (!record.targetFormat) return kFailed;
    const std::vector<uint8_t> file = record.targetFormat->encode(AsBgra(record.picture));
    const std::string_view bytes(reinterpret_cast<const char*>(file.data()), file.size());
    return !bytes.empty() && host::ReplaceWholeFile(record.target, bytes) ? kDone : kFailed;
}

int Convert(ImageRecord* record, ImageKind kind) {
    if (kind == record->kind) return kDone;
    return kind == ImageKind::Bgra ? Take(Whole(record), AsBgra(Whole(record).picture)) : kFailed;
}

int Resize(ImageRecord* record, int width, int height, int) {
    return Take(Whole(record), Resized(Whole(record).picture, width, height));
}

int NewRecord(ImageRecord** result, std::optional<Picture> picture) {
    if (!picture) return kFailed;
    auto* record = new Record{{.read = Read, .write = Write, .convert = Convert, .resize = Resize}};
    *result = record;
    return Take(*record, std::move(picture));
}

std::optional<Picture> LoadPicture(const char* path) {
    const auto file = host::ReadWholeFile(path);
    if (!file) return {};
    const FileBytes bytes(reinterpret_cast<const uint8_t*>(file->data()), file->size());
    for (const Format& format : kFormats) {
        if (std::optional<Picture> picture = format.decode(bytes)) return picture;
    }
    host::SetLastError(host::ERROR_FILE_CORRUPT);
    return {};
}

int NameTarget(Record& record, const char* path) {
    const auto format = std::ranges::find_if(kFormats, [&](const Format& each) {
        return host::EqualIgnoringCase(host::SplitPath(path).extension, each.extension);
    });
    if (format == std::end(kFormats) || host::FindPathToCreate(path).host.empty()) return kFailed;
    record.target = path;
    record.targetFormat = format;
    return kDone;
}

}  // namespace

int IMGopen(ImageRecord** record, const char* path, ImageMode mode) {
    if (mode == ImageMode::Read) return NewRecord(record, LoadPicture(path));
    return mode == ImageMode::Write && *record ? NameTarget(Whole(*record), path) : kFailed;
}

int IMGcreate(ImageRecord** record, int width, int height, ImageKind kind, int, int) {
    return NewRecord(record, NewPicture(width, height, kind));
}

void IMGclose(ImageRecord* record) {
    delete static_cast<Record*>(record);
}

}  // namespace kelidra
