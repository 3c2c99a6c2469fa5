#pragma once

#include "Files/NotebookFile.h"

#include <string>
#include <string_view>
#include <vector>

class Notebook;
struct Cell;

// A notebook as a program: code stands in it as such, all else in comments. What nobody has touched since it
// was read from the file stays the same to the byte.
// Only initialization cells are code in a program. True where there are inputs, and none of them is one.
bool HasCommentsForCode(Notebook const& notebook);

class PackageWriter
{
public:
    // The file is null for a program that is new.
    PackageWriter(Notebook& notebook, NotebookFile const* file);
    // In the place of what these cells show.
    void useCodes(std::unordered_map<int, std::u16string> byNumber) { codes = std::move(byNumber); }
    // For a file at another place, which does not tell that the code is from elsewhere.
    void leavePlace();
    // Without titles and text.
    void leaveOutText() { hasOnlyCode = true; }

    std::string write();
    // Of what was written, and the cells that do not stand there as they were read.
    FileFacts const& facts() const { return newFacts; }
    std::vector<Cell*> const& changed() const { return changedCells; }

private:
    static constexpr std::size_t Nowhere = std::size_t(-1);

    // The second is the first as it is meant, however it shows.
    void writeCell(Cell& cell, Cell& written);
    void writeSpace(std::size_t place, bool isApart);
    std::string sectionOf(Cell const& cell, bool isCode, PackagePart const& before) const;
    std::string textOf(Cell& cell, bool isCode, std::string_view before) const;

    Notebook& notebook;
    std::size_t const blankLines;
    bool isForeign; // the file says so itself
    FileFacts newFacts{.encoding = "ASCII"};
    std::vector<PackageCell> known; // of the old file
    std::string_view old;           // the file as it was
    std::unordered_map<int, std::size_t> knownPlaces;

    std::unordered_map<int, std::u16string> codes;
    std::string text;
    std::vector<Cell*> changedCells;
    // Of the cell that was written last.
    std::size_t lastPlace = Nowhere;
    bool lastKeptItsKind = false;
    bool hasOnlyCode = false;
};
