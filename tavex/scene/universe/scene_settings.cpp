// Settings of the scene that change what is in it.

#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/for_each_object.h"
#include "tavex/scene/universe/universe.h"

void CUniverse::SetUseLimits(bool on) {
    gUseLimits = on;
    if (on) ForEachActor(ActorClampKeys);
}

void CUniverse::SetGenitalsOn(bool on) {
    on = on && !disableGenitals;
    bool complete = true;
    for (figure* object : figures) {
        const auto part = [&](const char* name) {
            return object->actors.Find([&](const actor* other) { return other->HasBaseName(name); });
        };
        actor* hip = part("hip");
        CChannel* shape = hip ? hip->FindChannelById(kGeomChanId) : nullptr;
        if (!shape) {
            complete = false;
            break;
        }
        shape->SetForGood(on ? 0 : 1);
        shape->RotationTrack();
        if (actor* genital = part("genital")) genital->SetVisible(on);
    }
    if (complete) Notify(cmdEvaluateRedraw);
}

void CUniverse::SetGenitalsDisabled(bool disabled) {
    disableGenitals = disabled;
    if (disabled) SetGenitalsOn(false);
}

void CUniverse::SetPaperTexture(int index) {
    constexpr int kFirstPicture = 30301;
    if (index == paperTexture) return;
    paperTexture = index;
    paperImage.reset();
    if (index < 0 || index > 9) return;

    paperImage = std::make_unique<TVLImage>(kFirstPicture + index, 0, std::nullopt, VLImageMemory::Plain);
    if (paperImage->IsValid()) return;
    paperImage.reset();
    paperTexture = -1;
}

void CUniverse::HideAllCameras() {
    for (actor* object : actors) {
        if (object->IsKindOf(kCameraType)) object->SetVisible(false);
    }
}
