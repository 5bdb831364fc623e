#include "tavex/scene/dragging/drag_trail.h"

#include "tavex/base/vectors_and_matrices.h"

namespace {

constexpr size_t kLongest = 1000;
constexpr size_t kAway = 4;          // strides from the start, from where one comes back to it
constexpr float kNear = 2;           // strides to where the pointer has been
constexpr float kBackwards = -0.7f;  // cosine between its way and that from then

}  // namespace

bool DragTrail::IsLong() const {
    return strides.size() >= kLongest;
}

void DragTrail::Turn(const Pose& from, const Pose& to) {
    for (size_t i = 0; i < to.size(); ++i)
        for (Stride& each : strides) each.pose[i].second += to[i].second - from[i].second;
}

void DragTrail::FindPlaces(const std::function<Vector3(const Pose&)>& placeIn) {
    for (Stride& each : strides) each.place = placeIn(each.pose) + each.missed;
}

void DragTrail::MoveToEnds() {
    for (Stride& each : strides) each.place -= std::exchange(each.missed, {});
}

// Several poses may bring the end to one place. Who goes back the way that he came, or to where he began, finds the
// pose from then; who only crosses his way goes on.
bool DragTrail::GoBackTo(const Vector3& next, float stride) {
    const Vector3 way = Normalized(next - strides.back().place);
    const auto distance = [&](size_t i) { return Length(strides[i].place - next); };
    const auto isBackwards = [&](size_t i) {
        return Dot(way, Normalized(strides[i + 1].place - strides[i].place)) < kBackwards;
    };
    const size_t last = strides.size() - 1;
    for (size_t i = 0; i < last; ++i) {
        const bool isAtStart = i == 0 && last >= kAway;
        if (distance(i) > kNear * stride || !(isAtStart || isBackwards(i))) continue;
        while (i < last && distance(i + 1) < distance(i)) ++i;
        strides.resize(i + 1);
        return i < last;
    }
    return false;
}
