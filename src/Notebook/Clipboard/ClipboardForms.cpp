#include "Notebook/Clipboard/ClipboardForms.h"

#include "Drawing/PostScript/PostScriptConverter.h"
#include "Files/RTF/RTFWriter.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ClipboardPictures.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <utility>

namespace {

std::string textOfCells(Clipboard const& clipboard, std::string_view between, BoxTextMode mode,
                        bool hasLabels = false)
{
    std::string text;
    bool isFirst = true;
    for (cellRecord& cell : clipboard.cells()) {
        if (IsGraphicsType(cell.type))
            continue;
        if (!std::exchange(isFirst, false))
            text += between;
        if (hasLabels && !cell.label.empty())
            text += ToUTF8(cell.label) + " ";
        text += ToUTF8(PlainTextOfCell(cell, mode));
    }
    return text;
}

std::string plainText(Clipboard const& clipboard)
{
    return textOfCells(clipboard, "\n", BoxTextMode::PlainText);
}
std::string inputText(Clipboard const& clipboard)
{
    return textOfCells(clipboard, "\n", BoxTextMode::InputText);
}
std::string packageText(Clipboard const& clipboard)
{
    return textOfCells(clipboard, "\n\n", BoxTextMode::InputText);
}
std::string cellExpression(Clipboard const& clipboard)
{
    return clipboard.expression();
}
std::string notebookExpression(Clipboard const& clipboard)
{
    PutFileOptions options;
    options.writesFileCache = false;
    return WriteNotebookText(clipboard.notebook(), options);
}

std::string document(Clipboard const& clipboard)
{
    return DrawClipboard(clipboard, ".pdf");
}
std::string picture(Clipboard const& clipboard)
{
    return DrawClipboard(clipboard, ".png");
}

std::string drawing(Clipboard const& clipboard)
{
    return DrawClipboard(clipboard, ".svg");
}

std::string richText(Clipboard const& clipboard)
{
    return WriteRTF(clipboard.cells());
}
std::string postScript(Clipboard const& clipboard)
{
    return ConvertPDFToEPS(document(clipboard));
}

// What other programs paste, as the user's options for one formula or several cells have it.
struct ExportOptions
{
    CellStyleCommand form, breaks, labels;
};
constexpr ExportOptions OfTypesetCells = {CellStyleCommand::ExportTypesetOptionsFormatType,
                                          CellStyleCommand::ExportTypesetOptionsCellBreaks,
                                          CellStyleCommand::ExportTypesetOptionsIncludeCellLabels},
                        OfCells = {CellStyleCommand::ExportMultipleCellsOptionsFormatType,
                                   CellStyleCommand::ExportMultipleCellsOptionsCellBreaks,
                                   CellStyleCommand::ExportMultipleCellsOptionsIncludeCellLabels};

std::string offeredText(Clipboard const& clipboard)
{
    const bool isTypeset = std::ranges::all_of(
        clipboard.cells(), [](cellRecord const& cell) { return cell.type == CellType::Typeset; });
    ExportOptions const& options = isTypeset ? OfTypesetCells : OfCells;
    sCellStyle const* const style = GetGlobalCellStyle();
    const auto form = ClipboardFormat(GetCellStyleInt(style, options.form));
    const BoxTextMode mode =
        form == ClipboardFormat::InputText ? BoxTextMode::InputText : BoxTextMode::PlainText;
    if (form == ClipboardFormat::CellExpression)
        return clipboard.expression();
    return textOfCells(clipboard, GetCellStyleString(style, options.breaks), mode,
                       GetCellStyleBool(style, options.labels));
}

struct FormRow
{
    ClipboardFormat format;
    std::optional<Flavor> flavor;
    char const* suffix;
    std::string (*render)(Clipboard const& clipboard);
    char16_t const* name = nullptr; // where people choose a form for a file; null for what is not offered
};
constexpr FormRow Forms[] = {
    {ClipboardFormat::Text, Flavor::Text, "txt", plainText},
    {ClipboardFormat::PlainText, Flavor::Text, "txt", plainText, u"Text"},
    {ClipboardFormat::FormattedText, Flavor::RichText, "rtf", richText},
    {ClipboardFormat::InputText, Flavor::Text, "txt", inputText},
    {ClipboardFormat::Package, Flavor::Text, "q", packageText, u"Package"},
    {ClipboardFormat::CellExpression, Flavor::Text, "txt", cellExpression},
    {ClipboardFormat::NotebookExpression, Flavor::Text, "nb", notebookExpression, u"Notebook"},
    {ClipboardFormat::CompleteNotebook, Flavor::Text, "nb", notebookExpression},
    {ClipboardFormat::RTF, Flavor::RichText, "rtf", richText, u"Rich Text"},
    {ClipboardFormat::PDF, Flavor::PDF, "pdf", document, u"PDF"},
    {ClipboardFormat::EPS, Flavor::PostScript, "eps", postScript, u"EPS"},
    {ClipboardFormat::SVG, std::nullopt, "svg", drawing, u"SVG"},
    {ClipboardFormat::PICT, Flavor::Picture, "png", picture, u"PNG"},
    {ClipboardFormat::PICTBitmap, Flavor::Picture, "png", picture},
};

bool isReadAsText(cellRecord const& cell)
{
    return !IsGraphicsType(cell.type);
}

}

std::vector<Flavor> FlavorsOf(Clipboard const& clipboard)
{
    if (clipboard.isEmpty())
        return {};
    std::vector<Flavor> flavors = {Flavor::Cells};
    if (std::ranges::any_of(clipboard.cells(), isReadAsText))
        flavors.insert(flavors.end(), {Flavor::RichText, Flavor::Text});
    if (!std::ranges::all_of(clipboard.cells(), isReadAsText))
        flavors.insert(flavors.end(), {Flavor::PDF, Flavor::Picture});
    return flavors;
}

std::optional<std::string> RenderFlavor(Clipboard const& clipboard, Flavor flavor)
{
    if (clipboard.isEmpty())
        return std::nullopt;
    if (flavor == Flavor::Cells)
        return clipboard.expression();
    if (flavor == Flavor::Text)
        return offeredText(clipboard);
    auto const form = std::ranges::find(Forms, std::optional(flavor), &FormRow::flavor);
    return form == std::end(Forms) ? std::nullopt : std::optional(form->render(clipboard));
}

std::optional<RenderedForm> RenderForm(Clipboard const& clipboard, ClipboardFormat format)
{
    auto const form = std::ranges::find(Forms, format, &FormRow::format);
    if (form == std::end(Forms) || clipboard.isEmpty())
        return std::nullopt;
    std::string data = form->render(clipboard);
    return data.empty() ? std::nullopt
                        : std::optional(RenderedForm{form->flavor, form->suffix, std::move(data)});
}

std::vector<SavedForm> SavedForms()
{
    std::vector<SavedForm> forms;
    for (FormRow const& form : Forms)
        if (form.name)
            forms.push_back({form.format, form.name, form.suffix});
    return forms;
}

bool ConvertClipboard(Clipboard const& clipboard, Clipboard& converted, ClipboardFormat format)
{
    const std::optional<RenderedForm> form = RenderForm(clipboard, format);
    if (!form || form->flavor != Flavor::Text) {
        ReportError(TextResource::nothingToSaveAs);
        return false;
    }
    converted.setPiece(MakePieceOfText(FromUTF8(form->data), converted.notebook()));
    return true;
}
