#include "tavex/scene/movie_size.h"

#include "tavex/base/safe_numbers.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/universe.h"

static ViewRect CurrentView() {
    ViewRect view;
    if (gCurrentAnimController && gCurrentAnimController->scene) gCurrentAnimController->scene->GetViewRect(&view);
    return view;
}

float CurrentViewAspect() {
    constexpr float kWithoutView = 1.33f;
    const ViewRect view = CurrentView();
    return view.Width() > 0 && view.Height() > 0 ? float(view.Width()) / float(view.Height()) : kWithoutView;
}

bool HasShapeOfView(int width, int height) {
    const ViewRect view = CurrentView();
    if (width < 1 || height < 1 || view.Width() < 1 || view.Height() < 1) return false;
    const double across = double(view.Width()) / width, down = double(view.Height()) / height;
    const double rounding = std::max({1.0, across / 2, down / 2});  // in pixels of the view, of either
    return std::abs(across - down) * std::min(width, height) < rounding;
}

int HeightLikeView(int width, int storedHeight) {
    constexpr int kSmallWidth = 150;
    constexpr double kNearly = 0.01;  // of the width
    const int height = std::min(ToInt(width / double(CurrentViewAspect()) + 0.5), kLargestImageSide);
    const bool isNearlyRight = width > kSmallWidth && std::abs(height - storedHeight) < kNearly * width;
    return isNearlyRight || HasShapeOfView(width, storedHeight) ? storedHeight : height;
}

float MovieOutputHeight(float resolution, int width, int storedHeight) {
    return float(HeightLikeView(width, storedHeight)) * resolution + 0.01f;
}

ImageSize SizeInNewWindow() {
    const int height = newWinHasOwnShape ? newWinHeight : HeightLikeView(newWinWidth, newWinHeight);
    if (height <= kLargestInNewWindow || height == newWinHeight) return {newWinWidth, height};
    return {std::max(ToInt(kLargestInNewWindow * CurrentViewAspect() + 0.5), 1), kLargestInNewWindow};
}
