#include "Cells/CellStyles.h"
#include "Dialogs/InsertDialogs.h"
#include "Dialogs/InsertExpression.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/NotebookDialog.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>

namespace {

namespace Item = CreateGridItem;
using enum StyleOption;

// What the dialog was left with last comes again.
constexpr struct
{
    int item;
    StyleOption option;
} Switches[] = {{Item::RowLines, GridCreationSettingsDrawRowLines},
                {Item::ColumnLines, GridCreationSettingsDrawColumnLines},
                {Item::Frame, GridCreationSettingsDrawFrame},
                {Item::Fill, GridCreationSettingsFill},
                {Item::FillDiagonal, GridCreationSettingsDiagonalFill}},
  Counts[] = {{Item::Rows, GridCreationSettingsRows}, {Item::Columns, GridCreationSettingsColumns}},
  Texts[] = {{Item::FillText, GridCreationSettingsFillText},
             {Item::DiagonalText, GridCreationSettingsDiagonalFillText}};

// By the values of GridCreationType.
constexpr int Kinds[] = {Item::Table, Item::Matrix, Item::Palette};
constexpr int FirstKind = int(GridCreationType::Table);

std::string textOf(StyleOption option)
{
    char const* const text = GetCellStyleString(GetGlobalCellStyle(), option);
    return text ? text : "";
}

// A table between cells is there to be read and is no input, as a matrix may be; unless another style was
// chosen for what comes.
void makeReadable(Notebook& notebook)
{
    SelectGapBehindCells(notebook);
    if (!notebook.selection.isGap() && notebook.selection.type != NotebookSelection::EmptyNotebook)
        return;
    Cell& made = MakeProspectiveCell(notebook);
    if (made.isOn(Evaluatable) && std::string_view(made.styleName) == DefaultNewCellStyleName(notebook))
        SetCellStyleName(made, InternText("Text"));
}

class CreateGridBoxDialog final : public NotebookDialog
{
public:
    explicit CreateGridBoxDialog(Notebook& notebook) : NotebookDialog(DialogID::CreateGrid, notebook) {}

private:
    bool fillItems(bool) override
    {
        CellStyle const* const settings = GetGlobalCellStyle();
        for (auto const& [number, option] : Switches)
            item(number).setValue(GetCellStyleBool(settings, option));
        for (auto const& [number, option] : Counts)
            item(number).setText(String(GetCellStyleInteger(settings, option), 10));
        for (auto const& [number, option] : Texts)
            item(number).setText(String(textOf(option)));
        const auto kind = GetCellStyleKeyword<GridCreationType>(settings, GridCreationSettingsType);
        item(Kinds[int(kind) - FirstKind]).setValue(1);
        editItem(Item::Rows);
        return true;
    }

    // Whoever writes another text wants it.
    bool use(int used, bool) override
    {
        if (used == Item::FillText && item(used).text().toLinkText() != textOf(GridCreationSettingsFillText))
            item(Item::Fill).setValue(1);
        if (used == Item::DiagonalText &&
            item(used).text().toLinkText() != textOf(GridCreationSettingsDiagonalFillText))
            item(Item::FillDiagonal).setValue(1);
        return false;
    }

    bool keep(Notebook& target) override
    {
        constexpr double mostElements = 100'000;
        const std::optional<double> rowsWanted = numberIn(Item::Rows),
                                    columnsWanted = numberIn(Item::Columns);
        for (const int field : {Item::Rows, Item::Columns})
            if (const std::optional<double> count = numberIn(field);
                !count || *count < 1 || *count > mostElements)
                return refuse(field, TextResource::wantsNumberBetween, 1, int(mostElements));
        if (*rowsWanted * *columnsWanted > mostElements)
            return refuse(Item::Rows, TextResource::tableTooLarge, int(mostElements));
        rows = int(*rowsWanted);
        columns = int(*columnsWanted);
        keepSettings();
        if (isOn(Item::Table))
            makeReadable(target);
        return InsertExpression(target, MakeFunctionExpr("BoxData", table()).get());
    }

    void keepSettings() const
    {
        CellStyle* settings = GetGlobalCellStyle();
        for (auto const& [number, option] : Switches)
            settings = SetCellStyleBool(settings, option, isOn(number));
        settings = SetCellStyleInt(settings, GridCreationSettingsRows, rows * FixCoordsPerPoint);
        settings = SetCellStyleInt(settings, GridCreationSettingsColumns, columns * FixCoordsPerPoint);
        for (auto const& [number, option] : Texts)
            settings = SetCellStyleString(settings, option, item(number).text().toInternedLinkText());
        const auto kind = std::ranges::find_if(Kinds, [this](int number) { return isOn(number); });
        ApplyGlobalOptionChanges(SetCellStyleKeyword(settings, GridCreationSettingsType,
                                                     GridCreationType(kind - std::begin(Kinds) + FirstKind)));
    }

    bool isOn(int number) const { return item(number).value() != 0; }

    static ExprRef placeholder()
    {
        return MakeStringExprFromUnicode(std::u16string_view(&PlaceholderCharacter, 1));
    }
    ExprRef element(int row, int column) const
    {
        const bool isOnDiagonal = row == column && isOn(Item::FillDiagonal);
        const int text = isOnDiagonal ? Item::DiagonalText : Item::FillText;
        const ExprRef content =
            isOnDiagonal || isOn(Item::Fill) ? MakeStringExprFromUnicode(item(text).text()) : placeholder();
        return isOn(Item::Palette) ? MakeFunctionExpr("ButtonBox", content) : content;
    }

    ExprRef grid() const
    {
        std::vector<ExprRef> lines;
        for (int row = 0; row < rows; ++row) {
            std::vector<ExprRef> elements;
            for (int column = 0; column < columns; ++column)
                elements.push_back(element(row, column));
            lines.push_back(MakeListExpr(std::span(elements)));
        }
        std::vector<ExprRef> arguments = {MakeListExpr(std::span(lines))};
        const auto add = [&](char const* option, ExprRef value) {
            arguments.push_back(MakeRuleExpr(MakeSymbolExpr(option), std::move(value)));
        };
        if (isOn(Item::RowLines))
            add("RowLines", MakeIntegerExpr(1));
        if (isOn(Item::ColumnLines))
            add("ColumnLines", MakeIntegerExpr(1));
        if (isOn(Item::Frame))
            add("GridFrame", MakeIntegerExpr(1));
        if (isOn(Item::Palette)) {
            add("ColumnSpacings", MakeIntegerExpr(0));
            add("RowSpacings", MakeIntegerExpr(0));
            add("GridDefaultElement", MakeFunctionExpr("ButtonBox", placeholder()));
        }
        return MakeFunctionExpr("GridBox", std::span(arguments));
    }

    // A matrix stands in parentheses that no line break parts from it.
    ExprRef table() const
    {
        if (!isOn(Item::Matrix))
            return grid();
        const ExprRef joined = MakeStringExprFromUnicode(u"\u2060");
        return MakeFunctionExpr(
            "RowBox", MakeListExpr(MakeStringExpr("("), joined, grid(), joined, MakeStringExpr(")")));
    }

    int rows = 1, columns = 1;
};

}

bool OpenTableDialog(Notebook& notebook)
{
    return OpenNotebookDialog<CreateGridBoxDialog>(notebook);
}
