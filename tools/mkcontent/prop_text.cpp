#include "tools/mkcontent/prop_text.h"

#include "tavex/interchange/figure_text.h"
#include "tools/mkcontent/figure_file.h"
#include "tools/mkcontent/shown_names.h"
#include "tools/mkcontent/text.h"

std::string WritePropBlock(const PropText& prop) {
    std::string text = Format("prop %s\n\t{\n\tstorageOffset 0 0 0\n", prop.name.c_str());
    text += Format(
        "\tobjFileGeom 0 0 :Runtime:Geometries:%s\n\tname %s\n\ton\n\tdynamicsLock 1\n\thidden 0\n\taddToMenu 1\n",
        prop.geometry.c_str(), prop.shownName.c_str());
    text += Format("\t%s\n\tchannels\n\t\t{\n", prop.parent.c_str());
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
    // All between them acts about the joint.
    const auto addOffset = [&](int axis, const char* type, const std::string& name, double value) {
        text += WriteChannel(
            {"xyz"[axis] + std::string(type), name, ShownName(name), float(value), -100000, 100000, 0.004f, true});
    };
    for (int axis = 2; axis >= 0; --axis)
        addOffset(axis, "OffsetA", std::string("origin") + "XYZ"[axis], prop.origin[size_t(axis)]);
    for (const auto& dial : dials) {
        const bool isScale = std::string_view(dial.type).starts_with("propagatingScale");
        text += WriteChannel({dial.type, dial.name, ShownName(dial.name), dial.value, dial.minimum, 100000, dial.step,
                              false, isScale ? prop.growsWith : ""});
    }
    for (int axis = 0; axis < 3; ++axis)
        addOffset(axis, "OffsetB", "xyz"[axis] + std::string("OffB"), 0 - prop.origin[size_t(axis)]);
    text += prop.joint;
    text += Format("\t\t}\n\tendPoint %g %g %g\n\torigin %g %g %g\n\tcustomMaterial 1\n", prop.end.x, prop.end.y,
                   prop.end.z, prop.origin.x, prop.origin.y, prop.origin.z);
    const auto addMaterial = [&](const std::string& name, const Vec& colour, const std::string& picture) {
        const Vec glow = colour * 0.18;
        for (const char* kind : {"material", "presetMaterial"})
            text += Format(
                "\t%s %s\n\t\t{\n\t\tKdColor %g %g %g 1\n\t\tKaColor %g %g %g 1\n\t\tKsColor 0.15 0.15 0.15 1\n"
                "\t\tNsExponent 25\n%s\t\t}\n",
                kind, name.c_str(), colour.x, colour.y, colour.z, glow.x, glow.y, glow.z, picture.c_str());
    };
    addMaterial(prop.material, prop.colour, prop.picture);
    for (const auto& [name, colour] : prop.otherMaterials) addMaterial(name, colour, "");
    return text + "\t}\n";
}

PropText HairText(const std::string& geometry, const Vec& colour, const Vec& joint, const Vec& top) {
    return {"hair", "figureHair", geometry, "hair", colour, WriteTextureMap("hair"), "parent head", joint, top, "head"};
}
