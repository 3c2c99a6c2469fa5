// The handles around a selected picture: dragging one makes the picture larger or smaller, or shows another
// part of it. The picture itself can be dragged to another place in its cell; one that stands in a text stays
// where the lines put it.
#pragma once

#include "Foundation/Geometry.h"
#include "Platform/Cursors.h"

#include <array>
#include <memory>
#include <optional>

class Graphics;
class Notebook;
class NotebookPress;
struct Cell;

// Sides that a handle moves; none for the picture itself.
struct PictureHandle
{
    int across = 0, down = 0; // -1 for the left or upper side, 1 for the other one

    bool isPicture() const { return across == 0 && down == 0; }
    friend bool operator==(PictureHandle const&, PictureHandle const&) = default;
};
constexpr std::array<PictureHandle, 8> PictureHandles = {
    {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}}};

// Of the picture that the cell shows, or that is selected alone in its text, in the cell's coordinates; empty
// unless that is selected.
Rect SelectedPictureRect(Cell& cell);
Rect PictureHandleRect(Rect const& picture, PictureHandle grip);
std::optional<PictureHandle> PictureHandleAt(Cell& cell, Point point);
void DrawPictureHandles(Graphics& graphics, Cell& cell);
MouseCursor CursorOfPictureHandle(PictureHandle grip);

enum class PictureChange
{
    Scale,
    ScaleBothSides, // alike
    Crop            // what shows stays where it is
};
// Where the picture's frame is once the handle was moved so far, counted from the corner of the cell's
// content, which it does not leave. The short side stays at least 12 points long.
Rect ResizedPicture(Rect const& frame, PictureHandle grip, Point movement, PictureChange change);

// The button went down on the handle, in the cell's coordinates. With Shift the picture keeps its proportions
// where it would not, and the other way round; with Command it is cropped.
std::unique_ptr<NotebookPress> PressPictureHandle(Notebook& notebook, Cell& cell, Point point,
                                                  unsigned modifiers);
