// Asked before the scene, or a part of it, is written to a file.
#pragma once

#include "tavex/ui/support/view_dialog.h"

class CAnimController;

// The current frame, or a range of frames. The user counts them from 1.
struct FrameRangeLayout {
    enum { kCurrent = 2, kRange, kFirst = 5, kLast };
    struct Values {
        bool isCurrent, isRange;
        int32_t first, last;
    };
    static constexpr ValueItem<Values> kValues[] = {
        {kCurrent, &Values::isCurrent}, {kRange, &Values::isRange}, {kFirst, &Values::first}, {kLast, &Values::last}};
};
template <typename Layout>
class CFrameRangeDialog : public CViewDialog<Layout> {
  public:
    void Init(CDirectorOwner* supervisor, const CAnimController& time);
    bool Validate() override;

    int FirstFrame() const { return this->GetValues().isRange ? this->GetValues().first - 1 : current; }  // from 0
    int LastFrame() const { return this->GetValues().isRange ? this->GetValues().last - 1 : current; }

  protected:
    void ValueChanged(const ItemValue& value, int32_t item) override;

  private:
    int current = 0;
};

struct x_CExportRange : FrameRangeLayout {
    static constexpr ViewName kView = {"ExportRange", 352};
};
using CExportRange = CFrameRangeDialog<x_CExportRange>;

// The same for the files of the library.
struct x_CSaveRange : FrameRangeLayout {
    static constexpr ViewName kView = {"SaveRange", 168};
};
using CSaveRange = CFrameRangeDialog<x_CSaveRange>;

// Whether each body part becomes an object of its own.
struct x_CExportOptions {
    static constexpr ViewName kView = {"ExportOptions", 240};
    struct Values {
        bool onePerPart;
    };
    static constexpr ValueItem<Values> kValues[] = {{3, &Values::onePerPart}};
};
using CExportOptions = CViewDialog<x_CExportOptions>;
