#include "tavex/fileformat/internal_names.h"

#include <gtest/gtest.h>

#include "tavex/fileformat/display_names.h"

TEST(InternalNames, AlternativesAreReadAndComeBackAsTheirMainName) {
    struct {
        const char *read, *shown, *written;
    } cases[] = {
        {"rightLeg", "Right Leg", "Right Leg"},
        {":figures:maleCommon.include", ":Runtime:figures:maleCommon.include", ":Runtime:figures:maleCommon.include"},
        {"lCollar", "lCollar", "lCollar"},
        {"lcollar", "lcollar", "lcollar"},
        {"", "", ""},
    };
    for (auto& c : cases) {
        EXPECT_EQ(DisplayPathFromInternal(c.read), c.shown) << c.read;
        EXPECT_EQ(InternalPathFromDisplay(DisplayPathFromInternal(c.read)), c.written) << c.read;
    }
}

TEST(InternalNames, EveryNameOfTheProgramHasAPlaceOfItsOwn) {
    ASSERT_EQ(BuiltinNames().size(), 919u);
    EXPECT_EQ(BuiltinNames()[143].internalName, "head_twisty");
    EXPECT_EQ(BuiltinNames()[364].internalName, ":Runtime:Geometries:childHandsHi:lHandShape_3.obj");
    EXPECT_EQ(BuiltinNames()[675].internalName, ":Runtime:Geometries:maleSkeleton:hands:rHandShape_20.obj");
    for (const BuiltinName& name : BuiltinNames()) {
        EXPECT_EQ(InternalNameFromDisplay(DisplayNameFromInternal(name.internalName)), name.internalName);
        EXPECT_LE(name.internalName.size(), 58u);
    }
}
