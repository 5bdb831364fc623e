#include "tavex/app/output/document_sketches.h"

#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/render/image/cancel_check.h"
#include "tavex/render/sketch/scene_pictures.h"
#include "tavex/render/sketch/sketch_renderer.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/services.h"
#include "tavex/ui/editors/sketch_designer.h"
#include "tavex/ui/panes/status_bar.h"

bool DrawSketch(TUIDoc& document, CGWorldBuffer& buffer) {
    CSketchRenderer sketch;
    sketch.parms = document.illustrationParms;
    sketch.SetBackgroundPicture(document.paperImage.get());
    sketch.LoadBrushes();
    sketch.SetProgressCallback([&] {
        if (gServices.showProgress) gServices.showProgress(int32_t(sketch.GetProgress() * 1000), 1000);
        return UserCancelled();
    });
    const TVLPixelMap* picture = buffer.LockPixelMap();
    if (!picture || !TakeSketchPictures(document, picture->width, picture->height, sketch)) return false;
    sketch.RecomputeEdgeImage();
    sketch.SetOutput(*picture);
    return sketch.RenderAll();
}

// The designer looks at the scene anew whenever it comes to the front.
static void OpenDesigner(TUIDoc& document) {
    for (CDirector* director : document.Directors())
        if (auto* designer = dynamic_cast<CIllustrationWindow*>(director)) return designer->Window()->Select();
    auto* designer = new CIllustrationWindow;
    designer->Init(&document);
    designer->Window()->Show();
    designer->Window()->Select();
}

void TUIDoc::SketchRender(bool intoView) {
    if (!currentCamera || !mainView) return;
    if (!intoView) return OpenDesigner(*this);
    CTavexStatusBar status(Window());
    status.SetText("Sketching...");
    {
        const Restoring busy(viewRenderBusy, true);
        renderShown = DrawSketch(*this, *drawingBuffer);
    }
    renderShown ? mainView->Refresh() : Redraw();
}
