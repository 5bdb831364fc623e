#include "tavex/base/text_lines_and_paths.h"

#include <algorithm>
#include <cstdlib>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/quickdraw/colour_records.h"
#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/rectangles.h"
#include "macshim/quickdraw/screen_coordinates.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/text_conversion.h"
#include "macshim/utilities/toolbox.h"
#include "platform/locale.h"
#include "platform/paths.h"
#include "tavex/base/alert_hook.h"

// ---- Text ----------------------------------------------------------------------------------------------------------

bool ReadTextLine(std::string& line, FILE* file) {
    line.clear();
    int character = getc(file);
    if (character == EOF) return false;
    for (; character != EOF; character = getc(file)) {
        if (character != '\n' && character != '\r') {
            line.push_back(static_cast<char>(character));
            continue;
        }
        // Two different ones are one break.
        const int next = getc(file);
        if (next != (character == '\n' ? '\r' : '\n')) ungetc(next, file);
        if (line.empty() || line.back() != '\\') return true;
        line.back() = ' ';
        line.push_back(' ');
    }
    if (line.ends_with('\\')) line.back() = ' ';  // nothing is left to join
    return true;
}

bool StrEqualNoCase(std::string_view a, std::string_view b) {
    return host::EqualIgnoringCase(a, b);
}

std::string FromMacLetters(std::string text) {
    for (char& character : text) character = static_cast<char>(AnsiFromMac(character));
    return text;
}

static std::string FromToolbox(ConstStringPtr text) {
    return FromMacLetters({reinterpret_cast<const char*>(text + 1), text[0]});
}

int32_t ShowPStrWarning(const uint8_t* text) {
    return ShowWarningText(FromToolbox(text));
}

// ---- Paths ---------------------------------------------------------------------------------------------------------

std::string ColonPathToWindows(std::string_view path) {
    if (IsAbsolutePath(path)) return std::string(path);
    if (path.starts_with(':')) path.remove_prefix(1);
    if (path.ends_with(':')) path.remove_suffix(1);
    std::string result(path);
    for (size_t i = 0; i < result.size(); ++i) {
        const bool isDrive = result[i] == ':' && result.substr(i + 1, 1) == "\\";
        if (result[i] == ':' && !isDrive) result[i] = '\\';
    }
    return result;
}

std::string MacPathToWindows(std::string_view path) {
    if (IsAbsolutePath(path)) return std::string(path);  // its letters are those of Windows already
    return FromMacLetters(ColonPathToWindows(path));
}

std::string WindowsPathToMac(std::string_view path) {
    if (path.starts_with(':')) return std::string(path);
    std::string result = path.starts_with('\\') ? std::string(path.substr(1)) : ":" + std::string(path);
    std::replace(result.begin(), result.end(), '\\', ':');
    return result;
}

std::string SetPathExtension(std::string_view path, std::string_view extension) {
    std::string result(path.substr(0, path.size() - host::SplitPath(path).extension.size()));
    return extension.empty() ? result : result + "." + std::string(extension);
}

std::string BaseNameOfPath(std::string_view path) {
    return std::string(host::SplitPath(path).name);
}

// ---- Resources -----------------------------------------------------------------------------------------------------

std::string GetIndexedString(int16_t list, int16_t index) {
    Str255 text = {};
    GetIndString(text, list, index);
    return FromToolbox(text);
}

int32_t GetIndexedNumber(int16_t list, int16_t index) {
    return std::atoi(GetIndexedString(list, index).c_str());
}

int16_t OpenCompanionResourceFile(std::string_view name) {
    const std::string companion = SetPathExtension(name, "rsr");
    if (companion.size() > 255) return -1;

    const int16_t before = CurResFile();
    Str255 text;
    MSH_CopyCtoP(companion.c_str(), text);
    const int16_t file = OpenResFile(text);
    if (file == -1 && CurResFile() != before) UseResFile(before);
    return file;
}

namespace {

constexpr int16_t kScreenDevice = 13, kScreenActive = 15;

Rect ScreenWithMouse() {
    Point mouse;
    GetMouse(&mouse);
    LocalToGlobal(&mouse);
    Rect screen = (**GetMainDevice()).gdRect;
    for (GDHandle device = GetDeviceList(); device; device = GetNextDevice(device)) {
        const bool isScreen = TestDeviceAttribute(device, kScreenDevice) && TestDeviceAttribute(device, kScreenActive);
        if (isScreen && PtInRect(mouse, &(**device).gdRect)) screen = (**device).gdRect;
    }
    return screen;
}

int16_t CenterTemplate(ResType type, int16_t id) {
    const Handle resource = GetResource(type, id);
    if (!resource || !*resource) return id;

    Rect& window = *reinterpret_cast<Rect*>(*resource);
    const Rect screen = ScreenWithMouse();
    const int top = screen.top + GetMBarHeight();
    const int right = (screen.left + screen.right) / 2 - (window.left + window.right) / 2;
    const int down = (top + screen.bottom) / 2 - (window.top + window.bottom) / 2;
    OffsetRect(&window, static_cast<int16_t>(right), static_cast<int16_t>(down));
    OffsetRect(&window, 0, static_cast<int16_t>((top - window.top) / 3));
    return id;
}

}  // namespace

int16_t CenterAlertRect(int16_t id) {
    return CenterTemplate('ALRT', id);
}

int16_t CenterDialogRect(int16_t id) {
    return CenterTemplate('DLOG', id);
}
