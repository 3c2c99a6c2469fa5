#include "Notebook/Clipboard/ClipboardForms.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellOperations.h"
#include "Cells/Pictures/PictureContent.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Editing/Syntax/FormulaMarkup.h"
#include "Expressions/ParseExpr.h"
#include "Files/RTF/RTFWriter.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/ClipboardPictures.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/FileFormats.h"

#include <algorithm>
#include <utility>

namespace {

std::string textOfCells(Clipboard const& clipboard, std::string_view between, TextUse use,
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
        text += ToUTF8(TextOfCell(cell, use));
    }
    return text;
}

std::string plainText(Clipboard const& clipboard)
{
    return textOfCells(clipboard, "\n", TextUse::Reading);
}
std::string inputText(Clipboard const& clipboard)
{
    return textOfCells(clipboard, "\n", TextUse::Input);
}

// Comments stand within each other, so those in the text stay as long as they are whole.
std::string asComment(std::string text)
{
    int depth = 0;
    bool isWhole = true;
    for (std::size_t at = 0; (at = text.find('*', at)) != text.npos; ++at) {
        if (at > 0 && text[at - 1] == '(')
            ++depth;
        else if (at + 1 < text.size() && text[at + 1] == ')')
            isWhole &= --depth >= 0;
    }
    for (std::size_t at = 0; (!isWhole || depth != 0) && (at = text.find('*', at)) != text.npos; at += 2)
        text.replace(at, 1, " * ");
    return "(*\n" + text + "\n*)";
}

// What is no code stands in comments.
std::string packageText(Clipboard const& clipboard)
{
    std::string text;
    for (cellRecord& cell : clipboard.cells()) {
        if (IsGraphicsType(cell.type))
            continue;
        const bool isCode = cell.isOn(CellStyleCommand::Evaluatable);
        std::string own = ToUTF8(TextOfCell(cell, isCode ? TextUse::Package : TextUse::Reading));
        if (!isCode)
            own = asComment(std::move(own));
        text += (text.empty() ? "" : "\n\n") + own;
    }
    return text;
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
    return DrawClipboard(clipboard, FileFormat::PDF);
}
std::string picture(Clipboard const& clipboard)
{
    return DrawClipboard(clipboard, FileFormat::PNG);
}

std::string drawing(Clipboard const& clipboard)
{
    return DrawClipboard(clipboard, FileFormat::SVG);
}

std::string richText(Clipboard const& clipboard)
{
    return WriteRTF(clipboard.cells());
}
std::string postScript(Clipboard const& clipboard)
{
    return ConvertPDFToEPS(document(clipboard));
}

// Of the one formula, when a kernel runs that can write it: it is not started for a copy.
bool isFormulaForKernel(Clipboard const& clipboard)
{
    cellRecord const* const cell = clipboard.cells().first();
    return clipboard.cells().size() == 1 && cell->type == CellType::Typeset &&
           GetEvaluationServices().kernelForCell(*cell);
}

std::string formulaMarkup(Clipboard const& clipboard)
{
    if (!isFormulaForKernel(clipboard))
        return {};
    const ExprRef copied = ParseStringToExpr(clipboard.expression());
    if (!copied)
        return {};
    const NotebookEnvScope environment(&clipboard.notebook(), clipboard.cells().first());
    const std::u16string markup = MathMLOfBoxes(copied->hasHead("Cell") ? copied->part(1) : copied.get());
    return markup.empty() ? std::string() : "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n" + ToUTF8(markup);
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
    const TextUse use = form == ClipboardFormat::InputText ? TextUse::Input : TextUse::Reading;
    if (form == ClipboardFormat::CellExpression)
        return clipboard.expression();
    return textOfCells(clipboard, GetCellStyleString(style, options.breaks), use,
                       GetCellStyleBool(style, options.labels));
}

struct FormRow
{
    ClipboardFormat format;
    std::optional<Flavor> flavor;
    FileFormat file;
    std::string (*render)(Clipboard const& clipboard);
    bool isOffered = false; // where people choose a form for a file
};
constexpr FormRow Forms[] = {
    {ClipboardFormat::Text, Flavor::Text, FileFormat::Text, plainText},
    {ClipboardFormat::PlainText, Flavor::Text, FileFormat::Text, plainText, true},
    {ClipboardFormat::FormattedText, Flavor::RichText, FileFormat::RichText, richText},
    {ClipboardFormat::InputText, Flavor::Text, FileFormat::Text, inputText},
    {ClipboardFormat::Package, Flavor::Text, FileFormat::Package, packageText, true},
    {ClipboardFormat::CellExpression, Flavor::Text, FileFormat::Text, cellExpression},
    {ClipboardFormat::NotebookExpression, Flavor::Text, FileFormat::Notebook, notebookExpression, true},
    {ClipboardFormat::CompleteNotebook, Flavor::Text, FileFormat::Notebook, notebookExpression},
    {ClipboardFormat::RTF, Flavor::RichText, FileFormat::RichText, richText, true},
    {ClipboardFormat::PDF, Flavor::PDF, FileFormat::PDF, document, true},
    {ClipboardFormat::EPS, Flavor::PostScript, FileFormat::EPS, postScript, true},
    {ClipboardFormat::SVG, std::nullopt, FileFormat::SVG, drawing, true},
    {ClipboardFormat::PICT, Flavor::Picture, FileFormat::PNG, picture, true},
    {ClipboardFormat::PICTBitmap, Flavor::Picture, FileFormat::PNG, picture},
    {ClipboardFormat::MathML, Flavor::MathML, FileFormat::MathML, formulaMarkup},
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
    if (!clipboard.cells().first()->isNative)
        return {Flavor::Text}; // the user looks at its expression
    std::vector<Flavor> flavors = {Flavor::Cells};
    if (std::ranges::any_of(clipboard.cells(), isReadAsText)) {
        flavors.push_back(Flavor::RichText);
        if (isFormulaForKernel(clipboard))
            flavors.push_back(Flavor::MathML);
        flavors.push_back(Flavor::Text);
    }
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
    return data.empty() ? std::nullopt : std::optional(RenderedForm{form->flavor, std::move(data)});
}

std::vector<SavedForm> SavedForms()
{
    std::vector<SavedForm> forms;
    for (FormRow const& form : Forms)
        if (form.isOffered)
            forms.push_back({form.format, form.file});
    return forms;
}

std::optional<SavedForm> SavedFormOf(ClipboardFormat format)
{
    auto const form = std::ranges::find(Forms, format, &FormRow::format);
    return form == std::end(Forms) ? std::nullopt : std::optional(SavedForm{format, form->file});
}

bool ConvertClipboard(Clipboard const& clipboard, Clipboard& converted, ClipboardFormat format)
{
    const std::optional<RenderedForm> form = RenderForm(clipboard, format);
    constexpr std::pair<Flavor, FileFormat> pictures[] = {{Flavor::PDF, FileFormat::PDF},
                                                          {Flavor::PostScript, FileFormat::EPS}};
    for (auto const& [flavor, fileFormat] : pictures)
        if (form && form->flavor == flavor)
            if (CellHandle picture = MakePictureCell(fileFormat, form->data, converted.notebook())) {
                converted.setCell(std::move(picture));
                return true;
            }
    if (!form || form->flavor != Flavor::Text) {
        ReportError(TextResource::nothingToSaveAs);
        return false;
    }
    converted.setPiece(MakePieceOfText(FromUTF8(form->data), converted.notebook()));
    return true;
}
