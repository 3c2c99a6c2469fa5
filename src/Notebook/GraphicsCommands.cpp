#include "Notebook/GraphicsCommands.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Cells/CellContent.h"
#include "Cells/EditCell.h"
#include "Cells/InsertBoxes.h"
#include "Cells/Typeset/AdjustGraphic.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/Arrange.h"
#include "Graphics/GraphEditRootBox.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NoteCommands.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CommandNumbers.h"
#include "Options/StyleOptionNumbers.h"

#include <string_view>
#include <vector>

namespace {

bool arrange(Notebook& notebook, bool (*change)(Selection&))
{
    if (!SelectionInBoxes(notebook.selection) || NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    return EditCell(*notebook.selection.theCell, UndoType::Single,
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

bool takeNormalSize(Notebook& notebook)
{
    return AdjustSelectedGraphics(notebook, [](GraphEditRootBox& graphic) {
        const NMenuCommand first = graphic.type().firstOption;
        const NMenuCommand options[] = {first + int(GraphicOption::ImageSize),
                                        first + int(GraphicOption::ImageMargins)};
        BoxMetaclassRef plain = graphic.metaclass()->markOptions(options, false);
        if (plain.get() == graphic.metaclass())
            return false;
        graphic.setMetaclass(std::move(plain));
        graphic.invalidateFormat();
        return true;
    });
}

bool setPlotRange(Notebook& notebook, MenuCommandRecord const& record)
{
    const std::string_view choice = record.keyword();
    return AdjustSelectedGraphics(notebook, [=](GraphEditRootBox& graphic) {
        std::vector<NoteCommandData> options;
        const auto set = [&](NMenuCommand option, ExprRef value) {
            options.push_back({option, false, std::move(value)});
        };
        if (choice == "Fixed") {
            std::vector<ExprRef> sides;
            const std::size_t axes = graphic.is(BoxFlag::Graphics3DRoot) ? 3 : 2;
            for (std::size_t i = 0; i < axes; ++i)
                sides.push_back(MakeListExpr({graphic.plotRange()[i].min, graphic.plotRange()[i].max}));
            set(NMenuCommand::GraphicsBoxOptionsPlotRange, MakeListExpr(std::span<ExprRef const>(sides)));
            // The range that shows has its padding already.
            set(NMenuCommand::GraphicsBoxOptionsPlotRangePadding, BuiltinSymbol(Symbol::None));
        } else {
            set(NMenuCommand::GraphicsBoxOptionsPlotRange,
                BuiltinSymbol(choice == "Automatic" ? Symbol::Automatic : Symbol::All));
        }
        return ChangeGraphicOptions(graphic, options);
    });
}

// It is selected then, ready for the drawing tools.
bool insertNewGraphic(Notebook& notebook)
{
    ExprObject const* const graphic =
        GetCellStyleExpr(notebook.resolvedStyle(), CellStyleCommand::DefaultNewGraphics);
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit) || !SelectContentForTemplate(notebook))
        return false;
    const bool isInserted = EditCell(*notebook.selection.theCell, UndoType::Single,
                                     [&](CellContent& content, ContentSelection& place) {
                                         return content.insertBoxes(place, BoxFromBoxExpr(graphic));
                                     });
    if (isInserted)
        NoteEditingCommand(notebook, NMenuCommand::MovePreviousGraphics, 1);
    return isInserted;
}

constexpr CommandHandler Handlers[] = {
    {NMenuCommand::Group, OnNotebook<group>, areElementsSelected},
    {NMenuCommand::Ungroup, OnNotebook<ungroup>, areElementsSelected},
    {NMenuCommand::MoveToFront, OnNotebook<moveToFront>, areElementsSelected},
    {NMenuCommand::MoveToBack, OnNotebook<moveToBack>, areElementsSelected},
    {NMenuCommand::GraphicsNormalSize, OnNotebook<takeNormalSize>},
    {NMenuCommand::GraphicsPlotRange, OnNotebook<setPlotRange>},
    {NMenuCommand::InsertNewGraphic, OnNotebook<insertNewGraphic>},
};

}

void InitGraphicsCommands()
{
    AddCommandHandlers(Handlers);
}
