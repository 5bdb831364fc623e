#include "classlib/controls.h"

#include "classlib/view_loader.h"
#include "classlib/window.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/appearance.h"

namespace {

constexpr uint32_t kPressTicks = 8;  // how long a button pressed by key looks pressed
constexpr int kRing = 3;             // around the button that Return presses

}  // namespace

// ---- Controls of the Toolbox
// ------------------------------------------------------------------------------------------

CControl::~CControl() {
    if (control) DisposeControl(control);
}

void CControl::ReadView(const ViewItem& item) {
    CPane::ReadView(item);
    value = ToShort(item.GetNumber("value", value));
}

// Its rectangle is the pane's frame: the port's origin is the pane's whenever it draws or tracks.
void CControl::MakeControl(int16_t definition, const Str255 title) {
    CWindow* window = Window();
    if (!window || !window->MacWindow()) return;
    Prepare();
    const Rect frame = ToRect(GetFrame());
    control = NewControl(window->MacWindow(), &frame, title, false, value, minimum, maximum, definition, 0);
    if (control) (*control)->contrlVis = 255;
}

void CControl::SetValue(int16_t newValue) {
    newValue = std::clamp(newValue, minimum, std::max(minimum, maximum));
    if (control && GetControlValue(control) != newValue) {
        (*control)->contrlValue = newValue;
        Refresh();
    }
    if (value == newValue) return;
    value = newValue;
    Refresh();
    BroadcastChange(kControlChanged, &newValue);
}

void CControl::Draw(const Rect&) {
    if (!control) return;
    (*control)->contrlHilite = !IsActive() ? 255 : gGopher == this ? kTakesKeys : 0;
    Draw1Control(control);
}

void CControl::MarkKeyboard() {
    if (!control) CPane::MarkKeyboard();
}

void CControl::Activate() {
    CPane::Activate();
    if (control) (*control)->contrlHilite = 0;
}

void CControl::Deactivate() {
    CPane::Deactivate();
    if (control) (*control)->contrlHilite = 255;
}

void CControl::ResizeFrame(const LongRect& delta) {
    CPane::ResizeFrame(delta);
    if (control) (*control)->contrlRect = ToRect(GetFrame());
}

bool CControl::TrackPress(Point where) {
    if (!control) return false;
    Prepare();
    return TrackControl(control, where, nullptr) != 0;
}

void CButton::ReadView(const ViewItem& item) {
    CControl::ReadView(item);
    Str255 title;
    item.GetText("text", title);
    Create(title, item.GetNumber("cmd", 0));
}

void CButton::Create(const Str255 title, int32_t click) {
    wantsClicks = true;
    command = click;
    MakeControl(Definition(), title);
}

void CButton::SetTitle(const Str255 title) {
    if (!control) return;
    memcpy((*control)->contrlTitle, title, title[0] + 1);
    Refresh();
}

void CButton::SetDefault(bool on) {
    if (isDefault == on) return;
    isDefault = on;
    Refresh();
}

// Its ring may have to be drawn where the button itself is whole.
void CButton::DrawAll(const LongRect& area) {
    CControl::DrawAll({area.top - kRing, area.left - kRing, area.bottom + kRing, area.right + kRing});
}

void CButton::Draw(const Rect& area) {
    const auto isPushButton = [](const CButton* button) { return button && button->Definition() == 0; };
    const bool hasKeyboard = gGopher == this;
    if (isPushButton(this) && (hasKeyboard || (isDefault && !isPushButton(dynamic_cast<CButton*>(gGopher))))) {
        const Rect frame = ToRect(GetFrame());
        Rect around = frame;
        InsetRect(&around, -kRing, -kRing);
        ClipRect(&around);
        DrawDefaultOutline(&frame);
        ForceNextPrepare();
        Prepare();
    }
    CControl::Draw(area);
}

void CButton::DoClick(Point where, int16_t, uint32_t) {
    if (TrackPress(where)) Choose();
}

void CButton::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    constexpr int16_t kReturn = 13, kEnter = 3;
    const bool isAnswer = Definition() == 0 && (character == kReturn || character == kEnter);
    character == ' ' || isAnswer ? Press() : CControl::DoKeyDown(character, keyCode, event);
}

void CButton::Choose() {
    if (command && supervisor) supervisor->DoCommand(command);
}

void CButton::Press() {
    if (!IsActive() || !IsVisible()) return;
    if (control) {
        Prepare();
        uint32_t end = 0;
        HiliteControl(control, inButton);
        Delay(kPressTicks, &end);
        HiliteControl(control, 0);
        Refresh();
    }
    Choose();
}

void CCheckBox::Choose() {
    SetValue(!GetValue());
    CButton::Choose();
}

void CRadioControl::ReadView(const ViewItem& item) {
    CButton::ReadView(item);
    group = item.GetNumber("group", 0);
}

void CRadioControl::Choose() {
    SetValue(1);
    CButton::Choose();
}

std::vector<CRadioControl*> CRadioControl::Group() const {
    std::vector<CRadioControl*> members;
    if (!enclosure) return members;
    for (const auto& view : enclosure->Subviews()) {
        auto* member = dynamic_cast<CRadioControl*>(view.get());
        if (member && member->group == group) members.push_back(member);
    }
    return members;
}

void CRadioControl::SetValue(int16_t newValue) {
    CButton::SetValue(newValue);
    if (!newValue) return;
    for (CRadioControl* member : Group())
        if (member != this) member->SetValue(0);
}

bool CRadioControl::IsTabStop() const {
    const std::vector<CRadioControl*> members = Group();
    return GetValue() || std::ranges::none_of(members, &CRadioControl::GetValue);
}

void CRadioControl::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    constexpr int16_t kLeft = 28, kUp = 30, kDown = 31;
    if (character < kLeft || character > kDown) return CButton::DoKeyDown(character, keyCode, event);
    std::vector<CRadioControl*> members = Group();
    std::erase_if(members, [](CRadioControl* member) { return !member->IsVisible() || !member->IsActive(); });
    if (character == kLeft || character == kUp) std::ranges::reverse(members);
    const auto now = std::ranges::find(members, this);
    if (now == members.end()) return;
    CRadioControl* next = now + 1 == members.end() ? members.front() : *(now + 1);
    next->BecomeGopher(true);
    next->Choose();
}

// The buttons may stand in the group or beside it in the same place; those inside report to it.
void CRadioGroup::SetValue(int16_t item) {
    if (busy) return;
    maximum = 32767;
    busy = true;
    if (CRadioControl* chosen = Find<CRadioControl>(item)) {
        chosen->AddDependent(this);
        chosen->SetValue(1);
    }
    for (const auto& view : subviews) view->AddDependent(this);
    busy = false;
    CControl::SetValue(item);
}

void CRadioGroup::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    auto* button = dynamic_cast<CRadioControl*>(provider);
    if (!busy && button && reason == kControlChanged && button->GetValue()) CControl::SetValue(ToShort(button->id));
}

CView* CRadioGroup::ViewAt(LongPt windowPoint, bool forClick) {
    CView* hit = CControl::ViewAt(windowPoint, forClick);
    return hit == this && forClick ? nullptr : hit;
}

// ---- Pictures
// ---------------------------------------------------------------------------------------------------------

void CPicture::ReadView(const ViewItem& item) {
    CPane::ReadView(item);
    pictureId = ToShort(item.GetNumber("picture", 0));
}

void CPicture::SetPicture(int16_t id) {
    if (pictureId == id) return;
    pictureId = id;
    Refresh();
}

void CPicture::Draw(const Rect&) {
    DrawPictureAt(pictureId, 0, 0);
}

void CPictureButton::ReadView(const ViewItem& item) {
    CControl::ReadView(item);
    item.GetShorts("pictures", {&pictures[0], &pictures[1]});
    command = item.GetNumber("cmd", 0);
    doubleCommand = item.GetNumber("double", 0);
    kind = ToShort(item.GetNumber("kind", kPush));
    group = item.GetNumber("group", 0);
    name = item.GetText("name");
}

void CPictureButton::SetPictures(int16_t off, int16_t on) {
    pictures[0] = off;
    pictures[1] = on;
    Refresh();
}

void CPictureButton::SetCommand(int32_t click, int32_t doubleClick) {
    command = click;
    doubleCommand = doubleClick;
}

void CPictureButton::SetValue(int16_t newValue) {
    CControl::SetValue(newValue);
    if (newValue && group)
        if (CWindow* window = Window()) window->ChooseInGroup(group, this);
}

void CPictureButton::GroupChanged(CView*) {
    SetValue(0);
}

void NoteNameOfPane(CPane& pane, std::string_view name) {
    if (name.empty() || !pane.Window()) return;
    const Rect frame = ToRect(pane.GetFrame());
    const LongPt corner = pane.FrameToWindow({frame.top, frame.left});
    const host::RECT place = {corner.h, corner.v, corner.h + frame.right - frame.left,
                              corner.v + frame.bottom - frame.top};
    const host::HWND window = MSH_GethWnd(pane.Window()->MacWindow());
    host::HostNoteText(window, "", place);
    host::HostNoteText(window, name, place);
}

void CPictureButton::Draw(const Rect&) {
    NoteNameOfPane(*this, name);
    const bool staysOn = kind != kPush;
    const Rect frame = ToRect(GetFrame());
    DrawButtonGround(&frame, highlighted        ? ButtonGround::Pressed
                             : staysOn && value ? ButtonGround::Chosen
                                                : ButtonGround::None);
    const bool swapped = highlighted && !staysOn && pictures[1];
    const InterfacePicture& picture = LoadInterfacePicture(pictures[(value != 0) != swapped]);
    DrawInterfacePicture(picture, (frame.left + frame.right - picture.width) / 2,
                         (frame.top + frame.bottom - picture.height) / 2 + (highlighted && staysOn));
}

void CPictureButton::Highlight(bool on) {
    if (highlighted == on) return;
    highlighted = on;
    DrawNow();
}

bool CPictureButton::TrackPress(const Rect& frame) {
    bool inside = true;
    Highlight(true);
    while (StillDown()) {
        Prepare();
        Point now;
        GetMouse(&now);
        inside = PtInRect(now, &frame);
        Highlight(inside);
    }
    Highlight(false);
    return inside;
}

void CPictureButton::DoClick(Point, int16_t, uint32_t) {
    if (!TrackPress(ToRect(GetFrame()))) return;
    if (kind == kToggle) SetValue(!GetValue());
    if (kind == kStayOn) SetValue(1);
    const int32_t sent = gClicks > 1 && doubleCommand ? doubleCommand : command;
    if (sent && supervisor) supervisor->DoCommand(sent);
}
