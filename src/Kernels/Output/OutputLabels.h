// What stands in front of cells: "In[1]:=" and "Out[1]=", with the subsession and the kernel where that tells
// something.
#pragma once

#include <string>
#include <string_view>

class Kernel;
struct KernelTask;
struct Cell;

// The name is link text, as kernels send it.
std::u16string CellLabelOf(Kernel const& kernel, KernelTask const* task, std::string_view name);
// For what an input brings besides its result. Empty for what no input has asked for.
std::u16string InputLabelOf(Kernel const& kernel, KernelTask const* task);
// Gives the cell that is evaluated the name of the input, once.
void LabelInputCell(Kernel& kernel, KernelTask const& task);
// A kernel counts its lines: a greater number above the input is that of an earlier kernel, whose variables
// have no values now.
bool FollowsFormerSession(Cell& input);
