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
#include "Export/Looks.h"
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
#include "Notebook/Notebook.h"
#include "Notebook/NotebookCommands.h"
#include "Notebook/SelectionProtection.h"
#include "Notebook/View/CellDrawing.h"
#include "Options/CommandNumbers.h"
#include "Options/Styles/StyleRules.h"
#include "Platform/Sound/SoundOutput.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace {

// The heading that the selection stands under; null without one.
cellRecord* sectionCell(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    cellRecord* cell = selection.theCell;
    if (cell && selection.isGap() && selection.cellPart == NoteSelection::AboveCell)
        cell = cell->node.previous;
    constexpr int normal = 1, input = 4, graphics = 6;
    for (; cell; cell = cell->parentCell) {
        const int rule = GetCellStyleGrouping(cell->style(), CellStyleCommand::CellGroupingRules).kind;
        if (rule != normal && (rule < input || rule > graphics))
            return cell;
    }
    return nullptr;
}

cellRecord* firstBehindSelection(Notebook const& notebook)
{
    cellRecord* cell = FirstSelectedCell(notebook);
    while (cell && cell->selectionLevel >= 0)
        cell = cell->node.next;
    return cell;
}

// The heads of groups in the selection; of a single cell that heads none, the one around it.
std::vector<cellRecord*> selectedHeads(Notebook const& notebook)
{
    std::vector<cellRecord*> heads = SelectedCells(notebook);
    if (heads.size() == 1 && !CellIsGroupHead(*heads.front()) && heads.front()->parentCell)
        heads.front() = OutermostCell(*heads.front()).parentCell;
    std::erase_if(heads, [](cellRecord const* cell) { return !cell || !CellIsGroupHead(*cell); });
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
    constexpr int manual = 2;
    edit.setNotebookStyle(SetCellStyleInt(notebook.ownStyle(), CellStyleCommand::CellGrouping, manual));
}

// What a group holds may be made only when somebody opens it. False when the group has gone by then.
bool fillGroup(LiveRef<cellRecord> const& head)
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

void setOpen(CellListEdit& edit, cellRecord& head, bool isOpen)
{
    GroupState state;
    state.kind = isOpen ? GroupState::Open : GroupState::Closed;
    const GroupState::Kind present = head.group ? head.group->kind : GroupState::Open;
    if (present == state.kind)
        return;
    if (head.group)
        state.options = head.group->options;
    edit.setGroupState(head, std::move(state));
}

}

char const* DefaultNewCellStyleName(Notebook& notebook)
{
    cellRecord* const section = sectionCell(notebook);
    sCellStyle const* const style = section ? section->style() : notebook.style();
    ExprObject const* const value = GetCellStyleExpr(style, CellStyleCommand::DefaultNewCellStyle);
    char const* const name = value->isList() && value->length() > 0 ? value->text(1) : value->text();
    return name ? name : "Input";
}

cellRecord& NoteMakeProspectiveCell(Notebook& notebook)
{
    CellHandle& cell = notebook.selection.prospectiveCell;
    if (!cell)
        cell = NewCellInNotebook(notebook, DefaultNewCellStyleName(notebook));
    return *cell;
}

void NoteSelectEndOf(cellRecord& cell)
{
    LayoutCell(cell); // which counts what it holds
    const int end = CellScope(cell).shown().length();
    NoteSelectContent(cell.notebook(), cell, end, end);
}

cellRecord* NoteNewCellAtSelection(Notebook& notebook)
{
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return nullptr;
    cellRecord& made = NoteMakeProspectiveCell(notebook);
    if (CellIsClosed(made))
        made.setOwnStyle(SetCellStyleBool(made.ownStyle(), CellStyleCommand::CellOpen, true));
    cellRecord& cell = InsertCellAtSelection(notebook, std::move(notebook.selection.prospectiveCell));
    NoteSelectContent(notebook, cell, 0, 0);
    return &cell;
}

cellRecord* PlaceForNewCell(Notebook const& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.theCell)
        return nullptr;
    if (selection.isGap() && selection.cellPart == NoteSelection::AboveCell)
        return selection.theCell;
    cellRecord* last = &OutermostCell(*LastSelectedCell(notebook));
    for (cellRecord* head = last; head; head = head->parentCell)
        if (CellGroupState(*head) == GroupState::Closed)
            last = &LastCellOfGroup(*head);
    return last->node.next;
}

cellRecord& InsertCellAtSelection(Notebook& notebook, CellHandle cell)
{
    CellListEdit edit(notebook);
    return edit.insert(std::move(cell), PlaceForNewCell(notebook));
}

void NoteSelectGapBehindCells(Notebook& notebook)
{
    if (!SelectionIsCellRange(notebook))
        return;
    NoteSelectGap(notebook, OutermostCell(*LastSelectedCell(notebook)), NoteSelection::BelowCell);
    NoteKeepSelectionShown(notebook);
}

bool IsLabelSelected(NoteSelection const& selection)
{
    return selection.type == NoteSelection::Cell &&
           (selection.cellPart == NoteSelection::OnCellLabel || selection.cellPart == NoteSelection::OnName);
}

static void clearLabel(Notebook& notebook)
{
    cellRecord& cell = *notebook.selection.theCell;
    CellHandle without = DuplicateCell(cell, notebook);
    without->label.clear();
    if (notebook.selection.cellPart == NoteSelection::OnName)
        without->tags.clear();
    NoteDeselect(notebook);
    cellRecord* successor = nullptr;
    {
        CellListEdit edit(notebook);
        successor = &edit.replace(cell, std::move(without));
    }
    NoteSelectBracket(notebook, *successor);
}

bool ClearSelectedCells(Notebook& notebook, ClearedCells cleared)
{
    if (!SelectionIsCellRange(notebook) || NoteSelectionIsProtected(notebook, SelectionChange::Delete))
        return false;
    if (IsLabelSelected(notebook.selection)) {
        clearLabel(notebook);
        return true;
    }
    const LiveRef<cellRecord> next = firstBehindSelection(notebook);
    {
        const std::vector<cellRecord*> cells = SelectedCells(notebook);
        NoteDeselect(notebook);
        CellListEdit edit(notebook);
        if (cleared == ClearedCells::Deleted)
            PassTagsToCopies(notebook, cells, edit);
        for (cellRecord* const cell : cells)
            edit.remove(*cell);
    }
    NoteSelectGapBefore(notebook, next.get());
    return true;
}

void KeepLoneResults(std::vector<LiveRef<cellRecord>> const& copies)
{
    for (LiveRef<cellRecord> const& copy : copies) {
        if (!copy->isOn(CellStyleCommand::GeneratedCell))
            return;
        KeepResult(*copy);
    }
}

bool DuplicateSelectedCells(Notebook& notebook)
{
    if (refuseWithoutCells(notebook) || NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    std::vector<LiveRef<cellRecord>> copies;
    {
        const std::vector<cellRecord*> cells = SelectedCells(notebook);
        Clipboard copied, renamed;
        copied.setCells(cells);
        const bool hasNewTags = TakeWithOwnTags(notebook, {}, copied, renamed);
        cellRecord const* taken = (hasNewTags ? renamed : copied).cells().first();
        cellRecord* const next = PlaceForNewCell(notebook);
        CellListEdit edit(notebook);
        std::unordered_map<cellRecord const*, cellRecord*> copyOf;
        cellRecord* around = nullptr; // the head of a group that the copies come to stand within
        for (cellRecord* const cell : cells) {
            cellRecord& copy = edit.insert(DuplicateUnchanged(*taken, notebook), next);
            taken = taken->node.next;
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
    NoteSelectCells(notebook, copies);
    return true;
}

// Which Tab and each new structure select for what is typed next.
static bool isEmptyPlace(cellRecord& piece)
{
    const CellScope scope(piece);
    Box const* const boxes = scope.shown().boxTree();
    return boxes && StripWrapperBoxes(boxes)->isPlaceholder();
}

bool CopyContentToNewCell(Notebook& notebook)
{
    NoteSelection const& selection = notebook.selection;
    if (!selection.content || selection.content->range().isCaret())
        return false;
    cellRecord& original = OutermostCell(*selection.theCell);
    const CellHandle piece = CopySelectedContent(*selection.theCell, *selection.content, notebook);
    if (!piece || isEmptyPlace(*piece))
        return false;
    cellRecord& made = InsertCellAtSelection(notebook, MakeCellOfPiece(*piece, original));
    NoteSelectGap(notebook, made, NoteSelection::OnCell);
    return true;
}

bool ToggleCellFormat(Notebook& notebook)
{
    const std::vector<cellRecord*> cells = SelectedCells(notebook);
    if (cells.empty()) {
        ReportError(TextResource::noTargetForChange);
        return false;
    }
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    const bool asText = std::ranges::any_of(cells, &cellRecord::isNative);
    {
        CellListEdit edit(notebook);
        CommandProgress progress(cells.size());
        for (cellRecord* const cell : cells) {
            if (!progress.goesOn())
                break;
            edit.showAsText(OutermostCell(*cell), asText);
        }
    }
    NoteKeepSelectionShown(notebook);
    return true;
}

// Cells, and what shall stand in their place.
struct NewPictures
{
    std::vector<LiveRef<cellRecord>> cells;
    std::vector<CellHandle> pictures;
};

// Pictures stay as they are on paper and on every desktop, so those of a dark one are made of light copies.
static std::vector<cellRecord*> withLightLook(std::vector<cellRecord*> const& cells, Clipboard& copies)
{
    if (cells.empty() || !HasDarkLook(cells.front()->notebook()))
        return cells;
    copies.setCells(cells);
    LookAsInDocuments(copies.notebook());
    std::vector<cellRecord*> light;
    for (cellRecord& cell : copies.cells())
        light.push_back(&cell);
    return light;
}

static std::vector<NewPictures> picturesOf(std::vector<cellRecord*> const& cells, std::string_view format)
{
    Clipboard copies;
    const std::vector<cellRecord*> drawn = IsPictureFormat(format) ? withLightLook(cells, copies) : cells;
    std::vector<NewPictures> changes;
    int leftOut = CountOfLeftOutPictures();
    // Cells stay as they are when something of them could not be drawn.
    const auto add = [&](std::span<cellRecord* const> replaced, std::vector<CellHandle> pictures) {
        const int leftOutBefore = std::exchange(leftOut, CountOfLeftOutPictures());
        std::erase_if(pictures, [](CellHandle const& picture) { return !picture; });
        if (pictures.empty() || leftOut != leftOutBefore)
            return;
        for (CellHandle& picture : pictures)
            if (&picture->notebook() == &copies.notebook())
                picture = DuplicateCell(*picture, replaced.front()->notebook());
        changes.push_back({{}, std::move(pictures)});
        for (cellRecord* const cell : replaced)
            changes.back().cells.emplace_back(*cell);
    };
    const auto only = [](CellHandle picture) {
        std::vector<CellHandle> pictures;
        pictures.push_back(std::move(picture));
        return pictures;
    };
    for (cellRecord* const cell : drawn)
        AwaitPictures(*cell);
    if (format == "QuickTime") {
        add(cells, only(MovieOfCells(drawn)));
        return changes;
    }
    CommandProgress progress(cells.size());
    for (std::size_t i = 0; i < cells.size() && progress.goesOn(); ++i) {
        cellRecord& cell = *drawn[i];
        if (!IsPictureFormat(format))
            add({&cells[i], 1}, only(CellOfPicture(cell)));
        else
            add({&cells[i], 1},
                cell.type == CellType::Movie ? PicturesOfMovie(cell) : only(PictureOfCell(cell, format)));
    }
    return changes;
}

// A picture is made of whole cells.
static bool isPartOfCellSelected(NoteSelection const& selection)
{
    if (!selection.content || selection.content->range().isCaret())
        return false;
    const ContentSelection::Range range = selection.content->range();
    const CellScope scope(*selection.theCell);
    return selection.theCell->isInline() || range.start > 0 || range.end < scope.shown().length();
}

static bool convertPictures(Notebook& notebook, std::string_view format)
{
    if (isPartOfCellSelected(notebook.selection)) {
        ReportError(TextResource::QEinternalSelectionError);
        return false;
    }
    std::vector<cellRecord*> selected;
    for (cellRecord* const cell : SelectedCells(notebook))
        selected.push_back(&OutermostCell(*cell));
    // Movies are read in a loop of their own, and no change may be open meanwhile.
    std::vector<NewPictures> changes = picturesOf(selected, format);
    std::vector<LiveRef<cellRecord>> converted;
    {
        CellListEdit edit(notebook);
        for (auto& [cells, pictures] : changes) {
            if (!std::ranges::all_of(
                    cells, [](LiveRef<cellRecord> const& cell) { return cell && cell->isLinked(); }))
                continue;
            for (std::size_t i = 1; i < cells.size(); ++i)
                edit.remove(*cells[i]);
            cellRecord* const next = cells.front()->node.next;
            converted.emplace_back(edit.replace(*cells.front(), std::move(pictures.front())));
            for (std::size_t i = 1; i < pictures.size(); ++i)
                converted.emplace_back(edit.insert(std::move(pictures[i]), next));
        }
    }
    if (converted.empty()) {
        ReportError(TextResource::cellCannotDoThat);
        return false;
    }
    NoteSelectCells(notebook, converted);
    // What a picture was made of, or the input for it, comes in a form of its own.
    if (format == "StandardForm" || format == "TraditionalForm")
        for (LiveRef<cellRecord> const& cell : converted)
            if (cell)
                GetEvaluationServices().convertCell(*cell, format);
    return true;
}

// The words of a text are no formula, and stay as they are.
static bool isProse(cellRecord const& cell)
{
    if (cell.isInline())
        return cell.content && !cell.content->boxTree();
    return cell.type == CellType::Text &&
           GetStyleDefaultFormatType(cell.style(), false).kind != FormatKind::BoxForm;
}

// The cell itself, or what stands between the words of a text: all of it, or what is selected there. Pictures
// and styles among them have no words that a kernel could write in another form.
static void addFormulas(cellRecord& cell, std::vector<LiveRef<cellRecord>>& formulas)
{
    using enum CellType;
    if (!isProse(cell)) {
        if (cell.type == Typeset || cell.type == Text || cell.type == OutputForm)
            formulas.emplace_back(cell);
        return;
    }
    const CellScope scope(cell);
    NoteSelection const& selection = cell.notebook().selection;
    const bool isPart =
        selection.content && selection.theCell == &cell && !selection.content->range().isCaret();
    for (cellRecord* const inside : scope.shown().inlineCells()) {
        const ContentSelection::Range place = scope.shown().rangeOfInlineCell(*inside);
        if (!isPart ||
            (selection.content->range().start <= place.start && place.end <= selection.content->range().end))
            addFormulas(*inside, formulas);
    }
}

// A text that was not looked at yet may hold some.
static bool mayHaveFormulas(cellRecord const& cell)
{
    return !isProse(cell) || !cell.content ||
           std::ranges::any_of(cell.content->inlineCells(),
                               [](cellRecord const* inside) { return mayHaveFormulas(*inside); });
}

bool ConvertSelectedCells(Notebook& notebook, std::string_view format)
{
    if (NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    const std::vector<cellRecord*> selected = SelectedCells(notebook);
    const bool arePictures = !selected.empty() && std::ranges::all_of(selected, [](cellRecord const* cell) {
        return IsGraphicsType(cell->type);
    });
    if (IsPictureFormat(format) || arePictures)
        return convertPictures(notebook, format);
    std::vector<LiveRef<cellRecord>> formulas;
    for (cellRecord* const cell : selected)
        addFormulas(*cell, formulas);
    if (formulas.empty()) {
        ReportError(TextResource::cellCannotDoThat);
        return false;
    }
    bool isAnyConverted = false;
    CommandProgress progress(formulas.size());
    for (LiveRef<cellRecord> const& formula : formulas) {
        if (!progress.goesOn())
            break;
        isAnyConverted |= formula && GetEvaluationServices().convertCell(*formula, format);
    }
    return isAnyConverted;
}

// Movies that play stop.
static bool playMovie(cellRecord& cell)
{
    if (cell.type != CellType::Movie)
        return false;
    if (auto* const movie = dynamic_cast<PictureContent*>(CellScope(cell).native()))
        movie->openMovie();
    const bool plays = cell.isOn(CellStyleCommand::AnimationRunning);
    SetOwnCellStyle(cell, SetCellStyleBool(cell.ownStyle(), CellStyleCommand::AnimationRunning, !plays));
    cell.notebook().invalidate(cell, cell.frame.content);
    return true;
}

static bool playSounds(cellRecord& cell)
{
    const CellScope scope(cell);
    auto const* const picture = dynamic_cast<PictureContent const*>(scope.native());
    return picture && picture->playSounds(SoundMode::Wait);
}

bool PlaySelectedMovies(Notebook& notebook)
{
    bool isAnyPlaying = false;
    for (cellRecord* const cell : SelectedCells(notebook))
        isAnyPlaying |= playMovie(*cell) || playSounds(*cell);
    return isAnyPlaying;
}

bool ShowPicturesInNormalSize(Notebook& notebook)
{
    std::vector<cellRecord*> pictures = SelectedCells(notebook);
    std::erase_if(pictures, [](cellRecord const* cell) { return !IsGraphicsType(cell->type); });
    if (pictures.empty() || NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    CellListEdit edit(notebook);
    for (cellRecord* const picture : pictures) {
        sCellStyle* style = picture->ownStyle();
        for (const CellStyleCommand option :
             {CellStyleCommand::ImageSize, CellStyleCommand::ImageMargins, CellStyleCommand::ImageRegion})
            style = SetCellStyleFlag(style, option, false);
        edit.setStyle(*picture, picture->styleName, style);
    }
    return true;
}

bool GroupSelectedCells(Notebook& notebook)
{
    if (refuseWithoutCells(notebook) || NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    const std::vector<cellRecord*> cells = SelectedCells(notebook);
    cellRecord& head = *cells.front();
    {
        CellListEdit edit(notebook);
        groupByHand(notebook, edit);
        for (cellRecord* const cell : cells)
            if (!CellIsInGroupOf(head, *cell) &&
                !(cell->parentCell && cell->parentCell->selectionLevel >= 0)) {
                setOpen(edit, head, true); // or the cell would vanish in it
                edit.setParent(*cell, &head);
            }
    }
    NoteSelectBracket(notebook, head, 1);
    return true;
}

bool UngroupSelectedCells(Notebook& notebook)
{
    if (refuseWithoutCells(notebook) || NoteSelectionIsProtected(notebook, SelectionChange::Edit))
        return false;
    const std::vector<cellRecord*> heads = selectedHeads(notebook);
    if (heads.empty())
        return false;
    cellRecord& head = *heads.front();
    std::vector<LiveRef<cellRecord>> members;
    cellRecord const* const behind = LastCellOfGroup(head).node.next;
    for (cellRecord* member = &head; member != behind; member = member->node.next)
        members.emplace_back(*member);
    {
        CellListEdit edit(notebook);
        groupByHand(notebook, edit);
        for (LiveRef<cellRecord> const& member : members)
            if (member->parentCell == &head)
                edit.setParent(*member, head.parentCell);
    }
    NoteSelectCells(notebook, members);
    return true;
}

bool SetGroupOpen(Notebook& notebook, cellRecord& head, bool isOpen)
{
    const LiveRef<cellRecord> kept = head;
    if (isOpen && !fillGroup(kept))
        return false;
    {
        CellListEdit edit(notebook);
        setOpen(edit, head, isOpen);
    }
    NoteKeepSelectionShown(notebook);
    return true;
}

static void setCellOpen(cellRecord& cell, bool isOpen)
{
    CellListEdit(cell.notebook(), CellListEdit::Undo::None)
        .setStyle(cell, cell.styleName,
                  SetCellStyleBool(cell.ownStyle(), CellStyleCommand::CellOpen, isOpen));
}

std::vector<OpenedCell> ShowContentOfCell(cellRecord& cell)
{
    std::vector<OpenedCell> opened;
    cellRecord& outermost = OutermostCell(cell);
    for (cellRecord* head = &outermost; head; head = head->parentCell)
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
    for (auto const& [cell, group] : opened)
        if (cell && cell->isLinked())
            group ? SetCellGroupState(*cell, *group) : setCellOpen(*cell, false);
}

bool SetSelectedGroupsOpen(Notebook& notebook, bool isOpen)
{
    const std::vector<cellRecord*> selected = selectedHeads(notebook);
    std::vector<LiveRef<cellRecord>> heads(selected.begin(), selected.end());
    const LiveRef<Notebook> open = notebook;
    std::erase_if(heads,
                  [&](LiveRef<cellRecord> const& head) { return !head || (isOpen && !fillGroup(head)); });
    if (!open)
        return false;
    {
        CellListEdit edit(notebook);
        for (LiveRef<cellRecord> const& head : heads)
            if (head && head->isLinked()) // one that opened before may have taken it away
                setOpen(edit, *head, isOpen);
    }
    NoteKeepSelectionShown(notebook);
    return !heads.empty();
}

bool CloseGroupsAroundSelection(Notebook& notebook)
{
    if (!SelectionIsCellRange(notebook))
        return false;
    const std::vector<cellRecord*> cells = SelectedCells(notebook);
    if (cells.size() == 1 && CellIsGroupHead(*cells.front()))
        return SetSelectedGroupsOpen(notebook, false);
    CellListEdit edit(notebook);
    bool isAnyClosed = false;
    for (auto cell = cells.begin(); cell != cells.end();) {
        cellRecord* const head = (*cell)->parentCell;
        if (!head) {
            ++cell;
            continue;
        }
        GroupState state;
        state.kind = GroupState::Partly;
        for (; cell != cells.end() && CellIsInGroupOf(*head, **cell); ++cell)
            state.shownPlaces.push_back(notebook.cells.indexOf(**cell) - notebook.cells.indexOf(*head) + 1);
        edit.setGroupState(*head, std::move(state));
        isAnyClosed = true;
    }
    return isAnyClosed;
}

// The caret or the gap beside what was made.
static void placeSelection(Notebook& notebook, cellRecord& cell, std::string_view placement)
{
    if (placement == "None")
        return;
    if (placement == "All")
        NoteSelectGap(notebook, cell, NoteSelection::OnCell);
    else if (placement == "BeforeCell" || placement == "AfterCell")
        NoteSelectGap(notebook, cell,
                      placement == "BeforeCell" ? NoteSelection::AboveCell : NoteSelection::BelowCell);
    else if (placement == "Before")
        NoteSelectContent(notebook, cell, 0, 0);
    else
        NoteSelectEndOf(cell);
}

static bool createCell(Notebook& notebook, MenuCommandRecord const& record)
{
    if (!CopyContentToNewCell(notebook)) {
        if (cellRecord* const last = LastSelectedCell(notebook))
            NoteSelectGap(notebook, OutermostCell(*last), NoteSelection::BelowCell);
        if (!NoteNewCellAtSelection(notebook))
            return false;
    }
    placeSelection(notebook, *FirstSelectedCell(notebook), record.keyword());
    return true;
}

static bool hasCell(CommandCall const& call)
{
    return call.notebook() && FirstSelectedCell(*call.notebook());
}

static bool duplicateCell(Notebook& notebook, MenuCommandRecord const& record)
{
    if (notebook.selection.content)
        NoteSelectBracket(notebook, OutermostCell(*notebook.selection.theCell));
    if (!DuplicateSelectedCells(notebook))
        return false;
    if (record.argument)
        placeSelection(notebook, *LastSelectedCell(notebook), record.keyword());
    return true;
}

static bool openCloseGroup(Notebook& notebook, MenuCommandRecord const& record)
{
    if (record.keyword() == "All")
        return SetSelectedGroupsOpen(notebook, true);
    cellRecord* const cell = FirstSelectedCell(notebook);
    if (!cell)
        return false;
    cellRecord& outermost = OutermostCell(*cell);
    cellRecord* const head = CellIsGroupHead(outermost) ? &outermost : outermost.parentCell;
    if (!head)
        return false;
    const bool opens = record.keyword() == "After" || CellGroupState(*head) != GroupState::Open;
    NoteSelectBracket(notebook, *head, 1);
    if (!SetGroupOpen(notebook, *head, opens))
        return false;
    if (record.keyword() == "After")
        NoteSelectGap(notebook, LastCellOfGroup(*head), NoteSelection::BelowCell);
    return true;
}

template <bool isOpen>
static bool setGroupsOpen(Notebook& notebook)
{
    return SetSelectedGroupsOpen(notebook, isOpen);
}

static bool selectTagged(Notebook& notebook, MenuCommandRecord const& record)
{
    return !record.keyword().empty() && SelectCellsWithTag(notebook, record.argument->text());
}

static bool convert(Notebook& notebook, MenuCommandRecord const& record)
{
    return ConvertSelectedCells(notebook, record.argument ? record.keyword() : "InputForm");
}

static bool canConvert(CommandCall const& call)
{
    if (IsPictureFormat(call.record.keyword()))
        return CanMakePicture(call.record.keyword());
    return call.notebook() &&
           std::ranges::any_of(SelectedCells(*call.notebook()),
                               [](cellRecord const* cell) { return mayHaveFormulas(*cell); });
}

static bool animate(Notebook& notebook)
{
    return AnimateSelection(notebook);
}

void InitCellCommands()
{
    static constexpr CommandHandler Handlers[] = {
        {NMenuCommand::CellGroup, OnNotebook<GroupSelectedCells>},
        {NMenuCommand::CellUngroup, OnNotebook<UngroupSelectedCells>},
        {NMenuCommand::SelectionOpenAllGroups, OnNotebook<setGroupsOpen<true>>},
        {NMenuCommand::SelectionCloseAllGroups, OnNotebook<setGroupsOpen<false>>},
        {NMenuCommand::OpenCloseGroup, OnNotebook<openCloseGroup>, hasCell},
        {NMenuCommand::SelectionCreateCell, OnNotebook<createCell>},
        {NMenuCommand::SelectionCellCreateCell, OnNotebook<createCell>},
        {NMenuCommand::SelectionDuplicateCell, OnNotebook<duplicateCell>, hasCell},
        {NMenuCommand::SelectionConvert, OnNotebook<convert>, canConvert},
        {NMenuCommand::SelectionConvertB, OnNotebook<convert>, canConvert},
        {NMenuCommand::ToggleCellFormat, OnNotebook<ToggleCellFormat>},
        {NMenuCommand::SelectionAnimate, OnNotebook<animate>},
        {NMenuCommand::CellSplit, OnNotebook<SplitCellAtSelection>},
        {NMenuCommand::CellMerge, OnNotebook<MergeSelectedCells>},
        {NMenuCommand::SelectCellsWithTag, OnNotebook<selectTagged>},
    };
    AddCommandHandlers(Handlers);
}
