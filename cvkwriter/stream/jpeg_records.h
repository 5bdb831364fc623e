// Textures travel as JPEG pictures; and the two kinds of image file that textures are read from.
#pragma once

#include <memory>

#include "cvkwriter/stream/records.h"
#include "cvkwriter/stream/snap.h"

namespace kvo {

class RFOJpegPlug final : public RFOPlug {
  public:
    RFOJpegPlug() : RFOPlug("jpeg") {}
    void SetImage(std::shared_ptr<const Snap> image) { image_ = std::move(image); }
    void SetQuality(int quality) { quality_ = quality; }
    void WriteBody(BitStream& stream) override;  // nothing for images of other than 1 or 3 components

  private:
    std::shared_ptr<const Snap> image_;
    int quality_ = 85;
};

// By Windows path. Null when the file cannot be opened or, a bitmap, read; a damaged JPEG file throws.
std::unique_ptr<Snap> OpenJpegFile(const char* path);
std::unique_ptr<Snap> ReadBmpFile(const char* path);  // uncompressed, 16, 24 or 32 bits for each pixel

}  // namespace kvo
