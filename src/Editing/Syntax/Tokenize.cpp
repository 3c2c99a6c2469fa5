#include "Editing/Syntax/Tokenize.h"

#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Tokens/TextBox.h"
#include "Boxes/Wrappers/WrapperSpreading.h"
#include "Editing/Actions/Templates.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/Syntax/Abbreviations.h"
#include "Editing/Syntax/LexicalClasses.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/Parse.h"
#include "Editing/Syntax/ParseForms.h"
#include "Editing/Syntax/TokenWindow.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>

namespace {

constexpr int TokensOnLeft = 3;
constexpr int TokensOnRight = 4;

bool isSpace(LexicalClass const* info)
{
    return SpaceClassOf(info)->type() == WhitespaceToken;
}

bool expectsSpecial(LexicalClass const* previous)
{
    return previous->scanMode == LexicalScan::FileName || previous->scanMode == LexicalScan::RestOfLine;
}

// As it is scanned within a string.
bool isUnmarked(Box const& number)
{
    const std::u16string_view digits = number.characters();
    return digits.find(u'`') != digits.npos || digits.find(u"*^") != digits.npos;
}

// What the scanner found, before the parser chose between the forms of the class.
LexicalClass const* scannedClass(LexicalClass const* info)
{
    return IsPostfixOrInfix(info) && info->type() == PostfixToken ? info->next : SpaceClassOf(info);
}

// A row goes on as its last token does.
LexicalClass const* classAtEnd(Box const& box)
{
    Box const* last = &box;
    while (last->is(BoxTypeNumber::RowBox) && last->childCount() > 0)
        last = last->children().back().get();
    return LexicalClassOf(*last);
}

bool holdsCommentMark(Box const& box)
{
    if (box.is(BoxTypeNumber::BasicBox)) {
        LexicalClass const* const info = LexicalClassOf(box);
        return info == CommentOpenLexicalClass || info == CommentCloseLexicalClass;
    }
    if (box.is(BoxTypeNumber::TextBox) && box.childCount() == 0)
        return box.characters().find(u"*)") != std::u16string_view::npos;
    const bool isOpen =
        box.is(BoxFlag::Spreadable) ||
        (box.is(BoxFlag::Row) && static_cast<RowBox const&>(box).rowKind() != RowKind::Comment);
    return isOpen && std::ranges::any_of(box.children(), [](BoxSlot const& child) {
               return child && holdsCommentMark(*child);
           });
}

bool holdsStringMark(Box const& box)
{
    LexicalClass const* const info = LexicalClassOf(box);
    return box.is(BoxTypeNumber::TextBox) || info == DoubleQuoteLexicalClass ||
           info == AliasDelimiterLexicalClass ||
           std::ranges::any_of(box.children(),
                               [](BoxSlot const& child) { return child && holdsStringMark(*child); });
}

// Scripts keep their base, as long as no string begins or ends in it: the text may become code again.
bool staysWholeInString(Box const& box)
{
    Box const* const scripts = StripPassThroughBoxes(&box);
    if (!scripts->is(BoxFlag::SubSuperscript) || !scripts->child(0) ||
        SpaceClassOf(scripts->child(0)->getLexicalClass()) == ScriptBaseLexicalClass)
        return false;
    return !holdsStringMark(*scripts->child(0));
}

// The tokens around the seam go through a window, and come out on the left part. Then whatever follows is
// looked at, for as long as the change may matter there.
class SeamScanner
{
public:
    SeamScanner(SplitLine& left, SplitLine& right, Retokenizing& work)
        : left(left), right(right), work(work), placed(work.leftCount), caret(work.leftCount + work.cursor)
    {}

    void run();

private:
    struct OpenString
    {
        int start = -1; // on the left part
        Unicode quote = 0;
        bool isInComment = false;
    };

    bool isToken(Box const& box) const
    {
        return !(work.isText && box.is(BoxFlag::PassThrough)) && TokenWindow::isToken(box);
    }
    bool isImplicit(Box const& box) const { return isToken(box) && LexicalClassOf(box)->implicit; }
    void takeFromLeft();
    void readLeft();
    void takeFromRight();
    void resolveEscapes();
    LexicalClass const* pull();
    LexicalClass const* pullOpening();
    void openFirst(bool opensTexts);
    bool pullCharacters(std::size_t count);

    bool goOn();
    int settledCount() const;
    bool isSettledToken(Box const& token, LexicalClass const* info, LexicalClass const* before,
                        int openComments) const;

    LexedToken scan();
    void place(LexedToken token);
    void buildInString(LexicalClass const* info);
    void pass();
    void push(BoxSlot box, LexicalClass const* info);
    // A token that has come to the end of the left part, or stands there.
    void note(Box const& box, LexicalClass const* info, int index);
    void joinScripts(int& end);
    void closeString(int end);
    bool isInString() const { return string.start >= 0; }
    void dropCharacters(int position, int count)
    {
        if (caret > position)
            caret -= std::min(count, caret - position);
    }

    bool replaceAbbreviation(LexedToken const& token);
    bool replaceAlias(std::u16string_view name);
    void putIn(BoxSlot replacement, std::size_t length);
    void selectPlaceholder(SplicedRegion const& region, int start);

    SplitLine& left;
    SplitLine& right;
    Retokenizing& work;
    TokenWindow window;
    LexicalClass const* previous = LineStartLexicalClass;
    OpenString string;
    int comments = 0;      // open ones
    int aliasStart = -1;   // in characters: the mark that waits for the other one
    bool isSettled = true; // the last token stood there before
    int placed;            // characters on the left part
    int unchanged = 0;     // boxes on it, from the start of the line
    int caret;             // from the start of the line
};

void SeamScanner::run()
{
    unchanged = left.leftCount();
    takeFromLeft();
    readLeft();
    takeFromRight();
    resolveEscapes();
    while (!window.isEmpty() || goOn()) {
        LexedToken token = scan();
        if (replaceAbbreviation(token))
            return;
        if (token.info == AliasTextLexicalClass)
            token = LexToken(previous, window.rest(), work.style);
        place(token);
    }
    while (left.leftCount() > unchanged) {
        placed -= left.leftBox()->characterCount;
        right.pushRight(left.popLeft());
    }
    work.leftCount = placed;
    work.cursor = caret - placed;
}

// The last tokens, and as many more as it takes to an alias that may end here.
void SeamScanner::takeFromLeft()
{
    int count = 0;
    int characters = 0;
    for (int tokens = 0; Box const* const box = left.leftBox(count); ++count) {
        if (tokens == TokensOnLeft || !isToken(*box))
            break;
        tokens += int(!isSpace(LexicalClassOf(*box)) && !isImplicit(*box));
        characters += box->characterCount;
    }
    for (int i = count; characters <= LongestShortNameLength(); ++i) {
        Box const* const box = left.leftBox(i);
        if (!box || !isToken(*box))
            break;
        characters += box->characterCount;
        if (LexicalClassOf(*box) == AliasDelimiterLexicalClass)
            count = i + 1;
    }

    const int rest = left.leftCount() - count;
    for (BoxSlot& box : left.leftBoxes().subspan(std::size_t(rest))) {
        placed -= box->characterCount;
        if (isImplicit(*box)) {
            dropCharacters(placed + int(window.rest().size()), box->characterCount);
            unchanged = std::min(unchanged, rest);
        } else {
            window.append(std::move(box));
        }
    }
    left.truncateLeft(rest);
}

// What is open there.
void SeamScanner::readLeft()
{
    for (int i = 0; i < left.leftCount(); ++i) {
        const int before = left.leftCount();
        Box const& box = *left.leftBoxes()[std::size_t(i)];
        note(box, LexicalClassOf(box), i);
        i -= before - left.leftCount();
    }
    aliasStart = -1; // too far away
}

void SeamScanner::takeFromRight()
{
    LexicalClass const* info = nullptr;
    for (int wanted = TokensOnRight; wanted > 0; wanted -= int(!isSpace(info))) {
        // The digits of a number in another base stand behind two of these.
        info = info == PowerLexicalClass ? pullOpening() : pull();
        if (!info)
            return;
        wanted += 2 * int(info == PowerLexicalClass);
    }
}

void SeamScanner::resolveEscapes()
{
    if (work.style && !GetCellStyleBool(work.style, StyleOption::ShowSpecialCharacters))
        return;
    int place = caret - placed;
    window.resolveEscapes(place);
    caret = placed + place;
}

// Takes the next token into the window. Null when there is none.
LexicalClass const* SeamScanner::pull()
{
    while (Box const* const box = right.rightBox()) {
        if (!isToken(*box))
            return nullptr;
        LexicalClass const* const info = LexicalClassOf(*box);
        BoxSlot token = right.popRight();
        if (!info->implicit) {
            window.append(std::move(token));
            return info;
        }
        dropCharacters(placed + int(window.rest().size()), token->characterCount);
    }
    return nullptr;
}

// The same when the token is the first one in a row.
LexicalClass const* SeamScanner::pullOpening()
{
    if (LexicalClass const* const info = pull())
        return info;
    if (right.rightCount() == 0 || work.isText)
        return nullptr;
    Box const& first = *right.rightBox();
    // A string in a comment ends it only by what stands in it.
    const bool opensTexts =
        isInString() || (comments > 0 && holdsCommentMark(first)) || expectsSpecial(previous);
    if (opensTexts && first.is(BoxTypeNumber::TextBox) && first.childCount() == 0)
        right.pushRight(BasicBox::createPlain(right.popRight()->characters(), DefaultLexicalClass));
    else
        openFirst(opensTexts);
    return pull();
}

// Scripts that lose their base stand at an empty one, which counts too.
void SeamScanner::openFirst(bool opensTexts)
{
    const int end = placed + int(window.rest().size()) + right.rightBox()->characterCount;
    const int following = right.rightCount() - 1;
    SplitBoxRight(nullptr, 0, right, nullptr, opensTexts ? TextSplit::Always : TextSplit::Never,
                  SplitOptions());
    const int count = right.rightCount() - following;
    if (count == 0)
        return;
    int newEnd = placed + int(window.rest().size());
    for (int i = 0; i < count; ++i)
        newEnd += right.rightBox(i)->characterCount;
    if (caret > newEnd - right.rightBox(count - 1)->characterCount)
        caret += newEnd - end;
}

bool SeamScanner::pullCharacters(std::size_t count)
{
    const std::size_t before = window.rest().size();
    while (window.rest().size() < before + count && pullOpening()) {
    }
    return window.rest().size() > before;
}

// Behind the window, the scanner looks again only where it would now find something else. False when nothing
// is left to do.
bool SeamScanner::goOn()
{
    window.clear();
    while (right.rightCount() > 0) {
        if (isSettled) {
            int count = settledCount();
            if (count == right.rightCount() && !isInString())
                return false;
            for (; count > 0; --count)
                pass();
        }
        Box const* const next = right.rightBox();
        const bool isText = next && isInString() && staysWholeInString(*next);
        if (!isText && pullOpening())
            return true;
        if (right.rightCount() > 0)
            pass();
        isSettled = true;
    }
    if (isInString() && !work.goesOn)
        closeString(left.leftCount());
    return false;
}

int SeamScanner::settledCount() const
{
    LexicalClass const* before = previous;
    int openComments = comments;
    int count = 0;
    for (; Box const* const box = right.rightBox(count); ++count) {
        Box const& content = *StripPassThroughBoxes(box);
        if (!content.is(BoxTypeNumber::BasicBox)) {
            const bool mayBeSpecial = openComments == 0 && expectsSpecial(before) && content.is(BoxFlag::Row);
            if (isInString() || mayBeSpecial || (openComments > 0 && holdsCommentMark(*box)))
                break;
            before = DefaultLexicalClass;
            continue;
        }
        LexicalClass const* const info = LexicalClassOf(content);
        if (!isSettledToken(content, info, before, openComments))
            break;
        if (!isInString())
            openComments += int(info == CommentOpenLexicalClass) -
                            int(info == CommentCloseLexicalClass && openComments > 0);
        before = PreviousClassBehind(before, scannedClass(info));
    }
    return count;
}

// Whether the token would be the same now that this stands before it.
bool SeamScanner::isSettledToken(Box const& token, LexicalClass const* info, LexicalClass const* before,
                                 int openComments) const
{
    if (info->implicit || info == DoubleQuoteLexicalClass || info == DefaultLexicalClass)
        return false;
    if (isInString())
        return info != MarkedNumberLexicalClass && !IsSpecialToken(info) &&
               !(string.isInComment && info == CommentCloseLexicalClass);
    // "?" takes the rest of the line only where it begins an operand.
    if ((info == NumberLexicalClass && isUnmarked(token)) ||
        (info->next && info->next->scanMode != info->scanMode))
        return false;
    const bool isExpected = openComments == 0 && expectsSpecial(before);
    return isSpace(info) || IsSpecialToken(info) == isExpected;
}

LexedToken SeamScanner::scan()
{
    const bool isQuoted = isInString() || comments > 0;
    for (bool hasMore = right.rightCount() > 0;;) {
        const std::size_t length = window.rest().size();
        LexedToken token = LexTokenInText(previous, window.rest(), work.style, isQuoted, hasMore);
        if (token.info == MarkedNumberLexicalClass)
            token.length = window.lengthUpToSign(token.length);
        else if (token.info == SymbolLexicalClass)
            token.length = window.lengthUpToUnknownName(token.length);
        // What ends with the window may go on behind it, unless it stood there before.
        const bool mayGoOn = token.info == UndefinedLexicalClass ||
                             (std::size_t(token.length) == length && !window.holdsNext(token));
        if (!mayGoOn || !hasMore)
            return token;
        hasMore = pullCharacters(length);
    }
}

void SeamScanner::place(LexedToken token)
{
    // No token of code has to stay together there.
    if (isInString()) {
        token.length = window.lengthInOneStyle(token.length);
        if (token.info == MarkedNumberLexicalClass)
            token.info = NumberLexicalClass;
    }
    // Only a string that was opened in a comment ends with it.
    if (isInString() && string.isInComment && token.info == CommentCloseLexicalClass)
        closeString(left.leftCount());
    isSettled = window.holdsNext(token);
    if (!isSettled)
        unchanged = std::min(unchanged, left.leftCount());
    BoxSlot box = window.take(token);
    // Whoever meets it next expects what it says.
    if (LexicalClassOf(*box)->scanMode != token.info->scanMode)
        SetLexicalClass(box, token.info);
    push(std::move(box), token.info);
    if (isInString() && token.info->pattern)
        buildInString(token.info);
}

// No parser looks at what is in quotes.
void SeamScanner::buildInString(LexicalClass const* info)
{
    const int place = left.leftCount() - 1;
    const int first = std::max(info->type() == PrefixToken ? place : place - 1, string.start + 1);
    const std::span<BoxSlot> boxes = left.leftBoxes().subspan(std::size_t(first));
    int change = 0;
    for (BoxSlot const& box : boxes)
        change -= box->characterCount;
    BoxSlot built = BuildBoxFromPattern(info, boxes, place - first);
    change += built->characterCount;
    if (caret >= placed)
        caret += change;
    placed += change;
    left.foldLeft(first, left.leftCount(), std::move(built));
    unchanged = std::min(unchanged, first);
}

void SeamScanner::pass()
{
    LexicalClass const* const info = LexicalClassOf(*right.rightBox());
    if (isImplicit(*right.rightBox()))
        dropCharacters(placed, right.popRight()->characterCount);
    else
        push(right.popRight(), info);
}

void SeamScanner::push(BoxSlot box, LexicalClass const* info)
{
    placed += box->characterCount;
    left.pushLeft(std::move(box));
    note(*left.leftBox(), info, left.leftCount() - 1);
}

void SeamScanner::note(Box const& box, LexicalClass const* info, int index)
{
    Box const& content = *StripPassThroughBoxes(&box);
    if (!content.is(BoxTypeNumber::BasicBox)) {
        info = classAtEnd(content);
    } else if (info == DoubleQuoteLexicalClass) {
        const Unicode quote = content.characters().front();
        if (isInString() && (string.quote == quote || string.quote == u'"')) {
            // The end of a string that was shown without its quotes: now it is typed text.
            if (string.quote != quote)
                static_cast<BasicBox&>(*StripPassThroughBoxes(left.leftBoxes()[std::size_t(index)].get()))
                    .setCharacters(u"\"");
            return closeString(index + 1);
        }
        if (!isInString())
            string = {index, quote, comments > 0};
    } else if (info == AliasDelimiterLexicalClass) {
        aliasStart = aliasStart < 0 ? placed : -1;
    } else if (!isInString()) {
        comments +=
            int(info == CommentOpenLexicalClass) - int(info == CommentCloseLexicalClass && comments > 0);
    }
    previous = PreviousClassBehind(previous, scannedClass(info));
}

// Scripts may be the base of others: the innermost ones have what stands in the line.
Box* innermostScripts(Box* box)
{
    Box* scripts = StripPassThroughBoxes(box);
    while (scripts->is(BoxFlag::SubSuperscript) && scripts->child(0)) {
        Box* const base = StripPassThroughBoxes(scripts->child(0));
        if (!base->is(BoxFlag::SubSuperscript))
            break;
        scripts = base;
    }
    return scripts;
}

// Scripts that have lost their base take what stands before them, as they do in formulas.
void SeamScanner::joinScripts(int& end)
{
    int place = placed;
    for (int i = left.leftCount(); --i > string.start;) {
        BoxSlot& box = left.leftBoxes()[std::size_t(i)];
        place -= box->characterCount;
        Box* const scripts = innermostScripts(box.get());
        if (i >= end || !scripts->is(BoxFlag::SubSuperscript) || !scripts->child(0) ||
            SpaceClassOf(scripts->child(0)->getLexicalClass()) != ScriptBaseLexicalClass)
            continue;
        const int length = scripts->child(0)->characterCount;
        BoxSlot& before = left.leftBoxes()[std::size_t(i) - 1];
        const bool hasBase = i - 1 > string.start && !isSpace(LexicalClassOf(*before));
        scripts->setChild(0, hasBase ? std::move(before) : MakePlaceholderToken());
        BoxChildrenChanged(scripts);
        if (!hasBase)
            continue;
        dropCharacters(place, length);
        placed -= length;
        place -= scripts->child(0)->characterCount;
        left.foldLeft(i - 1, i + 1, std::move(box));
        --i;
        --end;
    }
}

// A quote is written where the string stands, wherever it was moved to, and alone it is nothing but itself.
void dropWrappers(BoxSlot& quote, bool isAlone)
{
    if (StripPassThroughBoxes(quote.get())->getLexicalClass() != DoubleQuoteLexicalClass)
        return;
    while (isAlone ? quote->is(BoxFlag::PassThrough) : quote->is(BoxTypeNumber::AdjustmentBox))
        quote = TakeOnlyChild(std::move(quote));
}

// The boxes from the opening quote on become one.
void SeamScanner::closeString(int end)
{
    joinScripts(end);
    const auto start = std::size_t(string.start);
    BoxSlot box = TextBox::create(left.leftBoxes().subspan(start, std::size_t(end) - start), {});
    GatherWrappers(box); // the style around the string, which was taken apart with it
    if (box->is(BoxTypeNumber::TextBox)) {
        const bool isAlone = box->childCount() == 1;
        dropWrappers(box->children().front(), isAlone);
        dropWrappers(box->children().back(), isAlone);
        box->recomputeMarks();
    }
    previous = LexicalClassOf(*box);
    left.foldLeft(string.start, end, std::move(box));
    unchanged = std::min(unchanged, string.start);
    string = {};
}

// Abbreviations.

bool SeamScanner::replaceAbbreviation(LexedToken const& token)
{
    const std::u16string_view characters = window.rest().substr(0, std::size_t(token.length));
    if (token.info == AliasTextLexicalClass)
        return replaceAlias(characters);
    const bool isTyped = work.autoReplaces && placed + token.length == caret;
    const bool isInAlias = aliasStart >= 0 && placed - aliasStart <= LongestShortNameLength();
    if (!isTyped || isInString() || isInAlias || token.info == AliasDelimiterLexicalClass ||
        IsCodeInOtherLanguage(work.style))
        return false;
    BoxSlot replacement = ExpandAbbreviation(characters, StyleOption::InputAutoReplacements, work.style);
    if (!replacement)
        return false;
    // The next character goes into it.
    const std::u16string_view following = window.rest().substr(characters.size(), 1);
    const bool isFilled =
        !following.empty() && FindPlaceholder(*replacement, PlaceholderKind::TakesSelection);
    replacement = PutIntoTemplate(std::move(replacement),
                                  isFilled ? BasicBox::createPlain(following, DefaultLexicalClass)
                                           : MakePlaceholderToken());
    putIn(std::move(replacement), characters.size() + std::size_t(isFilled));
    return true;
}

bool SeamScanner::replaceAlias(std::u16string_view name)
{
    if (!left.leftBox() || LexicalClassOf(*left.leftBox()) != AliasDelimiterLexicalClass)
        return false;
    BoxSlot replacement = ExpandAlias(name, work.style);
    if (!replacement)
        return false;
    replacement = PutIntoTemplate(std::move(replacement), MakePlaceholderToken());
    const int mark = left.popLeft()->characterCount;
    placed -= mark;
    dropCharacters(placed, mark);
    putIn(std::move(replacement), name.size() + 1);
    return true;
}

// Takes the place of that many characters. What stands behind them stays as it is.
void SeamScanner::putIn(BoxSlot replacement, std::size_t length)
{
    const int start = placed;
    const int end = start + int(length);
    window.replaceNext(length, replacement);
    std::vector<BoxSlot> rest = window.takeRest();
    right.pushRight(rest);

    // The line that the replacement is put into consists of both.
    if (&left != &right)
        left.swapRight(right);
    SplicedRegion region = {.start = start};
    FillGap(left, std::move(replacement), work.style, false, region);
    const int newEnd = region.start + region.length;
    if (caret > start)
        caret = std::max(caret - end, 0) + newEnd;
    selectPlaceholder(region, start);
    if (&left != &right)
        left.swapRight(right);
    work.leftCount = region.start;
    work.cursor = caret - region.start;
}

// The first one that came with the replacement.
void SeamScanner::selectPlaceholder(SplicedRegion const& region, int start)
{
    int position = region.start;
    for (int i = 0; position < region.start + region.length; ++i) {
        Box const* const box = left.rightBox(i);
        if (!box)
            return;
        const FoundBox found = FindPlaceholder(*box, PlaceholderKind::Any);
        if (found && position >= start) {
            caret = position + found.left;
            work.selected = found.right - found.left;
            return;
        }
        position += box->characterCount;
    }
}

}

void Tokenize(SplitLine& left, SplitLine& right, Retokenizing& work)
{
    SeamScanner(left, right, work).run();
}
