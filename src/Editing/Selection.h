// What is selected in one tree of boxes: a caret, ranges of characters, elements of a graphic. It holds
// places in the root's sequence of characters and no content, so it survives changes of the tree; the box
// that it falls into is remembered only until the next change.
#pragma once

#include "Editing/SelectionSegments.h"
#include "Foundation/Geometry.h"
#include "Foundation/Transform2D.h"
#include "Options/NotebookEnvironment.h"

#include <array>
#include <cstdint>
#include <memory>

class AdminBoxStack;
class Box;
struct sCellStyle;

enum SelectionType : std::int8_t
{
    Outside = -2, // of the box that is asked to adjust it
    Phantom = -1, // nothing to show, through updates too
    InlineCell = 0,
    SelectNone = 1,  // also while an update is under way
    CursorLeft = 4,  // before the character at the place
    CursorRight = 5, // behind the character before it: the normal form
    GraphicsCursor = 6,
    GraphicsBoxRange = 7,
    Rectangle = 8,
    Rectangle2 = 9,  // over two lines
    Rectangle3 = 10, // over more
    NoEditButtonBox = 11
};

class Selection
{
public:
    Selection();
    Selection(Box* root, NotebookEnvStruct const* environment);
    Selection(Selection const& other);
    Selection(Selection&& other) noexcept;
    Selection& operator=(Selection const& other);
    Selection& operator=(Selection&& other) noexcept;
    ~Selection();

    // Where a caret at the end of a line belongs.
    enum SideOfLine : std::int8_t
    {
        eNoSide,
        eNextLineStart,
        ePreviousLineEnd,
        eWantNextLineStart, // not yet tested against the lines
        eWantPreviousLineEnd
    };

    void reset(Box* root, NotebookEnvStruct const* environment);

    SelectionType stype() const { return type; }
    int nSegments() const { return segments.nSegments(); }
    // Of the first segment.
    int left() const { return segments.first(); }
    int right() const { return segments.segments.empty() ? -1 : segments.segments.front().right; }
    // Of the last.
    int last() const { return segments.last(); }
    bool isCursor() const { return type == CursorLeft || type == CursorRight; }
    bool isRange() const { return type >= GraphicsBoxRange; }

    // Adds a range. Outside graphics the first segment is widened.
    void includeRange(int left, int right);
    Box* computeSelectedBox();

    // Geometry, which boxes give in computeSelectionParameters.
    // The caret beside a box, on a line of that height.
    void setSelectionParametersForCursor(FixCoord x, FixCoord y, FixCoord ascent, FixCoord descent);
    // True when the box is selected whole, with what is in it, and has been added.
    bool addBoxToVirRectIfSelected(Box const& box, int position, FixCoord x, FixCoord y);
    void addBoundingBoxToVirRect(Box const& box, FixCoord x, FixCoord y);

    SelectionSegments segments;
    Box* root = nullptr;
    Box* box = nullptr; // as last computed
    std::unique_ptr<AdminBoxStack> styleWrappers;
    sCellStyle* cstyle = nullptr; // in force at the caret
    Box* dragBox = nullptr;
    NotebookEnvStruct environment;

    SelectionType type = Phantom;
    SideOfLine sideOfLine = eNoSide;
    // Which side of a token a caret prefers: 0 none, 1 before the box behind it, 2 behind the one before.
    std::int8_t motionSide = 0;
    // A drag or a command that selects whole structures: 0 as the cell says, 1 off, 2 on.
    std::int8_t dragWord = 0;
    bool selectsStructures = false; // of the restructure pass in progress
    bool isChanged = false;         // a box moved an end in the restructure pass
    bool restructureAgain = false;  // a box asks for another step
    std::int8_t restructureState = 0;
    bool activeHighlight = false;
    bool isInactiveContent = false; // what is selected is content that is only selected as a unit
    bool highlightSuppressed = false;
    bool insideLineWrap = false;
    bool inlineContent = false;
    bool insideInputField = false;
    bool attachRight = false;

    FixCoord goalX = -1;
    FixCoord lineRightEdge = -1; // at least this far reach highlights over several lines
    NPoint caretPoint;
    bool virtualRectValid = false;
    NRect virtualRect;
    NPoint offset;
    Transform2D baseTransform, transform;
    std::array<NRect, 3> screenRects = {InvertedNRect, InvertedNRect, InvertedNRect};
};
