// The section "DEFORMATIONS": all presets in an avatar file, blocks of one preset each in a package.
#include <algorithm>

#include "kelidra/avatar/shape/presets.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr const char* kSection = "DEFORMATIONS";

std::string HeadingLine(const MichuSlot& preset) {
    const int hundredths = RoundToInt(std::abs(preset.weight) * 100);
    const std::string weight = (preset.weight < 0 ? "-" : "") + std::to_string(hundredths / 100) + "." +
                               std::to_string(hundredths / 10 % 10) + std::to_string(hundredths % 10);
    return "  MICHU, " + std::to_string(preset.order) + ", ," + preset.presetName + "," + weight + "  ,Menu," +
           std::to_string(preset.menuPanel) + "," + preset.menuName;
}

void ReadNameUnlessEmpty(CDPFile& file, std::string& name) {
    std::string read = file.ReadString();
    if (!read.empty()) name = std::move(read);
}

}  // namespace

bool CMichuGadget::HasSection(CDPFile& file) {
    return file.FindSection(kSection);
}

void CMichuGadget::WriteSection(CDPFile& file, const std::string& folder) {
    file.AddSection(kSection);
    for (int index : list) {
        const MichuSlot& preset = slots[index];
        if (preset.deformations.empty()) continue;
        file.WriteLine(HeadingLine(preset));
        for (const auto& deformation : preset.deformations) {
            if (deformation->path.empty()) continue;
            file.WriteLine("   " + Quoted(StringAfterPrefix(folder, deformation->path)),
                           deformation->enabled ? "ON  " : "OFF ");
        }
    }
    file.WriteLine(";-------------------");
}

MichuSlot* CMichuGadget::FindOrMakeSlot(const std::string& menuName, const std::string& presetName) {
    if (MichuSlot* known = Slot(FindSlot(menuName, presetName))) return known;
    MichuSlot* fresh = NewSlot();
    if (fresh) {
        fresh->menuName = menuName;
        fresh->presetName = presetName;
    }
    return fresh;
}

MichuSlot* CMichuGadget::BeginPreset(const Heading& heading) {
    MichuSlot* preset = FindOrMakeSlot(heading.menuName, heading.presetName);
    if (!preset) return nullptr;
    preset->deformations.clear();
    if (preset->index == 0) return preset;

    SetOrder(preset->index, heading.order, true);
    preset->weight = preset->defaultWeight = heading.weight;
    preset->menuPanel = heading.menuPanel;
    preset->enabled = true;
    return preset;
}

void CMichuGadget::ReadDeformationLine(CDPFile& file, const std::string& path, const CMesh* mesh, MichuSlot* preset) {
    if (!preset) return;
    auto deformation = std::make_unique<CDeformation>();
    if (!deformation->Read(path, mesh)) return ShowWarning({"CANNOT LOAD", path});
    while (!file.EndOfLine()) {
        const std::string word = file.ReadString();
        if (host::EqualIgnoringCase(word, "OFF")) deformation->enabled = false;
        if (host::EqualIgnoringCase(word, "Michu")) deformation->SetWeight(file.ReadFloat());
    }
    deformation->slot = preset->index;
    deformation->slotPosition = int(preset->deformations.size());
    preset->deformations.push_back(std::move(deformation));
}

bool CMichuGadget::ReadSection(CDPFile& file, const std::string& folder, const CMesh* mesh) {
    Heading heading{.menuName = "MICHUs"};
    std::optional<MichuSlot*> preset;  // null: there was no room for it

    const auto readMenu = [&] {
        heading.menuPanel = file.ReadInt();
        ReadNameUnlessEmpty(file, heading.menuName);
    };
    const auto readHeading = [&] {
        heading.order = file.ReadInt();
        file.ReadString();
        heading.presetName = file.ReadString();
        heading.weight = file.ReadFloat();
        if (host::EqualIgnoringCase(file.ReadString(), "Menu")) readMenu();
        preset = BeginPreset(heading);
    };
    const auto readDeformation = [&](const std::string& fileName) {
        if (!preset) preset = FindOrMakeSlot(heading.menuName, "");
        ReadDeformationLine(file, folder + fileName, mesh, *preset);
    };
    ReadKeyedSection(file, kSection, {{"MICHU", readHeading}, {"Menu", readMenu}}, readDeformation);
    RefreshWeights();
    return true;
}

int CMichuGadget::ReadBlock(CDPFile& file, const std::string& folder, const CMesh* mesh, int menuPanel,
                            const std::string& defaultMenuName) {
    std::optional<MichuSlot*> preset;
    for (; !file.EndOfSection(); file.NextLine()) {
        const std::string key = file.ReadString();
        if (key.empty() || host::EqualIgnoringCase(key, "EndMICHU")) {
            file.NextLine();
            break;
        }
        if (host::EqualIgnoringCase(key, "MICHU")) {
            Heading heading{.order = file.ReadInt(), .menuName = defaultMenuName, .menuPanel = menuPanel};
            ReadNameUnlessEmpty(file, heading.menuName);
            heading.presetName = file.ReadString();
            heading.weight = file.ReadFloat();
            preset = BeginPreset(heading);
        } else {
            if (!preset) preset = FindOrMakeSlot(defaultMenuName, "");
            ReadDeformationLine(file, folder + key, mesh, *preset);
        }
    }
    return preset && *preset ? (*preset)->index : kNoSlot;
}

}  // namespace kelidra
