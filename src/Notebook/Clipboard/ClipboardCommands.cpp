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
#include "Foundation/InternedStrings.h"
#include "Foundation/ProgramState.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/CellCommands.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/Clipboard/ForeignContent.h"
#include "Notebook/Clipboard/MovedReferences.h"
#include "Notebook/Clipboard/SaveSelection.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/StyleDefinitions.h"
#include "Notebook/View/NotebookWindow.h"
#include "Options/BoxForms.h"
#include "Options/CommandNumbers.h"
#include "Options/CommandTable.h"
#include "Options/GlobalStyles.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/Commands.h"
#include "Platform/Dialogs/DesktopAlert.h"
#include "Resources/Paths.h"
#include "Resources/TextResources.h"
#include "Text/Spelling/Languages.h"
#include "Text/Spelling/Spelling.h"
#include "Text/StyledText.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace {

bool pasteIntoContent(Notebook& notebook, Clipboard const& clipboard, InsertionSettings const& use)
{
    InsertionSettings whole = use;
    whole.keepsTextCell = !clipboard.holdsPiece();
    return EditCell(*notebook.selection.anchorCell, UndoType::Single,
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
    const DesktopAlert question{.message = FormatAlertText(TextResource::pasteFormMainText, name),
                                .explanation = FormatAlertText(TextResource::pasteFormSubText, {}),
                                .cancelButton = AlertButton::Cancel,
                                .otherButton = AlertButton::LeaveUnchanged,
                                .parent = notebook.window()};
    const AlertButton answer = question.run();
    if (answer == AlertButton::Cancel)
        return std::nullopt;
    return answer == AlertButton::OK;
}

// Words, their tables and drawings are nothing to evaluate.
bool belongsInText(Cell& piece)
{
    const bool isOfText = FormulaAloneIn(piece).type == CellType::Text && piece.styleName &&
                          !piece.isOn(StyleOption::Evaluatable);
    return isOfText || !TextOfTable(piece).empty() || IsGraphicAlone(piece);
}

std::vector<CellOwner> copiesFor(Notebook& notebook, Clipboard const& clipboard)
{
    std::vector<CellOwner> copies;
    if (clipboard.holdsPiece()) {
        Cell& piece = *clipboard.cells().first();
        Cell& asked = MakeProspectiveCell(notebook);
        const bool holdsWords = asked.type == CellType::Text && !asked.isOn(StyleOption::Evaluatable);
        const CellOwner text =
            !holdsWords && belongsInText(piece) ? NewCellInNotebook(notebook, "Text") : CellOwner();
        copies.push_back(MakeCellOfPiece(piece, text ? *text : asked));
    } else
        for (Cell const& cell : clipboard.cells())
            copies.push_back(DuplicateUnchanged(cell, notebook));
    return copies;
}

// People go on with what they have pasted, also by a button that looks for a place to be filled; programs go
// on below its cell.
bool isOfUser(InsertionSettings const& use)
{
    return use.addedBrackets == AddedBrackets::Formulas || use.placement == SelectionAfterInsert::Placeholder;
}

// A text stays in the language in which its author has said that it is.
void keepLanguage(CellListEdit& edit, Cell& placed, Cell const& original)
{
    const TextLanguage language = GetTextLanguage(original.style());
    const auto isText = [](Cell const& cell) {
        return GetCellSpellingLanguage(cell.style()) == GetTextLanguage(cell.style()).name;
    };
    if (isText(original) && isText(placed) && language.isNamed &&
        language.name != GetTextLanguage(placed.style()).name)
        edit.setStyle(placed, placed.styleName,
                      SetCellStyleExpr(placed.ownStyle(), StyleOption::DefaultNaturalLanguage,
                                       MakeStringExpr(language.name).get()));
}

// Code goes on being evaluated by the kernel whose language it is written in, if that reads it here, too.
// What is in the language of this program belongs to the session of its notebook, as if it were typed there.
void keepKernel(CellListEdit& edit, Cell& placed, Cell const& original)
{
    char const* const kernel = EvaluatorOf(original.style());
    const bool isCode = original.notebook().isCopy && original.isOn(StyleOption::Evaluatable);
    if (!isCode || std::string_view(kernel) == "None" || kernel == EvaluatorOf(placed.style()))
        return;
    const bool isOther = IsOtherLanguage(original.style());
    const bool isReadHere = IsOtherLanguage(NotebookStyleForKernel(placed.notebook(), kernel)) == isOther;
    if (isReadHere && (isOther || IsOtherLanguage(placed.style())))
        edit.setStyle(placed, placed.styleName,
                      SetCellStyleString(placed.ownStyle(), StyleOption::Evaluator, kernel));
}

// Their style may stand for inputs here, and make them too small to be read.
void keepWords(CellListEdit& edit, Cell& placed, Cell const& original)
{
    if (placed.isOn(StyleOption::Evaluatable) && !original.isOn(StyleOption::Evaluatable))
        edit.setStyle(placed, InternText("Text"), placed.ownStyle());
}

// In front of the cell, null for the end. Where the user makes the groups, they come along.
std::vector<LiveRef<Cell>> insertCopies(CellListEdit& edit, Notebook& notebook, Clipboard const& clipboard,
                                        Cell* next, InsertionSettings const& use)
{
    std::vector<LiveRef<Cell>> placed;
    std::unordered_map<Cell const*, Cell*> placedOf;
    Cell const* original = clipboard.cells().first();
    Cell* around = nullptr; // the head that the first comes under; the others stand beside it
    for (CellOwner& copy : copiesFor(notebook, clipboard)) {
        Cell& cell = edit.insert(std::move(copy), next);
        if (placed.empty())
            around = cell.parentCell;
        if (IsGroupedByHand(notebook))
            edit.setParent(cell, original->parentCell ? placedOf[original->parentCell] : around);
        keepLanguage(edit, cell, *original);
        if (!clipboard.holdsPiece()) {
            keepKernel(edit, cell, *original);
            if (isOfUser(use))
                keepWords(edit, cell, *original);
        }
        placedOf[original] = &cell;
        placed.emplace_back(cell);
        original = original->node().next;
    }
    return placed;
}

void selectPasted(Notebook& notebook, std::vector<LiveRef<Cell>> const& cells, SelectionAfterInsert placement)
{
    Cell &first = *cells.front(), &last = *cells.back();
    switch (placement) {
    case SelectionAfterInsert::All:
        return SelectCells(notebook, cells);
    case SelectionAfterInsert::Before:
    case SelectionAfterInsert::BeforeCell:
        return SelectGap(notebook, first, NotebookSelection::AboveCell);
    default:
        SelectGap(notebook, last, NotebookSelection::BelowCell);
        return KeepSelectionShown(notebook);
    }
}

bool pasteCells(Notebook& notebook, Clipboard const& clipboard, InsertionSettings const& use)
{
    if (!SelectionIsCellRange(notebook))
        return ReplaceCells(notebook, {}, clipboard, PlaceForNewCell(notebook), use);
    const std::vector<Cell*> selected = SelectedCells(notebook);
    if (selected.size() == 1 && PasteSoundsOnto(*selected.front(), clipboard))
        return true;
    return ReplaceCells(notebook, selected, clipboard, selected.front(), use);
}

bool fillsTemplate(CommandOrOption command)
{
    return command == CommandOrOption::PasteApply || command == CommandOrOption::PasteApplyNoAutoScroll;
}

bool copySpecial(Notebook& notebook, CommandRecord const& record)
{
    const ClipboardFormat format = ClipboardFormatOf(record, ClipboardFormat::Text);
    Clipboard copied;
    return CopySelection(notebook, copied) && OfferInFormat(copied, format);
}

bool pasteAsUser(LiveRef<Notebook> const& notebook, Clipboard const& clipboard, InsertionSettings use)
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
    NotebookSelection const& selection = notebook.selection;
    return selection.content && CellScope(*selection.anchorCell).shown().type() == CellType::Typeset
               ? GetCellStyleKeyword<ClipboardFormat>(GetGlobalCellStyle(),
                                                      StyleOption::ImportTypesetOptionsFormatType)
               : BestClipboardFormat;
}

CaretPlace placeOfCaret(NotebookSelection const& selection)
{
    if (selection.type != NotebookSelection::Content || !selection.content->range().isCaret())
        return {};
    return {*selection.anchorCell, selection.content->range().start,
            CellScope(*selection.anchorCell).shown().length()};
}

bool paste(Notebook& notebook, CommandRecord const& record)
{
    InsertionSettings use{PlacementOf(record), fillsTemplate(record.command)};
    Clipboard const& clipboard = record.clipboard ? *record.clipboard : ApplicationClipboard();
    use.addedBrackets = clipboard.isCutFrom(placeOfCaret(notebook.selection)) ? AddedBrackets::AsWritten
                                                                              : AddedBrackets::Formulas;
    if (record.clipboard)
        return PasteFromClipboard(notebook, *record.clipboard, use);
    const ClipboardFormat format = record.command == CommandOrOption::PasteSpecial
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

SelectionAfterInsert PlacementFromName(std::string_view name)
{
    using enum SelectionAfterInsert;
    const SelectionAfterInsert placement = KeywordFromName<SelectionAfterInsert>(name).value_or(After);
    return placement == Automatic ? After : placement;
}

SelectionAfterInsert PlacementOf(CommandRecord const& record)
{
    const bool isFormat = record.command == CommandOrOption::PasteSpecial;
    char const* const word = record.argument && !isFormat ? record.argument->text() : nullptr;
    return PlacementFromName(word ? word : "");
}

char const* FormToKeep(Notebook& notebook, Clipboard const& clipboard)
{
    using namespace std::string_view_literals;
    if (!notebook.selection.content || clipboard.cells().size() != 1)
        return nullptr;
    const auto formOf = [](Cell& cell) {
        const CellScope scope(cell);
        return scope.shown().type() == CellType::Typeset ? scope.shown().formatName() : "";
    };
    char const* const form = formOf(*clipboard.cells().first());
    const bool isOther =
        formOf(*notebook.selection.anchorCell) == "StandardForm"sv && form != "StandardForm"sv;
    return isOther && IsBoxForm(form) ? form : nullptr;
}

bool CopySelectedCells(Notebook& notebook, Clipboard& clipboard)
{
    const std::vector<Cell*> cells = SelectedCells(notebook);
    if (cells.empty()) {
        ReportError(TextResource::noTargetForChange);
        return false;
    }
    clipboard.setCells(cells);
    return true;
}

// The line above a cell, or the name of its input or output alone: "In[3]" of "(Local) In[3]:=".
static std::u16string textOfLabel(NotebookSelection const& selection)
{
    Cell const& cell = *selection.anchorCell;
    const bool isLine = selection.cellPart == NotebookSelection::OnHeaderLine;
    std::u16string text = isLine ? CellHeaderLineText(cell) : cell.label;
    if (isLine && !cell.tags.empty())
        return text;
    if (const std::size_t end = text.rfind(u']'); end != text.npos)
        text.resize(end + 1);
    return text.substr(text.rfind(u' ') + 1);
}

bool CopySelection(Notebook& notebook, Clipboard& clipboard)
{
    NotebookSelection const& selection = notebook.selection;
    if (IsLabelSelected(selection)) {
        clipboard.setPiece(MakePieceOfText(textOfLabel(selection), clipboard.notebook()), &notebook);
        return true;
    }
    if (selection.type != NotebookSelection::Content)
        return CopySelectedCells(notebook, clipboard);
    CellOwner piece = CopySelectedContent(*selection.anchorCell, *selection.content, clipboard.notebook());
    if (!piece)
        return false;
    clipboard.setPiece(std::move(piece), &notebook);
    // An option brings these, or a style sheet, and nobody has been asked about what they hide.
    if (OutermostCell(*selection.anchorCell).isDocked)
        KeepWhatShows(clipboard);
    clipboard.setLanguage(
        ExprRef(GetCellStyleExpr(selection.anchorCell->style(), StyleOption::DefaultNaturalLanguage)));
    return true;
}

// Those that were marked in the selected graphic or picture. Only Copy takes them in its place.
static bool copyCoordinates(Notebook& notebook, Clipboard& clipboard)
{
    std::optional<std::u16string> coordinates = CopiedCoordinates(notebook);
    if (!coordinates)
        coordinates = CopiedPictureCoordinates(notebook);
    if (coordinates)
        clipboard.setPiece(MakePieceOfText(*coordinates, clipboard.notebook()), &notebook);
    return coordinates.has_value();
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
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content)
        return ClearSelectedCells(notebook, ClearedCells::Moved);
    if (selection.content->range().isCaret() || IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    return EditCell(*selection.anchorCell, UndoType::Single,
                    [](CellContent& content, ContentSelection& place) {
                        return content.doCommand(place, CommandOrOption::DeletePrevious, 1) == 0;
                    });
}

bool ReplaceCells(Notebook& notebook, std::vector<Cell*> const& replaced, Clipboard const& clipboard,
                  Cell* next, InsertionSettings const& use)
{
    Clipboard renamed;
    const bool hasNewTags = isOfUser(use) && TakeWithOwnTags(notebook, replaced, clipboard, renamed);
    std::vector<LiveRef<Cell>> placed;
    {
        CellListEdit edit(notebook);
        placed = insertCopies(edit, notebook, hasNewTags ? renamed : clipboard, next, use);
        if (isOfUser(use))
            KeepLoneResults(placed);
        DeselectAll(notebook);
        for (Cell* const cell : replaced)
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
    NotebookSelection const& selection = notebook.selection;
    if ((!selection.isGap() && selection.type != NotebookSelection::EmptyNotebook) ||
        !clipboard.holdsPiece() || FormulaAloneIn(*clipboard.cells().first()).type != CellType::Typeset ||
        belongsInText(*clipboard.cells().first()))
        return false;
    Cell const& typed = MakeProspectiveCell(notebook);
    return typed.type == CellType::Text && typed.isOn(StyleOption::Evaluatable);
}

// Below a graphic, beside which words would be a formula.
static void goOnInPastedCell(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::AtCell || selection.cellPart != NotebookSelection::BelowCell)
        return;
    Cell& cell = *selection.anchorCell;
    LayoutCell(cell); // a part of a drawing becomes one of its own
    if (!IsGraphicAlone(cell))
        SelectEndOfCell(cell);
}

// Who goes on at a placeholder has pressed a button, and does not expect that it takes whole cells away.
static void selectForTemplate(Notebook& notebook, Clipboard const& clipboard, SelectionAfterInsert placement)
{
    const bool isTemplate = holdsTemplate(clipboard);
    if (isTemplate && SelectContentForTemplate(notebook))
        return;
    if (placement == SelectionAfterInsert::Placeholder)
        SelectGapBehindCells(notebook);
    if (isTemplate)
        SelectContentForTemplate(notebook);
}

static bool replaceSelection(Notebook& notebook, Clipboard const& clipboard, InsertionSettings const& use)
{
    if (use.fillsTemplate)
        selectForTemplate(notebook, clipboard, use.placement);
    if (isOfUser(use) && belongsIntoNewText(notebook, clipboard))
        NewCellAtSelection(notebook);
    if (notebook.selection.type != NotebookSelection::Content) {
        const bool isPasted = pasteCells(notebook, clipboard, use);
        if (isPasted && clipboard.holdsPiece() && isOfUser(use))
            goOnInPastedCell(notebook);
        return isPasted;
    }
    if (Cell& first = FormulaAloneIn(*clipboard.cells().first());
        isOfUser(use) && first.type == CellType::Text)
        LeaveFormulaForText(notebook, TextOfCell(first, TextUse::Plain));
    const bool isPasted = pasteIntoContent(notebook, clipboard, use);
    if (isPasted && use.fillsTemplate && use.placement != SelectionAfterInsert::All)
        SelectPlaceholderInText(notebook);
    return isPasted;
}

bool PasteSoundsOnto(Cell& cell, Clipboard const& clipboard)
{
    Notebook& notebook = cell.notebook();
    CellOwner picture =
        AreSoundCells(clipboard.cells()) ? PictureWithSounds(cell, clipboard.cells()) : CellOwner();
    if (!picture)
        return false;
    SelectBracket(notebook, cell);
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    Cell* placed = nullptr;
    {
        CellListEdit edit(notebook);
        placed = &edit.replace(cell, std::move(picture));
    }
    SelectBracket(notebook, *placed);
    return true;
}

static StyledText* wordsWithLooks(Cell& cell)
{
    const CellScope scope(cell);
    StyledText* const text = cell.isOn(StyleOption::Evaluatable) ? nullptr : scope.shown().styledText();
    return text && text->hasStyledRuns() ? text : nullptr;
}

// Words leave their looks behind when they come into an input: these could hide some of what it calls. False
// where nothing does.
static bool takeWordsForInput(Notebook& notebook, Clipboard const& copied, Clipboard& words)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content && (!copied.holdsPiece() || belongsInText(*copied.cells().first())))
        return false; // they stand beside others
    Cell const& target = selection.content ? *selection.anchorCell : MakeProspectiveCell(notebook);
    if (!target.isOn(StyleOption::Evaluatable) || std::ranges::none_of(copied.cells(), wordsWithLooks))
        return false;
    words.setCopyOf(copied);
    const TextFormat plain = {nullptr, CellStyleWithNothingSet(GetBaseCellStyle())};
    for (Cell& cell : words.cells())
        if (StyledText* const text = wordsWithLooks(cell))
            text->changeFormat(0, text->length(),
                               [&](TextRun& run) { static_cast<TextFormat&>(run) = plain; });
    return true;
}

bool PasteFromClipboard(Notebook& notebook, Clipboard const& clipboard, InsertionSettings const& use)
{
    if (IsLabelSelected(notebook.selection)) {
        ReportError(TextResource::cannotTypeOnCellLabel);
        return false;
    }
    const SelectionChange change =
        SelectionIsCellRange(notebook) ? SelectionChange::Delete : SelectionChange::Edit;
    if (clipboard.isEmpty() || IsSelectionProtected(notebook, change))
        return false;
    Clipboard plain, words, moved, renamed;
    const bool isPlain = TakeAsCharacters(notebook, clipboard, plain);
    Clipboard const& offered = isPlain ? plain : clipboard;
    Clipboard const& taken = takeWordsForInput(notebook, offered, words) ? words : offered;
    const std::string folder = SplitPath(notebook.filePath).directory;
    Clipboard const& seenFromHere = TakeWithFilesSeenFrom(folder, taken, moved) ? moved : taken;
    const bool hasNewTags = isOfUser(use) && TakeWithoutFalseReferences(notebook, seenFromHere, renamed);
    const bool isPasted = replaceSelection(notebook, hasNewTags ? renamed : seenFromHere, use);
    if (isPlain && isPasted)
        ShowStatusForMoment(notebook, String(GetTextResourceString(TextResource::pastedAsCharacters)));
    return isPasted;
}

bool DoClipboardCommand(Notebook& notebook, CommandRecord const& record)
{
    Clipboard& clipboard = record.clipboard ? *record.clipboard : ApplicationClipboard();
    bool isCopied = false;
    switch (record.command) {
    case CommandOrOption::Clear:
        return SelectionIsCellRange(notebook) ? ClearSelectedCells(notebook, ClearedCells::Deleted)
                                              : ClearSelection(notebook);
    case CommandOrOption::SelectionSaveSpecial:
        return SaveSelectionSpecial(notebook, record);
    case CommandOrOption::CopySpecial:
        return copySpecial(notebook, record);
    case CommandOrOption::Cut:
        isCopied = CutSelection(notebook, clipboard);
        break;
    case CommandOrOption::Copy:
        isCopied = copyCoordinates(notebook, clipboard) || CopySelection(notebook, clipboard);
        break;
    case CommandOrOption::CopyCell:
        isCopied = CopySelectedCells(notebook, clipboard);
        break;
    default:
        return paste(notebook, record);
    }
    if (isCopied && !record.clipboard)
        OfferApplicationClipboard();
    return isCopied;
}
