// A whole graphic. What it is made of:
//
//     GraphicRoot   options, ranges, size
//     ├ content          lists, groups and primitives
//     └ option boxes     axes, frame, grid lines, labels: made from the options, in no file
//
// Options are changed by ChangeGraphicOptions alone.
#pragma once

#include "Boxes/CoordinateFrames.h"
#include "Graphics/GraphicElement.h"
#include "Graphics/Ranges/PlotRange.h"
#include "Options/OptionRule.h"

class BoxArguments;
class BoxImageCache;
class GraphicDecoration;

// The options that graphics in the plane and in space have alike, by their places in the range.
enum class GraphicOption
{
    BaseStyle,
    DefaultBaseStyle,
    AlignmentPoint,
    AspectRatio,
    Axes,
    AxesLabel,
    AxesStyle,
    DefaultAxesStyle,
    Background,
    ColorOutput,
    ContentSelectable,
    CoordinatesToolOptions,
    DisplayFunction,
    Epilog,
    FormatType,
    BaselinePosition,
    ImageMargins,
    ImagePadding,
    ImageSize,
    ImageSizeRules,
    LabelStyle,
    DefaultLabelStyle,
    Method,
    PlotLabel,
    PlotRange,
    PlotRangePadding,
    PlotRegion,
    Prolog,
    Ticks,
    TicksStyle,
    DefaultTicksStyle,
    PreserveImageOptions,
    FirstOwn
};

class GraphicRoot : public GraphicElement
{
public:
    GraphicRoot(BoxTypeNumber number, BoxOptionsRef optionValues);
    ~GraphicRoot() override;

    static BoxSlot read(BoxArguments& arguments);

    std::span<BoxSlot> children() override { return slots.all(); }
    using Box::children;
    // The content alone.
    void takeChildren(std::span<BoxSlot> boxes) override;
    std::span<BoxSlot const> writtenChildren() const override { return children().first(1); }
    // Null where the type of graphic has none of that type.
    GraphicDecoration* decorationBox(BoxTypeNumber type) const;

    OptionValue const& option(GraphicOption which) const
    {
        return *optionValues()->indexedOption(int(which));
    }
    // With a default style and a style of the options laid over it.
    CellStyle* styleWith(CellStyle* style, GraphicOption defaults, GraphicOption own,
                         FormatPass const& info) const;

    // With which a kernel has made it, before anybody changed them; null for one of a file.
    BoxOptionsRef const& optionsAsMade() const { return made; }
    void keepOptionsAsMade() { made = BoxOptionsRef(optionValues()); }

    // Keeps what a kernel has made of an option: it is shown, and nobody has edited anything.
    void keepAnswer(GraphicOption which, ExprRef const& answer);

    // From the last layout.
    PlotRange const& plotRange() const { return range; }
    // About as large as the plot will be, in points. Known before its parts are made.
    FloatPoint const& expectedPlot() const { return expected; }
    // With its origin at (0, 0).
    GraphicPlacement const& placement() const { return placed; }
    // Whether the last layout has left the plot where it was.
    bool isUnmoved() const { return unmoved; }
    // Of what is drawn, without the margins around it.
    Rect imageRect() const;
    // Where a part of the plot lies.
    Rect rectInPlot(PlotInterval const& x, PlotInterval const& y) const;
    // The part of the picture's plane that is seen: the plot itself, or what a camera sees of it.
    virtual PlotRange shownRange() const { return range; }
    // In points on the screen, for a graphic in an inset; 0 where its options say.
    void setGivenSize(FloatPoint const& size);
    FloatPoint const& givenSize() const { return given; }
    // While something in it is moved by hand, the plot keeps its range and the picture its size.
    void holdRange(bool isOn);
    bool holdsRange() const { return isRangeHeld; }
    // Where the axes cross, in the plot.
    virtual FloatPoint axesOrigin() const { return {}; }
    // The option PlotRangeClipping.
    virtual bool clipsToPlotRange() const { return false; }
    // What counts for the size: everything but prolog and epilog.
    virtual void measureParts(ImageRangeProbe& probe) const;
    // A setting of the option Method.
    bool methodSetting(char const* name, bool otherwise) const;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    CellStyle* ownStyle(CellStyle* style, FormatPass* info) override;
    // White for one on paper.
    TypedColor backgroundOption() const override;
    // It was made for that, and nobody could make it out on the dark page around.
    bool isOnPaper() const { return standsOnPaper; }
    void pushTransform(CoordinateFrames& frames, Point origin) const override;
    bool traverseChildren(int x, int y, int position, PlaceWalk& data) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    // A file that may hold pictures gets the one that the graphic keeps.
    bool writeToTextStream(TextStream* stream, BoxTextWriting const& info) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;

    // It stands on a line of text, as other boxes do.
    Rect boundingRect(FixCoord x = 0, FixCoord y = 0) const override { return Box::boundingRect(x, y); }
    bool containsPoint(Point point, FixCoord margin = 0) const override
    {
        return Box::containsPoint(point, margin);
    }
    bool selectsWithContents() const override { return true; }
    // Whether a click reaches its elements: usually once the graphic, or something in it, is selected. The
    // position is its own in what is selected.
    bool isOpenTo(Selection const& selected, int position) const;
    // A click selects the whole, or an element that it reaches.
    Box const* selectAtPoint(Point point, int position, Selection& selection, HitTest& info) const override;
    // Only the content is edited. What is left of it, if anything, is a list.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;
    // What was changed inside a decoration goes into the option that it is made from.
    void keepEdit(Box& edited);

protected:
    GraphicRoot(GraphicRoot const& other);

    virtual std::span<BoxTypeNumber const> decorationTypes() const = 0;
    // Goes through the content for what the option PlotRange leaves open.
    virtual PlotRange findRange() const = 0;
    // The plot range is known; the decorations and the size follow from it.
    virtual void rangeFound(FormatPass&) {}
    // Whether what stands at a place of the plot still shows where it did, as long as the plot is unmoved.
    virtual bool isSeenAsBefore() const { return true; }
    // In the graphic's frame.
    virtual void drawBehind(DrawingWalk&) {}
    virtual void drawContent(int position, DrawingWalk& data);
    // The places of the children in the order in which they are drawn.
    virtual std::vector<int> drawingOrder() const;

private:
    friend bool ChangeGraphicOptions(GraphicRoot& graphic, std::span<OptionRule const> options);

    void findGround(FormatPass const& info);
    void formatDecoration(FormatFrame& frame, int index);
    void placeLabels();
    void drawPart(int index, int position, DrawingWalk& data);
    void drawParts(int position, DrawingWalk& data);
    // What a document cannot show becomes a picture there, with all that lies behind it.
    bool needsPictureIn(Graphics& document) const;
    void drawContentAsPicture(int position, DrawingWalk& data);
    void drawGraphic(int x, int y, int position, DrawingWalk& data);
    bool keepsPicture() const;
    bool drawPicture(int x, int y, int position, DrawingWalk& data);
    Rect plotRect(CoordinateFrames const& frames) const;
    void fit(FormatFrame& frame);
    void placeParts(FormatPass& info);

    BoxSlotArray slots;
    PlotRange range;
    FloatPoint expected = {1, 1}, given;
    GraphicPlacement placed;
    std::unique_ptr<BoxImageCache> picture; // while it shows what the graphic would
    double secondsToDraw = 0;               // the last time
    BoxOptionsRef made;
    bool isRangeHeld = false, unmoved = false;
    bool standsOnPaper = false;
    RGBColor pageColor = {0xFFFF, 0xFFFF, 0xFFFF};
};

// Gives a graphic other options, by the numbers that they have in the plane where both kinds have them. False
// when nothing is different then.
bool ChangeGraphicOptions(GraphicRoot& graphic, std::span<OptionRule const> options);
