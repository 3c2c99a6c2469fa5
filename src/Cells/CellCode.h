// Code in cells that come from others, as Boxes/HarmlessContent.h tells it, and what their reader sees of it.
#pragma once

#include <string>
#include <vector>

class Notebook;
struct Cell;
struct CellStyle;

// It is never looked into: only its options can hold code.
bool HoldsPictureData(Cell const& cell);

bool HoldsCode(Cell& cell);
// Without its options.
bool ContentHoldsCode(Cell& cell);
// Whether it holds none, and all that it could call shows.
bool IsContentPlainToSee(Cell& cell);
// In its cells, options or styles.
bool HoldsCode(Notebook& notebook);
// What a style sets without code, over one without values.
CellStyle* StyleWithoutCode(CellStyle* style);

// What a notebook may do once its reader has agreed to it: inputs as they are sent to a kernel, and all that
// runs by itself. Below that stand its words, as a kernel gets them: he could evaluate a part of them, copy
// them into inputs or make inputs of them, and nothing decides how much of them he has been able to read.
class ReadableCodeList
{
public:
    void add(std::u16string code);
    void add(Cell& cell);
    // All of its cells, and what its options and styles do.
    void add(Notebook& notebook);
    // In lines. The last one says so where there is more than anybody reads.
    std::u16string text() const;

private:
    std::vector<std::u16string> parts, words;
    std::size_t examined = 0;
    bool isCut = false;
};
