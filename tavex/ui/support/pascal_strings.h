// Texts on their way to the Toolbox and back: it has a length byte and Macintosh characters, the program Windows ones.
#pragma once

#include <string>
#include <string_view>

#include "macshim/toolbox_types.h"

struct ToolboxText {
    Str255 text = {};

    ToolboxText() = default;
    ToolboxText(std::string_view windowsText);
    operator StringPtr() { return text; }
    operator ConstStringPtr() const { return text; }
};
std::string WindowsText(ConstStringPtr toolboxText);

// Room for a whole Str255 is the caller's affair.
void PStrCopy(StringPtr to, ConstStringPtr from);
void PStrCopyMax32(StringPtr to, ConstStringPtr from);
int PStrAppend(StringPtr to, ConstStringPtr from);  // how many characters had room
bool PStrEqual(ConstStringPtr first, ConstStringPtr second);

// The file that a reply or specification names.
struct SFReply;
std::string PathOfReply(const SFReply& reply);
std::string PathOfSpec(const FSSpec& spec);
bool SpecOfPath(const std::string& path, FSSpec* spec);  // of a new file, too; false without its folder
