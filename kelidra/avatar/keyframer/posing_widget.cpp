#include "kelidra/avatar/keyframer/posing_widget.h"

#include <algorithm>
#include <utility>

#include "kelidra/avatar/motion/gestures.h"
#include "kelidra/engine/files/formatted.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "kelidra/shell/widgets/texture_brush.h"
#include "platform/clock.h"

namespace kelidra {
namespace {

constexpr const char* kMarkNames[kMemberCount] = {
    "CENTER", "BASSIN", "HANCHE-G", "ROTULE-G", "CHEVILLE-G", "HANCHE-D",  "ROTULE-D", "CHEVILLE-D", "VENTRE",
    "DOS",    "COU",    "TETE",     "EPAULE-G", "COUDE-G",    "POIGNET-G", "EPAULE-D", "COUDE-D",    "POIGNET-D"};

constexpr float kDefaultBallSize = 700;
constexpr int kDefaultLastKey = 8, kMostKeyMarks = 32;
constexpr uint32_t kQuickPress = 600, kQuickPressOnMark = 1000;  // milliseconds after the press before
constexpr float kDraggedKeyLift = 5;

void PlaceAt(CTransformNode& part, float x, float y) {
    part.position = {x, y, part.position.z};
}

void TurnOver(CTransformNode& button, bool over) {
    button.angles.y = over ? kEngineTurn / 2 : 0;
    button.UpdateLocalMatrix();
}

void CopyLook(CMesh& mesh, const MeshPart& to, const MeshPart& from) {
    for (int i = 0; i < std::min(to.faceCount, from.faceCount); ++i) {
        mesh.FacesOf(to)[i].material = mesh.FacesOf(from)[i].material;
        mesh.FacesOf(to)[i].uv = mesh.FacesOf(from)[i].uv;
    }
}

}  // namespace

CKeyerWidget::CKeyerWidget(CSceneObject& board)
    : CWidget(WidgetType::User), radius(board.mesh->scale * kDefaultBallSize) {
    SetStyle(&board, 0, kBrushClonesObject);
    bar = FindPart("KEYER");
    ball = FindPart("TrakBal");
    handle = FindPart("Button");
    knob = FindPart("Roller");
    slider = FindPart("KSLIDE");
    selector = FindPart("Selector");
    copyMarker = FindPart("copyK");
    std::ranges::transform(kMarkNames, memberMarks.begin(), [this](const char* mark) { return FindPart(mark); });
    for (int key = 0; key < kMostKeyMarks; ++key) {
        CTransformNode* mark = FindPart(Formatted("K%02d", key));
        if (!mark) break;
        keyMarks.push_back(mark);
    }
    if (copyMarker) copyMarker->hidden = true;
    SetKeyCount(kDefaultLastKey);
}

void CKeyerWidget::SetBallDirection(const CVector& vector, bool fromPoint) {
    direction = fromPoint ? BallVector(vector.x, vector.y) : vector.Normalized();
    if (!handle) return;
    const CVector shown = direction.z < 0 ? direction.Negated() : direction;
    PlaceAt(*handle, shown.x * radius, shown.y * radius);
    handle->local.FromQuaternion(RotationBetween(VectorZ, shown));
}

void CKeyerWidget::SetRoller(float x, float y) {
    roller = CVector{x, y, 0}.Normalized();
    if (!knob) return;
    PlaceAt(*knob, roller.x * radius, roller.y * radius);
    knob->local.SetColumn(0, {-roller.y, roller.x, 0});
    knob->local.SetColumn(1, {-roller.x, -roller.y, 0});
}

void CKeyerWidget::SelectMemberMark(int member) {
    if (selector && member >= 0 && member < kMemberCount && memberMarks[member])
        selector->position = memberMarks[member]->position;
}

void CKeyerWidget::SetButton(int number, bool on) {
    if (CTransformNode* button = FindPart(Formatted("B%d", number))) TurnOver(*button, on);
}

void CKeyerWidget::SetKeyCount(int lastKey) {
    if (const CBox3 box = bar ? bar->GetMeshBounds() : CBox3(); box.maxX > box.minX) {
        keyCount = static_cast<float>(lastKey);
        spacing = (box.maxX - box.minX) / (keyCount + 1);
        tolerance = (box.maxY - box.minY) * 0.75f;
    }
    for (size_t key = 0; key < keyMarks.size(); ++key) keyMarks[key]->position.x = KeyX(static_cast<float>(key));
    ShowKeyMarks(0);
    SetSliderTime(0);
}

void CKeyerWidget::ShowKeyMarks(uint32_t mask) {
    for (size_t key = 0; key < keyMarks.size(); ++key) keyMarks[key]->hidden = !(mask >> key & 1);
}

void CKeyerWidget::SetSliderTime(float keys) {
    sliderX = KeyX(std::clamp(keys, 0.0f, keyCount));
    if (slider) slider->position.x = sliderX;
}

int CKeyerWidget::Send(EventCode code, float value, CVector* vector) {
    WidgetEvent report = Report();
    report.value = value;
    report.index = TruncateToInt(value);
    report.tag = vector;
    return owner ? owner->HandleEvent(code, &report, static_cast<CWidget*>(this)) : 0;
}

CVector CKeyerWidget::PointerIn(CTransformNode& part) const {
    part.UpdateWorld();
    return part.world.InverseTransform(menu->pointer->dragWorldPoint);
}

CVector CKeyerWidget::PointerOnBall() const {
    const CVector point = PointerIn(*ball);
    return BallVector(point.x / radius, point.y / radius);
}

bool CKeyerWidget::IsOnBar(const CVector& place) const {
    const int key = KeyIndexAt(place.x);
    return key >= 0 && key <= keyCount && std::abs(place.y) <= tolerance;
}

bool CKeyerWidget::Press(const PickInfo& pick, const CVector&, MouseButton button) {
    if (!enabled || !object || pick.object != object.get() || !menu || !menu->pointer) return false;
    CTransformNode& part = object->nodes[pick.part];
    if (button == MouseButton::Left) PressPrimary(part);
    if (button == MouseButton::Right && bar && part.Part().name.starts_with('K')) PressSecondary();
    return false;
}

void CKeyerWidget::PressPrimary(CTransformNode& part) {
    const bool same = std::exchange(lastPart, &part) == &part;
    const uint32_t now = host::GetTickCount(), pause = now - std::exchange(lastPressTime, now);
    const std::string& partName = part.Part().name;

    if (ball && radius > 0 && (&part == ball || &part == handle || &part == knob)) {
        Grab(&part == knob ? knob : ball);
        dragStart = PointerOnBall();
        Send(kEventBallPressed);
    } else if (&part == slider) {
        Grab(slider);
    } else if (const auto mark = std::ranges::find(memberMarks, &part); mark != memberMarks.end()) {
        const auto member = static_cast<int>(mark - memberMarks.begin());
        SelectMemberMark(member);
        Send(kEventMemberChosen, member);
        if (same && pause < kQuickPressOnMark) Send(kEventSetKey, member);
    } else if (partName.size() > 1 && partName[0] == 'B') {
        PressButton(part, partName[1] - '0');
    } else if (bar && partName.starts_with('K')) {
        PressBar(part, pause < kQuickPress);
    } else if (&part == selector && pause < kQuickPress) {
        Send(kEventSetKey);
    }
}

void CKeyerWidget::PressSecondary() {
    menu->pointer->BeginDrag();
    Send(kEventToggleKey, SnapToKey(PointerIn(*bar).x));
}

void CKeyerWidget::PressButton(CTransformNode& part, int number) {
    const bool wasOver = part.angles.y != 0;
    if (Send(kEventBoardButton, number)) TurnOver(part, !wasOver);
}

void CKeyerWidget::PressBar(CTransformNode& part, bool quick) {
    menu->pointer->BeginDrag();
    const float before = sliderX;
    const int key = SnapToKey(PointerIn(*bar).x);
    if (&part == bar && quick && sliderX == before) Send(kEventSetKey, key);
    if (std::ranges::count(keyMarks, &part)) GrabKeyMark(part);
}

int CKeyerWidget::SnapToKey(float x) {
    const int key = std::clamp(KeyIndexAt(x), 0, TruncateToInt(keyCount));
    Send(kEventKeyTime, key);
    SetSliderTime(key);
    return key;
}

void CKeyerWidget::Grab(CTransformNode* part) {
    dragTarget = part;
    BeginDrag(MouseButton::Left);
}

void CKeyerWidget::GrabKeyMark(CTransformNode& mark) {
    Grab(copyMarker ? copyMarker : &mark);
    dragStart = mark.position;
    dragTarget->position = dragStart.Plus({0, 0, kDraggedKeyLift});
    dragTarget->hidden = false;
    CopyLook(*object->mesh, dragTarget->Part(), mark.Part());
}

bool CKeyerWidget::Drag(const CVector& movement) {
    if (!dragTarget) return false;
    if (dragTarget == ball || dragTarget == knob) {
        const CVector point = PointerOnBall(), before = std::exchange(dragStart, point);
        if (point != before) dragTarget == ball ? DragBall(before, point) : DragKnob(point);
    } else if (dragTarget == slider) {
        DragSlider(movement.x);
    } else {
        dragTarget->position.Add({movement.x, movement.y, 0});
        if (dragTarget == copyMarker) copyMarker->hidden = !IsOnBar(copyMarker->position);
    }
    return false;
}

void CKeyerWidget::DragBall(const CVector& from, const CVector& to) {
    CMatrix turn;
    turn.FromQuaternion(RotationBetween(from, to));
    direction = turn.Rotate(direction);
    Send(kEventBallTurned, 0, &direction);
}

void CKeyerWidget::DragKnob(const CVector& to) {
    SetRoller(to.x, to.y);
    Send(kEventRollerTurned, 0, &roller);
}

void CKeyerWidget::DragSlider(float distance) {
    const float keys = std::clamp(KeysAt(sliderX + distance), 0.0f, keyCount);
    SetSliderTime(keys);
    Send(kEventKeyTime, keys);
}

bool CKeyerWidget::EndDrag() {
    CTransformNode* const dragged = std::exchange(dragTarget, nullptr);
    if (dragged && dragged == slider) {
        SnapToKey(sliderX);
    } else if (dragged && dragged != ball && dragged != knob) {
        DropKeyMark(*dragged);
    }
    return CWidget::EndDrag();
}

void CKeyerWidget::DropKeyMark(CTransformNode& marker) {
    const CVector place = std::exchange(marker.position, dragStart);
    if (&marker == copyMarker) marker.hidden = true;
    if (menu->pointer->Holds(dragButton)) return;  // the board has been closed meanwhile
    Send(IsOnBar(place) ? kEventCopyKey : kEventToggleKey, KeyIndexAt(place.x));
}

}  // namespace kelidra
