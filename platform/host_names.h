// The host's file names as Windows names, and back. A name that Windows-1252 can spell is converted. Any other gets a
// stand-in: what can be kept of its stem, '~' and a hash of the stem, then the extension. It depends on the stem alone,
// so it is the same in every run, and files that belong together by their stem stay together.
#pragma once

#include <string>
#include <string_view>

namespace host {

std::string WindowsName(std::string_view hostName);  // remembers the stand-in that it hands out

// UTF-8, with the host's stem wherever the text holds a remembered stand-in: programs make new names from old ones.
std::string HostSpelling(std::string_view windowsText);
bool HoldsUnknownStandIn(std::string_view windowsText);

// A name or path that another program has put into a text file: UTF-8, or Windows-1252 from older ones.
std::string NameFromFile(std::string_view name);

// A text for the user's eyes: paths in it are the host's. Stand-ins stay, for HostSpelling.
std::string WithHostSeparators(std::string_view windowsText);
std::string ShownText(std::string_view windowsText);  // both steps; UTF-8

}  // namespace host
