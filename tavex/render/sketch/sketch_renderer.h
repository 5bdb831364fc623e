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
    Polylines outlines;               // of what the picture shows, in its pixels
    StrokeScript* script = nullptr;   // writes down every stroke of the next picture
    const TVLImage* paper = nullptr;  // tiled under the strokes; none: white, or black

    void SetSourceImage(const TVLPixelMap& shaded);
    void SetEdgeSourceImage(const TVLPixelMap& silhouette);
    void ClearLightImages() { lights.clear(); }
    void AddLightImage(const TVLPixelMap& directions);
    void LoadBrushes();

    // Into a picture of its own, or into somebody's that has to stay.
    void SetOutputSize(int32_t width, int32_t height);
    void SetOutput(const TVLPixelMap& pixels);
    const TVLPixelMap& Output() const { return output; }

    // ---- While it draws

    std::function<bool()> shouldStop;            // asked often
    std::function<void()> strokesPainted;        // after every few strokes
    float Progress() const { return progress; }  // 0 to 1

    // False when there is nothing to draw from, or it was stopped.
    bool RenderAll();

    // ---- Pictures made from the others: sketch_images

    void ComputeEdgeImage();
    const TVLImage* SourceImage() const { return source.get(); }
    const TVLImage* EdgeSourceImage() const { return edgeSource.get(); }
    const TVLImage* EdgeImage() const { return edges.get(); }
    const TVLImage* DensityImage() const { return density.get(); }
    const TVLImage* LightImage(size_t index) const { return index < lights.size() ? lights[index].get() : nullptr; }

  private:
    using Image = std::unique_ptr<TVLImage>;

    // A row of pixels in which strokes can start.
    struct Row {
        uint32_t key = 0;  // rows come in the order of these
        int32_t darkest = 0, x = 0;
        bool isUsable = false;
    };

    static Image CopyOf(const TVLPixelMap& pixels);

    // sketch_images
    void PrepareDensityImage();
    void UpdateRows(int32_t first, int32_t last);
    bool MayStartStroke(int32_t brightness, bool isBackground) const;
    Row* FirstRow();

    // sketch_strokes
    void Render();         // what lies between the outlines
    void RenderStrokes();  // the outlines
    void ClearPaper(TVLStrokeContext& context);
    void FillRowByRow(TVLStrokeContext& context);
    void FillDarkestFirst(TVLStrokeContext& context);
    void PaintFillStroke(SketchStroke& stroke, const StrokeParms& set, bool isBackground, uint32_t startColour,
                         TVLStrokeContext& context);
    void FinishStroke(SketchStroke& stroke, const StrokeParms& set);
    bool IsStopped();

    // sketch_renderer
    void PaintStroke(const SketchStroke& stroke, TVLStrokeContext& context, const StrokeParms& set);
    void MarkStroke(const SketchStroke& stroke, TVLStrokeContext& context);

    Image source, edgeSource, edges, density, ownOutput;
    std::vector<Image> lights;
    std::vector<ImageRef> brushes = std::vector<ImageRef>(6);  // by brushStyle
    TVLPixelMap output;
    std::vector<Row> rows;
    float progress = 0;
    int32_t strokes = 0;
    bool cancelled = false;
};
