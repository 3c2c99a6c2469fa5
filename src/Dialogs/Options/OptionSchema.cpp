#include "Dialogs/Options/OptionTexts.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <string_view>

namespace {

using Type = OptionValueType;

// What an option takes, beside its words.
constexpr std::pair<Type, std::string_view> Patterns[] = {
    {Type::Integer, "integer"},
    {Type::PositiveInteger, "positiveInteger"},
    {Type::Points, "number"},
    {Type::PointsOrKeywordString, "number"},
    {Type::PointsOrKeyword, "number"},
    {Type::Real, "number"},
    {Type::RealOrKeyword, "number"},
    {Type::String, "_String"},
    {Type::Symbol, "_Symbol"},
    {Type::FileName, "_FrontEnd`Filename"},
    {Type::Directory, "_FrontEnd`Filename"},
    {Type::Number, "_Number"},
    {Type::FileNameList, "{___FrontEnd`Filename}"},
    {Type::Color, "_RGBColor | _GrayLevel | _Hue | _CMYKColor | None | Automatic"},
    {Type::StringPairList, "{{_String, _String}...}"},
    {Type::StringNumberList, "{{_String, _?NumberQ}...}"},
    {Type::StringRuleList, "{{_String -> _String}...}"},
    {Type::ColorList, "{(_RGBColor | _GrayLevel | _Hue | _CMYKColor | None | Automatic)...}"},
    {Type::NumberList, "{___?NumberQ}"},
    {Type::EvaluatorList, "\"Evaluator Definitions List\""},
    {Type::FileMenuList, "\"Notebooks Menu List\""},
    {Type::FontSubstitutionList, "\"Font Substitutions List\""},
    {Type::FontPropertyList, "\"Default FontProperties List\""},
    {Type::FormatTypeList, "\"BoxForm Names List\""},
    {Type::WindowSize, "{e, e} /. e -> number"},
    {Type::PointsPair, "{e, e} /. e -> number"},
    {Type::BooleanPair, "{boolean, boolean}"},
    {Type::BooleanTriple, "{boolean, boolean, boolean}"},
    {Type::BooleanQuadruple, "{boolean, boolean, boolean, boolean}"},
    {Type::RealPair, "{number, number}"},
    {Type::RealPairOrReal, "{number, number} | number"},
    {Type::Spacing, "{number, number} | number"},
    {Type::RealTriple, "{number, number, number}"},
    {Type::SizeRange, "number | {number} | {number, number} | {{number, number}, {number, number}}"},
    {Type::SizeCache, "{number, number} | {number, number, number} | purefunction"},
    {Type::PointsRect, "{{number, number}, {number, number}}"},
    {Type::RealRange, "{{number, number}, {number, number}}"},
    {Type::RealRect, "{{number, number}, {number, number}}"},
    {Type::RealTriplePairs, "{{number, number}, {number, number}, {number, number}}"},
    {Type::FloatIterator, "{number, number} | {number, number, number} | {{val, interval}, ...}"},
    {Type::AxisPairs, "{None | Automatic | {number, number}, None | Automatic | {number, number}, None | "
                      "Automatic | {number, number}}"},
    {Type::FrameLabels, "{{_, _}, {_, _}}"},
    {Type::PageHeaders, "{{_, _, _}, {_, _, _}}"},
    {Type::RealMargins, "True | False | number | {{number, number}, {number, number}}"},
    {Type::Margins, "True | False | Automatic | None | number | {{number, number}, {number, number}}"},
    {Type::ColorAndNumber, "{RGBColor | GrayLevel, number}"},
    {Type::Grouping, "{NormalGrouping | TitleGrouping | SectionGrouping | InputGrouping | OutputGrouping | "
                     "GraphicsGrouping, number}"},
    {Type::SymbolAndString, "{_Symbol, _String}"},
    {Type::Length, "number (with scaled/user/absolute units)"},
    {Type::GroupOpen, "Open | Close | {symbol, number} | {number, symbol}"},
    {Type::Appearance, "{size, style}"},
    {Type::Style, "List of option values or style names, intermixed"},
};

// Lists whose elements are words, or anything of a kind where there are none.
struct WordList
{
    Type type;
    std::string_view before, otherwise;
    bool isQuoted;
};
constexpr WordList WordLists[] = {
    {Type::StringList, "", "_String", true},   {Type::KeywordStringList, "", "_String", true},
    {Type::KeywordSet, "", "_String", true},   {Type::SymbolList, "", "_Symbol", false},
    {Type::KeywordList, "", "_Symbol", false}, {Type::NumberOrKeywordList, "number ", "", false},
};

std::string wordsOf(CommandOrOption option, bool isQuoted)
{
    std::string text;
    const KeywordList list = CommandKeywordList(option);
    if (list == KeywordList::None)
        return text;
    for (std::string const& word : KeywordsOfList(list)) {
        if (word.empty())
            continue;
        text += text.empty() ? "" : " | ";
        text += isQuoted ? '"' + word + '"' : word;
    }
    return text;
}

std::string valuesOf(CommandOrOption option)
{
    const Type type = CommandValueType(option);
    const auto list = std::ranges::find(WordLists, type, &WordList::type);
    if (list != std::end(WordLists)) {
        const std::string words = wordsOf(option, list->isQuoted);
        return "{(" + std::string(list->before) + (words.empty() ? std::string(list->otherwise) : words) +
               ")...} ";
    }
    const auto pattern = std::ranges::find(Patterns, type, &std::pair<Type, std::string_view>::first);
    std::string text(pattern == std::end(Patterns) ? "" : pattern->second);
    if (type >= Type::Expression)
        text = "_";
    const std::string words =
        wordsOf(option, type == Type::KeywordString || type == Type::PointsOrKeywordString);
    if (!text.empty())
        text += words.empty() ? " " : " | ";
    return text + words;
}

std::string_view levelOf(CommandOrOption option)
{
    constexpr std::string_view levels[] = {"Global", "Global", "Notebook",  "Notebook",
                                           "Cell",   "Cell",   "Character", ""};
    const StyleOption place = CommandStyleOption(option);
    const bool isInStyle = CommandOwner(option) == OptionOwner::Style && place != StyleOption::None;
    return isInStyle ? levels[StyleOptionLevel(place)] : "Character";
}

class SchemaWriter
{
public:
    std::string write(bool withInternalOptions)
    {
        const int last = withInternalOptions ? OptionCategoryTable.back().id : HiddenOptionCategory - 1;
        begin("Options");
        for (OptionCategory const& category : OptionCategoryTable) {
            if (category.id > last)
                break;
            while (depth > category.depth)
                end("}]");
            begin(GetTextResourceString(TextResource(category.id)));
            writeOptions(category.id);
        }
        while (depth > 0)
            end("}]");
        return text + "\n};\n";
    }

private:
    void begin(std::string_view name)
    {
        text.append("Category[\"").append(name).append("\",\n{ \n");
        ++depth;
    }
    // In place of the comma behind the last entry.
    void end(std::string_view bracket)
    {
        text.resize(text.size() - 2);
        text.append("\n").append(bracket).append(",\n");
        depth -= bracket.size() > 1;
    }

    void writeOptions(int category)
    {
        CommandOrOption group{};
        for (CommandOrOption option = firstPublicStyleOption; option <= lastPublicStyleOption;
             option = option + 1) {
            if (CommandCategory(option) != category || !IsOptionVisible(option))
                continue;
            if (const CommandOrOption own = CommandGroup(option); own != group) {
                if (group != CommandOrOption())
                    end("}");
                if (own != CommandOrOption())
                    text.append(CommandName(own)).append(" -> {\n");
                group = own;
            }
            const std::string name = CommandOwnName(option);
            text.append("{").append(levelOf(option)).append(", ");
            text.append(group == CommandOrOption() ? name : '"' + name + '"');
            text.append(" -> ").append(valuesOf(option)).append("},\n");
        }
        if (group != CommandOrOption())
            end("}");
    }

    std::string text =
        "number := _?NumberQ;\ninteger := _?IntegerQ;\npositiveInteger := _?PositiveIntegerQ;\n"
        "boolean := True | False;\noptions = {\n";
    int depth = 0;
};

}

std::string WriteOptionSchema(bool withInternalOptions)
{
    return SchemaWriter().write(withInternalOptions);
}
