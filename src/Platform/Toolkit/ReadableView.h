// What screen readers get of views that the program draws.
#pragma once

class MacView;

// For all views that tell a text (MacView::readableText).
void ServeScreenReaders();
bool IsScreenReaderActive();
// That text, or the caret in it, is another one now.
void TellScreenReaders(MacView const& view);
