#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Files/FileText.h"
#include "Files/NotebookScanner.h"
#include "Files/ReadNotebook.h"
#include "Files/WriteCell.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Resources/FileNameExpressions.h"
#include "Resources/FileNameTokens.h"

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

// The text of the notebook; empty, after a message, for none.
std::string notebookText(ExprObject const& expression)
{
    if (expression.isCallOf("Notebook")) {
        if (expression.length() == 0)
            ReportError(TextResource::notebookWithoutArguments);
        else if (!expression.part(1)->isList())
            ReportError(TextResource::notebookCellsNotList);
        else
            return textOf(expression);
        return {};
    }
    if (expression.isList() || expression.isCallOf("Cell"))
        return textOf(expression);
    return "Cell[" + textOf(expression) + "]";
}

}

bool ReadNotebookExpression(Notebook& notebook, ExprObject const* expression, ContentOriginRef origin)
{
    ExprRef read(expression);
    for (int files = 0; read && namesFile(*read); ++files) {
        const std::string path = ExpandDirectoryToken(FileNameExprToPath(read->part(1)));
        FileText file = ReadFileText(path);
        if (file.error || files == MostFilesInRow)
            return false;
        LineEnds::normalize(file.text);
        origin = ContentOrigin::ofFile(path);
        if (IsNotebookText(file.text))
            return ReadNotebookText(notebook, CountedRef<StoredText>::make(std::move(file.text)), origin);
        read = ParseStringToExpr(file.text, TextEncoding::Bytes, UnparsedAsNull);
    }
    if (!read) {
        ReportError(TextResource::notebookHeadUnreadable);
        return false;
    }
    std::string text = notebookText(*read);
    return !text.empty() && ReadNotebookText(notebook, CountedRef<StoredText>::make(std::move(text)), origin);
}
