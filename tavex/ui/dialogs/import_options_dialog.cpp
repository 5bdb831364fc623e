#include "tavex/ui/dialogs/import_options_dialog.h"

#include "tavex/base/alert_hook.h"
#include "tavex/base/resource_ids.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/ui/support/number_fields.h"

void CPropOptions::Init(CDirectorOwner* chief, ImportOptions& present) {
    options = &present;
    CViewDialog::Init(chief);
    FollowSwitches();
}

void CPropOptions::DefaultValues(Values& values) {
    values = {*options, false, options->offset[0], options->offset[1], options->offset[2]};
}

void CPropOptions::FollowSwitches() {
    SetActive(kSizePercent, IsOn(kNormalize));
    for (const int32_t item : {kX, kY, kZ}) SetActive(item, IsOn(kIsMoved));
}

bool CPropOptions::Validate() {
    constexpr int16_t kEnterANumber = 3;
    for (const int32_t item : {kSizePercent, kX, kY, kZ}) {
        const bool isRight = IsNumberText(Text(item)) && (item != kSizePercent || Real(item) > 0);
        if (isRight || !Item(item).IsActive()) continue;
        ShowWarningText(GetIndexedString(kNumberFieldTexts, kEnterANumber));
        SelectField(item);
        return false;
    }
    return true;
}

void CPropOptions::StoreValues(const Values& values) {
    const float sizeBefore = options->sizePercent;
    *options = values;
    if (!values.normalize) options->sizePercent = sizeBefore;
    std::ranges::copy(values.isMoved ? std::array{values.x, values.y, values.z} : std::array<float, 3>{},
                      options->offset);
}
