// The core library's windows, mouse and keyboard, and the events that it makes of a window's messages. Functions answer
// false for a null window and when the system refuses.
#pragma once

#include "platform/ui.h"
#include "tavex/base/vlcore/PublicAPI/geometry.h"

// ---- Events ----

enum VLEventKind : int32_t {
    kVLNoEvent = 0,
    kVLClose = 5,
    kVLActivate = 7,
    kVLDeactivate = 8,
    kVLSizing = 9,
    kVLMaximized = 10,
    kVLMinimized = 11,
    kVLResized = 12,
    kVLMouseDown = 13,
    kVLRightMouseDown = 14,
    kVLMouseUp = 15,
    kVLRightMouseUp = 16,
    kVLMouseMove = 17,
    kVLKeyDown = 18,
    kVLCharacter = 19,
    kVLKeyUp = 20,
    kVLPaint = 21,
    kVLTimer = 22,
    kVLCommand = 23,
    kVLDropFiles = 24,
};

struct TVLEvent {
    host::HWND window = nullptr;
    VLEventKind kind = kVLNoEvent;
    int32_t x = 0, y = 0;  // In the window's client area.
    int32_t character = 0;
    int32_t virtualKey = 0;
    bool shiftDown = false, controlDown = false, altDown = false, capsLockOn = false;
    bool commandDown = false;  // The same as controlDown.
    bool autoRepeat = false;
    bool systemKey = false;  // With Alt held.
    bool doubleClick = false;
    int32_t commandId = 0, notificationCode = 0;
};

// What the core library does not know has the kind 0.
TVLEvent VLTranslateMessage(const host::MSG& message);

// ---- Places and sizes ----

int32_t VLScreenDepth();  // Bits per pixel; 0 without a screen.
TVLRect VLGetScreenRect();
bool VLClientToScreenPoint(host::HWND window, TVLPoint& point);
bool VLClientToScreenRect(host::HWND window, TVLRect& rect);
bool VLScreenToClientPoint(host::HWND window, TVLPoint& point);
bool VLScreenToClientRect(host::HWND window, TVLRect& rect);
bool VLScreenToWindowRect(host::HWND window, TVLRect& rect);

// In the window's client coordinates, so that the frame begins at negative ones.
bool VLGetWindowBounds(host::HWND window, bool withFrame, TVLRect& rect);
bool VLGetFrameMargins(host::HWND window, int32_t& left, int32_t& top, int32_t& right, int32_t& bottom);

bool VLMoveWindow(host::HWND window, const TVLRect& rect);
bool VLMoveWindowTo(host::HWND window, const TVLPoint& topLeft);
bool VLSetClientSize(host::HWND window, int32_t width, int32_t height);

// As if the window had been pressed at its title bar; returns when the button is released. Null: where the pointer is.
// The result is the client area on the screen.
bool VLStartWindowDrag(host::HWND window, const TVLPoint* from = nullptr, TVLRect* client = nullptr);

bool VLIsWindowVisible(host::HWND window);
bool VLShowWindow(host::HWND window);
bool VLShowWindowMaximized(host::HWND window);
bool VLEnableWindow(host::HWND window);

// ---- Painting ----

bool VLUpdateWindow(host::HWND window);
bool VLValidateClient(host::HWND window);
bool VLInvalidateClient(host::HWND window);
bool VLInvalidateRect(host::HWND window, const TVLRect& rect);
bool VLStretchCopy(host::HDC dest, host::HDC source, const TVLRect& destRect, const TVLRect& sourceRect);

// ---- Mouse, keyboard and time, as they are now ----

bool VLIsMouseButtonDown(int32_t button);              // 0 = the primary one, 1 = the other.
TVLPoint VLGetCursorPos(host::HWND window = nullptr);  // On the screen, or in the window's client area.
bool VLSetCursorPos(host::HWND window, TVLPoint point);
bool VLIsKeyDown(int32_t virtualKey);
bool VLIsControlDown();
bool VLIsShiftDown();
bool VLIsAltDown();
bool VLIsCapsLockOn();
bool VLKeyUpPending();
bool VLKeyDownPending();
void VLFlushMouseMessages();
uint32_t VLTickCount();  // In 60ths of a second.
