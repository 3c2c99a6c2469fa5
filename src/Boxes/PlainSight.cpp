#include "Boxes/PlainSight.h"

#include "Boxes/SpelledBoxes.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <climits>

namespace {

// The bytes of a picture and an address are no words, whatever signs stand among them.
bool isPlainData(ExprObject const& content)
{
    if (!content.hasHead("GraphicsData") && !content.hasHead("URL"))
        return false;
    for (int i = 1; i <= content.length(); ++i)
        if (!content.part(i)->isString())
            return false;
    return true;
}

// One string of a formula, in which a kernel evaluates nothing.
bool isQuotedText(std::u16string_view token)
{
    constexpr std::size_t shortest = 2;
    if (token.size() < shortest || token.front() != u'"')
        return false;
    std::size_t end = 1;
    while (end < token.size() && token[end] != u'"')
        end += token[end] == u'\\' ? 2 : 1;
    return end + 1 == token.size();
}

// Letters of all scripts, without the signs of mathematics and those that only formulas have.
bool isLetter(char16_t c)
{
    return IsASCIILetter(c) || (c >= 0x00C0 && c < 0x2000) || (c >= 0x2E80 && (c < 0xE000 || c > 0xF8FF));
}

// Names, numbers and sums of them call nothing in any language: that takes other signs.
bool isWordsAlone(std::u16string_view text)
{
    constexpr std::u16string_view signs = u" .,+-*^\u2212";
    return isQuotedText(text) || std::ranges::all_of(text, [&](char16_t c) {
               return isLetter(c) || IsASCIIDigit(c) || signs.find(c) != signs.npos;
           });
}

// Options of formulas that leave their words as plain to see as they were. Where a box expects others, a
// kernel can take their values for formulas.
bool isPlainLook(ExprObject const& option)
{
    return option.isRule() && option.part(1)->isSymbol() && option.text(2) &&
           (option.text(1) == std::string_view("FontWeight") ||
            option.text(1) == std::string_view("FontSlant")) &&
           std::ranges::all_of(DecodeLinkText(option.text(2)), isLetter);
}

// A box that shows all it holds, and what stands in it before its options.
struct ShowingBox
{
    std::string_view name;
    int partCount;
};

// A named style, or any other option, could make it too small to be seen.
bool showsItsParts(ExprObject const& box)
{
    static constexpr ShowingBox boxes[] = {
        {"List", INT_MAX},   {"TextData", 1},       {"BoxData", 1},           {"RowBox", 1},
        {"StyleBox", 1},     {"FormBox", 2},        {"SqrtBox", 1},           {"RadicalBox", 2},
        {"SubscriptBox", 2}, {"SuperscriptBox", 2}, {"SubsuperscriptBox", 3}, {"GridBox", 1},
        {"FractionBox", 2},  {"UnderscriptBox", 2}, {"OverscriptBox", 2},     {"UnderoverscriptBox", 3}};
    char const* const head = box.head()->text();
    auto const* const found =
        head ? std::ranges::find(boxes, std::string_view(head), &ShowingBox::name) : std::end(boxes);
    if (found == std::end(boxes))
        return false;
    for (int i = box.length(); i > found->partCount; --i)
        if (!isPlainLook(*box.part(i)))
            return false;
    return true;
}

// Reads boxes as a kernel would, and looks whether a person sees all that calls something. What takes
// scrolling shows, too.
bool areCallsShown(ExprObject const& content, bool isShown);

bool spellsShownCalls(ExprObject const& string)
{
    return AreSpelledBoxes(ShowsItsCalls, string);
}

bool areCallsOfPartShown(ExprObject const& box, int part, bool isShown)
{
    // Words of a text in a formula are no code, but for what they spell.
    if (part == 1 && box.hasHead("Cell") && box.part(1)->isString())
        return spellsShownCalls(*box.part(1));
    return areCallsShown(*box.part(part), isShown);
}

bool areCallsShown(ExprObject const& content, bool isShown)
{
    if (content.isString())
        return (isShown || isWordsAlone(DecodeLinkText(content.text()))) && spellsShownCalls(content);
    if (content.isSparseArray())
        return areCallsShown(*content.defaultValue(), false) &&
               areCallsShown(*content.storedEntries(), false);
    if (!content.isCall() || isPlainLook(content) || isPlainData(content))
        return true;
    const bool showsParts = isShown && showsItsParts(content);
    for (int i = 1; i <= content.length(); ++i)
        if (!areCallsOfPartShown(content, i, showsParts))
            return false;
    return true;
}

}

bool HoldsNoCalls(ExprObject const& content)
{
    return areCallsShown(content, false);
}

bool ShowsItsCalls(ExprObject const& content)
{
    return areCallsShown(content, true);
}
