// Every type of box with the class that makes it, as resources/boxes.tsv says.
#pragma once

#include "Boxes/BoxClassTable.h"

// In the order of their numbers.
extern BoxClassTable const BoxClasses;
