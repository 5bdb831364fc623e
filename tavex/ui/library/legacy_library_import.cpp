#include "tavex/ui/library/legacy_library_import.h"

#include "classlib/failure.h"
#include "classlib/files.h"
#include "platform/files.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/rotation_angles.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/scene_io.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/support/file_chooser.h"
#include "tavex/ui/support/pascal_strings.h"

namespace {

// The values of a record, by their offsets in it.
class LegacyRecord {
  public:
    explicit LegacyRecord(const void* bytes) : bytes(static_cast<const char*>(bytes)) {}

    template <typename T>
    T Get(size_t offset) const {
        T value;
        memcpy(&value, bytes + offset, sizeof value);
        return value;
    }
    float Float(size_t offset) const { return Get<float>(offset); }
    Vector3 Vector(size_t offset) const { return {Float(offset), Float(offset + 4), Float(offset + 8)}; }

  private:
    const char* bytes;
};

class EntryWriter {
  public:
    EntryWriter() { out("{\nversion\n\t{\n\t number 2.0\n\t}\n"); }

    void Open(std::string_view keyword, std::string_view name) {
        out(keyword, " ", name, "\n\t{\n\tchannels\n\t\t{\n");
    }
    void Close(std::string_view settings = {}) { out("\t\t}\n", settings, "\t}\n"); }

    void Channel(std::string_view names, float value) {
        out("\t\t", names, "\n\t\t\t{\n");
        Key(value);
    }
    void ChannelWithStart(std::string_view names, float value) {
        out("\t\t", names, "\n\t\t\t{\n\t\t\tinitValue ", value, "\n");
        Key(value);
    }
    void Channels(std::initializer_list<std::string_view> names, const Vector3& values) {
        int axis = 0;
        for (const std::string_view name : names) Channel(name, values[axis++]);
    }
    void Geometry(int32_t shape) { out("\t\tgeomChan handGeom\n\t\t\t{\n"), Key(shape); }

    std::string Text() const { return out.Text() + "}\n"; }

    SceneWriter out;

  private:
    template <typename Value>
    void Key(Value value) {
        out("\t\t\tkeys\n\t\t\t\t{\n\t\t\t\tk 0 ", value, "\n\t\t\t\t}\n\t\t\t}\n");
    }
};

// ---- Poses

Matrix4 Turn(int axis, float degrees) {
    Vector3 angles;
    angles[axis] = float(DegreesToRadians(degrees));
    Matrix4 rotation;
    MatrixFromAngles(angles.x, angles.y, angles.z, {0, 1, 2}, rotation);
    return rotation;
}

// Old records bend the abdomen in the axes of the whole figure, not in those of the hip.
Vector3 AbdomenOnHip(const Vector3& abdomen, const Vector3& hip) {
    Matrix4 rotation = Turn(1, abdomen.y);
    for (const Matrix4& next :
         {Turn(2, abdomen.z), Turn(0, abdomen.x), Turn(0, -hip.x), Turn(2, -hip.z), Turn(1, -hip.y)})
        rotation = AffineProduct(rotation, next);
    Vector3 angles;
    MatrixToAngles(rotation, angles, {1, 2, 0}, abdomen);
    return angles;
}

int32_t HandShape(int32_t code, int32_t firstCode, int32_t figureType) {
    constexpr int32_t kOfOldFigures[] = {3, 0, 1, 2, 4}, kOfOthers[] = {8, 0, 14, 15, 5};
    const int32_t shape = code - firstCode;
    if (shape < 0 || shape >= int32_t(std::size(kOfOthers))) return 0;
    return (figureType == 1078 || figureType == 1080 ? kOfOldFigures : kOfOthers)[shape];
}

std::string ConvertLegacyPose(const LegacyRecord& record, int32_t figureType) {
    constexpr size_t kHip = 310, kBodyTurn = 466, kBodyPlace = 486;
    // In the order in which the part turns about its axes, which readers take from the file.
    struct Turns {
        size_t axis;
        std::string_view names;
    };
    using Names = std::array<Turns, 3>;
    static constexpr Names kTrunk = {{{1, "rotateY twist"}, {2, "rotateZ side-side"}, {0, "rotateX bend"}}},
                           kFoot = {{{2, "rotateZ twist"}, {0, "rotateX bend"}, {1, "rotateY turn"}}},
                           kShoulder = {{{0, "rotateX twist"}, {1, "rotateY front-back"}, {2, "rotateZ bend"}}},
                           kForearm = {{{0, "rotateX twist"}, {1, "rotateY bend"}, {2, "rotateZ side-side"}}},
                           kHand = {{{0, "rotateX twist"}, {1, "rotateY side-side"}, {2, "rotateZ bend"}}};
    static constexpr struct {
        std::string_view part;
        size_t angles;
        const Names& names;
        size_t shape = 0;  // of a hand
        int32_t firstShape = 0;
    } kParts[] = {
        {"head", 262, kTrunk},
        {"neck", 274, kTrunk},
        {"chest", 286, kTrunk},
        {"abdomen", 298, kTrunk},
        {"hip", kHip, kTrunk},
        {"lThigh", 322, kTrunk},
        {"rThigh", 334, kTrunk},
        {"lShin", 346, kTrunk},
        {"rShin", 358, kTrunk},
        {"lFoot", 370, kFoot},
        {"rFoot", 382, kFoot},
        {"lShldr", 394, kShoulder},
        {"rShldr", 406, kShoulder},
        {"lForeArm", 418, kForearm},
        {"rForeArm", 430, kForearm},
        {"lHand", 442, kHand, 478, 1235},
        {"rHand", 454, kHand, 482, 1240},
    };
    EntryWriter writer;
    writer.Open("actor", "BODY");
    writer.Channels({"rotateX xrot", "rotateY yrot", "rotateZ zrot"}, record.Vector(kBodyTurn));
    writer.Channels({"translateX xtran", "translateY ytran", "translateZ ztran"}, record.Vector(kBodyPlace));
    writer.Close();
    for (const auto& each : kParts) {
        Vector3 angles = record.Vector(each.angles);
        if (each.part == "abdomen") angles = AbdomenOnHip(angles, record.Vector(kHip));
        writer.Open("actor", each.part);
        for (const auto& [axis, names] : each.names) writer.Channel(names, angles[int(axis)]);
        if (each.shape) writer.Geometry(HandShape(record.Get<int32_t>(each.shape), each.firstShape, figureType));
        writer.Close();
    }
    return writer.Text();
}

// ---- Proportions, which are given to a figure that the file names

std::string ConvertLegacyProportions(const LegacyRecord& record) {
    constexpr int16_t kBaseFigure = 43;
    constexpr size_t kHeight = 262, kFirstScales = 266, kScalesStep = 16, kFirstTaper = 538, kBodyScales = 606;
    static constexpr struct {
        std::string_view part;
        int number;
        std::string_view taper;
    } kParts[] = {
        {"head", 0, "taperY taper"},
        {"neck", 1, "taperY taper"},
        {"chest", 2, "taperY taper"},
        {"lCollar", 2, ""},
        {"rCollar", 2, ""},
        {"abdomen", 3, "taperY taper"},
        {"hip", 4, "taperY taper"},
        {"lThigh", 5, "taperY taper"},
        {"rThigh", 6, "taperY taper"},
        {"lShin", 7, "taperY taper"},
        {"rShin", 8, "taperY taper"},
        {"lFoot", 9, "taperZ taper"},
        {"rFoot", 10, "taperZ taper"},
        {"lShldr", 11, "taperX taper"},
        {"rShldr", 12, "taperX taper"},
        {"lForeArm", 13, "taperX taper"},
        {"rForeArm", 14, "taperX taper"},
        {"lHand", 15, "taperX taper"},
        {"rHand", 16, "taperX taper"},
    };
    EntryWriter writer;
    const auto scales = [&](size_t offset, const std::array<std::string_view, 4>& names) {
        writer.ChannelWithStart(names[0], record.Float(offset + 12));
        for (size_t axis = 0; axis < 3; ++axis)
            writer.ChannelWithStart(names[axis + 1], record.Float(offset + axis * 4));
    };
    writer.out("readScript ", GetIndexedString(kFileNameTexts, kBaseFigure), "\n");
    writer.Open("actor", "BODY");
    scales(kBodyScales, {"propagatingScale scale", "propagatingScaleX xScale", "propagatingScaleY yScale",
                         "propagatingScaleZ zScale"});
    writer.ChannelWithStart("translateY ytran", record.Float(kHeight));
    writer.Close();
    for (const auto& each : kParts) {
        writer.Open("actor", each.part);
        scales(kFirstScales + size_t(each.number) * kScalesStep,
               {"scale scale", "scaleX xScale", "scaleY yScale", "scaleZ zScale"});
        if (!each.taper.empty())
            writer.ChannelWithStart(each.taper, record.Float(kFirstTaper + size_t(each.number) * 4));
        writer.Close();
    }
    return writer.Text();
}

// ---- Lights and cameras

std::string ConvertLegacyLight(const LegacyRecord& record) {
    constexpr size_t kTurns = 262, kColours = 298;
    EntryWriter writer;
    for (size_t i = 0; i < 3; ++i) {
        const auto colour = [&](size_t part) {
            const auto word = record.Get<uint16_t>(kColours + i * 6 + part * 2);
            return float(double(word) * 65537 / 4294967296.0);
        };
        writer.Open("light", "LIGHT" + std::to_string(i + 1));
        writer.Channels({"rotateX xrot", "rotateY yrot", "rotateZ zrot"}, record.Vector(kTurns + i * 12));
        writer.Channels({"kdRed RED", "kdGreen GREEN", "kdBlue BLUE"}, {colour(0), colour(1), colour(2)});
        writer.Channel("kdIntensity INTENSITY", 1);
        writer.Channels({"translateX xtran", "translateY ytran", "translateZ ztran"}, {0, 0.375f, -1});
        writer.Close("\tdoShadow 1\n\tlightOn 1\n");
    }
    return writer.Text();
}

std::string ConvertLegacyCamera(const LegacyRecord& record) {
    constexpr size_t kFirst = 262, kStep = 44, kPlace = 12, kScales = 24, kScale = 36, kFocal = 40;
    static constexpr std::string_view kCameras[] = {"MAIN_CAMERA", "FRONT_CAMERA", "SIDE_CAMERA", "TOP_CAMERA"};
    EntryWriter writer;
    size_t at = kFirst;
    for (const std::string_view name : kCameras) {
        writer.Open("camera", name);
        writer.Channel("focal focal", record.Float(at + kFocal));
        if (at == kFirst)
            writer.Channels({"rotateX pitch", "rotateY yaw", "rotateZ roll"}, record.Vector(at));
        else
            writer.Channels({"rotateX xrot", "rotateY yrot", "rotateZ zrot"}, record.Vector(at));
        writer.Channels({"translateX dollyX", "translateY dollyY", "translateZ dollyZ"}, record.Vector(at + kPlace));
        writer.Channel("scale scale", record.Float(at + kScale));
        writer.Channels({"scaleX xScale", "scaleY yScale", "scaleZ zScale"}, record.Vector(at + kScales));
        writer.Close();
        at += kStep;
    }
    return writer.Text();
}

}  // namespace

std::string TextOfLegacyRecord(LibraryKind kind, const void* bytes, int32_t figureType) {
    const LegacyRecord record(bytes);
    switch (kind) {
        case LibraryKind::Pose: return ConvertLegacyPose(record, figureType);
        case LibraryKind::Figure: return ConvertLegacyProportions(record);
        case LibraryKind::Light: return ConvertLegacyLight(record);
        case LibraryKind::Camera: return ConvertLegacyCamera(record);
        default: return {};
    }
}

std::string CLibraries::AskLibraryFile() {
    CFileChooser chooser({'tvST', 'crST', 'ltST', 'cmST'});
    return chooser.AskOpenFile("Import old library") ? chooser.ChosenPath() : std::string();
}

// The kind of entries in it; none for other files.
static std::optional<LibraryKind> OpenOldLibrary(CResFile& file, const std::string& path) {
    constexpr int8_t kReadPermission = 1;
    FSSpec spec;
    if (!SpecOfPath(path, &spec)) return {};
    file.Specify(spec);
    try {
        file.Open(kReadPermission);
    } catch (const CException&) {
        return {};
    }
    for (const LibraryKind kind : kLibraryKinds)
        if (HoldsRecords(file, kind)) return kind;
    return {};
}

// Another entry of that name, of this library or of the user's own, keeps its file.
static std::string PathForEntry(LibraryEntry entry, const std::string& text) {
    const std::string name = entry.name, stored = host::WithDiskLineEnds(text);
    for (int next = 2;; ++next) {
        const std::string path = ProgramFilePath(entry.Path());
        if (host::ReadWholeFile(path).value_or(stored) == stored) return path;
        entry.name = name + " " + std::to_string(next);
    }
}

void CLibraries::ImportLibraryFile(const std::string& path) {
    if (path.empty()) return;
    if (!host::ReadWholeFile(path)) return ShowNotOpened(path);
    CResFile file;
    const std::optional<LibraryKind> found = OpenOldLibrary(file, path);
    if (!found) return ShowNotOpened(path, "It is no library of an old version.");
    const auto records = NewLibraryArray(*found);
    records->FillFromResources(file);

    SelectKind(*found);
    NewLibrary(SafeFileName(BaseNameOfPath(path)));
    const figure* const person = gTavex->document ? gTavex->document->currentFigure.Get() : nullptr;
    for (int32_t i = 1; i <= records->Count(); ++i) {
        const std::string text = TextOfLegacyRecord(*found, records->At(i), person ? person->figureType : 0);
        const std::string entry = PathForEntry({*found, GetLibraryName(), SafeFileName(records->NameAt(i))}, text);
        if (!ReplaceTextFile(entry, text)) ShowNotWritten(entry);
    }
    ReopenLibrary();
    ShowEntry(SelectedEntry());
}
