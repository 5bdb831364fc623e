// The renderer of final images: the Render command, movie frames and the depth maps of shadows. While the scene is
// drawn with gCustomRendered, actors hand their meshes over; the camera then calls Render, which makes the image of all
// of them and forgets them.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/scene/geometry/mesh_measures.h"

class CUniverse;
struct MaterialRecord;
struct ShadingSetup;

// One mesh as an actor hands it over. The plain pointers stay the actor's and have to live until Render.
struct ImageMesh {
    const GeomMesh* mesh = nullptr;            // faces, texture coordinates and names of materials
    const Vector3* vertices = nullptr;         // on the screen, before the division by w; larger z is nearer
    const float* vertexW = nullptr;            // negative in front of the eye; 1 without perspective
    const Vector3* vertexPositions = nullptr;  // in the space of the lights
    const Vector3* faceNormals = nullptr;
    const uint8_t* backFaceFlags = nullptr;  // for each face, 1 = turned away
    MaterialRecord* materials = nullptr;     // head of the actor's list; null: a plain white material
    std::shared_ptr<std::vector<Vector3>> vertexNormals;
    std::shared_ptr<std::vector<TextureBasis>> bumpFrames;  // null without bump maps
    bool isFloor = false;  // only its front shows, as in the view, and behind what lies flat on it
};

// A colour of 0 to 1 as images have it: 0x00RRGGBB.
uint32_t ImagePixel(const Vector3& colour);

// Takes a finished image row by row, from the bottom up. The application has one for its render windows.
class ImageReceiver {
  public:
    virtual ~ImageReceiver() = default;

    uint32_t background = 0;  // the colour behind the image, which its pixels show as far as nothing covers it

    // False when there is no room for the image, which the user has then been told.
    virtual bool Begin(int width, int height) = 0;
    // Pixels are 0xAARRGGBB; the upper byte says how much of the background shows, 0 = nothing.
    virtual void StoreRow(int row, std::span<const uint32_t> pixels) = 0;
    virtual void End(bool complete) = 0;
};

enum class RenderOver { Color, Black, Picture };

class CSceneRenderer {
  public:
    void AddMesh(ImageMesh mesh);

    // Makes the image, or while the user drags something a quick picture of polygons.
    void Render();

    Vector3 Background() const;  // the colour behind an image

    // The settings of an older scene format, up to their end mark. -1 when a value cannot be read, else 0.
    int ReadHiddenLineData(std::FILE* file);

    // Settings, saved with the scene.
    float Kd = 1, Ks = 0.7f, Ns = 50;
    float textureStrength = 1, bumpStrength = 1;
    bool antialiasing = false;  // 9 samples for each pixel
    bool useTexture = true;     // also reflections and transparency maps
    bool useBump = true;
    bool castShadows = true;
    bool toNewWindow = false;
    RenderOver renderOver = RenderOver::Color;

    CUniverse* scene = nullptr;  // of the current document

  private:
    ShadingSetup Setup() const;
    void RenderDepthMap(std::span<const ImageMesh> seen);
    void RenderImage(std::span<const ImageMesh> seen);

    std::vector<ImageMesh> meshes;
};

extern CSceneRenderer* gSceneRenderer;  // the program's only one

// What was typed or stored for the image in a new window; SizeInNewWindow tells how large it becomes.
extern int32_t newWinWidth, newWinHeight;
constexpr int32_t kLargestInNewWindow = 4090;
extern bool newWinHasOwnShape;  // not that of the view
extern float newWinDPI;         // dots per inch
void BeginRenderSettings();     // for a new scene; whether lights cast shadows stays as the user has left it
extern bool gRenderIncomplete;  // the last image was cancelled or found no memory
