#include "tools/mkcontent/prop_items.h"

#include "tavex/interchange/figure_text.h"
#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/figure_file.h"
#include "tools/mkcontent/hair.h"
#include "tools/mkcontent/shown_names.h"
#include "tools/mkcontent/text.h"

namespace {

std::string WriteProp(const char* name, const char* geometry, const char* material, const Vec& colour,
                      const char* parent, const Vec& origin = {}, const std::string& picture = "") {
    std::string text = Format("{\nversion\n\t{\n\tnumber 4\n\t}\nprop %s\n\t{\n\tstorageOffset 0 0 0\n", name);
    text += Format(
        "\tobjFileGeom 0 0 :Runtime:Geometries:%s\n\tname %s\n\ton\n\tdynamicsLock 1\n\thidden 0\n\taddToMenu 1\n",
        geometry, name);
    text += Format("\t%s\n\tchannels\n\t\t{\n", parent);
    const struct {
        const char *type, *name;
        float value, minimum, step;
    } dials[] = {{"propagatingScale", "scale", 1, 0.001f, 0.004f},
                 {"propagatingScaleX", "xScale", 1, 0.001f, 0.004f},
                 {"propagatingScaleY", "yScale", 1, 0.001f, 0.004f},
                 {"propagatingScaleZ", "zScale", 1, 0.001f, 0.004f},
                 {"rotateY", "yrot", 0, -100000, 1},
                 {"rotateX", "xrot", 0, -100000, 1},
                 {"rotateZ", "zrot", 0, -100000, 1},
                 {"translateX", "xtran", 0, -100000, 0.002f},
                 {"translateY", "ytran", 0, -100000, 0.002f},
                 {"translateZ", "ztran", 0, -100000, 0.002f}};
    for (const auto& dial : dials)
        text += WriteChannel(
            {dial.type, dial.name, ShownName(dial.name), dial.value, dial.minimum, 100000, dial.step, false});
    text += Format("\t\t}\n\tendPoint 0 0.1 0\n\torigin %g %g %g\n\tcustomMaterial 1\n", origin.x, origin.y, origin.z);
    const Vec glow = colour * 0.18;
    for (const char* kind : {"material", "presetMaterial"})
        text += Format(
            "\t%s %s\n\t\t{\n\t\tKdColor %g %g %g 1\n\t\tKaColor %g %g %g 1\n\t\tKsColor 0.15 0.15 0.15 1\n"
            "\t\tNsExponent 25\n%s\t\t}\n",
            kind, material, colour.x, colour.y, colour.z, glow.x, glow.y, glow.z, picture.c_str());
    return text + Format("\t}\ndoc\n\t{\n\taddActor %s\n\t}\n}\n", name);
}

constexpr struct {
    const char *name, *set;
    Vec colour;
} kHairs[] = {{"Short", "shorthair", {0.24, 0.19, 0.16}},
              {"Bob", "bob", {0.78, 0.62, 0.38}},
              {"Long", "longhair", {0.52, 0.27, 0.14}}};

}  // namespace

std::vector<LibraryItem> MakePropItems(const BodyTable& body) {
    const struct {
        const char *name, *file;
        Vec colour;
    } props[] = {
        {"Ball", "props:ball.obj", {0.75, 0.22, 0.18}},      {"Box", "props:box.obj", {0.66, 0.54, 0.38}},
        {"Cane", "props:cane.obj", {0.78, 0.56, 0.32}},      {"Cone", "props:cone.obj", {0.85, 0.45, 0.12}},
        {"Cylinder", "props:cylTex.obj", {0.35, 0.5, 0.62}}, {"Square", "props:square.obj", {0.8, 0.8, 0.78}},
        {"Stairs", "props:stairs.obj", {0.62, 0.6, 0.56}},   {"Torus", "props:torusThin.obj", {0.8, 0.62, 0.2}}};
    std::vector<LibraryItem> items;
    for (const auto& [name, file, colour] : props)
        items.push_back(
            {Format("prop/Basic Props/%s.pp2", name), WriteProp(name, file, "Preview", colour, "parent UNIVERSE")});
    for (const auto& [name, file] : {std::pair{"Chair", "props:chair.obj"}, {"Table", "props:table.obj"}})
        items.push_back(
            {Format("prop/Furniture/%s.pp2", name),
             WriteProp(name, file, "Preview", {0.70, 0.50, 0.31}, "parent UNIVERSE", {}, WriteTextureMap("wood"))});
    Vec neck;  // hair turns and grows about the joint of the head
    for (const JointRow& joint : body.joints)
        if (joint.name == "head") neck = joint.centre * body["scale"];
    for (const auto& [name, set, colour] : kHairs)
        items.push_back({Format("hair/Basic Hair/%s.hr2", name),
                         WriteProp("hair", Format("hair:%s.obj", set).c_str(), "hair", colour, "smartparent head", neck,
                                   WriteTextureMap("hair"))});
    return items;
}

std::vector<PropShape> MakeHairShapes(const std::string& tablePath) {
    const BodyField field(BodyTable(tablePath, {}));
    std::vector<PropShape> shapes;
    for (const auto& hair : kHairs) {
        const BodyTable body(tablePath, {hair.set, "wig"});
        BodyMesh mesh;
        AddHair(mesh, mesh.PartNumber("hair"), body, field);
        shapes.push_back({Format("hair/%s.obj", hair.set), WriteObj(mesh, body["scale"])});
    }
    return shapes;
}
