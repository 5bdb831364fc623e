#include "tavex/ui/manager/layout.h"

#include <gtest/gtest.h>

#include "tavex/ui/library/docked_library.h"
#include "tavex/ui/manager/layout_file.h"

TEST(InterfaceLayout, NothingOverlapsOrLeavesTheScreen) {
    for (const auto& [width, height] : {std::pair{800, 568}, {1024, 736}, {1366, 736}, {1600, 868}, {1920, 1048}}) {
        for (const bool isLibraryOpen : {false, true}) {
            const InterfaceLayout layout = LayOutInterface(width, height, isLibraryOpen);
            std::vector places = {layout.camera, layout.light,     layout.slots,  layout.dials,
                                  layout.tools,  layout.selection, layout.styles, layout.animation};
            if (!isLibraryOpen) places.push_back(layout.viewArea);
            for (const TVLRect& place : places) {
                EXPECT_EQ(Intersection(place, {0, 0, width, height}), place) << width;
                EXPECT_EQ(std::ranges::count_if(places, [&](auto& other) { return other.Overlaps(place); }), 1)
                    << width;
            }
        }
    }
    EXPECT_EQ(LayOutInterface(1024, 736, false).viewArea, (TVLRect{174, 66, 873, 624}));
}

TEST(InterfaceLayout, TheLibraryKeepsRoomForItsKinds) {
    const TVLRect area = {0, 0, 147, 800};
    EXPECT_EQ(LayoutDockedPalette(-30000, 30000, area), (TVLRect{0, 12, 147, 786}));
    EXPECT_EQ(LayoutDockedPalette(-200, 100, area), (TVLRect{0, 200, 147, 660})) << "the lower end is pushed down";
    EXPECT_EQ(LayoutDockedPalette(300, 380, area), (TVLRect{0, 326, 147, 786}));
}

TEST(LayoutFile, KeepsWhatWasArrangedAndRefusesWhatIsDamaged) {
    const ShownParts shown = {
        .groupsShown = {{35, false}}, .groupsPaired = true, .overlayShown = false, .animPaletteShown = true};
    const InterfaceSettings settings = {shown, {200, 700}, {300, 40}, -250, INT16_MAX, {30, 90}};
    const std::string bytes = EncodeLayout(settings, 1024, 768);
    ASSERT_TRUE(DecodeLayout(bytes));
    EXPECT_EQ(EncodeLayout(*DecodeLayout(bytes), 1024, 768), bytes);
    for (size_t length = 0; length < bytes.size(); ++length)
        EXPECT_FALSE(DecodeLayout(bytes.substr(0, length))) << length;

    std::string changed = bytes;
    changed[4] = 2;
    EXPECT_FALSE(DecodeLayout(changed)) << "a later version";
    changed = bytes;
    changed.replace(changed.find("LIBR"), 4, "WHAT");
    ASSERT_TRUE(DecodeLayout(changed)) << "an unknown chunk is skipped";
    EXPECT_EQ(DecodeLayout(changed)->overlayPlace, settings.overlayPlace);
}
