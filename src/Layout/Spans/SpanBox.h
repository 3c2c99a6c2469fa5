// Tokens of one character that stretches: brackets and large operators with what stands beside them, arrows
// and braces with what they span. To everyone but the layout they are tokens like any other.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Layout/Spans/StretchedSign.h"

struct MissingArguments;

class SpanBox : public LeafBox
{
public:
    SpanBox(SpanChar const& character, LexicalInfo const* lexInfo);
    ~SpanBox() override;

    static BoxSlot create(std::span<BoxSlot> children, BoxMetaclassRef metaclass);

    StretchedSign const& sign() const { return stretched; }
    FixCoord italicCorrection() const;

    std::u16string_view characters() const final { return {&stretched.character().character, 1}; }
    LexicalInfo const* getLexInfo() const final { return lexInfo; }
    void setLexInfo(LexicalInfo const* info) { lexInfo = info; }

    // Takes the size that the sign has by itself; whoever lays out the boxes around it resizes it then.
    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    bool containsStretchableSpan() const override { return true; }
    void resize(BoxSlot& slot, FixCoord width, FixCoord ascent, FixCoord descent, FormatInfo* info) override;

    bool drawFunc(int x, int y, int position, DrawData& data) override;
    Box const* pointToSelection(NPoint point, int position, Selection& selection,
                                PointToSelectionInfo& info) const override;
    bool adjustSelection(Selection& selection, int position) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    bool equal(Box const& other, bool isStrict, bool ignoresCase) const override;
    void writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                         BoxToSynaptorInfo const& info) const override;

protected:
    SpanBox(SpanBox const& other);

private:
    LexicalInfo const* lexInfo;
    StretchedSign stretched;
    // Shown before a bracket that closes a call too early; null for all others.
    std::unique_ptr<MissingArguments> missing;
};

// The types differ in the direction in which they grow, which the character decides.
class HorizontalSpanBox final : public ConcreteBox<HorizontalSpanBox, SpanBox>
{
public:
    using ConcreteBox::ConcreteBox;
};
class VerticalSpanBox final : public ConcreteBox<VerticalSpanBox, SpanBox>
{
public:
    using ConcreteBox::ConcreteBox;
};
class HorizontalLineBox final : public ConcreteBox<HorizontalLineBox, SpanBox>
{
public:
    using ConcreteBox::ConcreteBox;
};
class VerticalLineBox final : public ConcreteBox<VerticalLineBox, SpanBox>
{
public:
    using ConcreteBox::ConcreteBox;
};

// For a character of the table of stretched ones (IsSpanCharacter). With a style the box is laid out.
BoxSlot CreateSpanBoxForCharacter(Unicode character, LexicalInfo const* lexInfo, sCellStyle* style = nullptr);
// As it stands over or under an expression (IsScriptSpanCharacter).
BoxSlot CreateScriptSpanBox(Unicode character, LexicalInfo const* lexInfo, sCellStyle* style = nullptr);
// Whether the style shows this character stretched, and not as a plain token.
bool ShowsStretched(sCellStyle const* style, Unicode character);
