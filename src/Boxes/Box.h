// The tree behind every formula, text and graphic of a cell. A box owns its children through slots, knows its
// parent, and measures itself against the left end of its baseline: `width` to the right, `ascent` up,
// `descent` down, in sixteenths of a point.
//
// Positions are counted in characters: a box spans `nChars` of them, its own structural ones and its
// children's, so that a place in the whole tree is one number.
#pragma once

#include "Boxes/BoxTypes.h"
#include "Foundation/Geometry.h"
#include "Options/BoxMetaclass.h"

#include <functional>
#include <memory>
#include <span>

class Box;
class BoxFragmentWriter;
class DrawingWorld;
class Selection;
class SplitLine;
class SYLink;
struct BoxToNoteStreamInfo;
struct BoxToSynaptorInfo;
struct DrawData;
struct FormatInfo;
struct LexicalInfo;
struct PointToSelectionInfo;
struct SplitInfo;
struct UpdateInfo;
struct sCellStyle;
struct sNoteStream;

// The place of a box in its owner. What may put another box in its place gets the slot and leaves there what
// stands from now on.
using BoxSlot = std::unique_ptr<Box>;

// What a summary bit says of a box holds for something in its subtree; parents gather them.
enum class BoxMark : std::uint16_t
{
    HasReadErrors = 1 << 0,
    HasFormatErrors = 1 << 1,
    DrawsBackground = 1 << 2,
    HasObjectNumber = 1 << 3,   // the kernel can name it
    HasUpdateRequests = 1 << 4, // waits for changes of values
    BreaksLines = 1 << 5,       // formatted where lines may break
    // Summaries.
    HoldsLineBreak = 1 << 8,
    NeedsReparse = 1 << 9,
    NeedsFormat = 1 << 10,
    HoldsErrors = 1 << 11,
    HoldsInlineCell = 1 << 12,
    DependsOnViewPoint = 1 << 13
};
constexpr std::uint16_t BoxSummaryMarks = 0xFF00;

// The extent that a box is laid out for.
struct FormatExtent
{
    bool breaksLines = true;
    FixCoord width = UnboundedWidth;
    FixCoord height = UnboundedWidth;

    friend bool operator==(FormatExtent const&, FormatExtent const&) = default;
};

// Where a child stands in its parent.
struct ChildOffsets
{
    NPoint point;
    int characters = 0;
};

class Box : public FEObject
{
public:
    ~Box() override;
    Box& operator=(Box const&) = delete;

    BoxType const& type() const { return BoxTypeOf(number); }
    BoxTypeNumber typeNumber() const { return number; }
    bool is(BoxFlag flag) const { return type().has(flag); }
    bool is(BoxTypeNumber other) const { return number == other; }

    BoxMetaclass const* metaclass() const { return holder.get(); }
    void setMetaclass(BoxMetaclassRef metaclass) { holder = std::move(metaclass); }

    // The style it was last laid out with, null before the first time; and the one its parent gave it.
    sCellStyle* cstyle = nullptr;
    sCellStyle* inheritedStyle = nullptr;
    Box* parent = nullptr;

    int nChars = 0;
    FixCoord formatWidth = UnboundedWidth; // the limit it was last laid out for
    FixCoord width = 0, ascent = 0, descent = 0;

    bool has(BoxMark mark) const { return marks & std::uint16_t(mark); }
    void set(BoxMark mark, bool isOn = true)
    {
        marks = std::uint16_t(isOn ? marks | std::uint16_t(mark) : marks & ~std::uint16_t(mark));
    }

    // Children. A slot may be empty while an edit is under way.
    virtual std::span<BoxSlot> children() { return {}; }
    std::span<BoxSlot const> children() const { return const_cast<Box*>(this)->children(); }
    int childCount() const { return int(children().size()); }
    Box* child(int index) const { return children()[std::size_t(index)].get(); }
    int childIndex(Box const* box) const; // -1 for a stranger
    // The slot that owns this box; null for a root.
    BoxSlot* slot() const;
    void setChild(int index, BoxSlot box);
    virtual NPoint xyOffsetToChild(int index) const;
    virtual int ncharOffsetToChild(int index) const;
    // The same for all children at once.
    virtual void childOffsets(std::span<ChildOffsets> offsets) const;

    // A deep copy, without a parent.
    virtual BoxSlot clone() const = 0;

    // Layout. `offset` is the box's first character in the tree.
    virtual void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) = 0;
    virtual void reparse(BoxSlot& slot);
    virtual bool needsFormat(sCellStyle const* style, FormatInfo const* info) const;
    virtual FormatExtent childFormatExtent(FormatExtent const& own) const { return own; }
    virtual sCellStyle* childStyle(sCellStyle* style, int, FormatInfo*) const { return style; }
    // Covers at least this extent, if it can stretch.
    virtual void resize(BoxSlot&, FixCoord, FixCoord, FixCoord, FormatInfo*) {}
    virtual bool containsStretchableSpan() const { return false; }
    virtual bool hasLinearForm() const { return false; }
    virtual BoxSlot toLinearForm() { return nullptr; }
    // Marks and characters from those of the children, which get their parent.
    virtual void recomputeFlags();
    void invalidateFormat(); // with every ancestor, through inline cells up to the outermost

    // Drawing and walks by place.
    virtual bool drawFunc(int x, int y, int position, DrawData& data);

    // Geometry.
    NRect boundingRect(FixCoord x = 0, FixCoord y = 0) const
    {
        return {x, y - ascent, x + width, y + descent};
    }
    virtual bool containsPoint(NPoint point, FixCoord margin = 0) const;
    virtual void shiftBaseline(FixCoord amount);
    void setMetrics(FixCoord newWidth, FixCoord newAscent, FixCoord newDescent)
    {
        width = newWidth;
        ascent = newAscent;
        descent = newDescent;
    }
    virtual void pushTransform(DrawingWorld&) const {}

    // Syntax.
    virtual LexicalInfo const* getLexInfo() const = 0;
    virtual bool isPlaceholder() const { return false; }
    virtual bool isEmpty() const { return false; }

    // Writing.
    virtual void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const = 0;
    virtual bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo& info) const = 0;

protected:
    Box(BoxTypeNumber number, BoxMetaclassRef metaclass);
    // The fields and the option holder; children are the derived class's business.
    Box(Box const& other);

private:
    BoxMetaclassRef holder;
    std::uint16_t marks = std::uint16_t(BoxMark::BreaksLines) | std::uint16_t(BoxMark::NeedsFormat);
    BoxTypeNumber const number;
};
