// A position in time, as hours, minutes, seconds and frames, as a frame number and in seconds.
#pragma once

#include <cstdint>
#include <string>

// Every setter keeps the three forms together. Read the fields, change them through the operations. A rate below 1
// frame a second counts as 1.
struct CTimeCode {
    int32_t hours = 0, minutes = 0, seconds = 0, frames = 0;
    int32_t rate = 30;
    int32_t totalFrames = 0;
    double time = 0;  // In seconds.

    CTimeCode() = default;
    CTimeCode(int32_t hours, int32_t minutes, int32_t seconds, int32_t frames, int32_t rate);

    void Set(int32_t hours, int32_t minutes, int32_t seconds, int32_t frames, int32_t rate);
    void SetFrameAndRate(int32_t frame, int32_t rate);
    void SetFrame(int32_t frame) { SetFrameAndRate(frame, rate); }

    // To the nearest frame; the time keeps its fraction.
    void SetSeconds(double seconds, int32_t rate);
    void SetSeconds(double seconds) { SetSeconds(seconds, rate); }

    // Keeps the time, not the frame number.
    void SetRate(int32_t rate) { SetSeconds(time, rate); }

    // "hh:mm:ss:ff" without leading hours and minutes that are 0.
    std::string Format() const;

  private:
    void Split(int32_t frame);
};
