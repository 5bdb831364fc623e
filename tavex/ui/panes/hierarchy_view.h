// The scene as an indented list: figures with their parts and IK chains, props, lights, cameras, parameters. The
// hierarchy window edits the scene in it; dialogs let one row be chosen.
//
// It draws its rows itself, so that a scene with thousands of parameters scrolls as lightly as a small one.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "classlib/panorama.h"
#include "tavex/scene/universe/hierarchy_tree.h"

enum HierarchyOption : uint32_t {
    kRowsSwitch = 0x1,  // on and off, for operations on many objects
    kRowsHide = 0x2,
    kRowsStartOpen = 0x10,
    kRowsStartOn = 0x20,
    kRowsDrag = 0x100,  // onto another parent, into another order, into an IK chain
    kRowsSelect = 0x200,
    kNamesEdit = 0x400,
    kBackspaceDeletes = 0x800,
    kDoubleClickOpens = 0x1000,
    kSelectionIsCurrent = 0x2000,  // in the scene
};

// What dependents hear. The rows may be built again at once.
constexpr int32_t kRowSelected = 1000;    // info: bool*, whether there is one
constexpr int32_t kRowOpened = 1001;      // by a double click
constexpr int32_t kSceneEdited = 1002;    // the scene has other names, parents, orders or chains than the rows
constexpr int32_t kDeleteCurrent = 1003;  // the delete key, on an object that is now the current one
constexpr int32_t kParentChosen = 1004;   // info: ChosenParent*, an object dropped onto another
constexpr int32_t kChainSwitches = 1005;  // a chain is about to be turned on or off

struct ChosenParent {
    actor *child, *parent;
};

struct CHierarchyRow {
    CHierarchyNode* node = nullptr;  // of the actor for the folder of its parameters
    int32_t depth = 0;
    int16_t icon = 0;
    bool isParameterFolder = false;
    bool hasBelow = false, isOpen = true;
};

class CHierarchyView : public CPanorama {
  public:
    enum class Drop { None, Move, Reorder, ReorderParameter, JoinChain };
    enum class DropPlace { Above, Onto, Below };

    CHierarchyView() { wantsClicks = canBeGopher = true; }

    void AddScrollBar();  // moves into a scroll pane at its place

    // The tree stays the caller's and has to live as long as the rows.
    void BuildRows(CHierarchyNode* root, uint32_t options);
    void SelectObject(const Referable* object);  // or a chain
    void ScrollToSelected();
    const CHierarchyRow* SelectedRow() const;
    actor* SelectedActor() const;

    const std::vector<CHierarchyRow>& Rows() const { return rows; }
    std::string RowName(const CHierarchyRow& row) const;
    void ToggleOpen(int row);
    void ToggleHidden(int row, bool withBelow);
    void ToggleOn(int row, bool withBelow);
    Drop DropTest(int dragged, int target, DropPlace place) const;
    void DropOn(int dragged, int target, DropPlace place);

    void Idle();  // a pointer that rests on the name that it has clicked wants to change it
    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) override;

  private:
    static constexpr int32_t kRowHeight = 16;
    friend class RowDragTask;
    struct Places {
        int arrow, onOff, eye, icon, name;  // -1: not there
    };
    Places PlacesOf(const CHierarchyRow& row) const;
    // 16-bit coordinates don't reach the end of a large scene: it is drawn from the first row that can be seen.
    LongPt ScrollPosition() const override { return {0, position.h}; }
    void DrawRow(const CHierarchyRow& row, int top, bool isSelected);
    void Relayout();
    int RowAt(Point where) const;  // -1: none
    int LineAt(Point where) const { return (where.v + position.v) / kRowHeight; }
    int TopOf(int line) const { return line * kRowHeight - position.v; }
    void MakeCurrent(const CHierarchyRow& row);
    void Rename(const CHierarchyRow& row, Rect place);
    void DeleteSelected();
    bool SelectByKey(int16_t keyCode);
    template <typename Change>
    void ForRowAndBelow(int row, bool withBelow, Change change);

    std::vector<CHierarchyRow> rows;
    std::vector<int> shown;        // rows that no closed one hides, from the top
    std::set<std::string> closed;  // internal names; they stay closed when the rows are built again
    uint32_t options = 0;
    int selected = -1;
    struct NameClick {
        Point where;
        uint32_t due = 0;  // ticks
    };
    std::optional<NameClick> nameClick;
    int dropTarget = -1;  // while a row is dragged
    DropPlace dropPlace = DropPlace::Onto;
};

void RegisterHierarchyClasses();
