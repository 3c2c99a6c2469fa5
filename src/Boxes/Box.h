// The tree behind every formula, text and graphic of a cell. A box owns its children through slots, knows its
// parent, and measures itself against the left end of its baseline: `width` to the right, `ascent` up,
// `descent` down, in sixteenths of a point.
//
// Positions are counted in characters: a box spans `characterCount` of them, its own structural ones and its
// children's, so that a place in the whole tree is one number.
//
// A new type of box derives one of the base kinds (Boxes/BoxKinds.h) through ConcreteBox and writes its
// layout, its offsets and whatever else it does in a way of its own.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Boxes/BoxTypes.h"
#include "Foundation/Geometry.h"

#include <functional>
#include <span>
#include <string_view>
#include <vector>

class PositionWalk;
class CoordinateFrames;
class SplitLine;
class Selection;
class SYLink;
class PlaceWalk;
struct BoxTextWriting;
struct BoxLinkWriting;
struct DrawingWalk;
struct ErrorMessage;
struct FlatteningWalkUntilLineFull;
struct FlatteningWalk;
struct FormatPass;
struct LexicalClass;
struct HitTest;
struct SplitOptions;
struct TypedColor;
struct EditReport;
struct CellStyle;
struct TextStream;

struct BoxComparison
{
    bool isStrict = false; // styles and pass-through boxes count too
    bool ignoresCase = false;
};

// What a summary bit says of a box holds for something in its subtree; parents gather them.
enum class BoxMark : std::uint32_t
{
    HasReadErrors = 1 << 0,
    HasFormatErrors = 1 << 1,
    DrawsBackground = 1 << 2,
    HasObjectNumber = 1 << 3, // kernels, updates and the debugger can name it
    BreaksLines = 1 << 4,     // formatted where lines may break
    IsHinted = 1 << 5,        // the code around it had a say in its styles when it was laid out (CodeHints)
    Own1 = 1 << 6,            // for the type itself
    Own2 = 1 << 7,
    // Summaries.
    HoldsLineBreak = 1 << 8,
    NeedsReparse = 1 << 9,
    NeedsFormat = 1 << 10,
    HoldsErrors = 1 << 11,
    HoldsInlineCell = 1 << 12,
    DependsOnViewPoint = 1 << 13,
    Overhangs = 1 << 14, // something is drawn beyond its measures
    IsNew = 1 << 15      // laid out since the line-wrap box around it last found its lines
};
constexpr std::uint32_t BoxSummaryMarks = ~(std::uint32_t(BoxMark::HoldsLineBreak) - 1);

// The limits that a box is laid out for.
struct FormatLimits
{
    bool breaksLines = true;
    FixCoord width = UnboundedWidth;
    FixCoord height = UnboundedWidth;

    friend bool operator==(FormatLimits const&, FormatLimits const&) = default;
};

// Where a child stands in its parent.
struct ChildOffsets
{
    Point point;
    int characters = 0;
};

// Characters from `start` on, counted in the box that speaks of them. An edit answers where the selection
// lies: `length` -1 says that the box has placed it itself, -2 that nothing changed.
struct CharacterRange
{
    int start = 0;
    int length = 0;

    int end() const { return start + length; }
    friend bool operator==(CharacterRange const&, CharacterRange const&) = default;
};

// The children that hold the two ends of a range; an index of -1 says that the end lies in none.
struct SpanningChildren
{
    int first = -1, last = -1;
    CharacterRange firstRange, lastRange; // of those children
};

// Whether a walk goes on from the root of an inline cell to the box that shows it.
enum class CrossCells : bool
{
    No,
    Yes
};

class Box : public PooledObject
{
public:
    Box(BoxTypeNumber number, BoxOptionsRef optionValues);
    ~Box() override;
    Box& operator=(Box const&) = delete;

    BoxType const& type() const { return BoxTypeOf(typeNumber()); }
    BoxTypeNumber typeNumber() const { return BoxTypeNumber(number); }
    bool is(BoxFlag flag) const { return type().has(flag); }
    bool is(BoxTypeNumber other) const { return typeNumber() == other; }

    BoxOptions const* optionValues() const { return holder.get(); }
    void setOptionValues(BoxOptionsRef optionValues) { holder = std::move(optionValues); }
    // Lexically transparent: its child is the token.
    bool isWrapper() const { return is(BoxFlag::Wrapper) && (!holder || holder->isWrapperType()); }
    bool isGraphicsRoot() const { return is(BoxFlag::Graphics2DRoot) || is(BoxFlag::Graphics3DRoot); }

    // The style it was last laid out with, null before the first time; and the one its parent gave it.
    CellStyle* resolvedStyle = nullptr;
    CellStyle* inheritedStyle = nullptr;
    Box* parent = nullptr;

private:
    BoxOptionsRef holder;

public:
    int characterCount = 0;
    FixCoord formatWidth = UnboundedWidth; // the limit it was last laid out for
    FixCoord width = 0, ascent = 0, descent = 0;

    bool has(BoxMark mark) const { return marks & std::uint32_t(mark); }
    void set(BoxMark mark, bool isOn = true)
    {
        marks = isOn ? marks | std::uint32_t(mark) : marks & ~std::uint32_t(mark);
    }

    // Children. A slot may be empty while an edit is under way.
    virtual std::span<BoxSlot> children() { return {}; }
    std::span<BoxSlot const> children() const { return const_cast<Box*>(this)->children(); }
    int childCount() const { return int(children().size()); }
    // Null beyond the last.
    Box* child(int index) const
    {
        const std::span<BoxSlot const> slots = children();
        return std::size_t(index) < slots.size() ? slots[std::size_t(index)].get() : nullptr;
    }
    int childIndex(Box const* box) const; // -1 for a stranger
    // The slot that owns this box; null for a root.
    BoxSlot* slot() const;
    // The box itself counts; null when there is none. Boxes/BoxTree.h knows other ways through the tree.
    Box* findAncestorOfType(BoxTypeNumber type, CrossCells cross = CrossCells::No);
    // Relative to the ancestor, or to the root without one; 0 when some parent does not know its child.
    int characterOffsetInAncestor(Box const* ancestor = nullptr) const;
    Point pointOffsetInAncestor(Box const* ancestor = nullptr) const;
    // The context that applies inside the box.
    BoxContext resolvedContext() const;
    void setChild(int index, BoxSlot box);
    // Moves the boxes in; a type with a fixed number of children has as many slots as that.
    virtual void takeChildren(std::span<BoxSlot> boxes);
    virtual Point pointOffsetToChild(int) const { return {}; }
    // A point of the child in this box's coordinates; a line-wrap box sends it to its line.
    virtual Point pointFromChild(int index, Point point) const
    {
        const Point offset = pointOffsetToChild(index);
        return {point.x + offset.x, point.y + offset.y};
    }
    virtual int characterOffsetToChild(int index) const;
    // The same for all children at once.
    virtual void childOffsets(std::span<ChildOffsets> offsets) const;

    // A deep copy, without a parent.
    BoxSlot clone() const;
    // A copy with as many slots, all empty.
    virtual BoxSlot cloneWithoutChildren() const = 0;
    // This object alone.
    virtual std::size_t ownBytes() const = 0;
    // With everything below it.
    std::size_t bytes() const;

    // Layout; see Boxes/FormatFrame.h. `offset` is the box's first character in the tree.
    virtual void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) = 0;
    // Parses what the subtree holds again, where it is marked.
    virtual void reparse(BoxSlot& slot);
    virtual bool needsFormat(CellStyle const* style, FormatPass const* info) const;
    virtual FormatLimits childFormatLimits(FormatLimits const& own) const { return own; }
    virtual CellStyle* childStyle(CellStyle* style, int, FormatPass*) const { return style; }
    // A tag that names a style of the sheet. That one applies to the box, and gives it options too.
    virtual char const* tagName() const { return nullptr; }
    // What the type itself changes in the style that it is laid out with. It depends on nothing but the style
    // and the option holder.
    virtual CellStyle* ownStyle(CellStyle* style, FormatPass*) { return style; }
    // Covers at least this extent, if it can stretch.
    virtual void resize(BoxSlot&, FixCoord /*width*/, FixCoord /*ascent*/, FixCoord /*descent*/, FormatPass*)
    {}
    virtual bool containsStretchableSpan() const { return false; }
    // Whether it may be written on one line where it is too wide.
    virtual bool hasLinearForm() const { return false; }
    // Marks and characters from those of the children, which get their parent.
    virtual void recomputeMarks();
    // With every ancestor, through inline cells up to the outermost.
    void invalidateFormat();
    // With everything below it.
    void setNeedsFormatRecursive(bool isOn = true);

    // Its own Background option, for the types that draw one.
    virtual TypedColor backgroundOption() const;

    // Drawing and walks by place; see Boxes/BoxWalks.h. True ends the walk.
    virtual bool draw(int x, int y, int position, DrawingWalk& data);
    virtual void drawUnderlay(int x, int y, int position, DrawingWalk& data) const;
    // Lines and signs of its own, under the children.
    virtual void drawSigns(int /*x*/, int /*y*/, DrawingWalk&) const {}
    virtual void drawOverlay(int x, int y, int position, DrawingWalk& data) const;
    virtual bool traverseChildren(int x, int y, int position, PlaceWalk& data);
    virtual bool traverseChildPositions(int position, PositionWalk& data);
    // Its characters in the tree's sequence of characters.
    virtual bool flatten(int position, FlatteningWalk& data);
    virtual bool flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data);
    // What stands there before child `gap`, or behind the last.
    virtual Unicode structureCharacter(int gap) const;
    // Asks the predicate for each child and each run of structural characters, which the token of U+F3A1
    // stands for, until it answers true. Backward, `position` is the box's end.
    using FindPredicate = std::function<bool(Box const& box, int position, bool isForward)>;
    virtual bool find(int position, bool isForward, FindPredicate const& predicate) const;

    // Geometry.
    virtual Rect boundingRect(FixCoord x = 0, FixCoord y = 0) const;
    virtual Rect contentRect() const { return EmptyRect; }
    virtual bool containsPoint(Point point, FixCoord margin = 0) const;
    // Moves the baseline down by the amount, at most to an edge.
    virtual void shiftBaseline(FixCoord amount);
    void setMetrics(FixCoord newWidth, FixCoord newAscent, FixCoord newDescent)
    {
        width = newWidth;
        ascent = newAscent;
        descent = newDescent;
    }
    void takeMetrics(Box const& other) { setMetrics(other.width, other.ascent, other.descent); }
    // Whether it adds nothing around its child.
    virtual bool sameExtentAsChild() const { return false; }
    // Adds the frame of what is in the box, whose origin is given in the coordinates around it.
    virtual void pushTransform(CoordinateFrames&, Point /*origin*/) const {}
    virtual Box const* boxAtPoint(Point point) const;
    // The child nearest to the point, and where it stands; -1 without children.
    virtual int closestChild(Point point, ChildOffsets& place) const;

    // Selection. Positions are counted from the root; `position` is this box's.
    // Answers the box that took the point, null when the selection is left as it was.
    virtual Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const;
    // Makes a selection respect the structure; false when it does not touch the box.
    virtual bool adjustSelection(Selection& selection, int position) const;
    // Whether it may stand as it is in content that is only selected as a unit.
    virtual bool selectionAllowed(Selection const& selection, int position) const;
    // The place of the caret or of the highlight.
    virtual void computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const;
    virtual Box* computeSelectedBox(Selection const& selection, int position);
    virtual SpanningChildren childrenSpanningRange(int first, int last, int position) const;
    virtual bool selectsWithContents() const { return false; }

    // Editing. Puts the replacement, null for a deletion, in the place of the characters left to right.
    // False: this box cannot do it inside, so the caller, who still has the replacement, rebuilds around it.
    virtual bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                         EditReport* update) = 0;
    // Takes the box apart around the range: what lies before it goes to the left part of the line, what lies
    // behind to the right. Answers the replacement, wrapped if need be. `self` owns this box.
    virtual BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement,
                                int& shift, SplitOptions const& info);

    // Content. For boxes of the same type; see BoxesEqual.
    virtual bool equal(Box const& other, BoxComparison how) const;
    // The characters of a token, of a wrapper those of its child; empty for other boxes.
    virtual std::u16string_view characters() const;
    virtual LexicalClass const* getLexicalClass() const = 0;
    virtual bool isPlaceholder() const { return false; }
    virtual bool isEmpty() const { return false; }

    // Writing.
    void writeToLink(SYLink* link, BoxLinkWriting const& info) const;
    virtual void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const = 0;
    // The part between two of its characters.
    virtual void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const = 0;
    // Whether an operand was written that the next one must be kept apart from.
    virtual bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const = 0;
    // What its expression holds: children, then further arguments, then option rules.
    virtual std::span<BoxSlot const> writtenChildren() const { return children(); }
    // The option that keeps an argument, where the type has one.
    virtual std::vector<ExprRef> writtenArguments() const;
    // Both as text. A type whose children stand in lists has a way of its own.
    virtual void writeArgumentsToTextStream(TextStream* stream, BoxTextWriting const& info) const;
    // Style options of its own, whose rules come last; null without any.
    virtual CellStyle* ownOptions() const { return nullptr; }

    // Those of values that it holds; Boxes/BoxErrors.h keeps the others.
    virtual bool hasOwnErrors() const { return false; }
    virtual void addOwnErrors(std::vector<ErrorMessage>&) const {}
    bool hasErrors() const;

    // For the sweep: every style that the box holds.
    virtual void markStylesInUse() const;

protected:
    // The fields, the option holder and the errors.
    Box(Box const& other);

    // The code around it may say something else now than when it was laid out.
    bool dependsOnCode(FormatPass const& info) const;
    void gatherMarks(Box const& child) { marks |= child.marks & BoxSummaryMarks; }

private:
    // One word, so that a mark is set in one step.
    std::uint32_t marks : 24 = std::uint32_t(BoxMark::BreaksLines) | std::uint32_t(BoxMark::NeedsFormat) |
                               std::uint32_t(BoxMark::IsNew);
    std::uint32_t number : 8; // of the type
};

// What a class that boxes are made of would write the same way each time.
template <class Self, class Kind>
class ConcreteBox : public Kind
{
public:
    using Kind::Kind;

    BoxSlot cloneWithoutChildren() const override
    {
        return std::make_unique<Self>(static_cast<Self const&>(*this));
    }
    std::size_t ownBytes() const override { return sizeof(Self); }
};
