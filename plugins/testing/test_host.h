// The program as a plug-in sees it, for tests: all suites over a small scene, and a record of what the plug-in hands
// back. One at a time.
#pragma once

#include <sys/resource.h>

#include <map>
#include <string>
#include <vector>

#include "macshim/toolboxui/testing/program.h"
#include "platform/testing/temporary_folder.h"
#include "plugins/host_interface/suites.h"

extern "C" int32_t ENTRYPOINT(const char* selector, PlugInMessage* message);

struct TestFace {
    std::vector<int32_t> corners, textureCorners;
    uint8_t material = 0;
    std::vector<int> groups;
    GeomElementKind kind = kFaceElement;  // with two corners or one it is a line
};

// An object of the scene, or a mesh that the plug-in has handed to the geometry receiver.
struct TestMesh {
    std::string internalName, displayName;
    std::vector<Vector3> vertices;
    std::vector<GeomTexVertex> textureVertices;
    std::vector<TestFace> faces;
    std::vector<ImportedMaterial> materials;
    std::vector<std::string> materialNames, groupNames, textureFiles;
    bool isMarked = true;
    int lastFrameShown = INT32_MAX;
    float moveWithFrame = 0;  // along x
};

// A cube of side 2 with texture coordinates, in red but for its top, which is green; and a square in red beside it.
std::vector<TestMesh> TestScene();

struct TestHost {
    TestHost();
    ~TestHost();
    TestHost(const TestHost&) = delete;

    // What the program does with a plug-in. Paths are Windows paths.
    int32_t Call(const char* selector, PlugInMessage& message);
    int32_t Call(const char* selector);
    int32_t StartUp();  // once, before files are read or written
    int32_t Import(const std::string& path);
    int32_t Export(const std::string& path);

    // What there is to export
    std::vector<TestMesh> scene = TestScene();
    int firstFrame = 0, lastFrame = 0;
    std::string textureFolder = "C:\\textures";
    ObjectExtraInfo texture;              // of the first object
    uint8_t meshForms = kSharesVertices;  // 0: it has single triangles only
    int packedBytesMissing = 0;

    // What the plug-in has done
    struct Format {
        OSType fileType = 0, secondType = 0;
        std::string title, extension;
        int32_t options = 0;
    };
    std::vector<Format> formats;
    std::vector<std::string> messages;  // that it has shown
    int32_t largestProgress = 0;
    int blocksInUse = 0;  // of the program's memory
    bool isImported = false, isAborted = false;
    std::vector<ObjectRecord> objects;           // from 0
    std::vector<PhotometryRecord> photometries;  // from 0
    std::vector<ResolvedTriangle> triangles;     // however they were handed over
    std::vector<int> textureMaps;                // the material of each that was set
    std::vector<TestMesh> meshes;                // handed to the geometry receiver
    void* retainedList = nullptr;
    void* retainedTag = nullptr;

    // How it answers
    bool cancelled = false;                         // the user stops everything
    int32_t cancelsBeyond = INT32_MAX;              // as soon as so much progress is shown
    bool cancelsOptions = false;                    // in the dialog before an import
    bool skipsOptions = false;                      // does not even ask the plug-in for them
    std::map<std::string, int32_t> newestVersions;  // of suites; by default as the program
    int32_t memoryLeft = INT32_MAX;

    PlugInMessage head;

  private:
    int32_t Run(const std::string& path, FormatTask task);
};

// While it lives, no file can grow beyond 100 bytes.
class FullDisk {
  public:
    FullDisk();
    ~FullDisk();
    FullDisk(const FullDisk&) = delete;

  private:
    rlimit before;
};

// With a window and menus, and the plug-in's texts and alerts.
struct PlugInTest : ProgramTest {
    PlugInTest();
    ~PlugInTest() override;
    // A full disk, a scene with what is no number, and an empty one: each leaves the old file, and tells the user why.
    void ExpectFailedExportsToBeExplained(const std::string& name);
    int32_t ExportAnswering(const std::string& name, const std::string& answer);  // to its alert, by script

    TestHost host;
    host::TemporaryFolder folder;
    int16_t texts = 0;
};
