// A scope of code while its rows are laid out: what kind of construct a row is, the names it declares, and
// where in it the layout has arrived. Open scopes form a chain outward.
#pragma once

#include "Boxes/FunctionInfo.h"

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

enum class CodeConstruct : std::uint8_t
{
    Unclassified = 0,
    Rule = 1,
    Assignment = 2,
    Condition = 3,
    HeldCall = 4,              // of Dynamic or HoldForm
    EvaluatedPart = 5,         // Evaluate within one
    ArgumentsWithDynamics = 6, // of a function that localizes names for the time of its evaluation
    ArgumentsWithLocals = 7,   // or in its text
    ArgumentsWithOptions = 8,
    Arguments = 9,
    BlockNames = 10,
    ModuleNames = 11,
    FunctionBody = 12,
    FunctionParameters = 13,
    InitialValue = 14,        // an assignment among declared names
    AssignmentCondition = 15, // on the left side of an assignment
    BlockCall = 16,
    DynamicModuleCall = 17,
    ModuleCall = 18,
    SingleFunctionCall = 19, // of Function or Compile with one argument
    FunctionCall = 20,
    CompileCall = 21,
    CallWithDynamics = 22,
    CallWithLocals = 23,
    CallWithOptions = 24,
    Call = 25,
    AliasEscape = 26,
    LongName = 27
};

class CodeConstructs
{
public:
    constexpr CodeConstructs(std::initializer_list<CodeConstruct> constructs)
    {
        for (const CodeConstruct construct : constructs)
            bits |= 1u << int(construct);
    }
    constexpr bool has(CodeConstruct construct) const { return bits >> int(construct) & 1; }

private:
    std::uint32_t bits = 0;
};

// A name as it is declared: x, x_, x__ or x___.
enum class NameKind : std::uint8_t
{
    Plain = 0,
    Sequence = 2,    // one or more arguments
    NullSequence = 3 // any number
};

class CodeStructureContext
{
public:
    CodeConstruct construct = CodeConstruct::Unclassified;
    FunctionInfo const* function = nullptr;
    CodeStructureContext* outer = nullptr;

    // Set for each child of the row.
    bool isDeclaring = false;       // it stands on the side that declares names
    bool isDelayed = true;          // what is declared holds on the other side too
    bool isOption = false;          // it is an option rule
    bool isBeforeSeparator = false; // and no comma has come since
    bool isPatternName = false;     // the next name is that of a pattern, x : …

    // Arguments of the call.
    int argumentCount = 0;
    bool hasSequence = false; // one of them may stand for several
    // What the rows in it are told: they are a list that the argument's pattern describes, or an element of
    // it.
    ArgumentTemplate const* listTemplate = nullptr;
    bool handsList = false, handsElement = false;

    void declare(std::u16string_view name, NameKind kind) { names.push_back({std::u16string(name), kind}); }
    NameKind const* find(std::u16string_view name) const
    {
        for (Name const& each : names)
            if (each.text == name)
                return &each.kind;
        return nullptr;
    }

private:
    struct Name
    {
        std::u16string text;
        NameKind kind;
    };
    std::vector<Name> names;
};
