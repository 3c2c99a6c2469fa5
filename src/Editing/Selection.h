// What is selected in one tree of boxes: a caret, ranges of characters, elements of a graphic. It holds
// places in the root's sequence of characters and no content, so it survives changes of the tree; the box
// that it falls into is remembered only until the next change.
//
// Whoever moves an end calls restructureAndCompute, which lets the boxes bring the selection into a form that
// they accept and finds out where it shows.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Editing/SelectionSegments.h"
#include "Foundation/Geometry.h"
#include "Foundation/Transform2D.h"
#include "Options/CommandTypes.h"
#include "Options/Place.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>

class PassThroughStack;
class Box;
class LineWrapBox;
class Graphics;
struct CellStyle;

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

// What is tried when the boxes do not accept a selection.
enum RetryAction : std::int8_t
{
    RetryNearest, // the boxes move it
    RetryNone,
    RetryCaretBack, // one character further
    RetryCaretForward,
    RetryExtendBack,
    RetryExtendForward,
    RetryEnclose, // the structure around it
    RetryNearestAgain
};
RetryAction RetryActionForMotion(bool isForward);
RetryAction RetryActionForExtending(bool isForward);
RetryAction RetryActionForCommand(CommandOrOption command);

// What is copied as it stands.
struct SelectionState
{
    // Where a caret at the end of a line belongs.
    enum SideOfLine : std::int8_t
    {
        NoLineSide,
        NextLineStart,
        PreviousLineEnd,
        WantNextLineStart, // not yet tested against the lines
        WantPreviousLineEnd
    };

    // The box that a caret between two prefers.
    enum CaretSide : std::int8_t
    {
        NoSide,
        BeforeBox, // it stands before its box
        BehindBox
    };

    enum class WholeStructures : std::int8_t
    {
        AsCellSays,
        Off,
        On
    };

    // The end of a range that keys move further, or back; None for a range that was not made by moving one.
    enum class MovingEnd : std::int8_t
    {
        None,
        Left,
        Right
    };

    // What a motion came upon, for the cell around the tree.
    enum class Limit : std::int8_t
    {
        None,
        InlineCellAhead,
        InlineCellBehind,
        Start,
        End
    };

    // How an update has left the caret.
    enum class Caret : std::int8_t
    {
        Settling,
        Settled,
        Jumped
    };

    SelectionSegments segments;
    Box* root = nullptr;
    // As last computed.
    Box* box = nullptr;                 // the innermost that holds all of it
    Box const* lineWrap = nullptr;      // the innermost line-wrap box around it
    CellStyle* resolvedStyle = nullptr; // in force at the caret
    Box* dragBox = nullptr;
    Place place;

    SelectionType type = Phantom;
    SideOfLine sideOfLine = NoLineSide;
    CaretSide motionSide = NoSide;
    WholeStructures wholeStructures = WholeStructures::AsCellSays;
    MovingEnd movingEnd = MovingEnd::None;
    Limit limit = Limit::None;
    Caret caret = Caret::Settled;
    RetryAction retryAction = RetryNearest; // of the restructure pass in progress
    enum class GraphicsEditing : std::int8_t
    {
        Off,
        InGraphics,
        Always
    };
    GraphicsEditing graphicsEditMode = GraphicsEditing::Off;

    // Of the restructure pass.
    bool selectsStructures = false;
    bool isChanged = false;      // a box moved an end, and asks for another step
    bool isAcceptedAsIs = false; // it is not retried when the boxes do not accept it
    bool stepsOverGridRows = false;

    bool activeHighlight = false;
    bool highlightShown = true;
    bool highlightSuppressed = false; // the boxes did not accept it, or clicks act there instead of selecting
    bool caretShown = true;
    bool clicksReplace = false; // several clicks do not widen it
    bool insideLineWrap = false;
    bool inlineContent = false;
    bool insideInputField = false;
    bool attachRight = false;
    bool needsRecollect = false; // the elements of a graphic say what is selected
    int drawSuspend = 0;         // above 0 nothing is drawn

    FixCoord goalX = -1;         // that the caret keeps when it moves up and down
    FixCoord lineRightEdge = -1; // at least this far reach highlights over several lines
    Point caretPoint;
    bool isShownRectKnown = false;
    Rect shownRect;
    Point offset;              // that it was moved by since it was computed
    Transform2D baseTransform; // for drawing: the caret of a rotated text leans with it
    std::array<Rect, 3> screenRects = {InvertedRect, InvertedRect, InvertedRect};
};

class Selection : public SelectionState
{
public:
    Selection();
    Selection(Box* root, Place const& place);
    Selection(Selection const& other);
    Selection(Selection&& other) noexcept;
    Selection& operator=(Selection const& other);
    Selection& operator=(Selection&& other) noexcept;
    ~Selection();

    void reset(Box* root, Place const& place);

    int segmentCount() const { return segments.segmentCount(); }
    // Of the first segment.
    int left() const { return segments.first(); }
    int right() const { return segments.segmentCount() == 0 ? -1 : segments.all().front().right; }
    // Of the last.
    int last() const { return segments.last(); }
    bool isCaret() const { return type == CursorLeft || type == CursorRight; }
    bool isRange() const { return type >= GraphicsBoxRange; }
    bool sameAs(Selection const& other) const;

    void setCaret(int position, SelectionType cursor = CursorRight);
    void setRange(int left, int right);
    // Of elements of a graphic.
    void clearSegments();
    void setSegment(int left, int right);
    // Adds a range. Outside graphics the first segment is widened.
    void includeRange(int left, int right);
    // The whole box; its place is counted in the ancestor, without one in the root. Null selects nothing.
    void selectBox(Box const* box, bool redraws, Box const* ancestor = nullptr);
    // Adds or removes the elements that the other one selects.
    void toggleWith(Selection const& other);

    // The two forms of a caret name the same place differently. Forced, a range without characters becomes
    // one too.
    void normalizeCaret(SelectionType target, bool isForced);
    void resolveSideOfLine(LineWrapBox const* lineWrap);

    // The boxes around it.
    Box* computeSelectedBox();
    Box* selectedBox(); // null unless one box is selected whole
    Box* enclosingBox() const;
    Box* enclosingGraphicsBox();
    Box* parentInputField() const;

    // Elements of a graphic are selected, or with `asksBox` it lies in a graphic whatever its type.
    bool isGraphicsSelection(bool asksBox = false);
    // And not the graphic as a whole.
    bool isInsideGraphics();
    // The markers of its axes, frames and labels.
    bool touchesGraphicsOptions();
    bool isInsideTextBox();

    // Brings it into a form that the boxes accept, and computes where it shows.
    void restructureAndCompute(RetryAction action);
    void clampToRange(int low, int high);

    // Where it shows, as last computed.
    void computeGeometry();
    // After a change of what the elements of a graphic say.
    void recomputeGeometry();
    void offsetGeometry(FixCoord dx, FixCoord dy);
    Rect screenBounds() const;
    // Inverts it, so that the second time takes it away.
    void drawCaret(Graphics& graphics) const;

    // What boxes report in computeSelectionParameters. The caret lies in the box, on a line of that height.
    void setSelectionParametersForCaret(Box const& box, FixCoord x, FixCoord y, FixCoord ascent,
                                        FixCoord descent);
    // Adds a box that is selected with all that is in it. True when nothing in the box needs to be looked at:
    // it was added, or the selection ends where it begins or begins where it ends.
    bool addBoxToShownRectIfSelected(Box const& box, int position, FixCoord x, FixCoord y);
    void addBoundingBoxToShownRect(Box const& box, FixCoord x, FixCoord y);
    void addRectToShownRect(Rect const& rect);
    void setShownRect(Rect const& rect);

    // The style boxes and adjustments around the caret, which what is typed there gets too.
    PassThroughStack& styleWrappers();
    bool hasStyleWrappers() const;
    void clearStyleWrappers();
    void pushStyleWrapper(Box const& box);
    void setStyleWrappersFrom(std::span<Box const* const> boxes);
    void wrapInStyleWrappers(BoxSlot& slot) const;
    Box const* innermostStyleBox() const;

    // For the sweep of styles.
    void markStylesInUse() const;

private:
    bool isNowhere() const;
    void retry(RetryAction action);
    void setTransformFor(Box const& box);

    std::unique_ptr<PassThroughStack> wrappers;
};
