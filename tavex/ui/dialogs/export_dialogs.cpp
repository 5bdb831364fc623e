#include "tavex/ui/dialogs/export_dialogs.h"

#include "tavex/scene/anim_controller.h"

template <typename Layout>
void CFrameRangeDialog<Layout>::Init(CDirectorOwner* chief, const CAnimController& time) {
    CViewDialog<Layout>::Init(chief);
    current = int(time.CurrentFrame());
    for (const int32_t item : {Layout::kFirst, Layout::kLast}) this->SetRange(item, 1, time.FrameCount());
    const auto [first, last] = time.PlayRange();
    this->SetValues({.isCurrent = true, .first = first + 1, .last = last + 1});
}

// Who types frames wants them.
template <typename Layout>
void CFrameRangeDialog<Layout>::ValueChanged(const ItemValue&, int32_t item) {
    if (item == Layout::kFirst || item == Layout::kLast) this->SetItem(Layout::kRange, 1);
}

template <typename Layout>
bool CFrameRangeDialog<Layout>::Validate() {
    return !this->ValuesFromPanes().isRange ||
           (CDialogDirector::Validate() && AreFramesInOrder(*this, Layout::kFirst, Layout::kLast));
}

template class CFrameRangeDialog<x_CExportRange>;
template class CFrameRangeDialog<x_CSaveRange>;
