// What a PDF file says of its pages.
#pragma once

#include <zlib.h>

#include <string>

namespace host {

// The file with its packed objects, if it has such: whether it has depends on the library that wrote it.
inline std::string ReadablePdf(const std::string& file) {
    const std::string type = "/Type /ObjStm", begin = "stream\n";
    std::string text = file;
    for (size_t at = file.find(type); at != file.npos; at = file.find(type, at)) {
        at = file.find(begin, at) + begin.size();
        z_stream packed = {};
        packed.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(file.data() + at));
        packed.avail_in = uInt(file.size() - at);
        inflateInit(&packed);
        for (int result = Z_OK; result == Z_OK;) {
            char part[4096];
            packed.next_out = reinterpret_cast<Bytef*>(part), packed.avail_out = sizeof part;
            result = inflate(&packed, Z_NO_FLUSH);
            text.append(part, sizeof part - packed.avail_out);
        }
        inflateEnd(&packed);
    }
    return text;
}

}  // namespace host
