#include "Cells/Pictures/EPSCell.h"

#include "Boxes/HarmlessContent.h"
#include "Cells/CellCode.h"
#include "Cells/Pictures/PictureContent.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Files/ReadCell.h"
#include "Foundation/ByteArray.h"
#include "Images/ImageFiles.h"
#include "Notebook/Clipboard/ForeignContent.h"
#include "PostScript/EPSHeader.h"
#include "PostScript/PlotPicture.h"
#include "Resources/FileFormats.h"
#include "Synaptor/Handles.h"

CellOwner ReadCarriedCell(std::string_view text, Notebook& notebook)
{
    const ExprRef expression = text.empty() ? nullptr : ParseStringToExpr(text);
    if (!expression || !expression->hasHead("Cell") || !IsHarmless(*expression))
        return nullptr;
    const SYLinkHandle link(SYLoopbackOpen(ExprLinkEnvironment()));
    expression->putToLink(link.get());
    CellOwner cell = ReadCellFromExpression(link.get(), notebook);
    if (!cell || !IsContentPlainToSee(*cell))
        return nullptr;
    DropOptions(*cell);
    return cell;
}

CellOwner MakeCellFromEPS(std::string_view bytes, Notebook& notebook)
{
    std::optional<EPSFile> file = ReadEPSFile(bytes);
    if (!file || file->postScript.empty())
        return nullptr;
    if (CellOwner cell =
            ReadCarriedCell(EmbeddedPostScriptComment(file->postScript, CarriedCellName), notebook))
        return cell;
    if (IsPlotText(file->postScript)) {
        StripType1Fonts(file->postScript);
        TrimPostScript(file->postScript);
    }
    CellOwner cell = NewPictureCell(CellType::PostScript, notebook);
    cell->content =
        std::make_unique<PictureContent>(*cell, PictureDataExpression("PostScript", file->postScript));
    // What the file shows where no PostScript can be run.
    const ByteArray preview(file->tiffPreview);
    KeepPictureOf(*cell, file->tiffPreview.empty() ? nullptr : ImportBitmapFromData(&preview));
    return cell;
}
