#include "tavex/fileformat/preferences.h"

#include <variant>

#include "macshim/session.h"
#include "macshim/toolboxui/toolboxui.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/keyword_reader.h"
#include "tavex/fileformat/scene_writer.h"

PreferencesRecord gPreferences;
int32_t gDrawOffscreen = 1;

namespace {

// What takes the place of a coordinate outside of the desktop.
enum class Rescue { Fixed, Inside30, Inside40, Size };

struct Place {
    Point PreferencesRecord::*point;
    Rescue rescue;
    int16_t horizontal = 0, vertical = 0;  // Fixed: where to
    bool nearRightEdge = false;            // ... or what is left of a narrow desktop
};
using Field = std::variant<std::monostate, bool PreferencesRecord::*, RGBColor PreferencesRecord::*, Place>;

struct Key {
    std::string_view name;
    Field field;  // none: gDrawOffscreen
};

using P = PreferencesRecord;
const Key kKeys[] = {
    {"BOUNDING_BOXES", &P::boundingBoxes},
    {"DEPTH_CUE", &P::depthCue},
    {"SHOW_LIGHTS", &P::showLights},
    {"DRAW_OFFSCREEN", {}},
    {"BEND_BODY_PARTS", &P::bendBodyParts},
    {"HILITE_BODY_PART", &P::hiliteBodyPart},
    {"BACKFACE_CULL", &P::backfaceCull},
    {"BACKGROUND_COLOR", &P::backgroundColor},
    {"FOREGROUND_COLOR", &P::foregroundColor},
    {"MODE_PALETTE_LOC", Place{&P::modePaletteLoc, Rescue::Fixed, 468, 35, true}},
    {"LIBRARY_PALETTE_LOC", Place{&P::libraryPaletteLoc, Rescue::Fixed, 468, 176, true}},
    {"LIBRARY_PALETTE_ON", &P::libraryPaletteOn},
    {"PARM_DIALS_ON", &P::parmDialsOn},
    {"ANIM_PALETTE_LOC", Place{&P::animPaletteLoc, Rescue::Fixed, 30, 150}},
    {"ANIM_PALETTE_ON", &P::animPaletteOn},
    {"ANIM_PALETTE_SIZE", Place{&P::animPaletteSize, Rescue::Size}},
    {"STATUS_BAR_LOC", Place{&P::statusBarLoc, Rescue::Fixed, 100, 200}},
    {"JOINT_TWEAK_LOC", Place{&P::jointTweakLoc, Rescue::Fixed, 468, 35, true}},
    {"QUATERNION_ON", &P::quaternionOn},
    {"USE_VELM_UI", &P::useVelmUI},
    {"LAUNCH_PREFERRED", &P::launchPreferred},
    {"UI_PREVIOUS", &P::uiPrevious},
    {"GRAPH_PALETTE_LOC", Place{&P::graphPaletteLoc, Rescue::Inside30}},
    {"GRAPH_PALETTE_SIZE", Place{&P::graphPaletteSize, Rescue::Size}},
    {"GROUP_PALETTE_LOC", Place{&P::groupPaletteLoc, Rescue::Inside30}},
    {"GENITALS_ON", &P::genitalsOn},
    {"HIER_EDITOR_LOC", Place{&P::hierEditorLoc, Rescue::Inside40}},
    {"HIER_EDITOR_SIZE", Place{&P::hierEditorSize, Rescue::Size}},
};

Rect Desktop() {
    const RgnHandle gray = GetGrayRgn();
    return gray ? (**gray).rgnBBox : Rect{0, 0, INT16_MAX, INT16_MAX};
}

int16_t Rescued(int16_t value, int16_t low, int16_t high, const Place& place, int16_t fixed, bool nearEdge) {
    if (place.rescue == Rescue::Size) return std::min(value, int16_t(high - low - 15));
    if (value > low + 1 && value < high - 1) return value;
    if (place.rescue == Rescue::Fixed) return nearEdge ? std::min(int16_t(high - 10), fixed) : fixed;
    const int margin = place.rescue == Rescue::Inside30 ? 30 : 40;
    return int16_t(value <= low + 1 ? low + margin : high - margin);
}

void ReadField(SceneReader& in, PreferencesRecord& record, const Key& key) {
    int32_t numbers[3] = {};
    if (std::holds_alternative<std::monostate>(key.field)) {
        constexpr uint32_t kOffscreenSwitch = 0x1000;
        if (!in.Read(gDrawOffscreen)) return;
        record.offscreenView = true;
        MSH_SetFlags(0, 0, kOffscreenSwitch, gDrawOffscreen >= 1 ? kOffscreenSwitch : 0);
    } else if (const auto* on = std::get_if<bool PreferencesRecord::*>(&key.field)) {
        if (in.Read(numbers[0])) record.** on = (numbers[0] & 0xFF) != 0;
    } else if (const auto* colour = std::get_if<RGBColor PreferencesRecord::*>(&key.field)) {
        if (in.Read(numbers[0], numbers[1], numbers[2]))
            record.** colour = {uint16_t(numbers[0]), uint16_t(numbers[1]), uint16_t(numbers[2])};
    } else if (in.Read(numbers[0], numbers[1])) {
        const Place& place = std::get<Place>(key.field);
        const Rect desktop = Desktop();
        Point& point = record.*place.point;
        point.h =
            Rescued(int16_t(numbers[0]), desktop.left, desktop.right, place, place.horizontal, place.nearRightEdge);
        point.v = Rescued(int16_t(numbers[1]), desktop.top, desktop.bottom, place, place.vertical, false);
    }
}

// Empty without the program's texts: there is no place for preferences then.
std::string PreferencesPath() {
    constexpr int16_t kFile = 6, kFolder = 67;
    const std::string file = GetIndexedString(kScenePathTexts, kFile),
                      folder = GetIndexedString(kScenePathTexts, kFolder);
    if (file.empty() || folder.empty()) return {};
    return ProgramFilePath(folder) + "\\" + file;
}

PreferencesRecord known;  // as this run has read or written them last

std::string LineOf(const PreferencesRecord& record, const Key& key) {
    SceneWriter out;
    out(key.name, " ");
    if (const auto* on = std::get_if<bool PreferencesRecord::*>(&key.field)) {
        const bool isPalette = key.name.ends_with("_PALETTE_ON") || key.name == "PARM_DIALS_ON";
        out(record.**on, isPalette ? "\n" : " \n");
    } else if (const auto* colour = std::get_if<RGBColor PreferencesRecord::*>(&key.field)) {
        const RGBColor& value = record.**colour;
        out(value.red, " ", value.green, " ", value.blue, " \n");
    } else if (const auto* place = std::get_if<Place>(&key.field)) {
        out((record.*place->point).h, " ", (record.*place->point).v, "\n");
    } else {
        out(gDrawOffscreen, " \n");
    }
    return out.Text();
}

// Empty when the file has none.
std::string LineIn(const std::string& file, const Key& key) {
    const size_t at = ("\n" + file).find("\n" + std::string(key.name) + " ");
    return at == file.npos ? "" : file.substr(at, file.find_first_of("\r\n", at) - at) + "\n";
}

bool WriteText(const std::string& text) {
    const std::string path = PreferencesPath();
    if (path.empty() || gSceneWriteError) return false;
    const std::string folder = path.substr(0, path.rfind('\\'));
    if (!host::FileExists(folder.c_str()) && !host::CreateDirectoryA(folder.c_str(), nullptr)) return false;
    return ReplaceTextFile(path, text);
}

}  // namespace

void ReadPreferences(PreferencesRecord& record) {
    const std::string path = PreferencesPath();
    if (path.empty()) return;
    SceneReader in(nullptr);
    in.OpenText(host::ReadWholeFile(path).value_or(""), path);

    bool saysAnything = false;
    for (std::string_view word = in.Word(); !word.empty(); word = in.Word()) {
        const Key* key = std::ranges::find(kKeys, word, &Key::name);
        if (key == std::end(kKeys)) continue;
        ReadField(in, record, *key);
        saysAnything = true;
    }
    if (!saysAnything) WritePreferences(record);
    known = record;
}

bool WritePreferences(const PreferencesRecord& record) {
    std::string text;
    for (const Key& key : kKeys) text += LineOf(record, key);
    return WriteText(text);
}

// Another copy of the program may run, on another display: what only that one has changed stays.
void KeepPreferences() {
    static bool isTold = false;
    const std::string path = PreferencesPath(), file = host::ReadWholeFile(path).value_or("");
    std::string text;
    for (const Key& key : kKeys) {
        const std::string own = LineOf(gPreferences, key);
        const std::string others = own == LineOf(known, key) ? LineIn(file, key) : "";
        text += others.empty() ? own : others;
    }
    if (WriteText(text)) return void(known = gPreferences);
    if (path.empty() || std::exchange(isTold, true)) return;
    ShowWarningText("The preferences could not be written. " + host::WhyNotWritten(host::GetLastError()));
}
