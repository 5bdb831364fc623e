#include "kelidra/engine/device/error_dialogs.h"

#include "kelidra/engine/device/device_settings.h"
#include "kelidra/engine/files/sectioned_file.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {

bool DeviceErrorTexts::LoadTexts(const std::string& sceneFile) {
    static constexpr struct {
        const char* key;
        std::string DeviceErrorTexts::*text;
        bool namesAFile = false;
    } kKeys[] = {
        {"Title", &DeviceErrorTexts::title},
        {"Msg", &DeviceErrorTexts::message},
        {"ButtonTitle", &DeviceErrorTexts::detailsButton},
        {"DetailTitle", &DeviceErrorTexts::detailsTitle},
        {"DetailMsg", &DeviceErrorTexts::details},
        {"DetailFile", &DeviceErrorTexts::details, true},
    };
    CDPFile file;
    if (!file.Read(sceneFile)) return false;
    file.SetMode(CDPFile::Mode::Read);
    if (!file.FindSection("D3DErrors")) return false;
    for (; !file.EndOfSection(); file.NextLine()) {
        const std::string key = file.ReadString();
        for (const auto& known : kKeys) {
            if (!host::EqualIgnoringCase(key, known.key)) continue;
            this->*known.text = file.ReadRawString();
            if (known.text == &DeviceErrorTexts::details) detailsNameAFile = known.namesAFile;
        }
    }
    return true;
}

std::string DeviceErrorTexts::DetailsText() const {
    if (!detailsNameAFile) return details;
    std::string text = host::ReadWholeFile(details).value_or("File Not Found");
    std::erase_if(text, [](char c) { return c == '\0' || c == '\r'; });
    return text;
}

void ShowDeviceError(const std::string& sceneFile) {
    DeviceErrorTexts texts;
    if (!texts.LoadTexts(sceneFile)) {
        CDeviceSettings settings;
        settings.Read();
        texts.LoadTexts(settings.InstalledSceneFile());
    }
    constexpr int kDetailsButton = 1;
    std::vector<host::DialogItem> items{{.label = texts.message}};
    while (host::RunDialog(texts.title, items, {"Quit", texts.detailsButton}) == kDetailsButton)
        host::MessageBoxA(nullptr, texts.DetailsText().c_str(), texts.detailsTitle.c_str(), host::MB_OK);
}

}  // namespace kelidra
