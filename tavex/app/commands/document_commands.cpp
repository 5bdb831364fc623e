#include "tavex/app/commands/document_commands.h"

#include "tavex/app/commands/plugin_commands.h"
#include "tavex/app/document/unknown_change.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/command_numbers.h"

std::optional<DocumentCommand> CommandRow::Given(const TUIDoc& document) const {
    if (needs & Still && document.animController->IsPlaying()) return {};
    DocumentCommand command{*this, {}};
    const Whom whom = needs & ForBoth ? Whom::Both : needs & ForWearer ? Whom::Wearer : Whom::Chosen;
    if (needs & ~(Still | OnlyShows)) command.whom = ForWhom(document, whom);
    if (needs & Figure && !command.whom.Figure()) return {};
    if (needs & Actor && !command.whom.Element()) return {};
    if (isOffered && !isOffered(document, command)) return {};
    return command;
}

bool CommandRow::IsOffered(const TUIDoc& document) const {
    return Given(document).has_value();
}

bool CommandRow::IsChecked(const TUIDoc& document) const {
    if (!isChecked) return false;
    const std::optional<DocumentCommand> command = Given(document);
    return command && isChecked(document, *command);
}

const CommandRow* FindDocumentCommand(int32_t number) {
    for (const auto& commands : AllDocumentCommands()) {
        const auto found = std::ranges::find(commands, number, &CommandRow::number);
        if (found != commands.end()) return &*found;
    }
    return nullptr;
}

void FinishChange(TUIDoc& document) {
    document.DoCommand(cmdEvaluateRedraw);
    document.DoCommand(cmdSceneChanged);
    if (gModes) gModes->RefreshDialValues();
}

PosedInPassing::PosedInPassing(TUIDoc& document)
    : dirty(document.dirty, document.dirty), unknownChange(gHasUnknownChange, gHasUnknownChange) {}

void TUIDoc::DoCommand(int32_t number, intptr_t extra) {
    if (const CommandRow* row = FindDocumentCommand(number)) {
        const std::optional<DocumentCommand> command = row->Given(*this);
        if (!command) return;
        if (!(row->needs & CommandRow::OnlyShows)) return row->run(*this, *command);
        const Restoring unchanged(gHasUnknownChange, gHasUnknownChange);
        return row->run(*this, *command);
    }
    // Those whose numbers are made at run time, and what others answer.
    if (const int item = -number - kChainMenu * 65536; item >= 1 && item <= 0xFFFF) return SwitchChain(item - 1);
    if (!RunPlugInCommand(*this, number)) CDocument::DoCommand(number, extra);
}

void TUIDoc::SwitchChain(int index) {
    figure* const person = WearerOf(currentFigure);
    if (!person || !person->ChainAt(index)) return;
    BeginUndoStep();
    person->BakeChainRange(index, -1, -1);
    RebuildActorMenu();  // its goal hangs elsewhere now
    FinishChange(*this);
}
