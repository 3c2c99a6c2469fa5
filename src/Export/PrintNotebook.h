// Notebooks on their way to a printer, or into a document that is as their print.
#pragma once

#include "Export/PrintedPages.h"
#include "Resources/FileFormats.h"

#include <string>

// A PDF or PostScript document; for any other format the drawing calls as a text. Empty when there is nothing
// to print, or the user has stopped it.
std::string DrawPrintedPages(Notebook& notebook, PrintedPart part, FileFormat format,
                             PageRange const& range = {});
// The pages that the notebook's options name, in the format that the ending says, else as PostScript. A name
// that begins with "!" is a command, which gets the document. False when it has not been written as a whole;
// the user has been told why.
bool PrintNotebookToFile(Notebook& notebook, PrintedPart part, std::string const& path);

// The dialog begins with the notebook's options. What the user sets in it holds for that print alone.
enum class PrintDialogUse
{
    Ask,
    None
};
bool PrintNotebook(Notebook& notebook, PrintedPart part, PrintDialogUse dialog);

// Functions of the commands in the menu File.
void InitPrintCommands();
