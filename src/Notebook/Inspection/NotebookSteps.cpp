#include "Notebook/Inspection/NotebookSteps.h"

#include "Notebook/EditingCommands.h"
#include "Notebook/Input/Composition.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/View/NotebookWindow.h"
#include "Platform/Commands.h"
#include "Platform/DesktopEvent.h"
#include "Platform/Steps.h"

namespace {

class NotebookPlayer final : public StepPlayer
{
public:
    explicit NotebookPlayer(Notebook& notebook) : StepPlayer(HasCommandHandler), notebook(notebook) {}

private:
    void key(DesktopEvent const& event) override { HandleNotebookKey(notebook, event); }
    void type(std::u16string_view character) override { TypeTextAtSelection(notebook, character); }
    void command(CommandRecord const& record) override
    {
        CommandRecord once = record;
        once.count = 1;
        for (int left = record.count; left > 0; --left)
            DoNotebookCommand(notebook, once);
    }
    void compose(std::u16string_view text, bool isSettled) override
    {
        const std::u16string composed(text);
        ComposeText(notebook, isSettled ? ComposedText{composed, {}} : ComposedText{{}, composed});
    }
    void press(StepPress const& press, int clickCount) override
    {
        Cell* const cell = press.cell > 0 ? notebook.cells.at(press.cell - 1) : nullptr;
        if (!cell || cell->isHidden || press.from.isCharacter)
            return complain("no such place in the notebook");
        NotebookView& view = shown().view();
        if (!bringIntoView(view, *cell, pointOf(press.from).y))
            return complain("no such place in the notebook");
        const std::unique_ptr<NotebookPress> following =
            PressInNotebook(notebook, {cell, pointOf(press.from), clickCount, press.modifiers});
        if (!following)
            return;
        const Point corner = view.placeOf(*cell), inCell = pointOf(press.to.value_or(press.from));
        const Point end = {corner.x + inCell.x, corner.y + inCell.y};
        if (press.to)
            following->dragTo(view, end);
        following->release(view, end);
    }

    // A press that begins beside the window would select all cells on the way.
    bool bringIntoView(NotebookView& view, Cell const& cell, FixCoord below) const
    {
        view.update();
        // What comes into view gets its height, which may move the cell on.
        for (int attempt = 0; attempt < 4; ++attempt) {
            const FixCoord place = view.placeOf(cell).y + below;
            if (place >= 0 && place < view.area().bottom)
                return true;
            view.scrollTo(notebook.cells.topOf(cell) + below);
        }
        return false;
    }
    static Point pointOf(StepPlace const& place)
    {
        return {PointsToFixCoord(place.x), PointsToFixCoord(place.y)};
    }
    NotebookWindow& shown()
    {
        if (NotebookWindow* const window = WindowOf(notebook))
            return *window;
        own = CountedRef<NotebookWindow>::make(notebook);
        return *own;
    }

    Notebook& notebook;
    CountedRef<NotebookWindow> own; // of a notebook that nobody shows
};

}

std::string RunNotebookSteps(Notebook& notebook, std::string_view steps)
{
    return NotebookPlayer(notebook).play(steps);
}
