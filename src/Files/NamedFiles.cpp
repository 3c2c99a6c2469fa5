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

class Renaming
{
public:
    Renaming(std::string const& folder, NamedFile const& fileOf) : folder(folder), fileOf(fileOf) {}

    ExprRef renamed(ExprObject const* expression)
    {
        if (!HasArguments(expression) || expression->isPackedArray())
            return ExprRef(expression);
        ExprObject const* const place =
            expression->length() > 1 && isReference(*expression) ? expression->part(2) : nullptr;
        if (place && place->isList() && place->length() > 1 && isFileName(*place->part(1)))
            return ExprReplacePart(ExprRef(expression), 2,
                                   ExprReplacePart(ExprRef(place), 1, seenFromThere(*place->part(1))));
        return ExprMapParts(expression, [this](ExprObject const* part) { return renamed(part); });
    }
    bool hasChanged = false;

private:
    ExprRef seenFromThere(ExprObject const& name)
    {
        const std::string known = FileNameExprToPath(&name), file = fileOf(known);
        if (file.empty())
            return ExprRef(&name);
        const std::string path = std::filesystem::path(file).lexically_normal().string();
        const std::string seen = folder.empty() ? path : MakeRelativePath(folder + '/', path);
        if (seen == known)
            return ExprRef(&name);
        hasChanged = true;
        return MakeStringExprFromUnicode(FromUTF8(seen));
    }

    std::string const& folder;
    NamedFile const& fileOf;
};

}

std::string NameFilesFrom(std::string const& folder, std::string_view cellText, NamedFile const& fileOf)
{
    if (!mayRefer(cellText))
        return {};
    Renaming renaming(folder, fileOf);
    const ExprRef cell = renaming.renamed(ParseStringToExpr(cellText).get());
    return renaming.hasChanged
               ? WriteToText({}, [&](sNoteStream* stream) { FullFormToNoteStream(cell.get(), stream); })
               : std::string();
}
