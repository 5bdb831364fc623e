// Binary files read and written through a buffer, with seeking. Several files can share the buffer, each in a slot of
// its own. Bytes pass through as they are.
#pragma once

#include "macshim/files/parameter_block.h"

// Made by the caller, who also opens the file with `block` and closes it.
struct BufferedFile {
    ParamBlockRec block;

    uint8_t* slotStart = nullptr;
    int32_t slotSize = 0;
    int32_t slotFilePos = 0;  // in the file, of the slot's first byte
    int32_t valid = 0;        // bytes in the slot
    int32_t cursor = 0;       // place in the slot
    int32_t length = 0;       // of the file, when reading
    OSErr error = noErr;      // the first that matters; an end of file never replaces another
};

// The buffer for all files. A positive reserve is memory to leave free; a negative one is the size to take.
bool InitIO(int32_t reserve);
void TermIO();

void InitWrite(BufferedFile* file, int slotIndex, int slotCount);
void PutBytes(BufferedFile* file, const void* bytes, int32_t count);  // nothing more after an error
void SeekWrite(BufferedFile* file, int32_t position);
void FlushWrite(BufferedFile* file);
int32_t TellWrite(const BufferedFile* file);

enum class ReadResult : int16_t {
    Done = 0,
    EndInside = 1,  // some bytes were there
    AtEnd = 2,
    TooLong = -1,  // a line that does not fit
};

void InitRead(BufferedFile* file, int slotIndex, int slotCount, int32_t position);
ReadResult ReadBytes(BufferedFile* file, void* bytes, int32_t count);
// A line with its end, which becomes CR whatever it was, and a zero byte; `maximum` counts that, too.
ReadResult ReadLine(BufferedFile* file, char* line, int32_t* length, int32_t maximum);
bool SkipBytes(BufferedFile* file, int32_t count);  // true: at the end of the file
void SeekRead(BufferedFile* file, int32_t position);
int32_t TellRead(const BufferedFile* file);
