#include "Boxes/BoxErrors.h"

#include "Boxes/BoxWalks.h"
#include "Containers/Map.h"
#include "Foundation/Everlasting.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

#include <utility>

namespace {

struct ErrorTables
{
    Map<Box const*, ErrorList> byKind[2];
};

Map<Box const*, ErrorList>& errorsOf(BoxErrorKind kind)
{
    static Everlasting<ErrorTables> only;
    return only->byKind[int(kind)];
}

constexpr BoxMark markOf(BoxErrorKind kind)
{
    return kind == BoxErrorKind::Reading ? BoxMark::HasReadErrors : BoxMark::HasFormatErrors;
}

void append(ErrorList& list, std::span<ErrorMessage const> more)
{
    list.insert(list.end(), more.begin(), more.end());
}

class ErrorCollectingWalk : public PositionWalk
{
public:
    bool visit(Box& box, int position) override
    {
        append(errors, BoxFullErrorList(box));
        return box.traverseChildPositions(position, *this);
    }

    ErrorList errors;
};

}

void AddBoxErrors(Box& box, BoxErrorKind kind, std::span<ErrorMessage const> messages)
{
    if (messages.empty())
        return;
    append(errorsOf(kind).put(&box, {}, false)->value, messages);
    box.set(markOf(kind));
    box.set(BoxMark::HoldsErrors);
}

void AddBoxError(Box& box, BoxErrorKind kind, ErrorMessage const& message)
{
    AddBoxErrors(box, kind, {&message, 1});
}

std::span<ErrorMessage const> BoxErrors(Box const& box, BoxErrorKind kind)
{
    if (!box.has(markOf(kind)))
        return {};
    return errorsOf(kind).get(&box);
}

ErrorList RemoveBoxErrors(Box& box, BoxErrorKind kind)
{
    if (!box.has(markOf(kind)))
        return {};
    box.set(markOf(kind), false);
    ErrorList removed;
    if (auto* const entry = errorsOf(kind).findNode(&box))
        removed = std::move(entry->value);
    errorsOf(kind).remove(&box);
    return removed;
}

void CopyBoxErrors(Box const& from, Box& to)
{
    for (const BoxErrorKind kind : {BoxErrorKind::Reading, BoxErrorKind::Layout})
        if (from.has(markOf(kind)))
            AddBoxErrors(to, kind, ErrorList(errorsOf(kind).get(&from)));
}

ErrorList BoxFullErrorList(Box const& box)
{
    ErrorList errors;
    append(errors, BoxErrors(box, BoxErrorKind::Reading));
    append(errors, BoxErrors(box, BoxErrorKind::Layout));
    if (HasOptionErrors(box))
        append(errors, ErrorListFromExpr(box.optionValues()->extraOptions()->part(2)));
    box.addOwnErrors(errors);
    return errors;
}

ErrorList CollectBoxErrors(Box& box)
{
    ErrorCollectingWalk data;
    data.visit(box, 0);
    return std::move(data.errors);
}

ExprRef BoxErrorTooltip(Box const& box)
{
    if (!box.resolvedStyle || !box.hasErrors() ||
        !GetCellStyleBool(box.resolvedStyle, StyleOption::AutoStyleOptionsFormattingErrorTooltips))
        return nullptr;
    return ErrorListToMessageCellExpr(BoxFullErrorList(box));
}
