#include "Expressions/ParseExpr.h"

#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkStrings.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/Text/TextParser.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Synaptor/Handles.h"

#include <algorithm>

namespace {

SYEnvironment* linkEnvironment = nullptr;

// Texts of notebooks and links stay far below; a file that is longer is something else.
constexpr std::size_t longestText = 0x7FFFFFFF;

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

// Opens the link that a successful parse gives to the caller.
ParserStatus finishParse(TextParser& parser, std::string_view text, ParserOffsets* offsets, SYLink** link)
{
    const ParserStatus status = parser.parse();
    if (status == ParserStatus::SyntaxError && offsets)
        *offsets = offsetsOf(text, parser.errorText());
    if (status != ParserStatus::Read || !link)
        return status;
    *link = SYLoopbackOpen(ExprLinkEnvironment());
    parser.tokens().deliver(*link);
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

ParserStatus ParseTextToLink(std::string_view text, ParseMode modes, ParserOffsets* offsets, SYLink** link)
{
    if (text.size() >= longestText)
        return ParserStatus::Unreadable;
    std::string padded;
    padded.reserve(text.size() + TextPadding);
    padded.append(text).append(TextPadding, '\0');
    const std::string_view source(padded.data(), text.size());
    TextParser parser(source, modes);
    return finishParse(parser, source, offsets, link);
}

ExprRef ParseStringToExpr(std::string_view text, TextEncoding encoding, int errorMode)
{
    // In link text a byte is a character, never a piece of one.
    const bool isWidened =
        encoding == TextEncoding::LinkText && std::ranges::any_of(text, [](char c) { return c < 0; });
    const std::string widened = isWidened ? ToUTF8(WidenCString(std::string(text).c_str())) : std::string();
    SYLink* opened = nullptr;
    ParserOffsets offsets;
    ParseTextToLink(isWidened ? widened : text, ParseMode::All, &offsets, &opened);
    const SYLinkHandle link(opened);
    ExprRef expression = link ? ReadExprFromLink(link.get()) : nullptr;
    if (expression || errorMode == UnparsedAsNull)
        return expression;
    if (errorMode == UnparsedAsString)
        return MakeStringExpr(encoding == TextEncoding::LinkText
                                  ? std::string(text)
                                  : ByteCountToSYString(text.data(), int(text.size())));
    ReportFileSyntaxError(errorMode, nullptr, "", text, offsets.line, offsets.first, offsets.last + 1);
    return nullptr;
}
