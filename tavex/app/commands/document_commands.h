// What the document does on command: tables with a row for each number. A row says what the command needs, for whom it
// is, what it does, and what its menu item shows. DoCommand, the menus and the buttons all go by them, so that an item
// can be chosen exactly when it does something.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

#include "tavex/app/document/tui_doc.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"

struct DocumentCommand;

struct CommandRow {
    enum Needs : uint8_t {
        Nothing = 0,
        Still = 1,   // no animation plays
        Figure = 2,  // a current one, for which the command is
        Actor = 4,   // likewise
        // With clothes chosen it is for these as they stand, unless the row says otherwise.
        ForWearer = 8,  // it poses or places
        ForBoth = 16,   // it is about poses and sizes
        // How the scene is shown and what pictures are made of it is no change that Undo would have to know.
        OnlyShows = 32,
    };
    using Question = bool (*)(const TUIDoc& document, const DocumentCommand& command);

    int32_t number;
    uint8_t needs;
    void (*run)(TUIDoc& document, const DocumentCommand& command);
    int32_t value = 0;             // what the command chooses, where several share what they do
    Question isChecked = nullptr;  // null: never
    Question isOffered = nullptr;  // what else it waits for

    // The command as it would be carried out now; nothing while it can't be.
    std::optional<DocumentCommand> Given(const TUIDoc& document) const;
    bool IsOffered(const TUIDoc& document) const;
    bool IsChecked(const TUIDoc& document) const;
};

struct DocumentCommand : CommandRow {
    ForWhom whom;  // nobody where the row names none
};

extern const std::span<const CommandRow> kViewCommands, kFigureCommands, kSymmetryCommands, kEditingCommands,
    kExchangeCommands, kRenderCommands;
inline auto AllDocumentCommands() {
    return std::array{kViewCommands,    kFigureCommands,   kSymmetryCommands,
                      kEditingCommands, kExchangeCommands, kRenderCommands};
}

const CommandRow* FindDocumentCommand(int32_t number);

// ---- For those who carry them out.

// The scene is evaluated, drawn and worth saving; the dials show the new values.
void FinishChange(TUIDoc& document);

// While a file is written, parts may be posed in passing: afterwards there is no more to save, and nothing that Undo
// would have to know.
class PosedInPassing {
  public:
    explicit PosedInPassing(TUIDoc& document);

  private:
    const Restoring<bool> dirty, unknownChange;
};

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
