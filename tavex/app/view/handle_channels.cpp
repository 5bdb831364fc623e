#include "tavex/app/view/handle_channels.h"

#include "classlib/application.h"
#include "macshim/quickdraw/quickdraw.h"
#include "macshim/toolbox.h"
#include "macshim/toolboxui/toolboxui.h"
#include "tavex/app/view/handle_track_tasks.h"
#include "tavex/app/view/main_view_pane.h"
#include "tavex/app/view/tool_mouse_tasks.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/scene/actor/actor.h"
#include "tavex/scene/actor/zone_partners.h"
#include "tavex/scene/figure/figure.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/props/camera.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

namespace {

constexpr int16_t kZoneCursor = 155, kInsertCursor = 157, kPointCursor = 158, kDeleteCursor = 159;

// ---- Drawing ----

constexpr RGBColor kRed = {0xFFFF, 0, 0}, kGreen = {0, 0xFFFF, 0}, kWhite = {0xFFFF, 0xFFFF, 0xFFFF};

void DrawLine(const Vector3& from, const Vector3& to, const RGBColor& colour) {
    RGBForeColor(&colour);
    MoveTo(int16_t(std::lrint(from.x)), int16_t(std::lrint(from.y)));
    LineTo(int16_t(std::lrint(to.x)), int16_t(std::lrint(to.y)));
}

// A line across each end of a segment.
void DrawEndTicks(const Vector3& from, const Vector3& to, const RGBColor& atFrom, const RGBColor& atTo) {
    constexpr float kHalfLength = 5;
    const Vector3 along = Normalized(Vector3{to.x - from.x, to.y - from.y, 0}) * kHalfLength;
    const Vector3 across = {-along.y, along.x, 0};
    if (across == Vector3{}) return;
    DrawLine(from + across, from - across, atFrom);
    DrawLine(to + across, to - across, atTo);
}

std::vector<Vector3> OnScreen(std::vector<Vector3> places) {
    MatrixTransformPoints(places.data(), places.data(), int(places.size()), gViewMatrix);
    return places;
}

// ---- Frames ----

// The part whose joint a channel smooths.
const actor& TurningPart(const CZoneChannel& channel) {
    return channel.IsFlipped() && channel.otherActor ? *channel.otherActor : *channel.owner;
}

// From the part's axes to the world, as if it stood still in the frame of another one.
Matrix4 AxesToWorld(const actor& part, const actor& frame) {
    return AffineProduct(part.inverseOrientationMatrix, frame.displayMatrix);
}

Vector3 InAxes(const Vector3& world, const actor& part, const actor& frame) {
    Matrix4 fromWorld;
    MatrixInvert(AxesToWorld(part, frame), fromWorld);
    return MatrixTransformPoint(world, fromWorld);
}

Vector3 MotionIn(const actor& frame, const Vector3& from, const Vector3& to) {
    return MatrixTransformDirection(to - from, frame.inverseDisplayMatrix);
}

const actor& FrameAbove(const actor& part) {
    return part.parent ? *part.parent : part;
}

// The joint itself moves, with all zones around it.
void MoveJoint(actor& part, const Vector3& place) {
    part.SetOriginPoint(place, true);
    if (part.figure) {
        for (actor* other : part.figure->actors)
            for (CChannel* channel : other->channels) {
                auto* zone = channel->IsKindOf(kAnyJointChannel) ? static_cast<CZoneChannel*>(channel) : nullptr;
                if (zone && zone->IsFlipped() && zone->otherActor == &part) zone->center = place;
            }
    }
    part.RefreshReferringZoneChannels();
}

void ForEachPart(const CZoneChannel& channel, void (*sync)(actor*, CZoneChannel*), CZoneChannel* edited) {
    if (!channel.owner->figure) return;
    for (actor* part : channel.owner->figure->actors) sync(part, edited);
}

Vector3 PointIn(const HandleSettings& settings, int first) {
    return {settings[first], settings[first + 1], settings[first + 2]};
}

}  // namespace

// ---- Clicks ----

template <typename Channel>
bool WithHandles<Channel>::ClickHandles(TUIPane* pane, Point where, int, int64_t) {
    const int handle = ZoneHandleAt(*this, where);
    if (handle >= 0) DragZoneHandle(*pane, *this, *this, handle, where);
    return handle >= 0;
}

template <typename Channel>
bool WithHandles<Channel>::HandleCursor(Point where, Region**) {
    if (ZoneHandleAt(*this, where) < 0) return false;
    ShowToolCursor(kZoneCursor);
    return true;
}

template class WithHandles<CPreviewZoneChannel>;
template class WithHandles<CJointChannel>;
template class WithHandles<CSmoothScaleChannel>;

// ---- Beginning and end of a part ----

std::vector<Vector3> TUICenterChannel::HandlePlaces() const {
    return {MatrixTransformPoint(owner->origin, owner->displayMatrix),
            MatrixTransformPoint(owner->endPoint, owner->displayMatrix)};
}

void TUICenterChannel::MoveHandle(int handle, const Vector3& from, const Vector3& to) {
    HandleSettings settings = GetSettings();
    const Vector3 motion = MotionIn(handle == 0 ? FrameAbove(*owner) : *owner, from, to);
    for (int axis = 0; axis < 3; ++axis) settings[3 * handle + axis] += motion[axis];
    SetSettings(settings);
}

HandleSettings TUICenterChannel::GetSettings() const {
    const Vector3 &begin = owner->origin, &end = owner->endPoint;
    return {begin.x, begin.y, begin.z, end.x, end.y, end.z};
}

void TUICenterChannel::SetSettings(const HandleSettings& settings) {
    startPoint = PointIn(settings, 0);
    endPoint = PointIn(settings, 3);
    if (startPoint != owner->origin) MoveJoint(*owner, startPoint);
    owner->SetEndPoint(endPoint);
}

// ---- Bends and twists ----

// A bend's angles run in the plane across its axis, as its zones are measured. The first and the last limit what stays
// with the part above.
std::vector<Vector3> TUIJointChannel::HandlePlaces() const {
    const actor& part = TurningPart(*this);
    const int axis = Axis();
    if (IsTwist()) {
        std::vector<Vector3> places = {part.origin, part.origin};
        places[0][axis] = startPt;
        places[1][axis] = endPt;
        const Matrix4 toWorld = AxesToWorld(part, part);
        MatrixTransformPoints(places.data(), places.data(), 2, toWorld);
        return places;
    }
    const Vector3 size = part.boundsMax - part.boundsMin;
    const float length = std::max(0.75f * std::max({size.x, size.y, size.z}), 0.1f);
    const int right = axis == 0 ? 2 : 0, up = axis == 1 ? 2 : 1;
    const Matrix4 above = AxesToWorld(part, FrameAbove(part)), own = AxesToWorld(part, part);
    std::vector<Vector3> places = {MatrixTransformPoint(part.origin, above)};
    for (int i = 0; i < 4; ++i) {
        const double angle = DegreesToRadians(GetAngles()[i]);
        Vector3 place = part.origin;
        place[right] += float(std::cos(angle)) * (axis == 0 ? -length : length);
        place[up] += float(std::sin(angle)) * length;
        places.push_back(MatrixTransformPoint(place, i == 0 || i == 3 ? above : own));
    }
    return places;
}

void TUIJointChannel::DrawHandles() {
    const std::vector<Vector3> places = OnScreen(HandlePlaces());
    if (IsTwist()) {
        DrawLine(places[0], places[1], kWhite);
        DrawEndTicks(places[0], places[1], kRed, kGreen);
    } else {
        for (int zone : {1, 4}) DrawLine(places[0], places[zone], kRed);
        for (int zone : {2, 3}) DrawLine(places[0], places[zone], kGreen);
    }
    ForeColor(blackColor);
}

float TUIJointChannel::AngleOf(int handle, const Vector3& place) const {
    const actor& part = TurningPart(*this);
    const Vector3 arm = InAxes(place, part, handle == 1 || handle == 4 ? FrameAbove(part) : part) - part.origin;
    const int axis = Axis(), right = axis == 0 ? 2 : 0, up = axis == 1 ? 2 : 1;
    return float(RadiansToDegrees(std::atan2(arm[up], axis == 0 ? -arm[right] : arm[right])));
}

void TUIJointChannel::MoveHandle(int handle, const Vector3& from, const Vector3& to) {
    const actor& part = TurningPart(*this);
    HandleSettings settings = GetSettings();
    if (IsTwist()) {
        settings[7 + handle] += InAxes(to, part, part)[Axis()] - InAxes(from, part, part)[Axis()];
    } else if (handle == 0) {
        const Vector3 motion = MotionIn(FrameAbove(part), from, to);
        for (int axis = 0; axis < 3; ++axis) settings[axis] += motion[axis];
    } else {
        float* angles = &settings[3];
        angles[handle - 1] = NormalizeAngle360(angles[handle - 1] + AngleOf(handle, to) - AngleOf(handle, from));
        ComputeZoneAngles(&angles[0], &angles[1], &angles[2], &angles[3], handle);
    }
    SetSettings(settings);
}

HandleSettings TUIJointChannel::GetSettings() const {
    const Vector3& joint = TurningPart(*this).origin;
    const auto [a, b, c, d] = GetAngles();
    return {joint.x, joint.y, joint.z, a, b, c, d, startPt, endPt};
}

void TUIJointChannel::SetSettings(const HandleSettings& settings) {
    auto& part = const_cast<actor&>(TurningPart(*this));
    if (const Vector3 joint = PointIn(settings, 0); joint != part.origin) MoveJoint(part, joint);
    SetAngles(settings[3], settings[4], settings[5], settings[6]);
    startPt = settings[7];
    endPt = settings[8];
    RecalcWeights();
    ForEachPart(*this, IsTwist() ? SyncZoneFramePartnersInActor : SyncJointPartnersInActor, this);
}

// ---- Smooth scaling ----

std::vector<Vector3> TUISmoothScaleChannel::HandlePlaces() const {
    const actor& part = TurningPart(*this);
    std::vector<Vector3> places(4, part.origin);
    for (int i = 0; i < 4; ++i) places[i][axis] = limits[i];
    MatrixTransformPoints(places.data(), places.data(), 4, AxesToWorld(part, part));
    return places;
}

void TUISmoothScaleChannel::DrawHandles() {
    const std::vector<Vector3> places = OnScreen(HandlePlaces());
    const auto draw = [&places](int from, const RGBColor& line, const RGBColor& first, const RGBColor& last) {
        DrawLine(places[from], places[from + 1], line);
        DrawEndTicks(places[from], places[from + 1], first, last);
    };
    const bool isLowOpen = limits[0] == -100, isHighOpen = limits[3] == 100;
    if (!isLowOpen) draw(0, kRed, kRed, kGreen);
    if (!isLowOpen && !isHighOpen) draw(1, kGreen, kGreen, kGreen);
    if (!isHighOpen) draw(2, kRed, kGreen, kRed);
    ForeColor(blackColor);
}

void TUISmoothScaleChannel::MoveHandle(int handle, const Vector3& from, const Vector3& to) {
    const actor& part = TurningPart(*this);
    HandleSettings settings = GetSettings();
    settings[handle] += InAxes(to, part, part)[axis] - InAxes(from, part, part)[axis];
    SetSettings(settings);
}

HandleSettings TUISmoothScaleChannel::GetSettings() const {
    return {limits[0], limits[1], limits[2], limits[3]};
}

void TUISmoothScaleChannel::SetSettings(const HandleSettings& settings) {
    SetLimits(settings[0], settings[1], settings[2], settings[3]);
    RecalcWeights();
    ForEachPart(*this, SyncSmoothScalePartnersInActor, this);
}

// ---- Curves ----

void TUICurveProp::SetControlPoints(std::vector<Vector3d> points) {
    path->Controls() = std::move(points);
    BuildGeometry();
    RefreshAfterPose();
    scene->Notify(cmdRedraw);
}

std::optional<Vector3> TUICurveProp::PixelOf(const Vector3d& point) const {
    const Vector3 world = MatrixTransformPoint(ToFloat(point), displayMatrix);
    Vector3 undivided;
    float w = 0;
    MatrixTransformPointsW(&world, &undivided, &w, 1, gViewMatrix);
    camera* eye = scene->currentCamera;
    const bool canBeBehind = eye && eye->IsPerspective() && eye->FocalFactor() != 0;
    if (canBeBehind && w >= -0.00001f) return {};
    return MatrixTransformPoint(world, gViewMatrix);
}

void TUICurveProp::DrawHandles() const {
    constexpr int kHalf = 4;
    constexpr RGBColor kBlack = {};
    if (!path || HasFlag(kActorOff)) return;
    for (const Vector3d& control : path->Controls()) {
        const std::optional<Vector3> pixel = PixelOf(control);
        if (!pixel) continue;
        const int h = ToInt(pixel->x), v = ToInt(pixel->y);
        const Rect box = {ToShort(v - kHalf), ToShort(h - kHalf), ToShort(v + kHalf), ToShort(h + kHalf)};
        RGBForeColor(&kWhite);
        PaintRect(&box);
        RGBForeColor(&kBlack);
        FrameRect(&box);
    }
}

int TUICurveProp::HandleAt(Point where) const {
    constexpr float kReach = 5;
    if (!path) return -1;
    for (size_t i = 0; i < path->Controls().size(); ++i) {
        const std::optional<Vector3> pixel = PixelOf(path->Controls()[i]);
        if (pixel && std::abs(pixel->x - where.h) <= kReach && std::abs(pixel->y - where.v) <= kReach) return int(i);
    }
    return -1;
}

// The part of the curve that passes near what lies on the ground under the mouse.
int TUICurveProp::SegmentAt(Point where, Vector3d* place) const {
    constexpr double kNear = 0.05;
    Vector3 ground;
    if (!path || !scene->currentCamera || !scene->currentCamera->PickGroundPoint(where.h, where.v, &ground)) return -1;
    *place = ToDouble(MatrixTransformPoint(ground, inverseDisplayMatrix));
    return path->NearestSegment(*place, kNear);
}

bool TUICurveProp::ClickHandles(TUIPane* pane, Point where) {
    constexpr size_t kFewestPoints = 4;
    if (!path) return false;
    const std::vector<Vector3d> before = ControlPoints();
    const int handle = HandleAt(where);
    if (handle >= 0 && IsKeyHeld(kKeyOption) && before.size() > kFewestPoints) {
        std::vector<Vector3d> points = before;
        points.erase(points.begin() + handle);
        SetControlPoints(std::move(points));
        KeepForUndo(*this, before);
        return true;
    }
    if (handle >= 0) return DragControlPoint(*pane, *this, handle, where, before), true;

    Vector3d place;
    const int segment = SegmentAt(where, &place);
    if (segment < 0) return false;
    const int added = path->InsertPoint(segment + 1, place);
    SetControlPoints(path->Controls());
    DragControlPoint(*pane, *this, added, where, before);
    return true;
}

bool TUICurveProp::HandleCursor(Point where) const {
    Vector3d place;
    if (HandleAt(where) >= 0) {
        ShowToolCursor(IsKeyHeld(kKeyOption) && ControlPoints().size() > 4 ? kDeleteCursor : kPointCursor);
    } else if (SegmentAt(where, &place) >= 0) {
        ShowToolCursor(kInsertCursor);
    } else {
        return false;
    }
    return true;
}

float TUICurveProp::CurveDistance(Point where) {
    float nearest = 1e24f;
    if (!path) return nearest;
    for (const CPathCurve::Sample& sample : path->Samples()) {
        const std::optional<Vector3> pixel = PixelOf(sample.point);
        if (!pixel) continue;
        const float h = pixel->x - where.h, v = pixel->y - where.v;
        nearest = std::min(nearest, h * h + v * v);
    }
    return nearest;
}
