#include "Dialogs/ExpressionField.h"

#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/NData.h"
#include "Foundation/Text/UTF8.h"
#include "Platform/Dialogs/NoteDialog.h"
#include "Synaptor/Handles.h"

#include <algorithm>

void ShowExpression(NoteDialog& dialog, int field, ExprObject const* expression)
{
    std::u16string text = expression ? FromUTF8(ExprToInputText(expression)->text()) : std::u16string();
    std::ranges::replace(text, u'\n', u' ');
    dialog.item(field).setText(text);
}

ExprRef ReadExpression(NoteDialog& dialog, int field, TextResource complaint)
{
    constexpr std::size_t mostQuoted = 40;
    const std::string text = dialog.item(field).text().toUTF8();
    if (ExprRef expression = ParseStringToExpr(text, TextEncoding::Bytes, UnparsedAsNull))
        return expression;
    ParserOffsets error;
    SYLink* link = nullptr;
    ParseTextToLink(text, ParseMode::All, &error, &link);
    const SYLinkHandle unused(link);
    const std::size_t start = std::clamp<std::size_t>(std::max(error.first, 0L), 0, text.size());
    ReportError(complaint, error.line, text.substr(start, mostQuoted));
    const int caret = int(std::max(error.last + 1, error.first));
    dialog.setFocus(&dialog.item(field));
    dialog.item(field).selectText(caret, caret);
    return nullptr;
}
