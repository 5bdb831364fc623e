#include <algorithm>
#include <cfloat>
#include <cmath>
#include <string>
#include <vector>

#include "platform/trimmed.h"
#include "plugins/fmttext/text_model.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"
#include "plugins/kit/tokenizer.h"

namespace {

constexpr int16_t kProblems = 16000;  // list of texts
enum Problem : int16_t { kFine = 0, kOpenQuote = 1, kNoWord, kUnknownKeyword, kNoMapIndex = 25, kRefused = 83 };
constexpr int kLinesBetweenReports = 1024;

// What a line says behind its keyword, in its order.
struct Values {
    std::vector<double> numbers;
    std::string text;

    int32_t Long(size_t i) const { return int32_t(numbers[i]); }
    int16_t Short(size_t i) const { return int16_t(Long(i)); }
    float Real(size_t i) const { return float(numbers[i]); }
    Vector3 Vector(size_t i) const { return {Real(i), Real(i + 1), Real(i + 2)}; }
    GeomTexVertex Pair(size_t i) const { return {Real(i), Real(i + 1)}; }
    uint32_t Colour(size_t i) const {
        return uint32_t(Long(i)) << 16 | uint32_t(Long(i + 1)) << 8 | uint32_t(Long(i + 2));
    }
};

bool ReadMark(const char*& cursor, char mark) {
    SkipBlanks(cursor);
    if (*cursor != mark) return false;
    ++cursor;
    return true;
}

template <typename Number, typename Read>
bool ReadNumber(const char*& cursor, Values& values, Read read) {
    Number number = 0;
    SkipBlanks(cursor);
    if (!read(cursor, &number) || std::abs(double(number)) > FLT_MAX) return false;
    values.numbers.push_back(double(number));
    return true;
}

template <typename Number, typename Read>
bool ReadTuple(const char*& cursor, Values& values, int count, Read read) {
    for (int i = 0; i < count; ++i)
        if (!ReadMark(cursor, i ? ',' : '(') || !ReadNumber<Number>(cursor, values, read)) return false;
    return ReadMark(cursor, ')');
}

// One element of a pattern: a name in capitals, or a kind of value.
bool ReadElement(const char*& cursor, std::string_view element, Values& values) {
    SkipBlanks(cursor);
    if (element == "short") return ReadNumber<int16_t>(cursor, values, ReadShort);
    if (element == "long") return ReadNumber<int32_t>(cursor, values, ParseNumber);
    if (element == "real") return ReadNumber<double>(cursor, values, ReadDouble);
    if (element == "vector") return ReadTuple<double>(cursor, values, 3, ReadDouble);
    if (element == "pair") return ReadTuple<double>(cursor, values, 2, ReadDouble);
    if (element == "color") return ReadTuple<int16_t>(cursor, values, 3, ReadShort);
    if (element == "string") return ReadQuoted(cursor, values.text);
    std::string name;
    return ReadWord(cursor, name, true) && name == element;
}

class TextReader {
  public:
    int32_t Read(std::string_view text, std::string_view fileName);

    // What lies open, and what the lines have said about it so far
    bool isObjectOpen = false, isTextureOpen = false, hasMesh = false, hasTriangleList = false;
    int16_t objectNumber = 0;
    ObjectRecord object{.textureMap = {}, .textureVector = {}};
    ViewRecord view;
    TexturePlacementRecord placement;
    ResolvedTriangle triangle;
    bool isCancelled = false;

  private:
    int16_t ReadLine(const std::string& line);
    Values values;  // of the line; keeps its memory
};

int16_t Refused(int32_t result) {
    return result ? kRefused : kFine;
}

// What is said about values that do not fit: in general, about the first element, about more behind the last.
struct Messages {
    constexpr Messages(int16_t values) : Messages(values, values, values) {}
    constexpr Messages(int16_t values, int16_t start, int16_t trailing)
        : values(values), start(start), trailing(trailing) {}
    int16_t values, start, trailing;
};

struct Rule {
    std::string_view keyword, pattern;
    Messages wrong;
    int16_t (*run)(TextReader& reader, const Values& values);
    bool TextReader::*needs = nullptr;  // has to be open ...
    bool isClosed = false;              // ... or closed
    int16_t outside = kRefused;         // message when it is not so
    bool numberFirst = false;           // a line without its number is told of before that
};

template <int index>
int16_t StoreCorner(TextReader& reader, const Values& values) {
    (index < 3 ? reader.triangle.coordinates[index % 3] : reader.triangle.normals[index % 3]) = values.Vector(1);
    return kFine;
}

template <int index>
int16_t StoreTextureCorner(TextReader& reader, const Values& values) {
    reader.triangle.textureCoordinates[index] = values.Pair(1);
    return kFine;
}

template <Vector3 TexturePlacementRecord::*field>
int16_t StorePlacement(TextReader& reader, const Values& values) {
    reader.placement.*field = values.Vector(1);
    return kFine;
}

template <auto field>
int16_t StoreFive(TextReader& reader, const Values& values) {
    for (size_t i = 0; i < 5; ++i) (reader.object.*field)[i] = uint16_t(values.Short(i));
    return kFine;
}

void CopyName(const std::string& from, char (&to)[256]) {
    to[from.copy(to, sizeof to - 1)] = 0;
}

// ---- What the lines do ----

int16_t AskOptions(TextReader& reader, const Values& v) {
    int16_t height = v.Short(0), width = v.Short(1);
    uint8_t cancelled = 0;
    gSuite3D->ImportOptionsDialog(&height, &width, &cancelled);
    reader.isCancelled = cancelled;
    const ViewportRecord viewport{height, width, 100, 100};
    return cancelled ? int16_t(kFine) : Refused(gSuite3D->SetViewport(&viewport));
}

int16_t EndView(TextReader& reader, const Values& v) {
    constexpr int16_t kMessages[] = {kFine, 57, 58, 82};
    reader.view.up = v.Vector(0);
    const int32_t result = gSuite3D->SetView(&reader.view);
    return result >= 0 && result < 4 ? kMessages[result] : int16_t(kRefused);
}

int16_t OpenObject(TextReader& reader, const Values& v) {
    reader.isObjectOpen = true;
    reader.objectNumber = v.Short(0);
    reader.object.photometry = v.Short(1);
    reader.object.selected = uint8_t(v.Short(2));
    reader.object.hasExtents = uint8_t(v.Short(3));
    reader.object.name[0] = 0;
    return kFine;
}

int16_t CloseObject(TextReader& reader, const Values& v) {
    constexpr int16_t kOtherNumber = 19;
    if (v.Short(0) != reader.objectNumber) return kOtherNumber;
    reader.isObjectOpen = false;
    return Refused(gSuite3D->SetObject(reader.objectNumber, &reader.object));
}

int16_t AddPhotometry(TextReader&, const Values& v) {
    const PhotometryRecord record{v.Real(1), v.Real(2), v.Real(3), v.Colour(4)};
    return Refused(gSuite3D->SetPhotometry(v.Long(0), &record));
}

int16_t SetLighting(TextReader&, const Values& v) {
    const AmbientRecord ambient{v.Real(1), v.Real(2), v.Real(3), v.Real(4)};
    return Refused(gSuite3D->SetLightCount(v.Long(0)) || gSuite3D->SetAmbient(&ambient));
}

int16_t AddLight(TextReader&, const Values& v) {
    const LightRecord light{v.Real(1), v.Vector(2), v.Vector(5), v.Long(8)};
    return Refused(gSuite3D->SetLight(v.Long(0), &light));
}

int16_t OpenTexture(TextReader& reader, const Values& v) {
    const TextureMapRecord map{0, 0, v.Short(1), 0};
    reader.isTextureOpen = true;
    return Refused(gSuite3D->CheckObjectIndex(v.Long(0), &map));
}

int16_t OpenWrappedTexture(TextReader& reader, const Values& v) {
    const TextureWrapRecord wrap{v.Short(2), v.Short(3), v.Short(4)};
    if (const int16_t problem = OpenTexture(reader, v)) return problem;
    return Refused(gSuite3D->CheckTextureIndex(v.Long(0), &wrap));
}

int16_t CheckAccuracy(const Values& v) {
    const float accuracy = float(v.numbers.back());
    return Refused(gSuite3D->CheckObjectIndexFlag(v.Long(0), &accuracy));
}

int16_t PlaceTexture(TextReader& reader, const Values& v) {
    reader.placement.scale = v.Real(1);
    reader.placement.scale2 = v.Real(2);
    reader.placement.offset = v.Pair(3);
    return Refused(gSuite3D->SetTexturePlacement(v.Long(0), &reader.placement));
}

int16_t CloseTexture(TextReader& reader, const Values& v) {
    constexpr int16_t kNoImage = 45;
    const int32_t result = gSuite3D->SetTextureFile(v.Long(0), v.text.c_str());
    reader.isTextureOpen = result != 0;
    return result == 1 ? kNoImage : Refused(result);
}

int16_t SetBackground(TextReader&, const Values& v) {
    const BackgroundRecord background{v.Colour(0), v.Short(3), v.Short(4), v.Short(5), v.Short(6)};
    return Refused(gSuite3D->SetBackground(&background));
}

int16_t OpenMesh(TextReader& reader, const Values& v) {
    constexpr int16_t kNoMemory = 30;
    const MeshCountsRecord counts{v.Long(0), v.Long(1), v.Long(2), v.Long(3), 3};
    const int32_t result = gSuite3D->BeginMesh(&counts);
    reader.hasMesh = result == 0;
    return result == kPlugInNoMemory ? kNoMemory : Refused(result);
}

int16_t AddTriangle(TextReader&, const Values& v) {
    IndexedTriangle triangle{.object = v.Short(1), .edges = v.Short(2)};
    for (size_t i = 0; i < 3; ++i) {
        triangle.coordinates[i] = v.Long(3 + i);
        triangle.normals[i] = v.Long(6 + i);
        triangle.textureCoordinates[i] = v.Long(9 + i);
    }
    return Refused(gSuite3D->SetTri(v.Long(0), &triangle));
}

int16_t OpenTriangleList(TextReader& reader, const Values& v) {
    constexpr int16_t kNoMemory = 30;
    const int32_t result = gSuite3D->SetTriangleCount(v.Long(0));
    reader.hasTriangleList = result == 0;
    return result == kPlugInNoMemory ? kNoMemory : Refused(result);
}

int16_t CloseTriangle(TextReader& reader, const Values& v) {
    reader.triangle.textureCoordinates[2] = v.Pair(1);
    reader.triangle.photometry = 0;  // that of its object
    return Refused(gSuite3D->SetTriangle(v.Long(0), &reader.triangle));
}

constexpr auto kObject = &TextReader::isObjectOpen;
constexpr auto kTexture = &TextReader::isTextureOpen;
constexpr auto kMesh = &TextReader::hasMesh;
constexpr auto kList = &TextReader::hasTriangleList;
using R = TextReader;
using V = Values;
using Place = TexturePlacementRecord;

const Rule kRules[] = {
    {"file", "string", 16, [](R&, const V& v) { return Refused(gSuite3D->SetImportName(v.text.c_str())); }},
    {"viewport", "HEIGHT short WIDTH short", 59, AskOptions},
    {"view", "WIDTH real GAZE vector", 54,
     [](R& r, const V& v) { return r.view.width = v.Real(0), r.view.gaze = v.Vector(1), int16_t(kFine); }},
    {"view2", "EYE vector", 56, [](R& r, const V& v) { return r.view.eye = v.Vector(0), int16_t(kFine); }},
    {"view3", "UP vector", 55, EndView},

    {"objects",
     "COUNT short",
     {19, 19, 17},
     [](R&, const V& v) { return Refused(gSuite3D->SetObjectCount(v.Long(0))); }},
    {"object",
     "short PHOTOMETRY short SELECTED short EXTENTS_COMPUTED short",
     {19, 21, 21},
     OpenObject,
     kObject,
     true,
     20},
    {"extents", "XLO real XHI real YLO real YHI real ZLO real ZHI real", 17,
     [](R& r, const V& v) {
         r.object.extents = {v.Real(0), v.Real(1), v.Real(2), v.Real(3), v.Real(4), v.Real(5)};
         return int16_t(kFine);
     },
     kObject, false, 18},
    {"tmap", "short short short short short", 47, StoreFive<&ObjectRecord::textureMap>, kObject, false, 46},
    {"tmapvec", "short short short short short", 49, StoreFive<&ObjectRecord::textureVector>, kObject, false, 48},
    {"tmapselected", "short short short short short", 51, StoreFive<&ObjectRecord::textureSelected>, kObject, false,
     50},
    {"userstring", "string", 81, [](R& r, const V& v) { return CopyName(v.text, r.object.name), int16_t(kFine); }},
    {"endobject", "short", 13, CloseObject, kObject, false, 19},

    {"photometry_count", "short", 22, [](R&, const V& v) { return Refused(gSuite3D->SetPhotometryCount(v.Long(0))); }},
    {"photometry", "short DIFFUSE real SPECULAR real REFLECTION real COLOR color", 26, AddPhotometry},
    {"lighting", "COUNT short AMBIENT vector EXPOSURE real", 28, SetLighting},
    {"light", "short BRIGHTNESS real DIRECTION vector COLOR vector CONC short", {27, 27, 23}, AddLight},

    // The longer forms first: the first one that fits is taken.
    {"texture", "short MAP short XW short YW short ZW short ACC real", 31,
     [](R& r, const V& v) {
         const int16_t problem = OpenWrappedTexture(r, v);
         return problem ? problem : CheckAccuracy(v);
     },
     kTexture, true, 32},
    {"texture", "short MAP short XW short YW short ZW short", 31, OpenWrappedTexture, kTexture, true, 32},
    {"texture", "short MAP short ACC real", 31,
     [](R& r, const V& v) {
         const int16_t problem = OpenTexture(r, v);
         return problem ? problem : CheckAccuracy(v);
     },
     kTexture, true, 32},
    {"texture", "short MAP short", 31, OpenTexture, kTexture, true, 32},
    {"texture2", "short CENTER vector", 34, StorePlacement<&Place::centre>, kTexture, false, 33},
    {"texture3", "short XVEC vector", 36, StorePlacement<&Place::xAxis>, kTexture, false, 35},
    {"texture4", "short YVEC vector", 38, StorePlacement<&Place::yAxis>, kTexture, false, 37},
    {"texture5", "short ZVEC vector", 40, StorePlacement<&Place::zAxis>, kTexture, false, 39},
    {"texture6", "short SCALE real SCALE2 real OFFSET2D pair", 42, PlaceTexture, kTexture, false, 41},
    {"texture7", "short FILE string", 44, CloseTexture, kTexture, false, 43},

    {"background", "COLOR color SHOWN short METHOD short XOFF short YOFF short", 4, SetBackground},
    {"background2",
     "FILE string",
     {5, 14, 5},
     [](R&, const V& v) -> int16_t {
         const int32_t result = gSuite3D->SetBackgroundFile(v.text.c_str());
         return result == 1 ? 6 : result == 2 ? 5 : Refused(result);
     }},
    {"environment", "FILE string", 14,
     [](R&, const V& v) -> int16_t { return gSuite3D->SetEnvironmentFile(v.text.c_str()) == 1 ? 15 : kFine; }},
    {"flat_photometry", "short", 23, [](R&, const V& v) { return Refused(gSuite3D->SetFlatPhotometry(v.Long(0))); }},
    {"max_map_index", "short", 24,
     [](R&, const V& v) { return int16_t(v.Short(0) == kMaxMapIndex ? kFine : kNoMapIndex); }},

    {"mesh", "TRI long CO long VN long TM long", 29, OpenMesh},
    {"tri", "long OBJ short EB short CO long long long VN long long long TM long long long", 52, AddTriangle, kMesh,
     false, 53, true},
    {"coord", "long vector", 7,
     [](R&, const V& v) {
         const Vector3 place = v.Vector(1);
         return Refused(gSuite3D->SetCoord(v.Long(0), &place));
     },
     kMesh, false, 8, true},
    {"vnormal", "long vector", 9,
     [](R&, const V& v) {
         const Vector3 normal = v.Vector(1);
         return Refused(gSuite3D->SetVertexNormal(v.Long(0), &normal));
     },
     kMesh, false, 10},
    {"tmcoord", "long pair", 11,
     [](R&, const V& v) {
         const GeomTexVertex place = v.Pair(1);
         return Refused(gSuite3D->SetTextureCoord(v.Long(0), &place));
     },
     kMesh, false, 12},

    {"triangle_list", "TRIANGLE_COUNT long", 60, OpenTriangleList},
    {"triang", "long OBJ short EB short", 61,
     [](R& r, const V& v) { return r.triangle.object = v.Short(1), r.triangle.edges = v.Short(2), int16_t(kFine); },
     kList, false, 62},
    {"triang1", "long CO0 vector", 63, StoreCorner<0>, kList, false, 64},
    {"triang2", "long CO1 vector", 65, StoreCorner<1>, kList, false, 66},
    {"triang3", "long CO2 vector", 67, StoreCorner<2>, kList, false, 68},
    {"triang4", "long VN0 vector", 69, StoreCorner<3>, kList, false, 70},
    {"triang5", "long VN1 vector", 71, StoreCorner<4>, kList, false, 72},
    {"triang6", "long VN2 vector", 73, StoreCorner<5>, kList, false, 74},
    {"triang7", "long TM0 pair", 75, StoreTextureCorner<0>, kList, false, 76},
    {"triang8", "long TM1 pair", 77, StoreTextureCorner<1>, kList, false, 78},
    {"triang9", "long TM2 pair", 79, CloseTriangle, kList, false, 80},
};

// The message for a line that does not fit the rule, or 0.
int16_t Match(const Rule& rule, const char* cursor, Values& values) {
    values.numbers.clear();
    for (std::string_view rest = rule.pattern; !rest.empty();) {
        const std::string_view element = rest.substr(0, rest.find(' '));
        if (!ReadElement(cursor, element, values))
            return rest.size() == rule.pattern.size() ? rule.wrong.start : rule.wrong.values;
        rest.remove_prefix(std::min(element.size() + 1, rest.size()));
    }
    if (!*SkipBlanks(cursor)) return kFine;
    return rule.wrong.trailing;
}

// Without the comment. False when a quote stays open.
bool CutComment(std::string& line) {
    bool isQuoted = false;
    for (size_t i = 0; i < line.size(); ++i) {
        if (line[i] == '"') isQuoted = !isQuoted;
        if (!isQuoted && line[i] == '!') return line.resize(i), true;
    }
    return !isQuoted;
}

int16_t TextReader::ReadLine(const std::string& line) {
    const char* cursor = line.c_str();
    if (!*SkipBlanks(cursor)) return kFine;
    std::string keyword;
    if (!ReadWord(cursor, keyword, false)) return kNoWord;
    std::ranges::transform(keyword, keyword.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });

    int16_t problem = keyword[0] == 'u' ? kFine : kUnknownKeyword;  // those of users are skipped
    for (const Rule& rule : kRules) {
        if (rule.keyword != keyword) continue;
        if (rule.needs && this->*rule.needs == rule.isClosed) {
            const char* number = cursor;
            return rule.numberFirst && !ReadElement(number, "long", values) ? rule.wrong.start : rule.outside;
        }
        problem = Match(rule, cursor, values);
        if (!problem) return rule.run(*this, values);
    }
    return problem;
}

int32_t TextReader::Read(std::string_view text, std::string_view fileName) {
    const auto size = int32_t(text.size());
    int32_t number = 0;
    for (std::string line; !text.empty();) {
        line = host::TakeLine(text);
        if (++number % kLinesBetweenReports == 0) gUserSuite->Progress(size - int32_t(text.size()), size);
        const int16_t problem = CutComment(line) ? ReadLine(line) : int16_t(kOpenQuote);
        isCancelled = isCancelled || (number % kLinesBetweenReports == 0 && gUserSuite->Cancelled());
        if (isCancelled) return kPlugInCancelled;
        if (!problem) continue;

        std::string message = ListText(kLineText, fileName);
        if (const size_t place = message.rfind("%d"); place != message.npos)
            message.replace(place, 2, std::to_string(number));
        message += " " + TextOfList(kProblems, problem) + ".";
        gSuite3D->ShowImportMessage(message.c_str());
        return kPlugInCancelled;  // nothing is left to be told
    }
    return kPlugInDone;
}

}  // namespace

int32_t ImportText(const FileFormatMessage& message) {
    const std::string path = MakeFilePath(message.file), name = FileName(message.file);
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return TellNotRead(kNotReadText, name);
    ImportHeader header;
    if (const int32_t result = gSuite3D->BeginImport(&header)) return result;
    gUserSuite->ProgressText(ListText(kReadingText, name).c_str());
    gUserSuite->Progress(0, int32_t(text->size()));
    const int32_t result = TextReader().Read(*text, name);
    gUserSuite->EndProgress();
    if (result) {
        gSuite3D->AbortImport();
        return result;
    }
    const int32_t ended = gSuite3D->EndImport();
    return ended == kPlugInCannot ? TellUser(kNoModelText, name) : ended;
}
