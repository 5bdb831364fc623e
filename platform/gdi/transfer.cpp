#include "platform/gdi/transfer.h"

namespace host {
namespace {

// For each pixel of the destination's side its place on the source's side: floor(i * from / to), seen from the edge.
class ScaledSide {
  public:
    // Only what lies between the limits of the destination is worked out.
    ScaledSide(int to, int toLength, int from, int fromLength, int sourceLength, int low, int high) : start(to) {
        const int length = std::abs(toLength), sourceCount = std::abs(fromLength);
        const bool mirrored = (toLength < 0) != (fromLength < 0);
        if (toLength < 0) start = to + toLength + 1;
        const int first = fromLength < 0 ? from + fromLength + 1 : from;
        offset = first - start;
        plain = length == sourceCount && !mirrored;

        // What would come from outside the source is left alone.
        if (plain) {
            end = std::min({start + length, sourceLength - offset, high}), start = std::max({start, -offset, low});
            return;
        }
        const auto place = [=](int i) {
            const int from = int(int64_t(i) * sourceCount / length);
            return first + (mirrored ? sourceCount - 1 - from : from);
        };
        int skip = std::max(low - start, 0), stop = std::min(length, high - start);
        const auto outside = [&](int i) { return place(i) < 0 || place(i) >= sourceLength; };
        while (skip < stop && outside(skip)) ++skip;
        while (stop > skip && outside(stop - 1)) --stop;
        for (int i = skip; i < stop; ++i) places.push_back(place(i));
        end = start + stop, start += skip;
    }

    int operator[](int at) const { return plain ? at + offset : places[size_t(at - start)]; }
    const int* From(int at) const { return &places[size_t(at - start)]; }

    int start, end;
    bool plain;

  private:
    int offset;
    std::vector<int> places;
};

bool SharePixels(const Surface& a, const Surface& b) {
    const auto range = [](const Surface& surface) {
        const uint8_t *first = surface.top, *last = surface.top + (surface.height - 1) * surface.rowBytes;
        return std::pair(std::min(first, last), std::max(first, last) + std::abs(surface.rowBytes));
    };
    const auto [aBegin, aEnd] = range(a);
    const auto [bBegin, bEnd] = range(b);
    return aBegin < bEnd && bBegin < aEnd;
}

}  // namespace

void Transfer::Run() {
    if (!to.width || !to.height || !from.width || !from.height || !source.top) return;
    const Box limits = canvas.area->Bounds();
    const ScaledSide columns(to.x, to.width, from.x, from.width, source.width, limits.x1, limits.x2);
    const ScaledSide rows(to.y, to.height, from.y, from.height, source.height, limits.y1, limits.y2);
    const Box all = {columns.start, rows.start, columns.end, rows.end};
    if (IsEmpty(all)) return;

    const Surface& target = canvas.surface;
    const bool direct = source.depth == 32 && !keyColour && columns.plain;
    const bool plainCopy = !operation.UsesDestination() && !operation.UsesBrush() && operation(0, ~0u, 0) == ~0u &&
                           operation(0, 0, 0) == 0;

    // Copying within one surface: a plain copy under a single clip rectangle only needs the right order of rows,
    // anything else works from a copy of the source.
    std::vector<uint32_t> snapshot;
    bool upwards = false;
    if (SharePixels(source, target)) {
        if (direct && plainCopy && rows.plain && target.depth == 32 && canvas.area->Boxes().size() == 1) {
            const ptrdiff_t down = target.Row<uint8_t>(rows.start) - source.Row<uint8_t>(rows[rows.start]);
            upwards = target.rowBytes > 0 ? down > 0 : down < 0;
        } else {
            snapshot.resize(size_t(source.width) * size_t(source.height));
            for (int y = 0; y < source.height; ++y) {
                ReadPixels(source, 0, y, source.width, &snapshot[size_t(y) * size_t(source.width)]);
            }
            source = MakeSurface(snapshot.data(), source.width, source.height, 32, ptrdiff_t(source.width) * 4, false);
        }
    }

    const bool scalesDirectly = source.depth == 32 && !columns.plain;
    std::vector<uint32_t> sourceRow(direct ? 0 : size_t(all.x2 - all.x1));
    std::vector<uint32_t> wholeRow(columns.plain || scalesDirectly ? 0 : size_t(source.width));
    std::vector<uint32_t> brushRow(operation.UsesBrush() && paint.pattern ? size_t(all.x2 - all.x1) : 0);
    std::vector<uint32_t> targetRow(target.depth == 32 ? 0 : size_t(all.x2 - all.x1));

    const auto fetch = [&](int x, int y, int count) -> const uint32_t* {
        if (direct) return source.Row(y) + columns[x];
        if (columns.plain) {
            ReadPixels(source, columns[x], y, count, sourceRow.data());
        } else {
            const uint32_t* pixels = source.Row(y);
            if (!scalesDirectly) {
                ReadPixels(source, 0, y, source.width, wholeRow.data());
                pixels = wholeRow.data();
            }
            const int* places = columns.From(x);
            for (int i = 0; i < count; ++i) sourceRow[size_t(i)] = pixels[places[i]];
        }
        if (keyColour) {
            for (int i = 0; i < count; ++i) {
                sourceRow[size_t(i)] = (sourceRow[size_t(i)] & 0xFFFFFF) == *keyColour ? 0xFFFFFF : 0;
            }
        }
        return sourceRow.data();
    };

    ForVisible(canvas, all, [&](const Box& piece) {
        const int count = piece.x2 - piece.x1;
        const uint32_t* pixels = nullptr;
        int fetched = INT32_MIN;
        for (int step = 0; step < piece.y2 - piece.y1; ++step) {
            const int y = upwards ? piece.y2 - 1 - step : piece.y1 + step;
            if (direct || rows[y] != fetched) pixels = fetch(piece.x1, fetched = rows[y], count);
            if (plainCopy) {
                WritePixels(target, piece.x1, y, count, pixels);
                continue;
            }
            if (!brushRow.empty()) PatternRow(paint, piece.x1, y, count, brushRow.data());
            uint32_t* row = targetRow.data();
            if (target.depth == 32) {
                row = target.Row(y) + piece.x1;
            } else {
                ReadPixels(target, piece.x1, y, count, row);
            }
            CombineRow(operation, row, count, pixels, brushRow.empty() ? nullptr : brushRow.data(), paint.colour);
            if (target.depth != 32) WritePixels(target, piece.x1, y, count, row);
        }
    });
    Damage(canvas, all);
}

}  // namespace host
