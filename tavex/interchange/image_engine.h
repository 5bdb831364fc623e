// Where image files are looked for, and how the program names them: short names count from its own folder.
#pragma once

#include <string>
#include <string_view>

// Fills what the engine asks about images in gServices. At the start of the program.
void StartImageEngine();
void ShutDownImageEngine();

// ---- Folders in which missing images are looked for ----

// Those of the program. Each scene begins with them: what was chosen for another says nothing of its images.
void ResetFavoriteFolders();
void AddFavoriteFolder(std::string_view folder);
void ForgetFavoriteFolder(std::string_view folder);
// The user has shown a missing image there: from now on it is a folder like any other.
void ForgetProgramFolder(std::string_view folder);
// The folder that was used last counts first; empty when the file is in none. See FindMovedFile.
std::string FindInFavoriteFolders(std::string_view path);
// The user has told where images of the present scene are now. Saving keeps the answer.
extern bool gUserFoundImages;

// ---- Paths ----

std::string ProgramFolderPath();  // with a backslash at its end

// The full path of an image, the extension in small letters. False, and the path is left, when it would be too long.
bool ResolveProgramPath(std::string& path);
std::string MakeRelativeToProgramFolder(std::string_view path);
