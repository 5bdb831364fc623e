// New figures for the library: of a joint hierarchy file, or of objects in the scene, which two standard set-ups
// prepare for it.
#pragma once

#include <span>
#include <string>

class actor;
class CFigureBuilder;
class TUIDoc;

void ConvertHierarchyFile(TUIDoc& document);
void MakeFigureOf(TUIDoc& document, std::span<actor* const> actors);

// Asks for a name until it is free. The figure file and, where the parts share a mesh, its OBJ file are written. The
// path, as scenes name files; empty when the user cancelled or was told what went wrong.
std::string SaveNewFigure(TUIDoc& document, CFigureBuilder& builder);

void ApplyStandardHierarchy(std::span<actor* const> actors);
void ApplyStandardGimbals(std::span<actor* const> actors);
