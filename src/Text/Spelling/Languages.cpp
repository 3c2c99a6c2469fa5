#include "Text/Spelling/Languages.h"

#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/InterfaceLanguage.h"
#include "Resources/OptionDirectories.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>

namespace {

constexpr char SystemWords[] = "/usr/share/hunspell/", SystemHyphens[] = "/usr/share/hyphen/hyph_";

// How the system's dictionaries are called; the first that exists counts.
struct LanguageRow
{
    std::string_view name;
    std::array<std::string_view, 2> codes;
};

constexpr LanguageRow Languages[] = {
    {"English", {"en_US"}},
    {"German", {"de_DE"}},
    {"French", {"fr_FR", "fr"}},
    {"Spanish", {"es_ES"}},
    {"Italian", {"it_IT"}},
    {"BritishEnglish", {"en_GB"}},
    {"Swedish", {"sv_SE"}},
    {"Danish", {"da_DK"}},
    {"Norwegian", {"nb_NO"}},
    {"Dutch", {"nl_NL", "nl"}},
    {"Portuguese", {"pt_PT"}},
    {"Brazilian", {"pt_BR"}},
    {"CanadianFrench", {"fr_CA", "fr"}},
    {"GermanSwiss", {"de_CH"}},
    {"Nynorsk", {"nn_NO"}},
    {"Finnish", {}},
    {"Catalan", {"ca_ES", "ca"}},
    {"Russian", {"ru_RU"}},
    {"Ukrainian", {"uk_UA"}},
    {"Bulgarian", {"bg_BG"}},
    {"Serbian", {"sr_RS"}},
    {"Czech", {"cs_CZ"}},
    {"Polish", {"pl_PL"}},
    {"Rumanian", {"ro_RO"}},
    {"Greek", {"el_GR"}},
    {"Turkish", {"tr_TR"}},
    {"Icelandic", {"is_IS"}},
    {"Hungarian", {"hu_HU"}},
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

TextLanguage GetTextLanguage(sCellStyle const* style)
{
    ExprObject const* const value = GetCellStyleExpr(style, CellStyleCommand::DefaultNaturalLanguage);
    const std::string_view name = value->isSymbolOrString() ? value->text() : "";
    if (name.empty() || name == "Language" || name == "$Language")
        return {InterfaceLanguage(), false};
    return {std::string(name), true};
}

std::string LanguageOfNewTexts()
{
    const TextLanguage chosen = GetTextLanguage(GetGlobalCellStyle());
    const std::string own = languageOfSystem();
    const bool isChosen = chosen.isNamed || chosen.name != "English";
    return isChosen || FindHyphenationFile(own).empty() ? chosen.name : own;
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

std::vector<std::string> FindDictionaryFiles(std::string_view language)
{
    std::vector<std::string> files;
    if (!isPlainName(language))
        return files;
    for (std::string const& directory : DirectoriesOfOption(CellStyleCommand::SpellingDictionariesPath))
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
