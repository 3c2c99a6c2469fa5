#include "Resources/ResourceMessageServices.h"

#include "Expressions/ErrorScopes.h"
#include "Expressions/MakeExpr.h"
#include "Foundation/System/MainLoop.h"
#include "Resources/TextResources.h"

std::optional<std::string> ResourceMessageServices::text(MessageNumber number) const
{
    const auto resource = TextResource(number.value);
    if (!GetTextResourceFile(resource))
        return std::nullopt;
    return GetTextResourceString(resource);
}

bool ResourceMessageServices::isInErrorScope() const
{
    return IsInErrorScope();
}

void ResourceMessageServices::dispatchConsoleMessage(String const& text, MessageNumber number) const
{
    DispatchErrorMessage(MakeErrorMessage(MakeStringExprFromUnicode(text), number));
}

void ResourceMessageServices::requestIdlePass() const
{
    if (MainLoop* const loop = GetMainLoop())
        loop->requestIdlePass();
}
