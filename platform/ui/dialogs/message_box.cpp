// A message with its sign and its answers.
#include "platform/ui/dialogs/widgets.h"

namespace host {

using namespace look;

namespace {

struct Answer {
    const char* text;
    int id;
};

std::vector<Answer> AnswersOf(UINT type) {
    switch (type & 0xF) {
        case MB_OKCANCEL: return {{"OK", IDOK}, {"Cancel", IDCANCEL}};
        case MB_YESNOCANCEL: return {{"Yes", IDYES}, {"No", IDNO}, {"Cancel", IDCANCEL}};
        case MB_YESNO: return {{"Yes", IDYES}, {"No", IDNO}};
    }
    return {{"OK", IDOK}};
}

std::optional<Glyph> IconOf(UINT type) {
    switch (type & 0xF0) {
        case MB_ICONERROR: return Glyph::Stop;
        case MB_ICONQUESTION: return Glyph::Question;
        case MB_ICONWARNING: return Glyph::Caution;
        case MB_ICONINFORMATION: return Glyph::Note;
    }
    return {};
}

}  // namespace

int MessageBoxA(HWND, const char* text, const char* title, UINT type) {
    constexpr int kMostWidth = 420;
    const std::string_view message = text ? text : "";
    const size_t split = FirstSentence(message);
    const std::vector<std::string> first = WrapLabel(message.substr(0, split), kMostWidth, true);
    const std::vector<std::string> rest =
        split < message.size() ? WrapLabel(message.substr(split), kMostWidth) : std::vector<std::string>();

    const std::vector<Answer> answers = AnswersOf(type);
    const auto icon = IconOf(type);
    const int left = icon ? 68 : 20;
    int width = 220, buttons = 2 * kDialogMargin + int(answers.size()) * (kButtonWidth + kButtonGap);
    for (const std::string& line : first) width = std::max(width, LabelWidth(line, TextSize::Normal, true));
    for (const std::string& line : rest) width = std::max(width, LabelWidth(line));
    width = std::max(std::min(width, kMostWidth) + left + 20, buttons);  // long names are cut off
    const int lines = int(first.size() + rest.size());
    const int height = std::max(52, 20 + lines * kTextLine) + 20 + kButtonHeight + kDialogMargin;

    DialogBox box(title ? title : "Error", width, height);
    box.message = message;
    if (icon) {
        box.Add<Picture>(RECT{20, 14, 52, 46},
                         [glyph = *icon](HDC dc, const RECT& rect) { DrawGlyph(dc, glyph, rect.left, rect.top, 32); });
    }
    int y = 12;
    for (const std::string& line : first) {
        box.Add<Label>(RECT{left, y, width - 16, y + kTextLine}, line, kText, true);
        y += kTextLine;
    }
    for (const std::string& line : rest) {
        box.Add<Label>(RECT{left, y, width - 16, y + kTextLine}, line, kTextSecondary);
        y += kTextLine;
    }
    std::vector<std::string> texts;
    for (const Answer& answer : answers) texts.push_back(answer.text);
    box.AddButtons(texts);
    const int answer = box.Run();
    if (answer >= 0) return answers[size_t(answer)].id;
    return answers.size() == 1 ? IDOK : answers.back().id;
}

}  // namespace host
