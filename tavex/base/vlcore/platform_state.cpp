#include "tavex/base/vlcore/platform_state.h"

#include <algorithm>

#include "platform/modules.h"
#include "platform/ui.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/base/vlcore/memory_zones.h"

namespace {

constexpr size_t kMostModules = 256;

VLSystemKind SystemKind() {
    const host::DWORD version = host::GetVersion();
    if (!(version & 0x80000000)) return VLSystemKind::NewTechnology;
    return (version & 0xFF) < 4 ? VLSystemKind::Win32s : VLSystemKind::Windows95;
}

auto FindKind(TVLPlatformState& platform, int32_t kind) {
    return std::find_if(platform.modules.begin(), platform.modules.end(),
                        [kind](const TVLPlatformState::Module& entry) { return entry.kind == kind; });
}

}  // namespace

TVLPlatformState* VLCurrentPlatform() {
    return VLCurrentZone() ? VLCurrentZone()->platform.get() : nullptr;
}

bool VLCoreOpen(host::HMODULE module, bool openDrawDib) {
    return VLMemOpen() && VLPlatformInit(module, openDrawDib, nullptr);
}

void VLCoreClose() {
    TVLPlatformState* platform = VLCurrentPlatform();
    if (platform && --platform->references == 0) {
        if (platform->drawDib) platform->drawDib->Close();
        VLCurrentZone()->platform.reset();
    }
    VLMemClose();
}

bool VLPlatformInit(host::HMODULE module, bool openDrawDib, VLMouseHook hook) {
    if (!VLCurrentZone()) return false;
    if (VLCurrentPlatform()) {
        ++VLCurrentPlatform()->references;
        return true;
    }

    auto platform = std::make_unique<TVLPlatformState>();
    if (openDrawDib) platform->drawDib = VLDrawDib::Open();
    platform->systemKind = SystemKind();
    platform->processorCount = host::ProcessorCount();
    platform->screenDepth = VLScreenDepth();
    platform->mouseHook = hook;
    VLCurrentZone()->platform = std::move(platform);

    TVLFilePath program;
    if (module && program.SetToProgram()) VLRegisterModule(module, kVLDialogModule, program);
    return true;
}

bool VLRegisterModule(host::HMODULE module, int32_t kind, const TVLFilePath& path) {
    TVLPlatformState* platform = VLCurrentPlatform();
    if (!platform || !module || platform->modules.size() == kMostModules) return false;
    for (const auto& entry : platform->modules) {
        if (entry.module == module && entry.kind == kind) return false;
    }
    platform->modules.push_back({module, kind, path});
    return true;
}

bool VLUnregisterModule(int32_t kind) {
    TVLPlatformState* platform = VLCurrentPlatform();
    if (!platform) return false;
    const auto entry = FindKind(*platform, kind);
    if (entry == platform->modules.end()) return false;
    platform->modules.erase(entry);
    return true;
}

host::HMODULE VLFindModule(int32_t kind) {
    TVLPlatformState* platform = VLCurrentPlatform();
    if (!platform) return nullptr;
    const auto entry = FindKind(*platform, kind);
    return entry == platform->modules.end() ? nullptr : entry->module;
}

bool VLCallMouseHook(host::HWND window, const TVLPoint& point) {
    TVLPlatformState* platform = VLCurrentPlatform();
    if (!platform || !platform->mouseHook || platform->hookRunning) return false;
    platform->hookRunning = true;
    platform->mouseHook(window, point);
    platform->hookRunning = false;
    return true;
}

static void SetCursorHidden(bool hidden) {
    TVLPlatformState* platform = VLCurrentPlatform();
    if (!platform || platform->cursorHidden == hidden) return;
    platform->cursorHidden = hidden;
    host::ShowCursor(!hidden);
}

void VLHideCursor() {
    SetCursorHidden(true);
}

void VLShowCursor() {
    SetCursorHidden(false);
}

// ---- DrawDib -------------------------------------------------------------------------------------------------------

namespace {

constexpr char kDrawDibLibrary[] = "MSVFW32.DLL";

using OpenProcedure = void* (*)();
using CloseProcedure = host::BOOL (*)(void* handle);
using DrawProcedure = host::BOOL (*)(void* handle, host::HDC dc, int x, int y, int width, int height,
                                     const host::BITMAPINFOHEADER* header, void* bits, int fromX, int fromY,
                                     int fromWidth, int fromHeight, host::UINT flags);

template <typename Procedure>
Procedure Find(host::HMODULE library, const char* name) {
    return reinterpret_cast<Procedure>(host::GetProcAddress(library, name));
}

}  // namespace

std::optional<VLDrawDib> VLDrawDib::Open() {
    VLDrawDib opened;
    opened.library = host::LoadLibraryA(kDrawDibLibrary);
    if (!opened.library) return {};
    const auto open = Find<OpenProcedure>(opened.library, "DrawDibOpen");
    opened.handle = open ? open() : nullptr;
    if (opened.handle) return opened;
    host::FreeLibrary(opened.library);
    return {};
}

void VLDrawDib::Close() {
    if (const auto close = Find<CloseProcedure>(library, "DrawDibClose")) close(handle);
    host::FreeLibrary(library);
    *this = {};
}

bool VLDrawDib::Draw(host::HDC dc, const TVLRect& dest, const host::BITMAPINFO* info, void* bits,
                     const TVLRect& source) const {
    const auto draw = Find<DrawProcedure>(library, "DrawDibDraw");
    return draw && draw(handle, dc, dest.left, dest.top, dest.Width(), dest.Height(), &info->bmiHeader, bits,
                        source.left, source.top, source.Width(), source.Height(), 0);
}
