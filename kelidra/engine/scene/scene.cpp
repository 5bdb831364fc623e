#include "kelidra/engine/scene/scene.h"

#include "kelidra/avatar/motion/animation_player.h"
#include "kelidra/engine/files/file_paths.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/mesh/import_3ds.h"
#include "kelidra/engine/mesh/materials.h"
#include "platform/clock.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr int kAnimations = 100, kPlaybacks = 200;

CScene* mainScene = nullptr;

}  // namespace

CScene::CScene() : player(std::make_unique<CAnimPlayer>()) {
    player->Init(kAnimations, kPlaybacks, this);
    if (!mainScene) mainScene = this;
}

CScene::~CScene() {
    Clear();
    if (mainScene == this) mainScene = nullptr;
}

CScene* CScene::Main() {
    return mainScene;
}

void CScene::Clear() {
    player->Clear();
    for (size_t slot = slots.size(); slot-- > 0;) RemoveObject(slots[slot].object);
    while (!displayList.empty()) HideObject(displayList.back());
    slots.clear();
    meshes.clear();
    sky = -1;
}

int CScene::Fail(std::string_view message, std::string_view name) {
    ShowWarning({message, name});
    ++errorCount;
    return -1;
}

int CScene::ImportObject(const std::string& fileName, float scale, bool weldAll) {
    const GatheredWarnings warnings;
    if (fileName.empty()) {
        ++errorCount;
        return -1;
    }
    gMaterialTable.textureFolder = dataFolder;
    const std::string key = GetFileTitle(fileName);
    const auto known =
        std::ranges::find_if(meshes, [&](const MeshPtr& mesh) { return host::EqualIgnoringCase(mesh->name, key); });
    MeshPtr mesh = known == meshes.end() ? nullptr : *known;
    if (!mesh) {
        mesh = ImportSceneMesh3DS(dataFolder + fileName, weldAll);
        if (!mesh) return Fail("Import3DS ERROR", fileName);
        mesh->SetScale(scale);
        mesh->name = key;
    }
    std::unique_ptr<CSceneObject> object = CSceneObject::Create(mesh);
    if (!object) return Fail("CreateObj ERROR", fileName);
    object->name = key;
    return AddObject(std::move(object));
}

CSceneObject* CScene::LoadObject(const std::string& fileName, bool weldAll) {
    return ObjectAt(ImportObject(fileName, 1, weldAll));
}

int CScene::AddObject(CSceneObject& object) {
    const bool newMesh = std::ranges::find(meshes, object.mesh) == meshes.end();
    if (newMesh && meshes.size() == kMaxMeshes) return Fail("TOO MUCH MESHES", object.mesh->name);
    int slot = SlotOf(&object);
    if (slot < 0) slot = SlotOf(nullptr);
    if (slot < 0) {
        if (slots.size() == kMaxObjects) return Fail("TOO MUCH OBJECTS", object.name);
        slot = static_cast<int>(slots.size());
        slots.emplace_back();
    }
    if (newMesh) meshes.push_back(object.mesh);
    slots[slot].object = &object;
    object.scene = this;
    ShowObject(&object);
    return slot;
}

int CScene::AddObject(std::unique_ptr<CSceneObject> object) {
    const int slot = object ? AddObject(*object) : -1;
    if (slot >= 0) slots[slot].owned = std::move(object);
    return slot;
}

std::unique_ptr<CSceneObject> CScene::RemoveObject(CSceneObject* object) {
    const int slot = object ? SlotOf(object) : -1;
    if (slot < 0) {
        HideObject(object);
        return nullptr;
    }
    std::unique_ptr<CSceneObject> owned = std::move(slots[slot].owned);
    ForgetObject(*object);
    return owned;
}

void CScene::ForgetObject(CSceneObject& object) {
    if (cursor == &object) cursor = nullptr;
    if (surround == &object) surround = nullptr;
    player->RemoveObject(&object);
    HideObject(&object);
    if (const int slot = SlotOf(&object); slot >= 0) slots[slot].object = nullptr;
    object.scene = nullptr;
    DropUnusedMeshes(object.mesh);
}

// Also those that objects have exchanged for others.
void CScene::DropUnusedMeshes(const MeshPtr& justLeft) {
    const bool used =
        std::ranges::any_of(slots, [&](const Slot& slot) { return slot.object && slot.object->mesh == justLeft; });
    std::erase_if(meshes, [&](const MeshPtr& mesh) { return mesh.use_count() == 1 || (!used && mesh == justLeft); });
}

int CScene::SlotOf(const CSceneObject* object) const {
    const auto slot = std::ranges::find(slots, object, &Slot::object);
    return slot == slots.end() ? -1 : static_cast<int>(slot - slots.begin());
}

CSceneObject* CScene::ObjectAt(int slot) const {
    return slot >= 0 && slot < std::ssize(slots) ? slots[slot].object : nullptr;
}

CSceneObject* CScene::ObjectNamed(std::string_view name) const {
    for (const Slot& slot : slots)
        if (slot.object && host::EqualIgnoringCase(slot.object->name, name)) return slot.object;
    return nullptr;
}

CSceneObject* CScene::FindObject(std::string_view name) {
    CSceneObject* object = ObjectNamed(name);
    if (!object) ++errorCount;
    return object;
}

int CScene::ObjectCount() const {
    return static_cast<int>(std::ranges::count_if(slots, [](const Slot& slot) { return slot.object != nullptr; }));
}

bool CScene::ShowObject(CSceneObject* object) {
    if (!object) return false;
    if (std::ranges::find(displayList, object) != displayList.end()) return true;
    if (displayList.size() == kMaxShown) return false;
    displayList.push_back(object);
    object->scene = this;  // so that it leaves the list when it ends
    object->hidden = false;
    return true;
}

void CScene::HideObject(CSceneObject* object) {
    if (std::erase(displayList, object) == 0) return;
    object->hidden = true;
    if (SlotOf(object) < 0) object->scene = nullptr;
}

void CScene::SetCursorObject(std::string_view name) {
    if (cursor) cursor->hidden = true;
    CSceneObject* object = ObjectNamed(name);
    if (!object) return ShowWarning({"Cursor Not Found", name});
    object->hidden = false;
    object->notPickable = true;
    cursor = object;
}

void CScene::UpdateObjectNodes(CSceneObject* object) {
    if (object) object->Root().UpdateWorld();
}

CAnimPlayback* CScene::AddObjectAnimation(CSceneObject* object, const std::string& path) {
    return player->Add(object, path);
}

CAnimPlayback* CScene::AddAnimation(CSceneObject* object, const std::string& fileName) {
    return AddObjectAnimation(object, dataFolder + fileName);
}

void CScene::RemoveAnimation(CAnimPlayback* playback) {
    player->Remove(playback);
}

void CScene::StampTime() {
    clock = host::GetTickCount();
}

void CScene::AnimStep() {
    player->StepTo(clock);
}

void CScene::SetSky(std::string_view textureName) {
    constexpr MaterialColour kBlue{0, 0, 0, 205};
    sky = gMaterialTable.Add(
        "LeCiel", {.ambient = kBlue, .diffuse = kBlue, .specular = kBlue, .flags = kMaterialTextured}, textureName);
}

void CScene::SetSurround(const std::string& fileName, float scale) {
    surround = LoadObject(fileName, true);
    if (!surround) return;
    surround->SetScale(scale);
    surround->GetBounds();  // brings its matrices up to date
}

}  // namespace kelidra
