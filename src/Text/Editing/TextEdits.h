// Changes of a text at its selection. Objects that must not be deleted stop them: then nothing is changed,
// and the answer is false.
#pragma once

#include "Text/Editing/TextSelection.h"
#include "Text/VXRec.h"

// How text looks that is typed at the selection.
TextFormat TypingFormat(VXRec const& text, TextSelection const& selection);

// False for a caret too.
bool DeleteSelection(VXRec& text, TextSelection& selection);
// The character before or behind a caret. What is typed next looks like the last one of its run.
bool DeleteCharacter(VXRec& text, TextSelection& selection, bool isForward);

// Put in the place of the selection; the caret stands behind them.
bool InsertText(VXRec& text, TextSelection& selection, std::u16string_view characters);
bool InsertRecord(VXRec& text, TextSelection& selection, VXRec const& inserted);
bool InsertObject(VXRec& text, TextSelection& selection, std::unique_ptr<TextObject> object);

// As keys do it: afterwards names, aliases and the style's replacements are put in (Text/Editing/Typing.h).
bool TypeText(VXRec& text, TextSelection& selection, std::u16string_view characters);
// A new line, indented like the one before where the settings say so.
bool TypeLinebreak(VXRec& text, TextSelection& selection);

// At a caret it is for what is typed there.
void ChangeSelectedFormat(VXRec& text, TextSelection& selection,
                          std::function<void(FormatRec&)> const& changeRun);
void VXSetSelectionStyle(VXRec& text, TextSelection& selection, TextStyleChange const& change);
