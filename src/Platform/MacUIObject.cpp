#include "Platform/MacUIObject.h"

bool MacUIObject::handleEvent(MacEvent&)
{
    return false;
}

void MacPropertyObject::setProperty(std::uint32_t tag, std::string_view bytes)
{
    properties_[tag] = bytes;
}

std::string_view MacPropertyObject::getProperty(std::uint32_t tag) const
{
    const auto found = properties_.find(tag);
    return found == properties_.end() ? std::string_view() : found->second;
}
