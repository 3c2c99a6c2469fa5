// Objects behind a finished PDF document: new ones, and others in the place of its own. Documents are as the
// toolkit and the converter write them.
#pragma once

#include <string>
#include <string_view>

int PDFNumberAt(std::string_view text, std::size_t place);
// A dictionary, an array, a reference or another value behind a name; empty without it.
std::string_view PDFValueOf(std::string_view dictionary, std::string_view name);

class PDFUpdate
{
public:
    explicit PDFUpdate(std::string_view document);

    bool isPossible() const { return !table.empty(); }
    int newNumber() { return next++; }
    void add(int number, std::string_view object);
    // What has to stand behind the document.
    std::string finish() const;

private:
    std::size_t const start;
    std::string_view trailer, table; // the last ones of the document
    int next = 0;
    std::string objects, places;
};
