#include "Kernels/Dynamic/NumberedObjects.h"

#include "Boxes/Box.h"
#include "Cells/Cell.h"
#include "Foundation/Everlasting.h"
#include "Notebook/Notebook.h"
#include "Options/EvaluationContext.h"

#include <algorithm>
#include <unordered_map>

namespace {

constexpr int NumberStep = 16;

void const* innermostOf(Place const& place)
{
    if (place.box)
        return place.box;
    return place.cell ? static_cast<void const*>(place.cell) : place.notebook;
}

class Objects
{
public:
    NumberedObject const& get(Place const& place)
    {
        void const* const innermost = innermostOf(place);
        if (NumberedObject const* const known = knownAs(innermost)) {
            if (known->isAlive() && (!place.box || known->cell() == place.cell))
                return *known;
            remove(known->number);
        }
        if (objects.size() >= sweepSize)
            sweep();
        last += NumberStep;
        return add(last, place);
    }

    void renew(int number, Place const& place)
    {
        remove(number);
        if (NumberedObject const* const known = knownAs(innermostOf(place)))
            remove(known->number);
        add(number, place);
    }

    NumberedObject const* find(int number) const
    {
        auto const found = objects.find(number & ~(NumberStep - 2));
        return found != objects.end() && found->second.isAlive() ? &found->second : nullptr;
    }

    NumberedObject const* knownAs(void const* object) const
    {
        auto const found = numbers.find(object);
        return found != numbers.end() ? &objects.at(found->second) : nullptr;
    }

    std::vector<int> numbersIn(Notebook const& notebook) const
    {
        std::vector<int> found;
        for (auto const& [number, object] : objects)
            if (object.isAlive() && object.notebook() == &notebook)
                found.push_back(number);
        return found;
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
        const auto isInside = [&](NumberedObject const& object) { return object.isOf(notebook); };
        std::erase_if(numbers, [&](auto const& entry) { return isInside(objects.at(entry.second)); });
        std::erase_if(objects, [&](auto const& entry) { return isInside(entry.second); });
    }

private:
    NumberedObject const& add(int number, Place const& place)
    {
        numbers[innermostOf(place)] = number;
        if (place.box)
            place.box->set(BoxMark::HasObjectNumber);
        return objects.try_emplace(number, number, place).first->second;
    }

    // Cells go without a word.
    void sweep()
    {
        std::erase_if(numbers, [this](auto const& entry) { return !objects.at(entry.second).isAlive(); });
        std::erase_if(objects, [](auto const& entry) { return !entry.second.isAlive(); });
        sweepSize = std::max(leastSweepSize, 2 * objects.size());
    }

    static constexpr std::size_t leastSweepSize = 1024;

    std::unordered_map<int, NumberedObject> objects;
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

NumberedObject::NumberedObject(int number, Place const& place)
    : number(number), box(place.box), place(place), object(innermostOf(place))
{}

// Cells move between notebooks.
Notebook* NumberedObject::notebook() const
{
    return place.cell ? &place.cell->notebook() : place.notebook.get();
}

bool NumberedObject::isOf(Notebook const& notebook) const
{
    return place.notebook == LiveRef<Notebook>(const_cast<Notebook&>(notebook));
}

bool NumberedObject::isAlive() const
{
    return object == place.notebook.get() || (place.cell && (box || object == place.cell.get()));
}

NumberedObject const* NumberedObjectAt(Place const& place)
{
    if (!place.notebook)
        return nullptr;
    return &objects().get({place.notebook, place.cell, place.cell ? place.box : nullptr});
}

NumberedObject const* FindNumberedObject(int number)
{
    return objects().find(number);
}

std::vector<int> ObjectNumbersIn(Notebook const& notebook)
{
    return objects().numbersIn(notebook);
}

int ObjectNumberOf(Box const& box)
{
    NumberedObject const* const object = objects().knownAs(&box);
    return object ? object->number : 0;
}

void ReplaceNumberedObject(int number, Place const& place)
{
    objects().renew(number, place);
}

void ForgetNumberedObject(int number)
{
    objects().remove(number);
}

void ForgetNumberedObjectsOf(Notebook const& notebook)
{
    objects().removeAllOf(notebook);
}
