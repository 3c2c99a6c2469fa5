// What kernels walk through by references: the program holds notebooks, these hold cells, and cells hold
// boxes.
#pragma once

#include "Boxes/BoxSlot.h"
#include "Expressions/ExprObject.h"

#include <vector>

class Box;
class Notebook;
class PacketCall;
struct PacketOrigin;
struct Cell;
struct CellStyle;

struct DocumentPart
{
    bool isProgram = false;
    Notebook* notebook = nullptr;
    Cell* cell = nullptr; // null for a notebook as a whole
    Box* box = nullptr;   // null for a cell as a whole

    explicit operator bool() const { return isProgram || notebook; }
};
// Nothing there ends the packet.
DocumentPart TakeDocumentPart(PacketCall& call);
// $Failed for nothing.
ExprRef DocumentPartReference(DocumentPart const& part);

std::vector<DocumentPart> ChildrenOf(DocumentPart const& part);
// By its place, from 1 or from the end, or by the name of a type of box, wherever that is inside.
DocumentPart ChildOf(DocumentPart const& part, ExprObject const& which);
// So many levels up, or the nearest box of a type around it.
DocumentPart ParentOf(DocumentPart const& part, ExprObject const& which);
// The next one, or with -1 the one before.
DocumentPart SiblingOf(DocumentPart const& part, int step);

// Whoever wrote in the cell goes on where he was.
void SelectDocumentPart(DocumentPart const& part);
// Other boxes take the place of a box in a cell, and a cell that of another one. References to the old ones
// name the new ones from then on. False when they can't.
bool ReplaceBoxInCell(DocumentPart const& part, BoxSlot replacement);
// False when the box takes no options there.
bool RestyleBoxInCell(DocumentPart const& part, CellStyle* options);
bool ReplaceCellInNotebook(Cell& old, Cell const& replacement);
