#include "Boxes/Reading/ContentLines.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/LexicalClass.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

bool IsOpaqueToken(Box const& box)
{
    return box.is(BoxTypeNumber::BasicBox) && box.getLexicalClass() == DefaultLexicalClass;
}

void TokenizeOpaqueToken(BoxSlot& slot, CellStyle* style)
{
    if (!IsOpaqueToken(*slot))
        return;
    BoxSlot boxes = TokenizeAndCreate(slot->characters(), style, {.resolvesEscapes = true, .isGroup = true});
    boxes->parent = slot->parent;
    slot = std::move(boxes);
}

void ContentForm::unwrap(BoxSlot& line)
{
    char const* const lineForm = IsPlainFormBox(*line) ? FormBoxForm(*line) : nullptr;
    if (!isKnown && lineForm) {
        form = lineForm;
        formStyle = SetCellStyleString(GetBaseCellStyle(), StyleOption::FormatType, form);
    }
    isKnown = true;
    if (lineForm && lineForm == form)
        line = TakeOnlyChild(std::move(line));
    else if (form && !lineForm && !line->getLexicalClass()->implicit &&
             line->getLexicalClass()->type() != WhitespaceToken)
        line = MakeFormBox(std::move(line), nullptr);
}

BoxSlot MakeLineSeparator()
{
    return BasicBox::create('\n', InvisibleStatementLexicalClass);
}
