#include "tavex/app/commands/document_commands.h"

#include "tavex/app/commands/plugin_commands.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/ui/modes/mode_palette.h"

bool DocumentCommand::HasWhatItNeeds(const TUIDoc& document) const {
    if (needs & Still && document.animController->IsPlaying()) return false;
    if (needs & Figure && !document.currentFigure) return false;
    return !(needs & Actor) || gCurrentActor;
}

bool DocumentCommand::IsOffered(const TUIDoc& document) const {
    return HasWhatItNeeds(document) && (!isOffered || isOffered(document, *this));
}

const DocumentCommand* FindDocumentCommand(int32_t number) {
    for (const auto& commands : AllDocumentCommands()) {
        const auto found = std::ranges::find(commands, number, &DocumentCommand::number);
        if (found != commands.end()) return &*found;
    }
    return nullptr;
}

void FinishChange(TUIDoc& document) {
    document.DoCommand(cmdEvaluateRedraw);
    document.DoCommand(cmdSceneChanged);
    if (gModes) gModes->RefreshDialValues();
}

void TUIDoc::DoCommand(int32_t number, intptr_t extra) {
    if (const DocumentCommand* command = FindDocumentCommand(number)) {
        if (command->HasWhatItNeeds(*this)) command->run(*this, *command);
        return;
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
