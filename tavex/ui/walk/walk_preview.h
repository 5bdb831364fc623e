// A small scene of its own, in which a figure shows a walk while the open document stays as it is.
#pragma once

#include <memory>
#include <string>

#include "classlib/panorama.h"
#include "tavex/scene/universe/universe.h"

class CGWorldBuffer;

class WalkPreview {
  public:
    WalkPreview();  // with cameras and lights
    ~WalkPreview();

    // In place of the one that it has, which stays when there is no other. What a damaged file lacks was told already.
    enum class Answer { Read, Damaged, NoFigure };
    Answer ReadFigure(const std::string& path);
    figure* Walker() const { return scene->currentFigure; }
    void LookThrough(camera* chosen);
    void Draw(CGWorldBuffer& picture);

    // For its length the whole program works on the scene of the preview.
    class InFront;

    std::unique_ptr<CUniverse> scene;
};

class CWalkView : public CPanorama {
  public:
    CWalkView();
    ~CWalkView() override;
    void SetScene(WalkPreview* shown);
    void Draw(const Rect& area) override;

  private:
    WalkPreview* preview = nullptr;
    std::unique_ptr<CGWorldBuffer> buffer;
};
