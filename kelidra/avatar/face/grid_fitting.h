// Fitting the face grid with the pointer: a press selects a zone, a drag moves it or one of its four handles.
#pragma once

#include "kelidra/avatar/face/face_grid.h"

namespace kelidra {

class CTextureBrush;

struct GridPoint {
    int x = 0, y = 0;
    bool operator==(const GridPoint&) const = default;
};

class GridFitting {
  public:
    static constexpr int kNoZone = -1;

    void Restart();  // after the grid has changed from outside: nothing is selected
    void Deselect() { selectedZone = kNoZone; }

    void PointerPressed(GridPoint pointer);
    bool PointerDragged(GridPoint pointer);  // true when the grid follows
    void PointerReleased();

    void Draw(CTextureBrush& brush) const;
    int SelectedZone() const { return selectedZone; }

    CFaceGrid grid;
    bool quadMode = true;  // each handle moves freely; else they stay the corners of a box

  private:
    static constexpr int kMapSide = 256;
    enum class Drag { None, Corner, Move };

    void BuildZoneMap();
    int ZoneAt(GridPoint point) const;
    GridQuad Handles() const;
    bool GrabHandle(GridPoint pointer);
    void MoveZone(GridPoint pointer);
    void DragQuad(CVector2 corner);
    void DragBox(CVector2 corner);
    void DrawHandles(CTextureBrush& brush) const;

    std::vector<uint8_t> zoneMap = std::vector<uint8_t>(kMapSide * kMapSide);
    int selectedZone = kNoZone;
    Drag drag = Drag::None;
    int draggedCorner = 0;
    GridPoint grabPoint;
};

}  // namespace kelidra
