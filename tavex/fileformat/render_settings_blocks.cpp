// The time line with its movie and sound, the sketch designer's strokes, and the settings of final images.

#include "platform/files.h"
#include "platform/moved_files.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/render/sketch/illustration_parms.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/movie_size.h"
#include "tavex/scene/universe/universe.h"

// ---- movieInfo ----

namespace {

constexpr int16_t kMissingMovieMessage = 26, kMissingSoundMessage = 42;

void ReadFrameCount(SceneReader& in, CAnimController& controller) {
    int32_t count = 0;
    if (!in.Read(count)) return;
    if (count > kLongestAnimation) in.Note("the animation is too long");
    count = std::min(count, kLongestAnimation);
    if (gImportingScene) count = std::max(count, controller.FrameCount());
    controller.SetFrameCount(count, false, false);
}

// Named as images are; the numbers of volume and folder belong to the machine that wrote the file. A file that is
// missing here stays in the scene.
std::string ReadMediaFile(SceneReader& in, int16_t message) {
    const std::string named = in.ReadFilePath();
    int32_t volume = 0, folder = 0;
    in.Read(volume, folder);
    if (named.empty()) return {};
    const std::string path = ProgramFilePath(named);
    if (host::FileExists(path.c_str())) return path;
    const std::string sceneFolder = in.FileName().substr(0, in.FileName().find_last_of('\\') + 1);
    const std::string besideScene = host::FindMovedFile(path, {sceneFolder});
    if (!besideScene.empty()) return besideScene;
    in.NoteMissing(message, path);
    return path;
}

template <auto member>
void StoreMovie(SceneReader& in, CAnimController& controller) {
    in.Read(controller.movie.*member);
}

template <auto member, int32_t least, int32_t greatest>
void StoreMovieWithin(SceneReader& in, CAnimController& controller) {
    in.ReadWithin(controller.movie.*member, least, greatest);
}

template <auto setter>
void PassFrame(SceneReader& in, CAnimController& controller) {
    int32_t frame = 0;
    if (in.ReadWithin(frame, -1, kLongestAnimation)) (controller.*setter)(std::max(frame, 0));
}

constexpr auto kFrameCountKeyword = KeywordTable<CAnimController>({{"numFrames", ReadFrameCount}});
constexpr auto kMovieKeywords = KeywordTable<CAnimController>({
    {"endFrame", Ignore<1>},
    {"loopStart", PassFrame<&CAnimController::SetLoopStart>},
    {"loopEnd", PassFrame<&CAnimController::SetLoopEnd>},
    {"currentFrame",
     [](SceneReader& in, CAnimController& controller) {
         float frame = 0;
         if (in.ReadWithin(frame, 0, kLongestAnimation)) controller.SetCurrentFrame(frame, false, false);
     }},
    {"framesPerSec", StoreWithin<&CAnimController::framesPerSecond, 1, kFastestRate>},
    {"outputWidth", StoreMovieWithin<&MovieSettings::outputWidth, 1, kLargestImageSide>},
    {"outputHeight", StoreMovieWithin<&MovieSettings::outputHeight, 1, kLargestImageSide>},
    {"outputFramesPerSec", StoreMovieWithin<&MovieSettings::outputFramesPerSec, 0, kFastestRate>},
    {"outputStartFrame", StoreMovieWithin<&MovieSettings::outputStartFrame, -1, kLongestAnimation>},
    {"outputEndFrame", StoreMovieWithin<&MovieSettings::outputEndFrame, -1, kLongestAnimation>},
    {"useCustomFramesPerSec", StoreMovie<&MovieSettings::useCustomFramesPerSec>},
    {"renderStyle", StoreMovie<&MovieSettings::renderStyle>},
    {"outputType", StoreMovie<&MovieSettings::outputType>},
    {"res", StoreMovieWithin<&MovieSettings::resolution, 0, 1>},
    {"movieName",
     [](SceneReader& in, CAnimController& controller) { controller.movie.movieName = in.ReadValueLine(); }},
    {"movieFile",
     [](SceneReader& in, CAnimController& controller) {
         controller.backgroundMovie.file = ReadMediaFile(in, kMissingMovieMessage);
     }},
    {"bgMovieOn", [](SceneReader& in, CAnimController& controller) { in.Read(controller.backgroundMovie.shown); }},
    {"soundFile", [](SceneReader& in,
                     CAnimController& controller) { controller.sound.file = ReadMediaFile(in, kMissingSoundMessage); }},
    {"soundMute", [](SceneReader& in, CAnimController& controller) { in.Read(controller.sound.muted); }},
    {"soundStartEnd",
     [](SceneReader& in, CAnimController& controller) {
         for (int32_t* frame : {&controller.sound.startFrame, &controller.sound.endFrame})
             in.ReadWithin(*frame, -kLongestAnimation, kLongestAnimation);
     }},
});

// Of an imported scene only the length counts.
bool ReadMovieKeyword(SceneReader& in, std::string_view word, CAnimController& controller) {
    if (kFrameCountKeyword.Read(in, word, controller)) return true;
    if (!gImportingScene) return kMovieKeywords.Read(in, word, controller);
    in.RestOfLine();
    return true;
}

}  // namespace

void ReadMovieInfoBlock(SceneReader& in) {
    CAnimController& controller = *in.scene->animController;
    ReadBlock(in, controller, ReadMovieKeyword);
    if (!gImportingScene) controller.OpenMedia();
}

void WriteMovieInfo(const CAnimController& controller, SceneWriter& out) {
    const MovieSettings& movie = controller.movie;
    out("\nmovieInfo\n\t{\n\tnumFrames    ", controller.frameCount, "\n\tloopStart    ", controller.loopStart, "\n");
    out("\tloopEnd      ", controller.loopEnd, "\n\tcurrentFrame ", int(controller.currentFrame), "\n");
    out("\tframesPerSec ", controller.framesPerSecond, "\n\toutputWidth ", movie.outputWidth, "\n");
    out("\toutputHeight ", movie.outputHeight, "\n\toutputFramesPerSec ", movie.outputFramesPerSec, "\n");
    out("\toutputStartFrame ", movie.outputStartFrame, "\n\toutputEndFrame ", movie.outputEndFrame, "\n");
    out("\tuseCustomFramesPerSec ", movie.useCustomFramesPerSec, "\n\trenderStyle ", movie.renderStyle, "\n");
    out("\toutputType ", movie.outputType, "\n\tres ", movie.resolution, "\n");
    out("\tmovieName ", Name{movie.movieName}, "\n");
    if (!controller.backgroundMovie.file.empty())
        out("\tmovieFile ", Name{PathForScenes(controller.backgroundMovie.file)}, "\n\t\t0 0\n");
    out("\tbgMovieOn ", controller.backgroundMovie.shown, "\n");
    if (const SoundTrack& sound = controller.sound; !sound.file.empty()) {
        out("\tsoundFile ", Name{PathForScenes(sound.file)}, "\n\t\t0 0\n\tsoundMute ", sound.muted, "\n");
        out("\tsoundStartEnd  ", sound.startFrame, "   ", sound.endFrame, "\n");
    }
    out("\t}\n");
}

// ---- illustrationParms ----

namespace {

constexpr auto kStrokeKeywords = KeywordTable<StrokeParms>({
    {"lineLength", StoreWithin<&StrokeParms::lineLength, 0, 1000>},
    {"density", Store<&StrokeParms::density>},
    {"minRadius", StoreWithin<&StrokeParms::minRadius, 0, 100>},
    {"maxRadius", StoreWithin<&StrokeParms::maxRadius, 0, 100>},
    {"lineRandomness", StoreWithin<&StrokeParms::lineRandomness, 0, 100>},
    {"strokeHeadLength", StoreWithin<&StrokeParms::strokeHeadLength, 0, 100>},
    {"strokeTailLength", StoreWithin<&StrokeParms::strokeTailLength, 0, 100>},
    {"colorRandom", StoreWithin<&StrokeParms::colorRandom, 0, 100>},
    {"crossHatch", StoreWithin<&StrokeParms::crossHatch, 0, 100>},
    {"opacity", StoreWithin<&StrokeParms::opacity, 0, 100>},
    {"totalNormCutOff", Store<&StrokeParms::totalNormCutOff>},
    {"colorSegCutOff", Store<&StrokeParms::colorSegCutOff>},
    {"britenessSegCutOff", Store<&StrokeParms::britenessSegCutOff>},
    {"britenessLoSegCutOff", Store<&StrokeParms::britenessLoSegCutOff>},
    {"coloredLines", Store<&StrokeParms::coloredLines>},
    {"brushStyle", Store<&StrokeParms::brushStyle>},
});

template <StrokeParms IllustrationParms::*strokes>
void ReadStrokeParmsBlock(SceneReader& in, IllustrationParms& parms) {
    ReadBlock(in, parms.*strokes, kStrokeKeywords);
}

constexpr auto kIllustrationKeywords = KeywordTable<IllustrationParms>({
    {"combineGradient", Store<&IllustrationParms::combineGradient>},
    {"thresholdGradient", Store<&IllustrationParms::thresholdGradient>},
    {"combineColor", Store<&IllustrationParms::combineColor>},
    {"overBlack", Store<&IllustrationParms::overBlack>},
    {"autoDensity", Store<&IllustrationParms::autoDensity>},
    {"normalSegCutOff", Store<&IllustrationParms::normalSegCutOff>},
    {"bgStyle", Store<&IllustrationParms::bgStyle>},
    {"useUVspace", Store<&IllustrationParms::useUVspace>},
    {"autoSpacing", StoreWithin<&IllustrationParms::autoSpacing, 0, 100>},
    {"colorBlend", Store<&IllustrationParms::colorBlend>},
    {"liteFactor1", Store<&IllustrationParms::liteFactor1>},
    {"liteFactor2", Store<&IllustrationParms::liteFactor2>},
    {"liteFactor3", Store<&IllustrationParms::liteFactor3>},
    {"coloredLines",
     [](SceneReader& in, IllustrationParms& parms) {
         bool on = false;
         if (in.Read(on)) parms.background.coloredLines = parms.foreground.coloredLines = parms.edge.coloredLines = on;
     }},
    {"fgStrokeParms", ReadStrokeParmsBlock<&IllustrationParms::foreground>},
    {"bgStrokeParms", ReadStrokeParmsBlock<&IllustrationParms::background>},
    {"edgeStrokeParms", ReadStrokeParmsBlock<&IllustrationParms::edge>},
});

void WriteStrokes(SceneWriter& out, std::string_view keyword, const StrokeParms& strokes) {
    out("\t", keyword, "\n\t\t{\n\t\tlineLength ", strokes.lineLength, "\n");
    const std::pair<std::string_view, float> numbers[] = {
        {"density", strokes.density},
        {"minRadius", strokes.minRadius},
        {"maxRadius", strokes.maxRadius},
        {"lineRandomness", strokes.lineRandomness},
        {"strokeHeadLength", strokes.strokeHeadLength},
        {"strokeTailLength", strokes.strokeTailLength},
        {"colorRandom", strokes.colorRandom},
        {"crossHatch", strokes.crossHatch},
        {"opacity", strokes.opacity},
    };
    for (const auto& [name, number] : numbers) out("\t\t", name, " ", SixPlaces{number}, "\n");
    out("\t\ttotalNormCutOff ", strokes.totalNormCutOff, "\n\t\tcolorSegCutOff ", strokes.colorSegCutOff, "\n");
    out("\t\tbritenessSegCutOff ", strokes.britenessSegCutOff, "\n");
    out("\t\tbritenessLoSegCutOff ", strokes.britenessLoSegCutOff, "\n");
    out("\t\tcoloredLines ", strokes.coloredLines, "\n\t\tbrushStyle ", strokes.brushStyle, "\n\t\t}\n");
}

}  // namespace

void ReadIllustrationParmsBlock(SceneReader& in, IllustrationParms& parms) {
    ReadBlock(in, parms, kIllustrationKeywords);
}

void WriteIllustrationParms(const IllustrationParms& parms, SceneWriter& out) {
    out("\nillustrationParms \n\t{\n\tcombineGradient ", parms.combineGradient, "\n");
    out("\tthresholdGradient ", parms.thresholdGradient, "\n\tcombineColor ", parms.combineColor, "\n");
    out("\toverBlack ", parms.overBlack, "\n\tautoDensity ", parms.autoDensity, "\n");
    out("\tnormalSegCutOff ", parms.normalSegCutOff, "\n\tbgStyle ", parms.bgStyle, "\n");
    out("\tuseUVspace ", parms.useUVspace, "\n\tautoSpacing ", SixPlaces{parms.autoSpacing}, "\n");
    out("\tcolorBlend ", SixPlaces{parms.colorBlend}, "\n\tliteFactor1 ", SixPlaces{parms.liteFactor1}, "\n");
    out("\tliteFactor2 ", SixPlaces{parms.liteFactor2}, "\n\tliteFactor3 ", SixPlaces{parms.liteFactor3}, "\n");
    WriteStrokes(out, "fgStrokeParms", parms.foreground);
    WriteStrokes(out, "bgStrokeParms", parms.background);
    WriteStrokes(out, "edgeStrokeParms", parms.edge);
    out("\t}\n");
}

// ---- renderDefaults ----

namespace {

constexpr auto kRenderKeywords = KeywordTable<CSceneRenderer>({
    {"Kd", Store<&CSceneRenderer::Kd>},
    {"Ks", Store<&CSceneRenderer::Ks>},
    {"Ns", Store<&CSceneRenderer::Ns>},
    {"textureStrength", Store<&CSceneRenderer::textureStrength>},
    {"bumpStrength", Store<&CSceneRenderer::bumpStrength>},
    {"antialiasing", Store<&CSceneRenderer::antialiasing>},
    {"useTexture", Store<&CSceneRenderer::useTexture>},
    {"useBump", Store<&CSceneRenderer::useBump>},
    {"castShadows", Store<&CSceneRenderer::castShadows>},
    {"toNewWindow", Store<&CSceneRenderer::toNewWindow>},
    {"renderOver",
     [](SceneReader& in, CSceneRenderer& renderer) {
         const std::string_view word = in.Word();
         renderer.renderOver = word == "bgpic"   ? RenderOver::Picture
                               : word == "black" ? RenderOver::Black
                                                 : RenderOver::Color;
     }},
    {"newWinWidth", [](SceneReader& in, CSceneRenderer&) { in.ReadWithin(newWinWidth, 1, kLargestImageSide); }},
    {"newWinHeight",
     [](SceneReader& in, CSceneRenderer&) {
         // It counts as it stands, but for the size of a new scene, which nobody has chosen. Once the scene is open,
         // the view tells whether it has the same shape.
         const bool isRead = in.ReadWithin(newWinHeight, 1, kLargestImageSide);
         newWinHasOwnShape = isRead && std::minmax({newWinWidth, newWinHeight}) != std::pair(480, 640);
     }},
    {"newWinOwnShape", [](SceneReader& in, CSceneRenderer&) { in.Read(newWinHasOwnShape); }},
    {"newWinDPI", [](SceneReader& in, CSceneRenderer&) { in.ReadWithin(newWinDPI, 1, 100'000); }},
});

}  // namespace

void ReadRenderDefaultsBlock(SceneReader& in) {
    if (gImportingScene || !gSceneRenderer) return in.SkipBlock();
    ReadBlock(in, *gSceneRenderer, kRenderKeywords);
}

void WriteRenderDefaults(const CSceneRenderer& renderer, SceneWriter& out) {
    out("\nrenderDefaults \n\t{\n\tKd ", SixPlaces{renderer.Kd}, "\n\tKs ", SixPlaces{renderer.Ks}, "\n");
    out("\tNs ", SixPlaces{renderer.Ns}, "\n\tantialiasing ", renderer.antialiasing, "\n");
    out("\ttextureStrength ", SixPlaces{renderer.textureStrength}, "\n");
    out("\tbumpStrength ", SixPlaces{renderer.bumpStrength}, "\n\tuseTexture ", renderer.useTexture, "\n");
    out("\tuseBump ", renderer.useBump, "\n\tcastShadows ", renderer.castShadows, "\n");
    out("\trenderOver ", renderer.renderOver == RenderOver::Picture ? "bgpic"
                         : renderer.renderOver == RenderOver::Black ? "black"
                                                                    : "bgcolor");
    const ImageSize size = SizeInNewWindow();
    out("\n\ttoNewWindow ", renderer.toNewWindow, "\n\tnewWinWidth ", size.width, "\n");
    out("\tnewWinHeight ", size.height, "\n\tnewWinDPI ", newWinDPI, "\n");
    if (newWinHasOwnShape) out("\tnewWinOwnShape 1\n");
    out("\t}\n");
}
