#include <random>

#include "macshim/files/open_files.h"
#include "macshim/memory/memory_manager.h"
#include "macshim/resources/open_resource_files.h"
#include "macshim/resources/resource_manager.h"
#include "macshim/session.h"
#include "macshim/testing/pascal_string.h"
#include "macshim/utilities/toolbox.h"
#include "platform/testing/temporary_folder.h"

namespace {

std::span<const uint8_t> Bytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}
std::string Text(const std::vector<uint8_t>& bytes) {
    return {bytes.begin(), bytes.end()};
}

constexpr uint8_t kCompressed = 1;

// A file as another program may have written it.
std::string SmallFile() {
    resfile::Item items[] = {
        {.type = 'TEXT', .id = 1, .name = "First", .data = Bytes("one")},
        {.type = 'STR#', .id = 128, .data = Bytes(std::string_view("\0\2\1a\1b", 6))},
        {.type = 'TEXT', .id = -2, .attributes = resPreload | kCompressed, .data = Bytes("two")},
    };
    resfile::Header header;
    header.systemArea[5] = 42;
    return Text(*resfile::Write(items, header));
}

class Resources : public ::testing::Test {
  protected:
    host::TemporaryFolder folder;
    Resources() { SetResLoad(1); }
    ~Resources() override {
        CloseAllResourceFiles();
        CloseAllFiles();
        MemoryShutdown();
    }

    int16_t Open(const std::string& name) { return OpenResFile(PString(folder.Windows(name))); }
    static std::string TextOf(Handle handle) {
        return handle ? std::string(*handle, static_cast<size_t>(GetHandleSize(handle))) : "(none)";
    }
    static Handle HandleOf(std::string_view text) {
        Handle handle;
        PtrToHand(text.data(), &handle, static_cast<Size>(text.size()));
        return handle;
    }
    void Add(std::string_view text, ResType type, int16_t id, std::string_view name = "") {
        AddResource(HandleOf(text), type, id, PString(name));
        EXPECT_EQ(ResError(), noErr);
    }
};

TEST_F(Resources, AreFoundByNumberNameAndIndex) {
    folder.Write("a.rsr", SmallFile());
    ASSERT_GE(Open("a.rsr"), 0) << ResError();
    EXPECT_EQ(TextOf(GetResource('TEXT', 1)), "one");
    EXPECT_EQ(TextOf(GetNamedResource('TEXT', PString("First"))), "one");
    EXPECT_EQ(TextOf(Get1IndResource('TEXT', 2)), "two");
    EXPECT_EQ(Count1Types(), 2);
    EXPECT_EQ(Count1Resources('TEXT'), 2);
    EXPECT_EQ(**GetResource('STR#', 128), 2) << "numbers come in the machine's order";

    int16_t id;
    ResType type;
    PString name("?");
    GetResInfo(GetResource('TEXT', 1), &id, &type, name);
    EXPECT_EQ(name.View(), "First");
    EXPECT_EQ(type, ResType{'TEXT'});
    EXPECT_EQ(GetResource('TEXT', 3), nullptr);
    EXPECT_EQ(ResError(), resNotFound);
    EXPECT_EQ(Get1Resource('TEXT', 3), nullptr);
    EXPECT_EQ(ResError(), noErr);

    SetResLoad(0);
    const Handle empty = GetResource('TEXT', 1);
    ReleaseResource(empty);
    const Handle again = GetResource('TEXT', 1);
    EXPECT_EQ(GetHandleSize(again), 0);
    EXPECT_EQ(SizeRsrc(again), 3);
    LoadResource(again);
    EXPECT_EQ(TextOf(again), "one");
}

TEST_F(Resources, ASearchGoesFromTheCurrentFileToOlderOnes) {
    folder.Write("old.rsr", SmallFile());
    CreateResFile(PString(folder.Windows("new.rsr")));
    EXPECT_EQ(folder.Read("new.rsr").size(), resfile::kSmallestFile);
    const int16_t old = Open("old.rsr"), fresh = Open("new.rsr");
    Add("newer", 'TEXT', 1);
    EXPECT_EQ(TextOf(GetResource('TEXT', 1)), "newer");
    EXPECT_EQ(TextOf(GetResource('TEXT', -2)), "two");
    EXPECT_EQ(HomeResFile(GetResource('TEXT', -2)), old);
    EXPECT_EQ(Get1Resource('TEXT', -2), nullptr);
    EXPECT_EQ(CountResources('TEXT'), 3);
    UseResFile(old);
    EXPECT_EQ(TextOf(GetResource('TEXT', 1)), "one");
    UseResFile(999);
    EXPECT_EQ(ResError(), resFNotFound);
    EXPECT_EQ(CurResFile(), old);
    EXPECT_EQ(Open("NEW.rsr"), fresh) << "a file is opened once";
    EXPECT_NE(UniqueID('TEXT'), 1);
}

TEST_F(Resources, ChangesAreWrittenAndEverythingElseIsKept) {
    folder.Write("a.rsr", SmallFile());
    const int16_t file = Open("a.rsr");
    const Handle first = GetResource('TEXT', 1), list = GetResource('STR#', 128);
    PtrAndHand(" more", first, 5);
    ChangedResource(first);
    SetResInfo(first, 7, PString("Renamed"));
    RemoveResource(GetResource('TEXT', -2));
    Add("new", 'Mine', 1, "x");
    AddResource(first, 'TEXT', 9, nullptr);
    EXPECT_EQ(ResError(), addResFailed) << "it is a resource already";
    ChangedResource(list);
    UpdateResFile(file);
    EXPECT_EQ(ResError(), noErr);
    EXPECT_EQ(GetResource('TEXT', 7), first) << "what is loaded stays valid";
    EXPECT_EQ(**list, 2) << "and in the machine's order";
    const std::string updated = folder.Read("a.rsr");
    CloseResFile(file);
    EXPECT_EQ(folder.Read("a.rsr"), updated);
    EXPECT_EQ(updated[16 + 5], 42);

    Open("a.rsr");
    EXPECT_EQ(TextOf(GetNamedResource('TEXT', PString("Renamed"))), "one more");
    EXPECT_EQ(TextOf(GetResource('Mine', 1)), "new");
    EXPECT_EQ(GetResource('TEXT', -2), nullptr);
    EXPECT_EQ((*GetResource('STR#', 128))[3], 'a');
    // 3 blocks, 3 types, 3 references, "Renamed" and "x", back to back.
    EXPECT_EQ(updated.size(), 256u + (4 + 8) + (4 + 6) + (4 + 3) + 28 + 2 + 3 * 8 + 3 * 12 + 8 + 2);
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Host()), {}), 1) << "no temporary file is left";
}

TEST_F(Resources, AnUnchangedFileKeepsItsBytesAndAFailedSaveTheOldFile) {
    const std::string before = SmallFile() + "trailing bytes";
    folder.Write("a.rsr", before);
    int16_t file = Open("a.rsr");
    GetResource('TEXT', 1);
    CloseResFile(file);
    EXPECT_EQ(folder.Read("a.rsr"), before);

    // The block of one resource claims to be longer than the file: the others are readable, but saving would lose it.
    std::string damaged = SmallFile();
    damaged[256 + 3] = 100;
    folder.Write("a.rsr", damaged);
    file = Open("a.rsr");
    EXPECT_EQ(TextOf(GetResource('TEXT', -2)), "two");
    EXPECT_EQ(GetHandleSize(GetResource('TEXT', 1)), 0);
    EXPECT_EQ(ResError(), mapReadErr);
    Add("new", 'TEXT', 5);
    UpdateResFile(file);
    EXPECT_EQ(ResError(), mapReadErr);
    CloseResFile(file);
    EXPECT_EQ(folder.Read("a.rsr"), damaged);

    // No room for the new file.
    folder.Write("b.rsr", SmallFile());
    file = Open("b.rsr");
    Add(std::string(0x1000000, 'x'), 'TEXT', 5);
    Add("behind what the map can reach", 'TEXT', 6);
    UpdateResFile(file);
    EXPECT_EQ(ResError(), mapReadErr);
    EXPECT_EQ(folder.Read("b.rsr"), SmallFile());
}

TEST_F(Resources, ReadOnlyFilesRefuseChanges) {
    folder.Write("a.rsr", SmallFile());
    const int16_t file = OpenRFPerm(PString(folder.Windows("a.rsr")), 0, 1);
    const Handle first = GetResource('TEXT', 1);
    ChangedResource(first);
    WriteResource(first);
    EXPECT_EQ(ResError(), mapReadErr);
    EXPECT_TRUE(GetResFileAttrs(file) & mapReadOnly);
    EXPECT_EQ(Open("a.rsr"), file);
    EXPECT_FALSE(GetResFileAttrs(file) & mapReadOnly) << "opened for writing now";
    CloseResFile(file);

    host::SetFileAttributesA(folder.Windows("a.rsr").c_str(), host::FILE_ATTRIBUTE_READONLY);
    Open("a.rsr");
    Add("new", 'TEXT', 5);
    CloseResFile(CurResFile());
    EXPECT_EQ(ResError(), wrPermErr);
    EXPECT_EQ(folder.Read("a.rsr"), SmallFile());
}

TEST_F(Resources, WhatWasNeverWrittenOutlivesItsRelease) {
    folder.Write("a.rsr", SmallFile());
    const int16_t file = Open("a.rsr");
    Add(std::string_view("\1\0\3new", 6), 'STR#', 5);
    Str255 text;
    for (int round = 0; round < 2; ++round) {
        GetIndString(text, 5, 1);
        EXPECT_EQ(::TextOf(text), "new") << "round " << round;
    }
    Add("cut", 'CURS', 1);
    Add("cut", 'crsr', 1);
    UpdateResFile(file);
    for (const ResType type : {ResType('CURS'), ResType('crsr')}) ReleaseResource(GetResource(type, 1));
    EXPECT_EQ(GetResAttrs(GetResource('TEXT', -2)) & kCompressed, kCompressed) << "rewritten with all that it said";
}

TEST_F(Resources, HandlesBelongToTheirFileUntilTheyAreDetached) {
    folder.Write("a.rsr", SmallFile());
    const int16_t file = Open("a.rsr");
    const Handle detached = GetResource('TEXT', 1), kept = GetResource('TEXT', -2);
    DetachResource(detached);
    EXPECT_NE(GetResource('TEXT', 1), detached);
    DisposeHandle(kept);  // the file lets it go, too
    EXPECT_EQ(TextOf(GetResource('TEXT', -2)), "two");
    ReleaseResource(detached);
    EXPECT_EQ(ResError(), resAttrErr);
    HPurge(GetResource('TEXT', -2));
    PurgeHandles(1000);
    EXPECT_EQ(TextOf(GetResource('TEXT', -2)), "two") << "read again after it was purged";
    CloseResFile(file);
    EXPECT_EQ(TextOf(detached), "one");
    EXPECT_EQ(HomeResFile(detached), -1);
}

TEST_F(Resources, RefuseHeadersAndMapsThatCannotBeTrue) {
    const struct {
        const char* what;
        size_t at;
        std::string_view bytes;
    } cases[] = {
        {"data elsewhere", 0, {"\0\0\2\0", 4}},      {"map beyond the file", 4, "\x7F\0\0\0"},
        {"more data than file", 8, {"\0\1\0\0", 4}}, {"map too long", 12, {"\0\0\2\0", 4}},
        {"map of no length", 12, {"\0\0\0\0", 4}},
    };
    for (const auto& c : cases) {
        std::string file = SmallFile();
        file.replace(c.at, c.bytes.size(), c.bytes);
        folder.Write("a.rsr", file);
        EXPECT_EQ(Open("a.rsr"), -1) << c.what;
        EXPECT_EQ(ResError(), mapReadErr) << c.what;
    }
    folder.Write("a.rsr", "short");
    EXPECT_EQ(Open("a.rsr"), -1);
    EXPECT_NE(ResError(), noErr);
    EXPECT_EQ(Open("missing.rsr"), -1);
    EXPECT_EQ(ResError(), fnfErr);
}

TEST_F(Resources, TypesThatHaveNoneLeftDoNoHarm) {
    std::string file = SmallFile();
    const size_t types = file.size() - (2 + 2 * 8 + 3 * 12 + 6);
    file.replace(types + 2 + 8 + 4, 2, "\xFF\xFF");  // the count of 'STR#', less one
    folder.Write("a.rsr", file);
    ASSERT_GE(Open("a.rsr"), 0);
    EXPECT_EQ(TextOf(GetResource('TEXT', 1)), "one");
    EXPECT_EQ(Count1Resources('STR#'), 0);
}

std::string Damage(std::string file, size_t mapAt, std::mt19937& random) {
    for (size_t changes = 1 + random() % 4; changes > 0; --changes) {
        const size_t at = random() % 3 ? mapAt + random() % (file.size() - mapAt) : random() % file.size();
        file[at] = static_cast<char>(random() % 2 ? random() : random() % 4 * 85);
    }
    file.resize(file.size() - (random() % 8 ? 0 : random() % 100));
    return file;
}

TEST_F(Resources, AnyDamageGivesAnErrorOrASoundFile) {
    std::mt19937 random(3);
    const std::string sound = SmallFile();
    const size_t mapAt = sound.size() - (28 + 2 + 2 * 8 + 3 * 12 + 6);
    for (int round = 0; round < 30000; ++round) {
        const std::string damaged = Damage(sound, mapAt, random);
        // Copied to a block of its own, so that the sanitizer sees a read behind its end.
        const std::vector<uint8_t> map(damaged.begin() + static_cast<ptrdiff_t>(std::min(mapAt, damaged.size())),
                                       damaged.end());
        resfile::ReadHeader(Bytes(damaged), damaged.size());
        const auto read = resfile::ReadMap(map);
        ASSERT_LE(read ? read->resources.size() : 0, map.size() / 12);
    }
    for (int round = 0; round < 200; ++round) {
        folder.Write("a.rsr", Damage(sound, mapAt, random));
        const int16_t file = Open("a.rsr");
        if (file < 0) {
            ASSERT_NE(ResError(), noErr);
            continue;
        }
        for (ResType type : {'TEXT', 'STR#'})
            for (int16_t i = 1; i <= std::min<int16_t>(Count1Resources(type), 5); ++i) Get1IndResource(type, i);
        Add("x", 'Fuzz', 99);
        UpdateResFile(file);
        const bool saved = ResError() == noErr;
        CloseAllResourceFiles();
        if (!saved) continue;
        ASSERT_GE(Open("a.rsr"), 0);
        ASSERT_EQ(TextOf(Get1Resource('Fuzz', 99)), "x");
        CloseAllResourceFiles();
    }
}

TEST(ByteOrder, SwapsEachTypeThereAndBackWithinItsBytes) {
    constexpr ResType kTypes[] = {'ALRT', 'CMAP', 'CNTL', 'DITL', 'DLOG', 'INTL', 'MBAR', 'MENU', 'PAT#', 'PICT',
                                  'Styl', 'WIND', 'acur', 'cicn', 'clut', 'pltt', 'ppat', 'vers', 'TEXT', 'none'};
    std::mt19937 random(4);
    for (int round = 0; round < 4000; ++round) {
        const ResType type = kTypes[random() % std::size(kTypes)];
        const size_t size = random() % 400;
        const std::unique_ptr<uint8_t[]> data(new uint8_t[size]);  // the sanitizer watches its ends
        for (size_t i = 0; i < size; ++i) data[i] = static_cast<uint8_t>(random() % 3 ? 0 : random());
        const std::vector<uint8_t> before(data.get(), data.get() + size);
        MSH_ByteSwap(1, type, 0, static_cast<int32_t>(size), data.get());
        // Damaged counts may lead to the same bytes twice; whole resources come back as they were.
        if (type == 'cicn' || type == 'ppat') continue;
        MSH_ByteSwap(0, type, 0, static_cast<int32_t>(size), data.get());
        ASSERT_TRUE(std::equal(before.begin(), before.end(), data.get())) << type;
    }

    uint8_t menu[] = {0, 128, 0, 1, 0, 2, 0, 0, 0, 3, 1, 2, 3, 4, 'x'};
    MSH_ByteSwap(1, 'MENU', 128, sizeof menu, menu);
    EXPECT_EQ(menu[0], 128);
    EXPECT_EQ(menu[10], 4);
    EXPECT_EQ(menu[14], 'x');
    host::RECT rect;
    const Rect source = {10, 20, -30, 40};
    MSH_ConvMRtoWR(&source, &rect);
    EXPECT_EQ(rect, (host::RECT{20, 10, 40, -30}));
}

}  // namespace
