#include "tavex/ui/dialogs/import_options_dialog.h"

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
    constexpr float kSmallest = 0.001f, kLargest = 1'000'000;
    const auto isRight = [this](int32_t item) {
        auto& field = Item<CDialogText>(item);
        return !field.IsActive() ||
               (item == kSizePercent ? CheckNumber(field, kSmallest, kLargest) : CheckNumber(field));
    };
    return std::ranges::all_of(std::array{kSizePercent, kX, kY, kZ}, isRight);
}

void CPropOptions::StoreValues(const Values& values) {
    const float sizeBefore = options->sizePercent;
    *options = values;
    if (!values.normalize) options->sizePercent = sizeBefore;
    std::ranges::copy(values.isMoved ? std::array{values.x, values.y, values.z} : std::array<float, 3>{},
                      options->offset);
}
