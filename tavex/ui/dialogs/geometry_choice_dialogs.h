// What stays when another figure takes the place of the present one.
#pragma once

#include <optional>

#include "classlib/dialog.h"

class figure;

struct KeptGeometry {
    bool customParts = false, props = false, deformers = false;
};

class CKeepGeoms : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor) override;
    KeptGeometry Results() const;
};

class CKeepScales : public CDialogDirector {
  public:
    void Init(CDirectorOwner* supervisor) override;
    bool KeepsScales() const;
};

// Asks only about a figure that has something of the kind. Nothing: the user cancelled.
std::optional<KeptGeometry> AskKeepGeometries(CDirectorOwner* supervisor, const figure& old);
std::optional<bool> AskKeepScales(CDirectorOwner* supervisor);
