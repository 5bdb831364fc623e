#include "plugins/kit/import_surroundings.h"

#include "plugins/kit/plugin_entry.h"
#include "plugins/kit/suite_acquisition.h"

int32_t SendSurroundings(const ViewRecord& view) {
    const ViewportRecord viewport{gGlobals->importOption2, gGlobals->importOption1, 100, 100};
    const LightRecord light{.direction = {-4, -8, 3}};
    const AmbientRecord ambient;
    if (const int32_t result = gSuite3D->SetViewport(&viewport)) return result;
    if (const int32_t result = gSuite3D->SetView(&view)) return result;
    if (const int32_t result = gSuite3D->SetLightCount(1)) return result;
    if (const int32_t result = gSuite3D->SetAmbient(&ambient)) return result;
    return gSuite3D->SetLight(0, &light);
}
