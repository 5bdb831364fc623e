#include "classlib/failure.h"

#include <exception>
#include <new>
#include <string>

#include "classlib/application.h"
#include "classlib/dialog.h"
#include "macshim/toolbox.h"

void Failure(int16_t code, int32_t message) {
    throw CException{code, message};
}

void FailOSErr(OSErr err) {
    if (err != noErr) Failure(err, 0);
}

void FailNil(const void* pointer) {
    if (pointer) return;
    const OSErr err = MemError();
    Failure(err != noErr ? err : memFullErr, 0);
}

void FailResError(const void* resource) {
    if (resource) return;
    const OSErr err = ResError();
    Failure(err != noErr ? err : resNotFound, 0);
}

namespace {

void ShowFailure(const std::string& text) {
    HiliteMenu(0);
    InitCursor();
    Str255 message = {};
    message[0] = static_cast<uint8_t>(std::min<size_t>(text.size(), 255));
    memcpy(message + 1, text.data(), message[0]);
    ParamText(message, nullptr, nullptr, nullptr);
    const int16_t alert = gApplication && gApplication->phase == CApplication::Phase::Running ? 251 : 252;
    if (gDecorator) gDecorator->PositionDialog('ALRT', alert);
    StopAlert(alert, AlertFilter);
}

std::string TextOf(const CException& failure) {
    Str255 text = {};
    if (failure.message) GetIndString(text, failure.message >> 16, failure.message & 0xFFFF);
    if (text[0] == 0)
        if (Handle stored = GetResource('Estr', failure.code)) {
            const Size size = std::min<Size>(GetHandleSize(stored), sizeof text);
            memcpy(text, *stored, size);
            text[0] = std::min<int>(text[0], size - 1);
        }
    if (text[0] == 0) return "Error " + std::to_string(failure.code);
    return {reinterpret_cast<char*>(text + 1), text[0]};
}

}  // namespace

void ReportFailure(const CException& failure) {
    if (failure.code != kSilentErr) ShowFailure(TextOf(failure));
}

void ReportFailure() {
    try {
        throw;
    } catch (const CException& failure) {
        ReportFailure(failure);
    } catch (const std::bad_alloc&) {
        ReportFailure(CException{memFullErr, 0});
    } catch (const std::exception& other) {
        ShowFailure(std::string("Caught C exception: ") + other.what());
    }
}
