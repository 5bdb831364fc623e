// Whole files, and what a plug-in tells the user about them. Like names of files, all texts are in Windows letters.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "plugins/host_interface/protocol.h"

std::optional<std::string> ReadTextFile(const std::string& path);  // without a byte order mark

// The old file stays until the new one is whole. Lines end with CR LF on disk.
bool WriteTextFile(const std::string& path, std::string_view text);
bool WriteBinaryFile(const std::string& path, std::string_view bytes);

// Shows a text of the plug-in's list, with the name in place of its %s. The result is for the program: nothing is left
// to be reported.
int32_t TellUser(int16_t textItem, std::string_view name);

// The same for a file that has just failed to be read or written, with the reason.
int32_t TellNotRead(int16_t textItem, std::string_view name);
int32_t TellNotWritten(int16_t textItem, std::string_view name);
// An alert of the plug-in's resource file, with texts in place of ^0 to ^3. Result: the button, from 1; 0: Escape.
int16_t ShowAlert(int16_t id, std::initializer_list<std::string_view> texts = {});

std::string TextOfList(int16_t list, int16_t item);
// The same of the plug-in's own list, with what it is about in place of its %s.
std::string ListText(int16_t textItem, std::string_view name = {});
