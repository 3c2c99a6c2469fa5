// The clipboard that the user copies to and pastes from, and its way to other programs and back.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"

struct MenuCommandRecord;

// Their numbers are those of the commands' keywords.
enum class ClipboardFormat
{
    Best = -1,
    V20Notebook = 1,
    Text = 3,
    PlainText = 4,
    FormattedText = 5,
    InputText = 6,
    Package = 7,
    CellExpression = 9,
    NotebookExpression = 10,
    CompleteNotebook = 11,
    EPS = 14,
    PDF = 15,
    SVG = 16,
    PICT = 17,
    PICTBitmap = 18,
    PICTEmbeddedPS = 19,
    QGF = 20,
    QuickTime = 22,
    RTF = 23,
    PlainRTF = 24,
    TIFF = 27,
    WAV = 28,
    MathML = 31 // no keyword
};
// What the argument of the command names.
ClipboardFormat ClipboardFormatOf(MenuCommandRecord const& record, ClipboardFormat otherwise);

Clipboard& ApplicationClipboard();
// Promises what the application's clipboard holds in all forms that other programs may ask for.
void OfferApplicationClipboard();
// Gives other programs, and the next paste, this one form. False, after a message, when there is none.
bool OfferInFormat(Clipboard const& copied, ClipboardFormat format);
// Whether a paste would find something.
bool CanPasteSomething();
// Before a paste: what another program has copied since comes into the application's clipboard, in the best
// form or the one asked for. Questions may be asked meanwhile.
void FetchSystemClipboard(Notebook& target, ClipboardFormat format);
