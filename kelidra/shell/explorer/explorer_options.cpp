// The explorer's options panel: three switches, and the commands for files and for leaving.
#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/outside/framework/framework.h"
#include "kelidra/shell/app/world.h"
#include "kelidra/shell/explorer/browser_gadget.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "kelidra/shell/explorer/intro_gadget.h"
#include "platform/locale.h"

namespace kelidra {
namespace {

constexpr uint32_t kOptionsPanelId = 0xC0C0;
enum OptionId : uint32_t { kExit = 0xF00F1, kHires, kSave, kNew, kLoad, kExport, kStrip, kSound };
constexpr CVector kPodiumLift{0, 100, 0};

constexpr const char* kProfileSection = "Options";
constexpr int kStoredOn = 0xC0CA, kStoredOff = 0xCACA, kNotStored = -6942;

void StoreSwitch(const char* key, bool on) {
    WriteProfileInt(kProfileSection, key, on ? kStoredOn : kStoredOff);
}

bool StoredSwitch(const char* key) {
    const int stored = GetProfileInt(kProfileSection, key, kNotStored);
    if (stored == kNotStored) StoreSwitch(key, true);
    return stored == kStoredOn || stored == kNotStored;
}

void ShowSwitch(const CMenuGadget& menu, OptionId id, bool on) {
    auto* widget = dynamic_cast<CBooleanWidget*>(menu.FindWidget(id));
    if (!widget) return;
    widget->on = on;
    widget->Refresh();
}

}  // namespace

void CExplorerGadget::ReadOptions(CDPFile& file) {
    if (!file.FindSection("GUI-Options")) return;
    CPanel* panel = optionMenu->AddPanel("OPTIONS", kOptionsPanelId, this, kEventOptionsPanel);

    const auto readTitles = [&] {
        optionsClosedCaption = file.ReadString();
        optionsOpenCaption = file.ReadString();
        panel->SetCaption(optionsClosedCaption);
        panel->Redraw();
    };
    const auto addButton = [&](OptionId id) {
        panel->AddWidget(WidgetType::Button, file.ReadString(), id, this, kEventOption);
    };
    const auto addSwitch = [&](const char* switchName, OptionId id) {
        auto* widget = panel->Add<CBooleanWidget>(WidgetType::Boolean, switchName, id, this, kEventOption);
        widget->caption = file.ReadString();
        widget->onCaption = file.ReadString();
        widget->Redraw();
    };
    const auto addSoundSwitch = [&] {
        addSwitch("SOUND", kSound);
        gInterfaceSoundsEnabled = StoredSwitch("Sound");
        ShowSwitch(*optionMenu, kSound, gInterfaceSoundsEnabled);
    };
    const auto readHook = [&] {
        const std::string objectName = file.ReadString();
        HookOptions(objectName, file.ReadString());
    };
    ReadKeyedSection(file, "GUI-Options",
                     {{"TITLE", readTitles},
                      {"STRIP", [&] { addSwitch("STRIP", kStrip); }},
                      {"MODEL", [&] { addSwitch("HIRES", kHires); }},
                      {"SOUND", addSoundSwitch},
                      {"EXPORT", [&] { addButton(kExport); }},
                      {"NEW", [&] { addButton(kNew); }},
                      {"LOAD", [&] { addButton(kLoad); }},
                      {"SAVE", [&] { addButton(kSave); }},
                      {"EXIT", [&] { addButton(kExit); }},
                      {"HOOK", readHook}});
}

void CExplorerGadget::HookOptions(const std::string& objectName, const std::string& partName) {
    CSceneObject* object = scene.FindObject(objectName);
    if (!object) return;
    optionMenu->SetHook(partName.empty() ? &object->Root() : object->FindNode(partName));
    optionsUnderPodium = host::EqualIgnoringCase(objectName, "podium");
}

void CExplorerGadget::ApplyStoredOptions() {
    CAvatarMakerGadget* maker = AvatarMaker();
    if (optionMenu->FindWidget(kStrip)) {
        ShowStripOff();
        if (maker) manager->Send(maker, kEventStripOff);
    }
    if (optionMenu->FindWidget(kHires)) {
        const bool fine = StoredSwitch("Hires");
        ShowSwitch(*optionMenu, kHires, fine);
        if (maker) SwitchModel(*maker, fine);
    }
}

void CExplorerGadget::ShowStripOff() {
    ShowSwitch(*optionMenu, kStrip, false);
}

void CExplorerGadget::SwitchModel(CAvatarMakerGadget& maker, bool fine) {
    maker.SwitchModel(fine);
    ShowSwitch(*optionMenu, kHires, maker.editingModelLoaded);  // the other one may be damaged
}

void CExplorerGadget::ChooseOption(const WidgetEvent& report) {
    CAvatarMakerGadget* maker = AvatarMaker();
    const bool replacesWork = (report.id == kNew || report.id == kLoad) && maker && maker->HasUnsavedWork();
    const auto askToDiscard = [&](EventCode yes, EventCode no) {
        return AskYesNo(optionMenu->FindWidget(report.id)->caption, texts.discard, this, yes, no, no, nullptr);
    };
    if (report.id == kNew && !replacesWork) return BeginAnew();
    if (report.id == kNew) askToDiscard(kEventNewConfirmed, kNoEvent);
    if (report.id == kExit) AskToQuit();
    if (report.id == kSound) StoreSwitch("Sound", gInterfaceSoundsEnabled = report.on);
    if (report.id == kHires) StoreSwitch("Hires", report.on);
    if (maker) {
        switch (report.id) {
            case kHires: SwitchModel(*maker, report.on); break;
            case kSave: maker->PromptSave(); break;
            case kLoad:
                loadPending = replacesWork ? askToDiscard(kEventOpenConfirmed, kEventLoadEnded) : maker->PromptOpen();
                break;
            case kExport: manager->Send(maker, kEventExport); break;
            case kStrip: manager->Send(maker, report.on ? kEventStripOn : kEventStripOff); break;
        }
    }
    FinishOption(kEventOption);
}

void CExplorerGadget::BeginAnew() {
    const WorldWait wait;
    if (optionMenu->OpenedPanel()) ToggleOptions(kEventOption, true);
    if (browser) browser->Restart();
    for (CMenuGadget* menu : {subMenu.get(), modalMenu.get()}) menu->PutHookBack();
    if (auto* intro = manager->Find<CIntroGadget>()) intro->Start();
}

void CExplorerGadget::FinishOption(EventCode code) {
    if (!loadPending) return ToggleOptions(code, true);
    if (optionMenu->OpenedPanel()) ShowOptionsPanel(false);  // the other menus wait for the end of the load
}

void CExplorerGadget::EndLoad() {
    if (std::exchange(loadPending, false)) ResumeAfterOptions();
}

void CExplorerGadget::ToggleOptions(EventCode code, bool broadcast) {
    const bool opens = !optionMenu->OpenedPanel();
    ShowOptionsPanel(opens);
    if (opens) {
        tabMenu->Suspend();
        subMenu->Suspend();
        if (browser) browser->Deactivate();
    } else {
        ResumeAfterOptions();
    }
    const OptionsToggled toggled{code, broadcast};
    if (broadcast) manager->Broadcast(kEventOptionsToggled, &toggled);
}

void CExplorerGadget::ShowOptionsPanel(bool open) {
    CPanel* panel = optionMenu->PanelAt(0);
    open ? void(optionMenu->OpenPanel(panel)) : optionMenu->ClosePanel();
    panel->SetCaption(open ? optionsOpenCaption : optionsClosedCaption);
    panel->Redraw();
    CAvatarMakerGadget* maker = AvatarMaker();
    if (maker && optionsUnderPodium) maker->RaisePodium(open ? kPodiumLift : kPodiumLift.Negated());
}

void CExplorerGadget::ResumeAfterOptions() {
    tabMenu->Resume();
    subMenu->Resume();
    if (browser && !locked) browser->Activate();  // an option may have opened a dialog
}

}  // namespace kelidra
