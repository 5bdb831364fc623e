// The control board of a gesture slot: marks for the members, a track ball with a roller on its rim, the key bar and
// six buttons. It turns presses and drags into events for the keyframer and knows members and keys only by number.
#pragma once

#include <array>
#include <vector>

#include "kelidra/avatar/keyframer/posing.h"
#include "kelidra/shell/widgets/widget.h"

namespace kelidra {

// The data is a WidgetEvent; the remarks name what it holds.
enum : EventCode {
    kEventMemberChosen = 0xBABA2000,  // index
    kEventKeyTime = 0xBABAA000,       // value: the marker's place, in keys
    kEventSetKey = 0xBABAD100,
    kEventToggleKey = 0xBABAD200,
    kEventCopyKey = 0xBABAD300,       // index: where it was dropped
    kEventBallTurned = 0xBABAE000,    // tag: a CVector
    kEventBallPressed = 0xBABAE100,   // or the roller
    kEventRollerTurned = 0xBABAE200,  // tag: a CVector
    kEventBoardButton = 0xBABAF000,   // index: its number. An answer other than 0 flips the button
};

class CKeyerWidget : public CWidget {
  public:
    explicit CKeyerWidget(CSceneObject& board);  // works on a copy

    // With `fromPoint` only x and y count: the direction is the point of the ball above them.
    void SetBallDirection(const CVector& vector, bool fromPoint);
    void SetRoller(float x, float y);
    void SelectMemberMark(int member);
    void SetButton(int number, bool on);
    void SetKeyCount(int lastKey);
    void ShowKeyMarks(uint32_t mask);
    void SetSliderTime(float keys);

    bool Press(const PickInfo& pick, const CVector& point, MouseButton button) override;
    bool Drag(const CVector& movement) override;
    bool EndDrag() override;

    float radius = 0;  // of the ball

  private:
    int Send(EventCode code, float value = 0, CVector* vector = nullptr);
    CVector PointerIn(CTransformNode& part) const;
    CVector PointerOnBall() const;
    float KeyX(float keys) const { return (keyCount / 2 - keys) * spacing; }
    float KeysAt(float x) const { return keyCount / 2 - x / spacing; }
    int KeyIndexAt(float x) const { return TruncateToInt(0.5f + KeysAt(x)); }  // may lie beyond the bar
    bool IsOnBar(const CVector& place) const;

    void PressPrimary(CTransformNode& part);
    void PressSecondary();
    void PressButton(CTransformNode& part, int number);
    void PressBar(CTransformNode& part, bool quick);
    int SnapToKey(float x);
    void Grab(CTransformNode* part);
    void GrabKeyMark(CTransformNode& mark);
    void DragBall(const CVector& from, const CVector& to);
    void DragKnob(const CVector& to);
    void DragSlider(float distance);
    void DropKeyMark(CTransformNode& marker);

    // Null where the board has none.
    CTransformNode *bar = nullptr, *ball = nullptr, *handle = nullptr, *knob = nullptr;
    CTransformNode *slider = nullptr, *selector = nullptr, *copyMarker = nullptr;
    std::array<CTransformNode*, kMemberCount> memberMarks = {};
    std::vector<CTransformNode*> keyMarks;

    float keyCount = 0;  // the last key's index
    float spacing = 1, sliderX = 0;
    float tolerance = 0;  // how far above or below the bar a dragged key is still on it
    CVector direction = VectorZ, roller = VectorY;

    CTransformNode* dragTarget = nullptr;
    CVector dragStart;  // on the ball, or the place of the dragged key
    const CTransformNode* lastPart = nullptr;
    uint32_t lastPressTime = 0;
};

}  // namespace kelidra
