// Every form in which cells leave the program. Menus, files, the clipboard, drags and kernels read one table:
// a new form is a row of it.
#pragma once

#include "Cells/TextUse.h"
#include "Export/DrawnCells.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Platform/Exchange/ExchangedData.h"

#include <vector>

class Sound;

enum class ExportUse
{
    Clipboard,
    Notebook, // where things have the size of the screen
    File
};
// Which look documents have.
enum class PaperLook
{
    Never,
    InFiles,
    Always
};
// Where people choose among forms.
enum class Offered
{
    Nowhere,
    Files,
    Copies,
    Both
};
struct ExportForm
{
    std::string_view name;                 // for kernels; empty for what they don't ask for
    std::optional<ClipboardFormat> format; // for commands
    std::optional<ExchangeFormat> flavor;  // for other programs; none for what only goes into files
    std::optional<FileFormat> file;
    // One of them; what they answer is empty for a failure.
    std::string (*write)(Clipboard const&) = nullptr;
    std::string (*draw)(DrawnCells const&) = nullptr;
    Offered offered = Offered::Nowhere;
    PaperLook paper = PaperLook::Never;

    std::optional<std::string> make(Clipboard const& clipboard, ExportUse use) const;
};
// Null where there is none; of a flavour, the first.
ExportForm const* FindExportForm(ClipboardFormat format);
ExportForm const* FindExportForm(ExchangeFormat flavor);
ExportForm const* FindExportForm(std::string_view name);

// What closed groups hide, as the solutions of exercises, and cells that are closed themselves.
bool IsOutOfSight(Cell const& cell);
// Without what is out of sight. False where nothing is.
bool CopyShownCells(Clipboard const& all, Clipboard& shown);
// Texts, which people read.
bool IsForReaders(ClipboardFormat format);

// Those that are read as text, with something between them.
std::string TextOfCells(Clipboard const& clipboard, std::string_view between, TextUse use,
                        bool hasLabels = false);
// Whether it is one formula, and a kernel can write it as MathML at once: others than the calculator are not
// started for a copy.
bool IsFormulaForKernel(Clipboard const& clipboard);
// Without any words in it or beside it.
bool IsGraphicAlone(Cell& cell);
std::vector<CountedRef<Sound>> SoundsOfCell(Cell& cell);

struct RenderedForm
{
    std::optional<ExchangeFormat> flavor;
    std::string data;
};
std::optional<RenderedForm> RenderForm(Clipboard const& clipboard, ClipboardFormat format,
                                       ExportUse use = ExportUse::Clipboard);
// What is offered where people choose a form for a file.
struct SavedForm
{
    ClipboardFormat format;
    FileFormat file;
};
std::vector<SavedForm> SavedForms();
// The same for copies.
std::vector<ClipboardFormat> CopiedForms();
// Any form. None for what has no file.
std::optional<SavedForm> SavedFormOf(ClipboardFormat format);

// What a paste in that form puts in: a text, as a piece. False, after a message, when there is none.
bool ConvertClipboard(Clipboard const& clipboard, Clipboard& converted, ClipboardFormat format);
