// Nothing moves, turns or changes its size in the world unless a command is there for that, whatever it hangs on.
#include "tavex/app/commands/document_commands.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/fileformat/poses.h"
#include "tavex/scene/actor/place_under.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/props/light.h"
#include "tavex/ui/library/library_items.h"

namespace {

constexpr float kMillimetre = 0.0004f;

struct Dial {
    const char* part;  // of who carries; null for a prop
    int channel;
    float value;
};
struct Carrier {
    const char* name;
    int32_t height = 0;  // of a person, or a prop
    std::vector<Dial> dials;
};
const Carrier kCarriers[] = {
    {"even prop", 0, {{nullptr, kScaleId, 0.5f}, {nullptr, kRotateYId, 40}}},
    {"flat prop", 0, {{nullptr, kScaleXId, 0.5f}, {nullptr, kScaleYId, 0.1f}}},
    {"turned board", 0, {{nullptr, kScaleXId, 0.5f}, {nullptr, kScaleYId, 0.1f}, {nullptr, kRotateYId, 40}}},
    {"leaning board",
     0,
     {{nullptr, kScaleXId, 3}, {nullptr, kScaleYId, 0.1f}, {nullptr, kRotateYId, 40}, {nullptr, kRotateXId, 30}}},
    {"bent person", cmdHeight8, {{"chest", kRotateXId, 30}}},
    {"child", cmdHeight5, {{"chest", kRotateXId, 20}}},
};

class Carriers : public OpenProgram {
  protected:
    void SetUp() override {
        OpenProgram::SetUp();
        person = document->currentFigure;
        person->root->SetForGood(kRotateYId, 20);
        person->root->SetForGood(kTranslateXId, 0.1f);
    }

    actor* Make(const Carrier& carrier) {
        if (!carrier.height) {
            actor* const prop = document->AddBuiltinProp(cmdCreateBox);
            for (const auto& [part, channel, value] : carrier.dials) prop->SetForGood(channel, value);
            prop->SetForGood(kTranslateXId, 0.3f);
            prop->SetForGood(kTranslateYId, 0.2f);
            document->UpdateAndSolve();
            return prop;
        }
        AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
        figure& other = *document->currentFigure;
        Do(carrier.height);
        for (const auto& [part, channel, value] : carrier.dials) other.PartNamed(part)->SetForGood(channel, value);
        other.root->SetForGood(kTranslateXId, -0.3f);
        document->UpdateAndSolve();
        actor* const chest = other.PartNamed("chest");
        document->SetCurrentFigure(person);
        document->SelectActor(person->PartNamed("chest"));
        return chest;
    }

    // In the world, one part after the other, with the clothes.
    std::vector<Vector3> Skin() {
        document->UpdateAndSolve();
        std::vector<Vector3> all;
        const auto add = [&](actor* part) {
            if (part->typeCode != kBodyPartType || !part->geometry) return;
            std::vector<Vector3> skin(part->geometry->verts, part->geometry->verts + part->geometry->numbVerts);
            part->DeformByChannels(skin.data(), int(skin.size()));
            for (const Vector3& vertex : skin) all.push_back(MatrixTransformPoint(vertex, part->worldMatrix));
        };
        for (const figure* worn : WithClothes(*person)) std::ranges::for_each(worn->actors, add);
        return all;
    }
    static float Farthest(const std::vector<Vector3>& a, const std::vector<Vector3>& b) {
        if (a.size() != b.size()) return 1000;
        float way = 0;
        for (size_t i = 0; i < a.size(); ++i) way = std::max(way, Length(a[i] - b[i]));
        return way;
    }
    std::vector<Vector3> After(const std::function<void()>& change) {  // which is then undone
        change();
        const std::vector<Vector3> skin = Skin();
        Do(cmdUndo);
        return skin;
    }
    std::vector<Vector3> Restored() {
        return After([this] { Do(cmdRestoreFigure); });
    }
    std::vector<Vector3> Posed() {
        return After([this] { ApplyLibraryEntry(*document, {LibraryKind::Pose, "Everyday", "Hands on Hips"}); });
    }
    void ChangeFigure(const char* entry = "Standard Figure", bool keepsProportions = true) {
        host::HostScript(keepsProportions
                             ? "wait\npress \"Hair and other props of the figure\"\nkey return\n"
                               "wait\npress \"Keep the proportions of the present figure\"\nkey return"
                             : "wait\npress \"Hair and other props of the figure\"\nkey return\nwait\nkey return");
        ApplyLibraryEntry(*document, {LibraryKind::Figure, "People", entry});
        person = document->currentFigure;
    }
    void SaveAndOpen() {
        const std::string name = person->displayName;
        const host::TemporaryFolder folder;
        const std::string path = folder.Windows("scene.tv3");
        ASSERT_TRUE(document->WriteFile(path.c_str()));
        OpenScene(path);
        person = document->FindFigure(name);
        ASSERT_TRUE(person);
    }
    void Switch(inkyChain* chain) {
        const auto place = std::ranges::find(person->chains, chain, &std::unique_ptr<inkyChain>::get);
        person->BakeChainRange(int(place - person->chains.begin()), -1, -1);
    }

    figure* person = nullptr;
};

TEST_F(Carriers, HandsAndFeetStayAsTheyAre) {
    for (const Carrier& carrier : kCarriers) {
        for (const bool isOn : {false, true}) {
            TearDown();
            SetUp();
            actor* const holder = Make(carrier);
            actor* const ends[] = {person->PartNamed("lHand"), person->PartNamed("rFoot")};
            const auto switchLimbs = [&] {
                for (const actor* end : ends) Switch(end->goalOfChain);
            };
            const auto hangOn = [&](actor* parent) {
                for (actor* end : ends) document->ChangeParent(*end, parent, false);
            };
            for (const actor* end : ends)
                if (end->goalOfChain->IsOn() != isOn) Switch(end->goalOfChain);
            const std::vector<Vector3> before = Skin(), restored = Restored(), posed = Posed();
            const auto expect = [&](const std::vector<Vector3>& skin, const char* command) {
                EXPECT_LT(Farthest(Skin(), skin), kMillimetre)
                    << "on a " << carrier.name << (isOn ? ", held, " : ", free, ") << command;
            };
            const auto expectSame = [&](const char* command) { expect(before, command); };
            hangOn(holder);
            expectSame("hung there");
            switchLimbs();
            expectSame("switched");
            switchLimbs();
            expectSame("switched back");
            Do(cmdRestoreFigure);
            expect(restored, "restored");
            Do(cmdUndo);
            ApplyLibraryEntry(*document, {LibraryKind::Pose, "Everyday", "Hands on Hips"});
            expect(posed, "posed");
            Do(cmdUndo);
            expectSame("both undone");
            hangOn(document->rootActor);
            expectSame("taken off");
            hangOn(holder);
            expectSame("hung there again");
            if (carrier.height) continue;
            document->SelectActor(holder);
            document->DeleteCurrentActor(false);
            expectSame("without it");
            switchLimbs();
            expectSame("switched without it");
        }
    }
}

// Poses tell them as they hang on their limb, whatever they hang on.
TEST_F(Carriers, HandsAndFeetOfFreeLimbsTakePosesWhereverTheyHang) {
    const auto keep = [&](int dot) { ASSERT_TRUE(document->SaveQuickSlot(dot)); };
    const auto bringBack = [&](int dot) { ASSERT_TRUE(document->LoadQuickSlot(dot)); };
    for (const Carrier& carrier : kCarriers) {
        TearDown();
        SetUp();
        std::filesystem::create_directories(programEnvironment->ownFolder.Host("QuickSave"));
        actor* const holder = Make(carrier);
        const char* const kEnds[] = {"lHand", "rFoot"};
        const auto hangOn = [&](actor* parent) {
            for (const char* end : kEnds) document->ChangeParent(*person->PartNamed(end), parent, false);
        };
        const auto expect = [&](const std::vector<Vector3>& skin, const char* step) {
            EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << "on a " << carrier.name << ", " << step;
            for (const char* end : kEnds) EXPECT_EQ(person->PartNamed(end)->parent, holder) << carrier.name << step;
        };
        for (const char* end : kEnds)
            if (inkyChain* const limb = person->PartNamed(end)->goalOfChain; limb->IsOn()) Switch(limb);
        SetValue("lForeArm", kRotateYId, -40);
        SetValue("lHand", kRotateZId, 20);
        const std::vector<Vector3> before = Skin(), posed = Posed();
        keep(1);
        hangOn(holder);
        const std::vector<Vector3> restored = Restored();
        bringBack(1);
        expect(before, "the same pose again");
        ApplyLibraryEntry(*document, {LibraryKind::Pose, "Everyday", "Hands on Hips"});
        expect(posed, "another pose");
        keep(2);
        bringBack(1);
        expect(before, "the first one");
        EXPECT_LT(Farthest(Restored(), restored), kMillimetre) << "on a " << carrier.name << ", restored";
        ChangeFigure();
        expect(before, "another figure");

        (carrier.height ? holder->figure->root.Get() : holder)->MoveInWorld({0.1f, 0, 0});
        const std::vector<Vector3> apart = Skin();
        EXPECT_GT(Farthest(apart, before), 0.05f) << "they still hang there";
        keep(3);
        bringBack(1);
        expect(before, "back from where the carrier took them");
        bringBack(3);
        expect(apart, "there again");
        ChangeFigure();
        expect(apart, "another figure there");

        for (const char* end : kEnds)
            document->ChangeParent(*person->PartNamed(end), person->PartNamed(end)->nonInkyParent, false);
        bringBack(2);
        EXPECT_LT(Farthest(Skin(), posed), kMillimetre) << "kept on a " << carrier.name << " for who hangs nowhere";
    }
}

TEST_F(Carriers, HandsOfFreeLimbsTakeMotionsWhereverTheyHang) {
    constexpr int kFrames = 21;
    document->animController->SetFrameCount(kFrames, false, false);
    actor *const holder = Make(kCarriers[2]), *const hand = person->PartNamed("lHand");
    const auto keyTurns = [&](const char* part, int channel, const std::vector<std::pair<int, float>>& keys) {
        for (const auto& [frame, angle] : keys)
            person->PartNamed(part)->FindChannelById(channel)->SetValueAtFrame(angle, frame);
    };
    const auto motion = [&] {
        std::vector<Vector3> all;
        for (int frame = kFrames; frame-- > 0;) {
            document->animController->GoToFrame(float(frame));
            std::ranges::copy(Skin(), std::back_inserter(all));
        }
        return all;
    };
    keyTurns("lForeArm", kRotateYId, {{0, -10}, {10, -60}, {20, -20}});
    keyTurns("lHand", kRotateZId, {{0, 10}, {7, 30}, {20, -20}});
    const std::vector<Vector3> before = motion();
    for (actor* const parent : {holder, hand->parent.Get()}) {
        ASSERT_TRUE(SavePose(*person, "Motion", "Everyday", {.allFrames = true}));
        ApplyLibraryEntry(*document, {LibraryKind::Pose, "Everyday", "Hands on Hips"});
        document->ChangeParent(*hand, parent, false);
        ApplyPose(*person, "Motion", "Everyday", {});
        EXPECT_EQ(hand->parent, parent);
        EXPECT_LT(Farthest(motion(), before), kMillimetre) << parent->internalName;
    }
}

// Inverse kinematics takes them over where they are, and gives them back there.
TEST_F(Carriers, HandsOfFreeLimbsStayWhereTheyHangAtEachKeyWhenTheirLimbIsSwitched) {
    constexpr int kKeys[] = {0, 4, 9};
    for (const Carrier& carrier : {kCarriers[3], kCarriers[5]}) {
        TearDown();
        SetUp();
        document->animController->SetFrameCount(10, false, false);
        actor *const holder = Make(carrier), *const hand = person->PartNamed("lHand");
        const auto motion = [&] {
            std::vector<Vector3> all;
            for (const int frame : kKeys) {
                document->animController->GoToFrame(float(frame));
                std::ranges::copy(Skin(), std::back_inserter(all));
            }
            return all;
        };
        for (const int frame : kKeys) {
            person->PartNamed("lForeArm")->FindChannelById(kRotateYId)->SetValueAtFrame(-10 * float(frame), frame);
            hand->FindChannelById(kRotateZId)->SetValueAtFrame(5 * float(frame), frame);
        }
        const std::vector<Vector3> before = motion();
        document->ChangeParent(*hand, holder, false);
        for (const char* state : {"hung there", "held", "free again"}) {
            EXPECT_LT(Farthest(motion(), before), kMillimetre) << "on a " << carrier.name << ", " << state;
            Switch(hand->goalOfChain);
        }
    }
}

// As those do that hang nowhere else.
TEST_F(Carriers, HandsAndFeetOfFreeLimbsGrowWithThemWhereverTheyHang) {
    for (const Carrier& carrier : kCarriers) {
        TearDown();
        SetUp();
        actor* const holder = Make(carrier);
        actor* const ends[] = {person->PartNamed("lHand"), person->PartNamed("rFoot")};
        if (ends[1]->goalOfChain->IsOn()) Switch(ends[1]->goalOfChain);
        SetValue("lForeArm", kRotateYId, -40);
        const auto grown = [&](int32_t height) { return After([&] { Do(height); }); };
        const std::vector<Vector3> child = grown(cmdHeight5), youth = grown(cmdHeight7);
        for (actor* end : ends) document->ChangeParent(*end, holder, false);
        EXPECT_LT(Farthest(grown(cmdHeight5), child), kMillimetre) << "on a " << carrier.name;
        EXPECT_LT(Farthest(grown(cmdHeight7), youth), kMillimetre) << "on a " << carrier.name;
        Do(cmdHeight5);
        for (const actor* end : ends) EXPECT_EQ(end->parent, holder);
    }
}

TEST_F(Carriers, HeldLimbsTakeOnlyTheKeysOfAMotion) {
    CAnimController& time = *document->animController;
    time.SetFrameCount(21, false, false);
    actor* const hand = person->PartNamed("rHand");
    CChannel* const bend = person->PartNamed("rForeArm")->FindChannelById(kRotateYId);
    const auto place = [&] {
        time.GoToFrame(10);
        document->UpdateAndSolve();
        return MatrixTransformPoint(hand->endPoint, hand->displayMatrix);
    };
    for (const int frame : {0, 20})
        person->PartNamed("chest")->FindChannelById(kRotateXId)->SetValueAtFrame(float(frame), frame);
    const Vector3 before = place();
    time.GoToFrame(0);
    ASSERT_TRUE(SavePose(*person, "Motion", "Everyday", {.allFrames = true}));
    bend->SetValueAtFrame(60, 10);
    Switch(hand->goalOfChain);
    document->ChangeParent(*person->PartNamed("lHand"), Make(kCarriers[0]), false);
    ApplyPose(*person, "Motion", "Everyday", {});
    EXPECT_LT(Length(place() - before), 0.01f) << "an old key is still there";
    EXPECT_LE(bend->track->KeyCount(), 3) << "as many as the hand has that hangs elsewhere";
}

TEST_F(Carriers, HandsOfTheLibraryComeBackAsTheyLookOnTheirForearm) {
    const struct Hold {
        const char* name;
        bool isOn;
        const Carrier* carrier = nullptr;
    } kFree = {"free", false}, kOthers[] = {{"held", true},
                                            {"free on a board", false, &kCarriers[3]},
                                            {"held on a board", true, &kCarriers[3]},
                                            {"free on a child", false, &kCarriers[5]}};
    const auto hold = [&](actor& hand, const Hold& how) {
        if (how.isOn) Switch(hand.goalOfChain);
        if (how.carrier) document->ChangeParent(hand, Make(*how.carrier), false);
    };
    const auto standAnew = [&] {
        TearDown();
        SetUp();
        ApplyLibraryEntry(*document, {LibraryKind::Pose, "Everyday", "Hands on Hips"});
    };
    const auto expectSame = [&](const Hold& kept, const Hold& now, const char* name, HandSide side) {
        standAnew();
        hold(*person->PartNamed("lHand"), kept);
        ASSERT_TRUE(person->WriteHandFile("Kept", "Basic Hands", true));
        standAnew();
        const std::vector<Vector3> wanted = Skin();
        actor& hand = *person->PartNamed(name);
        for (const int channel : {kRotateXId, kRotateYId, kRotateZId}) SetValue(name, channel, 30);
        hold(hand, now);
        const actor* const holder = hand.parent;
        ApplyLibraryEntry(*document, {LibraryKind::Hand, "Basic Hands", "Kept"}, side);
        EXPECT_LT(Farthest(Skin(), wanted), kMillimetre) << "kept " << kept.name << ", now " << now.name;
        EXPECT_TRUE(hand.parent == holder && hand.goalOfChain->IsOn() == now.isOn) << now.name;
    };
    for (const Hold& other : kOthers) {
        expectSame(kFree, other, "lHand", HandSide::Left);
        expectSame(other, kFree, "rHand", HandSide::Right);
    }
}

TEST_F(Carriers, SidesChangeInTheSameWayWhereverAHandHangs) {
    for (const bool isOn : {false, true}) {
        TearDown();
        SetUp();
        SetValue("chest", kRotateXId, 20);
        SetValue("lForeArm", kRotateYId, -40);
        SetValue("lHand", kRotateZId, 25);
        actor* const hand = person->PartNamed("lHand");
        document->animController->SetFrameCount(6, false, false);
        hand->FindChannelById(kRotateZId)->SetValueAtFrame(-20, 5);
        if (isOn)
            for (const char* side : {"lHand", "rHand"}) Switch(person->PartNamed(side)->goalOfChain);
        const auto changed = [&] {
            std::vector<std::vector<Vector3>> all;
            for (const int32_t command : {cmdLeftToRight, cmdRightArmToLeft, cmdSwapArms, cmdStraightenTorso})
                for (const float frame : {5.0f, 0.0f})  // at which only the hand has a key, and where it is changed
                    all.push_back(After([&] {
                        document->animController->GoToFrame(0);
                        Do(command);
                        document->animController->GoToFrame(frame);
                    }));
            return all;
        };
        const auto wanted = changed();
        for (actor* const holder : {Make(kCarriers[3]), person->root.Get()}) {
            document->ChangeParent(*hand, holder, false);
            const auto hung = changed();
            for (size_t i = 0; i < wanted.size(); ++i)
                EXPECT_LT(Farthest(hung[i], wanted[i]), kMillimetre) << holder->internalName << isOn << i;
        }
    }
}

// Whatever held the one that was copied, and holds the one that takes its dials now.
TEST_F(Carriers, HandsAndFeetTakeTheDialsThatWereCopiedAsTheyLookOnTheirLimb) {
    const struct Hold {
        const char* name;
        bool isOn, isOnBoard;
    } kHolds[] = {
        {"free", false, false}, {"held", true, false}, {"free on a board", false, true}, {"held there", true, true}};
    for (const char* const name : {"lHand", "lFoot"}) {
        for (const Hold& copied : {kHolds[0], kHolds[1]}) {
            for (const Hold& now : kHolds) {
                TearDown();
                SetUp();
                actor& end = *person->PartNamed(name);
                const auto hold = [&](const Hold& how) {
                    if (end.goalOfChain->IsOn() != how.isOn) Switch(end.goalOfChain);
                    if (how.isOnBoard) document->ChangeParent(end, Make(kCarriers[3]), false);
                };
                hold(copied);
                SetValue(name, kRotateXId, 25);
                const std::vector<Vector3> wanted = Skin();
                document->SelectActor(&end);
                Do(cmdCopy);
                SetValue(name, kRotateXId, 0);
                hold(now);
                document->SelectActor(&end);
                Do(cmdPaste);
                EXPECT_LT(Farthest(Skin(), wanted), kMillimetre)
                    << name << " copied " << copied.name << ", now " << now.name;
                EXPECT_EQ(end.goalOfChain->IsOn(), now.isOn);

                SetValue(name, kRotateXId, 40);
                const std::vector<Vector3> turned = Skin();
                Do(cmdCopy);
                SetValue(name, kRotateXId, 10);
                Do(cmdPaste);
                EXPECT_LT(Farthest(Skin(), turned), kMillimetre) << name << " again, " << now.name;
            }
        }
    }
}

TEST_F(Carriers, HandsTakeDialsThatCountFromTheSamePartOfAnother) {
    for (const bool isOn : {false, true}) {
        TearDown();
        SetUp();
        AddFigureFile(*document, ":Runtime:libraries:figure:People:Standard Figure.cr2");
        figure* const people[] = {person, document->currentFigure};
        for (figure* who : people) {
            person = who;
            actor *const hand = who->PartNamed("lHand"), *const head = who->PartNamed("head");
            head->SetForGood(kRotateXId, who == people[0] ? -30.f : -60.f);
            if (hand->goalOfChain->IsOn() != isOn) Switch(hand->goalOfChain);
            document->ChangeParent(*hand, head, false);
        }
        const auto turn = [&](const figure* who, int id) { return who->PartNamed("lHand")->FindChannelById(id); };
        turn(people[0], kRotateZId)->SetValue(30);
        for (const auto& [who, command] : {std::pair(people[0], cmdCopy), std::pair(people[1], cmdPaste)}) {
            document->SetCurrentFigure(who);
            document->SelectActor(who->PartNamed("lHand"));
            Do(command);
        }
        for (const int id : {kRotateXId, kRotateYId, kRotateZId})
            EXPECT_NEAR(turn(people[1], id)->GetValue(), turn(people[0], id)->GetValue(), 0.01f) << isOn;
    }
}

TEST_F(Carriers, HandsOfAnotherFigureHangOnTheSamePartOrProp) {
    for (const bool isOn : {false, true}) {
        for (const char* const name : {"rThigh", "BODY", "Box_1"}) {
            TearDown();
            SetUp();
            SetValue("lForeArm", kRotateYId, -40);
            SetValue("rThigh", kRotateXId, -50);
            document->ChangeParent(*Make(kCarriers[2]), person->PartNamed("rHand"), false);
            const auto hand = [&] { return person->PartNamed("lHand"); };
            if (isOn) Switch(hand()->goalOfChain);
            document->ChangeParent(*hand(), person->PartNamed(name), false);
            const std::vector<Vector3> before = Skin();
            const auto expectHung = [&] {
                EXPECT_EQ(hand()->parent, person->PartNamed(name)) << name << isOn;
                EXPECT_TRUE(StaysAtLimb(*hand(), 0, 0)) << name << isOn;
            };
            ChangeFigure();
            EXPECT_LT(Farthest(Skin(), before), kMillimetre) << name << isOn;
            expectHung();
            SetValue("chest", kRotateXId, 30);
            const std::vector<Vector3> apart = Skin();
            ChangeFigure();
            EXPECT_LT(Farthest(Skin(), apart), kMillimetre) << "away from its limb, " << name << isOn;
            EXPECT_EQ(hand()->parent, person->PartNamed(name)) << name << isOn;
            SetValue("chest", kRotateXId, 0);
            ChangeFigure("Woman", false);
            expectHung();
        }
    }
}

// Their dials made up for a flat pedal or board.
TEST_F(Carriers, FeetAndPeopleStayAsTheyAreInScenesOfOlderVersions) {
    for (const char* name : {"lFoot", "BODY"}) {
        TearDown();
        SetUp();
        person->root->SetForGood(kRotateYId, 0);
        actor *const board = Make({}), *const held = person->PartNamed(name);
        const bool isPerson = held == person->root;
        if (isPerson) board->SetForGood(kRotateYId, 40);
        document->ChangeParent(*held, board, false);
        held->isRigid = false;
        const auto joint = [&] {
            board->UpdateTransforms();
            return MatrixTransformPoint(held->origin, held->displayMatrix);
        };
        const Vector3 place = joint();
        const Matrix4 before = held->displayMatrix;
        const int side = isPerson ? kScaleXId : kScaleYId;
        board->SetForGood(side, 0.1f);
        board->UpdateTransforms();
        const Vector3 axes = isPerson ? AxesThatHold(board->worldMatrix, before) : Vector3{};
        held->SetOrientation(axes.x, axes.y, axes.z, true);
        held->SetForGood(side, 10);
        held->MoveInWorld(place - joint());
        ASSERT_FALSE(held->isRigid || IsStretched(held->displayMatrix));
        actor* box = document->AddBuiltinProp(cmdCreateBox);
        actor* const views[] = {document->lights.GetFirst(), document->mainCamera.Get()};
        box->SetForGood(kRotateYId, 25);
        for (actor* object : {box, views[0], views[1]}) document->ChangeParent(*object, held, false);
        const auto carried = [&] {
            std::vector<Vector3> places;
            for (const Vector3& corner : {Vector3{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}})
                places.push_back(MatrixTransformPoint(corner, box->displayMatrix));
            for (const actor* view : views) {
                const Matrix4& place = view->displayMatrix;
                places.push_back(place.Translation() + Normalized(MatrixTransformDirection({0, 0, 1}, place)));
            }
            places.push_back(document->mainCamera->EyePoint());
            return places;
        };
        const std::vector<Vector3> skin = Skin(), others = carried();
        const auto expectSame = [&](const char* step) {
            EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << name << ", " << step;
            EXPECT_LT(Farthest(carried(), others), kMillimetre) << "carried by " << name << ", " << step;
        };
        if (inkyChain* const leg = held->goalOfChain) {
            Switch(leg);
            expectSame("off");
            Switch(leg);
            expectSame("on again");
            Do(cmdRestoreFigure);
            document->UpdateAndSolve();
            const std::vector<Vector3> now = carried();
            EXPECT_NEAR(Length(now[2] - now[0]), Length(others[2] - others[0]), kMillimetre) << "restored";
        } else {
            held->FindChannelById(kRotateYId)->SetStoredValue(0);  // which counted from the board
            Do(cmdRestoreFigure);
            document->UpdateAndSolve();
            EXPECT_FALSE(IsStretched(held->displayMatrix)) << "restored";
            EXPECT_NEAR(MatrixGetScale(held->displayMatrix).x, 1, 1e-3f) << "restored";
            Do(cmdUndo);
            expectSame("restored and undone");
            ChangeFigure();
            box = person->root->children.Find([](const actor* child) { return child->IsKindOf(kAnyProp); });
            ASSERT_TRUE(box);
            expectSame("another one");
        }
    }
}

TEST_F(Carriers, PeopleStayAsTheyAre) {
    for (const Carrier& carrier : kCarriers) {
        TearDown();
        SetUp();
        const bool isChild = &carrier - kCarriers >= 3;
        const int32_t height = isChild ? cmdHeight5 : cmdHeight8;
        if (isChild) person->root->SetForGood(kRotateYId, 0);  // so that it grows about another centre
        AddFigureFile(*document, ":Runtime:libraries:figure:Clothes:Man's Shirt.cr2");
        document->currentFigure->ConformTo(person);
        document->SetCurrentFigure(person);
        Do(height);
        actor* const holder = Make(carrier);
        const auto sizeWhenRestored = [&] {
            Do(cmdRestoreFigure);
            document->UpdateAndSolve();
            const Matrix4 body = person->root->GetWorldMatrix();
            Do(cmdUndo);
            EXPECT_FALSE(IsStretched(body)) << carrier.name;
            return MatrixGetScale(body).x;
        };
        const std::vector<Vector3> before = Skin();
        const float size = sizeWhenRestored();
        const auto expectSame = [&](const char* command) {
            EXPECT_LT(Farthest(Skin(), before), kMillimetre) << "on a " << carrier.name << ", " << command;
        };
        document->ChangeParent(*person->root, holder, false);
        expectSame("hung there");
        ChangeFigure();
        expectSame("another one");
        Do(height);
        expectSame("as tall as before");
        document->ChangeParent(*person->root, document->rootActor, false);
        expectSame("taken off");
        document->ChangeParent(*person->root, holder, false);

        EXPECT_NEAR(sizeWhenRestored(), size, 1e-3f) << "on a " << carrier.name;
        expectSame("restored and undone");
        const std::string carrierName = holder->internalName;
        SaveAndOpen();
        expectSame("opened");
        if (carrier.height) continue;
        document->SelectActor(document->FindActor(carrierName));
        document->DeleteCurrentActor(false);
        expectSame("without it");
    }
}

// These have no sizes that could make up for those of a carrier.
TEST_F(Carriers, WhatHangsOnALightOrCameraStaysAsItIs) {
    for (const Carrier& carrier : kCarriers) {
        for (const bool isLight : {true, false}) {
            TearDown();
            SetUp();
            actor* const holder = Make(carrier);
            actor* const lamp = isLight ? static_cast<actor*>(document->lights.GetFirst()) : document->mainCamera.Get();
            actor* const shade = document->AddBuiltinProp(cmdCreateBox);
            shade->SetForGood(kRotateYId, 25);
            shade->SetForGood(kTranslateXId, -0.2f);
            for (actor* object : {shade, person->root.Get()}) document->ChangeParent(*object, lamp, false);
            const auto corners = [&] {
                std::vector<Vector3> places = Skin();
                for (const Vector3& corner : {Vector3{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}})
                    places.push_back(MatrixTransformPoint(corner, shade->displayMatrix));
                return places;
            };
            const std::vector<Vector3> before = corners();
            const auto expectSame = [&](const char* step) {
                EXPECT_LT(Farthest(corners(), before), kMillimetre)
                    << (isLight ? "light on a " : "camera on a ") << carrier.name << ", " << step;
            };
            document->ChangeParent(*lamp, holder, false);
            expectSame("hung there");
            Do(cmdUndo);
            expectSame("undone");
            Do(cmdUndo);
            expectSame("done again");
            document->ChangeParent(*lamp, document->rootActor, false);
            expectSame("taken off");
            document->ChangeParent(*lamp, holder, false);
            const std::vector<Vector3> skin = Skin();
            SaveAndOpen();
            EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << "opened on a " << carrier.name;
        }
    }
}

TEST_F(Carriers, LimitsOfWristsAndAnklesCountFromTheirLimb) {
    for (const bool isLimitedFirst : {true, false}) {
        TearDown();
        SetUp();
        const Restoring limits(gUseLimits, false);
        actor* const holder = Make(kCarriers[3]);
        actor* const ends[] = {person->PartNamed("lHand"), person->PartNamed("rFoot")};
        for (const actor* end : ends)
            if (end->goalOfChain->IsOn()) Switch(end->goalOfChain);
        if (isLimitedFirst) Do(cmdUseLimits);
        const std::vector<Vector3> before = Skin();
        for (actor* end : ends) document->ChangeParent(*end, holder, false);
        if (!isLimitedFirst) Do(cmdUseLimits);
        EXPECT_LT(Farthest(Skin(), before), kMillimetre) << "limited " << (isLimitedFirst ? "before" : "after");
        for (actor* end : ends) document->ChangeParent(*end, end->nonInkyParent, false);
        EXPECT_LT(Farthest(Skin(), before), kMillimetre) << "taken off";
        ends[0]->FindChannelById(kRotateZId)->SetValue(170);
        EXPECT_LT(ends[0]->FindChannelById(kRotateZId)->GetValue(), 170);
    }
}

// The knees bend without a dial of the legs being turned.
TEST_F(Carriers, AHandOnAHeldLegStaysWhenItsArmIsSwitched) {
    SetValue("hip", kTranslateYId, -0.08f);
    actor& hand = *person->PartNamed("lHand");
    if (!hand.goalOfChain->IsOn()) Switch(hand.goalOfChain);
    document->ChangeParent(hand, person->PartNamed("lThigh"), false);
    const std::vector<Vector3> before = Skin();
    for (const char* step : {"off", "on"}) {
        Switch(hand.goalOfChain);
        EXPECT_LT(Farthest(Skin(), before), kMillimetre) << step;
    }
}

TEST_F(Carriers, AHandThatItsArmDoesNotReachStaysAsItIs) {
    actor& hand = *person->PartNamed("lHand");
    if (!hand.goalOfChain->IsOn()) Switch(hand.goalOfChain);
    hand.MoveInWorld({0.3f, -0.3f, 0.2f});
    const std::vector<Vector3> before = Skin();
    for (actor* parent : {Make(kCarriers[3]), person->root.Get(), person->PartNamed("head")}) {
        document->ChangeParent(hand, parent, false);
        EXPECT_LT(Farthest(Skin(), before), kMillimetre) << parent->displayName;
    }
}

TEST_F(Carriers, WhatHoldsAForearmStaysWhenTheArmIsSwitched) {
    for (const Carrier& carrier : {kCarriers[0], kCarriers[4]}) {
        actor* const holder = Make(carrier);
        const Matrix4 before = holder->displayMatrix;
        document->ChangeParent(*person->PartNamed("lForeArm"), holder, false);
        Switch(person->PartNamed("lHand")->goalOfChain);
        document->UpdateAndSolve();
        EXPECT_EQ(holder->displayMatrix, before) << carrier.name;
    }
}

// Whether they are dressed before or after.
TEST_F(Carriers, ClothesFitWhoHangsThere) {
    for (const Carrier& carrier : kCarriers) {
        const auto dressed = [&](bool first) {
            TearDown();
            SetUp();
            actor* const holder = Make(carrier);
            const auto hang = [&] { document->ChangeParent(*person->root, holder, false); };
            if (!first) hang();
            figure* wearer = person;
            for (const char* garment : {"Man's Shirt", "Man's Jacket"}) {
                AddFigureFile(*document, ":Runtime:libraries:figure:Clothes:" + std::string(garment) + ".cr2");
                document->currentFigure->ConformTo(wearer);
                wearer = document->currentFigure;
            }
            if (first) hang();
            return Skin();
        };
        EXPECT_LT(Farthest(dressed(true), dressed(false)), kMillimetre) << "on a " << carrier.name;
    }
}

TEST_F(Carriers, WhoStandsOnAPropIsEnlargedByItsScaleAlone) {
    const struct {
        const char* name;
        Vector3 before, after;
    } kProps[] = {
        {"plank that gets wider", {1, 0.1f, 0.2f}, {1, 0.1f, 0.6f}},
        {"cube that gets flat", {1, 1, 1}, {1, 0.1f, 1}},
        {"floor that grows", {1, 0.1f, 1}, {3, 0.1f, 2}},
    };
    for (const auto& [name, before, after] : kProps) {
        for (const char* part : {"BODY", "lFoot"}) {
            TearDown();
            SetUp();
            actor *const raft = document->AddBuiltinProp(cmdCreateBox), *const held = person->PartNamed(part);
            raft->SetForGood(kScaleId, 0.5f);
            actor* const carrier = document->AddBuiltinProp(cmdCreateBox);
            const auto stretch = [&](const Vector3& size) {
                for (int axis = 0; axis < 3; ++axis) carrier->SetForGood(kScaleXId + axis, size[axis]);
            };
            stretch(before);
            const std::vector<Vector3> skin = Skin();
            const auto expectSame = [&](const char* step) {
                EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << part << " on a " << name << ", " << step;
            };
            document->ChangeParent(*held, carrier, false);
            stretch(after);
            expectSame("stretched");
            document->ChangeParent(*carrier, raft, false);
            expectSame("on a raft");
            const float size = MatrixGetScale(held->GetWorldMatrix()).x;
            carrier->SetForGood(kScaleId, 2 * carrier->FindChannelById(kScaleId)->GetValue());
            document->UpdateAndSolve();
            EXPECT_NEAR(MatrixGetScale(held->GetWorldMatrix()).x, 2 * size, 1e-3f);
        }
    }
}

// He was as large as its middle axis.
TEST_F(Carriers, WhoStandsOnABoardIsAsLargeAsInFilesOfOlderVersions) {
    actor* board = document->AddBuiltinProp(cmdCreateBox);
    board->SetForGood(kScaleYId, 0.1f);
    board->SetForGood(kScaleZId, 0.5f);
    document->ChangeParent(*person->root, board, false);
    const host::TemporaryFolder folder;
    const std::string path = folder.Windows("scene.tv3"), name = board->internalName;
    ASSERT_TRUE(document->WriteFile(path.c_str()));
    std::string text = *host::ReadWholeFile(path);
    const size_t place = text.find("upright 1");
    ASSERT_NE(place, std::string::npos);
    ASSERT_TRUE(host::ReplaceWholeFile(path, text.replace(place, 9, "rigid 1")));
    OpenScene(path);
    document->UpdateAndSolve();
    EXPECT_NEAR(MatrixGetScale(document->currentFigure->root->GetWorldMatrix()).x, 0.5f, 1e-3f);
    const Vector3 size = MatrixGetScale(document->FindActor(name)->GetWorldMatrix());
    EXPECT_LT(Length(size - Vector3{1, 0.1f, 0.5f}), 1e-3f);
}

// As on a raft that turns: both have keys.
TEST_F(Carriers, WhoRidesOnATurningBoardKeepsHisShapeAtEachFrame) {
    constexpr int kLast = 30;
    document->animController->SetFrameCount(kLast + 1, false, false);
    actor* const board = Make(kCarriers[3]);
    board->FindChannelById(kRotateYId)->SetValueAtFrame(85, kLast);
    person->root->FindChannelById(kTranslateXId)->SetValueAtFrame(0.2f, kLast);
    const auto skinAt = [&](int frame) {
        document->animController->SetCurrentFrame(float(frame), false, false);
        return Skin();
    };
    const std::vector<Vector3> first = skinAt(0), last = skinAt(kLast);
    skinAt(0);
    document->ChangeParent(*person->root, board, false);
    EXPECT_LT(Farthest(skinAt(0), first), kMillimetre);
    EXPECT_LT(Farthest(skinAt(kLast), last), kMillimetre);
    skinAt(kLast / 2);
    EXPECT_LT(Length(MatrixGetScale(person->root->GetWorldMatrix()) - Vector3{1, 1, 1}), 1e-3f);
}

TEST_F(Carriers, WhoSitsInABasketIsAsLargeWhereverItIsCarried) {
    actor* const basket = document->AddBuiltinProp(cmdCreateBox);
    document->ChangeParent(*basket, person->PartNamed("lHand"), false);
    AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
    const actor& rider = *document->currentFigure->root;
    document->ChangeParent(*document->currentFigure->root, basket, false);
    document->SetCurrentFigure(person);
    document->SelectActor(person->PartNamed("chest"));
    const auto expectSame = [&](const char* command) {
        document->UpdateAndSolve();
        EXPECT_LT(Length(MatrixGetScale(rider.GetWorldMatrix()) - Vector3{1, 1, 1}), 1e-3f) << command;
    };
    expectSame("hung there");
    document->ChangeParent(*person->root, Make(kCarriers[0]), false);
    expectSame("on a prop");
    Do(cmdRestoreFigure);
    expectSame("restored");
    ChangeFigure();
    expectSame("on another one");
    Do(cmdHeight8);
    expectSame("as tall as before");
}

// As in a cartoon: the hand keeps its shape, also when its arm takes it over and gives it back.
TEST_F(Carriers, AHandOnWhoGetsFlatStaysAsItIsAtEachFrame) {
    constexpr int kLast = 20;
    document->animController->SetFrameCount(kLast + 1, false, false);
    for (const bool isProp : {true, false}) {
        actor* const holder = Make(isProp ? Carrier{} : kCarriers[4]);
        actor* const resized = isProp ? holder : holder->figure->root.Get();
        actor* const hand = person->PartNamed("lHand");
        if (!hand->goalOfChain->IsOn()) Switch(hand->goalOfChain);
        resized->FindChannelById(kScaleYId)->SetValueAtFrame(0.3f, kLast);
        document->ChangeParent(*hand, holder, false);
        const auto skinAt = [&](int frame) {
            document->animController->SetCurrentFrame(float(frame), false, false);
            return Skin();
        };
        const std::vector<Vector3> first = skinAt(0), last = skinAt(kLast);
        for (const int frame : {0, kLast}) {
            for (const char* state : {"off", "on"}) {
                skinAt(frame);
                Switch(hand->goalOfChain);
                EXPECT_LT(Farthest(skinAt(0), first), kMillimetre) << isProp << state << frame;
                EXPECT_LT(Farthest(skinAt(kLast), last), kMillimetre) << isProp << state << frame;
            }
        }
        document->ChangeParent(*hand, person->root, false);
    }
}

// Whatever gave the values to restore to, and whatever other dials add to them.
TEST_F(Carriers, WhoIsRestoredStandsAsHeWasKept) {
    const std::pair<const char*, std::function<void()>> kFigures[] = {
        {"grown man", [] {}},
        {"child", [&] { Do(cmdHeight5); }},
        {"man who lies",
         [&] {
             SetValue("BODY", kRotateXId, 90);
             SetValue("BODY", kTranslateYId, 0.05f);
         }},
        {"small man on the floor",
         [&] {
             SetValue("BODY", kScaleId, 0.6f);
             Do(cmdDropToFloor);
         }},
        {"man with a longer leg", [&] { SetValue("rThigh", kScaleId, 1.15f); }},
        {"man on a board", [&] { document->ChangeParent(*person->root, Make(kCarriers[2]), false); }},
        {"man who smiles by a dial of the body",
         [&] {
             actor* const head = person->PartNamed("head");
             CChannel* const smile = head->FindChannelOfKind(kTargetGeomChannel);
             smile->SetValue(0.6f);
             document->CreateMorphDial("Whole");
             smile->SetValue(0);
             person->root->FindChannelByName("Whole")->SetValue(1);
         }},
    };
    for (const auto& [name, make] : kFigures) {
        TearDown();
        SetUp();
        person->root->SetForGood(kRotateYId, 0);
        make();
        std::vector<Vector3> skin = Skin();
        const auto expectSame = [&](const char* what) {
            EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << name << ", " << what;
        };
        document->SelectActor(person->root);
        Do(cmdFigureFromKeys);
        Do(cmdRestoreFigure);
        expectSame("restored at once");
        SetValue("BODY", kRotateYId, 70);
        SetValue("BODY", kTranslateYId, 0.1f);
        Do(cmdRestoreActor);
        expectSame("whose body was posed");
        SetValue("BODY", kRotateYId, 70);
        SetValue("chest", kRotateXId, 20);
        SetValue("hip", kTranslateYId, -0.05f);
        Do(cmdRestoreFigure);
        expectSame("who was posed");

        ASSERT_TRUE(person->WriteFigureFile("Kept.cr2", "People"));
        AddLibraryFigure(*document, {LibraryKind::Figure, "People", "Kept"});
        person = document->currentFigure;
        skin = Skin();
        Do(cmdRestoreFigure);
        expectSame("from the library");
    }
}

// His place counts from the centre about which he was turned.
TEST_F(Carriers, WhoWasKeptTurnedIsRestoredOnHisFeetAlsoOnASmallProp) {
    for (const bool isKept : {true, false}) {
        const std::vector<Vector3> skin = Skin();
        actor* const prop = document->AddBuiltinProp(cmdCreateBox);
        isKept ? prop->SetForGood(kScaleId, 0.5f) : prop->FindChannelById(kScaleId)->SetValue(0.5f);
        document->ChangeParent(*person->root, prop, false);
        document->SelectActor(person->root);
        Do(cmdRestoreFigure);
        EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << isKept;
    }
}

TEST_F(Carriers, WhoWasKeptKneelingIsRestoredSoInAnotherHeight) {
    constexpr float kByInverseKinematics = 10 * kMillimetre;
    ApplyLibraryEntry(*document, {LibraryKind::Pose, "Seated and Kneeling", "Kneeling"});
    Do(cmdFigureFromKeys);
    for (const int32_t height : {cmdHeight5, cmdHeight7}) {
        Do(height);
        EXPECT_LT(Farthest(Restored(), Skin()), kByInverseKinematics) << height;
    }
}

TEST_F(Carriers, WhoIsRestoredStandsAsHeWasKeptWhateverHoldsHisLimbsByNow) {
    constexpr float kByInverseKinematics = 10 * kMillimetre;
    const std::pair<const char*, std::function<void()>> kPoses[] = {
        {"bent knees", [&] { SetValue("hip", kTranslateYId, -0.08f); }},
        {"hands on hips",
         [&] {
             ApplyLibraryEntry(*document, {LibraryKind::Pose, "Everyday", "Hands on Hips"});
         }},
        {"longer leg", [&] { SetValue("rThigh", kScaleId, 1.15f); }},
    };
    for (const auto& [name, pose] : kPoses) {
        TearDown();
        SetUp();
        pose();
        Do(cmdFigureFromKeys);
        const std::vector<Vector3> skin = Skin();
        for (const char* const times : {"once", "twice"}) {
            for (const char* end : {"lFoot", "rFoot", "lHand", "rHand"}) Switch(person->PartNamed(end)->goalOfChain);
            SetValue("hip", kTranslateYId, 0.02f);
            Do(cmdRestoreFigure);
            EXPECT_LT(Farthest(Skin(), skin), kByInverseKinematics) << name << ", switched " << times;
        }
    }
}

TEST_F(Carriers, WhoIsRestoredStandsAsHeWasKeptWhateverCarriesHimByNow) {
    const struct {
        const char* name;
        std::vector<const char*> hung;
        std::function<void()> pose;
    } kKept[] = {
        {"man", {"BODY"}, [] {}},
        {"leaning man",
         {"BODY"},
         [&] {
             SetValue("BODY", kTranslateZId, 0.2f);
             SetValue("BODY", kRotateXId, 20);
         }},
        {"man with a lifted foot and hand",
         {"lFoot", "lHand"},
         [&] {
             Switch(person->PartNamed("lHand")->goalOfChain);
             SetValue("lFoot", kTranslateYId, 0.1f);
             SetValue("lFoot", kTranslateZId, 0.1f);
             SetValue("lHand", kTranslateXId, -0.1f);
             SetValue("lHand", kTranslateYId, -0.1f);
             SetValue("lHand", kRotateZId, 20);
         }},
        {"man with a bent arm", {"lHand"}, [&] { SetValue("lForeArm", kRotateYId, -40); }},
    };
    for (const auto& [name, hung, pose] : kKept) {
        for (const Carrier& carrier : kCarriers) {
            TearDown();
            SetUp();
            person->root->SetForGood(kRotateYId, 0);
            pose();
            actor* const holder = Make(carrier);
            const std::vector<Vector3> kept = Skin();
            const std::pair<actor*, const char*> kWays[] = {
                {holder, "hung there"}, {document->rootActor, "taken off"}, {person->root, "given back"}};
            for (const auto& [there, step] : kWays) {
                const auto expect = [&](const std::vector<Vector3>& skin, const char* command) {
                    EXPECT_LT(Farthest(Skin(), skin), kMillimetre)
                        << name << " on a " << carrier.name << ", " << step << command;
                };
                document->SelectActor(person->root);
                Do(cmdFigureFromKeys);
                SetValue("BODY", kScaleId, 1.1f);
                SetValue("BODY", kTranslateXId, 0.3f);
                SetValue("BODY", kRotateYId, 30);
                const std::vector<Vector3> before = Skin();
                for (const char* part : hung) document->ChangeParent(*person->PartNamed(part), there, false);
                expect(before, "");
                Do(cmdRestoreFigure);
                expect(kept, ", restored");
            }
        }
    }
}

TEST_F(Carriers, WhatIsRestoredStandsAsItWasKeptWhateverCarriesItByNow) {
    for (const char* const name : {"Box_1", "MAIN_CAMERA", "LIGHT1"}) {
        for (const Carrier& carrier : kCarriers) {
            TearDown();
            SetUp();
            document->AddBuiltinProp(cmdCreateBox)->SetForGood(kScaleYId, 0.5f);
            actor* const object = document->FindActor(name);
            object->SetForGood(kTranslateZId, 0.2f);
            object->SetForGood(kRotateXId, 25);
            actor* const holder = Make(carrier);
            const auto place = [&] {
                document->UpdateAndSolve();
                const Matrix4& world = object->displayMatrix;
                const auto along = [&](const Vector3& axis) { return MatrixTransformDirection(axis, world); };
                std::vector<Vector3> marks = {MatrixTransformPoint(object->origin, world),
                                              Normalized(along({0, 0, 1}))};
                if (object->IsKindOf(kAnyProp)) marks.insert(marks.end(), {along({1, 0, 0}), along({0, 1, 0})});
                return marks;
            };
            const std::vector<Vector3> kept = place();
            for (actor* const there : {holder, document->rootActor.Get()}) {
                object->FindChannelById(kTranslateXId)->SetValue(0.3f);
                const std::vector<Vector3> before = place();
                document->ChangeParent(*object, there, false);
                EXPECT_LT(Farthest(place(), before), kMillimetre) << name << " on a " << carrier.name;
                document->SelectActor(object);
                Do(cmdRestoreActor);
                EXPECT_LT(Farthest(place(), kept), kMillimetre) << name << " on a " << carrier.name << ", restored";
            }
        }
    }
}

// What is stored is one pose of the whole scene, whatever has hung on what since then.
TEST_F(Carriers, WhatWasCarriedIsRestoredTogetherWithItsCarriers) {
    actor *cup = nullptr, *tray = nullptr;
    const auto move = [&](actor* object, const Vector3& place) {
        for (int axis = 0; axis < 3; ++axis) object->FindChannelById(kTranslateXId + axis)->SetValue(place[axis]);
        document->UpdateAndSolve();
    };
    const auto hang = [&](actor* object, actor* parent) { document->ChangeParent(*object, parent, false); };
    const auto take = [&](actor* object) {
        SetValue("lForeArm", kRotateYId, -50);
        move(object, {0.2f, 0.65f, 0.1f});
        hang(object, person->PartNamed("lHand"));
        SetValue("lShldr", kRotateZId, -30);
    };
    const auto serve = [&] {
        tray->FindChannelById(kScaleYId)->SetValue(0.05f);
        move(tray, {0.2f, 0.65f, 0.1f});
        move(cup, {0.2f, 0.66f, 0.1f});
        hang(cup, tray);
    };
    const struct {
        const char* name;
        std::vector<int32_t> commands;
        std::function<void()> change;
    } kCases[] = {
        {"in a hand", {cmdRestoreFigure, cmdRestoreAll}, [&] { take(cup); }},
        {"put down again",
         {cmdRestoreActor, cmdRestoreAll},
         [&] {
             take(cup);
             hang(cup, nullptr);
         }},
        {"on a tray in a hand",
         {cmdRestoreFigure, cmdRestoreAll},
         [&] {
             serve();
             take(tray);
         }},
        {"taken off a tray",
         {cmdRestoreActor, cmdRestoreAll},
         [&] {
             serve();
             move(tray, {0.4f, 0.2f, 0});
             hang(cup, nullptr);
         }},
        {"who was on a chair",
         {cmdRestoreFigure, cmdRestoreAll},
         [&] {
             hang(person->root, tray);
             move(tray, {0.4f, 0, 0.2f});
             hang(person->root, nullptr);
         }},
        {"with a hand on a table",
         {cmdRestoreAll},
         [&] {
             move(tray, {0.3f, 0.4f, 0.1f});
             Switch(person->PartNamed("lHand")->goalOfChain);
             hang(person->PartNamed("lHand"), tray);
         }},
        {"with a hand on somebody's shirt",
         {cmdRestoreAll},
         [&] {
             AddFigureFile(*document, ":Runtime:libraries:figure:People:Woman.cr2");
             figure* const wearer = document->currentFigure;
             wearer->root->SetForGood(kTranslateXId, 0.35f);
             AddFigureFile(*document, ":Runtime:libraries:figure:Clothes:Woman's Shirt.cr2");
             document->currentFigure->ConformTo(wearer);
             hang(person->PartNamed("lHand"), document->currentFigure->PartNamed("rShldr"));
         }},
    };
    for (const auto& [name, commands, change] : kCases) {
        TearDown();
        SetUp();
        tray = document->AddBuiltinProp(cmdCreateBox);
        cup = document->AddBuiltinProp(cmdCreateBox);
        cup->SetForGood(kScaleId, 0.2f);
        cup->SetForGood(kRotateYId, 30);
        cup->SetForGood(kTranslateXId, 0.3f);
        const auto places = [&](int32_t command) {
            std::vector<Vector3> all = Skin();
            if (command == cmdRestoreActor) all.clear();
            for (const Vector3& corner : cup->geometry->Vertices())
                all.push_back(MatrixTransformPoint(corner, cup->displayMatrix));
            return all;
        };
        std::vector<std::vector<Vector3>> before;
        for (const int32_t command : commands) before.push_back(places(command));
        change();
        document->SelectActor(cup);
        for (size_t i = 0; i < commands.size(); ++i) {
            Do(commands[i]);
            EXPECT_LT(Farthest(places(commands[i]), before[i]), kMillimetre) << name << ", " << commands[i];
            Do(cmdUndo);
        }
    }
}

// As dice do on a tray. The dials of what is stretched by its carrier hold its shape at one frame only.
TEST_F(Carriers, APropThatTurnsAcrossAFlatOneKeepsItsShape) {
    const host::TemporaryFolder folder;
    document->animController->SetFrameCount(21, false, false);
    actor* tray = document->AddBuiltinProp(cmdCreateBox);
    tray->SetForGood(kScaleYId, 0.1f);
    actor* die = document->AddBuiltinProp(cmdCreateBox);
    die->FindChannelById(kRotateXId)->SetValueAtFrame(90, 20);
    die->FindChannelById(kScaleZId)->SetValueAtFrame(2, 20);
    const auto shapes = [&] {
        std::vector<Vector3> corners;
        for (const int frame : {0, 5, 10, 20}) {
            document->animController->SetCurrentFrame(float(frame), false, false);
            document->UpdateAndSolve();
            for (const Vector3& corner : die->geometry->Vertices())
                corners.push_back(MatrixTransformPoint(corner, die->displayMatrix));
        }
        return corners;
    };
    const std::vector<Vector3> before = shapes();
    const std::string name = die->displayName, nameOfTray = tray->displayName;
    document->ChangeParent(*die, tray, false);
    EXPECT_LT(Farthest(shapes(), before), kMillimetre) << "hung there";
    ASSERT_TRUE(document->WriteFile(folder.Windows("dice.tv3").c_str()));
    OpenScene(folder.Windows("dice.tv3"));
    die = document->FindActorByDisplayName(name);
    ASSERT_TRUE(die && die->parent && die->parent->displayName == nameOfTray);
    EXPECT_LT(Farthest(shapes(), before), kMillimetre) << "opened";
    document->ChangeParent(*die, nullptr, false);
    EXPECT_LT(Farthest(shapes(), before), kMillimetre) << "taken off";
    Do(cmdUndo);
    EXPECT_LT(Farthest(shapes(), before), kMillimetre) << "taken back";
}

// Its dials would hold the shape in one of the two poses only.
TEST_F(Carriers, APropThatIsStoredTurnedAcrossAFlatOneKeepsItsShape) {
    actor *const tray = Make(kCarriers[1]), *const ball = Make(kCarriers[0]);
    actor* const cup = document->AddBuiltinProp(cmdCreateBox);
    cup->SetForGood(kScaleId, 0.2f);
    const auto place = [&] {
        document->UpdateAndSolve();
        std::vector<Vector3> corners;
        for (const Vector3& corner : cup->geometry->Vertices())
            corners.push_back(MatrixTransformPoint(corner, cup->displayMatrix));
        return corners;
    };
    const std::vector<Vector3> stored = place();
    cup->FindChannelById(kRotateYId)->SetValue(40);
    const std::vector<Vector3> turned = place();
    const std::tuple<const char*, actor*, actor*> kChanges[] = {
        {"on a tray", cup, tray}, {"which stands on something small", tray, ball}, {"taken off", cup, nullptr}};
    for (const auto& [step, object, parent] : kChanges) {
        document->ChangeParent(*object, parent, false);
        EXPECT_LT(Farthest(place(), turned), kMillimetre) << step;
        document->SelectActor(cup);
        Do(cmdRestoreActor);
        EXPECT_LT(Farthest(place(), stored), kMillimetre) << step << ", restored";
        Do(cmdUndo);
    }
}

// Between its keys, too: there the same angles lead another way.
TEST_F(Carriers, WhatTurnsStaysAsItIsSeenWhenItIsHungOnWhatLeans) {
    document->animController->SetFrameCount(21, false, false);
    person->PartNamed("lForeArm")->SetForGood(kRotateYId, -40);
    actor* const box = document->AddBuiltinProp(cmdCreateBox);
    box->FindChannelById(kRotateXId)->SetValueAtFrame(80, 20);
    box->FindChannelById(kRotateZId)->SetValueAtFrame(50, 20);
    const auto placeAt = [&](int frame) {
        document->animController->SetCurrentFrame(float(frame), false, false);
        document->UpdateAndSolve();
        return box->GetWorldMatrix();
    };
    constexpr int kFrames[] = {0, 20, 10};
    std::vector<Matrix4> before;
    for (const int frame : kFrames) before.push_back(placeAt(frame));
    document->ChangeParent(*box, person->PartNamed("lHand"), false);
    for (size_t i = 0; i < std::size(kFrames); ++i) {
        const Matrix4 now = placeAt(kFrames[i]);
        for (int k = 0; k < 16; ++k) EXPECT_NEAR(now[k], before[i][k], 1e-3f) << kFrames[i];
    }
}

// One between the others would bend their curves.
TEST_F(Carriers, WhatTurnsGetsNoKeyWhereItsOthersHoldItsPlace) {
    document->animController->SetFrameCount(21, false, false);
    actor *const holder = Make(kCarriers[0]), *const box = document->AddBuiltinProp(cmdCreateBox);
    CChannel* const turn = box->FindChannelById(kRotateYId);
    turn->SetValueAtFrame(90, 20);
    document->animController->GoToFrame(14);
    document->ChangeParent(*box, holder, false);
    EXPECT_EQ(turn->track->KeyCount(), 2);
}

TEST_F(Carriers, AHandStaysOnItsArmWhenItIsHungOnWhatHasMoved) {
    document->animController->SetFrameCount(30, false, false);
    actor* const ball = document->AddBuiltinProp(cmdCreateBall);
    ball->FindChannelById(kTranslateXId)->SetValueAtFrame(0.5f, 20);
    document->animController->GoToFrame(20);
    const std::vector<Vector3> before = Skin();
    document->ChangeParent(*person->PartNamed("lHand"), ball, false);
    EXPECT_LT(Farthest(Skin(), before), kMillimetre);
}

TEST_F(Carriers, WhatBendsWithItsCarrierIsRestoredWhereItStands) {
    person->PartNamed("lForeArm")->SetForGood(kRotateYId, -40);
    actor* const sleeve = document->AddBuiltinProp(cmdCreateBox);
    sleeve->SetForGood(kTranslateXId, 0.2f);
    document->ChangeParent(*sleeve, person->PartNamed("lForeArm"), true);
    const auto place = [&] {
        document->UpdateAndSolve();
        return MatrixTransformPoint(sleeve->geometry->verts[0], sleeve->displayMatrix);
    };
    const Vector3 before = place();
    document->SelectActor(sleeve);
    Do(cmdRestoreActor);
    EXPECT_LT(Length(place() - before), kMillimetre);
}

TEST_F(Carriers, AnotherFigureIsRestoredWhereTheOldOneWasKept) {
    for (const int32_t height : {cmdHeight8, cmdHeight5}) {
        for (const bool isCarried : {false, true}) {
            TearDown();
            SetUp();
            person->root->SetForGood(kRotateYId, 0);
            Do(height);
            if (isCarried) document->ChangeParent(*person->root, Make(kCarriers[2]), false);
            ChangeFigure("Standard Figure", false);
            const std::vector<Vector3> skin = Skin();
            EXPECT_GT(person->PartNamed("head")->WorldBounds().maximum.y, 0.6f) << "of its own height";
            Do(cmdRestoreFigure);
            EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << height << isCarried;
        }
    }
}

// Between frames he turns about another centre than that from which the place counts that he returns to.
TEST_F(Carriers, WhoTurnsIsRestoredOnTheGroundAtALaterFrame) {
    const float ground = person->LowestPoint();
    document->animController->SetFrameCount(30, false, false);
    Do(cmdHeight5);
    document->animController->GoToFrame(20);
    Do(cmdRestoreFigure);
    document->UpdateAndSolve();
    EXPECT_NEAR(person->LowestPoint(), ground, kMillimetre);
}

TEST_F(Carriers, AnotherFigureWithTheSameProportionsIsRestoredToThem) {
    Do(cmdHeight5);
    ChangeFigure();
    Do(cmdRestoreFigure);
    const std::vector<Vector3> skin = Skin();
    Do(cmdHeight5);
    EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << "it has grown";

    ASSERT_TRUE(person->WriteFigureFile("Child.cr2", "People"));
    Do(cmdHeight8);
    ChangeFigure("Child", false);
    EXPECT_LT(Farthest(Skin(), skin), kMillimetre) << "it stands on its toes";
}

}  // namespace
