// How the program starts: with which scene, and where its panels stand then.
#pragma once

#include "tavex/ui/support/view_dialog.h"

struct x_CTavex3Prefs {
    static constexpr ViewName kView = {"Tavex3Prefs", 320};
    enum { kOwnScene = 5, kStandardScene, kUseThisScene };
    struct Values {
        bool ownScene, standardScene, panelsAtTheirPlace, panelsAsBefore;
    };
    static constexpr ValueItem<Values> kValues[] = {{kOwnScene, &Values::ownScene},
                                                    {kStandardScene, &Values::standardScene},
                                                    {8, &Values::panelsAtTheirPlace},
                                                    {9, &Values::panelsAsBefore}};
};

class CTavex3Prefs : public CViewDialog<x_CTavex3Prefs> {
  protected:
    void DefaultValues(Values& values) override;
    void StoreValues(const Values& values) override;
    void ButtonCommand(int32_t command) override;

  private:
    void SavePreferredState();
};
