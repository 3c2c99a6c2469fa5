#include "Kernels/Conversions/ConversionPackets.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Drawing/PostScript/PostScriptConverter.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/Text/CompressedData.h"
#include "Files/FileText.h"
#include "Files/WriteCell.h"
#include "Foundation/NData.h"
#include "Images/BitmapText.h"
#include "Images/ImageFiles.h"
#include "Kernels/Conversions/ConvertedCells.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Clipboard/ClipboardForms.h"
#include "Notebook/View/PageBreaks.h"
#include "Options/CellStyle.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

double inPoints(FixCoord length)
{
    return double(length) / FixCoordsPerPoint;
}

// Forms. Each gives bytes, none when it can't be made.

template <ClipboardFormat format>
std::string clipboardForm(ConvertedCells& cells)
{
    const std::optional<RenderedForm> form = RenderForm(cells.content, format);
    return form ? form->data : std::string();
}

std::string postScript(ConvertedCells& cells)
{
    return ConvertPDFToEPS(cells.drawDocument(FileFormat::PDF));
}

std::string pdf(ConvertedCells& cells)
{
    return cells.drawDocument(FileFormat::PDF);
}

std::string svg(ConvertedCells& cells)
{
    return cells.drawDocument(FileFormat::SVG);
}

std::string bitmapText(ConvertedCells& cells)
{
    constexpr int lineWidth = 60;
    const FERef<NBitmap> bitmap = cells.draw();
    return bitmap ? std::string(BitmapToText(bitmap.get(), lineWidth, false)->text()) : std::string();
}

template <bool isGray>
std::string pixmap(ConvertedCells& cells)
{
    const FERef<NBitmap> bitmap = cells.draw();
    return bitmap ? PortablePixmap(*bitmap, isGray) : std::string();
}

std::string gif(ConvertedCells& cells)
{
    const FERef<NBitmap> bitmap = cells.draw();
    const std::unique_ptr<NData> data = ExportBitmapToData(bitmap.get(), FileFormat::GIF);
    return data ? std::string(data->text()) : std::string();
}

constexpr struct Form
{
    std::string_view name;
    std::string (*make)(ConvertedCells&);
    enum Kind
    {
        Data,
        GraphicsData, // wrapped as such in long answers
        Characters
    } kind = Data;
    bool goesToFiles = false;
} Forms[] = {
    {"PostScript", postScript, Form::GraphicsData},
    {"PostScript2", postScript, Form::GraphicsData},
    {"SVG", svg, Form::Data, true},
    {"Bitmap", bitmapText, Form::GraphicsData},
    {"QGF", bitmapText},
    {"PPM", pixmap<false>, Form::Data, true},
    {"PGM", pixmap<true>, Form::Data, true},
    {"GIF", gif, Form::Data, true},
    {"NotebookString", clipboardForm<ClipboardFormat::NotebookExpression>},
    {"PDF", pdf, Form::Data, true},
    {"RTF", clipboardForm<ClipboardFormat::RTF>, Form::Data, true},
    {"InputForm", clipboardForm<ClipboardFormat::InputText>, Form::Characters},
    {"InputText", clipboardForm<ClipboardFormat::InputText>, Form::Characters},
    {"PlainText", clipboardForm<ClipboardFormat::PlainText>, Form::Characters},
    {"DefaultText", clipboardForm<ClipboardFormat::Text>, Form::Characters},
};

Form const& formNamed(std::string_view name)
{
    auto const* const form = std::ranges::find(Forms, name, &Form::name);
    if (form == std::end(Forms))
        throw NothingThere();
    return *form;
}

// Options.

// {{left, right}, {one end, the other end}}, in points.
std::optional<NRect> boundsOf(ExprObject const& value)
{
    if (!value.isListOf(2) || !value.part(1)->isListOf(2) || !value.part(2)->isListOf(2))
        return std::nullopt;
    const auto length = [&](int row, int column) {
        const double points = value.part(row)->partReal(column);
        return std::isnan(points)
                   ? FixCoord(0)
                   : FixCoord(std::clamp(points, -CoordinateLimit, CoordinateLimit) * FixCoordsPerPoint);
    };
    return NRect{length(1, 1), std::min(length(2, 1), length(2, 2)), length(1, 2),
                 std::max(length(2, 1), length(2, 2))};
}

template <class Value, std::size_t Count>
Value named(ExprObject const* word, std::pair<std::string_view, Value> const (&names)[Count], Value otherwise)
{
    const std::string_view text = word && word->text() ? word->text() : "";
    for (auto const& [name, value] : names)
        if (name == WithoutFrontEndContext(text))
            return value;
    return otherwise;
}

void readOptions(PacketCall const& call, ConversionOptions& options)
{
    options.isVerbose = call.option("Verbose", options.isVerbose);
    options.hasAlpha = call.option("AlphaChannel", false);
    options.isCompressed = call.option("DataCompression", false);
    options.isRotated = call.option("ImageRotated", false);
    options.colors = named<PixelColors>(
        call.option("ColorSpace"),
        {{"Hue", PixelColors::Hue}, {"CMYKColor", PixelColors::CMYK}, {"GrayLevel", PixelColors::Gray}},
        PixelColors::RGB);
    ExprObject const* const bounds = call.option("Bounds");
    options.area = named<ConversionOptions::Area>(bounds,
                                                  {{"CellBoundingBox", ConversionOptions::Cells},
                                                   {"CellElementsBoundingBox", ConversionOptions::Elements}},
                                                  ConversionOptions::Contents);
    if (bounds)
        options.bounds = boundsOf(*bounds);
}

// Answers.

ExprRef corners(NRect const& area)
{
    return MakeListExpr(MakeListExpr({inPoints(area.left), inPoints(area.top)}),
                        MakeListExpr({inPoints(area.right), inPoints(area.bottom)}));
}

ExprRef sides(NRect const& area)
{
    return MakeListExpr(MakeListExpr({inPoints(area.left), inPoints(area.right)}),
                        MakeListExpr({inPoints(area.top), inPoints(area.bottom)}));
}

ExprRef measures(ConvertedCells& cells)
{
    CellSheet const& sheet = cells.sheet();
    std::vector<ExprRef> rules = {SymbolRuleExpr("Baseline", MakeRealExpr(inPoints(sheet.baseline)))};
    const std::pair<char const*, NRect> areas[] = {{"CellBoundingBox", sheet.cells},
                                                   {"CellElementsBoundingBox", sheet.elements},
                                                   {"ContentsBoundingBox", sheet.contents},
                                                   {"ShrinkWrapBoundingBox", sheet.contents}};
    for (auto const& [name, area] : areas)
        if (!area.isEmpty())
            rules.push_back(SymbolRuleExpr(name, sides(area)));
    rules.push_back(NamedValueExpr("OutputBoundingBox", sides(cells.area())));
    return MakeListExpr(std::span(rules));
}

ExprRef answer(ConvertedCells& cells, ExprRef data)
{
    if (cells.options.isVerbose)
        return MakeListExpr(std::move(data), measures(cells));
    return MakeListExpr(std::move(data), corners(cells.area()),
                        MakeRealExpr(inPoints(cells.sheet().baseline)));
}

// The file is there as a whole, or as it was.
void writeFile(std::string const& path, std::string_view data)
{
    if (ReplaceFileText(path, data, false).error != 0)
        throw NothingThere();
}

ExprRef convert(ConvertedCells& cells, Form const& form, std::string const& path, bool isGraphicsData)
{
    const std::string data = form.make(cells);
    if (data.empty())
        throw NothingThere();
    if (!path.empty()) {
        writeFile(path, data);
        return answer(cells, TextExpr(path));
    }
    ExprRef given = form.kind == Form::Characters ? TextExpr(data) : BytesExpr(data);
    if (isGraphicsData)
        given = MakeFunctionExpr(
            "GraphicsData", MakeStringExpr(form.name.starts_with("PostScript") ? "PostScript" : "Bitmap"),
            std::move(given));
    return answer(cells, std::move(given));
}

template <bool isBitmap, bool isVerbose>
void convertTo(PacketCall& call)
{
    ConvertedCells cells(call);
    cells.options.isVerbose = isVerbose;
    readOptions(call, cells.options);
    call.reply(convert(cells, formNamed(isBitmap ? "Bitmap" : "PostScript"), {},
                       isBitmap || cells.options.isVerbose));
}

// Forms that are expressions.

ExprRef bitmapPacket(ConvertedCells& cells, std::string const& path)
{
    const FERef<NBitmap> bitmap = cells.draw();
    if (!bitmap)
        throw NothingThere();
    ConversionOptions const& options = cells.options;
    std::string pixels = PixelBytes(*bitmap, options.colors, options.hasAlpha);
    if (options.isCompressed)
        pixels = CompressBytes(pixels.data(), int(pixels.size()))->text();
    if (!path.empty()) {
        writeFile(path, pixels);
        return TextExpr(path);
    }
    constexpr char const* names[] = {"RGBColor", "Hue", "CMYKColor", "GrayLevel"};
    return MakeFunctionExpr("System`ConvertersDump`Bitmap", BytesExpr(pixels),
                            MakeListExpr({bitmap->pixels->width(), bitmap->pixels->height(),
                                          PixelChannels(options.colors, options.hasAlpha)}),
                            SymbolRuleExpr("ColorSpace", MakeSymbolExpr(names[int(options.colors)])),
                            SymbolRuleExpr("DataCompression", TruthExpr(options.isCompressed)));
}

ExprRef rasterData(ConvertedCells& cells)
{
    const FERef<NBitmap> bitmap = cells.draw();
    if (!bitmap)
        throw NothingThere();
    return answer(cells, RasterDataPacket(*bitmap, cells.options.isRotated));
}

ExprRef boundingBox(ConvertedCells& cells)
{
    if (cells.options.isVerbose)
        return measures(cells);
    return MakeListExpr(corners(cells.area()), MakeRealExpr(inPoints(cells.sheet().baseline)));
}

// ExportPacket[cells, "PDF", "~/one.pdf", options…]
void exportCells(PacketCall& call)
{
    ConvertedCells cells(call);
    const std::string name = call.text();
    const bool isBitmapPacket = name == "BitmapPacket";
    const bool isExpression = isBitmapPacket || name == "BoundingBox" || name == "RasterDataPacket";
    Form const* const form = isExpression ? nullptr : &formNamed(name);
    const bool takesFile = form ? form->goesToFiles : isBitmapPacket;
    const std::string path = takesFile && call.hasArgument() ? call.path() : std::string();
    readOptions(call, cells.options);
    call.reply(form                    ? convert(cells, *form, path, false)
               : isBitmapPacket        ? bitmapPacket(cells, path)
               : name == "BoundingBox" ? boundingBox(cells)
                                       : rasterData(cells));
}

// {{width, below the baseline, above it}}
void boundingBoxSize(PacketCall& call)
{
    ConvertedCells cells(call);
    readOptions(call, cells.options);
    if (cells.options.isVerbose)
        return call.reply(measures(cells));
    NRect const& contents = cells.sheet().contents;
    if (contents.right < contents.left) // nothing shows
        return call.reply(MakeListExpr(MakeListExpr({0., 0., 0.})));
    const FixCoord baseline = cells.sheet().baseline;
    call.reply(MakeListExpr(MakeListExpr(
        {inPoints(contents.width()), inPoints(baseline), inPoints(contents.height() - baseline)})));
}

// Where lines break in the first formula.

ExprRef sizeInFont(Box const& box)
{
    NoteFontMetrics const& metrics = MeasurementsOf(box.cstyle->font);
    const double em = metrics.emWidth, ex = metrics.xHeight;
    return MakeListExpr(MakeListExpr({0., box.width / em}),
                        MakeListExpr({-box.descent / ex, box.ascent / ex}));
}

ExprRef markedUp(Box const& box)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    box.writeMarkedUpFragmentToSynaptor(link.get(), 0, box.nChars, {});
    return ReadExprFromLink(link.get());
}

void lineBreaks(PacketCall& call)
{
    ConvertedCells cells(call);
    const std::string kind = call.text();
    if (kind != "SpanningCharacters" && kind != "All" && kind != "Box")
        throw NothingThere();
    cellRecord& cell = *cells.content.cells().first();
    LayoutCell(cell);
    const CellScope scope(cell);
    BoxDataBox const* const root = scope.shown().boxTree();
    if (!root)
        throw NothingThere();
    call.reply(kind == "Box" ? sizeInFont(*root) : markedUp(*root));
}

// The notebook's text, in which each cell that begins a page says so.
void pageBreaks(PacketCall& call)
{
    ConvertedCells cells(call);
    Notebook& notebook = cells.content.notebook();
    for (cellRecord& cell : notebook.cells)
        LayoutCell(cell);
    const PageBreaks pages(notebook, *notebook.cells.last());
    for (cellRecord& cell : notebook.cells)
        if (const std::span<FixCoord const> breaks = pages.in(cell); !breaks.empty() && breaks.front() == 0)
            SetOwnCellStyle(
                cell, SetCellStyleInt(cell.ownStyle(), CellStyleCommand::PageBreakAbove, OptionCode::True));
    notebook.setOwnStyle(SetCellStyleBool(notebook.ownStyle(), CellStyleCommand::ShowPageBreaks, true));
    PutFileOptions options;
    options.writesFileCache = options.copiesStored = false;
    call.reply(BytesExpr(WriteNotebookText(notebook, options)));
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::ConvertToPostScriptPacket, convertTo<false, false>, 1, true},
    {PacketCommand::ConvertToPostScriptPacket2, convertTo<false, false>, 1, true},
    {PacketCommand::VerboseConvertToPostScriptPacket, convertTo<false, true>, 1, true},
    {PacketCommand::ConvertToBitmapPacket, convertTo<true, false>, 1, true},
    {PacketCommand::VerboseConvertToBitmapPacket, convertTo<true, true>, 1, true},
    {PacketCommand::ExportPacket, exportCells, 2, true},
    {PacketCommand::GetLinebreakInformationPacket, lineBreaks, 2, true},
    {PacketCommand::GetPageBreakInformationPacket, pageBreaks, 1, true},
    {PacketCommand::GetBoundingBoxSizePacket, boundingBoxSize, 1, true},
};

}

void InitConversionPackets()
{
    AddPacketHandlers(Handlers);
}
