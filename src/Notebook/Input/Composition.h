// Text that an input method composes: it shows underlined at the caret while it may still change, and is
// typed when it is settled. Until then the notebook counts as it was, for Undo as well.
#pragma once

#include <string_view>

class DesktopEvent;
class Notebook;
class NotebookView;

struct ComposedText
{
    std::u16string_view settled;
    std::u16string_view open; // may still change; it takes the place of what was open before
    int caret = -1;           // in the open text; at its end when it is negative
};
// Between cells a new one is made for it. Without any text the composition is given up.
void ComposeText(Notebook& notebook, ComposedText const& text);
// Something else is about to happen: what was composed counts as typed.
void SettleComposition();

// False for an event that is no business of input methods.
bool HandleInputMethod(NotebookView& view, Notebook& notebook, DesktopEvent& event);
