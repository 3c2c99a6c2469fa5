#include "Kernels/Conversions/ConversionPackets.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/Writing/BoxWriters.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellLayout.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Drawing/PostScript/PostScriptGraphics.h"
#include "Export/ExportForms.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/Text/CompressedData.h"
#include "Files/FileText.h"
#include "Files/WriteCell.h"
#include "Foundation/ByteArray.h"
#include "Images/Bitmap.h"
#include "Images/RasterData.h"
#include "Kernels/Conversions/ConvertedCells.h"
#include "Kernels/Conversions/Converters.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/View/PageBreaks.h"
#include "Options/CellStyle.h"
#include "Options/Font.h"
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

// Answers.

ExprRef corners(Rect const& area)
{
    return MakeListExpr(MakeListExpr({inPoints(area.left), inPoints(area.top)}),
                        MakeListExpr({inPoints(area.right), inPoints(area.bottom)}));
}

ExprRef sides(Rect const& area)
{
    return MakeListExpr(MakeListExpr({inPoints(area.left), inPoints(area.right)}),
                        MakeListExpr({inPoints(area.top), inPoints(area.bottom)}));
}

// With what is drawn there, unless only the layout matters.
ExprRef measures(ConvertedCells& cells, bool isDrawn = true)
{
    DrawnCells const& drawn = cells.drawn();
    PlacedCells const& sheet = drawn.measures();
    const DrawnCells::Ink ink = isDrawn ? drawn.ink() : DrawnCells::Ink();
    Rect shrunk = sheet.contents;
    if (!ink.bounds.isEmpty())
        shrunk.unionWith(ink.bounds);
    std::vector<ExprRef> rules = {SymbolRuleExpr("Baseline", MakeRealExpr(inPoints(sheet.baseline)))};
    if (isDrawn)
        rules.push_back(NamedValueExpr(
            "Regions", ink.regions.size() == 1 ? ink.regions.front() : MakeListExpr(std::span(ink.regions))));
    const std::pair<char const*, Rect> areas[] = {{"CellBoundingBox", sheet.cells},
                                                  {"CellElementsBoundingBox", sheet.elements},
                                                  {"ContentsBoundingBox", sheet.contents},
                                                  {"ShrinkWrapBoundingBox", shrunk}};
    for (auto const& [name, area] : areas)
        if (!area.isEmpty())
            rules.push_back(SymbolRuleExpr(name, sides(area)));
    rules.push_back(NamedValueExpr("OutputBoundingBox", sides(drawn.area())));
    return MakeListExpr(std::span(rules));
}

ExprRef answer(ConvertedCells& cells, ExprRef data)
{
    if (cells.isVerbose)
        return MakeListExpr(std::move(data), measures(cells));
    return MakeListExpr(std::move(data), corners(cells.drawn().area()),
                        MakeRealExpr(inPoints(cells.drawn().measures().baseline)));
}

// The file is there as a whole, or as it was.
void writeFile(std::string const& path, std::string_view data)
{
    if (ReplaceFileText(path, data, false).error != 0)
        throw NothingThere();
}

// Forms that are bytes.

enum class AnswerKind
{
    Data,
    GraphicsData, // wrapped as such where all is told
    Characters
};
constexpr struct KernelForm
{
    std::string_view name;
    AnswerKind kind = AnswerKind::Data;
    bool goesToFiles = false;
} KernelForms[] = {
    {"PostScript", AnswerKind::GraphicsData},
    {"PostScript2", AnswerKind::GraphicsData},
    {"Bitmap", AnswerKind::GraphicsData},
    {"QGF", AnswerKind::GraphicsData},
    {"InputForm"},
    {"NotebookString"},
    {"SVG", AnswerKind::Data, true},
    {"PDF", AnswerKind::Data, true},
    {"RTF", AnswerKind::Data, true},
    {"GIF", AnswerKind::Data, true},
    {"PICT", AnswerKind::Data, true},
    {"PPM", AnswerKind::Data, true},
    {"PGM", AnswerKind::Data, true},
    {"InputText", AnswerKind::Characters},
    {"PlainText", AnswerKind::Characters},
    {"DefaultText", AnswerKind::Characters},
};

KernelForm const& formNamed(std::string_view name)
{
    auto const* const form = std::ranges::find(KernelForms, name, &KernelForm::name);
    if (form == std::end(KernelForms))
        throw NothingThere();
    return *form;
}

bool isPostScript(KernelForm const& form)
{
    return form.name.starts_with("PostScript");
}

// Where all is told, PostScript is a picture that stands alone.
std::string bytesOf(ConvertedCells& cells, KernelForm const& kernelForm)
{
    ExportForm const& form = *FindExportForm(kernelForm.name);
    if (form.write)
        return form.write(cells.content);
    return cells.isVerbose && isPostScript(kernelForm)
               ? cells.drawn().writtenBy(PostScriptGraphics(nullptr, PostScriptOutput::Picture))
               : form.draw(cells.drawn());
}

ExprRef convert(ConvertedCells& cells, KernelForm const& form, std::string const& path, bool isWrapped)
{
    const std::string data = bytesOf(cells, form);
    if (data.empty())
        throw NothingThere();
    if (!path.empty()) {
        writeFile(path, data);
        return answer(cells, TextExpr(path));
    }
    ExprRef given = form.kind == AnswerKind::Characters ? TextExpr(data) : BytesExpr(data);
    if (isWrapped && form.kind == AnswerKind::GraphicsData)
        given = MakeFunctionExpr("GraphicsData", MakeStringExpr(isPostScript(form) ? "PostScript" : "Bitmap"),
                                 std::move(given));
    return answer(cells, std::move(given));
}

// A picture for each line of the one cell.
ExprRef convertLines(ConvertedCells& cells, KernelForm const& form)
{
    Cell& cell = *cells.content.cells().first();
    if (cells.hasWholeLineHeights)
        SetOwnCellStyle(
            cell, CellStyleWithFont(cell.ownStyle(), SetFontIntegerLineHeights(cell.ownStyle()->font, true)));
    DrawnCells& drawn = cells.drawn();
    const Rect all = drawn.measures().contents;
    const std::vector<FixCoord> places = cells.content.cells().size() == 1
                                             ? CellScope(drawn.firstCell()).shown().pageBreaks()
                                             : std::vector<FixCoord>();
    const std::size_t lines = places.empty() ? 0 : places.size() - 1; // the last place is the end
    if (lines < 2)
        return convert(cells, form, {}, cells.isVerbose);
    std::vector<ExprRef> stripes;
    for (std::size_t line = 0; line < lines; ++line) {
        drawn.settings.bounds =
            Rect{all.left, places[line], all.right, line + 1 < lines ? places[line + 1] : all.bottom};
        stripes.push_back(convert(cells, form, {}, cells.isVerbose));
    }
    return MakeListExpr(std::span(stripes));
}

void convertTo(PacketCall& call, char const* name, bool isVerbose, bool isWrapped)
{
    ConvertedCells cells(call);
    KernelForm const& form = formNamed(name);
    cells.isVerbose = isVerbose;
    cells.isForPaper = isPostScript(form);
    cells.readOptions(call);
    if (cells.content.isEmpty())
        throw NothingThere();
    call.reply(cells.hasStripes && isPostScript(form)
                   ? convertLines(cells, form)
                   : convert(cells, form, {}, isWrapped || cells.isVerbose));
}

template <bool isVerbose>
void convertToPostScript(PacketCall& call)
{
    convertTo(call, "PostScript", isVerbose, false);
}
void convertToPostScript2(PacketCall& call)
{
    convertTo(call, "PostScript2", false, false);
}
template <bool isVerbose>
void convertToBitmap(PacketCall& call)
{
    convertTo(call, "Bitmap", isVerbose, true);
}

// Forms that are expressions.

ExprRef bitmapPacket(ConvertedCells& cells, std::string const& path)
{
    const CountedRef<Bitmap> bitmap = cells.drawn().bitmap();
    if (!bitmap)
        throw NothingThere();
    const bool hasAlpha = cells.settings.hasAlpha;
    std::string pixels = PixelBytes(*bitmap, cells.colors, hasAlpha);
    if (cells.isCompressed)
        pixels = CompressBytes(pixels.data(), int(pixels.size()))->text();
    if (!path.empty()) {
        writeFile(path, pixels);
        return TextExpr(path);
    }
    constexpr char const* names[] = {"RGBColor", "Hue", "CMYKColor", "GrayLevel"};
    ExprRef packet = MakeFunctionExpr("System`ConvertersDump`Bitmap", BytesExpr(pixels),
                                      MakeListExpr({bitmap->pixels->width(), bitmap->pixels->height(),
                                                    PixelChannels(cells.colors, hasAlpha)}),
                                      SymbolRuleExpr("ColorSpace", MakeSymbolExpr(names[int(cells.colors)])),
                                      SymbolRuleExpr("DataCompression", TruthExpr(cells.isCompressed)));
    return cells.isVerbose ? answer(cells, std::move(packet)) : packet;
}

// Into the file, by a program that runs already.
ExprRef sendToConverter(ConvertedCells& cells, ExprRef packet, std::string const& path)
{
    RunningConverter const& converter = *cells.converter;
    const bool isSent =
        !path.empty() && converter.function >= 0 &&
        SendToRunningConverter(converter.linkWords, converter.function,
                               MakeListExpr(BytesExpr(path), std::move(packet), converter.options));
    if (!isSent)
        throw NothingThere();
    return answer(cells, TextExpr(converter.name));
}

ExprRef rasterData(ConvertedCells& cells, std::string const& path)
{
    const CountedRef<Bitmap> bitmap = cells.settings.hasAlpha ? nullptr : cells.drawn().bitmap();
    if (!bitmap)
        throw NothingThere();
    const ExprRef packet = RasterDataPacket(*bitmap, cells.isRotated);
    if (cells.converter)
        return sendToConverter(cells, packet, path);
    if (path.empty())
        return answer(cells, packet);
    writeFile(path, RasterDataText(*packet));
    return answer(cells, TextExpr(path));
}

ExprRef boundingBox(ConvertedCells& cells, std::string const&)
{
    if (cells.isVerbose)
        return measures(cells);
    return MakeListExpr(corners(cells.drawn().area()),
                        MakeRealExpr(inPoints(cells.drawn().measures().baseline)));
}

constexpr struct
{
    std::string_view name;
    ExprRef (*make)(ConvertedCells&, std::string const& path);
    bool goesToFiles;
} ExpressionForms[] = {{"BitmapPacket", bitmapPacket, true},
                       {"RasterDataPacket", rasterData, true},
                       {"BoundingBox", boundingBox, false}};

// ExportPacket[cells, "PDF", "~/one.pdf", options…]
void exportCells(PacketCall& call)
{
    ConvertedCells cells(call);
    const std::string name = call.text();
    const auto pathIf = [&](bool goesToFiles) {
        return goesToFiles && call.hasArgument() ? call.path() : std::string();
    };
    if (cells.content.isEmpty() && name != "NotebookString")
        throw NothingThere();
    for (auto const& form : ExpressionForms)
        if (form.name == name) {
            const std::string path = pathIf(form.goesToFiles);
            cells.readOptions(call);
            return call.reply(form.make(cells, path));
        }
    KernelForm const& form = formNamed(name);
    const std::string path = pathIf(form.goesToFiles);
    cells.isForPaper = FindExportForm(name)->paper != PaperLook::Never;
    cells.readOptions(call);
    call.reply(cells.hasStripes && isPostScript(form) ? convertLines(cells, form)
                                                      : convert(cells, form, path, cells.isVerbose));
}

// {{width, below the baseline, above it}}
void boundingBoxSize(PacketCall& call)
{
    ConvertedCells cells(call);
    cells.readOptions(call);
    if (cells.content.isEmpty())
        throw NothingThere();
    if (cells.isVerbose)
        return call.reply(measures(cells, false));
    PlacedCells const& sheet = cells.drawn().measures();
    Rect const& contents = sheet.contents;
    if (contents.right < contents.left) // nothing shows
        return call.reply(MakeListExpr(MakeListExpr({0., 0., 0.})));
    const FixCoord baseline = sheet.baseline;
    call.reply(MakeListExpr(MakeListExpr(
        {inPoints(contents.width()), inPoints(baseline), inPoints(contents.height() - baseline)})));
}

// Where lines break in the first formula.

ExprRef sizeInFont(Box const& box)
{
    FontMetrics const& metrics = MeasurementsOf(box.resolvedStyle->font);
    const double em = metrics.emWidth, ex = metrics.xHeight;
    return MakeListExpr(MakeListExpr({0., box.width / em}),
                        MakeListExpr({-box.descent / ex, box.ascent / ex}));
}

ExprRef markedUp(Box const& box)
{
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    box.writeFragmentToLink(link.get(), 0, box.characterCount, {});
    return ReadExprFromLink(link.get());
}

void lineBreaks(PacketCall& call)
{
    ConvertedCells cells(call);
    const std::string kind = call.text();
    if (kind != "SpanningCharacters" && kind != "All" && kind != "Box")
        throw NothingThere();
    if (cells.content.isEmpty())
        throw NothingThere();
    Cell& cell = *cells.content.cells().first();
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
    if (cells.content.isEmpty())
        throw NothingThere();
    Notebook& notebook = cells.content.notebook();
    for (Cell& cell : notebook.cells)
        LayoutCell(cell);
    const PageBreaks pages(notebook, *notebook.cells.last());
    for (Cell& cell : notebook.cells)
        if (const std::span<FixCoord const> breaks = pages.in(cell); !breaks.empty() && breaks.front() == 0)
            SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), StyleOption::PageBreakAbove, true));
    notebook.setOwnStyle(SetCellStyleBool(notebook.ownStyle(), StyleOption::ShowPageBreaks, true));
    WritingOptions options;
    options.writesFileOutlineCache = options.copiesStored = false;
    call.reply(BytesExpr(WriteNotebookText(notebook, options)));
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::ConvertToPostScriptPacket, convertToPostScript<false>, 1, true},
    {PacketCommand::ConvertToPostScriptPacket2, convertToPostScript2, 1, true},
    {PacketCommand::VerboseConvertToPostScriptPacket, convertToPostScript<true>, 1, true},
    {PacketCommand::ConvertToBitmapPacket, convertToBitmap<false>, 1, true},
    {PacketCommand::VerboseConvertToBitmapPacket, convertToBitmap<true>, 1, true},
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
