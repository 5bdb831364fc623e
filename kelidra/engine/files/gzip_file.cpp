#include "kelidra/engine/files/gzip_file.h"

#include <zlib.h>

#include "platform/files.h"

namespace kelidra {

// Packed in memory: gzwrite would write straight into the target, and a failure would leave half a file.
bool CompressFileGzip(const std::string& source, const std::string& target) {
    constexpr int kWithGzipHeader = 16, kMemoryLevel = 8;
    auto plain = host::ReadWholeFile(source);
    z_stream stream = {};
    if (!plain || deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, MAX_WBITS + kWithGzipHeader, kMemoryLevel,
                               Z_DEFAULT_STRATEGY) != Z_OK) {
        return false;
    }
    std::string packed(deflateBound(&stream, plain->size()), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(plain->data());
    stream.avail_in = plain->size();
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = packed.size();
    const bool whole = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return whole && host::ReplaceWholeFile(target, packed);
}

}  // namespace kelidra
