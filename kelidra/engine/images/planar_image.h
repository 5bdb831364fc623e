// The editor's working image: four planes of bytes (red, green, blue, alpha) that lie back to back, row 0 first.
// Operations between two images of "the same size" do nothing when the sizes differ.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace kelidra {

struct ImageRecord;

// The image cache lives from the one to the other.
void InitImageLibrary();
void ShutdownImageLibrary();

// Masks that select planes.
inline constexpr int kRedPlane = 1, kGreenPlane = 2, kBluePlane = 4, kAlphaPlane = 8;
inline constexpr int kColourPlanes = kRedPlane | kGreenPlane | kBluePlane, kAllPlanes = kColourPlanes | kAlphaPlane;

class CImage {
  public:
    CImage() = default;
    CImage(CImage&&) = default;
    CImage& operator=(CImage&&) = default;
    virtual ~CImage() = default;
    static CImage CImageSized(int width, int height);

    // The pixels stay when the size does. False for a size without pixels or beyond all reason.
    bool Create(int newWidth, int newHeight, bool fill = false, uint8_t r = 0, uint8_t g = 0, uint8_t b = 0,
                uint8_t a = 0);
    void Free();

    int Width() const { return IsEmpty() ? 0 : width; }
    int Height() const { return IsEmpty() ? 0 : height; }
    bool IsEmpty() const { return block.empty(); }
    size_t PixelCount() const { return block.size() / kPlanes; }
    bool HasSizeOf(const CImage& other) const { return Width() == other.Width() && Height() == other.Height(); }

    static constexpr int kPlanes = 4;
    uint8_t* Plane(int index) { return block.data() + index * PixelCount(); }
    const uint8_t* Plane(int index) const { return block.data() + index * PixelCount(); }
    uint8_t* Red() { return Plane(0); }
    uint8_t* Green() { return Plane(1); }
    uint8_t* Blue() { return Plane(2); }
    uint8_t* Alpha() { return Plane(3); }
    const uint8_t* Red() const { return Plane(0); }
    const uint8_t* Green() const { return Plane(1); }
    const uint8_t* Blue() const { return Plane(2); }
    const uint8_t* Alpha() const { return Plane(3); }

    void FillColor(uint8_t r, uint8_t g, uint8_t b);  // alpha stays
    void FillAlpha(uint8_t a);

    void CopyFrom(const CImage& source);    // size and pixels
    void CopyPixels(const CImage& source);  // the same size, as for all that follow but CopyRect and HalveFrom
    bool CopyPlanes(const CImage& source, int mask);
    bool CopyRect(const CImage& source, int sx, int sy, int dx, int dy, int w, int h);  // clipped; false: nothing left
    void PasteMasked(const CImage& source);                    // the colours where the source has any alpha
    void BlendOver(const CImage& source);                      // the alpha plane becomes the source's
    void BlendOverFaded(const CImage& source, float opacity);  // never fainter than 45 / 255; alpha stays
    void Modulate(const CImage& source);         // multiplies the colours; black here keeps 5 % of the source
    void Tint(uint8_t r, uint8_t g, uint8_t b);  // likewise; a black tint keeps 5 %
    void HalveFrom(const CImage& source);        // of twice this size
    void MirrorLeftToRight();
    void MirrorRightToLeft();

    // Fill the planes of the mask from sources of w x h pixels that advance by `step` bytes. False when the image is
    // empty or has more pixels than they.
    bool FromChannels(const uint8_t* r, const uint8_t* g, const uint8_t* b, const uint8_t* a, int mask, int step, int w,
                      int h);
    bool FromRgb(const uint8_t* r, const uint8_t* g, const uint8_t* b, int mask, int step, int w, int h);  // alpha 0
    bool FromGrey(const uint8_t* grey, int mask, int step, int w, int h);
    bool FromIndexed(const uint8_t* pixels, const uint32_t* palette, int mask, int step, int w, int h);  // alpha: red

    // image_cache.cpp. A failure leaves the image as it is.
    bool LoadFile(const std::string& name) { return LoadCached(name); }
    bool LoadCached(const std::string& name);
    bool LoadUncached(const std::string& name);  // "name-G" with "name-A", else the name as PCX, else as it is
    bool LoadPair(const std::string& alphaName, const std::string& colourName);
    bool LoadSingle(const std::string& name);
    bool FromRecord(const ImageRecord& record);  // takes its size; opaque unless it has alpha

    // tga_writer.cpp. A failure leaves an old file whole.
    bool SaveTga(const std::string& path) const;
    bool SaveFile(const std::string& path) const;  // through Img.dll, in the format of the extension
    std::optional<std::string> FileBytes(const std::string& path) const;  // what SaveFile would write

  private:
    bool CanBeFilledFrom(int w, int h) const;

    int width = 0, height = 0;
    std::vector<uint8_t> block;
};

}  // namespace kelidra
