#include "tavex/interchange/image_file_request.h"

#include "macshim/files/paths_and_volumes.h"
#include "platform/files.h"
#include "platform/streams.h"
#include "platform/ui.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/render/pixel_colors.h"
#include "tavex/scene/services.h"

namespace {

constexpr int16_t kMissingImageTexts = 132, kWhereIsText = 2, kAskAgainText = 3;

// What the file says and, where there is a place for them, its pixels. The last error tells what is wrong with it.
ImageResult ReadImageFile(const std::string& path, ImageVitals& vitals, const PixelPlace& place) {
    const std::optional<std::string> bytes = host::ReadWholeFile(path);
    if (!bytes) return kImageUnreadable;
    const std::span file(reinterpret_cast<const uint8_t*>(bytes->data()), bytes->size());
    const ImageFormat* format = ImageFormatOfFile(file, path);
    if (!format || !format->read(file, vitals, place)) {
        host::SetLastError(format ? host::ERROR_FILE_CORRUPT : host::ERROR_BAD_FORMAT);
        return kImageUnreadable;
    }
    vitals.fileType = format->type;
    return kImageDone;
}

std::vector<host::FileFilter> Filters(bool forReading, bool withBumpMaps) {
    std::vector<host::FileFilter> filters;
    host::FileFilter all{"Images", {}};
    for (const ImageFormat& format : ImageFormats()) {
        if (format.type == kBumpMapFile && !withBumpMaps) continue;
        filters.push_back({std::string(format.name), format.extensions});
        all.extensions.insert(all.extensions.end(), format.extensions.begin(), format.extensions.end());
    }
    if (forReading) filters.insert(filters.begin(), all);
    return filters;
}

// The dialog adds the chosen format's extension to what was typed. It takes the place of that of a format which is not
// written: "v.gif" gives "v.jpg". Other points belong to the name, as in "take 1.5".
std::string WithoutForeignExtension(const std::string& chosen) {
    constexpr const char* kForeign[] = {"avi", "avif", "bum", "eps", "exr", "gif", "heic", "ico",
                                        "pcx", "pdf",  "ppm", "psd", "svg", "tga", "webp"};
    const std::string typed = SetPathExtension(chosen, "");
    const auto isTyped = [&](const char* extension) {
        return StrEqualNoCase(SetPathExtension(typed, extension), typed);
    };
    if (host::FileExists(chosen.c_str()) || std::ranges::none_of(kForeign, isTyped)) return chosen;
    return SetPathExtension(typed, "") + chosen.substr(typed.size());
}

std::string AskForMissingFile(const std::string& wanted) {
    const std::string question = GetIndexedString(kMissingImageTexts, kWhereIsText);
    if (question.empty()) return {};
    host::FileDialog dialog{.title = WithName(question, NameIn(wanted)), .filters = Filters(true, true)};
    return host::AskForFileToOpen(dialog) ? dialog.path : std::string();
}

}  // namespace

void TellUnreadableImage(const std::string& path) {
    ShowNotOpened(path, host::WhyNotRead(host::GetLastError(), "picture that the program knows"));
}

void CImageFileRequest::SetFolder(std::string_view path) {
    std::string folder(DirectoryIn(path));
    if (!folder.empty() && ResolveProgramPath(folder)) AddFavoriteFolder(folder);
}

// ---- Reading -------------------------------------------------------------------------------------------------------

ImageResult CImageFileRequest::ReadInfo(const std::string& wanted) {
    path = wanted;
    vitals = {};
    if (!host::FileExists(path.c_str())) return kImageMissing;
    return ReadImageFile(path, vitals, [](const ImageVitals&) { return nullptr; });
}

ImageResult CImageFileRequest::LocateAndReadInfo(std::string& wanted) {
    std::string found = wanted.starts_with(':') ? MacPathToWindows(wanted) : wanted;
    if (!ResolveProgramPath(found)) found = wanted;
    found = LocateImage(found);
    if (found.empty()) return kImageMissing;
    wanted = found;
    return ReadInfo(found);
}

ImageResult CImageFileRequest::AskOpenFile(std::string& chosen) {
    host::FileDialog dialog{.title = message, .filters = Filters(true, offersBumpMaps)};
    if (!host::AskForFileToOpen(dialog)) return kImageCancelled;
    chosen = dialog.path;
    SetFolder(chosen);
    const ImageResult result = ReadInfo(chosen);
    if (result) TellUnreadableImage(chosen);
    return result;
}

ImageResult CImageFileRequest::Load() {
    if (!adapter || path.empty()) return kImageCancelled;
    bool noMemory = false;
    std::unique_ptr<uint32_t[]> pixels;
    const auto place = [&](const ImageVitals& found) {
        pixels.reset(new (std::nothrow) uint32_t[size_t(found.width) * found.height]);
        noMemory = !pixels;
        return pixels.get();
    };
    if (const ImageResult result = ReadImageFile(path, vitals, place)) return result;
    if (noMemory || !adapter->SetSize(vitals.width, vitals.height)) {
        host::SetLastError(host::ERROR_NOT_ENOUGH_MEMORY);
        return kImageNoMemory;
    }

    adapter->WriteRows({pixels.get(), size_t(vitals.width) * vitals.height});
    return kImageDone;
}

// ---- Writing -------------------------------------------------------------------------------------------------------

ImageResult CImageFileRequest::AskSaveFile(std::string& name, FilesWritten filesWritten) {
    static int lastKind = 0;  // of the formats; the dialog keeps the folder
    const auto written = [&](const std::string& chosen) {
        const std::string file = WithoutForeignExtension(chosen);
        return filesWritten ? filesWritten(file) : std::vector{file};
    };
    host::FileDialog dialog{.title = message,
                            .name = name,
                            .filters = Filters(false, offersBumpMaps),
                            .filter = lastKind,
                            .filesWritten = written};
    if (!host::AskForFileToSave(dialog)) return kImageCancelled;
    name = WithoutForeignExtension(dialog.path);
    lastKind = dialog.filter;
    return kImageDone;
}

ImageResult CImageFileRequest::SaveTo(const std::string& wanted) {
    if (!adapter || wanted.empty()) return kImageCancelled;
    path = wanted;
    host::SetLastError(0);  // not every failure is the host's
    const ImageFormat* format = ImageFormatOfExtension(path);
    const int32_t width = adapter->Width(), height = adapter->Height();
    if (!format || !IsSensibleImageSize(width, height)) return kImageNotWritten;

    const std::unique_ptr<uint32_t[]> pixels(new (std::nothrow) uint32_t[size_t(width) * height]);
    if (!pixels) return kImageNoMemory;
    adapter->ReadRows({pixels.get(), size_t(width) * height});
    const bool withAlpha = background && format->keepsAlpha;
    if (withAlpha)
        for (uint32_t& pixel : std::span(pixels.get(), size_t(width) * height))
            pixel = WithoutBackground(pixel, *background);
    const std::vector<uint8_t> file = format->write({pixels.get(), width, height, vitals.dotsPerInch, withAlpha});
    const std::string_view bytes(reinterpret_cast<const char*>(file.data()), file.size());
    return !bytes.empty() && host::ReplaceWholeFile(path, bytes) ? kImageDone : kImageNotWritten;
}

ImageResult CImageFileRequest::Save(std::string& name) {
    if (!adapter) return kImageCancelled;
    const ImageResult asked = AskSaveFile(name);
    return asked ? asked : SaveTo(name);
}

// ---- For the engine ------------------------------------------------------------------------------------------------

TVLImage* ReadImageForScene(const std::string& path) {
    auto pixels = std::make_unique<CImageAdapter>();
    CImageAdapter& adapter = *pixels;
    CImageFileRequest request(std::move(pixels));
    std::string found = path;
    if (request.LocateAndReadInfo(found) || request.Load()) return nullptr;
    return adapter.image.release();
}

std::string LocateImage(const std::string& wanted) {
    if (host::FileExists(wanted.c_str())) return wanted;
    std::string found = FindInFavoriteFolders(wanted);
    if (found.empty() && gAskForMissingImages) {
        found = AskForMissingFile(wanted);
        gUserFoundImages |= !found.empty();
        ForgetProgramFolder(DirectoryIn(found));
        if (found.empty() && CallAlertHook(AlertKind::Question, kYesNoAlert, kMissingImageTexts, kAskAgainText) != 1)
            gAskForMissingImages = false;
    }
    if (found.empty()) return found;
    // Others have moved with it: those in its folder, and those in folders beside that.
    const auto end = std::mismatch(found.rbegin(), found.rend(), wanted.rbegin(), wanted.rend()).first;
    const size_t sharedEnd = size_t(found.rend() - end);
    CImageFileRequest::SetFolder(found.substr(0, found.find('\\', sharedEnd) + 1));
    CImageFileRequest::SetFolder(found);
    return found;
}
