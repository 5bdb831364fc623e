// Grows hair and twigs out of the current object. Every slider that moves grows them anew.
#pragma once

#include "tavex/scene/geometry/branch_growth.h"
#include "tavex/scene/object_ref.h"
#include "tavex/ui/support/view_dialog.h"

class CWidgetField;
class actor;

struct x_CTreeMaker {
    static constexpr ViewName kView = {"TreeMaker", 424};
    enum { kSliders = 3 };
};

class CTreeMaker : public CViewPalette, public x_CTreeMaker {
  public:
    void Init(CDirectorOwner* document) override;
    void DoCommand(int32_t command, intptr_t extra = 0) override;

  private:
    void AddSliders(CWidgetField& field);
    void Grow();    // into a new prop
    void Regrow();  // into the same one
    void ShowPass();

    CBranchGrower grower;
    ObjectRef<actor> source, strands;
};
