#include "tavex/fileformat/preferences.h"

#include <gtest/gtest.h>

#include "macshim/memory/memory_manager.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/toolboxui/testing/program.h"
#include "platform/files.h"
#include "tavex/fileformat/scene_writer.h"
#include "tavex/fileformat/testing/program_folder.h"
#include "tavex/scene/globals.h"

namespace {

// The program's texts name the folder and the file.
class Preferences : public ProgramTest {
  protected:
    Preferences() {
        constexpr int kFile = 6, kFolder = 67;
        std::string list = {char(kFolder), 0};
        for (int item = 1; item <= kFolder; ++item) {
            const std::string text = item == kFile ? "settings" : item == kFolder ? "Runtime:prefs" : "~";
            list += char(text.size()) + text;
        }
        SetResLoad(true);
        Str255 name;
        CopyName(folder.Windows("texts.rsr"), name);
        CreateResFile(name);
        texts = OpenResFile(name);
        Handle handle = nullptr;
        PtrToHand(list.data(), &handle, Size(list.size()));
        CopyName("", name);
        AddResource(handle, 'STR#', 2032, name);
        UpdateResFile(texts);
        host::CreateDirectoryA(folder.Windows("Runtime").c_str(), nullptr);
    }
    ~Preferences() override { CloseResFile(texts); }

    std::string FileText() const { return folder.Read("Runtime/prefs/settings"); }

    TestProgramFolder folder;
    const std::string path = folder.Windows("Runtime\\prefs\\settings");
    int16_t texts = -1;
};

TEST_F(Preferences, AreMadeKeptAndMended) {
    PreferencesRecord record;
    record.depthCue = true;
    ReadPreferences(record);
    EXPECT_TRUE(FileText().starts_with("BOUNDING_BOXES 1 \r\nDEPTH_CUE 1 \r\n")) << "the first file holds the defaults";

    ReplaceTextFile(path, "no keys at all\n");
    ReadPreferences(record);
    EXPECT_TRUE(FileText().starts_with("BOUNDING_BOXES"));

    ReplaceTextFile(path,
                    "BOUNDING_BOXES 257 depth_cue 0 BACKGROUND_COLOR 65536 1 2\nMODE_PALETTE_LOC 0 0 "
                    "ANIM_PALETTE_SIZE 100 90 GRAPH_PALETTE_LOC 5 HIER_EDITOR_SIZE");
    const Point graph = record.graphPaletteLoc;
    ReadPreferences(record);
    EXPECT_TRUE(record.boundingBoxes);
    EXPECT_TRUE(record.depthCue) << "keys are written in capitals";
    EXPECT_EQ(record.backgroundColor.red, 0);
    EXPECT_EQ(record.backgroundColor.blue, 2);
    EXPECT_EQ(record.modePaletteLoc.h, 468) << "back on the desktop";
    EXPECT_EQ(record.modePaletteLoc.v, 35);
    EXPECT_EQ(record.animPaletteSize.h, 100);
    EXPECT_EQ(record.animPaletteSize.v, 90);
    EXPECT_EQ(record.graphPaletteLoc.h, graph.h) << "half a place is none";

    record.useVelmUI = false;
    ASSERT_TRUE(WritePreferences(record));
    const std::string text = FileText();
    PreferencesRecord again;
    ReadPreferences(again);
    ASSERT_TRUE(WritePreferences(again));
    EXPECT_EQ(FileText(), text);
    EXPECT_FALSE(again.useVelmUI);
    EXPECT_EQ(again.animPaletteSize.h, 100);
}

TEST_F(Preferences, OfAnotherCopyOfTheProgramStay) {
    const Restoring before(gPreferences, PreferencesRecord());
    ReadPreferences(gPreferences);
    PreferencesRecord others = gPreferences;
    others.launchPreferred = others.depthCue = true;
    ASSERT_TRUE(WritePreferences(others));
    gPreferences.animPaletteSize.h = 700;
    KeepPreferences();
    gPreferences.depthCue = true;  // and back: the last word counts
    KeepPreferences();
    gPreferences.depthCue = false;
    KeepPreferences();

    PreferencesRecord now;
    ReadPreferences(now);
    EXPECT_TRUE(now.launchPreferred);
    EXPECT_FALSE(now.depthCue);
    EXPECT_EQ(now.animPaletteSize.h, 700);
}

}  // namespace
