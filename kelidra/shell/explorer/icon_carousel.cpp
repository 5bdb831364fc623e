#include "kelidra/shell/explorer/icon_carousel.h"

#include <algorithm>

#include "kelidra/engine/mesh/materials.h"

namespace kelidra {
namespace {

constexpr float kSlowest = 1 / 350.f, kFastest = 1 / 60.f;  // entries a millisecond
constexpr float kSpeedGain = 0.000005f;                     // for each millisecond that an arrow is held

}  // namespace

CIconCarousel::~CIconCarousel() {
    for (const Item& item : items) gMaterialTable.Free(item.material);
}

void CIconCarousel::SetArc(float startDegrees, float itemDegrees) {
    startAngle = startDegrees;
    itemAngle = itemDegrees;
}

bool CIconCarousel::Build(CScene& into, CSceneObject* model, std::string_view materialName) {
    if (!model) return false;
    scene = &into;
    const int material = gMaterialTable.Find(materialName);
    while (std::ssize(items) < std::min(itemCount, kMostItems)) items.push_back(MakeItem(*model, material));
    brush = std::make_unique<CTextureBrush>(model, material, kBrushPaints);
    Place();
    return true;
}

CIconCarousel::Item CIconCarousel::MakeItem(const CSceneObject& model, int modelMaterial) const {
    Item item{model.Clone()};
    scene->AddObject(*item.object);
    scene->HideObject(item.object.get());

    const CMaterial* shared = gMaterialTable.At(modelMaterial);
    if (CMaterial* own = shared ? gMaterialTable.Duplicate(*shared) : nullptr) {
        own->values.ambient = own->values.diffuse = {1, 1, 1, 1};
        own->values.specular = ofButtons ? MaterialColour{1, 1, 1, 1} : MaterialColour{1, 0, 0, 0};
        item.material = gMaterialTable.IndexOf(own);
        item.object->ReplaceFaceMaterial(modelMaterial, item.material);
    }
    return item;
}

void CIconCarousel::HangFrom(CTransformNode* parent) {
    for (const Item& item : items) item.object->Root().Reparent(parent);
}

void CIconCarousel::Place() {
    const float rolled = place - std::floor(place);
    for (int k = 0; k < std::ssize(items); ++k) {
        const float degrees = startAngle + (float(k + 1) - rolled) * itemAngle;
        const float radians = degrees * kPi / 180;
        CTransformNode& root = items[k].object->Root();
        root.position = centre.Plus({radius * std::cos(radians), 0, -radius * std::sin(radians)});
        root.angles = {0, std::round((degrees - 90) * kEngineTurn / 360), 0};
        root.UpdateLocalMatrix();
    }
}

void CIconCarousel::Rewind() {
    place = speed = 0;
    target = heldDirection = 0;
    Place();
    ShowIcons();
}

void CIconCarousel::Scroll(int direction, float milliseconds) {
    const bool isPressed = direction != 0 && std::exchange(heldDirection, direction) != direction;
    if (direction == 0) heldDirection = 0;
    const auto goOnFrom = [&](float entry) {
        target = std::clamp(int(direction > 0 ? std::ceil(entry) - 1 : std::floor(entry) + 1), 0, LastFirst());
    };
    if (isPressed) {
        const bool turnsBack = (float(target) - place) * float(direction) > 0;
        goOnFrom(turnsBack ? place : float(target));
    }
    if (place == float(target) || frozen) return;

    speed = direction == 0 ? kSlowest : std::clamp(speed + kSpeedGain * milliseconds, kSlowest, kFastest);
    const int before = int(place);
    const float distance = speed * milliseconds;
    if (std::abs(float(target) - place) > distance) {
        place += std::copysign(distance, float(target) - place);
    } else {
        place = float(target);
        if (direction != 0) goOnFrom(place);
        if (place == float(target)) speed = 0;
    }
    if (int(place) != before) ShowIcons();
    Place();
}

void CIconCarousel::ShowIcons() {
    for (int k = 0; k < std::ssize(items); ++k) {
        CMaterial* material = gMaterialTable.At(items[k].material);
        if (material && HasEntry(EntryOf(k))) material->SetTexture(list.Icon(EntryOf(k)));
    }
    if (!frozen) UpdateVisibility();
}

void CIconCarousel::UpdateVisibility() {
    frozen = false;
    for (int k = 0; k < std::ssize(items); ++k) {
        CSceneObject* object = items[k].object.get();
        HasEntry(EntryOf(k)) ? void(scene->ShowObject(object)) : scene->HideObject(object);
    }
}

void CIconCarousel::HideAll() {
    frozen = true;
    for (const Item& item : items) scene->HideObject(item.object.get());
}

int CIconCarousel::ItemAt(const CSceneObject* object) const {
    const auto item = std::ranges::find(items, object, [](const Item& each) { return each.object.get(); });
    return item == items.end() ? -1 : EntryOf(int(item - items.begin()));
}

}  // namespace kelidra
