// A whole notebook as the text of its file: what stood before it, the comment with its parts' positions, the
// cells in their groups, the options, and the outline and index that open it faster.
#pragma once

#include "Files/NotebookText.h"
#include "Files/WritingOptions.h"

#include <functional>
#include <unordered_map>
#include <vector>

class Notebook;
struct FileOutlineCachePositions;
struct GroupState;
struct TextStream;
struct Cell;
struct CellStyle;

class NotebookWriter
{
public:
    NotebookWriter(Notebook& notebook, WritingOptions const& options);
    // For a file in that folder, from which cells then name others.
    NotebookWriter(Notebook& notebook, WritingOptions const& options, std::string folder);

    std::string write() { return WholeText(writeReferring()); }
    // Cells that nobody has changed stay where they stand, for another thread to copy.
    ReferringText writeReferring();

    // Where each cell stands in that text, in the order of the list. Some are not written.
    struct CellPlace
    {
        Cell* cell;
        FilePosition start, length;
        bool isCopied; // from the text that it was stored in
    };
    std::vector<CellPlace> const& places() const { return cellPlaces; }
    // Of the notebook with its comments, without what stands around it.
    std::size_t dataStart() const { return notebookStart; }
    std::size_t dataEnd() const { return notebookEnd; }

private:
    void writeParts();
    void writePart(std::string_view name);
    void writeData();
    void writeComments(FileOutlineCachePositions& positions);
    void writeCells();
    void writeCell(Cell& cell);
    void writeAnew(Cell& cell);
    std::string withFilesNamedAnew(std::string_view cellText) const;
    void writeGroupEnds(Cell const& cell, Cell const* next);
    void writeGroupEnd(GroupState const* group);
    void writeOptions();
    void writeTagOutline();
    void writeTagIndex();
    void writeOutline();
    void writeOutlineCell(std::size_t place, bool hasOptions = true);
    bool hasOutlineOptions(Cell const& cell);
    void writeOutlineOptions(Cell const& cell);
    void writeFileText(int resource);
    void writeWith(std::function<void(TextStream*)> const& write);

    Notebook& notebook;
    WritingOptions options;
    std::string const folder;
    bool const namesFilesAnew;
    NotebookText text;
    std::size_t notebookStart = 0, notebookEnd = 0;
    bool isInComment = false;
    std::vector<CellPlace> cellPlaces;
    std::unordered_map<CellStyle const*, bool> outlineStyles; // whether they say something there
    std::vector<std::pair<std::string, FilePosition>> tags;
};
