#include "Export/DocumentProblems.h"

#include "Cells/ServicesForBoxes.h"
#include "Controls/DynamicBox.h"
#include "Drawing/Fonts/AbsentFonts.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/ErrorIcons.h"
#include "Options/Styles/StyleSheet.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// Cells of such a style look like plain ones, and count as nothing.
static std::set<std::string_view> absentStyles(Notebook& notebook)
{
    const std::vector<char const*> known = notebook.styleSheet()->styleNames();
    std::set<std::string_view> absent;
    for (Cell const& cell : notebook.cells)
        if (cell.styleName && std::ranges::find(known, cell.styleName) == known.end())
            absent.insert(cell.styleName);
    return absent;
}

static void report(std::string const& problem)
{
    ReportConsoleError(String(FromUTF8(problem)), 0);
}

void ReportDocumentProblems(Notebook& notebook)
{
    ReportBoxErrors(notebook);
    for (std::string_view const style : absentStyles(notebook))
        std::fprintf(stderr, "The style sheet has no style \"%s\", which cells of the notebook have.\n",
                     ToUTF8(DecodeLinkText(style)).c_str());
    for (std::string const& family : AbsentFontFamilies())
        std::fprintf(stderr, "%s\n", SentenceOnStandIn(family).c_str());
    if (const std::string characters = CharactersWithoutFont(); !characters.empty())
        report("No font here has these characters: " + characters);
    for (std::string const& tag : TagsWithoutCell())
        report("No cell has the tag \"" + tag + "\", to which a number refers.");
    if (AreValuesMissingInDocuments())
        report("Dynamic content without a value is grey. Evaluate the notebook in a trusted place, and save "
               "it.");
}
