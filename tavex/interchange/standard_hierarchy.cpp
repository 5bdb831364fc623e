#include "tavex/interchange/standard_hierarchy.h"

#include "platform/streams.h"
#include "tavex/base/alert_hook.h"
#include "tavex/base/text_lines_and_paths.h"
#include "tavex/fileformat/keyword_reader.h"
#include "tavex/interchange/joint_hierarchy_reader.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int16_t kNoSceneFile = 39;

// Exported models call the parts as figures show them: "Left_Little_1" is lPinky1.
std::string StandardName(std::string shown) {
    static constexpr std::pair<std::string_view, std::string_view> kWords[] = {
        {"Left", "l"}, {"Right", "r"}, {"Shoulder", "Shldr"}, {"Little", "Pinky"}, {"Middle", "Mid"}, {"Toes", "Toe"}};
    std::erase_if(shown, [](char character) { return character == '_' || character == ' '; });
    for (const auto& [word, standard] : kWords)
        if (const size_t at = shown.find(word); at != shown.npos) shown.replace(at, word.size(), standard);
    return shown;
}

bool IsNamed(const actor& object, std::string_view name) {
    const std::string_view internal = object.internalName;
    return StrEqualNoCase(object.displayName, name) || StrEqualNoCase(internal.substr(0, internal.rfind(':')), name) ||
           StrEqualNoCase(StandardName(object.displayName), name);
}

actor* FindNamed(std::span<actor* const> actors, std::string_view name) {
    const auto found = std::ranges::find_if(actors, [&](const actor* object) { return IsNamed(*object, name); });
    return found == actors.end() ? nullptr : *found;
}

}  // namespace

bool CStdHierarchy::ReadFigureLinks(const std::string& path) {
    SceneReader in(nullptr);
    if (!in.OpenSceneFile(path)) return false;
    if (!in.StartsWithBlock()) return ShowMessage(kNoSceneFile), false;

    links.clear();
    in.EnterBlock();
    for (std::string_view word = in.NextKeyword(); !word.empty(); word = in.NextKeyword()) {
        if (word != "figure") {
            in.RestOfLine();
            continue;
        }
        in.EnterBlock();
        for (word = in.NextKeyword(); !word.empty(); word = in.NextKeyword()) {
            if (word != "addChild") {
                in.RestOfLine();
                continue;
            }
            Link& link = links.emplace_back();
            link.child = in.ReadValueLine();
            link.parent = in.ReadValueLine();
        }
    }
    return true;
}

bool CStdHierarchy::ReadGimbals(const std::string& path) {
    const std::string fullPath = ProgramFilePath(path);
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(host::OpenStream(fullPath.c_str(), "r"), std::fclose);
    if (!file) return ShowNotOpened(fullPath), false;
    for (std::string line; ReadTextLine(line, file.get());) {
        int depth = 0;
        char name[128], order[16];
        if (line.starts_with('#') || std::sscanf(line.c_str(), " %d %127s %15s", &depth, name, order) != 3) continue;
        for (Link& link : links)
            if (StrEqualNoCase(link.child, name)) IsRotationOrder(order, link.order);
    }
    return true;
}

void CStdHierarchy::ApplyLinks(std::span<actor* const> actors) const {
    for (const Link& link : links) {
        actor* child = FindNamed(actors, link.child);
        if (!child) continue;
        if (!child->figure && !child->HasBaseName(link.child)) child->SetInternalName(link.child);
        if (child->parent && IsNamed(*child->parent, link.parent)) continue;
        actor* parent = NearestAbove(link, actors);
        child->SetParent(parent ? parent : child->scene->rootActor.Get(), {.keepsPlace = true});
    }
}

// Many models have no collars: then the shoulders hang on the chest.
actor* CStdHierarchy::NearestAbove(const Link& link, std::span<actor* const> actors) const {
    std::string_view name = link.parent;
    for (size_t steps = links.size(); steps > 0; --steps) {
        if (actor* found = FindNamed(actors, name)) return found;
        const auto above =
            std::ranges::find_if(links, [&](const Link& other) { return StrEqualNoCase(other.child, name); });
        if (above == links.end()) break;
        name = above->parent;
    }
    return nullptr;
}

void CStdHierarchy::ApplyGimbals(std::span<actor* const> actors) const {
    for (const Link& link : links) {
        actor* object = FindNamed(actors, link.child);
        if (object) object->SetRotationOrder3(link.order[0] - 'x', link.order[1] - 'x', link.order[2] - 'x');
    }
}
