#include "tavex/app/document/parameter_undo.h"

#include "tavex/app/document/tui_doc.h"

void TUIParmUndoTask::Undo() {
    document->ExchangeChannelStates();
}
