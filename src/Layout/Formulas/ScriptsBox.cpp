#include "Layout/Formulas/ScriptsBox.h"

#include "Boxes/BoxOptionPlaces.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/FormatPass.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Everlasting.h"
#include "Foundation/String.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <vector>

namespace {

// A symbol with limits, as "lim", acts on what follows.
constexpr LexicalClass LimitsOperatorLexicalClass = {
    .lexicalType = PrefixToken, .precedence = 440, .rightSpace = 3, .breakBefore = true};

// A bar with scripts restricts or evaluates the factor before it: f|_A, F(x)|_0^1.
constexpr LexicalClass RestrictionLexicalClass = {
    .lexicalType = PostfixToken, .precedence = 520, .breakAfter = true};

// The characters of the tokens in an option's list, which seldom is another than the last time.
std::vector<String> const& limitsTokens(ExprObject const* list)
{
    struct Known
    {
        ExprRef list;
        std::vector<String> tokens;
    };
    static Everlasting<Known> only;
    Known& known = *only;
    if (known.list != list) {
        known.list = list;
        known.tokens.clear();
        for (int i = 1; i <= list->length(); ++i)
            if (char const* const text = list->text(i))
                known.tokens.emplace_back(text);
    }
    return known.tokens;
}

}

void ScriptsBoxOptions::computeLocalValues()
{
    using Option = UnderoverscriptBoxOption; // every type has the same ones
    static_assert(int(SubscriptBoxOption::DiacriticalPositioning) == Option::DiacriticalPositioning &&
                  int(SuperscriptBoxOption::DiacriticalPositioning) == Option::DiacriticalPositioning &&
                  int(SubsuperscriptBoxOption::DiacriticalPositioning) == Option::DiacriticalPositioning &&
                  int(UnderscriptBoxOption::DiacriticalPositioning) == Option::DiacriticalPositioning &&
                  int(OverscriptBoxOption::DiacriticalPositioning) == Option::DiacriticalPositioning);
    breaksBase = indexedOption(Option::MultilineFunction)->keywordValue<MultilineFunction>() !=
                 MultilineFunction::None;
    limitsPositioning = indexedOption(Option::LimitsPositioning)->keywordValue<Decision>();
    diacriticalPositioning = indexedOption(Option::DiacriticalPositioning)->keywordValue<Decision>();
}

int ScriptsBox::lowerIndex() const
{
    return is(BoxTypeNumber::SuperscriptBox) || is(BoxTypeNumber::OverscriptBox) ? -1 : 1;
}

int ScriptsBox::upperIndex() const
{
    return is(BoxTypeNumber::SubscriptBox) || is(BoxTypeNumber::UnderscriptBox) ? -1 : childCount() - 1;
}

Point ScriptsBox::pointOffsetToChild(int index) const
{
    const std::span<Point const> place = const_cast<ScriptsBox*>(this)->places();
    return std::size_t(index) < place.size() ? place[std::size_t(index)] : Point();
}

// Where the base breaks, so does a box with scripts beside it.
void ScriptsBox::recomputeMarks()
{
    TypesetBox::recomputeMarks();
    set(BoxMark::HoldsLineBreak, !isLimits() && base() && base()->has(BoxMark::HoldsLineBreak));
    set(GrowsBrackets, base() && base()->has(GrowsBrackets));
}

Unicode ScriptsBox::structureCharacter(int gap) const
{
    if (gap == 0)
        return StructureCharacter;
    return gap == 1 || childCount() == 2 ? type().linearCharacter : RawOtherscript;
}

LexicalClass const* ScriptsBox::getLexicalClass() const
{
    LexicalClass const* const lexicalClass = base()->getLexicalClass();
    if (lexicalClass->type() == OperandToken && IsLimitsPositioningToken(base()))
        return &LimitsOperatorLexicalClass;
    if (lexicalClass == AlternativesLexicalClass)
        return &RestrictionLexicalClass;
    // With scripts it is neither space, nor something that the parser has put in, nor followed by a file
    // name.
    const bool losesItsClass = SpaceClassOf(lexicalClass)->type() == WhitespaceToken ||
                               lexicalClass == ImplicitOperandLexicalClass ||
                               lexicalClass->scanMode != LexicalScan::Token;
    return losesItsClass ? SymbolLexicalClass : lexicalClass;
}

bool IsLimitsPositioningToken(Box const* base)
{
    Box const* const token = StripWrapperBoxes(base);
    if (!token->is(BoxFlag::Leaf))
        return false;
    CellStyle const* const style = token->resolvedStyle ? token->resolvedStyle : GetBaseCellStyle();
    std::vector<String> const& tokens =
        limitsTokens(GetCellStyleExpr(style, StyleOption::LimitsPositioningTokens));
    return std::ranges::find(tokens, token->characters(), &String::view) != tokens.end();
}
