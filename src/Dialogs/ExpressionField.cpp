#include "Dialogs/ExpressionField.h"

#include "Editing/Syntax/LexToken.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/WriteExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/Text/UTF8.h"
#include "Platform/Dialogs/ItemDialog.h"
#include "Synaptor/Handles.h"
#include "Text/Spelling/Letters.h"

#include <algorithm>

std::u16string ExpressionToType(ExprObject const* expression)
{
    const std::u16string written = expression ? FromUTF8(ExprToString(expression)) : std::u16string();
    std::u16string text;
    for (std::u16string_view rest = written; !rest.empty();) {
        const bool isEscape = rest.front() == '\\';
        const EscapedCharacter escaped = isEscape ? DecodeCharacterEscape(rest) : EscapedCharacter();
        const bool isLetter = IsLetter(escaped.character);
        const std::size_t length = isLetter ? std::size_t(escaped.length) : isEscape ? 2 : 1;
        text += isLetter ? std::u16string_view(&escaped.character, 1) : rest.substr(0, length);
        rest.remove_prefix(std::min(length, rest.size()));
    }
    return text;
}

void ShowExpression(ItemDialog& dialog, int field, ExprObject const* expression)
{
    std::u16string text = ExpressionToType(expression);
    std::ranges::replace(text, u'\n', u' ');
    dialog.item(field).setText(text);
}

ExprRef ReadExpression(ItemDialog& dialog, int field, TextResource complaint)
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
