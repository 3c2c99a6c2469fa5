#include "Boxes/BoxQueries.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Traversal.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Editing/UpdateInfo.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Spans/SpanBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

namespace {

// The five invisible operators that bind like a product.
bool isInvisibleOperator(LexicalInfo const* lexInfo)
{
    return lexInfo >= InvisibleWhitespaceLexInfo && lexInfo <= InvisibleOperandLexInfo;
}

bool isEditable(sCellStyle const* style)
{
    return GetCellStyleBool(style, CellStyleCommand::Editable);
}

}

bool BoxesEqual(Box const* a, Box const* b, bool isStrict, bool ignoresCase)
{
    if (!a || !b)
        return a == b;
    if (isStrict)
        return a->typeNumber() == b->typeNumber() && a->equal(*b, true, ignoresCase);
    if (StripAdminBoxes(a)->typeNumber() != StripAdminBoxes(b)->typeNumber())
        return false;
    return b->isWrapper() ? b->equal(*a, false, ignoresCase) : a->equal(*b, false, ignoresCase);
}

bool BoxIsSingleOperatorChar(Box const* box)
{
    if (!box || box->nChars != 1)
        return false;
    LexicalInfo const* const lexInfo = box->getLexInfo();
    return lexInfo->opens() || lexInfo->type() == eCloseQE || lexInfo == LexInfoDoubleQuote ||
           lexInfo == AliasDelimiterLexInfo;
}

bool BoxHasSignificantToken(Box const* box)
{
    if (box->is(BoxFlag::Row)) {
        for (BoxSlot const& child : box->children())
            if (child && BoxHasSignificantToken(child.get()))
                return true;
        return false;
    }
    LexicalInfo const* const lexInfo = box->getLexInfo();
    return lexInfo != InvisibleStatementLexInfo && lexInfo->type() != eWhitespace;
}

bool BoxIsEmptyPlaceholderToken(Box const* box)
{
    return box && box->is(BoxTypeNumber::BasicBox) && box->characters().starts_with(u'\uF3AE');
}

bool BoxIsInsertedToken(Box const* box)
{
    Box const* const token = StripAdminBoxes(box);
    return token && token->is(BoxTypeNumber::BasicBox) && LexInfoOf(*token)->implicit;
}

bool BoxHoldsComma(Box const& box)
{
    return std::ranges::any_of(
        box.children(), [](BoxSlot const& child) { return child && child->getLexInfo() == CommaLexInfo; });
}

bool BoxIsLexicalOperand(Box const* box)
{
    LexicalInfo const* const lexInfo = box->getLexInfo();
    Box const* const content = StripAdminBoxes(box);
    if (!content->is(BoxFlag::AlmostBasic) && !content->is(BoxTypeNumber::RowBox) &&
        !content->is(BoxTypeNumber::TagBox))
        return false;
    return lexInfo->implicit || lexInfo->type() == eWhitespace || isInvisibleOperator(lexInfo);
}

int BoxPrecedence(Box const* box)
{
    Box const* const content = StripWrapperBoxes(box);
    if (content->is(BoxFlag::Leaf) || content->is(BoxTypeNumber::TextBox))
        return SymbolLexInfo->precedence;
    switch (content->typeNumber()) {
    case BoxTypeNumber::SubscriptBox:
        return RawSubscriptLexInfo->precedence;
    case BoxTypeNumber::SuperscriptBox:
    case BoxTypeNumber::SubsuperscriptBox: // a power, too
        return RawSuperscriptLexInfo->precedence;
    case BoxTypeNumber::RowBox:
        return RowPrecedence(content, false);
    default:
        return content->getLexInfo()->precedence;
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
    sNoteFont* const font = content->cstyle ? content->cstyle->font : GetDefaultNoteFont();
    return GetItalicCorrection(font, text.back());
}

bool BoxCheckEditableRange(sCellStyle const* outerStyle, Box const& box, int start, int end,
                           CharacterRange& selected, UpdateInfo* update)
{
    if (update && update->editAnyway)
        return true;
    const bool isLocked = box.cstyle && !isEditable(box.cstyle);
    const bool reachesInside = end > 0 && start < box.nChars;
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
    return !FindOuterBox(box, 0, box.nChars, [=](Box const& each) {
        return IsNonTextBoxType(each.typeNumber()) ||
               (!allowsLargeOperators && each.is(BoxFlag::Leaf) && each.getLexInfo()->marked);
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
