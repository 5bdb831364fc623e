#include "tavex/render/spans/flat_fillers.h"

#include "tavex/render/spans/span_rows.h"

struct FlatShader : PlainShader {
    explicit FlatShader(const TVLSpanDrawer& drawer) : colour(drawer.rOrigin) {}
    uint32_t Colour(uint32_t) const { return colour; }
    UInt4 FourColours() const { return UInt4{} + colour; }
    uint32_t colour;
};

const FillerSet& FlatFillers(int targetDepth) {
    static constexpr FillerSet kNone, k8 = MakeFillers<uint8_t, FlatShader>("Fill8_Solid"),
                                      k16 = MakeFillers<uint16_t, FlatShader>("Fill16_Solid"),
                                      k32 = MakeFillers<uint32_t, FlatShader>("Fill32_Solid");
    return targetDepth == 32 ? k32 : targetDepth == 16 ? k16 : targetDepth == 8 ? k8 : kNone;
}
