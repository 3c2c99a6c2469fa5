#include "Containers/CachedMap.h"

namespace {

CachedMapBase* firstMap = nullptr;

}

CachedMapBase::CachedMapBase() : next(std::exchange(firstMap, this))
{}

CachedMapBase::~CachedMapBase()
{
    CachedMapBase** link = &firstMap;
    while (*link != this)
        link = &(*link)->next;
    *link = next;
}

void EmptyCachedMaps()
{
    for (CachedMapBase* map = firstMap; map; map = map->next)
        map->removeAll();
}
