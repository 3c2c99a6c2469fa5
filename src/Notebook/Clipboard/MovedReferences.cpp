#include "Notebook/Clipboard/MovedReferences.h"

#include "Cells/CellContent.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/Opening/ReferencedFiles.h"
#include "Files/StoredText.h"
#include "Files/WriteCell.h"
#include "Foundation/NData.h"
#include "Foundation/Text/UTF8.h"
#include "Resources/Paths.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <filesystem>
#include <string_view>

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

class Move
{
public:
    Move(Notebook const& from, Notebook const& to) : from(from), folder(SplitPath(to.filePath).directory) {}

    // Empty when the cell names no file that is called otherwise there.
    std::string moved(std::string_view cellText)
    {
        hasMoved = false;
        const ExprRef cell = moved(ParseStringToExpr(cellText).get());
        return hasMoved ? std::string(ExprToInputText(cell.get())->text()) : std::string();
    }

private:
    ExprRef moved(ExprObject const* expression)
    {
        if (!HasArguments(expression) || expression->isPackedArray())
            return ExprRef(expression);
        ExprObject const* const place =
            expression->length() > 1 && isReference(*expression) ? expression->part(2) : nullptr;
        if (place && place->isList() && place->length() > 1 && place->part(1)->isString())
            return ExprReplacePart(ExprRef(expression), 2,
                                   ExprReplacePart(ExprRef(place), 1, seenFromThere(*place->part(1))));
        return ExprMapParts(expression, [this](ExprObject const* part) { return moved(part); });
    }
    ExprRef seenFromThere(ExprObject const& name)
    {
        const std::string file = FileBeside(from, ToUTF8(DecodeLinkText(name.text())));
        if (file.empty())
            return ExprRef(&name);
        hasMoved = true;
        const std::string path = std::filesystem::path(file).lexically_normal().string();
        return MakeStringExprFromUnicode(
            FromUTF8(folder.empty() ? path : MakeRelativePath(folder + '/', path)));
    }

    Notebook const& from;
    std::string const folder;
    bool hasMoved = false;
};

void readAnew(cellRecord& cell, std::string text)
{
    const std::size_t length = text.size();
    cell.stored = {FERef<StoredText>::make(std::move(text)), 0, length};
    cell.storedContent = {};
    cell.content = nullptr;
    cell.forgetStyle();
}

}

bool TakeWithFilesSeenFrom(Notebook const& notebook, Clipboard const& copied, Clipboard& moved)
{
    Notebook const& source = copied.notebook();
    if (source.filePath.empty() ||
        SplitPath(source.filePath).directory == SplitPath(notebook.filePath).directory)
        return false;
    moved.setCopyOf(copied);
    Move move(source, notebook);
    bool isChanged = false;
    for (cellRecord& cell : moved.cells()) {
        const std::string text = cell.textForm ? std::string() : WriteCellText(cell);
        std::string seenFromThere = mayRefer(text) ? move.moved(text) : std::string();
        if (seenFromThere.empty())
            continue;
        readAnew(cell, std::move(seenFromThere));
        isChanged = true;
    }
    return isChanged;
}
