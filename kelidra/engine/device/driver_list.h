// Finds the render driver libraries, lists their devices, chooses among them, and loads and unloads drivers.
#pragma once

#include <functional>
#include <span>

#include "kelidra/engine/device/driver_interface.h"

namespace kelidra {

// Stands in while the real driver is set aside.
class R3DNullDriver final : public R3DDriver {};

void SetR3DDriverFolder(const char* path);  // null: beside the program

// Calls back for each device until the answer is false. The list is made at the first call. False when there is no
// driver library.
bool R3DenumDevice(R3DDeviceRecord* scratch, const std::function<bool(const R3DDeviceRecord&)>& callback);
int AddR3DDevice(const R3DDeviceRecord* record, const char* libraryPath);  // for the drivers to call
void FreeR3DDeviceList();

int ChooseR3DDevice(std::span<const R3DDeviceRecord> devices);  // the best one's place, or -1

R3DDriver* LoadR3DDriver(const char* libraryPath);
R3DDriver* LoadR3DDriverForDevice(int index);
bool UnloadR3DDriver(R3DDriver* driver);

// Exchange the driver in the slot for an R3DNullDriver and back. They nest, and answer the depth.
int SetAsideR3DDriver(R3DDriver*& slot);
int RestoreR3DDriver(R3DDriver*& slot);

}  // namespace kelidra
