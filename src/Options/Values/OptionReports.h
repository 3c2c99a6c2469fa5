// What users are told about values that their options cannot take, and how the options say that messages are
// shown.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Errors/MessageServices.h"
#include "Options/CommandTable.h"

struct CellStyle;

// A message about the object being worked on: it names the value in the form in which it was given to a
// graphic, or the option when there is no such form.
void ReportInvalidOptionValue(CommandOrOption option, ExprObject const* value);

// The directive that stands for an option with this value, or null. Specular colours have an exponent too.
// Set by the graphics at start-up.
using DirectiveFormOfOption = ExprRef (*)(CommandOrOption option, ExprObject const* value,
                                          ExprObject const* exponent);
void SetDirectiveFormOfOption(DirectiveFormOfOption directiveForm);
ExprRef GetDirectiveFormOfOption(CommandOrOption option, ExprObject const* value,
                                 ExprObject const* exponent = nullptr);

// The option's name as messages show it: a sub-option's behind its group's.
std::string OptionNameForMessages(CommandOrOption option);

// What such an option wants to be done with messages or printed text.
MessageAction MessageActionsOf(CellStyle const* style, StyleOption option);

// The part of the message services that the options of the global style answer.
class OptionMessageServices : public MessageServices
{
public:
    MessageAction actions(MessageKind kind) const override;
    std::optional<int> maxMessageCount() const override;
    std::optional<double> messageCountResetTime() const override;
};
