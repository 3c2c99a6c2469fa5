// Spelling and hyphenation, with the English dictionaries of the system and small ones made here.
#include "Text/Texts.h"

#include "Expressions/ParseExpr.h"
#include "Foundation/TextResourceNames.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Resources/OptionDirectories.h"
#include "Text/Hyphenation.h"
#include "Text/Spelling/Spelling.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

using namespace test;

CellStyle* styleWith(char const* rules)
{
    CellStyle* const style = textStyle();
    const ExprRef list = ParseStringToExpr(rules);
    ExprObject const* const options = list.get();
    return ReadCellStyleFromExprs({&options, 1}, style);
}

// Every word with a problem, with the number of the text that tells it.
std::string faultsIn(std::u16string_view text, char const* rules = "{}")
{
    CellStyle const* const style = styleWith(rules);
    std::string faults;
    for (int start = 0;
         const auto fault = FindSpellingFault(GetCellSpellingLanguage(style), text, start,
                                              GetSpellingOptions(style), GetSpellingWordLists(style));) {
        start = fault->end;
        faults += std::to_string(int(fault->problem)) + ":" +
                  ToUTF8(text.substr(std::size_t(fault->start), std::size_t(fault->end - fault->start))) +
                  " ";
    }
    return faults;
}

TEST(Spelling, ReportsWhatTheOptionsSay)
{
    struct Case
    {
        char16_t const* text;
        char const *rules, *faults;
    };
    static constexpr Case cases[] = {
        {u"The integral is fine.", "{}", ""},
        {u"The intgral isn\u2019t fi\u00ADne.", "{}", "761:intgral "},
        {u"an integral-sign and partOfHTMLParserr",
         "{SpellingOptions->{\"WordSplitting\"->{\"InternalCapitals\"}}}", "761:Parserr "},
        {u"the the end of 3 3", "{}", "765:the "},
        {u"the the end", "{SpellingOptions->{\"AlwaysSkip\"->{\"RepeatedWords\"}}}", ""},
        {u"One. two", "{SpellingOptions->{\"AlwaysStop\"->{\"UncapitalizedStartOfSentence\"}}}", "764:two "},
        {u"qwrt is a colour", "{SpellingDictionaries->{\"CorrectWords\"->{\"qwrt\", \"colour\"}}}", ""},
        {u"an integral", "{SpellingDictionaries->{\"IncorrectWords\"->{\"integral\"}}}", "762:integral "},
        // Whoever replaces a word keeps the full stop behind it.
        {u"An integral. The 'integral'. Or the the. INTGRAL. End.",
         "{SpellingDictionaries->{\"IncorrectWords\"->{\"integral\"}}}",
         "762:integral 762:integral 765:the 769:INTGRAL "},
        {u"abc123 3.14 XIV", "{SpellingOptions->{\"AlwaysSkip\"->{}}}", "768:abc123 "},
        {u"intgral", "{DefaultNaturalLanguage->\"Klingon\"}", "761:intgral "},
        {u"intgral", "{LanguageCategory->\"Formula\"}", ""},
        {u"See https://xmpl.org/a?qwrt (or www.xmpl.org), ab@xmpl.org and qwrt.txt. Intgral.", "{}",
         "761:Intgral "},
    };
    for (Case const& test : cases)
        EXPECT_EQ(faultsIn(test.text, test.rules), test.faults) << ToUTF8(test.text) << " " << test.rules;
}

TEST(Spelling, SuggestsTheUsersWordFirst)
{
    CellStyle const* const style =
        styleWith("{SpellingDictionaries->{\"Suggestions\"->{\"teh\"->{\"then\", \"the\"}}}}");
    const std::vector<std::u16string> suggestions = SuggestionsForWord(u"teh", style);
    ASSERT_GE(suggestions.size(), 2u);
    EXPECT_EQ(suggestions[0], u"then");
    const auto bestFor = [&](std::u16string_view word, TextResource problem) {
        return SpellingSuggest("English", word, {}, problem).front();
    };
    EXPECT_EQ(bestFor(u"two", TextResource::spellingUncapitalizedStart), u"Two");
    EXPECT_EQ(bestFor(u"the", TextResource::spellingRepeatedWord), u"the");
    EXPECT_TRUE(IsWordMisspelled(u"teh", style));
    EXPECT_NE(SpellingListsGeneration(style), SpellingListsGeneration(textStyle()));
    EXPECT_EQ(SpellingListsGeneration(style), SpellingListsGeneration(style));
}

// A language of one's own: a small dictionary with word lists beside it.
TEST(Spelling, ReadsDictionariesAndWordListsOfTheUser)
{
    const std::filesystem::path directory = std::filesystem::path(testing::TempDir()) / "dictionaries";
    std::filesystem::create_directories(directory / "Icelandic");
    const auto write = [&](char const* name, char const* text) {
        std::ofstream(directory / "Icelandic" / name) << text;
    };
    write("vo.aff", "SET ISO8859-1\n");
    write("vo.dic", "2\nvol\np\xFCk\n");
    write("more.tr", "bal\ntel\n");
    write("pairs.q", "{\"kil\", {\"fol\", \"ik\"}}");
    textStyle();
    CellStyle* const before = GetGlobalCellStyle();
    SetFileNameOption(StyleOption::SpellingDictionariesPath, directory);
    EXPECT_EQ(faultsIn(u"vol p\u00FCk bal tel kil folik english", "{DefaultNaturalLanguage->\"Icelandic\"}"),
              "761:english ");
    ApplyGlobalOptionChanges(before);
}

std::string hyphenated(std::u16string word, char const* rules = "{Hyphenation->True}")
{
    const std::vector<HyphenPoint> points = FindHyphenPoints(styleWith(rules), word);
    for (auto point = points.rbegin(); point != points.rend(); ++point)
        word.insert(std::size_t(point->position), point->needsHyphen ? u"=" : u"|");
    return ToUTF8(word);
}

TEST(Hyphenation, DividesWordsWhereDictionaryAndOptionsAllow)
{
    EXPECT_EQ(hyphenated(u"representation"), "rep=re=sen=ta=tion");
    EXPECT_EQ(hyphenated(u"(Representation),"), "(Rep=re=sen=ta=tion),");
    EXPECT_EQ(hyphenated(u"re\u00ADpresen\u00ADtation"), "re\u00AD=presen\u00AD=tation");
    EXPECT_EQ(hyphenated(u"well-known"), "well-|known");
    EXPECT_EQ(hyphenated(u"https://www.example.org/representation"),
              "https://|www.|example.|org/|representation");
    EXPECT_EQ(hyphenated(u"representation", "{Hyphenation->False}"), "representation");
    EXPECT_EQ(hyphenated(u"representation",
                         "{Hyphenation->True, HyphenationOptions->{\"HyphenationMinLengths\"->{5, 6}}}"),
              "repre=sen=tation");
    EXPECT_EQ(hyphenated(u"representation", "{Hyphenation->True, DefaultNaturalLanguage->\"../../etc\"}"),
              "rep=re=sen=ta=tion");
}

}
