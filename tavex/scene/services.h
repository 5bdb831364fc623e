// What the engine needs from the program above it: asking the user, showing progress, reading pictures. The application
// fills the table at its start, a test with a few lines; what is not filled does nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

class ImageReceiver;
class TVLImage;

struct EngineServices {
    // Shows a text; kind and answer are button numbers of the program's alerts.
    std::function<int32_t(const std::string& text, int32_t kind)> showAlert;
    std::function<void(int32_t done, int32_t total)> showProgress;
    std::function<bool()> cancelled;  // the user wants the long work to stop
    // The same in one, for loops over frames. Who starts one decides whether it can be stopped; the answer then stays.
    std::function<bool(int32_t done, int32_t total)> goesOn;

    // Opens a new window for a final image.
    std::function<std::unique_ptr<ImageReceiver>()> openRenderWindow;
    // Draws the current frame of the movie behind the scene into the current port, in this size.
    std::function<void(int32_t width, int32_t height)> drawBackgroundMovie;
    // Brings a part of the main view's drawing buffer to the screen while an image appears in it.
    std::function<void(int32_t top, int32_t bottom)> showDrawingBuffer;

    // The image in a file of any kind that the program reads, or null.
    std::function<TVLImage*(const std::string& path)> readImage;
    // A picture of the view for the library, beside the item that was saved there.
    std::function<void(const std::string& path)> savePreview;
    // Where the windows stand, to a file and back.
    std::function<void(const std::string&path)> saveWindowLayout, readWindowLayout;
    // Where an image file is: as named, in a folder of other images, or where the user says; empty when it is nowhere.
    std::function<std::string(const std::string& wanted)> locateImage;

    bool IsComplete() const {
        return showAlert && showProgress && cancelled && goesOn && openRenderWindow && drawBackgroundMovie &&
               showDrawingBuffer && readImage && savePreview && saveWindowLayout && readWindowLayout && locateImage;
    }
};

extern EngineServices gServices;

// Off after the user has refused to be asked for missing images; each scene or library file that is read asks again.
extern bool gAskForMissingImages;

inline bool GoesOn(int32_t done, int32_t total) {
    return !gServices.goesOn || gServices.goesOn(done, total);
}
