// What can be seen of each window, what has to be drawn again, and the picture that the user gets.
#include "platform/ui/paint.h"

#include <algorithm>
#include <cmath>

#include "platform/clock.h"
#include "platform/ui/overlay.h"
#include "platform/ui/theme.h"

namespace host {

// ---- Shapes -------------------------------------------------------------------------------------------------------

namespace {

// A window that is nothing but a field has a field's corners.
int CornerOf(const RECT& outer) {
    return outer.bottom - outer.top > look::kFieldHeight ? look::kWindowCorner : look::kFieldCorner;
}

constexpr int kShadowReach = 18;

// How much of a pixel lies inside a rounded corner, by its distance from the corner's two edges.
float CornerCoverage(int x, int y, int radius) {
    if (x >= radius || y >= radius) return 1;
    const float dx = float(radius) - float(x) - 0.5f, dy = float(radius) - float(y) - 0.5f;
    return std::clamp(float(radius) + 0.5f - std::hypot(dx, dy), 0.0f, 1.0f);
}

// Pixels at the start of the row that do not lie wholly inside a rounded corner.
int CornerInset(int row, int radius) {
    int inset = 0;
    while (inset < radius && CornerCoverage(inset, row, radius) < 1) ++inset;
    return inset;
}

Area RoundedArea(const Box& box, int radius, bool top, bool bottom) {
    Area area(box);
    const int rows = std::min(radius, (box.y2 - box.y1) / 2);
    for (int row = 0; row < rows; ++row) {
        const int inset = CornerInset(row, radius);
        for (const int y : {top ? box.y1 + row : box.y2, bottom ? box.y2 - 1 - row : box.y2}) {
            if (y == box.y2 || !inset) continue;
            area -= Area(Box{box.x1, y, box.x1 + inset, y + 1});
            area -= Area(Box{box.x2 - inset, y, box.x2, y + 1});
        }
    }
    return area;
}

}  // namespace

Decoration DecorationOf(const WindowNode& node) {
    if (!node.parent || &node == ScreenWindow()) return Decoration::None;
    if (node.parent != &RootNode()) return node.style & WS_DLGFRAME ? Decoration::RoundTop : Decoration::None;
    return node.owner && node.style & (WS_BORDER | WS_DLGFRAME) ? Decoration::Floating : Decoration::None;
}

Area ShapeOf(const WindowNode& node) {
    const Decoration decoration = DecorationOf(node);
    if (decoration == Decoration::None) return Area(BoxOf(node.outer));
    return RoundedArea(BoxOf(node.outer), CornerOf(node.outer), true, decoration == Decoration::Floating);
}

Area VisibleArea(const WindowNode& node, WindowPart part) {
    if (!IsShown(node)) return {};
    Area area = ShapeOf(node);
    if (part == WindowPart::Client) {
        area &= BoxOf(node.client);
        for (const WindowNode* child : node.children) {
            if (child->visible && !child->minimised) area -= ShapeOf(*child);
        }
    }
    for (const WindowNode* each = &node; each->parent; each = each->parent) {
        for (const WindowNode* sibling : each->parent->children) {
            if (sibling == each) break;
            if (sibling->visible && !sibling->minimised) area -= ShapeOf(*sibling);
        }
        area &= BoxOf(each->parent->client);
    }
    return area;
}

static bool FindWindowPlace(HWND window, WindowPart part, POINT* origin, HRGN visible) {
    const WindowNode* node = FindNode(window);
    if (!node) return false;
    const RECT& place = part == WindowPart::Client ? node->client : node->outer;
    *origin = {place.left, place.top};
    AreaOf(visible) = VisibleArea(*node, part);
    return true;
}

// ---- Layout -------------------------------------------------------------------------------------------------------

namespace {

struct SeenWindow {
    HWND window;
    Area client, whole;
    POINT origin;
    RECT outer;
};

std::vector<SeenWindow> seen;
int layoutChanges = 0;

void NoteSeen(const WindowNode& node) {
    if (!node.visible || node.minimised) return;
    seen.push_back({node.handle,
                    VisibleArea(node, WindowPart::Client),
                    VisibleArea(node, WindowPart::Whole),
                    {node.client.left, node.client.top},
                    node.outer});
    for (const WindowNode* child : node.children) NoteSeen(*child);
}

void AddDecorationDamage(const RECT& outer) {
    AddScreenDamage(
        {outer.left - kShadowReach, outer.top - kShadowReach, outer.right + kShadowReach, outer.bottom + kShadowReach});
}

// Compares with what was seen before: moved pixels are copied, uncovered ones become invalid.
void FollowLayout(WindowNode& node, const std::vector<uint32_t>& before) {
    if (!node.visible || node.minimised) return;
    const Area client = VisibleArea(node, WindowPart::Client), whole = VisibleArea(node, WindowPart::Whole);
    const auto old =
        std::find_if(seen.begin(), seen.end(), [&](const SeenWindow& s) { return s.window == node.handle; });
    const POINT origin{node.client.left, node.client.top};
    Area kept;
    if (old != seen.end()) {
        const int dx = origin.x - old->origin.x, dy = origin.y - old->origin.y;
        kept = std::move(old->client);
        kept.Move(dx, dy);
        kept &= client;
        if ((dx || dy) && !before.empty()) {
            const ScreenPixels screen = GetScreenPixels();
            for (const Box& box : kept.Boxes()) {
                for (int y = box.y1; y < box.y2; ++y) {
                    const uint32_t* from = &before[size_t(y - dy) * size_t(screen.width) + size_t(box.x1 - dx)];
                    std::copy_n(from, box.x2 - box.x1, screen.pixels + y * screen.rowPixels + box.x1);
                }
                AddScreenDamage(RectOf(box));
            }
        }
    }
    Area uncovered = client;
    uncovered -= kept;
    uncovered.Move(-origin.x, -origin.y);
    if (!uncovered.IsEmpty()) {
        node.update |= uncovered;
        node.erasePending = true;
    }
    const bool frameChanged = old == seen.end() || old->outer != node.outer || !(old->whole == whole);
    if (frameChanged) node.framePending = true;
    if (frameChanged && DecorationOf(node) != Decoration::None) {
        AddDecorationDamage(node.outer);
        if (old != seen.end()) AddDecorationDamage(old->outer);
    }
    for (WindowNode* child : node.children) FollowLayout(*child, before);
}

}  // namespace

LayoutChange::LayoutChange() {
    if (layoutChanges++) return;
    SetWindowPlaceFinder(FindWindowPlace);
    seen.clear();
    for (const WindowNode* node : RootNode().children) NoteSeen(*node);
}

LayoutChange::~LayoutChange() {
    if (--layoutChanges) return;
    WindowPlacesChanged();

    // Pixels are copied from how the screen was, so that the order of the windows does not matter.
    const ScreenPixels screen = GetScreenPixels();
    std::vector<uint32_t> before;
    const bool anyMoved = std::any_of(seen.begin(), seen.end(), [](const SeenWindow& s) {
        const WindowNode* node = FindNode(s.window);
        return node && (node->client.left != s.origin.x || node->client.top != s.origin.y);
    });
    if (anyMoved && screen.pixels) {
        before.resize(size_t(screen.width) * size_t(screen.height));
        for (int y = 0; y < screen.height; ++y) {
            std::copy_n(screen.pixels + y * screen.rowPixels, screen.width, &before[size_t(y) * size_t(screen.width)]);
        }
        // A screen that shrank meanwhile no longer holds what lay outside it.
        for (SeenWindow& s : seen) s.client &= Box{0, 0, screen.width, screen.height};
    }
    for (WindowNode* node : std::vector(RootNode().children)) FollowLayout(*node, before);
    for (const SeenWindow& s : seen) {
        const WindowNode* node = FindNode(s.window);
        if (!node || !IsShown(*node)) AddDecorationDamage(s.outer);
    }
    seen.clear();

    // What no window covers shows the ground.
    Area bare(BoxOf(RootNode().client));
    for (const WindowNode* node : RootNode().children) {
        if (node->visible && !node->minimised) bare -= ShapeOf(*node);
    }
    for (const Box& box : bare.Boxes()) {
        for (int y = box.y1; y < std::min(box.y2, screen.height); ++y) {
            std::fill_n(screen.pixels + y * screen.rowPixels + box.x1, std::min(box.x2, screen.width) - box.x1,
                        look::Pixel(look::kGround));
        }
        AddScreenDamage(RectOf(box));
    }
}

// ---- Invalid areas ------------------------------------------------------------------------------------------------

void Invalidate(WindowNode& node, const Area& clientArea, bool erase) {
    Area area = clientArea;
    area &= Box{0, 0, node.client.right - node.client.left, node.client.bottom - node.client.top};
    if (area.IsEmpty()) return;
    node.update |= area;
    node.erasePending |= erase;
    for (WindowNode* child : node.children) {
        Area part = area;
        part.Move(node.client.left - child->client.left, node.client.top - child->client.top);
        Invalidate(*child, part, erase);
    }
}

namespace {

Area ClientArea(const WindowNode& node) {
    return Area(Box{0, 0, node.client.right - node.client.left, node.client.bottom - node.client.top});
}

// Drops what cannot be seen: it becomes invalid again when it is uncovered.
bool HasVisibleUpdate(WindowNode& node) {
    if (node.update.IsEmpty()) return false;
    Area seenArea = VisibleArea(node, WindowPart::Client);
    seenArea.Move(-node.client.left, -node.client.top);
    node.update &= seenArea;
    return !node.update.IsEmpty();
}

WindowNode* FirstInvalid(WindowNode& around, HWND only) {
    for (WindowNode* node : around.children) {
        if (!node->visible || node->minimised) continue;
        if ((!only || only == node->handle) && (node->framePending || HasVisibleUpdate(*node))) return node;
        if (WindowNode* inner = FirstInvalid(*node, only)) return inner;
    }
    return nullptr;
}

HRGN UpdateOnScreen(const WindowNode& node) {
    HRGN region = CreateRectRgn(0, 0, 0, 0);
    AreaOf(region) = node.update;
    AreaOf(region).Move(node.client.left, node.client.top);
    return region;
}

void EraseUpdate(HWND window) {
    WindowNode* node = FindNode(window);
    if (!node || !node->erasePending) return;
    HRGN region = UpdateOnScreen(*node);
    const HDC dc = GetUpdateDC(window, region);
    DeleteObject(region);
    const bool erased = SendMessage(window, WM_ERASEBKGND, reinterpret_cast<WPARAM>(dc), 0);
    ReleaseDC(window, dc);
    if ((node = FindNode(window))) node->erasePending = !erased;
}

}  // namespace

bool IsPaintingPending() {
    return FirstInvalid(RootNode(), nullptr) != nullptr;
}

HWND NextWindowToPaint(HWND only) {
    while (WindowNode* node = FirstInvalid(RootNode(), only)) {
        const HWND window = node->handle;
        if (node->framePending) {
            node->framePending = false;
            SendMessage(window, WM_NCPAINT, 1, 0);
            continue;
        }
        EraseUpdate(window);
        node = FindNode(window);
        if (node && !node->update.IsEmpty()) return window;
    }
    return nullptr;
}

BOOL InvalidateRect(HWND window, const RECT* area, BOOL erase) {
    if (!window) {
        for (WindowNode* node : RootNode().children) {
            Area part = area ? Area(BoxOf(*area)) : Area(BoxOf(node->client));
            Invalidate(*node, part.Move(-node->client.left, -node->client.top), erase);
        }
        return true;
    }
    WindowNode* node = FindNode(window);
    if (!node) return false;
    Invalidate(*node, area ? Area(BoxOf(*area)) : ClientArea(*node), erase);
    return true;
}

BOOL InvalidateRgn(HWND window, HRGN area, BOOL erase) {
    if (!area) return InvalidateRect(window, nullptr, erase);
    WindowNode* node = FindNode(window);
    if (!node) return false;
    Invalidate(*node, AreaOf(area), erase);
    return true;
}

BOOL ValidateRect(HWND window, const RECT* area) {
    WindowNode* node = FindNode(window);
    if (!node) return false;
    if (area) {
        node->update -= Area(BoxOf(*area));
    } else {
        node->update = {};
    }
    if (node->update.IsEmpty()) node->erasePending = false;
    return true;
}

BOOL ValidateRgn(HWND window, HRGN area) {
    WindowNode* node = FindNode(window);
    if (!node || !area) return ValidateRect(window, nullptr);
    node->update -= AreaOf(area);
    if (node->update.IsEmpty()) node->erasePending = false;
    return true;
}

BOOL GetUpdateRect(HWND window, RECT* out, BOOL erase) {
    if (erase) EraseUpdate(window);
    WindowNode* node = FindNode(window);
    if (!node) return false;
    const bool any = HasVisibleUpdate(*node);
    if (out) *out = RectOf(node->update.Bounds());
    return any;
}

int GetUpdateRgn(HWND window, HRGN out, BOOL erase) {
    if (!out) return ERROR_REGION;
    AreaOf(out) = GetUpdateRect(window, nullptr, erase) ? FindNode(window)->update : Area();
    return TypeOf(AreaOf(out));
}

HDC BeginPaint(HWND window, PAINTSTRUCT* paint) {
    WindowNode* node = FindNode(window);
    if (!node || !paint) return nullptr;
    HasVisibleUpdate(*node);
    EraseUpdate(window);
    if (!(node = FindNode(window))) return nullptr;
    HRGN region = UpdateOnScreen(*node);
    *paint = {GetUpdateDC(window, region), node->erasePending, RectOf(node->update.Bounds())};
    DeleteObject(region);
    node->update = {};
    node->erasePending = false;
    return paint->hdc;
}

BOOL EndPaint(HWND window, const PAINTSTRUCT* paint) {
    if (paint && paint->hdc) ReleaseDC(window, paint->hdc);
    return true;
}

BOOL UpdateWindow(HWND window) {
    if (!FindNode(window)) return false;
    if (NextWindowToPaint(window)) SendMessage(window, WM_PAINT, 0, 0);
    return true;
}

// ---- The picture that the user sees -------------------------------------------------------------------------------

namespace {

std::vector<uint32_t> composed;
RECT overlayDamage;
DWORD lastPresented = 0;

RECT Union(const RECT& a, const RECT& b) {
    if (a.left >= a.right || a.top >= a.bottom) return b;
    if (b.left >= b.right || b.top >= b.bottom) return a;
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

uint32_t Blend(uint32_t below, uint32_t above, float coverage) {
    uint32_t result = 0;
    for (int shift = 0; shift < 24; shift += 8) {
        const float a = float(below >> shift & 255), b = float(above >> shift & 255);
        result |= uint32_t(std::lrint(a + (b - a) * coverage)) << shift;
    }
    return result;
}

// Light that a soft shadow takes along one direction, between two edges.
float ShadowAlong(float at, float from, float to) {
    constexpr float kSoftness = 7 * 1.41421356f;
    return 0.5f * (std::erf((at - from) / kSoftness) - std::erf((at - to) / kSoftness));
}

struct Target {
    uint32_t* pixels;
    int width;
    Area open;  // what is not covered by windows in front
};

// The shadow, the dark line and the soft corners around a panel whose full pixels are already there.
void DrawSurround(const Target& target, const RECT& panel, Decoration decoration,
                  const std::function<uint32_t(int, int)>& colourAt) {
    const bool floating = decoration == Decoration::Floating;
    const int reach = floating ? kShadowReach : 0, corner = CornerOf(panel);
    Area ring(Box{panel.left - reach, panel.top - reach, panel.right + reach, panel.bottom + reach});
    ring -= RoundedArea(BoxOf(panel), corner, true, floating);
    ring &= target.open;
    constexpr float kStrength = 0.45f, kDrop = 3;
    std::vector<float> columns;
    for (int x = panel.left - reach; floating && x < panel.right + reach; ++x) {
        columns.push_back(ShadowAlong(float(x) + 0.5f, float(panel.left), float(panel.right)));
    }
    for (const Box& box : ring.Boxes()) {
        for (int y = box.y1; y < box.y2; ++y) {
            const float across =
                floating ? kStrength * ShadowAlong(float(y) + 0.5f - kDrop, float(panel.top), float(panel.bottom)) : 0;
            for (int x = box.x1; x < box.x2; ++x) {
                uint32_t& pixel = target.pixels[size_t(y) * size_t(target.width) + size_t(x)];
                // Distances inwards from the nearer edges; the dark line lies one pixel further out.
                const int inX = std::min(x - panel.left, panel.right - 1 - x),
                          inY = std::min(y - panel.top, panel.bottom - 1 - y);
                if (floating) {
                    pixel = Blend(pixel, 0, across * columns[size_t(x - panel.left + reach)]);
                    if (inX >= -1 && inY >= -1) {
                        pixel = Blend(pixel, look::Pixel(look::kOutline), CornerCoverage(inX + 1, inY + 1, corner + 1));
                    }
                }
                if (inX < 0 || inY < 0) continue;
                pixel = Blend(pixel, colourAt(x, y), CornerCoverage(inX, inY, corner));
            }
        }
    }
}

void DrawWindowSurrounds(Target& target, const WindowNode& around, const Area& open) {
    // Back to front: each one's shadow falls on what is there, but never on windows in front of it.
    for (auto node = around.children.rbegin(); node != around.children.rend(); ++node) {
        const WindowNode& window = **node;
        if (!window.visible || window.minimised) continue;
        const Decoration decoration = DecorationOf(window);
        Area free = open;
        for (auto front = node + 1; front != around.children.rend(); ++front) {
            if ((*front)->visible && !(*front)->minimised) free -= ShapeOf(**front);
        }
        Area inside = free;
        DrawWindowSurrounds(target, window, inside &= BoxOf(window.client));
        if (decoration == Decoration::None) continue;
        target.open = std::move(free);
        const RECT& panel = window.outer;
        DrawSurround(target, panel, decoration, [&](int x, int y) {
            const int inset = CornerInset(std::min(y - panel.top, panel.bottom - 1 - y), CornerOf(panel));
            x = std::clamp(x, panel.left + inset, panel.right - 1 - inset);
            return target.pixels[size_t(y) * size_t(target.width) + size_t(x)];
        });
    }
}

void DrawOverlay(Target& target, const Overlay& overlay, const Box& part) {
    if (!overlay.Pixels()) return;  // memory is short
    const RECT& panel = overlay.Place();
    const int width = panel.right - panel.left;
    Area inside = RoundedArea(BoxOf(panel), CornerOf(panel), true, true);
    inside &= part;
    const auto colourAt = [&](int x, int y) { return overlay.Pixels()[(y - panel.top) * width + x - panel.left]; };
    for (const Box& box : inside.Boxes()) {
        for (int y = box.y1; y < box.y2; ++y) {
            std::copy_n(overlay.Pixels() + ptrdiff_t(y - panel.top) * width + box.x1 - panel.left, box.x2 - box.x1,
                        &target.pixels[size_t(y) * size_t(target.width) + size_t(box.x1)]);
        }
    }
    target.open = Area(part);
    DrawSurround(target, panel, Decoration::Floating, colourAt);
}

void DrawOutline(Target& target, const RECT& rect, const Box& part) {
    Area line(Box{rect.left, rect.top, rect.right, rect.bottom});
    line -= Area(Box{rect.left + 2, rect.top + 2, rect.right - 2, rect.bottom - 2});
    line &= part;
    for (const Box& box : line.Boxes()) {
        for (int y = box.y1; y < box.y2; ++y) {
            for (int x = box.x1; x < box.x2; ++x)
                target.pixels[size_t(y) * size_t(target.width) + size_t(x)] = look::Pixel(look::kAccentLine);
        }
    }
}

void Compose(const RECT& part) {
    const ScreenPixels screen = GetScreenPixels();
    composed.resize(size_t(screen.width) * size_t(screen.height));
    const Box box = Intersection(BoxOf(part), {0, 0, screen.width, screen.height});
    if (IsEmpty(box)) return;
    for (int y = box.y1; y < box.y2; ++y) {
        std::copy_n(screen.pixels + y * screen.rowPixels + box.x1, box.x2 - box.x1,
                    &composed[size_t(y) * size_t(screen.width) + size_t(box.x1)]);
    }
    Target target{composed.data(), screen.width, {}};
    DrawWindowSurrounds(target, RootNode(), Area(box));
    for (const Overlay* overlay : Overlays()) DrawOverlay(target, *overlay, box);
    for (const RECT& outline : ShownOutline()) DrawOutline(target, outline, box);
}

}  // namespace

void ChangeOverlay(const RECT& area) {
    overlayDamage = Union(overlayDamage, {area.left - kShadowReach, area.top - kShadowReach, area.right + kShadowReach,
                                          area.bottom + kShadowReach});
}

void PresentScreen(bool atOnce) {
    if (!GetScreenPixels().pixels) return;
    if (!atOnce) {
        const DWORD since = GetTickCount() - lastPresented;
        if (since < 16 || (since < 100 && IsPaintingPending())) return;
    }
    RECT damage{};
    TakeScreenDamage(&damage);
    damage = Union(damage, std::exchange(overlayDamage, {}));
    lastPresented = GetTickCount();
    const ScreenPixels screen = GetScreenPixels();
    const RECT part = RectOf(Intersection(BoxOf(damage), {0, 0, screen.width, screen.height}));
    if (part.left >= part.right || part.top >= part.bottom) return;
    Compose(part);
    HostBackend().Present({composed.data(), screen.width, screen.width, screen.height}, part);
}

HostPicture ComposeScreen() {
    const ScreenPixels screen = GetScreenPixels();
    Compose({0, 0, screen.width, screen.height});
    return {screen.width, screen.height, composed};
}

}  // namespace host
