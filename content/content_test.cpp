// All that comes with the program loads without a warning and does what its name says. The pictures in build/pictures
// are for people: the figures from all sides, every pose, hand, face, light and camera.
#include "content/testing/studio.h"

#include <png.h>

#include <fstream>
#include <set>

#include "platform/files.h"
#include "tavex/base/dual_strings.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/interchange/preview_picture.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/geometry/material.h"

namespace {

namespace fs = std::filesystem;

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
