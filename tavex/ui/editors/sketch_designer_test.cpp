#include "tavex/app/testing/open_program.h"

namespace {

struct SketchDesigner : OpenProgram {};

TEST_F(SketchDesigner, KeepsTheStyleThatAnOpenedSceneBrought) {
    constexpr float kOwnDensity = 0.07f;
    document->illustrationParms.foreground.density = kOwnDensity;
    Do(cmdSketchDesigner);
    EXPECT_EQ(document->illustrationParms.foreground.density, kOwnDensity);
}

}  // namespace
