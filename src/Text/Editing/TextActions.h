// What editing commands do to a text and its selection, and the table that finds it by command.
//
// As for formulas (Editing/EditingActions.h) an action answers how many repetitions it has performed; whoever
// runs it records undo. Where the caret came upon a cell in the text or an end of it, `limit` says so.
#pragma once

#include "Options/CommandTypes.h"

#include <string_view>

class StyledText;
struct TextSelection;

int RunTextAction(CommandOrOption command, StyledText& text, TextSelection& selection, int count);

// What someone hears who lets motions speak: the text that was passed over, or the character before a caret
// that did not move. Whoever runs the action asks the style (SpeechNavigation) and speaks.
std::u16string_view TextPassedOver(StyledText const& text, TextSelection const& before,
                                   TextSelection const& after);
