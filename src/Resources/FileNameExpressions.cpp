#include "Resources/FileNameExpressions.h"

#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/String.h"
#include "Resources/DirectoryTokens.h"
#include "Resources/Paths.h"
#include "Synaptor/Handles.h"

#include <algorithm>

namespace {

std::string_view withoutContext(std::string_view name)
{
    for (std::string_view context : {"FrontEnd`", "Global`", "System`"})
        if (name.starts_with(context))
            return name.substr(context.size());
    return name;
}

bool isFileNameHead(std::string_view name)
{
    name = withoutContext(name);
    return name == "FileName" || name == "Filename" || name == "ToFileName";
}

bool isSymbolNamed(ExprObject const* expression, std::string_view name)
{
    return expression->isSymbol() && withoutContext(expression->text()) == name;
}

DirectoryToken const* tokenOfSymbol(ExprObject const* symbol)
{
    const auto tokens = DirectoryTokens();
    const auto found =
        std::ranges::find(tokens, withoutContext(symbol->text()), [](auto const& row) { return row.symbol; });
    return found == tokens.end() ? nullptr : &*found;
}

DirectoryToken const* tokenOfText(std::string_view text)
{
    const auto tokens = DirectoryTokens();
    const auto found = std::ranges::find(tokens, text, &DirectoryToken::text);
    return found == tokens.end() || text == "/" ? nullptr : &*found;
}

std::string pathText(ExprObject const* string)
{
    return String(string->text()).toUTF8();
}

std::string atomToPath(ExprObject const* atom)
{
    if (atom->isString())
        return pathText(atom);
    if (!atom->isSymbol())
        return {};
    DirectoryToken const* const token = tokenOfSymbol(atom);
    return token ? std::string(token->text) : pathText(atom);
}

// ParentDirectory[ParentDirectory[$TopDirectory]] is the directory of the symbol, then twice "..".
std::string directoryElementToPath(ExprObject const* element)
{
    if (element->isString())
        return pathText(element);
    int parents = 0;
    while (!element->isAtom() && isSymbolNamed(element->head(), "ParentDirectory") &&
           element->length() == 1) {
        ++parents;
        element = element->part(1);
    }
    ExprObject const* const symbol = element->isAtom() ? element : element->head();
    std::string path;
    if (symbol->isSymbol())
        if (DirectoryToken const* const token = tokenOfSymbol(symbol))
            path = token->text;
    while (parents-- > 0)
        path = AppendPathComponent(path, ParentDirectoryToken);
    return path;
}

ExprObject const* directoryListOf(ExprObject const* call)
{
    ExprObject const* directory = call->length() > 0 ? call->part(1) : nullptr;
    if (directory && !directory->isAtom() && directory->head()->isSymbol() &&
        isFileNameHead(directory->head()->text()))
        directory = directory->length() > 0 ? directory->part(1) : nullptr;
    return directory && directory->isList() ? directory : nullptr;
}

ExprRef symbolExprOf(DirectoryToken const& token)
{
    ExprRef symbol = MakeSymbolExpr(token.symbol);
    return token.isCall ? MakeFunctionExpr(std::move(symbol)) : symbol;
}

std::vector<std::string_view> partsOf(std::string_view path)
{
    std::vector<std::string_view> parts;
    for (std::size_t at = 0; at < path.size();) {
        const std::size_t end = std::min(path.find('/', at), path.size());
        if (end > at)
            parts.push_back(path.substr(at, end - at));
        at = end + 1;
    }
    return parts;
}

ExprRef stringExprOf(std::string_view text)
{
    String characters;
    characters.setFromUTF8(text);
    return MakeStringExprFromUnicode(characters);
}

// A token takes the ".." parts behind it into itself.
std::vector<ExprRef> partsToExprs(std::vector<std::string_view> const& parts)
{
    std::vector<ExprRef> elements;
    bool followsToken = false;
    for (std::string_view part : parts) {
        DirectoryToken const* const token = tokenOfText(part);
        if (followsToken && part == ParentDirectoryToken)
            elements.back() = MakeFunctionExpr("ParentDirectory", elements.back());
        else
            elements.push_back(token ? symbolExprOf(*token) : stringExprOf(part));
        followsToken = token != nullptr;
    }
    return elements;
}

}

std::string FileNameExprToPath(ExprObject const* expression, FileNameKind kind)
{
    if (!expression)
        return {};
    if (expression->isAtom())
        return atomToPath(expression);
    if (!expression->head()->isSymbol() || !isFileNameHead(expression->head()->text()))
        return {};
    ExprObject const* const directories = directoryListOf(expression);
    if (!directories)
        return {};

    std::string path;
    for (int i = 1; i <= directories->length(); ++i)
        path = AppendPathComponent(path, directoryElementToPath(directories->part(i)));
    ExprObject const* const name = expression->length() > 1 ? expression->part(2) : nullptr;
    if (name && name->isString())
        return AppendPathComponent(path, pathText(name));
    if (kind == FileNameKind::Directory && !path.ends_with('/') && (!name || name->isRule()))
        path += '/';
    return path;
}

std::vector<std::string> FileNameExprsToPaths(ExprObject const* expression)
{
    std::vector<std::string> paths;
    const bool isList = expression && expression->isList();
    for (int i = 1; expression && i <= (isList ? expression->length() : 1); ++i) {
        std::string path = FileNameExprToPath(isList ? expression->part(i) : expression);
        if (!path.empty())
            paths.push_back(std::move(path));
    }
    return paths;
}

ExprRef FileNameToExpression(std::string_view path, FileNameKind kind)
{
    if (path.find('/') == std::string_view::npos) {
        DirectoryToken const* const token = tokenOfText(path);
        return token ? symbolExprOf(*token) : stringExprOf(path);
    }
    std::vector<std::string_view> parts = partsOf(path);
    ExprRef name;
    if (kind == FileNameKind::File && !path.ends_with('/')) {
        name = stringExprOf(parts.back());
        parts.pop_back();
    }
    std::vector<ExprRef> elements = partsToExprs(parts);
    if (path.starts_with('/'))
        elements.insert(elements.begin(), MakeSymbolExpr("$RootDirectory"));

    std::vector<ExprRef> arguments{MakeListExpr(std::span(elements))};
    if (name)
        arguments.push_back(std::move(name));
    arguments.push_back(MakeRuleExpr(MakeSymbolExpr("CharacterEncoding"), MakeStringExpr("UTF-8")));
    return MakeFunctionExpr(MakeSymbolExpr("FrontEnd`FileName"), std::span(arguments));
}
