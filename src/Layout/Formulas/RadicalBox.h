// Roots: a sign as high as what stands under it with a bar as long, and the index of other than square roots
// in the crook of the sign.
#pragma once

#include "Boxes/BoxOptionCounts.h"
#include "Layout/Lines/LinearForm.h"
#include "Layout/Spans/StretchedSign.h"

struct NoteFontMetrics;

// The options of both types.
class RadicalBoxMetaclass final
    : public ConcreteBoxMetaclass<RadicalBoxMetaclass, OptionCountOf(BoxTypeNumber::RadicalBox)>
{
public:
    using ConcreteBoxMetaclass::ConcreteBoxMetaclass;

    void computeLocalValues() override;

    // How far the index reaches into the crook, in ems, and how far it stands above it, in heights of an x.
    FloatPoint exponentPosition;
    bool hasLinearForm = true;
};

class RadicalBox : public ConcreteBox<RadicalBox, LinearFormBox>
{
public:
    using Metaclass = RadicalBoxMetaclass;
    using ConcreteBox::ConcreteBox;

    Box* body() const { return child(0); }
    Box* exponent() const { return child(1); } // null for a square root

    FormatExtent childFormatExtent(FormatExtent const& own) const override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;
    bool hasLinearForm() const override;
    Unicode structureCharacter(int gap) const override;

    Box const* boxAtPoint(NPoint point) const override;
    Box const* pointToSelection(NPoint point, int position, Selection& selection,
                                PointToSelectionInfo& info) const override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    BoxSlot boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                 int& shift, SplitInfo const& info) override;

    LexicalInfo const* getLexInfo() const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

protected:
    void addLinearSigns(LinearSigns& signs) const override;
    void layOut(NoteFontMetrics const& font) override;
    NPoint placeOfPart(int index) const override;
    void drawOwnSigns(int x, int y, DrawData& data) const override;

private:
    RadicalBoxMetaclass const& options() const
    {
        return static_cast<RadicalBoxMetaclass const&>(*metaclass());
    }
    void fitSign(NoteFontMetrics const& font);
    void placeParts(NoteFontMetrics const& font);
    NPoint exponentPlace(NoteFontMetrics const& font) const;
    // Of a square root: far enough from what stands under it.
    bool isBesideBody(FixCoord x) const;
    bool dropsExponent(int left, int right, bool isDeletion) const;

    RadicalSign sign;
    FixCoord signBaseline = 0; // downward
    FixCoord signX = 0;
    FixCoord barLength = 0;
};
using SqrtBox = RadicalBox;
