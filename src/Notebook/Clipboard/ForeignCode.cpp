#include "Notebook/Clipboard/ForeignCode.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Boxes/HarmlessContent.h"
#include "Cells/CellCode.h"
#include "Cells/CellLegibility.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Expressions/ReadableCode.h"
#include "Files/WriteCell.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Synaptor/LinkText.h"

#include <algorithm>
#include <utility>

// The user could make a formula of it later, in many ways.
static std::u16string withoutSpelledBoxes(std::u16string text)
{
    constexpr std::u16string_view sign = u"\\*";
    for (std::size_t at = text.find(sign); at != text.npos;
         at = text.find(sign, at - std::min<std::size_t>(at, 1)))
        text.erase(at, 1);
    return text;
}

// For a kernel live boxes are spelled out. People want to have what they have seen.
static TextUse useOfText(Cell& cell)
{
    const bool isSpelled = TextOfCell(cell, TextUse::Plain).find(u"\\*") != std::u16string::npos;
    return isSpelled && !cell.isOn(StyleOption::Evaluatable) ? TextUse::Reading : TextUse::Plain;
}

void BecomeCharacters(Cell& cell)
{
    BecomePlainText(cell, useOfText(cell));
    if (!HoldsCode(cell) && !HidesCodeInInput(cell))
        return;
    std::u16string text =
        withoutSpelledBoxes(WithSpelledOperators(WithoutLongGaps(TextOfCell(cell, TextUse::Input))));
    const auto become = [&] {
        cell.type = CellType::Typeset;
        cell.content =
            std::make_unique<TypesetContent>(cell, MakeBoxDataBox(TokenizeAndCreate(text), nullptr));
    };
    become();
    if (!ContentHoldsCode(cell))
        return;
    std::erase(text, u'\\'); // in strings the operators are read all the same
    become();
}

static bool isToBeAskedAbout(Cell& cell, bool becomesInput)
{
    return HoldsCode(cell) || HoldsUnseenWords(cell) || (becomesInput && HidesCodeInInput(cell));
}

// Fields evaluate what stands in them, and between cells a piece begins one of its own.
static bool takesInput(NotebookSelection const& selection)
{
    return selection.type != NotebookSelection::Content ||
           selection.anchorCell->isOn(StyleOption::Evaluatable) ||
           !CellScope(*selection.anchorCell).shown().styledText();
}

// All that is written into a cell's source is code once it shows as a cell again.
static bool takesSource(NotebookSelection const& selection)
{
    return selection.type == NotebookSelection::Content && selection.anchorCell->textForm;
}

static bool isCode(Cell& source)
{
    const ExprRef written = ParseStringToExpr(EncodeLinkText(TextOfCell(source, TextUse::Reading)),
                                              TextEncoding::LinkText, UnparsedAsNull);
    return !written || !IsHarmless(*MakeListExpr(written)); // an option, too
}

static bool comesFromOthers(Notebook const& notebook, Clipboard const& clipboard)
{
    EvaluationServices const& services = GetEvaluationServices();
    return services.isTrusted(notebook) && !services.isTrusted(clipboard.notebook());
}

bool TakeWithInputsShown(Notebook const& notebook, Clipboard const& copied, Clipboard& shown)
{
    const auto isHiddenInput = [](Cell& cell) {
        return cell.isHidden && cell.isOn(StyleOption::Evaluatable);
    };
    if (!comesFromOthers(notebook, copied) || std::ranges::none_of(copied.cells(), isHiddenInput))
        return false;
    shown.setCopyOf(copied);
    for (Cell& cell : shown.cells())
        if (isHiddenInput(cell))
            OpenGroupsHidingCell(cell);
    return true;
}

PastedCode AskAboutPastedCode(Notebook& notebook, Clipboard const& clipboard)
{
    if (!comesFromOthers(notebook, clipboard))
        return PastedCode::Allowed;
    const bool becomesInput = clipboard.holdsPiece() && takesInput(notebook.selection);
    const bool becomesSource = takesSource(notebook.selection);
    std::u16string code;
    for (Cell& cell : clipboard.cells())
        if (isToBeAskedAbout(cell, becomesInput) || (becomesSource && isCode(cell)))
            code += ReadableCode(*ParseStringToExpr(WriteCellText(cell))) + u'\n';
    if (code.empty())
        return PastedCode::Allowed;
    const DesktopAlert question{.message = FormatAlertText(TextResource::pasteForeignCodeText, {}),
                                .quoted = String(code),
                                .defaultButton = AlertButton::No,
                                .cancelButton = AlertButton::Cancel,
                                .otherButton = AlertButton::Yes,
                                .parent = notebook.window()};
    switch (question.run()) {
    case AlertButton::Yes:
        return PastedCode::Allowed;
    case AlertButton::No:
        return becomesSource ? PastedCode::Refused : PastedCode::LeftOut;
    default:
        return PastedCode::Refused;
    }
}

static bool holdsGraphic(Cell& cell)
{
    const CellScope scope(cell);
    return FindInTree(scope.shown().boxTree(), [](Box const& box) { return box.isGraphicsRoot(); });
}

// As characters a graphic would be pages of coordinates.
static CellOwner pictureWithoutCode(Cell& cell)
{
    CellOwner picture = holdsGraphic(cell) ? PictureOfCell(cell, "Bitmap") : CellOwner();
    if (picture)
        picture->setOwnStyle(StyleWithoutCode(picture->ownStyle()));
    return picture;
}

void TakeWithoutCode(Clipboard const& foreign, Clipboard& harmless)
{
    harmless.setCopyOf(foreign);
    CellListEdit edit(harmless.notebook(), CellListEdit::Undo::None);
    Cell* cell = harmless.cells().first();
    for (Cell& original : foreign.cells()) {
        if (cell->group)
            cell->group->options = nullptr;
        if (isToBeAskedAbout(original, foreign.holdsPiece())) {
            if (CellOwner picture = pictureWithoutCode(*cell))
                cell = &edit.replace(*cell, std::move(picture));
            else
                BecomeCharacters(*cell);
        }
        cell = cell->node().next;
    }
}
