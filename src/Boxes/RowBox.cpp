#include "Boxes/RowBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatInfo.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Traversal.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/LexicalInfo.h"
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

constexpr LexicalInfo OperandLexInfo = {.lexicalType = eOperand, .breakBefore = true, .breakAfter = true};
constexpr LexicalInfo GridOperandLexInfo = {
    .lexicalType = eOperand, .rightSpace = 6, .breakBefore = true, .breakAfter = true};

bool isTokenOf(Box const& box, LexicalInfo const* lexInfo)
{
    Box const& token = box.isWrapper() ? *StripWrapperBoxes(&box) : box;
    return lexInfo && token.is(BoxTypeNumber::BasicBox) && LexInfoOf(token) == lexInfo;
}

// The first class among the children that is neither space nor a comment; null when there is none.
template <class Children>
LexicalInfo const* firstClass(Children const& children)
{
    for (BoxSlot const& child : children)
        if (LexicalInfo const* const lexInfo = child->getLexInfo(); lexInfo->type() != eWhitespace)
            return lexInfo;
    return nullptr;
}

// For classes that no structure has.
bool hasTokenClass(Box const& child, LexicalInfo const* lexInfo)
{
    return !child.is(BoxFlag::StructureUnit) && LexInfoOf(child) == lexInfo;
}

RowKind commentKind(std::span<BoxSlot const> children)
{
    if (!hasTokenClass(*children.front(), CommentOpenLexInfo))
        return RowKind::Plain;
    return hasTokenClass(*children.back(), CommentCloseLexInfo) ? RowKind::Comment : RowKind::OpenComment;
}

bool holdsLineBreak(BoxSlot const& child)
{
    if (child->is(BoxTypeNumber::RowBox))
        return static_cast<RowBox const&>(*child).rowKind() == RowKind::HoldsLineBreak;
    return hasTokenClass(*child, InvisibleNewlineLexInfo);
}

BoxSlot makeRow(std::span<BoxSlot> children, BoxMetaclassRef metaclass, RowKind kind,
                LexicalInfo const* lexInfo)
{
    auto row = std::make_unique<RowBox>(BoxTypeNumber::RowBox, std::move(metaclass));
    row->setRowKind(kind, lexInfo);
    row->takeChildren(children);
    row->recomputeFlags();
    return row;
}

}

BoxSlot RowBox::create(std::span<BoxSlot> children, BoxMetaclassRef metaclass)
{
    if (children.empty()) {
        ReportErrorToKernel(TextResource::MEArgumentCount, 0, "RowBox");
        return MakePlaceholder();
    }
    if (children.size() == 1)
        return std::move(children.front());
    RowKind kind = commentKind(children);
    if (kind == RowKind::Plain && std::ranges::any_of(children, holdsLineBreak))
        kind = RowKind::HoldsLineBreak;
    BoxSlot row = makeRow(children, std::move(metaclass), kind,
                          kind == RowKind::Comment ? WhitespaceLexInfo : &OperandLexInfo);
    ExpandedStyleBoxUnthread(row);
    return row;
}

BoxSlot MakeRowBoxWithLexInfo(std::span<BoxSlot> children, LexicalInfo const* lexInfo, sCellStyle* style)
{
    if (children.size() < 2)
        return CreateBox(BoxTypeNumber::RowBox, children, {}, style);
    const RowKind comment = commentKind(children);
    BoxSlot row = makeRow(children, {}, comment == RowKind::Plain ? RowKind::OneToken : comment, lexInfo);
    FormatBox(row, style);
    return row;
}

void RowBox::recomputeFlags()
{
    NaryBox::recomputeFlags();
    if (kind > RowKind::Plain)
        return;
    const std::span<BoxSlot const> all = children();
    const auto tokenClass = [](BoxSlot const& end) {
        Box const* const token = end && end->isWrapper() ? StripWrapperBoxes(end.get()) : end.get();
        return token && token->is(BoxTypeNumber::BasicBox) ? LexInfoOf(*token) : nullptr;
    };
    LexicalInfo const* const first = all.empty() ? nullptr : tokenClass(all.front());
    LexicalInfo const* const last = all.empty() ? nullptr : tokenClass(all.back());
    const bool hasMark =
        (first && (first == LexicalInfoFor(InvisibleMark1) || first == LexicalInfoFor(CasesBrace))) ||
        (last && last == LexicalInfoFor(InvisibleMark2));
    lexInfo = hasMark ? nullptr : &OperandLexInfo;
}

LexicalInfo const* RowBox::classByMarks() const
{
    const std::span<BoxSlot const> all = children();
    if (all.empty())
        return &OperandLexInfo;
    if (isTokenOf(*all.front(), LexicalInfoFor(InvisibleMark1)))
        if (LexicalInfo const* const marked = firstClass(all.subspan(1)))
            return marked;
    if (isTokenOf(*all.back(), LexicalInfoFor(InvisibleMark2)))
        for (std::size_t i = all.size() - 1; i-- > 0;)
            if (LexicalInfo const* const marked = firstClass(all.subspan(i, 1)))
                return marked;
    if (all.size() == 2 && isTokenOf(*all[0], LexicalInfoFor(CasesBrace)) &&
        StripWrapperBoxes(all[1].get())->is(BoxTypeNumber::GridBox))
        return &GridOperandLexInfo;
    return &OperandLexInfo;
}

bool RowBox::equal(Box const& other, bool isStrict, bool ignoresCase) const
{
    return other.is(BoxFlag::Row) && Box::equal(other, isStrict, ignoresCase);
}

NPoint RowBox::xyOffsetToChild(int index) const
{
    if (!FEAssert(cstyle != nullptr))
        return {};
    LexicalSpacing spacing(kind, cstyle);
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
    LexicalSpacing spacing(kind, cstyle);
    FixCoord x = 0;
    int characters = 0;
    const std::span<BoxSlot const> all = children();
    for (std::size_t i = 0; i < std::min(offsets.size(), all.size()); ++i) {
        x += spacing.before(*all[i]);
        offsets[i] = {{x, 0}, characters};
        x += all[i]->width;
        characters += all[i]->nChars;
    }
}

FixCoord XOffsetOfCharacter(RowBox const& row, int character)
{
    LexicalSpacing spacing(row.rowKind(), row.cstyle);
    FixCoord x = 0;
    int end = 0;
    for (BoxSlot const& child : row.children()) {
        x += spacing.before(*child);
        end += child->nChars;
        if (end > character)
            break;
        x += child->width;
    }
    return x;
}

int RowPrecedence(Box const* box, bool isGrouping)
{
    constexpr int bracketed = 1000;
    box = StripAdminBoxes(box);
    const std::span<BoxSlot const> all = box->children();
    int precedence = SymbolLexInfo->precedence;
    for (std::size_t i = 0; i < all.size(); ++i) {
        LexicalInfo const* const lexInfo = all[i]->getLexInfo();
        switch (lexInfo->type()) {
        case ePrefix:
            precedence = lexInfo->precedence;
            // In a text the sign of -(b c) is that of b.
            if (isGrouping && i + 1 < all.size() &&
                StripAdminBoxes(all[i + 1].get())->is(BoxTypeNumber::RowBox))
                precedence = std::min(precedence, RowPrecedence(all[i + 1].get(), true));
            break;
        case eOpenQE:
        case eInfixOpen:
        case eInfixClose:
        case eCloseQE:
            return isGrouping ? bracketed : lexInfo->precedence;
        case eInfix:
        case ePostfix:
        case eMatchfix:
            if (i + 1 == all.size() || all.back()->getLexInfo()->type() != eCloseQE)
                return lexInfo->precedence;
            i = all.size() - 2;
            break;
        default:
            break;
        }
    }
    return precedence;
}
