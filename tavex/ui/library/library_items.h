// What can be done with entries of the library: they are applied to the scene, and made of what is in it.
#pragma once

#include <string>

#include "tavex/ui/library/library_lists.h"

class TUIDoc;
class actor;

struct LibraryEntry {
    LibraryKind kind = LibraryKind::Pose;
    std::string library;  // its folder
    std::string name;     // of the file

    std::string Path() const { return EntryPath(kind, library, name); }
};

enum class HandSide { Right, Left };

// A figure takes the place of the current one. Poses, hands, faces, lights and cameras can be undone.
void ApplyLibraryEntry(TUIDoc& document, const LibraryEntry& entry, HandSide side = HandSide::Right);
void AddLibraryFigure(TUIDoc& document, const LibraryEntry& entry);  // beside the present ones

// Asks for the name, and before an entry is replaced. False: nothing was written.
bool SaveLibraryEntry(TUIDoc& document, LibraryEntry& entry, HandSide side = HandSide::Right);

// Props and hair: the marked actors or the current one, with the deformers that hang on them.
bool WriteLibrarySnippet(TUIDoc& document, const LibraryEntry& entry, bool markedOnly);
void MarkDependents(actor* object, bool mark);
