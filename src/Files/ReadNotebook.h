// Notebooks from their files.
#pragma once

#include "Files/NotebookScanner.h"
#include "Files/ReadResult.h"
#include "Files/StoredText.h"
#include "Foundation/LiveRef.h"
#include "Notebook/ContentOrigin.h"

#include <span>
#include <string>

class ExprObject;
class Notebook;
class NotebookFile;
struct CellStyle;

// Without cells, styles and options.
void EmptyNotebook(Notebook& notebook);
// In the place of what the notebook held; its cells stay ranges of the text. Nothing has changed when the
// text is no notebook.
ReadResult ReadNotebookText(Notebook& notebook, CountedRef<StoredText> text, ContentOriginRef origin);
// The same for who has written the text himself, and knows what stands where.
void ReadScannedNotebook(Notebook& notebook, CountedRef<StoredText> text, std::span<ScannedCell const> cells,
                         ScannedRange options, ContentOriginRef origin);
// The same from Notebook[…], a list of cells, a Cell, or what a cell can hold. Get["file"] stands for what is
// in that file.
ReadResult ReadNotebookExpression(Notebook& notebook, ExprObject const* expression, ContentOriginRef origin);
enum class DamagedNotebook
{
    IsRefused,
    OpensAsText
};
// The same from a file, whose notebook it is from then on. Other texts become a cell.
ReadResult ReadNotebookFile(LiveRef<Notebook> notebook, std::string const& path,
                            DamagedNotebook damaged = DamagedNotebook::IsRefused);
// Another version of its own file, as that was read or written at some time; whether it is trusted is a
// matter of its own.
struct NotebookVersion
{
    CountedRef<NotebookFile const> file;
    ContentOriginRef origin;
};
ReadResult ReadNotebookVersion(Notebook& notebook, NotebookVersion const& version);
// The user wants the comments that open a file faster, and what they say of cells, to count for nothing.
bool IgnoresFileOutlineCache(CellStyle const* style);
