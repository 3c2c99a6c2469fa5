#include "Boxes/Writing/BoxText.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/RowBox.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Streams/NoteStream.h"

#include <algorithm>
#include <string>

namespace {

constexpr int BracketPrecedence = 1000;

// The text written while this lives stands in no string for the stream.
class OutsideStrings
{
public:
    explicit OutsideStrings(sNoteStream* stream) : stream(stream), depth(GetNoteStreamStringDepth(stream))
    {
        SetNoteStreamIndent(stream, false, 0);
    }
    ~OutsideStrings() { SetNoteStreamIndent(stream, false, depth); }
    OutsideStrings(OutsideStrings const&) = delete;
    OutsideStrings& operator=(OutsideStrings const&) = delete;

private:
    sNoteStream* const stream;
    int const depth;
};

// Either keeps the text that follows together; gives the mode to put back.
bool suspendBreaks(sNoteStream* stream, bool unlimitedWidth)
{
    return unlimitedWidth ? SetNoteStreamLineBreakMode(stream, false) : SetNoteStreamEscapeMode(stream, true);
}

void resumeBreaks(sNoteStream* stream, bool unlimitedWidth, bool modeBefore)
{
    unlimitedWidth ? SetNoteStreamLineBreakMode(stream, modeBefore)
                   : SetNoteStreamEscapeMode(stream, modeBefore);
}

bool isOperandToken(Box const* box)
{
    return box->is(BoxFlag::Leaf) && box->getLexInfo()->type() == eOperand;
}

}

void WriteEscapedChar(sNoteStream* stream, Unicode mark)
{
    const int strings = GetNoteStreamStringDepth(stream);
    if (strings > 1) {
        const OutsideStrings outside(stream);
        WriteStringToNoteStream(stream, std::string((std::size_t(1) << (strings - 1)) - 1, '\\'));
    }
    WriteUnicodeToNoteStream(stream, &mark, 1);
}

LinearGroup::LinearGroup(sNoteStream* stream, BoxToNoteStreamInfo const& info, bool hasMarks)
    : stream(stream), hasMarks(hasMarks), unlimitedWidth(info.unlimitedWidth)
{
    if (hasMarks)
        WriteEscapedChar(stream, RawOpen);
    else
        modeBefore = suspendBreaks(stream, unlimitedWidth);
    AdvanceNoteStreamPosition(stream, 1);
}

LinearGroup::~LinearGroup()
{
    AdvanceNoteStreamPosition(stream, -1);
    if (hasMarks)
        WriteEscapedChar(stream, RawClose);
    else
        resumeBreaks(stream, unlimitedWidth, modeBefore);
}

void WriteClosingText(sNoteStream* stream, BoxToNoteStreamInfo const& info, char const* text)
{
    const bool modeBefore = suspendBreaks(stream, info.unlimitedWidth);
    WriteStringToNoteStream(stream, text);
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
        return RawFormLexInfo->precedence;
    case BoxTypeNumber::SubscriptBox:
        return RawSubscriptLexInfo->precedence;
    case BoxTypeNumber::SuperscriptBox:
        return RawSuperscriptLexInfo->precedence;
    case BoxTypeNumber::UnderscriptBox:
        return RawUnderscriptLexInfo->precedence;
    case BoxTypeNumber::OverscriptBox:
        return RawOverscriptLexInfo->precedence;
    case BoxTypeNumber::SubsuperscriptBox:
    case BoxTypeNumber::UnderoverscriptBox:
    case BoxTypeNumber::RadicalBox:
        return RawOtherscriptLexInfo->precedence;
    case BoxTypeNumber::SqrtBox:
        return RawRadicalLexInfo->precedence;
    case BoxTypeNumber::FractionBox:
        return RawFractionLexInfo->precedence;
    default:
        return SymbolLexInfo->precedence;
    }
}

bool NeedsPrecedenceParentheses(Box const& box, BoxToNoteStreamInfo const& info)
{
    if (info.precedence >= BoxTypePrecedence(box.typeNumber()) ||
        info.mode == BoxTextMode::GroupedLinearSyntax)
        return true;
    const std::span<BoxSlot const> children = box.children();
    if (children.empty())
        return false;
    LexicalType const first = children.front()->getLexInfo()->type();
    const bool beginsOperand = first == eOperand || first <= eOpenQE;
    return (children.front()->is(BoxFlag::Leaf) && !beginsOperand) ||
           (children.back()->is(BoxFlag::Leaf) && !isOperandToken(children.back().get()));
}

bool NeedsRowParentheses(BoxToNoteStreamInfo const& info)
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
            LexicalInfo const* const info = classOf(i);
            switch (info->type()) {
            case eOperand:
            case eScriptBase:
                continue;
            case eWhitespace:
                if (i == 0 || isLast(i) || classOf(i - 1)->type() != eOperand ||
                    classOf(i + 1)->type() != eOperand)
                    continue;
                return take(found, i, InvisibleWhitespaceLexInfo, InvisibleWhitespaceLexInfo->precedence);
            case ePrefix:
                return !isLast(i) && !endsInSpace() && take(found, i, info, info->precedence);
            case eOpenQE:
                return !isLast(i) && !endsInSpace() && take(found, i, info, BracketPrecedence);
            case eInfix:
                return (!isLast(i) || info == SemicolonLexInfo) && !endsInSpace() && hasLeftOperand(i) &&
                       take(found, i, info, info->precedence);
            case eInfixOpen:
            case eInfixClose:
                return !isLast(i) && classOf(int(children.size()) - 1)->type() == eCloseQE &&
                       hasLeftOperand(i) && take(found, i, info, callPrecedence);
            case ePostfix:
                return hasLeftOperand(i) && take(found, i, info, info->precedence);
            case eMatchfix:
                return take(found, i, info, info->precedence);
            case eCloseQE:
                return false;
            }
        }
        return false;
    }

private:
    static constexpr int callPrecedence = 750;

    LexicalInfo const* classOf(int i) const { return children[std::size_t(i)]->getLexInfo(); }
    bool isLast(int i) const { return i + 1 == int(children.size()); }
    bool endsInSpace() const { return children.back()->getLexInfo()->type() == eWhitespace; }
    bool hasLeftOperand(int i) const { return i > 0 && classOf(0)->type() != eWhitespace; }
    static bool take(RowOperator& found, int i, LexicalInfo const* info, int own)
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
        return {precedence, box.is(BoxTypeNumber::GridBox) ? 0 : precedence, box.getLexInfo(), 0};
    }
    RowOperator found{0, BracketPrecedence, SymbolLexInfo, 0};
    RowOperatorSearch(box.children()).find(found);
    return found;
}
