#include "tavex/app/view/handle_channels.h"

#include "tavex/app/testing/open_program.h"
#include "tavex/app/view/handle_track_tasks.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/scene/globals.h"

namespace {

struct HandleChannels : OpenProgram {
    template <typename Kind>
    Kind* ChannelOf(std::string_view part, ObjectTypeCode kind, int id) {
        for (CChannel* channel : Part(part)->channels)
            if (channel->IsKindOf(kind) && channel->channelId == id) return dynamic_cast<Kind*>(channel);
        return nullptr;
    }
    static Point PixelOf(const Vector3& place, int right = 0) {
        const Vector3 pixel = MatrixTransformPoint(place, gViewMatrix);
        return {int16_t(std::lrint(pixel.y)), int16_t(std::lrint(pixel.x) + right)};
    }
};

TEST_F(HandleChannels, MoveTheZonesThatTheyShowAndUndoPutsThemBack) {
    document->Redraw();
    auto* bend = ChannelOf<TUIJointChannel>("lForeArm", kAnyJointChannel, kJointYId);
    ASSERT_TRUE(bend) << "figures are read with the classes of the interface";
    const std::vector<Vector3> places = bend->HandlePlaces();
    ASSERT_EQ(places.size(), 5u);
    EXPECT_EQ(ZoneHandleAt(*bend, PixelOf(places[0], 3)), 0);
    EXPECT_EQ(ZoneHandleAt(*bend, PixelOf(places[0], 8)), -1);

    // A handle that is taken somewhere stands there afterwards; the others stay.
    const HandleSettings before = bend->GetSettings();
    const Vector3 towards = (places[1] + places[2]) * 0.5f;
    bend->MoveHandle(1, places[1], towards);
    const std::vector<Vector3> moved = bend->HandlePlaces();
    EXPECT_GT(Dot(Normalized(moved[1] - places[0]), Normalized(towards - places[0])), 0.999f);
    EXPECT_LT(Length(moved[3] - places[3]), 1e-4f);
    bend->SetSettings(before);
    EXPECT_LT(Length(bend->HandlePlaces()[1] - places[1]), 1e-4f);
}

TEST_F(HandleChannels, CurvesAreFoundWithAndWithoutPerspective) {
    auto* curve = dynamic_cast<TUICurveProp*>(document->CreateCurveProp());
    for (const int32_t view : {cmdMainCamera, cmdTopCamera}) {
        Do(view);
        EXPECT_LT(curve->CurveDistance({100, 100}), 1e6f) << view;
    }
}

TEST_F(HandleChannels, AreWrittenAsThePlainKinds) {
    actor* curve = document->CreateCurveProp();
    ASSERT_TRUE(dynamic_cast<TUICurveProp*>(curve));
    SceneWriter out;
    curve->Write(out);
    Part("lForeArm")->WriteChannels(out);
    for (const char* text : {"curveProp", "jointY", "angles", "smoothScaleX", "smoothZones"})
        EXPECT_NE(out.Text().find(text), std::string::npos) << text;
}

}  // namespace
