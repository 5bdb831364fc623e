// Edits in random order, with IK chains, conforming parts, value operations, deformers, lights and cameras pointing at
// each other, and whatever is deleted first. The sanitizers (or valgrind) tell when something still points to what is
// gone.
#include <functional>

#include "tavex/base/random_numbers.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/testing/small_figure.h"
#include "tavex/scene/universe/scene_state.h"

namespace {

class RandomEdits : public testing::TestWithParam<int> {
  protected:
    static int Random(int count) { return int(NextRandom() % std::max(count, 1)); }
    static bool Rarely() { return Random(8) == 0; }

    actor* AnyActor() {
        const auto all = scene.CollectAllActors();
        return all->GetAt(1 + Random(all->GetCount()));
    }

    figure* AnyFigure() { return scene.figures.GetAt(1 + Random(scene.figures.GetCount())); }

    inkyChain* AnyChain(figure* owner) {
        return owner->chains.empty() ? nullptr : owner->ChainAt(Random(int(owner->chains.size())));
    }

    CChannel* AnyChannel(actor* object) {
        return object->channels.GetCount() ? object->channels.GetAt(1 + Random(object->channels.GetCount())) : nullptr;
    }

    void AddPart() {
        actor* part = NewObject<actor>(kBodyPartType, &scene);
        AnyFigure()->AddActor(part);
        part->SetParent(AnyActor());
        part->CreateStandardChannels();
        part->SetGeometry(NewTube({0, 0, 0}, {0, 0.1f, 0}, 0.02f));
    }

    void UseMaterials() {
        scene.ForEachActor([](actor* object) {
            if (!object->geometry) return;
            for (const GeomMaterial& entry : object->geometry->Materials())
                if (entry.material) entry.material->bumpStrength = entry.presetMaterial->bumpStrength;
        });
    }

    void Follow(CChannel* follower, CChannel* source) {
        if (!follower || !source || follower == source) return;
        auto operation = std::make_unique<CValueOp>(kValueOpPlus, &scene);
        operation->SetSource(source);
        follower->AddValueOp(std::move(operation));
    }

    SmallFigure person;
    CUniverse& scene = person.scene;
};

TEST_P(RandomEdits, LeaveNothingPointingToWhatIsGone) {
    SeedRandom(GetParam());
    actor* object = nullptr;  // of the current step, never the root
    actor* other = nullptr;
    figure* owner = nullptr;
    std::optional<SceneState> state;
    std::unique_ptr<SceneChange> change;
    const std::function<void()> edits[] = {
        [&] { delete object; },
        [&] {
            if (Rarely()) delete owner;
        },
        [&] { AddPart(); },
        [&] { AddPart(); },
        [&] { person.NewActor("prop", other, kPropType); },
        [&] { person.NewActor("light", other, kLightType); },
        [&] { scene.AddDeformer(object, "Mag", kMagnetPropType, kSphereZonePropType); },
        [&] { owner->ChainAt(owner->NewInkyChain())->SetOn(Random(2)); },
        [&] {
            if (inkyChain* chain = AnyChain(owner)) owner->AddToChain(chain, object, Random(3) == 0);
        },
        [&] {
            if (inkyChain* chain = AnyChain(owner)) owner->AddToChain(chain, object, Random(3) == 0);
        },
        [&] {
            if (inkyChain* chain = AnyChain(owner)) owner->DeleteInkyChain(chain);
        },
        [&] {
            if (other != object) object->SetConformTarget(other);
        },
        [&] {
            if (owner != scene.currentFigure) owner->ConformTo(scene.currentFigure);
        },
        [&] { Follow(AnyChannel(object), AnyChannel(other)); },
        [&] { scene.SelectActor(object); },
        [&] { scene.SetCurrentFigure(owner); },
        [&] { object->SetParent(other); },
        [&] { object->SetParent(other, {.keepsPlace = true, .joinsFigure = true}); },
        [&] { UseMaterials(); },
        [&] {
            if (CChannel* channel = AnyChannel(object)) channel->SetValue(float(Random(40)));
            scene.UpdateActor(object);
        },
        [&] {
            if (state) change = state->WhatHasChanged();
            state.emplace(scene);
        },
        [&] {
            if (change) change->Exchange();
        },
        [&] { scene.UpdateAndSolve(); },
    };
    for (int step = 0; step < 300; ++step) {
        if (scene.figures.GetCount() < 2) scene.NewFigure();
        object = AnyActor();
        other = AnyActor();
        owner = AnyFigure();
        if (object == scene.rootActor) continue;
        edits[Random(int(std::size(edits)))]();
    }
    scene.UpdateAndSolve();
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomEdits, testing::Range(0, 20));

}  // namespace
