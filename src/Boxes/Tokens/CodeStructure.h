// The structure of code, found row by row while it is laid out: which rows open scopes, which names they
// declare, how many arguments a call has and how many it takes, which brackets have no partner. Tokens take
// their syntax styles from it (Boxes/Tokens/AutoStyles.h).
//
//     RowCodeStructure structure(*this, style, *info);   // of a row of code that shows syntax styles
//     for each child:
//         frame.formatChild(i, structure.beforeChild(i, childStyle));
//         structure.afterChild(i);
#pragma once

#include "Boxes/FormatInfo.h"

#include <memory>

class CodeStructureContext;
class RowBox;

// A closing bracket that comes too early shows what is missing.
struct MissingArguments
{
    char const* function = nullptr; // interned
    int count = 0;                  // of the arguments given
    bool endsInSeparator = false;
};

class RowCodeStructure
{
public:
    // Does nothing when the style shows no syntax of code.
    RowCodeStructure(RowBox const& row, sCellStyle* style, FormatInfo& info);
    ~RowCodeStructure();
    RowCodeStructure(RowCodeStructure const&) = delete;
    RowCodeStructure& operator=(RowCodeStructure const&) = delete;

    // The row opened a scope or a call: edits in it lay out the whole row again.
    bool opensContext() const { return context != nullptr; }

    // Sets the hints for the child and answers the style that it is laid out with.
    sCellStyle* beforeChild(int index, sCellStyle* childStyle);
    void afterChild(int index);

private:
    RowBox const& row;
    FormatInfo& info;
    std::unique_ptr<CodeStructureContext> context;
};
