// Builds a window and its panes from a view resource: lines of text, one for the window and one for each pane.
#pragma once

#include <initializer_list>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "macshim/toolbox_types.h"

class CBureaucrat;
class CWindow;

// What the resource says of one pane. A key that is absent leaves the caller's value.
struct ViewItem {
    int32_t id = 0;
    std::string className;
    int32_t enclosure = 0;  // id of the pane around it, 0 = the window
    int32_t left = 0, top = 0, width = 0, height = 0;
    int16_t hSizing = 0, vSizing = 0;
    int32_t flags = 0;
    std::map<std::string, std::string, std::less<>> properties;

    bool Has(std::string_view key) const { return properties.contains(key); }
    std::string_view GetText(std::string_view key) const;
    void GetText(std::string_view key, Str255 out) const;
    int32_t GetNumber(std::string_view key, int32_t otherwise) const;
    void GetShorts(std::string_view key, std::initializer_list<int16_t*> values) const;  // separated by commas
};

// The supervisor directs the window and all its panes. Fails with CException when the view is missing or damaged.
std::unique_ptr<CWindow> LoadView(std::string_view name, CBureaucrat* supervisor);
std::unique_ptr<CWindow> BuildView(std::string_view source, CBureaucrat* supervisor);

void RegisterViewClasses();  // the library's own
