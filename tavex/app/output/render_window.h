// A window with a finished image, a document of its own: it is saved as an image file, copied and printed.
#pragma once

#include <memory>

#include "classlib/document.h"
#include "tavex/render/image/image_renderer.h"

class CScrollPane;
class TUIPixFile;

class TUIRenderWindow : public CDocument {
  public:
    TUIRenderWindow();
    ~TUIRenderWindow() override;

    void Open(int imageWidth, int imageHeight);

    // The image comes row by row, from the bottom up.
    bool BeginRender(int width, int height, uint32_t background);
    void StoreRow(int row, std::span<const uint32_t> pixels);
    void EndRender();

    void DoCommand(int32_t command, intptr_t extra = 0) override;
    void UpdateMenus() override;
    std::unique_ptr<CPrinter> MakePrinter() override;
    int16_t SetPrintRange(int16_t& first, int16_t& last) override;
    bool Save() override { return SaveAs(); }
    bool SaveAs() override;
    bool Close(bool quitting) override;

    void CopyImage();
    std::string GetSaveName() const;

    TUIPixFile* pixelView = nullptr;

  private:
    bool AskSaveChanges();  // false: the user wants to keep the window
    void ShowMiddleOf(const LongRect& part);

    CScrollPane* scrollPane = nullptr;
    bool hasClearPixels = false;
    LongRect drawn;           // what lies around all that is more than background
    uint32_t background = 0;  // what they show
};

extern TUIRenderWindow* gRenderWindow;  // the last one that an image went to, or null

// A new window for the image that is about to be made.
std::unique_ptr<ImageReceiver> OpenRenderWindow();
