#include "tavex/base/time_codes.h"

#include "tavex/base/safe_numbers.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

CTimeCode::CTimeCode(int32_t hours, int32_t minutes, int32_t seconds, int32_t frames, int32_t rate) {
    Set(hours, minutes, seconds, frames, rate);
}

void CTimeCode::Set(int32_t newHours, int32_t newMinutes, int32_t newSeconds, int32_t newFrames, int32_t newRate) {
    hours = newHours, minutes = newMinutes, seconds = newSeconds, frames = newFrames;
    rate = std::max(newRate, 1);
    const double wholeSeconds = 3600.0 * hours + 60.0 * minutes + seconds;
    totalFrames = ToInt(frames + rate * wholeSeconds);
    time = wholeSeconds + double(frames) / rate;
}

void CTimeCode::SetFrameAndRate(int32_t frame, int32_t newRate) {
    rate = std::max(newRate, 1);
    Split(frame);
    time = double(frame) / rate;
}

void CTimeCode::SetSeconds(double newTime, int32_t newRate) {
    rate = std::max(newRate, 1);
    time = newTime;
    Split(static_cast<int32_t>(Bounded(std::floor(rate * newTime + 0.5), double(INT32_MAX))));
}

void CTimeCode::Split(int32_t frame) {
    totalFrames = frame;
    frames = frame % rate;
    const int32_t wholeSeconds = frame / rate;
    hours = wholeSeconds / 3600;
    minutes = wholeSeconds / 60 % 60;
    seconds = wholeSeconds % 60;
}

std::string CTimeCode::Format() const {
    char text[64];
    if (hours != 0) {
        std::snprintf(text, sizeof text, "%02d:%02d:%02d:%02d", hours, minutes, seconds, frames);
    } else if (minutes != 0) {
        std::snprintf(text, sizeof text, "%02d:%02d:%02d", minutes, seconds, frames);
    } else {
        std::snprintf(text, sizeof text, "%02d:%02d", seconds, frames);
    }
    return text;
}
