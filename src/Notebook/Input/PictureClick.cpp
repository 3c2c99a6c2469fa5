#include "Notebook/Input/PictureClick.h"

#include "Cells/CellScope.h"
#include "Cells/Pictures/PictureContent.h"
#include "Notebook/Animation/CellAnimation.h"
#include "Notebook/Input/NotebookClicks.h"
#include "Notebook/Notebook.h"
#include "Notebook/View/CellsView.h"
#include "Platform/Sound/SoundOutput.h"

#include <utility>

namespace {

PictureContent const* pictureIn(Cell& cell)
{
    return dynamic_cast<PictureContent const*>(CellScope(cell).native());
}

bool arePicturesOfAGroup(Cell const& cell, Cell const* other)
{
    if (!other || !IsGraphicsType(other->type))
        return false;
    return other->parentCell == &cell || cell.parentCell == other ||
           (cell.parentCell && cell.parentCell == other->parentCell);
}

class PlotSoundPress final : public NotebookPress
{
public:
    PlotSoundPress(Cell& cell, CountedRef<Sound> sound) : cell(cell), sound(std::move(sound))
    {
        SoundOutput::shared().play(this->sound, SoundMode::Overlay);
    }
    ~PlotSoundPress() override { SoundOutput::shared().remove(*sound); }

    void dragTo(CellsView& view, Point point) override
    {
        const bool isThere =
            cell && pictureIn(*cell) && pictureIn(*cell)->soundAt(view.inCell(*cell, point)) == sound;
        if (isThere == std::exchange(isPlaying, isThere))
            return;
        if (isThere)
            SoundOutput::shared().play(sound, SoundMode::Overlay);
        else
            SoundOutput::shared().remove(*sound);
    }
    void release(CellsView&, Point) override {}
    bool scrollsSideways() const override { return false; }

private:
    LiveRef<Cell> const cell;
    CountedRef<Sound> const sound;
    bool isPlaying = true;
};

}

bool PlayClickedPicture(Cell& cell)
{
    PictureContent const* const picture = pictureIn(cell);
    if (!picture)
        return false;
    Cell *first = &cell, *last = &cell;
    while (arePicturesOfAGroup(*first, first->node().previous))
        first = first->node().previous;
    while (arePicturesOfAGroup(*last, last->node().next))
        last = last->node().next;
    if (first == last && cell.type != CellType::Movie && picture->sounds().empty())
        return false;
    SelectCellRange(cell.notebook(), *first, *last);
    return AnimateSelection(cell.notebook());
}

std::unique_ptr<NotebookPress> PressSoundOfPlot(Cell& cell, Point point)
{
    PictureContent const* const picture = pictureIn(cell);
    CountedRef<Sound> sound = picture ? picture->soundAt(point) : CountedRef<Sound>();
    return sound ? std::make_unique<PlotSoundPress>(cell, std::move(sound)) : nullptr;
}
