#include "tavex/ui/dialogs/geometry_choice_dialogs.h"

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/figure/figure.h"

std::optional<KeptGeometry> AskKeepGeometries(CDirectorOwner* supervisor, const figure& old) {
    const bool hasAny = old.HasDeformerChannels() || old.actors.Find([](const actor* part) {
        return part->IsKindOf(kAnyProp) || (part->typeCode == kBodyPartType && part->geometrySourceKind == kGeomCustom);
    });
    if (!hasAny) return KeptGeometry();
    CKeepGeoms dialog;
    dialog.Init(supervisor);
    if (dialog.RunModal() != cmdOK) return std::nullopt;
    return dialog.GetResults();
}

std::optional<bool> AskKeepScales(CDirectorOwner* supervisor) {
    CKeepScales dialog;
    dialog.Init(supervisor);
    if (dialog.RunModal() != cmdOK) return std::nullopt;
    return dialog.GetKeepScales();
}
