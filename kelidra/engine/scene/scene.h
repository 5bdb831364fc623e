// Everything that can be drawn: the objects and their meshes, what of it is shown, the cameras, the pointer, the sky,
// the animations and their clock. Failures are shown to the user and counted.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "kelidra/engine/scene/camera.h"

namespace kelidra {

class CAnimPlayback;
class CAnimPlayer;
class CView3D;

class CScene {
  public:
    static constexpr size_t kMaxMeshes = 2048, kMaxObjects = 2048, kMaxShown = 2047;

    std::string dataFolder;           // ends in a backslash
    std::array<CCamera, 10> cameras;  // the view uses the first
    CView3D* view = nullptr;
    uint32_t clock = 0;  // milliseconds, at the start of the frame
    int errorCount = 0;
    int sky = -1;  // material slot
    ObjectRef surround;

    CScene();
    ~CScene();
    static CScene* Main();  // the first one made
    void Clear();

    // A model file of the data folder, named after its title, owned by the scene and shown. Objects of one title share
    // the mesh, at the scale of the first. The object's slot, or -1.
    int ImportObject(const std::string& fileName, float scale, bool weldAll);
    CSceneObject* LoadObject(const std::string& fileName, bool weldAll = false);

    // Registers and shows an object; its slot, or -1. The first form leaves it to its owner: it leaves the scene by
    // itself when it ends. With the second the scene owns it.
    int AddObject(CSceneObject& object);
    int AddObject(std::unique_ptr<CSceneObject> object);
    // Takes it out. An object that the scene owned is handed over: dropping the result deletes it.
    std::unique_ptr<CSceneObject> RemoveObject(CSceneObject* object);
    void ForgetObject(CSceneObject& object);  // for its destructor

    CSceneObject* ObjectAt(int slot) const;           // null for a free slot or -1
    CSceneObject* FindObject(std::string_view name);  // in any case; a miss counts as an error
    int GetErrorCount() const { return errorCount; }
    int ObjectCount() const;
    int MeshCount() const { return static_cast<int>(meshes.size()); }

    bool ShowObject(CSceneObject* object);  // at the end of the display list, unless it is in it
    void HideObject(CSceneObject* object);
    std::span<CSceneObject* const> DisplayList() const { return displayList; }

    void SetCursorObject(std::string_view name);
    CSceneObject* GetCursorObject() const { return cursor; }
    void ShowCursorObject() { ShowObject(cursor); }
    void HideCursorObject() { HideObject(cursor); }

    void UpdateObjectNodes(CSceneObject* object);

    CAnimPlayer& Player() { return *player; }
    CAnimPlayback* AddObjectAnimation(CSceneObject* object, const std::string& path);
    CAnimPlayback* AddAnimation(CSceneObject* object, const std::string& fileName);  // in the data folder
    void RemoveAnimation(CAnimPlayback* playback);
    void StampTime();
    void AnimStep();

    void SetSky(std::string_view textureName);
    void SetSurround(const std::string& fileName, float scale);

  private:
    struct Slot {
        CSceneObject* object = nullptr;
        std::unique_ptr<CSceneObject> owned;
    };
    int Fail(std::string_view message, std::string_view name);
    int SlotOf(const CSceneObject* object) const;
    CSceneObject* ObjectNamed(std::string_view name) const;
    void DropUnusedMeshes(const MeshPtr& justLeft);

    std::vector<MeshPtr> meshes;
    std::vector<Slot> slots;
    std::vector<CSceneObject*> displayList;
    ObjectRef cursor;
    std::unique_ptr<CAnimPlayer> player;
};

}  // namespace kelidra
