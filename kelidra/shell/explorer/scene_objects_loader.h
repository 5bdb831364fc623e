// Makes the objects that the sections of the scene file place: decor, podium, buttons, hooks for menus.
#pragma once

#include <string_view>

namespace kelidra {

class CDPFile;
class CScene;
struct CVector;

void LoadWorldObjects(CDPFile& file, CScene& scene);  // the section "Objects"

enum class ObjectUse { Scenery, GadgetTemplate };  // templates are only copied: they are hidden and not welded
bool LoadObjectSection(CScene& scene, CDPFile& file, std::string_view section, ObjectUse use = ObjectUse::Scenery);

// Reads "x, y, z" (true) or "degrees, radius, height, cyl" (false).
bool ReadPosition(CDPFile& file, CVector& position);

}  // namespace kelidra
