#include "Expressions/ParseExpr.h"

#include "Expressions/Links/ExprReader.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Objects/ExprTable.h"
#include "Expressions/Text/JoinedLines.h"
#include "Expressions/Text/TextDecoding.h"
#include "Expressions/Text/TextParser.h"
#include "Foundation/Assertions.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Streams/StreamEncoding.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/Handles.h"

#include <algorithm>
#include <optional>

namespace {

SYEnvironment* linkEnvironment = nullptr;

// Texts of notebooks and links stay far below; a file that is longer is something else.
constexpr std::size_t longestText = 0x7FFFFFFF;
// Shorter texts are read before a reader of plain parts is made.
constexpr std::size_t shortestWithPlainParts = 1024;
// Boxes take a place in the table of expressions for about so much of their text.
constexpr std::size_t bytesForEachEntry = 80;

// Counts a character once however many bytes it takes, and a CR LF as one.
ParserOffsets offsetsOf(std::string_view text, std::size_t first, std::size_t last)
{
    ParserOffsets offsets{0, 0, 1};
    if (!CheckThat(first <= last && last <= text.size() + TextPadding))
        return offsets;
    for (std::size_t i = 0; i < last; ++i) {
        const bool isCounted = (text[i] & 0xC0) != 0x80 && !(text[i] == '\n' && i > 0 && text[i - 1] == '\r');
        if (i < first) {
            offsets.first += isCounted;
            offsets.line += isCounted && (text[i] == '\n' || text[i] == '\r');
        }
        offsets.last += isCounted;
    }
    offsets.last = std::max(offsets.first, offsets.last - 1);
    return offsets;
}

// Texts in memory are joined in pieces too, when only their first expression is wanted.
constexpr std::size_t firstPiece = 64 * 1024;

// A text with TextPadding zeros behind it, on its way to a link or to an expression.
struct Parse
{
    ParseMode modes;
    ParserOffsets* offsets;
    ParseProgress progress = nullptr;
    void* progressData = nullptr;
    SYLink** link = nullptr;
    ExprRef* expression = nullptr;
    std::size_t position = 0; // behind the last token taken
    bool needsMoreText = false;
    bool needsJoinedLines = false;
    std::size_t firstWrong = 0, behindWrong = 0;

    ParserStatus run(std::string_view text, bool isCut)
    {
        if (text.size() >= longestText)
            return ParserStatus::Unreadable;
        ParserStatus status = read(text, isCut, false);
        if (!needsMoreText && (needsJoinedLines || status == ParserStatus::SyntaxError))
            status = readJoined(text, isCut, status);
        if (status == ParserStatus::SyntaxError && !needsMoreText && offsets)
            *offsets = offsetsOf(text, firstWrong, behindWrong);
        return status;
    }

    ParserStatus runCopy(std::string_view text)
    {
        std::string padded;
        padded.reserve(text.size() + TextPadding);
        padded.append(text).append(TextPadding, '\0');
        return run({padded.data(), text.size()}, false);
    }

private:
    // What was wrong may have been a break in a token.
    ParserStatus readJoined(std::string_view text, bool isCut, ParserStatus before)
    {
        for (std::size_t size = modes & ParseMode::One ? firstPiece : text.size();; size *= 2) {
            const std::string_view piece = text.substr(0, size);
            const bool isPiece = piece.size() < text.size();
            const JoinedLines lines(piece);
            if (!isPiece && !lines.isChanged() && !needsJoinedLines)
                return before;
            const ParserStatus status = read(lines.text(), isCut || isPiece, true);
            if (needsMoreText && isPiece)
                continue;
            for (std::size_t* const place : {&position, &firstWrong, &behindWrong})
                *place = lines.placeInSource(*place);
            return status;
        }
    }

    ParserStatus read(std::string_view text, bool isCut, bool isJoined)
    {
        TextParser parser(text, modes, isCut);
        if (isJoined)
            parser.takeJoinsForBlanks();
        if (modes & ParseMode::Progress)
            parser.setProgress(progress, progressData);
        std::optional<PlainExprReader> plainParts;
        if (expression && text.size() >= shortestWithPlainParts) {
            parser.readPlainPartsWith(&plainParts.emplace());
            if (!(modes & ParseMode::One))
                ExprTable::expect(text.size() / bytesForEachEntry);
        }
        const ParserStatus status = parser.parse();
        position = parser.position();
        needsMoreText = parser.needsMoreText();
        needsJoinedLines = parser.needsJoinedLines();
        if (status == ParserStatus::SyntaxError) {
            firstWrong = std::size_t(parser.errorText().data() - text.data());
            behindWrong = firstWrong + parser.errorText().size();
        }
        if (status != ParserStatus::Read || needsMoreText || needsJoinedLines)
            return status;
        if (link) {
            *link = SYLoopbackOpen(ExprLinkEnvironment());
            parser.tokens().deliver(*link);
        }
        if (expression) {
            const SYLinkHandle tokens(SYLoopbackOpen(ExprLinkEnvironment()));
            parser.tokens().deliver(tokens.get());
            *expression = ExprReader(tokens.get(), nullptr, plainParts ? &*plainParts : nullptr).read();
        }
        return status;
    }
};

// From the stream's position on; 0 for what has no length, such as a pipe.
std::size_t lengthOfRest(TextStream* stream, long start)
{
    const bool hasLength = SeekTextStream(stream, 0, SEEK_END) == 0;
    const long end = hasLength ? TellTextStream(stream) : start;
    SeekTextStream(stream, start, SEEK_SET);
    return std::size_t(std::max(end - start, 0L));
}

// Adds what the file still holds, up to this size. False when that was all.
bool readUpTo(TextStream* stream, std::size_t size, std::string& text)
{
    const std::size_t before = text.size();
    text.resize(size);
    const int read = ReadTextStream(text.data() + before, 1, int(size - before), stream);
    text.resize(before + std::size_t(std::max(read, 0)));
    return text.size() == size;
}

// Reads as much as it takes: a cell somewhere in a long file costs its own length.
ParserStatus parseFile(TextStream* stream, long start, Parse& parse)
{
    // One byte more than there is shows that the text is whole.
    std::size_t size =
        parse.modes & ParseMode::One ? firstPiece : std::max(firstPiece, lengthOfRest(stream, start) + 1);
    std::string text;
    for (; size < longestText; size *= 2) {
        const bool isCut = readUpTo(stream, size, text);
        const std::size_t length = text.size();
        text.append(TextPadding, '\0');
        const ParserStatus status = parse.run({text.data(), length}, isCut);
        if (!parse.needsMoreText)
            return status;
        text.resize(length);
    }
    return ParserStatus::Unreadable;
}

bool holdsWideCharacters(TextStream* stream)
{
    Font* const font = GetTextStreamFont(stream);
    return font && GetStreamFonts().encodingOf(font).kind() == CharacterSetKind::Unicode;
}

// 16-bit characters, the high byte first, as UTF-8.
std::string narrowed(std::string_view bytes)
{
    std::u16string characters(bytes.size() / 2, 0);
    for (std::size_t i = 0; i < characters.size(); ++i)
        characters[i] = char16_t(std::uint8_t(bytes[2 * i]) << 8 | std::uint8_t(bytes[2 * i + 1]));
    return ToUTF8(characters);
}

// The stream's position is set to its end.
std::string textOfRest(TextStream* stream, long start)
{
    if (!!IsTextStreamInMemory(stream)) {
        const std::string_view text = GetTextStreamText(stream);
        return std::string(text.substr(std::min(std::size_t(start), text.size())));
    }
    std::string text;
    for (std::size_t size = lengthOfRest(stream, start) + 1; readUpTo(stream, size, text); size *= 2)
        ;
    return text;
}

ParserStatus parseWideText(TextStream* stream, long start, Parse& parse)
{
    const std::string text = narrowed(textOfRest(stream, start));
    const ParserStatus status = parse.runCopy(text);
    parse.position = 2 * FromUTF8(std::string_view(text).substr(0, parse.position)).size();
    return status;
}

ParserStatus parseStream(TextStream* stream, Parse parse)
{
    const long start = TellTextStream(stream);
    ParserStatus status;
    if (holdsWideCharacters(stream)) {
        status = parseWideText(stream, start, parse);
    } else if (!IsTextStreamInMemory(stream)) {
        status = parseFile(stream, start, parse);
    } else {
        std::string_view text = GetTextStreamText(stream, TextPadding);
        text.remove_prefix(std::min(std::size_t(start), text.size()));
        status = parse.run(text, false);
    }
    SeekTextStream(stream, start + long(parse.position), SEEK_SET);
    return status;
}

// Bytes as they are read in strings.
std::u16string charactersOfBytes(std::string_view text)
{
    std::u16string characters;
    for (char const* at = text.data(); at < text.data() + text.size();) {
        const TextCharacter character =
            *at < 0 ? DecodeTextCharacter(at, text.data() + text.size()) : TextCharacter{char32_t(*at), 1};
        AppendCharacter(characters, character.code);
        at += character.length;
    }
    return characters;
}

}

SYEnvironment* ExprLinkEnvironment()
{
    if (!linkEnvironment)
        linkEnvironment = SYInitialize();
    return linkEnvironment;
}

ParserStatus ParseTextStreamToLink(TextStream* stream, ParseMode modes, ParserOffsets* offsets,
                                   ParseProgress progress, void* progressData, SYLink** link)
{
    return parseStream(stream, {modes, offsets, progress, progressData, link});
}

ParserStatus ParseTextToLink(std::string_view text, ParseMode modes, ParserOffsets* offsets, SYLink** link)
{
    return Parse{modes, offsets, nullptr, nullptr, link}.runCopy(text);
}

ExprRef ParseStringToExpr(std::string_view text, TextEncoding encoding, int errorMode)
{
    // In link text a byte is a character, never a piece of one.
    const bool isWidened =
        encoding == TextEncoding::LinkText && std::ranges::any_of(text, [](char c) { return c < 0; });
    const std::string widened = isWidened ? ToUTF8(WidenBytes(std::string(text).c_str())) : std::string();
    ParserOffsets offsets;
    ExprRef expression;
    Parse{.modes = ParseMode::All, .offsets = &offsets, .expression = &expression}.runCopy(isWidened ? widened
                                                                                                     : text);
    if (expression || errorMode == UnparsedAsNull)
        return expression;
    if (errorMode == UnparsedAsString)
        return encoding == TextEncoding::LinkText ? MakeStringExpr(text)
                                                  : MakeStringExprFromUnicode(charactersOfBytes(text));
    ReportFileSyntaxError(errorMode, nullptr, "", text, offsets.line, offsets.first, offsets.last + 1);
    return nullptr;
}
