#include "tavex/render/spans/waiting_polygons.h"

#include "tavex/base/all_processors.h"

// What there is room for. More than that is drawn in parts.
constexpr int kMost = 1 << 16, kMostCorners = 2 * kMost, kMostIndices = 4 * kMost, kMostSettings = 1 << 10;
constexpr int kGroup = 64;
constexpr int kLastCorners = 1 << 13;

void TVLWaitingPolygons::Open(int mostProcessors) {
    constexpr int kWorthWaiting = 5;
    if (mostProcessors < kWorthWaiting) return;
    processors = mostProcessors;
    try {
        settings.reserve(kMostSettings);
        groups.resize(kMost / kGroup);
        rows.resize(kMost);
        polygons.resize(kMost);
        indices.resize(kMostIndices);
        points.resize(kMostCorners);
        colours.resize(kMostCorners);
        texCoords.resize(kMostCorners);
        lastCorners.resize(kLastCorners);
    } catch (const std::bad_alloc&) {
        return;
    }
    isOpen = true;
}

void TVLWaitingPolygons::Close() {
    Fill();
    isOpen = false;
}

bool TVLWaitingPolygons::Take(Kind kind, const SpanSettings& spans, const TextureSettings* texture,
                              const Source& source, const int* vertices, int corners, uint32_t pixel) {
    if (corners > TVLSpanDrawer::kMaxEdges) return false;

    Vector3 least = source.points[vertices[0]], most = least;
    for (int i = 1; i < corners; ++i) {
        const Vector3& point = source.points[vertices[i]];
        least = {std::min(least.x, point.x), std::min(least.y, point.y)};
        most = {std::max(most.x, point.x), std::max(most.y, point.y)};
    }
    // Many polygons of a fine mesh lie between the centres of two rows or columns.
    const auto rowAt = [&](float y) {
        return int(std::lrint(std::min(std::max(float(spans.clipTop), y), float(spans.clipBottom))));
    };
    const auto columnAt = [&](float x) {
        return int(1.5f + std::min(std::max(float(spans.clipLeft - 1), x), float(spans.clipRight + 1)));
    };
    constexpr float kRounding = 1 / 1024.0f;
    const Rows covered = {rowAt(least.y), rowAt(most.y)};
    if (covered.first == covered.end || columnAt(least.x - kRounding) == columnAt(most.x + kRounding)) return true;

    if (count == kMost || indexCount + corners > kMostIndices || cornerCount + corners > kMostCorners ||
        int(settings.size()) == kMostSettings) {
        FillAll();
    }
    if (settingsOf[kind] < 0) {
        settingsOf[kind] = int32_t(settings.size());
        Settings& kept = settings.emplace_back();
        kept.kind = kind;
        static_cast<SpanSettings&>(kept) = spans;
        if (texture) static_cast<TextureSettings&>(kept) = *texture;
    }

    Rows& group = groups[count / kGroup];
    if (count % kGroup == 0) group = covered;
    group = {std::min(group.first, covered.first), std::max(group.end, covered.end)};
    rows[count] = covered;
    polygons[count++] = {settingsOf[kind], indexCount, corners, pixel};
    const int* texIndices = source.texIndices ? source.texIndices : vertices;
    for (int i = 0; i < corners; ++i) indices[indexCount++] = Keep(source, vertices[i], texIndices[i]);
    lastRow = std::max(lastRow, covered.end);
    return true;
}

int32_t TVLWaitingPolygons::Keep(const Source& source, int vertex, int texIndex) {
    const Vector3 &point = source.points[vertex], *colour = source.colours ? &source.colours[vertex] : nullptr;
    const TVLTexCoord* texCoord = source.texCoords ? &source.texCoords[texIndex] : nullptr;
    int32_t& last = lastCorners[vertex % kLastCorners];
    const bool isKept = last < cornerCount && points[last] == point && (!colour || colours[last] == *colour) &&
                        (!texCoord || (texCoords[last].u == texCoord->u && texCoords[last].v == texCoord->v));
    if (isKept) return last;

    points[cornerCount] = point;
    if (colour) colours[cornerCount] = *colour;
    if (texCoord) texCoords[cornerCount] = *texCoord;
    return last = cornerCount++;
}

void TVLWaitingPolygons::FillAll() {
    // A few are drawn sooner than the others wake up.
    constexpr int kWorthHelp = 2000, kBandRows = 32;
    if (count < kWorthHelp) {
        FillBand(0, lastRow);
    } else {
        ForEachAtOnce((lastRow + kBandRows - 1) / kBandRows,
                      [this](int band) { FillBand(band * kBandRows, (band + 1) * kBandRows); }, processors);
        TakeBack();
    }
    count = indexCount = cornerCount = lastRow = 0;
    settings.clear();
    ForgetSettings();
}

// The arrays lie in the caches of those who have read them. To write there one by one takes a processor much longer
// than to get all of them back in one sweep: without it nothing is won.
void TVLWaitingPolygons::TakeBack() {
    std::fill_n(rows.begin(), count, Rows{});
    std::fill_n(polygons.begin(), count, Polygon{});
    std::fill_n(indices.begin(), indexCount, 0);
    std::fill_n(points.begin(), cornerCount, Vector3{});
    std::fill_n(colours.begin(), cornerCount, Vector3{});
    std::fill_n(texCoords.begin(), cornerCount, TVLTexCoord{});
}

void TVLWaitingPolygons::FillBand(int top, int end) const {
    TVLLitTextureSpanDrawer drawer;  // knows how to draw all kinds
    drawer.bandTop = top;
    drawer.bandEnd = end;
    const auto isOutside = [=](const Rows& some) { return some.end <= top || some.first >= end; };
    int32_t current = -1;
    for (int i = 0; i < count; ++i) {
        if (i % kGroup == 0 && isOutside(groups[i / kGroup])) {
            i += kGroup - 1;
            continue;
        }
        if (isOutside(rows[i])) continue;
        const Polygon& polygon = polygons[i];
        const Settings& own = settings[polygon.settings];
        if (polygon.settings != current) {
            current = polygon.settings;
            static_cast<SpanSettings&>(drawer) = own;
            static_cast<TextureSettings&>(drawer) = own;
        }
        const int* corners = &indices[polygon.firstIndex];
        switch (own.kind) {
            case kFlat: drawer.FillFlatPolygon(points.data(), corners, polygon.corners, polygon.pixel); break;
            case kSmooth: drawer.FillPolygon(points.data(), colours.data(), corners, polygon.corners); break;
            case kTextured:
                drawer.FillTexturedFan(points.data(), colours.data(), texCoords.data(), corners, nullptr,
                                       polygon.corners);
                break;
        }
    }
}
