#include "platform/movies.h"
#include "platform/testing/full_disk.h"
#include "tavex/app/document/ui_anim_controller.h"
#include "tavex/app/testing/open_program.h"

namespace {

struct MovieMaking : OpenProgram {
    void SetUp() override {
        OpenProgram::SetUp();
        document->animController->SetFrameCount(12, false, false);
        MovieSettings& movie = document->animController->movie;
        movie.outputWidth = 200, movie.outputHeight = 150;
        movie.outputStartFrame = 0, movie.outputEndFrame = 11;
    }

    void Make(const std::string& afterwards = "") {
        const std::string replaces = std::filesystem::exists(path) ? "press \"Yes\"\n" : "";
        host::HostScript("wait dialog \"Save the movie\"\nfile \"" + path + "\"\n" + replaces +
                         "wait dialog \"Compression\"\nkey return\n" + afterwards);
        questions = 0;
        static_cast<TUIAnimController&>(*document->animController).WriteAviMovie();
        EXPECT_EQ(host::HostScriptFailure(), "");
    }
    int Frames() const {
        const auto movie = host::MovieReader::Open(host::WindowsPath(path).c_str());
        return movie ? movie->Info().frames : 0;
    }

    host::TemporaryFolder folder;
    const std::string path = folder.Host("film.avi");
};

}  // namespace

TEST_F(MovieMaking, WhateverEndsAMovieKeepsWhatThereIs) {
    {
        const host::FullDisk disk(20'000);
        Make();
    }
    EXPECT_EQ(questions, 1) << "the user has to know";
    const int before = Frames();
    EXPECT_GT(before, 1);
    EXPECT_LT(before, 12);

    {
        const host::FullDisk disk(1000);
        Make();
    }
    EXPECT_EQ(questions, 1);
    EXPECT_EQ(Frames(), before) << "nothing could take its place";
    MovieSettings& movie = document->animController->movie;
    for (const int32_t renderedOrSketched : {1, 2}) {
        const Restoring large(movie, {.outputWidth = 2000, .outputHeight = 1500, .renderStyle = renderedOrSketched});
        Make("key escape\n");
        EXPECT_EQ(questions, 0);
        EXPECT_EQ(Frames(), before) << "the user gave up before the first frame was done";
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Host()), {}), 1);

    Make();
    EXPECT_EQ(Frames(), 12);
}
