// Figures made of a hierarchy, of objects, and of the parts of the figure that comes with the program.
#include "tavex/interchange/figure_builder.h"

#include "macshim/toolboxui/testing/program.h"
#include "platform/streams.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/testing/shipped_view.h"
#include "tavex/interchange/joint_hierarchy_reader.h"
#include "tavex/interchange/obj_writer.h"
#include "tavex/interchange/standard_hierarchy.h"
#include "tavex/scene/dragging/pointer_drag.h"
#include "tavex/scene/testing/small_figure.h"

namespace {

// A text as a file that goes with it.
struct TextFile {
    explicit TextFile(const std::string& text) : file(std::tmpfile(), std::fclose) {
        std::fwrite(text.data(), 1, text.size(), file.get());
        std::rewind(file.get());
    }
    operator std::FILE*() const { return file.get(); }
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file;
};

std::string FigureOf(const CFigureBuilder& builder) {
    host::TemporaryFolder folder;
    EXPECT_TRUE(builder.WriteFigureFile(folder.Windows("made.cr2")));
    return folder.Read("made.cr2");
}

TEST(JointHierarchy, IsReadLineByLine) {
    FigureDescription figure;
    std::vector<std::string> files;
    ASSERT_EQ(
        ReadJointHierarchy(TextFile("# a person\nobjFile \":my man.obj\"\n1 hip YZX\n3 lost xyz\n2 leg yzx leg.obj\n"
                                    "3 foot zxy  // not a comment\n"),
                           figure, files),
        -1);
    figure = {}, files.clear();
    ASSERT_EQ(
        ReadJointHierarchy(TextFile("# a person\nobjFile \":my man.obj\"\n1 hip YZX\n3 lost xyz\n2 leg yzx leg.obj\n"
                                    "3 foot zxy\n4 whip xyz curve\nikChain leftLeg hip leg foot nobody\n"),
                           figure, files),
        0);
    EXPECT_EQ(figure.geometryFile, ":my man.obj");
    ASSERT_EQ(figure.parts.size(), 5u);
    std::vector<int> parents;
    for (const FigurePart& part : figure.parts) parents.push_back(part.parent);
    EXPECT_THAT(parents, testing::ElementsAre(-1, -1, 0, 2, 3));
    EXPECT_THAT(figure.parts[0].order, testing::ElementsAre('y', 'z', 'x'));
    EXPECT_THAT(files, testing::ElementsAre("", "", "leg.obj", "", ""));
    EXPECT_TRUE(figure.parts[4].isCurve);
    ASSERT_EQ(figure.chains.size(), 1u);
    EXPECT_THAT(figure.chains[0].links, testing::ElementsAre(0, 2));
    EXPECT_EQ(figure.chains[0].goal, 3);

    const std::pair<const char*, int> damaged[] = {
        {"1 hip\n", -1}, {"0 hip xyz\n", -2}, {"1024 hip xyz\n", -2}, {"1 hip xxz\n", -3}};
    for (const auto& [text, problem] : damaged)
        EXPECT_EQ(ReadJointHierarchy(TextFile(text), figure, files), problem) << text;
}

TEST(ObjWriter, KeepsGroupsMaterialsAndTexture) {
    const char* text =
        "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nvt 0 0\nvt 1 0\nvt 1 1\n"
        "g left\nusemtl skin\nf 1/1 2/2 3/3\ng left right\nusemtl hair\nf 1 3 4\nl 1 2\n";
    std::string problem;
    const GeomMeshPtr mesh(ReadObjText(text, 1, &problem));
    ASSERT_TRUE(mesh) << problem;
    const std::string written = WriteObjText(*mesh);
    const GeomMeshPtr again(ReadObjText(written, 1, &problem));
    ASSERT_TRUE(again) << written;
    EXPECT_EQ(WriteObjText(*again), written);
    EXPECT_EQ(again->numbElems, 3);
    EXPECT_TRUE(again->IsInGroup(1, GeomFindGroup(again.get(), "right"))) << written;
    EXPECT_STREQ(again->materials[again->elems[1].material].name, "hair");
    EXPECT_EQ(again->TexCorners(0)[2], 2);
}

// Loose objects that go by the names of body parts become a figure that bends.
TEST(FigureBuilder, MakesAFigureOfObjects) {
    SmallFigure person;
    std::vector<actor*> objects;
    for (const char* name : {"lShin", "hip", "lFoot", "lThigh"}) {
        actor* object = person.NewActor((std::string("x") + name).c_str(), person.root, kPropType);
        object->SetGeometry(CopyGeomMesh(person.Part(name)->geometry));
        object->CreateTransformChannels();
        object->SetInternalName(name);
        object->SetDisplayName(name);
        objects.push_back(object);
    }
    // As in a model that was exported here.
    for (const auto& [place, name] : {std::pair(1, "Hip"), std::pair(2, "Left_Foot")}) {
        objects[size_t(place)]->SetInternalName(name);
        objects[size_t(place)]->SetDisplayName(name);
    }
    CFigureBuilder builder;
    EXPECT_EQ(builder.BuildFromActors(objects), -3);

    host::TemporaryFolder folder;
    const auto write = [&](const char* name, const char* text) {
        const std::string path = folder.Windows(name);
        ReplaceTextFile(path, text);
        return path;
    };
    CStdHierarchy standard;
    ASSERT_TRUE(
        standard.ReadFigureLinks(write("links",
                                       "{\nversion\n\t{\n\tnumber 3\n\t}\nfigure\n\t{\n\tname Any\n\troot BODY\n"
                                       "\taddChild hip\n\t\tBODY\n\taddChild lThigh\n\t\tHIP\n\taddChild "
                                       "lShin\n\t\tlThigh\n\taddChild lAnkle\n\t\tlShin\n\taddChild "
                                       "lFoot\n\t\tlAnkle\n\t}\n}\n")));
    ASSERT_TRUE(standard.ReadGimbals(write("gimbals", "# depth part order\n4 LFOOT zxy\n1 hip\n")));
    standard.ApplyLinks(objects);
    standard.ApplyGimbals(objects);
    EXPECT_EQ(objects[0]->parent, objects[3]);
    EXPECT_EQ(objects[1]->parent, person.root);
    EXPECT_EQ(objects[2]->parent, objects[0]) << "the model has no ankle";
    EXPECT_EQ(objects[2]->RotationOrder().order, (AxisOrder{2, 0, 1}));
    EXPECT_EQ(objects[3]->RotationOrder().order, (AxisOrder{1, 2, 0}));
    ASSERT_EQ(builder.BuildFromActors(objects), 0);

    LoadedScene made(FigureOf(builder));
    EXPECT_EQ(made.Complaints(), "");
    figure* figure = made.scene.currentFigure;
    ASSERT_TRUE(figure);
    EXPECT_TRUE(figure->PartNamed("hip"));
    EXPECT_TRUE(figure->PartNamed("lShin")->HasFlag(kActorBend));
    actor *thigh = figure->PartNamed("lThigh"), *foot = figure->PartNamed("lFoot");
    ASSERT_TRUE(thigh && foot && foot->geometry);
    const Vector3 before = MatrixTransformPoint(foot->origin, foot->displayMatrix);
    thigh->FindChannelById(kRotateXId)->SetValue(-90);
    thigh->UpdateTransforms();
    const Vector3 after = MatrixTransformPoint(foot->origin, foot->displayMatrix);
    EXPECT_NEAR(after.y, 0.5f, 0.03f);
    EXPECT_NEAR(after.z - before.z, 0.46f, 0.05f);
}

// Both hang on the waist, and no slit opens between them.
TEST(FigureBuilder, TheHalvesOfASkirtStayTogether) {
    SmallFigure test;
    std::vector<actor*> props;
    for (const auto& [name, top] : {std::pair("waist", 0.6f), {"left", 0.5f}, {"right", 0.5f}}) {
        props.push_back(test.NewActor(name, props.empty() ? test.root : props[0], kPropType));
        props.back()->CreateTransformChannels();
        props.back()->SetGeometry(NewTube({0, top, 0}, {0, top - 0.1f, 0}, 0.1f));
    }
    CFigureBuilder builder;
    ASSERT_EQ(builder.BuildFromActors(props), 0);
    LoadedScene made(FigureOf(builder));
    actor* const waist = made.scene.currentFigure->PartNamed("waist");
    EXPECT_FALSE(waist->FindChannelOfKind(kAnySmoothScaleChannel)) << "each half would undo its scale";
    const actor* right = made.scene.currentFigure->PartNamed("right");
    EXPECT_EQ(std::ranges::count(right->weldedActors, made.scene.currentFigure->PartNamed("left"),
                                 [](const ObjectRef<actor>& other) { return other.Get(); }),
              1);
}

// They share four corners, but each has a face there; and the name of their material, but not its colour.
TEST(FigureBuilder, BoxesThatStandOnOneAnotherStayStiffAndKeepTheirColours) {
    SmallFigure test;
    std::vector<actor*> props;
    for (const char* name : {"lower", "upper"}) {
        props.push_back(test.NewActor(name, props.empty() ? test.root : props[0], kPropType));
        props.back()->CreateTransformChannels();
        std::string problem;
        GeomMesh* const box = ReadObjText(
            "usemtl paint\nv 0 0 0\nv 1 0 0\nv 1 0 1\nv 0 0 1\nv 0 1 0\nv 1 1 0\nv 1 1 1\nv 0 1 1\n"
            "f 1 2 3 4\nf 8 7 6 5\nf 1 5 6 2\nf 2 6 7 3\nf 3 7 8 4\nf 4 8 5 1\n",
            1, &problem);
        for (Vector3& point : box->Vertices()) point.y += float(props.size());
        props.back()->SetGeometry(box);
        ASSERT_TRUE(box->materials[0].material);
        box->materials[0].material->KdColor[0] = 1 / float(props.size());
    }
    CFigureBuilder builder;
    ASSERT_EQ(builder.BuildFromActors(props), 0);
    LoadedScene made(FigureOf(builder));
    const actor* upper = made.scene.currentFigure->PartNamed("upper");
    EXPECT_FALSE(upper->HasFlag(kActorBend));
    EXPECT_FLOAT_EQ(upper->geometry->materials[0].material->KdColor[0], 0.5f);
}

// The foot has got a material of its own, and still knows the one that it had before.
TEST(FigureBuilder, APartKeepsItsColourWhereAnotherHasLeftTheMaterial) {
    SmallFigure test;
    std::vector<actor*> props;
    for (const char* own : {"foot", "paint"}) {
        props.push_back(test.NewActor(own, props.empty() ? test.root : props[0], kPropType));
        props.back()->CreateTransformChannels();
        GeomMesh* const tube = NewTube({}, {0, 1, 0}, 0.1f);
        GeomAddMaterial(tube, "paint");
        for (GeomElement& element : tube->Elements()) element.material = uint8_t(GeomAddMaterial(tube, own));
        props.back()->SetGeometry(tube);
        for (const GeomMaterial& entry : tube->Materials())
            if (entry.material) entry.material->KdColor[0] = float(props.size()) / 4;
    }
    CFigureBuilder builder;
    ASSERT_EQ(builder.BuildFromActors(props), 0);
    LoadedScene made(FigureOf(builder));
    const GeomMesh& arm = *made.scene.currentFigure->PartNamed("paint")->geometry;
    const MaterialRecord* paint = arm.materials[arm.elems[0].material].material;
    ASSERT_TRUE(paint);
    EXPECT_FLOAT_EQ(paint->KdColor[0], 0.5f);
}

TEST(FigureBuilder, AHeadEndsAboveItsEyes) {
    std::vector<FigurePart> parts(4);
    for (FigurePart& part : parts) part.order = {'y', 'z', 'x'};
    parts[1].parent = 0;
    parts[2].parent = parts[3].parent = 1;
    const BoundingBox eye = {{0, 1.3f, 0}, {0.1f, 1.4f, 0.1f}};
    PlaceJoints(parts, {{{0, 0, 0}, {1, 1, 1}}, {{0, 1, 0}, {1, 2, 1}}, eye, eye});
    EXPECT_FLOAT_EQ(parts[1].joint.y, 1);
    EXPECT_GT(parts[1].end.y, parts[1].joint.y);
}

TEST(FigureBuilder, ALeaningPartTurnsAtItsOwnEnd) {
    std::vector<FigurePart> parts(2);
    for (FigurePart& part : parts) part.order = {'y', 'z', 'x'};
    parts[1].parent = 0;
    Matrix4 lean;
    MatrixRotationAboutAxis({0, 0, 1}, 30, lean);
    const BoundingBox rod = {{-0.1f, 1, -0.1f}, {0.1f, 2, 0.1f}};
    PlaceJoints(parts, {{{-1, 0, -1}, {1, 0.5f, 1}}, rod}, {{}, lean});
    const Vector3 joint = MatrixTransformPoint({0, 1, 0}, lean), end = MatrixTransformPoint({0, 2, 0}, lean);
    EXPECT_LT(Length(parts[1].joint - joint), 1e-5f);
    EXPECT_LT(Length(parts[1].end - end), 1e-5f);
}

// The head of a dog nods where its neck opens, and not at the back of its ears; a jaw is hinged at its own end.
TEST(FigureBuilder, APartTurnsWhereItsSkinGoesOn) {
    std::vector<FigurePart> parts(3);
    parts[0].order = {'y', 'x', 'z'};
    parts[1].order = parts[2].order = {'z', 'x', 'y'};
    parts[1].parent = 0, parts[2].parent = 1;
    const Seam neck = {{0, 1, 0.1f}, 0.2f, Normalized({0, 1, 1})}, mouth = {{0, 1.1f, 0.5f}, 0.2f, {0, 1, 0}};
    PlaceJoints(parts,
                {{{-0.2f, 0, -0.2f}, {0.2f, 1, 0.2f}},
                 {{-0.2f, 0.9f, -0.1f}, {0.2f, 1.6f, 0.8f}},
                 {{-0.1f, 0.9f, 0.3f}, {0.1f, 1.1f, 0.7f}}},
                {}, {{}, neck, mouth});
    EXPECT_EQ(parts[1].joint, neck.middle);
    EXPECT_FLOAT_EQ(parts[2].joint.z, 0.3f);
    EXPECT_FLOAT_EQ(parts[2].joint.y, 1);
}

// Rods that hang on one another, each from its place on; the lean is about z.
struct Rod {
    const char* name;
    Vector3 place;
    float lean, length, radius;
    Vector3 joint;
};
std::string FigureOfRods(std::span<const Rod> rods, SmallFigure& test) {
    std::vector<actor*> props;
    for (const Rod& rod : rods) {
        actor* prop = test.NewActor(rod.name, test.root, kPropType);
        prop->CreateStandardChannels();
        prop->SetRotationOrder({1, 0, 2});
        prop->SetGeometry(NewTube({}, {0, rod.length, 0}, rod.radius));
        for (int axis = 0; axis < 3; ++axis) prop->FindChannelById(kTranslateXId + axis)->SetValue(rod.place[axis]);
        prop->FindChannelById(kRotateZId)->SetValue(rod.lean);
        props.push_back(prop);
    }
    test.scene.UpdateAll();
    for (size_t i = 1; i < props.size(); ++i) props[i]->SetParent(props[i - 1], {.keepsPlace = true});
    CFigureBuilder builder;
    EXPECT_EQ(builder.BuildFromActors(props), 0);
    return FigureOf(builder);
}

// A rod that leans far and one that lies, made of upright ones, and a shade that hangs from its tip.
TEST(FigureBuilder, ALampTurnsWhereItsPartsTouch) {
    SmallFigure test;
    const Rod rods[] = {
        {"post", {0, 0, 0}, 0, 0.2f, 0.01f, {}},
        {"arm", {0, 0.2f, 0}, -60, 0.2f, 0.01f, {0, 0.2f, 0}},
        {"beam", {0.1732f, 0.3f, 0}, -90, 0.2f, 0.01f, {0.1732f, 0.3f, 0}},
        {"shade", {0.3732f, 0.2f, 0}, 0, 0.1f, 0.05f, {0.3732f, 0.3f, 0}},
    };
    LoadedScene made(FigureOfRods(rods, test));
    const figure& lamp = *made.scene.currentFigure;
    for (const Rod& rod : std::span(rods).subspan(1)) {
        const actor* found = lamp.PartNamed(rod.name);
        ASSERT_TRUE(found) << rod.name;
        EXPECT_LT(Length(found->origin - rod.joint), 0.005f) << rod.name;
        EXPECT_FALSE(found->HasFlag(kActorBend)) << rod.name;
    }
    EXPECT_EQ(lamp.PartNamed("beam")->RotationOrder().order[0], 0) << "about its length";

    lamp.root->FindChannelById(kScaleId)->SetValue(3);
    lamp.root->UpdateTransforms();
    const actor* post = lamp.PartNamed("post");
    const auto grown = [&](const Vector3& point) { return MatrixTransformPoint(point, post->displayMatrix); };
    EXPECT_LT(Length(grown({})), 0.005f) << "it stays on the floor";
    EXPECT_NEAR(grown({0, 0.2f, 0}).y, 0.6f, 0.005f);
}

// It stands in the middle of its figure, as a back does, but folds to the side as well.
TEST(FigureBuilder, TheArmOfALampFollowsADragDown) {
    SmallFigure test;
    const Rod rods[] = {{"foot", {}, 0, 0.02f, 0.1f, {}},
                        {"lower", {0, 0.02f, 0}, 0, 0.3f, 0.01f, {}},
                        {"upper", {0, 0.32f, 0}, 0, 0.3f, 0.01f, {}}};
    LoadedScene made(FigureOfRods(rods, test));
    const figure& lamp = *made.scene.currentFigure;
    actor* upper = lamp.PartNamed("upper");
    for (const char* part : {"lower", "upper"})
        for (const int id : {kRotateXId, kRotateYId}) {
            CChannel* hinge = lamp.PartNamed(part)->FindChannelById(id);
            hinge->min = hinge->max = 0;
        }
    lamp.PartNamed("lower")->FindChannelById(kRotateZId)->SetValue(30);
    upper->FindChannelById(kRotateZId)->SetValue(-70);
    lamp.root->UpdateTransforms();
    const auto end = [&] { return MatrixTransformPoint(upper->endPoint, upper->displayMatrix); };
    const Vector3 before = end(), way = {0, -0.1f, 0};
    PointerDrag drag;
    drag.Begin(*upper);
    drag.Follow(way, {0, 0, 1});
    EXPECT_LT(Length(end() - before - way), 0.01f);
}

class StandardFigure : public ProgramTest {};

TEST_F(StandardFigure, TakesAModelThatLiesBesideItsHierarchy) {
    const host::TemporaryFolder folder;
    const std::string path = folder.Windows("rod.obj");
    ReplaceTextFile(path, "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nv 9 9 9\ng rod\nf 1 2 3 4\n");
    for (const std::string& name : {std::string("rod.obj"), host::HostPath(path)}) {
        CFigureBuilder builder;
        const std::string text = "\xEF\xBB\xBFobjFile " + name + "\n1 rod yxz\n";
        EXPECT_EQ(builder.ReadHierarchyFile(TextFile(text), folder.Windows() + "\\"), 0) << name;
        EXPECT_NE(FigureOf(builder).find("figureResFile " + path), std::string::npos) << name;
    }
    CFigureBuilder builder;  // what a part leaves of its model is not in the way of its neighbours
    EXPECT_EQ(builder.ReadHierarchyFile(TextFile("1 rod yxz rod.obj\n"), folder.Windows() + "\\"), 0);
    EXPECT_THAT(FigureOf(builder), testing::HasSubstr("numbVerts    4\r"));
}

TEST_F(StandardFigure, FindsGroupsWithLongNames) {
    host::TemporaryFolder folder;
    std::string model = "v 0 0 0\nv 0 1 0\n", hierarchy = "objFile chair.obj\n";
    const std::string names[] = {"Chair_leg_front", "Chair_leg_front_left", "Chair_leg_front_right"};
    for (int i = 1; i <= 3; ++i) {
        model += "v " + std::to_string(i) + " 0 0\ng " + names[i - 1] + "\nf 1 2 -1\n";
        hierarchy += std::to_string(i) + " " + names[i - 1] + " xyz\n";
    }
    folder.Write("chair.obj", model);
    CFigureBuilder builder;
    ASSERT_EQ(builder.ReadHierarchyFile(TextFile(hierarchy), folder.Windows() + "\\"), 0);
    const std::string text = FigureOf(builder);
    for (int i = 1; i <= 3; ++i) {
        const std::string part = text.substr(text.find("actor " + names[i - 1] + "\r"));
        const std::string own = part.substr(0, part.find("\nactor "));
        for (int other = 1; other <= 3; ++other)
            EXPECT_EQ(own.find("v " + std::to_string(other) + ".000000") != own.npos, other == i) << names[i - 1];
    }
}

// Made of props around a person, which still have the names of the parts.
TEST_F(StandardFigure, WearsAGarmentOfOnesOwnWhereItFits) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    ShippedView view(64, 64);
    view.Open();
    figure* person = view.scene.currentFigure;
    const struct {
        const char *name, *title;
        Vector3 low, high;
        float radius;
    } pieces[] = {{"hip", "Skirt", {0, 0.27f, 0}, {0, 0.394f, 0}, 0.08f},
                  {"abdomen", "Belt", {0, 0.394f, 0}, {0, 0.455f, 0}, 0.08f},
                  {"chest", "Vest", {0, 0.455f, 0}, {0, 0.525f, 0}, 0.08f},
                  {"neck", "Brooch", {0, 0.58f, 0.025f}, {0, 0.59f, 0.025f}, 0.005f}};  // on the throat alone
    std::vector<actor*> props;
    for (const auto& [name, title, low, high, radius] : pieces) {
        actor* prop = NewObject<actor>(kPropType, &view.scene);
        prop->Reset();
        view.scene.AddActor(prop, false);
        prop->SetInternalName(name);
        prop->SetDisplayName(title);
        prop->SetGeometry(NewTube(low, high, radius));
        prop->CreateTransformChannels();
        prop->SetRotationOrder(view.Part(prop->internalName)->RotationOrder().order);
        prop->SetParent(props.empty() ? view.scene.rootActor.Get() : props.back());
        props.push_back(prop);
    }
    view.scene.UpdateAndSolve();
    CFigureBuilder builder;
    ASSERT_EQ(builder.BuildFromActors(props), 0);
    view.Open(FigureOf(builder));
    figure* garment = view.scene.currentFigure;
    ASSERT_NE(garment, person);
    garment->ConformTo(person);
    view.Redraw();
    for (const actor* prop : props) {
        const actor* part =
            garment->actors.Find([&](const actor* each) { return each->HasBaseName(prop->internalName); });
        ASSERT_TRUE(part) << prop->internalName;
        EXPECT_EQ(part->displayName, prop->displayName);
        for (const float y : {0.3f, 0.5f}) {
            const Vector3 point = {0.05f, y, 0.05f};
            EXPECT_LT(Length(MatrixTransformPoint(point, part->displayMatrix) - point), 2e-3f) << prop->internalName;
        }
    }

    // Made again beside the first one alone, its joints are its own.
    delete person;
    ASSERT_EQ(builder.BuildFromActors(props), 0);
    LoadedScene again(FigureOf(builder));
    EXPECT_NEAR(again.scene.currentFigure->PartNamed("chest")->origin.y, pieces[2].low.y, 1e-3f);
}

// Cut out of the wearer's own skin it stays on that in every pose.
TEST_F(StandardFigure, AGarmentBendsAsWhoWearsIt) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    ShippedView view(64, 64);
    view.Open();
    figure* person = view.scene.currentFigure;
    std::vector<actor*> props;
    const std::pair<const char*, int> parts[] = {{"hip", -1},     {"abdomen", 0}, {"chest", 1},
                                                 {"lCollar", 2},  {"lShldr", 3},  {"rCollar", 2},
                                                 {"lForeArm", 4}, {"lHand", 6},   {"lIndex1", 7}};
    for (const auto& [name, above] : parts) {
        actor* prop = NewObject<actor>(kPropType, &view.scene);
        prop->Reset();
        view.scene.AddActor(prop, false);
        prop->SetInternalName(name);
        prop->SetDisplayName(name);
        prop->SetGeometry(CopyGeomMesh(view.Part(name)->geometry));
        prop->CreateTransformChannels();
        prop->SetRotationOrder(view.Part(name)->RotationOrder().order);
        prop->SetParent(above < 0 ? view.scene.rootActor.Get() : props[size_t(above)]);
        props.push_back(prop);
    }
    view.scene.UpdateAndSolve();
    CFigureBuilder builder;
    ASSERT_EQ(builder.BuildFromActors(props), 0);
    view.Open(FigureOf(builder));
    figure* garment = view.scene.currentFigure;
    ASSERT_NE(garment, person);
    garment->ConformTo(person);
    for (const auto& [part, channel, degrees] :
         {std::tuple("lShldr", kRotateZId, -60.0f), {"chest", kRotateXId, 20.0f}, {"abdomen", kRotateYId, 15.0f}})
        person->PartNamed(part)->FindChannelById(channel)->SetValue(degrees);
    view.scene.UpdateAndSolve();
    view.Redraw();
    for (const auto& [name, above] : parts) {
        actor *worn = garment->PartNamed(name), *skin = person->PartNamed(name);
        ASSERT_TRUE(worn && skin) << name;
        for (actor* part : {worn, skin}) part->BeginVertexEdit();
        ASSERT_EQ(worn->geometry->numbVerts, skin->geometry->numbVerts);
        float farthest = 0;
        for (int i = 0; i < skin->geometry->numbVerts; ++i)
            farthest = std::max(farthest, Length(worn->geometry->verts[i] - skin->geometry->verts[i]));
        EXPECT_LT(farthest, 1e-4f) << name;
        for (actor* part : {worn, skin}) part->EndVertexEdit();
    }
    person->PartNamed("lHand")->FindChannelById(kScaleId)->SetValue(1.3f);
    EXPECT_NEAR(garment->PartNamed("lIndex1")->FindChannelById(kScaleId)->GetValue(), 1.3f, 1e-4f) << "a glove grows";
}

// The hierarchy of the shipped figure and its mesh, through the builder: it takes the same poses.
TEST_F(StandardFigure, IsMadeAgainOfItsHierarchy) {
    ASSERT_NE(ShippedFolder().directory, 0) << "build the target dist first";
    constexpr int kSize = 360;
    ShippedView view(kSize, kSize);
    view.Open();
    std::string hierarchy = "objFile :Runtime:Geometries:standard:standard.obj\n";
    const std::function<void(actor*, int)> describe = [&](actor* part, int depth) {
        const std::string_view name = part->internalName;
        hierarchy += std::to_string(depth) + " " + std::string(name.substr(0, name.find(':'))) + " ";
        for (const int axis : part->RotationOrder().order) hierarchy += "xyz"[axis];
        hierarchy += "\n";
        for (actor* child : part->children) describe(child, depth + 1);
    };
    describe(view.Part("hip"), 1);
    hierarchy += "ikChain leftLeg lThigh lShin lFoot\n";

    CFigureBuilder builder;
    ASSERT_EQ(builder.ReadHierarchyFile(TextFile(hierarchy), ""), 0);
    const std::string made = FigureOf(builder);

    TestPicture sheet(kSize * 4, kSize * 2);
    std::vector<Vector3> joints[2];
    for (const bool isMade : {false, true}) {
        if (isMade) view.Open(made);
        figure* person =
            isMade ? view.scene.figures.GetAt(view.scene.figures.GetCount()) : view.scene.currentFigure.Get();
        for (figure* other : view.scene.figures) other->displayOn = other == person;
        view.scene.SetCurrentFigure(person);
        int place = 0;
        const auto shoot = [&] {
            view.Redraw();
            sheet.Insert(view.Shown(), place++ * kSize, isMade * kSize);
        };
        shoot();
        const std::tuple<const char*, int, float> pose[] = {{"lShldr", kRotateZId, -60}, {"lForeArm", kRotateYId, -80},
                                                            {"rThigh", kRotateXId, -70}, {"rShin", kRotateXId, 80},
                                                            {"abdomen", kRotateYId, 25}, {"head", kRotateXId, 20},
                                                            {"rHand", kRotateZId, 40}};
        for (const auto& [part, channel, degrees] : pose) view.Part(part)->FindChannelById(channel)->SetValue(degrees);
        shoot();
        for (const char* name : {"lShldr", "lForeArm", "lHand", "lIndex2", "rShin", "rFoot", "head"}) {
            const actor* part = view.Part(name);
            joints[isMade].push_back(MatrixTransformPoint(part->origin, part->displayMatrix));
        }
        for (const char* part : {"chest", "lThigh"}) view.Part(part)->FindChannelById(kRotateZId)->SetValue(20);
        shoot();
    }
    sheet.Save("figure_of_hierarchy");
    // The boxes of thighs and feet end a little beside their joints.
    for (size_t i = 0; i < joints[0].size(); ++i) EXPECT_LT(Length(joints[0][i] - joints[1][i]), 0.07f) << i;

    // Only the skin near the seam follows, whatever the part does.
    const struct {
        const char *part, *parent;
        bool (*isFar)(const Vector3&);
    } seams[] = {{"lFoot", "lShin", [](const Vector3& point) { return point.y > 0.12f; }},
                 {"lShldr", "lCollar", [](const Vector3& point) { return point.y < 0.48f; }},
                 {"lThigh", "hip", [](const Vector3& point) { return point.x < -0.07f; }}};
    for (const auto& [name, parent, isFar] : seams) {
        actor *const part = view.Part(name), *const above = view.Part(parent);
        const auto skin = [&] {
            view.scene.UpdateAndSolve();
            std::vector<Vector3> vertices(above->geometry->Vertices().begin(), above->geometry->Vertices().end());
            above->DeformByChannels(vertices.data(), int(vertices.size()));
            return vertices;
        };
        const std::vector<Vector3> before = skin();
        for (const int turn : {kRotateXId, kRotateYId, kRotateZId}) {
            CChannel* const dial = part->FindChannelById(turn);
            dial->SetValue(dial->GetValue() + 30);
        }
        if (name == std::string("lFoot")) part->FindChannelById(kScaleZId)->SetValue(2);
        const std::vector<Vector3> after = skin();
        float nearMoves = 0, farMoves = 0;
        for (size_t i = 0; i < before.size(); ++i) {
            float& farthest = isFar(above->geometry->verts[i]) ? farMoves : nearMoves;
            farthest = std::max(farthest, Length(after[i] - before[i]));
        }
        EXPECT_LT(farMoves, 1e-4f) << parent;
        EXPECT_GT(nearMoves, 1e-3f) << parent;
    }
}

}  // namespace
