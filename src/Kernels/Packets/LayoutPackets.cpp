// What kernels ask about how things look: where a selection lies on the screen, how high cells are, which
// boxes stand in them, and what is wrong with those.
#include "Boxes/BoxDataBox.h"
#include "Boxes/BoxErrors.h"
#include "Boxes/BoxExpressions.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxTypes.h"
#include "Boxes/FormatPass.h"
#include "Cells/CellContent.h"
#include "Cells/CellScope.h"
#include "Cells/CellStyles.h"
#include "Cells/Layout/CellGeometry.h"
#include "Cells/Layout/CellLayout.h"
#include "Cells/Typeset/BoxSelection.h"
#include "Drawing/Fonts/MeasuredFont.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/MakeExpr.h"
#include "Files/Opening/Documents.h"
#include "Kernels/Packets/Answers.h"
#include "Kernels/Packets/NotebookPackets.h"
#include "Kernels/Packets/PacketCall.h"
#include "Kernels/Packets/ScreenPlaces.h"
#include "Notebook/CellCounters.h"
#include "Notebook/View/PageBreaks.h"
#include "Options/CellStyle.h"
#include "Options/PacketNumbers.h"
#include "Options/StyleOptionNumbers.h"
#include "Platform/DesktopWindow.h"

namespace {

double inPoints(FixCoord length)
{
    return double(length) / FixCoordsPerPoint;
}

ExprRef pointExpr(FixCoord x, FixCoord y)
{
    return MakeListExpr({x / FixCoordsPerPoint, y / FixCoordsPerPoint});
}

ExprRef cornersExpr(Rect const& area)
{
    return MakeListExpr(pointExpr(area.left, area.top), pointExpr(area.right, area.top),
                        pointExpr(area.right, area.bottom), pointExpr(area.left, area.bottom));
}

// Of a selection in a graphic or in something turned.
ExprRef mappedCornersExpr(Cell const& cell, Rect const& area, Transform2D const& transform)
{
    const auto corner = [&](FixCoord x, FixCoord y) {
        const Point mapped = transform.mapFixPoint({x, y});
        const Rect place = OnDesktop(cell, {mapped.x, mapped.y, mapped.x, mapped.y});
        return MakeListExpr({inPoints(place.left), inPoints(place.top)});
    };
    return MakeListExpr(corner(area.left, area.top), corner(area.right, area.top),
                        corner(area.right, area.bottom), corner(area.left, area.bottom));
}

ExprRef rectExpr(Rect const& area)
{
    return MakeListExpr(pointExpr(area.left, area.top), pointExpr(area.right, area.bottom));
}

// In sixteenths of a point.
ExprRef exactRectExpr(Rect const& area)
{
    return MakeListExpr(MakeListExpr({area.left, area.right}), MakeListExpr({area.top, area.bottom}));
}

bool isTypeset(Cell const& cell)
{
    return cell.type == CellType::Typeset && !cell.textForm;
}

Selection const* boxSelectionOf(Notebook const& notebook)
{
    auto const* const selection = dynamic_cast<BoxSelection const*>(notebook.selection.content.get());
    return selection ? &selection->boxes : nullptr;
}

std::vector<Cell*> allCells(Notebook& notebook)
{
    std::vector<Cell*> cells;
    for (Cell& cell : notebook.cells)
        cells.push_back(&cell);
    return cells;
}

// The selected cells, or all where nothing but a place is selected.
std::vector<Cell*> meantCells(Notebook& notebook)
{
    std::vector<Cell*> selected = SelectedCells(notebook);
    return selected.empty() ? allCells(notebook) : selected;
}

// The first line, those between, and the last; two lines have none between them.
std::vector<Rect> rectanglesOf(Selection const& selection)
{
    std::vector<Rect> shown = {selection.screenRects[0]};
    if (selection.type == Rectangle3)
        shown.push_back(selection.screenRects[1]);
    if (selection.type == Rectangle2 || selection.type == Rectangle3)
        shown.push_back(selection.screenRects[2]);
    return shown;
}

void selectionBoundingBoxes(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    NotebookSelection const& selection = notebook.selection;
    if (!notebook.window() || !selection.content || selection.anchorCell->textForm)
        return call.reply(MakeListExpr());
    Cell& cell = *selection.anchorCell;
    const auto onScreen = [&](Rect const& area) { return cornersExpr(OnDesktop(cell, area)); };
    if (!isTypeset(cell)) {
        const CellScope scope(cell);
        return call.reply(onScreen(scope.shown().selectionRect(*selection.content)));
    }
    std::vector<ExprRef> areas;
    if (Selection const* const boxes = boxSelectionOf(notebook)) {
        for (Rect const& area : rectanglesOf(*boxes))
            areas.push_back(onScreen(area));
        if (!boxes->baseTransform.isIdentity())
            areas[0] = mappedCornersExpr(cell, boxes->screenRects[0], boxes->baseTransform);
    }
    call.reply(MakeListExpr(std::span(areas)));
}

ExprRef typeName(SelectionType type)
{
    switch (type) {
    case Phantom:
        return MakeStringExpr("Phantom");
    case InlineCell:
        return MakeStringExpr("InlineCell");
    case SelectNone:
        return MakeStringExpr("SelectNone");
    case CursorLeft:
        return MakeStringExpr("CursorLeft");
    case CursorRight:
        return MakeStringExpr("CursorRight");
    case GraphicsCursor:
        return MakeStringExpr("GraphicsCursor");
    case GraphicsBoxRange:
        return MakeStringExpr("GraphicsBoxRange");
    case Rectangle:
        return MakeStringExpr("Rectangle");
    case Rectangle2:
        return MakeStringExpr("Rectangle2");
    case Rectangle3:
        return MakeStringExpr("Rectangle3");
    case NoEditButtonBox:
        return MakeStringExpr("NoEditButtonBox");
    case Outside:
        break;
    }
    return MakeIntegerExpr(type);
}

char const* placeName(NotebookSelection const& selection)
{
    if (selection.type != NotebookSelection::AtCell)
        return selection.type == NotebookSelection::None ? "NoNotebookSelection" : "CellRangeSelection";
    switch (selection.cellPart) {
    case NotebookSelection::AboveCell:
        return "AboveCell";
    case NotebookSelection::BelowCell:
        return "BelowCell";
    case NotebookSelection::OnHeaderLine:
        return "OnName";
    case NotebookSelection::OnSound:
        return "OnSound";
    case NotebookSelection::OnCellLabel:
        return "OnCellLabel";
    default:
        return "OnCell";
    }
}

ExprRef rangeExpr(Selection const& selection)
{
    const bool isAnywhere = selection.segmentCount() > 0;
    return MakeListExpr({isAnywhere ? selection.left() : -1, isAnywhere ? selection.right() : -1});
}

ExprRef describe(Selection const& selection)
{
    Selection normalized(selection);
    normalized.normalizeCaret(CursorRight, false);
    std::vector<ExprRef> areas;
    if (selection.screenBounds() == InvertedRect)
        areas.push_back(MakeSymbolExpr("FE`EmptyRectanle")); // as kernels know it
    else
        for (Rect const& area : rectanglesOf(selection))
            areas.push_back(exactRectExpr(area));
    return MakeListExpr(NamedValueExpr("CellSelectionType", MakeStringExpr("ContentSelection")),
                        NamedValueExpr("SelectionType", typeName(selection.type)),
                        NamedValueExpr("CharacterRange", rangeExpr(selection)),
                        NamedValueExpr("NormalizedSelectionType", typeName(normalized.type)),
                        NamedValueExpr("NormalizedCharacterRange", rangeExpr(normalized)),
                        NamedValueExpr("VirtualSelectionRectangle", exactRectExpr(selection.shownRect)),
                        NamedValueExpr("ScreenSelectionRectangles", MakeListExpr(std::span(areas))));
}

void selectionRecord(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    NotebookSelection const& selection = notebook.selection;
    if (!selection.content)
        return call.reply(
            MakeListExpr(NamedValueExpr("CellSelectionType", MakeStringExpr(placeName(selection)))));
    if (Selection const* const boxes = boxSelectionOf(notebook))
        return call.reply(describe(*boxes));
    const ContentSelection::Range range = selection.content->range();
    std::vector<ExprRef> rules = {NamedValueExpr("CellSelectionType", MakeStringExpr("ContentSelection")),
                                  NamedValueExpr("CharacterRange", MakeListExpr({range.start, range.end}))};
    if (!selection.anchorCell->textForm) {
        const CellScope scope(*selection.anchorCell);
        rules.push_back(
            NamedValueExpr("ScreenSelectionRectangles",
                           MakeListExpr(exactRectExpr(scope.shown().selectionRect(*selection.content)))));
    }
    call.reply(MakeListExpr(std::span(rules)));
}

template <class Visit>
void forEachTypesetCell(Cell& cell, Visit const& visit)
{
    const CellScope scope(cell);
    if (cell.textForm)
        return;
    if (BoxDataBox* const root = scope.shown().boxTree())
        visit(*root);
    for (Cell* const inside : scope.shown().inlineCells())
        forEachTypesetCell(*inside, visit);
}

void errorsInSelection(PacketCall& call)
{
    std::vector<ExprRef> cells;
    for (Cell* const cell : meantCells(call.notebook()))
        forEachTypesetCell(*cell, [&](Box& root) {
            std::vector<ExprRef> errors;
            for (ErrorMessage const& error : CollectBoxErrors(root))
                errors.push_back(error.expression);
            if (!errors.empty())
                cells.push_back(MakeListExpr(std::span(errors)));
        });
    call.reply(MakeListExpr(std::span(cells)));
}

void isErrorIconShown(PacketCall& call)
{
    bool isShown = false;
    for (Cell* const cell : meantCells(call.notebook())) {
        isShown |= cell->isOn(StyleOption::EmphasizeSyntaxErrors);
        forEachTypesetCell(*cell, [&](Box& root) { isShown |= root.has(BoxMark::HoldsErrors); });
    }
    call.reply(TruthExpr(isShown));
}

// Places are counted from the root, inside graphics from the lower left corner.
ExprRef describeBox(Box& box, Point place, int offset, bool isInGraphics)
{
    Rect area = box.boundingRect(place.x, place.y);
    if (isInGraphics) {
        place = {area.left, area.bottom};
        area = {0, area.top - area.bottom, area.right - area.left, 0};
    }
    const bool isGraphics =
        box.typeNumber() == BoxTypeNumber::GraphicsBox || box.typeNumber() == BoxTypeNumber::Graphics3DBox;
    std::vector<ExprRef> parts;
    const bool isString = box.typeNumber() == BoxTypeNumber::TextBox;
    const std::span<BoxSlot> children = isString ? std::span<BoxSlot>() : box.children();
    if (isString)
        parts.push_back(ExpressionFromBox(box));
    else if (children.empty() && !box.characters().empty())
        parts.push_back(MakeStringExprFromUnicode(box.characters()));
    for (std::size_t i = 0; i < children.size(); ++i) {
        if (!children[i])
            continue;
        const Point step = box.pointOffsetToChild(int(i));
        parts.push_back(describeBox(
            *children[i], {place.x + step.x, place.y + step.y}, offset + box.characterOffsetToChild(int(i)),
            isGraphics || (isInGraphics && box.typeNumber() != BoxTypeNumber::BoxDataBox)));
    }
    return MakeListExpr(SymbolRuleExpr("FE`BoxType", MakeStringExpr(BoxTypeOf(box.typeNumber()).name)),
                        SymbolRuleExpr("FE`Position", pointExpr(place.x, place.y)),
                        SymbolRuleExpr("FE`BoundingRectangle", rectExpr(area)),
                        SymbolRuleExpr("FE`CharacterCountOffset", MakeIntegerExpr(offset)),
                        SymbolRuleExpr("FE`CharacterCountOfBox", MakeIntegerExpr(box.characterCount)),
                        SymbolRuleExpr("FE`Children", MakeListExpr(std::span(parts))));
}

ExprRef describeCell(Cell& cell)
{
    const CellScope scope(cell);
    if (cell.textForm)
        return MakeSymbolExpr("FE`NonFormattedCell");
    if (BoxDataBox* const root = scope.shown().boxTree())
        return MakeFunctionExpr("FE`CellWrapper", describeBox(*root, {}, 0, false));
    std::vector<ExprRef> inside;
    for (Cell* const each : scope.shown().inlineCells())
        inside.push_back(describeCell(*each));
    return MakeFunctionExpr("FE`CellWrapper", MakeListExpr(std::span(inside)));
}

void boxInformation(PacketCall& call)
{
    Notebook& notebook = call.notebook();
    const bool isWhole = call.hasArgument() && call.flag();
    const Rect window = notebook.window() ? notebook.window()->globalContentBounds() : EmptyRect;
    std::vector<ExprRef> parts = {SymbolRuleExpr("FE`WindowRectangle", rectExpr(window))};
    for (Cell* const cell : isWhole ? allCells(notebook) : meantCells(notebook)) {
        LayoutCell(*cell);
        parts.push_back(describeCell(*cell));
    }
    call.reply(MakeListExpr(std::span(parts)));
}

// {Height, Page, CounterValues}
ExprRef layoutOf(Cell& cell, PageBreaks const& pages)
{
    const int firstPage =
        GetCellStyleInteger(cell.notebook().style(), StyleOption::PrintingStartingPageNumber);
    std::vector<ExprRef> counters;
    for (auto const& [name, value] : CellCounterValues(cell))
        counters.push_back(MakeRuleExpr(MakeStringExpr(name), MakeIntegerExpr(value)));
    return MakeListExpr(SymbolRuleExpr("Height", MakeRealExpr(inPoints(CellBounds(cell).height()))),
                        SymbolRuleExpr("Page", MakeIntegerExpr(pages.pageOf(cell) + firstPage - 1)),
                        counters.empty()
                            ? MakeSymbolExpr("None")
                            : SymbolRuleExpr("CounterValues", MakeListExpr(std::span(counters))));
}

template <class Visit>
void forEachLayout(Notebook& notebook, Visit const& visit)
{
    if (notebook.cells.isEmpty())
        return;
    for (Cell& cell : notebook.cells)
        LayoutCell(cell);
    const PageBreaks pages(notebook, *notebook.cells.last());
    for (Cell& cell : notebook.cells)
        visit(cell, layoutOf(cell, pages));
}

void setUpLayoutInformation(PacketCall& call)
{
    const LivePlace place = call.place();
    if (place.notebook)
        forEachLayout(*place.notebook, [](Cell& cell, ExprRef const& layout) {
            SetOwnCellStyle(cell,
                            SetCellStyleExpr(cell.ownStyle(), StyleOption::LayoutInformation, layout.get()));
        });
}

void layoutInformation(PacketCall& call)
{
    std::vector<ExprRef> cells;
    forEachLayout(call.notebook(), [&](Cell& cell, ExprRef layout) {
        std::vector<ExprRef> parts = {MakeIntegerExpr(cell.number)};
        if (cell.styleName && std::string_view(cell.styleName) != "InheritFromParent")
            parts.push_back(MakeStringExpr(cell.styleName));
        std::vector<ExprRef> tags;
        for (std::string const& tag : cell.tags)
            tags.push_back(MakeStringExpr(tag));
        if (!tags.empty())
            parts.push_back(
                SymbolRuleExpr("CellTags", tags.size() == 1 ? tags[0] : MakeListExpr(std::span(tags))));
        parts.push_back(SymbolRuleExpr("LayoutInformation", std::move(layout)));
        cells.push_back(MakeFunctionExpr(MakeSymbolExpr("CellInformation"), std::span(parts)));
    });
    call.reply(MakeListExpr(std::span(cells)));
}

void fontParameters(PacketCall& call)
{
    const bool isNew = call.nextArgument()->hasHead("Notebook");
    const LiveRef<Notebook> notebook = call.notebook();
    if (!notebook->cells.isEmpty()) {
        FontMetrics const& metrics = MeasurementsOf(notebook->cells.first()->style()->font);
        const auto parameter = [](char const* name, FixCoord length) {
            return NamedValueExpr(name, MakeRealExpr(inPoints(length)));
        };
        call.reply(MakeListExpr(parameter("EmWidth", metrics.emWidth), parameter("ExHeight", metrics.xHeight),
                                parameter("RuleThickness", metrics.thickness),
                                parameter("Axis", metrics.axisOffset),
                                parameter("ParenHeight", metrics.parenthesisHeight),
                                parameter("NumberAscent", metrics.digitHeight),
                                parameter("LowercaseAscent", metrics.lowercaseAscenderHeight),
                                parameter("LowercaseDescent", metrics.descenderDepth)));
    } else
        call.replyFailed();
    if (isNew && notebook)
        CloseNotebook(notebook);
}

// Boxes as they are after editing has read them again.
void reparseBoxes(PacketCall& call)
{
    if (!call.hasArgument())
        return call.reply(Symbol::Null);
    BoxSlot box = BoxFromExpression(call.argument().get());
    if (!box)
        throw NothingThere();
    FormatBox(box, GetBaseCellStyle()); // styles say how they are read
    ReadRowsAgain(box, GetBaseCellStyle());
    call.reply(ExpressionFromBox(*box));
}

void boxStatistics(PacketCall& call)
{
    std::vector<ExprRef> types;
    for (BoxOptionsRef const& holder : DefaultBoxOptionsTable()) {
        if (!holder) {
            types.push_back(MakeStringExpr("NullTable"));
            continue;
        }
        BoxTypeOptions const& type = *holder->shared();
        const ExprRef counts =
            MakeListExpr(NamedValueExpr("BoxesInstantiated", MakeStringExpr("BoxCountingNotEnabled")),
                         NamedValueExpr("MetaclassesInstantiated", MakeIntegerExpr(type.holderCount())),
                         NamedValueExpr("MetaclassesReferenced", MakeIntegerExpr(type.useCount())));
        types.push_back(NamedValueExpr(type.name, counts));
    }
    call.reply(MakeListExpr(std::span(types)));
}

constexpr PacketHandler Handlers[] = {
    {PacketCommand::GetSelectionBoundingBoxes, selectionBoundingBoxes, 1, true},
    {PacketCommand::UndocumentedGetSelectionPacket, selectionRecord, 1, true},
    {PacketCommand::GetErrorsInSelectionPacket, errorsInSelection, 1, true},
    {PacketCommand::ErrorIconIsDisplayedPacket, isErrorIconShown, 1, true},
    {PacketCommand::UndocumentedBoxInformationPacket, boxInformation, 1, true},
    {PacketCommand::UndocumentedBoxStatisticsPacket, boxStatistics, 0, true},
    {PacketCommand::NotebookSetupLayoutInformationPacket, setUpLayoutInformation},
    {PacketCommand::NotebookGetLayoutInformationPacket, layoutInformation, 1, true},
    {PacketCommand::NotebookGetFontParametersPacket, fontParameters, 1, true},
    {PacketCommand::ReparseBoxStructurePacket, reparseBoxes, 0, true},
};

}

void InitLayoutPackets()
{
    AddPacketHandlers(Handlers);
}
