// Scenes from before the format with blocks: one stream of upper-case keywords, each followed by its values. They are
// only read, by TUIDoc::ReadLegacyFile.
#pragma once

#include <string>

bool IsLegacyScene(const std::string& path);

// A scene of any age, looked at without touching the open document, which is to be closed only for one that can be
// read. False after a message.
bool CanBeOpened(const std::string& path);
bool TellItIsNoScene(const std::string& path);  // false
