// Roots: a sign as tall as what stands under it, a bar as wide, and for a root with an index the index in the
// crook of the sign.
#pragma once

#include "Boxes/BoxKinds.h"

struct NoteFontMetrics;

// The options of both types.
class RadicalBoxMetaclass final : public BoxMetaclassWith<OptionCountOf(BoxTypeNumber::RadicalBox)>
{
public:
    using BoxMetaclassWith::BoxMetaclassWith;

    std::unique_ptr<BoxMetaclass> clone() const override;
    void computeLocalValues() override;

    // Of the index, in ems and in heights of an x: how far it keeps from the body, and how far it stands
    // above the crook.
    FloatPoint exponentPosition;
    bool hasLinearForm = true;
};

class RadicalBox : public QuorEditBox
{
public:
    using Metaclass = RadicalBoxMetaclass;
    using QuorEditBox::QuorEditBox;

    Box* body() const { return child(0); }
    Box* exponent() const { return child(1); } // null for a square root

    NPoint xyOffsetToChild(int index) const override;
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    sCellStyle* childStyle(sCellStyle* style, int index, FormatInfo* info) const override;
    bool hasLinearForm() const override { return true; }
    BoxSlot toLinearForm(FixCoord lineWidth, int position, FormatInfo* info) override;

    bool drawFunc(int x, int y, int position, DrawData& data) override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    BoxSlot boxSplitLeftAndRight(BoxSlot self, int left, int right, LineDEQueue& line, BoxSlot replacement,
                                 int& shift, SplitInfo const& info) override;

    LexicalInfo const* getLexInfo() const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

protected:
    RadicalBoxMetaclass const& options() const
    {
        return static_cast<RadicalBoxMetaclass const&>(*metaclass());
    }
};
