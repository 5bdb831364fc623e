// Save files (.SAV): the packages with their colours and patterns, the sliders, the face, the gestures. The wardrobe's
// cells and the intro's choices are save files too, which keep what the avatar wears already.
#include <algorithm>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/avatar/face/face_editor.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/shell/explorer/browser_gadget.h"
#include "platform/files.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr const char *kPackageSection = "Sappes", *kWeightSection = "Michus", *kFaceSection = "Visage";
constexpr const char* kComparedFile = "compared.SAV";  // never written

enum class Clearing { All, Clothes, Nothing };

// What the first lines of the packages' section say.
struct Preamble {
    std::string collection;
    Clearing clearing = Clearing::Nothing;
};

Preamble ReadPreamble(CDPFile& file) {
    Preamble preamble;
    if (!file.FindSection(kPackageSection)) return preamble;
    std::string key = file.ReadString();
    if (host::EqualIgnoringCase(key, "SetColl")) {
        preamble.collection = file.ReadString();
        file.NextLine();
        key = file.ReadString();
    }
    if (!host::EqualIgnoringCase(key, "NoClear")) {
        preamble.clearing = Clearing::All;
    } else if (!host::EqualIgnoringCase(file.ReadString(), "Nothing")) {
        preamble.clearing = Clearing::Clothes;
    }
    return preamble;
}

// The wardrobe shows the collection that the avatar's body is from. Cells only say it, if at all.
void SelectCollection(CBrowserGadget& browser, CDPFile& file, const Preamble& preamble) {
    if (!preamble.collection.empty()) return void(browser.SelectCollection(preamble.collection));
    bool found = preamble.clearing != Clearing::All;
    const auto tryFolder = [&] {
        const std::string path = file.ReadString();
        found = found || browser.SelectCollection(path.substr(0, path.find('\\')));
    };
    ReadKeyedSection(file, kPackageSection, {{"SAP", tryFolder}});
}

bool HoldsAnyWork(CDPFile& file) {
    return std::ranges::any_of(std::array{kPackageSection, kWeightSection, kFaceSection, "GESTURES"},
                               [&](const char* section) { return file.FindSection(section); });
}

// Loading such a file would only undress the avatar.
bool NamesOnlyUnreadablePackages(CDPFile& file, const std::string& dataFolder) {
    bool anyNamed = false, anyReadable = false;
    const auto check = [&] {
        anyNamed = true;
        anyReadable = anyReadable || CDPFile().Read(dataFolder + file.ReadString());
    };
    ReadKeyedSection(file, kPackageSection, {{"SAP", check}});
    return anyNamed && !anyReadable;
}

}  // namespace

bool FileMan::SaveWork(const std::string& name) {
    CDPFile file;
    if (!WriteWork(ChangeExtension(name, "SAV"), file) || !file.Write()) return false;
    KeepWork();
    return true;
}

bool FileMan::WriteWork(const std::string& path, CDPFile& file) const {
    file.Create(path, "Mibu-SaveFile", "1.0", "Mibu");
    WritePackages(file);
    WriteWeights(file);
    if (faceEditor && faceEditor->HasFace() && !faceEditor->SaveVisage(path, file)) return false;
    return avatarMaker.WriteSaveExtras(file);
}

void FileMan::KeepWork() {
    keptWork = std::make_unique<CDPFile>();
    if (!WriteWork(settings.tempFolder + kComparedFile, *keptWork)) keptWork.reset();
}

// What cannot be compared counts as work.
bool FileMan::HasUnsavedWork() const {
    if (faceEditor && faceEditor->HasUnappliedFit()) return true;
    CDPFile now;
    return !keptWork || !WriteWork(settings.tempFolder + kComparedFile, now) || !now.HoldsSameAs(*keptWork);
}

void FileMan::WritePackages(CDPFile& file) const {
    file.AddSection(kPackageSection);
    for (const auto& package : packages) {
        if (settings.noSaveLevels.Has(package->level)) continue;
        file.WriteLine("SAP", Quoted(StringAfterPrefix(DataFolder(), package->path)));
        if (package->layer && package->items.empty() && package->layer->opacity < 1) {
            file.WriteLine("Alpha", package->layer->opacity);
        }
        const Rgb8 tint = package->tint;
        if (tint != kNoTint) file.WriteLine("Color", int(tint.red), int(tint.green), int(tint.blue));
        if (package->pattern != kNoPattern) {
            file.WriteLine("Patch", Quoted(StringAfterPrefix(DataFolder(), package->pattern)));
        }
    }
}

void FileMan::WriteWeights(CDPFile& file) const {
    file.AddSection(kWeightSection);
    for (const MichuSlot* preset = michu.FirstSlot(); preset; preset = michu.NextSlot(*preset)) {
        file.WriteLine(preset->menuName, preset->presetName, preset->weight);
    }
}

bool FileMan::LoadWork(const std::string& path) {
    const GatheredWarnings warnings;
    CDPFile file;
    const auto refuse = [](host::DWORD error) { return host::SetLastError(error), false; };
    if (!file.Read(path)) return false;
    if (!HoldsAnyWork(file)) return refuse(host::ERROR_BAD_FORMAT);
    const Preamble preamble = ReadPreamble(file);
    if (preamble.clearing != Clearing::Nothing && NamesOnlyUnreadablePackages(file, DataFolder()))
        return refuse(host::ERROR_FILE_CORRUPT);

    if (preamble.clearing == Clearing::All && !showAllLevels) ShowAllLevels();
    if (auto* browser = gadgets.Find<CBrowserGadget>()) SelectCollection(*browser, file, preamble);
    DropPackages([&](const CSappe& package) {
        const bool isClothing = package.IsClothing() && CanBeRemoved(package);
        return preamble.clearing == Clearing::All || (preamble.clearing == Clearing::Clothes && isClothing);
    });
    ReadPackages(file);
    ReadWeights(file);

    if (preamble.clearing == Clearing::All) {
        faceColour = kNoTint;
        avatarMaker.ClearSaveExtras();
    }
    if (faceEditor && (preamble.clearing == Clearing::All || file.FindSection(kFaceSection))) {
        faceEditor->LoadVisage(path, file);
    }
    RebuildTexture();
    avatarMaker.ReadSaveExtras(file);
    return true;
}

void FileMan::DropPackages(const std::function<bool(const CSappe&)>& which) {
    for (size_t i = packages.size(); i-- > 0;) {
        if (which(*packages[i])) Drop(*packages[i]);
    }
}

void FileMan::ReadPackages(CDPFile& file) {
    CSappe* target = nullptr;
    // Its panel shows its colour, so it is made after the package's last line.
    const auto finishTarget = [&] {
        if (!target) return;
        if (!target->presets.empty()) michu.RefreshWeights();  // now, so that the entries of a tab keep their order
        CreatePackagePanel(*target);
    };
    const auto readPackage = [&] {
        finishTarget();
        const std::string name = file.ReadString();
        target = LoadPackage(DataFolder() + name, true);  // also what is worn: the lines below give it another look
        if (target || FindPackage(DataFolder() + name)) return;
        ShowWarning({"FileManager::CANNOT LOAD", name + " in File " + file.fileName + "\n"});
    };
    const auto readColour = [&] {
        const auto channel = [&] { return uint8_t(std::clamp(file.ReadInt(), 0, 255)); };
        if (target) SetTint(*target, {channel(), channel(), channel()});
    };
    const auto readOpacity = [&] {
        if (target && target->layer) SetOpacity(*target, file.ReadFloat());
    };
    const auto readPattern = [&] {
        if (target) SetPattern(*target, DataFolder() + file.ReadString());
    };
    ReadKeyedSection(file, kPackageSection,
                     {{"SAP", readPackage}, {"Color", readColour}, {"Alpha", readOpacity}, {"Patch", readPattern}});
    finishTarget();
}

void FileMan::ReadWeights(CDPFile& file) {
    for (file.FindSection(kWeightSection); !file.EndOfSection(); file.NextLine()) {
        const std::string menuName = file.ReadString();
        const std::string presetName = file.ReadString();
        if (MichuSlot* preset = michu.Slot(michu.FindSlot(menuName, presetName))) {
            preset->weight = std::clamp(file.ReadFloat(), 0.f, 1.f);
        }
    }
    michu.RefreshWeights();
}

}  // namespace kelidra
