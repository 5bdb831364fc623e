// All that comes with the program loads without a warning and does what its name says. The pictures in build/pictures
// are for people: the figures from all sides, every pose, hand, face, light and camera.
#include <gtest/gtest.h>
#include <png.h>

#include <filesystem>
#include <fstream>
#include <set>

#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolbox.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/testing/picture.h"
#include "tavex/base/dual_strings.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/interchange/image_engine.h"
#include "tavex/interchange/preview_picture.h"
#include "tavex/render/context/render_context.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/dragging/pointer_drag.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/scene_state.h"
#include "tools/mkpreviews/aim_camera.h"

namespace {

namespace fs = std::filesystem;
constexpr uint32_t kPoseMode = 0x425;  // an entry changes what stands in the scene

fs::path ProgramFolder() {
    return fs::read_symlink("/proc/self/exe").parent_path() / "dist";
}

// The finished program folder is the program's own for the time of the test.
class Content : public testing::Test {
  protected:
    void SetUp() override {
        const std::string program = host::ProgramPath();
        const std::string folder = program.substr(0, program.find_last_of('\\') + 1) + "dist\\";
        int16_t workingDirectory = 0;
        place.directory = MSH_DirIDFromPath(folder.c_str(), &place.volume, &workingDirectory);
        ASSERT_NE(place.directory, 0) << "build the target dist_content first";
        kept.emplace(gProgramFolder, place);
        StartImageEngine();
        SetResLoad(true);
        AddFavoriteFolder(folder + "Runtime\\textures");
    }
    void TearDown() override { ShutDownImageEngine(); }
    FolderPlace place;
    std::optional<Restoring<FolderPlace>> kept;
};

struct Shot {
    Shot(int width, int height) : width(width), height(height), pixels(size_t(width * height)) {}

    void Insert(const Shot& part, int x, int y) {
        for (int row = 0; row < part.height; ++row)
            std::copy_n(&part.pixels[size_t(row * part.width)], part.width, &pixels[size_t((y + row) * width + x)]);
    }
    void Save(const std::string& name) const { host::testing::SavePicture(name, pixels.data(), width, height, width); }

    int width, height;
    std::vector<uint32_t> pixels;
};

// A figure in front of the default cameras and lights.
struct Studio : LoadedScene {
    explicit Studio(const std::string& figureName = "Standard Figure", const std::string& folder = "People") {
        ReadFile(":Runtime:scripts:camerasAndLights");
        ReadFile(":Runtime:libraries:figure:" + folder + ":" + figureName + ".cr2");
        scene.SetCurrentFigure(scene.figures.GetFirst());
    }

    void Apply(const std::string& entry) {
        for (actor* part : scene.currentFigure->actors) part->KeyChannelsAtCurrentFrame(false);
        std::string path = ":Runtime:libraries:" + entry;
        std::replace(path.begin(), path.end(), '/', ':');
        ReadFile(path, kPoseMode);
        scene.UpdateAll();
    }

    void Read(const std::string& entry) {
        std::string path = ":Runtime:libraries:" + entry;
        std::replace(path.begin(), path.end(), '/', ':');
        ReadFile(path);
        scene.UpdateAll();
    }

    // Of the named parts, or of the whole figure.
    float LowestPoint(const std::vector<std::string>& names = {}) const {
        BoundingBox box = {{1e9f, 1e9f, 1e9f}, {-1e9f, -1e9f, -1e9f}};
        for (actor* part : scene.currentFigure->actors)
            if (names.empty() || std::ranges::any_of(names, [&](auto& name) { return part->HasBaseName(name); }))
                part->ExtendBounds(&box);
        return box.minimum.y;
    }

    void Aim(float width, float pitch, float yaw, const Vector3& target) {
        AimCamera(*scene.mainCamera, {width, pitch, yaw, target});
    }

    Shot Draw(int width, int height) {
        CGWorldBuffer buffer;
        buffer.Create(width, height, CGWorldBuffer::kWithRenderContext);
        buffer.SetOrigin(0, 0);
        scene.viewRect = {0, 0, height, width};
        buffer.BeginDrawing();
        gCurrentRenderContext->SetClip(nullptr);
        gCurrentRenderContext->SetBackgroundColor({0.55f, 0.57f, 0.60f});
        gCurrentRenderContext->Clear(nullptr);
        gCurrentRenderContext->lights.clear();
        scene.UpdateAndSolve();
        for (light* lamp : scene.lights) lamp->AddToRenderContext();
        gImageMaps.LoadSceneImages(&scene, true, false);
        scene.currentCamera->RenderView();
        Shot picture(width, height);
        const TVLPixelMap& pixels = *buffer.LockPixelMap();
        for (int y = 0; y < height; ++y)
            std::copy_n(reinterpret_cast<const uint32_t*>(pixels.Row(y)), width, &picture.pixels[size_t(y * width)]);
        buffer.EndDrawing();
        return picture;
    }
};

class Sheet {
  public:
    Sheet(int count, int columns, int width, int height)
        : columns(columns),
          width(width),
          height(height),
          whole(columns * width, (count + columns - 1) / columns * height) {}
    void Add(const Shot& picture) {
        whole.Insert(picture, next % columns * width, next / columns * height);
        ++next;
    }
    void Save(const char* name) const { whole.Save(name); }

  private:
    int columns, width, height, next = 0;
    Shot whole;
};

std::vector<std::string> Entries(const std::string& folder) {
    std::set<std::string> names;
    for (const auto& entry : fs::directory_iterator(ProgramFolder() / "Runtime/libraries" / folder))
        if (entry.path().extension() != ".rsr") names.insert(folder + "/" + entry.path().filename().string());
    return {names.begin(), names.end()};
}

// The morphs that a scene keeps move points by their number: they are lost when a mesh has more or fewer.
TEST_F(Content, MeshesOfSavedScenesKeepTheirPoints) {
    const struct {
        const char* file;
        long points;
    } cases[] = {{"people/standard.obj", 25977},   {"people/woman.obj", 26597},  {"standard/standard.obj", 33525},
                 {"standard/woman.obj", 34316},    {"hair/shorthair.obj", 9318}, {"people/shorthair.obj", 10173},
                 {"people/standardHair.obj", 8403}};
    for (const auto& c : cases) {
        std::ifstream file(ProgramFolder() / "Runtime/Geometries" / c.file);
        long points = 0;
        for (std::string line; std::getline(file, line);) points += line.starts_with("v ");
        EXPECT_EQ(points, c.points) << c.file;
    }
}

TEST_F(Content, FiguresStandFromAllSides) {
    const std::vector<std::string> figures = Entries("figure/People");
    Sheet sheet(int(figures.size()) * 4, 4, 300, 420);
    for (const std::string& path : figures) {
        Studio studio(fs::path(path).stem().string());
        EXPECT_EQ(studio.Complaints(), "") << path;
        EXPECT_NEAR(studio.LowestPoint(), 0, 0.002f) << path << ": soles and bare feet stand on the ground";
        studio.Apply("pose/Everyday/Relaxed.tv2");
        EXPECT_EQ(studio.Complaints(), "") << path;
        for (float yaw : {0.0f, 45.0f, 90.0f, 180.0f}) {
            studio.Aim(0.55f, -4, yaw, {0, 0.35f, 0});
            sheet.Add(studio.Draw(300, 420));
        }
    }
    sheet.Save("content_figures");
}

// Every entry of a folder, each applied to a fresh figure.
void ShowEntries(const std::string& folder, const char* name, int width, int height,
                 const std::function<void(Studio&)>& aim) {
    const std::vector<std::string> entries = Entries(folder);
    EXPECT_GE(entries.size(), 8u) << folder;
    Sheet sheet(int(entries.size()), 4, width, height);
    std::set<std::string> scenes;
    for (const std::string& entry : entries) {
        Studio studio;
        studio.Apply(entry);
        EXPECT_EQ(studio.Complaints(), "") << entry;
        EXPECT_TRUE(scenes.insert(studio.Text()).second) << entry << " is like another entry";
        aim(studio);
        sheet.Add(studio.Draw(width, height));
    }
    sheet.Save(name);
}

TEST_F(Content, Poses) {
    ShowEntries("pose/Everyday", "content_poses", 380, 420, [](Studio& studio) {
        EXPECT_NEAR(studio.LowestPoint(), 0, 0.006f) << "the figure stands on the ground";
        studio.Aim(0.78f, -6, 30, {0, 0.36f, 0});
    });
}

TEST_F(Content, WhoWalksTouchesTheGroundWithBothFeet) {
    for (const char* figure : {"Standard Figure", "Casual Man", "Woman"}) {
        Studio studio(figure);
        studio.Apply("pose/Moving/Walking.tv2");
        for (const std::string side : {"l", "r"})
            EXPECT_NEAR(studio.LowestPoint({side + "Foot", side + "Toe"}), 0, 0.008f) << figure << ": " << side;
    }
}

TEST_F(Content, WhoLiesRestsOnTheGroundFromHeadToHeel) {
    Studio studio;
    studio.Apply("pose/Seated and Kneeling/Lying.tv2");
    for (const char* part : {"hair", "lForeArm", "hip", "lFoot"})
        EXPECT_NEAR(studio.LowestPoint({part}), 0, 0.006f) << part;
}

Vector3 EndOf(const actor& part) {
    return MatrixTransformPoint(part.endPoint, part.displayMatrix);
}

Vector3 PlaceOf(const actor& part) {
    return MatrixTransformPoint(part.origin, part.displayMatrix);
}

TEST_F(Content, PartsFollowThePointerAtAnySpeed) {
    const struct {
        const char *part, *joint;  // the joint is where the limb folds
        Vector3 way;
        float yaw;
        float greatestBend;  // in degrees, of any part
    } cases[] = {
        {"lHand", "lForeArm", {-0.2f, -0.21f, 0.05f}, 20, 90},
        {"lHand", "lForeArm", {-0.2f, 0.2f, 0}, 0, 90},
        {"lHand", "lForeArm", {-0.3f, -0.06f, 0}, 0, 140},
        {"lShin", "lShin", {0, 0.14f, 0.14f}, 70, 90},
        {"lShin", "lShin", {0, 0.1f, 0}, 70, 90},
        {"lFoot", "lShin", {0, 0.12f, 0}, 70, 100},
        {"lFoot", "lShin", {0, 0.18f, 0.18f}, 70, 100},
        {"lFoot", "lShin", {0, 0.1f, -0.22f}, 70, 55},
        {"head", "neck", {0, -0.03f, 0.08f}, 70, 15},
        {"head", "neck", {0.2f, -0.1f, 0}, 0, 30},
        {"head", "neck", {-0.007f, 0.007f, 0}, 0, 30},
        {"chest", "chest", {0.07f, -0.02f, 0}, 0, 30},
        {"lIndex3", "lIndex2", {-0.02f, -0.03f, 0}, 0, 70},
    };
    Sheet sheet(2 * int(std::size(cases)), 8, 200, 300);
    for (const auto& c : cases) {
        Vector3 slowly;
        for (const int steps : {60, 6}) {
            SCOPED_TRACE(c.part + std::to_string(c.way.y) + " " + std::to_string(steps));
            Studio studio;
            studio.scene.UpdateAndSolve();
            actor& part = *studio.scene.FindActor(c.part);
            PointerDrag drag;
            drag.Begin(part);
            Matrix4 view;
            MatrixRotation('y', DegreesToRadians(c.yaw), view);
            const Vector3 sight = MatrixTransformDirection({0, 0, 1}, view);
            for (int i = 0; i < steps; ++i) drag.Follow(c.way * (1.0f / float(steps)), sight);

            const Vector3 missed = drag.Place() - EndOf(part);
            EXPECT_LT(Length(missed - sight * Dot(sight, missed)), 0.01f);
            const Vector3 fold = PlaceOf(*studio.scene.FindActor(c.joint));
            if (steps == 60) slowly = fold;
            EXPECT_LT(Length(fold - slowly), 0.02f);

            EXPECT_LT(Length(studio.scene.FindActor("lHand")->rotationAngles), 30) << "the wrist gives a little";
            EXPECT_GE(studio.scene.FindActor("lShin")->rotationAngles.x, 0) << "knees fold to the back";
            for (const actor* each : studio.scene.currentFigure->actors)
                EXPECT_LT(Length(each->rotationAngles), c.greatestBend) << each->internalName;
            studio.Aim(0.6f, -4, c.yaw, {0, 0.38f, 0});
            sheet.Add(studio.Draw(200, 300));
        }
    }
    sheet.Save("content_drags");
}

struct ArmPull {
    const char* part;
    Vector3 place;  // of its end
    float turn;     // of the view, in degrees

    Vector3 Sight() const {
        const float angle = DegreesToRadians(turn);
        return {std::sin(angle), 0, std::cos(angle)};
    }
};

TEST_F(Content, AnArmPassesBeforeTheTrunkAtAnySpeed) {
    const ArmPull cases[] = {
        {"lHand", {-0.06f, 0.54f, 0}, 0},    {"lHand", {-0.07f, 0.38f, 0}, 0}, {"lForeArm", {-0.04f, 0.38f, 0}, 0},
        {"lForeArm", {-0.05f, 0.45f, 0}, 0}, {"lForeArm", {0, 0.5f, 0}, -20},  {"lHand", {0, 0.54f, 0}, -30},
        {"lForeArm", {-0.04f, 0.3f, 0}, 0},  {"lHand", {-0.04f, 0.25f, 0}, 0}, {"lShldr", {0, 0.4f, 0}, 0},
        {"lHand", {0.08f, 0.55f, 0}, -25},   {"lShldr", {0.05f, 0.45f, 0}, 0}, {"lForeArm", {0.05f, 0.35f, 0}, 0},
        {"lHand", {0.05f, 0.3f, 0}, 0}};
    for (const auto& c : cases) {
        const Vector3 sight = c.Sight();
        const auto seen = [&](const Vector3& way) { return way - sight * Dot(sight, way); };
        Vector3 slowly;
        for (const int steps : {50, 5}) {
            SCOPED_TRACE(c.part + std::to_string(c.place.y) + " " + std::to_string(steps));
            Studio studio;
            actor& part = *studio.scene.FindActor(c.part);
            const actor &hand = *studio.scene.FindActor("lHand"), &forearm = *studio.scene.FindActor("lForeArm");
            PointerDrag drag;
            drag.Begin(part);
            const Vector3 way = seen(c.place - drag.Place());
            for (int i = 0; i < steps; ++i) drag.Follow(way * (1.0f / float(steps)), sight);
            EXPECT_LT(std::abs(seen(EndOf(part) - c.place).x), 0.015f);
            EXPECT_GT(EndOf(hand).z, 0.04f);
            EXPECT_GT((PlaceOf(hand) + PlaceOf(forearm)).z / 2, 0.03f);
            if (steps == 50) slowly = EndOf(hand);
            EXPECT_LT(Length(EndOf(hand) - slowly), 0.03f);
        }
    }
}

// From the lap to the floor on either side of a leg, and to the other shin.
TEST_F(Content, AHandFindsItsWayRoundTheLegsOfWhoSits) {
    const struct {
        const char* goal;
        Vector3 aside;
        float missed;  // at most
    } cases[] = {
        {"lHand", {0.06f, -0.13f, 0}, 0.005f}, {"lFoot", {0.1f, 0.03f, 0}, 0.03f}, {"rFoot", {0, 0.1f, 0}, 0.02f}};
    for (const char* name : {"Casual Woman", "Standard Figure"}) {
        for (const auto& c : cases) {
            Vector3 slowly;
            for (const int steps : {150, 4}) {
                SCOPED_TRACE(std::string(name) + " " + c.goal + " " + std::to_string(steps));
                Studio studio(name);
                studio.Apply("pose/Seated and Kneeling/Sitting.tv2");
                const figure& person = *studio.scene.currentFigure;
                actor& hand = *person.PartNamed("lHand");
                const Vector3 sight = {0, 0, 1}, goal = PlaceOf(*person.PartNamed(c.goal)) + c.aside;
                PointerDrag drag;
                drag.Begin(hand);
                const Vector3 way = goal - drag.Place();
                for (int i = 0; i < steps; ++i) drag.Follow(Vector3{way.x, way.y, 0} * (1.0f / float(steps)), sight);
                const Vector3 end = EndOf(hand), missed = goal - end;
                EXPECT_LT(std::hypot(missed.x, missed.y), c.missed);
                if (steps == 150) slowly = end;
                EXPECT_LT(Length(end - slowly), 0.01f);
                EXPECT_GT(EndOf(*person.PartNamed("head")).x * way.x, 0) << "nobody leans away from the pointer";
                for (const char* side : {"l", "r"}) {
                    const Vector3 knee = PlaceOf(*person.PartNamed(side + std::string("Shin")));
                    const Vector3 shin = Normalized(PlaceOf(*person.PartNamed(side + std::string("Foot"))) - knee);
                    if (end.y < knee.y) {
                        EXPECT_GT(Length(Cross(end - knee, shin)), 0.025f) << side;
                    }
                }
            }
        }
    }
}

TEST_F(Content, AnArmSeenFromAboveFoldsAtItsHeight) {
    for (const Vector3& place : {Vector3{0.2f, 0, 0.15f}, Vector3{0, 0, 0.12f}}) {
        for (const int steps : {50, 2}) {
            SCOPED_TRACE(std::to_string(place.x) + " " + std::to_string(steps));
            Studio studio;
            actor& hand = *studio.scene.FindActor("lHand");
            PointerDrag drag;
            drag.Begin(hand);
            const Vector3 goal = {place.x, drag.Place().y, place.z}, way = goal - drag.Place();
            for (int i = 0; i < steps; ++i) drag.Follow(way * (1.0f / float(steps)), {0, 1, 0});
            EXPECT_LT(Length(EndOf(hand) - goal), 0.03f);
        }
    }
}

TEST_F(Content, ALockedPartLeavesTheWorkToTheOthers) {
    Studio studio;
    actor& hand = *studio.scene.FindActor("lHand");
    actor& shoulder = *studio.scene.FindActor("lShldr");
    shoulder.flags |= kActorLocked;
    PointerDrag drag;
    drag.Begin(hand);
    for (int i = 0; i < 20; ++i) drag.Follow({-0.005f, -0.004f, 0}, {0, 0, 1});
    EXPECT_EQ(shoulder.rotationAngles, Vector3{});
    const Vector3 missed = drag.Place() - EndOf(hand);
    EXPECT_LT(std::hypot(missed.x, missed.y), 0.01f);
}

// Also beyond its reach, where many poses come about as near.
TEST_F(Content, AnArmThatIsPulledTooFarEndsTheSameAtAnySpeed) {
    const ArmPull cases[] = {
        {"lForeArm", {0.15f, 0.15f, 0}, 0}, {"lForeArm", {-0.15f, 0.45f, 0}, 0}, {"lForeArm", {0.35f, 0.15f, 0}, 0},
        {"lForeArm", {0.45f, 0.75f, 0}, 0}, {"lForeArm", {0, 0.15f, 0.05f}, 90}, {"lShldr", {0.25f, 0.35f, 0}, 0},
        {"lShldr", {-0.15f, 0.35f, 0}, 0},  {"lHand", {0.45f, 0.45f, 0}, 0},     {"lForeArm", {0.35f, 0.1f, 0}, 0},
        {"lHand", {0.25f, 0.1f, 0}, 0},     {"lShldr", {0.05f, 0.1f, 0}, 0},     {"lHand", {-0.25f, 0.15f, 0}, 0}};
    Sheet sheet(2 * int(std::size(cases)), 8, 200, 300);
    for (const auto& c : cases) {
        const Vector3 sight = c.Sight();
        Vector3 slowly[2];
        for (const int steps : {40, 1}) {
            SCOPED_TRACE(c.part + std::to_string(c.place.x) + " " + std::to_string(steps));
            Studio studio;
            actor& part = *studio.scene.FindActor(c.part);
            PointerDrag drag;
            drag.Begin(part);
            const Vector3 whole = c.place - drag.Place(), way = whole - sight * Dot(sight, whole);
            for (int i = 0; i < steps; ++i) drag.Follow(way * (1.0f / float(steps)), sight);
            const Vector3 ends[] = {PlaceOf(*studio.scene.FindActor("lForeArm")),
                                    EndOf(*studio.scene.FindActor("lHand"))};
            for (int i = 0; i < 2; ++i) {
                if (steps == 40) slowly[i] = ends[i];
                EXPECT_LT(Length(ends[i] - slowly[i]), 0.004f);
            }
            if (c.turn == 0) {
                EXPECT_GE(studio.scene.FindActor("abdomen")->rotationAngles.x, -0.1f) << "people bend forwards";
            }
            studio.Aim(0.6f, -4, c.turn, {0, 0.38f, 0});
            sheet.Add(studio.Draw(200, 300));
        }
    }
    sheet.Save("content_reaching");
}

// Also from where another pose would bring the end to the same place.
TEST_F(Content, APoseComesBackWithThePointer) {
    const struct {
        const char *figure, *pose, *part;
        Vector3 way;
    } cases[] = {{"Standard Figure", "Hands on Hips", "lHand", {0.1f, -0.1f, 0}},
                 {"Standard Figure", "Relaxed", "lHand", {-0.42f, 0.05f, 0}},
                 {"Casual Woman", "Relaxed", "lHand", {0.06f, -0.21f, 0}},
                 {"Casual Woman", "Relaxed", "lForeArm", {0.1f, -0.3f, 0}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.figure) + " " + c.part);
        Studio studio(c.figure);
        studio.Apply(std::string("pose/Everyday/") + c.pose + ".tv2");
        actor& part = *studio.scene.FindActor(c.part);
        std::vector<Vector3> before, now;
        const auto look = [&](std::vector<Vector3>& places) {
            for (const char* name : {"head", "lForeArm", "lHand", "rHand"})
                places.push_back(EndOf(*studio.scene.FindActor(name)));
        };
        look(before);
        PointerDrag drag;
        drag.Begin(part);
        constexpr int kSteps = 25;
        for (int i = 0; i < kSteps; ++i) drag.Follow(c.way * (1.0f / kSteps), {0, 0, 1});
        EXPECT_GT(Length(EndOf(part) - drag.Place() + c.way), 0.1f);
        const Vector3 aside = {0.01f, 0, 0};  // nobody finds the same way again
        drag.Follow(aside, {0, 0, 1});
        for (int i = 0; i < kSteps; ++i) drag.Follow(c.way * (-1.0f / kSteps), {0, 0, 1});
        drag.Follow(aside * -1, {0, 0, 1});
        look(now);
        for (size_t i = 0; i < now.size(); ++i) EXPECT_LT(Length(now[i] - before[i]), 0.002f) << i;
    }
}

// Who lets go on the way finds it, too, when he takes the part again.
TEST_F(Content, AnotherDragTakesThePoseBack) {
    const struct {
        const char* part;
        bool byChain;
        Vector3 way;
    } cases[] = {{"rFoot", true, {0, 0.25f, 0}},
                 {"rFoot", true, {0.05f, 0.6f, 0}},  // farther than it reaches
                 {"rFoot", false, {0, 0.35f, 0}},
                 {"lHand", false, {-0.1f, 0.3f, 0}},
                 {"lHand", true, {-0.3f, 0.1f, 0}}};
    const Vector3 sight = Normalized({0, 0.1f, 1});
    for (const auto& c : cases) {
        SCOPED_TRACE(c.part + std::to_string(c.way.y));
        Studio studio;
        studio.Apply("pose/Everyday/Relaxed.tv2");
        figure& person = *studio.scene.currentFigure;
        if (c.byChain)
            for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
        studio.scene.UpdateAndSolve();
        PointerDrag drag;
        const auto follow = [&](const char* name, const Vector3& to, float share = 1) {
            drag.Begin(*person.PartNamed(name), sight);
            Vector3 way = (to - drag.Place()) * share;
            way -= sight * Dot(sight, way);
            for (int i = 0; i < 40; ++i) {
                drag.Follow(way * 0.025f, sight);
                studio.scene.UpdateAndSolve();
            }
        };
        std::vector<Vector3> before;
        for (const actor* part : person.actors) before.push_back(PlaceOf(*part));
        actor &held = *person.PartNamed(c.part), &toe = *person.PartNamed("lToe");
        drag.Begin(held);
        const Vector3 start = drag.Place();
        follow(c.part, start + c.way);
        follow("lToe", EndOf(toe) + Vector3{0, 0.005f, 0});
        follow("lToe", EndOf(toe) - Vector3{0, 0.005f, 0});
        SceneState state(studio.scene);
        follow(c.part, start);
        state.WhatHasChanged()->Exchange();  // undone
        studio.scene.UpdateAll();
        studio.scene.UpdateAndSolve();
        follow(c.part, start, 0.5f);
        follow(c.part, start);
        auto place = before.begin();
        for (const actor* part : person.actors)
            EXPECT_LT(Length(PlaceOf(*part) - *place++), 0.003f) << part->internalName;
    }
}

// The way back of a raised foot is another one when the hip has moved meanwhile.
TEST_F(Content, AFootComesDownBelowALowerOrHigherHip) {
    for (const float height : {-0.04f, 0.03f}) {
        SCOPED_TRACE(height);
        Studio studio;
        figure& person = *studio.scene.currentFigure;
        person.SwitchLegChainsOn();
        studio.scene.UpdateAndSolve();
        actor& foot = *person.PartNamed("lFoot");
        const Vector3 sight = {0, 0, 1}, up = {0.05f, 0.2f, 0};
        PointerDrag drag;
        const auto follow = [&](const Vector3& way) {
            drag.Begin(foot, sight);
            for (int i = 0; i < 20; ++i) {
                drag.Follow(way * 0.05f, sight);
                studio.scene.UpdateAndSolve();
            }
        };
        const Vector3 start = EndOf(foot);
        follow(up);
        person.PartNamed("hip")->FindChannelById(kTranslateYId)->SetValue(height);
        studio.scene.UpdateAndSolve();
        follow(up * -1);
        const Vector3 missed = EndOf(foot) - start;
        EXPECT_LT(std::hypot(missed.x, missed.y), 0.005f + std::max(height, 0.0f)) << "as near as the leg reaches";
    }
}

TEST_F(Content, ATrunkSeenFromTheSideBendsAsItIsSeen) {
    for (const char* name : {"chest", "head"}) {
        for (const Vector3& way : {Vector3{0, -0.1f, 0.1f}, Vector3{0, -0.05f, -0.1f}, Vector3{0, 0, 0.2f}}) {
            SCOPED_TRACE(name + std::to_string(way.z));
            Studio studio;
            studio.Apply("pose/Everyday/Weight on One Leg.tv2");
            actor& part = *studio.scene.FindActor(name);
            const actor &chest = *studio.scene.FindActor("chest"), &abdomen = *studio.scene.FindActor("abdomen");
            const float before = abdomen.rotationAngles.z + chest.rotationAngles.z;
            PointerDrag drag;
            drag.Begin(part);
            for (int i = 0; i < 10; ++i) drag.Follow(way * 0.1f, {1, 0, 0});
            EXPECT_NEAR(abdomen.rotationAngles.z + chest.rotationAngles.z, before, 0.1f);
            EXPECT_GT((abdomen.rotationAngles.x + chest.rotationAngles.x) * way.z, 0);
            for (const actor* each : {&abdomen, &chest}) EXPECT_LT(std::abs(each->rotationAngles.x), 36);
        }
    }
}

TEST_F(Content, WhoIsPulledTooFarDownBows) {
    for (const char* name : {"chest", "head"}) {
        for (const float aside : {0.0f, 0.01f, -0.03f}) {
            for (const int steps : {30, 1}) {
                SCOPED_TRACE(name + std::to_string(aside) + " " + std::to_string(steps));
                Studio studio;
                actor& part = *studio.scene.FindActor(name);
                const actor &chest = *studio.scene.FindActor("chest"), &abdomen = *studio.scene.FindActor("abdomen");
                PointerDrag drag;
                drag.Begin(part);
                const Vector3 way = Vector3{aside, -0.3f, 0} * (1.0f / float(steps));
                for (int i = 0; i < steps; ++i) drag.Follow(way, {0, 0, 1});
                const Vector3 lean = abdomen.rotationAngles + chest.rotationAngles;
                EXPECT_GT(lean.x, 50);
                EXPECT_LT(std::hypot(lean.y, lean.z), 10) << "and doesn't tip over";
            }
        }
    }
    Studio studio;
    actor& head = *studio.scene.FindActor("head");
    PointerDrag drag;
    drag.Begin(head);
    for (int i = 0; i < 10; ++i) drag.Follow({0, -0.03f, 0.015f}, {1, 0, 0});
    EXPECT_LT(std::abs(EndOf(head).x), 0.03f) << "seen from the side, too";
    for (int i = 0; i < 10; ++i) drag.Follow({0, 0, -0.007f}, {1, 0, 0});
    for (const char* name : {"neck", "head"})
        EXPECT_LT(studio.scene.FindActor(name)->rotationAngles.x, 36) << "and no neck breaks";
}

TEST_F(Content, AToeBendsOrTakesItsLegAlong) {
    for (const bool byChain : {false, true}) {
        Vector3 knee;
        for (const char* name : {"lFoot", "lToe"}) {
            SCOPED_TRACE(name + std::to_string(byChain));
            Studio studio;
            figure& person = *studio.scene.currentFigure;
            if (byChain)
                for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
            studio.scene.UpdateAndSolve();
            actor& part = *person.PartNamed(name);
            PointerDrag drag;
            drag.Begin(part);
            for (int i = 0; i < 5; ++i) drag.Follow({0, 0.002f, 0}, {0, 0, 1});
            if (&part == person.PartNamed("lToe")) {
                EXPECT_LT(part.rotationAngles.x, -10);
                EXPECT_LT(Length(person.PartNamed("lThigh")->rotationAngles), 0.1f);
            }
            for (int i = 0; i < 45; ++i) drag.Follow({0, 0.002f, 0}, {0, 0, 1});
            studio.scene.UpdateAndSolve();
            EXPECT_LT(std::abs(person.PartNamed("lToe")->rotationAngles.x), 0.1f);
            if (knee == Vector3{}) knee = PlaceOf(*person.PartNamed("lShin"));
            EXPECT_GT(knee.z, 0.08f);
            EXPECT_LT(Length(PlaceOf(*person.PartNamed("lShin")) - knee), 0.01f);
        }
    }
}

TEST_F(Content, AFootStaysLevelAsFarAsItsAnkleBends) {
    for (const float posed : {0.0f, -70.0f}) {
        SCOPED_TRACE(posed);
        Studio studio;
        figure& person = *studio.scene.currentFigure;
        person.SwitchLegChainsOn();
        actor& foot = *person.PartNamed("lFoot");
        foot.FindChannelById(kRotateXId)->SetValue(posed);
        studio.scene.UpdateAndSolve();
        const auto toesOf = [](const actor& part) { return MatrixTransformDirection({0, 0, 1}, part.worldMatrix); };
        const actor& shin = *person.PartNamed("lShin");
        const auto bend = [&] { return RadiansToDegrees(std::acos(Dot(toesOf(foot), toesOf(shin)))); };
        const Vector3 start = PlaceOf(foot), knee = PlaceOf(shin), toes = toesOf(foot), dials = foot.rotationAngles;
        PointerDrag drag;
        drag.Begin(foot);
        const auto follow = [&](const Vector3& way) {
            for (int i = 0; i < 20; ++i) {
                drag.Follow(way * 0.05f, {1, 0, 0});
                studio.scene.UpdateAndSolve();
            }
        };
        const Vector3 step = {0, 0.03f, -0.03f}, high = {0, 0.3f, -0.1f};
        follow(step);
        EXPECT_LT(Length(EndOf(foot) - drag.Place()), 0.01f);
        if (posed == 0) {
            EXPECT_LT(Length(toesOf(foot) - toes), 0.001f);
        } else {
            EXPECT_NEAR(bend(), -posed, 1) << "who is beyond the limit stays there";
        }
        follow(high);
        EXPECT_LT(bend(), std::max(45.0f, -posed) + 1);
        EXPECT_NEAR(PlaceOf(shin).x, knee.x, 0.02f) << "the leg does not swing out, where nobody sees it";
        follow(high * -1);
        follow(step * -1);
        EXPECT_LT(Length(foot.rotationAngles - dials), 0.001f);
        EXPECT_LT(Length(PlaceOf(foot) - start), 0.001f);

        if (posed != 0) continue;
        const Vector3 back = {0, 0.15f, -0.2f};
        follow(back);
        drag.Begin(foot);
        follow(back * -1);
        EXPECT_LT(Length(toesOf(foot) - toes), 0.05f) << "also in another drag";
    }
}

TEST_F(Content, ALimbThatAChainHoldsPassesBeforeTheTrunk) {
    const struct {
        const char *goal, *middle;
        Vector3 place;
        float depth;  // at least
    } cases[] = {{"rFoot", "rShin", {-0.03f, 0.2f, 0}, -0.01f},    {"rFoot", "rShin", {-0.05f, 0.4f, 0}, 0.1f},
                 {"rFoot", "rShin", {-0.03f, 0.48f, 0}, 0.2f},     {"rFoot", "rShin", {0.05f, 0.4f, 0}, 0.1f},
                 {"lHand", "lForeArm", {-0.02f, 0.42f, 0}, 0.04f}, {"lHand", "lForeArm", {0, 0.5f, 0}, 0.04f},
                 {"lHand", "lForeArm", {0.02f, 0.66f, 0}, 0.05f}};
    Sheet sheet(2 * int(std::size(cases)), 7, 200, 300);
    for (const int steps : {40, 3}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.goal + std::to_string(c.place.y) + " " + std::to_string(steps));
            Studio studio;
            figure& person = *studio.scene.currentFigure;
            for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
            studio.scene.UpdateAndSolve();
            actor& goal = *person.PartNamed(c.goal);
            const actor& middle = *person.PartNamed(c.middle);
            const Vector3 start = PlaceOf(goal), way = {c.place.x - start.x, c.place.y - start.y, 0};
            const Vector3 sight = Normalized({0, 0.1f, 1});  // from a little above
            PointerDrag drag;
            drag.Begin(goal);
            const auto follow = [&](float share) {
                for (int i = 0; i < steps; ++i) {
                    drag.Follow((way - sight * Dot(sight, way)) * (share / float(steps)), sight);
                    studio.scene.UpdateAndSolve();
                }
            };
            follow(1);
            const Vector3 missed = drag.Place() - EndOf(goal);
            EXPECT_LT(Length(missed - sight * Dot(sight, missed)), 0.025f);
            EXPECT_GT(PlaceOf(goal).z, c.depth);
            EXPECT_GT(PlaceOf(middle).z, -0.02f) << "nor does the knee or elbow go behind the back";
            EXPECT_LT(Length(MatrixTransformPoint(goal.origin, middle.displayMatrix) - PlaceOf(goal)), 0.004f);
            studio.Aim(0.6f, -4, 40, {0, 0.38f, 0});
            sheet.Add(studio.Draw(200, 300));
            follow(-1);
            EXPECT_LT(Length(PlaceOf(goal) - start), 0.005f) << "it comes back where the pointer does";
        }
    }
    sheet.Save("content_chains");
}

// A hand goes down, over to the other hip and up that side; a foot goes up past the hip.
TEST_F(Content, NoPartLeapsWhileThePointerGoesOn) {
    const struct {
        const char *held, *joint;  // the joint folds
        std::vector<Vector3> way;
        float most;  // motion of any part, of the pointer's
    } cases[] = {{"lHand", "lForeArm", {{-0.16f, -0.28f, 0}, {-0.34f, -0.03f, 0}, {-0.03f, 0.24f, 0}}, 4},
                 {"rFoot", "rShin", {{0, 0.44f, 0}, {0, -0.44f, 0}}, 7},
                 {"rFoot", "rShin", {{0.05f, 0.44f, 0}, {-0.05f, -0.44f, 0}}, 7}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.held + std::to_string(c.way[0].x));
        Studio studio;
        figure& person = *studio.scene.currentFigure;
        person.SwitchLegChainsOn();
        studio.scene.UpdateAndSolve();
        actor& held = *person.PartNamed(c.held);
        const actor* parts[] = {&held, person.PartNamed(c.joint), person.PartNamed("head")};
        const Vector3 sight = Normalized({0, 0.1f, 1});
        PointerDrag drag;
        drag.Begin(held);
        for (const Vector3& way : c.way) {
            const int steps = int(Length(way) / 0.004f);
            const Vector3 step = (way - sight * Dot(sight, way)) * (1.0f / float(steps));
            for (int i = 0; i < steps; ++i) {
                Vector3 before[std::size(parts)];
                std::ranges::transform(parts, before, [](const actor* part) { return PlaceOf(*part); });
                drag.Follow(step, sight);
                studio.scene.UpdateAndSolve();
                for (size_t k = 0; k < std::size(parts); ++k)
                    EXPECT_LT(Length(PlaceOf(*parts[k]) - before[k]), c.most * Length(step))
                        << parts[k]->internalName << " " << way.y << " " << i;
            }
        }
    }
}

TEST_F(Content, AFingerBendsOrTakesItsArmAlong) {
    Studio studio;
    actor& finger = *studio.scene.FindActor("lIndex2");
    const actor& arm = *studio.scene.FindActor("lShldr");
    const Vector3 start = EndOf(finger);
    PointerDrag drag;
    drag.Begin(finger);
    for (int i = 0; i < 5; ++i) drag.Follow({0, -0.002f, 0});
    EXPECT_GT(Length(finger.rotationAngles), 2);
    EXPECT_EQ(arm.rotationAngles, Vector3{});
    for (int i = 0; i < 50; ++i) drag.Follow({0, -0.002f, 0});
    EXPECT_EQ(finger.rotationAngles, Vector3{});
    EXPECT_LT(arm.rotationAngles.z, -10);
    EXPECT_LT(Length(EndOf(finger) - start - Vector3{0, -0.11f, 0}), 0.001f);

    // A chain may lead back from the hand to the finger.
    figure& person = *studio.scene.currentFigure;
    inkyChain* chain = person.ChainAt(person.NewInkyChain());
    for (const char* part : {"lHand", "lIndex1", "lIndex2"}) person.AddToChain(chain, person.PartNamed(part), true);
    chain->SetOn(true);
    drag.Begin(*person.PartNamed("lIndex1"));
    for (int i = 0; i < 50; ++i) drag.Follow({0, 0.002f, 0});
}

// Also where the limb comes nearer to the eye.
TEST_F(Content, WhatIsHeldStaysBelowThePointer) {
    const Vector3 eye = {0, 0.6f, 1.5f}, sight = {0, 0, 1};
    for (const char* name : {"lHand", "lIndex2", "lForeArm", "lFoot", "lToe"}) {
        Studio studio;
        actor& held = *studio.scene.FindActor(name);
        const auto seen = [&] {
            const Vector3 place = (held.HasBaseName("lFoot") ? PlaceOf(held) : EndOf(held)) - eye;
            return place * (1 / place.z);
        };
        const Vector3 start = EndOf(held), before = seen();
        const bool isOfLeg = start.y < 0.2f;
        const Vector3 way = isOfLeg ? Vector3{0.05f, 0.2f, 0} : Vector3{-0.2f, -0.05f, 0};
        PointerDrag drag;
        drag.Begin(held, sight, eye);
        for (int i = 0; i < 20; ++i) drag.Follow(way * 0.05f, sight, eye);
        const Vector3 missed = seen() - before - way * (1 / (start.z - eye.z));
        EXPECT_LT(Length(missed), 0.005f) << name;
    }
}

// Sideways they can't follow at all.
TEST_F(Content, AToeOrFingerTakesItsLimbAlongWithoutALeap) {
    const struct {
        const char *part, *limbEnd;
        Vector3 way;
    } cases[] = {{"lToe", "lFoot", {0.07f, 0.02f, 0}},
                 {"lToe", "lFoot", {0, 0.09f, 0}},
                 {"lIndex3", "lHand", {0.02f, 0.09f, 0}}};
    for (const bool byChain : {false, true}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.part + std::to_string(byChain) + " " + std::to_string(c.way.x));
            Studio studio;
            figure& person = *studio.scene.currentFigure;
            if (byChain)
                for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
            studio.scene.UpdateAndSolve();
            actor &held = *person.PartNamed(c.part), &limbEnd = *person.PartNamed(c.limbEnd);
            const Vector3 start = PlaceOf(limbEnd), end = EndOf(held), sight = {0, 0, 1};
            PointerDrag drag;
            drag.Begin(held);
            constexpr int kSteps = 60;
            for (int i = 0; i < 2 * kSteps; ++i) {
                const Vector3 step = c.way * ((i < kSteps ? 1.0f : -1.0f) / kSteps), before = PlaceOf(limbEnd);
                if (i == kSteps * 3 / 2) drag.Begin(held);
                drag.Follow(step, sight);
                studio.scene.UpdateAndSolve();
                EXPECT_LT(Length(PlaceOf(limbEnd) - before), 5 * Length(step)) << i;
                if (i != kSteps - 1) continue;
                const Vector3 missed = EndOf(held) - end - c.way;
                // A hand that leads its arm keeps its direction and reaches less far.
                EXPECT_LT(std::hypot(missed.x, missed.y), byChain ? 0.04f : 0.002f);
            }
            EXPECT_LT(Length(PlaceOf(limbEnd) - start), 0.001f);
            EXPECT_LT(Length(EndOf(held) - end), 0.001f);
        }
    }
}

TEST_F(Content, KneesAndElbowsFoldTheRightWay) {
    const struct {
        const char *moved, *hinge;
        Vector3 way;
        Vector3 side;  // of the limb's line, on which the hinge lies
    } cases[] = {
        {"hip", "lShin", {0, -0.015f, 0}, {0, 0, 1}},
        {"hip", "lShin", {0, -0.1f, -0.04f}, {0, 0, 1}},
        {"hip", "lShin", {0, -0.26f, -0.06f}, {0, 0, 1}},
        {"hip", "lShin", {0.08f, -0.05f, 0}, {0, 0, 1}},
        {"lFoot", "lShin", {0, 0.18f, 0.2f}, {0, 1, 0}},
        {"lFoot", "lShin", {0, 0.15f, -0.15f}, {0, 0, 1}},
        {"lHand", "lForeArm", {-0.06f, 0, 0}, {0, 0, -1}},
        {"lHand", "lForeArm", {-0.17f, -0.17f, 0.03f}, {0, 0, -1}},
        {"lHand", "lForeArm", {-0.24f, -0.05f, 0.13f}, {1, 0, 0}},
        {"lHand", "lForeArm", {-0.15f, 0.15f, 0.02f}, {0, 0, -1}},
    };
    Sheet sheet(int(std::size(cases)), 10, 200, 300);
    for (const auto& c : cases) {
        Studio studio;
        figure& person = *studio.scene.currentFigure;
        for (const auto& chain : person.chains) person.BakeChainFromOff(chain.get(), false);
        for (int axis = 0; axis < 3; ++axis)
            person.PartNamed(c.moved)->FindChannelById(kTranslateXId + axis)->SetValue(c.way[axis]);
        studio.scene.UpdateAndSolve();

        const inkyChain& chain = *person.PartNamed(c.hinge)->linkOfChain;
        EXPECT_FALSE(chain.outOfReach) << c.moved << " " << c.way.y;
        const Vector3 middle = (chain.links[0].startWorld + chain.links[1].endWorld) * 0.5f;
        EXPECT_GT(Dot(Normalized(chain.links[1].startWorld - middle), c.side), 0.5f) << c.moved << " " << c.way.y;
        studio.Aim(0.6f, -8, 50, {0, 0.38f, 0});
        sheet.Add(studio.Draw(200, 300));
    }
    sheet.Save("content_reaches");
}

TEST_F(Content, Hands) {
    ShowEntries("hand/Basic Hands", "content_hands", 320, 260, [](Studio& studio) {
        studio.Aim(0.16f, -40, -25, {-0.31f, 0.555f, 0.005f});
    });
}
TEST_F(Content, Faces) {
    ShowEntries("face/Expressions", "content_faces", 300, 340, [](Studio& studio) {
        studio.Aim(0.13f, 0, 20, {0, 0.645f, 0.01f});
    });
}
TEST_F(Content, EyesTurnAndLeaveTheHeadAlone) {
    Studio studio;
    studio.Aim(0.1f, 0, 0, {0, 0.649f, 0});
    const Shot before = studio.Draw(200, 200);
    for (const char* name : {"lEye", "rEye"}) studio.scene.currentFigure->PartNamed(name)->SetForGood(kRotateYId, 25);
    studio.scene.UpdateAll();
    const Shot after = studio.Draw(200, 200);
    std::set<size_t> rows;
    for (size_t i = 0; i < before.pixels.size(); ++i)
        if (before.pixels[i] != after.pixels[i]) rows.insert(i / 200);
    ASSERT_GT(rows.size(), 3u);
    EXPECT_LT(*rows.rbegin() - *rows.begin(), 14u);
}

// The material gets a colour that nothing else has.
void MakeGlow(figure& wearer, const char* name) {
    MaterialRecord *material = nullptr, *preset = nullptr;
    ASSERT_TRUE(wearer.FindMaterial(name, &material, &preset));
    for (MaterialRecord* record : {material, preset}) {
        std::ranges::fill(record->KdColor, 0);
        std::ranges::copy(std::array{1.0f, 0.0f, 1.0f, 1.0f}, record->KaColor);
    }
}
int64_t CountGlowing(const Shot& picture) {
    return std::ranges::count_if(picture.pixels, [](uint32_t pixel) { return (pixel & 0xC0C0C0) == 0xC000C0; });
}

TEST_F(Content, ClothesCoverTheBodyInAllPoses) {
    std::vector<std::string> poses;
    for (const char* folder : {"pose/Everyday", "pose/Moving", "pose/Seated and Kneeling"})
        for (const std::string& entry : Entries(folder)) poses.push_back(entry);
    constexpr int kGrown = 1149, kChild = 1153;
    const struct {
        const char *name, *below, *above;
        int height = kGrown;
        float thighs = 1;  // their scale
    } cases[] = {{"Standard Figure", "Man's Trousers", "Man's Shirt"},
                 {"Woman", "Woman's Trousers", "Woman's Shirt"},
                 {"Woman", "Woman's Skirt", "Woman's Jacket"},
                 {"Woman", "Woman's Skirt", "Woman's Jacket", kChild},
                 {"Woman", "Woman's Skirt", "Woman's Jacket", kGrown, 1.2f}};
    constexpr float kYaws[] = {0, 30, 210, 270};
    Sheet sheet(int(poses.size() * std::size(cases) * std::size(kYaws)), int(poses.size()), 150, 260);
    for (const auto& [name, below, above, height, thighs] : cases) {
        const float size = height == kChild ? 0.45f : 1;
        Studio studio(name);
        figure* body = studio.scene.currentFigure;
        for (const char* underwear : {"pants", "shirt"}) MakeGlow(*body, underwear);
        for (const char* garment : {below, above}) studio.Read(std::string("figure/Clothes/") + garment + ".cr2");
        for (figure* other : studio.scene.figures) other->ApplyCanonType(height);
        for (figure* other : studio.scene.figures)
            if (other != body) other->ConformTo(body);
        studio.scene.SetCurrentFigure(body);
        if (thighs != 1)
            for (const char* thigh : {"lThigh", "rThigh"}) body->PartNamed(thigh)->SetForGood(kScaleId, thighs);
        for (float yaw : kYaws) {
            for (const std::string& pose : poses) {
                studio.Apply(pose);
                studio.Aim(0.45f * size, -4, yaw, {0, 0.35f * size, 0});
                const Shot shot = studio.Draw(150, 260);
                EXPECT_LE(CountGlowing(shot), 5)
                    << name << " " << height << " " << thighs << " " << above << " " << pose << " " << yaw;
                sheet.Add(shot);
            }
        }
        for (const auto& [axis, degrees] : {std::pair{kRotateZId, 25.0f}, {kRotateYId, 40.0f}}) {
            studio.Apply(poses[0]);
            body->PartNamed("neck")->SetForGood(axis, degrees);
            studio.scene.UpdateAll();
            for (float yaw : {90.0f, 180.0f}) {
                studio.Aim(0.16f * size, -12, yaw, {0, 0.6f * size, 0});
                EXPECT_LE(CountGlowing(studio.Draw(150, 150)), 25) << above << " " << axis;
            }
        }
        EXPECT_EQ(studio.Complaints(), "") << name;
    }
    sheet.Save("content_clothes");
}

TEST_F(Content, PulloversAndJacketsCoverWhatIsWornBelowThem) {
    const struct {
        const char *name, *below, *above;
        int most;
    } cases[] = {{"Standard Figure", "Man's Shirt", "Man's Jacket", 5},
                 {"Heavy Figure", "Heavy Man's Shirt", "Heavy Man's Jacket", 5},
                 {"Woman", "Woman's Shirt", "Woman's Pullover", 30},  // collar and cuffs show
                 {"Woman", "Woman's Pullover", "Woman's Jacket", 30}};
    for (const auto& [name, below, above, most] : cases) {
        Studio studio(name);
        figure* const body = studio.scene.currentFigure;
        for (const char* garment : {below, above}) {
            studio.Read(std::string("figure/Clothes/") + garment + ".cr2");
            figure* const worn = *std::prev(studio.scene.figures.end());
            if (garment == below) MakeGlow(*worn, "shirt");
            worn->ConformTo(body);
        }
        studio.scene.SetCurrentFigure(body);
        for (const char* pose : {"Everyday/Arms Out", "Everyday/Relaxed", "Moving/Walking"}) {
            studio.Apply(std::string("pose/") + pose + ".tv2");
            for (float yaw : {0.0f, 180.0f}) {
                studio.Aim(0.27f, -4, yaw, {0, 0.49f, 0});
                EXPECT_LE(CountGlowing(studio.Draw(200, 200)), most) << above << " " << pose << " " << yaw;
            }
        }
    }
}

TEST_F(Content, TheHorseStandsOnTheGroundInItsPoses) {
    const std::vector<std::string> poses = Entries("pose/Horse");
    const std::set<std::string> raised = {"Trotting lHand", "Trotting rFoot", "Rearing lHand", "Rearing rHand"};
    Sheet sheet(int(poses.size()), 4, 360, 320);
    Studio studio("Horse", "Animals");
    EXPECT_EQ(studio.scene.currentFigure->chains.size(), 4u);
    for (const std::string& pose : poses) {
        studio.Apply(pose);
        studio.Aim(1.4f, -4, -70, {0, 0.5f, 0.05f});
        sheet.Add(studio.Draw(360, 320));
        EXPECT_NEAR(studio.LowestPoint(), 0, 0.003f) << pose;
        for (const char* hoof : {"lHand", "rHand", "lFoot", "rFoot"}) {
            if (raised.contains(fs::path(pose).stem().string() + " " + hoof)) continue;
            EXPECT_NEAR(studio.LowestPoint({hoof}), 0, 0.003f) << pose << " " << hoof;
        }
    }
    EXPECT_EQ(studio.Complaints(), "");
    sheet.Save("content_horse");
}

TEST_F(Content, TheHorseStaysWholeWhenItsPartsAreScaled) {
    Studio studio("Horse", "Animals");
    for (actor* part : studio.scene.currentFigure->actors)  // at rest, so that only the scale parts the skin
        for (const int id : {kRotateXId, kRotateYId, kRotateZId})
            if (part->FindChannelById(id)) part->SetForGood(id, 0);
    const auto skinOf = [](actor& part) {
        std::vector<Vector3> skin(part.geometry->verts, part.geometry->verts + part.geometry->numbVerts);
        part.DeformByChannels(skin.data(), int(skin.size()));
        for (Vector3& vertex : skin) vertex = MatrixTransformPoint(vertex, part.worldMatrix);
        return skin;
    };
    for (actor* scaled : studio.scene.currentFigure->actors) {
        const bool isTail = scaled->internalName.starts_with("tail");  // which follows a curve
        if (isTail || !scaled->geometry || !scaled->FindChannelById(kScaleId)) continue;
        scaled->SetForGood(kScaleId, 0.8f);
        studio.scene.UpdateAll();
        float gap = 0;
        for (actor* part : studio.scene.currentFigure->actors) {
            actor* const parent = part->parent;
            if (!part->geometry || !parent || !parent->geometry || (part != scaled && parent != scaled)) continue;
            const std::vector<Vector3> skin = skinOf(*part), above = skinOf(*parent);
            for (size_t i = 0; i < skin.size(); ++i)
                for (size_t j = 0; j < above.size(); ++j)
                    if (part->geometry->verts[i] == parent->geometry->verts[j])
                        gap = std::max(gap, Length(skin[i] - above[j]));
        }
        EXPECT_LT(gap, 0.002f) << scaled->internalName;
        scaled->SetForGood(kScaleId, 1);
    }
}

// As it comes and in its poses, through the camera of a new scene; only rearing it needs a wider one.
TEST_F(Content, TheHorseKeepsItsHeadInThePicture) {
    Studio studio("Horse", "Animals");
    for (const char* entry : {"", "pose/Horse/Standing.tv2", "pose/Horse/Trotting.tv2", "pose/Horse/Grazing.tv2",
                              "camera/Basic Cameras/From Afar.cm2", "pose/Horse/Rearing.tv2"}) {
        if (*entry) studio.Apply(entry);
        const Shot shot = studio.Draw(380, 290);
        const auto row = shot.pixels.begin();
        EXPECT_EQ(std::count(row, row + shot.width, *row), shot.width) << entry;
    }
}

TEST_F(Content, Lights) {
    ShowEntries("light/Basic Lights", "content_lights", 300, 340, [](Studio& studio) {
        studio.Aim(0.36f, -4, 25, {0, 0.56f, 0});
    });
}
TEST_F(Content, PropsAndHair) {
    const std::vector<std::string> props = Entries("prop/Basic Props"), heads = Entries("hair/Basic Hair");
    Sheet sheet(int(props.size() + heads.size() * 4), 4, 300, 300);
    for (const std::string& entry : props) {
        Studio studio;
        studio.scene.currentFigure->SetDisplayOn(false);
        studio.Read(entry);
        EXPECT_EQ(studio.Complaints(), "") << entry;
        studio.Aim(entry.ends_with("Stairs.pp2") || entry.ends_with("Cane.pp2") ? 1 : 0.25f, -20, 30, {0, 0.07f, 0});
        sheet.Add(studio.Draw(300, 300));
    }
    for (const std::string& entry : heads) {
        Studio studio;
        studio.Read(entry);
        EXPECT_EQ(studio.Complaints(), "") << entry;
        for (float yaw : {0.0f, 40.0f, 90.0f, 180.0f}) {
            studio.Aim(0.2f, 0, yaw, {0, 0.63f, 0});
            sheet.Add(studio.Draw(300, 300));
        }
    }
    sheet.Save("content_props");
}

TEST_F(Content, SketchPresets) {
    std::set<float> densities;
    for (const auto& entry : fs::directory_iterator(ProgramFolder() / "Runtime/sketch")) {
        Studio studio;
        studio.ReadFile(":Runtime:sketch:" + entry.path().filename().string());
        EXPECT_EQ(studio.Complaints(), "") << entry.path();
        const IllustrationParms& style = studio.scene.illustrationParms;
        densities.insert(style.foreground.density + style.edge.density);
        const bool isDefault = entry.path().stem() == "SketchDefault";
        EXPECT_EQ(style.edge.density == IllustrationParms().edge.density, isDefault) << entry.path();
    }
    EXPECT_GE(densities.size(), 5u);
}

// The cycle starts where it ends, and its feet stand on the ground half of the time.
TEST_F(Content, Walks) {
    const std::vector<std::string> walks = Entries("pose/Walk Designer");
    Sheet sheet(int(walks.size()) * 8, 8, 200, 300);
    for (const std::string& entry : walks) {
        Studio studio;
        studio.scene.animController->SetFrameCount(30, false, false);
        studio.Apply(entry);
        EXPECT_EQ(studio.Complaints(), "") << entry;
        for (int step = 0; step < 8; ++step) {
            studio.scene.animController->SetCurrentFrame(float(step * 29) / 8, false, false);
            studio.Aim(0.55f, -4, 70, {0, 0.35f, 0});
            sheet.Add(studio.Draw(200, 300));
        }
    }
    sheet.Save("content_walks");
}

// Laid over the colour of the palette's lists, as the palette does.
TEST_F(Content, EveryEntryHasAPreview) {
    constexpr uint32_t kGround = 0x46;
    std::vector<std::string> entries;
    for (const char* folder :
         {"figure/People", "figure/Clothes", "figure/Animals", "pose/Horse", "prop/Furniture", "pose/Everyday",
          "pose/Moving", "pose/Seated and Kneeling", "pose/Walk Designer", "hand/Basic Hands", "face/Expressions",
          "hair/Basic Hair", "prop/Basic Props", "light/Basic Lights", "camera/Basic Cameras"})
        for (const std::string& entry : Entries(folder)) entries.push_back(entry);
    Sheet sheet(int(entries.size()), 12, kPreviewSize + 5, kPreviewSize + 5);
    std::map<fs::path, std::set<std::vector<uint32_t>>> pictures;
    const Rect frame = {0, 0, kPreviewSize, kPreviewSize};
    for (const std::string& entry : entries) {
        std::string path = ":Runtime:libraries:" + entry;
        std::replace(path.begin(), path.end(), '/', ':');
        const PicHandle picture = ReadPreviewPicture(path);
        ASSERT_TRUE(picture) << entry;
        CGWorldBuffer buffer;
        ASSERT_TRUE(buffer.Create(kPreviewSize, kPreviewSize, CGWorldBuffer::kScreenDepth));
        buffer.BeginDrawing();
        DrawPicture(picture, &frame);
        buffer.EndDrawing();
        KillPicture(picture);

        Shot shot(kPreviewSize + 5, kPreviewSize + 5);
        size_t drawn = 0;
        for (int y = 0; y < kPreviewSize; ++y) {
            for (int x = 0; x < kPreviewSize; ++x) {
                const uint32_t pixel = *buffer.LockPixelMap()->At<uint32_t>(x, y), open = pixel >> 24;
                drawn += open < 128;
                uint32_t& shown = shot.pixels[size_t(y * shot.width + x)];
                for (int shift : {16, 8, 0})
                    shown |= ((pixel >> shift & 0xFF) * (255 - open) + kGround * open) / 255 << shift;
            }
        }
        EXPECT_GT(drawn, 200u) << entry << " is nearly empty";
        EXPECT_TRUE(pictures[fs::path(entry).parent_path()].insert(shot.pixels).second)
            << entry << " looks like another entry";
        sheet.Add(shot);
    }
    sheet.Save("library_previews");
}

// Whatever path the program's texts name leads to a file or folder, or to a place that the program fills itself.
TEST_F(Content, TextsNameFilesThatAreThere) {
    const std::string dist = host::WindowsPath((ProgramFolder() / "TAVEX.RSR").string());
    const int16_t resources = OpenResFile(CDualString(dist.c_str()).PString());
    ASSERT_NE(resources, -1);
    SetResLoad(true);
    std::set<std::string> paths;
    for (const int16_t list : {1032, 2032, 2052, 2072, 3011, 3023, 3024})
        for (int16_t item = 1; item <= 100; ++item)
            if (const std::string text = GetIndexedString(list, item); text.starts_with(":Runtime:"))
                paths.insert(text);
    const auto folder = [](int16_t item) { return GetIndexedString(1032, item); };
    const std::string motion = GetIndexedString(3011, 14);
    paths.erase(motion);
    paths.insert(motion.substr(0, motion.find('%')));
    paths.insert(folder(47) + GetIndexedString(3011, 11));
    paths.insert(GetIndexedString(3023, 1) + GetIndexedString(3023, 2) + ".tvs");
    // The library that each kind opens with.
    for (const auto& [root, first] :
         {std::pair{47, 1}, {50, 2}, {49, 3}, {48, 4}, {57, 61}, {58, 62}, {59, 63}, {60, 64}})
        paths.insert(folder(int16_t(root)) + folder(int16_t(first)));
    EXPECT_GT(paths.size(), 35u);
    std::string missing;
    for (std::string path : paths) {
        std::replace(path.begin(), path.end(), ':', '/');
        if (!fs::exists(ProgramFolder() / path.substr(1))) missing += path + "\n";
    }
    EXPECT_EQ(missing, "");
    EXPECT_EQ(GetIndexedString(1024, 19) + GetIndexedString(1024, 20) + GetIndexedString(1024, 21),
              "Left CollarRight CollarJaw");
    CloseResFile(resources);
}

TEST_F(Content, Cameras) {
    ShowEntries("camera/Basic Cameras", "content_cameras", 380, 300, [](Studio&) {});
}

}  // namespace
