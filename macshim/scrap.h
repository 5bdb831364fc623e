// The scrap, which is the system's clipboard seen through the application's converter; the documents named on the
// command line; and the way out of the program.
#pragma once

#include "macshim/toolbox_globals.h"

constexpr OSErr noScrapErr = -100, noTypeErr = -102;

OSErr ZeroScrap();
OSErr PutScrap(int32_t length, ResType type, const void* source);
// Puts data of the type into the handle. The result is its length, or the error.
int32_t GetScrap(Handle destination, ResType type, int32_t* offset);
ScrapStuff* InfoScrap();
OSErr LoadScrap();
OSErr UnloadScrap();
void MSH_DrawClipboard();  // the clipboard has changed

// Documents to open (0) or to print (1).
struct AppFile {
    int16_t vRefNum = 0;
    OSType fType = 0;
    int16_t versNum = 0;
    Str255 fName = {};
};
void CountAppFiles(int16_t* message, int16_t* count);
void GetAppFiles(int16_t index, AppFile* file);  // from 1
void ClrAppFiles(int16_t index);
void GetAppParms(StringPtr name, int16_t* refNum, Handle* parameters);
void ReadApplicationFiles(const char* commandLine, const char* startDirectory);
void SplitCommandLine(char* commandLine);  // in place: its arguments, parted by '|'

void ExitToShell();
