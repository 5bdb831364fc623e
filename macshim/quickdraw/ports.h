// Graphics ports: where drawing goes. One of them is current.
#pragma once

#include "macshim/quickdraw/port_types.h"

// 256 ports can be open at a time; one more is left with patStretch -1 and cannot be drawn into.
void OpenPort(GrafPtr port);
void OpenCPort(CGrafPtr port);
void InitCPort(CGrafPtr port);  // back to the defaults, with the same handles
void ClosePort(GrafPtr port);
void CloseCPort(CGrafPtr port);
bool LastPortOpened();  // whether the last OpenCPort found room

void SetPort(GrafPtr port);  // anything but an open port makes the screen's port current
void GetPort(GrafPtr* port);
Boolean SetPortBits(const BitMap* bits);
Boolean SetPortPix(PixMapHandle pixels);

void PortSize(int16_t width, int16_t height);
void MovePortTo(int16_t left, int16_t top);
void SetOrigin(int16_t h, int16_t v);
void MSH_PortRectChange();  // after portRect was written directly
void ClipRect(const Rect* r);
void SetClip(RgnHandle region);
void GetClip(RgnHandle region);

void SetStdProcs(QDProcsPtr procs);
void SetStdCProcs(CQDProcsPtr procs);
void MSH_StdProcFix(int32_t on);

// For who brings a device context of its own: the next port opened draws into it.
void SetNextPortWindow(host::HDC dc);
void OpenPortForHDC(CGrafPtr port, host::HDC dc);  // the port does not own it
host::HDC MSH_OffScreenDC(PixMapHandle pixels, uint16_t mode);
void MSH_DialogFontMode(GrafPtr port, int32_t on);

extern GrafPort ScreenPort;  // of the window manager; covers the whole screen

// ---- What QuickDraw asks of windows and dialogs --------------------------------------------------------------------

// Filled by their managers when they start; until then the answer is "nothing".
struct WindowHooks {
    RgnHandle (*updateRgnOf)(GrafPtr window) = nullptr;                    // in the window's local coordinates
    bool (*needsUpdate)(GrafPtr window) = nullptr;                         // after pending paint messages were handled
    bool (*isDefaultButton)(GrafPtr window, const Rect* frame) = nullptr;  // a rounded frame around a dialog's button
    GrafPtr (*frontWindow)() = nullptr;
    host::HBITMAP checkMark = nullptr;  // one-bit; drawn for character 18
};
extern WindowHooks windowHooks;
extern int16_t DialogNestingCount;  // not 0 while a dialog is built or run: new ports take the colours of controls
