#include "tavex/ui/support/pascal_strings.h"

#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/text_conversion.h"

ToolboxText::ToolboxText(std::string_view windowsText) {
    text[0] = static_cast<uint8_t>(std::min<size_t>(windowsText.size(), 255));
    std::transform(windowsText.begin(), windowsText.begin() + text[0], text + 1,
                   [](char c) { return MacFromAnsi(static_cast<uint8_t>(c)); });
}

std::string WindowsText(ConstStringPtr toolboxText) {
    std::string text(TextOf(toolboxText));
    for (char& c : text) c = static_cast<char>(AnsiFromMac(static_cast<uint8_t>(c)));
    return text;
}

void PStrCopy(StringPtr to, ConstStringPtr from) {
    memmove(to, from, from[0] + 1);
}

void PStrCopyMax32(StringPtr to, ConstStringPtr from) {
    const uint8_t length = std::min<uint8_t>(from[0], 32);
    memmove(to + 1, from + 1, length);
    to[0] = length;
}

int PStrAppend(StringPtr to, ConstStringPtr from) {
    constexpr int kLongest = 254;
    const int count = std::clamp<int>(kLongest - to[0], 0, from[0]);
    memmove(to + 1 + to[0], from + 1, size_t(count));
    to[0] += uint8_t(count);
    return count;
}

bool PStrEqual(ConstStringPtr first, ConstStringPtr second) {
    return TextOf(first) == TextOf(second);
}

std::string PathOfReply(const SFReply& reply) {
    std::string path;  // file names are in the host's characters, replies in the Toolbox's
    PathOf(kNoDirectory, reply.vRefNum, WindowsText(reply.fName), &path);
    return path;
}

std::string PathOfSpec(const FSSpec& spec) {
    char path[kPathSize] = "";
    return MSH_HFSpec(spec.parID, spec.vRefNum, spec.name, path) == noErr ? path : "";
}

bool SpecOfPath(const std::string& path, FSSpec* spec) {
    spec->parID = RegisterDirectory(DirectoryIn(path));
    spec->vRefNum = VRefNumFromPath(path.c_str());
    CopyName(NameIn(path), spec->name);
    return spec->parID != kNoDirectory;
}
