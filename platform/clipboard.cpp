#include "platform/clipboard.h"

#include <SDL.h>

#include <set>

#include "platform/gdi.h"
#include "platform/locale.h"
#include "platform/memory.h"

namespace host {

struct DroppedFiles {
    POINT point;
    std::vector<std::string> paths;
};

namespace {

struct Entry {
    UINT format;
    HGLOBAL block;
};

std::vector<Entry>& entries = *new std::vector<Entry>;  // up to the end of the process
bool isOpen = false, changed = false;
void (*changedHook)() = nullptr;
std::string textOnHost;  // what this program or another last put there, in the host's form
std::set<HWND> acceptingWindows;

bool HasHostClipboard() {
    return SDL_WasInit(SDL_INIT_VIDEO);
}

void Free(const Entry& entry) {
    entry.format == CF_BITMAP ? void(DeleteObject(static_cast<HBITMAP>(entry.block))) : void(GlobalFree(entry.block));
}

void Clear() {
    for (const auto& entry : entries) Free(entry);
    entries.clear();
}

std::string HostText(HGLOBAL block) {
    const std::string_view bytes(static_cast<const char*>(GlobalLock(block)), GlobalSize(block));
    std::string text = Utf8FromWindows(bytes.substr(0, bytes.find('\0')));
    std::erase(text, '\r');
    return text;
}

HGLOBAL TextBlock(std::string_view hostText) {
    std::string text;
    for (char c : WindowsFromUtf8(hostText)) {
        if (c == '\n' && !text.ends_with('\r')) text += '\r';
        text += c;
    }
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, text.size() + 1);
    if (block) memcpy(GlobalLock(block), text.c_str(), text.size() + 1);
    return block;
}

void NoteChange() {
    changed = false;
    if (changedHook) changedHook();
}

}  // namespace

BOOL OpenClipboard(HWND) {
    if (isOpen) return 0;
    isOpen = true;
    return 1;
}

BOOL EmptyClipboard() {
    if (!isOpen) return 0;
    Clear();
    changed = true;
    return 1;
}

BOOL CloseClipboard() {
    if (!isOpen) return 0;
    isOpen = false;
    if (!changed) return 1;
    if (const HGLOBAL text = GetClipboardData(CF_TEXT); HasHostClipboard()) {
        textOnHost = text ? HostText(text) : "";
        SDL_SetClipboardText(textOnHost.c_str());
    }
    NoteChange();
    return 1;
}

HGLOBAL SetClipboardData(UINT format, HGLOBAL block) {
    if (!isOpen || !block) return nullptr;
    const auto known =
        std::find_if(entries.begin(), entries.end(), [&](const Entry& entry) { return entry.format == format; });
    if (known == entries.end()) {
        entries.push_back({format, block});
    } else {
        if (known->block != block) Free(*known);
        known->block = block;
    }
    changed = true;
    return block;
}

HGLOBAL GetClipboardData(UINT format) {
    for (const auto& entry : entries)
        if (entry.format == format) return entry.block;
    return nullptr;
}

BOOL IsClipboardFormatAvailable(UINT format) {
    return GetClipboardData(format) != nullptr;
}

UINT EnumClipboardFormats(UINT previous) {
    size_t next = 0;
    if (previous) {
        while (next < entries.size() && entries[next].format != previous) ++next;
        ++next;
    }
    return next < entries.size() ? entries[next].format : 0;
}

void SetClipboardChangedHook(void (*hook)()) {
    changedHook = hook;
}

void HostClipboardChanged() {
    if (!HasHostClipboard() || isOpen) return;
    std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
    if (!text || !*text || textOnHost == text.get()) return;
    textOnHost = text.get();
    Clear();
    if (const HGLOBAL block = TextBlock(textOnHost)) entries.push_back({CF_TEXT, block});
    NoteChange();
}

HDROP MakeDroppedFiles(POINT point, std::vector<std::string> windowsPaths) {
    return new DroppedFiles{point, std::move(windowsPaths)};
}

void DragAcceptFiles(HWND window, BOOL accept) {
    if (accept)
        acceptingWindows.insert(window);
    else
        acceptingWindows.erase(window);
}

bool AcceptsDroppedFiles(HWND window) {
    return acceptingWindows.contains(window);
}

UINT DragQueryFileA(HDROP files, UINT index, char* buffer, UINT size) {
    if (!files) return 0;
    if (index == kCountOfDroppedFiles) return static_cast<UINT>(files->paths.size());
    if (index >= files->paths.size()) return 0;
    const std::string& path = files->paths[index];
    if (!buffer || !size) return static_cast<UINT>(path.size());
    const size_t length = std::min<size_t>(path.size(), size - 1);
    memcpy(buffer, path.data(), length);
    buffer[length] = 0;
    return static_cast<UINT>(length);
}

BOOL DragQueryPoint(HDROP files, POINT* point) {
    if (!files) return 0;
    *point = files->point;
    return 1;
}

void DragFinish(HDROP files) {
    delete files;
}

}  // namespace host
