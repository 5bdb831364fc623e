// The window that shows how a body part bends: its center and end, and the zones in which its skin follows a bend, a
// twist or a scaling. The zones that it shows are drawn in the view and can be dragged there.
#pragma once

#include "classlib/director.h"
#include "tavex/base/math_types.h"
#include "tavex/scene/object_ref.h"

class CMatSphere;
class CStdPopupPane;
class CZoneChannel;
class TUICenterChannel;
class TUIPane;
class ZoneHandles;
class actor;

class CJointTweak : public CFloatDirector {
  public:
    CJointTweak();
    ~CJointTweak() override;
    void Init(CDirectorOwner* supervisor) override;

    void SetActor(actor* object);  // null, a camera or a light: there is nothing to edit
    void ShowSettings();           // after a drag in the view

    void UpdateSphereInverses();  // before the view is drawn: dragged spheres change their zones
    void DrawZones();             // into the view's port
    bool ClickZones(TUIPane* pane, Point where, int16_t modifiers, uint32_t when);
    bool CursorZones(Point where);

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;
    void OpenAt(Point corner) override;
    void CloseWindow(CWindow* closing) override;

  private:
    CZoneChannel* ShownZones();  // null while they are not shown
    void FindTargets(actor& object);
    void ShowTarget();
    void ShowMarkers();
    void EnsureZoneSpheres();
    void UpdateZoneSpheres();
    void Apply(const CCollaborator* typedInto = nullptr);
    bool ApplySwitches(CZoneChannel& channel);
    void ZeroFigureRotations();
    void AlignOrientation();

    struct Target;
    Target* Shown();  // null: there is nothing to edit
    ObjectRef<actor> edited;
    std::unique_ptr<TUICenterChannel> center;
    std::vector<Target> targets;
    // The balls that limit the zones (inner, outer, and the one in which nothing bends), and where they stood last.
    struct Sphere {
        ObjectRef<CMatSphere> handle;
        Matrix4 place;
    };
    std::array<Sphere, 3> spheres;
    size_t selectedEntry = 0;  // stays when another part is edited, also one with fewer targets
    ObjectRef<actor> marked;   // shows its center and end
    CStdPopupPane* popup = nullptr;
    bool isFilling = false;
};

extern CJointTweak* gJointEditor;  // made when it is first wanted
