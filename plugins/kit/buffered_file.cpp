#include "plugins/kit/buffered_file.h"

#include <algorithm>

#include "macshim/files/open_files.h"
#include "macshim/memory/memory_limits.h"
#include "macshim/memory/memory_manager.h"
#include "plugins/kit/text_bytes.h"

namespace {

constexpr int32_t kLargestBuffer = 65536, kPage = 1024, kSector = 512;

struct {
    Handle temporary = nullptr;
    Ptr start = nullptr;
    int32_t size = 0;
} buffer;

void KeepError(BufferedFile* file, OSErr error) {
    if (error && (error != eofErr || !file->error)) file->error = error;
}

bool HasFailed(const BufferedFile* file) {
    return file->error && file->error != eofErr;
}

void TakeSlot(BufferedFile* file, int slotIndex, int slotCount, int32_t position) {
    file->slotSize = buffer.size / std::max(slotCount, 1) / kPage * kPage;
    file->slotStart = reinterpret_cast<uint8_t*>(buffer.start) + slotIndex * file->slotSize;
    file->slotFilePos = position;
    file->valid = file->cursor = 0;
    file->error = noErr;
    file->block.ioPosMode = fsFromStart;
}

// Reads the slot that holds the position. False when nothing is there.
bool Fill(BufferedFile* file, int32_t position, int32_t from) {
    file->slotFilePos = from / kPage * kPage;
    file->block.ioBuffer = file->slotStart;
    file->block.ioReqCount = file->slotSize;
    file->block.ioPosOffset = file->slotFilePos;
    const OSErr error = PBRead(&file->block);
    file->valid = file->block.ioActCount;
    file->cursor = position - file->slotFilePos;
    if (error != eofErr || file->cursor >= file->valid) KeepError(file, error);
    return file->cursor < file->valid;
}

// Something is in the slot to be read.
bool HasBytes(BufferedFile* file) {
    if (file->cursor >= 0 && file->cursor < file->valid) return true;
    const int32_t position = TellRead(file);
    return position < file->length && file->slotSize > 0 && Fill(file, position, position);
}

}  // namespace

bool InitIO(int32_t reserve) {
    if (buffer.start) return true;
    OSErr error = noErr;
    if (reserve >= 0 && (buffer.temporary = TempNewHandle(kLargestBuffer, &error))) {
        buffer.start = *buffer.temporary;
        buffer.size = kLargestBuffer;
        return true;
    }
    int64_t size = -int64_t(reserve);
    if (reserve >= 0) {
        Size growth = 0;
        MaxMem(&growth);
        size = std::min<int64_t>(int64_t(FreeMem()) - reserve + growth - 4096, kLargestBuffer);
    }
    size = std::max<int64_t>(size / kSector * kSector, kPage);
    while (size > 0 && !(buffer.start = NewPtr(Size(size)))) size -= kPage;
    buffer.size = int32_t(std::max<int64_t>(size, 0));
    return buffer.start;
}

void TermIO() {
    OSErr error = noErr;
    if (buffer.temporary)
        TempDisposeHandle(buffer.temporary, &error);
    else if (buffer.start)
        DisposePtr(buffer.start);
    buffer = {};
}

// ---- Writing ----

void InitWrite(BufferedFile* file, int slotIndex, int slotCount) {
    TakeSlot(file, slotIndex, slotCount, 0);
}

void PutBytes(BufferedFile* file, const void* bytes, int32_t count) {
    const auto* source = static_cast<const uint8_t*>(bytes);
    while (count > 0 && file->slotSize > 0 && !HasFailed(file)) {
        const int32_t part = std::min(count, file->slotSize - file->cursor);
        BlockCopy(file->slotStart + file->cursor, source, part);
        source += part;
        count -= part;
        file->cursor += part;
        file->valid = std::max(file->valid, file->cursor);
        if (file->cursor < file->slotSize) break;
        FlushWrite(file);
        file->slotFilePos += file->cursor;
        file->valid = file->cursor = 0;
    }
}

void SeekWrite(BufferedFile* file, int32_t position) {
    const int32_t place = position - file->slotFilePos;
    if (place < 0 || place > file->valid) {
        FlushWrite(file);
        file->slotFilePos = position;
        file->valid = 0;
    }
    file->cursor = position - file->slotFilePos;
}

void FlushWrite(BufferedFile* file) {
    if (!file->valid) return;
    file->block.ioBuffer = file->slotStart;
    file->block.ioReqCount = file->valid;
    file->block.ioPosOffset = file->slotFilePos;
    KeepError(file, PBWrite(&file->block));
}

int32_t TellWrite(const BufferedFile* file) {
    return file->slotFilePos + file->cursor;
}

// ---- Reading ----

void InitRead(BufferedFile* file, int slotIndex, int slotCount, int32_t position) {
    TakeSlot(file, slotIndex, slotCount, position);
    file->length = PBGetEOF(&file->block) ? 0 : int32_t(file->block.ioMisc);
}

ReadResult ReadBytes(BufferedFile* file, void* bytes, int32_t count) {
    auto* destination = static_cast<uint8_t*>(bytes);
    if (TellRead(file) >= file->length) return ReadResult::AtEnd;
    for (bool isPartial = false; count > 0; isPartial = true) {
        if (!HasBytes(file)) return isPartial ? ReadResult::EndInside : ReadResult::AtEnd;
        const int32_t part = std::min(count, file->valid - file->cursor);
        BlockCopy(destination, file->slotStart + file->cursor, part);
        destination += part;
        count -= part;
        file->cursor += part;
    }
    return ReadResult::Done;
}

ReadResult ReadLine(BufferedFile* file, char* line, int32_t* length, int32_t maximum) {
    int32_t count = 0;
    const auto end = [&](ReadResult result) {
        line[count] = 0;
        *length = count;
        return result;
    };
    if (!HasBytes(file)) return end(ReadResult::AtEnd);
    while (count < maximum - 1) {
        if (!HasBytes(file)) return end(ReadResult::EndInside);
        const char c = char(file->slotStart[file->cursor++]);
        if (c != '\r' && c != '\n') {
            line[count++] = c;
            continue;
        }
        line[count++] = '\r';
        const char partner = c == '\r' ? '\n' : '\r';
        if (HasBytes(file) && char(file->slotStart[file->cursor]) == partner) ++file->cursor;
        return end(ReadResult::Done);
    }
    return end(ReadResult::TooLong);
}

bool SkipBytes(BufferedFile* file, int32_t count) {
    SeekRead(file, int32_t(std::clamp<int64_t>(int64_t(TellRead(file)) + count, 0, file->length)));
    return TellRead(file) >= file->length;
}

void SeekRead(BufferedFile* file, int32_t position) {
    position = std::max(position, 0);
    file->error = noErr;
    const int32_t place = position - file->slotFilePos;
    if (place >= 0 && place < file->valid) {
        file->cursor = place;
    } else if (place < 0 && position < file->length && file->slotSize > 0) {
        // Who goes back often goes back a little more next time.
        Fill(file, position, std::max(position - file->slotSize / 4 * 3, 0));
    } else {
        file->slotFilePos = position;
        file->valid = file->cursor = 0;
    }
}

int32_t TellRead(const BufferedFile* file) {
    return file->slotFilePos + file->cursor;
}
