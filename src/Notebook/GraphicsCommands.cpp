#include "Notebook/GraphicsCommands.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellContent.h"
#include "Cells/EditCell.h"
#include "Cells/InsertBoxes.h"
#include "Cells/Typeset/AdjustGraphic.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Graphics/Editing/Arrange.h"
#include "Graphics/GraphEditRootBox.h"
#include "Notebook/CellCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/NoteCommands.h"
#include "Notebook/SelectionProtection.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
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
    const bool isAnyPicture = ShowPicturesInNormalSize(notebook);
    const bool isAnyGraphic = AdjustSelectedGraphics(notebook, [](GraphEditRootBox& graphic) {
        const NMenuCommand first = graphic.type().firstOption;
        const NMenuCommand options[] = {first + int(GraphicOption::ImageSize),
                                        first + int(GraphicOption::ImageMargins)};
        BoxMetaclassRef plain = graphic.metaclass()->markOptions(options, false);
        if (plain.get() == graphic.metaclass())
            return false;
        EvaluationContext context(graphic);
        graphic.setMetaclass(MergeBoxMetaclasses(&context, DefaultMetaclass(graphic.typeNumber()),
                                                 plain.get(), nullptr, int(StyleCombination::OverlayValues),
                                                 true));
        graphic.invalidateFormat();
        return true;
    });
    return isAnyPicture || isAnyGraphic;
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

void selectGraphicBefore(Selection& caret)
{
    const FoundBox graphic = FindBoxAround(*caret.root, caret.left() - 1, caret.left(),
                                           [](Box const& box) { return box.isGraphicsRoot(); });
    if (graphic)
        caret.selectBox(graphic.box, false);
}

// It is selected then, ready for the drawing tools.
bool insertNewGraphic(Notebook& notebook)
{
    ExprObject const* const graphic =
        GetCellStyleExpr(notebook.style(), CellStyleCommand::DefaultNewGraphics);
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit) || !SelectContentForTemplate(notebook))
        return false;
    return EditCell(*notebook.selection.theCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& place) {
                        if (!content.insertBoxes(place, BoxFromBoxExpr(graphic)))
                            return false;
                        if (auto* const boxes = dynamic_cast<BoxSelection*>(&place))
                            selectGraphicBefore(boxes->boxes);
                        return true;
                    });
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
