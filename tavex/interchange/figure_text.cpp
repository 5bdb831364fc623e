#include "tavex/interchange/figure_text.h"

#include <cstdarg>
#include <cstdio>

namespace {

// Adds to the text as printf does.
[[gnu::format(printf, 2, 3)]] void Add(std::string& text, const char* format, ...) {
    std::va_list arguments, again;
    va_start(arguments, format);
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    const size_t start = text.size();
    text.resize(start + size_t(length) + 1);
    std::vsnprintf(text.data() + start, size_t(length) + 1, format, again);
    va_end(again);
    text.pop_back();
}

constexpr int kScaleItem = 5, kRotateItem = 9, kTranslateItem = 12, kOffsetBItem = 33, kOffsetItem = 36;
constexpr float kFar = 100000;

int AxisNumber(char letter) {
    return letter - 'x';
}
std::string Small(int axis, const char* rest) {
    return "xyz"[axis] + std::string(rest);
}
std::string Capital(const char* start, int axis) {
    return start + std::string(1, "XYZ"[axis]);
}
// Display names come from the list of channel names, so that they appear in the user's language.
std::string Listed(int item) {
    return "GetStringRes(1028," + std::to_string(item) + ")";
}

// What all channels have in common that say how a joint shapes the skin.
std::string ShapingBody(bool isHidden = true, const char* trackingScale = "1") {
    std::string text;
    Add(text,
        "\t\t\tinitValue 0\n\t\t\thidden %d\n\t\t\tforceLimits 0\n\t\t\tmin -100000\n\t\t\tmax 100000\n"
        "\t\t\ttrackingScale %s\n\t\t\tkeys\n\t\t\t\t{\n\t\t\t\tstatic 0\n\t\t\t\tk 0 0\n\t\t\t\t}\n"
        "\t\t\tinterpStyleLocked 0\n",
        isHidden, trackingScale);
    return text;
}

void AddReach(std::string& text, const std::array<FigurePart::Zone, 2>& reach) {
    text += "\t\t\tsphereMatsRaw\n";
    for (const auto& [centre, radii] : reach) {
        Add(text, "\t\t\t%g 0 0 0\n\t\t\t0 %g 0 0\n\t\t\t0 0 %g 0\n\t\t\t%g %g %g 1\n\n", radii.x, radii.y, radii.z,
            centre.x, centre.y, centre.z);
    }
}

// A bend or the twist at the joint of a part: as it shapes the part itself or, flipped, the skin of its parent.
void AddJointChannel(std::string& text, const FigurePart& part, int axis, bool isTwist, const FigurePart* parent) {
    const bool shapesParent = !parent;
    const std::string name = (shapesParent ? part.name + "_" : "") + (isTwist ? "twist" : "joint") + "xyz"[axis];
    Add(text, "\t\t%s %s\n\t\t\t{\n\t\t\tname %s\n", Capital(isTwist ? "twist" : "joint", axis).c_str(), name.c_str(),
        isTwist && !shapesParent ? "twist" : name.c_str());
    text += ShapingBody();
    if (!isTwist) {
        const auto& angles = part.bendAngles[size_t(axis)];
        Add(text, "\t\t\tangles %f %f %f %f\n", angles[0], angles[1], angles[2], angles[3]);
    }
    Add(text, "\t\t\totherActor %s\n", (shapesParent ? part : *parent).name.c_str());
    if (!isTwist) text += "\t\t\tmatrixActor NULL\n";
    Add(text, "\t\t\tcenter %f %f %f\n", part.joint.x, part.joint.y, part.joint.z);
    if (isTwist) Add(text, "\t\t\tstartPt %f\n\t\t\tendPt %f\n", part.twistStart, part.twistEnd);
    if (shapesParent) text += "\t\t\tflipped\n";
    if (part.reachOnParent && (shapesParent || part.hasReachOnSelf)) AddReach(text, *part.reachOnParent);
    if (!isTwist) {
        text +=
            "\t\t\tdoBulge 0\n\t\t\tposBulgeLeft 0\n\t\t\tposBulgeRight 0\n\t\t\tnegBulgeLeft 0\n"
            "\t\t\tnegBulgeRight 0\n\t\t\tjointMult 1\n";
    }
    text += "\t\t\tcalcWeights\n\t\t\t}\n";
}

bool KeepsItsScaleToItself(const FigurePart& part) {
    return part.scaleOfParent || (part.scaleChange && part.scaleChange->sparesParent);
}

// Carries the scale of a neighbour smoothly into the part: a child, its parent, or one that it only touches.
enum class Neighbour { Child, Parent, Beside };
void AddSmoothScale(std::string& text, const FigurePart& part, const FigurePart& neighbour, Neighbour kind) {
    const auto& given = (kind == Neighbour::Parent ? part : neighbour).scaleChange;
    const int axis = given ? given->axis : AxisNumber(neighbour.order[0]);
    const float c = neighbour.centre[size_t(axis)], p = part.centre[size_t(axis)], third = std::abs(c - p) * 0.333f;
    Add(text, "\t\t%s %s\n\t\t\t{\n\t\t\tname %s\n", Capital("smoothScale", axis).c_str(),
        Capital((neighbour.name + "_smoo").c_str(), axis).c_str(),
        Capital((neighbour.name + "_scale").c_str(), axis).c_str());
    text += ShapingBody();
    const auto& zone = kind == Neighbour::Parent ? part.scaleOfParent : std::nullopt;
    const float low = given ? given->from : std::min(p, c) + third, high = given ? given->to : std::max(p, c) - third;
    if (zone)
        text += "\t\t\tsmoothZones -100 -99 99 100\n";
    else
        Add(text, c >= p ? "\t\t\tsmoothZones -100 -99 %f %f\n" : "\t\t\tsmoothZones %f %f 99 100\n", low, high);
    Add(text, "\t\t\totherActor %s\n", neighbour.name.c_str());
    if (kind == Neighbour::Parent) text += "\t\t\tflipped\n";
    if (zone) AddReach(text, *zone);
    if (kind == Neighbour::Beside && part.reachOnParent) AddReach(text, *part.reachOnParent);
    if (kind == Neighbour::Child && neighbour.scaleSpares) AddReach(text, *neighbour.scaleSpares);
    text += "\t\t\tcalcWeights\n\t\t\t}\n";
}

// The joint's place before and after the channels that turn and scale around it.
std::string WriteOffsetsBefore(const Vector3& joint) {
    std::string text;
    for (int axis : {2, 1, 0}) {
        text += WriteChannel({Small(axis, "OffsetA"), Small(axis, "Offset"), Listed(kOffsetItem + axis),
                              joint[size_t(axis)], -kFar, kFar, 0.004f, true});
    }
    return text;
}
std::string WriteOffsetsAfter(const Vector3& joint) {
    std::string text;
    for (int axis : {0, 1, 2}) {
        text += WriteChannel({Small(axis, "OffsetB"), Small(axis, "TranB"), Listed(kOffsetBItem + axis),
                              -joint[size_t(axis)], -kFar, kFar, 0.004f, true});
    }
    return text;
}

std::string WriteTranslations(bool isHidden) {
    std::string text;
    for (int axis : {0, 1, 2}) {
        text += WriteChannel({Capital("translate", axis), Small(axis, "tran"), Listed(kTranslateItem + axis), 0, -kFar,
                              kFar, 0.002f, isHidden});
    }
    return text;
}

std::string WriteBody(const Vector3& pivot) {
    std::string text =
        "actor BODY\n\t{\n\tname    GetStringRes(1024,1)\n\toff\n\tbend 1\n\tdynamicsLock\t\t1\n\thidden\t\t0\n"
        "\taddToMenu\t1\n\tincludeInDepthCue\t\t1\n\tparent UNIVERSE\n\tchannels\n\t\t{\n";
    text += WriteOffsetsBefore({});
    text += WriteChannel({"propagatingScale", "scale", Listed(kScaleItem), 1, 0.001f, kFar, 0.004f, false});
    for (int axis : {0, 1, 2}) {
        text += WriteChannel({Capital("propagatingScale", axis), Small(axis, "Scale"), Listed(kScaleItem + 1 + axis), 1,
                              0.001f, kFar, 0.004f, false});
    }
    for (int axis : {1, 0, 2}) {
        text += WriteChannel(
            {Capital("rotate", axis), Small(axis, "rot"), Listed(kRotateItem + axis), 0, -kFar, kFar, 1, false});
    }
    text += WriteTranslations(false);
    text += WriteOffsetsAfter({});
    Add(text, "\t\t}\n\tendPoint %f %f %f\n\torigin %f %f %f\n\tdisplayOrigin\t\t0\n\tcustomMaterial\t0\n\t}\n\n",
        pivot.x, pivot.y, pivot.z + 0.25f, pivot.x, pivot.y, pivot.z);
    return text;
}

std::string WritePart(const FigureDescription& figure, int index) {
    const FigurePart& part = figure.parts[size_t(index)];
    const FigurePart* parent = part.parent >= 0 ? &figure.parts[size_t(part.parent)] : nullptr;

    std::string text;
    Add(text,
        "actor %s\n\t{\n\tname    %s\n\ton\n\tbend %d\n\tdynamicsLock\t\t%d\n\thidden\t\t0\n\taddToMenu\t1\n"
        "\tincludeInDepthCue\t\t1\n\tparent\t%s\n\tchannels\n\t\t{\n",
        part.name.c_str(), (part.displayName.empty() ? part.name : part.displayName).c_str(), part.bends,
        !parent || part.stopsDrag, parent ? parent->name.c_str() : "BODY");
    text += part.shapeChannels;

    const auto addScalesOfChildren = [&](bool isBeforeBends) {
        for (const FigurePart& child : figure.parts)
            if (child.parent == index && !child.isRigid && !KeepsItsScaleToItself(child) &&
                child.scaleSpares.has_value() == isBeforeBends)
                AddSmoothScale(text, part, child, Neighbour::Child);
    };
    addScalesOfChildren(true);
    for (const FigurePart& child : figure.parts) {
        if (child.parent != index || child.isRigid) continue;
        AddJointChannel(text, child, AxisNumber(child.order[0]), true, nullptr);
        if (child.isCurve) continue;
        for (size_t i : {1, 2}) AddJointChannel(text, child, AxisNumber(child.order[i]), false, nullptr);
    }

    Add(text, "\t\t%s taper\n\t\t\t{\n\t\t\tname GetStringRes(1028,1)\n",
        Capital("taper", AxisNumber(part.order[0])).c_str());
    text += ShapingBody(false, "0.04") + "\t\t\t}\n";
    addScalesOfChildren(false);
    if (parent && !part.isRigid) AddSmoothScale(text, part, *parent, Neighbour::Parent);
    for (const auto& [touching, other] : figure.seams)
        if (touching == index) AddSmoothScale(text, part, figure.parts[size_t(other)], Neighbour::Beside);

    text += WriteOffsetsBefore(part.joint);
    text += WriteChannel({"scale", "scale", Listed(kScaleItem), 1, 0.1f, kFar, 0.004f, false, part.growsWith});
    for (int axis : {0, 1, 2}) {
        text += WriteChannel({Capital("scale", axis), Small(axis, "Scale"), Listed(kScaleItem + 1 + axis), 1, 0.1f,
                              kFar, 0.004f, false, part.growsWith});
    }
    if (parent && !part.isCurve && !part.isRigid) text += WriteJoint(part, *parent);
    for (char letter : part.order) {
        const int axis = AxisNumber(letter);
        const auto& [minimum, maximum] = part.limits[size_t(axis)];
        const std::string& turn = part.turnNames[size_t(axis)];
        text +=
            WriteChannel({Capital("rotate", axis), Small(axis, "rot"), turn.empty() ? Listed(kRotateItem + axis) : turn,
                          part.turns[size_t(axis)], minimum, maximum, 1, false});
    }
    text += WriteOffsetsAfter(part.joint);
    text += WriteTranslations(parent != nullptr);
    if (part.isCurve) text += WriteChannel({"curve", "curve", Listed(51), 1, -kFar, kFar, 0.002f, false});
    text += part.otherChannels;

    Add(text, "\t\t}\n\tendPoint %f %f %f\n\torigin %f %f %f\n\tdisplayOrigin\t0\n\tcustomMaterial\t0\n", part.end.x,
        part.end.y, part.end.z, part.joint.x, part.joint.y, part.joint.z);
    for (const FigureChain& chain : figure.chains) {
        if (chain.goal != index) continue;
        text += "\tinkyParent  BODY\n";
        if (parent) text += "\tnonInkyParent  " + parent->name + "\n";
        break;
    }
    return text + "\t}\n";
}

std::string WriteChain(const FigureDescription& figure, const FigureChain& chain) {
    std::string text;
    Add(text, "\tinkyChain %s\n\t\t{\n\t\toff\n\t\tname %s\n", chain.name.c_str(), chain.name.c_str());
    for (int link : chain.links) Add(text, "\t\taddLink %s\n", figure.parts[size_t(link)].name.c_str());
    if (chain.goal >= 0) Add(text, "\t\tgoal %s\n", figure.parts[size_t(chain.goal)].name.c_str());
    double weight = 1;
    for (size_t i = 0; i < chain.links.size(); ++i, weight *= chain.weightRatio)
        Add(text, "\t\tlinkWeight %d %f\n", int(i), weight);
    return text + "\t\t}\n";
}

std::string WriteFigureBlock(const FigureDescription& figure) {
    std::string text = "figure \n\t{\n\tname Figure 1\n\troot    BODY\n";
    const auto parentName = [&](const FigurePart& part) {
        return part.parent >= 0 ? figure.parts[size_t(part.parent)].name.c_str() : "BODY";
    };
    for (const FigurePart& part : figure.parts)
        Add(text, "\taddChild  %s\n\t\t\t%s\n", part.name.c_str(), parentName(part));
    for (const FigureProp& each : figure.props)
        Add(text, "\taddChild  %s\n\t\t\t%s\n", each.name.c_str(), figure.parts[size_t(each.parent)].name.c_str());
    if (!figure.parts.empty()) text += "\tdefaultPick " + figure.parts[0].name + "\n";
    text += "\tdisplayOn 1\n";
    for (const FigurePart& part : figure.parts)
        if (part.parent >= 0 && !part.isRigid) Add(text, "\tweld  %s\n\t\t\t%s\n", part.name.c_str(), parentName(part));
    for (const auto* touching : {&figure.seams, &figure.welds})
        for (const auto& [part, other] : *touching)
            Add(text, "\tweld  %s\n\t\t\t%s\n", figure.parts[size_t(part)].name.c_str(),
                figure.parts[size_t(other)].name.c_str());
    for (const FigureChain& chain : figure.chains) text += WriteChain(figure, chain);
    text += "\tallowsBending 1\n\tfigureType 1318 \n\torigFigureType 1318 \n\tcanonType 8 \n";
    text += !figure.materials.empty() ? figure.materials
                                      : "\tmaterial\n\t\t{\n\t\tKdColor 1 0.645182 0.509590 1 \n"
                                        "\t\tKsColor 0.37499 0.296605 0.274937 1 \n\t\t}\n"
                                        "\tpresetMaterial\n\t\t{\n\t\tKdColor 1 1 1 1 \n"
                                        "\t\tKsColor 0.400000 0.400000 0.400000 1 \n\t\t}\n";
    return text + "\t}\n";
}

}  // namespace

std::string WriteJoint(const FigurePart& part, const FigurePart& parent) {
    std::string text;
    for (size_t i : {2, 1}) AddJointChannel(text, part, AxisNumber(part.order[i]), false, &parent);
    AddJointChannel(text, part, AxisNumber(part.order[0]), true, &parent);
    return text;
}

std::string WriteChannel(const ChannelText& channel) {
    std::string text;
    Add(text,
        "\t\t%s %s\n\t\t\t{\n\t\t\tname %s\n\t\t\tinitValue %f\n\t\t\thidden %d\n\t\t\tforceLimits 0\n\t\t\tmin %f\n"
        "\t\t\tmax %f\n\t\t\ttrackingScale %f\n\t\t\tkeys\n\t\t\t\t{\n\t\t\t\tstatic 0\n\t\t\t\tk 0 %f\n\t\t\t\t}\n"
        "\t\t\tinterpStyleLocked 0\n",
        channel.type.c_str(), channel.name.c_str(), channel.displayName.c_str(), channel.value, channel.isHidden,
        channel.minimum, channel.maximum, channel.trackingScale, channel.value);
    if (!channel.factor.empty())
        Add(text, "\t\t\tvalueOpTimes\n\t\t\t\t_NO_FIG_\n\t\t\t\t%s\n\t\t\t\t%s\n", channel.factor.c_str(),
            channel.name.c_str());
    return text + "\t\t\t}\n";
}

std::string WriteFigureText(const FigureDescription& figure) {
    std::string text = "{\nversion\n\t{\n\tnumber 3.0\n\t}\n";
    if (!figure.geometryFile.empty()) text += "figureResFile " + figure.geometryFile + "\n";
    text += "actor BODY\n\t{\n\t}\n";
    for (const FigurePart& part : figure.parts) {
        text += "actor " + part.name + "\n\t{\n\tstorageOffset 0 0 0\n";
        if (!part.customGeometry.empty()) {
            text += "\tgeomCustom \n\t\t{ \n" + part.customGeometry + "\t\t} \n";
        } else if (part.hasSkin && !figure.geometryFile.empty()) {
            text += "\tgeomHandlerGeom 13 " + part.name + "\n";
        }
        text += "\t}\n";
    }
    text += WriteBody(figure.pivot);
    for (size_t i = 0; i < figure.parts.size(); ++i) text += WritePart(figure, int(i));
    for (const FigureProp& each : figure.props) text += each.text;
    text += WriteFigureBlock(figure);
    return text + "\tsetGeomHandlerOffset 0 0.3487 0\n}\n";
}
