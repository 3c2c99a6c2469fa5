// The shapes of the mouse cursor.
#pragma once

#include <cstdint>

// The numbers are those under which the program's own images stand.
enum class MouseCursor : std::uint8_t
{
    Arrow = 0,
    Busy,
    // For text that runs to the right; then turned, each by 45 degrees against the clock.
    Text,
    TextUp45,
    TextUp90,
    TextUp135,
    ActiveText, // over a hyperlink or button

    SelectableCell = 151,
    Bracket = 152,
    CellName = 153,
    BetweenCells = 154,
    ResizeCell = 155,
    // The handles of a selected rectangle.
    ResizeHorizontally = 156,
    ResizeVertically = 157,
    ResizeFallingDiagonal = 158,
    ResizeRisingDiagonal = 159,
    BoxSelection = 160,
    Sound = 162,

    GetCoordinates = 186,
    DrawLine = 191,
    DrawPolyline = 192,
    DrawPolygon = 193,
    PlaceText = 194,
    DrawRectangle = 195,
    DrawCircle = 196,
    DrawArc = 197,
    DrawPoint = 198,
    DrawFreehand = 199,
    DrawPixel = 200,
    DrawArrow = 201,
    PlaceFormula = 202,

    Pan = 210,
    Spin = 211,
    Rotate = 212,
    Zoom = 213,

    AddCoordinates = 219,
    // The tool "Select", and its twins for "Reshape".
    Select = 220,
    SelectObject = 221,
    SelectCoordinate = 222,
    SelectPart = 223,
    Reshape = 224,
    ReshapeObject = 225,
    ReshapeCoordinate = 226,
    ReshapePart = 227,
    MoveLabel = 228,
    SelectSegment = 229,
    SelectFrame = 230,
    SelectFrameSide = 231,
    SelectFrameCorner = 232,
    ReshapeFrame = 233,
    ReshapeFrameSide = 234,
    ReshapeFrameCorner = 235,
};

// Of the window under the mouse, until its next change.
void SetMouseCursor(MouseCursor cursor = MouseCursor::Arrow);
// Hides the cursor until the mouse moves, so that it covers nothing that is typed.
void HideCursorUntilMoved();
