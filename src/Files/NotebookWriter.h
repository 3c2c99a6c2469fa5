// A whole notebook as the text of its file: what stood before it, the comment with its parts' positions, the
// cells in their groups, the options, and the outline and index that open it faster.
#pragma once

#include "Files/NotebookText.h"
#include "Files/PutFileOptions.h"

#include <vector>

class Notebook;
struct cellRecord;

class NotebookWriter
{
public:
    NotebookWriter(Notebook& notebook, PutFileOptions const& options) : notebook(notebook), options(options)
    {}

    std::string write();

    // Where each cell stands in that text, in the order of the list.
    struct CellPlace
    {
        cellRecord* cell;
        FilePosition start, length;
    };
    std::vector<CellPlace> const& places() const { return cellPlaces; }

private:
    void writeLeader();
    void writeTrailer();
    void writeData();
    void writeCells();
    void writeCell(cellRecord& cell);
    void writeGroupEnds(cellRecord const& cell);
    void writeOptions();
    void writeTagOutline();
    void writeTagIndex();
    void writeOutline();
    void writeOutlineCell(std::size_t place);
    void writeFileText(int resource);

    Notebook& notebook;
    PutFileOptions const options;
    NotebookText text;
    std::vector<CellPlace> cellPlaces;
    std::vector<std::pair<std::string, FilePosition>> tags;
};
