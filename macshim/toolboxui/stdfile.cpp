// Standard File: the host's file dialogs, asked and answered in the Toolbox's terms.
#include "macshim/files/catalogue.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolboxui/internal.h"
#include "platform/paths.h"

namespace {

struct FilterLines {
    std::vector<OSType> types;
    int first = 0;
};
std::optional<FilterLines> nextLines;  // set by MSH_SF_String for one dialog

const FileTypeEntry* EntryOf(OSType type) {
    for (const FileTypeEntry* entry = fileTypes; entry && entry->type; ++entry) {
        if (entry->type == type) return entry;
    }
    return nullptr;
}

std::string ExtensionOf(const FileTypeEntry& entry) {
    return std::string(entry.extension, strnlen(entry.extension, sizeof entry.extension));
}

// The table's descriptions are padded to columns.
std::string DescriptionOf(const FileTypeEntry& entry) {
    std::string text;
    for (const char* c = entry.description; *c; ++c) {
        if (*c != ' ' || !text.ends_with(' ')) text += *c;
    }
    return text;
}

host::FileFilter LineFor(std::span<const OSType> types) {
    host::FileFilter line;
    for (const OSType type : types) {
        const FileTypeEntry* entry = EntryOf(type);
        if (!entry) continue;
        line.extensions.push_back(ExtensionOf(*entry));
        line.description = types.size() == 1
                               ? DescriptionOf(*entry)
                               : line.description + (line.description.empty() ? "" : ", ") + "*." + ExtensionOf(*entry);
    }
    if (line.extensions.empty()) line.description = "All Files";
    return line;
}

struct Question {
    host::FileDialog dialog;
    std::vector<OSType> lineTypes;  // 0: the type goes by the file's name
};

Question Prepare(ConstStringPtr prompt, ConstStringPtr name, std::span<const OSType> types) {
    Question question;
    question.dialog.title = WindowsText(TextIn(prompt));
    question.dialog.name = WindowsText(TextIn(name));
    const int32_t directory = *toolboxGlobals.CurDirStore;
    question.dialog.folder = directory ? DirectoryPath(directory) : host::CurrentDirectory();
    if (const auto lines = std::exchange(nextLines, std::nullopt)) {
        for (const OSType& type : lines->types) {
            question.dialog.filters.push_back(LineFor({&type, 1}));
            question.lineTypes.push_back(type);
        }
        question.dialog.filter = lines->first;
    }
    if (question.dialog.filters.empty()) {
        question.dialog.filters.push_back(LineFor(types));
        question.lineTypes.push_back(types.size() == 1 ? types[0] : 0);
    }
    return question;
}

std::function<bool(const std::string&)> Accepting(FileFilterProc filter) {
    if (!filter) return {};
    return [filter](const std::string& path) {
        Str255 name;
        CopyText(MacText(path), name);
        ParamBlockRec file;
        file.ioNamePtr = name;
        PBGetFInfo(&file);
        CopyText(MacText(NameIn(path)), name);
        return !filter(&file);
    };
}

// False when the reply cannot hold the answer.
bool Answer(const Question& question, SFReply* reply) {
    const std::string& path = question.dialog.path;
    if (path.size() >= kPathSize) {
        host::MessageBoxA(session.frameWindow, "The name of this file and its folders is too long.", nullptr,
                          host::MB_ICONERROR);
        return false;
    }
    SFReply answer;
    MSH_DosFSpec2MacSFReply(0, 0, 0, 0, 0, path.c_str(), &answer);
    if (!answer.good) return false;
    const size_t line = size_t(std::max(0, question.dialog.filter));
    constexpr OSType kUnknownType = 0x3F3F3F3F;  // four question marks
    if (answer.fType == kUnknownType && line < question.lineTypes.size() && question.lineTypes[line]) {
        answer.fType = question.lineTypes[line];
    }
    gLastStandardFileChoice = {std::string(TextIn(answer.fName)), answer.fType};

    int16_t volume = 0, working = 0;
    *toolboxGlobals.CurDirStore = MSH_DirIDFromPath(path.c_str(), &volume, &working);
    *toolboxGlobals.SFSaveDisk = int16_t(-volume);
    *reply = answer;
    return true;
}

void Open(ConstStringPtr prompt, FileFilterProc filter, int16_t typeCount, SFTypeList types, SFReply* reply) {
    reply->good = false;
    Question question = Prepare(prompt, nullptr, {types, size_t(typeCount > 0 && types ? typeCount : 0)});
    question.dialog.accepts = Accepting(filter);
    if (host::AskForFileToOpen(question.dialog)) Answer(question, reply);
}

void Save(ConstStringPtr prompt, ConstStringPtr name, SFReply* reply) {
    reply->good = false;
    Question question = Prepare(prompt, name, {});
    if (host::AskForFileToSave(question.dialog)) Answer(question, reply);
}

void ToStandardReply(const SFReply& from, StandardFileReply* reply) {
    reply->sfGood = from.good;
    if (!from.good) return;
    reply->sfType = from.fType;
    reply->sfFile.vRefNum = from.vRefNum;
    reply->sfFile.parID = *toolboxGlobals.CurDirStore;
    CopyText(TextIn(from.fName), reply->sfFile.name);
}

}  // namespace

void MSH_SF_String(int16_t count, int16_t index, SFTypeList types) {
    nextLines = FilterLines{{types, types + (types ? std::max<int>(count, 0) : 0)}, std::max<int>(index, 0)};
}

void SFGetFile(Point, ConstStringPtr prompt, FileFilterProc filter, int16_t typeCount, SFTypeList types, ProcPtr,
               SFReply* reply) {
    Open(prompt, filter, typeCount, types, reply);
}
void SFPGetFile(Point, ConstStringPtr prompt, FileFilterProc filter, int16_t typeCount, SFTypeList types, ProcPtr,
                SFReply* reply, int16_t, ProcPtr) {
    Open(prompt, filter, typeCount, types, reply);
}
void StandardGetFile(FileFilterProc filter, int16_t typeCount, SFTypeList types, StandardFileReply* reply) {
    SFReply answer;
    Open(nullptr, filter, typeCount, types, &answer);
    ToStandardReply(answer, reply);
}

void SFPutFile(Point, ConstStringPtr prompt, ConstStringPtr name, ProcPtr, SFReply* reply) {
    Save(prompt, name, reply);
}
void SFPPutFile(Point, ConstStringPtr prompt, ConstStringPtr name, ProcPtr, SFReply* reply, int16_t, ProcPtr) {
    Save(prompt, name, reply);
}
void StandardPutFile(ConstStringPtr prompt, ConstStringPtr name, StandardFileReply* reply) {
    SFReply answer;
    Save(prompt, name, &answer);
    ToStandardReply(answer, reply);
}

void MSH_DosFSpec2MacSFReply(int32_t, int32_t, int32_t, int32_t, int32_t, const char* path, SFReply* reply) {
    *reply = {};
    const std::string_view whole = path ? path : "", name = NameIn(whole);
    if (name.empty()) return;
    CopyText(MacText(name), reply->fName);
    reply->fType = FileTypeOf(reply->fName);
    const std::string folder(DirectoryIn(whole));
    reply->vRefNum = MSH_CurDirvRefNum(folder.empty() ? nullptr : folder.c_str());
    reply->good = true;
}
