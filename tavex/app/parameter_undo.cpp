#include "tavex/app/parameter_undo.h"

#include "tavex/app/tui_doc.h"

void TUIParmUndoTask::Undo() {
    document->ExchangeChannelStates();
}
