#include "Platform/Dialogs/EducationalDialog.h"

#include "Foundation/ShellState.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/NoteDialog.h"

#include <utility>

namespace {

bool isOn(CellStyleCommand option)
{
    return option != CellStyleCommand::None && GetCellStyleBool(GetGlobalCellStyle(), option);
}

class Explanation final : public NoteDialog
{
public:
    Explanation(DialogID id, CellStyleCommand option) : NoteDialog(id), option_(option) {}

    bool isAccepted = false;

protected:
    bool initFunction(bool, bool) override
    {
        item(ExplainBeepItem::DontExplainAgain).setEnabled(isOn(option_));
        return true;
    }

    bool itemsFunction(int item, bool) override
    {
        static_assert(int(ExplainBeepItem::DontExplainAgain) == int(BreakTemplateItem::DontAskAgain));
        if (item == ExplainBeepItem::DontExplainAgain && isOn(option_))
            ApplyGlobalOptionChanges(SetCellStyleBool(GetGlobalCellStyle(), option_, false));
        isAccepted = item == ExplainBeepItem::OK || item == ExplainBeepItem::DontExplainAgain;
        return isAccepted || item == ExplainBeepItem::Cancel || item == CancelItem;
    }

private:
    const CellStyleCommand option_;
};

class PrintingFormat final : public NoteDialog
{
public:
    explicit PrintingFormat(int choice) : NoteDialog(DialogID::GraphicsPrintingFormat), choice(choice) {}

    int choice;

protected:
    bool initFunction(bool, bool) override
    {
        for (int format = 1; format <= FormatCount; ++format)
            item(GraphicsPrintingFormatItem::Automatic + format - 1).setValue(format == choice);
        return true;
    }

    bool itemsFunction(int item, bool) override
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

bool EducationalDialog(DialogID id, CellStyleCommand option, bool* shown)
{
    if (NoDialogMode || (option != CellStyleCommand::None && !isOn(option)) ||
        (shown && std::exchange(*shown, true)))
        return true;
    const auto dialog = FERef<Explanation>::make(id, option);
    if (NoteDialog::create(dialog, {.isShown = false}))
        dialog->runModal();
    return dialog->isAccepted;
}
