#include "Notebook/Clipboard/SystemClipboard.h"

#include "Export/ExportForms.h"
#include "Export/OfferedFlavors.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/OutsideContent.h"
#include "Options/CommandTable.h"
#include "Platform/Commands.h"
#include "Platform/Exchange/MacDrag.h"
#include "Platform/UserInterrupt.h"

ClipboardFormat ClipboardFormatOf(MenuCommandRecord const& record, ClipboardFormat otherwise)
{
    int value = 0;
    char const* const word = record.argument ? record.argument->text() : nullptr;
    return word && CommandValueFromKeyword(record.command, word, value) ? ClipboardFormat(value) : otherwise;
}

Clipboard& ApplicationClipboard()
{
    static Everlasting<Clipboard> only;
    return *only;
}

void OfferApplicationClipboard()
{
    MacDragItem item;
    for (const Flavor flavor : FlavorsOf(ApplicationClipboard()))
        item.addFlavor(flavor);
    PutSystemScrap(
        {{std::move(item)}, [](Flavor flavor) { return RenderFlavor(ApplicationClipboard(), flavor); }});
}

bool OfferInFormat(Clipboard const& copied, ClipboardFormat format)
{
    Clipboard shown;
    const bool hidesCells = IsForReaders(format) && CopyShownCells(copied, shown);
    const int interrupts = UserInterruptCount();
    std::optional<RenderedForm> form = RenderForm(hidesCells ? shown : copied, format);
    if (!form || !form->flavor) {
        if (interrupts == UserInterruptCount())
            ReportError(TextResource::nothingToSaveAs);
        return false;
    }
    if (form->flavor == Flavor::Text && IsForReaders(format))
        form->data = WithPublicCharacters(form->data);
    MacDragItem item;
    item.addFlavor(*form->flavor, std::move(form->data));
    PutSystemScrap({{std::move(item)}});
    ApplicationClipboard().clear();
    return true;
}

bool CanPasteSomething()
{
    if (OwnsSystemScrap() && !ApplicationClipboard().isEmpty())
        return true;
    return CanTakeOutsideContent(GetSystemScrap());
}

void FetchSystemClipboard(Notebook& target, ClipboardFormat format)
{
    if (!OwnsSystemScrap() || ApplicationClipboard().isEmpty())
        TakeOutsideContent(GetSystemScrap(), ApplicationClipboard(), {target, format});
}
