#pragma once

#include "Options/Values/OptionReports.h"

// The part of the message services that this floor can answer: texts, the user's settings, error scopes.
class ResourceMessageServices : public OptionMessageServices
{
public:
    std::optional<std::string> text(MessageNumber number) const override;
    bool isInErrorScope() const override;
    void dispatchConsoleMessage(String const& text, MessageNumber number) const override;
    void requestIdlePass() const override;
};
