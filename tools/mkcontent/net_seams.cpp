#include "tools/mkcontent/net_seams.h"

#include <stdexcept>

void Seam::Reverse() {
    std::reverse(points.begin(), points.end());
    std::reverse(parts.begin(), parts.end());
    if (isClosed) std::rotate(points.begin(), points.end() - 1, points.end());
}

std::vector<Seam> SeamsAround(const BodyNet& net, const std::function<bool(const NetFace&)>& isInside) {
    struct Edge {
        int to, part;
    };
    std::map<int, Edge> next;
    std::set<std::pair<int, int>> edges;
    const auto forEachEdge = [&](const auto& visit) {
        for (const NetFace& face : net.faces) {
            if (face.isRemoved || !isInside(face)) continue;
            for (int i = 0; i < face.Corners(); ++i)
                visit(face.points[size_t(i)], face.points[size_t((i + 1) % face.Corners())], face.part);
        }
    };
    forEachEdge([&](int a, int b, int) { edges.insert({a, b}); });
    std::set<int> starts;
    forEachEdge([&](int a, int b, int part) {
        const bool isInMiddle = net.points[size_t(a)].IsInMiddle() && net.points[size_t(b)].IsInMiddle();
        if (isInMiddle || edges.contains({b, a})) return;
        if (!next.emplace(a, Edge{b, part}).second) throw std::runtime_error("a seam crosses itself");
        starts.insert(a);
    });
    for (const auto& [from, edge] : next) starts.erase(edge.to);

    std::vector<Seam> seams;
    while (!next.empty()) {
        Seam& seam = seams.emplace_back();
        const bool isOpen = !starts.empty();
        int at = isOpen ? *starts.begin() : next.begin()->first;
        starts.erase(at);
        seam.points.push_back(at);
        for (auto found = next.find(at); found != next.end(); found = next.find(at)) {
            at = found->second.to;
            seam.points.push_back(at);
            seam.parts.push_back(found->second.part);
            next.erase(found);
        }
        seam.isClosed = !isOpen;
        if (seam.isClosed) seam.points.pop_back();
    }
    return seams;
}

void JoinStrip(BodyNet& net, const Seam& seam, const std::vector<int>& from, const std::vector<int>& to, int material) {
    for (size_t i = 0; i < seam.Edges(); ++i) {
        const size_t next = (i + 1) % from.size();
        NetFace face;
        face.points = {from[i], from[next], to[next], to[i]};
        face.part = seam.parts[i];
        face.material = material;
        net.faces.push_back(face);
    }
}

std::vector<int> AddStrip(BodyNet& net, const Seam& seam, const std::vector<int>& row, int material,
                          const std::function<Vec(size_t)>& place) {
    std::vector<int> added;
    for (size_t i = 0; i < row.size(); ++i) {
        NetPoint point = net.points[size_t(row[i])];
        point.isInMiddle = point.IsInMiddle();
        point.isInserted = true;
        point.p = place(i);
        if (point.isInMiddle) point.p.x = 0;
        added.push_back(net.AddPoint(point));
    }
    JoinStrip(net, seam, row, added, material);
    return added;
}

void CloseFlat(BodyNet& net, const Seam& seam, const std::vector<int>& row, int material) {
    const size_t count = row.size();
    const auto isFarther = [&](int a, int b) { return net.points[size_t(a)].p.z < net.points[size_t(b)].p.z; };
    const size_t tip = size_t(std::max_element(row.begin(), row.end(), isFarther) - row.begin());
    const auto at = [&](size_t step) { return row[(tip + step) % count]; };
    for (size_t step = 0; 2 * step + 1 < count; ++step) {
        const int a = at(step), b = at(step + 1), c = at(count - step - 1), d = at((count - step) % count);
        NetFace face;
        face.part = seam.parts[(tip + step) % count];
        face.material = material;
        if (a == d) {
            face.points = {a, b, c, -1};
        } else if (b == c) {
            face.points = {a, b, d, -1};
        } else {
            face.points = {a, b, c, d};
        }
        net.faces.push_back(face);
    }
}
