// The entry that all plug-ins share, and the tools that they are made with.
#include "macshim/files/open_files.h"
#include "plugins/kit/buffered_file.h"
#include "plugins/kit/dialog_support.h"
#include "plugins/kit/file_path.h"
#include "plugins/kit/memory_pools.h"
#include "plugins/kit/plugin_entry.h"
#include "plugins/kit/rings.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/kit/text_bytes.h"
#include "plugins/kit/tokenizer.h"
#include "plugins/kit/vector_math.h"
#include "plugins/testing/test_host.h"

namespace {

std::string importedFile;

int32_t ReadNothing(const FileFormatMessage& message) {
    importedFile = MakeFilePath(message.file);
    return gSuite3D && gGlobals->importOption1 == 200 ? kPlugInDone : kPlugInBadParameter;
}

}  // namespace

const FileFormat kFileFormat = {
    .fileType = 'OBJ ',
    .textList = 16001,
    .titleItem = 1,
    .extensionItem = 4,
    .registeredName = "Wavefront OBJ",
    .secondType = 'TEXT',
    .importFile = ReadNothing,
    .propertyName = "File Format OBJ",
    .resourceFile = "fmtobj.RSR",
};

namespace {

TEST_F(PlugInTest, RegistersItsFormatAndReadsTheChosenFile) {
    ASSERT_EQ(host.formats.size(), 1u);
    EXPECT_EQ(host.formats[0].fileType, uint32_t('OBJ '));
    EXPECT_EQ(host.formats[0].secondType, uint32_t('TEXT'));
    EXPECT_EQ(host.formats[0].title, "Wavefront OBJ");
    EXPECT_EQ(host.formats[0].extension, "obj");

    const std::string path = folder.Windows("K\xE4se in a box.obj");
    EXPECT_EQ(host.Import(path), 0);
    EXPECT_EQ(importedFile, path);
    EXPECT_EQ(host.Export(path), kPlugInNotImplemented);
    EXPECT_FALSE(gSuite3D || gBlockSuite);  // only during a call

    importedFile = "";
    host.cancelsOptions = true;
    EXPECT_EQ(host.Import(path), kPlugInCancelled);
    EXPECT_EQ(importedFile, "");
}

TEST_F(PlugInTest, DoesWithoutOptionalSuitesButNotWithoutOthers) {
    host.formats.clear();
    host.newestVersions[QnfFileFormatSuite::kName] = 0;
    EXPECT_EQ(host.StartUp(), 0);
    EXPECT_EQ(host.formats.at(0).extension, "");
    host.newestVersions[UserSuite::kName] = 1;
    EXPECT_EQ(host.StartUp(), kPlugInNoSuite);
    EXPECT_EQ(host.Call("AI Startup Plug-in and more"), kPlugInNoSuite);
    EXPECT_EQ(host.Call(kSelectReload), 0);
    EXPECT_EQ(host.formats.size(), 1u);
}

TEST_F(PlugInTest, TellsWhichSuitesItNeeds) {
    const auto acquire = [&](uint32_t vendor, uint32_t key) {
        PropertyMessage message;
        message.vendor = vendor;
        message.key = key;
        host.Call(kSelectAcquireProperty, message);
        const auto* property = static_cast<const PlugInProperty*>(message.property);
        const std::string data =
            property ? std::string(reinterpret_cast<const char*>(property + 1), property->length) : "";
        if (property) host.Call(kSelectReleaseProperty, message);
        return data;
    };
    EXPECT_EQ(acquire('8BIM', 'impt'), "");
    EXPECT_EQ(acquire('ADBE', 'impt').substr(0, 23), std::string("\5\0\0\0\x14\0\0\0AI Block Suite\0", 23));
    EXPECT_EQ(acquire('ADBE', 'expt').size(), 4u + 4 + 28 + 4);
}

TEST_F(PlugInTest, PoolsHandOutEveryBlockOnceAndRefuseStrangeOnes) {
    AcquireSuites(host.head.basicSuite);
    const int before = host.blocksInUse;
    FixedPool* pool = NewFixedPool(20, 3);
    FixedPool* other = NewFixedPool(20, 3);
    std::set<void*> blocks;
    for (int i = 0; i < 10; ++i) {
        void* block = FixedAlloc(pool);
        memset(block, i, 20);
        EXPECT_TRUE(blocks.insert(block).second);
    }
    void* freed = *blocks.begin();
    EXPECT_EQ(FixedFree(other, freed), FreeResult::OfAnotherPool);
    EXPECT_EQ(FixedFree(pool, freed), FreeResult::Freed);
    EXPECT_EQ(FixedFree(pool, freed), FreeResult::NotInUse);
    blocks.erase(freed);
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(blocks.insert(FixedAlloc(pool)).second);
    EXPECT_TRUE(blocks.contains(freed));  // no new memory while there is an old block
    DisposeFixedPool(pool);
    DisposeFixedPool(other);
    EXPECT_EQ(host.blocksInUse, before);
    host.memoryLeft = 10;
    EXPECT_FALSE(NewFixedPool(20, 3));
    ReleaseSuites(host.head.basicSuite);
}

TEST_F(PlugInTest, PoolsJoinWhatComesBack) {
    AcquireSuites(host.head.basicSuite);
    const int before = host.blocksInUse;
    VarPool* pool = NewVarPool(1024, 8);
    EXPECT_FALSE(VarAlloc(pool, 1020));
    for (const bool forwards : {true, false}) {
        void* blocks[] = {VarAlloc(pool, 300), VarAlloc(pool, 301), VarAlloc(pool, 302)};
        for (void*& block : blocks) memset(block, 0xFF, 300);
        ++static_cast<VarHead*>(blocks[1])[-1].useCount;
        for (int i = 0; i < 3; ++i) VarFree(pool, blocks[forwards ? i : 2 - i]);
        EXPECT_EQ(host.blocksInUse, before + 2);
        VarFree(pool, blocks[1]);
        void* whole = VarAlloc(pool, 1000);  // in the same chunk
        ASSERT_TRUE(whole);
        EXPECT_EQ(host.blocksInUse, before + 2);
        VarFree(pool, whole);
    }
    DisposeVarPool(pool);
    EXPECT_EQ(host.blocksInUse, before);
    ReleaseSuites(host.head.basicSuite);
}

TEST_F(PlugInTest, BufferedFilesPatchWhatWasWrittenAndSeekWhenReading) {
    ASSERT_TRUE(InitIO(0));
    PString name(folder.Windows("bytes"));
    Create(name, 0, 'TV3A', 'BINA');
    BufferedFile file;
    file.block.ioNamePtr = name;
    file.block.ioPermssn = kReadWrite;
    ASSERT_EQ(PBOpen(&file.block), noErr);
    InitWrite(&file, 0, 8);
    ASSERT_EQ(file.slotSize, 8192);

    std::string expected(30000, '\0');
    for (size_t i = 0; i < expected.size(); ++i) expected[i] = char(i * 7);
    PutBytes(&file, expected.data(), int32_t(expected.size()));
    EXPECT_EQ(TellWrite(&file), 30000);
    for (const int32_t place : {29000, 8190, 4, 20000, 16384}) {
        SeekWrite(&file, place);
        PutBytes(&file, "PATCH", 5);
        expected.replace(size_t(place), 5, "PATCH");
    }
    SeekWrite(&file, 30000);
    PutBytes(&file, "a\r\nb\n\rlong\n\nend", 15);
    expected += "a\r\nb\n\rlong\n\nend";
    FlushWrite(&file);
    EXPECT_EQ(file.error, noErr);

    InitRead(&file, 1, 8, 10);
    for (const int32_t place : {10, 25000, 24000, 5, 8000}) {
        char bytes[1000];
        SeekRead(&file, place);
        EXPECT_EQ(ReadBytes(&file, bytes, 1000), ReadResult::Done);
        EXPECT_EQ(TellRead(&file), place + 1000);
        EXPECT_TRUE(std::string_view(bytes, 1000) == std::string_view(expected).substr(size_t(place), 1000)) << place;
    }
    SeekRead(&file, 30000);
    char line[8];
    int32_t length = 0;
    for (const char* text : {"a\r", "b\r", "long\r", "\r"}) {
        EXPECT_EQ(ReadLine(&file, line, &length, sizeof line), ReadResult::Done);
        EXPECT_STREQ(line, text);
    }
    EXPECT_EQ(ReadLine(&file, line, &length, 3), ReadResult::TooLong);
    EXPECT_EQ(ReadLine(&file, line, &length, sizeof line), ReadResult::EndInside);
    EXPECT_STREQ(line, "d");
    EXPECT_EQ(ReadBytes(&file, line, 1), ReadResult::AtEnd);
    SeekRead(&file, 30010);
    EXPECT_EQ(ReadBytes(&file, line, 8), ReadResult::EndInside);
    EXPECT_TRUE(SkipBytes(&file, 1));
    PBClose(&file.block);
    EXPECT_EQ(folder.Read("bytes"), expected);
    TermIO();
}

TEST(Tokenizer, ReadsNumbersAsPeopleWriteThem) {
    const struct {
        const char* text;
        bool isNumber;
        int32_t number;
        const char* rest;
    } integers[] = {{"0x1F", true, 31, ""},     {"017", true, 15, ""},  {"019", true, 1, "9"},
                    {"-42 x", true, -42, " x"}, {"-x", false, 0, "-x"}, {"0", true, 0, ""}};
    for (const auto& c : integers) {
        const char* cursor = c.text;
        int32_t number = 0;
        EXPECT_EQ(ParseNumber(cursor, &number), c.isNumber) << c.text;
        EXPECT_EQ(number, c.number) << c.text;
        EXPECT_STREQ(cursor, c.rest);
    }
    const struct {
        const char* text;
        double number;
        int read;
    } reals[] = {{"  -2.5e2", -250, 8},    {"3.", 3, 2},      {"1.5e", 1.5, 4}, {"+.25,", 0.25, 4}, {"1e-3 ", 0.001, 4},
                 {"1e99999", INFINITY, 7}, {"0e99999", 0, 7}, {"abc", 0, 0}};
    for (const auto& c : reals) {
        double number = -1;
        EXPECT_EQ(StringToDouble(c.text, int(strlen(c.text)), &number), c.read) << c.text;
        EXPECT_DOUBLE_EQ(number, c.number) << c.text;
    }
    const char* counted = "-1234";
    int count = 3;
    EXPECT_EQ(ReadCountedInt(counted, count), -12);
    EXPECT_STREQ(counted, "34");
    uint8_t byte = 0;
    EXPECT_TRUE(ReadHexByte(counted, &byte));
    EXPECT_EQ(byte, 0x34);
    EXPECT_FALSE(ReadHexByte(counted, &byte));

    const std::string longWord(70, 'q');
    const char* cursor = longWord.c_str();
    std::string word;
    EXPECT_TRUE(ReadWord(cursor, word, true));
    EXPECT_EQ(word, std::string(62, 'Q'));
    EXPECT_STREQ(cursor, "");
}

TEST(TextBytes, ConvertAndCount) {
    char text[16] = "-1a2";
    EXPECT_EQ(ParseDecimal16(text), -12);
    EXPECT_EQ(CToPInPlace(text)[0], 4);
    EXPECT_STREQ(PToCInPlace(reinterpret_cast<uint8_t*>(text)), "-1a2");
    UpperCaseBytes(text, 4);
    EXPECT_EQ(CharIndex(text, 'A'), 2);
    EXPECT_EQ(CharIndex(text, 'x'), 4);
    EXPECT_EQ(CopyOverC(text, "longer"), text + 5);
    EXPECT_STREQ(text, "long");
    for (const int16_t value : {0, -7, 10000, -32768}) {
        FormatDecimal16(text, value);
        EXPECT_EQ(text, std::to_string(value));
    }
    EXPECT_EQ(FindSetBit("\0\x10", 16, 2), 11);
    EXPECT_EQ(FindSetBit("\0\x10", 16, 12), 16);
    EXPECT_EQ(Rotate16(0x8001, 17), 3);
}

TEST(FileTransforms, TurnPointsWhereFilesWantThem) {
    const auto expectNear = [](const Vector3& a, const Vector3& b) { EXPECT_LT(Length(a - b), 1e-5f); };
    const float quarter = float(kPi / 2);
    expectNear(V3TransformPoint({1, 0, 0}, M4Rotate(2, quarter)), {0, 1, 0});
    expectNear(V3TransformPoint({1, 0, 0}, M4Quaternion(std::sqrt(0.5f), 0, 0, std::sqrt(0.5f))), {0, 1, 0});
    expectNear(V3TransformPoint({2, 0, 0}, M4RotateAboutPoint(2, quarter, {1, 0, 0})), {1, 1, 0});
    expectNear(V3TransformPoint({1, 1, 0}, M4Multiply(M4Translate({5, 0, 0}), M4Scale({2, 3, 4}))), {7, 3, 0});
    expectNear(V3TransformVector({1, 1, 0}, M4Translate({5, 0, 0})), {1, 1, 0});
}

TEST(HandleRings, HoldTogetherWhenANodeMoves) {
    HRingNode nodes[4];
    HRingNode *head = &nodes[0], *first = &nodes[1], *second = &nodes[2];
    HRingInit(&head);
    EXPECT_TRUE(HRingIsEmpty(&head));
    HRingInsertAfter(&head, &second);
    HRingInsertAfter(&head, &first);
    first = &(nodes[3] = std::exchange(nodes[1], {}));
    EXPECT_EQ(HRingCount(&head), 2);
    HRingRemove(&first);
    EXPECT_EQ(head->next, &second);
    EXPECT_EQ(second->previous, &head);
}

TEST_F(PlugInTest, DialogsArePlacedFramedAndAskedForNumbers) {
    constexpr int16_t kDialog = 16200, kButton = 1, kFrame = 2, kNumber = 4;
    const int16_t dialogs = OpenResFile(PString(
        host::WindowsPath(std::filesystem::canonical("/proc/self/exe").replace_filename("test_dialogs.RSR").string())));
    EXPECT_FALSE(NewDialogCentred(kDialog + 1, nullptr, WindowPtr(-1)));
    const DialogPtr dialog = NewDialogAtPercent(kDialog, nullptr, WindowPtr(-1), 25);
    ASSERT_TRUE(dialog);
    ShowWindow(dialog);
    Rect screen, other;
    bool hasOther = true;
    GetScreenBounds(&screen, &other, &hasOther);
    EXPECT_FALSE(hasOther);
    SetPort(dialog);
    Point corner;
    LocalToGlobal(&corner);
    const int top = screen.top + GetMBarHeight();
    EXPECT_EQ(corner.h, (screen.left + screen.right - 200) / 2);
    EXPECT_EQ(corner.v, top + (screen.bottom - top - 120) / 4);

    constexpr int16_t kAlert = 16210;
    CentreAlert(kAlert);
    Rect alert;
    std::memcpy(&alert, *GetResource('ALRT', kAlert), sizeof alert);
    EXPECT_EQ(alert.left, (screen.left + screen.right - 400) / 2);
    EXPECT_EQ(alert.right, alert.left + 400);

    const auto pixel = [](int16_t h, int16_t v) {
        RGBColor colour;
        GetCPixel(h, v, &colour);
        return colour.red + colour.green + colour.blue;
    };
    const int aroundButton = pixel(150, 87);
    DrawTitledFrameItem(dialog, kFrame);
    DrawDefaultButtonOutline(dialog, kButton);
    EXPECT_EQ(pixel(180, 10), 0) << "the frame";
    EXPECT_NE(pixel(17, 10), 0) << "the gap for its title";
    EXPECT_NE(pixel(150, 87), aroundButton);

    int16_t type = 0;
    Handle item = nullptr;
    GetDialogItem(dialog, kNumber, &type, &item, &other);
    const struct {
        const char* text;
        int16_t minimum, maximum;
        std::optional<int16_t> number;
    } cases[] = {{" 42", 0, 100, 42}, {"- 12", 0, 100, {}}, {"- 12", 1, 0, -12},
                 {"12-", 1, 0, {}},   {"", 1, 0, {}},       {"65578", 0, 100, {}}};
    for (const auto& c : cases) {
        SetDialogItemText(item, PString(c.text));
        int16_t number = 0;
        EXPECT_EQ(GetNumericItem(item, &number, c.minimum, c.maximum), c.number.has_value()) << c.text;
        EXPECT_EQ(number, c.number.value_or(0));
    }
    DisposeDialog(dialog);
    CloseResFile(dialogs);
}

}  // namespace
