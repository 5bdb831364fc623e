// The file manager as the user meets it: a panel for each garment, the events of those panels, pulling clothes off.
#include <algorithm>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/avatar/clothes/patch_banks.h"
#include "kelidra/avatar/face/face_editor.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "kelidra/engine/images/image_cache.h"
#include "kelidra/shell/app/world.h"
#include "kelidra/shell/explorer/dialog_box_gadget.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "kelidra/shell/widgets/menus_panels.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace kelidra {
namespace {

constexpr EventCode kEventExportChosen = 0xDEAD6660, kEventExportCancelled = 0xDEAD6661;
constexpr int kFaceTextureNumber = 6;
constexpr int kReachToMakeUp = 6;  // pixels from the pointer: freckles are smaller than their gaps

const WidgetEvent* ReportOf(const void* data, WidgetType type) {
    const auto* report = static_cast<const WidgetEvent*>(data);
    return report && report->type == type ? report : nullptr;
}

void ScaleHeight(CWidget& widget, float factor) {
    if (widget.object) widget.object->SetScaleXYZ(1, factor, 1);
}

}  // namespace

void FileMan::CreatePackagePanel(CSappe& package) {
    const int tabId = FindPanelForLevel(package.level);
    CPanel* tab = menuGadget && tabId != FileSettings::kNoPanel ? menuGadget->FindPanel(tabId) : nullptr;
    if (!tab || package.level == 0 || package.level == settings.faceLevel ||
        settings.noPanelLevels.Has(package.level)) {
        return;
    }
    CPanel* panel = AddPackageEntry(*tab, package);
    if (!panel) return;

    if (package.layer || !package.items.empty()) {
        if (bankPicker && !settings.noPatchLevels.Has(package.level)) AddPatternWidgets(*panel, package.pattern);
        auto* colour =
            panel->Add<CColorPickerWidget>(WidgetType::PickRgb, "", nextWidgetId++, &avatarMaker, kEventPackageColour);
        colour->SetRgb(package.tint.red, package.tint.green, package.tint.blue);
        colour->tag = &package;
    }
    if (package.layer && !settings.noAlphaLevels.Has(package.level)) {
        auto* fader =
            panel->Add<CPickerWidget>(WidgetType::Picker, "", nextWidgetId++, &avatarMaker, kEventPackageAlpha);
        fader->value = 1 - package.layer->opacity;
        fader->Redraw();
        fader->tag = &package;
    }
}

CPanel* FileMan::AddPackageEntry(CPanel& tab, CSappe& package) {
    CWidget* entry = tab.FindWidgetByName(package.name);
    if (!entry)
        entry = tab.AddWidget(WidgetType::ButtonList, package.name, nextWidgetId++, &avatarMaker, kEventPackageEntry);
    entry->owner = &avatarMaker;
    entry->event = kEventPackageEntry;
    entry->tag = &package;
    package.hasMenuEntry = true;
    package.menuNumber = int(tab.id);
    tab.SortWidgets([this](const CWidget& each) { return LevelOfEntry(each); });
    const auto* buttonList = dynamic_cast<CButtonListWidget*>(entry);
    return buttonList ? buttonList->SubPanel() : nullptr;
}

// Entries that are no garments' come first.
float FileMan::LevelOfEntry(const CWidget& entry) const {
    const auto owner = std::ranges::find_if(packages, [&](const auto& each) { return each.get() == entry.tag; });
    return owner == packages.end() ? 0 : (*owner)->level;
}

void FileMan::AddPatternWidgets(CPanel& panel, const std::string& pattern) {
    CWidget* sheet =
        panel.AddWidget(WidgetType::Bitmap, "Patchwork", nextWidgetId++, bankPicker, CBankPicker::kEventSheetPressed);
    auto* combo =
        panel.Add<CComboWidget>(WidgetType::Combo, "combo", nextWidgetId++, bankPicker, CBankPicker::kEventBankChosen);
    // A sheet is half as high as a picture. What hangs below inherits that, so the combo makes up for it.
    ScaleHeight(*sheet, 0.5f);
    ScaleHeight(*combo, 2);
    sheet->tag = static_cast<CWidget*>(combo);
    combo->tag = sheet;

    for (const CPatchBank& bank : bankPicker->Banks()) combo->AddItem(bank.name);
    combo->index = bankPicker->BankWith(pattern);
    bankPicker->ShowSheet(*sheet, combo->index);
    combo->Redraw();
    bankPicker->SetTarget(&avatarMaker, kEventPackagePattern);
}

int FileMan::HandleEvent(EventCode code, const void* data, void*) {
    switch (code) {
        case kEventPackageEntry: ChoosePackage(ReportOf(data, WidgetType::ButtonList)); break;
        case kEventPackageColour:
            if (const WidgetEvent* report = ReportOf(data, WidgetType::PickRgb)) {
                ChangeCurrentPackage([&](CSappe& package) { SetTint(package, report->colour); });
            }
            break;
        case kEventPackageAlpha:
            if (const WidgetEvent* report = ReportOf(data, WidgetType::Picker)) {
                ChangeCurrentPackage([&](CSappe& package) { SetOpacity(package, 1 - report->value); });
            }
            break;
        case kEventPackagePattern:
            ChangeCurrentPackage([&](CSappe& package) { SetPattern(package, static_cast<const char*>(data)); });
            break;
        case kEventFacePicture: return RunFacePackage(*static_cast<const CImage*>(data)) ? 0 : kFaceRefused;
        case kEventFaceColour:
            if (const WidgetEvent* report = ReportOf(data, WidgetType::PickRgb)) TintFace(report->colour);
            break;
        case kEventExport: AskExportFile(); break;
        case kEventExportChosen: Export(data ? static_cast<const char*>(data) : ""); break;
        case kEventStripOff: ShowAllLevels(); break;
        case kEventStripOn: {
            const WorldWait wait;
            showAllLevels = false;
            ReapplyTab();
            break;
        }
        case kEventTabOpened:
            if (data) lastTab = float(static_cast<const TabOpened*>(data)->id);
            ReapplyTab();
            break;
    }
    return 0;
}

void FileMan::ChoosePackage(const WidgetEvent* entryReport) {
    currentPackage = nullptr;
    for (const auto& package : packages) {
        if (entryReport && entryReport->tag == package.get()) currentPackage = package.get();
    }
}

void FileMan::ChangeCurrentPackage(const std::function<void(CSappe&)>& change) {
    if (!currentPackage) return;
    const WorldWait wait;
    change(*currentPackage);
    RebuildTexture();
}

void FileMan::ShowAllLevels() {
    showAllLevels = true;
    ApplyTab(kAllTabs);
    if (CGadget* explorer = gadgets.FindGadget(CExplorerGadget::kName)) gadgets.Send(explorer, kEventStripOff);
}

// Other copies of the program use the same folder, each for a face of its own.
bool FileMan::NameFaceFiles() {
    char path[host::MAX_PATH];
    host::CreateDirectoryA(settings.tempFolder.c_str(), nullptr);  // who tidies up takes it for rubbish
    if (facePackageFile.empty() && host::GetTempFileNameA(settings.tempFolder.c_str(), "Vis", 0, path))
        facePackageFile = path;
    return !facePackageFile.empty();
}

// The face goes the way of all paint: as a package, which is written for the purpose.
bool FileMan::RunFacePackage(const CImage& face) {
    const WorldWait wait;
    const auto refuse = [](const std::string& path) {
        ShowWarning({"Cannot write the picture", path, host::WhyNotWritten(host::GetLastError())});
        return false;
    };
    if (!NameFaceFiles()) return refuse(settings.tempFolder);
    const std::string picturePath = FacePictureFile();

    CDPFile file;
    file.Create(facePackageFile, "FULLSAP", "1.0a", "Varnel");
    file.AddSection("GENERAL");
    file.WriteLine("name", faceEditor ? faceEditor->Title() : "");
    file.WriteLine("Level", settings.faceLevel);
    file.AddSection("QXJ");
    file.WriteLine(kFaceTextureNumber, GetFileName(picturePath));
    if (!face.SaveTga(picturePath)) return refuse(picturePath);
    if (!file.Write()) return refuse(facePackageFile);
    UncacheImage(picturePath);

    CSappe* package = LoadPackage(facePackageFile, true);
    if (package) SetTint(*package, faceColour);
    RebuildTexture();
    return package;
}

void FileMan::TintFace(Rgb8 tint) {
    CSappe* package = PackageAt(settings.faceLevel);
    if (!package || !package->layer) return;
    const WorldWait wait;
    faceColour = tint;
    const uint32_t word = 0xFF000000 | tint.red << 16 | tint.green << 8 | tint.blue;
    if (faceEditor) gadgets.Send(faceEditor, kEventFaceTinted, &word, nullptr, true);
    SetTint(*package, tint);
    RebuildTexture();
}

void FileMan::AskExportFile() {
    if (auto* dialogs = gadgets.Find<CDialBox>()) {
        dialogs->AskSaveFile(settings.saveTitle, avatarMaker.ProposedFile(settings.packageFolder, "wrl"), &avatarMaker,
                             kEventExportChosen, kEventExportCancelled);
    }
}

void FileMan::Export(const std::string& name) {
    ShowAllLevels();  // first, or the shape of the levels above the tab would be missing
    if (name.empty()) return;
    if (!SaveAvatTex(name))
        return ReportFailure(gadgets, settings.saveTitle, name, host::WhyNotWritten(host::GetLastError()));
    if (avatarMaker.avatarName.empty()) avatarMaker.avatarName = RemoveExtension(GetFileName(name));
    if (auto* dialogs = gadgets.Find<CDialBox>()) {
        dialogs->ShowMessage(settings.saveTitle, "Saved in folder " + settings.packageFolder);
    }
}

bool FileMan::CanBeRemoved(const CSappe& package) const {
    return package.level > 0 && !settings.noRemoveLevels.Has(package.level);
}

MeshPtr FileMan::PickClothing(const CPointerGadget& pointer) {
    const PickInfo& pick = pointer.pressPick;
    if (!pick.face) return nullptr;
    pickedIsItem = !assembler.IsBodyMaterial(pick.face->material);
    if (pickedIsItem) return PickItem(pick.part);
    return PickLayer(textureEngine.IndexOfMaterial(pick.face->material), pick.GetTexCoord());
}

MeshPtr FileMan::PickItem(int part) {
    const int entry = assembler.SourceOf(part);
    const auto owner =
        std::find_if(packages.rbegin(), packages.rend(), [&](const auto& package) { return package->HasEntry(entry); });
    if (owner == packages.rend() || !CanBeRemoved(**owner)) return nullptr;
    pickedPackage = owner->get();
    wornBeforePick = assembler.Active();
    return assembler.TakeOff(entry);
}

CSappe* FileMan::LayerAt(int texture, TexCoord place, int reach) const {
    const auto topmost = std::find_if(packages.rbegin(), packages.rend(), [&](const auto& package) {
        return package->layer && package->level > 0 && (package->level < levelLimit || levelLimit == kAllTabs) &&
               texture >= 0 &&
               package->layer->CoverageAt(texture, place.u, place.v, package->IsClothing() ? 0 : reach) > 0;
    });
    return topmost != packages.rend() && CanBeRemoved(**topmost) ? topmost->get() : nullptr;
}

MeshPtr FileMan::PickLayer(int texture, TexCoord place) {
    pickedPackage = LayerAt(texture, place, 0);
    if (!pickedPackage) pickedPackage = LayerAt(texture, place, kReachToMakeUp);
    if (!pickedPackage) return nullptr;
    wornBeforePick = assembler.Active();
    const CPatchLayer& layer = *pickedPackage->layer;
    MeshPtr layerAlone = textureEngine.BuildPreviewMesh(*avatarMaker.model->mesh, layer);
    textureEngine.MarkLayer(layer);
    RebuildTexture();
    return layerAlone;
}

void FileMan::EndPick() {
    if (!pickedPackage) return;
    if (pickedPackage->level == settings.faceLevel) {
        if (faceEditor) gadgets.Send(faceEditor, kEventFaceTakenOff, nullptr, nullptr, true);
        faceColour = kNoTint;
    }
    Drop(*pickedPackage);
    RebuildTexture();
}

void FileMan::PutBackPicked() {
    const CSappe* package = std::exchange(pickedPackage, nullptr);
    if (!package) return;
    assembler.ClearActive();
    for (int entry : wornBeforePick) assembler.AddActive(entry);
    assembler.Reassemble();
    if (package->layer) textureEngine.MarkLayer(*package->layer);
    RebuildTexture();
}

}  // namespace kelidra
