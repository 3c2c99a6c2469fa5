// Opens every dialog that the menus lead to, looks at it, and presses Escape. What is wrong then is a line
// that begins with "wrong".
#pragma once

#include "Support/DialogLook.h"
#include "Support/MenuUser.h"

namespace test {

class DialogUser
{
public:
    // The next line of steps.
    std::string operator()()
    {
        QWidget* const dialog = shownDialog();
        if (std::exchange(isEscaped, false) && dialog)
            return wrong("Escape leaves it"), std::string();
        if (dialog) {
            ++seen;
            if (const std::string faults =
                    dialog == openDialog() && isOwnDialog(*dialog) ? faultsOfLook(*dialog) : "";
                !faults.empty())
                wrong(faults);
            isEscaped = true;
            return "Escape";
        }
        if (items.empty())
            items = itemsWithDialogs();
        if (next == items.size()) {
            std::printf("%d dialogs were seen\n", seen);
            return {};
        }
        return "@1 {" + items[next++] + "}";
    }

private:
    // Some are documents.
    static QWidget* shownDialog()
    {
        DesktopWindow* const front = GetFrontDocumentWindow();
        const bool isDocument = front && WindowNotebook(front) && IsDialogWindow(*WindowNotebook(front));
        return openDialog() || !isDocument ? openDialog() : front->toolkitWidget();
    }
    static std::vector<std::string> itemsWithDialogs()
    {
        std::vector<std::string> all = MenuUser::items();
        std::erase_if(all, [](std::string const& item) { return !item.ends_with("..."); });
        return all;
    }
    void wrong(std::string const& fault) const
    {
        std::printf("wrong: %s: %s\n", items[next - 1].c_str(), fault.c_str());
    }

    std::vector<std::string> items;
    std::size_t next = 0;
    int seen = 0;
    bool isEscaped = false;
};

}
