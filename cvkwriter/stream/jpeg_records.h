// Textures travel as JPEG pictures; and the two kinds of image file that textures are read from.
#pragma once

#include <cstdio>
#include <memory>

#include "cvkwriter/stream/records.h"
#include "cvkwriter/stream/snap.h"

namespace kvo {

class RFOImagePlug : public RFOPlug {
  public:
    using RFOPlug::RFOPlug;
    void SetImage(std::shared_ptr<const Snap> image) { image_ = std::move(image); }
    void SetQuality(int quality) { quality_ = quality; }

  protected:
    std::shared_ptr<const Snap> image_;
    int quality_ = 85;
};

class RFOJpegPlug final : public RFOImagePlug {
  public:
    RFOJpegPlug() : RFOImagePlug("jpeg") {}
    void WriteBody(BitStream& stream) override;
};

// Progressive. False, and nothing written, for images of other than 1 or 3 components.
bool CompressJpeg(BitStream& destination, const Snap& source, int quality);

// Null for a picture of other than 1 or 3 components; a damaged one throws.
std::unique_ptr<Snap> ReadJpegFile(FILE* file);
// By Windows path. Null also when the file cannot be opened or, a bitmap, read.
std::unique_ptr<Snap> OpenJpegFile(const char* path);
std::unique_ptr<Snap> ReadBmpFile(const char* path);  // uncompressed, 16, 24 or 32 bits for each pixel

}  // namespace kvo
