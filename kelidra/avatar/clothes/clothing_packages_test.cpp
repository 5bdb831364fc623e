#include "kelidra/avatar/clothes/patch_banks.h"
#include "kelidra/avatar/shape/presets.h"
#include "kelidra/avatar/testing/small_wardrobe.h"
#include "kelidra/shell/gadgets/pointer_gadget.h"
#include "kelidra/shell/widgets/widget.h"

namespace kelidra {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct Clothing : SmallWardrobe {
    void SetUp() override {
        Start();
        ASSERT_TRUE(Load("SAP,shape.SAP|SAP,skin.SAP|Color,255,160,8|SAP,tee.SAP|Color,8,255,255|Patch,yellow.tga"));
    }

    void OpenTab(uint32_t id) {
        const TabOpened tab{id};
        maker->HandleEvent(kEventTabOpened, &tab, nullptr);
    }
    bool PullAt(const char* part, const char* material) {
        CPointerGadget pointer(nullptr);
        pointer.pressPick.part = maker->model->mesh->FindPart(part);
        pointer.pressPick.face = MeshFace{.material = gMaterialTable.Find(material)};
        return maker->fileMan->PickClothing(pointer) != nullptr;
    }
};

TEST_F(Clothing, KeepsOnePackageForEachLevel) {
    EXPECT_TRUE(maker->fileMan->AddPackage(folder.Path("coat.SAP"), false));
    EXPECT_FALSE(maker->fileMan->AddPackage(folder.Path("coat.SAP"), false));
    EXPECT_EQ(Worn(), "Shape Skin Tee Coat ");

    Load("NoClear,Nothing|SAP,vest.SAP|Color,8,8,255");
    EXPECT_EQ(Worn(), "Shape Skin Vest Coat ");
    EXPECT_EQ(ColourOf("skin"), 0x0000C0u);
    EXPECT_EQ(ColourOf("tee-1"), 0xC0C0C0u);

    Load("NoClear");
    EXPECT_EQ(Worn(), "Shape Skin Coat ") << "the coat's level cannot be taken off";
    EXPECT_EQ(ColourOf("skin"), 0xC08000u);

    Load("SAP,skin.SAP|SAP,tee.SAP");
    Load("NoClear,Nothing|SAP,tee.SAP|Color,8,255,8");
    EXPECT_EQ(ColourOf("tee-1"), 0x00C000u) << "what is worn plain takes another colour, too";
    EXPECT_THAT(messages.texts, IsEmpty());
}

TEST_F(Clothing, ShowsOnlyTheLevelsOfTheTabOnRequest) {
    maker->LoadByExtension(folder.Path("coat.SAP"));
    OpenTab(10);
    EXPECT_EQ(TrunkTip(), 24);
    maker->HandleEvent(kEventStripOn, nullptr, nullptr);
    EXPECT_EQ(TrunkTip(), 20);
    maker->SwitchModel(false);
    EXPECT_EQ(TrunkTip(), 19);
    OpenTab(50);
    EXPECT_EQ(TrunkTip(), 24) << "the coat is over the T-shirt again";
}

TEST_F(Clothing, ComesOffWhenItIsPulled) {
    EXPECT_FALSE(PullAt("legs", "skin"));
    EXPECT_TRUE(PullAt("trunk", "tee-1"));
    EXPECT_EQ(TrunkTip(), 20);
    EXPECT_EQ(ColourOf("tee-1"), 0x00C000u) << "it keeps its colour in the hand";
    maker->fileMan->PutBackPicked();
    EXPECT_EQ(TrunkTip(), 22);
    EXPECT_TRUE(PullAt("trunk", "tee-1"));
    maker->fileMan->EndPick();
    EXPECT_EQ(Worn(), "Shape Skin ");

    Load("NoClear,Nothing|SAP,vest.SAP");
    const uint32_t painted = ColourOf("skin");
    EXPECT_TRUE(PullAt("trunk", "skin"));
    EXPECT_EQ(ColourOf("skin"), 0xC08000u);
    maker->fileMan->PutBackPicked();
    EXPECT_EQ(ColourOf("skin"), painted);
    EXPECT_TRUE(PullAt("trunk", "skin"));
    maker->fileMan->EndPick();
    EXPECT_EQ(Worn(), "Shape Skin ");
    EXPECT_EQ(ColourOf("skin"), 0xC08000u);
}

TEST_F(Clothing, IsSavedWholeAlsoAfterAChangeOfModel) {
    maker->michu->Slot(1)->weight = 0.5f;
    maker->SwitchModel(false);
    EXPECT_EQ(ColourOf("tee-1"), 0x00C000u);
    ASSERT_TRUE(maker->fileMan->SaveWork(folder.Path("me.txt")));
    const std::string saved = folder.Read("me.SAV");
    EXPECT_THAT(saved, HasSubstr("[Sappes]\r\nSAP,shape.SAP\r\nSAP,skin.SAP\r\nColor,255,160,8\r\nSAP,tee.SAP\r\n"
                                 "Color,8,255,255\r\nPatch,yellow.tga\r\n[Michus]\r\nBody,Height,0.500000\r\n"));

    Load("SAP,vest.SAP|Alpha,0.5");
    ASSERT_TRUE(maker->fileMan->SaveWork(folder.Path("other")));
    EXPECT_THAT(folder.Read("other.SAV"), HasSubstr("SAP,vest.SAP\r\nAlpha,0.500000\r\n[Michus]"));

    ASSERT_TRUE(maker->fileMan->LoadWork(folder.Path("me.SAV")));
    EXPECT_NEAR(TrunkTip(), 10 + 11 * 1.5f, 0.2f);
    ASSERT_TRUE(maker->fileMan->SaveWork(folder.Path("me.SAV")));
    EXPECT_EQ(folder.Read("me.SAV"), saved);
    EXPECT_FALSE(maker->fileMan->SaveWork(folder.Path("missing\\me.SAV")));
}

TEST_F(Clothing, StaysWhenTheNextIsDamaged) {
    const struct {
        const char *file, *loaded;
    } cases[] = {{"vest.SAP", "vest.SAP"}, {"own.tga", "vest.SAP"}, {"coat.3DS", "coat.SAP"}, {"cell.SAV", "cell.SAV"}};
    folder.WritePicture("own.tga", {1, 2, 3});
    folder.WriteText("vest.SAP", std::string(kPackage) + "Name,Vest|Level,21|[QXJ]|1,own.tga");
    for (const auto& c : cases) {
        const std::string file = c.file, whole = folder.Read(file);
        folder.Write(file, whole.substr(0, 5));
        maker->LoadByExtension(folder.Path(c.loaded));
        EXPECT_THAT(std::exchange(messages.texts, {}), ElementsAre(HasSubstr(file)));
        EXPECT_EQ(Worn(), "Shape Skin Tee ") << file;
        folder.Write(file, whole);
    }
    EXPECT_FALSE(Load("SAP,gone.SAP"));
    EXPECT_EQ(TrunkTip(), 22);
}

TEST_F(Clothing, SurvivesEveryCutAndAnyByteInItsFiles) {
    maker->fileMan->SaveWork(folder.Path("me.SAV"));
    for (const char* file : {"me.SAV", "shape.SAP", "tee.SAP", "tall.dfm"}) {
        const std::string whole = folder.Read(file);
        for (size_t at = 0; at < whole.size(); at += 3) {
            for (const std::string& bytes : {whole.substr(0, at), std::string(whole).replace(at, 1, "-9e99,,\r[")}) {
                folder.Write(file, bytes);
                maker->fileMan->LoadWork(folder.Path("me.SAV"));
                maker->Frame(0);
            }
        }
        folder.Write(file, whole);
    }
    ASSERT_TRUE(maker->fileMan->LoadWork(folder.Path("me.SAV")));
    EXPECT_EQ(Worn(), "Shape Skin Tee ");
}

TEST(FileSettings, MapLevelsToTabs) {
    const DataFolder folder;
    CDPFile file = folder.Sections(
        "[FileMan]|Menu,9|Level,1,3:5|Menu,2|Menu,4|Level,7|Menu,6|NoDrag,1|NoRemove,0,2.5|Export3DS,only");
    FileSettings settings;
    ASSERT_TRUE(settings.Read(file, "C:\\Data\\"));
    for (float level : {1.f, 3.f, 4.5f, 5.f}) EXPECT_EQ(settings.FindPanelForLevel(level), 2);
    EXPECT_EQ(settings.FindPanelForLevel(2), FileSettings::kNoPanel);
    EXPECT_EQ(settings.HighestLevelOf(2), 5);
    EXPECT_EQ(settings.HighestLevelOf(4), 5);
    EXPECT_EQ(settings.HighestLevelOf(6), 0) << "there are as many entries as \"Level\" lines";
    EXPECT_THAT(settings.noRemoveLevels.levels, ElementsAre(2.5f));
    EXPECT_TRUE(settings.export3ds && !settings.exportVrml);
    EXPECT_EQ(settings.tempFolder, "C:\\Data\\Temp\\");
}

TEST_F(Clothing, PatternsAreCountedDownTheColumnsOfTheSheet) {
    struct Listener : CGadget {
        using CGadget::CGadget;
        int HandleEvent(EventCode, const void* data, void*) override {
            heard.push_back(static_cast<const char*>(data));
            return 0;
        }
        std::vector<std::string> heard;
    } listener(&gadgets);
    folder.WriteText("a.bnk", "[TYPE]|BANK|[Info]|Name,A|NbPatch,18|[IMG]|0,x|1,none|18,dots.tga|19,y");
    CDPFile file = folder.Sections("[BankPicker]|NbBanks,2|Bank,a.bnk|Bank,gone.bnk|Bank,beyond.bnk");
    CBankPicker* picker = CreateBankPicker(gadgets, device.scene, file);
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("gone.bnk")));

    picker->SetTarget(&listener, kEventPackagePattern);
    for (const TexCoord place : {TexCoord{0, 0}, {0.5f, 0.3f}, {0.1f, 0.3f}, {1, 1}}) {
        const WidgetEvent report{.uv = place};
        picker->HandleEvent(CBankPicker::kEventSheetPressed, &report, nullptr);
    }
    EXPECT_THAT(listener.heard, ElementsAre("<NONE>", folder.Path("dots.tga"), ""));
}

}  // namespace
}  // namespace kelidra
