// A mesh placed in the scene: one transform node for each of its parts.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kelidra/engine/mesh/mesh.h"

namespace kelidra {

class CScene;
class CSceneObject;

class CTransformNode {
  public:
    int index = 0;                   // of its part
    CSceneObject* object = nullptr;  // null for cameras and the world root
    bool outOfDate = false;          // set it after changing angles or scale: the local matrix is then rebuilt
    bool top = true;                 // its part has no parent
    bool hidden = false;             // the part is neither drawn nor picked
    float light = 1;                 // its colours are drawn so many times as bright

    // The parent may lie in another object; when that ends, the node hangs on the world root.
    CTransformNode* parent = &WorldRoot();
    CTransformNode *firstChild = nullptr, *nextSibling = nullptr;  // always as in the mesh

    CVector position{0, 0, 0};
    CVector scale{1, 1, 1};
    CVector angles{0, 0, 0};           // 4096ths of a turn
    CQuaternion rotation{0, 0, 0, 1};  // for posing and animation, which make `local` from it themselves
    CMatrix local;
    CMatrix relative;  // from the base of UpdateWorldFrom down to here
    CMatrix world;     // in camera space after a drawing

    // For the animation player: the playback that holds the node, and the next key of each list.
    int owner = -1;
    int rotationKey = -1, positionKey = -1, scaleKey = -1;
    CVector keyOffset;  // added to position keys: fits animations to a body of another height

    static CTransformNode& WorldRoot();
    MeshPart& Part() const;
    CBox3 GetMeshBounds() const;

    void UpdateLocalMatrix();                   // from angles and scale, without the translation
    void UpdateWorld();                         // `world` of this node and all above it
    void UpdateWorldFrom(const CMatrix& base);  // likewise `relative`
    void UpdateWorldBelowParent();              // `world` from the parent's as it is, rebuilding what is out of date

    void SetParent(CTransformNode* newParent);  // and moves to its origin; null: the world root, without moving
    void Reparent(CTransformNode* newParent);   // stays where it is seen
    void Detach() { Reparent(nullptr); }
    void MakeRoot() { parent = &WorldRoot(); }

    CTransformNode() = default;

  private:
    explicit CTransformNode(std::nullptr_t) : parent(nullptr) {}
};

// Points at an object for as long as that lives, and is null afterwards.
class ObjectRef {
  public:
    ObjectRef(CSceneObject* object = nullptr);
    CSceneObject* get() const { return target ? *target : nullptr; }
    operator CSceneObject*() const { return get(); }
    CSceneObject* operator->() const { return get(); }

  private:
    std::shared_ptr<CSceneObject*> target;
};

class CSceneObject {
  public:
    std::string name;
    bool hidden = false;
    bool notPickable = false;
    MeshPtr mesh;                       // may be changed or exchanged, as long as the tree of parts stays
    std::vector<CTransformNode> nodes;  // in the order of the parts; never resized
    CScene* scene = nullptr;

    bool followsRootMotion = false;
    CVector rootDisplacement{0, 0, 0};

    static std::unique_ptr<CSceneObject> Create(MeshPtr mesh);  // null without a mesh that has parts
    std::unique_ptr<CSceneObject> Clone() const;                // with a mesh of its own, in no scene
    ~CSceneObject();                                            // leaves its scene
    void Release();                                             // leaves its scene, which ends it if the scene owns it

    CTransformNode& Root() { return nodes.front(); }  // its place, angles and scale are the object's
    const CTransformNode& Root() const { return nodes.front(); }
    CTransformNode* FindNode(std::string_view partName);  // in any case

    void SetScale(float scale);  // of the mesh itself; the nodes go back to the places of their parts
    void SetUniformScale(float factor) { SetScaleXYZ(factor, factor, factor); }
    void SetScaleXYZ(float x, float y, float z) { SetScaleVector({x, y, z}); }
    void SetScaleVector(const CVector& factors);
    void UpdateLocalMatrix() { Root().UpdateLocalMatrix(); }
    void UpdateRootRotation();  // turns about x, y, z in the rotating frame
    void ReplaceFaceMaterial(int oldSlot, int newSlot);

    CBox3 GetBounds();  // as posed, in the world's axes, from the object's own origin

  private:
    friend class ObjectRef;
    CSceneObject();
    CSceneObject(const CSceneObject&) = delete;
    void LinkNodes();

    std::shared_ptr<CSceneObject*> self;
};

}  // namespace kelidra
