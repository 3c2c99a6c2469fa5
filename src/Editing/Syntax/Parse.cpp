#include "Editing/Syntax/Parse.h"

#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/LineRows.h"
#include "Editing/Syntax/ParseForms.h"
#include "Editing/Syntax/TemplateOperators.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Options/CellStyle.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <utility>

namespace {

// Comments are passed over like space, but somebody wrote them.
bool isBlank(Box const& box)
{
    const std::u16string_view text = box.characters();
    return !text.empty() && std::ranges::all_of(text, [](Unicode c) {
        return c == ' ' || c == '\t' || IsSpaceVariant(c) || IsLineSeparator(c, true);
    });
}

// What is done with a token, by the class of the last thing on the stack that is no white space.
enum class Action : std::uint8_t
{
    Shift, // it begins an operand
    ShiftSpace,
    Connect,        // an operator behind its left operand
    End,            // a bracket or operator that ends an operand
    Juxtapose,      // two operands without anything between them
    MissingOperand, // an operator without a left operand
    Script,         // a script that takes what stands before it as its base
    Delimit         // it opens and closes with the same character
};

constexpr Action actionFor(LexicalType top, LexicalType incoming)
{
    const bool isBehindOperand = StandSideBySide(top, OperandToken);
    switch (incoming) {
    case PrefixToken:
    case OpeningToken:
    case OperandToken:
        return isBehindOperand ? Action::Juxtapose : Action::Shift;
    case InfixToken:
    case CallOpeningToken:
        return isBehindOperand ? Action::Connect : Action::MissingOperand;
    case InfixClosingToken:
    case PostfixToken:
    case ClosingToken:
        return Action::End;
    case MatchfixToken:
        return Action::Delimit;
    case WhitespaceToken:
        return Action::ShiftSpace;
    case ScriptBaseToken:
        return Action::Script;
    }
    return Action::Shift;
}

// How tightly the bracket of a call binds to its function.
constexpr int CallPrecedence = 750;
constexpr int PatternColonPrecedence = 1000;

// How tightly an operator binds what stands before it.
constexpr int leftPrecedence(LexicalClass const* info)
{
    return info->type() == CallOpeningToken ? CallPrecedence : info->precedence;
}

constexpr bool isSymbolOrPattern(LexicalClass const* info)
{
    return info >= SymbolLexicalClass && info <= HeadedDefaultPatternLexicalClass;
}

constexpr bool isClosing(LexicalClass const* info)
{
    return info->type() == ClosingToken || info->type() == InfixClosingToken;
}

// It may end in anything. A group of linear syntax is one operand, whatever is in it.
bool isUndividedText(Box const& box)
{
    const std::u16string_view text = box.characters();
    const bool isGroup = text.starts_with(RawOpen) && text.ends_with(RawClose);
    return !text.empty() && !isGroup && !EndsOperand(box);
}

constexpr bool isBar(LexicalClass const* info)
{
    return info->type() == MatchfixToken || (info->next && info->next->type() == MatchfixToken);
}

bool isBar(Box const& box)
{
    return box.is(BoxFlag::StringLeaf) && box.characters() == u"|";
}

// In a string scripts take the one token before them, and in an unfinished formula what there is. That is no
// base where it goes on to the left.
bool lacksStartOfBase(Box const& box)
{
    Box const* const scripts = StripPassThroughBoxes(&box);
    if (!scripts->is(BoxFlag::SubSuperscript))
        return false;
    Box const* first = scripts->child(0);
    while (first && first->is(BoxTypeNumber::RowBox) && first->childCount() > 0)
        first = first->child(0);
    if (!first || first == scripts->child(0)) {
        LexicalClass const* const info = scripts->getLexicalClass();
        return isClosing(info) || info->type() == PostfixToken || isBar(info);
    }
    const LexicalType type = first->getLexicalClass()->type();
    return type == InfixToken || type == PostfixToken || type == ClosingToken;
}

bool beginsWithBar(Box const& box)
{
    Box const* first = &box;
    while (!first->is(BoxTypeNumber::TextBox) && first->childCount() > 0 && first->child(0))
        first = first->child(0);
    return isBar(LexicalClassOf(*first));
}

// Scripts that were typed on the end of an operand may still hold that.
Box const& tokenAhead(Box const& box)
{
    return lacksStartOfBase(box) ? tokenAhead(*StripPassThroughBoxes(&box)->child(0)) : box;
}

// A sign where an operand is expected names itself, as in |X/∼|.
LexicalClass const* formInBars(LexicalClass const* before, LexicalClass const* info)
{
    LexicalClass const* const form = LexicalFormBehind(before, info);
    return before->type() == InfixToken && form->type() == InfixToken ? SymbolLexicalClass : form;
}

// Plus and minus and their like, in whichever form.
bool isSign(LexicalClass const* info)
{
    LexicalClass const* const prefix = info->type() == InfixToken ? info->next : info;
    return prefix && prefix->type() == PrefixToken && prefix->next && prefix->next->type() == InfixToken;
}

bool beginsOperand(LexicalClass const* info)
{
    return (info->type() <= OpeningToken && !(info->type() == PrefixToken && isSign(info))) ||
           info->type() == OperandToken;
}

// Closes the bar of |ψ⟩.
bool isKetEnd(LexicalClass const* info)
{
    constexpr Unicode rightAngleBracket = 0x27E9;
    return info == LexicalClassFor(rightAngleBracket);
}

bool isFraction(LexicalClass const* info)
{
    return info->pattern && info->pattern->is(BoxTypeNumber::FractionBox);
}

constexpr bool isNewline(LexicalClass const* info)
{
    return info == NewlineLexicalClass || info == InvisibleStatementLexicalClass ||
           info == InvisibleNewlineLexicalClass;
}

// The left part of the line is the stack, the right part the input.
class Parser
{
public:
    Parser(SplitLine& line, ParseSettings const& settings, int* cursor)
        : line(line), settings(settings), cursor(cursor), depth(int(settings.linearSyntax))
    {}

    BoxSlot parse()
    {
        resume();
        joinBars();
        while (BoxSlot box = line.popRight())
            take(std::move(box));
        return finish();
    }

private:
    // An operator on the stack that still waits for operands, or a bracket for its end.
    struct Operator
    {
        LexicalClass const* info;
        int index;  // in the stack
        int below;  // how far the stack reached to what was its top before
        int opener; // the nearest of these that holds a region open; -1 for none
    };

    void resume();
    void take(BoxSlot&& box);
    void act(BoxSlot&& box, LexicalClass const* info);

    // The class that the token has here.
    LexicalClass const* classHere(Box const& box, LexicalClass const* info);
    LexicalClass const* chooseEnding(LexicalClass const* info);
    bool beginsCall();
    bool beginsConcentration();
    bool isEnclosed(int precedence) const;

    void push(BoxSlot&& box, LexicalClass const* info);
    void noteOnStack(LexicalClass const* info, int index);
    // One box takes the place of [first, last) of the stack.
    void fold(int first, int last, BoxSlot&& box);
    void foldRow(int first, int last);
    // Takes everything from there on off the stack.
    std::vector<BoxSlot> takeStack(int first);
    void forgetOperators(int first);
    int startOfOperand() const;
    bool isDifferential(int index) const;
    bool endsWithActingSign() const;
    int startOfNumerator(int operand) const;
    int startOfBracket(Operator const& bracket) const;
    int skipSpace(int index) const;
    LexicalClass const* infoAt(int index) const
    {
        return LexicalClassOf(*line.leftBoxes()[std::size_t(index)]);
    }
    int stackSize() const { return line.leftCount(); }

    enum class Bracket
    {
        None,
        Completed, // the innermost operator is the bracket that the token closes
        Mismatched
    };
    // Makes boxes of the operators that bind more tightly than the token, with their operands.
    Bracket reduceFor(LexicalClass const* incoming);
    void reduceInnermost(int end);

    void shiftSpace(BoxSlot&& box, LexicalClass const* info);
    void endOperand(BoxSlot&& box, LexicalClass const* info);
    bool endsWithOperand() const
    {
        return top == stackSize() && StandSideBySide(topInfo->type(), OperandToken);
    }
    LexicalClass const* closePart(BoxSlot& box);
    void insert(BoxSlot&& box);
    void connectOperands();
    void juxtapose(BoxSlot&& box, LexicalClass const* info);
    void connectWithoutOperand(BoxSlot&& box, LexicalClass const* info);
    void takeBase(BoxSlot script);
    void joinBars();
    void takeOffBase(BoxSlot scripts, int place);
    int startOfBase(BoxTypeNumber scripts);
    void delimit(BoxSlot&& box, LexicalClass const* info);
    LexicalClass const* innermostBar() const;
    bool isBarBeforeNorm(Box const& box) const;
    bool isRestriction(Box const& box) const;
    bool holdsRestriction(Box const& box) const;
    bool restricts(Box const& scripts, LexicalClass const* bar) const;
    bool isLastBarNext() const;
    bool isBehindNamedSign() const;
    bool isTwoBars(Box const& box) const;
    bool closeOneByOne() const;
    int countOpen(LexicalClass const* delimiter) const;
    bool isOpen(LexicalClass const* delimiter) const { return countOpen(delimiter) > 0; }
    LexicalClass const* formOfBar(LexicalClass const* bar) const;
    bool endsNextOperand(LexicalClass const* delimiter) const;
    bool opensKet() const;
    BoxSlot finish();

    // Linear syntax.
    bool buildsForms() const { return depth >= 0 && depth % 2 == 0; }
    void enterForm(LexicalClass const* info);
    void dissolveGroup(int opening);
    void buildPattern(int first, LexicalClass const* info);
    void takeSettingsOfForm(Box const* name);

    void trimSpace(Box const& next, LexicalClass const* info);
    // The cursor keeps its place when characters come or go before it.
    void moveCursor(int place, int change);
    // From within what becomes one box, up to that place of the stack, to the end of the box.
    void moveCursorBehind(int end, int length, int change);

    SplitLine& line;
    ParseSettings settings;
    int* const cursor;
    int depth; // of linear syntax: even where its operators build boxes, below 0 outside of it
    std::vector<Operator> operators;
    LexicalClass const* topInfo = LineStartLexicalClass;
    int top = 0;        // how far the stack reaches without the white space at its end
    int characters = 0; // on the stack
};

// What stands on the left was parsed before. Its last box is looked at again.
void Parser::resume()
{
    if (line.leftCount() > 0)
        line.moveToRight();
    int index = 0;
    for (BoxSlot const& box : line.leftBoxes()) {
        noteOnStack(LexicalClassOf(*box), index++);
        characters += box->characterCount;
    }
}

void Parser::noteOnStack(LexicalClass const* info, int index)
{
    if (info->type() > OperandToken)
        return;
    if (info->type() < PostfixToken || info->type() == MatchfixToken) {
        const bool opens =
            info->type() != InfixToken && info->type() != InfixClosingToken && info->precedence <= 1;
        const int opener = opens ? int(operators.size()) : operators.empty() ? -1 : operators.back().opener;
        operators.push_back({info, index, top, opener});
    }
    top = index + 1;
    topInfo = info;
}

void Parser::push(BoxSlot&& box, LexicalClass const* info)
{
    if (LexicalClassOf(*box) != info)
        SetLexicalClass(box, info);
    characters += box->characterCount;
    noteOnStack(info, stackSize());
    line.pushLeft(std::move(box));
}

void Parser::fold(int first, int last, BoxSlot&& box)
{
    int below = first;
    while (!operators.empty() && operators.back().index >= first) {
        below = std::min(below, operators.back().below);
        operators.pop_back();
    }
    LexicalClass const* const info = LexicalClassOf(*box);
    line.foldLeft(first, last, std::move(box));
    if (info->type() <= OperandToken) {
        noteOnStack(info, first);
        return;
    }
    // A comment counts as space.
    top = below;
    while (top > 0 && infoAt(top - 1)->type() > OperandToken)
        --top;
    topInfo = top > 0 ? infoAt(top - 1) : LineStartLexicalClass;
}

void Parser::foldRow(int first, int last)
{
    if (last - first < 2)
        return;
    fold(first, last,
         RowBox::create(line.leftBoxes().subspan(std::size_t(first), std::size_t(last - first)), {}));
}

int Parser::skipSpace(int index) const
{
    while (index < top && infoAt(index)->type() > OperandToken)
        ++index;
    return index;
}

int Parser::startOfOperand() const
{
    return skipSpace(operators.empty() ? 0 : operators.back().index + 1);
}

void Parser::moveCursor(int place, int change)
{
    if (!cursor || *cursor <= place)
        return;
    *cursor = change >= 0 ? *cursor + change : std::max(*cursor + change, place);
}

void Parser::moveCursorBehind(int end, int length, int change)
{
    int place = characters;
    for (int i = end; i < stackSize(); ++i)
        place -= line.leftBoxes()[std::size_t(i)]->characterCount;
    if (cursor && *cursor > place - length)
        *cursor = std::max(*cursor, place) + change;
}

// Whether a bracket or something like it keeps line breaks from ending what they stand in.
bool Parser::isEnclosed(int precedence) const
{
    int opener = operators.empty() ? -1 : operators.back().opener;
    while (opener >= 0 && operators[std::size_t(opener)].info->precedence > precedence)
        opener = opener > 0 ? operators[std::size_t(opener) - 1].opener : -1;
    if (opener < 0)
        return false;
    return operators[std::size_t(opener)].info != RawOpenLexicalClass || depth <= int(LinearSyntax::Inert);
}

void Parser::take(BoxSlot&& box)
{
    LexicalClass const* info = LexicalClassOf(*box);
    // What an earlier parse put in is put in again where it is still needed.
    const bool isPutIn = info->implicit && StripPassThroughBoxes(box.get())->is(BoxTypeNumber::BasicBox);
    if (isPutIn && (stackSize() > 0 || line.rightCount() == 0)) {
        moveCursor(characters, -box->characterCount);
        if (settings.traditionalCalls && info == ImplicitTimesLexicalClass &&
            BeginsWithParenthesis(line.rightBox()))
            OpenFirstRow(line);
        return;
    }
    const bool endsStatement = HoldsLineBreak(*box) && !settings.keepsRows && !isEnclosed(info->precedence);
    if (endsStatement || IsOpenComment(*box)) {
        line.pushRight(std::move(box));
        OpenFirstRow(line);
        return;
    }
    if (isRestriction(*box)) {
        SetLexicalClass(box, AlternativesLexicalClass);
        info = LexicalClassOf(*box);
        act(std::move(box), info);
        return;
    }
    if (lacksStartOfBase(*box) || holdsRestriction(*box)) {
        takeOffBase(std::move(box), characters);
        return;
    }
    if (isBarBeforeNorm(*box)) {
        BoxSlot bar = line.popRight();
        line.pushRight(std::move(box));
        act(std::move(bar), MatchfixBarLexicalClass);
        return;
    }
    if (isTwoBars(*box)) {
        BoxSlot bar = WrapLike(BasicBox::create(u'|', MatchfixBarLexicalClass), *box);
        line.pushRight(bar->clone());
        act(std::move(bar), MatchfixBarLexicalClass);
        return;
    }
    if (topInfo == RawFormLexicalClass)
        takeSettingsOfForm(top > 1 ? line.leftBoxes()[std::size_t(top) - 2].get() : nullptr);
    act(std::move(box), classHere(*box, info));
}

// Bars side by side have been read in some way. They are tokens again as the scanner makes them: || and |.
void Parser::joinBars()
{
    const auto isBarAt = [this](int i) {
        Box const* const next = line.rightBox(i) ? &tokenAhead(*line.rightBox(i)) : nullptr;
        return next && (isBar(*next) || next->characters() == u"||");
    };
    int first = 0;
    while (line.rightBox(first) && !(isBar(*line.rightBox(first)) && isBarAt(first + 1)))
        ++first;
    if (!line.rightBox(first))
        return;
    std::vector<BoxSlot> passed;
    int place = characters;
    while (BoxSlot box = line.popRight()) {
        if (isBar(*box) && isBarAt(0)) {
            while (lacksStartOfBase(*line.rightBox()))
                takeOffBase(line.popRight(), place + box->characterCount);
            if (line.rightBox()->is(BoxFlag::StringLeaf)) { // else it has a style of its own
                const BoxSlot next = line.popRight();
                if (!isBar(*next))
                    line.pushRight(std::move(box));
                box = BasicBox::create(std::u16string_view(u"||"), MatchfixNormLexicalClass);
            }
        }
        place += box->characterCount;
        passed.push_back(std::move(box));
    }
    line.pushRight(passed);
}

// The base and its scripts are looked at one by one. Meanwhile an empty base stands between them.
void Parser::takeOffBase(BoxSlot scripts, int place)
{
    const int end = place + StripPassThroughBoxes(scripts.get())->child(0)->characterCount;
    const int following = line.rightCount();
    int added = -scripts->characterCount;
    line.pushRight(std::move(scripts));
    SplitBoxRight(nullptr, 0, line, nullptr, TextSplit::Never, SplitOptions());
    for (int i = line.rightCount() - following; i-- > 0;)
        added += line.rightBox(i)->characterCount;
    moveCursor(end, added);
}

// A form may read its content in another way.
void Parser::takeSettingsOfForm(Box const* name)
{
    if (!name || !name->is(BoxTypeNumber::BasicBox))
        return;
    if (CellStyle* const style =
            GetCellServices().namedStyle(Place::current(), EncodeLinkText(name->characters()).c_str())) {
        const ParseSettings ofForm(style);
        settings.traditionalCalls = ofForm.traditionalCalls;
        settings.matchesDelimiters = ofForm.matchesDelimiters;
    }
}

LexicalClass const* Parser::classHere(Box const& box, LexicalClass const* info)
{
    if (info == OpenParenLexicalClass || info == CallParenLexicalClass)
        return settings.traditionalCalls && beginsCall() ? CallParenLexicalClass : OpenParenLexicalClass;
    if ((info == OpenBracketLexicalClass || info == CallBracketLexicalClass) && settings.traditionalCalls &&
        beginsConcentration())
        return OpenBracketLexicalClass;
    if (isNewline(info)) {
        const bool endsStatement = topInfo->type() == OperandToken && !isEnclosed(1) &&
                                   StripPassThroughBoxes(&box)->is(BoxTypeNumber::BasicBox);
        return endsStatement ? InvisibleStatementLexicalClass : NewlineLexicalClass;
    }
    if (isBar(info))
        return formOfBar(info);
    if (!info->next)
        return settings.traditionalCalls && !topInfo->expectsOperandAfter() // ~5 is no relation
                   ? ClassInBooks(SpaceClassOf(info))
                   : SpaceClassOf(info);
    if (IsPostfixOrInfix(info))
        return chooseEnding(info);
    if (settings.traditionalCalls && isSign(info) && endsWithActingSign())
        return info->type() == InfixToken ? info : info->next;
    // "x ++ y": the scanner knew which of the two it is.
    const bool isDecided = info->type() == PrefixToken && info->next->type() == PostfixToken;
    return isDecided ? info : LexicalFormBehind(topInfo, info);
}

// A token that may end an operand connects two when another one follows. Line breaks that end statements
// stand in between, others do not count.
LexicalClass const* Parser::chooseEnding(LexicalClass const* info)
{
    LexicalClass const* const infix = info->type() == InfixToken ? info : info->next;
    LexicalClass const* const postfix = infix->next;
    const bool passesNewlines = settings.keepsRows || isEnclosed(info->precedence);
    bool hasNewline = false;
    for (int i = 0; Box const* const box = line.rightBox(i); ++i) {
        LexicalClass const* const next = SpaceClassOf(LexicalClassOf(*box));
        if (next == NewlineLexicalClass) {
            if (!passesNewlines)
                return postfix;
            hasNewline = true;
        } else if (next->type() <= OperandToken) {
            // What was a statement of its own joins this one.
            if (hasNewline)
                OpenRowAt(line, i);
            // A structure that is being typed will be an operand.
            return next->type() <= OpeningToken || next->type() == OperandToken || next->pattern ? infix
                                                                                                 : postfix;
        }
    }
    return postfix;
}

// In traditional notation f(x) is a call, and f (x) a product.
bool Parser::beginsCall()
{
    reduceFor(CallParenLexicalClass);
    if (topInfo->type() != OperandToken || top <= 0 || !IsFunction(*line.leftBoxes()[std::size_t(top) - 1]))
        return false;
    const auto between = line.leftBoxes().subspan(std::size_t(top));
    return std::ranges::none_of(between, [](BoxSlot const& box) { return ContainsSpace(*box); });
}

static std::u16string_view nameInScripts(Box const& box)
{
    Box const& inner = *StripPassThroughBoxes(&box);
    return inner.is(BoxFlag::SubSuperscript) ? nameInScripts(*inner.child(0)) : inner.characters();
}

// In traditional notation k [X] is a product, too, and log[X] the logarithm of a concentration: what that is
// divided by belongs to it, as in log[A⁻]/[HA]. A small letter in there is a variable, as in ln[x]/x.
bool Parser::beginsConcentration()
{
    Box const* const substance = line.rightBox();
    if (!substance || LexicalClassOf(*substance)->type() != OperandToken)
        return false;
    if (!beginsCall())
        return true;
    const std::u16string_view name = nameInScripts(*substance);
    if (!line.rightBox(1) || LexicalClassOf(*line.rightBox(1)) != CloseBracketLexicalClass || name.empty() ||
        (name.size() == 1 && !IsASCIIUpperCase(name[0])))
        return false;
    const std::u16string_view word = nameInScripts(*line.leftBoxes()[std::size_t(top) - 1]);
    return word == u"ln" || word == u"log" || word == u"lg";
}

void Parser::act(BoxSlot&& box, LexicalClass const* info)
{
    switch (actionFor(topInfo->type(), info->type())) {
    case Action::Shift:
        enterForm(info);
        trimSpace(*box, info);
        push(std::move(box), info);
        break;
    case Action::ShiftSpace:
        shiftSpace(std::move(box), info);
        break;
    case Action::Connect:
        trimSpace(*box, info);
        reduceFor(info);
        push(std::move(box), info);
        break;
    case Action::End:
        trimSpace(*box, info);
        endOperand(std::move(box), info);
        break;
    case Action::Juxtapose:
        juxtapose(std::move(box), info);
        break;
    case Action::MissingOperand:
        connectWithoutOperand(std::move(box), info);
        break;
    case Action::Script:
        takeBase(std::move(box));
        break;
    case Action::Delimit:
        delimit(std::move(box), info);
        break;
    }
}

Parser::Bracket Parser::reduceFor(LexicalClass const* incoming)
{
    const bool closes = isClosing(incoming);
    const bool namesPattern = incoming == ColonLexicalClass && isSymbolOrPattern(topInfo);
    int precedence = namesPattern ? PatternColonPrecedence : leftPrecedence(incoming);
    // "\%" goes with the script before it, whatever that is part of.
    if (incoming == RawOtherscriptLexicalClass)
        precedence = OpenParenLexicalClass->precedence;

    bool isMismatched = false;
    while (!operators.empty()) {
        LexicalClass const* const info = operators.back().info;
        if (info->precedence < precedence)
            break;
        if (info->type() == MatchfixToken) {
            if (isKetEnd(incoming) && !settings.matchesDelimiters)
                return Bracket::Completed;
            reduceInnermost(top); // nobody has closed it
            continue;
        }
        if (info->precedence == precedence && !closes && info->group != LexicalGroup::Left)
            break;
        if (info->precedence == precedence && closes && !isMismatched) {
            if (!settings.matchesDelimiters || ClosingLexicalClass(info) == incoming)
                return Bracket::Completed;
            isMismatched = true;
        }
        reduceInnermost(top);
        if (incoming == RawOtherscriptLexicalClass && info->boxConstruct)
            precedence = incoming->precedence;
    }
    return isMismatched ? Bracket::Mismatched : Bracket::None;
}

// The innermost operator and its operands become one box, which ends at that place of the stack. Operators of
// the same precedence go together where that makes no difference: a + b - c.
void Parser::reduceInnermost(int end)
{
    const Operator innermost = operators.back();
    LexicalClass const* const info = innermost.info;
    const bool builds = (info->boxConstruct && buildsForms()) || info->pattern;
    int first = innermost.index;
    if (info->type() == InfixToken || info->type() == CallOpeningToken) {
        std::size_t count = operators.size() - 1;
        const auto isBelow = [&](auto test) { return count > 0 && test(operators[count - 1].info); };
        const auto chains = [info](LexicalClass const* below) {
            return below->type() > OpeningToken && leftPrecedence(below) == leftPrecedence(info);
        };
        const auto isTag = [info](LexicalClass const* below) {
            return below->group == LexicalGroup::ChainsWithSet && below->precedence == info->precedence;
        };
        if (info->group == LexicalGroup::None && !builds)
            while (isBelow(chains))
                --count;
        else if (isBelow(isTag))
            --count;
        first = skipSpace(count == 0 ? 0 : operators[count - 1].index + 1);
    }
    if (info->opens())
        end = stackSize();

    if (info == RawBoxLexicalClass && depth > 0 && depth % 2 == 1)
        --depth;
    else if (info == RawInterpretLexicalClass && buildsForms())
        depth -= 2;
    if (!builds) {
        foldRow(first, end);
        // A lone operator is none any more.
        if (!operators.empty() && operators.back().index == innermost.index)
            operators.pop_back();
        return;
    }

    const auto boxes = line.leftBoxes().subspan(std::size_t(first), std::size_t(end - first));
    int before = 0;
    for (BoxSlot const& box : boxes)
        before += box->characterCount;
    BoxSlot built = info->pattern ? BuildBoxFromPattern(info, boxes, innermost.index - first)
                                  : BuildActiveForm(info, boxes, innermost.index - first);
    const int change = built->characterCount - before;
    if (info->pattern)
        moveCursorBehind(end, before, change);
    else
        moveCursor(characters - 1, change);
    characters += change;
    fold(first, end, std::move(built));
}

// Linear syntax.

void Parser::enterForm(LexicalClass const* info)
{
    if (info == RawOpenLexicalClass && depth >= 0) {
        depth += 2;
    } else if (info == RawBoxLexicalClass && depth >= 0) {
        ++depth;
    } else if (info == RawInterpretLexicalClass && depth > int(LinearSyntax::Inert)) {
        Box const* const next = line.rightBox();
        if (next && LexicalClassOf(*next) == RawOpenLexicalClass)
            depth += 2;
    }
}

// A group within a form leaves only what is in it. The outermost one ends the form: the box is looked at
// again, together with what stands before it.
void Parser::dissolveGroup(int opening)
{
    const bool isMarked = opening > 0 && infoAt(opening - 1) == RawInterpretLexicalClass;
    const int marks = isMarked ? 2 : 1;
    std::vector<BoxSlot> group = takeStack(opening + 1 - marks);
    const std::span<BoxSlot> parts = std::span(group).subspan(std::size_t(marks));
    BoxSlot content = parts.empty() ? MakeEmptyOperand() : RowBox::create(parts, {});
    moveCursor(characters, -marks);
    moveCursor(characters, parts.empty() ? 1 : 0);
    moveCursor(characters + content->characterCount, -1);

    depth -= 2 * marks;
    if (depth > 0) {
        LexicalClass const* const info = LexicalClassOf(*content);
        push(std::move(content), info);
        return;
    }
    depth = int(isMarked ? LinearSyntax::InText : LinearSyntax::InGroup);
    line.pushRight(std::move(content));
    if (Box const* const before = line.leftBox()) {
        LexicalClass const* const info = LexicalClassOf(*before);
        if (info->implicit || info->next || info->type() == WhitespaceToken || SpaceClassOf(info) != info)
            line.pushRight(std::move(takeStack(stackSize() - 1).front()));
    }
}

std::vector<BoxSlot> Parser::takeStack(int first)
{
    const std::span<BoxSlot> boxes = line.leftBoxes().subspan(std::size_t(first));
    std::vector<BoxSlot> taken(std::make_move_iterator(boxes.begin()), std::make_move_iterator(boxes.end()));
    for (BoxSlot const& box : taken)
        characters -= box->characterCount;
    line.truncateLeft(first);
    forgetOperators(first);
    return taken;
}

// Everything on the stack from that place on is going.
void Parser::forgetOperators(int first)
{
    int below = std::min(top, first);
    while (!operators.empty() && operators.back().index >= first) {
        below = std::min(below, operators.back().below);
        operators.pop_back();
    }
    top = below;
    while (top > 0 && infoAt(top - 1)->type() > OperandToken)
        --top;
    topInfo = top > 0 ? infoAt(top - 1) : LineStartLexicalClass;
}

// Ends of operands.

void Parser::endOperand(BoxSlot&& box, LexicalClass const* info)
{
    const bool isBehindOperator = topInfo->type() == PrefixToken || topInfo->type() == InfixToken;
    if (isBehindOperator && topInfo->boxConstruct && buildsForms()) {
        if (!info->boxConstruct) {
            push(std::move(box), info);
            return;
        }
        if (top == stackSize())
            insert(MakeEmptyOperand());
    }
    // Behind space, or an operator that still waits, a structure begins empty.
    if (info->pattern && !endsWithOperand()) {
        int first = stackSize();
        if (isFraction(info) && top == first && isDifferential(top - 1))
            --first;
        push(std::move(box), info);
        buildPattern(first, info);
        return;
    }
    if (info == CloseBracketLexicalClass)
        info = closePart(box);

    const Bracket bracket = reduceFor(info);
    Operator const* const innermost = operators.empty() ? nullptr : &operators.back();
    if (bracket == Bracket::Completed && info == RawCloseLexicalClass && buildsForms()) {
        dissolveGroup(innermost->index);
        return;
    }
    // "a; b;" is one row.
    const bool repeats = innermost && info->type() == PostfixToken && innermost->info == info->next;
    int first = startOfOperand();
    if (bracket == Bracket::Completed)
        first = startOfBracket(*innermost);
    else if (isFraction(info))
        first = startOfNumerator(first);
    push(std::move(box), info);
    if (repeats)
        return;
    if (info->pattern)
        buildPattern(first, info);
    else
        foldRow(first, stackSize());
}

// The ∂ of ∂/∂t, and the d² of d²/dt², stand above the line by themselves.
bool Parser::isDifferential(int index) const
{
    if (index < 0)
        return false;
    Box const* sign = StripPassThroughBoxes(line.leftBoxes()[std::size_t(index)].get());
    if (sign->is(BoxTypeNumber::SuperscriptBox))
        sign = StripPassThroughBoxes(sign->child(0));
    return sign->characters() == u"d" || sign->characters() == u"\u2202";
}

// Formulas add and subtract operators such as ∇² and ∂ₓ by themselves: ∇² - V.
bool Parser::endsWithActingSign() const
{
    if (topInfo->type() != PrefixToken)
        return false;
    Box const* sign = StripPassThroughBoxes(line.leftBoxes()[std::size_t(top) - 1].get());
    while (sign->is(BoxFlag::Scripts))
        sign = StripPassThroughBoxes(sign->child(0));
    const std::u16string_view characters = sign->characters();
    return characters == u"\u2202" || characters == u"\u2207" || characters == u"\u2206";
}

// In d²x/dt² and d⟨X⟩/dt the differential goes along with what it is of.
int Parser::startOfNumerator(int operand) const
{
    if (operators.empty() || operators.back().info != ImplicitTimesLexicalClass)
        return operand;
    const int before = operators.back().index - 1;
    return isDifferential(before) ? before : operand;
}

// A call begins with its function.
int Parser::startOfBracket(Operator const& bracket) const
{
    if (bracket.info->type() != CallOpeningToken)
        return bracket.index;
    int function = bracket.index - 1;
    while (function >= 0 && infoAt(function)->type() > OperandToken)
        --function;
    return function >= 0 && infoAt(function)->type() >= PostfixToken ? function : bracket.index;
}

// Two brackets close a part that a single sign opened.
LexicalClass const* Parser::closePart(BoxSlot& box)
{
    const int opener = operators.empty() ? -1 : operators.back().opener;
    Box const* const next = line.rightBox();
    if (opener < 0 || operators[std::size_t(opener)].info != PartOpenLexicalClass || !next ||
        LexicalClassOf(*next) != CloseBracketLexicalClass)
        return CloseBracketLexicalClass;
    line.popRight();
    box = BasicBox::create(u"]]", PartCloseLexicalClass);
    return PartCloseLexicalClass;
}

// What the pattern makes may be part of something else than its operator was.
void Parser::buildPattern(int first, LexicalClass const* info)
{
    const int end = characters;
    std::vector<BoxSlot> boxes = takeStack(first);
    const int place = info->type() == PostfixToken || isClosing(info) ? int(boxes.size()) - 1 : 0;
    BoxSlot built = BuildBoxFromPattern(info, boxes, place);
    moveCursor(characters, characters + built->characterCount - end);
    line.pushRight(std::move(built));
}

// The same character opens and closes.
void Parser::delimit(BoxSlot&& box, LexicalClass const* info)
{
    const bool mayClose = isOpen(info);
    const bool isBehindOperand =
        StandSideBySide(topInfo->type(), OperandToken) || (mayClose && isBehindNamedSign());
    if (!isBehindOperand || !mayClose) {
        if (isBehindOperand)
            connectOperands();
        push(std::move(box), info);
        return;
    }
    while (operators.back().info != info)
        reduceInnermost(top);
    const int opening = operators.back().index;
    push(std::move(box), info);
    foldRow(opening, stackSize());
}

// The one that is open, with no bracket in between; null for none.
LexicalClass const* Parser::innermostBar() const
{
    const auto found = std::ranges::find_if(operators.rbegin(), operators.rend(), [](Operator const& each) {
        return each.info->type() == MatchfixToken || each.info->opens();
    });
    return found != operators.rend() && found->info->type() == MatchfixToken ? found->info : nullptr;
}

// Of three bars the last two are a norm where their partners are: |||x||-||y|||.
bool Parser::isBarBeforeNorm(Box const& box) const
{
    if (box.characters() != u"||" || !line.rightBox() || line.rightBox()->characters() != u"|")
        return false;
    if (StandSideBySide(topInfo->type(), OperandToken))
        return innermostBar() == MatchfixBarLexicalClass;
    int level = 0;
    for (int i = 1; Box const* const next = line.rightBox(i); ++i) {
        LexicalClass const* const info = LexicalClassOf(*next);
        level += int(info->opens()) - int(info->type() == ClosingToken);
        if (level < 0 || (level == 0 && isBar(info)))
            return level == 0 && next->characters() == u"||";
    }
    return false;
}

// The ∼ of |X/∼| is all that the bar behind it can end.
bool Parser::isBehindNamedSign() const
{
    if (topInfo->type() != InfixToken)
        return false;
    int index = top - 2;
    while (index >= 0 && infoAt(index)->type() > OperandToken)
        --index;
    Box const* last = index >= 0 ? line.leftBoxes()[std::size_t(index)].get() : nullptr;
    while (last && IsParsedRow(*last))
        last = last->child(last->childCount() - 1);
    return last && LexicalClassOf(*last)->type() == InfixToken;
}

// A bar with scripts behind an operand, as in f|_A, that closes no other one.
bool Parser::isRestriction(Box const& box) const
{
    Box const* const scripts = StripPassThroughBoxes(&box);
    return scripts->is(BoxFlag::SubSuperscript) && scripts->child(0)->characters() == u"|" &&
           StandSideBySide(topInfo->type(), OperandToken) && restricts(*scripts, MatchfixBarLexicalClass);
}

// In |f|_A| the last bar closes the first one. A power is that of |x|.
bool Parser::restricts(Box const& scripts, LexicalClass const* bar) const
{
    const int open = countOpen(bar);
    return open == 0 || (open == 1 && !scripts.is(BoxTypeNumber::SuperscriptBox) && isLastBarNext());
}

// With nothing behind it that it could begin.
bool Parser::isLastBarNext() const
{
    int next = 0;
    const auto skip = [&](auto const& test) {
        while (line.rightBox(next) && test(LexicalClassOf(*line.rightBox(next))))
            ++next;
    };
    skip([](LexicalClass const* info) { return info->type() == ScriptBaseToken; });
    if (!line.rightBox(next) || line.rightBox(next)->characters() != u"|")
        return false;
    ++next;
    skip([](LexicalClass const* info) { return info == ImplicitTimesLexicalClass; });
    return !line.rightBox(next) || !beginsOperand(LexicalClassOf(*line.rightBox(next)));
}

// What was |f|_A before the last bar came.
bool Parser::holdsRestriction(Box const& box) const
{
    Box const* const scripts = StripPassThroughBoxes(&box);
    if (!scripts->is(BoxFlag::SubSuperscript))
        return false;
    Box const* const base = StripPassThroughBoxes(scripts->child(0));
    if (base->is(BoxFlag::SubSuperscript))
        return holdsRestriction(*base);
    return IsParsedRow(*base) && LexicalClassOf(*base->child(0)) == MatchfixBarLexicalClass &&
           !isOpen(MatchfixBarLexicalClass) && !scripts->is(BoxTypeNumber::SuperscriptBox) && isLastBarNext();
}

// As in |x||y| and ||x|-|y||.
bool Parser::isTwoBars(Box const& box) const
{
    if (box.characters() != u"||")
        return false;
    if (!StandSideBySide(topInfo->type(), OperandToken))
        return closeOneByOne();
    LexicalClass const* const around = innermostBar();
    const bool opens =
        around != MatchfixNormLexicalClass && endsNextOperand(MatchfixBarLexicalClass) && closeOneByOne();
    return around == MatchfixBarLexicalClass || opens;
}

// Whether two bars that open here are closed on this level, and not both by the first sign that closes any.
bool Parser::closeOneByOne() const
{
    int level = 0, open = 2, openWithin = 0;
    LexicalClass const* last = MatchfixBarLexicalClass;
    for (int i = 0; Box const* const box = line.rightBox(i); ++i) {
        LexicalClass const* const info = LexicalClassOf(*box);
        level += int(info->opens()) - int(info->type() == ClosingToken);
        if (level < 0)
            return false;
        if (level > 0 || info->type() == WhitespaceToken || info == ImplicitTimesLexicalClass)
            continue;
        if (!isBar(info)) {
            last = formInBars(last, info);
            continue;
        }
        const int bars = box->characterCount;
        if (!StandSideBySide(last->type(), OperandToken)) {
            openWithin += bars;
            continue;
        }
        const int closed = bars - std::min(bars, openWithin);
        if (closed >= open)
            return open == 1;
        open -= closed;
        openWithin -= bars - closed;
    }
    return false;
}

// How many such delimiters wait for their partners, with no bracket in between.
int Parser::countOpen(LexicalClass const* delimiter) const
{
    int count = 0;
    for (auto each = operators.rbegin(); each != operators.rend(); ++each) {
        if (each->info != delimiter && each->info->opens())
            break;
        count += int(each->info == delimiter);
    }
    return count;
}

// A bar behind an operand closes, stands between alternatives, or opens, as in 2|x|. None opens with scripts.
LexicalClass const* Parser::formOfBar(LexicalClass const* bar) const
{
    LexicalClass const* const delimiter = bar->type() == MatchfixToken ? bar : bar->next;
    LexicalClass const* const infix = delimiter->next;
    Box const* const next = line.rightBox();
    const bool hasScripts = next && LexicalClassOf(*next)->type() == ScriptBaseToken;
    const bool isInfix = infix && StandSideBySide(topInfo->type(), OperandToken) &&
                         (hasScripts ? restricts(*StripPassThroughBoxes(next), delimiter)
                                     : !isOpen(delimiter) && !endsNextOperand(delimiter) && !opensKet());
    return isInfix ? infix : delimiter;
}

// As in c|ψ⟩, but not in ⟨φ|ψ⟩.
bool Parser::opensKet() const
{
    const auto opens = [](Operator const& each) { return each.info->opens(); };
    const auto around = std::ranges::find_if(operators.rbegin(), operators.rend(), opens);
    if (settings.matchesDelimiters ||
        (around != operators.rend() && isKetEnd(ClosingLexicalClass(around->info))))
        return false;
    int level = 0;
    for (int i = 0; Box const* const box = line.rightBox(i); ++i) {
        LexicalClass const* const info = LexicalClassOf(*box);
        level += int(info->opens()) - int(info->type() == ClosingToken);
        if (level < 0)
            return isKetEnd(info);
    }
    return false;
}

// Whether the next one on this level stands right behind an operand, and before none.
bool Parser::endsNextOperand(LexicalClass const* delimiter) const
{
    int level = 0;
    bool isBehindSpace = false, isOtherOpen = false;
    LexicalClass const* last = delimiter;
    for (int i = 0; Box const* const box = line.rightBox(i); ++i) {
        LexicalClass const* const info = LexicalClassOf(tokenAhead(*box));
        level += int(info->opens()) - int(info->type() == ClosingToken);
        if (level == 0 && (info == delimiter || info == delimiter->next)) {
            const bool opens = last->expectsOperandAfter();
            if (std::exchange(isOtherOpen, opens) || opens)
                continue;
            Box const* const next = &tokenAhead(*box) == box ? line.rightBox(i + 1) : nullptr;
            return !isBehindSpace && !(next && beginsOperand(LexicalClassOf(*next)) && !beginsWithBar(*next));
        }
        const bool isWeaker = info->type() == InfixToken && info->precedence < delimiter->next->precedence;
        if (level < 0 || (level == 0 && isWeaker))
            return false;
        isBehindSpace = info->type() == WhitespaceToken;
        if (!isBehindSpace)
            last = formInBars(last, info);
    }
    return false;
}

// Operands.

void Parser::insert(BoxSlot&& box)
{
    moveCursor(characters, box->characterCount);
    LexicalClass const* const info = LexicalClassOf(*box);
    push(std::move(box), info);
}

void Parser::juxtapose(BoxSlot&& box, LexicalClass const* info)
{
    if (buildsForms()) {
        // The form before it may be complete, and then belong together with this in another way.
        const int before = top;
        reduceFor(ImplicitTimesLexicalClass);
        if (top != before) {
            line.pushRight(std::move(box));
            return;
        }
    }
    enterForm(info);
    const bool isUnknown =
        topInfo == DefaultLexicalClass && isUndividedText(*line.leftBoxes()[std::size_t(top) - 1]);
    if (info != CommentOpenLexicalClass && !isUnknown)
        connectOperands();
    push(std::move(box), info);
}

// Puts an operator between the operand on the stack and the next one: the white space there, or an invisible
// sign.
void Parser::connectOperands()
{
    if (top == stackSize()) {
        BoxSlot times = WrapLike(MakeImplicitTimes(), *line.leftBox());
        reduceFor(ImplicitTimesLexicalClass);
        insert(std::move(times));
        return;
    }
    // Of several spaces a line break counts, else the last one.
    int place = stackSize() - 1;
    while (place > top && !isNewline(infoAt(place)))
        --place;
    if (!isNewline(infoAt(place)))
        place = stackSize() - 1;
    std::vector<BoxSlot> spaces = takeStack(place);
    LexicalClass const* const info = LexicalClassOf(*spaces.front());
    LexicalClass const* const sign =
        isNewline(info) && classHere(*spaces.front(), info) == InvisibleStatementLexicalClass
            ? InvisibleStatementLexicalClass
            : InvisibleProductFor(SpaceClassOf(info));
    reduceFor(sign);
    if (settings.collapsesWhitespace && depth < 0 && !isNewline(info) && isBlank(*spaces.front())) {
        moveCursor(characters, 1 - spaces.front()->characterCount);
        spaces.front() = MakeSpaceToken();
    }
    push(std::move(spaces.front()), sign);
    for (BoxSlot& space : std::span(spaces).subspan(1)) {
        LexicalClass const* const spaceInfo = SpaceClassOf(LexicalClassOf(*space));
        push(std::move(space), spaceInfo);
    }
}

void Parser::connectWithoutOperand(BoxSlot&& box, LexicalClass const* info)
{
    // "a; , b": the semicolon ends something after all.
    const bool canEnd =
        topInfo->type() == InfixToken && IsPostfixOrInfix(topInfo) && info != SemicolonLexicalClass;
    if (canEnd && top > 1 && infoAt(top - 2)->type() >= PostfixToken) {
        SetLexicalClass(line.leftBoxes()[std::size_t(top) - 1], topInfo->next);
        topInfo = topInfo->next;
        operators.pop_back();
        act(std::move(box), info);
        return;
    }
    const bool isWeaker = !topInfo->boxConstruct || topInfo->precedence < info->precedence;
    if (!isWeaker && !info->boxConstruct) {
        push(std::move(box), DefaultLexicalClass);
        return;
    }
    if (topInfo->boxConstruct && info->boxConstruct && buildsForms())
        insert(MakeEmptyOperand());
    reduceFor(info);
    push(std::move(box), info);
}

// What the operator that the scripts were typed with would take: all of f@x. Signs have scripts too.
int Parser::startOfBase(BoxTypeNumber scripts)
{
    if (StandSideBySide(topInfo->type(), OperandToken))
        reduceFor(TemplateClassOf(scripts));
    const bool isAtStart = top == 0 || topInfo->opens() || topInfo == CommaLexicalClass;
    return isAtStart ? stackSize() : top - 1;
}

// A script without a base takes what stands before it.
void Parser::takeBase(BoxSlot script)
{
    Box* target = StripPassThroughBoxes(script.get());
    if (target->childCount() == 0) {
        push(std::move(script), ScriptBaseLexicalClass);
        return;
    }
    // Of scripts on scripts it is the innermost that lack it.
    while (StripPassThroughBoxes(target->child(0))->childCount() > 0)
        target = StripPassThroughBoxes(target->child(0));
    if (buildsForms() && topInfo->boxConstruct && topInfo->type() < PostfixToken)
        insert(MakeEmptyOperand());
    std::vector<BoxSlot> base = takeStack(startOfBase(target->typeNumber()));
    int baseLength = 0;
    for (BoxSlot const& box : base)
        baseLength += box->characterCount;
    const int charactersBefore = script->characterCount + baseLength;
    target->setChild(0, base.empty() ? MakeEmptyOperand() : RowBox::create(base, {}));
    BoxChildrenChanged(target);
    // What goes is the empty base, behind the new one.
    moveCursor(characters + baseLength, script->characterCount - charactersBefore);
    LexicalClass const* const info = LexicalClassOf(*script);
    if (!isRestriction(*script)) {
        push(std::move(script), info);
        return;
    }
    // Without its scripts the bar has connected more than it restricts.
    line.pushRight(std::move(script));
    std::vector<BoxSlot> operand = takeStack(top - 1);
    line.pushRight(operand);
    OpenFirstRow(line);
}

// White space.

void Parser::shiftSpace(BoxSlot&& box, LexicalClass const* info)
{
    if (settings.collapsesWhitespace && depth < 0) {
        if (settings.indentsNewlines && box->characters() == u"\n" && box->is(BoxTypeNumber::BasicBox))
            static_cast<BasicBox&>(*box).setCharacters({&IndentingNewlineCharacter, 1});
        // One space is enough, and a line break is one.
        if (isBlank(*box) && top < stackSize() && info != NewlineLexicalClass &&
            LexicalClassOf(*line.leftBox()) == NewlineLexicalClass) {
            moveCursor(characters, -box->characterCount);
            return;
        }
        trimSpace(*box, info);
    }
    // Of several line breaks the last one ends the statement.
    if (topInfo == InvisibleStatementLexicalClass && info == NewlineLexicalClass) {
        const Operator statement = operators.back();
        SetLexicalClass(line.leftBoxes()[std::size_t(statement.index)], NewlineLexicalClass);
        operators.pop_back();
        top = statement.below;
        topInfo = top > 0 ? infoAt(top - 1) : LineStartLexicalClass;
        info = InvisibleStatementLexicalClass;
    }
    push(std::move(box), info);
}

// Takes away the space before the next token where it means nothing. Lines stay as they were written.
void Parser::trimSpace(Box const& next, LexicalClass const* info)
{
    if (!settings.collapsesWhitespace || depth >= 0 || top == stackSize() || !isBlank(*line.leftBox()))
        return;
    const std::u16string_view before =
        top > 0 ? line.leftBoxes()[std::size_t(top) - 1]->characters() : std::u16string_view();
    // 1` +2 is a sum, 1`+2 a number.
    const bool keepsApart =
        before == u"\\" || (topInfo == MarkedNumberLexicalClass && before.ends_with(u'`') &&
                            (info == NumberLexicalClass || info == PlusMinusLexicalClass ||
                             next.characters().starts_with(u'-')));
    if (isNewline(LexicalClassOf(*line.leftBox())) || keepsApart)
        return;
    BoxSlot const space = std::move(takeStack(stackSize() - 1).front());
    moveCursor(characters, -space->characterCount);
}

BoxSlot Parser::finish()
{
    while (!operators.empty())
        reduceInnermost(stackSize());
    if (stackSize() == 0)
        insert(MakeEmptyOperand());
    foldRow(0, stackSize());
    return line.popLeft();
}

}

ParseSettings::ParseSettings(CellStyle* style) : style(style)
{
    if (!style)
        return;
    traditionalCalls = GetCellStyleBool(style, StyleOption::TraditionalFunctionNotation);
    matchesDelimiters = GetCellStyleBool(style, StyleOption::DelimiterMatching);
    indentsNewlines = GetCellStyleKeyword<Decision>(style, StyleOption::AutoIndent) == Decision::Automatic;
}

BoxSlot Parse(SplitLine& line, ParseSettings const& settings, int* cursor)
{
    return Parser(line, settings, cursor).parse();
}
