#include "Boxes/Tokens/TokenStyles.h"

#include "Boxes/CellServices.h"
#include "Boxes/FormatPass.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/SyntaxStyles.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/ScriptLevels.h"
#include "Options/Font.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/LinkText.h"

#include <array>
#include <string>
#include <vector>

namespace {

// The other forms of letters, such as the curly theta, belong to them.
constexpr bool isGreek(Unicode c)
{
    const auto isWithin = [c](Unicode first, Unicode last) { return c >= first && c <= last; };
    return isWithin(0x391, 0x3A9) || isWithin(0x3B1, 0x3C9) || isWithin(0x3D0, 0x3D6) ||
           isWithin(0x3F0, 0x3F5);
}

bool isNone(CellStyle const* style, StyleOption option)
{
    ExprObject const* const value = GetCellStyleExpr(style, option);
    return value == ExprRef(Symbol::None).get();
}

bool isEmptyList(CellStyle const* style, StyleOption option)
{
    return GetCellStyleExpr(style, option)->length() == 0;
}

// What a symbol's letters are to the options that give letters a style.
enum class Letters : std::uint8_t
{
    Other,
    Single,
    Several
};

Letters lettersOf(BasicBox const& token)
{
    const std::u16string_view text = token.characters();
    if (token.getLexicalClass() != SymbolLexicalClass || !IsASCIILetter(text.front()))
        return Letters::Other;
    return text.size() == 1 ? Letters::Single : Letters::Several;
}

// Operators come from the program's fonts wherever the font lets them.
CellStyle* withOperatorFont(CellStyle* style)
{
    const OperatorSource source =
        FontSubstitutesOperators(style->font) ? OperatorSource::ProgramFonts : OperatorSource::OwnCharacters;
    return CellStyleWithFont(style, SetFontOperatorSource(style->font, source));
}

CellStyle* withItalics(CellStyle* style)
{
    return CellStyleWithFont(style, SetFontSlant(style->font, ItalicFontSlant));
}

// The styles of most tokens depend on nothing but the style given and their letters. They are worked out once
// for each style.
class PlainTokenStyles : private StyleHolder
{
public:
    struct Entry
    {
        CellStyle* style = nullptr;
        bool isEnough = false;         // no other rule applies in this style
        bool isEnoughForSigns = false; // nor to operators, unless something is wrong with them
        bool hasGreekStyle = false;
        std::array<CellStyle*, 3> byLetters = {};
        CellStyle* largeOperator = nullptr;
    };

    Entry const& of(CellStyle* style)
    {
        Entry& entry = entries[(reinterpret_cast<std::uintptr_t>(style) >> 5) % entries.size()];
        if (entry.style != style)
            entry = make(style);
        return entry;
    }

private:
    void forgetStyles() override { entries = {}; }

    static Entry make(CellStyle* style)
    {
        Entry entry{.style = style};
        const bool checksText =
            ShowsSyntaxStyles(style) && (IsCodeStyle(style) || IsNaturalLanguageStyle(style));
        entry.isEnoughForSigns = isEmptyList(style, StyleOption::AutoItalicWords) &&
                                 isEmptyList(style, StyleOption::AutoStyleWords);
        entry.isEnough =
            !checksText && entry.isEnoughForSigns && isNone(style, StyleOption::SingleLetterStyle) &&
            isNone(style, StyleOption::MultiLetterStyle) && isNone(style, StyleOption::LowerCaseStyle);
        entry.hasGreekStyle = !isNone(style, StyleOption::GreekStyle);
        const auto styleFor = [style](StyleOption isItalic) {
            return withOperatorFont(GetCellStyleBool(style, isItalic) ? withItalics(style) : style);
        };
        entry.byLetters = {withOperatorFont(style), styleFor(StyleOption::SingleLetterItalics),
                           styleFor(StyleOption::MultiLetterItalics)};
        entry.largeOperator =
            withOperatorFont(ScriptLevelOf(style) < 1 ? StyleAtScriptLevel(style, -1) : style);
        return entry;
    }

    std::array<Entry, 64> entries;
};

// Words in an option, every `step`th element of its list; the other elements belong to the word before.
class WordList
{
public:
    explicit WordList(int step) : step(step) {}

    // The place of the word in the list, from 1 on; 0 when it is not there.
    int find(ExprObject const* newList, std::u16string_view word)
    {
        if (list != newList)
            read(newList);
        if (word.size() < shortest)
            return 0;
        for (std::size_t i = 0; i < words.size(); ++i)
            if (words[i] == word)
                return int(i) * step + 1;
        return 0;
    }

private:
    void read(ExprObject const* newList)
    {
        list = newList;
        words.clear();
        shortest = std::u16string::npos;
        for (int i = 1; i + step - 1 <= newList->length(); i += step) {
            ExprObject const* const word = newList->part(i);
            words.push_back(word->isString() ? DecodeLinkText(word->text()) : std::u16string());
            if (!words.back().empty())
                shortest = std::min(shortest, words.back().size());
        }
    }

    int const step;
    ExprRef list;
    std::vector<std::u16string> words;
    std::size_t shortest = 0;
};

// The styles of letters, in the order in which one lies over the other.
void styleLetters(std::u16string_view text, AutoStyle& style)
{
    using enum StyleOption;
    const Unicode first = text.front();
    const bool isLetter = IsASCIILetter(first), isSingle = text.size() == 1;
    const auto layOver = [&style](StyleOption option, TextResource reason) {
        if (!isNone(style.style(), option))
            style.layOver(option, reason);
    };
    if (isLetter && style.isOn(isSingle ? SingleLetterItalics : MultiLetterItalics))
        style.makeItalic(isSingle ? TextResource::autoStyleReasonSingleLetterItalics
                                  : TextResource::autoStyleReasonMultiLetterItalics);
    if (isLetter && isSingle)
        layOver(SingleLetterStyle, TextResource::autoStyleReasonSingleLetterStyle);
    if (isLetter && !isSingle && !IsASCIIDigit(text[1]))
        layOver(MultiLetterStyle, TextResource::autoStyleReasonMultiLetterStyle);
    if (first >= 'a' && first <= 'z')
        layOver(LowerCaseStyle, TextResource::autoStyleReasonLowerCaseStyle);
    if (isGreek(first))
        layOver(GreekStyle, TextResource::autoStyleReasonGreekStyle);
}

struct WordLists
{
    WordList italic{1}, styled{2};
};

void styleWords(std::u16string_view text, AutoStyle& style)
{
    static Everlasting<WordLists> only;
    WordLists& lists = *only;
    if (lists.italic.find(GetCellStyleExpr(style.style(), StyleOption::AutoItalicWords), text) > 0)
        style.makeItalic(TextResource::autoStyleReasonAutoItalicWords);
    ExprObject const* const list = GetCellStyleExpr(style.style(), StyleOption::AutoStyleWords);
    if (const int place = lists.styled.find(list, text))
        style.layOver(list->part(place + 1), TextResource::autoStyleReasonAutoStyleWords);
}

// The dictionaries are asked once, and again when they have changed.
bool isMisspelled(BasicBox const& token, CellStyle const* style)
{
    CellServices const& services = GetCellServices();
    const auto generation = std::uint16_t(services.spellingGeneration(style));
    if (!token.spelling.isTested || token.spelling.generation != generation)
        token.spelling = {generation, true, services.isMisspelled(token.characters(), style)};
    return token.spelling.isMisspelled;
}

void styleSpelling(BasicBox const& token, AutoStyle& style)
{
    using enum StyleOption;
    const bool isText = token.getLexicalClass() == SymbolLexicalClass && ShowsSyntaxStyles(style.style()) &&
                        IsNaturalLanguageStyle(style.style());
    if (isText && style.isOn(AutoStyleOptionsHighlightMisspelledWords) && style.context().cell() &&
        isMisspelled(token, style.style()))
        style.layOver(AutoStyleOptionsMisspelledWordStyle, TextResource::autoStyleReasonMisspelledWord);
}

bool isLargeOperator(BasicBox const& token)
{
    return token.getLexicalClass()->marked && token.characterCount == 1;
}

// No name, and none of the operators that scopes in code have an opinion of.
bool isPlainSign(BasicBox const& token)
{
    return token.getLexicalClass()->type() != OperandToken && token.characters() != u"=" &&
           token.characters() != u";";
}

CellStyle* resolveByAllRules(BasicBox& token, CellStyle* style, FormatPass& info)
{
    AutoStyle layers(token, style, info);
    const bool isStyled = StyleByScope(token, info, layers);
    if (isLargeOperator(token)) {
        if (ScriptLevelOf(layers.style()) < 1)
            layers.setStyle(StyleAtScriptLevel(layers.style(), -1));
    } else if (token.getLexicalClass() == SymbolLexicalClass) {
        styleLetters(token.characters(), layers);
    }
    styleWords(token.characters(), layers);
    if (!isStyled) {
        StyleByKernel(token, layers);
        styleSpelling(token, layers);
    }
    layers.setStyle(withOperatorFont(layers.style()));
    if (!isStyled && info.handed.code.inSyntaxError)
        StyleSyntaxError(layers);
    token.set(BoxMark::DrawsBackground, layers.drawsBackground());
    return layers.style();
}

}

CellStyle* ResolveTokenStyle(BasicBox& token, CellStyle* style, FormatPass& info)
{
    if (token.getLexicalClass() == PlaceholderLexicalClass && token.characterCount == 1) {
        const bool isPrimary = token.characters().front() == SelectedPlaceholderCharacter;
        style =
            SetCellStyleKeyword(style, StyleOption::Placeholder,
                                isPrimary ? PlaceholderState::PrimaryPlaceholder : PlaceholderState::True);
    }
    static Everlasting<PlainTokenStyles> only;
    PlainTokenStyles::Entry const& plain = only->of(style);
    CellStyle* const resolved =
        isLargeOperator(token) ? plain.largeOperator : plain.byLetters[std::size_t(lettersOf(token))];
    const bool isItalic = resolved != plain.byLetters.front() && resolved != plain.largeOperator;
    const bool hasGreekStyle = plain.hasGreekStyle && isGreek(token.characters().front());
    const bool isEnough =
        plain.isEnough || (plain.isEnoughForSigns && isPlainSign(token) && !info.handed.code.inSyntaxError);
    if (!isEnough || hasGreekStyle || info.handed.code.recordsReasons ||
        (isItalic && StyleWrittenAround(token)))
        return resolveByAllRules(token, style, info);
    token.set(BoxMark::DrawsBackground, false);
    return resolved;
}
