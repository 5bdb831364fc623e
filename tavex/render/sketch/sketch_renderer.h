// Draws a picture of the scene with brush strokes. It looks at other pictures of the same view: strokes take their
// colours and their thickness from the shaded one, follow the surfaces as they turn towards the lights, and run along
// the outlines where the picture has edges. The same pictures and settings always give the same sketch.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "tavex/base/math_types.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/base/vlcore/PublicAPI/interface_images.h"
#include "tavex/render/sketch/illustration_parms.h"
#include "tavex/render/sketch/row_tree.h"
#include "tavex/render/sketch/stroke_context.h"
#include "tavex/render/sketch/stroke_script.h"

// One stroke: a path, with half its thickness at each point.
struct SketchStroke {
    struct Point {
        float x = 0, y = 0, radius = 0;
    };
    std::vector<Point> points;
    uint32_t colour = 0xFF000000;      // without alpha it goes behind the strokes that have it
    const TVLPixelMap* tip = nullptr;  // of the brush; none: a pen

    // So many points at both ends get thin.
    void Taper(int32_t head, int32_t tail);
};

class CSketchRenderer {
  public:
    using Polylines = std::vector<std::vector<Vector3>>;

    // ---- What it draws: sketch_renderer. Pictures are copied.

    IllustrationParms parms;
    Polylines outlines;              // of what the picture shows, in its pixels
    StrokeScript* script = nullptr;  // writes down every stroke of the next picture

    void SetSourceImage(const TVLPixelMap& shaded);
    void SetEdgeSourceImage(const TVLPixelMap& silhouette);
    void ClearLightImages() { lights.clear(); }
    void AddLightImage(const TVLPixelMap& directions);
    void LoadBrushes();
    // Not copied: it is tiled under the strokes. None: white, or black.
    void SetBackgroundPicture(const TVLImage* picture) { paper = picture; }

    // Into a picture of its own, or into somebody's that has to stay.
    void SetOutputSize(int32_t width, int32_t height);
    void SetOutput(const TVLPixelMap& pixels);
    const TVLPixelMap& Output() const { return output; }

    // ---- While it draws

    // The first is asked often, and stops it with true; the second is called after every few strokes.
    void SetProgressCallback(std::function<bool()> callback) { shouldStop = std::move(callback); }
    void SetStrokeCountCallback(std::function<void()> callback) { strokesPainted = std::move(callback); }
    float GetProgress() const { return progress; }  // 0 to 1

    // False when there is nothing to draw from, or it was stopped.
    bool RenderAll();

    // ---- Pictures made from the others: sketch_images

    void ComputeEdgeImage();
    void RecomputeEdgeImage();  // with the threshold
    const TVLImage* SourceImage() const { return source.get(); }
    const TVLImage* EdgeSourceImage() const { return edgeSource.get(); }
    const TVLImage* EdgeImage() const { return edges.get(); }
    const TVLImage* DensityImage() const { return density.get(); }
    const TVLImage* LightImage(size_t index) const { return index < lights.size() ? lights[index].get() : nullptr; }

  private:
    using Image = std::unique_ptr<TVLImage>;

    class StrokeTracer;
    class OutlineRoom;

    static Image CopyOf(const TVLPixelMap& pixels);

    // sketch_images
    void PrepareDensityImage();
    void UpdateRows(int32_t first, int32_t last);
    bool MayStartStroke(int32_t brightness, bool isBackground) const;

    // sketch_strokes
    void Render();         // what lies between the outlines
    void RenderStrokes();  // the outlines
    void ClearPaper(TVLStrokeContext& context);
    void FillRowByRow(TVLStrokeContext& context);
    void FillDarkestFirst(TVLStrokeContext& context);
    void ComputeLightThresholds();
    const TVLPixelMap& ChooseLight() const;
    void PaintFillStroke(SketchStroke& stroke, StrokeTracer& tracer, int32_t x, int32_t y, TVLStrokeContext& context);
    void StrokeOutline(const std::vector<Vector3>& points, OutlineRoom& room, TVLStrokeContext& context);
    void CountStroke();
    void FinishStroke(SketchStroke& stroke, const StrokeParms& set) const;
    const TVLPixelMap* Tip(int32_t brushStyle) const;
    bool IsStopped();

    // sketch_renderer
    void PaintStroke(const SketchStroke& stroke, TVLStrokeContext& context, const StrokeParms& set);
    void MarkStroke(SketchStroke& stroke, TVLStrokeContext& context, float opacity);

    Image source, edgeSource, edges, density, ownOutput;
    std::vector<Image> lights;
    std::vector<ImageRef> brushes = std::vector<ImageRef>(6);  // by brushStyle
    TVLPixelMap output;
    const TVLImage* paper = nullptr;
    std::vector<SketchRow> rows;  // of the density image
    RowTree usableRows;
    float lightThresholds[2] = {};  // up to the first the first light is followed, up to the second the second
    std::function<bool()> shouldStop;
    std::function<void()> strokesPainted;
    float progress = 0;
    int32_t strokes = 0;
    bool cancelled = false;
};
