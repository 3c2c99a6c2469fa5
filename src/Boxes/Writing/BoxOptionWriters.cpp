#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/NoteStream.h"
#include "Options/NoteCommandData.h"

#include <bit>

namespace {

// The rules that the reader kept because the type does not take them.
ExprObject const* refusedRules(Box const& box)
{
    ExprObject const* const extra = box.metaclass() ? box.metaclass()->extraOptions() : nullptr;
    ExprObject const* const rules = extra && !extra->isAtom() ? extra->part(1) : nullptr;
    return rules && rules->isList() ? rules : nullptr;
}

NoteCommandDataArray optionRules(Box const& box)
{
    NoteCommandDataArray rules;
    BoxMetaclass const* const holder = box.metaclass();
    if (!holder || holder->optionsPresent() == 0)
        return rules;
    holder->shared()->metaGet(holder, NMenuCommand::None, rules, nullptr);
    // This one is an argument of the expression.
    for (int i = rules.getSize(); i-- > 0;)
        if (rules[i].command == box.type().argumentOption)
            rules.removeIndex(i);
    rules.sort();
    return rules;
}

}

int CountOptionsToWrite(Box const& box)
{
    if (!box.metaclass())
        return 0;
    ExprObject const* const refused = refusedRules(box);
    const NMenuCommand argument = box.type().argumentOption;
    const bool hasArgument = argument != NMenuCommand::None && box.metaclass()->hasOption(argument);
    return std::popcount(box.metaclass()->optionsPresent()) - hasArgument + (refused ? refused->length() : 0);
}

void PutBoxOptions(Box const& box, SYLink* link)
{
    if (ExprObject const* const refused = refusedRules(box))
        for (int i = 1; i <= refused->length(); ++i)
            refused->part(i)->putToLink(link);
    bool needComma = false;
    for (NoteCommandData const& rule : optionRules(box))
        WriteNoteCommandData(rule, {nullptr, link}, needComma, RuleName::OfBox);
}

void WriteBoxOptions(Box const& box, sNoteStream* stream, BoxToNoteStreamInfo const& info)
{
    if (ExprObject const* const refused = refusedRules(box))
        for (int i = 1; i <= refused->length(); ++i) {
            WriteStringToNoteStream(stream, ",\n");
            FullFormToNoteStream(refused->part(i), stream, info.precedence);
        }
    bool needComma = true;
    for (NoteCommandData const& rule : optionRules(box))
        WriteNoteCommandData(rule, {stream, nullptr}, needComma, RuleName::OfBox);
}
