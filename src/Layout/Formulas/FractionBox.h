// A numerator over a denominator with a rule between them on the axis of the formula; with `Beveled` the two
// stand side by side and a stroke slants between them.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Layout/Lines/LinearForm.h"

struct FontMetrics;

class FractionBoxOptions final
    : public ConcreteBoxOptions<FractionBoxOptions, OptionCountOf(BoxTypeNumber::FractionBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;

    bool isBeveled = false;
    bool hasRule = true;
    double ruleThickness = 1; // times that of the font
    bool changesScriptLevel = true;
    MultilineFunction multilineFunction{};
    double alignments[2] = {}; // of the parts: -1 is left, 0 centred, 1 right
    double overhang = 0;
};

class FractionBox final : public ConcreteBox<FractionBox, LinearFormBox>
{
public:
    using OwnOptions = FractionBoxOptions;
    using ConcreteBox::ConcreteBox;

    Box* numerator() const { return slots[0].get(); }
    Box* denominator() const { return slots[1].get(); }

    FormatLimits childFormatLimits(FormatLimits const& own) const override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    bool hasLinearForm() const override;

    int closestChild(Point point, ChildOffsets& place) const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;

    bool equal(Box const& other, BoxComparison how) const override;
    LexicalClass const* getLexicalClass() const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

protected:
    void addLinearSigns(LinearSigns& signs) const override;
    void layOut(FontMetrics const& font) override;
    Point placeOfPart(int index) const override;
    void drawOwnSigns(int x, int y, DrawingWalk& data) const override;

private:
    FractionBoxOptions const& options() const
    {
        return static_cast<FractionBoxOptions const&>(*optionValues());
    }
    int partLevel(CellStyle const* style) const;
    FixCoord ruleThickness(FontMetrics const& font) const;
    FixCoord ruleWidth() const;
    void layOutStacked(FontMetrics const& font);
    void layOutBeveled(FontMetrics const& font);
    FixCoord heightOverStroke(FixCoord aboveDenominator) const;
    FixCoord roomBelowNumerator(FontMetrics const& font, int level) const;
    FixCoord roomAboveDenominator(int level) const;
};
