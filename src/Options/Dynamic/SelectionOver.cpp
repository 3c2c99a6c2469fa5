#include "Options/Dynamic/SelectionOver.h"

#include "Containers/List.h"
#include "Foundation/Everlasting.h"
#include "Options/Dynamic/OptionTriggers.h"
#include "Options/FrontEndValues.h"

namespace {

using WatchedObjects = List<SelectionOverObject>;

WatchedObjects& watchedObjects()
{
    static Everlasting<WatchedObjects> only;
    return *only;
}

}

SelectionOverObject& AddSelectionOverObject(DocumentObject const& object)
{
    WatchedObjects& watched = watchedObjects();
    const SelectionOverObject element = {object, GetOptionObjects().isSelectionOver(object)};
    if (WatchedObjects::Node* const known = watched.findNode(element))
        return known->value;
    watched.add(element);
    return watched.lastNode()->value;
}

void ForgetSelectionOverObjects(void const* gone)
{
    WatchedObjects::Iterator walk = watchedObjects().createIterator();
    while (walk.hasMore()) {
        SelectionOverObject& element = walk.next();
        DocumentObject const& object = element.object;
        if (gone != object.notebook && gone != object.cell && gone != object.box)
            continue;
        GetOptionTriggers().forget(&element.trigger);
        watchedObjects().remove(element);
    }
}

void UpdateSelectionOver(Notebook* notebook)
{
    WatchedObjects::Iterator walk = watchedObjects().createIterator();
    while (walk.hasMore()) {
        SelectionOverObject& element = walk.next();
        if (element.object.notebook != notebook)
            continue;
        const bool isOver = GetOptionObjects().isSelectionOver(element.object);
        if (std::exchange(element.isOver, isOver) != isOver)
            GetOptionTriggers().fire(&element.trigger);
    }
}
