#include "tavex/app/document/legacy_document_reader.h"

#include "macshim/files/paths_and_volumes.h"
#include "platform/streams.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/arrays.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/fileformat/blocks.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/props/camera.h"
#include "tavex/ui/support/command_numbers.h"

namespace {

constexpr int16_t kDamagedMessage = 66, kOtherLengthMessage = 67;

using File = std::unique_ptr<std::FILE, decltype([](std::FILE* file) { std::fclose(file); })>;

// What stands behind a keyword.
struct Values {
    std::string text;
    float numbers[4] = {};

    int Number() const { return int(numbers[0]); }
    bool IsOn() const { return Number() != 0; }
};

class LegacyScene {
  public:
    // Without a document the file is only looked through.
    LegacyScene(const std::string& path, TUIDoc* document)
        : path(path), document(document), file(host::OpenStream(path.c_str(), "rb")) {}

    bool IsOpen() const { return file != nullptr; }
    bool Read();  // false after a message, or when memory ran out
    int FrameCount() const { return numbersOfParameter - (version > 1.1f ? 3 : 2); }  // 0 or less: it doesn't matter

    std::string Word();  // empty at the end of the file
    std::string RestOfLine();
    bool ReadNumber(float& number);  // what is no number stays unread
    bool PassParameters();

    const std::string& path;
    TUIDoc* const document;
    const File file;
    float version = 1.2f;
    bool hasFigure = false;
    int frames = 0;  // of its parameters, when that is known

  private:
    int Line();

    int numbersOfParameter = 0;  // one for each frame, then the limits
};

std::string LegacyScene::Word() {
    char word[256];
    return std::fscanf(file.get(), "%255s", word) == 1 ? word : "";
}

std::string LegacyScene::RestOfLine() {
    char line[256];
    std::fscanf(file.get(), "%*[ \t]");
    if (std::fscanf(file.get(), "%255[^\r\n]", line) != 1) return {};
    const std::string text = line;
    return text.substr(0, text.find_last_not_of(" \t") + 1);
}

bool LegacyScene::ReadNumber(float& number) {
    const long start = std::ftell(file.get());
    const std::string word = Word();
    char* end = nullptr;
    const float value = std::strtof(word.c_str(), &end);
    const bool isNumber = !word.empty() && *end == 0 && std::isfinite(value);
    if (isNumber)
        number = Bounded(value, kLargestFileNumber);
    else
        std::fseek(file.get(), start, SEEK_SET);
    return isNumber;
}

int LegacyScene::Line() {
    const long place = std::ftell(file.get());
    std::rewind(file.get());
    int line = 1;
    while (std::ftell(file.get()) < place) line += std::fgetc(file.get()) == '\n';
    return line;
}

// The data of an actor: how many parameters it has, and for each a kind, a name and its numbers.
bool LegacyScene::PassParameters() {
    float count = 0, number = 0;
    if (!ReadNumber(count)) {  // props have a line more
        Word();
        RestOfLine();
        if (!ReadNumber(count)) return !std::feof(file.get());
    }
    for (int i = 0; i < int(count); ++i) {
        const std::string kind = Word(), name = Word();
        if (name.empty()) return false;
        if (kind != "PARM") continue;
        int numbers = 0;
        while (ReadNumber(number)) ++numbers;
        if (numbersOfParameter == 0) numbersOfParameter = numbers;
        if (numbers != numbersOfParameter || FrameCount() < 1) return false;
    }
    return true;
}

// ---- The scene ----

bool ReadVersion(LegacyScene& in, const Values& values) {
    in.version = float(std::atof(values.text.c_str()));
    if (in.document) gSceneFileVersion = in.version;
    return true;
}

template <int style>
void SetStyle(TUIDoc& document, const Values&) {
    document.displayStyle = style;
}

template <bool SceneDisplaySettings::*option>
void SetOption(TUIDoc& document, const Values& values) {
    document.display.*option = values.IsOn();
}

template <bool& setting>
void SetDrawing(TUIDoc&, const Values& values) {
    setting = values.IsOn();
}

void SetGround(TUIDoc& document, const Values& values) {
    document.display.groundDisplay = values.IsOn();
    if (actor* ground = document.FindActor("GROUND")) ground->SetVisible(values.IsOn());
}

void UseCamera(TUIDoc& document, const Values& values) {
    const std::string name = DisplayPartName(values.text);
    const std::pair<camera*, int32_t> cameras[] = {{document.mainCamera, cmdMainCamera},
                                                   {document.frontCamera, cmdFrontCamera},
                                                   {document.rightCamera, cmdRightCamera},
                                                   {document.topCamera, cmdTopCamera}};
    for (const auto& [view, command] : cameras)
        if (view && (view->displayName == name || view->HasBaseName(values.text))) return document.DoCommand(command);
}

// The newer format names images in the same lines.
template <bool isBump>
bool ReadMap(LegacyScene& in, const Values& values) {
    if (!in.document) return true;
    SceneReader block(in.document);
    block.OpenText((isBump ? "{ bumpMap " : "{ textureMap ") + values.text + "\n0 0\n}", in.path);
    ReadTextureInfoBlock(block);
    return true;
}

bool ReadAnimation(LegacyScene& in, const Values&) {
    if (in.document) {
        CAnimController& animation = *in.document->animController;
        animation.ReadOldSettings(in.file.get());
        // Whatever length it tells: there are values for so many frames.
        if (in.frames > 0 && !gImportingScene) animation.SetFrameCount(in.frames, false, false);
        return true;
    }
    for (std::string word = in.Word(); !word.empty(); word = in.Word())
        if (word == "END_MOVIE_DATA") return true;
    return false;
}

bool ReadRendererSettings(LegacyScene& in, const Values&) {
    CSceneRenderer passedOver;
    const bool counts = in.document && !gImportingScene && gSceneRenderer;
    return (counts ? *gSceneRenderer : passedOver).ReadHiddenLineData(in.file.get()) == 0;
}

// ---- Actors. The data of one that the scene lacks passes by word for word. ----

bool ReadActor(LegacyScene& in, const Values& values) {
    if (!in.document) return in.PassParameters();
    actor* object = in.document->FindActor(values.text);
    if (!object) return true;
    if (gImportingScene && (object->IsKindOf(kCameraType) || object->IsKindOf(kLightType))) return true;
    // The ground was no prop yet.
    if (object->HasBaseName("GROUND")) return object->actor::ReadOldParameters(in.file.get()) == 0;
    return object->ReadOldParameters(in.file.get()) == 0;
}

actor* AddProp(TUIDoc& document, int kind) {
    constexpr std::pair<int, int> kOldest[] = {
        {4, cmdCreateBall}, {5, cmdCreateCone}, {8, cmdCreateBox}, {12, cmdCreateCane}};
    for (const auto& [number, command] : kOldest)
        if (kind == number) kind = command;
    const Restoring version(gSceneFileVersion, gSceneFileVersion);
    return document.AddBuiltinProp(kind);
}

bool ReadProp(LegacyScene& in, const Values& values) {
    if (!in.document) return in.PassParameters();
    actor* made = AddProp(*in.document, values.Number());
    if (!made) return true;
    made->origin = {0, 0, 0};
    made->endPoint = {0.1f, 0, 0};
    made->orientation = {0, 0, 0};
    return made->ReadOldParameters(in.file.get()) == 0;
}

// ---- Figures ----

// In old figures the abdomen hung on the body itself: the data of the file count from there.
void HangAbdomen(TUIDoc& document, std::string_view parent, bool keepsPlace) {
    actor *abdomen = document.FindActor("abdomen"), *part = document.FindActor(parent);
    if (abdomen && part) abdomen->SetParent(part, {.keepsPlace = keepsPlace});
}

bool ReadFigure(LegacyScene& in, const Values& values) {
    constexpr std::pair<int, int> kFigures[] = {{1077, 1121}, {1081, 1121}, {1078, 1120}, {1079, 1124}, {1080, 1123},
                                                {1082, 1342}, {1102, 1122}, {1103, 1125}, {1104, 1128}, {1217, 1218}};
    int number = 0;
    std::sscanf(values.text.c_str(), "%*s %*d %d", &number);
    const auto* known = std::ranges::find(kFigures, number, &std::pair<int, int>::first);
    if (!in.document || known == std::end(kFigures)) return true;

    TUIDoc& document = *in.document;
    if (std::exchange(in.hasFigure, true)) HangAbdomen(document, "hip", true);
    const Restoring version(gSceneFileVersion, gSceneFileVersion);
    document.DoCommand(known->second);
    if (document.currentFigure) document.currentFigure->SolveChains();
    HangAbdomen(document, "BODY", false);
    return true;
}

// Hands were numbered by the commands that chose them.
template <int firstCommand>
void SetHand(TUIDoc& document, const Values& values) {
    constexpr float kShapes[] = {3, 0, 1, 2, 4};
    const int index = values.Number() - firstCommand;
    if (index < 0 || index >= int(std::size(kShapes))) return;
    constexpr bool isLeft = firstCommand == 1235;
    actor* hand = document.FindActor(isLeft ? "lHand" : "rHand");
    CChannel* shape = hand ? hand->FindChannelByName("handGeom") : nullptr;
    if (shape) shape->SetValue(kShapes[index]);
}

template <float (MaterialRecord::*colour)[4]>
void SetColour(TUIDoc& document, const Values& values) {
    if (document.currentFigure) std::ranges::copy(values.numbers, document.currentFigure->baseMaterial.*colour);
}

template <auto member>
void SetMaterial(TUIDoc& document, const Values& values) {
    if (document.currentFigure) document.currentFigure->baseMaterial.*member = values.numbers[0];
}

// ---- The keywords ----

enum Text { NoText, OneWord, WholeLine };

struct Item {
    std::string_view word;
    Text text;
    int numbers;  // behind the text
    void (*apply)(TUIDoc& document, const Values& values) = nullptr;
    // For those with data of their own; also called while the file is looked through. False: they are damaged.
    bool (*read)(LegacyScene& in, const Values& values) = nullptr;
};

using Display = SceneDisplaySettings;

// Of the scene as a whole: what is added to another has no say in them.
constexpr Item kSettings[] = {
    {"WIDTH_AND_HEIGHT", NoText, 2,
     [](TUIDoc& document, const Values& values) {
         if (values.numbers[0] >= 1 && values.numbers[1] >= 1)
             document.SetAspect(values.Number(), int(values.numbers[1]));
     }},
    {"WIREFRAME_DISPLAY", NoText, 0, SetStyle<kWireframe>},
    {"BACKFACE_DISPLAY", NoText, 0, SetStyle<kWireframe>},
    {"EDGESONLY_DISPLAY", NoText, 0, SetStyle<kEdgesOnly>},
    {"SILHOUETTE_DISPLAY", NoText, 0, SetStyle<kSilhouette>},
    {"HIDLINE_DISPLAY", NoText, 0, SetStyle<kHiddenLine>},
    {"SHADED_DISPLAY", NoText, 0, SetStyle<kFlatShaded>},
    {"SHADEDOUTLINE_DISPLAY", NoText, 0, SetStyle<kShadedOutline>},
    {"CUSTOMRENDERED_DISPLAY", NoText, 0, [](TUIDoc&, const Values&) { gCustomRendered = true; }},
    {"FOURCAMERAS_ON", NoText, 0, [](TUIDoc& document, const Values&) { document.DoCommand(cmdFourViews); }},
    {"CURRENTCAMERA", OneWord, 0, UseCamera},
    {"OPTION_USE_LIMITS", NoText, 1,
     [](TUIDoc& document, const Values& values) { document.SetUseLimits(values.IsOn()); }},
    {"OPTION_BLACK_IN_BG", NoText, 1,
     [](TUIDoc& document, const Values& values) {
         if (values.IsOn()) document.DoCommand(cmdGreenOnBlack);
     }},
    {"OPTION_BG_PIC_ON", NoText, 1, SetOption<&Display::bgPicOn>},
    {"OPTION_HEADGUIDES", NoText, 1, SetOption<&Display::headGuides>},
    {"OPTION_HORIZON", NoText, 1, SetOption<&Display::horizon>},
    {"OPTION_VANISHING", NoText, 1, SetOption<&Display::vanishingLines>},
    {"OPTION_HIPSHOULDER", NoText, 1, SetOption<&Display::hipShoulder>},
    {"OPTION_GROUND", NoText, 1, SetGround},
    {"OPTION_DEPTHCUE", NoText, 1, SetDrawing<gDepthCue>},
    {"OPTION_BOXALWAYS", NoText, 1, SetDrawing<gBoxesAlways>},
    {"OPTION_DRAWNAME", NoText, 1, SetOption<&Display::cameraLabels>},
    {"BACK_GROUND_FILE", WholeLine, 0,
     [](TUIDoc& document, const Values& values) { document.backgroundFile = values.text; }},
};

constexpr Item kContent[] = {
    {"FILE_VERSION", OneWord, 0, nullptr, ReadVersion},
    {"TEXTURE_MAP", WholeLine, 2, nullptr, ReadMap<false>},
    {"BUMP_MAP", WholeLine, 2, nullptr, ReadMap<true>},
    {"MOVIE_DATA", NoText, 0, nullptr, ReadAnimation},
    {"HID_LINE_RESOLVER_DATA", NoText, 0, nullptr, ReadRendererSettings},
    {"ACTOR", OneWord, 0, nullptr, ReadActor},
    {"PROP_TYPE", NoText, 1, nullptr, ReadProp},
    {"FIGURE", WholeLine, 0, nullptr, ReadFigure},

    // Of the figure loaded last.
    {"ORIG_BODY_TYPE", NoText, 1,
     [](TUIDoc& document, const Values& values) {
         if (document.currentFigure) document.currentFigure->origFigureType = values.Number();
     }},
    {"DISPLAY_ON", NoText, 1,
     [](TUIDoc& document, const Values& values) {
         if (document.currentFigure) document.currentFigure->SetDisplayOn(values.IsOn());
     }},
    {"LEFT_HAND_TYPE", NoText, 1, SetHand<1235>},
    {"RIGHT_HAND_TYPE", NoText, 1, SetHand<1240>},
    {"MTL_INFO_KDCOLOR", NoText, 4, SetColour<&MaterialRecord::KdColor>},
    {"MTL_INFO_KSCOLOR", NoText, 4, SetColour<&MaterialRecord::KsColor>},
    {"MTL_INFO_TEXCOLOR", NoText, 4, SetColour<&MaterialRecord::TextureColor>},
    {"MTL_INFO_NS", NoText, 1, SetMaterial<&MaterialRecord::NsExponent>},
    {"MTL_INFO_BUMPSTRENGTH", NoText, 1, SetMaterial<&MaterialRecord::bumpStrength>},
    {"MTL_INFO_TEXTUREINDEX", NoText, 1,
     [](TUIDoc& document, const Values& values) {
         const int index = values.Number();  // one image was put in between the others
         if (document.currentFigure) document.currentFigure->baseMaterial.textureIndex = index > 3 ? index + 1 : index;
     }},
    {"MTL_INFO_BUMPINDEX", NoText, 1, SetMaterial<&MaterialRecord::bumpIndex>},
};

const Item* Find(std::span<const Item> items, std::string_view word) {
    const auto item = std::ranges::find(items, word, &Item::word);
    return item == items.end() ? nullptr : &*item;
}

bool LegacyScene::Read() {
    for (std::string word = Word(); !word.empty() && !gMemoryFailed; word = Word()) {
        const Item *setting = Find(kSettings, word), *item = setting ? setting : Find(kContent, word);
        if (!item) continue;

        Values values;
        if (item->text != NoText) values.text = item->text == OneWord ? Word() : RestOfLine();
        bool isWhole = true;
        for (int i = 0; i < item->numbers && isWhole; ++i) isWhole = ReadNumber(values.numbers[i]);
        if (isWhole && item->read) isWhole = item->read(*this, values);
        if (!isWhole) {
            ShowWarningText(MessageText(kDamagedMessage) + "\n" + path + ", line " + std::to_string(Line()));
            return false;
        }
        if (item->apply && document && !(setting && gImportingScene)) item->apply(*document, values);
    }
    return !gMemoryFailed;
}

}  // namespace

bool IsLegacyScene(const std::string& path) {
    constexpr double kFirstVersionWithBlocks = 2;
    LegacyScene scene(path, nullptr);
    return scene.IsOpen() && scene.Word() == "FILE_VERSION" &&
           std::atof(scene.Word().c_str()) < kFirstVersionWithBlocks;
}

bool TellItIsNoScene(const std::string& path) {
    ShowWarningText("\"" + std::string(NameIn(path)) + "\" is not a scene.");
    return false;
}

bool CanBeOpened(const std::string& path) {
    SceneReader in(nullptr);
    if (!in.OpenSceneFile(path)) return false;
    if (!IsLegacyScene(path)) return in.StartsWithBlock() || TellItIsNoScene(path);
    LegacyScene scene(path, nullptr);
    return scene.IsOpen() && scene.Read();
}

bool TUIDoc::ReadLegacyFile(const std::string& path) {
    LegacyScene whole(path, nullptr);
    if (!whole.IsOpen() || !whole.Read()) return false;

    // The data of actors have a number for each frame.
    const int frames = whole.FrameCount();
    if (!gImportingScene) {
        LoadDefaultScene();
        if (frames > 0) animController->SetFrameCount(frames, false, false);
    } else if (frames > 0 && frames != animController->FrameCount()) {
        ShowWarningText(MessageText(kOtherLengthMessage, path));
        return false;
    }

    LegacyScene scene(path, this);
    scene.frames = frames;
    gSceneFileVersion = scene.version;
    const bool isRead = scene.Read();
    HangAbdomen(*this, "hip", true);
    // The collars were part of the chest.
    for (const char* name : {"scale", "xScale", "yScale", "zScale"})
        for (const char* collar : {"lCollar", "rCollar"}) CopyChannelValue("chest", name, collar, name, 1, -1);
    return isRead;
}
