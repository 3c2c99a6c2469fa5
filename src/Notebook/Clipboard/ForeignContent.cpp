#include "Notebook/Clipboard/ForeignContent.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxSearch.h"
#include "Cells/CellCode.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Cells/Typeset/TypesetContent.h"
#include "Editing/Syntax/TextToBoxes.h"
#include "Files/TrustedPlaces.h"
#include "Foundation/InternedStrings.h"
#include "Foundation/Text/CharacterEscapes.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/NotebookVariables.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>
#include <utility>

namespace {

// The user could make a formula of it later, in many ways.
std::u16string withoutSpelledBoxes(std::u16string text)
{
    constexpr std::u16string_view sign = u"\\*";
    for (std::size_t at = text.find(sign); at != text.npos;
         at = text.find(sign, at - std::min<std::size_t>(at, 1)))
        text.erase(at, 1);
    return text;
}

// For a kernel live boxes are spelled out. People want to have what they have seen, such as x_0 in a
// sentence.
std::u16string charactersOf(Cell& cell)
{
    if (cell.type == CellType::Text && !cell.isOn(StyleOption::Evaluatable))
        return TextOfCell(cell, TextUse::Reading);
    const std::u16string text = TextOfCell(cell, TextUse::Plain);
    const bool isSpelled = text.find(u"\\*") != text.npos;
    return isSpelled && !cell.isOn(StyleOption::Evaluatable) ? TextOfCell(cell, TextUse::Reading) : text;
}

bool holdsGraphic(Cell& cell)
{
    const CellScope scope(cell);
    return FindInTree(scope.shown().boxTree(), [](Box const& box) { return box.isGraphicsRoot(); });
}

// Its style could have it evaluated with the first input of the notebook, or make it too small to be read
// where it goes. All inputs that people type there look as this one does.
void waitForReader(Cell& cell)
{
    if (cell.isOn(StyleOption::Evaluatable)) {
        cell.styleName = InternText("Input");
        CellChanged(cell, CellChange::Options);
    }
    if (cell.isOn(StyleOption::InitializationCell))
        SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), StyleOption::InitializationCell, false));
}

}

void DropOptions(Cell& cell)
{
    CellStyle* style = CellStyleWithNothingSet(GetBaseCellStyle());
    if (IsGraphicsType(cell.type) && CellStyleSetsOption(cell.ownStyle(), StyleOption::ImageSize))
        style = SetCellStyleOptionValue(style, StyleOption::ImageSize,
                                        CellStyleOptionValue(cell.ownStyle(), StyleOption::ImageSize));
    if (CellStyleSetsOption(cell.ownStyle(), StyleOption::Evaluator))
        style = SetCellStyleString(style, StyleOption::Evaluator, EvaluatorOf(cell.ownStyle()));
    SetOwnCellStyle(cell, style);
    waitForReader(cell);
    cell.group = nullptr;
    cell.isHidden = false;
}

void BecomeCharacters(Cell& cell)
{
    const bool isFormula = cell.type == CellType::Typeset;
    std::u16string text = withoutSpelledBoxes(WithSpelledOperators(charactersOf(cell)));
    const auto become = [&] {
        BecomePlainText(cell, text);
        if (!isFormula)
            return;
        cell.type = CellType::Typeset;
        cell.content =
            std::make_unique<TypesetContent>(cell, MakeBoxDataBox(TokenizeAndCreate(text), nullptr));
    };
    become();
    DropOptions(cell);
    if (!ContentHoldsCode(cell))
        return;
    text = WithoutSpellings(text); // in strings the operators are read all the same
    become();
}

// What its options and styles do is not wanted where it goes.
static void becomeOwn(Notebook& room)
{
    CellStyle* style = CellStyleWithNothingSet(GetGlobalCellStyle());
    CellStyle* const given = StyleWithoutCode(room.ownStyle());
    for (const StyleOption kept : {StyleOption::DefaultNaturalLanguage, StyleOption::Evaluator})
        if (CellStyleSetsOption(given, kept))
            style = SetCellStyleOptionValue(style, kept, CellStyleOptionValue(given, kept));
    room.setOwnStyle(style);
    room.setStyleDefinitions(nullptr);
    for (const CommandOrOption option : NotebookVariables::Options)
        room.variables().setOption(option, nullptr);
    room.origin = ContentOrigin::ofUser();
}

template <class Test>
static void becomeCharactersUnless(Clipboard& clipboard, Test const& mayStay)
{
    Notebook& notebook = clipboard.notebook();
    CellListEdit edit(notebook, CellListEdit::Undo::None);
    for (Cell* cell = notebook.cells.first(); cell; cell = cell->node().next) {
        if (mayStay(*cell))
            continue;
        const bool isInput = cell->isOn(StyleOption::Evaluatable);
        if (CellOwner picture =
                !HoldsPictureData(*cell) && holdsGraphic(*cell) ? PictureOfCell(*cell, "Bitmap") : nullptr)
            cell = &edit.replace(*cell, std::move(picture));
        if (HoldsPictureData(*cell))
            DropOptions(*cell);
        else
            BecomeCharacters(*cell);
        if (clipboard.holdsPiece()) // which says so, as its style does not come along
            cell->setOwnStyle(SetCellStyleBool(cell->ownStyle(), StyleOption::Evaluatable, isInput));
    }
    becomeOwn(notebook);
    std::ranges::for_each(notebook.cells,
                          waitForReader); // its own sheet may have said otherwise of the style
}

void TakeAsCharacters(Clipboard const& foreign, Clipboard& plain)
{
    plain.setCopyOf(foreign);
    becomeCharactersUnless(plain, [](Cell&) { return false; });
}

bool TakeAsCharacters(Notebook const& target, Clipboard const& copied, Clipboard& plain)
{
    if (IsFromElsewhere(target) || !IsFromElsewhere(copied.notebook()))
        return false;
    TakeAsCharacters(copied, plain);
    return true;
}

// What shows all that it calls. It looks as its style does here.
static bool shows(Cell& cell)
{
    const bool isPlain = IsContentPlainToSee(cell);
    if (isPlain)
        DropOptions(cell);
    return isPlain;
}

void KeepWhatShows(Clipboard& spelled)
{
    becomeCharactersUnless(spelled, shows);
}

void LeaveCodeOut(Clipboard& offered)
{
    becomeCharactersUnless(offered, [](Cell& cell) {
        return cell.isOn(StyleOption::Evaluatable) ? shows(cell) : !HoldsCode(cell);
    });
}
