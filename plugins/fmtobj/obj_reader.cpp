#include "plugins/fmtobj/obj_reader.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstring>
#include <map>
#include <optional>

#include "platform/files.h"
#include "platform/host_names.h"
#include "platform/moved_files.h"
#include "platform/paths.h"
#include "platform/short_names.h"
#include "platform/trimmed.h"
#include "plugins/fmtobj/texts.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_file.h"
#include "plugins/kit/words_and_numbers.h"

namespace {

constexpr size_t kMostMaterials = 256;  // an element has one byte for its material
constexpr size_t kMostGroups = 500;
constexpr int kLinesBetweenReports = 4096;
constexpr size_t kLongestHead = 200;  // in which an exported model tells its first object

// The next line, with those that it goes on in after a backslash. `joined` holds it then.
std::string_view TakeStatement(std::string_view& text, std::string& joined) {
    const auto goesOn = [](std::string_view line) { return line.ends_with('\\') && line.find('#') == line.npos; };
    const std::string_view line = host::TakeLine(text);
    if (!goesOn(line)) return line;
    joined = line;
    while (goesOn(joined) && !text.empty()) {
        joined.back() = ' ';
        joined += host::TakeLine(text);
    }
    return joined;
}

// A name that goes on to the end of its line: "Material #2", or "skin" of "skin # pale".
std::string NameOfLine(std::string_view line) {
    constexpr std::string_view kRemark = " # ";
    return host::NameFromFile(host::Trimmed(line.substr(0, line.find(kRemark))));
}

// So many numbers at the start of the line, or none.
template <size_t count>
std::optional<std::array<float, count>> Floats(std::string_view line) {
    std::array<float, count> numbers = {};
    for (float& number : numbers) {
        const std::optional<float> read = NumberIn<float>(TakeWord(line));
        if (!read) return std::nullopt;
        number = *read;
    }
    return numbers;
}

// Places by name, in the order of their first use.
class Names {
  public:
    explicit Names(size_t most) : most(most) {}
    int Find(std::string_view name) const {
        const auto found = places.find(name);
        return found == places.end() ? -1 : found->second;
    }
    int Add(std::string_view name) {
        if (const int known = Find(name); known >= 0 || places.size() == most) return known;
        const auto added = places.emplace(name, int(places.size())).first;
        names.push_back(&added->first);
        return added->second;
    }
    size_t Count() const { return places.size(); }
    const std::string& At(size_t place) const { return *names[place]; }

  private:
    std::map<std::string, int, std::less<>> places;
    std::vector<const std::string*> names;  // by place
    size_t most;
};

constexpr struct {
    std::string_view keyword;
    GeomElementKind kind;
} kElementKeywords[] = {{"f", kFaceElement}, {"fo", kOutlineElement}, {"l", kLineElement}, {"p", kPointElement}};

const auto* FindElementKeyword(std::string_view keyword) {
    const auto* found = std::ranges::find(kElementKeywords, keyword, [](const auto& entry) { return entry.keyword; });
    return found == std::end(kElementKeywords) ? nullptr : found;
}

// Names of libraries may hold blanks: each goes on to its extension.
void AddLibraries(std::string_view line, std::vector<std::string>& libraries) {
    for (line = host::Trimmed(line); !line.empty(); line = host::Trimmed(line)) {
        size_t end = line.find(".mtl");
        if (end == line.npos) end = line.find(".MTL");
        if (end == line.npos) return;
        const std::string_view name = line.substr(0, end + 4);
        if (std::ranges::find(libraries, name) == libraries.end()) libraries.emplace_back(name);
        line.remove_prefix(name.size());
    }
}

std::string FullPath(const std::string& folder, std::string_view name) {
    std::string path = host::NameFromFile(name);
    std::ranges::replace(path, '/', '\\');
    const bool isFull = path.starts_with('\\') || (path.size() > 1 && path[1] == ':');
    return isFull ? host::FullPath(path) : folder + path;  // with its drive: the scene will name it so
}

// Where the model names the file, or beside the model, when that comes from another machine.
std::string PlaceOf(const std::string& folder, std::string_view name) {
    const std::string path = FullPath(folder, name);
    const std::string moved = host::FileExists(path.c_str()) ? "" : host::FindMovedFile(path, {folder});
    return moved.empty() ? path : moved;
}

// "skin.png" of "-bm 1.000000 -clamp on skin.png".
std::string_view WithoutOptions(std::string_view value) {
    const auto isArgument = [](std::string_view word) {
        float number = 0;
        const char* const end = word.data() + word.size();
        return word.size() == 1 || word == "on" || word == "off" ||
               std::from_chars(word.data(), end, number).ptr == end;
    };
    while (value.starts_with('-')) {
        TakeWord(value);
        for (std::string_view rest = value; !rest.empty() && isArgument(TakeWord(rest));) value = rest;
        value = host::Trimmed(value);
    }
    return value;
}

// Goes through the text twice: first it counts and collects names, so that every array is made once.
class Parser {
  public:
    Parser(std::string_view text, std::string folder, ObjProgress progress)
        : text(text), folder(std::move(folder)), progress(progress) {}
    std::unique_ptr<ObjMesh> Parse();

  private:
    template <typename Handle>
    bool ForEachLine(int pass, Handle handle);  // false: stopped
    bool Count();
    void MakeMaterials();
    void ReadLibrary(std::string_view library);
    std::string PlaceOfMap(std::string_view value) const;
    bool ReadElements();
    void AddElement(std::string_view line, GeomElementKind kind);
    void ChooseGroups(std::string_view line);
    void Finish();

    std::string_view text;
    const std::string folder;
    const bool isOfThisProgram = text.substr(0, kLongestHead).find("#  InternalName: ") != text.npos;
    const ObjProgress progress;
    std::unique_ptr<ObjMesh> mesh = std::make_unique<ObjMesh>();

    size_t vertexCount = 0, textureVertexCount = 0, elementCount = 0;
    std::vector<std::string> libraries;
    Names materials{kMostMaterials}, groups{kMostGroups};

    std::vector<uint32_t> currentGroups;
    uint8_t currentMaterial = 0;
};

std::unique_ptr<ObjMesh> Parser::Parse() {
    if (!Count() || !vertexCount || !elementCount) return nullptr;
    MakeMaterials();
    for (const std::string& library : libraries)
        if (const auto content = ReadTextFile(PlaceOf(folder, library))) ReadLibrary(*content);
    if (!ReadElements()) return nullptr;
    Finish();
    return std::move(mesh);
}

template <typename Handle>
bool Parser::ForEachLine(int pass, Handle handle) {
    const double share = 0.5 / double(std::max<size_t>(text.size(), 1));
    int lines = 0;
    std::string joined;
    for (std::string_view rest = text; !rest.empty();) {
        std::string_view line = TakeStatement(rest, joined);
        if (++lines % kLinesBetweenReports == 0) {
            constexpr int32_t kAll = 10000;
            const double done = 0.5 * pass + share * double(text.size() - rest.size());
            if (progress && progress(int32_t(done * kAll), kAll)) return false;
        }
        const std::string_view keyword = TakeWord(line);
        if (!keyword.empty() && keyword[0] != '#') handle(keyword, line);
    }
    return true;
}

bool Parser::Count() {
    return ForEachLine(0, [&](std::string_view keyword, std::string_view line) {
        if (keyword == "v") ++vertexCount;
        if (keyword == "vt") ++textureVertexCount;
        if (FindElementKeyword(keyword)) ++elementCount;
        if (keyword == "usemtl" && materials.Add(NameOfLine(line)) < 0) mesh->hasMoreMaterials = true;
        if (keyword == "mtllib") AddLibraries(line, libraries);
        if (keyword == "g")
            for (std::string_view word = TakeWord(line); !word.empty(); word = TakeWord(line))
                groups.Add(host::NameFromFile(word));
    });
}

void Parser::MakeMaterials() {
    mesh->materials.resize(materials.Count());
    for (GeomMaterial& entry : mesh->materials) {
        ObjMesh::Material& record = *mesh->records.emplace_back(std::make_unique<ObjMesh::Material>());
        std::fill_n(record.KdColor, 3, 0.8f);
        std::fill_n(record.KsColor, 3, 0.6f);
        std::fill_n(record.TextureColor, 3, 0.8f);
        record.NsExponent = 10;
        entry.material = &record;
    }
    host::ShortNames shortNames(sizeof GeomMaterial().name - 1);
    for (size_t place = 0; place < materials.Count(); ++place) {
        const std::string& name = shortNames.Of(materials.At(place));
        name.copy(mesh->materials[place].name, name.size());
        name.copy(mesh->records[place]->name, name.size());
    }
}

void Parser::ReadLibrary(std::string_view library) {
    ObjMesh::Material* record = nullptr;
    std::string joined;
    while (!library.empty()) {
        std::string_view line = TakeStatement(library, joined);
        const std::string_view keyword = TakeWord(line);
        const std::string_view value = host::Trimmed(line);
        if (keyword == "newmtl") {
            const int material = materials.Find(NameOfLine(line));
            record = material < 0 ? nullptr : mesh->records[size_t(material)].get();
        }
        if (!record) continue;
        const auto colour = [&](float(&into)[4]) {
            const auto numbers = Floats<3>(line);
            if (numbers) std::ranges::copy(*numbers, into), into[3] = 1;
        };
        if (keyword == "Ns") record->NsExponent = Floats<1>(line).value_or(std::array{record->NsExponent})[0];
        if (keyword == "Ka") colour(record->KaColor);
        if (keyword == "Kd") colour(record->KdColor);
        if (keyword == "Ks") colour(record->KsColor);
        if (value.empty()) continue;
        if (keyword == "map_Kd" || (keyword == "map_Ka" && record->texturePath.empty()))
            record->texturePath = PlaceOfMap(value);
        if (keyword == "map_Bump") record->bumpPath = PlaceOfMap(value);
    }
}

// The file is called like the whole value, or like what stands behind the options.
std::string Parser::PlaceOfMap(std::string_view value) const {
    if (const std::string whole = FullPath(folder, value); host::FileExists(whole.c_str())) return whole;
    value = WithoutOptions(value);
    if (value.empty()) return {};
    const std::string path = PlaceOf(folder, value);
    // This program names pictures from elsewhere without their folders: it may still show them.
    const bool isNameAlone = value.find_first_of("/\\:") == value.npos;
    return isOfThisProgram && isNameAlone && !host::FileExists(path.c_str()) ? host::NameFromFile(value) : path;
}

bool Parser::ReadElements() {
    const size_t groupWords = groups.Count() / 32 + 1;
    mesh->groupNames.resize(groupWords * 32);
    host::ShortNames shortNames(sizeof GeomGroupName().text - 1);
    for (size_t place = 0; place < groups.Count(); ++place) {
        const std::string& name = shortNames.Of(groups.At(place));
        name.copy(mesh->groupNames[place].text, name.size());
    }
    currentGroups.resize(groupWords);
    mesh->vertices.reserve(vertexCount);
    mesh->textureVertices.reserve(textureVertexCount);
    mesh->elements.reserve(elementCount);
    mesh->groupBits.reserve(elementCount * groupWords);
    mesh->corners.reserve(elementCount * 4);
    return ForEachLine(1, [&](std::string_view keyword, std::string_view line) {
        if (keyword == "v") {
            const auto [x, y, z] = Floats<3>(line).value_or(std::array<float, 3>());
            mesh->vertices.push_back({x, y, z});
        } else if (keyword == "vt") {
            const auto [u, v] = Floats<2>(line).value_or(std::array<float, 2>());
            mesh->textureVertices.push_back({u, v});
        } else if (const auto* element = FindElementKeyword(keyword)) {
            AddElement(line, element->kind);
        } else if (keyword == "usemtl") {
            const int material = materials.Find(NameOfLine(line));
            currentMaterial = uint8_t(material < 0 ? kMostMaterials - 1 : material);
        } else if (keyword == "g") {
            ChooseGroups(line);
        }
    });
}

void Parser::ChooseGroups(std::string_view line) {
    std::ranges::fill(currentGroups, 0);
    for (std::string_view word = TakeWord(line); !word.empty(); word = TakeWord(line)) {
        const int slot = groups.Find(host::NameFromFile(word));
        if (slot >= 0) currentGroups[size_t(slot) / 32] |= 1u << slot % 32;
    }
}

// Corners are "vertex", "vertex/texture", "vertex//normal" or "vertex/texture/normal". Negative numbers count back from
// what was read last.
void Parser::AddElement(std::string_view line, GeomElementKind kind) {
    constexpr std::string_view kInCorner = "0123456789/-";
    const auto firstCorner = int32_t(mesh->corners.size()), firstTexture = int32_t(mesh->textureCorners.size());
    const auto index = [](int32_t number, size_t read) { return number < 0 ? number + int32_t(read) : number - 1; };
    line = line.substr(0, line.find('#'));
    const char* place = line.data();
    const char* const end = place + line.size();
    while (place < end) {
        int32_t vertex = 0, texture = 0;
        const auto found = std::from_chars(place, end, vertex);
        if (found.ec != std::errc()) {
            ++place;
            continue;
        }
        mesh->corners.push_back(index(vertex, mesh->vertices.size()));
        place = found.ptr;
        if (place < end && *place == '/') {
            const auto next = std::from_chars(place + 1, end, texture);
            if (next.ec == std::errc() && textureVertexCount)
                mesh->textureCorners.push_back(index(texture, mesh->textureVertices.size()));
        }
        while (place < end && kInCorner.find(*place) != kInCorner.npos) ++place;
    }
    const auto corners = int32_t(mesh->corners.size()) - firstCorner;
    if (!corners) return;
    mesh->elements.push_back({firstCorner, corners, 0, uint8_t(kind), currentMaterial});
    mesh->textureElements.push_back({firstTexture, int32_t(mesh->textureCorners.size()) - firstTexture});
    mesh->groupBits.insert(mesh->groupBits.end(), currentGroups.begin(), currentGroups.end());
}

void Parser::Finish() {
    for (const auto& record : mesh->records) {
        // Other programs mean "as the diffuse colour" and "dull" by these; here both would flood the shape with white.
        if (std::count(record->KaColor, record->KaColor + 3, 1.0f) == 3) std::fill_n(record->KaColor, 3, 0.0f);
        if (record->NsExponent == 0) std::fill_n(record->KsColor, 3, 0.0f);
        if (!record->texturePath.empty()) record->textureFile = record->texturePath.c_str();
        if (!record->bumpPath.empty()) record->bumpFile = record->bumpPath.c_str();
    }
    ObjMesh& m = *mesh;
    const auto count = [](const auto& array) { return int32_t(array.size()); };
    m.texture = {.tverts = m.textureVertices.data(),
                 .numbTVerts = count(m.textureVertices),
                 .tsets = m.textureCorners.data(),
                 .numbTSets = count(m.textureCorners),
                 .telems = m.textureElements.data(),
                 .numbTElems = count(m.textureElements)};
    m.mesh = {.verts = m.vertices.data(),
              .numbVerts = count(m.vertices),
              .sets = m.corners.data(),
              .numbSets = count(m.corners),
              .elems = m.elements.data(),
              .numbElems = count(m.elements),
              .texture = m.textureVertices.empty() ? nullptr : &m.texture,
              .numbMaterials = count(m.materials),
              .materials = m.materials.data(),
              .groupCapacity = count(m.groupNames),
              .groupNames = m.groupNames.data(),
              .groupBits = m.groupBits.data()};
}

}  // namespace

std::unique_ptr<ObjMesh> ParseObj(std::string_view text, const std::string& folder, ObjProgress progress) {
    return Parser(text, folder, progress).Parse();
}

int32_t ImportObj(const FileFormatMessage& message) {
    ImportReceivers receivers;
    if (const int32_t result = gSuite3D->OpenImportReceivers(&receivers)) return result;
    if (!receivers.geometry) return kPlugInCannot;

    const std::string path = MakeFilePath(message.file), name = FileName(message.file);
    const std::optional<std::string> text = ReadTextFile(path);
    if (!text) return TellNotRead(kNotReadText, name);
    gUserSuite->ProgressText(ListText(kReadingText, name).c_str());
    const std::unique_ptr<ObjMesh> mesh = ParseObj(*text, std::string(PathFolder(path)), [](int32_t done, int32_t all) {
        gUserSuite->Progress(done, all);
        return gUserSuite->Cancelled() != 0;
    });
    const bool isStopped = !mesh && gUserSuite->Cancelled();
    gUserSuite->EndProgress();
    if (!mesh) return isStopped ? int32_t(kPlugInCancelled) : TellUser(kEmptyText, name);

    const std::string baseName(PathBaseName(path));
    const int32_t result =
        receivers.geometry->Enumerate(baseName.c_str(), baseName.c_str(), &mesh->mesh, nullptr, nullptr);
    if (result == kPlugInCannot) return TellUser(kEmptyText, name);
    if (!result && mesh->hasMoreMaterials) TellUser(kTooManyMaterialsText, name);
    return result;
}
