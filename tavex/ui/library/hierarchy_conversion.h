// New figures for the library: of a joint hierarchy file, or of objects in the scene, which two standard set-ups
// prepare for it.
#pragma once

#include <span>
#include <string>

#include "tavex/interchange/figure_builder.h"

class TUIDoc;

class CHierarchyBuilder : public CFigureBuilder {
  public:
    explicit CHierarchyBuilder(TUIDoc& document) : document(document) {}

    bool ConvertHierarchyFile();  // asks for one and reads it
    // Asks for a name until it is free. The figure file and, where the parts share a mesh, its OBJ file are written;
    // the new figure shows itself in the scene and in the library.
    void WriteFigureFile();
    void Build(std::span<actor* const> actors);  // and writes it

  private:
    std::string WriteFiles();  // the path, as scenes name files; empty when the user cancelled or was told why not

    TUIDoc& document;
};

void ConvertHierarchyFile(TUIDoc& document);  // the command: reads and writes

void ApplyStandardHierarchy(std::span<actor* const> actors);
void ApplyStandardGimbals(std::span<actor* const> actors);
