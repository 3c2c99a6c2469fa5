// The numbers by which kernels, updates and the debugger name notebooks, cells and boxes.
#pragma once

#include "Cells/LivePlace.h"

#include <vector>

class NumberedObject
{
public:
    NumberedObject(int number, Place const& place);

    int const number; // 49, 65, 81 …: the bits between name one of the object's values, twice its valueNumber
    // Null once it has gone.
    Notebook* notebook() const;
    Cell* cell() const { return place.cell.get(); }
    Box* const box; // null for a cell or a notebook

    // What the number stands for, as an address.
    void const* innermost() const { return object; }
    bool isAlive() const;
    // Also when that has gone.
    bool isOf(Notebook const& notebook) const;

private:
    LivePlace const place;
    void const* const object;
};

// That of the box, else the cell, else the notebook; made when there is none yet. Null without a notebook.
NumberedObject const* NumberedObjectAt(Place const& place);
// Null when it has gone. The bits of a value do not count.
NumberedObject const* FindNumberedObject(int number);
// Those in it, in no order.
std::vector<int> ObjectNumbersIn(Notebook const& notebook);
// 0 for a box that has none.
int ObjectNumberOf(Box const& box);
// Another cell, or box in it, has taken the place of what the number stood for, and has it from now on.
void ReplaceNumberedObject(int number, Place const& place);
// The box goes.
void ForgetNumberedObject(int number);
// It is closed. Its cells would stay in memory as long as they have numbers.
void ForgetNumberedObjectsOf(Notebook const& notebook);
