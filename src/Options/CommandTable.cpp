#include "Options/CommandTable.h"

#include "Containers/Map.h"
#include "Foundation/Assertions.h"
#include "Foundation/InternedStrings.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandRows.h"
#include "Options/PacketNumbers.h"
#include "Resources/ResourceExpressions.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

namespace {

using NameMap = Map<void const*, int>;

// The names as interned strings, and the ways back from them.
struct CommandNames
{
    std::array<char const*, CommandOrOptionCount> names = {};
    std::array<char const*, CommandOrOptionCount> ownNames = {};
    std::array<char const*, KeywordTextCount> keywords = {};
    std::array<char const*, PacketCommandCount> packets = {};
    NameMap commands, options, packetNumbers;
    // Own names of sub-options and keywords, which evaluation recognises too.
    NameMap otherNames;

    CommandNames();
    void addCommand(int number);
};

// The group's name in front of an option's, and of internal names what remains behind their colons, is left
// out.
char const* withoutGroup(CommandRow const& row)
{
    if (row.parent == CommandOrOption::None)
        return row.name;
    const std::string_view group = CommandDataTable[int(row.parent)].name;
    return std::string_view(row.name).starts_with(group) ? row.name + group.size() : row.name;
}

void CommandNames::addCommand(int number)
{
    CommandRow const& row = CommandDataTable[number];
    if (!row.name) {
        names[std::size_t(number)] = ownNames[std::size_t(number)] = "";
        return;
    }
    char const* const name = names[std::size_t(number)] = InternTextNoCopy(row.name);
    char const* const ownName = ownNames[std::size_t(number)] = InternTextNoCopy(withoutGroup(row));
    commands.put(name, number, false);
    if (row.owner != OptionOwner::Nobody || row.defaultValue)
        options.put(name, number, false);
    otherNames.put(ownName, number, false);
}

CommandNames::CommandNames()
{
    for (int number = 0; number < CommandOrOptionCount; ++number)
        addCommand(number);
    for (std::size_t i = 0; i < keywords.size(); ++i) {
        if (!KeywordTexts[i])
            continue;
        keywords[i] = InternTextNoCopy(KeywordTexts[i]);
        otherNames.put(keywords[i], 0, false);
    }
    for (std::size_t i = 0; i < packets.size(); ++i) {
        packets[i] = InternTextNoCopy(PacketTexts[i]);
        if (*packets[i])
            packetNumbers.put(packets[i], int(i), false);
    }
}

CommandNames const& commandNames()
{
    static const CommandNames names;
    return names;
}

bool isInTable(CommandOrOption command)
{
    return int(command) >= 0 && int(command) < CommandOrOptionCount;
}

CommandRow const& rowOf(CommandOrOption command)
{
    return CheckThat(isInTable(command)) ? CommandDataTable[int(command)] : CommandDataTable[0];
}

std::string_view withoutContext(std::string_view name)
{
    return name.substr(name.rfind('`') + 1);
}

std::string_view withoutKnownContext(std::string_view name, std::span<std::string_view const> contexts)
{
    for (const std::string_view context : contexts)
        if (name.starts_with(context))
            return name.substr(context.size());
    return name;
}

int find(NameMap const& map, std::string_view name)
{
    char const* const interned = FindInternedText(name);
    return interned ? map.get(interned) : 0;
}

std::span<char const* const> keywordsOf(KeywordList list)
{
    if (!CheckThat(int(list) < KeywordListCount))
        return {};
    KeywordRange const& range = KeywordRanges[int(list)];
    return std::span(commandNames().keywords).subspan(std::size_t(range.first), std::size_t(range.count));
}

int firstCodeOf(KeywordList list)
{
    return CheckThat(int(list) < KeywordListCount) ? KeywordRanges[int(list)].firstCode : 0;
}

}

void InitCommandTable()
{
    commandNames();
}

char const* CommandName(CommandOrOption command)
{
    return commandNames().names[CheckThat(isInTable(command)) ? std::size_t(command) : 0];
}

char const* CommandOwnName(CommandOrOption command)
{
    return commandNames().ownNames[CheckThat(isInTable(command)) ? std::size_t(command) : 0];
}

bool IsInternalCommand(CommandOrOption command)
{
    return CommandName(command)[0] == ':';
}

CommandOrOption CommandGroup(CommandOrOption command)
{
    return rowOf(command).parent;
}

OptionValueType CommandValueType(CommandOrOption command)
{
    return rowOf(command).type;
}

OptionClass CommandValueClass(CommandOrOption command)
{
    return OptionClassOfType[int(rowOf(command).type)];
}

std::uint32_t CommandFlags(CommandOrOption command)
{
    return rowOf(command).flags;
}

StyleOption CommandStyleOption(CommandOrOption command)
{
    return rowOf(command).styleOption;
}

OptionOwner CommandOwner(CommandOrOption command)
{
    return rowOf(command).owner;
}

int CommandCategory(CommandOrOption command)
{
    return rowOf(command).category;
}

bool IsCommandNameQuoted(CommandOrOption command)
{
    return rowOf(command).isNameQuoted;
}

char const* CommandDefault(CommandOrOption command)
{
    return rowOf(command).defaultValue;
}

CommandOrOption CommandNumberFromName(std::string_view name)
{
    return CommandOrOption(find(commandNames().commands, withoutContext(name)));
}

CommandOrOption OptionNumberFromName(std::string_view name, CommandOrOption group)
{
    name = withoutContext(name);
    if (name.starts_with(':'))
        return CommandOrOption::None;
    if (group == CommandOrOption::None)
        return CommandOrOption(find(commandNames().options, name));
    return CommandOrOption(find(commandNames().options, CommandName(group) + std::string(name)));
}

bool IsCommandTableName(std::string_view name)
{
    char const* const interned = FindInternedText(name);
    return interned &&
           (commandNames().commands.contains(interned) || commandNames().otherNames.contains(interned));
}

KeywordList CommandKeywordList(CommandOrOption command)
{
    return rowOf(command).keywords;
}

bool IsKeywordOfList(KeywordList list, std::string_view keyword)
{
    return std::ranges::any_of(keywordsOf(list), [&](char const* own) { return own && own == keyword; });
}

std::optional<int> KeywordCodeFromName(KeywordList list, std::string_view keyword)
{
    static constexpr std::string_view contexts[] = {"Global`", "System`", "FrontEnd`", "FE`", "FEPrivate`"};
    keyword = withoutKnownContext(keyword, contexts);
    int code = firstCodeOf(list);
    for (char const* own : keywordsOf(list)) {
        if (own && own == keyword)
            return code;
        ++code;
    }
    return {};
}

bool CommandValueFromKeyword(CommandOrOption command, std::string_view keyword, int& value)
{
    const KeywordList list = rowOf(command).keywords;
    const std::optional<int> code = KeywordCodeFromName(list, keyword);
    value = code.value_or(firstCodeOf(list));
    return code.has_value();
}

char const* CommandKeywordFromValue(CommandOrOption command, int value)
{
    const KeywordList list = rowOf(command).keywords;
    const std::span<char const* const> keywords = keywordsOf(list);
    const std::int64_t place = std::int64_t(value) - firstCodeOf(list);
    return place >= 0 && place < std::int64_t(keywords.size()) ? keywords[std::size_t(place)] : nullptr;
}

int FirstKeywordCode(CommandOrOption command)
{
    return firstCodeOf(rowOf(command).keywords);
}

namespace {

using KeywordTextsOfLists = std::array<std::vector<std::string>, KeywordListCount>;

std::vector<std::string> const& keywordTexts(KeywordList list, KeywordTextsOfLists& kept, bool isForDisplay)
{
    std::vector<std::string>& texts = kept[CheckThat(int(list) < KeywordListCount) ? std::size_t(list) : 0];
    if (texts.empty()) {
        for (char const* keyword : keywordsOf(list)) {
            std::string const* const shown =
                isForDisplay && keyword ? GetResourceMapString(keyword) : nullptr;
            texts.push_back(shown ? *shown : keyword ? keyword : "");
        }
    }
    return texts;
}

}

std::vector<std::string> const& KeywordsOfList(KeywordList list)
{
    static KeywordTextsOfLists texts;
    return keywordTexts(list, texts, false);
}

std::vector<std::string> const& LoadKeywordDisplayNames(KeywordList list)
{
    static KeywordTextsOfLists texts;
    return keywordTexts(list, texts, true);
}

PacketCommand PacketFromName(std::string_view name)
{
    static constexpr std::string_view contexts[] = {"Global`", "System`", "FrontEnd`"};
    return PacketCommand(find(commandNames().packetNumbers, withoutKnownContext(name, contexts)));
}

char const* PacketName(PacketCommand packet)
{
    return commandNames().packets[CheckThat(int(packet) < PacketCommandCount) ? std::size_t(packet) : 0];
}

void WriteFrontEndSymbolList(SYLink* link)
{
    std::vector<char const*> options, commands, keywords;
    Map<void const*, bool> seen;
    const auto add = [&seen](std::vector<char const*>& list, char const* name) {
        if (!name || !*name || *name == ':' || seen.contains(name))
            return;
        seen.put(name, true, false);
        list.push_back(name);
    };
    for (int number = 1; number < CommandOrOptionCount; ++number) {
        const bool isOption = CommandDataTable[number].owner != OptionOwner::Nobody;
        add(isOption ? options : commands, CommandOwnName(CommandOrOption(number)));
    }
    for (char const* keyword : commandNames().keywords)
        add(keywords, keyword);

    SYPutFunction(link, "List", 3);
    for (std::vector<char const*> const* names : {&options, &commands, &keywords}) {
        SYPutFunction(link, "List", int(names->size()));
        for (char const* name : *names)
            SYPutString(link, name);
    }
}

namespace {

std::array<std::int16_t, CommandOrOptionCount> boxOptionIndexMap = [] {
    std::array<std::int16_t, CommandOrOptionCount> map;
    map.fill(-1);
    return map;
}();

}

void SetBoxOptionIndexRange(CommandOrOption first, CommandOrOption last)
{
    if (int(first) < 0 || int(last) < 0 || !CheckThat(isInTable(last)))
        return;
    for (int command = int(first); command <= int(last); ++command)
        boxOptionIndexMap[std::size_t(command)] = std::int16_t(command - int(first));
}

int BoxOptionIndex(CommandOrOption command)
{
    return CheckThat(isInTable(command)) ? boxOptionIndexMap[std::size_t(command)] : -1;
}
