// Code that comes along with what is pasted or dropped.
#pragma once

class Clipboard;
class Notebook;
struct Cell;

enum class PastedCode
{
    Allowed, // also where there is none
    LeftOut,
    Refused // nothing is pasted at all
};

// People evaluate whole notebooks: what others have put into closed groups comes open into the user's own, so
// that he sees it before. False when it all shows.
bool TakeWithInputsShown(Notebook const& notebook, Clipboard const& copied, Clipboard& shown);
// From a place that is not trusted, it would run in the user's own notebook as soon as it shows: he decides.
PastedCode AskAboutPastedCode(Notebook& notebook, Clipboard const& clipboard);
// Nothing but the text of a cell that holds code. Linear syntax in it spells no boxes any more.
void BecomeCharacters(Cell& cell);
// Copies of the same, but of what holds code only the text, or a picture where graphics are in it.
void TakeWithoutCode(Clipboard const& foreign, Clipboard& harmless);
