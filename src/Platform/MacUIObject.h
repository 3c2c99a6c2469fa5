// The roots of windows, views, menus and toolbars.
#pragma once

#include "Foundation/FEObject.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

class MacEvent;

class MacUIObject : public FERefCountedObject
{
public:
    // Answers whether the event is dealt with.
    virtual bool handleEvent(MacEvent& event);
};

// Keeps bytes for its callers under tags of their own.
class MacPropertyObject : public MacUIObject
{
public:
    void setProperty(std::uint32_t tag, std::string_view bytes);

private:
    std::map<std::uint32_t, std::string> properties_;
};

// What scripts of other programs may ask for by name and set.
class ScriptingObject
{
public:
    virtual ~ScriptingObject() = default;
};
