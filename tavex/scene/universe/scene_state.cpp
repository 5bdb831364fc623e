#include "tavex/scene/universe/scene_state.h"

#include <array>
#include <cstddef>
#include <cstring>
#include <deque>
#include <optional>
#include <tuple>
#include <unordered_set>
#include <vector>

#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/worn_sizes.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/kept_keys.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/universe.h"

namespace {

// A record for each kind of object: taken from the object, compared, and applied to it.

struct ChannelValues {
    explicit ChannelValues(const CChannel& channel)
        : name(channel.displayName),
          keys(channel.track->Keys().begin(), channel.track->Keys().end()),
          initValue(channel.initValue),
          min(channel.min),
          max(channel.max),
          flags(channel.flags & ~kChannelChanged),
          trackFlags(channel.track->flags & ~kRetimedTrack) {
        if (channel.track->IsStatic()) staticValue = channel.staticValue;
        // How far a step of the mouse moves an object follows the view.
        const bool followsView = channel.channelId >= kTranslateXId && channel.channelId <= kTranslateZId;
        if (!followsView) trackingScale = channel.trackingScale;
    }
    bool operator==(const ChannelValues&) const = default;

    // A pose that is applied again comes out of the solver with other last digits.
    bool IsAlike(ChannelValues other) const {
        const auto dropNoise = [](float value, float& otherValue) {
            constexpr float kNoise = 1e-6f;
            if (std::abs(value - otherValue) <= kNoise * std::max(1.0f, std::abs(value))) otherValue = value;
        };
        dropNoise(initValue, other.initValue);
        for (size_t i = 0; i < std::min(keys.size(), other.keys.size()); ++i)
            dropNoise(keys[i].value, other.keys[i].value);
        return *this == other;
    }

    void ApplyTo(CChannel& channel) const {
        if (channel.displayName != name) channel.SetDisplayName(name);
        channel.initValue = initValue;
        channel.min = min;
        channel.max = max;
        channel.flags = flags | (channel.flags & kChannelChanged);
        channel.track->flags = trackFlags;
        channel.track->SetKeys(keys);
        if (staticValue) channel.staticValue = *staticValue;
        if (trackingScale) channel.trackingScale = *trackingScale;
        ChannelKeys::TellThatReplaced(channel);
    }

    std::string name;
    std::vector<KeyRecord> keys;
    float initValue, min, max;
    std::optional<float> staticValue, trackingScale;
    int32_t flags, trackFlags;
};

// The zones around a joint.
struct ZoneValues {
    explicit ZoneValues(const CZoneChannel& zone)
        : center(zone.center),
          inner(zone.innerSphere.matrix),
          outer(zone.outerSphere.matrix),
          hasSpheres(zone.hasSphereMats) {
        if (const auto* joint = dynamic_cast<const CJointChannel*>(&zone)) {
            limits = joint->StoredAngles();
            ends = {joint->startPt, joint->endPt, joint->jointMult};
            bulges = {joint->posBulgeLeft, joint->posBulgeRight, joint->negBulgeLeft, joint->negBulgeRight};
            doesBulge = joint->doBulge;
        } else if (const auto* scale = dynamic_cast<const CSmoothScaleChannel*>(&zone)) {
            limits = scale->limits;
        }
    }
    bool operator==(const ZoneValues&) const = default;

    void ApplyTo(CZoneChannel& zone) const {
        zone.center = center;
        zone.SetSphereMatrices(inner, outer, hasSpheres);
        if (auto* joint = dynamic_cast<CJointChannel*>(&zone)) {
            joint->PutBackAngles(limits);
            std::tie(joint->startPt, joint->endPt, joint->jointMult) = ends;
            std::tie(joint->posBulgeLeft, joint->posBulgeRight, joint->negBulgeLeft, joint->negBulgeRight) = bulges;
            joint->SetDoBulge(doesBulge);
        } else if (auto* scale = dynamic_cast<CSmoothScaleChannel*>(&zone)) {
            scale->limits = limits;
        }
    }

    Vector3 center;
    Matrix4 inner, outer;
    std::array<float, 4> limits = {};
    std::tuple<float, float, float> ends;
    std::tuple<float, float, float, float> bulges;
    bool hasSpheres, doesBulge = false;
};

struct ActorValues {
    static constexpr uint32_t kFlags = kActorOff | kActorHidden | kActorCastsShadow | kActorLocked | kActorBeside;

    explicit ActorValues(const actor& object)
        : flags(object.flags & kFlags),
          origin(object.origin),
          originAtRest(object.origin0),
          end(object.endPoint),
          endAtRest(object.endPoint0),
          orientation(object.orientation),
          storageOffset(object.storageOffset),
          breaksDrags(object.dynamicsLock) {}
    bool operator==(const ActorValues&) const = default;

    void ApplyTo(actor& object) const {
        object.flags = (object.flags & ~kFlags) | flags;
        object.origin = origin;
        object.origin0 = originAtRest;
        object.endPoint = end;
        object.endPoint0 = endAtRest;
        object.storageOffset = storageOffset;
        object.dynamicsLock = breaksDrags;
        if (object.orientation != orientation) object.SetOrientation(orientation.x, orientation.y, orientation.z, true);
        object.SetChangedForDisplay(true);
    }

    uint32_t flags;
    Vector3 origin, originAtRest, end, endAtRest, orientation, storageOffset;
    bool breaksDrags;
};

struct LightValues {
    explicit LightValues(const light& lamp)
        : type(lamp.lightType), mapSize(lamp.depthMapSize), isOn(lamp.lightOn), doesShadow(lamp.doShadow) {}
    bool operator==(const LightValues&) const = default;

    void ApplyTo(light& lamp) const {
        if (lamp.lightType != type) lamp.SetLightType(type);
        lamp.SetDepthMapSize(mapSize);
        lamp.SetLightOn(isOn);
        lamp.SetDoShadow(doesShadow);
    }

    int32_t type, mapSize;
    bool isOn, doesShadow;
};

struct FigureValues {
    explicit FigureValues(const figure& person) : heads(person.canonType) {
        for (const auto& chain : person.chains) areChainsOn.push_back(chain->IsOn());
    }
    bool operator==(const FigureValues&) const = default;

    void ApplyTo(figure& person) const {
        for (size_t i = 0; i < std::min(areChainsOn.size(), person.chains.size()); ++i)
            person.chains[i]->SetOn(areChainsOn[i]);
        person.UpdateInkyChannels();
        person.canonType = heads;
        person.BuildCanonScale();
        person.BuildCanonBox();
    }

    float heads;
    std::vector<bool> areChainsOn;
};

// The materials of a figure or an object, in the order of their chain.
template <typename Owner>
struct MaterialValues {
    explicit MaterialValues(const Owner& owner) {
        for (const MaterialRecord* record = owner.materials; record; record = record->next)
            CopyMaterial(&records.emplace_back(), *record);
    }
    bool operator==(const MaterialValues& other) const {
        constexpr size_t kSettings = offsetof(MaterialRecord, flags) + sizeof(MaterialRecord::flags);
        return std::ranges::equal(records, other.records, [](const MaterialRecord& a, const MaterialRecord& b) {
            return std::memcmp(&a, &b, kSettings) == 0;
        });
    }

    void ApplyTo(Owner& owner) const {
        MaterialRecord* record = owner.materials;
        for (const MaterialRecord& kept : records) {
            if (!record) return;
            CopyMaterial(record, kept);
            record = record->next;
        }
    }

    std::vector<MaterialRecord> records;
};

struct TimeValues {
    explicit TimeValues(const CUniverse& scene)
        : length(scene.animController->FrameCount()),
          loopStart(scene.animController->loopStart),
          loopEnd(scene.animController->loopEnd),
          outputStart(scene.animController->movie.outputStartFrame),
          outputEnd(scene.animController->movie.outputEndFrame) {}
    bool operator==(const TimeValues&) const = default;

    void ApplyTo(CUniverse& scene) const {
        CAnimController& time = *scene.animController;
        time.SetFrameCount(length, false, true);
        time.SetLoopStart(loopStart);
        time.SetLoopEnd(loopEnd);
        time.movie.outputStartFrame = outputStart;
        time.movie.outputEndFrame = outputEnd;
    }

    int32_t length, loopStart, loopEnd, outputStart, outputEnd;
};

struct ViewValues {
    explicit ViewValues(const CUniverse& scene) : eye(scene.currentCamera) {}
    bool operator==(const ViewValues&) const = default;
    void ApplyTo(CUniverse& scene) const {
        if (eye) scene.currentCamera = eye;
        gUseLimits = usesLimits;
    }

    ObjectRef<camera> eye;
    bool usesLimits = gUseLimits;  // it has cut the keys
};

struct FigureOrder {
    explicit FigureOrder(const CUniverse& scene) {
        for (figure* person : scene.figures) figures.emplace_back(person);
    }
    bool operator==(const FigureOrder&) const = default;
    void ApplyTo(CUniverse& scene) const {
        for (figure* person : figures) {
            if (!person) continue;
            scene.figures.Remove(person);
            scene.figures.Append(person);
        }
    }

    std::vector<ObjectRef<figure>> figures;
};

template <typename Object, typename Values>
class RecordsOf {
  public:
    void Add(Object* object) { kept.emplace_back(object); }

    void DropUnchanged() {
        std::erase_if(kept, [](const Record& each) { return !each.object || Values(*each.object) == each.values; });
        kept.shrink_to_fit();
    }
    bool AreAlike() const {
        if constexpr (requires(Values values) { values.IsAlike(values); })
            return std::ranges::all_of(kept, [](auto& each) { return each.values.IsAlike(Values(*each.object)); });
        return IsEmpty();
    }
    bool IsEmpty() const { return kept.empty(); }

    void NotePresent() {
        present.clear();
        for (const Record& each : kept) present.push_back(each.object ? Values(*each.object) : each.values);
    }
    void Apply() {
        for (size_t i = 0; i < kept.size(); ++i) {
            if (kept[i].object) kept[i].values.ApplyTo(*kept[i].object);
            kept[i].values = std::move(present[i]);
        }
        present.clear();
    }
    template <typename Visit>
    void ForEach(Visit visit) const {
        for (const Record& each : kept)
            if (each.object) visit(*each.object);
    }

  private:
    struct Record {
        explicit Record(Object* object) : object(object), values(*object) {}
        ObjectRef<Object> object;
        Values values;
    };
    std::deque<Record> kept;  // which copies none when it grows
    std::vector<Values> present;
};

// Which objects stand in the scene, where they hang, to which figures they belong, what they are called and what
// cameras look at. Undo takes out what a step has brought in, redo puts it back.
class Places {
  public:
    explicit Places(CUniverse& scene) : scene(scene) {
        places.reserve(scene.CountAllActors());
        scene.ForEachActor([&](actor* object) { places.push_back(PlaceOf(*object)); });
    }
    ~Places() {
        for (const ObjectRef<actor>& object : takenOut) delete object.Get();
    }

    void DropUnchanged() {
        std::unordered_set<const actor*> known;
        for (const Place& each : places) known.insert(each.object);
        std::erase_if(places, [&](const Place& each) { return !each.object || PlaceOf(*each.object) == each; });
        scene.ForEachActor([&](actor* object) {
            const bool isTool = object->HasFlag(kActorNeverWritten);  // of an editor, which minds it itself
            if (!isTool && !known.contains(object)) places.push_back({.object = ObjectRef(object)});
        });
    }
    bool IsEmpty() const { return places.empty(); }

    void Exchange() {
        if (places.empty()) return;
        std::erase_if(places, [](const Place& each) { return !each.object; });
        std::vector<Place> present;
        for (const Place& each : places) present.push_back(PlaceOf(*each.object));
        for (const Place& each : present) {
            if (each.parent) each.parent->children.Remove(each.object);
            each.object->parent = nullptr;
            MembersOf(each.owner).Remove(each.object);
            if (each.amongLights.index) scene.lights.Remove(static_cast<light*>(each.object.Get()));
        }
        takenOut.clear();
        for (size_t i = 0; i < places.size(); ++i) {
            const Place& each = places[i];
            actor* const object = each.object;
            if (each.amongChildren.index)
                object->parent = CanCarry(each.parent, object) ? each.parent : scene.rootActor;
            object->inkyParent = each.inkyParent;
            object->figure = each.owner;
            object->displayName = each.displayName;
            object->internalName = each.internalName;
            object->isRigid = each.isRigid;
            if (auto* view = dynamic_cast<camera*>(object)) view->target = each.followed;
            if (each.amongMembers.index == 0) takenOut.emplace_back(object);
            if (each.owner != present[i].owner && !object->HasFlag(kActorCustomMaterial)) {
                object->UnbindGeometryMaterials();  // they belong to the figure
                if (each.owner) each.owner->MergeActorMaterials(object);
            }
        }
        PutBack(&Place::amongMembers, [&](actor& object) { return &MembersOf(object.figure); });
        PutBack(&Place::amongChildren, [](actor& object) { return &object.parent->children; });
        PutBack(&Place::amongLights, [&](actor&) { return &scene.lights; });
        places = std::move(present);
        scene.InvalidateCaches();
        scene.sceneFlags |= kNamesChanged;
    }

  private:
    // In a list, counted from 1; 0: not there. It shifts when others come and go, which is no change of the object.
    struct Position {
        int32_t index = 0;
        bool operator==(Position other) const { return (index == 0) == (other.index == 0); }
    };
    struct Place {
        ObjectRef<actor> object, parent, inkyParent, followed;
        ObjectRef<figure> owner;
        std::string displayName, internalName;
        Position amongChildren, amongMembers, amongLights;
        bool isRigid = false;

        bool operator==(const Place&) const = default;
    };

    PointerListOf<actor>& MembersOf(figure* owner) const { return owner ? owner->actors : scene.actors; }

    Place PlaceOf(actor& object) const {
        const auto* view = dynamic_cast<const camera*>(&object);
        const bool isLight = object.IsKindOf(kLightType);
        return {.object = ObjectRef(&object),
                .parent = object.parent,
                .inkyParent = object.inkyParent,
                .followed = view ? view->target : nullptr,
                .owner = object.figure,
                .displayName = object.displayName,
                .internalName = object.internalName,
                .amongChildren = {object.parent ? object.parent->children.IndexOf(&object) : 0},
                .amongMembers = {MembersOf(object.figure).IndexOf(&object)},
                .amongLights = {isLight ? scene.lights.IndexOf(static_cast<light*>(&object)) : 0},
                .isRigid = object.isRigid};
    }

    // The parent may have died since then, or hang on the object itself.
    static bool CanCarry(const actor* parent, const actor* object) {
        if (!parent) return false;
        while (parent && parent != object) parent = parent->parent;
        return !parent;
    }

    // Whoever stood before the others comes back before them, so that each position is right when its turn comes.
    template <typename ListOf>
    void PutBack(Position Place::*position, ListOf listOf) {
        const auto indexOf = [position](const Place& each) { return (each.*position).index; };
        std::ranges::sort(places, {}, indexOf);
        for (const Place& each : places) {
            if (indexOf(each) == 0) continue;
            auto* const list = listOf(*each.object);
            using Item = std::remove_pointer_t<decltype(list->GetFirst())>;
            list->InsertAt(static_cast<Item*>(each.object.Get()), std::min(indexOf(each), list->GetCount() + 1));
        }
    }

    CUniverse& scene;
    std::vector<Place> places;
    std::vector<ObjectRef<actor>> takenOut;
};

}  // namespace

struct SceneChange::Records {
    explicit Records(CUniverse& scene) : scene(scene), places(scene) {
        time.Add(&scene);
        view.Add(&scene);
        order.Add(&scene);
        for (figure* person : scene.figures) {
            figures.Add(person);
            figureMaterials.Add(person);
        }
        scene.ForEachActor([&](actor* object) { Add(object); });
    }
    explicit Records(actor& object) : scene(*object.scene) { Add(&object); }

    void Add(actor* object) {
        objects.Add(object);
        if (object->materials) materials.Add(object);
        if (object->IsKindOf(kLightType)) lights.Add(static_cast<light*>(object));
        for (CChannel* channel : object->channels) {
            channels.Add(channel);
            if (channel->IsKindOf(kAnyZoneChannel)) zones.Add(static_cast<CZoneChannel*>(channel));
        }
    }

    // Lights first: one that becomes a spot sets some of its channels. Zones have to be in place before objects turn.
    template <typename Visit>
    void ForEachKind(Visit visit) {
        const auto visitAll = [&](auto&... each) { (visit(each), ...); };
        visitAll(time, view, order, lights, figures, zones, objects, channels, figureMaterials, materials);
    }

    CUniverse& scene;
    RecordsOf<CUniverse, TimeValues> time;
    RecordsOf<CUniverse, ViewValues> view;
    RecordsOf<CUniverse, FigureOrder> order;
    RecordsOf<light, LightValues> lights;
    RecordsOf<figure, FigureValues> figures;
    RecordsOf<CZoneChannel, ZoneValues> zones;
    RecordsOf<actor, ActorValues> objects;
    RecordsOf<CChannel, ChannelValues> channels;
    RecordsOf<figure, MaterialValues<figure>> figureMaterials;
    RecordsOf<actor, MaterialValues<actor>> materials;
    std::optional<Places> places;  // none while only one object is kept
};

SceneChange::SceneChange(std::unique_ptr<Records> records) : records(std::move(records)) {}

SceneChange::~SceneChange() = default;

void SceneChange::Exchange() {
    if (records->places) records->places->Exchange();
    records->ForEachKind([](auto& kind) { kind.NotePresent(); });  // some share what they change
    records->ForEachKind([](auto& kind) { kind.Apply(); });
    TakeAllAsFitting(records->scene);
    records->zones.ForEach([](CZoneChannel& zone) { zone.RecalcWeights(); });
    records->scene.InvalidateAllSplines();
    records->scene.InvalidateAllForDisplay();
}

SceneState::SceneState(CUniverse& scene) {
    KeepAllInStep(scene);
    records = std::make_unique<SceneChange::Records>(scene);
}

SceneState::SceneState(actor& object) {
    KeepAllInStep(*object.scene);
    records = std::make_unique<SceneChange::Records>(object);
}

SceneState::~SceneState() = default;

std::unique_ptr<SceneChange> SceneState::WhatHasChanged() {
    KeepAllInStep(records->scene);
    bool isSame = true;
    records->ForEachKind([&](auto& kind) {
        kind.DropUnchanged();
        isSame = isSame && kind.AreAlike();
    });
    if (records->places) {
        records->places->DropUnchanged();
        isSame = isSame && records->places->IsEmpty();
    }
    const bool isNoise = isSame && !records->channels.IsEmpty();
    std::unique_ptr<SceneChange> change(new SceneChange(std::move(records)));
    if (isNoise) change->Exchange();  // else the scene would be saved with other last digits
    return isSame ? nullptr : std::move(change);
}

void SceneState::PutBack() {
    if (const auto change = WhatHasChanged()) change->Exchange();
}
