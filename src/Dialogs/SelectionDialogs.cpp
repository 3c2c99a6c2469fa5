#include "Dialogs/SelectionDialogs.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/NotebookDialog.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Font.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <cstdio>

namespace {

class FontSizeDialog final : public NotebookDialog
{
public:
    explicit FontSizeDialog(Notebook& notebook) : NotebookDialog(DialogID::FontSize, notebook) {}

private:
    bool fillItems(bool) override
    {
        item(FontSizeItem::Points).setText(presentSize());
        editItem(FontSizeItem::Points);
        return true;
    }
    bool keep(Notebook& changed) override
    {
        constexpr double largest = 10'000;
        const std::optional<double> size = numberIn(FontSizeItem::Points);
        if (!size || *size <= 0 || *size > largest)
            return refuse(FontSizeItem::Points, TextResource::wantsNumberAboveZero);
        return item(FontSizeItem::Points).text() == presentSize() ||
               SetOptionInScope(changed, OptionScope::Selection, CommandOrOption::FontSize,
                                MakeRealExpr(*size).get());
    }

    // Empty where several are selected.
    String presentSize() const
    {
        const std::vector<CellStyle*> styles = StylesInScope(*notebook, OptionScope::Selection);
        const auto sizeOf = [](CellStyle const* style) { return GetFontSize(style->font); };
        if (styles.empty() || std::ranges::any_of(styles, [&](CellStyle const* style) {
                return sizeOf(style) != sizeOf(styles.front());
            }))
            return {};
        char text[32];
        std::snprintf(text, sizeof text, "%g", FixCoordToPoints(sizeOf(styles.front())));
        return String(text);
    }
};

class CellContextDialog final : public NotebookDialog
{
public:
    explicit CellContextDialog(Notebook& notebook) : NotebookDialog(DialogID::CellContext, notebook) {}

private:
    bool fillItems(bool) override
    {
        item(CellContextItem::Context).setText(presentContext());
        editItem(CellContextItem::Context);
        return true;
    }
    bool keep(Notebook& changed) override
    {
        const String text = item(CellContextItem::Context).text();
        if (text == presentContext())
            return true;
        const ExprRef context = MakeStringExprFromUnicode(text);
        if (!isContext(text.toUTF8()) && !IsKeywordOfList(KeywordList::CellContext, context->text()))
            return refuse(CellContextItem::Context, TextResource::wantsContext);
        return SetOptionInScope(changed, OptionScope::SelectionCell, CommandOrOption::CellContext,
                                context.get());
    }

    String presentContext() const
    {
        const std::vector<CellStyle*> styles = StylesInScope(*notebook, OptionScope::SelectionCell);
        return styles.empty() ? String()
                              : String(GetCellStyleString(styles.front(), StyleOption::CellContext));
    }
    static bool isContext(std::string const& text)
    {
        const ExprRef symbolThere = ParseStringToExpr(text + "x", TextEncoding::Bytes, UnparsedAsNull);
        return text.ends_with('`') && symbolThere && symbolThere->isSymbol();
    }
};

}

bool OpenFontSizeDialog(Notebook& notebook)
{
    return OpenNotebookDialog<FontSizeDialog>(notebook);
}

bool OpenCellContextDialog(Notebook& notebook)
{
    return OpenNotebookDialog<CellContextDialog>(notebook);
}
