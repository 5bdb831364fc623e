// Scenes with one wrong line, and dials with wild values, go through the whole program.

#include <sys/stat.h>

#include "classlib/files.h"
#include "platform/files.h"
#include "tavex/app/output/document_rendering.h"
#include "tavex/app/testing/open_program.h"
#include "tavex/base/offscreen_image.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/dialogs/movie_settings_dialog.h"

namespace {

struct HostileScenes : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        ASSERT_TRUE(document->WriteFile(path.c_str()));
        sound = folder.Read("scene.tv3");
    }

    void Open(const std::string& text) {
        folder.Write("scene.tv3", text);
        OpenScene(path);
    }

    // In place of the first line that begins with the same word.
    std::string With(const std::string& line) const {
        const size_t start = sound.find("\t" + line.substr(0, line.find(' ') + 1));
        EXPECT_NE(start, sound.npos) << line;
        return std::string(sound).replace(start, sound.find('\r', start) - start, "\t" + line);
    }

    void DrawInEveryWay() {
        CGWorldBuffer buffer;
        ASSERT_TRUE(buffer.Create(80, 60, CGWorldBuffer::kWithRenderContext));
        for (const auto style : {PictureStyle::AsDisplayed, PictureStyle::FullRender, PictureStyle::Sketch})
            DrawPicture(*document, buffer, style);
        Do(cmdEvaluateRedraw);
    }

    host::TemporaryFolder folder;
    const std::string path = folder.Windows("scene.tv3");
    std::string sound;
};

TEST_F(HostileScenes, NumbersOutOfRangeAreToldAndBroughtBack) {
    for (const char* line : {"canonType 2147483647", "framesPerSec 0", "framesPerSec 2147483647", "outputWidth 30000",
                             "newWinWidth 2000000000", "newWinHeight -5", "loopEnd 2147483647", "res 1e30",
                             "outputEndFrame 2147483647", "currentFrame 3e38", "lineLength 2000000000"}) {
        SCOPED_TRACE(line);
        Open(With(line));
        EXPECT_EQ(questions, 1);
        const MovieSize size = SizeOfMovie(*document);
        EXPECT_LE(std::max({size.width, size.height, newWinWidth, newWinHeight}), kLargestImageSide);
        EXPECT_GT(StepOfMovie(*document->animController), 0);
    }
}

TEST_F(HostileScenes, WrongRootsAndPathsDoNoHarm) {
    mkfifo(folder.Host("pipe.obj").c_str(), 0600);
    folder.Write("stray.obj", "v 0 0 0\nv 0.3 0 0\nv 0 0.3 0\nf 1 2 3\nf 9 1 2\n");
    const auto withProp = [&](const std::string& file) {
        const std::string prop = "prop odd\r\n{\r\nobjFileGeom 0 0 " + folder.Windows(file) + "\r\n}\r\n";
        return std::string(sound).insert(sound.find("movieInfo"), prop);
    };
    for (const std::string& text : {With("rootActor MAIN_CAMERA"), withProp("pipe.obj"), withProp("stray.obj")}) {
        Open(text);
        EXPECT_EQ(document->rootActor->internalName, "UNIVERSE");
        if (actor* odd = document->FindActor("odd")) document->SelectActor(odd);
        DrawInEveryWay();
    }
    EXPECT_FALSE(host::FileExists(folder.Windows("stray.rsr").c_str()));
}

// A figure brings its meshes in a file that comes with the program.
TEST_F(HostileScenes, AMeshFromElsewhereIsNotAddedToTheProgramsOwn) {
    folder.Write("stray.obj", "v 0 0 0\nv 0.3 0 0\nv 0 0.3 0\nf 1 2 3\n");
    const std::string resources = ProgramFilePath(document->currentFigure->resourceFile);
    const auto bytes = [&] { return host::ReadWholeFile(resources); };
    const auto before = bytes();
    ASSERT_TRUE(before);
    const std::string head = "actor head:1";
    const size_t block = sound.find("{", sound.rfind(head)) + 1;
    const std::string alternate =
        "\r\nalternateGeom odd\r\n{\r\nname odd\r\nobjFile 500 " + folder.Windows("stray.obj") + "\r\n}\r\n";
    Open(std::string(sound).insert(block, alternate));
    Part("head")->SelectAlternateGeometry(1);
    DrawInEveryWay();
    EXPECT_EQ(bytes(), before);
}

TEST_F(HostileScenes, HalfASceneIsToldAndNeverSavedOverItsFile) {
    const std::string withBraceTooMany = std::string(sound).insert(sound.rfind("\nfigure "), "\n\t}\r");
    for (const std::string& half : {sound.substr(0, sound.size() / 2), withBraceTooMany}) {
        Open(half);
        EXPECT_GE(questions, 1);
        EXPECT_FALSE(document->file);
    }
    Open(sound + "\n# {\n");
    EXPECT_EQ(questions, 0) << "a comment behind the end";
    EXPECT_TRUE(document->file);
}

TEST_F(HostileScenes, RevertKeepsTheDocumentWhenItsFileIsGoneOrDamaged) {
    Open(sound);
    SetValue("lShldr", kRotateZId, 40);
    for (const std::string& damaged : {sound.substr(0, sound.size() / 2), std::string("no scene"), std::string()}) {
        questions = 0;
        folder.Write("scene.tv3", damaged);
        if (damaged.empty()) host::DeleteFileA(path.c_str());
        gTavex->RevertDocument();
        ASSERT_EQ(gTavex->document, document);
        EXPECT_EQ(Value("lShldr", kRotateZId), 40);
        EXPECT_EQ(questions, 1) << damaged.size();
    }
}

TEST_F(HostileScenes, WildValuesOnEveryDialAreDrawn) {
    Do(cmdCreateMagnet);
    Do(cmdCreateWave);
    Do(cmdCreateSpotLight);
    const std::vector<actor*> objects(document->actors.begin(), document->actors.end());
    std::vector<actor*> tried = {Part("chest"), Part("lShldr"), Part("hip"), document->currentFigure->root};
    std::ranges::copy_if(objects, std::back_inserter(tried), [&](actor* object) {
        return !object->IsKindOf(kCameraType) || object == document->currentCamera.Get();
    });
    for (actor* object : tried) {
        SCOPED_TRACE(object->internalName);
        std::vector<float> before;
        for (CChannel* channel : object->channels) before.push_back(channel->GetValue());
        for (const float value : {99999999999.0f, -3e38f, 0.0f}) {
            for (CChannel* channel : object->channels) channel->SetValue(value);
            document->UpdateAndSolve();
            DrawInEveryWay();
        }
        for (size_t i = 0; CChannel * channel : object->channels) channel->SetValue(before[i++]);
    }
}

TEST_F(HostileScenes, ASecondPropOfAKindLeavesTheFirstAlone) {
    Do(cmdCreateBox);
    actor* first = gCurrentActor;
    first->FindChannelById(kTranslateXId)->SetValue(0.3f);
    document->dirty = false;
    Do(cmdCreateBox);
    EXPECT_NE(gCurrentActor.Get(), first);
    EXPECT_EQ(first->FindChannelById(kTranslateXId)->GetValue(), 0.3f);
    EXPECT_TRUE(document->dirty);
}

}  // namespace
