// What scene files and poses keep of body parts and props. The readers of these blocks are in actor_blocks.cpp.

#include "macshim/files/paths_and_volumes.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/deform/curve.h"
#include "tavex/scene/deform/magnet.h"
#include "tavex/scene/deform/wave.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/props/base_prop.h"
#include "tavex/scene/props/sphere_handles.h"
#include "tavex/scene/universe/passing_changes.h"
#include "tavex/scene/universe/same_thing.h"
#include "tavex/scene/universe/universe.h"

// ---- Hands ----

namespace {

bool IsHandPart(std::string_view name) {
    constexpr std::string_view kFingers[] = {"Thumb", "Index", "Mid", "Ring", "Pinky"};
    if (name == "Hand" || name == "Palm" || name == "Knuckles") return true;
    return !name.empty() && name.back() >= '1' && name.back() <= '3' &&
           std::ranges::count(kFingers, name.substr(0, name.size() - 1));
}

std::string OnOtherSide(std::string_view name, char from, char to) {
    const std::string_view base = name.substr(0, name.find(':'));
    if (base.empty() || base[0] != from || !IsHandPart(base.substr(1))) return std::string(name);
    return to + std::string(base.substr(1));
}

}  // namespace

std::string RightToLeftHandName(std::string_view name) {
    return OnOtherSide(name, 'r', 'l');
}

std::string LeftToRightHandName(std::string_view name) {
    return OnOtherSide(name, 'l', 'r');
}

// ---- What is written at all ----

static bool IsLeftOut(const actor& object) {
    return (SceneIO(kMarkedIO) && !object.HasFlag(kActorMarked)) ||
           (SceneIO(kWithoutBodyIO) && object.HasBaseName("BODY")) || (!IsDefinitionKept(object) && !IsPosed(object));
}

void WriteActorDeclaration(actor& object, SceneWriter& out) {
    if (object.HasFlag(kActorNeverWritten) || IsLeftOut(object)) return;
    if (IsDeformerPart(object) && (SceneIO(kNoDeformersIO) || (SceneIO(kPoseIO) && !SceneIO(kFigureDeformersIO))))
        return;
    if (object.IsKindOf(kAnyProp) && !IsDefinitionKept(object)) return;
    // The parts of another figure keep their own meshes, unless the old ones were made in the program.
    const bool isOwnShape = SceneIO(kCustomGeometryIO) && object.geometrySourceKind == kGeomCustom;
    if (object.typeCode == kBodyPartType && SceneIO(kPoseIO) && !isOwnShape) return;

    out(KeywordOf(object), " ", Name{object.internalName}, "\n\t{\n");
    object.WriteGeometrySource(out);
    out("\n\t}\n");
}

void WriteActorBodyBlock(actor& object, SceneWriter& out) {
    if (object.HasFlag(kActorNeverWritten) || (SceneIO(kSecondBlockIO) && !AreChainsOn(object))) return;
    if (SceneIO(kNoDeformersIO) && IsDeformerPart(object)) return;
    object.Write(out);
}

// ---- Geometry ----

void actor::WriteGeometrySource(SceneWriter& out) {
    if (SceneIO(kMarkedIO) && !HasFlag(kActorMarked)) return;

    // The numbers of folders end with the session: files name the whole way to what lies outside of the program's.
    std::string path = geometrySourcePath;
    const FolderPlace place = {int16_t(geometrySourceVolume), geometrySourceFolder};
    std::string fullPath;
    if (place.directory != 0 && place != gProgramFolder && !IsAbsolutePath(path) &&
        PathOf(place.directory, place.volume, ColonPathToWindows(path), &fullPath) == noErr)
        path = PathForScenes(fullPath);

    if (geometrySourceKind > kNoGeometrySource && geometrySourceKind != kGeomCustom)
        out("\tstorageOffset ", storageOffset, "\n");
    switch (geometrySourceKind) {
        case kGeomHandlerGeom: out("\tgeomHandlerGeom ", geometrySourceId, " ", geometrySourceName, "  "); break;
        case kGeomResource: out("\tgeomResource ", geometrySourceId, "  "); break;
        case kGeomGroupFromFile: out("\tgeomGroupFromFile 0 0 ", Name{path}, "\n\t\t", Name{geometrySourceName}); break;
        case kGeomCustom:
            if (!geometry) break;
            out("\tgeomCustom \n\t\t{ \n");
            WriteInlineGeometry(out, *(savedBaseGeometry ? savedBaseGeometry : geometry));
            out("\t\t} \n");
            break;
        case kObjFileGeom: out("\tobjFileGeom 0 0 ", Name{path}); break;
        default: break;
    }
}

void actor::WriteAlternateGeometries(SceneWriter& out) {
    for (const auto& alternate : altGeometries) {
        out("\talternateGeom    ", Name{alternate->internalName}, "\n\t\t{\n\t\tname ");
        out.AddListed(alternate->displayName, {1037});
        if (alternate->path.empty()) {
            out("\n\t\tactrResIndex ", alternate->resourceId, "\n\t\t}\n");
        } else {
            out("\n\t\tobjFile ", alternate->resourceId, " ", Name{alternate->path}, "\n\t\t}\n");
        }
    }
    if (defaultGeometryName.empty()) return;
    out("defaultGeomName  ");
    out.AddListed(defaultGeometryName, {1037});
    out("\n\n");
}

// ---- The body ----

bool IsKeptWith(const actor& object, const actor& other) {
    if (SceneIO(kMarkedIO)) return other.HasFlag(kActorMarked);
    if (!SceneIO(kPoseIO | kCurrentValuesIO)) return true;
    return other.figure == object.figure && (other.IsKindOf(kBodyPartType) || IsDefinitionKept(other));
}

void WriteOutsider(SceneWriter& out, std::string_view keyword, const actor& object) {
    out("\t", keyword, "\n\t\t{\n\t\tkind ", KeywordOf(object), "\n\t\tname ");
    out.AddShownName(object.displayName, {1024, 1025, 1026, 1027, 1052});
    out("\n\t\tinternalName ", Name{object.internalName}, "\n\t\t}\n");
}

// Where there is nothing for it to hang on, other dials hold the same place.
void WriteFreeDials(SceneWriter& out, actor& object) {
    CUniverse& scene = *object.scene;
    if (object.parent == scene.rootActor) return;
    const auto [first, last] = FramesToWrite(scene);
    PassingChanges present(first, last);
    present.Hang(object, scene.rootActor);
    const Restoring second(gSceneIOFlags, gSceneIOFlags | kSecondBlockIO);
    object.WriteChannels(out);
}

void actor::WriteBody(SceneWriter& out) {
    if (SceneIO(kMarkedIO) && !HasFlag(kActorMarked)) return;
    const bool isWhole = IsDefinitionKept(*this);
    const bool isOwnShape = SceneIO(kCustomGeometryIO) && geometrySourceKind == kGeomCustom;
    const auto reference = [&](std::string_view keyword, const actor* object) {
        if (object) out("\t", keyword, " ", Name{object->internalName}, "\n");
    };

    const bool isHeld = !isWhole && IsKindOf(kAnyProp);  // a pose tells which thing it is, and where
    const auto* asProp = dynamic_cast<const prop*>(this);
    const bool findsParent = isWhole && asProp && asProp->smartParent;
    const bool parentStaysBehind = findsParent && parent && SceneIO(kMarkedIO);
    if (isWhole || isOwnShape || isHeld) {
        out("\tname    ");
        out.AddShownName(displayName, {1024, 1025, 1026, 1027, 1052});
        out("\n");
    }
    if (isHeld && parent) out("\tplacedOn ", parent->origin, " ", Name{parent->internalName}, "\n");
    if (isWhole || isOwnShape) {
        out(HasFlag(kActorOff) ? "\toff\n" : "\ton\n");
        out("\tbend ", HasFlag(kActorBend), "\n\tdynamicsLock\t\t", dynamicsLock, "\n");
    }
    if (isWhole) {
        out("\thidden\t\t", HasFlag(kActorHidden), "\n\taddToMenu\t", !HasFlag(kActorHidden), "\n");
        out("\tcastsShadow\t\t", HasFlag(kActorCastsShadow), "\n\tincludeInDepthCue\t\t", includeInDepthCue, "\n");
        if (parentStaysBehind) WriteOutsider(out, "carriedBy", *parent);
        reference(findsParent ? "smartparent" : "parent", parent);
        if (isRigid) out(IsKindOf(kCameraType) ? "\trigid 1\n" : "\tupright 1\n");
        if (parentStaysBehind) {
            if (!HasFlag(kActorBeside)) out("\tfits ", SizeForWorn(*parent), "\n");
            out("\tplacedOn ", parent->origin, " ", Name{parent->internalName}, "\n");
        }
        if (HasFlag(kActorBeside)) out("\tstandsBeside 1\n");
        reference("inkyParent", inkyParent);
        reference("nonInkyParent", nonInkyParent);
        reference("conformingTarget", conformingTarget);
        WriteAlternateGeometries(out);
    }
    WriteChannels(out);
    if (parentStaysBehind) WriteFreeDials(out, *this);
    if (isWhole) {
        out("\tendPoint ", endPoint, "\n\torigin ", origin, "\n\torientation ", orientation, "\n");
        out("\tdisplayOrigin\t\t", showOrigin, "\n");
        WriteDisplayMode(out, displayMode);
    }
    if (!isWhole && !isOwnShape) return;
    out("\tcustomMaterial\t", flags & kActorCustomMaterial, "\n");
    if (IsKindOf(kAnyProp) || HasFlag(kActorCustomMaterial)) WriteMaterials(out, materials, presetMaterials);
    if (isWhole) out("\tlocked ", HasFlag(kActorLocked), "\n");
}

namespace {

// The frame of every block; the lines that only one kind has stand at its end.
template <typename WriteOwnLines>
void WriteBlock(actor& object, SceneWriter& out, WriteOwnLines writeOwnLines) {
    if (IsLeftOut(object)) return;
    const std::string name = SceneIO(kOtherHandIO) ? LeftToRightHandName(object.internalName) : object.internalName;
    out("\n", KeywordOf(object), " ", Name{name}, "\n\t{\n");
    object.WriteBody(out);
    writeOwnLines();
    out("\t}\n");
}

void WriteReference(SceneWriter& out, std::string_view keyword, const actor* object) {
    if (object) out("\t", keyword, " ", Name{object->internalName}, "\n");
}

// What it pulls. Of what stays behind, a magnet of the library pulls the same parts of whoever is chosen, one that
// comes alone the same things, too. One that comes with a pear pulls that, and no apple beside it.
void WriteTargets(const CDeformerProp& object, SceneWriter& out) {
    std::vector<const actor*> targets;
    for (const deformerPropChan* channel : object.targetChannels)
        if (channel) targets.push_back(channel->owner);
    const auto isKept = [&](const actor* target) { return IsKeptWith(object, *target); };
    const bool comesAlone = std::ranges::none_of(targets, isKept);
    for (const actor* target : targets) {
        const bool isBodyPart = target->IsKindOf(kBodyPartType);
        if (isKept(target) || (isBodyPart && SceneIO(kMarkedIO))) {
            WriteReference(out, "deformTarget", target);
        } else if (!isBodyPart && comesAlone) {
            WriteOutsider(out, "outerTarget", *target);
        }
    }
}

void WriteDeformer(const CDeformerProp& object, SceneWriter& out) {
    WriteTargets(object, out);
    WriteReference(out, "baseProp", object.base);
    for (const CZoneProp* zone : object.zones) WriteReference(out, "addZone", zone);
}

}  // namespace

void actor::Write(SceneWriter& out) {
    WriteBlock(*this, out, [] {});
}

void prop::Write(SceneWriter& out) {
    WriteBlock(*this, out, [] {});
}

void curveProp::Write(SceneWriter& out) {
    WriteBlock(*this, out, [&] {
        out("\tnumControlPts\t\t", ControlPointCount(), "\n");
        for (int i = 0; i < ControlPointCount(); ++i) {
            Vector3 point;
            GetControlPoint(i, &point);
            out("\tpt\t", SixPlaces{point.x}, " ", SixPlaces{point.y}, " ", SixPlaces{point.z}, "\n");
        }
        out("\tcalcCurve\t\t\n");
    });
}

void baseProp::Write(SceneWriter& out) {
    WriteBlock(*this, out, [&] { WriteReference(out, "deformerProp", deformer); });
}

void magnetDeformerProp::Write(SceneWriter& out) {
    WriteBlock(*this, out, [&] {
        if (!IsDefinitionKept(*this)) return;
        WriteDeformer(*this, out);
        out("\ttransformPerVertex ", transformPerVertex, "\n");
    });
}

void waveDeformerProp::Write(SceneWriter& out) {
    WriteBlock(*this, out, [&] {
        if (!IsDefinitionKept(*this)) return;
        WriteDeformer(*this, out);
        out("\twaveType ", waveType, "\n");
        if (alongNormals) out("\talongNormals 1\n");
    });
}

void CZoneProp::WriteFalloff(SceneWriter& out) const {
    out("\tnewFalloffCurve\n");
    for (int32_t position = 1; position <= falloffCurve.KeyCount(); ++position) {
        float x = 0, y = 0;
        falloffCurve.GetKey(position, x, y);
        out("\tfalloffCpt ", x, " ", y, "\n");
    }
    out("\tendFalloffCurve\n");
    if (!hasZoneGroups || zoneGroups.empty()) return;
    out("\tzoneGroups");
    for (const std::string& name : zoneGroups) out(" ", name);
    out("\n");
}

void sphereZoneProp::Write(SceneWriter& out) {
    WriteBlock(*this, out, [&] {
        out("\tbuildSphere\n");
        WriteFalloff(out);
    });
}

void spheres2ZoneProp::Write(SceneWriter& out) {
    WriteBlock(*this, out, [] {});
}
