// The curve of one parameter over the whole animation, with its keys, the current frame and the sound behind it. Keys
// are dragged in value and in time; a chosen band of frames is keyed, copied and interpolated together.
#pragma once

#include "tavex/scene/object_ref.h"
#include "tavex/ui/panes/graph_view.h"

class CChannel;
class TUIAnimController;
class TUIDoc;

class CParmGraphView : public CGraphView {
  public:
    CParmGraphView() { canBeGopher = true; }

    // Frames are counted from 1.
    void SetChannel(CChannel* shown);
    CChannel* Channel() const { return channel; }
    void ReadValues();       // after a change of the keys
    void UpdateFrameLine();  // while the animation plays only it moves
    GraphRange ValueRange() const;
    bool IsDragging() const { return isDragging; }  // nothing may move under the mouse
    void ShowSound(bool on);
    bool ShowsSound() const { return showsSound; }
    void FollowSound();  // another one, none, or elsewhere

    // Of the keys in the band, or at the current frame. Each is one step of undo.
    void SetInterpolation(int kind);
    void ToggleBreaks();
    void AddKeys();
    void DeleteKeys();
    void Copy();
    void Paste();

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void UpdateMenus() override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void AdjustCursor(Point where, struct Region** region) override;
    int NextTickColumn(int column) const override;

  protected:
    void DrawTimeGrid() override;
    void DrawAxes() override;
    void DrawUnderlay() override;
    void DrawCurve() override;
    void DrawMarks() override;
    bool DragSelection(Point where) override;

  private:
    struct Frames {
        int first, last;
    };
    Frames ChosenFrames() const;
    int FrameAt(int column) const;
    int ColumnOfCurrentFrame() const;
    void DrawFrameLine();
    TUIDoc* Document() const;
    TUIAnimController* Time() const;
    template <typename Edit>
    void EditTrack(Edit edit);
    void KeysChanged();
    void ShowChange();

    void Press(Point where, int16_t modifiers);
    void DragValue(Point where);
    void DragKeyValues(Point where, Frames frames);
    enum class KeyDrag { Move, Copy, MoveNewKey };  // the last goes on with the step of undo that made the key
    bool DragKeysInTime(Point where, Frames frames, KeyDrag kind);
    void Scrub(Point where);

    struct Loudness {
        int16_t least = 0, greatest = 0;
    };
    void ReadSound();

    ObjectRef<CChannel> channel;
    std::vector<float> values;        // of all frames, without what other parameters add
    std::vector<Loudness> sound;      // of each column
    GraphRange soundTimes;            // for which it was read
    const void* soundClip = nullptr;  // only compared
    int32_t soundStart = 0, soundEnd = 0;
    bool showsSound = true;
    bool isDragging = false;
    int32_t frameLineColumn = 0;  // where it was drawn last
};
