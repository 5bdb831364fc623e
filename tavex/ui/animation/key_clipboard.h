// Keys and values on their way through the clipboard, as text that other programs understand: a line for each, with the
// actor, the frame from the start of what was copied, the parameter, the interpolation and the value, between tabs.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>

#include "tavex/base/math_types.h"
#include "tavex/base/pointer_list.h"
#include "tavex/scene/universe/same_thing.h"

class CChannel;
class CStringScanner;
class actor;
class figure;

class CKeyClipboard {
  public:
    // Of the system. Without a text there nothing is read.
    static bool PutText(const std::string& text);
    static bool HasText();
    static bool GetText(CStringScanner& text);

    // Add the keys in the range of frames to the text. Hidden channels stay out.
    void CopyChannelKeys(const CChannel* channel, int firstFrame, int lastFrame, std::string& text);
    void CopyActorKeys(const actor* object, int firstFrame, int lastFrame, std::string& text);
    void CopyFigureKeys(const figure* object, int firstFrame, int lastFrame, std::string& text);

    // Up to the end of the text, or to the first line that is none.
    void PasteIntoChannel(CChannel* channel, CStringScanner& text) const;
    // From the start of the text. The keys of one parameter go into each channel; of several, each takes its own, and a
    // single channel all where there are none of its own.
    void PasteIntoChannels(std::span<CChannel* const> channels, CStringScanner& text) const;
    void PasteIntoActors(const PointerListOf<actor>& actors, CStringScanner& text) const;

    int32_t copyStartFrame = 0;   // frames in the text count from here
    int32_t pasteStartFrame = 0;  // where they begin again

    // What the text doesn't tell of the elements that it names.
    struct Source {
        ObjectRef<actor> element;
        KnownThing thing;
        Vector3 joint = {};           // of what it hangs on
        std::optional<bool> wasHeld;  // a hand or foot, by inverse kinematics
        bool hung = false;            // on something else than its limb or body
    };
    std::map<std::string, Source> sources;  // by internal names
};

extern CKeyClipboard gKeyClipboard;
