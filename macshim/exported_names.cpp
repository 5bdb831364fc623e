// Second names of calls. Most belong to calls whose own names the host has taken: the last letter is missing. Libraries
// that look calls up by name ask for these; sources use the full names.
#include "macshim/decimal_arithmetic.h"
#include "macshim/devices/tablet_and_serial.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/scrap.h"
#include "macshim/toolboxui/toolboxui.h"
#include "macshim/utilities/international.h"
#include "macshim/utilities/system.h"
#include "macshim/utilities/toolbox.h"

// clang-format off: a table, a row for each name
extern "C" {

void AnimatePalett(GrafPtr window, CTabHandle colours, int16_t from, int16_t to, int16_t count) {
    AnimatePalette(window, colours, from, to, count);
}
void AppendMen(MenuHandle menu, ConstStringPtr items) {
    AppendMenu(menu, items);
}
OSErr CloseDrive(int16_t refNum) {
    return CloseDriver(refNum);
}
void CloseWindo(WindowPtr window) {
    CloseWindow(window);
}
void CopyRg(RgnHandle from, RgnHandle to) {
    CopyRgn(from, to);
}
void DrawTex(const void* text, int16_t first, int16_t count) {
    DrawText(text, first, count);
}
Boolean EqualRec(const Rect* a, const Rect* b) {
    return EqualRect(a, b);
}
Boolean EqualRg(RgnHandle a, RgnHandle b) {
    return EqualRgn(a, b);
}
void FillRec(const Rect* r, const Pattern* pattern) {
    FillRect(r, pattern);
}
void FillRg(RgnHandle region, const Pattern* pattern) {
    FillRgn(region, pattern);
}
int16_t FindWindo(Point global, WindowPtr* window) {
    return FindWindow(global, window);
}
void FrameRec(const Rect* r) {
    FrameRect(r);
}
void FrameRg(RgnHandle region) {
    FrameRgn(region);
}
OSErr GetCurrentProces(ProcessSerialNumber* process) {
    return GetCurrentProcess(process);
}
Cursor** GetCurso(int16_t id) {
    return GetCursor(id);
}
MenuHandle GetMen(int16_t id) {
    return GetMenu(id);
}
Boolean GetPixe(int16_t h, int16_t v) {
    return GetPixel(h, v);
}
void InsertMen(MenuHandle menu, int16_t beforeID) {
    InsertMenu(menu, beforeID);
}
void InsetRec(Rect* r, int16_t dh, int16_t dv) {
    InsetRect(r, dh, dv);
}
void InsetRg(RgnHandle region, int16_t dh, int16_t dv) {
    InsetRgn(region, dh, dv);
}
void InvertRec(const Rect* r) {
    InvertRect(r);
}
void InvertRg(RgnHandle region) {
    InvertRgn(region);
}
void LineT(int16_t h, int16_t v) {
    LineTo(h, v);
}
void MoveT(int16_t h, int16_t v) {
    MoveTo(h, v);
}
void MoveWindo(WindowPtr window, int16_t h, int16_t v, Boolean front) {
    MoveWindow(window, h, v, front);
}
void OffsetRec(Rect* r, int16_t dh, int16_t dv) {
    OffsetRect(r, dh, dv);
}
void OffsetRg(RgnHandle region, int16_t dh, int16_t dv) {
    OffsetRgn(region, dh, dv);
}
OSErr OpenDrive(ConstStringPtr name, int16_t* refNum) {
    return OpenDriver(name, refNum);
}
void PaintRg(RgnHandle region) {
    PaintRgn(region);
}
Boolean PtInRec(Point pt, const Rect* r) {
    return PtInRect(pt, r);
}
int16_t ReplaceTex(Handle text, Handle replacement, ConstStringPtr key) {
    return ReplaceText(text, replacement, key);
}
void SetCurso(const Cursor* cursor) {
    SetCursor(cursor);
}
void SetRec(Rect* r, int16_t left, int16_t top, int16_t right, int16_t bottom) {
    SetRect(r, left, top, right, bottom);
}
void SetRectRg(RgnHandle region, int16_t left, int16_t top, int16_t right, int16_t bottom) {
    SetRectRgn(region, left, top, right, bottom);
}
void ShowCurso() {
    ShowCursor();
}
void UnionRec(const Rect* a, const Rect* b, Rect* all) {
    UnionRect(a, b, all);
}
void UnionRg(RgnHandle a, RgnHandle b, RgnHandle result) {
    UnionRgn(a, b, result);
}
void XorRg(RgnHandle a, RgnHandle b, RgnHandle result) {
    XorRgn(a, b, result);
}

// The numerics package and the scrap have names from two ages.
double dec2num(const decimal* number) {
    return Dec2Num(number);
}
double iPower(double x, int16_t power) {
    return XpwrI(x, power);
}
double power(double x, double y) {
    return XpwrY(x, y);
}
int32_t rinttol(double x) {
    return Num2LongInt(x);
}
void str2dec(ConstStringPtr text, int16_t* index, decimal* number, int16_t* prefix) {
    Str2Dec(text, index, number, prefix);
}
OSErr LodeScrap() {
    return LoadScrap();
}
OSErr UnlodeScrap() {
    return UnloadScrap();
}

}  // extern "C"
