// A numerator over a denominator with a rule between them on the axis of the formula; with `Beveled` the two
// stand side by side and a stroke slants between them.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Layout/Lines/LinearForm.h"

struct NoteFontMetrics;

class FractionBoxMetaclass final
    : public ConcreteBoxMetaclass<FractionBoxMetaclass, OptionCountOf(BoxTypeNumber::FractionBox)>
{
public:
    using ConcreteBoxMetaclass::ConcreteBoxMetaclass;

    void computeLocalValues() override;

    bool isBeveled = false;
    bool hasRule = true;
    double ruleThickness = 1; // times that of the font
    bool changesScriptLevel = true;
    int multilineFunction = 0;
    double alignments[2] = {}; // of the parts: -1 is left, 0 centred, 1 right
    double overhang = 0;
};

class FractionBox final : public ConcreteBox<FractionBox, LinearFormBox>
{
public:
    using Metaclass = FractionBoxMetaclass;
    using ConcreteBox::ConcreteBox;

    Box* numerator() const { return slots[0].get(); }
    Box* denominator() const { return slots[1].get(); }

    FormatExtent childFormatExtent(FormatExtent const& own) const override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;
    bool hasLinearForm() const override;

    int closestChild(NPoint point, ChildOffsets& place) const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    BoxSlot boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                 int& shift, SplitInfo const& info) override;

    bool equal(Box const& other, bool isStrict, bool ignoresCase) const override;
    LexicalInfo const* getLexInfo() const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

protected:
    void addLinearSigns(LinearSigns& signs) const override;
    void layOut(NoteFontMetrics const& font) override;
    NPoint placeOfPart(int index) const override;
    void drawOwnSigns(int x, int y, DrawData& data) const override;

private:
    FractionBoxMetaclass const& options() const
    {
        return static_cast<FractionBoxMetaclass const&>(*metaclass());
    }
    int partLevel(sCellStyle const* style) const;
    FixCoord ruleThickness(NoteFontMetrics const& font) const;
    FixCoord ruleWidth() const;
    void layOutStacked(NoteFontMetrics const& font);
    void layOutBeveled(NoteFontMetrics const& font);
    FixCoord heightOverStroke(FixCoord aboveDenominator) const;
    FixCoord roomBelowNumerator(NoteFontMetrics const& font, int level) const;
    FixCoord roomAboveDenominator(int level) const;
};
