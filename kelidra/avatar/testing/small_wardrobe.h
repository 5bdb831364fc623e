// For tests: an avatar maker with a body of three triangles and a few things to wear, without an interface.
#pragma once

#include <gmock/gmock.h>

#include "kelidra/avatar/avatar_maker.h"
#include "kelidra/avatar/clothes/clothing_packages.h"
#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/testing/data_folder.h"
#include "kelidra/engine/testing/soft_device.h"

namespace kelidra {

struct SmallWardrobe : testing::Test {
    static constexpr const char* kPackage = "[TYPE]|FULLSAP|[GENERAL]|";

    SmallWardrobe() {
        WriteModels();
        WritePackages();
        device.scene.dataFolder = folder.Path();
        device.scene.LoadObject("Matrix.3ds");
    }

    void Start(const std::string& modelLines = "model,fine|avatar,coarse") {
        CDPFile sceneFile = folder.Sections("[Mibu]|podium,podium|" + modelLines +
                                            "|[FileMan]|Level,1,3:5|Menu,10|Level,21:29|Menu,50|NoRemove,3,25|NoSave,6"
                                            "|[TEX-LIST]|1,skin");
        maker = CreateAvatarMaker(gadgets, device.scene, sceneFile);
        ASSERT_TRUE(maker);
        messages.texts.clear();  // there is no board for gestures
    }

    // The height of the trunk's tip tells which mesh supplies it.
    static TestMember Trunk(float tip, const char* parent, const char* material) {
        return {"trunk", parent, {0, 10, 0}, {{-4, 10, 0}, {4, 10, 0}, {0, tip, 0}}, material};
    }
    float TrunkTip() const {
        maker->RefreshModel(false);
        const CMesh& mesh = *maker->model->mesh;
        return 10 + GetPartBounds(mesh, mesh.parts[mesh.FindPart("trunk")]).maxY;
    }

    // 0xRRGGBB, two bits of each.
    static uint32_t ColourOf(const char* material) {
        CTexture& texture = *gMaterialTable.At(gMaterialTable.Find(material))->texture;
        const TextureLock lock(&texture);
        const Rgb8 colour = UnpackPixel(CTexture::Format(), texture.Row<uint16_t>(9)[9]);
        return (colour.red << 16 | colour.green << 8 | colour.blue) & 0xC0C0C0;
    }

    std::string Worn() const {
        std::string names;
        for (const auto& package : maker->fileMan->Packages()) names += package->name + " ";
        return names;
    }
    bool Load(const std::string& lines) {
        return maker->fileMan->LoadWork(folder.WriteText("cell.SAV", "[TYPE]|Mibu-SaveFile|[Sappes]|" + lines));
    }

    DataFolder folder;
    CaughtMessages messages;
    SoftDevice device{64, 40};
    CGadgetManager gadgets;
    CAvatarMakerGadget* maker = nullptr;

  private:
    void WriteModels() {
        for (const auto& [name, tip] : {std::pair("fine.3ds", 20), std::pair("coarse.3ds", 19)}) {
            folder.WriteModel(name, {{"avatar"},
                                     Trunk(tip, "avatar", "skin"),
                                     {"cou", "trunk", {0, 20, 2}, {{0, 30, 0}, {1, 31, 0}, {-1, 31, 0}}},
                                     {"legs", "trunk", {}, {{-4, 10, 0}, {4, 10, 0}, {0, 0, 0}}}});
        }
        folder.WriteModel("tee.3ds", {{"item"}, Trunk(22, "item", "tee-1")});
        folder.WriteModel("teelow.3ds", {{"item"}, Trunk(21, "item", "tee-1")});
        folder.WriteModel("coat.3DS", {{"item"}, Trunk(24, "item", "coat-1")});
        folder.WriteModel("Matrix.3ds", {{"handle"}});
        folder.WriteModel("podium.3ds", {{"top", "", {}, {{-9, 0, 0}, {9, 0, 0}, {0, 0, 9}}, "stone"}});
    }

    void WritePackages() {
        folder.WritePicture("white.tga", {255, 255, 255});
        folder.WritePicture("yellow.tga", {255, 255, 8});
        const std::string begin = kPackage;
        folder.WriteText("skin.SAP", begin + "Name,Skin|Level,3|[QXJ]|1,white.tga");
        folder.WriteText("vest.SAP", begin + "Name,Vest|Level,21|[QXJ]|1,white.tga");
        folder.WriteText("tee.SAP", begin + "Name,Tee|Level,21|[BANK]|tee|AVATAR,teelow");
        folder.WriteText("coat.SAP", begin + "Name,Coat|Level,25|[BANK]|coat");
        folder.WriteText("shape.SAP", begin + "Name,Shape|Level,1|[DEFORMATIONS]|MICHU,1,Body,Height,0,0|tall.dfm");
        folder.WriteText("tall.dfm",
                         "[TYPE]|DEFORMATION|[Settings]|ref,trunk|rot,-90,180,0,deg|Length,0,40|[Members]|trunk"
                         "|[StretchCurve]|Linear|scale,1|0,1|1,1");
    }
};

}  // namespace kelidra
