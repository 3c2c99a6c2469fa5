// Formulas as MathML, for other programs, and those of others as boxes.
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "QuorKernel/Functions.h"
#include "QuorKernel/MarkupReader.h"
#include "QuorKernel/PlotOptions.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <utility>

namespace {

std::string escaped(std::u16string_view text)
{
    std::string markup;
    for (std::size_t i = 0; i < text.size(); ++i) {
        char32_t character = text[i];
        const bool isPair = character >> 10 == 0xD800 >> 10 && i + 1 < text.size();
        if (isPair)
            character = ((character & 0x3FF) << 10) + (text[++i] & 0x3FF) + 0x10000;
        if (character < 128 && character != '<' && character != '&' && character != '>') {
            markup += char(character);
            continue;
        }
        char reference[16];
        std::snprintf(reference, sizeof reference, "&#x%x;", unsigned(character));
        markup += reference;
    }
    return markup;
}

std::string element(std::string_view name, std::string const& content, std::string_view attributes = {})
{
    return "<" + std::string(name) + std::string(attributes) + ">" + content + "</" + std::string(name) + ">";
}

// Only what means something else than the same letter without it: a bold one is a vector.
enum class Weight
{
    Plain,
    Bold
};

std::string token(char const* linkText, Weight weight)
{
    const std::u16string text = LinkTextToUnicode(linkText);
    const char16_t first = text.empty() ? u' ' : text.front();
    if (first == u'"')
        return element("mtext", escaped(text.size() > 1 ? text.substr(1, text.size() - 2) : text));
    const bool isNumber = first < 128 && std::isdigit(int(first));
    const bool isName =
        first >= 0x370 ? first < 0x2000 : first < 128 && (std::isalpha(int(first)) || first == '$');
    return element(isNumber ? "mn"
                   : isName ? "mi"
                            : "mo",
                   escaped(text), weight == Weight::Bold ? " mathvariant='bold'" : "");
}

Weight weightIn(ExprObject const* styleBox, Weight around)
{
    for (int i = 2; i <= styleBox->length(); ++i) {
        ExprObject const* const option = styleBox->part(i);
        ExprObject const* const value = option->isRule() ? option->part(2) : option;
        const bool isWeight = !option->isRule() || NameOfOption(option) == "FontWeight";
        if (isWeight && value->isSymbolOrString())
            around = std::string_view(value->text()) == "Bold"    ? Weight::Bold
                     : std::string_view(value->text()) == "Plain" ? Weight::Plain
                                                                  : around;
    }
    return around;
}

std::string markup(ExprObject const* boxes, Weight weight);

std::string markupOfParts(ExprObject const* boxes, int count, Weight weight)
{
    std::string content;
    for (int i = 1; i <= count; ++i)
        content += markup(boxes->part(i), weight);
    return content;
}

bool isBlank(ExprObject const* box)
{
    return box->isString() && std::string_view(box->text()).find_first_not_of(' ') == std::string_view::npos;
}

bool beginsWithNumber(std::string_view markup)
{
    std::string_view tag;
    while (markup.starts_with('<')) {
        tag = markup.substr(0, markup.find('>') + 1);
        markup.remove_prefix(tag.size());
    }
    return tag.starts_with("<mn");
}

// Who reads markup drops blanks, but one between operands is a product: without a sign, 2 3 would be 23.
std::string row(ExprObject const* boxes, Weight weight)
{
    std::string content;
    bool isBehindBlank = false;
    for (int i = 1; i <= boxes->length(); ++i) {
        if (isBlank(boxes->part(i))) {
            isBehindBlank = true;
            continue;
        }
        const std::string part = markup(boxes->part(i), weight);
        const bool isBesideSign = content.empty() || content.ends_with("</mo>") || part.starts_with("<mo>");
        if (std::exchange(isBehindBlank, false) && !isBesideSign)
            content += element("mo", beginsWithNumber(part) ? "&#xd7;" : "&#x2062;");
        content += part;
    }
    return element("mrow", content);
}

std::string table(ExprObject const* rows, Weight weight)
{
    std::string content;
    for (int row = 1; row <= rows->length(); ++row) {
        std::string cells;
        for (int column = 1; column <= rows->part(row)->length(); ++column)
            cells += element("mtd", markup(rows->part(row, column), weight));
        content += element("mtr", cells);
    }
    return element("mtable", content);
}

// What takes all its parts, and how many those are.
constexpr struct
{
    char const *box, *element;
    int parts;
} Elements[] = {
    {"FractionBox", "mfrac", 2},         {"SuperscriptBox", "msup", 2},           {"SubscriptBox", "msub", 2},
    {"OverscriptBox", "mover", 2},       {"UnderscriptBox", "munder", 2},         {"RadicalBox", "mroot", 2},
    {"SubsuperscriptBox", "msubsup", 3}, {"UnderoverscriptBox", "munderover", 3}, {"SqrtBox", "msqrt", 1},
};

// Boxes that only dress up others are their first part.
std::string markup(ExprObject const* boxes, Weight weight)
{
    if (boxes->isAtom())
        return boxes->text() ? token(boxes->text(), weight) : std::string();
    for (auto const& [box, name, parts] : Elements)
        if (boxes->hasHead(box) && boxes->length() >= parts)
            return element(name, markupOfParts(boxes, parts, weight));
    if (boxes->isList())
        return row(boxes, weight);
    if (boxes->hasHead("GridBox") && boxes->length() > 0 && boxes->part(1)->isList())
        return table(boxes->part(1), weight);
    if (boxes->hasHead("StyleBox"))
        weight = weightIn(boxes, weight);
    return boxes->length() > 0 ? markup(boxes->part(1), weight) : std::string();
}

ExprRef processBoxes(ExprObject const* call, EvaluationData&)
{
    return call->length() == 1 ? ExprRef(call->part(1)) : nullptr;
}

ExprRef toMathML(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1)
        return nullptr;
    return MakeStringExpr("<math xmlns='http://www.w3.org/1998/Math/MathML'>" +
                          markup(call->part(1), Weight::Plain) + "</math>");
}

template <ExprRef (*read)(std::u16string_view)>
ExprRef readMarkup(ExprObject const* call, EvaluationData&)
{
    if (call->length() != 1 || !call->part(1)->isString())
        return nullptr;
    const ExprRef boxes = read(LinkTextToUnicode(call->text(1)));
    return boxes ? boxes : ExprRef(Symbol::Failed);
}

constexpr FunctionRow rows[] = {
    {"FrontEnd`ProcessPastedMathMLIntoBoxes", readMarkup<BoxesOfMathML>},
    {"Convert`TeX`TeXToBoxes", readMarkup<BoxesOfTeX>},
    {"System`FEDump`processBoxesForCopyAs", processBoxes, true},
    {"System`FEDump`transformProcessedBoxesToWindowsMathML", toMathML},
};

}

void RegisterMarkupFunctions()
{
    RegisterFunctions(rows);
}
