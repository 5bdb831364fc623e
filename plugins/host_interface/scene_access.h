// The scene itself, for plug-ins that write more than the tables of the 3D suite hold: every mesh of any frame, the
// hierarchy, and the pixels of the textures. Results are 0 or a negative number unless a line says otherwise.
#pragma once

#include <cstdint>

#include "tavex/base/math_types.h"
#include "tavex/scene/geometry/material.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/geometry_enumerator.h"

enum class HierarchyKind : int32_t { Figure = 1, BodyPart = 16, Prop = 32, Camera = 64, Light = 128, Channel = 256 };

struct FigureVisit {  // also of a channel
    HierarchyKind kind = HierarchyKind::Figure;
    char displayName[256] = {}, internalName[256] = {};
    void* object = nullptr;
};

struct ActorVisit {
    HierarchyKind kind = HierarchyKind::BodyPart;
    char displayName[256] = {}, internalName[256] = {};
    int32_t numChildren = 0;
    GeomMesh* mesh = nullptr;
    Vector3 origin, endPoint;
    Matrix4 orientationMatrix, localMatrix, scaleMatrix, worldMatrix;
    Matrix4 displayMatrix;  // places the mesh
    void* actor = nullptr;
};

class CPlugInSceneAccess;

// Is told the hierarchy of the scene, parents before children. Results other than 0 end the walk.
class PlugInVisitor {
  public:
    virtual ~PlugInVisitor() = default;
    virtual int32_t StartWalk(CPlugInSceneAccess*) { return 0; }
    virtual int32_t EndWalk(CPlugInSceneAccess*) { return 0; }
    virtual int32_t StartFigure(const FigureVisit*) { return 0; }
    virtual int32_t EndFigure(const FigureVisit*) { return 0; }
    virtual int32_t StartBodyPart(const ActorVisit*) { return 0; }
    virtual int32_t EndBodyPart(const ActorVisit*) { return 0; }
    virtual int32_t StartProp(const ActorVisit*) { return 0; }
    virtual int32_t EndProp(const ActorVisit*) { return 0; }
    virtual int32_t StartLight(const ActorVisit*) { return 0; }
    virtual int32_t EndLight(const ActorVisit*) { return 0; }
    virtual int32_t StartCamera(const ActorVisit*) { return 0; }
    virtual int32_t EndCamera(const ActorVisit*) { return 0; }
    virtual int32_t StartChannels(const ActorVisit*) { return 0; }
    virtual int32_t Channel(const FigureVisit*) { return 0; }
    virtual int32_t EndChannels(const ActorVisit*) { return 0; }
};

struct ImageMapFile {
    char path[512] = {};
    uint32_t type = 0;
};

class CPlugInSceneAccess {
  public:
    virtual ~CPlugInSceneAccess() = default;
    virtual int32_t NewScene(int32_t value) = 0;
    virtual int32_t GetFrameRate() = 0;  // frames per second
    virtual int32_t GetFrameCount() = 0;
    virtual int32_t SetFrame(float frame) = 0;  // from 0; beyond the ends: the first or last one
    // Every mesh as it looks in the current frame, in world coordinates. kMeshMarked in its flags: the user wants it.
    virtual int32_t EnumerateGeometry(TvxGeometryEnumerator* enumerator) = 0;
    virtual int32_t WalkHierarchy(PlugInVisitor* visitor) = 0;  // the first result that is not 0

    // Maps by the numbers in material records, from 1.
    virtual int32_t GetImageMapRecord(int32_t map, ImageMapFile* file) = 0;
    virtual int32_t GetSecondListRecord(int32_t map, ImageMapFile* file) = 0;  // bump maps
    virtual int32_t SetMaxTextureSize(int32_t size) = 0;                       // of images loaded from now on; 0 = any
    virtual int32_t ReleaseImages() = 0;
    virtual int32_t LoadMaterialImages(MaterialRecord* material) = 0;  // also of the materials chained behind it
    virtual int32_t SelectTexture(int32_t map, int32_t* width, int32_t* height) = 0;
    virtual int32_t GetTextureName(char* name) = 0;  // at least 256 characters
    // Red, green, blue, row after row from the top.
    virtual int32_t ReadTextureRows(int32_t x, int32_t y, int32_t count, int32_t rows, uint8_t* pixels) = 0;
};

struct SceneAccessInfo {
    CPlugInSceneAccess* access = nullptr;
    int32_t firstFrame = 0, lastFrame = 0;  // what the user wants exported
};

// What each material of a mesh points to that a plug-in hands to the receiver below: files of images that the program
// shall load. The names are full paths and belong to the plug-in. One without a folder stands for the image of that
// name that the scene shows, or for one beside the model.
struct ImportedMaterial : MaterialRecord {
    const char* textureFile = nullptr;
    const char* bumpFile = nullptr;
};

struct ImportReceivers {
    TvxGeometryEnumerator* geometry = nullptr;  // makes a prop of a copy of each mesh
    PlugInVisitor* visitor = nullptr;           // does nothing
};
