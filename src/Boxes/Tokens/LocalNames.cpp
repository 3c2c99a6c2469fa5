#include "Boxes/Tokens/LocalNames.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/CodeClassification.h"
#include "Expressions/LexicalClass.h"

#include <algorithm>

namespace {

constexpr Unicode DifferentialD = 0xF74C;

bool isSymbol(Box const* box)
{
    return box && box->is(BoxTypeNumber::BasicBox) && box->getLexicalClass() == SymbolLexicalClass;
}

bool declare(CodeStructureContext& context, Box const* box)
{
    if (!isSymbol(box))
        return false;
    context.declare(box->characters(), NameKind::Plain);
    return true;
}

Box const* firstIn(Box const* row)
{
    return row && row->is(BoxTypeNumber::RowBox) ? FirstSignificantChild(*row) : nullptr;
}

// {x, …}: the brackets are a row of their own around the contents.
Box const* contentsOf(Box const* list)
{
    if (!list || !list->is(BoxTypeNumber::RowBox))
        return nullptr;
    for (BoxSlot const& child : list->children())
        if (child->getLexicalClass()->type() != OpeningToken && !IsIgnoredInCode(*child))
            return child->getLexicalClass()->type() == ClosingToken ? nullptr : child.get();
    return nullptr;
}

// x or {x, y}
bool declareVariableOrList(CodeStructureContext& context, Box const& argument)
{
    if (declare(context, &argument))
        return true;
    Box const* const contents = contentsOf(&argument);
    if (declare(context, contents))
        return true;
    bool isFound = false;
    if (contents && contents->is(BoxTypeNumber::RowBox))
        for (BoxSlot const& child : contents->children())
            isFound = declare(context, child.get()) || isFound;
    return isFound;
}

// {x, from, to}
bool declareRange(CodeStructureContext& context, Box const& argument)
{
    Box const* const contents = contentsOf(&argument);
    Box const* const name = firstIn(contents);
    const bool isRange = contents && BoxHoldsComma(*contents);
    return isRange && declare(context, name);
}

// {{x, start, label}, from, to}
bool declareControl(CodeStructureContext& context, Box const& argument)
{
    Box const* const name = firstIn(contentsOf(&argument));
    return (name && declareRange(context, *name)) || declareRange(context, argument);
}

// x -> limit
bool declareLimit(CodeStructureContext& context, Box const& argument)
{
    if (!argument.is(BoxTypeNumber::RowBox) || argument.childCount() < 3)
        return false;
    const std::u16string_view arrow = argument.child(1)->characters();
    if (arrow != u"->" && arrow != u"\uF522")
        return false;
    declare(context, argument.child(0));
    return true;
}

// The names behind the d of an integral.
bool declareDifferential(CodeStructureContext& context, Box const& argument)
{
    bool isBehind = false;
    for (BoxSlot const& child : argument.children()) {
        if (isBehind)
            declare(context, child.get());
        isBehind = isBehind || child->characters() == std::u16string_view(&DifferentialD, 1);
    }
    return isBehind;
}

// i = 1 below a sum.
bool declareLowerLimit(CodeStructureContext& context, Box const& argument)
{
    const bool hasLimits =
        argument.is(BoxTypeNumber::SubsuperscriptBox) || argument.is(BoxTypeNumber::UnderoverscriptBox);
    Box const* const lower = hasLimits ? argument.child(1) : nullptr;
    if (!lower || !lower->is(BoxTypeNumber::RowBox))
        return false;
    bool isFound = false;
    for (BoxSlot const& child : lower->children()) {
        if (child->characters() == u"=" || child->characters() == u"^=")
            return isFound;
        isFound = declare(context, child.get()) || isFound;
    }
    return false;
}

}

bool CollectLocalNames(CodeStructureContext& context, Box const& argument, VariableKind kind)
{
    switch (kind) {
    case VariableKind::None:
        return false;
    case VariableKind::VariableList:
        return declareVariableOrList(context, argument);
    case VariableKind::VariableOrRange:
        return declare(context, &argument) || declareRange(context, argument);
    case VariableKind::Iterator:
    case VariableKind::RangeSpecification:
        return declareRange(context, argument);
    case VariableKind::ManipulateSpecification:
        return declareControl(context, argument);
    case VariableKind::LimitSpecification:
        return declareLimit(context, argument);
    case VariableKind::Differential:
        return declareDifferential(context, argument);
    case VariableKind::SumOrProduct:
        return declareLowerLimit(context, argument);
    }
    return false;
}

int ArgumentWeight(Box const& argument, CodeStructureContext const* scopes, bool& isSequence)
{
    const std::u16string_view text = argument.characters();
    const std::size_t mark = text.find_first_of(u"_#");
    if (mark != text.npos) {
        const std::size_t count = std::min(text.find_first_not_of(text[mark], mark), text.size()) - mark;
        isSequence = isSequence || count > 1;
        return text[mark] == u'_' && count >= 3 ? 0 : 1;
    }
    for (; scopes && !text.empty(); scopes = scopes->outer)
        if (NameKind const* const kind = scopes->find(text)) {
            isSequence = isSequence || *kind != NameKind::Plain;
            return *kind == NameKind::NullSequence ? 0 : 1;
        }
    return 1;
}
