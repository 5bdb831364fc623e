// What single kinds of channels add to their blocks: the zones of joints, the offsets of morph targets, what a deformer
// or an aim refers to, and the operations by which one channel follows another.

#include "tavex/base/folder_scanning.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/falloff_zones.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/morph_target.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/geometry_store.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/universe/universe.h"

namespace {

// ---- Zones ----

// A sleeve of the library bends with the arm that it comes to.
actor* ReadNeighbour(SceneReader& in) {
    const std::string name = in.ReadValueLine();
    actor* const found = LookupReadActor(in, name);
    return found || !SceneIO(kAddedIO) ? found : CarrierInScene(*in.scene, name);
}

void ReadOtherActor(SceneReader& in, CZoneChannel& channel) {
    if (actor* found = ReadNeighbour(in)) channel.otherActor = found;
}

void ReadMatrixActor(SceneReader& in, CZoneChannel& channel) {
    channel.matrixActor = ReadNeighbour(in);
}

std::optional<Vector3> ReadNamedVertex(SceneReader& in) {
    const auto found = in.vertices.find(std::string(in.Word()));
    return found == in.vertices.end() ? std::nullopt : std::optional(found->second);
}

void ReadCentreVertex(SceneReader& in, CZoneChannel& channel) {
    if (const auto vertex = ReadNamedVertex(in)) channel.center = *vertex;
}

template <float CJointChannel::*place>
void ReadTwistVertex(SceneReader& in, CJointChannel& channel) {
    const auto vertex = ReadNamedVertex(in);
    if (vertex && channel.IsTwist()) channel.*place = (*vertex)[channel.Axis()];
}

void ReadSphereNames(SceneReader& in, CZoneChannel& channel) {
    const auto inner = in.matrices.find(std::string(in.Word())), outer = in.matrices.find(std::string(in.Word()));
    if (inner != in.matrices.end() && outer != in.matrices.end())
        channel.SetSphereMatrices(inner->second, outer->second, true);
}

void ReadSphereMatrices(SceneReader& in, CZoneChannel& channel) {
    Matrix4 inner, outer;
    if (in.Read(inner) && in.Read(outer)) channel.SetSphereMatrices(inner, outer, true);
}

void ReadNullZoneName(SceneReader& in, CZoneChannel& channel) {
    const auto found = in.matrices.find(std::string(in.Word()));
    if (found != in.matrices.end()) channel.SetNullZoneSphere(found->second, true);
}

void ReadNullZoneMatrix(SceneReader& in, CZoneChannel& channel) {
    Matrix4 matrix;
    if (in.Read(matrix)) channel.SetNullZoneSphere(matrix, true);
}

void ReadAngles(SceneReader& in, CJointChannel& channel) {
    float a = 0, b = 0, c = 0, d = 0;
    if (in.Read(a, b, c, d)) channel.SetAngles(a, b, c, d);
}

// Weights depend on the orientation of both actors: they are made when the file has been read, for figures all at once.
void CalculateWeights(SceneReader& in, CZoneChannel& channel) {
    in.afterwards.push_back([&in, zone = ObjectRef<CZoneChannel>(&channel)] {
        if (!zone) return;
        const figure* owner = zone->owner->figure;
        if (!owner || std::ranges::none_of(in.figures, [&](const figure* read) { return read == owner; }))
            zone->RecalcWeights();
    });
}

// ---- Deformers and aims ----

// Old files have a number in front of the name.
void ReadDeformer(SceneReader& in, deformerPropChan& channel) {
    const std::string line = in.ReadValueLine();
    actor* found = LookupReadActor(in, line);
    const size_t blank = line.find(' ');
    if (!found && blank != line.npos && line.find_first_not_of("+-0123456789") == blank)
        found = LookupReadActor(in, std::string_view(line).substr(blank + 1));
    channel.SetDeformer(dynamic_cast<CDeformerProp*>(found));
}

void ReadZone(SceneReader& in, deformerPropChan& channel) {
    int32_t mode = 0;
    if (!in.Read(mode)) return;
    if (auto* zone = dynamic_cast<CZoneProp*>(LookupReadActor(in, in.ReadValueLine()))) channel.AddZone(zone, mode);
}

void ReadPointAtTarget(SceneReader& in, pointAtParm& channel) {
    actor* target = LookupReadActor(in, in.ReadValueLine());
    if (!target) return;
    channel.SetTarget(target);
    target->AddDependent(channel.owner);
}

// ---- Morph targets ----

constexpr float kSmallestDelta = 1e-6f;

// "d vertex x y z", or "d x y z" for every vertex in turn.
void ReadDeltas(SceneReader& in, targetGeom& morph) {
    if (!in.EnterBlock()) return;
    morph.deltas.clear();
    int32_t line = 0;
    for (std::string_view word = in.NextKeyword(); !word.empty(); word = in.NextKeyword()) {
        double numbers[4] = {};
        if (word != "d") {
            in.PassOver(word);
            continue;
        }
        if (!in.Read(numbers[0], numbers[1], numbers[2])) continue;
        const bool hasVertex = in.Read(numbers[3]);
        targetGeom::Delta delta;
        delta.vertex = hasVertex ? ToInt(numbers[0]) : line;
        ++line;
        bool isMoved = false;
        for (int axis = 0; axis < 3; ++axis) {
            const auto offset = float(numbers[axis + hasVertex]);
            if (std::abs(offset) < kSmallestDelta) continue;
            delta.offset[axis] = offset;
            isMoved = true;
        }
        const bool exists = delta.vertex >= 0 && (morph.numbDeltas == 0 || delta.vertex < morph.numbDeltas);
        if (isMoved && exists) morph.deltas.push_back(delta);
    }
}

void ReadVertexCount(SceneReader& in, targetGeom& morph) {
    if (!in.Read(morph.numbDeltas)) return;
    const GeomMesh* mesh = morph.owner->geometry;
    if (mesh && mesh->numbVerts == morph.numbDeltas) morph.SetHidden(false);
}

GeomMesh* ReadObjOf(SceneReader& in) {
    const std::string path = in.ReadFilePath();
    const CFolderContext context;  // finds the program's folder
    return path.empty() ? nullptr : LoadObjThroughResourceCache(path, gProgramFolder.volume, gProgramFolder.directory);
}

template <GeomMesh* (*read)(SceneReader& in)>
void ReadOwnerShape(SceneReader& in, targetGeom& morph) {
    GeomMesh* mesh = read(in);
    if (!mesh) return;
    morph.owner->SetGeometry(mesh);
    morph.owner->SetGeometrySource(kGeomCustom);  // the channel doesn't write it again
}

template <GeomMesh* (*read)(SceneReader& in)>
void ReadTargetShape(SceneReader& in, targetGeom& morph) {
    if (const GeomMeshPtr mesh{read(in)}) morph.SetTargetGeometry(mesh.get());
}

// ---- Following another channel ----

constexpr char kNoFigure[] = "_NO_FIG_";

constexpr std::pair<std::string_view, ObjectTypeCode> kOperations[] = {
    {"valueOpPlus", kValueOpPlus},
    {"valueOpMinus", kValueOpMinus},
    {"valueOpTimes", kValueOpTimes},
    {"valueOpDivideBy", kValueOpDivideBy},
    {"valueOpDivideInto", kValueOpDivideInto},
    {"valueOpDeltaAdd", kValueOpDeltaAdd},
};

// Names of figure, actor and channel stand on the next three lines. The channel may come later in the file.
void ReadValueOp(SceneReader& in, CChannel& channel, ObjectTypeCode type) {
    in.RestOfLine();
    std::string figureName = in.ReadValueLine(), actorName = in.ReadValueLine(), channelName = in.ReadValueLine();
    if (figureName == kNoFigure) figureName.clear();
    std::unique_ptr<CValueOp> operation(NewObject<CValueOp>(type, in.scene, in.scene->listener));
    operation->presetActor = LookupReadActor(in, actorName);
    operation->Resolve(figureName, actorName, channelName);
    CValueOp* added = channel.AddValueOp(std::move(operation));
    if (!added || added->source) return;
    in.afterwards.push_back([waiting = ObjectRef<CValueOp>(added), figureName, actorName, channelName] {
        if (waiting && !waiting->source) waiting->Resolve(figureName, actorName, channelName);
    });
}

void ReadOperationFactor(SceneReader& in, CChannel& channel) {
    float factor = 0;
    if (!in.Read(factor) || channel.valueOps.empty()) return;
    CValueOp& last = *channel.valueOps.back();
    if (last.typeCode == kValueOpDeltaAdd) last.delta = factor;
}

constexpr auto kKeywords = KeywordTable<CChannel>({
    {"otherActor", Only<CZoneChannel, ReadOtherActor>},
    {"matrixActor", Only<CZoneChannel, ReadMatrixActor>},
    {"center", Only<CZoneChannel, Store<&CZoneChannel::center>>},
    {"centerVertex", Only<CZoneChannel, ReadCentreVertex>},
    {"flipped", [](SceneReader&, CChannel& channel) { channel.flags |= kFlippedZone; }},
    {"calcWeights", Only<CZoneChannel, CalculateWeights>},
    {"sphereFactors", Only<CZoneChannel, ReadSphereNames>},
    {"sphereMatsRaw", Only<CZoneChannel, ReadSphereMatrices>},
    {"nullZoneSphere", Only<CZoneChannel, ReadNullZoneName>},
    {"nullZoneSphereRaw", Only<CZoneChannel, ReadNullZoneMatrix>},
    {"angles", Only<CJointChannel, ReadAngles>},
    {"startPt", Only<CJointChannel, Store<&CJointChannel::startPt>>},
    {"endPt", Only<CJointChannel, Store<&CJointChannel::endPt>>},
    {"startVertex", Only<CJointChannel, ReadTwistVertex<&CJointChannel::startPt>>},
    {"endVertex", Only<CJointChannel, ReadTwistVertex<&CJointChannel::endPt>>},
    {"doBulge", Only<CJointChannel, Pass<bool, &CJointChannel::SetDoBulge>>},
    {"posBulgeLeft", Only<CJointChannel, Store<&CJointChannel::posBulgeLeft>>},
    {"posBulgeRight", Only<CJointChannel, Store<&CJointChannel::posBulgeRight>>},
    {"negBulgeLeft", Only<CJointChannel, Store<&CJointChannel::negBulgeLeft>>},
    {"negBulgeRight", Only<CJointChannel, Store<&CJointChannel::negBulgeRight>>},
    {"jointMult", Only<CJointChannel, Store<&CJointChannel::jointMult>>},
    {"smoothZones", Only<CSmoothScaleChannel, Store<&CSmoothScaleChannel::limits>>},

    {"deformerProp", Only<deformerPropChan, ReadDeformer>},
    {"addZone", Only<deformerPropChan, ReadZone>},
    {"pointAtTarget", Only<pointAtParm, ReadPointAtTarget>},

    {"indexes", Ignore<1>},
    {"numbDeltas", Only<targetGeom, ReadVertexCount>},
    {"deltas", Only<targetGeom, ReadDeltas>},
    {"sourceGeom", Only<targetGeom, ReadOwnerShape<ReadInlineGeometry>>},
    {"destGeom", Only<targetGeom, ReadTargetShape<ReadInlineGeometry>>},
    {"sourceObjFile", Only<targetGeom, ReadOwnerShape<ReadObjOf>>},
    {"destObjFile", Only<targetGeom, ReadTargetShape<ReadObjOf>>},

    {"deltaAddDelta", ReadOperationFactor},
});

}  // namespace

bool ReadChannelKindKeyword(SceneReader& in, std::string_view word, CChannel& channel) {
    for (const auto& [keyword, type] : kOperations) {
        if (keyword != word) continue;
        ReadValueOp(in, channel, type);
        return true;
    }
    return kKeywords.Read(in, word, channel);
}

// ---- Writing ----

namespace {

void WriteReference(SceneWriter& out, std::string_view keyword, const actor* object) {
    if (object) out("\t\t\t", keyword, " ", Name{object->internalName}, "\n");
}

void WriteMatrix(SceneWriter& out, const Matrix4& matrix) {
    for (int row = 0; row < 4; ++row) out("\t\t\t", std::span(matrix.m).subspan(size_t(row) * 4, 4), "\n");
}

void WriteSpheres(SceneWriter& out, const CZoneChannel& zone) {
    if (zone.IsFlipped()) out("\t\t\tflipped\n");
    if (zone.hasSphereMats) {
        out("\t\t\tsphereMatsRaw\n");
        WriteMatrix(out, zone.innerSphere.matrix);
        out("\n");
        WriteMatrix(out, zone.outerSphere.matrix);
    }
    if (zone.hasNullZoneSphere) {
        out("\t\t\tnullZoneSphereRaw\n");
        WriteMatrix(out, zone.nullZoneSphere.matrix);
    }
}

void WriteKind(SceneWriter& out, const CJointChannel& joint) {
    if (!joint.IsTwist()) out("\t\t\tangles ", joint.FileAngles(), "\n");
    WriteReference(out, "otherActor", joint.otherActor);
    if (joint.matrixActor) {
        WriteReference(out, "matrixActor", joint.matrixActor);
    } else {
        out("\t\t\tmatrixActor NULL\n");
    }
    out("\t\t\tcenter ", joint.center, "\n");
    if (joint.IsTwist()) out("\t\t\tstartPt ", joint.startPt, "\n\t\t\tendPt ", joint.endPt, "\n");
    WriteSpheres(out, joint);
    if (!joint.IsTwist()) {
        out("\t\t\tdoBulge ", joint.doBulge, "\n");
        if (joint.doBulge || joint.HasBulges()) {  // they come back when it is switched on
            out("\t\t\tposBulgeLeft ", joint.posBulgeLeft, "\n\t\t\tposBulgeRight ", joint.posBulgeRight, "\n");
            out("\t\t\tnegBulgeLeft ", joint.negBulgeLeft, "\n\t\t\tnegBulgeRight ", joint.negBulgeRight, "\n");
        }
        out("\t\t\tjointMult ", joint.jointMult, "\n");
    }
    out("\t\t\tcalcWeights\n");
}

void WriteKind(SceneWriter& out, const CSmoothScaleChannel& scale) {
    out("\t\t\tsmoothZones ", scale.limits, "\n");
    WriteReference(out, "otherActor", scale.otherActor);
    WriteSpheres(out, scale);
    out("\t\t\tcalcWeights\n");
}

void WriteKind(SceneWriter& out, const deformerPropChan& channel) {
    for (const deformerPropChan::ZoneRecord& record : channel.zones)
        if (record.zone) out("\t\t\taddZone ", record.mode, " ", Name{record.zone->internalName}, "\n");
    WriteReference(out, "deformerProp", channel.deformer);
}

void WriteKind(SceneWriter& out, const targetGeom& morph) {
    if (SceneIO(kMorphsIO) || !IsDefinitionKept(*morph.owner)) return;
    out("\t\t\tindexes ", morph.deltas.size(), "\n\t\t\tnumbDeltas ", morph.numbDeltas, "\n");
    out("\t\t\tdeltas \n\t\t\t\t{ \n");
    const auto withoutNoise = [](float offset) { return SevenDigits{std::abs(offset) < kSmallestDelta ? 0 : offset}; };
    for (const auto& [vertex, offset] : morph.deltas) {
        out("\t\t\t\td ", vertex);
        for (int axis = 0; axis < 3; ++axis) out(" ", withoutNoise(offset[axis]));
        out(" \n");
    }
    out("\t\t\t\t} \n");
}

}  // namespace

void WriteChannelKind(SceneWriter& out, CChannel& channel) {
    if (channel.IsKindOf(kAnyJointChannel)) WriteKind(out, static_cast<CJointChannel&>(channel));
    if (channel.IsKindOf(kAnySmoothScaleChannel)) WriteKind(out, static_cast<CSmoothScaleChannel&>(channel));
    if (channel.IsKindOf(kDeformerPropChannel)) WriteKind(out, static_cast<deformerPropChan&>(channel));
    if (channel.IsKindOf(kTargetGeomChannel)) WriteKind(out, static_cast<targetGeom&>(channel));
    if (channel.IsKindOf(kPointAtChannel))
        WriteReference(out, "pointAtTarget", static_cast<pointAtParm&>(channel).target);
}

// An operation whose source is missing keeps the names that it was read with.
void CValueOp::Write(SceneWriter& out) const {
    if (!source && channelName.empty()) return;
    const actor* part = source ? source->owner : nullptr;
    const std::string& owner = !source ? figureName : part && part->figure ? part->figure->internalName : std::string();
    const auto* operation =
        std::ranges::find(kOperations, typeCode, &std::pair<std::string_view, ObjectTypeCode>::second);
    out("\t\t\t", operation->first, "\n\t\t\t\t", owner.empty() ? std::string_view(kNoFigure) : owner, "\n");
    out("\t\t\t\t", Name{part ? part->internalName : actorName}, "\n");
    out("\t\t\t\t", Name{source ? source->internalName : channelName}, "\n");
    if (typeCode == kValueOpDeltaAdd) out("\t\t\tdeltaAddDelta ", SixPlaces{delta}, "\n");
}
