#include "Graphics/GraphicList.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxErrors.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CoordinateFrames.h"
#include "Boxes/ExpressionBox.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/EditReport.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkProbes.h"
#include "Expressions/Links/LinkStrings.h"
#include "Foundation/Streams/TextStream.h"
#include "Graphics/DirectiveReader.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <optional>

namespace {

bool isDirectiveAhead(SYLink* link)
{
    char const* head = nullptr;
    int count = 0;
    if (!PeekFunction(link, &head, &count))
        return false;
    const bool isDirective = IsDirectiveHead(head);
    SYDisownSymbol(link, head);
    return isDirective;
}

// A directive that is wrong stays where it stands, with what is wrong about it.
BoxSlot faultyDirective(ExprRef directive, ErrorList const& errors)
{
    BoxSlot box = MakeExpressionBox(BoxTypeNumber::GraphEditErrorBox, std::move(directive));
    AddBoxErrors(*box, BoxErrorKind::Reading, errors);
    return box;
}

// The elements of a list in groups: each begins with directives, and what they say holds for what follows.
class ListReader
{
public:
    explicit ListReader(BoxArguments& arguments) : arguments(arguments) {}

    std::vector<BoxSlot> read();

private:
    struct Group
    {
        CellStyle* style = nullptr;
        std::vector<BoxSlot> items;
    };

    void readItem();
    BoxSlot asOne(std::vector<BoxSlot> items) const;

    BoxArguments& arguments;
    std::vector<Group> groups = std::vector<Group>(1);
    CellStyle* directives = nullptr; // for the next item
};

void ListReader::readItem()
{
    BoxSlot item;
    if (isDirectiveAhead(arguments.link())) {
        const ExprRef directive = arguments.readExpr();
        ErrorList errors;
        CellStyle* style = directives ? directives : CellStyleWithNothingSet(GetBaseCellStyle());
        if (ReadDirective(directive.get(), style, errors)) {
            directives = style;
            return;
        }
        item = faultyDirective(directive, errors);
    } else {
        item = arguments.readBox();
    }
    if (directives)
        groups.push_back({std::exchange(directives, nullptr), {}});
    groups.back().items.push_back(std::move(item));
}

// A list among directives stays a list of its own.
BoxSlot ListReader::asOne(std::vector<BoxSlot> items) const
{
    const BoxTypeNumber list = arguments.type().number;
    return items.size() == 1 && !items.front()->is(list) ? std::move(items.front()) : CreateBox(list, items);
}

std::vector<BoxSlot> ListReader::read()
{
    while (arguments.count() > 0)
        readItem();
    if (directives) {
        groups.push_back({directives, {}});
        groups.back().items.push_back(CreateBox(BoxTypeNumber::DummyPrimitiveBox, {}));
    }
    // From the last: a group holds those behind it as well, unless the next one sets all that it sets.
    std::vector<BoxSlot> behind;
    CellStyle* next = nullptr;
    for (std::size_t i = groups.size(); i-- > 1;) {
        Group& group = groups[i];
        if (next && CellStyleSetsOptionNotIn(group.style, next)) {
            std::ranges::move(behind, std::back_inserter(group.items));
            behind.clear();
        }
        next = group.style;
        behind.insert(behind.begin(), MakeStyleBox(asOne(std::move(group.items)), group.style));
    }
    std::vector<BoxSlot> all = std::move(groups.front().items);
    std::ranges::move(behind, std::back_inserter(all));
    return all;
}

}

GraphicList::GraphicList(GraphicList const& other)
    : GraphicElement(other), slots(BoxSlotArray::empty(std::uint32_t(other.slots.all().size())))
{}

BoxSlot GraphicList::read(BoxArguments& arguments)
{
    std::vector<BoxSlot> elements = ListReader(arguments).read();
    return CreateBox(arguments.type().number, elements);
}

void ReplaceInContent(Box& owner, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      EditReport* update)
{
    const int start = owner.characterOffsetToChild(0);
    BoxSlot& content = owner.children().front();
    const BoxTypeNumber list = GraphicsListType(owner.type().childContext);
    if (!content->is(list)) {
        const std::span element(&content, 1);
        content = CreateBox(list, element);
        content->parent = &owner;
    }
    content->replace(content, left - start, right - start, replacement, selected, update);
    selected.start += start;
    owner.recomputeMarks();
}

BoxSlot ReadGraphicsContent(BoxArguments& arguments)
{
    const BoxContext context = arguments.type().childContext;
    BoxReading reading = arguments.reading().ofContent();
    reading.context = context;
    if (!isDirectiveAhead(arguments.link()))
        return arguments.readBox(reading);
    CellStyle* style = CellStyleWithNothingSet(GetBaseCellStyle());
    ErrorList errors;
    const ExprRef directive = arguments.readExpr();
    BoxSlot content = ReadDirective(directive.get(), style, errors)
                          ? MakeStyleBox(CreateBox(BoxTypeNumber::DummyPrimitiveBox, {}), style)
                          : faultyDirective(directive, errors);
    return CreateBoxAround(GraphicsListType(context), std::move(content));
}

void GraphicList::takeChildren(std::span<BoxSlot> boxes)
{
    slots = BoxSlotArray(boxes);
    for (BoxSlot const& child : children())
        if (child)
            child->parent = this;
}

void GraphicList::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (frame.needsFormat())
        frame.formatChildren();
}

// What is not in the area that is drawn is left out.
bool GraphicList::traverseChildren(int, int, int position, PlaceWalk& data)
{
    position += type().charactersBefore;
    for (BoxSlot const& child : slots.all()) {
        if (!child)
            continue;
        const int end = position + child->characterCount;
        // Smoothed edges reach a pixel beyond their shapes.
        const auto isSeen = [&] {
            Rect common, reach = data.frames->rectToDrawing(child->boundingRect());
            InsetRect(reach, -FixCoordsPerPoint, -FixCoordsPerPoint);
            return !data.clip || IntersectRects(reach, *data.clip, common);
        };
        if (data.concerns(position, end) && isSeen() && data.visit(*child, 0, 0, position))
            return true;
        position = end + type().charactersBetween;
    }
    return false;
}

bool GraphicList::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                          EditReport* update)
{
    if (!BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    std::vector<BoxSlot> elements;
    std::optional<std::size_t> place; // of what is put in
    int start = type().charactersBefore, end = start;
    bool isEditedInside = false;
    for (BoxSlot& element : slots.all()) {
        start = std::exchange(end, end + element->characterCount);
        const bool isHit = left == right ? start < left && left < end : left < end && start < right;
        const bool isHolding = start <= left && right <= end;
        bool isGone = isHit && left <= start && end <= right;
        if (isHit && !isGone) {
            BoxSlot none;
            CharacterRange inside;
            const bool isEdited =
                element->replace(element, std::max(left, start) - start, std::min(right, end) - start,
                                 isHolding ? replacement : none, inside, update);
            isGone = !isEdited && isHolding;
            isEditedInside |= isEdited;
            if (isEdited)
                selected = {inside.start + start, inside.length};
        }
        if (!place && (isGone || start >= right))
            place = elements.size();
        if (!isGone)
            elements.push_back(std::move(element));
    }
    std::size_t selectedPlace = place.value_or(elements.size());
    if (replacement) {
        BoxSlot added = ConvertBoxToContext(std::move(replacement), type().childContext);
        added->parent = this;
        FormatBoxInContext(added, resolvedStyle, type().childContext, update);
        elements.insert(elements.begin() + std::ptrdiff_t(selectedPlace++), std::move(added));
    }
    takeChildren(elements);
    recomputeMarks();
    if (!isEditedInside)
        selected = {characterOffsetToChild(int(selectedPlace)), 0};
    if (update)
        update->valid = NothingReported;
    invalidateFormat();
    return true;
}

void GraphicList::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    if (childCount() == 1)
        child(0)->writeToLink(link, info);
    else
        GraphicElement::writeUnnumberedToLink(link, info);
}

bool GraphicList::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (childCount() == 1)
        return child(0)->writeToTextStream(stream, info);
    WriteStringToTextStream(stream, childCount() == 0 ? "{" : "\n{");
    ChangeTextStreamIndentLevel(stream, 1);
    writeArgumentsToTextStream(stream, info);
    ChangeTextStreamIndentLevel(stream, -1);
    WriteClosingText(stream, info, "}");
    return false;
}
