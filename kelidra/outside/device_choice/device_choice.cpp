// dRasterDLL.dll: lets the user choose among the render devices.
#include "kelidra/engine/device/driver_interface.h"
#include "platform/ui.h"

namespace kelidra {

int GetObjClass(const R3DDeviceRecord* devices, int count, const char* title) {
    if (count <= 1) return count - 1;
    std::vector<host::DialogItem> items{{.kind = host::DialogItem::Choice, .label = "Device"}};
    for (const R3DDeviceRecord& device : std::span(devices, count)) items[0].choices.push_back(device.identity.name);
    return host::RunDialog(title, items, {"OK", "Cancel"}) == 0 ? items[0].value : -1;
}

}  // namespace kelidra
