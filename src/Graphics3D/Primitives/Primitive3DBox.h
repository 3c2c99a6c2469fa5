// Points, lines and surfaces in space. They are drawn as parts of the graphic's scene.
#pragma once

#include "Drawing/Space/SceneBuilder.h"
#include "Graphics/Coordinates/CoordinateArray.h"
#include "Graphics/EvaluatedArgument.h"
#include "Graphics/GraphicElement.h"

class BoxArguments;
class GraphicsComplex3DBox;

class Primitive3DBox : public PrimitiveBox
{
public:
    using PrimitiveBox::PrimitiveBox;

    // Coordinates, and for some types a second argument: a radius, an opposite corner.
    static BoxSlot read(BoxArguments& arguments);
    void setArguments(ExprRef coordinates, ExprRef second);

    void shape(CoordinateFrames const& frames, ShapeVisitor& visitor) const override;
    // The content is drawn as a scene; what axes are made of, by its shape.
    bool draw(int x, int y, int position, DrawingWalk& data) override;
    void findPlotRange(PlotRangeProbe& probe) const override;
    void addTo(SceneBuilder& builder) const final;
    std::vector<ExprRef> writtenArguments() const override;

    // Where a coordinate stands in the plot.
    static Vector3 placeOf(GraphicCoordinate const& point, PlotBox const& box);
    // The transformations around the box, up to the graphic.
    static Matrix4 transformationAround(Box const& box);

    using Points = std::vector<Vector3>;
    // The points that have a place in the plot, mapped there.
    static Points mappedPlaces(CoordinateArray const& points, Matrix4 const& mapping);

protected:
    virtual void addElements(SceneBuilder& builder) const = 0;
    // What the plot range has to cover of the mapped element; by default the points that have a place in the
    // plot.
    virtual Points outermostPoints(Matrix4 const& mapping) const;
    // Its points are drawn so thick. Where the picture ends with the box, they need room beside that.
    void addMarks(ImageRangeProbe& probe, LengthValue const& thickness) const;
    // Lines that show where it is, when it is selected.
    virtual std::vector<Points> outlines(PlotBox const& box) const;
    std::vector<Points> edgesAround() const;

    int listCount() const;
    // Those of one list, in the plot.
    Points points(int list, PlotBox const& box) const;
    // Their numbers in the complex around, when they are given so.
    std::span<int const> numbers(int list) const;
    GraphicsComplex3DBox const* complexAround() const;
    double radius() const;
    // What it comes to.
    ExprObject const* secondArgument() const { return second.value() ? second.value() : second.written(); }
    virtual bool isSecondArgument(ExprObject const& value) const;

private:
    void update(FormatFrame& frame) override;
    int coordinateCharacters() const override;
    void readNumbers();
    void reportMissingPoints() const;

    CoordinateArray plain{3};
    EvaluatedArgument second;
    // Points of a complex, counted from 0, and where each list of them ends; none when the coordinates are
    // places.
    std::vector<int> pointNumbers;
    std::vector<std::size_t> listEnds;
};
