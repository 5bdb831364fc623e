#include "platform/host_names.h"

#include "platform/files.h"
#include "platform/testing/temporary_folder.h"

namespace host {
namespace {

TEST(HostNames, EachLeadsBackToItsOwnFile) {
    const std::string longName(250, 'l');
    const std::string names[] = {"Сцена.tv3",  "Улица.tv3", "日本語.tv3", "Łódź",   "Café.tv3",
                                 "a\\b.tv3",   "12:30.tv3", "what?.tv3",  "x*",     "\xFF\xFE.x",
                                 "\xFE\xFF.x", "end.",      "end",        " end",   "фото.джпг",
                                 ".скрыт",     "😀.tv3",     "two\nlines", longName, WindowsName("Сцена.tv3")};
    const TemporaryFolder folder;
    for (const std::string& name : names) folder.Write(name, name);

    std::multiset<std::string> found;
    WIN32_FIND_DATAA entry;
    const HANDLE search = FindFirstFileA(folder.Windows("*").c_str(), &entry);
    do {
        if (entry.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) continue;
        found.insert(ReadWholeFile(folder.Windows(entry.cFileName)).value_or("not read"));
        EXPECT_EQ(folder.Read(HostSpelling(entry.cFileName)), ReadWholeFile(folder.Windows(entry.cFileName)));
    } while (FindNextFileA(search, &entry));
    FindClose(search);
    EXPECT_EQ(found, std::multiset<std::string>(std::begin(names), std::end(names)));
    EXPECT_EQ(WindowsName("Café.tv3"), "Caf\xE9.tv3");
}

TEST(HostNames, AStandInOfAnEarlierRunIsFoundAndNamesNewFilesAfterItsStem) {
    const TemporaryFolder folder;
    folder.Write("Тело 2.obj", "mesh");
    const std::string stored = folder.Windows("2~1863b2jeuv");  // as a scene has it: nothing here has made it yet
    EXPECT_EQ(ReadWholeFile(stored + ".obj"), "mesh");
    for (const std::string ending : {".rsr", "_0001.png"}) {
        EXPECT_TRUE(ReplaceWholeFile(stored + ending, "beside"));
        EXPECT_EQ(folder.Read("Тело 2" + ending), "beside");
    }
}

TEST(HostNames, TheUserReadsTheHostsPaths) {
    const std::string path = WindowsPath("/home/josé/Документы/a b.tv3");
    EXPECT_EQ(ShownText("\"" + path + "\" is not in C:\\."), "\"/home/josé/Документы/a b.tv3\" is not in /.");
    EXPECT_EQ(ShownText("a\\b ~0123456789"), "a\\b ~0123456789");
}

}  // namespace
}  // namespace host
