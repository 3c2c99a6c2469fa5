#include "Graphics/GraphEditRootBox.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/PointToSelectionInfo.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Traversal.h"
#include "Boxes/Writing/BoxText.h"
#include "Drawing/DrawingLimit.h"
#include "Drawing/LegibleText.h"
#include "Drawing/NGraphics.h"
#include "Editing/Selection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkReaders.h"
#include "Foundation/Streams/NoteStream.h"
#include "Graphics/BoxImageCache.h"
#include "Graphics/Editing/ElementSelecting.h"
#include "Graphics/GraphEditNaryBox.h"
#include "Graphics/GraphEditOptionBox.h"
#include "Graphics/GraphicSize.h"
#include "Graphics/PaperLooks.h"
#include "Graphics/PrintedPictures.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/OptionRules.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <optional>
#include <string>

namespace {

constexpr RGBColor Paper = {0xFFFF, 0xFFFF, 0xFFFF};

// While the parts of a graphic are laid out, the pass is for their context.
class InsideGraphic
{
public:
    InsideGraphic(FormatInfo& info, BoxContext context)
        : info(info), outer(std::exchange(info.targetContext, context))
    {}
    ~InsideGraphic() { info.targetContext = outer; }
    InsideGraphic(InsideGraphic const&) = delete;
    InsideGraphic& operator=(InsideGraphic const&) = delete;

private:
    FormatInfo& info;
    BoxContext const outer;
};

bool isSamePlace(GraphicPlacement const& a, GraphicPlacement const& b)
{
    const auto numbers = [](GraphicPlacement const& place) {
        return std::array{double(place.width), double(place.ascent), double(place.descent),
                          place.plot.left,     place.plot.top,       place.plot.right,
                          place.plot.bottom,   place.xScale,         place.yScale,
                          place.xOffset,       place.yOffset,        place.magnification};
    };
    return numbers(a) == numbers(b);
}

// The picture that was saved with a graphic.
class SavedPicture final : public UnknownOptionReader
{
public:
    bool acceptUnknownOptionRule(SYLink* link) override
    {
        std::string name;
        if (!ReadRuleLHSString(link, &name) || name != "ImageCache")
            return false;
        const ExprRef data = ReadExprFromLink(link);
        picture = data ? BoxImageCache::fromFile(data.get()) : nullptr;
        return true;
    }

    std::unique_ptr<BoxImageCache> picture;
};

}

GraphEditRootBox::GraphEditRootBox(BoxTypeNumber number, BoxMetaclassRef metaclass)
    : GraphEditBox(number, std::move(metaclass))
{}

GraphEditRootBox::~GraphEditRootBox() = default;

// A copy makes a picture of its own.
GraphEditRootBox::GraphEditRootBox(GraphEditRootBox const& other)
    : GraphEditBox(other), slots(BoxSlotArray::empty(std::uint32_t(other.slots.all().size()))),
      range(other.range), given(other.given), placed(other.placed), secondsToDraw(other.secondsToDraw),
      changedByHand(other.changedByHand), pageColor(other.pageColor)
{}

BoxSlot GraphEditRootBox::read(BoxArguments& arguments)
{
    BoxSlot content = ReadGraphicsContent(arguments);
    SavedPicture saved;
    BoxMetaclassRef options = arguments.readOptions(&saved);
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, std::move(options));
    static_cast<GraphEditRootBox&>(*box).picture = std::move(saved.picture);
    return box;
}

void GraphEditRootBox::takeChildren(std::span<BoxSlot> boxes)
{
    std::vector<BoxSlot> all(1);
    if (!boxes.empty())
        all.front() = std::move(boxes.front());
    // A typeset box stands there when the graphic is made without content.
    if (!all.front() || all.front()->isPlaceholder())
        all.front() = CreateBox(GraphicsListType(type().childContext), {});
    for (const BoxTypeNumber part : optionBoxTypes())
        if (BoxSlot box = CreateBoxAround(part, CreateBox(BoxTypeNumber::DummyPrimitiveBox, {}));
            AsGraphEditBox(box.get()))
            all.push_back(std::move(box));
    slots = BoxSlotArray(all);
    for (BoxSlot const& child : children())
        child->parent = this;
}

GraphEditOptionBox* GraphEditRootBox::optionBox(BoxTypeNumber part) const
{
    for (BoxSlot const& child : children().subspan(1))
        if (child->is(part))
            return static_cast<GraphEditOptionBox*>(child.get());
    return nullptr;
}

sCellStyle* GraphEditRootBox::styleWith(sCellStyle* style, GraphicOption defaults, GraphicOption own,
                                        FormatInfo const& info) const
{
    EvaluationContext context(info.place.at(*this));
    for (const GraphicOption which : {defaults, own})
        if (sCellStyle* const laid = StyleFromOptionCache(&option(which)))
            style = CombineCellStyles(&context, style, laid, nullptr, StyleCombination::BothValues, true);
    return style;
}

// Layout.

TypedColor GraphEditRootBox::backgroundOption() const
{
    return standsOnPaper ? TypedColor(Paper) : option(GraphicOption::Background).colorValue();
}

sCellStyle* GraphEditRootBox::ownStyle(sCellStyle* style, FormatInfo*)
{
    return StyleOnGround(style, backgroundOption());
}

void GraphEditRootBox::findGround(FormatInfo const& info)
{
    TypedColor const& page = info.handed.backgroundColor;
    const RGBColor before = std::exchange(pageColor, page.isColor() ? TypedColorToRGBColor(page) : Paper);
    if (cstyle && pageColor == before && !has(BoxMark::NeedsFormat))
        return;
    standsOnPaper = IsDarkGround(pageColor) && HasStylesForDarkPages(info.place.notebook) &&
                    IsMadeForPaper(*this, pageColor);
}

void GraphEditRootBox::format(BoxSlot& slot, sCellStyle* style, int offset, FormatInfo* info)
{
    const bool isFirst = !cstyle;
    if (!BoxFindEnclosingGraphic(parent))
        setGivenSize({}); // it has left the inset that gave it one
    findGround(*info);
    const TypedColor own = backgroundOption();
    const LightStylesScope styles(
        !IsDarkGround(own.isColor() ? TypedColorBlendToRGBColor(own, pageColor) : pageColor));
    FormatFrame frame(slot, style, offset, info);
    if (!frame.needsFormat())
        return;
    // A file brings a picture as it is on paper.
    if (!isFirst || pageColor != Paper)
        picture.reset();
    const InsideGraphic inside(*info, type().childContext);
    frame.formatChild(0);
    if (!isRangeHeld)
        range = findRange();
    rangeFound(*info);
    expected = ExpectedPlotSize(*this, frame.extent());
    for (int i = 1; i < childCount(); ++i)
        formatDecoration(frame, i);
    placeLabels();
    const GraphicPlacement before = placed;
    if (!isRangeHeld)
        fit(frame);
    unmoved = !isFirst && isSamePlace(placed, before) && isSeenAsBefore();
    placeParts(*info);
    // For one layout: a drag that is given up leaves nothing behind.
    isRangeHeld = false;
    recomputeFlags();
}

void GraphEditRootBox::setGivenSize(FloatPoint const& size)
{
    if (size != given)
        set(BoxMark::NeedsFormat);
    given = size;
}

void GraphEditRootBox::holdRange(bool isOn)
{
    isRangeHeld = isOn;
    invalidateFormat();
}

void GraphEditRootBox::formatDecoration(FormatFrame& frame, int index)
{
    auto& box = static_cast<GraphEditOptionBox&>(*child(index));
    // In space, too, titles, prologs and epilogs lie in the plane of the picture.
    const InsideGraphic inside(frame.info(), box.type().childContext);
    const int before = box.nChars;
    box.makeContent(*this, frame.info());
    box.recomputeFlags();
    MoveSelectionBehind(frame.info(), frame.offset() + ncharOffsetToChild(index) + before,
                        box.nChars - before);
    frame.formatChild(index);
}

// From the plot outward.
void GraphEditRootBox::placeLabels()
{
    PlotEdges edges = {};
    for (BoxSlot const& part : children().subspan(1))
        static_cast<GraphEditOptionBox&>(*part).measureTicks(edges);
    for (const BoxTypeNumber type :
         {BoxTypeNumber::AxesBox, BoxTypeNumber::FrameOptionBox, BoxTypeNumber::PlotLabelBox})
        if (GraphEditOptionBox* const part = optionBox(type))
            part->placeLabels(edges);
}

// The height is divided where the baseline of the text around goes through.
void GraphEditRootBox::fit(FormatFrame& frame)
{
    const NPoint most = GetCellServices().mostPictureSize(frame.info().place);
    const GraphicSize size = FindGraphicSize(*this, frame.extent(), most, frame.info().drawingWorld());
    placed = size.placement;
    placed.width = size.width;

    FixCoord above = size.height, below = 0;
    FloatPoint const& position = option(GraphicOption::BaselinePosition).doublePairValue();
    const FixCoord axis = size.axisFromTop;
    ComputeBoxAlignment(cstyle, {position.x, position.y}, above, below, &axis);
    setMetrics(size.width, above, below);
    placed.ascent = above;
    placed.descent = below;
    placed.plot.top -= FixCoordToPoints(above);
    placed.plot.bottom -= FixCoordToPoints(above);
}

void GraphEditRootBox::measureParts(ImageRangeProbe& probe) const
{
    for (int i = 0; i < childCount(); ++i) {
        probe.setIsContent(i == 0);
        const bool isBeside =
            child(i)->is(BoxTypeNumber::PrologBox) || child(i)->is(BoxTypeNumber::EpilogBox);
        if (!isBeside && probe.needsVisit())
            VisitGraphics(std::as_const(*child(i)),
                          [&](GraphEditBox const& box) { box.findImageRange(probe); });
    }
}

void GraphEditRootBox::placeParts(FormatInfo& info)
{
    const DrawingLimit limit;
    pushTransform(info.drawingWorld(), {});
    GraphEditBox::place(info);
    info.drawingWorld().popFrame();
}

NRect GraphEditRootBox::imageRect() const
{
    const double magnification = GetNoteFontMagnificationRatio(cstyle->font);
    const FloatRect margins = GraphicMargins(*this);
    NRect rect = boundingRect();
    rect.left += PointsToFixCoord(margins.left * magnification);
    rect.right -= PointsToFixCoord(margins.right * magnification);
    rect.top += PointsToFixCoord(margins.top * magnification);
    rect.bottom -= PointsToFixCoord(margins.bottom * magnification);
    return rect;
}

NRect GraphEditRootBox::rectInPlot(PlotInterval const& x, PlotInterval const& y) const
{
    DrawingWorld world;
    pushTransform(world, {});
    return RectFromCorners(world.userToLocal(x.min, y.min), world.userToLocal(x.max, y.max));
}

// Walks.

void GraphEditRootBox::pushTransform(DrawingWorld& world, NPoint origin) const
{
    GraphicPlacement here = placed;
    here.x = origin.x;
    here.y = origin.y;
    world.pushGraphic(here);
}

bool GraphEditRootBox::traverseChildren(int x, int y, int position, TraverseData& data)
{
    pushTransform(*data.world, {x, y});
    const bool isStopped = GraphEditBox::traverseChildren(0, 0, position, data);
    data.world->popFrame();
    return isStopped;
}

bool GraphEditRootBox::methodSetting(char const* name, bool otherwise) const
{
    ExprObject const* const settings = option(GraphicOption::Method).display();
    const int place = PlaceOfRule(settings, name);
    return place > 0 ? settings->part(place, 2) == BuiltinSymbol(Symbol::True) : otherwise;
}

// Decorations stand behind the content or in front of it.
std::vector<int> GraphEditRootBox::drawingOrder() const
{
    const auto layerOf = [this](Box const& part) {
        constexpr int behind = 0, content = 10, inFront = 20, last = 30;
        const auto layer = [this](char const* setting, bool usual, int place) {
            return (methodSetting(setting, usual) ? inFront : behind) + place;
        };
        switch (part.typeNumber()) {
        case BoxTypeNumber::GridLinesBox:
            return layer("GridLinesInFront", false, 0);
        case BoxTypeNumber::FrameOptionBox:
            return layer("FrameInFront", true, 1);
        case BoxTypeNumber::AxesBox:
            return layer("AxesInFront", true, 2);
        case BoxTypeNumber::PlotLabelBox:
            return layer("PlotLabelInFront", true, 3);
        case BoxTypeNumber::PrologBox:
            return content - 1;
        case BoxTypeNumber::EpilogBox:
            return last;
        default:
            return content;
        }
    };
    std::vector<std::pair<int, int>> layers;
    for (int i = 0; i < childCount(); ++i)
        layers.emplace_back(layerOf(*child(i)), i);
    std::ranges::sort(layers);
    std::vector<int> order;
    for (auto const& [layer, index] : layers)
        order.push_back(index);
    return order;
}

// In the graphic's coordinates, to whole points.
NRect GraphEditRootBox::plotRect(DrawingWorld const& world) const
{
    const NRect rect = RectFromCorners(world.userToLocal(placed.xMin, placed.yMin),
                                       world.userToLocal(placed.xMax, placed.yMax));
    return {FloorToPoint(rect.left), FloorToPoint(rect.top), CeilToPoint(rect.right),
            CeilToPoint(rect.bottom)};
}

void GraphEditRootBox::drawContent(int position, DrawData& data)
{
    data.visit(*child(0), 0, 0, position);
}

void GraphEditRootBox::drawPart(int index, int position, DrawData& data)
{
    Box& part = *child(index);
    const int start = position + ncharOffsetToChild(index);
    if (!data.concerns(start, start + part.nChars))
        return;
    const bool isBesidePlot = part.is(BoxTypeNumber::FrameOptionBox) || part.is(BoxTypeNumber::AxesBox) ||
                              part.is(BoxTypeNumber::PlotLabelBox);
    const bool isClipped = clipsToPlotRange() && !isBesidePlot;
    if (isClipped) {
        data.graphics.gsave();
        data.world->clipToRect(plotRect(*data.world));
    }
    if (index == 0)
        drawContent(start, data);
    else
        data.visit(part, 0, 0, start);
    if (isClipped)
        data.graphics.grestore();
}

void GraphEditRootBox::drawParts(int position, DrawData& data)
{
    drawBehind(data);
    const bool isPicture = !data.graphics.hasPixels() && needsPictureIn(data.graphics);
    for (const int i : drawingOrder()) {
        if (i == 0 && isPicture)
            drawContentAsPicture(position, data);
        else
            drawPart(i, position, data);
    }
}

bool GraphEditRootBox::needsPictureIn(NGraphics& document) const
{
    if (!is(BoxTypeNumber::GraphicsBox))
        return false;
    GraphicFeatures features;
    VisitGraphics(std::as_const(*child(0)),
                  [&features](GraphEditBox const& box) { box.addFeatures(features); });
    return BecomesPictureIn(document, cstyle, features);
}

void GraphEditRootBox::drawContentAsPicture(int position, DrawData& data)
{
    const NPoint size = {width, SaturatedFixCoord(std::int64_t(ascent) + descent)};
    const auto drawn = BoxImageCache::make(size, DensityOfPrintedPictures(cstyle), [&](NGraphics& graphics) {
        graphics.setForeground(pageColor);
        graphics.paintRect(NRect{0, 0, size.x, size.y});
        DrawingWorld world;
        world.captureGraphicsTransform(graphics);
        DrawData drawing(graphics, data.place, world, LargeNRect);
        drawUnderlay(0, ascent, position, drawing);
        pushTransform(world, {0, ascent});
        world.pushBaseTransform();
        for (const int i : drawingOrder()) {
            drawPart(i, position, drawing);
            if (i == 0)
                break;
        }
        world.popFrameTransform();
        world.popFrame();
    });
    if (drawn)
        drawn->draw(data.graphics, data.world->RectToScreen(boundingRect()));
    else
        drawPart(0, position, data);
}

bool GraphEditRootBox::drawFunc(int x, int y, int position, DrawData& data)
{
    if (!drawPicture(x, y, position, data))
        drawGraphic(x, y, position, data);
    drawOverlay(x, y, position, data);
    return false;
}

bool GraphEditRootBox::keepsPicture() const
{
    constexpr double longTime = 0.1;
    const int choice = GetCellStyleInt(cstyle, CellStyleCommand::CacheGraphics);
    return choice == OptionCode::True || (choice != OptionCode::False && secondsToDraw > longTime);
}

bool GraphEditRootBox::drawPicture(int x, int y, int position, DrawData& data)
{
    if (!data.graphics.hasPixels() || (!picture && !keepsPicture()))
        return false;
    const NPoint size = {width, SaturatedFixCoord(std::int64_t(ascent) + descent)};
    const double density = data.graphics.getPixelDensity();
    if (!picture || !picture->suits(size, density)) {
        picture.reset();
        if (!keepsPicture())
            return false;
        picture = BoxImageCache::make(size, density, [&](NGraphics& graphics) {
            DrawingWorld world;
            world.captureGraphicsTransform(graphics);
            DrawData drawing(graphics, data.place, world, LargeNRect);
            drawGraphic(0, ascent, position, drawing);
        });
    }
    if (picture)
        picture->draw(data.graphics, boundingRect(x, y));
    return picture != nullptr;
}

void GraphEditRootBox::drawGraphic(int x, int y, int position, DrawData& data)
{
    const auto start = std::chrono::steady_clock::now();
    NGraphics& graphics = data.graphics;
    std::optional<DrawingLimit> limit;
    if (graphics.hasPixels())
        limit.emplace();
    graphics.gsave();
    // Where an inset gives it a size, its ground goes no further than the graphic itself.
    if (given.x > 0 && given.y > 0) {
        NRect shown =
            FloatRectToNRect({placed.plot.left, placed.plot.right, placed.plot.bottom, placed.plot.top});
        OffsetNRect(shown, x, y);
        data.world->pushBaseTransform();
        data.world->clipToRect(shown);
        data.world->popFrameTransform();
    }
    drawUnderlay(x, y, position, data);
    graphics.grestore();
    graphics.gsave();
    pushTransform(*data.world, {x, y});
    data.world->pushBaseTransform();
    NRect shown = imageRect();
    if (graphics.hasPixels()) {
        // Letters at the edge are smoothed beyond it.
        const FixCoord pixel = PointsToFixCoord(1 / graphics.getPixelDensity());
        InsetNRect(shown, -pixel, -pixel);
    }
    data.world->clipToRect(shown);
    constexpr double sharpestMiter = 3.2393; // of 36 degrees
    graphics.setMiterLimit(sharpestMiter);
    drawParts(position, data);
    data.world->popFrameTransform();
    data.world->popFrame();
    graphics.grestore();
    secondsToDraw = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// One on a dark page would look wrong elsewhere.
bool GraphEditRootBox::writeToNoteStream(sNoteStream* stream, BoxToNoteStreamInfo const& info) const
{
    const bool isKept =
        !cstyle || GetCellStyleInt(cstyle, CellStyleCommand::CacheGraphics) != OptionCode::False;
    if (!info.isExpression() || !GetNoteStreamClientFlag(stream) || !picture || !isKept ||
        pageColor != Paper || has(BoxMark::NeedsFormat))
        return GraphEditBox::writeToNoteStream(stream, info);
    WriteStringToNoteStream(stream, "\n");
    AdvanceNoteStreamPosition(stream, 1);
    WriteStringToNoteStream(stream, type().name);
    WriteStringToNoteStream(stream, "[");
    writeArgumentsToNoteStream(stream, info);
    WriteBoxOptions(*this, stream, info);
    picture->write(stream, !cstyle || GetCellStyleBool(cstyle, CellStyleCommand::DataCompression));
    WriteClosingText(stream, info, "]");
    AdvanceNoteStreamPosition(stream, -1);
    return false;
}

bool GraphEditRootBox::isOpenTo(Selection const& selected, int position) const
{
    const int choice = option(GraphicOption::ContentSelectable).intValue();
    return IsFreelySelectable(cstyle) && choice != OptionCode::False &&
           (choice == OptionCode::True || selected.segments.intersects(position, position + nChars));
}

Box const* GraphEditRootBox::pointToSelection(NPoint point, int position, Selection& selection,
                                              PointToSelectionInfo& info) const
{
    if (info.selected && isOpenTo(*info.selected, position))
        if (Box const* const element = SelectElementAt(*this, point, position, selection, info))
            return element;
    if (info.isAbsolute)
        return nullptr;
    info.boxPath.push_back(this);
    selection.highlightSuppressed = !IsFreelySelectable(cstyle);
    if (selection.highlightSuppressed)
        info.cursor = PointerCursor::BoxSelection;
    selection.type = Rectangle;
    selection.segments.set(position, position + nChars);
    selection.motionSide = point.x >= width / 2 ? Selection::BehindBox : Selection::BeforeBox;
    return this;
}

// What is in it counts from its own origin, and the selection takes its transform.
void GraphEditRootBox::computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                                  FixCoord y) const
{
    const bool isInside = selection.segments.isStrictlyWithin(position, position + nChars);
    GraphEditBox::computeSelectionParameters(selection, position, isInside ? 0 : x, isInside ? 0 : y);
}

bool GraphEditRootBox::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                               UpdateInfo* update)
{
    if (!BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    const auto isWithin = [&](int i) {
        const int start = ncharOffsetToChild(i);
        return start <= left && right <= start + child(i)->nChars;
    };
    int edited = 0;
    while (edited < childCount() && !isWithin(edited))
        ++edited;
    if (edited == childCount())
        return false;
    if (edited == 0) {
        ReplaceInContent(*this, left, right, replacement, selected, update);
        return true;
    }
    const int start = ncharOffsetToChild(edited);
    BoxSlot& part = slots.all()[std::size_t(edited)];
    part->replace(part, left - start, right - start, replacement, selected, update);
    selected.start += start;
    recomputeFlags();
    keepEdit(*part);
    return true;
}

void GraphEditRootBox::keepEdit(Box const& edited)
{
    Box const* part = &edited;
    while (part->parent != this)
        part = part->parent;
    if (part == child(0))
        return;
    auto const& decoration = static_cast<GraphEditOptionBox const&>(*part);
    const NoteCommandData option =
        decoration.isEditable() ? decoration.optionFromContent() : NoteCommandData();
    if (option.value)
        ChangeGraphicOptions(*this, {&option, 1});
}

void GraphEditRootBox::keepAnswer(GraphicOption which, ExprRef const& answer)
{
    EvaluationContext context;
    const NoteCommandData option = {type().firstOption + int(which), false, answer};
    setMetaclass(metaclass()->shared()->metaclassFromOptions(context, metaclass(), {&option, 1}));
}

namespace {

// Answers of kernels were for the plot range that there was: the options are what they were made from.
void forgetAnswers(GraphEditRootBox const& graphic, std::vector<NoteCommandData>& rules)
{
    for (int i = 0; i < graphic.metaclass()->shared()->optionCount(); ++i) {
        ExprObject const* const value = graphic.metaclass()->indexedOption(i)->written();
        if (value && value->isCallOf("FrontEndValueCache", 2))
            rules.push_back({graphic.type().firstOption + i, false, value->part(1)});
    }
}

}

bool ChangeGraphicOptions(GraphEditRootBox& graphic, std::span<NoteCommandData const> options)
{
    constexpr NMenuCommand firstShared = NMenuCommand::GraphicsBoxOptionsBaseStyle;
    constexpr NMenuCommand firstOwn = firstShared + int(GraphicOption::FirstOwn);
    std::vector<NoteCommandData> rules(options.begin(), options.end());
    for (NoteCommandData& rule : rules)
        if (rule.command >= firstShared && rule.command < firstOwn)
            rule.command = graphic.type().firstOption + (rule.command - firstShared);
    const std::size_t given = rules.size();
    const NMenuCommand plotRange = graphic.type().firstOption + int(GraphicOption::PlotRange);
    if (std::ranges::find(rules, plotRange, &NoteCommandData::command) != rules.end())
        forgetAnswers(graphic, rules);
    EvaluationContext context(graphic);
    BoxMetaclassRef changed =
        graphic.metaclass()->shared()->metaclassFromOptions(context, graphic.metaclass(), rules);
    if (changed.get() == graphic.metaclass())
        return false;
    for (NoteCommandData const& rule : std::span(rules).first(given))
        if (rule.command >= graphic.type().firstOption && rule.command <= graphic.type().lastOption)
            graphic.changedByHand |= std::uint64_t(1) << (rule.command - graphic.type().firstOption);
    graphic.setMetaclass(std::move(changed));
    graphic.invalidateFormat();
    return true;
}
