// The handles around a selected picture: dragging one makes the picture larger or smaller.
#pragma once

#include "Foundation/Geometry.h"
#include "Platform/Cursors.h"

#include <array>
#include <memory>

class Notebook;
class NotePress;
struct cellRecord;

// Sides that a handle moves.
struct PictureGrip
{
    int across = 0, down = 0; // -1 for the left or upper side, 1 for the other one

    bool isNone() const { return across == 0 && down == 0; }
    friend bool operator==(PictureGrip const&, PictureGrip const&) = default;
};
constexpr std::array<PictureGrip, 8> PictureGrips = {
    {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

// Of the picture that the cell shows, in its coordinates; empty unless that is selected.
NRect SelectedPictureRect(cellRecord const& cell);
NRect PictureGripRect(NRect const& picture, PictureGrip grip);
PictureGrip PictureGripAt(cellRecord const& cell, NPoint point);
void DrawPictureGrips(cellRecord const& cell);
MouseCursor CursorOfGrip(PictureGrip grip);

// The size that the picture has once the handle was moved so far. The short side stays at least 12 points
// long.
NPoint ResizedPicture(NPoint size, PictureGrip grip, NPoint movement, bool keepsProportions);

// The button went down on the handle, in the cell's coordinates. With Shift the picture keeps its proportions
// where it would not, and the other way round; with Command it never does.
std::unique_ptr<NotePress> NoteTrackGraphicResize(Notebook& notebook, cellRecord& cell, NPoint point,
                                                  unsigned modifiers);
