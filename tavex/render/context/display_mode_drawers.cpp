// What each display mode does with a polygon.
//
// A mode is a small struct with two operations: Shade lights the corners and sets the colour of the span drawer, Draw
// hands it a polygon that lies wholly in front of the near plane.
#include "tavex/render/context/display_mode_drawers.h"

#include "tavex/render/context/drawers.h"
#include "tavex/render/context/polygon_clipping.h"
#include "tavex/render/context/textures_and_ramps.h"
#include "tavex/render/pixel_colors.h"

namespace {

constexpr Vector3 kGrey{0.5f, 0.5f, 0.5f};

struct Mode {
    explicit Mode(TVLRenderContext& context) : context(context), drawers(*context.drawers), mesh(context.mesh) {}

    void ShadeColors(const Corners& corners, const Vector3* rgb) {
        context.colorCallback(context, corners.points, corners.count, rgb);
    }
    void ShadeIntensities(const Corners& corners) { context.intensityCallback(context, corners.points, corners.count); }
    const Vector3* Points() const { return mesh.screenPoints.data(); }

    TVLRenderContext& context;
    TVLRenderContext::Drawers& drawers;
    TVLRenderState& mesh;
    const Vector3* faceNormal = nullptr;
};

struct VertexColourMode : Mode {
    using Mode::Mode;
    void Shade(const Corners& corners, const Vector3* rgb) { ShadeColors(corners, rgb); }
};

struct SmoothMode : VertexColourMode {
    using VertexColourMode::VertexColourMode;
    void Draw(const Corners& corners) {
        drawers.gouraud.FillPolygon(Points(), mesh.shadedColors.data(), corners.points, corners.count);
    }
    void DrawTriangles(const Corners& corners, const Vector3* rgb) {
        Shade(corners, rgb);
        drawers.gouraud.FillTriangles(Points(), mesh.shadedColors.data(), corners.points, corners.count);
    }
};

struct RampMode : Mode {
    using Mode::Mode;
    void Shade(const Corners& corners, const Vector3* rgb) {
        const TVLColorRamp* ramp = context.FindColorRamp(rgb ? *rgb : kGrey);
        drawers.ramp.ramp32 = ramp->colors;
        drawers.ramp.ramp16 = ramp->colors16;
        ShadeIntensities(corners);
    }
    void Draw(const Corners& corners) {
        drawers.ramp.FillPolygon(Points(), mesh.intensities.data(), corners.points, corners.count);
    }
    void DrawTriangles(const Corners& corners, const Vector3* rgb) {
        Shade(corners, rgb);
        drawers.ramp.FillTriangles(Points(), mesh.intensities.data(), corners.points, corners.count);
    }
};

struct CartoonMode : Mode {
    using Mode::Mode;
    void Shade(const Corners& corners, const Vector3* rgb) {
        // Half the colour in the shade, and half way to white in the light. Bright colours leave room for white, and
        // keep their hue.
        constexpr int kBrightestMid = 192;
        const uint32_t color = PackColor(rgb ? *rgb : kGrey);
        int brightest = kBrightestMid;
        for (const int shift : {0, 8, 16}) brightest = std::max(brightest, int(color >> shift & 255));
        uint32_t dark = 0, mid = 0, light = 0;
        for (int shift = 0; shift <= 16; shift += 8) {
            const int channel = color >> shift & 255, middle = channel * kBrightestMid / brightest;
            dark |= uint32_t(channel / 2) << shift;
            mid |= uint32_t(middle) << shift;
            light |= uint32_t(255 + (((middle - 255) * 129) >> 8)) << shift;
        }
        const int depth = context.Target()->depth;
        drawers.cartoon.toneDark = TargetPixel(dark, depth);
        drawers.cartoon.toneMid = TargetPixel(mid, depth);
        drawers.cartoon.toneLight = TargetPixel(light, depth);
        ShadeIntensities(corners);
    }
    void Draw(const Corners& corners) {
        drawers.cartoon.FillPolygon(Points(), mesh.intensities.data(), corners.points, corners.count);
    }
    void DrawTriangles(const Corners& corners, const Vector3* rgb) {
        Shade(corners, rgb);
        drawers.cartoon.FillTriangles(Points(), mesh.intensities.data(), corners.points, corners.count);
    }
};

// Lit where the face has a normal. Black without a colour.
struct FlatMode : Mode {
    using Mode::Mode;
    void Shade(const Corners& corners, const Vector3* rgb) {
        Vector3 color = rgb ? *rgb : Vector3{};
        if (rgb && faceNormal) color = context.ShadeColor(corners.points[0], *faceNormal, color);
        if (color == lastColor) return;  // most polygons share it
        lastColor = color;
        packed = PackColor(color);
    }
    void Draw(const Corners& corners) {
        drawers.flat.FillFlatPolygon(Points(), corners.points, corners.count,
                                     TargetPixel(packed, context.Target()->depth));
    }
    void DrawTriangles(const Corners& corners, const Vector3* rgb) {
        colors.assign(1, rgb ? *rgb : Vector3{});
        if (rgb && faceNormal) {
            colors.resize(corners.count / 3);
            context.ShadeFaces({corners.points, size_t(corners.count)}, faceNormal, *rgb, colors.data());
        }
        pixels.clear();
        for (const Vector3& color : colors) pixels.push_back(TargetPixel(PackColor(color), context.Target()->depth));
        drawers.flat.FillFlatTriangles(Points(), corners.points, corners.count, pixels);
    }

    Vector3 lastColor;
    uint32_t packed = 0;
    std::vector<Vector3> colors;
    std::vector<uint32_t> pixels;
};

struct PickMode : Mode {
    using Mode::Mode;
    void Shade(const Corners&, const Vector3*) {}
    void Draw(const Corners& corners) { drawers.pick.FillFlatPolygon(Points(), corners.points, corners.count, 0); }
};

struct TextureMode : Mode {
    using Mode::Mode;
    void Shade(const Corners&, const Vector3*) {}
    void Draw(const Corners& corners) {
        drawers.decal.FillDecalFan(Points(), mesh.texCoords2D.data(), corners.points, corners.texCoords, corners.count);
    }
};

struct LitTextureMode : VertexColourMode {
    using VertexColourMode::VertexColourMode;
    void Draw(const Corners& corners) {
        drawers.litTexture.FillTexturedFan(Points(), mesh.shadedColors.data(), mesh.texCoords2D.data(), corners.points,
                                           corners.texCoords, corners.count);
    }
    void DrawTriangles(const Corners& corners, const Vector3* rgb) {
        Shade(corners, rgb);
        drawers.litTexture.FillTexturedTriangles(Points(), mesh.shadedColors.data(), mesh.texCoords2D.data(),
                                                 corners.points, corners.texCoords, corners.count);
    }
};

// Each edge in the colour of its first corner; near the eye, where edges are long, its colour changes along it.
// Neighbours share an edge: it is drawn with the first of them.
struct WireMode : VertexColourMode {
    using VertexColourMode::VertexColourMode;
    void Draw(const Corners& corners) {
        for (int i = 0; i < corners.count; ++i) {
            const int from = corners.points[i], to = corners.points[i + 1 < corners.count ? i + 1 : 0];
            if (!IsNew({std::min(from, to), std::max(from, to), context.ShadeMark()})) continue;
            if (mesh.clipNear) {
                drawers.lines.DrawShadedLineAt(Points(), mesh.shadedColors.data(), from, to);
                continue;
            }
            drawers.lines.color = PackColor(mesh.shadedColors[from]);
            drawers.lines.DrawLineAt(Points(), from, to);
        }
    }

  private:
    struct Edge {
        int first = -1, second = -1;
        uint32_t mark = 0;
        bool operator==(const Edge&) const = default;
    };

    // The last edges, by a sum of their ends. What was pushed out is drawn twice, which does no harm.
    bool IsNew(const Edge& edge) {
        Edge& place = drawn[size_t(edge.first * 31 + edge.second) % drawn.size()];
        if (edge.second >= mesh.vertexCount) return true;  // made by clipping
        return std::exchange(place, edge) != edge;
    }

    std::array<Edge, 1024> drawn;
};

struct DotMode : VertexColourMode {
    using VertexColourMode::VertexColourMode;
    void Draw(const Corners& corners) {
        for (int i = 0; i < corners.count; ++i) {
            const int v = corners.points[i];
            if (v >= mesh.vertexCount) continue;  // made by clipping
            drawers.lines.color = PackColor(mesh.shadedColors[v]);
            drawers.lines.DrawDotAt(Points(), v);
        }
    }
};

struct EnvMapMode : Mode {
    using Mode::Mode;
    void Shade(const Corners&, const Vector3* rgb) { drawers.envMap.SetColor(rgb ? *rgb : context.defaultColor); }
    void Draw(const Corners& corners) {
        drawers.envMap.FillEnvFan(Points(), mesh.envCoords.data(), corners.points, corners.normals, corners.count);
    }
};

struct EnvMapTextureMode : Mode {
    using Mode::Mode;
    void Shade(const Corners&, const Vector3*) {}
    void Draw(const Corners& corners) {
        drawers.envMap.FillEnvTexturedFan(Points(), mesh.envCoords.data(), mesh.texCoords2D.data(), corners.points,
                                          corners.normals, corners.texCoords, corners.count);
    }
};

// --- The road of a polygon, the same in all modes ---

// Twice the area on the screen, positive when the corners run clockwise. Behind the viewer's eye there are no screen
// points, so a mesh that crosses the near plane is judged by the volume between the eye and the polygon.
inline float SignedArea(const TVLRenderState& mesh, const int* indices, int count) {
    const bool byVolume = mesh.clipNear && !mesh.orthographic;
    const Vector3* points = (byVolume || mesh.orthographic ? mesh.eyePoints : mesh.screenPoints).data();
    const Vector3& a = points[indices[0]];
    float area = 0;
    for (int k = 2; k < count; ++k) {
        const Vector3 &b = points[indices[k - 1]], &c = points[indices[k]];
        area += byVolume ? Dot(a, Cross(b, c)) : (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x);
    }
    return area;
}

template <typename Mode>
class ModeDrawer final : public TVLPrimitiveDrawer {
  public:
    explicit ModeDrawer(TVLRenderContext& context) : TVLPrimitiveDrawer(context), mode(context) {}

    bool DrawPolygon(const int* indices, int count, const Vector3* rgb) override {
        const TVLRenderState& mesh = context.mesh;
        if (!context.cullingOff && (SignedArea(mesh, indices, count) > 0) != context.frontFacing) return false;

        const Corners corners{indices, context.cornerNormalIndices ? context.cornerNormalIndices : indices,
                              context.cornerTexCoordIndices ? context.cornerTexCoordIndices : indices, count};
        mode.faceNormal = faceNormalCursor;
        if (mesh.clipNear) return DrawClipped(corners, rgb);
        mode.Shade(corners, rgb);
        mode.Draw(corners);
        return true;
    }

    // Where all are to be seen, filled modes take them in one piece.
    void DrawTriangles(const int* indices, int count, const Vector3* rgb) override {
        if constexpr (requires { mode.DrawTriangles(Corners{}, rgb); }) {
            if (context.cullingOff && !context.mesh.clipNear && !context.cornerNormalIndices) {
                const Corners corners{indices, indices,
                                      context.cornerTexCoordIndices ? context.cornerTexCoordIndices : indices, count};
                mode.faceNormal = faceNormals;
                return mode.DrawTriangles(corners, rgb);
            }
        }
        TVLPrimitiveDrawer::DrawTriangles(indices, count, rgb);
    }

  private:
    bool DrawClipped(const Corners& corners, const Vector3* rgb) {
        int behind = 0;
        for (int i = 0; i < corners.count; ++i) {
            behind += context.mesh.eyePoints[corners.points[i]].z < context.NearDistance();
        }
        if (behind == corners.count) return true;

        mode.Shade(corners, rgb);
        if (behind == 0) {
            mode.Draw(corners);
        } else if (corners.count <= PolygonClipper::kMaxCorners) {
            const Corners clipped = clipper.Clip(context, corners);
            if (clipped.count >= 3) mode.Draw(clipped);
        } else {
            for (int k = 2; k < corners.count; ++k) {
                const auto points = FanTriangle(corners.points, k), normals = FanTriangle(corners.normals, k),
                           texCoords = FanTriangle(corners.texCoords, k);
                const Corners clipped = clipper.Clip(context, {points.data(), normals.data(), texCoords.data(), 3});
                if (clipped.count >= 3) mode.Draw(clipped);
            }
        }
        return true;
    }

    Mode mode;
    PolygonClipper clipper;
};

}  // namespace

void MakeDisplayModeDrawers(TVLRenderContext& context) {
    auto& modes = context.drawers->modes;
    modes[kModeSmooth] = std::make_unique<ModeDrawer<SmoothMode>>(context);
    modes[kModeRamp] = std::make_unique<ModeDrawer<RampMode>>(context);
    modes[kModeCartoon] = std::make_unique<ModeDrawer<CartoonMode>>(context);
    modes[kModeFlat] = std::make_unique<ModeDrawer<FlatMode>>(context);
    modes[kModeTexture] = std::make_unique<ModeDrawer<TextureMode>>(context);
    modes[kModeSmoothMap] = std::make_unique<ModeDrawer<SmoothMode>>(context);
    modes[kModeLitTexture] = std::make_unique<ModeDrawer<LitTextureMode>>(context);
    modes[kModeWire] = std::make_unique<ModeDrawer<WireMode>>(context);
    modes[kModeDots] = std::make_unique<ModeDrawer<DotMode>>(context);
    modes[kModePick] = std::make_unique<ModeDrawer<PickMode>>(context);
    modes[kModeEnvMap] = std::make_unique<ModeDrawer<EnvMapMode>>(context);
    modes[kModeEnvMapTexture] = std::make_unique<ModeDrawer<EnvMapTextureMode>>(context);
}
