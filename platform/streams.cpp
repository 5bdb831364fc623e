#include "platform/streams.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

namespace host {

namespace {

// A text file under a C stream. Only what is written changes on its way.
struct TextFile {
    int descriptor;
    std::string converted = {};
};

bool WriteAll(int descriptor, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t put = write(descriptor, bytes.data(), bytes.size());
        if (put < 0 && errno == EINTR) continue;
        if (put < 0) return false;
        bytes.remove_prefix(put);
    }
    return true;
}

ssize_t WriteText(void* cookie, const char* text, size_t size) {
    auto* file = static_cast<TextFile*>(cookie);
    file->converted.clear();
    for (size_t i = 0; i < size; ++i) {
        if (text[i] == '\n') file->converted += '\r';
        file->converted += text[i];
    }
    return WriteAll(file->descriptor, file->converted) ? size : 0;
}

ssize_t ReadText(void* cookie, char* buffer, size_t size) {
    return read(static_cast<TextFile*>(cookie)->descriptor, buffer, size);
}

int SeekText(void* cookie, off64_t* position, int from) {
    const off64_t moved = lseek(static_cast<TextFile*>(cookie)->descriptor, *position, from);
    if (moved < 0) return -1;
    *position = moved;
    return 0;
}

int CloseText(void* cookie) {
    std::unique_ptr<TextFile> file(static_cast<TextFile*>(cookie));
    return close(file->descriptor);
}

}  // namespace

FILE* OpenStream(const char* path, const char* mode) {
    const std::string_view kind = mode;
    const bool plus = kind.find('+') != kind.npos, creates = kind[0] != 'r';
    const DWORD access = (kind[0] == 'r' || plus ? GENERIC_READ : 0) | (creates || plus ? GENERIC_WRITE : 0);
    const HANDLE handle = CreateFileA(path, access, 0, nullptr,
                                      kind[0] == 'r'   ? OPEN_EXISTING
                                      : kind[0] == 'w' ? CREATE_ALWAYS
                                                       : OPEN_ALWAYS,
                                      0);
    if (handle == INVALID_HANDLE_VALUE) return nullptr;

    const int descriptor = DescriptorOf(handle);
    if (kind[0] == 'a') fcntl(descriptor, F_SETFL, fcntl(descriptor, F_GETFL) | O_APPEND);
    if (!(access & GENERIC_WRITE) || kind.find('b') != kind.npos) return fdopen(descriptor, mode);

    const cookie_io_functions_t functions = {ReadText, WriteText, SeekText, CloseText};
    return fopencookie(new TextFile{descriptor}, mode, functions);
}

}  // namespace host
