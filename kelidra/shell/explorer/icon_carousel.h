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

    explicit CIconCarousel(const CFileList& list) : list(list) {}
    CIconCarousel(const CIconCarousel&) = delete;
    ~CIconCarousel();

    // To be set before Build.
    int itemCount = 0;
    bool ofButtons = false;
    float radius = 0;
    CVector centre;
    void SetArc(float startDegrees, float itemDegrees);
    bool Build(CScene& into, CSceneObject* model, std::string_view materialName);
    void HangFrom(CTransformNode* parent);  // the arc stays where it is seen

    void Rewind();  // after the list was filled anew
    // While an arrow is held, towards earlier entries (1) or later ones (-1). Each press goes on by one entry, a long
    // one further and faster; released (0), the list rolls on until an entry is in its place.
    void Scroll(int direction, float milliseconds);
    bool GoesOn(int direction) const { return direction > 0 ? place > 0 : place < float(LastFirst()); }
    void Place();
    void ShowIcons();
    void UpdateVisibility();
    void HideAll();  // and keeps them hidden until UpdateVisibility

    int ItemAt(const CSceneObject* object) const;  // the entry that it shows; -1 for other objects
    float FirstEntry() const { return place; }
    CTextureBrush* Brush() const { return brush.get(); }  // its background is the model's own picture

  private:
    struct Item {
        std::unique_ptr<CSceneObject> object;
        int material = -1;
    };

    Item MakeItem(const CSceneObject& model, int modelMaterial) const;
    int LastFirst() const { return std::max(list.Count() - std::max(int(items.size()) / 2, 1), 0); }
    int EntryOf(int item) const { return int(place) + item; }
    bool HasEntry(int entry) const { return entry >= 0 && entry < list.Count(); }

    const CFileList& list;
    CScene* scene = nullptr;
    std::vector<Item> items;
    std::unique_ptr<CTextureBrush> brush;
    float startAngle = 0, itemAngle = 0;  // degrees
    float place = 0;                      // the first entry that is seen; between two while the list rolls
    int target = 0;                       // where it will rest
    float speed = 0;                      // entries a millisecond
    int heldDirection = 0;
    bool frozen = false;
};

}  // namespace kelidra
