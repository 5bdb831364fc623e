// Message boxes, file and colour dialogs, and the small box of fields for everything else.
#include <algorithm>
#include <ctime>

#include "platform/files.h"
#include "platform/locale.h"
#include "platform/ui/widgets.h"
#include "platform/ui/window.h"

namespace host {

using namespace look;

// ---- Messages -----------------------------------------------------------------------------------------------------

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
    width = std::max(width + left + 20, buttons);
    const int lines = int(first.size() + rest.size());
    const int height = std::max(52, 20 + lines * kTextLine) + 20 + kButtonHeight + kDialogMargin;

    DialogBox box(title ? title : "Error", width, height);
    if (icon) {
        box.Add<Picture>(RECT{20, 14, 52, 46},
                         [glyph = *icon](HDC dc, const RECT& rect) { DrawGlyph(dc, glyph, rect.left, rect.top, 32); });
    }
    int y = 12;
    for (const std::string& line : first) {
        box.Add<Label>(RECT{left, y, width, y + kTextLine}, line, kText, true);
        y += kTextLine;
    }
    for (const std::string& line : rest) {
        box.Add<Label>(RECT{left, y, width, y + kTextLine}, line, kTextSecondary);
        y += kTextLine;
    }
    std::vector<std::string> texts;
    for (const Answer& answer : answers) texts.push_back(answer.text);
    box.AddButtons(texts);
    const int answer = box.Run();
    if (answer >= 0) return answers[size_t(answer)].id;
    return answers.size() == 1 ? IDOK : answers.back().id;
}

// ---- A box of fields ----------------------------------------------------------------------------------------------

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
            case DialogItem::Text: widget = &box.Add<LineEdit>(field, item.text); break;
            case DialogItem::Number: {
                auto& edit =
                    box.Add<LineEdit>(RECT{field.left, y, field.left + 80, field.bottom}, std::to_string(item.value));
                edit.accepts = [](int c) { return (c >= '0' && c <= '9') || c == '-'; };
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
        if (item.kind == DialogItem::Text) item.text = static_cast<LineEdit*>(widgets[i])->text;
        if (item.kind == DialogItem::Number) {
            const int value = std::atoi(static_cast<LineEdit*>(widgets[i])->text.c_str());
            item.value = item.minimum < item.maximum ? std::clamp(value, item.minimum, item.maximum) : value;
        }
        if (item.kind == DialogItem::Check) item.value = widgets[i]->state.on;
        if (item.kind == DialogItem::Choice) item.value = static_cast<DropDown*>(widgets[i])->chosen;
    }
    return answer;
}

// ---- Files --------------------------------------------------------------------------------------------------------

namespace {

std::string SizeText(uint64_t bytes) {
    char text[32];
    if (bytes < 10'000) {
        std::snprintf(text, sizeof text, "%d B", int(bytes));
    } else if (bytes < 10'000'000) {
        std::snprintf(text, sizeof text, "%d KB", int(bytes / 1024));
    } else {
        std::snprintf(text, sizeof text, "%d MB", int(std::min<uint64_t>(bytes >> 20, 999'999)));
    }
    return text;
}

std::string DateText(time_t time) {
    static constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                              "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    struct tm parts;
    localtime_r(&time, &parts);
    return std::to_string(parts.tm_mday) + " " + kMonths[parts.tm_mon];
}

std::string Joined(const std::string& folder, const std::string& name) {
    const bool full = name.size() > 1 && (name[1] == ':' || name[0] == '\\');
    if (full || folder.empty()) return name;
    return folder.ends_with('\\') ? folder + name : folder + "\\" + name;
}

bool IsFolder(const std::string& path) {
    const DWORD attributes = GetFileAttributesA(path.c_str());
    return attributes != INVALID_FILE_ATTRIBUTES && attributes & FILE_ATTRIBUTE_DIRECTORY;
}

std::string FolderOf(const std::string& path) {
    const size_t slash = path.rfind('\\');
    if (slash == std::string::npos) return path;
    return path.substr(0, slash == 2 ? 3 : slash);  // "C:\" keeps its slash
}

class FileBox {
  public:
    FileBox(FileDialog& dialog, bool saving)
        : dialog(dialog),
          saving(saving),
          box(dialog.title.empty() ? saving ? "Save As" : "Open" : dialog.title, 428, 300) {
        folder = IsFolder(dialog.folder) ? FullPath(dialog.folder) : CurrentDirectory();
        places = &box.Add<DropDown>(RECT{12, 10, 416, 34}, std::vector<std::string>(), 0);
        places->changed = [this] { GoTo(places->choices[size_t(places->chosen)]); };
        list = &box.Add<ListBox>(RECT{12, 42, 416, 210});
        list->changed = [this] { NameChosen(); };
        list->opened = [this] { box.End(0); };
        name = &box.Add<LineEdit>(RECT{12, 220, 248, 244}, dialog.name);
        std::vector<std::string> lines;
        for (const FileFilter& filter : dialog.filters) lines.push_back(filter.description);
        kinds = &box.Add<DropDown>(RECT{256, 220, 416, 244}, lines,
                                   std::clamp(dialog.filter, 0, std::max(0, int(lines.size()) - 1)));
        kinds->changed = [this] { Fill(); };
        kinds->state.disabled = lines.empty();
        box.AddButtons({saving ? "Save" : "Open", "Cancel"});
        box.SetFocus(*name);
        box.mayEnd = [this](int answer) { return answer != 0 || Accept(); };
        Fill();
    }

    bool Run() {
        if (box.Run() != 0) return false;
        dialog.filter = kinds->chosen;
        return true;
    }

  private:
    const FileFilter* Filter() const {
        const size_t index = size_t(kinds->chosen);
        return index < dialog.filters.size() ? &dialog.filters[index] : nullptr;
    }

    bool IsShown(const std::string& path, const std::string& fileName) const {
        if (dialog.accepts && !dialog.accepts(path)) return false;
        const FileFilter* filter = Filter();
        if (!filter || filter->extensions.empty()) return true;
        const size_t point = fileName.rfind('.');
        const std::string_view extension =
            point == std::string::npos ? "" : std::string_view(fileName).substr(point + 1);
        return std::any_of(filter->extensions.begin(), filter->extensions.end(),
                           [&](const std::string& each) { return EqualIgnoringCase(each, extension); });
    }

    void Fill() {
        std::vector<ListRow> folders, files;
        WIN32_FIND_DATAA found;
        const HANDLE search = FindFirstFileA(Joined(folder, "*.*").c_str(), &found);
        if (search != INVALID_HANDLE_VALUE) {
            do {
                const std::string each = found.cFileName;
                if (each == "." || each == ".." || found.dwFileAttributes & FILE_ATTRIBUTE_HIDDEN) continue;
                if (found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) {
                    folders.push_back({each, "", "", true});
                } else if (IsShown(Joined(folder, each), each)) {
                    files.push_back({each, SizeText(found.size), DateText(found.lastWriteTime), false});
                }
            } while (FindNextFileA(search, &found));
            FindClose(search);
        }
        folders.insert(folders.end(), files.begin(), files.end());
        list->SetRows(std::move(folders));

        // The folder and those around it.
        places->choices.clear();
        for (std::string each = folder;; each = FolderOf(each)) {
            places->choices.push_back(each);
            if (each.size() <= 3) break;
        }
        places->chosen = 0;
    }

    void GoTo(const std::string& path) {
        folder = path;
        Fill();
    }

    void NameChosen() {
        const ListRow& row = list->rows[size_t(list->chosen)];
        if (!row.folder || !saving) name->SetText(row.text);
    }

    // The typed or chosen name: a folder is opened, a file is the answer.
    bool Accept() {
        std::string typed = name->text;
        if (list->state.focused && list->chosen >= 0 && list->rows[size_t(list->chosen)].folder)
            typed = list->rows[size_t(list->chosen)].text;
        typed.erase(0, typed.find_first_not_of(' '));
        typed.erase(typed.find_last_not_of(' ') + 1);
        if (typed.empty()) return false;
        std::string path = FullPath(Joined(folder, typed));
        if (IsFolder(path)) {
            GoTo(path);
            name->SetText(saving ? dialog.name : "");
            return false;
        }
        if (saving) {
            const FileFilter* filter = Filter();
            const std::string last = path.substr(path.rfind('\\') + 1);
            if (filter && !filter->extensions.empty() && last.find('.') == std::string::npos)
                path += "." + filter->extensions.front();
        }
        const bool exists = FileExists(path.c_str());
        const std::string shown = "\"" + path.substr(path.rfind('\\') + 1) + "\"";
        if (saving && !IsFolder(FolderOf(path))) {
            MessageBoxA(nullptr, ("There is no folder " + FolderOf(path) + ".").c_str(), box.title.c_str(),
                        MB_ICONWARNING);
            return false;
        }
        if (saving && exists) {
            const std::string question = "Replace " + shown + "? The file that has this name now will be lost.";
            if (MessageBoxA(nullptr, question.c_str(), box.title.c_str(), MB_YESNO | MB_ICONWARNING) != IDYES)
                return false;
        }
        if (!saving && !exists) {
            MessageBoxA(nullptr, (shown + " cannot be found.").c_str(), box.title.c_str(), MB_ICONWARNING);
            return false;
        }
        dialog.path = path;
        return true;
    }

    FileDialog& dialog;
    const bool saving;
    DialogBox box;
    std::string folder;
    DropDown *places, *kinds;
    ListBox* list;
    LineEdit* name;
};

BOOL AskFileName(OPENFILENAMEA* record, bool saving) {
    if (!record || !record->lpstrFile || !record->nMaxFile) return false;
    FileDialog dialog;
    if (record->lpstrTitle) dialog.title = record->lpstrTitle;
    const std::string given = record->lpstrFile;
    const size_t slash = given.rfind('\\');
    dialog.name = slash == std::string::npos ? given : given.substr(slash + 1);
    dialog.folder = record->lpstrInitialDir      ? record->lpstrInitialDir
                    : slash == std::string::npos ? ""
                                                 : FolderOf(given);
    for (const char* at = record->lpstrFilter; at && *at;) {
        FileFilter filter{at, {}};
        at += filter.description.size() + 1;
        const std::string patterns = at;
        at += patterns.size() + 1;
        for (size_t from = 0; from < patterns.size();) {
            const size_t end = std::min(patterns.find(';', from), patterns.size()), point = patterns.rfind('.', end);
            const std::string extension = patterns.substr(point + 1, end - point - 1);
            if (extension != "*" && point != std::string::npos && point >= from) filter.extensions.push_back(extension);
            from = end + 1;
        }
        dialog.filters.push_back(std::move(filter));
    }
    dialog.filter = int(record->nFilterIndex) - 1;
    if (!(saving ? AskForFileToSave(dialog) : AskForFileToOpen(dialog))) return false;

    std::string path = dialog.path;
    const size_t start = path.rfind('\\') + 1;
    if (saving && record->lpstrDefExt && path.find('.', start) == std::string::npos)
        path += std::string(".") + record->lpstrDefExt;
    if (path.size() >= record->nMaxFile) {
        MessageBoxA(nullptr, "The name of this file and its folders is too long.", nullptr, MB_ICONERROR);
        return false;
    }
    path.copy(record->lpstrFile, path.size());
    record->lpstrFile[path.size()] = 0;
    record->nFileOffset = WORD(start);
    const size_t point = path.rfind('.');
    record->nFileExtension = point == std::string::npos || point < start ? 0 : WORD(point + 1);
    record->nFilterIndex = DWORD(dialog.filter + 1);
    if (record->lpstrFileTitle && record->nMaxFileTitle) {
        const size_t length = path.copy(record->lpstrFileTitle, record->nMaxFileTitle - 1, start);
        record->lpstrFileTitle[length] = 0;
    }
    return true;
}

}  // namespace

bool AskForFileToOpen(FileDialog& dialog) {
    return FileBox(dialog, false).Run();
}
bool AskForFileToSave(FileDialog& dialog) {
    return FileBox(dialog, true).Run();
}
BOOL GetOpenFileNameA(OPENFILENAMEA* dialog) {
    return AskFileName(dialog, false);
}
BOOL GetSaveFileNameA(OPENFILENAMEA* dialog) {
    return AskFileName(dialog, true);
}

// ---- Colours ------------------------------------------------------------------------------------------------------

namespace {

// A strip of one component, from none to all of it, in the colours that it would give.
class ComponentSlider : public Widget {
  public:
    ComponentSlider(const RECT& rect, COLORREF& colour, int shift) : Widget(rect), colour(colour), shift(shift) {}

    void Draw(HDC dc) override {
        const int width = rect.right - rect.left, top = (rect.top + rect.bottom) / 2 - 6;
        for (int x = 0; x < width; ++x) {
            FillSolid(dc, {rect.left + x, top, rect.left + x + 1, top + 12}, With(x * 255 / (width - 1)));
        }
        const int x = rect.left + Value() * (width - 1) / 255;
        FillRounded(dc, {x - 5, top - 2, x + 5, top + 14}, 3, state.pressed ? kAccentLine : kSliderThumb);
    }
    bool TakesFocus() const override { return true; }
    void Press(POINT place, int) override { Drag(place); }
    void Drag(POINT place) override { Set((place.x - rect.left) * 255 / (rect.right - rect.left - 1)); }
    bool Key(int key) override {
        const int step = key == VK_LEFT || key == VK_DOWN ? -1 : key == VK_RIGHT || key == VK_UP ? 1 : 0;
        if (step) Set(Value() + step);
        return step;
    }
    void Set(int value) {
        colour = With(std::clamp(value, 0, 255));
        if (changed) changed();
    }
    int Value() const { return int(colour >> shift & 255); }
    std::function<void()> changed;

  private:
    COLORREF With(int value) const { return (colour & ~(COLORREF(255) << shift)) | COLORREF(value) << shift; }
    COLORREF& colour;
    int shift;
};

}  // namespace

BOOL ChooseColorA(CHOOSECOLORA* dialog) {
    if (!dialog) return false;
    COLORREF colour = dialog->Flags & CC_RGBINIT ? dialog->rgbResult & 0xFFFFFF : 0xFFFFFF;
    const COLORREF before = colour;
    DialogBox box(dialog->title ? dialog->title : "Color", 388, 196);
    constexpr const char* kNames[] = {"Red", "Green", "Blue"};
    ComponentSlider* sliders[3];
    LineEdit* numbers[3];
    for (int i = 0; i < 3; ++i) {
        const int y = 16 + i * 32;
        box.Add<Label>(RECT{16, y, 60, y + 24}, kNames[i], kTextSecondary, false, Align::Right);
        sliders[i] = &box.Add<ComponentSlider>(RECT{74, y, 234, y + 24}, colour, 8 * i);
        numbers[i] = &box.Add<LineEdit>(RECT{248, y, 292, y + 24}, std::to_string(sliders[i]->Value()));
        numbers[i]->accepts = [](int c) { return c >= '0' && c <= '9'; };
        sliders[i]->changed = [&, i] {
            numbers[i]->text = std::to_string(sliders[i]->Value());
            if (dialog->changed) dialog->changed(colour);
        };
        numbers[i]->changed = [&, i] {
            const std::string typed = numbers[i]->text;
            sliders[i]->Set(std::atoi(typed.c_str()));
            numbers[i]->text = std::atoi(typed.c_str()) > 255 ? "255" : typed;
        };
    }
    box.Add<Picture>(RECT{308, 16, 372, 104}, [&](HDC dc, const RECT& rect) {
        FillRounded(dc, rect, kFieldCorner, colour);
        FillSolid(dc, {rect.left, rect.bottom - 20, rect.right, rect.bottom}, before);
        FrameRounded(dc, rect, kFieldCorner, kFieldLine);
    });
    box.AddButtons({"OK", "Cancel"});
    box.corner = dialog->place;
    if (box.Run() != 0) return false;
    dialog->rgbResult = colour;
    return true;
}

}  // namespace host
