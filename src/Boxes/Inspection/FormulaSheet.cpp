#include "Boxes/Inspection/FormulaSheet.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/ErrorBox.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Inspection/BoxCheck.h"
#include "Boxes/Inspection/BoxDump.h"
#include "Boxes/Inspection/DefaultSheet.h"
#include "Boxes/Reading/BoxDataReader.h"
#include "Boxes/Reading/BoxReader.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Lines/LineWrapBox.h"
#include "Options/CellStyle.h"
#include "Options/Styles/StyleRules.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <cstdlib>

namespace {

std::string_view trimmed(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r\n";
    const std::size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? std::string_view()
                              : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

// Takes away what stands before the separator.
std::string_view takeUntil(std::string_view& text, std::string_view separator)
{
    const std::size_t end = std::min(text.find(separator), text.size());
    const std::string_view taken = text.substr(0, end);
    text.remove_prefix(std::min(end + separator.size(), text.size()));
    return taken;
}

bool isBoxExpression(std::string_view source)
{
    const std::string_view name = source.substr(0, source.find('['));
    return name.size() < source.size() && (name == "BoxData" || FindBoxType(name, BoxContext::Any));
}

// How the formulas that follow are laid out.
struct Setting
{
    std::string cell = "Output", form = "StandardForm", options;
    FixCoord width = UnboundedWidth;

    explicit Setting(std::string_view line = {})
    {
        while (!(line = trimmed(line)).empty()) {
            const std::string_view name = takeUntil(line, " ");
            line = trimmed(line);
            if (name == "options")
                options = std::exchange(line, {});
            else if (name == "width")
                width = PointsToFixCoord(std::atof(std::string(takeUntil(line, " ")).c_str()));
            else
                (name == "cell" ? cell : form) = takeUntil(line, " ");
        }
    }

    CellStyle* style() const
    {
        CellStyle* const named = DefaultSheetStyle(cell.c_str(), form.c_str());
        if (options.empty())
            return named;
        const ExprRef rules = ParseStringToExpr("{" + options + "}");
        ExprObject const* const list = rules.get();
        return ReadCellStyleFromExprs({&list, 1}, named);
    }
};

SheetFormula layOut(std::string_view source, Setting const& setting)
{
    CellStyle* const style = setting.style();
    SheetFormula formula{std::string(source), ReadFormula(source, style), {}};
    FormatPass info;
    info.setFormatWidth(setting.width);
    formula.box->format(formula.box, style, 0, &info);
    LineWrapIfNeeded(formula.box, &info);
    return formula;
}

}

BoxSlot ReadFormula(std::string_view source, CellStyle* style)
{
    if (!isBoxExpression(source))
        return CreateBoxFromLinearSyntax(FromUTF8(source), style);
    ParserOffsets error;
    SYLink* parsed = nullptr;
    if (ParseTextToLink(source, ParseMode::All, &error, &parsed) != ParserStatus::Read)
        return MakeErrorBox(MakeStringExpr(source),
                            MakeConsoleMessage(TextResource::syntaxErrorInCell, error.line,
                                               source.substr(0, std::size_t(error.last))));
    const SYLinkHandle link(parsed);
    return source.starts_with("BoxData[") ? ReadBoxDataFromLink(link.get())
                                          : ReadBoxFromLink(link.get(), {.context = BoxContext::Any});
}

FormulaSheet::FormulaSheet(std::string_view text)
{
    Setting setting;
    while (!(text = trimmed(text)).empty()) {
        const char first = text.front();
        if (first != '=' && first != '@') {
            items.push_back(layOut(trimmed(takeUntil(text, "\n\n")), setting));
            continue;
        }
        const std::string_view line = trimmed(takeUntil(text, "\n").substr(1));
        if (first == '=')
            items.push_back({std::string(line), nullptr, {}});
        else
            setting = Setting(line);
    }
    placeItems();
}

std::string FormulaSheet::dump() const
{
    std::string text;
    for (SheetFormula const& item : items) {
        if (!item.box) {
            text += "= " + item.source + "\n\n";
            continue;
        }
        text += item.source + '\n' + DumpBoxTree(*item.box);
        text += CheckBoxTree(*item.box, BoxState::LaidOut) + '\n';
    }
    return text;
}
