#include "Dialogs/Options/OptionChoices.h"

#include "Dialogs/ExpressionField.h"
#include "Dialogs/ListEditor.h"
#include "Dialogs/Options/OptionTexts.h"
#include "Drawing/Fonts/CharacterEncodings.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"
#include "Kernels/KernelTask.h"
#include "Kernels/Launch/EvaluatorConfig.h"
#include "Notebook/CellTags.h"
#include "Notebook/Notebook.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/Styles/StyleSheet.h"
#include "Options/TypedColor.h"
#include "Platform/Dialogs/ChooserDialog.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/TextResources.h"

#include <algorithm>
#include <set>
#include <string_view>

namespace {

using Type = OptionValueType;

// Words that are symbols in every option.
bool isCommonWord(std::string_view word)
{
    constexpr std::string_view words[] = {"Automatic", "None",  "All",       "Infinity",
                                          "True",      "False", "Inherited", "Default"};
    return std::ranges::find(words, word) != std::end(words);
}

// As notebooks write it.
ExprRef wordAsValue(CommandOrOption option, std::string_view word)
{
    const OptionClass kind = CommandValueClass(option);
    const bool isText = kind == OptionClass::String || kind == OptionClass::BitSet ||
                        CommandValueType(option) == Type::KeywordString;
    return isText && !isCommonWord(word) ? MakeStringExpr(word) : MakeSymbolExpr(word);
}

using Names = std::vector<std::string>;

Names fontFamilies(Notebook*)
{
    return GetInstalledFontFamilies();
}

Names styleNames(Notebook* notebook)
{
    Names names;
    for (char const* const name :
         notebook ? notebook->styleSheet()->styleNames() : std::vector<char const*>())
        names.emplace_back(name);
    std::ranges::sort(names);
    return names;
}

Names environmentNames(Notebook* notebook)
{
    std::set<std::string> names = {"Working", "Printout"};
    if (notebook)
        for (char const* const name : notebook->styleSheet()->environmentNames())
            names.insert(name);
    return {names.begin(), names.end()};
}

// Those that there are texts in.
Names interfaceLanguages(Notebook*)
{
    Names languages;
    for (std::string const& language : KeywordsOfList(KeywordList::NaturalLanguage))
        if (language == "English" || HasTextsInLanguage(language))
            languages.push_back(language);
    return languages;
}

Names evaluatorNames(Notebook* notebook)
{
    Names names;
    for (EvaluatorConfig const& evaluator : EvaluatorsFor({notebook, nullptr}))
        names.push_back(evaluator.name);
    return names;
}

Names encodingNames(Notebook*)
{
    return CharacterEncodingNames();
}

// What depends on the system and on the notebook, behind words of its own.
struct ChangingChoices
{
    CommandOrOption option;
    Names (*names)(Notebook* notebook);
    std::vector<std::string_view> words = {};
};

ChangingChoices const* changingChoicesOf(CommandOrOption option)
{
    using enum CommandOrOption;
    static const ChangingChoices table[] = {
        {FontFamily, fontFamilies},
        {Language, interfaceLanguages},
        {ScreenStyleEnvironment, environmentNames},
        {PrintingStyleEnvironment, environmentNames},
        {DefaultNewCellStyle, styleNames},
        {DefaultNewInlineCellStyle, styleNames},
        {DefaultDuplicateCellStyle, styleNames},
        {DefaultReturnCreatedCellStyle, styleNames},
        {ButtonBoxOptionsBaseStyle, styleNames, {"None"}},
        {ButtonBoxOptionsDefaultBaseStyle, styleNames, {"None"}},
        {CounterBoxOptionsBaseStyle, styleNames, {"None", "Automatic"}},
        {CounterBoxOptionsDefaultBaseStyle, styleNames, {"None", "Automatic"}},
        {Evaluator, evaluatorNames},
        {ButtonBoxOptionsEvaluator, evaluatorNames},
        {ExternalDataCharacterEncoding, encodingNames, {"None"}},
    };
    const auto found = std::ranges::find(table, option, &ChangingChoices::option);
    return found == std::end(table) ? nullptr : found;
}

std::vector<OptionChoice> choicesAtPresent(ChangingChoices const& changing, Notebook* notebook)
{
    std::vector<OptionChoice> choices;
    const auto add = [&](ExprRef value) {
        std::u16string text = GetOptionValueDisplay(ExpressionToType(value.get()));
        choices.push_back({std::move(text), std::move(value)});
    };
    for (std::string_view const word : changing.words)
        add(MakeSymbolExpr(word));
    for (std::string const& name : changing.names(notebook))
        add(MakeStringExpr(name));
    return choices;
}

bool isMember(ExprObject const* set, std::string_view word)
{
    if (!set)
        return false;
    for (int i = 1; set->isList() && i <= set->length(); ++i)
        if (set->text(i) && set->text(i) == word)
            return true;
    return set->text() && set->text() == word;
}

// One member stands alone.
ExprRef setWithTurned(CommandOrOption option, ExprObject const* present, std::string_view turned)
{
    std::vector<ExprRef> members;
    for (std::string const& word : KeywordsOfList(CommandKeywordList(option)))
        if (!word.empty() && isMember(present, word) != (word == turned))
            members.push_back(wordAsValue(option, word));
    return members.size() == 1 ? members.front() : MakeListExpr(std::span(members));
}

// The same word may stand for several codes, and some codes have none.
template <class Add>
void forEachWord(CommandOrOption option, Add const& add)
{
    const KeywordList list = CommandKeywordList(option);
    if (list == KeywordList::None)
        return;
    std::vector<std::string> const& words = KeywordsOfList(list);
    for (auto word = words.begin(); word != words.end(); ++word)
        if (!word->empty() && std::find(words.begin(), word, *word) == word)
            add(*word, FromUTF8(LoadKeywordDisplayNames(list)[std::size_t(word - words.begin())]));
}

std::vector<OptionChoice> membersOfSet(CommandOrOption option, ExprObject const* present)
{
    std::vector<OptionChoice> choices;
    forEachWord(option, [&](std::string const& word, std::u16string shown) {
        choices.push_back({std::move(shown), setWithTurned(option, present, word), isMember(present, word)});
    });
    return choices;
}

std::vector<OptionChoice> wordsOf(CommandOrOption option)
{
    std::vector<OptionChoice> choices;
    forEachWord(option, [&](std::string const& word, std::u16string shown) {
        choices.push_back(word.starts_with("(-") ? OptionChoice()
                                                 : OptionChoice{std::move(shown), wordAsValue(option, word)});
    });
    return choices;
}

bool isFileChosen(CommandOrOption option)
{
    using enum CommandOrOption;
    return CommandValueType(option) == Type::Directory || option == DefaultNotebook ||
           option == DefaultStyleDefinitions || option == DefaultPackageStyleDefinitions ||
           option == MenuConfigurationFile;
}

ExprRef chooseFile(CommandOrOption option, DesktopWindow* window)
{
    const bool isFolder = CommandValueType(option) == Type::Directory;
    ChooserDialog dialog{.purpose = isFolder ? ChooserDialog::ChooseFolder : ChooserDialog::Open};
    dialog.title = String(
        GetTextResourceString(isFolder ? TextResource::chooseDirectoryTitle : TextResource::chooseFileTitle));
    dialog.parent = window;
    return dialog.run() ? FileNameToExpression(dialog.paths.front()) : ExprRef();
}

ExprRef chooseColor(ExprObject const* present, DesktopWindow* window)
{
    TypedColor color;
    if (!present || !ReadTypedColor(present, color, SurfaceForms::Refused))
        color = TypedColor();
    RGBColor chosen = TypedColorToRGBColor(color);
    return PickColorWithDialog(chosen, window) ? TypedColorToExpr(TypedColor(chosen)) : ExprRef();
}

}

OptionWidget WidgetOfOption(CommandOrOption option)
{
    const KeywordList words = CommandKeywordList(option);
    if (CommandValueType(option) == Type::Boolean || words == KeywordList::Toggle)
        return OptionWidget::CheckBox;
    if (CommandValueType(option) == Type::Color || isFileChosen(option) || HasListEditor(option))
        return OptionWidget::Editor;
    const bool hasWords = words != KeywordList::None && !KeywordsOfList(words).empty();
    return hasWords || changingChoicesOf(option) ? OptionWidget::Menu : OptionWidget::None;
}

std::vector<OptionChoice> GetOptionChoices(CommandOrOption option, ExprObject const* present,
                                           Notebook* notebook)
{
    const bool isSet = CommandValueClass(option) == OptionClass::BitSet;
    std::vector<OptionChoice> choices;
    if (ChangingChoices const* const changing = changingChoicesOf(option))
        choices = choicesAtPresent(*changing, notebook);
    else if (isSet)
        choices = membersOfSet(option, present);
    else
        choices = wordsOf(option);
    for (OptionChoice& choice : choices)
        if (!isSet && choice.value)
            choice.isMarked = choice.value == present || isMember(present, choice.value->text());
    return choices;
}

ExprRef EditOptionValue(CommandOrOption option, ExprObject const* present, DesktopWindow* window)
{
    if (HasListEditor(option))
        return EditOptionList(option, present);
    return CommandValueType(option) == Type::Color ? chooseColor(present, window)
                                                   : chooseFile(option, window);
}
