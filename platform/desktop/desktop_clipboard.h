// The clipboard that the desktop's programs share, behind the program's own.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace host {

struct Clipping {
    std::string text;  // UTF-8, lines end in LF
    std::string png;
    bool operator==(const Clipping&) const = default;
};

class DesktopClipboard {
  public:
    virtual ~DesktopClipboard() = default;
    virtual void Offer(Clipping clipping) = 0;
    // What another program offers now. Nothing when it is this program's, or known not to have changed.
    virtual std::optional<Clipping> Fetch() = 0;
};

std::unique_ptr<DesktopClipboard> MakeXClipboard();     // null without an X display
void UseDesktopClipboard(DesktopClipboard* clipboard);  // null: the program's clipboard stands alone

// For the host's own text fields, which take any script.
void CopyText(std::string_view utf8);
std::string TextToPaste();

}  // namespace host
