// The document: cells, the options and styles of the whole, one selection, and where it is stored. It lives
// without a window too, and has one at most.
//
// Cut and copied cells wait in notebooks without windows, so that every cell has one.
#pragma once

#include "Notebook/CellList.h"
#include "Notebook/CellTags.h"
#include "Notebook/ContentOrigin.h"
#include "Notebook/NotebookSelection.h"
#include "Options/Styles/StyleSheet.h"

#include <string>
#include <unordered_map>
#include <unordered_set>

class PageHistory;
class DesktopWindow;
class NotebookVariables;
class UndoHistory;
enum class WindowFrame;

// Where something comes on paper.
struct PaperPlace
{
    int page = 0;              // on which a cell ends, counted from 1; 0 without paper
    int pages = 0;             // all that there are
    int column = 0;            // of pages side by side, counted from 1
    Cell* firstCell = nullptr; // on that page
};

// Who shows a notebook.
class NotebookDisplay
{
public:
    // In the cell's coordinates.
    virtual void invalidate(Cell& cell, Rect const& rect) = 0;
    // Cells came, went, or need another layout; the display looks at them before it draws next.
    virtual void layoutChanged() = 0;
    virtual void selectionChanged() = 0;
    // The title shows whether the notebook is modified.
    virtual void modifiedChanged() {}
    virtual void scrollToSelection() {}
    // While it is held, changes are not drawn.
    virtual void setDrawingHeld(bool) {}
    // The room for cells.
    virtual FixCoord width() const = 0;
    virtual Rect visibleRect(Cell const& cell) const = 0;
    virtual bool isPaper() const { return false; }
    virtual PaperPlace placeOnPaper(Cell const&) const { return {}; }
    virtual DesktopWindow* window() = 0;
    // Lays out what shows, and has the rest drawn anew. It runs by itself, once in a turn of the loop; for
    // whoever needs it now.
    virtual void update() = 0;

protected:
    ~NotebookDisplay() = default;
};

class Notebook final : public LiveObject, private StyleHolder, private StyleSheetUser
{
public:
    Notebook();
    ~Notebook() override;

    int const number; // unique in this run of the program

    CellList cells;
    CellList dockedCells;
    NotebookSelection selection;

    // The options that the notebook sets itself, and all of them: its own over the sheet's "Notebook" over
    // the global ones.
    CellStyle* ownStyle() const { return own; }
    CellStyle* style();
    bool isOn(StyleOption option) { return GetCellStyleBool(style(), option); }
    void setOwnStyle(CellStyle* style);
    // The same where only options of the window differ: no cell is laid out anew.
    void recordWindowOptions(CellStyle* style);
    // What the notebook does not set itself may be another value now.
    void globalOptionsChanged();
    StyleSheet* styleSheet();
    // The name of a sheet, or a whole one as Notebook[…]; null for the default sheet.
    void setStyleDefinitions(ExprObject const* definitions);
    ExprObject const* getStyleDefinitions() const { return styleDefinitions.get(); }
    // "Working", "Printout" and so on; null for none.
    char const* styleEnvironment();

    // Raised by what concerns the layout of all cells: the width, the sheet, the environment.
    std::uint32_t generation() const { return currentGeneration; }
    void raiseGeneration();
    // Raised only by what concerns their styles.
    std::uint32_t stylesStamp() const { return currentStylesStamp; }

    // Null while nothing shows the notebook.
    NotebookDisplay* display = nullptr;
    int optionTrigger = 0; // fired when an option of the notebook has changed
    int drawingHolds = 0;  // while there are any, the display draws no changes
    DesktopWindow* window() const { return display ? display->window() : nullptr; }
    FixCoord cellAreaWidth() const;
    WindowFrame windowFrame(); // backgrounds differ by it
    void invalidate(Cell& cell, Rect const& rect);

    // Whether closing would lose something.
    bool isModified() const { return modified; }
    void setModified(bool isModified);
    // How the notebook shows has changed, such as a group that was opened: it is worth saving where nobody is
    // asked, but not worth a question.
    void markOptionsChanged();

    enum class FileKind
    {
        Notebook = 0,
        ViewerNotebook = 1, // the user is asked before the first change
        Package = 2,
        Text = 3,
        Help = 4
    };
    FileKind fileKind = FileKind::Notebook;
    bool isTemplate = false; // new notebooks are copies of it; nobody changes it
    bool isCopy = false;     // only to be looked at: no code in it acts
    // Of a copy, what counters were before a cell that did not stand behind the one that it is behind here,
    // by the cell's number.
    std::unordered_map<int, std::vector<CounterChange>> copiedCounters;
    // For a cell that joins the notebook: the wanted number while nobody has it, else another one; 0 when
    // cells of this notebook get none.
    std::int64_t allocateCellID(std::int64_t wanted);
    // Before cells come or go.
    void collectCellIDs();
    void freeCellID(std::int64_t number)
    {
        if (number != 0)
            cellIDs.erase(number);
    }
    CellTagIndex tagIndex;
    // Cells that show counters are laid out again when others have come, gone or changed their styles.
    void rememberCounterReader(Cell& cell) { counterReaders.insert(cell); }
    void updateCounterReaders();
    NotebookVariables& variables();
    // Of the pages that were shown here; made when somebody asks.
    PageHistory& history();
    // What was done to it, for Undo and Redo.
    UndoHistory& changes() { return *undoHistory; }

    std::string filePath;
    ContentOriginRef origin = ContentOrigin::ofUser(); // never null
    bool needsNewName = false;                         // saving asks for one, whatever the path says
    // The file as it was read or saved last, and where in it the notebook begins and ends.
    struct
    {
        CountedRef<StoredText> text;
        std::size_t dataStart = 0, dataEnd = 0;
    } stored;
    std::string name; // for a notebook without a file

private:
    void stylesChanged();
    void letGo() override;
    void styleDefinitionsChanged(StyleSheet& sheet) override;
    void forgetStyles() override;
    void markStylesInUse() override;

    CellStyle* own;
    CellStyle* allOptions = nullptr;
    ExprRef styleDefinitions;
    StyleSheet* sheet = nullptr;
    std::unique_ptr<StyleSheet> privateSheet;
    std::uint32_t currentGeneration = 1, currentStylesStamp = 1;
    std::unique_ptr<NotebookVariables> ownVariables;
    std::unique_ptr<PageHistory> pageHistory;
    std::unique_ptr<UndoHistory> const undoHistory;
    std::unordered_set<LiveRef<Cell>> counterReaders;
    std::unordered_set<std::int64_t> cellIDs; // empty until the first is allocated
    bool modified = false;
};

// Null when it has gone.
Notebook* NotebookFromNumber(int number);
// For something else that is found by number where notebooks are.
int NextNotebookNumber();

// Sets what lower floors wait for: the services of cells and the styles of notebooks, and the functions of
// the notebook's commands.
void InitDocuments();
