#include "tavex/ui/dialogs/geometry_choice_dialogs.h"

std::optional<bool> AskKeepScales(CDirectorOwner* supervisor) {
    CKeepScales dialog;
    dialog.Init(supervisor);
    if (dialog.RunModal() != cmdOK) return std::nullopt;
    return dialog.GetKeepScales();
}
