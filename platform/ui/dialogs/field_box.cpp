// The small box of labelled fields, for whatever has no dialog of its own.
#include "platform/locale.h"
#include "platform/ui/dialogs/widgets.h"

namespace host {

using namespace look;

int RunDialog(const std::string& title, std::vector<DialogItem>& items, const std::vector<std::string>& buttons) {
    int labels = 0, fields = 160, height = kDialogMargin;
    for (const DialogItem& item : items) {
        const int width = LabelWidth(item.label);
        if (item.kind == DialogItem::Text || item.kind == DialogItem::Number || item.kind == DialogItem::Choice) {
            labels = std::max(labels, width + 10);
        } else {
            fields = std::max(fields, std::min(width + 30, 400));
        }
        for (const std::string& choice : item.choices) fields = std::max(fields, LabelWidth(choice) + 34);
        height += kFieldHeight + kDialogRowGap;
    }
    const int column = kDialogMargin + labels, width = std::max(column + fields + kDialogMargin, 320);
    DialogBox box(title, width, height + kButtonHeight + 2 * kDialogMargin);

    std::vector<Widget*> widgets;
    int y = kDialogMargin;
    for (DialogItem& item : items) {
        const RECT field{column, y, width - kDialogMargin, y + kFieldHeight};
        const bool hasLabel =
            item.kind == DialogItem::Text || item.kind == DialogItem::Number || item.kind == DialogItem::Choice;
        if (hasLabel && !item.label.empty()) {
            box.Add<Label>(RECT{kDialogMargin, y, column - 10, y + kFieldHeight}, item.label, kTextSecondary, false,
                           Align::Right);
        }
        Widget* widget = nullptr;
        switch (item.kind) {
            case DialogItem::Label:
            case DialogItem::Heading:
                widget = &box.Add<Label>(RECT{kDialogMargin, y, width - kDialogMargin, y + kFieldHeight}, item.label,
                                         kText, item.kind == DialogItem::Heading);
                break;
            case DialogItem::Text: widget = &box.Add<LineEdit>(field, Utf8FromWindows(item.text)); break;
            case DialogItem::Number: {
                auto& edit =
                    box.Add<LineEdit>(RECT{field.left, y, field.left + 80, field.bottom}, std::to_string(item.value));
                edit.accepts = [](char32_t c) { return (c >= '0' && c <= '9') || c == '-'; };
                widget = &edit;
                break;
            }
            case DialogItem::Check: widget = &box.Add<CheckBox>(field, item.label, item.value); break;
            case DialogItem::Choice: widget = &box.Add<DropDown>(field, item.choices, item.value); break;
            case DialogItem::Button: {
                const int buttonWidth = std::max(kButtonWidth, LabelWidth(item.label) + 24);
                widget =
                    &box.Add<Button>(RECT{field.left, y, field.left + buttonWidth, field.bottom}, item.label, [&item] {
                        if (item.onPress) item.onPress(item);
                    });
                break;
            }
        }
        widget->state.disabled = !item.enabled;
        widgets.push_back(widget);
        y += kFieldHeight + kDialogRowGap;
    }
    box.AddButtons(buttons);
    const int answer = box.Run();
    if (answer < 0) return answer;
    for (size_t i = 0; i < items.size(); ++i) {
        DialogItem& item = items[i];
        if (item.kind == DialogItem::Text) item.text = WindowsFromUtf8(static_cast<LineEdit*>(widgets[i])->Text());
        if (item.kind == DialogItem::Number) {
            const int value = std::atoi(static_cast<LineEdit*>(widgets[i])->Text().c_str());
            item.value = item.minimum < item.maximum ? std::clamp(value, item.minimum, item.maximum) : value;
        }
        if (item.kind == DialogItem::Check) item.value = widgets[i]->state.on;
        if (item.kind == DialogItem::Choice) item.value = static_cast<DropDown*>(widgets[i])->chosen;
    }
    return answer;
}

}  // namespace host
