// Undo of changes to channels: the scene remembers the state of all of them, and exchanges it with the present one.
#pragma once

#include "classlib/bureaucrat.h"

class TUIDoc;

class TUIParmUndoTask : public CTask {
  public:
    static constexpr int16_t kName = 7;  // in the list of undo names
    explicit TUIParmUndoTask(TUIDoc* document) : CTask(kName), document(document) {}
    void Undo() override;

  protected:
    TUIDoc* document;
};
