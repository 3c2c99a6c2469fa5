#include "Export/PrintingDialogs.h"

#include "Cells/Layout/CellLengths.h"
#include "Cells/Layout/PageGeometry.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/NotebookDialog.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/RulerUnits.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <optional>
#include <string_view>
#include <utility>

namespace {

using enum StyleOption;

constexpr double LongestSide = 7200; // in points

std::u16string numberText(double number)
{
    char text[32];
    std::snprintf(text, sizeof text, "%.2f", number);
    std::string_view shown = text;
    shown.remove_suffix(shown.ends_with(".00") ? 3 : shown.ends_with('0') ? 1 : 0);
    return {shown.begin(), shown.end()};
}

std::u16string lengthText(FixCoord length)
{
    return numberText(RulerUnitsFromPoints(FixCoordToPoints(length), GetRulerUnit()));
}

std::optional<FixCoord> lengthIn(ItemDialog const& dialog, int field)
{
    const std::optional<double> number = dialog.numberIn(field);
    if (!number)
        return std::nullopt;
    const double points = PointsFromRulerUnits(*number, GetRulerUnit());
    return PointsToFixCoord(std::clamp(points, -LongestSide, LongestSide));
}

String unitText()
{
    return String(CommandKeywordFromValue(CommandOrOption::RulerUnits, int(GetRulerUnit())));
}

// What the user leaves as it is stays where it is set.
class PaperDialog : public NotebookDialog
{
protected:
    using NotebookDialog::NotebookDialog;

    void showField(int number, std::u16string const& text)
    {
        item(number).setText(text);
        shown[number] = item(number).text();
    }
    bool isChanged(int number) const { return item(number).text() != shown.at(number); }

    static CellStyle* withSwitch(CellStyle* style, Notebook& changed, StyleOption option, bool isOn)
    {
        return GetCellStyleBool(DocumentStyle(changed), option) == isOn
                   ? style
                   : SetCellStyleBool(style, option, isOn);
    }
    static bool keepStyle(Notebook& changed, CellStyle* style)
    {
        if (style != OwnDocumentStyle(changed))
            SetOwnDocumentStyle(changed, style);
        return true;
    }

private:
    std::map<int, String> shown;
};

class PageSetup final : public PaperDialog
{
public:
    explicit PageSetup(Notebook& notebook) : PaperDialog(DialogID::PageSetup, notebook) {}

private:
    bool fillItems(bool) override
    {
        CellStyle const* const style = DocumentStyle(*notebook);
        const Rect paper = GetNotebookPaperRect(style);
        const double scale = GetCellStyleDouble(style, PrintingOptionsMagnification);
        item(IsPageLandscape(style) ? PageSetupItem::Landscape : PageSetupItem::Upright).setValue(1);
        item(PageSetupItem::Unit).setText(unitText());
        showField(PageSetupItem::Width, lengthText(paper.width()));
        showField(PageSetupItem::Height, lengthText(paper.height()));
        showField(PageSetupItem::Scale, numberText(100 * scale));
        const Point asked = GetCellStylePoint(style, PrintingOptionsPageSize);
        hasOwnSize = asked.x != AutomaticLength || asked.y != AutomaticLength;
        return true;
    }

    // The sizes are those of the paper as it lies.
    bool use(int used, bool) override
    {
        const std::optional<FixCoord> width = lengthIn(*this, PageSetupItem::Width);
        const std::optional<FixCoord> height = lengthIn(*this, PageSetupItem::Height);
        const bool isTurned = width && height &&
                              ((used == PageSetupItem::Landscape && *width < *height) ||
                               (used == PageSetupItem::Upright && *width > *height));
        if (!isTurned)
            return false;
        const bool isAsked = hasOwnSize || hasNewSize();
        const std::u16string before(item(PageSetupItem::Width).text().view());
        const std::u16string after(item(PageSetupItem::Height).text().view());
        for (auto const& [field, text] :
             {std::pair(PageSetupItem::Width, after), {PageSetupItem::Height, before}})
            if (isAsked)
                item(field).setText(text);
            else
                showField(field, text);
        return false;
    }

    bool hasNewSize() const { return isChanged(PageSetupItem::Width) || isChanged(PageSetupItem::Height); }

    bool keep(Notebook& changed) override
    {
        std::optional<FixCoord> width = lengthIn(*this, PageSetupItem::Width);
        std::optional<FixCoord> height = lengthIn(*this, PageSetupItem::Height);
        const std::optional<double> percent = numberIn(PageSetupItem::Scale);
        if (!width || *width <= 0)
            return refuse(PageSetupItem::Width, TextResource::wantsNumberAboveZero);
        if (!height || *height <= 0)
            return refuse(PageSetupItem::Height, TextResource::wantsNumberAboveZero);
        if (!percent || *percent < 1 || *percent > 1000)
            return refuse(PageSetupItem::Scale, TextResource::wantsNumberBetween, 1, 1000);
        // Papers are known by their upright sizes, also to who wants them in landscape.
        bool isLandscape = item(PageSetupItem::Landscape).value() != 0;
        if (hasNewSize() && isLandscape && *width < *height)
            std::swap(width, height);
        isLandscape = isLandscape || (hasNewSize() && *width > *height);
        CellStyle* style = withSwitch(OwnDocumentStyle(changed), changed, PaperOrientation, isLandscape);
        // The paper's own size follows its orientation until the user asks for another one.
        if (hasNewSize())
            style = SetCellStylePoint(style, PrintingOptionsPageSize, {*width, *height});
        if (isChanged(PageSetupItem::Scale))
            style = SetCellStyleDouble(style, PrintingOptionsMagnification, *percent / 100);
        return keepStyle(changed, style);
    }

    bool hasOwnSize = false; // set for this notebook
};

constexpr struct
{
    int item;
    StyleOption option;
} Switches[] = {{PrintingOptionsItem::CellBrackets, PrintingOptionsPrintCellBrackets},
                {PrintingOptionsItem::SeveralPages, PrintingOptionsPrintMultipleHorizontalPages},
                {PrintingOptionsItem::RegistrationMarks, PrintingOptionsPrintRegistrationMarks}};

constexpr struct
{
    int item;
    FixCoord Rect::*side;
} Margins[] = {{PrintingOptionsItem::LeftMargin, &Rect::left},
               {PrintingOptionsItem::TopMargin, &Rect::top},
               {PrintingOptionsItem::RightMargin, &Rect::right},
               {PrintingOptionsItem::BottomMargin, &Rect::bottom}};

class PrintingOptions final : public PaperDialog
{
public:
    explicit PrintingOptions(Notebook& notebook) : PaperDialog(DialogID::PrintingOptions, notebook) {}

private:
    bool fillItems(bool) override
    {
        CellStyle const* const style = DocumentStyle(*notebook);
        for (auto const& [number, option] : Switches)
            item(number).setValue(GetCellStyleBool(style, option));
        Rect const& margins = GetCellStyleRect(style, PrintingOptionsPrintingMargins);
        for (auto const& [number, side] : Margins)
            showField(number, lengthText(margins.*side));
        item(PrintingOptionsItem::Unit).setText(unitText());
        editItem(PrintingOptionsItem::LeftMargin);
        return true;
    }

    bool keep(Notebook& changed) override
    {
        const Rect before = GetCellStyleRect(DocumentStyle(changed), PrintingOptionsPrintingMargins);
        Rect margins = before;
        for (auto const& [number, side] : Margins) {
            if (!isChanged(number))
                continue;
            const std::optional<FixCoord> length = lengthIn(*this, number);
            if (!length)
                return refuse(number, TextResource::wantsNumber);
            margins.*side = *length;
        }
        const Rect paper = GetNotebookPaperRect(DocumentStyle(changed));
        const bool isTooWide = margins.left + margins.right >= paper.width();
        if (isTooWide)
            return refuse(PrintingOptionsItem::LeftMargin, TextResource::marginsTooWide);
        if (margins.top + margins.bottom >= paper.height())
            return refuse(PrintingOptionsItem::TopMargin, TextResource::marginsTooHigh);
        CellStyle* style = OwnDocumentStyle(changed);
        if (margins != before)
            style = SetCellStyleRect(style, PrintingOptionsPrintingMargins, margins);
        for (auto const& [number, option] : Switches)
            style = withSwitch(style, changed, option, item(number).value() != 0);
        return keepStyle(changed, style);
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
