#include "Export/PrintingDialogs.h"

#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/NotebookDialog.h"
#include "Notebook/View/RulerUnits.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>

namespace {

using enum CellStyleCommand;

constexpr double LongestSide = 7200; // in points

std::u16string numberText(double number)
{
    char text[32];
    const int length = std::snprintf(text, sizeof text, "%.4f", number);
    return {text, text + length};
}

std::u16string lengthText(FixCoord length)
{
    return numberText(NoteRulerUnitsFromPoints(FixCoordToPoints(length), GetRulerUnit()));
}

std::optional<FixCoord> lengthIn(NoteDialog const& dialog, int field)
{
    const std::optional<double> number = dialog.numberIn(field);
    if (!number)
        return std::nullopt;
    const double points = NotePointsFromRulerUnits(*number, GetRulerUnit());
    return PointsToFixCoord(std::clamp(points, -LongestSide, LongestSide));
}

class PageSetup final : public NotebookDialog
{
public:
    explicit PageSetup(Notebook& notebook) : NotebookDialog(DialogID::PageSetup, notebook) {}

private:
    bool initFunction(bool, bool) override
    {
        sCellStyle const* const style = notebook->style();
        const NRect paper = GetNotebookPaperRect(style);
        const double scale = GetCellStyleDouble(style, PrintingOptionsMagnification);
        item(GetPageOrientation(style) ? PageSetupItem::Landscape : PageSetupItem::Upright).setValue(1);
        item(PageSetupItem::Width).setText(lengthText(paper.width()));
        item(PageSetupItem::Height).setText(lengthText(paper.height()));
        item(PageSetupItem::Scale).setText(numberText(100 * scale));
        return true;
    }

    bool keep(Notebook& changed) override
    {
        const std::optional<FixCoord> width = lengthIn(*this, PageSetupItem::Width);
        const std::optional<FixCoord> height = lengthIn(*this, PageSetupItem::Height);
        const std::optional<double> percent = numberIn(PageSetupItem::Scale);
        if (!width || *width <= 0)
            return refuse(PageSetupItem::Width);
        if (!height || *height <= 0)
            return refuse(PageSetupItem::Height);
        if (!percent || *percent < 1 || *percent > 1000)
            return refuse(PageSetupItem::Scale);
        const NRect before = GetNotebookPaperRect(changed.style());
        const bool isLandscape = item(PageSetupItem::Landscape).value() != 0;
        sCellStyle* style = SetCellStyleBool(changed.ownStyle(), PaperOrientation, isLandscape);
        // The paper's own size follows its orientation until the user asks for another one.
        if (std::abs(*width - before.width()) > 1 || std::abs(*height - before.height()) > 1)
            style = SetCellStylePoint(style, PrintingOptionsPageSize, {*width, *height});
        changed.setOwnStyle(SetCellStyleDouble(style, PrintingOptionsMagnification, *percent / 100));
        changed.markOptionsChanged();
        return true;
    }
};

constexpr struct
{
    int item;
    CellStyleCommand option;
} Switches[] = {{PrintingOptionsItem::CellBrackets, PrintingOptionsPrintCellBrackets},
                {PrintingOptionsItem::SeveralPages, PrintingOptionsPrintMultipleHorizontalPages},
                {PrintingOptionsItem::RegistrationMarks, PrintingOptionsPrintRegistrationMarks}};

constexpr struct
{
    int item;
    FixCoord NRect::*side;
} Margins[] = {{PrintingOptionsItem::LeftMargin, &NRect::left},
               {PrintingOptionsItem::TopMargin, &NRect::top},
               {PrintingOptionsItem::RightMargin, &NRect::right},
               {PrintingOptionsItem::BottomMargin, &NRect::bottom}};

class PrintingOptions final : public NotebookDialog
{
public:
    explicit PrintingOptions(Notebook& notebook) : NotebookDialog(DialogID::PrintingOptions, notebook) {}

private:
    bool initFunction(bool, bool) override
    {
        sCellStyle const* const style = notebook->style();
        for (auto const& [number, option] : Switches)
            item(number).setValue(GetCellStyleBool(style, option));
        NRect const& margins = GetCellStyleRect(style, PrintingOptionsPrintingMargins);
        for (auto const& [number, side] : Margins)
            item(number).setText(lengthText(margins.*side));
        const int unit = GetCellStyleInt(GetGlobalCellStyle(), RulerUnits);
        item(PrintingOptionsItem::Unit)
            .setText(NString(CommandKeywordFromValue(NMenuCommand::RulerUnits, unit)));
        editItem(PrintingOptionsItem::LeftMargin);
        return true;
    }

    bool keep(Notebook& changed) override
    {
        NRect margins = EmptyRect;
        for (auto const& [number, side] : Margins) {
            const std::optional<FixCoord> length = lengthIn(*this, number);
            if (!length)
                return refuse(number);
            margins.*side = *length;
        }
        const NRect paper = GetNotebookPaperRect(changed.style());
        const bool isTooWide = margins.left + margins.right >= paper.width();
        if (isTooWide || margins.top + margins.bottom >= paper.height()) {
            ReportError(isTooWide ? TextResource::marginsTooWide : TextResource::marginsTooHigh);
            return refuse(isTooWide ? PrintingOptionsItem::LeftMargin : PrintingOptionsItem::TopMargin);
        }
        sCellStyle* style = SetCellStyleRect(changed.ownStyle(), PrintingOptionsPrintingMargins, margins);
        for (auto const& [number, option] : Switches)
            style = SetCellStyleBool(style, option, item(number).value() != 0);
        changed.setOwnStyle(style);
        changed.markOptionsChanged();
        return true;
    }
};

}

bool OpenPageSetup(Notebook& notebook)
{
    return RunNotebookDialog<PageSetup>(notebook);
}

bool OpenPrintingOptions(Notebook& notebook)
{
    return RunNotebookDialog<PrintingOptions>(notebook);
}
