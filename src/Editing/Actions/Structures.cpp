// Fractions, scripts and roots, each with placeholders for what is missing.
#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/RowBox.h"
#include "Boxes/Tokens/AutoStyle.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Writing/BoxText.h"
#include "Editing/Actions/Actions.h"
#include "Editing/Actions/ActionSteps.h"
#include "Editing/Actions/Templates.h"
#include "Editing/EditingActions.h"
#include "Editing/ReplaceCharacters.h"
#include "Editing/SelectionQueries.h"
#include "Editing/Syntax/LexToken.h"
#include "Editing/Syntax/NeededBrackets.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Everlasting.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/PrivateCharacters.h"
#include "Foundation/TextResourceNames.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Layout/Formulas/ScriptsBox.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Resources/CharacterSyntax.h"

#include <algorithm>
#include <utility>

namespace {

bool isPlaceholder(Box const* box)
{
    return box && IsPlaceholderOfKind(*box, PlaceholderKind::Any);
}

// A sum goes on with an operand that is still empty.
bool takesScripts(Box const& sign)
{
    return HasOwnScripts(*sign.getLexicalClass(), sign.characters());
}

// Nobody parses the text of a string: a script there belongs to the word before the caret.
bool isWordOfString(Selection& selection, FoundBox const& before)
{
    return selection.isInsideTextBox() && before && before.box->is(BoxFlag::Leaf) &&
           before.box->characters() != u"\"" && BoxHasSignificantToken(before.box);
}

// Where the last letter of a displayed name begins if that is a variable of its own, as the x of γx: a dot
// stands above that alone. The place behind the name otherwise.
int startOfLastVariable(FoundBox const& name)
{
    const std::u16string_view letters = name.box->characters();
    const bool isName =
        name.box->is(BoxTypeNumber::BasicBox) && name.box->getLexicalClass() == SymbolLexicalClass;
    if (!isName || letters.size() < 2 || IsCodeStyle(name.box->resolvedStyle))
        return name.right;
    const Unicode last = letters.back(), before = letters[letters.size() - 2];
    const bool areLetters = !IsASCIIDigit(last) && !IsASCIIDigit(before);
    return areLetters && IsASCIILetter(last) != IsASCIILetter(before) ? name.right - 1 : name.right;
}

bool takesLimits(Box const& sign)
{
    LexicalClass const* const info = sign.getLexicalClass();
    const bool isOperator = info->type() == PrefixToken || info->type() == InfixToken;
    return isOperator && info != CommaLexicalClass && info != SemicolonLexicalClass;
}

bool isName(Box const& box)
{
    return box.is(BoxFlag::Leaf) && box.getLexicalClass()->type() == OperandToken && !isPlaceholder(&box);
}

void goTo(Selection& selection, int place)
{
    HideForMotion(selection);
    selection.setCaret(place);
    selection.restructureAndCompute(RetryNearest);
}

enum class ScriptEntry
{
    None,
    Same,
    Other
};

// Behind a sign with one script comes its other one, which is no script of an empty base, or more of the
// same, and behind the upper index of a name the lower one: ∫₀¹, ∑ᵢⱼ, Tⁱⱼ.
ScriptEntry entersScriptBefore(Selection& selection, BoxTypeNumber type)
{
    const int place = selection.left();
    const bool isUpper = type == BoxTypeNumber::SuperscriptBox || type == BoxTypeNumber::OverscriptBox;
    if (selection.isRange() || place == 0 || !BoxTypeOf(type).has(BoxFlag::Scripts))
        return ScriptEntry::None;
    const FoundBox found = FindBoxAround(*selection.root, place - 1, place,
                                         [](Box const& box) { return box.is(BoxFlag::Scripts); });
    if (!found || found.right != place)
        return ScriptEntry::None;
    auto const& scripts = static_cast<ScriptsBox const&>(*found.box);
    Box const *const lower = scripts.lowerScript(), *const upper = scripts.upperScript();
    Box const *const same = isUpper ? upper : lower, *const other = isUpper ? lower : upper;
    Box const& base = *StripPassThroughBoxes(scripts.base());
    const bool isSign = base.is(BoxFlag::Leaf) && (takesLimits(base) || takesScripts(base));
    if (same && isSign) {
        goTo(selection, found.left + same->characterOffsetInAncestor(&scripts) + same->characterCount);
        return ScriptEntry::Same;
    }
    const bool isIndexed =
        type == BoxTypeNumber::SubscriptBox && scripts.is(BoxTypeNumber::SuperscriptBox) && isName(base);
    if (same || !other || !(isSign || (isIndexed && StripPassThroughBoxes(other)->is(BoxFlag::Leaf))))
        return ScriptEntry::None;
    goTo(selection, place - 1);
    return ScriptEntry::Other;
}

// Limits belong to the sign before the caret, as in a sum, which is no operand for the parser, and accents to
// a letter.
bool selectsSignBefore(Selection& selection, TemplateOperator const& structure)
{
    const int place = selection.left();
    if (selection.isRange() || place == 0 || !BoxTypeOf(structure.type).has(BoxFlag::Scripts))
        return false;
    const FoundBox sign = FindSpanningBox(*selection.root, place - 1, place);
    const bool isLimits = BoxTypeOf(structure.type).has(BoxFlag::UnderOverscript);
    const bool isForSign = sign && sign.right == place && BoxHasSignificantToken(sign.box) &&
                           (isLimits ? takesLimits(*sign.box) : takesScripts(*sign.box));
    const bool isWhole = isForSign || isWordOfString(selection, sign);
    const int start = isWhole                                   ? sign.left
                      : isLimits && sign && sign.right == place ? startOfLastVariable(sign)
                                                                : place;
    if (start == place)
        return false;
    HideForMotion(selection);
    selection.setRange(start, sign.right);
    selection.restructureAndCompute(RetryNearest);
    return true;
}

// Such as %, ° and ′, but not the °C of 20 °C.
bool isSignOfNumber(Box const& token)
{
    constexpr std::u16string_view signs = u"%\u2030\u00B0\u2032\u2033";
    const std::u16string_view text = token.characters();
    return !text.empty() && text.find_first_not_of(signs) == text.npos;
}

// Where the number with its sign begins that ends there; the place itself behind anything else.
int startOfNumberWithSign(Box const& root, int place)
{
    const FoundBox sign = place > 0 ? FindSpanningBox(root, place - 1, place) : FoundBox();
    if (!sign || sign.right != place || !isSignOfNumber(*sign.box))
        return place;
    const int end = SkipTransparentBefore(root, sign.left);
    const FoundBox number = FindAdjacentBox(root, end, end, true, [](Box const& box) {
        const bool hasSign =
            box.is(BoxTypeNumber::RowBox) && LexicalClassOf(*box.child(0))->type() == PrefixToken;
        return !hasSign && LexicalClassOf(box)->type() == OperandToken;
    });
    return number ? number.left : place;
}

// Numbers with their signs are one operand, though the parser multiplies all of 5°30′. In code % is a value
// by itself: the last result.
void selectNumberWithSign(Selection& selection, BoxTypeNumber type)
{
    const bool isPower = type == BoxTypeNumber::SuperscriptBox;
    const int place = selection.left();
    Box const& root = *selection.root;
    Box const* const last = BoxBeforePosition(root, place);
    if (!(isPower || type == BoxTypeNumber::FractionBox) || selection.isRange() || !last ||
        selection.isInsideTextBox() ||
        (isPower && IsCodeStyle(root.resolvedStyle) && last->characters().ends_with(u'%')))
        return;
    int start = place;
    for (int end = place, number; (number = startOfNumberWithSign(root, end)) < end;
         end = SkipTransparentBefore(root, start))
        start = number;
    if (start == place)
        return;
    HideForMotion(selection);
    selection.setRange(start, place);
    selection.restructureAndCompute(RetryNearest);
}

// The 1 of x_1 is a token of its own in code, also where it has an exponent. 0 behind anything else.
int lengthOfIndexedName(Box const& root, int place)
{
    const FoundBox index = FindAdjacentBox(root, place, place, true, [](Box const& box) {
        return box.is(BoxFlag::Leaf) || box.is(BoxTypeNumber::SuperscriptBox);
    });
    const int endOfName = index ? SkipTransparentBefore(root, index.left) : 0;
    Box const* const name = BoxBeforePosition(root, endOfName);
    const bool isIndexed = name && name->characterCount > 1 && name->characters().ends_with(u'_');
    return isIndexed && IsCodeStyle(root.resolvedStyle) ? place - endOfName + name->characterCount : 0;
}

// So are one with a comma, and a name with an index. 0,5² is written without brackets.
void selectWrittenOperand(Selection& selection, BoxTypeNumber type)
{
    if (type != BoxTypeNumber::FractionBox || selection.isRange())
        return;
    const int place = selection.left(), number = LengthOfNumberWithComma(*selection.root, place),
              length = number > 0 ? number : lengthOfIndexedName(*selection.root, place);
    if (length == 0)
        return;
    HideForMotion(selection);
    selection.setRange(place - length, place);
    selection.restructureAndCompute(RetryNearest);
}

FoundBox innermostBox(Box const& root, int place)
{
    return FindBoxAround(root, place, place + 1, [](Box const&) { return true; });
}

// The largest box before the caret that an operator of this precedence takes.
Box const& largestOperandBefore(Box const& root, int place, int precedence)
{
    Box const* operand = innermostBox(root, place - 1).box;
    for (Box const* box = operand;
         box && box->characterOffsetInAncestor(&root) + box->characterCount == place;
         box = box == &root ? nullptr : box->parent) {
        Box const& content = *StripPassThroughBoxes(box);
        if (IsParsedRow(content) && LexicalClassOf(*content.children().back())->type() != ClosingToken &&
            RowPrecedence(&content, false) < precedence)
            break;
        operand = box;
    }
    return *StripPassThroughBoxes(operand);
}

// What the parser would divide, with two differences. The sign before an operand stands beside the fraction,
// as it does beside a power and a range: where it went above the line, the power of -t/T was that of a
// negative number, and e^-(t/T)² grew. And the f(x) of code goes into it whole, which changes no product.
void selectDividend(Selection& selection, TemplateOperator const& structure)
{
    Box const& root = *selection.root;
    const int place = selection.left();
    LexicalClass const* const info = LexicalClassFor(structure.character);
    if (structure.type != BoxTypeNumber::FractionBox || !info || selection.isRange() || place == 0 ||
        selection.isInsideTextBox() || innermostBox(root, place - 1).box->characters() == u"(")
        return;
    const auto operandBefore = [&](int end) { return &largestOperandBefore(root, end, info->precedence); };
    Box const* first = operandBefore(place);
    int start = first->characterOffsetInAncestor(&root);
    bool isCall = false;
    for (int end = start; (end = EndOfFunctionBefore(root, start)) < start; isCall = true) {
        first = operandBefore(end);
        start = first->characterOffsetInAncestor(&root);
    }
    const bool isRow = IsParsedRow(*first);
    while (IsParsedRow(*first))
        first = StripPassThroughBoxes(first->child(0));
    constexpr std::u16string_view signs = u"+-\u2212\u00B1\u2213";
    const bool hasSign =
        isRow && first->characters().size() == 1 && signs.find(first->characters()[0]) != signs.npos;
    if (!hasSign && !isCall)
        return;
    if (hasSign)
        start = first->characterOffsetInAncestor(&root) + 1;
    while (start < place - 1 && IsTransparentToken(*innermostBox(root, start).box))
        ++start;
    HideForMotion(selection);
    selection.setRange(start, place);
    selection.restructureAndCompute(RetryNearest);
}

// One goes on in the first empty part of the new structure, else at the start of its second part.
void enterStructure(Selection& selection, BoxTypeNumber type)
{
    const int end = selection.last();
    const FoundBox structure =
        FindBoxAround(*selection.root, end - 1, end, [type](Box const& box) { return box.is(type); });
    if (selection.type <= SelectNone)
        return;
    if (!structure) {
        // It is wider than its line, and shown in another form.
        MoveToPlaceholder(selection, 1, false);
        return;
    }
    for (BoxSlot const& part : structure.box->children())
        if (isPlaceholder(part.get())) {
            selection.selectBox(part.get(), true);
            return;
        }
    HideForMotion(selection);
    selection.setCaret(structure.left + structure.box->characterOffsetToChild(1));
    SettleSelection(selection, RetryNearest);
}

}

// The empty script that was added last to the structure before the caret.
struct ScriptFromBehind
{
    Box const* root = nullptr; // only compared
    int length = 0, place = 0;
};
static ScriptFromBehind LastScriptFromBehind;

int LengthOfNumberWithComma(Box const& root, int place)
{
    if (IsCodeStyle(root.resolvedStyle) || IsCodeInOtherLanguage(root.resolvedStyle))
        return 0;
    const auto digitsBefore = [&root](int end) {
        const FoundBox token = end > 0 ? FindSpanningBox(root, end - 1, end) : FoundBox();
        const bool isNumber =
            token && token.right == end && token.box->is(BoxTypeNumber::BasicBox) &&
            token.box->characters().find_first_not_of(u"0123456789.") == std::u16string_view::npos;
        return isNumber ? token.right - token.left : 0;
    };
    const auto isComma = [&root](int before) {
        return before > 0 &&
               LexicalClassOf(*FindSpanningBox(root, before - 1, before).box) == CommaLexicalClass;
    };
    int start = place - digitsBefore(place);
    const int last = start;
    while (start < place && isComma(start) && digitsBefore(start - 1) > 0)
        start -= 1 + digitsBefore(start - 1);
    return start < last ? place - start : 0;
}

bool IsScriptFromBehind(Selection const& selection)
{
    return selection.root == LastScriptFromBehind.root &&
           selection.root->characterCount == LastScriptFromBehind.length &&
           selection.left() == LastScriptFromBehind.place;
}

// The structure that was made last, while it has an empty part, and what that has changed.
struct NewStructure
{
    Box const* root = nullptr; // only compared
    std::u16string text;
    bool hasBrackets = false; // around its operand
    int added = 0;            // characters before it: the plus of a + (-b+c)/2
};
static Everlasting<NewStructure> keptNewStructure;
static NewStructure& LastNewStructure = *keptNewStructure;

// With its empty part selected; null elsewhere.
static Box const* structureToFill(Selection& selection)
{
    Box const* const part = selection.isRange() ? selection.selectedBox() : nullptr;
    Box const* const structure = part && isPlaceholder(part) ? part->parent : nullptr;
    const bool isFilledBefore = structure && structure->childCount() == 2 && structure->child(1) == part &&
                                !isPlaceholder(structure->child(0));
    return isFilledBefore ? structure : nullptr;
}

static int closingBracketsBefore(Box const& root, int place)
{
    int count = 0;
    while (count < place && FindSpanningBox(root, place - count - 1, place - count).box->characters() == u")")
        ++count;
    return count;
}

TakenOperand::TakenOperand(Selection const& selection, int length)
    : closingBrackets(closingBracketsBefore(*selection.root, selection.last())),
      added(selection.root->characterCount - length)
{}

void NoteNewStructure(Selection& selection, TakenOperand const& operand)
{
    LastNewStructure = {};
    if (Box const* const structure = structureToFill(selection)) {
        const int end = structure->characterOffsetToChild(0) + structure->child(0)->characterCount;
        LastNewStructure = {selection.root, FlattenTree(structure),
                            closingBracketsBefore(*structure, end) > operand.closingBrackets, operand.added};
    }
}

bool TakeBackStructure(Selection& selection)
{
    Box const* const structure = structureToFill(selection);
    if (!structure || selection.root != LastNewStructure.root ||
        FlattenTree(structure) != LastNewStructure.text)
        return false;
    Box const* operand = structure->child(0);
    if (LastNewStructure.hasBrackets) {
        operand = StripWrapperBoxes(operand);
        if (operand->childCount() != 3)
            return false;
        operand = operand->child(1);
    }
    BoxSlot content = operand->clone();
    content->parent = nullptr;
    HideForMotion(selection);
    const int start = structure->characterOffsetInAncestor(selection.root);
    selection.setRange(start - LastNewStructure.added, start + structure->characterCount);
    CommitEdit(selection, std::move(content));
    return true;
}

int AddOperatorTemplate(Selection& selection, int count, TemplateOperator const& structure)
{
    if (!IsUsable(selection))
        return count;
    const int length = selection.root->characterCount;
    PrepareForInsertion(selection);
    LexicalClass const* const lexicalClass = LexicalClassFor(structure.character);
    if (!lexicalClass)
        ReportError(TextResource::QEinternalErrorUndefinedOperator, structure.character);
    const ScriptEntry entered = entersScriptBefore(selection, structure.type);
    if (entered == ScriptEntry::Same) {
        SettleSelection(selection, RetryNearest);
        return 1;
    }
    if (entered == ScriptEntry::Other) {
        const int done = Otherscript(selection, count);
        LastScriptFromBehind = {selection.root, selection.root->characterCount, selection.left()};
        return done;
    }
    const bool isSign = selectsSignBefore(selection, structure);
    selectNumberWithSign(selection, structure.type);
    selectWrittenOperand(selection, structure.type);
    selectDividend(selection, structure);
    BoxSlot box;
    const TakenOperand operand(selection, length);
    if (!selection.isRange() && lexicalClass && !selection.isInsideTextBox()) {
        // The parser finds what belongs to it. Nobody parses the text of a string.
        box = BasicBox::create(structure.character, lexicalClass);
    } else {
        BoxSlot content = CopySelectedBoxes(selection);
        if (!content)
            content = MakePlaceholderToken();
        if (!isSign)
            KeepTogetherAsBase(content, structure.type);
        box = CreateBoxAround(structure.type, std::move(content), MakePlaceholderToken());
    }
    CommitEdit(selection, std::move(box), -1, 0);
    enterStructure(selection, structure.type);
    NoteNewStructure(selection, operand);
    return 1;
}

// Where formulas are read and not calculated: the base with its scripts, of which an empty part is selected.
// Null elsewhere.
static Box const* scriptsAroundEmptyPart(Selection& selection)
{
    Box const* const part = selection.isRange() ? selection.selectedBox() : nullptr;
    Box const* const scripts = isPlaceholder(part) ? part->parent : nullptr;
    CellStyle const* const style = selection.root->resolvedStyle;
    const bool isThere = scripts && scripts->is(BoxFlag::SubSuperscript);
    return isThere && style && !GetCellStyleBool(style, StyleOption::Evaluatable) ? scripts : nullptr;
}

bool IsInEmptyScript(Selection& selection)
{
    Box const* const scripts = scriptsAroundEmptyPart(selection);
    return scripts && scripts->child(0) != selection.selectedBox();
}

bool GoesOnInEmptyScript(Selection& selection, BoxTypeNumber type)
{
    if (!IsInEmptyScript(selection))
        return false;
    Box const* const part = selection.selectedBox();
    auto const& scripts = static_cast<ScriptsBox const&>(*part->parent);
    if (part == (type == BoxTypeNumber::SubscriptBox ? scripts.lowerScript() : scripts.upperScript()))
        return true;
    if (scripts.childCount() == 2)
        DeleteSelectionOrPrevious(selection, true, 1);
    return false;
}

void LeaveBaseOut(Selection& selection)
{
    Box const* const scripts = scriptsAroundEmptyPart(selection);
    if (!scripts || scripts->childCount() != 2 || scripts->child(0) != selection.selectedBox())
        return;
    const BoxTypeNumber type = scripts->typeNumber();
    const int start = scripts->characterOffsetInAncestor(selection.root);
    HideForMotion(selection);
    selection.setRange(start, start + scripts->characterCount);
    CommitEdit(selection, CreateBoxAround(type, MakeEmptyOperand(), MakePlaceholderToken()), -1, 0);
    enterStructure(selection, type);
}

// Digits that are raised one by one are one number. False when none stands before the caret.
static bool entersRaisedNumber(Selection& selection)
{
    selection.normalizeCaret(CursorRight, false);
    const int caret = selection.left();
    if (selection.isRange() || caret == 0)
        return false;
    const FoundBox power = FindBoxAround(*selection.root, caret - 1, caret, [](Box const& box) {
        return box.is(BoxTypeNumber::SuperscriptBox);
    });
    if (!power || power.right != caret)
        return false;
    Box const* const exponent = power.box->child(1);
    const std::u16string number = FlattenTree(exponent); // -1 is two tokens
    if (number.find_first_not_of(u"0123456789", number.starts_with(u'-')) !=
        std::size_t(exponent->characterCount))
        return false;
    HideForMotion(selection);
    selection.setCaret(power.left + power.box->characterOffsetToChild(1) + exponent->characterCount);
    SettleSelection(selection, RetryNearest);
    return true;
}

static FoundBox powerAt(Selection const& selection)
{
    return FindBoxAround(*selection.root, selection.left(), selection.last(),
                         [](Box const& box) { return box.is(BoxTypeNumber::SuperscriptBox); });
}

void RaiseTo(Selection& selection, std::u16string_view digits)
{
    if (!entersRaisedNumber(selection)) {
        AddOperatorTemplate(selection, 1, SuperscriptTemplate);
        LeaveBaseOut(selection);
        const FoundBox empty = powerAt(selection);
        if (!empty)
            return;
        const int exponent = empty.left + empty.box->characterOffsetToChild(1);
        selection.setRange(exponent, exponent + empty.box->child(1)->characterCount);
        selection.restructureAndCompute(RetryNearest);
    }
    InsertText(selection, digits);
    const FoundBox raised = powerAt(selection);
    if (!raised)
        return;
    Box const* const base = raised.box->child(0);
    if (isPlaceholder(base))
        return selection.selectBox(base, true);
    HideForMotion(selection);
    selection.setCaret(raised.right);
    SettleSelection(selection, RetryNearest);
}

bool LowerLastDigit(Selection& selection)
{
    if (!entersRaisedNumber(selection))
        return false;
    DeleteSelectionOrPrevious(selection, true, 1);
    const FoundBox power = powerAt(selection);
    if (power && isPlaceholder(power.box->child(1))) {
        DeleteSelectionOrPrevious(selection, true, 1);
    } else if (power) {
        HideForMotion(selection);
        selection.setCaret(power.right);
        SettleSelection(selection, RetryNearest);
    }
    return true;
}

int Radical(Selection& selection, int count)
{
    if (!IsUsable(selection))
        return count;
    PrepareForInsertion(selection);
    BoxSlot content = CopySelectedBoxes(selection);
    if (!content)
        content = MakePlaceholderToken();
    const int left = isPlaceholder(content.get()) ? -(content->characterCount + 1) : -1;
    CommitEdit(selection, CreateBoxAround(BoxTypeNumber::SqrtBox, std::move(content)), left, -1, false);
    return 1;
}

namespace {

Box* scriptsOrRootAround(Box* box)
{
    while (box && !box->is(BoxFlag::Scripts) && !box->is(BoxTypeNumber::RadicalBox) &&
           !box->is(BoxTypeNumber::SqrtBox))
        box = box->parent;
    return box;
}

// The end of a part of the structure, or all of it while it is a placeholder.
CharacterRange placeInPart(Box const& structure, int index)
{
    Box const* const part = structure.child(index);
    const int start = structure.characterOffsetToChild(index);
    return isPlaceholder(part) ? CharacterRange{start, part->characterCount}
                               : CharacterRange{start + part->characterCount, 0};
}

}

// Where a script has been added before one that is filled.
struct AddedScript
{
    Box const* root = nullptr; // only compared
    int behind = 0;            // characters of the root behind its end
};
static AddedScript LastAddedScript;

// Corrections in the script leave its end where it is.
static bool isInAddedScript(Selection& selection, int place)
{
    for (Box const* box = selection.computeSelectedBox(); box && box->parent; box = box->parent)
        if (box->parent->is(BoxFlag::Scripts))
            return box->characterOffsetInAncestor(selection.root) + box->characterCount == place;
    return false;
}

bool LeaveAddedScript(Selection& selection)
{
    const int end = selection.root->characterCount - LastAddedScript.behind;
    const bool isThere = selection.isCaret() && selection.root == LastAddedScript.root;
    if (!isThere || selection.left() != end) {
        if (!isThere || !isInAddedScript(selection, end))
            LastAddedScript = {};
        return false;
    }
    LastAddedScript = {};
    Box* const selected = selection.computeSelectedBox();
    Box const* const structure = selected ? scriptsOrRootAround(selected->parent) : nullptr;
    if (!structure)
        return false;
    HideForMotion(selection);
    selection.setCaret(structure->characterOffsetInAncestor(selection.root) + structure->characterCount);
    SettleSelection(selection, RetryNearest);
    return true;
}

int Otherscript(Selection& selection, int count)
{
    if (!IsUsable(selection))
        return count;
    selection.normalizeCaret(CursorRight, false);
    Box* const selected = selection.computeSelectedBox();
    Box* const structure = selected ? scriptsOrRootAround(selected->parent) : nullptr;
    if (!structure) {
        ReportError(TextResource::QEsubSuperAdd);
        return count;
    }
    const int start = structure->characterOffsetInAncestor(selection.root),
              length = structure->characterCount;
    CharacterRange place = {selection.left() - start, 0};
    BoxSlot changed;
    if (structure->is(BoxTypeNumber::SqrtBox)) {
        BoxSlot parts[] = {structure->child(0)->clone(), MakePlaceholderToken()};
        changed = CreateBox(BoxTypeNumber::RadicalBox, parts,
                            OptionsForOtherType(*structure->optionValues(), BoxTypeNumber::RadicalBox));
        place = placeInPart(*changed, 1);
    } else if (structure->is(BoxTypeNumber::RadicalBox)) {
        const bool isInIndex = place.start > structure->child(0)->characterCount + 1;
        place = placeInPart(*structure, isInIndex ? 0 : 1);
    } else {
        changed = structure->clone();
        if (ScriptsBoxAddScript(changed, MakePlaceholderToken(), place))
            place = {place.start + 1, 1}; // behind the character before it
        else
            changed.reset();
    }

    HideForMotion(selection);
    if (!changed) {
        if (place.length > 0)
            selection.setRange(start + place.start, start + place.end());
        else
            selection.setCaret(start + place.start);
        SettleSelection(selection, RetryNearest);
        return 1;
    }
    selection.setRange(start, start + length);
    selection.restructureAndCompute(RetryNearest);
    const int end = changed->characterCount;
    const bool isBeforeFilled = changed->childCount() > 2 && !isPlaceholder(changed->child(2));
    CommitEdit(selection, std::move(changed), place.start - end, place.end() - end, false);
    if (isBeforeFilled)
        LastAddedScript = {selection.root, selection.root->characterCount - selection.last()};
    return 1;
}
