// A grid of triangles that the user fits over the photo of a face. Each vertex lies somewhere on the photo and has a
// fixed place on the avatar's face texture; both run from 0 to 255. Zones are groups of edges that move as one.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "kelidra/engine/math/vector_math.h"

namespace kelidra {

class CDPFile;

inline constexpr float kGridEnd = 255;

struct GridVertex {
    float x = 0, y = 0;  // on the photo
    float u = 0, v = 0;  // on the texture
    int zone = 0;        // the highest that has an edge here
};

struct GridEdge {
    int first = 0, second = 0;  // vertices
    bool flag = true;           // flags are only kept for the file
};

struct GridFace {
    std::array<int, 3> edges = {};  // its corners are their first vertices
    bool flag = true;
};

using GridQuad = std::array<CVector2, 4>;  // top left, top right, bottom right, bottom left

struct GridBox {
    CVector2 min{257, 257}, max{-2, -2};  // empty

    GridQuad Corners() const { return {{min, {max.x, min.y}, max, {min.x, max.y}}}; }
};

struct GridZone {
    std::vector<int> edges;
    std::vector<int> faces;  // whose edges are all in the zone
    bool flag = true;
    GridBox box;    // of its vertices
    GridQuad quad;  // the frame by which it is reshaped
};

class CFaceGrid {
  public:
    static constexpr int kZones = 16;  // zone 0 has every edge

    virtual ~CFaceGrid() = default;

    bool Read(const std::string& path);  // a missing or damaged file changes nothing
    bool Write(const std::string& path) const;
    CDPFile AsFile(const std::string& path) const;  // not yet written
    void Clear() { *this = {}; }

    std::array<GridVertex, 3> CornersOf(int face) const;
    void UpdateZoneFaces(int zone);
    void UpdateZoneBox(int zone);
    void UpdateAllBoxes();
    void ResetQuads();
    void ReturnToRest();  // as it was read

    // Every step of a drag begins from the state at its start.
    void TakeSnapshot();
    void RestoreSnapshot();
    void TranslateZone(int zone, int dx, int dy);
    void ScaleZone(int zone, float ax, float ay, float sx, float sy);  // about the anchor
    void WarpZone(int zone);                                           // fits its rest shape into its quad

    std::vector<GridVertex> vertices;
    std::vector<GridEdge> edges;
    std::vector<GridFace> faces;
    std::array<GridZone, kZones> zones;

  private:
    struct Snapshot {
        std::vector<GridVertex> vertices;
        std::array<GridQuad, kZones> quads;
    };
    bool ReadArrays(CDPFile& file);
    void ReadZones(CDPFile& file);
    void AddEdgeToZone(int zone, int edge);
    bool ZoneHasEdge(int zone, int edge) const;
    int FirstVertexLike(int vertex) const;
    int FirstEdgeLike(int edge) const;

    std::vector<GridVertex> rest;
    std::optional<Snapshot> snapshot;
};

}  // namespace kelidra
