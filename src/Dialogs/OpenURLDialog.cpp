#include "Dialogs/OpenURLDialog.h"

#include "Files/Opening/Documents.h"
#include "Files/WebFiles.h"
#include "Foundation/Text/UTF8.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ItemDialog.h"

namespace {

constexpr auto LastAddress = StyleOption::OpenURLDialogSettingsURL;

class OpenURLDialog final : public ItemDialog
{
public:
    OpenURLDialog() : ItemDialog(DialogID::OpenURL) {}

    String address; // empty until Open

private:
    // Another address of the same kind is what people write next.
    bool fillItems(bool) override
    {
        constexpr std::u16string_view separator = u"://";
        DesktopControl& field = item(OpenURLItem::Address);
        field.setText(String(GetCellStyleString(GetGlobalCellStyle(), LastAddress)));
        editItem(OpenURLItem::Address);
        const String shown = field.text();
        if (const std::size_t scheme = shown.view().find(separator); scheme != shown.view().npos)
            field.selectText(int(scheme + separator.size()), shown.length());
        return true;
    }
    bool itemUsed(int used, bool) override
    {
        if (used == OpenURLItem::Open) {
            address = item(OpenURLItem::Address).text();
            const String kept(FromUTF8(URLForOthers(address.toUTF8())));
            ApplyGlobalOptionChanges(
                SetCellStyleString(GetGlobalCellStyle(), LastAddress, kept.toInternedLinkText()));
        }
        return used == OpenURLItem::Open || used == OpenURLItem::Cancel || used == CancelItem;
    }
};

}

bool RunOpenURLDialog()
{
    const auto dialog = CountedRef<OpenURLDialog>::make();
    if (ItemDialog::create(dialog, {.isShown = false}))
        dialog->runModal();
    return !dialog->address.isEmpty() && OpenFile(dialog->address.toUTF8());
}
