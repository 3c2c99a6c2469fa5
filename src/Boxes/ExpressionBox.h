// Stands for an expression that no class of boxes reads. It shows the expression as text, is one character to
// whoever edits beside it, and is written back as it came, so nothing is lost.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Expressions/ExprObject.h"

class BoxArguments;

class ExpressionBox : public ConcreteBox<ExpressionBox, LeafBox>
{
public:
    using ConcreteBox::ConcreteBox;

    static BoxSlot read(BoxArguments& arguments);

    // Keeps the name of its type around their expressions.
    void takeChildren(std::span<BoxSlot> boxes) override;

    void setExpression(ExprRef expression);

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    bool find(int, bool, FindPredicate const&) const override { return false; }
    bool flatten(int position, FlatteningWalk& data) override;
    bool equal(Box const& other, BoxComparison how) const override;
    void recomputeMarks() override;

    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    // There nothing shows: it has no place.
    bool isInGraphic() const
    {
        return type().ownContext == BoxContext::Graphics2D || type().ownContext == BoxContext::Graphics3D;
    }

    ExprRef expr;
    std::u16string text;
};

// The type is that of the expression's head.
BoxSlot MakeExpressionBox(BoxTypeNumber type, ExprRef expression);
