#include "kelidra/avatar/clothes/patch_banks.h"

#include <algorithm>

#include "kelidra/avatar/clothes/wearable.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/scene/scene.h"
#include "kelidra/shell/widgets/buttons.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr int kSheetColumns = 8, kSheetRows = 4;
constexpr int kMostBanks = CComboWidget::kMostItems;

int CellAt(float fraction, int cells) {
    return std::clamp(TruncateToInt(fraction * float(cells)), 0, cells - 1);
}

}  // namespace

bool CPatchBank::Read(const std::string& path) {
    CDPFile file;
    if (!file.Read(path)) return false;
    const std::string folder = GetFileFolder(path);

    const auto readSheet = [&] {
        const std::string fileName = file.ReadString();
        listPicture = std::make_shared<CTexture>(fileName);
        if (listPicture->CreateFromFile(folder + fileName)) return;
        listPicture.reset();
        ShowWarning({"CANNOT LOAD", folder + fileName});
    };
    const auto readCount = [&] { patches.assign(std::clamp(file.ReadInt(), 0, kSheetColumns * kSheetRows), ""); };
    ReadKeyedSection(file, "Info", {TextKey(file, "Name", name), {"List", readSheet}, {"NbPatch", readCount}});

    for (file.FindSection("IMG"); !file.EndOfSection(); file.NextLine()) {
        const int number = file.ReadInt();
        const std::string fileName = file.ReadString();
        if (number < 1 || number > std::ssize(patches)) continue;
        patches[number - 1] = host::EqualIgnoringCase(fileName, "NONE") ? kNoPattern : folder + fileName;
    }
    return true;
}

bool CBankPicker::Init(CDPFile& sceneFile) {
    int next = 0;
    const auto readCount = [&] {
        banks.assign(std::clamp(sceneFile.ReadInt(), 0, kMostBanks), {});
        next = 0;
    };
    const auto readBank = [&] {
        const std::string path = scene.dataFolder + sceneFile.ReadString();
        if (IsBank(next) && !banks[next++].Read(path)) ShowWarning({"CANNOT LOAD", path});
    };
    return ReadKeyedSection(sceneFile, "BankPicker", {{"NbBanks", readCount}, {"Bank", readBank}});
}

void CBankPicker::SetTarget(CGadget* gadget, EventCode event) {
    if (!gadget) return;
    target = gadget;
    targetEvent = event;
    Activate();
}

int CBankPicker::BankWith(const std::string& pattern) const {
    const auto isPattern = [&](const std::string& each) { return host::EqualIgnoringCase(each, pattern); };
    const auto found = std::ranges::find_if(
        banks, [&](const CPatchBank& bank) { return std::ranges::any_of(bank.patches, isPattern); });
    return found == banks.end() ? 0 : int(found - banks.begin());
}

void CBankPicker::ShowSheet(CWidget& picture, int bank) const {
    picture.brush->SetTexture(IsBank(bank) ? banks[bank].listPicture : nullptr);
}

int CBankPicker::HandleEvent(EventCode code, const void* data, void*) {
    const auto* report = static_cast<const WidgetEvent*>(data);
    if (report && code == kEventBankChosen) ChooseBank(*report);
    if (report && code == kEventSheetPressed) ChoosePattern(*report);
    return 0;
}

void CBankPicker::ChooseBank(const WidgetEvent& report) {
    if (!IsBank(report.index)) return;
    currentBank = report.index;
    if (report.tag) ShowSheet(*static_cast<CWidget*>(report.tag), currentBank);
}

void CBankPicker::ChoosePattern(const WidgetEvent& report) {
    const auto* combo = dynamic_cast<CComboWidget*>(static_cast<CWidget*>(report.tag));
    if (combo && IsBank(combo->index)) currentBank = combo->index;
    if (!target || !IsBank(currentBank)) return;

    const std::vector<std::string>& patches = banks[currentBank].patches;
    const size_t place = CellAt(report.uv.u, kSheetColumns) * kSheetRows + CellAt(report.uv.v, kSheetRows);
    if (place < patches.size()) manager->Send(target, targetEvent, patches[place].c_str(), nullptr, true);
}

CBankPicker* CreateBankPicker(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile) {
    if (manager.FindGadget(CBankPicker::kName)) return nullptr;
    auto picker = std::make_unique<CBankPicker>(&manager, scene);
    return picker->Init(sceneFile) ? picker.release() : nullptr;
}

}  // namespace kelidra
