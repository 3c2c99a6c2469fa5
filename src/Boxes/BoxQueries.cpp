#include "Boxes/BoxQueries.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/EditReport.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Spans/SpanBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

namespace {

// The five invisible operators that bind like a product.
bool isInvisibleOperator(LexicalClass const* lexicalClass)
{
    return lexicalClass >= InvisibleWhitespaceLexicalClass && lexicalClass <= InvisibleOperandLexicalClass;
}

bool isEditable(CellStyle const* style)
{
    return GetCellStyleBool(style, StyleOption::Editable);
}

}

bool BoxesEqual(Box const* a, Box const* b, BoxComparison how)
{
    if (!a || !b)
        return a == b;
    if (how.isStrict)
        return a->typeNumber() == b->typeNumber() && a->equal(*b, how);
    if (StripPassThroughBoxes(a)->typeNumber() != StripPassThroughBoxes(b)->typeNumber())
        return false;
    return b->isWrapper() ? b->equal(*a, how) : a->equal(*b, how);
}

bool BoxIsSingleOperatorCharacter(Box const* box)
{
    if (!box || box->characterCount != 1)
        return false;
    LexicalClass const* const lexicalClass = box->getLexicalClass();
    return lexicalClass->opens() || lexicalClass->type() == ClosingToken ||
           lexicalClass == DoubleQuoteLexicalClass || lexicalClass == AliasDelimiterLexicalClass;
}

bool BoxHasSignificantToken(Box const* box)
{
    if (box->is(BoxFlag::Row)) {
        for (BoxSlot const& child : box->children())
            if (child && BoxHasSignificantToken(child.get()))
                return true;
        return false;
    }
    LexicalClass const* const lexicalClass = box->getLexicalClass();
    return lexicalClass != InvisibleStatementLexicalClass && lexicalClass->type() != WhitespaceToken;
}

bool BoxIsEmptyPlaceholderToken(Box const* box)
{
    return box && box->is(BoxTypeNumber::BasicBox) && box->characters().starts_with(u'\uF3AE');
}

bool BoxIsInsertedToken(Box const* box)
{
    Box const* const token = StripPassThroughBoxes(box);
    return token && token->is(BoxTypeNumber::BasicBox) && LexicalClassOf(*token)->implicit;
}

bool BoxHoldsComma(Box const& box)
{
    return std::ranges::any_of(box.children(), [](BoxSlot const& child) {
        return child && child->getLexicalClass() == CommaLexicalClass;
    });
}

bool BoxIsLexicalOperand(Box const* box)
{
    LexicalClass const* const lexicalClass = box->getLexicalClass();
    Box const* const content = StripPassThroughBoxes(box);
    if (!content->is(BoxFlag::AlmostBasic) && !content->is(BoxTypeNumber::RowBox) &&
        !content->is(BoxTypeNumber::TagBox))
        return false;
    return lexicalClass->implicit || lexicalClass->type() == WhitespaceToken ||
           isInvisibleOperator(lexicalClass);
}

int BoxPrecedence(Box const* box)
{
    Box const* const content = StripWrapperBoxes(box);
    if (content->is(BoxFlag::Leaf) || content->is(BoxTypeNumber::TextBox))
        return SymbolLexicalClass->precedence;
    switch (content->typeNumber()) {
    case BoxTypeNumber::SubscriptBox:
        return RawSubscriptLexicalClass->precedence;
    case BoxTypeNumber::SuperscriptBox:
    case BoxTypeNumber::SubsuperscriptBox: // a power, too
        return RawSuperscriptLexicalClass->precedence;
    case BoxTypeNumber::RowBox:
        return RowPrecedence(content, false);
    default:
        return content->getLexicalClass()->precedence;
    }
}

FixCoord BoxItalicCorrection(Box const* box)
{
    Box const* const content = StripWrapperBoxes(box);
    if (content->is(BoxFlag::Span))
        return static_cast<SpanBox const*>(content)->italicCorrection();
    const std::u16string_view text = content->characters();
    if (!content->is(BoxFlag::Leaf) || text.empty())
        return 0;
    Font* const font = content->resolvedStyle ? content->resolvedStyle->font : GetDefaultFont();
    return GetItalicCorrection(font, text.back());
}

bool BoxCheckEditableRange(CellStyle const* outerStyle, Box const& box, int start, int end,
                           CharacterRange& selected, EditReport* update)
{
    if (update && update->editAnyway)
        return true;
    const bool isLocked = box.resolvedStyle && !isEditable(box.resolvedStyle);
    const bool reachesInside = end > 0 && start < box.characterCount;
    if (!isLocked && (reachesInside || !outerStyle || isEditable(outerStyle)))
        return true;
    ReportError(TextResource::QEOutputOnly);
    selected = {start, end - start};
    if (update)
        update->setRange(start, end);
    return false;
}

bool IsNonTextBoxType(BoxTypeNumber type)
{
    return BoxTypeOf(type).has(BoxFlag::StructureUnit);
}

bool IsPlainTextBox(Box const& box, bool allowsLargeOperators)
{
    return !FindOuterBox(box, 0, box.characterCount, [=](Box const& each) {
        return IsNonTextBoxType(each.typeNumber()) ||
               (!allowsLargeOperators && each.is(BoxFlag::Leaf) && each.getLexicalClass()->marked);
    });
}

bool IsGraphicsContainerType(BoxTypeNumber type)
{
    using enum BoxTypeNumber;
    switch (type) {
    case GraphicsBox:
    case GraphicsGroupBox:
    case GraphicsGroup3DBox:
    case GeometricTransformationBox:
    case GeometricTransformation3DBox:
    case GraphicsComplexBox:
    case InsetBox:
    case Graphics3DBox:
    case GraphicsComplex3DBox:
        return true;
    default:
        return false;
    }
}
