#pragma once

#include <string>

class CellList;

// The cells as a notebook of version 2.
std::string WriteVersion2(CellList const& cells);
