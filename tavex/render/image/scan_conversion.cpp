#include "tavex/render/image/scan_conversion.h"
#include "tavex/base/safe_numbers.h"

PolygonRows::PolygonRows(const ImagePolygons& polygons, int height) : starts(height + 1) {
    const auto eachRow = [&](auto&& visit) {
        for (size_t i = 0; i < polygons.polygons.size(); ++i) {
            const ImagePolygon& polygon = polygons.polygons[i];
            const int first = ToInt(std::clamp(polygon.top, 0.0f, float(height)));
            const int end = ToInt(std::clamp(polygon.bottom + 1, 0.0f, float(height)));
            for (int row = first; row < end; ++row) visit(row, int(i));
        }
    };
    eachRow([&](int row, int) { ++starts[row + 1]; });
    for (int row = 0; row < height; ++row) starts[row + 1] += starts[row];
    indices.resize(starts[height]);
    std::vector<int> filled(starts);
    eachRow([&](int row, int polygon) { indices[filled[row]++] = polygon; });
}

// From a share of a line on the screen to that on the surface.
static float OnSurface(double share, float inverseFrom, float inverseTo) {
    return float(share * inverseTo / (inverseFrom + (inverseTo - inverseFrom) * share));
}

// Always from the upper end, so that two polygons meet in the same place.
static EdgePoint CrossingOf(const ImageCorner& a, const ImageCorner& b, double y) {
    const ImageCorner &from = a.y < b.y ? a : b, &to = a.y < b.y ? b : a;
    const double share = (y - from.y) / (to.y - from.y);
    return {.from = &from,
            .to = &to,
            .share = OnSurface(share, from.w, to.w),
            .x = from.x + (to.x - from.x) * share,
            .z = from.z + (to.z - from.z) * share,
            .inverseW = float(from.w + (to.w - from.w) * share)};
}

void SampleRow::Begin(const ImagePolygons& polygons, std::span<const int> touching, double y) {
    spans.clear();
    active.clear();
    next = 0;
    for (const int index : touching) {
        const ImagePolygon& polygon = polygons.polygons[index];
        const std::span<const ImageCorner> corners = polygon.corners;
        crossings.clear();
        const ImageCorner* previous = &corners.back();
        for (const ImageCorner& corner : corners) {
            if ((previous->y < y) != (corner.y < y)) crossings.push_back(CrossingOf(*previous, corner, y));
            previous = &corner;
        }
        std::sort(crossings.begin(), crossings.end(), [](const EdgePoint& a, const EdgePoint& b) { return a.x < b.x; });
        for (size_t i = 0; i + 1 < crossings.size(); i += 2)
            spans.push_back({&polygon, crossings[i], crossings[i + 1]});
    }
    std::stable_sort(spans.begin(), spans.end(),
                     [](const ImageSpan& a, const ImageSpan& b) { return a.left.x < b.left.x; });
}

double SampleRow::NextSurface(double x, size_t atLeast) const {
    if (active.size() >= atLeast) return x;
    return next < spans.size() ? std::max(spans[next].left.x, x) : std::numeric_limits<double>::infinity();
}

std::span<const Fragment> SampleRow::FragmentsAt(double x) {
    while (next < spans.size() && spans[next].left.x <= x) active.push_back(&spans[next++]);
    std::erase_if(active, [x](const ImageSpan* span) { return span->right.x <= x; });

    fragments.clear();
    for (const ImageSpan* span : active) {
        const double share = (x - span->left.x) / (span->right.x - span->left.x);
        const Fragment fragment{span, OnSurface(share, span->left.inverseW, span->right.inverseW),
                                span->left.z + (span->right.z - span->left.z) * share};
        // Of surfaces at the same place the first one stays in front.
        const auto place = std::find_if(fragments.begin(), fragments.end(),
                                        [&](const Fragment& other) { return other.z < fragment.z; });
        fragments.insert(place, fragment);
    }
    return fragments;
}
