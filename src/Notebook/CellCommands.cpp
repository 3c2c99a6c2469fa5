#include "Notebook/CellCommands.h"

#include "Boxes/Box.h"
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxTree.h"
#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Cells/Pictures/PictureOfCell.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Editing/GraphicHandles.h"
#include "Export/DocumentAppearance.h"
#include "Expressions/BuiltinSymbols.h"
#include "Foundation/Errors/Messages.h"
#include "Foundation/TextResourceNames.h"
#include "Notebook/Animation/CellAnimation.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellListEdit.h"
#include "Notebook/CellTags.h"
#include "Notebook/Clipboard/Clipboard.h"
#include "Notebook/Clipboard/ContentPieces.h"
#include "Notebook/Clipboard/MovedReferences.h"
#include "Notebook/CommandProgress.h"
#include "Notebook/EditingCommands.h"
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellDrawing.h"
#include "Options/CommandNumbers.h"
#include "Options/KeywordTypes.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Sound/SoundOutput.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace {

// The heading that the selection stands under; null without one.
Cell* sectionCell(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    Cell* cell = selection.anchorCell;
    if (cell && selection.isGap() && selection.cellPart == NotebookSelection::AboveCell)
        cell = cell->node().previous;
    using enum GroupingRule;
    for (; cell; cell = cell->parentCell) {
        const GroupingRule rule = GetCellStyleGrouping(cell->style(), StyleOption::CellGroupingRules).rule;
        if (rule != NormalGrouping && (rule < InputGrouping || rule > GraphicsGrouping))
            return cell;
    }
    return nullptr;
}

Cell* firstBehindSelection(Notebook const& notebook)
{
    Cell* cell = FirstSelectedCell(notebook);
    while (cell && cell->selectionLevel >= 0)
        cell = cell->node().next;
    return cell;
}

// The heads of groups in the selection; of a single cell that heads none, the one around it.
std::vector<Cell*> selectedHeads(Notebook const& notebook)
{
    std::vector<Cell*> heads = SelectedCells(notebook);
    if (heads.size() == 1 && !CellIsGroupHead(*heads.front()) && heads.front()->parentCell)
        heads.front() = OutermostCell(*heads.front()).parentCell;
    std::erase_if(heads, [](Cell const* cell) { return !cell || !CellIsGroupHead(*cell); });
    return heads;
}

bool refuseWithoutCells(Notebook const& notebook)
{
    if (SelectionIsCellRange(notebook))
        return false;
    ReportError(TextResource::noTargetForChange);
    return true;
}

void groupByHand(Notebook& notebook, CellListEdit& edit)
{
    edit.setNotebookStyle(
        SetCellStyleKeyword(notebook.ownStyle(), StyleOption::CellGrouping, CellGrouping::Manual));
}

// What a group holds may be made only when somebody opens it. False when the group has gone by then.
bool fillGroup(LiveRef<Cell> const& head)
{
    if (CellGroupState(*head) != GroupState::Closed)
        return true;
    const ExprRef data(UnknownRuleValue(head->ownStyle(), "VirtualGroupData"));
    if (!data || data == Symbol::None || !GetEvaluationServices().kernelForCell(*head))
        return true;
    const EvaluationContext context(*head);
    GetEvaluationServices().evaluateAndWait(context, data.get(), CodeAuthor::Document);
    return head && head->isLinked();
}

void setGroupState(CellListEdit& edit, Cell& head, GroupState::Kind kind, std::vector<int> shownPlaces = {})
{
    GroupState state;
    state.kind = kind;
    state.shownPlaces = std::move(shownPlaces);
    if (head.group)
        state.options = head.group->options;
    edit.setGroupState(head, std::move(state));
}

void setOpen(CellListEdit& edit, Cell& head, bool isOpen)
{
    const GroupState::Kind kind = isOpen ? GroupState::Open : GroupState::Closed;
    if (kind != (head.group ? head.group->kind : GroupState::Open))
        setGroupState(edit, head, kind);
}

}

char const* DefaultNewCellStyleName(Notebook& notebook)
{
    Cell* const section = sectionCell(notebook);
    CellStyle const* const style = section ? section->style() : notebook.style();
    ExprObject const* const value = GetCellStyleExpr(style, StyleOption::DefaultNewCellStyle);
    char const* const name = value->isList() && value->length() > 0 ? value->text(1) : value->text();
    return name ? name : "Input";
}

Cell& MakeProspectiveCell(Notebook& notebook)
{
    CellOwner& cell = notebook.selection.prospectiveCell;
    if (!cell)
        cell = NewCellInNotebook(notebook, DefaultNewCellStyleName(notebook));
    return *cell;
}

void SelectEndOfCell(Cell& cell)
{
    LayoutCell(cell); // which counts what it holds
    const int end = CellScope(cell).shown().length();
    SelectContent(cell.notebook(), cell, end, end);
}

Cell* NewCellAtSelection(Notebook& notebook)
{
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return nullptr;
    Cell& made = MakeProspectiveCell(notebook);
    if (CellIsClosed(made))
        made.setOwnStyle(SetCellStyleBool(made.ownStyle(), StyleOption::CellOpen, true));
    Cell& cell = InsertCellAtSelection(notebook, std::move(notebook.selection.prospectiveCell));
    SelectContent(notebook, cell, 0, 0);
    return &cell;
}

Cell* PlaceForNewCell(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.anchorCell)
        return nullptr;
    if (selection.isGap() && selection.cellPart == NotebookSelection::AboveCell)
        return selection.anchorCell;
    Cell* last = &OutermostCell(*LastSelectedCell(notebook));
    for (Cell* head = last; head; head = head->parentCell)
        if (CellGroupState(*head) == GroupState::Closed)
            last = &LastCellOfGroup(*head);
    return last->node().next;
}

Cell& InsertCellAtSelection(Notebook& notebook, CellOwner cell)
{
    CellListEdit edit(notebook);
    return edit.insert(std::move(cell), PlaceForNewCell(notebook));
}

void SelectGapBehindCells(Notebook& notebook)
{
    if (!SelectionIsCellRange(notebook))
        return;
    SelectGap(notebook, OutermostCell(*LastSelectedCell(notebook)), NotebookSelection::BelowCell);
    KeepSelectionShown(notebook);
}

bool IsLabelSelected(NotebookSelection const& selection)
{
    return selection.type == NotebookSelection::AtCell &&
           (selection.cellPart == NotebookSelection::OnCellLabel ||
            selection.cellPart == NotebookSelection::OnHeaderLine);
}

static void clearLabel(Notebook& notebook)
{
    Cell& cell = *notebook.selection.anchorCell;
    CellOwner without = DuplicateCell(cell, notebook);
    without->label.clear();
    if (notebook.selection.cellPart == NotebookSelection::OnHeaderLine)
        without->tags.clear();
    DeselectAll(notebook);
    Cell* successor = nullptr;
    {
        CellListEdit edit(notebook);
        successor = &edit.replace(cell, std::move(without));
    }
    SelectBracket(notebook, *successor);
}

bool ClearSelectedCells(Notebook& notebook, ClearedCells cleared)
{
    if (!SelectionIsCellRange(notebook) || IsSelectionProtected(notebook, SelectionChange::Delete))
        return false;
    if (IsLabelSelected(notebook.selection)) {
        clearLabel(notebook);
        return true;
    }
    const LiveRef<Cell> next = firstBehindSelection(notebook);
    {
        const std::vector<Cell*> cells = SelectedCells(notebook);
        DeselectAll(notebook);
        CellListEdit edit(notebook);
        if (cleared == ClearedCells::Deleted)
            PassTagsToCopies(notebook, cells, edit);
        for (Cell* const cell : cells)
            edit.remove(*cell);
    }
    SelectGapBefore(notebook, next.get());
    return true;
}

void KeepLoneResults(std::vector<LiveRef<Cell>> const& copies)
{
    for (LiveRef<Cell> const& copy : copies) {
        if (!copy->isOn(StyleOption::GeneratedCell))
            return;
        KeepResult(*copy);
    }
}

bool DuplicateSelectedCells(Notebook& notebook)
{
    if (refuseWithoutCells(notebook) || IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    std::vector<LiveRef<Cell>> copies;
    {
        const std::vector<Cell*> cells = SelectedCells(notebook);
        Clipboard copied, renamed;
        copied.setCells(cells);
        const bool hasNewTags = TakeWithOwnTags(notebook, {}, copied, renamed);
        Cell const* taken = (hasNewTags ? renamed : copied).cells().first();
        Cell* const next = PlaceForNewCell(notebook);
        CellListEdit edit(notebook);
        std::unordered_map<Cell const*, Cell*> copyOf;
        Cell* around = nullptr; // the head of a group that the copies come to stand within
        for (Cell* const cell : cells) {
            Cell& copy = edit.insert(DuplicateUnchanged(*taken, notebook), next);
            taken = taken->node().next;
            if (copyOf.empty() && next && copy.parentCell && CellIsInGroupOf(*copy.parentCell, *next))
                around = copy.parentCell;
            auto const head = copyOf.find(cell->parentCell);
            if (IsGroupedByHand(notebook))
                edit.setParent(copy, head != copyOf.end() ? head->second
                                     : around             ? around
                                                          : cell->parentCell);
            copyOf[cell] = &copy;
            copies.emplace_back(copy);
        }
        KeepLoneResults(copies);
    }
    SelectCells(notebook, copies);
    return true;
}

// Which Tab and each new structure select for what is typed next.
static bool isEmptyPlace(Cell& piece)
{
    const CellScope scope(piece);
    Box const* const boxes = scope.shown().boxTree();
    return boxes && StripWrapperBoxes(boxes)->isPlaceholder();
}

bool CopyContentToNewCell(Notebook& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content || selection.content->range().isCaret())
        return false;
    Cell& original = OutermostCell(*selection.anchorCell);
    const CellOwner piece = CopySelectedContent(*selection.anchorCell, *selection.content, notebook);
    if (!piece || isEmptyPlace(*piece))
        return false;
    Cell& made = InsertCellAtSelection(notebook, MakeCellOfPiece(*piece, original));
    SelectGap(notebook, made, NotebookSelection::OnCell);
    return true;
}

bool ToggleCellFormat(Notebook& notebook)
{
    const std::vector<Cell*> cells = SelectedCells(notebook);
    if (cells.empty()) {
        ReportError(TextResource::noTargetForChange);
        return false;
    }
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    const bool asText = std::ranges::any_of(cells, &Cell::isNative);
    {
        CellListEdit edit(notebook);
        CommandProgress progress(cells.size());
        for (Cell* const cell : cells) {
            if (!progress.goesOn())
                break;
            edit.showAsText(OutermostCell(*cell), asText);
        }
    }
    KeepSelectionShown(notebook);
    return true;
}

// Cells, and what shall stand in their place.
struct NewPictures
{
    std::vector<LiveRef<Cell>> cells;
    std::vector<CellOwner> pictures;
};

// Pictures stay as they are on paper and on every desktop, so those of a dark one are made of light copies.
static std::vector<Cell*> withLightLook(std::vector<Cell*> const& cells, Clipboard& copies)
{
    if (cells.empty() || !HasDarkLook(cells.front()->notebook()))
        return cells;
    copies.setCells(cells);
    LookAsOnLightDesktop(copies.notebook());
    std::vector<Cell*> light;
    for (Cell& cell : copies.cells())
        light.push_back(&cell);
    return light;
}

static std::vector<NewPictures> picturesOf(std::vector<Cell*> const& cells, std::string_view format)
{
    Clipboard copies;
    const std::vector<Cell*> drawn = IsPictureFormat(format) ? withLightLook(cells, copies) : cells;
    std::vector<NewPictures> changes;
    int leftOut = CountOfLeftOutPictures();
    // Cells stay as they are when something of them could not be drawn.
    const auto add = [&](std::span<Cell* const> replaced, std::vector<CellOwner> pictures) {
        const int leftOutBefore = std::exchange(leftOut, CountOfLeftOutPictures());
        std::erase_if(pictures, [](CellOwner const& picture) { return !picture; });
        if (pictures.empty() || leftOut != leftOutBefore)
            return;
        for (CellOwner& picture : pictures)
            if (&picture->notebook() == &copies.notebook())
                picture = DuplicateCell(*picture, replaced.front()->notebook());
        changes.push_back({{}, std::move(pictures)});
        for (Cell* const cell : replaced)
            changes.back().cells.emplace_back(*cell);
    };
    const auto only = [](CellOwner picture) {
        std::vector<CellOwner> pictures;
        pictures.push_back(std::move(picture));
        return pictures;
    };
    for (Cell* const cell : drawn)
        AwaitPictures(*cell);
    if (format == "QuickTime") {
        add(cells, only(MovieOfCells(drawn)));
        return changes;
    }
    CommandProgress progress(cells.size());
    for (std::size_t i = 0; i < cells.size() && progress.goesOn(); ++i) {
        Cell& cell = *drawn[i];
        if (!IsPictureFormat(format))
            add({&cells[i], 1}, only(CellOfPicture(cell)));
        else
            add({&cells[i], 1},
                cell.type == CellType::Movie ? PicturesOfMovie(cell) : only(PictureOfCell(cell, format)));
    }
    return changes;
}

// The graphic is all that its cell holds.
static bool isAlone(Box const* graphic)
{
    while (graphic->parent && graphic->parent->childCount() == 1)
        graphic = graphic->parent;
    return !graphic->parent;
}

// A picture is made of whole cells.
static bool isPartOfCellSelected(NotebookSelection& selection)
{
    if (!selection.content || selection.content->range().isCaret())
        return false;
    const CellScope scope(*selection.anchorCell);
    Selection const* const boxes = SelectionInBoxes(selection);
    if (Box const* const graphic = boxes ? SelectedGraphic(*boxes) : nullptr)
        return selection.anchorCell->isInline() || !isAlone(graphic);
    const ContentSelection::Range range = selection.content->range();
    return selection.anchorCell->isInline() || range.start > 0 || range.end < scope.shown().length();
}

static bool convertPictures(Notebook& notebook, std::string_view format)
{
    if (isPartOfCellSelected(notebook.selection)) {
        ReportError(TextResource::selectCellToConvert);
        return false;
    }
    std::vector<Cell*> selected;
    for (Cell* const cell : SelectedCells(notebook))
        selected.push_back(&OutermostCell(*cell));
    // Movies are read in a loop of their own, and no change may be open meanwhile.
    std::vector<NewPictures> changes = picturesOf(selected, format);
    std::vector<LiveRef<Cell>> converted;
    {
        CellListEdit edit(notebook);
        for (auto& [cells, pictures] : changes) {
            if (!std::ranges::all_of(cells,
                                     [](LiveRef<Cell> const& cell) { return cell && cell->isLinked(); }))
                continue;
            for (std::size_t i = 1; i < cells.size(); ++i)
                edit.remove(*cells[i]);
            Cell* const next = cells.front()->node().next;
            converted.emplace_back(edit.replace(*cells.front(), std::move(pictures.front())));
            for (std::size_t i = 1; i < pictures.size(); ++i)
                converted.emplace_back(edit.insert(std::move(pictures[i]), next));
        }
    }
    if (converted.empty()) {
        ReportError(TextResource::cellCannotDoThat);
        return false;
    }
    SelectCells(notebook, converted);
    // What a picture was made of, or the input for it, comes in a form of its own.
    if (format == "StandardForm" || format == "TraditionalForm")
        for (LiveRef<Cell> const& cell : converted)
            if (cell)
                GetEvaluationServices().convertCell(*cell, format);
    return true;
}

// The words of a text are no formula, and stay as they are.
static bool isProse(Cell const& cell)
{
    if (cell.isInline())
        return cell.content && !cell.content->boxTree();
    return cell.type == CellType::Text &&
           GetStyleDefaultFormatType(cell.style(), false).kind != FormatKind::BoxForm;
}

// The cell itself, or what stands between the words of a text: all of it, or what is selected there. Pictures
// and styles among them have no words that a kernel could write in another form.
static void addFormulas(Cell& cell, std::vector<LiveRef<Cell>>& formulas)
{
    using enum CellType;
    if (!isProse(cell)) {
        if (cell.type == Typeset || cell.type == Text || cell.type == OutputForm)
            formulas.emplace_back(cell);
        return;
    }
    const CellScope scope(cell);
    NotebookSelection const& selection = cell.notebook().selection;
    const bool isPart =
        selection.content && selection.anchorCell == &cell && !selection.content->range().isCaret();
    for (Cell* const inside : scope.shown().inlineCells()) {
        const ContentSelection::Range place = scope.shown().rangeOfInlineCell(*inside);
        if (!isPart ||
            (selection.content->range().start <= place.start && place.end <= selection.content->range().end))
            addFormulas(*inside, formulas);
    }
}

// A text that was not looked at yet may hold some.
static bool mayHaveFormulas(Cell const& cell)
{
    return !isProse(cell) || !cell.content ||
           std::ranges::any_of(cell.content->inlineCells(),
                               [](Cell const* inside) { return mayHaveFormulas(*inside); });
}

bool ConvertSelectedCells(Notebook& notebook, std::string_view format)
{
    if (IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    const std::vector<Cell*> selected = SelectedCells(notebook);
    const bool arePictures = !selected.empty() && std::ranges::all_of(selected, [](Cell const* cell) {
        return IsGraphicsType(cell->type);
    });
    if (IsPictureFormat(format) || arePictures)
        return convertPictures(notebook, format);
    std::vector<LiveRef<Cell>> formulas;
    for (Cell* const cell : selected)
        addFormulas(*cell, formulas);
    if (formulas.empty()) {
        ReportError(TextResource::cellCannotDoThat);
        return false;
    }
    bool isAnyConverted = false;
    CommandProgress progress(formulas.size());
    for (LiveRef<Cell> const& formula : formulas) {
        if (!progress.goesOn())
            break;
        isAnyConverted |= formula && GetEvaluationServices().convertCell(*formula, format);
    }
    return isAnyConverted;
}

// Movies that play stop.
static bool playMovie(Cell& cell)
{
    if (cell.type != CellType::Movie)
        return false;
    if (auto* const movie = dynamic_cast<PictureContent*>(CellScope(cell).native()))
        movie->openMovie();
    const bool plays = cell.isOn(StyleOption::AnimationRunning);
    SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), StyleOption::AnimationRunning, !plays));
    cell.notebook().invalidate(cell, cell.frame.content);
    return true;
}

static bool playSounds(Cell& cell)
{
    const CellScope scope(cell);
    auto const* const picture = dynamic_cast<PictureContent const*>(scope.native());
    return picture && picture->playSounds(SoundMode::Wait);
}

bool PlaySelectedMovies(Notebook& notebook)
{
    bool isAnyPlaying = false;
    for (Cell* const cell : SelectedCells(notebook))
        isAnyPlaying |= playMovie(*cell) || playSounds(*cell);
    return isAnyPlaying;
}

bool ShowPicturesInNormalSize(Notebook& notebook)
{
    std::vector<Cell*> pictures = SelectedCells(notebook);
    std::erase_if(pictures, [](Cell const* cell) { return !IsGraphicsType(cell->type); });
    if (pictures.empty() || IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    CellListEdit edit(notebook);
    for (Cell* const picture : pictures) {
        CellStyle* style = picture->ownStyle();
        for (const StyleOption option :
             {StyleOption::ImageSize, StyleOption::ImageMargins, StyleOption::ImageRegion})
            style = MarkCellStyleOption(style, option, false);
        edit.setStyle(*picture, picture->styleName, style);
    }
    return true;
}

bool GroupSelectedCells(Notebook& notebook)
{
    if (refuseWithoutCells(notebook) || IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    const std::vector<Cell*> cells = SelectedCells(notebook);
    Cell& head = *cells.front();
    {
        CellListEdit edit(notebook);
        groupByHand(notebook, edit);
        for (Cell* const cell : cells)
            if (!CellIsInGroupOf(head, *cell) &&
                !(cell->parentCell && cell->parentCell->selectionLevel >= 0)) {
                setOpen(edit, head, true); // or the cell would vanish in it
                edit.setParent(*cell, &head);
            }
    }
    SelectBracket(notebook, head, 1);
    return true;
}

bool UngroupSelectedCells(Notebook& notebook)
{
    if (refuseWithoutCells(notebook) || IsSelectionProtected(notebook, SelectionChange::Edit))
        return false;
    const std::vector<Cell*> heads = selectedHeads(notebook);
    if (heads.empty())
        return false;
    Cell& head = *heads.front();
    std::vector<LiveRef<Cell>> members;
    Cell const* const behind = LastCellOfGroup(head).node().next;
    for (Cell* member = &head; member != behind; member = member->node().next)
        members.emplace_back(*member);
    {
        CellListEdit edit(notebook);
        groupByHand(notebook, edit);
        for (LiveRef<Cell> const& member : members)
            if (member->parentCell == &head)
                edit.setParent(*member, head.parentCell);
    }
    SelectCells(notebook, members);
    return true;
}

bool SetGroupOpen(Notebook& notebook, Cell& head, bool isOpen)
{
    const LiveRef<Cell> kept = head;
    if (isOpen && !fillGroup(kept))
        return false;
    {
        CellListEdit edit(notebook);
        setOpen(edit, head, isOpen);
    }
    KeepSelectionShown(notebook);
    return true;
}

static void setCellOpen(Cell& cell, bool isOpen)
{
    CellListEdit(cell.notebook(), CellListEdit::Undo::None)
        .setStyle(cell, cell.styleName, SetCellStyleBool(cell.ownStyle(), StyleOption::CellOpen, isOpen));
}

std::vector<OpenedCell> ShowContentOfCell(Cell& cell)
{
    std::vector<OpenedCell> opened;
    Cell& outermost = OutermostCell(cell);
    for (Cell* head = &outermost; head; head = head->parentCell)
        if (outermost.isHidden && CellGroupState(*head) != GroupState::Open)
            opened.push_back({*head, *head->group});
    OpenGroupsHidingCell(cell);
    if (CellIsClosed(outermost)) {
        opened.push_back({outermost, {}});
        setCellOpen(outermost, true);
    }
    return opened;
}

void CloseAgain(std::vector<OpenedCell> const& opened)
{
    for (auto const& [cell, group] : opened) {
        if (!cell || !cell->isLinked())
            continue;
        if (group)
            SetCellGroupState(*cell, *group);
        else
            setCellOpen(*cell, false);
    }
}

bool SetSelectedGroupsOpen(Notebook& notebook, bool isOpen)
{
    const std::vector<Cell*> selected = selectedHeads(notebook);
    std::vector<LiveRef<Cell>> heads(selected.begin(), selected.end());
    const LiveRef<Notebook> open = notebook;
    std::erase_if(heads, [&](LiveRef<Cell> const& head) { return !head || (isOpen && !fillGroup(head)); });
    if (!open)
        return false;
    {
        CellListEdit edit(notebook);
        for (LiveRef<Cell> const& head : heads)
            if (head && head->isLinked()) // one that opened before may have taken it away
                setOpen(edit, *head, isOpen);
    }
    KeepSelectionShown(notebook);
    return !heads.empty();
}

bool CloseGroupsAroundSelection(Notebook& notebook)
{
    if (!SelectionIsCellRange(notebook))
        return false;
    const std::vector<Cell*> cells = SelectedCells(notebook);
    if (cells.size() == 1 && CellIsGroupHead(*cells.front()))
        return SetSelectedGroupsOpen(notebook, false);
    CellListEdit edit(notebook);
    bool isAnyClosed = false;
    for (auto cell = cells.begin(); cell != cells.end();) {
        // A heading and some cells below it are all of its own group, as an exercise with its parts.
        const auto next = std::next(cell);
        const bool isWithSomeBelow =
            next != cells.end() && (*cell)->selectionLevel == 0 && CellIsInGroupOf(**cell, **next);
        Cell* const head = isWithSomeBelow ? *cell : (*cell)->parentCell;
        if (!head) {
            ++cell;
            continue;
        }
        std::vector<int> places;
        for (; cell != cells.end() && CellIsInGroupOf(*head, **cell); ++cell)
            places.push_back(notebook.cells.indexOf(**cell) - notebook.cells.indexOf(*head) + 1);
        setGroupState(edit, *head, GroupState::Partly, std::move(places));
        isAnyClosed = true;
    }
    return isAnyClosed;
}

// The caret or the gap beside what was made.
static void placeSelection(Notebook& notebook, Cell& cell, std::string_view placement)
{
    if (placement == "None")
        return;
    if (placement == "All")
        SelectGap(notebook, cell, NotebookSelection::OnCell);
    else if (placement == "BeforeCell" || placement == "AfterCell")
        SelectGap(notebook, cell,
                  placement == "BeforeCell" ? NotebookSelection::AboveCell : NotebookSelection::BelowCell);
    else if (placement == "Before")
        SelectContent(notebook, cell, 0, 0);
    else
        SelectEndOfCell(cell);
}

static bool createCell(Notebook& notebook, CommandRecord const& record)
{
    EndTypedFormula(notebook);
    if (!CopyContentToNewCell(notebook)) {
        if (Cell* const last = LastSelectedCell(notebook))
            SelectGap(notebook, OutermostCell(*last), NotebookSelection::BelowCell);
        if (!NewCellAtSelection(notebook))
            return false;
    }
    placeSelection(notebook, *FirstSelectedCell(notebook), record.keyword());
    return true;
}

static bool hasCell(CommandCall const& call)
{
    return call.notebook() && FirstSelectedCell(*call.notebook());
}

static bool duplicateCell(Notebook& notebook, CommandRecord const& record)
{
    if (notebook.selection.content)
        SelectBracket(notebook, OutermostCell(*notebook.selection.anchorCell));
    if (!DuplicateSelectedCells(notebook))
        return false;
    if (record.argument)
        placeSelection(notebook, *LastSelectedCell(notebook), record.keyword());
    return true;
}

static bool openCloseGroup(Notebook& notebook, CommandRecord const& record)
{
    if (record.keyword() == "All")
        return SetSelectedGroupsOpen(notebook, true);
    Cell* const cell = FirstSelectedCell(notebook);
    if (!cell)
        return false;
    Cell& outermost = OutermostCell(*cell);
    Cell* const head = CellIsGroupHead(outermost) ? &outermost : outermost.parentCell;
    if (!head)
        return false;
    const bool opens = record.keyword() == "After" || CellGroupState(*head) != GroupState::Open;
    SelectBracket(notebook, *head, 1);
    if (!SetGroupOpen(notebook, *head, opens))
        return false;
    if (record.keyword() == "After")
        SelectGap(notebook, LastCellOfGroup(*head), NotebookSelection::BelowCell);
    return true;
}

template <bool isOpen>
static bool setGroupsOpen(Notebook& notebook)
{
    return SetSelectedGroupsOpen(notebook, isOpen);
}

static bool selectTagged(Notebook& notebook, CommandRecord const& record)
{
    return !record.keyword().empty() && SelectCellsWithTag(notebook, record.argument->text());
}

static bool convert(Notebook& notebook, CommandRecord const& record)
{
    return ConvertSelectedCells(notebook, record.argument ? record.keyword() : "InputForm");
}

static bool canConvert(CommandCall const& call)
{
    if (IsPictureFormat(call.record.keyword()))
        return CanMakePicture(call.record.keyword());
    return call.notebook() && std::ranges::any_of(SelectedCells(*call.notebook()),
                                                  [](Cell const* cell) { return mayHaveFormulas(*cell); });
}

static bool animate(Notebook& notebook)
{
    return AnimateSelection(notebook);
}

void InitCellCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {CommandOrOption::CellGroup, OnNotebook<GroupSelectedCells>},
        {CommandOrOption::CellUngroup, OnNotebook<UngroupSelectedCells>},
        {CommandOrOption::SelectionOpenAllGroups, OnNotebook<setGroupsOpen<true>>},
        {CommandOrOption::SelectionCloseAllGroups, OnNotebook<setGroupsOpen<false>>},
        {CommandOrOption::OpenCloseGroup, OnNotebook<openCloseGroup>, hasCell},
        {CommandOrOption::SelectionCreateCell, OnNotebook<createCell>},
        {CommandOrOption::SelectionCellCreateCell, OnNotebook<createCell>},
        {CommandOrOption::SelectionDuplicateCell, OnNotebook<duplicateCell>, hasCell},
        {CommandOrOption::SelectionConvert, OnNotebook<convert>, canConvert},
        {CommandOrOption::SelectionConvertB, OnNotebook<convert>, canConvert},
        {CommandOrOption::ToggleCellFormat, OnNotebook<ToggleCellFormat>},
        {CommandOrOption::SelectionAnimate, OnNotebook<animate>},
        {CommandOrOption::CellSplit, OnNotebook<SplitCellAtSelection>},
        {CommandOrOption::CellMerge, OnNotebook<MergeSelectedCells>},
        {CommandOrOption::SelectCellsWithTag, OnNotebook<selectTagged>},
    };
    AddCommandHandlers(Handlers);
}
