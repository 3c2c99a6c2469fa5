#include "Options/Values/OptionReports.h"

#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CommandNumbers.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"

namespace {

DirectiveFormOfOption directiveFormOfOption = nullptr;

}

void SetDirectiveFormOfOption(DirectiveFormOfOption directiveForm)
{
    directiveFormOfOption = directiveForm;
}

ExprRef GetDirectiveFormOfOption(CommandOrOption option, ExprObject const* value, ExprObject const* exponent)
{
    return directiveFormOfOption ? directiveFormOfOption(option, value, exponent) : ExprRef();
}

std::string OptionNameForMessages(CommandOrOption option)
{
    if (option == CommandOrOption::None)
        return "(Unknown Option)";
    const std::string name = CommandName(option);
    // Internal names are ":group:own name:".
    if (const std::size_t start = name.find_first_not_of(':'); start > 0 && start != std::string::npos) {
        const std::size_t mark = name.find(':', start);
        if (mark == std::string::npos)
            return name.substr(start);
        std::string own = name.substr(mark + 1);
        if (own.ends_with(':'))
            own.pop_back();
        return own + ", " + name.substr(start, mark - start);
    }
    const CommandOrOption group = CommandGroup(option);
    return group == CommandOrOption::None ? name
                                          : std::string(CommandName(group)) + ", " + CommandOwnName(option);
}

void ReportInvalidOptionValue(CommandOrOption option, ExprObject const* value)
{
    constexpr std::pair<CommandOrOption, TextResource> ownMessages[] = {
        {CommandOrOption::Graphics3DBoxOptionsViewPoint, TextResource::GEBadViewPoint},
        {CommandOrOption::Graphics3DBoxOptionsViewRange, TextResource::GEBadViewRange}};
    for (auto const& [each, message] : ownMessages)
        if (each == option)
            return ReportErrorOfObject(message, String(ExprToString(value)).toUTF8());
    const ExprRef directive = GetDirectiveFormOfOption(option, value);
    if (!directive) {
        ReportErrorOfObject(TextResource::invalidOptionValue, OptionNameForMessages(option));
        return;
    }
    char text[254];
    ReportErrorOfObject(TextResource::invalidOptionValueShown,
                        String(ExprToShortString(directive.get(), text, sizeof text)).toUTF8());
}

MessageAction MessageActionsOf(CellStyle const* style, StyleOption option)
{
    using enum MessageAction;
    using Word = MessageActionWord;
    static constexpr std::pair<Word, MessageAction> actions[] = {{Word::Beep, Beep},
                                                                 {Word::PrintToConsole, PrintToConsole},
                                                                 {Word::PrintToNotebook, PrintToNotebook},
                                                                 {Word::DialogBox, DialogBox},
                                                                 {Word::SeparateCells, SeparateCells},
                                                                 {Word::Unsuppressible, Unsuppressible}};
    const auto words = GetCellStyleKeywords<Word>(style, option);
    MessageAction all = None;
    for (auto const& [word, action] : actions)
        if (words.has(word))
            all = all | action;
    return all;
}

MessageAction OptionMessageServices::actions(MessageKind kind) const
{
    CellStyle const* const style = GetGlobalCellStyle();
    if (!style)
        return MessageAction::DialogBox;
    switch (kind) {
    case MessageKind::Error:
        return MessageActionsOf(style, StyleOption::MessageOptionsErrorAction);
    case MessageKind::Warning:
    case MessageKind::QuietWarning:
        return MessageActionsOf(style, StyleOption::MessageOptionsWarningAction);
    case MessageKind::Console:
        return MessageActionsOf(style, StyleOption::MessageOptionsConsoleMessageAction);
    default:
        return MessageAction::None;
    }
}

std::optional<int> OptionMessageServices::maxMessageCount() const
{
    CellStyle const* const style = GetGlobalCellStyle();
    const int count = style ? GetCellStyleInteger(style, StyleOption::MessageOptionsMaxMessageCount)
                            : OptionCode::InfiniteCount;
    return count == OptionCode::InfiniteCount ? std::optional<int>() : count;
}

std::optional<double> OptionMessageServices::messageCountResetTime() const
{
    CellStyle const* const style = GetGlobalCellStyle();
    const double seconds = style ? GetCellStyleDouble(style, StyleOption::MessageOptionsMessageCountResetTime)
                                 : OptionCode::Infinity;
    return seconds == OptionCode::Infinity ? std::optional<double>() : seconds;
}
