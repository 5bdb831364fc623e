#include "kelidra/shell/explorer/icon_carousel.h"

#include <algorithm>

#include "kelidra/engine/mesh/materials.h"

namespace kelidra {
namespace {

constexpr float kSpeedGain = 0.0002f, kSpeedLoss = 0.0006f;  // per millisecond
constexpr float kMostItemsPerMillisecond = 0.1f;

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
    subStep = kStepsPerItem - 1;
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
        own->values.ambient = own->values.diffuse = own->values.specular = {1, 1, 1, 1};
        item.material = gMaterialTable.IndexOf(own);
        item.object->ReplaceFaceMaterial(modelMaterial, item.material);
    }
    return item;
}

void CIconCarousel::HangFrom(CTransformNode* parent) {
    for (const Item& item : items) item.object->Root().Reparent(parent);
}

void CIconCarousel::Place() {
    for (int k = 0; k < std::ssize(items); ++k) {
        const int ringPoint = subStep + kStepsPerItem * k;
        const float degrees = startAngle + float(ringPoint + 1) * itemAngle / kStepsPerItem;
        const float radians = degrees * kPi / 180;
        CTransformNode& root = items[k].object->Root();
        root.position = centre.Plus({radius * std::cos(radians), 0, -radius * std::sin(radians)});
        root.angles = {0, std::round((degrees - 90) * kEngineTurn / 360), 0};
        root.UpdateLocalMatrix();
    }
}

void CIconCarousel::Rewind() {
    firstEntry = 0;
    subStep = kStepsPerItem - 1;
    speed = 0;
    Place();
    ShowIcons();
}

void CIconCarousel::Scroll(float acceleration, float milliseconds) {
    Accelerate(acceleration, milliseconds);
    if (speed == 0 || frozen) return;

    const int steps =
        std::clamp(TruncateToInt(milliseconds * std::abs(speed * kStepsPerItem / itemAngle)), 0, kStepsPerItem);
    const int firstBefore = firstEntry;
    speed > 0 ? StepBack(steps) : StepOn(steps);
    if (firstEntry != firstBefore) ShowIcons();
    Place();
}

void CIconCarousel::Accelerate(float acceleration, float milliseconds) {
    if (acceleration != 0) {
        speed += kSpeedGain * acceleration * milliseconds;
    } else {
        speed = std::copysign(std::max(std::abs(speed) - kSpeedLoss * milliseconds, 0.f), speed);
    }
    const float limit = kMostItemsPerMillisecond * std::abs(itemAngle);
    speed = std::clamp(speed, -limit, limit);
}

void CIconCarousel::StepBack(int steps) {
    if (firstEntry < 0) return;
    subStep += steps;
    if (subStep <= kStepsPerItem) return;
    subStep = --firstEntry < 0 ? 0 : subStep - kStepsPerItem;
}

void CIconCarousel::StepOn(int steps) {
    const int lastFirst = list.Count() - int(items.size()) / 2;
    if (firstEntry >= lastFirst) return;
    subStep -= steps;
    if (subStep >= 0) return;
    subStep = ++firstEntry >= lastFirst ? kStepsPerItem : subStep + kStepsPerItem;
}

void CIconCarousel::ShowIcons() {
    for (int k = 0; k < std::ssize(items); ++k) {
        CMaterial* material = gMaterialTable.At(items[k].material);
        if (material && HasEntry(firstEntry + k)) material->SetTexture(list.Icon(firstEntry + k));
    }
    if (!frozen) UpdateVisibility();
}

void CIconCarousel::UpdateVisibility() {
    frozen = false;
    for (int k = 0; k < std::ssize(items); ++k) {
        CSceneObject* object = items[k].object.get();
        HasEntry(firstEntry + k) ? void(scene->ShowObject(object)) : scene->HideObject(object);
    }
}

void CIconCarousel::HideAll() {
    frozen = true;
    for (const Item& item : items) scene->HideObject(item.object.get());
}

int CIconCarousel::ItemAt(const CSceneObject* object) const {
    const auto item = std::ranges::find(items, object, [](const Item& each) { return each.object.get(); });
    return item == items.end() ? -1 : firstEntry + int(item - items.begin());
}

}  // namespace kelidra
