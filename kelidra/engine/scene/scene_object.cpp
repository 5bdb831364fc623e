#include "kelidra/engine/scene/scene_object.h"

#include "kelidra/engine/math/euler_angles.h"
#include "kelidra/engine/scene/node_math.h"
#include "kelidra/engine/scene/scene.h"

namespace kelidra {
namespace {

// Never destroyed: objects of the one world may end after the other statics.
std::vector<CSceneObject*>& AllObjects() {
    static auto* objects = new std::vector<CSceneObject*>;
    return *objects;
}

void UpdateChain(CTransformNode& node, CMatrix CTransformNode::*matrix) {
    if (!node.parent) return;
    UpdateChain(*node.parent, matrix);
    node.local.SetTranslation(node.position);
    (node.*matrix).Multiply(node.parent->*matrix, node.local);
}

}  // namespace

CTransformNode& CTransformNode::WorldRoot() {
    static CTransformNode root(nullptr);
    return root;
}

MeshPart& CTransformNode::Part() const {
    return object->mesh->parts[index];
}

CBox3 CTransformNode::GetMeshBounds() const {
    return GetPartBounds(*object->mesh, Part());
}

void CTransformNode::UpdateLocalMatrix() {
    local.FromEulerAngles(TruncateToInt(angles.x), TruncateToInt(angles.y), TruncateToInt(angles.z));
    for (int axis = 0; axis < 3; ++axis) local.SetColumn(axis, local.GetColumn(axis).Scaled(scale[axis]));
    outOfDate = false;
}

void CTransformNode::UpdateWorld() {
    WorldRoot().world = IdentityMatrix;
    UpdateChain(*this, &CTransformNode::world);
}

void CTransformNode::UpdateWorldFrom(const CMatrix& base) {
    WorldRoot().relative = base;
    UpdateChain(*this, &CTransformNode::relative);
}

void CTransformNode::UpdateWorldBelowParent() {
    if (outOfDate) UpdateLocalMatrix();
    local.SetTranslation(position);
    world.Multiply(parent->world, local);
}

void CTransformNode::SetParent(CTransformNode* newParent) {
    if (newParent) position = VectorZero;
    parent = newParent ? newParent : &WorldRoot();
}

void CTransformNode::Reparent(CTransformNode* newParent) {
    UpdateWorldFrom(IdentityMatrix);
    const CMatrix placement = relative;
    parent = newParent ? newParent : &WorldRoot();
    parent->UpdateWorldFrom(IdentityMatrix);
    CMatrix intoParent;
    intoParent.SetInverseOf(parent->relative);
    local.Multiply(intoParent, placement);
    position = local.Translation();
}

ObjectRef::ObjectRef(CSceneObject* object) : target(object ? object->self : nullptr) {}

CSceneObject::CSceneObject() : self(std::make_shared<CSceneObject*>(this)) {
    AllObjects().push_back(this);
}

CSceneObject::~CSceneObject() {
    if (scene) scene->ForgetObject(*this);
    *self = nullptr;
    std::erase(AllObjects(), this);
    for (CSceneObject* other : AllObjects()) {
        for (CTransformNode& node : other->nodes)
            if (node.parent && node.parent->object == this) node.MakeRoot();
    }
}

std::unique_ptr<CSceneObject> CSceneObject::Create(MeshPtr mesh) {
    if (!mesh || mesh->parts.empty()) return nullptr;
    std::unique_ptr<CSceneObject> object(new CSceneObject);
    object->mesh = std::move(mesh);
    object->nodes.resize(object->mesh->parts.size());
    object->LinkNodes();
    for (CTransformNode& node : object->nodes) {
        const MeshPart& part = node.Part();
        node.position = part.position;
        node.local.SetTranslation(part.position);
        node.top = part.parent == kNoPart;
        if (!node.top) node.parent = &object->nodes[part.parent];
    }
    return object;
}

void CSceneObject::LinkNodes() {
    const auto nodeOf = [&](int part) { return part == kNoPart ? nullptr : &nodes[part]; };
    for (int index = 0; index < std::ssize(nodes); ++index) {
        CTransformNode& node = nodes[index];
        node.index = index;
        node.object = this;
        node.firstChild = nodeOf(node.Part().firstChild);
        node.nextSibling = nodeOf(node.Part().nextSibling);
    }
}

std::unique_ptr<CSceneObject> CSceneObject::Clone() const {
    std::unique_ptr<CSceneObject> copy(new CSceneObject);
    copy->name = name;
    copy->hidden = hidden;
    copy->notPickable = notPickable;
    copy->followsRootMotion = followsRootMotion;
    copy->rootDisplacement = rootDisplacement;
    copy->mesh = mesh->Clone();
    copy->nodes = nodes;
    copy->LinkNodes();
    for (CTransformNode& node : copy->nodes)
        if (node.parent->object == this) node.parent = &copy->nodes[node.parent->index];
    return copy;
}

void CSceneObject::Release() {
    if (scene) scene->RemoveObject(this);
}

CTransformNode* CSceneObject::FindNode(std::string_view partName) {
    const int part = mesh->FindPart(partName);
    return part == kNoPart ? nullptr : &nodes[part];
}

void CSceneObject::SetScale(float scale) {
    mesh->SetScale(scale);
    for (CTransformNode& node : nodes) node.position = node.Part().position;
}

void CSceneObject::SetScaleVector(const CVector& factors) {
    Root().scale = factors;
    Root().outOfDate = true;
}

void CSceneObject::UpdateRootRotation() {
    const CVector& angles = Root().angles;
    EulerToMatrix4096(Root().local, TruncateToInt(angles.x), TruncateToInt(angles.y), TruncateToInt(angles.z),
                      kOrderRotatingXyz);
}

void CSceneObject::ReplaceFaceMaterial(int oldSlot, int newSlot) {
    for (MeshFace& face : mesh->faces)
        if (face.material == oldSlot) face.material = newSlot;
}

CBox3 CSceneObject::GetBounds() {
    Root().UpdateWorld();
    for (const int part : mesh->PartsParentsFirst()) nodes[part].UpdateWorldBelowParent();
    const CVector origin = Root().world.Translation();
    CBox3 box;
    for (const CTransformNode& node : nodes)
        for (const CVector& vertex : mesh->VerticesOf(node.Part())) box.Add(node.world.Transform(vertex).Minus(origin));
    return box;
}

}  // namespace kelidra
