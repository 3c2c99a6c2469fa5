#include "Export/PrintingDialogs.h"

#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/RulerUnits.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/NoteDialog.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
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

// Nothing for what is no number.
std::optional<double> numberOf(MacControl const& field)
{
    const std::string text = field.text().toUTF8();
    char* end = nullptr;
    const double number = std::strtod(text.c_str(), &end);
    const bool isNumber = end != text.c_str() && std::isfinite(number) &&
                          std::string_view(end).find_first_not_of(' ') == std::string_view::npos;
    return isNumber ? std::optional(number) : std::nullopt;
}

std::u16string lengthText(FixCoord length)
{
    return numberText(NoteRulerUnitsFromPoints(FixCoordToPoints(length), GetRulerUnit()));
}

std::optional<FixCoord> lengthOf(MacControl const& field)
{
    const std::optional<double> number = numberOf(field);
    if (!number)
        return std::nullopt;
    const double points = NotePointsFromRulerUnits(*number, GetRulerUnit());
    return PointsToFixCoord(std::clamp(points, -LongestSide, LongestSide));
}

// Closes when the choices can be used; a field that makes no sense gets the caret.
class PrintingDialog : public NoteDialog
{
public:
    PrintingDialog(DialogID id, Notebook& notebook) : NoteDialog(id), notebook(notebook) {}

protected:
    bool itemsFunction(int used, bool) override
    {
        constexpr int ok = 1, cancel = 2;
        if (used == ok)
            return !notebook || keep(*notebook);
        return used == cancel || used == CancelItem;
    }
    virtual bool keep(Notebook& notebook) = 0;
    bool refuse(int field)
    {
        setFocus(&item(field));
        return false;
    }

    LiveRef<Notebook> const notebook;
};

class PageSetup final : public PrintingDialog
{
public:
    explicit PageSetup(Notebook& notebook) : PrintingDialog(DialogID::PageSetup, notebook) {}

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
        const std::optional<FixCoord> width = lengthOf(item(PageSetupItem::Width));
        const std::optional<FixCoord> height = lengthOf(item(PageSetupItem::Height));
        const std::optional<double> percent = numberOf(item(PageSetupItem::Scale));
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

class PrintingOptions final : public PrintingDialog
{
public:
    explicit PrintingOptions(Notebook& notebook) : PrintingDialog(DialogID::PrintingOptions, notebook) {}

private:
    bool initFunction(bool, bool) override
    {
        sCellStyle const* const style = notebook->style();
        for (auto const& [number, option] : Switches)
            item(number).setValue(GetCellStyleBool(style, option));
        NRect const& margins = GetCellStyleRect(style, PrintingOptionsPrintingMargins);
        for (auto const& [number, side] : Margins)
            item(number).setText(lengthText(margins.*side));
        setFocus(&item(PrintingOptionsItem::LeftMargin));
        return true;
    }

    bool keep(Notebook& changed) override
    {
        NRect margins = EmptyRect;
        for (auto const& [number, side] : Margins) {
            const std::optional<FixCoord> length = lengthOf(item(number));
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

template <class Dialog>
bool open(Notebook& notebook)
{
    const auto dialog = FERef<Dialog>::make(notebook);
    if (!NoteDialog::create(dialog, {.owner = notebook.window(), .isShown = false}))
        return false;
    dialog->runModal();
    return true;
}

}

bool OpenPageSetup(Notebook& notebook)
{
    return open<PageSetup>(notebook);
}

bool OpenPrintingOptions(Notebook& notebook)
{
    return open<PrintingOptions>(notebook);
}
