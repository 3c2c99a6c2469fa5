#include "Files/NamedFiles.h"

#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/UTF8.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/Paths.h"

#include <algorithm>
#include <filesystem>

namespace {

constexpr std::string_view LinkTarget = "ButtonData";
constexpr std::string_view ReferringBoxes[] = {"CounterBox", "ValueBox", "OptionValueBox"};

bool mayRefer(std::string_view cellText)
{
    const auto isThere = [cellText](std::string_view word) { return cellText.find(word) != cellText.npos; };
    return isThere(LinkTarget) || std::ranges::any_of(ReferringBoxes, isThere);
}

// Its second part is {file, tag}, where it isn't the tag alone.
bool isReference(ExprObject const& expression)
{
    if (expression.isRule())
        return expression.text(1) && expression.text(1) == LinkTarget;
    return std::ranges::any_of(ReferringBoxes,
                               [&](std::string_view head) { return expression.hasHead(head.data()); });
}

// "file" or FileName[{folder}, "file"]
bool isFileName(ExprObject const& expression)
{
    return !expression.isSymbol() && !FileNameExprToPath(&expression).empty();
}

// Each place that the expression refers to is changed.
ExprRef withPlaces(ExprObject const* expression, ExprChange const& change)
{
    if (!HasArguments(expression) || expression->isPackedArray())
        return ExprRef(expression);
    if (expression->length() > 1 && isReference(*expression))
        if (const ExprRef place = change(expression->part(2)); place.get() != expression->part(2))
            return ExprReplacePart(ExprRef(expression), 2, place);
    return ExprMapParts(expression, [&](ExprObject const* part) { return withPlaces(part, change); });
}

// Empty when nothing changes.
std::string rewritten(std::string_view cellText, ExprChange const& change)
{
    if (!mayRefer(cellText))
        return {};
    const ExprRef before = ParseStringToExpr(cellText);
    bool hasChanged = false;
    const ExprRef cell = withPlaces(before.get(), [&](ExprObject const* place) {
        ExprRef changed = change(place);
        hasChanged = hasChanged || changed.get() != place;
        return changed;
    });
    return hasChanged
               ? WriteToText({}, [&](TextStream* stream) { WriteExprToTextStream(cell.get(), stream); })
               : std::string();
}

// Null for the same name.
ExprRef seenFrom(std::string const& folder, ExprObject const& name, NamedFile const& fileOf)
{
    const std::string known = FileNameExprToPath(&name), file = fileOf(known);
    if (file.empty())
        return {};
    const std::string path = std::filesystem::path(file).lexically_normal().string();
    const std::string seen = folder.empty() ? path : MakeRelativePath(folder + '/', path);
    return seen == known ? ExprRef() : MakeStringExprFromUnicode(FromUTF8(seen));
}

}

std::string NameFilesFrom(std::string const& folder, std::string_view cellText, NamedFile const& fileOf)
{
    return rewritten(cellText, [&](ExprObject const* place) {
        const bool isInFile = place->isList() && place->length() > 1 && isFileName(*place->part(1));
        const ExprRef name = isInFile ? seenFrom(folder, *place->part(1), fileOf) : ExprRef();
        return name ? ExprReplacePart(ExprRef(place), 1, name) : ExprRef(place);
    });
}

std::set<std::string> TagsReferredTo(std::string_view cellText)
{
    std::set<std::string> tags;
    rewritten(cellText, [&](ExprObject const* place) {
        if (place->isString())
            tags.insert(place->text());
        return ExprRef(place);
    });
    return tags;
}

std::string ReferToNewTags(std::string_view cellText, std::map<std::string, std::string> const& newTags)
{
    return rewritten(cellText, [&](ExprObject const* place) {
        auto const found = place->isString() ? newTags.find(place->text()) : newTags.end();
        return found == newTags.end() ? ExprRef(place) : MakeStringExpr(found->second);
    });
}
