// Scenes from before the format with blocks: one stream of upper-case keywords, each followed by its values. They are
// only read, by TUIDoc::ReadLegacyFile.
#pragma once

#include <string>

bool IsLegacyScene(const std::string& path);

// Looks the file through without touching any document. False after a message that names the line.
bool IsLegacySceneWhole(const std::string& path);
