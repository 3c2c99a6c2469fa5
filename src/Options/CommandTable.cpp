#include "Options/CommandTable.h"

#include "Containers/NMap.h"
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

using NameMap = NMap<void const*, int>;

// The names as interned strings, and the ways back from them.
struct CommandNames
{
    std::array<char const*, NMenuCommandCount> names = {};
    std::array<char const*, NMenuCommandCount> ownNames = {};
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
    if (row.parent == NMenuCommand::None)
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
    char const* const name = names[std::size_t(number)] = InternCStringNoCopy(row.name);
    char const* const ownName = ownNames[std::size_t(number)] = InternCStringNoCopy(withoutGroup(row));
    commands.put(name, number, false);
    if (row.owner != OptionOwner::Nobody || row.defaultValue)
        options.put(name, number, false);
    otherNames.put(ownName, number, false);
}

CommandNames::CommandNames()
{
    for (int number = 0; number < NMenuCommandCount; ++number)
        addCommand(number);
    for (std::size_t i = 0; i < keywords.size(); ++i) {
        if (!KeywordTexts[i])
            continue;
        keywords[i] = InternCStringNoCopy(KeywordTexts[i]);
        otherNames.put(keywords[i], 0, false);
    }
    for (std::size_t i = 0; i < packets.size(); ++i) {
        packets[i] = InternCStringNoCopy(PacketTexts[i]);
        if (*packets[i])
            packetNumbers.put(packets[i], int(i), false);
    }
}

CommandNames const& commandNames()
{
    static const CommandNames names;
    return names;
}

bool isInTable(NMenuCommand command)
{
    return int(command) >= 0 && int(command) < NMenuCommandCount;
}

CommandRow const& rowOf(NMenuCommand command)
{
    return FEAssert(isInTable(command)) ? CommandDataTable[int(command)] : CommandDataTable[0];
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
    char const* const interned = FindInternedCString(name);
    return interned ? map.get(interned) : 0;
}

std::span<char const* const> keywordsOf(KeywordList list)
{
    if (!FEAssert(int(list) < KeywordListCount))
        return {};
    KeywordRange const& range = KeywordRanges[int(list)];
    return std::span(commandNames().keywords).subspan(std::size_t(range.first), std::size_t(range.count));
}

}

void InitCommandTable()
{
    commandNames();
}

char const* CommandName(NMenuCommand command)
{
    return commandNames().names[FEAssert(isInTable(command)) ? std::size_t(command) : 0];
}

char const* CommandOwnName(NMenuCommand command)
{
    return commandNames().ownNames[FEAssert(isInTable(command)) ? std::size_t(command) : 0];
}

bool IsInternalCommand(NMenuCommand command)
{
    return CommandName(command)[0] == ':';
}

NMenuCommand CommandParentOption(NMenuCommand command)
{
    return rowOf(command).parent;
}

NoteCommandDataRHSType CommandRHSType(NMenuCommand command)
{
    return rowOf(command).type;
}

OptionClass CommandValueClass(NMenuCommand command)
{
    return OptionClassOfType[int(rowOf(command).type)];
}

std::uint32_t CommandFlags(NMenuCommand command)
{
    return rowOf(command).flags;
}

CellStyleCommand CommandCellStyleCommand(NMenuCommand command)
{
    return rowOf(command).styleOption;
}

OptionOwner CommandOwner(NMenuCommand command)
{
    return rowOf(command).owner;
}

int CommandCategory(NMenuCommand command)
{
    return rowOf(command).category;
}

bool IsCommandNameQuoted(NMenuCommand command)
{
    return rowOf(command).isNameQuoted;
}

char const* CommandDefault(NMenuCommand command)
{
    return rowOf(command).defaultValue;
}

NMenuCommand CommandNumberFromName(std::string_view name)
{
    return NMenuCommand(find(commandNames().commands, withoutContext(name)));
}

NMenuCommand OptionNumberFromName(std::string_view name, NMenuCommand group)
{
    name = withoutContext(name);
    if (name.starts_with(':'))
        return NMenuCommand::None;
    if (group == NMenuCommand::None)
        return NMenuCommand(find(commandNames().options, name));
    return NMenuCommand(find(commandNames().options, CommandName(group) + std::string(name)));
}

bool IsCommandTableName(std::string_view name)
{
    char const* const interned = FindInternedCString(name);
    return interned &&
           (commandNames().commands.contains(interned) || commandNames().otherNames.contains(interned));
}

KeywordList CommandKeywordList(NMenuCommand command)
{
    return rowOf(command).keywords;
}

bool IsKeywordOfList(KeywordList list, std::string_view keyword)
{
    return std::ranges::any_of(keywordsOf(list), [&](char const* own) { return own && own == keyword; });
}

bool CommandValueFromKeyword(NMenuCommand command, std::string_view keyword, int& value)
{
    static constexpr std::string_view contexts[] = {"Global`", "System`", "FrontEnd`", "FE`", "FEPrivate`"};
    keyword = withoutKnownContext(keyword, contexts);
    CommandRow const& row = rowOf(command);
    value = row.firstCode;
    for (char const* own : keywordsOf(row.keywords)) {
        if (own && own == keyword)
            return true;
        ++value;
    }
    value = row.firstCode;
    return false;
}

char const* CommandKeywordFromValue(NMenuCommand command, int value)
{
    CommandRow const& row = rowOf(command);
    const std::span<char const* const> keywords = keywordsOf(row.keywords);
    const std::int64_t place = std::int64_t(value) - row.firstCode;
    return place >= 0 && place < std::int64_t(keywords.size()) ? keywords[std::size_t(place)] : nullptr;
}

int FirstKeywordCode(NMenuCommand command)
{
    return rowOf(command).firstCode;
}

namespace {

using KeywordTextsOfLists = std::array<std::vector<std::string>, KeywordListCount>;

std::vector<std::string> const& keywordTexts(KeywordList list, KeywordTextsOfLists& kept, bool isForDisplay)
{
    std::vector<std::string>& texts = kept[FEAssert(int(list) < KeywordListCount) ? std::size_t(list) : 0];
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

std::vector<std::string> const& CommandTableStringList(KeywordList list)
{
    static KeywordTextsOfLists texts;
    return keywordTexts(list, texts, false);
}

std::vector<std::string> const& LoadKeywordDisplayNames(KeywordList list)
{
    static KeywordTextsOfLists texts;
    return keywordTexts(list, texts, true);
}

PacketCommand CommandNumberFromContextName(std::string_view name)
{
    static constexpr std::string_view contexts[] = {"Global`", "System`", "FrontEnd`"};
    return PacketCommand(find(commandNames().packetNumbers, withoutKnownContext(name, contexts)));
}

char const* PacketName(PacketCommand packet)
{
    return commandNames().packets[FEAssert(int(packet) < PacketCommandCount) ? std::size_t(packet) : 0];
}

void WriteFrontEndSymbolList(SYLink* link)
{
    std::vector<char const*> options, commands, keywords;
    NMap<void const*, bool> seen;
    const auto add = [&seen](std::vector<char const*>& list, char const* name) {
        if (!name || !*name || *name == ':' || seen.contains(name))
            return;
        seen.put(name, true, false);
        list.push_back(name);
    };
    for (int number = 1; number < NMenuCommandCount; ++number) {
        const bool isOption = CommandDataTable[number].owner != OptionOwner::Nobody;
        add(isOption ? options : commands, CommandOwnName(NMenuCommand(number)));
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

std::array<std::int16_t, NMenuCommandCount> boxOptionIndexMap = [] {
    std::array<std::int16_t, NMenuCommandCount> map;
    map.fill(-1);
    return map;
}();

}

void SetBoxOptionIndexRange(NMenuCommand first, NMenuCommand last)
{
    if (int(first) < 0 || int(last) < 0 || !FEAssert(isInTable(last)))
        return;
    for (int command = int(first); command <= int(last); ++command)
        boxOptionIndexMap[std::size_t(command)] = std::int16_t(command - int(first));
}

int BoxOptionIndex(NMenuCommand command)
{
    return FEAssert(isInTable(command)) ? boxOptionIndexMap[std::size_t(command)] : -1;
}
