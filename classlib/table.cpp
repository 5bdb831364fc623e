#include "classlib/table.h"

#include <numeric>

#include "classlib/view_loader.h"
#include "macshim/toolbox.h"

CArray::CArray(const CArray& other) : recordSize(other.recordSize), data(other.data) {}

void CArray::Changed() {
    BroadcastChange(kArrayChanged, nullptr);
}

void CArray::SetRecordSize(int32_t bytes) {
    recordSize = bytes;
    data.clear();
    Changed();
}

void CArray::SetCount(int32_t count) {
    data.resize(size_t(std::max(count, 0)) * recordSize);
    Changed();
}

void CArray::Insert(const void* record, int32_t index) {
    if (!recordSize || index < 1 || index > Count() + 1) return;
    const char* first = static_cast<const char*>(record);
    data.insert(data.begin() + size_t(index - 1) * recordSize, first, first + recordSize);
    Changed();
}

bool CArray::Get(int32_t index, void* record, int32_t bytes) const {
    if (index < 1 || index > Count()) return false;
    memcpy(record, data.data() + size_t(index - 1) * recordSize, std::min(bytes, recordSize));
    return true;
}

void CArray::Set(int32_t index, const void* record) {
    if (index < 1 || index > Count()) return;
    memcpy(At(index), record, recordSize);
    Changed();
}

void CArray::Remove(int32_t index) {
    if (index < 1 || index > Count()) return;
    const auto first = data.begin() + size_t(index - 1) * recordSize;
    data.erase(first, first + recordSize);
    Changed();
}

// By exchange, so that a caller can move what belongs to the records along with them.
void CArray::Sort(const std::function<int(int32_t, int32_t)>& compare,
                  const std::function<void(int32_t, int32_t)>& swap) {
    const int32_t count = Count();
    std::vector<int32_t> order(count);
    std::iota(order.begin(), order.end(), 1);
    std::stable_sort(order.begin(), order.end(), [&](int32_t i, int32_t j) { return compare(i, j) < 0; });

    std::vector<int32_t> at(count), holds(count);  // where record r is, and which record place p holds
    std::iota(at.begin(), at.end(), 0);
    std::iota(holds.begin(), holds.end(), 0);
    for (int32_t place = 0; place < count; ++place) {
        const int32_t wanted = order[place] - 1, from = at[wanted];
        if (from == place) continue;
        std::swap_ranges(data.begin() + size_t(place) * recordSize, data.begin() + size_t(place + 1) * recordSize,
                         data.begin() + size_t(from) * recordSize);
        if (swap) swap(place + 1, from + 1);
        const int32_t moved = holds[place];
        std::swap(holds[place], holds[from]);
        at[moved] = from;
        at[wanted] = place;
    }
    Changed();
}

void CArrayPane::ReadView(const ViewItem& item) {
    CPanorama::ReadView(item);
    rowHeight = std::max(1, item.GetNumber("row", rowHeight));
    doubleClickCommand = item.GetNumber("double", 0);
}

void CArrayPane::SetArray(CArray* shown) {
    if (array) array->RemoveDependent(this);
    array = shown;
    if (array) array->AddDependent(this);
    selected = -1;
    FitBounds();
    Refresh();
}

void CArrayPane::FitBounds() {
    SetBounds({0, 0, (array ? array->Count() : 0) * rowHeight, width});
}

void CArrayPane::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (provider != array || reason != kArrayChanged) return CPanorama::ProviderChanged(provider, reason, info);
    if (selected >= array->Count()) selected = -1;
    FitBounds();
    Refresh();
}

void CArrayPane::SelectRow(int32_t row, bool highlight) {
    if (row < -1 || row >= (array ? array->Count() : 0)) row = -1;
    if (row == selected) return;
    selected = row;
    if (highlight) Refresh();
    BroadcastChange(kRowChosen, nullptr);
}

void CArrayPane::ScrollToSelection() {
    if (selected < 0) return;
    const int32_t top = selected * rowHeight;
    if (top < position.v) return ScrollTo({top, position.h}, true);
    if (top + rowHeight > position.v + height) ScrollTo({top + rowHeight - height, position.h}, true);
}

bool CArrayPane::CellRect(int32_t row, Rect& cell) const {
    const LongRect frame = GetFrame();
    const int32_t top = row * rowHeight - position.v;
    const LongRect whole{top, frame.left, top + rowHeight, frame.right};
    cell = ToRect(whole);
    return !whole.Common(frame).IsEmpty();
}

void CArrayPane::GetCellText(int32_t row, Str255 text) {
    text[0] = 0;
    if (array) array->Get(row + 1, text, sizeof(Str255));
}

void CArrayPane::HiliteCell(int32_t row) {
    Rect cell;
    if (CellRect(row, cell)) InvertRect(&cell);
}

void CArrayPane::DrawCell(int32_t row, const Rect& cell) {
    Str255 text;
    GetCellText(row, text);
    MoveTo(cell.left + 4, cell.bottom - 4);
    DrawString(text);
}

void CArrayPane::Draw(const Rect& area) {
    EraseRect(&area);
    const int32_t count = array ? array->Count() : 0;
    const int32_t first = (area.top + position.v) / rowHeight, end = (area.bottom + position.v - 1) / rowHeight + 1;
    for (int32_t row = std::max(0, first); row < std::min(count, end); ++row) {
        Rect cell;
        CellRect(row, cell);
        DrawCell(row, cell);
        if (row == selected) HiliteCell(row);
    }
}

void CArrayPane::DoClick(Point where, int16_t, uint32_t) {
    const int32_t row = (where.v + position.v) / rowHeight;
    SelectRow(row, true);
    if (gClicks > 1 && selected >= 0 && doubleClickCommand && supervisor) supervisor->DoCommand(doubleClickCommand);
}

void CArrayPane::DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) {
    const int32_t step = keyCode == kKeyUp ? -1 : keyCode == kKeyDown ? 1 : 0;
    if (!step || !array || !array->Count()) return CPanorama::DoKeyDown(character, keyCode, event);
    SelectRow(std::clamp(selected + step, 0, array->Count() - 1), true);
    ScrollToSelection();
}

void CArrayPane::DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) {
    DoKeyDown(character, keyCode, event);
}
