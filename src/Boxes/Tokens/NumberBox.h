// A number without its marks: 1.5`10*^3 is shown as the digits that it is precise to, times a power of ten.
// Its characters are kept as they were written. A style that shows NumberMarks turns it back into a token.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Expressions/ExprObject.h"

#include <string>

class NumberBox final : public ConcreteBox<NumberBox, SingleChildBox>
{
public:
    // Takes the place of a token that shows its marks in another style; the selection stays with its
    // characters.
    static void replaceToken(BoxSlot& slot, CellStyle* style, int offset, FormatPass& info);
    // For those who know only the type.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);

    NumberBox(std::u16string_view characters, CellStyle const* style);

    // As written.
    std::u16string_view characters() const override { return source; }
    LexicalClass const* getLexicalClass() const override;
    // The token of the digits.
    Box const* mantissa() const;
    // No power of ten.
    bool isPlainToken() const;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    bool equal(Box const& other, BoxComparison how) const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    // What the display was made with.
    struct Display
    {
        Display() = default;
        explicit Display(CellStyle const* style);

        int precision = 0;
        ExprRef multiplier;
        friend bool operator==(Display const&, Display const&) = default;
    };

    void makeDisplay(Display const& wanted);
    // Where a character of the display stands in the source, and back.
    int sourcePlace(int shown) const;
    int shownPlace(int written) const;

    std::u16string source;
    Display display;
};
