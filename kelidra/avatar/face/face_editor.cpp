#include "kelidra/avatar/face/face_editor.h"

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/shell/app/world.h"
#include "kelidra/shell/explorer/dialog_box_gadget.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "platform/files.h"

namespace kelidra {
namespace {

constexpr const char* kSaveSection = "Visage";
constexpr const char* kNoFile = "NONE";

// Nothing when the pick missed the picture, as on the plate around it.
std::optional<GridPoint> PointOnPicture(const PickInfo& pick, const CWidget& display) {
    if (!pick.object || pick.object.get() != display.object.get() || !pick.face) return {};
    if (gMaterialTable.At(pick.face->material) != display.brush->Material()) return {};
    const TexCoord uv = pick.GetTexCoord();
    return GridPoint{TruncateToInt(uv.u * kGridEnd), TruncateToInt(uv.v * kGridEnd)};
}

}  // namespace

CFaceEditorGadget::CFaceEditorGadget(CGadgetManager* manager, CScene& scene) : CGadget(manager, kName), scene(scene) {}

void CFaceEditorGadget::Deactivate() {
    hidden = true;
    CGadget::Deactivate();
}

int CFaceEditorGadget::Frame(uint32_t) {
    if (hidden || !hasPhoto || !pointer || !display) return 1;
    const bool released = heldAt && !pointer->Held(MouseButton::Left);
    // The last step of a drag is picked when the button is already up.
    const std::optional<GridPoint> point = PointOnPicture(released ? gPick : pointer->pick, *display);

    if (point && pointer->Pressed(MouseButton::Left)) {
        fitting.PointerReleased();
        fitting.PointerPressed(*point);
        heldAt = point;
        return DrawOverlay(), 1;
    }
    const bool dragged = heldAt && point && point != heldAt && fitting.PointerDragged(*point);
    if (dragged) {
        heldAt = point;
        isFitted = true;
        SetModified(true);
    }
    if (released) {
        fitting.PointerReleased();
        heldAt.reset();
    }
    if (dragged || released) DrawOverlay();
    return 1;
}

int CFaceEditorGadget::HandleEvent(EventCode code, const void* data, void*) {
    if (code == kEventFaceTakenOff) ForgetFace();
    if (code == kEventIntroStarted) tabOpen = false, ShowHint();
    if (!data) return 0;
    switch (code) {
        case kEntry: HandleWidget(*static_cast<const WidgetEvent*>(data)); break;
        case kEventTabOpened:
            tabOpen = static_cast<const TabOpened*>(data)->id == kFaceTab;
            ShowHint();
            break;
        case kExportChosen: Export(static_cast<const char*>(data)); break;
        case kImportChosen: Import(static_cast<const char*>(data)); break;
        case kEventFaceTinted: {
            const uint32_t word = *static_cast<const uint32_t*>(data);
            colour = {static_cast<uint8_t>(word >> 16), static_cast<uint8_t>(word >> 8), static_cast<uint8_t>(word)};
        }
    }
    return 0;
}

void CFaceEditorGadget::HandleWidget(const WidgetEvent& report) {
    if (report.id == kEntry) {
        if (report.type != WidgetType::ButtonList) hidden = !report.open;
        if (report.type == WidgetType::ButtonList && !report.open) Wake();
        return;
    }
    if (hidden) return;
    switch (report.id) {
        case kApply: return Apply();
        case kImport: return AskForPhoto();
        case kExport: return AskForExport();
        case kReset: return ResetGrid();
        case kTwin: return NextTwinMode();
        case kImportOrExport: return report.on ? AskForPhoto() : AskForExport();
        case kResetOrApply: return report.on ? ResetGrid() : Apply();
        case kEdit:
            fitting.quadMode = !fitting.quadMode;
            ShowModes();
            return DrawOverlay();
    }
}

void CFaceEditorGadget::Wake() {
    fitting.Deselect();
    DrawOverlay();
    if (pointer) pointer->ResetButtons();
    hidden = false;
    Activate();
}

void CFaceEditorGadget::ShowHint() {
    CSceneObject* hint = scene.FindObject("visage");
    if (tabOpen && hasPhoto) {
        scene.ShowObject(hint);
    } else {
        scene.HideObject(hint);
    }
}

void CFaceEditorGadget::AskForPhoto() {
    if (auto* dialogs = manager->Find<CDialBox>()) {
        const std::string others = shippedFolder.empty() ? "" : scene.dataFolder + shippedFolder;
        dialogs->AskOpenFile(importTitle, {scene.dataFolder + photoFolder, "*.*", others}, this, kImportChosen,
                             kImportCancelled);
    }
}

void CFaceEditorGadget::Import(const std::string& path) {
    if (path.empty()) return;
    if (!ImportPhoto(path))
        return ReportFailure(*manager, importTitle, path, host::WhyNotRead(host::GetLastError(), "picture"));
    fitting.grid.ReturnToRest();
    fitting.Restart();
    isFitted = false;
    ShowPhoto();
    SetModified(true);
}

bool CFaceEditorGadget::ImportPhoto(const std::string& path) {
    const WorldWait wait;
    std::optional<CImage> loaded = LoadPhoto(path);
    if (!loaded) return false;
    photo = std::move(*loaded);
    hasPhoto = true;
    ShowHint();
    return true;
}

void CFaceEditorGadget::AskForExport() {
    auto* dialogs = manager->Find<CDialBox>();
    if (!hasPhoto || !dialogs) return;
    MakeFace();
    dialogs->AskSaveFile(exportTitle, FreePath(scene.dataFolder + photoFolder + "\\Face.tga"), this, kExportChosen,
                         kExportCancelled);
}

void CFaceEditorGadget::Export(const std::string& path) {
    const WorldWait wait;
    if (!path.empty() && !facePicture.SaveTga(path))
        ReportFailure(*manager, exportTitle, path, host::WhyNotWritten(host::GetLastError()));
}

void CFaceEditorGadget::Apply() {
    if (hasPhoto && SendFace()) ShowColourPicker();
}

bool CFaceEditorGadget::SendFace() {
    MakeFace();
    CGadget* maker = manager->FindGadget(CAvatarMakerGadget::kName);
    if (maker && manager->Send(maker, kEventFacePicture, &facePicture) == kFaceRefused) return SetModified(true), false;
    applied.emplace().photo.CopyFrom(photo);
    applied->grid = fitting.grid;
    applied->twin = twin;
    SetModified(false);
    return true;
}

void CFaceEditorGadget::MakeFace() {
    const WorldWait wait;
    facePicture = WarpPhoto(photo, fitting.grid);
    facePicture.CopyPlanes(mask, kAlphaPlane);
    if (twin == Twin::LeftToRight) facePicture.MirrorLeftToRight();
    if (twin == Twin::RightToLeft) facePicture.MirrorRightToLeft();
}

void CFaceEditorGadget::NextTwinMode() {
    twin = static_cast<Twin>((static_cast<size_t>(twin) + 1) % twinCaptions.size());
    ShowModes();
    if (applied && !modified) SendFace();
}

void CFaceEditorGadget::ResetGrid() {
    if (!hasPhoto) return;
    fitting.grid = configuredGrid;
    fitting.Restart();
    isFitted = false;
    DrawOverlay();
    SetModified(true);
}

void CFaceEditorGadget::ForgetFace() {
    applied.reset();
    colour = {255, 255, 255};
    colourPicker->SetRgb(colour.red, colour.green, colour.blue);
    colourPicker->Conceal();
    colourPicker->Hide();
}

// As after a start.
void CFaceEditorGadget::StartAnew() {
    ForgetFace();
    hasPhoto = false;
    twin = Twin::None;
    fitting.quadMode = true;
    fitting.grid = configuredGrid;
    fitting.Restart();
    if (display) display->brush->RestoreBackground();
    ShowModes();
    ShowHint();
    SetModified(false);
}

bool CFaceEditorGadget::SaveVisage(const std::string& savePath, CDPFile& file) const {
    const std::string photoPath = ChangeExtension(savePath, "JPG"), gridPath = ChangeExtension(savePath, "GRD");
    std::optional<std::string> photoBytes = HasFace() ? applied->photo.FileBytes(photoPath) : std::nullopt;
    if (!photoBytes) return false;
    file.AddCompanion(photoPath, std::move(*photoBytes));
    file.AddCompanion(applied->grid.AsFile(gridPath));
    return file.AddSection(kSaveSection) && file.WriteLine("Grid", Quoted(GetFileName(gridPath))) &&
           file.WriteLine("BitMap", Quoted(GetFileName(photoPath))) &&
           file.WriteLine("TwinMode", static_cast<int>(applied->twin)) &&
           file.WriteLine("Color", colour.red, colour.green, colour.blue);
}

bool CFaceEditorGadget::LoadVisage(const std::string& savePath, CDPFile& file) {
    StartAnew();
    std::string gridName = kNoFile, photoName = kNoFile;
    Rgb8 tint = {255, 255, 255};
    const auto readByte = [&] { return static_cast<uint8_t>(file.ReadInt()); };
    const auto readTwin = [&] {
        twin = static_cast<Twin>(std::clamp<int>(file.ReadInt(), 0, twinCaptions.size() - 1));
    };
    if (!ReadKeyedSection(file, kSaveSection,
                          {TextKey(file, "Grid", gridName),
                           TextKey(file, "BitMap", photoName),
                           {"TwinMode", readTwin},
                           {"Color", [&] {
                                tint = {readByte(), readByte(), readByte()};
                            }}}))
        return false;

    // Files that were copied under a new name still name those of the avatar that they come from.
    const auto pathOf = [&](const std::string& name) {
        const std::string own = ChangeExtension(savePath, GetFileExtension(name));
        return host::FileExists(own.c_str()) ? own : GetFileFolder(savePath) + name;
    };
    const std::string gridPath = pathOf(gridName), photoPath = pathOf(photoName);
    const bool gridRead = gridName == kNoFile || fitting.grid.Read(gridPath);
    if (!gridRead) ShowWarning({"Cannot read the face grid", gridPath});
    const bool photoRead = photoName == kNoFile || ImportPhoto(photoPath);
    if (!photoRead) ShowWarning({"Cannot read the picture", photoPath});

    fitting.Restart();
    ShowModes();
    if (!hasPhoto) return photoRead && gridRead;
    ShowPhoto();
    Apply();
    colour = tint;
    colourPicker->SetRgb(tint.red, tint.green, tint.blue);
    colourPicker->Notify();
    return gridRead;
}

void CFaceEditorGadget::ShowPhoto() {
    if (photoTexture) CopyImageToTexture(*photoTexture, photo);
    DrawOverlay();
}

void CFaceEditorGadget::DrawOverlay() {
    if (!hasPhoto || !display) return;
    const TextureLock lock(display->brush->Target());
    display->brush->RestoreBackground(photoTexture.get());
    fitting.Draw(*display->brush);
}

void CFaceEditorGadget::ShowColourPicker() {
    colourPicker->Reveal();
    if (panel->IsOpen()) colourPicker->Show();
}

void CFaceEditorGadget::ShowModes() {
    const auto show = [&](uint32_t id, const std::string& caption) {
        CWidget* button = panel->FindWidget(id);
        if (!button) return;
        button->SetCaption(caption);
        button->Redraw();
    };
    show(kEdit, editCaptions[fitting.quadMode ? 0 : 1]);
    show(kTwin, twinCaptions[static_cast<size_t>(twin)]);
}

void CFaceEditorGadget::SetModified(bool isModified) {
    modified = isModified;
    isFitted = isFitted && modified;
    const std::string before = panel->caption;
    panel->SetCaption(modified ? title + "*" : title);
    if (panel->caption != before) panel->Redraw();
}

}  // namespace kelidra
