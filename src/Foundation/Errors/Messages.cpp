#include "Foundation/Errors/Messages.h"

#include "Foundation/Assertions.h"
#include "Foundation/EntryGuard.h"
#include "Foundation/Errors/ErrorRecords.h"
#include "Foundation/Files/FileCalls.h"
#include "Foundation/String.h"
#include "Foundation/Text/CharacterClasses.h"
#include "Foundation/Text/UTF8.h"
#include "Foundation/TextResourceNames.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

namespace {

long lineOfNextReport = -1;

bool holdsWords(std::string_view text)
{
    for (std::size_t at = 0; at < text.size(); ++at) {
        const bool isBetween =
            at > 0 && at + 1 < text.size() && IsASCIILetter(text[at - 1]) && IsASCIILetter(text[at + 1]);
        if (text[at] < 0 || (text[at] == ' ' && isBetween))
            return true;
    }
    return false;
}

// What a report begins with is a name or an expression of a document. Its words are no report.
std::string withQuotedWords(std::string format, MessageArguments arguments)
{
    constexpr std::string_view name = "%s";
    const bool beginsWithWords = format.starts_with(name) && !arguments.empty() &&
                                 arguments[0].kind() == MessageArgument::Kind::Text &&
                                 holdsWords(arguments[0].text());
    return beginsWithWords ? "\"%s\"" + format.substr(name.size()) : std::move(format);
}

std::optional<std::string> messageText(MessageNumber number, MessageArguments arguments)
{
    if (number == kNoMessage || number == 0)
        return {};
    std::optional<std::string> text = GetMessageServices().text(number);
    if (!text) {
        const std::string_view builtIn = BuiltInTextResource(TextResource(number.value));
        if (builtIn.empty())
            return {};
        text = builtIn;
    }
    return FormatMessageText(withQuotedWords(std::move(*text), arguments), arguments);
}

std::string startupErrorText(MessageNumber number)
{
    return FormatMessageText("An error has occurred during startup.  Error type: %d.",
                             std::initializer_list<MessageArgument>{number.value});
}

std::string untranslatedText(MessageArguments arguments)
{
    return arguments.empty() ? std::string() : FormatMessageText(arguments[0].text(), arguments.subspan(1));
}

std::string takeLineSuffix()
{
    const long line = std::exchange(lineOfNextReport, -1);
    if (line == -1)
        return {};
    const MessageArgument argument = line;
    return messageText(TextResource::lineNumberSuffix, {&argument, 1})
        .value_or("\nLine number: " + std::to_string(line));
}

// Text and record are made behind the guard, but not the dialog: its event loop may run for long, and
// what fails meanwhile has to be reported too.
template <class MakeText>
void report(MessageKind kind, MessageNumber number, MakeText makeText)
{
    {
        // A report that the making of a report causes is dropped.
        static bool isReporting[int(MessageKind::Console) + 1] = {};
        const EntryGuard entry(isReporting[int(kind)]);
        if (!entry)
            return;
        ErrorRecord record = {.kind = kind, .number = number, .text = makeText()};
        // Console messages are counted before an object gets them.
        const bool isHeldBack =
            kind != MessageKind::Console && MessageCountExceeded(kind, number, record.text);
        if (!isHeldBack)
            record.actions = GetMessageServices().actions(kind);
        // Whoever saves a file asks for an error that waits: a repeated one is kept too, but does not disturb
        // again.
        if (!isHeldBack || kind == MessageKind::Error)
            RecordError(std::move(record));
        if (isHeldBack)
            return;
    }
    const bool isShownAtOnce = !IsStartupComplete() || GetMessageServices().isNestedModalLoop();
    if (isShownAtOnce && kind != MessageKind::QuietWarning)
        ShowErrorsDialog(true);
}

std::string corruptedInstallationText(MessageNumber number)
{
    return FormatMessageText(
        "The installation of Quorvelline may be corrupted (error %d). Please install it again, or "
        "contact technical support.",
        std::initializer_list<MessageArgument>{number.value});
}

std::string readRange(const char* path, long start, long end)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(OpenFileStream(path, "rb"), std::fclose);
    if (!file || std::fseek(file.get(), start, SEEK_SET) != 0)
        return {};
    std::string text(std::size_t(end - start), '\0');
    text.resize(std::fread(text.data(), 1, text.size(), file.get()));
    return text;
}

}

void ReportSeriousError(MessageNumber number, MessageArguments arguments)
{
    lineOfNextReport = -1;
    if (number == int(TextResource::outOfMemory))
        DisableNextConsoleEcho();
    report(MessageKind::Error, number,
           [&] { return messageText(number, arguments).value_or(corruptedInstallationText(number)); });
}

void ReportError(MessageNumber number, MessageArguments arguments)
{
    const std::string lineSuffix = takeLineSuffix();
    report(MessageKind::Warning, number, [&] {
        if (number == kUntranslatedMessage)
            return untranslatedText(arguments) + "\nWarning: untranslated error message" + lineSuffix;
        return messageText(number, arguments).value_or(startupErrorText(number)) + lineSuffix;
    });
}

void RecordErrorQuietly(MessageNumber number, MessageArguments arguments)
{
    lineOfNextReport = -1;
    report(MessageKind::QuietWarning, number, [&] {
        return number == kUntranslatedMessage ? untranslatedText(arguments)
                                              : messageText(number, arguments).value_or("");
    });
}

void ReportErrorOfObject(MessageNumber number, MessageArguments arguments)
{
    MessageServices const& services = GetMessageServices();
    if (!services.isInErrorScope() && MessageCountExceeded(MessageKind::Console, number)) {
        lineOfNextReport = -1;
        return;
    }
    String text;
    {
        static bool isFormatting = false;
        const EntryGuard entry(isFormatting);
        if (!entry)
            return;
        text = ConsoleMessageText(number, arguments);
    }
    services.dispatchConsoleMessage(text, number);
    lineOfNextReport = -1;
}

void ReportConsoleError(String const& text, MessageNumber number)
{
    const std::string lineSuffix = takeLineSuffix();
    report(MessageKind::Console, number, [&] { return text.toLinkText() + lineSuffix; });
}

void ReportInternalErrorMessage(AssertionFailure const& failure)
{
    static bool isReporting = false;
    const EntryGuard entry(isReporting);
    if (!entry)
        return;
    const MessageArgument arguments[] = {failure.expression, failure.file, failure.line};
    ReportConsoleError(ConsoleMessageText(TextResource::internalError, arguments),
                       TextResource::internalError);
}

String ConsoleMessageText(MessageNumber number, MessageArguments arguments)
{
    if (number == kUntranslatedMessage) {
        AssertionFailed("false"); // console messages have to be translated
        return String(untranslatedText(arguments).c_str());
    }
    return String(messageText(number, arguments).value_or(startupErrorText(number)).c_str());
}

void ReportFileSyntaxError(MessageNumber number, const char* path, const char* sourceName,
                           std::string_view excerpt, long position, long start, long end)
{
    constexpr std::size_t longestReport = 1019;
    const std::string_view source = path ? path : sourceName ? sourceName : "";
    const std::string_view name = path ? source.substr(source.rfind('/') + 1) : source;
    const std::size_t taken = messageText(number, {}).value_or("").size() + name.size();
    const std::size_t room = longestReport - std::min(taken, longestReport);

    end = std::max(end, 0L);
    start = std::clamp(start, end - std::min(long(room), end), end);
    const std::string quoted = path ? readRange(path, start, end)
                                    : std::string(excerpt.substr(std::min(std::size_t(start), excerpt.size()),
                                                                 std::size_t(end - start)));
    // The end, as much as fits beside the message's own text.
    const std::string_view quotedText =
        std::string_view(quoted).substr(quoted.size() - std::min(quoted.size(), room));
    if (name.empty())
        ReportSeriousError(number, position, quotedText);
    else
        ReportSeriousError(number, position, name, quotedText);
}

void SetLineNumberOfNextReport(long line)
{
    lineOfNextReport = line;
}
