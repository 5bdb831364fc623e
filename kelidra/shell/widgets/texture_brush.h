// Captions are painted into the textures of the objects that carry them. A brush gives its user a copy of a template
// object with a material and a texture of its own, and paints text, dots and lines into that texture.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "kelidra/engine/mesh/materials.h"
#include "kelidra/engine/scene/scene_object.h"

namespace kelidra {

// Two pictures with 8 rows of 16 cells, for the codes below 128 and the others. Letters are white, on a red ground that
// is as wide as the place that each takes up. False when one cannot be read.
bool LoadInterfaceFont(const std::string& firstPath, const std::string& secondPath);
int TextWidth(std::string_view text);  // in texels

inline constexpr int kGlyphSide = 32;                 // of a cell
inline Rgb8 gDefaultCaptionColour = {255, 255, 255};  // for the brushes made from now on

enum BrushFlags : uint32_t {
    kBrushClonesObject = 1,
    kBrushOwnsMaterial = kBrushClonesObject | 2,
    kBrushOwnsTexture = kBrushOwnsMaterial | 4,
    kBrushPaints = 8,  // without a clone: on the texture that all users of the material see
    kBrushForWidgets = kBrushOwnsTexture | kBrushPaints,
};

class CTextureBrush {
  public:
    // The template may be null. A clone is in no scene yet.
    CTextureBrush(CSceneObject* templateObject, int materialSlot, uint32_t flags);
    CTextureBrush(const CTextureBrush&) = delete;
    ~CTextureBrush();

    CSceneObject* Object() const { return object; }
    CMaterial* Material() const { return gMaterialTable.At(materialSlot); }
    CTexture* Target() const { return target.get(); }          // null when it does not paint
    CTexture* Background() const { return background.get(); }  // the unpainted picture
    int Width() const { return target ? target->width : 0; }   // in texels

    void SetTexture(TexturePtr texture);  // the material shows it; a brush that paints, paints on it
    void SetColor(uint8_t red, uint8_t green, uint8_t blue);

    void DrawCaption(std::string_view text);        // in the middle
    void DrawHalves(std::string_view text);         // what the last gap of two blanks or more parts, side by side
    void DrawTextAt(int x, std::string_view text);  // half way down
    void FillBehindText(int x, int width, Rgb8 fill);
    void Dot(int x, int y);  // 5 x 5
    void Line(int x0, int y0, int x1, int y1);
    bool RestoreBackground(CTexture* source = nullptr);
    void Clear();

  private:
    void MakeMaterialPrivate(int sharedSlot);
    void PaintText(int x, std::string_view text);
    void DrawGlyph(int x, int y, uint8_t code);
    void Blend(int x, int y, uint8_t coverage);
    void Put(int x, int y, uint16_t value);

    std::unique_ptr<CSceneObject> clone;
    ObjectRef object;
    int materialSlot = -1;
    bool ownsMaterial = false;
    uint32_t flags = 0;
    TexturePtr target, background;

    Rgb8 colour = gDefaultCaptionColour;
    uint16_t pen = 255;
};

}  // namespace kelidra
