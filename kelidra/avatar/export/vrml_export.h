// Writes an avatar as VRML 2.0 for 3D chat browsers: a prototype with one face set, whose points a script named
// "Welder" moves with the members, and interpolators for each gesture. A viewer that runs no scripts shows every member
// at the origin.
#pragma once

#include <string>
#include <vector>

#include "kelidra/avatar/export/export_atlas.h"
#include "kelidra/avatar/motion/animation_player.h"
#include "kelidra/engine/scene/part_names.h"

namespace kelidra {

class CKeyFramer;

constexpr float ExportScale = 0.0080048498f;  // metres in a unit of the scene
constexpr float AvatarHeight = 1.75f;

struct VrmlPartEntry {
    int part = 0, depth = 0;
    std::string name;                                        // in the file
    int pairIndex = -1;                                      // in the table of member names
    uint32_t orientationGestures = 0, positionGestures = 0;  // bit n: gesture n animates it

    bool TakesRotations() const { return orientationGestures != 0 || pairIndex >= 0; }
};

struct VrmlGestureEntry {
    CAnimPlayback playback;
    int compactIndex = 0;  // among those that are not empty
    float length = 0;      // seconds; 0 for an empty slot

    bool IsEmpty() const { return length == 0; }
};

// Serves one export.
class CVrmlWriter {
  public:
    void SetGestures(CKeyFramer* keyFramer);
    void SetGestures(std::span<const CAnimPlayback> playbacks, const PartNameMap* names);

    // The object's pose is the avatar's rest pose. The atlas, if any, is built anew for its mesh. The file's name is
    // written in small letters; a failure leaves an older file whole. The names of the avatar's own textures are not
    // used: the file has only the atlas.
    bool Export(const CSceneObject& model, const std::string& path, const std::string& textureFileName,
                std::span<const std::string> textureNames, int atlasWidth, int atlasHeight, CExportAtlas* atlas);

  private:
    struct InterpolatorKey {
        float fraction = 0;
        std::string value;
    };

    // vrml_export.cpp
    bool WalkParts(int first, int depth);
    void WriteShape(const std::string& textureFileName);
    void WriteFaceSet();
    void WriteGesture(int k);
    void WriteInterpolator(const char* kind, int k, int row, std::span<const InterpolatorKey> keys,
                           const std::string& restValue);
    void WriteGestureRoutes();
    void WriteProtoEnd();

    // vrml_scripts.cpp
    void WriteProtoHeader(const std::string& nickname);
    void WriteGestureInterface();
    void WriteWelder();
    void WriteWelderEvents();
    void WriteWelderFields();
    void WriteWelderFunctions();
    void WriteVertexTransform();

    void Line(std::string_view content);
    void Lines(std::string_view block);  // parted by LF
    void Route(const std::string& route) { routes.push_back("ROUTE " + route); }
    void AddListItem(std::string_view item);
    void EndList(std::string_view closing);

    // In the file's space, which mirrors x.
    static std::string PositionText(const CVector& scenePosition);
    static std::string RotationText(const CAxisAngle& turn);
    static std::string RotationText(const CQuaternion& rotation);
    static std::string Quoted(std::string_view content);
    static std::string OnOneLine(std::string content);

    const CSceneObject* object = nullptr;
    MeshPtr mesh;  // a copy, in metres
    const PartNameMap* memberNames = nullptr;
    std::vector<VrmlPartEntry> rows;  // parents first
    std::vector<VrmlGestureEntry> gestures;

    std::string text = "#VRML V2.0 utf8\r\n";
    size_t indentation = 0;
    std::string listLine = " ";
    int listItems = 0;
    std::vector<std::string> routes;  // kept back: they may not stand in a list of children
};

}  // namespace kelidra
