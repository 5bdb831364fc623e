#include "tools/mkcontent/figure_file.h"

#include <stdexcept>

#include "tavex/interchange/figure_text.h"
#include "tools/mkcontent/prop_text.h"
#include "tools/mkcontent/proportions.h"
#include "tools/mkcontent/shown_names.h"
#include "tools/mkcontent/skeleton.h"
#include "tools/mkcontent/text.h"

namespace {

// Thigh and upper arm turn to the goal first. Knee and elbow then fold to the side on which they lie at rest.
constexpr double kLinkWeightRatio = 0.001;

constexpr const char* kDragStops[] = {"Hand", "Foot"};

float InTurn(double degrees) {
    degrees = std::fmod(degrees, 360);
    return float(degrees < 0 ? degrees + 360 : degrees);
}

// A bend moves the skin fully within the inner angles around the bone's direction and not at all beyond the outer.
std::array<float, 4> BendAngles(const JointRow& joint, const Vec& direction, int axis, bool isRight) {
    const double angle = Degrees(axis == 0   ? std::atan2(direction.y, -direction.z)
                                 : axis == 1 ? std::atan2(direction.z, direction.x)
                                             : std::atan2(direction.y, direction.x));
    const auto [lowerFull, lowerNone, upperFull, upperNone] = joint.bend;
    double below[2] = {upperFull, upperNone}, above[2] = {upperFull, upperNone};
    if (axis == 2) std::copy_n(&joint.bend[0], 2, isRight ? above : below);  // seen in a mirror, angles run backwards
    return {InTurn(angle + above[1]), InTurn(angle + above[0]), InTurn(angle - below[0]), InTurn(angle - below[1])};
}

// A little light comes from everywhere: what no lamp reaches is not black. Skin glows with the blood below it.
std::string WriteMaterials(const BodyTable& body, const std::vector<MaterialRow>& materials) {
    std::string text;
    for (const char* keyword : {"material", "presetMaterial"}) {
        for (const auto& [name, colour, shine, hardness] : materials) {
            const bool isFlesh = name == "skin" || name == "lips" || name == "nails" || name == "nipples";
            const Vec glow = Times(colour, isFlesh ? Vec{0.23, 0.19, 0.17} : Vec{0.18, 0.18, 0.18});
            text += Format("\t%s %s\n\t\t{\n\t\tKdColor %g %g %g 1 \n\t\tKsColor %g %g %g 1 \n", keyword, name.c_str(),
                           colour.x, colour.y, colour.z, shine, shine, shine);
            text += Format("\t\tKaColor %g %g %g 1 \n", glow.x, glow.y, glow.z);
            text += Format("\t\tTextureColor 1 1 1 1 \n\t\tNsExponent %g \n", hardness);
            if (hardness > 45) text += "\t\tksIgnoreTexture 1 \n";  // what is wet mirrors the lamps in their own colour
            if (body.pictures.contains(name)) text += WriteTextureMap(body.pictures.at(name));
            text += "\t\t}\n";
        }
    }
    return text;
}

class FigureMaker {
  public:
    FigureMaker(const BodyTable& table, const BodyModel& bodyModel)
        : body(table), model(bodyModel), mesh(bodyModel.mesh), proportions(table), scale(table["scale"]) {}

    FigureDescription Make(const std::string& geometryFile) {
        figure.geometryFile = geometryFile;
        for (const JointRow& joint : body.joints)
            if (!joint.isPaired) AddPart(joint, "", false);
        for (const char* side : {"l", "r"})
            for (const JointRow& joint : body.joints)
                if (joint.isPaired) AddPart(joint, side, side[0] == 'r');
        for (size_t i = 0; i < figure.parts.size(); ++i) PlaceEnd(int(i));
        for (const ChainRow& chain : body.chains) {
            FigureChain& added = figure.chains.emplace_back();
            added.name = chain.name;
            added.weightRatio = kLinkWeightRatio;
            for (const std::string& link : chain.parts) added.links.push_back(PartNumber(link));
            added.goal = added.links.back();
            added.links.pop_back();
        }
        for (const char* collar : {"lCollar", "rCollar"})
            if (mesh.HasFacesOf(collar)) figure.seams.push_back({PartNumber(collar), PartNumber("neck")});
        figure.materials = WriteMaterials(body, body.materials);
        return figure;
    }

  private:
    int PartNumber(const std::string& name) const {
        for (size_t i = 0; i < figure.parts.size(); ++i)
            if (figure.parts[i].name == name) return int(i);
        throw std::runtime_error("the figure has no part " + name);
    }

    Vector3 Placed(const Vec& point) const { return ToFloat(proportions(point) * scale); }

    FigurePart::Zone PlacedZone(const Ellipsoid& zone, bool isRight) const {
        FigurePart::Zone placed;
        const Vec centre = isRight ? Mirrored(zone.centre) : zone.centre;
        placed.centre = Placed(centre);
        for (size_t axis = 0; axis < 3; ++axis) {
            Vec step;
            step[axis] = zone.radii[axis];
            placed.radii[axis] = std::abs(Placed(centre + step)[axis] - Placed(centre - step)[axis]) / 2;
        }
        return placed;
    }

    void AddPart(const JointRow& joint, const std::string& side, bool isRight) {
        FigurePart part;
        part.name = side + joint.name;
        const std::string shownSide = side.empty() ? "" : isRight ? "Right " : "Left ";
        part.displayName = joint.shownName.empty() ? ShownName(part.name) : shownSide + joint.shownName;
        std::ranges::transform(joint.turnNames, part.turnNames.begin(), ShownName);
        part.turns = ToFloat(isRight ? -Mirrored(joint.turns) : joint.turns);
        part.isRigid = joint.isRigid;
        part.isCurve = joint.isCurve;
        std::copy_n(joint.order.begin(), 3, part.order.begin());
        const bool isParentPaired = std::isupper(static_cast<unsigned char>(joint.parent[0]));
        if (!joint.parent.empty()) part.parent = PartNumber((isParentPaired ? side : "") + joint.parent);
        const Vec direction = isRight ? Mirrored(joint.direction) : joint.direction;
        part.joint = Placed(isRight ? Mirrored(joint.centre) : joint.centre);
        directions.push_back(ToFloat(direction));
        for (int axis = 0; axis < 3; ++axis) {
            part.bendAngles[size_t(axis)] = BendAngles(joint, direction, axis, isRight);
            const auto [minimum, maximum] = joint.limits[size_t(axis)];
            part.limits[size_t(axis)] = isRight && axis != 0 ? std::array{float(-maximum), float(-minimum)}
                                                             : std::array{float(minimum), float(maximum)};
        }
        if (joint.reachOnParent) {
            const auto& [inner, outer] = *joint.reachOnParent;
            part.reachOnParent = {PlacedZone(inner, isRight), PlacedZone(outer, isRight)};
            part.hasReachOnSelf = joint.hasReachOnSelf;
        }
        const auto placeOn = [&](int axis, double place) {
            Vec point = joint.centre;
            point[size_t(axis)] = place;
            return Placed(isRight ? Mirrored(point) : point)[size_t(axis)];
        };
        if (joint.twist) {  // given on the axis of the bone
            part.twistStart = placeOn(joint.order[0] - 'x', (*joint.twist)[0]);
            part.twistEnd = placeOn(joint.order[0] - 'x', (*joint.twist)[1]);
        }
        if (const auto& change = joint.scaleChange) {
            const float from = placeOn(change->axis, change->from), to = placeOn(change->axis, change->to);
            part.scaleChange = {change->axis, std::min(from, to), std::max(from, to), change->sparesParent};
        }
        if (joint.isPaired && !isParentPaired && joint.reachOnParent && part.scaleChange &&
            !part.scaleChange->sparesParent) {  // the other side of the parent follows its twin
            const auto& [inner, outer] = *joint.reachOnParent;
            part.scaleSpares = {PlacedZone(inner, !isRight), PlacedZone(outer, !isRight)};
        }
        if (const auto& zone = joint.scaleOfParent)
            part.scaleOfParent = {PlacedZone((*zone)[0], isRight), PlacedZone((*zone)[1], isRight)};
        if (!joint.growsWith.empty()) part.growsWith = side + joint.growsWith;
        part.stopsDrag = std::ranges::count(kDragStops, joint.name);
        hasTwist.push_back(joint.twist.has_value());
        if (joint.name == "Hand" && mesh.HasFacesOf("lThumb1")) {
            for (const auto& [dial, shown] :
                 {std::pair{"handGrasp", "Grasp"}, {"thumbGrasp", "Thumb Grasp"}, {"handSpread", "Spread"}})
                part.otherChannels += WriteChannel({dial, dial, shown, 0, -50, 90, 1, false});
        }

        if (joint.name == "head") part.shapeChannels = Faces();

        const auto found = std::find(mesh.parts.begin(), mesh.parts.end(), part.name);
        if (found == mesh.parts.end()) throw std::runtime_error("the mesh has no part " + part.name);
        Vec low = {1e9, 1e9, 1e9}, high = -low;
        float reach = 0;
        for (const BodyMesh::Face& face : mesh.faces) {
            if (face.part != int(found - mesh.parts.begin())) continue;
            for (const BodyMesh::Corner& corner : face.corners) {
                const Vec point = mesh.points[size_t(corner.point)] * scale;
                for (size_t axis = 0; axis < 3; ++axis) {
                    low[axis] = std::min(low[axis], point[axis]);
                    high[axis] = std::max(high[axis], point[axis]);
                }
                reach = std::max(reach, Dot(ToFloat(point) - part.joint, directions.back()));
            }
        }
        part.centre = ToFloat((low + high) * 0.5);
        part.end = part.joint + directions.back() * reach;
        figure.parts.push_back(std::move(part));
    }

    // The dials of the face. Their points are counted as in the mesh of the head alone.
    std::string Faces() const {
        const int head = int(std::find(mesh.parts.begin(), mesh.parts.end(), "head") - mesh.parts.begin());
        std::vector<int> numbers(mesh.points.size(), -1);
        for (const BodyMesh::Face& face : mesh.faces)
            for (const BodyMesh::Corner& corner : face.corners)
                if (face.part == head) numbers[size_t(corner.point)] = 0;
        int count = 0;
        for (int& number : numbers)
            if (number == 0) number = count++;

        std::string text;
        for (const FaceMorph& morph : model.morphs) {
            std::string deltas;
            int moved = 0;
            for (const auto& [point, move] : morph.deltas) {
                if (numbers[size_t(point)] < 0) continue;
                const Vec d = move * scale;
                deltas += Format("\t\t\t\td %d %.7g %.7g %.7g \n", numbers[size_t(point)], d.x, d.y, d.z);
                ++moved;
            }
            std::string channel = WriteChannel({"targetGeom", morph.name, morph.name, 0, 0, 1, 0.02f, false});
            channel.resize(channel.rfind("\t\t\t}"));
            text += channel +
                    Format("\t\t\tindexes %d\n\t\t\tnumbDeltas %d\n\t\t\tdeltas \n\t\t\t\t{ \n", moved, count) +
                    deltas + "\t\t\t\t} \n\t\t\t}\n";
        }
        return text;
    }

    // A part ends where the part begins that goes on in its direction; the last ones end with their skin.
    void PlaceEnd(int index) {
        FigurePart& part = figure.parts[size_t(index)];
        float straightest = 0.8f;
        for (const FigurePart& child : figure.parts) {
            if (child.parent != index || child.isRigid) continue;
            const float straightness = Dot(Normalized(child.joint - part.joint), directions[size_t(index)]);
            if (straightness <= straightest) continue;
            straightest = straightness;
            part.end = child.joint;
        }
        if (hasTwist[size_t(index)]) return;
        const size_t axis = size_t(part.order[0] - 'x');
        part.twistStart = part.joint[axis];
        part.twistEnd = part.end[axis];
    }

    const BodyTable& body;
    const BodyModel& model;
    const BodyMesh& mesh;
    Proportions proportions;
    double scale;
    FigureDescription figure;
    std::vector<Vector3> directions;
    std::vector<bool> hasTwist;
};

}  // namespace

std::string WriteTextureMap(const std::string& picture) {
    return "\t\ttextureMap \":Runtime:textures:" + picture + ".png\"\n\t\t\t\t0 0 \n";
}

std::string WriteFigureFile(const BodyTable& body, const BodyModel& model, const std::string& geometryFile,
                            const std::string& hairFile) {
    FigureDescription figure = FigureMaker(body, model).Make(geometryFile);
    if (!hairFile.empty()) {
        const auto head = std::ranges::find(figure.parts, "head", &FigurePart::name);
        const auto colour = std::ranges::find(body.materials, "hair", &MaterialRow::name)->colour;
        PropText hair = HairText(hairFile, colour, {head->joint.x, head->joint.y, head->joint.z},
                                 {head->end.x, head->end.y, head->end.z});
        // A turn of the head spreads over the whole neck.
        const FigurePart& neck = figure.parts[size_t(head->parent)];
        FigurePart joint = *head;
        joint.order = {'y', 'x', 'z'};  // as the hair turns
        joint.twistStart = neck.joint.y;
        hair.joint = WriteJoint(joint, neck);
        figure.props.push_back({hair.name, int(head - figure.parts.begin()), WritePropBlock(hair)});
    }
    return WriteFigureText(figure);
}

// It has the joints of the body, so that both bend alike. Those without cloth stay where they bend that of a neighbour.
// Shoes hang on no part: so they are where the feet are, however long the legs.
std::string WriteGarmentFile(const BodyTable& body, const BodyModel& dressed, const BodyMesh& garment,
                             const std::string& geometryFile) {
    const FigureDescription whole = FigureMaker(body, dressed).Make(geometryFile);
    FigureDescription figure = {.geometryFile = geometryFile};
    std::map<int, int> kept;
    for (size_t i = 0; i < whole.parts.size(); ++i) {
        FigurePart part = whole.parts[i];
        part.hasSkin = garment.HasFacesOf(part.name);
        if (!part.hasSkin && (part.parent < 0 || !garment.HasFacesOf(whole.parts[size_t(part.parent)].name))) continue;
        part.parent = kept.contains(part.parent) ? kept[part.parent] : -1;
        part.shapeChannels.clear();
        kept[int(i)] = int(figure.parts.size());
        figure.parts.push_back(std::move(part));
    }
    for (const auto& [part, other] : whole.seams)
        if (kept.contains(part) && kept.contains(other)) figure.seams.push_back({kept[part], kept[other]});
    std::vector<MaterialRow> cloth = body.materials;
    std::erase_if(cloth, [&](const MaterialRow& row) { return !std::ranges::count(garment.materials, row.name); });
    figure.materials = WriteMaterials(body, cloth);
    return WriteFigureText(figure);
}

std::string WriteStandardHierarchy(const BodyTable& body) {
    const Skeleton skeleton(body);
    std::string text = "{\nfigure\n\t{\n\tname Standard Figure\n\troot BODY\n";
    for (const std::string& part : skeleton.Parts()) {
        const std::string parent = skeleton.ParentOf(part);
        text += Format("\taddChild %s\n\t\t\t%s\n", part.c_str(), parent.empty() ? "BODY" : parent.c_str());
    }
    return text + "\t}\n}\n";
}

std::string WriteStandardOrders(const BodyTable& body) {
    const Skeleton skeleton(body);
    std::string text = "# depth, part, order of its rotations\n";
    for (const std::string& part : skeleton.Parts()) {
        int depth = 1;
        for (std::string above = skeleton.ParentOf(part); !above.empty(); above = skeleton.ParentOf(above)) ++depth;
        text += Format("%d %s %s\n", depth, part.c_str(), skeleton.Joint(part).order.c_str());
    }
    return text;
}
