// Every object that has a place in the scene is an actor: body parts, props, cameras, lights, the ground, and the root
// UNIVERSE under which all of them hang.
//
// Channels hold what is animated. They make the actor's matrices, which go down the tree of parents and children, and
// deform its mesh. What is drawn is a display mesh, made anew when something changed.
//
// One class, one source file for each of its concerns: the sections below are those files. Matrices take row vectors;
// angles are in degrees unless a name says otherwise.
#pragma once

#include <array>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "macshim/toolbox_types.h"
#include "tavex/base/math_types.h"
#include "tavex/base/pointer_list.h"
#include "tavex/scene/actor/place_under.h"
#include "tavex/scene/geometry/display_mesh.h"
#include "tavex/scene/geometry/mesh.h"
#include "tavex/scene/geometry/mesh_measures.h"
#include "tavex/scene/object_ref.h"
#include "tavex/scene/scene_object_types.h"

class actor;
class camera;
class CChannel;
class CKeyTrack;
class CZoneChannel;
class ExportReceiver;
class figure;
class inkyChain;
class pointAtParm;
class SceneWriter;
struct MaterialRecord;

enum ActorFlag : uint32_t {
    kActorOff = 0x1,                 // not drawn
    kActorHidden = 0x2,              // left out of menus
    kActorQuaternions = 0x4,         // rotations are interpolated along the shortest way
    kActorBend = 0x10,               // joints bend the skin
    kActorCustomMaterial = 0x20,     // has materials of its own instead of its figure's
    kActorNeverWritten = 0x40,       // stays out of scene files
    kActorChanged = 0x80,            // since the last save
    kActorInvalid = 0x100,           // the key summary and the picture are out of date
    kActorChannelChosen = 0x200,     // has had a current channel
    kActorGhost = 0x400,             // is being drawn a second time, at the goal that it can't reach
    kActorOriented = 0x800,          // has an orientation
    kActorStale = 0x2000,            // mark of the scene's update
    kActorMarkedForUpdate = 0x4000,  // mark of the scene's update
    kActorLocked = 0x8000,
    kActorCastsShadow = 0x10000,
    kActorMarked = 0x20000,  // for writing only the marked actors
    kActorBeside = 0x40000,  // hangs on a body part without touching it, and doesn't grow with that
};

// Display styles, as stored in scene files.
enum DisplayStyle : int32_t {
    kWireframe = 1,
    kEdgesOnly = 2,
    kSilhouette = 3,
    kHiddenLine = 4,
    kShaded = 5,
    kShadedOutline = 6,
    kSketchShaded = 7,
    kFlatShaded = 8,
    kUseParent = 9,  // that of the figure, or of the scene
    kTextureShaded = 10,
    kSketchLightPass = 11,  // 11 to 13 are passes of the sketch renderer
    kSketchFlatPass = 12,
    kSketchTexturePass = 13,
    kSmoothLined = 14,
    kFlatLined = 15,
    kCartoonNoLine = 16,
};

enum GeometrySourceKind : int32_t {
    kNoGeometrySource = 1,
    kGeomHandlerGeom = 2,    // built in: id and name
    kGeomResource = 3,       // id
    kGeomGroupFromFile = 4,  // file and the name of a group in it
    kGeomCustom = 5,         // written into the scene file
    kObjFileGeom = 6,        // file
};

// An alternative shape that a channel can choose, such as a closed hand.
struct AlternateGeomRecord {
    std::string displayName;
    std::string internalName;
    std::string path;  // of an OBJ file; empty for a resource
    int32_t resourceId = 0;
};

// The joint of a body part in world coordinates: where it turns, where its bone ends, and a point beside the bone that
// tells how far it is rolled.
struct JointPoints {
    Vector3 origin = {}, end = {}, side = {};
};

// The rotate channels of an actor. The order is the one in which they turn: 0 = x, 1 = y, 2 = z; the first is the
// axis of twist. Channels are by axis, null when missing.
struct RotationChannels {
    AxisOrder order = {0, 1, 2};
    CChannel* channels[3] = {};

    CChannel* InOrder(int place) const { return channels[order[place]]; }
    bool AreComplete() const { return channels[0] && channels[1] && channels[2]; }
};

// Changes a name that is taken already. Without one, numbers are added until the name is unique.
using RenameFunction = void (*)(actor* who, std::string& candidate);

// What comes with another parent.
struct ParentChange {
    bool keepsPlace = false;   // the actor stays where it is, at every key
    bool takesJoint = false;   // a prop takes over the joint of the body part
    bool joinsFigure = false;  // it moves into the parent's figure
    RenameFunction rename = nullptr;
};

class actor : public CSceneElement {
  public:
    static constexpr int kMaxWelds = 8;

    actor(ObjectTypeCode typeCode, CUniverse* scene, CSceneListener* listener);
    actor(const actor&) = delete;
    ~actor() override;

    // Brings a new actor into its first state and hangs it under UNIVERSE. Kinds add their own.
    virtual void Reset();

    // Called when a provider dies: forgets what it was to the actor.
    void DropProvider(CDependency* object) override;
    int32_t NotifyOwner(int32_t code, int32_t value = 0) override;

    // Makes the file current from which the actor's geometry resources come.
    virtual void UseResourceFile();

    bool HasFlag(ActorFlag flag) const { return flags & flag; }
    void SetFlag(ActorFlag flag, bool on) { flags = on ? flags | flag : flags & ~flag; }

    // --- actor_channels.cpp ------------------------------------------------------------------------------------------

    PointerListOf<CChannel>* ChannelList() { return &channels; }

    // Deformers go first and morph targets right behind them, unless the place at the end is to be kept.
    void AddChannel(CChannel* channel, bool keepPlace = false);
    void PrependChannel(CChannel* channel);
    void ChannelRemoved(CChannel* channel);  // takes the channel out of the list and deletes it

    // The channel selected in the interface. The first form chooses one when there is none.
    virtual CChannel* CurrentChannel();
    CChannel* GetCurrentChannel() const { return currentChannel; }
    void SetCurrentChannel(CChannel* channel);
    bool HasCurrentChannel();

    // The first match, or null. Names are compared without case; the second form takes either name.
    CChannel* FindChannelByDisplayName(std::string_view name);
    CChannel* FindChannelByName(std::string_view name);
    CChannel* FindChannelById(int id);
    void SetForGood(int channelId, float value);  // CChannel::SetForGood, where there is such a channel
    template <typename Kind>
    Kind* FindChannelOfKind(ObjectTypeCode kind) {
        return static_cast<Kind*>(FindChannelOfKind(kind));
    }
    CChannel* FindChannelOfKind(ObjectTypeCode kind);

    // Nothing happens without a channel of that name.
    void SetChannelValueByName(std::string_view name, float value);
    void SetChannelInitValueByName(std::string_view name, float value);
    int GetChannelValueByName(std::string_view name, float* value);  // 0, or -1 without such a channel
    void SetChannelMinByName(std::string_view name, float minimum, bool clampOn);
    void SetChannelMaxByName(std::string_view name, float maximum, bool clampOn);

    void ReapplyChannels();  // every channel returns to its stored value and is keyed
    void KeyThroughController();

    // The channels that a new actor starts with.
    void CreateOffsetChannels(const Vector3& offset);
    void CreateTransformChannels();
    void CreateRotateChannels(const char* axisOrder, const char* scaleName, const char* name1, const char* name2,
                              const char* name3);

    // Morph targets: from a mesh with the same vertices, from the present deformation, or from an OBJ file.
    bool AddMorphTarget(const GeomMesh* mesh, const char* name);  // false when the vertices do not match
    void CreateMorphFromDeformers(const char* name);
    void LoadMorphTarget(const char* path, const char* name, int volume, int folder);

    // --- actor_transforms.cpp ----------------------------------------------------------------------------------------

    void SetLocalMatrix(const Matrix4& matrix) { localMatrix = matrix; }
    virtual Matrix4 GetLocalMatrix() { return localMatrix; }
    // What the translate channels take to move the actor so far in its parent's space.
    virtual Vector3 TranslationFor(const Vector3& way) const { return way; }
    void SetScaleMatrix(const Matrix4& matrix) { scaleMatrix = matrix; }
    const Matrix4& GetScaleMatrix() const { return scaleMatrix; }
    void SetWorldMatrix(const Matrix4& matrix);
    const Matrix4& GetWorldMatrix() const { return worldMatrix; }

    // The three steps of an update, parents before children.
    void UpdateLocalMatrix();
    virtual void UpdateWorldMatrix();
    void UpdateInverseDisplayMatrix();
    // All of them, for this actor and everything below it; or for those from one above it down to this one alone.
    virtual void UpdateTransforms();
    void UpdateDownFrom(const actor& top);
    // How far the parent's deformers and scales move the point that the actor hangs on.
    Vector3 ParentDisplacement() const;
    // From where the actor counts its place on its parent, or would on another one. Null is the scene.
    CarrierPlace CarriedBy(const actor* carrier) const;
    Matrix4 ParentFrame() const { return isRigid || !parent ? CarriedBy(parent).world : parent->worldMatrix; }
    // Whether it keeps its shape there, however long or flat that carrier is or will be.
    bool IsRigidOn(const actor* carrier) const;

    bool IsChangedForDisplay() const { return changedForDisplay; }
    void SetChangedForDisplay(bool on);
    void AddNotifyTarget(actor* target);  // is drawn anew whenever this actor is
    void RemoveNotifyTarget(actor* target);

    void MarkChanged() { flags |= kActorChanged; }
    bool IsChanged() const { return flags & kActorChanged; }
    void ClearChangeMarks() { flags &= ~(kActorChanged | kActorInvalid | kActorChannelChosen); }
    void Invalidate();

    // A fixed turn of the actor's own axes about its joint, so that bend and twist follow the bone.
    void SetOrientation(float x, float y, float z, bool force);
    void UpdateOrientationMatrices();
    void OrientToJoint();  // the first axis of rotation along the bone

    // Sets the rotate channels to the present rotation followed by the matrix.
    void ApplyRotationMatrix(const Matrix4& matrix, bool keyNow, bool skipFirst);

    // Clothing: the actor takes the pose of another figure's part.
    void SetConformTarget(actor* target);
    void UpdateFromConformingTarget();
    bool IsLinkedToConformer() const { return conformingTarget || conformerCount > 0; }

    void SetPointAtTarget(actor* target);
    void SetPointAtChannel(pointAtParm* channel);
    void UpdatePose();  // as the channels give it, aimed when it points at something
    // Aims every actor from here down that points at something. Tells whether any has moved.
    virtual bool ApplyPointAtPass(bool updateFirst);

    // Weights of the joint zones that depend on this actor.
    void RefreshZoneChannels();
    void RefreshReferringZoneChannels();

    // --- actor_hierarchy.cpp -----------------------------------------------------------------------------------------

    void SetDisplayName(std::string_view text, bool warn = false);
    void SetInternalName(std::string_view text, bool warn = false);
    // Compares the internal name without its ":n" suffix.
    bool HasBaseName(std::string_view name) const;

    void SetParent(actor* newParent, const ParentChange& change = {});
    void SetParentByName(std::string_view name);
    void MoveIntoParentFigure(RenameFunction rename);
    int AdoptJointSetup(actor* source);  // -1 when nothing could be taken over
    void SetFigure(class figure* newFigure);
    bool IsCurrentActor() const;
    bool IsChainGoal() const { return ikFlags & 1; }
    bool IsBendable() const { return flags & kActorBend; }

    void SetColour(const RGBColor& newColour);
    void SetVisible(bool on);
    void SetIncludeInDepthCue(bool on) { includeInDepthCue = on; }
    void SetMarked(bool on);
    void SetLocked(bool lock);
    bool IsLocked() const { return flags & kActorLocked; }
    // The style that the actor is drawn in: never kUseParent.
    int DisplayMode(bool forDrawing = false) const;

    void SetChannelPairA(int id1, int id2);
    void SetChannelPairB(int id1, int id2);
    void GetChannelPairA(CChannel** channel1, CChannel** channel2);
    void GetChannelPairB(CChannel** channel1, CChannel** channel2);

    // --- actor_geometry.cpp ------------------------------------------------------------------------------------------

    // Takes over the mesh. 0 when it can be shown, 1 when not.
    int SetGeometry(GeomMesh* mesh);
    bool ReadActorResource(int id);
    void SetGeometrySource(int kind, int id = 0, std::string_view name = {}, int volume = 0, int folder = 0,
                           std::string_view path = {});
    void NormalizeGeometry();
    void RecomputeBounds();
    bool BuildDisplayMeshes();
    void FreeDisplayMeshes();

    // Materials. True when the name has both records; what was found is given in any case.
    bool FindMaterial(std::string_view name, MaterialRecord** material, MaterialRecord** preset);
    void AddMaterial(GeomMaterial* entry);   // makes both; the entry points to them
    virtual MaterialRecord* MaterialList();  // those in force: the actor's own or its figure's
    void BindGeometryMaterials();
    void UnbindGeometryMaterials();  // before the records go, or the actor leaves their owner

    bool IsBendingOn() const;
    void CopyGeometryAsAlternate();  // the box drawn in fast modes becomes the real shape

    void BuildOriginMarker();
    void PrepareMarkers();
    void SetDisplayOrigin(bool show, bool hideOffsets);
    void SetDisplayCentre(bool show);  // likewise, but no scene keeps it
    void SetDisplayEndPoint(bool show);

    // Everything the channels do to the shape, on vertices in the coordinates of the mesh.
    void DeformByChannels(Vector3* vertices, int count);
    BoundingBox WorldBounds(Vector3* centre = nullptr);  // inverted without geometry
    virtual void ExtendBounds(BoundingBox* box);

    AlternateGeomRecord* FindAlternateGeometry(std::string_view name);
    void AddAlternateGeometry(std::unique_ptr<AlternateGeomRecord> alternate);
    void SelectAlternateGeometry(int index);  // from 1; 0 is the base geometry

    GeomMesh* EditGeometry();  // nobody else shares it, and it is written into scenes; null without one
    void BeginVertexEdit();    // the mesh takes its posed shape in the world
    void EndVertexEdit();
    int ProjectTextureFromCamera(camera* from, const char* groupName);  // 0, or -1
    void ComputeDisplayNormals(GeomMesh* mesh, GeomDisplayMesh* display, bool smooth);

    // Seams: the vertices where this mesh meets another follow the other's (actor_welds.cpp).
    void WeldTo(actor* other);
    void RebuildWelds();

    // Edges that are not drawn have mark 1.
    void MarkVisibleEdges(GeomMesh* mesh, GeomDisplayMesh* display);
    void MarkVisibleEdges2(GeomMesh* mesh, GeomDisplayMesh* display);
    void MarkSilhouetteEdges(GeomMesh* mesh, GeomDisplayMesh* display);
    void ClearEdgeFlags(GeomDisplayMesh* display);

    // --- actor_keys.cpp ----------------------------------------------------------------------------------------------

    void KeyChannelsAtCurrentFrame(bool refresh);
    void KeyMotionChannelsAtCurrentFrame();
    void DeleteKeysAtCurrentFrame(bool refresh);
    void SetLinearInterpolation(int fromFrame, int toFrame);
    void SetSplineInterpolation(int fromFrame, int toFrame);
    void SetConstantInterpolation(int fromFrame, int toFrame);
    void ReduceKeys(int fromFrame, int toFrame);
    void ResampleKeys(int fromFrame, int toFrame, int step);

    // The key summary has a key wherever a visible channel has one. True when it was out of date.
    bool RebuildKeySummary();
    void RebuildKeySummaryNow();

    void RotationTrack();  // after changes of keys
    void InvalidateSplines();
    void SetQuaternionRotation(bool on);
    void PrepareQuaternionTracks();
    // Fills the value windows of the rotate channels from a frame on. False when one is missing.
    bool BuildRotationCache(int startFrame, int frameCount);

    // Values kept by files from before the keyword format. -1 when the file ends early.
    virtual int ReadOldParameters(std::FILE* file);

    // --- actor_balance.cpp -------------------------------------------------------------------------------------------

    void SetMassFraction(double total);
    const Vector3& GetMassCentre() const { return massCentre; }
    void UpdateMassCentre();
    void UpdateHeadDirection(const actor& dragged);
    void AccumulateSubtreeMass();
    void CorrectBalance(const actor& dragged);

    // --- actor_display_geometry.cpp ----------------------------------------------------------------------------------

    // Brings the display mesh up to date: deformed, and placed in the world or, for drawing in lines and by the image
    // renderer, on the screen.
    void UpdateDisplayGeometry(const Matrix4& view);
    void UpdateAltDisplayGeometry(const Matrix4& view);
    virtual void BuildBoxGeometry(float sizeX, float sizeY, float sizeZ, float centreX, float centreY, float centreZ);
    // Depths of the camera, which looks along -z: the greatest is the nearest.
    virtual void ScreenDepthRange(const Matrix4& view, float* least, float* greatest);
    bool IsDrawnInPass() const;
    bool LiesOnGround() const;  // flat, as a carpet or a lawn does
    bool NeedsBumpFrames();
    void UpdateScreenBox(const Matrix4& matrix);

    // --- actor_drawing.cpp -------------------------------------------------------------------------------------------

    // 0, or what went wrong: -1 and -2 for memory, -1 when a plug-in refuses the geometry.
    virtual int Draw(const Matrix4& view);
    virtual int DrawGeometry();
    int ReportGeometry();  // to the plug-in that asks for it
    void RecordLockMarker() const;
    void UpdateOriginMarker(const Matrix4& view);
    void UpdateEndMarker(const Matrix4& view);
    // What a camera draws when the scene looks through it; nothing for other actors.
    virtual void RenderView() {}

    // mesh_drawing_styles.cpp, mesh_drawing_quickdraw.cpp. Full: the actor's own mesh and not a marker.
    void DrawMesh(GeomMesh* mesh, GeomDisplayMesh* display, bool full);
    // After the scene: makes the picture of all that was drawn without the render context of a view.
    static void FinishWithoutContext(CUniverse* scene);

    // --- joint_frames.cpp --------------------------------------------------------------------------------------------

    const Vector3& GetOrigin() const { return origin; }
    void SetOriginPoint(const Vector3& point, bool setRest);
    void SetEndPoint(const Vector3& point);
    bool HasEndPoint() const { return hasEndPoint; }
    void NotifyEndPointChanged();
    void ResetEndPoint();
    void EndPointFromChild();
    bool HasOwnEnd() const;  // which is not where the next part begins
    void ResetSidePoint();
    virtual JointPoints ComputeJointPoints();
    virtual bool IsConforming() const { return IsLinkedToConformer(); }
    void RefreshAfterPose();  // updates everything that depends on this actor

    // --- drag_chain.cpp ----------------------------------------------------------------------------------------------

    // One step of dragging the end point through the world. The scene then marks the chain and lets it follow.
    void MoveEndPoint(float dx, float dy, float dz);
    void MarkDragChain();
    void UpdateEndPoint();  // to the next joint down the chain
    bool IsLockedAndCurrent() const;
    bool FollowsDrag() const;  // is in the chain and not held still

    // A solve, in its order; the four steps in the middle make one pass. They pass over actors outside of the chain.
    void UpdateJointPoints();
    void UpdateBendReference();
    void DragComputeRotation();
    void DragPredictPoints();
    void DragAccumulate();
    void DragTakeRates();  // in place of the weighted sum: one pass alone
    void DragApplyMotion();
    void DragWriteRotation();

    // --- joint_bending.cpp -------------------------------------------------------------------------------------------

    // Swings the part so that its end follows a drag; along the bone it tips towards the viewer by the twist.
    virtual void Bend(float dx, float dy, float dz, float twist);
    // Turns, and with moveOrigin moves, the part so that its joint meets the points in the world. With setMatrices
    // only its matrices change.
    void AlignToJoint(bool moveOrigin, bool setMatrices, const Vector3* newOrigin, const Vector3* newEnd);
    void BakePoseToChannels(bool onlyChainParts);

    RotationChannels RotationOrder();
    // The line in the world about which each rotate channel turns the actor, by axis.
    std::array<Vector3, 3> RotationAxes();
    // 0 = changed, 1 = changed with a new twist axis, 2 = had this order, 3 = a channel is missing.
    int SetRotationOrder(const AxisOrder& order);
    int SetRotationOrder3(int a, int b, int c);
    CZoneChannel* FindJointChannel(int kind);

    virtual void CreateStandardChannels();
    void ResetTransformChannels(bool allKeys);
    void RefreshChannels();
    virtual bool IsFreeMoving() const;

    // --- actor_export.cpp --------------------------------------------------------------------------------------------

    virtual int WriteRib(std::FILE* file);
    // Both answer 0, or why the actor gives nothing: 1 no geometry, 2 no display mesh, 3 not marked, 4 no vertices,
    // 5 no elements; or the receiver's refusal.
    int CountExportGeometry(int* triangles, int* polygons, int* vertices, int* textureVertices, int* largestPolygon);
    int ExportGeometry(ExportReceiver& receiver, int vertexBase, int textureBase, bool triangulate);

    bool ForEachChannel32();  // the key summary takes the length of the animation; false without memory

    // Gives the channels the values with which the actor keeps its place in the world under another parent.
    void ReexpressUnderParent(const Matrix4& parentWorld, const Matrix4& parentScale, bool setScale);

    void SetStatic(bool on);  // static channels ignore the time line
    bool IsStatic() const;
    void HideTranslationChannels() { SetTranslationHidden(true); }
    void ShowTranslationChannels() { SetTranslationHidden(false); }
    void DropToFloor(float floorHeight);
    actor* HandAncestor();

    // --- tavex/fileformat: actor_writers.cpp, channel_blocks.cpp -----------------------------------------------------

    virtual void Write(SceneWriter& out);
    virtual void WriteBody(SceneWriter& out);
    void WriteChannels(SceneWriter& out);
    void WriteGeometrySource(SceneWriter& out);
    void WriteAlternateGeometries(SceneWriter& out);

    // --- The record --------------------------------------------------------------------------------------------------

    uint32_t flags = 0;
    int32_t displayMode = kUseParent;
    RGBColor colour = {};
    bool colourSet = false;  // else the document's foreground colour
    bool includeInDepthCue = true;
    bool changedForDisplay = true;
    bool showOrigin = false;
    bool showCentreMarker = false;  // the same marker, while an editor needs it
    bool showEndMarker = false;
    int16_t resourceFile = -1;

    // Hierarchy. An actor owns its channels, nothing else here.
    PointerListOf<CChannel> channels;  // in the order in which they are applied
    PointerListOf<actor> children;
    ObjectRef<actor> parent;
    ObjectRef<class figure> figure;  // null for the scene's own actors
    std::vector<ObjectRef<actor>> notifyTargets;
    // What it hangs on doesn't stretch it, as it did when older scenes were made: a camera, or a part of a figure that
    // something else than its body carries.
    bool isRigid = false;

    ObjectRef<CChannel> currentChannel;
    ObjectRef<pointAtParm> pointAtChannel;
    int32_t channelPairA[2] = {};
    int32_t channelPairB[2] = {};
    std::shared_ptr<CKeyTrack> keySummary;
    bool hasSmoothScaling = false;

    // Matrices.
    Matrix4 localMatrix;    // product of the channels
    Matrix4 scaleMatrix;    // product of the scale channels
    Matrix4 worldMatrix;    // local matrix in the parent's world
    Matrix4 displayMatrix;  // scale x world: places the mesh
    Matrix4 inverseDisplayMatrix;
    Vector3 translation = {};     // as the channels applied them last
    Vector3 rotationAngles = {};  // likewise
    Vector3 orientation = {};
    Matrix4 orientationMatrix;
    Matrix4 inverseOrientationMatrix;

    // Geometry. The base mesh may belong to the geometry cache.
    GeomMesh* geometry = nullptr;
    GeomMeshPtr altGeometry;     // a box, drawn in its place in fast modes
    GeomMeshPtr markerGeometry;  // a cross
    GeomDisplayMeshPtr displayMesh, altDisplayMesh, originMarkerMesh, endMarkerMesh;
    Vector3 boundsMin = {0, 0, 0};
    Vector3 boundsMax = {0.2f, 0.2f, 0.2f};
    Vector3 geometryCentre = {};
    Vector3 screenCentre = {};
    std::array<float, 4> screenBox = {};  // least x, greatest x, least y, greatest y
    Vector3* savedVertices = nullptr;     // while the vertices are edited

    int32_t geometrySourceKind = kNoGeometrySource;
    int32_t geometrySourceId = 0;
    std::string geometrySourceName;
    std::string geometrySourcePath;
    int32_t geometrySourceVolume = 0;
    int32_t geometrySourceFolder = 0;
    Vector3 storageOffset = {};

    std::vector<std::unique_ptr<AlternateGeomRecord>> altGeometries;
    int32_t selectedAltGeometry = 0;  // from 1; 0 = the base geometry
    GeomMesh* savedBaseGeometry = nullptr;
    std::string defaultGeometryName;

    MaterialRecord* materials = nullptr;  // chains, owned
    MaterialRecord* presetMaterials = nullptr;

    ObjectRef<actor> weldedActors[kMaxWelds];
    std::vector<int32_t> weldMaps[kMaxWelds];  // for each vertex that of the other mesh, or -1
    std::vector<std::pair<int32_t, int32_t>> weldedVertices[kMaxWelds];  // the same in pairs, of those on the seam only
    int32_t weldCount = 0;
    bool weldSeamsCounted = false;

    // What the image renderer reads of the last hand-over, one entry for each vertex.
    std::shared_ptr<std::vector<Vector3>> vertexNormals;
    std::shared_ptr<std::vector<TextureBasis>> vertexFrames;

    // The joint, in the coordinates of the mesh. The second of each pair is the state at rest.
    Vector3 origin = {}, origin0 = {};
    Vector3 endPoint = {0, 0, -0.1f}, endPoint0 = {0, 0, -0.1f};
    Vector3 sidePoint = {};
    Vector3 worldOrigin = {}, worldEndPoint = {0, 0, -0.1f}, worldSidePoint = {};
    bool hasEndPoint = true;

    bool dynamicsLock = false;        // the chain of a drag stops here
    bool endPointFollows = false;     // is part of the chain that is being dragged
    ObjectRef<actor> endPointSource;  // the next one down that chain

    // Of one solve of a drag. Points and shifts are in the world, turns in the coordinates of the mesh.
    Vector3 dragTarget = {};     // where the end is pulled to
    Vector3 bendReference = {};  // where the origin is held
    Vector3 savedWorldOrigin = {}, savedWorldEndPoint = {};
    Vector3 shiftRate = {}, shiftSum = {};
    Vector3 stepAxis = {0, 0, 1};
    float stepAngle = 0, angleSum = 0;  // radians
    Matrix4 bendMatrix;

    // Inverse kinematics: which parent the actor has while a chain drives it, and while none does. New figures stand on
    // feet that are held so: the `parent` of a foot is the body there, not the shin.
    ObjectRef<actor> inkyParent, nonInkyParent;
    actor* AnatomicalParent() const { return IsChainGoal() && nonInkyParent ? nonInkyParent : parent; }
    ObjectRef<inkyChain> linkOfChain, goalOfChain;
    int32_t ikFlags = 0;  // 1 = is the goal of a chain

    ObjectRef<actor> conformingTarget;
    int32_t conformerCount = 0;  // actors that conform to this one

    // Balance.
    double mass = 0;
    float massFraction = 0;  // of the figure's
    Vector3 massCentre = {};
    Vector3 headDirection = {};
    double childMass = 0;
    Vector3 childMassCentre = {};

    // A turn in the world, made by the rotate channels; and a way, by the translate channels, which take that much.
    void TurnInWorld(const Matrix4& turn, bool keyNow);
    void MoveInWorld(const Vector3& way);
    Vector3 DialsForWay(const Vector3& way) const;

  protected:
    void TakeJointPoints(const JointPoints& points);
    // Sets the rotate channels to the rotation of a local matrix.
    void SetRotationFromMatrix(const Matrix4& matrix, bool keyNow = false, bool skipFirst = false);

  private:
    void UpdateSubtree();
    Matrix4 WithoutOrientation(const Matrix4& matrix) const;

    Vector3 JointInWorld();
    bool IsMovedByBalance(const actor& dragged) const;
    void SetTranslationHidden(bool hidden);
    void PoseForExport();
    int WhyNotExported() const;

    // Steps of the display update and of drawing.
    bool CanKeepDisplayGeometry() const;
    void PlaceMesh(GeomMesh* mesh, GeomDisplayMesh* display, const Matrix4& world, const Matrix4& view);
    void FollowSeams(bool takeNormals, bool inExport = false);
    void CountSeamEdges();
    void UpdateScreenPlace(const Matrix4& view);
    void UpdateMeshInView(const Matrix4& view);
    void UpdateMarker(GeomDisplayMesh* marker, Matrix4 place, const Matrix4& view);
    void BindMaterialsInView();
    bool IsGoalOutOfReach() const;
    int DrawGhost(const Matrix4& view);
    // Without the render context of a view (mesh_drawing_quickdraw.cpp).
    void DrawMeshWithoutContext(GeomMesh* mesh, GeomDisplayMesh* display, bool full);
    void HandToImageRenderer(GeomMesh* mesh, GeomDisplayMesh* display);
    bool MakeVertexNormals(GeomMesh* mesh, GeomDisplayMesh* display);
    void DrawEdges(GeomMesh* mesh, GeomDisplayMesh* display);

    Vector3 BendHandle();
    void EndWhereChildBegins();
    void SetInterpolation(int fromFrame, int toFrame, int kind);
    float PointingShare() const;
    void AimAt(actor& target, float share);
    void KeepWorldUnder(actor* newParent, bool isRigidThere);
    void MakeGeometryOwn();  // a copy when others share it
    GeomMesh* LoadAlternate(const AlternateGeomRecord& alternate);
    void RebuildSeams();

    // What is drawn: the base geometry, or the box while that is shown in its place.
    struct ShownMesh {
        GeomMesh* mesh;
        GeomDisplayMesh* display;
    };
    ShownMesh MeshInView() const;
    const Matrix4& DrawMatrix() const;
    void ReleaseGeometry();
};
