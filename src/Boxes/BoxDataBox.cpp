#include "Boxes/BoxDataBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/HitTest.h"
#include "Boxes/LayoutMoment.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Drawing/CurrentGraphics.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Editing/EditReport.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/Parse.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Temporarily.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Layout/BoxOrnaments.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>
#include <string>
#include <string_view>

namespace {

using namespace std::string_view_literals;

constexpr CommandOrOption FormatTypeOption = CommandOrOption::BoxDataFormatType;

// While the cell's content is laid out.
class CellPass
{
public:
    explicit CellPass(Cell const* cell) : cell(cell), around(std::exchange(innermost, this)) {}
    ~CellPass() { innermost = around; }
    CellPass(CellPass const&) = delete;
    CellPass& operator=(CellPass const&) = delete;

    static bool isOpenFor(Cell const* cell)
    {
        CellPass const* pass = innermost;
        while (pass && pass->cell != cell)
            pass = pass->around;
        return pass;
    }

private:
    static inline CellPass const* innermost = nullptr;

    Cell const* const cell;
    CellPass const* const around;
};

// Whether f(x) is a call there, or a product.
bool hasTraditionalCalls(CellStyle const* style)
{
    return GetCellStyleBool(style, StyleOption::TraditionalFunctionNotation);
}

bool holdsRaisedCall(Box const& box)
{
    return (box.is(BoxFlag::SubSuperscript) && HasCallAsBase(box)) ||
           std::ranges::any_of(box.children(), [](BoxSlot const& child) {
               return child && !child->is(BoxFlag::Leaf) && holdsRaisedCall(*child);
           });
}

// Whether f(x) may mean something else than when the rows were read. An input that was never laid out can
// come from a text or a displayed formula, where the exponent of n(a + b)² belongs to a call of n.
bool readsCallsAnew(Box const& root, CellStyle const* before)
{
    CellStyle const* const style = root.resolvedStyle;
    if (before)
        return hasTraditionalCalls(before) != hasTraditionalCalls(style);
    const bool isCode = GetCellStyleBool(style, StyleOption::Evaluatable);
    return isCode && !hasTraditionalCalls(style) && holdsRaisedCall(root);
}

// The box whose extent the root shows, when nothing around it adds to it.
Box const& shownBox(BoxDataBox const& root)
{
    Box const* box = &root;
    while (!box->is(BoxTypeNumber::InlineGraphicBox) && box->child(0) &&
           (box->isWrapper() || box->sameExtentAsChild()))
        box = box->child(0);
    return *box;
}

}

bool IsBeingLaidOut(Cell const* cell)
{
    return cell && CellPass::isOpenFor(cell);
}

BoxDataBox::BoxDataBox(BoxDataBox const& other) : ConcreteBox(other), position(other.position)
{}

BoxSlot BoxDataBox::create(std::span<BoxSlot> children, BoxOptionsRef optionValues)
{
    auto root = std::make_unique<BoxDataBox>(BoxTypeNumber::BoxDataBox, std::move(optionValues));
    BoxSlot content = std::move(children[0]);
    if (IsPlainFormBox(*content)) {
        if (char const* const form = FormBoxForm(*content))
            root->setFormatType(form);
        content = TakeOnlyChild(std::move(content));
    }
    root->setContent(std::move(content));
    return root;
}

void BoxDataBox::setContent(BoxSlot content)
{
    setChild(0, CreateBoxAround(BoxTypeNumber::LineWrapBox, std::move(content)));
    recomputeMarks();
}

char const* BoxDataBox::formatType() const
{
    OptionValue const* const form = optionValues() ? optionValues()->option(FormatTypeOption) : nullptr;
    return form ? form->textValue() : InternText("StandardForm");
}

bool BoxDataBox::hasFormatType() const
{
    return optionValues() && optionValues()->hasOption(FormatTypeOption);
}

void BoxDataBox::setFormatType(char const* form)
{
    std::unique_ptr<BoxOptions> changed = optionValues()->clone();
    EvaluationContext context(*this);
    SetOptionValueFromText(context, changed->slot(FormatTypeOption), FormatTypeOption, form);
    changed->setPresent(FormatTypeOption);
    setOptionValues(BoxOptions::intern(std::move(changed)));
}

Box* BoxDataBox::content() const
{
    Box* const wrapper = child();
    return wrapper && wrapper->is(BoxTypeNumber::LineWrapBox) ? wrapper->child(0) : wrapper;
}

Box* BoxDataBox::enclosingCellBox() const
{
    CellServices const& services = GetCellServices();
    for (Cell* inner = cell; inner && services.isInline(inner); inner = services.parentCell(inner))
        if (Box* const box = services.boxOfInlineCell(inner))
            return box;
    return nullptr;
}

void BoxDataBox::markCellsForLayout() const
{
    CellServices const& services = GetCellServices();
    for (Cell* each = cell; each; each = services.parentCell(each))
        services.markForLayout(each);
}

CellStyle* BoxDataBox::ownStyle(CellStyle* style, FormatPass* info)
{
    char const* const form = formatType();
    if (hasFormatType() && parent) {
        EvaluationContext context(info->place.at(*this));
        style = CombineNamedStyle(context, style, form);
    }
    style = SetCellStyleString(style, StyleOption::FormatType, form);
    Font* const font = style->font;
    const OperatorSource operators =
        font->substitutesOperators ? OperatorSource::ProgramFonts : OperatorSource::OwnCharacters;
    style = CellStyleWithFont(style, GetCompositeFont(SetFontOperatorSource(font, operators)));
    return SetCellStyleBool(style, StyleOption::CrampedStyle, false);
}

void BoxDataBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    CellServices const& services = GetCellServices();
    Cell* const passCell = info->place.cell;
    const CellPass pass(passCell);
    isInline = isInline || services.isInline(passCell);
    CellStyle const* const styleBefore = resolvedStyle;
    {
        const Temporarily inCell(info->isInOuterCell, info->isInOuterCell || (passCell && !isInline));
        FormatFrame frame(slot, style, offset, info);
        if (frame.needsFormat()) {
            if (readsCallsAnew(*this, styleBefore))
                MarkCallsForParsing(*this);
            frame.formatChildren();
            // How rows are parsed depends on the styles that they have by now.
            if (has(BoxMark::NeedsReparse) && !IsLeftToNextPass(*this)) {
                parseAgain(slot, offset, info->selection);
                set(BoxMark::NeedsFormat, false);
                frame.formatChildren();
            }
            if (!IsLeftToNextPass(*this))
                takeContentExtent();
        }
    }
    if (slot.get() == this && has(BoxMark::NeedsFormat))
        services.markForLayout(passCell);
}

// What a parser puts in comes and goes; a selection keeps its place among all other characters.
void BoxDataBox::parseAgain(BoxSlot& slot, int offset, Selection* selection)
{
    const std::u16string before = selection ? FlattenTree(this) : u"";
    reparse(slot);
    if (!selection)
        return;
    const std::u16string after = FlattenTree(this);
    const auto isWritten = [](Unicode c) { return c != EmptyOperandCharacter; };
    selection->segments.mapEnds([&](int end) {
        const int place = end - offset, length = int(before.size()) - 1;
        if (place <= 0 || place > length)
            return place <= 0 ? end : end + int(after.size()) - int(before.size());
        auto written = std::count_if(before.begin(), before.begin() + place, isWritten);
        int moved = 0;
        for (; written > 0 && moved + 1 < int(after.size()); ++moved)
            written -= isWritten(after[std::size_t(moved)]);
        // Behind what was put in before it.
        for (bool isBehind = !isWritten(before[std::size_t(place) - 1]);
             isBehind && !isWritten(after[std::size_t(moved)]);)
            ++moved;
        return offset + moved;
    });
}

// A line is at least as high as its font. What reaches further gets a point of room; in a text the lines give
// it.
void BoxDataBox::takeContentExtent()
{
    takeMetrics(*child());
    Box const* const text = StripWrapperBoxes(child());
    Font* const font = text->resolvedStyle ? text->resolvedStyle->font : GetDefaultFont();
    const bool isGraphic = shownBox(*this).is(BoxTypeNumber::InlineGraphicBox);
    if (!parent || !isGraphic) {
        const FixCoord room = isGraphic || isInline ? 0 : FixCoordsPerPoint;
        const auto atLeast = [room](FixCoord extent, FixCoord least) {
            return extent <= least ? least : extent + room;
        };
        ascent = atLeast(ascent, GetFontAscent(font));
        descent = atLeast(descent, GetFontDescent(font));
    }
    if (font->hasIntegerLineHeights)
        setMetrics(CeilToPoint(width), CeilToPoint(ascent), CeilToPoint(descent));
}

bool BoxDataBox::draw(int x, int y, int offset, DrawingWalk& data)
{
    if (!data.outermostRoot)
        data.outermostRoot = this;
    if (IsBeingLaidOut(data.place.cell))
        return false;
    if (has(BoxMark::DrawsBackground))
        DrawBoxOrnament(*this, offset, x, y, BoxOrnament::Background, data);
    return traverseChildren(x, y, offset, data);
}

Box const* BoxDataBox::boxAtPoint(Point point) const
{
    const Point inside = toChild(point);
    return child()->containsPoint(inside) ? child()->boxAtPoint(inside) : this;
}

Box const* BoxDataBox::selectAtPoint(Point point, int offset, Selection& selection, HitTest& info) const
{
    const Temporarily here(info.point, point);
    const Point inside = toChild(point);
    Box const* const answer = child()->selectAtPoint(inside, offset, selection, info);
    if (selection.type != SelectNone)
        return answer;
    const bool isBehind = inside.x >= width / 2;
    const int place = offset + (isBehind ? characterCount : 0);
    selection.type = CursorRight;
    selection.highlightSuppressed = !IsFreelySelectable(resolvedStyle);
    selection.segments.set(place, place);
    selection.motionSide = isBehind ? Selection::BehindBox : Selection::BeforeBox;
    return this;
}

void BoxDataBox::computeSelectionParameters(Selection& selection, int offset, FixCoord x, FixCoord y) const
{
    const int first = selection.segments.first(), last = selection.segments.last();
    if (first != last && (last == offset || first == offset + characterCount))
        return;
    const FixCoord edge = selection.lineRightEdge;
    const Temporarily ownEdge(selection.lineRightEdge,
                              edge >= 0 ? edge : ContentFormatWidth(selection.place));
    selection.resolvedStyle = resolvedStyle;
    selection.inlineContent = isInline && parent;
    PassThroughBox::computeSelectionParameters(selection, offset, x, y);
    if (selection.segmentCount() == 1 && selection.left() == offset &&
        selection.right() == offset + characterCount && selection.type >= CursorLeft &&
        selection.type < Rectangle)
        selection.type = Rectangle;

    // Lines meet at whole points.
    auto& [top, middle, bottom] = selection.screenRects;
    constexpr FixCoord room = FixCoordsPerPoint;
    if (selection.type < Rectangle || selection.type > Rectangle3)
        return;
    InsetRect(top, -room, -room);
    if (selection.type == Rectangle)
        return;
    InsetRect(bottom, -room, -room);
    top.bottom = FloorToPoint(top.bottom);
    if (selection.type == Rectangle2) {
        bottom.top = top.bottom;
    } else {
        bottom.top = FloorToPoint(bottom.top);
        middle = {bottom.left, top.bottom, top.right, bottom.top};
    }
}

bool BoxDataBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                         EditReport* update)
{
    const bool isWhole = left == 0 && right == characterCount;
    if (char const* const form =
            replacement && IsPlainFormBox(*replacement) ? FormBoxForm(*replacement) : nullptr) {
        if (isWhole && !BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
            return true;
        if (isWhole)
            setFormatType(form);
        if (isWhole || ((left == characterCount || right == 0) && form == formatType()))
            replacement = TakeOnlyChild(std::move(replacement));
    }
    BoxSlot& lines = slots[0];
    if (!lines->replace(lines, left, right, replacement, selected, update)) {
        if (!BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
            return true;
        ReplaceCharacters(lines, left, right, std::move(replacement), selected, update, resolvedStyle);
    }
    takeContent(std::move(lines), selected);
    selected.start = std::min(selected.start, characterCount);
    if (update)
        reportChange(*update);
    else
        invalidateFormat();
    return true;
}

// A form that the content has become goes over to the root.
void BoxDataBox::takeContent(BoxSlot content, CharacterRange& selected)
{
    setContent(std::move(content));
    char const* const form = IsPlainFormBox(*this->content()) ? FormBoxForm(*this->content()) : nullptr;
    if (!form)
        return;
    setFormatType(form);
    BoxSlot& slot = this->content()->parent->children()[0];
    const int before = slot->type().charactersBefore;
    setContent(TakeOnlyChild(std::move(slot)));
    const int start = std::clamp(selected.start - before, 0, characterCount);
    selected = {start, std::clamp(selected.end() - before, start, characterCount) - start};
}

void BoxDataBox::reportChange(EditReport& update)
{
    update.widenRect = update.widenRect || (resolvedStyle && IsOutlineFont(resolvedStyle->font));
    if (update.valid == ContentUnchanged)
        return;
    if (update.valid == NothingReported) {
        const Rect before = child()->boundingRect();
        FormatBoxInContext(slots[0], resolvedStyle, BoxContext::Typeset, &update);
        UniteRects(update.rect, before, child()->boundingRect());
        update.valid = LineSizeKept;
    }
    takeContentExtent();
    OffsetRect(update.rect, position.x, position.y + ascent);
}

BoxSlot MakeBoxDataBox(BoxSlot content, char const* form, CellStyle* style)
{
    BoxSlot children[] = {std::move(content)};
    BoxSlot root = CreateBox(BoxTypeNumber::BoxDataBox, children);
    if (form && form != "StandardForm"sv)
        static_cast<BoxDataBox&>(*root).setFormatType(InternText(form));
    FormatBox(root, style);
    return root;
}
