#include "Kernels/Conversions/ConvertedCells.h"

#include "Cells/CellStyles.h"
#include "Drawing/DrawingSurface.h"
#include "Drawing/NGraphics.h"
#include "Drawing/PageFile.h"
#include "Drawing/Port.h"
#include "Images/NBitmap.h"
#include "Kernels/Output/OutputCells.h"
#include "Kernels/Packets/PacketCall.h"
#include "Notebook/Clipboard/ClipboardCommands.h"
#include "Notebook/NoteSelection.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"

namespace {

constexpr int InfiniteWidth = -10000; // of a page: lines do not break

int pixels(FixCoord length)
{
    return (length + FixCoordsPerPoint - 1) / FixCoordsPerPoint;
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
        return;
    }
    if (Notebook* const around = call.place().notebook.get(); around && head != "Notebook") {
        content.notebook().setStyleDefinitions(around->getStyleDefinitions());
        content.notebook().setOwnStyle(around->ownStyle());
    }
    if (head != "Cell" && head != "Notebook" && !thing->isList())
        takeExpression(thing.get());
    else if (!content.setExpression(thing.get()) || content.isEmpty())
        throw NothingThere();
}

void ConvertedCells::takeExpression(ExprObject const* expression)
{
    const bool hasContext = expression->isCallOf("FEPrivate`WithContext", 2);
    CellHandle cell = MakeOutputCell({content.notebook(), nullptr},
                                     hasContext ? expression->part(2) : expression, "Output");
    if (!cell)
        throw PacketError{"The expression cannot be shown."};
    sCellStyle* style = SetCellStyleInt(cell->ownStyle(), CellStyleCommand::PageWidth, InfiniteWidth);
    if (hasContext && expression->text(1))
        style = SetCellStyleString(style, CellStyleCommand::CellContext, expression->text(1));
    SetOwnCellStyle(*cell, style);
    content.setCell(std::move(cell));
}

CellSheet const& ConvertedCells::sheet()
{
    if (!laidOut)
        laidOut.emplace(content.cells());
    return *laidOut;
}

NRect ConvertedCells::area()
{
    if (options.bounds)
        return *options.bounds;
    return options.area == ConversionOptions::Cells      ? sheet().cells
           : options.area == ConversionOptions::Elements ? sheet().elements
                                                         : sheet().contents;
}

FERef<NBitmap> ConvertedCells::draw()
{
    const NRect shown = area();
    const FERef<NBitmap> bitmap =
        shown.isEmpty() ? nullptr
                        : NBitmap::create(pixels(shown.width()), pixels(shown.height()), options.hasAlpha);
    if (!bitmap)
        return nullptr;
    if (options.hasAlpha)
        bitmap->pixels->clear({}, 0);
    const std::unique_ptr<NGraphics> graphics = CreateGraphics(nullptr, bitmap->pixels->getGWorld(), true);
    sheet().draw(*graphics, {shown.left, shown.top});
    graphics->flush();
    return bitmap;
}

std::string ConvertedCells::drawDocument(FileFormat format)
{
    const NRect shown = area();
    if (shown.isEmpty())
        return {};
    return DrawPage(format, {0, 0, shown.width(), shown.height()}, [&](NGraphics& graphics) {
        sheet().draw(graphics, {shown.left, shown.top});
    });
}
