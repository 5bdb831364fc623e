// What the document does on command: tables with a row for each number. A row says what the command needs, what it
// does, and what its menu item shows. DoCommand and UpdateMenus both go by them, so that an item can be chosen exactly
// when it does something.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/support/command_numbers.h"

struct DocumentCommand {
    enum Needs : uint8_t {
        Nothing = 0,
        Still = 1,   // no animation plays
        Figure = 2,  // a current one
        Actor = 4,   // a current one
    };
    using Question = bool (*)(const TUIDoc& document, const DocumentCommand& command);

    int32_t number;
    uint8_t needs;
    void (*run)(TUIDoc& document, const DocumentCommand& command);
    int32_t value = 0;             // what the command chooses, where several share what they do
    Question isChecked = nullptr;  // null: never
    Question isOffered = nullptr;  // what else the menu item waits for

    bool HasWhatItNeeds(const TUIDoc& document) const;
    bool IsOffered(const TUIDoc& document) const;  // by its menu item
};

extern const std::span<const DocumentCommand> kViewCommands, kFigureCommands, kSymmetryCommands, kEditingCommands,
    kExchangeCommands, kRenderCommands;
inline auto AllDocumentCommands() {
    return std::array{kViewCommands,    kFigureCommands,   kSymmetryCommands,
                      kEditingCommands, kExchangeCommands, kRenderCommands};
}

const DocumentCommand* FindDocumentCommand(int32_t number);

// ---- For those who carry them out.

// The scene is evaluated, drawn and worth saving; the dials show the new values.
void FinishChange(TUIDoc& document);

// A figure of the library comes into the scene and is selected.
void AddFigureFile(TUIDoc& document, const std::string& path, const std::string& name = {});  // else that of the file

// One step of undo around a change of many channels, with one redraw at its end.
template <typename Change>
void ChangePose(TUIDoc& document, Change change) {
    document.BeginUndoStep();
    {
        const Restoring quiet(gBatchUpdate, true);
        change();
    }
    FinishChange(document);
}
