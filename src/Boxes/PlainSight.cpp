#include "Boxes/PlainSight.h"

#include "Boxes/SpelledBoxes.h"
#include "Drawing/Fonts/FontMetrics.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Options/Font.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <climits>
#include <numeric>
#include <utility>
#include <vector>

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

enum class PartPlaces
{
    InLines, // which end at the edge of the window
    Beside,
    Stacked
};

// A box that shows all it holds, and what stands in it before its options.
struct ShowingBox
{
    std::string_view name;
    int partCount;
    PartPlaces places;
};

// Null for all others. A named style, or any other option, could make it too small to be seen.
ShowingBox const* showingBox(ExprObject const& box)
{
    using enum PartPlaces;
    static constexpr ShowingBox boxes[] = {
        {"List", INT_MAX, InLines},       {"TextData", 1, InLines},
        {"BoxData", 1, InLines},          {"RowBox", 1, InLines},
        {"StyleBox", 1, InLines},         {"FormBox", 2, InLines},
        {"SqrtBox", 1, Beside},           {"RadicalBox", 2, Beside},
        {"SubscriptBox", 2, Beside},      {"SuperscriptBox", 2, Beside},
        {"SubsuperscriptBox", 3, Beside}, {"GridBox", 1, Stacked},
        {"FractionBox", 2, Stacked},      {"UnderscriptBox", 2, Stacked},
        {"OverscriptBox", 2, Stacked},    {"UnderoverscriptBox", 3, Stacked}};
    char const* const head = box.head()->text();
    auto const* const found =
        head ? std::ranges::find(boxes, std::string_view(head), &ShowingBox::name) : std::end(boxes);
    if (found == std::end(boxes))
        return nullptr;
    for (int i = box.length(); i > found->partCount; --i)
        if (!isPlainLook(*box.part(i)))
            return nullptr;
    return found;
}

// How long nothing has shown while words are read one after the other.
class Gap
{
public:
    // Whether the next character ends one that nobody looks behind: half a page.
    bool isEndedBy(char16_t character)
    {
        constexpr std::size_t longest = 200;
        if (shows(character))
            return std::exchange(length, 0) > longest;
        // Other blanks than those of a keyboard can be wide, or hold on to what they follow.
        length += character == u' ' || character == u'\t' ? 1 : line;
        return false;
    }
    // One without words has its place, too.
    void endBox() { length += isEmpty() ? 0 : line; }
    bool isEmpty() const { return length == 0; }

private:
    static bool shows(char16_t character)
    {
        const bool isSurrogate = character >= 0xD800 && character < 0xE000;
        return (character > u' ' && IsASCIIPrintable(character)) || isSurrogate ||
               !GetCharacterBounds(GetDefaultFont(), character).isEmpty();
    }

    static constexpr std::size_t line = 20;

    std::size_t length = 0;
};

// Reads boxes as a kernel would, and looks whether a person sees as much.
class CallSearch
{
public:
    bool findsNone(ExprObject const& content)
    {
        read(content, false);
        return !hidesCalls;
    }
    // Or those that it finds stand among what shows.
    bool findsNoHiddenOnes(ExprObject const& content)
    {
        read(content, true);
        return !hidesCalls;
    }
    // And where everybody sees them.
    bool findsPlainOnes(ExprObject const& content)
    {
        return findsNoHiddenOnes(content) && !(showsCalls && isSpread);
    }

private:
    // How many characters wide it is.
    std::size_t read(ExprObject const& content, bool isShown)
    {
        if (content.isString())
            return readString(content, isShown);
        if (content.isSparseArray())
            return read(*content.defaultValue(), false) + read(*content.storedEntries(), false);
        if (content.kind() != ExprKind::Function || isPlainLook(content) || isPlainData(content))
            return 0;
        ShowingBox const* const box = isShown ? showingBox(content) : nullptr;
        if (content.isList() && content.length() > 0 && content.part(1)->isList())
            return readTable(content, box);
        std::size_t width = 0;
        for (int i = 1; i <= content.length(); ++i) {
            const std::size_t part = isTextOfCell(content, i) ? 0 : read(*content.part(i), box);
            width = box && box->places == PartPlaces::Stacked ? std::max(width, part) : width + part;
        }
        constexpr std::size_t window = 100;
        isSpread |= !box || (box->places != PartPlaces::InLines && width > window);
        return width;
    }
    std::size_t readTable(ExprObject const& rows, bool isShown)
    {
        std::vector<std::size_t> columns(1);
        const auto readItem = [&](ExprObject const& item, int column) {
            columns.resize(std::max(columns.size(), std::size_t(column)));
            std::size_t& widest = columns[std::size_t(column) - 1];
            widest = std::max(widest, read(item, isShown));
        };
        for (int row = 1; row <= rows.length(); ++row) {
            ExprObject const& items = *rows.part(row);
            if (!items.isList())
                readItem(items, 1);
            for (int i = 1; items.isList() && i <= items.length(); ++i)
                readItem(*items.part(i), i);
        }
        return std::accumulate(columns.begin(), columns.end(), std::size_t(0));
    }
    // Words of a text in a formula are no code, but for what they spell.
    bool isTextOfCell(ExprObject const& cell, int part)
    {
        const bool isText = part == 1 && cell.hasHead("Cell") && cell.part(1)->isString();
        hidesCalls |= isText && !AreSpelledBoxes(spellsNoHiddenCalls, *cell.part(1));
        return isText;
    }
    std::size_t readString(ExprObject const& string, bool isShown)
    {
        const std::u16string text = DecodeLinkText(string.text());
        for (const char16_t character : text)
            isSpread |= gap.isEndedBy(character);
        gap.endBox();
        if (!isWordsAlone(text))
            (isShown ? showsCalls : hidesCalls) = true;
        hidesCalls |= !AreSpelledBoxes(spellsNoHiddenCalls, string);
        constexpr std::size_t tab = 8;
        return text.size() + (tab - 1) * std::size_t(std::ranges::count(text, u'\t'));
    }
    static bool spellsNoHiddenCalls(ExprObject const& box) { return CallSearch().findsPlainOnes(box); }

    Gap gap;
    bool hidesCalls = false, showsCalls = false;
    bool isSpread = false; // over more than a window
};

}

bool HoldsNoCalls(ExprObject const& content)
{
    return CallSearch().findsNone(content);
}

bool HidesCalls(ExprObject const& content)
{
    return !CallSearch().findsNoHiddenOnes(content);
}

bool ShowsItsCalls(ExprObject const& content)
{
    return CallSearch().findsPlainOnes(content);
}

// One that holds two words together stands alone. Several only move what follows, as on pages of the web.
static std::u16string withPlainBlanks(std::u16string text)
{
    const auto isHolding = [](char16_t c) { return c == 0x00A0 || c == 0x2007 || c == 0x202F; };
    const auto isBlank = [&](std::size_t at) {
        return at < text.size() && (text[at] == u' ' || isHolding(text[at]));
    };
    for (std::size_t at = 0; at < text.size(); ++at)
        if (isHolding(text[at]) && (isBlank(at - 1) || isBlank(at + 1)))
            text[at] = u' ';
    return text;
}

std::u16string WithoutGaps(std::u16string_view text)
{
    std::u16string kept;
    std::size_t endOfWords = 0;
    Gap gap;
    for (const char16_t character : withPlainBlanks(std::u16string(text))) {
        if (gap.isEndedBy(character))
            kept.replace(endOfWords, kept.npos, u"\n");
        kept += character;
        if (gap.isEmpty())
            endOfWords = kept.size();
    }
    return kept;
}
