// The position outline at the end of a notebook file: the notebook once more, with every cell reduced to
// where it stands and how high it is, so that large notebooks open without being parsed.
#pragma once

#include "Expressions/ParseExpr.h"

struct OutlineCell
{
    struct Extent
    {
        long characters = 0, lines = 0;
    };
    Extent position, length;
    int height = 0;
    // Only of a cell with a cached picture or a style definition: where its options begin, the head of its
    // data, and the data's kind or the definition's name.
    bool hasData = false;
    Extent options;
    std::string dataHead, dataName;
    // Of a style definition its environment; empty for none.
    std::string style;
};

// What is made of an outline. Option rules come next on the link, as many as said; they need not be read.
class OutlineActions
{
public:
    // In the order of the file.
    virtual void makeCell(OutlineCell const& cell, SYLink* link, int ruleCount) = 0;
    // A group has ended with the last cell made; its first is given by its place, from 0. An open state that
    // is no name is empty here and comes on the link before the rules.
    virtual void closeGroup(int firstCell, std::string_view openState, SYLink* link, int ruleCount) = 0;

protected:
    ~OutlineActions() = default;
};

// Reads the outline at the stream's position. Unless the answer is Read, what was made so far is no notebook.
ParserStatus ParseNotebookOutline(TextStream* stream, ParserOffsets* offsets, ParseProgress progress,
                                  void* progressData, OutlineActions& actions);
