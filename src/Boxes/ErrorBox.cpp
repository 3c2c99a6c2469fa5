#include "Boxes/ErrorBox.h"

#include "Boxes/BoxErrors.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Writing/BoxText.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/Graphics.h"
#include "Editing/CaretPlacement.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Synaptor/Synaptor.h"

namespace {

constexpr int Characters = 3;
constexpr char16_t ErrorSign = u'\uF3AE';
constexpr std::u16string_view TooDeepText = u"MaxFormatDepthExceeded";
constexpr RGBColor ErrorColor = {0xFFFF, 0, 0};

// It binds as tightly as a symbol.
constexpr LexicalClass ErrorLexicalClass = {
    .lexicalType = OperandToken, .precedence = 820, .breakBefore = true, .breakAfter = true};

}

void ErrorBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    recomputeMarks();
    FontMetrics const& metrics = frame.metrics();
    setMetrics(Characters * (metrics.descenderDepth + metrics.digitHeight), metrics.digitHeight,
               2 * metrics.thickness + FixCoordsPerPoint / 4);
}

bool ErrorBox::replace(BoxSlot&, int left, int right, BoxSlot&, CharacterRange& selected, EditReport* update)
{
    if (left == right && (left == 0 || left == characterCount))
        return false;
    if (left == 0 && right == characterCount)
        return !BoxCheckEditableRange(nullptr, *this, left, right, selected, update);
    // Nothing inside can be edited.
    selected = {left, 0};
    if (update)
        update->valid = ContentUnchanged;
    return true;
}

bool ErrorBox::find(int position, bool isForward, FindPredicate const& predicate) const
{
    return predicate(StructureToken(), position, isForward);
}

bool ErrorBox::flatten(int position, FlatteningWalk& data)
{
    data.padTo(position);
    std::u16string blank(std::size_t(characterCount), u' ');
    if (!blank.empty())
        blank[blank.size() / 2] = u'\uFFFF';
    data.append(blank);
    return false;
}

bool ErrorBox::flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data)
{
    data.hasPlaceholder = true;
    data.padTo(position + characterCount);
    return false;
}

void ErrorBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    const int place = selection.left();
    if (selection.right() == place && (place == position || place == position + characterCount))
        PlaceCaretBeside(selection, *this, position, x, y);
    else
        selection.addBoxToShownRectIfSelected(*this, position, x, y);
}

void ErrorBox::recomputeMarks()
{
    LeafBox::recomputeMarks();
    characterCount = Characters;
    set(BoxMark::HoldsErrors);
}

std::u16string_view ErrorBox::characters() const
{
    return u"\uF3AE\uF3AE\uF3AE";
}

LexicalClass const* ErrorBox::getLexicalClass() const
{
    return &ErrorLexicalClass;
}

bool ErrorBox::equal(Box const& other, BoxComparison how) const
{
    if (!other.is(BoxTypeNumber::ErrorBox))
        return false;
    auto const& error = static_cast<ErrorBox const&>(other);
    return error.expr == expr && BoxesEqual(keptBox(), error.keptBox(), how);
}

void ErrorBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const&) const
{
    if (expr)
        expr->putToLink(link);
    else
        SYPutFunction(link, type().name, 0);
}

bool ErrorBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    WriteStringToTextStream(stream, "\n");
    if (expr)
        WriteKeptExpression(expr.get(), stream, info);
    else
        WriteStringToTextStream(stream, "ErrorBox[]");
    return false;
}

BoxSlot MakeErrorBox(ExprRef expression, ErrorMessage const& message)
{
    auto box = std::make_unique<ErrorBox>(BoxTypeNumber::ErrorBox, nullptr);
    box->setExpression(std::move(expression));
    AddBoxError(*box, BoxErrorKind::Reading, message);
    box->recomputeMarks();
    return box;
}

TooDeepBox::TooDeepBox(TooDeepBox const& other)
    : ConcreteBox(other), content(other.content ? other.content->clone() : nullptr), signs(other.signs)
{}

void TooDeepBox::recomputeMarks()
{
    ErrorBox::recomputeMarks();
    if (!content)
        return;
    characterCount = content->characterCount;
    signs.assign(std::size_t(characterCount), ErrorSign);
}

std::u16string_view TooDeepBox::characters() const
{
    return content ? signs : ErrorBox::characters();
}

void TooDeepBox::measure(CellStyle* style)
{
    resolvedStyle = inheritedStyle = style;
    const Rect ink = GetUnicodeTextBounds(style->font, TooDeepText);
    setMetrics(ink.right - ink.left, -ink.top, ink.bottom);
    set(BoxMark::NeedsFormat, false);
}

void TooDeepBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    const FormatDepth depth;
    if (!content || FormatDepth::isExceeded()) {
        measure(style);
        return;
    }
    BoxSlot restored = std::move(content);
    restored->parent = parent;
    ReplaceFormattedBox(slot, std::move(restored), *info);
    slot->format(slot, style, offset, info);
}

bool TooDeepBox::draw(int x, int y, int, DrawingWalk& data)
{
    data.graphics.moveTo(x, y);
    DrawTextAtCurrentPoint(data.graphics, SetFontColor(resolvedStyle->font, ErrorColor), TooDeepText);
    return false;
}

void TooDeepBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    if (content)
        content->writeUnnumberedToLink(link, info);
    else
        ErrorBox::writeUnnumberedToLink(link, info);
}

bool TooDeepBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    return content ? content->writeToTextStream(stream, info) : ErrorBox::writeToTextStream(stream, info);
}

void TooDeepBox::markStylesInUse() const
{
    ErrorBox::markStylesInUse();
    if (content)
        MarkBoxStylesInUse(*content);
}

void ReplaceWithTooDeepBox(BoxSlot& slot, CellStyle* style)
{
    ReportError(TextResource::MEExceededMaximumFormatDepth);
    auto notice = std::make_unique<TooDeepBox>(BoxTypeNumber::ErrorBox, nullptr);
    notice->parent = slot->parent;
    notice->setContent(std::move(slot));
    notice->recomputeMarks();
    notice->measure(style);
    slot = std::move(notice);
}

BoxSlot MakeTooDeepBox(ExprRef expression)
{
    auto notice = std::make_unique<TooDeepBox>(BoxTypeNumber::ErrorBox, nullptr);
    notice->setExpression(std::move(expression));
    notice->recomputeMarks();
    return notice;
}
