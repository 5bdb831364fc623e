#include "tavex/scene/geometry/obj_reader.h"

#include <bit>
#include <charconv>
#include <map>

#include "platform/short_names.h"
#include "platform/streams.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/geometry/mesh_arrays.h"
#include "tavex/scene/services.h"

namespace {

constexpr char kDosEndMark = 0x1A;
constexpr size_t kMostMaterials = 256;  // an element has one byte for its material
constexpr size_t kMostGroups = 10000;   // every element has a bit for each

bool IsBlank(char c) {
    return c == ' ' || c == '\t' || c == '\r' || c == '\n' || c == '\v' || c == '\f';
}

// Walks the words and numbers of one line.
class LineScanner {
  public:
    explicit LineScanner(std::string_view line) : at(line.data()), end(line.data() + line.size()) {}

    std::string_view Word() {
        SkipBlanks();
        const char* start = at;
        while (at < end && !IsBlank(*at)) ++at;
        return {start, size_t(at - start)};
    }

    // False when no number follows; the value then stays as it was.
    bool Number(float* value) {
        SkipBlanks();
        if (at < end && *at == '+') ++at;
        double number = 0;
        const auto [stop, error] = std::from_chars(at, end, number);
        if (error == std::errc::invalid_argument) return false;
        at = stop;
        if (error == std::errc::result_out_of_range) number = 0;
        if (!(std::abs(number) <= std::numeric_limits<float>::max())) return false;
        *value = float(Bounded(number, double(kLargestFileNumber)));
        return true;
    }

    std::string_view Rest() {
        SkipBlanks();
        while (end > at && IsBlank(end[-1])) --end;
        return {at, size_t(end - at)};
    }

    bool AtEnd() {
        SkipBlanks();
        return at == end;
    }

  private:
    void SkipBlanks() {
        while (at < end && IsBlank(*at)) ++at;
    }

    const char* at;
    const char* end;
};

// Splits a text into lines: LF, CR and CR LF end them, and a backslash before the end joins the next line, unless
// it stands in a comment.
class LineSplitter {
  public:
    LineSplitter(std::string_view text, int firstLine) : text(text), lineNumber(firstLine - 1) {}

    bool Next(std::string_view* line) {
        if (at >= text.size()) return false;
        *line = Take();
        if (!GoesOn(*line)) return true;

        joined.assign(*line);
        while (GoesOn(joined) && at < text.size()) {
            joined.back() = ' ';
            joined += Take();
        }
        *line = joined;
        return true;
    }

    size_t Position() const { return at; }
    int LineNumber() const { return lineNumber; }

  private:
    static bool GoesOn(std::string_view line) { return line.ends_with('\\') && line.find('#') == line.npos; }

    std::string_view Take() {
        ++lineNumber;
        const char* start = text.data() + at;
        const char* end = text.data() + text.size();
        const char* stop = start;
        while (stop < end && *stop != '\n' && *stop != '\r') ++stop;
        at = size_t(stop - text.data()) + 1;
        if (stop + 1 < end && stop[0] == '\r' && stop[1] == '\n') ++at;
        return {start, size_t(stop - start)};
    }

    std::string_view text;
    size_t at = 0;
    int lineNumber;
    std::string joined;
};

// "12", "12/3", "12//4" or "12/3/4", each number counted from 1, or backwards from the newest one when negative.
// An absent texture index is 0.
bool ParseCorner(std::string_view word, int64_t* vertex, int64_t* texture) {
    const char* end = word.data() + word.size();
    const auto [stop, error] = std::from_chars(word.data() + word.starts_with('+'), end, *vertex);
    if (error != std::errc() || (stop < end && *stop != '/')) return false;
    *texture = 0;
    if (stop < end) std::from_chars(stop + 1, end, *texture);
    return true;
}

int64_t FromZero(int64_t index, size_t count) {
    return index < 0 ? int64_t(count) + index : index - 1;
}

template <typename T>
bool Store(const std::vector<T>& items, T*& array, int32_t& count) {
    return ReplaceItems(array, count, std::span<const T>(items));
}

class ObjReader {
  public:
    explicit ObjReader(std::string_view text, const ObjProgress& progress = {}, int firstLine = 1)
        : text(text), progress(progress), firstLine(firstLine) {}

    GeomMesh* Read() {
        mesh.reset(NewGeomMeshDefault());
        if (!mesh) return nullptr;
        groupSets.emplace_back();
        verts.reserve(text.size() / 100);
        sets.reserve(text.size() / 25);

        if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
        text = text.substr(0, text.find(kDosEndMark));
        LineSplitter lines(text, firstLine);
        std::string_view line;
        float reported = 0;
        while (lines.Next(&line)) {
            ReadLine(line, lines.LineNumber());

            const float read = std::min(1.0f, float(lines.Position()) / float(text.size()));
            if (progress && read > reported + 0.1f) {
                if (progress(read) == 1) return nullptr;
                reported = read;
            }
        }
        if (IsCutOff()) Report(lines.LineNumber(), "the file ends in the middle of its data.");
        LeaveOutStrayElements();
        return FillMesh() ? mesh.release() : nullptr;
    }

    bool materialsHaveBlanks = false;  // a name is the rest of its line, not the next word
    host::ShortNames* groupNames = nullptr;
    std::string problem;

  private:
    void ReadLine(std::string_view line, int lineNumber) {
        LineScanner scanner(line);
        const std::string_view keyword = scanner.Word();
        complete = true;
        if (keyword == "v") {
            complete = scanner.Number(&vertex.x) && scanner.Number(&vertex.y) && scanner.Number(&vertex.z);
            verts.push_back(vertex);
        } else if (keyword == "vt") {
            complete = scanner.Number(&texVertex.u);
            scanner.Number(&texVertex.v);  // textures that are a line have none
            texVerts.push_back(texVertex);
        } else if (keyword == "f") {
            ReadElement(scanner, kFaceElement, lineNumber);
        } else if (keyword == "fo") {
            ReadElement(scanner, kOutlineElement, lineNumber);
        } else if (keyword == "l") {
            ReadElement(scanner, kLineElement, lineNumber);
        } else if (keyword == "p") {
            ReadElement(scanner, kPointElement, lineNumber);
        } else if (keyword == "g") {
            ReadGroups(scanner, lineNumber);
        } else if (keyword == "usemtl") {
            material = FindMaterial(materialsHaveBlanks ? scanner.Rest() : scanner.Word(), lineNumber);
        }
    }

    void ReadElement(LineScanner& scanner, GeomElementKind kind, int lineNumber) {
        GeomElement element;
        element.first = int32_t(sets.size());
        element.kind = kind;
        element.material = material;
        const size_t firstTexCorner = texSets.size();
        bool textured = true;

        for (std::string_view word = scanner.Word(); !word.empty(); word = scanner.Word()) {
            int64_t vertexIndex = 0, texIndex = 0;
            if (word.starts_with('#')) break;
            const bool isNumber = ParseCorner(word, &vertexIndex, &texIndex);
            const int64_t index = FromZero(vertexIndex, verts.size());
            sets.push_back(isNumber && index >= 0 && index <= std::numeric_limits<int32_t>::max() ? int32_t(index)
                                                                                                  : -1);

            const int64_t texCorner = FromZero(texIndex, texVerts.size());
            textured = textured && texIndex != 0 && texCorner >= 0 && texCorner <= std::numeric_limits<int32_t>::max();
            texSets.push_back(textured ? int32_t(texCorner) : 0);
        }

        element.count = int32_t(sets.size()) - element.first;
        complete = element.count >= (kind == kFaceElement ? 3 : 1);
        if (element.count == 0) return;
        if (!textured) texSets.resize(firstTexCorner);
        texElems.push_back({int32_t(firstTexCorner), int32_t(texSets.size() - firstTexCorner)});
        elems.push_back(element);
        elemLines.push_back(lineNumber);
        elemGroupSet.push_back(int32_t(groupSets.size()) - 1);
    }

    uint8_t FindMaterial(std::string_view name, int lineNumber) {
        const auto known = materials.find(name);
        if (known != materials.end()) return known->second;
        if (materials.size() == kMostMaterials) {
            ReportOnce(hasManyMaterials, lineNumber,
                       "there are more than 256 materials. The last of these stands for the others.");
            return uint8_t(kMostMaterials - 1);
        }
        const int index = GeomAddMaterial(mesh.get(), materialNames.Of(name).c_str());
        return index < 0 ? 0 : materials.emplace(name, uint8_t(index)).first->second;
    }

    void ReadGroups(LineScanner& scanner, int lineNumber) {
        std::vector<int> slots;
        for (std::string_view word = scanner.Word(); !word.empty(); word = scanner.Word()) {
            auto group = groups.find(word);
            if (group == groups.end() && groups.size() == kMostGroups) {
                ReportOnce(hasManyGroups, lineNumber, "there are more than 10,000 groups. The others are left out.");
                continue;
            }
            if (group == groups.end()) group = groups.emplace(word, AddGroup(std::string(word))).first;
            if (group->second >= 0) slots.push_back(group->second);
        }
        if (slots != groupSets.back()) groupSets.push_back(std::move(slots));
    }

    int AddGroup(const std::string& name) {
        int word = 0;
        const uint32_t bit = GeomGroupBit(mesh.get(), (groupNames ? groupNames->Of(name) : name).c_str(), &word);
        return bit ? word * 32 + std::countr_zero(bit) : -1;
    }

    void Report(int lineNumber, std::string_view what) {
        problem += (problem.empty() ? "Line " : " Line ") + std::to_string(lineNumber) + ": ";
        problem += what;
    }
    void ReportOnce(bool& isReported, int lineNumber, std::string_view what) {
        if (!std::exchange(isReported, true)) Report(lineNumber, what);
    }

    // A file that was cut off ends without a line end, in the middle of a record.
    bool IsCutOff() const { return !complete && !text.ends_with('\n') && !text.ends_with('\r'); }

    // Elements may name vertices that come later in the file, so only its end shows which ones are missing.
    void LeaveOutStrayElements() {
        size_t kept = 0, keptCorners = 0;
        int firstStrayLine = 0;
        for (size_t i = 0; i < elems.size(); ++i) {
            const auto corners = std::span(sets).subspan(elems[i].first, elems[i].count);
            if (std::ranges::any_of(corners, [&](int32_t corner) { return size_t(corner) >= verts.size(); })) {
                if (kept == i) firstStrayLine = elemLines[i];
                continue;
            }
            elems[kept] = elems[i], texElems[kept] = texElems[i], elemGroupSet[kept] = elemGroupSet[i];
            elems[kept++].first = int32_t(keptCorners);
            for (const int32_t corner : corners) sets[keptCorners++] = corner;
        }
        const size_t strays = elems.size() - kept;
        if (strays == 0) return;
        elems.resize(kept), texElems.resize(kept), elemGroupSet.resize(kept), sets.resize(keptCorners);
        Report(firstStrayLine, "the face names a vertex that does not exist and is left out" +
                                   (strays > 1 ? ", with " + std::to_string(strays - 1) + " more of its kind." : "."));
    }

    bool FillMesh() {
        const int groupWords = mesh->GroupWords();
        std::vector<uint32_t> groupBits(elems.size() * groupWords);
        for (size_t i = 0; i < elems.size(); ++i)
            for (const int slot : groupSets[elemGroupSet[i]]) groupBits[i * groupWords + slot / 32] |= 1u << slot % 32;
        int32_t groupBitCount = 0;
        if (!Store(verts, mesh->verts, mesh->numbVerts) || !Store(sets, mesh->sets, mesh->numbSets) ||
            !Store(elems, mesh->elems, mesh->numbElems) || !Store(groupBits, mesh->groupBits, groupBitCount))
            return false;
        if (texVerts.empty()) return true;

        for (GeomTexElement& range : texElems) {
            const auto corners = std::span(texSets).subspan(range.first, range.count);
            const bool valid =
                std::ranges::all_of(corners, [&](int32_t corner) { return size_t(corner) < texVerts.size(); });
            if (!valid) range.count = 0;
        }
        mesh->texture = NewGeomTexture();
        return mesh->texture && Store(texVerts, mesh->texture->tverts, mesh->texture->numbTVerts) &&
               Store(texSets, mesh->texture->tsets, mesh->texture->numbTSets) &&
               Store(texElems, mesh->texture->telems, mesh->texture->numbTElems);
    }

    std::string_view text;
    const ObjProgress progress;
    const int firstLine;

    GeomMeshPtr mesh;  // holds the groups and materials while the rest is gathered
    std::vector<Vector3> verts;
    std::vector<int32_t> sets;
    std::vector<GeomElement> elems;
    std::vector<GeomTexVertex> texVerts;
    std::vector<int32_t> texSets;
    std::vector<GeomTexElement> texElems;
    std::map<std::string, uint8_t, std::less<>> materials;  // their places in the mesh
    host::ShortNames materialNames{sizeof GeomMaterial().name - 1};
    std::map<std::string, int, std::less<>> groups;  // their slots
    std::vector<std::vector<int>> groupSets;         // the slots of each "g" line
    bool hasManyMaterials = false, hasManyGroups = false;
    std::vector<int32_t> elemGroupSet;
    std::vector<int> elemLines;

    // A line that lacks a number keeps that of the line before.
    Vector3 vertex = {};
    GeomTexVertex texVertex;
    uint8_t material = 0;
    bool complete = true;  // the line read last had all its parts
};

// What is left of a file.
struct FileText {
    std::unique_ptr<char[]> bytes;
    size_t size = 0;

    explicit FileText(std::FILE* file) {
        const long start = std::ftell(file);
        if (start < 0 || std::fseek(file, 0, SEEK_END) != 0) return;
        size = size_t(std::max(0L, std::ftell(file) - start));
        std::fseek(file, start, SEEK_SET);
        bytes = std::make_unique_for_overwrite<char[]>(size);
        size = std::fread(bytes.get(), 1, size, file);
    }
};

GeomMesh* ReadText(std::FILE* file, const char* name, const ObjProgress& progress, std::string* problem,
                   host::ShortNames* groupNames = nullptr) {
    const FileText text(file);
    ObjReader reader({text.bytes.get(), text.size}, progress);
    reader.groupNames = groupNames;
    GeomMesh* mesh = reader.Read();
    if (!mesh || reader.problem.empty()) return mesh;

    const std::string message =
        (name ? "The geometry in " + std::string(name) + " has not been read in full. " : "") + reader.problem;
    if (problem) {
        *problem = message;
    } else if (gServices.showAlert) {
        gServices.showAlert(message, 1);
    }
    return mesh;
}

}  // namespace

GeomMesh* ReadObjText(std::string_view text, int firstLine, std::string* problem) {
    ObjReader reader(text, {}, firstLine);
    reader.materialsHaveBlanks = true;  // as imported ones may, and the scene names them so
    GeomMesh* mesh = reader.Read();
    *problem = reader.problem;
    return mesh;
}

GeomMesh* ReadObjStream(std::FILE* file, const ObjProgress& progress, std::string* problem) {
    return ReadText(file, nullptr, progress, problem);
}

GeomMesh* ReadObjFile(const char* path, const ObjProgress& progress, std::string* problem,
                      host::ShortNames* groupNames) {
    std::FILE* file = host::OpenStream(path, "r");
    if (!file) return nullptr;
    GeomMesh* mesh = ReadText(file, path, progress, problem, groupNames);
    std::fclose(file);
    return mesh;
}
