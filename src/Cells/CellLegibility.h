// Whether people can read what cells say, as far as that does not depend on boxes: they answer for themselves
// (Boxes/HarmlessContent.h).
#pragma once

#include "Notebook/Notebook.h"

#include <map>

// For as long as nothing changes.
class CellLegibility
{
public:
    explicit CellLegibility(Notebook& notebook) : notebook(notebook) {}

    // An open cell that looks much as it would in a new notebook with the same style sheet, whatever the
    // cell, its notebook and the styles that came with that ask for.
    bool canBeRead(Cell& cell);

private:
    Notebook& notebook;
    LiveOwner<Notebook> plain;
    std::map<std::pair<char const*, CellStyle const*>, bool> known; // by name, and all that it comes to
};

// Words that take their room, and nobody sees. What others have written too small or too faint counts as
// well: it would come along with the words around it that somebody copies.
bool AreWordsHidden(CellStyle const* style, Notebook const* notebook);

// A cell of a fixed size shows the beginning alone, and where nothing keeps lines and letters apart some of
// them lie outside.
bool MayHidePart(Cell const& cell);
// Lines that go on behind the window's edge.
bool HasEndlessLines(CellStyle const* style);
bool HoldsLongLine(std::u16string_view text);

// Of spaces and empty lines, behind which nobody looks for more.
bool HoldsLongGap(std::u16string_view text);
std::u16string WithoutLongGaps(std::u16string_view text);
