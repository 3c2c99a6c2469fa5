#include "Boxes/Writing/BoxWriters.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Streams/NoteStream.h"
#include "Options/CommandNumbers.h"
#include "Options/NoteCommandData.h"
#include "Options/Styles/StyleRules.h"

#include <bit>

namespace {

// The rules that the reader kept because the type does not take them.
ExprObject const* refusedRules(Box const& box)
{
    ExprObject const* const extra = box.metaclass() ? box.metaclass()->extraOptions() : nullptr;
    ExprObject const* const rules = extra && !extra->isAtom() ? extra->part(1) : nullptr;
    return rules && rules->isList() ? rules : nullptr;
}

bool isArgument(Box const& box, NMenuCommand option)
{
    return option == box.type().argumentOption || IsInternalCommand(option);
}

NoteCommandDataArray optionRules(Box const& box)
{
    NoteCommandDataArray rules;
    BoxMetaclass const* const holder = box.metaclass();
    if (!holder || holder->optionsPresent() == 0)
        return rules;
    holder->shared()->metaGet(holder, NMenuCommand::None, rules, nullptr);
    // These are arguments of the expression.
    for (int i = rules.getSize(); i-- > 0;)
        if (isArgument(box, rules[i].command))
            rules.removeIndex(i);
    rules.sort();
    return rules;
}

StyleWriting styleWriting(sCellStyle const* options)
{
    StyleWriting writing;
    writing.maintainDynamicCaches = GetCellStyleBool(options, CellStyleCommand::MaintainDynamicCaches);
    return writing;
}

int styleRuleCount(Box const& box)
{
    sCellStyle const* const options = box.ownOptions();
    return options ? CellStyleOptionCount(options, styleWriting(options).maintainDynamicCaches) : 0;
}

void writeStyleRules(Box const& box, RuleWriter const& writer, bool& needComma)
{
    if (sCellStyle const* const options = box.ownOptions())
        WriteCellStyleToNoteStream(options, writer, needComma, styleWriting(options));
}

}

int CountOptionsToWrite(Box const& box)
{
    int count = styleRuleCount(box);
    if (!box.metaclass())
        return count;
    for (std::uint64_t options = box.metaclass()->optionsPresent(); options; options &= options - 1)
        count += !isArgument(box, box.type().firstOption + std::countr_zero(options));
    ExprObject const* const refused = refusedRules(box);
    return count + (refused ? refused->length() : 0);
}

void PutBoxOptions(Box const& box, SYLink* link)
{
    if (ExprObject const* const refused = refusedRules(box))
        for (int i = 1; i <= refused->length(); ++i)
            refused->part(i)->putToLink(link);
    bool needComma = false;
    for (NoteCommandData const& rule : optionRules(box))
        WriteNoteCommandData(rule, {nullptr, link}, needComma, RuleName::OfBox);
    writeStyleRules(box, {nullptr, link}, needComma);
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
    writeStyleRules(box, {stream, nullptr}, needComma);
}
