// The structure of code, found row by row while it is laid out: which rows open scopes, which names they
// declare, how many arguments a call has and how many it takes, which brackets have no partner. Tokens take
// their syntax styles from it (Boxes/Tokens/SyntaxStyles.h).
//
//     RowCodeStructure structure(*this, style, *info);   // of a row of code that shows syntax styles
//     for each child:
//         frame.formatChild(i, structure.beforeChild(i, childStyle));
//         structure.afterChild(i);
#pragma once

#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/CodeClassification.h"

class RowBox;

// A closing bracket that comes too early shows what is missing.
struct MissingArguments
{
    FunctionInfo const* function = nullptr;
    int count = 0; // of the arguments given, with the empty one behind a last separator
    bool endsInSeparator = false;
};

class RowCodeStructure
{
public:
    RowCodeStructure(RowBox const& row, CellStyle* style, FormatPass& info);
    ~RowCodeStructure();
    RowCodeStructure(RowCodeStructure const&) = delete;
    RowCodeStructure& operator=(RowCodeStructure const&) = delete;

    // The row opened a scope or a call: an edit in it may change the styles of everything in it.
    bool opensContext() const { return found.isOpen(); }

    // Sets the hints for the child and answers the style that it is laid out with.
    CellStyle* beforeChild(int index, CellStyle* childStyle);
    void afterChild(int index);

private:
    void collectNames();
    void readLimits();
    void findUnmatchedBrackets(CellStyle const* style);

    void countArgument(Box const& child);
    void noteRole(Box const& child, int index);
    void hintSyntax(Box const& child, int index);
    void handOnTemplate();
    bool isExcess(Box const& child) const;
    bool lacksArguments() const;
    bool endsInSeparator(int closing) const;

    RowBox const& row;
    FormatPass& info;
    EvaluationContext evaluation;
    CodeStructureContext* const outer;
    CodeClass found;
    CodeStructureContext own; // open in the chain when the row is of some class

    int minimum = 0, maximum = ArgumentTemplate::Unlimited;
    bool isElement = false;                  // of a list that a template describes
    bool isList = false, isOpenList = false; // such a list itself
    bool hasNames = false;                   // they were collected beforehand
    bool weighsNext = false, hasWeighed = false;
    int unmatchedFirst = -1, unmatchedLast = -1;
    MissingArguments missing;
};
