// A panel is a title with widgets that hang one below the other. A menu holds panels, of which at most one is open, and
// turns the pointer's presses and drags and the keys into the operations of their widgets.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "kelidra/shell/widgets/widgets.h"

namespace kelidra {

class CPointerGadget;

// The class names of the interface's four menus, for CGadgetManager::FindByClass<CMenuGadget>.
inline constexpr const char* kTabMenu = "Menu Custom";
inline constexpr const char* kSubPanelMenu = "Menu Michu";
inline constexpr const char* kOptionMenu = "Menu Option";
inline constexpr const char* kModalMenu = "Menu Modal";

class CPanel : public CWidget, public std::enable_shared_from_this<CPanel> {
  public:
    explicit CPanel(const WidgetStyle* style);

    // Initialised, appended and drawn; null when none can be made. The type User takes `userWidget`.
    CWidget* AddWidget(WidgetType widgetType, std::string_view text, uint32_t widgetId, CGadget* widgetOwner,
                       EventCode widgetEvent, std::unique_ptr<CWidget> userWidget = nullptr);
    // The same by class, as in Add<CSliderWidget>(WidgetType::Slider, ...).
    template <typename Widget, typename... Arguments>
    Widget* Add(Arguments&&... arguments) {
        return dynamic_cast<Widget*>(AddWidget(std::forward<Arguments>(arguments)...));
    }
    void AppendWidget(std::unique_ptr<CWidget> widget);
    bool RemoveWidget(CWidget* widget);
    bool RemoveWidgetByName(std::string_view widgetName) { return RemoveWidget(FindWidgetByName(widgetName)); }
    bool RemoveWidgetById(uint32_t widgetId) { return RemoveWidget(FindWidget(widgetId)); }

    void SortWidgets(const std::function<float(const CWidget&)>& orderOf);  // equals stay as they were

    CWidget* FindWidget(uint32_t widgetId) const;
    CWidget* FindWidgetByName(std::string_view widgetName) const;  // in any case
    const std::vector<std::unique_ptr<CWidget>>& Widgets() const { return widgets; }

    void OpenContents();
    void CloseContents();
    bool IsOpen() const { return open; }

    void Detach() override;
    void Hide() override;
    void Redraw() override;
    void Refresh() override;
    void Tick() override;
    bool Randomise() override;
    CWidget* FindByObject(const CSceneObject* picked) override;
    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    void BeginDrag(MouseButton button) override;
    bool Drag(const CVector& movement) override;
    bool EndDrag() override;

  protected:
    void Describe(WidgetEvent& report) const override { report.open = open; }

  private:
    void Hang(size_t index);
    void SetProgress(float newProgress);

    std::vector<std::unique_ptr<CWidget>> widgets;
    bool open = false;
    float progress = 1;  // of the growing after it was opened
    CVector baseScale{1, 1, 1};
};

class CMenuGadget : public CGadget {
  public:
    CMenuGadget(CGadgetManager* manager, std::string_view className, const WidgetPreset& preset);
    ~CMenuGadget() override;

    CPanel* AddPanel(std::string_view panelName, uint32_t id, CGadget* owner, EventCode event);
    void RemovePanel(CPanel* panel);
    CWidget* AddWidgetToPanel(uint32_t panelId, WidgetType type, std::string_view caption, uint32_t id, CGadget* owner,
                              EventCode event, std::unique_ptr<CWidget> userWidget = nullptr);
    bool RemoveWidgetFromPanel(uint32_t panelId, std::string_view widgetName);

    // Null or -1 when there is none. Names in any case.
    CPanel* FindPanel(uint32_t id) const { return PanelAt(IndexOfPanelId(id)); }
    CPanel* FindPanelByName(std::string_view panelName) const;
    CPanel* PanelAt(int position) const;
    int PanelCount() const { return static_cast<int>(panels.size()); }
    int IndexOfPanelId(uint32_t id) const;
    int IndexOfPanel(const CPanel* panel) const;
    CWidget* FindWidget(uint32_t id) const;
    CWidget* FindWidgetByName(std::string_view widgetName) const;
    CWidget* FindWidgetInPanel(uint32_t panelId, std::string_view widgetName) const;

    void SetHook(CTransformNode* node);  // all panels hang on it, and dragging one moves it
    void PutHookBack();                  // to where it began
    CTransformNode* Hook() const { return hook; }
    // `start` and `step` are yaw in degrees, radius and height.
    void SetCircle(const CVector& start, const CVector& step, const CVector& centre);
    void LayoutPanels();

    bool HasPanel(const CSceneObject* object) const;  // whose own plate it is
    bool OpenPanel(CPanel* panel);
    void ClosePanel();
    CPanel* OpenedPanel() const { return opened; }  // also while the menu is suspended
    int Suspend();                                  // they nest; the count, which is negative
    void Resume();
    bool IsSuspended() const { return suspendCount < 0; }

    void SetFocusWidget(CWidget* widget);  // or null
    CWidget* FocusWidget() const { return focusWidget; }

    int Frame(uint32_t now) override;
    int Tick() override;
    int HandleEvent(EventCode code, const void* data, void* object) override;
    void KeyDown(int key, int repeatCount, int flags) override;
    void KeyUp(int key, int repeatCount, int flags) override;
    bool HandlePointer(const PickInfo& pick, const CVector& point, MouseButton button) override;

    // For the widgets.
    void StartDragging(CWidget& widget);
    void TakeKeys(CWidget& widget);
    void GiveUpKeys(const CWidget& widget);
    void Forget(const CWidget& widget);
    void MoveHook(const CVector& movement);
    void SlideHook(float x, float z);  // never behind where it began, nor far in front

    const WidgetPreset& preset;
    CPointerGadget* pointer = nullptr;
    CMenuGadget* subMenuTarget = nullptr;  // where the panels of its button lists go
    bool keepShown = true;                 // closed panels stay in sight, without their widgets

  private:
    struct Circle {
        CVector start, step, centre;
    };
    void Place(int position);
    void PutAway(CPanel& panel);
    void StopDragging();

    std::vector<std::shared_ptr<CPanel>> panels;
    CPanel* opened = nullptr;
    int suspendCount = 0;
    std::optional<Circle> circle;
    CTransformNode* hook = nullptr;
    CVector hookStart;
    CWidget *draggedWidget = nullptr, *keyWidget = nullptr, *focusWidget = nullptr;
};

}  // namespace kelidra
