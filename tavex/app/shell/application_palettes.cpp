// Showing and hiding the palettes and editors that float beside the document, and keeping their places.
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/document/tui_doc.h"
#include "tavex/app/shell/tui_app.h"
#include "tavex/fileformat/preferences.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/globals.h"
#include "tavex/ui/animation/anim_palette.h"
#include "tavex/ui/animation/parameter_graph_window.h"
#include "tavex/ui/editors/group_editor.h"
#include "tavex/ui/editors/image_maps_window.h"
#include "tavex/ui/editors/joint_editor.h"
#include "tavex/ui/library/library_palette.h"
#include "tavex/ui/manager/manager.h"
#include "tavex/ui/modes/mode_palette.h"
#include "tavex/ui/panes/document_window.h"
#include "tavex/ui/support/command_numbers.h"
#include "tavex/ui/walk/walk_designer_window.h"

namespace {

bool IsShown(const CDirector* palette) {
    return palette && palette->Window() && palette->Window()->IsVisible();
}

void Hide(CDirector* palette) {
    if (IsShown(palette)) palette->CloseWindow(palette->Window());
}

Point CornerOf(const CDirector& palette) {
    const Rect place = palette.Window()->GetBounds();
    return {place.top, place.left};
}

// They are made when they are first wanted, and come back where they were. Close is then for them.
template <typename Editor>
void ToggleEditor(Editor*& editor, Point kept = GetPalettePosition(2)) {
    if (IsShown(editor)) return Hide(editor);
    if (editor) {
        editor->OpenAt(CornerOf(*editor));
    } else {
        editor = new Editor;
        editor->Init(gTavex);
        if (gTavex->document) editor->ReattachDirector(gTavex->document);
        editor->OpenFirst(kept, GetPalettePosition(2));
    }
    if (IsShown(editor)) editor->Window()->Select();
}

void ToggleJointEditor() {
    ToggleEditor(gJointEditor, gPreferences.jointTweakLoc);
    if (!IsShown(gJointEditor)) return;
    gJointEditor->SetActor(gCurrentActor);
    if (gTavex->document) gTavex->document->DoCommand(cmdEvaluateRedraw);
}

template <typename Test>
void CloseGraphWindows(const TUIDoc* document, Test isConcerned) {
    if (!document) return;
    for (CDirector* director : std::vector(document->Directors())) {
        auto* graph = dynamic_cast<CParmGraphWindow*>(director);
        if (graph && (!graph->GetActor() || isConcerned(*graph->GetActor()))) graph->Close(false);
    }
}

}  // namespace

Point GetPalettePosition(int index) {
    constexpr Point kOn640[] = {{85, 469}, {106, 394}, {270, 280}}, kOn800[] = {{85, 469}, {85, 636}, {392, 305}},
                    kOnOthers[] = {{86, 475}, {86, 646}, {508, 7}};
    const int width = (*GetGrayRgn())->rgnBBox.right;
    return (width == 640 ? kOn640 : width == 800 ? kOn800 : kOnOthers)[index];
}

bool TUIApp::DoPaletteCommand(int32_t command, intptr_t extra) {
    switch (command) {
        case cmdJointEditor: ToggleJointEditor(); break;
        case cmdGroupEditor: ToggleEditor(gGroupEditor, gPreferences.groupPaletteLoc); break;
        case cmdWalkDesigner: ToggleEditor(gWalkDesignWindow); break;
        case cmdEditingTools: IsShown(gModes) ? gModes->Window()->Hide() : ShowEditingTools(); break;
        case cmdParameterDials: ToggleParameterDials(); break;
        case cmdLibraries: ToggleLibrary(); break;
        case cmdAnimationPalette:
            gAnimPalette->IsOpen() ? void(gAnimPalette->Close(false)) : gAnimPalette->Show();
            break;
        case cmdGraph:
            if (document) OpenParameterGraph(*document, extra != 0);
            break;
        case cmdImageMaps: OpenImageMapsWindow(*this); break;
        case cmdHidePalettes: HidePalettes(); break;
        default: return false;
    }
    return true;
}

void TUIApp::UpdatePaletteMenus() const {
    const struct {
        int32_t command;
        bool isOffered, isShown;
    } items[] = {
        {cmdEditingTools, true, IsShown(gModes)},
        {cmdParameterDials, true, IsShown(gModes) && gPreferences.parmDialsOn},
        {cmdLibraries, true, IsLibraryShown()},
        {cmdAnimationPalette, true, gAnimPalette->IsOpen()},
        {cmdGraph, document && gCurrentActor, false},
        {cmdJointEditor, document != nullptr, IsShown(gJointEditor)},
        {cmdGroupEditor, document != nullptr, IsShown(gGroupEditor)},
        {cmdWalkDesigner, document != nullptr, IsShown(gWalkDesignWindow)},
    };
    for (const auto& item : items) {
        if (item.isOffered) gBartender->Enable(item.command);
        gBartender->Check(item.command, item.isShown);
    }
}

void TUIApp::ShowEditingTools() {
    if (interfaceManager || IsShown(gModes)) return;
    static bool hasBeenOpen = false;  // from then on it knows its place better than the preferences
    gModes->ShowDials(gPreferences.parmDialsOn);
    gModes->OpenAt(std::exchange(hasBeenOpen, true) ? CornerOf(*gModes) : gPreferences.modePaletteLoc);
    gModes->RefreshDialValues();
    if (document) document->DocumentWindow()->LeaveToPalettes();
}

// The dials are the lower part of the palette of tools: they bring it along.
void TUIApp::ToggleParameterDials() {
    gPreferences.parmDialsOn = !gPreferences.parmDialsOn || !IsShown(gModes);
    gModes->ShowDials(gPreferences.parmDialsOn);
    ShowEditingTools();
}

// The library and the time line come back with the next document.
void TUIApp::HidePalettes() {
    CloseGraphWindows(document, [](const actor&) { return true; });
    Hide(gJointEditor);
    Hide(gGroupEditor);
    Hide(gWalkDesignWindow);
    gModes->Close(false);
    if (IsLibraryShown()) {
        ToggleLibrary();
        gPreferences.libraryPaletteOn = true;
    }
    if (gAnimPalette->IsOpen()) {
        gAnimPalette->Close(false);
        gPreferences.animPaletteOn = true;
    }
}

void TUIApp::RememberPalettePlaces() const {
    if (IsShown(gModes)) gPreferences.modePaletteLoc = CornerOf(*gModes);
    if (IsShown(gLibraries)) gLibraries->KeepPlace();
    if (gJointEditor) gPreferences.jointTweakLoc = CornerOf(*gJointEditor);
    if (gGroupEditor) gPreferences.groupPaletteLoc = CornerOf(*gGroupEditor);
    gAnimPalette->RememberPlace();
    if (document) document->RememberHierarchyPlace();
}

void TUIApp::CloseGraphWindowsOfFigure(const figure& object) {
    CloseGraphWindows(document, [&](const actor& shown) { return shown.figure == &object; });
}

void TUIApp::CloseGraphWindowsOfActor() {
    CloseGraphWindows(document, [](const actor& shown) { return &shown == gCurrentActor.Get(); });
}
