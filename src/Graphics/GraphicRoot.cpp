#include "Graphics/GraphicRoot.h"

#include "Boxes/BoxMakers.h"
#include "Boxes/BoxQueries.h"
#include "Boxes/BoxStyles.h"
#include "Boxes/BoxTree.h"
#include "Boxes/BoxWalks.h"
#include "Boxes/CellServices.h"
#include "Boxes/FormatFrame.h"
#include "Boxes/HitTest.h"
#include "Boxes/Reading/BoxReader.h"
#include "Boxes/Writing/BoxText.h"
#include "Drawing/DrawingLimit.h"
#include "Drawing/Graphics.h"
#include "Drawing/LegibleText.h"
#include "Editing/Selection.h"
#include "Expressions/BuiltinSymbols.h"
#include "Expressions/LinkExpr.h"
#include "Expressions/Links/LinkReaders.h"
#include "Foundation/Streams/TextStream.h"
#include "Foundation/System/WorkTime.h"
#include "Foundation/Temporarily.h"
#include "Graphics/BoxImageCache.h"
#include "Graphics/Editing/ElementSelecting.h"
#include "Graphics/GraphicDecoration.h"
#include "Graphics/GraphicList.h"
#include "Graphics/GraphicSize.h"
#include "Graphics/PaperLooks.h"
#include "Graphics/PrintedPictures.h"
#include "Graphics/Ranges/ImageRange.h"
#include "Layout/Formulas/FormulaParts.h"
#include "Options/CellStyle.h"
#include "Options/CommandNumbers.h"
#include "Options/EvaluationContext.h"
#include "Options/KeywordTypes.h"
#include "Options/StyleOptionNumbers.h"
#include "Options/Styles/OptionRules.h"
#include "Options/Values/OptionStyles.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>

namespace {

constexpr RGBColor Paper = {0xFFFF, 0xFFFF, 0xFFFF};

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
        if (!ReadRuleName(link, &name) || name != "ImageCache")
            return false;
        const ExprRef data = ReadExprFromLink(link);
        picture = data ? BoxImageCache::fromFile(data.get()) : nullptr;
        return true;
    }

    std::unique_ptr<BoxImageCache> picture;
};

}

GraphicRoot::GraphicRoot(BoxTypeNumber number, BoxOptionsRef optionValues)
    : GraphicElement(number, std::move(optionValues))
{}

GraphicRoot::~GraphicRoot() = default;

// A copy makes a picture of its own.
GraphicRoot::GraphicRoot(GraphicRoot const& other)
    : GraphicElement(other), slots(BoxSlotArray::empty(std::uint32_t(other.slots.all().size()))),
      range(other.range), given(other.given), placed(other.placed), secondsToDraw(other.secondsToDraw),
      made(other.made), pageColor(other.pageColor)
{}

BoxSlot GraphicRoot::read(BoxArguments& arguments)
{
    BoxSlot content = ReadGraphicsContent(arguments);
    SavedPicture saved;
    BoxOptionsRef options = arguments.readOptions(&saved);
    BoxSlot box = CreateBox(arguments.type().number, {&content, 1}, std::move(options));
    static_cast<GraphicRoot&>(*box).picture = std::move(saved.picture);
    return box;
}

void GraphicRoot::takeChildren(std::span<BoxSlot> boxes)
{
    std::vector<BoxSlot> all(1);
    if (!boxes.empty())
        all.front() = std::move(boxes.front());
    // A typeset box stands there when the graphic is made without content.
    if (!all.front() || all.front()->isPlaceholder())
        all.front() = CreateBox(GraphicsListType(type().childContext), {});
    for (const BoxTypeNumber part : decorationTypes())
        if (BoxSlot box = CreateBoxAround(part, CreateBox(BoxTypeNumber::DummyPrimitiveBox, {}));
            AsGraphicElement(box.get()))
            all.push_back(std::move(box));
    slots = BoxSlotArray(all);
    for (BoxSlot const& child : children())
        child->parent = this;
}

GraphicDecoration* GraphicRoot::decorationBox(BoxTypeNumber part) const
{
    for (BoxSlot const& child : children().subspan(1))
        if (child->is(part))
            return static_cast<GraphicDecoration*>(child.get());
    return nullptr;
}

CellStyle* GraphicRoot::styleWith(CellStyle* style, GraphicOption defaults, GraphicOption own,
                                  FormatPass const& info) const
{
    EvaluationContext context(info.place.at(*this));
    for (const GraphicOption which : {defaults, own})
        if (CellStyle* const laid = StyleFromOptionValue(&option(which)))
            style = CombineCellStyles(&context, style, laid, nullptr, StyleCombination::BothValues, true);
    return style;
}

// Layout.

TypedColor GraphicRoot::backgroundOption() const
{
    return standsOnPaper ? TypedColor(Paper) : option(GraphicOption::Background).colorValue();
}

CellStyle* GraphicRoot::ownStyle(CellStyle* style, FormatPass*)
{
    return StyleOnGround(style, backgroundOption());
}

void GraphicRoot::findGround(FormatPass const& info)
{
    TypedColor const& page = info.handed.backgroundColor;
    const RGBColor before = std::exchange(pageColor, page.isColor() ? TypedColorToRGBColor(page) : Paper);
    if (resolvedStyle && pageColor == before && !has(BoxMark::NeedsFormat))
        return;
    standsOnPaper = IsDarkGround(pageColor) && HasStylesForDarkPages(info.place.notebook) &&
                    IsMadeForPaper(*this, pageColor);
}

void GraphicRoot::format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info)
{
    const bool isFirst = !resolvedStyle;
    if (!FindEnclosingGraphic(parent))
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
    const Temporarily inside(info->targetContext, type().childContext);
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
    recomputeMarks();
}

void GraphicRoot::setGivenSize(FloatPoint const& size)
{
    if (size != given)
        set(BoxMark::NeedsFormat);
    given = size;
}

void GraphicRoot::holdRange(bool isOn)
{
    isRangeHeld = isOn;
    invalidateFormat();
}

void GraphicRoot::formatDecoration(FormatFrame& frame, int index)
{
    auto& box = static_cast<GraphicDecoration&>(*child(index));
    // In space, too, titles, prologs and epilogs lie in the plane of the picture.
    const Temporarily inside(frame.info().targetContext, box.type().childContext);
    const int before = box.characterCount;
    box.makeContent(*this, frame.info());
    box.recomputeMarks();
    MoveSelectionBehind(frame.info(), frame.offset() + characterOffsetToChild(index) + before,
                        box.characterCount - before);
    frame.formatChild(index);
}

// From the plot outward.
void GraphicRoot::placeLabels()
{
    PlotMargins edges = {};
    for (BoxSlot const& part : children().subspan(1))
        static_cast<GraphicDecoration&>(*part).measureTicks(edges);
    for (const BoxTypeNumber type :
         {BoxTypeNumber::AxesBox, BoxTypeNumber::FrameOptionBox, BoxTypeNumber::PlotLabelBox})
        if (GraphicDecoration* const part = decorationBox(type))
            part->placeLabels(edges);
}

// The height is divided where the baseline of the text around goes through.
void GraphicRoot::fit(FormatFrame& frame)
{
    const Point most = GetCellServices().mostPictureSize(frame.info().place);
    const GraphicSize size = FindGraphicSize(*this, frame.extent(), most, frame.info().coordinateFrames());
    placed = size.placement;
    placed.width = size.width;

    FixCoord above = size.height, below = 0;
    FloatPoint const& position = option(GraphicOption::BaselinePosition).doublePairValue();
    const FixCoord axis = size.axisFromTop;
    ComputeBoxAlignment(resolvedStyle, {position.x, position.y}, above, below, &axis);
    setMetrics(size.width, above, below);
    placed.ascent = above;
    placed.descent = below;
    placed.plot.top -= FixCoordToPoints(above);
    placed.plot.bottom -= FixCoordToPoints(above);
}

void GraphicRoot::measureParts(ImageRangeProbe& probe) const
{
    for (int i = 0; i < childCount(); ++i) {
        probe.setIsContent(i == 0);
        const bool isBeside =
            child(i)->is(BoxTypeNumber::PrologBox) || child(i)->is(BoxTypeNumber::EpilogBox);
        if (!isBeside && probe.needsVisit())
            VisitElements(std::as_const(*child(i)),
                          [&](GraphicElement const& box) { box.findImageRange(probe); });
    }
}

void GraphicRoot::placeParts(FormatPass& info)
{
    const DrawingLimit limit;
    pushTransform(info.coordinateFrames(), {});
    GraphicElement::place(info);
    info.coordinateFrames().popFrame();
}

Rect GraphicRoot::imageRect() const
{
    const double magnification = GetFontMagnificationRatio(resolvedStyle->font);
    const FloatRect margins = GraphicMargins(*this);
    Rect rect = boundingRect();
    rect.left += PointsToFixCoord(margins.left * magnification);
    rect.right -= PointsToFixCoord(margins.right * magnification);
    rect.top += PointsToFixCoord(margins.top * magnification);
    rect.bottom -= PointsToFixCoord(margins.bottom * magnification);
    return rect;
}

Rect GraphicRoot::rectInPlot(PlotInterval const& x, PlotInterval const& y) const
{
    CoordinateFrames frames;
    pushTransform(frames, {});
    return RectFromCorners(frames.plainToLocal(x.min, y.min), frames.plainToLocal(x.max, y.max));
}

// Walks.

void GraphicRoot::pushTransform(CoordinateFrames& frames, Point origin) const
{
    GraphicPlacement here = placed;
    here.x = origin.x;
    here.y = origin.y;
    frames.pushGraphic(here);
}

bool GraphicRoot::traverseChildren(int x, int y, int position, PlaceWalk& data)
{
    pushTransform(*data.frames, {x, y});
    const bool isStopped = GraphicElement::traverseChildren(0, 0, position, data);
    data.frames->popFrame();
    return isStopped;
}

bool GraphicRoot::methodSetting(char const* name, bool otherwise) const
{
    ExprObject const* const settings = option(GraphicOption::Method).display();
    const int place = PlaceOfRule(settings, name);
    return place > 0 ? settings->part(place, 2) == BuiltinSymbol(Symbol::True) : otherwise;
}

// Decorations stand behind the content or in front of it.
std::vector<int> GraphicRoot::drawingOrder() const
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
Rect GraphicRoot::plotRect(CoordinateFrames const& frames) const
{
    const Rect rect = RectFromCorners(frames.plainToLocal(placed.xMin, placed.yMin),
                                      frames.plainToLocal(placed.xMax, placed.yMax));
    return {FloorToPoint(rect.left), FloorToPoint(rect.top), CeilToPoint(rect.right),
            CeilToPoint(rect.bottom)};
}

void GraphicRoot::drawContent(int position, DrawingWalk& data)
{
    data.visit(*child(0), 0, 0, position);
}

void GraphicRoot::drawPart(int index, int position, DrawingWalk& data)
{
    Box& part = *child(index);
    const int start = position + characterOffsetToChild(index);
    if (!data.concerns(start, start + part.characterCount))
        return;
    const bool isBesidePlot = part.is(BoxTypeNumber::FrameOptionBox) || part.is(BoxTypeNumber::AxesBox) ||
                              part.is(BoxTypeNumber::PlotLabelBox);
    const bool isClipped = clipsToPlotRange() && !isBesidePlot;
    if (isClipped) {
        data.graphics.gsave();
        data.frames->clipToRect(plotRect(*data.frames));
    }
    if (index == 0)
        drawContent(start, data);
    else
        data.visit(part, 0, 0, start);
    if (isClipped)
        data.graphics.grestore();
}

void GraphicRoot::drawParts(int position, DrawingWalk& data)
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

bool GraphicRoot::needsPictureIn(Graphics& document) const
{
    if (!is(BoxTypeNumber::GraphicsBox))
        return false;
    GraphicFeatures features;
    VisitElements(std::as_const(*child(0)),
                  [&features](GraphicElement const& box) { box.addFeatures(features); });
    return BecomesPictureIn(document, resolvedStyle, features);
}

void GraphicRoot::drawContentAsPicture(int position, DrawingWalk& data)
{
    const Point size = {width, SaturatedFixCoord(std::int64_t(ascent) + descent)};
    const auto drawn =
        BoxImageCache::make(size, DensityOfPrintedPictures(resolvedStyle), [&](Graphics& graphics) {
            graphics.setForeground(pageColor);
            graphics.paintRect(Rect{0, 0, size.x, size.y});
            CoordinateFrames frames;
            frames.captureGraphicsTransform(graphics);
            DrawingWalk drawing(graphics, data.place, frames, LargeRect);
            drawUnderlay(0, ascent, position, drawing);
            pushTransform(frames, {0, ascent});
            frames.pushBaseTransform();
            for (const int i : drawingOrder()) {
                drawPart(i, position, drawing);
                if (i == 0)
                    break;
            }
            frames.popFrameTransform();
            frames.popFrame();
        });
    if (drawn)
        drawn->draw(data.graphics, data.frames->rectToDrawing(boundingRect()));
    else
        drawPart(0, position, data);
}

bool GraphicRoot::draw(int x, int y, int position, DrawingWalk& data)
{
    if (!drawPicture(x, y, position, data))
        drawGraphic(x, y, position, data);
    drawOverlay(x, y, position, data);
    return false;
}

bool GraphicRoot::keepsPicture() const
{
    constexpr double longTime = 0.1;
    const auto choice = GetCellStyleKeyword<Decision>(resolvedStyle, StyleOption::CacheGraphics);
    return choice == Decision::True || (choice != Decision::False && secondsToDraw > longTime);
}

bool GraphicRoot::drawPicture(int x, int y, int position, DrawingWalk& data)
{
    if (!data.graphics.hasPixels() || (!picture && !keepsPicture()))
        return false;
    const Point size = {width, SaturatedFixCoord(std::int64_t(ascent) + descent)};
    const double density = data.graphics.getPixelDensity();
    if (!picture || !picture->suits(size, density)) {
        picture.reset();
        if (!keepsPicture())
            return false;
        picture = BoxImageCache::make(size, density, [&](Graphics& graphics) {
            CoordinateFrames frames;
            frames.captureGraphicsTransform(graphics);
            DrawingWalk drawing(graphics, data.place, frames, LargeRect);
            drawGraphic(0, ascent, position, drawing);
        });
    }
    if (picture)
        picture->draw(data.graphics, boundingRect(x, y));
    return picture != nullptr;
}

void GraphicRoot::drawGraphic(int x, int y, int position, DrawingWalk& data)
{
    const std::chrono::nanoseconds start = WorkTime();
    Graphics& graphics = data.graphics;
    std::optional<DrawingLimit> limit;
    if (graphics.hasPixels())
        limit.emplace();
    graphics.gsave();
    // Where an inset gives it a size, its ground goes no further than the graphic itself.
    if (given.x > 0 && given.y > 0) {
        Rect shown =
            FloatRectToRect({placed.plot.left, placed.plot.right, placed.plot.bottom, placed.plot.top});
        OffsetRect(shown, x, y);
        data.frames->pushBaseTransform();
        data.frames->clipToRect(shown);
        data.frames->popFrameTransform();
    }
    drawUnderlay(x, y, position, data);
    graphics.grestore();
    graphics.gsave();
    pushTransform(*data.frames, {x, y});
    data.frames->pushBaseTransform();
    Rect shown = imageRect();
    if (graphics.hasPixels()) {
        // Letters at the edge are smoothed beyond it.
        const FixCoord pixel = PointsToFixCoord(1 / graphics.getPixelDensity());
        InsetRect(shown, -pixel, -pixel);
    }
    data.frames->clipToRect(shown);
    constexpr double sharpestMiter = 3.2393; // of 36 degrees
    graphics.setMiterLimit(sharpestMiter);
    drawParts(position, data);
    data.frames->popFrameTransform();
    data.frames->popFrame();
    graphics.grestore();
    secondsToDraw = std::chrono::duration<double>(WorkTime() - start).count();
}

// One on a dark page would look wrong elsewhere.
bool GraphicRoot::writeToTextStream(TextStream* stream, BoxTextWriting const& info) const
{
    const bool isKept = !resolvedStyle || GetCellStyleBool(resolvedStyle, StyleOption::CacheGraphics);
    if (!info.isExpression() || !GetTextStreamWritesFileOutlineCache(stream) || !picture || !isKept ||
        pageColor != Paper || has(BoxMark::NeedsFormat))
        return GraphicElement::writeToTextStream(stream, info);
    WriteStringToTextStream(stream, "\n");
    ChangeTextStreamIndentLevel(stream, 1);
    WriteStringToTextStream(stream, type().name);
    WriteStringToTextStream(stream, "[");
    writeArgumentsToTextStream(stream, info);
    WriteBoxOptions(*this, stream, info);
    picture->write(stream, !resolvedStyle || GetCellStyleBool(resolvedStyle, StyleOption::DataCompression));
    WriteClosingText(stream, info, "]");
    ChangeTextStreamIndentLevel(stream, -1);
    return false;
}

bool GraphicRoot::isOpenTo(Selection const& selected, int position) const
{
    const auto choice = option(GraphicOption::ContentSelectable).keywordValue<Decision>();
    return IsFreelySelectable(resolvedStyle) && choice != Decision::False &&
           (choice == Decision::True || selected.segments.intersects(position, position + characterCount));
}

Box const* GraphicRoot::selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const
{
    if (info.selected && isOpenTo(*info.selected, position))
        if (Box const* const element = SelectElementAt(*this, point, position, selection, info))
            return element;
    if (info.isAbsolute)
        return nullptr;
    info.boxPath.push_back(this);
    selection.highlightSuppressed = !IsFreelySelectable(resolvedStyle);
    if (selection.highlightSuppressed)
        info.cursor = PointerCursor::BoxSelection;
    selection.type = Rectangle;
    selection.segments.set(position, position + characterCount);
    selection.motionSide = point.x >= width / 2 ? Selection::BehindBox : Selection::BeforeBox;
    return this;
}

// What is in it counts from its own origin, and the selection takes its transform.
void GraphicRoot::computeSelectionParameters(Selection& selection, int position, FixCoord x, FixCoord y) const
{
    const bool isInside = selection.segments.isStrictlyWithin(position, position + characterCount);
    GraphicElement::computeSelectionParameters(selection, position, isInside ? 0 : x, isInside ? 0 : y);
}

bool GraphicRoot::replace(BoxSlot&, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                          EditReport* update)
{
    if (!BoxCheckEditableRange(nullptr, *this, left, right, selected, update))
        return true;
    const auto isWithin = [&](int i) {
        const int start = characterOffsetToChild(i);
        return start <= left && right <= start + child(i)->characterCount;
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
    const int start = characterOffsetToChild(edited);
    BoxSlot& part = slots.all()[std::size_t(edited)];
    part->replace(part, left - start, right - start, replacement, selected, update);
    selected.start += start;
    recomputeMarks();
    keepEdit(*part);
    return true;
}

void GraphicRoot::keepEdit(Box& edited)
{
    Box* part = &edited;
    while (part->parent != this)
        part = part->parent;
    if (part == child(0))
        return;
    auto& decoration = static_cast<GraphicDecoration&>(*part);
    decoration.noteEdit();
    const OptionRule option = decoration.isEditable() ? decoration.optionFromContent() : OptionRule();
    if (option.value)
        ChangeGraphicOptions(*this, {&option, 1});
}

void GraphicRoot::keepAnswer(GraphicOption which, ExprRef const& answer)
{
    EvaluationContext context;
    const OptionRule option = {type().firstOption + int(which), false, answer};
    setOptionValues(optionValues()->shared()->optionsFromRules(context, optionValues(), {&option, 1}));
}

namespace {

// Answers of kernels were for the plot range that there was: the options are what they were made from.
void forgetAnswers(GraphicRoot const& graphic, std::vector<OptionRule>& rules)
{
    for (int i = 0; i < graphic.optionValues()->shared()->optionCount(); ++i) {
        ExprObject const* const value = graphic.optionValues()->indexedOption(i)->written();
        if (value && value->isCallOf("FrontEndValueCache", 2))
            rules.push_back({graphic.type().firstOption + i, false, value->part(1)});
    }
}

}

bool ChangeGraphicOptions(GraphicRoot& graphic, std::span<OptionRule const> options)
{
    constexpr CommandOrOption firstShared = CommandOrOption::GraphicsBoxOptionsBaseStyle;
    constexpr CommandOrOption firstOwn = firstShared + int(GraphicOption::FirstOwn);
    std::vector<OptionRule> rules(options.begin(), options.end());
    for (OptionRule& rule : rules)
        if (rule.command >= firstShared && rule.command < firstOwn)
            rule.command = graphic.type().firstOption + (rule.command - firstShared);
    const CommandOrOption plotRange = graphic.type().firstOption + int(GraphicOption::PlotRange);
    if (std::ranges::find(rules, plotRange, &OptionRule::command) != rules.end())
        forgetAnswers(graphic, rules);
    EvaluationContext context(graphic);
    BoxOptionsRef changed =
        graphic.optionValues()->shared()->optionsFromRules(context, graphic.optionValues(), rules);
    if (changed.get() == graphic.optionValues())
        return false;
    graphic.setOptionValues(std::move(changed));
    graphic.invalidateFormat();
    return true;
}
