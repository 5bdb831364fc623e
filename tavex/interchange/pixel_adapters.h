// What an image file is read into or written from. The program's pictures keep alpha the other way round than files do:
// there 0 is opaque.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "macshim/quickdraw/port_types.h"
#include "tavex/base/vlcore/PublicAPI/image.h"

class CGWorldBuffer;
class TVLRenderContext;

class CPixelAdapter {
  public:
    virtual ~CPixelAdapter() = default;

    virtual int32_t Width() const = 0;
    virtual int32_t Height() const = 0;
    // Before the first row is stored. False when there is no memory.
    virtual bool SetSize(int32_t width, int32_t height) { return false; }

    // Whole rows as the program keeps them; the top one is 0.
    virtual void ReadRow(int32_t row, std::span<uint32_t> pixels) = 0;
    virtual void WriteRow(int32_t row, std::span<const uint32_t> pixels) {}

    // All rows, one after the other, as a file has them.
    void ReadRows(std::span<uint32_t> pixels);
    void WriteRows(std::span<uint32_t> pixels);  // leaves them as the program keeps them

    bool invertAlpha = true;
};

class COffscreenImageAdapter : public CPixelAdapter {
  public:
    explicit COffscreenImageAdapter(CGWorldBuffer* buffer) : buffer(buffer) {}
    int32_t Width() const override;
    int32_t Height() const override;
    bool SetSize(int32_t width, int32_t height) override;
    void ReadRow(int32_t row, std::span<uint32_t> pixels) override;
    void WriteRow(int32_t row, std::span<const uint32_t> pixels) override;

  private:
    CGWorldBuffer* buffer;
};

// Frames that were drawn by the Toolbox, and those of the renderer. Both keep their size: files are only made of them.
class CGWorldImageAdapter : public CPixelAdapter {
  public:
    explicit CGWorldImageAdapter(PixMapHandle pixels) : pixels(pixels) {}
    int32_t Width() const override;
    int32_t Height() const override;
    void ReadRow(int32_t row, std::span<uint32_t> out) override;

  private:
    PixMapHandle pixels;
};

class CRenderContextImageAdapter : public CPixelAdapter {
  public:
    explicit CRenderContextImageAdapter(const TVLRenderContext& context) : context(context) {}
    int32_t Width() const override;
    int32_t Height() const override;
    void ReadRow(int32_t row, std::span<uint32_t> pixels) override;

  private:
    const TVLRenderContext& context;
};

// A new image of the core library, as large as the file says.
class CImageAdapter : public CPixelAdapter {
  public:
    int32_t Width() const override { return map.width; }
    int32_t Height() const override { return map.height; }
    bool SetSize(int32_t width, int32_t height) override;
    void ReadRow(int32_t row, std::span<uint32_t> pixels) override;
    void WriteRow(int32_t row, std::span<const uint32_t> pixels) override;

    std::unique_ptr<TVLImage> image;

  private:
    TVLPixelMap map;
};
