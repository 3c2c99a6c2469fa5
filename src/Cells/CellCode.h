// Code in cells that come from others, as Boxes/HarmlessContent.h tells it, and what their reader sees of it.
#pragma once

#include <string>
#include <vector>

class Notebook;
struct Cell;
struct CellStyle;
struct Font;

// It is never looked into: only its options can hold code.
bool HoldsPictureData(Cell const& cell);

bool HoldsCode(Cell& cell);
// Without its options.
bool ContentHoldsCode(Cell& cell);
// Whether it holds none, and all that it could call shows.
bool IsContentPlainToSee(Cell& cell);
// Whether nobody passes over some of the words, or over what a formula among them calls. Letters in the usual
// font, which can be null, are the user's own choice.
bool AreLettersReadable(Cell& text, Font const* usual);
// In its cells, options or styles.
bool HoldsCode(Notebook& notebook);
// What a style sets without code, over one without values.
CellStyle* StyleWithoutCode(CellStyle* style);

// What a notebook may do once its reader has agreed to it: inputs as they are sent to a kernel, all that runs
// by itself, and what he could evaluate elsewhere without having read it.
class ReadableCodeList
{
public:
    void add(std::u16string code);
    // Nothing of a cell that does nothing.
    void add(Cell& cell);
    // All of them, and what its options and styles do.
    void add(Notebook& notebook);
    // In lines. The last one says so where there is more than anybody reads.
    std::u16string text() const;

private:
    bool isFull() const;

    std::vector<std::u16string> parts;
    std::size_t examined = 0;
    bool isCut = false;
};
