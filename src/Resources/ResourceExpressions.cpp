#include "Resources/ResourceExpressions.h"

#include "Containers/Map.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/ExpressionCache.h"
#include "Resources/TextResources.h"

#include <cstdlib>
#include <optional>

namespace {

using StringMap = Map<std::string, std::string>;

struct KeptExpressions
{
    int loadCount = 0;
    Map<int, ExprRef> expressions;
    std::optional<StringMap> displayNames;
};

// What was made of the texts that are loaded now.
KeptExpressions& kept()
{
    static KeptExpressions kept;
    if (kept.loadCount != TextResourceLoadCount())
        kept = {TextResourceLoadCount(), {}, {}};
    return kept;
}

SYLinkHandle parseResource(TextResource resource)
{
    const std::optional<std::string> text = GetTextResource(resource);
    if (!text)
        return nullptr;
    ParserOffsets error;
    SYLink* link = nullptr;
    if (ParseTextToLink(*text, ParseMode::One, &error, &link) == ParserStatus::Read)
        return SYLinkHandle(link);
    const std::string name(TextResourceName(int(resource)));
    ReportFileSyntaxError(TextResource::syntaxErrorInResource, nullptr, name.c_str(), *text, error.line,
                          error.first, error.last);
    return nullptr;
}

void addText(std::vector<std::string>& texts, ExprObject const* atom)
{
    if (atom->isSymbolOrString())
        texts.emplace_back(atom->text());
}

StringMap readStringMap()
{
    StringMap map;
    const ExprRef rules = GetResourceExpression(TextResource::TokenTranslationDictionary);
    for (int i = 1; rules && rules->isList() && i <= rules->length(); ++i) {
        ExprObject const* const rule = rules->part(i);
        if (rule->isRule() && rule->part(1)->isString() && rule->part(2)->isString())
            map.put(rule->text(1), rule->text(2), false);
    }
    return map;
}

}

SYLinkHandle LoadResourceExpression(TextResource resource)
{
    const TextResourceFile* const file = GetTextResourceFile(resource);
    const bool hasOwnFile = file && file->sectionCount == 1;
    if (hasOwnFile && !CleanStartFlag)
        if (SYLinkHandle cached = ReadExpressionCache(file->path))
            return cached;
    SYLinkHandle link = parseResource(resource);
    if (link && hasOwnFile)
        WriteExpressionCache(file->path, link.get());
    return link;
}

ExprRef GetResourceExpression(TextResource resource)
{
    Map<int, ExprRef>& expressions = kept().expressions;
    if (const auto* const known = expressions.findNode(int(resource)))
        return known->value;
    const SYLinkHandle link = LoadResourceExpression(resource);
    ExprRef expression = link ? ReadExprFromLink(link.get()) : ExprRef();
    if (expression)
        expressions.put(int(resource), expression, false);
    return expression;
}

std::vector<std::string> ExpressionToStringArray(ExprObject const* expression)
{
    std::vector<std::string> texts;
    if (!expression)
        return texts;
    if (!expression->isList()) {
        addText(texts, expression);
        return texts;
    }
    for (int i = 1; i <= expression->length(); ++i) {
        ExprObject const* const element = expression->part(i);
        addText(texts, element);
        if (element->isRule()) {
            addText(texts, element->part(1));
            addText(texts, element->part(2));
        }
    }
    return texts;
}

std::vector<std::string> GetResourceValues(TextResource resource)
{
    return ExpressionToStringArray(GetResourceExpression(resource).get());
}

const std::string* GetResourceMapString(std::string_view name)
{
    if (!AreTextResourcesLoaded())
        return nullptr;
    std::optional<StringMap>& names = kept().displayNames;
    if (!names)
        names = readStringMap();
    if (name.size() >= 2 && name.starts_with('"') && name.ends_with('"'))
        name = name.substr(1, name.size() - 2);
    const auto* const found = names->findNode(std::string(name));
    return found ? &found->value : nullptr;
}
