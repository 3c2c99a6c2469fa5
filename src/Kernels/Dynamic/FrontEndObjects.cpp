#include "Kernels/Dynamic/FrontEndObjects.h"

#include "Boxes/Box.h"
#include "Cells/CellRecord.h"
#include "Foundation/Everlasting.h"
#include "Notebook/Notebook.h"
#include "Options/EvaluationContext.h"

#include <algorithm>
#include <unordered_map>

namespace {

constexpr int NumberStep = 16;

void const* innermostOf(Notebook* notebook, cellRecord* cell, Box* box)
{
    if (box)
        return box;
    return cell ? static_cast<void const*>(cell) : notebook;
}

class Objects
{
public:
    FEObj const& get(Notebook* notebook, cellRecord* cell, Box* box)
    {
        void const* const innermost = innermostOf(notebook, cell, box);
        if (FEObj const* const known = knownAs(innermost)) {
            if (known->isAlive() && (!box || known->cell() == cell))
                return *known;
            remove(known->number);
        }
        if (objects.size() >= sweepSize)
            sweep();
        last += NumberStep;
        numbers[innermost] = last;
        if (box)
            box->set(BoxMark::HasObjectNumber);
        return objects.try_emplace(last, last, notebook, cell, box).first->second;
    }

    void renew(int number, cellRecord& cell, Box* box)
    {
        remove(number);
        void const* const innermost = innermostOf(nullptr, &cell, box);
        if (FEObj const* const known = knownAs(innermost))
            remove(known->number);
        numbers[innermost] = number;
        if (box)
            box->set(BoxMark::HasObjectNumber);
        objects.try_emplace(number, number, &cell.notebook(), &cell, box);
    }

    FEObj const* find(int number) const
    {
        auto const found = objects.find(number & ~(NumberStep - 2));
        return found != objects.end() && found->second.isAlive() ? &found->second : nullptr;
    }

    FEObj const* knownAs(void const* object) const
    {
        auto const found = numbers.find(object);
        return found != numbers.end() ? &objects.at(found->second) : nullptr;
    }

    void remove(int number)
    {
        if (auto const found = objects.find(number); found != objects.end()) {
            numbers.erase(found->second.innermost());
            objects.erase(found);
        }
    }

    void removeAllOf(Notebook const& notebook)
    {
        const auto isInside = [&](FEObj const& object) { return object.isOf(notebook); };
        std::erase_if(numbers, [&](auto const& entry) { return isInside(objects.at(entry.second)); });
        std::erase_if(objects, [&](auto const& entry) { return isInside(entry.second); });
    }

private:
    // Cells go without a word.
    void sweep()
    {
        std::erase_if(numbers, [this](auto const& entry) { return !objects.at(entry.second).isAlive(); });
        std::erase_if(objects, [](auto const& entry) { return !entry.second.isAlive(); });
        sweepSize = std::max(leastSweepSize, 2 * objects.size());
    }

    static constexpr std::size_t leastSweepSize = 1024;

    std::unordered_map<int, FEObj> objects;
    std::unordered_map<void const*, int> numbers; // by what they stand for
    std::size_t sweepSize = leastSweepSize;
    int last = 33; // 17 and 33 are the front end and its session
};

Objects& objects()
{
    static Everlasting<Objects> only;
    return *only;
}

}

FEObj::FEObj(int number, Notebook* notebook, cellRecord* cell, Box* box)
    : number(number), box(box), inNotebook(notebook), inCell(cell), object(innermostOf(notebook, cell, box))
{}

// Cells move between notebooks.
Notebook* FEObj::notebook() const
{
    return inCell ? &inCell->notebook() : inNotebook.get();
}

bool FEObj::isOf(Notebook const& notebook) const
{
    return inNotebook == LiveRef<Notebook>(const_cast<Notebook&>(notebook));
}

bool FEObj::isAlive() const
{
    return object == inNotebook.get() || (inCell && (box || object == inCell.get()));
}

FEObj const* GetFEObj(Notebook* notebook, cellRecord* cell, Box* box)
{
    return notebook ? &objects().get(notebook, cell, cell ? box : nullptr) : nullptr;
}

FEObj const* GetFEObj(EvaluationContext const& context)
{
    return GetFEObj(context.notebook(), context.cell(), context.box());
}

FEObj const* FEObjFromNumber(int number)
{
    return objects().find(number);
}

int FEObjNumberOf(Box const& box)
{
    FEObj const* const object = objects().knownAs(&box);
    return object ? object->number : 0;
}

void RenewFEObj(int number, cellRecord& cell, Box* box)
{
    objects().renew(number, cell, box);
}

void ForgetFEObj(int number)
{
    objects().remove(number);
}

void ForgetFEObjsOf(Notebook const& notebook)
{
    objects().removeAllOf(notebook);
}
