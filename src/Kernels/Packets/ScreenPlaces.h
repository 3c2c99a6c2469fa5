// Where on the desktop something in a cell stands.
#pragma once

#include "Foundation/Geometry.h"

struct cellRecord;

// As it came for a cell that no window shows.
NRect OnDesktop(cellRecord const& cell, NRect const& inCell);
