// Options and named styles for whatever a command names: what is selected, its cells, the notebook, all
// notebooks.
#pragma once

#include "Expressions/ExprObject.h"
#include "Options/GlobalStyles.h"

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

class Notebook;
struct Cell;

// A null value takes the option away, so that the inherited one returns. False, after a message, when nothing
// of the scope is there.
bool SetOptionInScope(Notebook& notebook, OptionScope scope, CommandOrOption option, ExprObject const* value);
// Each cell and each stretch of words that is selected goes on from its own size. False where none is, but a
// caret or a gap.
using SizeStep = std::function<double(double size)>;
bool StepSelectedSizes(Notebook& notebook, SizeStep const& step);
// The same for several, as one change.
bool RemoveOptionsInScope(Notebook& notebook, OptionScope scope, std::span<const CommandOrOption> options);
// The listed rules take the place of all options that the scope sets itself.
bool ReplaceOptionsInScope(Notebook& notebook, OptionScope scope, ExprObject const* rules);
// A name, or a list of options, with or without a name: for what is selected, or for the cells around it.
bool SetSelectionStyle(Notebook& notebook, ExprObject const* style,
                       OptionScope scope = OptionScope::Selection);

// Between the cells of a style sheet, where a style that is chosen by name gets a definition.
bool IsBelowStyleDefinition(Notebook const& notebook);

// The selected cells, without those inside them: who chooses the style or alignment of a text may have the
// caret in one of its formulas.
std::vector<Cell*> SelectedOutermostCells(Notebook const& notebook);

// The styles that a command on the scope would change; at a gap that of the cell to come.
std::vector<CellStyle*> StylesInScope(Notebook& notebook, OptionScope scope);
