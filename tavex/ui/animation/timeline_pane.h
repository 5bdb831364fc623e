// The time line: a row for each figure, element and opened parameter of the scene, a column for each frame, a mark at
// every key. Keys are chosen, set, moved, copied and deleted in it.
//
// The selection is the current frame in the row of the current element, and follows both, until a block of cells is
// chosen. A selected row stands for the keys of all that belongs to it: of a figure, of an element, of one parameter.
// These are what is chosen, wherever their rows go and whether they are seen or not.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "classlib/view.h"
#include "tavex/scene/object_ref.h"

class CChannel;
class CKeyTrack;
class CSceneElement;
class TUIAnimController;
class TUIDoc;
class actor;
class figure;

class TUITimePane : public CPane {
  public:
    struct Row {
        figure* person = nullptr;  // also of the elements of a figure
        actor* object = nullptr;   // null in the row of a figure
        CChannel* channel = nullptr;
        bool isOpen = false;

        bool IsFigure() const { return !object; }
    };
    struct Cells {  // as the rows are now; both ends belong to it
        int firstRow = 0, lastRow = 0;
        int firstFrame = 0, lastFrame = 0;
    };
    struct ChosenKeys {
        std::vector<ObjectRef<CSceneElement>> owners;  // figures, elements, parameters; null once they are gone
        int firstFrame = 0, lastFrame = 0;             // both belong to it

        bool IsEmpty() const;
        bool Includes(const Row& row) const;  // an open row stands for those below it
    };

    void Init(CView* enclosure, CBureaucrat* supervisor, int32_t width, int32_t height, int32_t hPlace, int32_t vPlace,
              int16_t hSizing, int16_t vSizing) override;

    // ---- Rows, scrolling, commands: timeline_pane

    // Of the scene as it is now. The rows hold its objects: ask again after every change.
    const std::vector<Row>& ListRows();
    // Of the current parameter, or of its element; -1 when a closed figure hides it. What hides a sleeve shows the arm.
    int CurrentRow();
    void ToggleRow(int row);
    void ResetRowStates();    // only the first figure is open
    bool SelectRow(int row);  // makes what it shows current in the scene; true when that has changed
    void SelectNeighbour(int32_t command);

    void FollowCurrent();  // the selection too
    void ForgetSelection();
    void ScrollToFrame(int frame);
    void ScrollToRow(int row);
    ChosenKeys Selection();
    ChosenKeys KeysIn(const Cells& cells);
    void SetSelection(int frame, int row);  // the scene goes there
    void SelectCells(const Cells& cells) { block = KeysIn(cells); }
    bool HasBlock() const { return !block.IsEmpty(); }
    void ShowTimeCodes(bool on);
    bool ShowsTimeCodes() const { return showTimeCodes; }

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    bool DoWheel(int notches) override;
    void UpdateMenus() override;

    // ---- Drawing: timeline_drawing

    enum Part : uint32_t {
        kKeyArea = 0x1,
        kFrameBar = 0x2,
        kNames = 0x8,
        kRuler = 0x10,
        kLoopBar = 0x20,
        kSoundBand = 0x80,
        kAllParts = ~0u,
    };
    void Draw(const Rect& area) override;
    void Redraw(uint32_t parts = kAllParts);
    RGBColor GroundColor() const override;

    // ---- Keys and the mouse: timeline_editing. Each edit is one step of undo.

    void EditKeys(int32_t command);  // cmdAddKeys or cmdDeleteKeys; of the whole figure when the palette says so
    void DeleteKeysInSelection();
    void SetInterpolation(int kind);  // a KeyFlag
    void ToggleBreaks();
    void MoveKeys(const ChosenKeys& keys, int offset, bool keep);
    void Copy();
    void Paste();
    void MoveCopied();  // the keys that were copied last leave their place

    void DoClick(Point where, int16_t modifiers, uint32_t when) override;

  private:
    struct Places {
        Rect names, rowBar, zoomBox, ruler, keys, sound, loop, frameBar;
    };
    Places GetPlaces() const;
    float VisibleFrames() const;
    int VisibleRows() const;
    int LeftOf(int frame) const;  // of its column
    int TopOf(int row) const;
    int FrameAt(int h) const;  // inside the animation
    int RowAt(int v) const;
    void KeepInRange();

    static TUIDoc* Document();
    static TUIAnimController* Time();
    bool HasSound() const;
    std::vector<CChannel*> ChannelsToKey();
    template <typename Edit>
    void EditTogether(const std::vector<CChannel*>& channels, Edit edit);
    template <typename Edit>
    void EditTracks(const std::vector<CChannel*>& channels, Edit edit);

    CKeyTrack* TrackOf(const Row& row) const;
    void DrawParts(uint32_t parts);
    void DrawNames(const Places& places);
    void DrawRuler(const Places& places);
    void DrawKeys(const Places& places);
    void DrawTrack(const Row& row, int top, int firstFrame, int endFrame);
    void DrawSelection();
    void DrawBand(const Rect& band, const Places& places, int16_t label, int first, int last, bool isSound);
    void DrawRowBar(const Rect& bar);
    void DrawFrameBar(const Rect& bar);

    void FollowMouse(Point start, uint32_t changedParts, const std::function<void(Point)>& step);
    void ClickNames(Point where, int16_t modifiers);
    void ClickKeys(Point where, int16_t modifiers);
    void DragKeys(Point where, const ChosenKeys& keys, int16_t modifiers);
    void ScrubRuler(Point where);
    void DragBand(Point where, bool isSound);
    void DragFrameBar(Point where);
    void DragRowBar(Point where);
    void DragZoomBox(Point where, int16_t modifiers);

    int32_t nameWidth = 0;
    float cellWidth = 0, cellHeight = 0;
    float usualCellWidth = 0;
    float firstFrame = 0;  // at the left edge
    int32_t firstRow = 0;
    std::vector<Row> rows;
    std::map<std::string, bool, std::less<>> openRows;  // by internal name, where the user has chosen
    ChosenKeys block, copied;
    ObjectRef<actor> chosenHere;  // the current element, when the user has chosen it by its row
    int32_t dragOffset = 0;       // frames by which the selection is being dragged
    bool showTimeCodes = false;
    uint32_t drawParts = kAllParts;
};
