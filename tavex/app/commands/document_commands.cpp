#include "tavex/app/commands/document_commands.h"

#include "tavex/app/commands/plugin_commands.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/ui/modes/mode_palette.h"

bool DocumentCommand::HasWhatItNeeds(const TUIDoc& document) const {
    if (needs & Still && document.animController->IsPlaying()) return false;
    if (needs & Figure && !document.currentFigure) return false;
    return !(needs & Actor) || gCurrentActor;
}

namespace {

const DocumentCommand* FindIn(std::span<const std::span<const DocumentCommand>> tables, int32_t number) {
    for (const auto& commands : tables) {
        const auto found = std::ranges::find(commands, number, &DocumentCommand::number);
        if (found != commands.end()) return &*found;
    }
    return nullptr;
}

// False: the tables don't have it.
bool Run(TUIDoc& document, std::span<const std::span<const DocumentCommand>> tables, int32_t number) {
    const DocumentCommand* command = FindIn(tables, number);
    if (command && command->HasWhatItNeeds(document)) command->run(document, *command);
    return command;
}

}  // namespace

const DocumentCommand* FindDocumentCommand(int32_t number) {
    return FindIn(AllDocumentCommands(), number);
}

void FinishChange(TUIDoc& document) {
    document.DoCommand(cmdEvaluateRedraw);
    document.DoCommand(cmdSceneChanged);
    if (gModes) gModes->RefreshDialValues();
}

void TUIDoc::DoCommand(int32_t number, intptr_t extra) {
    if (Run(*this, std::array{kViewCommands, kFigureCommands, kSymmetryCommands}, number)) return;
    if (!DoRenderCommand(*this, number)) DoMoreCommands(number, extra);
}

// Time, single objects and other programs' files; those whose numbers are made at run time; what others answer.
void TUIDoc::DoMoreCommands(int32_t number, intptr_t extra) {
    if (Run(*this, std::array{kEditingCommands, kExchangeCommands}, number)) return;
    if (const int item = -number - kChainMenu * 65536; item >= 1 && item <= 0xFFFF) return SwitchChain(item - 1);
    if (!RunPlugInCommand(*this, number)) CDocument::DoCommand(number, extra);
}

void TUIDoc::SwitchChain(int index) {
    if (!currentFigure || !currentFigure->ChainAt(index)) return;
    BeginUndoStep();
    currentFigure->BakeChainRange(index, -1, -1);
    FinishChange(*this);
}
