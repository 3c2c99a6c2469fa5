// Tokens of one character that stretches: brackets and large operators with what stands beside them, arrows
// and braces with what they span. To everyone but the layout they are tokens like any other.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Layout/Spans/MissingArgumentsMark.h"
#include "Layout/Spans/StretchedSign.h"

class SpanBox final : public ConcreteBox<SpanBox, LeafBox>
{
public:
    SpanBox(StretchyCharacter const* character, LexicalClass const* lexicalClass);
    SpanBox(SpanBox const& other);

    // For those who know only the type: a plain line.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);

    StretchedSign const& sign() const { return stretched; }
    FixCoord italicCorrection() const;

    std::u16string_view characters() const override { return {&stretched.character().character, 1}; }
    LexicalClass const* getLexicalClass() const override { return lexicalClass; }
    void setLexicalClass(LexicalClass const* info);

    // Takes the size that it has by itself. Whoever places it beside others resizes it then.
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool containsStretchableSpan() const override { return true; }
    void resize(BoxSlot& slot, FixCoord newWidth, FixCoord newAscent, FixCoord newDescent,
                FormatPass* info) override;
    void recomputeMarks() override;

    void drawSigns(int x, int y, DrawingWalk& data) const override;
    // The caret goes before or behind it, which the row around decides.
    Box const* selectAtPoint(Point, int, Selection&, HitTest&) const override { return nullptr; }
    bool equal(Box const& other, BoxComparison how) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;

private:
    void resolveStyle(CellStyle* style, int offset, FormatPass& info);
    SpanOptions signOptions() const;
    void takeSignMetrics();

    LexicalClass const* lexicalClass;
    StretchedSign stretched;
    std::unique_ptr<MissingArgumentsMark const> missing; // null for nearly all
};
static_assert(sizeof(SpanBox) <= 128);

// The character decides in which direction it grows.
using HorizontalSpanBox = SpanBox;
using VerticalSpanBox = SpanBox;
using HorizontalLineBox = SpanBox;
using VerticalLineBox = SpanBox;

// Whether a token of this character and class is a stretched one in that style.
bool IsShownStretched(Unicode character, LexicalClass const* lexicalClass, CellStyle const* style);

// For a character of the table of stretched ones (IsStretchyCharacter). With a style the box is laid out.
BoxSlot CreateSpanBoxForCharacter(Unicode character, LexicalClass const* lexicalClass,
                                  CellStyle* style = nullptr);
// As it stands over or under an expression (IsStretchyScriptCharacter).
BoxSlot CreateScriptSpanBox(Unicode character, LexicalClass const* lexicalClass, CellStyle* style = nullptr);
// Lets a token of one character stretch as it does over or under an expression, or makes it a plain token
// again. Wrappers around it stay. The new box waits to be laid out.
void SetScriptSpanForm(BoxSlot& slot, bool isScript);
