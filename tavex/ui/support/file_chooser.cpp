#include "tavex/ui/support/file_chooser.h"

#include "classlib/application.h"
#include "macshim/files/paths_and_volumes.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/system.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/ui/support/pascal_strings.h"

bool CFileChooser::AskOpenFile(std::string_view title) {
    const std::span<const OSType> types = Types();
    SFReply reply;
    MSH_SF_String(int16_t(types.size()), -1, types.data());
    SFGetFile({}, ToolboxText(title), nullptr, int16_t(types.size()), types.data(), nullptr, &reply);
    ForceNextPrepare();
    if (!reply.good) return false;
    path = PathOfReply(reply);
    type = reply.fType;
    return !path.empty();
}

FolderPlace CFileChooser::GetChosenFolder() const {
    FSSpec spec;
    return !path.empty() && SpecOfPath(path, &spec) ? FolderPlace{spec.vRefNum, spec.parID} : FolderPlace{};
}

bool AskForMovieFile(std::string_view title, FSSpec* spec) {
    constexpr OSType kMovie = 'AVI ';
    SFReply reply;
    MSH_SF_String(1, 0, &kMovie);
    SFGetFile({}, ToolboxText(title), nullptr, 1, &kMovie, nullptr, &reply);
    ForceNextPrepare();
    return reply.good && SpecOfPath(PathOfReply(reply), spec);
}

bool QuickTimeVersion(int32_t* version) {
    *version = 0;
    return Gestalt('qtim', version) == noErr;
}
