#include "Boxes/Reading/ContentLines.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/Tokens/BasicBox.h"
#include "Boxes/Wrappers/FormBox.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Options/CellStyle.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"

bool IsOpaqueToken(Box const& box)
{
    return box.is(BoxTypeNumber::BasicBox) && box.getLexInfo() == DefaultLexInfo;
}

void TokenizeOpaqueToken(BoxSlot& slot, sCellStyle* style)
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
        formStyle = SetCellStyleString(GetBaseCellStyle(), CellStyleCommand::FormatType, form);
    } else if (lineForm && lineForm != form) {
        ReportErrorToKernel(TextResource::illegalFormatForBoxData);
    }
    isKnown = true;
    if (lineForm)
        line = TakeOnlyChild(std::move(line));
}

BoxSlot MakeLineSeparator()
{
    return BasicBox::create('\n', InvisibleStatementLexInfo);
}
