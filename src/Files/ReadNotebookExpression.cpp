#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/FileText.h"
#include "Files/NotebookScanner.h"
#include "Files/ReadNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"

#include <cerrno>
#include <optional>

namespace {

// A file may name another one, or itself.
constexpr int MostFilesInRow = 16;

std::string textOf(ExprObject const& expression)
{
    return WriteToText({}, [&](TextStream* stream) { WriteExprToTextStream(&expression, stream); });
}

bool namesFile(ExprObject const& expression)
{
    for (char const* const head : {"Get", "FrontEnd`Get", "GetString", "FrontEnd`GetString"})
        if (expression.isCallOf(head, 1))
            return true;
    return false;
}

// Nothing where it can hold cells.
std::optional<TextResource> faultOf(ExprObject const& expression)
{
    if (!expression.isCallOf("Notebook"))
        return {};
    if (expression.length() == 0)
        return TextResource::notebookWithoutArguments;
    return expression.part(1)->isList() ? std::nullopt : std::optional(TextResource::notebookCellsNotList);
}

std::string notebookText(ExprObject const& expression)
{
    if (expression.isCallOf("Notebook") || expression.isList() || expression.isCallOf("Cell"))
        return textOf(expression);
    return "Cell[" + textOf(expression) + "]";
}

}

ReadResult ReadNotebookExpression(Notebook& notebook, ExprObject const* expression, ContentOriginRef origin)
{
    ExprRef read(expression);
    for (int files = 0; read && namesFile(*read); ++files) {
        const std::string path = ExpandDirectoryToken(FileNameExprToPath(read->part(1)));
        FileText file = ReadFileText(path);
        if (file.error || files == MostFilesInRow)
            return {.remarks = {CannotOpen(path, file.error ? file.error : ELOOP)}};
        LineEnds::normalize(file.text);
        origin = ContentOrigin::ofFile(path);
        if (IsNotebookText(file.text))
            return ReadNotebookText(notebook, CountedRef<StoredText>::make(std::move(file.text)), origin);
        read = ParseStringToExpr(file.text, TextEncoding::Bytes, UnparsedAsNull);
    }
    if (!read)
        return {.remarks = {{TextResource::notebookHeadUnreadable}}};
    if (const std::optional<TextResource> fault = faultOf(*read))
        return {.remarks = {{*fault}}};
    return ReadNotebookText(notebook, CountedRef<StoredText>::make(notebookText(*read)), origin);
}
