#include "platform/ui/script.h"

#include <fcntl.h>
#include <png.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <deque>
#include <sstream>

#include "platform/clock.h"
#include "platform/host_names.h"
#include "platform/locale.h"
#include "platform/paths.h"
#include "platform/ui/input.h"
#include "platform/ui/overlay.h"
#include "platform/ui/paint.h"
#include "platform/ui/picture_comparison.h"
#include "platform/ui/random_user.h"
#include "platform/ui/theme.h"
#include "platform/ui/window.h"

namespace host {

namespace {

using Words = std::vector<std::string>;  // UTF-8

struct Line {
    int number = 0;
    std::string text;
    Words words;
};

std::deque<Line> lines;
std::deque<HostInput> steps;  // of the line at work
std::string failure;
int lineNumber = 0, sleeps = 0, looks = 0, source = -1;
std::string unfinishedLine;
bool fromTest = false, given = false, isPipe = false;
DWORD waitingSince = 0;
bool waiting = false;
POINT pointer, origin;

struct RememberedPicture {
    RECT part;
    HostPicture picture;
};
std::map<std::string, RememberedPicture> remembered;

constexpr DWORD kPatience = 60'000;

// Words parted by blanks; quotes hold one together.
Words Split(const std::string& text) {
    Words words;
    for (size_t at = 0; at < text.size();) {
        if (text[at] == ' ' || text[at] == '\t' || text[at] == '\r') {
            ++at;
        } else if (text[at] == '#' && words.empty()) {
            break;
        } else if (text[at] == '"') {
            const size_t end = std::min(text.find('"', at + 1), text.size());
            words.push_back(text.substr(at + 1, end - at - 1));
            at = end + 1;
        } else {
            const size_t end = std::min(text.find_first_of(" \t\r", at), text.size());
            words.push_back(text.substr(at, end - at));
            at = end;
        }
    }
    return words;
}

void AddLine(const std::string& text) {
    Line line{++lineNumber, text, Split(text)};
    if (!line.words.empty()) lines.push_back(std::move(line));
}

// A file, or a pipe into which somebody types.
void ReadSource() {
    if (source < 0) return;
    char buffer[4096];
    for (ssize_t count; (count = read(source, buffer, sizeof buffer)) > 0;)
        unfinishedLine.append(buffer, size_t(count));
    for (size_t end; (end = unfinishedLine.find('\n')) != std::string::npos; unfinishedLine.erase(0, end + 1))
        AddLine(unfinishedLine.substr(0, end));
}

void Fail(const Line& line, const std::string& why) {
    failure = "script line " + std::to_string(line.number) + ": " + line.text + "\n  " + why;
    lines.clear();
    steps.clear();
    const std::string picture = fromTest ? "build/pictures/script-failure.png" : "script-failure.png";
    HostScreen().SavePng(picture);
    if (fromTest) return;
    std::fprintf(stderr, "%s\n  The screen is in %s\n", failure.c_str(), picture.c_str());
    std::fflush(nullptr);
    _exit(1);
}

int Number(const Words& words, size_t index, int otherwise = 0) {
    return index < words.size() ? std::atoi(words[index].c_str()) : otherwise;
}

POINT Place(const Words& words, size_t index) {
    return {origin.x + Number(words, index), origin.y + Number(words, index + 1)};
}

// "x y w h"; without them the whole screen.
RECT Part(const Words& words, size_t index, const HostPicture& screen) {
    if (words.size() < index + 4) return {0, 0, screen.width, screen.height};
    const POINT corner = Place(words, index);
    return {corner.x, corner.y, corner.x + Number(words, index + 2), corner.y + Number(words, index + 3)};
}

POINT MiddleOf(const RECT& rect) {
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

void Step(HostInput::Kind kind, POINT place, int button = 0) {
    HostInput input;
    input.kind = kind;
    input.place = pointer = place;
    input.button = button;
    steps.push_back(input);
}

void Click(POINT place, int count = 1) {
    Step(HostInput::Move, place);
    for (int i = 0; i < count; ++i) {
        Step(HostInput::Down, place);
        Step(HostInput::Up, place);
    }
}

// ---- Keys ---------------------------------------------------------------------------------------------------------

int KeyNamed(const std::string& name) {
    static const std::map<std::string, int, std::less<>> keys = {
        {"ctrl", VK_CONTROL},  {"shift", VK_SHIFT},    {"alt", VK_MENU},      {"capslock", VK_CAPITAL},
        {"return", VK_RETURN}, {"enter", VK_RETURN},   {"escape", VK_ESCAPE}, {"tab", VK_TAB},
        {"space", VK_SPACE},   {"backspace", VK_BACK}, {"delete", VK_DELETE}, {"insert", VK_INSERT},
        {"home", VK_HOME},     {"end", VK_END},        {"pageup", VK_PRIOR},  {"pagedown", VK_NEXT},
        {"left", VK_LEFT},     {"right", VK_RIGHT},    {"up", VK_UP},         {"down", VK_DOWN},
    };
    const std::string lower = LowerCase(name);
    if (const auto found = keys.find(lower); found != keys.end()) return found->second;
    if (lower.size() > 1 && lower[0] == 'f') return VK_F1 + std::atoi(lower.c_str() + 1) - 1;
    if (lower.size() == 4 && lower.starts_with("pad")) return VK_NUMPAD0 + lower[3] - '0';
    for (int key = 1; key < 256 && lower.size() == 1; ++key) {
        if ((key < VK_NUMPAD0 || key > VK_DIVIDE) && CharacterOfKey(key) == uint8_t(lower[0])) return key;
    }
    return 0;
}

void KeyStep(int key, bool down, char32_t character = 0) {
    HostInput input;
    input.kind = down ? HostInput::KeyDown : HostInput::KeyUp;
    input.key = input.position = key;
    steps.push_back(input);
    if (!down || !character) return;
    input.kind = HostInput::Character;
    input.character = character;
    input.key = uint8_t(WindowsCharacter(character).value_or('?'));
    steps.push_back(input);
}

int Shifted(int character) {
    constexpr std::string_view kPlain = "`1234567890-=[]\\;',./", kShifted = "~!@#$%^&*()_+{}|:\"<>?";
    const size_t place = character ? kPlain.find(char(character)) : std::string_view::npos;
    return place != std::string_view::npos ? kShifted[place] : UpperCase(char(character));
}

bool PressKeys(const std::string& combination) {
    std::vector<int> keys;
    std::istringstream parts(combination);
    for (std::string part; std::getline(parts, part, '+');) keys.push_back(KeyNamed(part.empty() ? "+" : part));
    if (keys.empty() || std::count(keys.begin(), keys.end(), 0)) return false;
    // With no other modifier than Shift a key also types its character.
    const bool shifted = keys.size() == 2 && keys[0] == VK_SHIFT;
    for (size_t i = 0; i < keys.size(); ++i) {
        const int character = CharacterOfKey(keys[i]);
        KeyStep(keys[i], true, keys.size() == 1 ? character : shifted && i == 1 ? Shifted(character) : 0);
    }
    for (size_t i = keys.size(); i-- > 0;) KeyStep(keys[i], false);
    return true;
}

void TypeText(const std::string& text) {
    for (const char32_t character : UnicodeFromUtf8(text)) {
        const int key = KeyNamed(std::string(1, WindowsCharacter(character).value_or('?')));
        KeyStep(key, true, character);
        KeyStep(key, false);
    }
}

// ---- What is on the screen ----------------------------------------------------------------------------------------

bool Holds(std::string_view text, std::string_view part) {
    return text.find(part) != std::string_view::npos;
}

// Front first: only what can be reached, as long as a dialog of the host is up.
std::vector<ShownControl> ShownTexts() {
    std::vector<ShownControl> texts;
    for (auto overlay = Overlays().rbegin(); overlay != Overlays().rend(); ++overlay) {
        for (const auto& [text, rect] : (*overlay)->texts) texts.push_back({text, rect});
        if (!(*overlay)->title.empty()) texts.push_back({(*overlay)->title, {}});
    }
    const std::function<void(const WindowNode&)> add = [&](const WindowNode& around) {
        for (const WindowNode* node : around.children) {
            if (!node->visible) continue;
            add(*node);
            for (const auto& [text, rect] : node->notedTexts) {
                texts.push_back({text,
                                 {rect.left + node->client.left, rect.top + node->client.top,
                                  rect.right + node->client.left, rect.bottom + node->client.top}});
            }
        }
    };
    add(RootNode());
    for (ShownControl& shown : texts) shown.text = ShownText(shown.text);
    return texts;
}

const ShownControl* FindText(const std::vector<ShownControl>& texts, const std::string& wanted, bool whole) {
    const auto same = [&](const ShownControl& shown) {
        return whole ? EqualIgnoringCase(shown.text, wanted) : Holds(shown.text, wanted);
    };
    const auto found = std::find_if(texts.begin(), texts.end(), same);
    return found == texts.end() ? nullptr : &*found;
}

bool IsWindowShown(const std::string& title) {
    const auto windows = HostWindows();
    return std::any_of(windows.begin(), windows.end(),
                       [&](const HostWindow& w) { return w.visible && ShownText(w.title) == title; });
}

std::string AllTexts() {
    std::string all = "Shown:";
    for (const ShownControl& shown : ShownTexts()) all += " \"" + shown.text + "\"";
    for (const HostWindow& window : HostWindows()) all += window.visible ? " [" + ShownText(window.title) + "]" : "";
    return all;
}

// ---- Commands -----------------------------------------------------------------------------------------------------

enum class Progress { Done, Again, Failed };

Progress DoneWhen(bool condition) {
    return condition ? Progress::Done : Progress::Again;
}

Progress WaitFor(const Words& words, std::string& why) {
    if (words.size() == 1) return DoneWhen(sleeps >= 2);
    const std::string kind = words.size() == 3 ? words[1] : "";
    if (kind == "ms") return DoneWhen(GetTickCount() - waitingSince >= DWORD(Number(words, 2)));
    if (kind == "window") return DoneWhen(IsWindowShown(words[2]));
    if (kind == "dialog" || kind == "text") return DoneWhen(FindText(ShownTexts(), words[2], false));
    why = "There is no such thing to wait for.";
    return Progress::Failed;
}

Progress SetOrigin(const Words& words) {
    origin = {};
    if (words.size() < 2) return Progress::Done;
    for (const HostWindow& window : HostWindows()) {
        if (!window.visible || ShownText(window.title) != words[1]) continue;
        origin = {window.rect.left, window.rect.top};
        return Progress::Done;
    }
    const auto texts = ShownTexts();
    const ShownControl* control = FindText(texts, words[1], true);
    if (control) origin = MiddleOf(control->rect);
    return DoneWhen(control);
}

// Each title and item of the path is clicked when it has appeared.
Progress ChooseFromMenu(Line& line, std::string& why) {
    static size_t next = 1;
    if (next >= line.words.size()) {
        next = 1;
        return Progress::Done;
    }
    const std::string& wanted = line.words[next];
    if (next == 1) {
        const WindowNode* screen = ScreenWindow();
        const HMENU bar = screen ? screen->menu : nullptr;
        char text[256];
        int x = 6;
        for (int i = 0; i < GetMenuItemCount(bar); ++i) {
            GetMenuStringA(bar, UINT(i), text, sizeof text, MF_BYPOSITION);
            std::string title = text;
            std::erase(title, '&');
            const int width = look::LabelWidth(title) + 20;
            if (title == wanted) {
                Click({x + width / 2, look::kMenuBarHeight / 2});
                ++next;
                return Progress::Again;
            }
            x += width;
        }
        why = "There is no such menu.";
        return Progress::Failed;
    }
    if (Overlays().empty()) return Progress::Again;
    const auto& texts = Overlays().back()->texts;
    const auto item =
        std::find_if(texts.begin(), texts.end(), [&](const auto& shown) { return ShownText(shown.first) == wanted; });
    if (item == texts.end()) {
        next = 1;
        why = "The menu has no such item, or it is disabled. " + AllTexts();
        return Progress::Failed;
    }
    Click(MiddleOf(item->second));
    ++next;
    return Progress::Again;
}

Progress Press(const Line& line) {
    const auto texts = ShownTexts();
    const ShownControl* button = FindText(texts, line.words.at(1), true);
    if (!button) return Progress::Again;
    Click(MiddleOf(button->rect));
    return Progress::Done;
}

std::string WrongPixel(const Words& words) {
    const HostPicture screen = HostScreen();
    const auto [x, y] = Place(words, 2);
    if (x < 0 || y < 0 || x >= screen.width || y >= screen.height) return "The pixel lies outside the screen.";
    const uint32_t is = screen.At(x, y), wanted = uint32_t(std::strtoul(words[4].c_str(), nullptr, 16));
    for (int shift = 0; shift < 24; shift += 8) {
        if (std::abs(int(is >> shift & 255) - int(wanted >> shift & 255)) <= Number(words, 5)) continue;
        char text[40];
        std::snprintf(text, sizeof text, "The pixel is %06x.", is);
        return text;
    }
    return "";
}

// Empty when all is as expected.
std::string Disappointment(const Words& words) {
    const auto is = [&](std::string_view kind, size_t count) { return words.size() == count && words[1] == kind; };
    const auto isShown = [](const std::string& text) { return FindText(ShownTexts(), text, false) != nullptr; };

    if (is("window", 3)) return IsWindowShown(words[2]) ? "" : "There is no such window. " + AllTexts();
    if (is("text", 3)) return isShown(words[2]) ? "" : "The text is not shown. " + AllTexts();
    if (is("no", 4) && words[2] == "window") return IsWindowShown(words[3]) ? "The window is there." : "";
    if (is("no", 4) && words[2] == "text") return isShown(words[3]) ? "The text is shown." : "";
    if (is("pixel", 5) || is("pixel", 6)) return WrongPixel(words);
    if (is("picture", 7)) {
        const HostPicture screen = HostScreen();
        return DifferenceFromStoredPicture(PartOfPicture(screen, Part(words, 3, screen)), words[2]);
    }
    if (is("same", 3) || is("changed", 3)) {
        const auto found = remembered.find(words[2]);
        if (found == remembered.end()) return "No picture has this name.";
        const auto& [part, before] = found->second;
        const std::string difference = DifferenceOfPictures(PartOfPicture(HostScreen(), part), before);
        return words[1] == "same" ? difference : difference.empty() ? "The picture is as it was." : "";
    }
    return "There is no such check.";
}

Progress Run(Line& line, std::string& why);

// Wherever it has got to by then, the program ends after the last action.
Progress Wander(const Words& words, std::string& why) {
    static RandomUser user{uint32_t(Number(words, 1))};
    static int done = 0;
    const auto shown = ShownTexts();
    if (FindText(shown, "Caught C exception", false)) return why = AllTexts(), Progress::Failed;
    if (done++ == Number(words, 2)) _exit(0);
    // A program that has ended before that has left too early.
    static const struct AtExit {
        ~AtExit() { _exit(1); }
    } early;

    const std::string text = user.NextLine(shown, {GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)});
    std::fprintf(stderr, "%s\n", text.c_str());  // the way to a failure
    Line action{.text = text, .words = Split(text)};
    return Run(action, why) == Progress::Failed ? Progress::Failed : Progress::Again;
}

Progress Run(Line& line, std::string& why) {
    const Words& words = line.words;
    const std::string& command = words[0];
    const POINT first = Place(words, 1);
    const int button = words.size() > 1 && words[1] == "right" ? 1 : 0;
    const std::string argument = words.size() > 1 ? words[1] : "";
    HostInput event;

    if (command == "wait") return WaitFor(words, why);
    if (command == "wander") return Wander(words, why);
    if (command == "origin") return SetOrigin(words);
    if (command == "menu") return ChooseFromMenu(line, why);
    if (command == "press" && words.size() > 1) return Press(line);
    if (command == "expect") {
        why = Disappointment(words);
    } else if (command == "move") {
        Step(HostInput::Move, first);
    } else if (command == "down" || command == "up") {
        Step(command == "down" ? HostInput::Down : HostInput::Up, pointer, button);
    } else if (command == "click") {
        Click(first, Number(words, 3, 1));
    } else if (command == "drag") {
        const POINT last = Place(words, 3);
        const int count = std::max(1, Number(words, 5, 8));
        Step(HostInput::Move, first);
        Step(HostInput::Down, first);
        for (int i = 1; i <= count; ++i)
            Step(HostInput::Move, {first.x + (last.x - first.x) * i / count, first.y + (last.y - first.y) * i / count});
        Step(HostInput::Up, last);
    } else if (command == "scroll") {
        Step(HostInput::Wheel, pointer);
        steps.back().amount = 120 * Number(words, 1);
    } else if (command == "key") {
        if (!PressKeys(argument)) why = "There is no such key.";
    } else if (command == "hold" || command == "release") {
        const int key = KeyNamed(argument);
        if (!key) why = "There is no such key.";
        KeyStep(key, command == "hold");
    } else if (command == "text") {
        TypeText(argument);
    } else if (command == "file") {
        if (Overlays().empty()) return Progress::Again;
        PressKeys("ctrl+a");
        TypeText(argument);
        PressKeys("return");
    } else if (command == "drop") {
        event.kind = HostInput::Drop;
        event.place = pointer;
        event.paths = {WindowsPath(argument)};
        steps.push_back(event);
    } else if (command == "close" || command == "logout") {
        event.kind = command == "close" ? HostInput::Close : HostInput::EndSession;
        steps.push_back(event);
    } else if (command == "resize") {
        Step(HostInput::Resize, {Number(words, 1), Number(words, 2)});
    } else if (command == "focus") {
        event.kind = HostInput::Focus;
        event.on = Number(words, 1);
        steps.push_back(event);
    } else if (command == "shot") {
        const HostPicture screen = HostScreen();
        if (!PartOfPicture(screen, Part(words, 2, screen)).SavePng(argument)) why = "The picture cannot be written.";
    } else if (command == "remember") {
        const HostPicture screen = HostScreen();
        const RECT part = Part(words, 2, screen);
        remembered[argument] = {part, PartOfPicture(screen, part)};
    } else {
        why = "There is no such command.";
    }
    return why.empty() ? Progress::Done : Progress::Failed;
}

}  // namespace

bool IsScriptGiven() {
    static const bool opened = [] {
        const char* path = std::getenv("HOST_SCRIPT");
        if (!path || !*path) return false;
        struct stat status;
        isPipe = stat(path, &status) == 0 && S_ISFIFO(status.st_mode);
        // A pipe that is also open for writing stays open between two commands typed into it.
        source = open(path, (isPipe ? O_RDWR : O_RDONLY) | O_NONBLOCK | O_CLOEXEC);
        if (source < 0) {
            std::fprintf(stderr, "The script %s cannot be opened.\n", path);
            _exit(1);
        }
        return given = true;
    }();
    return opened || given;
}

bool NextScriptInput(HostInput* input) {
    if (!IsScriptGiven()) return false;
    ReadSource();
    ++looks;
    while (steps.empty() && !lines.empty()) {
        Line& line = lines.front();
        // What looks at the screen waits until the program has taken the input before it. Loops that follow a drag
        // leave moves lying: after some looks it goes on.
        static constexpr std::string_view kLookers[] = {"shot", "expect", "press",    "menu",
                                                        "file", "origin", "remember", "wander"};
        const bool looksAtScreen = std::count(std::begin(kLookers), std::end(kLookers), line.words[0]);
        if (looksAtScreen && looks < 20 && IsUntakenInput()) return false;
        if (!waiting) waitingSince = GetTickCount();
        std::string why;
        Progress progress = Run(line, why);
        if (progress == Progress::Again && steps.empty()) {
            waiting = true;
            if (GetTickCount() - waitingSince < kPatience) return false;
            why = "This did not happen in time. " + AllTexts();
            progress = Progress::Failed;
        }
        if (progress == Progress::Failed) {
            Fail(Line(line), why);
            return false;
        }
        waiting = false;
        if (progress == Progress::Done) lines.pop_front();
    }
    if (steps.empty()) return false;
    // One after the other: the program takes what there is first. Loops that follow a drag never take its moves.
    constexpr int kPatientLooks = 4;
    if (looks < kPatientLooks && IsUntakenInput()) return false;
    *input = std::move(steps.front());
    steps.pop_front();
    sleeps = looks = 0;
    return true;
}

void ScriptSeesSleep() {
    ++sleeps;
}

bool WaitForScript() {
    if (!isPipe || !HostScriptDone()) return false;
    pollfd pipe{source, POLLIN, 0};
    poll(&pipe, 1, 20);
    return true;
}

void HostScript(std::string_view text) {
    given = fromTest = true;
    failure.clear();
    lines.clear();
    steps.clear();
    lineNumber = sleeps = 0;
    origin = {};
    waiting = false;
    std::istringstream stream{std::string(text)};
    for (std::string line; std::getline(stream, line);) AddLine(line);
}

const std::string& HostScriptFailure() {
    return failure;
}
bool HostScriptDone() {
    return lines.empty() && steps.empty();
}

// ---- Pictures and windows for tests -------------------------------------------------------------------------------

bool HostPicture::SavePng(const std::string& hostPath) const {
    std::vector<uint8_t> rgb;
    rgb.reserve(pixels.size() * 3);
    for (const uint32_t pixel : pixels)
        rgb.insert(rgb.end(), {uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)});
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.format = PNG_FORMAT_RGB;
    image.width = png_uint_32(width);
    image.height = png_uint_32(height);
    return width > 0 && height > 0 && png_image_write_to_file(&image, hostPath.c_str(), 0, rgb.data(), 0, nullptr);
}

HostPicture HostScreen() {
    return ComposeScreen();
}

std::vector<HostWindow> HostWindows() {
    std::vector<HostWindow> windows;
    const std::function<void(const WindowNode&)> add = [&](const WindowNode& around) {
        for (const WindowNode* node : around.children) {
            windows.push_back({node->kind->name, node->text, node->outer, IsShown(*node),
                               bool(node->style & kFloatingWindowStyle), node->owner != nullptr, node->handle});
            add(*node);
        }
    };
    add(RootNode());
    return windows;
}

void HostNoteText(HWND window, std::string_view text, const RECT& rect) {
    WindowNode* node = FindNode(window);
    if (!node) return;
    const auto isHere = [&](const auto& noted) {
        return noted.second.left == rect.left && noted.second.top == rect.top;
    };
    const auto isNoted = [&](const auto& noted) { return noted.first == text && isHere(noted); };
    if (text.empty())  // what stood here is gone
        std::erase_if(node->notedTexts, isHere);
    else if (std::ranges::none_of(node->notedTexts, isNoted))
        node->notedTexts.emplace_back(text, rect);
}

void HostForgetText(HWND window, std::string_view text) {
    if (WindowNode* node = FindNode(window))
        std::erase_if(node->notedTexts, [&](const auto& noted) { return noted.first == text; });
}

void HostForgetTexts(HWND window, const std::function<bool(const RECT& place)>& isGone) {
    if (WindowNode* node = FindNode(window))
        std::erase_if(node->notedTexts, [&](const auto& noted) { return isGone(noted.second); });
}

void HostForgetTexts(HWND window) {
    if (WindowNode* node = FindNode(window)) node->notedTexts.clear();
}

}  // namespace host
