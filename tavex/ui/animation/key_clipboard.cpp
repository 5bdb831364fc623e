#include "tavex/ui/animation/key_clipboard.h"

#include <list>
#include <ranges>

#include "platform/clipboard.h"
#include "platform/memory.h"
#include "tavex/app/commands/document_commands.h"
#include "tavex/base/dual_strings.h"
#include "tavex/fileformat/internal_names.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/channels/key_track.h"
#include "tavex/scene/figure/body_parts.h"
#include "tavex/scene/figure/clothes.h"
#include "tavex/scene/figure/switched_limbs.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/universe/lookups.h"
#include "tavex/ui/modes/mode_palette_panes.h"

CKeyClipboard gKeyClipboard;

// ---- The system's clipboard ----

bool CKeyClipboard::PutText(const std::string& text) {
    host::HGLOBAL block = host::GlobalAlloc(host::GMEM_MOVEABLE | host::GMEM_ZEROINIT, text.size() + 1);
    if (!block) return false;
    memcpy(host::GlobalLock(block), text.data(), text.size());
    host::GlobalUnlock(block);
    const bool isOpen = host::OpenClipboard(nullptr);
    const bool isPut = isOpen && host::EmptyClipboard() && host::SetClipboardData(host::CF_TEXT, block);
    if (isOpen) host::CloseClipboard();
    if (!isPut) host::GlobalFree(block);
    return isPut;
}

bool CKeyClipboard::HasText() {
    return host::IsClipboardFormatAvailable(host::CF_TEXT);
}

bool CKeyClipboard::GetText(CStringScanner& text) {
    if (!HasText() || !host::OpenClipboard(nullptr)) return false;
    bool isRead = false;
    if (host::HGLOBAL block = host::GetClipboardData(host::CF_TEXT)) {
        isRead = text.SetBytes(host::GlobalLock(block), int32_t(host::GlobalSize(block)));
        host::GlobalUnlock(block);
    }
    host::CloseClipboard();
    text.SetPosition(0);
    return isRead;
}

// ---- Lines ----

namespace {

constexpr struct {
    const char* word;
    int32_t flags;
} kInterpolations[] = {
    {"BrokenSpline", kSplineKey | kBreakKey}, {"Spline", kSplineKey}, {"Linear", kLinearKey}, {"Step", kConstantKey}};

const char* InterpolationAt(const CChannel& channel, int frame) {
    const int key = channel.track ? channel.track->KeyIndexAtOrBefore(frame) : -1;
    const int flags = key < 0 ? 0 : channel.track->KeyFlags(key);
    for (const auto& [word, needed] : kInterpolations)
        if ((flags & needed) == needed) return word;
    return "Spline";
}

// Its own value, without what other channels add to it.
void WriteKeyLine(const CChannel& channel, std::string_view name, int frame, int shownFrame, std::string& text) {
    const actor* owner = channel.owner;
    if (!owner) return;
    CKeyClipboard::Source& source = gKeyClipboard.sources[owner->internalName];
    source = {.element = ObjectRef<actor>(channel.owner),
              .thing = KnownAs(*owner),
              .joint = owner->parent ? owner->parent->origin : Vector3{},
              .hung = HangsOnSomething(*owner)};
    if (owner->goalOfChain) source.wasHeld = owner->goalOfChain->IsOn();
    const Restoring raw(owner->scene->rawValues, true);
    char value[48];
    snprintf(value, sizeof value, "%.4f", const_cast<CChannel&>(channel).ValueAtFrame(float(frame)));
    text += owner->internalName + "\t" + std::to_string(shownFrame) + "\t" + InternalPartName(name) + "\t" +
            InterpolationAt(channel, frame) + "\t" + value + "\r\n";
}

struct Line {
    std::string actor, parameter;
    const CKeyClipboard::Source* source = nullptr;  // when this program has copied it
    int32_t frame = 0;
    int32_t flags = 0;  // of a word that nobody knows: as in the line before
    float value = 0;
};

bool ReadLine(CStringScanner& text, Line& line) {
    std::string word;
    if (!text.NextToken(line.actor, "\t") || !text.NextInt(line.frame, "\t") || !text.NextToken(line.parameter, "\t") ||
        !text.NextToken(word, "\t") || !text.NextFloat(line.value, " ,\t\r\n"))
        return false;
    for (const auto& [known, flags] : kInterpolations)
        if (word == known) line.flags = flags;
    const auto source = gKeyClipboard.sources.find(line.actor);
    line.source = source == gKeyClipboard.sources.end() ? nullptr : &source->second;
    return true;
}

std::vector<Line> ReadLines(CStringScanner& text) {
    std::vector<Line> lines;
    for (Line line; ReadLine(text, line);) lines.push_back(line);
    return lines;
}

bool AreOfOneActor(const std::vector<Line>& lines) {
    return std::ranges::all_of(lines, [&](const Line& line) { return line.actor == lines[0].actor; });
}

// What ends the names of a figure's parts; empty for what belongs to none.
std::string_view FigureIn(std::string_view name) {
    return name.substr(BaseName(name).size());
}

std::vector<std::string_view> FiguresIn(const auto& names) {
    std::vector<std::string_view> figures;
    for (const std::string& name : names)
        if (!FigureIn(name).empty() && !std::ranges::count(figures, FigureIn(name))) figures.push_back(FigureIn(name));
    return figures;
}

// Keys go back to the elements that they come from. Those of figures that are not among the chosen ones go to the same
// parts and things of the others: of one figure to all of these, of several each to its own, from the first one down.
class KeyOwners {
  public:
    KeyOwners(const std::vector<Line>& lines, const auto& chosen, bool takeAny) : takeAny(takeAny) {
        const auto nameOf = [](const actor* each) -> const std::string& { return each->internalName; };
        sources = FiguresIn(lines | std::views::transform(&Line::actor));
        targets = FiguresIn(chosen | std::views::transform(nameOf));
        const auto before = sources;
        std::erase_if(sources, [&](std::string_view each) { return std::ranges::count(targets, each) > 0; });
        std::erase_if(targets, [&](std::string_view each) { return std::ranges::count(before, each) > 0; });
        isOfOneFigure = before.size() == 1;
    }
    bool Match(const Line& line, const actor& object) const {
        if (takeAny || (line.source && line.source->element == &object)) return true;
        if (!IsSameThing(object, line.source ? line.source->thing : KnownThing{.name = line.actor})) return false;
        if (object.internalName == line.actor) return true;
        if (!IsPosed(object)) return false;
        if (FigureIn(line.actor).empty()) return true;
        const auto source = std::ranges::find(sources, FigureIn(line.actor));
        const auto target = std::ranges::find(targets, FigureIn(object.internalName));
        if (source == sources.end() || target == targets.end()) return false;
        return isOfOneFigure || source - sources.begin() == target - targets.begin();
    }

  private:
    bool takeAny;
    bool isOfOneFigure = false;
    std::vector<std::string_view> sources, targets;  // without those that are both
};

bool IsSameWord(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, [](uint8_t x, uint8_t y) { return tolower(x) == tolower(y); });
}

// Only dials are copied: what is hidden goes by the same names.
CChannel* FindParameter(const actor& object, std::string_view name) {
    return object.channels.Find([&](const CChannel* channel) {
        return !channel->IsHidden() &&
               (IsSameWord(channel->displayName, name) || IsSameWord(channel->internalName, name) ||
                IsSameWord(InternalPartName(channel->displayName), name));
    });
}

// Degrees are no percentages. A parameter that nobody has here may be of any unit.
bool HasUnitOf(const CChannel& channel, const Line& line) {
    const CChannel* source = FindParameter(*channel.owner, line.parameter);
    const actor* const copied = source ? nullptr : channel.owner->scene->FindActor(line.actor);
    if (copied) source = FindParameter(*copied, line.parameter);
    return !source || UnitOfDial(*source) == UnitOfDial(channel);
}

void TakeInterpolation(CChannel& channel, int frame, int32_t flags) {
    if (!channel.track || !flags || channel.track->FindKey(frame) < 0) return;
    channel.track->ClearBreakAtFrame(frame);
    channel.track->SetKeyFlagsAtFrame(frame, flags);
}

// Limbs of figures without chains have one while they take the keys of a hand or foot that was held.
class LentChains {
  public:
    LentChains() = default;
    LentChains(const LentChains&) = delete;
    ~LentChains() {
        for (inkyChain* chain : chains) chain->Goal()->figure->DeleteInkyChain(chain);
    }
    inkyChain* LendTo(actor& goal) {
        actor *const lower = goal.parent, *const upper = lower ? lower->parent.Get() : nullptr;
        figure& person = *goal.figure;
        for (const actor* part : {lower, upper})
            if (!part || part->figure != &person || part == person.root || part->linkOfChain || part->goalOfChain)
                return nullptr;
        inkyChain* const chain = person.ChainAt(person.NewInkyChain());
        for (actor* part : {upper, lower, &goal}) person.AddToChain(chain, part, part == &goal);
        chains.push_back(chain);
        return chain;
    }

  private:
    std::vector<inkyChain*> chains;
};

// A hand or foot that inverse kinematics holds has other keys than one that is free, or that hangs on something. While
// it takes keys of the other kind, it is as that was which they come from.
std::list<SwitchedLimbs> LimbsAsCopied(const std::vector<Line>& lines, const KeyOwners& owners,
                                       const PointerListOf<actor>& actors, LentChains& lent) {
    struct Limbs {
        std::vector<inkyChain*> chains;
        std::vector<actor*> ends;
    };
    std::map<figure*, Limbs> others;
    for (actor* part : actors) {
        if (!part->figure) continue;
        const auto comesFrom = [&](auto isKind) {
            return std::ranges::any_of(lines, [&](const Line& line) {
                return line.source && line.source->wasHeld && isKind(*line.source) && owners.Match(line, *part);
            });
        };
        const bool hangsOnSomething = HangsOnSomething(*part);
        // On his own knee it lies as the copied one did on that of the other.
        if (hangsOnSomething && comesFrom([](auto& source) { return source.hung; })) continue;
        inkyChain* chain = part->goalOfChain;
        if (!chain && comesFrom([&](auto& source) { return *source.wasHeld && IsSameThing(*part, source.thing); }))
            chain = lent.LendTo(*part);
        if (chain && comesFrom([&](auto& source) { return *source.wasHeld != chain->IsOn(); }))
            others[part->figure].chains.push_back(chain);
        if (hangsOnSomething && comesFrom([](auto&) { return true; })) others[part->figure].ends.push_back(part);
    }
    std::list<SwitchedLimbs> limbs;
    for (const auto& [person, other] : others) limbs.emplace_back(*person, other.chains, other.ends);
    return limbs;
}

// What somebody holds lies in the hand of another as it did in his, whose joint is elsewhere.
float ValueFor(const CChannel& channel, const Line& line) {
    const actor& object = *channel.owner;
    const int axis = channel.channelId - kTranslateXId;
    const bool isPlace = axis >= 0 && axis < 3 && object.IsKindOf(kAnyProp) && IsFigureBodyPart(object.parent);
    if (!isPlace || !line.source || line.source->element == &object) return line.value;
    if (!IsSameThing(object, line.source->thing)) return line.value;
    return line.value + object.parent->origin[axis] - line.source->joint[axis];
}

void PasteLine(CChannel& channel, const Line& line, int startFrame) {
    const int last = channel.owner->scene->animController->LastFrame();
    const int frame = std::clamp(int(std::min<int64_t>(int64_t(line.frame) + startFrame, last)), 0, last);
    channel.SetValueAtFrame(ValueFor(channel, line), frame);
    TakeInterpolation(channel, frame, line.flags);
    channel.owner->Invalidate();
}

}  // namespace

void CKeyClipboard::CopyChannelKeys(const CChannel* channel, int firstFrame, int lastFrame, std::string& text) {
    if (!channel || !channel->track) return;
    copyStartFrame = firstFrame;
    if (channel->IsHidden()) return;
    for (const KeyRecord& key : channel->track->Keys())
        if (key.frame >= firstFrame && key.frame <= lastFrame)
            WriteKeyLine(*channel, channel->internalName, key.frame, key.frame - firstFrame, text);
}

void CKeyClipboard::CopyActorKeys(const actor* object, int firstFrame, int lastFrame, std::string& text) {
    if (!object) return;
    for (const CChannel* channel : object->channels) CopyChannelKeys(channel, firstFrame, lastFrame, text);
}

void CKeyClipboard::CopyFigureKeys(const figure* object, int firstFrame, int lastFrame, std::string& text) {
    if (!object) return;
    for (const actor* part : object->actors) CopyActorKeys(part, firstFrame, lastFrame, text);
}

void CKeyClipboard::PasteIntoChannel(CChannel* channel, CStringScanner& text) const {
    if (!channel || !channel->track || !channel->owner) return;
    PasteIntoChannels({&channel, 1}, text);
}

// Keys of one parameter go into any other, those of several find their own. A single channel that finds none takes all.
void CKeyClipboard::PasteIntoChannels(std::span<CChannel* const> channels, CStringScanner& text) const {
    const std::vector<Line> lines = ReadLines(text);
    std::vector<const actor*> elements;
    for (const CChannel* channel : channels) elements.push_back(channel->owner);
    const bool ofOneActor = AreOfOneActor(lines);
    const KeyOwners owners(lines, elements, ofOneActor);
    const bool ofOneParameter = ofOneActor && std::ranges::all_of(lines, [&](const Line& line) {
                                    return line.parameter == lines[0].parameter;
                                });
    for (CChannel* channel : channels) {
        const auto isOwn = [&](const Line& line) {
            return owners.Match(line, *channel->owner) &&
                   (ofOneParameter || FindParameter(*channel->owner, line.parameter) == channel);
        };
        const bool takesAll = channels.size() == 1 && std::ranges::none_of(lines, isOwn);
        for (const Line& line : lines)
            if ((takesAll || isOwn(line)) && HasUnitOf(*channel, line)) PasteLine(*channel, line, pasteStartFrame);
    }
}

// A single actor takes what was copied from any other; of several, the keys of its own name.
void CKeyClipboard::PasteIntoActors(const PointerListOf<actor>& actors, CStringScanner& text) const {
    if (actors.GetCount() == 0) return;
    const std::vector<Line> lines = ReadLines(text);
    const KeyOwners owners(lines, actors, actors.GetCount() == 1 && AreOfOneActor(lines));
    LentChains lent;
    const std::list<SwitchedLimbs> limbs = LimbsAsCopied(lines, owners, actors, lent);
    for (const Line& line : lines) {
        for (const actor* object : actors) {
            if (!owners.Match(line, *object)) continue;
            if (CChannel* channel = FindParameter(*object, line.parameter)) PasteLine(*channel, line, pasteStartFrame);
        }
    }
}

// ---- Values of the current actor ----

// Under the names of the dials: Bend goes to Bend, whichever axis that is in the other part. Of several dials with one
// name only the first is found by it.
void TUIDoc::CopyCurrentValues() const {
    if (!gCurrentActor) return;
    const int frame = int(animController->CurrentFrame());
    std::string text;
    for (CChannel* channel : gCurrentActor->channels) {
        if (channel->IsHidden()) continue;
        const bool isFound = FindParameter(*gCurrentActor, channel->displayName) == channel;
        WriteKeyLine(*ChannelToSet(channel), isFound ? channel->displayName : channel->internalName, frame, 0, text);
    }
    CKeyClipboard::PutText(text);
}

void TUIDoc::PasteCurrentValues() {
    actor* const object = gCurrentActor;
    CStringScanner text;
    if (!object || !CKeyClipboard::GetText(text)) return;
    BeginUndoStep();
    const int frame = int(animController->CurrentFrame());
    const std::vector<Line> lines = ReadLines(text);
    {
        PointerListOf<actor> posed;
        posed.Append(PartUnder(object));
        LentChains lent;
        const std::list<SwitchedLimbs> limbs = LimbsAsCopied(lines, KeyOwners(lines, posed, true), posed, lent);
        for (const Line& line : lines) {
            CChannel* const channel = ChannelToSet(FindParameter(*object, line.parameter));
            if (!channel) continue;
            channel->SetValue(line.value);
            TakeInterpolation(*channel, frame, line.flags);
        }
    }
    for (actor* part : ForWhom(*this, Whom::Both).elements) UpdateActor(part);
    FinishChange(*this);
}
