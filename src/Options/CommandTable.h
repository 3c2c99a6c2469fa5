// The one table of every command, option and value type, with the keywords that options take and the names
// of packets. Its rows stand in resources/commands.
//
// No function here fails: a number outside the table is reported and answered like row 0.
#pragma once

#include "Options/CommandTypes.h"

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class SYLink;

// The options follow one another: properties of cells, those of notebooks, then what stands in styles.
extern const CommandOrOption firstCellProperty, firstNotebookProperty, firstPublicStyleOption,
    lastPublicStyleOption;

// What holds the value of an option.
enum class OptionOwner : std::uint8_t
{
    Nobody,
    Style,
    Font,
    Box
};

constexpr CommandOrOption operator+(CommandOrOption command, int distance)
{
    return CommandOrOption(int(command) + distance);
}
constexpr int operator-(CommandOrOption a, CommandOrOption b)
{
    return int(a) - int(b);
}

// The needs of a command, and the kinds of box at which alone an option makes sense.
enum class CommandFlag : std::uint32_t
{
    NeedsNotebook = 1u << 0,
    NeedsEditable = 1u << 1,
    NeedsSelection = 1u << 2,
    NeedsContent = 1u << 3,
    NeedsRange = 1u << 4,
    NeedsCells = 1u << 5,
    NeedsTypeset = 1u << 6,
    NeedsClipboard = 1u << 7,
    NeedsGraphics = 1u << 8,
    NeedsEvaluating = 1u << 9,
    NeedsKernel = 1u << 10,
    NeedsFile = 1u << 11,
    OnlyInInterpretationBox = 1u << 23,
    OnlyInTagBox = 1u << 24,
    OnlyInTemplateBox = 1u << 25,
    OnlyInPolygonBox = 1u << 26,
    OnlyInGraphicsComplexBox = 1u << 27,
    OnlyInRasterBox = 1u << 28,
};

// Called by start-up, and by whoever needs a name before; only the first call works.
void InitCommandTable();

// Names are interned. That of a sub-option begins with its group's; one that begins with ":" is internal and
// never read from outside.
char const* CommandName(CommandOrOption command);
// The name as written inside the group or the box.
char const* CommandOwnName(CommandOrOption command);
bool IsInternalCommand(CommandOrOption command);

// The option group of a sub-option, else None.
CommandOrOption CommandGroup(CommandOrOption command);
OptionValueType CommandValueType(CommandOrOption command);
OptionClass CommandValueClass(CommandOrOption command);
std::uint32_t CommandFlags(CommandOrOption command);
StyleOption CommandStyleOption(CommandOrOption command);
OptionOwner CommandOwner(CommandOrOption command);
// The number of the category's text in the option inspector.
int CommandCategory(CommandOrOption command);
bool IsCommandNameQuoted(CommandOrOption command);
// What the base style holds, as expression text; null for what is no option.
char const* CommandDefault(CommandOrOption command);

// The text after the last backquote counts. Of a command and an option with one name the command is found.
CommandOrOption CommandNumberFromName(std::string_view name);
// Only options, and those of a group by their own names when one is given; never an internal one.
CommandOrOption OptionNumberFromName(std::string_view name, CommandOrOption group = {});
// Whether a command, an option or a keyword has this name.
bool IsCommandTableName(std::string_view name);

KeywordList CommandKeywordList(CommandOrOption command);
bool IsKeywordOfList(KeywordList list, std::string_view keyword);
std::optional<int> KeywordCodeFromName(KeywordList list, std::string_view keyword);

// Whoever knows the list names its enumeration, as KeywordTypes.h has it.
template <class Keyword>
std::optional<Keyword> KeywordFromName(std::string_view name)
{
    static_assert(KeywordTypeOf<Keyword>.list != KeywordList{}, "KeywordTypes.h has keywords of this type");
    const std::optional<int> code = KeywordCodeFromName(KeywordTypeOf<Keyword>.list, name);
    return code ? std::optional(Keyword(*code)) : std::nullopt;
}

// The value of an option that takes several keywords.
template <class Keyword>
class KeywordSet
{
public:
    constexpr KeywordSet() = default;
    explicit constexpr KeywordSet(std::initializer_list<Keyword> keywords)
    {
        for (const Keyword keyword : keywords)
            bits |= bitOf(keyword);
    }
    // As options store them: a bit for each keyword, in the order of the list.
    static constexpr KeywordSet fromBits(std::uint32_t bits)
    {
        KeywordSet set;
        set.bits = bits;
        return set;
    }
    constexpr std::uint32_t asBits() const { return bits; }

    constexpr bool has(Keyword keyword) const { return bits & bitOf(keyword); }
    constexpr bool isEmpty() const { return bits == 0; }
    constexpr KeywordSet with(Keyword keyword) const { return fromBits(bits | bitOf(keyword)); }
    constexpr KeywordSet without(Keyword keyword) const { return fromBits(bits & ~bitOf(keyword)); }

    friend bool operator==(KeywordSet const&, KeywordSet const&) = default;

private:
    static constexpr std::uint32_t bitOf(Keyword keyword)
    {
        return 1u << (int(keyword) - KeywordTypeOf<Keyword>.first);
    }

    std::uint32_t bits = 0;
};
// The code of the keyword in the command's list. When it is not there, the answer is false and the value the
// list's first code. In a set of keywords the code counts the bits from the first.
bool CommandValueFromKeyword(CommandOrOption command, std::string_view keyword, int& value);
// Null when the list has no keyword at that code.
char const* CommandKeywordFromValue(CommandOrOption command, int value);
int FirstKeywordCode(CommandOrOption command);

// A list's keywords as menus need them, and as they are shown to people; an entry that begins with "(-" is a
// separator. Lists without a number have no entries.
std::vector<std::string> const& KeywordsOfList(KeywordList list);
std::vector<std::string> const& LoadKeywordDisplayNames(KeywordList list);

PacketCommand PacketFromName(std::string_view name);
char const* PacketName(PacketCommand packet);

// Puts three lists of strings in a list: the names of the options, of the commands, and the keywords.
void WriteFrontEndSymbolList(SYLink* link);

// For the options of a box type their index in the type's range, -1 for every other command.
void SetBoxOptionIndexRange(CommandOrOption first, CommandOrOption last);
int BoxOptionIndex(CommandOrOption command);
