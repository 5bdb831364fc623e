#include "tavex/ui/manager/controls.h"

#include "tavex/app/commands/document_commands.h"
#include "tavex/app/shell/tui_app.h"

TUIDoc* ShownDocument() {
    return gTavex ? gTavex->document : nullptr;
}

void SendInterfaceCommand(int32_t command) {
    TUIDoc* document = ShownDocument();
    document ? document->DoCommand(command) : gTavex->DoCommand(command);
}

void ControlGroup::Refresh() {
    TUIDoc* document = ShownDocument();
    for (CButtonElement* button : commandButtons) {
        const CommandRow* row = FindDocumentCommand(button->command);
        button->SetEnabled(document && (!row || row->IsOffered(*document)));
        button->SetState(document && row && row->IsChecked(*document));
    }
    Show(document);
}

CButtonElement& ControlGroup::AddCommandButton(int number, const TVLRect& place, int32_t picture, int32_t command) {
    auto& button = Add<CButtonElement>(number, place, picture);
    button.command = command;
    button.clicked = [command](const ElementClick&) { SendInterfaceCommand(command); };
    return *commandButtons.emplace_back(&button);
}

void ControlGroup::AddLine(int32_t x, int32_t top, int32_t bottom) {
    AddSeparator(pane.GetElementList(), plate, x, top, bottom).group = plate;
}
