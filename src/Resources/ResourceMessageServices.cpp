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

void ResourceMessageServices::dispatchConsoleMessage(NString const& text, MessageNumber number) const
{
    DispatchErrorMessage(MakeMessageExpr(MakeStringExprFromUnicode(text), number));
}

void ResourceMessageServices::postIdleEvent() const
{
    if (MainLoop* const loop = GetMainLoop())
        loop->postTickle();
}
