#include "tavex/ui/animation/timeline_pane.h"

#include <charconv>

#include "classlib/application.h"
#include "macshim/toolbox.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/key_clipboard.h"

namespace {

constexpr int kRowBarWidth = 11, kFrameBarHeight = 11, kBandHeight = 16, kRulerHeight = 12;

int StoredNumber(int16_t list, int16_t index, int otherwise) {
    const std::string text = GetIndexedString(list, index);
    std::from_chars(text.data(), text.data() + text.size(), otherwise);
    return otherwise;
}

}  // namespace

void TUITimePane::Init(CView* around, CBureaucrat* chief, int32_t w, int32_t h, int32_t hPlace, int32_t vPlace,
                       int16_t hSize, int16_t vSize) {
    constexpr int16_t kNames = 1044, kCells = 1047;
    CPane::Init(around, chief, w, h, hPlace, vPlace, hSize, vSize);
    nameWidth = StoredNumber(kNames, 1, 102);
    usualCellWidth = cellWidth = float(StoredNumber(kCells, 1, 8));
    cellHeight = StoredNumber(kCells, 2, 11);
    wantsClicks = canBeGopher = true;
}

TUIDoc* TUITimePane::Document() {
    return gTavex ? gTavex->document : nullptr;
}

TUIAnimController* TUITimePane::Time() {
    return Document() ? static_cast<TUIAnimController*>(Document()->animController.get()) : nullptr;
}

bool TUITimePane::HasSound() const {
    return Time() && !Time()->sound.file.empty();
}

// ---- Places ----

TUITimePane::Places TUITimePane::GetPlaces() const {
    const Rect all = ToRect(GetFrame());
    const int16_t barLeft = ToShort(std::min(nameWidth, width)), keysLeft = barLeft + kRowBarWidth;
    const int16_t frameBarTop = all.bottom - kFrameBarHeight, loopTop = frameBarTop - kBandHeight;
    const int16_t soundTop = HasSound() ? loopTop - kBandHeight : loopTop;
    const int16_t rowsTop = all.top + kRulerHeight;
    const int wholeRows = std::max(1, int(float(soundTop - rowsTop) / cellHeight));
    const auto rowsBottom = int16_t(std::min(float(soundTop), float(rowsTop) + float(wholeRows) * cellHeight));
    return {.names = {rowsTop, all.left, rowsBottom, barLeft},
            .rowBar = {rowsTop, barLeft, loopTop, keysLeft},
            .zoomBox = {loopTop, barLeft, all.bottom, keysLeft},
            .ruler = {all.top, keysLeft, rowsTop, all.right},
            .keys = {rowsTop, keysLeft, rowsBottom, all.right},
            .sound = {soundTop, all.left, loopTop, all.right},
            .loop = {loopTop, all.left, frameBarTop, all.right},
            .frameBar = {frameBarTop, keysLeft, all.bottom, int16_t(all.right - kBandHeight)}};
}

float TUITimePane::VisibleFrames() const {
    const Rect keys = GetPlaces().keys;
    return float(keys.right - keys.left) / cellWidth;
}

int TUITimePane::VisibleRows() const {
    const Rect keys = GetPlaces().keys;
    return std::max(1, int(float(keys.bottom - keys.top + 1) / cellHeight));  // their edge may lie within a pixel
}

int TUITimePane::LeftOf(int frame) const {
    return nameWidth + kRowBarWidth + int(std::lround((float(frame) - firstFrame) * cellWidth));
}

int TUITimePane::TopOf(int row) const {
    return kRulerHeight + int(float(row - firstRow) * cellHeight);
}

int TUITimePane::FrameAt(int h) const {
    const float frame = firstFrame + float(h - nameWidth - kRowBarWidth) / cellWidth;
    return Time() ? std::clamp(int(std::floor(frame)), 0, Time()->LastFrame()) : 0;
}

int TUITimePane::RowAt(int v) const {
    return firstRow + int(std::floor(float(v - kRulerHeight) / cellHeight));
}

void TUITimePane::KeepInRange() {
    const float lastStart = Time() ? float(Time()->FrameCount()) - VisibleFrames() + 1 : 0;
    firstFrame = std::max(0.0f, std::min(firstFrame, lastStart));
    firstRow = std::max(0, std::min(firstRow, int(rows.size()) - VisibleRows()));
}

void TUITimePane::ScrollToFrame(int frame) {
    const float visibleFrames = std::max(1.0f, std::floor(VisibleFrames()));
    if (float(frame) >= firstFrame + visibleFrames) firstFrame = float(frame) - visibleFrames + 1;
    if (float(frame) < firstFrame) firstFrame = float(frame);
    Refresh();
}

void TUITimePane::ScrollToRow(int row) {
    if (row < 0) return;
    if (row >= firstRow + VisibleRows()) firstRow = row - VisibleRows() + 1;
    firstRow = std::min(firstRow, row);
    Refresh();
}

bool TUITimePane::DoWheel(int notches) {
    constexpr int kRowsOfNotch = 3;
    ListRows();
    firstRow -= kRowsOfNotch * notches;
    KeepInRange();
    Refresh();
    return true;
}

void TUITimePane::ShowTimeCodes(bool on) {
    showTimeCodes = on;
    Refresh();
}

// ---- Rows ----

const std::vector<TUITimePane::Row>& TUITimePane::ListRows() {
    rows.clear();
    const TUIDoc* scene = Document();
    if (!scene) return rows;
    const auto isOpen = [this](const CSceneElement& object, bool usually) {
        const auto chosen = openRows.find(object.internalName);
        return chosen == openRows.end() ? usually : chosen->second;
    };
    const auto listElement = [&](figure* person, actor* object) {
        if (object->HasFlag(kActorHidden)) return;
        const bool showsChannels = isOpen(*object, false);
        rows.push_back({person, object, nullptr, showsChannels});
        if (!showsChannels) return;
        for (CChannel* channel : object->channels)
            if (!channel->IsHidden() && !channel->IsRelative()) rows.push_back({person, object, channel});
    };
    for (figure* person : scene->figures) {
        const bool showsElements = isOpen(*person, person == scene->figures.GetFirst());
        rows.push_back({person, nullptr, nullptr, showsElements});
        if (!showsElements) continue;
        for (actor* part : person->actors) listElement(person, part);
    }
    for (actor* object : scene->actors) listElement(nullptr, object);
    return rows;
}

int TUITimePane::CurrentRow() {
    ListRows();
    if (!gCurrentActor || !Document()) return -1;
    CChannel* const channel = gCurrentActor->CurrentChannel();
    const CChannel* const followed = ChannelToSet(channel);
    for (const actor* object : ActorsToKey(*Document(), false)) {
        int found = -1;
        for (int row = 0; const Row& each : rows) {
            const bool isCurrent = !each.channel || each.channel == channel || each.channel == followed;
            const bool isClosedFigure = each.IsFigure() && !each.isOpen && each.person->root == object;
            if ((each.object == object && isCurrent) || isClosedFigure) found = row;
            ++row;
        }
        if (found >= 0) return found;
    }
    return -1;
}

void TUITimePane::ToggleRow(int row) {
    ListRows();
    if (row < 0 || row >= int(rows.size()) || rows[row].channel) return;
    const Row toggled = rows[row];
    const CSceneElement& object = toggled.IsFigure() ? static_cast<CSceneElement&>(*toggled.person) : *toggled.object;
    openRows[object.internalName] = !toggled.isOpen;
    const int before = int(rows.size()), change = int(ListRows().size()) - before;
    KeepInRange();
    if (change > 0) ScrollToRow(std::min(row + change, row + VisibleRows() - 1));
    Refresh();
}

void TUITimePane::ResetRowStates() {
    openRows.clear();
    block = copied = {};
    chosenHere = nullptr;
    Refresh();
}

bool TUITimePane::SelectRow(int row) {
    ListRows();
    if (row < 0 || row >= int(rows.size())) return false;
    const Row chosen = rows[row];
    TUIDoc& document = *Document();
    actor* object = chosen.IsFigure() ? chosen.person->root : chosen.object;
    const bool isOtherChannel = chosen.channel && object->CurrentChannel() != chosen.channel;
    if (chosen.channel) object->SetCurrentChannel(chosen.channel);
    chosenHere = object;
    ScrollToRow(row);
    if (!object || object == gCurrentActor) return isOtherChannel;
    document.SelectActor(object);
    return true;
}

void TUITimePane::SelectNeighbour(int32_t command) {
    const int current = CurrentRow(), last = int(rows.size()) - 1;
    switch (command) {
        case cmdFirstRow: SelectRow(0); break;
        case cmdNextRow: SelectRow(current < last ? current + 1 : -1); break;
        case cmdPreviousRow: SelectRow(current - 1); break;
        case cmdLastRow: SelectRow(last); break;
    }
    FollowCurrent();
}

// ---- The selection ----

namespace {

CSceneElement* OwnerOf(const TUITimePane::Row& row) {
    if (row.channel) return row.channel;
    return row.object ? static_cast<CSceneElement*>(row.object) : row.person;
}

}  // namespace

bool TUITimePane::ChosenKeys::IsEmpty() const {
    return std::ranges::all_of(owners, [](const CSceneElement* owner) { return !owner; });
}

bool TUITimePane::ChosenKeys::Includes(const Row& row) const {
    return std::ranges::any_of(owners, [&](const CSceneElement* owner) {
        return owner && (owner == row.channel || owner == row.object || owner == row.person);
    });
}

TUITimePane::ChosenKeys TUITimePane::KeysIn(const Cells& cells) {
    ListRows();
    ChosenKeys keys{{}, cells.firstFrame, cells.lastFrame};
    for (int row = std::max(cells.firstRow, 0); row <= cells.lastRow && row < int(rows.size()); ++row)
        if (!keys.Includes(rows[row])) keys.owners.emplace_back(OwnerOf(rows[row]));
    return keys;
}

void TUITimePane::FollowCurrent() {
    block = {};
    if (chosenHere != gCurrentActor) chosenHere = nullptr;
    if (Time()) ScrollToFrame(int(Time()->CurrentFrame()));
    ScrollToRow(CurrentRow());
}

void TUITimePane::ForgetSelection() {
    chosenHere = nullptr;
    FollowCurrent();
}

TUITimePane::ChosenKeys TUITimePane::Selection() {
    if (HasBlock()) return block;
    const int row = CurrentRow(), frame = Time() ? int(Time()->CurrentFrame()) : 0;
    ChosenKeys keys = KeysIn({row, row, frame, frame});
    if (row < 0 && gCurrentActor && Document())  // a closed figure hides it
        for (actor* object : ActorsToKey(*Document(), false)) keys.owners.emplace_back(object);
    return keys;
}

// ---- Commands and keys ----

void TUITimePane::DoCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdCut: return SysBeep(3);
        case cmdCopy: return Copy();
        case cmdPaste: return IsKeyHeld(kKeyOption) ? MoveCopied() : Paste();
        case cmdClear: return DeleteKeysInSelection();
        case cmdFirstRow:
        case cmdNextRow:
        case cmdPreviousRow:
        case cmdLastRow: return SelectNeighbour(command);
    }
    CPane::DoCommand(command, extra);
}

void TUITimePane::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    constexpr int16_t kKeyClear = 71;
    if (keyCode == kKeyBackspace || keyCode == kKeyDelete || keyCode == kKeyClear) return EditKeys(cmdDeleteKeys);
    CPane::DoKeyDown(character, keyCode, event);
}

void TUITimePane::UpdateMenus() {
    CPane::UpdateMenus();
    if (!Time() || Time()->IsPlaying()) return;
    gBartender->Enable(cmdCopy);
    gBartender->Enable(cmdClear);
    if (CKeyClipboard::HasText()) gBartender->Enable(cmdPaste);
}
