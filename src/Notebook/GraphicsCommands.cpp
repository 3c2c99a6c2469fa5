#include "Notebook/GraphicsCommands.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/AdjustGraphic.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Cells/Typeset/Restyling.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/GraphicHandles.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Foundation/InternedStrings.h"
#include "Graphics/Editing/Arrange.h"
#include "Graphics/Editing/ElementStyles.h"
#include "Graphics/Editing/SelectedElements.h"
#include "Graphics/GraphicRoot.h"
#include "Graphics/GraphicsTools.h"
#include "Notebook/CellCommands.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NotebookWindows.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/FrontEndValues.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/TypedColor.h"
#include "Platform/Dialogs/ChooserDialog.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

template <class Change>
bool arrange(Notebook& notebook, Change change)
{
    if (!SelectionInBoxes(notebook.selection) || IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    return EditCell(*notebook.selection.anchorCell, UndoType::Single,
                    [=](CellContent&, ContentSelection& place) {
                        return change(static_cast<BoxSelection&>(place).boxes);
                    });
}

bool group(Notebook& notebook)
{
    return arrange(notebook, GroupElements);
}
bool ungroup(Notebook& notebook)
{
    return arrange(notebook, UngroupElements);
}
bool moveToFront(Notebook& notebook)
{
    return arrange(notebook, [](Selection& selection) { return MoveElements(selection, true); });
}
bool moveToBack(Notebook& notebook)
{
    return arrange(notebook, [](Selection& selection) { return MoveElements(selection, false); });
}

bool areElementsSelected(CommandCall const& call)
{
    Selection* const selection = call.notebook() ? SelectionInBoxes(call.notebook()->selection) : nullptr;
    return selection && selection->isInsideGraphics();
}

bool isGraphicSelected(CommandCall const& call)
{
    return call.notebook() && AreGraphicsSelected(*call.notebook());
}

bool isAnyPictureSelected(CommandCall const& call)
{
    const auto isPicture = [](Cell const* cell) { return IsGraphicsType(cell->type); };
    return isGraphicSelected(call) ||
           (call.notebook() && std::ranges::any_of(SelectedCells(*call.notebook()), isPicture));
}

bool takeNormalSize(Notebook& notebook)
{
    const bool isAnyPicture = ShowPicturesInNormalSize(notebook);
    const bool isAnyGraphic = AdjustSelectedGraphics(notebook, [](GraphicRoot& graphic) {
        const CommandOrOption first = graphic.type().firstOption;
        const CommandOrOption options[] = {first + int(GraphicOption::ImageSize),
                                           first + int(GraphicOption::ImageMargins)};
        BoxOptionsRef plain = graphic.optionValues()->markOptions(options, false);
        if (plain.get() == graphic.optionValues())
            return false;
        EvaluationContext context(graphic);
        graphic.setOptionValues(MergeBoxOptions(&context, DefaultOptionsOf(graphic.typeNumber()), plain.get(),
                                                nullptr, int(StyleCombination::OverlayValues), true));
        graphic.invalidateFormat();
        return true;
    });
    return isAnyPicture || isAnyGraphic;
}

bool setPlotRange(Notebook& notebook, CommandRecord const& record)
{
    const std::string_view choice = record.keyword();
    return AdjustSelectedGraphics(notebook, [=](GraphicRoot& graphic) {
        std::vector<OptionRule> options;
        const auto set = [&](CommandOrOption option, ExprRef value) {
            options.push_back({option, false, std::move(value)});
        };
        if (choice == "Fixed") {
            std::vector<ExprRef> sides;
            const std::size_t axes = graphic.is(BoxFlag::Graphics3DRoot) ? 3 : 2;
            for (std::size_t i = 0; i < axes; ++i)
                sides.push_back(MakeListExpr({graphic.plotRange()[i].min, graphic.plotRange()[i].max}));
            set(CommandOrOption::GraphicsBoxOptionsPlotRange, MakeListExpr(std::span<ExprRef const>(sides)));
            // The range that shows has its padding already.
            set(CommandOrOption::GraphicsBoxOptionsPlotRangePadding, BuiltinSymbol(Symbol::None));
        } else {
            set(CommandOrOption::GraphicsBoxOptionsPlotRange,
                BuiltinSymbol(choice == "Automatic" ? Symbol::Automatic : Symbol::All));
        }
        return ChangeGraphicOptions(graphic, options);
    });
}

void selectGraphicBefore(Selection& caret)
{
    const FoundBox graphic = FindBoxAround(*caret.root, caret.left() - 1, caret.left(),
                                           [](Box const& box) { return box.isGraphicsRoot(); });
    if (graphic)
        caret.selectBox(graphic.box, false);
}

// Beside other figures, and between cells, it stands in a cell of its own that nobody evaluates.
void insertGraphicCell(Notebook& notebook, ExprObject const* graphic)
{
    CellOwner cell = NewCellInNotebook(notebook, "Text", CellType::Typeset);
    cell->content = std::make_unique<TypesetContent>(*cell, MakeBoxDataBox(BoxFromExpression(graphic)));
    Cell& placed = InsertCellAtSelection(notebook, std::move(cell));
    LayoutCell(placed);
    const int length = CellScope(placed).shown().length();
    SelectContent(notebook, placed, 0, length);
}

// The caret is among letters, where a small graphic can be one of them.
bool isCaretInText(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content)
        return false;
    Selection* const boxes = SelectionInBoxes(notebook.selection);
    return CellScope(*selection.anchorCell).shown().length() > 0 &&
           !(boxes && (SelectedGraphic(*boxes) || boxes->enclosingGraphicsBox()));
}

// It is selected then, ready for the drawing tools.
bool insertNewGraphic(Notebook& notebook)
{
    ExprObject const* const graphic = GetCellStyleExpr(notebook.style(), StyleOption::DefaultNewGraphics);
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    if (!isCaretInText(notebook))
        return insertGraphicCell(notebook, graphic), true;
    return EditCell(*notebook.selection.anchorCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& place) {
                        if (!content.insertBoxes(place, BoxFromExpression(graphic)))
                            return false;
                        if (auto* const boxes = dynamic_cast<BoxSelection*>(&place))
                            selectGraphicBefore(boxes->boxes);
                        return true;
                    });
}

// The tools work in every window. What is selected in the one in front is seen as they take hold of it.
void choose(GraphicsToolSet const& tools, GraphicsTool tool, Notebook* notebook)
{
    ChooseGraphicsTool(tools, tool);
    Selection const* const selected = notebook ? SelectionInBoxes(notebook->selection) : nullptr;
    if (!selected || &tools != &Tools2D)
        return;
    SelectionSegments segments = SegmentsForTool(*selected, tool);
    if (segments == selected->segments)
        return;
    auto changed = std::make_unique<BoxSelection>(*selected);
    changed->boxes.segments = std::move(segments);
    changed->boxes.restructureAndCompute(RetryNearest);
    SelectContent(*notebook, *notebook->selection.anchorCell, std::move(changed));
}

bool chooseTool(CommandCall& call)
{
    choose(Tools2D, GraphicsToolFromName(call.record.keyword()), call.notebook());
    return true;
}

ItemMark markOfTool(CommandCall const& call)
{
    const bool isChosen = GraphicsToolFromName(call.record.keyword()) == CurrentGraphicsTool(Tools2D);
    return isChosen ? ItemMark::On : ItemMark::None;
}

// What palettes show and choose: the name of the tool, in a list while it stays.
template <GraphicsToolSet const& tools>
ExprRef getTool(ExprObject const*, EvaluationData& data)
{
    RegisterDependency(data, FrontEndOptionTrigger());
    CellStyle const* const style = GetGlobalCellStyle();
    ExprRef name = MakeStringExpr(CellStyleOptionValue(style, tools.current)->value()->text());
    return GetCellStyleBool(style, tools.isPersistent) ? MakeListExpr(name) : name;
}

template <GraphicsToolSet const& tools>
ExprRef setTool(ExprObject const*, ExprObject const* value, EvaluationData&)
{
    char const* const name = value->isList() ? value->text(1) : value->text();
    choose(tools, GraphicsToolFromName(name ? name : ""), WindowNotebook(GetFrontDocumentWindow()));
    return value;
}

// The word Color in a directive stands for one that the user chooses.
ExprRef withColor(ExprObject const* directive, ExprRef const& color)
{
    if (directive->isAtom())
        return directive->text() && std::string_view(directive->text()) == "Color" ? color
                                                                                   : ExprRef(directive);
    std::vector<ExprRef> arguments = ArgumentsOf(directive);
    for (ExprRef& argument : arguments)
        argument = withColor(argument.get(), color);
    return MakeFunctionExpr(directive->head(), std::span(arguments));
}

ExprRef withAnyColor(ExprObject const* directive)
{
    return withColor(directive, MakeFunctionExpr(Symbol::GrayLevel, MakeIntegerExpr(0)));
}

bool asksForColor(ExprObject const* directive)
{
    return withAnyColor(directive) != directive;
}

bool applyDirective(Notebook& notebook, CommandRecord const& record)
{
    const LiveRef<Notebook> open = notebook;
    ExprRef directive = record.argument;
    if (directive && asksForColor(directive.get())) {
        RGBColor color;
        const bool isPicked = PickColorWithDialog(color, notebook.window());
        directive = isPicked ? withColor(directive.get(), TypedColorToExpr(TypedColor(color))) : nullptr;
    }
    CellStyle* const style = directive && open ? StyleOfDirective(directive.get()) : nullptr;
    return style && arrange(notebook, [style](Selection& selection) {
               RestyleElementsByKind(selection, style);
               return true;
           });
}

StyledElements countStyled(CommandCall const& call)
{
    if (!areElementsSelected(call) || !call.record.argument)
        return {};
    CellStyle* const style = StyleOfDirective(withAnyColor(call.record.argument.get()).get());
    return style ? CountStyledElements(*SelectionInBoxes(call.notebook()->selection), style)
                 : StyledElements();
}

bool canHaveDirective(CommandCall const& call)
{
    return countStyled(call).able > 0;
}

ItemMark markOfDirective(CommandCall const& call)
{
    const StyledElements count = countStyled(call);
    return count.styled == 0 || asksForColor(call.record.argument.get()) ? ItemMark::None
           : count.styled == count.able                                  ? ItemMark::On
                                                                         : ItemMark::Mixed;
}

constexpr CommandHandler Handlers[] = {
    {CommandOrOption::DrawingTool, chooseTool, nullptr, markOfTool},
    {CommandOrOption::GraphicsDirective, OnNotebook<applyDirective>, canHaveDirective, markOfDirective},
    {CommandOrOption::Group, OnNotebook<group>, areElementsSelected},
    {CommandOrOption::Ungroup, OnNotebook<ungroup>, areElementsSelected},
    {CommandOrOption::MoveToFront, OnNotebook<moveToFront>, areElementsSelected},
    {CommandOrOption::MoveToBack, OnNotebook<moveToBack>, areElementsSelected},
    {CommandOrOption::GraphicsNormalSize, OnNotebook<takeNormalSize>, isAnyPictureSelected},
    {CommandOrOption::GraphicsPlotRange, OnNotebook<setPlotRange>, isGraphicSelected},
    {CommandOrOption::InsertNewGraphic, OnNotebook<insertNewGraphic>},
};

}

void InitGraphicsCommands()
{
    AddCommandHandlers(Handlers);
    RegisterFrontEndValue(InternText("DrawingTool"), getTool<Tools2D>, setTool<Tools2D>);
    RegisterFrontEndValue(InternText("ViewTool"), getTool<Tools3D>, setTool<Tools3D>);
}
