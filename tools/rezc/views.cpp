#include <algorithm>

#include "tools/rezc/records.h"

namespace rezc {

namespace {

// What the panes and windows of the class library and of the program understand.
constexpr std::string_view kProperties[] = {"align",  "bars", "border",  "bounds",   "close",    "cmd",
                                            "double", "font", "group",   "grow",     "kind",     "limits",
                                            "menu",   "name", "picture", "pictures", "range",    "required",
                                            "row",    "size", "title",   "value",    "vertical", "zoom"};

// One field of the compiled text: tabs and line ends separate.
std::string Escaped(const std::string& text) {
    std::string out;
    for (const char c : text) {
        if (c == '\t')
            out += "\\t";
        else if (c == '\r' || c == '\n')
            out += "\\n";
        else if (c == '\\')
            out += "\\\\";
        else
            out += c;
    }
    return out;
}

std::string Property(const Line& line, size_t at, size_t end) {
    const std::string& key = line.Plain(at);
    if (std::ranges::find(kProperties, key) == std::end(kProperties)) line.Fail("unknown property " + key);
    if (at + 1 >= end) line.Fail("the value of " + key + " is missing");
    return "\t" + key + "=" + Escaped(line.words[at + 1].text);
}

template <typename... Numbers>
std::string Fields(Numbers... numbers) {
    std::string out;
    ((out += "\t" + std::to_string(numbers)), ...);
    return out;
}

// 1 CButton "OK" cmd 100 in 3 hidden 236,86 70x20
std::string Pane(const Line& line, int view) {
    if (line.Count() < 4) line.Fail("a pane has a number, a class, a place and a size");
    const size_t end = line.Count() - 2;
    const auto [left, top] = line.Pair(end, ',');
    const auto [width, height] = line.Pair(end + 1, 'x');

    constexpr int kVisible = 1, kActive = 2, kFixedLeft = 0, kFixedTop = 2;
    int id = view * 256 + line.Number(0), enclosure = 0, h = kFixedLeft, v = kFixedTop, flags = kVisible | kActive;
    std::string properties;
    size_t at = 2;
    if (line.words[at].quoted) properties = "\ttext=" + Escaped(line.Text(at++));
    while (at < end) {
        const std::string& key = line.Plain(at);
        if (key == "hidden" || key == "inactive") {
            flags &= key == "hidden" ? ~kVisible : ~kActive;
            ++at;
            continue;
        }
        if (key == "in")
            enclosure = view * 256 + line.Number(at + 1);
        else if (key == "id")
            id = line.Number(at + 1);
        else if (key == "h")
            h = line.Number(at + 1);
        else if (key == "v")
            v = line.Number(at + 1);
        else
            properties += Property(line, at, end);
        at += 2;
    }
    return std::to_string(id) + "\t" + line.Plain(1) + Fields(enclosure, left, top, width, height, h, v, flags) +
           properties + "\n";
}

}  // namespace

// view SetName 224 window CDialog dialog 320x120 auto title "Name" { one pane a line }
void ResourceSet::CompileView(const Line& line) {
    const int number = line.Number(2);
    const std::string &windowClass = line.Plain(4), &kind = line.Plain(5), &place = line.Plain(7);
    if (line.Plain(3) != "window") line.Fail("the class of the window is missing");
    if (kind != "dialog" && kind != "float" && kind != "plain") line.Fail("unknown kind of window " + kind);
    const auto [width, height] = line.Pair(6, 'x');
    if (place != "auto") line.Pair(7, ',');

    std::string text =
        "1\t" + std::to_string(number) + "\t" + kind + "\t" + windowClass + Fields(width, height) + "\t" + place;
    for (size_t at = 8; at < line.Count(); at += 2) text += Property(line, at, line.Count());
    text += "\n";
    int expected = 1;
    for (const Line& pane : line.block) {
        if (pane.Number(0) != expected++) pane.Fail("items have to stand in order");
        text += Pane(pane, number);
    }
    Add('CVue', nextViewId++, line, {text.begin(), text.end()}, line.Plain(1));
}

}  // namespace rezc
