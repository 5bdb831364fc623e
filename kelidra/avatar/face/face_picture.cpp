#include "kelidra/avatar/face/face_picture.h"

#include "kelidra/engine/images/image_file.h"
#include "kelidra/engine/images/triangle_fill.h"

namespace kelidra {
namespace {

CImage BlackSquare(int side) {
    CImage square;
    square.Create(side, side, true, 0, 0, 0, 255);
    return square;
}

bool FitToPhotoSide(ImageRecord& record) {
    const int larger = std::max(record.width, record.height);
    const auto fitted = [&](int side) { return std::max(side * kPhotoSide / larger, 1); };
    return larger == kPhotoSide || record.resize(&record, fitted(record.width), fitted(record.height), 1) == 0;
}

}  // namespace

std::optional<CImage> LoadPhoto(const std::string& path) {
    const ImageFile file = ReadImageFileAsBgra(path);
    CImage fitted;
    if (!file || !FitToPhotoSide(*file) || !fitted.FromRecord(*file)) return {};

    CImage photo = BlackSquare(kPhotoSide);
    photo.CopyRect(fitted, 0, 0, (kPhotoSide - fitted.Width()) / 2, (kPhotoSide - fitted.Height()) / 2, fitted.Width(),
                   fitted.Height());
    photo.FillAlpha(255);
    return photo;
}

// Drawn at twice the size and halved, which smooths it.
CImage WarpPhoto(const CImage& photo, const CFaceGrid& grid) {
    CImage large = BlackSquare(2 * kPhotoSide);
    const auto doubled = [](float place) { return std::clamp(2 * place, 0.0f, 2.0f * kPhotoSide - 1); };
    const auto corner = [&](const GridVertex& p) { return CTriVertex{doubled(p.u), doubled(p.v), p.x, p.y}; };
    for (const int face : grid.zones[0].faces) {
        const auto [a, b, c] = grid.CornersOf(face);
        TextureTriangle(large, photo, corner(c), corner(b), corner(a));
    }
    CImage picture = CImage::CImageSized(kPhotoSide, kPhotoSide);
    picture.HalveFrom(large);
    return picture;
}

}  // namespace kelidra
