#include "cvkwriter/simplify/attributes.h"

#include <gtest/gtest.h>

#include "cvkwriter/mesh/mesh_object.h"
#include "cvkwriter/stream/errors.h"
#include "platform/testing/temporary_folder.h"

namespace kvo {
namespace {

// A picture of one row of grey pixels, 24 bits each
std::string Bitmap(int width) {
    std::string file(size_t(54 + (width * 3 + 3) / 4 * 4), '\x40');
    const auto put = [&](size_t place, int value) {
        for (size_t i = 0; i < 4; ++i) file[place + i] = char(value >> 8 * i);
    };
    for (size_t place = 2; place < 54; place += 4) put(place, 0);
    file[0] = 'B', file[1] = 'M';
    put(2, int(file.size())), put(10, 54), put(14, 40), put(18, width), put(22, 1), put(26, 24 << 16 | 1);
    return file;
}

TEST(LoadMaterialTextures, TakesThoseOfTheMeshWhenTheObjectHasNone) {
    const host::TemporaryFolder folder;
    folder.Write("skin.BmP", Bitmap(5));
    folder.Write("skin.txt", Bitmap(5));
    IMESH mesh;
    for (const char* file : {"skin.BmP", "missing.jpg", "missing.bmp"})
        mesh.materials.push_back({.name = "cloth", .textured = true, .textureFile = folder.Windows(file)});
    mesh.materials.push_back({.hasColours = true, .colours = {{1, 0, 0}, {0, 2, 0}, {0, 0, 0.5f}}, .shininess = 10});
    mesh.materials.push_back({.hasColours = true, .shininess = 0.05f});

    DuTrans source;
    MaterialGroupSet set;
    LoadMaterialTextures(set, mesh, source);
    ASSERT_EQ(set.groups.size(), 5u);
    ASSERT_TRUE(set.groups[0].texture);
    EXPECT_EQ(set.groups[0].texture->name, "cloth");
    EXPECT_EQ(set.groups[0].texture->image->width, 5);
    EXPECT_FALSE(set.groups[1].texture);
    EXPECT_FALSE(set.groups[2].texture);
    const MaterialRecord& colours = set.groups[3].material;
    EXPECT_EQ(colours.flags, 0x17);
    EXPECT_EQ(colours.colours[0], 0x0000FFu);
    EXPECT_EQ(colours.colours[1], 0x00FF00u);
    EXPECT_EQ(colours.colours[2], 0x7F0000u);
    EXPECT_EQ(colours.shininess, 128);
    EXPECT_EQ(set.groups[4].material.shininess, 0);

    mesh.materials[1].textureFile = folder.Windows("skin.txt");
    EXPECT_THROW(LoadMaterialTextures(set, mesh, source), ErrorX) << "taken for a JPEG file";

    source.texture = Ref<TxtInfo>(new TxtInfo);
    LoadMaterialTextures(set, mesh, source);
    ASSERT_EQ(set.groups.size(), 1u);
    EXPECT_EQ(set.groups[0].texture.get(), source.texture.get());
}

}  // namespace
}  // namespace kvo
