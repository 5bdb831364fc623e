// Asks for the settings of one parameter: its value, its limits, its name, and how fast its dial turns.
#pragma once

#include <string>

#include "tavex/ui/support/view_dialog.h"

struct ParameterSettings {
    float value = 0, minimum = 0, maximum = 0;
    float sensitivity = 1;  // change of the value for each pixel of a drag
    std::string name;
};

class TUIParmValueDLOGDirector : public CTemplateDialog {
  public:
    void Init(CDirectorOwner* supervisor, const ParameterSettings& settings);
    const ParameterSettings& GetValues() const { return settings; }  // after cmdOK or cmdGraph
    void DoCommand(int32_t command, intptr_t extra = 0) override;
    bool Validate() override;

  private:
    void Refresh();

    ParameterSettings settings;
};
