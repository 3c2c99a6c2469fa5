#include "Cells/Styled/CellTextForm.h"

#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/Styled/TextExpressions.h"
#include "Drawing/Fonts/CompositeFont.h"
#include "Drawing/Fonts/TextDrawing.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/TextStream.h"
#include "Notebook/CellGroups.h"
#include "Notebook/Notebook.h"
#include "Options/GlobalStyles.h"
#include "Synaptor/Handles.h"

#include <algorithm>

namespace {

// As many characters as stand side by side in the window.
int lineWidth(Cell const& cell)
{
    constexpr int least = 30, usual = 78, room = 3;
    const FixCoord character = GetWidthOfString(GetCompositeFont(cell.style()->font), u"x");
    return character > 0 ? std::max(cell.notebook().cellAreaWidth() / character - room, least) : usual;
}

std::string sourceOf(CellContent const* form)
{
    return WriteToText({}, [&](TextStream* stream) {
        if (form)
            WriteUnicodeToTextStream(stream, form->asText(TextUse::Input));
    });
}

SYLinkHandle parse(std::string_view source, ParserOffsets& offsets)
{
    SYLink* link = nullptr;
    ParseTextToLink(source, ParseMode::All, &offsets, &link);
    return SYLinkHandle(link);
}

void takeOver(Cell& cell, Cell const& read)
{
    cell.type = read.type;
    cell.styleName = read.styleName;
    cell.setOwnStyle(read.ownStyle());
    cell.label = read.label;
    cell.tags = read.tags;
    cell.cellID = read.cellID;
    cell.content = read.content->duplicate(cell);
    cell.stored = {}; // the options beside the text may be others
    cell.forgetStyle();
}

// Nothing can be selected in the other form any more, nor in cells inside of it.
void selectWhole(Cell& cell)
{
    NotebookSelection const& selection = cell.notebook().selection;
    Cell* const selected = selection.anchorCell;
    const bool isInside = selected && &OutermostCell(*selected) == &cell;
    if (isInside && (selection.content || selected != &cell))
        SelectGap(cell.notebook(), cell, NotebookSelection::OnCell);
}

}

std::unique_ptr<CellContent> MakeTextForm(Cell& cell, std::string_view bytes)
{
    std::u16string characters;
    for (const char byte : bytes)
        characters.push_back(static_cast<unsigned char>(byte));
    return std::make_unique<TextContent>(
        cell, StyledText(std::move(characters), {nullptr, CellStyleWithNothingSet(GetBaseCellStyle())}));
}

std::unique_ptr<CellContent> MakeTextForm(Cell& cell, ExprObject const& styledText)
{
    return std::make_unique<TextContent>(cell, ReadTextExpression(&styledText, cell.notebook()));
}

bool ReadCellFromTextForm(Cell& cell)
{
    ParserOffsets offsets;
    const SYLinkHandle link = parse(sourceOf(cell.textForm.get()), offsets);
    const CellOwner read = link ? ReadCellFromExpression(link.get(), cell.notebook()) : nullptr;
    if (!read || !read->content)
        return false;
    takeOver(cell, *read);
    return true;
}

void ShowCellAsText(Cell& cell, bool asText)
{
    const CellScope scope(cell);
    if (asText == bool(cell.textForm))
        return;
    if (asText) {
        WritingOptions options;
        options.copiesStored = false;
        options.isShownInCell = true;
        options.lineWidth = lineWidth(cell);
        selectWhole(cell);
        cell.textForm = MakeTextForm(cell, WriteCellText(cell, options));
    } else {
        if (!cell.content && !ReadCellFromTextForm(cell)) {
            const std::string source = sourceOf(cell.textForm.get());
            ParserOffsets offsets;
            if (!parse(source, offsets))
                TellOfReading({.remarks = {CellSyntaxError(source, offsets)}});
            return;
        }
        selectWhole(cell);
        cell.textForm.reset();
    }
    cell.isNative = !asText;
    CellChanged(cell, CellChange::Options);
}
