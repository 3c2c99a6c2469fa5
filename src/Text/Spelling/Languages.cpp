#include "Text/Spelling/Languages.h"

#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>

namespace {

constexpr char SystemWords[] = "/usr/share/hunspell/", SystemHyphens[] = "/usr/share/hyphen/hyph_";

struct LanguageRow
{
    std::string_view name;
    int numberInRichText;
    std::array<std::string_view, 2> codes; // of the system and its dictionaries; the first that exists counts
};

constexpr LanguageRow Languages[] = {
    {"English", 1033, {"en_US"}},
    {"German", 1031, {"de_DE"}},
    {"French", 1036, {"fr_FR", "fr"}},
    {"Spanish", 1034, {"es_ES"}},
    {"Italian", 1040, {"it_IT"}},
    {"BritishEnglish", 2057, {"en_GB"}},
    {"Swedish", 1053, {"sv_SE"}},
    {"Danish", 1030, {"da_DK"}},
    {"Norwegian", 1044, {"nb_NO"}},
    {"Dutch", 1043, {"nl_NL", "nl"}},
    {"Portuguese", 2070, {"pt_PT"}},
    {"Brazilian", 1046, {"pt_BR"}},
    {"CanadianFrench", 3084, {"fr_CA", "fr"}},
    {"GermanSwiss", 2055, {"de_CH"}},
    {"Nynorsk", 2068, {"nn_NO"}},
    {"Finnish", 1035, {"fi_FI"}},
    {"Catalan", 1027, {"ca_ES", "ca"}},
    {"Russian", 1049, {"ru_RU"}},
    {"Ukrainian", 1058, {"uk_UA"}},
    {"Bulgarian", 1026, {"bg_BG"}},
    {"Serbian", 10266, {"sr_RS"}},
    {"Czech", 1029, {"cs_CZ"}},
    {"Polish", 1045, {"pl_PL"}},
    {"Rumanian", 1048, {"ro_RO"}},
    {"Greek", 1032, {"el_GR"}},
    {"Turkish", 1055, {"tr_TR"}},
    {"Icelandic", 1039, {"is_IS"}},
    {"Hungarian", 1038, {"hu_HU"}},
};

std::vector<std::string> systemCodes(std::string_view language)
{
    std::vector<std::string> codes;
    const auto row = std::ranges::find(Languages, language, &LanguageRow::name);
    if (row != std::end(Languages))
        for (std::string_view const code : row->codes)
            if (!code.empty())
                codes.emplace_back(code);
    return codes;
}

// As the desktop's programs find the language of their texts. Empty for one that is not in the list.
std::string languageOfSystem()
{
    std::string_view locale;
    for (char const* const name : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (char const* const value = std::getenv(name); value && *value && locale.empty())
            locale = value;
    const std::string_view country = locale.substr(0, locale.find_first_of(".@"));
    for (std::string_view const code : {country, country.substr(0, country.find('_'))})
        for (LanguageRow const& row : Languages)
            if (!code.empty() && row.codes[0].starts_with(code))
                return std::string(row.name);
    return {};
}

bool endsWith(std::string const& path, std::string_view ending)
{
    return std::string_view(path).ends_with(ending);
}

// Names come from documents, and become a part of paths.
bool isPlainName(std::string_view language)
{
    return !language.empty() && language.front() != '.' && language.find('/') == language.npos;
}

}

std::string LanguageOfNewTexts()
{
    const TextLanguage chosen = GetTextLanguage(GetGlobalCellStyle());
    const std::string own = languageOfSystem();
    const bool isChosen = chosen.isNamed || chosen.name != "English";
    return isChosen || own.empty() ? chosen.name : own;
}

std::vector<std::string_view> KnownLanguages()
{
    std::vector<std::string_view> names;
    std::ranges::transform(Languages, std::back_inserter(names), &LanguageRow::name);
    std::ranges::sort(names);
    return names;
}

bool IsKnownLanguage(std::string_view name)
{
    return std::ranges::find(Languages, name, &LanguageRow::name) != std::end(Languages);
}

int NumberInRichText(std::string_view language)
{
    const auto row = std::ranges::find(Languages, language, &LanguageRow::name);
    return row == std::end(Languages) ? 0 : row->numberInRichText;
}

std::string_view LanguageInRichText(int number)
{
    constexpr int language = 1023, usualCountry = 1024; // bits of such numbers
    for (const int wanted : {number, (number & language) | usualCountry})
        if (auto const row = std::ranges::find(Languages, wanted, &LanguageRow::numberInRichText);
            row != std::end(Languages))
            return row->name;
    return {};
}

std::vector<std::string> FindDictionaryFiles(std::string_view language)
{
    std::vector<std::string> files;
    if (!isPlainName(language))
        return files;
    for (std::string const& directory : DirectoriesOfOption(StyleOption::SpellingDictionariesPath))
        for (std::string& file :
             ListDirectory(AppendPathComponent(directory, language), {}).value_or(std::vector<std::string>()))
            files.push_back(std::move(file));
    return files;
}

std::optional<SpellingFiles> FindSpellingFiles(std::string_view language)
{
    for (std::string const& affixes : FindDictionaryFiles(language)) {
        std::string words = affixes;
        if (StripSuffix(words, ".aff") && FileExistsAndReadable(words.append(".dic")))
            return SpellingFiles{affixes, std::move(words)};
    }
    for (std::string const& code : systemCodes(language)) {
        SpellingFiles files = {SystemWords + code + ".aff", SystemWords + code + ".dic"};
        if (FileExistsAndReadable(files.affixes) && FileExistsAndReadable(files.words))
            return files;
    }
    return {};
}

std::string FindHyphenationFile(std::string_view language)
{
    for (std::string const& file : FindDictionaryFiles(language))
        if (SplitPath(file).name.starts_with("hyph_") && endsWith(file, ".dic"))
            return file;
    std::vector<std::string> codes = systemCodes(language);
    if (!codes.empty())
        codes.push_back(codes.front().substr(0, codes.front().find('_')));
    for (std::string const& code : codes)
        if (std::string file = SystemHyphens + code + ".dic"; FileExistsAndReadable(file))
            return file;
    return {};
}
