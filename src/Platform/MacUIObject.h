// The root of windows, views, menus and toolbars.
#pragma once

#include "Foundation/FEObject.h"

class MacEvent;

class MacUIObject : public FERefCountedObject
{
public:
    // Answers whether the event is dealt with.
    virtual bool handleEvent(MacEvent&) { return false; }
};
