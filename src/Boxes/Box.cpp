#include "Boxes/Box.h"

static_assert(sizeof(Box) <= 80);
