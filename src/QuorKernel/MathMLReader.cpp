#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "QuorKernel/MarkupReader.h"
#include "QuorKernel/MarkupRows.h"
#include "QuorKernel/RequestNames.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <string>
#include <vector>

namespace {

// What takes all its parts.
constexpr struct
{
    std::string_view element;
    char const* box;
    std::size_t parts;
} Structures[] = {
    {"mfrac", "FractionBox", 2},         {"msup", "SuperscriptBox", 2},           {"msub", "SubscriptBox", 2},
    {"mover", "OverscriptBox", 2},       {"munder", "UnderscriptBox", 2},         {"mroot", "RadicalBox", 2},
    {"msubsup", "SubsuperscriptBox", 3}, {"munderover", "UnderoverscriptBox", 3},
};

bool isOneOf(std::string_view name, std::initializer_list<std::string_view> names)
{
    return std::ranges::find(names, name) != names.end();
}

class MathMLReader
{
public:
    explicit MathMLReader(std::u16string_view markup) : source(markup) {}

    // Nothing may follow the formula.
    ExprRef read()
    {
        skipToElement();
        const MarkupLevel level;
        ExprRef boxes = readElement();
        skipToElement();
        return at == source.size() ? std::move(boxes) : throw UnreadMarkup();
    }

private:
    struct Tag
    {
        std::string name; // without its namespace
        std::map<std::string, std::u16string> attributes;
        bool isEnd = false, isEmpty = false;
    };

    bool isAt(std::u16string_view text) const { return source.substr(at).starts_with(text); }
    void skipBehind(std::u16string_view end)
    {
        const std::size_t found = source.find(end, at);
        if (found == source.npos)
            throw UnreadMarkup();
        at = found + end.size();
    }
    void skipSpace()
    {
        while (at < source.size() && source[at] <= u' ')
            ++at;
    }
    // Over spaces, declarations and comments.
    void skipToElement()
    {
        for (skipSpace(); isAt(u"<?") || isAt(u"<!"); skipSpace())
            skipBehind(isAt(u"<!--") ? u"-->" : u">");
    }

    std::string readName()
    {
        std::string name;
        for (; at < source.size() && source[at] > u' ' && source[at] < 0x80 &&
               std::u16string_view(u"=/><\"'").find(source[at]) == std::u16string_view::npos;
             ++at)
            name += char(source[at]);
        return name.substr(name.find(':') + 1);
    }

    Tag readTag()
    {
        Tag tag;
        if (at >= source.size() || source[at++] != u'<')
            throw UnreadMarkup();
        tag.isEnd = isAt(u"/");
        at += tag.isEnd;
        tag.name = readName();
        for (skipSpace(); !isAt(u">") && !isAt(u"/>"); skipSpace())
            readAttribute(tag);
        tag.isEmpty = isAt(u"/");
        at += tag.isEmpty ? 2 : 1;
        return tag;
    }

    void readAttribute(Tag& tag)
    {
        const std::string name = readName();
        skipSpace();
        if (name.empty() || !isAt(u"="))
            throw UnreadMarkup();
        ++at;
        skipSpace();
        const char16_t quote = at < source.size() ? source[at++] : u'\0';
        const std::size_t start = at;
        if (quote != u'"' && quote != u'\'')
            throw UnreadMarkup();
        skipBehind({&quote, 1});
        tag.attributes[name] = resolved(source.substr(start, at - 1 - start));
    }

    // With what stands for characters: &#x221e; &#8734; &infin;
    static std::u16string resolved(std::u16string_view text)
    {
        std::u16string plain;
        while (!text.empty()) {
            const std::size_t end = text.front() == u'&' ? text.find(u';') : text.npos;
            if (end == text.npos) {
                plain += text.front();
                text.remove_prefix(1);
                continue;
            }
            plain += characterOf({text.begin() + 1, text.begin() + std::ptrdiff_t(end)});
            text.remove_prefix(end + 1);
        }
        return plain;
    }

    static std::u16string characterOf(std::string const& reference)
    {
        constexpr struct
        {
            std::string_view name;
            char16_t character;
        } own[] = {{"lt", u'<'},
                   {"gt", u'>'},
                   {"amp", u'&'},
                   {"quot", u'"'},
                   {"apos", u'\''},
                   {"nbsp", u' '},
                   {"infin", 0x221E},
                   {"minus", 0x2212},
                   {"sum", 0x2211},
                   {"InvisibleTimes", 0x2062},
                   {"it", 0x2062},
                   {"ApplyFunction", 0x2061},
                   {"af", 0x2061},
                   {"PlusMinus", 0xB1},
                   {"part", 0x2202},
                   {"dd", 0x2146},
                   {"DifferentialD", 0x2146},
                   {"ee", 0x2147},
                   {"ExponentialE", 0x2147},
                   {"ii", 0x2148},
                   {"ImaginaryI", 0x2148}};
        if (reference.starts_with('#')) {
            const bool isHexadecimal = reference.starts_with("#x") || reference.starts_with("#X");
            unsigned code = 0;
            std::from_chars(reference.data() + 1 + isHexadecimal, reference.data() + reference.size(), code,
                            isHexadecimal ? 16 : 10);
            constexpr unsigned firstPair = 0x10000, last = 0x10FFFF;
            if (code == 0 || code > last)
                throw UnreadMarkup();
            if (code < firstPair)
                return {char16_t(code)};
            return {char16_t(0xD800 + ((code - firstPair) >> 10)),
                    char16_t(0xDC00 + ((code - firstPair) & 0x3FF))};
        }
        for (auto const& [name, character] : own)
            if (name == reference)
                return {character};
        for (auto const& [name, character] : TeXCharacters)
            if (name == reference)
                return {character};
        throw UnreadMarkup();
    }

    std::u16string readText(Tag const& tag)
    {
        std::u16string text;
        while (!tag.isEmpty) {
            const std::size_t start = at;
            skipBehind(u"<");
            text += resolved(source.substr(start, --at - start));
            if (!isAt(u"<!--"))
                break;
            skipBehind(u"-->");
        }
        if (!tag.isEmpty && !readTag().isEnd)
            throw UnreadMarkup();
        const std::size_t first = text.find_first_not_of(u" \t\r\n"),
                          last = text.find_last_not_of(u" \t\r\n");
        return first == text.npos ? std::u16string() : text.substr(first, last - first + 1);
    }

    void skipContent(Tag const& tag)
    {
        for (int depth = !tag.isEmpty; depth > 0;) {
            skipBehind(u"<");
            --at;
            if (isAt(u"<!--")) {
                skipBehind(u"-->");
                continue;
            }
            const Tag inside = readTag();
            depth += inside.isEnd ? -1 : !inside.isEmpty;
        }
    }

    std::vector<ExprRef> readParts(Tag const& tag)
    {
        std::vector<ExprRef> parts;
        for (skipToElement(); !tag.isEmpty && !isAt(u"</"); skipToElement())
            if (ExprRef part = readElement())
                parts.push_back(std::move(part));
        if (!tag.isEmpty)
            readTag();
        return parts;
    }

    // Null for what shows nothing.
    ExprRef readElement()
    {
        const MarkupLevel level;
        const Tag tag = readTag();
        ExprRef boxes = readContent(tag);
        const auto variant = tag.attributes.find("mathvariant");
        const bool isBold = variant != tag.attributes.end() && variant->second.starts_with(u"bold");
        return boxes && isBold
                   ? MakeFunctionExpr("StyleBox", std::move(boxes),
                                      MakeRuleExpr(MakeSymbolExpr("FontWeight"), MakeStringExpr("Bold")))
                   : std::move(boxes);
    }

    ExprRef readContent(Tag const& tag)
    {
        if (isOneOf(tag.name, {"mi", "mn", "mo"}))
            return tokenBox(readText(tag));
        if (isOneOf(tag.name, {"mtext", "ms"}))
            return MakeStringExprFromUnicode(u'"' + readText(tag) + u'"');
        if (isOneOf(tag.name, {"annotation", "annotation-xml", "mspace", "mphantom", "none"})) {
            skipContent(tag);
            return nullptr;
        }
        if (tag.name == "mtable")
            return readTable(tag);
        std::vector<ExprRef> parts = readParts(tag);
        if (isOneOf(tag.name, {"mover", "munder"}) && parts.size() == 2)
            parts[1] = asAccent(std::move(parts[1]));
        if (tag.name == "msqrt")
            return MakeFunctionExpr("SqrtBox", RowOfBoxes(std::move(parts)));
        if (tag.name == "mfenced")
            return fenced(tag, std::move(parts));
        const auto line = tag.attributes.find("linethickness");
        if (tag.name == "mfrac" && parts.size() == 2 && line != tag.attributes.end() &&
            line->second.starts_with(u'0'))
            return BoxesOfBinomial(parts[0], parts[1]);
        for (auto const& [element, box, count] : Structures)
            if (element == tag.name)
                return parts.size() == count ? MakeFunctionExpr(MakeSymbolExpr(box), std::span(parts))
                                             : throw UnreadMarkup();
        if (!isOneOf(tag.name,
                     {"math", "mrow", "mstyle", "semantics", "mpadded", "mtd", "menclose", "merror"}))
            throw UnreadMarkup();
        return RowOfBoxes(std::move(parts));
    }

    // Signs that are not seen need no place, but for the product.
    static ExprRef tokenBox(std::u16string const& text)
    {
        constexpr char16_t applied = 0x2061, times = 0x2062, comma = 0x2063, minus = 0x2212;
        if (text.empty() || text[0] == applied)
            return nullptr;
        if (text[0] == times)
            return MakeStringExpr(" ");
        return MakeStringExprFromUnicode(text[0] == comma ? u"," : text[0] == minus ? u"-" : text);
    }

    // As the signs are typed that formulas draw at the right length and height.
    static ExprRef asAccent(ExprRef sign)
    {
        constexpr struct
        {
            char16_t written;
            char const* typed;
        } accents[] = {{0xAF, "_"},  {0x2C9, "_"}, {0x203E, "_"}, {0x305, "_"}, {0xA8, ".."}, {0x308, ".."},
                       {0x2D9, "."}, {0x307, "."}, {0x2C6, "^"},  {0x302, "^"}, {0x2DC, "~"}, {0x303, "~"}};
        const std::u16string text = sign->isString() ? LinkTextToUnicode(sign->text()) : std::u16string();
        for (auto const& [written, typed] : accents)
            if (text.size() == 1 && text[0] == written)
                return MakeStringExpr(typed);
        return sign;
    }

    ExprRef readTable(Tag const& table)
    {
        std::vector<ExprRef> rows;
        for (skipToElement(); !table.isEmpty && !isAt(u"</"); skipToElement()) {
            const Tag row = readTag();
            std::vector<ExprRef> cells = readParts(row);
            rows.push_back(MakeListExpr(std::span(cells)));
        }
        if (!table.isEmpty)
            readTag();
        return MakeFunctionExpr("GridBox", MakeListExpr(std::span(rows)));
    }

    static ExprRef fenced(Tag const& tag, std::vector<ExprRef> parts)
    {
        const auto attribute = [&](char const* name, char16_t const* usual) {
            const auto found = tag.attributes.find(name);
            return found == tag.attributes.end() ? std::u16string(usual) : found->second;
        };
        const std::u16string separators = attribute("separators", u",");
        std::vector<ExprRef> row = {MakeStringExprFromUnicode(attribute("open", u"("))};
        for (std::size_t i = 0; i < parts.size(); ++i) {
            if (i > 0 && !separators.empty())
                row.push_back(MakeStringExprFromUnicode(
                    std::u16string_view(separators).substr(std::min(i, separators.size()) - 1, 1)));
            row.push_back(std::move(parts[i]));
        }
        row.push_back(MakeStringExprFromUnicode(attribute("close", u")")));
        return RowOfBoxes(std::move(row));
    }

    std::u16string_view source;
    std::size_t at = 0;
};

}

ExprRef BoxesOfMathML(std::u16string_view markup)
{
    try {
        return MathMLReader(markup).read();
    } catch (UnreadMarkup) {
        return nullptr;
    }
}
