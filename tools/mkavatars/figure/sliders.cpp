#include "tools/mkavatars/figure/sliders.h"

#include "tools/mkavatars/figure/members.h"
#include "tools/mkcontent/text.h"

namespace {

// A paired member is meant on the given side, or on both.
Deformation DeformationOf(const Statement& line, const std::string& side) {
    Deformation deformation = {line.Word(1) + side,        line.Word(2) + side,       {},
                               line.NumberOf("wide", 0),   line.NumberOf("front", 0), line.NumberOf("back", 0),
                               line.NumberOf("stretch", 0)};
    for (const Member& member : Members()) {
        const bool isPaired = member.name.ends_with("-g") || member.name.ends_with("-d");
        const std::string stem = member.name.substr(0, member.name.size() - (isPaired ? 2 : 0));
        const auto first = line.words.begin() + ptrdiff_t(line.Find("of"));
        if (member.name.ends_with(side) && std::find(first, line.words.end(), stem) != line.words.end())
            deformation.members.push_back(member.name);
    }
    const std::vector<double> numbers = line.NumbersFrom(line.Find("at") + 1);
    for (size_t i = 0; i + 1 < numbers.size(); i += 2) deformation.profile.push_back({numbers[i], numbers[i + 1]});
    if (deformation.profile.size() < 2 || deformation.members.empty()) line.Fail("members and a profile are needed");
    return deformation;
}

std::string TextOf(const Deformation& deformation) {
    const Vec pivot = deformation.Pivot();
    const double origin = deformation.RunsAlongArm() ? std::abs(pivot.x) : pivot.y;
    const double first = deformation.profile.front()[0], last = deformation.profile.back()[0];
    const char* const turn = !deformation.RunsAlongArm() ? "-90,180,0" : pivot.x > 0 ? "0,-90,0" : "0,90,0";
    std::string text =
        Format("[TYPE]\nDEFORMATION\n[Settings]\nref,%s\nrot,%s,deg\nLength,%.2f,%.2f\nLeftRight\n[Members]\n",
               deformation.reference.c_str(), turn, (first - origin) * kUnitsPerCentimetre,
               (last - origin) * kUnitsPerCentimetre);
    for (const std::string& member : deformation.members) text += member + "\n";
    const std::pair<const char*, double> curves[] = {{"Left", deformation.wide},
                                                     {"Front", deformation.front},
                                                     {"Back", deformation.back},
                                                     {"Stretch", deformation.stretch}};
    for (const auto& [curve, scale] : curves) {
        if (scale == 0) continue;
        text += Format("[%sCurve]\nMichu,ON,-1,1\nLinear\nscale,%g\n", curve, scale);
        for (const auto& [place, share] : deformation.profile)
            text += Format("%.4f,%g\n", (place - first) / (last - first), share);
    }
    return text;
}

}  // namespace

Vec Deformation::Pivot() const {
    return std::ranges::find(Members(), reference, &Member::name)->pivot;
}

Vec Deformation::Apply(const Vec& point, const Vec& pivot, double amount) const {
    Vec p = point - pivot;
    const double place = RunsAlongArm() ? std::abs(p.x + Pivot().x) : p.y + Pivot().y;
    double sum = 0;  // of the shares below the place
    for (size_t i = 1; i < profile.size() && place >= profile[0][0]; ++i) {
        const auto [from, fromShare] = profile[i - 1];
        const auto [to, toShare] = profile[i];
        const double end = std::min(place, to), share = Mix(fromShare, toShare, (end - from) / (to - from));
        sum += (fromShare + share) / 2 * (end - from);
        if (place > to) continue;
        (RunsAlongArm() ? p.y : p.x) *= 1 + amount * share * wide;
        p.z *= 1 + amount * share * (p.z > 0 ? front : back);
        p.y += amount * sum * stretch;
        break;
    }
    return p + pivot;
}

std::vector<Slider> ReadSliders(const std::vector<Statement>& table) {
    std::vector<Slider> sliders;
    std::string package;
    for (const Statement& line : table) {
        if (line.Is("package")) {
            package = line.Word(1);
        } else if (line.Is("slider")) {
            sliders.push_back({package, line.Word(1), line.Word(2)});
        } else if (sliders.empty() || !(line.Is("deform") || line.Is("pair"))) {
            line.Fail("unexpected");
        } else {
            for (const char* side : line.Is("pair") ? std::vector{"-g", "-d"} : std::vector{""})
                sliders.back().deformations.push_back(DeformationOf(line, side));
        }
    }
    return sliders;
}

void WriteSliders(const std::vector<Statement>& table, const DataFolder& data) {
    std::map<std::string, std::string> blocks;
    int order = 0;
    for (const Slider& slider : ReadSliders(table)) {
        std::string& block = blocks[slider.package];
        block += Format("MICHU,%d,%s,%s,0.5,0\n", ++order, slider.menu.c_str(), slider.name.c_str());
        for (const Deformation& deformation : slider.deformations) {
            block += deformation.name + ".dfm\n";
            data.WriteText("Body\\" + deformation.name + ".dfm", TextOf(deformation));
        }
        block += "EndMICHU\n";
    }
    for (const Statement& line : table)
        if (line.Is("package"))
            data.WriteText("Body\\" + line.Word(1) + ".SAP", "[TYPE]\nFULLSAP\n[GENERAL]\nName," + line.Word(2) +
                                                                 "\nLevel," + line.Word(3) + "\n[DEFORMATIONS]\n" +
                                                                 blocks[line.Word(1)]);
}
