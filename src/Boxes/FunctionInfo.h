// What a kernel has told of one of its functions: boxes style code by it while it is typed.
#pragma once

#include <vector>

struct ArgumentPattern;

struct ArgumentTemplate
{
    static constexpr int Unlimited = -1;

    std::vector<ArgumentPattern> patterns;
    int minimum = 0;
    int maximum = Unlimited;
};

struct ArgumentPattern
{
    char const* name = nullptr; // interned
    bool isSequence = false;    // stands for any number of arguments
    bool isOptional = false;
    bool isList = false;
    ArgumentTemplate elements; // of the list
};

enum class ScopingKind
{
    None = 0,
    Dynamic = 1,
    Lexical = 2
};

// How arguments spell out local variables.
enum class VariableKind
{
    None = 0,
    VariableList = 1,
    VariableOrRange = 2,
    Iterator = 3,
    LimitSpecification = 4,
    Differential = 5,
    RangeSpecification = 6,
    ManipulateSpecification = 7,
    SumOrProduct = 8
};

// A range of argument positions from 1 on; a first one of -1 stands for all odd (1) or even (2) positions.
struct ArgumentSelection
{
    int first = 0, last = 0;

    bool contains(int position) const
    {
        if (first == -1)
            return (position & 1) == (last & 1);
        return first != 0 && first <= position && position <= last;
    }
};

struct FunctionInfo
{
    char const* name = nullptr;           // interned, without context
    char const* context = nullptr;        // interned, with its backquote
    std::vector<char const*> optionNames; // interned
    ArgumentTemplate arguments;
    bool isKnown = false;
    ArgumentSelection tests; // arguments that are conditions, where "=" is a mistake
    ScopingKind scoping = ScopingKind::None;
    VariableKind variableKind = VariableKind::None;
    int variableFirst = -1, variableLast = -1; // the arguments that hold the variables
    bool drawsAsSideEffect = false;
};
