#include "Export/DocumentGaps.h"

#include "Cells/CellAnswers.h"
#include "Drawing/Fonts/AbsentFonts.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/NString.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/View/ErrorIcons.h"

#include <cstdio>
#include <string>

static void report(std::string const& problem)
{
    ReportConsoleError(NString(FromUTF8(problem)), 0);
}

void ReportDocumentGaps(Notebook& notebook)
{
    ReportBoxErrors(notebook);
    for (std::string const& family : AbsentFontFamilies())
        std::fprintf(stderr, "The font \"%s\" is not installed, so another one stands in.\n", family.c_str());
    if (const std::string characters = CharactersWithoutFont(); !characters.empty())
        report("No font here has these characters: " + characters);
    for (std::string const& tag : TagsWithoutCell())
        report("No cell has the tag \"" + tag + "\", to which a number refers.");
}
