#include "tools/mkcontent/prop_items.h"

#include "tavex/interchange/figure_text.h"
#include "tools/mkcontent/body_field.h"
#include "tools/mkcontent/hair_locks.h"
#include "tools/mkcontent/shown_names.h"
#include "tools/mkcontent/text.h"

namespace {

constexpr double kPi = std::numbers::pi;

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
        text += WriteChannelText(
            {dial.type, dial.name, ShownName(dial.name), dial.value, dial.minimum, 100000, dial.step, false});
    text += Format("\t\t}\n\tendPoint 0 0.1 0\n\torigin %g %g %g\n\tcustomMaterial 1\n", origin.x, origin.y, origin.z);
    for (const char* kind : {"material", "presetMaterial"})
        text +=
            Format("\t%s %s\n\t\t{\n\t\tKdColor %g %g %g 1\n\t\tKsColor 0.15 0.15 0.15 1\n\t\tNsExponent 25\n%s\t\t}\n",
                   kind, material, colour.x, colour.y, colour.z, picture.c_str());
    return text + Format("\t}\ndoc\n\t{\n\taddActor %s\n\t}\n}\n", name);
}

// A head of hair: a shell over the skull, or down to the shoulders, and locks that lie on it. There is room below it
// for the short hair that figures have themselves.
class HairShape {
  public:
    HairShape(const BodyTable& table, bool isLong) : body(table), field(table), isLong(isLong) {}

    std::string Obj(double scale) {
        constexpr int kAround = 64, kAlong = 20;
        BodyMesh mesh;
        const int part = mesh.PartNumber("hair"), material = mesh.MaterialNumber("hair");
        for (bool isInner : {false, true}) {
            const int first = int(mesh.points.size());
            for (int j = 0; j <= kAlong; ++j) {
                for (int i = 0; i <= kAround; ++i) {
                    const double azimuth = 2 * kPi * i / kAround - kPi;
                    mesh.points.push_back(Place(azimuth, double(j) / kAlong, isInner));
                    mesh.textures.push_back({double(i) / kAround, 0.99 - 0.2 * j / kAlong});
                }
            }
            for (int j = 0; j < kAlong; ++j) {
                for (int i = 0; i < kAround; ++i) {
                    const int at = first + j * (kAround + 1) + i, below = at + kAround + 1;
                    std::array<int, 4> corners = {at, below, below + 1, at + 1};
                    if (isInner) std::reverse(corners.begin(), corners.end());
                    BodyMesh::Face face = {{}, part, material};
                    for (int corner : corners) face.corners.push_back({corner, corner});
                    mesh.faces.push_back(face);
                }
            }
        }
        const int inner = (kAlong + 1) * (kAround + 1), last = kAlong * (kAround + 1);
        for (int i = 0; i < kAround; ++i) {  // the tips
            BodyMesh::Face face = {{}, part, material};
            for (int corner : {last + i, inner + last + i, inner + last + i + 1, last + i + 1})
                face.corners.push_back({corner, corner});
            mesh.faces.push_back(face);
        }
        HairStyle style;
        if (isLong) {
            style = {HairStyle::Comb::Down, 190, 12, kParting, 0, 2.5, 1.25, 1.2, 0.2, 0.8, kEnd, true};
        } else {
            style = {HairStyle::Comb::Forward, 300, 6, 0, 6.5, 1.9, 1.15, 1.2, 0.35, 1, 0, false};
        }
        AddLocks(mesh, part, material, body, field, style);
        return WriteObj(mesh, scale);
    }

  private:
    static constexpr double kParting = 2.5, kEnd = 148;

    // On the skull: 1 at the crown, 0 at the height of the eyes' upper rim, negative below.
    Vec OnSkull(double azimuth, double rise) const {
        const Vec across = {std::sin(azimuth), 0, std::cos(azimuth)};
        const Vec centre = {0, 174 + std::min(rise, 0.0) * 10, 1};
        const double elevation = std::max(rise, 0.0) * kPi / 2;
        return field.Cast(centre, across * std::cos(elevation) + Vec{0, std::sin(elevation), 0});
    }

    Vec Place(double azimuth, double along, bool isInner) const {
        if (azimuth < 0) return Mirrored(Place(-azimuth, along, isInner));  // the field describes the left half
        double low = -1, high = 1;
        const double side = std::abs(Degrees(azimuth));
        const double hang = isLong ? Smooth(50, 78, side) : 0;  // which strands go on below
        // Over the forehead it reaches lower than the man's own hair: that of the women begins there.
        const double fringe = 2.4 * (1 - Smooth(45, 65, side));
        const double own = HairlineAt(body, {std::sin(azimuth), 0, std::cos(azimuth) + body["head.zc"]});
        const double hairline = std::max(own - fringe, 171.5 * hang) - 0.5;
        for (int step = 0; step < 18; ++step) {
            const double middle = (low + high) / 2;
            (OnSkull(azimuth, middle).y > hairline ? high : low) = middle;
        }
        const double onHead = hang > 0 ? 0.62 : 1, t = std::min(along / onHead, 1.0);
        const Vec skin = OnSkull(azimuth, Mix(1.0, low, t));
        const Vec outwards = Normalized(skin - Vec{0, 171, 0.5});

        double thickness = (0.95 + 1.3 * Smooth(0.3, 0.95, outwards.y)) * (hang > 0 ? 1 : 1 - 0.5 * Smooth(0.7, 1, t));
        if (isInner) thickness -= 0.4;
        Vec place = skin + outwards * thickness;
        if (along > onHead && hang > 0) {  // falls from the widest place of the head
            const double fall = (along - onHead) / (1 - onHead);
            const Vec across = {std::sin(azimuth), 0, std::cos(azimuth)};
            place.y -= Mix(2.0, 171 - kEnd - 6, hang) * fall;
            place += across * (0.5 * std::sin(fall * kPi) - 0.8 * fall);
        }
        return isLong ? OverEars(place, isInner ? 0.2 : 0.5) : place;
    }

    const BodyTable& body;
    BodyField field;
    bool isLong;
};

}  // namespace

std::vector<LibraryItem> MakePropItems(const BodyTable& body) {
    const struct {
        const char *name, *file;
        Vec colour;
    } props[] = {
        {"Ball", "props:ball.obj", {0.75, 0.22, 0.18}},      {"Box", "props:box.obj", {0.66, 0.54, 0.38}},
        {"Cane", "props:cane.obj", {0.36, 0.22, 0.13}},      {"Cone", "props:cone.obj", {0.85, 0.45, 0.12}},
        {"Cylinder", "props:cylTex.obj", {0.35, 0.5, 0.62}}, {"Square", "props:square.obj", {0.8, 0.8, 0.78}},
        {"Stairs", "props:stairs.obj", {0.62, 0.6, 0.56}},   {"Torus", "props:torusThin.obj", {0.8, 0.62, 0.2}}};
    std::vector<LibraryItem> items;
    for (const auto& [name, file, colour] : props)
        items.push_back(
            {Format("prop/Basic Props/%s.pp2", name), WriteProp(name, file, "Preview", colour, "parent UNIVERSE")});
    Vec neck;  // hair turns and grows about the joint of the head
    for (const JointRow& joint : body.joints)
        if (joint.name == "head") neck = joint.centre * body["scale"];
    const std::string strands = Format("\t\ttextureMap \"%s\"\n\t\t0 0\n", kHairTexture);
    items.push_back({"hair/Basic Hair/Short.hr2", WriteProp("hair", "hair:short.obj", "hair", {0.42, 0.27, 0.15},
                                                            "smartparent head", neck, strands)});
    items.push_back({"hair/Basic Hair/Long.hr2", WriteProp("hair", "hair:long.obj", "hair", {0.55, 0.33, 0.16},
                                                           "smartparent head", neck, strands)});
    return items;
}

std::vector<PropShape> MakeHairShapes(const BodyTable& body) {
    return {{"hair/short.obj", HairShape(body, false).Obj(body["scale"])},
            {"hair/long.obj", HairShape(body, true).Obj(body["scale"])}};
}
