#include "tavex/fileformat/display_names.h"

#include <map>

#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/fileformat/name_table_data.h"

namespace {

constexpr std::string_view kMaterials[] = {
    "Preview", "belt",     "bone",      "buckle",  "button",      "buttons",    "claws",  "eyeBall",
    "eyeBrow", "eyeBrows", "eyeSocket", "feet",    "fingerNails", "footPads",   "fur",    "hair",
    "hairTie", "hide",     "hooves",    "inmouth", "innerEar",    "innerMouth", "iris",   "jacket",
    "jaket",   "joint",    "laces",     "lashes",  "lips",        "mane",       "nails",  "nails_F",
    "nails_H", "nipples",  "nose",      "off",     "pants",       "pupil",      "pupils", "shirt",
    "shoe",    "shoe1",    "shoe2",     "shoes",   "shoestripe",  "shorts",     "skin",   "socks",
    "souls",   "stick",    "tail",      "teeth",   "tie",         "toeNails",   "tongue", "whiskers"};
constexpr std::string_view kClothMaterials[] = {"bands", "skirt", "soles"};  // item 57 is the name of all others

constexpr std::string_view kBodyParts[] = {"BODY",   "head",     "neck",  "chest",  "abdomen",  "hip",
                                           "lThigh", "lShin",    "lFoot", "rThigh", "rShin",    "rFoot",
                                           "lShldr", "lForeArm", "lHand", "rShldr", "rForeArm", "rHand"};
constexpr std::string_view kCameras[] = {"MAIN_CAMERA", "SIDE_CAMERA", "TOP_CAMERA", "FRONT_CAMERA"};
constexpr std::string_view kLights[] = {"LIGHT1", "LIGHT2", "LIGHT3"};
constexpr std::string_view kChannels[] = {"taper",     "twist", "side-side",  "bend",   "scale",  "xScale", "yScale",
                                          "zScale",    "xrot",  "yrot",       "zrot",   "xtran",  "ytran",  "ztran",
                                          "focal",     "pitch", "yaw",        "roll",   "RED",    "GREEN",  "BLUE",
                                          "INTENSITY", "turn",  "front-back", "dollyX", "dollyY", "dollyZ"};
constexpr std::string_view kMaps[] = {"No Bump",    "Male Muscle Bump",    "Female Muscle Bump",
                                      "No Texture", "Male Muscle Texture", "Female Muscle Texture"};
constexpr std::string_view kFigureNames[] = {"Figure", "Untitled"};

// An alternative is read as its main name, but never written.
struct SceneName {
    std::string_view internalName;
    int16_t list, item;
    bool alternative = false;
};
constexpr SceneName kSceneNames[] = {
    {"lCollar", 1024, 19},
    {"rCollar", 1024, 20},
    {"jaw", 1024, 21},
    {":figures:maleCommon.include", 2032, 53, true},
    {":Runtime:figures:maleCommon.include", 2032, 53},
    {":figures:figureCommon.include", 2032, 54, true},
    {":Runtime:figures:figureCommon.include", 2032, 54},
    {":figures:defaultMaterial", 2032, 55, true},
    {":Runtime:figures:defaultMaterial", 2032, 55},
    {"UNIVERSE", 1026, 10},
    {"GROUND", 1026, 9},
    {"Right Leg", 1036, 1},
    {"rightLeg", 1036, 1, true},
    {"Left Leg", 1036, 2},
    {"leftLeg", 1036, 2, true},
    {"Right Arm", 1036, 3},
    {"Left Arm", 1036, 4},
    {"hand type", 1028, 42},
    {"BreastSize", 1028, 43},
    {"originX", 1028, 44},
    {"originY", 1028, 45},
    {"originZ", 1028, 46},
    {"fatness", 1028, 47},
    {"figureHair", 1028, 48},
    {":scripts:tavex1SetTemplate", 2032, 43, true},
    {":Runtime:scripts:tavex1SetTemplate", 2032, 43},
};

// Texts that stand for no internal name, and what they say without resources.
struct PlainText {
    int16_t list, item;
    std::string_view text;
};
constexpr PlainText kPlainTexts[] = {
    {1030, 4, "None"}, {1030, 5, "No Figure"}, {1030, 6, "No Element"}, {1030, 3, "Render"}};

using Place = std::pair<int16_t, int16_t>;  // list, item

void Add(std::vector<BuiltinName>& names, std::span<const std::string_view> words, int16_t list, int16_t item = 1) {
    for (std::string_view word : words) names.push_back({std::string(word), list, item++});
}

void AddHandShapes(std::vector<std::string>& names, std::string_view side) {
    for (int shape = kFirstHandShape; shape <= kLastHandShape; ++shape)
        for (std::string_view set : kHandSets)
            names.push_back(":Runtime:Geometries:" + std::string(set) + ":" + std::string(side) + "HandShape_" +
                            std::to_string(shape) + ".obj");
}

std::map<Place, std::string>& Texts() {
    static std::map<Place, std::string> texts = [] {
        std::map<Place, std::string> internal;
        for (const auto* names : {&BuiltinNames(), &MaterialNames(), &StandardNames()})
            for (const BuiltinName& name : *names) internal[{name.list, name.item}] = name.internalName;
        for (const SceneName& name : kSceneNames)
            if (!name.alternative) internal[{name.list, name.item}] = name.internalName;
        for (const PlainText& text : kPlainTexts) internal[{text.list, text.item}] = text.text;
        return internal;
    }();
    return texts;
}

// One look-up for each name: what came out is never looked up again.
class Conversion {
  public:
    void Add(std::string_view internalName, int16_t list, int16_t item, bool alternative = false) {
        const std::string& text = DisplayText(list, item);
        toDisplay.emplace(internalName, text);
        if (!alternative) toInternal.emplace(text, internalName);
    }
    void Add(const std::vector<BuiltinName>& names) {
        for (const BuiltinName& name : names) Add(name.internalName, name.list, name.item);
    }
    const std::string* Display(std::string_view name) const { return Find(toDisplay, name); }
    const std::string* Internal(std::string_view name) const { return Find(toInternal, name); }

  private:
    using Words = std::map<std::string, std::string, std::less<>>;
    static const std::string* Find(const Words& words, std::string_view name) {
        const auto found = words.find(name);
        return found == words.end() ? nullptr : &found->second;
    }
    Words toDisplay, toInternal;
};

struct Conversions {
    Conversion builtin, material, standard, scene;
    Conversions() {
        builtin.Add(BuiltinNames());
        material.Add(MaterialNames());
        standard.Add(StandardNames());
        for (const SceneName& name : kSceneNames) scene.Add(name.internalName, name.list, name.item, name.alternative);
    }
};

std::unique_ptr<Conversions>& Made() {
    static std::unique_ptr<Conversions> made;
    if (!made) made = std::make_unique<Conversions>();
    return made;
}

std::string Or(const std::string* found, std::string_view otherwise) {
    return found ? *found : std::string(otherwise);
}

}  // namespace

const std::vector<BuiltinName>& BuiltinNames() {
    static const std::vector<BuiltinName> names = [] {
        std::vector<std::string> words;
        words.insert(words.end(), std::begin(kNamesBeforeLeftHands), std::end(kNamesBeforeLeftHands));
        AddHandShapes(words, "l");
        words.insert(words.end(), std::begin(kNamesBetweenHands), std::end(kNamesBetweenHands));
        AddHandShapes(words, "r");
        words.insert(words.end(), std::begin(kNamesAfterRightHands), std::end(kNamesAfterRightHands));
        std::vector<BuiltinName> rows;
        for (size_t i = 0; i < words.size(); ++i)
            rows.push_back(i < 3 ? BuiltinName{words[i], 1025, int16_t(12 + i)}
                                 : BuiltinName{words[i], 3020, int16_t(i - 2)});
        return rows;
    }();
    return names;
}

const std::vector<BuiltinName>& MaterialNames() {
    static const std::vector<BuiltinName> names = [] {
        std::vector<BuiltinName> rows;
        Add(rows, kMaterials, 3021);
        Add(rows, kClothMaterials, 3021, 58);
        return rows;
    }();
    return names;
}

const std::vector<BuiltinName>& StandardNames() {
    static const std::vector<BuiltinName> names = [] {
        std::vector<BuiltinName> rows;
        Add(rows, kBodyParts, 1024);
        Add(rows, kCameras, 1025);
        Add(rows, kLights, 1027);
        Add(rows, kChannels, 1028);
        Add(rows, kMaps, 2029);
        Add(rows, kFigureNames, 1030);
        return rows;
    }();
    return names;
}

void LoadDisplayNames() {
    for (auto& [place, text] : Texts()) {
        std::string loaded = GetIndexedString(place.first, place.second);
        if (place == Place{2032, 43} && !loaded.empty() && (loaded.back() == '\n' || loaded.back() == '\r'))
            loaded.pop_back();
        if (!loaded.empty()) text = std::move(loaded);
    }
    Made().reset();
}

const std::string& DisplayText(int16_t list, int16_t item) {
    static const std::string none;
    const auto found = Texts().find({list, item});
    return found == Texts().end() ? none : found->second;
}

std::string DisplayPartName(std::string_view name) {
    return Or(Made()->standard.Display(name), name);
}
std::string InternalPartName(std::string_view name) {
    return Or(Made()->standard.Internal(name), name);
}
std::string DisplayMaterialName(std::string_view name) {
    return Or(Made()->material.Display(name), name);
}
std::string InternalMaterialName(std::string_view name) {
    return Or(Made()->material.Internal(name), name);
}
std::string DisplayNameFromInternal(std::string_view name) {
    return Or(Made()->builtin.Display(name), name);
}
std::string InternalNameFromDisplay(std::string_view name) {
    return Or(Made()->builtin.Internal(name), name);
}
std::string DisplayPathFromInternal(std::string_view name) {
    const std::string* found = Made()->scene.Display(name);
    return found ? *found : DisplayNameFromInternal(name);
}
std::string InternalPathFromDisplay(std::string_view name) {
    const std::string* found = Made()->scene.Internal(name);
    return found ? *found : InternalNameFromDisplay(name);
}
