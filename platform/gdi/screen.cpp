#include "platform/gdi/context.h"

namespace host {

ScreenPicture& TheScreen() {
    static ScreenPicture screen;
    return screen;
}

void SetScreenSize(int width, int height) {
    ScreenPicture& screen = TheScreen();
    if (width <= 0 || height <= 0 || (width == screen.surface.width && height == screen.surface.height)) return;

    std::vector<uint32_t> pixels(size_t(width) * size_t(height));
    const int keptRows = std::min(height, screen.surface.height), kept = std::min(width, screen.surface.width);
    for (int y = 0; y < keptRows; ++y) std::copy_n(screen.surface.Row(y), kept, &pixels[size_t(y) * size_t(width)]);
    screen.pixels = std::move(pixels);
    screen.surface = MakeSurface(screen.pixels.data(), width, height, 32, ptrdiff_t(width) * 4, false);
    screen.damage = {0, 0, width, height};
    WindowPlacesChanged();
}

ScreenPixels GetScreenPixels() {
    const Surface& surface = TheScreen().surface;
    return {reinterpret_cast<uint32_t*>(surface.top), surface.rowBytes / 4, surface.width, surface.height};
}

bool TakeScreenDamage(RECT* damage) {
    const Box box = std::exchange(TheScreen().damage, {0, 0, 0, 0});
    if (damage) *damage = RectOf(box);
    return !IsEmpty(box);
}

void AddScreenDamage(const RECT& rect) {
    ScreenPicture& screen = TheScreen();
    const Box box = Intersection(BoxOf(rect), {0, 0, screen.surface.width, screen.surface.height});
    if (IsEmpty(box)) return;
    Box& damage = screen.damage;
    damage = IsEmpty(damage) ? box
                             : Box{std::min(damage.x1, box.x1), std::min(damage.y1, box.y1),
                                   std::max(damage.x2, box.x2), std::max(damage.y2, box.y2)};
}

void SetWindowPlaceFinder(WindowPlaceFinder finder) {
    TheScreen().findPlace = finder;
    WindowPlacesChanged();
}

void WindowPlacesChanged() {
    uint32_t& version = TheScreen().placesVersion;
    if (++version == 0) version = 1;
}

}  // namespace host
