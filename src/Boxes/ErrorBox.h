// Stands for an expression that could not be read, or for a box that could not be laid out, and keeps it:
// what is written is what was there. It shows as a small blank and carries the message.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Expressions/ErrorScopes.h"

class ErrorBox : public ConcreteBox<ErrorBox, LeafBox>
{
public:
    using ConcreteBox::ConcreteBox;

    void setExpression(ExprRef expression) { expr = std::move(expression); }

    void takeChildren(std::span<BoxSlot>) override {}
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    bool find(int position, bool isForward, FindPredicate const& predicate) const override;
    bool flatten(int position, FlatteningWalk& data) override;
    bool flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data) override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    void recomputeMarks() override;

    std::u16string_view characters() const override;
    LexicalClass const* getLexicalClass() const override;
    bool equal(Box const& other, BoxComparison how) const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

protected:
    // The box that it stands for, if there is one.
    virtual Box const* keptBox() const { return nullptr; }

private:
    ExprRef expr;
};

BoxSlot MakeErrorBox(ExprRef expression, ErrorMessage const& message);

// A notice in the place of what is nested too deeply to be laid out. As soon as it is not, it is back. It has
// as many characters, so that the caret behind it stays where it is.
class TooDeepBox : public ConcreteBox<TooDeepBox, ErrorBox>
{
public:
    using ConcreteBox::ConcreteBox;
    TooDeepBox(TooDeepBox const& other);

    void setContent(BoxSlot box) { content = std::move(box); }
    void measure(CellStyle* style);

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
    void markStylesInUse() const override;
    void recomputeMarks() override;
    std::u16string_view characters() const override;

private:
    Box const* keptBox() const override { return content.get(); }

    BoxSlot content; // null when it was never read
    std::u16string signs;
};

// Reports that the box is nested too deeply and puts the notice in its place.
void ReplaceWithTooDeepBox(BoxSlot& slot, CellStyle* style);
// For an expression that is nested too deeply to be read.
BoxSlot MakeTooDeepBox(ExprRef expression);
