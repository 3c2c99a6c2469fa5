// The option rules behind the arguments of a box. A rule that is none, or whose option the type does not
// have, does not stop the others: the box keeps it with its message and writes it back (HasOptionErrors).
#pragma once

#include "Boxes/Box.h"

class UnknownOptionReader;

// That many rules, or lists of them, laid over the base.
BoxOptionsRef ReadBoxOptionsFromLink(BoxOptions const* base, SYLink* link, int count,
                                     UnknownOptionReader* unknown = nullptr);

// The option of a type by its name in expressions, with or without a context; None when there is none.
CommandOrOption BoxOptionCommand(BoxType const& type, char const* name);

// What may follow the content of a StyleBox: the name of a style, then style options. `options` gets their
// style, null without any; the answer has the name.
BoxOptionsRef ReadStyleBoxArguments(SYLink* link, int count, CellStyle*& options);
