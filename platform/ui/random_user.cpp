#include "platform/ui/random_user.h"

#include "platform/ui/overlay.h"
#include "platform/ui/theme.h"

namespace host {

namespace {

constexpr std::string_view kAvoided[] = {"Exit", "Quit", "Help"};
constexpr const char* kKeys[] = {"return", "escape", "escape", "tab",  "delete", "ctrl+z", "left",    "right",
                                 "space",  "1",      "2",      "3",    "4",      "r",      "t",       "s",
                                 "w",      "z",      "up",     "down", "home",   "pageup", "pagedown"};
constexpr const char* kNumbers[] = {"0", "3", "-7", "0.5", "40", "99999999999", "x"};

std::string Place(POINT place) {
    return " " + std::to_string(place.x) + " " + std::to_string(place.y);
}

POINT MiddleOf(const RECT& rect) {
    return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

bool IsAvoided(const std::string& text) {
    return std::ranges::any_of(kAvoided, [&](std::string_view word) { return text.find(word) != text.npos; });
}

}  // namespace

std::string RandomUser::NextLine(const std::vector<ShownControl>& shown, SIZE screen) {
    if (!Overlays().empty()) {
        const Overlay& front = *Overlays().back();
        if (!front.title.empty() || front.texts.empty() || Below(8) == 0) return "key escape";
        const auto [item, rect] = OneOf(front.texts);
        return IsAvoided(item) ? "key escape" : "click" + Place(MiddleOf(rect));
    }

    const auto asksToQuit = [](const ShownControl& control) {
        return control.text.starts_with("Quit") && control.text.ends_with('?');
    };
    if (std::ranges::any_of(shown, asksToQuit)) return "key escape";

    constexpr int kMenusWidth = 460, kReach = 200, kPatience = 20;
    const POINT anywhere = {screen.cx / 4 + Below(screen.cx / 2), look::kMenuBarHeight + Below(screen.cy * 3 / 4)};
    if (patience > 0) return --patience, "move" + Place(anywhere);
    const ShownControl control = shown.empty() ? ShownControl{} : OneOf(shown);
    const POINT from = Below(3) == 0 || shown.empty() || IsAvoided(control.text) ? anywhere : MiddleOf(control.rect);
    const POINT to = {from.x + Below(kReach) - kReach / 2, from.y + Below(kReach) - kReach / 2};
    const std::string lines[] = {
        "click" + Place({Below(kMenusWidth), look::kMenuBarHeight / 2}),
        "click" + Place({Below(kMenusWidth), look::kMenuBarHeight / 2}),
        "click" + Place(from),
        "click" + Place(from),
        "click" + Place(from) + " 2",
        "drag" + Place(from) + Place(to) + " 2",
        std::string("key ") + OneOf(kKeys),
        std::string("text ") + OneOf(kNumbers),
    };
    const std::string line = OneOf(lines);
    if (line == "key escape") patience = kPatience;
    return line;
}

}  // namespace host
