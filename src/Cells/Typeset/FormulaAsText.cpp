#include "Cells/Typeset/FormulaAsText.h"

#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Cells/CellOperations.h"
#include "Drawing/Fonts/FontMapping.h"
#include "Editing/Syntax/LexToken.h"
#include "Expressions/LexicalClass.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/Text/UTF8.h"
#include "Layout/Grids/GridBox.h"

#include <algorithm>

namespace {

bool isWordCharacter(char16_t c)
{
    return (c >= u'0' && c <= u'9') || ((c | 0x20) >= u'a' && (c | 0x20) <= u'z') || c == u'.' || c == u'∞' ||
           (c >= 0xC0 && c < 0x2000) || (c >= 0x2100 && c < 0x2150) || c == u'∂' || c == u'∇';
}

bool isLargeSign(char16_t c)
{
    return c == u'√' || (c >= u'∏' && c <= u'∑') || (c >= u'∫' && c <= u'∳') || (c >= u'⋀' && c <= u'⋃');
}

bool isDigit(char16_t c)
{
    return (c >= u'0' && c <= u'9') || c == u'.';
}

// A number or a name: 2a is a product.
bool isWord(std::u16string_view text)
{
    return text.size() == 1 ||
           std::ranges::all_of(text, !text.empty() && isDigit(text.front()) ? isDigit : isWordCharacter);
}

// Read as one word behind the other.
bool wouldJoin(std::u16string_view text, std::u16string_view next)
{
    return !text.empty() && !next.empty() && isWordCharacter(text.back()) && isWordCharacter(next.front()) &&
           (!isDigit(text.back()) || isDigit(next.front()));
}

// Nobody reads sin(x) and f(x) as products, as k[A] and a(b+c) are.
bool isFunction(std::u16string_view name)
{
    return name.size() > 1 || std::u16string_view(u"fghFGH").find(name) != name.npos;
}

// Holds together without brackets: a word, a call, something in brackets, all of these with such marks.
// Products such as 2a and (a)(b) don't, but what is a base may end in a bracket that is shown with it.
bool isOneThing(std::u16string_view text, std::u16string_view marks, bool isCode, bool isBase = false)
{
    enum
    {
        Nothing,
        Number,
        Name,
        Brackets
    } last = Nothing;
    bool hasScript = false;
    int depth = 0;
    std::u16string name;
    for (const char16_t c : text) {
        const bool isOpening = c == u'(' || c == u'[' || c == u'{';
        if (c == u')' || c == u']' || c == u'}') {
            --depth;
            last = Brackets;
        } else if (depth > 0)
            depth += int(isOpening);
        else if (isOpening) {
            const bool mayCall = c == u'[' ? (isCode || isBase) && (last != Number || (isBase && hasScript))
                                           : !isCode && (last == Name || hasScript);
            const bool isCall = mayCall && (isCode || isBase || isFunction(name));
            if (last != Nothing && !isCall)
                return false;
            ++depth;
        } else if (marks.find(c) != marks.npos) {
            if (c == u'√' && last != Nothing)
                return false;
            hasScript = c != u'√';
            last = Nothing;
        } else if (isDigit(c)) {
            if (last == Brackets)
                return false;
            last = last == Name ? Name : Number;
        } else if (isWordCharacter(c)) {
            if (last != Nothing && last != Name)
                return false;
            last = Name;
            if (!hasScript)
                name += c;
        } else if (c != u'′')
            return false;
    }
    return true;
}

// Behind which a script is read as it is shown: k[A]^2[B]^2. Those of x^(a+b) belong to the script.
bool endsInOwnBrackets(std::u16string_view text)
{
    int depth = 0;
    for (std::size_t place = text.size(); place-- > 0;) {
        depth +=
            int(text[place] == u')' || text[place] == u']') - int(text[place] == u'(' || text[place] == u'[');
        if (depth == 0)
            return place > 0 && place + 1 < text.size() && text[place - 1] != u'^' && text[place - 1] != u'_';
    }
    return false;
}

std::u16string inBrackets(std::u16string text)
{
    return u"(" + std::move(text) + u")";
}

// Signs of raised position need no mark of it.
bool isRaisedAnyway(std::u16string_view text)
{
    return !text.empty() && text.find_first_not_of(u"′″‴'°") == text.npos;
}

constexpr std::pair<char16_t, char16_t> Accents[] = {{u'^', u'\u0302'}, {u'~', u'\u0303'}, {u'_', u'\u0304'},
                                                     {u'¯', u'\u0304'}, {u'→', u'\u20D7'}, {u'˙', u'\u0307'},
                                                     {u'.', u'\u0307'}, {u'¨', u'\u0308'}, {u'ˇ', u'\u030C'}};

char16_t accentOf(std::u16string_view base, std::u16string_view above)
{
    auto const* const found =
        above.size() == 1 && base.size() == 1
            ? std::ranges::find(Accents, above.front(), &std::pair<char16_t, char16_t>::first)
            : std::end(Accents);
    return found == std::end(Accents) ? u'\0' : found->second;
}

// What only the program's own fonts know becomes what it looks like.
std::u16string withKnownCharacters(std::u16string const& text)
{
    std::u16string known = WithPrivateCharactersAsDrawn(text);
    std::erase_if(known, [](char16_t c) {
        LexicalClass const* const info = BuiltinLexicalClass(c);
        return info && info->implicit;
    });
    return known;
}

// How tightly the sign binds that a structure gets in text; 0 for what holds together.
int precedenceInText(Box const& structure, bool isCode)
{
    switch (structure.typeNumber()) {
    case BoxTypeNumber::FractionBox:
        return DivideLexicalClass->precedence;
    case BoxTypeNumber::SuperscriptBox:
    case BoxTypeNumber::SubsuperscriptBox:
    case BoxTypeNumber::RadicalBox:
        return PowerLexicalClass->precedence;
    case BoxTypeNumber::SqrtBox: // √a! is the root of a!
        return isCode ? 0 : PowerLexicalClass->precedence;
    default:
        return 0;
    }
}

LexicalClass const* tokenBeside(Box const& row, int index, int step)
{
    for (index += step; Box const* const box = row.child(index); index += step)
        if (LexicalClass const* const info = LexicalClassOf(*box); info && info->type() != WhitespaceToken)
            return info;
    return nullptr;
}

// An operator of the row would take a part of the structure for its own.
bool needsBrackets(Box const& row, int index, bool isCode)
{
    const int precedence = precedenceInText(*StripWrapperBoxes(row.child(index)), isCode);
    if (precedence == 0)
        return false;
    const int isPower = precedence == PowerLexicalClass->precedence; // a^b^c is a^(b^c), and a/b/c is (a/b)/c
    LexicalClass const* const before = tokenBeside(row, index, -1);
    LexicalClass const* const behind = tokenBeside(row, index, 1);
    return (before && before->type() == InfixToken && before->precedence >= precedence + isPower) ||
           (behind && (behind->type() == InfixToken || behind->type() == PostfixToken) &&
            behind->precedence > precedence - isPower);
}

class ReadableWriter
{
public:
    explicit ReadableWriter(bool isCode) : isCode(isCode) {}

    void write(Box const& box);
    std::u16string take() { return withKnownCharacters(text); }

private:
    std::u16string textOf(Box const* box) const
    {
        ReadableWriter part(isCode);
        if (box)
            part.write(*box);
        return std::move(part.text);
    }
    std::u16string asGroup(std::u16string group, std::u16string_view marks = u"_^√",
                           bool isBase = false) const
    {
        return isOneThing(group, marks, isCode, isBase) ? group : inBrackets(std::move(group));
    }
    std::u16string groupOf(Box const* box, std::u16string_view marks = u"_^√", bool isBase = false) const
    {
        return asGroup(textOf(box), marks, isBase);
    }
    // What gets a script: x^2^3 is x^(2^3), and √x^2 can mean two things.
    std::u16string asBase(std::u16string base) const
    {
        const bool isReadAsShown =
            !isCode && endsInOwnBrackets(base) && isOneThing(base, u"_^", isCode, true);
        return isReadAsShown ? base : asGroup(std::move(base), u"_");
    }

    void put(std::u16string_view part)
    {
        if (part.empty())
            return;
        const bool isWordNext = isWordCharacter(part.front()) || isLargeSign(part.front());
        const bool endsBracket = !text.empty() && std::u16string_view(u")]}").find(text.back()) != text.npos;
        const bool isCalled = isBehindFraction && (part.front() == u'(' || part.front() == u'[');
        if ((isBehindSign && part.front() != u' ') || (isWordNext && (isBehindScript || endsBracket)) ||
            isCalled)
            text += u' ';
        isBehindSign = isBehindScript = isBehindFraction = false;
        text += part;
    }
    // The square of f(3) is that of the call, whose name stands there already.
    void putInBrackets(std::u16string part)
    {
        const std::size_t name = std::size_t(TrailingSymbolStart(text));
        if (!part.starts_with(u'(') || name == text.size() || !isFunction(text.substr(name)))
            return put(inBrackets(std::move(part)));
        text = text.substr(0, name) + inBrackets(text.substr(name) + part);
    }
    void putStructure(std::u16string_view part)
    {
        if (wouldJoin(text, part))
            text += u' ';
        put(part);
        isBehindScript = true;
    }
    void putScript(char16_t mark, std::u16string script)
    {
        if (script.empty())
            return;
        if (mark == u'^' && isRaisedAnyway(script))
            text += script;
        else
            text += mark + (isWord(script) ? script : inBrackets(std::move(script)));
        isBehindScript = true;
    }
    void writeScripts(Box const& box, std::u16string base, std::u16string lower, std::u16string upper);
    void writeAccent(Box const& box);
    void writeRoot(Box const& box);
    void writeGrid(GridBox const& grid);
    void writePlain(Box const& box);

    bool const isCode;
    std::u16string text;
    bool isBehindSign = false;     // of a sum or an integral, whose limits have ended
    bool isBehindScript = false;   // which the next word would join
    bool isBehindFraction = false; // whose last name a bracket would call
};

void ReadableWriter::writePlain(Box const& box)
{
    WritingOptions options;
    options.lineWidth = -1;
    put(WithResolvedCharacterEscapes(FromUTF8(WriteToText(options, [&](TextStream* stream) {
        WriteBoxAsLinearSyntax(&box, BoxTextMode::PlainText, stream);
    }))));
}

// The texts of the box's first child and of its scripts, which are empty where there is none.
void ReadableWriter::writeScripts(Box const& box, std::u16string base, std::u16string lower,
                                  std::u16string upper)
{
    const bool isSign = StripWrapperBoxes(box.child(0))->getLexicalClass()->marked;
    if (isCode && !isSign && !lower.empty() && upper.empty())
        return put(u"Subscript[" + base + u", " + lower + u"]");
    put(isSign ? base : asBase(std::move(base)));
    putScript(u'_', std::move(lower));
    putScript(u'^', std::move(upper));
    isBehindSign = isSign;
}

void ReadableWriter::writeAccent(Box const& box)
{
    std::u16string base = textOf(box.child(0)), above = textOf(box.child(1));
    const char16_t accent = accentOf(base, above);
    if (accent == u'\0')
        return writeScripts(box, std::move(base), {}, std::move(above));
    put(base + accent);
}

void ReadableWriter::writeRoot(Box const& box)
{
    if (box.is(BoxTypeNumber::RadicalBox))
        putStructure(groupOf(box.child(0), u"_") + u"^(1/" + groupOf(box.child(1)) + u")");
    else if (isCode)
        putStructure(u"Sqrt[" + textOf(box.child(0)) + u"]");
    else
        putStructure(u"√" + groupOf(box.child(0), u"_√")); // √x^2 can mean two things
}

void ReadableWriter::writeGrid(GridBox const& grid)
{
    std::u16string rows;
    for (int item = 0; item < grid.childCount(); ++item) {
        if (item > 0)
            rows += item % grid.columnCount() == 0 ? u'\n' : u'\t';
        if (!grid.spans().isCovered(item))
            rows += textOf(grid.child(item));
    }
    put(rows);
}

void ReadableWriter::write(Box const& box)
{
    if (box.isGraphicsRoot())
        return;
    if (CellBox const* const cell = AsCellBox(const_cast<Box*>(&box)))
        return put(TextOfCell(cell->getCell(), TextUse::Reading));
    if (IsPlainTextBox(box, true))
        return writePlain(box);
    switch (box.typeNumber()) {
    case BoxTypeNumber::FractionBox:
        putStructure(groupOf(box.child(0), u"_^√", !isCode) + u"/" + groupOf(box.child(1)));
        isBehindFraction = true;
        return;
    case BoxTypeNumber::SubscriptBox:
    case BoxTypeNumber::UnderscriptBox:
        return writeScripts(box, textOf(box.child(0)), textOf(box.child(1)), {});
    case BoxTypeNumber::SuperscriptBox:
        return writeScripts(box, textOf(box.child(0)), {}, textOf(box.child(1)));
    case BoxTypeNumber::SubsuperscriptBox:
    case BoxTypeNumber::UnderoverscriptBox:
        return writeScripts(box, textOf(box.child(0)), textOf(box.child(1)), textOf(box.child(2)));
    case BoxTypeNumber::OverscriptBox:
        return writeAccent(box);
    case BoxTypeNumber::SqrtBox:
    case BoxTypeNumber::RadicalBox:
        return writeRoot(box);
    case BoxTypeNumber::GridBox:
        return writeGrid(static_cast<GridBox const&>(box));
    case BoxTypeNumber::TooltipBox:
        return write(*box.child(0));
    case BoxTypeNumber::RowBox:
        for (int i = 0; i < box.childCount(); ++i)
            if (needsBrackets(box, i, isCode))
                putInBrackets(textOf(box.child(i)));
            else
                write(*box.child(i));
        break;
    default:
        for (BoxSlot const& child : box.children())
            if (child)
                write(*child);
    }
}

}

std::u16string FormulaAsText(Box const& box, ReadableNames names)
{
    ReadableWriter writer(names == ReadableNames::OfFunctions);
    writer.write(box);
    return writer.take();
}
