// Tells the user, in dialogs of the host, that there is no 3D device to draw the interface with.
#pragma once

#include <string>

namespace kelidra {

struct DeviceErrorTexts {
    std::string title = "A problem occured";
    std::string message = "Please check your DirectX configuration.";
    std::string detailsButton = "Details>>";
    std::string detailsTitle = "Details";
    std::string details = "No Details";
    bool detailsNameAFile = false;

    bool LoadTexts(const std::string& sceneFile);  // false without a section "D3DErrors"
    std::string DetailsText() const;
};

void ShowDeviceError(const std::string& sceneFile);

}  // namespace kelidra
