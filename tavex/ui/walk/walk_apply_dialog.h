// Asks how a designed walk is put on a figure of the document, and puts it there.
#pragma once

#include "classlib/dialog.h"

class CControl;
class CIntegerText;
class CPopupPane;
class CUniverse;
class CWalkGenerator;
class TUIDoc;
class curveProp;
class figure;

class CWalkApplyDialog : public CDialogDirector {
  public:
    // The generator keeps the answers for the next time.
    void Init(TUIDoc* document, CWalkGenerator& generator);

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

  private:
    void FillValues();
    void EnableChoices();
    bool ReadRange();  // false: the dialog stays and has said why
    void MakeWalk();
    bool IsOn(int32_t item) const;

    TUIDoc* document = nullptr;
    CWalkGenerator* generator = nullptr;
    std::vector<figure*> figures;
    std::vector<curveProp*> paths;
};
