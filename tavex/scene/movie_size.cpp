#include "tavex/scene/movie_size.h"

#include "tavex/base/safe_numbers.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

float CurrentViewAspect() {
    constexpr float kWithoutView = 1.33f;
    if (!gCurrentAnimController || !gCurrentAnimController->scene) return kWithoutView;
    ViewRect view;
    gCurrentAnimController->scene->GetViewRect(&view);
    return view.Width() > 0 && view.Height() > 0 ? float(view.Width()) / float(view.Height()) : kWithoutView;
}

float MovieOutputHeight(float resolution, int width, int storedHeight, float aspect) {
    constexpr int kSmallWidth = 150;
    constexpr double kNearly = 0.01;  // of the width
    int height = std::min(ToInt(width / double(aspect) + 0.5), kLargestImageSide);
    if (width > kSmallWidth && std::abs(height - storedHeight) < kNearly * width) height = storedHeight;
    return float(height) * resolution + 0.01f;
}
