#include "Graphics/GraphEditNaryBox.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxErrors.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/DrawingWorld.h"
#include "Boxes/ExpressionBox.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Traversal.h"
#include "Boxes/Wrappers/StyleBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/UpdateInfo.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkProbes.h"
#include "Expressions/Links/LinkStrings.h"
#include "Foundation/Streams/NoteStream.h"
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
    if (!SYPeekFunction(link, &head, &count))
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
        sCellStyle* style = nullptr;
        std::vector<BoxSlot> items;
    };

    void readItem();
    BoxSlot asOne(std::vector<BoxSlot> items) const;

    BoxArguments& arguments;
    std::vector<Group> groups = std::vector<Group>(1);
    sCellStyle* directives = nullptr; // for the next item
};

void ListReader::readItem()
{
    BoxSlot item;
    if (isDirectiveAhead(arguments.link())) {
        const ExprRef directive = arguments.readExpr();
        ErrorList errors;
        sCellStyle* style = directives ? directives : CellStyleWithoutValues(GetBaseCellStyle());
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
    sCellStyle* next = nullptr;
    for (std::size_t i = groups.size(); i-- > 1;) {
        Group& group = groups[i];
        if (next && CellStyleHasValuesNotIn(group.style, next)) {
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

GraphEditNaryBox::GraphEditNaryBox(GraphEditNaryBox const& other)
    : GraphEditBox(other), slots(BoxSlotArray::empty(std::uint32_t(other.slots.all().size())))
{}

BoxSlot GraphEditNaryBox::read(BoxArguments& arguments)
{
    std::vector<BoxSlot> elements = ListReader(arguments).read();
    return CreateBox(arguments.type().number, elements);
}

void ReplaceInContent(Box& owner, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                      UpdateInfo* update)
{
    const int start = owner.ncharOffsetToChild(0);
    BoxSlot& content = owner.children().front();
    const BoxTypeNumber list = GraphicsListType(owner.type().childContext);
    if (!content->is(list)) {
        const std::span element(&content, 1);
        content = CreateBox(list, element);
        content->parent = &owner;
    }
    content->replace(content, left - start, right - start, replacement, selected, update);
    selected.start += start;
    owner.recomputeFlags();
}

BoxSlot ReadGraphicsContent(BoxArguments& arguments)
{
    const BoxContext context = arguments.type().childContext;
    BoxReading reading = arguments.reading().ofContent();
    reading.context = context;
    if (!isDirectiveAhead(arguments.link()))
        return arguments.readBox(reading);
    sCellStyle* style = CellStyleWithoutValues(GetBaseCellStyle());
    ErrorList errors;
    const ExprRef directive = arguments.readExpr();
    BoxSlot content = ReadDirective(directive.get(), style, errors)
                          ? MakeStyleBox(CreateBox(BoxTypeNumber::DummyPrimitiveBox, {}), style)
                          : faultyDirective(directive, errors);
    return CreateBoxAround(GraphicsListType(context), std::move(content));
}

void GraphEditNaryBox::takeChildren(std::span<BoxSlot> boxes)
{
    slots = BoxSlotArray(boxes);
    for (BoxSlot const& child : children())
        if (child)
            child->parent = this;
}

void GraphEditNaryBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    FormatFrame frame(slot, style, offset, info);
    if (frame.needsFormat())
        frame.formatChildren();
}

// What is not in the area that is drawn is left out.
bool GraphEditNaryBox::traverseChildren(int, int, int position, TraverseData& data)
{
    position += type().charactersBefore;
    for (BoxSlot const& child : slots.all()) {
        if (!child)
            continue;
        const int end = position + child->nChars;
        // Smoothed edges reach a pixel beyond their shapes.
        const auto isSeen = [&] {
            NRect common, reach = data.world->RectToScreen(child->boundingRect());
            InsetNRect(reach, -FixCoordsPerPoint, -FixCoordsPerPoint);
            return !data.clip || SectNRect(reach, *data.clip, common);
        };
        if (data.concerns(position, end) && isSeen() && data.visit(*child, 0, 0, position))
            return true;
        position = end + type().charactersBetween;
    }
    return false;
}

bool GraphEditNaryBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                               UpdateInfo* update)
{
    if (!BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    std::vector<BoxSlot> elements;
    std::optional<std::size_t> place; // of what is put in
    int start = type().charactersBefore, end = start;
    bool isEditedInside = false;
    for (BoxSlot& element : slots.all()) {
        start = std::exchange(end, end + element->nChars);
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
        BoxSlot added = BoxConvertToContext(std::move(replacement), type().childContext);
        added->parent = this;
        FormatBoxInContext(added, cstyle, type().childContext, update);
        elements.insert(elements.begin() + std::ptrdiff_t(selectedPlace++), std::move(added));
    }
    takeChildren(elements);
    recomputeFlags();
    if (!isEditedInside)
        selected = {ncharOffsetToChild(int(selectedPlace)), 0};
    if (update)
        update->valid = eRectInvalid;
    invalidateFormat();
    return true;
}

void GraphEditNaryBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const& info) const
{
    if (childCount() == 1)
        child(0)->writeToSynaptor(link, info);
    else
        GraphEditBox::rawWriteToSynaptor(link, info);
}

bool GraphEditNaryBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    if (childCount() == 1)
        return child(0)->writeToNoteStream(stream, info);
    WriteStringToNoteStream(stream, childCount() == 0 ? "{" : "\n{");
    AdvanceNoteStreamPosition(stream, 1);
    writeArgumentsToNoteStream(stream, info);
    AdvanceNoteStreamPosition(stream, -1);
    WriteClosingText(stream, info, "}");
    return false;
}
