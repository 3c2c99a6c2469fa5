// What screen readers get of views that the program draws.
#pragma once

class MacView;
class QWidget;

// For all views that tell a text (MacView::readableText).
void ServeScreenReaders();
bool IsScreenReaderActive();
// That text, or the caret in it, is another one now.
void TellScreenReaders(MacView const& view);
// Keys are for it again, after a menu or after another view.
void TellScreenReadersOfFocus(QWidget& widget, bool isAfterMenu);
