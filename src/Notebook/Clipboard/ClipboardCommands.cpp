#include "Notebook/Clipboard/ClipboardCommands.h"

#include "Boxes/BoxDataBox.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/InsertBoxes.h"
#include "Cells/Layout/CellHeader.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureCoordinates.h"
#include "Cells/Pictures/PictureSounds.h"
#include "Cells/Typeset/CoordinatesTool.h"
#include "Editing/Syntax/LexToken.h"
#include "Export/ExportForms.h"
#include "Expressions/MakeExpr.h"
#include "Expressions/ParseExpr.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/ShellState.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/ForeignCode.h"
#include "Notebook/Clipboard/MovedReferences.h"
#include "Notebook/Clipboard/PastedText.h"
#include "Notebook/Clipboard/SaveSelection.h"
#include "Notebook/NoteCommands.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/BoxForms.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/MacAlert.h"
#include "Resources/Paths.h"
#include "Text/Spelling/Languages.h"
#include "Text/Spelling/Spelling.h"

#include <optional>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace {

bool pasteIntoContent(Notebook& notebook, Clipboard const& clipboard, PieceUse const& use)
{
    PieceUse whole = use;
    whole.keepsTextCell = !clipboard.holdsPiece();
    return EditCell(*notebook.selection.theCell, UndoType::Single,
                    [&](CellContent& content, ContentSelection& selection) {
                        return content.insertContents(selection, clipboard.cells(), whole);
                    });
}

// Whether the formula keeps its form there. Nothing when the user gives up.
std::optional<bool> askToKeepForm(Notebook& notebook, char const* form)
{
    if (NoDialogMode)
        return false;
    const MessageArgument name[] = {form};
    const MacAlert question{.message = FormatAlertText(TextResource::pasteFormMainText, name),
                            .explanation = FormatAlertText(TextResource::pasteFormSubText, {}),
                            .cancelButton = NoteDialogButton::Cancel,
                            .otherButton = NoteDialogButton::LeaveUnchanged,
                            .parent = notebook.window()};
    const NoteDialogButton answer = question.run();
    if (answer == NoteDialogButton::Cancel)
        return std::nullopt;
    return answer == NoteDialogButton::OK;
}

// Words, their tables and drawings are nothing to evaluate.
bool belongsInText(cellRecord& piece)
{
    if (!TextOfTable(piece).empty())
        return true;
    return piece.type == CellType::Text ? IsProse(TextOfCell(piece, TextUse::Reading))
                                        : IsGraphicAlone(piece);
}

std::vector<CellHandle> copiesFor(Notebook& notebook, Clipboard const& clipboard)
{
    std::vector<CellHandle> copies;
    if (clipboard.holdsPiece()) {
        cellRecord& piece = *clipboard.cells().first();
        cellRecord& asked = NoteMakeProspectiveCell(notebook);
        const bool holdsWords = asked.type == CellType::Text && !asked.isOn(CellStyleCommand::Evaluatable);
        const CellHandle text =
            !holdsWords && belongsInText(piece) ? NewCellInNotebook(notebook, "Text") : CellHandle();
        copies.push_back(MakeCellOfPiece(piece, text ? *text : asked));
    } else
        for (cellRecord const& cell : clipboard.cells())
            copies.push_back(DuplicateUnchanged(cell, notebook));
    return copies;
}

// People go on with what they have pasted, also by a button that looks for a place to be filled; programs go
// on below its cell.
bool isOfUser(PieceUse const& use)
{
    return use.keepsValue == KeepsValue::Formulas || use.placement == PostSelectionType::Placeholder;
}

// A text stays in the language in which its author has said that it is.
void keepLanguage(CellListEdit& edit, cellRecord& placed, cellRecord const& original)
{
    const TextLanguage language = GetTextLanguage(original.style());
    const auto isText = [](cellRecord const& cell) {
        return GetCellSpellingLanguage(cell.style()) == GetTextLanguage(cell.style()).name;
    };
    if (isText(original) && isText(placed) && language.isNamed &&
        language.name != GetTextLanguage(placed.style()).name)
        edit.setStyle(placed, placed.styleName,
                      SetCellStyleExpr(placed.ownStyle(), CellStyleCommand::DefaultNaturalLanguage,
                                       MakeStringExpr(language.name).get()));
}

// Code goes on being evaluated by the kernel whose language it is written in, if that reads it here, too.
// What is in the language of this program belongs to the session of its notebook, as if it were typed there.
void keepKernel(CellListEdit& edit, cellRecord& placed, cellRecord const& original)
{
    char const* const kernel = EvaluatorOf(original.style());
    const bool isCode = original.notebook().isCopy && original.isOn(CellStyleCommand::Evaluatable);
    if (!isCode || std::string_view(kernel) == "None" || kernel == EvaluatorOf(placed.style()))
        return;
    const bool isOther = IsOtherLanguage(original.style());
    const bool isReadHere = IsOtherLanguage(NotebookStyleForKernel(placed.notebook(), kernel)) == isOther;
    if (isReadHere && (isOther || IsOtherLanguage(placed.style())))
        edit.setStyle(placed, placed.styleName,
                      SetCellStyleString(placed.ownStyle(), CellStyleCommand::Evaluator, kernel));
}

// In front of the cell, null for the end. Where the user makes the groups, they come along.
std::vector<LiveRef<cellRecord>> insertCopies(CellListEdit& edit, Notebook& notebook,
                                              Clipboard const& clipboard, cellRecord* next)
{
    std::vector<LiveRef<cellRecord>> placed;
    std::unordered_map<cellRecord const*, cellRecord*> placedOf;
    cellRecord const* original = clipboard.cells().first();
    cellRecord* around = nullptr; // the head that the first comes under; the others stand beside it
    for (CellHandle& copy : copiesFor(notebook, clipboard)) {
        cellRecord& cell = edit.insert(std::move(copy), next);
        if (placed.empty())
            around = cell.parentCell;
        if (IsGroupedByHand(notebook))
            edit.setParent(cell, original->parentCell ? placedOf[original->parentCell] : around);
        keepLanguage(edit, cell, *original);
        if (!clipboard.holdsPiece())
            keepKernel(edit, cell, *original);
        placedOf[original] = &cell;
        placed.emplace_back(cell);
        original = original->node.next;
    }
    return placed;
}

void selectPasted(Notebook& notebook, std::vector<LiveRef<cellRecord>> const& cells,
                  PostSelectionType placement)
{
    cellRecord &first = *cells.front(), &last = *cells.back();
    switch (placement) {
    case PostSelectionType::All:
        return NoteSelectCells(notebook, cells);
    case PostSelectionType::Before:
    case PostSelectionType::BeforeCell:
        return NoteSelectGap(notebook, first, NoteSelection::AboveCell);
    default:
        NoteSelectGap(notebook, last, NoteSelection::BelowCell);
        return NoteKeepSelectionShown(notebook);
    }
}

bool pasteCells(Notebook& notebook, Clipboard const& clipboard, PieceUse const& use)
{
    if (!SelectionIsCellRange(notebook))
        return ReplaceCells(notebook, {}, clipboard, PlaceForNewCell(notebook), use);
    const std::vector<cellRecord*> selected = SelectedCells(notebook);
    if (selected.size() == 1 && PasteSoundsOnto(*selected.front(), clipboard))
        return true;
    return ReplaceCells(notebook, selected, clipboard, selected.front(), use);
}

bool fillsTemplate(NMenuCommand command)
{
    return command == NMenuCommand::PasteApply || command == NMenuCommand::PasteApplyNoAutoScroll;
}

bool copySpecial(Notebook& notebook, MenuCommandRecord const& record)
{
    const ClipboardFormat format = ClipboardFormatOf(record, ClipboardFormat::Text);
    Clipboard copied;
    return CopySelection(notebook, copied) && OfferInFormat(copied, format);
}

bool pasteAsUser(LiveRef<Notebook> const& notebook, Clipboard const& clipboard, PieceUse use)
{
    if (char const* const form = FormToKeep(*notebook, clipboard)) {
        const std::optional<bool> keepsForm = askToKeepForm(*notebook, form);
        if (!keepsForm || !notebook)
            return false;
        use.form = *keepsForm ? form : nullptr;
    }
    return PasteFromClipboard(*notebook, clipboard, use);
}

// What formulas take from other programs is a setting of the user's.
ClipboardFormat formatForSelection(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    return selection.content && CellScope(*selection.theCell).shown().type() == CellType::Typeset
               ? ClipboardFormat(
                     GetCellStyleInt(GetGlobalCellStyle(), CellStyleCommand::ImportTypesetOptionsFormatType))
               : BestClipboardFormat;
}

CaretPlace placeOfCaret(NoteSelection const& selection)
{
    if (selection.type != NoteSelection::Content || !selection.content->range().isCaret())
        return {};
    return {*selection.theCell, selection.content->range().start,
            CellScope(*selection.theCell).shown().length()};
}

bool paste(Notebook& notebook, MenuCommandRecord const& record)
{
    PieceUse use{PlacementOf(record), fillsTemplate(record.command)};
    Clipboard const& clipboard = record.clipboard ? *record.clipboard : ApplicationClipboard();
    use.keepsValue =
        clipboard.isCutFrom(placeOfCaret(notebook.selection)) ? KeepsValue::AsWritten : KeepsValue::Formulas;
    if (record.clipboard)
        return PasteFromClipboard(notebook, *record.clipboard, use);
    const ClipboardFormat format = record.command == NMenuCommand::PasteSpecial
                                       ? ClipboardFormatOf(record, ClipboardFormat::Text)
                                       : BestClipboardFormat;
    const LiveRef<Notebook> target = notebook;
    FetchSystemClipboard(notebook, format == BestClipboardFormat ? formatForSelection(notebook) : format);
    if (!target)
        return false;
    if (KeepsStyles(format))
        return pasteAsUser(target, ApplicationClipboard(), use);
    Clipboard converted;
    return ConvertClipboard(ApplicationClipboard(), converted, format) &&
           PasteFromClipboard(*target, converted, use);
}

}

PostSelectionType PlacementOf(MenuCommandRecord const& record)
{
    int value = 0;
    const bool isFormat = record.command == NMenuCommand::PasteSpecial;
    char const* const word = record.argument && !isFormat ? record.argument->text() : nullptr;
    const bool isKnown = word && CommandValueFromKeyword(record.command, word, value) &&
                         value <= int(PostSelectionType::Placeholder);
    return isKnown ? PostSelectionType(value) : PostSelectionType::After;
}

char const* FormToKeep(Notebook& notebook, Clipboard const& clipboard)
{
    using namespace std::string_view_literals;
    if (!notebook.selection.content || clipboard.cells().size() != 1)
        return nullptr;
    const auto formOf = [](cellRecord& cell) {
        const CellScope scope(cell);
        return scope.shown().type() == CellType::Typeset ? scope.shown().formatName() : "";
    };
    char const* const form = formOf(*clipboard.cells().first());
    const bool isOther = formOf(*notebook.selection.theCell) == "StandardForm"sv && form != "StandardForm"sv;
    return isOther && IsBoxForm(form) ? form : nullptr;
}

bool CopySelectedCells(Notebook& notebook, Clipboard& clipboard)
{
    const std::vector<cellRecord*> cells = SelectedCells(notebook);
    if (cells.empty()) {
        ReportError(TextResource::noTargetForChange);
        return false;
    }
    clipboard.setCells(cells);
    return true;
}

// The line above a cell, or the name of its input or output alone: "In[3]" of "(Local) In[3]:=".
static std::u16string textOfLabel(NoteSelection const& selection)
{
    cellRecord const& cell = *selection.theCell;
    const bool isLine = selection.cellPart == NoteSelection::OnName;
    std::u16string text = isLine ? CellHeaderLineText(cell) : cell.label;
    if (isLine && !cell.tags.empty())
        return text;
    if (const std::size_t end = text.rfind(u']'); end != text.npos)
        text.resize(end + 1);
    return text.substr(text.rfind(u' ') + 1);
}

bool CopySelection(Notebook& notebook, Clipboard& clipboard)
{
    NoteSelection const& selection = notebook.selection;
    if (IsLabelSelected(selection)) {
        clipboard.setPiece(MakePieceOfText(textOfLabel(selection), clipboard.notebook()), &notebook);
        return true;
    }
    std::optional<std::u16string> coordinates = CopiedCoordinates(notebook);
    if (!coordinates)
        coordinates = CopiedPictureCoordinates(notebook);
    if (coordinates) {
        clipboard.setPiece(MakePieceOfText(*coordinates, clipboard.notebook()), &notebook);
        return true;
    }
    if (selection.type != NoteSelection::Content)
        return CopySelectedCells(notebook, clipboard);
    CellHandle piece = CopySelectedContent(*selection.theCell, *selection.content, clipboard.notebook());
    if (!piece)
        return false;
    clipboard.setPiece(std::move(piece), &notebook);
    clipboard.setLanguage(
        ExprRef(GetCellStyleExpr(selection.theCell->style(), CellStyleCommand::DefaultNaturalLanguage)));
    return true;
}

bool CutSelection(Notebook& notebook, Clipboard& clipboard)
{
    if (!CopySelection(notebook, clipboard) || !ClearSelection(notebook))
        return false;
    clipboard.setCutPlace(placeOfCaret(notebook.selection));
    return true;
}

bool ClearSelection(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type != NoteSelection::Content)
        return ClearSelectedCells(notebook, ClearedCells::Moved);
    if (selection.content->range().isCaret() || NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    return EditCell(*selection.theCell, UndoType::Single, [](CellContent& content, ContentSelection& place) {
        return content.doCommand(place, NMenuCommand::DeletePrevious, 1) == 0;
    });
}

bool ReplaceCells(Notebook& notebook, std::vector<cellRecord*> const& replaced, Clipboard const& clipboard,
                  cellRecord* next, PieceUse const& use)
{
    Clipboard renamed;
    const bool hasNewTags = isOfUser(use) && TakeWithOwnTags(notebook, replaced, clipboard, renamed);
    std::vector<LiveRef<cellRecord>> placed;
    {
        CellListEdit edit(notebook);
        placed = insertCopies(edit, notebook, hasNewTags ? renamed : clipboard, next);
        if (isOfUser(use))
            KeepLoneResults(placed);
        NoteDeselect(notebook);
        for (cellRecord* const cell : replaced)
            edit.remove(*cell);
    }
    selectPasted(notebook, placed, use.placement);
    return true;
}

// Boxes with places to be filled.
static bool holdsTemplate(Clipboard const& clipboard)
{
    if (!clipboard.holdsPiece())
        return false;
    const CellScope scope(*clipboard.cells().first());
    BoxDataBox const* const boxes = scope.shown().boxTree();
    return boxes && FindPlaceholder(*boxes, PlaceholderKind::Any);
}

// Kernels that want their inputs as text get formulas among the text.
static bool belongsIntoNewText(Notebook& notebook, Clipboard const& clipboard)
{
    NoteSelection const& selection = notebook.selection;
    if ((!selection.isGap() && selection.type != NoteSelection::EmptyNotebook) || !clipboard.holdsPiece() ||
        FormulaAloneIn(*clipboard.cells().first()).type != CellType::Typeset ||
        belongsInText(*clipboard.cells().first()))
        return false;
    cellRecord const& typed = NoteMakeProspectiveCell(notebook);
    return typed.type == CellType::Text && typed.isOn(CellStyleCommand::Evaluatable);
}

// Below a graphic, beside which words would be a formula.
static void goOnInPastedCell(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (selection.type != NoteSelection::Cell || selection.cellPart != NoteSelection::BelowCell)
        return;
    cellRecord& cell = *selection.theCell;
    LayoutCell(cell); // a part of a drawing becomes one of its own
    if (!IsGraphicAlone(cell))
        NoteSelectEndOf(cell);
}

// Who goes on at a placeholder has pressed a button, and does not expect that it takes whole cells away.
static void selectForTemplate(Notebook& notebook, Clipboard const& clipboard, PostSelectionType placement)
{
    const bool isTemplate = holdsTemplate(clipboard);
    if (isTemplate && SelectContentForTemplate(notebook))
        return;
    if (placement == PostSelectionType::Placeholder)
        NoteSelectGapBehindCells(notebook);
    if (isTemplate)
        SelectContentForTemplate(notebook);
}

static bool replaceSelection(Notebook& notebook, Clipboard const& clipboard, PieceUse const& use)
{
    if (use.fillsTemplate)
        selectForTemplate(notebook, clipboard, use.placement);
    if (isOfUser(use) && belongsIntoNewText(notebook, clipboard))
        NoteNewCellAtSelection(notebook);
    if (notebook.selection.type != NoteSelection::Content) {
        const bool isPasted = pasteCells(notebook, clipboard, use);
        if (isPasted && clipboard.holdsPiece() && isOfUser(use))
            goOnInPastedCell(notebook);
        return isPasted;
    }
    if (cellRecord& first = FormulaAloneIn(*clipboard.cells().first());
        isOfUser(use) && first.type == CellType::Text)
        NoteLeaveFormulaForText(notebook, TextOfCell(first, TextUse::Plain));
    const bool isPasted = pasteIntoContent(notebook, clipboard, use);
    if (isPasted && use.fillsTemplate && use.placement != PostSelectionType::All)
        SelectPlaceholderInText(notebook);
    return isPasted;
}

bool PasteSoundsOnto(cellRecord& cell, Clipboard const& clipboard)
{
    Notebook& notebook = cell.notebook();
    CellHandle picture =
        AreSoundCells(clipboard.cells()) ? PictureWithSounds(cell, clipboard.cells()) : CellHandle();
    if (!picture)
        return false;
    NoteSelectBracket(notebook, cell);
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    cellRecord* placed = nullptr;
    {
        CellListEdit edit(notebook);
        placed = &edit.replace(cell, std::move(picture));
    }
    NoteSelectBracket(notebook, *placed);
    return true;
}

bool PasteFromClipboard(Notebook& notebook, Clipboard const& clipboard, PieceUse const& use)
{
    if (IsLabelSelected(notebook.selection)) {
        ReportError(TextResource::cannotTypeOnCellLabel);
        return false;
    }
    const SelectionChange change =
        SelectionIsCellRange(notebook) ? SelectionChange::Delete : SelectionChange::Edit;
    if (clipboard.isEmpty() || NoteSelectionIsProtected(notebook, change))
        return false;
    const LiveRef<Notebook> target = notebook;
    Clipboard shown, harmless, moved, renamed;
    Clipboard const& offered = TakeWithInputsShown(notebook, clipboard, shown) ? shown : clipboard;
    const PastedCode code = AskAboutPastedCode(notebook, offered);
    if (code == PastedCode::Refused || !target)
        return false;
    if (code == PastedCode::LeftOut)
        TakeWithoutCode(offered, harmless);
    Clipboard const& taken = code == PastedCode::LeftOut ? harmless : offered;
    const std::string folder = SplitPath(notebook.filePath).directory;
    Clipboard const& seenFromHere = TakeWithFilesSeenFrom(folder, taken, moved) ? moved : taken;
    const bool hasNewTags = isOfUser(use) && TakeWithTagsOfGuests(notebook, seenFromHere, renamed);
    return replaceSelection(notebook, hasNewTags ? renamed : seenFromHere, use);
}

bool DoClipboardCommand(Notebook& notebook, MenuCommandRecord const& record)
{
    Clipboard& clipboard = record.clipboard ? *record.clipboard : ApplicationClipboard();
    bool isCopied = false;
    switch (record.command) {
    case NMenuCommand::Clear:
        return SelectionIsCellRange(notebook) ? ClearSelectedCells(notebook, ClearedCells::Deleted)
                                              : ClearSelection(notebook);
    case NMenuCommand::SelectionSaveSpecial:
        return SaveSelectionSpecial(notebook, record);
    case NMenuCommand::CopySpecial:
        return copySpecial(notebook, record);
    case NMenuCommand::Cut:
        isCopied = CutSelection(notebook, clipboard);
        break;
    case NMenuCommand::Copy:
        isCopied = CopySelection(notebook, clipboard);
        break;
    case NMenuCommand::CopyCell:
        isCopied = CopySelectedCells(notebook, clipboard);
        break;
    default:
        return paste(notebook, record);
    }
    if (isCopied && !record.clipboard)
        OfferApplicationClipboard();
    return isCopied;
}
