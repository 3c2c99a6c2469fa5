// The kinds of typeset boxes: how they hold their children, and how they answer what every box is asked.
#pragma once

#include "Boxes/Box.h"

#include <vector>

// Every typeset box.
class TypesetBox : public Box
{
public:
    using Box::Box;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    LexicalClass const* getLexicalClass() const override;

    // The name of the type around its children and its options.
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
};

// With a fixed number of children.
template <std::size_t Count>
class FixedChildrenBox : public TypesetBox
{
public:
    using TypesetBox::TypesetBox;

    std::span<BoxSlot> children() override { return slots; }
    using Box::children;

protected:
    BoxSlots<Count> slots;
};

// A wrapper with one child.
class SingleChildBox : public FixedChildrenBox<1>
{
public:
    using FixedChildrenBox::FixedChildrenBox;

    Box* child() const { return slots[0].get(); }
    using Box::child;

    Rect boundingRect(FixCoord x = 0, FixCoord y = 0) const override;
    bool containsStretchableSpan() const override { return child() && child()->containsStretchableSpan(); }
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatPass* info) override;
    LexicalClass const* getLexicalClass() const override;
    bool equal(Box const& other, BoxComparison how) const override;
    bool adjustSelection(Selection& selection, int position) const override;
    bool selectionAllowed(Selection const& selection, int position) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool isEmpty() const override;
    bool sameExtentAsChild() const override;
    // The kernel gets only the content to evaluate.
    virtual bool isStrippedOnInput() const { return true; }
};

// No characters of its own: edits, selections and writing go to the child.
class PassThroughBox : public SingleChildBox
{
public:
    using SingleChildBox::SingleChildBox;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
};

// What it holds stays apart from the row around it.
class IsolationBox : public SingleChildBox
{
public:
    using SingleChildBox::SingleChildBox;

    bool containsStretchableSpan() const override { return false; }
    void resize(BoxSlot&, FixCoord, FixCoord, FixCoord, FormatPass*) override {}

    // Deleting its beginning takes the box away and leaves the content.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;
    bool equal(Box const& other, BoxComparison how) const override;
    bool adjustSelection(Selection& selection, int position) const override;
    bool selectionAllowed(Selection const& selection, int position) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    void recomputeMarks() override;
};

// Any number of children.
class NaryBox : public TypesetBox
{
public:
    using TypesetBox::TypesetBox;

    std::span<BoxSlot> children() final { return slots.all(); }
    using Box::children;
    void takeChildren(std::span<BoxSlot> boxes) override;
    std::size_t ownSlotBytes() const { return slots.all().size_bytes(); }

protected:
    NaryBox(NaryBox const& other);

private:
    [[no_unique_address]] BoxSlotArray slots; // what comes behind it may use its end
};

// No children.
class LeafBox : public TypesetBox
{
public:
    using TypesetBox::TypesetBox;

    Box const* boxAtPoint(Point) const override { return this; }
    bool adjustSelection(Selection& selection, int position) const override;
    bool selectionAllowed(Selection const& selection, int position) const override;
    bool flatten(int position, FlatteningWalk& data) override;
    bool flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data) override;

    // Its characters.
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
};
