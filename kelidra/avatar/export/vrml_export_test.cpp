#include "kelidra/avatar/export/vrml_export.h"

#include <gmock/gmock.h>

#include "kelidra/avatar/motion/testing/stick_figure.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra {
namespace {

using testing::HasSubstr;
using testing::Not;

TEST(VrmlExport, WritesGesturesUnderTheMembersPublicNamesWithRoutesOutsideTheNodes) {
    const host::TemporaryFolder folder;
    const auto figure = StickFigure();
    PartNameMap names;
    InitPartNameMap(names);
    CAnimPlayback nod;
    nod.Bind(std::make_shared<CAnimation>(CAnimation{.name = "Say \"yes\"", .length = 8, .end = 8}));
    nod.SetSpeed(4);
    // The second is the first again, with the other sign.
    nod.animation->FindOrAddTrack(figure->FindNode("cou")->index).rotations = {{4, TurnOf(VectorX, 90)},
                                                                               {8, TurnOf(VectorX, 450)}};
    nod.animation->FindOrAddTrack(figure->FindNode("hat")->index).rotations = {{0, {}}};
    nod.animation->FindOrAddTrack(1).positions = {{0, {100, 0, 1000}}};

    CVrmlWriter writer;
    writer.SetGestures(std::array{CAnimPlayback(), nod}, &names);
    ASSERT_TRUE(writer.Export(*figure, folder.Windows("Bob.tmw"), "Bob.JPG", {}, 0, 0, nullptr));

    std::string file = folder.Read("bob.tmw");
    for (size_t at; (at = file.find("-0.0000")) != file.npos;) file.erase(at, 1);
    for (const char* expected :
         {"  eventIn SFTime set_gesture1 #DoNothing\r\n", R"(gestureNames ["DoNothing","Say \"yes\""])",
          "nickname \"Bob\"", "url \"bob.jpg\"", "DEF TS2 TimeSensor{cycleInterval 2.0000}",
          "DEF PI2_1 PositionInterpolator {\r\n key[0.000,]\r\n keyValue[\r\n  -0.8005 0.0000 8.0048 ]\r\n}",
          " key[0,0.500,1.000,]", "  -1.0000 0.0000 0.0000  -1.5708,\r\n  -1.0000 0.0000 0.0000  -1.5708 ]",
          "TO Welder.rot_neck\r\n", " function G1(t){if(watched)Gstart(0,t);}",
          "     0.0000 0.0000,1.0000 0.0000,0.0000 1.0000,\r\n"})
        EXPECT_THAT(file, HasSubstr(expected));
    EXPECT_THAT(file, Not(HasSubstr("rot_hat")));
    EXPECT_GT(file.find("ROUTE"), file.find("} #switch"));

    EXPECT_FALSE(CVrmlWriter().Export(*figure, folder.Windows("nowhere\\Bob.tmw"), "", {}, 0, 0, nullptr));
}

}  // namespace
}  // namespace kelidra
