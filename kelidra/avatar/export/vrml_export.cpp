#include "kelidra/avatar/export/vrml_export.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <utility>

#include "kelidra/avatar/keyframer/keyframer.h"
#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/formatted.h"
#include "kelidra/engine/files/message_boxes.h"
#include "platform/files.h"
#include "platform/host_names.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr int kItemsALine = 10;
constexpr size_t kMostParts = 128;

// Part names become parts of the names of events and functions.
std::string AsIdentifier(std::string name) {
    std::ranges::replace_if(
        name, [](unsigned char c) { return !std::isalnum(c); }, '_');
    return name;
}

}  // namespace

void CVrmlWriter::SetGestures(CKeyFramer* keyFramer) {
    if (keyFramer) SetGestures(keyFramer->GetGesturesForExport(), &keyFramer->memberNames);
}

void CVrmlWriter::SetGestures(std::span<const CAnimPlayback> playbacks, const PartNameMap* names) {
    memberNames = names;
    gestures.clear();
    int used = 0;
    for (const CAnimPlayback& playback : playbacks) {
        const float length = playback.HasGesture() ? playback.GetLength() : 0;
        gestures.push_back(length > 0 ? VrmlGestureEntry{playback, used++, length} : VrmlGestureEntry{});
    }
}

bool CVrmlWriter::Export(const CSceneObject& model, const std::string& path, const std::string& textureFileName,
                         std::span<const std::string> /*textureNames*/, int atlasWidth, int atlasHeight,
                         CExportAtlas* atlas) {
    if (model.nodes.size() > kMostParts) return false;
    object = &model;
    mesh = model.mesh->CloneCopy();
    mesh->scale = 1;
    mesh->SetScale(ExportScale);
    if (atlas) {
        if (!atlas->Build(*mesh, atlasWidth, atlasHeight))
            ShowWarning({"Not all textures fit into the picture", textureFileName});
        atlas->RemapTexCoords(*mesh);
    }

    WriteProtoHeader(RemoveExtension(GetFileName(path)));
    WalkParts(0, 0);
    WriteShape(host::LowerCase(textureFileName));
    Line("# gestures :");
    for (int k = 0; k < std::ssize(gestures); ++k)
        if (!gestures[k].IsEmpty()) WriteGesture(k);
    WriteWelder();
    Line("]} #children transform");
    Line("} #switch");
    WriteGestureRoutes();
    WriteProtoEnd();
    return host::ReplaceWholeFile(GetFileFolder(path) + host::LowerCase(GetFileName(path)), host::HostSpelling(text));
}

// The part, its siblings and all below them. Branches without vertices get no rows; true when any was made.
bool CVrmlWriter::WalkParts(int first, int depth) {
    const size_t before = rows.size();
    for (int index = first; index != kNoPart; index = mesh->parts[index].nextSibling) {
        const MeshPart& part = mesh->parts[index];
        VrmlPartEntry& row = rows.emplace_back(index, depth, part.name);
        if (memberNames) row.pairIndex = TranslatePartName(*memberNames, row.name, part.name);
        row.name = AsIdentifier(row.name);
        if (!WalkParts(part.firstChild, depth + 1) && part.vertexCount == 0) rows.pop_back();
    }
    return rows.size() > before;
}

void CVrmlWriter::WriteShape(const std::string& textureFileName) {
    indentation = 1;
    Line("DEF TOUCH TouchSensor{ touchTime IS touchTime, isOver IS isOver }");
    Line("DEF vis VisibilitySensor { size 1 2 1  center 0 1 0 }");
    Line("Shape {");
    indentation = 2;
    Line(
        "appearance DEF MainApp Appearance{   material Material{diffuseColor 0.56 0.22 0.15}   texture "
        "ImageTexture{url " +
        Quoted(textureFileName) + " }  }");
    if (!mesh->faces.empty()) WriteFaceSet();
    indentation = 1;
    Line("} #shape");
    indentation = 0;
}

void CVrmlWriter::WriteFaceSet() {
    Line("geometry IndexedFaceSet {");
    indentation = 3;
    Line("creaseAngle 2");  // smooth but for folds, as at hems, which would be black
    Line("coord DEF PointList Coordinate{");
    indentation = 4;
    Line("point[");
    for (const CVector& v : mesh->vertices) AddListItem(Formatted("%.4f %.4f %.4f,", -v.x, v.y, v.z));
    EndList("]#point");
    indentation = 3;
    Line("}#Coordinate");

    const auto addTriangle = [&](const std::array<int, 3>& t) {
        AddListItem(Formatted("%d,%d,%d,-1,", t[0], t[1], t[2]));
    };
    Line("coordIndex[");
    for (const MeshFace& face : mesh->faces) addTriangle(face.vertices);
    EndList("]#coordIndex");

    Line("texCoord TextureCoordinate{");
    indentation = 4;
    Line("point[");
    std::map<std::pair<float, float>, int> distinct;
    std::vector<std::array<int, 3>> textureTriangles;
    for (const MeshFace& face : mesh->faces) {
        std::ranges::transform(face.uv, textureTriangles.emplace_back().begin(), [&](TexCoord uv) {
            const auto [place, isNew] = distinct.try_emplace({uv.u, uv.v}, static_cast<int>(distinct.size()));
            if (isNew) AddListItem(Formatted("%.4f %.4f,", uv.u, uv.v));
            return place->second;
        });
    }
    EndList("]#point");
    indentation = 3;
    Line("}#TextureCoordinate");
    Line("texCoordIndex[");
    std::ranges::for_each(textureTriangles, addTriangle);
    EndList("]#texCoordIndex");
    indentation = 2;
    Line("}#IndexedFaceSet");
}

void CVrmlWriter::WriteGesture(int k) {
    CAnimPlayback& playback = gestures[k].playback;
    Line(Formatted("# gesture%d : ", k + 1) + OnOneLine(playback.animation->name));
    Line(Formatted("DEF TS%d TimeSensor{cycleInterval %.4f}", k + 1, gestures[k].length));
    for (const CTransformNode& node : object->nodes) {
        const auto entry = std::ranges::find(rows, node.index, &VrmlPartEntry::part);
        if (entry == rows.end() || !playback.SelectTrack(node.index)) continue;
        const auto row = static_cast<int>(entry - rows.begin());

        std::vector<InterpolatorKey> positions, rotations;
        for (int i = 0; i < playback.CountPositionKeys(); ++i)
            positions.push_back({playback.PositionKeyTime(i) / playback.end,
                                 PositionText(playback.PositionKeyValue(i).Plus(node.keyOffset))});
        for (int i = 0; i < playback.CountRotationKeys(); ++i)
            rotations.push_back(
                {playback.RotationKeyTime(i) / playback.end, RotationText(playback.RotationKeyAxisAngle(i))});

        if (!positions.empty()) entry->positionGestures |= 1u << k;
        if (!rotations.empty()) entry->orientationGestures |= 1u << k;
        WriteInterpolator("PositionInterpolator", k, row, positions, PositionText(node.position));
        WriteInterpolator("OrientationInterpolator", k, row, rotations, RotationText(node.rotation));
    }
}

void CVrmlWriter::WriteInterpolator(const char* kind, int k, int row, std::span<const InterpolatorKey> keys,
                                    const std::string& restValue) {
    if (keys.empty()) return;
    const bool startsAtRest = keys.front().fraction != 0;
    const std::string name = Formatted("%cI%d_%d", kind[0], k + 1, row);
    Line("DEF " + name + " " + kind + " {");

    std::string fractions = startsAtRest ? "0," : "";
    for (const InterpolatorKey& key : keys) fractions += Formatted("%.3f,", key.fraction);
    Line(" key[" + fractions + "]");
    Line(" keyValue[");
    if (startsAtRest) Line("  " + restValue + ",");
    for (const InterpolatorKey& key : keys) Line("  " + key.value + (&key == &keys.back() ? " ]" : ","));
    Line("}");
    Route(Formatted("TS%d.fraction_changed TO %s.set_fraction", k + 1, name.c_str()));
}

// After all routes that were kept back.
void CVrmlWriter::WriteGestureRoutes() {
    for (int k = 0; k < std::ssize(gestures); ++k) {
        if (gestures[k].IsEmpty()) continue;
        for (int j = 0; j < std::ssize(rows); ++j) {
            if (rows[j].positionGestures >> k & 1) Route(Formatted("PI%d_%d.value_changed TO Welder.P%d", k + 1, j, j));
            if (rows[j].orientationGestures >> k & 1)
                Route(Formatted("OI%d_%d.value_changed TO Welder.rot_", k + 1, j) + rows[j].name);
        }
        Route(Formatted("TS%d.fraction_changed TO Welder.fooEvents #...eventsProcessed", k + 1));
        Route(Formatted("TS%d.isActive TO Welder.Gend", k + 1));
    }
    for (const std::string& route : routes) Line(route);
}

void CVrmlWriter::WriteProtoEnd() {
    Line("} #end of PROTO Avatar");
    Line("Avatar{}");
    gestures.clear();
}

void CVrmlWriter::Line(std::string_view content) {
    text.append(indentation, ' ').append(content).append("\r\n");
}

void CVrmlWriter::Lines(std::string_view block) {
    for (size_t end; (end = block.find('\n')) != block.npos; block.remove_prefix(end + 1)) Line(block.substr(0, end));
    Line(block);
}

void CVrmlWriter::AddListItem(std::string_view item) {
    listLine += item;
    if (++listItems % kItemsALine == 0) Line(std::exchange(listLine, " "));
}

void CVrmlWriter::EndList(std::string_view closing) {
    Line(std::exchange(listLine, " "));
    Line(closing);
    listItems = 0;
}

std::string CVrmlWriter::PositionText(const CVector& scenePosition) {
    const CVector metres = scenePosition.Scaled(ExportScale);
    return Formatted("%.4f %.4f %.4f", -metres.x, metres.y, metres.z);
}

std::string CVrmlWriter::RotationText(const CAxisAngle& turn) {
    return Formatted("%.4f %.4f %.4f  %.4f", -turn.axis.x, turn.axis.y, turn.axis.z, -turn.angle);
}

std::string CVrmlWriter::RotationText(const CQuaternion& rotation) {
    CAxisAngle turn;
    turn.FromQuaternion(rotation);
    return RotationText(turn);
}

std::string CVrmlWriter::Quoted(std::string_view content) {
    std::string quoted = "\"";
    for (char c : content) {
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

std::string CVrmlWriter::OnOneLine(std::string content) {
    std::ranges::replace_if(
        content, [](unsigned char c) { return c < ' '; }, ' ');
    return content;
}

}  // namespace kelidra
