#include "Notebook/Clipboard/SystemClipboard.h"

#include "Export/ExportForms.h"
#include "Export/OfferedFlavors.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/OutsideContent.h"
#include "Options/CommandTable.h"
#include "Platform/Commands.h"
#include "Platform/Exchange/ExchangedData.h"
#include "Platform/UserInterrupt.h"

ClipboardFormat ClipboardFormatOf(CommandRecord const& record, ClipboardFormat otherwise)
{
    char const* const word = record.argument ? record.argument->text() : nullptr;
    return word ? KeywordFromName<ClipboardFormat>(word).value_or(otherwise) : otherwise;
}

Clipboard& ApplicationClipboard()
{
    static Everlasting<Clipboard> only;
    return *only;
}

void OfferApplicationClipboard()
{
    ExchangedItem item;
    for (const ExchangeFormat flavor : ExchangeFormatsOf(ApplicationClipboard()))
        item.addFormat(flavor);
    PutSystemClipboard({{std::move(item)}, [](ExchangeFormat flavor) {
                            return RenderInExchangeFormat(ApplicationClipboard(), flavor);
                        }});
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
    if (form->flavor == ExchangeFormat::Text && IsForReaders(format))
        form->data = WithoutPrivateCharacters(form->data);
    ExchangedItem item;
    item.addFormat(*form->flavor, std::move(form->data));
    PutSystemClipboard({{std::move(item)}});
    ApplicationClipboard().clear();
    return true;
}

bool CanPasteSomething()
{
    if (OwnsSystemClipboard() && !ApplicationClipboard().isEmpty())
        return true;
    return CanTakeOutsideContent(GetSystemClipboard());
}

void FetchSystemClipboard(Notebook& target, ClipboardFormat format)
{
    if (!OwnsSystemClipboard() || ApplicationClipboard().isEmpty())
        TakeOutsideContent(GetSystemClipboard(), ApplicationClipboard(), {target, format});
}
