// The errors of a box: those met while it was read and those met while it was laid out stand in tables beside
// the tree, behind a mark of the box. A copy of a box has copies of them.
#pragma once

#include "Boxes/Box.h"
#include "Expressions/ErrorMessages.h"
#include "Expressions/ErrorScopes.h"

#include <span>

enum class BoxErrorKind
{
    Reading,
    Layout
};

void AddBoxError(Box& box, BoxErrorKind kind, ErrorMessage const& message);
void AddBoxErrors(Box& box, BoxErrorKind kind, std::span<ErrorMessage const> messages);
std::span<ErrorMessage const> BoxErrors(Box const& box, BoxErrorKind kind);
// Answers what there was.
ErrorList RemoveBoxErrors(Box& box, BoxErrorKind kind);
void CopyBoxErrors(Box const& from, Box& to);

// Everything that is wrong with a box: reading, layout, its options.
ErrorList BoxFullErrorList(Box const& box);
// With everything below it, in reading order.
ErrorList CollectBoxErrors(Box& box);
// What the tooltip over the box shows; null when there is nothing to show.
ExprRef BoxErrorTooltip(Box const& box);

// Readers keep the option rules that a type does not take, and what was wrong with them, in the option
// holder:
// {{rule, ...}, {{number, message}, ...}}.
inline bool HasOptionErrors(Box const& box)
{
    ExprObject const* const extra = box.optionValues() ? box.optionValues()->extraOptions() : nullptr;
    return extra && extra->length() == 2;
}

// While this lives, reported errors are the box's. Whoever begins anew removes those of before.
class BoxErrorScope final : private ErrorReceiver
{
public:
    BoxErrorScope(Box& box, BoxErrorKind kind) : box(box), kind(kind), scope(this) {}

private:
    void receiveError(ErrorMessage const& message) override { AddBoxError(box, kind, message); }

    Box& box;
    BoxErrorKind const kind;
    ErrorScope scope;
};
