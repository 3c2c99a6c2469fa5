// A number without its marks: 1.5`10*^3 is shown as the digits that it is precise to, times a power of ten.
// Its characters are kept as they were written. A style that shows NumberMarks turns it back into a token.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Expressions/ExprObject.h"

#include <string>

class NumberBox final : public ConcreteBox<NumberBox, ChildedBox>
{
public:
    // Takes the place of a token that shows its marks in another style; the selection stays with its
    // characters.
    static void replaceToken(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo& info);
    // For those who know only the type.
    static BoxSlot create(std::span<BoxSlot> children, BoxMetaclassRef metaclass);

    NumberBox(std::u16string_view characters, sCellStyle const* style);

    // As written.
    std::u16string_view characters() const override { return source; }
    LexicalInfo const* getLexInfo() const override;
    // The token of the digits.
    Box const* mantissa() const;
    // No power of ten.
    bool isPlainToken() const;

    void format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info) override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 UpdateInfo* update) override;
    bool equal(Box const& other, bool isStrict, bool ignoresCase) const override;
    void rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const override;
    void writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                         BoxToSynaptorInfo const& info) const override;
    bool writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const override;

private:
    // What the display was made with.
    struct Display
    {
        Display() = default;
        explicit Display(sCellStyle const* style);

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
