// What screen readers get of views that the program draws.
#pragma once

class DesktopView;
class QAccessibleEvent;
class QWidget;

// For all views that tell a text (DesktopView::readableText).
void ServeScreenReaders();
bool IsScreenReaderActive();
// For tests, whose desktop has no reader. Null for the desktop's own.
using ReaderOfEvents = void (*)(QAccessibleEvent& event);
void ReadEventsInstead(ReaderOfEvents reader);
// That text, or the caret in it, is another one now.
void TellScreenReaders(DesktopView const& view);
// Keys are for it again, after a menu or after another view.
void TellScreenReadersOfFocus(QWidget& widget, bool isAfterMenu);
