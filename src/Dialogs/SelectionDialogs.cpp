#include "Dialogs/SelectionDialogs.h"

#include "Expressions/MakeExpr.h"
#include "Notebook/NotebookDialog.h"
#include "Notebook/StyleCommands.h"
#include "Options/CommandNumbers.h"
#include "Platform/EventUtilities.h"

namespace {

class FontSizeDialog final : public NotebookDialog
{
public:
    explicit FontSizeDialog(Notebook& notebook) : NotebookDialog(DialogID::FontSize, notebook) {}

private:
    bool initFunction(bool, bool) override
    {
        item(FontSizeItem::Points).setText(u"12");
        editItem(FontSizeItem::Points);
        return true;
    }
    bool keep(Notebook& changed) override
    {
        constexpr double largest = 10'000;
        const std::optional<double> size = numberIn(FontSizeItem::Points);
        if (size && *size > 0 && *size <= largest)
            return SetOptionInScope(changed, OptionScope::Selection, NMenuCommand::FontSize,
                                    MakeRealExpr(*size).get());
        Beep();
        return refuse(FontSizeItem::Points);
    }
};

class CellContextDialog final : public NotebookDialog
{
public:
    explicit CellContextDialog(Notebook& notebook) : NotebookDialog(DialogID::CellContext, notebook) {}

private:
    bool initFunction(bool, bool) override
    {
        item(CellContextItem::Context).setText(u"GlobalA`");
        editItem(CellContextItem::Context);
        return true;
    }
    bool keep(Notebook& changed) override
    {
        const ExprRef context = MakeStringExprFromUnicode(item(CellContextItem::Context).text());
        return SetOptionInScope(changed, OptionScope::SelectionCell, NMenuCommand::CellContext,
                                context.get());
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
