// Shows the pictures of a file list on a few objects that stand on an arc, and slides the list through them.
#pragma once

#include <memory>
#include <vector>

#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/explorer/file_lists.h"
#include "kelidra/shell/widgets/texture_brush.h"

namespace kelidra {

class CIconCarousel {
  public:
    static constexpr int kMostItems = 20;
    static constexpr int kStepsPerItem = 28;

    explicit CIconCarousel(const CFileList& list) : list(list) {}
    CIconCarousel(const CIconCarousel&) = delete;
    ~CIconCarousel();

    // To be set before Build.
    int itemCount = 0;
    float radius = 0;
    CVector centre;
    void SetArc(float startDegrees, float itemDegrees);
    bool Build(CScene& into, CSceneObject* model, std::string_view materialName);
    void HangFrom(CTransformNode* parent);  // the arc stays where it is seen

    void Rewind();  // after the list was filled anew
    void Scroll(float acceleration, float milliseconds);
    void Place();
    void ShowIcons();
    void UpdateVisibility();
    void HideAll();  // and keeps them hidden until UpdateVisibility

    int ItemAt(const CSceneObject* object) const;  // the entry that it shows; -1 for other objects
    int FirstEntry() const { return firstEntry; }
    int SubStep() const { return subStep; }
    CTextureBrush* Brush() const { return brush.get(); }  // its background is the model's own picture

  private:
    struct Item {
        std::unique_ptr<CSceneObject> object;
        int material = -1;
    };

    Item MakeItem(const CSceneObject& model, int modelMaterial) const;
    void Accelerate(float acceleration, float milliseconds);
    void StepBack(int steps);
    void StepOn(int steps);
    bool HasEntry(int entry) const { return entry >= 0 && entry < list.Count(); }

    const CFileList& list;
    CScene* scene = nullptr;
    std::vector<Item> items;
    std::unique_ptr<CTextureBrush> brush;
    float startAngle = 0, itemAngle = 0;  // degrees
    int firstEntry = -1, subStep = kStepsPerItem - 1;
    float speed = 0;  // degrees per millisecond; positive brings earlier entries
    bool frozen = false;
};

}  // namespace kelidra
