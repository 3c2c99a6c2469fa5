#include "Kernels/Conversions/ConvertedCells.h"

#include "Cells/CellStyles.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Kernels/Output/OutputCells.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/NotebookSelection.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <cmath>

namespace {

template <class Value, std::size_t Count>
Value named(ExprObject const* word, std::pair<std::string_view, Value> const (&names)[Count], Value otherwise)
{
    const std::string_view text = word && word->text() ? word->text() : "";
    for (auto const& [name, value] : names)
        if (name == WithoutFrontEndContext(text))
            return value;
    return otherwise;
}

// {{left, right}, {one end, the other end}}, in points.
std::optional<Rect> boundsOf(ExprObject const& value)
{
    if (!value.isListOf(2) || !value.part(1)->isListOf(2) || !value.part(2)->isListOf(2))
        return std::nullopt;
    const auto length = [&](int row, int column) {
        const double points = value.part(row)->partReal(column);
        return std::isnan(points)
                   ? FixCoord(0)
                   : FixCoord(std::lround(std::clamp(points, -CoordinateLimit, CoordinateLimit) *
                                          FixCoordsPerPoint));
    };
    return Rect{length(1, 1), std::min(length(2, 1), length(2, 2)), length(1, 2),
                std::max(length(2, 1), length(2, 2))};
}

// Automatic is the colour behind the cells.
std::optional<RGBColor> colorOf(ExprObject const& value, CellStyle const* style)
{
    const auto component = [&](int place) {
        return std::uint16_t(std::clamp(value.partReal(place), 0.0, 1.0) * 65535);
    };
    RGBColor color;
    if (value.isSymbolOrString() && value.text() == std::string_view("Automatic"))
        return GetFontBackground(style->font, color) ? color : RGBColor{0xFFFF, 0xFFFF, 0xFFFF};
    if (value.isCallOf("RGBColor", 3))
        return RGBColor{component(1), component(2), component(3)};
    if (value.isCallOf("GrayLevel", 1))
        return RGBColor{component(1), component(1), component(1)};
    return std::nullopt;
}

std::string textOf(ExprObject const* value)
{
    return value && value->isString() ? ToUTF8(DecodeLinkText(value->text())) : std::string();
}

std::optional<RunningConverter> converterOf(PacketCall const& call)
{
    RunningConverter converter;
    converter.name = textOf(call.option("LinkName"));
    if (converter.name.empty())
        return std::nullopt;
    converter.linkWords = {"-linkmode", "connect", "-linkname", converter.name};
    for (auto const& [word, option] : {std::pair("-linkhost", "LinkHost"), {"-linkprotocol", "LinkProtocol"}})
        if (std::string text = textOf(call.option(option)); !text.empty())
            converter.linkWords.insert(converter.linkWords.end(), {word, std::move(text)});
    ExprObject const* const function = call.option("FunctionOrdinal");
    if (function && function->isMachineInteger())
        converter.function = function->integerValue();
    ExprObject const* const options = call.option("ConversionOptions");
    converter.options =
        options && options->isList() ? ExprRef(options) : MakeListExpr(std::span<ExprRef const>());
    return converter;
}

}

ConvertedCells::ConvertedCells(PacketCall& call)
{
    const ExprRef thing = call.argument();
    if (thing->isAtom() || !thing->head()->isSymbol())
        throw NothingThere();
    const std::string_view head = WithoutFrontEndContext(thing->head()->text());
    if (head == "NotebookObject" || head == "NotebookSelection") {
        const FoundNotebook found = FindNotebookOf(thing.get(), call);
        if (!found.notebook || SelectedCells(*found.notebook).empty() ||
            !CopySelection(*found.notebook, content))
            throw NothingThere();
    } else {
        if (Notebook* const around = call.place().notebook.get(); around && head != "Notebook") {
            content.clear(around->origin);
            content.notebook().setStyleDefinitions(around->getStyleDefinitions());
            content.notebook().setOwnStyle(around->ownStyle());
        }
        if (head != "Cell" && head != "Notebook" && !thing->isList())
            takeExpression(thing.get());
        else
            content.setExpression(thing.get());
    }
    settings.showsBrackets = content.cells().size() > 1;
}

void ConvertedCells::takeExpression(ExprObject const* expression)
{
    const bool hasContext = expression->isCallOf("FEPrivate`WithContext", 2);
    CellOwner cell = MakeOutputCell({content.notebook(), nullptr},
                                    hasContext ? expression->part(2) : expression, "Output");
    if (!cell)
        throw PacketError{"The expression cannot be shown."};
    CellStyle* style = SetCellStyleInt(cell->ownStyle(), StyleOption::PageWidth, int(PageWidth::Infinity));
    if (hasContext && expression->text(1))
        style = SetCellStyleString(style, StyleOption::CellContext, expression->text(1));
    SetOwnCellStyle(*cell, style);
    content.setCell(std::move(cell));
}

void ConvertedCells::readOptions(PacketCall const& call)
{
    isVerbose = call.option("Verbose", isVerbose);
    isCompressed = call.option("DataCompression", false);
    isRotated = call.option("ImageRotated", false);
    hasStripes = call.option("StripeOutputFile", false);
    hasWholeLineHeights = call.option("IntegerLineheights", true);
    colors = named<PixelColors>(
        call.option("ColorSpace"),
        {{"Hue", PixelColors::Hue}, {"CMYKColor", PixelColors::CMYK}, {"GrayLevel", PixelColors::Gray}},
        PixelColors::RGB);
    settings.hasAlpha = call.option("AlphaChannel", false);
    settings.isInterlaced = call.option("Interlaced", false);
    settings.look =
        call.option("PrintingEnvironment", isForPaper) ? DocumentLook::Paper : DocumentLook::Window;
    settings.showsBrackets = call.option("ShowCellBracket", settings.showsBrackets);
    if (ExprObject const* const color = call.option("TransparentColor"))
        settings.transparentColor = colorOf(*color, content.notebook().style());
    ExprObject const* const bounds = call.option("Bounds");
    settings.area = named<ExportSettings::Area>(
        bounds,
        {{"CellBoundingBox", ExportSettings::Cells}, {"CellElementsBoundingBox", ExportSettings::Elements}},
        ExportSettings::Contents);
    converter = converterOf(call);
    if (bounds)
        settings.bounds = boundsOf(*bounds);
}

DrawnCells& ConvertedCells::drawn()
{
    if (!copy)
        copy.emplace(content.notebook(), settings);
    return *copy;
}
