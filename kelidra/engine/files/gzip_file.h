// Packing a file with gzip.
#pragma once

#include <string>

namespace kelidra {

// The target may be the source. After a failure an existing target is as it was.
bool CompressFileGzip(const std::string& source, const std::string& target);

}  // namespace kelidra
