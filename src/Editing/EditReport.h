// What an edit changed. It goes with one edit through every `replace`, split and line break; boxes fill it,
// and the editor redraws and moves by it.
#pragma once

#include "Boxes/Box.h"
#include "Options/Place.h"

class CoordinateFrames;
class Selection;

enum ReportedChange : std::uint8_t
{
    NothingReported,   // nothing was reported
    ContentUnchanged,  // the content stayed as it was
    LineSizeKept,      // `rect` must be redrawn; the line kept its size
    LineWidthChanged,  // and the line's width changed by `dx`
    LineHeightChanged, // and its height by `dy`
    LineSizeChanged    // both
};

// Where a split goes.
struct SplitOptions
{
    SplitOptions() = default;
    explicit SplitOptions(int keepBare) : keepBare(keepBare) {}
    explicit SplitOptions(EditReport const* update);

    // The new box is not put into copies of the wrappers around the split one; with OnlyCutWrappers it is put
    // into those that stay around something else.
    static constexpr int OnlyCutWrappers = 2;
    int keepBare = 0;
    bool wrapsWhereCut() const { return keepBare != 1; }
    int reflattenMark = -1; // of a row that is taken apart once the split is done
};

struct EditReport
{
    EditReport(Place const& place, Selection* selection);
    EditReport(EditReport const&) = delete;
    EditReport& operator=(EditReport const&) = delete;
    ~EditReport();

    // The characters that a refused edit leaves.
    void setRange(int start, int end);
    // The characters whose boxes or looks have changed, counted in the box that reports them.
    void setChange(int start, int end);
    void addChange(int start, int end);

    Place place;
    std::unique_ptr<Selection> oldSelection; // as it was before the edit
    Selection* selection = nullptr;          // boxes may move its segments

    Rect rect; // in the drawing coordinates of the cell's root box
    FixCoord dx = 0, dy = 0;
    ReportedChange valid = NothingReported;
    bool redrawAll = false;
    bool widenRect = false;

    int replacedStart = 0, replacedLength = 0;
    bool editAnyway = false;
    bool moreSegments = false;
    bool autoReplace = true;
    int layoutHint = 0;
    bool forceAll = false;
    bool honoursMarks = true;
    SplitOptions splitInfo;
    // Added to the ends of the selection that `replace` reports; a box that places it itself clears them.
    int leftOffset = 0, rightOffset = 0;
    int segmentStart = 0;
    bool fromUpdate = false;
};
