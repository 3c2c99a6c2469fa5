// The boxes of graphics. What stands in a graphic is placed by its coordinates and not by a row: all of it
// shares the graphic's own coordinates, whose origin is the left end of the graphic's baseline.
//
// A graphic is laid out in steps, and each step walks through all that is in it:
//
//     format           coordinates, styles, whatever has a size of its own
//     findPlotRange    what the axes have to cover
//     findImageRange   how far it is drawn beyond that
//     place            the graphic has its size: extents, and what depends on it
//
// Boxes that belong to no context, such as style boxes, tags and dynamic ones, stand between. The walks go
// through them (VisitElements).
#pragma once

#include "Boxes/BoxKinds.h"

#include <type_traits>

class CoordinateFrames;
class FormatFrame;
class CoordinateArray;
class EvaluatedArgument;
class ImageRangeProbe;
class PlotRangeProbe;
class SceneBuilder;
class ShapeVisitor;

// What not every document can show as it is.
struct GraphicFeatures
{
    bool isTranslucent = false, hasBlendedColors = false;
    std::size_t areas = 0;   // triangles, where colours are blended
    bool showsSeams = false; // blended colours that let shine through what is behind
};

class GraphicElement : public TypesetBox
{
public:
    using TypesetBox::TypesetBox;

    // These ask whatever is in the box.
    virtual void findPlotRange(PlotRangeProbe& probe) const;
    virtual void findImageRange(ImageRangeProbe& probe) const;
    // The frames of the pass has the graphic's frame.
    virtual void place(FormatPass& info);
    virtual void addFeatures(GraphicFeatures& features) const;
    // Adds what it looks like in space.
    virtual void addTo(SceneBuilder& builder) const;

    // The coordinates that say where it stands; none where others say that.
    virtual std::vector<CoordinateArray const*> places() const { return {}; }
    // What comes in their place, written, as many as there were. The same expression stays as it is.
    virtual void setPlaces(std::span<ExprRef const>) {}
    // Whether a place is a way from the first one: a radius, a size.
    virtual bool isWay(int /*place*/) const { return false; }
    // The two angles between which it is drawn; null without. Its mirror image has others.
    virtual EvaluatedArgument const* angles() const { return nullptr; }
    virtual void setAngles(ExprRef) {}
    // Its letters stay as large when other elements are stretched together with it.
    virtual bool isText() const { return false; }

    // Whether it is selected as one, and shows that.
    virtual bool isElement() const { return !places().empty(); }

    // It keeps its place, and is not drawn.
    bool isHidden() const { return hidden; }
    void setHidden(bool isOn) { hidden = isOn; }

    // Its extent in the graphic's coordinates, without the transformations around it: the frame adds those.
    Rect boundingRect(FixCoord x = 0, FixCoord y = 0) const override;
    bool containsPoint(Point point, FixCoord margin = 0) const override;
    void shiftBaseline(FixCoord) override {}
    // It is replaced whole, by who holds it.
    bool replace(BoxSlot&, int, int, BoxSlot&, CharacterRange&, EditReport*) override { return false; }
    FormatLimits childFormatLimits(FormatLimits const&) const override { return {.breaksLines = false}; }
    // Any elements are selected together, each as a whole; within one that alone is selected, its points.
    bool adjustSelection(Selection& selection, int position) const override;
    bool selectionAllowed(Selection const& selection, int position) const override;
    void computeSelectionParameters(Selection& selection, int position, FixCoord x,
                                    FixCoord y) const override;
    Box const* boxAtPoint(Point) const override { return this; }
    bool equal(Box const& other, BoxComparison how) const override;

protected:
    void setExtent(Rect const& newExtent) { extent = newExtent; }

private:
    Rect extent = EmptyRect; // also where nothing shows
    bool hidden = false;
};

// Null for any other box, and for one that only keeps an expression.
GraphicElement* AsGraphicElement(Box* box);
GraphicElement const* AsGraphicElement(Box const* box);

// Calls the function with the box, or, where that is none of a graphic, with each graphics box inside that no
// other one is around.
template <class AnyBox, class Function>
void VisitElements(AnyBox& box, Function const& function);
// With those inside a graphics box.
template <class AnyBox, class Function>
void ForEachElementIn(AnyBox& box, Function const& function)
{
    using Child = std::conditional_t<std::is_const_v<AnyBox>, Box const, Box>;
    for (BoxSlot const& child : box.children())
        if (child)
            VisitElements(static_cast<Child&>(*child), function);
}

template <class AnyBox, class Function>
void VisitElements(AnyBox& box, Function const& function)
{
    if (auto* const graphic = AsGraphicElement(&box))
        function(*graphic);
    else
        ForEachElementIn(box, function);
}

// The part of the tree before that place has so many characters more or fewer than it had: the selection of
// the pass, if there is one, stays at what it selects.
void MoveSelectionBehind(FormatPass& info, int place, int change);

// A point, a line, an area: it says once what it is, and everybody who wants to know its shape asks for that.
class PrimitiveBox : public GraphicElement
{
public:
    using GraphicElement::GraphicElement;

    // Its pieces in drawing coordinates. It is drawn, highlighted, hit and measured by them.
    virtual void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const = 0;

    bool isElement() const override { return true; }
    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    void place(FormatPass& info) override;
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void addFeatures(GraphicFeatures& features) const override;
    bool find(int, bool, FindPredicate const&) const override { return false; }
    bool flatten(int position, FlatteningWalk& data) override;

    void recomputeMarks() override;

protected:
    // Brings its coordinates up to date.
    virtual void update(FormatFrame& frame) = 0;
    // Each part of a coordinate can be selected, and so can what lies between two of them.
    virtual int coordinateCharacters() const = 0;

private:
    bool hasExtent = false; // from the last layout, which still holds while the graphic keeps its place
};

// With one box in it: insets, locators, transformations, complexes.
class ElementWithContent : public GraphicElement
{
public:
    using GraphicElement::GraphicElement;

    std::span<BoxSlot> children() override { return slots; }
    using Box::children;
    Box* child() const { return slots[0].get(); }
    using Box::child;

    void format(BoxSlot& slot, CellStyle* style, int offset, FormatPass* info) override;
    // Without anything in it it goes.
    bool replace(BoxSlot& slot, int left, int right, BoxSlot& replacement, CharacterRange& selected,
                 EditReport* update) override;

protected:
    BoxSlots<1> slots;
};
