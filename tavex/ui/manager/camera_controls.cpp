// Which camera the view looks through, and pads that move it with the view's own mouse tasks.
#include "classlib/failure.h"
#include "classlib/window.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/manager/controls.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/popup_menu.h"

namespace {

constexpr int16_t kCameraMenu = 188;

struct Pad {
    int number;
    TVLRect place;
    int32_t picture;
    CMouseTask* (*task)();
    DragAxes axes;
    bool needsPerspective;  // a parallel view can only be moved
};

constexpr Pad kPads[] = {
    {kCameraBall, {41, 66, 125, 150}, 21026, RotateTask, {true, true, true}, true},
    {kPlanePad, {6, 66, 36, 96}, 21027, TranslateTask, {true, true, false}, false},
    {kGroundPad, {130, 66, 160, 96}, 21028, TranslateTask, {true, false, true}, false},
    {kSidePad, {6, 116, 36, 146}, 21029, TranslateTask, {false, true, true}, false},
    {kRollPad, {130, 116, 160, 146}, 21030, RotateTask, {false, false, true}, true},
    {kFocalPad, {41, 154, 125, 170}, 21031, TaperTask, {}, true},
};

constexpr struct {
    int32_t picture, command;
} kButtons[] = {
    {21021, cmdFaceCamera},   {21022, cmdRightHandCamera}, {21023, cmdLeftHandCamera},
    {21024, cmdPosingCamera}, {21025, cmdFlyAround},
};

// It has no ground that could show its state.
class BallElement : public CInterfaceElement {
    void Draw(const ElementCanvas& canvas) const override {
        if (const TVLImage* ball = ShownImage())
            canvas.DrawCentred(*ball, Bounds(), !isEnabled ? 0.35f : isHovered || isPressed ? 1 : 0.85f);
    }
};

class CameraControls : public ControlGroup {
  public:
    explicit CameraControls(CVeskPane& pane) : ControlGroup(pane, kCameraPlate) {
        popup = &Add<CPopupElement>(kCameraPopup, {6, 6, 160, 26});
        popup->pressed = [this](const ElementClick&) { ChooseCamera(); };
        for (int i = 0; const auto& [picture, command] : kButtons) {
            AddCommandButton(kFirstCameraButton + i, RectAt(6 + 31 * i, 32, 28, 28), picture, command);
            ++i;
        }
        for (const Pad& pad : kPads) AddPad(pad);
    }

  private:
    void AddPad(const Pad& pad) {
        CInterfaceElement* element = nullptr;
        if (pad.number == kCameraBall) {
            element = &Add<BallElement>(pad.number, pad.place);
            element->SetNormalImage(SharedImage(pad.picture));
        } else {
            element = &Add<CButtonElement>(pad.number, pad.place, pad.picture, CButtonElement::Ground::Sunken);
        }
        element->cursor = kCameraCursor;
        element->pressed = [this, element, &pad](const ElementClick& click) { Drag(*element, pad, click.point); };
        pads.push_back(element);
    }

    void Drag(CInterfaceElement& element, const Pad& pad, TVLPoint start) {
        TUIPane* view = ShownDocument()->mainView;
        element.SetPressed(true);
        gTranslateAxes = gRotateAxes = pad.axes;
        view->warpDrag = true;
        AtEnd asBefore([&] {
            view->warpDrag = false;
            ResetTranslateAxes();
            ResetRotateAxes();
            element.SetPressed(false);
        });
        const Rect window = view->Window()->GetBounds();
        view->TrackCurrentCamera(pad.task(), ToPoint(ToLong(pane.ToScreen(start)) - LongPt{window.top, window.left}));
    }

    void ChooseCamera() {
        const std::vector<int32_t> commands = {
            cmdMainCamera,     cmdAuxCamera, cmdDollyCamera,  0, cmdFrontCamera,  cmdBackCamera, cmdLeftCamera,
            cmdRightCamera,    cmdTopCamera, cmdBottomCamera, 0, cmdPosingCamera, cmdFaceCamera, cmdLeftHandCamera,
            cmdRightHandCamera};
        TUIDoc& document = *ShownDocument();
        TUIPopupMenu menu(kCameraMenu, commands);
        for (const int32_t command : commands)
            if (command && !FindDocumentCommand(command)->IsOffered(document)) menu.Disable(menu.ItemOf(command));
        menu.SetCheck(menu.ItemOf(document.CurrentCameraCommand()));
        menu.TrackAndDispatch(pane.ToScreen(popup->Bounds().TopLeft()), document);
    }

    void Show(TUIDoc* document) override {
        camera* view = document ? document->currentCamera.Get() : nullptr;
        popup->SetText(view ? view->displayName : "");
        popup->SetEnabled(view);
        for (size_t i = 0; i < pads.size(); ++i)
            pads[i]->SetEnabled(view && (!kPads[i].needsPerspective || HasPerspective(*document)));
    }

    CPopupElement* popup;
    std::vector<CInterfaceElement*> pads;
};

}  // namespace

std::unique_ptr<ControlGroup> MakeCameraControls(CVeskPane& pane) {
    return std::make_unique<CameraControls>(pane);
}
