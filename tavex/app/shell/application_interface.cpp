// The choice between the composited interface and the classic palettes, and the colours that its controls set.
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/library/docked_library.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/support/port_colours.h"

namespace {

uint32_t Answer(const RGBColor& colour, RGBColor* out) {
    if (out) *out = colour;
    return PackedColour(colour);
}

}  // namespace

// Palettes that were open are open afterwards, in their other form.
void TUIApp::SetInterfaceMode(bool on) {
    if (on == bool(interfaceManager)) return;
    const bool showedAnimation = gAnimPalette->IsOpen(), showedLibrary = IsLibraryShown();
    gAnimPalette->Close(false);
    if (showedLibrary) DoCommand(cmdLibraries);

    if (on) gModes->Close(false);
    if (!on) gPreferences.parmDialsOn = true;
    interfaceManager = on ? std::make_unique<CInterfaceManager>() : nullptr;
    gPreferences.useVelmUI = on;
    if (showedAnimation != gAnimPalette->IsOpen()) DoCommand(cmdAnimationPalette);
    if (showedLibrary) DoCommand(cmdLibraries);
    KeepPreferences();
    if (!document) return;

    document->ArrangeWindow();
    ShowEditingTools();
    gModes->UpdateToolButtons();
    document->RebuildFigurePopup();
    document->DoCommand(cmdEvaluateRedraw);
}

bool TUIApp::IsLibraryShown() const {
    return interfaceManager ? gLibrariesT3 && gLibrariesT3->IsOpen() : gLibraries && gLibraries->Window()->IsVisible();
}

void TUIApp::ToggleLibrary() {
    if (interfaceManager) return IsLibraryShown() ? void(gLibrariesT3->Close(false)) : gLibrariesT3->Open();
    IsLibraryShown() ? gLibraries->CloseWindow(gLibraries->Window()) : gLibraries->OpenPalette();
}

void TUIApp::SetForegroundColor(const RGBColor& colour) {
    gForegroundColor = gPreferences.foregroundColor = colour;
}

void TUIApp::SetBackgroundColor(const RGBColor& colour) {
    gBackgroundColor = gPreferences.backgroundColor = colour;
}

void TUIApp::SetShadowColor(const RGBColor& colour) {
    gShadowColor = colour;
}

void TUIApp::SetGroundColor(const RGBColor& colour) {
    if (document) document->SetGroundColour(colour);
}

uint32_t TUIApp::GetForegroundColor(RGBColor* out) const {
    return Answer(gForegroundColor, out);
}

uint32_t TUIApp::GetBackgroundColor(RGBColor* out) const {
    return Answer(gBackgroundColor, out);
}

uint32_t TUIApp::GetShadowColor(RGBColor* out) const {
    return Answer(gShadowColor, out);
}

uint32_t TUIApp::GetGroundColor(RGBColor* out) const {
    return document ? document->GetGroundColour(out) : 0;
}
