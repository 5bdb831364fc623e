#include "tavex/fileformat/rendered_image_file.h"

#include "platform/files.h"
#include "platform/streams.h"
#include "tavex/fileformat/scene_io.h"

namespace {

constexpr int16_t kFolderTexts = 1032, kPixelFileName = 5;

// A file that has lost its name lives as long as it is open.
std::FILE* OpenNameless() {
    for (int number = 0; number < 1000; ++number) {
        const std::string path = ProgramFilePath(GetListString(kFolderTexts, kPixelFileName) + std::to_string(number));
        if (host::FileExists(path.c_str())) continue;
        if (std::FILE* file = host::OpenStream(path.c_str(), "w+b")) {
            host::DeleteFileA(path.c_str());
            return file;
        }
    }
    return nullptr;
}

}  // namespace

bool RenderedImageFile::BeginImage(int newWidth, int newHeight) {
    Close();
    width = height = 0;
    gPixFileSpaceOK = false;
    file.reset(newWidth > 0 && newHeight > 0 ? OpenNameless() : nullptr);
    if (!file) return false;

    // All of it at once: later rows must not meet a full disk.
    const int32_t size[] = {newWidth, newHeight};
    const std::vector<uint32_t> blank(size_t(newWidth), 0);
    bool isWhole = std::fwrite(size, sizeof size, 1, file.get()) == 1;
    for (int row = 0; row < newHeight && isWhole; ++row)
        isWhole = std::fwrite(blank.data(), sizeof(uint32_t), blank.size(), file.get()) == blank.size();
    if (!isWhole || std::fflush(file.get()) != 0) {
        file.reset();
        return false;
    }
    width = newWidth, height = newHeight;
    openState = OpenState::Writing;
    return gPixFileSpaceOK = true;
}

bool RenderedImageFile::OpenForReading() {
    Close();
    int32_t size[2] = {};
    if (!file || std::fseek(file.get(), 0, SEEK_SET) != 0 || std::fread(size, sizeof size, 1, file.get()) != 1)
        return false;
    width = size[0], height = size[1];
    openState = OpenState::Reading;
    return true;
}

bool RenderedImageFile::SeekRow(int row) const {
    if (openState == OpenState::Closed || row < 0 || row >= height) return false;
    const long rowsBefore = height - 1 - row;
    return std::fseek(file.get(), long(2 * sizeof(int32_t)) + rowsBefore * width * long(sizeof(uint32_t)), SEEK_SET) ==
           0;
}

bool RenderedImageFile::StoreRow(int row, std::span<const uint32_t> pixels) {
    const size_t count = std::min(pixels.size(), size_t(width));
    return openState == OpenState::Writing && SeekRow(row) &&
           std::fwrite(pixels.data(), sizeof(uint32_t), count, file.get()) == count;
}

bool RenderedImageFile::ReadRowAt(int row, std::span<uint32_t> pixels) const {
    const size_t count = std::min(pixels.size(), size_t(width));
    return SeekRow(row) && std::fread(pixels.data(), sizeof(uint32_t), count, file.get()) == count;
}
