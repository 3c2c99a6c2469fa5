#include "Notebook/Clipboard/ForeignCode.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellCode.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Cells/PlainLooks.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Dialogs/MacAlert.h"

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

void BecomeCharacters(cellRecord& cell)
{
    BecomePlainText(cell);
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

static bool isToBeAskedAbout(cellRecord& cell, bool becomesInput)
{
    return HoldsCode(cell) || HoldsUnseenWords(cell) || (becomesInput && HidesCodeInInput(cell));
}

// Fields evaluate what stands in them, and between cells a piece begins one of its own.
static bool takesInput(NoteSelection const& selection)
{
    return selection.type != NoteSelection::Content ||
           selection.theCell->isOn(CellStyleCommand::Evaluatable) ||
           !CellScope(*selection.theCell).shown().styledText();
}

static bool comesFromOthers(Notebook const& notebook, Clipboard const& clipboard)
{
    EvaluationServices const& services = GetEvaluationServices();
    return services.isTrusted(notebook) && !services.isTrusted(clipboard.notebook());
}

bool TakeWithInputsShown(Notebook const& notebook, Clipboard const& copied, Clipboard& shown)
{
    const auto isHiddenInput = [](cellRecord& cell) {
        return cell.isHidden && cell.isOn(CellStyleCommand::Evaluatable);
    };
    if (!comesFromOthers(notebook, copied) || std::ranges::none_of(copied.cells(), isHiddenInput))
        return false;
    shown.setCopyOf(copied);
    for (cellRecord& cell : shown.cells())
        if (isHiddenInput(cell))
            OpenGroupsHidingCell(cell);
    return true;
}

PastedCode AskAboutPastedCode(Notebook& notebook, Clipboard const& clipboard)
{
    if (!comesFromOthers(notebook, clipboard))
        return PastedCode::Allowed;
    const bool becomesInput = clipboard.holdsPiece() && takesInput(notebook.selection);
    if (std::ranges::none_of(clipboard.cells(),
                             [&](cellRecord& cell) { return isToBeAskedAbout(cell, becomesInput); }))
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

static bool holdsGraphic(cellRecord& cell)
{
    const CellScope scope(cell);
    return FindInTree(scope.shown().boxTree(), [](Box const& box) { return box.isGraphicsRoot(); });
}

// As characters a graphic would be pages of coordinates.
static CellHandle pictureWithoutCode(cellRecord& cell)
{
    CellHandle picture = holdsGraphic(cell) ? PictureOfCell(cell, "Bitmap") : CellHandle();
    if (picture)
        picture->setOwnStyle(StyleWithoutCode(picture->ownStyle()));
    return picture;
}

void TakeWithoutCode(Clipboard const& foreign, Clipboard& harmless)
{
    harmless.setCopyOf(foreign);
    CellListEdit edit(harmless.notebook(), CellListEdit::Undo::None);
    cellRecord* cell = harmless.cells().first();
    for (cellRecord& original : foreign.cells()) {
        if (cell->group)
            cell->group->options = nullptr;
        if (isToBeAskedAbout(original, foreign.holdsPiece())) {
            if (CellHandle picture = pictureWithoutCode(*cell))
                cell = &edit.replace(*cell, std::move(picture));
            else
                BecomeCharacters(*cell);
        }
        cell = cell->node.next;
    }
}
