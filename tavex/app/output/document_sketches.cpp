#include "tavex/app/output/document_sketches.h"

#include "tavex/app/document/tui_doc.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/vlcore/PublicAPI/blitter.h"
#include "tavex/ui/editors/sketch_designer.h"
#include "tavex/ui/panes/status_bar.h"

bool DrawSketch(TUIDoc& document, CGWorldBuffer& buffer) {
    const TVLPixelMap* picture = buffer.LockPixelMap();
    CIllustrationWindow sketch;
    sketch.Init(&document, false);
    if (!picture || !sketch.TakePictures(picture->width, picture->height)) return false;
    const bool isComplete = sketch.Render();
    TVLBlitter().Blit(*picture, nullptr, sketch.GetSketchBuffer(), nullptr, false, false);
    return isComplete;
}

static CIllustrationWindow* OpenedDesigner(TUIDoc& document) {
    for (CDirector* director : document.Directors())
        if (auto* designer = dynamic_cast<CIllustrationWindow*>(director); designer && designer->Window())
            return designer;
    return nullptr;
}

void FollowInSketchDesigner(TUIDoc& document) {
    if (CIllustrationWindow* designer = OpenedDesigner(document)) designer->Idle();
}

// The designer looks at the scene anew whenever it comes to the front.
static void OpenDesigner(TUIDoc& document) {
    if (CIllustrationWindow* designer = OpenedDesigner(document)) return designer->Window()->Select();
    auto* designer = new CIllustrationWindow;
    designer->Init(&document, true);
    designer->Window()->Show();
    designer->Window()->Select();
}

void TUIDoc::SketchRender(bool intoView) {
    if (!currentCamera || !mainView) return;
    if (!intoView) return OpenDesigner(*this);
    if (!FitDrawingBuffer()) return;
    CTavexStatusBar status;
    status.SetText("Sketching...");
    {
        const Restoring busy(viewRenderBusy, true);
        renderShown = DrawSketch(*this, *drawingBuffer);
    }
    if (!renderShown) return Redraw();
    mainView->Refresh();
    DoCommand(cmdSceneChanged);  // saving keeps the image, too
}
