// Walks over a tree of boxes. A record says what is done with each box; the boxes say where their children
// are. Box types whose part in a walk is their own override the operation that the record calls; a walk that
// concerns few types asks for those in its `visit` and passes everything else on.
#pragma once

#include "Boxes/Box.h"
#include "Editing/SelectionSegments.h"
#include "Foundation/NString.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/Lines/LineBreak.h"
#include "Options/Place.h"

#include <optional>
#include <vector>

class NGraphics;

// By position. `visit` answers true to end the walk.
class BasicTraverseData
{
public:
    BasicTraverseData() = default;
    explicit BasicTraverseData(SelectionSegments const* segments) : segments(segments) {}
    virtual ~BasicTraverseData() = default;

    // The children, unless a record knows better.
    virtual bool visit(Box& box, int position) { return box.traverseChildPositions(position, *this); }

    // Only what meets them is visited, when there are any.
    SelectionSegments const* segments = nullptr;
};

// By place.
class TraverseData
{
public:
    TraverseData(Place const& place, DrawingWorld* world, NRect const* clip = nullptr,
                 SelectionSegments const* segments = nullptr)
        : place(place), world(world), clip(clip), segments(segments)
    {}
    virtual ~TraverseData() = default;

    virtual bool visit(Box& box, int x, int y, int position) = 0;
    // Whether a child with these characters takes part.
    bool concerns(int start, int end) const { return !segments || segments->intersects(start, end); }

    // The clip, where it can be compared with the places of boxes.
    NRect const* knownClip() const;
    // Children of the box that lie outside of this need no visit; nothing where all of them do.
    std::optional<NRect> reachIn(Box const& box) const;

    Place const place;
    DrawingWorld* world;
    NRect const* clip;
    SelectionSegments const* segments;
    Selection* selection = nullptr;
    LineCursor line;
};

struct DrawData : TraverseData
{
    DrawData(NGraphics& graphics, Place const& place, DrawingWorld& world, NRect const& clip)
        : TraverseData(place, &world, &clip), graphics(graphics)
    {}
    bool visit(Box& box, int x, int y, int position) override { return box.drawFunc(x, y, position, *this); }

    NGraphics& graphics;
    Box const* outermostRoot = nullptr;
};

// The coloured areas of the debugger and of errors; the end of every drawUnderlay.
void DrawBoxAnnotationFills(Box const& box, int x, int y, int position, DrawData& data);

// Draws the tree with its root at that place, as far as it meets the rectangle.
void DrawBox(NGraphics& graphics, Box& box, FixCoord x, FixCoord y, Place const& place, NRect const& clip);

// The characters of a tree as one text.
struct FlattenTreeData : BasicTraverseData
{
    bool visit(Box& box, int position) override { return box.flattenTreeFunc(position, *this); }

    void padTo(int position, Unicode character = StructureCharacter);
    void append(std::u16string_view characters) { text.append(characters); }

    std::u16string text;
};

// The same up to the first token that fills a line, for those who only look at the text.
struct FastFlattenTreeData : FlattenTreeData
{
    bool visit(Box& box, int position) override { return box.fastFlattenTreeFunc(position, *this); }

    bool isStopped = false;
    bool hasPlaceholder = false;
};

// As many characters as the box spans and U+FFFF behind them; empty, with a report, when the boxes and their
// counts disagree.
std::u16string FlattenTree(Box const* box);

// Collects the boxes that it accepts, with their positions.
class FindBoxesData : public BasicTraverseData
{
public:
    virtual bool accepts(Box const& box, int position) const = 0;
    bool visit(Box& box, int position) override;

    bool stopsAtFirst = false;
    bool looksIntoMatches = false;
    std::vector<Box*> boxes;
    std::vector<int> positions;
};
