// The classes of all types of boxes. They stand on the floor above, which hands them down at start-up.
#pragma once

#include "Boxes/BoxMakers.h"

#include <array>

using BoxClassTable = std::array<BoxClass, BoxTypeCount>;

// Registers every type with its class and its options, then the names.
void RegisterBoxClasses(BoxClassTable const& classes);
