#include "Notebook/Clipboard/ForeignCode.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellOperations.h"
#include "Expressions/BoxesInStrings.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Platform/Dialogs/MacAlert.h"

#include <algorithm>
#include <string_view>

namespace {

// Of options and boxes that hold code, ButtonFunction and DynamicBox among them.
constexpr std::string_view CodeWords[] = {"Dynamic",   "Function",         "Action",
                                          "Event",     "Prolog",           "Epilog",
                                          "Evaluator", "VirtualGroupData", "InitializationCell"};

bool namesCode(char const* name)
{
    return name && std::ranges::any_of(CodeWords, [=](std::string_view word) {
               return std::string_view(name).find(word) != std::string_view::npos;
           });
}

// What stands in strings is text, unless it names an option or holds boxes.
bool canAct(ExprObject const* content)
{
    if (content->isString())
        return StringMayHoldBox(*content, CodeWords);
    if (content->isSymbol())
        return namesCode(content->text());
    if (content->hasHead("RuleDelayed") || (content->isRule() && namesCode(content->text(1))))
        return true;
    if (!HasArguments(content) || content->isPackedArray())
        return false;
    for (int i = 0; i <= content->length(); ++i)
        if (canAct(content->part(i)))
            return true;
    return false;
}

}

PastedCode AskAboutPastedCode(Notebook& notebook, Clipboard const& clipboard)
{
    EvaluationServices const& services = GetEvaluationServices();
    if (services.isTrusted(clipboard.notebook()) || !services.isTrusted(notebook))
        return PastedCode::Allowed;
    const ExprRef content = ParseStringToExpr(clipboard.expression());
    if (content && !canAct(content.get()))
        return PastedCode::Allowed;
    const MacAlert question{.message = FormatAlertText(TextResource::pasteForeignCodeText, {}),
                            .defaultButton = NoteDialogButton::No,
                            .cancelButton = NoteDialogButton::Cancel,
                            .otherButton = NoteDialogButton::Yes,
                            .parent = notebook.window()};
    switch (question.run()) {
    case NoteDialogButton::Yes:
        return PastedCode::Allowed;
    case NoteDialogButton::No:
        return PastedCode::LeftOut;
    default:
        return PastedCode::Refused;
    }
}

void TakeWithoutCode(Clipboard const& foreign, Clipboard& harmless)
{
    std::vector<cellRecord*> cells;
    for (cellRecord& cell : foreign.cells())
        cells.push_back(&cell);
    harmless.setCells(cells);
    for (cellRecord& cell : harmless.cells()) {
        if (cell.group)
            cell.group->options = nullptr;
        const ExprRef written = ParseStringToExpr(WriteCellText(cell));
        if (!written || canAct(written.get()))
            BecomePlainText(cell);
    }
    if (foreign.holdsPiece())
        harmless.setPiece(DuplicateCell(*harmless.cells().first(), harmless.notebook()));
}
