// The scene: figures and actors, cameras and lights, the time line, and the walk that carries every change to what
// depends on it. The document derives from it and keeps the interface in step through the operations it overrides.
//
// One .cpp for each concern: universe (life, lists, update), lookups, standard_actors, scene_settings, other_side;
// drawing is with the camera (props/camera.cpp), reading and writing in tavex/fileformat.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "macshim/toolbox_types.h"
#include "tavex/base/math_types.h"
#include "tavex/base/pointer_list.h"
#include "tavex/render/sketch/illustration_parms.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/scene_object_types.h"
#include "tavex/scene/selection.h"

class actor;
class camera;
class CChannel;
class CAnimController;
class CGWorldBuffer;
class CSceneListener;
class light;
class SceneReader;
class SceneWriter;
class TVLImage;
enum class QuickSlot : int32_t;
class TvxGeometryEnumerator;
struct GeomMesh;

// What has changed since the idle turn of the application looked last.
enum SceneFlag : uint32_t {
    kSceneNeedsRedraw = 0x1,
    kCurrentChannelChanged = 0x2,
    kCachesStale = 0x4,
    kSelectionChanged = 0x8,
    kInterruptRequested = 0x10,  // stays until it is answered
    kChannelOrDeformerRemoved = 0x20,
    kActorAdded = 0x40,
    kChannelAdded = 0x80,
    kNamesChanged = 0x100,
};

// How the view shows the scene. What drawing asks for without a scene at hand stands in globals.h instead.
struct SceneDisplaySettings {
    bool cameraLabels = false;
    bool headGuides = false;
    bool hipShoulder = false;
    bool vanishingLines = false;
    bool horizon = false;
    bool canonGuide = false;
    bool groundDisplay = false;
    bool bgPicOn = false;
    bool lightDisplay = false;
};

// The size of a picture that is made in place of the view: a movie frame, a preview for the library.
struct PictureSize {
    int32_t width = 0, height = 0;
    bool fitView = false;  // show just what the view shows, with bars where the shapes differ
};

struct ViewRect {
    int32_t top = 0, left = 0, bottom = 0, right = 0;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
};

// The group of an actor's mesh that the grouping tool works on.
struct GroupSelection {
    ObjectRef<actor> owner;
    int32_t word = 0;
    uint32_t bit = 0;
    char name[16] = {};
    bool picked = false;
    bool showManyGroups = false;  // colour elements that are in several groups, in none
    bool showNoGroup = false;
    bool showOnlyOwner = false;

    bool Hides(const actor* object) const { return picked && showOnlyOwner && owner != object; }
};

enum class DeformerDisplay : int32_t { Shown, Hidden, CurrentOnly };

class CUniverse : public CSceneElement, public Selection {
  public:
    CUniverse(CGWorldBuffer* drawingBuffer, CSceneListener* listener);
    ~CUniverse() override;

    // ---- Overridden by the document, which keeps window, pop-ups, palettes and undo in step.

    // The flag listInMenu means nothing here. toCurrentFigure: the actor joins the current figure, if there is one.
    virtual void AddActorFirst(actor* object, bool listInMenu, bool toCurrentFigure = false);
    virtual void AddActor(actor* object, bool listInMenu, bool toCurrentFigure = false);
    virtual void AddActorBeforeLightsAndCameras(actor* object, bool listInMenu);
    virtual void AddActorMenuEntry(std::string_view name, actor* object) {}
    virtual void RebuildActorMenu() {}
    virtual int SetInterfaceState(int kind, int value) { return 0; }  // the previous value
    virtual int RefreshInterface(int kind, int value) { return 0; }
    virtual void RefreshViews(bool force) {}
    virtual void GetViewRect(ViewRect* out) { *out = viewRect; }
    virtual void SetViewRect(int top, int left, int bottom, int right);
    virtual void SetAspect(int width, int height);
    virtual void SetScreenPlace(int left, int top);
    virtual void GetScreenPlace(int* left, int* top);
    // The frames to write: 0, or 1 when the user cancels.
    virtual int GetFrameRange(int* start, int* end);
    virtual bool AfterPartialUpdate() { return false; }  // true while the joint editor handles the current actor
    virtual void CheckInterrupt() { sceneFlags |= kInterruptRequested; }
    virtual int LoadDefaultScene(const char* path = nullptr);
    virtual int LoadSceneResource(int index, const char* path = nullptr);

    // Tells the listeners a command number.
    int32_t Notify(int code);
    int32_t NotifyOwner(int32_t code, int32_t) override { return Notify(code); }

    // ---- Lists.

    bool NewFigure();  // which is the current one then; false without memory
    void RegisterLight(light* object);
    int CountAllActors() const;
    std::unique_ptr<PointerListOf<actor>> CollectCurrentActors() const;  // the scene's, then the current figure's
    std::unique_ptr<PointerListOf<actor>> CollectAllActors() const;      // the scene's, then those of every figure
    // The scene's own actors, then those of every figure.
    template <typename Visit>
    void ForEachActor(Visit visit) const {
        actors.ForEach(visit);
        figures.ForEach([&](figure* object) { object->actors.ForEach(visit); });
    }

    template <typename Visit>
    void ForEachShownFigure(Visit visit) const {
        figures.ForEach([&](figure* object) {
            if (object->displayOn) visit(object);
        });
    }

    // Called by their destructors: no list of the scene keeps them.
    void ActorDied(actor* object);
    void FigureDied(figure* object);

    // ---- Update. A changed actor is marked together with its children and with what depends on it; the walk then
    // recomputes the marked actors, parents first, each once.

    void UpdateActor(actor* object);
    void UpdateFigure(figure* object);
    void UpdateAll();
    void UpdateAndSolve();  // with IK
    void SolveChains();
    void ClearMarks(bool setStale);
    void MarkForUpdate(CDependency* object);
    void UpdateMarked();
    void AimPointers();
    void InvalidateAllForDisplay();

    // Dragging an end point moves the chain of parts above it.
    void PrepareDragChain();
    void SolveDragChain();

    // ---- Change bits.

    void MarkNeedsRedraw() { sceneFlags |= kSceneNeedsRedraw; }
    void MarkCurrentChannelChanged() { sceneFlags |= kCurrentChannelChanged; }
    bool IsCurrentChannelChanged() const { return sceneFlags & kCurrentChannelChanged; }
    bool AreCachesStale() const { return sceneFlags & kCachesStale; }
    void InvalidateCaches();
    bool ProcessInvalidActors();  // true when the view must be redrawn
    void ClearActorRedrawFlags();
    void ClearChangeFlags() { sceneFlags &= ~0x1EFu; }
    void InvalidateAllSplines();
    void MarkAllActors(bool on);
    void SetAllChannelsChanged(bool on);

    // ---- Look-ups. The part of a name behind its last colon does not count for FindActor.

    actor* FindActor(std::string_view name) const;
    actor* FindActorByDisplayName(std::string_view name) const;
    figure* FindFigure(std::string_view name) const;
    figure* FindFigureBySecondName(std::string_view internalName) const;
    void MakeActorNameUnique(actor* object, bool warn);
    void MakeActorNamesUnique();
    void MakeFigureNameUnique(figure* object, bool warn);

    // ---- Drawing through the current camera. Results other than 0 end the drawing.

    void ComputeDepthRange(const Matrix4& view);
    int DrawSceneChecked(const Matrix4& view, bool withLights);
    int DrawFigures(const Matrix4& view);
    void CollectShadows();
    int CurrentCameraCommand() const;
    const Matrix4& CurrentCameraWorldMatrix() const;
    void EndCustomRendered();
    void DisposeBackground();
    std::unique_ptr<CGWorldBuffer> RenderOffscreen(int width, int height, int depth);

    // ---- Standard content.

    int ReadSceneFromStringList(int listId, int index);
    void BuildDefaultLights();
    void AddDeformer(actor* target, std::string_view word, ObjectTypeCode deformerKind, ObjectTypeCode zoneKind);
    actor* CreateCurveProp();
    int SelectGroup(actor* object);
    actor* CreatePropFromGroup(std::string_view name);
    actor* CreatePropFromGeometry(const GeomMesh* mesh, std::string_view name);
    int CreateMorphDial(std::string_view name);
    bool ShowDeformers(DeformerDisplay mode);
    uint32_t GetGroundColour(RGBColor* out = nullptr);  // 0xRRGGBB
    void SetGroundColour(const RGBColor& colour);
    void ParentCurrentFigure(std::string_view name, std::string_view partName);
    void OrderFiguresByParent();
    bool SaveQuickSlot(int slot, QuickSlot kind);
    bool LoadQuickSlot(int slot, QuickSlot kind);

    // ---- Editing.

    // id -1: by name alone; otherwise both channels must have the id.
    void CopyChannelValue(std::string_view sourceActor, std::string_view sourceChannel, std::string_view targetActor,
                          std::string_view targetChannel, float factor, int id);
    void NegateChannel(std::string_view actorName, std::string_view channelName, int id);
    void MirrorJointSetup(std::string_view sourceActor, std::string_view targetActor);
    void SetUseLimits(bool on);
    void SetGenitalsOn(bool on);
    void SetGenitalsDisabled(bool disabled);
    void SetPaperTexture(int index);
    void ReduceOrResampleKeys(int scope, int operation, int step, int start, int end);
    void HideAllCameras();

    // ---- Scene files: tavex/fileformat.

    struct ReadMode {
        uint32_t flags;      // see scene_io.h
        bool warns = false;  // the user is told of channels that had no place in the scene
    };
    // A path of the program's folder or a whole one. 0; -1 when it cannot be opened, -2 when memory ran out, -3 when it
    // is no scene, -4 when its end is missing.
    int ReadFile(const char* path, ReadMode mode, const char* name = nullptr);
    int Read(SceneReader& in);
    // The whole scene, or with the pose of the current frame for its only key. A failure leaves the old file.
    bool WriteFile(const char* path, bool currentPoseOnly = false);
    void Write(SceneWriter& out, bool currentPoseOnly = false);

    // ---- The scene's content. Figures and scene actors belong to the scene. What is chosen of it: selection.h.

    PointerListOf<figure> figures;
    PointerListOf<actor> actors;  // those of no figure
    PointerListOf<light> lights;  // also in the list of actors
    std::unique_ptr<CAnimController> animController;
    int32_t figureCounter = 0;
    ObjectRef<actor> rootActor;  // UNIVERSE, under which everything hangs

    ObjectRef<camera> currentCamera;
    ObjectRef<camera> frontCamera;
    ObjectRef<camera> topCamera;
    ObjectRef<camera> mainCamera;
    ObjectRef<camera> auxCamera;
    ObjectRef<camera> rightCamera;
    ObjectRef<camera> leftCamera;
    ObjectRef<camera> dollyCamera;
    ObjectRef<camera> posingCamera;  // these four follow the current figure
    ObjectRef<camera> faceCamera;
    ObjectRef<camera> rHandCamera;
    ObjectRef<camera> lHandCamera;

    uint32_t sceneFlags = 0;
    int32_t startFrame = 0, endFrame = 0;  // the scene's own output range; both 0 = the whole animation
    BoundingBox shadowBounds;              // of all that casts a shadow, from CollectShadows
    bool rawValues = false;                // channels answer without their value operations
    bool isBeingRead = false;              // from a file: not all values are there

    // ---- How it is shown.

    SceneDisplaySettings display;
    int32_t displayStyle = 1;
    DeformerDisplay deformerDisplay = DeformerDisplay::Shown;
    bool handLockOn = false;
    bool disableGenitals = false;
    GroupSelection group;
    IllustrationParms illustrationParms;

    CGWorldBuffer* drawingBuffer = nullptr;  // of the main view, not owned
    std::unique_ptr<CGWorldBuffer> backgroundBuffer;
    std::string backgroundFile;
    std::unique_ptr<TVLImage> paperImage;
    int32_t paperTexture = -1;  // 0 to 9, -1 for none

    // The window as the preferences keep it, when it still lies on the screen; a small one otherwise.
    void PlaceWindow(const ViewRect& saved, int screenWidth, int screenHeight);

    ViewRect viewRect;
    float viewAspect = 1;                     // width / height
    PictureSize pictureSize;                  // in place of the view's own while its width is not 0
    int32_t drawnWidth = 0, drawnHeight = 0;  // of the last picture: IK depends on what the cameras see
    int32_t windowLeft = 0, windowTop = 0;
    Matrix4 viewMatrix;  // world to pixels, of the view drawn last

    // Set by the document around its passes.
    int32_t drawingState = 1;  // 1 normal, 2 and 3 while picking materials and groups
    bool sketchPass = false;
    // Where bodies are drawn as lines, all meshes are brought up to date and cast their shadows on the ground before
    // the first body: lines leave no depth that would keep them above a shadow, and only then know which of them are
    // seams.
    enum class DrawingStage { Whole, Shadows, Bodies } drawingStage = DrawingStage::Whole;
    bool collectOutlines = false;  // actors add their outlines, in pixels
    std::vector<std::vector<Vector3>> outlines;
    bool rebuildAll = false;
    bool onlyViewMoves = false;                           // a camera is dragged
    ObjectRef<light> sketchLight;                         // the one of a sketch's light pass
    float achievedRate = 0;                               // frames per second of the running playback
    TvxGeometryEnumerator* geometryEnumerator = nullptr;  // while set, actors report their meshes instead of drawing

  private:
    void MarkFollowers(const CChannel& source);
};

extern int32_t gCurrentFigureType;  // the next new figure gets that of the current one

// The document's window when the program was last left (preferences file).
extern ViewRect gPreferredWindow;

// The user wants the drawing that is going on to stop; drawing operations then answer this.
extern bool gDrawingInterrupted;
constexpr int kDrawingInterrupted = -666;
