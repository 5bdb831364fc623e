#include "tavex/app/document/tui_doc.h"
#include "tavex/ui/support/command_numbers.h"

int TUIDocListener::Notify(CUniverse* scene, int code) {
    if (!listeningDocument) return 0;
    switch (code) {
        case cmdCameraZoomed:
        case cmdCameraTurned:
        case cmdRedraw:
        case cmdDragEndPoint:
        case cmdEndPointDragged:
        case cmdEvaluateRedraw:
        case cmdUseLimits:
        case cmdSceneChanged:
        case cmdWatchCursor:
        case cmdArrowCursor:
        case cmdRender:
        case cmdKeyElement:
        case cmdShowFootage:
        case cmdFrameCountChanged:
        case cmdObjectMoved:
        case cmdBodyPartMoved:
        case cmdChangeParent: listeningDocument->DoCommand(code);
    }
    return CSceneListener::Notify(scene, code);
}

void TUIDocListener::OnSelection(CUniverse* scene, const SelectionChange& change) {
    if (!listeningDocument) return;
    listeningDocument->ShowSelection(change);
    CSceneListener::OnSelection(scene, change);
}

int TUIDocListener::OnFigure(figure* sender, int code) {
    if (!listeningDocument) return 0;
    switch (code) {
        case cmdEvaluateRedraw:
        case cmdSceneChanged:
        case cmdWatchCursor:
        case cmdBodyPartMoved: listeningDocument->DoCommand(code);
    }
    return CSceneListener::OnFigure(sender, code);
}
