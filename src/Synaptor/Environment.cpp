#include "Synaptor/Environment.h"

#include <algorithm>

namespace {

// The links opened last are mostly the first to go.
std::unique_ptr<SYLink> TakeOut(std::vector<std::unique_ptr<SYLink>>& links, SYLink* link)
{
    const auto found =
        std::find_if(links.rbegin(), links.rend(), [link](auto const& owned) { return owned.get() == link; });
    if (found == links.rend())
        return nullptr;
    std::unique_ptr<SYLink> taken = std::move(*found);
    links.erase(std::next(found).base());
    return taken;
}

}

SYEnvironment::~SYEnvironment()
{
    while (!links.empty())
        close(links.back().get());
}

SYLink* SYEnvironment::open()
{
    links.push_back(std::make_unique<SYLink>(*this));
    return links.back().get();
}

void SYEnvironment::close(SYLink* link)
{
    std::unique_ptr<SYLink> taken = TakeOut(links, link);
    if (!taken)
        return;
    taken->close();
    if (taken->hasHandlesOut())
        closedLinks.push_back(std::move(taken));
}

void SYEnvironment::forget(SYLink* link)
{
    TakeOut(closedLinks, link);
}

SYEnvironment* SYInitialize()
{
    return new SYEnvironment;
}

void SYDeinitialize(SYEnvironment* environment)
{
    delete environment;
}

SYLink* SYLoopbackOpen(SYEnvironment* environment, int* error)
{
    if (error)
        *error = SYErrorNone;
    return environment->open();
}

void SYClose(SYLink* link)
{
    if (link)
        link->environment.close(link);
}
