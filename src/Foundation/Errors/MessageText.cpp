#include "Foundation/Errors/Messages.h"

#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/Text/WritingDirection.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr int WidestField = 1000;

// One place for an argument: "%s", "%3ld", "%2$-8.3g".
struct Place
{
    std::string flags;
    int argument = 0; // from 1 on; 0 for the next one
    int width = 0;
    int precision = -1;
    char conversion = 0;
};

class FormatReader
{
public:
    explicit FormatReader(std::string_view format) : rest(format) {}

    // The text up to the next place, which stays in front.
    std::string_view takeText()
    {
        const std::string_view text = rest.substr(0, rest.find('%'));
        rest.remove_prefix(text.size());
        return text;
    }
    bool atEnd() const { return rest.empty(); }

    Place takePlace()
    {
        rest.remove_prefix(1);
        Place place;
        const std::string_view start = rest;
        place.argument = takeNumber();
        if (!take('$')) {
            place.argument = 0;
            rest = start;
        }
        while (!rest.empty() && std::string_view("-+ #0").find(rest[0]) != std::string_view::npos)
            place.flags += takeCharacter();
        place.width = takeNumber();
        if (take('.'))
            place.precision = takeNumber();
        while (!rest.empty() && std::string_view("hlLqjzt").find(rest[0]) != std::string_view::npos)
            takeCharacter();
        place.conversion = rest.empty() ? '\0' : takeCharacter();
        return place;
    }

private:
    char takeCharacter()
    {
        const char c = rest[0];
        rest.remove_prefix(1);
        return c;
    }
    bool take(char c)
    {
        if (!rest.starts_with(c))
            return false;
        rest.remove_prefix(1);
        return true;
    }
    int takeNumber()
    {
        int number = 0;
        while (!rest.empty() && IsASCIIDigit(rest[0]))
            number = std::min(number * 10 + (takeCharacter() - '0'), WidestField);
        return number;
    }

    std::string_view rest;
};

template <class T>
std::string printed(Place const& place, const char* conversion, T value)
{
    const std::string format = "%" + place.flags + "*.*" + conversion;
    const int length = std::snprintf(nullptr, 0, format.c_str(), place.width, place.precision, value);
    std::string text(std::size_t(std::max(length, 0)) + 1, '\0');
    std::snprintf(text.data(), text.size(), format.c_str(), place.width, place.precision, value);
    text.pop_back();
    return text;
}

// Arguments are UTF-8, the message is link text.
std::string filled(Place const& place, MessageArgument const& argument, bool isQuoted)
{
    using Kind = MessageArgument::Kind;
    const char conversion[] = {place.conversion, '\0'};
    switch (place.conversion) {
    case 's': {
        if (argument.kind() != Kind::Text)
            return {};
        std::string text(argument.text());
        // A name says nothing in lines of its own, or behind the quotation.
        if (isQuoted) {
            std::ranges::replace_if(
                text, [](char c) { return c >= 0 && c < ' '; }, ' ');
            std::ranges::replace(text, '"', '\'');
        }
        return EncodeLinkText(InWrittenOrder(FromUTF8(printed(place, "s", text.c_str()))));
    }
    case 'c':
        return argument.kind() == Kind::Integer ? std::string(1, char(argument.integer())) : std::string();
    case 'd':
    case 'i':
    case 'u':
    case 'x':
    case 'X':
    case 'o':
        return argument.kind() == Kind::Integer
                   ? printed(place, (std::string("ll") + conversion).c_str(), (long long)argument.integer())
                   : std::string();
    case 'e':
    case 'E':
    case 'f':
    case 'g':
    case 'G': {
        const double value = argument.kind() == Kind::Integer ? double(argument.integer()) : argument.real();
        return argument.kind() == Kind::Text ? std::string() : printed(place, conversion, value);
    }
    default:
        return {};
    }
}

}

std::string FormatMessageText(std::string_view format, MessageArguments arguments)
{
    std::string result;
    int next = 0;
    for (FormatReader reader(format);;) {
        result += reader.takeText();
        if (reader.atEnd())
            return result;
        const Place place = reader.takePlace();
        if (place.conversion == '%') {
            result += '%';
            continue;
        }
        const int argument = place.argument > 0 ? place.argument - 1 : next++;
        if (argument < int(arguments.size()))
            result += filled(place, arguments[std::size_t(argument)], result.ends_with('"'));
    }
}
