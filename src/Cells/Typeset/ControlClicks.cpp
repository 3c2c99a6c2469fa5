#include "Cells/Typeset/ControlClicks.h"

#include "Cells/CellScope.h"
#include "Cells/InlineCell.h"
#include "Cells/ReleasedPress.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Controls/ControlBox.h"
#include "Controls/ControlPress.h"
#include "Platform/MacEvent.h"

namespace {

ControlPoint pointOn(ControlBox const& control, cellRecord const& cell, NPoint point, int clickCount)
{
    MacEvent now;
    now.setCurrentModifiers();
    return {PointInControl(control, PointFromOutermostCell(cell, point)), now.modifiers, clickCount};
}

// Its own change may take the control away, or the cell.
class ControlDrag final : public ReleasedPress
{
public:
    ControlDrag(PointedControl const& pointed, std::unique_ptr<ControlPress> press)
        : cell(pointed.cell), control(pointed.control->handle()), press(std::move(press))
    {}

    void dragTo(NPoint point) override
    {
        follow(point, [this](ControlPoint const& at) { press->dragTo(at); });
    }
    void release(NPoint point) override
    {
        follow(point, [this](ControlPoint const& at) { press->release(at); });
    }

private:
    template <class Action>
    void follow(NPoint point, Action action)
    {
        if (!cell || !control)
            return press.reset();
        const CellScope scope(*cell);
        if (press)
            action(pointOn(control->control, *cell, point, 1));
    }

    LiveRef<cellRecord> const cell;
    ControlRef const control;
    std::unique_ptr<ControlPress> press;
};

}

PointedControl FindControlAt(cellRecord& cell, NPoint point)
{
    cellRecord& inside = InnermostCellAt(cell, point);
    const CellScope scope(inside);
    CellContent& shown = scope.shown();
    if (shown.type() != CellType::Typeset || inside.textForm)
        return {};
    BoxDataBox& root = static_cast<TypesetContent&>(shown).root();
    return {&inside, ControlAt(root, PointFromOutermostCell(inside, point))};
}

std::unique_ptr<ContentPress> PressControl(cellRecord& cell, NPoint point, int clickCount)
{
    const PointedControl pointed = FindControlAt(cell, point);
    if (!pointed)
        return nullptr;
    const CellScope scope(*pointed.cell);
    // One that is disabled takes the click too, and does nothing.
    std::unique_ptr<ControlPress> press =
        pointed.control->isEnabled()
            ? pointed.control->press(pointOn(*pointed.control, *pointed.cell, point, clickCount))
            : std::make_unique<ControlPress>();
    return press ? std::make_unique<ControlDrag>(pointed, std::move(press)) : nullptr;
}
