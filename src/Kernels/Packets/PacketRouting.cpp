#include "Kernels/Packets/PacketRouting.h"

#include "Foundation/InternedStrings.h"
#include "Kernels/Kernel.h"

#include <algorithm>

bool ForwardPacketByName(ExprObject const& packet)
{
    char const* const name = packet.isAtom() ? packet.text() : packet.head()->text();
    if (!name)
        return false;
    // Only the user's own settings count: a notebook that is opened takes no packets from them.
    for (EvaluatorConfig const& config : EvaluatorsFor({})) {
        if (std::ranges::find(config.packetNames, name) == config.packetNames.end())
            continue;
        Kernel* const kernel = FindKernel(InternText(config.name), Launch::IfNeeded);
        if (!kernel)
            return false;
        packet.putToLink(kernel->links.main.get());
        SYEndPacket(kernel->links.main.get());
        SYFlush(kernel->links.main.get());
        return true;
    }
    return false;
}
