#include "tavex/ui/editors/material_dialog.h"

#include "classlib/popup.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/geometry/image_maps.h"
#include "tavex/ui/support/dialog_commands.h"
#include "tavex/ui/support/popup_menus.h"

struct MaterialDialog : OpenProgram {
    // What the user does to an item of the dialog.
    static void Choose(TUISmoothParmsDLOGDirector& dialog, int32_t item, int16_t choice) {
        dialog.ProviderChanged(dialog.Window()->FindItem(item), kPopupChosen, &choice);
    }
    static void SetBox(TUISmoothParmsDLOGDirector& dialog, int32_t item, bool on) {
        dialog.Window()->Find<CControl>(item)->SetValue(on);
    }
    std::vector<MaterialRecord> Materials() const {
        std::vector<MaterialRecord> all;
        for (const MaterialRecord* material = document->currentFigure->materials; material; material = material->next)
            all.push_back(*material);
        return all;
    }
};

TEST_F(MaterialDialog, ForAllMaterialsSharesTheMapsOfTheShownOne) {
    constexpr int32_t kTextureMap = 10, kColorReflects = 41, kForAll = 40, kMaterials = 28;
    const int map = gImageMaps.AddTextureMap("stripes.png", "");
    const std::vector<MaterialRecord> before = Materials();
    ASSERT_GT(before.size(), 3u);

    std::string shown;
    const auto change = [&](int32_t command) {
        TUISmoothParmsDLOGDirector dialog;
        dialog.Init(document);
        SetBox(dialog, kForAll, false);
        EXPECT_EQ(PopupPaneFindText(&dialog.Item<CPopupPane>(kMaterials), "Preview"), 0);
        Choose(dialog, kMaterials, 2);
        shown = PopupPaneGetItemText(&dialog.Item<CPopupPane>(kMaterials), 2);
        Choose(dialog, kTextureMap, int16_t(map));
        SetBox(dialog, kColorReflects, true);
        SetBox(dialog, kForAll, true);
        dialog.DoCommand(command);
    };
    change(cmdCancel);
    EXPECT_EQ(Materials()[1].textureIndex, before[1].textureIndex);
    change(cmdOK);
    const std::vector<MaterialRecord> after = Materials();
    for (size_t i = 0; i < after.size(); ++i) {
        EXPECT_EQ(after[i].textureIndex, map);
        EXPECT_EQ((after[i].flags & kReflectThruKd) != 0, DisplayMaterialName(after[i].name) == shown)
            << "each material has its own";
        EXPECT_EQ(after[i].KdColor[0], before[i].KdColor[0]);
        EXPECT_EQ(after[i].bumpIndex, before[i].bumpIndex);
    }

    // The box stays on, and then a map that nobody has touched is shared as well.
    document->currentFigure->materials->next->next->next->textureIndex = 0;
    TUISmoothParmsDLOGDirector dialog;
    dialog.Init(document);
    dialog.DoCommand(cmdOK);
    EXPECT_EQ(Materials()[3].textureIndex, map);
    EXPECT_EQ(Materials()[3].NsExponent, before[3].NsExponent);

    // Choosing it then goes to all at once, whatever becomes of the box.
    TUISmoothParmsDLOGDirector again;
    again.Init(document);
    Choose(again, kTextureMap, 1);
    SetBox(again, kForAll, false);
    again.DoCommand(cmdOK);
    EXPECT_EQ(Materials()[3].textureIndex, 1);
}

TEST_F(MaterialDialog, ChosenHairShowsItsOwnColor) {
    constexpr int32_t kObjects = 3, kMaterials = 28;
    document->SelectActor(Part("hair"));
    TUISmoothParmsDLOGDirector dialog;
    dialog.Init(document);
    EXPECT_EQ(PopupPaneGetText(&dialog.Item<CPopupPane>(kObjects)), "Hair, Figure 1") << "each figure has some";
    EXPECT_EQ(PopupPaneGetText(&dialog.Item<CPopupPane>(kMaterials)), "Hair") << "no face has the other";
}

TEST_F(MaterialDialog, ATextureThatIsChosenAgainIsReadAgain) {
    const std::filesystem::path own = programEnvironment->ownFolder.Host(), picture = own / "skin.png";
    const auto widthOf = [&](const char* shipped) {
        std::filesystem::copy_file(own / "Runtime/textures" / shipped, picture,
                                   std::filesystem::copy_options::overwrite_existing);
        TUISmoothParmsDLOGDirector dialog;
        dialog.Init(document);
        host::HostScript(("file \"" + picture.string() + "\"\nwait\n").c_str());
        dialog.DoCommand(cmdAddTextureMap);
        dialog.DoCommand(cmdOK);
        EXPECT_EQ(host::HostScriptFailure(), "");
        gImageMaps.LoadMaterialImages(document->currentFigure->materials, true, false);
        const ImageMapRecord* const map = gImageMaps.TextureMapAt(gImageMaps.TextureMapCount());
        return map->image ? map->image->Width() : 0;
    };
    EXPECT_EQ(widthOf("eye.png"), 128);
    EXPECT_EQ(widthOf("wood.png"), 256) << "it showed what the file held before";
}
