// Something that is painted on the avatar (skin, make-up, a vest): a picture for some of its textures, with a tint, an
// opacity and a pattern.
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/images/planar_image.h"
#include "kelidra/engine/mesh/textures.h"

namespace kelidra {

class CDPFile;

class CPatchLayer {
  public:
    static constexpr std::string_view kNoMask = "<NONE>";

    explicit CPatchLayer(int textureCount) : picturePaths(textureCount) {}  // TextureEngine::Count

    bool Read(CDPFile& file);  // the section "QXJ"; false when it names no picture
    bool HasPicture(int texture) const;

    // The pattern that multiplies the pictures. kNoMask, and a file that cannot be read, leave none.
    void SetMask(const std::string& path);
    const std::string& MaskPath() const { return maskPath; }  // empty without one

    // Paint on one of the avatar's textures. False when there is no picture for it or that cannot be read.
    bool Compose(CImage& picture, int texture) const;
    bool ComposePreview(CImage& picture, int texture) const;  // without soft edges

    // The picture's alpha; with a reach, the greatest of so many pixels around.
    uint8_t CoverageAt(int texture, float u, float v, int reach = 0) const;

    std::vector<std::string> picturePaths;  // for each texture; empty where it has none
    float blend = -1;                       // 0: the picture replaces the texture
    float opacity = 1;
    Rgb8 tint = {255, 255, 255};

  private:
    bool LoadPicture(CImage& image, int texture) const;

    std::string maskPath;
    CImage mask;
};

}  // namespace kelidra
