#include "tools/mkcontent/sketch_presets.h"

#include <fstream>
#include <stdexcept>
#include <variant>

#include "tavex/render/sketch/illustration_parms.h"
#include "tools/mkcontent/text.h"

namespace {

// A setting of a record, as the keyword of its line.
template <typename Record>
struct Setting {
    const char* keyword;
    std::variant<float Record::*, int32_t Record::*, bool Record::*> field;
};

const Setting<StrokeParms> kStrokes[] = {
    {"lineLength", &StrokeParms::lineLength},
    {"density", &StrokeParms::density},
    {"minRadius", &StrokeParms::minRadius},
    {"maxRadius", &StrokeParms::maxRadius},
    {"lineRandomness", &StrokeParms::lineRandomness},
    {"strokeHeadLength", &StrokeParms::strokeHeadLength},
    {"strokeTailLength", &StrokeParms::strokeTailLength},
    {"colorRandom", &StrokeParms::colorRandom},
    {"crossHatch", &StrokeParms::crossHatch},
    {"opacity", &StrokeParms::opacity},
    {"totalNormCutOff", &StrokeParms::totalNormCutOff},
    {"colorSegCutOff", &StrokeParms::colorSegCutOff},
    {"britenessSegCutOff", &StrokeParms::britenessSegCutOff},
    {"britenessLoSegCutOff", &StrokeParms::britenessLoSegCutOff},
    {"coloredLines", &StrokeParms::coloredLines},
    {"brushStyle", &StrokeParms::brushStyle},
};
const Setting<IllustrationParms> kWhole[] = {
    {"combineGradient", &IllustrationParms::combineGradient},
    {"thresholdGradient", &IllustrationParms::thresholdGradient},
    {"combineColor", &IllustrationParms::combineColor},
    {"overBlack", &IllustrationParms::overBlack},
    {"autoDensity", &IllustrationParms::autoDensity},
    {"normalSegCutOff", &IllustrationParms::normalSegCutOff},
    {"bgStyle", &IllustrationParms::bgStyle},
    {"useUVspace", &IllustrationParms::useUVspace},
    {"autoSpacing", &IllustrationParms::autoSpacing},
    {"colorBlend", &IllustrationParms::colorBlend},
    {"liteFactor1", &IllustrationParms::liteFactor1},
    {"liteFactor2", &IllustrationParms::liteFactor2},
    {"liteFactor3", &IllustrationParms::liteFactor3},
};

template <typename Record, size_t count>
void Set(const Setting<Record> (&settings)[count], Record& record, const std::string& word) {
    const size_t equals = word.find('=');
    for (const Setting<Record>& setting : settings) {
        if (word.compare(0, equals, setting.keyword) != 0) continue;
        const double value = std::stod(word.substr(equals + 1));
        return std::visit([&](auto field) { record.*field = std::remove_reference_t<decltype(record.*field)>(value); },
                          setting.field);
    }
    throw std::runtime_error("unknown setting " + word);
}

template <typename Record, size_t count>
std::string Write(const Setting<Record> (&settings)[count], const Record& record, const char* indent) {
    std::string text;
    for (const Setting<Record>& setting : settings)
        std::visit([&](auto field) { text += Format("%s%s %g\n", indent, setting.keyword, double(record.*field)); },
                   setting.field);
    return text;
}

std::string Write(const IllustrationParms& style) {
    std::string text = "{\nversion\n\t{\n\tnumber 4\n\t}\nillustrationParms \n\t{\n" + Write(kWhole, style, "\t");
    for (const auto& [keyword, strokes] : {std::pair{"fgStrokeParms", &style.foreground},
                                           {"bgStrokeParms", &style.background},
                                           {"edgeStrokeParms", &style.edge}})
        text += Format("\t%s\n\t\t{\n", keyword) + Write(kStrokes, *strokes, "\t\t") + "\t\t}\n";
    return text + "\t}\n}\n";
}

}  // namespace

std::vector<LibraryItem> MakeSketchPresets(const std::string& tablePath) {
    std::ifstream file(tablePath);
    if (!file) throw std::runtime_error("cannot open " + tablePath);
    std::vector<std::pair<std::string, IllustrationParms>> presets;
    for (std::string line; std::getline(file, line);) {
        const std::vector<std::string> words = Words(line);
        if (words.empty()) continue;
        if (words[0] == "preset") {
            std::string name = words.at(1);
            for (size_t i = 2; i < words.size(); ++i) name += " " + words[i];
            presets.push_back({name, {}});
            continue;
        }
        if (presets.empty()) throw std::runtime_error(tablePath + ": settings without a preset");
        IllustrationParms& style = presets.back().second;
        for (size_t i = 1; i < words.size(); ++i) {
            if (words[0] == "all") {
                Set(kWhole, style, words[i]);
            } else {
                Set(kStrokes,
                    words[0] == "fg"   ? style.foreground
                    : words[0] == "bg" ? style.background
                                       : style.edge,
                    words[i]);
            }
        }
    }
    std::vector<LibraryItem> items;
    for (const auto& [name, style] : presets) items.push_back({"sketch/" + name + ".tvs", Write(style)});
    return items;
}
