#include "Dialogs/Options/OptionTexts.h"

#include "Foundation/String.h"
#include "Foundation/Text/UTF8.h"
#include "Options/CommandTable.h"
#include "Resources/ResourceExpressions.h"
#include "Resources/TextResources.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <map>

namespace {

// In the language of the user; empty when that has no other word.
std::u16string translation(std::string_view name)
{
    std::string const* const text = GetResourceMapString(name);
    return text ? DecodeLinkText(*text) : std::u16string();
}

std::u16string withTranslation(std::u16string name, std::u16string_view translated)
{
    return translated.empty() ? name : name.append(u" (").append(translated).append(u")");
}

char16_t lowerLetter(char16_t letter)
{
    return letter >= u'A' && letter <= u'Z' ? char16_t(letter + (u'a' - u'A')) : letter;
}

// Several groups can have options of one name in a category.
bool isNameTaken(CommandOrOption option)
{
    using Names = std::map<std::pair<int, std::string_view>, int>;
    static const Names counts = [] {
        Names names;
        for (CommandOrOption each = firstPublicStyleOption; each <= lastPublicStyleOption; each = each + 1)
            if (IsOptionVisible(each))
                ++names[{CommandCategory(each), CommandOwnName(each)}];
        return names;
    }();
    const auto found = counts.find({CommandCategory(option), CommandOwnName(option)});
    return found != counts.end() && found->second > 1;
}

}

std::u16string GetCategoryDisplayName(int category)
{
    const std::string name = GetTextResourceString(TextResource(category));
    return withTranslation(DecodeLinkText(name), translation(name));
}

bool IsOptionVisible(CommandOrOption option)
{
    const OptionClass kind = CommandValueClass(option);
    return kind != OptionClass::None && kind != OptionClass::Group && !IsInternalCommand(option);
}

bool IsOptionShown(CommandOrOption option)
{
    return IsOptionVisible(option) && CommandCategory(option) < HiddenOptionCategory;
}

std::u16string GetOptionDisplayName(CommandOrOption option, bool isAmongAll)
{
    char const* const own = CommandOwnName(option);
    std::u16string name = FromUTF8(own);
    if (IsCommandNameQuoted(option))
        name.insert(0, u"\"").append(u"\"");
    name = withTranslation(std::move(name), translation(own));
    const CommandOrOption group = CommandGroup(option);
    const bool needsGroup = group != CommandOrOption() && (isAmongAll || isNameTaken(option));
    return needsGroup ? withTranslation(std::move(name), FromUTF8(CommandName(group))) : name;
}

static std::u16string withoutBlanks(std::u16string_view text)
{
    std::u16string letters(text);
    std::erase(letters, u' ');
    return letters;
}

bool TitleMatches(std::u16string_view title, std::u16string_view text)
{
    const auto isSame = [](char16_t a, char16_t b) { return lowerLetter(a) == lowerLetter(b); };
    return text.empty() ||
           std::search(title.begin(), title.end(), text.begin(), text.end(), isSame) != title.end();
}

bool IsNameOfOption(CommandOrOption option, std::u16string_view text)
{
    const std::u16string name = FromUTF8(CommandName(option)), letters = withoutBlanks(text);
    return name.size() == letters.size() && TitleMatches(name, letters);
}

bool OptionMatches(CommandOrOption option, std::u16string_view text)
{
    return TitleMatches(FromUTF8(CommandName(option)), withoutBlanks(text)) ||
           TitleMatches(translation(CommandOwnName(option)), text);
}

bool CategoryMatches(int category, std::u16string_view text)
{
    return TitleMatches(GetCategoryDisplayName(category), text);
}

std::u16string GetOptionValueDisplay(std::u16string text)
{
    constexpr std::size_t LongestWord = 99, MostShown = 1000;
    if (text.size() > MostShown)
        return text.erase(MostShown).append(u"…");
    const std::u16string translated =
        text.size() <= LongestWord ? translation(ToUTF8(text)) : std::u16string();
    return translated.empty() ? text : text.append(u" (* ").append(translated).append(u" *)");
}
