// Entries of the library meet scenes in which their names are taken: every first spot light is called spotLight 1, and
// every first lamp Lamp_1.

#include <gtest/gtest.h>

#include <set>

#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/camera_light_blocks.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/library/library_items.h"

namespace {

struct Entries : OpenProgram {
    using Steps = std::function<void()>;

    actor* Add(const char* library, const char* name) {
        ApplyLibraryEntry(*document, {LibraryKind::Prop, library, name});
        gTavex->EventDone();
        return gCurrentActor;
    }
    light* AddSpot(actor* holder, const char* name = nullptr) {
        Do(cmdCreateSpotLight);
        auto* const lamp = static_cast<light*>(gCurrentActor.Get());
        for (int axis = 0; axis < 3; ++axis) lamp->SetForGood(kTranslateXId + axis, 0.25f + 0.125f * float(axis));
        if (name) lamp->SetDisplayName(name);
        document->UpdateActor(lamp);
        if (holder) document->ChangeParent(*lamp, holder, false);
        return lamp;
    }
    void Delete(actor* object) {
        document->SelectActor(object);
        document->DeleteCurrentActor(false);
        gTavex->EventDone();
    }
    void Save(const LibraryEntry& entry, const std::set<actor*>& chosen) {
        document->ForEachActor([&](actor* object) { object->SetMarked(chosen.empty() || chosen.contains(object)); });
        ASSERT_TRUE(WriteLibrarySnippet(*document, entry, true));
    }
    void Apply(const LibraryEntry& entry) {
        ApplyLibraryEntry(*document, entry);
        gTavex->EventDone();
        document->UpdateAndSolve();
    }
    // All that files hold of the objects. Shadow cameras follow what is in view.
    std::string Objects() const {
        const Restoring mode(gSceneIOFlags, uint32_t(kNormalIO));
        SceneWriter out;
        document->ForEachActor([&](actor* object) {
            const auto* view = dynamic_cast<const camera*>(object);
            if (!view || !view->ParentLight()) object->Write(out);
        });
        return out.Text();
    }
    int Count() const { return document->CountAllActors(); }
    static Vector3 Place(const actor& object, const actor* from = nullptr) {
        Matrix4 toHolder;
        if (from) MatrixInvert(from->GetWorldMatrix(), toHolder);
        return MatrixTransformPoint(object.GetWorldMatrix().Translation(), toHolder);
    }
};

TEST_F(Entries, APropComesWithItsOwnLight) {
    const LibraryEntry entry{LibraryKind::Prop, "Furniture", "Lit Lamp"};
    actor* const lamp = Add("Furniture", "Lamp");
    light* const bulb = AddSpot(lamp);
    const Vector3 place = Place(*bulb, lamp);
    Save(entry, {lamp, bulb});
    Delete(bulb);
    Delete(lamp);

    const std::pair<const char*, Steps> kScenes[] = {{"without any", [] {}},
                                                     {"with a light of that name", [&] { AddSpot(nullptr); }},
                                                     {"with one on a hand", [&] { AddSpot(Part("rHand")); }},
                                                     {"with the same lamp", [&] { Apply(entry); }}};
    for (const auto& [what, prepare] : kScenes) {
        prepare();
        const std::string before = Objects();
        Apply(entry);
        const actor* const own = gCurrentActor->children.Find([](const actor* on) { return on->IsKindOf(kLightType); });
        ASSERT_TRUE(own) << what;
        EXPECT_LT(Length(Place(*own, gCurrentActor) - place), 1e-3f) << what;
        EXPECT_TRUE(static_cast<const light*>(own)->depthCamera) << what;
        Do(cmdUndo);
        EXPECT_EQ(FirstDifference(before, Objects()), "") << what;
    }
}

TEST_F(Entries, OfAWholeScenePropsAreKept) {
    const LibraryEntry entry{LibraryKind::Prop, "Basic Props", "All"};
    actor *const cup = Add("Basic Props", "Cup"), *const lamp = Add("Furniture", "Lamp");
    document->ChangeParent(*cup, Part("rHand"), false);
    AddSpot(lamp);
    AddSpot(nullptr);
    Save(entry, {});
    std::set<const actor*> before;
    document->ForEachActor([&](const actor* object) { before.insert(object); });
    Apply(entry);
    std::multiset<std::string> added;
    document->ForEachActor([&](const actor* object) {
        if (!before.contains(object)) added.insert(std::string(StripNumberSuffix(object->displayName)));
    });
    EXPECT_EQ(added, (std::multiset<std::string>{"Cup", "Lamp", "Light", "Shadow Camera"}));

    document->MarkAllActors(false);
    Part("chest")->SetMarked(true);
    EXPECT_FALSE(WriteLibrarySnippet(*document, entry, true)) << "there is no prop in it";
}

// Older versions kept whatever was ticked.
TEST_F(Entries, AWholeSceneFromAnOlderVersionBringsItsProps) {
    const std::filesystem::path file =
        programEnvironment->ownFolder.Host("Runtime/libraries/prop/Basic Props/Older.pp2");
    std::ofstream(file) << "{\nversion\n{\nnumber 4\n}\n"
                           "prop Thing_1\n{\nparent UNIVERSE\n}\nprop GROUND\n{\noff\n}\n"
                           "camera MAIN_CAMERA\n{\nparent UNIVERSE\n}\n"
                           "light LIGHT1\n{\nparent UNIVERSE\ndepthCamera SHADOW_CAM_LIGHT1\n}\n"
                           "camera SHADOW_CAM_LIGHT1\n{\nparent UNIVERSE\n}\nactor hip:1\n{\nparent UNIVERSE\n}\n"
                           "doc\n{\naddActor Thing_1\naddActor GROUND\naddActor MAIN_CAMERA\naddActor LIGHT1\n"
                           "addActor SHADOW_CAM_LIGHT1\naddActor hip:1\n}\n}\n";
    const std::string before = Objects();
    const int count = Count();
    Apply({LibraryKind::Prop, "Basic Props", "Older"});
    EXPECT_EQ(gCurrentActor->displayName, "Thing");
    EXPECT_EQ(Count(), count + 1);
    Do(cmdUndo);
    EXPECT_EQ(FirstDifference(before, Objects()), "");
}

TEST_F(Entries, LightsHangAgainWhereTheyHung) {
    const LibraryEntry entry{LibraryKind::Light, "Basic Lights", "Carried"};
    light* const torch = AddSpot(Part("rHand"), "Torch");
    actor* const lamp = Add("Furniture", "Lamp");
    light* const bulb = AddSpot(lamp, "Bulb");
    const Vector3 inHand = Place(*torch, Part("rHand")), inLamp = Place(*bulb, lamp), inRoom = Place(*bulb);
    ASSERT_TRUE(WriteLightFile(*document, entry.Path()));
    EXPECT_EQ(torch->parent, Part("rHand")) << "saving changes nothing";

    const auto deleteNamed = [&](const char* name) { Delete(document->FindActorByDisplayName(name)); };
    const std::pair<const char*, Steps> kScenes[] = {
        {"that it was made in", [&] { lamp->SetForGood(kTranslateXId, 0.7f), document->UpdateActor(lamp); }},
        {"without them", [&] { deleteNamed("Torch"), deleteNamed("Bulb"); }},
        {"with another light of that name", [&] { deleteNamed("Torch"), AddSpot(nullptr); }},
        {"with somebody else",
         [&] {
             deleteNamed("Torch");
             AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Woman"});
         }},
        {"without the lamp", [&] { deleteNamed("Bulb"), Delete(lamp); }},
    };
    for (const auto& [what, prepare] : kScenes) {
        prepare();
        const std::string before = Objects();
        Apply(entry);
        const actor* const held = document->FindActorByDisplayName("Torch");
        const actor* const hung = document->FindActorByDisplayName("Bulb");
        ASSERT_TRUE(held && hung) << what;
        EXPECT_EQ(held->parent, Part("rHand")) << what;
        EXPECT_LT(Length(Place(*held, Part("rHand")) - inHand), 1e-3f) << what;
        const bool isOnLamp = hung->parent != document->rootActor;
        EXPECT_LT(Length(isOnLamp ? Place(*hung, lamp) - inLamp : Place(*hung) - inRoom), 1e-3f) << what;
        Do(cmdUndo);
        EXPECT_EQ(FirstDifference(before, Objects()), "") << what;

        Apply(entry);
        const int count = Count();
        Apply(entry);
        EXPECT_EQ(Count(), count) << what << ", twice";
    }
}

}  // namespace
