#include "Dialogs/Lists/EntryDialog.h"

#include "Dialogs/ExpressionField.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/FileNameExpressions.h"

#include <algorithm>
#include <string_view>

namespace {

ExprObject const* partOf(ExprObject const& entry, EntryField const& field)
{
    if (field.setting)
        return SettingIn(entry.part(2), field.setting);
    if (field.part == 0)
        return &entry;
    return field.subpart ? entry.part(field.part, field.subpart) : entry.part(field.part);
}

ExprRef withPart(ExprRef const& entry, EntryField const& field, ExprRef part)
{
    if (field.setting)
        return ExprReplacePart(entry, 2, WithSetting(entry->part(2), field.setting, part));
    if (field.part == 0)
        return part;
    if (field.subpart)
        part = ExprReplacePart(entry->part(field.part), field.subpart, std::move(part));
    return ExprReplacePart(entry, field.part, std::move(part));
}

std::vector<ControlItem> choicesOf(EntryPart form)
{
    if (form == EntryPart::State)
        return {{String(u"Automatic")}, {String(u"True")}, {String(u"False")}};
    std::vector<ControlItem> families;
    for (std::string const& family : GetInstalledFontFamilies())
        families.push_back({String(FromUTF8(family))});
    return families;
}

}

String PathOfEntry(ExprObject const* entry)
{
    const std::string path = entry && !entry->isAtom() ? FileNameExprToPath(entry) : std::string();
    return !path.empty() ? String(FromUTF8(path)) : entry ? ExprToUnicode(entry) : String();
}

ExprObject const* SettingIn(ExprObject const* settings, char const* name)
{
    for (int i = 1; settings && settings->isList() && i <= settings->length(); ++i)
        if (ExprObject const* const rule = settings->part(i);
            rule->isRule() && rule->text(1) && std::string_view(rule->text(1)) == name)
            return rule->part(2);
    return nullptr;
}

ExprRef WithSetting(ExprRef const& settings, char const* name, ExprRef const& value)
{
    std::vector<ExprRef> rules;
    if (settings && settings->isList())
        rules = ArgumentsOf(settings.get());
    const auto same = std::ranges::find_if(rules, [&](ExprRef const& rule) {
        return rule->isRule() && rule->text(1) && std::string_view(rule->text(1)) == name;
    });
    if (same != rules.end() && value)
        *same = ExprReplacePart(*same, 2, value);
    else if (same != rules.end())
        rules.erase(same);
    else if (value)
        rules.push_back(MakeRuleExpr(MakeStringExpr(name), value));
    return MakeListExpr(std::span(rules));
}

ExprRef EntryDialog::run()
{
    const CountedRef<ItemDialog> held(this);
    if (create(held, {.isShown = false}))
        runModal();
    return isKept ? entry : nullptr;
}

bool EntryDialog::fillItems(bool)
{
    setTitle(String(title));
    for (EntryField const& field : fields)
        show(field);
    editItem(fields.front().item);
    return true;
}

void EntryDialog::show(EntryField const& field)
{
    ExprObject const* const part = partOf(*entry, field);
    DesktopControl& control = item(field.item);
    switch (field.form) {
    case EntryPart::Text:
        control.setText(part ? ExprToUnicode(part).view() : std::u16string_view());
        break;
    case EntryPart::Expression:
        ShowExpression(*this, field.item, part);
        break;
    case EntryPart::File:
        control.setText(PathOfEntry(part));
        break;
    case EntryPart::Switch:
        control.setValue(part && part->text() && std::string_view(part->text()) == "True");
        break;
    case EntryPart::State:
    case EntryPart::Font:
        control.setItems(choicesOf(field.form));
        // A font that is not installed stays in the entry, and no other one seems to be chosen.
        if (!control.chooseValue(part ? ExprToUnicode(part).view() : u"Automatic"))
            control.setValue(0);
        break;
    }
    shown[field.item] = shownIn(field.item);
}

std::u16string EntryDialog::shownIn(int number) const
{
    DesktopControl const& control = item(number);
    return control.kind() == ControlKind::CheckBox ? std::u16string(control.value() ? u"True" : u"False")
                                                   : std::u16string(control.text().view());
}

ExprRef EntryDialog::read(EntryField const& field)
{
    const std::u16string text = shownIn(field.item);
    switch (field.form) {
    case EntryPart::Expression:
        return ReadExpression(*this, field.item, TextResource::syntaxErrorInOptionValue);
    case EntryPart::File:
        return text.find(u'[') == text.npos
                   ? FileNameToExpression(ToUTF8(text))
                   : ReadExpression(*this, field.item, TextResource::syntaxErrorInOptionValue);
    case EntryPart::Switch:
    case EntryPart::State:
        return MakeSymbolExpr(ToUTF8(text));
    default:
        return MakeStringExprFromUnicode(text);
    }
}

bool EntryDialog::keep()
{
    const int name = fields.front().item;
    if (item(name).text().isEmpty()) {
        ReportError(TextResource::wantsName);
        editItem(name);
        return false;
    }
    ExprRef changed = entry;
    for (EntryField const& field : fields) {
        if (shown[field.item] == shownIn(field.item))
            continue;
        const ExprRef part = read(field);
        if (!part)
            return false;
        changed = withPart(changed, field, part);
    }
    entry = changed;
    return isKept = true;
}

bool EntryDialog::itemUsed(int used, bool)
{
    constexpr int ok = 1, cancel = 2;
    if (used == ok)
        return keep();
    use(used);
    return used == cancel || used == CancelItem;
}
