// What plug-ins can ask of the program: tables of functions, acquired by name and version at the start of each call and
// released before it ends. Results are 0 or a code of PlugInResult unless a line says otherwise.
#pragma once

#include <cstdint>

#include "macshim/toolbox_types.h"
#include "plugins/host_interface/protocol.h"
#include "plugins/host_interface/scene_access.h"
#include "plugins/host_interface/suite3d_records.h"

// Stands in the tables of the program for what does nothing.
template <typename... Arguments>
int32_t SuiteNotImplemented(Arguments...) {
    return kPlugInDone;
}

struct BasicSuite {
    int32_t (*AcquireSuite)(const char* name, int32_t version, const void** suite);
    int32_t (*ReleaseSuite)(const void* suite);
};

// The program's memory: blocks outlive the call, and the plug-in's being loaded. They are not cleared.
struct BlockSuite {
    static constexpr const char* kName = "AI Block Suite";
    int32_t (*Allocate)(int32_t size, void** block);
    int32_t (*Free)(void* block);
    int32_t (*Reallocate)(void* block, int32_t size, void** newBlock);  // on failure the old block stays
    int32_t (*GetSize)(const void* block, int32_t* size);
    int32_t (*ReleaseSuite)(const void* suite);
    int32_t (*ClearPair)(void** first, void** second);
};

enum FormatOption : int32_t {
    kReadsFormat = 1,
    kWritesFormat = 2,
    kReadsByFileType = 4,  // no menu item of its own
};

struct FileFormatParams {
    OSType fileType = 0;
    ConstStringPtr title = nullptr;
    int32_t reserved = 0;
};

struct FileFormatSuite {
    static constexpr const char* kName = "AI File Format Suite";
    int32_t (*AddFileFormat)(intptr_t plugIn, const char* name, const FileFormatParams* params, int32_t options,
                             void* globals);
    int32_t (*unused[6])();
};

struct QnfFileFormatRecord {
    int32_t type = -1;  // -1: the type and the extension below count; otherwise the file type itself, and no extension
    ConstStringPtr title = nullptr;
    int32_t reserved = 0;
    OSType fileType = 0;
    uint8_t extension[8] = {};  // length byte and at most 7 characters
    OSType secondType = 0;      // also offered when a file is chosen for import
};

struct QnfFileFormatSuite {
    static constexpr const char* kName = "QNF File Format Suite";
    int32_t (*AddFileFormat)(intptr_t plugIn, const char* name, QnfFileFormatRecord* record, int32_t options,
                             void* globals);
};

struct UserSuite {
    static constexpr const char* kName = "AI User Suite";
    int32_t (*Cancelled)();                                 // 1: the user wants to stop
    int32_t (*Progress)(int32_t current, int32_t maximum);  // the first call opens the display
    int32_t (*ProgressText)(const char* text);              // before the first call
    int32_t (*EndProgress)();
    // 16.16 numbers and length-prefixed texts
    int32_t (*FixedToText)(Fixed value, StringPtr text);
    int32_t (*TextToFixed)(ConstStringPtr text, Fixed* value);
    int32_t (*FixedToTextEx)(Fixed value, int32_t flag, StringPtr text);
    int32_t (*TextToFixedAgain)(ConstStringPtr text, Fixed* value);
    int32_t (*FixedToTextWithUnit)(Fixed value, StringPtr text);
    int32_t (*TextToFixedCopy)(ConstStringPtr text, Fixed* value);
    int32_t (*UnitName)(int32_t index, StringPtr text);
};

// Reads the scene as flat tables (BeginExport to EndExport) and makes a prop of a mesh (BeginImport to EndImport).
// Functions marked "nothing" are answered with 0 and change nothing; they take what formats carry and the program has
// no use for.
struct FileFormat3DSuite {
    static constexpr const char* kName = "AI 3D File Format Suite";

    // An object of the export with arrays of its own
    int32_t (*GetObjectMeshView)(int32_t object, ObjectMeshView** view);
    int32_t (*FreeObjectMeshView)(ObjectMeshView* view);

    // Two pointers that the program keeps for a plug-in until the next import begins
    int32_t (*GetRetainedImport)(void*** list, void*** tag);
    int32_t (*RetainImport)(void* list, void* tag);

    int32_t (*BeginTextures)();                                                                        // nothing
    int32_t (*CreateTexture)(ConstStringPtr name, int32_t material, int32_t reserved, void* texture);  // nothing
    int32_t (*GetObjectExtraInfo)(ObjectExtraInfo* info, int32_t object, int32_t textureKind);
    int32_t (*DuplicateTexture)(void* texture, void** copy);                               // nothing
    int32_t (*SetTextureMap)(int32_t map, int32_t material, void* texture, int32_t slot);  // nothing

    // Export. Objects and photometries count from 1, everything else from 0.
    int32_t (*BeginExport)(ExportHeader* header);
    int32_t (*GetSceneName)(char* name);
    int32_t (*GetViewport)(ViewportRecord* viewport);
    int32_t (*GetView)(ViewRecord* view);
    int32_t (*CountObjects)(int16_t* count);
    int32_t (*GetObject)(int32_t object, ObjectRecord* record);
    int32_t (*GetMaxObjects)(int16_t* count);
    int32_t (*CountPhotometries)(int16_t* count);
    int32_t (*GetPhotometry)(int32_t photometry, PhotometryRecord* record);  // 0 = the default one
    int32_t (*FindPhotometryObject)(int32_t photometry, int16_t* object);
    int32_t (*GetPhotometrySlots)(int16_t* count);
    int32_t (*CountLights)(int16_t* count);
    int32_t (*GetAmbient)(AmbientRecord* ambient);
    int32_t (*GetLight)(int32_t light, LightRecord* record);
    int32_t (*GetMaxLights)(int16_t* count);
    int32_t (*GetTextureMap)(int32_t map, TextureMapRecord* record);
    int32_t (*GetTextureFile)(int32_t map, char* name);
    int32_t (*GetTexturePlacement)(int32_t map, TexturePlacementRecord* placement);
    int32_t (*GetTextureWrap)(int32_t map, TextureWrapRecord* wrap);
    int32_t (*GetTextureAccuracy)(int32_t map, float* accuracy);
    int32_t (*GetMaxTextureObjects)(int16_t* count);
    int32_t (*GetBackground)(BackgroundRecord* background);
    int32_t (*GetEmptyFlag[3])(char* out);  // background file, environment file, flat photometry: one zero byte
    int32_t (*GetMaxMapIndex)(int16_t* index);
    int32_t (*HasIndexedMesh)(uint8_t* answer);                          // bits of MeshForm
    int32_t (*GetExportOption)(Handle* packedMesh);                      // a PackedMesh that stays the program's
    int32_t (*GetMeshCounts)(int32_t object, MeshCountsRecord* counts);  // 0 = of the whole export
    int32_t (*GetTri)(int32_t triangle, IndexedTriangle* record);
    int32_t (*GetCoord)(int32_t coordinate, Vector3* place);
    int32_t (*GetVertexNormal)(int32_t normal, Vector3* direction);
    int32_t (*GetTextureCoord)(int32_t coordinate, GeomTexVertex* place);  // v counts from the top
    int32_t (*CountTriangles)(int32_t* count);
    int32_t (*GetTriangle)(int32_t triangle, ResolvedTriangle* record);
    int32_t (*EndExport)();

    // Import
    int32_t (*BeginImport)(ImportHeader* header);
    int32_t (*SetImportName)(const char* name);
    int32_t (*SetViewport)(const ViewportRecord* viewport);  // nothing
    int32_t (*SetView)(const ViewRecord* view);              // nothing
    int32_t (*SetObjectCount)(int32_t count);
    int32_t (*SetObject)(int32_t object, const ObjectRecord* record);
    int32_t (*SetPhotometryCount)(int32_t count);
    int32_t (*SetPhotometry)(int32_t photometry, const PhotometryRecord* record);
    int32_t (*SetLightCount)(int32_t count);                        // nothing
    int32_t (*SetAmbient)(const AmbientRecord* ambient);            // nothing
    int32_t (*SetLight)(int32_t light, const LightRecord* record);  // nothing
    int32_t (*CheckObjectIndex)(int32_t index, const void* record);
    int32_t (*SetTextureFile)(int32_t map, const char* name);                              // nothing
    int32_t (*SetTexturePlacement)(int32_t map, const TexturePlacementRecord* placement);  // nothing
    int32_t (*CheckTextureIndex)(int32_t index, const void* record);
    int32_t (*CheckObjectIndexFlag)(int32_t index, const void* flag);
    int32_t (*SetBackground)(const BackgroundRecord* background);  // nothing
    int32_t (*SetBackgroundFile)(const char* name);                // nothing
    int32_t (*SetEnvironmentFile)(const char* name);               // nothing
    int32_t (*SetFlatPhotometry)(int32_t flag);                    // nothing
    int32_t (*RejectImport)(int32_t reason);

    // One of four ways to hand over the geometry: indexed triangles, ...
    int32_t (*BeginMesh)(const MeshCountsRecord* counts);
    int32_t (*SetTri)(int32_t triangle, const IndexedTriangle* record);
    int32_t (*SetCoord)(int32_t coordinate, const Vector3* place);
    int32_t (*SetVertexNormal)(int32_t normal, const Vector3* direction);
    int32_t (*SetTextureCoord)(int32_t coordinate, const GeomTexVertex* place);
    // ... an array of triangles, ...
    int32_t (*SetTriangleCount)(int32_t count);
    int32_t (*SetTriangle)(int32_t triangle, const ResolvedTriangle* record);
    // ... or triangle by triangle. Polygons come last in the table.
    int32_t (*BeginTriangles)();
    int32_t (*AddTriangle)(const ResolvedTriangle* triangle);
    int32_t (*CheckTriangles)();

    int32_t (*EndImport)();
    int32_t (*AbortImport)();
    int32_t (*ShowImportMessage)(const char* text);
    int32_t (*ReleaseObjectExtraInfo)(ObjectExtraInfo* info);  // nothing
    int32_t (*ImportOptionsDialog)(int16_t* second, int16_t* first, uint8_t* cancelled);

    int32_t (*GetPolygon)(int32_t index, PolygonRecord* polygon);  // 0 starts again, any other index is the next one
    int32_t (*BeginPolygons)();
    int32_t (*AddPolygon)(const PolygonRecord* polygon);
    int32_t (*EndPolygons)();  // nothing

    int32_t (*OpenSceneAccess)(SceneAccessInfo* info);
    int32_t (*CloseSceneAccess)();
    int32_t (*OpenImportReceivers)(ImportReceivers* receivers);
    int32_t (*CloseImportReceivers)();
};
static_assert(sizeof(FileFormat3DSuite) == 89 * sizeof(void*));
