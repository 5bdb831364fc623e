// Regions: any set of pixels. Most are rectangles and stay that cheap; others stand on a region of the host or on a
// one-bit mask. Callers read rgnBBox directly.
#pragma once

#include <memory>
#include <type_traits>

#include "macshim/quickdraw/port_types.h"

RgnHandle NewRgn();
RgnHandle NewRgnFromRect(int left, int top, int right, int bottom);  // kept within the wide-open region
void DisposeRgn(RgnHandle region);
void SetEmptyRgn(RgnHandle region);
void SetRectRgn(RgnHandle region, int16_t left, int16_t top, int16_t right, int16_t bottom);
void SetRectRgnLong(RgnHandle region, int left, int top, int right, int bottom);
void RectRgn(RgnHandle region, const Rect* r);
void CopyRgn(RgnHandle source, RgnHandle destination);

// The result may be one of the sources.
void SectRgn(RgnHandle a, RgnHandle b, RgnHandle result);
void UnionRgn(RgnHandle a, RgnHandle b, RgnHandle result);
void DiffRgn(RgnHandle a, RgnHandle b, RgnHandle result);
void XorRgn(RgnHandle a, RgnHandle b, RgnHandle result);

Boolean EmptyRgn(RgnHandle region);
Boolean EqualRgn(RgnHandle a, RgnHandle b);
Boolean PtInRgn(Point pt, RgnHandle region);
Boolean RectInRgn(const Rect* r, RgnHandle region);

void OffsetRgn(RgnHandle region, int16_t dh, int16_t dv);
void InsetRgn(RgnHandle region, int16_t dh, int16_t dv);
void MapRgn(RgnHandle region, const Rect* from, const Rect* to);

// Lines and frames drawn between the two make a region.
void OpenRgn();
void CloseRgn(RgnHandle result);
void XorIntoRecordedRgn(host::HRGN shape);  // of a framed shape, local coordinates; deletes it
void StartRecordedOutline(int pointsSoFar);

// The set pixels of a one-bit image. -148: it is deeper; -152: it cannot be read.
OSErr BitMapToRegion(RgnHandle region, const BitMap* bits);
OSErr BitMapToRegionGlue(RgnHandle region, const BitMap* bits);

// ---- Towards the host ----------------------------------------------------------------------------------------------

host::HRGN MSH_RgnSetToFakeRectRgn(RgnHandle region);  // the box alone; answers the rectangle marker
host::HRGN MSH_RgnSetToRealRectRgn(RgnHandle region);  // a region of the host, owned by this one
void MSH_RgnGetBBoxRECTFromRgn(RgnHandle region, host::RECT* box);
int32_t MSH_IsRectRgn(RgnHandle region);
int16_t MSH_SelectClipRgn(host::HDC dc, RgnHandle region);
host::HRGN HostRegionOf(RgnHandle region);               // a new one with its pixels; the caller deletes it
void SetHostRegion(RgnHandle region, host::HRGN shape);  // takes it over
using HostRegion =
    std::unique_ptr<std::remove_pointer_t<host::HRGN>, decltype([](host::HRGN region) { host::DeleteObject(region); })>;

host::HRGN RegionOfRects(const std::vector<host::RECT>& rects);
std::vector<host::RECT> RectsOfRegion(host::HRGN region);

enum class RegionForm { Rectangle, Host, Mask };
RegionForm FormOf(RgnHandle region);

// The clipping of a port's device context after clipRgn or visRgn changed.
int32_t MSH_ClipRgnChange(GrafPtr port);
int32_t MSH_VisRgnChange(GrafPtr port);  // the same while a window is being updated
extern int16_t UpdateNestingDepth;       // raised by BeginUpdate, lowered by EndUpdate

void InitRegions();
void FreeRegions();
