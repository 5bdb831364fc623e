#include "platform/clipboard.h"

#include <set>

#include "platform/desktop/clipboard_pictures.h"
#include "platform/desktop/desktop_clipboard.h"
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
DesktopClipboard* desktop = nullptr;
Clipping onDesktop;    // what this program or another last put there
std::string fullText;  // UTF-8, where CF_TEXT is made from a text that may have other scripts
std::set<HWND> acceptingWindows;

void Free(const Entry& entry) {
    entry.format == CF_BITMAP ? void(DeleteObject(static_cast<HBITMAP>(entry.block))) : void(GlobalFree(entry.block));
}

void Clear() {
    for (const auto& entry : entries) Free(entry);
    entries.clear();
    fullText.clear();
}

std::string_view BytesOf(UINT format) {
    const HGLOBAL block = GetClipboardData(format);
    return block ? std::string_view(static_cast<const char*>(GlobalLock(block)), GlobalSize(block)) : "";
}

void Put(UINT format, std::string_view bytes) {
    const HGLOBAL block = bytes.empty() ? nullptr : GlobalAlloc(GMEM_MOVEABLE, bytes.size());
    if (!block) return;
    memcpy(GlobalLock(block), bytes.data(), bytes.size());
    entries.push_back({format, block});
}

std::string HostText() {
    if (!fullText.empty()) return fullText;
    const std::string_view bytes = BytesOf(CF_TEXT);
    std::string text = Utf8FromWindows(bytes.substr(0, bytes.find('\0')));
    std::erase(text, '\r');
    return text;
}

void PutHostText(std::string_view hostText) {
    if (hostText.empty()) return;
    std::string text;
    for (char c : WindowsFromUtf8(hostText)) {
        if (c == '\n' && !text.ends_with('\r')) text += '\r';
        text += c;
    }
    Put(CF_TEXT, text + '\0');
    fullText = hostText;
}

void NoteChange() {
    changed = false;
    if (changedHook) changedHook();
}

}  // namespace

BOOL OpenClipboard(HWND) {
    if (isOpen) return 0;
    HostClipboardChanged();  // the desktop does not tell by itself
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
    if (desktop) desktop->Offer(onDesktop = {HostText(), PngFromDib(BytesOf(CF_DIB))});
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
    if (format == CF_TEXT) fullText.clear();
    changed = true;
    return block;
}

HGLOBAL GetClipboardData(UINT format) {
    for (const auto& entry : entries)
        if (entry.format == format) return entry.block;
    return nullptr;
}

BOOL IsClipboardFormatAvailable(UINT format) {
    HostClipboardChanged();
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
    auto clipping = desktop && !isOpen ? desktop->Fetch() : std::nullopt;
    if (!clipping || *clipping == onDesktop) return;
    onDesktop = std::move(*clipping);
    Clear();
    PutHostText(onDesktop.text);
    Put(CF_DIB, DibFromPng(onDesktop.png));
    NoteChange();
}

void UseDesktopClipboard(DesktopClipboard* clipboard) {
    desktop = clipboard;
}

void CopyText(std::string_view utf8) {
    if (!OpenClipboard(nullptr)) return;
    EmptyClipboard();
    PutHostText(utf8);
    CloseClipboard();
}

std::string TextToPaste() {
    HostClipboardChanged();
    return HostText();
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
