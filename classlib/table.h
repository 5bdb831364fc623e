// An array of equal records that tells when it changes, and the list that shows one.
#pragma once

#include <functional>
#include <vector>

#include "classlib/panorama.h"

constexpr int32_t kArrayChanged = 'ARR0';
constexpr int32_t kRowChosen = 'ROW0';  // of a list: another row, or none

// Records are numbered from 1.
class CArray : public CCollaborator {
  public:
    CArray() = default;
    CArray(const CArray& other);

    void SetRecordSize(int32_t bytes);  // empties it
    int32_t RecordSize() const { return recordSize; }
    void SetCount(int32_t count);
    int32_t Count() const { return recordSize ? static_cast<int32_t>(data.size()) / recordSize : 0; }
    void Insert(const void* record, int32_t index);
    void Append(const void* record) { Insert(record, Count() + 1); }
    bool Get(int32_t index, void* record, int32_t bytes) const;
    void Set(int32_t index, const void* record);
    virtual void Remove(int32_t index);
    void* At(int32_t index) { return data.data() + (index - 1) * recordSize; }
    void Sort(const std::function<int(int32_t i, int32_t j)>& compare,
              const std::function<void(int32_t i, int32_t j)>& swap = nullptr);

  private:
    void Changed();
    int32_t recordSize = 0;
    std::vector<char> data;
};

// One column; rows are numbered from 0.
class CArrayPane : public CPanorama {
  public:
    CArrayPane() { wantsClicks = canBeGopher = true; }
    void ReadView(const ViewItem& item) override;
    void SetArray(CArray* array);  // not owned
    CArray* Array() const { return array; }

    void SelectRow(int32_t row, bool highlight);
    int32_t SelectedRow() const { return selected; }  // -1: none
    void ScrollToSelection();
    void SetDoubleClickCommand(int32_t command) { doubleClickCommand = command; }
    bool CellRect(int32_t row, Rect& cell) const;  // false when it can't be seen
    virtual void GetCellText(int32_t row, Str255 text);
    virtual void HiliteCell(int32_t row);

    void Draw(const Rect& area) override;
    void DoClick(Point where, int16_t modifiers, uint32_t when) override;
    void DoKeyDown(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void DoAutoKey(int16_t character, int16_t keyCode, const EventRecord* event) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  protected:
    virtual void DrawCell(int32_t row, const Rect& cell);
    void FitBounds();
    // 16-bit coordinates don't reach the end of a long list: it is drawn from the first row that can be seen.
    LongPt ScrollPosition() const override { return {0, position.h}; }

    CArray* array = nullptr;
    int32_t selected = -1;
    int32_t rowHeight = 16;
    int32_t doubleClickCommand = 0;
};
