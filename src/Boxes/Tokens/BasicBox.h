// A token: one word of the input language with its lexical class. It is the leaf of every formula and every
// piece of code, so it is small: its characters stand in the box (Boxes/Tokens/TokenText.h), and it has no
// options.
//
// While it is laid out a token finds its automatic style (Boxes/Tokens/TokenStyles.h), and gives way to
// another box when its content or style asks for one: to a number without its marks, to a stretched
// character, to a row when it holds text that nobody has tokenized yet.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/Tokens/TokenText.h"
#include "Expressions/LexicalClass.h"

class LineCursor;
class Graphics;

class BasicBox : public ConcreteBox<BasicBox, LeafBox>
{
public:
    // How everyone makes a token; what comes out may be another box, as above. With a style it is laid out.
    static BoxSlot create(std::u16string_view characters, LexicalClass const* lexicalClass,
                          CellStyle* style = nullptr);
    static BoxSlot create(Unicode character, LexicalClass const* lexicalClass, CellStyle* style = nullptr)
    {
        return create({&character, 1}, lexicalClass, style);
    }
    // Never a stretched sign.
    static BoxSlot createPlain(std::u16string_view characters, LexicalClass const* lexicalClass);
    // For those who know only the type.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);

    BasicBox(std::u16string_view characters, LexicalClass const* lexicalClass);

    std::u16string_view characters() const final { return text.view(); }
    LexicalClass const* getLexicalClass() const final { return lexicalClass; }
    void setCharacters(std::u16string_view characters);
    void setLexicalClass(LexicalClass const* info);
    bool isPlaceholder() const override { return lexicalClass == PlaceholderLexicalClass; }
    // That alone ends a line.
    bool isLineBreak() const { return has(BoxMark::HoldsLineBreak); }

    // What the spelling test said of it.
    struct Spelling
    {
        std::uint16_t generation = 0; // of the dictionaries
        bool isTested = false, isMisspelled = false;
    };
    mutable Spelling spelling;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    bool needsFormat(CellStyle const* style, FormatPass const* info) const override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    bool find(int position, bool isForward, FindPredicate const& predicate) const override;
    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;
    bool adjustSelection(Selection& selection, int position) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    bool equal(Box const& other, BoxComparison how) const override;
    bool flatten(int position, FlatteningWalk& data) override;
    bool flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data) override;
    void recomputeMarks() override;

protected:
    // Of the characters in the box's style.
    virtual void measure();

private:
    void noteLineBreak();
    bool isEmptySpace() const;
    void drawOverLines(Graphics& graphics, int position, int x, int y, LineCursor line) const;
    BoxSlot tokenized(CellStyle* style) const;
    bool giveWay(BoxSlot& slot, CellStyle* style, int offset, FormatPass& info);

    std::int32_t inkOffset = 0;
    LexicalClass const* lexicalClass;
    TokenText text;
};
static_assert(sizeof(BasicBox) <= 96);

// The class of any box; for a token without a virtual call.
inline LexicalClass const* LexicalClassOf(Box const& box)
{
    return box.is(BoxTypeNumber::BasicBox) ? static_cast<BasicBox const&>(box).getLexicalClass()
                                           : box.getLexicalClass();
}
