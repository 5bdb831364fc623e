#include "tavex/interchange/figure_builder.h"

#include <set>

#include "classlib/failure.h"
#include "platform/files.h"
#include "platform/moved_files.h"
#include "platform/paths.h"
#include "platform/short_names.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/interchange/joint_hierarchy_reader.h"
#include "tavex/interchange/obj_writer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh_editing.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int kFigureGeometryId = 13;
constexpr int16_t kGeometryNotOpened = 37, kGroupMissing = 50, kPartFileMissing = 51;
constexpr int16_t kSeveralRoots = 6;

BoundingBox BoxOf(const GeomMesh& mesh) {
    BoundingBox box;
    Vector3 centre;
    GeomFaceBounds(&mesh, &box.minimum, &box.maximum, &centre);
    return box;
}

std::string InlineText(const GeomMesh& mesh) {
    SceneWriter out;
    WriteInlineGeometry(out, mesh);
    return out.Text();
}

// Who writes a hierarchy names models as the host does, and has them beside it.
std::string FindModel(const std::string& name, const std::string& folder) {
    const std::string path = ProgramFilePath(name.starts_with('/') ? host::WindowsPath(name) : name);
    const std::string besideHierarchy = host::FileExists(path.c_str()) ? "" : host::FindMovedFile(path, {folder});
    return besideHierarchy.empty() ? path : besideHierarchy;
}

size_t TwistAxis(const FigurePart& part) {
    return size_t(part.order[0] - 'x');
}

// Whether a garment's part, which may cover little of it, lies at a part of a body.
bool LiesAt(const BoundingBox& garment, actor& part) {
    const Vector3 joint = MatrixTransformPoint(part.origin, part.displayMatrix);
    BoundingBox body = part.WorldBounds();
    ExtendBounds(&joint, 1, &body);
    const Vector3 middle = (garment.minimum + garment.maximum) * 0.5f;
    Vector3 nearest;
    for (size_t side = 0; side < 3; ++side)
        nearest[side] = std::clamp(middle[side], body.minimum[side], body.maximum[side]);
    return Length(nearest - middle) <= Length(garment.maximum - garment.minimum) / 2;
}

// The first dial turns an object about its own length. Those of a figure turn about the scene's axes: there it is the
// one that lies nearest to that length.
void TakeOrderFromOwnAxes(FigurePart& part, const BoundingBox& box, const Matrix4& place) {
    const auto sideAt = [&](size_t side) { return Vector3{place[4 * side], place[4 * side + 1], place[4 * side + 2]}; };
    const auto lengthOf = [&](size_t side) { return Length(sideAt(side)) * (box.maximum[side] - box.minimum[side]); };
    const auto nearness = [&](size_t side, size_t axis) { return std::abs(Normalized(sideAt(side))[axis]); };
    const auto axes = {size_t(0), size_t(1), size_t(2)};
    const size_t own = TwistAxis(part);
    const size_t inScene = std::ranges::max(axes, {}, [&](size_t side) { return nearness(side, own); });
    constexpr float kIsRod = 3;  // somebody has named the dial after the way in which it lies in the scene
    const size_t length = lengthOf(inScene) > kIsRod * lengthOf(own) ? inScene : own;
    const size_t first = std::ranges::max(axes, {}, [&](size_t axis) { return nearness(length, axis); });
    std::iter_swap(part.order.begin(), std::ranges::find(part.order, "xyz"[first]));
}

// Around the joint, against the axes in which a bend about one of them is measured: nothing around the side where the
// parent lies, and full so far to both sides of the opposite one.
std::array<float, 4> BendAngles(const Vector3& parentSide, float full, int axis) {
    const double direction = axis == 0   ? std::atan2(parentSide.y, -parentSide.z)
                             : axis == 1 ? std::atan2(parentSide.z, parentSide.x)
                                         : std::atan2(parentSide.y, parentSide.x);
    std::array<float, 4> angles = {315, 180 + full, 180 - full, 45};
    for (float& angle : angles) angle = float(std::fmod(angle + RadiansToDegrees(direction) + 360, 360));
    return angles;
}

// A garment's skin goes over from part to part where that of its wearer does, and grows with the same parts.
void TakeZones(FigurePart& part, const actor& worn, const Vector3& offset) {
    const auto take = [&](const actor& owner, const actor& neighbour) {
        for (const CChannel* channel : owner.channels) {
            const auto* joint = dynamic_cast<const CJointChannel*>(channel);
            if (!joint || joint->otherActor != &neighbour) continue;
            if (joint->IsTwist()) {
                part.twistStart = joint->startPt + offset[size_t(joint->Axis())];
                part.twistEnd = joint->endPt + offset[size_t(joint->Axis())];
            } else {
                part.bendAngles[size_t(joint->Axis())] = joint->FileAngles();
            }
            if (!joint->hasSphereMats) continue;
            const auto zoneOf = [&](const Matrix4& m) {
                return FigurePart::Zone{Vector3{m[12], m[13], m[14]} + offset, {m[0], m[5], m[10]}};
            };
            part.reachOnParent = {zoneOf(joint->innerSphere.matrix), zoneOf(joint->outerSphere.matrix)};
            part.hasReachOnSelf = &owner == &worn;
        }
    };
    if (!worn.parent) return;
    part.reachOnParent.reset();
    part.scaleChange.reset();
    part.isRigid = false;
    take(*worn.parent, worn);
    take(worn, *worn.parent);
    const auto isScale = [](const CChannel* channel) { return channel->channelId == kScaleId; };
    const CChannel* const scale = worn.channels.Find(isScale);
    if (scale && !scale->valueOps.empty()) part.growsWith = BaseName(scale->valueOps.front()->actorName);
}

// Plain skin for every material that a mesh names, until the artist gives them colours.
void AddPlainMaterials(const GeomMesh& mesh, std::set<std::string>& names, std::string& text) {
    constexpr float kSkinColour[] = {1, 0.645182f, 0.50959f, 1}, kSkinShine[] = {0.37499f, 0.296605f, 0.274937f, 1};
    for (const GeomMaterial& entry : std::span(mesh.materials, size_t(mesh.numbMaterials))) {
        if (!names.insert(entry.name).second) continue;
        MaterialRecord skin, preset;
        std::copy_n(entry.name, sizeof entry.name, skin.name);
        std::copy_n(entry.name, sizeof entry.name, preset.name);
        std::ranges::copy(kSkinColour, skin.KdColor);
        std::ranges::copy(kSkinShine, skin.KsColor);
        std::fill_n(preset.KsColor, 3, 0.4f);
        SceneWriter out;
        WriteMaterials(out, &skin, &preset);
        text += out.Text();
    }
}

// Objects keep those that their polygons have left.
std::set<int> SeenMaterials(const GeomMesh& mesh) {
    std::set<int> seen;
    for (const GeomElement& element : mesh.Elements())
        if (element.material < mesh.numbMaterials) seen.insert(element.material);
    return seen;
}

// A limb goes on from its parent; a foot or a jaw lies across the seam.
bool GoesThrough(const FigurePart& part, const std::optional<Seam>& seam) {
    return seam && std::abs(seam->normal[TwistAxis(part)]) > 0.5f;
}
// As the neck of a dog.
bool GoesThroughAtASlant(const FigurePart& part, const std::optional<Seam>& seam) {
    return GoesThrough(part, seam) && std::abs(seam->normal[TwistAxis(part)]) < 1;
}

}  // namespace

void PlaceJoints(std::vector<FigurePart>& parts, std::vector<BoundingBox> boxes, std::vector<Matrix4> places,
                 std::vector<std::optional<Seam>> seams) {
    places.resize(parts.size());
    seams.resize(parts.size());
    for (size_t i = 0; i < parts.size(); ++i) {
        for (int above = parts[i].parent; boxes[i].IsEmpty() && above >= 0; above = parts[above].parent)
            boxes[i] = boxes[above], places[i] = places[above];
        if (boxes[i].IsEmpty()) boxes[i] = {{}, {}};
        parts[i].centre = MatrixTransformPoint((boxes[i].minimum + boxes[i].maximum) * 0.5f, places[i]);
    }
    // The middle of the side of its box at which the part ends in that direction of its twist axis.
    const auto sideOf = [&](size_t i, float direction) {
        const size_t axis = TwistAxis(parts[i]);
        const auto along = [&](size_t side) {
            const Matrix4& place = places[i];
            const float length = Length({place[4 * side], place[4 * side + 1], place[4 * side + 2]});
            return length > 0 ? place[4 * side + axis] / length : 0;
        };
        const size_t side = std::ranges::max({0, 1, 2}, {}, [&](size_t each) { return std::abs(along(each)); });
        Vector3 point = (boxes[i].minimum + boxes[i].maximum) * 0.5f;
        point[side] = direction * along(side) > 0 ? boxes[i].maximum[side] : boxes[i].minimum[side];
        return MatrixTransformPoint(point, places[i]);
    };

    const auto distanceTo = [&](size_t i, const Vector3& point) {
        Matrix4 toBox;
        if (!MatrixInvert(places[i], toBox)) return 0.0f;
        Vector3 nearest = MatrixTransformPoint(point, toBox);
        for (size_t k = 0; k < 3; ++k) nearest[k] = std::clamp(nearest[k], boxes[i].minimum[k], boxes[i].maximum[k]);
        return Length(MatrixTransformPoint(nearest, places[i]) - point);
    };
    // Where a part hangs from the tip of another, it begins at the end that touches this one. Elsewhere both ends may
    // be as near: then the middles of the two tell.
    const auto directionFrom = [&](size_t i, size_t parent) -> float {
        constexpr float kClearly = 0.2f;
        const size_t axis = TwistAxis(parts[i]);
        const Vector3 low = sideOf(i, -1), high = sideOf(i, 1);
        const float nearer = distanceTo(parent, high) - distanceTo(parent, low);
        const bool isClear = std::abs(nearer) > kClearly * Length(high - low);
        return (isClear ? nearer : parts[i].centre[axis] - parts[parent].centre[axis]) >= 0 ? 1 : -1;
    };

    // A bone goes away from the part it hangs on; only the first one goes where its last child lies. A head would end
    // in the neck if it went towards the eyes.
    std::vector<float> directions(parts.size(), -1);
    for (size_t i = 0; i < parts.size(); ++i) {
        FigurePart& part = parts[i];
        const size_t axis = TwistAxis(part);
        part.joint = part.centre;
        if (part.parent >= 0) {
            directions[i] = directionFrom(i, size_t(part.parent));
            part.joint = GoesThroughAtASlant(part, seams[i]) ? seams[i]->middle : sideOf(i, -directions[i]);
            continue;
        }
        const auto child = std::ranges::find(parts.rbegin(), parts.rend(), int(i), &FigurePart::parent);
        if (child != parts.rend()) directions[i] = child->centre[axis] >= part.centre[axis] ? 1 : -1;
    }

    // A foot stands across the end of the shin, whose skin lies beside the bone of the foot and not behind it. Returns
    // the way to the shin, or nothing elsewhere.
    const auto parentAcross = [&](size_t i) -> Vector3 {
        FigurePart& part = parts[i];
        if (part.parent < 0) return {};
        const size_t above = size_t(part.parent), axis = TwistAxis(parts[above]);
        Vector3 end = sideOf(above, -1), start = sideOf(above, 1);
        if (part.joint[axis] > parts[above].centre[axis]) std::swap(end, start);
        Vector3 way;
        way[axis] = start[axis] > end[axis] ? 1 : -1;
        if (axis == TwistAxis(part) || (part.joint[axis] - end[axis]) * way[axis] > 0) return {};

        const auto [low, high] = std::minmax({part.centre[axis], end[axis]});
        part.scaleChange = {int(axis), low, high, true};
        return way;
    };

    for (size_t i = 0; i < parts.size(); ++i) {
        constexpr float kStub = 0.1f;
        FigurePart& part = parts[i];
        const size_t axis = TwistAxis(part);
        const auto children = std::ranges::count(parts, int(i), &FigurePart::parent);
        part.end = part.joint;
        if (children == 1) {
            part.end = std::ranges::find(parts, int(i), &FigurePart::parent)->joint;
        } else if (children == 0 && part.parent >= 0) {
            part.end = sideOf(i, directions[i]);
        } else {
            part.end[axis] += directions[i] * kStub;
        }
        part.twistStart = part.joint[axis];
        part.twistEnd = part.end[axis];
        Vector3 bone;
        bone[axis] = part.twistEnd >= part.twistStart ? 1 : -1;
        const Vector3 across = parentAcross(i);
        Vector3 parentSide = seams[i] ? seams[i]->normal : Vector3{};
        if (seams[i] && Dot(parentSide, part.centre - seams[i]->middle) > 0) parentSide = -parentSide;
        for (size_t bend = 0; bend < 3; ++bend) {
            if (bend == axis) continue;
            constexpr float kAlongHinge = 0.7f;
            if (parentSide != Vector3{} && std::abs(parentSide[bend]) < kAlongHinge) {
                part.bendAngles[bend] = BendAngles(parentSide, GoesThrough(part, seams[i]) ? 45 : 90, int(bend));
                continue;
            }
            const bool isBeside = across != Vector3{} && across[bend] == 0;
            part.bendAngles[bend] = isBeside ? BendAngles(across, 90, int(bend)) : BendAngles(-bone, 45, int(bend));
        }
    }
}

// Only skin that goes on from part to part bends: rods that are merely put together would be torn, and an eye would
// pull the face along. Of the parent only what is near the seam follows: the ribs stay where they are when the arm
// comes down, and the rump when the tail does. Others stay together where they touch, as both halves of a skirt do, or
// the jaw and the neck.
static void JoinAtSeams(FigureDescription& figure, std::span<const Openings> openings,
                        std::span<const std::optional<Seam>> seams) {
    for (FigurePart& part : figure.parts) part.bends = part.isCurve;
    for (size_t i = 0; i < openings.size(); ++i) {
        FigurePart& part = figure.parts[i];
        if (part.parent < 0) continue;
        FigurePart& parent = figure.parts[size_t(part.parent)];
        part.isRigid = !seams[i] && !part.isCurve;
        if (!seams[i]) continue;
        part.bends = parent.bends = true;
        for (size_t other = 0; other < i; ++other) {
            const bool isRelated = int(other) == part.parent || figure.parts[other].parent == int(i);
            if (!isRelated && SeamBetween(openings[i], openings[other])) figure.welds.push_back({int(i), int(other)});
        }
        const auto& [middle, radius, normal] = *seams[i];
        const auto within = [&](float reach) { return FigurePart::Zone{middle, {reach, reach, reach}}; };
        part.reachOnParent = {within(radius), within(2 * radius)};

        // Skin of the parent lies on all sides of a part that stands across it, as the neck does on the trunk of a dog.
        // Parts side by side, as fingers and legs, would each undo the parent's own scale.
        const size_t axis = TwistAxis(part);
        bool hasOtherBeside = false;
        for (size_t k = 0; k < openings.size(); ++k) {
            const FigurePart& other = figure.parts[k];
            hasOtherBeside |= k != i && seams[k] && other.parent == part.parent && TwistAxis(other) == axis;
        }
        if (part.scaleChange || (axis == TwistAxis(parent) && !hasOtherBeside)) continue;
        const auto [low, high] = std::minmax({part.centre[axis], middle[axis]});
        part.scaleChange = {int(axis), low, high, true};
    }
    // Where nothing bends, the user may still switch it on.
    if (std::ranges::none_of(figure.parts, &FigurePart::bends))
        for (FigurePart& part : figure.parts) part.isRigid = false;
}

static std::vector<std::optional<Seam>> SeamsToParents(const FigureDescription& figure,
                                                       std::span<const Openings> openings) {
    std::vector<std::optional<Seam>> seams;
    for (size_t i = 0; i < openings.size(); ++i) {
        const int parent = figure.parts[i].parent;
        seams.push_back(parent < 0 ? std::nullopt : SeamBetween(openings[i], openings[size_t(parent)]));
    }
    return seams;
}

// A figure of any size grows from the floor up, and turns on the spot.
static void StandOnFloor(FigureDescription& figure) {
    const auto root = std::ranges::find(figure.parts, -1, &FigurePart::parent);
    if (root != figure.parts.end()) figure.pivot = {root->joint.x, 0, root->joint.z};
}

namespace {

constexpr size_t kLongestGroupName = sizeof GeomGroupName().text - 1;

// A part called so would be taken for the ground, for the scene or for the whole figure.
bool IsNameOfScene(std::string_view name) {
    return name == "GROUND" || name == "UNIVERSE" || name == "BODY";
}

// The groups of the figure's mesh have short names, of which longer ones are cut to the same: parts that bear such
// names bring their shapes along.
struct GroupsOfModel {
    std::string path;

    GeomMeshPtr Extract(const std::string& name) {
        if (!model && !path.empty()) model.reset(ReadObjFile(path.c_str(), {}, &problem, &names));
        return GeomMeshPtr(model ? GeomExtractGroup(model.get(), names.Of(name).c_str()) : nullptr);
    }

  private:
    GeomMeshPtr model;
    host::ShortNames names{kLongestGroupName};
    std::string problem;  // the user has been told when the file was opened
};

}  // namespace

int CFigureBuilder::ReadHierarchyFile(std::FILE* file, const std::string& folder, const ObjProgress& progress) {
    figure = {};
    std::vector<std::string> partFiles;
    if (const int problem = ReadJointHierarchy(file, figure, partFiles)) return problem;

    int resourceFile = -1;
    GroupsOfModel groups;
    if (!figure.geometryFile.empty()) {
        groups.path = FindModel(figure.geometryFile, folder);
        resourceFile = OpenGeometryOfObj(groups.path);
        if (resourceFile == -1) return ShowWarningText(MessageText(kGeometryNotOpened, groups.path)), 1;
        figure.geometryFile = PathForScenes(groups.path);
    }
    const Restoring offset(gGeomHandlerOffset, Vector3{});  // as the new figure will read its mesh
    std::set<std::string> materials;
    std::vector<BoundingBox> boxes(figure.parts.size());
    std::vector<Openings> openings(figure.parts.size());
    for (size_t i = 0; i < boxes.size(); ++i) {
        FigurePart& part = figure.parts[i];
        InitBounds(&boxes[i]);
        if (part.isCurve) continue;
        GeomMeshPtr own;
        if (!partFiles[i].empty()) {
            std::string problem;
            own.reset(ReadObjFile(FindModel(partFiles[i], folder).c_str(), progress, &problem));
            if (!own) ShowWarningText(MessageText(kPartFileMissing, partFiles[i]) + "\n" + problem);
            if (!own) continue;
            if (!problem.empty()) ShowWarningText(problem);
            // Points that are left of a whole model would be welded to the neighbours.
            GeomRemoveUnused(own.get(), true, true);
        } else if (part.name.size() >= kLongestGroupName || IsNameOfScene(part.name)) {
            own = groups.Extract(part.name);
        }
        const GeomMesh* mesh =
            own ? own.get()
                : gGeometryCache.Find(part.name, kFigureGeometryId, resourceFile, resourceFile != -1, false);
        if (!mesh) {
            ShowWarningText(MessageText(kGroupMissing, part.name));
            continue;
        }
        boxes[i] = BoxOf(*mesh);
        openings[i] = OpeningsOf(*mesh);
        AddPlainMaterials(*mesh, materials, figure.materials);
        if (own) part.customGeometry = InlineText(*own);
        if (IsNameOfScene(part.name)) part.displayName = std::exchange(part.name, part.name + "_1");
    }
    const auto seams = SeamsToParents(figure, openings);
    PlaceJoints(figure.parts, std::move(boxes), {}, seams);
    JoinAtSeams(figure, openings, seams);
    StandOnFloor(figure);
    gGeometryCache.PurgeUnused();
    return 0;
}

// The one mesh of several objects, or null. Until it is released the objects' meshes show them as they stand in the
// scene.
const GeomMesh* CFigureBuilder::FindSharedGeometry(std::span<actor* const> actors) {
    const auto hasIt = [&](const actor* object) { return object->geometry == actors[0]->geometry; };
    const bool isShared = actors.size() > 1 && std::ranges::all_of(actors, hasIt);
    for (actor* object : isShared ? actors.first(1) : actors) object->BeginVertexEdit();
    return isShared ? actors[0]->geometry : nullptr;
}

void CFigureBuilder::ReleaseSharedGeometry(std::span<actor* const> actors) {
    for (actor* object : actors) object->EndVertexEdit();
}

int CFigureBuilder::BuildFromActors(std::span<actor* const> actors) {
    figure = {};
    objText.clear();
    materials.clear();
    if (actors.empty()) return -1;

    int roots = 0;
    for (actor* object : actors) {
        FigurePart& part = figure.parts.emplace_back();
        part.name = object->internalName.substr(0, object->internalName.rfind(':'));
        part.displayName = object->displayName;
        const AxisOrder order = object->RotationOrder().order;
        for (size_t i = 0; i < 3; ++i) part.order[i] = "xyz"[order[i]];
        const auto parent = std::ranges::find(actors, object->AnatomicalParent());
        part.parent = parent == actors.end() ? -1 : int(parent - actors.begin());
        roots += part.parent < 0;
    }
    if (roots > 1) return CallAlertHook(AlertKind::Notice, kMessageAlert, kPromptTexts, kSeveralRoots), -3;

    const GeomMesh* shared = FindSharedGeometry(actors);
    const AtEnd release([&] { ReleaseSharedGeometry(actors); });
    if (shared) {
        objText = WriteObjText(*shared);
        for (const int i : SeenMaterials(*shared)) TakeMaterial(shared->materials[i]);
    }

    std::vector<BoundingBox> boxes(actors.size());
    std::vector<Matrix4> places(actors.size());
    std::vector<Openings> openings(actors.size());
    std::vector<BoundingBox> covered(actors.size());  // in the scene's axes
    for (size_t i = 0; i < actors.size(); ++i) {
        InitBounds(&boxes[i]);
        const GeomMeshPtr group(shared ? GeomExtractGroup(shared, figure.parts[i].name.c_str()) : nullptr);
        const GeomMesh* mesh = shared ? group.get() : actors[i]->geometry;
        if (!mesh) continue;
        boxes[i] = BoxOf(*mesh);
        openings[i] = OpeningsOf(*mesh);
        covered[i] = boxes[i];
        if (shared) continue;
        const GeomMeshPtr own(CopyGeomMesh(mesh));
        for (const int k : SeenMaterials(*mesh))
            *std::ranges::copy(TakeMaterial(mesh->materials[k]), own->materials[k].name).out = 0;
        figure.parts[i].customGeometry = InlineText(*own);
        // The box of an object that leans stands in its own axes.
        Matrix4 toOwnAxes;
        if (!MatrixInvert(actors[i]->displayMatrix, toOwnAxes)) continue;
        MatrixTransformPoints(own->verts, own->verts, own->numbVerts, toOwnAxes);
        boxes[i] = BoxOf(*own);
        places[i] = actors[i]->displayMatrix;
        TakeOrderFromOwnAxes(figure.parts[i], boxes[i], places[i]);
    }
    const auto seams = SeamsToParents(figure, openings);
    PlaceJoints(figure.parts, std::move(boxes), std::move(places), seams);
    JoinAtSeams(figure, openings, seams);
    if (const CUniverse* scene = actors[0]->scene)
        for (const class figure* person : scene->figures)
            if (TakeJointsOf(*person, covered)) break;
    StandOnFloor(figure);
    return 0;
}

// A garment that was modelled around a person who stands there still bends where that person does, and so fits when it
// conforms. False: the objects stand elsewhere or are called otherwise, or the figure has no more parts than they: then
// it may be what was made of them before, with joints that are to change.
bool CFigureBuilder::TakeJointsOf(const class figure& person, std::span<const BoundingBox> covered) {
    if (size_t(std::ranges::count_if(person.actors, IsFigureBodyPart)) <= figure.parts.size()) return false;
    std::vector<actor*> worn;
    for (size_t i = 0; i < figure.parts.size(); ++i) {
        const FigurePart& part = figure.parts[i];
        actor* found = person.actors.Find([&](const actor* other) { return other->HasBaseName(part.name); });
        if (!found || found->IsKindOf(kAnyProp)) return false;
        if (!LiesAt(covered[i], *found)) return false;
        worn.push_back(found);
    }
    for (size_t i = 0; i < worn.size(); ++i) {
        FigurePart& part = figure.parts[i];
        const JointPoints points = worn[i]->ComputeJointPoints();
        part.joint = points.origin;
        part.end = points.end;
        part.twistStart = part.joint[TwistAxis(part)];
        part.twistEnd = part.end[TwistAxis(part)];
        TakeZones(part, *worn[i], part.joint - worn[i]->origin);
        if (!std::ranges::count(figure.parts, part.growsWith, &FigurePart::name)) part.growsWith.clear();
    }
    return true;
}

bool CFigureBuilder::WriteObjFile(const std::string& path) const {
    return HasSharedGeometry() && ReplaceTextFile(path, objText);
}

bool CFigureBuilder::WriteFigureFile(const std::string& path) const {
    return ReplaceTextFile(path, WriteFigureText(figure));
}

// Materials of a figure go by their names: one that looks otherwise than its namesakes gets a name of its own.
std::string CFigureBuilder::TakeMaterial(const GeomMaterial& entry) {
    const std::string given = HasSharedGeometry() ? InOneWord(entry.name) : entry.name;
    if (!entry.material || !entry.presetMaterial) return given;
    MaterialRecord material = *entry.material, preset = *entry.presetMaterial;
    material.next = preset.next = nullptr;
    for (int number = 1;; ++number) {
        const std::string ending = number > 1 ? "_" + std::to_string(number) : "";
        const std::string name = given.substr(0, sizeof entry.name - 1 - ending.size()) + ending;
        for (MaterialRecord* record : {&material, &preset}) *std::ranges::copy(name, record->name).out = 0;
        SceneWriter out;
        WriteMaterials(out, &material, &preset);
        const auto [taken, isNew] = materials.try_emplace(name, out.Text());
        if (isNew) figure.materials += taken->second;
        if (taken->second == out.Text()) return name;
    }
}
