#include "plugins/fmtdxf/dxf_reader.h"

#include <algorithm>
#include <array>

#include "platform/trimmed.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/import_surroundings.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"
#include "plugins/kit/vector_math.h"
#include "plugins/kit/words_and_numbers.h"

namespace {

constexpr int kColours = 257;
constexpr int kGroupsBetweenReports = 10000;

template <typename Number>
bool Parse(std::string_view text, Number& number) {
    const std::optional<Number> read = NumberIn<Number>(text);
    number = read.value_or(number);
    return read.has_value();
}

// The file is a list of groups: a line with a code that says what the next line holds.
class DxfReader {
  public:
    explicit DxfReader(std::string_view text) : rest(text), length(text.size()) {}
    DxfFaces Read();

  private:
    bool ReadDxfGroup();  // false: damaged
    std::string_view ReadDxfLine() { return host::Trimmed(host::TakeLine(rest)); }
    bool AddToFace();
    void FinishFace();
    int16_t ObjectOfColour();  // 0: there are too many

    std::string_view rest, value;
    const size_t length;
    int code = 0;

    struct Corner {
        Vector3 place;
        bool isRead = false;  // it ends with its z
    };
    std::array<Corner, 4> corners;
    int colour = 0;  // stays for faces without one
    std::array<int16_t, kColours> objectOfColour = {};
    DxfFaces faces;
};

DxfFaces DxfReader::Read() {
    bool isSectionStart = false, isInBlocks = false, hasFaces = false, isFace = false;
    for (int groups = 1; !faces.problem; ++groups) {
        if (groups % kGroupsBetweenReports == 0) {
            gUserSuite->Progress(int32_t(length - rest.size()), int32_t(length));
            faces.isCancelled = gUserSuite->Cancelled();
            if (faces.isCancelled) break;
        }
        if (!ReadDxfGroup() || (isFace && !AddToFace())) {
            faces.problem = kPartReadAlert;
        } else if (code == 0) {
            if (isFace) FinishFace();
            if (value == "EOF") break;
            if (value == "ENDSEC") {
                faces.hasBlocks |= isInBlocks && !faces.triangles.empty();
                hasFaces = isInBlocks = false;
            }
            isSectionStart = value == "SECTION";
            isFace = hasFaces && value == "3DFACE";
            corners = {};
        } else if (code == 2 && isSectionStart) {
            isSectionStart = false;
            isInBlocks = value == "BLOCKS";
            hasFaces = isInBlocks || value == "ENTITIES";
        }
    }
    return std::move(faces);
}

bool DxfReader::ReadDxfGroup() {
    if (!Parse(ReadDxfLine(), code) || rest.empty()) return false;
    value = ReadDxfLine();
    return true;
}

// The last digit of a code tells the corner. If that one is there already, the first free one is meant.
bool DxfReader::AddToFace() {
    constexpr int kColourCode = 62;
    if (code == kColourCode) return Parse(value, colour);
    const int axis = code / 10 - 1, number = code % 10;
    if (axis < 0 || axis > 2 || number > 3) return true;
    auto corner = corners.begin() + number;
    if (corner->isRead) corner = std::ranges::find(corners, false, &Corner::isRead);
    if (corner == corners.end()) return true;
    corner->isRead = axis == 2;
    return Parse(value, corner->place[size_t(axis)]);
}

int16_t DxfReader::ObjectOfColour() {
    const uint32_t number = colour < 0 ? 0u - uint32_t(colour) : uint32_t(colour);  // below 0: switched off
    if (number >= kColours) return 0;
    int16_t& object = objectOfColour[number];
    if (!object && faces.objects < kMaxSuiteObjects) object = ++faces.objects;
    return object;
}

void DxfReader::FinishFace() {
    Vector3 places[4];
    int count = 0;
    for (const Corner& corner : corners)
        if (corner.isRead) places[count++] = corner.place;
    if (count < 3) return;
    const int16_t object = ObjectOfColour();
    if (!object) {
        faces.problem = kTooManyColoursAlert;
        return;
    }
    const auto add = [&](const Vector3& a, const Vector3& b, const Vector3& c) {
        const Vector3 normal = V3Normalize(V3Cross(b - a, c - a));
        faces.triangles.push_back(
            {.object = object, .coordinates = {a, b, c}, .normals = {normal, normal, normal}, .photometry = 1});
    };
    add(places[0], places[1], places[2]);
    if (count == 4 && places[3] != places[2]) add(places[0], places[2], places[3]);
}

int32_t SendFaces(const DxfFaces& faces) {
    const PhotometryRecord photometry;
    const ObjectRecord object{.photometry = 1};
    if (const int32_t result = SendSurroundings({})) return result;
    if (const int32_t result = gSuite3D->SetPhotometryCount(1)) return result;
    if (const int32_t result = gSuite3D->SetPhotometry(1, &photometry)) return result;
    if (const int32_t result = gSuite3D->SetObjectCount(faces.objects)) return result;
    for (int i = 1; i <= faces.objects; ++i)
        if (const int32_t result = gSuite3D->SetObject(i, &object)) return result;
    if (const int32_t result = gSuite3D->BeginTriangles()) return result;
    for (const ResolvedTriangle& triangle : faces.triangles)
        if (const int32_t result = gSuite3D->AddTriangle(&triangle)) return result;
    return gSuite3D->CheckTriangles();
}

int32_t Refuse(DxfAlert alert, const std::string& name) {
    ShowAlert(alert, {name});
    return kPlugInCancelled;
}

}  // namespace

DxfFaces ReadDxfFaces(std::string_view text) {
    return DxfReader(text).Read();
}

int32_t ImportDxf(const FileFormatMessage& message) {
    const std::string name = FileName(message.file);
    const std::optional<std::string> text = ReadTextFile(MakeFilePath(message.file));
    if (!text) return Refuse(kNotOpenedAlert, name);
    std::string_view firstLine = *text;
    if (host::TakeLine(firstLine) == "AutoCAD Binary DXF") return Refuse(kBinaryAlert, name);

    gUserSuite->ProgressText(ListText(kReadingText, name).c_str());
    const DxfFaces faces = ReadDxfFaces(*text);
    gUserSuite->EndProgress();
    if (faces.isCancelled) return kPlugInCancelled;
    if (faces.triangles.empty()) return Refuse(faces.problem ? kNothingReadAlert : kNoFacesAlert, name);
    if (faces.hasBlocks) ShowAlert(kBlocksAlert, {name});
    if (faces.problem) ShowAlert(faces.problem, {name});

    ImportHeader header;
    if (const int32_t result = gSuite3D->BeginImport(&header)) return result;
    if (const int32_t result = SendFaces(faces)) {
        gSuite3D->AbortImport();
        return result;
    }
    return gSuite3D->EndImport();
}
