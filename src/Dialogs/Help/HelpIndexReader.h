// Reads what the documentation says about itself: the setup among the resources names directories, and in
// each of these one file lists its categories and entries, and a notebook has index terms as the tags of its
// cells.
#pragma once

#include "Dialogs/Help/HelpIndex.h"
#include "Expressions/ExprObject.h"
#include "Platform/Dialogs/Progress.h"

#include <map>
#include <vector>

class HelpIndexReader
{
public:
    explicit HelpIndexReader(std::string language);

    // Null for a setup that is no category or has nothing in it.
    std::unique_ptr<HelpIndex> read(ExprObject const* setup, std::string const& source);

private:
    // Where an element stands: the category around it, and the file that it was read from.
    struct Place
    {
        int category;
        std::string const& source;
        std::string directory = {}; // of documentation, for the outermost elements of its file
        int depth = 0;
    };

    void readElements(ExprObject const* list, int first, Place const& place);
    void readElement(ExprObject const* element, Place const& place);
    void readCategory(ExprObject const* call, Place const& place);
    void readItem(ExprObject const* call, Place const& place);
    void readListing(ExprObject const* call, Place const& place);
    void readDirectory(std::string const& directory, Place const& place);
    std::string findDirectory(std::string const& path) const;
    void collectTerms(std::string const& notebook);
    void addMasterIndex(Place const& place);
    void showProgress();

    std::string const language;
    ProgressScope progress;
    int categories = 0;
    std::unique_ptr<HelpIndex> index = std::make_unique<HelpIndex>();
    std::vector<std::string> open; // directories that are being read
    std::map<std::string, int> timesRead;
    struct Term
    {
        std::string name;
        int notebook;
    };
    std::vector<Term> terms;
};

// The heading under which the master index lists a term.
std::string MasterIndexGroupName(std::string_view term);
