// The widgets that are only pressed.
#pragma once

#include <vector>

#include "kelidra/shell/widgets/widget.h"

namespace kelidra {

class CButtonWidget : public CWidget {
  public:
    explicit CButtonWidget(const WidgetStyle* style, WidgetType type = WidgetType::Button) : CWidget(type, style) {}
    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    void Redraw() override { Refresh(); }
    void Refresh() override { PaintCaption(caption); }
};

// Two buttons on one plate: the left half means yes.
class CBiBoolWidget : public CButtonWidget {
  public:
    explicit CBiBoolWidget(const WidgetStyle* style) : CButtonWidget(style, WidgetType::BiBool) {}
    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    void Refresh() override { PaintHalves(); }

    bool on = false;

  protected:
    void Describe(WidgetEvent& report) const override { report.on = on; }
};

// A switch; `caption` is what it shows while off.
class CBooleanWidget : public CButtonWidget {
  public:
    explicit CBooleanWidget(const WidgetStyle* style) : CButtonWidget(style, WidgetType::Boolean) {}
    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    void Refresh() override { PaintCaption(on ? onCaption : caption); }

    bool on = false;
    std::string onCaption;

  protected:
    void Describe(WidgetEvent& report) const override { report.on = on; }
};

// Opens a panel of its own in its menu's sub-menu target.
class CButtonListWidget : public CButtonWidget {
  public:
    explicit CButtonListWidget(const WidgetStyle* style) : CButtonWidget(style, WidgetType::ButtonList) {}
    void Init(std::string_view newName, uint32_t newId, CGadget* newOwner, EventCode newEvent,
              CMenuGadget* newMenu) override;
    void SetCaption(std::string_view text) override;
    void Detach() override;
    void Redraw() override;
    void Refresh() override { PaintHalves(); }  // gestures have their key beside them
    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    bool Notify() override;
    bool Randomise() override;
    CWidget* FindByObject(const CSceneObject* picked) override;

    CPanel* SubPanel() const { return subPanel.lock().get(); }

  protected:
    void Describe(WidgetEvent& report) const override;

  private:
    std::weak_ptr<CPanel> subPanel;  // the other menu's, which may end first
};

// A picture that tells where it was pressed.
class CBitmapWidget : public CWidget {
  public:
    explicit CBitmapWidget(const WidgetStyle* style) : CWidget(WidgetType::Bitmap, style) {}
    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;

    TexCoord uv;

  protected:
    void Describe(WidgetEvent& report) const override { report.uv = uv; }
};

// One of several texts, between two arrows: the part "Right" steps back, "Left" forward.
class CComboWidget : public CButtonWidget {
  public:
    static constexpr size_t kMostItems = 32;

    explicit CComboWidget(const WidgetStyle* style) : CButtonWidget(style, WidgetType::Combo) {}
    bool AddItem(std::string_view text);
    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    void Refresh() override;
    void Detach() override;

    int index = 0;
    std::vector<std::string> items;

  protected:
    void Describe(WidgetEvent& report) const override { report.index = index; }
};

}  // namespace kelidra
