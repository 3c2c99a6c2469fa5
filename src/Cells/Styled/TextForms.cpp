// What a text is as characters, and as boxes.
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/Styled/TextExpressions.h"
#include "Cells/Styled/TextObjects.h"
#include "Cells/Typeset/HiddenBoxes.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/RewriteExpr.h"
#include "Files/WriteCell.h"
#include "Notebook/Clipboard/SystemClipboard.h"
#include "Options/Font.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"

#include <algorithm>
#include <string_view>

namespace {

using namespace std::string_view_literals;

CompatibilityType shiftOf(TextRun const& run)
{
    return GetFontCompatibilityType(run.style->font);
}

// Otherwise it stays as it is written, exponents too.
bool isReadAsTyped(Cell const& cell)
{
    const auto form = GetCellStyleKeyword<ClipboardFormat>(GetGlobalCellStyle(),
                                                           StyleOption::ImportTypesetOptionsFormatType);
    return cell.isOn(StyleOption::AutoSpacing) && form != ClipboardFormat::PlainText;
}

// Cells of boxes give these, in a style of their own when they have one; everything else means in boxes what
// it means in a text.
ExprRef boxesOfPart(ExprObject const& part)
{
    if (part.hasHead("StyleBox") && part.length() > 0)
        return ExprReplacePart(&part, 1, boxesOfPart(*part.part(1)));
    ExprObject const* const data = part.hasHead("Cell") ? part.part(1) : nullptr;
    if (!data || !data->hasHead("BoxData") || data->length() == 0)
        return &part;
    ExprRef boxes = data->part(1);
    if (boxes->isList())
        boxes = MakeFunctionExpr("RowBox", boxes);
    if (ExprObject const* const form = data->part(2);
        form && form->text() && form->text() != "StandardForm"sv)
        boxes = MakeFunctionExpr("FormBox", boxes, form);
    if (part.length() == 1)
        return boxes;
    std::vector<ExprRef> arguments = ArgumentsOf(&part);
    arguments.front() = std::move(boxes);
    return MakeFunctionExpr("StyleBox", std::span(arguments));
}

ExprRef boxesOfText(ExprObject const& text)
{
    if (!text.isList())
        return boxesOfPart(text);
    return MakeFunctionExpr("RowBox",
                            ExprMapParts(&text, [](ExprObject const* part) { return boxesOfPart(*part); }));
}

}

std::u16string TextContent::asText(TextUse use, ContentSelection const* part) const
{
    const auto [start, end] = part ? part->range() : ContentSelection::Range{0, length()};
    std::u16string shown;
    if (use == TextUse::Spelling) {
        shown = characters.text(start, end);
        std::ranges::replace(shown, ObjectCharacter, u' ');
        return shown;
    }
    // As input, raised and lowered characters are linear syntax.
    FormatRuns const& runs = characters.runs();
    const int first = runs.indexAt(start);
    int last = first;
    bool isFormula = false;
    for (; last < runs.count() && runs[last].start < end; ++last)
        isFormula |= !LeavesOutHidden(use) && shiftOf(runs[last]) != CompatibilityType::Normal;
    isFormula &= last - first > 1;

    shown = isFormula ? u"\\!\\(" : u"";
    for (int i = first; i < last; ++i) {
        TextRun const& run = runs[i];
        if (LeavesOutHidden(use) && run.style && AreWordsHidden(run.style))
            continue;
        const CompatibilityType shift = isFormula ? shiftOf(run) : CompatibilityType::Normal;
        if (shift != CompatibilityType::Normal)
            shown += shift == CompatibilityType::Superscript ? u"\\^\\(" : u"\\_\\(";
        if (run.object)
            shown += TextOfObject({characters, run}, use);
        else
            shown += characters.text(std::max(run.start, start), std::min(runs.endOf(i), end));
        if (shift != CompatibilityType::Normal)
            shown += u"\\)";
    }
    return shown += isFormula ? u"\\)" : u"";
}

bool TextContent::isPlainText() const
{
    return !characters.hasStyledRuns();
}

BoxSlot TextContent::asBoxes(ContentSelection const* part) const
{
    const auto [start, end] = part ? part->range() : ContentSelection::Range{0, length()};
    if (part && start == end)
        return nullptr;
    const StyledText text = characters.copy(start, end);
    if (!text.hasStyledRuns())
        return isReadAsTyped(cell) ? CreateBoxFromWords(text.text(), cell.style())
                                   : CreateBoxFromText(text.text(), cell.style());
    const ExprRef written =
        ParseStringToExpr(WriteToText({}, [&](TextStream* stream) { WriteTextExpression(text, stream); }));
    // Brackets and operators may stand in other parts than what belongs to them.
    BoxSlot boxes = BoxFromExpression(boxesOfText(*written).get());
    ReadRowsAgain(boxes, cell.style());
    return boxes;
}
