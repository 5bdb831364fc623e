#include "tavex/scene/props/camera.h"

#include "macshim/quickdraw/colour_state.h"
#include "macshim/quickdraw/lines.h"
#include "macshim/quickdraw/ports.h"
#include "macshim/quickdraw/shapes.h"
#include "macshim/quickdraw/text.h"
#include "tavex/base/rotation_angles.h"
#include "tavex/base/safe_numbers.h"
#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/context/render_context.h"
#include "tavex/render/image/image_renderer.h"
#include "tavex/render/lines/line_renderer.h"
#include "tavex/scene/actor/view_drawing.h"
#include "tavex/scene/channels/channel.h"
#include "tavex/scene/globals.h"
#include "tavex/scene/movie_size.h"
#include "tavex/scene/object_factory.h"
#include "tavex/scene/props/light.h"
#include "tavex/scene/scene_listener.h"
#include "tavex/scene/universe/universe.h"

ObjectRef<camera> gCurrentCamera;
double gTrackballSpeed = 1;

namespace {

constexpr float kEyeDistance = 1.1f;  // of the program's own model, in front of the camera's origin
constexpr float kInchesPerMillimetre = 0.03937007874015748f;
const Vector3 kOrbitCentre = {0, 0.375f, 0};  // the middle of a standing figure

Matrix4 Product(const Matrix4& a, const Matrix4& b) {
    Matrix4 result;
    MatrixMultiply(a, b, result);
    return result;
}

Matrix4 Inverse(const Matrix4& matrix) {
    Matrix4 result;
    MatrixInvert(matrix, result);
    return result;
}

Matrix4 TranslationBy(const Vector3& offset) {
    Matrix4 result;
    MatrixTranslation(offset.x, offset.y, offset.z, result);
    return result;
}

Vector3 AngleBetweenAxis(const Vector3& from, const Vector3& to, double* degrees) {
    *degrees = RadiansToDegrees(std::atan2(Length(Cross(from, to)), Dot(from, to)));
    return Normalized(Cross(from, to));
}

void ClipPort(int left, int top, int right, int bottom) {
    GrafPtr port = nullptr;
    GetPort(&port);
    if (!port || !port->clipRgn) return;
    const auto narrow = [](int value) { return int16_t(std::clamp(value, -32768, 32767)); };
    const Rect clip = {narrow(top), narrow(left), narrow(bottom), narrow(right)};
    ClipRect(&clip);
}

}  // namespace

// ---- Settings ----

void camera::Init(int newValueConvention, int newKeyConvention) {
    Reset();
    aspectFactor = focal = aperture = 1;
    hither = 0.02f;
    yon = 10;
    SetViewport(0, 1, 1, 0);
    cameraModel = CameraModel::Perspective;
    target = nullptr;

    const struct {
        const char* name;
        uint32_t kind;
        int id;
        int flags;
        float value, trackingScale, sensitivity;
    } lens[] = {
        {"aspect", kAspectChannel, 11, kChannelHidden, 1, 0.01f, 1},
        {"focal", kFocalChannel, kFocalId, kForceLimits, 25.4f, 0.1f, 0.1f},
        {"aperture", kApertureChannel, 13, kChannelHidden, 1, 0.025f, 0.025f},
        {"hither", kHitherChannel, 14, kChannelHidden, 0.02f, 0.005f, 0.025f},
        {"yon", kYonChannel, 15, kChannelHidden, 10, 0.1f, 0.1f},
    };
    for (const auto& kind : lens) {
        auto* channel = NewObject<CChannel>(kind.kind, scene);
        channel->Init(kind.name, 1, kind.id, this, kind.flags);
        channel->SetForGood(kind.value);
        channel->SetTrackingScale(kind.trackingScale);
        channel->SetSensitivity(kind.sensitivity);
        if (kind.id == kFocalId) channel->SetMin(0);
        AddChannel(channel, true);
    }
    valueConvention = newValueConvention;
    keyConvention = newKeyConvention;
}

int32_t camera::NotifyOwner(int32_t code, int32_t value) {
    return listener ? listener->OnCamera(this, code, value) : 0;
}

CChannel* camera::CurrentChannel() {
    if (scene) scene->currentCamera = this;
    return actor::CurrentChannel();
}

bool camera::Follow(actor* part) {
    SetParent(part ? part : scene->rootActor.Get());
    if (part && parent != part) return false;
    target = part;
    return true;
}

void camera::SetViewport(float left, float right, float bottom, float top) {
    viewportLeft = left;
    viewportRight = right;
    viewportBottom = bottom;
    viewportTop = top;
}

light* camera::ParentLight() const {
    return parent && parent->IsKindOf(kLightType) ? static_cast<light*>(parent.Get()) : nullptr;
}

bool camera::IsInfiniteLightCamera() const {
    return IsLightCamera() && ParentLight() && ParentLight()->lightType == kInfiniteLight;
}

float camera::FocalFactor() {
    CChannel* channel = FindChannelById(kFocalId);
    if (!channel) return 1;
    const float millimetres = channel->GetValue();
    return millimetres < 0.01f ? 0 : millimetres * kInchesPerMillimetre;
}

float camera::FieldOfView() {
    const float factor = FocalFactor();
    return factor == 0 ? 90 : float(RadiansToDegrees(2 * std::atan2(aspectFactor, 2 * factor)));
}

// ---- Place ----

Matrix4 camera::GetLocalMatrix() {
    Vector3 place = localMatrix.Translation() + MatrixTransformDirection(translation, scaleMatrix) - translation;
    if (target) place += MatrixTransformPoint(target->origin, target->displayMatrix);
    Matrix4 matrix = localMatrix;
    for (size_t axis = 0; axis < 3; ++axis) matrix[12 + axis] = place[axis];
    return matrix;
}

Vector3 camera::TranslationFor(const Vector3& way) const {
    Matrix4 fromScale;
    return MatrixInvert(scaleMatrix, fromScale) ? MatrixTransformDirection(way, fromScale) : way;
}

Matrix4 camera::FrameUnder(const actor& holder) const {
    const bool keepsShape = isRigid || (IsLightCamera() && IsStretched(holder.worldMatrix));  // or it tears shadows
    const bool stretches = &holder == parent && !keepsShape;
    Matrix4 frame =
        stretches ? holder.worldMatrix : WithoutStretch(holder.worldMatrix, SizeByVolume(holder.worldMatrix));
    // Under an infinite light the camera turns along but stays where it is.
    const auto* lamp = dynamic_cast<const light*>(&holder);
    if (lamp && lamp->lightType == kInfiniteLight) frame[12] = frame[13] = frame[14] = 0;
    return frame;
}

void camera::UpdateWorldMatrix() {
    Matrix4 world = GetLocalMatrix();
    parentFrame = {};
    if (!target && parent) {
        const Matrix4 frame = FrameUnder(*parent);
        parentFrame = Inverse(frame);
        world = Product(world, frame);
    }
    worldMatrix = displayMatrix = world;
}

void camera::UpdateTransforms() {
    if (scene) scene->InvalidateAllForDisplay();
    actor::UpdateTransforms();
}

const Matrix4& camera::InverseWorldMatrix() {
    return inverseWorldMatrix = Inverse(worldMatrix);
}

// Where the picture is taken from: the scale moves it away.
Vector3 camera::EyePoint() const {
    return MatrixTransformPoint({0, 0, IsPerspective() ? kEyeDistance * scaleMatrix[10] : 0}, worldMatrix);
}

JointPoints camera::ComputeJointPoints() {
    const Vector3 eye = EyePoint();
    return {eye, eye + MatrixTransformDirection({0, 0, -0.1f}, worldMatrix),
            eye + MatrixTransformDirection({0, 0.1f, 0}, worldMatrix)};
}

bool camera::ApplyPointAtPass(bool updateFirst) {
    const bool moved = actor::ApplyPointAtPass(updateFirst);
    if (updateFirst) InverseWorldMatrix();
    return moved;
}

float camera::Depth(const Vector3& worldPoint) {
    const float z = MatrixTransformPoint(worldPoint, InverseWorldMatrix()).z;
    return std::abs(IsPerspective() && focal != 0 ? kEyeDistance * scaleMatrix[10] - z : z);
}

// ---- From pixels into the world ----

Vector3 camera::Unproject(float x, float y, float depth) {
    const float front = focal != 0 ? 0 : -kEyeDistance;
    const Vector3 start = MatrixTransformPoint({x, y, front}, inverseViewMatrix);
    const Vector3 ray = Normalized(MatrixTransformPoint({x, y, front - 1}, inverseViewMatrix) - start);
    if (focal == 0) return start + ray * depth;

    // The rays to the corners of the picture are longer than the one to its middle.
    ViewRect view;
    scene->GetViewRect(&view);
    const float width = float(std::max(view.Width(), 1)), height = float(std::max(view.Height(), 1));
    const float across = aperture * (x - (float(view.left) + width / 2)) / width;
    const float up = aperture * (y - (float(view.top) + height / 2)) / (height * aspectFactor);
    return EyePoint() + ray * (depth * std::sqrt(1 + (across * across + up * up) / (focal * focal)));
}

bool camera::PickGroundPoint(float x, float y, Vector3* out) {
    const Vector3 start = MatrixTransformPoint({x, y, 0}, inverseViewMatrix);
    const Vector3 ray = MatrixTransformPoint({x, y, -1}, inverseViewMatrix) - start;
    if (ray.y == 0) return false;
    const float distance = -start.y / ray.y;
    if (!(distance >= 0 && distance <= 100000)) return false;
    *out = start + ray * distance;
    out->y = 0;
    return true;
}

void camera::UpdatePixelSize(float x, float y) {
    const actor* subject = scene->currentActor && scene->currentActor != this ? scene->currentActor.Get() : nullptr;
    const float depth = Depth(subject ? MatrixTransformPoint(subject->origin, subject->displayMatrix)
                                      : MatrixTransformPoint(origin, displayMatrix));
    const Vector3 step = Unproject(x + 1, y, depth) - Unproject(x, y, depth);
    pixelSize = std::max({std::abs(step.x), std::abs(step.y), std::abs(step.z), 0.005f});
}

// ---- The picture ----

// From the world to the image plane, where the picture reaches from -1 to 1.
Matrix4 camera::ProjectionOntoImagePlane(float aspect) {
    MatrixCameraProjection(aperture, aspect, focal, projection);
    const Matrix4 toCamera = Inverse(Product(scaleMatrix, worldMatrix));
    if (!IsPerspective()) return Product(toCamera, projection);
    return Product(Product(toCamera, TranslationBy({0, 0, -kEyeDistance})), projection);
}

Matrix4 camera::ComputeViewMatrix() {
    ViewRect view;
    scene->GetViewRect(&view);
    const float aspect = IsLightCamera() || !view.Height() ? 1 : float(view.Width()) / float(view.Height());
    Matrix4 toUnitSquare;
    MatrixViewport(0, 1, 0, 1, 1, toUnitSquare);
    return Product(ProjectionOntoImagePlane(aspect), toUnitSquare);
}

CameraViewport camera::ComputeViewport() {
    ViewRect view;
    scene->GetViewRect(&view);
    CameraViewport port;

    if (gShadowPass && ParentLight()) {
        port.width = port.height = ParentLight()->depthMapSize;
        port.right = port.bottom = float(port.width);
        return port;
    }
    if (const PictureSize& size = scene->pictureSize; size.width) {
        port.width = size.width;
        port.height = size.height;
        if (size.fitView && view.Width() && view.Height()) {
            // All of the view fits in, with bars above and below or at the sides.
            const double viewShape = double(view.Height()) / view.Width();
            const bool isTaller = double(size.height) / size.width >= viewShape;
            const int barY = isTaller ? int((size.height - size.width * viewShape) / 2) : 0;
            const int barX = isTaller ? 0 : int((size.width - size.height / viewShape) / 2);
            port.width -= 2 * barX;
            port.height -= 2 * barY;
            port.left = float(barX);
            port.top = float(barY);
        }
    } else {
        const bool isRenderedElsewhere = gCustomRendered && gSceneRenderer && gSceneRenderer->toNewWindow;
        const ImageSize whole = isRenderedElsewhere ? SizeInNewWindow() : ImageSize{view.Width(), view.Height()};
        port.width = whole.width;
        port.height = whole.height;
    }
    port.right = port.left + float(port.width) * viewportRight;
    port.bottom = port.top + float(port.height) * viewportBottom;
    port.left += float(port.width) * viewportLeft;
    port.top += float(port.height) * viewportTop;
    ClipPort(ToInt(std::min(port.left, port.right)), ToInt(std::min(port.top, port.bottom)),
             ToInt(std::max(port.left, port.right)), ToInt(std::max(port.top, port.bottom)));
    return port;
}

void camera::ClipToView() {
    ViewRect view;
    scene->GetViewRect(&view);
    const PictureSize& size = scene->pictureSize;
    size.width ? ClipPort(0, 0, size.width, size.height) : ClipPort(view.left, view.top, view.right, view.bottom);
}

// How many times as large as in the view the whole picture is: on paper, or in a large movie.
static float Enlargement(CUniverse& scene, const CameraViewport& port) {
    ViewRect view;
    scene.GetViewRect(&view);
    return view.Height() > 0 ? std::max(std::abs(port.bottom - port.top) / float(view.Height()), 1.0f) : 1;
}

// A frame around the picture, with the camera's name in it.
void camera::DrawLabel(const CameraViewport& port) const {
    const auto pixel = [](float place) { return int16_t(std::clamp(ToInt(place), INT16_MIN, INT16_MAX)); };
    const auto [left, right] = std::minmax({pixel(port.left), pixel(port.right)});
    const auto [top, bottom] = std::minmax({pixel(port.top), pixel(port.bottom)});
    RGBForeColor(&gForegroundColor);
    const Rect frame = {top, left, bottom, right};
    FrameRect(&frame);
    TextSize(12);
    MoveTo(int16_t(left + 4), int16_t(top + 12));
    DrawText(displayName.data(), 0, int16_t(displayName.size()));
}

void camera::RenderView() {
    if (HasFlag(kActorOff) || !scene || scene->currentCamera != this || gDrawingInterrupted) return;

    const CameraViewport port = ComputeViewport();
    if (IsLightCamera() && parent) {
        scene->CollectShadows();
        UpdateTransforms();
    }
    if (port.width != scene->drawnWidth || port.height != scene->drawnHeight) {
        scene->drawnWidth = port.width;
        scene->drawnHeight = port.height;
        SetChangedForDisplay(true);
        scene->UpdateAndSolve();
    }
    InverseWorldMatrix();

    aspectFactor = IsLightCamera() || !port.height ? 1 : float(port.width) / float(port.height);
    Matrix4 toPixels;
    MatrixViewport(port.left, port.right, port.bottom, port.top, aspectFactor, toPixels);
    const Matrix4 view = Product(ProjectionOntoImagePlane(aspectFactor), toPixels);
    gViewMatrix = scene->viewMatrix = view;
    gCurrentCamera = this;
    if (gShadowPass && IsLightCamera() && ParentLight()) ParentLight()->depthMatrix = view;

    if (gDepthCue) scene->ComputeDepthRange(view);
    // Lines grow, but less than the picture: they stay visible on paper, and leave what only a large picture shows.
    if (gCurrentRenderContext && !gShadowPass)
        gCurrentRenderContext->LineRenderer()->thickness = std::sqrt(Enlargement(*scene, port));
    scene->DrawSceneChecked(view, true);
    if (scene->display.cameraLabels && ShowsAids()) DrawLabel(port);  // over the floor
    if ((gCustomRendered || !gCurrentRenderContext) && !gDrawingInterrupted) FinishWithoutContext(scene);

    ClipToView();
    inverseViewMatrix = Inverse(view);
    UpdatePixelSize((port.left + port.right) / 2, (port.top + port.bottom) / 2);
}

// ---- Turning ----

void camera::SetRotation(const Matrix4& rotation) {
    const RotationChannels rotations = RotationOrder();
    Vector3 angles;
    MatrixToAngles(rotation, angles, rotations.order, rotationAngles);
    for (int axis = 0; axis < 3; ++axis) {
        if (std::abs(angles[axis]) < 0.00001f) angles[axis] = 0;
        if (rotations.channels[axis]) rotations.channels[axis]->SetValue(angles[axis]);
    }
}

void camera::Bend(float dx, float dy, float dz, float) {
    SetEndPoint({0, 0, 0.06f});
    const Vector3 end = Normalized(MatrixTransformPoint(endPoint, Product(scaleMatrix, worldMatrix)));
    double degrees = 0;
    const Vector3 axis = AngleBetweenAxis(end, Normalized(end + Vector3{dx, dy, dz}), &degrees);
    Matrix4 turn;
    MatrixRotationAboutAxis(axis, degrees, turn);
    SetRotation(Product(localMatrix, turn));
    UpdateTransforms();
}

void camera::Trackball(const Vector3& firstPoint, const Vector3& secondPoint) {
    // Both points on a ball of glass around the picture.
    ViewRect view;
    scene->GetViewRect(&view);
    const float width = float(view.Width()), height = float(view.Height());
    const Vector3 centre = {width / 2, height / 2, 0};
    const auto onBall = [&](const Vector3& point, Vector3* out) {
        return RaySphereIntersect({width - point.x, point.y, 0}, {width / 2, height / 2, width / 2}, centre, width,
                                  *out);
    };
    Vector3 first, second;
    if (!onBall(firstPoint, &first) || !onBall(secondPoint, &second)) return;

    first = MatrixTransformDirection(first - centre, localMatrix);
    second = MatrixTransformDirection(second - centre, localMatrix);
    double degrees = 0;
    const Vector3 axis = AngleBetweenAxis(second, first, &degrees);
    if (degrees == 0) return;
    Matrix4 turn;
    MatrixRotationAboutAxis(axis, 2 * degrees * gTrackballSpeed, turn);

    // The main camera flies around the figure; others turn on the spot.
    const bool orbits = IsPerspective() && !target && (!parent || !parent->figure);
    const Matrix4 newLocal = Product(localMatrix, turn);
    const Vector3 place = GetLocalMatrix().Translation() - kOrbitCentre;
    SetRotation(newLocal);
    if (orbits) {
        UpdateLocalMatrix();
        const Vector3 wanted = MatrixTransformDirection(place, turn) + kOrbitCentre;
        const Vector3 move = TranslationFor(wanted - GetLocalMatrix().Translation());
        for (int i = 0; i < 3; ++i) {
            if (CChannel* channel = FindChannelById(kTranslateXId + i))
                channel->SetValue(channel->GetValue() + move[i]);
        }
    }
    UpdateTransforms();
}

void camera::Zoom(float scale) {
    CChannel* channel = FindChannelById(kScaleId);
    if (!channel) return;
    const float before = channel->GetValue();
    channel->SetValue(scale);
    const float factor = before / channel->GetValue();
    for (int axis = 0; axis < 3; ++axis)
        if (CChannel* place = FindChannelById(kTranslateXId + axis)) place->SetValue(place->GetValue() * factor);
}

// ---- The scene as the camera draws it ----

void CUniverse::ComputeDepthRange(const Matrix4& view) {
    gDepthMin = 100000;
    gDepthMax = -100000;
    const auto widen = [&](actor* object) {
        float nearest = 0, farthest = 0;
        object->ScreenDepthRange(view, &nearest, &farthest);
        gDepthMin = std::min(gDepthMin, nearest);
        gDepthMax = std::max(gDepthMax, farthest);
    };
    ForEachShownFigure([&](figure* object) { object->actors.ForEach(widen); });
    actors.ForEach(widen);
}

static bool HasBodiesOfLines(CUniverse& scene) {
    bool hasLines = false;
    const auto look = [&](const actor* object) { hasLines = hasLines || IsDrawnAsLines(*object); };
    scene.actors.ForEach(look);
    scene.ForEachShownFigure([&](figure* object) { object->actors.ForEach(look); });
    return hasLines;
}

int CUniverse::DrawSceneChecked(const Matrix4& view, bool withLights) {
    if (gDrawingInterrupted) return kDrawingInterrupted;
    // The ground first, and what lies flat on it: shadows fall on both.
    actor* const ground = FindActor("GROUND");
    if (ground) {
        if (const int error = ground->Draw(view)) return error;
    }
    std::vector<actor*> standing;
    for (actor* object : actors) {
        if (object == ground || object->IsKindOf(kLightType)) continue;
        if (!object->LiesOnGround())
            standing.push_back(object);
        else if (const int error = object->Draw(view))
            return error;
    }
    const auto drawBodies = [&] {
        for (actor* object : standing)
            if (const int error = object->Draw(view)) return error;
        return DrawFigures(view);
    };
    {
        const Restoring stage(drawingStage, DrawingStage::Whole);
        if (!IsDrawnOnScreen(this) && HasBodiesOfLines(*this)) {
            drawingStage = DrawingStage::Shadows;
            if (const int error = drawBodies()) return error;
            drawingStage = DrawingStage::Bodies;
        }
        if (const int error = drawBodies()) return error;
    }
    if (!withLights) return 0;
    for (light* object : lights) {
        if (const int error = object->Draw(view)) return error;
    }
    return 0;
}

int CUniverse::DrawFigures(const Matrix4& view) {
    for (figure* object : figures) {
        if (!object->displayOn) continue;
        if (gDrawingInterrupted) return kDrawingInterrupted;
        for (actor* part : object->actors) {
            if (part->IsKindOf(kLightType)) continue;
            if (const int error = part->Draw(view)) return error;
        }
        if (drawingStage != DrawingStage::Shadows) object->DrawGuides();
    }
    return gDrawingInterrupted ? kDrawingInterrupted : 0;
}

void CUniverse::CollectShadows() {
    InitBounds(&shadowBounds);
    const auto extend = [&](actor* object) {
        if (object->HasFlag(kActorCastsShadow)) object->ExtendBounds(&shadowBounds);
    };
    ForEachShownFigure([&](figure* object) { object->actors.ForEach(extend); });
    actors.ForEach(extend);
}

int CUniverse::CurrentCameraCommand() const {
    const struct {
        camera* slot;
        const char* name;
        int command;
    } cameras[] = {
        {mainCamera, nullptr, 1024},         {rightCamera, nullptr, 1029},      {leftCamera, nullptr, 1374},
        {dollyCamera, nullptr, 1375},        {posingCamera, nullptr, 1376},     {topCamera, nullptr, 1028},
        {frontCamera, nullptr, 1027},        {faceCamera, "FACE_CAMERA", 1398}, {lHandCamera, "LHAND_CAMERA", 1396},
        {rHandCamera, "RHAND_CAMERA", 1397}, {nullptr, "AUX_CAMERA", 1480},     {nullptr, "BACK_CAMERA", 1482},
        {nullptr, "BOTTOM_CAMERA", 1481},
    };
    if (!currentCamera) return 1024;
    for (const auto& [slot, name, command] : cameras) {
        if (slot == currentCamera || (name && FindActor(name) == currentCamera)) return command;
    }
    return 1024;
}

const Matrix4& CUniverse::CurrentCameraWorldMatrix() const {
    return currentCamera->worldMatrix;
}
