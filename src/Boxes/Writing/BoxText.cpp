#include "Boxes/Writing/BoxText.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/RowBox.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Streams/TextStream.h"

#include <algorithm>
#include <string>

namespace {

constexpr int BracketPrecedence = 1000;

// The text written while this lives stands in no string for the stream.
class OutsideStrings
{
public:
    explicit OutsideStrings(TextStream* stream) : stream(stream), depth(GetTextStreamStringDepth(stream))
    {
        SetTextStreamStringDepth(stream, false, 0);
    }
    ~OutsideStrings() { SetTextStreamStringDepth(stream, false, depth); }
    OutsideStrings(OutsideStrings const&) = delete;
    OutsideStrings& operator=(OutsideStrings const&) = delete;

private:
    TextStream* const stream;
    int const depth;
};

// Either keeps the text that follows together; gives the mode to put back.
bool suspendBreaks(TextStream* stream, bool unlimitedWidth)
{
    return unlimitedWidth ? SetTextStreamLineBreakMode(stream, false) : SetTextStreamUnitMode(stream, true);
}

void resumeBreaks(TextStream* stream, bool unlimitedWidth, bool modeBefore)
{
    if (unlimitedWidth)
        SetTextStreamLineBreakMode(stream, modeBefore);
    else
        SetTextStreamUnitMode(stream, modeBefore);
}

bool isOperandToken(Box const* box)
{
    return box->is(BoxFlag::Leaf) && box->getLexicalClass()->type() == OperandToken;
}

}

void WriteEscapedCharacter(TextStream* stream, Unicode mark)
{
    const int strings = GetTextStreamStringDepth(stream);
    if (strings > 1) {
        const OutsideStrings outside(stream);
        WriteStringToTextStream(stream, std::string((std::size_t(1) << (strings - 1)) - 1, '\\'));
    }
    WriteUnicodeToTextStream(stream, &mark, 1);
}

LinearGroup::LinearGroup(TextStream* stream, BoxTextWriting const& info, bool hasMarks)
    : stream(stream), hasMarks(hasMarks), unlimitedWidth(info.unlimitedWidth)
{
    if (hasMarks)
        WriteEscapedCharacter(stream, RawOpen);
    else
        modeBefore = suspendBreaks(stream, unlimitedWidth);
    ChangeTextStreamIndentLevel(stream, 1);
}

LinearGroup::~LinearGroup()
{
    ChangeTextStreamIndentLevel(stream, -1);
    if (hasMarks)
        WriteEscapedCharacter(stream, RawClose);
    else
        resumeBreaks(stream, unlimitedWidth, modeBefore);
}

void WriteClosingText(TextStream* stream, BoxTextWriting const& info, char const* text)
{
    const bool modeBefore = suspendBreaks(stream, info.unlimitedWidth);
    WriteStringToTextStream(stream, text);
    resumeBreaks(stream, info.unlimitedWidth, modeBefore);
}

bool BoxNeedsFullForm(Box const& box)
{
    // A string says itself what is in it.
    if (box.is(BoxTypeNumber::TextBox))
        return false;
    const bool isUnit =
        box.is(BoxTypeNumber::RowBox) && static_cast<RowBox const&>(box).rowKind() == RowKind::OneToken;
    return box.is(BoxFlag::NeedsFullForm) || isUnit || CountOptionsToWrite(box) > 0 ||
           std::ranges::any_of(box.children(),
                               [](BoxSlot const& child) { return child && BoxNeedsFullForm(*child); });
}

int BoxTypePrecedence(BoxTypeNumber type)
{
    switch (type) {
    case BoxTypeNumber::FormBox:
        return RawFormLexicalClass->precedence;
    case BoxTypeNumber::SubscriptBox:
        return RawSubscriptLexicalClass->precedence;
    case BoxTypeNumber::SuperscriptBox:
        return RawSuperscriptLexicalClass->precedence;
    case BoxTypeNumber::UnderscriptBox:
        return RawUnderscriptLexicalClass->precedence;
    case BoxTypeNumber::OverscriptBox:
        return RawOverscriptLexicalClass->precedence;
    case BoxTypeNumber::SubsuperscriptBox:
    case BoxTypeNumber::UnderoverscriptBox:
    case BoxTypeNumber::RadicalBox:
        return RawOtherscriptLexicalClass->precedence;
    case BoxTypeNumber::SqrtBox:
        return RawRadicalLexicalClass->precedence;
    case BoxTypeNumber::FractionBox:
        return RawFractionLexicalClass->precedence;
    default:
        return SymbolLexicalClass->precedence;
    }
}

bool NeedsPrecedenceParentheses(Box const& box, BoxTextWriting const& info)
{
    if (info.precedence >= BoxTypePrecedence(box.typeNumber()) ||
        info.mode == BoxTextMode::GroupedLinearSyntax)
        return true;
    const std::span<BoxSlot const> children = box.children();
    if (children.empty())
        return false;
    LexicalType const first = children.front()->getLexicalClass()->type();
    const bool beginsOperand = first == OperandToken || first <= OpeningToken;
    return (children.front()->is(BoxFlag::Leaf) && !beginsOperand) ||
           (children.back()->is(BoxFlag::Leaf) && !isOperandToken(children.back().get()));
}

bool NeedsRowParentheses(BoxTextWriting const& info)
{
    return info.mode == BoxTextMode::InputText && !info.keepsStructure && info.followsTimes;
}

namespace {

// The operator of a row by its children, from the left; brackets at its ends and commas leave it open.
class RowOperatorSearch
{
public:
    explicit RowOperatorSearch(std::span<BoxSlot const> children) : children(children) {}

    bool find(RowOperator& found) const
    {
        for (int i = 0; i < int(children.size()); ++i) {
            LexicalClass const* const info = classOf(i);
            switch (info->type()) {
            case OperandToken:
            case ScriptBaseToken:
                continue;
            case WhitespaceToken:
                if (i == 0 || isLast(i) || classOf(i - 1)->type() != OperandToken ||
                    classOf(i + 1)->type() != OperandToken)
                    continue;
                return take(found, i, InvisibleWhitespaceLexicalClass,
                            InvisibleWhitespaceLexicalClass->precedence);
            case PrefixToken:
                return !isLast(i) && !endsInSpace() && take(found, i, info, info->precedence);
            case OpeningToken:
                return !isLast(i) && !endsInSpace() && take(found, i, info, BracketPrecedence);
            case InfixToken:
                return (!isLast(i) || info == SemicolonLexicalClass) && !endsInSpace() && hasLeftOperand(i) &&
                       take(found, i, info, info->precedence);
            case CallOpeningToken:
            case InfixClosingToken:
                return !isLast(i) && classOf(int(children.size()) - 1)->type() == ClosingToken &&
                       hasLeftOperand(i) && take(found, i, info, callPrecedence);
            case PostfixToken:
                return hasLeftOperand(i) && take(found, i, info, info->precedence);
            case MatchfixToken:
                return take(found, i, info, info->precedence);
            case ClosingToken:
                return false;
            }
        }
        return false;
    }

private:
    static constexpr int callPrecedence = 750;

    LexicalClass const* classOf(int i) const { return children[std::size_t(i)]->getLexicalClass(); }
    bool isLast(int i) const { return i + 1 == int(children.size()); }
    bool endsInSpace() const { return children.back()->getLexicalClass()->type() == WhitespaceToken; }
    bool hasLeftOperand(int i) const { return i > 0 && classOf(0)->type() != WhitespaceToken; }
    static bool take(RowOperator& found, int i, LexicalClass const* info, int own)
    {
        found = {own, info->precedence, info, i};
        return true;
    }

    std::span<BoxSlot const> children;
};

}

RowOperator GetBoxPrecedence(Box const& box)
{
    if (!box.is(BoxTypeNumber::RowBox)) {
        const int precedence = BoxTypePrecedence(box.typeNumber());
        return {precedence, box.is(BoxTypeNumber::GridBox) ? 0 : precedence, box.getLexicalClass(), 0};
    }
    RowOperator found{0, BracketPrecedence, SymbolLexicalClass, 0};
    RowOperatorSearch(box.children()).find(found);
    return found;
}
