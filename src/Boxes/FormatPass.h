// The state of one pass of layout, and the ways to start one. Boxes hand it down; what a box changes for its
// children it puts back (FormatFrame does that for the part in Handed).
#pragma once

#include "Boxes/Box.h"
#include "Options/Place.h"
#include "Options/TypedColor.h"

#include <algorithm>
#include <vector>

class CodeStructureContext;
class CoordinateFrames;
struct MissingArguments;

// What the rows around a token know of the code it stands in.
struct CodeHints
{
    bool inSyntaxError = false; // also a lone operator that is a whole script or item
    bool inScopingList = false;
    bool checksGraphics = false;            // problems of graphics compatibility are highlighted
    bool recordsReasons = false;            // every automatic style says why it was applied
    int assignmentDepth = 0;                // above 0 while the target of an assignment is laid out
    CodeStructureContext* scopes = nullptr; // the innermost
    MissingArguments const* missing = nullptr;

    bool concernsStyles() const { return scopes || inSyntaxError; }
};

// A summary of boxes that are higher than a line of letters, also without their scripts: what brackets grow
// with.
constexpr BoxMark GrowsBrackets{1 << 16};

struct FormatPass
{
    // The operation in progress, or the place given.
    FormatPass();
    explicit FormatPass(Place const& place);
    // For an edit; null is the same as none.
    explicit FormatPass(EditReport const* update);
    // The same operation, extent and context for a layout of its own, with hints and boxes of its own.
    struct Outline
    {};
    FormatPass(FormatPass const& other, Outline);
    FormatPass(FormatPass const&) = delete;
    FormatPass& operator=(FormatPass const&) = delete;
    ~FormatPass();

    Place place;
    // The selection that is kept in step when boxes are replaced, or null.
    Selection* selection = nullptr;

    bool forceAll = false;          // every box is laid out again
    bool honoursMarks = true;       // so is a marked one
    bool defersDynamic = false;     // boxes with dynamic options wait for a pass of their own
    bool reresolvesOptions = false; // evaluates every option holder again
    bool isUpdate = false;          // the pass follows an edit
    int layoutHint = 0;             // of the edit
    bool inGrid = false;
    bool isInOuterCell = false; // not within an inline cell

    // The context that boxes are laid out for. With Any the first box that has one fixes it.
    BoxContext targetContext = BoxContext::Typeset;

    // What a box may change for the boxes in it.
    struct Handed
    {
        FormatLimits extent;
        TypedColor backgroundColor; // what backgrounds are compared with and blended over
        CodeHints code;
        bool coversLetters = false; // a bracket that is stretched keeps its plain size
    };
    Handed handed;

    // What a box tells its parent: it was stretched to this by something in it.
    struct StretchReport
    {
        bool isSet = false;
        FixCoord ascent = 0, descent = 0;
    };
    StretchReport stretched;

    // The call that was laid out last draws something besides its value.
    bool drewGraphics = false;

    // The characters whose look changed in this pass.
    int changedStart = 0x00FFFFFF, changedEnd = 0;
    void noteChange(int start, int end)
    {
        changedStart = std::min(changedStart, start);
        changedEnd = std::max(changedEnd, end);
    }

    // Boxes taken out of the tree; somebody may still look at them until the pass is over.
    std::vector<BoxSlot> replacedBoxes;

    // Clamped to what can be laid out, unless exactly this is wanted.
    void setFormatWidth(FixCoord width, bool isExact = false);

    // Made when somebody asks.
    CoordinateFrames& coordinateFrames();

private:
    std::unique_ptr<CoordinateFrames> frames;
};

// Lays the box out and leaves in the slot what stands there from then on. Without a style nothing happens.
void FormatBox(BoxSlot& slot, CellStyle* style, BoxContext context = BoxContext::Any);
void FormatBoxInEnvironment(BoxSlot& slot, Place const& place, BoxContext context, CellStyle* style,
                            Selection* selection);
// For an edit, whose character marks move with the length of the box.
void FormatBoxInContext(BoxSlot& slot, CellStyle* style, BoxContext context, EditReport* update);
// After an edit inside the box: lays it out again and reports what must be redrawn. `selected` is where the
// selection lies.
void FormatBoxIncrementally(BoxSlot& slot, CharacterRange& selected, EditReport* update);

// Puts another box in the place of this one, which is kept until the pass is over.
void ReplaceFormattedBox(BoxSlot& slot, BoxSlot replacement, FormatPass& info);
