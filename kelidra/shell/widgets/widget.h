// A widget is an element of the interface on a scene object of its own: its caption is painted into the object's
// texture, its moving parts are nodes of the object, and it is pressed by picking the object. It lives in a panel and
// reports to an owner gadget.
#pragma once

#include <memory>
#include <string>

#include "kelidra/engine/scene/picking.h"
#include "kelidra/shell/gadgets/gadget_manager.h"
#include "kelidra/shell/widgets/widget_styles.h"

namespace kelidra {

class CMenuGadget;
class CPanel;

// The `data` of a widget's report; its `object` is the CWidget.
struct WidgetEvent {
    uint32_t id = 0;
    WidgetType type = WidgetType::None;
    void* tag = nullptr;

    bool on = false;             // Boolean; BiBool: yes
    float value = 0;             // Picker, Slider
    int index = 0;               // Combo
    TexCoord uv;                 // Bitmap
    bool open = false;           // Title: the panel; ButtonList: its sub-panel, before the press
    CPanel* subPanel = nullptr;  // ButtonList
    std::string_view text;       // Edit
    Rgb8 colour;                 // PickRgb
    bool dragging = false;       // PickRgb
};

class CWidget {
  public:
    static constexpr size_t kLongestCaption = 63;

    explicit CWidget(WidgetType type, const WidgetStyle* style = nullptr);
    CWidget(const CWidget&) = delete;
    virtual ~CWidget();

    // A new brush and object; the object is in the template's scene, hidden.
    void SetStyle(CSceneObject* templateObject, int materialSlot, uint32_t brushFlags);

    void EnterScene();  // hidden

    virtual void SetCaption(std::string_view text);  // only the first letter stays a capital; paints nothing
    virtual void Init(std::string_view newName, uint32_t newId, CGadget* newOwner, EventCode newEvent,
                      CMenuGadget* newMenu);  // the name is also the caption, as it is
    virtual void Detach();
    virtual void Show();
    virtual void Hide();
    virtual void Redraw() {}                   // the caption and the value
    virtual void Refresh() {}                  // the value
    virtual bool Notify();                     // false without an owner
    virtual bool Reserved() { return false; }  // nobody calls it

    // These answer true when the widget wants to be notified.
    virtual bool Press(const PickInfo& pick, const CVector& point, MouseButton button) { return false; }
    virtual void BeginDrag(MouseButton button);
    virtual bool Drag(const CVector& movement) { return false; }  // in the object's axes
    virtual bool EndDrag();
    virtual bool KeyDown(int key, int repeatCount, int flags) { return false; }
    virtual bool KeyUp(int key, int repeatCount, int flags) { return false; }
    virtual bool Randomise() { return false; }

    virtual void Tick() {}
    virtual void OnShow() {}
    virtual void OnHide() {}
    virtual void GainFocus() {}
    virtual void LoseFocus() {}
    virtual CWidget* FindByObject(const CSceneObject* picked);
    virtual void Reveal() { concealed = false; }
    virtual void Conceal() { concealed = true; }

    void PlaySound(WidgetSound sound) const;

    std::string name, caption;
    uint32_t id = 0;
    const WidgetType type;
    CMenuGadget* menu = nullptr;
    CGadget* owner = nullptr;
    EventCode event = kNoEvent;
    void* tag = nullptr;  // the owner's; comes back in the reports

    const WidgetStyle* const style;
    std::unique_ptr<CTextureBrush> brush;  // never null
    ObjectRef object;                      // null without a template
    CScene* scene = nullptr;

    MouseButton dragButton = MouseButton::None;
    bool enabled = true;
    bool concealed = false;  // it stays hidden when its panel opens

    CTransformNode* FindPart(std::string_view partName) const;   // null when the object lacks it
    CTransformNode* Dummy() const { return FindPart("dummy"); }  // where the next widget hangs

  protected:
    virtual void Describe(WidgetEvent& report) const {}  // adds what the type reports
    WidgetEvent Report() const;

    bool AcceptsPress(MouseButton button) const;  // the left button, unless it is disabled, which is heard
    static bool IsOn(const PickInfo& pick, const CTransformNode* part);
    void PaintCaption(std::string_view text);
    void PaintHalves();  // the caption, in two columns
};

}  // namespace kelidra
