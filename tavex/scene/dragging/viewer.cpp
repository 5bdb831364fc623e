#include "tavex/scene/dragging/viewer.h"

#include "tavex/base/vectors_and_matrices.h"

Vector3 Viewer::From(const Vector3& place) const {
    return eye && sight != Vector3{} ? Normalized(*eye - place) : sight;
}

Vector3 Viewer::Slide(const Vector3& place, const Vector3& to, const Vector3& normal) const {
    constexpr float kAlong = 0.1f;  // cosine: such a plane is seen from its edge
    const Vector3 line = From(place);
    const float slope = Dot(normal, line);
    return slope < kAlong ? place : place - line * (Dot(normal, place - to) / slope);
}
