// Choosing a file. The user reads and types the host's paths; the program gets Windows paths.
#include <algorithm>
#include <ctime>

#include "platform/files.h"
#include "platform/host_names.h"
#include "platform/locale.h"
#include "platform/programs.h"
#include "platform/ui/dialogs/widgets.h"

namespace host {

using namespace look;

namespace {

constexpr char kTooLong[] = "The name of this file and its folders is too long.";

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
    return folder.ends_with('\\') ? folder + name : folder + "\\" + name;
}

std::string NameOf(const std::string& path) {
    return path.substr(path.rfind('\\') + 1);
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

std::string lastFolder;  // in which the user has chosen a file

std::string StartFolder(const std::string& wanted) {
    const std::vector<std::string> documents = RecentDocuments();
    for (const std::string& folder : {wanted, lastFolder, documents.empty() ? "" : FolderOf(documents.back())})
        if (IsFolder(folder)) return CanonicalPath(folder);
    return CurrentDirectory();
}

// What the user has typed, as a full Windows path; empty when it is too long for one.
std::string TypedPath(const std::string& folder, std::string typed) {
    if (typed.find(":\\") == 1) return FullPath(WindowsFromUtf8(typed));  // as a scene file has it
    const char* home = std::getenv("HOME");
    if (home && (typed == "~" || typed.starts_with("~/"))) typed.replace(0, 1, home);
    return FullPath(typed.starts_with('/') ? WindowsPath(typed) : Joined(folder, WindowsPath(typed)));
}

bool HasExtensionOf(const FileFilter& filter, std::string_view name) {
    const std::string_view extension = SplitPath(name).extension;
    return std::ranges::any_of(filter.extensions,
                               [&](const std::string& each) { return EqualIgnoringCase("." + each, extension); });
}

void SortAsShown(std::vector<ListRow>& rows) {
    std::ranges::stable_sort(rows, {}, [](const ListRow& row) { return HostSpelling(LowerCase(row.text)); });
}

class FileBox {
  public:
    FileBox(FileDialog& dialog, bool saving)
        : dialog(dialog),
          saving(saving),
          box(dialog.title.empty() ? saving ? "Save As" : "Open" : dialog.title, 428, 300) {
        folder = StartFolder(dialog.folder);
        places = &box.Add<DropDown>(RECT{12, 10, 364, 34}, std::vector<std::string>(), 0);
        places->changed = [this] { GoTo(places->choices[size_t(places->chosen)]); };
        up = &box.Add<Button>(RECT{372, 10, 416, 34}, "Up", [this] { GoTo(FolderOf(folder)); });
        list = &box.Add<ListBox>(RECT{12, 42, 416, 210});
        list->changed = [this] { NameChosen(); };
        list->opened = [this] { box.End(0); };
        std::vector<std::string> lines;
        int widest = 0;
        for (const FileFilter& filter : dialog.filters) {
            lines.push_back(filter.description);
            widest = std::max(widest, LabelWidth(filter.description));
        }
        constexpr int kAroundText = 30, kLeast = 160, kMost = 240;
        const int kindsLeft = 416 - std::clamp(widest + kAroundText, kLeast, kMost);
        name = &box.Add<LineEdit>(RECT{12, 220, kindsLeft - 8, 244}, HostSpelling(dialog.name));
        kinds = &box.Add<DropDown>(RECT{kindsLeft, 220, 416, 244}, lines,
                                   std::clamp(dialog.filter, 0, std::max(0, int(lines.size()) - 1)));
        kinds->changed = [this] { KindChosen(); };
        kinds->state.disabled = lines.empty();
        box.AddButtons({saving ? "Save" : "Open", "Cancel"});
        box.SetFocus(*name);
        box.TypeInto(*name);
        box.mayEnd = [this](int answer) { return answer != 0 || Accept(); };
        Fill();
    }

    bool Run() {
        if (box.Run() != 0) return false;
        dialog.filter = kinds->chosen;
        const auto isItsKind = [&](const FileFilter& each) { return HasExtensionOf(each, dialog.path); };
        const auto kind = std::ranges::find_if(dialog.filters, isItsKind);
        if (saving && kind != dialog.filters.end() && !isItsKind(*Filter()))
            dialog.filter = int(kind - dialog.filters.begin());
        lastFolder = FolderOf(dialog.path);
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
        return !filter || filter->extensions.empty() || HasExtensionOf(*filter, fileName);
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
        SortAsShown(folders);
        SortAsShown(files);
        folders.insert(folders.end(), files.begin(), files.end());
        list->SetRows(std::move(folders));

        // The folder and those around it.
        places->choices.clear();
        for (std::string each = folder;; each = FolderOf(each)) {
            places->choices.push_back(each);
            if (each.size() <= 3) break;
        }
        places->chosen = 0;
        up->state.disabled = places->choices.size() == 1;
    }

    void GoTo(const std::string& path) {
        if (IsFolder(path)) folder = CanonicalPath(path);
        Fill();
    }

    void NameChosen() {
        const ListRow& row = list->rows[size_t(list->chosen)];
        if (!row.folder || !saving) name->SetText(HostSpelling(row.text));
    }

    // A name that ends as another kind of file follows the choice.
    void KindChosen() {
        const std::string typed = name->Text();
        if (saving && !Filter()->extensions.empty() && !HasExtensionOf(*Filter(), typed) && HasExtensionOfAny(typed))
            name->SetText(WithExtension(typed.substr(0, typed.rfind('.'))));
        Fill();
    }

    // In the host's spelling. Blanks around it are slips, unless a file is called so.
    std::string TypedName() const {
        if (list->state.focused && list->chosen >= 0 && list->rows[size_t(list->chosen)].folder)
            return HostSpelling(list->rows[size_t(list->chosen)].text);
        std::string typed = name->Text();
        if (FileExists(TypedPath(folder, typed).c_str())) return typed;
        typed.erase(0, typed.find_first_not_of(' '));
        return typed.erase(typed.find_last_not_of(' ') + 1);
    }

    // A point in a name is no extension unless one of the dialog's kinds of file has it.
    bool HasExtensionOfAny(const std::string& typed) const {
        return std::ranges::any_of(dialog.filters, [&](const FileFilter& each) { return HasExtensionOf(each, typed); });
    }

    std::string WithExtension(const std::string& typed) const {
        const FileFilter* filter = Filter();
        if (!filter || filter->extensions.empty() || HasExtensionOfAny(typed)) return typed;
        return typed + (typed.ends_with('.') ? "" : ".") + LowerCase(filter->extensions.front());
    }

    bool Refuse(const std::string& why) const {
        MessageBoxA(nullptr, why.c_str(), box.title.c_str(), MB_ICONWARNING);
        return false;
    }

    bool MayReplace(const std::string& path) const {
        std::vector<std::string> lost = dialog.filesWritten ? dialog.filesWritten(path) : std::vector{path};
        std::erase_if(lost, [](const std::string& file) { return !FileExists(file.c_str()); });
        if (lost.empty()) return true;
        const std::string first = "\"" + NameOf(CanonicalPath(lost.front())) + "\"";
        const std::string question = lost.size() == 1
                                         ? "Replace " + first + "? The file that has this name now will be lost."
                                         : "Replace " + first + " and " + std::to_string(lost.size() - 1) +
                                               " more? The files that have these names now will be lost.";
        return MessageBoxA(nullptr, question.c_str(), box.title.c_str(), MB_YESNO | MB_ICONWARNING) == IDYES;
    }

    // The typed or chosen name: a folder is opened, a file is the answer.
    bool Accept() {
        const std::string typed = TypedName();
        if (typed.empty()) return false;
        std::string path = TypedPath(folder, typed);
        if (IsFolder(path)) {
            GoTo(path);
            name->SetText(saving ? HostSpelling(dialog.name) : "");
            return false;
        }
        if (saving && typed.ends_with('/')) return Refuse("There is no folder " + path + ".");
        const std::string whole = TypedPath(folder, WithExtension(typed));
        if (saving || (!FileExists(path.c_str()) && FileExists(whole.c_str()))) path = whole;
        if (path.empty()) return Refuse(kTooLong);
        const bool exists = FileExists(path.c_str());
        if (!saving && !exists) return Refuse("\"" + NameOf(path) + "\" cannot be found.");
        if (!IsFolder(FolderOf(path))) return Refuse("There is no folder " + FolderOf(path) + ".");
        if (IsFolder(path)) return Refuse("\"" + NameOf(path) + "\" is a folder.");
        if (saving && !MayReplace(path)) return false;
        dialog.path = exists ? CanonicalPath(path) : path;
        return true;
    }

    FileDialog& dialog;
    const bool saving;
    DialogBox box;
    std::string folder;
    DropDown *places, *kinds;
    Button* up;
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
    const auto completed = [&](const std::string& chosen) {
        const bool isBare = saving && record->lpstrDefExt && SplitPath(std::string_view(chosen)).extension.empty();
        return isBare ? chosen + "." + record->lpstrDefExt : chosen;
    };
    dialog.filesWritten = [&](const std::string& chosen) { return std::vector{completed(chosen)}; };
    if (!(saving ? AskForFileToSave(dialog) : AskForFileToOpen(dialog))) return false;

    const std::string path = completed(dialog.path);
    const size_t start = path.rfind('\\') + 1;
    if (path.size() >= record->nMaxFile) {
        MessageBoxA(nullptr, kTooLong, nullptr, MB_ICONERROR);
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

}  // namespace host
