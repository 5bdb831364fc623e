// The user's screen: one SDL window.
#include <SDL.h>

#include <algorithm>
#include <cstring>

#include "platform/clipboard.h"
#include "platform/clock.h"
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

// As large as the desktop has room for. Some window managers put the title bar above the centred picture, others move
// the picture down by its height.
SIZE FittingSize() {
    constexpr int kTitleBars = 80;
    SDL_Rect room{0, 0, 1280, 800 + kTitleBars};
    SDL_GetDisplayUsableBounds(0, &room);
    return {std::clamp(room.w, 800, 1280), std::clamp(room.h - kTitleBars, 600, 800)};
}

class SdlBackend : public Backend {
  public:
    ~SdlBackend() override {
        Close();
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
    }

    void Open(const std::string& title, bool fullScreen) override {
        Close();
        const Uint32 flags = SDL_WINDOW_HIDDEN | (fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : SDL_WINDOW_RESIZABLE);
        window = SDL_CreateWindow(Utf8FromWindows(title).c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                                  size.cx, size.cy, flags);
        if (!window) {
            std::fprintf(stderr, "The program's window cannot be opened: %s\n", SDL_GetError());
            std::exit(1);
        }
        SDL_SetWindowMinimumSize(window, 800, 600);
        SDL_GetWindowSize(window, &size.cx, &size.cy);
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
    void SetTitle(const std::string& title) override { SDL_SetWindowTitle(window, Utf8FromWindows(title).c_str()); }
    void Show(bool show) override {
        if (!show) return SDL_HideWindow(window);
        askedToShow = GetTickCount();
        if (!AskForShowing(window)) SDL_ShowWindow(window);
    }
    void Minimise() override { SDL_MinimizeWindow(window); }
    void Restore() override { SDL_RestoreWindow(window); }
    void Raise() override {
        if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
        SDL_RaiseWindow(window);
    }
    void MovePointer(POINT place) override { SDL_WarpMouseInWindow(window, place.x, place.y); }

    void Wait(DWORD milliseconds) override {
        constexpr DWORD kPatience = 1000;
        if (askedToShow) {
            if (SDL_GetWindowFlags(window) & SDL_WINDOW_SHOWN) {
                askedToShow.reset();
            } else {
                milliseconds = std::min(milliseconds, kPatience);
                if (GetTickCount() - *askedToShow >= kPatience) Show(true);
            }
        }
        SDL_WaitEventTimeout(nullptr, int(std::min<DWORD>(milliseconds, 60'000)));
    }

    void Present(const ScreenPixels& picture, const RECT& changed) override {
        SDL_Surface* surface = window ? SDL_GetWindowSurface(window) : nullptr;
        if (!surface) return;
        const SDL_Rect part{changed.left, changed.top, std::min(changed.right, surface->w) - changed.left,
                            std::min(changed.bottom, surface->h) - changed.top};
        if (part.w <= 0 || part.h <= 0) return;
        SDL_Surface* source = SDL_CreateRGBSurfaceWithFormatFrom(picture.pixels, picture.width, picture.height, 32,
                                                                 int(picture.rowPixels) * 4, SDL_PIXELFORMAT_RGB888);
        SDL_Rect from = part, to = part;
        SDL_BlitSurface(source, &from, surface, &to);
        SDL_FreeSurface(source);
        SDL_UpdateWindowSurfaceRects(window, &part, 1);
    }

    void SetPointer(const IconImage* image) override {
        SDL_ShowCursor(image ? SDL_ENABLE : SDL_DISABLE);
        if (!image || image->pixels.empty()) return;
        SDL_Surface* surface =
            SDL_CreateRGBSurfaceWithFormatFrom(const_cast<uint32_t*>(image->pixels.data()), image->width, image->height,
                                               32, image->width * 4, SDL_PIXELFORMAT_ARGB8888);
        SDL_Cursor* fresh = SDL_CreateColorCursor(surface, image->hotSpot.x, image->hotSpot.y);
        SDL_FreeSurface(surface);
        if (!fresh) return;
        SDL_SetCursor(fresh);
        if (pointer) SDL_FreeCursor(pointer);
        pointer = fresh;
    }

    bool Next(HostInput& input) override {
        for (SDL_Event event; SDL_PollEvent(&event);) {
            input = {};
            if (Translate(event, input)) return true;
        }
        return false;
    }

  private:
    bool Translate(const SDL_Event& event, HostInput& input) {
        switch (event.type) {
            case SDL_MOUSEMOTION:
                input.kind = HostInput::Move;
                input.place = last = {event.motion.x, event.motion.y};
                return true;
            case SDL_MOUSEBUTTONDOWN:
            case SDL_MOUSEBUTTONUP:
                if (event.button.button > SDL_BUTTON_RIGHT) return false;
                input.kind = event.type == SDL_MOUSEBUTTONDOWN ? HostInput::Down : HostInput::Up;
                input.place = last = {event.button.x, event.button.y};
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
            case SDL_TEXTINPUT: return TranslateText(event.text.text, input);
            case SDL_QUIT: input.kind = HostInput::Close; return true;
            case SDL_WINDOWEVENT: return TranslateWindow(event.window, input);
            case SDL_CLIPBOARDUPDATE: HostClipboardChanged(); return false;
            case SDL_DROPFILE:
                dropped.push_back(WindowsPath(event.drop.file));
                SDL_free(event.drop.file);
                return false;
            case SDL_DROPCOMPLETE:
                input.kind = HostInput::Drop;
                SDL_GetMouseState(&input.place.x, &input.place.y);
                input.paths = std::exchange(dropped, {});
                return !input.paths.empty();
        }
        return false;
    }

    bool TranslateKey(const SDL_KeyboardEvent& key, HostInput& input) {
        const SDL_Scancode code = key.keysym.scancode;
        input.kind = key.type == SDL_KEYDOWN ? HostInput::KeyDown : HostInput::KeyUp;
        input.position = PositionOf(code);
        input.key = SpecialKey(code);
        if (!input.key) input.key = KeyWithCharacter(key.keysym.sym);
        if (!input.key) input.key = input.position;
        if (!(key.keysym.mod & KMOD_NUM)) input.key = KeypadArrow(input.key);
        input.repeated = key.repeat;
        input.capsLock = key.keysym.mod & KMOD_CAPS;
        lastKey = input;
        return input.key != 0;
    }

    // One event may hold several characters; the rest follows as if typed.
    bool TranslateText(const char* text, HostInput& input) {
        const std::string characters = WindowsFromUtf8(text);
        if (characters.empty()) return false;
        input.kind = HostInput::Character;
        input.key = uint8_t(characters[0]);
        input.position = lastKey.position;
        input.repeated = lastKey.repeated;
        if (characters.size() > 1) {
            SDL_Event rest{};
            rest.type = SDL_TEXTINPUT;
            const std::string tail = Utf8FromWindows(std::string_view(characters).substr(1));
            std::strncpy(rest.text.text, tail.c_str(), sizeof rest.text.text - 1);
            SDL_PushEvent(&rest);
        }
        return true;
    }

    bool TranslateWindow(const SDL_WindowEvent& event, HostInput& input) {
        switch (event.event) {
            case SDL_WINDOWEVENT_SIZE_CHANGED:
                size = {event.data1, event.data2};
                input.kind = HostInput::Resize;
                input.place = {size.cx, size.cy};
                return true;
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
    SIZE size = WantedScreenSize(FittingSize());
    POINT last;
    HostInput lastKey;
    std::vector<std::string> dropped;
    std::optional<DWORD> askedToShow;  // and the window is not there yet
};

}  // namespace

std::unique_ptr<Backend> MakeSdlBackend() {
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return nullptr;
    const char* driver = SDL_GetCurrentVideoDriver();
    if (!driver || std::string_view(driver) == "dummy" || std::string_view(driver) == "offscreen") {
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return nullptr;
    }
    WakeForCopies([] {
        SDL_Event nothing{};
        nothing.type = SDL_USEREVENT;
        SDL_PushEvent(&nothing);
    });
    return std::make_unique<SdlBackend>();
}

}  // namespace host
