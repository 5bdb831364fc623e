#include "kelidra/engine/images/colour_quantizer.h"

namespace kelidra {
namespace {

using ::testing::ElementsAre;

TEST(ColourQuantizer, FewColoursStayExactAndTheKeyPullsAtNone) {
    const uint8_t red[] = {10, 200, 255, 10}, green[] = {20, 0, 0, 20}, blue[] = {30, 250, 255, 30};
    uint8_t indices[4];
    uint32_t palette[3] = {};
    ASSERT_TRUE(QuantizeColors(red, green, blue, 4, indices, palette, 3, true, 0xFF00FF));
    EXPECT_THAT(indices, ElementsAre(0, 1, 3, 0));
    EXPECT_THAT(palette, ElementsAre(0x0A141E, 0xC800FA, 0));
    EXPECT_FALSE(QuantizeColors(red, green, blue, 1, indices, palette, 3, true, 0x0A141E));
}

TEST(ColourQuantizer, ManyColoursEndNearTheirEntries) {
    std::vector<uint8_t> red, green, blue, indices(256 * 256);
    for (int i = 0; i < 256 * 256; ++i) red.push_back(i), green.push_back(i >> 8), blue.push_back(i >> 9);
    uint32_t palette[256];
    ASSERT_TRUE(QuantizeColors(red.data(), green.data(), blue.data(), red.size(), indices.data(), palette, 256));
    for (size_t i = 0; i < red.size(); ++i) {
        ASSERT_NEAR(palette[indices[i]] >> 16, red[i], 8);
        ASSERT_NEAR(palette[indices[i]] >> 8 & 255, green[i], 8);
    }
}

}  // namespace
}  // namespace kelidra
