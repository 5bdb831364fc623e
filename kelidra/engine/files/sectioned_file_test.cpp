#include "kelidra/engine/files/sectioned_file.h"

#include <zlib.h>

#include "kelidra/engine/files/gzip_file.h"
#include "kelidra/engine/files/testing/caught_messages.h"
#include "kelidra/engine/math/vector_math.h"
#include "platform/files.h"
#include "platform/testing/temporary_folder.h"

namespace kelidra {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

struct SectionedFile : ::testing::Test {
    bool ReadText(const std::string& text) {
        folder.Write("a.txt", host::WithDiskLineEnds(text));
        return file.Read(folder.Windows("A.TXT"));
    }

    host::TemporaryFolder folder;
    CaughtMessages messages;
    CErrorLog log;
    CDPFile file{&log};
};

TEST_F(SectionedFile, WalksLinesAndFields) {
    ASSERT_TRUE(
        ReadText("\n[TYPE]\nSCENE\nstray\n[Notes]\n;only\n[Objects]\n;first\n  a , b ,12x,x\n\n+1.5,nan,1e99\n"
                 " \"a, b\" ,\"12\" high,\"x"));
    EXPECT_EQ(file.type + " " + file.version + " " + file.creator, "SCENE unknown anonymous");

    EXPECT_FALSE(file.FindSection("objects"));
    EXPECT_TRUE(file.SectionMissing() && file.EndOfSection());
    EXPECT_TRUE(file.FindSection("Notes") && file.EndOfSection());

    ASSERT_TRUE(file.FindSection("Objects"));
    EXPECT_EQ(file.ReadRawString(), "a ");
    EXPECT_EQ(file.ReadString(), "b");
    EXPECT_EQ(file.ReadInt(), 12);
    EXPECT_FALSE(file.EndOfLine());
    EXPECT_EQ(file.ReadInt(), 0);
    EXPECT_TRUE(file.EndOfLine());
    EXPECT_EQ(file.ReadString(), "");

    file.NextLine();
    CVector vector;
    EXPECT_TRUE(file.ReadVector(vector));
    EXPECT_EQ(vector, (CVector{1.5f, 0, 0}));
    file.NextLine();
    for (const char* field : {"a, b", "\"12\" high", "\"x"}) EXPECT_EQ(file.ReadString(), field);
    EXPECT_FALSE(file.EndOfSection());
    file.NextLine();
    EXPECT_TRUE(file.EndOfSection());
}

TEST_F(SectionedFile, RefusesWhatHasNoHeaderAndSurvivesHalfOfOne) {
    for (const char* text : {"", "[type]\nX\n", "X\n[TYPE]\n"}) EXPECT_FALSE(ReadText(text)) << text;
    EXPECT_EQ(log.Entries().back().text, "CDPFile::Error No [TYPE]");
    EXPECT_FALSE(file.Read(folder.Windows("missing")));
    EXPECT_EQ(log.Entries().back().text, "NoOpen");
    for (const char* text : {"[TYPE]", "[TYPE]\nX\n[VERSION]", "[TYPE]\nX\n["}) EXPECT_TRUE(ReadText(text)) << text;
    EXPECT_TRUE(messages.texts.empty());
}

TEST_F(SectionedFile, WritesHeaderAndFields) {
    file.Create(folder.Windows("b.txt"), "T", "1", "me");
    file.AddSection("S");
    EXPECT_FALSE(file.WriteInt(1));
    EXPECT_EQ(log.Entries().back().text, "NoFreeLine");
    EXPECT_TRUE(file.WriteLine("", "a", -3, 0.5f));
    ASSERT_TRUE(file.Write());
    EXPECT_EQ(folder.Read("b.txt"),
              host::WithDiskLineEnds("[TYPE]\nT\n[VERSION]\n1\n[CREATOR]\nme\n[S]\na,-3,0.500000\n"));
    EXPECT_FALSE(file.Write(folder.Windows("no\\folder.txt")));

    std::filesystem::create_directory(folder.Host("taken"));
    for (const char* companion : {"taken", "c.txt"}) file.AddCompanion(folder.Windows(companion), "c");
    EXPECT_FALSE(file.Write());
    EXPECT_EQ(host::GetLastError(), host::ERROR_ACCESS_DENIED) << "the user is told why";
    EXPECT_FALSE(std::filesystem::exists(folder.Host("c.txt")));
}

TEST_F(SectionedFile, TooManyLinesAreReportedOnceAndNeverWrittenAsIfWhole) {
    folder.Write("old.txt", "old");
    file.Create(folder.Windows("old.txt"), "T", "1", "me");
    file.AddSection("S");
    for (int i = 0; i < 510; ++i) EXPECT_EQ(file.WriteLine(i), i < 500);
    EXPECT_THAT(messages.texts, ElementsAre(HasSubstr("Stop Error Raised :\nToo Much Lines")));
    EXPECT_FALSE(file.Write());
    EXPECT_EQ(folder.Read("old.txt"), "old");
}

TEST_F(SectionedFile, GzipReplacesAFileByItsPackedForm) {
    folder.Write("a.wrl", std::string(100000, 'x'));
    ASSERT_TRUE(CompressFileGzip(folder.Windows("a.wrl"), folder.Windows("a.wrl")));
    EXPECT_LT(folder.Read("a.wrl").size(), 1000u);
    std::string text(200000, ' ');
    const gzFile packed = gzopen(folder.Host("a.wrl").c_str(), "rb");
    text.resize(gzread(packed, text.data(), text.size()));
    gzclose(packed);
    EXPECT_EQ(text, std::string(100000, 'x'));
    EXPECT_FALSE(CompressFileGzip(folder.Windows("missing"), folder.Windows("b.gz")));
}

TEST(FilePaths, TakesPathsApart) {
    EXPECT_EQ(GetFileFolder("a\\b\\c.x"), "a\\b\\");
    EXPECT_EQ(GetFileFolder("c.x"), "");
    EXPECT_EQ(GetFileExtension("a.b\\c"), "");
    EXPECT_EQ(GetFileTitle("a\\cd.e.x"), "cd.e");
    EXPECT_EQ(GetFileTitle("a\\c.x"), "c.x");
    EXPECT_EQ(ChangeExtension("a\\c.x", "PCX"), "a\\c.PCX");
    EXPECT_EQ(ChangeExtension(".local\\c", "PCX"), ".local\\c.PCX");
    EXPECT_EQ(StringAfterPrefix("long prefix", "short"), "");
}

TEST(ErrorLog, KeepsTheLatestFiftyAndShowsOnlyTheSeriousOnes) {
    CaughtMessages messages;
    CErrorLog log;
    for (int i = 1; i <= 60; ++i) {
        log.Report(ErrorType::Note, "%d", i);
        EXPECT_EQ(log.Entries().front().text, std::to_string(i < 50 ? 1 : std::max(2, i - 49)));
    }
    ShowWarning({"a.scn", "PARSER OPEN FAILED"});
    EXPECT_THAT(messages.texts, ElementsAre("a.scn\nPARSER OPEN FAILED\n"));
}

}  // namespace
}  // namespace kelidra
