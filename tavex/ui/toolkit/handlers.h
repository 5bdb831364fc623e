// Ready-made elements, in the states of the program's look.
#pragma once

#include <span>
#include <string>

#include "tavex/ui/toolkit/element.h"

// A panel with round corners, in the element's colour.
class CPlateElement : public CInterfaceElement {
  public:
    explicit CPlateElement(host::COLORREF colour = look::kPanel);
    void Draw(const ElementCanvas& canvas) const override;
};

// One line, cut with an ellipsis where it is too long.
class CTextElement : public CInterfaceElement {
  public:
    explicit CTextElement(const TextStyle& style = {}) : style(style) {}
    void SetText(const std::string& newText) { Change(text, newText); }
    const std::string& Text() const { return text; }
    void Draw(const ElementCanvas& canvas) const override;
    void ListNames(std::vector<ElementName>& names) const override;

  protected:
    std::string text;
    TextStyle style;
};

// A glyph, a text, or the one before the other, on the ground of the button's state.
class CButtonElement : public CTextElement {
  public:
    enum class Ground { None, Raised, Sunken };                              // at rest
    explicit CButtonElement(int32_t picture, Ground ground = Ground::None);  // picture 0: none
    void Draw(const ElementCanvas& canvas) const override;

  protected:
    void DrawGround(const ElementCanvas& canvas) const;

  private:
    Ground ground;
};

// The text of a choice, and the arrow of its menu.
class CPopupElement : public CButtonElement {
  public:
    explicit CPopupElement(Ground ground = Ground::Raised, const TextStyle& textStyle = {});
    void Draw(const ElementCanvas& canvas) const override;
};

// A check box or radio button with its label. The picture of the off state comes with that of the on state.
class CToggleElement : public CTextElement {
  public:
    CToggleElement(int32_t offPicture, int32_t onPicture);
    void Draw(const ElementCanvas& canvas) const override;

  private:
    ImageRef pictures[2];
};

// A field that shows the element's colour.
class CSwatchElement : public CInterfaceElement {
  public:
    void Draw(const ElementCanvas& canvas) const override;
};

// A whole number that is dragged sideways, or typed over after a click.
class CDigitDisplay : public CInterfaceElement {
  public:
    CDigitDisplay();
    void SetRange(int32_t least, int32_t greatest);
    void SetValue(int32_t wanted);  // kept in the range
    int32_t Value() const { return value; }
    void Draw(const ElementCanvas& canvas) const override;
    bool Track(const ElementClick& click) override;  // true when the value has changed
    void ListNames(std::vector<ElementName>& names) const override;

    std::function<void(int32_t)> dragged;  // hears of each value on the way
    int digits = 1;                        // at least, with zeros before them
    std::string unit;

  private:
    std::string Text() const;
    int32_t value = 0, minimum = 0, maximum = 0;
};

// Stands upright beside something that is higher than its place. All measures are those of that thing.
class CScrollBarElement : public CInterfaceElement {
  public:
    void SetExtent(int32_t whole, int32_t seen);
    void SetPosition(int32_t wanted);  // kept in the range
    int32_t Position() const { return position; }
    void SetArrows(ImageRef up, ImageRef down);  // at its ends. Whoever sets them also gives it its ground
    bool CanScroll() const { return extent > page; }
    void Draw(const ElementCanvas& canvas) const override;
    bool Track(const ElementClick& click) override;
    bool Scroll(int32_t notches) override;

    std::function<void()> scrolled;  // by the user
    int32_t step = 1;                // for a notch of the wheel

  private:
    TVLRect Groove() const;
    TVLRect Thumb() const;
    void ScrollTo(int32_t wanted);
    ImageRef upArrow, downArrow;
    int32_t extent = 0, page = 0, position = 0;
};

// A line that parts the buttons of a bar.
CInterfaceElement& AddSeparator(CElementList& list, int key, int32_t x, int32_t top, int32_t bottom);
