// What boxes ask of the cell, notebook and window around them: this is their only way out. The floors above
// set the services at start-up; without any, as in tests and tools, boxes stand alone (Boxes/BoxesAlone.h).
// What kernels know is asked of Boxes/EvaluationServices.h.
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

class Box;
class BoxDataBox;
class Graphics;
struct Cell;
struct CellStyle;
enum class WindowFrame;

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
    virtual bool isInline(Cell const*) const = 0;
    virtual Cell* parentCell(Cell const*) const = 0;
    // The box of the cell around it that shows an inline cell.
    virtual Box* boxOfInlineCell(Cell const*) const = 0;
    // The one that the box shows.
    virtual bool mayDeleteInlineCell(Box const&) const = 0;
    // As files have it, and the notebook with all of its cells; null without one.
    virtual ExprRef cellExpression(Place const&) const = 0;
    virtual ExprRef notebookExpression(Place const&) const = 0;

    // Styles.
    virtual char const* cellStyleName(Place const&) const = 0;
    // The cell's style, without a cell the notebook's; without either the base style.
    virtual CellStyle* environmentStyle(Place const&) const = 0;
    // Null when the style sheet has none of this name.
    virtual CellStyle* namedStyle(Place const&, char const* name) const = 0;
    // What its style is made of, from the cell's own settings outward.
    virtual std::vector<CellStyle*> outerStyles(Place const&) const = 0;
    virtual TypedColor background(Place const&) const = 0;
    // Words that a spelling test of text does not know, and a number that changes with the dictionaries.
    virtual bool isMisspelled(std::u16string_view word, CellStyle const*) const = 0;
    virtual int spellingGeneration(CellStyle const*) const = 0;

    // Layout.
    virtual FixCoord formatWidth(Place const&) const = 0;
    // Of pictures, which no page may cut.
    virtual Point mostPictureSize(Place const&) const = 0;
    // The cell needs another pass; null is no cell.
    virtual void markForLayout(Cell*) const = 0;

    // A control has changed its document; or it shows another value of something else, which is saved with
    // the document but is no change of it.
    virtual void contentEdited(Place const&) const = 0;
    virtual void valueShown(Place const&) const = 0;
    // Whether a part of the box may be deleted, which breaks up a structure. The user is asked until he does
    // not want to be.
    virtual bool agreesToBreak(Box const&) const = 0;

    // A label as people say it.
    virtual std::u16string spokenText(Box const&) const = 0;

    // The window.
    virtual Rect visibleContentRect(Place const&) const = 0;
    virtual void invalidateRect(Place const&, Rect const&) const = 0;
    virtual WindowFrame windowFrame(Place const&) const = 0;

    // Values.
    virtual Place referencedCell(Place const& from, CellReference const&) const = 0;
    // $Failed when there is no such counter. Null in a copy that lacks the cell: what it shows stays.
    virtual ExprRef counterValue(EvaluationContext const&, ExprObject const* name) const = 0;
    virtual bool isNotebookVariable(EvaluationContext const&, std::string_view name) const = 0;
    // The module with the variables that belong to the whole notebook; null without any.
    virtual Box* notebookModule(Place const&) const = 0;
};

// Null restores those of boxes that stand alone.
void SetCellServices(CellServices const* services);
CellServices const& GetCellServices();

// What a formula has of its cell's width: at the right end some room is kept, when there is enough.
FixCoord FormulaWidth(FixCoord cellWidth);
FixCoord ContentFormatWidth(Place const& place);
// The style with the sheet's style of that name laid over it; unchanged for null, None and Automatic.
CellStyle* CombineNamedStyle(EvaluationContext& context, CellStyle* style, char const* name);
// Fills with the background of the window's kind.
void FillBackgroundRect(Graphics& graphics, Place const& place, Rect const& rect, TypedColor const& color);
// Fills the rectangle, in whole points, and draws the cell's content there.
void RedrawCellContent(Graphics& graphics, BoxDataBox& box, Rect const& rect, Place const& place);
