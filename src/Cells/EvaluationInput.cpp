#include "Cells/EvaluationInput.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/Tokens/CommonTokens.h"
#include "Boxes/Traversal.h"
#include "Boxes/Writing/BoxText.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/Styled/TextContent.h"
#include "Cells/Styled/TextExpressions.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Files/WriteCell.h"
#include "Foundation/Streams/NoteStream.h"
#include "Notebook/Notebook.h"
#include "Options/CellStyle.h"
#include "Options/StyleOptionNumbers.h"
#include "Synaptor/Synaptor.h"

#include <algorithm>
#include <string_view>

namespace {

BoxDataBox* boxesOf(CellScope const& scope)
{
    CellContent* const content = scope.native();
    return content && content->type() == CellType::Typeset ? &static_cast<TypesetContent*>(content)->root()
                                                           : nullptr;
}

ContentSelection const* selectionIn(cellRecord& cell)
{
    NoteSelection const& selection = cell.notebook().selection;
    return selection.type == NoteSelection::Content && selection.theCell == &cell ? selection.content.get()
                                                                                  : nullptr;
}

char const* formOf(Box const& box, sCellStyle const* around)
{
    sCellStyle const* const style = box.cstyle ? box.cstyle : around;
    return style ? GetCellStyleString(style, CellStyleCommand::FormatType) : nullptr;
}

// The quotes go when all of it is one string.
std::string withoutQuotes(std::string_view text)
{
    if (text.ends_with(' '))
        text.remove_suffix(1);
    const bool isString = text.size() >= 2 && text.front() == '"' && text.find('"', 1) == text.size() - 1;
    return std::string(isString ? text.substr(1, text.size() - 2) : text);
}

std::string linearText(VXRec const& text, ContentSelection::Range const& range)
{
    PutFileOptions options;
    options.lineWidth = -1;
    return WriteToText(options, [&](sNoteStream* stream) {
        if (!range.isCaret())
            WriteLinearText(text.copy(range.start, range.end), stream);
    });
}

}

BoxSlot CellEvaluationInput(cellRecord& cell)
{
    const CellScope scope(cell);
    BoxDataBox const* const root = boxesOf(scope);
    if (!root)
        return nullptr;
    ContentSelection const* const selection = selectionIn(cell);
    if (!selection)
        return MakeBoxDataBox(MakeEmptyOperand());
    const ContentSelection::Range range = selection->range();
    if (range.start == 0 && range.end == root->nChars)
        return root->clone();
    BoxSlot selected = scope.shown().selectedBoxes(*selection);
    if (!selected)
        return MakeBoxDataBox(MakeEmptyOperand());
    char const* const form = formOf(*selected, root->cstyle);
    return selected->is(BoxTypeNumber::BoxDataBox) ? std::move(selected)
                                                   : MakeBoxDataBox(std::move(selected), form);
}

void SendBoxToSynaptorConnection(Box const* box, SYLink* link, bool withObjectNumbers)
{
    BoxToSynaptorInfo info;
    info.isInput = true;
    info.withObjectNumbers = withObjectNumbers;
    if (box)
        box->writeToSynaptor(link, info);
    else
        SYPutString(link, " ");
    char const* const form = box ? formOf(*box, nullptr) : nullptr;
    SYPutSymbol(link, form ? form : "StandardForm");
}

void CellSendToKernel(cellRecord& cell, SYLink* link, bool withObjectNumbers)
{
    const CellScope scope(cell);
    SendBoxToSynaptorConnection(boxesOf(scope), link, withObjectNumbers);
}

std::string CellContentText(cellRecord& cell)
{
    const CellScope scope(cell);
    ContentSelection const* const selection = selectionIn(cell);
    if (selection && scope.shown().type() == CellType::Text)
        return linearText(static_cast<TextContent const&>(scope.shown()).text(), selection->range());
    const BoxSlot selected = selection ? scope.shown().selectedBoxes(*selection) : nullptr;
    if (!selected)
        return {};
    const bool isPlain = IsPlainTextBox(*selected, false) || selected->is(BoxTypeNumber::BasicBox);
    const NoteStreamHandle stream(OpenNoteStream(true, nullptr, false, "w"));
    WriteBoxAsLinearSyntax(selected.get(),
                           isPlain ? BoxTextMode::SpacedText : BoxTextMode::ExpressionOrFragment,
                           stream.get(), isPlain);
    return withoutQuotes(GetNoteStreamText(stream.get()));
}

std::u16string CellSpellCheckText(cellRecord& cell)
{
    const CellScope scope(cell);
    if (auto const* const shown = dynamic_cast<TextContent const*>(&scope.shown())) {
        std::u16string characters(shown->text().text());
        std::ranges::replace(characters, ObjectCharacter, u' ');
        return characters;
    }
    std::u16string text = FlattenTree(boxesOf(scope));
    if (!text.empty())
        text.pop_back(); // the mark of the end
    return text;
}
