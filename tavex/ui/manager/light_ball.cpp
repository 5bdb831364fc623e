#include "tavex/ui/manager/light_ball.h"

#include "tavex/base/vectors_and_matrices.h"
#include "tavex/render/context/lights.h"

namespace {

constexpr int32_t kFrontMarker = 6, kBackMarker = 5;  // radii

TVLRect Around(TVLPoint centre, int32_t radius) {
    return {centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius};
}

}  // namespace

bool CLightBall::Light::operator==(const Light& other) const {
    return Length(direction - other.direction) < 1e-3f && colour == other.colour && isCurrent == other.isCurrent;
}

void CLightBall::SetLights(std::vector<Light> now) {
    if (now != lights) ball.reset();
    Change(lights, std::move(now));
}

float CLightBall::MarkerRadius() const {
    return 0.8f * float(Bounds().Width()) / 2;
}

TVLPoint CLightBall::MarkerPlace(int index) const {
    const Vector3 place = lights[size_t(index)].direction * MarkerRadius();
    return {Bounds().left + Bounds().Width() / 2 + int32_t(std::lround(place.x)),
            Bounds().top + Bounds().Height() / 2 - int32_t(std::lround(place.y))};
}

int CLightBall::MarkerAt(TVLPoint point) const {
    int nearest = -1;
    double least = kFrontMarker + 3;
    for (int i = 0; i < int(lights.size()); ++i) {
        const double distance = MarkerPlace(i).DistanceTo(point);
        if (distance > least) continue;
        least = distance;
        nearest = i;
    }
    return nearest;
}

Vector3 CLightBall::DirectionAt(TVLPoint point, bool fromBehind) const {
    Vector3 place = Vector3{float(point.x - Bounds().left - Bounds().Width() / 2),
                            float(Bounds().top + Bounds().Height() / 2 - point.y), 0} *
                    (1 / MarkerRadius());
    const float out = Length(place);
    if (out > 1) place = place * (std::max(2 - out, 0.0f) / out);
    const float height = std::sqrt(std::max(1 - Dot(place, place), 0.0f));
    return {place.x, place.y, (out > 1) != fromBehind ? -height : height};
}

void CLightBall::RenderBall() const {
    const int32_t size = Bounds().Width();
    ball = std::make_shared<TVLImage>(size, size, 32, true, VLImageMemory::Plain);
    if (!ball->IsValid()) return;
    TVLBlitter().FillRect(ball->PixelMap(), nullptr, Argb(look::kPanel));

    TVLLightSet set;
    set.diameter = size;
    set.sphereLights.assign(lights.size(), {});
    for (size_t i = 0; i < lights.size(); ++i) {
        const auto& [direction, colour, isCurrent] = lights[i];
        set.sphereLights[i].SetDirection({-direction.x, direction.y, direction.z});
        set.sphereLights[i].SetColor(colour >> 16 & 255, colour >> 8 & 255, colour & 255);
    }
    set.RenderSphere(ball->PixelMap(), size / 2, size / 2);
    TVLBlitter().FillAlpha(ball->PixelMap(), nullptr, 0xFF000000);
}

void CLightBall::Draw(const ElementCanvas& canvas) const {
    if (!ball) RenderBall();
    if (ball->IsValid()) canvas.DrawImage(*ball, Bounds().TopLeft());
    for (const bool inFront : {false, true}) {
        for (int i = 0; i < int(lights.size()); ++i) {
            const Light& one = lights[size_t(i)];
            if ((one.direction.z >= 0) != inFront) continue;
            const int32_t radius = inFront ? kFrontMarker : kBackMarker;
            const uint32_t opacity = inFront ? 0xFF000000 : 0x80000000;
            const TVLRect marker = Around(MarkerPlace(i), radius);
            if (one.isCurrent) canvas.FillRounded(Inset(marker, -2, -2), radius + 2, Argb(look::kAccentLine));
            canvas.FillRounded(marker, radius, opacity | one.colour,
                               Argb(inFront ? look::kOutline : look::kScrollThumb));
        }
    }
}

void CLightBall::ListNames(std::vector<ElementName>& names) const {
    CInterfaceElement::ListNames(names);
    for (int i = 0; i < int(lights.size()); ++i)
        names.push_back({"Marker " + std::to_string(i + 1), Around(MarkerPlace(i), kFrontMarker)});
}
