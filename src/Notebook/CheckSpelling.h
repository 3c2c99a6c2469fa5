// Checking the spelling of a notebook, cell by cell.
#pragma once

#include "Cells/Cell.h"
#include "Cells/ContentSelection.h"
#include "Notebook/CellCommands.h"
#include "Text/Spelling/Spelling.h"

class Notebook;

struct Misspelling
{
    TextResource problem{}; // the text that tells it
    std::u16string word;
    // By what it was checked.
    std::string language;
    SpellingWordLists lists;
};

struct FoundMisspelling : Misspelling
{
    LiveRef<Cell> cell = nullptr;
    ContentSelection::Range range;

    bool isSelected() const;
};
// Once around the notebook, from where the selection ended at first.
struct SpellingRound
{
    LiveRef<Cell> cell = nullptr;
    int place = 0;
    bool hasBegun = false, isFromStart = false; // the part before that place comes last
    // After a moment in which nothing was found: the cell that the next call goes on with.
    LiveRef<Cell> next = nullptr;
    std::vector<OpenedCell> opened; // to show the last word
    std::string unknownLanguage;    // of texts whose words nobody could check
};
// The next one behind the selection, which is then selected; what hides it is open until the round goes on.
// Nothing when the round has ended, or has a next cell.
std::optional<FoundMisspelling> SelectNextMisspelling(Notebook& notebook, SpellingRound& round);

// Each word once, those of cells inside of cells too.
std::set<std::u16string> ListMisspellings(Notebook& notebook);
