#include "Export/ExportForms.h"

#include "Boxes/BoxContexts.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellCode.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/InlinePlacement.h"
#include "Cells/Layout/AttachedCells.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/EPSCell.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Drawing/BackEnds/InputFormGraphics.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Drawing/Pictures/PICTFile.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Editing/Syntax/FormulaMarkup.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/RTF/RTFWriter.h"
#include "Files/TextEncodings.h"
#include "Files/Version2/WriteVersion2.h"
#include "Files/WriteCell.h"
#include "Foundation/ByteArray.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Streams/SixBitText.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Images/BitmapText.h"
#include "Images/GIFWriter.h"
#include "Images/ImageFiles.h"
#include "Images/PixelBytes.h"
#include "Images/PNGText.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Sound/Sound.h"
#include "Platform/UserInterrupt.h"
#include "PostScript/EPSHeader.h"

#include <algorithm>
#include <utility>

namespace {

// Texts.

std::string plainText(Clipboard const& clipboard)
{
    return TextOfCells(clipboard, "\n", TextUse::Reading);
}
std::string inputText(Clipboard const& clipboard)
{
    return TextOfCells(clipboard, "\n", TextUse::Input);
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
    for (Cell& cell : clipboard.cells()) {
        if (IsGraphicsType(cell.type))
            continue;
        const bool isCode = GetCellStyleBool(cell.style(), StyleOption::Evaluatable);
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
    WritingOptions options;
    options.writesFileOutlineCache = false;
    return WriteNotebookText(clipboard.notebook(), options);
}

std::string richText(Clipboard const& clipboard)
{
    return WriteRTF(clipboard.cells(), !clipboard.holdsPiece());
}

std::string plainRichText(Clipboard const& clipboard)
{
    Clipboard text;
    text.setPiece(MakePieceOfText(FromUTF8(plainText(clipboard)), text.notebook()));
    return WriteRTF(text.cells());
}

ExprRef withKnownCharacters(ExprObject const* boxes)
{
    if (boxes->isString())
        return MakeStringExprFromUnicode(WithPrivateCharactersAsDrawn(ExprToUnicode(boxes).view()));
    return HasArguments(boxes) ? ExprMapParts(boxes, withKnownCharacters) : ExprRef(boxes);
}

std::string formulaMarkup(Clipboard const& clipboard)
{
    if (!IsFormulaForKernel(clipboard))
        return {};
    const ExprRef copied = ParseStringToExpr(clipboard.expression());
    if (!copied)
        return {};
    const PlaceScope place({&clipboard.notebook(), clipboard.cells().first()});
    const ExprRef boxes = withKnownCharacters(copied->hasHead("Cell") ? copied->part(1) : copied.get());
    const std::u16string markup = MathMLOfBoxes(boxes.get());
    return markup.empty() ? std::string() : "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n" + ToUTF8(markup);
}

// Documents and pictures.

template <FileFormat format>
std::string document(DrawnCells const& cells)
{
    return cells.document(format);
}

std::string drawnPrimitives(DrawnCells const& cells)
{
    return cells.writtenBy(InputFormGraphics(nullptr, false));
}

template <PostScriptOutput kind>
std::string postScript(DrawnCells const& cells)
{
    return cells.writtenBy(PostScriptGraphics(nullptr, kind));
}

std::string bytesOf(std::unique_ptr<ByteArray> const& data)
{
    return data ? std::string(data->text()) : std::string();
}

std::string tiff(DrawnCells const& cells)
{
    return bytesOf(ExportBitmapToData(cells.bitmap().get(), FileFormat::TIFF));
}

std::string quickdrawPicture(DrawnCells const& cells)
{
    constexpr std::size_t emptyHead = 512; // of files
    const CountedRef<Bitmap> bitmap = cells.bitmap();
    return bitmap ? std::string(emptyHead, '\0') + WritePICT(*bitmap, 1) : std::string();
}

bool wantsPreview()
{
    return CellStyleSubValue(GetGlobalCellStyle(), CommandOrOption::ConversionOptionsExportOptions, "EPS",
                             "GenerateEPSPreview") == Symbol::True;
}

std::string encapsulatedPostScript(DrawnCells const& cells)
{
    const std::string text =
        cells.writtenBy(PostScriptGraphics(nullptr, PostScriptOutput::Picture), CarriedCellName);
    const std::string preview = !text.empty() && wantsPreview() ? tiff(cells) : std::string();
    return preview.empty() ? text : WriteEPSFile(text, preview);
}

// The program that a cell holds, or one that draws its picture.
std::string postScriptOf(Cell& cell)
{
    if (!IsGraphicAlone(cell) || !SoundsOfCell(cell).empty())
        return {};
    if (cell.type == CellType::PostScript) {
        const CellScope scope(cell);
        auto const* const program = dynamic_cast<PictureContent const*>(&scope.shown());
        return program ? program->bytes() : std::string();
    }
    Clipboard alone;
    alone.setCells({&cell});
    return postScript<PostScriptOutput::Picture>(DrawnCells(alone.notebook(), {.isForPaper = true}));
}

std::string oldNotebook(Clipboard const& clipboard)
{
    return WriteVersion2(clipboard.cells(), postScriptOf);
}

std::string picture(DrawnCells const& cells)
{
    return AddTextToPNG(cells.document(FileFormat::PNG), CarriedCellName, cells.carriedCell());
}

// Of what has no room for translucent pixels.
template <auto write>
std::string opaque(DrawnCells const& cells)
{
    const CountedRef<Bitmap> bitmap = cells.settings.hasAlpha ? nullptr : cells.bitmap();
    return bitmap ? write(*bitmap, cells.settings) : std::string();
}

std::string gif(Bitmap const& bitmap, ExportSettings const& settings)
{
    return WriteGIF(bitmap, {settings.isInterlaced, settings.transparentColor});
}

std::string bitmapText(Bitmap const& bitmap, ExportSettings const&)
{
    constexpr int lineWidth = 60;
    return bytesOf(BitmapToText(&bitmap, lineWidth, false));
}

template <bool isGray>
std::string pixmap(Bitmap const& bitmap, ExportSettings const&)
{
    return PortablePixmap(bitmap, isGray);
}

// The cell's own, or one that shows the cells one after the other.
std::string film(Clipboard const& clipboard)
{
    std::vector<Cell*> cells;
    for (Cell& cell : clipboard.cells())
        cells.push_back(&cell);
    const CellOwner made = cells.front()->type == CellType::Movie ? nullptr : MovieOfCells(cells);
    Cell* const movie = made ? made.get() : cells.front();
    const ExprRef cell = ParseStringToExpr(WriteCellText(*movie));
    ExprObject const* const data = cell ? cell->part(1) : nullptr;
    if (movie->type != CellType::Movie || !data || !data->isCallOf("GraphicsData", 2))
        return {};
    const ByteArray encoded{std::string_view(data->text(2))};
    return bytesOf(DecodeSixBitText(&encoded));
}

// Of the first cell that has some.
std::string soundFile(Clipboard const& clipboard)
{
    for (Cell& cell : clipboard.cells())
        if (const std::vector<CountedRef<Sound>> sounds = SoundsOfCell(cell); !sounds.empty())
            return WaveOfSound(*sounds.front());
    return {};
}

using enum ClipboardFormat;
using enum Offered;
using enum PaperLook;
constexpr ExportForm Forms[] = {
    {"DefaultText", Text, ExchangeFormat::Text, FileFormat::Text, plainText},
    {"PlainText", PlainText, ExchangeFormat::Text, FileFormat::Text, plainText, {}, Both},
    {"", FormattedText, ExchangeFormat::RichText, FileFormat::RichText, richText},
    {"InputText", InputText, ExchangeFormat::Text, FileFormat::Text, inputText, {}, Copies},
    {"", Package, ExchangeFormat::Text, FileFormat::Package, packageText, {}, Files},
    {"", CellExpression, ExchangeFormat::Text, FileFormat::Text, cellExpression, {}, Copies},
    {"NotebookString",
     NotebookExpression,
     ExchangeFormat::Text,
     FileFormat::Notebook,
     notebookExpression,
     {},
     Both},
    {"", V20Notebook, {}, FileFormat::OldNotebook, oldNotebook, {}, Files},
    {"", CompleteNotebook, ExchangeFormat::Text, FileFormat::Notebook, notebookExpression},
    {"RTF", RTF, ExchangeFormat::RichText, FileFormat::RichText, richText, {}, Both},
    {"", PlainRTF, ExchangeFormat::RichText, FileFormat::RichText, plainRichText},
    {"", {}, ExchangeFormat::MathML, FileFormat::MathML, formulaMarkup},
    {"", WAV, ExchangeFormat::Sound, FileFormat::Wave, soundFile},
    {"", QuickTime, ExchangeFormat::Movie, FileFormat::QuickTime, film},

    {"PDF", PDF, ExchangeFormat::PDF, FileFormat::PDF, {}, document<FileFormat::PDF>, Both, InFiles},
    {"", EPS, ExchangeFormat::PostScript, FileFormat::EPS, {}, encapsulatedPostScript, Both, Always},
    {"SVG", SVG, ExchangeFormat::SVG, FileFormat::SVG, {}, document<FileFormat::SVG>, Both},
    {"PostScript", {}, {}, {}, {}, postScript<PostScriptOutput::ShiftedFragment>, Nowhere, Always},
    {"PostScript2", {}, {}, {}, {}, postScript<PostScriptOutput::Fragment>, Nowhere, Always},
    {"InputForm", {}, {}, {}, {}, drawnPrimitives},

    {"", PICT, ExchangeFormat::Picture, FileFormat::PNG, {}, picture, Files},
    {"", PICTBitmap, ExchangeFormat::Picture, FileFormat::PNG, {}, picture},
    {"", PICTEmbeddedPS, ExchangeFormat::Picture, FileFormat::PNG, {}, picture},
    {"", QGF, ExchangeFormat::Picture, FileFormat::PNG, {}, picture},
    {"", TIFF, ExchangeFormat::TIFF, FileFormat::TIFF, {}, tiff},
    {"PICT", {}, {}, {}, {}, quickdrawPicture},
    {"GIF", {}, {}, FileFormat::GIF, {}, opaque<gif>},
    {"PPM", {}, {}, {}, {}, opaque<pixmap<false>>},
    {"PGM", {}, {}, {}, {}, opaque<pixmap<true>>},
    {"Bitmap", {}, {}, {}, {}, opaque<bitmapText>},
    {"QGF", {}, {}, {}, {}, opaque<bitmapText>},
};

// With its bullet or number before it, and that of an equation behind it.
std::u16string withLabels(Cell& cell, std::u16string text)
{
    UpdateAttachedCells(cell);
    if (!cell.attached || text.empty())
        return text;
    const auto label = [&](AttachedCells::Place place) {
        CellOwner const& attached = cell.attached->cells[place];
        return attached ? TextOfCell(*attached) : std::u16string();
    };
    const auto join = [](std::u16string before, char16_t between, std::u16string const& behind) {
        return before.empty() || behind.empty() ? before + behind : before + between + behind;
    };
    text = join(join(label(AttachedCells::Dingbat), u' ', label(AttachedCells::LeftLabel)), u' ', text);
    text = join(std::move(text), u' ', label(AttachedCells::RightLabel));
    return join(join(label(AttachedCells::TopLabel), u'\n', text), u'\n', label(AttachedCells::BottomLabel));
}

// A control gives its variable a value, which others show.
bool isLive(Cell& cell)
{
    const CellScope scope(cell);
    const auto isLiveBox = [](Box& box) { return box.is(BoxFlag::Dynamic) || box.is(BoxFlag::Control); };
    return FindInTree(scope.shown().boxTree(), isLiveBox) ||
           std::ranges::any_of(scope.shown().inlineCells(), [](Cell* inside) { return isLive(*inside); });
}

}

bool IsOutOfSight(Cell const& cell)
{
    return cell.isHidden || CellIsClosed(cell);
}

bool CopyShownCells(Clipboard const& all, Clipboard& shown)
{
    std::vector<Cell*> cells;
    for (Cell& cell : all.cells())
        if (!IsOutOfSight(cell))
            cells.push_back(&cell);
    if (cells.empty() || int(cells.size()) == all.cells().size())
        return false;
    shown.setCells(cells);
    return true;
}

bool IsForReaders(ClipboardFormat format)
{
    return format == RTF || format == PlainRTF || format == FormattedText || format == Text ||
           format == ClipboardFormat::PlainText;
}

std::string TextOfCells(Clipboard const& clipboard, std::string_view between, TextUse use, bool hasLabels)
{
    std::string text;
    bool isFirst = true;
    for (Cell& cell : clipboard.cells()) {
        if (IsGraphicsType(cell.type))
            continue;
        if (!std::exchange(isFirst, false))
            text += between;
        if (hasLabels && !cell.label.empty())
            text += ToUTF8(cell.label) + " ";
        if (isLive(cell))
            ValidateCell(cell); // which asks for its values
        std::u16string own = TextOfCell(cell, use);
        if (use == TextUse::Reading && !clipboard.holdsPiece())
            own = withLabels(cell, std::move(own));
        if (use == TextUse::Reading) // hardly a program ends its lines in all of these
            std::ranges::replace_if(
                own, [](char16_t c) { return IsLineSeparator(c, true); }, u'\n');
        text += ToUTF8(ExportedText(std::move(own), cell));
    }
    return text;
}

bool IsFormulaForKernel(Clipboard const& clipboard)
{
    EvaluationServices const& services = GetEvaluationServices();
    Cell* const cell = clipboard.cells().first();
    return clipboard.cells().size() == 1 && cell->type == CellType::Typeset &&
           (IsForCalculator(*cell) || services.kernelForCell(*cell)) &&
           (services.isTrusted(clipboard.notebook()) || !HoldsCode(*cell));
}

bool IsGraphicAlone(Cell& cell)
{
    const CellScope scope(cell);
    BoxDataBox const* const root = scope.shown().boxTree();
    return IsGraphicsType(cell.type) || (root && IsGraphicOutside(*root->content()));
}

std::vector<CountedRef<Sound>> SoundsOfCell(Cell& cell)
{
    const CellScope scope(cell);
    auto const* const picture = dynamic_cast<PictureContent const*>(&scope.shown());
    return picture ? picture->sounds() : std::vector<CountedRef<Sound>>();
}

std::optional<std::string> ExportForm::make(Clipboard const& clipboard, ExportUse use) const
{
    std::string made = WholeOrNothing([&] {
        if (write)
            return write(clipboard);
        const bool isForPaper = paper == Always || (paper == InFiles && use == ExportUse::File);
        return draw(DrawnCells(clipboard.notebook(), {.isForPaper = isForPaper}));
    });
    return made.empty() ? std::nullopt : std::optional(std::move(made));
}

ExportForm const* FindExportForm(ClipboardFormat format)
{
    auto const form = std::ranges::find(Forms, std::optional(format), &ExportForm::format);
    return form == std::end(Forms) ? nullptr : &*form;
}

ExportForm const* FindExportForm(ExchangeFormat flavor)
{
    auto const form = std::ranges::find(Forms, std::optional(flavor), &ExportForm::flavor);
    return form == std::end(Forms) ? nullptr : &*form;
}

ExportForm const* FindExportForm(std::string_view name)
{
    auto const form = std::ranges::find(Forms, name, &ExportForm::name);
    return name.empty() || form == std::end(Forms) ? nullptr : &*form;
}

std::optional<RenderedForm> RenderForm(Clipboard const& clipboard, ClipboardFormat format, ExportUse use)
{
    ExportForm const* const form = FindExportForm(format);
    if (!form || clipboard.isEmpty())
        return std::nullopt;
    std::optional<std::string> data = form->make(clipboard, use);
    return data ? std::optional(RenderedForm{form->flavor, std::move(*data)}) : std::nullopt;
}

std::vector<SavedForm> SavedForms()
{
    std::vector<SavedForm> forms;
    for (ExportForm const& form : Forms)
        if (form.offered == Files || form.offered == Both)
            forms.push_back({*form.format, *form.file});
    return forms;
}

std::vector<ClipboardFormat> CopiedForms()
{
    std::vector<ClipboardFormat> forms;
    for (ExportForm const& form : Forms)
        if (form.offered == Copies || form.offered == Both)
            forms.push_back(*form.format);
    return forms;
}

std::optional<SavedForm> SavedFormOf(ClipboardFormat format)
{
    ExportForm const* const form = FindExportForm(format);
    return form && form->file ? std::optional(SavedForm{format, *form->file}) : std::nullopt;
}

bool ConvertClipboard(Clipboard const& clipboard, Clipboard& converted, ClipboardFormat format)
{
    const std::optional<RenderedForm> form = RenderForm(clipboard, format);
    converted.clear(clipboard.notebook().origin);
    constexpr std::pair<ExchangeFormat, FileFormat> pictures[] = {
        {ExchangeFormat::PDF, FileFormat::PDF}, {ExchangeFormat::PostScript, FileFormat::EPS}};
    for (auto const& [flavor, fileFormat] : pictures)
        if (form && form->flavor == flavor)
            if (CellOwner picture = MakePictureCell(fileFormat, form->data, converted.notebook())) {
                converted.setCell(std::move(picture));
                return true;
            }
    if (!form || form->flavor != ExchangeFormat::Text) {
        ReportError(TextResource::nothingToSaveAs);
        return false;
    }
    converted.setPiece(MakePieceOfText(FromUTF8(form->data), converted.notebook()));
    return true;
}
