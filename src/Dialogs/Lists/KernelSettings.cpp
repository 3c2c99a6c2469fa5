#include "Dialogs/Lists/KernelSettings.h"

#include "Dialogs/Lists/EntryDialog.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/Launch/EvaluatorConfig.h"
#include "Platform/Dialogs/ItemDialog.h"

#include <algorithm>
#include <array>

namespace {

namespace Item = KernelSettingsItem;

enum class UsedFor
{
    Everything,
    BasicOptions,
    RemoteMachines,
    AdvancedOptions
};

struct TextField
{
    int item;
    char const* setting;
    std::string EvaluatorConfig::*value;
    UsedFor usedFor;
};
constexpr TextField TextFields[] = {
    {Item::MachineName, "HostName", &EvaluatorConfig::host, UsedFor::RemoteMachines},
    {Item::LoginName, "RemoteLogin", &EvaluatorConfig::login, UsedFor::RemoteMachines},
    {Item::KernelProgram, "Executable", &EvaluatorConfig::executable, UsedFor::BasicOptions},
    {Item::LinkArguments, "SYOpenArguments", &EvaluatorConfig::linkArguments, UsedFor::AdvancedOptions},
    {Item::LaunchCommand, "LoginScript", &EvaluatorConfig::loginScript, UsedFor::AdvancedOptions},
};

struct Switch
{
    int item;
    char const* setting;
    UsedFor usedFor;
};
constexpr Switch Switches[] = {
    {Item::TranslateLineEnds, "TranslateReturns", UsedFor::AdvancedOptions},
    {Item::AppendNameToPrompts, "AppendNameToCellLabel", UsedFor::Everything},
    {Item::LaunchAtStart, "AutoStartOnLaunch", UsedFor::Everything},
    {Item::IsRawLink, "RawSynaptorProgram", UsedFor::AdvancedOptions},
};

// Inputs are text, as only the kernel knows how to read them.
constexpr char OptionsOfNotebooks[] = "NotebookOptions";
constexpr std::string_view OptionsForCalls =
    "{TraditionalFunctionNotation -> True, CommonDefaultFormatTypes -> {\"Input\" -> TextForm}}";

ExprRef truth(bool is)
{
    return MakeSymbolExpr(is ? "True" : "False");
}

std::u16string trimmed(std::u16string text)
{
    text.erase(text.find_last_not_of(u' ') + 1);
    return text;
}

class EditKernelDialog final : public ItemDialog
{
public:
    EditKernelDialog(ExprRef const& entry, std::span<ExprRef const> others)
        : ItemDialog(DialogID::KernelSettings), name(entry->text(1)), settings(entry->part(2)), others(others)
    {}

    ExprRef entry() const { return MakeRuleExpr(MakeStringExpr(name), settings); }
    bool isKept = false;

private:
    bool fillItems(bool) override
    {
        item(Item::KernelName).setText(String(name));
        item(isAdvanced() ? Item::Advanced : Item::Basic).setValue(1);
        show();
        editItem(Item::KernelName);
        return true;
    }

    bool itemUsed(int used, bool) override
    {
        if (used == Item::Cancel || used == CancelItem)
            return true;
        readFields();
        switch (used) {
        case Item::OK:
            return keep();
        case Item::Basic:
            set("SYOpenArguments", nullptr);
            set("LoginScript", nullptr);
            break;
        case Item::Advanced:
            beginAdvanced();
            break;
        case Item::Local:
        case Item::Remote:
            chooseMachine(used == Item::Local);
            break;
        case Item::WritesCalls:
            set(OptionsOfNotebooks, item(used).value() != 0 ? ParseStringToExpr(OptionsForCalls) : nullptr);
            return false;
        default:
            for (Switch const& each : Switches)
                if (each.item == used)
                    set(each.setting, truth(item(used).value() != 0));
            return false; // the caret stays where it is
        }
        show();
        return false;
    }

    // All begin as what the basic options come to.
    void beginAdvanced()
    {
        const EvaluatorConfig basic = config();
        for (TextField const& field : TextFields)
            if (field.usedFor == UsedFor::AdvancedOptions)
                set(field.setting, MakeStringExprFromUnicode(FromUTF8(basic.*field.value)));
    }

    EvaluatorConfig config() const { return EvaluatorConfig(*entry()); }
    bool isAdvanced() const { return SettingIn(settings.get(), "SYOpenArguments"); }
    void set(char const* setting, ExprRef const& value) { settings = WithSetting(settings, setting, value); }

    bool isUsed(UsedFor use, EvaluatorConfig const& shown) const
    {
        switch (use) {
        case UsedFor::BasicOptions:
            return !isAdvanced();
        case UsedFor::RemoteMachines:
            return !isAdvanced() && !shown.isLocal;
        case UsedFor::AdvancedOptions:
            return isAdvanced();
        default:
            return true;
        }
    }

    void show()
    {
        const EvaluatorConfig shown = config();
        for (TextField const& field : TextFields) {
            item(field.item).setText(FromUTF8(shown.*field.value));
            item(field.item).setEnabled(isUsed(field.usedFor, shown));
        }
        item(shown.isLocal ? Item::Local : Item::Remote).setValue(1);
        item(Item::Local).setEnabled(!isAdvanced());
        item(Item::Remote).setEnabled(!isAdvanced());
        item(Item::WritesCalls).setValue(SettingIn(settings.get(), OptionsOfNotebooks) != nullptr);
        const std::array marks = {shown.translatesReturns, shown.appendsNameToLabels, shown.startsWithProgram,
                                  !shown.usesPackets};
        for (std::size_t i = 0; i < std::size(Switches); ++i) {
            item(Switches[i].item).setValue(marks[i]);
            item(Switches[i].item).setEnabled(isUsed(Switches[i].usedFor, shown));
        }
    }

    // Only what the user has changed is said, so that everything else follows its usual values.
    void readFields()
    {
        const EvaluatorConfig before = config();
        for (TextField const& field : TextFields) {
            const std::u16string text = trimmed(std::u16string(item(field.item).text().view()));
            if (!isUsed(field.usedFor, before) || text == trimmed(FromUTF8(before.*field.value)))
                continue;
            const bool isUsual = text.empty() && field.usedFor != UsedFor::AdvancedOptions;
            set(field.setting, isUsual ? nullptr : MakeStringExprFromUnicode(text));
        }
    }

    // Each has a program of its own. What comes back through a network has its line ends changed.
    void chooseMachine(bool isLocal)
    {
        if (config().isLocal == isLocal)
            return;
        programs[!isLocal] = SettingIn(settings.get(), "Executable");
        set("Executable", programs[isLocal]);
        set("RemoteMachine", truth(!isLocal));
        set("TranslateReturns", truth(!isLocal));
    }

    bool keep()
    {
        const std::string wanted = item(Item::KernelName).text().toLinkText();
        const bool isTaken = std::ranges::any_of(
            others, [&](ExprRef const& other) { return other->text(1) && wanted == other->text(1); });
        if (isTaken && wanted != name) {
            ReportError(TextResource::evaluatorNameTaken, String(wanted).toUTF8());
            editItem(Item::KernelName);
            return false;
        }
        if (!wanted.empty())
            name = wanted;
        return isKept = true;
    }

    std::string name;
    ExprRef settings;
    std::span<ExprRef const> const others;
    std::array<ExprRef, 2> programs; // of remote and local machines, while the other is chosen
};

}

ExprRef NewKernelEntry(ExprRef const& name)
{
    return MakeRuleExpr(name, WithSetting(MakeListExpr(std::span<ExprRef>()), OptionsOfNotebooks,
                                          ParseStringToExpr(OptionsForCalls)));
}

ExprRef RunEditKernelDialog(ExprRef const& entry, std::span<ExprRef const> others)
{
    const auto dialog = CountedRef<EditKernelDialog>::make(entry, others);
    if (ItemDialog::create(dialog, {.isShown = false}))
        dialog->runModal();
    return dialog->isKept ? dialog->entry() : nullptr;
}
