// The events that pass between gadgets. The remark names what `data` points at, where there is any.
#pragma once

#include <cstdint>

namespace kelidra {

using EventCode = uint32_t;

inline constexpr uint32_t kFaceTab = 20;  // the id that a scene file must give the tab with the face editor

struct TabOpened {
    uint32_t id = 0;  // of the tab's panel
    int32_t widgetType = 0;
};

struct OptionsToggled {
    EventCode code = 0;
    bool broadcast = false;
};

enum : EventCode {
    kNoEvent = 0,

    // To all.
    kEventTabOpened = 0xC0DE,       // TabOpened; object: the CPanel
    kEventOptionsToggled = 0xC0C0,  // OptionsToggled
    kEventIntroStarted = 0xEFFACE,
    kEventIntroEnded = 0xAFE55E,

    // To the explorer, the browser and the menus.
    kEventFileChosen = 42,  // the name, a C string; object: its folder, a C string
    kEventQuitRequest = 0xDEADF00D,
    kEventLoadEnded = 0xDEC0CA,
    kEventTabPressed = 0xC0D0,    // WidgetEvent
    kEventOpenSubPanel = 0xCACA,  // WidgetEvent; object: the CWidget

    // To the avatar maker, which passes them on to its file manager.
    kEventPackageEntry = 0xBAFFEB0F,    // WidgetEvent
    kEventPackageColour = 0xBAFFEB10,   // WidgetEvent
    kEventPackageAlpha = 0xBAFFEB11,    // WidgetEvent
    kEventPackagePattern = 0xBAFFEB12,  // the file, a C string
    kEventFacePicture = 0xBAFFEB13,     // CImage; the answer is kFaceRefused when the avatar cannot wear it
    kEventFaceColour = 0xBAFFEB14,      // WidgetEvent
    kEventExport = 0xBAFFEB15,
    kEventStripOff = 0xBAFFEB16,  // also from there to the explorer, whose switch follows
    kEventStripOn = 0xBAFFEB17,

    // To the face editor.
    kEventFaceTinted = 0xFACE51,  // a uint32_t 0xFFRRGGBB
    kEventFaceTakenOff = 0xFACE0FF,
};

inline constexpr int kFaceRefused = 1;

}  // namespace kelidra
