// Between the Toolbox's view of text, paths and resources and that of the standard library. Texts are in the Windows
// character set.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

// The next line without its break, which may be that of any system. A backslash at its end joins the next line. False
// when there is none.
bool ReadTextLine(std::string& line, FILE* file);

bool StrEqualNoCase(std::string_view a, std::string_view b);

std::string FromMacLetters(std::string text);

// ---- Paths ----

// ":Runtime:Geometries:" and "Runtime\Geometries".
std::string ColonPathToWindows(std::string_view path);
std::string MacPathToWindows(std::string_view path);  // its letters, too
std::string WindowsPathToMac(std::string_view path);

// Replaces the extension (given without a dot), or removes it.
std::string SetPathExtension(std::string_view path, std::string_view extension);
std::string BaseNameOfPath(std::string_view path);  // The file's name without extension.

// ---- Resources ----

// An item of a string list, from 1; empty and 0 when it is not there.
std::string GetIndexedString(int16_t list, int16_t index);
int32_t GetIndexedNumber(int16_t list, int16_t index);

// The resource file that belongs to a data file: the same name with the extension ".rsr". -1 when there is none;
// the current resource file then stays.
int16_t OpenCompanionResourceFile(std::string_view name);

// Moves the template of an alert or dialog to the screen with the mouse, in the middle and a little up, where it then
// opens. Answers the id.
int16_t CenterAlertRect(int16_t id);
int16_t CenterDialogRect(int16_t id);

// Shows a text of the Toolbox (length byte, Macintosh characters) as a warning.
int32_t ShowPStrWarning(const uint8_t* text);
