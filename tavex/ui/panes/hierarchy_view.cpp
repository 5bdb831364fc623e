#include "tavex/ui/panes/hierarchy_view.h"

#include <map>

#include "classlib/application.h"
#include "classlib/pictures.h"
#include "macshim/toolbox.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"
#include "tavex/ui/panes/float_resize_box.h"
#include "tavex/ui/panes/inplace_number_editors.h"
#include "tavex/ui/support/centred_alerts.h"
#include "tavex/ui/support/interface_font.h"
#include "tavex/ui/support/pascal_strings.h"
#include "tavex/ui/support/port_colours.h"

namespace {

constexpr int kIndent = 16, kIconStep = 20;
constexpr int kDropEdge = 4;  // pixels at the top and bottom of a row that mean "before" and "behind"

enum Icon : int16_t {
    kFigureIcon = 1300,
    kRootPartIcon,
    kPartIcon,
    kCameraIcon,
    kLightIcon,
    kPropIcon,
    kDeformerIcon,
    kParameterFolderIcon,
    kParameterIcon,
    kChainFolderIcon,
    kChainIcon,
    kChainMemberIcon,
    kSceneIcon = 1315,
    kOffIcon = 1320,
    kOnIcon,
    kClosedIcon,
    kOpenIcon,
    kVisibleIcon,
    kHiddenIcon,
};

int16_t IconOf(const actor& object) {
    if (object.IsKindOf(kAnyDeformerProp) || object.IsKindOf(kAnyZoneProp) || object.IsKindOf(kBasePropType))
        return kDeformerIcon;
    if (object.IsKindOf(kAnyProp)) return kPropIcon;
    if (object.IsKindOf(kLightType)) return kLightIcon;
    if (object.IsKindOf(kCameraType)) return kCameraIcon;
    return object.figure && object.figure->root == &object ? kRootPartIcon : kPartIcon;
}

// Makes a row for every node, in the order in which they stand below each other.
class RowBuilder : public CHierarchyWalker {
  public:
    explicit RowBuilder(std::vector<CHierarchyRow>& rows) : rows(rows) {}

    int BeginTree(CHierarchyNode* node) override { return AddRow(node->rootNode, kSceneIcon); }
    int EndTree(CHierarchyNode*) override { return Close(); }
    int BeginFigure(CHierarchyNode* node) override {
        if (!FigureIsShown(*node->Figure())) node->nodeFlags |= kNodeOff;
        return AddRow(node, kFigureIcon);
    }
    int EndFigure(CHierarchyNode*) override { return Close(); }
    int BeginActor(CHierarchyNode* node) override { return AddRow(node, IconOf(*node->Actor())); }
    int EndActor(CHierarchyNode*) override { return Close(); }
    int BeginChannels(CHierarchyNode* node) override {
        AddRow(node, kParameterFolderIcon);
        rows.back().isParameterFolder = true;
        return 0;
    }
    int VisitChannel(CHierarchyNode* node) override { return AddRow(node, kParameterIcon), Close(); }
    int EndChannels(CHierarchyNode*) override { return Close(); }
    int BeginChainFolder(CHierarchyNode* node) override { return AddRow(node, kChainFolderIcon); }
    int BeginChain(CHierarchyNode* node) override { return AddRow(node, kChainIcon); }
    int VisitChainMember(CHierarchyNode* node) override { return AddRow(node, kChainMemberIcon), Close(); }
    int EndChain(CHierarchyNode*) override { return Close(); }
    int EndChainFolder(CHierarchyNode*) override { return Close(); }

  private:
    int AddRow(CHierarchyNode* node, int16_t icon) {
        if (!rows.empty() && rows.back().depth < depth) rows.back().hasBelow = true;
        rows.push_back({.node = node, .depth = depth++, .icon = icon});
        return 0;
    }
    int Close() { return --depth, 0; }

    std::vector<CHierarchyRow>& rows;
    int32_t depth = 0;
};

bool IsNode(const CHierarchyRow& row, HierarchyNodeKind kind) {
    return !row.isParameterFolder && row.node->typeCode == ObjectTypeCode(kind);
}

figure* FigureOf(const CHierarchyNode* node) {
    for (; node; node = node->parent)
        if (node->figureNode) return node->figureNode->Figure();
    return nullptr;
}

// Parameters and chains share their names with those of other objects.
std::string KeyOf(const CHierarchyRow& row) {
    std::string key = std::to_string(row.icon) + row.node->internalName;
    const auto isObject = [](uint32_t code) {
        return code == ObjectTypeCode(kActorNode) || code == ObjectTypeCode(kFigureNode);
    };
    for (const CHierarchyNode* node = row.node; node->parent && !isObject(node->typeCode); node = node->parent)
        key += "/" + node->parent->internalName;
    return key;
}

}  // namespace

void RegisterHierarchyClasses() {
    AttachFactory<CHierarchyView>("CHierarchyView");
    AttachFactory<CFloatResizeBox>("CFloatResizeBox");
}

void CHierarchyView::AddScrollBar() {
    CView* const around = enclosure;
    auto* bars =
        around->Add<CScrollPane>(supervisor, width, height, place.h, place.v, hSizing, vSizing, false, true, false);
    bars->InstallPanorama(std::unique_ptr<CPanorama>(static_cast<CPanorama*>(around->RemoveSubview(this).release())));
}

// ---- Rows ----

void CHierarchyView::BuildRows(CHierarchyNode* root, uint32_t wanted) {
    const CHierarchyRow* before = SelectedRow();
    const std::string selectedKey = before ? KeyOf(*before) : "";
    options = wanted;
    rows.clear();
    selected = dropTarget = -1;
    RowBuilder(rows).WalkTree(root);
    for (size_t i = 0; i < rows.size(); ++i) {
        rows[i].isOpen = options & kRowsStartOpen && !closed.contains(KeyOf(rows[i]));
        if (options & kRowsStartOn) rows[i].node->nodeFlags |= kNodeSelected;
        if (KeyOf(rows[i]) == selectedKey) selected = int(i);
    }
    Relayout();
}

void CHierarchyView::Relayout() {
    shown.clear();
    int32_t deepest = INT32_MAX, widest = 0;
    for (size_t i = 0; i < rows.size(); ++i) {
        const CHierarchyRow& row = rows[i];
        if (row.depth > deepest) continue;
        shown.push_back(int(i));
        deepest = row.hasBelow && !row.isOpen ? row.depth : INT32_MAX;
        widest = std::max(widest, PlacesOf(row).name);
    }
    constexpr int32_t kNameWidth = 150;
    SetBounds({0, 0, int32_t(shown.size()) * kRowHeight, widest + kNameWidth});
    Refresh();
}

std::string CHierarchyView::RowName(const CHierarchyRow& row) const {
    return row.isParameterFolder ? "Parameters" : row.node->displayName;
}

const CHierarchyRow* CHierarchyView::SelectedRow() const {
    return selected >= 0 ? &rows[selected] : nullptr;
}

actor* CHierarchyView::SelectedActor() const {
    return selected >= 0 && IsNode(rows[selected], kActorNode) ? rows[selected].node->Actor() : nullptr;
}

void CHierarchyView::SelectObject(const Referable* object) {
    const auto standsFor = [object](const CHierarchyRow& row) {
        if (row.isParameterFolder || IsNode(row, kChainMemberNode)) return false;
        const CHierarchyNode& node = *row.node;
        const Referable* const shown[] = {node.Actor(), node.Figure(), node.Channel(), node.Chain()};
        return object && std::ranges::count(shown, object);
    };
    const auto found = std::ranges::find_if(rows, standsFor);
    const int row = found == rows.end() ? -1 : int(found - rows.begin());
    if (row == selected) return;
    selected = row;
    ScrollToSelected();
    Refresh();
}

void CHierarchyView::ScrollToSelected() {
    const auto line = std::ranges::find(shown, selected);
    if (line == shown.end()) return;
    const int32_t top = int32_t(line - shown.begin()) * kRowHeight;
    if (top < position.v) ScrollTo({top, position.h}, true);
    if (top + kRowHeight > position.v + height) ScrollTo({top + kRowHeight - height, position.h}, true);
}

void CHierarchyView::ToggleOpen(int row) {
    CHierarchyRow& changed = rows[row];
    changed.isOpen = !changed.isOpen;
    changed.isOpen ? void(closed.erase(KeyOf(changed))) : void(closed.insert(KeyOf(changed)));
    Relayout();
}

template <typename Change>
void CHierarchyView::ForRowAndBelow(int row, bool withBelow, Change change) {
    const int32_t depth = rows[row].depth;
    size_t at = size_t(row);
    do change(rows[at]);
    while (withBelow && ++at < rows.size() && rows[at].depth > depth);
    Refresh();
}

void CHierarchyView::ToggleHidden(int row, bool withBelow) {
    const bool hides = !(rows[row].node->nodeFlags & kNodeOff);
    const CUniverse* scene = rows[row].node->scene;
    bool isFigureBack = false;
    ForRowAndBelow(row, withBelow || IsNode(rows[row], kFigureNode), [&](CHierarchyRow& changed) {
        int32_t& flags = changed.node->nodeFlags;
        flags = hides ? flags | kNodeOff : flags & ~kNodeOff;
        if (actor* object = changed.node->Actor()) object->SetVisible(!hides);
        figure* const person = changed.node->Figure();
        if (!person || hides || person->displayOn) return;
        FigureShow(person, true);
        isFigureBack = true;
    });
    if (isFigureBack) return BroadcastChange(kSceneEdited, nullptr);
    if (!scene) return;
    for (const int command : {cmdSceneChanged, cmdRedraw}) const_cast<CUniverse*>(scene)->Notify(command);
}

void CHierarchyView::ToggleOn(int row, bool withBelow) {
    if (inkyChain* chain = rows[row].node->Chain()) {
        figure* owner = FigureOf(rows[row].node);
        const auto place = std::ranges::find(owner->chains, chain, [](const auto& each) { return each.get(); });
        BroadcastChange(kChainSwitches, nullptr);
        owner->BakeChainRange(int(place - owner->chains.begin()), -1, -1);
        return BroadcastChange(kSceneEdited, nullptr);
    }
    const bool turnsOn = !rows[row].node->IsSelected();
    ForRowAndBelow(row, withBelow || IsNode(rows[row], kFigureNode) || row == 0, [&](CHierarchyRow& changed) {
        int32_t& flags = changed.node->nodeFlags;
        flags = turnsOn ? flags | kNodeSelected : flags & ~kNodeSelected;
    });
}

// ---- Drawing ----

CHierarchyView::Places CHierarchyView::PlacesOf(const CHierarchyRow& row) const {
    constexpr int kArrowWidth = 16;
    int at = row.depth * kIndent + 2;
    Places places{row.hasBelow ? at : -1, -1, -1, 0, 0};
    at += kArrowWidth;
    if (IsNode(row, kChainNode) || (options & kRowsSwitch && !row.isParameterFolder))
        places.onOff = std::exchange(at, at + kIconStep);
    if (options & kRowsHide && (IsNode(row, kActorNode) || IsNode(row, kFigureNode)))
        places.eye = std::exchange(at, at + kIconStep);
    places.icon = std::exchange(at, at + kIconStep);
    places.name = at;
    return places;
}

void CHierarchyView::DrawRow(const CHierarchyRow& row, int top, bool isSelected) {
    if (isSelected) {
        const LongRect frame = GetFrame();
        const Rect line = ToRect({top, frame.left, top + kRowHeight, frame.right});
        const RGBColor chosen = FromTheme(host::look::kRowWithIcons);
        RGBForeColor(&chosen);
        PaintRect(&line);
    }
    const auto draw = [&](int h, int16_t id) {
        const InterfacePicture& picture = LoadInterfacePicture(id);
        if (h >= 0) DrawInterfacePicture(picture, h, top + (kRowHeight - picture.height) / 2);
    };
    const Places places = PlacesOf(row);
    const bool isOn = row.node->Chain() ? row.node->Chain()->IsOn() : row.node->IsSelected();
    const bool isHidden = row.node->nodeFlags & kNodeOff;
    draw(places.arrow, row.isOpen ? kOpenIcon : kClosedIcon);
    draw(places.onOff, isOn ? kOnIcon : kOffIcon);
    draw(places.eye, isHidden ? kHiddenIcon : kVisibleIcon);
    draw(places.icon, row.icon);

    const RGBColor colour = FromTheme(isHidden && options & kRowsHide ? host::look::kTextDisabled : host::look::kText);
    RGBForeColor(&colour);
    MoveTo(ToShort(places.name), ToShort(top + kRowHeight - 4));
    DrawString(ToolboxText(RowName(row)));
}

void CHierarchyView::Draw(const Rect& area) {
    EraseRect(&area);
    UseInterfaceFont();
    const int first = std::max(0, LineAt({area.top, 0}));
    const int end = std::min(int(shown.size()), LineAt({area.bottom, 0}) + 1);
    for (int line = first; line < end; ++line) {
        const int top = TopOf(line);
        DrawRow(rows[shown[line]], top, shown[line] == selected);
        if (shown[line] != dropTarget) continue;
        const LongRect frame = GetFrame();
        Rect mark = ToRect({top, frame.left, top + kRowHeight, frame.right});
        if (dropPlace == DropPlace::Above) mark.bottom = int16_t(mark.top + 2);
        if (dropPlace == DropPlace::Below) mark.top = int16_t(mark.bottom - 2);
        const RGBColor accent = FromTheme(host::look::kAccentLine);
        RGBForeColor(&accent);
        FrameRect(&mark);
    }
}

// ---- The mouse ----

int CHierarchyView::RowAt(Point where) const {
    const int line = LineAt(where);
    return where.v + position.v >= 0 && line < int(shown.size()) ? shown[line] : -1;
}

class RowDragTask : public CMouseTask {
  public:
    RowDragTask(CHierarchyView& view, int row) : view(view), row(row) {}

    void KeepTracking(Point& now, Point, Point start) override {
        constexpr int kSlack = 3;
        if (!isDragging && std::abs(now.v - start.v) < kSlack) return;
        isDragging = true;
        view.AutoScroll(now);
        const int target = view.RowAt(now), within = now.v - view.TopOf(view.LineAt(now));
        view.dropPlace = within < kDropEdge                                 ? CHierarchyView::DropPlace::Above
                         : within >= CHierarchyView::kRowHeight - kDropEdge ? CHierarchyView::DropPlace::Below
                                                                            : CHierarchyView::DropPlace::Onto;
        const bool isAllowed = target >= 0 && view.DropTest(row, target, view.dropPlace) != CHierarchyView::Drop::None;
        view.dropTarget = isAllowed ? target : -1;
        constexpr int16_t kCanDrop = 170, kCanNotDrop = 169;
        if (const auto cursor = GetCursor(isAllowed ? kCanDrop : kCanNotDrop)) SetCursor(*cursor);
        view.DrawNow();
    }

    bool isDragging = false;

  private:
    CHierarchyView& view;
    const int row;
};

void CHierarchyView::DoClick(Point where, int16_t modifiers, uint32_t) {
    nameClick.reset();
    const int row = RowAt(where);
    if (row < 0) return;
    const Places places = PlacesOf(rows[row]);
    const auto isOn = [&](int place) { return place >= 0 && where.h >= place && where.h < place + kIndent; };
    const bool withBelow = modifiers & optionKey;
    if (isOn(places.arrow)) return ToggleOpen(row);
    if (isOn(places.onOff)) return ToggleOn(row, withBelow);
    if (isOn(places.eye)) return ToggleHidden(row, withBelow);
    if (!(options & (kRowsSelect | kRowsDrag))) return;

    selected = row;
    DrawNow();
    if (options & kRowsDrag) {
        RowDragTask drag(*this, row);
        TrackMouse(&drag, where, {-32000, 0, 32000, 32000});
        InitCursor();
        const int target = std::exchange(dropTarget, -1);
        if (target >= 0) return DropOn(row, target, dropPlace);
        if (drag.isDragging) return Refresh();
    }
    if (options & kSelectionIsCurrent) MakeCurrent(rows[row]);
    if (gClicks > 1 && options & kDoubleClickOpens) return BroadcastChange(kRowOpened, nullptr);

    constexpr uint32_t kRest = 60;
    if (options & kNamesEdit && where.h >= places.name && gClicks < 2)
        nameClick = NameClick{where, TickCount() + kRest};
    bool isSelected = true;
    BroadcastChange(kRowSelected, &isSelected);
}

void CHierarchyView::Idle() {
    constexpr int kNear = 2;
    if (!nameClick) return;
    gSleepTime = 1;
    if (TickCount() < nameClick->due) return;
    const Point where = std::exchange(nameClick, std::nullopt)->where;
    if (!Window()->IsVisible() || gDesktop->FrontWindowIsModal()) return;
    Point now;
    Prepare();
    GetMouse(&now);
    const int row = RowAt(where), top = TopOf(LineAt(where));
    if (row < 0 || row != selected || std::abs(now.h - where.h) > kNear || std::abs(now.v - where.v) > kNear) return;
    Rename(rows[row], {int16_t(top), int16_t(PlacesOf(rows[row]).name), int16_t(top + kRowHeight), 0});
}

void CHierarchyView::MakeCurrent(const CHierarchyRow& chosen) {
    actor* object = chosen.node->Actor();
    if (CChannel* channel = chosen.node->Channel()) {
        object = channel->owner;
        if (object) object->SetCurrentChannel(channel);
    }
    if (!object || !object->scene) return;
    const Restoring row(selected, selected);  // of the parameter, not of its owner
    object->scene->SelectActor(object);
    object->scene->Notify(cmdRedraw);
}

void CHierarchyView::Rename(const CHierarchyRow& row, Rect place) {
    constexpr int kSide = 6, kWidest = 200;  // the field's text starts that far inside
    constexpr size_t kLongestName = 31;
    const ObjectRef<actor> object(IsNode(row, kActorNode) ? row.node->Actor() : nullptr);
    const ObjectRef<figure> person(row.node->Figure());
    const ObjectRef<CChannel> parameter(row.node->Channel());
    if (!object && !person && !parameter) return;
    Prepare();
    place.right = ToShort(std::min<int32_t>(place.left + kWidest, VisibleFrame().right));
    InsetRect(&place, -kSide, -2);
    place.right = ToShort(place.right - kSide);
    Point corner = {place.top, place.left};
    LocalToGlobal(&corner);
    OffsetRect(&place, ToShort(corner.h - place.left), ToShort(corner.v - place.top));
    std::string name = row.node->displayName;
    if (!EditInPlace(place, name) || name.empty()) return;
    name = name.substr(0, kLongestName);
    if (object) object->SetDisplayName(name, true);
    if (person) person->SetName(name, true);
    if (parameter) parameter->SetDisplayName(name);
    BroadcastChange(kSceneEdited, nullptr);
}

// ---- Dragging rows ----

CHierarchyView::Drop CHierarchyView::DropTest(int dragged, int target, DropPlace place) const {
    const CHierarchyRow &from = rows[dragged], &to = rows[target];
    if (dragged == target) return Drop::None;
    if (IsNode(from, kActorNode) && IsNode(to, kActorNode)) {
        const actor *object = from.node->Actor(), *other = to.node->Actor();
        if (!object || !other || !object->parent || Follows(other, object)) return Drop::None;
        if (object->IsKindOf(kLightType) && static_cast<const light*>(object)->lightType == kInfiniteLight)
            return Drop::None;  // it shines from everywhere
        if (place == DropPlace::Onto) return object->parent == other ? Drop::None : Drop::Move;
        return object->parent == other->parent ? Drop::Reorder : Drop::None;
    }
    if (IsNode(from, kChannelNode) && IsNode(to, kChannelNode)) {
        const CChannel *channel = from.node->Channel(), *other = to.node->Channel();
        const bool isAllowed = channel && other && channel->owner == other->owner && place != DropPlace::Onto;
        return isAllowed ? Drop::ReorderParameter : Drop::None;
    }
    if (IsNode(from, kActorNode) && IsNode(to, kChainNode) && place == DropPlace::Onto) {
        const actor* part = from.node->Actor();
        const bool belongs = part && part->IsKindOf(kBodyPartType) && part->figure == FigureOf(to.node);
        return belongs && to.node->Chain() ? Drop::JoinChain : Drop::None;
    }
    return Drop::None;
}

namespace {

// Positions count from 1. The item leaves its place before it takes the new one.
template <typename Item>
void MoveBeside(PointerListOf<Item>& list, Item* item, const Item* other, bool behind) {
    list.Remove(item);
    list.InsertAt(item, list.IndexOf(other) + behind);
}

// The order in which the rotations stand is the one in which they are applied.
void TakeRotationOrder(actor& object) {
    AxisOrder order = {};
    int count = 0;
    for (const CChannel* channel : object.channels) {
        const int axis = channel->channelId - kRotateXId;
        if (axis >= 0 && axis < 3 && count < 3) order[count++] = axis;
    }
    if (count == 3) object.SetRotationOrder(order);
}

}  // namespace

void CHierarchyView::DropOn(int dragged, int target, DropPlace place) {
    const CHierarchyNode &from = *rows[dragged].node, &to = *rows[target].node;
    CUniverse* scene = from.scene;
    const bool behind = place == DropPlace::Below;
    switch (DropTest(dragged, target, place)) {
        case Drop::None: return;
        case Drop::Move: {
            ChosenParent chosen = {from.Actor(), to.Actor()};
            return BroadcastChange(kParentChosen, &chosen);
        }
        case Drop::Reorder: MoveBeside(from.Actor()->parent->children, from.Actor(), to.Actor(), behind); break;
        case Drop::ReorderParameter: {
            actor& owner = *from.Channel()->owner;
            MoveBeside(owner.channels, from.Channel(), to.Channel(), behind);
            TakeRotationOrder(owner);
            break;
        }
        case Drop::JoinChain: FigureOf(&to)->AddToChain(to.Chain(), from.Actor(), true); break;  // a limb has an end
    }
    if (scene) scene->InvalidateCaches();
    BroadcastChange(kSceneEdited, nullptr);
}

// ---- Keys ----

void CHierarchyView::DeleteSelected() {
    const CHierarchyRow* row = SelectedRow();
    if (!row || row->isParameterFolder) return;
    CHierarchyNode& node = *row->node;
    if (inkyChain* chain = node.Chain()) {
        FigureOf(&node)->DeleteInkyChain(chain);
    } else if (IsNode(*row, kChainMemberNode)) {
        if (!node.Actor() || !node.parent->Chain()) return;
        FigureOf(&node)->RemoveFromChain(node.parent->Chain(), node.Actor());
    } else if (CChannel* channel = node.Channel()) {
        const auto isOneOf = [&](auto... kinds) { return (channel->IsKindOf(kinds) || ...); };
        if (!isOneOf(kTargetGeomChannel, kPointAtChannel, kValueParmChannel, kTaperXChannel, kTaperYChannel,
                     kTaperZChannel))
            return SysBeep(1);
        if (!AskToDelete(channel->displayName, Deleted::Here)) return;
        channel->owner->ChannelRemoved(channel);
    } else if (node.Actor()) {
        MakeCurrent(*row);
        return BroadcastChange(kDeleteCurrent, nullptr);
    } else {
        return;
    }
    BroadcastChange(kSceneEdited, nullptr);
}

void CHierarchyView::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    constexpr int16_t kDelete = 127, kBackspace = 8;
    nameClick.reset();
    if (options & kRowsDrag && (character == kDelete || (character == kBackspace && options & kBackspaceDeletes)))
        return DeleteSelected();
    // Where the selection is the current object, the arrows step through the scene, wherever the keyboard is.
    if (options & kSelectionIsCurrent) return CPanorama::DoKeyDown(character, keyCode, event);
    if (character == ' ' && selected >= 0 && options & kRowsSwitch) return ToggleOn(selected, false);
    if (!SelectByKey(keyCode)) CPanorama::DoKeyDown(character, keyCode, event);
}

void CHierarchyView::DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) {
    DoKeyDown(character, keyCode, event);
}

// Up and down go to the next row, left and right close and open the one that is selected.
bool CHierarchyView::SelectByKey(int16_t keyCode) {
    const int step = keyCode == kKeyUp ? -1 : keyCode == kKeyDown ? 1 : 0;
    const bool closes = keyCode == kKeyLeft, opens = keyCode == kKeyRight;
    if (shown.empty() || !(step || closes || opens)) return false;
    if (selected >= 0 && !step) {
        if (rows[selected].hasBelow && rows[selected].isOpen == closes) ToggleOpen(selected);
        return true;
    }
    const int line = int(std::ranges::find(shown, selected) - shown.begin());
    const int last = int(shown.size()) - 1;
    selected = shown[selected < 0 ? 0 : std::clamp(line + step, 0, last)];
    ScrollToSelected();
    Refresh();
    bool isSelected = true;
    BroadcastChange(kRowSelected, &isSelected);
    return true;
}
