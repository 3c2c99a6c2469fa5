// What the kernel can evaluate beyond the front end's own evaluator, on which it stands.
#pragma once

#include "Expressions/Evaluator.h"

#include <span>
#include <string_view>
#include <vector>

// A function gives null to leave its call as it stands.
struct FunctionRow
{
    char const* name;
    EvaluatorFunction function;
    bool hold = false; // gets its arguments as written
};
// What a function takes for numbers: exact ones such as 1/3, too, or decimal ones alone. The entries of lists
// have yet to be worked out, but for a function that looks at how they are written: it takes them
// ExactInLists.
enum class Numbers
{
    Exact,
    ExactInLists,
    Decimal
};
void RegisterFunctions(std::span<FunctionRow const> rows, Numbers numbers = Numbers::Exact);

// Each table stands in a source of its own.
void RegisterDefinitions();
void RegisterControlFunctions();
void RegisterNumberFunctions();
void RegisterListFunctions();
void RegisterTextFunctions();
void RegisterMarkupFunctions();
void RegisterPlotFunctions();
void RegisterGraphicsAnswers();
void RegisterFrontEndFunctions();
void RegisterFrontEndRequests();
void RegisterDynamicFunctions();

// The names of System` that the kernel knows, in alphabetical order.
std::vector<std::string_view> FunctionNames();
bool IsFunctionName(std::string_view name);
// Calls of it are values: they name a notebook or something else that the front end has.
bool IsObjectName(std::string_view name);
// Of what the front end does for kernels.
bool IsRequestName(std::string_view name);

// Longer ones would take too much memory.
inline constexpr double LongestList = 1 << 25;

// The value of an expression here; nobody else is asked.
ExprRef Evaluate(ExprObject const* expression);
// What a function that is written with # says of these, with nothing worked out.
ExprRef BodyFor(ExprRef const& function, std::span<ExprRef const> arguments);

// 0.5 mL * 3 as 1.5 mL, in formulas of what has no value.
ExprRef GatherNumbers(ExprObject const* value);

// These end an evaluation early.
struct AbortSignal
{};
struct QuitSignal
{};
// Nothing can be shown. A message has said why.
struct NoValueSignal
{};
struct ReturnSignal
{
    ExprRef value;
};

// The text from which a value was calculated, as ln(s) of the name above a column was, or the text that it
// is; null for any other.
ExprObject const* TextIn(ExprObject const* value);
// The names above columns of measured values, and an empty field among them.
bool IsHeading(ExprObject const* row);
bool IsGap(ExprRef const& value);
bool IsRowWithGap(ExprRef const& row);
// How many names stand above the values of a column, or the rows of a table. A list of names alone has none.
int HeadingCount(ExprObject const* list);
// A table with empty fields is asked column by column, since each has other fields that are empty. Null for
// others.
ExprRef OfEachColumn(ExprObject const* head, ExprObject const* table);
// Without the names and the empty fields.
std::vector<ExprRef> MeasuredValues(ExprObject const* list);
// The same for tables and for columns side by side, in place: a row with an empty field goes, and values have
// no errors any more.
void KeepMeasuredValues(std::span<ExprRef> columns);
