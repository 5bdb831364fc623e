// What stays when another figure takes the place of the present one.
#pragma once

#include <optional>

#include "tavex/ui/support/view_dialog.h"

struct KeptGeometry {
    bool customParts = false, props = false, deformers = false;
};

struct x_CKeepGeoms {
    static constexpr ViewName kView = {"KeepGeoms", 184};
    using Values = KeptGeometry;
    static constexpr ValueItem<Values> kValues[] = {
        {3, &Values::customParts}, {4, &Values::props}, {7, &Values::deformers}};
};
class CKeepGeoms : public CViewDialog<x_CKeepGeoms> {
  public:
    KeptGeometry GetResults() const { return GetValues(); }
};

struct x_CKeepScales {
    static constexpr ViewName kView = {"KeepScales", 256};
    struct Values {
        bool keepsScales;
    };
    static constexpr ValueItem<Values> kValues[] = {{2, &Values::keepsScales}};
};
class CKeepScales : public CViewDialog<x_CKeepScales> {
  public:
    bool GetKeepScales() const { return GetValues().keepsScales; }
};

// Nothing: the user cancelled.
std::optional<bool> AskKeepScales(CDirectorOwner* supervisor);
