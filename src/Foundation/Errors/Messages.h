// Everything the user is told about a problem is a numbered message: a text of the resources with places for
// arguments as in printf. Four functions report one and say how serious it is; the user's settings say what
// follows: a beep, a line on the console, the errors dialog. Arguments are checked against the text, so that
// a changed or damaged resource can never read what is not there.
#pragma once

#include "Foundation/String.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

enum class TextResource : int;

class MessageArgument
{
public:
    enum class Kind
    {
        Integer,
        Real,
        Text
    };

    template <class T>
    requires std::is_integral_v<T> || std::is_enum_v<T> MessageArgument(T value)
        : kind_(Kind::Integer), integer_(std::int64_t(value))
    {}
    MessageArgument(double value) : kind_(Kind::Real), real_(value) {}
    MessageArgument(const char* text) : kind_(Kind::Text), text_(text ? text : "") {}
    MessageArgument(std::string_view text) : kind_(Kind::Text), text_(text) {}
    MessageArgument(std::string const& text) : kind_(Kind::Text), text_(text) {}

    Kind kind() const { return kind_; }
    std::int64_t integer() const { return integer_; }
    double real() const { return real_; }
    std::string_view text() const { return text_; }

private:
    Kind kind_;
    std::int64_t integer_ = 0;
    double real_ = 0;
    std::string_view text_;
};
using MessageArguments = std::span<const MessageArgument>;

// printf with checked arguments: a place whose argument is missing or of another kind stays empty.
std::string FormatMessageText(std::string_view format, MessageArguments arguments);

// Code names a message (TextResource::cantUndoThat); only numbers that are worked out, such as a link
// error's, are given as numbers.
struct MessageNumber
{
    constexpr MessageNumber(TextResource text) : value(int(text)) {}
    constexpr MessageNumber(int number) : value(number) {}
    constexpr operator int() const { return value; }

    int value;
};

// These numbers stand for no text of the resources.
constexpr int kNoMessage = -1;
constexpr int kUntranslatedMessage = -2; // the first argument is the format

void ReportSeriousError(MessageNumber number, MessageArguments arguments);
void ReportError(MessageNumber number, MessageArguments arguments);
void RecordErrorQuietly(MessageNumber number, MessageArguments arguments);
void ReportErrorOfObject(MessageNumber number, MessageArguments arguments);

// A serious error; it stops a start-up.
template <class... Arguments>
void ReportSeriousError(MessageNumber number, Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    ReportSeriousError(number, MessageArguments(list, sizeof...(arguments)));
}

// A warning.
template <class... Arguments>
void ReportError(MessageNumber number, Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    ReportError(number, MessageArguments(list, sizeof...(arguments)));
}

// A warning that opens no dialog.
template <class... Arguments>
void RecordErrorQuietly(MessageNumber number, Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    RecordErrorQuietly(number, MessageArguments(list, sizeof...(arguments)));
}

// A message about the object being worked on, which keeps it; without such an object it goes to the console.
template <class... Arguments>
void ReportErrorOfObject(MessageNumber number, Arguments const&... arguments)
{
    const MessageArgument list[] = {arguments..., 0};
    ReportErrorOfObject(number, MessageArguments(list, sizeof...(arguments)));
}

// An error about the characters start to end of a text: those of the file, or of `excerpt` when there is no
// path.
void ReportFileSyntaxError(MessageNumber number, const char* path, const char* sourceName,
                           std::string_view excerpt, long position, long start, long end);

// The text that a message shows on the console.
String ConsoleMessageText(MessageNumber number, MessageArguments arguments);

// The line of the text being read, appended to the next report; -1 for none.
void SetLineNumberOfNextReport(long line);
