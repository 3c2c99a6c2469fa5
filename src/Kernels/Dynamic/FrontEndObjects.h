// The numbers by which kernels, updates and the debugger name notebooks, cells and boxes.
#pragma once

#include "Foundation/LiveRef.h"

class Box;
class EvaluationContext;
class Notebook;
struct cellRecord;

class FEObj
{
public:
    FEObj(int number, Notebook* notebook, cellRecord* cell, Box* box);

    int const number; // 49, 65, 81 …: the bits between name one of the object's values, twice its subID
    // Null once it has gone.
    Notebook* notebook() const;
    cellRecord* cell() const { return inCell.get(); }
    Box* const box; // null for a cell or a notebook

    // What the number stands for, as an address.
    void const* innermost() const { return object; }
    bool isAlive() const;
    // Also when that has gone.
    bool isOf(Notebook const& notebook) const;

private:
    LiveRef<Notebook> inNotebook;
    LiveRef<cellRecord> inCell;
    void const* const object;
};

// That of the box, else the cell, else the notebook; made when there is none yet. Null without a notebook.
FEObj const* GetFEObj(Notebook* notebook, cellRecord* cell = nullptr, Box* box = nullptr);
FEObj const* GetFEObj(EvaluationContext const& context);
// Null when it has gone. The bits of a value do not count.
FEObj const* FEObjFromNumber(int number);
// 0 for a box that has none.
int FEObjNumberOf(Box const& box);
// Another cell, or box in it, has taken the place of what the number stood for, and has it from now on.
void RenewFEObj(int number, cellRecord& cell, Box* box);
// The box goes.
void ForgetFEObj(int number);
// It is closed. Its cells would stay in memory as long as they have numbers.
void ForgetFEObjsOf(Notebook const& notebook);
