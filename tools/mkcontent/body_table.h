// A body as numbers: the forms of which it is made, the net that is laid over it, joints, materials and faces.
//
// The table is a text of one statement a line (content/figure.par). A later statement with the name of an earlier one
// replaces it in its place, so that a variant ("set woman ... endset") says only what is different.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "tools/mkcontent/vectors.h"

// What belongs to one side only is told apart, so that fingers don't melt into each other.
enum class FormGroup { Body, Head, Arm, Leg, Thumb, Index, Mid, Ring, Pinky, Toe0, Toe1, Toe2, Toe3, Toe4 };

// A tube along an axis whose cross-section changes from station to station.
struct Loft {
    struct Station {
        double place = 0;
        std::array<double, 8> shape = {};  // centre u, v; half-widths u-, u+, v-, v+; exponents for v > 0 and v < 0
    };
    int axis = 1;
    std::vector<Station> stations;
};
struct Cone {
    Vec from, to;
    double fromRadius = 1, toRadius = 1;
};
struct Ellipsoid {
    Vec centre, radii = {1, 1, 1}, degrees;
};

struct Form {
    std::string name;
    FormGroup group = FormGroup::Body;
    double blend = 1;     // radius within which it flows into the forms before it
    bool isLate = false;  // joins after the bumps
    std::variant<Loft, Cone, Ellipsoid> shape;
};

// Moves the surface out, or in: around a point, or along a line.
struct Bump {
    std::string name;
    double height = 0;
    Ellipsoid spot;
    std::vector<Vec> line;
    double startRadius = 1, endRadius = 1;
};

struct JointRow {
    std::string name, parent;  // names of the left side have no l in front
    bool isPaired = false;
    Vec centre, direction;
    std::array<double, 4> bend = {};  // degrees from the direction: lower side full to, none from; upper side likewise
    std::string order;
    std::array<std::array<double, 2>, 3> limits = {};
    std::optional<std::array<double, 2>> twist;             // from where to where along the bone
    std::optional<std::array<Ellipsoid, 2>> reachOnParent;  // how far the bend reaches into the parent
    bool hasReachOnSelf = false;                            // and into the part
    struct ScaleChange {
        int axis;
        double from, to;
        bool sparesParent;
    };
    std::optional<ScaleChange> scaleChange;  // where the parent's scale goes over into its own
    std::optional<std::array<Ellipsoid, 2>> scaleOfParent;
    std::string growsWith;  // the part whose scales multiply its own
    std::string shownName;  // without its side; empty when the program's texts have it
    std::array<std::string, 3> turnNames = {"xrot", "yrot", "zrot"};
    Vec turns;  // degrees about x, y and z, as a new figure stands
    bool isRigid = false, isCurve = false;
    std::optional<std::array<Vec, 2>>
        cut;  // of a skin without rings: a place on the part's border, and which way it lies
};
struct ChainRow {
    std::string name;
    std::vector<std::string> parts;  // the last is the goal
};
struct SoleRow {  // a place that may touch the ground
    std::string part;
    Vec place;
};
struct MaterialRow {
    std::string name;
    Vec colour;
    double shine = 0, hardness = 1;
};
struct TextureRow {  // where on the texture sheet a part lies
    std::string part;
    Vec from, to, middle;
    double cap = 0;
    std::array<double, 4> place = {};
    double focus = 1;  // how many times more room the middle gets
};
struct MorphRow {
    std::string name, anchor, side;
    Vec centre, radii, offset;
    bool isMirrored = false;

    std::vector<std::string> Dials() const;  // one, or the left and the right one
};

class BodyTable {
  public:
    // Throws std::runtime_error with the place of what it does not understand.
    BodyTable(const std::string& path, const std::vector<std::string>& variants);
    void Amend(const std::string& path, const std::vector<std::string>& variants);  // with a further table

    double operator[](std::string_view name) const;
    int Int(std::string_view name) const { return int(std::lround((*this)[name])); }
    const std::vector<double>& List(std::string_view name) const;
    bool Has(std::string_view list) const { return lists.contains(list) && !List(list).empty(); }

    std::vector<Form> forms;
    std::vector<Bump> bumps;
    std::vector<JointRow> joints;
    std::vector<ChainRow> chains;
    std::vector<SoleRow> soles;
    std::vector<MaterialRow> materials;
    std::map<std::string, std::string> pictures;  // by material
    std::vector<TextureRow> textures;
    std::vector<MorphRow> morphs;

  private:
    void Read(const std::vector<std::string>& words);
    void ReadForm(const std::vector<std::string>& words);
    void ReadJoint(const std::vector<std::string>& words);
    void ReadMorph(const std::vector<std::string>& words);
    JointRow& Joint(std::string_view name);

    std::map<std::string, double, std::less<>> values;
    std::map<std::string, std::vector<double>, std::less<>> lists;
    Loft* openLoft = nullptr;
};

std::string WithBlanks(std::string name);                 // for underscores
std::vector<std::string> Words(const std::string& line);  // up to a #
std::vector<double> Numbers(const std::vector<std::string>& words, size_t first, size_t count = SIZE_MAX);
