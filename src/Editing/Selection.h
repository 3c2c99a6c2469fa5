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

// What is copied as it stands.
struct SelectionState
{
    // Where a caret at the end of a line belongs.
    enum SideOfLine : std::int8_t
    {
        eNoSide,
        eNextLineStart,
        ePreviousLineEnd,
        eWantNextLineStart, // not yet tested against the lines
        eWantPreviousLineEnd
    };

    // The box that a caret between two prefers.
    enum CaretSide : std::int8_t
    {
        NoSide,
        BeforeBox, // it stands before its box
        BehindBox
    };

    SelectionSegments segments;
    Box* root = nullptr;
    Box* box = nullptr;           // as last computed
    sCellStyle* cstyle = nullptr; // in force at the caret
    Box* dragBox = nullptr;
    NotebookEnvStruct environment;

    SelectionType type = Phantom;
    SideOfLine sideOfLine = eNoSide;
    CaretSide motionSide = NoSide;
    // A drag or a command that selects whole structures: 0 as the cell says, 1 off, 2 on.
    std::int8_t dragWord = 0;
    bool selectsStructures = false; // of the restructure pass in progress
    bool isChanged = false;         // a box moved an end in the restructure pass
    bool restructureAgain = false;  // a box asks for another step
    std::int8_t restructureState = 0;
    bool activeHighlight = false;
    bool highlightSuppressed = false; // also where clicks act instead of selecting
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

class Selection : public SelectionState
{
public:
    Selection();
    Selection(Box* root, NotebookEnvStruct const* environment);
    Selection(Selection const& other);
    Selection(Selection&& other) noexcept;
    Selection& operator=(Selection const& other);
    Selection& operator=(Selection&& other) noexcept;
    ~Selection();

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
    // The caret at or beside the box, on a line of that height.
    void setSelectionParametersForCursor(Box const& box, FixCoord x, FixCoord y, FixCoord ascent,
                                         FixCoord descent);
    // Adds a box that is selected with all that is in it. True when nothing in the box needs to be looked at:
    // it was added, or the selection ends where it begins or begins where it ends.
    bool addBoxToVirRectIfSelected(Box const& box, int position, FixCoord x, FixCoord y);
    void addBoundingBoxToVirRect(Box const& box, FixCoord x, FixCoord y);

    std::unique_ptr<AdminBoxStack> styleWrappers;
};
