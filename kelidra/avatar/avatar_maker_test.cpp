#include "kelidra/avatar/shape/presets.h"
#include "kelidra/avatar/testing/small_wardrobe.h"

namespace kelidra {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using AvatarMaker = SmallWardrobe;

TEST_F(AvatarMaker, ShowsTheHeadAloneOnTheFaceTabButNotDuringTheIntro) {
    Start();
    device.scene.FindObject("podium")->Root().position = {100, 0, 0};
    const auto neckAbovePodium = [&] {
        CTransformNode* neck = maker->model->FindNode("cou");
        neck->UpdateWorld();
        return neck->world.Translation().Minus({100, 0, 0});
    };
    const TabOpened face{20};
    maker->HandleEvent(kEventTabOpened, &face, nullptr);
    EXPECT_EQ(neckAbovePodium(), (CVector{0, 30, 0}));
    EXPECT_TRUE(maker->model->FindNode("trunk")->hidden && !maker->model->FindNode("cou")->hidden);

    maker->HandleEvent(kEventIntroStarted, nullptr, nullptr);
    EXPECT_EQ(neckAbovePodium(), (CVector{0, 30, 2}));
    EXPECT_FALSE(maker->model->FindNode("trunk")->hidden);
}

TEST_F(AvatarMaker, KeepsItsModelWhenTheOtherCannotBeLoaded) {
    Start("model,fine|avatar,gone");
    Load("SAP,tee.SAP");
    maker->SwitchModel(false);
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("gone.3ds")));
    EXPECT_TRUE(maker->editingModelLoaded);
    EXPECT_EQ(TrunkTip(), 22);
}

TEST_F(AvatarMaker, WritesLoadsAndMergesAvatarFiles) {
    Start("model,fine");
    Load("SAP,shape.SAP|SAP,tee.SAP|[Michus]|Body,Height,0.5");
    CDPFile file;
    file.Create(folder.Path("me.mib"), "VARNEL", "1.0a", "Varnel");
    ASSERT_TRUE(maker->SaveSections(file) && file.Write());
    EXPECT_THAT(folder.Read("me.mib"), HasSubstr("[MODEL]\r\nfine.3ds\r\n[AVATAR]\r\n\r\n[BANK]\r\ntee.3DS\r\n;---"));

    Load("SAP,coat.SAP");
    ASSERT_TRUE(file.Read(folder.Path("me.mib")));
    maker->LoadSections(file);
    EXPECT_NEAR(TrunkTip(), 10 + 12 * 1.5f, 0.2f);
    EXPECT_EQ(maker->avatarPath, "");

    file = folder.Sections("[MODEL]|coarse.3ds|[BANK]|coat|gone");
    maker->MergeSections(file);
    EXPECT_NEAR(TrunkTip(), 10 + 14 * 1.5f, 0.2f);
    EXPECT_THAT(messages.texts.back(), HasSubstr("gone.3ds"));
}

}  // namespace
}  // namespace kelidra
