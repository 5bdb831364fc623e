#include "tavex/scene/actor/screen_cover.h"

#include <algorithm>
#include <cmath>

#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/geometry/display_mesh.h"
#include "tavex/scene/geometry/mesh.h"

ScreenCover::ScreenCover(const GeomMesh& mesh, const GeomDisplayMesh& display, int pictureWidth, int pictureHeight) {
    constexpr float kNearestW = -0.00001f;
    const auto isSeen = [&](int vertex) {
        return display.vertexValues[vertex] < kNearestW || display.vertexValues[vertex] == 1;
    };
    const auto pixel = [&](int vertex) { return display.positions[vertex] * (1 / display.vertexValues[vertex]); };

    float box[4] = {float(pictureWidth), 0, float(pictureHeight), 0};
    for (int i = 0; i < mesh.numbVerts; ++i) {
        if (!isSeen(i)) continue;
        const Vector3 place = pixel(i);
        box[0] = std::min(box[0], place.x), box[1] = std::max(box[1], place.x);
        box[2] = std::min(box[2], place.y), box[3] = std::max(box[3], place.y);
    }
    left = int(std::max(box[0], 0.0f)), top = int(std::max(box[2], 0.0f));
    width = int(std::min(box[1], float(pictureWidth))) + 1 - left;
    height = int(std::min(box[3], float(pictureHeight))) + 1 - top;
    if (width <= 0 || height <= 0) width = height = 0;
    covered.resize(size_t(width) * height);

    std::vector<Vector3> corners;
    for (int i = 0; i < mesh.numbElems; ++i) {
        const GeomElement& element = mesh.elems[i];
        const auto vertices = mesh.Corners(element);
        if (!element.IsFace() || vertices.empty() || (display.faceAway && display.faceAway[i]) ||
            !std::all_of(vertices.begin(), vertices.end(), isSeen))
            continue;
        corners.clear();
        for (const int32_t vertex : vertices) corners.push_back(pixel(vertex) - Vector3{float(left), float(top), 0});
        Fill(corners);
    }
}

// Each row from the leftmost to the rightmost crossing: the polygons of meshes are small and hardly ever hollow.
void ScreenCover::Fill(const std::vector<Vector3>& corners) {
    const auto [upper, lower] = std::ranges::minmax(corners, {}, &Vector3::y);
    const int first = std::max(ToInt(std::ceil(upper.y)), 0), last = std::min(ToInt(lower.y), height - 1);
    for (int row = first; row <= last; ++row) {
        float from = float(width), to = -1;
        const Vector3* previous = &corners.back();
        for (const Vector3& corner : corners) {
            const Vector3& start = *std::exchange(previous, &corner);
            if ((start.y <= float(row)) == (corner.y <= float(row))) continue;
            const float x = start.x + (corner.x - start.x) * (float(row) - start.y) / (corner.y - start.y);
            from = std::min(from, x), to = std::max(to, x);
        }
        const int begin = std::max(ToInt(from), 0), end = std::min(ToInt(to) + 1, width);
        if (begin < end) std::fill_n(&covered[size_t(row) * width + begin], end - begin, 1);
    }
}

bool ScreenCover::Covers(float x, float y) const {
    const int column = ToInt(std::floor(x)) - left, row = ToInt(std::floor(y)) - top;
    return column >= 0 && column < width && row >= 0 && row < height && covered[size_t(row) * width + column];
}

std::vector<ScreenCover::Piece> ScreenCover::AtRim(const Vector3& from, const Vector3& to, float reach) const {
    constexpr float kStep = 4;
    const Vector3 way = {to.x - from.x, to.y - from.y, 0};
    const float length = Length(way);
    if (length == 0 || length > 10000) return {};
    const Vector3 beside = Vector3{-way.y, way.x, 0} * (reach / length);
    const int steps = std::max(int(length / kStep), 1);
    const auto at = [&](float step) { return from + way * (step / float(steps)); };

    std::vector<Piece> pieces;
    bool continues = false;
    for (int i = 0; i < steps; ++i) {
        const Vector3 middle = at(float(i) + 0.5f), one = middle + beside, other = middle - beside;
        const bool isRim = !Covers(one.x, one.y) || !Covers(other.x, other.y);
        if (isRim && continues) pieces.back().second = at(float(i + 1));
        if (isRim && !continues) pieces.emplace_back(at(float(i)), at(float(i + 1)));
        continues = isRim;
    }
    return pieces;
}
