// The palette opens the properties of what its modes work on.

#include "tavex/app/shell/tui_app.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/editors/object_properties.h"
#include "tavex/ui/modes/mode_palette.h"

// Of the selected camera, else of the one that the view looks through.
void CModes::OpenCameraOptions() {
    TUIDoc* document = gTavex->document;
    auto* shown = dynamic_cast<camera*>(gCurrentActor.Get());
    if (document && !shown) shown = document->currentCamera;
    if (document && shown) AskForProperties<CCameraOptions>(*document, *shown);
}

void CModes::OpenLightOptions() {
    auto* shown = dynamic_cast<light*>(gCurrentActor.Get());
    if (gTavex->document && shown) AskForProperties<CLightOptions>(*gTavex->document, *shown);
}

void CModes::OpenFigureOptions() {
    TUIDoc* document = gTavex->document;
    if (document && document->currentFigure) AskForProperties<CFigureOptions>(*document, *document->currentFigure);
}

void CModes::OpenObjectOptions(actor* object) {
    if (!gTavex->document || !object) return;
    object->IsKindOf(kAnyProp) ? AskForProperties<CPropProperties>(*gTavex->document, *object)
                               : AskForProperties<CObjectOptions>(*gTavex->document, *object);
}
