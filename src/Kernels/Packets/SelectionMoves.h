// How kernels move the selection of a notebook: by characters, cells, groups, or to what an evaluation has
// made.
#pragma once

#include "Kernels/Packets/PacketOrigin.h"

enum class MoveDirection
{
    Next = 1,
    Previous,
    Before,
    After,
    All
};
enum class MoveUnit
{
    Character = 1,
    Word,
    Expression,
    GraphicsContents,
    Graphics,
    TextLine,
    TextParagraph,
    CellContents,
    Cell,
    CellGroup,
    Notebook,
    EvaluationCell,
    ButtonCell,
    GeneratedCell,
    VisibleCell,
    DockedCell
};
void MoveSelection(Notebook& notebook, PacketOrigin const& origin, MoveDirection direction, MoveUnit unit,
                   int count);
