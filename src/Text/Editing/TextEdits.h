// Changes of a text at its selection. Objects that must not be deleted stop them: then nothing is changed,
// and the answer is false.
#pragma once

#include "Text/Editing/TextSelection.h"
#include "Text/StyledText.h"

// How text looks that is typed at the selection.
TextFormat TypingFormat(StyledText const& text, TextSelection const& selection);

// False for a caret too.
bool DeleteSelection(StyledText& text, TextSelection& selection);
// The character before or behind a caret. What is typed next looks like the last one of its run.
bool DeleteCharacter(StyledText& text, TextSelection& selection, bool isForward);

// Put in the place of the selection; the caret stands behind them.
bool InsertText(StyledText& text, TextSelection& selection, std::u16string_view characters);
bool InsertStyledText(StyledText& text, TextSelection& selection, StyledText const& inserted);
bool InsertObject(StyledText& text, TextSelection& selection, std::unique_ptr<TextObject> object);

// As keys do it: afterwards names, aliases and the style's replacements are put in (Text/Editing/Typing.h).
bool TypeText(StyledText& text, TextSelection& selection, std::u16string_view characters);
// A new line, indented like the one before where the settings say so.
bool TypeLinebreak(StyledText& text, TextSelection& selection);

// At a caret it is for what is typed there.
void ChangeSelectedFormat(StyledText& text, TextSelection& selection,
                          std::function<void(TextRun&)> const& changeRun);
void StyleSelectedText(StyledText& text, TextSelection& selection, TextStyleChange const& change);
