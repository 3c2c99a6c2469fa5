// What gives code its colours: the rules that have found something to say about names and signs.
#pragma once

#include <string>
#include <vector>

class ContentSelection;
enum class TextResource : int;
struct Cell;

struct StyleReason
{
    std::u16string code;
    TextResource reason;
    friend bool operator==(StyleReason const&, StyleReason const&) = default;
};
// Of the cell, or of a part, each once. None where nothing is typeset.
std::vector<StyleReason> StyleReasonsIn(Cell& cell, ContentSelection const* part = nullptr);
