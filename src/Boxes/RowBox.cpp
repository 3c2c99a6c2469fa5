#include "Boxes/RowBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>

// What is freed comes back in order as long as no other type has the same size: long formulas are gone
// through box after box.
static_assert(sizeof(RowBox) != sizeof(BasicBox));

namespace {

// Characters with classes of their own, by which rows know them.
enum RowCharacter : Unicode
{
    InvisibleMark1 = 0xF3B3, // stands before the token whose class the row has
    InvisibleMark2 = 0xF3B4, // behind it
    CasesBrace = 0xF361,     // with a grid it is one operand
};

constexpr LexicalClass OperandLexicalClass = {
    .lexicalType = OperandToken, .breakBefore = true, .breakAfter = true};
constexpr LexicalClass GridOperandLexicalClass = {
    .lexicalType = OperandToken, .rightSpace = 6, .breakBefore = true, .breakAfter = true};

bool isTokenOf(Box const& box, LexicalClass const* lexicalClass)
{
    Box const& token = box.isWrapper() ? *StripWrapperBoxes(&box) : box;
    return lexicalClass && token.is(BoxTypeNumber::BasicBox) && LexicalClassOf(token) == lexicalClass;
}

// The first class among the children that is neither space nor a comment; null when there is none.
template <class Children>
LexicalClass const* firstClass(Children const& children)
{
    for (BoxSlot const& child : children)
        if (LexicalClass const* const lexicalClass = child->getLexicalClass();
            lexicalClass->type() != WhitespaceToken)
            return lexicalClass;
    return nullptr;
}

// For classes that no structure has.
bool hasTokenClass(Box const& child, LexicalClass const* lexicalClass)
{
    return !child.is(BoxFlag::StructureUnit) && LexicalClassOf(child) == lexicalClass;
}

RowKind commentKind(std::span<BoxSlot const> children)
{
    if (!hasTokenClass(*children.front(), CommentOpenLexicalClass))
        return RowKind::Plain;
    return hasTokenClass(*children.back(), CommentCloseLexicalClass) ? RowKind::Comment
                                                                     : RowKind::OpenComment;
}

bool holdsLineBreak(BoxSlot const& child)
{
    if (child->is(BoxTypeNumber::RowBox))
        return static_cast<RowBox const&>(*child).rowKind() == RowKind::HoldsLineBreak;
    return hasTokenClass(*child, InvisibleNewlineLexicalClass);
}

BoxSlot makeRow(std::span<BoxSlot> children, BoxOptionsRef optionValues, RowKind kind,
                LexicalClass const* lexicalClass)
{
    auto row = std::make_unique<RowBox>(BoxTypeNumber::RowBox, std::move(optionValues));
    row->setRowKind(kind, lexicalClass);
    row->takeChildren(children);
    row->recomputeMarks();
    return row;
}

}

BoxSlot RowBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    if (children.empty()) {
        ReportErrorOfObject(TextResource::MEArgumentCount, 0, "RowBox");
        return MakePlaceholder();
    }
    if (children.size() == 1)
        return std::move(children.front());
    RowKind kind = commentKind(children);
    if (kind == RowKind::Plain && std::ranges::any_of(children, holdsLineBreak))
        kind = RowKind::HoldsLineBreak;
    BoxSlot row = makeRow(children, std::move(optionValues), kind,
                          kind == RowKind::Comment ? WhitespaceLexicalClass : &OperandLexicalClass);
    GatherWrappers(row);
    return row;
}

BoxSlot MakeRowBoxWithLexicalClass(std::span<BoxSlot> children, LexicalClass const* lexicalClass,
                                   CellStyle* style)
{
    if (children.size() < 2)
        return CreateBox(BoxTypeNumber::RowBox, children, {}, style);
    const RowKind comment = commentKind(children);
    BoxSlot row =
        makeRow(children, {}, comment == RowKind::Plain ? RowKind::OneToken : comment, lexicalClass);
    FormatBox(row, style);
    return row;
}

void RowBox::recomputeMarks()
{
    NaryBox::recomputeMarks();
    if (kind > RowKind::Plain)
        return;
    const std::span<BoxSlot const> all = children();
    const auto tokenClass = [](BoxSlot const& end) {
        Box const* const token = end && end->isWrapper() ? StripWrapperBoxes(end.get()) : end.get();
        return token && token->is(BoxTypeNumber::BasicBox) ? LexicalClassOf(*token) : nullptr;
    };
    LexicalClass const* const first = all.empty() ? nullptr : tokenClass(all.front());
    LexicalClass const* const last = all.empty() ? nullptr : tokenClass(all.back());
    const bool hasMark =
        (first && (first == LexicalClassFor(InvisibleMark1) || first == LexicalClassFor(CasesBrace))) ||
        (last && last == LexicalClassFor(InvisibleMark2));
    lexicalClass = hasMark ? nullptr : &OperandLexicalClass;
}

LexicalClass const* RowBox::classByMarks() const
{
    const std::span<BoxSlot const> all = children();
    if (all.empty())
        return &OperandLexicalClass;
    if (isTokenOf(*all.front(), LexicalClassFor(InvisibleMark1)))
        if (LexicalClass const* const marked = firstClass(all.subspan(1)))
            return marked;
    if (isTokenOf(*all.back(), LexicalClassFor(InvisibleMark2)))
        for (std::size_t i = all.size() - 1; i-- > 0;)
            if (LexicalClass const* const marked = firstClass(all.subspan(i, 1)))
                return marked;
    if (all.size() == 2 && isTokenOf(*all[0], LexicalClassFor(CasesBrace)) &&
        StripWrapperBoxes(all[1].get())->is(BoxTypeNumber::GridBox))
        return &GridOperandLexicalClass;
    return &OperandLexicalClass;
}

bool RowBox::equal(Box const& other, BoxComparison how) const
{
    return other.is(BoxFlag::Row) && Box::equal(other, how);
}

Point RowBox::pointOffsetToChild(int index) const
{
    if (!CheckThat(resolvedStyle != nullptr))
        return {};
    LexicalSpacing spacing(kind, resolvedStyle);
    FixCoord x = 0;
    for (int i = 0; i < childCount(); ++i) {
        x += spacing.before(*child(i));
        if (i == index)
            break;
        x += child(i)->width;
    }
    return {x, 0};
}

void RowBox::childOffsets(std::span<ChildOffsets> offsets) const
{
    LexicalSpacing spacing(kind, resolvedStyle);
    FixCoord x = 0;
    int characters = 0;
    const std::span<BoxSlot const> all = children();
    for (std::size_t i = 0; i < std::min(offsets.size(), all.size()); ++i) {
        x += spacing.before(*all[i]);
        offsets[i] = {{x, 0}, characters};
        x += all[i]->width;
        characters += all[i]->characterCount;
    }
}

FixCoord XOffsetOfCharacter(RowBox const& row, int character)
{
    LexicalSpacing spacing(row.rowKind(), row.resolvedStyle);
    FixCoord x = 0;
    int end = 0;
    for (BoxSlot const& child : row.children()) {
        x += spacing.before(*child);
        end += child->characterCount;
        if (end > character)
            break;
        x += child->width;
    }
    return x;
}

int RowPrecedence(Box const* box, bool isGrouping)
{
    constexpr int bracketed = 1000;
    box = StripPassThroughBoxes(box);
    const std::span<BoxSlot const> all = box->children();
    int precedence = SymbolLexicalClass->precedence;
    for (std::size_t i = 0; i < all.size(); ++i) {
        LexicalClass const* const lexicalClass = all[i]->getLexicalClass();
        switch (lexicalClass->type()) {
        case PrefixToken:
            precedence = lexicalClass->precedence;
            // In a text the sign of -(b c) is that of b.
            if (isGrouping && i + 1 < all.size() &&
                StripPassThroughBoxes(all[i + 1].get())->is(BoxTypeNumber::RowBox))
                precedence = std::min(precedence, RowPrecedence(all[i + 1].get(), true));
            break;
        case OpeningToken:
        case CallOpeningToken:
        case InfixClosingToken:
        case ClosingToken:
            return isGrouping ? bracketed : lexicalClass->precedence;
        case InfixToken:
        case PostfixToken:
        case MatchfixToken:
            if (i + 1 == all.size() || all.back()->getLexicalClass()->type() != ClosingToken)
                return lexicalClass->precedence;
            i = all.size() - 2;
            break;
        default:
            break;
        }
    }
    return precedence;
}
