#include "Dialogs/OpenURLDialog.h"

#include "Files/Opening/Documents.h"
#include "Files/WebFiles.h"
#include "Foundation/Text/UTF8.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/NoteDialog.h"

namespace {

constexpr auto LastAddress = CellStyleCommand::OpenURLDialogSettingsURL;

class OpenURLDialog final : public NoteDialog
{
public:
    OpenURLDialog() : NoteDialog(DialogID::OpenURL) {}

    NString address; // empty until Open

private:
    // Another address of the same kind is what people write next.
    bool initFunction(bool, bool) override
    {
        constexpr std::u16string_view separator = u"://";
        MacControl& field = item(OpenURLItem::Address);
        field.setText(NString(GetCellStyleString(GetGlobalCellStyle(), LastAddress)));
        editItem(OpenURLItem::Address);
        const NString shown = field.text();
        if (const std::size_t scheme = shown.view().find(separator); scheme != shown.view().npos)
            field.selectText(int(scheme + separator.size()), shown.length());
        return true;
    }
    bool itemsFunction(int used, bool) override
    {
        if (used == OpenURLItem::Open) {
            address = item(OpenURLItem::Address).text();
            const NString kept(FromUTF8(URLForOthers(address.toUTF8())));
            ApplyGlobalOptionChanges(
                SetCellStyleString(GetGlobalCellStyle(), LastAddress, kept.getInternedCString()));
        }
        return used == OpenURLItem::Open || used == OpenURLItem::Cancel || used == CancelItem;
    }
};

}

bool RunOpenURLDialog()
{
    const auto dialog = FERef<OpenURLDialog>::make();
    if (NoteDialog::create(dialog, {.isShown = false}))
        dialog->runModal();
    return !dialog->address.isEmpty() && OpenFile(dialog->address.toUTF8());
}
