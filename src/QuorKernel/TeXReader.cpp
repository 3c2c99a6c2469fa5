#include "Expressions/FunctionWords.h"
#include "Expressions/RewriteExpr.h"
#include "QuorKernel/MarkupReader.h"
#include "QuorKernel/MarkupRows.h"
#include "QuorKernel/RequestNames.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

namespace {

using Text = std::u16string_view;

bool isLetter(char16_t character)
{
    return (character >= u'a' && character <= u'z') || (character >= u'A' && character <= u'Z');
}
bool isDigit(char16_t character)
{
    return character >= u'0' && character <= u'9';
}

// Scripts of these stand below and above.
constexpr Text WithLimits[] = {u"lim", u"max", u"min", u"sup", u"inf", u"sum", u"prod", u"bigcup", u"bigcap"};
// These say how their argument looks, or what follows.
constexpr struct
{
    Text command;
    char const *option, *value;
} Looks[] = {{u"mathbf", "FontWeight", "Bold"},     {u"mathbf", "FontSlant", "Plain"},
             {u"boldsymbol", "FontWeight", "Bold"}, {u"bm", "FontWeight", "Bold"},
             {u"mathrm", "FontSlant", "Plain"},     {u"operatorname", "FontSlant", "Plain"}};
constexpr Text UnseenLooks[] = {u"mathit", u"mathsf",   u"displaystyle", u"textstyle",
                                u"limits", u"nolimits", u"it",           u"rm"};
// The letters of these are characters of their own.
constexpr struct
{
    Text command, letters;
} Alphabets[] = {{u"mathbb", u"dbl"}, {u"mathcal", u"scr"}, {u"mathscr", u"scr"}, {u"mathfrak", u"fra"}};
constexpr Text Texts[] = {u"text", u"textrm", u"textbf", u"textit", u"mbox"};
// These show nothing; of the second, neither does what stands in their braces.
constexpr Text Unseen[] = {u",", u";", u":", u"!", u" ", u"nonumber", u"notag", u"middle"};
constexpr Text UnseenWithArgument[] = {u"label", u"tag", u"hspace", u"vspace"};
constexpr struct
{
    Text command, sign;
} Accents[] = {{u"hat", u"^"},      {u"widehat", u"^"},   {u"bar", u"_"},
               {u"overline", u"_"}, {u"vec", u"\u2192"},  {u"tilde", u"~"},
               {u"dot", u"."},      {u"widetilde", u"~"}, {u"ddot", u".."}};
constexpr struct
{
    Text command;
    char16_t character;
} Signs[] = {{u"qquad", 0x2003},    {u"{", u'{'},           {u"}", u'}'},        {u"%", u'%'},
             {u"&", u'&'},          {u"#", u'#'},           {u"_", u'_'},        {u"$", u'$'},
             {u"|", 0x2016},        {u"lbrace", u'{'},      {u"rbrace", u'}'},   {u"ldots", 0x2026},
             {u"dots", 0x2026},     {u"pm", 0xB1},          {u"prime", 0x2032},  {u"lvert", u'|'},
             {u"rvert", u'|'},      {u"langle", 0x2329},    {u"rangle", 0x232A}, {u"vert", u'|'},
             {u"ell", 0x2113},      {u"Re", 0x211C},        {u"Im", 0x2111},     {u"lVert", 0x2016},
             {u"rVert", 0x2016},    {u"gets", 0x2190},      {u"colon", u':'},    {u"leqslant", 0x2264},
             {u"geqslant", 0x2265}, {u"varnothing", 0x2205}};
constexpr struct
{
    Text name;
    char const *open, *close;
} Matrices[] = {{u"matrix", "", ""},    {u"pmatrix", "(", ")"}, {u"bmatrix", "[", "]"},
                {u"vmatrix", "|", "|"}, {u"cases", "{", ""},    {u"array", "", ""},
                {u"aligned", "", ""},   {u"Bmatrix", "{", "}"}, {u"smallmatrix", "", ""},
                {u"align", "", ""},     {u"eqnarray", "", ""},  {u"gather", "", ""},
                {u"gathered", "", ""},  {u"multline", "", ""},  {u"split", "", ""}};

template <std::size_t count>
bool isOneOf(Text name, Text const (&names)[count])
{
    return std::ranges::find(names, name) != std::end(names);
}

class TeXReader
{
public:
    explicit TeXReader(Text source) : source(source) {}

    ExprRef readAll()
    {
        ExprRef boxes = readRow();
        return at == source.size() ? std::move(boxes) : throw UnreadMarkup();
    }

private:
    void skipSpace()
    {
        while (at < source.size() && source[at] <= u' ')
            ++at;
    }
    bool isAt(Text text)
    {
        skipSpace();
        return source.substr(at).starts_with(text);
    }
    bool takes(Text text)
    {
        const bool isThere = isAt(text);
        at += isThere ? text.size() : 0;
        return isThere;
    }
    bool isAtCommand(Text name)
    {
        skipSpace();
        const std::size_t end = at + 1 + name.size();
        return isAt(u"\\") && source.substr(at + 1).starts_with(name) &&
               (end == source.size() || !isLetter(source[end]));
    }
    bool takesCommand(Text name)
    {
        const bool isThere = isAtCommand(name);
        at += isThere ? 1 + name.size() : 0;
        return isThere;
    }
    // Behind a backslash: letters, or one other character.
    Text readCommand()
    {
        const std::size_t start = ++at;
        while (at < source.size() && isLetter(source[at]))
            ++at;
        at += at == start && at < source.size();
        return source.substr(start, at - start);
    }

    bool isAtEnd()
    {
        return isAt(u"}") || isAt(u"&") || isAt(u"\\\\") || isAtCommand(u"cr") || isAtCommand(u"right") ||
               isAtCommand(u"end") || at == source.size();
    }

    ExprRef readRow()
    {
        const MarkupLevel level;
        std::vector<ExprRef> row;
        while (!isAtEnd()) {
            if (takesCommand(u"over"))
                return MakeFunctionExpr("FractionBox", RowOfBoxes(std::move(row)), readRow());
            const std::size_t start = at;
            if (ExprRef part = readPart())
                row.push_back(withScripts(std::move(part), source.substr(start, at - start)));
        }
        return RowOfBoxes(std::move(row));
    }

    ExprRef withScripts(ExprRef base, Text written)
    {
        ExprRef below, above;
        std::u16string primes;
        while (takesCommand(u"limits") || isAt(u"_") || isAt(u"^") || isAt(u"'")) {
            if (takes(u"'")) {
                primes += u'\u2032';
                continue;
            }
            const bool isBelow = isAt(u"_");
            ++at;
            (isBelow ? below : above) = readArgument();
        }
        if (!primes.empty() && above)
            base = MakeFunctionExpr("SuperscriptBox", base, MakeStringExprFromUnicode(primes));
        else if (!primes.empty())
            above = MakeStringExprFromUnicode(primes);
        const Text command = written.substr(written.starts_with(u'\\'));
        const bool hasLimits = isOneOf(command.substr(0, command.find_last_not_of(u' ') + 1), WithLimits);
        if (below && above)
            return MakeFunctionExpr(hasLimits ? "UnderoverscriptBox" : "SubsuperscriptBox", base, below,
                                    above);
        if (below)
            return MakeFunctionExpr(hasLimits ? "UnderscriptBox" : "SubscriptBox", base, below);
        return above ? MakeFunctionExpr(hasLimits ? "OverscriptBox" : "SuperscriptBox", base, above) : base;
    }

    // A group, or the next part alone.
    ExprRef readArgument()
    {
        const MarkupLevel level;
        if (takes(u"{")) {
            ExprRef group = readRow();
            return takes(u"}") ? std::move(group) : throw UnreadMarkup();
        }
        if (isAtEnd())
            throw UnreadMarkup();
        if (isDigit(source[at]))
            return MakeStringExprFromUnicode(source.substr(at++, 1));
        ExprRef part = readPart();
        return part ? std::move(part) : throw UnreadMarkup();
    }

    // Null for what shows nothing.
    ExprRef readPart()
    {
        if (isAt(u"{"))
            return readArgument();
        if (source[at] == u'\\')
            return readNamed(readCommand());
        const std::size_t start = at++;
        if (source[start] == u'^' || source[start] == u'_' || source[start] == u'$' || source[start] == u'#')
            throw UnreadMarkup();
        while (isDigit(source[start]) && at < source.size() && (isDigit(source[at]) || source[at] == u'.'))
            ++at;
        return source[start] == u'~' ? nullptr : MakeStringExprFromUnicode(source.substr(start, at - start));
    }

    ExprRef readNamed(Text command)
    {
        if (isOneOf(command, Unseen) || isSizeOfBracket(command))
            return nullptr;
        if (isOneOf(command, UnseenWithArgument))
            return readEnvironment(), nullptr;
        if (ExprRef styled = readStyled(command))
            return styled;
        if (isOneOf(command, UnseenLooks))
            return isAt(u"{") ? readArgument() : nullptr;
        for (auto const& [alphabet, letters] : Alphabets)
            if (alphabet == command)
                return readLetters(letters);
        if (isOneOf(command, Texts))
            return readText();
        if (IsFunctionWord(command))
            return MakeStringExprFromUnicode(command);
        if (command == u"frac" || command == u"dfrac" || command == u"tfrac") {
            const ExprRef numerator = readArgument();
            return MakeFunctionExpr("FractionBox", numerator, readArgument());
        }
        if (command == u"binom") {
            const ExprRef above = readArgument();
            return RowOfBoxes(
                {MakeStringExpr("("), BoxesOfBinomial(above, readArgument()), MakeStringExpr(")")});
        }
        if (command == u"underbrace" || command == u"overbrace")
            return MakeFunctionExpr(command == u"underbrace" ? "UnderscriptBox" : "OverscriptBox",
                                    readArgument(), MakeStringExprFromUnicode({&characterOf(command), 1}));
        if (command == u"overset" || command == u"stackrel" || command == u"underset") {
            const ExprRef added = readArgument();
            return MakeFunctionExpr(command == u"underset" ? "UnderscriptBox" : "OverscriptBox",
                                    readArgument(), added);
        }
        if (command == u"sqrt")
            return readRoot();
        if (command == u"left")
            return readFenced();
        if (command == u"begin")
            return readMatrix();
        if ((command == u"matrix" || command == u"pmatrix" || command == u"cases") && takes(u"{")) {
            ExprRef matrix = readRows(command);
            return takes(u"}") ? std::move(matrix) : throw UnreadMarkup();
        }
        for (auto const& [accent, sign] : Accents)
            if (accent == command)
                return MakeFunctionExpr("OverscriptBox", readArgument(), MakeStringExprFromUnicode(sign));
        std::u16string sign(1, characterOf(command));
        if (command == u"Delta" && (skipSpace(), at < source.size()) && isLetter(source[at]))
            sign += source[at++]; // Δx is one name, as it is where it is typed
        return MakeStringExprFromUnicode(sign);
    }

    // \big, \Biggl and their kin.
    static bool isSizeOfBracket(Text command)
    {
        if (command.ends_with(u'l') || command.ends_with(u'r') || command.ends_with(u'm'))
            command.remove_suffix(1);
        return command == u"big" || command == u"Big" || command == u"bigg" || command == u"Bigg";
    }

    static char16_t const& characterOf(Text command)
    {
        for (auto const& [name, character] : Signs)
            if (name == command)
                return character;
        for (auto const& [name, character] : TeXCharacters)
            if (std::ranges::equal(name, command))
                return character;
        throw UnreadMarkup();
    }

    // Null where the command says nothing of looks.
    ExprRef readStyled(Text command)
    {
        std::vector<ExprRef> box;
        for (auto const& [look, option, value] : Looks)
            if (look == command) {
                if (box.empty())
                    box.push_back(readName());
                box.push_back(MakeRuleExpr(MakeSymbolExpr(option), MakeStringExpr(value)));
            }
        return box.empty() ? nullptr : MakeFunctionExpr(MakeSymbolExpr("StyleBox"), box);
    }

    // Letters in one group are one, as in \mathrm{kg}; anything else is an argument.
    ExprRef readName()
    {
        const std::size_t start = isAt(u"{") ? at + 1 : source.size();
        std::size_t end = start;
        while (end < source.size() && isLetter(source[end]))
            ++end;
        if (end == start || end == source.size() || source[end] != u'}')
            return readArgument();
        at = end + 1;
        return MakeStringExprFromUnicode(source.substr(start, end - start));
    }

    // Of the alphabet whose characters have such names: dblR.
    ExprRef readLetters(Text alphabet)
    {
        skipSpace();
        const bool isGroup = takes(u"{");
        std::u16string letters;
        for (; at < source.size() && isLetter(source[at]) && (isGroup || letters.empty()); skipSpace())
            letters += characterOf(std::u16string(alphabet) + source[at++]);
        if (letters.empty() || (isGroup && !takes(u"}")))
            throw UnreadMarkup();
        return MakeStringExprFromUnicode(letters);
    }

    ExprRef readText()
    {
        if (!takes(u"{"))
            throw UnreadMarkup();
        const std::size_t start = at, end = source.find(u'}', at);
        if (end == source.npos)
            throw UnreadMarkup();
        at = end + 1;
        return MakeStringExprFromUnicode(u'"' + std::u16string(source.substr(start, end - start)) + u'"');
    }

    ExprRef readRoot()
    {
        if (!takes(u"["))
            return MakeFunctionExpr("SqrtBox", readArgument());
        const std::size_t end = source.find(u']', at);
        if (end == source.npos)
            throw UnreadMarkup();
        const ExprRef degree = TeXReader(source.substr(at, end - at)).readAll();
        at = end + 1;
        return MakeFunctionExpr("RadicalBox", readArgument(), degree);
    }

    // Null for the dot that stands for none.
    ExprRef readBracket()
    {
        if (takes(u"."))
            return nullptr;
        return at < source.size() ? readPart() : throw UnreadMarkup();
    }

    ExprRef readFenced()
    {
        std::vector<ExprRef> row = {readBracket(), readRow()};
        if (!takesCommand(u"right"))
            throw UnreadMarkup();
        row.push_back(readBracket());
        std::erase(row, nullptr);
        return RowOfBoxes(std::move(row));
    }

    Text readEnvironment()
    {
        const std::size_t end = source.find(u'}', at);
        if (!takes(u"{") || end == source.npos)
            throw UnreadMarkup();
        const Text name = source.substr(at, end - at);
        at = end + 1;
        return name;
    }

    ExprRef readMatrix()
    {
        const Text name = readEnvironment();
        if (name == u"array" && isAt(u"{"))
            readEnvironment(); // how the columns are aligned
        ExprRef boxes = readRows(name.substr(0, name.find(u'*')));
        return takesCommand(u"end") && readEnvironment() == name ? std::move(boxes) : throw UnreadMarkup();
    }

    // The space behind it may have a size, as in \\[2mm].
    bool takesLineEnd()
    {
        if (takesCommand(u"cr"))
            return true;
        if (!takes(u"\\\\"))
            return false;
        takes(u"*");
        if (source.substr(at).starts_with(u'[')) {
            const std::size_t end = source.find(u']', at);
            at = end == source.npos ? throw UnreadMarkup() : end + 1;
        }
        return true;
    }

    ExprRef readRows(Text name)
    {
        const auto matrix = std::ranges::find(Matrices, name, [](auto const& row) { return row.name; });
        if (matrix == std::end(Matrices))
            throw UnreadMarkup();
        std::vector<ExprRef> rows, cells;
        do {
            ExprRef cell = readRow();
            const bool isEmpty = cell->isString() && !*cell->text();
            cells.push_back(isEmpty ? MakeStringExpr(" ") : std::move(cell)); // and no place to be filled
            if (takes(u"&"))
                continue;
            rows.push_back(MakeListExpr(std::span(cells)));
            cells.clear();
            if (!takesLineEnd())
                break;
        } while (!isAtCommand(u"end") && !isAt(u"}"));
        std::vector<ExprRef> row = {MakeFunctionExpr("GridBox", MakeListExpr(std::span(rows)))};
        if (*matrix->open)
            row.insert(row.begin(), MakeStringExpr(matrix->open));
        if (*matrix->close)
            row.push_back(MakeStringExpr(matrix->close));
        return RowOfBoxes(std::move(row));
    }

    Text source;
    std::size_t at = 0;
};

// The rows of a formula that is nothing but lines, as people type them: each with the mark where they meet.
ExprRef linesOf(ExprObject const* rows, bool isDividedAroundSigns)
{
    constexpr char16_t mark = 0xF760, lineEnd = 0xF3A3, gap = 0x2003;
    const auto character = [](char16_t code) { return MakeStringExprFromUnicode({&code, 1}); };
    std::vector<ExprRef> lines;
    for (ExprRef const& row : ArgumentsOf(rows)) {
        if (!lines.empty())
            lines.push_back(character(lineEnd));
        for (int column = 1; column <= row->length(); ++column) {
            if (column == 2)
                lines.push_back(character(mark));
            else if (column % 2 == 1 && column > 1 && !isDividedAroundSigns)
                lines.push_back(character(gap));
            lines.emplace_back(row->part(column));
        }
    }
    return RowOfBoxes(std::move(lines));
}

// Without the signs that make a formula of it.
Text withoutMarks(Text source)
{
    constexpr struct
    {
        Text open, close;
    } marks[] = {{u"$$", u"$$"},
                 {u"$", u"$"},
                 {u"\\[", u"\\]"},
                 {u"\\(", u"\\)"},
                 {u"\\begin{equation}", u"\\end{equation}"},
                 {u"\\begin{equation*}", u"\\end{equation*}"}};
    const std::size_t first = source.find_first_not_of(u" \t\r\n"),
                      last = source.find_last_not_of(u" \t\r\n");
    source = first == source.npos ? Text() : source.substr(first, last - first + 1);
    for (auto const& [open, close] : marks)
        if (source.size() > open.size() + close.size() && source.starts_with(open) && source.ends_with(close))
            return source.substr(open.size(), source.size() - open.size() - close.size());
    return source;
}

}

ExprRef BoxesOfTeX(std::u16string_view source)
{
    try {
        source = withoutMarks(source);
        const ExprRef boxes = TeXReader(source).readAll();
        constexpr Text begin = u"\\begin{",
                       lines[] = {u"align", u"eqnarray", u"gather", u"multline", u"split"};
        const Text environment = source.starts_with(begin) ? source.substr(begin.size()) : Text();
        const auto isHere = [environment](Text name) { return environment.starts_with(name); };
        return boxes->hasHead("GridBox") && std::ranges::any_of(lines, isHere)
                   ? linesOf(boxes->part(1), isHere(u"eqnarray"))
                   : boxes;
    } catch (UnreadMarkup) {
        return nullptr;
    }
}
