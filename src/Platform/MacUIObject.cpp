#include "Platform/MacUIObject.h"

bool MacUIObject::handleEvent(MacEvent&)
{
    return false;
}

void MacPropertyObject::setProperty(std::uint32_t tag, std::string_view bytes)
{
    properties_[tag] = bytes;
}
