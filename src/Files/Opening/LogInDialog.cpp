#include "Files/Opening/LogInDialog.h"

#include "Foundation/Text/UTF8.h"
#include "Platform/Dialogs/ItemDialog.h"

#include <utility>

namespace {

class LogInDialog final : public ItemDialog
{
public:
    explicit LogInDialog(WebAnswer const& asking) : ItemDialog(DialogID::LogIn), asking(asking) {}

    std::optional<WebLogIn> logIn;

private:
    bool fillItems(bool) override
    {
        item(LogInItem::Site).setText(FromUTF8(asking.askingSite));
        item(LogInItem::Room).setText(FromUTF8(asking.room));
        setItemVisible(LogInItem::Room, !asking.room.empty());
        setItemVisible(LogInItem::IsOpen, !asking.askingSite.starts_with("https:"));
        setFocus(&item(LogInItem::Name));
        return true;
    }
    bool itemUsed(int used, bool) override
    {
        if (used == LogInItem::OK)
            logIn = {asking.askingSite, item(LogInItem::Name).text().toUTF8(),
                     item(LogInItem::Password).text().toUTF8()};
        return used == LogInItem::OK || used == LogInItem::Cancel || used == CancelItem;
    }

    WebAnswer const& asking;
};

}

std::optional<WebLogIn> AskForLogIn(WebAnswer const& asking)
{
    const auto dialog = CountedRef<LogInDialog>::make(asking);
    if (ItemDialog::create(dialog, {.isShown = false, .alwaysNew = true}))
        dialog->runModal();
    return std::move(dialog->logIn);
}
