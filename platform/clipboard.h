// The clipboard, and files dropped on a window.
#pragma once

#include <string>
#include <vector>

#include "platform/basics.h"

namespace host {

constexpr UINT CF_TEXT = 1, CF_BITMAP = 2, CF_DIB = 8;

BOOL OpenClipboard(HWND owner);  // 0 when it is open already
BOOL CloseClipboard();
BOOL EmptyClipboard();
// Blocks come from GlobalAlloc; for CF_BITMAP it is an HBITMAP. The clipboard owns what is set and what it answers.
HGLOBAL SetClipboardData(UINT format, HGLOBAL block);
HGLOBAL GetClipboardData(UINT format);
BOOL IsClipboardFormatAvailable(UINT format);
UINT EnumClipboardFormats(UINT previous);  // in the order in which they were set; 0 first and at the end

// The windows register here to hear of every change, and report when another program has put text on the host's
// clipboard.
void SetClipboardChangedHook(void (*hook)());
void HostClipboardChanged();

// Files dropped together, where they fell.
using HDROP = struct DroppedFiles*;
HDROP MakeDroppedFiles(POINT point, std::vector<std::string> windowsPaths);
void DragAcceptFiles(HWND window, BOOL accept);
bool AcceptsDroppedFiles(HWND window);
constexpr UINT kCountOfDroppedFiles = 0xFFFFFFFF;
UINT DragQueryFileA(HDROP files, UINT index, char* buffer, UINT size);  // the length; without a buffer the full one
BOOL DragQueryPoint(HDROP files, POINT* point);
void DragFinish(HDROP files);

}  // namespace host
