#include "Editing/Syntax/NeededBrackets.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Selection.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

namespace {

constexpr int CallPrecedence = 750;

// Where a op (b op c) is (a op b) op c.
constexpr std::u16string_view AssociativeOperators[] = {
    u"+", u"*", u"\u00B7", u"\u00D7", u"\u22C5", u"&&", u"||", u"\u2227", u"\u2228", u"<>", u".", u";"};

bool isSeparator(LexicalClass const* info)
{
    return info == CommaLexicalClass || info == NewlineLexicalClass || info == InvisibleStatementLexicalClass;
}

// A token or structure of a line, whatever rows the parser has made.
struct Unit
{
    Box const* box;
    int start;

    int end() const { return start + box->characterCount; }
    LexicalClass const* info() const { return box->getLexicalClass(); }
    bool holds(int left, int right) const
    {
        const bool isCaretOutside = left == right && (left == start || left == end());
        const bool isWhole = left == start && right == end();
        return start <= left && right <= end() && !isCaretOutside && !isWhole;
    }
    bool isSpace() const
    {
        return info()->type() == WhitespaceToken || info() == InvisibleWhitespaceLexicalClass ||
               BoxIsInsertedToken(box);
    }
    bool isOperand() const
    {
        const LexicalType type = info()->type();
        return type == OperandToken || type == PostfixToken || type == ClosingToken;
    }
    bool isProduct() const
    {
        return info()->type() == InfixToken && info()->precedence == TimesLexicalClass->precedence;
    }
    bool isNumber() const
    {
        const std::u16string_view text = StripWrapperBoxes(box)->characters();
        return !text.empty() && IsASCIIDigit(text.front());
    }
    bool connects() const
    {
        return isSpace() || isSeparator(info()) || info()->type() == InfixToken || box->characters() == u";";
    }
};

void addUnits(Box const& box, int start, std::vector<Unit>& units)
{
    Box const* const content = StripWrapperBoxes(&box);
    if (!content->is(BoxTypeNumber::RowBox) || static_cast<RowBox const*>(content)->isComment()) {
        units.push_back({&box, start});
        return;
    }
    int place = start + (content == &box ? 0 : content->characterOffsetInAncestor(&box));
    for (BoxSlot const& child : content->children()) {
        addUnits(*child, place, units);
        place += child->characterCount;
    }
}

std::vector<Unit> unitsOf(Box const& part, int start)
{
    std::vector<Unit> units;
    addUnits(part, start, units);
    return units;
}

// A sign where an operand is expected names itself, as in X/∼.
bool isNamedSign(std::span<Unit const> units)
{
    const auto infixAtEnd = [&units] {
        while (!units.empty() && units.back().isSpace())
            units = units.first(units.size() - 1);
        return !units.empty() && units.back().info()->type() == InfixToken &&
               !isSeparator(units.back().info());
    };
    if (!infixAtEnd())
        return false;
    units = units.first(units.size() - 1);
    return infixAtEnd();
}

bool isAssociative(Unit const& unit)
{
    return unit.isSpace() ||
           std::ranges::find(AssociativeOperators, StripWrapperBoxes(unit.box)->characters()) !=
               std::end(AssociativeOperators);
}

bool isWord(Unit const& unit, bool isBefore)
{
    Box const* const token = StripWrapperBoxes(unit.box);
    const std::u16string_view text = token->characters();
    return token->is(BoxFlag::Leaf) && !text.empty() &&
           !IsNameDelimiter(isBefore ? text.back() : text.front(), 0, 0);
}

Neighbour operandBeside(Unit const& unit, bool isBefore, bool isApart)
{
    return {TimesLexicalClass->precedence, true, true, !isApart && isWord(unit, isBefore)};
}

// Signs that stand one behind the other all wait for the same operand.
Neighbour neighbourBefore(std::vector<Unit> const& units, int place)
{
    Neighbour found;
    bool isApart = false;
    for (auto i = std::ranges::upper_bound(units, place, {}, &Unit::end); i != units.begin();) {
        Unit const& unit = *--i;
        LexicalClass const* const info = unit.info();
        if (isSeparator(info))
            break;
        if (unit.isSpace()) {
            isApart |= !BoxIsInsertedToken(unit.box);
            continue;
        }
        if (unit.isOperand())
            return found.precedence > 0 ? found : operandBeside(unit, true, isApart);
        if (info->type() != PrefixToken && info->type() != InfixToken)
            break;
        if (info->precedence > found.precedence)
            found = {info->precedence, info->type() == PrefixToken || info->group == LexicalGroup::Right ||
                                           isAssociative(unit)};
        if (info->type() == InfixToken)
            break;
    }
    return found;
}

Neighbour neighbourBehind(std::vector<Unit> const& units, int place)
{
    bool isApart = false;
    for (auto i = std::ranges::lower_bound(units, place, {}, &Unit::start); i != units.end(); ++i) {
        Unit const& unit = *i;
        LexicalClass const* const info = unit.info();
        if (isSeparator(info))
            break;
        if (unit.isSpace()) {
            isApart |= !BoxIsInsertedToken(unit.box);
            continue;
        }
        if (info->type() == CallOpeningToken)
            return {CallPrecedence, true};
        if (unit.isOperand() && info->type() == OperandToken)
            return operandBeside(unit, false, isApart);
        if (info->type() == PrefixToken || info->type() == OpeningToken)
            return {TimesLexicalClass->precedence, true, true, !isApart && info == OpenParenLexicalClass};
        if (info->type() != InfixToken && info->type() != PostfixToken)
            break;
        const bool joins =
            info->type() == InfixToken &&
            (info->group == LexicalGroup::Left || info == PlusMinusLexicalClass || isAssociative(unit));
        return {info->precedence, joins};
    }
    return {};
}

// In a displayed formula the letters of dx and xy are factors, or d acts on x.
bool isOfLetters(Box const& token)
{
    return token.is(BoxTypeNumber::BasicBox) && token.getLexicalClass() == SymbolLexicalClass &&
           token.resolvedStyle && !IsCodeStyle(token.resolvedStyle);
}

// Also with an index, an exponent or the primes of a derivative. What has limits, as lim does, acts on all
// that follows.
bool isFunctionName(Box const& box)
{
    if (box.getLexicalClass()->type() == PrefixToken)
        return false;
    const auto hasScript = [](Box const& name) {
        const std::u16string_view sign = IsParsedRow(name) && name.childCount() > 1
                                             ? StripPassThroughBoxes(name.child(1))->characters()
                                             : std::u16string_view();
        return name.is(BoxFlag::Scripts) || sign == u"^" || sign.starts_with(u'\'');
    };
    Box const* name = &box;
    while (hasScript(*name))
        name = StripPassThroughBoxes(name->child(0));
    return name->getLexicalClass() == SymbolLexicalClass;
}

// What a formula offers to the operators beside it.
struct Offered
{
    bool isFormula = false; // complete by itself
    bool isOne = false;     // a token or structure, which nothing takes apart
    bool isBalanced = false;
    bool isSigned = false; // it begins with a sign that could also connect two operands
    // How tightly it binds to what stands before and behind it: a power at its end is raised alone.
    int before = SymbolLexicalClass->precedence, behind = SymbolLexicalClass->precedence;
    int loosest = SymbolLexicalClass->precedence; // of its operators
};

int precedenceOf(Unit const& unit)
{
    if (unit.info()->type() == CallOpeningToken)
        return CallPrecedence;
    Box const* const content = StripWrapperBoxes(unit.box);
    return content->is(BoxFlag::Leaf) || unit.info()->type() != OperandToken ? unit.info()->precedence
                                                                             : BoxPrecedence(content);
}

bool beginsOperand(LexicalClass const* info)
{
    return info->type() == OperandToken || info->type() == PrefixToken || info->type() == OpeningToken ||
           info->type() == MatchfixToken;
}

Offered offeredBy(std::vector<Unit> const& all)
{
    std::vector<Unit> units;
    std::ranges::copy_if(all, std::back_inserter(units), [](Unit const& unit) { return !unit.isSpace(); });
    if (units.empty())
        return {};
    LexicalClass const *const first = units.front().info(), *const last = units.back().info();
    const bool endsStatement = units.back().box->characters() == u";";
    Offered offered;
    const bool endsOperand = units.back().isOperand() || last->type() == MatchfixToken || isNamedSign(units);
    offered.isFormula = beginsOperand(first) && endsOperand && !endsStatement;
    offered.isOne = units.size() == 1;
    offered.isBalanced = true;
    offered.isSigned = first->type() == PrefixToken && first->next && first->next->type() == InfixToken;
    int depth = 0;
    int& loosest = offered.loosest;
    bool isBehindOperand = false;
    std::vector<LexicalClass const*> bars; // that are open
    for (Unit const& unit : units) {
        LexicalClass const* const info = unit.info();
        const bool isBar = info->type() == MatchfixToken,
                   closesBars = isBar && isBehindOperand && !bars.empty() && bars.back() == info;
        depth -= int(info->type() == ClosingToken || closesBars);
        offered.isBalanced &= depth >= 0;
        if (depth == 0) {
            const bool isProduct = isBehindOperand && beginsOperand(info) && !closesBars;
            const bool isOperator = info->type() <= PostfixToken && info->type() != OpeningToken;
            offered.isFormula &= !isSeparator(info);
            if (isProduct || isOperator)
                loosest =
                    std::min(loosest, isOperator ? precedenceOf(unit) : int(TimesLexicalClass->precedence));
        }
        depth += int(info->opens() || (isBar && !closesBars));
        isBehindOperand = unit.isOperand() || closesBars;
        if (closesBars)
            bars.pop_back();
        else if (isBar)
            bars.push_back(info);
    }
    offered.isBalanced &= depth == 0;
    const auto atEdge = [loosest](Unit const& unit) {
        return unit.info()->type() == OperandToken ? std::min(loosest, precedenceOf(unit)) : loosest;
    };
    offered.before = atEdge(units.front());
    offered.behind = atEdge(units.back());
    offered.isFormula &= offered.isBalanced;
    return offered;
}

// Nobody multiplies equations and statements: two of them side by side are still to be connected.
bool reachesFor(Neighbour const& neighbour, int precedence)
{
    if (neighbour.isOperand && precedence < PlusMinusLexicalClass->precedence)
        return false;
    return neighbour.precedence > precedence || (neighbour.precedence == precedence && !neighbour.joinsEqual);
}

bool isPart(Offered const& offered, Neighbours const& around)
{
    if (around.isCall && offered.before < CallPrecedence)
        return false; // the (a + b)² of f(a + b)²
    // Products keep their value beside signs and quotients: -a*b, a*b/c.
    const auto takes = [](Neighbour const& neighbour, int precedence) {
        const bool isAmongFactors = neighbour.joinsEqual && precedence >= TimesLexicalClass->precedence &&
                                    neighbour.precedence <= PrefixPlusMinusLexicalClass->precedence;
        return !isAmongFactors && reachesFor(neighbour, precedence);
    };
    return !offered.isFormula || offered.isOne || around.isInsideToken ||
           (!takes(around.before, offered.before) && !takes(around.behind, offered.behind) &&
            !(offered.isSigned && around.before.isOperand));
}

void keep(BoxSlot& content, Neighbours around, bool isAlwaysApart)
{
    if (!content || around.isInsideToken || around.isTorn)
        return;
    const std::vector<Unit> units = unitsOf(*content, 0);
    const Offered offered = offeredBy(units);
    const bool isToken = units.size() == 1 && StripWrapperBoxes(units.front().box)->is(BoxFlag::Leaf);
    const bool isWhole = offered.isFormula || (around.isPart && offered.isBalanced);
    const bool isUnconnected = around.isTerm && !offered.isSigned;
    if (!isWhole || (isToken && !isAlwaysApart && !around.isCall && !isUnconnected))
        return;
    const bool isInBrackets =
        units.front().info() == OpenParenLexicalClass && offered.before >= CallPrecedence;
    // The f of f∘g would be one word with them.
    for (Neighbour* const beside : {&around.before, &around.behind})
        if (beside->isLetter && !offered.isOne)
            beside->precedence = CallPrecedence;
    // A sign connects what comes with it.
    const bool isConnected =
        offered.isSigned && (around.isTerm || (around.isCaret && around.before.isOperand));
    if (around.isCall || isConnected || isUnconnected)
        around.before = {};
    const bool isSignTaken =
        offered.isSigned && around.before.precedence >= PlusMinusLexicalClass->precedence;
    const bool isBracketed = (around.isCall && !isInBrackets) || isSignTaken ||
                             reachesFor(around.before, offered.before) ||
                             reachesFor(around.behind, offered.behind);
    std::vector<BoxSlot> parts;
    const auto add = [&parts](BoxSlot part) { parts.push_back(std::move(part)); };
    const bool isSpacedBefore = around.before.isWord, isSpacedBehind = around.behind.isWord && !isBracketed;
    const bool needsSign = isUnconnected || (isBracketed && isConnected);
    if (!isBracketed && !isSpacedBefore && !isSpacedBehind && !needsSign)
        return;
    Box* const parent = content->parent;
    if (isSpacedBefore)
        add(MakeSpaceToken());
    if (needsSign)
        add(TokenizeAndCreate(u"+"));
    if (isBracketed)
        add(BasicBox::create(u'(', OpenParenLexicalClass));
    add(std::move(content));
    if (isBracketed)
        add(BasicBox::create(u')', CloseParenLexicalClass));
    if (isSpacedBehind)
        add(MakeSpaceToken());
    content = CreateBox(BoxTypeNumber::RowBox, parts);
    content->parent = parent;
}

}

namespace {

// Each part of the tree is taken apart once for all places that follow one another in it.
class NeighbourSearch
{
public:
    explicit NeighbourSearch(Box const& root) : root(&root) {}

    Neighbours of(int left, int right)
    {
        Box const* part = root;
        int start = 0;
        Neighbours base; // what is all of the base also has the scripts behind it
        for (std::size_t depth = 0;; ++depth) {
            std::vector<Unit> const& units = unitsAt(depth, *part, start);
            auto const around = std::ranges::upper_bound(units, left, {}, &Unit::end);
            if (around == units.end() || !around->holds(left, right)) {
                Neighbours found = {.before = neighbourBefore(units, left),
                                    .behind = neighbourBehind(units, right),
                                    .isCaret = left == right};
                if (right == start + part->characterCount)
                    found.behind = base.behind;
                found.isCall = left < right && std::ranges::any_of(units, [=, this](Unit const& unit) {
                                   return unit.start == left && (unit.info() == CallParenLexicalClass ||
                                                                 (unit.info() == OpenParenLexicalClass &&
                                                                  EndOfFunctionBefore(*root, left) < left));
                               });
                lookAtReplaced(units, left, right, found);
                return found;
            }
            Box const* const structure = StripWrapperBoxes(around->box);
            const int place = around->start + structure->characterOffsetInAncestor(around->box);
            int index = structure == levels[depth].structure ? levels[depth].child : 0;
            const auto isAround = [&](int child) {
                const int begin = place + structure->characterOffsetToChild(child);
                return structure->child(child) && begin <= left &&
                       right <= begin + structure->child(child)->characterCount;
            };
            while (index < structure->childCount() && !isAround(index))
                ++index;
            if (isOfLetters(*structure)) {
                const Neighbour letters = {.precedence = TimesLexicalClass->precedence, .isLetter = true};
                const bool isAtStart = left == place, isAtEnd = right == place + structure->characterCount;
                return {.before = isAtStart ? neighbourBefore(units, left) : letters,
                        .behind = isAtEnd ? neighbourBehind(units, right) : letters,
                        .isCaret = left == right};
            }
            if (structure->is(BoxTypeNumber::TextBox) || index == structure->childCount())
                return {.isInsideToken = true};
            levels[depth].structure = structure;
            levels[depth].child = index;
            base = structure->is(BoxFlag::SubSuperscript) && index == 0
                       ? NeighboursOfBase(structure->typeNumber())
                       : Neighbours();
            start = place + structure->characterOffsetToChild(index);
            part = structure->child(index);
        }
    }

    SelectedOperand operandIn(CharacterRange const& range)
    {
        of(range.start, range.end());
        std::vector<Unit> const& units = levels.back().units;
        auto first = std::ranges::upper_bound(units, range.start, {}, &Unit::end);
        auto last = std::ranges::lower_bound(first, units.end(), range.end(), {}, &Unit::start);
        auto sign = last;
        for (; first != last && first->connects(); ++first)
            sign = first->isSpace() ? sign : first;
        while (first != last && std::prev(last)->connects() && !isNamedSign({first, last}))
            --last;
        if (first == last)
            return {range};
        Unit const& end = *std::prev(last);
        const int left = first->isNumber() ? first->start : std::max(range.start, first->start);
        // The 2 of a+b² belongs to b alone.
        const bool isPower = &*first != &end && !StripWrapperBoxes(end.box)->is(BoxFlag::Leaf);
        const int right = end.isNumber() || isPower ? end.end() : std::min(range.end(), end.end());
        const bool takesSign = sign < first && changesSignOfSum(*sign, offeredBy({first, last}));
        const int start = takesSign ? sign->start : left;
        return {{start, right - start}, takesSign};
    }

private:
    static bool changesSignOfSum(Unit const& sign, Offered const& behind)
    {
        const int sum = PlusMinusLexicalClass->precedence;
        return sign.info()->precedence == sum && !isAssociative(sign) && behind.loosest <= sum;
    }

    static void lookAtReplaced(std::vector<Unit> const& units, int left, int right, Neighbours& around)
    {
        auto first = std::ranges::lower_bound(units, left, {}, &Unit::start);
        const auto last = std::ranges::upper_bound(first, units.end(), right, {}, &Unit::end);
        while (first != last && first->isSpace())
            ++first;
        if (first == last)
            return;
        Neighbours inside = around;
        inside.isCall = false;
        if (first->info()->type() == InfixToken) {
            around.isTerm = around.before.isOperand && std::next(first) != last &&
                            first->info()->precedence == PlusMinusLexicalClass->precedence;
            inside.before = neighbourBefore(units, first->end());
            ++first;
        }
        around.isTorn = !isPart(offeredBy({first, last}), inside);
    }

    struct Level
    {
        Box const* part;
        std::vector<Unit> units;
        Box const* structure = nullptr; // around the last place, and its child there
        int child = 0;
    };

    std::vector<Unit> const& unitsAt(std::size_t depth, Box const& part, int start)
    {
        if (depth == levels.size() || levels[depth].part != &part) {
            levels.resize(depth);
            levels.push_back({&part, unitsOf(part, start)});
        }
        return levels[depth].units;
    }

    Box const* const root;
    std::vector<Level> levels; // from the root to the last place
};

}

int EndOfFunctionBefore(Box const& root, int place)
{
    const int end = SkipTransparentBefore(root, place);
    Box const* const bracket = end > 0 ? BoxAfterPosition(root, place) : nullptr;
    if (!bracket || bracket->characters() != u"(")
        return place;
    CellStyle const* const style = bracket->resolvedStyle;
    if (!style || !IsCodeStyle(style) || GetCellStyleBool(style, StyleOption::TraditionalFunctionNotation))
        return place; // the parser knows
    // The 2 of log_2 is a token of its own.
    const FoundBox index =
        FindAdjacentBox(root, end, end, true, [](Box const& box) { return box.is(BoxFlag::Leaf); });
    const int endOfName = index ? SkipTransparentBefore(root, index.left) : 0;
    Box const* const name = BoxBeforePosition(root, endOfName);
    if (name && name->characters().ends_with(u'_'))
        return endOfName;
    return FindAdjacentBox(root, end, end, true, isFunctionName) ? end : place;
}

Neighbours NeighboursOf(Box const& root, int left, int right)
{
    return NeighbourSearch(root).of(left, right);
}

std::vector<Neighbours> NeighboursOf(Box const& root, std::span<CharacterRange const> ranges)
{
    NeighbourSearch search(root);
    std::vector<Neighbours> neighbours;
    for (CharacterRange const& range : ranges)
        neighbours.push_back(search.of(range.start, range.end()));
    return neighbours;
}

Neighbours NeighboursOf(Selection const& selection)
{
    const int shift = selection.type == CursorLeft ? 1 : 0;
    return NeighboursOf(*selection.root, selection.left() - shift, selection.last() - shift);
}

Neighbours NeighboursOf(Selection const& selection, BoxSlot before, BoxSlot behind)
{
    if (!before && !behind)
        return NeighboursOf(selection);
    const int start = (before ? before->characterCount : 0) - (selection.type == CursorLeft ? 1 : 0);
    std::vector<BoxSlot> parts;
    if (before)
        parts.push_back(std::move(before));
    parts.push_back(selection.root->clone());
    if (behind)
        parts.push_back(std::move(behind));
    return NeighboursOf(*CreateBox(BoxTypeNumber::RowBox, parts), start + selection.left(),
                        start + selection.last());
}

Neighbours NeighboursOfBase(BoxTypeNumber scripts)
{
    // Signs with limits have their own place in the line.
    if (!BoxTypeOf(scripts).has(BoxFlag::SubSuperscript))
        return {};
    return {.behind = {BoxTypePrecedence(scripts), false}, .isPart = true};
}

// T with μν below and λ behind them, above: one more index below stands behind that.
static bool hasIndicesInTurn(Box const& base)
{
    Box const* const upper = StripWrapperBoxes(&base);
    return upper->is(BoxTypeNumber::SuperscriptBox) &&
           StripWrapperBoxes(upper->child(0))->is(BoxTypeNumber::SubscriptBox);
}

// The index of f(x) stands behind its bracket and is that of the whole call, as that of f' is of the
// derivative.
static bool isCallOrDerivative(Box const& base)
{
    static const int primes = FindOperatorToken("'")->after->precedence;
    const int loosest = offeredBy(unitsOf(base, 0)).behind;
    return loosest == CallPrecedence || loosest == primes;
}

void KeepTogetherAsBase(BoxSlot& content, BoxTypeNumber scripts)
{
    const bool isIndexed = scripts == BoxTypeNumber::SubscriptBox && content;
    if (!isIndexed || !(hasIndicesInTurn(*content) || isCallOrDerivative(*content)))
        KeepTogether(content, NeighboursOfBase(scripts));
}

void KeepTogether(BoxSlot& content, Neighbours const& around)
{
    keep(content, around, false);
}

void KeepApart(BoxSlot& content, Neighbours const& around)
{
    keep(content, around, true);
}

bool IsPart(Box const& content, Neighbours const& around)
{
    return isPart(offeredBy(unitsOf(content, 0)), around);
}

bool HasOneValue(Box const& content, bool isInput)
{
    int depth = 0;
    bool isSilent = false; // behind a ";"
    for (Unit const& unit : unitsOf(content, 0)) {
        LexicalClass const* const info = unit.info();
        depth += int(info->opens()) - int(info->type() == ClosingToken);
        const bool isComma = info == CommaLexicalClass && !isInput;
        if (depth == 0 && (isComma || (info == InvisibleStatementLexicalClass && !isSilent)))
            return false;
        if (!unit.isSpace())
            isSilent = unit.box->characters() == u";";
    }
    return true;
}

SelectedOperand OperandIn(Box const& root, CharacterRange const& range)
{
    return NeighbourSearch(root).operandIn(range);
}

bool HasWholeBrackets(Box const& content)
{
    const std::vector<Unit> units = unitsOf(content, 0);
    return std::ranges::all_of(units, &Unit::isSpace) || offeredBy(units).isBalanced;
}

void DropBracketsOfBase(BoxSlot& base, BoxTypeNumber scripts)
{
    const std::span<BoxSlot> parts = base->children();
    if (!IsParsedRow(*base) || parts.size() != 3 || LexicalClassOf(*parts[0]) != OpenParenLexicalClass ||
        LexicalClassOf(*parts[2]) != CloseParenLexicalClass)
        return;
    const Offered inside = offeredBy(unitsOf(*parts[1], 0));
    const bool isStructure = !parts[1]->is(BoxTypeNumber::RowBox);
    if (!isStructure && std::min(inside.before, inside.behind) < CallPrecedence)
        return;
    BoxSlot again = parts[1]->clone();
    KeepTogetherAsBase(again, scripts);
    if (again->characterCount == parts[1]->characterCount)
        return;
    BoxSlot content = std::move(parts[1]);
    content->parent = nullptr;
    base = std::move(content);
}

bool HasOwnScripts(LexicalClass const& info, std::u16string_view sign)
{
    const bool isRelation = !sign.empty() && (sign[0] == u'|' || sign[0] > u'\x7F' || sign == u"->");
    return info.marked || &info == AliasDelimiterLexicalClass || (info.type() == InfixToken && isRelation) ||
           (info.type() == PrefixToken && !info.next && info.scanMode == LexicalScan::Token);
}

// With its scripts a sign is still one: ∑ₖ and →ᵈ. Null for all else.
static Box const* signWithScripts(Box const* structure)
{
    if (!structure->is(BoxFlag::Scripts))
        return nullptr;
    while (structure->is(BoxFlag::Scripts))
        structure = StripWrapperBoxes(structure->child(0));
    const LexicalType type = LexicalClassOf(*structure)->type();
    const bool isSign = structure->is(BoxFlag::Leaf) && (type == InfixToken || type == PrefixToken);
    return isSign ? structure : nullptr;
}

std::u16string OutlineOf(Box const& formula, int end)
{
    std::u16string outline;
    bool isBehindCases = false;
    for (Unit const& unit : unitsOf(formula, 0)) {
        if (unit.start >= end)
            break;
        Box const* const content = StripWrapperBoxes(unit.box);
        const int blankCount = unit.isSpace() ? std::max(1, unit.box->characterCount) : 0;
        const std::u16string blanks(std::size_t(blankCount), u' ');
        std::u16string_view shown = blanks.empty() ? u"x" : std::u16string_view(blanks);
        if (!unit.isSpace() && content->is(BoxFlag::Leaf))
            shown = content->characters().substr(0, std::size_t(end - unit.start));
        else if (Box const* const sign = signWithScripts(content))
            shown = sign->characters().substr(0, 1);
        // Nothing closes their brace: what follows the table stands behind both.
        if (isBehindCases && shown != u"}")
            outline[outline.size() - 2] = u'x';
        isBehindCases = content->is(BoxTypeNumber::GridBox) && outline.ends_with(u'{');
        outline += shown;
    }
    return outline;
}
