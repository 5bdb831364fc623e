// The net that becomes the left half of the skin.
//
// A blocky body made of cells gives the polygons: rings run round every limb, and a part ends on a whole ring that its
// neighbour shares. Its points are then laid onto the field and drawn smooth.
#pragma once

#include <map>
#include <set>

#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/body_mesh.h"
#include "tools/mkcontent/body_table.h"

// Cell numbers: i to the side, j up, k to the front.
struct NetSizes {
    explicit NetSizes(const BodyTable& body);

    std::vector<double> rows, columns, footPlanes, toeColumns;
    int halfWidth, depth, legColumn, neckColumns, neckBack, neckFront, faceFront, footRows, toeFront;
    int crotchRow, armpitRow, shoulderRow, jawRow, topRow;
    int footTop, shinTop, thighTop, abdomenRow, chestRow, collarRow;
    int shoulderColumn, elbowColumn, wristColumn, fingerColumn, thumbFrom, thumbTo;
    int fingerRings, thumbRings, toeRings, finger2, finger3, thumb2, thumb3;
    bool hasShoes;  // one box holds all toes
};

struct NetPoint {
    enum class Hold { Free, OnPlane, Fixed };

    Vec p;
    int i = 0, j = 0, k = 0;
    GroupMask ignored = 0;
    Hold hold = Hold::Free;
    Vec planeNormal;  // it keeps its place along this direction
    double planeOffset = 0;
    bool isInserted = false;  // belongs to a ring that was set into the lattice
    bool isInMiddle = false;  // such a point that must stay between left and right
    enum class Carrier { Skin, Skull, Jaw, Tongue } carrier = Carrier::Skin;  // what moves it when the face does
    int lidPoint = -1;                                                        // a lash goes with this point,
    double lidShare = 1;                                                      // so many times as far
    int mouthSide = 0;  // of a ring of the mouth: -1 below its line, 1 above

    bool IsInMiddle() const { return isInMiddle || (i == 0 && !isInserted); }
};

struct NetFace {
    std::array<int, 4> points = {-1, -1, -1, -1};  // outside: counter-clockwise; a triangle has no fourth
    int part = 0, material = 0;
    bool isRemoved = false;
    int Corners() const { return points[3] < 0 ? 3 : 4; }
};

struct BodyNet {
    BodyNet(const BodyTable& table);

    int PointAt(int i, int j, int k) const;  // -1 when it is not on the surface
    int PartNumber(const std::string& name) { return NumberOfName(parts, name); }
    int MaterialNumber(const std::string& name) { return NumberOfName(materials, name); }
    int AddPoint(const NetPoint& point);

    const BodyTable& body;
    const BodyField field;
    const NetSizes size;
    std::vector<std::string> parts, materials;
    std::vector<NetPoint> points;
    std::vector<NetFace> faces;

    struct LidRing {  // from the inner corner over the lower lid; how far it takes part when the eye closes
        std::vector<int> points;
        double share;
    };
    std::vector<LidRing> eyelids;

  private:
    bool IsFilled(int i, int j, int k) const;
    std::string PartOf(int i, int j, int k) const;
    std::map<std::array<int, 3>, int> lattice;
};

void PlacePoints(BodyNet& net);     // body_placing.cpp: roughly, region by region
void InsertRings(BodyNet& net);     // body_rings.cpp: eyes, mouth, nostrils, ears, nipples, navel
void Dress(BodyNet& net);           // body_dress.cpp: nails, hair, clothes
void AddFeatures(BodyNet& net);     // face_features.cpp: eyebrows, lashes, teeth, tongue
void RefineKnuckles(BodyNet& net);  // body_knuckles.cpp
void AddSoles(BodyNet& net);        // body_shoes.cpp: below the faces that are soles so far; also heels and laces
