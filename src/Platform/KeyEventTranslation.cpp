#include "Platform/KeyEventTranslation.h"

#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <optional>
#include <qnamespace.h>
#include <string>
#include <string_view>
#include <utility>

namespace {

using namespace std::string_view_literals;

struct Key
{
    int code = 0; // as the toolkit numbers keys: of a character its code, a letter's as a capital
    std::uint16_t modifiers = 0;

    friend bool operator==(Key const&, Key const&) = default;
};

// Null holds everywhere.
struct Condition
{
    ExprObject const* contexts = nullptr;
    ExprObject const* cellTypes = nullptr;

    int count() const { return (contexts != nullptr) + (cellTypes != nullptr); }
    bool holds(int cellType, KeyContext context) const
    {
        return isAmong(int(context), contexts) && isAmong(cellType, cellTypes);
    }

private:
    static bool isAmong(int number, ExprObject const* list)
    {
        for (int i = 1; list && i <= list->length(); ++i)
            if (list->part(i)->isMachineInteger() && list->partInteger(i) == number)
                return true;
        return !list;
    }
};

struct Rule
{
    Key key;
    Condition condition;
    std::vector<CommandRecord> commands;
};

constexpr struct
{
    std::string_view name;
    int code;
} NamedKeys[] = {
    {"Return", Qt::Key_Return}, {"Enter", Qt::Key_Enter},         {"Tab", Qt::Key_Tab},
    {"Escape", Qt::Key_Escape}, {"Backspace", Qt::Key_Backspace}, {"Delete", Qt::Key_Delete},
    {"Insert", Qt::Key_Insert}, {"Left", Qt::Key_Left},           {"Right", Qt::Key_Right},
    {"Up", Qt::Key_Up},         {"Down", Qt::Key_Down},           {"Home", Qt::Key_Home},
    {"End", Qt::Key_End},       {"PageUp", Qt::Key_PageUp},       {"PageDown", Qt::Key_PageDown},
    {"Help", Qt::Key_Help},     {"Space", Qt::Key_Space},         {"Menu", Qt::Key_Menu},
};

constexpr struct
{
    std::string_view name;
    EventModifier modifier;
} NamedModifiers[] = {
    {"Shift-", ShiftKey}, {"Command-", CtrlKey}, {"Option-", AltKey}, {"Control-", SuperKey}};

int capital(int code)
{
    return code >= 'a' && code <= 'z' ? code - 'a' + 'A' : code;
}

// Zero for a name that is none.
int keyCode(std::string_view name)
{
    for (auto const& key : NamedKeys)
        if (key.name == name)
            return key.code;
    if (name.size() > 1 && name.front() == 'F') {
        int number = 0;
        for (const char digit : name.substr(1))
            number = digit >= '0' && digit <= '9' && number < 100 ? number * 10 + digit - '0' : 100;
        return number >= 1 && number <= 24 ? Qt::Key_F1 + number - 1 : 0;
    }
    const std::u16string characters = FromUTF8(name);
    return characters.size() == 1 ? capital(characters.front()) : 0;
}

// What needs Shift is named without it.
bool needsNoShift(int code)
{
    return code < Qt::Key_Escape && capital(code) == code && !(code >= 'A' && code <= 'Z') && code != ' ';
}

Key readKey(std::string_view name)
{
    Key key;
    for (bool isNamed = true; std::exchange(isNamed, false);)
        for (auto const& each : NamedModifiers)
            if (name.size() > each.name.size() && name.starts_with(each.name)) {
                key.modifiers = std::uint16_t(key.modifiers | each.modifier);
                name.remove_prefix(each.name.size());
                isNamed = true;
            }
    key.code = keyCode(name);
    return key;
}

// A name, or a name applied to its argument: the text of InsertChar, of others a count or what menus give
// them.
std::optional<CommandRecord> readCommand(ExprObject const& expression)
{
    ExprObject const* const name = expression.isAtom() ? &expression : expression.head();
    if (!name->isSymbolOrString())
        return std::nullopt;
    CommandRecord record;
    record.command = CommandNumberFromName(name->text());
    ExprObject const* const argument = expression.isAtom() ? nullptr : expression.part(1);
    if (argument && argument->isString()) {
        record.text = String(argument->text());
        record.count = int(record.text.length());
    } else if (argument && argument->isMachineInteger()) {
        record.count = std::max(1, argument->integerValue());
    } else {
        record.argument = argument;
    }
    return record.command == CommandOrOption::None ? std::nullopt : std::optional(record);
}

class KeyTable
{
public:
    KeyTable() { load(); }

    void load()
    {
        rules.clear();
        loadCount = TextResourceLoadCount();
        source = ParseStringToExpr(GetTextResource(TextResource::KeyEventTranslations).value_or("{}"));
        if (source)
            readRules(*source, 1, {});
    }
    bool isStale() const { return loadCount != TextResourceLoadCount(); }

    // The one that is bound most narrowly, among equals the first.
    Rule const* find(Key const& key, int cellType, KeyContext context) const
    {
        Rule const* best = nullptr;
        for (Rule const& rule : rules)
            if (rule.key == key && rule.condition.holds(cellType, context) &&
                (!best || rule.condition.count() > best->condition.count()))
                best = &rule;
        return best;
    }

private:
    void readRules(ExprObject const& list, int first, Condition const& condition)
    {
        for (int i = first; i <= list.length(); ++i) {
            ExprObject const& item = *list.part(i);
            if (item.hasHead("KeyContext"))
                readRules(item, 2, {item.part(1), condition.cellTypes});
            else if (item.hasHead("CellType"))
                readRules(item, 2, {condition.contexts, item.part(1)});
            else if (!readRule(item, condition))
                RecordErrorQuietly(kUntranslatedMessage, "Rule %ld of the table of keys cannot be read.", i);
        }
    }

    bool readRule(ExprObject const& item, Condition const& condition)
    {
        const bool isRule = item.isRule() && item.part(1)->isString();
        Rule rule{isRule ? readKey(item.part(1)->text()) : Key(), condition, {}};
        if (!rule.key.code)
            return false;
        ExprObject const& right = *item.part(2);
        const int count = right.isList() ? right.length() : 1;
        for (int i = 1; i <= count; ++i) {
            const std::optional<CommandRecord> command = readCommand(right.isList() ? *right.part(i) : right);
            if (!command)
                return false;
            rule.commands.push_back(*command);
        }
        rules.push_back(std::move(rule));
        return true;
    }

    ExprRef source; // holds the conditions
    std::vector<Rule> rules;
    int loadCount = 0;
};

KeyTable& keyTable()
{
    static Everlasting<KeyTable> only;
    return *only;
}

Key pressedKey(DesktopEvent const& event)
{
    Key key = {capital(event.keyCode), std::uint16_t(event.modifiers & AllModifierKeys)};
    if (needsNoShift(key.code))
        key.modifiers = std::uint16_t(key.modifiers & ~ShiftKey);
    return key;
}

bool typesText(DesktopEvent const& event)
{
    const std::u16string_view text = event.text;
    return !text.empty() && text.front() >= ' ' && text.front() != 0x7F &&
           !(event.modifiers & (CtrlKey | AltKey));
}

}

std::vector<CommandRecord> TranslateKeyEvent(int cellType, KeyContext context, DesktopEvent const& event)
{
    const bool isKey = event.kind == EventKind::KeyDown || event.kind == EventKind::KeyRepeat;
    if (!isKey && event.kind != EventKind::TextTyped)
        return {};
    KeyTable& table = keyTable();
    if (table.isStale())
        table.load();
    if (Rule const* const rule = isKey ? table.find(pressedKey(event), cellType, context) : nullptr)
        return rule->commands;
    if (!typesText(event))
        return {};
    return {{CommandOrOption::InsertChar, int(event.text.length()), event.text}};
}

DesktopEvent KeyPress(std::string_view name)
{
    const Key key = readKey(name);
    DesktopEvent event(EventKind::KeyDown);
    event.keyCode = key.code;
    event.modifiers = key.modifiers;
    if (key.code && key.code < Qt::Key_Escape)
        event.text = key.code == Qt::Key_Space ? String(u" ")
                                               : String(FromUTF8(name).substr(FromUTF8(name).size() - 1));
    return event;
}
