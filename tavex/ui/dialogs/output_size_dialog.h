// Asks for the size of the document's view.
#pragma once

#include "tavex/ui/support/view_dialog.h"

struct OutputSize {
    int32_t width = 0, height = 0;
    bool keepProportions = false, isLocked = false;

    bool operator==(const OutputSize&) const = default;
};

class CAspectDLOGDirector : public CTemplateDialog {
  public:
    // The room is what the view can fill; the size of the background is 0 without one.
    void Init(CDirectorOwner* supervisor, const OutputSize& size, LongPt room, LongPt background);
    void SetValues(const OutputSize& size);
    const OutputSize& GetValues() const { return held; }

    bool Validate() override;
    void DoCommand(int32_t command, intptr_t extra = 0) override;

  protected:
    void ValueChanged(const ItemValue& value, int32_t item) override;

  private:
    void Refresh();
    void Follow(int32_t side);  // the other one does, when the proportions are kept
    void NameTurn();
    void Propose(LongPt shape, double greatestScale);

    OutputSize held;
    double aspect = 1;
    LongPt room, background;
};
