#include "tavex/app/shell/scene_object_hook.h"

#include "tavex/app/view/handle_channels.h"
#include "tavex/scene/object_factory.h"

namespace {

CSceneElement* UIObjectFactoryHook(uint32_t typeCode, CUniverse* scene, CSceneListener* listener) {
    switch (PlainKind(typeCode)) {
        case kSmoothScaleChannel: return new TUISmoothScaleChannel(kSmoothScaleWithHandles);
        case kJointChannel: return new TUIJointChannel(kJointWithHandles);
        case kJointPreviewChannel: return new TUICenterChannel(kJointPreviewWithHandles);
        case kCurvePropType: return new TUICurveProp(kCurvePropWithHandles, scene, listener);
        default: return nullptr;
    }
}

}  // namespace

void InstallObjectHook() {
    gObjectFactoryHook = UIObjectFactoryHook;
}
