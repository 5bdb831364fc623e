#include "tools/mkcontent/body_net.h"

#include <stdexcept>

NetSizes::NetSizes(const BodyTable& body)
    : rows(body.List("rows")),
      columns(body.List("cols")),
      footPlanes(body.List("footz")),
      toeColumns(body.List("toecols")) {
    const struct {
        int& size;
        const char* name;
    } sizes[] = {
        {halfWidth, "W"},
        {depth, "D"},
        {legColumn, "crotch.cols"},
        {neckColumns, "neck.cols"},
        {neckBack, "neck.k0"},
        {neckFront, "neck.k1"},
        {faceFront, "face.k"},
        {footRows, "foot.rows"},
        {toeFront, "k.toe"},
        {crotchRow, "J0"},
        {armpitRow, "Ja"},
        {shoulderRow, "Jt"},
        {jawRow, "Jh"},
        {footTop, "j.foot"},
        {shinTop, "j.shin"},
        {thighTop, "j.thigh"},
        {abdomenRow, "j.abd"},
        {chestRow, "j.chest"},
        {collarRow, "collar.low"},
        {shoulderColumn, "i.shldr"},
        {elbowColumn, "i.elbow"},
        {wristColumn, "i.wrist"},
        {fingerColumn, "i.finger"},
        {thumbFrom, "i.th0"},
        {thumbTo, "i.th1"},
        {finger2, "f.2"},
        {finger3, "f.3"},
        {thumb2, "th.2"},
        {thumb3, "th.3"},
    };
    for (const auto& [size, name] : sizes) size = body.Int(name);
    collarRow = armpitRow - collarRow;
    hasShoes = body.Int("shoes") != 0;
    topRow = int(rows.size()) - 1;
    fingerRings = int(body.List("fingerrings").size()) - 1;
    thumbRings = int(body.List("thumbrings").size()) - 1;
    toeRings = int(body.List("toerings").size()) - 1;
}

BodyNet::BodyNet(const BodyTable& table) : body(table), field(table), size(table) {
    MaterialNumber("skin");
    const int lastColumn = size.fingerColumn + size.fingerRings, lastPlane = std::max(size.depth + size.thumbRings, 31);
    // The corners of a cell's six sides, counter-clockwise from outside.
    static constexpr struct {
        std::array<int, 3> towards;
        int corners[4][3];
    } kSides[] = {
        {{1, 0, 0}, {{1, 0, 1}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}}},
        {{-1, 0, 0}, {{0, 0, 0}, {0, 0, 1}, {0, 1, 1}, {0, 1, 0}}},
        {{0, 1, 0}, {{0, 1, 1}, {1, 1, 1}, {1, 1, 0}, {0, 1, 0}}},
        {{0, -1, 0}, {{0, 0, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 1}}},
        {{0, 0, 1}, {{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}}},
        {{0, 0, -1}, {{1, 0, 0}, {0, 0, 0}, {0, 1, 0}, {1, 1, 0}}},
    };
    for (int j = 0; j < size.topRow; ++j) {
        for (int i = 0; i < lastColumn; ++i) {
            for (int k = 0; k < lastPlane; ++k) {
                if (!IsFilled(i, j, k)) continue;
                const int part = PartNumber(PartOf(i, j, k));
                for (const auto& side : kSides) {
                    if (IsFilled(i + side.towards[0], j + side.towards[1], k + side.towards[2])) continue;
                    NetFace face;
                    face.part = part;
                    for (size_t corner = 0; corner < 4; ++corner) {
                        const auto& at = side.corners[corner];
                        const std::array<int, 3> place = {i + at[0], j + at[1], k + at[2]};
                        const auto [entry, isNew] = lattice.try_emplace(place, int(points.size()));
                        if (isNew) {
                            NetPoint& point = points.emplace_back();
                            std::tie(point.i, point.j, point.k) = std::tie(place[0], place[1], place[2]);
                        }
                        face.points[corner] = entry->second;
                    }
                    faces.push_back(face);
                }
            }
        }
    }
}

int BodyNet::PointAt(int i, int j, int k) const {
    const auto found = lattice.find({i, j, k});
    return found == lattice.end() ? -1 : found->second;
}

int BodyNet::AddPoint(const NetPoint& point) {
    points.push_back(point);
    return int(points.size()) - 1;
}

bool BodyNet::IsFilled(int i, int j, int k) const {
    if (i < 0) i = -1 - i;  // the right half
    if (j < 0 || k < 0 || j >= size.topRow) return false;
    if (j < size.crotchRow) {
        if (i < size.legColumn || i >= size.halfWidth) return false;
        if (k < size.depth) return true;
        if (j >= size.footRows) return false;
        if (k < size.toeFront) return true;
        if (k >= size.toeFront + size.toeRings) return false;
        if (size.hasShoes) return true;
        for (size_t toe = 0; toe < size.toeColumns.size(); toe += 2) {
            const int column = i - size.legColumn - int(size.toeColumns[toe]);
            if (column >= 0 && column < int(size.toeColumns[toe + 1])) return true;
        }
        return false;
    }
    if (j < size.armpitRow) return i < size.halfWidth && k < size.depth;
    if (j < size.shoulderRow) {
        if (i < size.fingerColumn && k < size.depth) return true;
        if (i >= size.thumbFrom && i < size.thumbTo) return k < size.depth + size.thumbRings;
        return i >= size.fingerColumn && i < size.fingerColumn + size.fingerRings && k < size.depth && k % 4 != 3;
    }
    if (i >= size.neckColumns || k < size.neckBack) return false;
    return k < (j < size.jawRow ? size.neckFront : size.faceFront);
}

std::string BodyNet::PartOf(int i, int j, int k) const {
    if (j < size.crotchRow) {
        if (j < size.footTop) return k < size.toeFront ? "lFoot" : "lToe";
        return j < size.shinTop ? "lShin" : "lThigh";
    }
    if (j >= size.jawRow) return "head";
    if (j >= size.shoulderRow) return "neck";
    if (i >= size.fingerColumn) {
        static const char* const kFingers[] = {"lPinky", "lRing", "lMid", "lIndex"};
        const int ring = i - size.fingerColumn;
        return kFingers[k / 4] + std::string(ring < size.finger2 ? "1" : ring < size.finger3 ? "2" : "3");
    }
    if (k >= size.depth) {
        const int ring = k - size.depth;
        return ring < size.thumb2 ? "lThumb1" : ring < size.thumb3 ? "lThumb2" : "lThumb3";
    }
    if (i >= size.wristColumn) return "lHand";
    if (i >= size.elbowColumn) return "lForeArm";
    if (i >= size.shoulderColumn) return "lShldr";
    if (i >= size.neckColumns && j >= size.collarRow) return "lCollar";
    return j < size.abdomenRow ? "hip" : j < size.chestRow ? "abdomen" : "chest";
}
