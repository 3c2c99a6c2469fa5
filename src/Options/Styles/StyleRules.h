// Option rules into styles, and styles back into rules: for files, links, preferences, palettes and the
// option inspector.
//
// What the program does not know is reported, kept and written back. A value that is invalid for its option
// is reported, and the option stays as it was.
#pragma once

#include "Options/CellStyle.h"
#include "Options/OptionRule.h"
#include "Options/Place.h"

// Properties of cells and notebooks that stand among options are no part of a style. What the receiver does
// not take is kept with the style, as unknown rules are.
class PropertyReceiver
{
public:
    virtual ~PropertyReceiver() = default;

    // Without a cell or notebook nothing is to be done.
    virtual bool setCellProperty(Notebook*, Cell*, CommandOrOption /*property*/,
                                 ExprObject const* /*value*/) const
    {
        return true;
    }
    virtual bool setNotebookProperty(Notebook*, CommandOrOption /*property*/,
                                     ExprObject const* /*value*/) const
    {
        return true;
    }
};
void SetPropertyReceiver(PropertyReceiver const* receiver);

// Where the options belong to, and what is done with them.
struct StyleReading
{
    Place place{};
    // The options stand inside this group.
    CommandOrOption group{};
    // The named options are no longer set. Each is marked as set in `removed`, when there is one.
    bool remove = false;
    CellStyle** removed = nullptr;
};

// The base with that many rules laid over it; null when none could be read. The link stands behind them, or
// where its error occurred.
CellStyle* ReadCellStyleFromLink(SYLink* link, int count, CellStyle* base, StyleReading const& reading = {});
// The same from expressions and from rules; over the base style when there is no other.
CellStyle* ReadCellStyleFromExprs(std::span<ExprObject const* const> expressions, CellStyle* base,
                                  StyleReading const& reading = {});
CellStyle* StyleFromRules(std::span<OptionRule const> rules, CellStyle* base,
                          StyleReading const& reading = {});
// Laid over a style without a notebook.
CellStyle* AddToCellStyle(CellStyle* style, std::span<OptionRule const> rules);
// One rule, directive or style name.
CellStyle* StyleWithRule(CellStyle* style, ExprObject const* rule, Notebook* notebook);

// Kernels write 24, Large, Bold or Italic alone: the rule that is meant. Null for anything else.
ExprRef RuleMeantBy(ExprObject const* word);

// What a rule says whose name is that of no option; null when the style keeps none of that name.
ExprObject const* UnknownRuleValue(CellStyle const* style, std::string_view name);

struct StyleWriting
{
    // Cached values of dynamic content are written too.
    bool maintainDynamicCaches = true;
    // Only this option; None is all.
    CommandOrOption command{};
    bool withNames = true;
};
// Writes the rules of the options that the style sets, in the order of the command table; groups as one.
void WriteCellStyle(CellStyle const* style, RuleWriter const& writer, bool& needComma,
                    StyleWriting const& writing = {});
// How many rules that are.
int CellStyleOptionCount(CellStyle const* style, bool maintainDynamicCaches);

// The value of an option, of each option of a group, of every public option, or of all that are set. With
// flags, each says whether the style sets the option. Answers their number.
constexpr CommandOrOption EveryPublicOption = CommandOrOption(-1);
constexpr CommandOrOption EverySetOption = CommandOrOption(-2);
int GetCellStyleRules(CellStyle const* style, CommandOrOption option, OptionRuleArray& rules,
                      Array<bool>* setFlags = nullptr);
