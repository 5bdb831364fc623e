#include "tavex/ui/dialogs/geometry_choice_dialogs.h"

#include "classlib/controls.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"

namespace {

constexpr int32_t kKeepGeoms = 184 * 256, kKeepScales = 256 * 256;
enum Item : int32_t { kCustomParts = kKeepGeoms + 3, kProps, kDeformers = kKeepGeoms + 7, kScales = kKeepScales + 2 };

bool IsOn(const CDialogDirector& dialog, int32_t item) {
    return dialog.Window()->Find<CCheckBox>(item)->GetValue() != 0;
}

}  // namespace

void CKeepGeoms::Init(CDirectorOwner* chief) {
    CDialogDirector::Init(chief);
    BuildFrom("KeepGeoms");
}

KeptGeometry CKeepGeoms::Results() const {
    return {IsOn(*this, kCustomParts), IsOn(*this, kProps), IsOn(*this, kDeformers)};
}

void CKeepScales::Init(CDirectorOwner* chief) {
    CDialogDirector::Init(chief);
    BuildFrom("KeepScales");
}

bool CKeepScales::KeepsScales() const {
    return IsOn(*this, kScales);
}

std::optional<KeptGeometry> AskKeepGeometries(CDirectorOwner* supervisor, const figure& old) {
    const bool hasAny = old.HasDeformerChannels() || old.actors.Find([](const actor* part) {
        return part->IsKindOf(kAnyProp) || (part->typeCode == kBodyPartType && part->geometrySourceKind == kGeomCustom);
    });
    if (!hasAny) return KeptGeometry();
    CKeepGeoms dialog;
    dialog.Init(supervisor);
    if (dialog.RunModal() != cmdOK) return std::nullopt;
    return dialog.Results();
}

std::optional<bool> AskKeepScales(CDirectorOwner* supervisor) {
    CKeepScales dialog;
    dialog.Init(supervisor);
    if (dialog.RunModal() != cmdOK) return std::nullopt;
    return dialog.KeepsScales();
}
