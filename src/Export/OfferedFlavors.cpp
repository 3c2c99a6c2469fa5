#include "Export/OfferedFlavors.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Export/ExportForms.h"
#include "Files/RTF/RTFWriter.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/Text/UTF8.h"
#include "Notebook/Clipboard/ForeignContent.h"
#include "Notebook/Clipboard/MovedReferences.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Sound/Sound.h"
#include "Text/Spelling/Languages.h"

#include <algorithm>

namespace {

using enum ClipboardFormat;

struct ExportOptions
{
    StyleOption form, lineLength, labels, breaks;
};
using enum StyleOption;
constexpr ExportOptions OfTypeset = {ExportTypesetOptionsFormatType, ExportTypesetOptionsPageWidth,
                                     ExportTypesetOptionsIncludeCellLabels, ExportTypesetOptionsCellBreaks};
constexpr ExportOptions OfMultipleCells = {
    ExportMultipleCellsOptionsFormatType, ExportMultipleCellsOptionsPageWidth,
    ExportMultipleCellsOptionsIncludeCellLabels, ExportMultipleCellsOptionsCellBreaks};
constexpr ExportOptions OfNativeGraphics = {
    ExportNativeGraphicsOptionsFormatType, ExportNativeGraphicsOptionsPageWidth,
    ExportNativeGraphicsOptionsIncludeCellLabels, ExportNativeGraphicsOptionsCellBreaks};
constexpr ExportOptions OfPostScript = {ExportPostScriptOptionsFormatType, ExportPostScriptOptionsPageWidth,
                                        ExportPostScriptOptionsIncludeCellLabels,
                                        ExportPostScriptOptionsCellBreaks};
constexpr ExportOptions OfQuickTime = {ExportQuickTimeOptionsFormatType, ExportQuickTimeOptionsPageWidth,
                                       ExportQuickTimeOptionsIncludeCellLabels,
                                       ExportQuickTimeOptionsCellBreaks};

ExportOptions const& optionsFor(CellList const& cells)
{
    if (std::ranges::all_of(cells, [](Cell const& cell) { return cell.type == CellType::Typeset; }))
        return OfTypeset;
    if (cells.size() > 1 || !IsGraphicsType(cells.first()->type))
        return OfMultipleCells;
    const CellType type = cells.first()->type;
    return type == CellType::PostScript ? OfPostScript
           : type == CellType::Movie    ? OfQuickTime
                                        : OfNativeGraphics;
}

ClipboardFormat preferredFormat(Clipboard const& clipboard)
{
    return GetCellStyleKeyword<ClipboardFormat>(GetGlobalCellStyle(), optionsFor(clipboard.cells()).form);
}

// In[1]:= and its kind say something only beside the labels of results.
bool haveLabelsOfBothKinds(CellList const& cells)
{
    bool hasInput = false, hasOther = false;
    for (Cell const& cell : cells)
        (cell.label.ends_with(u":=") ? hasInput : hasOther) |= !cell.label.empty();
    return hasInput && hasOther;
}

// Between words, where that can be done.
std::string withLinesOf(int length, std::string text)
{
    std::size_t lineStart = 0, lastBlank = text.npos;
    int inLine = 0;
    for (std::size_t at = 0; length > 0 && at < text.size(); ++at) {
        const bool isContinuation = (text[at] & 0xC0) == 0x80;
        if (text[at] == '\n') {
            lineStart = at + 1;
            lastBlank = text.npos;
            inLine = 0;
        } else if (!isContinuation && ++inLine > length && lastBlank != text.npos) {
            text[lastBlank] = '\n';
            at = lineStart = lastBlank;
            lastBlank = text.npos;
            inLine = 0;
        } else if (text[at] == ' ' && at > lineStart) {
            lastBlank = at;
        }
    }
    return text;
}

std::string offeredText(Clipboard const& clipboard)
{
    const ClipboardFormat format = preferredFormat(clipboard);
    ExportOptions const& options = optionsFor(clipboard.cells());
    CellStyle const* const style = GetGlobalCellStyle();
    const bool hasLabels =
        GetCellStyleBool(style, options.labels) && haveLabelsOfBothKinds(clipboard.cells());
    const TextUse use = format == InputText ? TextUse::Input : TextUse::Reading;
    const std::string text =
        TextOfCells(clipboard, GetCellStyleString(style, options.breaks), use, hasLabels);
    // Keywords, which are negative, ask for no end.
    return withLinesOf(GetCellStyleInt(style, options.lineLength) / FixCoordsPerPoint,
                       use == TextUse::Reading ? WithoutPrivateCharacters(text) : text);
}

bool isReadAsText(Cell const& cell)
{
    return !IsGraphicsType(cell.type);
}

bool holdsGraphic(Box const& box)
{
    return box.isGraphicsRoot() || std::ranges::any_of(box.children(), [](BoxSlot const& child) {
               return child && holdsGraphic(*child);
           });
}

bool holdsGraphic(Cell& cell)
{
    if (!isReadAsText(cell))
        return true;
    // Thousands of cells that nobody has read yet need not be read for it.
    if (const std::string_view text = cell.unreadText(); !text.empty() && text.find("Graphics") == text.npos)
        return false;
    const CellScope scope(cell);
    BoxDataBox const* const root = scope.shown().boxTree();
    return (root && (IsGraphicOutside(*root->content()) || holdsGraphic(*root))) ||
           std::ranges::any_of(scope.shown().inlineCells(),
                               [](Cell* inside) { return holdsGraphic(*inside); });
}

// Formulas alone are words for a word processor, not pictures among its words.
ClipboardFormat richFormOf(Clipboard const& clipboard)
{
    const bool isWords = std::ranges::all_of(clipboard.cells(), [](Cell& cell) {
        return cell.type == CellType::Typeset && !holdsGraphic(cell) && !IsTableInRTF(cell);
    });
    return isWords ? PlainRTF : RTF;
}

}

std::string WithoutPrivateCharacters(std::string_view text)
{
    return ToUTF8(WithPrivateCharactersAsDrawn(FromUTF8(text)));
}

// Cells alone don't say what their notebook does.
static std::string withLanguage(std::string cells, Clipboard const& clipboard)
{
    const TextLanguage language = GetTextLanguage(clipboard.notebook().style());
    const bool isFormula =
        clipboard.holdsPiece() && !cells.starts_with('"') && !cells.starts_with("TextData[");
    if (isFormula || !language.isNamed || !IsKnownLanguage(language.name))
        return cells;
    const bool isOne = !clipboard.holdsPiece() && !cells.starts_with('{');
    return (isOne ? "Notebook[{" : "Notebook[") + cells + (isOne ? "}" : "") +
           ", DefaultNaturalLanguage->\"" + language.name + "\"]";
}

std::vector<ExchangeFormat> ExchangeFormatsOf(Clipboard const& clipboard)
{
    if (clipboard.isEmpty())
        return {};
    if (!clipboard.cells().first()->isNative)
        return {ExchangeFormat::Text}; // the user looks at its expression
    std::vector<ExchangeFormat> flavors = {ExchangeFormat::Cells};
    const auto offer = [&](ExchangeFormat flavor) {
        if (std::ranges::find(flavors, flavor) == flavors.end())
            flavors.push_back(flavor);
    };
    // The one that the user prefers for such cells.
    ExportForm const* const preferred = FindExportForm(preferredFormat(clipboard));
    if (preferred && preferred->flavor && preferred->flavor != ExchangeFormat::Text)
        offer(*preferred->flavor);
    const bool hasGraphic =
        std::ranges::any_of(clipboard.cells(), [](Cell& cell) { return holdsGraphic(cell); });
    if (std::ranges::any_of(clipboard.cells(), isReadAsText))
        offer(ExchangeFormat::RichText);
    if (!hasGraphic && IsFormulaForKernel(clipboard))
        offer(ExchangeFormat::MathML);
    if (!std::ranges::all_of(clipboard.cells(), IsGraphicAlone))
        offer(ExchangeFormat::Text);
    if (!SoundsOfCell(*clipboard.cells().first()).empty())
        offer(ExchangeFormat::Sound);
    if (hasGraphic) {
        offer(ExchangeFormat::PDF);
        offer(ExchangeFormat::Picture);
    }
    return flavors;
}

std::optional<std::string> RenderInExchangeFormat(Clipboard const& clipboard, ExchangeFormat flavor)
{
    if (clipboard.isEmpty())
        return std::nullopt;
    if (flavor == ExchangeFormat::Cells ||
        (flavor == ExchangeFormat::Text && preferredFormat(clipboard) == ClipboardFormat::CellExpression)) {
        // Nobody there knows beside which notebook they stood.
        Clipboard plain, moved;
        if (IsFromElsewhere(clipboard.notebook()))
            TakeAsCharacters(clipboard, plain);
        Clipboard const& taken = plain.isEmpty() ? clipboard : plain;
        std::string text = (TakeWithFilesSeenFrom({}, taken, moved) ? moved : taken).expression();
        return flavor == ExchangeFormat::Cells ? withLanguage(std::move(text), clipboard) : text;
    }
    Clipboard withoutHidden;
    Clipboard const& seen = CopyShownCells(clipboard, withoutHidden) ? withoutHidden : clipboard;
    if (flavor == ExchangeFormat::Text)
        return offeredText(seen);
    ExportForm const* const form =
        flavor == ExchangeFormat::RichText ? FindExportForm(richFormOf(seen)) : FindExportForm(flavor);
    return form ? form->make(seen, ExportUse::Clipboard) : std::nullopt;
}
