#include "Boxes/ErrorBox.h"

#include "Boxes/BoxErrors.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Traversal.h"
#include "Boxes/Writing/BoxText.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Drawing/GFX.h"
#include "Editing/CaretPlacement.h"
#include "Editing/Selection.h"
#include "Editing/UpdateInfo.h"
#include "Expressions/LexicalInfo.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Synaptor/Synaptor.h"

namespace {

constexpr int Characters = 3;
constexpr char16_t ErrorSign = u'\uF3AE';
constexpr std::u16string_view TooDeepText = u"MaxFormatDepthExceeded";
constexpr RGBColor ErrorColor = {0xFFFF, 0, 0};

// It binds as tightly as a symbol.
constexpr LexicalInfo ErrorLexInfo = {
    .lexicalType = eOperand, .precedence = 820, .breakBefore = true, .breakAfter = true};

}

void ErrorBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    recomputeFlags();
    NoteFontMetrics const& metrics = frame.metrics();
    setMetrics(Characters * (metrics.descenderDepth + metrics.digitHeight), metrics.digitHeight,
               2 * metrics.thickness + FixCoordsPerPoint / 4);
}

bool ErrorBox::replace(BoxSlot&, int left, int right, BoxSlot&, CharacterRange& selected, UpdateInfo* update)
{
    if (left == right && (left == 0 || left == nChars))
        return false;
    if (left == 0 && right == nChars)
        return !BoxCheckEditableRange(nullptr, *this, left, right, selected, update);
    // Nothing inside can be edited.
    selected = {left, 0};
    if (update)
        update->valid = eRectContentsUnchanged;
    return true;
}

bool ErrorBox::find(int position, bool isForward, FindPredicate const& predicate) const
{
    return predicate(StructureToken(), position, isForward);
}

bool ErrorBox::flattenTreeFunc(int position, FlattenTreeData& data)
{
    data.padTo(position);
    std::u16string blank(std::size_t(nChars), u' ');
    if (!blank.empty())
        blank[blank.size() / 2] = u'\uFFFF';
    data.append(blank);
    return false;
}

bool ErrorBox::fastFlattenTreeFunc(int position, FastFlattenTreeData& data)
{
    data.hasPlaceholder = true;
    data.padTo(position + nChars);
    return false;
}

void ErrorBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    const int place = selection.left();
    if (selection.right() == place && (place == position || place == position + nChars))
        PlaceCaretBeside(selection, *this, position, x, y);
    else
        selection.addBoxToVirRectIfSelected(*this, position, x, y);
}

void ErrorBox::recomputeFlags()
{
    LeafBox::recomputeFlags();
    nChars = Characters;
    set(BoxMark::HoldsErrors);
}

std::u16string_view ErrorBox::characters() const
{
    return u"\uF3AE\uF3AE\uF3AE";
}

LexicalInfo const* ErrorBox::getLexInfo() const
{
    return &ErrorLexInfo;
}

bool ErrorBox::equal(Box const& other, bool isStrict, bool ignoresCase) const
{
    if (!other.is(BoxTypeNumber::ErrorBox))
        return false;
    auto const& error = static_cast<ErrorBox const&>(other);
    return error.expr == expr && BoxesEqual(keptBox(), error.keptBox(), isStrict, ignoresCase);
}

void ErrorBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const&) const
{
    if (expr)
        expr->putToLink(link);
    else
        SYPutFunction(link, type().name, 0);
}

bool ErrorBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    WriteStringToNoteStream(stream, "\n");
    if (expr)
        WriteKeptExpression(expr.get(), stream, info);
    else
        WriteStringToNoteStream(stream, "ErrorBox[]");
    return false;
}

BoxSlot MakeErrorBox(ExprRef expression, ErrorMessage const& message)
{
    auto box = std::make_unique<ErrorBox>(BoxTypeNumber::ErrorBox, nullptr);
    box->setExpression(std::move(expression));
    AddBoxError(*box, BoxErrorKind::Reading, message);
    box->recomputeFlags();
    return box;
}

TooDeepBox::TooDeepBox(TooDeepBox const& other)
    : ConcreteBox(other), content(other.content ? other.content->clone() : nullptr), signs(other.signs)
{}

void TooDeepBox::recomputeFlags()
{
    ErrorBox::recomputeFlags();
    if (!content)
        return;
    nChars = content->nChars;
    signs.assign(std::size_t(nChars), ErrorSign);
}

std::u16string_view TooDeepBox::characters() const
{
    return content ? signs : ErrorBox::characters();
}

void TooDeepBox::measure(sCellStyle* style)
{
    cstyle = inheritedStyle = style;
    const NRect ink = GetUnicodeTextBounds(style->font, TooDeepText);
    setMetrics(ink.right - ink.left, -ink.top, ink.bottom);
    set(BoxMark::NeedsFormat, false);
}

void TooDeepBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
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

bool TooDeepBox::drawFunc(int x, int y, int, DrawData& data)
{
    GFXMoveTo(data.graphics, x, y, false);
    UnicodeDrawText(data.graphics, SetNoteFontColor(cstyle->font, ErrorColor), TooDeepText);
    return false;
}

void TooDeepBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    if (content)
        content->rawWriteToSynaptor(link, info);
    else
        ErrorBox::rawWriteToSynaptor(link, info);
}

bool TooDeepBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    return content ? content->writeToNoteStream(stream, info) : ErrorBox::writeToNoteStream(stream, info);
}

void TooDeepBox::markStylesInUse() const
{
    ErrorBox::markStylesInUse();
    if (content)
        MarkBoxStylesInUse(*content);
}

void ReplaceWithMaxFormatDepthErrorBox(BoxSlot& slot, sCellStyle* style)
{
    ReportError(TextResource::MEExceededMaximumFormatDepth);
    auto notice = std::make_unique<TooDeepBox>(BoxTypeNumber::ErrorBox, nullptr);
    notice->parent = slot->parent;
    notice->setContent(std::move(slot));
    notice->recomputeFlags();
    notice->measure(style);
    slot = std::move(notice);
}

BoxSlot MakeMaxFormatDepthBox(ExprRef expression)
{
    auto notice = std::make_unique<TooDeepBox>(BoxTypeNumber::ErrorBox, nullptr);
    notice->setExpression(std::move(expression));
    notice->recomputeFlags();
    return notice;
}
