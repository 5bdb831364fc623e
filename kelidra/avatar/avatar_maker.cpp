#include "kelidra/avatar/avatar_maker.h"

#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/avatar/keyframer/keyframer.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/engine/files/keyed_section.h"
#include "kelidra/engine/files/message_boxes.h"
#include "kelidra/engine/mesh/import_3ds.h"
#include "kelidra/shell/app/world.h"
#include "kelidra/shell/explorer/dialog_box_gadget.h"
#include "kelidra/shell/explorer/explorer_gadget.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "platform/files.h"
#include "platform/locale.h"
#include "platform/ui.h"

namespace kelidra {
namespace {

enum : EventCode { kEventSaveChosen = 0x66601, kEventSaveCancelled, kEventOpenChosen, kEventOpenCancelled };

constexpr const char* kFirstName = "Mibu";
constexpr const char* kNeckPart = "Cou";
constexpr float kHeadScale = 5, kNeckAbovePodium = 30;

bool IsAtOrBelow(const CTransformNode* node, const CTransformNode* ancestor) {
    while (node && node != ancestor) node = node->parent;
    return node != nullptr;
}

}  // namespace

CAvatarMakerGadget::CAvatarMakerGadget(CGadgetManager* manager) : CGadget(manager, kName) {}

CAvatarMakerGadget::~CAvatarMakerGadget() {
    if (!keyFramer) return;
    keyFramer->gestureSet.michuTarget = nullptr;
    if (model) keyFramer->DetachModel();
}

CAvatarMakerGadget* CreateAvatarMaker(CGadgetManager& manager, CScene& scene, CDPFile& sceneFile) {
    if (!sceneFile.FindSection("Mibu") || manager.FindGadget(CAvatarMakerGadget::kName)) return nullptr;
    auto maker = std::make_unique<CAvatarMakerGadget>(&manager);
    maker->Activate();
    return maker->Init(scene, sceneFile) ? maker.release() : nullptr;
}

bool CAvatarMakerGadget::Init(CScene& newScene, CDPFile& sceneFile) {
    michu = std::make_unique<CMichuGadget>(manager);
    michu->Activate();
    const Settings settings = ReadSettings(sceneFile);
    if (!settings.podium.empty()) podium = newScene.FindObject(settings.podium);
    if (!settings.podium.empty() && !podium) podium = newScene.LoadObject(ChangeExtension(settings.podium, "3ds"));
    if (!AttachScene(newScene)) return false;
    keyFramer = CreateKeyFramer(manager, scene, sceneFile);

    if (!settings.avatar.empty()) avatarPath = scene->dataFolder + settings.avatar + ".3ds";
    if (settings.model.empty()) {
        AskModelFile();
    } else {
        modelPath = scene->dataFolder + settings.model + ".3ds";
        hasConfiguredModel = editingModelLoaded = LoadModel(modelPath);
    }
    if (!model) return false;
    MeasurePodium();
    if (CAnimPlayback* walk = walkFile.empty() ? nullptr : scene->AddAnimation(model.get(), walkFile))
        walk->SetLoop(true);

    fileMan = std::make_unique<FileMan>(manager->FindByClass<CMenuGadget>(kTabMenu), *this, assembler, *michu);
    fileMan->LoadSettings(sceneFile);
    if (keyFramer) keyFramer->gestureSet.michuTarget = std::bind_front(&CMichuGadget::AnimateWeights, michu.get());
    return true;
}

CAvatarMakerGadget::Settings CAvatarMakerGadget::ReadSettings(CDPFile& sceneFile) {
    Settings settings;
    ReadKeyedSection(sceneFile, "Mibu",
                     {TextKey(sceneFile, "Path", saveFolder), RawTextKey(sceneFile, "SaveTitle", saveTitle),
                      RawTextKey(sceneFile, "LoadTitle", loadTitle), TextKey(sceneFile, "model", settings.model),
                      TextKey(sceneFile, "avatar", settings.avatar), TextKey(sceneFile, "UpLoader", uploaderName),
                      FloatKey(sceneFile, "scale", modelScale), TextKey(sceneFile, "podium", settings.podium),
                      TextKey(sceneFile, "Marche", walkFile)});
    if (modelScale <= 0) modelScale = 1;
    return settings;
}

bool CAvatarMakerGadget::AttachScene(CScene& newScene) {
    scene = &newScene;
    scene->errorCount = 0;
    handle = scene->FindObject("Matrix");
    if (!handle) {
        ShowWarning({"The scene has no object \"Matrix\"."});
        return false;
    }
    scene->HideObject(handle);
    scene->HideCursorObject();
    pointer = manager->Find<CPointerGadget>();
    lastPresetPath = scene->dataFolder + "*.dfm";
    return true;
}

void CAvatarMakerGadget::MeasurePodium() {
    if (!podium) return;
    if (const float radius = podium->GetBounds().maxX; radius > 0) dragTurnFactor = kUnitsPerRadian / radius;
    podiumHeightOffset = podium->Root().position.y - scene->cameras.front().target.y;
}

bool CAvatarMakerGadget::LoadModel(const std::string& path) {
    MeshPtr mesh = path.empty() ? nullptr : ImportMesh3DS(path);
    if (!mesh) return false;
    mesh->name = GetFileTitle(path) + std::to_string(static_cast<int8_t>(loadCount++));
    return SetModel(std::move(mesh));
}

bool CAvatarMakerGadget::SetModel(MeshPtr mesh) {
    const CMesh* assembled = assembler.SetBase(std::move(mesh), modelScale);
    if (!assembled) return false;
    if (model && keyFramer) keyFramer->DetachModel();
    model = CSceneObject::Create(assembled->Clone());
    model->name = "Model";
    scene->AddObject(*model);
    SetModelMesh(assembled);

    michu->ResolveAll(assembled);
    if (keyFramer) keyFramer->AttachModel(model.get());
    SetMode(mode);
    return true;
}

void CAvatarMakerGadget::SetModelMesh(const CMesh* mesh) {
    if (!model || !mesh) return;
    *model->mesh = *mesh;
    referenceMesh = mesh->Clone();
    PutNodesOnParts();
}

void CAvatarMakerGadget::PutNodesOnParts() {
    for (CTransformNode& node : model->nodes) node.position = node.Part().position;
}

void CAvatarMakerGadget::RefreshModel(bool force) {
    const bool outfitChanged = assembler.TakeRebuiltFlag() || force;
    const bool shapeChanged = michu->UpdateAll();
    if (!model || !(outfitChanged || shapeChanged)) return;

    if (outfitChanged) SetModelMesh(assembler.Assembled());
    model->mesh->parts = referenceMesh->parts;
    model->mesh->vertices = referenceMesh->vertices;
    michu->ApplyAll(model->mesh.get());
    PutNodesOnParts();
    if (keyFramer) keyFramer->RestoreRoot();
    PlaceModel();
}

void CAvatarMakerGadget::SetMode(Mode newMode) {
    mode = newMode;
    if (!model) return;
    const CTransformNode* neck = model->FindNode(kNeckPart);
    for (CTransformNode& node : model->nodes) node.hidden = mode == Mode::Head && neck && !IsAtOrBelow(&node, neck);
    model->SetUniformScale(mode == Mode::Head && neck ? kHeadScale : 1);
    model->UpdateLocalMatrix();
    PlaceModel();
}

void CAvatarMakerGadget::PlaceModel() {
    if (!model || !podium) return;
    CTransformNode& root = model->Root();
    root.SetParent(&podium->Root());
    CTransformNode* neck = mode == Mode::Head ? model->FindNode(kNeckPart) : nullptr;
    if (!neck) return;

    root.MakeRoot();
    neck->UpdateWorld();
    root.SetParent(&podium->Root());
    root.position = CVector{0, kNeckAbovePodium, 0}.Minus(neck->world.Translation());
}

void CAvatarMakerGadget::SwitchModel(bool useEditingModel) {
    if (useEditingModel == editingModelLoaded) return;
    const WorldWait wait;
    if (!LoadModel(useEditingModel ? modelPath : avatarPath)) return;
    editingModelLoaded = useEditingModel;
    fileMan->exportNames = !useEditingModel;
    fileMan->ResolveItems();
    fileMan->ReapplyTab();
}

bool CAvatarMakerGadget::AskModelFile() {
    host::FileDialog dialog{.name = (model ? model->name : "") + ".3ds",
                            .folder = scene->dataFolder,
                            .filters = {{"Object (*.3DS)", {"3DS"}}}};
    if (!host::AskForFileToOpen(dialog)) return false;
    ChooseModel(dialog.path);
    return true;
}

void CAvatarMakerGadget::ChooseModel(const std::string& path) {
    if (!LoadModel(path)) return;
    modelPath = chosenModelPath = path;
    editingModelLoaded = true;
    if (!fileMan) return;
    fileMan->exportNames = false;
    fileMan->ResolveItems();
}

void CAvatarMakerGadget::RaisePodium(const CVector& delta) {
    if (podium) podiumHeightOffset += delta.y;
}

void CAvatarMakerGadget::PromptSave() {
    const std::string own = ProposedFile(saveFolder, "SAV");
    if (auto* dialogs = manager->Find<CDialBox>()) {
        dialogs->AskSaveFile(saveTitle, isSaved ? own : FreePath(own), this, kEventSaveChosen, kEventSaveCancelled);
    }
}

std::string CAvatarMakerGadget::ProposedFile(const std::string& folder, const std::string& extension) const {
    const std::string path = scene->dataFolder + folder + "\\";
    return avatarName.empty() ? FreePath(path + kFirstName + "." + extension) : path + avatarName + "." + extension;
}

bool CAvatarMakerGadget::PromptOpen() {
    auto* dialogs = manager->Find<CDialBox>();
    return dialogs && dialogs->AskOpenFile(loadTitle, {scene->dataFolder + saveFolder, "*.SAV"}, this, kEventOpenChosen,
                                           kEventOpenCancelled);
}

bool CAvatarMakerGadget::HasUnsavedWork() const {
    return fileMan && fileMan->HasUnsavedWork();
}

void CAvatarMakerGadget::SaveChosen(const std::string& path) {
    if (path.empty()) return;
    const WorldWait wait;
    if (fileMan->SaveWork(path)) return SetSavedName(path);
    ReportFailure(*manager, saveTitle, path, host::WhyNotWritten(host::GetLastError()));
}

void CAvatarMakerGadget::SetSavedName(const std::string& path) {
    avatarName = RemoveExtension(GetFileName(path));
    isSaved = true;
}

void CAvatarMakerGadget::OpenChosen(const std::string& path) {
    if (!path.empty()) {
        const WorldWait wait;
        if (fileMan->LoadWork(path)) {
            SetSavedName(path);
            turnOffset = kFacingFront;
            fileMan->KeepWork();
        } else {
            ReportFailure(*manager, loadTitle, path, host::WhyNotRead(host::GetLastError(), "avatar"));
        }
    }
    if (CGadget* explorer = manager->FindGadget(CExplorerGadget::kName)) manager->Send(explorer, kEventLoadEnded);
}

void CAvatarMakerGadget::LoadByExtension(const std::string& path) {
    const std::string extension = GetFileExtension(path);
    if (host::EqualIgnoringCase(extension, "SAP")) fileMan->AddPackage(path, false);
    if (host::EqualIgnoringCase(extension, "SAV") && !fileMan->LoadWork(path)) ShowWarning({"CANNOT LOAD", path});
}

bool CAvatarMakerGadget::WriteSaveExtras(CDPFile& file) const {
    return !keyFramer || keyFramer->SaveGestures(file);
}

void CAvatarMakerGadget::ClearSaveExtras() {
    if (keyFramer) keyFramer->ClearGestures();
}

void CAvatarMakerGadget::ReadSaveExtras(CDPFile& file) {
    if (keyFramer) keyFramer->LoadGestures(file);
}

int CAvatarMakerGadget::HandleEvent(EventCode code, const void* data, void* object) {
    const auto path = [&] { return std::string(data ? static_cast<const char*>(data) : ""); };
    switch (code) {
        case kEventSaveChosen: SaveChosen(path()); break;
        case kEventOpenChosen: OpenChosen(path()); break;
        case kEventOpenCancelled: OpenChosen(""); break;
        case kEventIntroStarted:
            avatarName.clear();
            isSaved = false;
            turnOffset = kFacingFront;
            SetMode(Mode::Body);
            michu->ResetWeights();
            break;
        case kEventIntroEnded: fileMan->KeepWork(); break;
        case kEventTabOpened:
            if (data) SetMode(static_cast<const TabOpened*>(data)->id == kFaceTab ? Mode::Head : Mode::Body);
            [[fallthrough]];
        default:
            if (fileMan) return fileMan->HandleEvent(code, data, object);
    }
    return 0;
}

}  // namespace kelidra
