#include "Resources/CharacterDescriptions.h"

#include "Resources/TableLines.h"

#include <cstdio>
#include <cstdlib>

namespace {

constexpr std::size_t largeOperatorPrefix = 8; // "LargeOp-"
constexpr int lowestPrecedence = -1000;
constexpr int widestSpace = 127;

// By the letters that tell the words apart: Prefix, Open, Infix, InfixOpen, InfixClose, Postfix, Close,
// Matchfix, Whitespace.
bool classify(std::string_view word, LexicalType& type)
{
    switch (word.size() > 1 ? word[1] : '\0') {
    case 'r':
        type = PrefixToken;
        return true;
    case 'p':
        type = OpeningToken;
        return true;
    case 'n':
        type = word.size() == 5                    ? InfixToken
               : word.size() > 5 && word[5] == 'O' ? CallOpeningToken
                                                   : InfixClosingToken;
        return true;
    case 'O':
        type = CallOpeningToken;
        return true;
    case 'o':
        type = PostfixToken;
        return true;
    case 'l':
        type = ClosingToken;
        return true;
    case 'a':
        type = MatchfixToken;
        return true;
    case 'h':
        type = WhitespaceToken;
        return true;
    default:
        return false;
    }
}

bool classifyGroup(std::string_view word, LexicalGroup& group)
{
    const char letter = word.empty() ? '\0' : word[0];
    group = letter == 'L' ? LexicalGroup::Left : letter == 'R' ? LexicalGroup::Right : LexicalGroup::None;
    return letter == 'L' || letter == 'R' || letter == 'N';
}

class CharacterLine
{
public:
    CharacterLine(CharacterDescriptions& names, TableLines const& lines)
        : names(names), fields(lines.line()), number(lines.number())
    {}

    void parse()
    {
        fields.skipSpace();
        if (fields.isAtEnd() || fields.peek() == '#')
            return;
        character = Unicode(fields.integer());
        if (parseLongName() && parseShortNames())
            parseClass();
    }

private:
    bool fail(char const* field) const
    {
        ReportCharacterTableError(number, field);
        return false;
    }

    bool parseLongName()
    {
        std::string_view word = fields.word();
        if (!word.starts_with("\\[") || !word.ends_with(']'))
            return fail("long name");
        word = word.substr(2, word.size() - 3);
        if (!word.empty())
            names.longNames.add(character, word);
        return true;
    }

    bool parseShortNames()
    {
        fields.skipSpace();
        if (!fields.take('('))
            return parseShortName();
        for (fields.skipSpace(); !fields.take(')'); fields.skipSpace())
            if (!parseShortName())
                return false;
        return true;
    }

    // It ends at the next "$" with white space or a bracket behind it; any other "$" belongs to it.
    bool parseShortName()
    {
        if (!fields.take('$'))
            return fail("start short name");
        std::string name;
        while (const auto part = fields.upTo("$")) {
            name += *part;
            const char next = fields.peek();
            if (next == ')' || next == ' ' || (next >= '\t' && next <= '\r')) {
                if (!name.empty())
                    names.shortNames.add(character, name);
                return true;
            }
            name += '$';
        }
        return fail("end short name");
    }

    void parseClass()
    {
        const std::string_view word = fields.word();
        if (word == "NonBreakingBeforeLetter" || word == "NonBreakingAfterLetter")
            names.nonBreaking.push_back({character, word[11] == 'B' ? u'B' : u'A'});
        else if (word != "Letter" && word != "Alias" && word != "Auto")
            parseOperator(word);
    }

    bool parseOperator(std::string_view word)
    {
        SyntaxRow found{.character = character};
        const long precedence = fields.integer();
        if (precedence < lowestPrecedence || precedence > INT16_MAX)
            return fail("precedence");
        found.precedence = std::int16_t(precedence);
        const std::string_view group = fields.word();
        fields.skipSpace();
        if (fields.take('\\')) {
            found.isPattern = 1;
            names.patterns.add(character, fields.remainder());
        } else if (!parseSpace(found.leftSpace, "leftSp") || !parseSpace(found.rightSpace, "rightSp")) {
            return false;
        } else if (word == "Open" || word == "InfixOpen") {
            if (const Unicode partner = Unicode(fields.integer()))
                names.openPairs.push_back({character, partner});
        }
        addClass(found, word, group);
        return true;
    }

    bool parseSpace(std::int8_t& space, char const* field)
    {
        const long value = fields.integer();
        space = std::int8_t(value);
        return std::abs(value) <= widestSpace || fail(field);
    }

    void addClass(SyntaxRow& found, std::string_view word, std::string_view group)
    {
        if (word.starts_with('L')) {
            found.isLargeOperator = 1;
            word.remove_prefix(std::min(word.size(), largeOperatorPrefix));
        }
        if (!classify(word, found.type))
            std::fprintf(stderr, "Line %d:  Illegal lexical type %.*s in LexicalInfoAdd\n", number,
                         int(word.size()), word.data());
        if (!classifyGroup(group, found.group))
            std::fprintf(stderr, "Line %d:  Illegal lexical group %.*s in LexicalInfoAdd\n", number,
                         int(group.size()), group.data());
        names.classes.push_back(found);
    }

    CharacterDescriptions& names;
    TableFields fields;
    const int number;
    Unicode character = 0;
};

}

void CharacterNameList::add(Unicode character, std::string_view name)
{
    codes.push_back(character);
    offsets.push_back(std::uint32_t(text.size()));
    text.append(name).push_back('\0');
}

std::string_view CharacterNameList::name(std::size_t i) const
{
    const std::size_t end = i + 1 < offsets.size() ? offsets[i + 1] : text.size();
    return std::string_view(text).substr(offsets[i], end - offsets[i] - 1);
}

bool CharacterNameList::isValid() const
{
    if (offsets.size() != codes.size() || (!text.empty() && text.back() != '\0') ||
        (codes.empty() != text.empty()))
        return false;
    for (std::size_t i = 0; i < offsets.size(); ++i) {
        const std::size_t end = i + 1 < offsets.size() ? offsets[i + 1] : text.size();
        if (offsets[i] >= end || end > text.size() || text[end - 1] != '\0')
            return false;
    }
    return true;
}

CharacterDescriptions ParseUnicodeCharacters(std::string_view text)
{
    CharacterDescriptions names;
    for (TableLines lines(text); lines.next();)
        CharacterLine(names, lines).parse();
    return names;
}
