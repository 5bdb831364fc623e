#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/base/vlcore/PublicAPI/file.h"

namespace {

TEST(CoreFile, IsWrittenReadAndDeleted) {
    const host::TemporaryFolder folder;
    const TVLFilePath path(folder.Windows("layout.txt"));
    uint32_t count = 0;
    char text[16] = {};

    TVLFile file(path);
    EXPECT_FALSE(file.Open(VLOpenMode::Read)) << "not there yet";
    EXPECT_FALSE(file.Write("x", 1, count));
    ASSERT_TRUE(file.Open(VLOpenMode::OpenOrCreate));
    EXPECT_FALSE(file.Open(VLOpenMode::Read)) << "open already";
    EXPECT_TRUE(file.Write("element 12", 10, count));
    EXPECT_EQ(count, 10u);
    EXPECT_TRUE(file.Seek(-2, host::FILE_END));
    EXPECT_TRUE(file.Read(text, sizeof text, count));
    EXPECT_STREQ(text, "12");
    EXPECT_EQ(count, 2u);

    EXPECT_FALSE(file.Delete()) << "open";
    EXPECT_TRUE(file.Close());
    EXPECT_FALSE(file.Close());
    EXPECT_TRUE(file.Delete());
    EXPECT_FALSE(file.Exists());
}

TEST(CoreFile, WithoutANameIsTemporary) {
    TVLFile file;
    ASSERT_TRUE(file.IsValid());
    EXPECT_EQ(file.Path().Split().name.substr(0, 2), "PB");
    EXPECT_TRUE(file.Open(VLOpenMode::CreateOrTruncate));
    file.Close();
    EXPECT_TRUE(file.Delete());
}

TEST(FilePath, StaysWithinItsLength) {
    TVLFilePath path("C:\\Figures\\Hand.obj");
    const TVLFilePath::Parts parts = path.Split();
    EXPECT_EQ(parts.drive + "|" + parts.directory + "|" + parts.name + "|" + parts.extension,
              "C:|\\Figures\\|Hand|.obj");
    EXPECT_TRUE(path.Join({"C:", "\\", std::string(256, 'x'), ""}));
    EXPECT_EQ(path.Text().size(), 259u);
    EXPECT_FALSE(path.Join({"C:", "\\", std::string(257, 'x'), ""}));
    EXPECT_EQ(path.Text(), "");
    EXPECT_FALSE(path.Set("C:\\" + std::string(300, 'x')));
    EXPECT_FALSE(path.IsValid());

    ASSERT_TRUE(path.Set("tile.bmp"));
    TVLFilePath program;
    ASSERT_TRUE(program.SetToProgram());
    EXPECT_EQ(path.Split().directory, program.Split().directory) << "a bare name lies beside the program";
}

}  // namespace
