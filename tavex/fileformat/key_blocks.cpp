// The keys of a channel: a line with frame and value for each, followed by how the curve runs from there.

#include "tavex/fileformat/blocks.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/anim_controller.h"
#include "tavex/scene/channels/channel_kinds.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/universe/universe.h"

namespace {

// Left hands are kept as right ones: turns about these axes change their sign.
bool IsMirrored(const CChannel& channel) {
    return SceneIO(kOtherHandIO) && (channel.IsKindOf(kRotateYChannel) || channel.IsKindOf(kRotateZChannel));
}

// Shorter legs let the hip down less when they bend.
float ShareOfWay(const CChannel& channel) {
    constexpr float kSameLegs = 0.01f;
    const actor& part = *channel.owner;
    const bool isWay = channel.channelId >= kTranslateXId && channel.channelId <= kTranslateZId;
    const bool isTrunk = part.typeCode == kBodyPartType && part.figure && part.parent == part.figure->root;
    if (!SceneIO(kByLegsIO) || !isWay || !isTrunk) return 1;
    gPose.placesTrunk = true;
    if (gPose.thighLength <= 0) return 1;
    const float share = part.figure->MeasureThighLength() / gPose.thighLength;
    return share > 0 && std::abs(share - 1) > kSameLegs ? share : 1;
}

struct KeysBlock {
    CChannel& channel;
    const bool isNew;
    const float share = ShareOfWay(channel);
    std::vector<int> frames;
    int current = channel.track->KeyCount() - 1;  // the key that the lines below it are about; -1: one left out
};

// The value as it is stored: what setting it would do besides (limits, the scale that goes with a focal length) has its
// own place in the file.
void SetStoredKey(KeysBlock& block, int frame, float value) {
    CChannel& channel = block.channel;
    CKeyTrack& track = *channel.track;
    if (channel.link || dynamic_cast<COffsetChannel*>(&channel)) channel.SetValueAtFrame(value, frame);
    const bool wasStatic = track.IsStatic();
    track.SetStatic(false);
    block.current = track.SetKey(frame, value);
    track.SetStatic(wasStatic);
    // What stands still takes the first frame of a motion.
    if (!SceneIO(kFrameRangeIO | kOneKeyIO) || frame == int(channel.scene->animController->CurrentFrame()))
        channel.staticValue = value;
    channel.cacheFirstFrame = -1;
    channel.owner->Invalidate();
    channel.owner->MarkChanged();
}

void ReadKey(SceneReader& in, KeysBlock& block) {
    int32_t frame = 0;
    float value = 0;
    if (!in.Read(frame, value) || (SceneIO(kNewChannelsIO) && !block.isNew)) return;
    CChannel& channel = block.channel;
    if (channel.IsRelative()) value = 0;
    if (IsMirrored(channel)) value = -value;
    value *= block.share;
    if (SceneIO(kAllKeysIO)) {
        CKeyTrack& track = *channel.track;
        for (const KeyRecord& key : track.Keys()) block.frames.push_back(key.frame);
        const bool wasStatic = track.IsStatic();
        track.SetStatic(false);
        channel.KeyAllWithValue(value);
        if (wasStatic) track.SetStatic(true);
        return;
    }

    const CAnimController& animation = *in.scene->animController;
    if (SceneIO(kFrameRangeIO | kOneKeyIO)) frame += int(animation.CurrentFrame());
    // A scene may tell its length after its keys; those beyond the end go when it has been read.
    block.current = -1;
    if (frame < 0 || (SceneIO(kMergeIO) && frame >= animation.FrameCount())) return;
    SetStoredKey(block, frame, value);
    block.frames.push_back(frame);
}

template <int flag>
void ReadInterpolation(SceneReader&, KeysBlock& block) {
    if (!SceneIO(kNewChannelsIO)) block.channel.track->SetKeyFlags(block.current, flag);
}

constexpr auto kKeywords = KeywordTable<KeysBlock>({
    {"k", ReadKey},
    {"sl",
     [](SceneReader& in, KeysBlock& block) {
         float sl = 0;
         if (in.Read(sl) && !SceneIO(kNewChannelsIO)) block.channel.track->SetKeySl(block.current, sl);
     }},
    {"spl", ReadInterpolation<kSplineKey>},
    {"lin", ReadInterpolation<kLinearKey>},
    {"con", ReadInterpolation<kConstantKey>},
    {"sm",
     [](SceneReader&, KeysBlock& block) {
         if (!SceneIO(kNewChannelsIO)) block.channel.track->ClearBreak(block.current);
     }},
    {"br",
     [](SceneReader&, KeysBlock& block) {
         if (!SceneIO(kNewChannelsIO)) block.channel.track->SetBreak(block.current);
     }},
    {"static",
     [](SceneReader& in, KeysBlock& block) {
         bool on = false;
         if (in.Read(on) && !SceneIO(kNewChannelsIO)) block.channel.track->SetStatic(on);
     }},
});

}  // namespace

std::vector<int> ReadKeysBlock(SceneReader& in, CChannel& channel, bool isNew) {
    if (in.keyedFrames.last > 0) channel.track->DeleteKeysInRange(in.keyedFrames.first, in.keyedFrames.last);
    KeysBlock block = {channel, isNew};
    ReadBlock(in, block, kKeywords);
    return std::move(block.frames);
}

// ---- Writing ----

static void WriteKeyDetails(SceneWriter& out, const KeyRecord& key) {
    out("\t\t\t\tsl  ", key.sl, "\n");
    if (key.flags & kSplineKey) {
        out("\t\t\t\tspl\n");
    } else if (key.flags & kLinearKey) {
        out("\t\t\t\tlin\n");
    } else if (key.flags & kConstantKey) {
        out("\t\t\t\tcon\n");
    }
    out(key.flags & kBreakKey ? "\t\t\t\tbr\n" : "\t\t\t\tsm\n");
}

// The goal of a chain that hangs on its limb shows nothing of the way that it went for the chain. A figure without the
// chain would.
static bool IsHeldByLimb(const CChannel& channel) {
    const actor& owner = *channel.owner;
    return channel.channelId >= kTranslateXId && channel.channelId <= kTranslateZId && owner.IsChainGoal() &&
           owner.parent == owner.nonInkyParent;
}

void WriteKeysBlock(SceneWriter& out, CChannel& channel) {
    const CKeyTrack& track = *channel.track;
    const bool isNothing = SceneIO(kPoseIO) && IsHeldByLimb(channel);
    const float sign = IsMirrored(channel) ? -1.0f : 1.0f;
    const auto writeKey = [&](int frame, float value) {
        out("\t\t\t\tk  ", frame, "  ", isNothing ? 0.0f : value * sign, "\n");
    };

    out("\t\t\tkeys\n\t\t\t\t{\n");
    if (IsDefinitionKept(*channel.owner)) out("\t\t\t\tstatic  ", track.IsStatic(), "\n");
    if (SceneIO(kOneKeyIO | kFrameRangeIO) && track.IsStatic()) {
        writeKey(0, channel.staticValue);
    } else if (SceneIO(kOneKeyIO)) {
        const CAnimController* animation = channel.scene ? channel.scene->animController.get() : nullptr;
        writeKey(0, track.ValueAt(animation ? std::floor(animation->CurrentFrame()) : 0));
    } else if (SceneIO(kFrameRangeIO)) {
        const auto [first, last] = gWriteFrameRange;
        writeKey(0, track.ValueAt(float(first)));
        for (int i = std::max(track.KeyIndexAtOrBefore(first), 0); i <= track.KeyIndexAtOrBefore(last); ++i) {
            const KeyRecord& key = *track.KeyAt(i);
            if (key.frame > first) writeKey(key.frame - first, key.value);
            WriteKeyDetails(out, key);
        }
    } else {
        for (const KeyRecord& key : track.Keys()) {
            writeKey(key.frame, key.value);
            WriteKeyDetails(out, key);
        }
    }
    out("\t\t\t\t}\n");
}
