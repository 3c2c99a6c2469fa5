// Rows as expressions and as text. What the parser put in between operands is not written: whoever reads the
// row puts it in again.
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxTree.h"
#include "Boxes/RowBox.h"
#include "Boxes/Writing/BoxText.h"
#include "Boxes/Writing/Fragments.h"
#include "Editing/Syntax/Parse.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Streams/TextStream.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <string>
#include <vector>

namespace {

// Around a row that is one token, so that it is one when it is read again.
constexpr char const* TokenWrapper = "StyleBox";

bool isType(Box const& box, std::initializer_list<BoxTypeNumber> types)
{
    return std::ranges::find(types, StripWrapperBoxes(&box)->typeNumber()) != types.end();
}

bool isTimes(Box const& box)
{
    LexicalClass const* const lexicalClass = box.getLexicalClass();
    return lexicalClass->type() == InfixToken && lexicalClass->precedence == TimesLexicalClass->precedence;
}

using Children = std::vector<Box const*>;

// Many languages have 2e-3 for a number, but 2 e-3 for none, and x^2 e3 and 2 e3/4 have products.
bool keepsNumberApart(RowBox const& row, int index)
{
    Box const& blank = *row.child(index);
    if (index == 0 || index + 1 == row.childCount() || !blank.is(BoxFlag::Leaf) || BoxIsInsertedToken(&blank))
        return false;
    const std::u16string_view next = BoxFirstLeaf(row.child(index + 1))->characters();
    return BoxLastLeaf(row.child(index - 1))->getLexicalClass() == NumberLexicalClass &&
           next.find_first_of(u"eEbB") == 0;
}

// For the kernel comments and space are nothing; for files only implicit tokens are. One child stays in any
// case.
Children childrenToWrite(RowBox const& row, bool isInput)
{
    Children children;
    for (int i = 0; i < row.childCount(); ++i) {
        Box const* const child = row.child(i);
        if (!(isInput ? BoxIsLexicalOperand(child) && !keepsNumberApart(row, i) : BoxIsInsertedToken(child)))
            children.push_back(child);
    }
    if (children.empty() && row.childCount() > 0)
        children.push_back(row.child(0));
    return children;
}

// Text that nobody has divided into tokens yet, in pieces.
bool isUntokenized(RowBox const& row)
{
    const auto isText = [](BoxSlot const& child) {
        return !child->characters().empty() && !BoxIsInsertedToken(child.get());
    };
    return row.childCount() > 1 &&
           (row.child(0)->getLexicalClass() == DefaultLexicalClass ||
            row.child(1)->getLexicalClass() == DefaultLexicalClass) &&
           std::ranges::all_of(row.children(), isText);
}

// The characters of all children, when they are one token to the kernel.
std::u16string joinedCharacters(RowBox const& row)
{
    std::u16string text;
    for (BoxSlot const& child : row.children())
        text += child->characters();
    return text;
}

// Scripts around an operator, and limits above and below, cannot be told from operands in plain text.
bool needsBoxSyntax(RowBox const& row)
{
    using enum BoxTypeNumber;
    return isType(*row.child(0), {SubsuperscriptBox, UnderoverscriptBox}) ||
           std::ranges::any_of(row.children(), [](BoxSlot const& child) {
               return child->getLexicalClass()->type() < OperandToken && isType(*child, {SubscriptBox});
           });
}

// 2x, (a+b)(c+d): input text needs a space between any other operands, to keep their tokens apart.
bool needsSpaceBetween(Box const& left, Box const& right)
{
    if (isType(right, {BoxTypeNumber::FractionBox}))
        return true;
    Box const& end = *StripWrapperBoxes(&left);
    const bool isPlainNumber =
        end.is(BoxFlag::Leaf) && end.getLexicalClass() == NumberLexicalClass &&
        end.characters().find_first_not_of(u"0123456789.") == std::u16string_view::npos;
    const bool isBracketed =
        end.is(BoxTypeNumber::RowBox) && end.children().back()->getLexicalClass()->type() == ClosingToken;
    LexicalClass const* const begin = BoxFirstLeaf(const_cast<Box*>(&right))->getLexicalClass();
    return !(isPlainNumber || isBracketed) || !(begin == SymbolLexicalClass || begin->opens());
}

void writeExpression(RowBox const& row, TextStream* stream, BoxTextWriting const& info)
{
    const Children written = childrenToWrite(row, false);
    const bool isRow = written.size() != 1 || CountOptionsToWrite(row) > 0;
    ChangeTextStreamIndentLevel(stream, 1);
    if (isRow) {
        WriteStringToTextStream(stream, row.type().name);
        WriteMarkToTextStream(stream, "[{");
    }
    for (Box const* const each : written) {
        if (each != written.front())
            WriteMarkToTextStream(stream, ", ");
        each->writeToTextStream(stream, info);
    }
    if (isRow) {
        WriteMarkToTextStream(stream, "}");
        WriteBoxOptions(row, stream, info);
        WriteMarkToTextStream(stream, "]");
    }
    ChangeTextStreamIndentLevel(stream, -1);
}

// 1`+2 is a number, with its precision.
bool joinsNumber(Box const& number, Box const* next)
{
    const std::u16string_view sign = next ? next->characters() : std::u16string_view();
    return number.characters().ends_with(u'`') && (sign.starts_with(u'+') || sign.starts_with(u'-'));
}

// One row in a text that is no expression.
class RowTextWriter
{
public:
    RowTextWriter(RowBox const& row, TextStream* stream, BoxTextWriting const& outer)
        : row(row), stream(stream), info(outer)
    {
        if (row.rowKind() == RowKind::Comment && info.isPlainText())
            info.mode = BoxTextMode::PlainText;
    }

    bool write();

private:
    bool writeChildren();
    void writeBetween(int index);
    BoxTextWriting childInfo(int index) const;
    bool needsGroup(int index) const;
    bool isSpacedApart(Box const& child, Box const* next) const;

    RowBox const& row;
    TextStream* const stream;
    BoxTextWriting info;
    bool endsInOperand = false; // the child before
    std::int16_t operandPrecedence = 0;
};

bool RowTextWriter::write()
{
    const bool isFragment = info.isPlainText() && info.mode != BoxTextMode::PlainText && needsBoxSyntax(row);
    const bool hasParentheses = isFragment && NeedsRowParentheses(info);
    if (hasParentheses)
        WriteMarkToTextStream(stream, "(");
    if (isFragment) {
        WriteEscapedCharacter(stream, RawInterpret);
        info.mode = BoxTextMode::LinearSyntax;
        info.precedence = NeedsGroup;
    }
    const RowOperator rowOperator = GetBoxPrecedence(row);
    operandPrecedence = std::int16_t(rowOperator.operands);
    const bool isOneOfTwo = rowOperator.lexicalClass->next && rowOperator.lexicalClass->type() != InfixToken;
    const bool isGroup =
        info.mode == BoxTextMode::LinearSyntax && (rowOperator.own <= info.precedence || isOneOfTwo);
    if (isGroup) {
        const LinearGroup group(stream, info, true);
        writeChildren();
        endsInOperand = false;
    } else {
        writeChildren();
    }
    if (hasParentheses)
        WriteMarkToTextStream(stream, ")");
    return endsInOperand;
}

bool RowTextWriter::writeChildren()
{
    endsInOperand = info.followsOperand;
    for (int i = 0; i < row.childCount(); ++i) {
        Box const& child = *row.child(i);
        if (BoxIsInsertedToken(&child)) {
            writeBetween(i);
            continue;
        }
        endsInOperand = child.writeToTextStream(stream, childInfo(i));
        const bool isApart = info.isLinearSyntax() ? joinsNumber(child, row.child(i + 1))
                                                   : info.mode == BoxTextMode::SpacedText &&
                                                         isSpacedApart(child, row.child(i + 1));
        if (isApart) {
            WriteMarkToTextStream(stream, " ");
            endsInOperand = false;
        }
    }
    return endsInOperand;
}

// In the place of an operator that is not seen.
void RowTextWriter::writeBetween(int index)
{
    Box const* const left = index > 0 ? row.child(index - 1) : nullptr;
    Box const* const right = row.child(index + 1);
    const bool isSpace = info.mode == BoxTextMode::InputText
                             ? left && right && needsSpaceBetween(*left, *right)
                             : info.mode != BoxTextMode::PlainText;
    // In linear syntax a point has one behind it already.
    const bool hasSpace =
        info.isLinearSyntax() && left && left->is(BoxFlag::Leaf) && left->characters().ends_with(u'.');
    if (!isSpace || hasSpace)
        return;
    WriteMarkToTextStream(stream, " ");
    endsInOperand = false;
}

BoxTextWriting RowTextWriter::childInfo(int index) const
{
    BoxTextWriting inner = info;
    inner.followsOperand = endsInOperand;
    inner.followsTimes = index > 0 && isTimes(*row.child(index - 1));
    inner.isArgument = false;
    inner.precedence = needsGroup(index) ? NeedsGroup : operandPrecedence;
    if (info.mode == BoxTextMode::GroupedLinearSyntax)
        inner.precedence = 0;
    if (Box const* const next = row.child(index + 1)) {
        LexicalClass const* const lexicalClass = next->getLexicalClass();
        inner.unlimitedWidth = lexicalClass == InvisibleWhitespaceLexicalClass ||
                               (lexicalClass->hasSpacing() && !lexicalClass->breakBefore);
    }
    return inner;
}

// The last part of a script or fraction would take what follows for its own.
bool RowTextWriter::needsGroup(int index) const
{
    Box const* const next = row.child(index + 1);
    Box const& child = *row.child(index);
    const bool isOpenEnded =
        child.is(BoxFlag::Scripts) ||
        isType(child, {BoxTypeNumber::RadicalBox, BoxTypeNumber::SqrtBox, BoxTypeNumber::FractionBox});
    return next && isOpenEnded && info.isLinearSyntax() &&
           (BoxIsInsertedToken(next) || next->getLexicalClass() == ColonLexicalClass ||
            next->getLexicalClass()->type() == CallOpeningToken);
}

bool RowTextWriter::isSpacedApart(Box const& child, Box const* next) const
{
    constexpr int wide = 3;
    if (!next || child.getLexicalClass()->type() == WhitespaceToken ||
        next->getLexicalClass()->type() == WhitespaceToken)
        return false;
    return next->getLexicalClass()->leftSpace > wide || child.getLexicalClass()->rightSpace > wide;
}

}

void RowBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const& info) const
{
    const bool isToken = kind == RowKind::OneToken;
    if ((isToken && info.isInput) || isUntokenized(*this)) {
        const std::u16string text = joinedCharacters(*this);
        SYPutUnicodeString(link, text.data(), int(text.size()));
        return;
    }
    const Children written = childrenToWrite(*this, info.isInput);
    const int options = info.isInput ? 0 : CountOptionsToWrite(*this);
    if (isToken)
        SYPutFunction(link, TokenWrapper, 1);
    if (written.size() != 1 || options > 0) {
        SYPutFunction(link, type().name, 1 + options);
        SYPutFunction(link, "List", int(written.size()));
    }
    for (Box const* const each : written)
        each->writeToLink(link, info);
    if (options > 0)
        PutBoxOptions(*this, link);
}

void RowBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const& info) const
{
    std::vector<ChildFragment> fragments = FragmentsOfChildren(*this, start, end);
    if (fragments.size() > 1)
        std::erase_if(fragments,
                      [](ChildFragment const& fragment) { return BoxIsInsertedToken(fragment.box); });
    if (fragments.size() != 1) {
        SYPutFunction(link, type().name, 1);
        SYPutFunction(link, "List", int(fragments.size()));
    }
    for (ChildFragment const& fragment : fragments)
        fragment.box->writeFragmentToLink(link, fragment.start, fragment.end, info);
}

bool RowBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    if (!info.isExpression())
        return RowTextWriter(*this, stream, info).write();
    if (!info.keepsStructure)
        WriteStringToTextStream(stream, "\n");
    if (kind == RowKind::OneToken) {
        WriteStringToTextStream(stream, TokenWrapper);
        WriteMarkToTextStream(stream, "[");
    }
    writeExpression(*this, stream, info);
    if (kind == RowKind::OneToken)
        WriteClosingText(stream, info, "]");
    return false;
}
