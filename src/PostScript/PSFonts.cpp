#include "PostScript/PSFonts.h"

#include "Foundation/InternedStrings.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Font.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"

#include <algorithm>

namespace {

using Setter = Font* (*)(Font*, int);

struct FontStyleWord
{
    CommandOrOption option;
    Setter set;
};

constexpr FontStyleWord FontStyleWords[] = {{CommandOrOption::FontWeight, SetFontWeight},
                                            {CommandOrOption::FontSlant, SetFontSlant},
                                            {CommandOrOption::FontTracking, SetFontTracking}};

Font* fontOfFamily(std::string_view family)
{
    return SetFontFamily(GetDefaultFont(), InternText(family));
}

// {FontFamily -> "…", FontWeight -> …}; null when anything else stands there.
Font* fontOfEntry(ExprObject const* options)
{
    Font* font = nullptr;
    for (int i = 1; i <= options->length(); ++i) {
        ExprObject const* const rule = options->part(i);
        if (!rule->isCallOf("Rule", 2))
            return nullptr;
        const CommandOrOption option = OptionNumberFromName(rule->text(1));
        if (option == CommandOrOption::FontFamily)
            font = fontOfFamily(rule->text(2));
    }
    if (!font)
        return nullptr;
    for (int i = 1; i <= options->length(); ++i) {
        ExprObject const* const rule = options->part(i);
        const CommandOrOption option = OptionNumberFromName(rule->text(1));
        if (option == CommandOrOption::FontFamily)
            continue;
        const auto row = std::ranges::find(FontStyleWords, option, &FontStyleWord::option);
        int code = 0;
        if (row == std::end(FontStyleWords) || option == CommandOrOption::FontTracking ||
            !CommandValueFromKeyword(option, rule->text(2), code))
            return nullptr;
        font = row->set(font, code);
    }
    return font;
}

Font* fontOfTable(std::string_view name)
{
    const ExprRef table = GetResourceExpression(TextResource::postScriptFontTable);
    if (!table || !table->isCallOf("List"))
        return nullptr;
    for (int i = 1; i <= table->length(); ++i)
        if (ExprObject const* const entry = table->part(i);
            entry->isCallOf("Rule", 2) && entry->text(1) == name && entry->part(2)->isCallOf("List"))
            if (Font* const font = fontOfEntry(entry->part(2)))
                return font;
    return nullptr;
}

// Takes the words of a style from its beginning, each for the first option that knows it and has none yet.
class StyleWords
{
public:
    explicit StyleWords(std::string_view style) : rest(style) {}

    Font* applyTo(Font* font)
    {
        for (skipToCapital(0); !rest.empty();) {
            std::string_view word = rest;
            while (!word.empty() && !takeWord(word, font))
                word = withoutLastWord(word);
            skipToCapital(std::max(word.size(), std::size_t(1)));
        }
        return font;
    }

private:
    static bool isCapital(char c) { return IsASCIIUpperCase(c); }

    void skipToCapital(std::size_t start)
    {
        const auto capital = std::find_if(rest.begin() + long(start), rest.end(), isCapital);
        before = capital == rest.begin() ? before : capital[-1];
        rest = {capital, rest.end()};
    }

    static std::string_view withoutLastWord(std::string_view word)
    {
        const auto last = std::find_if(word.rbegin(), word.rend(), isCapital);
        word.remove_suffix(std::size_t(last - word.rbegin()) + (last != word.rend()));
        if (word.ends_with('-'))
            word.remove_suffix(1);
        return word;
    }

    // A single letter is a word only where no other capital stands beside it.
    bool takeWord(std::string_view word, Font*& font)
    {
        if (word.size() == 1 && (isCapital(before) || (rest.size() > 1 && isCapital(rest[1]))))
            return false;
        for (std::size_t i = 0; i < std::size(FontStyleWords); ++i)
            if (int code = 0; !isSet[i] && CommandValueFromKeyword(FontStyleWords[i].option, word, code)) {
                font = FontStyleWords[i].set(font, code);
                return isSet[i] = true;
            }
        return false;
    }

    std::string_view rest;
    char before = '-';
    bool isSet[std::size(FontStyleWords)] = {};
};

}

Font* PostScriptFont(std::string_view name)
{
    Font* font = fontOfTable(name);
    if (!font) {
        const std::size_t hyphen = std::min(name.find('-'), name.size());
        font = StyleWords(name.substr(hyphen)).applyTo(fontOfFamily(name.substr(0, hyphen)));
    }
    return SetFontPostScriptName(font, InternText(name));
}

char const* PostScriptFontEncoding(std::string_view name)
{
    if (name == GetTextResourceString(TextResource::JapanesePostScriptFontName))
        return "ShiftJIS";
    return name.starts_with("Symbol") ? "Symbol" : "MacintoshRoman";
}
