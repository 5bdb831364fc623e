// Draws the net smooth on the skin: points move to the middle of their neighbours, along the surface.
#include <atomic>
#include <thread>

#include "tools/mkcontent/relaxation.h"

namespace {

constexpr double kStep = 0.45, kLongest = 1;  // the share of the way in one round; how far a point may move to the skin

struct FinePlace {
    Vec centre;
    double radius, reduction;
};

void InParallel(size_t count, const std::function<void(size_t)>& work) {
    constexpr size_t kBlock = 64;
    if (count < 8 * kBlock) {
        for (size_t n = 0; n < count; ++n) work(n);
        return;
    }
    std::atomic<size_t> next = 0;
    std::vector<std::jthread> threads;
    for (unsigned i = 0; i < std::clamp(std::thread::hardware_concurrency(), 1u, 8u); ++i) {
        threads.emplace_back([&] {
            for (size_t start; (start = next.fetch_add(kBlock)) < count;)
                for (size_t n = start; n < std::min(start + kBlock, count); ++n) work(n);
        });
    }
}

Vec WithoutPart(const Vec& v, const Vec& direction) {
    return v - direction * Dot(v, direction);
}

}  // namespace

Relaxation::Relaxation(BodyNet& bodyNet) : net(bodyNet), neighbours(net.points.size()), normals(net.points.size()) {
    for (const NetFace& face : net.faces) {
        if (face.isRemoved) continue;
        for (int i = 0; i < face.Corners(); ++i) {
            const int a = face.points[size_t(i)], b = face.points[size_t((i + 1) % face.Corners())];
            for (const auto& [from, to] : {std::pair{a, b}, {b, a}}) {
                std::vector<int>& list = neighbours[size_t(from)];
                if (std::find(list.begin(), list.end(), to) == list.end()) list.push_back(to);
            }
        }
    }
}

void Relaxation::ToSkin(int steps) {
    InParallel(net.points.size(), [&](size_t n) {
        NetPoint& point = net.points[n];
        if (neighbours[n].empty()) return;
        for (int i = 0; i < steps; ++i) point.p = Landed(point, point.p, &normals[n]);
    });
}

// One step towards the skin, within the point's plane.
Vec Relaxation::Landed(const NetPoint& point, Vec p, Vec* normal) const {
    if (point.hold == NetPoint::Hold::Fixed) return p;
    const bool isOnPlane = point.hold == NetPoint::Hold::OnPlane;
    const bool isInMiddle = point.IsInMiddle();
    if (isOnPlane) p += point.planeNormal * (point.planeOffset - Dot(p, point.planeNormal));
    const double f = net.field(p, point.ignored);
    Vec slope = net.field.Gradient(p, point.ignored, f);
    *normal = Normalized(slope);
    if (isOnPlane) slope = WithoutPart(slope, point.planeNormal);
    if (isInMiddle) slope.x = 0;
    const Vec move = slope * (-f / std::max(Dot(slope, slope), 0.1));
    p += move * std::min(1.0, kLongest / std::max(Length(move), 1e-9));
    if (isInMiddle) p.x = 0;
    return p;
}

void Relaxation::Run(int rounds, const std::function<bool(const NetPoint&)>& isMoving) {
    const std::vector<double>& fine = net.body.List("fine");
    std::vector<FinePlace> places;
    for (size_t i = 0; i + 4 < fine.size(); i += 5)
        places.push_back({{fine[i], fine[i + 1], fine[i + 2]}, fine[i + 3], fine[i + 4]});
    const auto sizeAt = [&](const Vec& p) {
        double size = 1;
        for (const FinePlace& place : places) {
            const double distance = Length(p - place.centre) / place.radius;
            size *= 1 - place.reduction * std::exp(-distance * distance);
        }
        return size;
    };

    std::vector<size_t> moving;
    for (size_t n = 0; n < net.points.size(); ++n)
        if (net.points[n].hold != NetPoint::Hold::Fixed && !neighbours[n].empty() && isMoving(net.points[n]))
            moving.push_back(n);
    std::vector<Vec> next(moving.size());
    for (int round = 0; round < rounds; ++round) {
        InParallel(moving.size(), [&](size_t m) {
            const NetPoint& point = net.points[moving[m]];
            const bool isInMiddle = point.IsInMiddle();
            Vec sum;
            double weights = 0;
            const auto add = [&](const Vec& neighbour) {
                const double length = Length(neighbour - point.p);
                const double weight = std::sqrt(length / sizeAt((neighbour + point.p) * 0.5)) + 0.05;
                sum += neighbour * weight;
                weights += weight;
            };
            for (int number : neighbours[moving[m]]) {
                const Vec& neighbour = net.points[size_t(number)].p;
                add(neighbour);
                if (isInMiddle && neighbour.x != 0) add(Mirrored(neighbour));
            }
            Vec way = sum / weights - point.p;
            way = WithoutPart(way, normals[moving[m]]);
            if (point.hold == NetPoint::Hold::OnPlane) way = WithoutPart(way, point.planeNormal);
            next[m] = Landed(point, point.p + way * kStep, &normals[moving[m]]);
        });
        for (size_t m = 0; m < moving.size(); ++m) net.points[moving[m]].p = next[m];
    }
    InParallel(moving.size(), [&](size_t m) {
        NetPoint& point = net.points[moving[m]];
        for (int i = 0; i < 5; ++i) point.p = Landed(point, point.p, &normals[moving[m]]);
    });
}
