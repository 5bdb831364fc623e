// Whole scenes go through a file and back.

#include <gtest/gtest.h>

#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

std::string TextOf(CUniverse& scene) {
    SceneWriter out;
    scene.Write(out);
    return out.Text();
}

TEST(SceneFile, FigureGoesRoundWithoutLoss) {
    std::string first;
    {
        SmallFigure small;
        small.Turn("lForeArm", 1, 30);
        first = TextOf(small.scene);
    }
    LoadedScene once(first);
    EXPECT_EQ(once.Complaints(), "");
    EXPECT_EQ(FirstDifference(first, once.Text()), "");
}

}  // namespace
