// Files that are cut, torn or meant to do harm: they end with a message, and the program goes on.

#include <gtest/gtest.h>

#include <random>

#include "platform/files.h"
#include "platform/testing/temporary_folder.h"
#include "tavex/fileformat/testing/loaded_scene.h"
#include "tavex/fileformat/testing/rich_scene.h"
#include "tavex/scene/actor/actor.h"

namespace {

TEST(DamagedFiles, NeverBringTheProgramDown) {
    const std::string whole = RichScene();
    std::vector<std::string> lines;
    for (size_t at = 0; at < whole.size();) {
        const size_t end = std::min(whole.find('\n', at), whole.size());
        lines.push_back(whole.substr(at, end - at + 1));
        at = end + 1;
    }
    std::mt19937 random(20260726);
    const auto any = [&](size_t count) { return size_t(random() % count); };
    const char* poison[] = {"}", "{", "-1", "2000000000", "1e39", "nan", "\"", "UNIVERSE", "k", "\\"};
    for (int round = 0; round < 150; ++round) {
        std::vector<std::string> torn = lines;
        for (size_t change = 0; change < 1 + any(12); ++change) {
            const size_t from = any(torn.size()), count = std::min(1 + any(60), torn.size() - from);
            const auto start = torn.begin() + long(from), end = start + long(count);
            const size_t place = any(torn.size());
            switch (any(5)) {
                case 0: torn.erase(start, end); break;
                case 1: {
                    const std::vector<std::string> piece(start, end);
                    torn.insert(torn.begin() + long(place), piece.begin(), piece.end());
                    break;
                }
                case 2: std::swap(torn[from], torn[place]); break;
                case 3: torn[from].resize(any(torn[from].size() + 1)); break;
                default:
                    torn[from].insert(any(torn[from].size() + 1),
                                      " " + std::string(poison[any(std::size(poison))]) + " ");
            }
            if (torn.empty()) torn.push_back("{");
        }
        std::string text;
        for (const std::string& line : torn) text += line;

        SCOPED_TRACE(round);
        LoadedScene loaded(text);
        loaded.scene.UpdateAndSolve();
        LoadedScene again(loaded.Text());
        again.Read(text, kNormalIO | kPoseIO | kFrameRangeIO);
    }
}

// A file on disk for the length of a test.
struct DiskFile {
    explicit DiskFile(const std::string& name) : path(folder.Windows(name)) {}
    const DiskFile& Write(const std::string& text) const {
        EXPECT_TRUE(ReplaceTextFile(path, text));
        return *this;
    }
    host::TemporaryFolder folder;
    std::string path;
};

TEST(DamagedFiles, IncludesEnd) {
    const DiskFile outer("outer.tv3"), inner("inner.tv3");
    const std::string box = "prop box\n{\n}\n";
    const struct {
        const char* what;
        std::string outer, inner;
        const char* complaint;
    } cases[] = {
        {"one file in another", "{\nreadScript " + inner.path + "\n}", "{ " + box + "}", ""},
        {"a file in itself", "{\n" + box + "readScript " + outer.path + "\n}", "{ }", "includes itself"},
        {"two in each other", "{\nreadScript " + inner.path + "\n" + box + "}", "{ readScript " + outer.path + "\n}",
         "includes itself"},
        {"one that is missing", "{\nreadScript C:\\no\\such.tv3\n" + box + "}", "{ }", "such.tv3"},
        {"a device without end", "{\nreadScript C:\\dev\\zero\n" + box + "}", "{ }", "zero"},
        {"one that is no scene", "{\nreadScript " + inner.path + "\n" + box + "}", "prop other\n{ }", "line 1"},
        {"one that is cut off", "{\nreadScript " + inner.path + "\n" + box + "}", "{ prop other\n{ bend 0",
         "ends inside"},
    };
    for (const auto& c : cases) {
        outer.Write(c.outer);
        inner.Write(c.inner);
        LoadedScene loaded;
        EXPECT_EQ(loaded.ReadFile(outer.path), 0) << c.what;
        EXPECT_TRUE(loaded.scene.FindActor("box")) << c.what;
        EXPECT_NE(loaded.Complaints().find(c.complaint), std::string::npos) << c.what << "\n" << loaded.Complaints();
        EXPECT_EQ(loaded.Complaints().empty(), *c.complaint == 0) << c.what << "\n" << loaded.Complaints();
    }
}

TEST(DamagedFiles, AFigureThatIsCutOffLeavesNoPartsBehind) {
    LoadedScene loaded(
        "{ actor UNIVERSE\n{ } actor chest:1\n{ parent UNIVERSE\n} actor head:1\n{ parent chest:1\n}\n"
        "actor hand:2\n{ parent UNIVERSE\n} prop ring\n{ parent hand:2\n}");
    for (const char* part : {"chest:1", "head:1"}) EXPECT_FALSE(loaded.scene.FindActor(part)) << part;
    ASSERT_TRUE(loaded.scene.FindActor("ring"));
    EXPECT_EQ(loaded.scene.FindActor("ring")->parent, loaded.scene.FindActor("hand:2"));
}

TEST(DamagedFiles, AFailedSaveKeepsTheOldFile) {
    const DiskFile file("kept.tv3");
    LoadedScene loaded("{ actor UNIVERSE\n{ } }");
    ASSERT_TRUE(loaded.scene.WriteFile(file.path.c_str()));
    host::SetFileAttributesA(file.path.c_str(), host::FILE_ATTRIBUTE_READONLY);
    EXPECT_FALSE(loaded.scene.WriteFile(file.path.c_str()));
    EXPECT_THAT(loaded.Complaints(), testing::HasSubstr("could not be written"));
    host::SetFileAttributesA(file.path.c_str(), host::FILE_ATTRIBUTE_NORMAL);
    EXPECT_FALSE(loaded.scene.WriteFile("C:\\no such folder\\scene.tv3"));

    LoadedScene again;
    EXPECT_EQ(again.ReadFile(file.path), 0);
    EXPECT_TRUE(again.scene.FindActor("UNIVERSE"));
}

}  // namespace
