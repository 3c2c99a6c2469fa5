// Boxes side by side on one baseline: every line of a formula and every list in it.
//
// Operators keep the distances that their lexical classes say, in eighteenths of an em, as long as the text
// is not too small for them. What can stretch grows to the height of its neighbours.
#pragma once

#include "Boxes/BoxKinds.h"
#include "Boxes/FormatPass.h"

class FormatFrame;
class BoxArguments;
struct LexicalClass;

enum class RowKind : std::uint8_t
{
    HoldsLineBreak = 0, // or a row that does
    Plain = 1,
    Text = 2,
    OneToken = 3, // one lexical unit of several pieces
    Comment = 4,
    OpenComment = 5, // without its end
    LinearForm = 6   // of a formula that is too wide for its line
};

class RowBox : public ConcreteBox<RowBox, NaryBox>
{
public:
    using ConcreteBox::ConcreteBox;

    // What stands for the children: one alone stands for itself, none is an empty operand. Children that
    // share a wrapper come back as one wrapper around the row.
    static BoxSlot create(std::span<BoxSlot> children, BoxOptionsRef optionValues);
    static BoxSlot read(BoxArguments& arguments);

    RowKind rowKind() const { return kind; }
    bool isComment() const { return kind == RowKind::Comment || kind == RowKind::OpenComment; }
    // The class that the row presents to its parent. A plain row is an operand, unless its children say
    // otherwise.
    void setRowKind(RowKind newKind, LexicalClass const* newLexicalClass)
    {
        kind = newKind;
        lexicalClass = newLexicalClass;
    }

    Point pointOffsetToChild(int index) const override;
    void childOffsets(std::span<ChildOffsets> offsets) const override;
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void reparse(BoxSlot& slot) override;
    bool needsFormat(CellStyle const* style, FormatPass const* info) const override;
    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;

    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    BoxSlot splitAround(BoxSlot self, int left, int right, SplitLine& line, BoxSlot replacement, int& shift,
                        SplitOptions const& info) override;
    bool adjustSelection(Selection& selection, int position) const override;
    bool selectionAllowed(Selection const& selection, int position) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;

    LexicalClass const* getLexicalClass() const override
    {
        return lexicalClass ? lexicalClass : classByMarks();
    }
    void recomputeMarks() override;
    bool equal(Box const& other, BoxComparison how) const override;
    void writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const override;
    void writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const override;
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;

private:
    // A large operator in it has grown; rows around it grow no further than that.
    static constexpr BoxMark ReportsStretch = BoxMark::Own1;
    // It is a scope or a call in code: an edit in it may change the styles of everything in it.
    static constexpr BoxMark OpensScope = BoxMark::Own2;

    FormatPass::StretchReport formatChildren(FormatFrame& frame);
    void placeChildren(FormatPass::StretchReport const& inside, FormatPass& info);

    LexicalClass const* classByMarks() const;

    RowKind kind = RowKind::Plain;
    LexicalClass const* lexicalClass = nullptr; // null where marks at the ends decide
};

// A row that the parser has made, and may make in another way.
inline bool IsParsedRow(Box const& box)
{
    return box.is(BoxTypeNumber::RowBox) && static_cast<RowBox const&>(box).rowKind() <= RowKind::Plain;
}

// A row that presents the class to its parent; a comment when it begins as one.
BoxSlot MakeRowBoxWithLexicalClass(std::span<BoxSlot> children, LexicalClass const* lexicalClass,
                                   CellStyle* style);

// The space that lexical classes ask for between two neighbours.
class LexicalSpacing
{
public:
    LexicalSpacing(RowKind kind, CellStyle const* style);

    // Before this child, which is the next one of the row.
    FixCoord before(Box const& child) { return emWidth == 0 ? 0 : before(child, child.getLexicalClass()); }
    // The same for who knows its class.
    FixCoord before(Box const& child, LexicalClass const* lexicalClass);

private:
    CellStyle const* style;
    FixCoord emWidth = 0; // 0 when nothing is spaced
    bool isInScript = false, isAsInBooks = false;
    std::size_t next = 0; // child of the row
    LexicalClass const* previous;
};

// Where the child that holds the character begins; the width of the row past the last.
FixCoord XOffsetOfCharacter(RowBox const& row, int character);
// Where the character first occurs in the box; false when it does not.
bool FindCharacterX(Box const& box, Unicode character, FixCoord& x);
// The precedence of the row's operator; 1000 when brackets decide and `isGrouping` is asked for.
int RowPrecedence(Box const* box, bool isGrouping);
