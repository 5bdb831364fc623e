// Whole scenes go through a file and back.

#include <gtest/gtest.h>

#include "tavex/fileformat/blocks.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

std::string Saved(CUniverse& scene) {
    SceneWriter out;
    scene.Write(out);
    return out.Text();
}

// A scene of its own, as a document has it.
struct Loaded {
    explicit Loaded(const std::string& text, uint32_t mode = 32)
        : scene(nullptr, nullptr), kept(gCurrentScene, &scene) {
        const Restoring flags(gSceneIOFlags, mode);
        SceneReader in(&scene);
        in.OpenText(text, "test");
        status = scene.Read(in);
        notes = in.notes;
    }
    CUniverse scene;
    Restoring<CUniverse*> kept;
    int status = 0;
    std::vector<std::string> notes;
};

TEST(SceneFile, FigureGoesRound) {
    std::string first;
    {
        SmallFigure small;
        small.Turn("lForeArm", 1, 30);
        first = Saved(small.scene);
    }
    const Loaded once(first);
    EXPECT_EQ(once.status, 0);
    for (const std::string& note : once.notes) ADD_FAILURE() << note;
    const std::string second = Saved(const_cast<CUniverse&>(once.scene));
    const Loaded twice(second);
    const std::string third = Saved(const_cast<CUniverse&>(twice.scene));
    EXPECT_TRUE(first == second);
    EXPECT_TRUE(second == third);
}

}  // namespace
