#include "tools/mkcontent/prop_items.h"

#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/figure_file.h"
#include "tools/mkcontent/hair.h"
#include "tools/mkcontent/prop_text.h"
#include "tools/mkcontent/skeleton.h"
#include "tools/mkcontent/text.h"

namespace {

std::string WriteProp(const PropText& prop) {
    return "{\nversion\n\t{\n\tnumber 4\n\t}\n" + WritePropBlock(prop) +
           Format("doc\n\t{\n\taddActor %s\n\t}\n}\n", prop.name.c_str());
}

// It turns and grows about its own middle, not about the chair.
void StandAt(const Vec& place, PropText& prop) {
    prop.origin += place * kCentimetre;
    prop.end += place * kCentimetre;
}

constexpr struct {
    const char *name, *set;
    Vec colour;
    bool isOld = true;  // scenes that were saved before may have it
} kHairs[] = {{"Short", "shorthair", {0.24, 0.19, 0.16}},
              {"Bob", "bob", {0.78, 0.62, 0.38}},
              {"Long", "longhair", {0.52, 0.27, 0.14}},
              {"Parted", "parted", {0.40, 0.29, 0.20}},
              {"Swept Back", "sweptback", {0.17, 0.14, 0.13}, false},
              {"Fringe", "fringe", {0.30, 0.17, 0.11}, false}};

// As far as the skin reaches in the direction of the part.
Vec TopOfHead(const BodyTable& body, const JointRow& head) {
    const BodyField field(body);
    double reach = 0;
    for (double x = -0.5; x <= 0.5; x += 0.1)
        for (double z = -0.5; z <= 0.5; z += 0.1)
            reach = std::max(
                reach,
                Dot(field.Cast(head.centre, Normalized(head.direction + Vec{x, 0, z})) - head.centre, head.direction));
    return head.centre + head.direction * reach;
}

}  // namespace

std::vector<LibraryItem> MakePropItems(const BodyTable& body) {
    const struct {
        const char *name, *file;
        Vec colour;
    } props[] = {{"Ball", "props:ball.obj", {0.75, 0.22, 0.18}},    {"Box", "props:box.obj", {0.66, 0.54, 0.38}},
                 {"Cane", "props:cane.obj", {0.78, 0.56, 0.32}},    {"Cone", "props:cone.obj", {0.85, 0.45, 0.12}},
                 {"Cup", "props:cup.obj", {0.82, 0.84, 0.82}},      {"Cylinder", "props:cylTex.obj", {0.35, 0.5, 0.62}},
                 {"Square", "props:square.obj", {0.8, 0.8, 0.78}},  {"Stairs", "props:stairs.obj", {0.62, 0.6, 0.56}},
                 {"Torus", "props:torusThin.obj", {0.8, 0.62, 0.2}}};
    std::vector<LibraryItem> items;
    for (const auto& [name, file, colour] : props)
        items.push_back({Format("prop/Basic Props/%s.pp2", name), WriteProp({name, name, file, "Preview", colour})});
    for (const auto& [name, file] :
         {std::pair{"Chair", "props:chair.obj"}, {"Stool", "props:stool.obj"}, {"Table", "props:table.obj"}}) {
        PropText wooden = {name, name, file, "Preview", {0.70, 0.50, 0.31}, WriteTextureMap("wood")};
        if (wooden.name == "Table") StandAt(kTablePlace, wooden);
        items.push_back({Format("prop/Furniture/%s.pp2", name), WriteProp(wooden)});
    }
    PropText book = {"Book", "Book", "props:book.obj", "Preview", {0.42, 0.12, 0.11}};
    book.otherMaterials = {{"Pages", {0.90, 0.87, 0.78}}};
    items.push_back({"prop/Basic Props/Book.pp2", WriteProp(book)});
    PropText lamp = {"Lamp", "Lamp", "props:lamp.obj", "Preview", {0.20, 0.19, 0.18}};
    lamp.otherMaterials = {{"Shade", {0.93, 0.86, 0.70}}};
    StandAt(kLampPlace, lamp);
    items.push_back({"prop/Furniture/Lamp.pp2", WriteProp(lamp)});
    const JointRow head = Skeleton(body).Joint("head");
    const Vec joint = head.centre * body["scale"], top = TopOfHead(body, head) * body["scale"];
    for (const auto& [name, set, colour, isOld] : kHairs) {
        PropText hair = HairText(Format("heads:%s.obj", set), colour, joint, top);
        hair.shownName = hair.name;
        hair.parent = "smartparent head";
        hair.growsWith.clear();  // until the program knows whose head it is
        items.push_back({Format("hair/Basic Hair/%s.hr2", name), WriteProp(hair)});
    }
    return items;
}

std::vector<PropShape> MakeHairShapes(const std::string& tablePath) {
    const BodyField field(BodyTable(tablePath, {}));
    std::vector<PropShape> shapes;
    for (const auto& hair : kHairs) {
        const BodyTable body(tablePath, {hair.set, "wig"});
        shapes.push_back({Format("heads/%s.obj", hair.set), WriteObj(CombFineHair(body, field), body["scale"])});
        if (!hair.isOld) continue;

        // Morphs in scenes that were saved before fit only these numbers of points. In the oldest, heads have hair of
        // their own, which is to stay below.
        BodyMesh mesh = CombHair(body, field);
        mesh.Add(LineHair(body, field));
        shapes.push_back({Format("people/%s.obj", hair.set), WriteObj(mesh, body["scale"])});
        const BodyTable wide(tablePath, {hair.set, "widewig"});
        shapes.push_back({Format("hair/%s.obj", hair.set), WriteObj(CombHair(wide, field), wide["scale"])});
    }
    return shapes;
}
