// Whatever was done to a scene, it comes back from its file: as the same text, and with everything in its place.

#include <gtest/gtest.h>

#include "tavex/base/random_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/scene/testing/small_figure.h"
#include "tavex/scene/universe/hierarchy_tree.h"

namespace {

class RandomScene {
  public:
    explicit RandomScene(int seed);
    CUniverse& Scene() { return scene; }

  private:
    static int Random(int count) { return int(NextRandom() % std::max(count, 1)); }
    static float Between(float low, float high) { return low + (high - low) * float(Random(1000)) / 1000; }

    figure& AnyFigure() { return *scene.figures.GetAt(1 + Random(scene.figures.GetCount())); }
    actor& AnyPart() {
        const figure& owner = AnyFigure();
        return *owner.actors.GetAt(1 + Random(owner.actors.GetCount()));
    }
    actor& AnyActor() {
        const auto all = scene.CollectAllActors();
        return *all->GetAt(1 + Random(all->GetCount()));
    }

    void TurnADial(actor& object) {
        constexpr struct {
            int id;
            float low, high;
        } kDials[] = {{kRotateXId, -50, 50},      {kRotateYId, -50, 50},   {kRotateZId, -50, 50},
                      {kTranslateXId, -0.5, 0.5}, {kScaleXId, 0.6f, 1.5f}, {kScaleId, 0.6f, 1.5f}};
        const auto& dial = kDials[Random(int(std::size(kDials)))];
        CChannel* channel = object.FindChannelById(dial.id);
        if (!channel) return;
        scene.animController->SetCurrentFrame(float(Random(2) * Random(30)), false, false);
        channel->SetValue(Between(dial.low, dial.high));
        scene.UpdateAndSolve();
    }

    void MakeChain(actor& goal) {
        actor *link = goal.parent, *first = link ? link->parent.Get() : nullptr;
        if (!first || !first->figure || first->figure != goal.figure || first == goal.figure->root) return;
        if (goal.IsKindOf(kAnyProp)) return;
        inkyChain* chain = goal.figure->ChainAt(goal.figure->NewInkyChain());
        chain->SetInternalName("chain " + std::to_string(goal.figure->chains.size()));
        for (actor* part : {first, link}) goal.figure->AddToChain(chain, part, false);
        goal.figure->AddToChain(chain, &goal, true);
    }
    void SwitchChain(figure& owner) {
        if (owner.chains.empty()) return;
        inkyChain* chain = owner.ChainAt(Random(int(owner.chains.size())));
        chain->IsOn() ? owner.BakeChain(chain, false) : owner.BakeChainFromOff(chain, false);
    }

    void ChangeParent(actor& object, actor& parent) {
        const bool isRoot = &object == person.root || (object.figure && object.figure->root == &object);
        if (!isRoot && !Follows(&parent, &object)) object.SetParent(&parent, {.keepsPlace = true, .joinsFigure = true});
    }
    void PointAt(actor& object, actor& target) {
        if (!Follows(&target, &object)) object.SetPointAtTarget(&target);
    }
    void Dress() {
        figure *wearer = scene.figures.GetFirst(), *garment = scene.figures.GetAt(scene.figures.GetCount());
        const auto followsGarment = [&](const actor* part) { return Follows(part, garment); };
        if (!wearer->actors.Find(followsGarment)) garment->ConformTo(wearer);
    }

    void AddBox() {
        actor* box = person.NewActor("box", person.root, kPropType);
        box->SetGeometry(NewTube({1, 0, 0}, {1, 1, 0}, 0.3f));
        box->SetGeometrySource(kGeomCustom);
        box->CreateTransformChannels();
    }
    void Rename(actor& object) {
        constexpr const char* kNames[] = {"a {b}", "two  blanks", "Light 1", "hip", " edge ", "#1", "x:1", "Figure 2"};
        if (!object.IsKindOf(kBodyPartType)) object.SetDisplayName(kNames[Random(int(std::size(kNames)))]);
    }

    SmallFigure person;
    CUniverse& scene = person.scene;
};

RandomScene::RandomScene(int seed) {
    SeedRandom(seed);
    const std::function<void()> edits[] = {
        [&] { TurnADial(AnyPart()); },
        [&] { TurnADial(AnyPart()); },
        [&] { TurnADial(AnyActor()); },
        [&] { MakeChain(AnyPart()); },
        [&] { SwitchChain(AnyFigure()); },
        [&] { ChangeParent(AnyActor(), AnyActor()); },
        [&] { PointAt(AnyActor(), AnyActor()); },
        [&] {
            if (scene.figures.GetCount() < 3) person.AddFigure();
        },
        [&] { Dress(); },
        [&] { AddBox(); },
        [&] { scene.AddDeformer(&AnyPart(), "Mag", kMagnetPropType, kSphereZonePropType); },
        [&] { scene.BuildDefaultLights(); },
        [&] { Rename(AnyActor()); },
        [&] { scene.AddDeformer(&AnyPart(), "Wave", kWavePropType, kSphereZonePropType); },
        [&] { AnyPart().CreateMorphFromDeformers("Morph"); },
    };
    for (int step = 0; step < 25; ++step) edits[Random(int(std::size(edits)))]();
}

std::vector<Vector3> PlacesOfAll(CUniverse& scene) {
    scene.animController->SetCurrentFrame(0, false, false);
    scene.UpdateAll();
    scene.UpdateAndSolve();
    std::vector<Vector3> places;
    scene.ForEachActor(
        [&](const actor* object) { places.push_back(MatrixTransformPoint(object->endPoint, object->displayMatrix)); });
    return places;
}

TEST(RandomScenes, ComeBackFromTheirFiles) {
    for (int seed = 0; seed < 100; ++seed) {
        SCOPED_TRACE("seed " + std::to_string(seed));
        RandomScene random(seed);
        CUniverse& scene = random.Scene();
        const std::vector<Vector3> places = PlacesOfAll(scene);
        SceneWriter out;
        scene.Write(out);

        LoadedScene loaded(out.Text());
        EXPECT_EQ(loaded.Complaints(), "");
        const std::string difference = FirstDifference(out.Text(), loaded.Text());
        EXPECT_TRUE(difference.empty()) << difference;
        const std::vector<Vector3> placesAfter = PlacesOfAll(loaded.scene);
        ASSERT_EQ(placesAfter.size(), places.size());
        const auto all = scene.CollectAllActors();
        for (size_t i = 0; i < places.size(); ++i)
            EXPECT_LT(Length(placesAfter[i] - places[i]), 0.002f) << all->GetAt(int(i) + 1)->internalName;
    }
}

}  // namespace
