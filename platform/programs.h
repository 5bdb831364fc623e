// Starting other programs and documents, recent documents, the running copy, the program's own entry.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/basics.h"

namespace host {

// What `main` got, as a Windows program expects its command line: all but switches ("/p") become Windows paths,
// arguments with blanks are quoted.
std::string CommandLineOf(int count, char* const* arguments);

// Opens a document or address with the user's program for it. Above 32 = started, 2 = no such file. It never runs the
// file itself: whatever comes from an archive or a memory stick may be marked as a program. See StartCommand.
intptr_t ShellExecuteA(HWND window, const char* verb, const char* file, const char* parameters, const char* folder,
                       int show);
UINT WinExec(const char* path, UINT show);
// Starts a command line: words parted by blanks, quotes around words with blanks, Windows paths allowed.
bool StartCommand(const std::string& commandLine, const std::string& folder = ".");

constexpr UINT SHARD_PATH = 2;
void SHAddToRecentDocs(UINT kind, const char* path);
std::vector<std::string> RecentDocuments();  // newest last

// One copy of a program listens on each display; a later one hands it the files it was started with and ends. False:
// there is none, or it hangs, and from now on this copy listens.
bool HandToRunningCopy(const char* windowClass, const std::vector<std::string>& paths);
// What the next copy has handed over, as full paths; none when it was started without a file.
std::optional<std::vector<std::string>> TakeHandedPaths();
// Called on a thread of its own whenever a copy connects, so that a sleeping program need not look for them.
void WakeForCopies(void (*wake)());
void StopListening();

// For tests: programs are noted here instead of started.
struct StartedProgram {
    std::vector<std::string> arguments;  // in the host's form
    std::string folder;
};
void RecordPrograms(bool record);
std::vector<StartedProgram> TakeStartedPrograms();

}  // namespace host
