// Reading and writing a CFaceGrid.
#include <algorithm>

#include "kelidra/avatar/face/face_grid.h"
#include "kelidra/engine/files/sectioned_file.h"

namespace kelidra {
namespace {

int CountNamed(CDPFile& file, std::string_view key) {
    for (file.FindSection("Infos"); !file.EndOfSection(); file.NextLine()) {
        if (file.ReadString() == key) return file.ReadInt();
    }
    return 0;
}

// One item from each of the first `count` lines. False when there are fewer.
template <typename Item, typename Reader>
bool ReadItems(CDPFile& file, std::string_view section, int count, std::vector<Item>& items, Reader readItem) {
    for (file.FindSection(section); !file.EndOfSection() && std::ssize(items) < count; file.NextLine()) {
        items.push_back(readItem());
    }
    return std::ssize(items) == count;
}

}  // namespace

bool CFaceGrid::Read(const std::string& path) {
    CDPFile file;
    CFaceGrid grid;
    if (!file.Read(path) || !file.FindSection("Infos") || !grid.ReadArrays(file)) return false;

    for (int edge = 0; edge < std::ssize(grid.edges); ++edge) grid.AddEdgeToZone(0, edge);
    grid.ReadZones(file);
    for (int zone = 0; zone < kZones; ++zone) {
        grid.UpdateZoneFaces(zone);
        for (const int edge : grid.zones[zone].edges) {
            grid.vertices[grid.edges[edge].first].zone = grid.vertices[grid.edges[edge].second].zone = zone;
        }
    }
    grid.rest = grid.vertices;
    grid.ReturnToRest();
    *this = grid;
    return true;
}

bool CFaceGrid::ReadArrays(CDPFile& file) {
    bool indicesFit = true;
    const auto indexInto = [&](const auto& items) {
        const int index = file.ReadInt();
        indicesFit &= index >= 0 && index < std::ssize(items);
        return index;
    };
    const auto onPhoto = [&] { return std::clamp(file.ReadFloat(), 0.0f, kGridEnd); };

    // Within braces the fields are read from left to right.
    const auto vertex = [&] { return GridVertex{onPhoto(), onPhoto(), file.ReadFloat(), file.ReadFloat()}; };
    const auto edge = [&] { return GridEdge{indexInto(vertices), indexInto(vertices), file.ReadInt() != 0}; };
    const auto face = [&] {
        return GridFace{{indexInto(edges), indexInto(edges), indexInto(edges)}, file.ReadInt() != 0};
    };
    return ReadItems(file, "Vertices", CountNamed(file, "nbVertices"), vertices, vertex) &&
           ReadItems(file, "Edges", CountNamed(file, "nbEdges"), edges, edge) &&
           ReadItems(file, "Faces", CountNamed(file, "nbFaces"), faces, face) && indicesFit;
}

void CFaceGrid::ReadZones(CDPFile& file) {
    for (file.FindSection("Zones"); !file.EndOfSection(); file.NextLine()) {
        if (file.ReadString() != "Zone") continue;
        const int zone = file.ReadInt();
        if (zone <= 0 || zone >= kZones) continue;
        file.ReadInt();  // the number of edges, which the next line tells as well
        zones[zone] = {.flag = file.ReadInt() != 0};
        file.NextLine();
        while (!file.EndOfLine() && !file.EndOfSection()) AddEdgeToZone(zone, file.ReadInt());
    }
}

void CFaceGrid::AddEdgeToZone(int zone, int edge) {
    if (edge >= 0 && edge < std::ssize(edges) && !ZoneHasEdge(zone, edge)) zones[zone].edges.push_back(edge);
}

bool CFaceGrid::Write(const std::string& path) const {
    return AsFile(path).Write();
}

CDPFile CFaceGrid::AsFile(const std::string& path) const {
    CDPFile file;
    file.Create(path, "Deformer", "1.0", "Mibu-GridMaker");
    file.AddSection("Infos");
    file.WriteLine("nbVertices", static_cast<int>(vertices.size()));
    file.WriteLine("nbEdges", static_cast<int>(edges.size()));
    file.WriteLine("nbFaces", static_cast<int>(faces.size()));

    file.AddSection("Vertices");
    for (const GridVertex& vertex : vertices) file.WriteLine(vertex.x, vertex.y, vertex.u, vertex.v);
    file.AddSection("Edges");
    for (const GridEdge& edge : edges)
        file.WriteLine(FirstVertexLike(edge.first), FirstVertexLike(edge.second), edge.flag);
    file.AddSection("Faces");
    for (const auto& [sides, flag] : faces) {
        file.WriteLine(FirstEdgeLike(sides[0]), FirstEdgeLike(sides[1]), FirstEdgeLike(sides[2]), flag);
    }

    bool hasZones = false;
    for (int zone = 1; zone < kZones; ++zone) {
        if (zones[zone].edges.empty()) continue;
        if (!std::exchange(hasZones, true)) file.AddSection("Zones");
        file.WriteLine("Zone", zone, static_cast<int>(zones[zone].edges.size()), zones[zone].flag);
        file.NextLine();
        for (const int edge : zones[zone].edges) file.WriteInt(FirstEdgeLike(edge));
    }
    return file;
}

int CFaceGrid::FirstVertexLike(int vertex) const {
    const auto values = [](const GridVertex& each) { return std::tuple(each.x, each.y, each.u, each.v); };
    return static_cast<int>(std::ranges::find(vertices, values(vertices[vertex]), values) - vertices.begin());
}

int CFaceGrid::FirstEdgeLike(int edge) const {
    const auto ends = [](const GridEdge& each) { return std::pair(each.first, each.second); };
    return static_cast<int>(std::ranges::find(edges, ends(edges[edge]), ends) - edges.begin());
}

}  // namespace kelidra
