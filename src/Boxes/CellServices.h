// What boxes ask of the cell, notebook, window and kernel around them: this is their only way out. The floors
// above set the services at start-up. Without any, as in tests and tools, boxes stand alone: widths are
// unbounded, nobody redraws, no kernel answers.
//
// Whatever needs only the current drawing object is a plain drawing call and does not stand here.
#pragma once

#include "Expressions/ExprObject.h"
#include "Foundation/Geometry.h"
#include "Options/EvaluationContext.h"
#include "Options/TypedColor.h"

#include <string>
#include <string_view>
#include <vector>

class NGraphics;
class Box;
class BoxDataBox;
class MacEvent;
class Selection;
class SYLink;
struct FormatInfo;
struct cellRecord;
struct sCellStyle;

// A cell with that tag, in the file or, for "~~none", in the notebook itself; 1 is the first, -1 the last.
struct CellReference
{
    char const* file = nullptr;
    char const* tag = nullptr; // null for any
    int index = 1;
};

class CellServices
{
public:
    virtual ~CellServices() = default;

    // Cells.
    virtual bool isInline(cellRecord const*) const { return false; }
    virtual cellRecord* parentCell(cellRecord const*) const { return nullptr; }
    // The box of the cell around it that shows an inline cell.
    virtual Box* boxOfInlineCell(cellRecord const*) const { return nullptr; }
    // The one that the box shows.
    virtual bool mayDeleteInlineCell(Box const&) const { return true; }
    virtual char const* cellStyleName(NotebookEnvStruct const&) const { return nullptr; }
    // The cell's style, without a cell the notebook's; without either the base style.
    virtual sCellStyle* environmentStyle(NotebookEnvStruct const&) const;
    // Null when the style sheet has none of this name.
    virtual sCellStyle* namedStyle(char const*) const { return nullptr; }
    // What its style is made of, from the cell's own settings outward.
    virtual std::vector<sCellStyle*> outerStyles(NotebookEnvStruct const*) const;
    virtual TypedColor background(NotebookEnvStruct const&) const { return {}; }

    // The cell as files have it, and the notebook with all of its cells; null without one.
    virtual ExprRef cellExpression(NotebookEnvStruct const&) const { return nullptr; }
    virtual ExprRef notebookExpression(NotebookEnvStruct const&) const { return nullptr; }

    // Layout of the cells around.
    virtual FixCoord formatWidth(NotebookEnvStruct const&) const { return UnboundedWidth; }
    virtual void markForLayout(cellRecord*) const {}
    // The cell needs another pass.
    virtual void requestFormat(cellRecord*) const {}
    virtual void beginFormat(cellRecord*, FormatInfo const&) const {}
    virtual void endFormat(cellRecord*, FormatInfo const&) const {}
    virtual bool isBeingFormatted(cellRecord*) const { return false; }
    // The pass is for one cell, and this is another.
    virtual bool isOtherCell(cellRecord*, FormatInfo const&) const { return false; }
    virtual void contentFormatted(NotebookEnvStruct const&) const {} // kept pictures of the cell are stale
    // A control has changed its document; or it shows another value of something else, which is saved with
    // the document but is no change of it.
    virtual void contentEdited(NotebookEnvStruct const&) const {}
    virtual void valueShown(NotebookEnvStruct const&) const {}
    virtual void refreshDuplicateOnEdit(Selection const&) const {}

    // Whether a part of the box may be deleted, which breaks up a structure. The user is asked until he does
    // not want to be.
    virtual bool agreesToBreak(Box const&) const { return true; }

    // The window.
    virtual NRect visibleContentRect(NotebookEnvStruct const&) const { return LargeNRect; }
    virtual void invalidateRect(NotebookEnvStruct const&, NRect const&) const {}
    virtual void drawCell(NotebookEnvStruct const&, NRect const&) const {}
    virtual int windowFrame(NotebookEnvStruct const&) const { return 1; }
    virtual void updateWindow(NotebookEnvStruct const&) const {}
    virtual void flushGraphics(NotebookEnvStruct const&) const {}
    virtual void restartCaretBlink() const {} // the caret was just drawn
    virtual void invalidateNotebookCounters(NotebookEnvStruct const&) const {}

    // The pointer, in the cell's coordinates.
    virtual NPoint mousePosition(NotebookEnvStruct const&) const { return {}; }
    virtual NPoint eventMousePosition(NotebookEnvStruct const&, MacEvent const&) const { return {}; }
    virtual void setCursor(int) const {}

    // Kernels.
    // The user or the kernel wants to stop what takes long.
    virtual bool isInterrupted() const { return false; }
    virtual bool hasSameEvaluator(sCellStyle const* a, sCellStyle const* b) const { return a == b; }
    // As text; "Null" when there is no kernel or no result.
    virtual std::u16string evaluateToText(ExprObject const*) const { return u"Null"; }
    virtual cellRecord* readCell(SYLink*, int /*arguments*/) const { return nullptr; }
    virtual bool isNotebookVariable(EvaluationContext const&, std::string_view) const { return false; }
    // Words that a spelling test of text does not know, and a number that changes with the dictionaries.
    virtual bool isMisspelled(std::u16string_view, sCellStyle const*) const { return false; }
    virtual int spellingGeneration(sCellStyle const*) const { return 0; }

    // Values that change. Whoever keeps a pointer to a box gives it BoxMark::IsRemembered.
    virtual void cancelUpdateRequests(Box&) const {}
    virtual NotebookEnvStruct referencedCell(NotebookEnvStruct const& from, CellReference const&) const
    {
        return from;
    }
    // Null when there is no such counter.
    virtual ExprRef counterValue(EvaluationContext const&, ExprObject const*) const { return nullptr; }

    // The module with the variables that belong to the whole notebook; null without any.
    virtual Box* notebookModule(NotebookEnvStruct const&) const { return nullptr; }
};

// Null restores the plain ones.
void SetCellServices(CellServices const* services);
CellServices const& GetCellServices();

// The width that a cell's content is laid out for; with room kept at its right end when there is enough.
FixCoord ContentFormatWidth(NotebookEnvStruct const& environment, bool keepsRoom);
// The style with the sheet's style of that name laid over it; unchanged for null, None and Automatic.
sCellStyle* CombineNamedStyle(EvaluationContext& context, sCellStyle* style, char const* name);
// Fills with the background of the window's kind.
void FillBackgroundRect(NGraphics& graphics, NotebookEnvStruct const& environment, NRect const& rect,
                        TypedColor const& color);
// Fills the rectangle, in whole points, and draws the cell's content there.
void QuorEditBoxRedraw(NGraphics& graphics, BoxDataBox& box, NRect const& rect,
                       NotebookEnvStruct& environment);
