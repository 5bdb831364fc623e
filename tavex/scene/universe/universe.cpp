#include "tavex/scene/universe/universe.h"

#include <algorithm>

#include "tavex/base/leaders_first.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/base/vlcore/PublicAPI/image.h"
#include "tavex/base/vlcore/PublicAPI/windows_and_events.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"

int32_t gCurrentFigureType = 0;
ViewRect gPreferredWindow;
bool gDrawingInterrupted = false;
CAnimController* (*gNewAnimController)(CUniverse* scene) = nullptr;

CUniverse::CUniverse(CGWorldBuffer* drawingBuffer, CSceneListener* listener)
    : Selection(*this), drawingBuffer(drawingBuffer) {
    typeCode = kSceneType;
    scene = this;
    this->listener = listener;
    gCurrentFigureType = 0;
    gSceneIOFlags = 33;
    PlaceWindow(gPreferredWindow, host::GetSystemMetrics(host::SM_CXSCREEN), host::GetSystemMetrics(host::SM_CYSCREEN));

    animController.reset(gNewAnimController ? gNewAnimController(this) : new CAnimController(this));
    animController->Init(1, cmdEvaluateRedraw);
    sceneFlags = kInterruptRequested;
}

CUniverse::~CUniverse() {
    animController.reset();
    if (drawingBuffer) drawingBuffer->DropShadow();
    while (figure* object = figures.GetFirst()) {
        figures.RemoveAt(1);
        delete object;
    }
    while (actor* object = actors.GetFirst()) {
        actors.RemoveAt(1);
        delete object;
    }
}

int32_t CUniverse::Notify(int code) {
    return listener ? listener->Notify(this, code) : 0;
}

// ---- Lists ----

void CUniverse::AddActorFirst(actor* object, bool, bool toCurrentFigure) {
    if (toCurrentFigure && currentFigure) {
        currentFigure->AddActorFirst(object);
    } else if (!actors.Contains(object)) {
        actors.Prepend(object);
    }
    if (object->IsKindOf(kLightType)) RegisterLight(static_cast<light*>(object));
    sceneFlags |= kActorAdded;
}

void CUniverse::AddActor(actor* object, bool, bool toCurrentFigure) {
    if (toCurrentFigure && currentFigure) {
        currentFigure->AddActor(object);
    } else if (!actors.Contains(object)) {
        actors.Append(object);
    }
    if (object->IsKindOf(kLightType)) RegisterLight(static_cast<light*>(object));
    sceneFlags |= kActorAdded;
}

void CUniverse::AddActorBeforeLightsAndCameras(actor* object, bool) {
    actor* last = actors.FindLast(
        [](const actor* other) { return !other->IsKindOf(kLightType) && !other->IsKindOf(kCameraType); });
    if (last) {
        actors.InsertAfter(object, last);
    } else {
        actors.Append(object);
    }
    if (object->IsKindOf(kLightType)) RegisterLight(static_cast<light*>(object));
}

void CUniverse::RegisterLight(light* object) {
    if (!lights.Contains(object)) lights.Append(object);
}

int CUniverse::CountAllActors() const {
    int count = actors.GetCount();
    for (const figure* object : figures) count += object->actors.GetCount();
    return count;
}

std::unique_ptr<PointerListOf<actor>> CUniverse::CollectCurrentActors() const {
    std::unique_ptr<PointerListOf<actor>> list(actors.Clone());
    if (currentFigure) currentFigure->actors.ForEach([&](actor* object) { list->Append(object); });
    return list;
}

std::unique_ptr<PointerListOf<actor>> CUniverse::CollectAllActors() const {
    auto list = std::make_unique<PointerListOf<actor>>();
    ForEachActor([&](actor* object) { list->Append(object); });
    return list;
}

void CUniverse::ActorDied(actor* object) {
    actors.Remove(object);
    lights.Remove(lights.Find([&](const actor* other) { return other == object; }));
    figures.ForEach([&](figure* owner) { owner->ActorDied(object); });  // chains can take in parts of other figures
    sceneFlags |= kChannelOrDeformerRemoved;
}

void CUniverse::FigureDied(figure* object) {
    figures.Remove(object);
    InvalidateCaches();
}

bool CUniverse::NewFigure() {
    auto* object = NewObject<figure>(kFigureType, this, listener);
    if (!object) return false;

    object->Init(DisplayPartName("Figure") + " " + std::to_string(++figureCounter));
    object->number = figureCounter;
    object->figureType = object->origFigureType = gCurrentFigureType;
    figures.Append(object);
    SetCurrentFigure(object);
    return true;
}

// ---- Update ----

void CUniverse::ClearMarks(bool setStale) {
    ForEachActor([&](actor* object) {
        object->flags &= ~kActorMarkedForUpdate;
        object->SetFlag(kActorStale, setStale);
    });
}

void CUniverse::MarkForUpdate(CDependency* object) {
    auto* part = dynamic_cast<actor*>(object);
    if (!part || part->HasFlag(kActorMarkedForUpdate)) return;

    part->flags |= kActorMarkedForUpdate;
    part->SetChangedForDisplay(true);
    if (part == currentCamera) InvalidateAllForDisplay();

    for (actor* child : part->children) MarkForUpdate(child);
    for (CDependency* dependent : part->dependents) MarkForUpdate(dependent);
    for (CDependency* provider : part->providers) MarkForUpdate(provider);
    for (const CChannel* channel : part->channels) MarkFollowers(*channel);
}

// The actors whose channels take their value from this one, by way of a value operation.
void CUniverse::MarkFollowers(const CChannel& source) {
    for (const CDependency* link : source.dependents) {
        const auto* operation = dynamic_cast<const CValueOp*>(link);
        if (operation && operation->channel) MarkForUpdate(operation->channel->owner);
    }
}

namespace {

void UpdateMarkedBelow(actor* part) {
    if (part->HasFlag(kActorMarkedForUpdate)) {
        part->SetChangedForDisplay(true);
        part->UpdateLocalMatrix();
        part->UpdateWorldMatrix();
        part->UpdateInverseDisplayMatrix();
        part->flags &= ~kActorMarkedForUpdate;
    }
    for (actor* child : part->children) UpdateMarkedBelow(child);
}

}  // namespace

void CUniverse::UpdateMarked() {
    if (!rootActor) return;
    UpdateMarkedBelow(rootActor);
    AimPointers();
}

// Whoever points at what is aimed itself has to wait for it. A circle in an old file never comes to rest.
void CUniverse::AimPointers() {
    constexpr int kMostPasses = 8;
    for (int pass = 0; rootActor && pass < kMostPasses && rootActor->ApplyPointAtPass(false); ++pass) {
    }
}

void CUniverse::UpdateActor(actor* object) {
    if (!object) return;
    if (object->IsKindOf(kCameraType)) InvalidateAllForDisplay();
    ClearMarks(true);
    MarkForUpdate(object);
    UpdateMarked();
}

void CUniverse::UpdateFigure(figure* object) {
    if (object) UpdateActor(object->root);
}

void CUniverse::UpdateAll() {
    ClearMarks(true);
    if (rootActor) MarkForUpdate(rootActor);
    UpdateMarked();
    ClearMarks(true);
}

void CUniverse::UpdateAndSolve() {
    UpdateAll();
    SolveChains();
}

// On whom he hangs with any part, or whom he conforms to.
static bool WaitsForOthers(const figure& object, const std::vector<figure*>& others) {
    const auto isLed = [&](actor* leader) {
        while (leader && !leader->figure) leader = leader->parent;
        if (!leader || leader->figure == &object) return false;
        const bool isWorn = PartUnder(leader)->figure == &object;  // as the jacket on which one's own hand hangs
        return !isWorn && std::ranges::count(others, leader->figure.Get());
    };
    return std::ranges::any_of(object.actors,
                               [&](const actor* part) { return isLed(part->conformingTarget) || isLed(part->parent); });
}

// Limbs follow their goals and pointers their targets, and each may carry the other: whom that has moved is solved a
// second time. Two who hold each other would tremble if it went on. Only clothes have to follow still.
void CUniverse::SolveChains() {
    const auto isDirty = [](const figure* object) { return object->chainsDirty; };
    if (std::none_of(figures.begin(), figures.end(), isDirty)) return;
    const std::vector<figure*> order = LeadersFirst(std::vector(figures.begin(), figures.end()), WaitsForOthers);
    for (const int round : {1, 2, 3}) {
        for (auto each = order.begin(); each != order.end(); ++each) {
            figure& object = **each;
            if (!object.chainsDirty || (round == 3 && !(object.flags & kFigureConforming))) continue;
            object.SolveChains();
            // They are marked with their wearer, but not when he is solved again, or has had to wait for them.
            for (figure* worn : WornOver(object))
                worn->chainsDirty |= round > 1 || std::find(order.begin(), each, worn) != each;
        }
        if (round == 1) AimPointers();
    }
    for (figure* object : figures) object->chainsDirty = false;
}

void CUniverse::InvalidateAllForDisplay() {
    for (const figure* object : figures) {
        if (!object->displayOn) continue;
        for (actor* part : object->actors) part->SetChangedForDisplay(true);
    }
    for (actor* object : actors) object->SetChangedForDisplay(true);
}

// ---- Change bits ----

void CUniverse::InvalidateCaches() {
    sceneFlags |= kCachesStale;
    group.owner = nullptr;
    group.word = 0;
}

bool CUniverse::ProcessInvalidActors() {
    ForEachActor([](actor* object) { object->RebuildKeySummary(); });
    for (figure* object : figures) {
        if (object->IsKeySummaryStale()) object->RebuildKeySummary();
    }
    return sceneFlags & kSceneNeedsRedraw;
}

void CUniverse::ClearActorRedrawFlags() {
    ForEachActor([](actor* object) { object->ClearChangeMarks(); });
}

void CUniverse::InvalidateAllSplines() {
    ForEachActor([](actor* object) {
        for (CChannel* channel : object->channels) channel->InvalidateSpline();
    });
}

void CUniverse::MarkAllActors(bool on) {
    ForEachActor([&](actor* object) { object->SetMarked(on); });
}

void CUniverse::SetAllChannelsChanged(bool on) {
    ForEachActor([&](actor* object) {
        for (CChannel* channel : object->channels) {
            channel->flags = on ? channel->flags | kChannelChanged : channel->flags & ~kChannelChanged;
        }
    });
}

// ---- View and frames ----

void CUniverse::PlaceWindow(const ViewRect& saved, int screenWidth, int screenHeight) {
    const bool isOnScreen = saved.left < saved.right && saved.left < screenWidth - 20 &&
                            saved.top < screenHeight - 30 && saved.top < saved.bottom;
    windowLeft = isOnScreen ? saved.left : 6;
    windowTop = isOnScreen ? saved.top : 44;
    CUniverse::SetViewRect(0, 0, isOnScreen ? saved.Height() : 350, isOnScreen ? saved.Width() : 350);
}

void CUniverse::SetViewRect(int top, int left, int bottom, int right) {
    viewRect = {top, left, bottom, right};
    SetAspect(viewRect.Width(), viewRect.Height());
}

void CUniverse::SetAspect(int width, int height) {
    viewAspect = height ? float(width) / float(height) : 1;
    if (viewAspect < 0.001f) viewAspect = 1;
}

void CUniverse::SetScreenPlace(int left, int top) {
    windowLeft = left;
    windowTop = top;
}

void CUniverse::GetScreenPlace(int* left, int* top) {
    *left = windowLeft;
    *top = windowTop;
}

int CUniverse::GetFrameRange(int* start, int* end) {
    const bool hasRange = startFrame || endFrame;
    *start = hasRange ? startFrame : 0;
    *end = hasRange ? endFrame : animController->LastFrame();
    return 0;
}

void CUniverse::EndCustomRendered() {
    gCustomRendered = false;
}

void CUniverse::DisposeBackground() {
    backgroundBuffer.reset();
}
