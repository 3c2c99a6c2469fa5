// A whole notebook as the text of its file: what stood before it, the comment with its parts' positions, the
// cells in their groups, the options, and the outline and index that open it faster.
#pragma once

#include "Files/NotebookText.h"
#include "Files/PutFileOptions.h"

#include <functional>
#include <unordered_map>
#include <vector>

class Notebook;
struct FileCachePositions;
struct GroupState;
struct sNoteStream;
struct cellRecord;
struct sCellStyle;

class NotebookWriter
{
public:
    NotebookWriter(Notebook& notebook, PutFileOptions const& options);
    // For a file in that folder, from which cells then name others.
    NotebookWriter(Notebook& notebook, PutFileOptions const& options, std::string folder);

    std::string write() { return WholeText(writeReferring()); }
    // Cells that nobody has changed stay where they stand, for another thread to copy.
    ReferringText writeReferring();

    // Where each cell stands in that text, in the order of the list. Some are not written.
    struct CellPlace
    {
        cellRecord* cell;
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
    void writeAround(std::string_view words);
    void writeData();
    void writeComments(FileCachePositions& positions);
    void writeCells();
    void writeCell(cellRecord& cell);
    void writeAnew(cellRecord& cell);
    std::string withFilesNamedAnew(std::string_view cellText) const;
    void writeGroupEnds(cellRecord const& cell, cellRecord const* next);
    void writeGroupEnd(GroupState const* group);
    void writeOptions();
    void writeTagOutline();
    void writeTagIndex();
    void writeOutline();
    void writeOutlineCell(std::size_t place, bool hasOptions = true);
    bool hasOutlineOptions(cellRecord const& cell);
    void writeOutlineOptions(cellRecord const& cell);
    void writeFileText(int resource);
    void writeWith(std::function<void(sNoteStream*)> const& write);

    Notebook& notebook;
    PutFileOptions options;
    std::string const folder;
    bool const namesFilesAnew;
    NotebookText text;
    std::size_t notebookStart = 0, notebookEnd = 0;
    bool isInComment = false;
    std::vector<CellPlace> cellPlaces;
    std::unordered_map<sCellStyle const*, bool> outlineStyles; // whether they say something there
    std::vector<std::pair<std::string, FilePosition>> tags;
};
