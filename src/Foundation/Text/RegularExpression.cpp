#include "Foundation/Text/RegularExpression.h"
#include "Foundation/TextResourceNames.h"

#include "Foundation/Errors/Messages.h"

#include <algorithm>

namespace {

using CharacterSet = std::bitset<256>;

enum class Step
{
    Character,
    OneOf,
    Any,
    Repeat, // the next step, as often as it can
    SameAsGroup,
    GroupStart,
    GroupEnd,
    TextEnd
};

struct Token
{
    Step step;
    int value = 0; // the character, the set or the group
};

unsigned char byteOf(char c)
{
    return static_cast<unsigned char>(c);
}

}

class RegexPattern
{
public:
    std::vector<Token> tokens;
    std::vector<CharacterSet> sets;
    bool startsAtTextStart = false;
    bool hasBackReferences = false;
};

namespace {

class Compiler
{
public:
    Compiler(std::string_view pattern, RegexPattern& result) : pattern(pattern), result(result) {}

    bool compile()
    {
        result.startsAtTextStart = take('^');
        if (!compileGroup())
            return false;
        if (take('$'))
            result.tokens.push_back({Step::TextEnd});
        return atEnd();
    }

private:
    bool atEnd() const { return position == pattern.size(); }
    bool next(char c) const { return !atEnd() && pattern[position] == c; }
    bool take(char c)
    {
        if (!next(c))
            return false;
        ++position;
        return true;
    }
    void add(Step step, int value = 0) { result.tokens.push_back({step, value}); }

    // Stops in front of "$", "\)" and the end.
    bool compileGroup()
    {
        const int group = groupCount++;
        if (group == RegexMatch::MostGroups)
            return false;
        add(Step::GroupStart, group);
        bool canRepeat = false;
        while (!atEnd() && !next('$') && !pattern.substr(position).starts_with("\\)")) {
            if (take('*')) {
                if (!canRepeat)
                    return false;
                result.tokens.insert(result.tokens.end() - 1, {Step::Repeat});
                canRepeat = false;
            } else if (!compileOne(canRepeat)) {
                return false;
            }
        }
        add(Step::GroupEnd, group);
        isClosed[std::size_t(group)] = true;
        return true;
    }

    bool compileOne(bool& canRepeat)
    {
        canRepeat = true;
        const char c = pattern[position++];
        switch (c) {
        case '.':
            add(Step::Any);
            return true;
        case '^':
            return false;
        case '[':
            return compileSet();
        case '\\':
            return compileEscape(canRepeat);
        default:
            add(Step::Character, byteOf(c));
            return true;
        }
    }

    bool compileEscape(bool& canRepeat)
    {
        if (atEnd())
            return false;
        const char c = pattern[position++];
        if (c == '(') {
            canRepeat = false;
            return compileGroup() && take('\\') && take(')');
        }
        if (c >= '1' && c <= '9') {
            canRepeat = false;
            result.hasBackReferences = true;
            add(Step::SameAsGroup, c - '0');
            return isClosed[std::size_t(c - '0')];
        }
        add(Step::Character, byteOf(c));
        return true;
    }

    // A character of a set, -1 at the end of the pattern.
    int takeSetCharacter()
    {
        take('\\');
        return atEnd() ? -1 : byteOf(pattern[position++]);
    }

    bool compileSet()
    {
        CharacterSet set;
        const bool isNegated = take('^');
        while (!take(']')) {
            const int first = takeSetCharacter();
            const int last = take('-') ? takeSetCharacter() : first;
            if (first < 0 || last < first)
                return false;
            for (int c = first; c <= last; ++c)
                set.set(std::size_t(c));
        }
        add(Step::OneOf, int(result.sets.size()));
        result.sets.push_back(isNegated ? ~set : set);
        return true;
    }

    std::string_view pattern;
    RegexPattern& result;
    std::size_t position = 0;
    int groupCount = 0;
    std::array<bool, RegexMatch::MostGroups> isClosed{};
};

class Matcher
{
public:
    Matcher(const RegexPattern& pattern, std::string_view text)
        : pattern(pattern), text(text), failed(pattern.hasBackReferences ? 0 : pattern.tokens.size())
    {}

    bool matchAt(std::size_t position)
    {
        groups = {};
        return match(0, position);
    }

    RegexMatch groups;

private:
    bool accepts(Token token, std::size_t position) const
    {
        if (position == text.size())
            return false;
        const unsigned char c = byteOf(text[position]);
        switch (token.step) {
        case Step::Character:
            return c == token.value;
        case Step::OneOf:
            return pattern.sets[std::size_t(token.value)][c];
        default:
            return true;
        }
    }

    bool match(std::size_t index, std::size_t position)
    {
        for (; index < pattern.tokens.size(); ++index) {
            const Token token = pattern.tokens[index];
            std::string_view& group = groups.groups[std::size_t(token.value) % RegexMatch::MostGroups];
            switch (token.step) {
            case Step::Repeat:
                return matchRepeated(index + 1, position);
            case Step::GroupStart:
                starts[std::size_t(token.value)] = position;
                break;
            case Step::GroupEnd: {
                const std::size_t start = starts[std::size_t(token.value)];
                group = text.substr(start, position - start);
                break;
            }
            case Step::SameAsGroup:
                if (!text.substr(position).starts_with(group))
                    return false;
                position += group.size();
                break;
            case Step::TextEnd:
                return position == text.size();
            default:
                if (!accepts(token, position))
                    return false;
                ++position;
            }
        }
        return true;
    }

    bool matchRepeated(std::size_t index, const std::size_t first)
    {
        std::size_t position = first;
        while (!hasFailed(index, position) && accepts(pattern.tokens[index], position))
            ++position;
        // From a place that has failed on nothing is left to try.
        if (hasFailed(index, position) && position-- == first)
            return false;
        while (!match(index + 1, position)) {
            rememberFailure(index, position);
            if (position-- == first)
                return false;
        }
        return true;
    }

    // Whether the pattern does not match when this repetition begins here.
    bool hasFailed(std::size_t index, std::size_t position) const
    {
        return !failed.empty() && !failed[index].empty() && failed[index][position];
    }

    // Short searches end before it is worth the memory.
    void rememberFailure(std::size_t index, std::size_t position)
    {
        if (failed.empty() || ++failures < text.size())
            return;
        failed[index].resize(text.size() + 1);
        failed[index][position] = true;
    }

    const RegexPattern& pattern;
    std::string_view text;
    std::array<std::size_t, RegexMatch::MostGroups> starts{};
    // For each repetition; empty with back-references, since then the past counts too.
    std::vector<std::vector<bool>> failed;
    std::size_t failures = 0;
};

// ".*" at the start tries every end of a match at once, so one position decides.
bool decidesAtOnce(const RegexPattern& pattern)
{
    const auto first = std::find_if(pattern.tokens.begin(), pattern.tokens.end(),
                                    [](Token token) { return token.step != Step::GroupStart; });
    return !pattern.hasBackReferences && first->step == Step::Repeat && first[1].step == Step::Any;
}

}

std::shared_ptr<const RegexPattern> RegexCompile(std::string_view pattern)
{
    auto compiled = std::make_shared<RegexPattern>();
    if (Compiler(pattern, *compiled).compile())
        return compiled;
    ReportError(TextResource::badPattern);
    return nullptr;
}

bool RegexExecute(const RegexPattern& pattern, std::string_view text, std::size_t from, RegexMatch* match)
{
    if (from > text.size() || (pattern.startsAtTextStart && from > 0))
        return false;
    Matcher matcher(pattern, text);
    const std::size_t last = pattern.startsAtTextStart || decidesAtOnce(pattern) ? from : text.size();
    for (std::size_t position = from; position <= last; ++position) {
        if (matcher.matchAt(position)) {
            *match = matcher.groups;
            return true;
        }
    }
    return false;
}
