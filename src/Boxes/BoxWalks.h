// Walks over a tree of boxes. A record says what is done with each box; the boxes say where their children
// are. Box types whose part in a walk is their own override the operation that the record calls; a walk that
// concerns few types asks for those in its `visit` and passes everything else on.
#pragma once

#include "Boxes/Box.h"
#include "Editing/SelectionSegments.h"
#include "Foundation/String.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Lines/BrokenLine.h"
#include "Options/Place.h"

#include <optional>
#include <vector>

class Graphics;

// By position. `visit` answers true to end the walk.
class PositionWalk
{
public:
    PositionWalk() = default;
    explicit PositionWalk(SelectionSegments const* segments) : segments(segments) {}
    virtual ~PositionWalk() = default;

    // The children, unless a record knows better.
    virtual bool visit(Box& box, int position) { return box.traverseChildPositions(position, *this); }

    // Only what meets them is visited, when there are any.
    SelectionSegments const* segments = nullptr;
};

// By place.
class PlaceWalk
{
public:
    PlaceWalk(Place const& place, CoordinateFrames* frames, Rect const* clip = nullptr,
              SelectionSegments const* segments = nullptr)
        : place(place), frames(frames), clip(clip), segments(segments)
    {}
    virtual ~PlaceWalk() = default;

    virtual bool visit(Box& box, int x, int y, int position) = 0;
    // Whether a child with these characters takes part.
    bool concerns(int start, int end) const { return !segments || segments->intersects(start, end); }

    // The clip, where it can be compared with the places of boxes.
    Rect const* knownClip() const;
    // Children of the box that lie outside of this need no visit; nothing where all of them do.
    std::optional<Rect> reachIn(Box const& box) const;

    Place const place;
    CoordinateFrames* frames;
    Rect const* clip;
    SelectionSegments const* segments;
    Selection* selection = nullptr;
    LineCursor line;
};

struct DrawingWalk : PlaceWalk
{
    DrawingWalk(Graphics& graphics, Place const& place, CoordinateFrames& frames, Rect const& clip)
        : PlaceWalk(place, &frames, &clip), graphics(graphics)
    {}
    bool visit(Box& box, int x, int y, int position) override { return box.draw(x, y, position, *this); }

    Graphics& graphics;
    Box const* outermostRoot = nullptr;
};

// The coloured areas of the debugger and of errors; the end of every drawUnderlay.
void DrawBoxAnnotationFills(Box const& box, int x, int y, int position, DrawingWalk& data);

// Draws the tree with its root at that place, as far as it meets the rectangle.
void DrawBox(Graphics& graphics, Box& box, FixCoord x, FixCoord y, Place const& place, Rect const& clip);

// The characters of a tree as one text.
struct FlatteningWalk : PositionWalk
{
    bool visit(Box& box, int position) override { return box.flatten(position, *this); }

    void padTo(int position, Unicode character = StructureCharacter);
    void append(std::u16string_view characters) { text.append(characters); }

    std::u16string text;
};

// The same up to the first token that fills a line, for those who only look at the text.
struct FlatteningWalkUntilLineFull : FlatteningWalk
{
    bool visit(Box& box, int position) override { return box.flattenUntilLineFull(position, *this); }

    bool isStopped = false;
    bool hasPlaceholder = false;
};

// As many characters as the box spans and U+FFFF behind them; empty, with a report, when the boxes and their
// counts disagree.
std::u16string FlattenTree(Box const* box);

// Collects the boxes that it accepts, with their positions.
class FindingWalk : public PositionWalk
{
public:
    virtual bool accepts(Box const& box, int position) const = 0;
    bool visit(Box& box, int position) override;

    bool stopsAtFirst = false;
    bool looksIntoMatches = false;
    std::vector<Box*> boxes;
    std::vector<int> positions;
};
