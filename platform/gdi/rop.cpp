#include "platform/gdi/rop.h"

namespace host {
namespace {

// O3: at O2 this compiler leaves loops of unknown length as they are, one pixel at a time.
template <bool hasSource, bool hasBrushRow>
__attribute__((optimize("O3"))) void Combine(const RasterOperation operation, uint32_t* destination, int count,
                                             const uint32_t* source, const uint32_t* brush, uint32_t brushColour) {
    for (int i = 0; i < count; ++i) {
        const uint32_t s = hasSource ? source[i] : 0, p = hasBrushRow ? brush[i] : brushColour;
        destination[i] = operation(p, s, destination[i]);
    }
}

}  // namespace

void CombineRow(const RasterOperation& operation, uint32_t* destination, int count, const uint32_t* source,
                const uint32_t* brush, uint32_t brushColour) {
    const auto combine = source ? (brush ? Combine<true, true> : Combine<true, false>)
                                : (brush ? Combine<false, true> : Combine<false, false>);
    combine(operation, destination, count, source, brush, brushColour);
}

}  // namespace host
