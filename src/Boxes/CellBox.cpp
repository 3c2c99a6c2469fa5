#include "Boxes/CellBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/ExpressionBox.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/HitTest.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/CaretPlacement.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Expressions/LexicalClass.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Temporarily.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

namespace {

constexpr int Characters = 3;

// It binds as tightly as a symbol.
constexpr LexicalClass CellLexicalClass = {
    .lexicalType = OperandToken, .precedence = 820, .breakBefore = true, .breakAfter = true};

EmbeddedCellReader readEmbeddedCell = nullptr;

// What lies deeper than layout goes is kept as an expression.
constexpr int MostNestedCells = 200;
int nestedCells = 0;

}

void SetEmbeddedCellReader(EmbeddedCellReader reader)
{
    readEmbeddedCell = reader;
}

CellBox::CellBox(std::unique_ptr<EmbeddedCell> cell)
    : ConcreteBox(BoxTypeNumber::CellBox, BoxOptionsRef(DefaultOptionsOf(BoxTypeNumber::CellBox))),
      content(std::move(cell))
{
    content->setBox(this);
    recomputeMarks();
}

CellBox::CellBox(CellBox const& other) : ConcreteBox(other), content(other.content->clone())
{
    content->setBox(this);
}

CellBox::~CellBox()
{
    content->setBox(nullptr);
}

CellBox* AsCellBox(Box* box)
{
    return box && box->is(BoxTypeNumber::CellBox) ? dynamic_cast<CellBox*>(box) : nullptr;
}

BoxSlot CellBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    auto kept = std::make_unique<ExpressionBox>(BoxTypeNumber::CellBox, std::move(optionValues));
    kept->takeChildren(children);
    return kept;
}

BoxSlot CellBox::read(BoxArguments& arguments)
{
    const ExprRef expression = arguments.readAll();
    const Temporarily nesting(nestedCells, nestedCells + 1);
    const bool isRead = readEmbeddedCell && nestedCells <= MostNestedCells;
    const SYLinkHandle link(isRead ? SYLoopbackOpen(ExprLinkEnvironment()) : nullptr);
    if (link && expression) {
        expression->putToLink(link.get());
        if (std::unique_ptr<EmbeddedCell> cell = readEmbeddedCell(link.get()))
            return std::make_unique<CellBox>(std::move(cell));
    }
    return MakeExpressionBox(BoxTypeNumber::CellBox, expression);
}

std::size_t CellBox::ownBytes() const
{
    return sizeof *this + content->dataSize();
}

void CellBox::recomputeMarks()
{
    LeafBox::recomputeMarks();
    characterCount = Characters;
    set(BoxMark::HoldsInlineCell);
}

void CellBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    const EmbeddedCell::Surroundings around = {info->place, frame.style(), frame.extent().width};
    const EmbeddedCell::Extent extent = content->format(around, info->forceAll);
    setMetrics(extent.width, extent.ascent, extent.descent);
}

bool CellBox::draw(int x, int y, int position, DrawingWalk& data)
{
    if (!resolvedStyle || !GetCellStyleBool(resolvedStyle, StyleOption::ShowContents))
        return false;
    drawUnderlay(x, y, position, data);
    content->draw(data.graphics, {x, y}, data.knownClip() ? *data.knownClip() : LargeRect);
    drawOverlay(x, y, position, data);
    return false;
}

bool CellBox::find(int position, bool isForward, FindPredicate const& predicate) const
{
    return predicate(StructureToken(), position, isForward);
}

bool CellBox::flatten(int position, FlatteningWalk& data)
{
    data.padTo(position);
    data.append(u" \uFFFF ");
    return false;
}

bool CellBox::flattenUntilLineFull(int position, FlatteningWalkUntilLineFull& data)
{
    data.hasPlaceholder = true;
    data.padTo(position + Characters);
    return false;
}

std::u16string_view CellBox::characters() const
{
    return u" \uFFFF ";
}

LexicalClass const* CellBox::getLexicalClass() const
{
    return &CellLexicalClass;
}

bool CellBox::equal(Box const& other, BoxComparison) const
{
    CellBox const* const cell = AsCellBox(const_cast<Box*>(&other));
    return cell && content->equals(*cell->content);
}

bool CellBox::fillsGridItem() const
{
    Box const* around = parent;
    while (around && around->is(BoxFlag::PassThrough))
        around = around->parent;
    return around && around->is(BoxTypeNumber::GridBox);
}

Box const* CellBox::selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const
{
    info.boxPath.push_back(this);
    if ((point.x >= 0 && point.x < width) || (info.isAbsolute && fillsGridItem())) {
        selection.segments.set(position + 1, position + 1);
        selection.type = InlineCell;
        selection.box = const_cast<CellBox*>(this);
        return this;
    }
    selection.highlightSuppressed = !IsFreelySelectable(resolvedStyle);
    if (selection.highlightSuppressed)
        info.cursor = PointerCursor::BoxSelection;
    const bool isBehind = point.x >= width / 2;
    const int place = position + (isBehind ? characterCount : 0);
    selection.type = CursorRight;
    selection.segments.set(place, place);
    selection.motionSide = isBehind ? Selection::BehindBox : Selection::BeforeBox;
    return this;
}

bool CellBox::adjustSelection(Selection& selection, int position) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    const int end = position + characterCount;
    const bool isCaretBeside = first == last && (first == position || first == end);
    if (!isCaretBeside || !fillsGridItem())
        return LeafBox::adjustSelection(selection, position);
    int place = first == position ? position + 1 : end - 1;
    if (selection.retryAction == RetryCaretBack && first == position)
        place = position - 1;
    else if (selection.retryAction == RetryCaretForward && first == end)
        place = end + 1;
    selection.segments.set(place, place);
    selection.isChanged = true;
    return true;
}

void CellBox::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    const int place = selection.left();
    if (selection.addBoxToShownRectIfSelected(*this, position, x, y) || selection.last() != place)
        return;
    if (place == position || place == position + characterCount) {
        PlaceCaretBeside(selection, *this, position, x, y);
        return;
    }
    selection.setSelectionParametersForCaret(*this, x, y, ascent, descent);
    selection.type = InlineCell;
    selection.box = const_cast<CellBox*>(this);
    selection.motionSide = place == position + 1 ? Selection::BeforeBox : Selection::BehindBox;
}

// What is in the cell is edited there.
bool CellBox::replace(BoxSlot&, int left, int right, BoxSlot&, CharacterRange& selected, EditReport* update)
{
    if (left == right && (left == 0 || left == characterCount))
        return false;
    if (left == 0 && right == characterCount)
        return !BoxCheckEditableRange(nullptr, *this, left, right, selected, update);
    selected = {left, 0};
    if (update)
        update->valid = ContentUnchanged;
    return true;
}

void CellBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    const bool isLeftOut =
        info.isInput && resolvedStyle && !GetCellStyleBool(resolvedStyle, StyleOption::Evaluatable);
    if (isLeftOut)
        SYPutString(link, " ");
    else
        content->writeToLink(link);
}

void CellBox::writeFragmentToLink(SYLink* link, int, int, BoxLinkWriting const&) const
{
    content->writeToLink(link);
}

bool CellBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (info.isExpression()) {
        content->writeToStream(stream);
        return false;
    }
    if (info.mode == BoxTextMode::PlainText) {
        WriteUnicodeToTextStream(stream, content->text());
        return false;
    }
    if (info.isPlainText())
        WriteEscapedCharacter(stream, RawInterpret);
    const LinearGroup group(stream, info,
                            info.isPlainText() || info.precedence > RawBoxLexicalClass->precedence);
    WriteEscapedCharacter(stream, RawBox);
    content->writeToStream(stream);
    return false;
}

void CellBox::markStylesInUse() const
{
    LeafBox::markStylesInUse();
    content->markStylesInUse();
}
