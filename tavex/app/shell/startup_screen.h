// The picture with the program's name and version: while it starts with the classic palettes, and as their About.
#pragma once

#include "macshim/toolboxui/toolboxui.h"

class CStartupScreen {
  public:
    ~CStartupScreen() { Dispose(); }

    void Init();            // shows it; nothing is seen without its picture
    void Wait(bool timed);  // for a click or a key; timed: four seconds at most
    void Dispose();

    // Two lines that say what the program does just now.
    void ShowText(const std::string& text, const std::string& below);

  private:
    void Draw() const;
    void UpdateWindows() const;

    PicHandle picture = nullptr;
    WindowPtr window = nullptr;
    std::string lines[2];
};
