#include "tavex/render/spans/waiting_polygons.h"

#include "tavex/base/all_processors.h"

// What there is room for. More than that is drawn in parts.
constexpr int kMost = 1 << 16, kMostCorners = 3 * kMost, kMostSettings = 1 << 10;
constexpr int kGroup = 64;

void TVLWaitingPolygons::Open(int mostProcessors) {
    constexpr int kWorthWaiting = 3;
    if (mostProcessors < kWorthWaiting) return;
    processors = mostProcessors;
    try {
        settings.reserve(kMostSettings);
        groups.resize(kMost / kGroup);
        rows.resize(kMost);
        polygons.resize(kMost);
        points.resize(kMostCorners);
        colours.resize(kMostCorners);
        texCoords.resize(kMostCorners);
    } catch (const std::bad_alloc&) {
        return;
    }
    isOpen = true;
}

void TVLWaitingPolygons::Close() {
    Fill();
    isOpen = false;
}

bool TVLWaitingPolygons::TakeFlat(const TVLSpanDrawer& drawer, const Vector3* from, const int* indices, int corners,
                                  uint32_t pixel) {
    if (!isOpen || corners > TVLSpanDrawer::kMaxEdges) return false;
    if (Polygon* polygon = Add(kFlat, drawer, nullptr, from, indices, corners)) polygon->pixel = pixel;
    return true;
}

bool TVLWaitingPolygons::TakeSmooth(const TVLTexturedSpanDrawer& drawer, const Vector3* from, const Vector3* shades,
                                    const int* indices, int corners) {
    if (!isOpen || corners > TVLSpanDrawer::kMaxEdges) return false;
    if (const Polygon* polygon = Add(kSmooth, drawer, &drawer, from, indices, corners)) {
        for (int i = 0; i < corners; ++i) colours[polygon->firstCorner + i] = shades[indices[i]];
    }
    return true;
}

bool TVLWaitingPolygons::TakeTextured(const TVLTexturedSpanDrawer& drawer, const Vector3* from, const Vector3* shades,
                                      const TVLTexCoord* places, const int* indices, const int* texIndices,
                                      int corners) {
    if (!isOpen || corners > TVLSpanDrawer::kMaxEdges) return false;
    if (const Polygon* polygon = Add(kTextured, drawer, &drawer, from, indices, corners)) {
        for (int i = 0; i < corners; ++i) {
            colours[polygon->firstCorner + i] = shades[indices[i]];
            texCoords[polygon->firstCorner + i] = places[texIndices ? texIndices[i] : indices[i]];
        }
    }
    return true;
}

TVLWaitingPolygons::Polygon* TVLWaitingPolygons::Add(Kind kind, const SpanSettings& spans,
                                                     const TextureSettings* texture, const Vector3* from,
                                                     const int* indices, int corners) {
    if (count == kMost || cornerCount + corners > kMostCorners || int(settings.size()) == kMostSettings) FillAll();

    Vector3* own = &points[cornerCount];
    float top = from[indices[0]].y, bottom = top;
    for (int i = 0; i < corners; ++i) {
        const Vector3& corner = from[indices[i]];
        own[i] = corner;
        top = std::min(top, corner.y);
        bottom = std::max(bottom, corner.y);
    }
    // Many polygons of a fine mesh lie between two rows.
    const auto rowAt = [&](float y) {
        return int(std::lrint(std::min(std::max(float(spans.clipTop), y), float(spans.clipBottom))));
    };
    const Rows covered = {rowAt(top), rowAt(bottom)};
    if (covered.first == covered.end) return nullptr;

    if (settingsOf[kind] < 0) {
        settingsOf[kind] = int32_t(settings.size());
        Settings& kept = settings.emplace_back();
        kept.kind = kind;
        static_cast<SpanSettings&>(kept) = spans;
        if (texture) static_cast<TextureSettings&>(kept) = *texture;
    }

    lastRow = std::max(lastRow, covered.end);
    pixelCount += int64_t(covered.end - covered.first) * (covered.end - covered.first);
    Rows& group = groups[count / kGroup];
    if (count % kGroup == 0) group = covered;
    group = {std::min(group.first, covered.first), std::max(group.end, covered.end)};
    rows[count] = covered;
    Polygon& polygon = polygons[count++];
    polygon = {settingsOf[kind], cornerCount, corners};
    cornerCount += corners;
    return &polygon;
}

void TVLWaitingPolygons::FillAll() {
    // Little is drawn sooner than the others wake up.
    constexpr int kWorthHelp = 1 << 15, kBandRows = 32;
    if (pixelCount < kWorthHelp) {
        FillBand(0, lastRow);
    } else {
        ForEachAtOnce((lastRow + kBandRows - 1) / kBandRows,
                      [this](int band) { FillBand(band * kBandRows, (band + 1) * kBandRows); }, processors);
    }
    count = cornerCount = lastRow = 0;
    pixelCount = 0;
    settings.clear();
    ForgetSettings();
}

void TVLWaitingPolygons::FillBand(int top, int end) const {
    static constexpr auto kInOrder = [] {
        std::array<int, TVLSpanDrawer::kMaxEdges> indices{};
        for (int i = 0; i < int(indices.size()); ++i) indices[i] = i;
        return indices;
    }();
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
        const Vector3 *corner = &points[polygon.firstCorner], *colour = &colours[polygon.firstCorner];
        switch (own.kind) {
            case kFlat: drawer.FillFlatPolygon(corner, kInOrder.data(), polygon.corners, polygon.pixel); break;
            case kSmooth: drawer.FillPolygon(corner, colour, kInOrder.data(), polygon.corners); break;
            case kTextured:
                drawer.FillTexturedFan(corner, colour, &texCoords[polygon.firstCorner], kInOrder.data(), nullptr,
                                       polygon.corners);
                break;
        }
    }
}
