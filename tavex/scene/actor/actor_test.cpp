#include "tavex/scene/actor/actor.h"

#include "tavex/scene/actor/zone_partners.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/channels/value_operations.h"
#include "tavex/scene/deform/joint_bend.h"
#include "tavex/scene/deform/smooth_scale.h"
#include "tavex/scene/testing/small_figure.h"

TEST(ObjectFactory, MakesEveryKindFromItsCode) {
    SmallFigure test;
    constexpr std::pair<uint32_t, uint32_t> kKinds[] = {
        {0x20002, 0x20002},     {0x40003, 0x40005},     {0x40007, 0x40007},     {0xC0006, 0xC0006},
        {0x1C0036, 0x1C0036},   {0x2C003B, 0x2C003B},   {0x4C003C, 0x4C003C},   {0x4C0043, 0x4C0043},
        {0x8C003D, 0x8C003E},   {0x80008, 0x8002C},     {0x80038, 0x8003A},     {0x8003F, 0x80042},
        {0x80044, 0x8004F},     {0x80055, 0x80055},     {0x8005B, 0x8005C},     {0x38002D, 0x38002D},
        {0x58002F, 0x58002F},   {0x1180033, 0x1180033}, {0x2180035, 0x2180035}, {0x4000050, 0x4000054},
        {0x4000056, 0x4000056},
    };
    for (const auto& [first, last] : kKinds) {
        for (uint32_t code = first; code <= last; ++code) {
            const std::unique_ptr<CSceneElement> object(NewSceneObject(code, &test.scene, nullptr));
            ASSERT_TRUE(object) << std::hex << code;
            EXPECT_EQ(object->typeCode, code) << std::hex << code;
        }
    }
    for (const uint32_t code : {0u, 0x80000u, 0x4C0000u, 0x8C0000u, 0x80043u, 0x8003Bu, 0x4000055u, 0x40006u})
        EXPECT_EQ(NewSceneObject(code, &test.scene, nullptr), nullptr) << std::hex << code;
    EXPECT_EQ(std::unique_ptr<CSceneElement>(NewSceneObject(kAnyProp, &test.scene, nullptr))->typeCode, kPropType);
}

TEST(ObjectFactory, AsksTheInterfaceFirst) {
    SmallFigure test;
    const Restoring hook(
        gObjectFactoryHook, +[](uint32_t code, CUniverse* scene, CSceneListener* listener) {
            return code == kLightType ? static_cast<CSceneElement*>(new actor(kBodyPartType, scene, listener))
                                      : nullptr;
        });
    using Made = std::unique_ptr<CSceneElement>;
    EXPECT_EQ(Made(NewSceneObject(kLightType, &test.scene, nullptr))->typeCode, kBodyPartType);
    EXPECT_EQ(Made(NewSceneObject(kPropType, &test.scene, nullptr))->typeCode, kPropType);
}

TEST(Actor, StartsUnderTheRootWithItsFirstState) {
    SmallFigure test;
    const std::unique_ptr<actor> part(NewObject<actor>(kBodyPartType, &test.scene));
    EXPECT_EQ(part->parent, test.root);
    EXPECT_TRUE(test.root->children.Contains(part.get()));
    EXPECT_EQ(part->flags, 0x12010u);
    EXPECT_EQ(part->displayMode, kUseParent);
    EXPECT_EQ(part->endPoint, (Vector3{0, 0, -0.1f}));
    EXPECT_EQ(part->keySummary->KeyCount(), 1);
    EXPECT_EQ(part->boundsMax, (Vector3{0.2f, 0.2f, 0.2f}));
}

TEST(ObjectRef, TurnsNullWhenTheObjectDies) {
    SmallFigure test;
    auto object = std::make_unique<actor>(kBodyPartType, nullptr, nullptr);
    ObjectRef<actor> first, second(object.get());
    {
        const ObjectRef<actor> third = second;
        first = third;
    }
    std::vector<ObjectRef<actor>> many(5, first);
    many.erase(many.begin() + 1);
    second = nullptr;
    EXPECT_EQ(first, object.get());
    object = nullptr;
    EXPECT_EQ(first, nullptr);
    for (const actor* ref : many) EXPECT_EQ(ref, nullptr);
}

// Whatever points at whatever, objects can go in any order, and the scene goes on working. Meant for the sanitizers.
TEST(Actor, LeavesNothingDangling) {
    for (unsigned seed = 1; seed <= 12; ++seed) {
        SmallFigure test;
        std::srand(seed);
        std::vector<ObjectRef<actor>> all;
        for (actor* part : test.body->actors) all.emplace_back(part);
        for (int i = 0; i < 12; ++i) {
            const ObjectTypeCode kind = i % 3 ? kBodyPartType : kPropType;
            all.emplace_back(test.NewActor(("thing" + std::to_string(i)).c_str(), test.root, kind));
            all.back()->CreateStandardChannels();
            all.back()->SetGeometry(NewTube({}, {0, 0.1f, 0}, 0.02f));
        }
        const auto any = [&]() -> actor* {
            std::erase_if(all, [](const actor* object) { return !object; });
            return all.empty() ? nullptr : all[size_t(std::rand()) % all.size()].Get();
        };
        for (int step = 0; step < 400; ++step) {
            actor *a = any(), *b = any();
            if (!a) break;
            CChannel* channel = a->channels.GetFirst();
            switch (std::rand() % 18) {
                case 0: a->SetParent(b); break;
                case 1: a->SetParent(b, {.keepsPlace = true}); break;
                case 2: a->SetParent(b, {.joinsFigure = true}); break;
                case 3: a->WeldTo(b); break;
                case 4: a->SetConformTarget(a == b ? nullptr : b); break;
                case 5: a->SetPointAtTarget(a == b ? nullptr : b); break;
                case 6:
                    if (channel && b->channels.GetFirst() && a != b) {
                        auto op = std::make_unique<CValueOp>(kValueOpPlus, &test.scene);
                        op->SetSource(b->channels.GetFirst());
                        channel->AddValueOp(std::move(op));
                    }
                    break;
                case 7:
                    if (channel) a->ChannelRemoved(channel);
                    break;
                case 8: a->SetCurrentChannel(channel); break;
                case 9: test.scene.SelectActor(a); break;
                case 10:
                    if (a->figure)
                        a->figure->AddToChain(a->figure->ChainAt(a->figure->NewInkyChain()), a, std::rand() % 2);
                    break;
                case 11: a->SetGeometry(NewTube({}, {0, 0.2f, 0}, 0.03f, 3 + std::rand() % 5)); break;
                case 12: test.scene.UpdateAndSolve(); break;
                case 13:
                    if (std::rand() % 2) delete a;
                    break;
                case 14: a->SetParent(b, {.keepsPlace = true, .takesJoint = true, .joinsFigure = true}); break;
                case 15: a->savedVertices ? a->EndVertexEdit() : a->BeginVertexEdit(); break;
                case 16: {
                    auto* joint = NewObject<CJointChannel>(kJointChannel);
                    joint->Setup(b, "joint", 1, kJointXId, a, 0, a->geometry, &a->origin, 4, 3, 2, 1, 0, 0);
                    a->AddChannel(joint);
                    break;
                }
                case 17: a->SetOrientation(float(std::rand() % 90), 0, 30, true); break;
            }
            if (step == 350) delete test.body;
            test.scene.UpdateAll();
            test.scene.ForEachActor([](actor* object) { object->UpdateDisplayGeometry({}); });
        }
    }
}

TEST(Actor, FindsItsChannelsAndKeepsThemInOrder) {
    SmallFigure test;
    actor* prop = test.NewActor("box", test.root, kPropType);
    prop->CreateTransformChannels();
    prop->CreateOffsetChannels({1, 2, 3});
    std::vector<int> ids;
    for (const CChannel* channel : prop->channels) ids.push_back(channel->channelId);
    EXPECT_THAT(ids, testing::ElementsAre(17, 19, 21, 1, 2, 3, 10, 7, 8, 9, 4, 5, 6, 18, 20, 22));
    EXPECT_EQ(prop->origin, (Vector3{1, 2, 3}));

    const auto add = [&](ObjectTypeCode kind, bool keepPlace) {
        auto* channel = NewObject<CChannel>(kind);
        channel->Init("new", 1, 99, prop, 0);
        prop->AddChannel(channel, keepPlace);
        return prop->channels.IndexOf(channel);
    };
    EXPECT_EQ(add(kTargetGeomChannel, false), 1);
    EXPECT_EQ(add(kDeformerPropChannel, false), 1);
    EXPECT_EQ(add(kTargetGeomChannel, false), 2) << "behind the deformer";
    EXPECT_EQ(add(kDeformerPropChannel, true), 20);

    EXPECT_EQ(prop->FindChannelByName("XTRAN")->channelId, kTranslateXId);
    EXPECT_EQ(prop->FindChannelByName("nothing"), nullptr);
    float value = 7;
    EXPECT_EQ(prop->GetChannelValueByName("nothing", &value), -1);
    EXPECT_EQ(value, 7);
}

// The two channels of a joint, one on each side of it, stay alike when one is edited.
TEST(Actor, KeepsBothSidesOfAJointAlike) {
    SmallFigure test;
    actor *upper = test.Part("lShldr"), *lower = test.Part("lForeArm"), *other = test.Part("rForeArm");
    const auto addBend = [](actor* owner, actor* across, int id, int flags) {
        auto* channel = NewObject<CJointChannel>(kJointChannel);
        channel->Setup(across, "joint", 1, id, owner, flags, owner->geometry, &owner->origin, 4, 3, 2, 1, 0, 0);
        owner->AddChannel(channel, true);
        return channel;
    };
    CJointChannel *edited = addBend(lower, upper, kJointYId, 0),
                  *partner = addBend(upper, lower, kJointYId, kFlippedZone),
                  *ofOtherAxis = addBend(upper, lower, kJointZId, kFlippedZone),
                  *ofOtherArm = addBend(other, upper, kJointYId, 0);
    EXPECT_EQ(FindPartner(*edited), partner);
    edited->SetAngles(80, 60, 20, 10);
    edited->SetPosBulgeLeft(0.3f);
    edited->center = {1, 2, 3};
    for (actor* part : test.body->actors) SyncJointPartnersInActor(part, edited);
    EXPECT_EQ(partner->GetAngles(), edited->GetAngles());
    EXPECT_EQ(partner->posBulgeLeft, 0.3f);
    EXPECT_EQ(partner->center, edited->center);
    for (const CJointChannel* untouched : {ofOtherAxis, ofOtherArm}) EXPECT_NE(untouched->center, edited->center);

    const auto addScale = [](actor* owner, actor* across) {
        auto* channel = NewObject<CSmoothScaleChannel>(kSmoothScaleChannel);
        channel->Setup(across, "scale", 1, kSmoothScaleId, owner, 0, owner->geometry, nullptr, 0, 0, 0, 0, 0);
        owner->AddChannel(channel, true);
        return channel;
    };
    CSmoothScaleChannel *ramp = addScale(lower, upper), *rest = addScale(upper, lower);
    // The ramp of one side goes on where that of the other ends.
    const std::pair<std::array<float, 4>, std::array<float, 4>> cases[] = {
        {{-100, -60, 20, 100}, {-100, -99, 99, 100}},
        {{-100, -50, 30, 60}, {30, 60, 99, 100}},
        {{-20, 10, 50, 100}, {-100, -99, -20, 10}},
    };
    for (const auto& [mine, theirs] : cases) {
        ramp->SetLimits(mine[0], mine[1], mine[2], mine[3]);
        SyncSmoothScalePartnersInActor(upper, ramp);
        EXPECT_EQ(rest->limits, theirs);
        EXPECT_NE(ramp->IsFlipped(), rest->IsFlipped());
    }
    EXPECT_TRUE(upper->hasSmoothScaling);
    upper->ChannelRemoved(rest);
    EXPECT_FALSE(upper->hasSmoothScaling);
}

TEST(Actor, MovesTheSelectionOnWhenItsChannelGoes) {
    SmallFigure test;
    actor* hand = test.Part("lHand");
    CChannel* first = hand->CurrentChannel();
    ASSERT_TRUE(first);
    EXPECT_FALSE(first->IsHidden());
    test.Part("rHand")->SetCurrentChannel(first);
    EXPECT_NE(test.Part("rHand")->GetCurrentChannel(), first) << "another actor's channel is refused";
    hand->ChannelRemoved(first);
    EXPECT_TRUE(hand->GetCurrentChannel());
    while (hand->CurrentChannel()) hand->ChannelRemoved(hand->CurrentChannel());
    EXPECT_GT(hand->channels.GetCount(), 0) << "the hidden ones are left";
}

TEST(Actor, CreatesRotationsInAnOrder) {
    SmallFigure test;
    actor* prop = test.NewActor("box", test.root, kPropType);
    prop->CreateRotateChannels("zq", "size", "turn", "", "");
    EXPECT_EQ(prop->channels.GetCount(), 5);
    EXPECT_EQ(prop->FindChannelByDisplayName("Turn")->channelId, kRotateZId);
    EXPECT_EQ(prop->FindChannelByDisplayName("size")->channelId, kScaleId);
    EXPECT_EQ(prop->SetRotationOrder({0, 1, 2}), 3) << "two are missing";

    actor* hand = test.Part("lHand");
    EXPECT_EQ(hand->RotationOrder().order, kAlongX);
    EXPECT_EQ(hand->SetRotationOrder(kAlongX), 2);
    EXPECT_EQ(hand->SetRotationOrder({0, 2, 1}), 0);
    EXPECT_EQ(hand->SetRotationOrder({2, 1, 0}), 1);
    EXPECT_EQ(hand->RotationOrder().order, (AxisOrder{2, 1, 0}));
}
