// The clipboard that the user copies to and pastes from, and its way to other programs and back.
#pragma once

#include "Notebook/Clipboard/Clipboard.h"
#include "Options/KeywordTypes.h"

struct CommandRecord;

// Whatever serves best.
constexpr ClipboardFormat BestClipboardFormat{};
constexpr bool KeepsStyles(ClipboardFormat format)
{
    return format == BestClipboardFormat || format == ClipboardFormat::RTF ||
           format == ClipboardFormat::FormattedText;
}
// What the argument of the command names.
ClipboardFormat ClipboardFormatOf(CommandRecord const& record, ClipboardFormat otherwise);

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
