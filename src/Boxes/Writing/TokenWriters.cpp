// The characters of tokens, to links and as text.
#include "Boxes/BoxKinds.h"
#include "Boxes/Writing/BoxText.h"
#include "Expressions/LexicalInfo.h"
#include "Foundation/Streams/NoteStream.h"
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
bool needsQuotes(std::u16string_view characters, LexicalInfo const* lexInfo)
{
    return lexInfo == DefaultLexInfo || lexInfo == FileNameLexInfo || lexInfo == RestOfLineLexInfo ||
           characters.find(u'"') != characters.npos;
}

// Linear syntax that becomes boxes when it is laid out.
bool isUnreadGroup(std::u16string_view characters, LexicalInfo const* lexInfo)
{
    return lexInfo == DefaultLexInfo && characters.size() > 1 && characters.front() == RawOpen &&
           characters.back() == RawClose;
}

// As it came. Strings in it have escapes of their own.
void writeUnreadGroup(std::u16string_view group, sNoteStream* stream)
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
            WriteUnicodeToNoteStream(stream, WithResolvedCharacterEscapes(group.substr(0, length)));
        } else if (first == RawBlank) {
            WriteMarkToNoteStream(stream, " ");
        } else if (IsLinearSyntaxCharacter(first)) {
            WriteEscapedChar(stream, first);
        } else {
            length = std::size_t(std::ranges::find_if(group, endsText) - group.begin());
            WriteUnicodeToNoteStream(stream, inLinearSyntax(group.substr(0, length)));
        }
        group.remove_prefix(length);
    }
}

// No line ends inside the token; behind it one may, unless it holds on to what follows.
void writeUnit(std::u16string_view text, LexicalInfo const* lexInfo, sNoteStream* stream,
               BoxToNoteStreamInfo const& info)
{
    const bool holdsOn = info.unlimitedWidth || lexInfo == InvisibleWhitespaceLexInfo ||
                         (lexInfo->hasSpacing() && !lexInfo->breakAfter);
    const std::size_t together = holdsOn || text.empty() ? text.size() : text.size() - 1;
    const bool isOperator = lexInfo->type() < eOperand && text.size() > 1;
    const bool wasUnit = SetNoteStreamEscapeMode(stream, true);
    const bool brokeLines = GetNoteStreamLineBreakMode(stream);
    SetNoteStreamLineBreakMode(stream, brokeLines && !isOperator);
    WriteUnicodeToNoteStream(stream, text.substr(0, together));
    SetNoteStreamLineBreakMode(stream, brokeLines);
    SetNoteStreamEscapeMode(stream, wasUnit);
    WriteUnicodeToNoteStream(stream, text.substr(together));
}

bool writeInLinearSyntax(std::u16string_view characters, LexicalInfo const* lexInfo, sNoteStream* stream,
                         BoxToNoteStreamInfo const& info)
{
    if (isUnreadGroup(characters, lexInfo)) {
        writeUnreadGroup(characters, stream);
        return false;
    }
    if (needsQuotes(characters, lexInfo)) {
        const LinearGroup group(stream, info, info.precedence > RawBoxLexInfo->precedence);
        WriteEscapedChar(stream, RawBox);
        WriteQuotedUnicodeToNoteStream(stream, characters);
        return false;
    }
    const std::u16string text = inLinearSyntax(characters);
    const bool isSpaceInRow = lexInfo->type() == eWhitespace && !info.isArgument;
    if (info.precedence >= NeedsGroup && !isSpaceInRow) {
        const LinearGroup group(stream, info, true);
        writeUnit(text, lexInfo, stream, info);
        return false;
    }
    const bool isOperand = lexInfo->type() == eOperand;
    // A point beside a digit would belong to the number.
    const bool isOpenLeft = text.starts_with(u'.');
    const bool isOpenRight = text.ends_with(u'.');
    if (isOpenLeft || (isOperand && info.followsOperand))
        WriteMarkToNoteStream(stream, " ");
    writeUnit(text, lexInfo, stream, info);
    if (isOpenRight)
        WriteMarkToNoteStream(stream, " ");
    return isOperand && !isOpenRight;
}

}

bool WriteTokenToNoteStream(std::u16string_view characters, LexicalInfo const* lexInfo, sNoteStream* stream,
                            BoxToNoteStreamInfo const& info)
{
    if (lexInfo->implicit)
        characters = {};
    if (info.isLinearSyntax())
        return writeInLinearSyntax(characters, lexInfo, stream, info);
    if (info.isExpression()) {
        WriteQuotedUnicodeToNoteStream(stream, withPlainSpaces(characters));
        return false;
    }
    writeUnit(inPlainText(characters), lexInfo, stream, info);
    return lexInfo->type() == eOperand;
}

bool LeafBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    return WriteTokenToNoteStream(characters(), getLexInfo(), stream, info);
}

void LeafBox::rawWriteToSynaptor(SYLink* link, BoxToSynaptorInfo const&) const
{
    SYPutTokenRange(characters(), getLexInfo(), 0, int(characters().size()), link);
}

void LeafBox::writeMarkedUpFragmentToSynaptor(SYLink* link, int start, int end,
                                              BoxToSynaptorInfo const&) const
{
    SYPutTokenRange(characters(), getLexInfo(), start, end, link);
}

void SYPutTokenRange(std::u16string_view characters, LexicalInfo const* lexInfo, int start, int end,
                     SYLink* link)
{
    const int length = lexInfo->implicit ? 0 : int(characters.size());
    const int from = std::clamp(start, 0, length);
    const std::u16string text = withPlainSpaces(
        characters.substr(std::size_t(from), std::size_t(std::clamp(end, from, length) - from)));
    SYPutUnicodeString(link, text.data(), int(text.size()));
}
