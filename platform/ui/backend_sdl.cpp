// The user's screen: one SDL window.
#include <SDL.h>
#include <signal.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/clock.h"
#include "platform/desktop/desktop_clipboard.h"
#include "platform/host_names.h"
#include "platform/locale.h"
#include "platform/paths.h"
#include "platform/programs.h"
#include "platform/ui/backend.h"
#include "platform/ui/x_window.h"

namespace host {

namespace {

// Keys without a character, by their place on the keyboard.
int SpecialKey(SDL_Scancode code) {
    if (code >= SDL_SCANCODE_F1 && code <= SDL_SCANCODE_F12) return VK_F1 + (code - SDL_SCANCODE_F1);
    if (code >= SDL_SCANCODE_KP_1 && code <= SDL_SCANCODE_KP_9) return VK_NUMPAD0 + 1 + (code - SDL_SCANCODE_KP_1);
    switch (code) {
        case SDL_SCANCODE_LSHIFT:
        case SDL_SCANCODE_RSHIFT: return VK_SHIFT;
        case SDL_SCANCODE_LCTRL:
        case SDL_SCANCODE_RCTRL: return VK_CONTROL;
        case SDL_SCANCODE_LALT: return VK_MENU;
        case SDL_SCANCODE_CAPSLOCK: return VK_CAPITAL;
        case SDL_SCANCODE_NUMLOCKCLEAR: return VK_NUMLOCK;
        case SDL_SCANCODE_PAUSE: return VK_PAUSE;
        case SDL_SCANCODE_RETURN:
        case SDL_SCANCODE_KP_ENTER: return VK_RETURN;
        case SDL_SCANCODE_ESCAPE: return VK_ESCAPE;
        case SDL_SCANCODE_BACKSPACE: return VK_BACK;
        case SDL_SCANCODE_TAB: return VK_TAB;
        case SDL_SCANCODE_SPACE: return VK_SPACE;
        case SDL_SCANCODE_INSERT: return VK_INSERT;
        case SDL_SCANCODE_DELETE: return VK_DELETE;
        case SDL_SCANCODE_HOME: return VK_HOME;
        case SDL_SCANCODE_END: return VK_END;
        case SDL_SCANCODE_PAGEUP: return VK_PRIOR;
        case SDL_SCANCODE_PAGEDOWN: return VK_NEXT;
        case SDL_SCANCODE_LEFT: return VK_LEFT;
        case SDL_SCANCODE_UP: return VK_UP;
        case SDL_SCANCODE_RIGHT: return VK_RIGHT;
        case SDL_SCANCODE_DOWN: return VK_DOWN;
        case SDL_SCANCODE_HELP: return VK_HELP;
        case SDL_SCANCODE_KP_0: return VK_NUMPAD0;
        case SDL_SCANCODE_KP_PERIOD: return VK_DECIMAL;
        case SDL_SCANCODE_KP_PLUS: return VK_ADD;
        case SDL_SCANCODE_KP_MINUS: return VK_SUBTRACT;
        case SDL_SCANCODE_KP_MULTIPLY: return VK_MULTIPLY;
        case SDL_SCANCODE_KP_DIVIDE: return VK_DIVIDE;
        default: return 0;
    }
}

int KeyWithCharacter(int character) {
    if (character >= 'a' && character <= 'z') return character - 'a' + 'A';
    if (character >= '0' && character <= '9') return character;
    switch (character) {
        case ';': return VK_OEM_1;
        case '=': return VK_OEM_PLUS;
        case ',': return VK_OEM_COMMA;
        case '-': return VK_OEM_MINUS;
        case '.': return VK_OEM_PERIOD;
        case '/': return VK_OEM_2;
        case '`': return VK_OEM_3;
        case '[': return VK_OEM_4;
        case '\\': return VK_OEM_5;
        case ']': return VK_OEM_6;
        case '\'': return VK_OEM_7;
        case '<': return VK_OEM_102;
    }
    return 0;
}

// What the keypad does without the number lock.
int KeypadArrow(int key) {
    constexpr int kArrows[] = {VK_INSERT, VK_END, VK_DOWN, VK_NEXT, VK_LEFT, 0, VK_RIGHT, VK_HOME, VK_UP, VK_PRIOR};
    if (key == VK_DECIMAL) return VK_DELETE;
    return key >= VK_NUMPAD0 && key <= VK_NUMPAD0 + 9 ? kArrows[key - VK_NUMPAD0] : key;
}

// The key that stands there on a US keyboard.
int PositionOf(SDL_Scancode code) {
    if (code == SDL_SCANCODE_KP_ENTER) return VK_SEPARATOR;
    if (const int special = SpecialKey(code)) return special;
    if (code >= SDL_SCANCODE_A && code <= SDL_SCANCODE_Z) return 'A' + (code - SDL_SCANCODE_A);
    if (code >= SDL_SCANCODE_1 && code <= SDL_SCANCODE_9) return '1' + (code - SDL_SCANCODE_1);
    switch (code) {
        case SDL_SCANCODE_0: return '0';
        case SDL_SCANCODE_SEMICOLON: return VK_OEM_1;
        case SDL_SCANCODE_EQUALS: return VK_OEM_PLUS;
        case SDL_SCANCODE_COMMA: return VK_OEM_COMMA;
        case SDL_SCANCODE_MINUS: return VK_OEM_MINUS;
        case SDL_SCANCODE_PERIOD: return VK_OEM_PERIOD;
        case SDL_SCANCODE_SLASH: return VK_OEM_2;
        case SDL_SCANCODE_GRAVE: return VK_OEM_3;
        case SDL_SCANCODE_LEFTBRACKET: return VK_OEM_4;
        case SDL_SCANCODE_BACKSLASH: return VK_OEM_5;
        case SDL_SCANCODE_RIGHTBRACKET: return VK_OEM_6;
        case SDL_SCANCODE_APOSTROPHE: return VK_OEM_7;
        case SDL_SCANCODE_NONUSBACKSLASH: return VK_OEM_102;
        default: return 0;
    }
}

constexpr SIZE kLeastSize{800, 600}, kUsualSize{1280, 800};

bool IsOnX() {
    return std::string_view(SDL_GetCurrentVideoDriver()) == "x11";
}

// The desktop's pixels. Some window managers put the title bar above the centred picture, others move the picture down
// by its height.
SIZE RoomOnDesktop() {
    constexpr int kTitleBars = 80;
    SDL_Rect room{0, 0, kUsualSize.cx, kUsualSize.cy + kTitleBars};
    SDL_GetDisplayUsableBounds(0, &room);
    return {room.w, room.h - kTitleBars};
}

// Pixels of the desktop for one of the program, as far as the smallest window still fits. Only whole ones are sharp.
// Other screens than X enlarge a window by themselves.
int DesktopScale() {
    if (!IsOnX()) return 1;
    const SIZE room = RoomOnDesktop();
    const int most = std::min(room.cx / kLeastSize.cx, room.cy / kLeastSize.cy);
    return std::max(1, std::min(int(std::lround(ScaleOfXDesktop())), most));
}

SIZE FittingSize(int scale) {
    const SIZE room = RoomOnDesktop();
    return {std::clamp(room.cx / scale, kLeastSize.cx, kUsualSize.cx),
            std::clamp(room.cy / scale, kLeastSize.cy, kUsualSize.cy)};
}

using Surface = std::unique_ptr<SDL_Surface, decltype([](SDL_Surface* surface) { SDL_FreeSurface(surface); })>;

Surface SurfaceOver(const uint32_t* pixels, int width, int height, int rowPixels, Uint32 format) {
    return Surface(
        SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint32_t*>(pixels), width, height, 32, rowPixels * 4, format));
}

// A part of the enlarged picture.
std::vector<uint32_t> Enlarged(const uint32_t* pixels, int rowPixels, int scale, const SDL_Rect& part) {
    std::vector<uint32_t> enlarged;
    enlarged.reserve(size_t(part.w) * size_t(part.h));
    for (int y = part.y; y < part.y + part.h; ++y)
        for (int x = part.x; x < part.x + part.w; ++x) enlarged.push_back(pixels[y / scale * rowPixels + x / scale]);
    return enlarged;
}

// Where there is no X: SDL knows only text.
class SdlClipboard : public DesktopClipboard {
  public:
    void Offer(Clipping clipping) override { SDL_SetClipboardText(clipping.text.c_str()); }
    std::optional<Clipping> Fetch() override {
        const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
        return text && *text ? std::optional(Clipping{text.get(), ""}) : std::nullopt;
    }
};

class SdlBackend : public Backend {
  public:
    SdlBackend() : clipboard(IsOnX() ? MakeXClipboard() : std::make_unique<SdlClipboard>()) {
        UseDesktopClipboard(clipboard.get());
    }

    ~SdlBackend() override {
        UseDesktopClipboard(nullptr);
        Close();
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }

    void Open(const std::string& title, bool fullScreen) override {
        Close();
        const Uint32 flags = SDL_WINDOW_HIDDEN | (fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : SDL_WINDOW_RESIZABLE);
        window = SDL_CreateWindow(ShownText(title).c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                                  OnDesktop(size.cx), OnDesktop(size.cy), flags);
        if (!window) {
            std::fprintf(stderr, "The program's window cannot be opened: %s\n", SDL_GetError());
            std::exit(1);
        }
        SDL_GetWindowSurface(window);  // it may make the window anew, which then has no size to come back to
        SDL_SetWindowMinimumSize(window, OnDesktop(kLeastSize.cx), OnDesktop(kLeastSize.cy));
        ReadSize();
        SDL_StartTextInput();
        SDL_EventState(SDL_DROPFILE, SDL_ENABLE);
    }

    void Close() override {
        if (pointer) SDL_FreeCursor(pointer);
        if (window) SDL_DestroyWindow(window);
        pointer = nullptr;
        window = nullptr;
    }

    SIZE Size() override { return size; }
    void SetTitle(const std::string& title) override { SDL_SetWindowTitle(window, ShownText(title).c_str()); }
    void Show(bool show) override {
        if (!show) return SDL_HideWindow(window);
        askedToShow = GetTickCount();
        if (!AskForShowing(window)) SDL_ShowWindow(window);
    }
    // The program lays out its windows next, so it has to know what the window manager gives.
    void ShowMaximised() override {
        if (std::getenv("HOST_SCREEN")) return Show(true);
        constexpr DWORD kPatienceToShow = 5000, kPatienceToMaximise = 1500;
        Show(true);
        AwaitWindow(kPatienceToShow, [&] { return SDL_GetWindowFlags(window) & SDL_WINDOW_SHOWN; });
        // Only now: a window that is born maximised is put too low by the height of its title bar.
        const SIZE before = size;
        SDL_MaximizeWindow(window);
        AwaitWindow(kPatienceToMaximise, [&] { return ReadSize(), size.cx != before.cx || size.cy != before.cy; });
    }
    void SetIcon(const IconImage& icon) override {
        SDL_SetWindowIcon(
            window,
            SurfaceOver(icon.pixels.data(), icon.width, icon.height, icon.width, SDL_PIXELFORMAT_ARGB8888).get());
    }
    void Minimise() override { SDL_MinimizeWindow(window); }
    void Restore() override { SDL_RestoreWindow(window); }
    void Raise() override {
        if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
        SDL_RaiseWindow(window);
    }
    void MovePointer(POINT place) override { SDL_WarpMouseInWindow(window, OnDesktop(place.x), OnDesktop(place.y)); }

    void Wait(DWORD milliseconds) override {
        if (IsStillUnseen()) milliseconds = std::min(milliseconds, kAskAgainAfter);
        SDL_WaitEventTimeout(nullptr, int(std::min<DWORD>(milliseconds, 60'000)));
    }

    void Present(const ScreenPixels& picture, const RECT& changed) override {
        SDL_Surface* surface = window ? SDL_GetWindowSurface(window) : nullptr;
        if (!surface) return;
        const int left = std::max(0, OnDesktop(changed.left)), top = std::max(0, OnDesktop(changed.top));
        const SDL_Rect part{left, top,
                            std::min({OnDesktop(changed.right), OnDesktop(picture.width), surface->w}) - left,
                            std::min({OnDesktop(changed.bottom), OnDesktop(picture.height), surface->h}) - top};
        if (part.w <= 0 || part.h <= 0) return;
        const int rowPixels = int(picture.rowPixels);
        SDL_Rect from = part, to = part;
        if (scale == 1) {
            const Surface whole =
                SurfaceOver(picture.pixels, picture.width, picture.height, rowPixels, SDL_PIXELFORMAT_RGB888);
            SDL_BlitSurface(whole.get(), &from, surface, &to);
        } else {
            const auto pixels = Enlarged(picture.pixels, rowPixels, scale, part);
            SDL_BlitSurface(SurfaceOver(pixels.data(), part.w, part.h, part.w, SDL_PIXELFORMAT_RGB888).get(), nullptr,
                            surface, &to);
        }
        SDL_UpdateWindowSurfaceRects(window, &part, 1);
    }

    void SetPointer(const IconImage* image) override {
        SDL_ShowCursor(image ? SDL_ENABLE : SDL_DISABLE);
        if (!image || image->pixels.empty()) return;
        const SDL_Rect all{0, 0, OnDesktop(image->width), OnDesktop(image->height)};
        const auto pixels = Enlarged(image->pixels.data(), image->width, scale, all);
        const Surface surface = SurfaceOver(pixels.data(), all.w, all.h, all.w, SDL_PIXELFORMAT_ARGB8888);
        SDL_Cursor* fresh =
            SDL_CreateColorCursor(surface.get(), OnDesktop(image->hotSpot.x), OnDesktop(image->hotSpot.y));
        if (!fresh) return;
        SDL_SetCursor(fresh);
        if (pointer) SDL_FreeCursor(pointer);
        pointer = fresh;
    }

    bool Next(HostInput& input) override {
        if (!typed.empty()) return NextCharacter(input);
        for (SDL_Event event; SDL_PollEvent(&event);) {
            input = {};
            if (Translate(event, input)) return true;
        }
        return false;
    }

  private:
    static constexpr DWORD kAskAgainAfter = 1000;

    int OnDesktop(int length) const { return length * scale; }
    POINT InProgram(int x, int y) const { return {x / scale, y / scale}; }

    void ReadSize() {
        int width = 0, height = 0;
        SDL_GetWindowSize(window, &width, &height);
        const POINT last = InProgram(width - 1, height - 1);
        size = {last.x + 1, last.y + 1};
    }

    // A window manager that is just starting may lose the request to show a window: it is asked again.
    bool IsStillUnseen() {
        if (askedToShow && SDL_GetWindowFlags(window) & SDL_WINDOW_SHOWN) askedToShow.reset();
        if (askedToShow && GetTickCount() - *askedToShow >= kAskAgainAfter) Show(true);
        return askedToShow.has_value();
    }

    // What happens meanwhile stays in SDL's queue.
    void AwaitWindow(DWORD patience, const std::function<bool()>& isThere) {
        for (const DWORD start = GetTickCount(); SDL_PumpEvents(), !isThere() && GetTickCount() - start < patience;) {
            IsStillUnseen();
            SDL_Delay(5);
        }
    }

    bool Translate(const SDL_Event& event, HostInput& input) {
        switch (event.type) {
            case SDL_MOUSEMOTION:
                input.kind = HostInput::Move;
                input.place = last = InProgram(event.motion.x, event.motion.y);
                return true;
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP:
                if (event.button.button > SDL_BUTTON_RIGHT) return false;
                input.kind = event.type == SDL_MOUSEBUTTONDOWN ? HostInput::Down : HostInput::Up;
                input.place = last = InProgram(event.button.x, event.button.y);
                input.button = event.button.button == SDL_BUTTON_LEFT    ? 0
                               : event.button.button == SDL_BUTTON_RIGHT ? 1
                                                                         : 2;
                // A drag that leaves the window goes on.
                SDL_CaptureMouse(SDL_GetMouseState(nullptr, nullptr) ? SDL_TRUE : SDL_FALSE);
                return true;
            case SDL_MOUSEWHEEL:
                input.kind = HostInput::Wheel;
                input.place = last;
                input.amount = 120 * event.wheel.y;
                return event.wheel.y != 0;
            case SDL_KEYDOWN:
            case SDL_KEYUP: return TranslateKey(event.key, input);
            case SDL_TEXTINPUT: typed = UnicodeFromUtf8(event.text.text); return !typed.empty() && NextCharacter(input);
            case SDL_QUIT: input.kind = HostInput::EndSession; return true;  // made of SIGTERM and SIGINT
            case SDL_WINDOWEVENT: return TranslateWindow(event.window, input);
            case SDL_DROPFILE:
                dropped.push_back(WindowsPath(event.drop.file));
                SDL_free(event.drop.file);
                return false;
            case SDL_DROPCOMPLETE:
                input.kind = HostInput::Drop;
                SDL_GetMouseState(&input.place.x, &input.place.y);
                input.place = InProgram(input.place.x, input.place.y);
                input.paths = std::exchange(dropped, {});
                return !input.paths.empty();
        }
        return false;
    }

    bool TranslateKey(const SDL_KeyboardEvent& key, HostInput& input) {
        FollowKeyboardLayout(window);
        const SDL_Scancode code = key.keysym.scancode;
        input.kind = key.type == SDL_KEYDOWN ? HostInput::KeyDown : HostInput::KeyUp;
        input.position = PositionOf(code);
        input.key = SpecialKey(code);
        if (!input.key) input.key = KeyWithCharacter(SDL_GetKeyFromScancode(code));
        if (!input.key) input.key = input.position;
        if (!(key.keysym.mod & KMOD_NUM)) input.key = KeypadArrow(input.key);
        input.repeated = key.repeat;
        input.capsLock = key.keysym.mod & KMOD_CAPS;
        lastKey = input;
        return input.key != 0;
    }

    bool NextCharacter(HostInput& input) {
        input = {.kind = HostInput::Character,
                 .key = uint8_t(WindowsCharacter(typed.front()).value_or('?')),
                 .position = lastKey.position,
                 .character = typed.front(),
                 .repeated = lastKey.repeated};
        typed.erase(0, 1);
        return true;
    }

    bool TranslateWindow(const SDL_WindowEvent& event, HostInput& input) {
        switch (event.event) {
            case SDL_WINDOWEVENT_SIZE_CHANGED:
                ReadSize();
                input.kind = HostInput::Resize;
                input.place = {size.cx, size.cy};
                return true;
            case SDL_WINDOWEVENT_CLOSE: input.kind = HostInput::Close; return true;
            case SDL_WINDOWEVENT_EXPOSED: AddScreenDamage({0, 0, size.cx, size.cy}); return false;
            case SDL_WINDOWEVENT_FOCUS_GAINED:
            case SDL_WINDOWEVENT_FOCUS_LOST:
                input.kind = HostInput::Focus;
                input.on = event.event == SDL_WINDOWEVENT_FOCUS_GAINED;
                return true;
        }
        return false;
    }

    SDL_Window* window = nullptr;
    SDL_Cursor* pointer = nullptr;
    const std::unique_ptr<DesktopClipboard> clipboard;
    const int scale = DesktopScale();
    SIZE size = WantedScreenSize(FittingSize(scale));
    POINT last;
    HostInput lastKey;
    std::u32string typed;  // one event may hold several characters
    std::vector<std::string> dropped;
    std::optional<DWORD> askedToShow;  // and the window is not there yet
};

}  // namespace

std::unique_ptr<Backend> MakeSdlBackend() {
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return nullptr;
    const char* driver = SDL_GetCurrentVideoDriver();
    if (!driver || std::string_view(driver) == "dummy" || std::string_view(driver) == "offscreen") {
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return nullptr;
    }
    EndWithScreen();
    // The terminal that has started the program is closed: no reason to lose work either.
    if (signal(SIGHUP, [](int) { raise(SIGTERM); }) == SIG_IGN) signal(SIGHUP, SIG_IGN);
    WakeForCopies([] {
        SDL_Event nothing{};
        nothing.type = SDL_USEREVENT;
        SDL_PushEvent(&nothing);
    });
    return std::make_unique<SdlBackend>();
}

}  // namespace host
