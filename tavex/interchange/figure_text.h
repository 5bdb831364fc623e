// The text of a figure file: parts with their joints and channels, parent links, inverse kinematics and materials.
// Records in, text out: whoever makes figures, from a hierarchy of joints or from tables, writes the same file.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "tavex/base/math_types.h"

// One dial of an actor, in the form that all scene files share.
struct ChannelText {
    std::string type, name, displayName;
    float value = 0, minimum = -100000, maximum = 100000, trackingScale = 0.004f;
    bool isHidden = false;
    std::string factor;  // the actor whose dial of the same name multiplies it
};
std::string WriteChannel(const ChannelText& channel);

struct FigurePart {
    struct Zone {
        Vector3 centre, radii;
    };

    std::string name;
    std::string displayName;                      // without one users read the name
    std::array<std::string, 3> turnNames;         // of the dials about x, y and z, likewise
    std::array<char, 3> order = {'x', 'y', 'z'};  // of its rotations; the first turns the part around its own axis
    Vector3 turns;                                // in degrees about x, y and z, as a new figure stands
    int parent = -1;
    Vector3 joint, end, centre;
    float twistStart = 0.02f, twistEnd = 0.07f;  // along the first axis
    // Where its scale goes over into its parent's; without it between the middles of the two, along their first axes.
    struct ScaleChange {
        int axis;
        float from, to;
        bool sparesParent;  // all of it lies within the part, which may have others beside it
    };
    std::optional<ScaleChange> scaleChange;
    std::optional<std::array<Zone, 2>>
        scaleOfParent;  // in place of it: all within the first, nothing outside the second
    // Its scale also reaches the parent's skin, before that bends, as a skirt over a thigh: nothing within the first,
    // all outside the second.
    std::optional<std::array<Zone, 2>> scaleSpares;
    std::string growsWith;  // the part whose scales multiply its own
    // By axis: the angles around the joint between which a bend is full and falls off.
    std::array<std::array<float, 4>, 3> bendAngles = {{{315, 225, 135, 45}, {315, 225, 135, 45}, {315, 225, 135, 45}}};
    std::array<std::array<float, 2>, 3> limits = {{{-360000, 360000}, {-360000, 360000}, {-360000, 360000}}};
    std::optional<std::array<Zone, 2>> reachOnParent;  // moving the parent's skin fades out between the two
    bool hasReachOnSelf = false;                       // and so does moving the part's own skin

    std::string customGeometry;  // its own mesh as scene text; without it the group of its name in the figure's mesh
    std::string shapeChannels;   // more dials, as text: those that change the skin before the joints bend it,
    std::string otherChannels;   // and those that come last
    bool isCurve = false;
    bool stopsDrag = false;  // it holds still when a part below it is dragged
    bool bends = true;       // at its joints; the user may switch it off and on
    bool isRigid = false;    // turns without bending its own or its parent's skin, as an eye does
    bool hasSkin = true;     // a group of the figure's mesh has its name
};

struct FigureChain {
    std::string name;
    std::vector<int> links;  // parts, from the root of the limb on
    int goal = -1;
    double weightRatio = 0.2;  // of each link to the one before
};

// What a part carries, as its hair.
struct FigureProp {
    std::string name;
    int parent = 0;
    std::string text;  // its block
};

struct FigureDescription {
    std::string geometryFile;  // colon path of the mesh that holds the parts as groups; empty when each brings its own
    std::vector<FigurePart> parts;
    Vector3 pivot = {0, 0.74f, 0};  // around which the whole figure turns and grows
    std::vector<FigureProp> props;
    std::vector<FigureChain> chains;
    std::vector<std::array<int, 2>> seams;  // a part that also follows another than its parent where they touch
    std::vector<std::array<int, 2>> welds;  // parts side by side that only stay together where they touch
    std::string materials;                  // material blocks as text; empty writes plain skin
};
std::string WriteFigureText(const FigureDescription& figure);
std::string WriteJoint(const FigurePart& part, const FigurePart& parent);  // as it bends the part, or what that wears
