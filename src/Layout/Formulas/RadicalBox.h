// Roots: a sign as high as what stands under it with a bar as long, and the index of other than square roots
// in the crook of the sign.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Layout/Lines/LinearForm.h"
#include "Layout/Spans/StretchedSign.h"

struct FontMetrics;

// The options of both types.
class RadicalBoxOptions final
    : public ConcreteBoxOptions<RadicalBoxOptions, OptionCountOf(BoxTypeNumber::RadicalBox)>
{
public:
    using ConcreteBoxOptions::ConcreteBoxOptions;

    void computeLocalValues() override;

    // How far the index reaches into the crook, in ems, and how far it stands above it, in heights of an x.
    FloatPoint rootIndexPosition;
    bool hasLinearForm = true;
};

class RadicalBox : public ConcreteBox<RadicalBox, LinearFormBox>
{
public:
    using OwnOptions = RadicalBoxOptions;
    using ConcreteBox::ConcreteBox;

    Box* body() const { return child(0); }
    Box* rootIndex() const { return child(1); } // null for a square root

    FormatLimits childFormatLimits(FormatLimits const& own) const override;
    CellStyle* childStyle(CellStyle* style, int index, FormatPass* info) const override;
    bool hasLinearForm() const override;
    Unicode structureCharacter(int gap) const override;

    Box const* boxAtPoint(Point point) const override;
    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;

    LexicalClass const* getLexicalClass() const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

protected:
    void addLinearSigns(LinearSigns& signs) const override;
    void layOut(FontMetrics const& font) override;
    Point placeOfPart(int index) const override;
    void drawOwnSigns(int x, int y, DrawingWalk& data) const override;

private:
    RadicalBoxOptions const& options() const
    {
        return static_cast<RadicalBoxOptions const&>(*optionValues());
    }
    void fitSign(FontMetrics const& font);
    void placeParts(FontMetrics const& font);
    Point rootIndexPlace(FontMetrics const& font) const;
    // Of a square root: far enough from what stands under it.
    bool isBesideBody(FixCoord x) const;
    bool dropsRootIndex(int left, int right, bool isDeletion) const;

    RadicalSign sign;
    FixCoord signBaseline = 0; // downward
    FixCoord signX = 0;
    FixCoord barLength = 0;
};
using SqrtBox = RadicalBox;
