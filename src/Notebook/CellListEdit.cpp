#include "Notebook/CellListEdit.h"

#include "Boxes/EvaluationServices.h"
#include "Cells/CellContent.h"
#include "Cells/CellOperations.h"
#include "Cells/CellPath.h"
#include "Cells/CellScope.h"
#include "Cells/ConvertCell.h"
#include "Cells/EditCell.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Pictures/PictureContent.h"
#include "Expressions/WriteExpr.h"
#include "Files/WriteCell.h"
#include "Foundation/Everlasting.h"
#include "Notebook/CellGroups.h"
#include "Notebook/CellTags.h"
#include "Notebook/Notebook.h"
#include "Notebook/StyleDefinitions.h"
#include "Options/CommandNumbers.h"
#include "Options/Font.h"

#include <algorithm>
#include <utility>

namespace {

// The cells that have changed since they were grouped, up to the one behind; null is the end of the notebook.
class ChangedCells
{
public:
    void add(CellList const& cells, Cell* from, Cell* to)
    {
        const bool isWithin =
            isSet &&
            (from == to ? from == first : to == behind && from->node().next == to && first != behind);
        if (isWithin)
            return;
        const auto place = [&](Cell const* cell) { return cell ? cells.indexOf(*cell) : cells.size(); };
        if (!isSet || place(from) < place(first))
            first = from;
        if (!isSet || place(to) > place(behind))
            behind = to;
        isSet = true;
    }
    // Before it goes.
    void forget(Cell const& cell)
    {
        if (first == &cell)
            first = cell.node().next;
        if (behind == &cell)
            behind = cell.node().next;
    }

    // Where to begin grouping; null when nothing is to be grouped.
    Cell* firstToGroup(CellList const& cells) const
    {
        return first || !isSet ? first : cells.last(); // those at the end have gone
    }

    Cell *first = nullptr, *behind = nullptr;

private:
    bool isSet = false;
};

// One thing that was changed. To exchange what is there with what was recorded takes it back, and back again.
class CellStep : public PooledObject
{
public:
    virtual void exchange(CellsUndo& undo) = 0;
    virtual void markStylesInUse() const {}
    // Whether the cells stay as they are.
    virtual bool isOnlyView() const { return false; }
    virtual bool isOnlyLabel() const { return false; }
    // Whether cells come or go.
    virtual bool movesCells() const { return false; }
    // Whether it exchanges the content of the cell with that number.
    virtual bool isOfContent(int /*cell*/) const { return false; }
    // Of what nobody else keeps.
    virtual std::size_t bytes() const { return 0; }
    virtual void leaveFile() {}
};

}

// Where the user is inside of a cell or between two; nothing elsewhere. A place between cells belongs to the
// one below it, since results come above it; the last place, below a cell, to the end.
static std::optional<RememberedSelection> caretOf(Notebook const& notebook)
{
    NotebookSelection const& selection = notebook.selection;
    if (selection.type != NotebookSelection::Content && !selection.isGap())
        return std::nullopt;
    if (selection.isGap() && selection.cellPart == NotebookSelection::BelowCell)
        if (Cell* const next = selection.anchorCell->node().next)
            return RememberedSelection{{*next}, NotebookSelection::AboveCell, {}};
    return RememberSelection(notebook);
}

struct LaterEdits::Command : std::enable_shared_from_this<Command>
{
    explicit Command(Notebook& notebook) : notebook(notebook) {}

    std::unique_ptr<UndoStep> begin();
    // Null for another notebook, where nothing is recorded.
    std::shared_ptr<CellsUndo> stepsIn(Notebook& changed);

    LiveRef<Notebook> notebook;
    std::weak_ptr<CellsUndo> steps; // null when Undo has dropped them
    int pasted = 0;                 // the number of the cell that it has gone on below

    // Those of all notebooks, in the order in which they began.
    static std::vector<std::weak_ptr<Command>>& goingCommands()
    {
        static Everlasting<std::vector<std::weak_ptr<Command>>> all;
        return *all;
    }
};

// All steps of one edit.
class CellsUndo final : StyleHolder
{
public:
    explicit CellsUndo(Notebook& notebook) : notebook(notebook), caret(caretOf(notebook)) {}

    // That goes on, and makes its next changes here.
    std::shared_ptr<LaterEdits::Command> goingCommand() const
    {
        std::shared_ptr<LaterEdits::Command> going = command.lock();
        return going && going->steps.lock().get() == this ? going : nullptr;
    }

    template <class Step, class... Arguments>
    void carryOut(Arguments&&... arguments)
    {
        steps.push_back(std::make_unique<Step>(std::forward<Arguments>(arguments)...));
        steps.back()->exchange(*this);
    }
    void takeBack();
    bool isTakenBack() const { return wasTakenBack; }
    // Groups what the steps from that one on have changed. After a new change it opens what would hide a cell
    // that showed.
    void settle(std::size_t firstStep, bool opensGroups);
    void numberArrived();

    LiveRef<Notebook> notebook;
    std::vector<std::unique_ptr<CellStep>> steps;
    ChangedCells changed;
    std::vector<LiveRef<Cell>> arrived; // with the present exchange
    std::weak_ptr<LaterEdits::Command> command;

private:
    bool goBackToCaret();
    void markStylesInUse() override
    {
        for (auto const& step : steps)
            step->markStylesInUse();
    }

    std::optional<RememberedSelection> caret; // on the other side of the exchange
    bool wasTakenBack = false;
};

namespace {

// Where cells are shown by their places in a group, a cell that comes or goes moves the places behind it.
void movePlaces(GroupState& state, int place, bool isNew)
{
    state.expression = nullptr;
    std::vector<int>& places = state.shownPlaces;
    if (!isNew)
        std::erase(places, place);
    for (int& shown : places)
        if (shown >= place)
            shown += isNew ? 1 : -1;
    if (isNew)
        places.insert(std::ranges::lower_bound(places, place), place);
    if (places.empty())
        state.kind = GroupState::Closed; // shows the head, at which it can be opened
}

// From now on it keeps its own text alone, and the rest of the file's can go.
void takeOutOfFile(StoredRange& range)
{
    if (!range || range.length == range.source->text().size())
        return;
    range.source = CountedRef<StoredText>::make(std::string(range.text()));
    range.start = 0;
}

class GroupStep final : public CellStep
{
public:
    GroupStep(Cell& head, std::unique_ptr<GroupState> state) : head(head), state(std::move(state)) {}
    void exchange(CellsUndo& undo) override
    {
        if (!head)
            return;
        std::swap(head->group, state);
        if (head->isLinked())
            undo.changed.add(undo.notebook->cells, head.get(), LastCellOfGroup(*head).node().next);
    }
    bool isOnlyView() const override { return true; }

private:
    LiveRef<Cell> head;
    std::unique_ptr<GroupState> state;
};

// While the cell is out of its notebook it waits here, and still belongs there.
class PresenceStep final : public CellStep
{
public:
    // The cell waits to be put there.
    PresenceStep(CellOwner cell, Cell* next) : cell(*cell), next(next), waiting(std::move(cell)) {}
    // It is to go.
    explicit PresenceStep(Cell& cell) : cell(cell) {}

    void exchange(CellsUndo& undo) override
    {
        const bool isTakenOut = cell && !waiting && !cell->isLinked(); // by a later evaluation
        if (!cell || isTakenOut)
            return;
        undo.notebook->collectCellIDs();
        if (waiting)
            putIn(undo);
        else
            takeOut(undo);
    }
    bool movesCells() const override { return true; }
    void markStylesInUse() const override
    {
        if (waiting)
            waiting->markStylesInUse();
    }
    std::size_t bytes() const override
    {
        if (!waiting)
            return 0;
        if (waiting->content)
            return waiting->content->dataSize();
        StoredRange const& text = waiting->storedContent ? waiting->storedContent : waiting->stored;
        const bool isInFile = text.source.get() == waiting->notebook().stored.text.get();
        return isInFile ? 0 : text.length;
    }
    void leaveFile() override
    {
        if (!waiting)
            return;
        takeOutOfFile(waiting->stored);
        takeOutOfFile(waiting->storedContent);
    }
    // What kernels put into a package is no part of it.
    bool isOnlyView() const override
    {
        return cell && cell->notebook().fileKind == Notebook::FileKind::Package &&
               cell->isOn(StyleOption::GeneratedCell);
    }

private:
    static CellList& listOf(CellsUndo& undo, Cell const& cell)
    {
        return cell.isDocked ? undo.notebook->dockedCells : undo.notebook->cells;
    }
    static void invalidateAround(Cell& cell)
    {
        for (Cell* const neighbour : {cell.node().previous, cell.node().next})
            if (neighbour)
                InvalidateCellLayout(*neighbour); // its insets depend on what is beside it
    }
    void takeOut(CellsUndo& undo)
    {
        Cell& going = *cell;
        CellList& cells = listOf(undo, going);
        next = going.node().next;
        previous = going.node().previous;
        index = cells.indexOf(going);
        if (!going.isDocked) {
            undo.changed.forget(going);
            undo.changed.add(cells, going.node().next, going.node().next);
        }
        GetEvaluationServices().dequeueCell(going);
        undo.notebook->freeCellID(going.cellID);
        invalidateAround(going);
        waiting = cells.remove(going);
        going.selectionLevel = -1;
        parent.emplace(std::exchange(going.parentCell, nullptr));
    }
    void putIn(CellsUndo& undo)
    {
        Cell& coming = *waiting;
        CellList& cells = listOf(undo, coming);
        coming.selectionLevel = -1;
        Cell* const place = placeIn(cells);
        if (place)
            cells.insertBefore(std::move(waiting), place);
        else
            cells.insertBehind(std::move(waiting));
        FinishConversionWhenIdle(coming);
        InvalidateCellLayout(coming);
        invalidateAround(coming);
        if (coming.isDocked)
            return;
        coming.parentCell = parent                            ? parent->get()
                            : IsGroupedByHand(*undo.notebook) ? groupAround(coming)
                                                              : nullptr;
        undo.changed.add(cells, &coming, coming.node().next);
        undo.arrived.emplace_back(coming);
    }
    // In front of which cell; null for the end. Kernels may have taken its neighbours away, and the user may
    // have moved others between them: a result stands below its input.
    Cell* placeIn(CellList const& cells) const
    {
        const auto isThere = [](LiveRef<Cell> const& cell) { return cell && cell->isLinked(); };
        const bool isResult = isThere(previous) && waiting->isOn(StyleOption::GeneratedCell);
        if (isThere(next) && !isResult)
            return next.get();
        if (isThere(previous))
            return previous->node().next;
        return index >= 0 && index < cells.size() ? cells.at(index) : nullptr;
    }
    // Where the user has made the groups, the cell joins that of the shown one before it. It is in each group
    // that goes on behind it, too.
    static Cell* groupAround(Cell const& coming)
    {
        Cell const* const previous = coming.node().previous;
        Cell const* const behind = coming.node().next;
        Cell* shown = coming.node().previous;
        while (shown && shown->isHidden)
            shown = shown->parentCell;
        Cell* const joined = !shown                                  ? nullptr
                             : behind && behind->parentCell == shown ? shown
                                                                     : shown->parentCell;
        Cell* around = previous && behind ? behind->parentCell : nullptr;
        while (around && !CellIsInGroupOf(*around, *previous))
            around = around->parentCell;
        return around && !(joined && CellIsInGroupOf(*around, *joined)) ? around : joined;
    }

    LiveRef<Cell> cell, next, previous;
    std::optional<LiveRef<Cell>> parent; // that it had here before
    int index = -1;
    CellOwner waiting;
};

class ParentStep final : public CellStep
{
public:
    ParentStep(Cell& cell, Cell* parent) : cell(cell), parent(parent) {}
    void exchange(CellsUndo& undo) override
    {
        if (!cell)
            return;
        Cell* const before = cell->parentCell;
        cell->parentCell = parent.get();
        parent = before;
        if (cell->isLinked())
            undo.changed.add(undo.notebook->cells, cell.get(), LastCellOfGroup(*cell).node().next);
    }

private:
    LiveRef<Cell> cell, parent;
};

class StyleStep final : public CellStep
{
public:
    StyleStep(Cell& cell, char const* name, CellStyle* own) : way(cell), name(name), own(own) {}
    void exchange(CellsUndo& undo) override
    {
        const LiveRef<Cell> cell = way.find();
        if (!cell)
            return;
        std::swap(cell->styleName, name);
        CellStyle* const before = cell->ownStyle();
        cell->setOwnStyle(std::exchange(own, before));
        CellChanged(*cell, CellChange::Options);
        // An inline cell can go when what is around it is laid out anew.
        if (cell && cell->isLinked())
            undo.changed.add(undo.notebook->cells, cell.get(), cell->node().next);
    }
    void markStylesInUse() const override { MarkCellStyleInUse(own); }

private:
    CellPath const way;
    char const* name;
    CellStyle* own;
};

class TagsStep final : public CellStep
{
public:
    TagsStep(Cell& cell, std::vector<std::string> tags) : way(cell), tags(std::move(tags)) {}
    void exchange(CellsUndo&) override
    {
        Cell* const cell = way.find();
        if (!cell)
            return;
        const std::vector<std::string> before = cell->tags;
        RemoveCellTags(*cell, before);
        AddCellTags(*cell, tags);
        tags = before;
    }

private:
    CellPath const way;
    std::vector<std::string> tags;
};

class LabelStep final : public CellStep
{
public:
    LabelStep(Cell& cell, std::u16string label) : cell(cell), label(std::move(label)) {}
    void exchange(CellsUndo&) override
    {
        if (!cell)
            return;
        cell->label.swap(label);
        CellChanged(*cell, CellChange::Options);
    }
    bool isOnlyLabel() const override { return true; }

private:
    LiveRef<Cell> cell;
    std::u16string label;
};

// No other option of the cell: the user may have set those since.
class ErrorMarkStep final : public CellStep
{
public:
    ErrorMarkStep(Cell& cell, bool hasErrors) : cell(cell), mark(hasErrors) {}
    void exchange(CellsUndo&) override
    {
        if (!cell)
            return;
        constexpr StyleOption option = StyleOption::EmphasizeSyntaxErrors;
        CellStyle* const own = cell->ownStyle();
        const std::optional<bool> before =
            CellStyleSetsOption(own, option) ? std::optional(GetCellStyleBool(own, option)) : std::nullopt;
        cell->setOwnStyle(mark ? SetCellStyleBool(own, option, *mark)
                               : MarkCellStyleOption(own, option, false));
        CellChanged(*cell, CellChange::Layout);
        mark = before;
    }
    bool isOnlyLabel() const override { return true; }

private:
    LiveRef<Cell> cell;
    std::optional<bool> mark; // none where its style says it
};

class ContentStep final : public CellStep
{
public:
    ContentStep(Cell& cell, CellForm form) : way(cell), form(std::move(form)) {}
    void exchange(CellsUndo&) override
    {
        if (Cell* const cell = way.find())
            form = ExchangeForm(*cell, std::move(form));
    }
    void markStylesInUse() const override
    {
        if (form.content)
            form.content->markStylesInUse();
    }
    bool isOfContent(int cell) const override { return cell == way.number(); }
    std::size_t bytes() const override { return form.content ? form.content->dataSize() : 0; }
    void leaveFile() override { takeOutOfFile(form.written); }

private:
    CellPath const way;
    CellForm form;
};

// The text may say more of the cell than its content.
class FormStep final : public CellStep
{
public:
    FormStep(Cell& cell, bool asText) : way(cell), asText(asText) {}
    void exchange(CellsUndo& undo) override
    {
        Cell* const cell = way.find();
        if (!cell || asText == !cell->isNative)
            return;
        std::unique_ptr<CellContent> shown = cell->textForm ? cell->textForm->duplicate(*cell) : nullptr;
        const Rest before(*cell);
        ShowCellAsText(*cell, asText);
        if (asText == cell->isNative)
            return; // its text makes no cell
        if (rest)
            rest->giveTo(*cell);
        if (asText && text)
            cell->textForm = std::move(text);
        rest = before;
        text = std::move(shown);
        asText = !asText;
        if (cell->isLinked())
            undo.changed.add(undo.notebook->cells, cell, cell->node().next);
    }
    bool isOfContent(int cell) const override { return cell == way.number(); }
    std::size_t bytes() const override { return text ? text->dataSize() : 0; }
    void markStylesInUse() const override
    {
        if (text)
            text->markStylesInUse();
        if (rest)
            MarkCellStyleInUse(rest->style);
    }

private:
    struct Rest
    {
        explicit Rest(Cell const& cell)
            : styleName(cell.styleName), style(cell.ownStyle()), label(cell.label), tags(cell.tags)
        {}
        void giveTo(Cell& cell) const
        {
            cell.styleName = styleName;
            cell.setOwnStyle(style);
            cell.label = label;
            cell.tags = tags;
            CellChanged(cell, CellChange::Options);
        }

        char const* styleName;
        CellStyle* style;
        std::u16string label;
        std::vector<std::string> tags;
    };

    CellPath const way;
    bool asText;
    // On the other side of the exchange.
    std::unique_ptr<CellContent> text;
    std::optional<Rest> rest;
};

// How the window stands, and how large it shows the notebook, is no part of any Undo.
CellStyle* withWindowOptionsOf(CellStyle* present, CellStyle* style)
{
    for (const StyleOption option : {StyleOption::WindowMargins, StyleOption::WindowSize,
                                     StyleOption::WindowToolbars, StyleOption::WindowElements}) {
        style = SetCellStyleOptionValue(style, option, CellStyleOptionValue(present, option));
        style = MarkCellStyleOption(style, option, CellStyleSetsOption(present, option));
    }
    FontDescription font = style->font->description;
    const std::uint32_t magnification =
        FontOptionBit(CommandOrOption::Magnification) | FontOptionBit(CommandOrOption::ExactMagnification);
    CopyFontDescription(present->font->description, font, magnification);
    return CellStyleWithFont(style, FontFromDescription(font));
}

class NotebookStyleStep final : public CellStep
{
public:
    explicit NotebookStyleStep(CellStyle* style) : style(style) {}
    void exchange(CellsUndo& undo) override
    {
        CellStyle* const before = undo.notebook->ownStyle();
        undo.notebook->setOwnStyle(withWindowOptionsOf(before, style));
        style = before;
    }
    void markStylesInUse() const override { MarkCellStyleInUse(style); }

private:
    CellStyle* style;
};

class DefinitionsStep final : public CellStep
{
public:
    explicit DefinitionsStep(ExprRef definitions) : definitions(std::move(definitions)) {}
    void exchange(CellsUndo& undo) override
    {
        const ExprRef before(undo.notebook->getStyleDefinitions());
        undo.notebook->setStyleDefinitions(definitions.get());
        definitions = before;
    }

private:
    ExprRef definitions;
};

// What Undo holds of an edit.
class CellsUndoStep final : public UndoStep
{
public:
    explicit CellsUndoStep(std::shared_ptr<CellsUndo> steps) : steps(std::move(steps)) {}
    void exchange() override { steps->takeBack(); }
    bool hasChange() const override { return !steps->steps.empty(); }
    // Labels alone are nothing that anybody would take back.
    bool isPossible() const override
    {
        return std::ranges::any_of(steps->steps, [](auto const& step) { return !step->isOnlyLabel(); });
    }
    bool isWaiting() const override { return steps->goingCommand() != nullptr; }
    std::unique_ptr<UndoStep> rest() override
    {
        const auto going = steps->goingCommand();
        return going && going->notebook ? going->begin() : nullptr;
    }
    std::size_t bytes() const override
    {
        std::size_t size = 0;
        for (auto const& step : steps->steps)
            size += step->bytes();
        return size;
    }
    void leaveFile() override
    {
        for (auto const& step : steps->steps)
            step->leaveFile();
    }
    bool forget(int place) override
    {
        return std::erase_if(steps->steps, [=](auto const& step) { return step->isOfContent(place); }) > 0 &&
               steps->steps.empty();
    }

private:
    std::shared_ptr<CellsUndo> steps;
};

}

// Once the others have gone, so that a cell can take the number of the one that it replaces.
void CellsUndo::numberArrived()
{
    for (LiveRef<Cell> const& cell : arrived) {
        if (!cell || !cell->isLinked())
            continue;
        const std::int64_t wanted = std::exchange(cell->cellID, notebook->allocateCellID(cell->cellID));
        if (wanted == 0 || wanted == cell->cellID || !cell->stored)
            continue;
        LetGoOfStoredText(*cell); // it names the old number
    }
}

void CellsUndo::settle(std::size_t firstStep, bool opensGroups)
{
    if (!notebook)
        return;
    numberArrived();
    if (std::all_of(steps.begin() + std::ptrdiff_t(firstStep), steps.end(),
                    [](auto const& step) { return step->isOnlyView(); })) {
        notebook->markOptionsChanged();
    } else {
        notebook->setModified(true);
        notebook->updateCounterReaders();
        RefreshStyleSheetOf(*notebook);
    }
    const ChangedCells range = std::exchange(changed, {});
    Cell* const first = range.firstToGroup(notebook->cells);
    if (!first)
        return;
    RegroupCells(*notebook, *first, range.behind, [&](Cell& head) {
        if (!opensGroups)
            return false;
        auto state = std::make_unique<GroupState>(*head.group);
        state->kind = GroupState::Open;
        state->shownPlaces.clear();
        state->expression = nullptr;
        carryOut<GroupStep>(head, std::move(state));
        return true;
    });
    // The other cells of groups that were opened show as well.
    if (const ChangedCells opened = std::exchange(changed, {}); opened.first)
        RegroupCells(*notebook, *opened.first, opened.behind, [](Cell&) { return false; });
}

bool CellsUndo::goBackToCaret()
{
    Cell* const cell = caret ? caret->cells.front().get() : nullptr;
    const bool isThere = cell && &cell->notebook() == notebook.get() && OutermostCell(*cell).isLinked();
    if (isThere && caret->part == NotebookSelection::BelowCell)
        SelectGapBefore(*notebook, nullptr);
    else if (isThere)
        RestoreSelection(*notebook, *caret);
    return isThere;
}

// The user comes back to where he was in a cell. Otherwise what comes back is selected, and where cells only
// go, the place where they stood. Other changes leave the selection as it is.
void CellsUndo::takeBack()
{
    std::optional<RememberedSelection> left = caretOf(*notebook);
    const bool movesCells = std::ranges::any_of(steps, [](auto const& step) { return step->movesCells(); });
    if (movesCells)
        DeselectAll(*notebook);
    arrived.clear();
    for (std::size_t i = steps.size(); i-- > 0;)
        steps[i]->exchange(*this);
    std::ranges::reverse(steps);
    wasTakenBack = !wasTakenBack;
    const LiveRef<Cell> place = changed.first;
    settle(0, false);
    std::erase_if(arrived, [](LiveRef<Cell> const& cell) { return !cell || !cell->isLinked(); });
    const std::vector<LiveRef<Cell>> cells = std::exchange(arrived, {});
    const bool isAtCaret = movesCells && goBackToCaret();
    caret = std::move(left);
    if (isAtCaret)
        return;
    if (!cells.empty())
        SelectCells(*notebook, cells);
    else if (movesCells)
        SelectGapBefore(*notebook, place.get());
    else
        KeepSelectionShown(*notebook);
}

std::unique_ptr<UndoStep> LaterEdits::Command::begin()
{
    auto next = std::make_shared<CellsUndo>(*notebook);
    next->command = shared_from_this();
    steps = next;
    return std::make_unique<CellsUndoStep>(std::move(next));
}

std::shared_ptr<CellsUndo> LaterEdits::Command::stepsIn(Notebook& changed)
{
    if (notebook.get() != &changed)
        return nullptr;
    if (std::shared_ptr<CellsUndo> present = steps.lock(); present && !present->isTakenBack())
        return present;
    changed.changes().add(begin());
    return steps.lock();
}

LaterEdits::LaterEdits(Notebook& notebook) : command(std::make_shared<Command>(notebook))
{
    std::erase_if(Command::goingCommands(), [](auto const& going) { return going.expired(); });
    Command::goingCommands().push_back(command);
    command->stepsIn(notebook);
}

// Those that began later go on behind it, since they change what it leaves.
void LaterEdits::goOnBelow(Cell const& pasted) const
{
    if (!command || std::exchange(command->pasted, pasted.number) == pasted.number)
        return;
    for (std::weak_ptr<Command> const& each : Command::goingCommands())
        if (const auto going = each.lock(); going && going->notebook.get() == &pasted.notebook())
            pasted.notebook().changes().add(going->begin());
}

CellListEdit::CellListEdit(Notebook& notebook, LaterEdits const& later)
    : steps(later.command ? later.command->stepsIn(notebook) : nullptr)
{
    if (!steps)
        steps = std::make_shared<CellsUndo>(notebook);
    firstStep = steps->steps.size();
}

CellListEdit::CellListEdit(Notebook& notebook, Undo record) : steps(std::make_shared<CellsUndo>(notebook))
{
    if (record == Undo::Recorded)
        undo.emplace(notebook.changes(), UndoType::Single, 0,
                     [&] { return std::make_unique<CellsUndoStep>(steps); });
}

CellListEdit::~CellListEdit()
{
    if (steps->steps.size() > firstStep)
        steps->settle(firstStep, true);
    steps->arrived.clear();
}

Cell& CellListEdit::insert(CellOwner handle, Cell* next)
{
    Cell& cell = *handle;
    CellList const& cells = steps->notebook->cells;
    Cell* const previous = next ? next->node().previous : cells.last();
    for (Cell* head = previous; head; head = head->parentCell)
        if (CellGroupState(*head) == GroupState::Partly && next && CellIsInGroupOf(*head, *next)) {
            auto state = std::make_unique<GroupState>(*head->group);
            movePlaces(*state, cells.indexOf(*next) - cells.indexOf(*head) + 1, true);
            steps->carryOut<GroupStep>(*head, std::move(state));
        }
    steps->carryOut<PresenceStep>(std::move(handle), next);
    return cell;
}

static void giveMembersTo(CellListEdit& edit, Cell& head, Cell* parent)
{
    Cell const* const behind = LastCellOfGroup(head).node().next;
    for (Cell* member = head.node().next; member != behind; member = member->node().next)
        if (member->parentCell == &head)
            edit.setParent(*member, parent);
}

void CellListEdit::remove(Cell& cell)
{
    if (IsGraphicsType(cell.type))
        if (auto const* const picture = dynamic_cast<PictureContent const*>(CellScope(cell).native()))
            picture->stopPlaying();
    NotebookSelection const& selection = steps->notebook->selection;
    if (selection.anchorCell && &OutermostCell(*selection.anchorCell) == &cell)
        DeselectAll(*steps->notebook);
    CellList const& cells = steps->notebook->cells;
    for (Cell* head = cell.parentCell; head; head = head->parentCell)
        if (CellGroupState(*head) == GroupState::Partly) {
            auto state = std::make_unique<GroupState>(*head->group);
            movePlaces(*state, cells.indexOf(cell) - cells.indexOf(*head) + 1, false);
            steps->carryOut<GroupStep>(*head, std::move(state));
        }
    if (CellGroupState(cell) != GroupState::Open)
        ShowGroupWithoutHead(cell);
    if (IsGroupedByHand(*steps->notebook))
        giveMembersTo(*this, cell, cell.parentCell);
    steps->carryOut<PresenceStep>(cell);
}

static void selectInstead(Cell& cell, Cell& successor)
{
    Notebook& notebook = cell.notebook();
    if (cell.selectionLevel < 0 || !SelectionIsCellRange(notebook))
        return;
    successor.selectionLevel = cell.selectionLevel;
    notebook.cells.contributionChanged(successor);
    if (notebook.selection.anchorCell == &cell)
        notebook.selection.anchorCell = &successor;
}

Cell& CellListEdit::replace(Cell& cell, CellOwner successor)
{
    successor->isDocked = cell.isDocked;
    if (cell.group)
        successor->group = std::make_unique<GroupState>(*cell.group);
    Cell& placed = insert(std::move(successor), &cell);
    setParent(placed, cell.parentCell);
    giveMembersTo(*this, cell, &placed);
    selectInstead(cell, placed);
    remove(cell);
    return placed;
}

void CellListEdit::setParent(Cell& cell, Cell* parent)
{
    if (cell.parentCell != parent)
        steps->carryOut<ParentStep>(cell, parent);
}

void CellListEdit::setGroupState(Cell& head, GroupState state)
{
    const bool hidesCells = state.kind != GroupState::Open;
    steps->carryOut<GroupStep>(head, std::make_unique<GroupState>(std::move(state)));
    if (hidesCells && steps->notebook->isOn(StyleOption::Saveable))
        steps->notebook->setModified(true); // as the solution of an exercise, which must not show next time
}

static char const* kernelOf(CellStyle const* style)
{
    return GetCellStyleString(style, StyleOption::Evaluator);
}

void CellListEdit::setNotebookStyle(CellStyle* style)
{
    Notebook& notebook = *steps->notebook;
    char const* const kernel = kernelOf(notebook.style());
    CellStyle* const before = notebook.ownStyle();
    if (withWindowOptionsOf(before, style) != before)
        steps->carryOut<NotebookStyleStep>(style);
    if (notebook.ownStyle() != style) {
        notebook.setOwnStyle(style);
        notebook.markOptionsChanged();
    }
    if (kernelOf(notebook.style()) == kernel)
        return;
    for (Cell& cell : notebook.cells)
        if (!CellStyleSetsOption(cell.ownStyle(), StyleOption::Evaluator))
            if (std::optional<CellForm> form = FormForKernel(cell))
                steps->carryOut<ContentStep>(cell, *std::move(form));
}

void CellListEdit::setStyleDefinitions(ExprRef definitions)
{
    steps->carryOut<DefinitionsStep>(std::move(definitions));
}

void CellListEdit::showAsText(Cell& cell, bool asText)
{
    if (cell.isNative == asText)
        steps->carryOut<FormStep>(cell, asText);
}

void CellListEdit::tagsChanged(Cell& cell, std::vector<std::string> before)
{
    steps->steps.push_back(std::make_unique<TagsStep>(cell, std::move(before)));
}

void CellListEdit::setLabel(Cell& cell, std::u16string label)
{
    steps->carryOut<LabelStep>(cell, std::move(label));
}

void CellListEdit::markErrors(Cell& cell, bool hasErrors)
{
    if (cell.isOn(StyleOption::EmphasizeSyntaxErrors) != hasErrors)
        steps->carryOut<ErrorMarkStep>(cell, hasErrors);
}

void CellListEdit::setContent(Cell& cell, ExprObject const* written)
{
    std::string stored = WriteToText({}, [&](TextStream* stream) { WriteExprToTextStream(written, stream); });
    const std::size_t length = stored.size();
    const StoredRange text = {CountedRef<StoredText>::make(std::move(stored)), 0, length};
    steps->carryOut<ContentStep>(cell, CellForm{cell.type, nullptr, text});
}

void CellListEdit::setStyle(Cell& cell, char const* name, CellStyle* own)
{
    const bool isOtherStyle = name != cell.styleName;
    const LiveRef<Cell> styled = cell;
    char const* const kernel = kernelOf(cell.style());
    FinishConversion(cell);
    if (isOtherStyle || own != cell.ownStyle())
        steps->carryOut<StyleStep>(cell, name, own);
    if (!styled)
        return;
    std::optional<CellForm> form = isOtherStyle ? FormForStyle(cell) : std::nullopt;
    if (!form && kernelOf(cell.style()) != kernel)
        form = FormForKernel(cell);
    if (form)
        steps->carryOut<ContentStep>(cell, *std::move(form));
}
