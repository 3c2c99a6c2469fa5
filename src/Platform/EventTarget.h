// The root of windows, views, menus and toolbars.
#pragma once

#include "Foundation/CountedObject.h"

class DesktopEvent;

class EventTarget : public CountedObject
{
public:
    // Answers whether the event is dealt with.
    virtual bool handleEvent(DesktopEvent&) { return false; }
};
