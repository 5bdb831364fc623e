// An imported item, and the colour and pattern that the user gave it.
#pragma once

#include <string>
#include <vector>

#include "kelidra/engine/images/planar_image.h"
#include "kelidra/engine/mesh/mesh.h"
#include "kelidra/engine/mesh/textures.h"

namespace kelidra {

inline constexpr const char* kNoPattern = "<NONE>";
inline constexpr Rgb8 kNoTint{255, 255, 255};

class CWearable {
  public:
    CWearable(MeshPtr mesh, std::string path) : mesh(std::move(mesh)), path(std::move(path)) {}

    // Both paint the textures of the customisable materials: those whose names end like "cloth-1".
    void ApplyPattern(const std::string& name);  // one that cannot be read counts as none
    void SetTint(Rgb8 colour);

    Rgb8 Tint() const { return tint; }
    const std::string& PatternName() const { return patternName; }

    const MeshPtr mesh;  // absolute
    const std::string path;

  private:
    struct Fabric {
        int material = 0;
        CImage picture;  // with the pattern, without the tint
    };

    void Upload() const;

    Rgb8 tint = kNoTint;
    std::string patternName = kNoPattern;
    std::vector<Fabric> fabrics;
};

}  // namespace kelidra
