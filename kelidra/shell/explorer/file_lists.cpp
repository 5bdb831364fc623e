#include "kelidra/shell/explorer/file_lists.h"

#include <algorithm>

#include "kelidra/engine/files/keyed_section.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr size_t kMostZones = 16;
constexpr uint32_t kSystemAttribute = 0x04, kTemporaryAttribute = 0x100;

}  // namespace

std::string NormalizeFolderPath(std::string path) {
    constexpr std::string_view kUp = "\\..";
    for (size_t up = path.find(kUp); up != std::string::npos; up = path.find(kUp)) {
        const size_t before = std::string_view(path).substr(0, up).rfind('\\');
        const size_t from = before == std::string::npos ? up : before;
        path.erase(from, up + kUp.size() - from);
    }
    return path;
}

bool CFileList::List(const std::string& newFolder, const std::string& newFilter) {
    folder = NormalizeFolderPath(newFolder);
    filter = newFilter;
    names.clear();
    icons.clear();

    host::WIN32_FIND_DATAA found;
    const host::HANDLE search = host::FindFirstFileA((folder + "\\" + filter).c_str(), &found);
    if (search == host::INVALID_HANDLE_VALUE) return true;
    do {
        if (Takes(found.cFileName, found.dwFileAttributes)) names.push_back(found.cFileName);
    } while (names.size() < capacity && host::FindNextFileA(search, &found));
    host::FindClose(search);

    std::ranges::stable_sort(names, [](const auto& a, const auto& b) { return host::CompareIgnoringCase(a, b) < 0; });
    if (flags & kWithIcons) LoadIcons();
    return true;
}

bool CFileList::Takes(const std::string& name, uint32_t attributes) const {
    if (flags & kFiles) {
        return !(attributes & (host::FILE_ATTRIBUTE_HIDDEN | kSystemAttribute | host::FILE_ATTRIBUTE_DIRECTORY |
                               kTemporaryAttribute));
    }
    return (attributes & host::FILE_ATTRIBUTE_DIRECTORY) && name != "." &&
           (name != ".." || (flags & kWithParentFolder));
}

void CFileList::LoadIcons() {
    for (const std::string& name : names) {
        auto icon = std::make_shared<CTexture>("DiskIcon-" + std::to_string(icons.size()));
        const auto loads = [&](const char* extension) {
            return icon->CreateFromFile(folder + "\\" + ChangeExtension(name, extension));
        };
        icons.push_back(loads("pcx") || loads("tga") ? icon : nullptr);
    }
}

TexturePtr CFileList::Icon(int entry) const {
    return entry >= 0 && entry < std::ssize(icons) ? icons[entry] : nullptr;
}

bool CPageList::List(const std::string& newFolder, const std::string& newFilter) {
    CFileList::List(newFolder, newFilter);
    pages.clear();
    if (filter != kPageFilter) return true;

    for (const std::string& name : names) {
        CDPFile file;
        if (!file.Read(folder + "\\" + name) || ReadPage(file, "ZAZEZA")) continue;
        for (int number = 1; ReadPage(file, "ZAZEZA-" + std::to_string(number));) ++number;
    }
    return true;
}

bool CPageList::ReadPage(CDPFile& file, const std::string& section) {
    if (pages.size() == capacity) return false;
    Page page(1);
    TexturePtr icon;
    float width = 0, height = 0;

    const auto readSize = [&] {
        width = float(file.ReadInt());
        height = float(file.ReadInt());
        page.front().width = page.front().height = 1;
    };
    const auto readZone = [&] {
        if (page.size() == kMostZones || width <= 0 || height <= 0) return;
        const auto shareOf = [&](float whole) { return float(file.ReadInt()) / whole; };
        page.push_back(
            {file.ReadInt(), shareOf(width), shareOf(height), shareOf(width), shareOf(height), file.ReadString()});
    };
    const auto readIcon = [&] {
        const std::string name = file.ReadString();
        icon = std::make_shared<CTexture>(name);
        if (!icon->CreateFromFile(folder + "\\" + name)) icon.reset();
    };
    const auto readDefault = [&] { page.front().name = file.ReadString(); };
    if (!ReadKeyedSection(file, section,
                          {{"size", readSize}, {"zone", readZone}, {"icon", readIcon}, {"default", readDefault}})) {
        return false;
    }
    pages.push_back(std::move(page));
    icons.push_back(std::move(icon));
    return true;
}

std::string CPageList::ZoneAt(int page, float u, float v) const {
    if (page < 0 || page >= std::ssize(pages)) return {};
    const Zone* hit = &pages[page].front();
    for (const Zone& zone : pages[page]) {
        if (zone.x <= u && u < zone.x + zone.width && zone.y <= v && v < zone.y + zone.height) hit = &zone;
    }
    return hit->name;
}

}  // namespace kelidra
