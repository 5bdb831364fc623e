#include "platform/movies.h"

#include <fcntl.h>
#include <unistd.h>

#include "platform/jpeg.h"
#include "platform/sound.h"
#include "platform/streams.h"

namespace host {

namespace {

// ---- Records of the file -------------------------------------------------------------------------------------------

struct ChunkHeader {
    uint32_t type, size;
};

struct MainHeader {  // "avih"
    uint32_t microsecondsPerFrame = 0, maxBytesPerSecond = 0, padding = 0, flags = 0x10 /* has an index */;
    uint32_t frames = 0, initialFrames = 0, streams = 1, bufferSize = 0;
    uint32_t width = 0, height = 0, reserved[4] = {};
};
static_assert(sizeof(MainHeader) == 56);

struct StreamHeader {  // "strh"
    uint32_t type = 0, handler = 0, flags = 0;
    uint16_t priority = 0, language = 0;
    uint32_t initialFrames = 0, scale = 0, rate = 0, start = 0, length = 0;
    uint32_t bufferSize = 0, quality = 0xFFFFFFFF, sampleSize = 0;
    int16_t frame[4] = {};
};
static_assert(sizeof(StreamHeader) == 56);

struct WaveFormatRecord {
    uint16_t kind = 1, channels = 0;
    uint32_t samplesPerSecond = 0, bytesPerSecond = 0;
    uint16_t blockSize = 0, bits = 0;
};
static_assert(sizeof(WaveFormatRecord) == 16);

struct IndexEntry {
    uint32_t type, flags, offset, size;
};

constexpr uint32_t kRiff = FourCC("RIFF"), kList = FourCC("LIST"), kHeaders = FourCC("hdrl"), kMovie = FourCC("movi"),
                   kRaw = FourCC("DIB "), kJpeg = FourCC("MJPG");
constexpr uint32_t kKeyFrame = 0x10;
constexpr int64_t kLargestFile = 0x7FFFFFFF;
constexpr int kLargestSide = 32767;

bool IsRaw(uint32_t codec) {
    return codec == BI_RGB || codec == kRaw;
}
bool IsJpeg(uint32_t codec) {
    return codec == kJpeg || codec == FourCC("mjpg") || codec == FourCC("JPEG") || codec == FourCC("jpeg");
}

size_t RowBytes(int width, int depth) {
    return (size_t(width) * depth + 31) / 32 * 4;
}

size_t ColourBytes(const BITMAPINFOHEADER& header) {
    if (header.biBitCount > 8) return 0;
    const DWORD all = 1u << header.biBitCount;
    return (header.biClrUsed ? std::min(header.biClrUsed, all) : all) * sizeof(RGBQUAD);
}

}  // namespace

// ---- Reading -------------------------------------------------------------------------------------------------------

// Walks through the chunks of the file. What it says of sizes is cut to what is there.
class AviParser {
  public:
    explicit AviParser(MovieReader& movie) : movie(movie), file(movie.file.get()) {
        fseeko(file, 0, SEEK_END);
        end = ftello(file);
    }

    // What is wrong with the file.
    DWORD Parse() {
        bool isMovie = false;
        ForEachChunk(0, end, [&](const ChunkHeader& header, int64_t start, int64_t stop) {
            uint32_t form = 0;
            if (header.type != kRiff || !Read(start, &form, 4)) return;
            isMovie = isMovie || form == FourCC("AVI ");
            ReadList(kRiff, start + 4, stop);
        });
        if (!isMovie) return ERROR_BAD_FORMAT;
        if (videoStream < 0 && hasUnknownVideo) return ERROR_UNSUPPORTED_TYPE;
        return movie.chunks.empty() ? ERROR_FILE_CORRUPT : ERROR_SUCCESS;
    }

  private:
    bool Read(int64_t offset, void* data, size_t size) {
        return fseeko(file, offset, SEEK_SET) == 0 && fread(data, 1, size, file) == size;
    }

    template <typename Function>
    void ForEachChunk(int64_t at, int64_t stop, Function function) {
        ChunkHeader header;
        while (at + 8 <= stop && Read(at, &header, sizeof header)) {
            const int64_t start = at + 8, size = std::min<int64_t>(header.size, stop - start);
            function(header, start, start + size);
            at = start + size + size % 2;
        }
    }

    static bool MayHold(uint32_t list, uint32_t inner) {
        if (inner == FourCC("strl")) return list == kHeaders;
        if (inner == FourCC("rec ")) return list == kMovie;
        return list == kRiff && (inner == kHeaders || inner == kMovie);
    }

    void ReadList(uint32_t list, int64_t at, int64_t stop) {
        ForEachChunk(at, stop, [=, this](const ChunkHeader& header, int64_t start, int64_t stop) {
            uint32_t kind = 0;
            if (header.type == kList) {
                if (!Read(start, &kind, 4) || !MayHold(list, kind)) return;
                if (kind == FourCC("strl")) {
                    ++stream;
                    current = {};
                }
                ReadList(kind, start + 4, stop);
            } else if (header.type == FourCC("strh")) {
                Read(start, &current, std::min<size_t>(sizeof current, stop - start));
            } else if (header.type == FourCC("strf")) {
                ReadFormat(start, stop);
            } else if (IsFrame(header.type)) {
                movie.chunks.push_back({start, static_cast<uint32_t>(stop - start)});
            }
        });
    }

    // The first stream with pictures counts.
    void ReadFormat(int64_t start, int64_t stop) {
        const size_t size = std::min<int64_t>(stop - start, sizeof(BITMAPINFOHEADER) + 256 * sizeof(RGBQUAD));
        if (videoStream >= 0 || current.type != FourCC("vids") || size < sizeof(BITMAPINFOHEADER)) return;
        movie.format.resize(size);
        if (!Read(start, movie.format.data(), size)) return;

        BITMAPINFOHEADER header;
        memcpy(&header, movie.format.data(), sizeof header);
        const bool isSane = header.biWidth > 0 && header.biWidth <= kLargestSide && header.biHeight != 0 &&
                            std::abs(int64_t{header.biHeight}) <= kLargestSide;
        const bool isKnown = IsRaw(header.biCompression) || IsJpeg(header.biCompression);
        hasUnknownVideo = hasUnknownVideo || !isKnown;
        if (!isSane || !isKnown) return;
        videoStream = stream;
        movie.info.width = header.biWidth;
        movie.info.height = std::abs(header.biHeight);
        movie.info.rate = current.rate;
        movie.info.scale = current.scale;
        movie.info.codec = header.biCompression;
    }

    // "00dc" and "00db": two digits for the stream.
    bool IsFrame(uint32_t type) const {
        const int first = int(type & 255) - '0', second = int(type >> 8 & 255) - '0';
        const uint32_t kind = type >> 16;
        return videoStream >= 0 && first * 10 + second == videoStream &&
               (kind == ('d' | 'c' << 8) || kind == ('d' | 'b' << 8));
    }

    MovieReader& movie;
    FILE* file;
    int64_t end = 0;
    int stream = -1, videoStream = -1;
    bool hasUnknownVideo = false;
    StreamHeader current;
};

std::unique_ptr<MovieReader> MovieReader::Open(const char* path) {
    auto movie = std::make_unique<MovieReader>();
    movie->file.reset(OpenStream(path, "rb"));
    if (!movie->file) return nullptr;
    if (const DWORD error = AviParser(*movie).Parse()) {
        SetLastError(error);
        return nullptr;
    }
    movie->info.frames = static_cast<int>(movie->chunks.size());
    return movie;
}

bool MovieReader::ReadFrameBytes(int number, std::vector<uint8_t>* bytes) {
    if (number < 0 || number >= info.frames) return false;
    // An empty one shows the one before again.
    while (number > 0 && chunks[number].size == 0) --number;
    const Chunk& chunk = chunks[number];
    bytes->resize(chunk.size);
    return chunk.size > 0 && fseeko(file.get(), chunk.offset, SEEK_SET) == 0 &&
           fread(bytes->data(), 1, chunk.size, file.get()) == chunk.size;
}

const void* PixelsOfDIB(const BITMAPINFO* dib) {
    return reinterpret_cast<const uint8_t*>(dib) + dib->bmiHeader.biSize + ColourBytes(dib->bmiHeader);
}

const BITMAPINFO* MovieReader::Frame(int number) {
    std::vector<uint8_t> bytes;
    if (!ReadFrameBytes(number, &bytes)) return nullptr;

    BITMAPINFOHEADER header;
    memcpy(&header, format.data(), sizeof header);
    header.biSize = sizeof header;
    header.biCompression = BI_RGB;
    const bool isRaw = IsRaw(info.codec);
    if (!isRaw) {
        header.biHeight = info.height;
        header.biBitCount = 32;
        header.biClrUsed = 0;
    }
    const size_t colours = ColourBytes(header), pixels = RowBytes(info.width, header.biBitCount) * info.height;
    header.biSizeImage = static_cast<DWORD>(pixels);
    const auto makePicture = [&] {
        picture.assign(sizeof header + colours + pixels, 0);
        memcpy(picture.data(), &header, sizeof header);
        return picture.data() + sizeof header + colours;
    };

    // What a damaged file says of its size must not cost memory.
    if (isRaw) {
        if (bytes.size() < pixels) return nullptr;
        memcpy(makePicture(), bytes.data(), pixels);
        memcpy(picture.data() + sizeof header, format.data() + sizeof header,
               std::min(colours, format.size() - sizeof header));
    } else {
        bool fits = false;
        const auto place = [&](const JpegInfo& jpeg) -> JpegRows {
            fits = jpeg.width == info.width && jpeg.height == info.height;
            if (!fits) return {};
            auto* bottom = reinterpret_cast<uint32_t*>(makePicture());
            return {bottom + ptrdiff_t{info.width} * (info.height - 1), -info.width};
        };
        if (!DecodeJpeg(bytes, place) || !fits) return nullptr;
    }
    return reinterpret_cast<const BITMAPINFO*>(picture.data());
}

// ---- Writing -------------------------------------------------------------------------------------------------------

// One stream of pictures, and perhaps one of sound. Counts and sizes are written when the file is closed.
class AviWriter {
  public:
    static std::unique_ptr<AviWriter> Create(const char* path, const StreamHeader& video, std::vector<uint8_t> format,
                                             const std::string& name, int width, int height,
                                             const WaveFormatRecord* sound) {
        auto writer = std::make_unique<AviWriter>();
        writer->file.reset(OpenStream(path, "wb"));
        if (!writer->file) return nullptr;
        setvbuf(writer->file.get(), nullptr, _IONBF, 0);  // what counts as written is written
        writer->video = video;
        writer->videoFormat = std::move(format);
        writer->videoName = name;
        writer->main.width = width;
        writer->main.height = height;
        if (sound) {
            writer->hasSound = true;
            writer->soundFormat = *sound;
            writer->sound = {.type = FourCC("auds"), .scale = sound->blockSize, .rate = sound->bytesPerSecond};
            writer->sound.sampleSize = sound->blockSize;
        }
        return writer->WriteHeaders() ? std::move(writer) : nullptr;
    }

    // False when the disk has no room for so much.
    bool Reserve(int64_t size) {
        const bool hasRoom = fallocate(fileno(file.get()), 0, 0, size) == 0 || errno == EOPNOTSUPP || errno == ENOSYS;
        if (!hasRoom) SetLastError(ErrorFromErrno(errno));
        return hasRoom;
    }

    bool WritePicture(const void* data, size_t size) {
        if (!WriteIndexed(IsRaw(video.handler) ? FourCC("00db") : FourCC("00dc"), data, size)) return false;
        ++video.length;
        video.bufferSize = std::max<uint32_t>(video.bufferSize, size);
        return true;
    }
    bool WriteSound(const void* data, size_t size) {
        if (!WriteIndexed(FourCC("01wb"), data, size)) return false;
        sound.length += static_cast<uint32_t>(size / soundFormat.blockSize);
        sound.bufferSize = std::max<uint32_t>(sound.bufferSize, size);
        return true;
    }

    uint32_t Pictures() const { return video.length; }
    void DropLastPicture() {
        CutAt(movieStart + index.back().offset);
        index.pop_back();
        --video.length;
    }

    bool WriteIndex() {
        const int64_t movieEnd = ftello(file.get());
        if (!WriteChunk(FourCC("idx1"), index.data(), index.size() * sizeof(IndexEntry))) return CutAt(movieEnd), false;
        movieSize = static_cast<uint32_t>(movieEnd - movieStart);
        return true;
    }

    bool Close() {
        const int64_t end = ftello(file.get());
        CutAt(end);  // behind it may be room that was not needed
        rewind(file.get());
        ok = ok && WriteHeaders(static_cast<uint32_t>(end - 8), movieSize);
        const bool isClosed = fclose(file.release()) == 0;
        if (ok && !isClosed) SetLastError(ErrorFromErrno(errno));
        return ok && isClosed;
    }

  private:
    bool Write(const void* data, size_t size) {
        if (!ok || fwrite(data, 1, size, file.get()) == size) return ok;
        SetLastError(ErrorFromErrno(errno));
        return ok = false;
    }
    bool WriteChunk(uint32_t type, const void* data, size_t size) {
        const ChunkHeader header = {type, static_cast<uint32_t>(size)};
        const char padding = 0;
        return Write(&header, sizeof header) && Write(data, size) && Write(&padding, size % 2);
    }
    bool WriteList(uint32_t type, size_t size) {
        const uint32_t header[] = {kList, static_cast<uint32_t>(size + 4), type};
        return Write(header, sizeof header);
    }

    bool WriteIndexed(uint32_t type, const void* data, size_t size) {
        const int64_t offset = ftello(file.get());
        const int64_t indexSize = int64_t(index.size() + 2) * sizeof(IndexEntry);
        if (offset + int64_t(size) + indexSize > kLargestFile) return SetLastError(ERROR_FILE_TOO_LARGE), false;
        if (!WriteChunk(type, data, size)) return CutAt(offset), false;
        index.push_back({type, kKeyFrame, static_cast<uint32_t>(offset - movieStart), static_cast<uint32_t>(size)});
        return true;
    }

    // What was written behind it is gone, a failure with it; the last error stays.
    void CutAt(int64_t offset) {
        clearerr(file.get());
        ok = fseeko(file.get(), offset, SEEK_SET) == 0 && ftruncate(fileno(file.get()), offset) == 0;
    }

    bool WriteHeaders(uint32_t fileSize = 0, uint32_t movieSize = 0) {
        main.streams = hasSound ? 2 : 1;
        main.frames = video.length;
        main.bufferSize = std::max(video.bufferSize, sound.bufferSize);
        main.microsecondsPerFrame =
            video.rate ? uint32_t(std::min(1000000.0 * video.scale / video.rate, 4294967295.0)) : 0;
        const auto chunkSize = [](size_t size) { return 8 + size + size % 2; };
        const size_t videoList =
            chunkSize(sizeof video) + chunkSize(videoFormat.size()) + chunkSize(videoName.size() + 1);
        const size_t soundList = 8 + sizeof sound + 8 + sizeof soundFormat;
        const uint32_t riff[] = {kRiff, fileSize, FourCC("AVI ")};
        Write(riff, sizeof riff);
        WriteList(FourCC("hdrl"), 8 + sizeof main + 12 + videoList + (hasSound ? 12 + soundList : 0));
        WriteChunk(FourCC("avih"), &main, sizeof main);
        WriteList(FourCC("strl"), videoList);
        WriteChunk(FourCC("strh"), &video, sizeof video);
        WriteChunk(FourCC("strf"), videoFormat.data(), videoFormat.size());
        WriteChunk(FourCC("strn"), videoName.c_str(), videoName.size() + 1);
        if (hasSound) {
            WriteList(FourCC("strl"), soundList);
            WriteChunk(FourCC("strh"), &sound, sizeof sound);
            WriteChunk(FourCC("strf"), &soundFormat, sizeof soundFormat);
        }
        movieStart = ftello(file.get()) + 8;
        const uint32_t movie[] = {kList, movieSize, kMovie};
        return Write(movie, sizeof movie);
    }

    StreamFile file{nullptr, fclose};
    MainHeader main;
    StreamHeader video, sound;
    std::vector<uint8_t> videoFormat;
    std::string videoName;
    WaveFormatRecord soundFormat;
    bool hasSound = false, ok = true;
    int64_t movieStart = 0;  // of the word "movi", from which the index counts
    uint32_t movieSize = 0;
    std::vector<IndexEntry> index;
};

std::unique_ptr<MovieWriter> MovieWriter::Create(const char* path, const MovieFormat& format) {
    const bool isSane = format.width > 0 && format.width <= kLargestSide && format.height > 0 &&
                        format.height <= kLargestSide && (IsRaw(format.codec) || IsJpeg(format.codec));
    if (!isSane) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    const bool isRaw = IsRaw(format.codec);
    BITMAPINFOHEADER header;
    header.biWidth = format.width;
    header.biHeight = format.height;
    header.biBitCount = isRaw ? 32 : 24;
    header.biCompression = isRaw ? DWORD{BI_RGB} : format.codec;
    header.biSizeImage = static_cast<DWORD>(RowBytes(format.width, header.biBitCount) * format.height);
    const auto* bytes = reinterpret_cast<const uint8_t*>(&header);
    const StreamHeader stream = {.type = FourCC("vids"),
                                 .handler = isRaw ? kRaw : format.codec,
                                 .scale = std::max<DWORD>(format.scale, 1),
                                 .rate = format.rate,
                                 .frame = {0, 0, int16_t(format.width), int16_t(format.height)}};

    std::unique_ptr<MovieWriter> movie(new MovieWriter);
    movie->format = format;
    movie->file = AviWriter::Create(path, stream, {bytes, bytes + sizeof header}, format.name, format.width,
                                    format.height, nullptr);
    if (!movie->file || (isRaw && !movie->HasRoomForAll())) return nullptr;
    return movie;
}

bool MovieWriter::HasRoomForAll() {
    constexpr int64_t kHeaders = 1024, kBesideFrame = sizeof(ChunkHeader) + sizeof(IndexEntry);
    const int64_t size = kHeaders + format.frames * (int64_t{format.width} * format.height * 4 + kBesideFrame);
    if (size + format.soundBytes > kLargestFile) return SetLastError(ERROR_FILE_TOO_LARGE), false;
    return file->Reserve(size);
}

MovieWriter::~MovieWriter() = default;

bool MovieWriter::WriteFrame(const void* pixels) {
    if (!file) return false;
    if (IsRaw(format.codec)) return file->WritePicture(pixels, size_t(format.width) * format.height * 4);
    const uint32_t* top = static_cast<const uint32_t*>(pixels) + ptrdiff_t{format.width} * (format.height - 1);
    const double room = double(format.bytesPerSecond) * format.scale / std::max<DWORD>(format.rate, 1);
    std::vector<uint8_t> jpeg;
    for (int quality = format.quality;; quality = quality * 3 / 4) {
        jpeg = EncodeJpeg({format.width, format.height}, top, -format.width, quality, JpegColours::Halved);
        if (room <= 0 || double(jpeg.size()) <= room || quality <= 1) break;
    }
    return !jpeg.empty() && file->WritePicture(jpeg.data(), jpeg.size());
}

int MovieWriter::Close() {
    const auto closing = std::exchange(file, nullptr);
    if (!closing) return 0;
    while (closing->Pictures() > 0 && !closing->WriteIndex()) closing->DropLastPicture();
    const int frames = int(closing->Pictures());
    return frames > 0 && closing->Close() ? frames : 0;
}

// ---- Sound ---------------------------------------------------------------------------------------------------------

namespace {

struct WaveData {
    WaveFormatRecord format;
    std::vector<uint8_t> samples;
};

// Samples of more than 16 bits leave their finer ones behind: not every player of movies knows them.
bool ReadWave(const char* path, WaveData* wave) {
    const std::unique_ptr<WavePlayer, void (*)(WavePlayer*)> player(OpenWavePlayer(path), CloseWavePlayer);
    if (!player) return false;
    const WaveFormat format = GetWaveFormat(player.get());
    const std::span<const uint8_t> samples = SamplesOfWave(player.get());
    const int bits = std::min(format.bits, 16);
    wave->format.channels = uint16_t(format.channels);
    wave->format.bits = uint16_t(bits);
    wave->format.blockSize = uint16_t(format.channels * bits / 8);
    wave->format.samplesPerSecond = uint32_t(format.samplesPerSecond);
    wave->format.bytesPerSecond = wave->format.samplesPerSecond * wave->format.blockSize;
    const size_t stored = size_t(format.bits) / 8, kept = size_t(bits) / 8;
    wave->samples.reserve(samples.size() / stored * kept);
    for (size_t at = 0; at < samples.size(); at += stored)
        wave->samples.insert(wave->samples.end(), &samples[at + stored - kept], &samples[at] + stored);
    return true;
}

}  // namespace

// The sound of each frame stands behind its picture, so that both come together when the movie plays.
bool AddSoundToMovie(const char* moviePath, const char* wavePath, int64_t silence, int64_t firstSample,
                     int64_t sampleCount, const char* outPath, const char* streamName) {
    const std::unique_ptr<MovieReader> movie = MovieReader::Open(moviePath);
    WaveData wave;
    if (!movie || !ReadWave(wavePath, &wave)) return false;

    const int64_t block = wave.format.blockSize, all = int64_t(wave.samples.size()) / block;
    firstSample = std::clamp<int64_t>(firstSample, 0, all);
    const int64_t count = sampleCount < 0 ? all - firstSample : std::min(sampleCount, all - firstSample);
    std::vector<uint8_t> sound(std::max<int64_t>(silence, 0) * block, wave.format.bits == 8 ? 0x80 : 0);
    const auto start = wave.samples.begin() + firstSample * block;
    sound.insert(sound.end(), start, start + count * block);

    const MovieInfo& info = movie->Info();
    const StreamHeader stream = {.type = FourCC("vids"),
                                 .handler = IsRaw(info.codec) ? kRaw : info.codec,
                                 .scale = info.scale,
                                 .rate = info.rate,
                                 .frame = {0, 0, int16_t(info.width), int16_t(info.height)}};
    const auto out =
        AviWriter::Create(outPath, stream, movie->format, streamName, info.width, info.height, &wave.format);
    if (!out) return false;

    const double samplesPerFrame = info.rate ? double(wave.format.samplesPerSecond) * info.scale / info.rate : 0;
    size_t written = 0;
    std::vector<uint8_t> picture;
    for (int frame = 0; frame < info.frames; ++frame) {
        if (!movie->ReadFrameBytes(frame, &picture) || !out->WritePicture(picture.data(), picture.size())) return false;
        const bool isLast = frame == info.frames - 1;
        const size_t until =
            isLast ? sound.size() : std::min<size_t>(int64_t((frame + 1) * samplesPerFrame) * block, sound.size());
        if (until > written && !out->WriteSound(&sound[written], until - written)) return false;
        written = until;
    }
    return out->WriteIndex() && out->Close();
}

}  // namespace host
