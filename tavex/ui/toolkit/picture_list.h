// A column of pictures with their names, one of which can be chosen.
#pragma once

#include <optional>

#include "tavex/ui/toolkit/handlers.h"

class CPictureList : public CInterfaceElement {
  public:
    static constexpr int kNone = -1;
    static constexpr int32_t kPictureSize = 91, kItemHeight = 112;
    struct Preview {
        ImageRef picture;
        std::string label;  // in its lower right corner
    };

    explicit CPictureList(CScrollBarElement& scrollBar);
    // Nothing is chosen afterwards. A preview is asked for when its item first comes into sight.
    void SetItems(std::vector<std::string> names, std::function<Preview(int index)> makePreview);
    void SetMarker(ImageRef picture) { Change(marker, std::move(picture)); }  // frames the chosen one
    void FitScrollBar();                                                      // after a change of size
    void Select(int index);                                                   // and brings it into sight
    int Selected() const { return selected; }
    int ItemAt(TVLPoint point) const;

    void Draw(const ElementCanvas& canvas) const override;
    bool Track(const ElementClick& click) override;  // true: on an item, which is the chosen one now
    void ListNames(std::vector<ElementName>& shown) const override;

  private:
    TVLRect ItemRect(int index) const;
    void DrawItem(const ElementCanvas& canvas, int index) const;

    CScrollBarElement& scrollBar;
    std::vector<std::string> names;
    std::function<Preview(int)> makePreview;
    mutable std::vector<std::optional<Preview>> previews;
    ImageRef marker;
    int selected = kNone;
};
