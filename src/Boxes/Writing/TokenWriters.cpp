// The characters of tokens, to links and as text.
#include "Boxes/BoxKinds.h"
#include "Boxes/Writing/BoxText.h"
#include "Expressions/LexicalClass.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <string>

namespace {

// Spaces that only look different are stored as what they are.
std::u16string withPlainSpaces(std::u16string_view characters)
{
    std::u16string text(characters);
    std::ranges::replace_if(text, IsSpaceVariant, u' ');
    return text;
}

std::u16string inPlainText(std::u16string_view characters)
{
    std::u16string text = withPlainSpaces(characters);
    std::ranges::replace(text, IndentingNewlineCharacter, u'\n');
    return text;
}

// Linear syntax drops bare blanks and has escapes of its own.
std::u16string inLinearSyntax(std::u16string_view characters)
{
    std::u16string text;
    for (const Unicode character : withPlainSpaces(characters)) {
        switch (character) {
        case '\t':
            text += u"\\t";
            break;
        case '\n':
        case '\f':
        case '\r':
            text += u"\\n";
            break;
        case ' ':
        case '\\':
            text += u'\\';
            [[fallthrough]];
        default:
            text += character;
        }
    }
    return text;
}

// What a scanner takes for something else when it meets the characters again.
bool needsQuotes(std::u16string_view characters, LexicalClass const* lexicalClass)
{
    return lexicalClass == DefaultLexicalClass || lexicalClass == FileNameLexicalClass ||
           lexicalClass == RestOfLineLexicalClass || characters.find(u'"') != characters.npos;
}

// Linear syntax that becomes boxes when it is laid out.
bool isUnreadGroup(std::u16string_view characters, LexicalClass const* lexicalClass)
{
    return lexicalClass == DefaultLexicalClass && characters.size() > 1 && characters.front() == RawOpen &&
           characters.back() == RawClose;
}

// As it came. Strings in it have escapes of their own.
void writeUnreadGroup(std::u16string_view group, TextStream* stream)
{
    const auto endsText = [](Unicode c) { return c == '"' || c == RawBlank || IsLinearSyntaxCharacter(c); };
    while (!group.empty()) {
        const Unicode first = group.front();
        std::size_t length = 1;
        if (first == '"') {
            while (length < group.size() && group[length] != '"')
                length += group[length] == '\\' ? 2 : 1;
            length = std::min(length + 1, group.size());
            // Its characters may stand there by their names.
            WriteUnicodeToTextStream(stream, WithResolvedCharacterEscapes(group.substr(0, length)));
        } else if (first == RawBlank) {
            WriteMarkToTextStream(stream, " ");
        } else if (IsLinearSyntaxCharacter(first)) {
            WriteEscapedCharacter(stream, first);
        } else {
            length = std::size_t(std::ranges::find_if(group, endsText) - group.begin());
            WriteUnicodeToTextStream(stream, inLinearSyntax(group.substr(0, length)));
        }
        group.remove_prefix(length);
    }
}

// No line ends inside the token; behind it one may, unless it holds on to what follows.
void writeUnit(std::u16string_view text, LexicalClass const* lexicalClass, TextStream* stream,
               BoxTextWriting const& info)
{
    const bool holdsOn = info.unlimitedWidth || lexicalClass == InvisibleWhitespaceLexicalClass ||
                         (lexicalClass->hasSpacing() && !lexicalClass->breakAfter);
    const std::size_t together = holdsOn || text.empty() ? text.size() : text.size() - 1;
    const bool isOperator = lexicalClass->type() < OperandToken && text.size() > 1;
    const bool wasUnit = SetTextStreamUnitMode(stream, true);
    const bool brokeLines = GetTextStreamLineBreakMode(stream);
    SetTextStreamLineBreakMode(stream, brokeLines && !isOperator);
    WriteUnicodeToTextStream(stream, text.substr(0, together));
    SetTextStreamLineBreakMode(stream, brokeLines);
    SetTextStreamUnitMode(stream, wasUnit);
    WriteUnicodeToTextStream(stream, text.substr(together));
}

bool writeInLinearSyntax(std::u16string_view characters, LexicalClass const* lexicalClass, TextStream* stream,
                         BoxTextWriting const& info)
{
    if (isUnreadGroup(characters, lexicalClass)) {
        writeUnreadGroup(characters, stream);
        return false;
    }
    if (needsQuotes(characters, lexicalClass)) {
        const LinearGroup group(stream, info, info.precedence > RawBoxLexicalClass->precedence);
        WriteEscapedCharacter(stream, RawBox);
        WriteQuotedUnicodeToTextStream(stream, characters);
        return false;
    }
    const std::u16string text = inLinearSyntax(characters);
    const bool isSpaceInRow = lexicalClass->type() == WhitespaceToken && !info.isArgument;
    if (info.precedence >= NeedsGroup && !isSpaceInRow) {
        const LinearGroup group(stream, info, true);
        writeUnit(text, lexicalClass, stream, info);
        return false;
    }
    const bool isOperand = lexicalClass->type() == OperandToken;
    // A point beside a digit would belong to the number.
    const bool isOpenLeft = text.starts_with(u'.');
    const bool isOpenRight = text.ends_with(u'.');
    if (isOpenLeft || (isOperand && info.followsOperand))
        WriteMarkToTextStream(stream, " ");
    writeUnit(text, lexicalClass, stream, info);
    if (isOpenRight)
        WriteMarkToTextStream(stream, " ");
    return isOperand && !isOpenRight;
}

}

bool WriteTokenToTextStream(std::u16string_view characters, LexicalClass const* lexicalClass,
                            TextStream* stream, BoxTextWriting const& info)
{
    if (lexicalClass->implicit)
        characters = {};
    if (info.isLinearSyntax())
        return writeInLinearSyntax(characters, lexicalClass, stream, info);
    if (info.isExpression()) {
        WriteQuotedUnicodeToTextStream(stream, withPlainSpaces(characters));
        return false;
    }
    writeUnit(inPlainText(characters), lexicalClass, stream, info);
    return lexicalClass->type() == OperandToken;
}

bool LeafBox::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    return WriteTokenToTextStream(characters(), getLexicalClass(), stream, info);
}

void LeafBox::writeUnnumberedToLink(SYLink* link, BoxLinkWriting const&) const
{
    PutTokenRange(characters(), getLexicalClass(), 0, int(characters().size()), link);
}

void LeafBox::writeFragmentToLink(SYLink* link, int start, int end, BoxLinkWriting const&) const
{
    PutTokenRange(characters(), getLexicalClass(), start, end, link);
}

void PutTokenRange(std::u16string_view characters, LexicalClass const* lexicalClass, int start, int end,
                   SYLink* link)
{
    const int length = lexicalClass->implicit ? 0 : int(characters.size());
    const int from = std::clamp(start, 0, length);
    const std::u16string text = withPlainSpaces(
        characters.substr(std::size_t(from), std::size_t(std::clamp(end, from, length) - from)));
    SYPutUnicodeString(link, text.data(), int(text.size()));
}
