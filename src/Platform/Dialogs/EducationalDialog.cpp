#include "Platform/Dialogs/EducationalDialog.h"

#include "Foundation/ProgramState.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/ItemDialog.h"

#include <utility>

namespace {

bool isOn(StyleOption option)
{
    return option != StyleOption::None && GetCellStyleBool(GetGlobalCellStyle(), option);
}

class Explanation final : public ItemDialog
{
public:
    Explanation(DialogID id, StyleOption option) : ItemDialog(id), option_(option) {}

    bool isAccepted = false;

protected:
    bool fillItems(bool) override
    {
        item(ExplainBeepItem::DontExplainAgain).setEnabled(isOn(option_));
        return true;
    }

    bool itemUsed(int item, bool) override
    {
        static_assert(int(ExplainBeepItem::DontExplainAgain) == int(BreakTemplateItem::DontAskAgain));
        if (item == ExplainBeepItem::DontExplainAgain && isOn(option_))
            ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), option_, false));
        isAccepted = item == ExplainBeepItem::OK || item == ExplainBeepItem::DontExplainAgain;
        return isAccepted || item == ExplainBeepItem::Cancel || item == CancelItem;
    }

private:
    const StyleOption option_;
};

class PrintingFormat final : public ItemDialog
{
public:
    explicit PrintingFormat(int choice) : ItemDialog(DialogID::GraphicsPrintingFormat), choice(choice) {}

    int choice;

protected:
    bool fillItems(bool) override
    {
        for (int format = 1; format <= FormatCount; ++format)
            item(GraphicsPrintingFormatItem::Automatic + format - 1).setValue(format == choice);
        return true;
    }

    bool itemUsed(int item, bool) override
    {
        const int format = item - GraphicsPrintingFormatItem::Automatic + 1;
        if (format >= 1 && format <= FormatCount)
            choice = format;
        if (item == GraphicsPrintingFormatItem::Cancel || item == CancelItem)
            choice = -1;
        return choice == -1 || item == GraphicsPrintingFormatItem::OK;
    }

private:
    static constexpr int FormatCount = 4;
};

}

bool EducationalDialog(DialogID id, StyleOption option, bool* shown)
{
    if (NoDialogMode || (option != StyleOption::None && !isOn(option)) ||
        (shown && std::exchange(*shown, true)))
        return true;
    const auto dialog = CountedRef<Explanation>::make(id, option);
    if (ItemDialog::create(dialog, {.isShown = false}))
        dialog->runModal();
    return dialog->isAccepted;
}
