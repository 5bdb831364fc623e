#include "tavex/ui/dialogs/import_options_dialog.h"

#include "classlib/controls.h"
#include "classlib/text.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/interchange/suite3d_import.h"
#include "tavex/ui/support/number_fields.h"

namespace {

constexpr int32_t kView = 88 * 256;
enum Item : int32_t { kNormalize = kView + 6, kSizePercent, kIsMoved, kOffset };

constexpr struct {
    int32_t item;
    bool ImportOptions::*option;
} kSwitches[] = {
    {kView + 4, &ImportOptions::centre},           {kView + 5, &ImportOptions::setOnFloor},
    {kNormalize, &ImportOptions::normalize},       {kView + 13, &ImportOptions::weldVertices},
    {kView + 14, &ImportOptions::orientToNormals}, {kView + 15, &ImportOptions::reverseWinding},
    {kView + 16, &ImportOptions::flipU},           {kView + 17, &ImportOptions::flipV},
};

template <typename Pane>
Pane& Find(const CDirector& dialog, int32_t item) {
    return *dialog.Window()->Find<Pane>(item);
}

bool IsOn(const CDirector& dialog, int32_t item) {
    return Find<CControl>(dialog, item).GetValue() != 0;
}

void SetActive(CView& view, bool on) {
    on ? view.Activate() : view.Deactivate();
}

}  // namespace

void CPropOptions::Init(CDirectorOwner* chief, ImportOptions& present) {
    CDirector::Init(chief);
    BuildFrom("PropOptions");
    options = &present;
    for (const auto& [item, option] : kSwitches) Find<CControl>(*this, item).SetValue(present.*option);
    ShowNumber(Find<CEditText>(*this, kSizePercent), present.sizePercent);
    for (int axis = 0; axis < 3; ++axis) ShowNumber(Find<CEditText>(*this, kOffset + axis), present.offset[axis]);
    FollowSwitches();
}

void CPropOptions::FollowSwitches() {
    SetActive(Find<CView>(*this, kSizePercent), IsOn(*this, kNormalize));
    for (int axis = 0; axis < 3; ++axis) SetActive(Find<CView>(*this, kOffset + axis), IsOn(*this, kIsMoved));
}

void CPropOptions::ProviderChanged(CCollaborator* provider, int32_t reason, void* info) {
    if (reason == kControlChanged && Window()) FollowSwitches();
    CDialogDirector::ProviderChanged(provider, reason, info);
}

bool CPropOptions::Validate() {
    if (!CDialogDirector::Validate()) return false;
    const auto holdsNumber = [this](int32_t item) { return HoldsNumber(Find<CEditText>(*this, item)); };
    const bool isSizeRight =
        !IsOn(*this, kNormalize) || (holdsNumber(kSizePercent) && NumberIn(Find<CEditText>(*this, kSizePercent)) > 0);
    const bool isOffsetRight =
        !IsOn(*this, kIsMoved) || (holdsNumber(kOffset) && holdsNumber(kOffset + 1) && holdsNumber(kOffset + 2));
    if (isSizeRight && isOffsetRight) return true;
    constexpr int16_t kEnterANumber = 3;
    ShowWarningText(GetIndexedString(kNumberFieldTexts, kEnterANumber));
    Find<CEditText>(*this, isSizeRight ? int32_t(kOffset) : int32_t(kSizePercent)).BecomeGopher(true);
    return false;
}

void CPropOptions::FinishValues(int32_t command) {
    if (command == cmdCancel) return;
    for (const auto& [item, option] : kSwitches) options->*option = IsOn(*this, item);
    if (options->normalize) options->sizePercent = float(NumberIn(Find<CEditText>(*this, kSizePercent)));
    for (int axis = 0; axis < 3; ++axis)
        options->offset[axis] = IsOn(*this, kIsMoved) ? float(NumberIn(Find<CEditText>(*this, kOffset + axis))) : 0;
}
