// Loads, saves and finds an image file. The pixels go through an adapter to wherever the caller wants them.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "tavex/interchange/image_formats.h"
#include "tavex/interchange/pixel_adapters.h"

class TVLImage;

enum ImageResult : int {
    kImageDone = 0,
    kImageCancelled = 1,  // also when there is no adapter or no file
    kImageMissing,
    kImageUnreadable,  // damaged, or of a kind that is not known
    kImageNoMemory,
    kImageNotWritten,
};

class CImageFileRequest {
  public:
    CImageFileRequest() = default;
    explicit CImageFileRequest(std::unique_ptr<CPixelAdapter> pixels) : adapter(std::move(pixels)) {}

    // Images are looked for in the folder of this path, too, from now on.
    static void SetFolder(std::string_view path);

    // The file dialogs offer bump maps, too.
    void EnableOwnBitmapFormat(bool isOffered) { offersBumpMaps = isOffered; }

    // ---- Reading ----

    ImageResult ReadInfo(const std::string& wanted);
    // Searches the known folders, then asks the user. The path becomes that of the file found.
    ImageResult LocateAndReadInfo(std::string& wanted);
    ImageResult AskOpenFile(std::string& chosen);
    // Of the file described last.
    ImageResult Load();

    // ---- Writing ----

    // `filesWritten` names what is written in place of the chosen file, for the question about replacing.
    using FilesWritten = std::function<std::vector<std::string>(const std::string& chosen)>;
    ImageResult AskSaveFile(std::string& name, FilesWritten filesWritten = {});
    ImageResult SaveTo(const std::string& wanted);
    ImageResult Save(std::string& name);  // asks for the file

    std::unique_ptr<CPixelAdapter> adapter;
    std::string path;
    ImageVitals vitals;  // of the file; its resolution is also written
    // The colour that the pixels show as far as they are clear: formats that know alpha are written without it.
    std::optional<uint32_t> background;
    std::string message;  // title of the file dialogs

  private:
    bool offersBumpMaps = false;
};

// For gServices. Images that are not where they were are looked for in the folders of those found before, then the user
// is asked.
TVLImage* ReadImageForScene(const std::string& path);
std::string LocateImage(const std::string& wanted);

void TellUnreadableImage(const std::string& path);  // right after the failure
