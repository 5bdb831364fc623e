// All files here are spelled out by hand: a writer and a reader of one hand could agree on a wrong format.
#include <random>

#include "plugins/fmt3dmf/alerts.h"
#include "plugins/fmt3dmf/export_3dmf.h"
#include "plugins/fmt3dmf/mf3d/input_stream.h"
#include "plugins/fmt3dmf/mf3d/output_stream.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/testing/test_host.h"

namespace {

// Stands in for the user who reads the alerts.
struct {
    std::vector<int> alerts;
    std::vector<std::string> texts;  // in the last of them
    std::function<int16_t(int alert)> answer;
} user;

}  // namespace

void ParamText(ConstStringPtr a, ConstStringPtr b, ConstStringPtr c, ConstStringPtr) {
    user.texts = {std::string(TextOf(a)), std::string(TextOf(b)), std::string(TextOf(c))};
}

int16_t StopAlert(int16_t id, ModalFilterProc) {
    user.alerts.push_back(id);
    return user.answer(id);
}

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const std::string kHeader = "3DMetafile ( 1 0 Normal toc> )\n", kTriangle = "Triangle ( 0 0 0  1 0 0  0 1 0 )\n";
const std::string kBegin = "BeginGroup ( DisplayGroup ( ) )\n", kEnd = "EndGroup ( )\n";

std::string Repeated(const std::string& text, int count) {
    std::string all;
    while (count--) all += text;
    return all;
}

std::string EveryKind() {
    std::ifstream file("tests/data/3dmf/every_kind.3mf", std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The bytes of a binary file.
struct Binary {
    bool isBigEndian = true;

    std::string Number(uint64_t value, int size) const {
        std::string bytes;
        for (int i = 0; i < size; ++i) bytes += char(value >> 8 * (isBigEndian ? size - 1 - i : i));
        return bytes;
    }
    std::string Words(std::initializer_list<uint32_t> words) const {
        std::string bytes;
        for (const uint32_t word : words) bytes += Number(word, 4);
        return bytes;
    }
    std::string Reals(std::initializer_list<float> reals) const {
        std::string bytes;
        for (const float real : reals) bytes += Number(std::bit_cast<uint32_t>(real), 4);
        return bytes;
    }
    std::string Object(uint32_t type, const std::string& body = "") const {
        return Words({type, uint32_t(body.size())}) + body;
    }
    std::string Header(uint64_t toc = 0, int minor = 0) const {
        return Object('3DMF', Number(1, 2) + Number(uint64_t(minor), 2) + Words({0}) + Number(toc, 8));
    }
    std::string Toc(uint64_t next, uint32_t id, uint64_t position) const {
        return Object('toc ', Number(next, 8) + Words({id + 1, ~0u, 0, 12, 1, id}) + Number(position, 8));
    }
    std::string Triangle() const { return Object('trng', Reals({0, 0, 0, 1, 0, 0, 0, 1, 0})); }

    // A green square in a group, and the group once more, moved. The second table of contents names it.
    std::string Scene() const {
        const std::string mesh =
            Object('mesh', Words({4}) + Reals({0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}) + Words({1, 0, 4, 0, 1, 2, 3}));
        const std::string green = Object('cntr', Object('attr') + Object('kdif', Reals({0, 0.5f, 0})));
        const std::string objects =
            Object('bgng', Object('dspg')) + Object('cntr', mesh + Object('what', "odd") + green) + Object('endg') +
            Object('imcc', Reals({1, 0, 0, 0})) + Object('strc', std::string("abcd\0\0\0\0", 8)) +
            Object('trns', Reals({0, 0, 5})) + Object('rfrn', Words({2}));
        const size_t first = Header().size(), tables = first + objects.size();
        return Header(tables) + objects + Toc(tables + Toc(0, 0, 0).size(), 1, 0) + Toc(0, 2, first);
    }
};

struct MetafileTest : PlugInTest {
    MetafileTest() {
        user = {.answer = [](int) -> int16_t { return 1; }};
    }
    ~MetafileTest() override { EXPECT_EQ(host.blocksInUse, 1) << "only the globals stay"; }

    int32_t Import(const std::string& bytes) {
        folder.Write("file.3mf", bytes);
        user.alerts.clear();
        host.isImported = false;
        return host.Import(folder.Windows("file.3mf"));
    }
    void ExpectAt(size_t triangle, int corner, const Vector3& place) {
        const Vector3 found = host.triangles.at(triangle).coordinates[corner];
        EXPECT_LT(Length(found - place), 1e-5f) << triangle << ": " << found.x << " " << found.y << " " << found.z;
    }

    // For calls that do not come through the plug-in's entry.
    template <typename Work>
    auto WithSuites(Work work) {
        AcquireSuites(host.head.basicSuite);
        const auto result = work();
        MF3DFlushBlockCache();
        ReleaseSuites(host.head.basicSuite);
        return result;
    }
    // The first error, and the objects in the other form. Unknown ones stay behind.
    std::pair<int32_t, std::string> Translate(const std::string& bytes, MF3DForm form) {
        folder.Write("from", bytes);
        folder.Write("to");
        const int32_t result = WithSuites([&] {
            return ResultOf([&] {
                std::unique_ptr<MF3DInput> in;
                std::unique_ptr<MF3DOutput> out;
                Check(MF3DOpenInput(folder.Windows("from"), in));
                Check(MF3DOpenOutput(form, folder.Windows("to"), out));
                MF3DObjectPtr object;
                for (MF3DError error; (error = MF3DReadObject(*in, object)) != kMF3DNoMoreObjects;) {
                    Check(error);
                    if (object->type != kMF3DObjUnknown) Check(MF3DWriteObject(*out, *object));
                }
                Check(MF3DClose(std::move(in)));
                Check(MF3DClose(std::move(out)));
            });
        });
        return {result, folder.Read("to")};
    }
};

// ---- The library ----

TEST_F(MetafileTest, ObjectsAreSpelledAsTheFormatSays) {
    const Binary b;
    const struct {
        std::string text, binary;
    } cases[] = {
        {"CString ( \"a\\\"\\n\xFF\" ) \n", b.Object('strc', std::string("a\"\n\xFF\0\0\0\0", 8))},
        {"DisplayGroupState ( Inline | NoBoundingBox ) \n", b.Object('dgst', b.Words({5}))},
        {"Box ( ) \n", b.Object('box ')},
        {"Rotate ( Z 0.1234567 ) \n", b.Object('rott', b.Words({2}) + b.Reals({0.1234567f}))},
        {"SubdivisionStyle ( Constant 2 3 ) \n", b.Object('sbdv', b.Words({0, 2, 3}))},
        {"Unicode ( \n\t5 \n\t0x01020304FF\n\t) \n",
         b.Object('uncd', b.Words({5}) + std::string("\1\2\3\4\xFF\0\0\0", 8))},
        {"MeshCorners ( \n\t1 # nCorners\n\t7 2 3 4 #0 \n\t) \n", b.Object('crnr', b.Words({1, 7, 2, 3, 4}))},
        {"Container ( \n\tAttributeSet ( ) \n\tSurfaceUV ( 1 -2 ) \n\t) \n",
         b.Object('cntr', b.Object('attr') + b.Object('sruv', b.Reals({1, -2})))},
    };
    const std::string header = "3DMetafile ( 1 0 Normal toc> ) \n";
    for (const auto& c : cases) {
        EXPECT_EQ(Translate(header + c.text, MF3DForm::SwappedBinary).second, b.Header() + c.binary) << c.text;
        EXPECT_EQ(Translate(b.Header() + c.binary, MF3DForm::Text).second, header + c.text);
    }
}

TEST_F(MetafileTest, EveryKindPassesThroughAllForms) {
    const auto [result, binary] = Translate(EveryKind(), MF3DForm::Binary);
    ASSERT_EQ(result, 0);
    const std::string text = Translate(Translate(binary, MF3DForm::SwappedBinary).second, MF3DForm::Text).second;
    EXPECT_THAT(text, testing::HasSubstr("7 MF3DLabel_7> Mesh"));
    EXPECT_EQ(Translate(text, MF3DForm::Binary).second, binary);

    user.answer = [](int alert) -> int16_t { return alert == kHolesAlert ? 2 : 1; };
    for (const std::string& file : {EveryKind(), binary, text}) {
        EXPECT_EQ(Import(file), 0);
        EXPECT_THAT(user.alerts, ElementsAre(kPrimitiveAlert, kHolesAlert));
        EXPECT_EQ(host.triangles.size(), 2u + 2 + 2 + 1);
    }
}

TEST_F(MetafileTest, WhatIsWrongHasItsCode) {
    const Binary b;
    const std::pair<std::string, int32_t> cases[] = {
        {"3DM", kMF3DCannotRead},
        {"  # nothing\n", kMF3DNoObjects},
        {"a: b: Box ( )", kMF3DSecondLabel},
        {"a : Box ( )", kMF3DNotFound},
        {"Container ( Box ( )", kMF3DMalformed},
        {"LightData ( True 1 )", kMF3DMalformed},
        {"Point ( 0 nan 0 )", kMF3DMalformed},
        {"PickIDStyle ( 4294967296 )", kMF3DMalformed},
        {"CString ( a )", kMF3DNoOpeningQuote},
        {"Unicode ( 2 0x123 )", kMF3DOddHexDigits},
        {"FillStyle ( 4 )", kMF3DNoSuchKeyword},
        {"Type ( -5 \"a\" ) Type ( -5 \"b\" )", kMF3DBadCustomType},
        {"VertexAttributeSetList ( 2 Include 3 0 1 2 )", kMF3DTooManyIndices},
        {"MeshCorners ( 1 0 0 )", kMF3DCornerWithoutFaces},
        {"TriGrid ( 1 5 )", kMF3DTooFewVertices},
        {"TriGrid ( 65536 65536 )", kMF3DMalformed},
        {"Marker ( 0 0 0  1 0 1  0 0 )", kMF3DEmptyImage},
        {"EndGroup ( )", kMF3DNoOpenGroup},
        {Repeated("BeginGroup ( ", 100000) + Repeated(")", 100000), kMF3DMalformed},
        {b.Header() + b.Object('pnt ', b.Reals({0, 0, 0, 0})), kMF3DBodyNotUsedUp},
        {b.Header() + b.Object('cntr', b.Words({'attr', 4})), kMF3DLargerThanContainer},
        {b.Header() + b.Words({'mesh', 0xFFFFFFF0}), kMF3DCannotRead},
        {b.Header() + b.Object('txpm', b.Words({1, 65536, 65536, 32, 3, 0, 0})), kMF3DMalformed},
        {b.Header(24) + b.Triangle(), kMF3DMalformed},
        {b.Header(24) + b.Toc(24, 1, 0), kMF3DMalformed},  // names itself
    };
    for (const auto& [file, error] : cases)
        EXPECT_EQ(Translate(file, MF3DForm::Text).first, error) << file.substr(0, 60);
}

// ---- Import ----

TEST_F(MetafileTest, BinaryFilesOfBothByteOrdersOpen) {
    for (const bool isBigEndian : {true, false}) {
        ASSERT_EQ(Import(Binary{isBigEndian}.Scene()), 0);
        EXPECT_THAT(user.alerts, IsEmpty());
        ASSERT_EQ(host.triangles.size(), 4u);
        ExpectAt(1, 2, {0, 1, 0});
        ExpectAt(3, 2, {0, 1, 5});
        EXPECT_EQ(host.triangles[3].normals[0], (Vector3{0, 0, 1}));
        EXPECT_EQ(host.triangles[3].photometry, 2) << "the group once more";
        EXPECT_EQ(host.photometries.at(0).colour, 0x00FF00u);
        EXPECT_EQ(host.photometries.at(0).diffuse, 0.5f);
    }
}

TEST_F(MetafileTest, TransformsMoveWhatFollowsThemInTheirGroup) {
    const std::string quarter = "Rotate ( Z 1.5707963 )";
    const std::pair<std::string, Vector3> cases[] = {
        // where the corner 1 0 0 ends up
        {kBegin + quarter + kBegin + "Translate ( 2 0 0 )" + kTriangle + kEnd + kEnd, {0, 3, 0}},
        {"Translate ( 2 0 0 ) Scale ( 3 3 3 )" + kTriangle, {5, 0, 0}},
        {kBegin + quarter + kEnd + kTriangle + quarter, {1, 0, 0}},
        {"Quaternion ( 0.7071068 0 0.7071068 0 )" + kTriangle, {0, 0, -1}},
        {"RotateAboutPoint ( Z 3.1415927  2 0 0 )" + kTriangle, {3, 0, 0}},
        {"RotateAboutAxis ( 0 0 0  1 1 0  3.1415927 )" + kTriangle, {0, 1, 0}},
        {"Matrix ( 0 2 0 0  1 0 0 0  0 0 1 0  7 8 9 1 )" + kTriangle, {7, 10, 9}},
        {"BeginGroup ( Container ( DisplayGroup ( ) DisplayGroupState ( Inline ) ) )" + kTriangle + kEnd, {1, 0, 0}},
    };
    for (const auto& [objects, place] : cases) {
        SCOPED_TRACE(objects);
        ASSERT_EQ(Import(kHeader + objects), 0);
        ExpectAt(0, 1, place);
    }
}

TEST_F(MetafileTest, AttributesReachTheVerticesThatTheirListNames) {
    const std::string sets =
        "Container ( AttributeSet ( ) SurfaceUV ( 1 0 ) ) Container ( AttributeSet ( ) ShadingUV ( 2 0 ) )";
    const std::pair<std::string, std::array<float, 3>> cases[] = {
        {"VertexAttributeSetList ( 3 Exclude 0 )" + sets, {1, 2, 0}},
        {"VertexAttributeSetList ( 3 Exclude 1 1 )" + sets, {1, 0, 2}},
        {"VertexAttributeSetList ( 3 Include 2 2 0 )" + sets, {2, 0, 1}},
        {"VertexAttributeSetList ( 3 Include 2 9 1 )" + sets, {0, 2, 0}},
        {"VertexAttributeSetList ( 3 Exclude 0 ) SurfaceUV ( 1 0 ) Normal ( 1 0 0 )", {0, 0, 0}},
        {"MeshCorners ( 2  2 1 0  1 1 5 )" + sets, {0, 0, 1}},
        {"MeshCorners ( 3  0 1 0  1 1 0  2 1 0 ) Container ( AttributeSet ( ) Normal ( 0 0 1 ) )" + sets, {0, 1, 2}},
    };
    for (const auto& [list, u] : cases) {
        ASSERT_EQ(
            Import(kHeader + "Container ( Mesh ( 3  0 0 0  1 0 0  0 1 0  1 0  3 0 1 2 ) Container ( " + list + ") )"),
            0);
        for (size_t i = 0; i < 3; ++i) EXPECT_EQ(host.triangles.at(0).textureCoordinates[i].u, u[i]) << list;
    }
}

TEST_F(MetafileTest, ShapesBecomeTrianglesAndGroupsMaterials) {
    ASSERT_EQ(
        Import(kHeader + kTriangle + "Container ( TriGrid ( 2 3  0 0 0 1 0 0 2 0 0  0 1 0 1 1 0 2 1 0 ) )" +
               "Mesh ( 3  0 0 0  1 0 0  0 1 0  1 0  3 0 1 3 ) Unheard ( of ( 1 ) )" +
               Repeated(kBegin + kTriangle + "DiffuseColor ( 0.2 0.1 0 )" + kEnd, 300) + kBegin +
               "DiffuseColor ( 0.2 0.1 0 )" + kTriangle + kBegin + kEnd + "DiffuseColor ( 0 0 1 )" + kTriangle + kEnd),
        0);
    EXPECT_EQ(host.triangles.size(), 1u + 4 + 300 + 2);
    ExpectAt(1, 1, {1, 1, 0});  // the diagonals take turns
    ExpectAt(3, 1, {2, 0, 0});
    ExpectAt(3, 2, {1, 1, 0});
    ASSERT_EQ(host.photometries.size(), 3u) << "groups of the same colours share one where there are too many";
    EXPECT_EQ(host.photometries[0].diffuse, 0.6f);
    EXPECT_EQ(host.photometries[1].colour, 0xFF7F00u);
    EXPECT_EQ(host.photometries[1].diffuse, 0.2f);
    EXPECT_EQ(host.triangles.back().photometry, 3) << "the colour of one group stays with it";

    const std::string green = kBegin + kTriangle + "DiffuseColor ( 0 1 0 )" + kEnd;
    ASSERT_EQ(Import(kHeader + green + green), 0);
    EXPECT_EQ(host.photometries.size(), 2u) << "as long as there is room each group has its own";
}

TEST_F(MetafileTest, OtherFilesAreLookedForBesideThisOneOnly) {
    const auto naming = [](int id, const std::string& path) {
        return kHeader + "Container ( Reference ( " + std::to_string(id) + " ) MacintoshPath ( \"" + path + "\" ) )";
    };
    folder.Write("part.3mf", Binary().Scene());
    EXPECT_EQ(Import(naming(0, "Disk:Models:part.3mf") + Repeated(kTriangle, 1000)), 0);
    EXPECT_EQ(host.triangles.size(), 1004u);
    EXPECT_EQ(Import(naming(2, "part.3mf")), 0);
    EXPECT_EQ(host.triangles.size(), 2u);

    const host::TemporaryFolder elsewhere;
    elsewhere.Write("secret", kHeader + kTriangle);
    for (const std::string& path : {elsewhere.Host("secret"), std::string("file.3mf"), std::string("..")}) {
        EXPECT_EQ(Import(naming(0, path)), kPlugInCancelled) << path;
        EXPECT_THAT(user.alerts, ElementsAre(kReferenceAlert));
    }
}

TEST_F(MetafileTest, TheUserIsToldAndDecides) {
    const Binary b;
    const std::string damaged = b.Header() + b.Object('cntr', b.Object('nrml') + b.Triangle()) + b.Triangle();
    const std::string holes = kHeader + "Mesh ( 3  0 0 0  1 0 0  0 1 0  1 1  3 0 1 2  -3 0 2 1 )" + kTriangle;
    const std::string circle = kHeader + "g:" + kBegin + "Reference ( 1 ) Reference ( 1 )" + kEnd +
                               "toc: TableOfContents ( x> 2 -1 0 12 1  1 g> )";
    std::string colourful;
    for (int i = 0; i < 240; ++i)
        colourful += kBegin + kTriangle + "DiffuseColor ( 0 0 " + std::to_string(i / 240.0) + " )" + kEnd;
    const struct {
        std::string file;
        int16_t button;
        std::vector<int> alerts;
        size_t triangles;  // 0: nothing is imported
    } cases[] = {
        {"no metafile", 1, {kNoMetafileAlert}, 0},
        {kHeader + "Box ( ) Torus ( )", 1, {kPrimitiveAlert, kNoShapesAlert}, 0},
        {kHeader + kTriangle + "Box ( )", 2, {kPrimitiveAlert}, 0},
        {damaged, 1, {kDamagedObjectAlert}, 0},
        {damaged, 2, {kDamagedObjectAlert}, 2},
        {damaged, 0, {kDamagedObjectAlert}, 0},
        {kHeader + "Container ( Point ( 1 x ) " + kTriangle + ")", 2, {kDamagedObjectAlert}, 1},
        {kHeader + Repeated("Container ( Point ( 1 x ) )", 9) + kTriangle, 2, {kDamagedObjectAlert}, 1},
        {b.Header() + b.Triangle() + b.Triangle().substr(0, 20), 2, {kDamagedObjectAlert}, 1},
        {b.Header() + b.Triangle() + "\r\n", 1, {}, 1},
        {holes, 1, {kHolesAlert}, 1},
        {holes, 2, {kHolesAlert}, 2},
        {b.Header(0, 6) + b.Header(0, 6) + b.Triangle(), 1, {kNewVersionAlert}, 1},
        {b.Header(0, 6) + b.Triangle(), 2, {kNewVersionAlert}, 0},
        {b.Header(0, 6) + b.Object('tmsh', b.Words({1, 2, 3})), 1, {kNewVersionAlert, kNewerShapesAlert}, 0},
        {"3DMetafile ( 0 9 Normal toc> )" + kTriangle, 2, {kOldVersionAlert}, 0},
        {kHeader + Repeated(kBegin, 31) + kTriangle, 1, {}, 1},
        {kHeader + Repeated(kBegin, 32) + kTriangle, 1, {kTooDeepAlert}, 0},
        {kHeader + colourful, 1, {kTooManyMaterialsAlert}, 0},
        {kHeader + kTriangle + "PixmapTexture ( 1 1 2 16 RGB16 0 0 0x0000 )", 1, {kPixelSizeAlert}, 0},
        {kHeader + kTriangle + "Reference ( 3 )", 1, {kReferenceAlert}, 0},
        {kHeader + "r: Reference ( 1 ) TableOfContents ( x> 2 -1 0 12 1  1 r> )", 1, {kReferenceAlert}, 0},
        {circle, 1, {kTooDeepAlert}, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        user.answer = [&](int) { return c.button; };
        EXPECT_EQ(Import(c.file), c.triangles ? kPlugInDone : kPlugInCancelled);
        EXPECT_EQ(user.alerts, c.alerts);
        EXPECT_EQ(host.isImported ? host.triangles.size() : 0, c.triangles);
    }
    Import(damaged);
    EXPECT_THAT(user.texts, ElementsAre("3", "nrml", "file.3mf"));
    host.memoryLeft = 40;
    EXPECT_EQ(Import(holes), kPlugInCancelled);
    EXPECT_THAT(user.alerts, ElementsAre(kNoMemoryAlert));
}

// Whatever is done to a file, and whatever the user answers: the import ends, and gives a prop or a reason.
TEST_F(MetafileTest, DamagedFilesEndWithAMessageOrAProp) {
    const std::string originals[] = {EveryKind(), Translate(EveryKind(), MF3DForm::SwappedBinary).second,
                                     Binary{false}.Scene()};
    const std::string pieces[] = {std::string(4, '\xFF'),
                                  std::string(4, '\0'),
                                  "\x7F\xFF\xFF\xFF",
                                  "(",
                                  ")",
                                  "\"",
                                  "#",
                                  ":",
                                  "-",
                                  "4294967295",
                                  "1e38",
                                  "cntr",
                                  "bgng",
                                  "endc",
                                  "endg",
                                  "rfrn"};
    const char* const wanted = getenv("FUZZ_ROUNDS");
    std::mt19937 random(26);
    user.answer = [&](int alert) {
        return int16_t(random() % 8 ? 1 + (alert == kDamagedObjectAlert) : 1 + random() % 2);
    };
    for (int round = 0; round < (wanted ? atoi(wanted) : 1500); ++round) {
        std::string file = originals[round % 3];
        for (size_t changes = 1 + random() % 4; changes > 0 && !file.empty(); --changes) {
            const size_t place = random() % file.size(), word = place / 4 * 4;
            const std::string& piece = pieces[random() % std::size(pieces)];
            switch (random() % 8) {
                case 0: file.resize(place); break;
                case 1: file.erase(word, random() % 10 * 4); break;
                case 2: file.insert(word, file.substr(random() % file.size() / 4 * 4, random() % 30 * 4)); break;
                case 3:
                case 4: file.replace(word, piece.size(), piece); break;
                default: file[place] = char(file[place] ^ 1 << random() % 8);
            }
        }
        const int32_t result = Import(file);
        ASSERT_EQ(host.isImported, result == kPlugInDone) << round;
        ASSERT_TRUE(host.isImported || !user.alerts.empty()) << round;
        ASSERT_EQ(host.blocksInUse, 1) << round;
    }
}

// ---- Export ----

TEST_F(MetafileTest, WhatIsExportedComesBackTheSame) {
    const std::string path = folder.Windows("scene.3mf");
    const std::vector<ResolvedTriangle> exported = WithSuites([&] {
        ExportHeader header{.useMaterials = 1};
        std::vector<ResolvedTriangle> triangles(14);
        gSuite3D->BeginExport(&header);
        for (int i = 0; i < 14; ++i) gSuite3D->GetTriangle(i, &triangles[size_t(i)]);
        return triangles;
    });
    for (const MF3DForm form : {MF3DForm::Binary, MF3DForm::SwappedBinary, MF3DForm::Text}) {
        ASSERT_EQ(WithSuites([&] { return Export3dmf(path, form); }), 0);
        ASSERT_EQ(host.Import(path), 0);
        ASSERT_EQ(host.triangles.size(), exported.size());
        for (size_t i = 0; i < exported.size(); ++i) {
            const bool isSecond = exported[i].object == 2;  // red as the sides of the first, but a group of its own
            EXPECT_EQ(host.triangles[i].photometry, isSecond ? 3 : exported[i].photometry);
            for (int c = 0; c < 3; ++c) {
                ExpectAt(i, c, exported[i].coordinates[c]);
                EXPECT_LT(Length(host.triangles[i].normals[c] - exported[i].normals[c]), 1e-6f);
                if (exported[i].object == 2) continue;  // it has no texture
                EXPECT_EQ(host.triangles[i].textureCoordinates[c].u, exported[i].textureCoordinates[c].u);
                EXPECT_EQ(host.triangles[i].textureCoordinates[c].v, exported[i].textureCoordinates[c].v);
            }
        }
        EXPECT_EQ(host.photometries.at(1).colour, 0x00FF00u);
        EXPECT_EQ(host.photometries.at(1).specular, 0.4f);
    }
}

TEST_F(MetafileTest, AnExportIsLittleEndianWithAGroupForEachMesh) {
    host.scene = {host.scene[1]};
    host.scene[0].faces[0].corners = {1, 2, 3};
    ASSERT_EQ(host.Export(folder.Windows("scene.3mf")), 0);
    const Binary b{.isBigEndian = false};
    const std::string mesh =
        b.Object('mesh', b.Words({4}) + b.Reals({2, 0, 0, 3, 0, 0, 3, 1, 0, 2, 1, 0}) + b.Words({1, 0, 3, 1, 2, 3}));
    const std::string normal = b.Object('cntr', b.Object('attr') + b.Object('nrml', b.Reals({0, 0, 1})));
    const std::string corners =
        b.Object('cntr', b.Object('crnr', b.Words({3, 1, 1, 0, 2, 1, 0, 3, 1, 0})) + Repeated(normal, 3));
    const std::string colours = b.Object(
        'cntr', b.Object('attr') + b.Object('kdif', b.Reals({0.6f, 0, 0})) + b.Object('kspc', b.Reals({0.4f, 0, 0})));
    EXPECT_EQ(folder.Read("scene.3mf"), b.Header() + b.Object('bgng', b.Object('dspg')) +
                                            b.Object('cntr', mesh + corners + colours) + b.Object('endg'));
}

TEST_F(MetafileTest, TexturesGoOutAndComeInWhereTheProgramHasThem) {
    host.texture = {.width = 1, .height = 1, .rowBytes = 4, .pixelSize = 32, .pixelType = 3, .pixels = "ABCD"};
    ASSERT_EQ(host.Export(folder.Windows("scene.3mf")), 0);
    ASSERT_EQ(host.Import(folder.Windows("scene.3mf")), 0);
    EXPECT_THAT(host.textureMaps, ElementsAre(1, 2)) << "the two materials of the first object";
}

TEST_F(MetafileTest, AnExportThatFailsLeavesTheOldFile) {
    const auto expectOldFile = [&](std::vector<int> alerts) {
        user.alerts.clear();
        EXPECT_EQ(host.Export(folder.Windows("scene.3mf")), kPlugInCancelled);
        EXPECT_EQ(user.alerts, alerts);
        EXPECT_EQ(folder.Read("scene.3mf"), "old");
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Host()), {}), 1);
    };
    folder.Write("scene.3mf", "old");
    host.cancelled = true;
    expectOldFile({});
    host.cancelled = false;

    {
        const FullDisk full;
        expectOldFile({kNotWrittenAlert});
    }
    EXPECT_EQ(user.texts.at(1), "The disk is full.");

    host.scene[1].vertices[0].x = NAN;
    expectOldFile({});
    EXPECT_THAT(host.messages, ElementsAre(testing::HasSubstr("extreme value")));
}

TEST_F(MetafileTest, RetainedObjectsAreWrittenInPlaceOfTheScene) {
    const Binary b{.isBigEndian = false};
    const std::string objects = b.Triangle() + b.Object('type', b.Words({uint32_t(-3)}) + std::string("abc\0", 4)) +
                                b.Object(uint32_t(-3), "data") + b.Object('rfrn', b.Words({1}));
    const size_t toc = b.Header().size() + objects.size();
    host.skipsOptions = true;  // their dialog switches it off
    ASSERT_EQ(Import(b.Header(toc) + objects + b.Toc(0, 1, 24)), 0);
    ASSERT_EQ(host.Export(folder.Windows("again.3mf")), 0);
    EXPECT_EQ(folder.Read("again.3mf"),
              b.Header(toc) + objects + b.Object('toc ', b.Words({0, 0, 2, uint32_t(-4), 1, 16, 1, 1, 24, 0, 'trng'})));
    FileCloseMessage message;
    message.retained = host.retainedList;
    host.Call(kSelectFileClose, message);
}

}  // namespace
