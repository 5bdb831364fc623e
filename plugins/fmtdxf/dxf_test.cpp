#include "plugins/fmtdxf/dxf_reader.h"
#include "plugins/kit/suite_acquisition.h"
#include "plugins/testing/test_host.h"

namespace {

using testing::ElementsAre;

struct DxfTest : PlugInTest {
    // Imports while a user reads the alerts and closes them.
    int32_t ImportAnswering(const std::string& text, const std::vector<std::string>& alerts) {
        std::string script;
        for (const std::string& alert : alerts) script += "wait\nexpect text \"" + alert + "\"\nkey escape\n";
        if (!alerts.empty()) host::HostScript(script.c_str());
        folder.Write("file.dxf", text);
        const int32_t result = host.Import(folder.Windows("file.dxf"));
        for (EventRecord event; !host::HostScriptDone();) WaitNextEvent(everyEvent, &event, 1, nullptr);
        EXPECT_EQ(host::HostScriptFailure(), "");
        return result;
    }
};

const std::string kStart = "0\nSECTION\n2\nENTITIES\n", kEnd = "0\nENDSEC\n0\nEOF\n";

std::string Face(int corners, const std::string& more = "") {
    std::string text = "0\n3DFACE\n8\n0\n" + more;
    const char* places[] = {"0\n", "1\n", "2\n", "3\n", "4\n"};
    for (int i = 0; i < corners; ++i)
        text += "10\n" + std::string(places[i]) + "20\n" + (i == 2 ? "5\n" : "0\n") + "30\n0\n";
    return text;
}

TEST_F(DxfTest, WhatIsExportedComesBackTheSame) {
    ASSERT_EQ(host.Export(folder.Windows("scene.dxf")), 0);
    EXPECT_THAT(folder.Read("scene.dxf"),
                testing::StartsWith("0\r\nSECTION\r\n2\r\nENTITIES\r\n0\r\n3DFACE\r\n8\r\n0\r\n62\r\n1\r\n"
                                    "10\r\n-1.000000\r\n20\r\n-1.000000\r\n30\r\n1.000000\r\n11\r\n1.000000\r\n"));
    ASSERT_EQ(host.Import(folder.Windows("scene.dxf")), 0);
    ASSERT_EQ(host.triangles.size(), 14u);
    EXPECT_EQ(host.objects.size(), 2u);
    size_t i = 0;
    for (int object = 0; object < 2; ++object)
        for (const TestFace& face : host.scene[size_t(object)].faces)
            for (size_t last = 2; last < face.corners.size(); ++last, ++i) {
                EXPECT_EQ(host.triangles[i].object, object + 1);
                const size_t corners[] = {0, last - 1, last};
                for (int c = 0; c < 3; ++c)
                    EXPECT_EQ(host.triangles[i].coordinates[c],
                              host.scene[size_t(object)].vertices[size_t(face.corners[corners[c]])]);
            }
}

TEST_F(DxfTest, ReadsFacesOfEveryShape) {
    AcquireSuites(host.head.basicSuite);
    const auto objects = [](const DxfFaces& faces) {
        std::vector<int> numbers;
        for (const ResolvedTriangle& triangle : faces.triangles) numbers.push_back(triangle.object);
        return numbers;
    };
    const DxfFaces shapes = ReadDxfFaces("999\r\na comment\r\n" + kStart + Face(4) + Face(3) + Face(2) + Face(5) +
                                         "0\nLINE\n10\n1\n" + kEnd);
    EXPECT_EQ(shapes.problem, kNoAlert);
    EXPECT_EQ(shapes.triangles.size(), 5u);
    EXPECT_EQ(shapes.triangles[1].coordinates[1], (Vector3{2, 5, 0}));
    EXPECT_THAT(objects(ReadDxfFaces(kStart + Face(3, " 62\n 5\n") + Face(3, "62\n3\n") + Face(3, "62\n-5\n") +
                                     Face(3) + kEnd)),
                ElementsAre(1, 2, 1, 1));
    EXPECT_TRUE(ReadDxfFaces("0\nSECTION\n2\nentities\n" + Face(3) + kEnd).triangles.empty());

    std::string colours = kStart;
    for (int colour = 0; colour < 241; ++colour) colours += Face(3, "62\n" + std::to_string(colour) + "\n");
    const DxfFaces many = ReadDxfFaces(colours + kEnd);
    EXPECT_EQ(many.objects, 240);
    EXPECT_EQ(many.problem, kTooManyColoursAlert);
    EXPECT_EQ(ReadDxfFaces(kStart + Face(3, "62\n257\n") + kEnd).problem, kTooManyColoursAlert);
    ReleaseSuites(host.head.basicSuite);
}

TEST_F(DxfTest, SaysWhatIsWrong) {
    EXPECT_EQ(ImportAnswering("AutoCAD Binary DXF\r\n\x1A", {"is a binary DXF file. Only the text form can be read."}),
              kPlugInCancelled);
    EXPECT_EQ(ImportAnswering(kStart + kEnd, {"holds no 3D faces."}), kPlugInCancelled);
    EXPECT_EQ(ImportAnswering(kStart + Face(3) + "10\nx\n" + kEnd, {"is damaged, or it is no DXF file."}),
              kPlugInCancelled);
    EXPECT_FALSE(host.isImported);
    EXPECT_EQ(ImportAnswering("0\nSECTION\n2\nBLOCKS\n" + Face(3) + "0\nENDSEC\n" + kStart + Face(3) + "x\n" + kEnd,
                              {"have been read as they stand, each once.", "is damaged or ends early."}),
              0);
    EXPECT_EQ(host.triangles.size(), 1u);
    EXPECT_EQ(ImportAnswering(kStart + Face(4) + "0\nENDSEC\n", {"is damaged or ends early."}), 0) << "no EOF";
    EXPECT_EQ(host.triangles.size(), 2u);
}

TEST_F(DxfTest, ExplainsWhyAnExportFails) {
    ExpectFailedExportsToBeExplained("scene.dxf");
}

TEST_F(DxfTest, ReadsTheTextFilesOfEverySystem) {
    for (const std::string lineEnd : {"\n", "\r", "\r\n"}) {
        std::string text = "\xEF\xBB\xBF";
        for (const char c : kStart + Face(3) + kEnd) text += c == '\n' ? lineEnd : std::string(1, c);
        ASSERT_EQ(ImportAnswering(text, {}), 0);
        EXPECT_EQ(host.triangles.size(), 1u);
    }
}

TEST_F(DxfTest, CornersKeepTheirNumbersInWhateverOrderTheyCome) {
    const std::string square =
        "0\n3DFACE\n13\n0\n23\n1\n33\n0\n12\n1\n22\n1\n32\n0\n11\n1\n21\n0\n31\n0\n10\n0\n20\n0\n30\n0\n";
    ASSERT_EQ(ImportAnswering(kStart + square + kEnd, {}), 0);
    ASSERT_EQ(host.triangles.size(), 2u);
    for (const ResolvedTriangle& triangle : host.triangles) EXPECT_EQ(triangle.normals[0], (Vector3{0, 0, 1}));
}

}  // namespace
