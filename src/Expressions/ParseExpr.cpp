#include "Expressions/ParseExpr.h"

#include "Expressions/Links/ExprReader.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Objects/ExprTable.h"
#include "Expressions/Text/TextParser.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Streams/NoteStream.h"
#include "Foundation/Streams/StreamEncoding.h"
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
ParserOffsets offsetsOf(std::string_view text, std::string_view error)
{
    ParserOffsets offsets{0, 0, 1};
    const std::size_t first = std::size_t(error.data() - text.data());
    for (std::size_t i = 0; i < first + error.size(); ++i) {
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

    ParserStatus run(std::string_view text, bool isCut)
    {
        if (text.size() >= longestText)
            return ParserStatus::Unreadable;
        TextParser parser(text, modes, isCut);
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
        if (needsMoreText)
            return status;
        if (status == ParserStatus::SyntaxError && offsets)
            *offsets = offsetsOf(text, parser.errorText());
        if (status == ParserStatus::Read && link) {
            *link = SYLoopbackOpen(ExprLinkEnvironment());
            parser.tokens().deliver(*link);
        }
        if (status == ParserStatus::Read && expression) {
            const SYLinkHandle tokens(SYLoopbackOpen(ExprLinkEnvironment()));
            parser.tokens().deliver(tokens.get());
            *expression = ExprReader(tokens.get(), nullptr, plainParts ? &*plainParts : nullptr).read();
        }
        return status;
    }

    ParserStatus runCopy(std::string_view text)
    {
        std::string padded;
        padded.reserve(text.size() + TextPadding);
        padded.append(text).append(TextPadding, '\0');
        return run({padded.data(), text.size()}, false);
    }
};

// Reads as much as it takes: a cell somewhere in a long file costs its own length.
ParserStatus parseFile(sNoteStream* stream, long start, Parse& parse)
{
    constexpr std::size_t firstPiece = 64 * 1024;
    std::size_t size = parse.modes & ParseMode::One
                           ? firstPiece
                           : std::size_t(std::max(GetNoteStreamLength(stream) - start, 0L)) + 1;
    std::string text;
    for (;; size *= 2) {
        const std::size_t before = text.size();
        text.resize(size + TextPadding);
        const int read = ReadNoteStream(text.data() + before, 1, int(size - before), stream);
        text.resize(before + std::size_t(std::max(read, 0)));
        const bool isCut = text.size() == size;
        const std::size_t length = text.size();
        text.append(TextPadding, '\0');
        const ParserStatus status = parse.run({text.data(), length}, isCut);
        if (!parse.needsMoreText)
            return status;
        text.resize(length);
    }
}

bool holdsWideCharacters(sNoteStream* stream)
{
    sNoteFont* const font = GetNoteStreamFont(stream);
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

ParserStatus parseStream(sNoteStream* stream, Parse parse)
{
    const long start = TellNoteStream(stream);
    ParserStatus status;
    if (GetNoteStreamFile(stream)) {
        status = parseFile(stream, start, parse);
    } else {
        std::string_view text = GetNoteStreamText(stream, TextPadding);
        text.remove_prefix(std::min(std::size_t(start), text.size()));
        status = holdsWideCharacters(stream) ? parse.runCopy(narrowed(text)) : parse.run(text, false);
    }
    SeekNoteStream(stream, start + long(parse.position), SEEK_SET);
    return status;
}

}

SYEnvironment* ExprLinkEnvironment()
{
    if (!linkEnvironment)
        linkEnvironment = SYInitialize();
    return linkEnvironment;
}

void SetExprLinkEnvironment(SYEnvironment* environment)
{
    linkEnvironment = environment;
}

ParserStatus ParseNoteStreamToLink(sNoteStream* stream, ParseMode modes, ParserOffsets* offsets,
                                   ParseProgress progress, void* progressData, SYLink** link)
{
    return parseStream(stream, {modes, offsets, progress, progressData, link});
}

ParserStatus ParseNoteStreamToExpr(sNoteStream* stream, ParseMode modes, ParserOffsets* offsets,
                                   ExprRef& expression)
{
    return parseStream(stream, {.modes = modes, .offsets = offsets, .expression = &expression});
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
    const std::string widened = isWidened ? ToUTF8(WidenCString(std::string(text).c_str())) : std::string();
    ParserOffsets offsets;
    ExprRef expression;
    Parse{.modes = ParseMode::All, .offsets = &offsets, .expression = &expression}.runCopy(isWidened ? widened
                                                                                                     : text);
    if (expression || errorMode == UnparsedAsNull)
        return expression;
    if (errorMode == UnparsedAsString)
        return MakeStringExpr(encoding == TextEncoding::LinkText
                                  ? std::string(text)
                                  : ByteCountToSYString(text.data(), int(text.size())));
    ReportFileSyntaxError(errorMode, nullptr, "", text, offsets.line, offsets.first, offsets.last + 1);
    return nullptr;
}
