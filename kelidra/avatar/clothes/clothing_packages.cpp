#include "kelidra/avatar/clothes/clothing_packages.h"

#include <algorithm>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/patch_banks.h"
#include "kelidra/avatar/face/face_editor.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr size_t kMostItems = 5, kMostPresets = 128;
constexpr float kAboveAllLevels = 16777215;

void WarnOfUnreadable(const std::string& path) {
    ShowWarning({"FileMan::Could not Load :", path, host::WhyNotRead(host::GetLastError())});
}

void ReadItemNames(CDPFile& file, CSappe& package) {
    std::vector<std::string> exportNames;
    ReadKeyedSection(file, "BANK", {{"AVATAR", [&] { exportNames.push_back(file.ReadString()); }}},
                     [&](const std::string& name) {
                         if (package.items.size() < kMostItems) package.items.push_back({name, ""});
                     });
    for (size_t i = 0; i < std::min(package.items.size(), exportNames.size()); ++i) {
        package.items[i].exportName = exportNames[i];
    }
}

}  // namespace

bool CSappe::HasEntry(int entry) const {
    return entry != COutfitAssembler::kNoEntry && std::ranges::count(items, entry, &Item::entry) > 0;
}

FileMan::FileMan(CMenuGadget* menuGadget, CAvatarMakerGadget& avatarMaker, COutfitAssembler& assembler,
                 CMichuGadget& michu)
    : menuGadget(menuGadget),
      avatarMaker(avatarMaker),
      assembler(assembler),
      michu(michu),
      gadgets(*avatarMaker.manager),
      bankPicker(gadgets.Find<CBankPicker>()) {
    assembler.isEntryNamed = [this](int entry) {
        return std::ranges::any_of(packages, [&](const auto& package) { return package->HasEntry(entry); });
    };
}

FileMan::~FileMan() {
    assembler.isEntryNamed = nullptr;
    if (facePackageFile.empty()) return;
    for (const std::string& path : {facePackageFile, FacePictureFile()}) host::DeleteFileA(path.c_str());
}

const std::string& FileMan::DataFolder() const {
    return avatarMaker.scene->dataFolder;
}

bool FileMan::LoadSettings(CDPFile& sceneFile) {
    if (!settings.Read(sceneFile, DataFolder()) || !textureEngine.ReadTextureList(sceneFile)) return false;
    faceEditor = CreateFaceEditor(gadgets, *avatarMaker.scene, sceneFile);
    for (const std::string& path : settings.autoLoad) AddPackage(path, false);
    return true;
}

CSappe* FileMan::FindPackage(std::string_view path) const {
    const auto found = std::ranges::find_if(
        packages, [&](const auto& package) { return host::EqualIgnoringCase(package->path, path); });
    return found == packages.end() ? nullptr : found->get();
}

CSappe* FileMan::PackageAt(float level) const {
    const auto found = std::ranges::find(packages, level, &CSappe::level);
    return found == packages.end() ? nullptr : found->get();
}

bool FileMan::AddPackage(const std::string& path, bool reload) {
    const GatheredWarnings warnings;
    CSappe* package = LoadPackage(path, reload);
    if (!package) return false;
    if (!package->presets.empty()) michu.RefreshWeights();
    CreatePackagePanel(*package);
    RebuildTexture();
    return true;
}

CSappe* FileMan::LoadPackage(const std::string& path, bool reload) {
    if (const CSappe* known = FindPackage(path); known && !known->modified && !reload) return nullptr;
    CDPFile file;
    if (!file.Read(path)) {
        WarnOfUnreadable(path);
        return nullptr;
    }
    std::unique_ptr<CSappe> read = ReadPackage(file);
    if (!read) return nullptr;

    if (CSappe* replaced = PackageAt(read->level)) Drop(*replaced);
    const auto above = std::ranges::upper_bound(packages, read->level, {}, &CSappe::level);
    CSappe& package = **packages.insert(above, std::move(read));

    if (package.layer) textureEngine.MarkLayer(*package.layer);
    for (const CSappe::Item& item : package.items) assembler.Wear(item.entry);
    if (IsFullPackage(file)) ReadPresets(file, package);
    return &package;
}

bool FileMan::IsFullPackage(const CDPFile& file) {
    return host::EqualIgnoringCase(file.type, "FULLSAP");
}

// All that can fail, before anything on the avatar changes.
std::unique_ptr<CSappe> FileMan::ReadPackage(CDPFile& file) {
    auto package = std::make_unique<CSappe>();
    package->path = file.fileName;
    if (!IsFullPackage(file)) return package;

    ReadKeyedSection(file, "GENERAL", {FloatKey(file, "Level", package->level), TextKey(file, "Name", package->name)});
    ReadItemNames(file, *package);
    return ReadLayer(file, *package) && ImportItems(*package) ? std::move(package) : nullptr;
}

bool FileMan::ReadLayer(CDPFile& file, CSappe& package) const {
    auto layer = std::make_unique<CPatchLayer>(textureEngine.Count());
    if (!layer->Read(file)) return true;
    // Of several pictures those that are whole are painted, and the texture engine tells of the others.
    const std::vector<std::string>& pictures = layer->picturePaths;
    const auto first = std::ranges::find_if_not(pictures, &std::string::empty);
    const auto isReadable = [](const std::string& picture) { return CImage().LoadFile(picture); };
    if (first != pictures.end() && std::none_of(first, pictures.end(), isReadable)) {
        WarnOfUnreadable(*first);
        return false;
    }
    layer->blend = package.level;
    package.layer = std::move(layer);
    return true;
}

bool FileMan::ImportItems(CSappe& package) {
    bool any = package.items.empty();
    for (CSappe::Item& item : package.items) {
        item.entry = assembler.Import(ItemPath(package, item));
        any |= item.entry != COutfitAssembler::kNoEntry;
    }
    return any;
}

std::string FileMan::ItemPath(const CSappe& package, const CSappe::Item& item) const {
    if (item.name.empty()) return {};
    const std::string& title = exportNames && !item.exportName.empty() ? item.exportName : item.name;
    return GetFileFolder(package.path) + ChangeExtension(title, "3DS");
}

void FileMan::ReadPresets(CDPFile& file, CSappe& package) {
    if (!CMichuGadget::HasSection(file)) return;
    while (package.presets.size() < kMostPresets) {
        const int slot = michu.ReadBlock(file, GetFileFolder(package.path), assembler.Assembled(),
                                         FindPanelForLevel(package.level), package.name);
        if (slot == CMichuGadget::kNoSlot) return;
        package.presets.push_back(slot);
    }
}

int FileMan::WearItem(const std::string& path) {
    const int entry = assembler.Import(path);
    assembler.Wear(entry);
    return entry;
}

void FileMan::ResolveItems() {
    const GatheredWarnings warnings;
    for (const auto& package : packages) {
        for (CSappe::Item& item : package->items) item.entry = COutfitAssembler::kNoEntry;
    }
    for (const auto& package : packages) {
        for (CSappe::Item& item : package->items) {
            item.entry = WearItem(ItemPath(*package, item));
            assembler.ApplyPattern(item.entry, package->pattern);
            assembler.SetTint(item.entry, package->tint);
        }
    }
}

void FileMan::ForgetPresets() {
    for (const auto& package : packages) package->presets.clear();
}

void FileMan::ReleasePackage(CSappe& package) {
    const bool isFaceEntry = faceEditor && host::EqualIgnoringCase(package.name, faceEditor->Title());
    if (std::exchange(package.hasMenuEntry, false) && !isFaceEntry) {
        menuGadget->RemoveWidgetFromPanel(package.menuNumber, package.name);
    }
    if (package.layer) textureEngine.MarkLayer(*package.layer);

    // Materials outlive their items: the next one that uses them must find them plain.
    for (const CSappe::Item& item : package.items) {
        assembler.ApplyPattern(item.entry, kNoPattern);
        assembler.SetTint(item.entry, kNoTint);
        assembler.RemoveActive(item.entry);
    }
    if (!package.items.empty()) assembler.Reassemble();

    for (int slot : package.presets) michu.FreeSlot(slot);
    if (!package.presets.empty()) michu.RefreshWeights();
}

void FileMan::RemovePackage(CSappe& package) {
    if (currentPackage == &package) currentPackage = nullptr;
    if (pickedPackage == &package) pickedPackage = nullptr;
    std::erase_if(packages, [&](const auto& each) { return each.get() == &package; });
}

void FileMan::Drop(CSappe& package) {
    ReleasePackage(package);
    RemovePackage(package);
}

void FileMan::SetTint(CSappe& package, Rgb8 tint) {
    package.modified = true;
    package.tint = tint;
    for (const CSappe::Item& item : package.items) assembler.SetTint(item.entry, tint);
    if (!package.layer) return;
    package.layer->tint = tint;
    textureEngine.MarkLayer(*package.layer);
}

void FileMan::SetPattern(CSappe& package, const std::string& path) {
    const bool isNamed = !path.empty() && path != kNoPattern;
    const bool isReadable = isNamed && CImage().LoadFile(path);
    if (isNamed && !isReadable) WarnOfUnreadable(path);

    package.modified = true;
    package.pattern = isReadable ? path : kNoPattern;
    for (const CSappe::Item& item : package.items) assembler.ApplyPattern(item.entry, package.pattern);
    if (!package.layer) return;
    package.layer->SetMask(package.pattern);
    textureEngine.MarkLayer(*package.layer);
}

void FileMan::SetOpacity(CSappe& package, float opacity) {
    package.modified = true;
    if (!package.layer) return;
    package.layer->opacity = std::clamp(opacity, 0.f, 1.f);
    textureEngine.MarkLayer(*package.layer);
}

void FileMan::ApplyTab(float tab) {
    levelLimit = tab > kAllTabs ? settings.HighestLevelOf(tab) : kAboveAllLevels;
    const std::vector<int> wornBefore = assembler.Active();
    for (const auto& package : packages) {
        const bool shown = package->level <= levelLimit;
        if (package->layer) textureEngine.MarkLayer(*package->layer);
        for (const CSappe::Item& item : package->items) {
            if (!shown) assembler.RemoveActive(item.entry);
            if (shown && !std::ranges::count(wornBefore, item.entry)) assembler.AddActive(item.entry);
        }
        for (int slot : package->presets) michu.SetEnabled(slot, shown);
    }
    if (assembler.Active() != wornBefore) assembler.Reassemble();
    RebuildTexture();
    michu.RefreshWeights();
}

void FileMan::ReapplyTab() {
    if (!showAllLevels) ApplyTab(lastTab);
}

void FileMan::RebuildTexture() {
    textureEngine.Begin();
    for (const auto& package : packages) {
        const bool shown = (showAllLevels || package->level <= levelLimit) && package.get() != pickedPackage;
        if (package->layer && shown) textureEngine.Build(*package->layer);
    }
    textureEngine.EndBuild();
}

}  // namespace kelidra
