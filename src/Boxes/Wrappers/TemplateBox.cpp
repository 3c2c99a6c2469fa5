#include "Boxes/Wrappers/TemplateBox.h"

#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Wrappers/SyntaxForm.h"
#include "Editing/EditReport.h"
#include "Editing/Selection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"

#include <algorithm>

namespace {

constexpr char const* SlotName = "TemplateArgBox";

// Slots that belong to the template, in the order of the display.
class SlotFinder : public FindingWalk
{
public:
    explicit SlotFinder(TemplateBox const& owner) : owner(owner) { looksIntoMatches = true; }
    bool accepts(Box const& box, int) const override
    {
        return box.is(BoxTypeNumber::TemplateArgBox) &&
               static_cast<TemplateArgBox const&>(box).owner() == &owner;
    }

private:
    TemplateBox const& owner;
};

// Keeps the selection where it is when the characters of a box become others: what lay in them takes in the
// whole box.
void moveSelection(Selection& selection, int start, int oldEnd, int newEnd)
{
    using enum SelectionMap::Rule;
    if (selection.segments.intersects(start, oldEnd) && !selection.segments.contains(start, oldEnd)) {
        selection.includeRange(start, newEnd);
        return;
    }
    const int shift = newEnd - oldEnd;
    const SelectionMap map[] = {
        {oldEnd, shift}, {start, oldEnd, 0, shift, FromLeft, FromRight, SelectionMap::Match::Contains}};
    selection.segments.adjust(map);
}

}

void TemplateBoxOptions::computeLocalValues()
{
    using enum CommandOrOption;
    tag = option(shared()->argumentOption)->written();
    wrapper = option(TemplateBoxOptionsWrapper)->written();
    syntaxClass = SyntaxFormClass(option(TemplateBoxOptionsSyntaxForm));
}

BoxSlot TemplateBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    const ExprRef list = arguments.readExpr();
    const ExprRef tag = arguments.readExpr();
    BoxSlot display[] = {MakePlaceholder()};
    BoxSlot box =
        CreateBox(BoxTypeNumber::TemplateBox, display, arguments.readOptions()->withArgument(tag.get()));
    std::vector<ExprRef>& own = static_cast<TemplateBox&>(*box).arguments;
    if (!list->isList())
        own.push_back(list);
    for (int i = 1; list->isList() && i <= list->length(); ++i)
        own.push_back(list->part(i));
    return box;
}

char const* TemplateBox::tagName() const
{
    return options().tag->isString() ? options().tag->text() : nullptr;
}

CellStyle* TemplateBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    style = SetCellStyleBool(style, StyleOption::Editable, false);
    return SetCellStyleBool(style, StyleOption::Selectable, false);
}

void TemplateBox::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    if (wrapperInUse != options().wrapper)
        makeDisplay(offset, *info);
    frame.formatChildren();
    takeMetrics(*child());
}

void TemplateBox::makeDisplay(int offset, FormatPass& info)
{
    wrapperInUse = options().wrapper;
    const int oldEnd = offset + characterCount;
    info.replacedBoxes.push_back(std::move(slots[0]));
    setChild(0, displayOfArguments(info.targetContext));
    recomputeMarks();
    set(BoxMark::NeedsFormat, false);
    if (info.selection)
        moveSelection(*info.selection, offset, oldEnd, offset + characterCount);
}

BoxSlot TemplateBox::displayOfArguments(BoxContext context) const
{
    if (!wrapperInUse->isCallOf(Symbol::Function) || wrapperInUse->length() == 0) {
        ReportErrorOfObject(TextResource::MEBadBoxOptions, type().name);
        return MakePlaceholder();
    }
    std::vector<ExprRef> slotBoxes;
    std::vector<ExprObject const*> values;
    for (ExprRef const& argument : arguments) {
        slotBoxes.push_back(MakeFunctionExpr(SlotName, argument, MakeIntegerExpr(int(values.size()))));
        values.push_back(slotBoxes.back().get());
    }
    BoxSlot display = BoxFromExpression(SubstituteSlots(wrapperInUse->part(1), values).get(), context);
    return display ? std::move(display) : MakePlaceholder();
}

LexicalClass const* TemplateBox::getLexicalClass() const
{
    return options().syntaxClass ? options().syntaxClass : TransparentBox::getLexicalClass();
}

std::vector<TemplateBox::PlacedSlot> TemplateBox::ownSlots()
{
    SlotFinder finder(*this);
    finder.visit(*child(), type().charactersBefore);
    std::vector<PlacedSlot> found;
    for (std::size_t i = 0; i < finder.boxes.size(); ++i)
        found.push_back({static_cast<TemplateArgBox*>(finder.boxes[i]), finder.positions[i]});
    return found;
}

bool TemplateBox::replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                          EditReport* update)
{
    const auto holdsEdit = [=](PlacedSlot const& each) {
        return each.position < left && right < each.position + each.box->characterCount;
    };
    const std::vector<PlacedSlot> before = ownSlots();
    const auto edited = std::ranges::find_if(before, holdsEdit);
    if (!TransparentBox::replace(slot, left, right, replacement, selected, update))
        return false;
    const bool isUnchanged = update && update->valid == ContentUnchanged;
    if (edited != before.end() && !isUnchanged)
        takeOverEdit(edited->box, selected);
    return true;
}

void TemplateBox::takeOverEdit(TemplateArgBox const* edited, CharacterRange& selected)
{
    const std::vector<PlacedSlot> all = ownSlots();
    const auto own = std::ranges::find(all, edited, &PlacedSlot::box);
    const int index = own == all.end() ? -1 : edited->index();
    if (index < 0 || index >= int(arguments.size()))
        return;
    arguments[std::size_t(index)] = ExpressionFromBox(*edited->child());
    for (PlacedSlot const& other : all) {
        if (other.box == edited || other.box->index() != index)
            continue;
        const int length = other.box->characterCount;
        other.box->setChild(0, edited->child()->clone());
        for (Box* each = other.box; each != parent; each = each->parent)
            each->recomputeMarks();
        other.box->invalidateFormat();
        if (other.position < own->position)
            selected.start += other.box->characterCount - length;
    }
}

// A list as the only argument keeps a list around it, or it would read back as several.
std::vector<ExprRef> TemplateBox::writtenArguments() const
{
    const bool isAlone = arguments.size() == 1 && !arguments.front()->isList();
    std::vector<ExprRef> copies = arguments;
    return {isAlone ? arguments.front() : MakeListExpr(std::span(copies)), ExprRef(options().tag)};
}

BoxSlot TemplateArgBox::read(BoxArguments& arguments)
{
    arguments.require(2);
    BoxSlot content = arguments.readBox(arguments.reading().ofContent());
    const ExprRef index = arguments.readExpr();
    if (!index->isMachineInteger())
        BoxArguments::fail(TextResource::METemplateSlotNotInteger);
    BoxSlot box = CreateBox(BoxTypeNumber::TemplateArgBox, {&content, 1}, arguments.readOptions());
    static_cast<TemplateArgBox&>(*box).argumentIndex = int(index->integerValue());
    return box;
}

TemplateBox* TemplateArgBox::owner() const
{
    int slotsAround = 0;
    for (Box* each = parent; each; each = each->parent) {
        if (each->is(BoxTypeNumber::TemplateArgBox))
            ++slotsAround;
        else if (each->is(BoxTypeNumber::TemplateBox) && slotsAround-- == 0)
            return static_cast<TemplateBox*>(each);
    }
    return nullptr;
}

CellStyle* TemplateArgBox::childStyle(CellStyle* style, int, FormatPass*) const
{
    style = SetCellStyleBool(style, StyleOption::Editable, true);
    return SetCellStyleBool(style, StyleOption::Selectable, true);
}

std::vector<ExprRef> TemplateArgBox::writtenArguments() const
{
    return {MakeIntegerExpr(argumentIndex)};
}

void TemplateArgBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    if (owner())
        TransparentBox::writeUnnumberedToLink(link, info);
    else
        child()->writeToLink(link, info);
}

bool TemplateArgBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    return owner() ? TransparentBox::writeToTextStream(stream, info)
                   : child()->writeToTextStream(stream, info);
}
