#include "tools/mkcontent/body_table.h"

#include <charconv>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace {

constexpr std::pair<std::string_view, FormGroup> kGroups[] = {
    {"body", FormGroup::Body},   {"head", FormGroup::Head}, {"arm", FormGroup::Arm}, {"leg", FormGroup::Leg},
    {"thumb", FormGroup::Thumb}, {"f0", FormGroup::Index},  {"f1", FormGroup::Mid},  {"f2", FormGroup::Ring},
    {"f3", FormGroup::Pinky},    {"t0", FormGroup::Toe0},   {"t1", FormGroup::Toe1}, {"t2", FormGroup::Toe2},
    {"t3", FormGroup::Toe3},     {"t4", FormGroup::Toe4},
};

FormGroup GroupOf(const std::string& word) {
    for (const auto& [name, group] : kGroups)
        if (name == word) return group;
    throw std::runtime_error("unknown group " + word);
}

Vec VecAt(const std::vector<double>& numbers, size_t first) {
    return {numbers.at(first), numbers.at(first + 1), numbers.at(first + 2)};
}

bool StartsWith(const std::string& text, const std::string& start) {
    return text.starts_with(start);
}

// Replaces the record of the same name in its place, or adds a new one.
template <typename Record>
Record& Put(std::vector<Record>& records, Record record) {
    for (Record& old : records)
        if (old.name == record.name) return old = std::move(record);
    return records.emplace_back(std::move(record));
}

}  // namespace

std::vector<std::string> MorphRow::Dials() const {
    const size_t open = name.find('<'), close = name.find('>');
    if (open == name.npos) return {name};
    const bool isShort = close == open + 2;
    const auto with = [&](const char* side) { return name.substr(0, open) + side + name.substr(close + 1); };
    return {with(isShort ? "L" : "Left"), with(isShort ? "R" : "Right")};
}

std::string WithBlanks(std::string name) {
    std::ranges::replace(name, '_', ' ');
    return name;
}

std::vector<std::string> Words(const std::string& line) {
    std::istringstream in(line.substr(0, line.find('#')));
    std::vector<std::string> words;
    for (std::string word; in >> word;) words.push_back(word);
    return words;
}

std::vector<double> Numbers(const std::vector<std::string>& words, size_t first, size_t count) {
    std::vector<double> numbers;
    for (size_t i = first; i < words.size() && numbers.size() < count; ++i) {
        double number = 0;
        const std::string& word = words[i];
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
        if (error != std::errc() || end != word.data() + word.size()) throw std::runtime_error("no number: " + word);
        numbers.push_back(number);
    }
    if (count != SIZE_MAX && numbers.size() < count) throw std::runtime_error("too few numbers");
    return numbers;
}

BodyTable::BodyTable(const std::string& path, const std::vector<std::string>& variants) {
    Amend(path, variants);
}

void BodyTable::Amend(const std::string& path, const std::vector<std::string>& variants) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("cannot open " + path);
    bool applies = true;
    int lineNumber = 0;
    for (std::string line; std::getline(file, line);) {
        ++lineNumber;
        const std::vector<std::string> words = Words(line);
        if (words.empty()) continue;
        try {
            if (words[0] == "set") {
                applies = std::find(variants.begin(), variants.end(), words.at(1)) != variants.end();
            } else if (words[0] == "endset") {
                applies = true;
            } else if (applies) {
                Read(words);
            }
        } catch (const std::exception& problem) {
            throw std::runtime_error(path + ":" + std::to_string(lineNumber) + ": " + problem.what());
        }
    }
}

double BodyTable::operator[](std::string_view name) const {
    const auto found = values.find(name);
    if (found == values.end()) throw std::runtime_error("the body's table lacks the value " + std::string(name));
    return found->second;
}

const std::vector<double>& BodyTable::List(std::string_view name) const {
    const auto found = lists.find(name);
    if (found == lists.end()) throw std::runtime_error("the body's table lacks the list " + std::string(name));
    return found->second;
}

JointRow& BodyTable::Joint(std::string_view name) {
    for (JointRow& joint : joints)
        if (joint.name == name) return joint;
    throw std::runtime_error("unknown joint " + std::string(name));
}

void BodyTable::Read(const std::vector<std::string>& words) {
    const std::string& keyword = words[0];
    const std::string name = words.size() > 1 ? words[1] : "";
    if (keyword != "s") openLoft = nullptr;

    if (keyword == "val") {
        for (size_t i = 1; i + 1 < words.size(); i += 2) values[words[i]] = Numbers(words, i + 1, 1)[0];
    } else if (keyword == "list") {
        lists[name] = Numbers(words, 2);
    } else if (keyword == "more") {
        for (double number : Numbers(words, 2)) lists[name].push_back(number);
    } else if (keyword == "span") {
        const std::vector<double> range = Numbers(words, 2, 3);
        std::vector<double>& list = lists[name];
        for (int i = list.empty() ? 0 : 1; i <= int(range[2]); ++i)
            list.push_back(range[0] + (range[1] - range[0]) * i / range[2]);
    } else if (keyword == "s") {
        if (!openLoft) throw std::runtime_error("a station without a loft");
        const std::vector<double> numbers = Numbers(words, 1);
        Loft::Station station = {numbers.at(0), {0, 0, 0, 0, 0, 0, 2.2, 2.2}};
        for (size_t i = 1; i < numbers.size() && i < 9; ++i) station.shape[i - 1] = numbers[i];
        if (numbers.size() == 8) station.shape[7] = station.shape[6];
        openLoft->stations.push_back(station);
    } else if (keyword == "loft" || keyword == "cone" || keyword == "ell" || keyword == "late") {
        ReadForm(words);
    } else if (keyword == "bump") {
        const std::vector<double> n = Numbers(words, 2);
        Put(bumps, {name, n.at(0), {VecAt(n, 1), VecAt(n, 4), n.size() > 7 ? VecAt(n, 7) : Vec{}}, {}, 0, 0});
    } else if (keyword == "ridge") {
        const std::vector<double> n = Numbers(words, 2);
        Bump ridge = {name, n.at(0), {}, {}, n.at(1), n.at(2)};
        for (size_t i = 3; i + 2 < n.size(); i += 3) ridge.line.push_back(VecAt(n, i));
        Put(bumps, std::move(ridge));
    } else if (keyword == "mul") {
        const double factor = Numbers(words, 2, 1)[0];
        for (Bump& bump : bumps)
            if (StartsWith(bump.name, name)) bump.height *= factor;
    } else if (keyword == "drop") {
        for (size_t i = 1; i < words.size(); ++i)
            std::erase_if(forms, [&](const Form& form) { return form.name == words[i]; });
    } else if (keyword == "girth") {
        const std::vector<double> n = Numbers(words, 2);
        const double from = n.size() > 1 ? n[1] : -1e9, to = n.size() > 2 ? n[2] : 1e9;
        for (Form& form : forms) {
            if (!StartsWith(form.name, name)) continue;
            if (auto* loft = std::get_if<Loft>(&form.shape)) {
                for (Loft::Station& station : loft->stations)
                    if (station.place >= from && station.place <= to)
                        for (int i = 2; i < 6; ++i) station.shape[i] *= n[0];
            } else if (auto* cone = std::get_if<Cone>(&form.shape)) {
                cone->fromRadius *= n[0];
                cone->toRadius *= n[0];
            } else {
                std::get<Ellipsoid>(form.shape).radii *= n[0];
            }
        }
    } else if (keyword == "joint") {
        ReadJoint(words);
    } else if (keyword == "bend") {
        const std::vector<double> n = Numbers(words, 2, 2);
        Joint(name).bend = {n[0], n[1], n[0], n[1]};
    } else if (keyword == "twist") {
        const std::vector<double> n = Numbers(words, 2, 2);
        Joint(name).twist = {n[0], n[1]};
    } else if (keyword == "scale") {
        const std::vector<double> n = Numbers(words, 3);
        Joint(name).scaleChange = {words.at(2).at(0) - 'x', n.at(0), n.at(1), n.size() > 2 && n[2] != 0};
    } else if (keyword == "scalezone") {
        const std::vector<double> n = Numbers(words, 2, 12);
        Joint(name).scaleOfParent = {Ellipsoid{VecAt(n, 0), VecAt(n, 3), {}}, Ellipsoid{VecAt(n, 6), VecAt(n, 9), {}}};
    } else if (keyword == "grows") {
        for (size_t i = 2; i < words.size(); ++i) Joint(words[i]).growsWith = name;
    } else if (keyword == "zone") {
        const std::vector<double> n = Numbers(words, 2);
        Joint(name).reachOnParent = {Ellipsoid{VecAt(n, 0), VecAt(n, 3), {}}, Ellipsoid{VecAt(n, 6), VecAt(n, 9), {}}};
        Joint(name).hasReachOnSelf = n.size() > 12 && n[12] != 0;
    } else if (keyword == "shown") {
        JointRow& joint = Joint(name);
        joint.turnNames = {words.at(2), words.at(3), words.at(4)};
        for (size_t i = 5; i < words.size(); ++i) joint.shownName += (i > 5 ? " " : "") + words[i];
    } else if (keyword == "stands") {
        Joint(name).turns = VecAt(Numbers(words, 2, 3), 0);
    } else if (keyword == "rigid" || keyword == "curve") {
        for (size_t i = 1; i < words.size(); ++i)
            Joint(words[i]).*(keyword == "rigid" ? &JointRow::isRigid : &JointRow::isCurve) = true;
    } else if (keyword == "cut") {
        const std::vector<double> n = Numbers(words, 2, 6);
        Joint(name).cut = {VecAt(n, 0), VecAt(n, 3)};
    } else if (keyword == "chain") {
        if (words.size() < 4) throw std::runtime_error("a chain needs links and a goal");
        Put(chains, {WithBlanks(name), {words.begin() + 2, words.end()}});
    } else if (keyword == "sole") {
        const std::vector<double> n = Numbers(words, 2);
        for (size_t i = 0; i + 2 < n.size(); i += 3) soles.push_back({name, VecAt(n, i)});
    } else if (keyword == "mat") {
        const std::vector<double> n = Numbers(words, 2, 5);
        Put(materials, {name, VecAt(n, 0), n[3], n[4]});
    } else if (keyword == "uv") {
        const std::vector<double> n = Numbers(words, 2);
        textures.push_back({name,
                            VecAt(n, 0),
                            VecAt(n, 3),
                            VecAt(n, 6),
                            n.at(9),
                            {n.at(10), n.at(11), n.at(12), n.at(13)},
                            n.size() > 14 ? n[14] : 1});
    } else if (keyword == "picture") {
        for (size_t i = 2; i < words.size(); ++i) pictures[words[i]] = name;
    } else if (keyword == "morph") {
        ReadMorph(words);
    } else {
        throw std::runtime_error("unknown keyword " + keyword);
    }
}

void BodyTable::ReadForm(const std::vector<std::string>& words) {
    Form form = {words.at(1), GroupOf(words.at(2)), 0, words[0] == "late", {}};
    if (words[0] == "loft") {
        form.shape = Loft{int(words.at(3)[0] - 'x'), {}};
        form.blend = Numbers(words, 4, 1)[0];
    } else {
        const std::vector<double> n = Numbers(words, 3);
        form.blend = n.at(0);
        if (words[0] == "cone") {
            form.shape = Cone{VecAt(n, 1), VecAt(n, 5), n.at(4), n.at(8)};
        } else {
            form.shape = Ellipsoid{VecAt(n, 1), VecAt(n, 4), n.size() > 7 ? VecAt(n, 7) : Vec{}};
        }
    }
    openLoft = std::get_if<Loft>(&Put(forms, std::move(form)).shape);
}

void BodyTable::ReadMorph(const std::vector<std::string>& words) {
    MorphRow row = {WithBlanks(words.at(1)), words.at(2)};
    if (row.anchor == "mouth" || row.anchor == "brow") {
        const std::vector<double> n = Numbers(words, 4, 10);
        row = {row.name, row.anchor, words[3], VecAt(n, 0), VecAt(n, 3), VecAt(n, 6), n[9] != 0};
    } else if (row.anchor == "lids" || row.anchor == "jaw" || row.anchor == "tongue") {
        std::vector<double> n = Numbers(words, 3);
        n.resize(3);
        row.offset = VecAt(n, 0);
    } else {
        throw std::runtime_error("unknown anchor " + row.anchor);
    }
    morphs.push_back(row);
}

// joint NAME PARENT centre direction bend zone (4) order limits (6). Names with a capital letter stand on both sides.
void BodyTable::ReadJoint(const std::vector<std::string>& words) {
    const std::vector<double> n = Numbers(words, 3, 10), limits = Numbers(words, 14, 6);
    JointRow joint;
    joint.name = words[1];
    joint.parent = words[2] == "-" ? "" : words[2];
    joint.isPaired = std::isupper(static_cast<unsigned char>(joint.name[0]));
    joint.centre = VecAt(n, 0);
    joint.direction = Normalized(VecAt(n, 3));
    std::copy_n(n.begin() + 6, 4, joint.bend.begin());
    joint.order = words.at(13);
    for (int axis = 0; axis < 3; ++axis) joint.limits[axis] = {limits[2 * axis], limits[2 * axis + 1]};
    Put(joints, std::move(joint));
}
