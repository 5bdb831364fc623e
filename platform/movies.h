// AVI movies: reading single frames, writing frame by frame, adding sound. Frames are uncompressed, or JPEG pictures
// one by one ("MJPG").
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "platform/gdi.h"

namespace host {

constexpr uint32_t FourCC(const char (&text)[5]) {
    return uint8_t(text[0]) | uint8_t(text[1]) << 8 | uint8_t(text[2]) << 16 | uint32_t(uint8_t(text[3])) << 24;
}

using StreamFile = std::unique_ptr<FILE, int (*)(FILE*)>;

struct MovieInfo {
    int width = 0, height = 0;
    int frames = 0;
    DWORD rate = 0, scale = 0;  // rate / scale frames a second; scale may be 0
    uint32_t codec = 0;         // as the stream names it; 0 and "DIB " are uncompressed
};

class MovieReader {
  public:
    // Null, with the last error set, for what is no movie that can be read.
    static std::unique_ptr<MovieReader> Open(const char* path);

    const MovieInfo& Info() const { return info; }

    // A packed DIB, good until the next call; null outside the movie and for a damaged frame.
    const BITMAPINFO* Frame(int number);

  private:
    friend class AviParser;
    friend bool AddSoundToMovie(const char*, const char*, int64_t, int64_t, int64_t, const char*, const char*);

    struct Chunk {
        int64_t offset = 0;
        uint32_t size = 0;
    };

    bool ReadFrameBytes(int number, std::vector<uint8_t>* bytes);

    StreamFile file{nullptr, fclose};
    MovieInfo info;
    std::vector<uint8_t> format;  // header and colour table of the stream
    std::vector<Chunk> chunks;    // of the frames
    std::vector<uint8_t> picture;
};

// Where the pixels of a packed DIB begin.
const void* PixelsOfDIB(const BITMAPINFO* dib);

struct MovieFormat {
    int width = 0, height = 0;
    DWORD rate = 30, scale = 1;
    uint32_t codec = FourCC("MJPG");  // or "DIB "
    int quality = 90;                 // of the JPEG pictures, up to 100
    int64_t bytesPerSecond = 0;       // JPEG pictures get worse where they would need more; 0: any
    std::string name;                 // of the stream
    // What is to come, as far as it is known. Of uncompressed frames it tells at once whether the movie can be written.
    int frames = 0;
    int64_t soundBytes = 0;
};

class MovieWriter {
  public:
    static std::unique_ptr<MovieWriter> Create(const char* path, const MovieFormat& format);
    ~MovieWriter();  // without Close the file is no movie

    // 32-bit pixels, the bottom row first. False when the disk is full and when the file would pass 2 GB; the frames
    // before it are a movie all the same.
    bool WriteFrame(const void* pixels);
    // How many frames the movie has. The last ones are missing where the disk has no room for the index; 0 = no movie.
    int Close();

  private:
    MovieWriter() = default;
    bool HasRoomForAll();

    std::unique_ptr<class AviWriter> file;
    MovieFormat format;
};

// A copy of the movie with the sound of a WAV file: first so many samples of silence, then samples of the file from the
// given one on; -1 = to its end.
bool AddSoundToMovie(const char* moviePath, const char* wavePath, int64_t silence, int64_t firstSample,
                     int64_t sampleCount, const char* outPath, const char* streamName = "");

}  // namespace host
