// The document: the scene itself together with the window that shows it, its file, what is selected in it and the
// undo of its changes. There is one at a time.
//
// It is a CDocument for the class library, so commands climb through it; it is a CUniverse for the engine, so whatever
// changes the scene keeps window, pop-ups and palettes in step; and it listens to the scene's notifications.
//
// One source file for each section below.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "classlib/document.h"
#include "macshim/toolbox_types.h"
#include "tavex/base/folder_scanning.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

class TUIActorPopupPane;
class TUIApp;
class TUIDoc;
class TUIFigurePopupPane;
class TUIPopupBar;
class TUIPane;
class TUIScrollPane;
class camera;
class CConstrainedWindow;
class CHierarchyWindow;
class SceneChange;
class SceneState;
struct ForWhom;
struct KeptGeometry;

enum class FigureDeletion {
    ByUser,    // who is asked; its clothes go along, and what it carries stays
    AsItCame,  // at once; its props go along, and its clothes stay
};

// Runs the scene's notifications as commands of the document, then tells the application.
class TUIDocListener : public CSceneListener {
  public:
    explicit TUIDocListener(TUIDoc* document) : listeningDocument(document) {}
    int Notify(CUniverse* scene, int code) override;
    int OnFigure(figure* sender, int code) override;
    void OnSelection(CUniverse* scene, const SelectionChange& change) override;

    void StopListening() { listeningDocument = nullptr; }

  private:
    TUIDoc* listeningDocument;  // null while it is being deleted
};

class TUIDoc : public CDocument, public TUIDocListener, public CUniverse {
  public:
    using CObject::operator new;
    using CObject::operator delete;
    using CUniverse::Notify;

    // ---- Life: document_lifecycle

    explicit TUIDoc(CGWorldBuffer* viewBuffer);
    ~TUIDoc() override;
    void Init(CDirectorOwner* supervisor, bool printable) override;
    void Activate() override;
    bool Close(bool quitting) override;
    bool AskSaveChanges();         // false: the user wants to go on working
    void RestoreSceneGlobals();    // what the whole process works on
    std::string FileName() const;  // the untitled name without a file
    void UpdateWindowTitle();
    void NotifyTask(CTask* task) override;
    bool ChildWindowClosing(CWindow* closing) override;
    void HierarchyWindowClosed();
    void RememberHierarchyPlace() const;  // in the preferences

    // ---- Files: document_files

    bool Save() override;
    bool SaveFileAs(SFReply& reply) override;
    bool PickFileName(SFReply& reply) override;
    void OpenDocumentFile(SFReply& reply) override;
    void Revert() override;
    bool OpenFile(const FSSpec& spec, OSType type);  // false: nothing was read
    bool AskOpenFile();
    bool ReadSceneFile(const std::string& path);
    bool ReadLegacyFile(const std::string& path);      // legacy_document_reader
    bool SaveToPresetPath(int kind);                   // a scene to begin with; the document's file stays the same
    int ChooseBackgroundImage();                       // 0 when one was chosen and shown
    int LoadBackgroundImage(const std::string& path);  // 0 when it is shown
    bool LoadCompanionPicture(const std::string& scenePath);
    bool SaveCompanionPicture(const std::string& scenePath) const;

    // ---- What the scene tells its window: document_scene_callbacks

    void AddActorFirst(actor* object, bool listInMenu, bool toCurrentFigure = false) override;
    void AddActor(actor* object, bool listInMenu, bool toCurrentFigure = false) override;
    void AddActorBeforeLightsAndCameras(actor* object, bool listInMenu) override;
    void AddActorMenuEntry(std::string_view name, actor* object) override;
    void RebuildActorMenu() override;
    void RefreshViews(bool force) override;
    void GetViewRect(ViewRect* out) override;
    void SetAspect(int width, int height) override;
    void SetScreenPlace(int left, int top) override;
    void GetScreenPlace(int* left, int* top) override;
    int GetFrameRange(int* start, int* end) override;
    int RefreshInterface(int kind, int value) override;
    int SetInterfaceState(int kind, int value) override;
    bool AfterPartialUpdate() override;
    void CheckInterrupt() override;
    int LoadDefaultScene(const char* path = nullptr) override;
    int LoadSceneResource(int index, const char* path = nullptr) override;
    void RebuildFigurePopup();
    void ShowSelection(const SelectionChange& change);
    void SelectActorFromPopup();
    void ProviderChanged(CCollaborator* provider, int32_t reason, void* info) override;

    // ---- One step of undo: document_undo

    // All that happens until the present event has been dealt with. A step that has changed nothing leaves no trace.
    void BeginUndoStep();
    void EndUndoStep();
    void TakeBackUndoStep();  // in place of its end: the scene is as before
    void ForgetUndo();        // after what can't be taken back
    void Exchange(SceneChange& change, actor* chosenBefore);

    // ---- Window and redraw: document_redraw

    void BuildWindow();
    void ArrangeWindow();  // for the interface that is in use
    void Redraw();
    void DrawActorHighlight();
    CConstrainedWindow* DocumentWindow() const;

    // ---- Printing, a frame on each page: document_printing

    std::unique_ptr<CPrinter> MakePrinter() override;
    int16_t FirstPrintPage() const override;
    int16_t SetPrintRange(int16_t& first, int16_t& last) override;
    void PrintPage(int16_t page) override;

    // ---- Commands and menus: document_commands and the tables beside it, document_menus

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void LoadBuiltinFigure(int32_t command);
    void ImportBVH(figure& person);
    void ExportBVH(figure& person);
    void ExportRIB();
    void ShowCamera(camera* chosen);
    void FollowCurrentFigure();   // with the current camera, if it stays with a body part
    void SwitchChain(int index);  // of the current figure, from 0
    void UpdateMenus() override;
    void RebuildChainMenu(figure* object);

    // ---- A prop in place of the current body part: document_replace_part

    void ReplacePart();  // asks for it, and deletes it afterwards
    bool ReplacePartWith(actor& prop);

    // ---- All parameters of the current actor, through the clipboard: tavex/ui/key_clipboard

    void CopyCurrentValues() const;
    void PasteCurrentValues();

    // ---- Drawing of the view: document_view_drawing

    bool FitDrawingBuffer();  // to the view; false without memory
    int BeginViewDrawing();   // 0, or why nothing can be drawn
    void DrawBackgroundLayers();
    void EndViewDrawing();
    void SketchRender(bool intoView);
    bool CanAntialiasView() const;
    void BackgroundFromView();
    void CopyViewToClipboard();

    // ---- Symmetry: document_symmetry. False: the two sides don't match, and nothing was changed.

    bool CheckSymmetryPair(std::string_view first, std::string_view second);
    bool MirrorRightArmToLeft(const ForWhom& whom, bool mirrorJoints);
    bool MirrorLeftArmToRight(const ForWhom& whom, bool mirrorJoints);
    bool MirrorRightLegToLeft(const ForWhom& whom, bool mirrorJoints);
    bool MirrorLeftLegToRight(const ForWhom& whom, bool mirrorJoints);
    bool MirrorLeftToRight(const ForWhom& whom, bool mirrorJoints);
    bool MirrorRightToLeft(const ForWhom& whom, bool mirrorJoints);
    bool SwapArms(const ForWhom& whom);
    bool SwapLegs(const ForWhom& whom);
    bool SwapSides(const ForWhom& whom);
    bool StraightenTorso(const ForWhom& whom);

    // ---- Picking: document_picking

    bool PickActorAt(Point point, Tools tools);  // makes what it finds current
    bool PickActor(Point point, actor** found, bool selectFigure);
    void BeginGroupPick();
    void EndGroupPick(bool closeEditor);
    bool GroupPickRect(const EventRecord& event, Point point);
    bool PickMaterialColor(const EventRecord& event, Point point);

    // ---- Editing: document_scene_editing

    int SyncToCurrentActor();  // the editing mode that it has set, or 0
    bool CanBeDeleted(const actor& object) const;
    void Remove(actor* object);  // what hangs on it stays in its place
    void DeleteCurrentActor(bool ask);
    void DeleteCurrentFigure(FigureDeletion how);
    actor* AddBuiltinProp(int kind);
    // The object stays where it is. A prop that bends takes over the joints of its parent, which can't be taken back.
    void ChangeParent(actor& child, actor* parent, bool bends);
    // Asks only about a figure that has something of the kind. Nothing: the user cancelled.
    std::optional<KeptGeometry> AskFigureSaveOptions(const figure& object);
    // Numbered files beside the program: of the cameras while one is the current actor, else of the pose.
    bool SaveQuickSlot(int slot);
    bool LoadQuickSlot(int slot);
    bool DeleteQuickSlot(int slot);
    bool QuickSlotExists(int slot) const;
    std::string QuickSlotKindName() const;

    // ---- A look at everything from all sides: document_fly_around

    void OrbitCamera();

    TUIScrollPane* scrollPane = nullptr;
    TUIPane* mainView = nullptr;
    TUIPopupBar* popupBar = nullptr;  // holds the two pop-ups
    TUIActorPopupPane* actorPopup = nullptr;
    TUIFigurePopupPane* figurePopup = nullptr;
    CHierarchyWindow* hierarchyWindow = nullptr;  // made when it is first wanted
    bool jointEditClick = false;                  // a click in the view goes to the joint editor
    bool skipSavePrompt = false;                  // the document is closed to be read again
    bool viewFollowsWindow = true;                // the scene's view is what the window shows
    int32_t lastRenderCommand = 0;
    bool viewRenderBusy = false;    // a sketch is being drawn into the view
    bool renderShown = false;       // the view shows a finished image
    bool antialiasedShown = false;  // which is the preview with smooth edges
    uint32_t viewsDrawn = 0;        // another number: the scene may look different
    std::string sketchPreset;       // where the style of sketches comes from

  private:
    uint64_t fileVersion = 0;                // when the file was read or written last
    std::unique_ptr<SceneState> beforeStep;  // while one is open
    ObjectRef<actor> chosenBefore;
    bool wasDirtyBefore = false;
};

extern CTask* gPendingUndoTask;  // what Undo offers: the application's last task, when it is of the document
extern bool gRedrawPending;      // at the next idle turn
extern bool gLightRedrawPending;

// The part of the main view that an image will show, and the sizes of images.
extern Rect gProductionFrame;
extern float gOutputAspect;
extern int32_t gImageWidth, gImageHeight;
extern int32_t gRenderWidth, gRenderHeight;  // of the whole view at the scale of the image
Rect FitProductionFrame(const Rect& view);
void ComputeRenderSize(const Rect& view);

// Scenes beside the program with which it can begin. Empty for other kinds.
constexpr int kStartupScene = 1, kPreferredScene = 2;
std::string PresetScenePath(int kind);

// Where the user has last opened or exported a file, a sound or a model: the dialogs for these begin there.
extern FolderPlace gExportFolder;
void BeginInExportFolder();  // the next file dialog
void KeepExportFolder(const std::string& chosenPath);

// The save dialog of every export. The reply's name is the full path.
void AskExportFileName(TUIDoc* document, SFReply& reply, std::string_view extension, OSType type, int16_t promptId = 0);
